// What is selected, as a document of its own that can be printed.
#pragma once

class TDoc;

// On the same paper, in the same columns, and with the numbers that lists and notes have in the whole text.
void LoadSelection(TDoc& part, TDoc& doc);
