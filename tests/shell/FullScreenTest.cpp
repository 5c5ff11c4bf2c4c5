/*
 * Takes document windows into full screen and back, and compares their places, sizes or scroll
 * positions on the way. The cascade test records the window rectangles first and expects the same
 * ones after Escape. The two side-by-side tests run the full-screen command twice in a loop, so
 * that one set of checks covers the way in and the way out. After each switch the pending messages
 * are handled, by ProcessMessages or Wait, before anything is measured.
 */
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
  // Taken only after the cascade has been carried out, as these are the places that must come
  // back.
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
  // Refused while no pair is side by side; the same command must succeed at the end of the test.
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
    // The outer corners of the pair must be those of the client area. Together with the shared
    // edge checked above, this means that the two windows fill it from side to side.
    EXPECT_EQ((RECT{left.left, left.top, right.right, right.bottom}), area);
  }
  EXPECT_TRUE(ExecuteCommand(cmCloseSideBySide));
  EXPECT_FALSE(IsSideBySide());
}

TEST_F(ShellTest, FullScreenLeavesDocumentsSideBySideWhereTheyWereScrolled) {
  std::string rtf = "{\\rtf1 ";
  for (int i = 0; i < 300; i++) rtf += "ligne\\par ";
  for (const char* name : {"a.rtf", "b.rtf"}) ASSERT_TRUE(Documents.OpenFile(WriteFile(name, rtf + "}")));
  TDoc &first = *Documents.Docs[0], &second = *Documents.Docs[1];
  for (TDoc* doc : Documents.Docs) doc->PaginateAll();
  const auto topOf = [](TDoc& doc, int par) {
    TDocPos pos{par, 0};
    doc.LocatePos(pos);
    return doc.GetLineOrigin(*doc.Pars[par]->Lines[0]).y;
  };
  // Gives the first paragraph that starts at or below ScrollY, so one cut by the upper edge does
  // not count: with tops at 0, 20 and 40 and ScrollY at 25 it gives 2.
  const auto firstLineSeen = [&](TDoc& doc) {
    int par = 0;
    while (topOf(doc, par) < doc.ScrollY) par++;
    return par;
  };
  CompareSideBySide(&first, &second);
  const auto tryIt = [&](TZoomMode mode, int firstZoom, int secondZoom, int firstLine, int secondLine) {
    for (const auto& [doc, zoom, line] :
         {std::tuple(&first, firstZoom, firstLine), std::tuple(&second, secondZoom, secondLine)}) {
      doc->ZoomMode = mode;
      doc->SetZoom(zoom);
      Wait();
      doc->ScrollToY(topOf(*doc, line));
      TieSideBySideScrolling();
    }
    for (int i = 0; i < 2; i++) {
      ExecuteCommand(cmFullScreen);
      Wait();
      EXPECT_EQ(firstLineSeen(first), firstLine) << mode << ' ' << firstZoom;
      EXPECT_EQ(firstLineSeen(second), secondLine) << mode << ' ' << firstZoom;
      // An implication: the zoom numbers must hold only under zmPercent, while in the other modes
      // the check passes whatever they are.
      EXPECT_TRUE(mode != zmPercent || (first.Zoom == firstZoom && second.Zoom == secondZoom)) << second.Zoom;
    }
  };
  tryIt(zmPercent, 60, 60, 130, 130);
  tryIt(zmPercent, 200, 200, 130, 160);
  tryIt(zmPageWidth, 100, 100, 130, 160);
  tryIt(zmTextWidth, 100, 100, 160, 130);
  ExecuteCommand(cmScrollTogether);  // each by itself
  tryIt(zmPercent, 100, 150, 130, 160);
  ExecuteCommand(cmScrollTogether);
}
