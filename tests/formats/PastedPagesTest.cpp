// Text of web pages and other programs.
#include "document/model/FieldCodes.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ProgramVersion.h"
#include "tests/formats/PasteOutlines.h"
#include "tests/helpers/PictureWindow.h"

// Pastes pages, RTF and a saved file into small documents and checks what becomes of the text, the
// formats, the styles and the list numbers. The path is the same each time but for one test that
// copies: a document is built or loaded, the caret or a selection names the place, Paste takes the
// data, and the paragraphs are read back. In the outlines ¶ ends a paragraph, | a cell and / a
// row. Paragraph indices shift as soon as something is pasted above them, so the order of pastes
// and checks matters. The tests share no document.
TEST(Paste, TheCurrentFormatHoldsForAPageWithoutPlainText) {
  TDoc doc;
  Build(doc, "end¶");
  doc.SetCaretAt(0, 3);
  // The header counts its own bytes: "StartHTML:14" and its line break make 14, so the page begins
  // right behind it.
  Paste(
      doc,
      {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<ul><li><b>un</b><li>deux</ul>", .Mode = pmCurrentFormat});
  EXPECT_EQ(Outline(doc), "end un¶deux¶");
  EXPECT_FALSE(doc.Pars[0]->GetList() || doc.Pars[1]->GetList());
  // The argument is the place behind a character: "end un" has six, so 6 asks for the format of
  // the n, which was bold on the page.
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(6)[cpBold], 0);
}

TEST(Paste, OtherProgramsGetTheNumbersOfAListAsText) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\pntext 1.}{\*\pn\pnlvlbody\pnstart1\pndec{\pntxta .}}un\par{\pntext 2.}deux\par\pard fin\par})"));
  ASSERT_TRUE(doc.Pars[0]->GetList());
  doc.Select({{0, 0}, doc.GetParEndPos(1)});
  EXPECT_EQ(CopySelectionAsText(doc), u"1. un\r\n2. deux\r\n");
  // The four letters of one item, without its mark, come without "2."; the range over both items
  // above brings the numbers along.
  doc.Select(MakeParFragment(1, 0, 4));
  EXPECT_EQ(CopySelectionAsText(doc), u"deux");
}

// Of a form: a title of 15 points, a cell of 9 with a style of its own, and text.
TEST(Paste, WhatAPageDoesntSayComesFromThePlace) {
  // Sizes are in half points here, so \fs30 is the 15 points of the title and \fs18 the 9 of the
  // cell. The styles give 19 and 18, so a result tells which of these sources it came from. For
  // example, 200% in the cell must give 36, twice its 18.
  const std::string form = R"({\rtf1{\stylesheet{\fs19 Normal;}{\s1\fs18 Case;}}{\b\fs30 Titre }\par)"
                           R"(\trowd\cellx2000\cellx4000\pard\intbl\s1\fs18\cell\cell\row\pard\plain\fs19 a\par})";
  const struct {
    int Par;
    const char* Page;
    int32_t Size, Bold;
    const char16_t* Style;
  } cases[] = {{0, "<span>x</span>", 30, 1, u"Normal"},
               {0, "<span style='font-size:10pt;font-weight:400'>x</span>", 20, 0, u"Normal"},
               {0, "<p>x</p><p>y</p>", 19, 0, u"Normal"},
               {1, "<span>x</span>", 18, 0, u"Case"},
               {1, "<html><head></head>\n<body>\n<p>x</p>\n</body></html>", 18, 0, u"Case"},
               {1, "<p style='font-size:200%'>x</p>", 36, 0, u"Case"},
               {1, "<table><tr><td>x<td>y</table>", 18, 0, u"Case"}};
  for (const auto& [par, page, size, bold, style] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(form));
    // The length counts the mark, so this is the place before it: behind "Titre " in the title,
    // and 0 in the empty cell.
    doc.SetCaretAt(par, doc.GetParLength(par) - 1);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + std::string(page)}));
    // Only the page with two paragraphs ends this way. Its x begins a paragraph below the title,
    // so it is looked for one further on and has the 19 of Normal instead of 30.
    TPar& pasted = *doc.Pars[par + (std::string(page).ends_with("<p>y</p>") ? 1 : 0)];  // several stand below
    const TCharFormat format = pasted.GetPlainFormat(static_cast<int32_t>(pasted.GetText().find(u'x')) + 1);
    EXPECT_EQ(format[cpSize], size) << par << page;
    EXPECT_EQ(format[cpBold], bold) << par << page;
    EXPECT_EQ(doc.Pars[par]->GetStyle()->StoredName, style) << par << page;
  }
}

// Pasted behind the words of a heading.
TEST(Paste, HeadingsStayApartFromWhatAPageBringsBehindThem) {
  // Only a single plain paragraph runs on in the heading, with a space put between the words. A
  // list, a heading, a table or several paragraphs begin below it, and "fin" stays a paragraph of
  // its own.
  const std::pair<const char*, const char*> cases[] = {{"<ul><li>un<li>deux</ul>", "Titre¶un¶deux¶fin¶"},
                                                       {"<h2>un</h2><p>deux</p>", "Titre¶un¶deux¶fin¶"},
                                                       {"<table><tr><td>un<td>deux</table>", "Titre¶un|deux|/fin¶"},
                                                       {"<p>un</p><p>deux</p>", "Titre¶un¶deux¶fin¶"},
                                                       {"<p>un</p>", "Titre un¶fin¶"}};
  for (const auto& [page, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\stylesheet{Normal;}{\s1 heading 1;}}\s1 Titre\par\pard\plain fin\par})"));
    doc.SetCaretAt(0, 5);
    EXPECT_EQ(
        Outcome(doc, [&] { Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + std::string(page)}); }),
        outline);
    // Wherever the text went, the heading must keep its style and must not become an item of the
    // pasted list.
    EXPECT_TRUE(doc.Pars[0]->GetStyle()->IsHeading());
    EXPECT_FALSE(doc.Pars[0]->GetList());
  }
}

TEST(Paste, ParagraphsOfAPageLeaveNoEmptyLineInTheirCell) {
  for (const bool selected : {false, true}) {
    TDoc doc;
    Build(doc, Digits);
    doc.SetCaretAt(1, 1);
    if (selected) doc.Selection = MakeParFragment(1, 0, 1);
    const TPasteData page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<ul><li>un<li>deux</ul>"};
    // With the 2 selected, the items take its place and the last one ends the cell. With only a
    // caret behind it, the 2 keeps its paragraph and the items follow below. Neither result has an
    // empty paragraph in the cell.
    EXPECT_EQ(Outcome(doc, [&] { Paste(doc, page); }), selected ? "1|un¶deux|/3|4|/end¶" : "1|2¶un¶deux|/3|4|/end¶");
    // This is "deux" when the 2 was replaced, and "un" when it stayed.
    EXPECT_TRUE(doc.Pars[2]->GetList());
  }
}

TEST(Paste, AParagraphOfAPageJoinsTheClauseThatItComesTo) {
  // The ranges are all of the words, a caret between two letters, an empty paragraph, and a piece
  // that runs over the mark into the next paragraph. In the last case "c" must still begin a
  // paragraph of its own. No result gains a space at the seam, unlike "end un" in the first test,
  // which doesn't set PartialWords.
  for (const auto& [text, range, result] : {std::tuple("bb¶", TFragment{{0, 0}, {0, 2}}, "x y¶"),
                                            {"bb¶", TFragment{{0, 1}, {0, 1}}, "bx yb¶"},
                                            {"¶", TFragment{{0, 0}, {0, 0}}, "x y¶"},
                                            {"bb¶c¶", TFragment{{0, 1}, {1, 0}}, "bx y¶c¶"}}) {
    // The closing line break that some browsers add must not become a paragraph, so both endings
    // share one result.
    for (const char* end : {"", "<br class='Apple-interchange-newline'>"}) {
      TDoc doc;
      Build(doc, text);
      TAutoList* list = doc.NewAutoList();
      doc.Pars[0]->Format.Set(ppList, static_cast<int32_t>(list->Handle()));
      doc.Select(range);
      doc.Caret = range.End;
      Paste(
          doc,
          {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>x y</p>" + std::string(end), .PartialWords = true});
      EXPECT_EQ(Outline(doc), result);
      EXPECT_EQ(doc.Pars[0]->GetList(), list);
    }
  }
}

// As Chromium copies them, as Firefox does, and from a word processor in the browser; behind a heading and in its
// words.
TEST(Paste, HeadingsOfAPageLookLikeThoseOfTheDocumentButForASizeThatItNames) {
  // 18 pixels are 13.5 points, which makes the 27 expected for the h1 with this look. Within the
  // words of the heading the same look changes nothing, and the size stays 30.
  const std::string look = "style='color: rgb(16, 20, 24); font: 18px Arial; -webkit-text-stroke-width: 0px'";
  const struct {
    TDocPos Place;
    std::string Page;
    int32_t Size;
  } cases[] = {{{1, 0}, "<h1>x</h1><p>y</p>", 30},
               {{1, 0}, "<h1 " + look + ">x</h1><p>y</p>", 27},
               {{1, 0}, "<h1><span style='font-size:20pt;font-weight:400;color:#222'>x</span></h1><p>y</p>", 40},
               {{1, 0}, "<h2>x</h2><p>y</p>", 30},  // there is none of its level here
               {{0, 5}, "<span " + look + ">x</span>", 30},
               {{0, 5}, "<p " + look + ">x</p><br class='Apple-interchange-newline'>", 30},
               {{0, 5}, "<p>x</p>", 30}};
  for (const auto& [place, page, size] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red0\green128\blue0;})"
                              R"({\stylesheet{\f0 Normal;}{\s1\f1\i\cf1\fs30\qc\sb100 heading 1;}})"
                              R"(\s1\f1\i\cf1\fs30\qc\sb100 Titre\par\pard\plain\f0 fin\par})"));
    doc.SetCaretAt(place.Par, place.Offset);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:14\r\n" + page}));
    TPar& par = *doc.Pars[place.Par];
    // All of the heading's character format is compared, with the size alone exchanged. So a
    // colour, weight or font that the page names makes the case fail if it gets through.
    TCharFormat wanted = doc.Pars[0]->GetPlainFormat(1);
    wanted[cpSize] = size;
    EXPECT_TRUE(par.GetPlainFormat(static_cast<int32_t>(par.GetText().find(u'x')) + 1) == wanted) << page;
    // Alignment and spacing belong to the heading's style, so they are checked only where the
    // pasted paragraph has it. Cases that paste into paragraph 0 compare it with itself and always
    // go on.
    if (par.Format[ppStyle] != doc.Pars[0]->Format[ppStyle]) continue;
    EXPECT_EQ(par.Format[ppAlignment], paCenter) << page;
    EXPECT_EQ(par.Format[ppSpaceBefore], 100) << page;
  }
}

TEST(Paste, ParagraphsOfAPageLeaveNoEmptyItemAndNoFontOfAHeading) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\stylesheet{\f0 Normal;}{\s1\f1 heading 1;}})"
      R"({\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}\f0 a\par\par b\par\pard\s1\f1 A\par})"));
  const TPasteData page{.Source = TPasteData::Html, .Data = "StartHTML:14\r\n<p>x</p><p>y</p>"};
  // The lower place comes first, so that the empty item is still paragraph 1 for the second paste.
  // Here x lands above the heading "A" and must have the font of "a".
  doc.SetCaretAt(3, 0);
  ASSERT_TRUE(Paste(doc, page));
  EXPECT_EQ(doc.Pars[3]->GetPlainFormat(1)[cpFont], doc.Pars[0]->GetPlainFormat(1)[cpFont]);
  // The empty item is used up: x and y stand where it was, with no blank paragraph left between
  // "a" and "b".
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, page));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶x¶y¶A¶");

  // The two pastes have moved "A" from 3 to 6. A table row is now put before it, and its text must
  // not take the heading's font either.
  doc.SetCaretAt(6, 0);
  ASSERT_TRUE(
      Paste(doc, {.Source = TPasteData::Rtf, .Data = R"({\rtf\ansi\trowd\cellx715\pard\plain\intbl 1\cell\row})"}));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶x¶y¶1|/A¶");
  EXPECT_EQ(doc.Pars[6]->GetPlainFormat(1)[cpFont], doc.Pars[0]->GetPlainFormat(1)[cpFont]);
}

// Two paragraphs of another program, right-aligned, behind the words of a centred one; items behind an item.
TEST(Paste, TextOfOtherProgramsLeavesTheParagraphBeforeItAsItIs) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\qc\sa100 a\par b\par})"));
  doc.SetCaretAt(0, 1);
  ASSERT_TRUE(Paste(doc, {.Data = R"({\rtf1{\*\generator LibreOffice/7;}\qr x\par y\par})"}));
  EXPECT_EQ(Outline(doc), "a¶x¶y¶b¶");
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[0]->Format[ppSpaceAfter], 100);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paRight);
}

TEST(Paste, ItemsOfAPageGoOnWithTheListThatTheyComeTo) {
  const struct {
    // Plain numbers go on from the 1 of "a". Letters begin a list of their own at a, a nested item
    // begins at 1 on its level, and a paragraph behind the items gets no number.
    const char *Page, *Numbers;
  } cases[] = {{"<ol><li>x</li><li>y</li></ol>", "1.2.3."},
               {"<ol type=a><li>x</li><li>y</li></ol>", "1.a.b."},
               {"<ol><li>x<ol><li>y</li></ol></li></ol>", "1.2.1."},
               {"<ol><li>x</li></ol><p>y</p>", "1.2."}};
  for (const auto& [page, numbers] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        R"({\rtf1{\pntext 1.\tab}{\*\pn\pnlvlbody\pndec\pnstart1{\pntxta .}}\li500 a\par\par\pard end\par})"));
    doc.SetCaretAt(1, 0);
    // Here the padded header is itself 20 characters long and needs no line break.
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = "StartHTML:0000000020" + std::string(page)}));
    EXPECT_EQ(Outline(doc), "a¶x¶y¶end¶");
    // The numbers are texts worked out from the lists, so they are renumbered before they are
    // read. Tabs and spaces are then dropped, which leaves strings such as "1.2.3.".
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << page;
  }
}

// Pasted twice, each time behind a text of its own or beside a list.
TEST(Paste, ListsFromElsewhereGoOnWhereTheyTouchOnly) {
  const std::string list = R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}}\listid1}})"
                           R"({\*\listoverridetable{\listoverride\listid1\ls1}})";
  // The RTF differs in its generator only. Both variants bring the same list id on each paste, and
  // yet the second list must begin at 1 again, because "Page" stands between them.
  const auto by = [&](const std::string& program) {
    return R"({\rtf1{\*\generator )" + program + ";}" + list + R"(Page\par\pard\ls1 un\par})";
  };
  const std::string own = by(GetProgramAndVersion());
  const std::u16string name = Utf8ToWide(testing::TempDir() + "liste.rtf");
  SaveFileBytes(name, own);
  const struct {
    TPasteData Data;
    const char* Numbers;
  } cases[] = {
      {{.Source = TPasteData::Html, .Data = "StartHTML:0000000020<p>Page</p><ol><li>un</ol>"}, "1.1."},
      {{.Source = TPasteData::Html, .Data = "StartHTML:0000000020<ol><li>un</ol>"}, "1.2."},
      {{.Source = TPasteData::File, .Text = name}, "1.1."},
      {{.Data = by("LibreOffice/7")}, "1.1."},
      {{.Data = own}, "1.1."},
  };
  for (const auto& [data, numbers] : cases) {
    TDoc doc;
    Build(doc, "¶");
    for (int i = 0; i < 2; i++) {
      // The caret goes before the mark of the last paragraph of the main text, so the second paste
      // comes behind the first. Only the page without "Page" lets the two lists touch, and there
      // the second item becomes 2.
      const int last = doc.GetStoryEnd(stMainText);
      doc.SetCaretAt(last, doc.GetParLength(last) - 1);
      ASSERT_TRUE(Paste(doc, data));
    }
    doc.RenumberLists();
    std::u16string shown;
    for (int par = 0; par < doc.Pars.Count(); par++) shown += doc.Pars[par]->GetListNumberText();
    std::erase_if(shown, [](char16_t c) { return c <= u' '; });
    EXPECT_EQ(WideToUtf8(shown), numbers) << WideToUtf8(data.Text) << data.Data;
  }
}
