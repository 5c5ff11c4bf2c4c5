/*
 * Carries out the drags on a ruler, with one class each for margins, indents, tab stops and column
 * gaps. Start picks the class by the zone that was hit, and its constructor keeps the old values.
 * MoveTo then works out new values from those old ones and the place of the mouse, and puts them
 * into the ruler's state or marks, from which GetFeedback reads. Commit compares old and new, and
 * makes a change in the document only if they differ. The drags hold references to the ruler's
 * state, so it must outlive them.
 */
#include "ui/docwindow/rulers/RulerDrag.h"

#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ParRuns.h"
#include "formats/Document.h"
#include "foundation/sounds/SoundEvents.h"
#include "platform/Keys.h"
#include "ui/framework/Host.h"

namespace {

// In twips, 1440 to the inch: 180 is the text left over by a margin, 720 the width left to a
// column.
constexpr int32_t LeastText = 180, LeastColumn = 720;

// With Alt, values follow the mouse exactly.
int32_t Snap(int32_t value, int32_t start) { return IsKeyDown(VK_MENU) ? value : SnapRulerPos(value, start, {}); }

// Drags one field of the page setup, chosen once through a pointer to member, so that the rest of
// the class needs few cases.
class TMarginDrag : public TRulerDrag {
 public:
  TMarginDrag(TRulerZone zone, TRulerState& state)
      : state_(state), atStart_(zone == rzLeftMarginEdge || zone == rzTopMarginEdge) {
    using S = TPageSetup;
    if (!state.Vertical) {
      value_ = atStart_ ? &S::Left : &S::Right;
    } else if (state.Edited == TRulerState::Header) {
      // While a header is edited, its text runs from the header distance to the top margin, so the
      // edges of the ruler stand for these two. For a footer it is the bottom margin and the
      // footer distance.
      value_ = atStart_ ? &S::HeaderDistance : &S::Top;
    } else if (state.Edited == TRulerState::Footer) {
      value_ = atStart_ ? &S::Bottom : &S::FooterDistance;
    } else {
      value_ = atStart_ ? &S::Top : &S::Bottom;
    }
    old_ = state.PageSetup.*value_;
    // The old value as the ruler draws it, in whole pixels; MoveTo measures the movement against
    // it.
    startDistance_ = TRulerFace(state).ToPixels(old_);
  }

  void MoveTo(int place, bool) override {
    using S = TPageSetup;
    TPageSetup& page = state_.PageSetup;
    const TRulerFace face(state_);
    // Not the same as atStart_: the lower edge of a header is the top margin, which ends the text
    // but is counted from the start of the page.
    const bool fromStart = value_ == &S::Left || value_ == &S::Top || value_ == &S::HeaderDistance;
    const int pageEnd = state_.PageStart + face.ToPixels(state_.Vertical ? page.Height : page.Width);
    const int distance = fromStart ? place - state_.PageStart : pageEnd - place;
    // Counted from where it began, so that rounding leaves a margin alone that was not moved.
    const int32_t wanted = distance < 0 ? 0 : Snap(old_ + face.ToTwips(distance - startDistance_), old_);
    const bool side = value_ == &S::Left || value_ == &S::Right, margin = value_ == &S::Top || value_ == &S::Bottom;
    // A margin may grow until 180 twips of text are left: with a left margin of 1440 and a text
    // width of 9000, up to 1440 + 9000 - 180 = 10260. A header or footer distance may take two
    // fifths of the page's height.
    const int32_t most = side     ? page.*value_ + page.TextWidth() - LeastText
                         : margin ? page.*value_ + page.TextHeight() - LeastText
                                  : page.Height * 2 / 5;
    const int32_t value = std::max(0, std::min(wanted, most));
    const bool crosses = (state_.Edited == TRulerState::Footer && margin && value < page.FooterDistance) ||
                         (state_.Edited == TRulerState::Header && margin && value < page.HeaderDistance);
    // The move is ignored, and the margin stays at the last value that left room for the header or
    // footer distance.
    if (crosses) return;
    page.*value_ = value;
    // A side margin changes the text width, and the columns shown on the ruler have to fill it
    // again.
    FitColumnsToTextWidth(state_.Section, page);
  }

  void Commit(TDoc& doc) const override {
    if (state_.PageSetup.*value_ == old_) return;
    TPageSetup request;
    // Only the dragged field is filled in after this, so the request doesn't carry the other
    // values of the ruler's page to the sections.
    ClearPageSetup(request);
    request.*value_ = state_.PageSetup.*value_;
    // On a mirrored page the ruler's left and right are exchanged against those of the request.
    if (state_.Mirrored) std::swap(request.Left, request.Right);
    // A selection counts only if it is single and the caret lies in it or at its ends; otherwise
    // the caret's paragraph decides.
    const bool selected = doc.HasSingleSelection() && doc.Selection.ContainsPosClosed(doc.Caret);
    const TFragment range = selected ? doc.Selection[0] : doc.GetParRange(doc.Caret.Par);
    doc.Do.PageSetup(request, GetRangeSections(doc, GetPageSetupGroupRange(doc, range)));
  }

  TFeedback GetFeedback() const override {
    const TRulerFace face(state_);
    return {{atStart_ ? face.TextStart - 1 : face.TextEnd}, FormatMeasurement(state_.PageSetup.*value_)};
  }
  int GetSound() const override { return esRulerMargin; }

 private:
  TRulerState& state_;
  const bool atStart_;  // of the text
  int32_t TPageSetup::*value_;
  int32_t old_;
  int startDistance_;
};

// Drags one of the four indent markers. The first line's indent is stored relative to the left
// one, so the markers on the left affect each other.
class TIndentDrag : public TRulerDrag {
 public:
  TIndentDrag(TRulerZone zone, TRulerState& state, TRulerMarks& marks)
      : state_(state), zone_(zone), old_(state.Indents) {
    // A copy of the old indents goes into the marks. The mixed flag of the dragged side is
    // cleared, since one value is now meant for all the paragraphs.
    marks.IndentsBefore = old_;
    (zone == rzRightIndent ? state.MixedRight : state.MixedLeft) = false;
  }

  void MoveTo(int place, bool) override {
    const TRulerFace face(state_);
    const int32_t length = face.LengthAt(place), width = face.Column.Width;
    // An indent may reach out into the margin, but no further than its width: with a margin of
    // 1440 and a column of 9000, values run from -1440 to 9000.
    const auto limit = [&](int32_t value, int32_t margin) { return std::max(-margin, std::min(value, width)); };
    TIndents& now = state_.Indents;
    if (zone_ == rzRightIndent) {
      now.Right = limit(Snap(face.GetParWidth() - length, old_.Right), state_.PageSetup.Right);
    } else if (zone_ == rzFirstIndent) {
      // Snapping and limits apply to the place of the first line, and the left indent is taken off
      // afterwards: a line placed at 500 with a left indent of 720 gives -220.
      now.First = limit(Snap(length, old_.Left + old_.First), state_.PageSetup.Left) - old_.Left;
    } else {
      now.Left = limit(Snap(length, old_.Left), state_.PageSetup.Left);
      // With a left indent of 720 and a first line of 0, dragging to 1000 gives 0 + 720 - 1000 =
      // -280. For the left marker First is left alone, so the first line moves along.
      if (zone_ == rzHangingIndent) now.First = old_.Left + old_.First - now.Left;  // the first line stays
    }
  }

  void Commit(TDoc& doc) const override {
    const TIndents& now = state_.Indents;
    if (now == old_) return;
    const TFlagScope still(doc, {sfNoCaretScroll});
    // First and left go together, because the hanging marker changes both.
    doc.Do.FormatParagraphs(zone_ == rzRightIndent ? TParFormat{{ppRightIndent, now.Right}}
                                                   : TParFormat{{ppFirstIndent, now.First}, {ppLeftIndent, now.Left}});
  }

  TFeedback GetFeedback() const override {
    const TRulerFace face(state_);
    const TIndents& now = state_.Indents;
    if (zone_ == rzRightIndent) return {{face.PlaceOfRightIndent(now.Right)}, FormatMeasurement(now.Right)};
    if (zone_ == rzFirstIndent) return {{face.PlaceOf(now.Left + now.First) - 1}, FormatMeasurement(now.First)};
    return {{face.PlaceOf(now.Left) - 1}, FormatMeasurement(now.Left)};
  }
  int GetSound() const override { return esRulerIndent; }

 private:
  TRulerState& state_;
  const TRulerZone zone_;
  const TIndents old_;
};

// Drags a tab stop. Its position lives in the ruler's marks, while the state keeps the old table
// until the drop.
class TTabDrag : public TRulerDrag {
 public:
  TTabDrag(int index, const TRulerState& state, TRulerMarks& marks)
      : state_(state), old_(TRulerFace(state).GetTabs()[index]), position_(marks.DraggedTabPos) {
    marks.DraggedTab = index;
    position_ = old_.Position;
  }

  void MoveTo(int place, bool onRuler) override {
    const TRulerFace face(state_);
    const int32_t wanted = Snap(face.LengthAt(place), old_.Position);
    // Off the ruler, at zero or before it, or past the end of the page, the stop is to be removed.
    // One that already stood past the end may stay at its old place.
    if (!onRuler || wanted <= 0 || (place >= state_.PageEnd && wanted != old_.Position)) {
      position_ = Unset;
    } else if (wanted == old_.Position || !face.GetTabs().HasStopAt(wanted)) {
      // A place taken by another stop is passed over, and the last position holds. The old place
      // needs its own test, as the table still has the dragged stop there.
      position_ = wanted;
    }
  }

  void Commit(TDoc& doc) const override {
    if (position_ == old_.Position) return;
    TTabTable stops = TRulerFace(state_).GetTabs();
    // The old stop goes first, then it is added again with its kind and leader, or left out if it
    // was dragged away.
    stops.DeleteStopAt(old_.Position);
    if (position_ != Unset) stops.AddStop(position_, old_.Kind, old_.Leader);
    SetTabStops(doc, std::move(stops));
  }

  TFeedback GetFeedback() const override {
    // Without lines the ruler also takes its hint away.
    if (position_ == Unset) return {};
    return {{TRulerFace(state_).PlaceOf(position_)}, FormatMeasurement(position_)};
  }
  int GetSound() const override { return esTabDragged; }

 private:
  const TRulerState& state_;
  const TTabStop old_;
  int32_t& position_;  // Unset while it would be removed
};

// Drags a gap between two columns by its end, its start or its middle. The extents at the start
// are kept, so each move is counted from them and roundings don't add up.
class TColumnDrag : public TRulerDrag {
 public:
  TColumnDrag(const TRulerHit& hit, TRulerState& state)
      : state_(state), zone_(hit.Zone), gap_(hit.Index), old_(state.Section), before_(Extent(0)), behind_(Extent(1)) {}

  void MoveTo(int place, bool) override {
    const TRulerFace face(state_);
    const int32_t x = face.ToTwips(place - face.TextStart), spacing = before_.Spacing;
    if (old_.EqualWidth) return SpaceEqually(x);
    // gap_ is the index of the column before the gap, so the one behind it must exist.
    TColumn &first = state_.Section.Columns[static_cast<size_t>(gap_)], &second = *(&first + 1);
    const int32_t both = before_.Width + behind_.Width;
    const auto spaced = [&](int32_t wanted, int32_t width) {
      // At most four fifths of column and gap together: for a width of 4000 and a spacing of 720
      // that is 4720 * 4 / 5 = 3776.
      return std::max(0, Snap(std::clamp(wanted, 0, (width + spacing) * 4 / 5), spacing));
    };
    if (zone_ == rzColumnEnd) {
      first.Spacing = spaced(behind_.Start - x, before_.Width);
      // Width and spacing keep their sum, so the column behind stays put. From 4000 and 720, an
      // edge dragged to 3720 gives a spacing of 1000 and a width of 3720.
      first.Width = before_.Width + spacing - first.Spacing;
    } else if (zone_ == rzColumnStart) {
      first.Spacing = spaced(x - before_.Start - before_.Width, behind_.Width);
      second.Width = behind_.Width + spacing - first.Spacing;
    } else {
      // x is the middle of the gap, hence half the spacing comes off. A column already narrower
      // than 720 can't shrink further: widths of 600 and 4000 allow the first 600 to 3880.
      first.Width = std::clamp(Snap(x - spacing / 2 - before_.Start, before_.Width),
                               std::min(LeastColumn, before_.Width), std::max(both - LeastColumn, before_.Width));
      second.Width = both - first.Width;
    }
  }

  // For the selected sections, where they have the same columns; else for the caret's.
  void Commit(TDoc& doc) const override {
    if (state_.Section == old_) return;
    TSectionFormat request = state_.Section;
    // The sections may begin in different ways, and the ruler's section must not impose its own
    // break on them.
    request.BreakKind = Unset;
    const bool selected = doc.HasSelection() && doc.Selection.ContainsPosClosed(doc.Caret) &&
                          GetCommonSectionFormat(doc).ColumnCount != Unset;
    const TList<TSection*> sections =
        GetFragmentSections(doc, selected ? doc.Selection : TCompoundFragment(doc.GetParRange(doc.Caret.Par)));
    const TFlagScope still(doc, {sfNoCaretScroll});
    doc.Do.Run(daFormatSections, [&] { doc.FormatSections(sections, request); });
  }

  TFeedback GetFeedback() const override {
    const auto [start, end] = TRulerFace(state_).GetGap(gap_);
    if (zone_ != rzColumnWidth) return {{zone_ == rzColumnEnd ? start - 1 : end}, FormatMeasurement(Extent(0).Spacing)};
    TFeedback feedback{{(start + end) / 2},
                       FormatMeasurement(Extent(0).Width) + "     " + FormatMeasurement(Extent(1).Width)};
    constexpr int Crowded = 6;  // pixels
    // The edges of the gap are added only if they are more than 6 pixels apart; closer, they would
    // run into the middle line.
    if (end - start > Crowded) feedback.Lines.insert(feedback.Lines.end(), {start, end});
    return feedback;
  }
  int GetSound() const override { return esRulerMargin; }

 private:
  // 0 the column before the gap, 1 that behind it.
  TColumnExtent Extent(int side) const { return GetColumnExtent(state_.Section, state_.PageSetup, gap_ + side); }

  // All gaps change together: the spacing is sought that brings the dragged edge nearest to x.
  void SpaceEqually(int32_t x) {
    // A reference into the state: each trial writes there, because Extent reads the spacing from
    // it.
    int32_t& spacing = state_.Section.ColumnSpacing;
    const auto distanceWith = [&](int32_t tried) {
      spacing = tried;
      return std::abs((zone_ == rzColumnEnd ? Extent(0).Start + Extent(0).Width : Extent(1).Start) - x);
    };
    int32_t best = old_.ColumnSpacing, least = distanceWith(best);
    constexpr int32_t Fine = 30;  // twips: finer than any grid
    for (int32_t raw = 0; raw <= state_.PageSetup.TextWidth(); raw += Fine) {
      const int32_t tried = Snap(raw, Unset), distance = distanceWith(tried);
      // Ties are skipped, so the old spacing wins over an equally near one, and a smaller one over
      // a larger.
      if (distance >= least) continue;
      least = distance;
      best = tried;
    }
    // The state still holds the last spacing tried, not the best.
    spacing = best;
  }

  TRulerState& state_;
  const TRulerZone zone_;
  const int gap_;
  const TSectionFormat old_;
  // These must stay below state_ and gap_: members are initialized in the order of declaration,
  // and Extent uses both.
  const TColumnExtent before_, behind_;
};

}  // namespace

std::unique_ptr<TRulerDrag> TRulerDrag::Start(const TRulerHit& hit, TRulerState& state, TRulerMarks& marks) {
  switch (hit.Zone) {
    case rzLeftMarginEdge:
    case rzRightMarginEdge:
    case rzTopMarginEdge:
    case rzBottomMarginEdge:
      return std::make_unique<TMarginDrag>(hit.Zone, state);
    case rzFirstIndent:
    case rzHangingIndent:
    case rzLeftIndent:
    case rzRightIndent:
      return std::make_unique<TIndentDrag>(hit.Zone, state, marks);
    case rzTabStop:
      return std::make_unique<TTabDrag>(hit.Index, state, marks);
    case rzColumnEnd:
    case rzColumnWidth:
    case rzColumnStart:
      return std::make_unique<TColumnDrag>(hit, state);
    default:
      return nullptr;
  }
}

void SetTabStops(TDoc& doc, TTabTable stops) {
  stops.SortStops();
  const TFlagScope still(doc, {sfNoCaretScroll});
  // Unset means that the selected paragraphs have no common table. The stops are then added to
  // what each has; otherwise one table replaces the common one.
  if (doc.GetCaretParFormat()[ppTabs] == Unset) {
    AddTabStops(doc, stops, Unset);
  } else {
    doc.Do.FormatTabs(Unset, TabManager->AddTable(stops));
  }
  InterfaceHost().PlayEventSound(esTabPlaced);
}
