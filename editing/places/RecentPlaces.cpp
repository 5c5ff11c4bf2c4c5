// The last places where the user put the caret or changed text, in all open documents, and the way back to them.
#include <algorithm>
#include <deque>

#include "editing/DocEditing.h"
#include "editing/places/FastPlaces.h"
#include "editing/places/FollowedSelection.h"
#include "foundation/core/Host.h"
#include "foundation/core/System.h"

namespace {

constexpr size_t PlaceCount = 5;

struct TPlace {
  TDocEditing* Doc;
  TDocPos Pos;
  std::pair<int32_t, TDocPos> Order() const { return {Doc->Serial, Pos}; }
};

// The oldest first. Never freed: documents may end after everything else.
std::deque<TPlace>& Places() {
  static auto* places = new std::deque<TPlace>;
  return *places;
}

bool IsInText(const TPlace& place) { return place.Pos.Par <= place.Doc->GetStoryEnd(stEndnotes); }

}  // namespace

void TDocEditing::RecordEditPlace(const TDocPos& pos) {
  ForgetEditPlaces(pos);
  if (!HasWindow() || !IsInText({this, pos})) return;
  std::erase_if(Places(), [](const TPlace& place) { return !IsInText(place); });
  if (Places().size() == PlaceCount) Places().pop_front();
  Places().push_back({this, pos});
}

void TDocEditing::ForgetEditPlaces(const TDocPos& pos) {
  std::erase_if(Places(), [&](const TPlace& place) { return place.Doc == this && place.Pos == pos; });
}

void TDocEditing::ForgetAllEditPlaces() {
  std::erase_if(Places(), [&](const TPlace& place) { return place.Doc == this; });
  FreeFastPlaces(*this);
  TFollowedSelection::DocEnded(*this);
}

void TDocEditing::MoveEditPlaces(const TFragment& deleted, const TDocPos& insertedEnd) {
  TFollowedSelection::TextReplaced(*this, deleted, insertedEnd);
  std::erase_if(Places(), [&](const TPlace& place) {
    return place.Doc == this && deleted.Start < place.Pos && place.Pos < deleted.End;
  });
  for (auto& [doc, pos] : Places()) {
    if (doc != this || pos < deleted.End) continue;
    if (pos.Par == deleted.End.Par) pos.Offset += insertedEnd.Offset - deleted.End.Offset;
    pos.Par += insertedEnd.Par - deleted.End.Par;
  }
}

void TDocEditing::GoToRecentPlace() {
  if (GoToReturnPoint()) return;
  std::erase_if(Places(), [](const TPlace& place) { return !IsInText(place) || !place.Doc->HasWindow(); });
  std::vector<TPlace> places(Places().begin(), Places().end());
  std::sort(places.begin(), places.end(), [](const TPlace& a, const TPlace& b) { return a.Order() < b.Order(); });
  TPlace target{this, Caret};
  if (!places.empty()) {
    const auto next =
        std::find_if(places.begin(), places.end(), [&](const TPlace& place) { return target.Order() < place.Order(); });
    target = next == places.end() ? places.front() : *next;
  }
  TDocEditing& doc = *target.Doc;
  if (&doc != this) Host().ActivateDocument(doc.FileName);
  if (doc.EditedField && IsInText(target)) doc.ToggleHeaderFooterEditing();
  doc.CaretHighlightTime = GetTickCountPositive();
  doc.SetCaretAt(target.Pos.Par, target.Pos.Offset, INT32_MAX, cfClearSelection);
}
