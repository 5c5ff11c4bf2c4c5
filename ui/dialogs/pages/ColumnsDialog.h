// The columns of sections: how many, how wide, how far apart.
#pragma once

class TDoc;

bool ShowColumnsDialog(TDoc& doc);  // on OK it applies them
void AddColumnsCommand();
