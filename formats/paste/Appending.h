// Several documents become one: each comes behind the text of the others, on its own pages where these differ from
// those that the text ends on.
#pragma once

class TDoc;

void AppendDocument(TDoc& whole, TDoc& part);
