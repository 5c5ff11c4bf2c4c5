// Pictures and inserts saved as files, and the original of a file that was not wholly read.
#include "commands/Commands.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/files/Backups.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/Picture.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "shell/documents/SaveCommands.h"
#include "shell/documents/SaveCopies.h"
#include "shell/documents/SavingPictures.h"
#include "shell/documents/Templates.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"

namespace {

// The tests need a file that is not wholly read, and here the annotation group plays that part.
// IsBackedUp compares backups with these exact bytes, so a document saved again as RTF can't pass
// for the original.
constexpr const char* Commented = R"({\rtf1 a{\*\annotation remarque}\par})";

// Dialogs hold up the call that opens them, so each test queues the user's keys with Name or
// User.Later first and calls the save command afterwards.
class SavingPartsTest : public ShellTest {
 protected:
  // An empty name leaves what the dialog proposes and only presses Return. The name is captured by
  // value because the step runs after this method has returned.
  void Name(const std::u16string& name) {
    User.Later([=, this] {
      if (!name.empty()) User.Type(name);
      User.Key(VK_RETURN);
    });
  }
  // The document belongs to Documents, so the reference ends when it is closed there.
  TDoc& Open(const std::string& name, std::string_view bytes) {
    EXPECT_TRUE(Documents.OpenFile(WriteFile(name, bytes)));
    App->ProcessMessages();
    return *Documents.Docs.Last();
  }
  static std::u16string PathOf(const std::string& name) { return PathFromNative((Folder / name).string()); }
  static void SelectAll(TDoc& doc) {
    doc.Selection = doc.GetMainTextRange();
    doc.SelectionChanged();
  }
  // The colour has red in its lowest byte, so 0xFF is pure red.
  static std::string RedPicture(TDoc& doc, TPictureFileType type) {
    TShape shape(doc);
    shape.Props.SetProp(spFillColor, 0xFF);
    shape.MakeFillPicture();
    return PictureFileBytes(shape, type);
  }
  // Name and bytes must both match: a backup of a later state under the same name does not count.
  static bool IsBackedUp(std::u16string_view name) {
    return std::ranges::any_of(ListBackups(), [&](const TBackup& backup) {
      return backup.Name == name && LoadFileBytes(backup.Path) == Commented;
    });
  }
};

TEST_F(SavingPartsTest, EveryKindOfPictureOpensAgainInEveryType) {
  TDoc doc;
  for (const TPictureFileType stored : {pfPng, pfJpeg, pfEmf}) {
    TShape shape(doc);
    const std::string bytes = RedPicture(doc, stored);
    ASSERT_TRUE(SetPicture(shape, bytes));
    // Saved in the type it is stored in, a picture keeps its bytes and is not encoded again.
    EXPECT_EQ(PictureFileBytes(shape, stored), shape.Graphic->ReadData());
    for (int type = 0; type < PictureFileTypeCount; type++) {
      TShape again(doc);
      ASSERT_TRUE(SetPicture(again, PictureFileBytes(shape, TPictureFileType(type)))) << stored << " as " << type;
      const std::unique_ptr<TBitmap> bitmap = again.Graphic->GetBitmap();
      // Takes the pixel in the middle, at three bytes each in the order blue, green, red: in a row
      // 100 pixels wide it starts at byte 150. The margins of 9 leave room for what JPEG loses.
      const uint8_t* pixel = bitmap->GetScanLine(bitmap->GetHeight() / 2) + bitmap->GetWidth() / 2 * 3;
      EXPECT_TRUE(pixel[0] < 9 && pixel[1] < 9 && pixel[2] > 246) << stored << " as " << type;
    }
  }
}

TEST_F(SavingPartsTest, PicturesAreNumberedOnFromTheFirstName) {
  TDoc& doc = *Documents.NewDocument();
  for (int i = 0; i < 3; i++) Paste(doc, {.Source = TPasteData::Picture, .Data = RedPicture(doc, pfPng)});
  SelectAll(doc);
  // This file stands in the way of the second picture. From 07 the three pictures therefore become
  // 07, 09 and 10, still with two digits, and 08 keeps its content.
  WriteFile("100% Фото08.png", "mine");
  Name(PathOf("100% Фото07.png"));
  ExecuteCommand(cmSavePictures);
  for (const char* name : {"07", "09", "10"}) {
    EXPECT_EQ(LoadFileBytes(PathOf("100% Фото" + std::string(name) + ".png")), RedPicture(doc, pfPng)) << name;
  }
  EXPECT_EQ(LoadFileBytes(PathOf("100% Фото08.png")), "mine");

  TAnswers user({});
  // The folder does not exist, so the save fails and must say so exactly once.
  EXPECT_FALSE(SavePicture(*doc.Shapes[0], PathOf("nowhere/a.png"), pfPng));
  EXPECT_EQ(user.Asked.size(), 1u);
}

TEST_F(SavingPartsTest, InsertsLieInTheLibrary) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"Oui/non " + std::u16string(60, u'x') + u". Suite");
  SelectAll(doc);
  TAnswers user({});
  // This name climbs out of the library. It is refused with one message and the dialog returns, so
  // a second step is queued to leave it with Escape.
  Name(ClipLibraryFolder() + u"../dehors.rtf");
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(SaveAsInsert(doc));
  EXPECT_EQ(user.Asked.size(), 1u);
  Name({});
  ASSERT_TRUE(SaveAsInsert(doc));
  // The slash can't be in a file name and becomes a space. "Oui non " has 8 characters and 42 of
  // the 60 x follow, so the proposed name ends at 50, before its sentence does.
  EXPECT_EQ(ClipLibraryOptions.RecentClip, ClipLibraryFolder() + u"Oui non " + std::u16string(42, u'x') + u".rtf");

  Paste(doc, {.Source = TPasteData::Picture, .Data = RedPicture(doc, pfPng)});
  doc.Selection = MakeCharFragment(0, 0);
  doc.SelectionChanged();
  Name({});
  ASSERT_TRUE(SaveAsInsert(doc));
  EXPECT_EQ(ClipLibraryOptions.RecentClip, ClipLibraryFolder() + u"Images/Insert 1.png");  // as it is in the document
  for (const TPictureFileType type : {pfPng, pfJpeg}) {
    Paste(doc, {.Source = TPasteData::Picture, .Data = RedPicture(doc, type)});
    TShape& picture = *doc.Shapes[doc.Shapes.Count() - 1];
    picture.Props.ScaleX = picture.Props.ScaleY = 30;
    // The caret stands just behind the pasted picture, so the range from end - 1 to end holds the
    // picture alone.
    const int32_t par = doc.Caret.Par, end = doc.Caret.Offset;
    doc.Select(par, end - 1, par, end);
    Name({});
    ASSERT_TRUE(SaveAsInsert(doc));
    const TShape* again = doc.CreatePictureShape(ClipLibraryOptions.RecentClip);
    ASSERT_TRUE(again);
    // The scale of 30 must survive the way through the file: the picture made from it may differ
    // by 15 units in width at most.
    EXPECT_NEAR(again->GetSize().cx, picture.GetSize().cx, 15) << type;
    // Without this the next paste would replace the selected picture.
    doc.SetCaretAt(par, end, INT32_MAX, cfClearSelection);
  }
}

TEST_F(SavingPartsTest, TextOfAnEncryptedDocumentIsSavedInClearWhenTheUserAgrees) {
  TDoc& doc = *Documents.NewDocument();
  doc.Do.TypeText(u"secret");
  // The format alone makes the document count as encrypted here; no password or file is needed.
  doc.Format = dfCOD;
  SelectAll(doc);
  const std::pair<std::u16string, std::function<bool()>> ways[] = {
      {GetTemplatesFolder() + u"secret.rtf", [&] { return SaveDocument(doc, skTemplate); }},
      {ClipLibraryFolder() + u"secret.rtf", [&] { return SaveAsInsert(doc); }},
      {PathOf("secret.rtf"), [&] { return SaveSelection(doc); }}};
  for (const auto& [file, save] : ways) {
    // No brings the dialog back and leaves no file, Yes writes it. An empty user.Next at the end
    // shows that the question came both times.
    TAnswers user({IDNO, IDYES});
    Name(file);
    User.Later([&] { User.Key(VK_ESCAPE); });  // the dialog has come back
    EXPECT_FALSE(save());
    EXPECT_FALSE(GetFileInfo(file).Exists);
    Name(file);
    EXPECT_TRUE(save());
    EXPECT_TRUE(GetFileInfo(file).Exists && user.Next.empty()) << WideToUtf8(file);
  }
}

TEST_F(SavingPartsTest, TwoColumnsStayTwoColumns) {
  const std::string row = R"(\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell b\cell c\cell\row)";
  TDoc& doc = Open("table.rtf", R"({\rtf1)" + row + row + R"(\pard\par})");
  doc.Selection.Reset();
  // Each row takes four paragraphs, three cells and the end of the row. So 0 and 1 are the first
  // two cells of the first row, 4 and 5 those of the second.
  for (const int par : {0, 1, 4, 5}) doc.Selection.Gather(doc.GetCellRange(par));
  doc.SelectionChanged();
  Name({});
  ASSERT_TRUE(SaveAsInsert(doc));
  EXPECT_EQ(ExtractFilePath(ClipLibraryOptions.RecentClip), ClipLibraryFolder() + u"Tableaux/");
  TDoc saved;
  ASSERT_TRUE(saved.LoadFile(ClipLibraryOptions.RecentClip));
  const TList<TTableRow*> rows = saved.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 2);
  EXPECT_EQ(rows[1]->CellCount(), 2);
}

TEST_F(SavingPartsTest, TheFirstSaveOverWhatWasNotUnderstoodAsksAndKeepsItForGood) {
  // Three answers for thirteen saves: the notice on opening, the first save, which is cancelled,
  // and the second. The eleven saves after that must not ask again.
  TAnswers user({mrOk, mrCancel, mrOk});  // first it is told that there is a comment
  TDoc& doc = Open("remarque.rtf", Commented);
  EXPECT_FALSE(SaveDocument(doc, skSave));
  EXPECT_EQ(LoadFileBytes(doc.FileName), Commented);
  constexpr int64_t minute = 60'000'000'000;
  for (int i = 1; i <= 12; i++) {
    ASSERT_TRUE(SaveDocument(doc, skSave));
    // Moves the file's time on by 6, 12, 18 minutes and so on. The stamp is read again at once,
    // else the next save would take this for a change by another program.
    SetFileModified(doc.FileName, doc.FileStamp.Modified + i * 6 * minute);
    doc.FileStamp = GetFileInfo(doc.FileName);
  }
  EXPECT_EQ(user.Asked.size(), 3u);
  // Makes every backup 121 days older, so that pruning leaves only the one with the original
  // bytes.
  for (const TBackup& backup : ListBackups()) SetFileModified(backup.Path, backup.Made - 121 * 24 * 60 * minute);
  PruneBackups();
  EXPECT_EQ(ListBackups().size(), 1u);
  EXPECT_TRUE(IsBackedUp(u"remarque.rtf"));
}

TEST_F(SavingPartsTest, WhatIsWrittenInABackupGoesToItsDocumentAndAnOpenBackupStays) {
  const TValueScope one(LoadSaveOptions.Backup_MaxFiles, 0);
  TDoc& doc = Open("carnet.rtf", R"({\rtf1 un\par})");
  const auto backUp = [&](int day) {
    BackupDocumentFile(doc, {}, buAtOnce);
    // The day is given in nanoseconds. The next backup then meets a file with a later time.
    SetFileModified(doc.FileName, GetFileInfo(doc.FileName).Modified + day * int64_t{86'400'000'000'000});
  };
  backUp(1);
  const std::u16string place = ListBackupsOf(doc.FileName, dfRTF).at(0).Path;
  ASSERT_TRUE(Documents.OpenFile(place));
  backUp(2);
  EXPECT_TRUE(GetFileInfo(place).Exists);
  TDoc& backup = *Documents.Docs.Last();
  // From here on only the backup is open, and doc must not be used any more.
  Documents.Unregister(doc);
  backup.Do.TypeText(u"soir ");
  Name({});                                               // as proposed
  User.Later([&] { User.Key('O', KeyModifiers::Alt); });  // to replace it
  ASSERT_TRUE(SaveDocument(backup, skSave));
  EXPECT_EQ(WideToUtf8(backup.FileName), WideToUtf8(PathOf("carnet.rtf")));
  EXPECT_NE(LoadFileBytes(backup.FileName).find("soir"), std::string::npos);
}

TEST_F(SavingPartsTest, TheOriginalIsKeptAfterSavingElsewhereAndAfterARecovery) {
  // With ordinary backups switched off, any that is found was made to keep the original.
  const TValueScope off(LoadSaveOptions.Flags, LoadSaveOptions.Flags & ~uint32_t{lfBackups});
  TAnswers user({});
  TDoc& doc = Open("ailleurs.rtf", Commented);
  doc.SaveFile(PathOf("autre.rtf"), dfRTF);
  EXPECT_FALSE(IsBackedUp(u"ailleurs.rtf"));
  // The first save left the original file alone, so nothing had to be kept. This one replaces it,
  // although the document has had another file in between.
  doc.SaveFile(PathOf("ailleurs.rtf"), dfRTF);
  EXPECT_TRUE(IsBackedUp(u"ailleurs.rtf"));

  TDoc& crashed = Open("panne.rtf", Commented);
  crashed.Do.TypeText(u"x");
  crashed.WriteRecoveryCopy();
  // Read through crashed, so it must happen before CloseAll ends that document.
  const std::u16string copy = WriteFile("copie.vad", LoadFileBytes(crashed.RecoveryFileName));
  Documents.CloseAll();
  TDoc recovered;
  // Set before loading, so that LoadFile already meets a recovered document. The new object can
  // know only from the copy that panne.rtf was not wholly read.
  recovered.StateFlags.set(sfRecovered);
  ASSERT_TRUE(recovered.LoadFile(copy));
  recovered.SaveFile(PathOf("panne.rtf"), dfRTF);
  EXPECT_TRUE(IsBackedUp(u"panne.rtf"));
}

}  // namespace
