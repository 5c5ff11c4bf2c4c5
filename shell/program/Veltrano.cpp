// The program's entry. Until the main window is built, an empty one stands in for it.
#include "platform/User.h"

namespace {

LRESULT MainProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_DESTROY) PostQuitMessage(0);
  return DefWindowProc(window, message, wParam, lParam);
}

}  // namespace

int main() {
  WNDCLASSW info;
  info.lpfnWndProc = MainProcedure;
  info.hCursor = LoadCursor(IDC_ARROW);
  info.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_BTNFACE + 1);
  info.lpszClassName = u"Veltrano";
  RegisterClassW(&info);
  CreateWindowExW(0, u"Veltrano", u"Veltrano", WS_OVERLAPPEDWINDOW | WS_VISIBLE, CW_USEDEFAULT, 0, CW_USEDEFAULT, 0,
                  nullptr, nullptr, nullptr);
  MSG message;
  while (GetMessage(&message, nullptr, 0, 0)) {
    TranslateMessage(&message);
    DispatchMessage(&message);
  }
  return static_cast<int>(message.wParam);
}
