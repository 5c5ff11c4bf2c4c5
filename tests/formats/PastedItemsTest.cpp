// Lists and numbered headings: with which others they count.
#include <functional>
#include <regex>
#include <set>
#include <span>

#include "document/model/FieldCodes.h"
#include "document/view/CaretFormat.h"
#include "editing/places/Outline.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

// Checks how list items and numbered headings count once they are pasted, dragged, cut and pasted
// back, or moved in the outline. The tests load small RTF texts into a TDoc, take a TPasteData
// from a selection, from raw RTF, from HTML or from a saved file, set the caret and call Paste or
// a move. They then compare the lists that paragraphs point to, or the number texts that they
// show. A heading or item that shares a list pointer with another counts with it, so comparing
// pointers is enough where the digits don't matter. Where digits are compared, the lists are
// usually renumbered first, since adding or taking away a paragraph changes the numbers behind it.
TEST(Paste, HeadingsCountWithTheOthersWhateverTheirNumbersSaid) {
  using namespace std::string_literals;
  // The s suffix keeps the length of the literal, so that a u'\0' within it stays a character
  // instead of ending the string. That character holds the place of the number of level 0: u"(\0)"
  // shows as "(1)". The first case is empty and shows no number at all.
  for (const std::u16string& number : {u""s, u"\0"s, u"(\0)"s, u"Article \0 –"s, u"§ \0"s}) {
    TDoc source, target;
    for (TDoc* doc : {&source, &target}) {
      ASSERT_TRUE(doc->LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\sbasedon0 heading 1;}}\s1 a\par\pard b\par})"));
      TAutoList* list = doc->NewAutoList();
      // Only the source gets the varying text; the target shows its bare number. The one-character
      // string has to be built by count, as a plain u"\0" literal would be read up to its null and
      // give an empty string.
      list->Levels[0].NumberText = doc == &source ? number : std::u16string(1, u'\0');
      TParFormat& heading = doc->Styles[doc->Styles.IndexOfId(siHeading1)]->ParFormat;
      // A list is referred to by its handle. It goes into the style and then into paragraph 0 as
      // well, because that paragraph was loaded before the style had a list.
      heading.Set(ppList, static_cast<int32_t>(list->Handle()));
      heading.Set(ppListLevel, 0);
      doc->Pars[0]->Format.Set(ppList, heading[ppList]);
    }
    source.Select(source.GetParRange(0));
    target.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(target, CopySelection(source)));
    EXPECT_EQ(target.Pars[1]->GetList(), target.Pars[0]->GetList()) << WideToUtf8(number);
  }
}

// Pastes one title at a time into a document whose headings are numbered, and looks whether it
// joins their list. A title that begins with a number of its own must stay out, or it would show
// two. The second half turns this round, once a heading of the document has both a typed number
// and one of its list.
TEST(Paste, ATitleWithATypedNumberGetsNoOther) {
  // The text stops within the entry of style 1, so that the loop below can put "\ls1" or nothing
  // there before the name. In \leveltext the first byte is the length, and a byte below 9 stands
  // for the number of that level: \'02\'00. is two characters, the number and a dot, as in "1.".
  const std::string styles =
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1)";
  // The flag says whether the title should get a list. What separates the cases is the beginning:
  // "2.1 Prix" and "2026-01 Prix" start with a number, while "1914-1918" and "14-18 au village"
  // are spans of years, "3 écoles" is a quantity and "Budget 2026 : prix" has its digits further
  // back.
  for (const auto& [title, hasNumber] : {std::pair("2.1 Prix", false),
                                         {"IV \\endash  Prix", false},
                                         {"D\\'e9cision 2026-09 \\endash  Prix", false},
                                         {"Lot 3 : Prix", false},
                                         {"3) Prix", false},
                                         {"Article 3\\~\\~ Prix", false},
                                         {"2026-01 Prix", false},
                                         {"1914-1918", true},
                                         {"14-18 au village", true},
                                         {"XIX-XX si\\'e8cle", true},
                                         {"Prix", true},
                                         {"Budget 2026 : prix", true},
                                         {"3 \\'e9coles", true},
                                         {"Civil et p\\'e9nal", true}}) {
    TDoc source;
    ASSERT_TRUE(source.LoadBytes(std::string(R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}}\s1 )") +
                                 title + "\\par\\pard x\\par}"));
    // Up to the start of the next paragraph, so that the mark of the title, which carries its
    // style, is copied too.
    source.Select({{0, 0}, {1, 0}});
    // The order of the two matters: page is made from copy.Data, so copy has to be initialized
    // first. The same title then comes once as the copy itself and once as a web page.
    const TPasteData copy = CopySelection(source),
                     page{.Source = TPasteData::Html, .Data = html::MakeClipboardHtml(copy.Data)};
    // With nothing here, the headings a and b have their list by hand only; with "\ls1" their
    // style has it as well. The outcome has to be the same.
    for (const std::string style : {"", "\\ls1"}) {
      for (const TPasteData& data : {copy, page}) {
        TDoc doc;
        ASSERT_TRUE(
            doc.LoadBytes(styles + style + R"(\outlinelevel0 heading 1;}}\s1\ls1 a\par\s1\ls1 b\par\pard x\par})"));
        doc.SetCaretAt(2, 0);
        ASSERT_TRUE(Paste(doc, data));
        EXPECT_EQ(doc.Pars[2]->GetList() != nullptr, hasNumber) << title << style << data.Source;
        // Takes the title away again, so that paragraph 1 is b and paragraph 2 is x as at first.
        // With "Lot 2 : " typed in front, b has a typed number besides that of its list, and from
        // then on even "2.1 Prix" is expected to get the list.
        doc.Undo();
        doc.SetCaretAt(1, 0);
        doc.Do.TypeText(u"Lot 2 : ");  // there, titles have both
        doc.SetCaretAt(2, 0);
        ASSERT_TRUE(Paste(doc, data));
        EXPECT_TRUE(doc.Pars[2]->GetList()) << title << style << data.Source;
      }
    }
  }
}

// "Lot 1 – Toit" has its number typed and so gets none from the list. Its part "Prix" has no typed
// number, but if it joined the list it would count under the chapter a, which stands above and
// isn't its own. Both must therefore stay without a list, and b, the last heading in front of
// them, must keep its own.
TEST(Paste, PartsOfATitleWithATypedNumberDoNotCountWithTheChapterInFront) {
  const std::string levels =
      R"({\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}{\listlevel\levelnfc0{\leveltext\'03\'00.\'01;})"
      R"({\levelnumbers\'01\'03;}})";
  TDoc source, doc;
  ASSERT_TRUE(
      source.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}{\s2\outlinelevel1 heading 2;}})"
                       R"(\s1\outlinelevel0 Lot 1 \endash  Toit\par\s2\outlinelevel1 Prix\par\pard x\par})"));
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\*\listtable{\list)" + levels +
      R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\stylesheet{Normal;}{\s1\ls1\outlinelevel0 heading 1;}{\s2\ls1\ilvl1\outlinelevel1 heading 2;}})"
      R"(\s1\ls1\outlinelevel0 a\par\s2\ls1\ilvl1\outlinelevel1 b\par\pard\plain x\par})"));
  source.Select({{0, 0}, {2, 0}});
  doc.SetCaretAt(2, 0);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  for (const int par : {2, 3}) EXPECT_EQ(doc.Pars[par]->GetList(), nullptr) << par;
  EXPECT_NE(doc.Pars[1]->GetList(), nullptr);
}

// Replaces text across a section break, and then across a table row, by numbered items that come
// as plain text. These are the places where the two ends of the selection lie in different
// sections or have a table between them.
TEST(Paste, WhatTheTextOfItemsReplacesComesBack) {
  for (const std::string between : {"\\sect\\sbknone ", "\\par\\trowd\\cellx900\\pard\\intbl a\\cell\\row\\pard "}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 un deux\\par trois" + between + "quatre cinq\\par six\\par}"));
    TPasteData items = TPasteData::FromText(u"1.\tx\r\n2.\ty\r\n");
    // Items holds the same lines as Text without their typed numbers: "1.\tx" there is "x" here.
    items.Items = u"x\r\ny\r\n";
    // GetStoryEnd gives the last paragraph, "six", so last is "quatre cinq" in both texts, however
    // many paragraphs the row adds. The selection runs from behind "un " (3 characters) to behind
    // "quatre " (7 characters).
    const int last = doc.GetStoryEnd(stMainText) - 1;
    doc.Select({{0, 3}, {last, 7}});
    Outcome(doc, [&] { Paste(doc, items); });
  }
}

TEST(Paste, NumbersOfHeadingsStayBehindWhereOthersOfTheirStyleHaveNone) {
  const std::string list = R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;})"
                           R"({\levelnumbers\'01;}\fi-400\li400}\listid1}})"
                           R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;})";
  // The two differ only in where the list is named: here in the style and the paragraph, in byHand
  // in the paragraph alone.
  const std::string byStyle = list + R"({\s1\ls1\fi-400\li400 heading 1;}}\s1\ls1\fi-400\li400 x\par\pard y\par})";
  const std::string byHand = list + R"({\s1 heading 1;}}\s1\ls1\fi-400\li400 x\par\pard y\par})";
  std::string withWord = byStyle;
  // The 9 characters replaced are \'02, \'00 and the dot. The new text has length 3: the sign §, a
  // space and the number, so that headings show "§ 1" instead of "1.".
  withWord.replace(withWord.find(R"(\'02\'00.)"), 9, R"(\'03\'a7 \'00)");
  std::string saidAnyway = withWord;
  // Replaces the x of the heading, the first one that \par follows, by "§ 2 x". The heading then
  // has a typed number besides the list that numbers it with the same sign.
  saidAnyway.replace(saidAnyway.find(R"(x\par)"), 1, R"(\'a7 2 x)");
  const std::string sheet = R"({\rtf1{\stylesheet{Normal;}{\s1\li100 heading 1;}})", used = R"(\s1\li100 a\par\pard )";
  // The target has headings without numbers if used was added, and none at all in the last case. A
  // plain number stays behind where such headings exist, but "§ 1" comes along. It also comes
  // along if the only heading is the one being replaced, as nothing without a number is left then.
  const struct {
    std::string Target, Source;
    bool Replaces, HasNumber;
  } cases[] = {
      {sheet + used, byStyle, false, false},    {sheet + used, byHand, false, false},
      {sheet + used, withWord, false, true},    {sheet + used, byStyle, true, true},  // the only heading
      {sheet + used, saidAnyway, false, false}, {sheet + R"(a\par )", byStyle, false, true},
  };
  for (const auto& [target, source, replaces, hasNumber] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(target + R"(b\par})"));
    doc.SetCaretAt(1, 0);
    if (replaces) SelectPars(doc, {0});
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(source)));
    // The pasted heading stands where the caret was, in paragraph 1, or takes the place of the
    // selected paragraph 0.
    const TPar& heading = *doc.Pars[replaces ? 0 : 1];
    EXPECT_EQ(heading.GetList() != nullptr, hasNumber) << target << source;
    // The indent goes with the number: 400 belongs to the list, 100 to the heading style of the
    // target. A heading that lost its number but kept 400 would stand out from the others.
    EXPECT_EQ(heading.Format[ppLeftIndent], hasNumber ? 400 : 100) << target << source;
  }
}

// The style of the notes has a list and the heading that comes has none. In an ordinary document
// it would join, as "Prix" does in ATitleWithATypedNumberGetsNoOther; in a document with
// sfClipNotesDoc set it has to stay as it was.
TEST(Paste, TheClipNotesNumberNoHeadingThatHasNone) {
  TDoc notes;
  notes.StateFlags.set(sfClipNotesDoc);
  ASSERT_TRUE(notes.LoadBytes(
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'01\'00;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1\ls1 heading 1;}}\s1\ls1 a\par\pard b\par})"));
  notes.SetCaretAt(1, 0);
  ASSERT_TRUE(
      Paste(notes, TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 c\par\pard d\par})")));
  EXPECT_EQ(Outline(notes), "a¶c¶d¶b¶");
  EXPECT_FALSE(notes.Pars[1]->GetList());
}

// "Chapitre 1" and its 1.1, where the headings of one or both styles have no numbers, or only those of parts have
// them, by hand or by their style.
TEST(Paste, SectionsKeepTheirNumbersWhereTheirChapterDoes) {
  for (const bool hasWord : {true, false}) {
    // The first string holds the headings that the target has already, the second what its heading
    // 2 style says about a list. So b is in turn missing, without a number, numbered by hand, and
    // numbered by its style too.
    for (const auto& [there, style] : {std::pair(R"(\s1 a\par )", ""),
                                       {R"(\s1 a\par\s2 b\par )", ""},
                                       {R"(\s1 a\par\s2\ls1\ilvl1 b\par )", ""},
                                       {R"(\s1 a\par\s2\ls1\ilvl1 b\par )", R"(\ls1\ilvl1)"}}) {
      // \'0a is the length 10: the nine characters of "Chapitre " and the number. The other form
      // is the bare number, of length 1.
      const std::string word = hasWord ? R"(\'0aChapitre \'00)" : R"(\'01\'00)";
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(
          R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'01\'00;}})"
          R"({\listlevel\levelnfc0{\leveltext\'03\'00.\'01;}}\listid9}}{\*\listoverridetable{\listoverride\listid9\ls1}})"
          R"({\stylesheet{Normal;}{\s1 heading 1;}{\s2)" +
          std::string(style) + " heading 2;}}" + there + R"(\pard c\par})"));
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(
          Paste(doc, TPasteData::FromRtf(
                         R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext)" + word +
                         R"(;}}{\listlevel\levelnfc0{\leveltext\'03\'00.\'01;}}\listid1}})"
                         R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1\ls1 heading 1;})"
                         R"({\s2\ls1\ilvl1 heading 2;}}\s1\ls1 x\par\pard\s2\ls1\ilvl1 y\par\pard z\par})")));
      // The paragraphs x, y and z were pasted in front of c, which is the last one, so x is three
      // before it and its section y follows.
      const int chapter = doc.GetStoryEnd(stMainText) - 3;
      const TAutoList* list = doc.Pars[chapter]->GetList();
      EXPECT_EQ(list != nullptr, hasWord) << there;
      // With "Chapitre", both headings keep one list. Without it the chapter has none, as a has
      // none, and there are two outcomes: if the target has no numbered section, y has none either
      // and the two null pointers are equal; if b is numbered, y is in a list and differs from its
      // chapter.
      EXPECT_EQ(doc.Pars[chapter + 1]->GetList() == list, hasWord || !strstr(there, "ls1")) << there;
    }
  }
}

// LibreOffice writes the number of an unnumbered level as a number of no kind.
TEST(Paste, SectionsKeepTheirNumbersWhereTheirChapterNeverHadOne) {
  for (const char* nothing : {R"(\'00)", R"(\'01\'00)"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 a\par\pard b\par})"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc255{\leveltext)" +
                                               std::string(nothing) +
                                               R"(;}}{\listlevel\levelnfc1{\leveltext\'02\'01.;}})"
                                               R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
                                               R"({\stylesheet{Normal;}{\s1\ls1 heading 1;}{\s2\ls1\ilvl1 heading 2;}})"
                                               R"(\s1\ls1 x\par\pard\s2\ls1\ilvl1 y\par\pard z\par})")));
    // Only the chapter goes without a list. Its section y keeps the list and shows the Roman
    // number of the second level; the space behind "I." belongs to what GetListNumberText returns.
    EXPECT_FALSE(doc.Pars[1]->GetList());
    doc.RenumberLists();
    EXPECT_EQ(doc.Pars[2]->GetListNumberText(), u"I. ");
  }
}

// The list here has a level that shows nothing, so whether a heading is in it can't be seen on the
// page. It matters all the same, as headings of one style should be in the same list or in none.
TEST(Paste, HeadingsWithAnEmptyListCountWhenTheirStyleDoes) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chant.rtf");
  SaveFileBytes(name, R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc255{\leveltext\'00;}}\listid1}})"
                      R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;}{\s1\ls1 heading 1;}})"
                      R"(\s1\ls1 a\par\pard b\par})");
  TDoc target;
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}texte\par\par})"));
  target.SetCaretAt(1, 0);
  // For a file, the name goes into Text and Data stays empty; the file has to be saved before
  // Paste is called.
  ASSERT_TRUE(Paste(target, {.Source = TPasteData::File, .Text = name}));
  EXPECT_EQ(target.Pars[1]->GetStyle()->Id, siHeading1);
  // The target's style has no list, so the heading that comes with the empty one drops it but
  // keeps its style.
  EXPECT_FALSE(target.Pars[1]->GetList());

  TDoc listed;  // the other way round
  ASSERT_TRUE(listed.LoadFile(name));
  listed.SetCaretAt(1, 0);
  ASSERT_TRUE(
      Paste(listed, TPasteData::FromRtf(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 c\par\pard d\par})")));
  EXPECT_EQ(Outline(listed), "a¶c¶d¶b¶");
  EXPECT_EQ(listed.Pars[1]->GetList(), listed.Pars[0]->GetList());
}

// Each digit is an item of one style, and the first number of its list; equal ones beside each other are one list.
TEST(Paste, ListsOfAStyleKeepTheNumbersThatTheyState) {
  // Writes one paragraph for each digit and one list for each run of equal digits. "1155" gives a
  // list with id 1 that starts at 1 for two items, and one with id 3 that starts at 5 for the
  // other two: the id is the position of the first digit of the run, plus one. Only the first item
  // of a run says \pard and \ls; the next ones go on with these.
  const auto file = [](std::string_view starts) {
    std::string lists, overrides, text;
    for (size_t i = 0; i < starts.size(); i++) {
      if (i == 0 || starts[i] != starts[i - 1]) {
        const std::string id = std::to_string(i + 1);
        lists += R"({\list{\listlevel\levelnfc0\levelstartat)" + std::string(1, starts[i]) +
                 R"({\leveltext\'02\'00.;}}\listid)" + id + "}";
        overrides += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
        text += R"(\pard\s1\ls)" + id + " ";
      }
      text += R"(x\par )";
    }
    return R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable)" + overrides +
           R"(}{\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Decision;}})" + text + "}";
  };
  // Files are pasted in this order. Numbers are those shown at the end, and Lists is how many
  // different lists the items are in. With {"1", "1155"} the first two items that come go on as 2
  // and 3, while the other two keep their 5 and 6 in a second list. In front, "33" before "77"
  // leaves two lists, and "11" before these joins the 3 that follows it.
  const struct {
    std::vector<const char*> Files;
    const char* Numbers;
    size_t Lists;
    bool InFront = false;  // each before the one that came first
  } cases[] = {
      {{"11", "33", "5"}, "1.2.3.4.5.", 1},  // they follow each other: one that is added moves all behind it
      {{"11", "1"}, "1.2.3.", 1},
      {{"11", "77", "99", "1"}, "1.2.3.4.5.6.7.", 1},
      {{"77", "7"}, "7.8.9.", 1},  // as from a copy in the same document
      {{"1", "1155"}, "1.2.3.5.6.", 2},
      {{"55", "33", "11"}, "1.2.3.4.5.6.", 1, true},
      {{"77", "33", "11"}, "1.2.3.4.7.8.", 2, true},
      {{"33", "1"}, "1.3.4.", 2, true},
      {{"11", "11"}, "1.2.3.4.", 1, true},
  };
  for (const auto& test : cases) {
    TDoc doc;
    Build(doc, "¶");
    for (const char* starts : test.Files) {
      const int last = doc.GetStoryEnd(stMainText);
      // At the end, the caret goes before the mark of the last paragraph, which GetParLength
      // counts; in front, it goes to the very start.
      doc.SetCaretAt(test.InFront ? 0 : last, test.InFront ? 0 : doc.GetParLength(last) - 1);
      ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(file(starts))));
    }
    doc.RenumberLists();
    std::u16string numbers;
    std::set<const TAutoList*> lists;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      numbers += doc.Pars[par]->GetListNumberText();
      // A length of 1 is the mark alone. The empty paragraph that Build made is left out, as its
      // missing list would count as one more entry in the set.
      if (doc.GetParLength(par) > 1) lists.insert(doc.Pars[par]->GetList());
    }
    // Removes the spaces that follow the numbers, so that the digits and dots can be compared as
    // one string.
    std::erase_if(numbers, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(numbers), test.Numbers);
    EXPECT_EQ(lists.size(), test.Lists) << test.Numbers;
  }
}

TEST(Paste, AListWithoutItsLastMarkStandsAboveAHeading) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1\b heading 1;}}{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}a\par b\par\pard\s1\b A\par})"));
  // Ends behind the b, without its mark. The copy therefore doesn't end with a whole paragraph,
  // and at the start of A the b could run into the heading.
  doc.Selection = MakeFragment(0, 0, 1, 1);
  const TPasteData items = CopySelection(doc);
  doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, items));
  EXPECT_EQ(Outline(doc), "a¶b¶a¶b¶A¶");
  TPar& last = *doc.Pars[3];
  ASSERT_TRUE(last.GetList());
  EXPECT_EQ(last.GetList(), doc.Pars[2]->GetList());
  // At the length of the paragraph, the format is that of its mark. The mark must not be bold
  // although that of the heading is, for the number of the item is drawn like it.
  EXPECT_EQ(last.GetPlainFormat(last.Length())[cpBold], 0);  // as its number is
}

// Two lists of one style, the second of which begins anew, and items whose level is not that of their style.
TEST(Paste, ItemsWithoutTheirLastMarkAreItemsOnAnEmptyLine) {
  TDoc doc;
  Build(doc, "un¶deux¶¶");
  // From the start of "un" to behind the four letters of "deux", again without the last mark.
  // Pasted on the empty third line, "deux" is ended by the mark that stands there, so there are
  // four paragraphs and not five, and that mark has to take on the list.
  doc.Selection = MakeFragment(0, 0, 1, 4);
  TAutoList* list = doc.NewAutoList();
  doc.Do.ApplyOwnList(*list);
  doc.Selection = MakeFragment(0, 0, 1, 4);
  const TPasteData items = CopySelection(doc);
  doc.Selection.Reset();
  doc.Caret = {2, 0};
  ASSERT_TRUE(Paste(doc, items));
  EXPECT_EQ(Outline(doc), "un¶deux¶un¶deux¶");
  EXPECT_TRUE(doc.Pars[3]->GetList());
  EXPECT_EQ(doc.Pars[3]->GetList(), doc.Pars[2]->GetList());
}

// 1. un, a note, 2. deux, 3. trois: the last two have a list of their own, a little further in.
TEST(Paste, AMovedItemLeavesItsLookToNothingAtItsNewPlace) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}}a\par b\par\ls1 c\sect\sectd\pard d\par})"));
  // Takes b and c, the second of which ends its section. When they move to the top, the section
  // break stays in its old place and now ends a, while c gets an ordinary paragraph mark.
  doc.Select({{1, 0}, {3, 0}});
  CopySelectionTo(doc, {0, 0}, true);
  ASSERT_EQ(Outline(doc), "b¶c¶a§d¶");
  doc.Selection.Reset();
  // Typing follows straight after the move, with whatever format the caret was left with. The
  // bullet of c must not reach b in this way.
  doc.Do.TypeText(u"x");
  EXPECT_FALSE(doc.Pars[0]->GetList());
}

TEST(Paste, AnItemThatMovesWithinItsListDoesNotJoinTheOneAbove) {
  TDoc doc;
  std::vector<TParFormat> formats;
  for (const int32_t start : {1, 2}) {
    TAutoList* list = doc.NewAutoList();
    list->Levels[0].NumberText = {u'\0', u'.'};
    list->Levels[0].Start = start;
    // The list that starts at 1 stands at 700, the one that starts at 2 at 800. As "un" is number
    // 1 of the first list, an item behind "note" would be 2 in either list, so the number alone
    // can't tell which one it belongs to.
    formats.push_back({{ppList, static_cast<int32_t>(list->Handle())}, {ppLeftIndent, 600 + 100 * start}});
  }
  TDocBuilder(doc).Par(u"un", formats[0]).Par(u"note", {{ppLeftIndent, 700}}).Par(u"deux", formats[1]);
  TDocBuilder(doc).Par(u"trois", formats[1]).Par(u"fin");
  doc.Select({{3, 0}, {4, 0}});
  // Moves "trois" in front of "deux", directly below the note. It must stay in the list of "deux"
  // and keep its indent of 800 instead of joining that of "un".
  CopySelectionTo(doc, {2, 0}, true);
  EXPECT_EQ(doc.Pars[2]->GetText(), u"trois" + std::u16string(1, scParEnd));
  EXPECT_EQ(doc.Pars[2]->GetList(), doc.Pars[3]->GetList());
  EXPECT_EQ(doc.Pars[2]->Format[ppLeftIndent], 800);
}

TEST(Paste, ItemsThatRunThroughChaptersGoOnWhenTheseChangePlaces) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                    R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
                    R"(\outlinelevel0 A\par\pard t\par\ls1 a\par b\par\pard\outlinelevel0 B\par\pard t\par)"
                    R"(\ls1 c\par d\par\pard end\par})"));
  // Paragraphs 4 to 7 are the chapter B with its items c and d; 8 is the end text. Before the move
  // the one list runs a, b, c, d as 1 to 4, and after it c, d, a, b have these numbers.
  doc.Select({{4, 0}, {8, 0}});
  TPasteData cut = CopySelection(doc);
  // Tells Paste that the text was cut and not copied, so it counts as the same items in another
  // place and not as more of them.
  cut.IsMoved = true;
  doc.Do.DeleteText(doc.Selection);
  doc.SetCaretAt(0, 0);
  ASSERT_TRUE(Paste(doc, cut));
  doc.PaginateAll();
  std::u16string shown;
  for (int par = 0; par < 8; par++) shown += doc.Pars[par]->GetListNumberText() + doc.Pars[par]->GetChar(0);
  EXPECT_EQ(WideToUtf8(shown), "Bt1. c2. dAt3. a4. b");
}

// Digits are items of the list that they name, and show their numbers then; letters are titles, small ones of the
// second level. A list that began with its chapter still does, and one that runs through chapters runs on, unless
// another comes between.
TEST(Paste, MovedTextTakesItsNumbersAlongHoweverItMoves) {
  // In the first case, C and its two items go before B. List 2 ran through both chapters, so it
  // now starts in C with 1 and 2 and goes on in B with 3 and 4. In the third case A goes behind C,
  // whose items are of list 2; with that list between them, the items of A begin anew instead of
  // going on from those of B.
  const struct {
    std::string Text;
    char First, Next, Before;  // titles: the first that moves, the next one that doesn't, and the place
    const char* Then;
    bool OnMap = true;  // else the titles are ordinary text
  } cases[] = {
      {"A11B22C22Z", 'C', 'Z', 'B', "A12C12B34Z"},          {"A11B22C11Z", 'B', 'C', 'Z', "A12C34B12Z"},
      {"A11B11C22Z", 'A', 'B', 'Z', "B12C12A12Z"},          {"A11B11C11Z", 'B', 'C', 'A', "B12A34C56Z"},
      {"A11Bx22y11C11Z", 'B', 'C', 'Z', "A12C34Bx12y56Z"},  {"A1B1SC2D2Z", 'D', 'Z', 'C', "A1B2SD1C2Z"},
      {"A1B1SC2D2Z", 'D', 'Z', 'C', "A1B2SD1C2Z", false},   {"A1B1SC2D2YZ", 'S', 'Y', 'Z', "A1B2YSC1D2Z", false},
      {"HUHA11B2C2Z", 'B', 'Z', 'A', "HUHB1C2A12Z", false},
  };
  const std::string level = R"({\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid)";
  const std::string head = R"({\rtf1{\*\listtable)" + level + "1}" + level +
                           R"(2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
  const auto cut = [](TDoc& doc, int first, int next, int before) {
    doc.Select({{first, 0}, {next, 0}});
    TPasteData data = CopySelection(doc);
    data.IsMoved = true;
    doc.Do.DeleteText(doc.Selection);
    // The place is given as counted before the text was deleted. Below the text it has moved up by
    // the number of paragraphs taken out: in the second case Z is 9 and B to C are three
    // paragraphs, so the caret goes to 6.
    doc.SetCaretAt(before < first ? before : before - (next - first), 0);
    Paste(doc, data);
  };
  const auto drag = [](TDoc& doc, int first, int next, int before) {
    doc.Select({{first, 0}, {next, 0}});
    CopySelectionTo(doc, {before, 0}, true);
  };
  const auto moveByKeys = [](TDoc& doc, int first, int next, int before) {
    doc.Select({{first, 0}, doc.GetParEndPos(next - 1)});
    // One step passes one paragraph. Going up there are as many steps as paragraphs between the
    // place and the first that moves; going down they count from the first that doesn't move, so
    // in the second case from C at 6 to Z at 9, three steps.
    for (int i = before < first ? first - before : before - next; i > 0; i--) doc.Do.MoveParagraphs(before < first);
  };
  // The outline works with the index of a heading in its list and not with paragraphs, so at()
  // translates; the paragraphs passed must be headings. The end of the text isn't passed on, since
  // the outline takes a chapter by its heading. One with parts, such as B with x and y, is folded
  // first and has to take them along.
  const auto moveOnMap = [](TDoc& doc, int first, int, int before) {
    const std::vector<THeading> headings = ListHeadings(doc);
    const auto at = [&](int par) { return int(std::ranges::find(headings, par, &THeading::Par) - headings.begin()); };
    TOutline outline(doc, headings, 8);
    outline.SetFolded(at(first), outline.HasChildren(at(first)));
    outline.SelectOnly(at(first));
    outline.MoveBefore(at(before));
  };
  // moveOnMap has to stay last: where the titles are ordinary text there are no such headings to
  // move, and first(3) leaves it out. The position here is also the number of the way in the
  // message.
  const std::function<void(TDoc&, int, int, int)> ways[] = {cut, drag, moveByKeys, moveOnMap};
  for (const auto& [text, first, next, before, then, onMap] : cases) {
    for (const auto& move : std::span(ways).first(onMap ? 4 : 3)) {
      TDoc doc;
      std::string rtf = head;
      for (const char c : text) {
        // A capital letter gives \outlinelevel0 and a small one \outlinelevel1. Without onMap only
        // H remains a title, and the other letters get no outline level.
        const std::string title = onMap || c == 'H' ? R"(\outlinelevel)" + std::to_string(c >= 'a') : "";
        rtf += R"(\pard)" + (c < 'A' ? R"(\ls)" + std::string(1, c) : title) + " " + c + R"(\par)";
      }
      ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
      const auto parOf = [&](char title) { return static_cast<int>(text.find(title)); };
      move(doc, parOf(first), parOf(next), parOf(before));
      doc.RenumberLists();
      std::u16string shown;
      for (int par = 0; par < std::ssize(text); par++)
        shown += (doc.Pars[par]->GetListNumberText() + doc.Pars[par]->GetText())[0];
      EXPECT_EQ(WideToUtf8(shown), then) << text << " way " << &move - ways;
    }
  }
}

TEST(Paste, TheLastNumberOfATextLooksAsItDidWhenItsSectionMoves) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}}\outlinelevel0 A\par\pard a\sect)"
                            R"(\pard\outlinelevel0 B\par\pard\ls1{\i b}\par})"));
  const std::vector<THeading> headings = ListHeadings(doc);
  TOutline outline(doc, headings, 8);
  // Moves the second chapter before the first. Its last paragraph b ended the text and now has A
  // behind it, while the section break is in the chapter that was above.
  outline.SelectOnly(1);
  outline.MoveBefore(0);
  EXPECT_EQ(doc.Pars[1]->GetText()[0], u'b');
  // Position 1 gives the format of the letter and 2 that of the mark. The letter is italic and the
  // mark isn't, and this has to stay so, because the number looks like the mark.
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpItalic], 1);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(2)[cpItalic], 0);
}

// "H" is a title; "1" and "2" are decisions of two meetings, "a" their articles, both numbered by the list of their
// meeting.
TEST(Paste, MovedDecisionsKeepTheirArticlesInOneListWithThem) {
  // An article shows as "A1" in one run and as "1." in the other, below decisions that show "D1".
  // A label with a letter and a plain number must come out the same.
  for (const std::string article : {R"(\'02A\'01)", R"(\'02\'01.)"}) {
    const std::string list = R"({\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02D\'00;}})"
                             R"({\listlevel\levelnfc0\levelstartat1{\leveltext)" +
                             article + R"(;}}\listid)";
    std::string rtf = R"({\rtf1{\*\listtable)" + list + "1}" + list +
                      R"(2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
    std::string meeting;
    // An article doesn't say which list it belongs to; it takes that of the last decision, which
    // meeting holds until the next digit.
    for (const char par : std::string("HHH1aa1aaa1aH2a")) {
      if (par == '1' || par == '2') meeting = R"(\ls)" + std::string(1, par);
      rtf += R"(\pard)" +
             (par == 'H' ? R"(\outlinelevel0)" : meeting + (par == 'a' ? R"(\ilvl1)" : R"(\outlinelevel1)")) +
             R"( x\par)";
    }
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf + "}"));
    // The first move takes the decision at 3 with its two articles before the second H. Paragraphs
    // from 6 on keep their places, so the second can take the decision there with its three
    // articles, 6 to 9, before the third H at 5.
    doc.Select({{3, 0}, {6, 0}});
    CopySelectionTo(doc, {1, 0}, true);
    doc.Select({{6, 0}, {10, 0}});
    CopySelectionTo(doc, {5, 0}, true);
    doc.RenumberLists();
    std::string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      const std::string number = WideToUtf8(doc.Pars[par]->GetListNumberText());
      // Takes the first digit of the number, which skips the D or A in front of it. Each H in the
      // result begins a meeting, so "H112" is one decision with its articles 1 and 2.
      shown += number.empty() ? 'H' : *std::ranges::find_if(number, [](char c) { return c >= '0' && c <= '9'; });
    }
    EXPECT_EQ(shown, "H112H1123H11H11") << article;
  }
}

TEST(Paste, ItemsOfAnotherDocumentGoOnBehindTheLastOneAboveOtherText) {
  TDoc source, doc;
  for (TDoc* each : {&source, &doc}) {
    ASSERT_TRUE(each->LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}})"
                                R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
                                R"(\ls1 a\par b\par\pard c\par})"));
  }
  source.Select({{0, 0}, {1, 1}});
  doc.SetCaretAt(1, 1);
  // The caret is at the end of item b, and what comes, a and b, has no last mark. These become
  // items of their own below it, paragraphs 2 and 3, so the last one counts as 4 above the
  // ordinary c.
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  doc.RenumberLists();
  EXPECT_EQ(doc.Pars[3]->GetListNumberText().substr(0, 2), u"4.");
}

// Both levels are numbered "1.", and stand at the same place of the line.
TEST(Paste, AnItemThatPassesSubItemsDoesntBecomeOne) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}})"
                            R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'01.;}}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
                            R"(\ls1 A\par\ilvl1 a\par b\par\ilvl0 B\par})"));
  doc.SetCaretAt(3, 0);
  // Moves B up past b, so that it stands between two items of the second level. Neither the look
  // nor the indent shows a difference there, so only the level itself can tell that B is still a
  // main item.
  doc.Do.MoveParagraphs(true);
  EXPECT_EQ(doc.Pars[2]->GetText()[0], u'B');
  EXPECT_EQ(doc.Pars[2]->Format[ppListLevel], 0);
}

TEST(Paste, WhatIsCutFromListsCountsAsBeforeWhenItComesBack) {
  const std::string levels = R"({\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}})"
                             R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'03\'00.\'01;}})";
  const std::string text = R"({\rtf1{\*\listtable)" + levels + R"(\listid1})" + levels +
                           R"(\listid2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})"
                           R"({\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Decision;}}\s1\ls1 a\par)"
                           R"(\ilvl1 b\par c\par\ilvl0 d\par\pard e\par\s1\ls2 f\par g\par h\par\pard i\par})";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(text));
  const auto numbers = [&] {
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++)
      shown += doc.Pars[par]->GetListNumberText() + doc.Pars[par]->GetText();
    // Besides spaces, this removes the paragraph marks that GetText includes, as they too are
    // characters below the space.
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    return WideToUtf8(shown);
  };
  const std::string before = "1.a1.1b1.2c2.de1.f2.g3.hi";
  ASSERT_EQ(numbers(), before);
  // Goes through all 36 ranges of whole paragraphs from a to h, cuts each and pastes it where the
  // deletion left the caret. Ranges that start with a part, cross the plain e or take a whole list
  // are among them.
  for (int first = 0; first < 8; first++) {
    for (int last = first; last < 8; last++) {
      doc.Select({{first, 0}, doc.GetParEndPos(last)});
      TPasteData cut = CopySelection(doc);
      cut.IsMoved = true;
      doc.Do.DeleteText(doc.Selection);
      Paste(doc, cut);
      EXPECT_EQ(numbers(), before) << first << "-" << last;
      while (doc.CanUndo()) doc.Undo();
    }
  }
}

// A heading, and items of a style that brings the list along.
TEST(Paste, ChaptersThatAreGatheredCountTogetherWithTheirItems) {
  constexpr const char* deeper = R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00\'01;}})";
  const auto file = [](const std::string& list, const std::string& styles) {
    return R"({\rtf1{\*\listtable{\list)" + list +
           R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{Normal;})" + styles;
  };
  const std::string heading = R"({\s1\ls1{\*\stloverrides\ls1} heading 1;})";
  // A chapter is a heading with a letter and, unless other text is given, two items of the named
  // style on the second level, which show letter and number: A, A1, A2. The style names the list
  // by itself, so pasting the chapter brings a list with the style as well as with the text.
  const auto chapter = [&](const std::string& style, const char* text = R"(\s1\ls1 x\par\pard)") {
    return file(R"({\listlevel\levelnfc3\levelstartat1{\leveltext\'01\'00;}})" + std::string(deeper),
                heading + R"({\s2\ls1\ilvl1{\*\stloverrides\ls1\ilvl1} )" + style + ";}}") +
           text + R"(\s2\ls1\ilvl1 x\par x\par})";
  };
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  SaveFileBytes(name, chapter("Question"));
  const TPasteData copy = TPasteData::FromRtf(chapter("Question")), other = TPasteData::FromRtf(chapter("Demande"));
  const TPasteData inserted{.Source = TPasteData::File, .Text = name};
  // Begins with an item and has the heading second, so the first item belongs to the chapter that
  // stands above the place.
  const TPasteData fromItem = TPasteData::FromRtf(chapter("Question", R"(\s2\ls1\ilvl1 x\par\pard\s1\ls1 x\par\pard)"));
  const std::u16string withoutItems = Utf8ToWide(testing::TempDir() + "titres.rtf");
  SaveFileBytes(withoutItems, file(R"({\listlevel\levelnfc3\levelstartat1{\leveltext\'01\'00;}})", heading + "}") +
                                  R"(\s1\ls1 x\par\pard x\par x\par x\par})");
  const TPasteData headings{.Source = TPasteData::File, .Text = withoutItems};
  const std::string plain = R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}})", number = R"({\listlevel\levelnfc0)";
  // A list of one level only, unlike levels, which has the second one too. The items that come
  // need a second level, and the numbers expected are the same for both.
  const std::string simple = file(R"(\listsimple)" + number + R"(\levelstartat1{\leveltext\'01\'00;}})", heading + "}");
  const std::string levels = file(number + R"(\levelstartat1{\leveltext\'01\'00;}})" + deeper, heading + "}");
  const struct {
    std::string Target;
    std::vector<TPasteData> Chapters;
    const char* Numbers;
  } cases[] = {
      {plain, {copy, copy, copy}, "A A1 A2 B B1 B2 C C1 C2 "},
      {plain, {inserted, inserted, inserted}, "A A1 A2 B B1 B2 C C1 C2 "},
      {plain, {headings, headings, headings}, "A B C "},
      {plain, {copy, other, copy}, "A A1 A2 B B1 B2 C C1 C2 "},
      {levels + R"(\s1\ls1 x\par\pard)", {copy, copy}, "1 2 21 22 3 31 32 "},
      {levels + R"(\s1\ls1 x\par\pard)", {fromItem}, "1 11 2 21 22 "},
      {simple + R"(\s1\ls1 x\par\pard)", {copy, copy}, "1 2 21 22 3 31 32 "},
  };
  for (const auto& [target, chapters, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(target + R"(\par})"));
    for (const TPasteData& data : chapters) {
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, doc.GetParLength(last) - 1);
      ASSERT_TRUE(Paste(doc, data));
    }
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    EXPECT_EQ(WideToUtf8(shown), numbers);
  }
}

TEST(Paste, AnArticleNumberedByHandCountsWithThoseAroundIt) {
  const auto lease = [](const char* indents, std::string text) {
    return R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'01\'00;}{\levelnumbers\'01;})" +
           std::string(indents) +
           R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
           R"({\stylesheet{Normal;}{\s1\outlinelevel0 heading 1;}})" +
           text + "}";
  };
  const std::string article = R"(\pard\s1\outlinelevel0\ls1 x\par\pard texte\par)";
  TDoc doc;
  // The indents of the two texts differ by 6, 1411 here and 1417 in the one that comes. So small a
  // difference must not make a second list: the article goes between the two and the one below it
  // becomes 3.
  ASSERT_TRUE(doc.LoadBytes(lease(R"(\fi-1411\li1411)", article + article)));
  doc.SetCaretAt(2, 0);
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(lease(R"(\fi-1417\li1417)", article))));
  doc.RenumberLists();
  std::u16string shown;
  for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
  EXPECT_EQ(shown, u"1 2 3 ");
}

// "h" is a heading, "x" an item of one style, whose lists begin anew behind anything else. "|" is the place.
TEST(Paste, ListsOfAStyleBeginUnderTheirHeadingAsTheOthersDo) {
  const auto file = [](std::string_view text, int numbers) {
    std::string overrides, pars;
    // Each position gets its own override of the one list, which starts again at 1. An x behind
    // another x says nothing and goes on with the \ls of the first, so "hxx" is a heading and two
    // items that count 1 and 2.
    for (size_t i = 0; i < text.size(); i++) {
      const std::string id = std::to_string(i + 1);
      overrides +=
          R"({\listoverride\listid7\listoverridecount1{\lfolevel\listoverridestartat\levelstartat1}\ls)" + id + "}";
      if (text[i] == 'x') pars += i == 0 || text[i - 1] != 'x' ? R"(\pard\s1\ls)" + id + R"( x\par )" : R"(x\par )";
      if (text[i] == 'h') pars += R"(\pard\s2\outlinelevel0 Titre\par )";
      if (text[i] == '.') pars += R"(\pard texte\par )";
    }
    return R"({\rtf1{\*\listtable{\list{\listlevel\levelstartat1\levelnfc)" + std::to_string(numbers) +
           R"({\leveltext\'02\'00.;}}\listid7}}{\*\listoverridetable)" + overrides +
           R"(}{\stylesheet{Normal;}{\s1\ls1{\*\stloverrides\ls1} Clause;}{\s2\outlinelevel0 heading 1;}})" + pars +
           "}";
  };
  constexpr int digits = 0, letters = 4;
  // In Doc, "|" stands before the paragraph where the caret goes. In "hx|xhxx" the x that comes is
  // between two items of one run, so this becomes a, b, c while the next heading still begins with
  // a. In "xx|" the file brings ordinary text first, and its items begin anew behind that.
  const struct {
    const char *Doc, *File;
    int Style;
    const char* Numbers;
  } cases[] = {
      {"hxx|hxx", "hxx", letters, "a.b.a.b.a.b."}, {"h|hxx", "hxx", letters, "a.b.a.b."},
      {"hxx|.", "hxx", letters, "a.b.a.b."},       {"hxx|hxx", "hxx", digits, "1.2.1.2.1.2."},
      {"hxx|.", "hxx", digits, "1.2.1.2."},        {"hx|xhxx", "x", letters, "a.b.c.a.b."},
      {"xx|", ".xx", digits, "1.2.1.2."},
  };
  for (const auto& test : cases) {
    std::string text = test.Doc;
    const auto place = static_cast<int>(text.find('|'));
    text.erase(text.begin() + place);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(file(text, test.Style)));
    // If "|" is last, there is no paragraph behind it. The caret then goes to the end of the one
    // before, which the bool does by taking off 1; otherwise it goes to the start of the paragraph
    // at place.
    const bool atEnd = place == doc.Pars.Count();
    doc.SetCaretAt(place - atEnd, atEnd ? doc.GetParLength(place - 1) - 1 : 0);
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(file(test.File, test.Style))));
    doc.RenumberLists();
    std::u16string numbers;
    for (int par = 0; par < doc.Pars.Count(); par++) numbers += doc.Pars[par]->GetListNumberText();
    std::erase_if(numbers, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(numbers), test.Numbers) << test.Doc << " " << test.File;
  }
}

TEST(Paste, APreparedItemBlendsIn) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\fs40\\i ab\\par}"));
  doc.SetCaretAt(0, 1);
  ChooseNextFormat(doc, doc.GetCaretCharFormat());  // as after Enter
  Paste(doc, {.Data = "{\\rtf1\\b\\fs20 X\\b0 Y}", .Prepared = piBlend, .PartialWords = true});
  // The second character is the X, pasted behind the a. It is bold by itself, but is italic and
  // has size 40 from the place, not its own 20.
  const TCharFormat format = doc.Pars[0]->GetPlainFormat(2);
  EXPECT_EQ(std::tuple(format[cpBold], format[cpItalic], format[cpSize]), std::tuple(1, 1, 40));
}

// Only what is in no list takes the indents of the place, if that has any. The last paragraph, too, looks like itself.
TEST(Paste, APreparedItemKeepsItsListsAndItsLastParagraph) {
  const std::string list = R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc23{\leveltext\'01-;}}\listid1}})"
                           R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  const std::string item = R"(\ls1\fi-360\li720 b\par})", centred = R"(\qc\li900 b\par})";
  // The last paragraph is either one more item or a centred one with an indent of its own, 900.
  // Pasted where the indent is 500 the centred one takes that; where it is 0 it keeps its 900. The
  // items stay at 720 in all three cases.
  for (const auto& [last, indent] : {std::pair(item, 500), {centred, 500}, {centred, 0}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\li)" + std::to_string(indent) + R"(\par})"));
    Paste(doc, {.Data = list + R"(\ls1\fi-360\li720 a\par\pard)" + last, .Prepared = piBlend});
    ASSERT_EQ(doc.Pars.Count(), 2);
    const TParFormat &first = doc.Pars[0]->Format, &second = doc.Pars[1]->Format;
    const bool listed = last.starts_with("\\ls1");
    EXPECT_EQ(std::tuple(first[ppFirstIndent], first[ppLeftIndent]), std::tuple(-360, 720));
    EXPECT_EQ(doc.Pars[1]->GetList(), listed ? doc.Pars[0]->GetList() : nullptr);
    EXPECT_EQ(std::tuple(second[ppFirstIndent], second[ppLeftIndent]),
              listed ? std::tuple(-360, 720) : std::tuple(0, indent ? indent : 900));
    EXPECT_EQ(second[ppAlignment], listed ? paLeft : paCenter);
  }
}

TEST(Paste, ThePreparedListBetweenTheItemsOfAnotherCountsByItself) {
  const auto list = [](const char* items) {
    return R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}\listid1}})"
           R"({\*\listoverridetable{\listoverride\listid1\ls1}})" +
           std::string(items);
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(list(R"(\ls1 a\par b\par})")));
  doc.SetCaretAt(1, 0);
  Paste(doc, {.Data = list(R"(t\par\ls1 x\par y\par\pard u})"), .Prepared = piBlend});
  EXPECT_EQ(Outline(doc), "a¶t¶x¶y¶u¶b¶");
  // The items x and y count 1 and 2 by themselves, and b is still 2 behind a, as if nothing had
  // come between. Paragraphs 1 and 4 are the ordinary t and u.
  for (const auto& [par, number] : {std::pair(0, u'1'), {2, u'1'}, {3, u'2'}, {5, u'2'}}) {
    EXPECT_EQ(doc.Pars[par]->GetListNumberText()[0], number) << par;
  }
}

// Though they stand further in there.
TEST(Paste, ItemsOfAnotherTextThatTakeThePlaceOfOneGoOnWithItsNumber) {
  const auto list = [](const std::string& indent, const std::string& items) {
    return R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}\fi-300\li)" +
           indent + R"(}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}}\ls1\fi-300\li)" + indent + " " +
           items + "}";
  };
  // The item that is replaced is either empty or holds a text to fill in, which is then selected
  // without its mark. Both are tried with an ordinary copy and with a prepared item.
  for (const auto& [last, prepared] : {std::pair("", piNone), {"[Nom]", piNone}, {"", piBlend}, {"[Nom]", piBlend}}) {
    TDoc doc, other;
    ASSERT_TRUE(doc.LoadBytes(list("400", "a\\par " + std::string(last) + "\\par\\pard t\\par")));
    ASSERT_TRUE(other.LoadBytes(list("900", "x\\par y\\par")));
    other.Select(other.GetMainTextRange());
    TPasteData copy = CopySelection(other);
    copy.Prepared = prepared;
    doc.SetCaretAt(1, 0);
    if (*last) doc.Select(MakeParFragment(1, 0, doc.GetParLength(1) - 1));
    ASSERT_TRUE(Paste(doc, copy));
    doc.RenumberLists();
    // The first item that comes takes the number 2 of the one it replaces, and the second goes on
    // with 3.
    EXPECT_EQ(doc.Pars[1]->GetListNumberText()[0], u'2') << last << int(prepared);
    EXPECT_EQ(doc.Pars[2]->GetListNumberText()[0], u'3') << last << int(prepared);
  }
}

TEST(Paste, APreparedItemOfSeveralParagraphsStandsAboveTheText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc t\par\par})"));
  const TPasteData item{.Data = R"({\rtf1 a\par b\par})", .Prepared = piBlend};
  Paste(doc, item);
  // The caret is at the start of t. The last paragraph of the item must keep its own mark there,
  // or b and t would become one line. On the empty paragraph it is different: b takes its place,
  // so no empty line is left behind it.
  EXPECT_EQ(Outline(doc), "a¶b¶t¶¶");
  doc.SetCaretAt(3, 0);
  Paste(doc, item);
  EXPECT_EQ(Outline(doc), "a¶b¶t¶a¶b¶");
  for (int par = 0; par < doc.Pars.Count(); par++) EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paCenter) << par;
}

TEST(Paste, ParagraphsOfAPreparedItemKeepTheLookOfTheirOwnStyle) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{\s0 Normal;}}\s0\qc\sb400\b t\par\par})"));
  doc.SetCaretAt(1, 0);
  Paste(doc, {.Data = R"({\rtf1{\stylesheet{\s0 Normal;}{\s1 Remède;}}\s1 a\par b\par})", .Prepared = piBlend});
  EXPECT_EQ(Outline(doc), "t¶a¶b¶");
  // The paragraphs of the item have a style of their own, so the space before, the centring and
  // the bold letters of the place don't reach them. In the test above, where they have none, the
  // centring does.
  for (const int par : {1, 2}) {
    EXPECT_EQ(doc.Pars[par]->Format[ppSpaceBefore], 0) << par;
    EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paLeft) << par;
    EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpBold], 0) << par;
  }
}

TEST(Paste, APreparedItemTakesItsOrdinaryLettersFromThePlaceAlsoInOtherStyles) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\fs20 t\par\par})"));
  doc.SetCaretAt(1, 0);
  Paste(
      doc,
      {.Data =
           R"({\rtf1{\stylesheet{\fs24 Normal;}{\s1\fs24\li500 Liste;}{\s2\b\fs40 heading 1;}{\s3\sbasedon0\fs24 Cas;}})"
           R"(\s2\b\fs40 a\par\pard\plain\fs24 b\par\s3 c\par d})",
       .Prepared = piBlend});
  // Size 24 is that of the item's Normal, so text in that size counts as ordinary and takes the 20
  // of the place, whether in Normal, Liste or Cas. The heading differs from it with 40 and keeps
  // that.
  for (const auto& [par, size] : {std::pair(1, 40), {2, 20}, {3, 20}, {4, 20}}) {
    EXPECT_EQ(doc.Pars[par]->GetPlainFormat(1)[cpSize], size) << par;  // also that of the mark
  }
}

TEST(Paste, WhatJoinsTheWordsOfAnItemBelongsToIt) {
  // StartHTML gives the offset at which the page begins: the word with its colon and the ten
  // digits are 20 characters, so it points at the <p.
  const std::string page = "StartHTML:0000000020<p style='text-align:center'>un</p>";
  // Behind the four characters of "eau " the text joins the item, which keeps its list and its
  // alignment. At 0 it becomes a paragraph above, centred as it came and in no list.
  for (const int offset : {4, 0}) {
    TDoc doc;
    Build(doc, "eau ¶");
    TAutoList* list = doc.NewAutoList();
    doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list->Handle()));
    doc.SetCaretAt(0, offset);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = page}));
    EXPECT_EQ(Outline(doc), offset > 0 ? "eau un¶" : "un¶eau ¶");
    EXPECT_EQ(doc.Pars[0]->GetList(), offset > 0 ? list : nullptr);
    EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], offset > 0 ? paLeft : paCenter);
  }
}

TEST(Paste, AParagraphStandsBelowAnItemWhateverComesBelow) {
  // What follows the item i: a section break, the end of the text, or a table. The break is the
  // hard one, since it is the mark of i itself.
  for (const std::string below :
       {R"(\sect\pard b\par})", R"(\par})", R"(\par\trowd\cellx2000\pard\plain\intbl x\cell\row\pard b\par})"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 a\par{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}i)" + below));
    const int count = doc.Pars.Count();
    doc.Select(doc.GetParRange(0));
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(1, 1, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
    EXPECT_TRUE(doc.Pars[1]->GetList());
    // The item must end with an ordinary paragraph mark in all three cases, also where a section
    // break ended it before. The copy then stands below it as one more paragraph, without joining
    // the list.
    EXPECT_EQ(doc.Pars[1]->GetText(), u"i\2");
    EXPECT_EQ(doc.Pars[2]->GetChar(0), u'a');
    EXPECT_FALSE(doc.Pars[2]->GetList());
    EXPECT_EQ(doc.Pars.Count(), count + 1) << below;
  }
}

// Copied here or in another document, and pasted behind a text or into an item.
TEST(Paste, CopiedListsGoOnAtADistanceInTheirDocumentOnly) {
  const std::string text =
      R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"
      R"({\ls1 un\par deux\par}\pard Texte\par\par{\ls1 trois\par\par}})";
  // The text has the items "un" and "deux" at 0 and 1, "trois" at 4 and an empty one at 5. The
  // first range ends behind "deux" without its mark; the second takes "Texte", the empty line and
  // "trois".
  const TFragment items{{0, 0}, {1, 4}}, textAndItem{{2, 0}, {4, 5}};
  const struct {
    bool Here;
    TFragment Copied;
    int Place;
    const char* Numbers;
  } cases[] = {{true, items, 3, "1.2.3.4.5.6."},
               {false, items, 3, "1.2.3.4.5.6."},
               {false, items, 5, "1.2.3.4.5."},
               {false, {{2, 0}, {5, 0}}, 0, "1.2.3.4.5."},
               {false, textAndItem, 5, "1.2.3.4."}};
  for (const auto& [here, copied, place, numbers] : cases) {
    TDoc doc, other;
    ASSERT_TRUE(doc.LoadBytes(text) && other.LoadBytes(text));
    TDoc& source = here ? doc : other;
    source.Selection = copied;
    const TPasteData copy = CopySelection(source);
    doc.Selection.Reset();
    doc.SetCaretAt(place, 0);
    ASSERT_TRUE(Paste(doc, copy));
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << here << place;
  }
}

TEST(Paste, ACopiedExerciseIsOneMoreAndAStepBeginsAnew) {
  // A label with a word, as in "Ex1", names a thing that is counted through the document, so the
  // copy becomes Ex3 even behind ordinary text. A bare "1." is a step, and behind such text the
  // copy starts a new list.
  for (const auto& [look, numbers] : {std::pair(R"(\'03Ex\'00)", "Ex1Ex2Ex3"), {R"(\'02\'00.)", "1.2.1."}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext)" +
                              std::string(look) +
                              R"(;}}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
                              R"({\ls1 un\par deux\par}\pard Texte\par Texte\par})"));
    doc.Select({{0, 0}, {1, 0}});
    const TPasteData copy = CopySelection(doc);
    doc.SetCaretAt(3, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers);
  }
}

TEST(Paste, EqualBulletsOfSeveralChaptersStandWhereThoseOfThePlaceDo) {
  const auto write = [](const std::string& left, std::string_view pars) {
    const std::string list = R"({\list{\listlevel\levelnfc23{\leveltext\'01-;}\fi-360\li)" + left + R"(}\listid)";
    std::string rtf = R"({\rtf1{\*\listtable)" + list + "1}" + list +
                      R"(2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
    for (const char par : pars)
      rtf += R"(\pard)" + (par == 'H' ? R"(\outlinelevel0)" : R"(\fi-360\li)" + left + R"(\ls)" + par) + R"( x\par)";
    return rtf + R"(\pard y\par})";
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(write("720", "1")));
  doc.SetCaretAt(1, 0);
  // Brings two chapters whose bullets are in two separate but equal lists at 360. Paragraphs 2 and
  // 4 are these bullets, and both must move to the 720 of the one that was there, not just the one
  // nearest to it.
  ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(write("360", "H1H2"))));
  for (const int par : {0, 2, 4}) EXPECT_EQ(doc.Pars[par]->Format[ppLeftIndent], 720) << par;
}

// The "1." that comes looks like parts of the "1)" there, which has none yet.
TEST(Paste, AStepIsNoPartOfAnotherThatStandsAsFarLeft) {
  // The indent of the item that comes decides: at 360 it stands as far left as the "1)" and stays
  // on the first level; at 1080 it is further in and becomes a part, level 1.
  for (const auto& [indent, level] : {std::pair("360", 0), {"1080", 1}}) {
    const auto write = [](const std::string& levels, const std::string& left) {
      return R"({\rtf1{\*\listtable{\list)" + levels +
             R"(\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})" + R"(\ls1\fi-360\li)" + left +
             R"( a\par\pard b\par})";
    };
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(write(R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00);}})"
                                    R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'01.;}})",
                                    "360")));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(
        doc, TPasteData::FromRtf(write(R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}})", indent))));
    EXPECT_EQ(doc.Pars[1]->Format[ppListLevel], level) << indent;
  }
}

// Entries of a dictionary and the examples below each have the same numbers, and other places on the line, or
// only other styles.
TEST(Paste, EntriesDoNotCountWithTheirExamples) {
  const auto write = [](const std::string& left, std::string_view pars) {
    std::string lists, uses, text = R"({\stylesheet{Normal;}{\s1 Article;}{\s2 Exemple;}})";
    for (const char list : {'1', '2', '3'}) {
      const std::string id{list};
      lists += R"({\list\listsimple{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid)" + id + "}";
      uses += R"({\listoverride\listid)" + id + R"(\ls)" + id + "}";
    }
    for (const char par : pars) {
      // List 1 is for the entries, always at 360; lists 2 and 3 are for examples, at the given
      // indent. With 360 for both, only the style tells an example from an entry.
      const std::string item = (par == '1' ? R"(\s1\fi-360\li360\ls)" : R"(\s2\fi-360\li)" + left + R"(\ls)") + par;
      text += R"(\pard)" + (par == 'H' ? R"(\outlinelevel0)" : item) + R"( x\par)";
    }
    return R"({\rtf1{\*\listtable)" + lists + R"(}{\*\listoverridetable)" + uses + "}" + text + R"(\pard y\par})";
  };
  for (const auto& [here, there] : {std::pair("1080", "1080"), {"1080", "720"}, {"360", "360"}}) {
    // H122 comes before the first or the second chapter, with the same result. The entries count
    // on through the three chapters as 1, 2, 3, while the examples below each begin with 1: "1."
    // "1." "2.", then "2." "1." "2.", then "3." "1.".
    for (const auto& [place, numbers] : {std::pair(0, "1.1.2.2.1.2.3.1."), {4, "1.1.2.2.1.2.3.1."}}) {
      TDoc doc, other;
      ASSERT_TRUE(doc.LoadBytes(write(here, "H122H13")));
      ASSERT_TRUE(other.LoadBytes(write(there, "H122")));
      other.Select({{0, 0}, {4, 0}});
      doc.SetCaretAt(place, 0, INT32_MAX, cfClearSelection);
      ASSERT_TRUE(Paste(doc, CopySelection(other)));
      doc.RenumberLists();
      std::u16string shown;
      for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
      std::erase_if(shown, [](char16_t c) { return c <= u' '; });
      EXPECT_EQ(WideToUtf8(shown), numbers) << there << " to " << place;
    }
  }
}

// Two items that their style numbers, and two of a list made by hand, which stands further in.
TEST(Paste, ItemsCountWithThoseThatTheyTouchWhoeverNumbersThem) {
  const std::string level = R"({\list\listsimple{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;})"
                            R"({\levelnumbers\'01;}\fi-360\li)";
  const std::string text =
      R"({\rtf1{\*\listtable)" + level + R"(360}\listid1})" + level +
      R"(720}\listid2}}{\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})"
      R"({\stylesheet{Normal;}{\s1\ls1\fi-360\li360{\*\stloverrides\ls1} List Number;}})"
      R"(\s1\ls1\fi-360\li360 s\par s\par\pard t\par\ls2\fi-360\li720 b\par b\par\pard t\par})";
  // An s that comes before, between or behind the two b becomes one of three there, and a b among
  // the s likewise. The neighbours decide, so the group it was copied from still counts 1 and 2.
  const struct {
    int Copied, Place;
    const char* Numbers;
  } cases[] = {{0, 3, "1.2.1.2.3."}, {0, 4, "1.2.1.2.3."}, {0, 5, "1.2.1.2.3."},
               {3, 0, "1.2.3.1.2."}, {3, 1, "1.2.3.1.2."}, {3, 2, "1.2.3.1.2."}};
  for (const auto& [copied, place, numbers] : cases) {
    for (const bool ofOtherProgram : {false, true}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(text));
      doc.Select({{copied, 0}, {copied + 1, 0}});
      TPasteData copy = CopySelection(doc);
      if (ofOtherProgram)
        copy = TPasteData::FromRtf(std::regex_replace(copy.Data, std::regex(R"(\{\\\*\\generator[^}]*\})"), ""));
      doc.SetCaretAt(place, 0, INT32_MAX, cfClearSelection);
      ASSERT_TRUE(Paste(doc, copy));
      doc.RenumberLists();
      std::u16string shown;
      for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
      std::erase_if(shown, [](char16_t c) { return c <= u' '; });
      EXPECT_EQ(WideToUtf8(shown), numbers) << copied << " to " << place << " " << ofOtherProgram;
    }
  }
}
