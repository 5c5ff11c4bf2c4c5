// The windows of documents, the lists in the menus, and documents that are handed on.
#include "commands/Commands.h"
#include "commands/menus/MenuLists.h"
#include "editing/Actions.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "platform/System.h"
#include "tests/shell/ShellTest.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/forms/PopupForms.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// "a | b [c | d] | *checked"
std::string Describe(const TMenuItem& holder) {
  std::string text;
  for (const TMenuItem* item : holder.GetItems()) {
    if (!item->GetVisible() || IsListMark(item->Tag)) continue;
    text += (text.empty() ? "" : " | ") + std::string(item->GetChecked() ? "*" : "") + item->GetCaption();
    if (item->GetCount()) text += " [" + Describe(*item) + "]";
  }
  return text;
}

std::string DescribeList(std::string_view menuText) {
  TPopupMenu menu;
  BuildMenu(*menu.GetItems(), menuText);
  for (int i = 0; i < 2; i++) RebuildMenuLists(*menu.GetItems());  // the second time replaces the first
  return Describe(*menu.GetItems());
}

}  // namespace

TEST_F(ShellTest, SideBySideScrollsTogetherAndGivesTheWindowsBack) {
  std::string rtf = "{\\rtf1 ";
  for (int i = 0; i < 300; i++) rtf += "ligne\\par ";
  for (const char* name : {"a.rtf", "b.rtf"}) ASSERT_TRUE(Documents.OpenFile(WriteFile(name, rtf + "}")));
  TDoc &other = *Documents.Docs[0], &first = *Documents.Docs[1];
  for (TDoc* doc : Documents.Docs) doc->PaginateAll();
  other.SetZoom(150);
  ASSERT_TRUE(ExecuteCommand(cmSideBySide));
  App->ProcessMessages();
  TDocForm &left = Documents.FormOf(first), &right = Documents.FormOf(other);
  EXPECT_EQ(ActiveDocument(), &first);
  EXPECT_EQ(left.GetLeft(), 0);
  EXPECT_NEAR(right.GetLeft(), left.GetWidth(), 1);
  EXPECT_EQ(first.Zoom, other.Zoom);
  first.ScrollToY(400);
  SyncSideBySide();
  EXPECT_EQ(other.ScrollY, 400);

  ExecuteCommand(cmScrollTogether);  // each by itself, then together again at the new distance
  other.ScrollToY(500);
  SyncSideBySide();
  ExecuteCommand(cmScrollTogether);
  ExecuteCommand(cmSwapSideBySide);
  EXPECT_EQ(right.GetLeft(), 0);
  first.ScrollToY(200);
  SyncSideBySide();
  EXPECT_EQ(other.ScrollY, 300);

  ExecuteCommand(cmOneAboveTheOther);
  EXPECT_EQ(left.GetLeft(), 0);
  EXPECT_NEAR(left.GetTop(), right.GetHeight(), 1);
  ExecuteCommand(cmOneBesideTheOther);
  right.SetWindowState(wsMaximized);
  ExecuteCommand(cmResetSideBySide);
  EXPECT_EQ(right.GetWidth(), left.GetWidth());

  Documents.Unregister(first);
  App->ProcessMessages();
  EXPECT_FALSE(IsSideBySide());
  EXPECT_EQ(other.Zoom, 150);
  EXPECT_EQ(right.GetWindowState(), wsMaximized);
}

TEST_F(ShellTest, SideBySideAsksWhichOfSeveral) {
  for (int i = 0; i < 3; i++) Documents.NewDocument();
  User.Later([&] { User.Key(VK_DOWN); });
  User.Later([&] { User.Key(VK_RETURN); });
  ExecuteCommand(cmSideBySide);
  EXPECT_EQ(GetSideBySidePartner(*Documents.Docs[2]), Documents.Docs[1]);
  ExecuteCommand(cmCloseSideBySide);
  EXPECT_FALSE(IsSideBySide());
  User.Later([&] { User.Key(VK_HOME); });
  User.Later([&] { User.Key(VK_RETURN); });
  ExecuteCommand(cmChooseWindow);
  EXPECT_EQ(ActiveDocument(), Documents.Docs[0]);
  ExecuteCommand(cmFirstWindowState);
  EXPECT_EQ(Documents.FormOf(*ActiveDocument()).GetWindowState(), wsNormal);
}

TEST_F(ShellTest, ANewWindowMakesRoomForTheControlBoard) {
  const TValueScope board(ViewOptions.ControlBoardShown, true);
  const TValueScope size(GlobalOptions.NewDocMaximized, false);
  TDocForm& form = Documents.FormOf(*Documents.NewDocument());
  MainForm().UpdateUI();
  RECT area;
  GetClientRect(MainForm().ClientHandle, &area);
  EXPECT_LE(form.GetLeft() + form.GetWidth(), area.right);
  EXPECT_GT(form.GetWidth(), area.right * 9 / 10);
}

TEST_F(ShellTest, OnlyWhatWasMinimizedTogetherComesBack) {
  for (int i = 0; i < 3; i++) Documents.NewDocument();
  const auto state = [&](int index) { return Documents.FormOf(*Documents.Docs[index]).GetWindowState(); };
  Documents.FormOf(*Documents.Docs[0]).SetWindowState(wsMinimized);
  ExecuteCommand(cmMinimizeAll);
  EXPECT_FALSE(IsCommandEnabled(cmMinimizeAll));
  ExecuteCommand(cmRestoreAll);
  EXPECT_EQ(state(0), wsMinimized);
  EXPECT_EQ(state(1), wsNormal);
  EXPECT_EQ(state(2), wsMaximized);
  EXPECT_FALSE(IsCommandEnabled(cmRestoreAll));
  ExecuteCommand(cmMinimizeAll);
  ExecuteCommand(cmFirstWindow + 1);
  EXPECT_EQ(state(1), wsMaximized) << "as the one in front was";
  ExecuteCommand(cmRestoreAll);
  EXPECT_EQ(state(1), wsMaximized);
}

TEST_F(ShellTest, MinimizedWindowsLieSideBySideAndRestoredOnesFitIntoTheirRoom) {
  for (int i = 0; i < 4; i++) Documents.NewDocument();
  const auto place = [&](int index) {
    RECT rect;
    GetWindowRect(Documents.FormOf(*Documents.Docs[index]).GetHandle(), &rect);
    return rect;
  };
  ExecuteCommand(cmMinimizeAll);  // one of them fills its room
  for (int i = 0; i < 4; i++) {
    for (int other = 0; other < i; other++) {
      RECT common;
      const RECT a = place(i), b = place(other);
      EXPECT_FALSE(IntersectRect(&common, &a, &b)) << i << " and " << other;
      EXPECT_EQ(a.bottom - a.top, b.bottom - b.top);
    }
  }
  ExecuteCommand(cmRestoreAll);

  RECT room;
  GetClientRect(Form.ClientHandle, &room);
  TDocForm& form = Documents.FormOf(*ActiveDocument());
  form.SetWindowState(wsNormal);
  MoveWindow(form.GetHandle(), 0, 0, room.right, room.bottom, true);
  form.SetWindowState(wsMaximized);
  ExecuteCommand(cmControlBoard);
  Wait();
  form.SetWindowState(wsNormal);
  GetClientRect(Form.ClientHandle, &room);
  EXPECT_EQ(form.GetWidth(), room.right);
  ExecuteCommand(cmControlBoard);
}

TEST_F(ShellTest, MenusListFavoritesRecentFilesAndWindows) {
  for (const char16_t* folder : {u"Vide", u"R&D"}) CreateDirectoryW(FavoritesFolder() + folder);
  CreateShortcut(FavoritesFolder() + u"1.desktop", u"/x/a.rtf", u"");
  CreateShortcut(FavoritesFolder() + u"R&D/1.desktop", u"/x/Z.rtf", u"");
  CreateShortcut(FavoritesFolder() + u"R&D/2.desktop", u"/x/b.rtf", u"");
  EXPECT_EQ(DescribeList("1260 Ajouter\n1250 ?\n"), "Ajouter | - | R&&D [b.rtf | Z.rtf] | Vide [(vide)] | a.rtf");

  RecentDocsList.Trim(0);
  for (const char16_t* path : {u"/x/seul.rtf", u"/x/a.rtf", u"/y/a.rtf"}) RecentDocsList.AddToTop(path);
  EXPECT_EQ(
      DescribeList("1300 ?\n122 Voir\n"),
      "/y/a.rtf | /x/a.rtf | seul.rtf | - | Supprimer les entrées caduques | Supprimer toutes les entrées | - | Voir");

  for (int i = 0; i < 10; i++) Documents.OpenFile(WriteFile(std::to_string(i) + ".txt", "x"));
  EXPECT_TRUE(DescribeList("90300 ?\n").ends_with("&9 8.txt | *Autre&s fenêtres..."));
}

TEST_F(ShellTest, ArchiveHoldsWhatIsOnTheScreen) {
  std::filesystem::create_directory(Folder / "autre");
  for (const char* name : {"lettre.txt", "autre/lettre.txt"}) ASSERT_TRUE(Documents.OpenFile(WriteFile(name, "un")));
  ActiveDocument()->Do.TypeText(u"plus d'");
  const std::u16string archive = WriteFile("lettres.zip", "ancien");
  ASSERT_TRUE(Documents.ZipDocuments(Documents.Docs, archive));
  std::string saved, changed;
  TUnpackedZip zip(archive);
  EXPECT_TRUE(zip.Read(u"lettre.txt", saved) && zip.Read(u"lettre (2).txt", changed));
  EXPECT_EQ(saved, "un");
  EXPECT_TRUE(changed.starts_with("plus d'un"));
  EXPECT_TRUE(ActiveDocument()->Modified);

  TAnswers user({IDOK});
  EXPECT_FALSE(Documents.ZipDocuments(Documents.Docs, archive + u"/impossible.zip"));
  EXPECT_EQ(user.Asked.size(), 1u);
}

// The stand-in for the desktop's helper notes what it was given, and fails.
TEST_F(ShellTest, MailGetsCopiesWithNamesOfTheirOwn) {
  WriteFile("xdg-email", "#!/bin/sh\nfor a; do echo \"${a##*/}\"; done > \"$HOME/mail\"\nexit 4\n");
  std::filesystem::permissions(Folder / "xdg-email", std::filesystem::perms::owner_all);
  const std::string path = getenv("PATH");
  setenv("PATH", Folder.c_str(), 1);
  TAnswers user({IDOK});
  const std::u16string file = WriteFile("joint.txt", "x");
  SendFilesByMail({{file, u"a.txt"}, {file, u"a.txt"}});
  while (user.Asked.empty()) {
    App->ProcessMessages();
    App->OnIdle();
    Sleep(1);
  }
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(LoadFileBytes((Folder / "mail").u16string()), "--utf8\n--attach\na.txt\n--attach\na (1).txt\n");
  EXPECT_TRUE(user.Asked[0].starts_with("Impossible de lancer"));

  // They outlast the program, for some days.
  const std::u16string copies = GetAppFolder(AppDataFolder) + u"Courrier/";
  DeleteAttachments();
  EXPECT_EQ(ListFiles(copies).size(), 2u);
  for (const TFolderEntry& entry : ListFolder(copies)) SetFileModified(copies + entry.Name, 1);
  DeleteAttachments();
  EXPECT_TRUE(ListFolder(copies).empty());
}

TEST_F(ShellTest, FloatingWindowsGoWithTheLastDocument) {
  TFloatingNonModalForm floating("Rechercher");
  for (int i = 0; i < 2; i++) Documents.NewDocument();
  floating.Show();
  for (const bool stays : {true, false}) {
    Documents.Unregister(*Documents.Docs[0]);
    EXPECT_EQ(floating.GetVisible(), stays);
  }
}
