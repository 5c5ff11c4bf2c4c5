#include "editing/text/PartedBreaks.h"

#include <algorithm>

#include "editing/DocEditing.h"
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

int32_t CountBreaksAtEnd(const TPar& par) {
  const int32_t end = par.Length() - 1;
  int32_t count = 0;
  for (char16_t c; count < end && ((c = par.GetChar(end - 1 - count)) == scPageBreak || c == scColumnBreak);) count++;
  return count;
}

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
    for (int32_t breaks = CountBreaksAtEnd(*doc_.Pars[text]); breaks > 0; breaks--, par++) {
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
  added_++;
}

void TPartedBreaks::Join() {
  if (added_ == 0) return;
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
