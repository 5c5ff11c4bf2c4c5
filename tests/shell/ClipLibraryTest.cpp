// Inserts on the control board, and the previews of files.
#include <sys/stat.h>

#include "foundation/core/DocFormats.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/ToolOptions.h"
#include "platform/Files.h"
#include "shell/documents/ClipNotes.h"
#include "tests/shell/BoardTest.h"
#include "ui/EditCommandIds.h"
#include "ui/board/clips/ClipLibraryPage.h"
#include "ui/dialogs/files/FilePreviewPanel.h"
#include "ui/framework/viewers/PreviewView.h"

namespace {

// Puts files into a folder of the clip library and checks how its page, commands and previews
// treat them, then turns to encrypted files and the clip notes. The fixture writes to its own
// folder beneath the library root and deletes it afterwards. A typical test opens a document with
// the page shown, adds a clip, lets the pages settle and compares text, files or the questions
// gathered by a TAnswers object.
class ClipLibraryTest : public BoardTest {
 protected:
  void TearDown() override {
    // A file left behind would spoil the next count: the double-click test expects exactly one
    // clip after adding one.
    DeleteFolderTree(Clips());
    BoardTest::TearDown();
  }
  static std::u16string Clips() { return ClipLibrary().GetRoot().Path + u"Essais/"; }
  static TClipLibraryPage& Page() { return *ShownPage<TClipLibraryPage>(pnClipLibrary); }

  std::u16string AddClip(std::u16string_view name, std::string_view bytes) {  // it becomes the current one
    const std::u16string path = Clips() + std::u16string(name);
    std::filesystem::create_directories(NativePath(Clips()));
    SaveFileBytes(path, bytes);
    ClipLibraryOptions.RecentClip = path;
    // The bytes go straight to the disk, so the flag has to say that the last scan is out of date.
    // RequestUpdate and Settle then let the page catch up before a test looks at it.
    ClipLibraryChanged = true;
    Form.RequestUpdate();
    Settle();
    return path;
  }
};

TEST_F(ClipLibraryTest, ADoubleClickPlacesAnInsert) {
  TDoc& doc = Open("fin", pnClipLibrary);
  AddClip(u"Salut.rtf", R"({\rtf1 Bonjour })");
  ASSERT_EQ(Page().Clips->GetCount(), 1);
  EXPECT_FALSE(Page().Preview->IsEmpty());
  User.DoubleClick(Page().Clips->GetHandle(), Middle(Page().Clips->GetItemRect(0)));
  Settle();
  EXPECT_EQ(TextOf(doc), u"Bonjour fin ");
  // The length includes the paragraph mark, so one less is the place right before it.
  doc.SetCaretAt(0, doc.GetParLength(0) - 1);
  AddClip(u"Merci.rtf", R"({\rtf1\fs20 Merci})");
  ASSERT_TRUE(ExecuteCommand(cmPlaceClip));
  EXPECT_EQ(TextOf(doc), u"Bonjour fin Merci ");  // apart from the words before it, and like them
  // In "Bonjour fin Merci" offset 14 is the r of Merci and offset 9 the i of fin. The clip's own
  // \fs20 must have given way.
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(14)[cpSize], doc.Pars[0]->GetPlainFormat(9)[cpSize]);
}

TEST_F(ClipLibraryTest, AThumbnailKeepsTheProportions) {
  Open("", pnClipLibrary);
  TBitmap picture;
  picture.SetSize(300, 150);
  picture.GetCanvas().FillRectWithColor(0x2060C0, {0, 0, 300, 150});
  // The empty clip only provides folder and path. The picture overwrites it, which is why the
  // library is marked as changed once more.
  const std::u16string path = AddClip(u"Bleu.bmp", "");
  picture.SaveToFile(path);
  ClipLibraryChanged = true;
  const TClipLibFolder& folder = *FindClipFolder(ClipLibrary().GetRoot(), Clips());
  const auto thumbnail = Page().Thumbnails.GetThumbnail(folder, folder.Files[0]);
  ASSERT_TRUE(thumbnail);
  // The longer side shrinks from 300 to 40, so the other goes from 150 to 150 * 40 / 300 = 20.
  EXPECT_EQ(std::pair(thumbnail->GetWidth(), thumbnail->GetHeight()), std::pair(40, 20));
  const std::string hint = Page().Thumbnails.GetHint(path);
  EXPECT_LT(hint.find("300"), hint.find("150"));
}

TEST_F(ClipLibraryTest, WhatCannotBeReadOrIsAProgramIsRefusedAloud) {
  Open("", pnClipLibrary);
  TAnswers answers({});
  AddClip(u"Abîmée.png", "\x89PNG ruines");
  EXPECT_TRUE(Page().Preview->IsEmpty());
  // Merely showing a damaged picture stays silent. The questions counted below come from the two
  // commands.
  EXPECT_TRUE(answers.Asked.empty());
  ExecuteCommand(cmCopyInsert);
  AddClip(u"Lettre", "#!/bin/sh\n");
  ExecuteCommand(cmEditInsert);
  ASSERT_EQ(answers.Asked.size(), 2u);
  EXPECT_NE(answers.Asked[1].find("programme"), std::string::npos);
}

TEST_F(ClipLibraryTest, RenamingNeverReplaces) {
  Open("", pnClipLibrary);
  // Deux.txt is added last and so is the current clip, the one that the command renames.
  const std::u16string other = AddClip(u"Un.txt", "un"), path = AddClip(u"Deux.txt", "deux");
  TAnswers answers({});
  AnswerPrompt(cmRenameInsert, {u"Un"});
  EXPECT_EQ(answers.Asked.size(), 1u);
  EXPECT_EQ(LoadFileBytes(other) + LoadFileBytes(path), "undeux");
  EXPECT_FALSE(RenameFile(path, other));
  // This differs from Un.txt in case alone and is accepted, so both files stand side by side.
  AnswerPrompt(cmRenameInsert, {u"un"});
  EXPECT_EQ(LoadFileBytes(Clips() + u"un.txt"), "deux");
}

TEST_F(ClipLibraryTest, AScanDoesNotRunInCircles) {
  AddClip(u"Un.txt", "un");
  // The link leads from inside the library back to its root. A scan that followed it would meet
  // Un.txt again on each round.
  std::filesystem::create_directory_symlink(NativePath(ClipLibrary().GetRoot().Path), NativePath(Clips() + u"Retour"));
  ClipLibraryChanged = true;
  EXPECT_EQ(CollectClips(u"un", csAllClips).size(), 1u);
}

TEST_F(ClipLibraryTest, OnlyOrdinaryFilesArePreviewed) {
  const std::u16string letter = WriteFile("lettre.rtf", R"({\rtf1 Madame,})"), folder = ExtractFilePath(letter);
  // Opening a named pipe for reading normally blocks until somebody writes to it, so a preview
  // that tried would hang here.
  mkfifo(NativePath(folder + u"tube.rtf").c_str(), 0600);
  TAnswers answers({});
  for (uint8_t mode : {pvContents, pvPages, pvProperties}) {
    TForm form(nullptr);
    auto* panel = new TFilePreviewPanel(&form, &mode);
    panel->SetParent(&form);
    for (const std::u16string& name : {letter, folder + u"*.rtf", folder + u"tube.rtf", folder}) {
      panel->ShowFile(name, AnyFormat);
      EXPECT_EQ(panel->IsValid(), name == letter);
    }
  }
  EXPECT_TRUE(answers.Asked.empty());
}

TEST_F(ClipLibraryTest, ThePasswordOfAPreviewOpensItsFileOnce) {
  TDoc secret;
  secret.LoadBytes("{\\rtf1 secret}");
  secret.Password = EncryptString("sesame");
  const std::u16string file = WriteFile("secret.cod", secret.WriteBytes(dfCOD));
  uint8_t mode = pvContents;
  TForm form(nullptr);
  auto* panel = new TFilePreviewPanel(&form, &mode);
  panel->SetParent(&form);
  panel->ShowFile(file, AnyFormat);
  ASSERT_TRUE(!panel->IsValid() && Says(*panel->Properties, u"crypté"));
  // The keys are queued first because the password prompt opens and closes within the click on the
  // link.
  User.Later([&] {
    User.Type(u"sesame");
    User.Key(VK_RETURN);
  });
  panel->Properties->OnLinkClick({}, {}, false);
  EXPECT_TRUE(panel->IsValid());

  ASSERT_TRUE(Documents.OpenFile(file));
  Documents.CloseAll();
  // The password from the preview served for one opening. Now the prompt comes again, and Escape
  // makes the opening fail.
  User.Later([&] { User.Key(VK_ESCAPE); });
  EXPECT_FALSE(Documents.OpenFile(file));
}

TEST_F(ClipLibraryTest, ClearedNotesHaveTheStylesOfTheTemplate) {
  TClippyBank& notes = GetClipNotesBank();
  const int usual = notes.Doc->Styles.Count();
  TDoc& doc = Open(R"({\stylesheet{\s0 Normal;}{\s1\i Rare;}}\s1\i un\par deux)", pnBookmarks);
  doc.Select(0, 0, 1, 0);
  notes.CopyFragment(doc);
  const std::u16string text = TextOf(*notes.Doc);
  ASSERT_GT(notes.Doc->Styles.Count(), usual);
  notes.Clear();
  EXPECT_EQ(notes.Doc->Styles.Count(), usual);
  EXPECT_FALSE(notes.CanClear());
  notes.Doc->Undo();
  EXPECT_EQ(TextOf(*notes.Doc), text);
  EXPECT_EQ(notes.Doc->Pars[0]->GetStyle()->DisplayName, u"Rare");

  // A folder in the place of the notes' file makes saving fail. The answers differ in mrNo and
  // mrYes: the first call must report false, the second true.
  std::filesystem::create_directories(NativePath(GetClipNotesFilePath()));
  TAnswers answers({mrCancel, mrNo, mrCancel, mrYes});
  EXPECT_FALSE(SaveClipNotesAtExit());
  EXPECT_TRUE(SaveClipNotesAtExit());
  FreeClipNotesBank();
}

}  // namespace
