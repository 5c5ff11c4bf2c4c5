#include "shell/window/FullScreen.h"

#include "commands/CommandHost.h"
#include "document/view/ReadingPlace.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/FullScreen.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/docwindow/SideBySide.h"

namespace {

struct TPlace {
  explicit TPlace(HWND window = nullptr) : Window(window) { GetWindowPlacement(window, &Placement); }
  HWND Window;
  WINDOWPLACEMENT Placement;
};
TPlace framePlace;
std::vector<TPlace> documentPlaces;

// What a document shows, and how large.
struct TView {
  explicit TView(TDoc& doc) : Doc(doc), Zoom(doc.Zoom), ZoomMode(doc.ZoomMode), Place(doc) {}
  void Restore() {
    Doc.ZoomMode = ZoomMode;
    Doc.SetZoom(Zoom);
    Place.Restore();
  }
  TDoc& Doc;
  int Zoom;
  TZoomMode ZoomMode;
  TReadingPlace Place;
};

void Enter(TMainForm& frame) {
  framePlace = TPlace(frame.GetHandle());
  documentPlaces.clear();
  for (TDoc* doc : DocDispatcher().Docs) documentPlaces.emplace_back(DocDispatcher().FormOf(*doc).GetHandle());
  EnterFullScreen(frame.GetHandle(), HiddenByFullScreen(feDesktopPanels));
  if (TForm* active = frame.GetActiveMDIChild(); active) active->SetWindowState(wsMaximized);
}

// Documents that were opened meanwhile keep the place they got.
void Leave(TMainForm& frame) {
  TDoc* active = DocDispatcher().Active;
  LeaveFullScreen(frame.GetHandle());
  SetWindowPlacement(framePlace.Window, &framePlace.Placement);
  for (const TPlace& place : documentPlaces) {
    if (IsWindow(place.Window)) SetWindowPlacement(place.Window, &place.Placement);
  }
  if (active) DocDispatcher().Activate(*active);
}

}  // namespace

void SetFullScreen(bool on) {
  if (std::exchange(FullScreenMode, on) == on) return;
  TMainForm& frame = MainForm();
  TDoc *const first = GetSideBySideDoc(0), *const second = GetSideBySideDoc(1), *const active = DocDispatcher().Active;
  std::vector<TView> views;
  if (first) {
    for (TDoc* doc : {first, second}) views.emplace_back(*doc);
    CompareSideBySide(nullptr, nullptr);
  }
  if (GetMouseTool() == mtFormatPick && HiddenByFullScreen(feControlBoard)) SetMouseTool(mtNone);
  if (on)
    Enter(frame);
  else
    Leave(frame);
  HideMenuBar(frame.GetHandle(), HiddenByFullScreen(feMenuBar));
  CommandHost.RelayoutWindows();
  frame.UpdateUI();
  if (!first) return;
  CompareSideBySide(first, second);
  for (TView& view : views) view.Restore();
  TieSideBySideScrolling();
  DocDispatcher().Activate(*active);
}
