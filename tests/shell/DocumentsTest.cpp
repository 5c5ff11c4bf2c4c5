#include "foundation/core/Host.h"
#include "foundation/settings/CommandLine.h"
#include "foundation/text/Encoding.h"
#include "shell/DocProject.h"
#include "shell/Startup.h"
#include "tests/shell/ShellTest.h"

TEST_F(ShellTest, NewDocumentTakesTyping) {
  TDoc* doc = Documents.NewDocument();
  ASSERT_TRUE(doc);
  App->ProcessMessages();
  EXPECT_EQ(ActiveDocument(), doc);
  User.Type(u"forêt");
  App->ProcessMessages();
  EXPECT_EQ(TextOf(*doc), u"forêt ");
  EXPECT_NE(doc->DumpPages().find("forêt"), std::string::npos);
}

TEST_F(ShellTest, ClosingAsksAboutModifiedDocuments) {
  TDoc* doc = Documents.NewDocument();
  doc->Do.TypeText(u"a");
  TAnswers user({IDCANCEL, IDNO});
  Documents.FormOf(*doc).Close();
  App->ProcessMessages();
  EXPECT_EQ(Documents.Docs.Count(), 1);
  Documents.FormOf(*doc).Close();
  App->ProcessMessages();
  EXPECT_EQ(Documents.Docs.Count(), 0);
  EXPECT_EQ(user.Asked.size(), 2u);
}

TEST_F(ShellTest, NextDocumentTakesThePlaceOfAClosedOne) {
  for (int i = 0; i < 2; i++) Documents.NewDocument();
  App->ProcessMessages();
  Documents.Unregister(*Documents.Docs[1]);
  App->ProcessMessages();
  EXPECT_EQ(ActiveDocument(), Documents.Docs[0]);
  EXPECT_EQ(Documents.FormOf(*Documents.Docs[0]).GetWindowState(), wsMaximized);
}

// Its window goes a little later, and may be activated until then.
TEST_F(ShellTest, ClosedDocumentIsNeverTheActiveOne) {
  TDoc* doc = Documents.NewDocument();
  const HWND window = Documents.FormOf(*doc).GetHandle();
  Documents.Unregister(*doc);
  SendMessage(window, WM_MDIACTIVATE, 0, reinterpret_cast<LPARAM>(window));
  EXPECT_EQ(Documents.Active, nullptr);
  App->ProcessMessages();
}

TEST_F(ShellTest, NewDocumentMakesRoomForTheFileWithItsName) {
  TDoc* made = Documents.NewDocument();
  const std::u16string name = WriteFile("Doc.rtf", "{\\rtf1 ancien\\par}");
  made->FileName = name;
  ASSERT_TRUE(Documents.OpenFile(name));
  EXPECT_EQ(TextOf(*ActiveDocument()), u"ancien ");
}

TEST_F(ShellTest, FileOpensOnce) {
  const std::u16string name = WriteFile("une;lettre.rtf", "{\\rtf1 Bonjour\\par}");
  ASSERT_TRUE(Documents.OpenFile(name));
  Documents.NewDocument();
  EXPECT_TRUE(Documents.OpenFile(name));
  EXPECT_EQ(Documents.Docs.Count(), 2);
  EXPECT_EQ(ActiveDocument(), Documents.Docs[0]);
  TAnswers user({IDCANCEL});
  EXPECT_FALSE(Documents.OpenFile(u"/nirgends/x.rtf"));
  EXPECT_EQ(user.Asked.size(), 1u);
}

TEST_F(ShellTest, RecoveryCopyIsOfferedAtTheNextStart) {
  TDoc* doc = Documents.NewDocument();
  doc->Do.TypeText(u"Presque perdu");
  ASSERT_TRUE(TBackgroundWork::KeepForNextStart(*doc));
  Documents.CloseAll();
  for (const auto& [answer, count] : {std::pair(IDCANCEL, 0), std::pair(IDYES, 1)}) {
    TAnswers user({answer});
    OpenStartupDocuments({});
    ASSERT_EQ(user.Asked.size(), 1u);
    TDoc* opened = Documents.Docs[0];
    EXPECT_EQ(opened->StateFlags[sfRecovered], count == 1);
    if (count) {
      EXPECT_EQ(TextOf(*opened), u"Presque perdu ");
      EXPECT_TRUE(opened->Modified);
    }
    Documents.CloseAll();
  }
  TAnswers user({});
  OpenStartupDocuments({});
  EXPECT_TRUE(user.Asked.empty());
}

TEST_F(ShellTest, SessionAndProjectBringDocumentsBack) {
  const std::u16string first = WriteFile("une;;lettre;.rtf", "{\\rtf1 Un\\par}");
  const std::u16string second = WriteFile("été.rtf", "{\\rtf1 Deux\\par}");
  const auto open = [&] {
    ASSERT_TRUE(Documents.OpenFile(first));
    ASSERT_TRUE(Documents.OpenFile(second));
    Documents.Activate(*Documents.Docs[0]);
    App->ProcessMessages();
  };
  const auto check = [&] {
    App->ProcessMessages();
    ASSERT_EQ(Documents.Docs.Count(), 2);
    EXPECT_EQ(Documents.Docs[1]->FileName, second);
    EXPECT_EQ(ActiveDocument(), Documents.Docs[0]);
  };
  open();
  RememberSession();
  Documents.CloseAll();
  LoadSaveOptions.Flags |= lfReopenDocs;
  OpenStartupDocuments({});
  check();

  const std::u16string project = WriteFile("projet.vdpr", "");
  ASSERT_TRUE(SaveProject(project));
  Documents.CloseAll();
  ASSERT_TRUE(OpenProject(project));
  check();
  SetProjectFile(u"");
  ReloadOptions = {};
  LoadSaveOptions.Flags &= ~uint32_t{lfReopenDocs};
}
