// The ten numbered places and their pad.
#include "editing/places/FastPlaces.h"

#include "editing/Actions.h"
#include "editing/places/RecentPlaces.h"
#include "foundation/core/DocFormats.h"
#include "tests/shell/ShellTest.h"

namespace {

// Numbered places are set through the pad or directly, and Ctrl with the digit jumps back to them.
// The test follows one place through edits, a jump from another document and the closing of its
// own.
class FastPlacesTest : public ShellTest {
 protected:
  void Key(int key, KeyModifiers modifiers = KeyModifiers::None) {
    User.Key(key, modifiers);
    Wait();
  }
};

TEST_F(FastPlacesTest, APlaceFollowsItsTextAndEndsWithItsDocument) {
  ASSERT_TRUE(Documents.OpenFile(WriteFile("lieux.rtf", "{\\rtf1 un deux\\par trois quatre}")));
  TDoc& doc = *Documents.Active;
  doc.SetCaretAt(1, 6);
  Wait();
  for (int tap = 0; tap < 3; tap++) User.Key(VK_CONTROL);  // too slowly
  Wait();
  // Queued first, so that the digit is there when the two quick taps of Ctrl have opened the pad.
  User.Later([&] { User.Key('3'); });
  for (int tap = 1; tap < 3; tap++) {
    for (const UINT message : {UINT{CN_KEYDOWN}, WM_KEYUP}) Documents.FormOf(doc).Perform(message, VK_CONTROL);
  }
  ASSERT_TRUE(FindFastPlace(3));
  EXPECT_EQ(doc.WriteBytes(dfRTF).find("fastnav"), std::string::npos);
  SetFastPlace(doc, 4);
  {
    const TAnswers answers({});
    // Setting a place doesn't count as a change, so closing asks nothing.
    EXPECT_TRUE(Documents.FormOf(doc).CloseQuery());
    EXPECT_TRUE(answers.Asked.empty());
  }

  doc.SetCaretAt(1, 0);
  // The return adds a paragraph and "b " two characters, so the place moves from (1, 6) to (2, 8).
  doc.Do.TypeText(u"a\rb ");
  TDoc& other = *Documents.NewDocument();
  other.Do.TypeText(u"ailleurs");
  Key('3', KeyModifiers::Ctrl);
  EXPECT_EQ(Documents.Active, &doc);
  EXPECT_EQ(doc.Caret, (TDocPos{2, 8}));
  GoToRecentPlace(doc);
  EXPECT_EQ(Documents.Active, &other) << "where the jump began";

  Documents.Unregister(doc);
  Key('3', KeyModifiers::Ctrl);
  EXPECT_FALSE(FindFastPlace(3));
  // The place is gone, so the key leaves the caret after "ailleurs".
  EXPECT_EQ(other.Caret, (TDocPos{0, 8}));
}

}  // namespace
