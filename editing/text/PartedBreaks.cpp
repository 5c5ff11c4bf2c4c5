/*
 * Parts page and column breaks from the text beside them into flagged paragraphs of their own, and
 * later merges each with the text that is then next to it. PartBefore comes first, then the
 * caller's edits, then Join; the flags on the paragraphs carry the side that a break came from.
 * WithoutPageEnd works apart from this and only shortens a range.
 */
#include "editing/text/PartedBreaks.h"

#include <algorithm>

#include "editing/DocEditing.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/undo/ParMarks.h"

namespace {

// No empty line goes for them, but that at the top of a column: the mark of a break alone is one there. A drop cap
// stays in front, and what begins a page by its format would begin two.
bool TakesBreaksIn(TDocEditing& doc, int par, bool inFront, bool ofColumn) {
  if (par < 0 || par > doc.GetStoryEnd(stMainText) || doc.IsInTable(par) || IsBreakAlone(*doc.Pars[par])) return false;
  if (!inFront) return doc.GetParLength(par) > 1;
  return (ofColumn || doc.GetParLength(par) > 1) && !doc.Pars[par]->GetDropCap() &&
         doc.Pars[par]->Format[ppPageBreakBefore] != 1;
}

// The look comes by value because it belongs to one of the two paragraphs that the deletion
// merges. Caret and selection are copied before it and put back adjusted: with a break alone in
// paragraph 4, {5, 3} becomes {4, 4}.
void JoinPars(TDocEditing& doc, int upper, TParFormat look) {
  const TDocPos end{upper, doc.GetParLength(upper) - 1};
  const TFragment mark{end, {upper + 1, 0}};
  TCompoundFragment caret(TFragment{doc.GetPostActions().Caret, doc.GetPostActions().Caret});
  TCompoundFragment selection = doc.GetPostActions().Selection;
  doc.DeleteText(mark);
  doc.SetParFormat(upper, look);
  for (TCompoundFragment* place : {&caret, &selection}) place->AdjustForReplace(mark, {end, end});
  doc.GetPostActions().Caret = caret[0].Start;
  doc.GetPostActions().Selection = selection;
}

}  // namespace

int TPartedBreaks::PartBefore(int par) {
  par += added_;
  if (par > doc_.GetStoryEnd(stMainText)) return par;
  if (par > 0 && doc_.Pars[par - 1]->EndsWithMark(scParEnd) && !IsBreakAlone(*doc_.Pars[par - 1])) {
    const int text = par - 1;
    // Each round puts a new paragraph right behind the text, so par moves on: with two breaks
    // behind paragraph 4 it goes from 5 to 7.
    for (int32_t breaks = doc_.GetParLength(text) - 1 - GetTextEnd(*doc_.Pars[text]); breaks > 0; breaks--, par++) {
      PartEndMark(doc_, text, 1);
      Mark(text + 1, pfBreakBehindText);
    }
  }
  if (IsBreakAlone(*doc_.Pars[par])) return par;
  for (int32_t breaks = GetTextStart(doc_, par).Offset; breaks > 0; breaks--, par++) {
    const TParFormat look = doc_.Pars[par]->Format;
    doc_.InsertText(u"\r", {par, 1}, doc_.Pars[par]->GetPlainFormat(1));
    doc_.SetParFormat(par + 1, look);
    FormatBreakAlone(doc_, par);
    Mark(par, pfBreakBeforeText);
  }
  return par;
}

void TPartedBreaks::Mark(int par, TPartedFlag flag) {
  MarkPar(doc_, par, flag);
  // Shifts the numbers of later PartBefore calls, and tells Join that there is something to do.
  added_++;
}

TFragment WithoutPageEnd(const TDocEditing& doc, TFragment range) {
  const auto& [start, end] = range;
  const int last = end.Offset == 0 ? end.Par - 1 : end.Par;
  if (start.Offset > 0 || last < start.Par || last >= doc.GetStoryEnd(stMainText) || doc.IsInTable(last)) return range;
  const TPar& par = *doc.Pars[last];
  const TDocPos text{last, GetTextEnd(par)};
  const bool hasBreak = text.Offset > 0 && text.Offset < par.Length() - 1 && par.EndsWithMark(scParEnd);
  if (!hasBreak || end <= text || BeginsText(doc, start.Par) || BeginsPage(doc, start.Par)) return range;
  // With "abc" and a page break in paragraph 4, a range from {3, 0} to {5, 0} now ends at {4, 3}.
  return {start, text};
}

void TPartedBreaks::Join() {
  if (added_ == 0) return;
  // Backwards, because no break joins another that stands alone: of two in a row, the lower must
  // reach the text first. Those behind text go forwards for the same reason, and par steps back
  // where a paragraph went.
  for (int par = doc_.GetStoryEnd(stMainText); par >= 0; par--) Join(par, pfBreakBeforeText);
  for (int par = 0; par <= doc_.GetStoryEnd(stMainText); par++) par -= Join(par, pfBreakBehindText);
}

bool TPartedBreaks::Join(int par, TPartedFlag flag) {
  const TPar& parted = *doc_.Pars[par];
  if (!parted.Has(flag)) return false;
  MarkPar(doc_, par, 0, flag);
  const bool inFront = flag == pfBreakBeforeText;
  const int text = inFront ? par + 1 : par - 1;
  if (!IsPageBreak(parted) || !TakesBreaksIn(doc_, text, inFront, parted.GetChar(0) == scColumnBreak)) return false;
  JoinPars(doc_, std::min(par, text), doc_.Pars[text]->Format);
  return true;
}
