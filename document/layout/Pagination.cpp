// Places the lines of one paragraph in a line box, and decides where the page, column or cell ends: the space between
// paragraphs, breaks, single lines left behind, footnotes, line numbers, drop caps.
#include "document/layout/LineFormatter.h"
#include "document/layout/PageBuilder.h"
#include "document/layout/RangeLayout.h"
#include "document/layout/ShapeFlow.h"
#include "document/model/StateFlags.h"

namespace {

constexpr int32_t AutoSpaceHeight = 280, AutoSpaceToAdd = 100;  // the latter where spaces add up
constexpr int32_t DropCapOverhang = 280;
constexpr int32_t LeastBesideDropCap = 720;  // some letters
constexpr uint8_t DropCapInMargin = 2;       // TDropCap::Position

}  // namespace

// --- Boxes grow

// How far a table must move down to stand below the shapes that its next rows would meet.
int32_t TTableBox::RoomBelowShapes(int32_t height) const {
  // Left and right begin inverted, so a table without a drawn cell ends with left above right and
  // isn't moved. The bottom already includes the height being asked for.
  RECT area{INT_MAX, Bounds.top + Margins.top, INT_MIN, Bounds.bottom + height};
  for (const TBox* child : *this) {
    if (!static_cast<const TCellBox*>(child)->IsDrawn()) continue;
    area.left = std::min(area.left, child->Bounds.left);
    area.right = std::max(area.right, child->Bounds.right);
  }
  if (area.left >= area.right) return 0;
  const POINT origin = Parent->GetTwipsOrigin({0, 0}, Page);
  area = {area.left + Bounds.left + origin.x, area.top + origin.y, area.right + Bounds.left + origin.x,
          area.bottom + origin.y};
  int32_t shift = 0;
  for (int i = Page->Shapes.Count() - 1; i >= 0; i--) {
    const TShape& shape = *Page->Shapes[i];
    const RECT& other = shape.Rect;
    if (shape.GetWrapKind() == wkNone || CountsInCell(shape, *Page)) continue;
    if (area.left >= other.right || other.left >= area.right || area.top >= other.bottom || other.top >= area.bottom)
      continue;
    const int32_t distance = other.bottom - area.top;
    shift += distance;
    area.top += distance;
    area.bottom += distance;
    // Starts over with all shapes, as the lowered table may now meet one that it missed before.
    // This ends, since each step puts the top at the bottom of a shape it overlapped, and the top
    // only moves down.
    i = Page->Shapes.Count();
  }
  return shift;
}

// Asks up the chain of parents first and grows the child on the way back. So when the answer is
// false, no box has changed and granted isn't set. The box without a parent can't grow: there the
// content must fit, or the request is forced.
bool TBox::RequestHeight(TBox* child, int32_t height, bool force, int32_t& granted) {
  force = force || Doc->StateFlags[sfForcePlacement];
  const bool besideShapes = child->Kind == bkTable && !Page->Shapes.IsEmpty();
  const int32_t shift = besideShapes ? static_cast<TTableBox*>(child)->RoomBelowShapes(height) : 0;
  height += shift;
  int32_t grant = std::min(height, child->MaxHeight - child->Height());
  // Force accepts a part of the height, but not nothing. A child 900 high with a limit of 1000
  // that asks for 200 is refused without force, and gets 100 with it.
  if (grant < height && (!force || grant < 1)) return false;

  const auto* cell = Kind == bkCell ? static_cast<const TCellBox*>(this) : nullptr;
  const bool drawnCell = cell && cell->IsDrawn();
  // What the box must hold depends on its kind: in a table, all down to this row's bottom with
  // half of its drawn lower border; in the outermost box, a page container or a story box,
  // childrenHeight_; elsewhere this child alone.
  int32_t content = child->Height();
  if (Kind == bkTable) {
    content = child->Bounds.bottom;
    const auto* row = static_cast<const TCellBox*>(child);
    if (row->IsDrawn()) content += row->Edges.Shared[sideBottom] / 2;
  } else if (!Parent || Has(bfPageContainer | bfStoryBox)) {
    content = childrenHeight_;
  }
  int32_t need = content + grant - InnerHeight();
  int32_t ask = need;
  // A positive row height is a minimum, asked for together with the first content. A negative one
  // is exact: -600 asks for 600 once and for nothing later, so more content doesn't stretch the
  // row.
  if (drawnCell && cell->Row->Height != 0) {  // a row's height is asked for at once
    const bool fresh = Height() == 0 && Has(bfCellFirstPart);
    if (cell->Row->Height > 0 && fresh) ask = std::max(need, cell->Row->Height);
    if (cell->Row->Height < 0) need = ask = fresh ? -cell->Row->Height : 0;
  }
  int32_t got = need;
  if (ask > 0 && (!Parent || !Parent->RequestHeight(this, ask, force, got))) {
    if (!force) return false;
    got = 0;
  }
  // The child loses what the parents could not give. If it wants 200 and the box lacks 100 of that
  // but gets only 60, 160 are left. The way down past the shapes is part of the grant and becomes
  // the child's upper margin.
  grant = std::max(0, grant - std::max(0, need - got));
  child->Touch();
  child->Margins.top += shift;
  child->SetBottom(child->Bounds.bottom + grant);
  granted = grant;
  return true;
}

// --- One paragraph

namespace {

// Lives for one call and one paragraph, the one at the start of the range. Run() brings its lines
// up to date, then places them one by one, moving the caller's range past each. Checkpoints of the
// page let it take lines back when too few would stay behind or go over.
class TLinePlacer {
 public:
  TLinePlacer(TBox& box, TFragment& range)
      : doc_(*box.Doc),
        page_(*box.Page),
        box_(box),
        range_(range),
        index_(range.Start.Par),
        par_(*doc_.Pars[index_]),
        draft_(doc_.IsDraft()),
        inCell_(doc_.IsInTable(index_)) {
    if (inCell_) cell_ = doc_.GetCellRange(index_);
  }
  uint32_t Run();

 private:
  enum class TOutcome { Placed, NoRoom, Stop };  // Stop: a break or a shape ends the box here

  bool BreaksPageBefore();
  int32_t SpaceValue(int32_t stored) const;
  int32_t SpaceBefore();
  int32_t SpaceAfter();
  bool IsFirst() const { return index_ == doc_.GetStoryStart(story_) || (inCell_ && index_ == cell_.Start.Par); }
  bool IsLast() const { return index_ == doc_.GetStoryEnd(story_) || (inCell_ && index_ == cell_.End.Par); }
  void Wrap(int from);
  bool PlaceDropCap();
  int PrepareLines();
  bool IsPushedOffPage(const TLine& line);
  int FindLastLines() const;
  void PlaceLines(int first);
  TOutcome PlaceLine(TLine& line, int first, int last);
  bool Fits(const TLine& line, int32_t bottom);
  bool MayLackSpaceAfter(const TLine& line) const;
  void GiveSpaceAfterToNotes(const TLine& line);
  void Join(TLine& line);
  void DropCheckpoints();
  int LineNumber(const TLine& line);
  const TLine* LastNumberedLine();

  TDocLayout& doc_;
  TPage& page_;
  TBox& box_;
  TFragment& range_;
  const int index_;
  TPar& par_;
  const bool draft_, inCell_;
  TFragment cell_;
  TStory story_ = stMainText;
  bool atTop_ = false, mustStay_ = false;
  int32_t width_ = 0;      // for the lines
  int32_t endLineAt_ = 0;  // the range ends there, inside the paragraph
  std::vector<RECT> areas_;
  uint32_t result_ = 0;
  int lastLines_ = 0;                                       // the first of those that go to the next page together
  int dropCap_ = 0, orphans_ = 0, widows_ = 0, notes_ = 0;  // checkpoints, 0 for none
};

uint32_t TLinePlacer::Run() {
  // Compared at the end: an equal range gives lrUnchanged, an empty one lrDone, any other lrMore.
  // Taking lines back must therefore set back the offset too.
  const TFragment original = range_;
  story_ = doc_.GetStory(index_);
  atTop_ = box_.IsAtPageTop();
  mustStay_ = atTop_ && MustStay(box_);
  const int32_t right = par_.Format[ppRightIndent];
  // A negative right indent widens the lines on a page, but not in a draft: -200 adds 200 to the
  // width only on the page.
  width_ = box_.GetTextWidth(index_) - (draft_ ? std::max(0, right) : right);
  if (range_.End.Par == index_ && range_.End.Offset < par_.Length()) endLineAt_ = range_.End.Offset;

  int32_t shapeBottom = 0, granted;
  areas_ = GetFlowAreas(box_, index_, shapeBottom);
  const int32_t missing = shapeBottom - box_.Height();
  // The box has to reach below these shapes before a line is wrapped. Where it can't, nothing is
  // placed and the range stays as it is; headers and footers go on regardless.
  if (missing > 0 && !box_.Parent->RequestHeight(&box_, missing, atTop_, granted) && story_ != stHeadersFooters) {
    result_ = 0;
  } else if (BreaksPageBefore()) {
    result_ = lrPageBreak;
  } else if (const int first = PrepareLines(); first >= 0) {
    PlaceLines(first);
  }
  DropCheckpoints();
  return result_ | (range_ == original ? lrUnchanged : IsFragmentEmpty(range_) ? lrDone : lrMore);
}

void TLinePlacer::DropCheckpoints() {
  // In the reverse of the order in which they are saved: the drop cap comes first, then the first
  // line, the last lines and the notes.
  for (const int checkpoint : {notes_, widows_, orphans_, dropCap_}) {
    if (checkpoint) page_.DropCheckpoint(checkpoint);
  }
}

bool TLinePlacer::BreaksPageBefore() {
  if (draft_ || story_ != stMainText || par_.Format[ppPageBreakBefore] != 1 || index_ == 0) return false;
  // A page that has no main text yet takes the paragraph, or it would ask for another page again
  // and again. One that is already partly placed doesn't break a second time.
  if (range_.Start.Offset > 0 || doc_.StateFlags[sfForcePlacement] || !page_.LastLine(StorySet(stMainText)))
    return false;
  int first, last;
  if (doc_.FindCollapsedRange(index_ - 1, first, last)) return false;
  return !inCell_ || !atTop_;  // a row that stands at the top already has nowhere to go
}

// --- Space between paragraphs

bool InSameList(const TPar& a, const TPar& b) { return a.Format[ppList] != 0 && a.Format[ppList] == b.Format[ppList]; }

// Automatic space becomes 280, or 100 where spaces add up; other negative values count as none.
int32_t TLinePlacer::SpaceValue(int32_t stored) const {
  if (stored == AutoSpace) return doc_.StateFlags[sfSpacesAddUp] ? AutoSpaceToAdd : AutoSpaceHeight;
  return std::max(0, stored);
}

int32_t TLinePlacer::SpaceBefore() {
  const int32_t stored = par_.Format[ppSpaceBefore];
  int32_t space = SpaceValue(stored);
  if (space == 0) return 0;
  if (!inCell_) {
    // Below a table the whole space counts, without looking at what the paragraph in the cell has
    // after it.
    const TLine* above = box_.GetTextContainer()->LastLine();
    if (above && above->Par->Format[ppInTable] == 1) return space;
  }
  // Null only for the first paragraph of the document, which is also the first of its story. The
  // uses below are guarded by IsFirst() or by a test for null.
  const TPar* previous = index_ > 0 ? doc_.Pars[doc_.GetVisibleParBefore(index_ - 1)] : nullptr;
  if (par_.Format[ppContextualSpacing] == 1 && !IsFirst() && previous->Format[ppStyle] == par_.Format[ppStyle]) {
    space = 0;
  } else if (stored == AutoSpace && (box_.Lines.IsEmpty() || InSameList(par_, *doc_.Pars[index_ - 1]))) {
    space = 0;
  }
  // Where two spaces meet, the larger one counts, unless they add up. Behind a break, the text begins in another column
  // or on another page.
  const auto below = [&](const TPar& above) {
    // The paragraph above has taken its own space already, so only the rest is added: 200 above
    // and 300 here give 100 more, 300 above and 200 here nothing.
    return doc_.StateFlags[sfSpacesAddUp] ? space : std::max(0, space - above.SpaceAfter);
  };
  if (draft_) return IsFirst() ? space : below(*previous);
  if (!box_.Lines.IsEmpty()) return par_.OnlyBreaksBefore(1) ? space : below(*box_.Lines.Last()->Par);
  if (atTop_ && !inCell_ && previous && story_ == stMainText && par_.Format[ppPageBreakBefore] != 1) {
    const bool afterBreak = !previous->Lines.IsEmpty() && previous->Lines.Last()->EndsWithPageBreak();
    if (!afterBreak) return 0;  // the page ended by itself
  }
  return space;
}

int32_t TLinePlacer::SpaceAfter() {
  // Taken without regard to the next paragraph's space before, which SpaceBefore() reduces when
  // that paragraph is placed. Automatic space vanishes at the end of a cell or story; a fixed one
  // stays.
  const int32_t stored = par_.Format[ppSpaceAfter];
  const int32_t space = SpaceValue(stored);
  if (space == 0) return 0;
  if (IsLast()) return stored == AutoSpace ? 0 : space;
  const TPar& next = *doc_.Pars[index_ + 1];
  if (!inCell_ && next.Format[ppInTable] == 1) return space;
  if (par_.Format[ppContextualSpacing] == 1 && next.Format[ppStyle] == par_.Format[ppStyle]) return 0;
  return stored == AutoSpace && InSameList(par_, next) ? 0 : space;
}

// --- Its lines

void TLinePlacer::Wrap(int from) {
  if (areas_.empty()) {
    par_.BuildLines(from, width_, nullptr, endLineAt_);
    return;
  }
  TPar::TWrapState wrap;
  wrap.Exclusions = areas_;
  // The areas are measured inside the box, so the wrapping has to know at what height the text
  // goes on. UsedHeight must be final before this is called.
  wrap.Top = box_.UsedHeight;
  par_.BuildLines(from, width_, &wrap, endLineAt_);
}

// Brings the lines up to date as far as needed. Returns the first one to place, -1 when there is no room.
int TLinePlacer::PrepareLines() {
  const int32_t offset = range_.Start.Offset;
  par_.Normalize();
  int32_t before = par_.SpaceBefore, after = par_.SpaceAfter;
  // The rest of a paragraph that began in an earlier box keeps the spaces worked out there.
  if (offset == 0) {
    before = SpaceBefore();
    after = SpaceAfter();
  }
  const bool respaced = before != par_.SpaceBefore || after != par_.SpaceAfter;
  par_.SpaceBefore = before;
  par_.SpaceAfter = after;
  const bool dropCap = par_.Has(pfDropCap);
  // Finished lines are used again unless the paragraph starts here with a drop cap or beside
  // shapes, as such lines depend on the place where they were wrapped.
  const bool fresh = !par_.Has(pfLaidOut) || par_.Lines.IsEmpty() || (offset == 0 && (dropCap || !areas_.empty()));
  if (fresh) {
    Wrap(0);
    // Saved before the drop cap gets its box, so that going back removes this box as well.
    if (dropCap) dropCap_ = page_.SaveCheckpoint();
    if (dropCap && !PlaceDropCap()) return -1;
  } else if (respaced || par_.Format[ppBorders] > 0) {  // a frame may begin or end with another paragraph than before
    for (TLine* line : par_.Lines) {
      if (line->FirstChar >= offset) line->SetHeight();
    }
  }
  par_.Flags |= pfLaidOut;

  const auto behind = std::partition_point(par_.Lines.begin(), par_.Lines.end(),
                                           [&](const TLine* line) { return line->FirstChar < offset; });
  const int first =
      std::max(dropCap ? 1 : 0, std::min(static_cast<int>(behind - par_.Lines.begin()), par_.GetLineCount() - 1));
  const bool note = story_ == stFootnotes || story_ == stEndnotes;
  int footnote = page_.NextFootnote, endnote = page_.NextEndnote;  // some of them may come to the next page
  // Gets copies of the counters. The page's own ones move on in PlaceLine(), and only for lines
  // that stay. Changed marks may alter where the lines end, so these are wrapped again.
  if (note ? par_.SyncNoteMarks() : par_.UpdateNoteMarks(first, footnote, endnote)) {
    Wrap(first);
  } else if (!areas_.empty()) {
    // What is left of a paragraph begun earlier meets other shapes here than where it was wrapped.
    if (!fresh) Wrap(first);
  } else {
    int64_t reach = int64_t{4} * page_.Height();  // of an endless paragraph, the later pages look at the rest
    for (int i = first; i < par_.GetLineCount() && reach >= 0; i++) {
      TLine* line = par_.Lines[i];
      reach -= line->Height;
      const bool cut = line->FirstChar < endLineAt_ && line->EndChar() > endLineAt_;
      // The first line made for another width, beside a shape or with an end that cuts it makes
      // the rest be wrapped again. If that is the third line, Wrap(2) leaves the two before it
      // alone.
      if (line->Width != width_ || cut ||
          line->Has(lfBesideShape | lfRelativePicture | lfCutShort | lfJoinedPrevious)) {
        if (!fresh) Wrap(i);
        break;
      }
      // With this flag still set, PlaceLine() would use the line's old Top instead of going on
      // below the text.
      line->Flags &= ~uint32_t{lfFlowPlaced};
    }
  }
  return IsPushedOffPage(*par_.Lines[first]) ? -1 : first;
}

// Whether the text's own shapes leave a page's first line no room at all: they stay, and it goes to the next page. A
// mere break ends the page all the same.
bool TLinePlacer::IsPushedOffPage(const TLine& line) {
  if (!atTop_ || draft_ || story_ != stMainText || !HasBodyShapes(page_)) return false;
  if (!line.Has(lfFlowPlaced) || line.Top <= box_.UsedHeight) return false;
  if (line.IsBreakOnly()) return false;
  // An empty paragraph directly in front of a break is treated like the break itself and stays on
  // this page.
  if (par_.Length() == 1 && index_ < doc_.GetStoryEnd(stMainText)) {
    const TPar& next = *doc_.Pars[index_ + 1];
    const char16_t code = next.GetChar(0);
    if (next.Format[ppPageBreakBefore] == 1 || code == scPageBreak || code == scSectionBreak) return false;
  }
  const int32_t missing = line.Top + line.Height - box_.InnerHeight();
  int32_t granted;
  // Not forced, although this is the top of the page: force would keep the line where the shapes
  // leave it no room. If the height is granted, the box has grown and the line stays.
  if (missing <= 0 || box_.Parent->RequestHeight(&box_, missing, false, granted)) return false;
  if (inCell_) LeaveRowShapes(page_, index_);
  return true;
}

// Puts the drop cap in a box of its own, round which the rest of the paragraph is wrapped.
bool TLinePlacer::PlaceDropCap() {
  TLine* line = par_.Lines[0];
  int32_t granted;
  box_.Touch();
  for (const TBox* child : box_) {  // behind a short paragraph, that one's drop cap still stands here
    if (child->Has(bfDropCap)) box_.UsedHeight = std::max(box_.UsedHeight, int32_t{child->Bounds.bottom});
  }
  const TDropCap& dropCap = par_.GetDropCap()->DropCap;
  // A letter 600 wide with a distance of 100 makes 980. At indent 0 the box runs from -280 to 700,
  // where the text begins; in the margin it runs from -980 to 0.
  const int32_t width = line->GetTwipsX(line->CharCount) + dropCap.Distance + DropCapOverhang;
  const int32_t indent = par_.Format[ppLeftIndent] + std::min(0, par_.Format[ppFirstIndent]);
  int32_t left = indent - (dropCap.Position == DropCapInMargin ? width : DropCapOverhang);
  const int32_t outside = left + box_.GetTextContainer()->Margins.left + (draft_ ? 0 : DropCapOverhang);
  // Moves the box right when it would begin outside the container. On a page the overhang itself
  // may stick out.
  if (outside < 0) left -= outside;

  // Beside the floating shapes, where some text has room too, or else below them.
  const TPar::TWrapState shapes{areas_};
  const int32_t start = left + DropCapOverhang;
  RECT place{start, box_.UsedHeight, left + width, box_.UsedHeight + line->Height};
  while (const RECT* hit = shapes.Hit(place)) {
    OffsetRect(&place, hit->right - place.left, 0);
    if (place.right + LeastBesideDropCap <= width_) continue;
    OffsetRect(&place, start - place.left, shapes.NextBottom(place.top) - place.top);
  }
  const bool pushed = place.top > box_.UsedHeight && !draft_ && HasBodyShapes(page_);
  const int32_t missing = place.bottom - box_.InnerHeight();
  // At the top of a page the drop cap has to stay, unless shapes have pushed it down: then it may
  // move to the next page. Nothing is forced while columns are balanced.
  const bool force = ((atTop_ && !pushed) || story_ == stHeadersFooters) && !doc_.StateFlags[sfBalancingColumns];
  if (missing > 0 && !box_.Parent->RequestHeight(&box_, missing, force, granted)) return false;
  box_.UsedHeight = place.top;

  auto drop = std::make_unique<TBox>(&box_);
  drop->Flags = bfLineBox | bfDropCap;
  drop->Story = box_.Story;
  drop->Margins.left = place.left - left;
  drop->Bounds = {left, place.top, place.right, place.bottom};  // from where the text would begin
  // Taken before the shift by the margin, because the areas count from where the text begins and
  // the child's bounds from the edge of the box. Wrap(1) has to follow, as it wraps round this
  // area.
  areas_.push_back(drop->Bounds);
  OffsetRect(&drop->Bounds, box_.Margins.left, 0);
  box_.AddChild(std::move(drop))->PlaceLine(line);
  line->Top = 0;
  line->LineNumber = 0;
  Wrap(1);
  return true;
}

// The last two; beside a picture more, as the next page may have room for them in one line.
int TLinePlacer::FindLastLines() const {
  // Of five lines this is index 3, the fourth. A single line gives -1, which matches no line.
  int index = par_.GetLineCount() - 2;
  const auto isShort = [&] {
    const TLine& line = *par_.Lines[index];
    if (!line.Has(lfBesideShape)) return false;
    // Formats all from this line on into a scratch line of full width. If it reaches the end of
    // the paragraph, a page without the shape would show a single line, so the search goes one row
    // up.
    TLineFormatter formatter(par_);
    formatter.StartAt(line);
    TLine whole(&par_);
    whole.Index = index;
    whole.Width = width_;
    formatter.Format(whole);
    return formatter.AtEnd();
  };
  while (index > 0 && isShort()) index = par_.Lines[index - 1]->FirstOfRow()->Index;
  return index;
}

void TLinePlacer::PlaceLines(int first) {
  int last = par_.GetLineCount() - 1;
  lastLines_ = par_.Format[ppWidowControl] == 1 && !draft_ ? FindLastLines() : last - 1;
  if (endLineAt_ > 0) {
    last = first;
    while (last < par_.GetLineCount() - 1 && par_.Lines[last]->EndChar() < endLineAt_) last++;
  }
  const bool dropCap = par_.Has(pfDropCap) && first == 1;
  // The range is left as it was, since the text has to be laid out again round the new shape.
  if (dropCap && PlaceShapes(box_, *par_.Lines[0])) {
    result_ = lrUnchanged | lrShapePlaced;
    return;
  }
  if (first > last) range_.Start.Offset = par_.Length();  // nothing but a drop cap
  int placed = first;
  TOutcome outcome = TOutcome::Placed;
  while (placed <= last && outcome == TOutcome::Placed) {
    outcome = PlaceLine(*par_.Lines[placed], first, last);
    if (outcome != TOutcome::NoRoom) placed++;
  }
  // A stop without a break or a shape means that footnotes are left over. The remaining lines must
  // then go to the next page, under the same rules as when there is no room.
  const bool endedByNote = outcome == TOutcome::Stop && !(result_ & (lrBreaks | lrShapePlaced)) && placed <= last;
  if (outcome == TOutcome::NoRoom || endedByNote) {
    // Of five lines where four fit, the checkpoint ahead of the fourth is restored and three stay.
    // Of three where two fit, one would be left, so the test below sends the whole paragraph on.
    if (widows_) {  // two lines go to the next page together
      page_.RestoreCheckpoint(widows_);
      placed = lastLines_;
      range_.Start.Offset = par_.Lines[placed]->FirstChar;
    }
    // A single line does not stay behind, nor a drop cap without text, nor a part of lines that belong together.
    const bool leaves = placed <= first + 1 || lastLines_ <= first || par_.Format[ppKeepTogether] == 1;
    // The checkpoint orphans_ is saved only at the paragraph's first line of text, and dropCap_
    // before it, so going back to either means offset 0.
    if (const int start = leaves && orphans_ ? orphans_ : placed == first ? dropCap_ : 0) {
      page_.RestoreCheckpoint(start);
      range_.Start.Offset = 0;
    }
  }
}

TLinePlacer::TOutcome TLinePlacer::PlaceLine(TLine& line, int first, int last) {
  if (PlaceShapes(box_, line)) {
    result_ |= lrUnchanged | lrShapePlaced;
    return TOutcome::Stop;
  }
  line.Flags &= ~uint32_t{lfJoinedNext | lfJoinedPrevious};
  const bool pages = !draft_;
  const bool ownPage = pages && line.HasRelativePicture(&box_);
  // A line with such a picture gets no lines above it in the box: it asks for a page break in
  // front of it if there are some, and for one behind it once it is placed.
  if (ownPage && !box_.Lines.IsEmpty()) {
    result_ |= lrPageBreak;
    return TOutcome::Stop;
  }

  const TField *const footnote = line.GetLastNoteRef(false), *const endnote = line.GetLastNoteRef(true);
  const bool showsNotes = footnote && pages && story_ == stMainText;
  const int count = par_.GetLineCount();
  if (pages && story_ != stHeadersFooters && count > 1) {
    const bool widowControl = par_.Format[ppWidowControl] == 1, together = par_.Format[ppKeepTogether] == 1;
    // With a drop cap, the checkpoint from before it serves, so that it leaves together with its
    // text. Text that must stay gets none.
    if (line.Index == (dropCap_ ? 1 : 0) && !mustStay_ && (widowControl || together)) {
      orphans_ = dropCap_ ? dropCap_ : page_.SaveCheckpoint();
    }
    // At the top of a page, two of three lines stay there. The last two that came over stay in one balanced column.
    const int least = orphans_ ? first : first > 0 && !mustStay_ ? first - 1 : std::max(1, first);
    if (line.Index == lastLines_ && widowControl && !together && lastLines_ > least && last == count - 1) {
      widows_ = page_.SaveCheckpoint();
    }
  }
  if (showsNotes) notes_ = page_.SaveCheckpoint();

  const bool breakAlone = par_.Length() == 1 && par_.EndsWithMark(scSectionBreak);
  const bool joined = pages && breakAlone && !par_.GetList() && !box_.Lines.IsEmpty();  // a number needs its own line
  const int32_t top = line.Has(lfFlowPlaced) ? line.Top : box_.UsedHeight;
  // A joined line takes no height and needs no room of its own.
  if (!joined && !Fits(line, top + line.Height)) return TOutcome::NoRoom;
  box_.PlaceLine(&line);
  line.Flags |= lfFieldShading;
  if (joined) {
    Join(line);
  } else {
    line.Top = top;
    // Parts of one row on both sides of a shape may differ in height; the lower bottom counts.
    box_.UsedHeight = std::max(box_.UsedHeight, top + line.Height);
  }
  line.LineNumber = pages && story_ == stMainText && !joined ? LineNumber(line) : 0;

  if (showsNotes) {
    line.CollectFieldRanges(false, page_.Footnotes);
    TPageBuilder::LayoutNotes(*box_.GetPageContainer(), stFootnotes);
    const auto allBegun = [&] {
      // Looks at the last note of the line. It has begun if nothing waits, or if the waiting text
      // starts behind its beginning. With a note from paragraph 50, a rest from 51 means begun, a
      // rest from the start of 50 not.
      return !page_.Footnotes || page_.Footnotes->Last().Start > doc_.GetFieldRange(*footnote->Related).Start;
    };
    if (!allBegun()) GiveSpaceAfterToNotes(line);
    // At the top of a page the line stays even so, and its notes follow on a later page.
    if (!allBegun() && !atTop_) {  // the line goes where its notes can begin
      page_.RestoreCheckpoint(notes_);
      return TOutcome::NoRoom;
    }
    page_.DropCheckpoint(std::exchange(notes_, 0));
  }
  if (footnote && (showsNotes || draft_)) page_.NextFootnote = footnote->Counter + 1;
  if (endnote) page_.NextEndnote = endnote->Counter + 1;
  // Only the first line of a page is forced into place. This must come after the test for the
  // notes, which still needs the old value.
  atTop_ = mustStay_ = false;

  range_.Start.Offset = line.EndChar();
  if (line.Has(lfSectionBreak)) result_ |= lrSectionBreak;
  if (pages) {
    if (line.Has(lfBreakBeforeMark) || line.LastCode == scPageBreak || ownPage) result_ |= lrPageBreak;
    if (line.LastCode == scColumnBreak) result_ |= lrColumnBreak;
  }
  return (result_ & lrBreaks) || (showsNotes && page_.Footnotes) ? TOutcome::Stop : TOutcome::Placed;
}

bool TLinePlacer::Fits(const TLine& line, int32_t bottom) {
  const int32_t missing = bottom - box_.InnerHeight();
  if (missing <= 0) return true;
  const bool balancing = doc_.StateFlags[sfBalancingColumns];
  const bool header = story_ == stHeadersFooters;
  const bool stays = !balancing && (line.IsBreakOnly() || (par_.Length() == 1 && EndsColumns(par_)));
  int32_t granted;
  if (box_.Parent->RequestHeight(&box_, missing, (atTop_ || stays || header) && !balancing, granted)) return true;
  // These lines are placed even where the box could not grow, so they may reach beyond its bottom.
  if (header || stays || box_.Parent->Has(bfMergedRest | bfRowEnd)) return true;
  if (!MayLackSpaceAfter(line)) return false;
  // Tries again without the space after: with 100 missing and 120 of space, the line fits as it
  // is.
  const int32_t needed = missing - par_.SpaceAfter;
  return needed <= 0 || box_.Parent->RequestHeight(&box_, needed, false, granted);
}

// At the bottom of a page the space after a paragraph or footnote may be missing.
bool TLinePlacer::MayLackSpaceAfter(const TLine& line) const {
  if (par_.SpaceAfter == 0 || draft_ || (story_ != stMainText && story_ != stFootnotes) || inCell_ ||
      !line.IsLastOfPar())
    return false;
  // Outside cells, the line box stands in a story box, this in a column and that in an area of the
  // page. The space may go only if nothing follows in them but footnotes, and nothing below but a
  // footer.
  const TBox *story = box_.Parent, *column = story->Parent, *area = column->Parent;
  if (std::min(column->MaxHeight, area->MaxHeight) < INT_MAX) return false;  // columns are balanced
  const int below = page_.Count() - 1 - page_.IndexOf(area);
  return story->Last() == &box_ && (column->Last() == story || column->Last()->Story == stFootnotes) &&
         (below == 0 || (below == 1 && page_.Last()->Story == stHeadersFooters));
}

void TLinePlacer::GiveSpaceAfterToNotes(const TLine& line) {
  const int32_t spare = box_.InnerHeight() - (line.Top + line.Height - par_.SpaceAfter);
  if (spare <= 0 || !MayLackSpaceAfter(line)) return;
  // Both boxes shrink by the unused space, so that the column can give it to the notes. If 200 of
  // space after end exactly at the bottom, the notes get these 200.
  for (TBox* box : {&box_, box_.Parent}) box->SetBottom(box->Bounds.bottom - spare);
  TPageBuilder::LayoutNotes(*box_.GetPageContainer(), stFootnotes);
}

// A paragraph that is only a section break stands at the end of the line before.
void TLinePlacer::Join(TLine& line) {
  // There is always a line before, as lines are joined only in a box that holds some already.
  // Taking over its Top and space keeps both lines at one height.
  TLine* previous = box_.Lines[line.BoxIndex - 1];
  previous->Flags |= lfJoinedNext;
  line.Flags |= lfJoinedPrevious;
  line.Top = previous->Top;
  par_.SpaceBefore = previous->Index == 0 ? previous->Par->SpaceBefore : 0;
  par_.SpaceAfter = 0;
  const int32_t x = previous->Positions[previous->CharCount];
  // Begins where the text before ends and is at least 150 wide: behind 3000, a mark that ended at
  // 200 now reaches from 3000 to 3150.
  line.Positions.Assign(std::array{x, std::max(line.Positions[1], x + 150)});
}

// --- Line numbers

int TLinePlacer::LineNumber(const TLine& line) {
  const TPageSetup& setup = doc_.GetSection(index_)->PageSetup;
  if (setup.LineNumberInterval <= 0 || inCell_ || par_.Format[ppSuppressLineNumbers] == 1) return 0;
  // The parts of a row beside a shape count as one line, numbered at its first part.
  if (line.Has(lfBesideShape) && !line.Has(lfRowStart)) return 0;
  if (par_.Length() == 1 && par_.EndsWithMark(scSectionBreak)) return 0;
  // The line of a drop cap has number 0, so the one after it also looks for its predecessor in
  // earlier paragraphs.
  const bool first = line.Index == 0 || par_.Lines[line.Index - 1]->Has(lfDropCapLine);
  const TLine* previous = first ? LastNumberedLine() : par_.Lines[line.Index - 1]->FirstOfRow();
  if (!previous || previous->LineNumber == 0) return setup.LineNumberStart;
  // If the line before has 45, this one gets 46, or the start number when that line stands on
  // another page or in an earlier section, whichever the setting asks for.
  const bool restarts =
      setup.LineNumberRestart == lnEachPage
          ? previous->Box && previous->Box->Page != &page_
          : setup.LineNumberRestart == lnEachSection && previous->Par->GetIndex() < doc_.GetSection(index_)->FirstPar;
  return restarts ? setup.LineNumberStart : previous->LineNumber + 1;
}

const TLine* TLinePlacer::LastNumberedLine() {
  for (int i = index_ - 1; i >= 0; i--) {
    int first, last;
    if (doc_.IsInTable(i)) {
      // Jumps to the start of the table, and below to the first hidden paragraph; the step of the
      // loop then leads to what stands before it, in the second case the heading.
      i = doc_.GetTableRange(i).Start.Par;
    } else if (doc_.FindCollapsedRange(i, first, last)) {
      i = first;
    } else if (!doc_.Pars[i]->Lines.IsEmpty()) {
      const TLine* line = doc_.Pars[i]->Lines.Last()->FirstOfRow();
      if (line->LineNumber > 0) return line;
    }
  }
  return nullptr;
}

}  // namespace

// Moves the start of the range within its paragraph only; going on to the next one is left to the
// caller. The result joins the state of the range with flags for breaks and placed shapes.
uint32_t TBox::LayoutLines(TFragment& range) { return TLinePlacer(*this, range).Run(); }
