// The toolbars of the main window, by mouse and keyboard.
#include "commands/CommandBars.h"
#include "tests/commands/CommandWindow.h"

namespace {

constexpr int Zoom = 206100, Style = 209050, FontSize = 212200, Bold = 12120, Cut = 3420;

class ToolbarsTest : public CommandTest {
 protected:
  void SetUp() override {
    CommandTest::SetUp();
    Open();
    Bars = new TCommandBarBand(&Main);
    Main.SetBounds(0, 700, 1200, 300);
    Main.Show();
    Run();
    User.Activate(Form->GetHandle());
    CommandHost.DropDown = [this](int command) { Bars->DropDown(command); };
    Refresh();
  }
  void Refresh() {
    Bars->UpdateStates();
    Run();
  }
  void ClickOn(int command) {
    TControl* item = Bars->FindItem(command);
    ASSERT_TRUE(item && item->GetVisible());
    const POINT middle = item->ClientToScreen({item->GetWidth() / 2, item->GetHeight() / 2});
    User.Click(nullptr, middle);
    Refresh();
  }
  std::string TextOf(int command) { return Bars->FindItem(command)->GetCaption(); }

  TForm Main;
  TCommandBarBand* Bars = nullptr;
};

}  // namespace

TEST_F(ToolbarsTest, ButtonsRunTheirCommandsAndShowWhatCanBeDone) {
  Type(u"Objet");
  Refresh();
  EXPECT_FALSE(Bars->FindItem(Cut)->GetEnabled());
  Doc.SelectStory();
  Refresh();
  EXPECT_TRUE(Bars->FindItem(Cut)->GetEnabled());
  ClickOn(Bold);
  EXPECT_EQ(Doc.CaretCharFormat[cpBold], 1);
  ClickOn(Cut);
  EXPECT_EQ(Text(), u"");
}

TEST_F(ToolbarsTest, BoxesShowTheSelectionAndChangeIt) {
  Type(u"Objet");
  Doc.SelectStory();
  Refresh();
  EXPECT_EQ(TextOf(Zoom), std::to_string(Doc.Zoom) + "%");
  ClickOn(FontSize);
  Type(u"10,5");
  Refresh();  // does not disturb
  EXPECT_EQ(TextOf(FontSize), "10,5");
  Key(VK_RETURN);
  EXPECT_EQ(Doc.CaretCharFormat[cpSize], 21);
  EXPECT_TRUE(Form->HasFocus());
  EXPECT_EQ(Text(), u"Objet");

  ExecuteCommand(9060);  // opens the list of styles
  Run();
  Key(VK_DOWN);
  Key(VK_RETURN);
  Refresh();
  EXPECT_NE(Doc.CaretParFormat[ppStyle], 0);
  EXPECT_EQ(TextOf(Style), WideToUtf8(Doc.Styles[Doc.CaretParFormat[ppStyle]]->DisplayName));
}

TEST_F(ToolbarsTest, WhatFindsNoRoomGoes) {
  Main.SetBounds(0, 700, 420, 300);
  Run();
  const TControl* last = Bars->FindItem(9100);
  EXPECT_FALSE(last->GetVisible());
  EXPECT_TRUE(Bars->FindItem(Style)->GetVisible());
  Main.SetBounds(0, 700, 1200, 300);
  Run();
  EXPECT_TRUE(last->GetVisible());
}
