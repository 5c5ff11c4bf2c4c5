/*
 * Edits several places of the text in one action. The places are the carets kept in OvertypePlaces
 * together with the ranges of the selection. EditAllPlaces runs the caller's edit on them, and
 * each edit leaves in its place where it ended. TypeNextAt makes those ends the new
 * OvertypePlaces, so the next key meets the same places again. The undo step carries the places of
 * both sides.
 */
#include "editing/text/MultipleTyping.h"

#include "document/layout/ResultPlaces.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"

std::vector<TFragment> CollectTypingPlaces(TDocEditing& doc) {
  std::vector<TFragment> places;
  for (const TDocPos& pos : doc.OvertypePlaces) places.push_back({pos, pos});
  if (!doc.HasSelection() || doc.StateFlags[sfListNumberSelection]) return places;
  TCompoundFragment ranges = GetOwnCellsOfColumns(doc);
  LeaveFoldedText(doc, ranges);
  doc.ExtendOverFollowingCollapsed(ranges);
  if (IsCellBlockSelection(doc, ranges)) doc.SplitAtCells(ranges);
  for (int i = 0; i < ranges.Count(); i++) {
    const TFragment& range = ranges[i];
    if (i > 0 && GoesOnBehindHeading(doc, ranges[i - 1], range)) continue;
    if (!doc.IsRowEnd(range.Start.Par) && !doc.IsParHidden(range.Start.Par)) places.push_back(range);
  }
  return places;
}

bool TakesText(TDocEditing& doc, int par) { return !doc.IsRowEnd(par) && !doc.IsVMergeContinuation(par); }

void LeaveWhatTakesNoText(TDocEditing& doc) {
  // Backwards, since a deletion moves the ranges behind it down by one.
  for (int i = doc.Selection.Count() - 1; i >= 0; i--) {
    if (!TakesText(doc, doc.Selection[i].Start.Par)) doc.Selection.Delete(i);
  }
  if (doc.Selection.Count() == 0) doc.Selection.Reset();
}

namespace {

// There must be at least one place, as the caret goes to the end of the first one.
void EditAllPlaces(TDocEditing& doc, TDocAction action, TUndoKind kind, const std::vector<TFragment>& places,
                   const std::function<void(size_t, TFragment&)>& edit) {
  // Copied up here because TypeNextAt overwrites the list at the end.
  const std::vector<TDocPos> before = doc.OvertypePlaces;
  std::vector<TFragment> edited;
  TResultPlaces results(doc);
  {
    const TFlagScope quiet(doc, {sfNoRefreshPaint});
    doc.Do.Run(action, [&] {
      EditPlaces(doc, kind, places, edit, &edited);
      if (doc.EditedField) results.Note(doc.GetEditedFieldRange());
      doc.GetPostActions().Caret = doc.Caret = edited[0].End;
    });
  }
  // Without a change the last step would be that of an earlier action, whose places must stay.
  if (doc.StateFlags[sfActionChanged] && doc.CanUndo()) doc.UndoSteps.back()->PlacesBefore = before;
  for (TFragment& place : edited) place.End = results.Now(place.End);
  TypeNextAt(doc, edited);
}

}  // namespace

bool TypeAtAllPlaces(TDocEditing& doc, std::u16string_view text) {
  const std::vector<TFragment> places = CollectTypingPlaces(doc);
  if (places.size() < 2) return false;
  std::optional<TCharFormat> chosen;  // else the text looks as it does at each place
  // Read before the first edit, which moves the caret and with it the format found there.
  if (HasNextFormat(doc)) chosen = doc.GetCaretCharFormat();
  EditAllPlaces(doc, daTypeText, ukTyping, places, [&](size_t, TFragment& place) {
    doc.Caret = place.Start;
    doc.Selection = IsFragmentEmpty(place) ? TCompoundFragment() : TCompoundFragment(place);
    if (chosen) ChooseNextFormat(doc, *chosen);
    doc.TypeText(text);
    // An empty range behind the new text, so that the next text is added and replaces nothing.
    place = {doc.Caret, doc.Caret};
  });
  return true;
}

bool DeleteAtAllPlaces(TDocEditing& doc, bool forward) {
  if (doc.OvertypePlaces.empty()) return false;
  EditAllPlaces(doc, daDeleteText, ukDelete, CollectTypingPlaces(doc), [&](size_t, TFragment& place) {
    const TPar& par = *doc.Pars[place.Start.Par];
    const auto isHalf = [&](int32_t offset, char16_t which) { return (par.GetChar(offset) & 0xFC00) == which; };
    // Backspace at 5 takes 4 to 5, Suppr there takes 5 to 6.
    int32_t from = place.Start.Offset - !forward, to = place.Start.Offset + forward;
    // The last unit is the paragraph's end mark. In "abc", of length 4, Suppr at 3 would give to =
    // 4 and does nothing, nor does Backspace at 0. Such a place is kept as it was.
    if (from < 0 || to >= par.Length()) return;
    // Surrogate pairs go as a whole: with one at 4 and 5, Backspace at 6 starts with from = 5,
    // finds the low half and goes back to 4.
    if (forward && isHalf(from, 0xD800)) to++;
    if (!forward && from > 0 && isHalf(from, 0xDC00)) from--;
    doc.DeleteText(MakeParFragment(place.Start.Par, from, to));
    place.Start.Offset = from;
    place.End = place.Start;
  });
  return true;
}

void TypeNextAt(TDocEditing& doc, const std::vector<TFragment>& places) {
  doc.OvertypePlaces.clear();
  for (const TFragment& place : places) doc.OvertypePlaces.push_back(place.End);
  if (doc.CanUndo()) doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->PlacesAfter = doc.OvertypePlaces;
  doc.Repaint();
}
