/*
 * Keeps a short list of text positions across documents and moves the caret from one to the next.
 * A new place goes to the back of one shared queue, and the oldest falls out when it is full.
 * Replaced text has to be reported here, or the places behind it would point at other characters.
 * A document that ends has to be taken out, since the queue holds bare pointers.
 */
#include "editing/places/RecentPlaces.h"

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

void RecordEditPlace(TDocEditing& doc, const TDocPos& pos) {
  ForgetEditPlaces(doc, pos);
  if (!doc.HasWindow() || !IsInText({&doc, pos})) return;
  // Done before counting, so that places which have left the text don't push out an older one that
  // still holds.
  std::erase_if(Places(), [](const TPlace& place) { return !IsInText(place); });
  if (Places().size() == PlaceCount) Places().pop_front();
  Places().push_back({&doc, pos});
}

void ForgetEditPlaces(const TDocEditing& doc, const TDocPos& pos) {
  std::erase_if(Places(), [&](const TPlace& place) { return place.Doc == &doc && place.Pos == pos; });
}

void ForgetAllEditPlaces(const TDocEditing& doc) {
  std::erase_if(Places(), [&](const TPlace& place) { return place.Doc == &doc; });
  FreeFastPlaces(doc);
  TFollowedSelection::DocEnded(doc);
}

void MoveEditPlaces(const TDocEditing& doc, const TFragment& deleted, const TDocPos& insertedEnd) {
  TFollowedSelection::TextReplaced(doc, deleted, insertedEnd);
  std::erase_if(Places(), [&](const TPlace& place) {
    return place.Doc == &doc && deleted.Start < place.Pos && place.Pos < deleted.End;
  });
  for (auto& [owner, pos] : Places()) {
    if (owner != &doc || pos < deleted.End) continue;
    // Compares the old Par, so it comes before the next line. When 3:4 to 5:2 gives way to text
    // ending at 3:7, a place at 5:6 gets offset 6 + 7 - 2 = 11 and paragraph 5 + 3 - 5 = 3.
    if (pos.Par == deleted.End.Par) pos.Offset += insertedEnd.Offset - deleted.End.Offset;
    pos.Par += insertedEnd.Par - deleted.End.Par;
  }
}

void GoToRecentPlace(TDocEditing& doc) {
  if (GoToReturnPoint()) return;
  std::erase_if(Places(), [](const TPlace& place) { return !IsInText(place) || !place.Doc->HasWindow(); });
  // A copy is sorted, as the queue itself has to stay in order of age.
  std::vector<TPlace> places(Places().begin(), Places().end());
  std::sort(places.begin(), places.end(), [](const TPlace& a, const TPlace& b) { return a.Order() < b.Order(); });
  TPlace target{&doc, doc.Caret};
  if (!places.empty()) {
    const auto next =
        std::find_if(places.begin(), places.end(), [&](const TPlace& place) { return target.Order() < place.Order(); });
    target = next == places.end() ? places.front() : *next;
  }
  TDocEditing& other = *target.Doc;
  if (&other != &doc) Host().ActivateDocument(other.FileName);
  if (other.EditedField && IsInText(target)) other.ToggleHeaderFooterEditing();
  other.CaretHighlightTime = GetTickCountPositive();
  other.SetCaretAt(target.Pos.Par, target.Pos.Offset, INT32_MAX, cfClearSelection);
}
