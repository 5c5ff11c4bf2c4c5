// Windows driven as a user would drive them, without a screen.
#include <gtest/gtest.h>

#include "platform/Controls.h"
#include "platform/TestDriver.h"

namespace {

struct Seen {
  UINT message;
  WPARAM wParam;
  LPARAM lParam;
};
std::vector<Seen> seen;
std::function<std::optional<LRESULT>(HWND, UINT, WPARAM, LPARAM)> answer;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  seen.push_back({message, wParam, lParam});
  if (answer)
    if (auto result = answer(window, message, wParam, lParam)) return *result;
  return DefWindowProc(window, message, wParam, lParam);
}

class Windows : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSW info;
    info.lpfnWndProc = Procedure;
    info.lpszClassName = u"TestWindow";
    info.style = CS_DBLCLKS;
    info.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_BTNFACE + 1);
    RegisterClassW(&info);
    frame = CreateWindowExW(0, u"TestWindow", u"Cadre", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 400, 300, nullptr,
                            nullptr, nullptr);
    RunMessages();
  }
  void TearDown() override {
    answer = nullptr;
    DestroyWindow(frame);
    RunMessages();
    seen.clear();
  }
  HWND MakeChild(const WCHAR* name, int x, int y, int width, int height, DWORD style = 0) {
    return CreateWindowExW(0, name, u"", WS_CHILD | WS_VISIBLE | style, x, y, width, height, frame, nullptr, nullptr);
  }
  TestDriver user;
  HWND frame = nullptr;
};

}  // namespace

TEST_F(Windows, TypedTextReachesTheFieldWithFocus) {
  HWND edit = MakeChild(u"EDIT", 10, 10, 200, 24);
  SetFocus(edit);
  user.Type(u"for");
  user.DeadKey(u'^');
  user.Type(u"et d'été, 1 200 €");
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"forêt d'été, 1 200 €");
}
