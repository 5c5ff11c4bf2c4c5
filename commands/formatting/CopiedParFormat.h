// The format of a paragraph, copied and given to others with its bullet or number, and its level as a heading.
#pragma once

class TDoc;

void CopyParagraphFormat(const TDoc& doc);
void PasteNumberFont(TDoc& doc);       // what the numbers of items look like
void PasteParagraphFormat(TDoc& doc);  // what was copied from ordinary text leaves lists and headings as they are
