#include "editing/text/PartedBreaks.h"

#include <algorithm>

#include "editing/DocEditing.h"
#include "editing/text/BreakFormat.h"

namespace {

// Behind it nothing changes its place: not an empty line, but that at the top of a column, as which the mark of a break
// alone counts, no drop cap, and nothing that begins a page by its format.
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
  const auto mark = [&](int at, uint32_t flag) {
    // An undone move may have left some.
    for (int i = 0; added_ == 0 && i <= doc_.GetStoryEnd(stMainText); i++)
      doc_.Pars[i]->Flags &= ~uint32_t{pfPartedBreak};
    doc_.Pars[at]->Flags |= flag;
    added_++;
  };
  if (par > 0 && doc_.Pars[par - 1]->EndsWithMark(scParEnd) && !IsBreakAlone(*doc_.Pars[par - 1])) {
    if (const int32_t breaks = CountBreaksAtEnd(*doc_.Pars[par - 1]); breaks > 0) {
      PartEndMark(doc_, par - 1, breaks);
      mark(par++, pfBreakBehindText);
    }
  }
  if (const int32_t breaks = GetTextStart(doc_, par).Offset; breaks > 0 && !IsBreakAlone(*doc_.Pars[par])) {
    const TParFormat look = doc_.Pars[par]->Format;
    doc_.InsertFormat = doc_.Pars[par]->GetPlainFormat(breaks);
    doc_.InsertText(u"\r", {par, breaks});
    doc_.SetParFormat(par + 1, look);
    FormatBreakAlone(doc_, par);
    mark(par++, pfBreakBeforeText);
  }
  return par;
}

void TPartedBreaks::Join() {
  for (int par = doc_.GetStoryEnd(stMainText); added_ > 0 && par >= 0; par--) {
    TPar& parted = *doc_.Pars[par];
    if (!parted.Has(pfPartedBreak)) continue;
    const bool inFront = parted.Has(pfBreakBeforeText);
    parted.Flags &= ~uint32_t{pfPartedBreak};
    added_--;
    const int text = inFront ? par + 1 : par - 1;
    if (IsPageBreak(parted) && TakesBreaksIn(doc_, text, inFront, parted.GetChar(0) == scColumnBreak))
      JoinPars(doc_, std::min(par, text), doc_.Pars[text]->Format);
  }
}
