// The toolbars of the main window, by mouse and keyboard.
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/CommandBarButton.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "commands/toolbars/ToolbarManager.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

// Two windows work together here: Main carries the toolbars, and Form holds the document and
// normally the keyboard focus. The bars do not follow the document by themselves in these tests,
// so Refresh() comes after each change that they should show.
class ToolbarsTest : public CommandTest {
 protected:
  void SetUp() override {
    CommandTest::SetUp();
    Open();
    Bars = new TCommandBarBand(&Main);
    Main.SetBounds(0, 700, 1200, 300);
    Main.Show();
    Run();
    // After Main is shown, so that typing goes to the document and not to the toolbars.
    User.Activate(Form->GetHandle());
    // Lets a command that opens a list, such as cmOpenStyleList, find its box in these bars.
    CommandHost.DropDown = [this](int command) { return Bars->OpenBarItem(command); };
    Refresh();
  }
  void TearDown() override {
    // Options and layouts are global, and a change left in them would reach the next test.
    ViewOptions = {};
    GetToolbarManager().BandedLayout.Reset();
    GetToolbarManager().ClassicLayout.Reset();
    CommandTest::TearDown();
  }
  void Refresh() {
    // First which bars there are, by the bits of Context, then the state of their buttons, which a
    // newly added bar needs as well.
    Bars->UpdateBars(Context);
    Bars->UpdateAllBarStates();
    Run();
  }
  void ClickOn(int command) {
    TControl* item = Bars->FindItem(command);
    // A failure here leaves only this function, and the test itself goes on.
    ASSERT_TRUE(item && item->GetVisible());
    const POINT middle = item->ClientToScreen({item->GetWidth() / 2, item->GetHeight() / 2});
    User.Click(nullptr, middle);
    Refresh();
  }
  // A button without room sits on an overflow window, whose OwnerBar leads back to the real bar.
  // The command must have an item, as there is no check for null.
  TCommandBar& BarOf(int command) {
    auto* bar = static_cast<TCommandBar*>(Bars->FindItem(command)->GetParent());
    return bar->OwnerBar ? *bar->OwnerBar : *bar;
  }
  // An item can exist and still be out of sight on a closed overflow, so its parent window is
  // asked too. That is visible only if all windows above it are.
  bool Shows(int command) {
    TControl* item = Bars->FindItem(command);
    return item && IsWindowVisible(item->GetParent()->GetHandle());
  }
  // Sends the timer messages directly, so the test need not wait. The real timer is then stopped,
  // or its own ticks could add to the count.
  void Tick(TCommandBar& bar, int count) {
    while (count--) bar.Perform(WM_TIMER);
    KillTimer(bar.GetHandle(), 1);
  }
  // The steps run while the menu or palette is open.
  void Choose(int command, std::initializer_list<int> keys) {
    // Queued before the click, which may not return until the menu is closed. The key is captured
    // by value because the loop is over by the time it is used.
    for (const int key : keys) User.Later([=, this] { User.Key(key); });
    auto* button = static_cast<TCommandBarButton*>(Bars->FindItem(command));
    (button->Partner ? button->Partner : button)->Click();
    Run();
  }
  std::string TextOf(int command) { return Bars->FindItem(command)->GetCaption(); }

  TForm Main;
  TCommandBarBand* Bars = nullptr;
  uint32_t Context = 0;
};

}  // namespace

TEST_F(ToolbarsTest, ButtonsRunTheirCommandsAndShowWhatCanBeDone) {
  Type(u"Objet");
  Refresh();
  EXPECT_FALSE(Bars->FindItem(cmCut)->GetEnabled());
  Doc.SelectStory();
  Refresh();
  EXPECT_TRUE(Bars->FindItem(cmCut)->GetEnabled());
  ClickOn(cmBold);
  EXPECT_EQ(Doc.GetCaretCharFormat()[cpBold], 1);
  ClickOn(cmCut);
  EXPECT_EQ(Text(), u"");
}

TEST_F(ToolbarsTest, BoxesShowTheSelectionAndChangeIt) {
  Type(u"Objet");
  Doc.SelectStory();
  Refresh();
  // Sizes are kept in half points, so "10,5" becomes 21. Enter and Tab must both accept what was
  // typed.
  const struct {
    const char* Typed;
    int Key, Size;
  } sizes[] = {{"10,5", VK_RETURN, 21}, {"12", VK_TAB, 24}, {"10,5", VK_TAB, 21}};
  for (const auto& each : sizes) {
    ClickOn(cmSetSize);
    Type(Utf8ToWide(each.Typed));
    Refresh();  // does not disturb
    EXPECT_EQ(TextOf(cmSetSize), each.Typed);
    // The first press accepts the size and gives the focus back to the document. The repeats must
    // not arrive there, where Enter or Tab would replace the selected word; the text is compared
    // for that reason.
    for (int i = 0; i < 3; i++) {  // the finger rests on it
      User.KeyDown(each.Key);
      Run();
    }
    User.KeyUp(each.Key);
    Run();
    EXPECT_EQ(Doc.GetCaretCharFormat()[cpSize], each.Size);
    EXPECT_TRUE(Form->HasFocus());
    EXPECT_EQ(Text(), u"Objet");
  }

  ExecuteCommand(cmOpenStyleList);  // opens the list of styles
  Run();
  Key(VK_DOWN);
  Key(VK_RETURN);
  Refresh();
  // Any style but number 0 will do, as the order of the list is not the point here.
  EXPECT_NE(Doc.GetCaretParFormat()[ppStyle], 0);
  EXPECT_EQ(TextOf(cmSetStyle), WideToUtf8(Doc.Styles[Doc.GetCaretParFormat()[ppStyle]]->DisplayName));
}

TEST_F(ToolbarsTest, WhatFindsNoRoomShowsWhileTheMouseRestsOnItsBar) {
  Type(u"Objet");
  Doc.SelectStory();
  User.Activate(Main.GetHandle());
  // Fetched once, while the button is on the overflow: BarOf() gives the bar itself, which gets
  // the ticks both inside and away.
  TCommandBar& bar = BarOf(cmSmallCaps);
  const auto moveTo = [&](POINT point, int ticks) {
    User.MoveTo(point);
    Run();
    Tick(bar, ticks);
  };
  // The first point lies on a button that has room, the second in the same window but off the bar.
  const POINT inside = Bars->FindItem(cmBold)->ClientToScreen({5, 5}), away = Main.ClientToScreen({1100, 250});
  EXPECT_FALSE(Shows(cmSmallCaps));
  moveTo(inside, 3);
  ASSERT_TRUE(Shows(cmSmallCaps));
  EXPECT_FALSE(Bars->IsBandIdle());
  // Three ticks away leave the overflow open, so the button can still be clicked; six close it.
  moveTo(away, 3);  // a slip of the hand
  EXPECT_TRUE(Shows(cmSmallCaps));
  ClickOn(cmSmallCaps);
  EXPECT_EQ(Doc.GetCaretCharFormat()[cpSmallCaps], 1);
  moveTo(away, 6);
  EXPECT_FALSE(Shows(cmSmallCaps));
  EXPECT_TRUE(Bars->IsBandIdle());
}

TEST_F(ToolbarsTest, ContextBarsComeAndGoAndANarrowBandScrollsToThem) {
  // The number of the bar is also its bit, both in Context and in HiddenBars.
  constexpr int tableBar = 19;
  EXPECT_FALSE(Bars->FindItem(cmTableProps));
  EXPECT_GT(BarOf(cmHelpContents).GetBoundsRect().right, Bars->GetWidth() - 10);
  // Too narrow for all bars: the start of the band shows and the box of styles does not.
  Main.SetBounds(0, 700, 420, 300);
  Refresh();
  EXPECT_TRUE(Shows(cmNew));
  EXPECT_FALSE(Shows(cmSetStyle));
  // The new bar must come into view by itself, which moves the start of the band out of sight.
  Context = 1 << tableBar;
  Refresh();
  EXPECT_TRUE(Shows(cmTableProps));
  EXPECT_FALSE(Shows(cmNew));
  // Opening a box by command must also bring it into view.
  EXPECT_TRUE(Bars->OpenBarItem(cmSetSize));
  Run();
  EXPECT_TRUE(Shows(cmSetSize));
  Key(VK_ESCAPE);
  EXPECT_TRUE(Form->HasFocus());

  // The context still asks for the table bar, but a bar hidden by the user stays away.
  GetToolbarManager().BandedLayout.HiddenBars |= 1 << tableBar;
  Main.SetBounds(0, 700, 1200, 300);
  Refresh();
  EXPECT_TRUE(Shows(cmNew) && Shows(cmHelpContents));
  EXPECT_FALSE(Bars->FindItem(cmTableProps));
}

TEST_F(ToolbarsTest, TheClassicBarHoldsAllItsButtonsInTwoRows) {
  ViewOptions.ClassicToolbars = true;
  Refresh();
  // A line break is an entry of the list without a button, so it cannot be looked for.
  for (const int command : GetToolbarManager().ClassicLayout.GetCommandList(tbClassic))
    EXPECT_TRUE(command == cmBarLineBreak || Shows(command)) << command;
  // The top of one lies below the bottom of the other, which proves that there is a second row.
  EXPECT_GT(Bars->FindItem(cmSetStyle)->GetTop(), Bars->FindItem(cmHelpContents)->GetBoundsRect().bottom);
}

TEST_F(ToolbarsTest, ArrowsOfferColoursAndUnderlines) {
  Type(u"Objet");
  Doc.SelectStory();
  Refresh();
  Choose(cmUnderline, {VK_DOWN, VK_DOWN, VK_DOWN, VK_DOWN, VK_RETURN});
  EXPECT_EQ(Doc.GetCaretCharFormat()[cpUnderline], ulDouble);

  // A fixed palette, and a last colour different from the one chosen below, so that the change of
  // LastChoices can be seen.
  ColorPalette = BuiltinPalette();
  LastChoices.FontCol = ColorPalette[1];
  // Escape must not apply the last colour either: the text keeps the automatic one.
  Choose(cmFontColorTool, {VK_DOWN, VK_ESCAPE});
  EXPECT_EQ(Doc.GetCaretCharFormat()[cpColor], AutoColor);
  Choose(cmFontColorTool, {VK_DOWN, VK_RIGHT, VK_RETURN});
  // Read from the third character, inside the coloured word, and not from the caret.
  EXPECT_EQ(Doc.GetCharFormatAtOffset(0, 2)[cpColor], ColorPalette[10]);
  EXPECT_EQ(LastChoices.FontCol, ColorPalette[10]);
  EXPECT_EQ(Text(), u"Objet");
}

TEST_F(ToolbarsTest, NumbersTypedIntoBoxesAreChecked) {
  // Takes the place of the host to catch the text of message boxes, and answers 1 at once so that
  // none waits for a user.
  struct TWarnings : THost {
    int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override { return Last = text, 1; }
    std::string Last;
  } warnings;
  SetHost(&warnings);
  // Only the boxes needed, so that each has room on the bar.
  GetToolbarManager().ClassicLayout.CommandLists[tbClassic] = {cmSetZoom, cmSetSize, cmSetOutlineLevel};
  ViewOptions.ClassicToolbars = true;
  Type(u"Objet");
  Doc.SelectStory();
  // The order matters: a refused entry must show the value of the accepted one before it. So 5
  // leaves 150%, and 1000,5 leaves 1000, which is itself the highest size allowed. "0.5" is
  // refused for its range, so a point is read as a decimal sign as well. An empty warning means
  // that no message may appear.
  const struct {
    int Box;
    const char16_t* Typed;
    const char *Shown, *Warning;
  } cases[] = {
      {cmSetZoom, u"150 %", "150%", ""},
      {cmSetZoom, u"5", "150%", "entre 10 et 500"},
      {cmSetZoom, u"grand", "150%", "valide"},
      {cmSetSize, u"1000", "1000", ""},
      {cmSetSize, u"1000,5", "1000", "entre 1 et 1000"},
      {cmSetSize, u"0.5", "1000", "entre 1 et 1000"},
  };
  for (const auto& each : cases) {
    warnings.Last.clear();
    Refresh();
    ClickOn(each.Box);
    Type(each.Typed);
    Key(VK_RETURN);
    Refresh();
    EXPECT_EQ(TextOf(each.Box), each.Shown);
    EXPECT_TRUE(*each.Warning ? warnings.Last.find(each.Warning) != std::string::npos : warnings.Last.empty())
        << warnings.Last;
  }
  // Before warnings goes out of scope, as the host would otherwise point to an object that is
  // gone.
  SetHost(nullptr);

  Bars->OpenBarItem(cmSetOutlineLevel);
  Run();
  for (const int key : {VK_DOWN, VK_DOWN, VK_RETURN}) Key(key);
  EXPECT_EQ(Doc.GetCaretParFormat()[ppOutlineLevel], 1);
}

TEST_F(ToolbarsTest, EveryMenuBelowAButtonHasEntriesThatDoSomething) {
  Type(u"Objet");
  for (int bar = 0; bar < CategoryCount; bar++) {
    for (const int command : GetToolbarManager().BandedLayout.GetCommandList(bar)) {
      // Palettes of colours are left out because they are not menus with entries. The menus are
      // only built, never opened.
      if ((!HasDropDownArrow(command) && !IsMenuButton(command)) || HasColorPalette(command)) continue;
      if (command == cmLanguage || command == cmInsertTable) continue;  // need the user's settings and folders
      if (command == cmReduceColors) continue;  // offers only what a selected picture can be reduced to
      const std::unique_ptr<TPopupMenu> menu = BuildDropDown(command, {});
      for (const TMenuItem* item : menu->GetItems()->GetItems()) {
        if (!item->GetVisible() || item->IsSeparator()) continue;
        EXPECT_NE(item->GetCaption(), "?") << command;
        // An entry must have an action or a submenu, unless it is disabled.
        EXPECT_TRUE(item->OnClick || item->GetCount() || !item->GetEnabled()) << command;
      }
    }
  }
}

TEST_F(ToolbarsTest, TheGalleryOfColumnsDividesThePage) {
  Type(u"Objet");
  BuildDropDown(cmColumns, {})->GetItems()->GetItem(3)->Click();  // "Gauche"
  const TSection& section = *Doc.Sections[0];
  // The test stops here if there are not two columns, as the next line reads the second.
  ASSERT_EQ(section.Format.ColumnCount, 2);
  // The left column is half as wide as the right one; the 3 units allow for rounding.
  EXPECT_NEAR(2 * section.GetColumnExtent(0).Width, section.GetColumnExtent(1).Width, 3);
  BuildDropDown(cmColumns, {})->GetItems()->GetItem(1)->Click();
  EXPECT_EQ(Doc.Sections[0]->Format.ColumnCount, 3);
  // Equal columns, so the first and the last have the same width within the rounding.
  EXPECT_NEAR(section.GetColumnExtent(0).Width, section.GetColumnExtent(2).Width, 3);
}
