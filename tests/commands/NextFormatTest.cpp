// The next character looks as the toolbars say, whatever was done before it.
#include <random>

#include "tests/commands/CommandWindow.h"
#include "ui/ParagraphCommandIds.h"

namespace {

constexpr KeyModifiers Ctrl = KeyModifiers::Ctrl, Alt = KeyModifiers::Alt;

// The part of a character format that these tests compare; other properties may differ unnoticed.
// The stream operator lets a failed assertion print both sides readably.
struct TShown {
  int32_t Bold, Italic, Size, Font;
  bool operator==(const TShown&) const = default;
  explicit TShown(const TCharFormat& format)
      : Bold(format[cpBold]), Italic(format[cpItalic]), Size(format[cpSize]), Font(format[cpFont]) {}
  friend std::ostream& operator<<(std::ostream& out, const TShown& shown) {
    return out << (shown.Bold ? "bold " : "") << (shown.Italic ? "italic " : "") << shown.Size << " " << shown.Font;
  }
};

}  // namespace

TEST_F(CommandTest, TheNextCharacterLooksAsTheToolbarShows) {
  Open();
  AnswerDialogs();
  Doc.SelectionChanged();
  const auto shown = [&] { return TShown(Doc.GetCaretCharFormat()); };
  const auto write = [&](uint32_t seed) {
    std::mt19937 random(seed);
    std::string done = "seed " + std::to_string(seed) + ":";
    for (int step = 0; step < 60; step++) {
      // Taken before the key is pressed. A case that leaves it alone therefore claims that its key
      // keeps all four properties, as Enter must.
      TShown expected = shown();
      switch (random() % 8) {
        case 0:
        case 1:
        case 2: {
          const char16_t letter = random() % 4 ? u'a' : u' ';
          done += letter == u'a' ? " a" : " _";
          Type({&letter, 1});
          // After typing, the caret stands behind the new letter, and its offset names that letter
          // here: GetPlainFormat counts characters from 1.
          const TShown typed(Doc.Pars[Doc.Caret.Par]->GetPlainFormat(Doc.Caret.Offset));
          ASSERT_EQ(typed, expected) << done;
          break;
        }
        case 3:
          done += " Enter";
          Key(VK_RETURN);
          break;
        case 4:
          done += " bold";
          Key('G', Ctrl);
          expected.Bold = !expected.Bold;
          break;
        case 5:
          done += " italic";
          Key('I', Ctrl);
          expected.Italic = !expected.Italic;
          break;
        case 6: {
          const char key = "EMJ"[random() % 3];
          done += std::string(" Ctrl+") + key;
          Key(key, Ctrl);
          break;
        }
        case 7:
          if (random() % 2) {
            // Alt+X turns the hex digits before the caret into a character. The space keeps them
            // apart from a typed "a", itself a hex digit.
            done += " 2460";
            Type(u" 2460");
            Key('X', Alt);
          } else {
            constexpr int arrows[] = {VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_END};
            const int arrow = arrows[random() % std::size(arrows)];
            done += " arrow " + std::to_string(arrow);
            Key(arrow);
            // An arrow may reach text of another look, so the expectation is read again. The next
            // letter typed puts it to the test.
            expected = shown();
          }
          break;
      }
      ASSERT_EQ(shown(), expected) << done;
    }
  };
  for (uint32_t seed = 1; seed <= 20; seed++) {
    write(seed);
    // The next seed starts from the text as it was opened.
    Doc.UndoAll();
    Run();
  }
}

TEST_F(CommandTest, ASelectedNumberIsFormattedAndDeletedWithoutItsText) {
  TDocBuilder(Doc).Pars(3, u"point");
  Open();
  AnswerDialogs();
  Doc.SelectStory();
  ExecuteCommand(cmNumbers);
  Doc.SetCaretAt(0, 0, 0, cfClearSelection);
  Form->SelectListNumbers({1, 0}, 1);
  Key('G', Ctrl);
  // Offset 1 is the "p" and 6 the paragraph mark behind the five letters. A number's look is kept
  // in that mark, so the text stays plain.
  EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(1)[cpBold], 0);
  EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(6)[cpBold], 1);
  Key('G', Ctrl);
  EXPECT_EQ(Doc.Pars[1]->GetPlainFormat(6)[cpBold], 0);
  Key(VK_DELETE);
  EXPECT_EQ(Text(1), u"point");
  EXPECT_FALSE(Doc.Pars[1]->GetList() || Doc.HasSelection());
  EXPECT_TRUE(Doc.Pars[2]->GetList());
  Form->SelectListNumbers({2, 0}, 2);  // those of the whole list
  // Typing over selected numbers goes into the text and leaves the list, whereas Delete took
  // paragraph 1 out of it.
  Type(u"x");
  EXPECT_EQ(Text(2), u"xpoint");
  EXPECT_TRUE(Doc.Pars[2]->GetList());
}

TEST_F(CommandTest, TheNextWordGoesWithTheSpaceBeforeIt) {
  TDocBuilder(Doc).Par(u"un deux trois");
  Open();
  // From behind "un", the five characters of " deux" go, so one space is left before "trois".
  Doc.SetCaretAt(0, 2);
  Key(VK_DELETE, Ctrl);
  EXPECT_EQ(Text(), u"un trois");
}
