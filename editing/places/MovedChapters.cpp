/*
 * Records how chapters looked when they left, and uses that to give them and their new neighbours
 * page breaks when they return. TLeavingChapters takes a snapshot before the deletion and stores
 * it afterwards, with the levels and breaks of the headings that were left. A later step accepts
 * the record just when the headings still have these levels and breaks. TReturningChapters must be
 * made before the chapters are inserted, as it counts the headings in front of the place;
 * BeginPages runs after that, works out the new order of the old heading indexes and sets breaks
 * and sections by it.
 */
#include "editing/places/MovedChapters.h"

#include <algorithm>
#include <numeric>

#include "editing/DocEditing.h"
#include "editing/places/LinesAboveChapters.h"
#include "editing/text/BreakFormat.h"
#include "editing/undo/Memory.h"

namespace {

TBeginnings ListBeginnings(TDocEditing& doc) {
  TBeginnings list;
  for (const THeading& one : ListHeadings(doc)) list.emplace_back(one.Level, CountBreaksBefore(doc, one.Par));
  return list;
}

std::u16string GetTitle(const TDocEditing& doc, const THeading& heading) {
  const std::u16string text = doc.Pars[heading.Par]->GetText();
  const int32_t start = GetTextStart(doc, heading.Par).Offset, end = GetTextEnd(*doc.Pars[heading.Par]);
  // In a paragraph that holds nothing but breaks, the end may lie in front of the start; the title
  // is empty then.
  return text.substr(static_cast<size_t>(start), static_cast<size_t>(std::max(0, end - start)));
}

// Chapters that were parted, and the breaks between them: when they meet again, all is as it was.
struct TNeighbours {
  std::u16string Front, Behind;
  int Breaks;
};

// The last chapter began a page, and has gone: what is left of it would be an empty one.
void RemoveEmptyPageAtEnd(TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  const TDocPos mark{end, doc.GetParLength(end) - 1};
  int last = end;
  while (last > 0 && GetTextEnd(*doc.Pars[last]) == 0 && !doc.IsInTable(last - 1) &&
         doc.Pars[last - 1]->EndsWithMark(scParEnd))
    last--;
  for (int par = last; par <= end; par++) {
    const int32_t text = GetTextEnd(*doc.Pars[par]);
    if (doc.Pars[par]->GetChar(text) != scPageBreak) continue;
    // A break in a paragraph of its own goes together with the mark of the paragraph above; one
    // behind text is cut off there. The final mark stays in either case, and the format of the
    // paragraph that remains is set again after the join.
    const bool isAlone = par > last;
    const int stays = par - isAlone;
    const TParFormat format = doc.Pars[stays]->Format;
    doc.DeleteText({{stays, isAlone ? doc.GetParLength(stays) - 1 : text}, mark});
    return doc.SetParFormat(stays, format);
  }
}

// While breaks come and go: a position is told by the heading in front of it.
class TPlaceInChapter {
 public:
  // In the heading's own paragraph the offset is counted from the end, and so is negative. Offset
  // 4 in a heading of length 10 is kept as -6; with two breaks more in front, the length is 12 and
  // Find gives 6. The list passed to Find must hold the same headings in the same order.
  TPlaceInChapter(const TDocEditing& doc, const std::vector<THeading>& headings, const TDocPos& pos)
      : heading_(std::ranges::upper_bound(headings, pos.Par, {}, &THeading::Par) - headings.begin() - 1),
        pars_(pos.Par - (heading_ < 0 ? 0 : At(headings).Par)),
        offset_(pars_ == 0 ? pos.Offset - doc.GetParLength(pos.Par) : pos.Offset) {}
  TDocPos Find(const TDocEditing& doc, const std::vector<THeading>& headings) const {
    const int par = (heading_ < 0 ? 0 : At(headings).Par) + pars_;
    const int32_t length = doc.GetParLength(par);
    return {par, pars_ == 0 ? std::max(0, length + offset_) : std::min(offset_, length)};
  }

 private:
  const THeading& At(const std::vector<THeading>& headings) const { return headings[static_cast<size_t>(heading_)]; }

  // These three are initialised in this order, each from those above it.
  ptrdiff_t heading_;
  int pars_;
  int32_t offset_;  // from the end of a heading, in front of which the breaks stand
};

}  // namespace

TLeavingChapters::TLeavingChapters(TDocEditing& doc, const TCompoundFragment& going) : doc_(doc) {
  const auto& [start, end] = going[0];
  // Just one range that starts a paragraph of the main text is remembered; for others moved_ stays
  // empty, and Remember does nothing.
  if (going.Count() > 1 || start.Offset > 0 || doc.GetStory(start.Par) != stMainText) return;
  const std::vector<THeading> headings = ListHeadings(doc);
  const auto first = std::ranges::find(headings, FindTitle(doc, start.Par), &THeading::Par);
  // The paragraph in which the range ends belongs to it if the end lies behind offset 0: with {12,
  // 0} a heading at 12 stays, with {12, 5} it goes.
  const auto next = std::ranges::lower_bound(headings, end.Par + (end.Offset > 0), {}, &THeading::Par);
  if (first >= next) return;
  std::vector<std::u16string> titles;
  for (const THeading& one : headings) titles.push_back(GetTitle(doc, one));
  moved_.emplace(TMovedChapters{.Before{doc, headings, doc.GetStoryEnd(stMainText) + 1},
                                .Titles = titles,
                                .First = static_cast<int>(first - headings.begin()),
                                .Count = static_cast<int>(next - first),
                                .Sections = ListSectionsAsBreaks(doc, headings)});
}

void TLeavingChapters::Remember() {
  if (!moved_) return;
  moved_->Left = ListBeginnings(doc_);
  ::Remember(doc_, *moved_);
}

// The last ones that went, if nobody has changed others since.
static const TMovedChapters* FindMoved(TDocEditing& doc) {
  const auto* moved = FindMemory<TMovedChapters>(doc, [](const auto&) { return true; });
  return moved && moved->Left == ListBeginnings(doc) ? moved : nullptr;
}

// The record has to be found here, while the headings are still as the chapters left them.
// Remember then stores a copy that fits the text without the line.
TPlaceLeftByChapters::TPlaceLeftByChapters(TDocEditing& doc) : doc_(doc), moved_(FindMoved(doc)) {}

void TPlaceLeftByChapters::Remember() const {
  if (!moved_) return;
  TMovedChapters moved = *moved_;
  moved.Left = ListBeginnings(doc_);
  ::Remember(doc_, std::move(moved));
}

TReturningChapters::TReturningChapters(TDocEditing& doc, const TFragment& place) : doc_(doc), moved_(FindMoved(doc)) {
  // Counts the headings in front of the place. A place in a heading's own paragraph lies behind it
  // once there is more than breaks before it.
  for (const THeading& one : ListHeadings(doc))
    place_ += one.Par < place.Start.Par ||
              (one.Par == place.Start.Par && !doc.Pars[one.Par]->OnlyBreaksBefore(place.Start.Offset));
}

bool TReturningChapters::BeginPages() const {
  const std::vector<THeading> now = ListHeadings(doc_);
  if (!moved_ || ssize(now) != ssize(moved_->Left) + moved_->Count) return false;
  const std::vector<int> order = FindOrder();
  TPostActions& asked = doc_.GetPostActions();
  TCompoundFragment selection = asked.Selection;
  std::vector<TDocPos*> kept{&doc_.Caret, &asked.Caret};
  // These pointers lead into the local copy of the selection, which goes back to the pending
  // actions at the very end.
  for (auto& [start, end] : selection) kept.insert(kept.end(), {&start, &end});
  std::vector<TPlaceInChapter> places;
  for (const TDocPos* pos : kept) places.emplace_back(doc_, now, *pos);

  const bool leftEnd = IsSectionBreakAlone(*doc_.Pars[0]);  // of a section with which the text began
  if (!moved_->Sections.Headings.empty()) TurnSectionsToBreaks(doc_, now);
  if (leftEnd && IsPageBreak(*doc_.Pars[0])) doc_.DeleteText(doc_.GetParRange(0));
  FindPages(order).Keep(order, false);
  TurnBreaksToSections(doc_, moved_->Sections, order);
  const int behind = moved_->First + moved_->Count;
  // The chapters that went were the last ones, and another one stands at the end now.
  if (behind == ssize(order) && order.back() != behind - 1) RemoveEmptyPageAtEnd(doc_);

  const std::vector<THeading> headings = ListHeadings(doc_);
  for (size_t i = 0; i < kept.size(); i++) *kept[i] = places[i].Find(doc_, headings);
  asked.Selection = selection;
  return true;
}

std::vector<int> TReturningChapters::FindOrder() const {
  std::vector<int> order(moved_->Titles.size());
  std::iota(order.begin(), order.end(), 0);
  const auto first = order.begin() + moved_->First, behind = first + moved_->Count, place = order.begin() + place_;
  // place_ counts without the chapters that went. Of five headings, 1 and 2 went: with place_ 3
  // the order becomes 0, 3, 4, 1, 2, with place_ 0 it becomes 1, 2, 0, 3, 4, and with place_ 1
  // nothing changes.
  if (place < first)
    std::rotate(place, first, behind);
  else
    std::rotate(first, behind, place + moved_->Count);
  return order;
}

TChapterPages TReturningChapters::FindPages(const std::vector<int>& order) const {
  TChapterPages pages = moved_->Before;
  const auto titleOf = [&](int heading) { return moved_->Titles[static_cast<size_t>(heading)]; };
  for (size_t i = 0; i < order.size(); i++) {
    const int heading = order[i], inFront = i > 0 ? order[i - 1] : -1;
    // A chapter behind its old neighbour keeps the breaks it had. In the order 0, 3, 1, 2, 4, with
    // 1 and 2 moved, this leaves 3, 1 and 4 to be decided; 3 and 1 were parted from what stood in
    // front, and get true below.
    if (inFront == heading - 1) continue;
    const TNeighbours* known = FindMemory<TNeighbours>(doc_, [&](const TNeighbours& one) {
      return inFront >= 0 && one.Front == titleOf(inFront) && one.Behind == titleOf(heading);
    });
    if (known)
      pages.SetBreaks(heading, known->Breaks);
    else
      pages.BeginLikeMost(heading, heading == moved_->First || heading == moved_->First + moved_->Count);
    // The count comes from the snapshot, not from pages, which may have been changed just above.
    if (heading > 0)
      Remember(doc_, TNeighbours{titleOf(heading - 1), titleOf(heading), moved_->Before.GetBreaks(heading)});
  }
  return pages;
}
