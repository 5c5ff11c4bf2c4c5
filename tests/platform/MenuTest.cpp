// Menus, menu bars and document windows, used by mouse and keyboard.
#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

#include "platform/TestDriver.h"

namespace {

// Messages that reached the frame, in order of arrival, with their wParam. Tests clear it between
// steps so that Commands covers the latest one.
std::vector<std::pair<UINT, WPARAM>> seen;
// Lets a test answer messages in place of the frame. An empty optional passes the message on to
// the default handling.
std::function<std::optional<LRESULT>(HWND, UINT, WPARAM, LPARAM)> answer;
// Stays null except in the test of document windows; DefFrameProc then treats the frame as an
// ordinary window.
HWND client = nullptr;

// Records a message before asking the hook, so messages that the hook answers appear in seen as
// well.
LRESULT FrameProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  seen.emplace_back(message, wParam);
  if (answer)
    if (auto result = answer(window, message, wParam, lParam)) return *result;
  return DefFrameProc(window, client, message, wParam, lParam);
}

void Add(HMENU menu, const WCHAR* text, UINT id, HMENU submenu = nullptr, UINT state = 0, UINT type = MFT_STRING) {
  MENUITEMINFOW info;
  info.fMask = MIIM_TYPE | MIIM_ID | MIIM_SUBMENU | MIIM_STATE;
  info.dwTypeData = text;
  info.wID = id;
  info.hSubMenu = submenu;
  info.fState = state;
  info.fType = type;
  // Position 1000 lies beyond the end of these menus, so the entry is appended.
  InsertMenuItemW(menu, 1000, true, &info);
}

class Menus : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSW info;
    info.lpfnWndProc = FrameProcedure;
    info.lpszClassName = u"MenuFrame";
    info.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_BTNFACE + 1);
    RegisterClassW(&info);
    info.lpfnWndProc = DefMDIChildProc;
    info.lpszClassName = u"Document";
    RegisterClassW(&info);

    bar = CreateMenu();
    HMENU file = CreatePopupMenu(), edit = CreatePopupMenu(), recent = CreatePopupMenu();
    Add(recent, u"&Un", 11);
    Add(recent, u"&Deux", 12);
    Add(file, u"&Ouvrir", 1);
    Add(file, u"", 0, nullptr, 0, MFT_SEPARATOR);
    Add(file, u"&Historique", 0, recent);
    Add(file, u"&Fermer", 2, nullptr, MFS_GRAYED);
    Add(edit, u"&Couper", 3);
    Add(bar, u"&Fichier", 0, file);
    Add(bar, u"&Edition", 0, edit);
    frame = CreateWindowExW(0, u"MenuFrame", u"Cadre", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 600, 400, nullptr,
                            bar, nullptr);
    RunMessages();
    // Creating the window has sent messages of its own, which must not count in the tests.
    seen.clear();
  }
  void TearDown() override {
    // Must come before DestroyWindow: the hook may refer to local variables of a test that has
    // already returned, and destroying the frame sends it further messages.
    answer = nullptr;
    client = nullptr;
    DestroyWindow(frame);
    DestroyMenu(bar);
    RunMessages();
  }
  std::vector<WPARAM> Commands() const {
    std::vector<WPARAM> commands;
    for (auto [message, wParam] : seen)
      if (message == WM_COMMAND) commands.push_back(wParam);
    return commands;
  }

  TestDriver user;
  HWND frame = nullptr;
  HMENU bar = nullptr;
};

}  // namespace

// Opening a menu by its letter selects its first entry. From Ouvrir, Down skips the separator to
// Historique, Right enters its submenu at Un, and Down reaches Deux, whose id is 12.
TEST_F(Menus, AKeyboardUserReachesEveryEntry) {
  user.Key('F', KeyModifiers::Alt);
  user.Key(VK_DOWN);   // over the separator
  user.Key(VK_RIGHT);  // into the submenu
  user.Key(VK_DOWN);
  user.Key(VK_RETURN);
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{12}));

  seen.clear();
  user.Key(VK_MENU, KeyModifiers::Shift);  // which chooses a keyboard
  user.Key(VK_DOWN);
  user.Key(VK_RETURN);
  RunMessages();
  EXPECT_EQ(Commands(), std::vector<WPARAM>());

  seen.clear();
  user.Key(VK_MENU);  // Alt alone
  // From Fichier to Edition on the bar; Down then opens that menu with Couper selected, id 3.
  user.Key(VK_RIGHT);
  user.Key(VK_DOWN);
  user.Key(VK_RETURN);
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{3}));

  seen.clear();
  user.Key('F', KeyModifiers::Alt);
  // The letter belongs to Fermer. The menu has to stay open after it, or the following o would not
  // reach Ouvrir.
  user.Type(u"f");  // greyed: nothing happens
  user.Type(u"o");
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{1}));
}

TEST_F(Menus, EscapeTakesBackOneStep) {
  user.Key(VK_MENU);  // Alt alone leads to the bar, and so does Escape then
  // Down opens Fichier and Escape returns to the bar instead of leaving it, so Right moves on to
  // Edition, and Down and Return choose Couper.
  for (const int key : {VK_DOWN, VK_ESCAPE, VK_RIGHT, VK_DOWN, VK_RETURN}) user.Key(key);
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{3}));

  // Counts the Escape presses that got through to the frame. A press used by a menu must not
  // appear here, and as seen is not cleared in this test, the count includes the one sent above.
  const auto escapes = [this] { return std::ranges::count(seen, std::pair(UINT{WM_KEYDOWN}, WPARAM{VK_ESCAPE})); };
  // Redraws the bar before taking the picture, so that both pictures show its current state.
  const auto shown = [this] { return DrawMenuBar(frame), TakeScreenshot(frame).Pixels; };
  const std::vector<DWORD> before = shown();
  // A menu opened by mouse closes entirely with a single Escape, unlike the keyboard case above.
  // The pointer is moved away first, so that the title is not lit merely because the mouse is on
  // it.
  user.Click(nullptr, {120, 110});
  user.Later([&] { user.MoveTo(nullptr, {300, 300}); });
  user.Later([&] { user.Key(VK_ESCAPE); });
  RunMessages();
  EXPECT_EQ(escapes(), 0);
  EXPECT_TRUE(shown() == before) << "the title is still lit";
  user.Key(VK_ESCAPE);
  RunMessages();
  EXPECT_EQ(escapes(), 1) << "nothing was left to close";
}

TEST_F(Menus, AMouseUserOpensChoosesAndGivesUp) {
  // Gives null when no menu is open. It is called inside the delayed steps, because the popup does
  // not exist yet when they are scheduled.
  auto popup = [&] {  // the one in front
    HWND found = nullptr;
    EnumThreadWindows([&](HWND window) {
      if (!found && GetClassNameW(window) == u"MenuPopup") found = window;
      return !found;
    });
    return found;
  };
  user.Click(nullptr, {120, 110});  // "Fichier": opens, and stays open after the release
  user.Later([&] { user.Click(popup(), {20, 15}); });
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{1}));

  seen.clear();
  user.Click(nullptr, {120, 110});
  user.Later([&] {  // "Historique" opens its menu, and the keyboard goes on there
    RECT area;
    GetClientRect(popup(), &area);
    // Aims at Historique by proportion, whatever the font. With entries 20 high and a separator of
    // 8, the menu is 68 high; 55 percent gives 37, inside the entry's range from 28 to 48.
    user.Click(popup(), {20, area.bottom * 55 / 100});
  });
  user.Later([&] { user.Key(VK_RIGHT); });
  user.Later([&] { user.Key(VK_RETURN); });
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{11}));

  seen.clear();
  user.Click(nullptr, {120, 110});
  // Moving along the bar with a menu open switches to the neighbour without a click. The next step
  // looks up the popup again and so finds the one of Edition.
  user.Later([&] { user.MoveTo(nullptr, {180, 110}); });  // on to "Edition"
  user.Later([&] { user.Click(popup(), {20, 15}); });
  RunMessages();
  EXPECT_EQ(Commands(), (std::vector<WPARAM>{3}));

  seen.clear();
  user.Click(nullptr, {120, 110});
  user.Later([&] { user.Click(frame, {300, 200}); });  // closes the menu, and is a click as well
  RunMessages();
  EXPECT_TRUE(Commands().empty());
  EXPECT_EQ(popup(), nullptr);
  // The press that closed the menu must also arrive at the frame and not be swallowed.
  auto pressed = std::find_if(seen.begin(), seen.end(), [](auto& s) { return s.first == WM_LBUTTONDOWN; });
  EXPECT_NE(pressed, seen.end());
}

// With TPM_RETURNCMD the chosen id is the return value and no WM_COMMAND is sent. This popup
// starts without a selection, so the first Down selects Premier and the second one Second, id 102.
// Escape or a click elsewhere returns 0.
TEST_F(Menus, APopupReturnsItsCommandAndTellsTheOwner) {
  HMENU popup = CreatePopupMenu();
  Add(popup, u"Premier", 101);
  Add(popup, u"Second", 102);
  user.Later([&] { user.Key(VK_DOWN); });
  user.Later([&] { user.Key(VK_DOWN); });
  user.Later([&] { user.Key(VK_RETURN); });
  EXPECT_EQ(TrackPopupMenuEx(popup, TPM_RETURNCMD, 200, 200, frame, nullptr), 102);
  std::vector<UINT> order;
  for (auto [message, wParam] : seen)
    if (message == WM_ENTERMENULOOP || message == WM_INITMENUPOPUP || message == WM_EXITMENULOOP)
      order.push_back(message);
  EXPECT_EQ(order, (std::vector<UINT>{WM_ENTERMENULOOP, WM_INITMENUPOPUP, WM_EXITMENULOOP}));
  EXPECT_TRUE(Commands().empty());

  user.Later([&] { user.Key(VK_ESCAPE); });
  EXPECT_EQ(TrackPopupMenuEx(popup, TPM_RETURNCMD, 200, 200, frame, nullptr), 0);
  user.Later([&] { user.Click(nullptr, {600, 450}); });
  EXPECT_EQ(TrackPopupMenuEx(popup, TPM_RETURNCMD, 200, 200, frame, nullptr), 0);
  DestroyMenu(popup);
}

// Five entries of 40 need 200 pixels, but below the starting point there are just 40. The popup
// has to open upwards, and must end above the excluded strip instead of covering it.
TEST_F(Menus, AnOwnerDrawnPopupLeavesItsExcludedPartFree) {
  HMENU popup = CreatePopupMenu();
  for (UINT id = 1; id <= 5; ++id) Add(popup, u"", id, nullptr, 0, MFT_OWNERDRAW);
  std::vector<RECT> drawn;
  answer = [&](HWND, UINT message, WPARAM, LPARAM lParam) -> std::optional<LRESULT> {
    if (message == WM_MEASUREITEM) {
      reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = 40;
      reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemWidth = 100;
      return true;
    }
    if (message == WM_DRAWITEM) {
      drawn.push_back(reinterpret_cast<DRAWITEMSTRUCT*>(lParam)->rcItem);
      return true;
    }
    // The low word is a position counted from zero, so 3 runs the fourth entry, whose id is 4.
    if (message == WM_MENUCHAR) return MAKELONG(3, MNC_EXECUTE);
    return std::nullopt;
  };
  int screenHeight = GetSystemMetrics(SM_CYSCREEN);
  TPMPARAMS keepFree{{100, screenHeight - 60, 300, screenHeight - 40}};
  RECT place{};
  // The window exists only while TrackPopupMenuEx runs, so its place is noted before the key that
  // closes it.
  user.Later([&] {
    EnumThreadWindows([&](HWND window) {
      if (GetClassNameW(window) == u"MenuPopup") GetWindowRect(window, &place);
      return true;
    });
    user.Type(u"x");
  });
  EXPECT_EQ(TrackPopupMenuEx(popup, TPM_RETURNCMD | TPM_VERTICAL, 100, screenHeight - 40, frame, &keepFree), 4);
  EXPECT_LE(place.bottom, keepFree.rcExclude.top);
  ASSERT_GE(drawn.size(), 5u);
  // Neighbouring entries must lie as far apart as the height given in answer to WM_MEASUREITEM.
  EXPECT_EQ(drawn[1].top - drawn[0].top, 40);
  DestroyMenu(popup);
}

// A hundred entries do not fit on the screen. The menu must still begin at y = 70, directly under
// its opener, and end within the screen, which leaves scrolling to reach the rest.
TEST_F(Menus, ATallMenuScrollsBelowWhatItDropsFrom) {
  HMENU popup = CreatePopupMenu();
  for (UINT id = 1; id <= 100; ++id) Add(popup, u"Entrée", id);
  const TPMPARAMS opener{{100, 50, 200, 70}};
  RECT place{};
  user.Later([&] {
    EnumThreadWindows([&](HWND window) {
      if (GetClassNameW(window) == u"MenuPopup") GetWindowRect(window, &place);
      return true;
    });
    // With nothing selected, Up wraps round to entry 100, which is chosen although it was out of
    // sight at first.
    user.Key(VK_UP);  // the last
    user.Key(VK_RETURN);
  });
  EXPECT_EQ(TrackPopupMenuEx(popup, TPM_RETURNCMD | TPM_VERTICAL, 100, 70, frame, &opener), 100);
  EXPECT_EQ(place.top, opener.rcExclude.bottom);
  EXPECT_LE(place.bottom, GetSystemMetrics(SM_CYSCREEN));
  DestroyMenu(popup);
}

TEST_F(Menus, AMenuBarThatGrowsTellsTheWindowWhatIsLeft) {
  RECT before, now;
  GetClientRect(frame, &before);
  int told = 0;
  answer = [&](HWND, UINT message, WPARAM, LPARAM lParam) -> std::optional<LRESULT> {
    // The high word of lParam is the new client height. The hook just takes note and lets the
    // default handling go on; told would stay 0 if no message came.
    if (message == WM_SIZE) told = HIWORD(lParam);
    return std::nullopt;
  };
  // Twenty more titles do not fit in one row of a frame 600 wide, so the bar takes height from the
  // client area.
  for (UINT id = 20; id < 40; id++) Add(bar, u"Une entrée", id);
  DrawMenuBar(frame);
  GetClientRect(frame, &now);
  EXPECT_LT(now.bottom, before.bottom);
  EXPECT_EQ(told, now.bottom);
}

TEST_F(Menus, DocumentWindowsShareTheFrame) {
  client = CreateWindowExW(0, u"MDICLIENT", nullptr, WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr);
  RECT area;
  GetClientRect(frame, &area);
  // The client was created with no size, so it has to be fitted to the frame before documents are
  // placed in it.
  MoveWindow(client, 0, 0, area.right, area.bottom, true);
  auto make = [&](const WCHAR* title) {
    // The structure can be a local variable because SendMessage returns after the window has been
    // made.
    MDICREATESTRUCTW create{u"Document", title, 10, 10, 300, 200, 0, 0};
    return reinterpret_cast<HWND>(SendMessage(client, WM_MDICREATE, 0, reinterpret_cast<LPARAM>(&create)));
  };
  auto active = [&] { return reinterpret_cast<HWND>(SendMessage(client, WM_MDIGETACTIVE, 0, 0)); };
  HWND first = make(u"Un"), second = make(u"Deux");
  EXPECT_EQ(active(), second);
  EXPECT_EQ(GetFocus(), second);

  // One that fills the frame has no title of its own, and its successor fills it too.
  ShowWindow(second, SW_SHOWMAXIMIZED);
  RECT whole;
  GetClientRect(second, &whole);
  GetClientRect(client, &area);
  EXPECT_EQ(whole, area);
  SendMessage(client, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(first), 0);
  EXPECT_TRUE(IsZoomed(first));
  EXPECT_FALSE(IsZoomed(second));
  EXPECT_EQ(GetFocus(), first);

  // Tiled side by side, both windows have the full height, and their widths add up to that of the
  // client without a gap or overlap.
  SendMessage(client, WM_MDITILE, MDITILE_VERTICAL, 0);
  RECT a, b;
  GetWindowRect(first, &a);
  GetWindowRect(second, &b);
  EXPECT_EQ(a.bottom - a.top, area.bottom);
  EXPECT_EQ(a.right - a.left + b.right - b.left, area.right);

  user.Click(second, {10, 10});
  RunMessages();
  EXPECT_EQ(active(), second);

  // The title of a minimized one offers both ways back.
  const int button = GetSystemMetrics(SM_CXSIZE);
  for (const bool maximize : {false, true}) {
    ShowWindow(second, SW_SHOWMINIMIZED);
    GetWindowRect(second, &b);
    POINT corner{b.right, b.top};
    ScreenToClient(second, &corner);
    // Counts from the right end of the title: past the border, the middle of the second button is
    // 3/2 widths away and that of the third 5/2. With buttons 18 wide that is 27 for maximizing
    // and 45 for restoring. Multiplying before dividing keeps the half width.
    user.Click(second, {corner.x - GetSystemMetrics(SM_CXFRAME) - button * (maximize ? 3 : 5) / 2, corner.y + 10});
    RunMessages();
    EXPECT_FALSE(IsIconic(second));
    EXPECT_EQ(IsZoomed(second), maximize);
  }
  // Closing is finished when SendMessage returns, and the remaining document must have become the
  // active one.
  SendMessage(second, WM_CLOSE, 0, 0);
  EXPECT_FALSE(IsWindow(second));
  EXPECT_EQ(active(), first);
}
