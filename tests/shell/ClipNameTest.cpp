// Clips that are called by their names while typing.
#include "commands/clipboard/ClipLibrary.h"
#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "tests/shell/ShellTest.h"
#include "ui/board/clips/ClipNamePopup.h"

namespace {

// Types clip names behind asterisks and checks which clips are offered and what Enter and Escape
// leave in the line. SetUp turns completion on and fills a folder with three clips, one of them
// empty, before the document is made. Type returns the number of offers after the popup had time
// to follow.
class ClipNameTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    ClipLibraryOptions.Flags |= clCompletion;
    const std::u16string folder = ClipLibrary().GetRoot().Path + u"Zyxlettres/";
    CreateDirectoryW(folder);
    SaveFileBytes(folder + u"Abc un.rtf", "{\\rtf1 Premier}");
    SaveFileBytes(folder + u"abc deux.rtf", "{\\rtf1 Second}");
    SaveFileBytes(folder + u"Vide.rtf", "");
    Doc = Documents.NewDocument();
    Wait();
  }
  void TearDown() override {
    ClipLibraryOptions = {};
    ShellTest::TearDown();
  }
  size_t Type(std::u16string_view text) {
    User.Type(text);
    Wait();
    return GetOfferedClips().size();
  }
  void Key(int key) {
    User.Key(key);
    Wait();
  }
  std::u16string Line() { return Doc->GetSpanText({{0, 0}, Doc->GetParLength(0) - 1}); }

  TDoc* Doc;
};

TEST_F(ClipNameTest, ThreeLettersListTheClipsAndEnterInsertsOne) {
  EXPECT_EQ(Type(u"****abc"), 0u);
  Doc->Do.InsertField(ftPage);
  const std::u16string before = Line();
  // Two letters offer nothing yet. The third brings both clips, whatever the case of their first
  // letter.
  EXPECT_EQ(Type(u"*ab"), 0u);
  EXPECT_EQ(Type(u"c"), 2u);
  Key(VK_UP);  // round to the last
  Key(VK_RETURN);
  EXPECT_EQ(Line(), before + u"Premier");
  EXPECT_FALSE(Doc->HasSelection());
  EXPECT_EQ(Doc->Caret.Offset, Doc->GetParLength(0) - 1);
  EXPECT_EQ(GetClipName(ClipLibraryOptions.RecentClip), u"Abc un");
  Doc->Undo();
  // One undo takes the clip out and puts the typed name back.
  EXPECT_EQ(Line(), before + u"*abc");
  EXPECT_EQ(Type(u" ***"), 3u) << "those beside it";
}

TEST_F(ClipNameTest, AFolderIsOpenedAndEscapeTakesTheNameAway) {
  EXPECT_EQ(Type(u"A**zyx"), 1u);
  Key(VK_RETURN);
  // Choosing the folder lists its three files, Vide.rtf included.
  EXPECT_EQ(GetOfferedClips().size(), 3u);
  Key(VK_ESCAPE);
  EXPECT_EQ(Line(), u"A");
}

TEST_F(ClipNameTest, WhatWasTypedStaysWhenTheClipCannotBeRead) {
  // Vide.rtf has no bytes, so Enter finds nothing to insert.
  EXPECT_EQ(Type(u"A*vid"), 1u);
  Key(VK_RETURN);
  EXPECT_EQ(Line(), u"A*vid");
  EXPECT_FALSE(Doc->HasSelection());
}

}  // namespace
