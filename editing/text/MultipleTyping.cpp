#include "editing/text/MultipleTyping.h"

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"

std::vector<TFragment> CollectTypingPlaces(TDocEditing& doc) {
  std::vector<TFragment> places;
  for (const TDocPos& pos : doc.OvertypePlaces) places.push_back({pos, pos});
  if (!doc.HasSelection() || doc.StateFlags[sfListNumberSelection]) return places;
  TCompoundFragment ranges = doc.Selection;
  if (IsCellBlockSelection(doc, ranges)) doc.SplitAtCells(ranges);
  for (const TFragment& range : ranges) {
    if (!doc.IsRowEnd(range.Start.Par) && !doc.IsParHidden(range.Start.Par)) places.push_back(range);
  }
  return places;
}

bool TypeAtAllPlaces(TDocEditing& doc, std::u16string_view text) {
  const std::vector<TFragment> places = CollectTypingPlaces(doc);
  if (places.size() < 2) return false;
  const std::vector<TDocPos> before = doc.OvertypePlaces;
  std::vector<TFragment> typed;
  {
    const TFlagScope quiet(doc, {sfNoOvertype, sfNoRefreshPaint});
    doc.Do.Run(daTypeText, [&] {
      const auto type = [&](size_t, TFragment& place) {
        doc.Caret = place.Start;
        doc.Selection = IsFragmentEmpty(place) ? TCompoundFragment() : TCompoundFragment(place);
        doc.TypeText(text);
        place = {doc.Caret, doc.Caret};
      };
      EditPlaces(doc, ukTyping, places, type, &typed);
      doc.GetPostActions().Caret = doc.Caret = typed[0].End;
    });
  }
  if (doc.StateFlags[sfActionChanged] && doc.CanUndo()) doc.UndoSteps.back()->PlacesBefore = before;
  TypeNextAt(doc, typed);
  return true;
}

void TypeNextAt(TDocEditing& doc, const std::vector<TFragment>& places) {
  doc.OvertypePlaces.clear();
  for (const TFragment& place : places) doc.OvertypePlaces.push_back(place.End);
  if (doc.CanUndo()) doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->PlacesAfter = doc.OvertypePlaces;
  doc.Repaint();
}
