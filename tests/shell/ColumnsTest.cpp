// The columns dialog, by its keys.
#include "commands/Commands.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Units.h"
#include "tests/shell/ShellTest.h"
#include "ui/ObjectCommandIds.h"

namespace {

// Drives the columns dialog by its keys and checks the section formats that come out. The command
// returns only when the dialog is closed, so a test first queues its keys with Set and Key.
// RunDialog then queues the closing key and opens the dialog, which receives them in that order.
class ColumnsTest : public ShellTest {
 protected:
  TDoc& Open(std::string text) {
    // The tests type lengths as bare numbers, so "5" must mean 5 cm: 5 / 2.54 * 1440 = 2835 twips.
    GeneralOptions.Measurements = muCentimetres;
    Documents.OpenFile(WriteFile("colonnes.rtf", "{\\rtf1\\paperw11906\\margl1417\\margr1417" + text + "}"));
    return *Documents.Active;
  }
  // Alt and a letter, then what is typed there.
  void Set(int letter, std::u16string text = {}) {
    User.Later([=, this] {
      User.Key(letter, KeyModifiers::Alt);
      User.Type(text);
    });
  }
  void Key(int key) {
    User.Later([=, this] { User.Key(key); });
  }
  void RunDialog(int lastKey = VK_RETURN) {
    Key(lastKey);
    ASSERT_TRUE(ExecuteCommand(cmColumns));
  }
};

TEST_F(ColumnsTest, PresetsAndWidths) {
  TDoc& doc = Open(" texte");
  Set('G');
  RunDialog();
  // The text is 11906 - 2 * 1417 = 9072 wide; less the gap of 720, 8352 is shared one to two.
  EXPECT_EQ(doc.Sections[0]->Format.Columns[0].Width, 2784);
  EXPECT_EQ(doc.Sections[0]->Format.Columns[1].Width, 5568);
  Set('L', u"5");  // the last column takes the rest
  RunDialog();
  EXPECT_NEAR(doc.Sections[0]->Format.Columns[0].Width, 2835, 1);
  EXPECT_EQ(doc.Sections[0]->Format.Columns[0].Width + doc.Sections[0]->Format.Columns[1].Width, 9072 - 720);
  Set('R');
  Set('L', u"5");
  RunDialog();
  EXPECT_EQ(doc.Sections[0]->Format.ColumnCount, 3);
  // Three columns of 2835 leave 9072 - 8505 = 567 for two gaps.
  EXPECT_NEAR(doc.Sections[0]->Format.ColumnSpacing, 283, 1);
}

TEST_F(ColumnsTest, MixedCountsStay) {
  TDoc& doc = Open("\\cols2 un\\sect\\sectd\\cols3 deux");
  doc.SelectStory();
  Set('S');
  RunDialog();
  for (const int section : {0, 1}) {
    EXPECT_EQ(doc.Sections[size_t(section)]->Format.ColumnCount, 2 + section);
    EXPECT_EQ(doc.Sections[size_t(section)]->Format.SeparatorLine, 1);
  }
}

TEST_F(ColumnsTest, ASelectedBreakStandsForTheSectionThatItEnds) {
  TDoc& doc = Open(" un\\sect\\sectd deux");
  // Character 2 follows "un" and is the section break itself.
  doc.Select(0, 2, 0, 3);
  Set('N', u"2");
  RunDialog();
  ASSERT_EQ(doc.Sections.size(), 2u);
  EXPECT_EQ(doc.Sections[0]->Format.ColumnCount, 2);
  EXPECT_EQ(doc.Sections[1]->Format.ColumnCount, 1);
}

TEST_F(ColumnsTest, AnImpossibleCountStopsOk) {
  TDoc& doc = Open(" texte");
  for (const char16_t* count : {u"0", u"65"}) {
    Set('N', count);
    Key(VK_RETURN);
    Key(VK_RETURN);  // the warning
    RunDialog(VK_ESCAPE);
    // A step left over would mean that OK had closed the dialog without a warning.
    EXPECT_FALSE(User.StepsLeft());
    EXPECT_FALSE(doc.CanUndo());
  }
}

}  // namespace
