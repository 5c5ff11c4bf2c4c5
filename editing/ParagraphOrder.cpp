// Paragraphs as wholes: joined, split at their lines, sorted, moved.
#include <algorithm>

#include "document/layout/Line.h"
#include "editing/DocEditing.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

// Joining and splitting edit the text in place, by deleting or inserting paragraph marks. Sorting
// and moving copy the paragraphs in their new order and put them over the old range with
// ReplaceWithCopies, so their number stays. A method that has made its change leaves the caret or
// selection it wants in the post-actions. IsBlank tells joining what separates groups; it leaves
// out the last character, the mark, so a paragraph with nothing else is blank.
bool IsBlank(const TPar& par) {
  const std::u16string text = par.GetText();
  return std::all_of(text.begin(), text.end() - 1,
                     [](char16_t c) { return c == u' ' || c == scNoBreakSpace || c == scTab; });
}

}  // namespace

// Blank paragraphs separate groups, and stay.
void TDocEditing::JoinParagraphs(int first, int last) {
  int groups = 0;
  // Each pass settles one seam. After a join par stays, as the next paragraph has moved up behind
  // it; a kept seam is stepped over. From 3 to 7 with 5 blank, two seams join and the two around
  // the blank stay: groups is 2, and the result runs from 3 to 5.
  for (int par = first, joins = last - first; joins > 0; joins--) {
    if (IsInTable(par) || IsInTable(par + 1) || Pars[par]->EndsWithMark(scSectionBreak) || IsBlank(*Pars[par]) ||
        IsBlank(*Pars[par + 1])) {
      par++;
      groups++;
      continue;
    }
    DeleteText(MakeFragment(par, GetParLength(par) - 1, par + 1, 0), dfAdjustSpaces);
  }
  Caret = {first, 0};
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = TCompoundFragment(TFragment{Caret, GetParEndPos(first + groups)});
}

void TDocEditing::SplitParagraphs(int first, int last) {
  LocateParEnd(last);
  int breaks = 0;
  // Backwards through paragraphs and lines, so that a new break shifts only positions that are
  // done.
  for (int par = last; par >= first; par--) {
    // Taken down before the first insertion, which may change the Lines read here. A break at
    // offset 0 would only make an empty paragraph.
    std::vector<int32_t> starts;
    for (const TLine* line : Pars[par]->Lines) {
      if (line->FirstChar > 0) starts.push_back(line->FirstChar);
    }
    for (size_t i = starts.size(); i-- > 0; breaks++) {
      UpdateInsertFormat({par, starts[i]}, true);
      InsertText(u"\r", {par, starts[i]}, EditOptions.Flags & eoSmartSpacing ? ifAdjustSpaces : 0);
    }
  }
  GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last + breaks)});
}

bool TDocEditing::SortParagraphs(int first, int last, bool descending) {
  bool sorted = false;
  for (int from = first; from <= last;) {
    // A run ends with its cell, in front of a table, and at a section break: marks stay where they are.
    int to = from;
    const auto ends = [&](int par) {
      return !Pars[par]->EndsWithMark(scParEnd) || IsInTable(par) != IsInTable(par + 1);
    };
    while (to < last && !ends(to)) to++;
    int count = to - from + 1;
    // A run closed by another mark, such as a section break, leaves that paragraph out: with the
    // break in 7, a run from 4 to 7 sorts 4 to 6.
    if (!Pars[to]->EndsWithMark(scParEnd) && !Pars[to]->EndsWithMark(scCellEnd)) count--;
    if (count > 1) {
      std::vector<std::pair<std::u16string, int>> texts;
      for (int par = from; par < from + count; par++) texts.emplace_back(Pars[par]->GetText(), par);
      std::stable_sort(texts.begin(), texts.end(), [&](const auto& a, const auto& b) {
        // CompareStringW answers 1, 2 or 3 for less, equal and greater; less CSTR_EQUAL that is
        // -1, 0 or 1. Equal texts keep their order in both directions.
        const int order = CompareStringW(UserLocale, 0, a.first, b.first) - CSTR_EQUAL;
        return descending ? order > 0 : order < 0;
      });
      TParList pars;
      for (const auto& text : texts) pars.InsertList(pars.Count(), CopyPars(text.second, text.second));
      if (IsInTable(from)) {
        // The copy with the cell's end may now stand in the middle, so all get plain marks before
        // the last one closes the cell again.
        for (int i = 0; i < pars.Count(); i++) SetEndMark(*pars[i], tkChar, scParEnd);
        if (Pars[from + count - 1]->EndsWithMark(scCellEnd)) SetEndMark(*pars.Last(), tkCellEnd, 0);
      }
      ReplaceWithCopies(from, from + count - 1, std::move(pars));
      sorted = true;
    }
    from = to + 1;
  }
  GetPostActions().Caret = {first, 0};
  GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last)});
  return sorted;
}

void TDocEditing::MoveParagraphs(bool up) {
  const TCompoundFragment ranges = NewSelectionFragment();
  int first = ranges[0].Start.Par, last = ranges.Last().End.Par;
  // A selection from paragraph 3 to offset 0 of 6 moves only 3 to 5.
  if (last > first && ranges.Last().End.Offset == 0) last--;
  if (IsInTable(first) && IsInTable(last) && GetTableRange(first) == GetTableRange(last)) {
    first = GetRowRange(first).Start.Par;
    last = GetRowRange(last).End.Par;
  }
  if (IsNotePar(first) || GetStory(first) == stHeadersFooters) {
    Host().ShowMessageBox(IsNotePar(first)
                              ? "Désolé, mais cette action n'est pas possible dans des notes de bas de page ou de fin."
                              : "Cette opération n'est pas possible dans les en-têtes ou pieds de page.",
                          2, 4);
    return;
  }
  if (int hidden, end; FindCollapsedRange(last + 1, hidden, end) && hidden == last + 1) last = end;
  const int start = GetStoryStart(stMainText), storyEnd = GetStoryEnd(stMainText);
  // Moving up from the end of the text would make the paragraph before the new last one, which may
  // be neither in a table nor a section break. The test for moving down keeps the same rule when
  // one paragraph follows a table.
  const bool leavesEnd =
      last == storyEnd && first > start && (IsInTable(first - 1) || Pars[first - 1]->EndsWithMark(scSectionBreak));
  if (up ? first == start || leavesEnd : last + 1 > storyEnd || (IsInTable(last) && last + 2 > storyEnd)) return;
  if (Pars[last]->EndsWithMark(scSectionBreak) || Pars[up ? first - 1 : last + 1]->EndsWithMark(scSectionBreak)) return;

  // What they change places with: a paragraph, a row, or a heading with the text hidden under it.
  int otherFirst = up ? first - 1 : last + 1, otherLast = otherFirst;
  if (up) otherFirst = GetVisibleParBefore(otherFirst);
  if (!up) {
    if (int hidden, end; FindCollapsedRange(otherLast + 1, hidden, end) && hidden == otherLast + 1) otherLast = end;
  }
  if (IsInTable(otherFirst)) {
    otherFirst = GetRowRange(otherFirst).Start.Par;
    otherLast = GetRowRange(otherLast).End.Par;
  }
  const int from = std::min(first, otherFirst), to = std::max(last, otherLast), count = last - first + 1;
  // Both blocks are copied in their new order before the old ones are replaced.
  TParList pars = CopyPars(up ? first : otherFirst, up ? last : otherLast);
  pars.InsertList(pars.Count(), CopyPars(up ? otherFirst : first, up ? otherLast : last));
  const TDocPos caret = Caret;
  {
    const TFlagScope tables(*this, {sfTableRestructuring, sfRawTableEdit});
    ReplaceWithCopies(from, to, std::move(pars));
  }
  // Moving 4 and 5 down past 6 to 8 puts them at 4 + 3 = 7.
  const int place = up ? otherFirst : first + (otherLast - otherFirst + 1);
  for (const int par : {from, place, to}) {
    if (IsInTable(par)) NormalizeTable(par);
  }
  // The caret keeps its paragraph within the block; one that stood just behind the block is drawn
  // to its last paragraph.
  Caret = {place + std::clamp(caret.Par - first, 0, count - 1), caret.Offset};
  StateFlags.set(sfScrollWithContext);
  GetPostActions().Caret = Caret;
  if (HasSelection())
    GetPostActions().Selection = TCompoundFragment(TFragment{{place, 0}, GetParEndPos(place + count - 1)});
}
