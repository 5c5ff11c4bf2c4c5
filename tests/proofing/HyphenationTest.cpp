// Words at the ends of lines.
#include "proofing/Hyphenation.h"

#include <set>

#include "editing/Actions.h"
#include "tests/proofing/ProofingTest.h"

namespace {

// Checks where words break, mostly by what stands at the ends of laid out lines. MakeText pushes
// the same word along the lines, and LineEnds paginates and gathers the parts of words left there.
// The results are compared as sets, so each expected break must occur at least once and no other
// may.
class Hyphenation : public ProofingTest {
 protected:
  // Paragraphs in which the word meets the end of a line at every letter.
  static std::unique_ptr<TDoc> MakeText() {
    std::string text;
    for (int par = 0; par < 24; par++) {
      text += std::string(static_cast<size_t>(par) + 1, 'i');
      for (int i = 0; i < 16; i++) text += " dictionnaire";
      text += "|";
    }
    return Make(text);
  }

  static std::set<std::string> LineEnds(TDoc& doc) {
    doc.PaginateAll();
    std::set<std::string> ends;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      for (const TLine* line : doc.Pars[par]->Lines) {
        std::string text = WideToUtf8(doc.Pars[par]->GetText().substr(0, static_cast<size_t>(line->EndChar())));
        std::erase(text, scOptionalHyphen);
        // A line that ends in a space or a paragraph mark has broken no word. Otherwise "iii
        // dictionnaire dic" gives "dic"; with no space, npos + 1 is 0 and the whole text counts.
        if (text.back() > ' ') ends.insert(text.substr(text.rfind(' ') + 1));
      }
    }
    return ends;
  }
};

TEST_F(Hyphenation, BreaksWhereThePatternsOrTheUserSay) {
  const auto doc = MakeText();
  SetHyphOptions(*doc, {.Automatic = true, .Zone = 0});
  EXPECT_EQ(LineEnds(*doc), (std::set<std::string>{"dic", "diction"}));
  doc->Undo();
  EXPECT_TRUE(LineEnds(*doc).empty());
  GetHyphManager().SetExceptions(French, {u"Dicti-onnaire"});
  // The exception has to survive saving and reading again. It then stands in for the patterns, so
  // "dic" and "diction" are gone.
  Restart();
  doc->Redo();
  EXPECT_EQ(LineEnds(*doc), std::set<std::string>{"dicti"});
}

TEST_F(Hyphenation, TheStressMarksOfCyrillicWordsAreNoLetters) {
  constexpr int32_t russian = 1049;
  GetHyphManager().SetExceptions(russian, {u"здрав-ствуй-те"});
  // Five letters and an accent precede the first break, hence 6; ten letters and two marks precede
  // the second, hence 12.
  EXPECT_EQ(GetHyphManager().GetBreakPositions(russian, u"Здра\u0301вствуи\u0306те"), (std::vector{6, 12}));
}

TEST_F(Hyphenation, TheManualPassIsOneStepAndCountsWhatItSkips) {
  const auto doc = MakeText();
  doc->Do.FormatParagraphs(TFragment{{0, 0}, {1, 1}}, {{ppNoHyphenation, 1}});
  const std::string before = TextOf(*doc);
  int asked = 0;
  HyphenateManually(*doc, {.Zone = 0}, [&](const TWordToBreak& word) {
    EXPECT_EQ(word.Word, u"dictionnaire");
    EXPECT_EQ(word.Breaks, (std::vector{3, 7}));
    EXPECT_EQ(doc->GetText(doc->Selection[0]), u"dictionnaire");
    // 3 puts a hyphen behind "dic", 0 puts none, so "diction" never ends a line.
    return ++asked % 2 ? 3 : 0;
  });
  ASSERT_GT(asked, 4);
  EXPECT_EQ(LineEnds(*doc), std::set<std::string>{"dic"});
  EXPECT_NE(Messages.at(0).find("a sauté les 2 paragraphes"), std::string::npos);

  const std::string hyphenated = TextOf(*doc);
  HyphenateManually(*doc, {.Zone = 0}, [&](const TWordToBreak&) { return std::nullopt; });
  EXPECT_EQ(Messages.size(), 1u);
  // 0 also takes out a hyphen from an earlier pass. The cancelled pass left no step, so the two
  // undos below go back over this pass and the first.
  HyphenateManually(*doc, {.Zone = 0}, [&](const TWordToBreak&) { return 0; });
  EXPECT_EQ(TextOf(*doc), before);
  doc->Undo();
  EXPECT_EQ(TextOf(*doc), hyphenated);
  doc->Undo();
  EXPECT_EQ(TextOf(*doc), before);
  EXPECT_EQ(doc->Hyphenation, THyphenation());
}

}  // namespace
