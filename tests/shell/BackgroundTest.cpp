// What the program does by itself: pages, copies, and what it saves when things go wrong.
#include <csignal>
#include <thread>

#include "commands/Commands.h"
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/printing/PrintJob.h"
#include "editing/Actions.h"
#include "formats/files/Backups.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "platform/Printing.h"
#include "platform/Session.h"
#include "shell/Startup.h"
#include "shell/documents/Emergencies.h"
#include "shell/statusbar/StatusBar.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"

namespace {

// In milliseconds, like Wait and the tests' clock.
constexpr int Minute = 60'000;

// Threads write the recovery copies, one at a time.
void FinishRecoveryCopies() {
  // OnIdle comes first, as it starts the next copy that is due; EndRecoveryCopy then takes the
  // finished one. When it hands back no document, none was under way and the loop ends.
  do {
    App->OnIdle();
  } while (EndRecoveryCopy().Doc);
}

// What the recovery copies hold; they are gone afterwards.
std::string TakeRecoveryCopies() {
  std::string bytes;
  // The list is complete before the first file goes, so deleting doesn't disturb the loop. Callers
  // search the joined bytes for their text and need not know the order of the files.
  for (const std::u16string& path : ListFiles(GetAppFolder(RecoveryFolder), u"*.vad")) {
    bytes += LoadFileBytes(path);
    DeleteFileW(path);
  }
  return bytes;
}

// Returns RTF with the given number of pages: a break follows each "texte", and "fin" stands on
// the last page. So Pages(40) has 39 times "texte". The head goes in before the text, for instance
// a header.
std::string Pages(int count, std::string_view head = {}) {
  std::string rtf = "{\\rtf1 " + std::string(head);
  for (int i = 1; i < count; i++) rtf += "texte\\par\\page ";
  return rtf + "fin\\par}";
}

}  // namespace

TEST_F(ShellTest, PagesAreFinishedInPauses) {
  // The space behind the total matters: without it "1/40" would also match 1/400.
  for (const auto& [pages, shown] : {std::pair(40, "Page 1/40 "), std::pair(1100, "Page 1/1100 ")}) {
    ASSERT_TRUE(Documents.OpenFile(WriteFile(std::to_string(pages) + ".rtf", Pages(pages))));
    Form.UserActive();
    // The pause is 300 milliseconds long. Just before its end the pages must still be unfinished,
    // so that typing isn't held up.
    Wait(299);
    EXPECT_LT(ActiveDocument()->PageCount(), 40);
    Wait(1);
    EXPECT_TRUE(Form.StatusBar->GetPanelText(pnPage).starts_with(shown)) << Form.StatusBar->GetPanelText(pnPage);
    // With the pages gone and just the beginning laid out again, the status bar has to go on
    // showing the last full total instead of a small number that grows.
    ActiveDocument()->FreePages();
    ActiveDocument()->Paginate(0, 0);
    Form.StatusBar->UpdatePanels();
    EXPECT_TRUE(Form.StatusBar->GetPanelText(pnPage).starts_with(shown)) << "while the pages are made anew";
  }
}

TEST_F(ShellTest, ABoxThatNobodyAskedForWaitsUntilTheKeyboardIsStill) {
  TDoc& doc = *Documents.NewDocument();
  Form.TellLater({"Une nouvelle.", bkInformation});
  bool stays = false;
  // Later queues steps that run while the box is open. The clock stands still during this first
  // one, so its keys, Return included, follow too closely to be meant for the box.
  User.Later([&] {
    User.Type(u"Un");
    User.Key(VK_RETURN);
    User.Type(u"Dex");
    User.Key(VK_BACK);
    User.Type(u"ux");
    User.Key(VK_RETURN);
  });
  User.Later([&] {
    stays = GetActiveWindow() != Form.GetHandle();
    // After a second of silence Return counts as an answer.
    Time += 1000;
    User.Key(VK_RETURN);
  });
  App->OnIdle();
  EXPECT_TRUE(stays);
  // A modal box disables the main window; enabled again, it shows that the box has gone.
  EXPECT_TRUE(IsWindowEnabled(Form.GetHandle()));
  Wait();
  // The hasty keys weren't lost but reached the document, Backspace too: "Dex" became "Deux".
  EXPECT_EQ(TextOf(doc), u"Un Deux ");
}

TEST_F(ShellTest, ABoxThatNobodyAskedForIsNotAnsweredByAWord) {
  TDoc& doc = *Documents.NewDocument();
  // Each step moves the clock on by a second before it types, so here it isn't haste that keeps
  // the box open. The view is captured by value and points to a literal, which outlives the queued
  // step.
  const auto type = [&](std::u16string_view text) {
    return [this, text] {
      Time += 1000;
      User.Type(text);
    };
  };
  bool stayed = false;
  Form.TellLater({"Une nouvelle.", bkInformation});
  // A modifier key by itself is no answer either.
  User.Later([&] { User.Key(VK_CONTROL); });
  User.Later(type(u"o"));
  User.Later(type(u" k"));
  User.Later(type(u"n"));
  User.Later([&] {
    stayed = GetActiveWindow() != Form.GetHandle();
    // Tab and Space work the buttons, so after another second they do close the box.
    Time += 1000;
    User.Key(VK_TAB);
    User.Key(VK_SPACE);
  });
  App->OnIdle();
  EXPECT_TRUE(stayed);
  EXPECT_TRUE(IsWindowEnabled(Form.GetHandle()));
  Wait();
  EXPECT_EQ(TextOf(doc), u" k ") << "which is no answer, but comes into the text";
}

TEST_F(ShellTest, WhatComesByItselfWaitsForTheEndOfAPaletteOrMenu) {
  Documents.NewDocument();
  // Starts at 1, so that the test fails if the queued step that sets it never runs.
  size_t told = 1;
  int documents = 0;
  {
    const TAnswers answers({});
    // The news arrives while the palette is open. The next step gives the program an idle moment
    // in which it could show the box, counts the questions, and closes the palette so that
    // DropDown can return.
    User.Later([&] { Form.TellLater({"Une nouvelle."}); });
    User.Later([&] {
      App->OnIdle();
      told = answers.Asked.size();
      User.Key(VK_ESCAPE);
    });
    GetToolbarManager().DropDown(*Form.CommandBars->FindItem(cmFontColorTool));
    EXPECT_EQ(told, 0u);
    Wait();
    EXPECT_EQ(answers.Asked.size(), 1u);
  }
  // Made with new because PostMessage returns at once: the files must still exist when the window
  // gets to the message.
  const auto files = [&](const char* name) { return new THandedFiles{{WriteFile(name, "")}}; };
  User.Later([&] { PostMessage(Form.GetHandle(), WM_USER + 1000, reinterpret_cast<WPARAM>(files("remis.txt")), 0); });
  User.Later([&] {
    // Counted while the menu is open, when the handed file must not have been opened yet; one
    // Escape for each level then closes the menu.
    documents = Documents.Docs.Count();
    User.Key(VK_ESCAPE);
    User.Key(VK_ESCAPE);
  });
  User.Key('F', KeyModifiers::Alt);
  Wait();
  EXPECT_EQ(documents, 1);
  EXPECT_EQ(Documents.Docs.Count(), 2);
}

// An error can't wait: the menu or palette goes, and the box has the mouse.
TEST_F(ShellTest, AnErrorOverAnOpenPaletteOrMenuCanBeAnswered) {
  Documents.NewDocument();
  const std::function<void()> open[] = {
      [&] { GetToolbarManager().DropDown(*Form.CommandBars->FindItem(cmFontColorTool)); },
      [&] {
        User.Key('F', KeyModifiers::Alt);
        Wait();
      }};
  for (const auto& opens : open) {
    bool stuck = false;
    User.Later([&] {
      // Both steps are queued before the box opens, since ShowMessageBox doesn't return until it
      // is answered. If Return didn't reach the box, the second step notes it and closes the box
      // by a message, so that the test fails instead of hanging.
      User.Later([&] { User.Key(VK_RETURN); });
      User.Later([&] {
        stuck = !IsWindowEnabled(Form.GetHandle());
        if (stuck) PostMessage(GetActiveWindow(), WM_CLOSE, 0, 0);
      });
      Host().ShowMessageBox("Une erreur.", bkError, bbOk);
    });
    opens();
    EXPECT_FALSE(stuck);
    // Closes what may have remained open, so that the second round starts afresh.
    User.Key(VK_ESCAPE);
    Wait();
  }
}

TEST_F(ShellTest, ARecoveryCopyGivesWayToKeysForAMinute) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"patience");
  // After three minutes a copy is due, but a key has just been pressed and it is put off. One
  // minute later it is made in spite of another key, or steady typing would put it off forever.
  for (const uint64_t wait : {3 * Minute, Minute}) {
    App->OnIdle();
    Time += wait;
    User.Type(u"x");
    App->OnIdle();
    EXPECT_EQ(doc.RecoveryFileName.empty(), wait != Minute);
  }
  App->ProcessMessages();
}

TEST_F(ShellTest, WhateverElseIsDoneEndsAChordThatWaits) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"Une phrase.");
  const HWND window = Documents.FormOf(doc).GetHandle();
  // A click, the wheel, and a change to another window and back.
  const std::function<void()> others[] = {[&] { User.Click(window); }, [&] { User.Wheel(-1); },
                                          [&] {
                                            User.Activate(nullptr);
                                            User.Activate(Form.GetHandle());
                                          }};
  for (const auto& other : others) {
    User.Key('K', KeyModifiers::Ctrl);
    Wait();
    // The status bar shows the waiting chord, so its picture must change once the chord has ended.
    const Screenshot waiting = TakeScreenshot(Form.StatusBar->GetHandle());
    other();
    Wait();
    EXPECT_FALSE(waiting.Pixels == TakeScreenshot(Form.StatusBar->GetHandle()).Pixels);
    // These letters must come into the text; with the chord still waiting, the first would be
    // taken for its second half.
    User.Type(u"en");
    Wait();
  }
  // The size of the literal includes its closing zero, so 18 characters are expected for 17
  // visible ones. Three times "en" means that no letter was swallowed.
  EXPECT_EQ(TextOf(doc).size(), std::size(u"Une phrase.enenen"));
}

TEST_F(ShellTest, HeadersGetThePageCountAndThenNoTimerRuns) {
  // The field carries an old result, 1, which has to give way to 12 once all pages are known.
  ASSERT_TRUE(Documents.OpenFile(
      WriteFile("entete.rtf", Pages(12, "{\\header total {\\field{\\*\\fldinst NUMPAGES}{\\fldrslt 1}}\\par}"))));
  Form.UserActive();
  Wait(Minute);
  TDoc& doc = *ActiveDocument();
  EXPECT_EQ(doc.GetRangeText(doc.GetStoryRange(stHeadersFooters), stPlain).find(u"total 12"), 0u);
  // The new number is the program's doing, so closing the document must not ask whether to save.
  EXPECT_FALSE(doc.Modified);
  EXPECT_FALSE(Form.Background.IsWaiting());
}

TEST_F(ShellTest, ChangesAreCopiedAtTheirIntervals) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("journal.rtf", "{\\rtf1 hier\\par}")));
  TDoc& doc = *ActiveDocument();
  doc.Do.TypeText(u"demain");
  // One millisecond short of three minutes there is no copy yet, but work is waiting.
  Wait(3 * Minute - 1);
  EXPECT_TRUE(doc.RecoveryFileName.empty());
  EXPECT_TRUE(Form.Background.IsWaiting());
  Wait(1);
  FinishRecoveryCopies();
  EXPECT_NE(LoadFileBytes(doc.RecoveryFileName).find("demain"), std::string::npos);

  EXPECT_TRUE(ListBackups().empty());
  {
    // The path leads through the document's own file as if it were a folder, so nothing can be
    // created there. The scope puts the real folder back at its end.
    const TValueScope impossible(BackupFolder, doc.FileName + u"/impossible/");
    doc.LastBackupTime -= 1;  // a day
    Wait(Minute);
    // Once a thread has taken the changes on, they no longer count as outstanding. When it fails
    // they must do so again, which the loop waits for.
    EXPECT_FALSE(HasChangesToBackUp(doc));
    while (!HasChangesToBackUp(doc)) App->OnIdle();  // a thread has failed
  }
  // A backup is made due once more, now with a folder that can be written to.
  doc.LastBackupTime -= 1;
  Wait(Minute);
  while (Form.Background.IsWaiting()) Wait(Minute);  // until another one is done, and nothing left to do
  ASSERT_EQ(ListBackups().size(), 2u);               // the file as it was opened, and the changes
  EXPECT_NE(LoadFileBytes(ListBackups().back().Path).find("demain"), std::string::npos);

  doc.Undo();  // and so do changes that are taken back
  Wait(3 * Minute);
  FinishRecoveryCopies();
  EXPECT_EQ(LoadFileBytes(doc.RecoveryFileName).find("demain"), std::string::npos);
}

TEST_F(ShellTest, ADocumentIsCopiedThoughTheCopiesOfOthersFail) {
  TDoc* docs[3];
  for (TDoc*& doc : docs) {
    doc = Documents.NewDocument();
    doc->Do.TypeText(u"avant");
  }
  // The first round succeeds for all three, so that each document has a copy whose place can then
  // be blocked.
  Wait(3 * Minute);
  FinishRecoveryCopies();
  for (TDoc* doc : {docs[0], docs[1]}) {
    DeleteFileW(doc->RecoveryFileName);
    CreateDirectoryW(doc->RecoveryFileName);  // no file can take its place
  }
  for (TDoc* doc : docs) doc->Do.TypeText(u"ensuite");
  Wait(3 * Minute);
  // A fixed number of rounds, each long enough for one copy to end and the next to start. With a
  // loop that runs until nothing is left, endless new attempts would hang the test; this way the
  // check below finds them.
  for (int i = 0; i < 10; i++) {
    while (IsWritingRecoveryCopy()) std::this_thread::yield();
    App->OnIdle();
  }
  EXPECT_FALSE(EndRecoveryCopy().Doc);  // nor are they tried again and again
  EXPECT_NE(LoadFileBytes(docs[2]->RecoveryFileName).find("ensuite"), std::string::npos);
  // Directories need a call of their own; as TakeRecoveryCopies deletes files, they would
  // otherwise stay for the tests that follow.
  for (TDoc* doc : {docs[0], docs[1]}) RemoveDirectoryW(doc->RecoveryFileName);
}

// The user has left his desk, and a question about one document stands open.
TEST_F(ShellTest, WhileABoxStandsOpenEveryDocumentIsCopied) {
  // Stands in for the user: while the question is open it lets things happen, and then it answers
  // with Cancel.
  struct TNobody : THost {
    int ShowMessageBox(std::string_view, TMessageKind, TMessageButtons) override { return Meanwhile(), mrCancel; }
    std::function<void()> Meanwhile;
  };
  const std::function<void()> meanwhile[] = {
      [&] {
        Wait(3 * Minute);
        FinishRecoveryCopies();
      },
      [&] {
        // Sent twice, as the end of the session may be announced again while the first is still
        // being handled. There must still be one copy for each document.
        for (int i = 0; i < 2; i++) Form.Perform(WM_ENDSESSION, true, 0);
        App->ProcessMessages();
        // Reset, because the same application object serves the rest of the tests.
        EXPECT_TRUE(std::exchange(App->Terminated, false));
      },
  };
  for (const std::function<void()>& happens : meanwhile) {
    Documents.NewDocument()->Do.TypeText(u"ailleurs");
    TDoc* doc = Documents.NewDocument();
    doc->Do.TypeText(u"ici");
    TNobody nobody;
    nobody.Meanwhile = happens;
    THost& before = Host();
    SetHost(&nobody);
    // The folder doesn't exist, so saving asks a question, and its Cancel ends the call with
    // EAbort. The macro catches that, so the former host is put back before this one goes out of
    // scope.
    EXPECT_THROW(doc->SaveFile(u"/nulle/part.rtf", dfRTF), EAbort);
    SetHost(&before);
    EXPECT_EQ(ListFiles(GetAppFolder(RecoveryFolder), u"*.vad").size(), 2u);
    const std::string copies = TakeRecoveryCopies();
    EXPECT_NE(copies.find("ailleurs"), std::string::npos);
    EXPECT_NE(copies.find("ici"), std::string::npos);
    Documents.CloseAll();
  }
}

TEST_F(ShellTest, WhileAPdfFileAwaitsItsNameDocumentsAreCopied) {
  // Static, so that the lambda that replaces ChoosePdfFile can reach it without capturing
  // anything.
  static std::function<void()> meanwhile;
  meanwhile = [&] { Wait(3 * Minute); };
  // An empty path means that no name was chosen. Three minutes pass before it is returned, within
  // the call to PrintDocument.
  const TValueScope<decltype(ChoosePdfFile)> nobody(ChoosePdfFile,
                                                    [](std::u16string_view) { return meanwhile(), std::u16string(); });
  TDoc* doc = Documents.NewDocument();
  doc->Do.TypeText(u"imprimé");
  EXPECT_THROW(PrintDocument(*doc, {.Printer = u"Fichier PDF", .Title = u"essai"}), EAbort);  // it gets none
  EXPECT_FALSE(doc->RecoveryFileName.empty());
}

TEST_F(ShellTest, PrintingThatFindsFewerPagesLeavesSomeInTheWindow) {
  const TValueScope<decltype(ChoosePdfFile)> nobody(ChoosePdfFile,
                                                    [](std::u16string_view) { return std::u16string(); });
  TDoc& doc = *Documents.NewDocument();
  // Two hundred paragraphs leave the window scrolled far down, to a place that will soon be gone.
  doc.Do.TypeText(std::u16string(200, u'\r'));
  App->ProcessMessages();
  ASSERT_GT(doc.ScrollY, 2000);
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // Written straight into the paragraphs, so nothing is laid out again until RewrapAll. The
    // lines become so low that all the text fits on one page.
    OverrideParProps(doc.Pars[par]->Format, {{ppLineSpacing, -20}, {ppLineSpacingMultiple, 0}});
  }
  doc.RewrapAll();
  EXPECT_THROW(PrintDocument(doc, {.Printer = u"Fichier PDF", .Title = u"essai"}), EAbort);
  EXPECT_EQ(doc.PageCount(), 1);
  // Though printing is given up, it has counted the pages anew. The scroll position must come back
  // with them, or the window would look past the end of the document.
  EXPECT_LT(doc.ScrollY, doc.ViewHeight);
}

TEST_F(ShellTest, ErrorInsideAChangeClosesOnlyThatDocumentAndKeepsItsText) {
  TDoc* other = Documents.NewDocument();
  TDoc* doc = Documents.NewDocument();
  doc->Do.TypeText(u"fragile");
  TAnswers user({IDOK, IDOK});
  // With no change under way an error is merely reported, and both documents stay.
  App->OnException(nullptr, Exception("Ailleurs."));
  EXPECT_EQ(Documents.Docs.Count(), 2);
  // Never ended here, so the next error falls into a change that is half done. That document can't
  // be relied on any more: it is closed, and its text goes into a recovery copy.
  doc->BeginUnsafeChange();
  App->OnException(nullptr, Exception("Panne."));
  Wait();
  ASSERT_EQ(user.Asked.size(), 2u);
  EXPECT_TRUE(user.Asked[1].starts_with("Panne. Le document"));
  EXPECT_EQ(Documents.Docs.Count(), 1);
  EXPECT_EQ(ActiveDocument(), other);
  EXPECT_NE(TakeRecoveryCopies().find("fragile"), std::string::npos);
}

#ifndef __SANITIZE_ADDRESS__  // which handles these itself
// The value is volatile and the sum is formed after the call, so each level keeps its frame. A
// mere tail call could become a loop, which never fills the stack.
static int FillStack(int depth) {
  volatile int deeper = depth + 1;
  return deeper > 0 ? FillStack(deeper) + deeper : 0;
}

TEST_F(ShellTest, AfterAFullStackTheNextStartHasEveryDocument) {
  for (const char16_t* text : {u"premier", u"second"}) Documents.NewDocument()->Do.TypeText(text);
  // This runs in a child process, which dies in place of the test. The handler is installed there
  // too, and has to write the copies although the ordinary stack is full. The files remain for the
  // parent to read.
  EXPECT_EXIT((KeepDocumentsOfCrashes(), FillStack(0)), testing::KilledBySignal(SIGSEGV), "");
  const std::string copies = TakeRecoveryCopies();
  EXPECT_NE(copies.find("premier"), copies.npos);
  EXPECT_NE(copies.find("second"), copies.npos);
}
#endif

TEST_F(ShellTest, SessionEndLosesOnlyWhatTheUserGaveUp) {
  struct TCase {
    LPARAM Question;
    bool GoesOnWriting, Kept;
  };
  // Refusing to save gives the text up, unless something is written afterwards: then the old
  // answer no longer holds. At a critical end nobody is asked, so nothing was given up and the
  // text is kept.
  for (const TCase& c : {TCase{0, false, false}, TCase{0, true, true}, TCase{ENDSESSION_CRITICAL, false, true}}) {
    Documents.NewDocument()->Do.TypeText(u"tardif");
    // Cancel answers the first request and stops the end of the session; No answers the second and
    // lets it go on.
    TAnswers user({IDCANCEL, IDNO});
    if (!c.Question) {
      EXPECT_FALSE(Form.Perform(WM_QUERYENDSESSION, 0, 0));
    }
    EXPECT_TRUE(Form.Perform(WM_QUERYENDSESSION, 0, c.Question));
    Wait();
    // Agreeing is not yet the end: Windows programs may still be told that the session goes on, so
    // the document must remain open and usable.
    ASSERT_EQ(Documents.Docs.Count(), 1);
    ASSERT_FALSE(App->Terminated);
    if (c.GoesOnWriting) User.Type(u"!");
    Wait();
    Form.Perform(WM_ENDSESSION, true, 0);
    App->ProcessMessages();
    EXPECT_TRUE(std::exchange(App->Terminated, false));
    // The copies are looked for after closing, which must not take them away.
    Documents.CloseAll();
    EXPECT_EQ(TakeRecoveryCopies().find("tardif") != std::string::npos, c.Kept);
  }
}

// A full disk, or a home that has been made read-only.
TEST_F(ShellTest, WithoutTheFolderForThemCopiesGoToThePrivateTemporaryFiles) {
  const auto keep = [&] {
    // The result is taken first, since closing removes the active document.
    const bool kept = TBackgroundWork::KeepForNextStart(*ActiveDocument());
    Documents.CloseAll();
    return kept;
  };
  const auto recover = [&] {
    // One Yes has to be enough for all copies, from whichever folder they come.
    TAnswers user({IDYES});
    OpenStartupDocuments({});
    EXPECT_EQ(user.Asked.size(), 1u);
    std::u16string texts;
    for (TDoc* doc : Documents.Docs) texts += TextOf(*doc);
    Documents.CloseAll();
    return texts;
  };
  const std::u16string folder = GetAppFolder(RecoveryFolder);
  Documents.NewDocument()->Do.TypeText(u"avant");
  // This document already has a copy in the usual folder, which then vanishes; the second
  // document, "neuf", never had one. Both ways must lead to a new place.
  ActiveDocument()->WriteRecoveryCopy();
  DeleteFolderTree(folder);
  SaveFileBytes(RemoveTrailingSlash(folder), "");  // even root can write nothing there
  ActiveDocument()->Do.TypeText(u" et après");
  ASSERT_TRUE(keep());
  Documents.NewDocument()->Do.TypeText(u"neuf");
  ASSERT_TRUE(keep());
  const std::vector<std::u16string> folders = ListRecoveryFolders();
  ASSERT_EQ(folders.size(), 3u);
  // The place for temporary files is shared with other users, so the folder may be open to its
  // owner alone.
  EXPECT_EQ(std::filesystem::status(folders[1]).permissions(), std::filesystem::perms::owner_all);
  // The usual folder can be created again from here on, as when the trouble is over by the next
  // start.
  DeleteFileW(RemoveTrailingSlash(folder));
  const std::u16string texts = recover();
  EXPECT_NE(texts.find(u"avant et après"), texts.npos);
  EXPECT_NE(texts.find(u"neuf"), texts.npos);
  // The substitute folders are gone once their documents have been recovered.
  EXPECT_EQ(ListRecoveryFolders().size(), 1u);
}

TEST_F(ShellTest, ColorsFollowTheDesktop) {
  std::filesystem::create_directory(Folder / "gtk-3.0");
  // Dark first and then light, so that both directions are seen to work and the tests that follow
  // find light colors again.
  for (const int dark : {1, 0}) {
    WriteFile("gtk-3.0/settings.ini", "gtk-application-prefer-dark-theme=" + std::to_string(dark));
    Form.Perform(WM_SETTINGCHANGE);
    Wait();
    EXPECT_EQ(IsDarkColor(Look().Window), dark);
    EXPECT_EQ(IsDarkColor(ColorManager->ActivePalette()[crPaper]), dark);
  }
}

TEST_F(ShellTest, OptionsAreSavedInALongPause) {
  const TValueScope name(GeneralOptions.UsrName, std::u16string(u"Zoé"));
  Form.UserActive();
  Wait(10'000);
  EXPECT_NE(LoadFileBytes(GetSettingsFilePath()).find("Zoé"), std::string::npos);
  // Removed, so that the name doesn't reach a later test through the file; the scope restores the
  // one in memory.
  DeleteFileW(GetSettingsFilePath());
}

TEST_F(ShellTest, OccurrencesAreCountedAndPreviewsShownInPauses) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("pages.rtf", Pages(40))));
  TDoc& doc = *ActiveDocument();
  Form.UserActive();
  // Selects "texte", which stands on every page but the last: 39 times on 40 pages.
  ExecuteCommand(cmSelectWord);  // the word
  Wait(99);
  EXPECT_FALSE(doc.HasOccurrences());
  Wait(1);
  EXPECT_EQ(doc.OccurrenceCount.Count(), 39);

  doc.StartPreview(doc.OccurrenceCount.Found);
  // Counting waits for 100 milliseconds, the preview for 500. Until then the selection remains the
  // user's own single word.
  Wait(499);
  EXPECT_EQ(doc.Selection.Count(), 1);
  Wait(1);
  EXPECT_EQ(doc.Selection.Count(), 39);
  // The command must first withdraw the preview; otherwise it would make all 39 places bold
  // instead of one.
  ExecuteCommand(cmBold);  // for what the user had selected
  EXPECT_EQ(doc.Selection.Count(), 1);
}
