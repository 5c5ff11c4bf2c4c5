// Files and copied text that come with pages of their own.
#pragma once

#include <map>
#include <set>

#include "editing/pages/SectionHeaders.h"
#include "formats/Document.h"

struct TPagesAround {
  TShownHeaders Headers;       // which the sections are to show afterwards
  bool EndsAsContent = false;  // nothing follows: the document is to end with the pages of what comes in
  bool GoesOn = false;         // text with whole sections behind it comes into that of the place
  bool EndsForPlace = false;   // in the place of an empty line that only ended its section
  // Text that ends with them only because others follow it, or in the clip notes, because a part was copied.
  std::set<const TSection*> Parts{};
  std::set<const TSection*> Newcomers{};  // that leave the sections of the place their own headers
  // A file comes in as mere text, without its headers or footers, where the document shows none instead, or others.
  bool LosesHeaders = false;
};

struct TPagesOrigin {
  bool IsFile = false;
  bool IsForeign = false;    // or copied in another program, which doesn't say what is a whole section
  bool BehindOther = false;  // see TPasteData
  std::map<const TSection*, int32_t> Whole{};  // see FindWholeSections
  bool IsCollected = false;                    // see TPasteData
  uint32_t Section = 0;                        // see TPasteData
};
// Text is about to come in at the caret. Whole sections of it bring their pages: they get breaks round them, and what
// stands there keeps its pages and begins as it did. Other text has those of the place.
TPagesAround KeepPagesApart(TDocFiles& doc, TDoc& content, const TPagesOrigin& origin);

// Whole sections have come in front of this paragraph. Text that came there with the pages behind it, and is alone with
// them now, goes on with those in front when they show the same headers: it is back at its place.
void JoinPagesInFront(TDocFiles& doc, int par);

// Whether even pages have headers of their own holds for a whole document: both sides keep those that they show.
void FaceAlike(TDocFiles& doc, TDoc& content);
