// Saving as the user meets it: names, questions, templates, favourites.
#include "commands/Commands.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/files/Backups.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "shell/Startup.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/SaveCommands.h"
#include "shell/documents/SaveCopies.h"
#include "shell/documents/Templates.h"
#include "shell/window/BackgroundWork.h"
#include "tests/shell/ShellTest.h"
#include "ui/FileCommandIds.h"

namespace {

// Saving runs through real dialogs, which hold up the call that opens them. Steps are therefore
// queued before the call, in the order of the dialogs. A step whose last key opens a further
// dialog must queue the step for that one before it presses the key. Message boxes do not come
// this way: a TAnswers object answers them from its list and keeps their texts in Asked.
class SavingTest : public ShellTest {
 protected:
  void TearDown() override {
    ShellTest::TearDown();
    // The options are global and outlive the test, so an encoding chosen in one test would
    // otherwise reach the next.
    LoadSaveOptions.TxtEncoding = -1;
  }
  // Does something to the next dialog, once it is there.
  void InDialog(std::function<void()> work) { User.Later(std::move(work)); }
  // Return confirms the name at once, so a question that follows it needs a step of its own,
  // queued after this one.
  void NameFile(const std::u16string& name) {
    InDialog([=, this] {
      User.Type(name);
      User.Key(VK_RETURN);
    });
  }
  TDoc& Open(const std::string& name, std::string_view bytes) {
    EXPECT_TRUE(Documents.OpenFile(WriteFile(name, bytes)));
    App->ProcessMessages();
    return *Documents.Docs.Last();
  }
  void TickMoving() {
    TList<TWinControl*> controls;
    // The cast to a reference throws if the active window is not a form, so this may run only
    // while the dialog is up. The box is found by its exact caption; without a match nothing is
    // clicked.
    dynamic_cast<TForm&>(*FindControl(GetActiveWindow())).GetTabOrderList(controls);
    for (TWinControl* control : controls)
      if (control->GetCaption() == "Déplacer le fichier") User.Click(control->GetHandle());
  }
  // In the dialog of "Enregistrer sous", which comes next.
  void MoveAndEncrypt(
      const std::u16string& name, const std::function<void()>& meanwhile = [] {}) {
    InDialog([=, this] {
      User.Type(name);
      TickMoving();
      // Queued before Return is pressed below, because that key opens the dialog for the password.
      // The password is typed twice, with Tab in between. What is passed as meanwhile runs after
      // the name is accepted and before the password is, so it can change the disk in the middle
      // of the save.
      InDialog([=, this] {
        meanwhile();
        User.Type(u"sésame");
        User.Key(VK_TAB);
        User.Type(u"sésame");
        User.Key(VK_RETURN);
      });
      User.Key(VK_RETURN);
    });
  }
  static std::u16string PathOf(const std::string& name) { return PathFromNative((Folder / name).string()); }
};

TEST_F(SavingTest, ADocumentWithoutAFileAsksForOne) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"Bonjour");
  // Leaving the dialog must change nothing: the document stays modified and untitled.
  InDialog([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_TRUE(doc.Modified && doc.StateFlags[sfUntitled]);
  // The list is keyed by file name, so the entry has to follow the document from its provisional
  // name to lettre.rtf.
  EbookMetaList[doc.FileName] = "a title";  // it was exported already
  NameFile(PathOf("lettre"));
  ASSERT_TRUE(SaveDocument(doc, skSave));
  EXPECT_EQ(doc.FileName, PathOf("lettre.rtf"));
  EXPECT_EQ(EbookMetaList[doc.FileName], "a title");
  // Only saves that succeed are counted: the cancelled one left no trace, so this is 1 and the
  // next is 2.
  EXPECT_EQ(doc.Props.Auto.Revision, 1);
  doc.Do.TypeText(u"!");
  ASSERT_TRUE(SaveDocument(doc, skSave));
  EXPECT_EQ(doc.Props.Auto.Revision, 2);
  EXPECT_NE(LoadFileBytes(doc.FileName).find("Bonjour!"), std::string::npos);
}

TEST_F(SavingTest, AnotherNameIsProposedInTheFolderOfTheDocument) {
  std::filesystem::create_directory(Folder / "projet");
  TDoc& opened = Open("projet/a.rtf", "{\\rtf1 a\\par}");
  for (const auto& [doc, saved] : {std::pair(&opened, "projet/b.rtf"), {Documents.NewDocument(), "b.rtf"}}) {
    // Set again in each turn, so that both documents start from the same remembered folder. The
    // opened one must still propose its own folder, projet, while the new one has none and takes
    // the remembered one.
    RememberFolder(DocumentFolderSlot, PathOf(""));
    NameFile(u"b");
    ASSERT_TRUE(SaveDocument(*doc, skSaveAs));
    EXPECT_EQ(WideToUtf8(doc->FileName), WideToUtf8(PathOf(saved)));
  }
}

TEST_F(SavingTest, ATextThatBecomesADocumentIsShownOnPages) {
  GlobalOptions.ViewModeTXT = vmDraftNoLayout;
  TDoc& doc = Open("liste.txt", "abc");
  ASSERT_EQ(doc.ViewMode, vmDraftNoLayout);
  NameFile(PathOf("liste.rtf"));
  ASSERT_TRUE(SaveDocument(doc, skSaveAs));
  // As text it was opened in the draft view; with the new format the view has to change too.
  EXPECT_EQ(doc.ViewMode, vmPageLayout);
}

TEST_F(SavingTest, SavingAllShowsEachDocumentThatNeedsAName) {
  const std::u16string folder = GetUserFolder(TUserFolder::Cache);  // where new documents go by now
  std::filesystem::create_directories(NativePath(folder));
  RememberFolder(DocumentFolderSlot, folder + u"/");
  for (int i = 0; i < 3; i++) Documents.NewDocument()->Do.TypeText(u"Bonjour");
  const TList<TDoc*> docs = Documents.Docs;
  App->ProcessMessages();
  // The middle document is active, so the check at the end can tell that the command came back to
  // it and did not stay with the first or last.
  Documents.Activate(*docs[1]);
  // Queues one step for each document. Each checks that the document being asked about is the one
  // on the screen, else the user would name one without seeing it.
  for (TDoc* doc : docs) {
    InDialog([=, this, name = PathOf("tout" + std::to_string(docs.IndexOf(doc)))] {
      EXPECT_EQ(ActiveDocument(), doc);
      EXPECT_EQ(WideToUtf8(GetWindowTextW(GetActiveWindow())), "Enregistrer sous");
      User.Type(name);
      User.Key(VK_RETURN);
    });
  }
  ASSERT_TRUE(ExecuteCommand(cmSaveAll));
  for (TDoc* doc : docs) EXPECT_FALSE(doc->Modified);
  EXPECT_EQ(ActiveDocument(), docs[1]);
  // Later tests share the remembered folder and expect it to be that of the tests.
  RememberFolder(DocumentFolderSlot, PathOf(""));
}

TEST_F(SavingTest, OnlyAnEndingThatIsWrittenCountsAsOne) {
  // ".Durand" and ".png" are no endings of documents, so they stay part of the name and .rtf is
  // added. A lone dot at the end is dropped. ".DOC" is known in spite of its capitals and stays as
  // typed.
  for (const auto& [typed, saved] : {std::pair("Lettre à M.Durand", "Lettre à M.Durand.rtf"),
                                     {"c.", "c.rtf"},
                                     {"image.png", "image.png.rtf"},
                                     {"copie.DOC", "copie.DOC"}}) {
    TDoc& doc = *Documents.NewDocument();
    NameFile(PathOf(typed));
    ASSERT_TRUE(SaveDocument(doc, skSave));
    EXPECT_EQ(WideToUtf8(ExtractFileName(doc.FileName)), saved);
  }
  // The proposed name must keep ".95", which belongs to a date: cut off as an ending, it would
  // leave "PV 12.4".
  TDoc& old = Open("PV 12.4.95", "{\\rtf1 a\\par}");
  InDialog([&] { User.Key(VK_RETURN); });  // the name is proposed
  ASSERT_TRUE(SaveDocument(old, skSaveAs));
  EXPECT_EQ(WideToUtf8(ExtractFileName(old.FileName)), "PV 12.4.95.rtf");
  // None of these names can be used for saving. For the first three a message box says why, and
  // the text beside the name must occur in it. The name of 300 characters is too long for a file;
  // there the dialog warns by itself, so nothing is asked and a second Escape is needed.
  const std::pair<std::u16string, const char*> cases[] = {{PathOf("a.odt"), "OpenDocument"},
                                                          {PathOf("b.html"), "page Web"},
                                                          {PathOf("c.mobi"), "au format \"MOBI\""},
                                                          {PathOf(std::string(300, 'x')), ""}};
  for (const auto& [name, said] : cases) {
    TAnswers user({IDOK});
    NameFile(name);
    InDialog([&] { User.Key(VK_ESCAPE); });
    if (name.size() > 250) InDialog([&] { User.Key(VK_ESCAPE); });  // the warning is a box of its own
    EXPECT_FALSE(SaveDocument(*Documents.NewDocument(), skSave)) << WideToUtf8(name);
    EXPECT_EQ(user.Asked.size(), name.size() > 250 ? 0u : 1u) << WideToUtf8(name);
    EXPECT_TRUE(user.Asked.empty() || user.Asked[0].find(said) != std::string::npos) << user.Asked[0];
  }
}

TEST_F(SavingTest, APdfIsForOthersAndTheDocumentStillToBeSaved) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"Bonjour");
  NameFile(PathOf("lettre.pdf"));
  // False although the file is written: a PDF does not hold the document, which must still count
  // as unsaved, or closing it would lose the text.
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_TRUE(doc.Modified && doc.StateFlags[sfUntitled]);
  EXPECT_TRUE(LoadFileBytes(PathOf("lettre.pdf")).starts_with("%PDF-"));

  doc.Do.TypeText(u"\rmasqué");
  // An outline level makes the first paragraph a heading, so that the second can be folded away
  // under it. A PDF made now would lack that text, which is why a further dialog comes up.
  doc.Do.FormatParagraphs(doc.GetParRange(0), {{ppOutlineLevel, 0}});
  doc.ToggleCollapse(0);
  ASSERT_FALSE(doc.GetCollapsedRanges().empty());
  NameFile(PathOf("entier.pdf"));
  InDialog([&] { User.Key(VK_RETURN); });  // opens the heading
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_TRUE(doc.GetCollapsedRanges().empty());
}

TEST_F(SavingTest, ALetterDoesNotReplaceItsLetterheadUnasked) {
  // The question about the templates folder goes on to Before and not to TAnswers, because this
  // test needs the true answer for the path.
  struct TUser : TAnswers {
    using TAnswers::TAnswers;
    bool IsInTemplatesFolder(std::u16string_view name) override { return Before.IsInTemplatesFolder(name); }
  };
  ASSERT_TRUE(CreateTemplatesFolder());
  const std::u16string name = GetTemplatesFolder() + u"Papier.rtf";
  SaveFileBytes(name, "{\\rtf1 en-t\\'eate\\par}");
  const std::string before = LoadFileBytes(name);
  ASSERT_TRUE(Documents.OpenFile(name));
  App->ProcessMessages();
  TDoc& doc = *Documents.Docs.Last();
  doc.Do.TypeText(u"Madame,");
  // No is for the first document, which then asks for a name and leaves the letterhead as it was.
  // Yes is for the second, which replaces it.
  TUser user({IDNO, IDYES});
  NameFile(PathOf("courrier"));
  ASSERT_TRUE(SaveDocument(doc, skSave));
  EXPECT_EQ(doc.FileName, PathOf("courrier.rtf"));
  EXPECT_EQ(LoadFileBytes(name), before);

  ASSERT_TRUE(Documents.OpenFile(name));
  App->ProcessMessages();
  // Two saves but one question: once the user has agreed, the same document does not ask again.
  // With the one from the first half that makes two.
  for (int i = 0; i < 2; i++) {
    Documents.Docs.Last()->Do.TypeText(u"x");
    ASSERT_TRUE(SaveDocument(*Documents.Docs.Last(), skSave));
  }
  EXPECT_NE(LoadFileBytes(name), before);
  EXPECT_EQ(user.Asked.size(), 2u);
  // The templates folder is shared by the tests of the suite, so the file must not stay.
  DeleteFileW(name);
}

TEST_F(SavingTest, PlainTextAsksAboutWhatItWouldLose) {
  TDoc& doc = Open("notes.txt", "abc");
  // Windows-1252 has no place for the character typed next, and plain text has none for a note.
  // Each loss gets its own question.
  doc.TextCodec = tcWindows1252;
  doc.Do.TypeText(u"\u4E2D");
  doc.Do.InsertNote(false);
  {
    // Agrees to lose the note but cancels at the character. Neither the file nor the document's
    // encoding may have changed by then.
    TAnswers user({IDYES, IDCANCEL});
    EXPECT_FALSE(SaveDocument(doc, skSave));
    ASSERT_EQ(user.Asked.size(), 2u);
    EXPECT_NE(user.Asked[0].find("les notes"), std::string::npos);
    EXPECT_NE(user.Asked[1].find("\u4E2D"), std::string::npos);
    EXPECT_EQ(LoadFileBytes(doc.FileName), "abc");
    EXPECT_EQ(doc.TextCodec, tcWindows1252);
  }
  TAnswers user({IDYES, IDYES});
  ASSERT_TRUE(SaveDocument(doc, skSave));
  // After the second Yes the character is there in UTF-8, at the start where the caret stood, and
  // the note is gone.
  EXPECT_EQ(LoadFileBytes(doc.FileName), "\u4E2Dabc");
}

TEST_F(SavingTest, WhatTheDocumentHasLostIsNamedUnderAnyName) {
  for (const TSaveKind kind : {skSave, skSaveAs}) {
    // OK answers the notice on opening, Cancel the question on saving. That one must come under a
    // new name too, since the copy would lack the form field just the same.
    TAnswers user({IDOK, IDCANCEL});
    TDoc& doc = Open("demande.rtf", "{\\rtf1 a{\\*\\formfield x}\\par}");
    doc.Do.TypeText(u"b");
    if (kind == skSaveAs) NameFile(PathOf("réponse"));
    EXPECT_FALSE(SaveDocument(doc, kind));
    ASSERT_EQ(user.Asked.size(), 2u);
    EXPECT_NE(user.Asked[1].find("champs de formulaire"), std::string::npos) << user.Asked[1];
    // A modified document would make CloseAll ask whether to save it. After the call doc is no
    // longer valid.
    doc.Modified = false;
    Documents.CloseAll();
  }
}

TEST_F(SavingTest, AFileThatAnotherProgramChangedIsNotReplacedUnasked) {
  TDoc& doc = Open("change.rtf", "{\\rtf1 a\\par}");
  // Taken away and brought back it is another file for the system, but not for the user.
  const std::filesystem::path file = Folder / "change.rtf", stick = Folder / "stick.rtf";
  // The copy gets the same content and time and then takes the place of the file. Only its
  // identity on the disk differs, and that alone must raise no question.
  std::filesystem::copy_file(file, stick);
  std::filesystem::last_write_time(stick, std::filesystem::last_write_time(file));
  std::filesystem::rename(stick, file);
  doc.Do.TypeText(u"x");
  // Had the first save asked, this Cancel would have made it fail. It is left over for the second
  // save, which has to ask.
  TAnswers user({IDCANCEL});
  EXPECT_TRUE(SaveDocument(doc, skSave));
  EXPECT_TRUE(user.Asked.empty());

  doc.Do.TypeText(u"x");
  WriteFile("change.rtf", "{\\rtf1 autre\\par}");
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_EQ(LoadFileBytes(doc.FileName), "{\\rtf1 autre\\par}");
}

TEST_F(SavingTest, AStickThatComesBackChangedIsNotWrittenOverUnasked) {
  struct TUser : TAnswers {
    using TAnswers::TAnswers;
    int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
      // When the first message comes up, saying that the folder is missing, the stick returns with
      // another content. Retry thus finds the file but must notice the change. The condition keeps
      // this to the first message, as the folder can be renamed back only once.
      if (Asked.empty()) {
        std::filesystem::rename(Folder / "parti", Folder / "stick");
        WriteFile("stick/journal.rtf", "{\\rtf1 autre\\par}");
      }
      return TAnswers::ShowMessageBox(text, kind, buttons);
    }
  };
  std::filesystem::create_directory(Folder / "stick");
  TDoc& doc = Open("stick/journal.rtf", "{\\rtf1 a\\par}");
  // The renamed folder stands for a stick that was pulled out.
  std::filesystem::rename(Folder / "stick", Folder / "parti");
  doc.Do.TypeText(u"x");
  TUser user({IDRETRY, IDCANCEL});
  EXPECT_FALSE(SaveDocument(doc, skSave));
  ASSERT_EQ(user.Asked.size(), 2u);
  EXPECT_NE(user.Asked[1].find("a été modifié"), std::string::npos) << user.Asked[1];
  EXPECT_EQ(LoadFileBytes(doc.FileName), "{\\rtf1 autre\\par}");
}

TEST_F(SavingTest, ARecoveredDocumentDropsNoChangesOfOthersUnasked) {
  for (const bool changed : {false, true}) {
    SCOPED_TRACE(changed);
    TDoc& lost = Open("journal.rtf", "{\\rtf1 a\\par}");
    lost.Do.TypeText(u"x");
    ASSERT_TRUE(TBackgroundWork::KeepForNextStart(lost));
    Documents.CloseAll();
    if (changed) WriteFile("journal.rtf", "{\\rtf1 autre\\par}");
    // Yes is for the first question, which comes in both cases. Cancel is used only if the file
    // has changed since.
    TAnswers user({IDYES, IDCANCEL});
    OpenStartupDocuments({});
    // Queued after the start, so that the keys reach the dialog for saving. The proposed name is
    // that of the existing file, so accepting it opens the inner question, where Left moves to the
    // other button.
    InDialog([&] {
      InDialog([&] {  // whether to replace the file
        User.Key(VK_LEFT);
        User.Key(VK_RETURN);
      });
      User.Key(VK_RETURN);
    });
    // The save succeeds exactly when the file was not changed: the two values must differ in both
    // turns.
    EXPECT_NE(SaveDocument(*Documents.Docs.Last(), skSave), changed);
    ASSERT_EQ(user.Asked.size(), changed ? 2u : 1u);
    EXPECT_TRUE(!changed || user.Asked[1].find("a été modifié") != std::string::npos) << user.Asked[1];
    Documents.CloseAll();
  }
}

TEST_F(SavingTest, TheEmptyFolderOfAStickThatIsGoneGetsNoFile) {
  TDoc& doc = Open("parti.rtf", "{\\rtf1 a\\par}");
  // The stamp now names another device than the one the folder lies on, as when a stick is gone
  // and its empty folder remains. The missing file alone would not tell that.
  doc.FileStamp.Device++;
  DeleteFileW(doc.FileName);
  doc.Do.TypeText(u"x");
  // Nothing has come back after Retry, so the same question must come a second time and the folder
  // stay empty.
  TAnswers user({IDRETRY, IDCANCEL});
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_EQ(user.Asked.size(), 2u);
  EXPECT_FALSE(GetFileInfo(doc.FileName).Exists);
}

TEST_F(SavingTest, AsksBeforeTheOriginalLosesWhatTheDocumentCantHold) {
  // The object in this file can't be kept. Saving over the original or moving it would lose the
  // object for good, so both ask. A copy leaves the original alone and asks nothing.
  const struct {
    TSaveKind Kind;
    bool Moves;
    size_t Questions;
  } cases[] = {{skSave, false, 1}, {skSaveAs, false, 0}, {skSaveAs, true, 1}};
  for (const auto& [kind, moves, questions] : cases) {
    TDoc& doc = Open("objet.rtf", "{\\rtf1 a{\\object{\\result b}}\\par}");
    doc.Do.TypeText(u"x");
    TAnswers user({IDCANCEL});
    if (kind == skSaveAs) {
      InDialog([&] {
        User.Type(PathOf("copie.rtf"));
        if (moves) TickMoving();
        User.Key(VK_RETURN);
      });
    }
    // The only answer is Cancel, so a save gets through exactly where no question comes.
    EXPECT_EQ(SaveDocument(doc, kind), questions == 0);
    EXPECT_EQ(user.Asked.size(), questions) << kind << moves;
    doc.Modified = false;
    Documents.CloseAll();
    // Else the next turn would meet this file and be asked about replacing it.
    DeleteFileW(PathOf("copie.rtf"));
  }
}

TEST_F(SavingTest, AFileThatAnotherProgramChangedIsNotMovedUnasked) {
  const std::string other = "{\\rtf1 autre\\par}";
  for (const bool typed : {false, true}) {
    // Cancel leaves all as it was. No saves under the new name and lets the changed file stay. Yes
    // also removes it, so that only the new one exists.
    for (const int answer : {IDCANCEL, IDNO, IDYES}) {
      SCOPED_TRACE(std::to_string(typed) + " " + std::to_string(answer));
      TDoc& doc = Open("ici.rtf", "{\\rtf1 mien\\par}");
      // Even a document without changes can't simply have its file renamed: the file now holds the
      // text of the other program, while the new one must hold "mien" from the document.
      if (typed) doc.Do.TypeText(u"x");
      WriteFile("ici.rtf", other);
      TAnswers user({answer});
      InDialog([&] {
        User.Type(PathOf("ailleurs.rtf"));
        TickMoving();
        User.Key(VK_RETURN);
      });
      EXPECT_EQ(SaveDocument(doc, skSaveAs), answer != IDCANCEL);
      EXPECT_EQ(user.Asked.size(), 1u);
      const bool here = GetFileInfo(PathOf("ici.rtf")).Exists, there = GetFileInfo(PathOf("ailleurs.rtf")).Exists;
      EXPECT_EQ(here, answer != IDYES);
      EXPECT_EQ(there, answer != IDCANCEL);
      EXPECT_TRUE(!here || LoadFileBytes(PathOf("ici.rtf")) == other);
      EXPECT_TRUE(!there || LoadFileBytes(PathOf("ailleurs.rtf")).find("mien") != std::string::npos);
      doc.Modified = false;
      Documents.CloseAll();
      DeleteFileW(PathOf("ailleurs.rtf"));
    }
  }
}

TEST_F(SavingTest, AFileThatCantBeMovedStaysAndTheUserLearnsWhy) {
  TDoc& doc = Open("reste.rtf", "{\\rtf1 a\\par}");
  TAnswers user({IDOK});
  // The message comes first and EAbort then ends the command, so the caller has nothing more to
  // report. File and stamp must still agree, or the next save would suspect a change.
  EXPECT_THROW(doc.MoveFile(PathOf("parti/reste.rtf")), EAbort);
  ASSERT_EQ(user.Asked.size(), 1u);
  EXPECT_NE(user.Asked[0].find("Son dossier n'existe plus"), std::string::npos) << user.Asked[0];
  EXPECT_TRUE(GetFileInfo(PathOf("reste.rtf")).SameAs(doc.FileStamp));
}

TEST_F(SavingTest, ADocumentThatBecomesSecretLeavesNoReadableBackup) {
  std::filesystem::create_directory(Folder / "autre");
  // Backups are found by the name of the file, without its folder. Once the recent files include
  // another intime.rtf, they could be that one's, so the user is asked before they are deleted.
  // With 0 there is no namesake, and they go without a question.
  for (const int answer : {0, IDNO, IDYES}) {  // about a namesake's backups, when there is one
    SCOPED_TRACE(answer);
    if (answer != 0) RecentDocsList.AddToTop(WriteFile("autre/intime.rtf", "{\\rtf1 b\\par}"));
    TDoc& doc = Open("intime.rtf", "{\\rtf1 secret\\par}");
    // Makes sure that there is a readable backup to be removed.
    ASSERT_TRUE(ExecuteCommand(cmCreateBackup));
    TAnswers user({answer});
    MoveAndEncrypt(PathOf("intime.cod"));
    ASSERT_TRUE(SaveDocument(doc, skSaveAs));
    EXPECT_EQ(doc.Format, dfCOD);
    EXPECT_FALSE(GetFileInfo(PathOf("intime.rtf")).Exists);
    // The readable file is gone, so its name must leave the recent files as well.
    EXPECT_LT(RecentDocsList.IndexOfW(PathOf("intime.rtf")), 0);
    EXPECT_EQ(user.Asked.size(), answer != 0 ? 1u : 0u);
    // Only No keeps the backups.
    EXPECT_EQ(std::ranges::count(ListBackups(), u"intime.rtf", &TBackup::Name) > 0, answer == IDNO);
    Documents.CloseAll();
    DeleteFileW(PathOf("intime.cod"));
  }
}

TEST_F(SavingTest, ANewDocumentThatIsSavedAsASecretLeavesNoReadableBackup) {
  ASSERT_TRUE(ExecuteCommand(cmNew));
  TDoc& doc = *Documents.Active;
  doc.Do.TypeText(u"secret");
  ASSERT_TRUE(ExecuteCommand(cmCreateBackup));
  ASSERT_EQ(ListBackups().size(), 1u);
  // Builds a second backup that has the name of the untitled document but an earlier date in its
  // file name. Two days old, it comes from before this document and is not its secret, so only the
  // fresh backup may disappear.
  const std::u16string earlier =
      ExtractFilePath(ListBackups()[0].Path) + ChangeFileExt(ListBackups()[0].Name, u" 24-03-05 1407.rtf");
  SaveFileBytes(earlier, "{\\rtf1 autre\\par}");
  std::filesystem::last_write_time(NativePath(earlier),
                                   std::filesystem::file_time_type::clock::now() - std::chrono::hours(48));
  MoveAndEncrypt(PathOf("intime.cod"));
  ASSERT_TRUE(SaveDocument(doc, skSave));
  EXPECT_EQ(doc.Format, dfCOD);
  ASSERT_EQ(ListBackups().size(), 1u);
  EXPECT_EQ(ListBackups()[0].Path, earlier);
}

TEST_F(SavingTest, AReadableCopyOfASecretHasNoBackupsWhileThatExists) {
  std::filesystem::create_directory(Folder / "autre");
  TDoc& doc = Open("journal.rtf", "{\\rtf1 secret\\par}");
  MoveAndEncrypt(PathOf("journal.cod"));
  ASSERT_TRUE(SaveDocument(doc, skSaveAs));
  // Yes agrees to write the encrypted text in readable form.
  TAnswers user({IDYES});
  NameFile(PathOf("autre/lisible.rtf"));
  ASSERT_TRUE(SaveDocument(doc, skSaveAs));
  ASSERT_EQ(doc.Format, dfRTF);
  // The order matters: the encrypted file is deleted in the second turn and does not come back.
  // While it exists, a backup of the readable copy would give away what it protects.
  for (const bool exists : {true, false}) {
    if (!exists) DeleteFileW(PathOf("journal.cod"));
    doc.Do.TypeText(u"x");
    // Both calls report success even when they make no backup, so only the list of backups can
    // tell the difference.
    EXPECT_TRUE(BackupUnsavedDocument(doc));
    EXPECT_TRUE(BackupDocumentFile(doc, {}, buAtOnce));
    EXPECT_EQ(std::ranges::count(ListBackups(), u"lisible.rtf", &TBackup::Name) > 0, !exists);
  }
}

TEST_F(SavingTest, AReadableFileThatStaysOnAStickIsNamed) {
  std::filesystem::create_directory(Folder / "clef");
  TDoc& doc = Open("clef/carnet.rtf", "{\\rtf1 secret\\par}");
  TAnswers user({IDOK});
  // The folder goes away while the password is being typed. The encrypted file can be written, but
  // the readable original is out of reach and can't be deleted, so the message must give its path.
  MoveAndEncrypt(PathOf("carnet.cod"), [] { std::filesystem::rename(Folder / "clef", Folder / "partie"); });
  ASSERT_TRUE(SaveDocument(doc, skSaveAs));
  ASSERT_EQ(user.Asked.size(), 1u);
  EXPECT_NE(user.Asked[0].find("clef/carnet.rtf\" n'a pas pu être supprimé"), std::string::npos) << user.Asked[0];
  EXPECT_EQ(std::ranges::count(ListBackups(), u"carnet.rtf", &TBackup::Name), 0);
}

// A link to another drive stands for a stick that is mounted there; its folder stays when it is pulled out.
TEST_F(SavingTest, NothingIsWrittenIntoTheEmptyFolderOfAStick) {
  // The folder has to lie on another file system than the temporary one, because the device is
  // what tells a stick from the empty folder it leaves.
  const std::u16string shared = CreatePrivateFolder(u"/dev/shm", u"VelTest");
  const std::filesystem::path stick = Folder / "prise";
  std::filesystem::create_symlink(NativePath(shared), stick);
  TDoc& doc = Open("prise/carnet.rtf", "{\\rtf1 soir\\par}");
  std::filesystem::remove(stick);
  // An ordinary folder takes the place of the link, as when a stick is pulled out. The path of the
  // document is still valid, but leads to the wrong device.
  std::filesystem::create_directory(stick);
  for (const TSaveKind kind : {skSave, skSaveAs}) {
    TAnswers user({IDCANCEL});
    // Choosing the same path again under "Enregistrer sous" must be no way round the question.
    if (kind == skSaveAs) NameFile(doc.FileName);
    EXPECT_FALSE(SaveDocument(doc, kind));
    EXPECT_EQ(user.Asked.size(), 1u) << kind;
    EXPECT_TRUE(std::filesystem::is_empty(stick)) << kind;
  }
  // It lies outside Folder, so the end of the suite would not remove it.
  DeleteFolderTree(shared);
}

TEST_F(SavingTest, ASelectionBecomesADocumentWithItsOwnTitle) {
  TDoc& doc = Open("tout.rtf", "{\\rtf1{\\info{\\title Tout}}Avant. Le {\\b milieu}. Encore. Fin\\par}");
  // Both ends are included: 7 is the L of "Le" and 25 the space after "Encore.", which makes 19
  // characters.
  doc.Selection = MakeParFragment(0, 7, 25);
  NameFile(PathOf("partie.rtf"));
  ASSERT_TRUE(SaveSelection(doc));
  TDoc part;
  ASSERT_TRUE(part.LoadFile(PathOf("partie.rtf")));
  EXPECT_EQ(TextOf(part), u"Le milieu. Encore. ");
  // The title is taken from the first sentence of the selection, without its full stop; that of
  // the whole document would be wrong for a part.
  EXPECT_EQ(part.Props.Title, u"Le milieu");
  EXPECT_EQ(doc.Props.Title, u"Tout");
  EXPECT_EQ(doc.FileName, PathOf("tout.rtf"));
}

TEST_F(SavingTest, ATemplateCountsAsItIsOnTheScreenAndAMissingOneIsReplaced) {
  EnsureTemplateFiles();
  ASSERT_TRUE(Documents.OpenFile(GetTemplatesFolder() + u"Normal.rtf"));
  // The template is changed but not saved, so the new document can have this text only from the
  // open one.
  Documents.Docs.Last()->Do.TypeText(u"Madame,");
  EXPECT_EQ(TextOf(*Documents.NewDocument()), u"Madame, ");
  TAnswers user({IDOK});
  // No such template exists: after one message the document is made from the default one.
  EXPECT_EQ(TextOf(*Documents.NewDocument(-1, u"Absent.rtf")), u"Madame, ");
  EXPECT_EQ(user.Asked.size(), 1u);
}

TEST_F(SavingTest, TheDefaultTemplateTakesAChange) {
  // Starts without any templates, so the change has to work where no file for the default one
  // exists yet.
  DeleteFolderTree(GetTemplatesFolder());
  TAnswers user({IDYES});
  ChangeDefaultTemplate("Centrer ?", [](TDoc& doc) { doc.Do.FormatParagraphs(TParFormat{{ppAlignment, paCenter}}); });
  EXPECT_EQ(Documents.NewDocument()->Pars[0]->Format[ppAlignment], paCenter);
  // Else the documents of later tests would be centred too.
  DeleteFolderTree(GetTemplatesFolder());
}

TEST_F(SavingTest, TheClipNotesAreSavedInTheirOwnFile) {
  TDoc& notes = *GetClipNotesBank().Doc;
  notes.Do.TypeText(u"retenir");
  // No step is queued for a dialog: the notes have a fixed file and must not ask for a name.
  ASSERT_TRUE(SaveDocument(notes, skSave));
  EXPECT_FALSE(notes.Modified);
  EXPECT_NE(LoadFileBytes(GetClipNotesFilePath()).find("retenir"), std::string::npos);
  DeleteFileW(GetClipNotesFilePath());
}

TEST_F(SavingTest, BackupFavouriteAndDeletionByCommand) {
  TDoc& doc = Open("fugace.rtf", "{\\rtf1 a\\par}");
  // Copied, because the document is gone after cmCloseAndDelete while its name is still needed.
  const std::u16string name = doc.FileName;
  doc.Do.TypeText(u"pas encore enregistr");
  ASSERT_TRUE(ExecuteCommand(cmCreateBackup));
  const std::vector<TBackup> backups = ListBackups();
  const auto backup = std::ranges::find(backups, u"fugace.rtf", &TBackup::Name);
  ASSERT_NE(backup, backups.end());
  // The backup holds the text on the screen, which the file itself does not have yet.
  EXPECT_NE(LoadFileBytes(backup->Path).find("pas encore"), std::string::npos);
  // The second time must not add another shortcut to the same file.
  for (int i = 0; i < 2; i++) ASSERT_TRUE(ExecuteCommand(cmAddFavorite));
  ASSERT_EQ(ListFiles(FavoritesFolder()).size(), 1u);
  EXPECT_EQ(ResolveShortcut(ListFiles(FavoritesFolder())[0]), name);
  TAnswers user({IDYES});
  ASSERT_TRUE(ExecuteCommand(cmCloseAndDelete));
  EXPECT_TRUE(Documents.Docs.IsEmpty());
  EXPECT_FALSE(GetFileInfo(name).Exists);
}

}  // namespace
