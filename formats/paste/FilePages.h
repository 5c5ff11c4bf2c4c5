// Files and copied text that come with pages of their own.
#pragma once

#include "editing/pages/SectionHeaders.h"
#include "formats/Document.h"

struct TPagesAround {
  TShownHeaders Headers;       // which the sections are to show afterwards
  bool EndsAsContent = false;  // nothing follows: the document is to end with the pages of what comes in
  // A file comes in as mere text, without its headers or footers, where the document shows none instead, or those of
  // the file before.
  bool LosesHeaders = false;
};

// Text with several sections, or a file whose pages lie the other way, is about to come in at the caret. Where its
// first or last pages don't fit those here, it gets sections of its own; where they do, it takes these over. The text
// round it keeps its pages.
TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, bool isFile, bool behindOther);

// Whether even pages have headers of their own holds for a whole document: both sides keep those that they show.
void FaceAlike(TDocFiles& doc, TDoc& content);

// What was cut a moment ago, or is selected, held the end of the section that begins in front of it, and the content
// brings it back: the sections are as before.
bool BringsSectionEndBack(TDocFiles& doc, TDoc& content);
TPagesAround TakeSectionEndBack(TDocFiles& doc, TDoc& content);
