#include "commands/Commands.h"
#include "foundation/settings/FullScreen.h"
#include "tests/shell/ShellTest.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/SideBySide.h"

TEST_F(ShellTest, FullScreenShowsOnlyTheTextAndPutsEveryWindowBack) {
  std::vector<std::pair<TDocForm*, RECT>> windows;
  for (int i = 0; i < 3; i++) windows.emplace_back(&Documents.FormOf(*Documents.NewDocument(-1, {})), RECT{});
  ExecuteCommand(cmCascade);  // a cascade
  App->ProcessMessages();
  for (auto& [window, place] : windows) GetWindowRect(window->GetHandle(), &place);
  TDocForm& active = Documents.FormOf(*Documents.Active);

  ASSERT_TRUE(ExecuteCommand(cmFullScreen));
  App->ProcessMessages();
  EXPECT_EQ(active.ViewRect, (RECT{0, 0, Form.GetWidth(), Form.GetHeight()}));

  User.Key(VK_ESCAPE);
  App->ProcessMessages();
  EXPECT_FALSE(FullScreenMode);
  EXPECT_EQ(Documents.Active, &active.Doc);
  for (const auto& [window, place] : windows) {
    RECT now;
    GetWindowRect(window->GetHandle(), &now);
    EXPECT_EQ(now, place);
  }
}

TEST_F(ShellTest, TwoDocumentsStaySideBySideThroughFullScreen) {
  TDoc *first = Documents.NewDocument(), *second = Documents.NewDocument();
  EXPECT_FALSE(ExecuteCommand(cmCloseSideBySide));
  CompareSideBySide(first, second);
  Documents.Activate(*second);
  for (int i = 0; i < 2; i++) {
    ExecuteCommand(cmFullScreen);
    App->ProcessMessages();
    RECT area, left, right;
    GetWindowRect(Form.ClientHandle, &area);
    GetWindowRect(Documents.FormOf(*first).GetHandle(), &left);
    GetWindowRect(Documents.FormOf(*second).GetHandle(), &right);
    EXPECT_EQ(left.right, right.left);
    EXPECT_EQ(Documents.Active, second);
    EXPECT_EQ((RECT{left.left, left.top, right.right, right.bottom}), area);
  }
  EXPECT_TRUE(ExecuteCommand(cmCloseSideBySide));
  EXPECT_FALSE(IsSideBySide());
}
