/*
 * Keeps track of the empty lines that a cut leaves, and takes them away when its text comes
 * elsewhere. TLeftLine is made before the cut and works out where the lines will be; its Remember
 * runs afterwards and stores pointers to those paragraphs in the step. DeleteLeftLines collects
 * them from the given steps and deletes those that are still empty and lie outside the caret's
 * paragraph or the selection.
 */
#include "editing/text/LeftLine.h"

#include <algorithm>

#include "document/view/SelectionQueries.h"
#include "editing/places/MovedChapters.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PartedBreaks.h"
#include "editing/undo/Memory.h"

namespace {

struct TEmptiedLine {
  const TPar* Par;  // no other one is at its place in memory as long as the step is known
  std::optional<TChapterBehind> Next{};
};
using TEmptiedLines = std::vector<TEmptiedLine>;

// To several whole paragraphs.
bool IsOnlyMarkMissing(TDocEditing& doc, const TFragment& range) {
  const auto& [start, end] = range;
  // An end at offset 0 lies behind the mark of the paragraph before, so no mark is missing there.
  return start.Offset == 0 && start.Par < end.Par && end.Offset > 0 && end.Offset < doc.GetParLength(end.Par) &&
         end.Offset >= GetTextEnd(*doc.Pars[end.Par]) && doc.Pars[end.Par]->EndsWithMark(scParEnd) &&
         !IsAtNoteEnd(doc, end);
}

bool LeavesLine(TDocEditing& doc, const TFragment& range) {
  return !IsFragmentEmpty(range) &&
         (IsOnlyMarkMissing(doc, range) || EmptiesSectionEnd(doc, range) || WithEndOfWholeSection(doc, range) != range);
}

void DeleteLine(TDocEditing& doc, int par) {
  doc.UpdateSectionRanges();
  const bool beginsSection = doc.GetSection(par)->FirstPar == par;
  if (doc.GetParLength(par) > 1) {  // the page ends there
    TPartedBreaks breaks(doc);
    breaks.MarkBehindText(par);
    breaks.Join();
  } else if (beginsSection && par > 0 && par == doc.GetStoryEnd(stMainText)) {
    DeleteEmptyLastSection(doc);
  } else if (!beginsSection && IsSectionBreakAlone(*doc.Pars[par])) {
    DeleteEmptiedSectionEnd(doc, par);
  } else {
    doc.DeleteText(doc.GetParRange(par), dfTrailingPars | dfMoved | dfEmptied);
  }
}

void DeleteLine(TDocEditing& doc, const TEmptiedLine& line) {
  int par = 0;
  while (par < doc.Pars.Count() && doc.Pars[par] != line.Par) par++;
  if (par == doc.Pars.Count() || GetTextEnd(*doc.Pars[par]) > 0) return;
  TDocPos caret = doc.Caret;
  TCompoundFragment selection = doc.Selection;
  const TFragment place = doc.HasSelection() ? selection.GetBounds() : TFragment{caret, caret};
  if (place.Start.Par <= par && par <= place.End.Par) return;

  const int end = doc.GetStoryEnd(stMainText);
  const TPlaceLeftByChapters chapters(doc);
  DeleteLine(doc, par);
  if (line.Next) line.Next->Begin();
  chapters.Remember();
  const int moved = place.Start.Par > par ? doc.GetStoryEnd(stMainText) - end : 0;
  for (auto& [from, to] : selection) {
    from.Par += moved;
    to.Par += moved;
  }
  caret.Par += moved;
  doc.Selection = selection;
  doc.Caret = doc.GetPostActions().Caret = caret;
}

}  // namespace

TCompoundFragment GetSelectionWithLastMark(TDocEditing& doc) {
  TCompoundFragment ranges = doc.Selection;
  for (auto& [start, end] : ranges) {
    if (IsOnlyMarkMissing(doc, {start, end})) end = doc.GetParEndPos(end.Par);
    end = WithEndOfWholeSection(doc, {start, end}).End;
  }
  AddMarkOfLines(doc, ranges);
  return ranges;
}

void SelectLastMark(TDocEditing& doc) { doc.Selection = GetSelectionWithLastMark(doc); }

TLeftLine::TLeftLine(TDocEditing& doc, const TCompoundFragment& going) : doc_(doc) {
  // Counts the paragraphs that earlier ranges take away, so the ranges must come in document
  // order.
  int gone = 0;
  for (const TFragment& range : going) {
    // A range that ends at offset 0 reaches only to the paragraph before. At the very start of the
    // document this gives -1, hence the check of last.
    const int last = range.End.Par - (range.End.Offset == 0);
    const bool stays = LeavesLine(doc, range), withMark = last >= 0 && range.End >= doc.GetParEndPos(last);
    if (stays) lines_.push_back(range.Start.Par - gone);
    gone += last - range.Start.Par + (withMark && !stays);
  }
  if (going.Count() == 1) next_.emplace(doc, going[0]);
}

void TLeftLine::Remember() const {
  TEmptiedLines lines;
  for (const int par : lines_) {
    // The indices were worked out in advance, so only a paragraph that exists and is empty now is
    // taken.
    if (par < doc_.Pars.Count() && GetTextEnd(*doc_.Pars[par]) == 0) lines.push_back({doc_.Pars[par], next_});
  }
  const int end = doc_.GetStoryEnd(stMainText);
  if (lines.empty() && doc_.Caret.Par == end && EndsWithEmptySection(doc_)) lines.push_back({doc_.Pars[end], next_});
  if (!lines.empty()) ::Remember(doc_, lines);
}

bool HasLeftLine(const TOperation& step) { return RecallFrom<TEmptiedLines>(step).has_value(); }

void DeleteLeftLines(TDocEditing& doc, const std::vector<int32_t>& steps) {
  TEmptiedLines lines;
  // Steps behind UndoIndex have been undone, so their lines are not collected.
  for (int i = 0; i <= doc.UndoIndex && !steps.empty(); i++) {
    const TOperation& step = *doc.UndoSteps[static_cast<size_t>(i)];
    if (std::ranges::find(steps, step.Id) == steps.end()) continue;
    std::ranges::copy(RecallFrom<TEmptiedLines>(step).value_or(TEmptiedLines()), std::back_inserter(lines));
  }
  // Each line is found again by its pointer, since deleting the ones before it can shift the
  // indices.
  for (const TEmptiedLine& line : lines) DeleteLine(doc, line);
}
