#include "editing/text/MultipleTyping.h"

#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"

namespace {

// A place counted from the ends of its story and its paragraph: changes in front of it leave it true.
struct TPlaceFromEnd {
  TPlaceFromEnd(const TDocEditing& doc, const TDocPos& pos)
      : Story(doc.GetStory(pos.Par)),
        Pars(doc.GetStoryEnd(Story) - pos.Par),
        Chars(doc.GetParLength(pos.Par) - pos.Offset) {}
  TDocPos Find(const TDocEditing& doc) const {
    const int par = std::clamp(doc.GetStoryEnd(Story) - Pars, 0, doc.Pars.Count() - 1);
    return {par, std::max(0, doc.GetParLength(par) - Chars)};
  }
  TStory Story;
  int Pars;
  int32_t Chars;
};

}  // namespace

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
  std::vector<TPlaceFromEnd> ends;
  {
    const TFlagScope quiet(doc, {sfNoOvertype, sfNoRefreshPaint});
    doc.Do.Run(daTypeText, [&] {
      for (auto place = places.rbegin(); place != places.rend(); ++place) {
        doc.Caret = place->Start;
        doc.Selection = IsFragmentEmpty(*place) ? TCompoundFragment() : TCompoundFragment(*place);
        doc.TypeText(text);
        ends.emplace_back(doc, doc.Caret);
      }
    });
  }
  doc.OvertypePlaces.clear();
  for (auto end = ends.rbegin(); end != ends.rend(); ++end) doc.OvertypePlaces.push_back(end->Find(doc));
  if (doc.StateFlags[sfActionChanged] && doc.CanUndo()) {
    doc.UndoSteps.back()->PlacesBefore = before;
    doc.UndoSteps.back()->PlacesAfter = doc.OvertypePlaces;
  }
  doc.Repaint();
  return true;
}
