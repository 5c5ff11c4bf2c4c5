/*
 * Drives a check list and a text prompt with simulated mouse and keys. In the list, a click on the
 * text selects, a click on the box checks, and Shift extends from the item used last. The prompt
 * blocks its caller, so the input for it is queued beforehand with User.Later and arrives while it
 * is open.
 */
#include "tests/framework/Program.h"
#include "ui/framework/Host.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/forms/DialogForms.h"

using CheckListTest = FrameworkTest;

TEST_F(CheckListTest, ClicksAndKeysCheckItemsAndRanges) {
  TForm form;
  form.SetClientSize(300, 300);
  auto* list = CreateControl<TCheckListBox>(&form);
  list->SetBounds(0, 0, 300, 250);
  for (const char* item : {"a", "b", "c", "d", "e", "f"}) list->Items.Add(item);
  TCheckBox* all = list->AddSelectAllBox();
  all->SetParent(&form);
  all->MoveTo(0, 260);
  int told = 0;
  list->OnClickCheck = [&](TComponent*) { told++; };
  form.Show();
  Run();
  const auto checks = [&] {
    // The input has to be handled before the state is read.
    Run();
    std::string text;
    for (int i = 0; i < 6; i++) text += list->GetChecked(i) ? 'x' : '-';
    return text + (all->GetChecked() ? " all" : "");
  };
  const auto click = [&](int index, int x, KeyModifiers keys = KeyModifiers::None) {
    // x = 8 hits the check box and x = 100 the text.
    User.Click(list->GetHandle(), {x, list->GetItemRect(index).top + 5}, MouseButton::Left, keys);
    return checks();
  };

  EXPECT_EQ(click(2, 100), "------");
  EXPECT_EQ(click(5, 100, KeyModifiers::Shift), "--xxxx");
  EXPECT_EQ(click(1, 8), "-xxxxx");
  EXPECT_EQ(click(0, 8), "xxxxxx all");
  // Shift alone checks a range and Ctrl with it clears one: from item 0, clicked last, to item 3.
  // That leaves item 3 current, so the space bar toggles it next.
  EXPECT_EQ(click(3, 100, KeyModifiers::Shift | KeyModifiers::Ctrl), "----xx");
  User.Key(VK_SPACE);
  EXPECT_EQ(checks(), "---xxx");
  User.Click(all->GetHandle(), {6, 6});
  EXPECT_EQ(checks(), "xxxxxx all");
  // A range counts as one change. The first click only selected and told nothing; the other five
  // actions told once each.
  EXPECT_EQ(told, 6);
}

TEST_F(CheckListTest, APromptStaysOpenUntilItsTextIsValidAndF1ShowsItsTopic) {
  struct : TInterfaceHost {
    int Topic = 0;
    void ShowHelpTopic(int topic) override { Topic = topic; }
  } host;
  SetInterfaceHost(&host);
  // Return is refused here, since "a" is too short for the validator; F1 has to reach the host
  // before that.
  User.Later([&] { User.Key(VK_F1), User.Key(VK_RETURN); });
  // The text starts as "a", so with a limit of 3 the d is cut off and "abc" is accepted.
  User.Later([&] { User.Key(VK_END), User.Type(u"bcd"), User.Key(VK_RETURN); });
  std::u16string text = u"a";
  const auto isLong = [](const std::u16string& typed) { return typed.size() > 1; };
  EXPECT_TRUE(PromptForString(text, {.Title = "Nom", .MaxLength = 3, .Validate = isLong, .HelpContext = 77}));
  // The host is a local variable and must not stay registered.
  SetInterfaceHost(nullptr);
  EXPECT_EQ(text, u"abc");
  EXPECT_EQ(host.Topic, 77);
}
