// Fields, lists and buttons, as the user meets them.
#include "foundation/core/ValueScope.h"
#include "platform/Controls.h"
#include "tests/framework/Program.h"
#include "ui/framework/Host.h"
#include "ui/framework/controls/AdvComboBox.h"
#include "ui/framework/controls/HotKeyField.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Tests add controls through Add or AddWithItems, send keys with Press and then look at the
// result. The controls are created on form, a member, so the references stay usable in the whole
// test body.
class FieldsTest : public FrameworkTest {
 protected:
  // Fields stand one below the other.
  template <typename T>
  T& Add() {
    T* control = CreateControl<T>(&form);
    control->MoveTo(10, std::exchange(top_, top_ + control->GetHeight() + 4));
    form.Show();
    control->GetParent()->Update();
    return *control;
  }
  template <typename T>
  T& AddWithItems() {
    T& control = Add<T>();
    // The ten items are in alphabetical order and the tests count on their places: "dix" is 0,
    // "huit" 2, "neuf" 3, "sept" 6 and "six" 7.
    control.Items.SetText("dix\ndouze\nhuit\nneuf\nonze\nquatre\nsept\nsix\ntrois\nun");
    control.SetFocus();
    return control;
  }
  void Press(std::initializer_list<int> keys, KeyModifiers modifiers = KeyModifiers::None) {
    for (const int key : keys) User.Key(key, modifiers);
    Run();
  }

  TForm form;

 private:
  int top_ = 10;
};

TEST_F(FieldsTest, TheHotKeyFieldTakesWhatIsNoText) {
  // Answers for the program while the test runs: it registers itself and takes itself out again. A
  // word holds the shift state in its low byte and the key above it, and Ctrl+K alone begins a
  // chord.
  struct THost : TInterfaceHost {
    THost() { SetInterfaceHost(this); }
    ~THost() override { SetInterfaceHost(nullptr); }
    bool IsChordPrefix(uint32_t word) override { return word == (ssCtrl | 'K' << 8); }
  } host;
  auto& field = Add<THotKey>();
  field.AllowTab = true;
  auto& button = Add<TButton>();
  button.SetCaption("&Annuler");
  // As the Cancel button, with A as its letter, it would be clicked by Escape and by Alt+A if the
  // field let them through.
  button.Cancel = true;
  button.OnClick = [](TComponent*) { ADD_FAILURE() << "a key reached the dialog"; };
  field.SetFocus();
  using enum KeyModifiers;
  // A bare letter is text and changes nothing, except as the second half of a chord: after Ctrl+K
  // the field waits, showing a trailing comma, and Y completes it. The last step leaves a chord
  // half done on purpose: it has to be dropped when the focus goes to the button.
  const std::tuple<int, KeyModifiers, const char*> steps[] = {
      {'A', None, "Aucun(e)"},       {'A', Alt, "Alt+A"},     {'B', None, "Alt+A"},     {VK_SPACE, Ctrl, "Ctrl+Espace"},
      {VK_ESCAPE, None, "Aucun(e)"}, {'K', Ctrl, "Ctrl+K, "}, {'Y', None, "Ctrl+K, Y"}, {VK_ESCAPE, None, "Aucun(e)"},
      {VK_TAB, Shift, "Maj+Tab"},    {'K', Ctrl, "Ctrl+K, "}};
  for (const auto& [key, modifiers, text] : steps) {
    Press({key}, modifiers);
    EXPECT_EQ(field.GetCaption(), text);
  }
  button.SetFocus();
  EXPECT_EQ(field.GetCaption(), "Aucun(e)");

  auto& assign = Add<TButton>();
  assign.SetCaption("A&ttribuer");
  std::string assigned;
  assign.OnClick = [&](TComponent*) { assigned += field.GetCaption() + " "; };
  field.UsingButton = &assign;
  field.SetFocus();
  Press({'T'}, Alt);  // the empty field takes it
  Press({'T'}, Alt);
  Press({'T'}, Shift | Alt);
  EXPECT_EQ(assigned, "");
  // Alt+T clicks the button only while the field holds some other key. Empty, the field took Alt+T
  // for itself; holding Alt+T, it did not assign on the second press; now it holds Shift+Alt+T, so
  // this press assigns, as does the one after Alt+J.
  Press({'T'}, Alt);
  Press({'J'}, Alt);
  Press({'T'}, Alt);
  EXPECT_EQ(assigned, "Maj+Alt+T Alt+J ");
  Press({VK_ESCAPE});
  User.KeyDown(VK_CONTROL);
  User.KeyDown(VK_SHIFT);
  Run();
  EXPECT_EQ(field.GetCaption(), "Ctrl+Maj+");
}

// A double click elsewhere opens a dialog while the button is still held.
TEST_F(FieldsTest, AFieldIsSelectedUnlessThePressWasOnItsText) {
  auto& field = Add<TEdit>();
  auto& combo = Add<TComboBox>();
  combo.SetStyle(csDropDown);
  // EM_GETSEL returns the start in the low word and the end in the high one. The window with the
  // focus is asked, so the same lambda serves the field and the combo box.
  const auto selected = [] {
    const LRESULT range = SendMessage(GetFocus(), EM_GETSEL, 0, 0);
    return HIWORD(range) - LOWORD(range);
  };
  for (TWinControl* control : {static_cast<TWinControl*>(&field), static_cast<TWinControl*>(&combo)}) {
    control->SetCaption("18 cm");
    form.SetActiveControl(nullptr);
    User.MoveTo(form.GetHandle(), {400, 200});
    // The button stays down until Release, so the focus set in between comes during a press
    // elsewhere and selects the 5 characters; the later click on the text itself selects nothing.
    User.Press();
    Run();
    control->SetFocus();
    EXPECT_EQ(selected(), 5);
    User.Release();
    Run();
    form.SetActiveControl(nullptr);
    User.Click(control->GetHandle(), {20, 10});
    Run();
    EXPECT_TRUE(control->Focused());
    EXPECT_EQ(selected(), 0);
  }
}

TEST_F(FieldsTest, AltAndDownDropsTheList) {
  auto& combo = AddWithItems<TComboBox>();
  for (const auto style : {csDropDown, csDropDownList}) {
    combo.SetStyle(style);
    combo.SetFocus();
    Press({VK_DOWN}, KeyModifiers::Alt);
    EXPECT_TRUE(combo.GetDroppedDown());
    Press({VK_ESCAPE});
  }
}

TEST_F(FieldsTest, TabGoesOnFromAnOpenListUnlessTheChoiceLedElsewhere) {
  auto& combo = AddWithItems<TComboBox>();
  auto& next = Add<TEdit>();
  auto& other = Add<TEdit>();
  for (TEdit* end : {&next, &other}) {
    combo.SetFocus();
    Press({VK_F4, VK_DOWN, VK_TAB});
    EXPECT_TRUE(end->Focused());
    // Set after the first round, so it is at work in the second alone: there the change moves the
    // focus to other, and Tab must not carry it further.
    combo.OnChange = [&](TComponent*) { other.SetFocus(); };
  }
}

TEST_F(FieldsTest, TheLetterOfALabelGoesToItsListAndLeavesItClosed) {
  auto& edit = Add<TEdit>();
  auto& label = Add<TLabel>();
  label.SetCaption("&Nombre :");
  auto& combo = AddWithItems<TComboBox>();
  label.SetFocusControl(&combo);
  // AddWithItems has given the focus to the combo box; unless it is taken away, the letter proves
  // nothing.
  edit.SetFocus();
  Press({'N'}, KeyModifiers::Alt);
  EXPECT_TRUE(combo.Focused());
  EXPECT_FALSE(combo.GetDroppedDown());
}

TEST_F(FieldsTest, ADroppedListFollowsMouseAndLetters) {
  auto& combo = AddWithItems<TComboBox>();
  combo.SetStyle(csDropDownList);
  int changes = 0;
  combo.OnChange = [&](TComponent*) { ++changes; };
  User.Click(combo.GetHandle());
  // S picks the first item that begins with it, "sept" and not "six". The click outside closes the
  // list and keeps that choice.
  Press({'S'});
  EXPECT_TRUE(combo.GetDroppedDown());
  User.Click(form.GetHandle(), {300, 10});
  Run();
  EXPECT_FALSE(combo.GetDroppedDown());
  EXPECT_EQ(combo.GetSelectedText(), "sept") << "chosen with the keys, it holds";

  User.Click(combo.GetHandle());
  User.Click(combo.GetHandle(), {20, combo.GetHeight() + 5});
  Run();
  EXPECT_EQ(combo.GetSelectedText(), "dix");
  EXPECT_EQ(changes, 2);
}

TEST_F(FieldsTest, WhatIsTypedUnderAnOpenListStays) {
  auto& combo = AddWithItems<TComboBox>();
  combo.SetCaption("d");
  combo.SetDroppedDown(true);
  EXPECT_EQ(combo.GetItemIndex(), -1);
  // Down puts an item into the field, and what is typed then replaces it; "si" is not completed to
  // "six".
  Press({VK_DOWN, 'S', 'I', VK_RETURN});
  EXPECT_EQ(combo.GetCaption(), "si");
  EXPECT_TRUE(combo.Focused());
}

TEST_F(FieldsTest, TheAdvancedComboBoxPreviewsAndTellsOnlyTheLastChoice) {
  auto& combo = AddWithItems<TAdvComboBox>();
  combo.SetItemIndex(2);
  std::string previewed, chosen;
  combo.OnChange = [&](TComponent*) { chosen += combo.GetCaption(); };
  auto* hint = new TComboBoxHint(&combo, 80, 30, [&](TComponent*) { previewed = combo.GetSelectedText(); });
  Press({VK_DOWN});
  // The preview waits for idle time, so the test calls OnIdle itself. Escape takes the choice back
  // and must also leave OnIdle empty and the hint without a window.
  App->OnIdle();
  Press({VK_DOWN});
  App->OnIdle();
  EXPECT_EQ(previewed, "neuf");
  Press({VK_ESCAPE});
  EXPECT_FALSE(hint->HandleAllocated() || App->OnIdle);
  EXPECT_EQ(combo.GetCaption(), "huit");
  Press({VK_UP, VK_UP, VK_UP, VK_RETURN});
  EXPECT_EQ(chosen, "dix");
}

TEST_F(FieldsTest, WindowsMadeAgainKeepTextItemsSelectionAndFocus) {
  auto& edit = Add<TEdit>();
  auto& list = AddWithItems<TListBox>();
  auto& combo = AddWithItems<TComboBox>();
  edit.SetCaption("Une phrase");
  edit.SetSelStart(4);
  edit.SetSelLength(3);
  list.SetMultiSelect(true);
  // The order matters: 5 is selected last and is the item index expected after the windows are
  // made again.
  for (const int index : {8, 1, 5}) list.SetSelected(index, true);
  list.SetTopIndex(3);
  combo.SetItemIndex(2);
  // Set after the index, so that the text is no longer that of item 2 and has to survive as typed.
  combo.SetCaption("huitante");
  form.RecreateWnd();
  Run();
  EXPECT_EQ(edit.GetSelTextW(), u"phr");
  EXPECT_EQ(list.GetSelCount(), 3);
  EXPECT_TRUE(list.GetSelected(8));
  EXPECT_EQ(list.GetItemIndex(), 5);
  EXPECT_EQ(list.GetTopIndex(), 3);
  EXPECT_EQ(combo.GetCaption(), "huitante");
  EXPECT_EQ(combo.Items.Count(), 10);
  EXPECT_TRUE(combo.Focused());
}

TEST_F(FieldsTest, AListHasItsScrollBarOnlyWhileItNeedsOne) {
  auto& list = Add<TListBoxEx>();
  const int whole = list.GetClientWidth();
  for (int i = 0; i < list.VisibleRows(); ++i) list.Items.Add("x");
  EXPECT_EQ(list.GetClientWidth(), whole);
  list.Items.Add("x");
  EXPECT_LT(list.GetClientWidth(), whole);
  // Each message is an eighth of a notch, 15 of 120, so the list has to add them up to move at
  // all. Forty make five notches, but a single row lies out of sight, so the top stops at 1.
  for (int i = 0; i < 40; ++i) list.Perform(WM_MOUSEWHEEL, MAKEWPARAM(0, -WHEEL_DELTA / 8));
  EXPECT_EQ(list.GetTopIndex(), 1);
}

TEST_F(FieldsTest, AFieldMovesThroughItsListAndKeepsItsTextWhenThatIsEmpty) {
  auto& list = AddWithItems<TListBox>();
  auto& edit = Add<TEdit>();
  edit.LinkedList = &list;
  list.OnClick = [&](TComponent*) { edit.SetTextW(list.GetSelectedTextW()); };
  edit.SetFocus();
  Press({VK_DOWN, VK_DOWN});
  EXPECT_EQ(edit.GetCaption(), "douze");
  list.Items.Clear();
  Press({VK_DOWN});
  EXPECT_EQ(edit.GetCaption(), "douze");
}

TEST_F(FieldsTest, ArrowsGoRoundTheRadioButtonsAndTabFindsThemWhenNoneIsChosen) {
  auto& edit = Add<TEdit>();
  Add<TLabel>().SetCaption("Choix");
  TRadioButton* radios[] = {&Add<TRadioButton>(), &Add<TRadioButton>(), &Add<TRadioButton>()};
  // With the middle one disabled, Down goes from 0 to 2 and then round to 0.
  radios[1]->SetEnabled(false);
  edit.SetFocus();
  Press({VK_TAB});
  EXPECT_TRUE(radios[0]->Focused());
  Press({VK_DOWN});
  EXPECT_TRUE(radios[2]->GetChecked());
  Press({VK_DOWN});
  EXPECT_TRUE(radios[0]->GetChecked() && !radios[2]->GetChecked());
  Press({VK_TAB});
  EXPECT_TRUE(edit.Focused());
}

TEST_F(FieldsTest, AScrollBarReachesItsLastPageAlsoBeyondSixteenBits) {
  auto& bar = Add<TScrollBar95>();
  int changes = 0;
  bar.OnChange = [&](TComponent*) { ++changes; };
  bar.SetMax(99999);
  EXPECT_EQ(changes, 0);
  User.Drag(bar.GetHandle(), {bar.GetHeight() + 4, 5}, {bar.GetWidth() + 20, 5});
  Run();
  // Positions 0 to 99999 are 100000 in number, so the last page starts at that less its size. The
  // drag begins just past the left arrow, on the thumb, and ends beyond the bar.
  EXPECT_EQ(bar.GetPosition(), 100000 - bar.GetPageSize());
}

TEST_F(FieldsTest, ASpeedButtonIsClickedOnlyWhenReleasedOnIt) {
  auto& button = Add<TSpeedButton>();
  int clicks = 0;
  button.OnClick = [&](TComponent*) { ++clicks; };
  User.Drag(form.GetHandle(), {15, 15}, {100, 15});
  User.Later([&] { EXPECT_EQ(clicks, 0); });
  User.Later([&] { User.Click(form.GetHandle(), {25, 25}); });
  Run();
  EXPECT_EQ(clicks, 1);
}

TEST_F(FieldsTest, NumbersInTheStylesOfLists) {
  TValEdit field;
  field.Max = INT32_MAX;
  const std::tuple<int, int, const char*> cases[] = {{0, 1250, "12,5"}, {1, 14, "XIV"}, {4, 29, "cc"},
                                                     {9, 6, "††"},      {22, 7, "07"},  {23, 7, "7"}};
  const TValueScope<decltype(DecimalSeparator)> comma(DecimalSeparator, ',');
  for (const auto& [style, value, text] : cases) {
    field.NumberStyle = style;
    EXPECT_EQ(field.FormatValue(value), text);
    field.SetCaption(text);
    EXPECT_EQ(field.GetValue(), value) << text;
  }
  field.NumberStyle = 0;
  // With two decimals 21474836,48 becomes 2147483648, one more than INT32_MAX. The exponent and
  // the second comma are refused as well.
  for (const char* text : {"", "-", "1,2,3", "99999999999", "21474836,48", "1e3"}) {
    field.SetCaption(text);
    EXPECT_FALSE(field.IsValid()) << text;
  }
}

}  // namespace
