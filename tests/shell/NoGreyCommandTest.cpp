// Every number that a menu, a category, a toolbar, a key or the code names is a command with work behind it.
#include <fstream>
#include <regex>
#include <set>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/menus/MenuLists.h"
#include "platform/Resources.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/board/Panes.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// The pane tabs are numbered without gaps, one for each pane, which gives the last number.
constexpr int FirstPaneTab = cmPaneTab, LastPaneTab = FirstPaneTab + PaneCount - 1;

// Lines and holders of sub-menus do nothing themselves.
void CollectEntries(const TMenuItem& holder, std::set<int>& commands, std::set<int>& others) {
  for (const TMenuItem* item : holder.GetItems()) {
    CollectEntries(*item, commands, others);
    (item->GetCount() || item->IsSeparator() ? others : commands).insert(static_cast<int>(item->Tag));
  }
}

// Gathers numbers from the menus, three text resources, the list of commands and the pane tabs,
// and takes out at the end what is no command. It must be done last, since a number found in one
// place may turn out elsewhere to be a holder or a mark.
std::set<int> ListNamedCommands() {
  // Marks of lists, bounds of ranges, and the buttons that the list dialog runs itself.
  std::set<int> ids, others = {cmLastNewFormat, cmLastDateFormat, cmFirstWithParam};
  for (const int id : Numbers(cmAddToListGallery, cmUnlinkStyleList)) others.insert(id);
  for (const std::string_view name : ListResources("menus")) {
    TPopupMenu menu;
    LoadMenuResource(menu, name);
    CollectEntries(*menu.GetItems(), ids, others);
  }
  const auto addMatches = [&](const std::string& line, const std::regex& number) {
    for (std::sregex_iterator match(line.begin(), line.end(), number), end; match != end; ++match) {
      ids.insert(std::stoi((*match)[1]));
    }
  };
  // In the resources a number has three to six digits after a space and no colon behind it: "
  // 1234" counts, " 12" and " 1234:" do not. In the list of commands it must begin the line and be
  // followed by a name with cm.
  const std::regex inList(R"( (\d{3,6})\b(?!:))"), named(R"(^(\d+) cm\w+)");
  for (const char* resource : {"Categories", "Toolbars", "HotKeys"}) {
    // What follows a # is a remark and is cut off; a line without one is taken whole.
    ForEachLine(resource, [&](const std::string& line) { addMatches(line.substr(0, line.find('#')), inList); });
  }
  std::ifstream commands(FixtureFile("../../resources/commands/Commands.txt"));
  // If the file could not be opened, the loop would add nothing and the test would pass with fewer
  // commands than it should check.
  EXPECT_TRUE(commands.is_open());
  for (std::string line; std::getline(commands, line);) addMatches(line, named);
  for (int id = FirstPaneTab; id <= LastPaneTab; id++) ids.insert(id);
  std::erase_if(ids, [&](int id) {
    // The pane tabs lie within the range of the bar items but are real commands, so they are kept
    // out of what is erased.
    const bool barItem = id >= cmBarSeparator && id <= cmLastBarItem && (id < FirstPaneTab || id > LastPaneTab);
    return id <= 0 || barItem || others.contains(id) || IsListMark(id);
  });
  return ids;
}

}  // namespace

TEST_F(ShellTest, NoCommandIsStillToCome) {
  Documents.NewDocument();
  const std::vector<int> built = ListCommands();
  std::string missing;
  for (const int id : ListNamedCommands()) {
    // A command may well be disabled for another reason, such as the state of the document; only
    // drNotAvailable counts as missing.
    const bool grey = !IsCommandEnabled(id) && GetDisabledReasonText() == drNotAvailable;
    // The binary search relies on ListCommands giving its numbers in ascending order.
    if (grey || !std::ranges::binary_search(built, id)) missing += std::to_string(id) + ", ";
  }
  EXPECT_EQ(missing, "");
}

TEST_F(ShellTest, EveryButtonSaysWhatItIsFor) {
  for (int category = 0; category < CategoryCount; category++) {
    for (const int id : GetCategoryCommands(category)) EXPECT_NE(GetCommandPurpose(id), "") << id;
  }
}
