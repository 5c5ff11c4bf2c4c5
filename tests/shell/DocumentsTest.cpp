/*
 * Takes documents, sessions and projects through opening, closing, saving and restarting, all
 * within one process. A restart is played by closing the documents and calling
 * OpenStartupDocuments, which then has to work from what was stored before. TAnswers supplies the
 * replies to message boxes in order and collects the questions in Asked, so a test can check both
 * the outcome and how often the user was disturbed. Much of the shell's work is done by posted
 * messages, which is why checks often come after ProcessMessages or Wait. The session options and
 * the project file are global, so tests that set them put them back at the end.
 */
#include <future>
#include <set>

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/files/Backups.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/OptionsFile.h"
#include "foundation/settings/Settings.h"
#include "foundation/text/Encoding.h"
#include "platform/Instances.h"
#include "shell/Startup.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocProject.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ViewCommandIds.h"

TEST_F(ShellTest, NewDocumentTakesTyping) {
  TDoc* doc = Documents.NewDocument();
  ASSERT_TRUE(doc);
  App->ProcessMessages();
  EXPECT_EQ(ActiveDocument(), doc);
  User.Type(u"forêt");
  App->ProcessMessages();
  // TextOf shows a paragraph mark as a space, so even a document of one word ends with one.
  EXPECT_EQ(TextOf(*doc), u"forêt ");
  EXPECT_NE(doc->DumpPages().find("forêt"), std::string::npos);
}

TEST_F(ShellTest, TabMovesTheSelectedPointsOfAList) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"un\rdeux\rtrois\rquatre");
  doc.SelectStory();
  ASSERT_TRUE(ExecuteCommand(cmBullets));
  // Gives one digit per paragraph, so "0110" means that the second and third points are one level
  // down.
  const auto levels = [&] {
    std::string text;
    for (int par = 0; par < 4; par++) text += std::to_string(doc.Pars[par]->Format[ppListLevel]);
    return text;
  };
  // The first selection ends at the very start of paragraph 3, which must not move with it. The
  // second starts and ends inside words, yet moves paragraphs 1 and 2 whole. Tab must not replace
  // the selected text in either case.
  for (const bool whole : {true, false}) {
    if (whole)
      doc.Select(1, 0, 3, 0);
    else
      doc.Select(1, 2, 2, 3);
    User.Key(VK_TAB);
    App->ProcessMessages();
    EXPECT_EQ(levels(), "0110");
    User.Key(VK_TAB, KeyModifiers::Shift);
    App->ProcessMessages();
    EXPECT_EQ(levels(), "0000");
  }
  EXPECT_EQ(TextOf(doc), u"un deux trois quatre ");
}

TEST_F(ShellTest, ClosingAsksAboutModifiedDocuments) {
  TDoc* doc = Documents.NewDocument();
  doc->Do.TypeText(u"a");
  // Cancel at the first closing keeps the document, and No at the second drops its changes.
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
  // The second document was made last and is the active one, so its going has to activate the
  // other, and maximized.
  Documents.Unregister(*Documents.Docs[1]);
  App->ProcessMessages();
  EXPECT_EQ(ActiveDocument(), Documents.Docs[0]);
  EXPECT_EQ(Documents.FormOf(*Documents.Docs[0]).GetWindowState(), wsMaximized);
}

// The window of a closed document goes a little later, and may be activated until then.
TEST_F(ShellTest, ClosedDocumentIsNeverTheActiveOne) {
  TDoc* doc = Documents.NewDocument();
  const HWND window = Documents.FormOf(*doc).GetHandle();
  Documents.Unregister(*doc);
  // Sent before messages are processed, while the window still exists. The last parameter names
  // the window that is being activated, here the one whose document is already gone.
  SendMessage(window, WM_MDIACTIVATE, 0, reinterpret_cast<LPARAM>(window));
  EXPECT_EQ(Documents.Active, nullptr);
  App->ProcessMessages();
}

TEST_F(ShellTest, NewDocumentMakesRoomForTheFileWithItsName) {
  TDoc* made = Documents.NewDocument();
  const std::u16string name = WriteFile("Doc.rtf", "{\\rtf1 ancien\\par}");
  // Gives the empty new document the name of a real file. OpenFile must then load the file and not
  // take the document for the file already opened.
  made->FileName = name;
  ASSERT_TRUE(Documents.OpenFile(name));
  EXPECT_EQ(TextOf(*ActiveDocument()), u"ancien ");
}

TEST_F(ShellTest, FileOpensOnce) {
  const std::u16string name = WriteFile("une;lettre.rtf", "{\\rtf1 Bonjour\\par}");
  ASSERT_TRUE(Documents.OpenFile(name));
  Documents.NewDocument();
  // Opening an open file succeeds by activating its document, so the count stays at two.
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
  // The order matters: Cancel leaves the copy for a later start, and Yes uses it up. After Cancel
  // there is still a document at index 0, but not a recovered one.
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
  // The copy was taken over in the round with Yes, so a third start has nothing left to offer.
  TAnswers user({});
  OpenStartupDocuments({});
  EXPECT_TRUE(user.Asked.empty());
}

TEST_F(ShellTest, TwoStartsDontOfferTheSameRecoveryCopies) {
  // Runs a second start while the first one is waiting for its answer, which is when both could
  // reach for the same copies.
  struct TSecondStart : TAnswers {
    using TAnswers::TAnswers;
    int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
      if (Asked.empty()) {
        // The empty entry stops the nested start from nesting again, since Asked is no longer
        // empty. It also counts as one of the two entries checked below, so a question from the
        // second start would make three.
        Asked.emplace_back();
        OpenStartupDocuments({});
      }
      return TAnswers::ShowMessageBox(text, kind, buttons);
    }
  } user({IDNO});
  Documents.NewDocument()->Do.TypeText(u"Disputé");
  ASSERT_TRUE(TBackgroundWork::KeepForNextStart(*ActiveDocument()));
  Documents.CloseAll();
  OpenStartupDocuments({});
  EXPECT_EQ(user.Asked.size(), 2u);
  EXPECT_TRUE(ListFiles(GetAppFolder(RecoveryFolder)).empty());
}

TEST_F(ShellTest, ARecoveredDocumentRemembersWhatItWas) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("notes.txt", "un\ndeux\n")));
  TDoc* text = ActiveDocument();
  // Set on the open document without saving the file, so after the restart these values can come
  // from nowhere but what was kept with the recovery copy.
  text->TextCodec = tcWindows1252;
  text->ViewMode = vmDraftNoLayout;
  text->LineBreaks = lbLf;
  TDoc* untitled = Documents.NewDocument();
  for (TDoc* doc : {text, untitled}) {
    doc->Do.TypeText(u"Bonjour.");
    ASSERT_TRUE(TBackgroundWork::KeepForNextStart(*doc));
  }
  Documents.CloseAll();
  TAnswers user({IDYES});
  OpenStartupDocuments({});
  ASSERT_EQ(Documents.Docs.Count(), 2);
  for (const TDoc* doc : Documents.Docs) {
    const bool isText = doc->FileName.ends_with(u".txt");
    EXPECT_EQ(doc->StateFlags[sfUntitled], !isText);
    if (!isText) continue;
    EXPECT_EQ(doc->Format, dfTXT);
    EXPECT_EQ(doc->TextCodec, tcWindows1252);
    EXPECT_EQ(doc->LineBreaks, lbLf);
    EXPECT_EQ(doc->ViewMode, vmDraftNoLayout);
  }
}

TEST_F(ShellTest, SessionAndProjectBringDocumentsBack) {
  // Paths in a remembered session are separated by semicolons, so a name with single and double
  // ones shows whether they are told apart.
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

  // The file is on a stick that isn't there at one start.
  DeleteFileW(first);
  // Two starts in a row, because the missing file has to be remembered again by a session in which
  // it was never open.
  for (int start = 0; start < 2; start++) {
    RememberSession();
    Documents.CloseAll();
    // A new process would begin with an empty list, so what is missing has to come back from the
    // remembered session.
    Documents.Missing.clear();
    OpenStartupDocuments({});
    ASSERT_EQ(Documents.Docs.Count(), 1);
    // Set up after the start, because the question about the missing file comes later, while
    // messages are processed.
    TAnswers user({IDNO});
    Wait();
    ASSERT_EQ(user.Asked.size(), 1u);
    EXPECT_NE(user.Asked[0].find("lettre"), std::string::npos);
  }
  RememberSession();
  Documents.CloseAll();
  WriteFile("une;;lettre;.rtf", "{\\rtf1 Un\\par}");
  OpenStartupDocuments({});
  // The file is back and opens again, so the answer No has not struck it from the session.
  ASSERT_EQ(Documents.Docs.Count(), 2);
  Documents.CloseAll();
  open();

  const std::u16string project = WriteFile("projet.vdpr", "");
  ASSERT_TRUE(SaveProject(project, Documents.Docs));
  Documents.CloseAll();
  ASSERT_TRUE(OpenProject(project));
  check();
  SetProjectFile(u"");

  struct TSecondWindow : TAnswers {
    using TAnswers::TAnswers;
    int CountRunningInstances() override { return 2; }
  };
  // Held in an optional so that the second window can be taken away by reset() in the middle of
  // the test.
  std::optional<TSecondWindow> window;
  window.emplace(std::vector<int>{});
  Documents.CloseAll();
  OpenStartupDocuments({});
  EXPECT_EQ(Documents.Docs.Count(), 1) << "the session is open in the other window";
  EXPECT_TRUE(Documents.Docs[0]->StateFlags[sfUntitled]);
  window.reset();
  Documents.CloseAll();
  const std::u16string other = WriteFile("autre.vdpr", WideToUtf8(first));
  // Reopening is still switched on here. One document instead of two shows that the session was
  // left aside for the project.
  OpenStartupDocuments({.Files = {other}, .Mode = lmOpenFiles});
  ASSERT_EQ(Documents.Docs.Count(), 1) << "a project comes in the session's place";
  EXPECT_EQ(Documents.Docs[0]->FileName, first);
  SetProjectFile(u"");
  ReloadOptions = {};
  LoadSaveOptions.Flags &= ~uint32_t{lfReopenDocs};
}

TEST_F(ShellTest, TheEndOfTheSessionKeepsANewProjectWithAllItsDocuments) {
  const TValueScope<uint32_t> reopening(LoadSaveOptions.Flags, LoadSaveOptions.Flags | lfReopenDocs);
  // The project file is not written here, just its path made up, so it is still a new project when
  // the session ends.
  const std::u16string project = Folder.u16string() + u"/neuf.vdpr", saved = WriteFile("b.rtf", "{\\rtf1 b\\par}");
  ASSERT_TRUE(Documents.OpenFile(WriteFile("a.rtf", "{\\rtf1 a\\par}")));
  ASSERT_TRUE(Documents.OpenFile(saved));
  SetProjectFile(project);
  Documents.Docs[0]->Do.TypeText(u"perdu ? ");
  Form.Perform(WM_ENDSESSION, true, 0);
  App->ProcessMessages();
  // Ending the session sets Terminated. The exchange checks that and clears it, so that the
  // application can go on for the rest of the test.
  EXPECT_TRUE(std::exchange(App->Terminated, false));
  Documents.CloseAll();
  SetProjectFile(u"");

  TAnswers user({IDYES});
  OpenStartupDocuments({});
  // One question for the modified document is enough. The project and its unchanged second
  // document come back without another.
  EXPECT_EQ(user.Asked.size(), 1u);
  EXPECT_EQ(GetProjectFile(), project);
  ASSERT_EQ(Documents.Docs.Count(), 2);
  EXPECT_EQ(TextOf(*Documents.Docs[0]), u"perdu ? a ");
  EXPECT_EQ(Documents.Docs[1]->FileName, saved);
  SetProjectFile(u"");
  ReloadOptions = {};
}

TEST_F(ShellTest, WhatAnotherWindowHadOpenStaysInTheSession) {
  struct TSecondWindow : TAnswers {
    using TAnswers::TAnswers;
    int CountRunningInstances() override { return 2; }
  } window(std::vector<int>{});
  const TValueScope<uint32_t> reopening(LoadSaveOptions.Flags, LoadSaveOptions.Flags | lfReopenDocs);
  OpenStartupDocuments({});
  // Stands for the session that the other window has stored. The placement is a path followed by
  // four lines that belong to it.
  ReloadOptions = {.DocsToReload = u"/ailleurs.rtf",
                   .ReloadDoc_ToActivate = u"/ailleurs.rtf",
                   .DocWndPlacement = "/ailleurs.rtf\r\n1\r\n2\r\n3\r\n4"};
  TSettingsStorage stored;
  WriteSession(stored, ReloadOptions);
  CreateDirectoryW(ExtractFilePath(GetSettingsFilePath()));
  stored.SaveToFile(GetSettingsFilePath());
  const std::u16string here = WriteFile("ici.rtf", "{\\rtf1 ici\\par}");
  // First with no file open here, then with one. Own files go before the other window's, and the
  // document to activate is the own one if there is one, so "/ailleurs.rtf" holds that place in
  // the first round.
  for (const std::u16string& own : {std::u16string(), here}) {
    if (!own.empty()) Documents.OpenFile(own);
    App->ProcessMessages();
    RememberSession();
    EXPECT_EQ(ReloadOptions.DocsToReload, own + (own.empty() ? u"" : u";") + u"/ailleurs.rtf");
    EXPECT_EQ(ReloadOptions.ReloadDoc_ToActivate, own.empty() ? u"/ailleurs.rtf" : own);
    EXPECT_TRUE(ReloadOptions.DocWndPlacement.ends_with("/ailleurs.rtf\r\n1\r\n2\r\n3\r\n4"));
  }
  // The file would otherwise be found by whatever reads the settings next.
  DeleteFileW(GetSettingsFilePath());
  ReloadOptions = {};
}

TEST_F(ShellTest, RecoveredDocumentNeverClosesUnasked) {
  Documents.NewDocument()->Do.TypeText(u"Sauvé");
  ASSERT_TRUE(TBackgroundWork::KeepForNextStart(*ActiveDocument()));
  Documents.CloseAll();
  TAnswers user({IDYES});
  OpenStartupDocuments({});
  TDoc& doc = *Documents.Docs[0];
  Wait(1000);
  EXPECT_FALSE(Documents.MayCloseAll());
  for (int i = 0; i < 2; i++) doc.ToggleHeaderFooterEditing();  // a step that is no change in other documents
  EXPECT_FALSE(Documents.MayCloseAll());
  // Undoing everything would make another document unchanged, but the recovered text was never
  // saved, so closing must still be refused.
  doc.UndoAll();
  EXPECT_FALSE(Documents.MayCloseAll());
}

TEST_F(ShellTest, OnlyNoPutsRecoveryCopiesAwayAndPrintingOffersNone) {
  Documents.NewDocument()->Do.TypeText(u"Sauvé");
  ASSERT_TRUE(TBackgroundWork::KeepForNextStart(*ActiveDocument()));
  Documents.CloseAll();
  std::vector<std::u16string> printed;
  // Replaces printing by noting the names, for as long as this test runs.
  const TValueScope print(CommandHost.Print, {[&](TDoc& doc) { printed.push_back(doc.FileName); }});
  const std::vector<std::u16string> files{WriteFile("un.txt", "1"), WriteFile("deux.txt", "2")};
  TAnswers user({IDNO});
  OpenStartupDocuments({.Files = files, .Mode = lmPrintFiles});
  EXPECT_EQ(printed, files);
  // The copy is still there, but a start for printing must not stop to ask about it. The answer No
  // is left for the ordinary start that follows.
  EXPECT_TRUE(user.Asked.empty());
  OpenStartupDocuments({});
  EXPECT_TRUE(ListFiles(GetAppFolder(RecoveryFolder)).empty());
  // No empties the recovery folder but doesn't destroy the text, which can be opened from the
  // backups.
  const std::vector<TBackup> backups = ListBackups();
  ASSERT_EQ(backups.size(), 1u);
  ASSERT_TRUE(Documents.OpenFile(backups[0].Path));
  EXPECT_EQ(TextOf(*ActiveDocument()), u"Sauvé ");
}

TEST_F(ShellTest, ReloadingReplacesTheDocumentOnlyWhenTheFileCanBeRead) {
  const std::u16string name = WriteFile("relu.rtf", "{\\rtf1 disque\\par}");
  ASSERT_TRUE(Documents.OpenFile(name));
  ActiveDocument()->Do.TypeText(u"écran ");
  // No keeps the typed text at the first opening. Yes and OK belong to the attempt that fails, one
  // for reloading and one for the error, and the last Yes to the reload that works.
  TAnswers user({IDNO, IDYES, IDOK, IDYES});
  EXPECT_TRUE(Documents.OpenFile(name));
  DeleteFileW(name);
  // A folder under the file's name exists but can't be read as a file, so the failure comes after
  // the user has agreed to reload. The open document must survive that.
  CreateDirectoryW(name);
  EXPECT_FALSE(Documents.OpenFile(name));
  EXPECT_EQ(TextOf(*ActiveDocument()), u"écran disque ");
  RemoveDirectoryW(name);
  WriteFile("relu.rtf", "{\\rtf1 neuf\\par}");
  EXPECT_TRUE(Documents.OpenFile(name));
  Wait();
  ASSERT_EQ(Documents.Docs.Count(), 1);
  EXPECT_EQ(TextOf(*ActiveDocument()), u"neuf ");
}

TEST_F(ShellTest, OpeningAgainShowsWhatAnotherProgramHasWritten) {
  const std::u16string name = WriteFile("collegue.rtf", "{\\rtf1 Titre\\par Reponse : OUI\\par}");
  ASSERT_TRUE(Documents.OpenFile(name));
  ActiveDocument()->SetCaretAt(1, 10);
  const TDoc* const before = ActiveDocument();
  ASSERT_TRUE(Documents.OpenFile(name));
  // With the file unchanged on disk the same document object stays. It is replaced only after
  // another program has written the file.
  EXPECT_EQ(ActiveDocument(), before);
  WriteFile("collegue.rtf", "{\\rtf1 Titre\\par Reponse : NON, merci\\par}");
  TAnswers user({IDNO});
  ASSERT_TRUE(Documents.OpenFile(name));
  Wait();
  EXPECT_TRUE(user.Asked.empty());
  ASSERT_EQ(Documents.Docs.Count(), 1);
  TDoc& doc = *ActiveDocument();
  EXPECT_EQ(doc.GetParTextWithLabel(1), u"Reponse : NON, merci");
  // The caret was put at 10, right after "Reponse : ", and has to be there after the reload too.
  // The typing below then lands before "NON".
  EXPECT_EQ(doc.Caret, (TDocPos{1, 10}));
  doc.Do.TypeText(u"bien ");
  WriteFile("collegue.rtf", "{\\rtf1 Autre\\par}");
  EXPECT_TRUE(Documents.OpenFile(name));
  // With changes on both sides the user is asked for the first time, and No keeps the text that
  // was typed here.
  ASSERT_EQ(user.Asked.size(), 1u);
  EXPECT_NE(user.Asked[0].find("une autre application"), std::string::npos);
  EXPECT_EQ(doc.GetParTextWithLabel(1), u"Reponse : bien NON, merci");
}

TEST_F(ShellTest, PictureThatCannotBeReadSaysSo) {
  TAnswers user({});
  EXPECT_FALSE(Documents.OpenFile(WriteFile("faux.png", "rien")));
  EXPECT_EQ(user.Asked.size(), 1u);
  EXPECT_TRUE(Documents.Docs.IsEmpty());
}

TEST_F(ShellTest, ProjectTakesOverADocumentThatIsOpen) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("commun.txt", "x")));
  TAnswers user({});
  EXPECT_FALSE(OpenProject(WriteFile("binaire.vdpr", "\1")));
  // The unreadable project may have put up a message, which must not count against the next one.
  user.Asked.clear();
  EXPECT_TRUE(OpenProject(WriteFile("commun.vdpr", "commun.txt")));
  // The streamed part is evaluated only when the check fails, so Asked[0] is not read from an
  // empty list.
  EXPECT_TRUE(user.Asked.empty()) << user.Asked[0];
  EXPECT_EQ(Documents.Docs.Count(), 1);
  SetProjectFile(u"");
}

TEST_F(ShellTest, ProjectLeavesTheClipNotesOpen) {
  ExecuteCommand(cmClipNotes);
  Documents.NewDocument();
  WriteFile("seul.rtf", "{\\rtf1 Un\\par}");
  ASSERT_TRUE(OpenProject(WriteFile("projet.vdpr", "seul.rtf")));
  // The clip notes count as a document, next to the one from the project. The empty new document
  // has made way.
  EXPECT_EQ(Documents.Docs.Count(), 2);
  EXPECT_TRUE(AreClipNotesOpen());
  SetProjectFile(u"");
}

TEST_F(ShellTest, ProjectKeepsWhatCouldNotBeOpenedAndWhatWasOnlyClosed) {
  WriteFile("ici.txt", "x");
  std::string lines = "ici.txt\r\n/media/clef/absent.txt";
  for (int i = 0; i < 100; i++) lines += "\r\n/media/clef/" + std::to_string(i) + ".txt";
  const std::u16string project = WriteFile("clef.vdpr", lines);
  // As many answers as the project has lines: one that exists, "absent.txt" and a hundred numbered
  // ones.
  TAnswers user(std::vector<int>(102, IDOK));
  ASSERT_TRUE(OpenProject(project));
  ASSERT_EQ(Documents.Docs.Count(), 1);
  const std::u16string here = Documents.Docs[0]->FileName;
  ASSERT_TRUE(SaveCurrentProject());
  const auto entriesIn = [&](const std::u16string& folder) {
    return ListProjectEntries(LoadFileBytes(project), folder, u"");
  };
  const auto entries = [&] { return entriesIn(ExtractFilePath(project)); };
  ASSERT_EQ(entries().size(), 102u);
  EXPECT_EQ(entries()[0].Path, here);
  // The entry is kept relative to the project's folder, so reading the same bytes for another
  // folder gives a path there.
  EXPECT_EQ(entriesIn(u"/media/copie/")[0].Path, u"/media/copie/ici.txt");  // a copy of the folder has its own
  EXPECT_EQ(entries()[1].Path, u"/media/clef/absent.txt");
  // Two entries come before the numbered ones, so 99 stands at 101 and the order is unchanged.
  EXPECT_EQ(entries()[101].Path, u"/media/clef/99.txt");
  // Having nothing open is not the same as having taken the documents out, so saving now must not
  // empty the project.
  Documents.CloseAll();
  ASSERT_TRUE(SaveCurrentProject());
  EXPECT_EQ(entries().size(), 102u);
  SetProjectFile(u"");
}

TEST_F(ShellTest, ProjectForgetsADeletedDocument) {
  WriteFile("efface.txt", "x");
  const std::u16string project = WriteFile("efface.vdpr", "/media/clef/absent.txt\r\n*efface.txt");
  // OK is for the message about the missing file, Yes for the deletion.
  TAnswers user({IDOK, IDYES});
  ASSERT_TRUE(OpenProject(project));
  ASSERT_TRUE(ExecuteCommand(cmCloseAndDelete));
  ASSERT_TRUE(SaveCurrentProject());
  // The deleted file loses its line, while the one that merely couldn't be found keeps its own.
  EXPECT_EQ(LoadFileBytes(project), "/media/clef/absent.txt");
  SetProjectFile(u"");
}

TEST_F(ShellTest, ProjectKeepsWhatAnotherMachineHasAdded) {
  for (const char* name : {"1.txt", "2.txt", "3.txt", "4.txt"}) WriteFile(name, "x");
  // The star marks the document that is active.
  const std::u16string project = WriteFile("commun.vdpr", "1.txt\r\n*2.txt");
  ASSERT_TRUE(OpenProject(project));
  const std::string theirs = "*3.txt\r\n1.txt\r\n2.txt";
  WriteFile("commun.vdpr", theirs);
  // Another active document is the sole difference here, and that is not enough to write over what
  // the other machine has stored.
  Documents.Activate(*Documents.Docs[0]);
  ASSERT_TRUE(SaveCurrentProject());
  EXPECT_EQ(LoadFileBytes(project), theirs) << "nothing has changed here";
  EXPECT_TRUE(IsProjectSaved());
  Documents.Unregister(*Documents.Docs[1]);
  ASSERT_TRUE(Documents.OpenFile(PathFromNative((Folder / "4.txt").string())));
  for (int saving = 0; saving < 2; saving++) {
    ASSERT_TRUE(SaveCurrentProject());
    // The file is merged with what changed here: 2 was closed and 4 opened, while 3 came from the
    // other machine and is kept although it isn't open. The second saving just moves the star to
    // 1.
    EXPECT_EQ(LoadFileBytes(project), saving == 0 ? "1.txt\r\n*4.txt\r\n3.txt" : "*1.txt\r\n4.txt\r\n3.txt");
    Documents.Activate(*Documents.Docs[0]);
  }
  SetProjectFile(u"");
}

// A link to another drive stands for a stick that is mounted there.
TEST_F(ShellTest, ProjectOnAStickThatIsGoneAsksOnlyForWhatWouldBeLost) {
  const std::u16string shared = CreatePrivateFolder(u"/dev/shm", u"VelTest");
  const std::filesystem::path stick = Folder / "stick";
  WriteFile("5.txt", "x");
  WriteFile("6.txt", "x");
  for (const bool folderLeft : {false, true}) {
    SCOPED_TRACE(folderLeft);
    std::filesystem::create_symlink(NativePath(shared), stick);
    // The documents are given by full paths outside the stick, so they stay within reach when it
    // goes.
    const std::string lines = (Folder / "5.txt").string() + "\r\n" + (Folder / "6.txt").string();
    const std::u16string project = WriteFile("stick/loin.vdpr", lines);
    ASSERT_TRUE(OpenProject(project));
    std::filesystem::remove(stick);
    // A mount point can stay behind as an ordinary empty folder. Writing the project into it would
    // seem to work but miss the stick.
    if (folderLeft) std::filesystem::create_directory(stick);
    // Retry and Cancel both go to the first saving that has something to lose, which then fails.
    // Ignore goes to the next, which reports success without writing the file.
    TAnswers user({IDRETRY, IDCANCEL, IDIGNORE});
    Documents.Activate(*Documents.Docs[0]);
    EXPECT_TRUE(SaveCurrentProject());
    // Just the active document has changed so far, and that is not worth a question.
    EXPECT_TRUE(user.Asked.empty());
    Documents.Unregister(*Documents.Docs[1]);
    EXPECT_FALSE(SaveCurrentProject());
    EXPECT_TRUE(SaveCurrentProject());
    ASSERT_EQ(user.Asked.size(), 3u);
    EXPECT_NE(user.Asked[0].find(" disque n'est pas là"), std::string::npos) << user.Asked[0];
    EXPECT_FALSE(GetFileInfo(project).Exists);
    std::filesystem::remove(stick);
    SetProjectFile(u"");
    Documents.CloseAll();
  }
  // This folder lies outside the test's own one, so it has to be removed separately.
  DeleteFolderTree(shared);
}

TEST_F(ShellTest, ProjectFindsItsDocumentsOnADriveThatIsMountedElsewhere) {
  std::filesystem::create_directory(Folder / "livre");
  const std::u16string drive = Folder.u16string(), chapter = WriteFile("livre/un.rtf", "");
  // The last argument is where the drive is mounted now. "/media/clef/livre/un.rtf" is found as
  // "livre/un.rtf" below it.
  const auto list = [&](const std::string& text) { return ListProjectEntries(text, drive + u"/", drive); };
  EXPECT_EQ(list("*/media/clef/livre/un.rtf")[0].Path, chapter);
  const std::vector<TProjectEntry> entries = list("/media/clef/livre/un.rtf\r\n/media/clef/absent.rtf");
  EXPECT_EQ(entries[0].Path, chapter);
  // A file that isn't on the drive either keeps the path as it was written.
  EXPECT_EQ(entries[1].Path, u"/media/clef/absent.rtf");
}

TEST_F(ShellTest, SecondStartHandsItsFilesOverUnlessADialogIsOpen) {
  // Under another name our own socket is that of another run.
  for (const auto& entry : std::filesystem::directory_iterator(Folder)) {
    const std::string name = entry.path().filename();
    // is_socket() follows links, so without the second check a link made in this loop could be
    // linked again.
    if (entry.is_socket() && !entry.is_symlink()) {
      // The part of the name from "@" on is kept and just the part before it differs.
      std::filesystem::create_symlink(entry, Folder / ("veltrano.0" + name.substr(name.find('@'))));
    }
  }
  EXPECT_EQ(Host().CountRunningInstances(), 2);
  const auto handOver = [&](const THandedFiles& request) {
    // The request has to wait for an answer from this thread, so it runs on another one while
    // messages are processed here. A direct call would leave nobody to answer.
    std::future<bool> taken = std::async(std::launch::async, HandOverFiles, request);
    while (taken.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) App->ProcessMessages();
    App->ProcessMessages();
    return taken.get();
  };
  int printed = 0;
  const TValueScope print(CommandHost.Print, {[&](TDoc&) { printed++; }});
  const std::u16string first = WriteFile("premier.txt", "1"), second = WriteFile("second.txt", "2");
  EXPECT_TRUE(handOver({{first}}));
  // The flag asks for printing. Both files are printed, but neither adds a document to the one
  // already open.
  EXPECT_TRUE(handOver({{first, second}, true}));
  EXPECT_EQ(printed, 2);
  ASSERT_EQ(Documents.Docs.Count(), 1);
  EXPECT_EQ(Documents.Docs[0]->FileName, first);
  // An open dialog disables its owner window, so this looks the same to a second start.
  EnableWindow(Form.GetHandle(), false);
  EXPECT_FALSE(handOver({{second}}));
  EnableWindow(Form.GetHandle(), true);
  // With another program folder set, the running instance no longer counts as one of its own, so
  // there is nobody to hand files to.
  KeepToOwnInstances(u"/media/clef/Veltrano/");
  EXPECT_FALSE(handOver({{second}}));
  EXPECT_EQ(Host().CountRunningInstances(), 1);
  KeepToOwnInstances({});
}

TEST_F(ShellTest, SavedClosedAndReopenedLooksTheSame) {
  TDoc& doc = *Documents.NewDocument();
  User.Type(u"Chère forêt,");
  Wait();
  doc.Select(0, 0, 0, 5);
  for (const int command : {cmBold, cmAlignCenter}) ExecuteCommand(command);  // bold, centred
  // 12 is the length of "Chère forêt,", so the new paragraph starts after the comma and doesn't
  // split the text.
  doc.SetCaretAt(0, 12, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmInsertParagraph);
  doc.Do.InsertTable(2, 3);
  doc.Do.TypeText(u"cellule");
  // A reopened document begins at the top, so the caret goes there before the first picture is
  // taken.
  doc.SetCaretAt(0, 0);
  const std::u16string name = (Folder / "lettre du jour.rtf").u16string();
  doc.SaveFile(name, dfRTF);
  const auto picture = [&] {
    Wait(1000);
    return TakeScreenshot(Documents.FormOf(*ActiveDocument()).GetHandle()).Pixels;
  };
  const std::vector<DWORD> before = picture();
  // Two blank windows would also be equal. More than 20 different pixel values show that something
  // has been drawn.
  ASSERT_GT(std::set(before.begin(), before.end()).size(), 20u);
  ExecuteCommand(cmClose);
  ASSERT_TRUE(Documents.OpenFile(name));
  EXPECT_TRUE(picture() == before);
}

TEST_F(ShellTest, NewDocumentHasTodaysFieldsAndNoChange) {
  const TDoc* made = Documents.NewDocument(
      -1, WriteFile("modele.rtf", "{\\rtf1{\\field{\\*\\fldinst DATE \\\\@ \"yyyy\"}{\\fldrslt 1999}}\\par}"));
  ASSERT_TRUE(made);
  // The template holds 1999 as the old result of its date field, so a text starting with "2" means
  // that the field was updated. That update must leave neither a change nor an undo step.
  EXPECT_TRUE(TextOf(*ActiveDocument()).starts_with(u"2"));
  EXPECT_FALSE(made->Modified || made->CanUndo());
  // Queued first, because the password dialog holds up NewDocument until it is closed.
  User.Later([&] { User.Key(VK_ESCAPE); });  // no password, no document
  EXPECT_FALSE(Documents.NewDocument(dfCOD));
  EXPECT_EQ(Documents.Docs.Count(), 1);
}

TEST_F(ShellTest, ClosingAProjectAsksAboutEveryModifiedDocument) {
  for (const char* name : {"p1.txt", "p2.txt"}) WriteFile(name, "x");
  ASSERT_TRUE(OpenProject(WriteFile("deux.vdpr", "p1.txt\np2.txt")));
  for (TDoc* doc : Documents.Docs) doc->Do.TypeText(u"y");
  const auto close = [&](std::vector<int> answers) {
    TAnswers user(std::move(answers));
    // The question about the project is a dialog that takes keys, so it uses up none of the
    // answers and isn't counted in Asked.
    User.Later([&] { User.Key('N', KeyModifiers::Alt); });  // the project itself is not to be saved
    ExecuteCommand(cmCloseProject);
    Wait();
    return user.Asked.size();
  };
  // Cancel at the second document calls off the whole closing, so the first one stays open too,
  // although its answer was No.
  EXPECT_EQ(close({IDNO, IDCANCEL}), 2u);
  EXPECT_EQ(Documents.Docs.Count(), 2);
  EXPECT_EQ(close({IDNO, IDNO}), 2u);
  EXPECT_TRUE(Documents.Docs.IsEmpty());
  EXPECT_TRUE(GetProjectFile().empty());
}
