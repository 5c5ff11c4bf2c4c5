// Typing in a long paragraph wraps only some of its lines again.
#include <gtest/gtest.h>

#include <array>
#include <random>

#include "document/layout/DocLayout.h"
#include "editing/ActionKinds.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/undo/UndoKinds.h"
#include "tests/editing/TestDoc.h"

namespace {

// Registers itself as Hyphenator for as long as it lives, so the documents laid out with it must
// be gone before it is. Breaks are allowed behind each second letter while at least two letters
// are left: a word of five gets just 2, since 4 would leave a single letter.
struct TPairs : THyphenator {  // "ab-cd-ef"
  TPairs() { Hyphenator = this; }
  ~TPairs() override { Hyphenator = nullptr; }
  std::vector<int> GetBreakPositions(int32_t language, std::u16string_view word) override {
    std::vector<int> positions;
    for (int i = 2; i + 2 <= std::ssize(word); i += 2) positions.push_back(i);
    return positions;
  }
};

}  // namespace

TEST(LongPars, LinesAreThoseOfAFreshLayoutAfterAnyEdit) {
  const TPairs hyphenator;
  for (unsigned seed = 0; seed < 42; seed++) {
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Both ends count: number(3) gives 0 to 3, so number(n) == 0 comes true about once in n + 1
    // draws.
    const auto number = [&](int most) { return static_cast<int>(random() % static_cast<unsigned>(most + 1)); };
    // A page break follows a word about once in wordsPerPage + 1 draws, so the 300 words get
    // hardly any, about seven, or about 75.
    const int wordsPerPage = std::array{10'000, 40, 3}[seed % 3];
    const auto word = [&] {
      std::u16string text;
      const int endless = seed % 20 == 0 && number(99) == 0 ? 5000 : 0;
      // The loop runs down to zero, so there is one letter more than the number drawn: 1 to 10 as
      // a rule, 1 to 301 for one word in 13. With endless it is 5001 to 5010, a word that has to
      // be broken over many lines.
      for (int i = number(12) == 0 ? number(300) : number(9) + endless; i >= 0; i--) text += u"aeimrst/"[number(7)];
      return text + (number(40) == 0 ? u'\t' : u' ');
    };
    TTestDoc doc;
    doc.Hyphenation.Automatic = seed % 2 == 0;
    doc.Hyphenation.ConsecutiveLimit = seed % 3;
    TPageSetup& setup = doc.Sections[0]->PageSetup;
    setup.Width = setup.Left + setup.Right + 2400;
    setup.Height = setup.Top + setup.Bottom + 1700;
    TDocBuilder builder(doc);
    builder.Par(u"Avant");
    for (int i = wordsPerPage == 3 ? number(3) : 0; i > 0; i--) builder.Special(scPageBreak);
    for (int i = 0; i < 300; i++) {
      builder.Text(word());
      if (number(wordsPerPage) > 0) continue;
      if (number(1) == 0) builder.Special(scLineBreak);
      builder.Special(scPageBreak);
    }
    builder.Par(
        {}, {{ppAlignment, static_cast<int32_t>(seed % 4)}, {ppFirstIndent, number(1) * 300}, {ppSpaceBefore, 100}});
    builder.Par(u"Après");
    doc.PaginateAll();
    for (int edit = 0; edit < 12; edit++) {
      // Earlier edits may have split the long paragraph, so the longest one is looked up anew;
      // among equal lengths the first found stays.
      int par = 1;
      for (int i = 1; i <= doc.GetStoryEnd(stMainText); i++) {
        if (doc.GetParLength(i) > doc.GetParLength(par)) par = i;
      }
      // The length counts the paragraph mark, so last is the offset in front of it, and range,
      // which ends there at the latest, leaves the mark alone.
      const int last = doc.GetParLength(par) - 1;
      // One edit in four falls on the first six offsets. Edits 0, 3, 6 and 9 then move on to the
      // nearest page break from there, or close to the end if none follows.
      int at = number(number(3) == 0 ? 5 : last - 1);
      while (edit % 3 == 0 && at < last - 1 && doc.Pars[par]->GetChar(at) != scPageBreak) at++;
      const int end = std::min(at + number(20), last);
      const TFragment range = MakeParFragment(par, at, end);
      doc.SetCaretAt(par, at);
      if (const int kind = number(7); kind > 5) {
        doc.Do.TypeText(u"\r");
      } else if (kind == 5) {
        doc.Do.DeleteText(MakeFragment(par, last, par + 1, 0));
      } else if (kind == 0) {
        doc.Do.DeleteText(range);
      } else if (kind == 1) {
        doc.Do.FormatFont(TCompoundFragment(range), {{cpSize, 8 + number(9)}});
      } else if (kind == 2) {
        doc.Undo();
      } else {
        doc.Do.TypeText(number(2) == 0 ? word() : number(wordsPerPage) == 0 ? u"\f" : u"i");
      }
      doc.AfterEdit();
      doc.PaginateAll();
      // The dump is taken before the pages are freed, as it must show what the edit has kept. The
      // layout made anew for the comparison is also the one that the next edit starts from.
      const std::string changed = doc.DumpPages();
      doc.FreePages();
      doc.RewrapAll();
      doc.PaginateAll();
      const std::string fresh = doc.DumpPages();
      const auto differ = std::mismatch(changed.begin(), changed.end(), fresh.begin(), fresh.end()).first;
      const size_t line = changed.rfind('\n', static_cast<size_t>(differ - changed.begin())) + 1;
      ASSERT_EQ(changed.substr(line, 200), fresh.substr(std::min(line, fresh.size()), 200)) << "edit " << edit;
    }
  }
}

TEST(LongPars, WhatIsTypedGoesToAllSelectedPlaces) {
  const auto text = [](std::u16string_view word) {
    std::u16string text;
    for (int i = 0; i < 400; i++) text.append(u"Encore ").append(word).append(u" et sa suite, ");
    return text;
  };
  TTestDoc doc;
  TDocBuilder(doc).Par(text(u"un"));
  const std::u16string before = Text(doc);
  TCompoundFragment words;
  // "un" stands just once in a unit of 23 characters, so 400 places are found, at 7, 30, 53 and so
  // on.
  for (size_t at = 0; (at = before.find(u"un", at)) != before.npos; at++) {
    const auto offset = static_cast<int32_t>(at);
    words.Gather(MakeParFragment(0, offset, offset + 2));
  }
  doc.Selection = words;
  for (const std::u16string_view key : {u"m", u"o", u"t"}) ASSERT_TRUE(TypeAtAllPlaces(doc, key));
  EXPECT_EQ(Text(doc), text(u"mot") + u"|");
  EXPECT_EQ(doc.OvertypePlaces.size(), 400u);
  for (const TDocPos& place : doc.OvertypePlaces)
    ASSERT_EQ(Text(doc).substr(static_cast<size_t>(place.Offset) - 3, 3), u"mot");
  EXPECT_EQ(doc.Caret, doc.OvertypePlaces[0]);
  // One undo has to take back one key at all 400 places, and the third also brings the selection
  // back.
  for (int i = 0; i < 3; i++) doc.Undo();
  EXPECT_EQ(Text(doc), before);
  EXPECT_EQ(doc.Selection, words);
}

TEST(ManyPlaces, EachKeepsItsLook) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Par(u"Yvon").Format({{cpBold, 1}}).Par(u"Yvon");
  doc.Selection = TCompoundFragment(MakeParFragment(0, 0, 4));
  doc.Selection.Add(MakeParFragment(1, 0, 4));
  for (const std::u16string_view key : {u"P", u"i", u"a"}) ASSERT_TRUE(TypeAtAllPlaces(doc, key));
  EXPECT_EQ(Text(doc), u"Pia|Pia|");
  for (const int32_t at : {1, 2, 3}) {
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(at)[cpBold], 0);
    EXPECT_EQ(doc.Pars[1]->GetPlainFormat(at)[cpBold], 1);
  }
}

TEST(ManyEdits, ShortLinesJoinAsFewOnesDo) {
  constexpr std::u16string_view Lines[] = {u"deux mots", u"fin. ", u"(été", u"12", u")", u" et", u"l'"};
  const auto join = [&](int times) {
    TTestDoc doc;
    TDocBuilder text(doc);
    for (int i = 0; i < times; i++) {
      for (const std::u16string_view line : Lines) text.Par(line);
    }
    text.Par(u"eau");
    doc.Selection = TCompoundFragment(doc.GetMainTextRange());
    doc.Do.JoinParagraphs();
    return Text(doc);
  };
  // A space is put in where none stands yet and no closing bracket follows: "fin. " and " et"
  // bring their own, and ")" joins "12" directly.
  const std::u16string twice = join(2), unit = u"deux mots fin. (été 12) et l' ";
  ASSERT_EQ(twice, unit + unit + u"eau|");
  std::u16string many;
  // Two rounds have confirmed the unit, so it can serve as the pattern for 500 of them, which are
  // 3501 paragraphs with the last line.
  for (int i = 0; i < 500; i++) many += unit;
  EXPECT_EQ(join(500), many + u"eau|");
}

TEST(ManyEdits, ALineBreakGivesWayToTheMarkBetweenItsLines) {
  TTestDoc doc;
  TDocBuilder(doc)
      .Text(u"Le vent")
      .Special(scLineBreak)
      .Text(u"Et l'escalier")
      .Special(scLineBreak)
      .Par(u"Une lanterne");
  doc.Do.SplitParagraphs();
  EXPECT_EQ(Text(doc), u"Le vent|Et l'escalier|Une lanterne|");
}

TEST(ManyEdits, EndAtOnceWhenTheMachineLacksTheMemory) {
  TTestDoc doc;
  TDocBuilder(doc).Par(u"texte");
  // A million places with a million characters of two bytes would take two terabytes.
  const std::vector<TFragment> places(1'000'000, MakeCaretFragment(0, 0));
  const std::u16string much(1'000'000, u'a');
  int edits = 0;
  const auto edit = [&](size_t, const TFragment& place) {
    edits++;
    doc.Caret = place.Start;
    doc.TypeText(much);
  };
  EXPECT_THROW(doc.Do.Run(daInsertBlock, [&] { EditPlaces(doc, ukPaste, places, edit); }), std::bad_alloc);
  // The exception has to come after the first of the million edits, and Run must have taken that
  // one back.
  EXPECT_EQ(edits, 1);
  EXPECT_EQ(Text(doc), u"texte|");
}
