// The SCROLLBAR control: a scroll bar that stands by itself.
#include "platform/controls/Control.h"

namespace {

// The scroll bar's state lives in the window's Data, which WM_NCCREATE fills before later messages
// draw or track with it.
LRESULT Procedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* window = FindWindow(handle);
  if (!window) return 0;
  // Data that is already there is kept, with its range. New data starts with a Max of 100.
  if (message == WM_NCCREATE && !window->Data) {
    auto data = std::make_unique<ScrollBarData>();
    data->Bar.Max = 100;
    window->Data = std::move(data);
  }
  auto* data = static_cast<ScrollBarData*>(window->Data.get());
  bool vertical = window->Style & SBS_VERT;
  switch (message) {
    case WM_ERASEBKGND:
      return true;
    case WM_PAINT: {
      PAINTSTRUCT paint{};
      // A caller may pass its own device context in wParam. Then BeginPaint and EndPaint are both
      // left out, as they belong together.
      HDC dc = wParam ? reinterpret_cast<HDC>(wParam) : BeginPaint(handle, &paint);
      DrawScrollBar(dc, *window, data->Bar, QRect(QPoint(), window->Client.size()), vertical, ScrollPart::None,
                    ScrollPart::None);
      if (!wParam) EndPaint(handle, &paint);
      return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
      POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
      // The mouse message counts from the client area, but TrackScrollBar is given a point on the
      // screen.
      ClientToScreen(handle, &point);
      TrackScrollBar(*window, SB_CTL, ToQPoint(point));
      return 0;
    }
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
  }
  return DefWindowProc(handle, message, wParam, lParam);
}

}  // namespace

void RegisterScrollBar() { RegisterClassFor(u"SCROLLBAR", Procedure, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW); }
