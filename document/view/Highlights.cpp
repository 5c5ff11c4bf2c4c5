// The second highlights: where else the selected text stands, and what the search panel has found.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

constexpr int LongestCounted = 1024;  // characters
constexpr int RepaintDelay = 100;     // milliseconds: the next count may be finished by then

// "l'eau" holds the word "eau".
bool PartsWords(std::u16string_view text, int32_t offset) {
  const auto separates = [](char16_t c) { return IsWordSeparator(c) || c == u'\'' || c == u'’'; };
  const auto at = static_cast<size_t>(offset);
  // Either end of the text will do, and so will a separator on either side of the offset.
  return at == 0 || at >= text.size() || separates(text[at - 1]) || separates(text[at]);
}

}  // namespace

void TDocView::StartOccurrenceCount() {
  ClearOccurrences();
  // The old count is gone by now, so each return from here on leaves no occurrences at all.
  if (EditOptions.Flags & eoNoOccurrences || IsSpotMode() || !HasSingleSelection()) return;
  TFragment range = Selection[0];
  if (range.Start.Par != range.End.Par || range.End.Offset - range.Start.Offset > LongestCounted) return;
  const std::u16string text = Pars[range.Start.Par]->GetText();
  // The mark that ends a cell or a row isn't part of what is looked for.
  if (range.End.Offset == std::ssize(text) && (text.back() == scCellEnd || text.back() == scRowEnd)) range.End.Offset--;
  if (!PartsWords(text, range.Start.Offset) || !PartsWords(text, range.End.Offset)) return;
  // Blanks and punctuation alone aren't worth a count: one letter or digit is needed.
  if (std::none_of(text.begin() + range.Start.Offset, text.begin() + range.End.Offset, IsCharAlphaNumericW)) return;
  OccurrenceCount = {.State = TOccurrenceCount::Counting,
                     .Counted = range,
                     .Text = GetTextWithSigns(*this, range, stCodes),
                     .NextPar = GetTextAndNotesRange(*this).Start.Par};
  Host().RequestUIUpdate();
}

void TDocView::FinishOccurrenceCount() {
  OccurrenceCount.State = TOccurrenceCount::Finished;
  for (const TFragment& range : OccurrenceCount.Found) {
    // Found holds the selected text too; what overlaps that is left out of the second highlights.
    if (!IntersectFragments(range, OccurrenceCount.Counted)) Occurrences.Gather(range);
  }
  if (HasOccurrences()) Repaint();
  Host().RequestUIUpdate();
}

void TDocView::ClearOccurrences() {
  // While sfPreviewSelecting is set, the count outlives a change of the selection.
  if (StateFlags[sfPreviewSelecting] || OccurrenceCount.State == TOccurrenceCount::Idle) return;
  if (!Occurrences.IsCaretOnly()) ScheduleRepaint(RepaintDelay);
  Occurrences.Reset();
  OccurrenceCount = {};
  Host().RequestUIUpdate();
}

bool TDocView::HasOccurrences() const {
  // More than one, since the selected text is counted as well.
  return OccurrenceCount.State == TOccurrenceCount::Finished && OccurrenceCount.Count() > 1 && HasSingleSelection() &&
         !PrintPreview && !IsFindHighlightActive();
}

void TDocView::SelectOccurrences() {
  // A copy, taken before AcceptPreview and SelectionChanged, so that it doesn't matter here what
  // they do to the count.
  TCompoundFragment found = OccurrenceCount.Found;
  AcceptPreview(false);
  if (found.IsCaretOnly()) return;
  Selection = std::move(found);
  SelectionChanged();
  Repaint();
  Host().RequestUIUpdate();
}

void TDocView::ShowFindHighlight(TCompoundFragment hits) {
  // The same hits again cost no repaint.
  if (hits == FindHits) return;
  FindHits = std::move(hits);
  ScheduleRepaint(RepaintDelay);
}
