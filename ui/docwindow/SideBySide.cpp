/*
 * Pairs the windows of two documents in the client area of the main window and keeps their zoom
 * and scroll position in step. The pair lives in file-level state, and the mode is on while the
 * first side has a document. Starting it notes how both windows stood, places them in halves and
 * records their views. At idle time SyncSideBySide compares the current views with the recorded
 * ones, carries a change over to the other side and records again. Ending it puts back what was
 * noted.
 */
#include "ui/docwindow/SideBySide.h"

#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"

namespace {

struct TZoomState {
  TZoomMode Mode = zmPercent;
  int Percent = 100;
  bool operator==(const TZoomState& other) const {
    // The percentage counts in percent mode only; two windows that both fit the page are equal
    // even if it comes out differently.
    return Mode == other.Mode && (Mode != zmPercent || Percent == other.Percent);
  }
};

struct TSide {
  TDoc* Doc = nullptr;
  // To come back to
  TWindowState StateBefore = wsNormal;
  RECT BoundsBefore{};
  TZoomState ZoomBefore;
  // When the two were last in step
  TZoomState Zoom;
  int32_t ScrollY = 0;
};
std::array<TSide, 2> sides;
RECT room{};               // that the two share
int32_t scrollOffset = 0;  // of the second against the first

TDocForm& FormOf(const TSide& side) { return *static_cast<TDocForm*>(side.Doc->Window); }
TZoomState ZoomOf(const TDoc& doc) { return {doc.ZoomMode, doc.Zoom}; }

void SetZoom(const TSide& side, TZoomState zoom) {
  TDoc& doc = *side.Doc;
  // A draft view takes a text width fit or a percentage; another kind of fit falls back to the
  // percentage that came with it.
  doc.ZoomMode = zoom.Mode == zmTextWidth || !doc.IsDraft() ? zoom.Mode : zmPercent;
  doc.SetZoom(doc.ZoomMode == zmPercent ? zoom.Percent : doc.GetFitZoom());
  FormOf(side).Relayout();
}

void Activate(TDocForm& form) {
  SendMessage(App->MainForm->ClientHandle, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(form.GetHandle()), 0);
}

RECT GetRoom() {
  RECT rect;
  GetClientRect(App->MainForm->ClientHandle, &rect);
  return rect;
}

// Has to follow a change made here, or the next sync would take it for one by the user.
void NoteViews() {
  for (TSide& side : sides) {
    side.Zoom = ZoomOf(*side.Doc);
    side.ScrollY = side.Doc->ScrollY;
  }
}

void RememberWindow(TSide& side) {
  WINDOWPLACEMENT placement;
  GetWindowPlacement(FormOf(side).GetHandle(), &placement);
  side.StateBefore = FormOf(side).GetWindowState();
  side.BoundsBefore = placement.rcNormalPosition;
  side.ZoomBefore = ZoomOf(*side.Doc);
}

void PlaceWindows() {
  if (TDocForm* active = ActiveDocForm()) active->SetWindowState(wsNormal);
  room = GetRoom();
  RECT first = room, second = room;
  if (GeneralOptions.Flags & gfOneAboveTheOther) {
    first.bottom /= 2;
    // With a height of 801 both get 400, and one row of pixels is left between them.
    second.top = second.bottom - first.bottom;
  } else {
    first.right /= 2;
    second.left = second.right - first.right;  // exactly as wide: a zoom that fits the page is the same in both
  }
  for (const TSide& side : sides) FormOf(side).SetWindowState(wsNormal);
  FormOf(sides[0]).SetBoundsRect(first);
  FormOf(sides[1]).SetBoundsRect(second);
  NoteViews();
  Host().RequestUIUpdate();
}

void End() {
  if (!IsSideBySide()) return;
  TDocForm* active = ActiveDocForm();
  // Emptied before the windows move, so that the mode is already off for whatever their resizing
  // sets going.
  const std::array<TSide, 2> ended = std::exchange(sides, {});
  bool maximized = false;
  for (const TSide& side : ended) {
    FormOf(side).SetWindowState(wsNormal);
    FormOf(side).SetBoundsRect(side.BoundsBefore);
    if (side.StateBefore == wsMinimized && &FormOf(side) != active) FormOf(side).SetWindowState(wsMinimized);
    maximized |= side.StateBefore == wsMaximized;
    SetZoom(side, side.ZoomBefore);
  }
  if (active) Activate(*active);
  if (active && maximized) active->SetWindowState(wsMaximized);  // only the one in front can be
  Host().RequestUIUpdate();
}

}  // namespace

bool IsSideBySide() { return sides[0].Doc; }
TDoc* GetSideBySideDoc(int side) { return sides[side].Doc; }
TDoc* GetSideBySidePartner(const TDoc& doc) {
  return &doc == sides[0].Doc ? sides[1].Doc : &doc == sides[1].Doc ? sides[0].Doc : nullptr;
}

void CompareSideBySide(TDoc* first, TDoc* second) {
  // An earlier pair gets its places back first; otherwise the halves would be remembered as the
  // windows' own places.
  End();
  if (!first || !second) return;
  sides = {TSide{first}, TSide{second}};
  for (TSide& side : sides) RememberWindow(side);
  if (!second->PrintPreview && second->ViewMode != first->ViewMode) second->SetViewMode(first->ViewMode);
  PlaceWindows();
  for (const TSide& side : sides) {
    SetZoom(side, {TZoomMode(LastChoices.SideBySide_ZoomKind), LastChoices.SideBySide_Zoom});
  }
  // This order leaves the first in front.
  Activate(FormOf(sides[1]));
  Activate(FormOf(sides[0]));
  if (GeneralOptions.Flags & gfScrollTogether) second->ScrollToY(first->ScrollY);
  scrollOffset = 0;
  NoteViews();
}

void ArrangeSideBySide() {
  if (!IsSideBySide()) return;
  const bool secondActive = FormOf(sides[1]).IsActive();
  PlaceWindows();
  // The one that was active comes last and so stays in front.
  Activate(FormOf(sides[!secondActive]));
  Activate(FormOf(sides[secondActive]));
}

void SwapSideBySide() {
  if (!IsSideBySide()) return;
  std::swap(sides[0], sides[1]);
  // If the second was 300 ahead of the first, after the swap the new second is 300 behind: -300.
  scrollOffset = -scrollOffset;
  ArrangeSideBySide();
}

void TieSideBySideScrolling() {
  if (!IsSideBySide()) return;
  scrollOffset = sides[1].Doc->ScrollY - sides[0].Doc->ScrollY;
  NoteViews();
}

void SyncSideBySide() {
  if (!IsSideBySide()) return;
  // Not when the user has put something else in front.
  const auto inFront = [](const TSide& side) {
    return FormOf(side).IsActive() && FormOf(side).GetWindowState() == wsNormal;
  };
  if (GetRoom() != room && std::any_of(sides.begin(), sides.end(), inFront)) ArrangeSideBySide();
  const auto moved = [](const TSide& side) {
    return side.Zoom != ZoomOf(*side.Doc) || side.ScrollY != side.Doc->ScrollY;
  };
  // The wheel also moves the one that is not active.
  int leader = FormOf(sides[1]).IsActive();
  // The active one leads if both have moved.
  if (!moved(sides[leader])) leader = !leader;
  if (!moved(sides[leader])) return;
  const TDoc& doc = *sides[leader].Doc;
  const bool together = GeneralOptions.Flags & gfScrollTogether;
  if (const TZoomState zoom = ZoomOf(doc); zoom != sides[leader].Zoom && !doc.PrintPreview) {
    if (together) SetZoom(sides[!leader], zoom);
    // Without the tie only the zoom of the first side is remembered for next time.
    if (together || leader == 0) {
      LastChoices.SideBySide_ZoomKind = zoom.Mode;
      LastChoices.SideBySide_Zoom = zoom.Percent;
    }
  }
  // With an offset of 300, the first at 1000 takes the second to 1300, and the second at 1300
  // takes the first to 1000.
  if (together) sides[!leader].Doc->ScrollToY(doc.ScrollY + (leader == 0 ? scrollOffset : -scrollOffset));
  NoteViews();
}
