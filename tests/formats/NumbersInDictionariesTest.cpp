// Which numbers examples take that come to a word or a letter of a dictionary.
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/Packages.h"

namespace {

// Of a dictionary: a letter H and its words "t" with their senses "S" and examples "E". Senses "1." have a list for
// each word, examples "(1)" one for each letter, or for each word of a letter W; they run on into a letter A.
std::string WriteDictionary(std::string_view pars, bool wordsAreHeadings = false) {
  std::string table, overrides, text;
  // senses and examples hold the id of the list in use, or 0 if the next paragraph has to begin
  // one; lists is the last id given out.
  int lists = 0, senses = 0, examples = 0;
  char letter = 0;
  const auto add = [&](int& list, const char* number, const char* indents) {
    // In "HtSEtSE" the senses get list 1, the examples list 2 and the senses of the second word
    // list 3, while its example goes on in list 2: 1.(1)1.(2).
    if (list == 0) {
      const std::string id = std::to_string(list = ++lists);
      table += R"({\list\listsimple{\listlevel\levelstartat1\levelnfc0{\leveltext)" + std::string(number) + ";}" +
               indents + R"(}\listid)" + id + "}";
      overrides += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
    }
    text += R"(\ls)" + std::to_string(list) + indents;
  };
  for (const char par : pars) {
    text += R"(\pard\plain)";
    // Set before the tests below, which compare par with it. An A leaves it alone, so words below
    // an A still follow the H or W before it.
    if (par == 'H' || par == 'W') letter = par;
    // A is missing here, which lets examples run on into it, whereas senses begin anew there.
    if (par == letter || (par == 't' && letter == 'W')) examples = 0;
    if (par == letter || par == 'A' || par == 't') senses = 0;
    if (par == letter || par == 'A') text += R"(\s1\outlinelevel0)";
    if (par == 't' && wordsAreHeadings) text += R"(\s2\outlinelevel1)";
    if (par == 'S') add(senses, R"(\'02\'00.)", R"(\fi-283\li567)");
    if (par == 'E') add(examples, R"(\'03(\'00))", R"(\fi-454\li1021)");
    text += R"( xy\par)";
  }
  return R"({\rtf1{\*\listtable)" + table + R"(}{\*\listoverridetable)" + overrides +
         R"(}{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1 heading 2;}})" + text + "}";
}

// The same with one list, of which the styles of letters, words and examples are levels. Only examples show theirs.
std::string WriteDictionaryByStyles(std::string_view pars, const std::string& restart = {}) {
  std::string body, styles = "<w:styles>", levels = "<w:numbering><w:abstractNum w:abstractNumId='1'>";
  for (const char par : pars) {
    body += "<w:p><w:pPr><w:pStyle w:val='" + std::string(1, par) + "'/></w:pPr><w:r><w:t>xy</w:t></w:r></w:p>";
  }
  int level = 0;
  for (const auto& [id, name, shown] : {std::tuple("H", "heading 1", ""), {"t", "Mot", ""}, {"E", "Exemple", "(%3)"}}) {
    // H, t and E get the levels 0, 1 and 2, so "(%3)" shows the count of E itself. The level goes
    // up only after both its style and its definition have used it.
    const std::string number = "<w:ilvl w:val='" + std::to_string(level) + "'/><w:numId w:val='1'/>";
    styles += "<w:style w:type='paragraph' w:styleId='" + std::string(id) + "'><w:name w:val='" + name +
              "'/><w:pPr><w:numPr>" + number + "</w:numPr><w:ind w:left='284' w:hanging='200'/></w:pPr></w:style>";
    // Without a restart given, a level begins anew after each higher one. So examples do with
    // every word, though words show no number.
    levels += "<w:lvl w:ilvl='" + std::to_string(level++) + "'><w:start w:val='1'/><w:numFmt w:val='" +
              (*shown ? "decimal" : "none") + "'/><w:pStyle w:val='" + id + "'/>" + restart + "<w:lvlText w:val='" +
              shown + "'/></w:lvl>";
  }
  levels += "</w:abstractNum><w:num w:numId='1'><w:abstractNumId w:val='1'/></w:num></w:numbering>";
  return MakeDocx(body, {{"word/styles.xml", styles + "</w:styles>"}, {"word/numbering.xml", levels}});
}

}  // namespace

// The text below has its letters at the paragraphs 0 and 10 and words at 1, 4, 7, 11, 14 and 18.
// Paragraphs First to Last - 1 go in front of Place. In the first case these are 4 to 6, a word of
// the first letter that stays in it, so a move leaves 1.(1)1.(2)1.(3), while a copy adds a (4).
TEST(Numbers, OfExamplesRunOnPastTheSensesOfWordsThatCome) {
  const struct {
    int First, Last, Place;
    const char *Moved, *Copied;
  } cases[] = {
      // a word to the beginning of its letter, and of the next one
      {4, 7, 1, "1.(1)1.(2)1.(3)|1.(1)1.2.(2)", "1.(1)1.(2)1.(3)1.(4)|1.(1)1.2.(2)"},
      {4, 7, 11, "1.(1)1.(2)|1.(1)1.(2)1.2.(3)", "1.(1)1.(2)1.(3)|1.(1)1.(2)1.2.(3)"},
      {1, 10, 14, nullptr, "1.(1)1.(2)1.(3)|1.(1)1.(2)1.(3)1.(4)1.2.(5)"},
      // a sense with its example to another word
      {5, 7, 2, "1.(1)2.(2)1.(3)|1.(1)1.2.(2)", "1.(1)2.(2)1.(3)1.(4)|1.(1)1.2.(2)"},
      {5, 7, 14, "1.(1)1.(2)|1.(1)2.(2)1.2.(3)", "1.(1)1.(2)1.(3)|1.(1)2.(2)1.2.(3)"},
      // an example between two senses
      {6, 7, 16, "1.(1)1.1.(2)|1.(1)1.(2)2.(3)", "1.(1)1.(2)1.(3)|1.(1)1.(2)2.(3)"},
  };
  for (const auto& [first, last, place, moved, copied] : cases) {
    for (const bool moves : {true, false}) {
      for (const bool isOther : {false, true}) {
        // A move stays within one document, and a case without Moved is for copies alone, so a
        // null is never read below.
        if (moves && (isOther || !moved)) continue;
        TDoc doc, other;
        // With the same text in both, a copy from the other document has to give the numbers of a
        // copy within this one.
        for (TDoc* text : {&doc, &other}) ASSERT_TRUE(text->LoadBytes(WriteDictionary("HtSEtSEtSEHtSEtSSEt")));
        TDoc& source = isOther ? other : doc;
        source.Select({{first, 0}, {last, 0}});
        if (isOther) {
          doc.SetCaretAt(place, 0);
          ASSERT_TRUE(Paste(doc, CopySelection(source)));
        } else {
          CopySelectionTo(doc, {place, 0}, moves);
        }
        std::string numbers = moves ? moved : copied;
        std::erase(numbers, '|');
        EXPECT_EQ(NumbersOf(doc), numbers) << first << " to " << place << moves << isOther;
      }
    }
  }
}

// Examples run on below H and begin anew with each word below W, and what moves follows the letter
// where it lands. In the second case the word at 11 goes from W to 4 in H: its example becomes
// (2), H now counts to (4), and the word left in W still shows (1). In the third a word of H goes
// to W and begins with (1).
TEST(Numbers, OfExamplesDoAsOthersOfTheirLetterWhateverThoseOfOtherLettersDo) {
  const struct {
    const char* Pars;
    int First, Last, Place;
    const char* Moved;
  } cases[] = {
      {"HtSEtSEtSEWtSEtEt", 4, 7, 1, "1.(1)1.(2)1.(3)1.(1)(1)"},
      {"HtSEtSEtSEWtSEtEt", 11, 14, 4, "1.(1)1.(2)1.(3)1.(4)(1)"},
      {"HtSEtSEtSEWtSEtEt", 4, 7, 14, "1.(1)1.(2)1.(1)1.(1)(1)"},
      {"HtSEtSEtSEtSEWtSEtEt", 1, 7, 17, "1.(1)1.(2)1.(1)1.(1)1.(1)(1)"},
      {"HtSEtSEWtSEtEtSEt", 8, 13, 4, "1.(1)1.(2)(3)1.(4)1.(1)"},
      {"HtEtEHtE", 3, 5, 1, "(1)(2)(1)"},
      {"HtEtEHtEtEt", 6, 10, 3, "(1)(2)(3)(4)"},  // all of its letter
      {"HtEtHtEtEt", 5, 9, 4, "(1)(2)(3)"},
      {"HtSEtEHtEtSEt", 7, 12, 1, "(1)1.(2)1.(3)(4)"},
  };
  for (const auto& [pars, first, last, place, moved] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(WriteDictionary(pars)));
    doc.Select({{first, 0}, {last, 0}});
    CopySelectionTo(doc, {place, 0}, true);
    EXPECT_EQ(NumbersOf(doc), moved) << pars << first << " to " << place;
  }
}

// With First 1 only words come, and they count like those there. With First 0 their letter comes
// along, and an H or W keeps its own way beside the other. Where examples run on through letters
// A, those of a W that comes go on with (3) and (4).
TEST(Numbers, OfExamplesFromOtherDictionariesDoAsThoseOfTheLetterUnlessTheirOwnLetterComes) {
  const struct {
    const char *There, *Comes;
    int First;
    const char* Numbers;
  } cases[] = {
      {"WtSEtSEt", "HtSEtSEt", 1, "1.(1)1.(1)1.(1)1.(1)"},
      {"HtSEtSEt", "WtSEtSEt", 1, "1.(1)1.(2)1.(3)1.(4)"},
      {"WtSEtSEt", "HtSEtSEt", 0, "1.(1)1.(1)1.(1)1.(2)"},
      {"HtSEtSEt", "WtSEtSEt", 0, "1.(1)1.(2)1.(1)1.(1)"},
      {"AtEAtEAt", "WtSEtSEt", 0, "(1)(2)1.(3)1.(4)"},
      {"AtEAtEAt", "HtEtHtEtE", 0, "(1)(2)(1)(1)"},  // of the last letter, only the first word
  };
  for (const bool areHeadings : {false, true}) {
    for (const auto& [there, comes, first, numbers] : cases) {
      TDoc doc, source;
      ASSERT_TRUE(doc.LoadBytes(WriteDictionary(there, areHeadings)));
      ASSERT_TRUE(source.LoadBytes(WriteDictionary(comes, areHeadings)));
      source.Select({{first, 0}, {7, 0}});
      doc.SetCaretAt(7, 0);
      ASSERT_TRUE(Paste(doc, CopySelection(source)));
      EXPECT_EQ(NumbersOf(doc), numbers) << there << " " << comes << first << areHeadings;
    }
  }
}

TEST(Numbers, OfAWordThatIsDroppedWhereAnotherWasSelectedAreThoseOfTheLetter) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(WriteDictionary("HtEtEHtEtEt")));
  // Neither this selection nor the edit below may have a say in the move that follows. The edit
  // takes just the x of the last word, so it changes no number.
  doc.Select({{1, 0}, {3, 0}});
  doc.Do.DeleteText(TCompoundFragment({{10, 0}, {10, 1}}));  // as on the map
  doc.Select({{6, 0}, {8, 0}});
  CopySelectionTo(doc, {1, 0}, true);
  EXPECT_EQ(NumbersOf(doc), "(1)(2)(3)(1)");
}

TEST(Numbers, OfExamplesBeginWithEachWordThatComesAlsoWhereThatShowsNone) {
  const struct {
    std::string There;
    const char *Numbers, *Joined;  // without the second word
    std::string Restart = {};
  } cases[] = {
      {"", "(1)(2)(1)(1)", "(1)(2)(3)(1)"},
      {WriteDictionaryByStyles("HtEtEE"), "(1)(2)(1)(1)(1)(1)(2)", "(1)(2)(3)(1)(1)(1)(2)"},
      {WriteDictionary("WtEtEE"), "(1)(2)(1)(1)(1)(1)(2)", "(1)(2)(3)(1)(1)(1)(2)"},
      {WriteDictionary("Ht", true), "(1)(2)(3)(4)", "(1)(2)(3)(4)", "<w:lvlRestart w:val='1'/>"},  // with each letter
  };
  for (const auto& [there, numbers, joined, restart] : cases) {
    TDoc doc, source;
    if (!there.empty()) {
      // RTF begins with a brace, a docx with the bytes of a zip file.
      ASSERT_TRUE(doc.LoadBytes(there, there[0] == '{' ? dfRTF : dfDOCX));
    }
    ASSERT_TRUE(source.LoadBytes(WriteDictionaryByStyles("HtEEtEtEH", restart), dfDOCX));
    // All but the last H. As they go in at the very beginning, paragraph 4 is the second word here
    // as well as in doc below.
    source.Select({{0, 0}, {8, 0}});
    doc.SetCaretAt(0, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(source)));
    EXPECT_EQ(NumbersOf(doc), numbers);
    // The word shows no number, yet it must have the indents of its style: 284 with 200 hanging.
    const TParFormat& word = doc.Pars[4]->Format;
    EXPECT_EQ(std::pair(word[ppFirstIndent], word[ppLeftIndent]), std::pair(-200, 284));
    // The example of that word now joins those of the first, so (1)(2)(1) becomes (1)(2)(3). Where
    // only letters restart the count, it ran on before and nothing changes.
    doc.Do.DeleteText(TCompoundFragment({{4, 0}, {5, 0}}));
    EXPECT_EQ(NumbersOf(doc), joined);
  }
}

TEST(Numbers, StayInFilesWhoseListsHaveNoNames) {
  std::string lists, body;
  for (const std::string id : {"1", "2"}) {
    lists += "<w:abstractNum w:abstractNumId='" + id +
             "'><w:lvl w:ilvl='0'><w:start w:val='1'/><w:numFmt w:val='decimal'/><w:lvlText " +
             (id == "1" ? "w:val='(%1)'" : "w:val='%1.'") + "/></w:lvl></w:abstractNum>";
  }
  // A w:num has to come after every w:abstractNum, hence a loop of its own.
  for (const std::string id : {"1", "2"})
    lists += "<w:num w:numId='" + id + "'><w:abstractNumId w:val='" + id + "'/></w:num>";
  // A numId of 0 means no list: the second paragraph shows nothing, and the last goes on with list
  // 1 as (2).
  for (const std::string id : {"1", "0", "2", "1"})
    body += "<w:p><w:pPr><w:numPr><w:numId w:val='" + id + "'/></w:numPr></w:pPr><w:r><w:t>xy</w:t></w:r></w:p>";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "exemples.docx");
  SaveFileBytes(name, MakeDocx(body, {{"word/numbering.xml", "<w:numbering>" + lists + "</w:numbering>"}}));
  TDoc doc;
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
  EXPECT_EQ(NumbersOf(doc), "(1)1.(2)");
}
