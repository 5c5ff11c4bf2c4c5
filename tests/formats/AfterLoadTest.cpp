// What is put in order when a document has been read.
#include <gtest/gtest.h>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/StyleLook.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/files/AfterLoad.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "tests/formats/doc/WordFileBuilder.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/Packages.h"

namespace {

TEST(AfterLoad, TablesHaveBordersThatAreSeenAndOneHeader) {
  TDoc doc;
  // Rows 0 and 1 form one cell merged downwards, row 2 is plain, and row 3 claims to be a header
  // again although a plain row stands before it.
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1\trowd\trhdr\trbrdrt\brdrs\brdrw20\clbrdrl\brdrdb\brdrw3\clvmgf\cellx2000\intbl a\cell\row)"
      R"(\trowd\clvmrg\clbrdrb\brdrs\brdrw30\cellx2002\intbl\cell\row\trowd\cellx2000\intbl c\cell\row)"
      R"(\trowd\trhdr\cellx2000\intbl d\cell\row\pard e\par})"));
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  ASSERT_EQ(rows.Count(), 4);
  const auto& first = rows[0]->Cells[0].Borders;
  EXPECT_EQ(first[sideLeft].Style, bsDouble);
  // The file gives 3 for this double line, and loading raises it to 10.
  EXPECT_EQ(first[sideLeft].Width, 10);
  EXPECT_EQ(first[sideTop].Width, 20);     // the table's
  EXPECT_EQ(first[sideBottom].Width, 30);  // of the last cell that it is merged with
  EXPECT_EQ(first[sideRight].Style, bsNone);
  // The file puts the edges at 2000 and 2002. So small a difference is taken for one edge, which
  // keeps the two halves of the merged cell in line.
  EXPECT_EQ(rows[1]->Cells[0].RightEdge, rows[0]->Cells[0].RightEdge);
  EXPECT_FALSE(rows[1]->HeaderRow || rows[3]->HeaderRow);  // one is merged with the header, one says so too late
}

TEST(AfterLoad, ReferencesToTheNumberOfANoteFollowIt) {
  // The string for the note leaves its footnote group open, so what follows must supply the text
  // and the two closing braces, "n}}".
  const std::string mark = R"({\*\bkmkstart m}{\*\bkmkend m})", note = R"({\super\chftn{\footnote\chftn )";
  const std::string words = R"({\*\bkmkstart m}mot)" + note + R"(n}}{\*\bkmkend m})";
  // An empty bookmark right before or right behind the mark of a note means the note, so the
  // reference changes its type. A bookmark round a word and its note means the text, and the
  // reference stays ftRef.
  for (const auto& [marked, type] : {std::pair(mark + note + "n}}", ftNoteRef),  // so LibreOffice writes DOCX files
                                     {note + mark + "n}}", ftNoteRef},           // and so the others
                                     {words, ftRef}}) {
    TDoc doc;
    // This second field asks for a paragraph number with \r and must stay ftRef, even where the
    // same bookmark turns the first field into a reference to a note.
    const std::string clause = R"({\field{\*\fldinst REF m \\r}{\fldrslt 1}})";
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1 voir {\field{\*\fldinst REF m \\h}{\fldrslt 1}} a)" + marked + clause + R"(\par})"));
    const TList<TField*> fields = doc.CollectFields(doc.GetMainTextRange(), fkField);
    ASSERT_EQ(fields.Count(), 2);
    EXPECT_EQ(fields[0]->Type, type) << marked;
    EXPECT_EQ(fields[1]->Type, ftRef);
    // The note is found in the third case too, where the type is still ftRef: it lies inside the
    // bookmark, behind the word.
    EXPECT_EQ(fields[0]->GetReferencedNote(doc), doc.CollectFields(doc.GetMainTextRange(), fkNoteRef)[0]);
  }
}

TEST(AfterLoad, CellsKeepTheKindOfTheirBordersAndTabsThatOfTheirLeaders) {
  TDoc first;
  ASSERT_TRUE(first.LoadBytes(
      R"({\rtf1\trowd\clbrdrl\brdrdot\brdrw15\clbrdrt\brdrdash\brdrw15\clbrdrr\brdrtnthsg\brdrw30\clbrdrb\brdrtriple)"
      R"(\brdrw15\cellx2000\clbrdrl\brdrhair\cellx3000\intbl a\cell\cell\row\pard\brdrt\brdrhair\tlth\tx900\tlmdot\tx1800 b\par})"));
  // The order is that of the sides in the array of borders: left, top, right, bottom. The RTF
  // above names them in the same order, so the index of a side serves for both.
  constexpr int32_t kinds[] = {bsDotted, bsDashed, bsThinThickSmall, bsTriple};
  // The kinds must outlive the way into a file and back, not just the first reading, so the
  // document is written and opened again in three formats.
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(first.WriteBytes(format), format));
    const auto& borders = again.GetTableRow(0)->Cells[0].Borders;
    for (size_t side = 0; side < borders.size(); side++) EXPECT_EQ(borders[side].Style, kinds[side]) << format << side;
    // Of the hairlines, here and above the paragraph, only visibility is asked, not that the kind
    // itself comes back.
    EXPECT_TRUE(again.GetTableRow(0)->Cells[1].Borders[sideLeft].IsVisible()) << format;
    // The text "b" is paragraph 3, because the two cells and the end of the row take up 0, 1 and
    // 2.
    EXPECT_TRUE(GetBorderSet(again.Pars[3]->Format[ppBorders])[sideTop].IsVisible()) << format;
    const TTabTable& tabs = TabManager->GetTable(again.Pars[3]->Format[ppTabs]);
    ASSERT_EQ(tabs.Count(), 2) << format;
    // The leader \tlth is held as 4 and \tlmdot as 5. Both must come back, in the order of their
    // tabs at 900 and 1800.
    EXPECT_EQ(tabs[0].Leader, 4) << format;
    EXPECT_EQ(tabs[1].Leader, 5) << format;
  }
}

TEST(AfterLoad, PictureBulletsLeaveTheTextAndNoTextGoesWithThem) {
  // The level refers to its bullet by number, \levelpicture0, and the picture itself stands in the
  // body under the bookmark _PictureBullets. Loading has to bring the two together and then clear
  // the body.
  const std::string start = R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc23\levelpicture0}\listid1}})"
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}}\ls1 )";
  const std::string begin = R"({\*\bkmkstart _PictureBullets})", end = R"({\*\bkmkend _PictureBullets})";
  const std::string picture = R"({\pict\pngblip\picwgoal90\pichgoal90 89504e47})";
  // The picture stands behind the text in its paragraph, in a paragraph of its own, or in one
  // bookmark together with the text. In the last case "fin" lies between the marks and must stay,
  // so emptying the whole range of the bookmark would be wrong.
  for (const std::string& text : {"fin" + begin + picture + end + "\\par", "fin\\par" + begin + picture + "\\par" + end,
                                  begin + "fin" + picture + "\\par" + end}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(start + text + "}"));
    // A paragraph that held nothing but the picture goes as well; otherwise the second case would
    // end with an empty line.
    ASSERT_EQ(doc.Pars.Count(), 1) << text;
    EXPECT_EQ(doc.Pars[0]->GetText(), u"fin\2") << text;
    EXPECT_TRUE(doc.Pars[0]->GetList()->Levels[0].PictureBullet) << text;
    // Neither the picture nor the bookmark may stay behind, since either would be saved again as
    // content of the document.
    EXPECT_EQ(doc.Shapes.Count() + doc.FieldObjects.Count(), 0) << text;
  }
}

TEST(AfterLoad, BookmarksGetNamesThatTheTargetLacks) {
  TDoc target, fragment;
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\*\bkmkstart Ref1}a{\*\bkmkend Ref1}\par})"));
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(
      R"({\rtf1{\*\bkmkstart Ref1}a{\*\bkmkend Ref1}{\field{\*\fldinst PAGEREF Ref1}{\fldrslt 1}}\par})");
  // The target must be known before loading, for the names are compared with its bookmarks while
  // the fragment is read. Both have a Ref1 here, so the one in the fragment has to give way.
  options.InsertInto = &target;
  ASSERT_TRUE(fragment.Load(options));
  // The ending takes the place of the final digit: Ref1 becomes Ref_vlt1, not Ref1_vlt1.
  EXPECT_TRUE(fragment.FindBookmark(u"Ref_vlt1"));
  // The list of fields counts bookmarks too. The bookmark is number 0, so the page reference is
  // number 1.
  EXPECT_EQ(fragment.Fields[1]->Code, u"PAGEREF Ref_vlt1");
}

TEST(AfterLoad, FieldsFollowARenamedBookmark) {
  TDoc target, fragment;
  ASSERT_TRUE(target.LoadBytes(R"({\rtf1{\*\bkmkstart A}a{\*\bkmkend A}\par})"));
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(
      R"({\rtf1{\*\bkmkstart A}a{\*\bkmkend A}{\*\bkmkstart a-b}b{\*\bkmkend a-b})"
      R"({\field{\*\fldinst PAGEREF A \\h}{\fldrslt 1}}{\field{\*\fldinst REF a-b}{\fldrslt b}})"
      R"({\field{\*\fldinst SET A "A"}}{\field{\*\fldinst HYPERLINK "http://a.fr" \\l "A"}{\fldrslt c}}\par})");
  options.InsertInto = &target;
  ASSERT_TRUE(fragment.Load(options));
  // The fields are read by their place below, so their index is brought up to date first. The
  // bookmarks A and a-b take 0 and 1, and the four fields follow from 2 on.
  fragment.UpdateFieldIndex();
  // Only the name in the code changes; the switch behind it stays.
  EXPECT_EQ(fragment.Fields[2]->Code, u"PAGEREF A_vlt1 \\h");
  // The target has no a-b, so there is no clash here. The name changes because of its hyphen, and
  // the reference has to follow that change as well.
  EXPECT_EQ(fragment.Fields[3]->Code, u"REF a_b");
  // The first A is the name of the bookmark and is replaced. The quoted "A" is the value that it
  // is given and must stay.
  EXPECT_EQ(fragment.Fields[4]->Code, u"SET A_vlt1 \"A\"");
  // The anchor belongs to the address in front of it, so it is left alone although a bookmark of
  // the same name was renamed here.
  EXPECT_EQ(ParseHyperlinkField(fragment.Fields[5]->Code).Anchor, u"A") << "in another document";
}

TEST(AfterLoad, FieldsCallStylesByTheirNames) {
  TDoc doc;
  // Names after a comma are aliases, except in "Un, deux", where a space follows the comma and the
  // whole counts as one name.
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{\s0 Normal;}{\s1 heading 1,h1,Chapitre;}{\s2 Un, deux;}{\s3 Auteur,aut;}}\s1 a\par)"
      R"({\field{\*\fldinst STYLEREF H1 \\n}{\fldrslt 1}}{\field{\*\fldinst STYLEREF "deux"}{\fldrslt 1}}{\field{\*\fldinst STYLEREF aut}{\fldrslt 1}}\par})"));
  EXPECT_EQ(doc.Pars[0]->GetStyle()->Id, siHeading1);
  EXPECT_EQ(doc.Styles[2]->StoredName, u"Un, deux");
  // H1 is found among the aliases whatever its case. The real name has a space and is therefore
  // written in quotes, while Auteur below needs none.
  EXPECT_EQ(doc.FieldObjects[0]->Code, u"STYLEREF \"heading 1\" \\n");
  // As "deux" is only a part of a name and not an alias, the code is left as it was.
  EXPECT_EQ(doc.FieldObjects[1]->Code, u"STYLEREF \"deux\"");
  EXPECT_EQ(doc.FieldObjects[2]->Code, u"STYLEREF Auteur");
  EXPECT_EQ(doc.Styles[3]->StoredName, u"Auteur");
}

TEST(AfterLoad, OldNumberingShowsTheLevelAbove) {
  // The paragraphs carry the old \pn numbering and do not point to a list by \ls. They must get
  // the same labels whether or not the file also has a table of newer lists.
  for (const std::string table : {"", R"({\*\listtable{\list{\listlevel\levelnfc0}\listid1}})"
                                      R"({\*\listoverridetable{\listoverride\listid1\ls1}})"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1)" + table +
                              R"(\pard{\*\pn\pnlvl1\pnucrm{\pntxta .}}x\par)"
                              R"(\pard{\*\pn\pnlvl2\pnlcltr\pnprev1{\pntxta .}}y\par})"));
    EXPECT_EQ(doc.GetParTextWithLabel(0).substr(0, 2), u"I.");
    // \pnprev1 asks for the number of the level above: "I." from the first paragraph and "a." of
    // its own give "I.a.".
    EXPECT_EQ(doc.GetParTextWithLabel(1).substr(0, 4), u"I.a.");
  }
}

// The next heading of the style stands where its list says.
TEST(AfterLoad, ListsSayWhereTheItemsOfTheirStyleStand) {
  // The same indents serve for the style and for the first paragraph, while the level of the list
  // says 432. If the paragraphs agree with the style, the level takes over 567. Once a second
  // paragraph of the style stands at 500, they no longer agree, and the level keeps its 432.
  const std::string look = R"(\s1\outlinelevel0\ls1\fi-567\li567 )", other = R"(\pard\s1\ls1\fi-432\li500 deux\par)";
  for (const auto& [pars, left] : {std::pair(std::string(), 567), {other, 432}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\*\listtable{\list\listsimple{\listlevel\levelnfc0{\leveltext\'02\'00.;})"
                              R"(\fi-432\li432}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})"
                              R"({\stylesheet{Normal;}{)" +
                              look + "heading 1;}}" + look + R"(un\par)" + pars + "}"));
    EXPECT_EQ(doc.Pars[0]->GetList()->Levels[0].ParFormat[ppLeftIndent], left);
  }
}

TEST(AfterLoad, WhatIsLeftOutIsNoted) {
  // A plain header and footer are kept, so nothing is lost. The other cases each drop something: a
  // header that a second one replaces, a shape in a footnote, a bookmark in a header, or a list
  // number whose list is not defined.
  const std::pair<const char*, bool> cases[] = {
      {R"({\rtf1{\header a\par}{\footer b\par}lettre\par})", false},
      {R"({\rtf1{\header a{\field{\*\fldinst PAGE}}\par}{\footer f\par}{\header b\par}c\par})", true},
      {R"({\rtf1 a{\footnote{\shp{\*\shpinst{\sp{\sn shapeType}{\sv 1}}}}b}\par})", true},
      {R"({\rtf1{\header{\*\bkmkstart b}a{\*\bkmkend b}\par}c\par})", true},
      {R"({\rtf1{\listtext 7.\tab}\pard\ls3 a\par})", true},
  };
  for (const auto& [rtf, lost] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    EXPECT_EQ(doc.LostContent, lost) << rtf;
  }
  TDoc twice;
  ASSERT_TRUE(twice.LoadBytes(cases[1].first));
  // The second header takes the place of the first, so "a" and its page field are gone. The
  // footer, read before it, comes first in the text.
  EXPECT_EQ(twice.GetRangeText(twice.GetStoryRange(stHeadersFooters), stPlain), u"f b ");
}

TEST(AfterLoad, WhatIsLostIsNamed) {
  using namespace worddoc;
  // The settings of a content control vary from case to case, while its content is always one
  // empty paragraph.
  const auto control = [](const std::string& props) {
    return MakeDocx("<w:sdt><w:sdtPr>" + props + "</w:sdtPr><w:sdtContent><w:p/></w:sdtContent></w:sdt>");
  };
  // What is done to the image goes into the blip, and its outline, rotation and shape go into the
  // properties. The two can thus be tested apart.
  const auto picture = [](const std::string& effect, const std::string& line) {
    return "<w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData><pic:pic><pic:blipFill><a:blip>" + effect +
           "</a:blip></pic:blipFill><pic:spPr>" + line +
           "</pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>";
  };
  // These are the messages as the user reads them. They are compared word for word, so a change of
  // wording in the program has to be made here too.
  const std::string look = "effets ou liens d'images absents";
  const std::string forms = "champs de formulaire devenus du texte", turned = "texte tourné devenu horizontal";
  const std::string fonts = "polices incorporées absentes", pages = "bordures de page absentes",
                    aligned = "alignement vertical des pages absent", diagonals = "diagonales de cellules absentes",
                    boxes = "cadres autour de mots absents", beside = "tableaux à côté du texte devenus ordinaires",
                    styles = "styles de caractères devenus de la mise en forme directe",
                    chapters = "numéros de chapitre absents des numéros de page",
                    runIn = "titres séparés du texte qui suivait sur leur ligne",
                    inner = "tableaux dans des tableaux devenus des paragraphes",
                    objects = "équations, graphiques ou autres objets absents",
                    pictures = "images dans un format inconnu absentes",
                    data = "lien d'un publipostage avec ses données absent";
  // The style is bold, so text that uses it has a look to keep. With a link it belongs to a
  // paragraph style and is not reported; without one it is.
  const auto charStyle = [](const std::string& id, const std::string& link) {
    return "<w:style w:type='character' w:customStyle='1' w:styleId='" + id + "'><w:name w:val='Champ " + id + "'/>" +
           link + "<w:rPr><w:b/></w:rPr></w:style>";
  };
  // The operand of sprmTInsert holds the first cell in its lowest byte, the number of cells in the
  // next and their width above: 0, 1 and 900 make 256 + 58982400 = 58982656. The paragraph ends a
  // row with a single cell.
  const std::string row = Sprm(sprmPFInTable, 1) + Sprm(sprmPFTtp, 1) + Sprm(sprmTInsert, 1 << 8 | 900 << 16);
  // The losses are expected in a fixed order, not in that of the file: a cell diagonal that comes
  // before the page borders is still named after them. Near misses matter as much as hits. \pgnhn0
  // asks for no chapter number, an outline with noFill is no effect by itself, and form protection
  // written by LibreOffice does not count as a form. Of the character styles, linked ones, those
  // without a look and the well-known Strong are not named.
  const std::pair<std::string, std::vector<std::string>> cases[] = {
      {control("<w:dropDownList/>"), {forms}},
      {control("<w:dataBinding/><w:text/>"), {}},
      {MakeDocx("<w:p><w:r><w:fldChar w:fldCharType='begin'><w:ffData/></w:fldChar></w:r></w:p>"), {forms}},
      {MakeDocx("<w:p/>", {{"word/settings.xml",
                            "<w:settings><w:documentProtection w:edit='forms' "
                            "w:enforcement='1'/></w:settings>"}}),
       {forms}},
      {control("<w:tag w:val='MENDELEY_CITATION_v3_a'/>"), {"citations ou bibliographie devenues du texte"}},
      {R"({\rtf1 {\field{\*\fldinst CITATION Sel06 \\l 1036}{\fldrslt a}}\par})",
       {"citations ou bibliographie devenues du texte"}},
      {MakeDocx("<w:p/>", {{"word/settings.xml", "<w:settings><w:trackRevisions/></w:settings>"}}),
       {"protection ou enregistrement des modifications absents"}},
      {MakeDocx("<w:p/>", {{"word/settings.xml", "<w:settings><w:mailMerge/></w:settings>"}}), {data}},
      {R"({\rtf1{\*\mailmerge\mmlinktoquery} a\par})", {data}},
      {MakeDocx("<w:tbl><w:tblPr><w:tblpPr w:tblpY='60'/></w:tblPr><w:tr><w:tc><w:tcPr><w:textDirection w:val='btLr'/>"
                "</w:tcPr><w:p/></w:tc></w:tr></w:tbl>"),
       {turned, beside}},
      {MakeDocx("<w:tbl><w:tr><w:tc><w:tbl><w:tr><w:tc><w:p/></w:tc></w:tr></w:tbl><w:p/></w:tc></w:tr></w:tbl>"),
       {inner}},
      {R"({\rtf1\trowd\cellx900\pard\intbl\itap2 b\nestcell{\*\nesttableprops\trowd\cellx9\nestrow}\pard\intbl\cell\row\pard\par})",
       {inner}},
      {TWordFileBuilder().Text(u"a\r").Text(u"\r", {.Par = Sprm(sprmPFInnerTtp, 1)}).Text(u"\r").Bytes(), {inner}},
      {R"({\rtf1 {\field{\*\fldinst FORMTEXT{\*\formfield{\fftype0}}}{\fldrslt a}}\par)"
       R"(\trowd\tposy60\cltxbtlr\cellx900\pard\intbl b\cell\row\pard\par})",
       {forms, turned, beside}},
      {MakeDocx("<w:p><w:pPr><w:rPr><w:specVanish/></w:rPr></w:pPr><w:r><w:t>a</w:t></w:r></w:p><w:p/>"), {runIn}},
      {R"({\rtf1 a{\spv\par}b\par})", {runIn}},
      {TWordFileBuilder().Text(u"a").Text(u"\r", {.Chars = Sprm(sprmCFSpecVanish, 1)}).Text(u"b\r").Bytes(), {runIn}},
      {"\xEF\xBB\xBF\r\n {\\rtf1\\pgbrdrt a}", {pages}},  // not the text that it looks like
      {MakeOdt("<text:p><text:span text:style-name='T'>a</text:span></text:p>",
               "<style:style style:name='T' style:family='text'><style:text-properties fo:border='1pt solid #000000'/>"
               "</style:style>",
               "<office:automatic-styles><style:page-layout style:name='L'><style:page-layout-properties "
               "fo:border-top='1pt solid #000000'/></style:page-layout></office:automatic-styles><office:master-styles>"
               "<style:master-page style:name='Standard' style:page-layout-name='L'/></office:master-styles>"),
       {pages, boxes}},
      {MakeOdt("<text:p><draw:frame draw:style-name='F' text:anchor-type='paragraph'><draw:image xlink:href='a.png'/>"
               "</draw:frame></text:p>",
               "<style:style style:name='F' style:family='graphic'><style:graphic-properties style:wrap='parallel'/>"
               "</style:style>",
               "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
       {"images à côté du texte ou devant lui placées dans la ligne"}},
      {TWordFileBuilder()
           .Text(u"a\7", {.Par = Sprm(sprmPFInTable, 1)})
           .Text(u"\7", {.Par = row + Sprm(sprmTTextFlow, 1 << 8 | 3 << 16) + Sprm(sprmTDyaAbs, 60)})
           .Text(u"\r")
           .Bytes(),
       {turned, beside}},
      {MakeDocx(
           "<w:tbl><w:tr><w:tc><w:tcPr><w:tcBorders><w:tl2br w:val='single'/></w:tcBorders></w:tcPr><w:p/></w:tc>"
           "</w:tr></w:tbl><w:p/><w:sectPr><w:pgBorders><w:top w:val='single'/></w:pgBorders><w:vAlign w:val='center'/>"
           "<w:pgNumType w:chapStyle='1'/></w:sectPr>"),
       {pages, aligned, chapters, diagonals}},
      {MakeDocx(
           "<w:p><w:r><w:rPr><w:bdr w:val='none'/><w:rStyle w:val='P'/></w:rPr><w:t>a</w:t></w:r></w:p><w:customXml/>",
           {{"word/styles.xml", "<w:styles>" + charStyle("P", "<w:link w:val='x'/>") + "</w:styles>"}}),
       {}},
      {MakeDocx("<w:p><w:r><w:rPr><w:bdr w:val='dotted'/><w:rStyle w:val='C'/></w:rPr><w:t>a</w:t></w:r></w:p>",
                {{"word/styles.xml", "<w:styles>" + charStyle("C", "") + "</w:styles>"},
                 {"word/fontTable.xml", "<w:fonts><w:font w:name='F'><w:embedBold/></w:font></w:fonts>"}}),
       {fonts, boxes, styles}},
      {R"({\rtf1{\fonttbl{\f0{\*\fontemb 00}F;}}\sectd\pgnhn1\vertalc\pgbrdrt\brdrs\chbrdr\brdrs a\par\trowd\cldglu\brdrs\cellx900\intbl b\cell)"
       R"(\row\pard\par})",
       {fonts, pages, aligned, chapters, diagonals, boxes}},
      {R"({\rtf1\sectd\pgnhn0\chbrdr\brdrs a\par})", {boxes}},
      {R"({\rtf1{\stylesheet{Normal;}{\*\cs1\b Terme;}}\formprot{\cs1\b a}\par})", {forms, styles}},
      {R"({\rtf1{\*\generator LibreOffice/7}\formprot\sectd\pgbrdrt\brdrs a\par})", {pages}},
      {R"({\rtf1{\stylesheet{Normal;}{\*\cs1\b\slink9 Titre Car;}{\*\cs2 Vide;}{\*\cs3\b Strong;}}\revprot{\cs1 a}{\cs2 b}{\cs3 c}\par})",
       {"protection ou enregistrement des modifications absents"}},
      {MakeOdt("<text:p><text:span text:style-name='T'>a</text:span><loext:content-control loext:checkbox='true'>☒"
               "</loext:content-control></text:p>",
               "<style:style style:name='T' style:family='text'><style:text-properties loext:border-left='1pt solid "
               "#000000' loext:border-right='none'/></style:style>"),
       {forms, boxes}},
      {TWordFileBuilder().Text(u"a\r").Sections({{2, Sprm(sprmSIHeadingPgn, 1)}}).Bytes(), {chapters}},
      {TWordFileBuilder().Text(u"a", {.Chars = Sprm(sprmCBrc80, 0x0104)}).Text(u"\r").Bytes(), {boxes}},
      {MakeDocx(picture("", "<a:ln w='6350'><a:solidFill/></a:ln>")), {look}},
      {MakeDocx(picture("", "<a:xfrm rot='21300000'/><a:prstGeom prst='rect'/>")), {look}},
      {MakeDocx(picture("", "<a:xfrm rot='5400000'/><a:prstGeom prst='ellipse'/>")), {look}},
      {MakeDocx(picture("<a:lum bright='40000'/>", "<a:ln><a:noFill/></a:ln>")), {look}},
      {MakeOdt("<text:p><draw:frame text:anchor-type='as-char' draw:style-name='F'><draw:image xlink:href='a.png'/>"
               "</draw:frame></text:p>",
               "<style:style style:name='F' style:family='graphic'><style:graphic-properties fo:border='1pt solid "
               "#000000' draw:luminance='0%'/></style:style>",
               "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
       {look}},
      {R"({\rtf1 {\pict{\*\picprop{\sp{\sn pictureBrightness}{\sv 9000}}}\pngblip}\par})", {look}},
      {MakeDocx("<w:p><m:oMathPara><m:oMath><m:r><m:t>x+1</m:t></m:r></m:oMath></m:oMathPara></w:p>"),
       {"équations devenues du texte"}},
      {MakeDocx("<w:p><w:r><w:drawing><wp:inline><a:graphic><a:graphicData><c:chart/></a:graphicData></a:graphic>"
                "</wp:inline></w:drawing></w:r></w:p>"),
       {objects}},
      {R"({\rtf1 a{\mmath{\*\moMath{\mr x}}}\par})", {objects}},
      {MakeOdt("<text:p><draw:frame><draw:object/></draw:frame><draw:frame><draw:object/><draw:image "
               "xlink:href='a.png'/></draw:frame></text:p>",
               "", "", {{"a.png", LoadFileBytes(Fixture("pictures/rgb8.png"))}}),
       {objects}},
      {MakeOdt("<text:p><draw:frame><draw:object xlink:href='./A'/></draw:frame></text:p>", "", "",
               {{"A/content.xml", "<math><mi>x</mi></math>"}}),
       {"équations devenues du texte"}},
      {MakeOdt("<text:p><draw:frame><draw:image xlink:href='a.svm'/></draw:frame></text:p>", "", "",
               {{"a.svm", "VCLMTF"}}),
       {pictures}},
  };
  for (const auto& [bytes, losses] : cases) {
    TDoc doc;
    // The format is found from the bytes, so the cases pass through the readers for RTF, DOC, DOCX
    // and ODT. It must also be found when a byte order mark and blanks stand before the RTF.
    TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, DetectFormat(bytes));
    ASSERT_TRUE(doc.Load(options));
    // The list is part of the options, which is why they are kept in a variable. Messages are cut
    // to 60 bytes, since several cases are whole packages.
    EXPECT_EQ(options.Losses, losses) << bytes.substr(0, 60);
    // This holds even for the cases whose list is empty: something was left out, but nothing that
    // is worth naming to the user.
    EXPECT_TRUE(doc.LostContent);
  }
}

TEST(AfterLoad, StylesAreRenumberedWhenNormalComesLate) {
  TDoc doc;
  TDocOpeningOptions options;
  // The step is run by itself on styles made by hand, so their order and links are known exactly.
  TLoadContext context(doc, options);
  for (const char16_t* name : {u"Mine", u"Normal"}) doc.Styles.NewStyle()->StoredName = name;
  // Mine is number 0, is based on Normal, number 1, and is used by the paragraph. When Normal
  // moves to 0, both references have to move with the styles: the base becomes 0 and the style of
  // the paragraph 1. Otherwise Mine would be based on itself and the paragraph would silently turn
  // into Normal.
  doc.Styles[0]->BasedOn = 1;
  doc.Pars[0]->Format.Set(ppStyle, 0);
  NormalizeLoadedStyles(context);
  EXPECT_EQ(doc.Styles[0]->Id, siNormal);
  EXPECT_EQ(doc.Styles[1]->StoredName, u"Mine");
  EXPECT_EQ(doc.Styles[1]->BasedOn, 0);
  EXPECT_EQ(doc.Pars[0]->Format[ppStyle], 1);
}

// Answers the program's questions for as long as it lives. It registers itself when made and
// leaves no one registered when destroyed, so two must not overlap: the end of the first would
// also silence the second.
struct TQuestions : TFileQuestions {
  explicit TQuestions(bool answer) : Answer(answer) { SetFileQuestions(this); }
  ~TQuestions() override { SetFileQuestions(nullptr); }
  // The places are those of the latest question only, whereas the count goes on over the whole
  // life of the object.
  bool AskLoadLinkedPictures(const std::vector<std::u16string>& places, bool) override {
    Places = places;
    Count++;
    return Answer;
  }
  bool Answer;
  int Count = 0;
  std::vector<std::u16string> Places;
};

TEST(AfterLoad, MarginsBeyondThePageLeaveRoomForItsText) {
  TDoc doc;
  // Left and right add up to 4000000000, more than 32 bits with a sign can hold, so the margins
  // have to be limited before they are added.
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\margl2000000000\margr2000000000\margt2000000000\margb2000000000 a\par})"));
  const TPageSetup& setup = doc.Sections[0]->PageSetup;
  // More than half of the width must be left for text, and below, the margins at top and bottom
  // together must take less than half of the height.
  EXPECT_GT(setup.TextWidth(), setup.Width / 2);
  EXPECT_LT(setup.Top + setup.Bottom, setup.Height / 2);
}

TEST(AfterLoad, LinkedPicturesAreLoadedOnlyAfterAsking) {
  TDoc source;
  TShape shape(source);
  shape.Props.SetProp(spFillColor, 0xFF);
  shape.MakeFillPicture();
  // The shape makes a real picture file, so that there is something to load when the answer is
  // yes.
  const std::u16string file = shape.Graphic->FileName();
  // C++, RTF and the field code each halve the backslashes: the sixteen before "host" become
  // eight, then four, then two, which is how the path of a share begins.
  const std::string rtf = "{\\rtf1{\\field{\\*\\fldinst INCLUDEPICTURE \"" + std::string(file.begin(), file.end()) +
                          "\"}}{\\field{\\*\\fldinst INCLUDEPICTURE \"\\\\\\\\\\\\\\\\host\\\\\\\\share\"}}\\par}";
  for (const bool answer : {false, true}) {
    TQuestions questions(answer);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(rtf));
    EXPECT_EQ(questions.Places, std::vector{file});  // a share is never even asked for
    doc.UpdateFieldIndex();
    // A picture that is loaded replaces its field, so a yes leaves only the field of the share.
    // After a no, both fields are still there.
    EXPECT_EQ(doc.Fields.Count(), answer ? 1 : 2);
  }
  TQuestions questions(true);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a{\\field{\\*\\fldinst INCLUDEPICTURE \"" + std::string(file.begin(), file.end()) +
                            "\"}{\\fldrslt xy}}\\par}"));
  EXPECT_EQ(doc.Shapes.Count(), 1);
  EXPECT_EQ(doc.GetParLength(0), 4);
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1{\\field{\\*\\fldinst INCLUDEPICTURE \"" + FixtureFile("pictures/colour%2Ejpg") +
                            "\"}}\\par}"));
  // The name was written with %2E in place of its dot. It has to be decoded before the question is
  // asked, so that the user sees the real path.
  EXPECT_EQ(questions.Places.back(), Fixture("pictures/colour.jpg"));
}

TEST(AfterLoad, PicturesThatAreLoadedLaterFillTheirGaps) {
  // The blip has a link but no embedded image, so the size in wp:extent is all that is known of
  // the picture until it is loaded.
  const std::string body =
      "<w:p><w:r><w:drawing><wp:inline><wp:extent cx='1905000' cy='635000'/><a:graphic><a:graphicData><pic:pic>"
      "<pic:blipFill><a:blip r:link='1'/></pic:blipFill></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing>"
      "</w:r></w:p>";
  const TEntries parts = {{"word/_rels/document.xml.rels", "<Relationships><Relationship Id='1' Target='" +
                                                               FixtureFile("pictures/colour.jpg") +
                                                               "' TargetMode='External'/></Relationships>"}};
  // Kept in an optional so that its life can be ended halfway: the document is first read with a
  // refusal and then, once saved, read again with consent.
  std::optional<TQuestions> questions(false);
  TDoc refused;
  ASSERT_TRUE(refused.LoadBytes(MakeDocx(body, parts), dfDOCX));
  // The old object goes before the new one registers, because its destructor leaves no one to
  // answer.
  questions.reset();
  questions.emplace(true);
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(refused.WriteBytes(format), format));
    ASSERT_EQ(doc.Shapes.Count(), 1) << format;
    // There are 635 EMU to a twip, so 1905000 by 635000 makes 3000 by 1000. The size comes from
    // the gap in the first file and must survive each format, whatever the picture itself
    // measures.
    EXPECT_NEAR(doc.Shapes[0]->GetSize().cx, 3000, 30) << format;
    EXPECT_NEAR(doc.Shapes[0]->GetSize().cy, 1000, 30) << format;
  }
  EXPECT_GT(questions->Count, 0);
}

TEST(AfterLoad, WhatWasAskedOnceIsNotAskedOfCopies) {
  // The result of the field is only a blank, so after a refusal there is hardly a trace of the
  // picture in the text.
  const std::string rtf = "{\\rtf1 a{\\field{\\*\\fldinst INCLUDEPICTURE \"" + FixtureFile("pictures/colour.jpg") +
                          "\"}{\\fldrslt  }}b\\par c\\par d\\par}";
  for (const bool answer : {false, true}) {
    TQuestions questions(answer);
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    ASSERT_TRUE(doc.LoadBytes(rtf));
    doc.Selection = doc.GetParRange(0);
    DuplicateSelection(doc);
    CopySelectionTo(doc, {3, 0}, true);
    doc.SaveCopyToFile(MakeTempFileNameOfKind(0), {.Format = dfDOCX, .ToMemory = false, .Range = doc.GetParRange(0)});
    // Loading asked once. Duplicating, copying within the document and saving a part of it pass
    // the same link through again, yet they must not ask, whether the first answer was yes or no.
    EXPECT_EQ(questions.Count, 1);

    // Two separate places are selected, so a single paste puts its content in twice.
    TCompoundFragment places(TFragment{{0, 0}, {0, 1}});
    places.Add({{2, 0}, {2, 1}});
    doc.SelectRanges(places);
    const int before = doc.Shapes.Count();
    ASSERT_TRUE(Paste(doc, {.Data = rtf}));  // from elsewhere
    // The same link in text from elsewhere is a new matter and is asked about again, but once for
    // the paste and not once for each place.
    EXPECT_EQ(questions.Count, 2);
    // With consent each of the two places gets its picture; after a refusal neither does.
    EXPECT_EQ(doc.Shapes.Count() - before, answer ? 2 : 0);
  }
}

// Another program would take it away with the entries. The user may have changed it here or there.
TEST(AfterLoad, ATableOfContentsHasItsTitleInFrontInFiles) {
  TDoc doc;
  // The title is the first paragraph of the field's result, in the style TOC Title, while the code
  // carries another one, "Table". The two disagree on purpose.
  ASSERT_TRUE(doc.LoadBytes(
      R"({\rtf1{\stylesheet{Normal;}{\s1 toc 1;}{\s2 TOC Title;}}\s2{\field{\*\fldinst TOC \\o "1-3" \\e "Table"})"
      R"({\fldrslt Sommaire\par\pard\s1 Un\tab 1\par}}\pard fin\par})"));
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    const std::string file = doc.WriteDocument({.Format = format, .ToMemory = false});
    // Only RTF can be searched as plain text. The title must come before the instruction of the
    // field, and so outside it.
    EXPECT_TRUE(format != dfRTF || file.find("Sommaire") < file.find("fldinst")) << file;
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(file, format));
    const TField* table = again.FindFieldOfType({0, 1}, ftToc);
    ASSERT_TRUE(table) << format;
    // The title that stood in the text wins over the "Table" of the code, and it is taken back
    // into the field on reading. If it were left outside, the next saving could write it twice.
    EXPECT_EQ(ParseTocField(table->Code).Title, u"Sommaire");
    EXPECT_EQ(again.GetFieldRange(*table).End.Par, 1);
  }
}

}  // namespace

TEST(AfterLoad, ColumnsInFrontOfANewPageStayEquallyHigh) {
  // The second section goes on without a break, but its first paragraph starts a page. With one
  // column the two together are simply a section on a new page. With two, the break has to stay
  // continuous, because that is what makes the columns before it equally high.
  for (const int columns : {1, 2}) {
    TDoc doc;
    const std::string text =
        "{\\rtf1\\cols" + std::to_string(columns) + " a\\par\\sect\\sectd\\sbknone\\pagebb b\\par}";
    ASSERT_TRUE(doc.LoadBytes(text));
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, columns > 1 ? sbContinuous : sbNextPage);
  }
}

TEST(AfterLoad, APageBegunBehindColumnsHasTheMarginsOfItsSection) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1\margl1417{\header h\par}\cols2 a\sect\sectd\sbknone\marglsxn851\pagebb b\par})"));
  // One left margin per page, taken from the section to which the page belongs. The list therefore
  // shows the number of pages as well.
  const auto margins = [](TDoc& shown) {
    shown.PaginateAll();
    std::vector<int32_t> found;
    for (const auto& page : shown.Pages) found.push_back(page->Section->PageSetup.Left);
    return found;
  };
  // The second page is begun by a paragraph and not by the section break, yet it must have the 851
  // of the new section and not the 1417 of the old.
  const std::vector<int32_t> own{1417, 851};
  EXPECT_EQ(margins(doc), own);
  for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
    TDoc reopened;
    ASSERT_TRUE(reopened.LoadBytes(doc.WriteBytes(format), format));
    EXPECT_EQ(margins(reopened), own) << format;
  }
  // Only this one property is set in the request, so the rest of the paragraph's format is left as
  // it is.
  TParFormat request;
  request.Set(ppPageBreakBefore, 0);
  doc.Do.Run(daFormatParagraphs, [&] { doc.FormatParagraphs(MakeFragment(1, 0, 1, 0), request); });
  // Without the page break the second section goes on below the first, on a page that keeps the
  // margins it was begun with. One page is left, with 1417.
  EXPECT_EQ(margins(doc), std::vector{1417});
  doc.Undo();
  EXPECT_EQ(margins(doc), own);
}

TEST(AfterLoad, TextForAnotherPaperBeginsAPage) {
  // One letter per page, L for a width above 15000 and P otherwise: 16838 gives L, 11906 gives P.
  const auto pages = [](TDoc& doc) {
    doc.PaginateAll();
    std::string found;
    for (const auto& page : doc.Pages) found += page->Section->PageSetup.Width > 15000 ? 'L' : 'P';
    return found;
  };
  // The rounded size differs from 11906 by 16838 by only 1 and 2. That is the same paper, so no
  // new page may begin, and the result is a single "P".
  const std::string wide = "\\pgwsxn16838\\pghsxn11906\\lndscpsxn", rounded = "\\pgwsxn11907\\pghsxn16840";
  for (const auto& [first, second, shown] :
       {std::tuple{std::string(), wide, "PL"}, {wide, std::string(), "LP"}, {std::string(), rounded, "P"}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1\\paperw11906\\paperh16838\\sectd" + first + " a\\par\\sect\\sectd\\sbknone" +
                              second + " b\\par}"));
    EXPECT_EQ(pages(doc), shown);
    // Who makes it go on all the same finds it so in the file.
    for (const TBreakKind kind : {TBreakKind(doc.Sections[0]->Format.BreakKind), sbContinuous}) {
      // The first round sets the kind that loading chose, the second forces a continuous break.
      // The list of kinds is made before the loop starts, so the first change does not affect it.
      doc.Do.SetSectionBreak(doc.Sections[0]->LastPar, kind);
      // No particular result is asked for here. Whatever the document shows after the change, it
      // must show again when read from each format.
      const std::string before = pages(doc);
      for (const TDocFormat format : {dfRTF, dfDOCX, dfDOC}) {
        TDoc again;
        ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
        EXPECT_EQ(pages(again), before) << format;
      }
    }
  }
}

TEST(AfterLoad, ColumnsOnAnotherPaperKeepTheirWidths) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes(R"({\rtf1\paperw11906\paperh16838\margl1417\margr1417 a\par\sect\sectd\sbknone)"
                    R"(\pgwsxn16838\pghsxn11906\lndscpsxn\cols2\colno1\colw8000\colsr300\colno2\colw5704 b\par})"));
  // The last section of the main text is the wide one. Its columns fill the line exactly: 8000 +
  // 300 + 5704 = 14004, which is 16838 less two margins of 1417. Measured against the narrow
  // paper, where only 9072 is left, they would have to shrink.
  const TSection& wide = *doc.GetSection(doc.GetStoryEnd(stMainText));
  EXPECT_NEAR(wide.GetColumnExtent(0).Width, 8000, 2);
  EXPECT_NEAR(wide.GetColumnExtent(1).Width, 5704, 2);
}

TEST(AfterLoad, APageThatOnlyAStyleBeginsGoesWithTheStyle) {
  // Both the style and the paragraph ask for a new page. As the paragraph only repeats its style,
  // the page belongs to the style and should go if the style is changed.
  const std::string styles = "{\\rtf1{\\stylesheet{Normal;}{\\s1\\pagebb Chant;}}a\\par\\sect\\sectd\\sbknone";
  // Turning the section break into a page break would fix the page for good, so it stays
  // continuous. A header of its own is reason enough for the section to begin a page, whatever the
  // style says.
  for (const auto& [section, kind] : {std::pair{"", sbContinuous}, {"{\\header h\\par}", sbNextPage}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(styles + section + "\\pard\\s1\\pagebb b\\par}"));
    EXPECT_EQ(doc.Sections[0]->Format.BreakKind, kind) << section;
  }
}

TEST(AfterLoad, StylesInheritTheirOutlineLevelOrSayAnother) {
  TDoc doc;
  ASSERT_TRUE(
      doc.LoadBytes("{\\rtf1{\\stylesheet{Normal;}{\\s1\\sbasedon0 heading 1;}{\\s2\\sbasedon1\\outlinelevel0 Annexe;}"
                    "{\\s3\\sbasedon1 Chapeau;}}\\s1 a\\par\\s2 b\\par\\s3 c\\par}"));
  // Annexe says level 0, which its base, heading 1, has already. The value is therefore not stored
  // but inherited.
  EXPECT_EQ(doc.Styles[doc.Styles.FindStyle(u"Annexe")]->ParFormat[ppOutlineLevel], Unset);
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    TDoc again;
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
    EXPECT_EQ(GetOutlineLevel(*again.Styles[again.Styles.FindStyle(u"Annexe")]), 0) << format;
    // Chapeau is based on heading 1 too but names no level. In RTF this means body text and not
    // the level of the base, so the style must say so itself, and the other formats must keep it.
    EXPECT_EQ(GetOutlineLevel(*again.Styles[again.Styles.FindStyle(u"Chapeau")]), BodyText) << format;
  }
}
