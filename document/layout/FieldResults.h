// What fields show: page numbers, dates, counts, properties of the document, references. Headers and footers exist
// once, and get their results for each page just before it is laid out.
#pragma once

#include <optional>
#include <string>

#include "document/model/Fields.h"
#include "foundation/managers/Formats.h"

class TContent;
class TDocLayout;
struct TDocStats;

// For which page and section results are wanted; without, they are those of the field's own place.
struct TFieldPlace {
  int Page = 0;  // from 1
  TSection* Section = nullptr;
  bool InHeader = false;  // counts are those of the last full layout, so that they don't change from page to page
  const TDocStats* Counts = nullptr;  // of the main text, where many fields share one counting
};

struct TFieldResult {
  std::u16string Text;  // one line, never empty for a field that can be updated
  TCharFormat Format;   // set where the result does not look like the text around
};

// Why fields get new results. The old one stays unless the whole code was understood and gave a real one.
enum TFieldUpdate {
  fuAutomatic,
  fuRequested,  // by the user: a field that shows nothing yet tells what is wrong, and no number outlives its target
  fuNewCode,    // there is no old result, or it belongs to another code
};

bool CanUpdateField(const TField& field);
// Whether only other programs compute it: numbers of captions, references to text.
bool IsComputedElsewhere(TDocLayout& doc, const TField& field);
// Nothing where the old result stays (see TFieldUpdate).
std::optional<TFieldResult> ComputeFieldResult(TDocLayout& doc, TField& field, const TFieldPlace& place = {},
                                               TFieldUpdate update = fuAutomatic);

// Why an update that the user asks for leaves a field as it was, or with a question mark.
enum TFieldFlaw { flNone, flLeadsNowhere, flNotComputed };
TFieldFlaw FindFieldFlaw(TDocLayout& doc, TField& field);

// In a document that is laid out: the page (from 0) with the character at a place, or with the heading that hides it;
// and the number that a page shows.
int FindPageOf(TDocLayout& doc, const TDocPos& pos);
int GetPageNumber(TDocLayout& doc, int page);
std::u16string GetPageNumberText(TDocLayout& doc, int page);

// Writes a result between the tags of its field, unless they hold more than text or stand in different paragraphs. Some
// programs put a whole line of a table of contents into a PAGEREF: of that only the part behind the last tab is the
// result.
enum TResultChange { rcSame, rcReplaced, rcComplex };
TResultChange ReplaceFieldResult(TContent& content, const TField& field, const TFieldResult& result);

// Writes the results of a header or footer for a page (from 0) into its text, without any step to undo.
void UpdateHeaderFields(TDocLayout& doc, TField& headerFooter, int page);

// Whether headers or footers show counts that may have changed, and the new layout that brings them up to date.
bool NeedPageFieldUpdate(TDocLayout& doc);
void UpdatePageFields(TDocLayout& doc);
