#include <fstream>
#include <regex>

#include "commands/CommandTable.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/Resources.h"
#include "shell/help/HelpPages.h"
#include "shell/help/HelpWindow.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/board/BoardPage.h"
#include "ui/framework/controls/ComboBox.h"

TEST_F(ShellTest, EveryTopicHasItsPageAndNoLinkIsDead) {
  std::ifstream header(FixtureFile("../../ui/HelpTopics.h"));
  ASSERT_TRUE(header);
  const std::regex topic(R"( ht\w+ = (\d+))");
  std::smatch match;
  for (std::string line; std::getline(header, line);) {
    if (!std::regex_search(line, match, topic) || std::stoi(match[1]) == htContents) continue;
    EXPECT_GT(FindHelpPage(std::stoi(match[1])), 0) << line;
  }
  for (const int command : ListCommands()) {
    EXPECT_TRUE(!GetCommandHelpTopic(command) || FindHelpPage(GetCommandHelpTopic(command)) > 0) << command;
  }
  for (int page = 0; page < std::ssize(GetHelpPages()); page++) {
    SCOPED_TRACE(GetHelpPages()[page].Title);
    const std::string text = GetHelpText(page);
    EXPECT_FALSE(text.empty());
    EXPECT_EQ(text.find(std::string{hmLink, hmId, '-'}), text.npos) << "a dead link";
    EXPECT_EQ(text.find("Commande inconnue"), text.npos);
  }
  EXPECT_NE(GetHelpText(FindHelpPage(htKeys)).find("Gras : \fCtrl+G"), std::string::npos);
  EXPECT_NE(GetHelpText(FindHelpPage(htSounds)).find("Outils | Effets sonores\f"), std::string::npos);
  EXPECT_NE(GetHelpText(FindHelpPage(htFont)).find("Gras\f (barre Police, Ctrl+G)"), std::string::npos);
}

TEST_F(ShellTest, F1ExplainsTheDialogInFront) {
  ShowHelpTopic(12345);
  EXPECT_FALSE(THelpWindow::Find());
  LastChoices.HelpWindow = {0, 0, 9000, 9000};  // of a larger screen
  for (const auto& [command, topic] : {std::pair<int, int>{cmSounds, htSounds}, {cmInstallTo, htInstallTo}}) {
    HWND dialog = nullptr;
    User.Later([&] { dialog = GetActiveWindow(), User.Key(VK_F1); });
    User.Later([&, page = FindHelpPage(topic)] {
      THelpWindow& help = THelpWindow::Get();
      EXPECT_EQ(GetActiveWindow(), help.GetHandle());
      EXPECT_TRUE(IsWindowEnabled(help.GetHandle())) << "also when it was open before the dialog";
      EXPECT_EQ(help.Page->GetCaption(), GetHelpText(page));
      EXPECT_LE(help.GetWidth(), GetSystemMetrics(SM_CXSCREEN));
      EXPECT_EQ(help.Contents->SelectedKey, page);
      EXPECT_GE(help.Contents->RowOf(page), 0);
      User.Activate(dialog);
    });
    User.Later([&] { User.Key(VK_ESCAPE); });
    ExecuteCommand(command);
    RunMessages();
  }
  ShowHelpTopic(212440);
  EXPECT_EQ(THelpWindow::Get().Contents->SelectedKey, 0);
}

TEST_F(ShellTest, F1InTheBoardsSearchFieldExplainsTheBoard) {
  Documents.NewDocument();
  ShowPaneOnItsBoard(pnFind);
  Wait();
  const auto& controls = FindPage(pnFind)->WindowChildren;
  const auto field = std::ranges::find_if(controls, [](TWinControl* each) { return dynamic_cast<TComboBox*>(each); });
  ASSERT_NE(field, controls.end());
  (*field)->SetFocus();
  User.Key(VK_F1);
  Wait();
  EXPECT_EQ(THelpWindow::Get().Contents->SelectedKey, FindHelpPage(htControlBoard));
  ViewOptions.ControlBoardShown = false;
}
