// Web pages, the clipboard's page, and e-books.
#include <gtest/gtest.h>

#include <filesystem>
#include <regex>
#include <thread>

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/ShownNumbers.h"
#include "formats/interchange/epub/Cover.h"
#include "formats/interchange/epub/Ebook.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/interchange/html/PageWriter.h"
#include "formats/paste/Copy.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/PNG.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/streams/Zip.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DescribeDocument.h"

namespace {

// The pixels don't matter to the tests, but the side does: it makes the bytes differ, so that a
// file found after an export can be compared with the picture of a given side.
std::string PngOf(int side) {
  TPNGImage picture;
  picture.SetPixelFormat24();
  picture.SetSize(side, side);
  TMemoryStream file;
  picture.SaveToStream(file);
  return std::string(file.Bytes());
}
// Gives no size in the text, so the picture has that of its pixels.
std::string Picture(int side) { return "{\\pict\\pngblip " + BytesToHex(PngOf(side)) + "}"; }
// `code` is what follows HYPERLINK, with its quotation marks. A switch has to arrive as an escaped
// backslash in RTF, which is why the tests write four of them in a C++ string.
std::string Link(std::string_view code, std::string_view text) {
  return "{\\field{\\*\\fldinst HYPERLINK " + std::string(code) + "}{\\fldrslt " + std::string(text) + "}}";
}

// `placed` holds the control words for position and wrapping and has to include the latter, since
// the default that it replaces consists of just that.
std::string Floating(int side, const std::string& placed = "\\shpwr2") {
  return "{\\shp{\\*\\shpinst" + placed + "{\\sp{\\sn pib}{\\sv " + Picture(side) + "}}}}";
}

// The group stays open: the text of a test follows and then a brace. Color 2 is 86, 52, 18, which
// pages show as #563412, and language 1036 is French. The name of font 1 contains markup for the
// test that looks for it in the results.
const std::string Start =
    "{\\rtf1\\ansi\\deflang1036{\\fonttbl{\\f0 Arial;}{\\f1 x\"><script>;}{\\f2\\fcharset2 Symbol;}{\\f3 Liberation "
    "Sans;}{\\f4 D050000L;}{\\f5 Consolas;}}"
    "{\\colortbl;\\red255\\green0\\blue0;\\red86\\green52\\blue18;}"
    "{\\stylesheet{Normal;}{\\s1\\outlinelevel0 heading 1;}{\\s2 heading 2;}{\\s8 heading 8;}}"
    "{\\*\\listtable{\\list{\\listlevel\\levelnfc0{\\leveltext\\'02\\'00.;}{\\levelnumbers\\'01;}}\\listid1}}"
    "{\\*\\listoverridetable{\\listoverride\\listid1\\ls1}}";
const std::string Note = "{\\super\\chftn}{\\footnote\\pard{\\super\\chftn} note}";

class ExportTest : public testing::Test {
 protected:
  // The folder can be deleted here because the body of a destructor runs before the members, and
  // thus Folder, are destroyed.
  ~ExportTest() override { DeleteFolderTree(Folder); }

  // Replaces the document, so a reference from an earlier call, or from before a call of Page, is
  // no longer valid. The document is said to lie in the subfolder "source" while the page is
  // written beside that folder; a relative link therefore gets "source/" in front.
  TDoc& Load(const std::string& rtf) {
    Doc = std::make_unique<TDoc>();
    Doc->StateFlags.set(sfEndWithParMark);
    EXPECT_TRUE(Doc->LoadBytes(Start + rtf + "}"));
    Doc->FileName = Folder + u"source/Rapport.rtf";
    return *Doc;
  }
  // Writes to the same file each time, so a later page replaces an earlier one, and its pictures
  // are subject to the cleaning up that one of the tests checks. The title and keyword contain
  // characters that have to be escaped.
  std::string Page(const std::string& rtf) {
    ExportWebPage(Load(rtf), PageFile, {u"<T>", u"\"k\"", u""});
    return LoadFileBytes(PageFile);
  }
  std::vector<std::u16string> Pictures() const {
    std::vector<std::u16string> names;
    for (const TFolderEntry& entry : ListFolder(Folder + u"Rapport_fichiers")) names.push_back(entry.Name);
    return names;
  }
  // Writes the book and reads it back, with the paths inside the archive as keys. On the result,
  // operator[] adds an empty entry for a name that isn't there, so whether a file exists has to be
  // asked with contains.
  std::map<std::string, std::string> Book(TDoc& doc) {
    ExportEbook(doc, Folder + u"b.epub", {.Title = u"Livre"});
    const TUnpackedZip zip(Folder + u"b.epub");
    std::map<std::string, std::string> files;
    for (const std::u16string& name : zip.Names()) zip.Read(name, files[WideToUtf8(name)]);
    return files;
  }

  // Folder has to stand in front of PageFile, whose initial value is made from it.
  const std::u16string Folder = CreateTempFolder(), PageFile = Folder + u"Rapport.htm";
  std::unique_ptr<TDoc> Doc;
  // Gives the tests default options for the life of the fixture, so that what one of them sets in
  // LoadSaveOptions doesn't reach the next.
  const TValueScope<TLoadSaveOptions> Options{LoadSaveOptions, {}};
};

// The message is put together only after a failure, and then `text` is evaluated a second time:
// with a call of Page or Book as argument, the export runs again. What the caller appends with <<
// comes after the whole text.
#define EXPECT_HOLDS(text, part) EXPECT_NE((text).find(part), std::string::npos) << (part) << "\nis not in\n" << (text)

TEST_F(ExportTest, APageSaysWhatDiffersFromItsRule) {
  // Many cases begin with two plain paragraphs a and b, which settle the common rule, so that just
  // the differences of the third show up in its style. Measures are in twips, 20 to a point: 120
  // gives 6pt, and indents of -600 and -800 need a padding of 40pt, the larger one. A line spacing
  // of 360 is 1.5 times 240, and with 1.15 of the size for a single line this makes 1.725.
  const std::pair<std::string, std::string> cases[] = {
      {"", "<p>&nbsp;</p>"},
      {"", "<title>&lt;T&gt;</title>\r\n<meta name=\"keywords\" content=\"&quot;k&quot;\">"},
      {"   a  b<&\\line", "<p>&nbsp;&nbsp;&nbsp;a\u00A0 b&lt;&amp;<br>&nbsp;</p>"},
      {"normal {\\cf1 r}{\\cf2\\i\\ul s}",
       "<span style=\"color:red\">r</span><span style=\"color:#563412\"><i><u>s</u></i></span>"},
      {"\\b\\cf1 beaucoup\\b0\\cf0 peu", "<p>beaucoup<span style=\"font-weight:normal;color:black\">peu</span>"},
      {"a\\par b\\par\\pard\\qc\\sb120\\sl360\\slmult1 c",
       "<p style=\"line-height:1.725;text-align:center;margin-top:6pt\">c"},  // of the size, not of a single line
      {"a\\par b\\par\\pard\\sl360\\slmult0 c", "<p style=\"line-height:18pt\">c"},
      {"a\\par b\\par\\pard\\sl200\\slmult0 c", "<p>c"},
      {"\\sl360\\slmult1 a\\par b\\par\\pard c", "<p style=\"line-height:normal\">c"},
      {"a\\par b\\par\\outlinelevel1 T", "<h2 style=\"font-weight:normal\">T</h2>"},
      {"a\\par b\\par\\s8\\qc\\b T", "<h6 style=\"text-align:center;font-weight:normal\"><b>T</b></h6>"},
      {"\\cbpat2 a", "<div style=\"background:#563412;\">"},
      {"\\brdrb\\brdrs\\brsp80\\cbpat2 a\\par b", "padding:4pt;background:#563412\">\r\n<p"},
      {"\\brdrb\\brdrs\\brsp80\\cbpat2 a\\par\\cbpat1 b", "padding:4pt 4pt 0 4pt;background:#563412\">\r\n<p"},
      {"a\\par b\\par\\box\\brdrs\\brdrw20\\sb120\\sa120 c\\par d",
       "padding:4pt;margin-top:6pt;margin-bottom:6pt;\">\r\n<p style=\"margin-bottom:6pt\">c</p>\r\n<p "
       "style=\"margin-top:6pt\">d"},
      {"a\\par b\\par\\li-600 c\\par\\pard\\fi-800 d", "}body{padding-left:40pt}</style>"},
      {"\\trowd\\trleft-500\\cellx1000\\intbl a\\cell\\row\\pard b", "}body{padding-left:25pt}</style>"},
      {"a\\par b\\par\\li1000\\fi-400\\ri200\\brdrl\\brdrs\\brdrw20 c",
       "margin-left:30pt;margin-right:10pt;\">\r\n<p style=\"text-indent:-20pt;margin-left:20pt\">c"},
      {"a\\par b\\par\\dropcapli3\\dropcapt1 L\\par\\pard\\fi-400\\li600 e",
       "<p style=\"margin-left:10pt;display:flow-root\"><span style=\"float:left"},
      {"a\\par b\\par\\dropcapli3\\dropcapt1 L\\par\\pard\\sl-400\\slmult0 e", "height:50pt;line-height:100pt\">L"},
      {"a\\tab b\\line\\tab c", "<br>&nbsp;&nbsp;&nbsp;&nbsp;"},
      {"abcde{\\f4 H%\\'b9}", "<p>abcde★☎❹</p>"},
      {"a{\\f5 b}", "font-family:Consolas,monospace\">b"},
      {"texte{\\f2 \\'b7}\\chcbpat2 b", "texte•<span style=\"color:white;background:#563412\">b"},
      {"\\tldot\\tx1440 a\\tab b", "a.........."},
      {"{\\field{\\*\\fldinst TOC}{\\fldrslt " +
           Link("\\\\l \"t\"", "Un\\tab{\\field{\\*\\fldinst PAGEREF t}{\\fldrslt 2}}") + "\\par}}",
       "\">Un</a></p>"},
      {"{\\field{\\*\\fldinst TOC}{\\fldrslt " +
           Link("\\\\l \"t\"", "{\\field{\\*\\fldinst PAGEREF t \\\\h}{\\fldrslt Tout\\tab 2}}") + "\\par}}",
       "\">Tout</a></p>"},
      {"a\\par\\sect b", "a</p>\r\n<p>b"},
      {"\\ls1\\fi-360\\li720\\tldot\\tx9000 a\\par b", "<p>2.&nbsp;"},
      {"\\fi-360\\li720\\tldot\\tx9000 1.\\tab a", "<p>1.&nbsp;&nbsp;a"},
      {"\\ls1\\fi-360\\li720 a\\par\\page b\\page c", "&nbsp;b<br>c"},
      {"a{\\up6 b}", "a<sup style=\"font-size:100%;vertical-align:3pt;\">b</sup>"},
      {"a" + Note, "<a id=\"_0\"></a><a href=\"#_1\"><sup>"},
      {"a" + Note, "<a id=\"_1\"></a><a href=\"#_0\"><sup><span style=\"font-size:9.6pt;\">1</span></sup></a> note"},
      {Link("\"www.a.fr/x y?a=1&b\" \\\\o \"\\\\\"t\"", "a"),
       "href=\"http://www.a.fr/x%20y?a=1&amp;b\" title=\"&quot;t\""},
      {Link("\"autre doc.rtf\" \\\\l \"s\"", "a"), "href=\"source/autre%20doc.rtf#s\""},
      {Link("\"http://a.fr\" \\\\l \"map=1/4:5\"", "a"), "href=\"http://a.fr#map=1/4:5\""},
      {Link("\"autre%20doc.rtf\"", "a"), "href=\"source/autre%20doc.rtf\""},
      {Link("\"100%25.rtf\"", "a"), "href=\"source/100%2525.rtf\""},  // there is such a file
      {Link("\"%00.rtf\"", "a"), "href=\"source/%2500.rtf\""},
      {Link("\"geo:48.85,2.35\"", "a"), "href=\"geo:48.85,2.35\""},
      {Link("\"/archives/2024\"", "a"), "href=\"/archives/2024\""},
      {Link("\"/\"", "a"), "href=\"/\""},
      {Link("\"https://\\u20363?.jp/\\u233?\"", "a"), "href=\"https://xn--fsq.jp/%C3%A9\""},
      {Link("\"http://a.fr\"", Floating(200)) + "b", "<p><a href=\"http://a.fr\"><img alt=\"\" src="},
      {Link("\"http://a.fr\"", "a\\par\\par b") + "c",
       "a</a></p>\r\n<p>&nbsp;</p>\r\n<p><a href=\"http://a.fr\" style=\"color:black\">b</a>c"},
      {Link("\"http://a.fr\"", "a\\par\\dropcapli3\\dropcapt1 L\\par\\pard e") + "c",
       "L</a></span><a href=\"http://a.fr\" style=\"color:black\">e</a>c"},
      {Link("\"//cdn.a.org/x%2Fy\"", "a"), "href=\"//cdn.a.org/x%2Fy\""},
      {Link("\"?id=3&x=a.fr\"", "a"), "href=\"?id=3&amp;x=a.fr\""},
      {Link("\"" + WideToUtf8(Folder) + "source/100%25.rtf\"", "a"), "href=\"source/100%2525.rtf\""},
      {"\\trowd\\clvmgf\\cellx1000\\cellx3000\\intbl a\\par a\\cell b\\cell\\row"
       "\\trowd\\clvmrg\\cellx1000\\cellx2000\\intbl x\\par y\\cell c\\cell\\row\\pard",
       "<tr>\r\n<td valign=\"top\" style=\"padding:0;border:none;\">\r\n<p>c</p>\r\n</td>\r\n<td colspan=\"1\" "
       "style=\"width:50pt;box-sizing:border-box;"},
      // Rows that were copied from within a merged cell.
      {"\\trowd\\cellx1000\\clvmrg\\cellx2000\\intbl a\\cell\\cell\\row b\\cell\\cell\\row\\pard",
       "a</p>\r\n</td>\r\n<td valign=\"top\" rowspan=\"2\""},
  };
  // Both have to be there before the pages are made, since a link is read by what exists.
  // "autre%20doc.rtf" isn't there and is taken as already encoded, but "100%25.rtf" is the literal
  // name of a file, so its percent sign is encoded again as %2525.
  CreateFolderPath(Folder + u"source");
  SaveFileBytes(Folder + u"source/100%25.rtf", "x");
  for (const auto& [rtf, part] : cases) EXPECT_HOLDS(Page(rtf + "\\par"), part);
}

// Blanks and dots would only do so in the letters of the document, and in a window as wide as its paper.
TEST_F(ExportTest, WhatTabsPutAtTheRightStaysThere) {
  // A link runs across the tab of the first line, the second line has a tab without a link, and
  // the third has none. The other paragraph has two right stops, thus three columns.
  const std::string menu = "\\tqr\\tldot\\tx8640 " + Link("\"http://a.fr\"", "a\\tab 5") +
                           "\\line b\\tab 12\\line c\\par\\pard\\tqr\\tx4000\\tqr\\tx6000 d\\tab 1\\tab 2\\par";
  const std::string link = "<a href=\"http://a.fr\">";
  for (const std::string& page : {Page(menu), Book(Load(menu))["Ops/001.html"]}) {
    // Takes out the styles to compare just how the elements are nested. The link is expected
    // twice, once in each column, since an element can't reach from one column into the next. The
    // empty span holds the place of the dots.
    const std::string elements = std::regex_replace(page, std::regex(" style=\"[^\"]*\""), "");
    EXPECT_HOLDS(elements, "<span><span>" + link + "a</a><span></span></span> <span>" + link + "5</a></span></span>" +
                               "<span><span>b<span></span></span> <span>12</span></span>c</p>");
    EXPECT_HOLDS(elements, "<span><span>d</span> <span>1</span> <span>2</span></span></p>");
  }
  // The last right stop, 6000 twips, is the right edge of the columns: 6000 / 20 = 300pt.
  EXPECT_HOLDS(Page(menu), ";max-width:300pt\">");
  // At a decimal stop the comma is at the stop and the decimals lie beyond it. The edge of a line
  // is therefore past 4000 / 20 = 200pt, and farther with two decimals than with one.
  const std::string amounts = Page("\\tqdec\\tx4000 a\\tab 1,5\\par b\\tab 10,25\\par");
  static const std::regex edge("max-width:([0-9.]+)pt");
  std::vector<double> edges;
  for (std::sregex_iterator found(amounts.begin(), amounts.end(), edge), end; found != end; ++found)
    edges.push_back(std::stod((*found)[1]));
  // Stops the test when there aren't two edges, as both are accessed by index below.
  ASSERT_EQ(edges.size(), 2u);
  EXPECT_GT(edges[0], 200);  // the comma stands at 200
  EXPECT_GT(edges[1], edges[0]);
  // In a cell the text goes to a decimal stop without a tab character. As nothing stands in front
  // of the comma, the indent is the full position of the stop, 1000 / 20 = 50pt.
  EXPECT_HOLDS(Page("\\trowd\\cellx3000\\pard\\intbl\\tqdec\\tx1000 ,5\\cell\\row\\pard b\\par"), "text-indent:50pt");
  // Two words of 300 letters can't stand at the right of one line, so columns must not be used
  // here.
  const std::string text = "\\tqr\\tx8640 a\\tab " + std::string(300, 'b') + " " + std::string(300, 'b');
  EXPECT_EQ(Page(text).find("flex"), std::string::npos);                 // goes on in the next line
  EXPECT_HOLDS(html::MakeClipboardHtml(Start + menu + "}"), "b......");  // word processors know no columns
}

// Chords stand above their words, though a blank is wide.
TEST_F(ExportTest, ColumnsOfTabsDontDrift) {
  const auto blanks = [](int count) {  // each is 66.7 wide
    std::string text;
    while (count-- > 0) text += "&nbsp;";
    return text;
  };
  // Twelve stops at intervals of 700 twips end at 8400, and 8400 / 66.7 is 126 blanks. Rounding
  // each tab by itself would give 10 blanks for 700 / 66.7 = 10.5, or 11, and end at 120 or 132.
  std::string stops, tabs;
  for (int stop = 1; stop <= 12; stop++) stops += "\\tx" + std::to_string(700 * stop), tabs += "\\tab ";
  EXPECT_HOLDS(Page(stops + "\\f3\\fs24 " + tabs + "a\\par"), ">" + blanks(126) + "a<");
  const std::string list =
      "{\\*\\listtable{\\list\\listsimple{\\listlevel\\levelnfc23\\levelpicture0}\\listid2}}"
      "{\\*\\listoverridetable{\\listoverride\\listid2\\ls2}}\\ls2\\fi-1000\\li1000 ";
  // The bullet of the list is the first picture within this bookmark, so the bookmark has to be
  // part of the text. Shown 14 pixels high and just as wide, it takes 210 of the 1000 twips of the
  // indent; the remaining 790 are 11.8 blanks, rounded to 12.
  const std::string bullet = "{\\*\\bkmkstart _PictureBullets}" + Picture(50) + "{\\*\\bkmkend _PictureBullets}";
  EXPECT_HOLDS(Page(list + "a\\par" + bullet + "\\par"), "height=\"14\">" + blanks(12) + "a<");
}

TEST_F(ExportTest, PicturesStandWhereTheyDoOnPaper) {
  // Both strings end in the wrapping control word; the first leaves its number to the cases. The
  // shape is 1500 twips high, which is 100 pixels, and the lower one begins at 1600, just below
  // it: beside each other they would be wrong, hence the clear:right.
  const std::string dragged = "\\shpleft7000\\shptop0\\shpright8500\\shpbottom1500\\shpwr",
                    lower = "\\shpleft7000\\shptop1600\\shpright8500\\shpbottom3100\\shpwr2",
                    list = "\\pard\\ls1\\fi-360\\li720 ";
  // In the last case the picture in the text is 400 pixels, or 6000 twips, wide and high. The
  // shape belongs to the paragraph below it and begins 3000 higher, so at 50% of the height; its
  // left of 1500 and its size of 1500 are 25%.
  const std::string cases[][2] = {
      {Floating(9, dragged + "2") + "a", "style=\"float:right;"},
      {Floating(9, dragged + "1") + "a", "style=\"display:block;margin:0 0 0 auto"},
      {"b\\par\\page " + Floating(9, dragged + "1") + "a", "height=\"100\"><br>a</p>"},  // above its text
      {Floating(9, "\\shpwr2\\shpwrk1") + "a", "style=\"float:right;"},                  // its text is at the left
      {"\\li700 " + Floating(9, "\\shpleft700\\shptop600\\shpright8000\\shpbottom2100\\shpwr1") + "a",
       ">a<img alt=\"\" src=\"Rapport_fichiers/Image000001.png\" style=\"display:block;margin:0 auto 0 0\""},
      {Floating(9, dragged + "2") + "a\\par " + Floating(9, lower) + "b", ";clear:right\" width"},
      {Floating(200) + "a\\page\\par " + Floating(200) + "b", "<p style=\"clear:left\"><img"},
      {Floating(200) + "a\\par" + list + "b", "margin-left:18pt;display:flow-root;padding-left:18pt\">1.&nbsp;"},
      {"a\\par" + list + Floating(200) + "b", "width=\"200\" height=\"200\"></div>\r\n<p"},
      {Picture(400) + "\\par" + Floating(9, "\\shpleft1500\\shptop-3000\\shpright3000\\shpbottom-1500\\shpwr3") + "a",
       "height=\"400\"><img alt=\"\" src=\"Rapport_fichiers/Image000002.png\" "
       "style=\"position:absolute;left:25%;top:50%;width:25%;height:25%\""},
  };
  for (const auto& [rtf, part] : cases) EXPECT_HOLDS(Page(rtf + "\\par"), part);
  const std::string chapter = Book(Load(Floating(200) + "a\\par" + list + "b\\par"))["Ops/001.html"];
  EXPECT_HOLDS(chapter, ">1. b</p>");  // a reader of books would put its own number on the picture
}

TEST_F(ExportTest, ADocumentBringsNoMarkupOfItsOwn) {
  // Markup stands in the name of a font and in that of a bookmark. The links carry script, one of
  // them with a blank in front and with capitals.
  const std::string rtf = "texte {\\f1 a}" + Link("\"javascript:x\"", "b") +
                          Link("\" JavaScript:alert('a@b.fr')\"", "c") +
                          "{\\*\\bkmkstart \"><script>}{\\*\\bkmkend \"><script>}\\par";
  // Joins what the three exports write, so that one search covers them. Page has to come first,
  // because Book takes the document that it loaded.
  std::string all = Page(rtf) + html::MakeClipboardHtml(Start + rtf + "}");
  for (const auto& [name, bytes] : Book(*Doc)) all += bytes;
  // "cript:" finds the scheme with a small or a capital S.
  for (const char* harm : {"<script", "cript:"}) EXPECT_EQ(all.find(harm), all.npos) << all;
}

TEST_F(ExportTest, CollapsedTextIsThereAndTheDocumentStaysAsItIs) {
  TDoc& doc = Load("\\s1\\outlinelevel0 Titre\\par\\pard cach\\'e9\\page suite" + Note + "\\par fin\\par");
  // Typing and undoing leaves a step that could be redone. An export that edited the document,
  // even if it took that back, would lose this step.
  doc.Do.TypeText(u"x");
  doc.Undo();
  doc.ToggleCollapse(0);
  // Both are taken after the collapsing, so the comparison below includes that state.
  const std::string before = DescribeDocument(doc);
  const bool modified = doc.Modified;
  // Without a title in the options, the page takes the name of the document's file, "Rapport".
  ExportWebPage(doc, PageFile, {});
  for (const char* part : {"caché", "<title>Rapport</title>"}) EXPECT_HOLDS(LoadFileBytes(PageFile), part);
  EXPECT_HOLDS(Book(doc)["Ops/002.html"], "suite");
  EXPECT_EQ(DescribeDocument(doc), before);
  EXPECT_EQ(doc.Modified, modified);
  EXPECT_TRUE(doc.CanRedo());
  EXPECT_FALSE(doc.GetCollapsedRanges().empty());
}

TEST_F(ExportTest, OnlyThePicturesOfAnEarlierExportAreRemoved) {
  using TNames = std::vector<std::u16string>;
  // The symbol occurs twice but yields one picture file.
  EXPECT_HOLDS(Page(Picture(1) + Picture(2) + "{\\f2 \\'80\\'80}\\par"), "src=\"Rapport_fichiers/Image000001.png\"");
  EXPECT_EQ(Pictures(), (TNames{u"Image000001.png", u"Image000002.png", u"symbol1.png"}));
  // Neither of these comes from an export, though the second has a name that an export could give.
  // Both have to outlast the next one, which takes away symbol1.png and writes another picture to
  // Image000002.png.
  SaveFileBytes(Folder + u"Rapport_fichiers/notes.txt", "à moi");
  SaveFileBytes(Folder + u"Rapport_fichiers/Image000009.png", "aussi");
  const std::string page = Page(Picture(1) + Picture(3) + "\\par");
  const TNames second = {u"Image000001.png", u"Image000002.png", u"Image000009.png", u"notes.txt"};
  EXPECT_EQ(Pictures(), second);
  EXPECT_EQ(LoadFileBytes(Folder + u"Rapport_fichiers/Image000002.png"), PngOf(3));

  // Keeps the page from being written while still letting it be read. The question about this is
  // answered with Cancel, which ends the export with EAbort. The page and the pictures then have
  // to be those of the second export, including Image000001.png, which the new picture would have
  // replaced.
  const TFileStream held(PageFile, OpenForRead | ShareDenyWrite);
  const TAnswers answers({mrCancel});
  EXPECT_THROW(Page(Picture(4) + "\\par"), EAbort);
  EXPECT_EQ(Pictures(), second);
  EXPECT_EQ(LoadFileBytes(PageFile), page);
  EXPECT_EQ(LoadFileBytes(Folder + u"Rapport_fichiers/Image000001.png"), PngOf(1));
}

// The header gives the ends of the fragment as decimal byte positions from the start of the data.
// 14 and 12 are the lengths of the two keys with their colon; stoul copes with leading zeros and
// stops at the end of the line. The first match is the one in the header.
std::string FragmentOf(const std::string& data) {
  const size_t from = std::stoul(data.substr(data.find("StartFragment:") + 14)),
               to = std::stoul(data.substr(data.find("EndFragment:") + 12));
  return data.substr(from, to - from);
}

TEST_F(ExportTest, TheClipboardsPageCanBePastedAgain) {
  const std::string data = html::MakeClipboardHtml(Start + "\\b\\cf1 tout gras" + Picture(1) + "\\par}");
  // The header has a fixed length because its numbers are padded with zeros to ten digits. These
  // two lines have 13 and 22 bytes, and with the other three, of 20, 26 and 24, the page begins at
  // 105.
  EXPECT_EQ(data.substr(0, 35), "Version:0.9\r\nStartHTML:0000000105\r\n");
  EXPECT_EQ(data.substr(105, 6), "<html>");
  const std::string fragment = FragmentOf(data);
  EXPECT_TRUE(fragment.starts_with("\r\n<p") && fragment.ends_with("</p>\r\n")) << fragment;
  // The clipboard has no folder beside it, so the picture is in the page itself.
  EXPECT_HOLDS(fragment, "color:red\"><b>tout gras<img alt=\"\" src=\"data:image/png;base64,");
  TDoc again;
  ASSERT_TRUE(again.LoadBytes(data, ClipboardHtml));
  // Red is in the lowest byte of a color.
  EXPECT_EQ(again.Pars[0]->GetPlainFormat(1)[cpColor], 0x0000FF);
  EXPECT_EQ(again.Shapes.Count(), 1);

  TDoc initial;
  // The dropped initial is a paragraph of its own in RTF. When the page is read again, it has to
  // be one word with the rest, and neither its size of 90 half-points nor its line height may
  // spread to the text, which keeps 28 and single spacing, 240.
  const std::string dropCap = "\\dropcapli3\\dropcapt1\\fs90 O\\par\\pard\\fs28 n part\\par}";
  ASSERT_TRUE(initial.LoadBytes(html::MakeClipboardHtml(Start + dropCap), ClipboardHtml));
  EXPECT_EQ(initial.Pars[0]->GetText(), u"On part\x2");
  EXPECT_EQ(initial.Pars[0]->GetPlainFormat(1)[cpSize], 28);
  EXPECT_EQ(initial.Pars[0]->Format[ppLineSpacing], 240);

  // Words without the end of their paragraph join the sentence that they are pasted into.
  TDoc list;  // a part of a list keeps its numbers
  ASSERT_TRUE(list.LoadBytes("{\\rtf1{\\*\\pn\\pnlvlbody\\pndec{\\pntxta .}}un\\par deux\\par}"));
  list.Select(list.GetParRange(1));
  // The copied part begins with the second item and by itself would count from 1. The numbers
  // shown in the source document are handed over for this reason.
  EXPECT_HOLDS(FragmentOf(html::MakeClipboardHtml(CopySelection(list).Data, GetShownNumbers(list))), "2.");
  // The text has no \par, so the fragment has to consist of spans without a paragraph around them.
  const std::string words = FragmentOf(html::MakeClipboardHtml(Start + "{\\i un} mot}"));
  EXPECT_TRUE(words.starts_with("<span") && words.ends_with("> mot</span>")) << words;
  // HTML drops an ordinary blank at the end, so it becomes one that doesn't break.
  EXPECT_HOLDS(FragmentOf(html::MakeClipboardHtml(Start + "mot }")), ">mot&nbsp;<");
  // The format of a paragraph that isn't copied to its end, here a heading, a list item and a
  // shaded one, is left out: the fragment is the same to the letter as without it.
  for (const std::string par : {"\\s1 ", "\\ls1\\fi-360\\li720 ", "\\cbpat2 "}) {
    EXPECT_EQ(FragmentOf(html::MakeClipboardHtml(Start + par + "{\\i un} mot}")), words) << par;
  }
  // A paragraph end anywhere in the text, or a note, keeps the paragraphs.
  for (const std::string& rtf : {std::string("un\\par mot"), std::string("mot\\par"), "mot" + Note}) {
    EXPECT_TRUE(FragmentOf(html::MakeClipboardHtml(Start + rtf + "}")).starts_with("\r\n<p")) << rtf;
  }
}

TEST_F(ExportTest, TextSaysWhichLanguageItIsIn) {
  // The default is French. The digit is marked as English but has no letters, so no span is
  // expected for it; the Greek word gets one. Where a whole paragraph is in another language, this
  // goes to the paragraph.
  const std::string text =
      "Le texte de la page {\\lang1033 1} {\\lang1032 kali} mot\\par\\lang1033 All of it\\lang1024\\par a\\par b\\par "
      "c\\par\\par";
  const std::string page = Page(text);
  for (const char* part : {"<html lang=\"fr-FR\">", "<p>Le texte de la page 1 <span lang=\"el-GR\">kali</span> mot",
                           "<p lang=\"en-US\">All of it</p>", "<p>&nbsp;</p>"})
    EXPECT_HOLDS(page, part);
  // Not const, since operator[] is used on it. Books are XHTML, so the attribute is xml:lang here.
  auto book = Book(Load(text));
  for (const char* part : {"1 <span xml:lang=\"el-GR\">kali</span> mot", " xml:lang=\"en-US\">All of it</p>"})
    EXPECT_HOLDS(book["Ops/001.html"], part);
  const std::string copied = html::MakeClipboardHtml(Start + text + "}");
  TDoc again;
  ASSERT_TRUE(again.LoadBytes(copied, ClipboardHtml));
  // The word "kali" takes up characters 22 to 25, so position 25 tests the language within it.
  // 1036, 1032 and 1033 are French, Greek and English.
  EXPECT_EQ(again.Pars[0]->GetPlainFormat(1)[cpLanguage], 1036);
  EXPECT_EQ(again.Pars[0]->GetPlainFormat(25)[cpLanguage], 1032);
  EXPECT_EQ(again.Pars[1]->GetPlainFormat(1)[cpLanguage], 1033);
  EXPECT_HOLDS(FragmentOf(html::MakeClipboardHtml(Start + "\\lang1032 kali}")), "<span lang=\"el-GR\"");
}

TEST_F(ExportTest, ABookHasChaptersNotesAndACover) {
  // The large picture at the start becomes the cover and so the first file. The small one occurs
  // twice and is stored once. The heading "Muet" is struck out, which keeps it out of the text but
  // not out of the table of contents.
  auto files =
      Book(Load(Picture(300) + "\\par\\s1 Un\\par\\s2 Sous\\par\\pard{\\*\\bkmkstart s}{\\*\\bkmkend s}{\\scaps Mot}" +
                Note + Picture(2) +
                " et du texte\\par\\ls1\\fi-360\\li720 a\\par b\\par\\pard\\page\\par\\s1{\\strike Muet}\\par\\s8 "
                "Bas\\par\\pard " +
                Picture(2) + Link("\\\\l \"s\"", "retour") + Link("\"local.rtf\"", "fichier") + "\\par"));
  EXPECT_HOLDS(files["Ops/001.html"], "href=\"cover.css\"");
  // The two bytes with which a JPEG begins: the cover is converted, though the picture is a PNG.
  EXPECT_TRUE(files["Ops/images/cover.jpg"].starts_with("\xFF\xD8"));
  for (const char* part : {"<a id=\"ncx2\"></a>Sous</h2>", ">M<span class=\"t0\">OT</span>", "href=\"notes.html#a",
                           "<ol>\r\n<li class=\"li0\">a</li>"}) {
    EXPECT_HOLDS(files["Ops/002.html"], part);
  }
  // The bookmark is in another file of the book, so the link needs the name of that file too. The
  // link to a file on the disk leads nowhere in a book, and just its text is left.
  for (const char* part : {"Bas</h6>", "src=\"images/img1.png\"", "<a href=\"002.html#a0\">retour</a>fichier"}) {
    EXPECT_HOLDS(files["Ops/004.html"], part);
  }
  EXPECT_EQ(files["Ops/004.html"].find("Muet</h"), std::string::npos);
  EXPECT_HOLDS(files["Ops/notes.html"], "<title>Livre</title>");
  EXPECT_FALSE(files.contains("Ops/images/img2.png"));
  for (const auto& [name, bytes] : files) EXPECT_EQ(bytes.find("<title></title>"), bytes.npos) << name;
  for (const char* part : {"<text>Page de titre<", "src=\"002.html#ncx2\"", "<text>Muet<"})
    EXPECT_HOLDS(files["Ops/toc.ncx"], part);
  for (const char* part : {"idref=\"id001\" linear=\"no\"", ">fr<", ">VLT-", ">Anonymous<"})
    EXPECT_HOLDS(files["Ops/content.opf"], part);
  EXPECT_HOLDS(files["Ops/style.css"], "li li{font-size:1em}");  // percentages of those within each other multiply
  EXPECT_HOLDS(Book(Load("a\\tab b\\line{\\i \\tab}c\\par"))["Ops/001.html"],
               "a\u00A0\u00A0\u00A0 b<br/><span class=\"t0\">\u00A0\u00A0\u00A0\u00A0</span>c");
  EXPECT_HOLDS(Book(Load(Link("\"tel:+33102030405\"", "a") + "\\par"))["Ops/001.html"], "href=\"tel:+33102030405\"");
  // Books measure in em, here 220 twips: the indent of -220 needs a padding of 1em, and the border
  // of 15 twips tested below is 15 / 220 = .068em. Double spacing is twice the 115% of a single
  // line. The heading is of the third level and has to be listed even without higher ones.
  files = Book(Load("\\outlinelevel2 Un\\par\\pard\\li-220\\sl480\\slmult1 a\\par"));
  EXPECT_HOLDS(files["Ops/toc.ncx"], "<text>Un<");
  for (const char* part : {"body{padding-left:1em}", "line-height:230%"}) EXPECT_HOLDS(files["Ops/style.css"], part);
  files = Book(Load("\\trowd\\trleft-500\\cellx1000\\intbl a\\cell\\row\\pard b\\par"));
  EXPECT_EQ(files["Ops/style.css"].find("padding-left"), std::string::npos);  // tables begin at the edge of the text
  EXPECT_HOLDS(Book(Load("a\\column b\\column\\par"))["Ops/001.html"], ">a<br/>b</p>");
  EXPECT_HOLDS(Book(Load("\\box\\brdrs\\brdrw15 a\\par"))["Ops/001.html"], "border:.068em solid;");
  EXPECT_HOLDS(Book(Load("\\s1\\ls1\\fi-360\\li720 Un {\\f2\\'b3}\\par\\pard texte\\par"))["Ops/toc.ncx"],
               "<text>1. Un ≥<");
}

TEST_F(ExportTest, PicturesOfBooksFitTheScreenAndStayStretched) {
  // The picture has 10 by 10 pixels but is shown at 6000 by 30 twips, which is 400 by 2 pixels.
  // The general rule sets the height to auto and would make it square again, so the height is
  // repeated in its own style. The other picture keeps its proportions and needs none.
  const std::string stretched = "{\\pict\\pngblip\\picwgoal6000\\pichgoal30 " + BytesToHex(PngOf(10)) + "}";
  auto files = Book(Load("a" + Picture(300) + "b" + stretched + "\\par"));
  EXPECT_HOLDS(files["Ops/style.css"], "img{max-width:100%;height:auto}");
  EXPECT_HOLDS(files["Ops/001.html"], "img1.png\" alt=");
  EXPECT_HOLDS(files["Ops/001.html"], "img2.png\" style=\"height:2px;\" width=\"400\"");
}

TEST_F(ExportTest, FontsAreEmbeddedUnlessTheyAreExcepted) {
  // Text in the same font, upright and bold, so that two font files are needed. The table of
  // contents and the cover are there for the entries in content.opf.
  TDoc& doc = Load(Picture(300) + "\\par{\\field{\\*\\fldinst TOC \\\\h}{\\fldrslt " + Link("\\\\l \"t\"", "Un") +
                   "\\par}}\\s1{\\*\\bkmkstart t}Un{\\*\\bkmkend t}\\par\\pard\\f3 droit {\\b gras}" + Note + "\\par");
  LoadSaveOptions.EbookFntSave = efEmbedded;
  auto files = Book(doc);
  EXPECT_HOLDS(files["Ops/style.css"], "font-weight:bold;src:url(fonts/LiberationSans-Bold.ttf)");
  EXPECT_FALSE(files["Ops/fonts/LiberationSans-Regular.ttf"].empty());
  for (const char* part : {"type=\"toc\"", "type=\"text\""}) EXPECT_HOLDS(files["Ops/content.opf"], part);
  // Names are separated by a bar and compared without regard to case.
  LoadSaveOptions.EbookFntEmbedEx = u"Autre|liberation sans";
  EXPECT_FALSE(Book(doc).contains("Ops/fonts/LiberationSans-Bold.ttf"));
}

TEST_F(ExportTest, TheChoiceOfACoverIsOneStep) {
  TDoc& doc = Load(Picture(300) + "\\par texte" + Picture(200) + Picture(100) + "\\par");
  const std::string before = DescribeDocument(doc);
  // The picture of 100 pixels isn't offered, those of 200 and 300 are.
  EXPECT_EQ(ListAvailableCovers(doc), (std::vector{doc.Shapes[0], doc.Shapes[1]}));
  // A null pointer stands for a book without a cover and is a choice of its own, which overrides
  // the large picture at the start.
  ChooseCover(doc, nullptr);
  EXPECT_FALSE(Book(doc).contains("Ops/cover.css"));
  ChooseCover(doc, doc.Shapes[1]);
  auto files = Book(doc);
  EXPECT_HOLDS(files["Ops/001.html"], "cover.jpg");
  EXPECT_HOLDS(files["Ops/002.html"], "texte<a id=\"a0\"></a><img");
  // A picture that is inserted as the cover may be smaller than those that are offered.
  SaveFileBytes(Folder + u"c.png", PngOf(5));
  InsertCover(doc, Folder + u"c.png");
  EXPECT_HOLDS(Book(doc)["Ops/001.html"], "cover.jpg");
  // One undo for each of the two choices and one for the insertion; the description then has to be
  // that of the start.
  for (int step = 0; step < 3; step++) doc.Undo();
  EXPECT_EQ(DescribeDocument(doc), before);
}

TEST_F(ExportTest, ACoverMayFloat) {
  TDoc& doc = Load(Floating(200) + Floating(300) + "texte" + Picture(200) + "\\par");
  EXPECT_EQ(ListAvailableCovers(doc).size(), 3u);
  // Each choice replaces the one before it, with no cover as the first. The order matters for what
  // follows the loop: the last one chosen is the picture in the text, Shapes[2].
  for (const TShape* picture : std::vector<TShape*>{nullptr, doc.Shapes[1], doc.Shapes[0], doc.Shapes[2]}) {
    ChooseCover(doc, picture);
    EXPECT_EQ(FindCover(doc), picture);
    EXPECT_EQ(Book(doc).contains("Ops/images/cover.jpg"), picture != nullptr);
  }
  // Makes the chosen picture float afterwards. It has to remain the cover although its kind of
  // wrapping changes.
  TShapeProps props = doc.Shapes[2]->Props;
  props.WrapKind = wkSquare;
  doc.Do.FormatShapes({{doc.Shapes[2], props}});
  EXPECT_EQ(FindCover(doc), doc.Shapes[2]);
}

TEST_F(ExportTest, NoFileOfABookIsTooLarge) {
  std::string rtf;
  for (int par = 0; par < 6000; par++) rtf += std::string(90, 'a') + " {\\i \\'e9t\\'e9} fin\\par ";
  // A single chapter of more than half a million bytes, with markup in each paragraph, so that it
  // can be divided just by size.
  TDoc& doc = Load(rtf);
  EXPECT_FALSE(Book(doc).contains("Ops/002.html"));
  // Puts the size limit into effect for the rest of the test; above, the same document gave one
  // file. Now it has to be divided into at least four, but not into needlessly many small ones.
  const TValueScope<uint32_t> limited(GeneralOptions.FlagsDOff, goEbookSizeLimit);
  const auto files = Book(doc);
  for (const auto& [name, bytes] : files) EXPECT_LE(bytes.size(), 250000u) << name;
  EXPECT_TRUE(files.contains("Ops/004.html") && !files.contains("Ops/006.html"));
}

TEST_F(ExportTest, WhatABookSaysOfItself) {
  // "La" stays with the surname but "de" goes behind the first name, and "Jr" goes to the end with
  // or without a comma. A semicolon separates authors. A name already in the filed order is kept,
  // apart from blanks around it, and a comma at the end doesn't count as such an order.
  for (const auto& [author, filed] : {std::pair{u"Jean de La Fontaine", u"La Fontaine, Jean de"},
                                      {u"Martin Luther King Jr", u"King, Martin Luther Jr"},
                                      {u"Élodie Martin; Marc & Cie", u"Martin, Élodie; Marc & Cie"},
                                      {u" La Fontaine, Jean de", u"La Fontaine, Jean de"},
                                      {u"Martin Luther King, Jr", u"King, Martin Luther Jr"},
                                      {u"Victor Hugo,", u"Hugo, Victor"},
                                      {u"Colette", u"Colette"}}) {
    EXPECT_EQ(AuthorFileAs(author), filed);
  }
  // The month has to exist, and the parts need their full number of digits and hyphens between
  // them.
  for (const char16_t* date : {u"2005", u"2005-05", u"2012-07-31"}) EXPECT_TRUE(IsEbookDate(date));
  for (const char16_t* date : {u"2005-13", u"05", u"2005/05", u"2012-07-311"}) EXPECT_FALSE(IsEbookDate(date));
  TDoc& doc = Load("");
  doc.Props.Title = u"Essai";
  doc.Props.Author = u"Anne";
  doc.Props.Subject = u"Sel";
  // Compared with the properties of the document, the title was changed, the author left and the
  // subject emptied. When the properties change later, only the author follows, to "Anne 2"; the
  // other two stay as they were entered.
  RememberEbookOptions(doc, u"un", u"/x.epub", {.Title = u"Un", .Author = u"Anne", .Publisher = u"Éd."});
  for (std::u16string* text : {&doc.Props.Title, &doc.Props.Author, &doc.Props.Subject}) *text += u" 2";
  const TSaveDocAsEbook_Options again = ProposeEbookOptions(doc, u"un", u"/x.epub");
  EXPECT_EQ(again.Title + u"|" + again.Author + u"|" + again.Subject, u"Un|Anne 2|")
      << "what was typed or emptied stays";
  doc.Props.Title.clear();
  // Under another name the title typed before doesn't apply. As the document has none now, the
  // name of the file is proposed, "x", while the publisher is carried over.
  const TSaveDocAsEbook_Options next = ProposeEbookOptions(doc, u"deux", u"/x.epub");
  EXPECT_EQ(next.Title + next.Publisher, u"xÉd.");
}

TEST_F(ExportTest, AConverterGetsTheBooksNameAsOneWord) {
  // The converter is looked for in the program's folder, so the script below is found in place of
  // the real one.
  const TValueScope<std::u16string> folder(ProgramFolder, Folder);
  // The script writes each argument in brackets, which shows where one ends. It writes to another
  // file first and renames it, so that the loop below can't read the result half written.
  SaveFileBytes(Folder + u"kindlegen", "#!/bin/sh\nprintf '[%s]' \"$@\" > \"$0.tmp\"; mv \"$0.tmp\" \"$0.said\"\n");
  std::filesystem::permissions(NativePath(Folder + u"kindlegen"), std::filesystem::perms::owner_all);
  LoadSaveOptions.kindlegen_cmdline = "-c2 \"%1\"";
  // The name has a blank, quotation marks and a dollar sign, which a shell would split or replace.
  ConvertEpubToMobi(u"/a \"b\" $c.epub");
  while (!GetFileInfo(Folder + u"kindlegen.said").Exists) std::this_thread::yield();
  // The call doesn't wait for the converter, hence the loop above. The name has to arrive as one
  // argument, unchanged.
  EXPECT_EQ(LoadFileBytes(Folder + u"kindlegen.said"), "[-c2][/a \"b\" $c.epub]");
}

}  // namespace
