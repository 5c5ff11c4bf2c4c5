// What DOCX files become.
#include <gtest/gtest.h>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/Pictures.h"
#include "editing/Actions.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/files/Backups.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/JPEG.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/streams/CompoundFile.h"
#include "foundation/text/Text.h"
#include "tests/formats/Outline.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/Packages.h"

namespace {

using std::string;

string R(const string& text) { return "<w:r><w:t xml:space='preserve'>" + text + "</w:t></w:r>"; }
string P(const string& content, const string& props = {}) {
  return "<w:p><w:pPr>" + props + "</w:pPr>" + content + "</w:p>";
}
string In(const string& name, const string& content) { return "<" + name + ">" + content + "</" + name + ">"; }
string Cell(const string& content, const string& props = {}) { return In("w:tc", In("w:tcPr", props) + content); }
string Table(const string& cells) { return In("w:tbl", In("w:tr", cells)); }
string Box(const string& text) { return In("w:txbxContent", P(R(text))); }
string Char(const string& type) { return "<w:r><w:fldChar w:fldCharType='" + type + "'/></w:r>"; }
string Code(const string& code) {
  return Char("begin") + "<w:r><w:instrText xml:space='preserve'>" + code + "</w:instrText></w:r>";
}
string Control(const string& kind) {
  return "<w:r><w:fldChar w:fldCharType='begin'><w:ffData>" + kind +
         "</w:ffData></w:fldChar><w:instrText>FORMCHECKBOX</w:instrText></w:r>" + Char("end");
}
string ContentControl(const string& props, const string& text) {
  return In("w:sdt", In("w:sdtPr", props) + In("w:sdtContent", P(R(text))));
}
string Alternatives(const string& choice, const string& fallback) {
  return In("mc:AlternateContent", In("mc:Choice", choice) + In("mc:Fallback", fallback));
}

const TEntries Notes = {{"word/footnotes.xml", "<w:footnotes><w:footnote w:id='2'>" +
                                                   P("<w:r><w:footnoteRef/></w:r>" + R("note")) +
                                                   "</w:footnote></w:footnotes>"}};

// All that other programs have and we don't.
const string Crowded =
    ContentControl("<w:alias w:val='x'/>", "control") +
    P(In("w:ins", R("inserted")) + In("w:del", "<w:r><w:tab/><w:delText>deleted</w:delText></w:r>") +
      In("w:moveFrom", R("moved"))) +
    P(In("w:moveTo", R("moved"))) + Table(Cell(Table(Cell(P(R("nested")))) + P(R("cell")))) +
    P(R("before") + In("w:r", In("w:pict", In("v:rect", In("v:textbox", Box("boxed") + Box(""))))) + R("after")) +
    P(In("w:r", Alternatives(In("w:drawing", In("wp:anchor", In("wpg:wgp", In("wps:txbx", Box("one")) +
                                                                               In("wps:txbx", Box("two"))))),
                             In("w:pict", In("v:group", In("v:textbox", Box("one")) + In("v:textbox", Box("two"))))))) +
    Alternatives(P(R("either")), P(R("either")));

struct TCase {
  const char* Name;
  string Body, Expected;
  bool Lost = false;
};

class DocxReading : public testing::TestWithParam<TCase> {};

TEST_P(DocxReading, Gives) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(GetParam().Body, Notes), dfDOCX));
  EXPECT_EQ(Outline(doc), GetParam().Expected);
  EXPECT_EQ(doc.LostContent, GetParam().Lost);
}

const TCase cases[] = {
    {"APlainLetter",
     "<w:p w:rsidR='01'><w:proofErr w:type='spellStart'/>" + R("Chère ") +
         "<w:r><w:t> amie </w:t><w:cr/><w:tab/></w:r></w:p>",
     "Chère amie{line}{tab}¶"},
    {"EachLivingWordOnce", Crowded, "control¶inserted¶moved¶nested¶cell{cell}{row}boxed¶beforeafter¶one¶two¶¶either¶",
     true},
    {"OnlyControlsThatFormsOrDataNeedAreMissed",
     ContentControl("<w:docPartObj><w:docPartGallery w:val='Table of Contents'/></w:docPartObj>", "contents") +
         ContentControl("<w:dataBinding w:xpath='/ns1:coreProperties[1]/ns0:title[1]'/><w:text/>", "title"),
     "contents¶title¶"},
    {"ControlsWithData", ContentControl("<w:dataBinding w:xpath='/ns0:order[1]'/><w:text/>", "7"), "7¶", true},
    {"Ruby", P(In("w:r", In("w:ruby", In("w:rt", R("above")) + In("w:rubyBase", R("base"))))), "base (above)¶", true},
    {"Equations",
     P("<m:oMath><m:r><m:t>x=</m:t></m:r><m:f><m:num><m:r><m:t>a+b</m:t></m:r></m:num><m:den><m:r><m:t>2</m:t></m:r>"
       "</m:den></m:f><m:rad><m:radPr/><m:deg/><m:e><m:r><m:t>c</m:t></m:r></m:e></m:rad><m:d><m:dPr><m:begChr "
       "m:val='['/>"
       "</m:dPr><m:e><m:sSup><m:e><m:r><m:t>y</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup></"
       "m:e><m:e>"
       "<m:r><m:t>z</m:t></m:r></m:e></m:d></m:oMath>" +
       R(" b")),
     "x=((a+b)/2)(√c)[y2|z) b¶", true},
    {"FormulasOfOtherShapes",
     P("<m:oMath><m:bar><m:barPr><m:pos m:val='top'/></m:barPr><m:e><m:r><m:t>T</m:t></m:r></m:e></m:bar><m:r><w:br/>"
       "</m:r><m:d><m:e><m:f><m:fPr><m:type m:val='noBar'/></m:fPr><m:num><m:r><m:t>n</m:t></m:r></m:num><m:den><m:r>"
       "<m:t>k</m:t></m:r></m:den></m:f></m:e></m:d><w:del><m:r><m:t>x</m:t></m:r></w:del><m:eqArr><m:e>"
       "<m:r><m:t>&amp;=1#2</m:t></m:r></m:e></m:eqArr></m:oMath>"),
     "T\u0305{line}(n; k)(=1\u20032)¶", true},
    {"HiddenText", P("<w:r><w:rPr><w:vanish/></w:rPr><w:t>a</w:t></w:r>"), "a¶", true},
    {"ADeletedMarkJoinsParagraphs", P(R("a"), "<w:rPr><w:del/></w:rPr>") + P(R("b")), "ab¶", true},
    {"SectionsOnce", P(R("a"), "<w:sectPr/>") + P(R("b")) + "<w:sectPr/>", "a{section}b¶"},
    {"NoPageEndsInACell", Table(Cell(P("<w:r><w:br w:type='page'/></w:r>"))) + P(""), "{line}{cell}{row}¶"},
    {"ACellOutsideOfARow", In("w:tbl", Cell(P(R("a")))) + P(R("b")), "a¶b¶"},
    {"Fields",
     P(Code("TITLE") + Char("separate") + R("a") + Char("end") + Char("end") + "<w:fldSimple w:instr='AUTHOR'/>"),
     "{field}a{/field}{field} {/field}¶"},
    {"AnUnknownFieldLeavesItsResult", P(Code("NOBODY") + Char("separate") + R("a") + Char("end")), "a¶", true},
    {"AFieldInAnInstruction",
     P(Code("IF ") + Code("PAGE") + Char("separate") + R("1") + Char("end") + Char("separate") + R("a") + Char("end")),
     "{field}a{/field}¶"},
    {"AnInstructionWithoutEnd", P(Code("PAGE")) + P(R("a")), "¶a¶", true},
    {"TheControlsOfAFormShowWhatWasChosen",
     P(Control("<w:ddList><w:result w:val='1'/><w:listEntry w:val='a'/><w:listEntry w:val='b'/></w:ddList>") +
       Control("<w:checkBox><w:default w:val='0'/><w:checked/></w:checkBox>")),
     "b☒¶", true},
    {"ABookmarkGoesWithTheTextThatWasDeletedInIt",
     P("<w:bookmarkStart w:id='1' w:name='x'/>" + In("w:del", "<w:r><w:delText>a</w:delText></w:r>") +
       "<w:bookmarkEnd w:id='1'/><w:bookmarkStart w:id='2' w:name='y'/>" + R("b") + "<w:bookmarkEnd w:id='2'/>"),
     "{bookmark}b{/bookmark}¶", true},
    {"ABookmarkThatBeginsWithDeletedTextHoldsTheRest",
     P(In("w:del", "<w:bookmarkStart w:id='1' w:name='x'/><w:r><w:delText>a</w:delText></w:r>") + In("w:ins", R("b")) +
       "<w:bookmarkEnd w:id='1'/>" +
       In("w:del",
          "<w:bookmarkStart w:id='2' w:name='y'/><w:r><w:delText>c</w:delText></w:r><w:bookmarkEnd w:id='2'/>")),
     "{bookmark}b{/bookmark}¶", true},
    {"WhatIsWrittenInThePlaceOfDeletedTextTakesItsBookmark",
     P("<w:bookmarkStart w:id='1' w:name='x'/>" + In("w:del", "<w:r><w:delText>a</w:delText></w:r>") +
       "<w:bookmarkEnd w:id='1'/>" + In("w:ins", R("b")) + In("w:ins", R("c")) + R("d") + In("w:ins", R("e")) +
       In("w:del",
          "<w:bookmarkStart w:id='2' w:name='y'/><w:r><w:delText>f</w:delText></w:r><w:bookmarkEnd w:id='2'/>")),
     "{bookmark}bc{/bookmark}d{bookmark}e{/bookmark}¶", true},
    {"ABookmarkEndsBehindItsParagraph",
     P("<w:bookmarkStart w:id='1' w:name='x'/>" + R("a")) + P("<w:bookmarkEnd w:id='1'/>" + R("b")),
     "{bookmark}a¶{/bookmark}b¶"},
    {"Notes",
     P("<w:r><w:footnoteReference w:id='2'/><w:footnoteReference w:customMarkFollows='1' w:id='9'/><w:t>*</w:t></w:r>"),
     "{noteref}{notemark}{/noteref}{noteref}*{/noteref}¶{note}{notemark}{notemark}{/notemark}note¶{/note}{note} "
     "¶{/note}"},
    {"ADropCap", P(R("L"), "<w:framePr w:dropCap='drop' w:lines='3'/>") + P(R("a")), "{dropcap}L{/dropcap}a¶"},
};
INSTANTIATE_TEST_SUITE_P(Docx, DocxReading, testing::ValuesIn(cases), [](const auto& info) { return info.param.Name; });

TEST(DocxReader, PropertiesStylesAndLists) {
  const TEntries parts = {
      {"word/styles.xml",
       "<w:styles><w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val='22'/></w:rPr></w:rPrDefault></w:docDefaults>"
       "<w:style w:styleId='A'><w:name w:val='A'/><w:basedOn w:val='B'/><w:pPr><w:numPr><w:numId w:val='1'/></w:numPr>"
       "<w:tabs><w:tab w:val='left' w:pos='720'/><w:tab w:val='end' w:pos='900'/></w:tabs></w:pPr></w:style>"
       "<w:style w:styleId='B'><w:name w:val='B'/><w:aliases w:val='x,y'/><w:basedOn w:val='A'/></w:style></w:styles>"},
      {"word/numbering.xml",
       "<w:numbering><w:abstractNum w:abstractNumId='0'><w:lvl w:ilvl='0'><w:start w:val='1'/><w:lvlText "
       "w:val='%1.%2)'/></w:lvl></w:abstractNum>"
       "<w:num w:numId='1'><w:abstractNumId w:val='0'/></w:num><w:num w:numId='2'><w:abstractNumId w:val='0'/>"
       "<w:lvlOverride w:ilvl='0'><w:startOverride w:val='7'/></w:lvlOverride></w:num></w:numbering>"}};
  const string styled = "<w:pStyle w:val='A'/>";
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx(P("<w:r><w:rPr><w:position w:val='-5'/><w:sz w:val='3277'/></w:rPr><w:t>a</w:t></w:r>",
                               "<w:ind w:start='50' w:firstLine='200' w:hanging='300'/><w:jc w:val='end'/>") +
                                 P("", styled + "<w:tabs><w:tab w:val='clear' w:pos='720'/></w:tabs>") +
                                 P("", styled + "<w:numPr><w:numId w:val='2'/></w:numPr>") +
                                 P("", styled + "<w:numPr><w:numId w:val='0'/></w:numPr><w:jc w:val='distribute'/>") +
                                 P("<w:fldSimple w:instr='STYLEREF Y'><w:r><w:t>b</w:t></w:r></w:fldSimple>"),
                             parts),
                    dfDOCX));
  EXPECT_EQ(doc.Pars[0]->Format[ppFirstIndent], -300);
  EXPECT_EQ(doc.Pars[0]->Format[ppLeftIndent], 50);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paRight);
  EXPECT_EQ(doc.Pars[3]->Format[ppAlignment], paJustify);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpOffset], -2);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], 22);
  const TTabTable& tabs = TabManager->GetTable(doc.Pars[1]->Format[ppTabs]);
  ASSERT_EQ(tabs.Count(), 1);
  EXPECT_EQ(tabs[0], (TTabStop{900, tkRight}));
  EXPECT_TRUE(doc.Pars[1]->GetListNumberText().starts_with(u"1.1)"));
  EXPECT_TRUE(doc.Pars[2]->GetListNumberText().starts_with(u"7.7)"));
  EXPECT_EQ(doc.Pars[3]->GetList(), nullptr);
  EXPECT_EQ(doc.FieldObjects[0]->Code, u"STYLEREF B");
}

TEST(DocxReader, TheInstancesOfAListCountTogetherUntilOneStatesItsStart) {
  const auto start = [](int level, const string& number) {
    return "<w:lvlOverride w:ilvl='" + std::to_string(level) + "'><w:startOverride w:val='" + number +
           "'/></w:lvlOverride>";
  };
  const auto instance = [](const string& id, const string& changes, const string& definition = "5") {
    return "<w:num w:numId='" + id + "'><w:abstractNumId w:val='" + definition + "'/>" + changes + "</w:num>";
  };
  const TEntries parts = {
      {"word/styles.xml",
       "<w:styles><w:style w:type='numbering' w:styleId='L'><w:pPr><w:numPr><w:numId w:val='1'/></w:numPr></w:pPr>"
       "</w:style></w:styles>"},
      {"word/numbering.xml",
       "<w:numbering><w:abstractNum w:abstractNumId='5'><w:lvl w:ilvl='0'><w:start w:val='1'/><w:lvlText "
       "w:val='%1'/></w:lvl>"
       "<w:lvl w:ilvl='1'><w:start w:val='1'/><w:lvlText w:val='%1.%2'/></w:lvl></w:abstractNum>"
       "<w:abstractNum w:abstractNumId='6'><w:numStyleLink w:val='L'/></w:abstractNum>" +
           instance("1", "") + instance("2", "") + instance("3", start(0, "1")) + instance("4", start(1, "7")) +
           "<w:abstractNum w:abstractNumId='7'><w:lvl w:ilvl='0'><w:lvlText w:val='%1'/></w:lvl></w:abstractNum>" +
           instance("5",
                    "<w:lvlOverride w:ilvl='0'><w:lvl w:ilvl='0'><w:start w:val='1'/><w:numFmt w:val='upperLetter'/>"
                    "<w:lvlText w:val='%1)'/></w:lvl></w:lvlOverride>") +
           instance("6", "", "6") + instance("7", "", "7") + "</w:numbering>"}};
  // The cases name the instance and the level of each paragraph; 9 is body text.
  const std::pair<string, string> cases[] = {{"10 11 20 21 10 11", "1 1.1 2 2.1 3 3.1"},
                                             {"10 10 30 20 30 10", "1 2 1 2 3 4"},
                                             {"10 10 11 41 41 20", "1 2 2.1 2.7 2.8 3"},
                                             {"10 11 40 41", "1 1.1 2 2.7"},
                                             {"10 11 11 41 41 20 11 10 21", "1 1.1 1.2 1.7 1.8 2 2.1 3 3.1"},
                                             {"10 60 10", "1 2 3"},
                                             {"10 10 50 11 10 10", "1 2 C) 3.1 4 5"},
                                             {"70 70", "0 1"},
                                             {"10 19 11", "1 1.1"}};
  for (const auto& [pars, numbers] : cases) {
    string body;
    for (size_t i = 0; i < pars.size(); i += 3) {
      body +=
          P("", string("<w:numPr><w:ilvl w:val='") + pars[i + 1] + "'/><w:numId w:val='" + pars[i] + "'/></w:numPr>");
    }
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(body, parts), dfDOCX));
    string shown;
    for (int i = 0; i < doc.Pars.Count(); i++) shown += WideToUtf8(doc.Pars[i]->GetListNumberText());
    EXPECT_EQ(shown, numbers + " ") << pars;
  }
}

TEST(DocxReader, ALevelOfAListMayRestartAfterAnotherThanTheOneAboveIt) {
  const TEntries parts = {{"word/numbering.xml",
                           "<w:numbering><w:abstractNum w:abstractNumId='5'><w:lvl w:ilvl='0'><w:start "
                           "w:val='1'/><w:lvlText w:val='%1'/></w:lvl>"
                           "<w:lvl w:ilvl='1'><w:start w:val='1'/><w:lvlText w:val='%1.%2'/></w:lvl>"
                           "<w:lvl w:ilvl='2'><w:lvlRestart w:val='1'/><w:start w:val='1'/><w:lvlText "
                           "w:val='%1-%3'/></w:lvl></w:abstractNum>"
                           "<w:num w:numId='1'><w:abstractNumId w:val='5'/></w:num></w:numbering>"}};
  string body;
  for (const char level : string("01221202"))
    body += P("", string("<w:numPr><w:ilvl w:val='") + level + "'/><w:numId w:val='1'/></w:numPr>");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(body, parts), dfDOCX));
  for (const int format : {dfDOCX, dfDOC, dfRTF}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(TDocFormat(format)), format));
    string shown;
    for (int i = 0; i < again.Pars.Count(); i++) shown += WideToUtf8(again.Pars[i]->GetListNumberText());
    EXPECT_EQ(shown, "1 1.1 1-1 1-2 1.2 1-3 2 2-1 ") << format;
  }
}

TEST(DocxReader, ALevelMayNameItsStyleInsteadOfTheOtherWayRound) {
  const auto style = [](const string& name, const string& base, const string& list) {
    return "<w:style w:type='paragraph' w:styleId='" + name + "'><w:name w:val='" + name + "'/><w:basedOn w:val='" +
           base + "'/><w:pPr>" + list + "</w:pPr></w:style>";
  };
  const string list = "<w:numPr><w:numId w:val='1'/></w:numPr>";
  const TEntries parts = {
      {"word/styles.xml",
       In("w:styles", style("A", "", list) + style("B", "A", "") + style("C", "", list) + style("D", "C", ""))},
      {"word/numbering.xml",
       "<w:numbering><w:abstractNum w:abstractNumId='5'><w:lvl w:ilvl='0'><w:pStyle w:val='A'/><w:start "
       "w:val='1'/><w:lvlText w:val='%1'/>"
       "</w:lvl><w:lvl w:ilvl='1'><w:pStyle w:val='B'/><w:start w:val='1'/><w:lvlText w:val='%1.%2'/></w:lvl>"
       "<w:lvl w:ilvl='2'><w:pStyle w:val='C'/><w:start w:val='1'/><w:lvlText "
       "w:val='%1.%2.%3'/></w:lvl></w:abstractNum>"
       "<w:num w:numId='1'><w:abstractNumId w:val='5'/></w:num></w:numbering>"}};
  string body;
  for (const char* name : {"A", "B", "C", "D", "A"}) body += P("", "<w:pStyle w:val='" + string(name) + "'/>");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(body, parts), dfDOCX));
  string shown;
  for (int i = 0; i < doc.Pars.Count(); i++) shown += WideToUtf8(doc.Pars[i]->GetListNumberText());
  EXPECT_EQ(shown, "1 1.1 1.1.1 1.1.2 2 ");
}

TEST(DocxReader, TablesWithStylesAndWithoutMeasure) {
  const TEntries styles = {
      {"word/styles.xml",
       "<w:styles><w:style w:type='table' w:styleId='T'><w:basedOn w:val='T'/><w:tblStylePr w:type='firstRow'>"
       "<w:tcPr><w:shd w:fill='FF0000'/></w:tcPr></w:tblStylePr></w:style></w:styles>"}};
  string many;
  for (int i = 1; i <= 64; i++) many += Cell(P(R(std::to_string(i))), "<w:gridSpan w:val='2000000000'/>");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl",
                                        "<w:tblPr><w:tblStyle w:val='T'/></w:tblPr><w:tblGrid><w:gridCol "
                                        "w:w='1000'/><w:gridCol w:w='2000'/></w:tblGrid>" +
                                            In("w:tr", "<w:trPr><w:cnfStyle w:val='1000'/></w:trPr>" +
                                                           Cell(P(""), "<w:gridSpan w:val='2'/>")) +
                                            In("w:tr", many)),
                                     styles),
                            dfDOCX));
  const TTableRow& row = *doc.GetTableRow(0);
  EXPECT_EQ(row.CellRight(0) - row.LeftEdge, 3000);
  EXPECT_EQ(row.CellPadding, (std::array<int32_t, 4>{108, 0, 108, 0}));  // as nothing else is said
  EXPECT_EQ(row.Cells[0].Shading, 0x0000FF);
  EXPECT_EQ(doc.GetTableRow(2)->Cells[0].Shading, AutoColor);
  EXPECT_TRUE(Outline(doc).ends_with("62{cell}63¶64{cell}{row}¶"));
}

TEST(DocxReader, DeletedCellsLeaveNoGap) {
  const string deleted = Cell(P(R("x")), "<w:cellDel/>"), wide = "<w:gridSpan w:val='2'/>";
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx(In("w:tbl",
                                "<w:tblGrid><w:gridCol w:w='1000'/><w:gridCol w:w='2000'/><w:gridCol w:w='3000'/>"
                                "</w:tblGrid>" +
                                    In("w:tr", Cell(P(R("a")), wide) + Cell(P(R("b")))) +
                                    In("w:tr", Cell(P(R("c"))) + deleted + Cell(P(R("d")))) + In("w:tr", deleted))),
                    dfDOCX));
  EXPECT_EQ(Outline(doc), "a{cell}b{cell}{row}c{cell}d{cell}{row}¶");
  for (const int par : {0, 3}) {
    const TTableRow& row = *doc.GetTableRow(par);
    EXPECT_EQ(row.CellRight(0) - row.LeftEdge, 1000);
    EXPECT_EQ(row.CellRight(1) - row.LeftEdge, 4000);
  }
}

TEST(DocxReader, WhatIsWrittenBehindAClosingTableLooksLikeTheText) {
  const TEntries styles = {{"word/styles.xml",
                            "<w:styles><w:style w:type='paragraph' w:default='1' w:styleId='N'><w:name w:val='Normal'/>"
                            "<w:rPr><w:sz w:val='30'/></w:rPr></w:style></w:styles>"}};
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl", In("w:tr", Cell(P(R("a"))))), styles), dfDOCX));
  EXPECT_EQ(Outline(doc), "a{cell}{row}¶");
  EXPECT_EQ(doc.GetCharFormatAt({2, 0})[cpSize], 30);
}

TEST(DocxReader, ATableSaysWhichPlacesHaveFormatsOfTheirOwn) {
  const auto shaded = [](const string& place, const string& color) {
    return "<w:tblStylePr w:type='" + place + "'><w:tcPr><w:shd w:fill='" + color + "'/></w:tcPr></w:tblStylePr>";
  };
  const TEntries styles = {{"word/styles.xml", "<w:styles><w:style w:type='table' w:styleId='T'>" +
                                                   shaded("firstRow", "000001") + shaded("firstCol", "000002") +
                                                   shaded("band1Horz", "000003") + shaded("nwCell", "000004") +
                                                   shaded("lastRow", "000005") + "</w:style></w:styles>"}};
  const string cells = Cell(P("")) + Cell(P("")), row = In("w:tr", cells);
  const auto shades = [&](const string& look, const string& first) {
    TDoc doc;
    EXPECT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl", "<w:tblPr><w:tblStyle w:val='T'/><w:tblLook " + look +
                                                       "/></w:tblPr>" + first + first + row + row),
                                       styles),
                              dfDOCX));
    string text;
    for (int par = 0; par < doc.Pars.Count(); par++) {
      if (!doc.Pars[par]->EndsWithMark(scRowEnd)) continue;
      for (const TTableCell& cell : doc.GetTableRow(par)->Cells)
        text += std::to_string(std::max(0, cell.Shading >> 16));
      text += " ";
    }
    return text;
  };
  EXPECT_EQ(shades("w:firstRow='1' w:firstColumn='1' w:noVBand='1'", row), "41 23 20 23 ");
  EXPECT_EQ(shades("w:val='0640'", row), "00 00 00 55 ");
  const string header = In("w:tr", In("w:trPr", "<w:tblHeader/>") + cells);
  EXPECT_EQ(shades("w:firstRow='1' w:noVBand='1'", header), "11 11 33 00 ");
}

TEST(DocxReader, AStyleHoldsOverThatOfItsTableWhereItSaysMoreThanTheDefaults) {
  const TEntries styles = {
      {"word/styles.xml",
       "<w:styles><w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val='20'/></w:rPr></w:rPrDefault></w:docDefaults>"
       "<w:style w:styleId='A' w:default='1'><w:rPr><w:sz w:val='20'/></w:rPr></w:style>"
       "<w:style w:styleId='B'><w:rPr><w:sz w:val='40'/></w:rPr></w:style>"
       "<w:style w:type='table' w:styleId='T'><w:rPr><w:sz w:val='30'/></w:rPr></w:style></w:styles>"}};
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx(In("w:tbl", "<w:tblPr><w:tblStyle w:val='T'/></w:tblPr>" +
                                             In("w:tr", Cell(P(R("a"))) + Cell(P(R("b"), "<w:pStyle w:val='B'/>")))),
                             styles),
                    dfDOCX));
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], 30);
  EXPECT_EQ(doc.Pars[1]->GetPlainFormat(1)[cpSize], 40);
}

TEST(DocxReader, LinesWithinARowAreNotThoseRoundIt) {
  const TEntries styles = {
      {"word/styles.xml",
       "<w:styles><w:style w:type='table' w:styleId='T'><w:tblStylePr w:type='firstRow'><w:tcPr><w:tcBorders>"
       "<w:left w:val='single' w:sz='8'/><w:right w:val='single' w:sz='8'/><w:insideV w:val='single' "
       "w:sz='24'/></w:tcBorders></w:tcPr>"
       "</w:tblStylePr></w:style></w:styles>"}};
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl",
                                        "<w:tblPr><w:tblStyle w:val='T'/><w:tblLook w:firstRow='1'/></w:tblPr>"
                                        "<w:tblGrid><w:gridCol w:w='900'/><w:gridCol w:w='900'/></w:tblGrid>" +
                                            In("w:tr", Cell(P("")) + Cell(P("")))),
                                     styles),
                            dfDOCX));
  const std::vector<TTableCell>& cells = doc.GetTableRow(0)->Cells;
  EXPECT_EQ(cells[0].Borders[sideLeft].Width, 20);
  EXPECT_EQ(cells[0].Borders[sideRight].Width, 60);
  EXPECT_EQ(cells[1].Borders[sideLeft].Width, 60);
  EXPECT_EQ(cells[1].Borders[sideRight].Width, 20);
}

TEST(DocxReader, ATableWithoutRealWidthsFillsTheLine) {
  for (const char* width : {"", " w:w='0'", " w:w='100'"}) {
    TDoc doc;
    const string column = string("<w:gridCol") + width + "/>";
    const string table = "<w:tblGrid>" + column + column + "</w:tblGrid>" + In("w:tr", Cell(P("")) + Cell(P("")));
    const string touching = "<w:tblGrid><w:gridCol w:w='900'/></w:tblGrid>" + In("w:tr", Cell(P("")));
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl", table) + In("w:tbl", touching)), dfDOCX));
    doc.PaginateAll();
    EXPECT_GT(doc.GetTableRow(0)->CellRight(0), 3000) << width;
    EXPECT_GT(doc.GetTableRow(0)->CellRight(1), 6000) << width;
    EXPECT_LT(doc.GetTableRow(3)->CellRight(0), 1000) << width;
  }
}

TEST(DocxReader, CellsSayHowWideColumnsAreWhereTheirTableDoesNot) {
  const auto cell = [](const string& width, const string& span = "1") {
    return Cell(P(""), "<w:tcW w:w='" + width + "'/><w:gridSpan w:val='" + span + "'/>");
  };
  const string title = In("w:tr", cell("6000' w:type='dxa", "2") + cell("1000' w:type='dxa"));
  const struct {
    string Rows;
    int First, Second;  // how wide
  } cases[] = {
      {In("w:tr", cell("3000' w:type='dxa") + cell("5000' w:type='dxa")), 3000, 5000},
      {In("w:tr", cell("30%' w:type='pct") + cell("3500' w:type='pct")), 3000, 7000},
      {In("w:tr", cell("2500' w:type='dxa") + cell("0' w:type='auto") + cell("0' w:type='auto")) + title, 2500, 3500}};
  for (const auto& [rows, first, second] : cases) {
    TDoc doc;
    const string page = "<w:sectPr><w:pgSz w:w='12000' w:h='16000'/><w:pgMar w:left='1000' w:right='1000'/></w:sectPr>";
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(In("w:tbl", rows) + P("") + page), dfDOCX));
    doc.PaginateAll();
    const TRowFormat& row = *doc.GetTableRow(0);
    EXPECT_NEAR(row.CellRight(0) - row.CellLeft(0), first, 30) << rows;
    EXPECT_NEAR(row.CellRight(1) - row.CellLeft(1), second, 30) << rows;
  }
}

TEST(DocxReader, OlderRulesStayWithTheDocument) {
  const string settings = "<w:settings><w:compat><w:compatSetting w:name='compatibilityMode' w:val='";
  const string text =
      In("w:tbl",
         "<w:tblPr><w:tblInd w:w='500' w:type='dxa'/><w:tblCellMar><w:left w:w='100' "
         "w:type='dxa'/></w:tblCellMar></w:tblPr>" +
             In("w:tr", Cell(P("")))) +
      P(R("a") + "<w:r><w:tab/></w:r>" + R("12"), "<w:tabs><w:tab w:val='left' w:pos='9500'/></w:tabs>") +
      "<w:sectPr><w:pgSz w:w='11906' w:h='16838'/><w:pgMar w:left='1417' w:right='1417'/></w:sectPr>";
  for (const auto& [mode, leftEdge, onOneLine] : {std::tuple{"14", 400, true}, {"15", 500, false}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(text, {{"word/settings.xml", settings + mode + "'/></w:compat></w:settings>"}}),
                              dfDOCX));
    const auto check = [&](TDoc& read, const char* format) {
      read.PaginateAll();
      EXPECT_EQ(read.GetTableRow(0)->LeftEdge, leftEdge) << mode << format;
      EXPECT_EQ(read.Pars[2]->GetLineCount() == 1, onOneLine) << mode << format;
    };
    check(doc, "");
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
    check(again, " again");
  }
}

TEST(DocxReader, VariablesThatFieldsShowStay) {
  const string text = P("<w:fldSimple w:instr='DOCVARIABLE &quot;Le service&quot;'>" + R("?") + "</w:fldSimple>");
  const string variables = "<w:docVar w:name='autre' w:val='x'/><w:docVar w:name='le service' w:val='Voirie'/>";
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(
      MakeDocx(text, {{"word/settings.xml", "<w:settings>" + In("w:docVars", variables) + "</w:settings>"}}), dfDOCX));
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  TEntries saved = Unzipped(again.WriteBytes(dfDOCX));
  EXPECT_NE(saved["word/settings.xml"].find("<w:docVar w:name=\"Le service\" w:val=\"Voirie\""), string::npos)
      << saved["word/settings.xml"];
  EXPECT_EQ(saved["word/document.xml"].find("Voirie"), string::npos);
}

TEST(DocxReader, OthersFindThePropertiesThatFieldsShow) {
  const auto field = [](const string& name, const string& result) {
    return P("<w:fldSimple w:instr='DOCPROPERTY &quot;" + name + "&quot; \\* MERGEFORMAT'>" + R(result) +
             "</w:fldSimple>");
  };
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(field("Mon client", "Durand") + field("Title", "Bail")), dfDOCX));
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
  const string saved = Unzipped(again.WriteBytes(dfDOCX))["docProps/custom.xml"];
  EXPECT_NE(saved.find("name=\"Mon client\"><vt:lpwstr>Durand</vt:lpwstr>"), string::npos) << saved;
  EXPECT_EQ(saved.find("Title"), string::npos) << saved;
}

// What the fields in the header show on each page.
string ShownInHeader(TDoc& doc) {
  doc.PaginateAll();
  string shown;
  for (int page = 1; page <= doc.PageCount(); page++) {
    for (int i = 0; i < doc.FieldObjects.Count(); i++) {
      TField& field = *doc.FieldObjects[i];
      if (!field.IsField(ftStyleRef)) continue;
      const auto result = ComputeFieldResult(doc, field, {.Page = page, .InHeader = true});
      shown += (result ? WideToUtf8(result->Text) : "-") + (FindFieldFlaw(doc, field) == flLeadsNowhere ? "!" : " ");
    }
  }
  return shown;
}

TEST(DocxReader, RunningHeadsFollowTheWordsOfACharacterStyle) {
  const auto word = [](const string& text) {
    return "<w:r><w:rPr><w:rStyle w:val='C'/></w:rPr><w:t>" + text + "</w:t></w:r>";
  };
  const auto field = [](const string& options) {
    return "<w:fldSimple w:instr='STYLEREF \"Mot clé\"" + options + "'>" + R("?") + "</w:fldSimple>";
  };
  const string next = "<w:r><w:br w:type='page'/></w:r>",
               section = "<w:sectPr><w:headerReference w:type='default' r:id='h'/></w:sectPr>";
  const string text = P(word("ab") + word("ri") + R(", lieu")) + P(R("voir ") + word("bac") + next + R("encore bac")) +
                      P(word("cale") + R(" et ") + word("dais") + next) + P(R("rien"));
  const string halves =  // as Word makes styles, if nobody says otherwise
      "<w:style w:type='paragraph' w:styleId='P'><w:name w:val='Mot clé'/><w:link w:val='C'/></w:style>"
      "<w:style w:type='character' w:styleId='C'><w:name w:val='Mot clé Car'/><w:link w:val='P'/></w:style>";
  for (const string& style :
       {string("<w:style w:type='character' w:styleId='C'><w:name w:val='Mot clé'/></w:style>"), halves}) {
    const TEntries parts = {
        {"word/styles.xml", In("w:styles", style)},
        {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='h' Target='h.xml'/></Relationships>"},
        {"word/h.xml", In("w:hdr", P(field("") + field(" \\l")))}};
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(text + section, parts), dfDOCX));
    EXPECT_EQ(ShownInHeader(doc), "abri bac cale dais dais dais ");
    doc.Selection = TFragment{{0, 0}, {0, 4}};
    doc.SelectionChanged();
    doc.Do.TypeText(u"abot");
    for (const TDocFormat format : {dfDOCX, dfRTF, dfDOC}) {
      if (format == dfDOC && style == halves) continue;  // the file has no place for what joins them
      TDoc again;
      ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
      EXPECT_EQ(ShownInHeader(again), "abot bac cale dais dais dais ") << format << style;
    }
    doc.DeleteText({{0, 0}, {3, 0}});
    EXPECT_EQ(ShownInHeader(doc).substr(0, 4), style == halves ? "    " : "-!-!");
    EXPECT_EQ(Unzipped(doc.WriteBytes(dfDOCX))["word/header1.xml"].find("w:fldLock") != string::npos, style != halves);
  }
}

TEST(DocxReader, AnAnswerDoesNotLookLikeItsPlaceholder) {
  const string placeholder = In("w:r", "<w:rPr><w:rStyle w:val='P'/><w:b/></w:rPr><w:t>?</w:t>");
  const TEntries styles = {{"word/styles.xml",
                            "<w:styles><w:style w:type='character' w:styleId='P'><w:name w:val='Placeholder Text'/>"
                            "<w:rPr><w:color w:val='808080'/></w:rPr></w:style></w:styles>"}};
  TDoc form, saved;
  ASSERT_TRUE(form.LoadBytes(
      MakeDocx(P(placeholder + placeholder, "<w:rPr><w:rStyle w:val='P'/><w:color w:val='0000FF'/></w:rPr>"), styles),
      dfDOCX));
  const auto answer = [](TDoc& doc, int32_t offset) {
    const TCharFormat before = doc.Pars[0]->GetPlainFormat(offset + 1);
    doc.Do.ReplaceText(MakeCharFragment(0, offset), u"x");
    const TCharFormat now = doc.Pars[0]->GetPlainFormat(offset + 1);
    EXPECT_EQ(before[cpColor], 0x808080);
    EXPECT_EQ(now[cpColor], 0xFF0000);
    EXPECT_EQ(now[cpBold], 1);
  };
  answer(form, 0);
  const std::string docx = form.WriteBytes(dfDOCX), rtf = form.WriteBytes(dfRTF);
  ASSERT_TRUE(saved.LoadBytes(docx, dfDOCX));
  answer(saved, 1);
  ASSERT_TRUE(saved.LoadBytes(rtf, dfRTF));
  answer(saved, 1);
}

TEST(DocxReader, WhatStoodInAFrameStaysAtItsSide) {
  TDoc doc;
  const string body =
      P(R("1"), "<w:framePr w:xAlign='center'/>") + P(R("2"), "<w:framePr w:w='900' w:xAlign='right'/>");
  const std::string file = MakeDocx(body);
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(file, dfDOCX);
  ASSERT_TRUE(doc.Load(options));
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paLeft);
  EXPECT_EQ(options.Losses.size(), 1u);  // the second one had its place
}

TEST(DocxReader, AFormulaOnItsOwnStandsInTheMiddleOrWhereItSays) {
  const auto formula = [](const string& props) { return In("m:oMathPara", props + In("m:oMath", R("x"))); };
  const string right = "<m:oMathParaPr><m:jc m:val='right'/></m:oMathParaPr>";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(formula("")) + P(formula(right)) + P(R("a") + formula(right))), dfDOCX));
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[1]->Format[ppAlignment], paRight);
  EXPECT_EQ(doc.Pars[2]->Format[ppAlignment], paLeft);
}

TEST(DocxReader, TheBindingIsAPartOfTheMargin) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P("") + "<w:sectPr><w:pgMar w:left='1000' w:gutter='300'/></w:sectPr>"), dfDOCX));
  EXPECT_EQ(doc.Sections[0]->PageSetup.Left, 1300);
}

TEST(DocxReader, ShadingIsTheColourThatItsPatternLooksLike) {
  const std::pair<const char*, TDocColor> shadings[] = {{"w:val='pct25' w:color='auto' w:fill='auto'", 0xBFBFBF},
                                                        {"w:val='solid' w:color='auto' w:fill='auto'", 0x000000},
                                                        {"w:val='pct50' w:color='FF0000' w:fill='0000FF'", 0x7F0080},
                                                        {"w:val='clear' w:color='FF0000' w:fill='0000FF'", 0xFF0000}};
  for (const auto& [shading, color] : shadings) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(R("a"), "<w:shd " + string(shading) + "/>")), dfDOCX));
    EXPECT_EQ(doc.Pars[0]->Format[ppShading], color) << shading;
  }
}

TEST(DocxReader, OnlyAsianLettersTakeTheAsianFont) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P("<w:r><w:rPr><w:rFonts w:eastAsia='Wingdings'/></w:rPr></w:r>"
                                       "<w:r><w:rPr><w:rFonts w:eastAsia='SimSun'/></w:rPr></w:r><w:r><w:rPr><w:rFonts "
                                       "w:ascii='Arial' w:hint='eastAsia'/></w:rPr><w:t>é漢</w:t></w:r>")),
                            dfDOCX));
  EXPECT_EQ(FontManager->FontOf(doc.Pars[0]->GetPlainFormat(1))->Name, u"Arial");
  EXPECT_EQ(FontManager->FontOf(doc.Pars[0]->GetPlainFormat(2))->Name, u"SimSun");
}

TEST(DocxReader, SymbolsHaveTheCodesOfTheirFontsAndTheFirstFontOfAListCounts) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P("<w:r><w:sym w:font='Some Signs' w:char='F0B7'/></w:r><w:r><w:rPr><w:rFonts "
                                       "w:ascii='Wingdings'/></w:rPr><w:t>\uF0FC</w:t></w:r><w:r><w:rPr><w:rFonts "
                                       "w:ascii='verdana;arial'/></w:rPr><w:t>\uF0FC</w:t></w:r>")),
                            dfDOCX));
  EXPECT_TRUE(doc.Pars[0]->GetText().starts_with(u"\u00B7\u00FC\uF0FC"));
  EXPECT_EQ(LowerCaseW(FontManager->FontOf(doc.Pars[0]->GetPlainFormat(3))->Name), u"verdana");
}

TEST(DocxReader, ASectionThatBeginsAPageHasItsOwnHeaders) {
  const string continuous = "<w:sectPr><w:type w:val='continuous'/></w:sectPr>";
  const std::pair<string, int32_t> cases[] = {
      {P("", "<w:sectPr/>") + P("", "<w:pageBreakBefore/>") + continuous, sbNextPage},
      {P(R("a") + "<w:r><w:br w:type='page'/></w:r>", "<w:sectPr/>") + P("") + continuous, sbNextPage},
      {P("", "<w:sectPr/>") + P("") + continuous, sbContinuous}};
  for (const auto& [body, kind] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(body), dfDOCX));
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, kind);
    EXPECT_EQ(Outline(doc).find("{page}"), string::npos);
  }
}

TEST(DocxReader, ADeletedSectionBreakEndsNothing) {
  TDoc doc;
  const string wide = "<w:sectPr><w:pgSz w:w='16838' w:h='11906'/></w:sectPr>";
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(R("a")) + P(R("b"), "<w:rPr><w:del/></w:rPr>" + wide) + P(R("c")) +
                                     "<w:sectPr><w:pgSz w:w='11906' w:h='16838'/></w:sectPr>"),
                            dfDOCX));
  ASSERT_EQ(doc.Sections.size(), 1u);
  EXPECT_EQ(doc.Sections[0]->PageSetup.Width, 11906);
  EXPECT_EQ(Outline(doc), "a¶bc¶");
}

// On lines of 12000 twips, and of a style whose stops are made for narrower ones.
TEST(DocxReader, TabsLeadToTheMiddleAndTheEndsOfTheLine) {
  const auto tab = [](const string& to, const string& from = "margin", const string& leader = "none") {
    return "<w:r><w:ptab w:alignment='" + to + "' w:relativeTo='" + from + "' w:leader='" + leader + "'/></w:r>";
  };
  const string style = "<w:pStyle w:val='Header'/>", indents = "<w:ind w:left='1000' w:right='3000'/>";
  const TTabStop centre{4000, tkCenter, 0}, middle{6000, tkCenter, 0}, right{12000, tkRight, 0};
  const std::pair<string, std::vector<TTabStop>> cases[] = {
      {P(tab("center") + R("b") + tab("right"), style), {middle, right}},
      {P(tab("right", "margin", "dot")), {{12000, tkRight, 1}}},
      {P(tab("left", "indent") + tab("center", "indent") + tab("right", "indent"), indents),
       {{1000, tkLeft, 0}, {5000, tkCenter, 0}, {9000, tkRight, 0}}},
      {P("<w:r><w:tab/></w:r>" + tab("right"), style), {centre, right}},
      {P(R("a") + "<w:r><w:tab/></w:r>" + R("b") + tab("right") + R("c")), {{720, tkLeft, 0}, right}},
      {P("<w:r><w:tab/></w:r>", style), {centre}}};
  const TEntries parts = {
      {"word/styles.xml",
       "<w:styles><w:style w:type='paragraph' w:styleId='Header'><w:name w:val='header'/><w:pPr><w:tabs><w:tab "
       "w:val='center' w:pos='4000'/></w:tabs></w:pPr></w:style></w:styles>"},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='header.xml'/></Relationships>"}};
  const string page = "<w:pgSz w:w='14000' w:h='9000'/><w:pgMar w:left='1000' w:right='1000'/>";
  for (const auto& [par, expected] : cases) {
    TEntries all = parts;
    all["word/header.xml"] = In("w:hdr", par);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(par + In("w:sectPr", "<w:headerReference r:id='1'/>" + page), all), dfDOCX));
    for (const int place : {0, doc.GetStoryEnd(stHeadersFooters)}) {
      const TTabTable& stops = TabManager->GetTable(doc.Pars[place]->Format[ppTabs]);
      EXPECT_EQ(std::vector(stops.begin(), stops.end()), expected) << place << par;
    }
  }
}

// As in Word, where it stands in a frame.
TEST(DocxReader, APageNumberStandsOnTheLineOfTheTextBesideIt) {
  const string number = P(R("7"), "<w:framePr w:vAnchor='text' w:hAnchor='margin' w:xAlign='right' w:y='1'/>");
  const std::pair<string, std::u16string> cases[] = {{P(R("a"), "<w:ind w:right='360'/>") + P(R("b")), u"a 7"},
                                                     {P(R("a"), "<w:jc w:val='center'/>"), u"7"},
                                                     {In("w:tbl", In("w:tr", In("w:tc", P(R("a"))))), u"7"},
                                                     {"", u"7"}};
  for (const auto& [text, expected] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(R("b")) + In("w:sectPr", "<w:footerReference r:id='1'/>"),
                                       {{"word/footer.xml", In("w:ftr", number + text)},
                                        {"word/_rels/document.xml.rels",
                                         "<Relationships><Relationship Id='1' Target='footer.xml'/></Relationships>"}}),
                              dfDOCX));
    const TField& footer = *doc.Sections[0]->HeaderFooters[hsFooter];
    EXPECT_EQ(doc.GetParTextWithLabel(doc.GetFieldRange(footer).Start.Par), expected) << text;
  }
}

TEST(DocxReader, OfAPictureStaysWhatItsAuthorLeftVisible) {
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"}};
  const auto load = [&](TDoc& doc, const string& seen) {
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P("<w:r><w:drawing><wp:inline><wp:extent cx='635000' cy='635000'/><a:graphic>"
                                         "<a:graphicData><pic:pic><pic:blipFill><a:blip r:embed='1'/>" +
                                         seen +
                                         "</pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline>"
                                         "</w:drawing></w:r>"),
                                       parts),
                              dfDOCX));
  };
  TDoc whole, part;
  load(whole, "");
  load(part, "<a:srcRect l='50000' b='25000'/>");
  const SIZE all = whole.Shapes[0]->Graphic->GetPixelSize(), seen = part.Shapes[0]->Graphic->GetPixelSize();
  EXPECT_EQ(seen.cx, all.cx / 2);
  EXPECT_EQ(seen.cy, all.cy - all.cy / 4);
  EXPECT_EQ(part.Shapes[0]->GetSize().cx, 1000);
  EXPECT_TRUE(part.LostContent);
}

TEST(DocxReader, OfTwoVersionsOfAPictureTheReadableOneIsTaken) {
  const TEntries parts = {{"word/a.pdf", "%PDF-1.4"},
                          {"word/b.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
                          {"word/_rels/document.xml.rels",
                           "<Relationships><Relationship Id='1' Target='a.pdf'/><Relationship Id='2' Target='b.png'/>"
                           "</Relationships>"}};
  const auto version = [](const string& element, const string& id) {
    return In(element, "<pic:blipFill><a:blip r:embed='" + id + "'/></pic:blipFill>");
  };
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx(P("<w:r><w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic>" +
                               In("mc:AlternateContent", version("mc:Choice", "1") + version("mc:Fallback", "2")) +
                               "</pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>"),
                             parts),
                    dfDOCX));
  EXPECT_EQ(Outline(doc), "{shape}¶");
  EXPECT_FALSE(doc.LostContent);
}

// What a camera held on its side has written: 32 pixels by 16, black in the top left quarter.
string LyingPhoto() {
  TBitmap bitmap(32, 16, pf24bit);
  bitmap.GetCanvas().FillRectWithColor(Black, {0, 0, 16, 8});
  TJPEGImage photo;
  photo.Assign(&bitmap);
  TMemoryStream stream;
  photo.SaveToStream(stream);
  return string(stream.Bytes())
      .insert(2, string("\xFF\xE1\0\"Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0", 36));
}

TEST(DocxReader, ADocumentSaysItselfHowAPhotoIsTurned) {
  const TEntries parts = {
      {"word/a.jpeg", LyingPhoto()},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='a.jpeg'/></Relationships>"}};
  const std::tuple<string, bool, string> cases[] = {{"", false, "left top"},
                                                    {"rot='5400000'", true, "right top"},
                                                    {"rot='-5400000'", true, "left bottom"},
                                                    {"flipH='1'", false, "right top"},
                                                    {"flipV='1'", false, "left bottom"},
                                                    {"flipH='1' rot='5400000'", true, "right bottom"}};
  for (const auto& [turn, stands, corner] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(
        MakeDocx(P("<w:r><w:drawing><wp:inline><wp:extent cx='1270000' cy='635000'/><a:graphic><a:graphicData>"
                   "<pic:pic><pic:blipFill><a:blip r:embed='1'/></pic:blipFill><pic:spPr><a:xfrm " +
                   turn + "/></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>"),
                 parts),
        dfDOCX));
    EXPECT_FALSE(doc.LostContent);
    EXPECT_EQ(doc.Shapes[0]->GetSize().cx, stands ? 1000 : 2000) << turn;
    EXPECT_EQ(doc.Shapes[0]->GetSize().cy, stands ? 2000 : 1000) << turn;
    const std::unique_ptr<TBitmap> bitmap = doc.Shapes[0]->Graphic->GetBitmap();
    const int width = bitmap->GetWidth(), height = bitmap->GetHeight();
    EXPECT_EQ(width, stands ? 16 : 32) << turn;
    const auto isBlack = [&](int x, int y) { return GetRValue(bitmap->GetCanvas().GetPixel(x, y)) < 64; };
    const bool right = isBlack(width - 3, 2) || isBlack(width - 3, height - 3);
    const bool bottom = isBlack(2, height - 3) || isBlack(width - 3, height - 3);
    EXPECT_EQ(string(right ? "right" : "left") + (bottom ? " bottom" : " top"), corner) << turn;
    // Nobody who gets the picture may turn it once more.
    const string stored = doc.Shapes[0]->Graphic->ReadData();
    EXPECT_EQ(WithoutOrientation(stored), stored) << turn;
  }
  TDoc doc;
  TShape inserted(doc);
  ASSERT_TRUE(SetPicture(inserted, LyingPhoto()));
  EXPECT_EQ(inserted.Graphic->GetPixelSize().cx, 16);
}

TEST(DocxReader, PicturesKeepTheirStatedSizeWhereverTheyLie) {
  const auto picture = [](const string& id) {
    return "<w:r><w:drawing><wp:inline><wp:extent cx='635635' "
           "cy='1270'/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed='" +
           id + "'/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>";
  };
  const TEntries parts = {
      {"media/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels",
       "<Relationships><Relationship Id='1' Target='/media/a.png'/><Relationship Id='2' Target='../../media/a.png'/>"
       "<Relationship Id='3' Target='a%20b.png' TargetMode='External'/></Relationships>"}};
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(picture("1") + picture("2") + picture("3")), parts), dfDOCX));
  EXPECT_EQ(Outline(doc), "{shape}{shape}{field}{shape}{/field}¶");
  EXPECT_EQ(doc.FieldObjects[0]->Code, u"INCLUDEPICTURE \"a b.png\"");
  for (int i = 0; i < 3; i++) EXPECT_EQ(doc.Shapes[i]->GetSize().cx, 1001);
  EXPECT_FALSE(doc.LostContent);
}

TEST(DocxReader, APictureAtTheLeftOfTheColumnIgnoresTheIndent) {
  const string picture =
      "<w:r><w:drawing><wp:anchor><wp:positionH relativeFrom='column'><wp:align>left</wp:align></wp:positionH>"
      "<wp:positionV relativeFrom='paragraph'><wp:posOffset>0</wp:posOffset></wp:positionV><wp:extent cx='635000' "
      "cy='635000'/><wp:wrapSquare wrapText='bothSides'/><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip "
      "r:embed='1'/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>";
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"}};
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(picture, "<w:ind w:left='720'/>"), parts), dfDOCX));
  const auto left = [](TDoc& in) {
    in.PaginateAll();
    return in.Shapes[0]->Rect.left - in.Sections[0]->PageSetup.Left;
  };
  EXPECT_EQ(left(doc), 0);
  doc.Shapes[0]->Props.SetProp(spPosH, saNear);  // as the dialog does
  doc.Shapes[0]->Props.SetProp(spPosRelH, byText);
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  EXPECT_EQ(left(again), 720);
}

TEST(DocxReader, ACaptionInABoxBelowAPictureFollowsIt) {
  const auto drawing = [](int top, const string& data) {
    return "<w:r><w:drawing><wp:anchor><wp:positionV relativeFrom='paragraph'><wp:posOffset>" + std::to_string(top) +
           "</wp:posOffset></wp:positionV><wp:extent cx='635000' cy='635000'/><wp:wrapTopAndBottom/><a:graphic>" +
           In("a:graphicData", data) + "</a:graphic></wp:anchor></w:drawing></w:r>";
  };
  const string picture = drawing(0, "<pic:pic><pic:blipFill><a:blip r:embed='1'/></pic:blipFill></pic:pic>");
  const auto box = [&](int top, const string& text) { return drawing(top, In("wps:wsp", In("wps:txbx", text))); };
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"}};
  const string anchor = "{shape anchor}{/shape anchor}";
  const auto group = [&](int top, const string& text) {
    const auto place = [](int at) {
      return "<a:xfrm><a:off y='" + std::to_string(at) + "'/><a:ext cx='635000' cy='635000'/></a:xfrm>";
    };
    return drawing(0, In("wpg:wgp", In("wps:wsp", In("wps:spPr", place(top)) + In("wps:txbx", text)) +
                                        "<pic:pic><pic:blipFill><a:blip r:embed='1'/></pic:blipFill>" +
                                        In("pic:spPr", place(0)) + "</pic:pic>"));
  };
  const auto inBox = [&](const string& width) {  // in the line of the caption
    const string drawn = std::regex_replace(std::regex_replace(picture, std::regex("wp:anchor"), "wp:inline"),
                                            std::regex("cx='635000'"), "cx='" + width + "'");
    return box(0, In("w:txbxContent", P(drawn + R("b")))) + R("a");
  };
  const auto inFront = [](const string& drawn) {
    return std::regex_replace(drawn, std::regex("wrapTopAndBottom"), "wrapNone");
  };
  const std::pair<string, string> cases[] = {
      {R("a") + group(640000, Box("b")), "{shape}¶b¶a¶"},
      {inBox("635000"), "{shape}{line}b¶a¶"},
      {inBox("300000"), "{shape}b¶a¶"},
      {inFront(group(0, Box("b"))) + R("a"), "b¶" + anchor + "a¶"},
      {std::regex_replace(inFront(group(0, Box("b"))), std::regex(">0<"), ">-9<") + R("a"), "b¶{shape}a¶"},
      {group(0, Box("b")) + R("a"), "b¶" + anchor + "a¶"},
      {group(640000, "<w:txbxContent/>") + R("a"), anchor + "a¶"},
      {R("a") + picture + box(640000, Box("b")), anchor + "b¶a¶"},
      {box(640000, Box("b")) + picture + R("a"), anchor + "b¶a¶"},
      {picture + box(0, Box("b")) + R("a"), "b¶" + anchor + "a¶"},
      {picture + box(640000, "<w:txbxContent/>") + R("a"), anchor + "a¶"},
      {inFront(picture) + box(640000, Box("b")) + R("a"), "b¶" + anchor + "a¶"},
      {picture + picture + box(640000, Box("b")) + R("a"), "b¶" + anchor + anchor + "a¶"},
  };
  for (const auto& [runs, outline] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(runs), parts), dfDOCX));
    EXPECT_EQ(Outline(doc), outline);
  }
}

TEST(DocxReader, APictureInAGroupStandsWhereTheGroupHasIt) {
  const auto transform = [](const string& place, const string& units) {  // "x y width height"
    const auto pair = [](const string& text, const string& corner, const string& size) {
      return std::regex_replace(text, std::regex("(\\S+) (\\S+) (\\S+) (\\S+)"),
                                "<a:" + corner + " x='$1' y='$2'/><a:" + size + " cx='$3' cy='$4'/>");
    };
    return In("a:xfrm", pair(place, "off", "ext") + pair(units, "chOff", "chExt"));
  };
  const auto picture = [&](const string& place) {
    return "<pic:pic><pic:blipFill><a:blip r:embed='1'/></pic:blipFill>" + In("pic:spPr", transform(place, "")) +
           "</pic:pic>";
  };
  const auto group = [&](const string& name, const string& place, const string& units, const string& inside) {
    return In(name, In("wpg:grpSpPr", transform(place, units)) + inside);
  };
  const auto drawing = [](const string& name, const string& data) {  // 2000 × 1000 twips, 300 to the right
    return In("w:drawing", In(name,
                              "<wp:positionH relativeFrom='column'><wp:posOffset>190500</wp:posOffset>"
                              "</wp:positionH><wp:extent cx='1270000' cy='635000'/><wp:wrapSquare/>" +
                                  In("a:graphic", In("a:graphicData", data))));
  };
  const string inner = group("wpg:grpSp", "50 0 50 50", "10 10 10 10", picture("15 10 5 10"));
  const string vml =
      "<w:pict><v:group style='width:100pt;height:50pt' coordorigin='50,0' coordsize='100,50'><v:group "
      "style='position:absolute;left:100;top:0;width:50;height:50' coordsize='10,10'><v:shape "
      "style='position:absolute;left:5;top:0;width:5;height:10'><v:imagedata r:id='1'/></v:shape></v:group></v:group>"
      "</w:pict>";
  const string centred =
      std::regex_replace(drawing("wp:anchor", group("wpg:wgp", "0 0 9 9", "0 0 100 50", picture("50 0 50 50"))),
                         std::regex("<wp:posOffset>.*</wp:posOffset>"), "<wp:align>center</wp:align>");
  const struct {
    string Run;
    SIZE Size;
    int32_t Left;  // Unset: it stands in the text
  } cases[] = {
      {drawing("wp:inline", group("wpg:wgp", "0 0 1270000 635000", "0 0 100 50", picture("0 0 50 50"))),
       {1000, 1000},
       Unset},
      {drawing("wp:anchor", group("wpg:wgp", "7 7 2540000 1270000", "0 0 100 50", inner)), {500, 1000}, 1800},
      {drawing("wp:anchor", In("wpc:wpc", picture("635000 0 635000 635000"))), {1000, 1000}, 1300},
      {centred, {1000, 1000}, (TPageSetup().TextWidth() - 2000) / 2 + 1000},
      {vml, {500, 1000}, Unset},
  };
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"}};
  for (const auto& [run, size, left] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(In("w:r", run)), parts), dfDOCX));
    ASSERT_EQ(doc.Shapes.Count(), 1) << run;
    EXPECT_EQ(doc.Shapes[0]->GetSize(), size) << run;
    EXPECT_EQ(doc.Shapes[0]->Props.RelRect.left, left) << run;
  }
  TDoc table;
  const string grid = "<w:tblGrid><w:gridCol w:w='1000'/><w:gridCol w:w='4216'/></w:tblGrid>";
  const string row = In("w:tr", Cell(P("")) + Cell(P(In("w:r", centred))));
  ASSERT_TRUE(table.LoadBytes(MakeDocx(In("w:tbl", grid + row), parts), dfDOCX));
  ASSERT_EQ(table.Shapes.Count(), 1);
  EXPECT_EQ(table.Shapes[0]->Props.RelRect.left, 2000) << "in the middle of its cell";
}

TEST(DocxReader, ALinkOnAPictureStandsRoundIt) {
  const auto picture = [](const string& id, const string& placement = "wp:inline") {
    return "<w:r><w:drawing><" + placement + "><wp:docPr id='1' name=''><a:hlinkClick r:id='" + id +
           "' tooltip='t'/></wp:docPr><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip r:embed='1'/>"
           "</pic:blipFill></pic:pic></a:graphicData></a:graphic></" +
           placement + "></w:drawing></w:r>";
  };
  const string links = OoxmlRelNamespace("/hyperlink");
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels",
       "<Relationships><Relationship Id='1' Target='a.png'/><Relationship Id='2' Type='" + links +
           "' Target='http://a.fr/'/><Relationship Id='3' Type='" + links +
           "' Target='#b'/><Relationship Id='4' Type='" + links + "' Target='b%20c.pdf'/></Relationships>"}};
  const string both = "<w:hyperlink r:id='2'>" + picture("2") + "</w:hyperlink>";
  TDoc doc, again;
  const string floating = picture("2", "wp:anchor") + picture("3", "wp:anchor") + picture("4", "wp:anchor");
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(picture("2") + picture("3") + both + floating), parts), dfDOCX));
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  for (TDoc* each : {&doc, &again}) {
    EXPECT_EQ(Outline(*each),
              "{field}{shape}{/field}{field}{shape}{/field}{field}{shape}{/field}{shape anchor}{/shape anchor}"
              "{shape anchor}{/shape anchor}{shape anchor}{/shape anchor}¶");
    EXPECT_EQ(each->FieldObjects[0]->Code, u"HYPERLINK \"http://a.fr/\" \\o \"t\"");
    EXPECT_EQ(each->FieldObjects[1]->Code, u"HYPERLINK \\l \"b\" \\o \"t\"");
    EXPECT_EQ(each->Shapes[3]->AnchorField->Code, each->FieldObjects[0]->Code);
    EXPECT_EQ(each->Shapes[4]->AnchorField->Code, each->FieldObjects[1]->Code);
    EXPECT_EQ(each->Shapes[5]->AnchorField->Code, u"HYPERLINK \"b c.pdf\" \\o \"t\"");
    EXPECT_FALSE(each->LostContent);
  }
}

TEST(DocxReader, ALinkToAFileBesideTheDocumentNamesIt) {
  const auto related = [](const string& id, const string& target) {
    return "<Relationship Id='" + id + "' Type='" + OoxmlRelNamespace("/hyperlink") + "' Target='" + target + "'/>";
  };
  const TEntries parts = {{"word/_rels/document.xml.rels", "<Relationships>" + related("1", "a%20b.pdf") +
                                                               related("2", "http://a.fr/a%20b") + "</Relationships>"}};
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P("<w:hyperlink r:id='1'>" + R("a") + "</w:hyperlink><w:hyperlink r:id='2'>" +
                                       R("b") + "</w:hyperlink>"),
                                     parts),
                            dfDOCX));
  EXPECT_EQ(doc.FieldObjects[0]->Code, u"HYPERLINK \"a b.pdf\"");
  EXPECT_EQ(doc.FieldObjects[1]->Code, u"HYPERLINK \"http://a.fr/a%20b\"");
}

TEST(DocxReader, APictureBulletIsThereToBePainted) {
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/numbering.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"},
      {"word/numbering.xml",
       "<w:numbering><w:numPicBullet><w:pict><v:shape><v:imagedata r:id='1'/></v:shape></w:pict></w:numPicBullet>"
       "<w:abstractNum><w:lvl><w:lvlPicBulletId/></w:lvl></w:abstractNum>"
       "<w:num w:numId='1'><w:abstractNumId w:val='0'/></w:num></w:numbering>"}};
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(R("a"), "<w:numPr><w:numId w:val='1'/></w:numPr>"), parts), dfDOCX));
  ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfDOCX), dfDOCX));
  EXPECT_TRUE(again.Pars[0]->NumberPar->Has(pfInlineShapes));
}

TEST(DocxReader, AWatermarkStandsPaleUnderTheText) {
  const string style =
      "position:absolute;width:400pt;height:200pt;z-index:-9;mso-position-horizontal:center;"
      "mso-position-vertical:center";
  const TEntries parts = {
      {"word/a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))},
      {"word/_rels/document.xml.rels", "<Relationships><Relationship Id='h' Type='" + OoxmlRelNamespace("/header") +
                                           "' Target='header1.xml'/></Relationships>"},
      {"word/_rels/header1.xml.rels", "<Relationships><Relationship Id='1' Target='a.png'/></Relationships>"},
      {"word/header1.xml",
       In("w:hdr", P("<w:r><w:pict><v:shape style='" + style +
                     "'><v:imagedata r:id='1' gain='19661f' blacklevel='22938f'/></v:shape></w:pict></w:r>"))}};
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(
      MakeDocx(P(R("a")) + In("w:sectPr", "<w:headerReference w:type='default' r:id='h'/>"), parts), dfDOCX));
  ASSERT_EQ(doc.Shapes.Count(), 1);
  TShape& shape = *doc.Shapes[0];
  EXPECT_TRUE(shape.IsBehindText());
  const std::unique_ptr<TBitmap> pixels = shape.Graphic->GetBitmap();
  const uint8_t* row = pixels->ReadScanLine(0);
  EXPECT_GE(*std::min_element(row, row + 3 * pixels->GetWidth()), 178);  // black becomes a light grey
}

TEST(DocxReader, NamespacesMayHaveAnyPrefix) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx("", {{"word/document.xml",
                                   "<document xmlns='http://schemas.openxmlformats.org/wordprocessingml/2006/main'>"
                                   "<body><p><r><t>a</t></r></p></body></document>"}}),
                    dfDOCX));
  EXPECT_EQ(Outline(doc), "a¶");
}

TEST(DocxReader, SizesOfLettersAreHalfPointsUnlessTheyNameAUnit) {
  for (const auto& [size, expected] : {std::pair{"22.5", 23}, {"14pt", 28}, {"1in", 144}}) {
    TDoc doc;
    const string text = "<w:r><w:rPr><w:sz w:val='" + string(size) + "'/></w:rPr><w:t>a</w:t></w:r>";
    ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(text)), dfDOCX));
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], expected) << size;
  }
}

TEST(DocxReader, EveryBodyIsRead) {
  TDoc doc;
  const string document =
      "<w:document><w:body>" + P(R("a")) + "</w:body><w:body>" + P(R("b")) + "</w:body></w:document>";
  ASSERT_TRUE(doc.LoadBytes(MakeDocx("", {{"word/document.xml", document}}), dfDOCX));
  EXPECT_EQ(Outline(doc), "a¶b¶");
}

TEST(DocxReader, SheetsOfLabelsWithoutMarginsLeaveNoEmptyPage) {
  constexpr std::string_view sizes =
      "<w:pgSz w:w='11906' w:h='16838'/><w:pgMar w:top='0' w:bottom='0' w:left='0' w:right='0'/>";
  const string row = In("w:tr", "<w:trPr><w:trHeight w:hRule='exact' w:val='3367'/></w:trPr>" + Cell(P(R("label"))));
  const string sheet = In("w:tbl", row + row + row + row + row) + P("", "<w:rPr><w:vanish/></w:rPr>");
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(sheet + In("w:sectPr", string(sizes))), dfDOCX));
  doc.PaginateAll();
  EXPECT_EQ(doc.PageCount(), 1);
}

TEST(DocxReader, LinesStayTogetherUnlessTheFileSaysNot) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(MakeDocx(P(R("a")) + P(R("b"), "<w:widowControl w:val='0'/>")), dfDOCX));
  EXPECT_EQ(doc.Pars[0]->Format[ppWidowControl], 1);
  EXPECT_EQ(doc.Pars[1]->Format[ppWidowControl], 0);
}

TEST(DocxReader, AnEndlessParagraphOpensAsSeveral) {
  string words;
  while (words.size() < 5000000) words += "mot ";
  const string bold = "<w:r><w:rPr><w:b/></w:rPr><w:t xml:space='preserve'>" + words + "</w:t></w:r>";
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(MakeDocx(P("<w:bookmarkStart w:id='1' w:name='m'/>" + bold + "<w:bookmarkEnd w:id='1'/>" + R("fin"),
                               "<w:pageBreakBefore/><w:jc w:val='center'/>") +
                             P(R("b"))),
                    dfDOCX));
  ASSERT_EQ(doc.Pars.Count(), 4);
  string text;
  for (int par = 0; par < 3; par++) {
    text += WideToUtf8(doc.Pars[par]->GetText());
    ASSERT_EQ(text.back(), scParEnd);
    text.pop_back();
    EXPECT_EQ(doc.Pars[par]->Format[ppAlignment], paCenter);
    EXPECT_EQ(doc.Pars[par]->Format[ppPageBreakBefore], par == 0);
    EXPECT_EQ(doc.GetCharFormatAtOffset(par, 1)[cpBold], 1);
  }
  EXPECT_TRUE(text == words + "fin");
  EXPECT_EQ(doc.GetCharFormatAtOffset(2, doc.GetParLength(2) - 1)[cpBold], 0);
  EXPECT_EQ(doc.GetFieldRange(*doc.FindBookmark(u"m")).End, (TDocPos{2, doc.GetParLength(2) - 4}));
  EXPECT_TRUE(doc.LostContent);  // so the file is kept when the document is saved
}

class DocxFile : public testing::Test {
 protected:
  void TearDown() override {
    BackupFolder.clear();
    LoadSaveOptions = {};
    DeleteFolderTree(Folder);
  }
  // What the user is told.
  string Open(const string& bytes, bool opens) {
    SaveFileBytes(Name, bytes);
    TAnswers answers({});
    TDoc doc;
    EXPECT_EQ(doc.LoadFile(Name), opens);
    return answers.Asked.empty() ? "" : answers.Asked[0];
  }
  const std::u16string Folder = RemoveTrailingSlash(CreateTempFolder()) + u"/", Name = Folder + u"a.docx";
};

TEST_F(DocxFile, DamageAndLostCommentsAreTold) {
  const auto says = [](const string& message, std::string_view part) { return message.find(part) != string::npos; };
  const string whole = MakeDocx(Crowded);
  EXPECT_PRED2(says, Open(whole, true), "commentaires");
  EXPECT_PRED2(says, Open(MakeDocx(P("<w:r><w:rPr><w:vanish/></w:rPr><w:t>a</w:t></w:r>")), true), "masqué");
  EXPECT_PRED2(says, Open(MakeDocx("<w:altChunk r:id='a'/>"), true), "page Web");
  const string key = "<w:style w:type='character' w:styleId='K'><w:rPr><w:bdr w:val='single'/></w:rPr></w:style>";
  EXPECT_PRED2(says,
               Open(MakeDocx(P("<w:r><w:rPr><w:rStyle w:val='K'/></w:rPr><w:t>a</w:t></w:r>"),
                             {{"word/styles.xml", In("w:styles", key)}}),
                    true),
               "cadres autour de mots");
  EXPECT_PRED2(says, Open(whole.substr(0, whole.size() - 200), true), "incomplet");
  EXPECT_PRED2(says, Open(MakeDocx("", {{"word/document.xml", "<w:document><w:body>" + P(R("a"))}}), true),
               "incomplet");
  EXPECT_PRED2(says, Open(MakeDocx("", {{"word/document.xml", "<w:document/>"}}), false), "endommagé");
  string flood;
  for (int i = 0; i < 10'000'000; i++) flood += "<b/>";
  EXPECT_PRED2(says, Open(MakeDocx(flood), false), "mémoire");
  EXPECT_PRED2(says, Open(MakeDocx(P(R(string(40'000'000, 'a')))), false), "démesuré");
  EXPECT_EQ(DetectFormat(Zipped({{"word/a.txt", "a"}})), dfTXT);
}

TEST_F(DocxFile, OneCanGiveUpWithinAParagraph) {
  struct TWatch : TAnswers {
    TWatch() : TAnswers({}) {}
    void SetProgress(int64_t) override { Signs++; }  // where the user is heard
    int Signs = 0;
  };
  string runs;
  for (int i = 0; i < 20000; i++) runs += R("a");
  SaveFileBytes(Name, MakeDocx(P(runs)));
  const TWatch watch;
  constexpr auto slow = [] {
    static uint64_t time = 0;
    return time += 1000;
  };
  const TValueScope<uint64_t (*)()> clock(ProgressClock, slow);
  TDoc doc;
  EXPECT_TRUE(doc.LoadFile(Name));
  EXPECT_GT(watch.Signs, 10);
}

TEST_F(DocxFile, WhatIsNoTextIsNamedAndNotOpened) {
  const std::pair<string, const char*> files[] = {
      {"%PDF-1.4 a", "un document PDF"},
      {LoadFileBytes(Fixture("pictures/rgb8.png")), "une image"},
      {Zipped({{"a.txt", "a"}}), "une archive"},
      {Zipped({{"mimetype", "application/vnd.oasis.opendocument.spreadsheet"}}), "une feuille de calcul"},
      {WriteCompoundFile({{u"EncryptedPackage", "a"}}), "protégé par un mot de passe"},
      {WriteCompoundFile({{u"WordDocument", "a"}}), "ancienne version de MS Word"}};
  for (const auto& [bytes, name] : files) EXPECT_NE(Open(bytes, false).find(name), string::npos) << name;
  EXPECT_EQ(Open("BMW et PK", true), "");
}

TEST_F(DocxFile, WhatWasLeftOutStaysInABackup) {
  BackupFolder = Folder + u"Sauvegardes/";
  LoadSaveOptions.Flags &= ~uint32_t{lfBackups};
  const string original = MakeDocx(Crowded);
  SaveFileBytes(Name, original);
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  ASSERT_TRUE(doc.LoadFile(Name));
  for (int i = 0; i < 12; i++) {
    doc.Do.TypeText(u"x");
    doc.SaveFile(Name, dfDOCX);
  }
  ASSERT_EQ(ListBackups().size(), 1u);
  EXPECT_EQ(LoadFileBytes(ListBackups()[0].Path), original);
  EXPECT_NE(LoadFileBytes(Name), original);
}

}  // namespace
