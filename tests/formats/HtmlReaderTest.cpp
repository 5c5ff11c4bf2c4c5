// Pasting what a browser has copied.
#include <gtest/gtest.h>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DescribeDocument.h"

namespace {

// 200 pixels by 100.
const std::string Png =
    "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAMgAAABkCAMAAAD0WI85AAAAA1BMVEX/"
    "AAAZ4gk3AAAAKUlEQVR42u3BAQEAAACCIP+vbkhAAQAAAAAAAAAAAAAAAAAAAAAAAPBiToQAAUDCSS0AAAAASUVORK5CYII=";

// The page is preceded by a header that gives its own length, in a field of four digits. The line
// "StartHTML:0", three digits and the line end take 16 bytes. Adding 1000 and cutting off the
// leading 1 pads the number with zeros: without a source 1016 becomes "016", and with a source of
// 17 characters, whose line takes 29 bytes, 1045 becomes "045". This holds while the source line
// has at most 983 bytes.
std::string OnClipboard(std::string_view page, std::string_view source = {}) {
  const std::string rest = source.empty() ? "" : "SourceURL:" + std::string(source) + "\r\n";
  const std::string offset = std::to_string(1000 + 16 + rest.size()).substr(1);
  return "StartHTML:0" + offset + "\r\n" + rest + std::string(page);
}

// Cells end with a bar, rows with a stroke.
std::string Outline(TDoc& doc) {
  std::u16string text;
  // The loop includes the paragraph that GetStoryEnd returns and takes the end of the endnotes as
  // its limit, so that notes appear in the outline too. The paste into a footnote further down
  // relies on this.
  for (int par = 0; par <= doc.GetStoryEnd(stEndnotes); par++) {
    for (const char16_t c : doc.Pars[par]->GetText()) {
      // The named marks are tested first, so that the catch-all for control codes can't swallow
      // them. What remains below 32 becomes a star, which is how the expected texts show tabs,
      // pictures and non-breaking spaces.
      text += c == scCellEnd     ? u'|'
              : c == scRowEnd    ? u'/'
              : c == scParEnd    ? u'¶'
              : c == scLineBreak ? u'↵'
              : c < 32           ? u'*'
                                 : c;
    }
  }
  return WideToUtf8(text);
}

// For a place that is 9000 twips wide, in a text of 12 points.
std::unique_ptr<TDoc> Read(std::string_view page, std::string_view source = {}) {
  // The receiving document supplies the width and the default size against which the page is read.
  // It lives only as long as this call, and so do the options that point to it; the caller gets
  // the newly read document alone.
  TDoc target;
  target.StateFlags.set(sfEndWithParMark);
  // The paper is 11000 twips wide with margins of 1000 on either side, which leaves 9000.
  // Percentages in the pages below are taken of this: a text-indent of 10% becomes 900. RTF counts
  // font sizes in half points, so \fs24 is 12 points.
  target.LoadBytes("{\\rtf1\\paperw11000\\margl1000\\margr1000{\\stylesheet{\\fs24 Normal;}}\\par}");
  const std::string data = OnClipboard(page, source);
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(data, ClipboardHtml);
  options.InsertInto = &target;
  auto doc = std::make_unique<TDoc>();
  // An ASSERT can't stand here, since it returns without a value and this function has one to
  // return. When loading fails, the test is marked as failed and goes on with the document as it
  // is.
  EXPECT_TRUE(doc->Load(options));
  return doc;
}

// A count of zero or less gives an empty text.
std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

// Each page is compared with the outline of the whole document it gives. A paragraph sign at the
// end matters: a page that ends within a paragraph gives none, as "a & b¶" and "xy" show, and a
// piece copied out of a page may lose the end it has in the markup.
TEST(HtmlReader, Text) {
  // A break that ends its block adds nothing, so of four blocks "a<br>", "<br>", "<br><br>" and
  // "b<br>c<br>" come "a¶", "¶", "↵¶" and "b↵c¶". Paragraphs within one list item are joined by
  // line breaks unless a heading is among them. A rowspan too large for a number counts as one, so
  // d lands below b; with rowspan=2 on b, d moves on to the third column. Covered cells stay in
  // the row as empty ones.
  const std::pair<std::string, std::string> cases[] = {
      {"<p>a<p>b", "a¶b¶"},
      {"<div>a  &amp;  b</div>", "a & b¶"},
      {"&eacute;&#233;&#x1F600;😀&#9;&#7; &rien; &", "éé😀😀 &#7; &rien; &"},
      {"a\xF0z", "az"},
      {"<style>p{color:red}</style><title>t</title><template>u</template>x", "x"},
      {"<script>if (a<b) '</p>';</SCRIPT>x</b><!-- <p> -->y", "xy"},
      {Repeated("<b>", 100000) + "ok" + Repeated("</b>", 100000), "ok"},
      {" a <b> b </b>\n c <br/> d<br >e", "a b c↵d↵e"},
      {"<div>a<br></div><div><br></div><div><br><br></div><p>b<br>c<br>", "a¶¶↵¶b↵c¶"},
      {"<ul><li>a<br><li><br><li>b<div><br></div><div>c</div></ul>d<br class=Apple-interchange-newline>", "a¶¶b↵↵c¶d¶"},
      {"<meta charset=utf-8><h2></h2>", ""},
      {"<meta charset=utf-8> ", ""},
      // What a browser copies of one paragraph is a piece of it, unless its end comes along.
      {"<meta charset=utf-8><h2 style='-webkit-text-stroke-width:0'>a <b>b</b></h2>", "a b"},
      {"<ul style='-webkit-text-stroke-width:0'><li>a</li></ul>", "a"},
      {"<h2 style='-webkit-text-stroke-width:0'>a</h2><br class=Apple-interchange-newline>", "a¶"},
      {"<ul style='-webkit-text-stroke-width:0'><li>a<li>b</ul>", "a¶b¶"},
      {"<pre style='-webkit-text-stroke-width:0'>a\nb</pre>", "a¶b¶"},
      {"<p><i style='font-family:Symbol'>·<i style='font:7pt \"Times New Roman\"'>&nbsp;·</i></i>"
       "<i style='font-family:\"Wingdings\", serif'>§&nbsp;</i>a",
       "•*·▪*a¶"},
      {"<h1>a</h1>", "a¶"},
      {"<div style='white-space: pre-wrap !important'>a\r\n  b\n\n<b>c</b>\n</div>d", "a↵  b↵↵c¶d"},
      {"<div style='white-space:pre-line'>a  \n  b <i> c</i>\n</div><table "
       "style='white-space:pre'>\n<tr>\n<td>d</table>",
       "a↵b c¶d|/¶"},
      {"<html><head><style>.m{white-space:break-spaces}</style></head><body><div class=m>a\n b</div>", "a↵ b¶"},
      {"<span><span>&nbsp;</span>a<span>&nbsp;</span>b<span>&nbsp;</span></span>\n", " a*b "},
      {"<pre>a\r\n  b</pre>c", "a¶  b¶c"},
      {"<ul><li><p>a<p>b</li><li><li>c</ul>d", "a↵b¶¶c¶d"},
      {"<ul><li><input type=checkbox checked> a<li><label><input type='Checkbox'>b</label><input value=c hidden></ul>",
       "☒ a¶☐ b¶"},
      {"<ul><li>a<table><tr><td>b<td>c</table>d</li><li><table><tr><td>e</table></ul>f", "a¶b|c|/d¶¶e|/f"},
      {"<ol><li><h3>a</h3><p>b</p>c<li>d<h3>e</h3>f<li><p>g<p>h</ol>", "a¶b¶c¶d¶e¶f¶g↵h¶"},
      {"<ol><li>a<li>b<pre>c\n\td\n\n<b>é</b>é\te</pre><li>f\tg</ol>", "a¶b↵c↵        d↵↵éé      e¶f g¶"},
      {"<div style='white-space:pre'>a\tb<code>\n\tc</code></div>", "a*b↵        c¶"},
      {"<q>a <q>b</q></q>", "\"a \"b\"\""},
      {"<a href=x></a>b", " b"},
      {"<table><tr><td>a<td><table><tr><td>b<td>c</table></table><table><tr><td>d</table>", "a|b¶c|/¶d|/¶"},
      {"<table><tr><td>a<tr><td><table><tr><td><table><tr><td>b<td>c</table></table>d</table>", "a¶b|c|/d¶"},
      {"<table><tr><td rowspan=2>a<td rowspan=99999999999>b<td rowspan=2>c<tr><td>d</table>", "a|b|c|/|d||/¶"},
      {"<table><tr><td rowspan=2>a<td rowspan=2>b<td>c<tr><td>d</table>", "a|b|c|/||d|/¶"},
      {"<table><tr><td>a<td><p>&nbsp;</p><td>b&nbsp;</table>", "a||b*|/¶"},
      {"<input type=radio checked>a<input type=radio> b Nom<input value='Le Roux'><input type=password value=c>"
       "<select><option>d<optgroup><option selected>e</optgroup></select><select size=2><option>f<option>g</select>",
       "◉ a ○ b Nom Le Roux e¶f¶g¶"},
      {"<ruby>вода<rt>vɐˈda</rt></ruby>, <ruby>東<rt>とう</rt>京<rt>きょう</rt></ruby>, "
       "<ruby>a<rp>[</rp><rt>b</rt><rp>]</rp></ruby>",
       "вода (vɐˈda), 東京 (とうきょう), a[b]"},
      {"a<a href=x><img src=rien.png alt='Le\nphare'></a>b", "aLe phareb"},
      {"a<img src='" + Png + "' alt='🎂❤️'> b", "a🎂❤️ b"},
      {"a<hr>b<img src='" + Png + "'> <img src=rien.png>c", "a¶*¶b* c"},
      {"<p title='a>b' inert lang=\"fr\">c<", "c<¶"},
      // What stands apart on the page does so here.
      {"<div style='display:flex'><span>Farine</span><span>250</span> g <b>3 œufs</b></div>", "Farine¶250¶g¶3 œufs¶"},
      {"<div style='display:flex'><img src='" + Png + "'><div>6 <b>pommes</b></div></div>c", "* 6 pommes¶c"},
      {"<div style='display:flex'><input type=checkbox><label>a</label></div><div "
       "style='display:flex'><p>•</p><p>b</div>",
       "☐ a¶• b¶"},
      {"<div style='display:flex;flex-direction:column'><img src='" + Png + "'><i>a</i></div>", "*¶a¶"},
      {"<div style='display:grid'><div style='display:contents'><i>a</i><i>b</i></div></div>", "a¶b¶"},
      {"<html><head><style>.l{display:block}</style></head><body><p><span class=l>12</span><span class=l>30</span>",
       "12¶30¶"},
      {"<div style='display:table'><i style='display:table-cell'>Sel </i><i style='display:table-cell'>5 g</i></div>",
       "Sel*5 g¶"},
      {"<ul><li style='display:inline'>a</li><li style='display:inline-block'>b</li></ul>c", "a b¶c"},
      {"Tarte<span style='float:right'>5 €</span>", "Tarte 5 €"},
      {"<h2>Titre<span style='display:block;position:absolute'><a>#</a></span></h2>y", "Titre #¶y"},
      {"Par A<b style='margin-left:8px'>12</b>. <i style='margin:0 1px'>B</i>s<i style='margin:0 10px'>c</i>d",
       "Par A 12. Bs c d"},
      {"<span style='float:left;margin-right:5px'>L</span>e", "Le"},
      {"<p><i style='float:left;display:block'>«É</i><b>t</b>é", "«Été¶"},
      {"<a style='float:left;display:block'>A</a><a style='float:left;display:block'>B</a>", "A¶B¶"},
      {"<button style='display:inline-flex'><b>a</b>b</button>c<div style='display:inline'> d</div>", "a bc d"},
      {"<details><summary>a</summary>b</details><center>c</center><dl><dt>d<dd>e</dl><option>f<option>g",
       "a¶b¶c¶d¶e¶f¶g¶"},
      {"<math> <mfrac><mn> 1 </mn>\n<mn>2</mn></mfrac></math> tasse, "
       "<math><semantics><msqrt><mfrac><mrow><mi>a</mi><mo>+"
       "</mo><mi>b</mi></mrow><mn>2</mn></mfrac></msqrt><annotation>\\sqrt</annotation></semantics></math>",
       "1/2 tasse, √((a+b)/2)"},
      {"<math><mover><mi>T</mi><mo>¯</mo></mover><mo>−</mo><mfrac linethickness=0><mi>n</mi><mi>k</mi></mfrac></math>",
       "T\u0305−n; k"},
      {"<math><mroot><mi>x</mi><mn>3</mn></mroot><mtable><mtr><mtd>1</mtd><mtd>2</mtd></mtr><mtr><mtd>3</mtd><mtd>4</"
       "mtd>"
       "</mtr></mtable></math>",
       "(3√x)(1 2; 3 4)"},
      {"<table style='display:block'><caption>a</caption><tr><td style='display:flex'><b>b</b><b>c</b></table>",
       "a¶b¶c|/¶"},
      {"a<i hidden>b</i><i hidden style='display:inline'>c</i><p style='display: none !important'>d</p>e", "ace"},
      {"a<b style='position:absolute;width:1px;height:1px;overflow:hidden'>b</b>c", "ac"},  // for screen readers
      {"<p style='visibility:hidden'>a<b style='visibility:visible'>b</b><img src='" + Png + "'></p>", "b¶"},
  };
  // The message is cut to 100 characters because one of the pages holds 200000 tags. That page
  // also makes sure that very deep nesting can be read.
  for (const auto& [page, outline] : cases) EXPECT_EQ(Outline(*Read(page)), outline) << page.substr(0, 100);
}

// Only the properties that a case lists are checked. To make sure that a property is left alone,
// list it with the value it should keep, as cpBold 0 does where a rule for "div p" must not reach
// a paragraph directly within one div of another kind of selector.
TEST(HtmlReader, Formats) {
  // Closing tags are mostly left out here, so reading must also finish elements that are still
  // open when the page ends.
  const struct {
    std::string Page;
    // Colours are held as blue, green, red: #e8e6e3 is 0xE3E6E8. Sizes are in half points, so 10pt
    // is 20. A translucent background is mixed with white: red at 20% keeps 255 for red and gets
    // 0.8 × 255 = 204, or 0xCC, for the others, which makes 0xCCCCFF. For text the transparency is
    // ignored. Pale text without a background of its own falls back to AutoColor, while with a
    // dark background it keeps its colour.
    TCharFormat Chars;
    // Lengths are in twips, 15 to a pixel and 20 to a point: the 600 of a dd is 40 pixels and 12pt
    // is 240. Line spacing as a multiple counts 240 for one line, so 150% is 360. The default lets
    // cases about characters leave this out.
    TParFormat Par = {};
  } cases[] = {
      {"<p inert style='color: red'>x", {{cpColor, 0x0000FF}}},
      {"<html><head><style>p{color:red} div p{font-weight:bold} p.note{font-style:italic}</style></head>"
       "<body><div><p class='x NOTE' style='color:rgb(0%, 0%, 100%)'>x",
       {{cpColor, 0xFF0000}, {cpBold, 0}, {cpItalic, 1}}},
      {"<font size=5>x", {{cpSize, 36}}},
      {"<font size=-1>x", {{cpSize, 20}}},
      {"<div style='font-size:200%'><span style='font-size:50%'>x", {{cpSize, 24}}},
      {"<b style='font:italic 400 10pt/150% \"Courier New\", serif'>x",
       {{cpBold, 0},
        {cpItalic, 1},
        {cpSize, 20},
        {cpFont, static_cast<int32_t>(FontManager->GetRegFont(u"Courier New")->Handle())}},
       {{ppLineSpacing, 360}, {ppLineSpacingMultiple, 1}}},
      {"<p style='font-family:Consolas, serif'>x",
       {{cpFont, static_cast<int32_t>(FontManager->GetRegFont(u"Courier New")->Handle())}}},
      {"<p style='color:rgb(232, 230, 227)'>x", {{cpColor, AutoColor}}},
      {"<p style='color:#e8e6e3;background: rgb(30, 30, 30)'>x", {{cpColor, 0xE3E6E8}, {cpHighlight, 0x1E1E1E}}},
      {"<p style='color:white;background:url(a b) navy'>x", {{cpColor, 0xFFFFFF}, {cpHighlight, 0x800000}}},
      {"<del><sup><u style='text-decoration:underline wavy #123456'>x",
       {{cpVertPos, vpSuperscript}, {cpUnderline, ulWave}, {cpUnderlineColor, 0x563412}}},
      {"<p style='color:#f00;background:#ff0'>x", {{cpColor, 0x0000FF}, {cpHighlight, 0x00FFFF}}},
      {"<p style='color:rgba(255, 0, 0, 0.5);background-color:rgba(0, 0, 0, 0)'>x",
       {{cpColor, 0x0000FF}, {cpHighlight, AutoColor}}},
      {"<p style='background-color:rgb(255 0 0 / 20%)'>x", {{cpHighlight, 0xCCCCFF}}},
      {"<p style='background-color:rgb(255, 255, 255)'>x", {{cpHighlight, AutoColor}}},
      {"<p style='color:hsl(120,100%,25%)'>x", {{cpColor, 0x008000}}},
      {"<p style='color:oklch(0.628 0.2577 29.23)'>x", {{cpColor, 0x0000FF}}},
      {"<p style='color:lab(54.29 80.8 69.89 / 100%)'>x", {{cpColor, 0x0000FF}}},
      {"<math><msup><mi></mi><mn>x", {{cpVertPos, vpSuperscript}}},
      {"<del>x", {{cpStrikeout, 1}}},
      {"<ins>x", {{cpUnderline, ulSingle}}},
      {"<mark style='color:darkslategrey'>x", {{cpHighlight, 0x00FFFF}, {cpColor, 0x4F4F2F}}},
      {"<span style='font-size:.6em;vertical-align:super'>x", {{cpVertPos, vpSuperscript}, {cpSize, 24}}},
      {"<sup style='vertical-align:baseline'><i style='vertical-align:sub'>x", {{cpVertPos, vpSubscript}}},
      {"<dl><dd style='text-align:end'>x", {}, {{ppLeftIndent, 600}, {ppAlignment, paRight}}},
      {"<dl><dd><p style='margin:0'>x", {}, {{ppLeftIndent, 600}}},
      {"<p style='margin:12pt 0;text-indent:10%' align=CENTER><i>x",
       {},
       {{ppSpaceBefore, 240}, {ppSpaceAfter, 240}, {ppLeftIndent, 0}, {ppFirstIndent, 900}, {ppAlignment, paCenter}}},
      {"<h2>x", {{cpBold, 1}, {cpSize, 36}}, {{ppOutlineLevel, 1}}},
      {"<div style='font-size:10pt'><h1 style='font-size:1.8em'>x", {{cpSize, 36}}},
      {"<div lang=ru-RU><span lang='xx'>x", {{cpLanguage, 1049}}},
      {"<div lang=ru-RU><span lang=''>x", {{cpLanguage, NoProofing}}},
      {"<div lang=ru-RU><span lang='zxx'>x", {{cpLanguage, NoProofing}}},
  };
  for (const auto& [page, chars, par] : cases) {
    const std::unique_ptr<TDoc> doc = Read(page);
    // The expected formats start as copies of what was read and are then overlaid with the listed
    // properties. Thus fonts and other values that depend on the receiving document needn't be
    // spelled out in each case.
    TCharFormat wantedChars = doc->Pars[0]->GetPlainFormat(1);
    TParFormat wantedPar = doc->Pars[0]->Format;
    OverrideCharProps(wantedChars, chars);
    OverrideParProps(wantedPar, par);
    // Both comparisons share one check, so a failure doesn't say which of the two went wrong; the
    // description of the document is printed for that.
    EXPECT_TRUE(doc->Pars[0]->GetPlainFormat(1) == wantedChars && doc->Pars[0]->Format == wantedPar)
        << page << DescribeDocument(*doc);
  }
  // A heading must get the style itself and not merely its looks. The identifiers of the heading
  // styles follow each other, so h2 is one past siHeading1.
  EXPECT_EQ(Read("<h2>x")->Pars[0]->GetStyle()->Id, siHeading1 + 1);
}

// Each paragraph is written as its first letter, with "^" before it if it has space before and "_"
// after it if it has space after. In "^abcde_" the five lines of a pre are paragraphs of their
// own, yet space stands only round the whole.
TEST(HtmlReader, SpaceStandsRoundTextListsAndTables) {
  const std::pair<const char*, const char*> cases[] = {
      {"<pre>a\n<b>b</b>\n<i>c</i>\nd\n<b>e</b></pre><pre>f\n</pre><p>g", "^abcde_^f^g_"},
      {"<ul><li>a<li>b<ul><li>c</ul></ul><table><tr><td>d<ul><li>e</ul></table>f<ol><li>g</ol>h<p>i", "abc_def_g^h^i_"},
      {"a<table style='margin:1em 0'><tr><td>b</table><div>c</div><table><tr><td>d</table>", "a_b^cd"}};
  for (const auto& [page, expected] : cases) {
    const std::unique_ptr<TDoc> doc = Read(page);
    std::string spaces;
    for (int par = 0; par < doc->Pars.Count(); par++) {
      const TParFormat& format = doc->Pars[par]->Format;
      const char letter = doc->Pars[par]->GetAnsiText()[0];
      // Paragraphs that don't begin with a small letter, such as the ends of table rows, are left
      // out. The texts in the cases therefore have to start with one.
      if (letter < 'a') continue;
      // Any value but zero counts, so this checks where space stands and not how much.
      spaces += std::string(format[ppSpaceBefore] ? "^" : "") + letter + (format[ppSpaceAfter] ? "_" : "");
    }
    EXPECT_EQ(spaces, expected);
  }
}

TEST(HtmlReader, Lists) {
  const std::unique_ptr<TDoc> doc =
      Read("<ul><li>a<ul><li>b</ul></ul><ol style='list-style:upper-roman'><li>c<li>d</ol>");
  // A nested list is a deeper level of the same list object, whereas a list that follows on the
  // outside gets its own.
  EXPECT_EQ(doc->Pars[0]->GetList(), doc->Pars[1]->GetList());
  EXPECT_NE(doc->Pars[0]->GetList(), doc->Pars[2]->GetList());
  EXPECT_EQ(doc->Pars[1]->Format[ppListLevel], 1);
  // The second level stands 360 twips further in than the 720 that is expected below for an item
  // of the first.
  EXPECT_EQ(doc->Pars[1]->Format[ppLeftIndent], 1080);
  EXPECT_EQ(doc->Pars[1]->GetList()->Level(1).NumberText, u"\u00B0");
  // The text of a number ends with a space after the stop. Cutting to the length of "II." leaves
  // it out here; the table below compares it as well.
  EXPECT_EQ(doc->Pars[3]->GetListNumberText().substr(0, 3), u"II.");
  // The inner list doesn't take over the letters of the outer one: start=3 with type=a gives "c.",
  // and start=5 without a type gives "5.".
  const std::unique_ptr<TDoc> typed = Read("<ol start=3 type=a><li>c<ol start=5><li>e</ol></ol>");
  EXPECT_EQ(typed->Pars[0]->GetListNumberText().substr(0, 2), u"c.");
  EXPECT_EQ(typed->Pars[1]->GetListNumberText().substr(0, 2), u"5.");
  // One text is expected for each paragraph, empty where it has no number; row ends count as
  // paragraphs too. In the case with the table, "d" shows no number but still uses up 2, so "e" is
  // 3. The flex item "f" is no list item and uses up none, so "g" is 4. A reversed list starts
  // from the number of its items. Lists with data-leveltext come as one ol per item and must be
  // joined again: "c" goes on with 2 after the deeper item between.
  const std::pair<const char*, std::vector<std::u16string>> numbers[] = {
      {"<ol><li>a<li value=9>b<li>c<li value=11>d</ol>", {u"1. ", u"9. ", u"10. ", u"11. "}},
      {"<ol><li><h3>a</h3><p>b</p><li>c</ol>", {u"1. ", u"", u"2. "}},
      {"<ol reversed><li>a<li>b</ol>", {u"2. ", u"1. "}},
      {"<ol><li>a<ol type=i><li>b</ol><li>c<ol type=a><li>d</ol><li>e</ol>", {u"1. ", u"i. ", u"2. ", u"a. ", u"3. "}},
      {"<ol><li>a<table><tr><td>b</table>c<li style='list-style-type:none'>d<li>e<li style='display:flex'>f<li>g</ol>",
       {u"1. ", u"", u"", u"", u"", u"3. ", u"", u"4. "}},
      {"<div><ol><li data-leveltext='%1.' style='display:block'><p>a</ol></div>"
       "<div><ol><li data-leveltext='%2.' data-aria-level=2>b</ol></div><div><ol start=2><li "
       "data-leveltext='%1.'>c</ol>",
       {u"1. ", u"1. ", u"2. "}},
  };
  for (const auto& [page, texts] : numbers) {
    const std::unique_ptr<TDoc> numbered = Read(page);
    numbered->PaginateAll();
    for (size_t i = 0; i < texts.size(); i++) {
      TPar& par = *numbered->Pars[static_cast<int>(i)];
      EXPECT_EQ(WideToUtf8(par.GetListNumberText()), WideToUtf8(texts[i])) << page;
    }
  }
  // A list that starts where an earlier one stopped continues it, even across a paragraph: after a
  // and b, start=3 is the same list. A start of 7 doesn't fit after 3, so it makes a new one.
  const std::unique_ptr<TDoc> parted = Read("<ol><li>a<li>b</ol><p>c</p><ol start=3><li>d</ol><ol start=7><li>e</ol>");
  EXPECT_EQ(parted->Pars[3]->GetList(), parted->Pars[0]->GetList());
  EXPECT_NE(parted->Pars[4]->GetList(), parted->Pars[0]->GetList());
  // Without marker and padding the items are plain paragraphs at the margin. As soon as there is a
  // bullet, the usual indent of 720 is kept even if the page sets the padding to 0.
  const std::unique_ptr<TDoc> lines =
      Read("<ul style='list-style:none;padding:0'><li>a</ul><ul style='padding:0'><li>b</ul>");
  EXPECT_EQ(lines->Pars[0]->Format[ppLeftIndent], 0);
  EXPECT_EQ(lines->Pars[0]->GetList(), nullptr);
  EXPECT_EQ(lines->Pars[1]->Format[ppLeftIndent], 720);
  // The heading within an item keeps its level, h2 being outline level 1 as counting starts at 0.
  // What follows it in the item is no heading but stands at the same indent.
  const std::unique_ptr<TDoc> titled = Read("<ul><li><h2><a href=x>a</a></h2><p>b</p></li></ul>");
  EXPECT_EQ(titled->Pars[0]->Format[ppOutlineLevel], 1);
  EXPECT_FALSE(titled->Pars[1]->GetStyle()->IsHeading());
  EXPECT_EQ(titled->Pars[1]->Format[ppLeftIndent], titled->Pars[0]->Format[ppLeftIndent]);
  // The texts of a list begin below each other, however long its numbers are.
  for (const char* list : {"<ol start=8>", "<ol start=98>", "<ol reversed start=101>", "<ol type=i start=86>"}) {
    const std::unique_ptr<TDoc> wide = Read(list + Repeated("<li style='font-size:16px'>a", 4));
    wide->PaginateAll();
    for (int par = 0; par < 4; par++) {
      const TPar& item = *wide->Pars[par];
      // The first letter has to stand exactly at the left indent, which fails if a number is too
      // wide for its room and pushes the text on. The next check makes sure that the numbers
      // themselves begin at one place too.
      EXPECT_EQ(item.Lines[0]->GetTwipsX(0), item.Format[ppLeftIndent]) << list << par;
      EXPECT_EQ(item.Format[ppFirstIndent], wide->Pars[0]->Format[ppFirstIndent]) << list << par;
    }
  }
  const std::unique_ptr<TDoc> links = Read(
      "<ul><li><a href=x>a</a><li style='color:red'>b<a href=x>c</a></ul><table><td><ol><li><a href=x>d</a></table>");
  std::vector<TDocColor> bullets;
  // The format of the bullet is read from NumberPar, apart from that of the text. A link colours
  // its own text and leaves the bullet automatic, while a colour set on the item reaches the
  // bullet.
  for (const int par : {0, 1, 2}) bullets.push_back(links->Pars[par]->NumberPar->GetPlainFormat(1)[cpColor]);
  // The parentheses keep the preprocessor from taking the commas within the braces for those
  // between the macro's arguments. The borders and sizes compared further down need them for the
  // same reason.
  EXPECT_EQ(bullets, (std::vector<TDocColor>{AutoColor, 0x0000FF, AutoColor}));
}

TEST(HtmlReader, Tables) {
  // A row takes 63 cells at most. The 70 of this page are split into a row of 63 and one of 7, and
  // none is lost.
  std::unique_ptr<TDoc> doc = Read("<table><tr>" + Repeated("<td>x", 70));
  EXPECT_EQ(doc->GetTableRows(0)[0]->CellCount(), 63);
  EXPECT_EQ(doc->GetTableRows(0)[1]->CellCount(), 7);

  doc = Read(
      "<table width=50%><tr><td style='border-top:2px solid red;padding:1px 3px' bgcolor=yellow>a<td>b<tr><td "
      "colspan=2>c");
  const TTableRow& row = *doc->GetTableRows(0)[0];
  // Right edges are counted from the left of the table. Half of 9000 is 4500, shared equally by
  // two columns, so they end at 2250 and 4500; the merged cell of the next row ends at 4500 as
  // well.
  EXPECT_EQ(std::pair(row.CellRight(0), row.CellRight(1)), std::pair(2250, 4500));
  EXPECT_EQ(doc->GetTableRows(0)[1]->CellRight(0), 4500);
  // Two pixels make 30 twips. The padding of "1px 3px" gives 3 pixels, or 45, at the left, and the
  // one side that has a border must not lend it to the others.
  EXPECT_EQ(row.Cells[0].Borders[sideTop], (TBorder{30, bsSingle, 0x0000FF}));
  EXPECT_FALSE(row.Cells[0].Borders[sideLeft].IsVisible());
  EXPECT_EQ(row.CellPaddingAt(0, sideLeft), 45);
  EXPECT_EQ(row.Cells[0].Shading, 0x00FFFF);
  // The background of a cell becomes its shading and must not be repeated as a highlight behind
  // the text.
  EXPECT_EQ(doc->Pars[0]->GetPlainFormat(1)[cpHighlight], AutoColor);

  // The rows are written as foot, body and head and have to come out as head, body and foot. The
  // caption becomes a paragraph above the table, kept with it, so the table begins at paragraph 1.
  doc = Read("<table><caption>t</caption><tfoot><tr><td>f</tfoot><tr><td>b<thead><tr><td>h</thead></table>");
  EXPECT_EQ(Outline(*doc), "t¶h|/b|/f|/¶");
  EXPECT_EQ(doc->Pars[0]->Format[ppKeepWithNext], 1);
  for (const int row : {0, 1, 2}) EXPECT_EQ(doc->GetTableRows(1)[row]->HeaderRow, row == 0);

  // A first row made up of th cells is a header row even without a thead. The second row mixes th
  // and td, and the third has only th but doesn't stand at the top, so neither counts.
  doc = Read("<table><tr><th>a<th>b<tr><th>c<td>d<tr><th>e<th>f</table>");
  for (const int row : {0, 1, 2}) EXPECT_EQ(doc->GetTableRows(0)[row]->HeaderRow, row == 0);

  // Columns are as wide as the page says, or as their content needs.
  const std::string words = "<td>" + Repeated("Une longue description. ", 20);
  // The numbers are the right edges of the columns. Widths of 320, 120 and 120 pixels are 4800,
  // 1800 and 1800 twips, so the edges are 4800, 6600 and 8400. With 100 pixels and 50%, the
  // columns take 1500 and 4500 and the third gets the remaining 3000. A colspan of 99 makes no
  // columns beyond the three that are used.
  const std::pair<std::string, std::vector<int32_t>> columns[] = {
      {"<colgroup width=320></colgroup><colgroup span=2 width=120></colgroup><tr><td>a<td>b<td>c", {4800, 6600, 8400}},
      {"<colgroup><col width=100><col style='width:50%'></colgroup><tr><td>a<td>b<td>c", {1500, 6000, 9000}},
      {"<tr><td colspan=3>a<tr><td width=100>a<td width=200>b<td>c", {1500, 4500, 9000}},
      {"<tr><td colspan=99>a<tr><td>Janvier<td>Mars<td>Juillet", {3000, 6000, 9000}},
  };
  for (const auto& [page, edges] : columns) {
    doc = Read("<table>" + page);
    // The last row is measured because the first may consist of one merged cell, which has a
    // single edge.
    const TTableRow& last = *doc->GetTableRows(0).Last();
    for (size_t i = 0; i < edges.size(); i++) EXPECT_EQ(last.CellRight(static_cast<int>(i)), edges[i]) << page;
  }
  // The texts begin with a td of their own, so there are four cells. Only the long one, paragraph
  // 1, may wrap; the short ones beside it keep enough width for a single line.
  doc = Read("<table><tr><td>12" + words + "<td>Responsabilités<td>1&nbsp;250,00&nbsp;€");
  doc->PaginateAll();
  for (const int par : {0, 2, 3}) EXPECT_EQ(doc->Pars[par]->Lines.Count(), 1) << par;
  EXPECT_GT(doc->GetTableRows(0)[0]->CellRight(1), 5500);
  // A column that claims the whole width must still leave its neighbour what its unbreakable text
  // needs.
  doc = Read("<table><tr><td width=100%>a<td>1&nbsp;250,00&nbsp;€");
  doc->PaginateAll();
  EXPECT_EQ(doc->Pars[1]->Lines.Count(), 1);

  // Its width follows that of the text unless short lengths fix it.
  const std::pair<const char*, int32_t> widths[] = {
      {"<table><tr><td>a<td>b", 5000},           {"<table width=50%><tr><td>a<td>b", 2500},
      {"<table><tr><td width=100>a<td>b", 5000}, {"<table><tr><td width=100>a<td width=100>b", 0},
      {"<table width=300><tr><td>a<td>b", 0},    {"<table><tr><td width=400>a<td width=400>b", 5000},
      {"<table width=540><tr><td>a<td>b", 4500}};
  for (const auto& [page, width] : widths) EXPECT_EQ(Read(page)->GetTableRows(0)[0]->PreferredWidth, width) << page;
  // A table is moved by its own align attribute, by automatic margins, or by a center or align
  // around it. The text-align of a style moves only text, so the last case stays at the left.
  const std::pair<const char*, int32_t> sides[] = {
      {"<table align=center><tr><td>a", paCenter},
      {"<table style='margin:1em auto'><tr><td>a", paCenter},
      {"<table style='margin-left:auto;margin-right:0'><tr><td>a", paRight},
      {"<center><table><tr><td>a", paCenter},
      {"<div align=center><p align=left><table><tr><td>a", paCenter},
      {"<div style='text-align:center'><table><tr><td>a", paLeft}};
  for (const auto& [page, side] : sides) {
    doc = Read(page);
    EXPECT_EQ(doc->GetTableRows(0)[0]->Alignment, side) << page;
  }
  // Centring the table from outside doesn't centre the text in its cells.
  EXPECT_EQ(Read("<center><table><tr><td>a")->Pars[0]->Format[ppAlignment], paLeft);
  // Pages of the web are wider than paper.
  doc = Read("<table style='width:1500px'><tr><td style='width:900px'>a<td style='width:600px'>b");
  // 1500 pixels would be 22500 twips, so the columns are scaled down until the last one ends at
  // the edge of the text.
  EXPECT_EQ(doc->GetTableRows(0)[0]->CellRight(1), 9000);

  doc = Read(
      "<table><tr><td>a<td valign=top>b<tr valign=bottom><td>c<td style='vertical-align:top'><table><tr><td>d</table>"
      "<tbody valign=top><tr><td>e<tr><td valign=middle>f");
  std::string places;
  for (const TTableRow* each : doc->GetTableRows(0)) {
    for (const TTableCell& cell : each->Cells) places += std::to_string(cell.VertAlign);
  }
  // There is one digit per cell, 0 for top, 1 for middle and 2 for bottom. Without a word from the
  // page it is middle (a); a cell's own setting goes before that of its row (the cell with the
  // inner table, top in a bottom row) or of its tbody (f). The inner table's cell adds no digit,
  // as only the outer rows are walked.
  EXPECT_EQ(places, "102001");

  // Without any padding in the page, with or without a border, 30 twips are expected, which is 2
  // pixels. A cellpadding of 0 is respected and not taken for a missing one. 6 pixels give 90, and
  // 4 from a style sheet give 60.
  const std::pair<const char*, int32_t> paddings[] = {
      {"<table><tr><td>a", 30},
      {"<table border=1><tr><td>a", 30},
      {"<table cellpadding=0><tr><td>a", 0},
      {"<table border=1 cellpadding=6><tr><td>a", 90},
      {"<html><head><style>td{padding:0 4px}</style></head><table><tr><td>a", 60}};
  for (const auto& [page, padding] : paddings)
    EXPECT_EQ(Read(page)->GetTableRows(0)[0]->CellPaddingAt(0, sideRight), padding) << page;

  doc = Read("<table border=1><tr><td>a<td style='border-left:none'>b");
  // The border attribute of the table reaches its cells, and a cell can still take one side away
  // by its style.
  EXPECT_TRUE(doc->GetTableRows(0)[0]->Cells[0].Borders[sideTop].IsVisible());
  EXPECT_FALSE(doc->GetTableRows(0)[0]->Cells[1].Borders[sideLeft].IsVisible());
}

TEST(HtmlReader, AFloatingPictureMayBeALink) {
  // The attributes go before the source, so each case can let the picture float by a style, by
  // align, or through the link around it.
  const auto picture = [](const std::string& attributes) { return "<img " + attributes + " src='" + Png + "'>"; };
  const std::string floating = picture("style='float:right'");
  const std::pair<std::string, const char*> cases[] = {
      {"<p><a href=x>" + floating + "</a>texte", "texte¶"},
      {"<p><a href=x style='float:left'>" + picture("") + "</a>texte", "texte¶"},
      {"<p><a href=x>" + picture("align=left") + "un</a> texte", "un texte¶"},
      {"<p>" + floating + "<a href=x></a>texte", " texte¶"},
  };
  // The pairs are bound by reference, so page is the very string in the array and its address
  // tells which case is running. The checks below need that; a copy in the loop would match none
  // of them.
  for (const auto& [page, text] : cases) {
    const std::unique_ptr<TDoc> doc = Read(page);
    EXPECT_EQ(Outline(*doc), text) << page;
    const TField* anchor = doc->Shapes[0]->AnchorField;
    ASSERT_TRUE(anchor) << page;
    // A floating picture keeps the link in a field at its anchor. In the last case the picture
    // stands outside the link, so the field has no code.
    EXPECT_EQ(anchor->Code, &page == &cases[3].first ? u"" : u"HYPERLINK \"x\"") << page;
    // A link whose whole content floats away leaves none behind in the text. From the third case
    // on there is one, round "un" or for the empty link, which appears as a space.
    EXPECT_EQ(!doc->CollectFields(doc->GetMainTextRange(), fkField, ftHyperlink).IsEmpty(), &page >= &cases[2].first);
  }
}

TEST(HtmlReader, TheBackgroundOfARuleFillsItAlone) {
  const std::unique_ptr<TDoc> doc = Read("<p>a<hr style='height:2px;border:0;background:#010203'>");
  // The rule is a shape, and its background becomes the fill: #010203 reads 0x030201 with blue
  // first. The character that holds the shape, in paragraph 1, must not be highlighted too.
  EXPECT_EQ(doc->Shapes[0]->Props.GetProp(spFillColor), 0x030201);
  EXPECT_EQ(doc->GetCharFormatAt({1, 1})[cpHighlight], AutoColor);
}

TEST(HtmlReader, APictureIsFittedAndMayFloat) {
  const std::unique_ptr<TDoc> doc = Read("<img style='float:right' width=1200 src='" + Png + "'>x");
  ASSERT_EQ(doc->Shapes.Count(), 1);
  EXPECT_FALSE(doc->Shapes[0]->IsInline());
  // The position 3 is the one that float:right has to give.
  EXPECT_EQ(doc->Shapes[0]->Props.GetProp(spPosH), 3);
  // 1200 pixels would be 18000 twips, so the picture is fitted to the 9000 of the text. The height
  // follows in the proportion of 200 to 100, and the tolerance of 30 twips allows for rounding.
  EXPECT_NEAR(doc->Shapes[0]->GetSize().cx, 9000, 30);
  EXPECT_NEAR(doc->Shapes[0]->GetSize().cy, 4500, 30);
  const std::string picture = "<img width=400 src='" + Png + "'>";
  const std::unique_ptr<TDoc> cells = Read("<table cellpadding=0><tr><td width=50% style='padding:0 150px 0 0'>" +
                                           picture + "<td>" + picture + "<tr>" + picture + "<td>x");
  // The first cell is half the table, 4500 twips, less 150 pixels of padding, or 2250, which
  // leaves 2250 for the picture. The second has no padding and gives all 4500. Both pictures ask
  // for 400 pixels, or 6000 twips, and are scaled in proportion.
  EXPECT_EQ(cells->Shapes[0]->GetSize(), (SIZE{2250, 1125}));
  EXPECT_EQ(cells->Shapes[1]->GetSize(), (SIZE{4500, 2250}));
  const std::unique_ptr<TDoc> small = Read("<img width=31 height=16 src='" + Png + "'>");
  // Width and height given together are taken as they are, though 31 to 16 isn't the picture's own
  // proportion.
  EXPECT_EQ(small->Shapes[0]->GetSize(), (SIZE{465, 240}));
  const std::unique_ptr<TDoc> narrow = Read("<img style='max-width:20%;height:auto' src='" + Png + "'>");
  // 20% of 9000 is 1800. The full width of 200 pixels, 3000 twips, is stored beside it.
  EXPECT_EQ(narrow->Shapes[0]->GetSize(), (SIZE{1800, 900}));
  EXPECT_EQ(narrow->Shapes[0]->Props.GetProp(spFullWidth), 3000);  // it grows with its column
  // The box is 1500 twips square and the picture 3000 by 1500. With "cover" it is cut to a square,
  // so its natural size becomes square as well. With "contain" it is shrunk whole to 1500 by 750,
  // and with "fill" it is squeezed into the box; both keep the natural size.
  const std::tuple<const char*, SIZE, SIZE> fits[] = {{"cover", {1500, 1500}, {1500, 1500}},
                                                      {"contain", {1500, 750}, {3000, 1500}},
                                                      {"fill", {1500, 1500}, {3000, 1500}}};
  for (const auto& [fit, size, natural] : fits) {
    const std::unique_ptr<TDoc> doc =
        Read("<img style='width:100px;height:100px;object-fit:" + std::string(fit) + "' src='" + Png + "'>");
    EXPECT_EQ(doc->Shapes[0]->GetSize(), size) << fit;
    EXPECT_EQ((SIZE{doc->Shapes[0]->Props.NaturalWidth, doc->Shapes[0]->Props.NaturalHeight}), natural) << fit;
  }
}

TEST(HtmlReader, ADrawingInThePageIsAPicture) {
  // The text starts in the middle of an svg tag, so that it can be used with and without further
  // attributes. The svg inside checks that the drawing ends at its own closing tag and not at the
  // first one.
  const std::string drawing =
      " viewBox='0 0 40 20' width='40' height='20'><linearGradient id='g'/><title>b&nbsp;c</title>"
      "<svg><use xlink:href='#g'/></svg></svg>";
  const std::unique_ptr<TDoc> doc = Read("<p>a<svg" + drawing + "d<svg aria-hidden='true'" + drawing + "</p>");
  // The second drawing is the same but hidden by aria-hidden, so it must not become a picture.
  ASSERT_EQ(doc->Shapes.Count(), 1);
  EXPECT_EQ(doc->Shapes[0]->GetSize(), (SIZE{600, 300}));

  const TAnswers answers({});  // an icon of the site, which wasn't copied, is no picture that can't be read
  // Neither drawing holds anything but a reference to a shape that the page lacks. The first
  // disappears, the second is replaced by its label b, and no question is put to the user.
  EXPECT_EQ(Outline(*Read("<svg><use href='#lieu'/></svg>a<svg aria-label=b><use xlink:href='#c'/></svg>")), "ab");
  EXPECT_TRUE(answers.Asked.empty());
}

// It plays the user and the network at once: it counts the questions, refuses each of them, and
// notes every address that is fetched.
struct TNetwork : TFileQuestions {
  // Multiplying by the bool gives the flag for downloading or 0.
  explicit TNetwork(bool allowed) : Options(LoadSaveOptions.Flags, allowed * uint32_t{lfDownloadPictures}) {
    SetFileQuestions(this);
  }
  // Questions must no longer reach the object once it is gone. As this sets the receiver to null,
  // two of these can't be nested.
  ~TNetwork() override { SetFileQuestions(nullptr); }
  // The comma counts the question first and then returns false, so linked pictures are always
  // declined.
  bool AskLoadLinkedPictures(const std::vector<std::u16string>&, bool) override { return Questions++, false; }
  bool Download(std::u16string_view address, std::u16string_view file) override {
    Requests.emplace_back(address);
    // Any address yields the same picture. The part of Png up to the comma describes the data and
    // isn't Base64, so it is cut off before decoding.
    SaveFileBytes(file, Base64Decode(Png.substr(Png.find(',') + 1)));
    return true;
  }
  TValueScope<uint32_t> Options;
  int Questions = 0;
  std::vector<std::u16string> Requests;
};

TEST(HtmlReader, AFormulaThatIsNotFetchedIsWrittenInItsSentence) {
  TNetwork network(false);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\par}"));
  const std::string page = "<p><img src=a.png alt=photo>Si <img src=b.png alt='x²'> vaut 9.</p><p>Fin";
  ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = OnClipboard(page, "http://127.0.0.1/")}));
  // The photo at the start vanishes, description and all, whereas the formula in the middle of the
  // sentence leaves its alt text; without it the sentence would have a gap.
  EXPECT_EQ(Outline(doc), "Si x² vaut 9.¶Fin¶");
}

TEST(HtmlReader, TheTextAloneIsPastedWithoutAskingForPictures) {
  // The number is how often the user is asked about pictures. When there is text, they are dropped
  // without a question, together with the paragraphs that held nothing else. A page with only a
  // picture asks once, and after the refusal an empty paragraph remains.
  const std::pair<const char*, int> cases[] = {
      {"<p>a</p><p><img src=b.png></p><p><a href=c><img src=c.png></a> <a href=d><img src=d.png></a></p><p>d</p>", 0},
      {"<p><img src=b.png></p>", 1}};  // which is all that there is
  for (const auto& [page, questions] : cases) {
    TNetwork network(false);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\par}"));
    const std::string data = OnClipboard(page, "http://127.0.0.1/");
    Paste(doc, {.Source = TPasteData::Html, .Data = data, .Mode = pmCurrentFormat});
    EXPECT_EQ(network.Questions, questions) << page;
    EXPECT_EQ(Outline(doc), questions == 0 ? "a¶d¶" : "¶");
  }
}

TEST(HtmlReader, ParagraphsStandAsFarApartWhereSpacesAddUp) {
  for (const bool addUp : {false, true}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\par}"));
    doc.StateFlags.set(sfSpacesAddUp, addUp);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = OnClipboard("<p>a</p><p>b</p>", "http://127.0.0.1/")}));
    const int32_t after = doc.Pars[0]->Format[ppSpaceAfter], before = doc.Pars[1]->Format[ppSpaceBefore];
    EXPECT_GT(after, 0);
    // Where spaces add up, the gap is given once, after the first paragraph. Otherwise both
    // neighbours carry the same space, which counts once between them.
    EXPECT_EQ(before, addUp ? 0 : after);
  }
}

TEST(HtmlReader, APasteIsOneStepAndAsksOnceUnlessItMayFetch) {
  // The link is relative to the folder of the page, so "../" leads up to the root. The picture
  // offers three sources, of which the one for 2x is to be fetched.
  const std::string data = OnClipboard(
      "<h1>T</h1><table><tr><td><a href='../b.htm#c'>lien</a><img src=i.png alt=phare srcset='p.png 1x, "
      "//127.0.0.1/a/g.png "
      "2x'></table><p>fin",
      "http://127.0.0.1/a/page.htm");
  // Par is the paragraph that gets the caret. The three places are an empty document, a table cell
  // and the second paragraph of a footnote; the last is also the one where downloads aren't
  // allowed, so its outline lacks the star of the picture.
  const struct {
    const char *Rtf, *Outline;
    int Par;
    bool Allowed;
  } places[] = {
      {"\\par", "T¶lien*|/fin¶", 0, true},
      {"\\trowd\\cellx3000\\intbl\\cell\\row\\pard\\par", "T¶lien*¶fin|/¶", 0, true},
      {"{\\chftn}{\\footnote{\\chftn}\\par\\par}\\par", "*¶*¶T¶lien|/fin¶", 2, false},
  };
  for (const auto& [rtf, outline, par, allowed] : places) {
    TNetwork network(allowed);
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    doc.LoadBytes("{\\rtf1 " + std::string(rtf) + "}");
    const std::string before = Outline(doc);
    doc.Caret = {par, 0};
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::Html, .Data = data}));
    EXPECT_EQ(Outline(doc), outline);
    EXPECT_EQ(network.Questions, allowed ? 0 : 1);
    // With permission one single request goes out, for the sharpest source, and nobody is asked.
    // Without it there is one question and no request.
    EXPECT_EQ(network.Requests,
              allowed ? std::vector<std::u16string>{u"http://127.0.0.1/a/g.png"} : std::vector<std::u16string>());
    // The whole document is searched and not just the main text, because in the third place the
    // link lies in the footnote.
    const THyperlink link =
        ParseHyperlinkField(doc.CollectFields(doc.GetDocumentRange(), fkField, ftHyperlink)[0]->Code);
    EXPECT_EQ(link.Target + u"#" + link.Anchor, u"http://127.0.0.1/b.htm#c");
    // A single undo has to bring back the earlier outline, which shows that text, table, link and
    // picture were inserted as one step.
    doc.Undo();
    EXPECT_EQ(Outline(doc), before);
  }
}

}  // namespace

TEST(HtmlReader, LinksWithinWhatWasCopiedStayInTheDocument) {
  // The href is left open, so that each case can add its anchor and close the tag.
  const std::string page = "<p id=note>1</p><a href='http://a.fr/p.html#";
  // The page itself was copied with another fragment, which must not keep its address from
  // matching. "note" is among what was copied, so the link loses its target and becomes internal.
  // "ailleurs" isn't, so the address stays. The first pair spells out the type, and the second
  // takes it over.
  for (const auto& [anchor, target] : {std::pair{"note", u""}, {"ailleurs", u"http://a.fr/p.html"}}) {
    const std::unique_ptr<TDoc> doc = Read(page + anchor + "'>x</a>", "http://a.fr/p.html#haut");
    const TField& field = *doc->CollectFields(doc->GetDocumentRange(), fkField, ftHyperlink)[0];
    EXPECT_EQ(ParseHyperlinkField(field.Code).Target, target) << anchor;
    EXPECT_EQ(ParseHyperlinkField(field.Code).Anchor, Utf8ToWide(anchor));
  }
}

TEST(HtmlReader, TakesFromTheStylesOfTheDocumentWhatPagesDoNotSay) {
  TDoc target;
  target.StateFlags.set(sfEndWithParMark);
  // Widow control comes from Normal and keep with next from heading 1. The page mentions neither,
  // so finding them after the paste shows that the styles of the receiving document were used.
  target.LoadBytes("{\\rtf1{\\stylesheet{\\widctlpar\\fs24 Normal;}{\\s1\\sbasedon0\\keepn heading 1;}}\\par}");
  TAutoList* list = target.NewAutoList();
  // The 0 marks the place for the number of level 0 and the stop is literal, which gives "1. " for
  // the first heading.
  list->Levels[0].NumberText = {0, u'.'};
  TStyle& heading = *target.Styles[target.Styles.IndexOfId(siHeading1)];
  // The list is tied to the style and not to a paragraph, so the pasted heading is numbered only
  // if it really takes that style.
  heading.ParFormat.Set(ppList, static_cast<int32_t>(list->Handle()));
  heading.ParFormat.Set(ppListLevel, 0);
  const std::string page = "<h1>Titre</h1><p>texte</p><blockquote><p>cité</p></blockquote><p>suite</p>";
  ASSERT_TRUE(Paste(target, {.Source = TPasteData::Html, .Data = OnClipboard(page)}));
  target.PaginateAll();
  EXPECT_EQ(target.Pars[0]->GetListNumberText(), u"1. ");
  EXPECT_EQ(target.Pars[0]->Format[ppKeepWithNext], 1);
  EXPECT_EQ(target.Pars[1]->Format[ppWidowControl], 1);
  // The blockquote indents by 600 twips, which is 40 pixels, and the paragraph after it must be
  // back at the margin.
  EXPECT_EQ(target.Pars[2]->Format[ppLeftIndent], 600);
  EXPECT_EQ(target.Pars[3]->Format[ppLeftIndent], 0);
}
