// A side panel shows a place as a selection that is taken back when the mouse leaves, and stays when it clicks.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/DocView.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"

namespace {

// The view stays where it is, and the count of occurrences goes on.
TFlagScope Quietly(TDocView& doc) {
  // While the returned scope lives, ScrollCaretIntoView returns at once and ScrollTo moves the
  // origin without painting, so whoever uses it has to call Repaint afterwards.
  return {doc, {sfPreviewSelecting, sfKeepShapeSelection, sfNoCaretScroll, sfDeferWindowUpdate}};
}

// Page numbers may have grown shorter meanwhile.
TDocPos InText(const TDocView& doc, TDocPos pos) {
  // The paragraph is limited first, because the length is asked of that paragraph. In a text of 10
  // paragraphs, {12, 40} becomes paragraph 9, at offset 40 or at its end if it is shorter.
  pos.Par = std::min(pos.Par, doc.Pars.Count() - 1);
  pos.Offset = std::min(pos.Offset, doc.GetParLength(pos.Par));
  return pos;
}

// Ranges and caret are both brought inside the text before the document sees them. Ranges that
// hold nothing but a caret are stored as an empty selection, and SelectionChanged comes last, when
// selection and caret agree.
void SelectWithCaret(TDocView& doc, TCompoundFragment ranges, TDocPos caret) {
  for (TFragment& range : ranges) range = {InText(doc, range.Start), InText(doc, range.End)};
  caret = InText(doc, caret);
  doc.Selection = ranges.IsCaretOnly() ? TCompoundFragment() : std::move(ranges);
  doc.SetCaretAt(caret.Par, caret.Offset, caret.Line);
  doc.SelectionChanged();
}

// Finds the origin by really scrolling there: caret and window stay moved, and only flags and spot
// mode are put back. sfNoCaretScroll must be lifted here, since the preview runs under Quietly,
// where ScrollCaretIntoView would do nothing.
POINT OriginShowing(TDocView& doc, const TDocPos& pos, TScrollPlacement placement) {
  doc.SetCaretAt(pos.Par, pos.Offset);
  const TFlagScope moving(doc, {}, {sfNoCaretScroll, sfSpotScrollPending});
  const bool spot = std::exchange(doc.SpotMode, false);
  doc.ScrollCaretIntoView(spMinimal);  // the other placements only scroll down
  if (placement != spMinimal) doc.ScrollCaretIntoView(placement);
  doc.SpotMode = spot;
  return {doc.ScrollX, doc.ScrollY};
}

// One range stands in the middle of the window, or begins at its top when it is taller.
void ScrollToPreview(TDocView& doc, const TCompoundFragment& ranges) {
  const TDocPos start = ranges[0].Start;
  TDocPos last = ranges.Last().End;
  // The end of a range lies behind its last character, so one step back gives the character that
  // must be seen. An empty range, or one with nothing before its end, is measured at its start.
  if (IsFragmentEmpty(ranges.Last()) || !doc.PrevPos(last)) last = ranges.Last().Start;
  const auto shows = [&](const TDocPos& pos) { return doc.IsRangeVisible(MakeCharFragment(pos.Par, pos.Offset)); };
  if (shows(start) && shows(last)) return;
  const POINT top = OriginShowing(doc, start, spTop);
  const int32_t from = doc.GetCaretRect().top;
  // The caret serves as a measuring rod: from its top at the start to its bottom at the last
  // character is the height of the range. With several ranges it stays at the start, so only the
  // caret's height there counts.
  if (ranges.Count() == 1) doc.SetCaretAt(last.Par, last.Offset);
  const RECT view = doc.Window->GetTextViewRect();
  const int32_t room = view.bottom - view.top - (doc.GetCaretRect().bottom - from);
  // In a window 600 high, a range 100 high that begins at 1000 leaves room 500; the origin becomes
  // 750 and the range stands from 250 to 350. If no room is left, the origin that puts the start
  // near the top holds.
  doc.ScrollTo(top.x, room > 0 ? std::min(top.y, from - room / 2) : top.y);
  doc.SetCaretAt(start.Par, start.Offset);
}

}  // namespace

// Only notes what is wanted; the selection changes at the next PreviewStep. Without a window, or
// with ranges outside text and notes, a running preview is taken back instead.
void TDocView::StartPreview(TCompoundFragment ranges, bool withMarks) {
  const TFragment reach = GetTextAndNotesRange(*this), bounds = ranges.GetBounds();
  if (!Window || bounds.Start < reach.Start || bounds.End > reach.End) return CancelPreview();
  for (TFragment& range : ranges) {
    const int first = GetVisibleParBefore(range.Start.Par);
    if (first != range.Start.Par) SetPosBeforeParMark(range.Start, first);
    range.End = ClampToVisible(range.End);
  }
  ranges.Normalize();
  // Compared after Normalize, because the stored ranges went through the same steps. The same
  // place asked for again lets the running preview go on instead of starting it anew.
  if (Preview.IsRunning() && ranges == Preview.Ranges) return;
  // Saved only while no preview shows. When one preview follows another, the state is that of the
  // preview, and saving it would lose the place to go back to.
  if (!StateFlags[sfPreviewShown]) {
    Preview = {.Caret = Caret,
               .Anchor = Anchor,
               .Selection = Selection,
               .Shapes = SelectedShapes,
               .CaretFormat = GetCaretCharFormat(),
               .CaretFormatChosen = HasNextFormat(*this),
               .Origin = {ScrollX, ScrollY}};
  }
  Preview.Ranges = std::move(ranges);
  Preview.WithMarks = withMarks;
  Preview.Step = TPreview::Requested;
  Preview.StepDue = 0;
}

// The first call after a request selects and scrolls, and goes on to the first count in the same
// call. Later calls count up to LastShown and begin again at FirstShown.
void TDocView::PreviewStep() {
  if (!Preview.IsRunning()) return;
  if (Preview.Step == TPreview::Requested) {
    const TFlagScope quiet = Quietly(*this);
    StateFlags.set(sfPreviewShown);
    SelectWithCaret(*this, Preview.Ranges, {Preview.Ranges[0].Start.Par, Preview.Ranges[0].Start.Offset, 0, INT32_MAX});
    Anchor = Caret;
    ScrollToPreview(*this, Preview.Ranges);
    InvalidateSpot();
    Host().RequestUIUpdate();
  }
  if (++Preview.Step > TPreview::LastShown) {  // on to the next range that is out of sight
    const TFlagScope keep(*this, {sfPreviewSelecting});
    Preview.Step = TPreview::FirstShown;
    if (Selection.Count() > 1) ScrollSelectionIntoView();
  }
  Repaint();
}

// Still false between StartPreview and the first PreviewStep, while the preview is merely
// requested.
bool TDocView::IsPreviewShown() const { return StateFlags[sfPreviewShown]; }

// Also drops a request that was not yet carried out; then the document was not touched and there
// is nothing to put back.
void TDocView::CancelPreview() {
  Preview.Step = TPreview::None;
  if (!StateFlags[sfPreviewShown]) return;
  StateFlags.reset(sfPreviewShown);
  {
    const TFlagScope quiet = Quietly(*this);
    SelectWithCaret(*this, Preview.Selection, Preview.Caret);
    // Put back after SelectWithCaret, which moves the caret and reports the change.
    Anchor = Preview.Anchor;
    SelectedShapes = Preview.Shapes;
    if (Preview.CaretFormatChosen) ChooseNextFormat(*this, Preview.CaretFormat);
    ScrollTo(Preview.Origin.x, Preview.Origin.y);
    InvalidateSpot();
  }
  Repaint();
  Host().RequestUIUpdate();
}

void TDocView::AcceptPreview(bool collapse) {
  Preview.Step = TPreview::None;
  if (!StateFlags[sfPreviewShown]) return;
  StateFlags.reset(sfPreviewShown);
  if (collapse && HasSelection()) {
    // The caret goes to the start of the first range, but the window stays where the preview has
    // put it.
    const TFlagScope still(*this, {sfNoCaretScroll});
    SetCaretAt(Selection[0].Start.Par, Selection[0].Start.Offset, INT32_MAX, cfClearSelection);
  }
  // The selection was made under sfPreviewSelecting; now that it stays, the change is reported
  // once more without that flag.
  SelectionChanged();
  Repaint();
  Host().RequestUIUpdate();
}
