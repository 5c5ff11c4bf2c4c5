// A preview leaves no trace, and asks nothing.
#include "foundation/core/DocFormats.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Encryption.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/RecentFiles.h"
#include "platform/System.h"
#include "platform/User.h"
#include "tests/shell/ShellTest.h"
#include "ui/docwindow/DocPreviewer.h"

namespace {

using PreviewerTest = ShellTest;

// Files that can't be shown make Load return false without a box. The good file is loaded last, so
// the document looked at and painted below is that one, and it must keep no file and add nothing
// to the recent documents.
TEST_F(PreviewerTest, ItShowsWhatItCanAndSaysNothingElse) {
  TDoc secret;
  secret.LoadBytes("{\\rtf1 secret}");
  secret.Password = EncryptString("mot de passe");
  const std::u16string good = WriteFile("bon.rtf", "{\\rtf1\\fs200 Titre}");
  const TAnswers answers({});
  TDocPreviewer previewer;
  EXPECT_FALSE(previewer.Load(WriteFile("secret.cod", secret.WriteBytes(dfCOD))));
  // The length is given because the bytes hold zeros, at which a plain literal would end.
  EXPECT_FALSE(previewer.Load(WriteFile("casse.docx", std::string("PK\3\4\0\0\0\1\2", 9))));
  // This device never comes to an end, so reading until the end of the file would never come back.
  EXPECT_FALSE(previewer.Load(u"/dev/zero"));
  EXPECT_TRUE(previewer.Load(WriteFile("texte.doc", "Un texte de DOS.\x1A")));
  ASSERT_TRUE(previewer.Load(good));
  EXPECT_TRUE(answers.Asked.empty());
  EXPECT_FALSE(previewer.Doc->File);
  EXPECT_LT(RecentDocsList.IndexOfW(good), 0);

  TBitmap bitmap;
  bitmap.SetSize(200, 200);
  previewer.RenderFirstPage(bitmap, true);
  int inked = 0;
  // Compares a column through the title with the bottom right corner, which is taken as blank
  // paper.
  for (int y = 0; y < 200; y++) inked += bitmap.GetCanvas().GetPixel(30, y) != bitmap.GetCanvas().GetPixel(199, 199);
  EXPECT_GT(inked, 0);
}

TEST_F(PreviewerTest, EscapeGivesItUp) {
  std::string rtf = "{\\rtf1 ";
  for (int i = 0; i < 100000; i++) rtf += "a\\par\n";
  const std::u16string file = WriteFile("long.rtf", rtf + "}");
  TDocPreviewer previewer;
  // Moves on by a second at each call, so that loading seems long, however quick it is.
  const auto slow = [] {
    static uint64_t time = GetTickCount64();
    return time += 1000;
  };
  const TValueScope<uint64_t (*)()> clock(ProgressClock, slow);
  keybd_event(VK_ESCAPE, 0);
  EXPECT_FALSE(previewer.Load(file));
  keybd_event(VK_ESCAPE, KEYEVENTF_KEYUP);
  // With the key released, the same previewer loads the same file, so giving up must leave nothing
  // behind.
  EXPECT_TRUE(previewer.Load(file));
}

}  // namespace
