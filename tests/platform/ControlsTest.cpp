// The standard controls, used by mouse and keyboard.
#include "platform/Controls.h"

#include <gtest/gtest.h>

#include <optional>

#include "platform/TestDriver.h"

namespace {

// Works the controls with simulated mouse and keys, then checks their text, their selection and
// what they tell their parent. Each test gets a new frame window, and Make puts a control into it.
// The frame's procedure notes each WM_COMMAND in notices and then offers the message to the test's
// answer function, if there is one. Input and posted messages take effect in RunMessages, so it
// comes before the checks. notices and answer are global because a window procedure has no object,
// and TearDown empties both.
struct Notice {
  int id, code;
  bool operator==(const Notice&) const = default;
};
std::vector<Notice> notices;
// A value is the message's result; nullopt leaves the message to DefWindowProc.
std::function<std::optional<LRESULT>(UINT, WPARAM, LPARAM)> answer;

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  // Noted before answer is asked, so a notice is counted even when the test deals with it. The low
  // word is the control's id, the high word the code.
  if (message == WM_COMMAND) notices.push_back({LOWORD(wParam), HIWORD(wParam)});
  if (answer)
    if (auto result = answer(message, wParam, lParam)) return *result;
  return DefWindowProc(window, message, wParam, lParam);
}

class Controls : public testing::Test {
 protected:
  void SetUp() override {
    WNDCLASSW info;
    info.lpfnWndProc = Procedure;
    info.lpszClassName = u"ControlsTest";
    // A system color can stand for a brush here, with 1 added so that color 0 isn't taken for no
    // brush.
    info.hbrBackground = reinterpret_cast<HBRUSH>(COLOR_BTNFACE + 1);
    RegisterClassW(&info);
    frame = CreateWindowExW(0, u"ControlsTest", u"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 100, 100, 500, 400, nullptr,
                            nullptr, nullptr);
  }
  void TearDown() override {
    // The function refers to variables of the test that have ended by now, and destroying the
    // frame still sends it messages, so it must go first.
    answer = nullptr;
    DestroyWindow(frame);
    RunMessages();
    // Comes last, so that notices sent during the destruction don't reach the next test.
    notices.clear();
  }
  // Makes a child of the frame at (10, 10). For a child window the menu argument is its id, which
  // comes back in the notices. What the control sends while it is being made is dropped, so a test
  // sees only what its own steps cause.
  HWND Make(const WCHAR* name, DWORD style, int width = 200, int height = 26, int id = 7) {
    HWND control = CreateWindowExW(0, name, u"", WS_CHILD | WS_VISIBLE | style, 10, 10, width, height, frame,
                                   reinterpret_cast<HMENU>(static_cast<intptr_t>(id)), nullptr);
    RunMessages();
    notices.clear();
    return control;
  }
  // Adds the items in the given order; message says whether to a list or a combo box.
  void Fill(HWND control, UINT message, std::initializer_list<const WCHAR*> items) {
    for (const WCHAR* item : items) SendMessage(control, message, 0, reinterpret_cast<LPARAM>(item));
  }
  // Counts by code alone, whichever control it came from.
  int Sent(int code) const {
    return static_cast<int>(
        std::count_if(notices.begin(), notices.end(), [&](const Notice& n) { return n.code == code; }));
  }

  TestDriver user;
  HWND frame = nullptr;
};

}  // namespace

TEST_F(Controls, EditFieldSelectsReplacesAndTakesBack) {
  HWND edit = Make(u"EDIT", ES_AUTOHSCROLL);
  SetWindowTextW(edit, u"Champ de saisie");
  // The double click selects the first word without the space after it, so typing replaces just
  // "Champ".
  user.DoubleClick(edit, {12, 13});
  user.Type(u"Texte");
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"Texte de saisie");
  // The caret is behind "Texte", so this selects " de saisie" for the deletion.
  user.Key(VK_END, KeyModifiers::Shift);
  user.Key(VK_DELETE);
  // The first step back returns the deleted text. The second takes back all five typed letters
  // together with the replacement.
  user.Key('Z', KeyModifiers::Ctrl);
  user.Key('Z', KeyModifiers::Ctrl);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"Champ de saisie");
  DWORD start, end;
  SendMessage(edit, EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
  // Taking back also restores the selection, here 0 to 5.
  EXPECT_EQ(std::u16string(u"Champ de saisie").substr(start, end - start), u"Champ");
}

TEST_F(Controls, EditFieldKeepsItsLimitsAndPairs) {
  HWND edit = Make(u"EDIT", ES_AUTOHSCROLL);
  SetFocus(edit);
  // The limit counts UTF-16 units. Three letters leave room for one, and the pair needs two, so
  // neither half may go in.
  SendMessage(edit, EM_LIMITTEXT, 4, 0);
  user.Type(u"abc😀");  // the pair does not fit whole
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"abc");
  EXPECT_GE(Sent(EN_MAXTEXT), 1);
  // A limit of 0 lifts the earlier one.
  SendMessage(edit, EM_LIMITTEXT, 0, 0);
  user.Type(u"😀");
  // One Backspace has to remove both halves of the pair.
  user.Key(VK_BACK);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"abc");
}

TEST_F(Controls, ManyLinesWrapAndTheCaretKeepsItsColumn) {
  HWND edit = Make(u"EDIT", ES_MULTILINE | WS_VSCROLL, 160, 60);
  SetFocus(edit);
  user.Type(u"une première ligne bien trop longue pour ce champ\nbref\nune troisième ligne");
  user.Key(VK_HOME, KeyModifiers::Ctrl);
  // In a wrapped paragraph End goes to the end of the visible line, so the mark lands inside the
  // first paragraph, before its line break.
  user.Key(VK_END);
  user.Type(u"|");
  RunMessages();
  std::u16string text = GetWindowTextW(edit);
  size_t mark = text.find(u'|');
  EXPECT_GT(mark, 5u);
  EXPECT_LT(mark, text.find(u"\r\n"));  // the line ended before the paragraph did
  SCROLLINFO info;
  info.fMask = SIF_ALL;
  GetScrollInfo(edit, SB_VERT, &info);
  EXPECT_GT(info.nMax, 3);
}

TEST_F(Controls, ATabInAFieldTakesRoom) {
  HWND edit = Make(u"EDIT", ES_MULTILINE, 160, 60);
  SetWindowTextW(edit, u"\tb");
  // The click falls in the near half of the tab's room, so the caret goes before it. If the tab
  // took no room, the click would be past the letter.
  user.Click(edit, {20, 10});
  user.Type(u"|");
  RunMessages();
  EXPECT_EQ(GetWindowTextW(edit), u"|\tb");
}

TEST_F(Controls, CheckBoxesAndRadioButtonsAnswerMouseAndSpace) {
  HWND box = Make(u"BUTTON", BS_AUTOCHECKBOX);
  user.Click(box, {5, 13});
  RunMessages();
  EXPECT_EQ(SendMessage(box, BM_GETCHECK, 0, 0), 1);
  user.Key(VK_SPACE);
  RunMessages();
  EXPECT_EQ(SendMessage(box, BM_GETCHECK, 0, 0), 0);
  // The button goes down on the box and up outside it, which must not count as a click.
  user.MoveTo(box, {5, 13});
  user.Press();
  user.MoveTo(frame, {300, 300});
  user.Release();
  RunMessages();
  // Comparing the whole list also shows that nothing else was sent: one click from the mouse, one
  // from the space bar.
  EXPECT_EQ(notices, (std::vector<Notice>{{7, BN_CLICKED}, {7, BN_CLICKED}}));  // released outside: no click
}

TEST_F(Controls, ListSelectsByMouseKeysAndLetters) {
  HWND list = Make(u"LISTBOX", LBS_NOTIFY | LBS_SORT | WS_VSCROLL, 200, 100);
  Fill(list, LB_ADDSTRING, {u"Zèbre", u"âne", u"Éléphant", u"chat", u"écureuil"});
  auto text = [&](LRESULT index) {
    WCHAR buffer[40];
    SendMessage(list, LB_GETTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(buffer));
    return std::u16string(buffer);
  };
  // Sorted as words, without regard to case or accents. By character codes, "Zèbre" would come
  // first and the accented words last.
  EXPECT_EQ(text(0) + u"," + text(1) + u"," + text(2) + u"," + text(3), u"âne,chat,écureuil,Éléphant");
  // The click selects item 0, Down item 1 and the letter the last one, 4, which makes three
  // changes.
  user.Click(list, {10, 5});
  user.Key(VK_DOWN);
  user.Type(u"z");
  RunMessages();
  EXPECT_EQ(SendMessage(list, LB_GETCURSEL, 0, 0), 4);
  EXPECT_EQ(Sent(LBN_SELCHANGE), 3);
}

TEST_F(Controls, ATypedNameSelectsTheFirstItemThatBeginsSo) {
  // Letters typed in a row count as one beginning. "noto s" goes back to the first match, 1,
  // although the selected item 2 matches as well. The same letter twice isn't a beginning but two
  // steps: from 0 to 1, then to 2.
  const struct {
    WPARAM before;
    std::u16string_view typed;
    LRESULT found;
  } cases[] = {{0, u"noto se", 3}, {2, u"noto s", 1}, {0, u"nn", 2}};
  for (const auto& c : cases) {
    // A new list each time, so that no typed letters or selection are left from the case before.
    HWND list = Make(u"LISTBOX", LBS_NOTIFY, 200, 100);
    Fill(list, LB_ADDSTRING, {u"Arial", u"Noto Sans", u"Noto Sans Mono", u"Noto Serif"});
    SendMessage(list, LB_SETCURSEL, c.before, 0);
    SetFocus(list);
    user.Type(c.typed);
    RunMessages();
    EXPECT_EQ(SendMessage(list, LB_GETCURSEL, 0, 0), c.found);
    DestroyWindow(list);
  }
}

TEST_F(Controls, AListOfManySelectsRangesAndSingles) {
  HWND list = Make(u"LISTBOX", LBS_NOTIFY | LBS_EXTENDEDSEL, 200, 200);
  Fill(list, LB_ADDSTRING, {u"0", u"1", u"2", u"3", u"4", u"5"});
  RECT row;
  SendMessage(list, LB_GETITEMRECT, 0, reinterpret_cast<LPARAM>(&row));
  // The first row starts at 0, so its bottom is the height of a row; 4 more is inside the row.
  auto at = [&](int index) { return POINT{10, index * static_cast<int>(row.bottom) + 4}; };
  // The clicks select 1, then 1 to 3, then add 5, and the last takes 2 out again, which leaves 1,
  // 3 and 5.
  user.Click(list, at(1));
  user.Click(list, at(3), MouseButton::Left, KeyModifiers::Shift);
  user.Click(list, at(5), MouseButton::Left, KeyModifiers::Ctrl);
  user.Click(list, at(2), MouseButton::Left, KeyModifiers::Ctrl);
  RunMessages();
  std::string selected;
  for (int i = 0; i < 6; ++i) selected += SendMessage(list, LB_GETSEL, static_cast<WPARAM>(i), 0) ? '1' : '0';
  EXPECT_EQ(selected, "010101");
}

TEST_F(Controls, TheParentDrawsTheItemsOfAList) {
  std::vector<UINT> drawn;
  // Has to be in place before the list is made, because the row height is asked for while it is
  // being created.
  answer = [&](UINT message, WPARAM, LPARAM lParam) -> std::optional<LRESULT> {
    if (message == WM_MEASUREITEM) {
      reinterpret_cast<MEASUREITEMSTRUCT*>(lParam)->itemHeight = 30;
      return true;
    }
    if (message != WM_DRAWITEM) return std::nullopt;
    auto& draw = *reinterpret_cast<DRAWITEMSTRUCT*>(lParam);
    drawn.push_back(draw.itemID);
    HBRUSH brush = CreateSolidBrush(draw.itemState & ODS_SELECTED ? RGB(0, 0, 255) : RGB(255, 0, 0));
    FillRect(draw.hDC, &draw.rcItem, brush);
    DeleteObject(brush);
    return true;
  };
  HWND list = Make(u"LISTBOX", LBS_NOTIFY | LBS_OWNERDRAWFIXED | LBS_HASSTRINGS, 200, 100);
  Fill(list, LB_ADDSTRING, {u"a", u"b"});
  SendMessage(list, LB_SETCURSEL, 1, 0);
  Screenshot shot = TakeScreenshot(list);
  // With rows 30 high, 15 is in the first item, 45 in the second, selected one, and 70 below both.
  // The screenshot has red in the high byte after the opacity, while RGB puts it in the lowest.
  EXPECT_EQ(shot.At(100, 15), 0xFFFF0000u);
  EXPECT_EQ(shot.At(100, 45), 0xFF0000FFu);
  EXPECT_NE(shot.At(100, 70), 0xFFFF0000u);
  EXPECT_GE(drawn.size(), 2u);
}

TEST_F(Controls, ComboBoxChoosesGivesUpAndTells) {
  HWND combo = Make(u"COMBOBOX", CBS_DROPDOWN | CBS_HASSTRINGS | CBS_AUTOHSCROLL);
  Fill(combo, CB_ADDSTRING, {u"Arial", u"Courier", u"Times"});
  COMBOBOXINFO info;
  // The list and the edit field are windows of their own, which the test needs for clicks and for
  // the focus.
  SendMessage(combo, CB_GETCOMBOBOXINFO, 0, reinterpret_cast<LPARAM>(&info));

  user.Click(combo, {190, 13});  // the arrow
  // Nothing is selected yet, so the first Down goes to "Arial" and the second to "Courier".
  user.Key(VK_DOWN);
  user.Key(VK_DOWN);
  user.Key(VK_RETURN);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(combo), u"Courier");
  EXPECT_FALSE(IsWindowVisible(info.hwndList));
  EXPECT_EQ(Sent(CBN_DROPDOWN), 1);
  EXPECT_EQ(Sent(CBN_CLOSEUP), 1);
  EXPECT_EQ(Sent(CBN_SELENDOK), 1);

  notices.clear();
  user.Click(combo, {190, 13});
  RunMessages();
  ASSERT_TRUE(IsWindowVisible(info.hwndList));
  user.Click(info.hwndList, {20, 5});
  RunMessages();
  EXPECT_EQ(GetWindowTextW(combo), u"Arial");
  EXPECT_EQ(GetFocus(), info.hwndItem);

  notices.clear();
  user.Click(combo, {190, 13});
  user.Key(VK_DOWN);
  user.Click(frame, {400, 300});  // outside: nothing is chosen
  RunMessages();
  EXPECT_FALSE(IsWindowVisible(info.hwndList));
  EXPECT_EQ(Sent(CBN_SELENDCANCEL), 1);
  // An open list holds the mouse to notice clicks outside; it has to let go when it closes.
  EXPECT_EQ(GetCapture(), nullptr);
  // The focus is still in the edit field, so the letters arrive without another click, each with
  // its own notice.
  user.Type(u"xyz");
  RunMessages();
  EXPECT_GE(Sent(CBN_EDITCHANGE), 3);
}

TEST_F(Controls, ComboBoxCompletesATypedBeginning) {
  HWND combo = Make(u"COMBOBOX", CBS_DROPDOWN | CBS_HASSTRINGS | CBS_AUTOHSCROLL);
  Fill(combo, CB_ADDSTRING, {u"Arial", u"Courier", u"Times"});
  // The program makes the list anew, and keeps the text.
  answer = [&](UINT message, WPARAM wParam, LPARAM) -> std::optional<LRESULT> {
    if (message != WM_COMMAND || HIWORD(wParam) != CBN_DROPDOWN) return std::nullopt;
    // Emptying the combo box also clears its edit field, so the text is kept aside and put back.
    // This happens while the list is opening, and completion has to work with the new items.
    const std::u16string text = GetWindowTextW(combo);
    SendMessage(combo, CB_RESETCONTENT, 0, 0);
    Fill(combo, CB_ADDSTRING, {u"Arial", u"Courier", u"Times"});
    SetWindowTextW(combo, text.c_str());
    return 0;
  };
  SetFocus(combo);
  user.Type(u"cou");
  user.Key(VK_F4);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(combo), u"Courier");
  // Escape gives up the completed name and returns to what was typed.
  user.Key(VK_ESCAPE);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(combo), u"cou");

  SendMessage(combo, EM_SETSEL, 0, -1);
  SetWindowTextW(combo, u"");
  user.Type(u"ti");
  // With the list closed, Down goes to the item that the typed text begins.
  user.Key(VK_DOWN);
  RunMessages();
  EXPECT_EQ(GetWindowTextW(combo), u"Times");

  // In an open list, too; and what isn't chosen stays as it was typed.
  for (const auto& [step, text] : {std::pair(VK_DOWN, u"Courier"), {VK_RETURN, u"cou"}}) {
    SetWindowTextW(combo, u"");
    user.Key(VK_F4);
    user.Type(u"cou");
    // Down takes the matching item, and the Return after it confirms it. Without Down, the first
    // Return closes the list with the typed text, and the second finds it closed.
    user.Key(step);
    user.Key(VK_RETURN);
    RunMessages();
    EXPECT_EQ(GetWindowTextW(combo), text);
  }
}

TEST_F(Controls, ScrollBarReachesItsLastPageAndNotBeyond) {
  HWND bar = Make(u"SCROLLBAR", SBS_HORZ, 300, 14);
  SCROLLINFO info;
  info.fMask = SIF_RANGE | SIF_PAGE;
  info.nMax = 100000;
  info.nPage = 1000;
  SetScrollInfo(bar, SB_CTL, &info, true);
  std::vector<int> codes;
  answer = [&](UINT message, WPARAM wParam, LPARAM) -> std::optional<LRESULT> {
    if (message != WM_HSCROLL) return std::nullopt;
    codes.push_back(LOWORD(wParam));
    SCROLLINFO now;
    now.fMask = SIF_ALL;
    GetScrollInfo(bar, SB_CTL, &now);
    // The bar doesn't move its thumb for good by itself; the program has to set the position that
    // is being dragged to.
    if (LOWORD(wParam) == SB_THUMBTRACK) SetScrollPos(bar, SB_CTL, now.nTrackPos, true);
    return 0;
  };
  // The bar is 300 wide, so the drag ends well beyond it.
  user.Drag(bar, {20, 7}, {400, 7});
  RunMessages();
  // 0 to 100000 are 100001 positions, so the last page of 1000 starts at 99001.
  EXPECT_EQ(GetScrollPos(bar, SB_CTL), 100001 - 1000);
  ASSERT_GE(codes.size(), 3u);
  // The end of the scrolling is told after all the tracking.
  EXPECT_EQ(codes.back(), SB_ENDSCROLL);
}

TEST_F(Controls, TabsTellTheNewChoice) {
  HWND tabs = Make(u"SysTabControl32", TCS_MULTILINE, 300, 100);
  for (int i = 0; i < 3; ++i) {
    TCITEMW item;
    WCHAR text[] = u"Onglet";
    item.mask = TCIF_TEXT | TCIF_PARAM;
    item.pszText = text;
    item.lParam = i * 10;
    SendMessage(tabs, TCM_INSERTITEMW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&item));
  }
  int told = 0;
  answer = [&](UINT message, WPARAM, LPARAM lParam) -> std::optional<LRESULT> {
    if (message == WM_NOTIFY && reinterpret_cast<NMHDR*>(lParam)->code == TCN_SELCHANGE) ++told;
    // Also for the message it has just counted, so the usual handling goes on.
    return std::nullopt;
  };
  RECT second;
  SendMessage(tabs, TCM_GETITEMRECT, 1, reinterpret_cast<LPARAM>(&second));
  // The left edge comes from the control, since the width of a tab depends on its text.
  user.Click(tabs, {second.left + 5, 8});
  RunMessages();
  EXPECT_EQ(SendMessage(tabs, TCM_GETCURSEL, 0, 0), 1);
  EXPECT_EQ(told, 1);
  RECT pages{0, 0, 300, 100};
  // With 0 the whole control's rectangle is turned into the room left for the pages, which has to
  // start below the row of tabs.
  SendMessage(tabs, TCM_ADJUSTRECT, 0, reinterpret_cast<LPARAM>(&pages));
  EXPECT_GE(pages.top, second.bottom);
}
