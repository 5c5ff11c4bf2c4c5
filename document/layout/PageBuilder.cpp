/*
 * Fills a page with the document's main text, its notes and its headers and footers. Layout goes
 * by trial: a checkpoint is saved, boxes are built, and the checkpoint is restored when a shape
 * found a place, a height didn't fit or a heading was left alone. No cursor is kept for the text;
 * the next position is worked out from the last main line that stands on a page, so taking boxes
 * back also takes back the progress. The body is a stack of section areas, with columns in them
 * and one box per story in each column. The answer of each area tells whether to start again, to
 * put another section below or to end the page. Headers have to be laid out before footers, and
 * both before the body, since they settle the room and the margins it starts from.
 */
#include "document/layout/PageBuilder.h"

#include <algorithm>
#include <map>

#include "document/layout/PageSides.h"
#include "document/layout/RangeLayout.h"
#include "document/layout/ShapeFlow.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/UnusedHeaders.h"
#include "foundation/settings/ViewOptions.h"

namespace {

constexpr int32_t SeparatorHeight = 270;  // above notes
constexpr int32_t RoomBelowText = 48;
constexpr int32_t LeastText = 1000;  // of a page that a high header and footer leave: some lines

}  // namespace

// Searches the pages from the last one back, so the cost stays small while the document grows.
// Line is null as long as no main text stands anywhere; callers take that as the start of the
// document.
TLastMainLine FindLastMainLine(TDocLayout& doc) {
  TLastMainLine last;
  for (int i = doc.PageCount() - 1; i >= 0 && !last.Line; i--) {
    last.Line = doc.Pages[static_cast<size_t>(i)]->LastLine(StorySet(stMainText));
  }
  if (!last.Line) return last;
  const TPar& par = *last.Line->Par;
  last.Par = par.GetIndex();
  last.EndsPar = last.Line->EndChar() >= par.Length();
  int first, end;
  // When the paragraph behind lies in a collapsed range, Par jumps to the end of that range, so
  // that layout goes on behind it. With a last line in paragraph 4 and 5 to 7 collapsed, Par
  // becomes 7 and the next position is in 8. A section break in 7 then counts as ended, too.
  if (last.EndsPar && doc.FindCollapsedRange(last.Par + 1, first, end)) last.Par = end;
  if (last.EndsPar) last.Ended = doc.Pars[last.Par]->GetSectionBreak();
  return last;
}

bool IsPlaced(const TDocLayout& doc, const TDocPos& pos) {
  const TPar& par = *doc.Pars[pos.Par];
  if (par.Lines.IsEmpty()) return doc.IsParPlacedToEnd(pos.Par);
  const TLine& line = *par.Lines[par.LineAtOffset(pos.Offset)];
  // A position at the very end of a line belongs to what follows, so it counts as placed only if
  // the paragraph ends there as well.
  return line.Box && (pos.Offset < line.EndChar() || line.EndChar() >= par.Length());
}

bool HasBodyShapes(const TPage& page) {
  return std::any_of(page.Shapes.begin(), page.Shapes.end(),
                     [](const TShape* shape) { return shape->PlacedStory != stHeadersFooters; });
}

// A page that has nothing but its header and footer counts as blank; notes or a shape of the body
// are enough to make it not blank.
bool IsBlank(const TPage& page) { return !HasBodyShapes(page) && !page.FirstLine(~StorySet(stHeadersFooters)); }

// --- The body

namespace {

// The first of the headings in front of a paragraph that it must stand with.
int FindTitles(TDocLayout& doc, int par, int top) {
  while (par > top && !doc.IsInTable(par - 1) && KeepsWith(doc, par - 1) == par) par--;
  return par;
}

// Where a page has to end so that a line goes to the next one with all that must stand with it: no line alone, and the
// headings in front of it. Of what fills the page from its top, the line goes without the rest.
TDocPos FindPageEnd(TDocLayout& doc, const TDocPos& line, const TDocPos& top) {
  const TPar& own = *doc.Pars[line.Par];
  TDocPos end = line;
  // A last line takes the one before it along, and a first line doesn't stay behind alone. Of five
  // lines, moving index 4 becomes index 3, and three lines stay. Of three, index 2 becomes 1,
  // which would leave one line, so the offset is 0 and the paragraph goes whole. A drop cap needs
  // one line more to stay.
  if (line.Offset > 0 && own.Format[ppWidowControl] == 1) {
    int index = own.LineAtOffset(line.Offset, INT_MAX);
    if (index == own.GetLineCount() - 1) index--;
    end.Offset = index <= (own.Has(pfDropCap) ? 2 : 1) ? 0 : own.Lines[index]->FirstChar;
  }
  if (own.Format[ppKeepTogether] == 1) end.Offset = 0;
  if (end <= top) return line;
  if (end.Offset > 0) return end;
  // Headings matter only when the paragraph goes from its start. If they reach up to the top of
  // the page, moving them would leave nothing on it, so they stay and just the paragraph goes.
  const int par = FindTitles(doc, end.Par, top.Par);
  return TDocPos{par, 0} > top ? TDocPos{par, 0} : end;
}

}  // namespace

void TPageBuilder::LayoutBody() {
  // Has to be read before anything is placed: afterwards the last main line would be one of this
  // very page.
  const TDocPos first = NextPos(FindLastMainLine(doc_));
  const int start = page_.SaveCheckpoint();
  PlaceBody();
  // A title equal to first means that there is nothing to move. As it must lie behind first, the
  // second pass keeps at least some text on the page, and the paragraph in front of the title
  // exists.
  if (const TDocPos title = FindLeftTitle(first); title > first) {
    end_ = doc_.GetParEndPos(title.Par - 1);
    page_.RestoreCheckpoint(start);
    PlaceBody();
  }
  page_.DropCheckpoint(start);
}

// What keeps with the columns behind it, and stands alone at the foot of the page.
TDocPos TPageBuilder::FindLeftTitle(const TDocPos& first) const {
  const TLastMainLine last = FindLastMainLine(doc_);
  // Asked only where the page's text ends at a continuous break.
  if (doc_.IsDraft() || !last.Ended || last.Ended->Format.BreakKind != sbContinuous || last.Line->Box->Page != &page_)
    return first;
  const int end = last.Line->Has(lfJoinedPrevious) ? last.Par - 1 : last.Par;  // a break alone shows at its end
  const TPar& par = *doc_.Pars[end];
  const bool keeps = par.Format[ppKeepWithNext] == 1 && !par.HoldsBreak(false) && !doc_.IsInTable(end);
  const int next = last.Par + 1;
  if (!keeps || next > doc_.GetStoryEnd(stMainText) || doc_.Pars[next]->Format[ppPageBreakBefore] == 1) return first;
  // With a note at its foot, the next page would end there, too.
  if (last.Ended->FootnoteOptions.Position == npPageBottom) {
    // Looks at the headings above as well, since they would move together with the last paragraph.
    // A single note reference in any of them leaves all in place.
    for (int i = FindTitles(doc_, end, first.Par); i <= end; i++) {
      const auto& lines = doc_.Pars[i]->Lines;
      if (std::any_of(lines.begin(), lines.end(), [](const TLine* line) { return line->GetLastNoteRef(false); }))
        return first;
    }
  }
  const TDocPos title = FindPageEnd(doc_, {end, 0}, first);
  return title.Offset == 0 ? title : first;
}

// One that stands at the foot of a column, while its text found room in the next, which it doesn't reach.
const TShape* TPageBuilder::FindShapeLeftInColumn(int firstPar) const {
  for (TShape* shape : page_.Shapes) {
    if (shape->PlacedStory != stMainText || !shape->MovesWithText(spPosRelV) || !shape->IsPlaced()) continue;
    // Lets the balancing of one section pass over shapes that belong to the text above it.
    if (shape->AnchorPar->GetIndex() < firstPar) continue;
    TBox& box = *shape->GetAnchorLine()->Box;
    if (box.Page != &page_ || box.GetTableBox()) continue;
    const TBox& column = *box.GetPageContainer();
    // The anchor has gone to a later column than the one in which the shape was placed, and the
    // shape ends before the text of that later column begins.
    if (column.ColumnIndex > shape->PlacedColumn && shape->Rect.right <= column.Bounds.left + column.Margins.left)
      return shape;
  }
  return nullptr;
}

// Its line begins a column, with all that must stand with it. False when it has tried to.
bool TPageBuilder::BeginColumnWith(const TShape& shape, const TDocPos& first, int lastPar) {
  const int par = shape.AnchorPar->GetIndex();
  TDocPos end = FindPageEnd(doc_, {par, shape.AnchorLineStart}, first);
  // The start of a paragraph is turned into the end of the one before: {7, 0} becomes the end of
  // paragraph 6. LayoutText takes such a position as the end of its range.
  if (end.Offset == 0 && end.Par > 0) end = doc_.GetParEndPos(end.Par - 1);
  // Each end can be inserted once. That bounds the number of new tries, as the callers start again
  // after every true.
  if (end <= first || !columnEnds_.insert(end).second) return false;
  // Shapes anchored in the text that moves have to find their places anew. The loop runs backwards
  // because deleting shifts the entries behind.
  for (int i = page_.Shapes.Count() - 1; i >= 0; i--) {
    const TShape& other = *page_.Shapes[i];
    const int anchor = other.AnchorPar->GetIndex();
    if (other.PlacedStory == stMainText && anchor >= par && anchor <= lastPar) page_.Shapes.Delete(i);
  }
  return true;
}

void TPageBuilder::PlaceBody() {
  // Without floating shapes nothing can ask for a new start, so sections are simply stacked until
  // one completes the page.
  if (!doc_.HasFloatingShapes()) {
    while (BuildPageBody() == TAnswer::Continues) {
    }
    return;
  }
  // Each shape that finds its place starts the page again, now with the text flowing round it. When it thereby pushes
  // its own anchor to the next page, it goes there too, and the text ends in front of the anchor.
  page_.PlacedShapes = std::make_unique<TList<TShape*>>();
  const int start = page_.SaveCheckpoint();
  const TDocPos first = NextPos(FindLastMainLine(doc_));
  TShape* shape = nullptr;
  while (true) {
    TAnswer answer;
    while ((answer = BuildPageBody()) == TAnswer::Continues) {
    }
    if (answer == TAnswer::Again) {
      // The shape placed last is the one that caused the new start. It is remembered to check,
      // once the text has settled, whether its anchor still stands on a page.
      shape = page_.Shapes.Last();
      page_.RestoreCheckpoint(start, true);
      continue;
    }
    // Comes before the test of the anchor, because a new column end changes where the text goes.
    // The shape is forgotten then, as its place no longer tells anything.
    const TShape* left = FindShapeLeftInColumn();
    if (left && BeginColumnWith(*left, first)) {
      page_.RestoreCheckpoint(start, true);
      shape = nullptr;
      continue;
    }
    if (!shape || shape->IsPlaced()) break;
    TDocPos anchor = FindPageEnd(doc_, {shape->AnchorPar->GetIndex(), shape->AnchorLineStart}, first);
    if (anchor.Offset == 0 && anchor.Par > 0) anchor = doc_.GetParEndPos(anchor.Par - 1);
    // An end at or before first would leave the page without text, and one at or behind end_ would
    // change nothing. So end_ moves strictly forward in the text with each round that goes on, and
    // the loop ends.
    if (anchor <= first || anchor >= end_) break;
    end_ = anchor;
    page_.PlacedShapes->Add(shape);
    page_.RestoreCheckpoint(start);
    shape = nullptr;
  }
  page_.DropCheckpoint(start);
  page_.PlacedShapes.reset();
  SettleStoredPlaces(page_);
  page_.SettleShapes();
}

TPageBuilder::TAnswer TPageBuilder::BuildPageBody() {
  const int start = page_.SaveCheckpoint();
  // The first build has no limit on its height. What it needs is the upper bound for balancing.
  TAnswer answer = BuildSectionArea(INT_MAX);
  TBox* area = page_.LastSectionArea();
  if (SectionEnded(answer) && !doc_.IsDraft() && section_->Format.ColumnCount > 1) {
    answer = BalanceColumns(start, area->Height());
    // Balancing takes the first area back and builds others, so the old pointer is of no use any
    // more.
    area = page_.LastSectionArea();
  }
  // After Again, PlaceBody takes the whole body back, so finishing the area would be wasted. An
  // area without lines is removed here, lest an empty box remain on the page.
  if (answer != TAnswer::Again) {
    if (area->HasNoLines()) {
      page_.RestoreCheckpoint(start);
    } else {
      FinishArea(*area, answer);
    }
  }
  page_.DropCheckpoint(start);
  return answer;
}

// Whether it did so at a continuous break, where columns are balanced.
bool TPageBuilder::SectionEnded(TAnswer answer) const {
  // Complete can hide a section that did end: its footnotes at the foot keep the next one off the
  // page, but its columns are to be balanced all the same.
  return answer == TAnswer::Continues || (answer == TAnswer::Complete && section_->EndsPageForFootnotes);
}

// Finds the smallest height in which the section still ends. Notes at the foot of the page stand below it.
TPageBuilder::TAnswer TPageBuilder::BalanceColumns(int checkpoint, int32_t height) {
  page_.RestoreCheckpoint(checkpoint);
  // Shapes that stand where their paragraph does will find new places.
  const TDocPos first = NextPos(FindLastMainLine(doc_));
  std::map<const TShape*, RECT> places;  // round which the text above flows
  for (int i = page_.Shapes.Count() - 1; i >= 0; i--) {
    const TShape& shape = *page_.Shapes[i];
    const bool moves = shape.MovesWithText(spPosRelH) || shape.MovesWithText(spPosRelV);
    const int anchor = shape.AnchorPar->GetIndex();
    if (!moves || anchor < first.Par || anchor > section_->LastPar) continue;
    // The old place is kept to find out at the end whether the shape has moved, since text above
    // may already flow round it there.
    places[&shape] = shape.Rect;
    page_.Shapes.Delete(i);
  }
  const int start = page_.SaveCheckpoint();
  // Each try may add column ends that suit its own height only, so all of them begin from the same
  // set, and it is put back at the end.
  const std::set<TDocPos> columnEnds = columnEnds_;
  // One try at a given height: repeats the area until neither a newly placed shape nor a shape
  // left in its column asks for another round.
  const auto build = [&](int32_t limit) {
    columnEnds_ = columnEnds;
    while (true) {
      const TAnswer answer = BuildSectionArea(limit);
      if (answer != TAnswer::Again) {
        const TShape* left = FindShapeLeftInColumn(first.Par);
        if (!left || !BeginColumnWith(*left, first, section_->LastPar)) return answer;
      }
      page_.RestoreCheckpoint(start, true);
    }
  };
  if (doc_.HasFloatingShapes()) {  // they stood elsewhere when the height was found
    build(INT_MAX);
    height = page_.LastSectionArea()->Height();
    page_.RestoreCheckpoint(start);
  }
  // A binary search in which the section is taken to end at high and is known not to end below
  // low. With a height of 8000 the first try is 4000: if the section ends there, high becomes
  // 4000, otherwise low becomes 4001. Each try is taken back before the next.
  int32_t low = 1, high = height;
  {
    const TFlagScope balancing(doc_, {sfBalancingColumns});
    while (low < high) {
      const int32_t middle = low + (high - low) / 2;
      if (SectionEnded(build(middle))) {
        high = middle;
      } else {
        low = middle + 1;
      }
      page_.RestoreCheckpoint(start);
    }
  }
  // The search leaves no boxes behind, and its last try may have been too low, so the height found
  // is built once more, now without the balancing flag.
  const TAnswer answer = build(high);
  columnEnds_ = columnEnds;
  page_.DropCheckpoint(start);
  const bool moved = std::ranges::any_of(page_.Shapes, [&](const TShape* shape) {
    const auto place = places.find(shape);
    return place != places.end() && place->second != shape->Rect;
  });
  return moved && balanced_.insert(section_).second ? TAnswer::Again : answer;  // once: they may move with that text
}

void TPageBuilder::FinishArea(TBox& area, TAnswer answer) {
  const bool draft = doc_.IsDraft();
  const bool cropped = (ViewOptions.Flags & voHideWhiteSpace) && !doc_.PrintPreview && !doc_.IsLayoutComplete();
  int32_t granted;
  // With footnotes at the foot, the area takes the rest of the page even if the text is short, for
  // they have to stand at its bottom.
  const bool fillsPage = answer == TAnswer::Complete || HasNotesAtFoot();
  if (fillsPage && !draft && !cropped) page_.RequestHeight(&area, page_.Height(), true, granted);
  for (TBox* column : area) {
    // All columns get the height of the area; only then is it known how much room is left between
    // text and notes.
    column->SetBottom(column->Bounds.top + area.Height());
    if (draft)
      column->StackChildren();
    else
      ArrangeNotes(*column);
    for (TBox* story : *column) story->StackChildren();
  }
  // The limit served the search for the height. It is lifted now that the boxes stand.
  area.MaxHeight = INT_MAX;
  area.TextBottom = 0;
  if (area.Count() < 2 || !section_->Format.SeparatorLine) return;
  for (const TBox* column : area) {
    // The lowest end of the text in any column counts, without the extra room below it. Ends of
    // 5048 with 48 extra and of 4200 with none give 5000.
    if (!column->IsEmpty())
      area.TextBottom = std::max(area.TextBottom, column->Last()->Bounds.bottom - column->ExtraBottom);
  }
}

// Endnotes stand below the text, footnotes below these or at the bottom of the column.
void TPageBuilder::ArrangeNotes(TBox& column) {
  const auto find = [&](uint8_t story) {
    int i = column.Count() - 1;
    while (i >= 0 && column[i]->Story != story) i--;
    return i;
  };
  const bool atBottom = section_->FootnoteOptions.Position == npPageBottom;
  // Each box found is taken out and added at the end, so after both rounds the text comes first
  // and the notes follow in the wanted order. A story without a box is passed over.
  for (const uint8_t story : {atBottom ? stEndnotes : stFootnotes, atBottom ? stFootnotes : stEndnotes}) {
    const int place = find(story);
    if (place >= 0) column.Add(column.Take(place));
  }
  if (atBottom && find(stFootnotes) >= 0) {
    if (column.Count() == 1) return column.BottomChildren(false);
    TBox* above = column[column.Count() - 2];
    int32_t used = 0;
    for (const TBox* child : column) used += child->Height();
    // The box above the footnotes is stretched by the room left, which pushes them to the bottom.
    // In an inner height of 10000 with boxes of 6000 and 1500, it grows by 2500. If they are too
    // high already, nothing changes.
    above->SetBottom(above->Bounds.bottom + std::max(0, column.InnerHeight() - used));
  }
  column.StackChildren();
}

// --- One section's area

TPageBuilder::TAnswer TPageBuilder::BuildSectionArea(int32_t heightLimit) {
  // The footer, if it is there, stays the last child, so the new area goes in front of it. Its top
  // is the bottom of what stands above, be it the header or another section.
  const bool footer = !page_.IsEmpty() && page_.Last() == page_.FooterBox;
  const int place = page_.Count() - (footer ? 1 : 0);
  const int32_t top = place > 0 ? page_[place - 1]->Bounds.bottom : page_.Margins.top;
  TBox* area = page_.InsertChild(place, std::make_unique<TBox>(&page_));
  area->Flags = bfSectionArea;
  area->Bounds = {0, top, page_.Width(), top};

  const bool draft = doc_.IsDraft();
  uint32_t breaks = 0;
  TSection* ended = nullptr;
  for (int i = 0; i == 0 || (!draft && i < section_->Format.ColumnCount); i++) {
    const TLastMainLine last = FindLastMainLine(doc_);
    // Read anew for each column, because the column before has placed text since.
    ended = last.Ended;
    if (i == 0) ChooseSection(last);
    TBox* column = MakeColumn(*area, i);
    (section_->FootnoteOptions.Position == npPageBottom ? column : area)->MaxHeight = heightLimit;
    // Noted before the notes are laid out: even if they all fit now, this column began with notes
    // of earlier text.
    const bool notesFirst = HasNotesPending();
    const bool textDone = last.Line && doc_.IsMainTextPlaced();
    uint32_t notes = LayoutNotes(*column, stFootnotes);
    // Endnotes wait until no footnote is pending, and come here only when the text in front of
    // them is over, or in a draft.
    if (!page_.Footnotes && (draft || ended || textDone)) notes |= LayoutNotes(*column, stEndnotes);
    if (notes & lrShapePlaced) return TAnswer::Again;
    if (!draft && !HasNotesPending()) {
      const int32_t kind = ended && ended != section_ ? ended->Format.BreakKind : sbContinuous;
      if (MustWaitForSide(kind)) break;
      // Text stopped at a break in an earlier column, and the columns since were used for its
      // notes only. With these placed, nothing more belongs here.
      if (breaks & (lrPageBreak | lrSectionBreak)) break;
    }
    if (textDone) {
      // The text is finished, so further columns are made only as long as notes are left for them.
      if (!HasNotesPending()) break;
      continue;
    }
    if (ended && notesFirst) {  // the next section begins in an area of its own
      if (!HasNotesPending()) break;
      continue;
    }

    const uint32_t result = LayoutText(*column, last);
    if (result & lrShapePlaced) return TAnswer::Again;
    breaks |= result & lrBreaks;
    if (result & lrSectionBreak && !draft && section_->EndnoteOptions.Position == npSectionEnd) {
      CollectSectionEndnotes();
      LayoutNotes(*column, stEndnotes);
    }
    // Reaching end_ isn't enough: it may have been drawn forward for a shape or a title, and then
    // text is still to come.
    if (result & lrDone && end_ == doc_.GetMainTextRange().End) LayoutFinalNotes(*column);
    if (result & lrUnchanged && !HasBodyShapes(page_)) break;  // beside those, the next column may have room
    // After a break or the end of the text, the loop goes on only to find columns for notes that
    // are still waiting.
    if (result & (lrPageBreak | lrSectionBreak | lrDone) && !HasNotesPending()) break;
  }

  for (TBox* column : *area) {
    // Only a column whose last box ends in a line gets room below it. What was granted, at most
    // what there is, is kept in ExtraBottom so that it can be taken off again.
    if (column->IsEmpty() || column->Last()->IsEmpty() || !column->Last()->Last()->Has(bfLineBox)) continue;
    int32_t granted = 0;
    column->Last()->RequestHeight(column->Last()->Last(), RoomBelowText, true, granted);
    column->ExtraBottom = granted;
  }
  // The section also counts as ended if its break came earlier and this area just held its
  // remaining notes.
  return EndOfArea(*area, (breaks & lrSectionBreak) || ended == section_);
}

// A section that begins on an odd or even page leaves one empty where it has to.
bool TPageBuilder::MustWaitForSide(int32_t breakKind) const {
  if (page_.PageIndex == 0) return false;
  const TPage& before = *doc_.Pages[static_cast<size_t>(page_.PageIndex) - 1];
  // If the page before is a left one, this is a right one, and a section that begins on an even
  // page has to wait. A blank page before ends the wait, so it doesn't leave two in a row.
  return !IsBlank(before) && breakKind == (IsLeftPage(before) ? sbEvenPage : sbOddPage);
}

namespace {

// It begins with a mere break, or is the empty end of the text: that shows nothing, and needs no room below notes.
bool EndsPageAtOnce(const TPar& par) {
  const TSection* section = par.Length() == 1 ? par.GetSectionBreak() : nullptr;
  return par.GetChar(0) == scPageBreak || (section && section->Format.BreakKind != sbContinuous) ||
         (par.Length() == 1 && EndsColumns(par));
}

}  // namespace

// Whether another section may continue below.
TPageBuilder::TAnswer TPageBuilder::EndOfArea(const TBox& area, bool sectionEnds) {
  section_->EndsPageForFootnotes = false;
  if (!sectionEnds || section_->Format.BreakKind != sbContinuous || HasNotesPending() || area.HasNoLines()) {
    return TAnswer::Complete;
  }
  doc_.UpdateSectionRanges();
  const auto& lines = doc_.Pars[section_->LastPar]->Lines;
  // There is no next section to put below when this one reaches the end of the main text, nor may
  // one follow when the last line has a break in front of its mark.
  if (section_->LastPar >= doc_.GetStoryEnd(stMainText) || (!lines.IsEmpty() && lines.Last()->Has(lfBreakBeforeMark)))
    return TAnswer::Complete;
  // Notes at the foot leave no room for the next section, unless its first paragraph needs none
  // because it ends the page at once.
  section_->EndsPageForFootnotes = HasNotesAtFoot() && !EndsPageAtOnce(*doc_.Pars[section_->LastPar + 1]);
  return section_->EndsPageForFootnotes ? TAnswer::Complete : TAnswer::Continues;
}

void TPageBuilder::ChooseSection(const TLastMainLine& last) {
  // While notes are pending, the section that ended stays the current one, so that they get its
  // columns. The minimum keeps the paragraph valid when the last section has ended at the end of
  // the text.
  const bool next = last.Ended && !HasNotesPending();
  section_ = doc_.GetSection(std::min(next ? last.Par + 1 : last.Par, doc_.GetStoryEnd(stMainText)));
  const TNoteOptions &foot = section_->FootnoteOptions, &end = section_->EndnoteOptions;
  if (last.Line) {
    const TPage& before = *last.Line->Box->Page;
    page_.NextFootnote = before.NextFootnote;
    page_.NextEndnote = before.NextEndnote;
    if (doc_.IsDraft()) return;
    if (last.Ended) page_.CountNotesAnew(*section_);
    // Only when the last line stands on an earlier page: a second section on the same page must go
    // on counting.
    if (foot.Restart == nrEachPage && &before != &page_) page_.NextFootnote = foot.StartAt;
  } else {
    page_.NextFootnote = foot.StartAt;
    page_.NextEndnote = end.StartAt;
  }
}

TBox* TPageBuilder::MakeColumn(TBox& area, int index) {
  auto column = std::make_unique<TBox>(&area);
  column->Flags = bfPageContainer;
  const bool draft = doc_.IsDraft();
  const int count = draft ? 1 : section_->Format.ColumnCount;
  TSideMargins margins = GetSideMargins(page_);
  if (draft) margins = {doc_.GetDraftMetrics().Margin, doc_.GetDraftMetrics().Margin};
  int32_t left = 0, right = area.Width();
  column->Margins.left = margins.Left;
  column->Margins.right = margins.Right;
  // Columns touch each other, and the space between them is split into inner margins. With a left
  // margin of 1000, an extent from 0 to 4250 and a spacing of 500, column 0 spans 0 to 5250 with
  // margins of 1000 and 250, which leaves 4000 for text. The outer columns include the page's side
  // margins.
  if (count > 1) {
    column->ColumnIndex = index;
    const TColumnExtent extent = section_->GetColumnExtent(index);
    if (index == 0) {
      right = margins.Left + extent.Right;
    } else {
      left = area[index - 1]->Bounds.right;
      right = left + extent.Right - extent.Left;
      column->Margins.left = section_->GetColumnExtent(index - 1).Spacing / 2;
    }
    if (index == count - 1) {
      right += margins.Right;
    } else {
      column->Margins.right = extent.Spacing / 2;
    }
  }
  column->Bounds = {left, 0, right, 0};
  return area.AddChild(std::move(column));
}

// --- Text

TDocPos TPageBuilder::NextPos(const TLastMainLine& last) {
  if (!last.Line) return {0, 0};
  // A table that isn't finished is handed over from its start again, not from the line reached.
  // Behind a finished one, the text goes on with the next paragraph.
  if (const TTableBox* table = last.Line->Box->GetTableBox()) {
    const TFragment range = doc_.GetTableRange(table->FirstPar);
    return table->Has(bfTableEnd) ? TDocPos{range.End.Par + 1, 0} : range.Start;
  }
  return last.EndsPar ? TDocPos{last.Par + 1, 0} : TDocPos{last.Par, last.Line->EndChar()};
}

uint32_t TPageBuilder::LayoutText(TBox& column, const TLastMainLine& last) {
  TFragment range{NextPos(last), end_};
  if (range.Start >= range.End) return lrUnchanged;  // the rest goes with a shape to the next page
  // Looks for an end strictly behind the start. If the column before stopped at {6, 120}, this one
  // starts there and must not find the same end again, or it would stay empty.
  const auto columnEnd = columnEnds_.upper_bound(range.Start);
  const bool ends = columnEnd != columnEnds_.end() && *columnEnd < range.End;
  if (ends) range.End = *columnEnd;
  const int start = page_.SaveCheckpoint();
  uint32_t result = column.GetStoryBox(stMainText)->LayoutRange(range);
  // Done with a shortened range means only that the column is full. Passed on as it is, it would
  // end the loop over the columns too early.
  if (ends && result & lrDone) result = (result & ~uint32_t{lrDone}) | lrMore;
  if (result & lrUnchanged && !(result & lrShapePlaced)) page_.RestoreCheckpoint(start);
  page_.DropCheckpoint(start);
  return result;
}

// --- Notes

uint32_t TPageBuilder::LayoutNotes(TBox& column, TStory story) {
  TPage& page = *column.Page;
  // A reference to the page's own list, so what is placed here shortens what later columns and the
  // next page find.
  std::unique_ptr<TCompoundFragment>& notes = story == stFootnotes ? page.Footnotes : page.Endnotes;
  if (!notes) return lrDone;
  const int start = page.SaveCheckpoint();
  // What limits a column is meant for the text above its footnotes.
  const int32_t limit = column.MaxHeight, before = column.Height();
  // Footnotes are laid out without the column's limit, which is later raised by what they took:
  // with a limit of 4000 and notes of 900 it becomes 4900, and the text keeps its 4000.
  const bool apart = story == stFootnotes && limit < INT_MAX;
  if (apart) {
    column.Touch();
    column.MaxHeight = INT_MAX;
  }
  TBox* box = column.GetStoryBox(story);
  bool room = true, placed = false, shape = false;
  // In a draft, notes that don't begin with the first paragraph of their story are a continuation
  // and get no separator.
  const bool continued = page.Doc->IsDraft() && (*notes)[0].Start.Par != page.Doc->GetStoryStart(story);
  if (box->HasNoLines() && !continued) {
    // At the top of a page the separator takes what there is.
    int32_t granted = 0;
    const bool atTop = box->IsAtPageTop();
    // Without room for the separator the notes wait, except at the top of a page. To refuse there
    // could put them off from page to page without end.
    room = column.RequestHeight(box, SeparatorHeight, atTop, granted) || atTop;
    box->Touch();
    box->Margins.top = granted;
  }
  while (room && notes) {
    TFragment rest = (*notes)[0];                     // the list itself is replaced when an attempt is taken back
    rest.End = page.Doc->GetParEndPos(rest.End.Par);  // its number may have got longer since
    const uint32_t result = box->LayoutRange(rest);
    (*notes)[0] = rest;
    shape = (result & lrShapePlaced) != 0;
    placed = placed || (result & (lrDone | lrMore));
    // The column is full. The rest has been written back to the list, so the next column goes on
    // where this one stopped.
    if (!(result & lrDone)) break;
    if (notes->Count() > 1) {
      notes->Delete(0);
    } else {
      notes.reset();
    }
  }
  // Takes back the separator and the box if no note came to stand below them.
  if (!placed && !shape) page.RestoreCheckpoint(start);
  page.DropCheckpoint(start);
  if (apart) {
    column.Touch();
    column.MaxHeight = limit + column.Height() - before;
  }
  if (shape) return lrUnchanged | lrShapePlaced;
  return !notes ? lrDone : placed ? lrMore : lrUnchanged;
}

// The text ends here: what follows it are the notes that have not had their place yet.
void TPageBuilder::LayoutFinalNotes(TBox& column) {
  if (doc_.IsDraft()) {
    page_.Footnotes = RemainingNotes(stFootnotes);
    LayoutNotes(column, stFootnotes);
  }
  page_.Endnotes = RemainingNotes(stEndnotes);
  // In a draft, footnotes that didn't all fit keep the endnotes waiting, so that the two don't
  // mix.
  if (!page_.Footnotes) LayoutNotes(column, stEndnotes);
}

std::unique_ptr<TCompoundFragment> TPageBuilder::RemainingNotes(TStory story) {
  std::unique_ptr<TCompoundFragment> notes;
  for (int par = doc_.GetStoryStart(story); par <= doc_.GetStoryEnd(story); par++) {
    if (doc_.IsParPlacedToEnd(par) || doc_.IsHiddenNotePar(par)) continue;
    if (!notes) notes = std::make_unique<TCompoundFragment>(doc_.GetParRange(par));
    // Neighbouring paragraphs are joined into one fragment, and a gap starts a new one. If 3, 4
    // and 6 are left, the result is 3 to 4 and 6 alone. Null means that no note is left.
    if (notes->Last().End.Par < par - 1) {
      notes->Add(doc_.GetParRange(par));
    } else {
      notes->Last().End = doc_.GetParEndPos(par);
    }
  }
  return notes;
}

// Earlier sections may have left their endnotes to this one.
void TPageBuilder::CollectSectionEndnotes() {
  if (doc_.StoryCounts[stEndnotes] == 0) return;
  // The endnotes are left to a later section, but the last section has none behind it and takes
  // them in any case.
  if (section_->PageSetup.NoEndnotes && section_->LastPar < doc_.GetStoryEnd(stMainText)) return;
  int first = section_->Index;
  while (first > 0 && doc_.Sections[static_cast<size_t>(first) - 1]->PageSetup.NoEndnotes) first--;
  for (int par = doc_.Sections[static_cast<size_t>(first)]->FirstPar; par <= section_->LastPar; par++) {
    int from, to;
    if (doc_.FindCollapsedRange(par, from, to)) continue;
    for (const TLine* line : doc_.Pars[par]->Lines) line->CollectFieldRanges(true, page_.Endnotes);
  }
}

bool TPageBuilder::HasNotesAtFoot() const {
  if (section_->FootnoteOptions.Position != npPageBottom) return false;
  TList<TLine*> lines;
  page_.CollectLines(StorySet(stFootnotes), lines);
  return std::any_of(lines.begin(), lines.end(), [&](const TLine* line) {
    // Goes from the mark at the start of the note to its reference in the text. Only references
    // within the current section count, for notes of a section higher up on the page may stand
    // here, too.
    const TField* note = doc_.FindMarkOfKind({line->Par->GetIndex(), 0}, fkNote);
    if (!note || !note->Related) return false;
    const int ref = doc_.GetFieldRange(*note->Related).Start.Par;
    return ref >= section_->FirstPar && ref <= section_->LastPar;
  });
}

// --- Headers and footers

void TPageBuilder::LayoutHeadersAndFooters(THeaderResults results) {
  const TLastMainLine last = FindLastMainLine(doc_);
  // The section is that of the text about to come, which may differ from the one that ended on the
  // page before.
  TSection* section = doc_.GetPageSetupSection(!last.Line ? 0 : last.EndsPar ? last.Par + 1 : last.Par);
  const TPageSetup& setup = section->PageSetup;
  // The section's first page is recognised by its first paragraph not standing anywhere yet, so
  // this must run before the body is laid out. It takes precedence over the even page.
  const bool titlePage = setup.TitlePage && !doc_.Pars[section->FirstPar]->IsPlaced();
  const bool evenPage = doc_.Sections[0]->PageSetup.EvenOddHeaders && IsLeftPage(page_);
  LayoutHeaderFooterArea(titlePage ? hsFirstHeader : evenPage ? hsEvenHeader : hsHeader, results);
  LayoutHeaderFooterArea(titlePage ? hsFirstFooter : evenPage ? hsEvenFooter : hsFooter, results);
}

void TPageBuilder::LayoutHeaderFooterArea(THeaderSlot slot, THeaderResults results) {
  TField* field = page_.HeaderSection->GetShownHeader(slot);
  if (!field) return;
  const TPageSetup& setup = page_.Section->PageSetup;
  const bool footer = IsFooterSlot(slot);
  TBox* box = page_.AddChild(std::make_unique<TBox>(&page_));
  box->Flags = bfStoryBox;
  box->Story = stHeadersFooters;
  const TSideMargins margins = GetSideMargins(page_);
  box->Margins.left = margins.Left;
  box->Margins.right = margins.Right;
  const int32_t top = footer ? setup.Height - setup.Bottom : setup.HeaderDistance;
  box->Bounds = {0, top, page_.Width(), top};
  const int32_t room = footer ? setup.Height - page_.GetHeaderHeight() - setup.FooterDistance
                              : setup.Height - setup.HeaderDistance - std::max(setup.Bottom, setup.FooterDistance);
  // Leaves some lines for the text, but grants a third of the space between the distances in any
  // case. With a page of 15840, distances of 720 and a header of 12000, the footer's room is 3120;
  // less 1000 that is 2120, so it gets 4800 instead.
  box->MaxHeight = std::max(room - LeastText, (setup.Height - setup.HeaderDistance - setup.FooterDistance) / 3);
  (footer ? page_.FooterField : page_.HeaderField) = field;
  (footer ? page_.FooterBox : page_.HeaderBox) = box;

  if (results == hrNew) doc_.UpdatePageFieldsForPaint(*field, page_.PageIndex);
  page_.LayoutArea(*box, *field);
  if (IsUnusedHeader(doc_, *field)) {
    // It stands in the margin as far as it finds room there.
    const int32_t margin = footer ? setup.Bottom : setup.Top;
    // With a margin of 1440, a height of 900 and a distance of 720, it stands 540 from the edge; a
    // height of 500 would give 940, which is cut to 720. If it is higher than the margin, the
    // distance is 0.
    const int32_t distance =
        std::clamp(margin - box->Height(), 0, footer ? setup.FooterDistance : setup.HeaderDistance);
    if (footer)
      box->SetBounds({0, top, page_.Width(), setup.Height - distance});
    else
      box->SetBounds({0, distance, page_.Width(), margin});
    (footer ? page_.Margins.bottom : page_.Margins.top) = distance;
  } else if (footer) {
    // It stands on the footer distance and grows upwards.
    const int32_t bottom = setup.Height - setup.FooterDistance;
    // The footer fills at least the bottom margin down to its distance. With a page of 15840, a
    // bottom margin of 1440 and a distance of 720, that is 720; a footer of 1000 begins at 14120
    // and takes the rest from the body.
    box->SetBounds({0, bottom - std::max(box->Height(), bottom - top), page_.Width(), bottom});
    page_.Margins.bottom = setup.FooterDistance;
  } else {
    // A low header is stretched to the top margin and a high one pushes the text down, since the
    // first section area begins at the bottom of this box.
    box->SetBottom(std::max(box->Bounds.bottom, setup.Top));
    page_.Margins.top = setup.HeaderDistance;
  }
  if (footer)
    box->BottomChildren(false);
  else
    box->StackChildren();
  box->MaxHeight = box->Height();
  // Shapes were placed while the box began at top. The footer of 1000 above has moved from 14400
  // to 14120, so the distance is -280, which is upwards.
  if (footer && !box->IsEmpty()) MoveFooterShapes(box->Bounds.top + (*box)[0]->Bounds.top - top);
}

int32_t TPageBuilder::RefreshHeadersAndFooters() {
  int32_t growth = 0, shrinkage = 0;
  for (TBox* box : {page_.HeaderBox, page_.FooterBox}) {
    TField* area = box == page_.HeaderBox ? page_.HeaderField : page_.FooterField;
    if (!box || !std::ranges::any_of(doc_.CollectFieldsInRange(doc_.GetFieldRange(*area)),
                                     [](const TField* field) { return field->IsField(ftStyleRef); })) {
      continue;
    }
    // Adds up the lines, because the box itself can be higher than its text and wouldn't show the
    // change.
    const auto measure = [box] {
      TList<TLine*> lines;
      box->CollectLines(0, lines);
      int32_t height = 0;
      for (const TLine* line : lines) height += line->Height;
      return height;
    };
    const int32_t before = measure();
    page_.LayoutHeaderFooter(area);
    const int32_t change = measure() - before;
    growth = std::max(growth, change);
    shrinkage = std::min(shrinkage, change);
  }
  // Growth in either area outweighs any shrinkage: 240 more in the header and 300 less in the
  // footer give 240. A negative result means that nothing grew.
  return growth > 0 ? growth : shrinkage;
}

// The footer's text has moved since its shapes were placed. Those that were given a place on the page keep it.
void TPageBuilder::MoveFooterShapes(int32_t distance) {
  for (TShape* shape : page_.Shapes) {
    if (!shape->IsPlaced() || !shape->GetAnchorLine()->Box->IsDescendantOf(page_.FooterBox)) continue;
    const bool inTable = shape->AnchorPar->Format[ppInTable] == 1;
    if (inTable || shape->StoredRect.top == shape->StoredRect.bottom) {
      shape->MoveDown(distance);
    } else if (shape->MovesWithText(spPosRelV)) {
      // The anchor moves with the text, so the offset from it changes by the opposite amount and
      // the shape stays where it is on the page.
      OffsetRect(&shape->Props.RelRect, 0, -distance);
      shape->StoredRect = {};
    }
  }
}

void TPage::ClearHeaderFooter() {
  // Only the area being edited is emptied. The first test keeps a missing edited field from
  // matching a missing header field.
  if (Doc->EditedField && Doc->EditedField == HeaderField && HeaderBox) HeaderBox->DeleteChildren();
  if (Doc->EditedField && Doc->EditedField == FooterField && FooterBox) FooterBox->DeleteChildren();
}

void TPage::DropHeaderAndFooter() {
  for (TBox** box : {&HeaderBox, &FooterBox}) {
    // The member is cleared before its box is deleted, so that it doesn't point to a box that is
    // gone.
    if (*box) Delete(IndexOf(std::exchange(*box, nullptr)));
  }
  for (int i = Shapes.Count() - 1; i >= 0; i--) {
    if (Shapes[i]->PlacedStory != stHeadersFooters) continue;
    // The shape may meanwhile have been placed on another page, and that link has to stay.
    if (Shapes[i]->PlacedPage == this) Shapes[i]->PlacedPage = nullptr;
    Shapes.Delete(i);
  }
}

// Lays out the text again in the box that the page already has, with fields filled in for this
// page. Margins and the room for the body aren't touched.
void TPage::LayoutHeaderFooter(TField* field) {
  const bool footer = field == FooterField;
  TBox* box = footer ? FooterBox : HeaderBox;
  if (!box) return;
  Doc->UpdatePageFieldsForPaint(*field, PageIndex);
  LayoutArea(*box, *field);
  if (footer)
    box->BottomChildren(true);
  else
    box->StackChildren();
  box->UpdatePixelRects();
}

// The text of a header exists once: it stands on the page for which it was laid out last.
void TPage::LayoutArea(TBox& box, TField& field) {
  box.DeleteChildren();
  TFragment range = Doc->GetFieldRange(field);
  range.Start.Offset = 0;
  range.End = Doc->GetParEndPos(range.End.Par);
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    for (const TLine* line : Doc->Pars[par]->Lines) {
      // The lines may still stand in a box of another page and have to leave it before they can be
      // placed here.
      if (line->Box) line->Box->ReleaseLines();
    }
  }
  // The page's other shapes are set aside, so that only those of this area take part in the tries
  // and are settled. They are added again at the end, without doubles.
  const TList<TShape*> others = std::exchange(Shapes, {});
  const int start = SaveCheckpoint();
  while (true) {
    // A fresh copy for each round, since the layout changes the range it is given.
    TFragment rest = range;
    if (!(box.LayoutRange(rest) & lrShapePlaced)) break;
    RestoreCheckpoint(start, true);
  }
  DropCheckpoint(start);
  SettleShapes();
  for (TShape* shape : others) {
    if (!Shapes.Contains(shape)) Shapes.Add(shape);
  }
}

// Shapes go over from the cells that they were placed in to the page.
void TPage::SettleShapes() {
  for (TShape* shape : Shapes) {
    // The box is cleared once the shape has been shifted, so a further call passes over it and
    // can't shift it twice.
    if (!shape->RelativeBox) continue;
    const POINT origin = shape->RelativeBox->GetTwipsOrigin({0, 0}, this);
    RECT& rect = shape->Rect;
    rect = {rect.left + origin.x, rect.top + origin.y, rect.right + origin.x, rect.bottom + origin.y};
    // Only shapes round which no text flows are pushed back into the page.
    if (shape->GetWrapKind() == wkNone) KeepInside(rect, Width(), Height());
    shape->RelativeBox = nullptr;
  }
}

TBox* TPage::LastSectionArea() const {
  // Searched from the end, since the footer may stand behind the area that was built last. Null if
  // the page has none.
  for (int i = Count() - 1; i >= 0; i--) {
    if ((*this)[i]->Has(bfSectionArea)) return (*this)[i];
  }
  return nullptr;
}
