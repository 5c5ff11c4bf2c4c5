/*
 * Brings the caret or selection to where pasted content can go in, and describes the text on both
 * sides of it. ClearPlace deletes selections that span cells or may hold the end of a section, and
 * leaves simpler ones for the insertion to replace. DescribePlace reads the selection, or the
 * caret as an empty range, so it has to be asked again after either has moved.
 */
#include "formats/paste/PastePlace.h"

#include <algorithm>

#include "editing/Actions.h"
#include "editing/fields/Prompts.h"
#include "editing/formatting/DropCaps.h"
#include "editing/places/CollapsedText.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Tables.h"

void PlaceCaret(TDocFiles& doc, const TDocPos& pos) {
  doc.Selection.Reset();
  LeaveCaretAt(doc, pos);
}

void Choose(TDocFiles& doc, const TFragment& range) {
  // This drops the selection, so the new one is set afterwards; an empty range leaves just the
  // caret.
  PlaceCaret(doc, range.Start);
  if (!IsFragmentEmpty(range)) doc.Selection = TCompoundFragment(range);
}

void ClearPlace(TDocFiles& doc) {
  // Both calls may change what is selected, so the range is read after them.
  doc.PrepareSelectionForTyping();
  SelectPrompt(doc);
  if (doc.HasSelection()) {
    const TFragment range = doc.Selection[0];
    const int first = range.Start.Par, last = std::min(range.End.Par, doc.GetAreaEnd(first));
    const bool rows = (doc.IsInTable(first) || doc.IsInTable(last)) && !doc.InSameCell(first, last);
    // Within one paragraph only a range that includes the mark counts: of length 6, an end at 6
    // does, one at 5 doesn't.
    const bool sections = doc.GetStory(first) == stMainText && doc.Sections.size() > 1 && !doc.IsInTable(first) &&
                          (first < last || range.End.Offset == doc.GetParLength(last));
    if (rows || sections) {
      doc.ReplaceText(range, u"");
      PlaceCaret(doc, doc.Caret);
    }
  }
  // Asked anew, since the deletion above may have left a caret, too.
  if (!doc.HasSelection()) doc.SkipRowEndAtCaret();  // no cell is behind it
}

void PlaceCaretForPars(TDocFiles& doc) {
  if (const TDocPos start = BeforeDropCap(doc, doc.Caret); start != doc.Caret) return PlaceCaret(doc, start);
  const TDocPos behind = SkipHiddenText(doc, doc.Caret);
  if (behind == doc.Caret) return;
  // Hidden text may reach the last paragraph of the main text; the break makes the one that the
  // caret goes to.
  if (behind.Par == doc.GetStoryEnd(stMainText)) doc.InsertText(u"\r", behind);
  PlaceCaret(doc, {behind.Par + 1, 0});
}

bool HasTextBehind(const TPar& par, int32_t offset) { return offset < GetTextEnd(par); }

// Nobody sees the blank at the end of a sentence that was parted from the next one.
static bool IsWritingOn(const TDocFiles& doc) {
  // With no step to undo, or typing as the latest one, a blank before the caret counts as just
  // written.
  return !doc.CanUndo() || doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Kind == ukTyping;
}

TPlaceForText DescribePlace(const TDocFiles& doc, bool wasText) {
  const TFragment place = doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
  const bool hasTextBefore = !doc.Pars[place.Start.Par]->OnlyBreaksBefore(place.Start.Offset);
  const char16_t before = doc.Pars[place.Start.Par]->GetChar(place.Start.Offset - 1);
  // A selection from {3, 2} to {4, 0} ends with the mark of paragraph 3: the text of 4 isn't
  // behind it, nor was it in several. With an end at {4, 1} it was.
  return {.HasTextBefore = hasTextBefore,
          .HasTextBehind = HasTextBehind(*doc.Pars[place.End.Par], place.End.Offset) &&
                           (place.End.Offset > 0 || place.End.Par == place.Start.Par),
          .IsBehindBlank = hasTextBefore && BlankChars.Contains(before) && IsWritingOn(doc),
          .WasText = wasText,
          .WasInSeveral = place.Start.Par < place.End.Par && place.End.Offset > 0};
}
