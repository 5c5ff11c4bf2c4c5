// Whatever happens during a save, nothing is lost: failures of the disk, backups, recovery copies, plain text.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include "editing/Actions.h"
#include "formats/Document.h"
#include "formats/files/Backups.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"
#include "platform/System.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// Answers that the message box hands back to the code that saves: after Cancel the tests expect
// SaveFile to throw EAbort, after Retry they expect it to go on.
constexpr int Cancel = 2, Retry = 4;
// In nanoseconds, the unit in which SetFileTime adds it to a file time: 60 seconds of
// 1,000,000,000 each.
constexpr int64_t Minute = 60'000'000'000;
// Its eighteen bytes stay below the 100 bytes that some tests set as a limit, and the word
// "ancien" is what tells it from later contents.
constexpr std::string_view Original = "{\\rtf1 ancien\\par}";

// Gives each test a folder of its own with one old file in it, and a document to open and change.
// The fixture is itself the host, so a message box that a failing save raises ends up in
// ShowMessageBox, which notes the text and returns what Answer yields. The tests spoil something
// (the size of files, the rights of the folder, the place of the backups), save, and then compare
// the bytes on disk, Messages and Doc.Modified. Host, BackupFolder, LoadSaveOptions and the size
// limit belong to the whole process, hence the work in TearDown.
class SafeSaving : public testing::Test, public THost {
 protected:
  // Backups are switched off while the other default flags stay, so that a test sees only the
  // files of the save itself. A test about backups sets lfBackups again.
  void SetUp() override {
    SetHost(this);
    BackupFolder = Folder + u"Sauvegardes/";
    LoadSaveOptions = {};
    LoadSaveOptions.Flags &= ~uint32_t{lfBackups};
    SaveFileBytes(Name, Original);
  }
  // Without lifting the limit, tests that run later in this process could write no larger file
  // either. Doc is a member and is destroyed after this, when the host is unset and the folder
  // deleted.
  void TearDown() override {
    LimitFileSize(RLIM_INFINITY);
    SetHost(nullptr);
    BackupFolder.clear();
    LoadSaveOptions = {};
    DeleteFolderTree(Folder);
  }
  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    // Noted before Answer runs, so that an Answer which counts Messages finds at least one.
    Messages.emplace_back(text);
    return Answer();
  }

  // No file can grow beyond this, as on a full disk.
  static void LimitFileSize(rlim_t bytes) {
    // Writing beyond the limit raises SIGXFSZ, which ends the process by default. When it is
    // ignored, the write fails with an error instead, as the code that saves would see it on a
    // full disk.
    signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. A lowered hard limit could not be raised again without
    // privileges, and then neither a retry nor TearDown could lift it.
    const rlimit limit{bytes, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  // Leaves Doc with one change that is not saved yet. A failed ASSERT leaves only this helper, not
  // the test that called it.
  void OpenAndType() {
    Doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(Doc.LoadFile(Name));
    Doc.Do.TypeText(u"nouveau ");
  }
  // Dates the file to 5 March 2004, 14:00 local time, plus the minutes: 7 gives 14:07, which a
  // backup shows as "04-03-05 1407".
  void SetFileTime(int minutes) {
    SetFileModified(Name,
                    NanosecondsFromLocalTime({.wYear = 2004, .wMonth = 3, .wDay = 5, .wHour = 14}) + minutes * Minute);
  }
  // Keeps the order of ListBackups, so that a comparison with a list checks the order too.
  static std::vector<std::u16string> Stamps() {
    std::vector<std::u16string> stamps;
    for (const TBackup& backup : ListBackups()) stamps.push_back(backup.Stamp);
    return stamps;
  }

  // Name is built from Folder, so Folder must stay declared before it: members are initialised in
  // the order of their declaration.
  const std::u16string Folder = RemoveTrailingSlash(CreateTempFolder()) + u"/", Name = Folder + u"Rapport.rtf";
  TDoc Doc;
  std::vector<std::string> Messages;
  // Cancel as the default makes an unexpected failure end the save; Retry could go round for ever.
  std::function<int()> Answer = [] { return Cancel; };
};

TEST_F(SafeSaving, AFullDiskLeavesTheOldFileAndTheChanges) {
  OpenAndType();
  LimitFileSize(100);
  EXPECT_THROW(Doc.SaveFile(Name, dfRTF), EAbort);
  ASSERT_EQ(Messages.size(), 1u);
  EXPECT_TRUE(Messages[0].starts_with("Erreur lors de l'écriture du fichier"));
  EXPECT_EQ(LoadFileBytes(Name), Original);
  // A single entry means that no half-written file is left beside the old one.
  EXPECT_EQ(ListFolder(Folder).size(), 1u);
  // After the failure the document must be as before: still changed, still able to undo, and still
  // holding its file.
  EXPECT_TRUE(Doc.Modified && Doc.CanUndo() && Doc.File);
  LimitFileSize(RLIM_INFINITY);
  // The same document can be saved elsewhere once there is room, so the failure has not left it in
  // the middle of a save.
  Doc.SaveFile(Folder + u"Ailleurs.rtf", dfRTF);
  EXPECT_FALSE(Doc.Modified);
}

TEST_F(SafeSaving, AFullDiskLeavesTheOldPackageToo) {
  OpenAndType();
  const std::u16string package = Folder + u"Rapport.docx";
  Doc.SaveFile(package, dfDOCX);
  // Read after a save that succeeded, so that the comparison is with a whole package and not with
  // the RTF file that was opened.
  const std::string old = LoadFileBytes(package);
  Doc.Do.TypeText(u"encore ");
  LimitFileSize(100);
  EXPECT_THROW(Doc.SaveFile(package, dfDOCX), EAbort);
  EXPECT_EQ(LoadFileBytes(package), old);
  EXPECT_TRUE(Doc.Modified);
}

TEST_F(SafeSaving, ARetryGoesOnWhereTheDiskWasFull) {
  OpenAndType();
  LimitFileSize(100);
  Answer = [&] {
    // It must refuse without a message box of its own, because that would call this Answer again.
    EXPECT_THROW(Doc.SaveCopy(Folder + u"x.rtf", dfRTF), EAbort);  // no save begins inside another
    // The room grows with each message: 300 bytes after the first, 500 after the second, and so on
    // until the document fits.
    LimitFileSize(100 + 200 * Messages.size());
    return Retry;
  };
  Doc.SaveFile(Name, dfRTF);
  // More than one message shows that the save failed again at 300 bytes and still went on.
  EXPECT_GT(Messages.size(), 1u);
  // Equal to the document written in one go: no bytes are lost or doubled where the writing had
  // stopped.
  EXPECT_EQ(LoadFileBytes(Name), Doc.WriteDocument(Doc.FileOptions(dfRTF)));
}

TEST_F(SafeSaving, AKilledProgramLeavesTheOldFile) {
  OpenAndType();
  // The signal strikes while the message box is open, that is, in the middle of the save.
  Answer = [] { return raise(SIGKILL); };
  // The statement runs in a child process, so neither the limit nor the kill touches this one.
  // Both share the folder, and the next line sees what the child left there.
  EXPECT_EXIT((LimitFileSize(100), Doc.SaveFile(Name, dfRTF)), testing::KilledBySignal(SIGKILL), "");
  EXPECT_EQ(LoadFileBytes(Name), Original);
}

TEST_F(SafeSaving, AReadOnlyFolderLeavesTheOldFile) {
  OpenAndType();
  chmod(NativePath(Folder).c_str(), 0555);
  // Permission bits don't stop root, so the effective user is changed for the save. The variable
  // is true only if that was needed and worked.
  const bool root = geteuid() == 0 && seteuid(65534) == 0;  // who may write everywhere
  EXPECT_THROW(Doc.SaveFile(Name, dfRTF), EAbort);
  // Root must be back before the folder, which it owns, gets its rights again; without them
  // TearDown could not empty it.
  ASSERT_TRUE(!root || seteuid(0) == 0);
  chmod(NativePath(Folder).c_str(), 0700);
  EXPECT_TRUE(Messages.at(0).starts_with("Impossible de créer le fichier"));
  EXPECT_EQ(LoadFileBytes(Name), Original);
  EXPECT_TRUE(Doc.Modified);
}

TEST_F(SafeSaving, NobodyReplacesAFileThatIsHeld) {
  OpenAndType();
  Doc.SaveFile(Name, dfRTF);
  Doc.Do.TypeText(u"x");
  Doc.WriteRecoveryCopy();
  // Copied now because the path is still needed after the save that removes the recovery copy.
  const std::u16string copy = Doc.RecoveryFileName;
  TDoc other;
  // Doc holds both its file and its recovery copy, so another document can take the place of
  // neither.
  for (const std::u16string& name : {Name, copy}) EXPECT_THROW(other.SaveCopy(name, dfRTF), EAbort);
  Doc.SaveFile(Name, dfRTF);
  EXPECT_FALSE(GetFileInfo(copy).Exists);
}

TEST_F(SafeSaving, BackupsKeepTheLatestStatesAndNothingElseIsTouched) {
  LoadSaveOptions.Flags |= lfBackups;
  LoadSaveOptions.Backup_MaxFiles = 2;  // three
  CreateDirectoryW(BackupFolder + u"vide");
  // The month with one digit makes the first name no backup name, so the file has to survive. The
  // second has a complete stamp from 1999 and must make way for newer backups.
  const std::u16string foreign = BackupFolder + u"Rapport 04-3-05 1407.rtf",
                       aged = BackupFolder + u"Autre 99-01-01 0000.txt";
  for (const std::u16string& path : {foreign, aged}) {
    SaveFileBytes(path, "x");
    SetFileModified(path, Minute);
  }
  OpenAndType();
  // At 7 the old file is kept as 1407. At 10 only three minutes have passed, so nothing is added;
  // 20 and 30 add one each, 34 is four minutes after 30 and adds none, 40 adds the last. Of these
  // four, three may stay, and 1407 goes.
  for (const int minutes : {7, 10, 20, 30, 34, 40}) {  // the interval is five
    SetFileTime(minutes);
    // Only the program's own savings wait for the interval, so the file must count as one after
    // its time was changed from outside.
    NoteOwnSaving(Name);
    Doc.SaveFile(Name, dfRTF);
    if (minutes == 10) {
      EXPECT_EQ(LoadFileBytes(BackupFolder + u"Rapport.rtf/Rapport 04-03-05 1407.rtf"), Original);
      EXPECT_EQ(Stamps().size(), 1u);
    }
  }
  EXPECT_EQ(Stamps(), (std::vector<std::u16string>{u" 04-03-05 1420", u" 04-03-05 1430", u" 04-03-05 1440"}));
  EXPECT_TRUE(GetFileInfo(foreign).Exists && GetFileInfo(BackupFolder + u"vide").Exists);
}

TEST_F(SafeSaving, OnlyOwnSavingsWaitForTheNextBackup) {
  LoadSaveOptions.Flags |= lfBackups;
  const std::u16string namesake = Folder + u"ailleurs/Rapport.rtf";
  CreateDirectoryW(Folder + u"ailleurs");
  SaveFileBytes(namesake, "{\\rtf1 homonyme\\par}");
  OpenAndType();
  Doc.SaveFile(Name, dfRTF);
  // This overwrites what the program itself has just written, so there is nothing new to keep.
  Doc.SaveFile(Name, dfRTF);
  EXPECT_EQ(ListBackups().size(), 1u);
  // Now the content comes from elsewhere and must be kept at once, although the interval has
  // hardly begun.
  SaveFileBytes(Name, "{\\rtf1 autre programme\\par}");
  Doc.SaveFile(Name, dfRTF);
  Doc.SaveFile(namesake, dfRTF);
  // All contents are joined, so the order doesn't matter, but each text must be there: backups
  // made within the same minute may not overwrite each other, even for files of the same name.
  std::string kept;
  for (const TBackup& backup : ListBackups()) kept += LoadFileBytes(backup.Path);
  for (const char* text : {"ancien", "autre programme", "homonyme"}) {
    EXPECT_NE(kept.find(text), std::string::npos) << text;
  }
}

TEST_F(SafeSaving, WithoutRoomForABackupTheUserMaySaveWithoutOne) {
  LoadSaveOptions.Flags |= lfBackups;
  OpenAndType();
  // Name is a file, so no folder can be made below it, not even by root.
  BackupFolder = Name + u"/impossible/";
  EXPECT_THROW(Doc.SaveFile(Name, dfRTF), EAbort);
  Answer = [] { return mrIgnore; };
  Doc.SaveFile(Name, dfRTF);
  EXPECT_FALSE(Doc.Modified);
  EXPECT_NE(LoadFileBytes(Name).find("nouveau"), std::string::npos);
}

TEST_F(SafeSaving, ASecondNameOfAFileShowsItsNewContentToo) {
  const std::u16string other = Folder + u"autre nom.rtf";
  // A hard link. If the save put a new file in the place of Name, the other name would go on
  // showing the old content; the equal Node below rules that out.
  ASSERT_EQ(link(NativePath(Name).c_str(), NativePath(other).c_str()), 0);
  OpenAndType();
  Doc.SaveFile(Name, dfRTF);
  EXPECT_EQ(LoadFileBytes(other), LoadFileBytes(Name));
  EXPECT_EQ(GetFileInfo(other).Node, GetFileInfo(Name).Node);
  EXPECT_EQ(ListFolder(Folder).size(), 2u);
}

TEST_F(SafeSaving, AFileThatWasNotAllUnderstoodIsBackedUpFirst) {
  const std::string commented = "{\\rtf1 a{\\*\\annotation remarque}\\par}";
  SaveFileBytes(Name, commented);
  OpenAndType();
  // Backups are switched off in this test, yet the save must insist on one, because writing the
  // document again would drop the annotation.
  const std::u16string usual = std::exchange(BackupFolder, Name + u"/impossible/");
  EXPECT_THROW(Doc.SaveFile(Name, dfRTF), EAbort);
  EXPECT_EQ(LoadFileBytes(Name), commented);
  BackupFolder = usual;
  // The second save overwrites the program's own file, so the one backup stays the only one and
  // holds the annotation.
  for (int i = 0; i < 2; i++) Doc.SaveFile(Name, dfRTF);
  ASSERT_EQ(ListBackups().size(), 1u);
  EXPECT_EQ(LoadFileBytes(ListBackups()[0].Path), commented);
}

TEST_F(SafeSaving, APeriodicBackupHoldsTheFileAndTheChanges) {
  LoadSaveOptions.Flags |= lfBackups;
  // The old date puts the backup of the file in front of the one of the changes, which the indexes
  // below rely on.
  SetFileTime(0);
  OpenAndType();
  EXPECT_TRUE(HasChangesToBackUp(Doc));
  const std::u16string usual = std::exchange(BackupFolder, Name + u"/impossible/");
  // A failed attempt must leave the changes waiting; otherwise the next one would have nothing to
  // write.
  EXPECT_FALSE(BeginPeriodicBackup(Doc).get());
  BackupFolder = usual;
  ASSERT_TRUE(BeginPeriodicBackup(Doc).get());
  const std::vector<TBackup> backups = ListBackups();
  ASSERT_EQ(backups.size(), 2u);
  EXPECT_EQ(LoadFileBytes(backups[0].Path), Original);
  EXPECT_NE(LoadFileBytes(backups[1].Path).find("nouveau"), std::string::npos);
  EXPECT_FALSE(HasChangesToBackUp(Doc));
  // The changes are in a backup but not in the file, so the document still counts as changed.
  EXPECT_TRUE(Doc.Modified);
}

TEST_F(SafeSaving, ALongNameMakesRoomForTheStamp) {
  std::u16string stamp, name;
  // 125 letters of two bytes and ".rtf" make 254 bytes, so the stamp would exceed the 255 that a
  // file name may have. The name is cut instead, and three dots mark the place before the
  // extension.
  const std::u16string backup = BackupFileName(std::u16string(125, u'é') + u".rtf", Name);
  EXPECT_LE(NativePath(backup).size(), 255u);
  ASSERT_TRUE(SplitBackupName(backup, stamp, name));
  EXPECT_TRUE(name.ends_with(u"é....rtf"));
}

TEST_F(SafeSaving, TheStampStandsBehindTheDotsOfAName) {
  // What follows the last dot is no extension here. A stamp put before ".95" would tear the date
  // apart, and SplitBackupName could not give the name back.
  for (const std::u16string original : {u"Lettre à M. Dupré", u"PV 12.4.95"}) {
    std::u16string stamp, name;
    const std::u16string backup = BackupFileName(original, Name);
    EXPECT_TRUE(backup.starts_with(original)) << WideToUtf8(backup);
    ASSERT_TRUE(SplitBackupName(backup, stamp, name));
    EXPECT_EQ(name, original);
  }
}

// --- Plain text

TEST(TextWriter, LinesComeBackAsTheyWere) {
  // The cases differ in the kind of line break, in whether the last line has one, and in the byte
  // order mark. The document has to remember all this from loading, since the same bytes are
  // expected back.
  for (const std::string text :
       {"a\nb", "a\nb\n", "a\r\n\r\n", "\n", "\xEF\xBB\xBF\xC3\xA9\r\xF0\x9F\x98\x80", "a\tb\u2011\fc"}) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes(text, dfTXT));
    EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), text);
    EXPECT_FALSE(WouldLoseFormatting(doc, {}));
  }
}

TEST(TextWriter, SymbolFontsGiveTheSignsThatTheyShow) {
  TDoc doc;
  // Charset 2 alone doesn't decide: Symbol and Wingdings turn letters into signs, while the text
  // in Code 39 stays as typed. The field gives the same sign as the letter J, whose code is 74.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\ansi{\fonttbl{\f0 Arial;}{\f1\fcharset2 Symbol;}{\f2\fcharset2 Wingdings;})"
                            R"({\f3\fcharset2 Code 39;}}{\f1 \'b3} 5, {\f1 a}, {\f2 J}, {\f3 *a*}, )"
                            R"({\field{\*\fldinst SYMBOL 74 \\f Wingdings}}\par})"));
  const std::u16string text = u"≥ 5, α, ☺, *a*, ☺";
  EXPECT_EQ(Utf8ToWide(doc.WriteDocument(doc.FileOptions(dfTXT))), text);
  doc.Selection = doc.GetParRange(0);
  // Copied text ends with a line break, saved text here doesn't.
  EXPECT_EQ(CopySelectionAsText(doc), text + u"\r\n");
}

TEST(TextWriter, AFontThatTheProgramHasTakenIsNoFormatting) {
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(doc.LoadBytes("texte", dfTXT));
  doc.Do.TypeText(u"\u2713 a \u2714");  // the text's font has no ticks
  // Makes sure that the program did take another font for the tick; otherwise the next check would
  // prove nothing.
  ASSERT_NE(doc.Pars[0]->GetPlainFormat(1)[cpFont], doc.Pars[0]->GetPlainFormat(2)[cpFont]);
  EXPECT_FALSE(WouldLoseFormatting(doc, {}));
  // Here the second font comes from the file itself, so it counts as formatting that plain text
  // would lose.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}{\f1 Courier New;}}\f0 a{\f1 b}\par})", dfRTF));
  EXPECT_TRUE(WouldLoseFormatting(doc, {}));
}

TEST(TextWriter, ListsAndTablesBecomeLinesAndTheLossIsKnown) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\pn\pndec{\pntxta .}}un\par\pard{\*\pn\pnlvlblt{\pntxtb o}}deux\par)"
                            R"(\pard\trowd\cellx1000\cellx2000\intbl a\cell b\cell\row\pard{\b c}{\footnote n}\par})"));
  EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), "1. un\r\n* deux\r\na\tb\r\nc");
  // Bare options write no list signs and end the last line too, unlike those that FileOptions
  // gives.
  EXPECT_EQ(doc.WriteDocument({.Format = dfTXT, .LineBreaks = lbLf}), "un\ndeux\na\tb\nc\n");
  EXPECT_TRUE(WouldLoseFormatting(doc, {}));
  const TLostObjects lost = FindLostObjects(doc, {});
  EXPECT_TRUE(lost.Tables && lost.Notes && !lost.Pictures && !lost.Fields);
  // Only the first paragraph is looked at, and the table and the note stand behind it.
  EXPECT_FALSE(FindLostObjects(doc, doc.GetParRange(0)).Any());
  // Windows-1252 has é and œ. The missing characters come in the order in which they appear, the
  // repeated one once, and the one outside the basic plane as a whole.
  EXPECT_EQ(FindMissingChars(u"é\u4E2Dœ\u4E2Dł\U0001F600", tcWindows1252), u"\u4E2Dł\U0001F600");
}

TEST(TextWriter, SubItemsStandBesideTheirItem) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc23{\leveltext\'01-;}{\levelnumbers;}})"
                            R"({\listlevel\levelnfc23{\leveltext\'01o;}{\levelnumbers;}}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})"
                            R"(\ls1 un\par\ilvl1 deux\par\outlinelevel1 Titre\par})"));
  // The second level is set in by four spaces, but the heading of the same level stands at the
  // margin because of its outline level.
  EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), "- un\r\n    * deux\r\n* Titre");
}

TEST(TextWriter, ItemsBelowClausesAndHeadingsStandOneStepBesideThem) {
  const struct {
    std::string Number, Sheet, Style, Saved;  // of the second level
  } cases[] = {
      {R"({\leveltext\'03\'00.\'01;}{\levelnumbers\'01\'03;})", "", "", "1.1 Loyer"},
      {R"({\leveltext\'02\'01.;}{\levelnumbers\'01;})", R"({\stylesheet{\s2\ls1\ilvl1\outlinelevel1 heading 2;}})",
       R"(\s2\outlinelevel1)", "1. Loyer"},
  };
  // The second level stays at the margin in both cases: once because its number "1.1" contains
  // that of its parent, once because it is a heading. The third level is therefore set in by one
  // step and not by two.
  for (const auto& [number, sheet, style, saved] : cases) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}})"
                      R"({\listlevel\levelnfc0)" +
                      number +
                      R"(}{\listlevel\levelnfc4{\leveltext\'02\'02);}{\levelnumbers\'01;}}\listid1}})"
                      R"({\*\listoverridetable{\listoverride\listid1\listoverridecount0\ls1}})" +
                      sheet + R"(\ls1 Bail\par)" + style + R"(\ls1\ilvl1 Loyer\par\pard\ls1\ilvl2 paiement\par})"));
    EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), "1. Bail\r\n" + saved + "\r\n    a) paiement");
  }
}

}  // namespace
