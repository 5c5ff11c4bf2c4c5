// Word binary files as other programs write them.
#include <gtest/gtest.h>

#include <functional>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/files/Backups.h"
#include "formats/interchange/doc/Escher.h"
#include "formats/interchange/doc/ReadRows.h"
#include "formats/paste/Copy.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "tests/formats/doc/WordFileBuilder.h"
#include "tests/helpers/DescribeDocument.h"

namespace worddoc {
namespace {

using namespace std::literals;

const std::string Special = Sprm(sprmCFSpec, 1), InTable = Sprm(sprmPFInTable, 1);

// "|" ends a paragraph, "§" a section, "]" a cell, "/" a row; "^" is a page break, "*" a note's number, "@" a picture.
std::string Outline(TDocModel& doc) {
  std::u16string text;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    // The number of a list is not part of the paragraph's text and has to be put in front of it.
    if (doc.Pars[par]->GetList()) text += doc.Pars[par]->GetListNumberText();
    text += doc.Pars[par]->GetText();
  }
  // The code itself is the index into 17 signs, so 2 gives "|" and 16 gives "*". A tab shows as a
  // space, and codes without a sign of their own as a dot.
  for (char16_t& c : text) c = c < 17 ? u"..|§]/..^ @.....*"[c] : c;
  return WideToUtf8(text);
}

// The flag must be set before loading, so that the last paragraph keeps its mark and outlines end
// in "|". A failed load is only noted here, since gtest's ASSERT macros cannot be used in a
// function that returns a value.
std::unique_ptr<TDoc> Read(const TWordFileBuilder& file) {
  auto doc = std::make_unique<TDoc>();
  doc->StateFlags.set(sfEndWithParMark);
  EXPECT_TRUE(doc->LoadBytes(file.Bytes(), dfDOC));
  return doc;
}

TCharFormat FormatAt(TDoc& doc, int par, int offset) { return doc.Pars[par]->GetPlainFormat(offset + 1); }

TEST(DocReader, PiecesOfBothWidthsWithTheirModifiers) {
  TByteWriter fonts;
  // The length byte leaves itself out: 3 + 1 + 35 = 39 bytes and 8 for the name with its final
  // zero.
  fonts.Long(1).Byte(39 + 8).Zeros(3).Byte(204).Zeros(35).Utf16(u"Cyr").Word(0);
  TWordFileBuilder file;
  // The narrow piece is in the Cyrillic font and must still read é and œ: here the font's charset
  // has no say over the bytes.
  file.Block(FontTable, fonts.Data).Text(u"é\x9C", {.Chars = Sprm(sprmCFtcAscii, 0)}).Text(u"Пé", {.Wide = true});
  // With the low bit clear, the modifier itself holds one property, number 85 with the value 1,
  // which is bold. With the low bit set it refers to stored modifiers instead, from which "c" gets
  // its size 36.
  file.Text(u"b", {.Modifier = 85 << 1 | 1 << 8}).Text(u"c\r", {.Chars = Sprm(sprmCLid, 255), .Modifier = 1});
  const auto doc = Read(file);
  EXPECT_EQ(Outline(*doc), "éœПébc|");
  EXPECT_EQ(FormatAt(*doc, 0, 3)[cpBold], 0);
  EXPECT_EQ(FormatAt(*doc, 0, 4)[cpBold], 1);
  EXPECT_EQ(FormatAt(*doc, 0, 4)[cpSize], 20);
  EXPECT_EQ(FormatAt(*doc, 0, 5)[cpSize], 36);
  EXPECT_EQ(FormatAt(*doc, 0, 5)[cpLanguage], NoProofing);
  EXPECT_FALSE(doc->LostContent);
}

TEST(DocReader, TogglesInvertTheStyleAndStylesTheirBase) {
  // 0x81 means the opposite and 0x80 the same as the style. In a paragraph of a bold style, "a" is
  // therefore plain and "b" bold; for "c" the second inversion undoes the first.
  const std::string invert = Sprm(sprmCFBold, 0x81);
  TWordFileBuilder file;
  file.Style(0, NoStyle, u"Standard", "", "").Style(UserStyle, 0, u"Fort,f", Sprm(sprmPFKeep, 0x81), invert);
  // This style inverts its bold base and ends up plain. It has no name and must get one from its
  // number, 48. The two styles behind it are based on each other, a circle in which one link has
  // to be cut.
  file.Style(48, 1, u"", Sprm(sprmPFKeep, 0x81), invert)
      .Style(UserStyle, 4, u"A", "", "")
      .Style(UserStyle, 3, u"B", "", "");
  file.Text(u"a", {.Chars = invert})
      .Text(u"b", {.Chars = Sprm(sprmCFBold, 0x80)})
      .Text(u"c", {.Chars = invert + invert});
  // The paragraph's style comes with its mark, so "a", "b" and "c" are in style 1 although their
  // own pieces do not say so.
  const auto doc = Read(file.Text(u"\r", {.Style = 1}));
  for (int i = 0; i < 3; i++) EXPECT_EQ(FormatAt(*doc, 0, i)[cpBold], i > 0) << i;
  const TStyleList& styles = doc->Styles;
  EXPECT_EQ(styles[1]->StoredName, u"Fort");
  EXPECT_EQ(styles[2]->StoredName, u"List Bullet");
  for (const int style : {1, 2}) {
    EXPECT_EQ(styles[style]->CharFormat[cpBold], style == 1);
    EXPECT_EQ(styles[style]->ParFormat[ppKeepTogether], style == 1);
  }
  EXPECT_TRUE(styles[3]->BasedOn == -1 || styles[4]->BasedOn == -1);
}

TEST(DocReader, AStyleTakesAwayTheShadeOfItsBaseAndHyphenatesAlone) {
  const std::string yellow = Sprm(sprmCHighlight, 7), pink = Sprm(sprmCShd, WriteShading(0xCBC0FF)),
                    none = Sprm(sprmCShd, WriteShading(AutoColor));
  TWordFileBuilder file;
  file.Style(0, NoStyle, u"Normal", Sprm(sprmPFNoAutoHyph, 1), pink)
      .Style(UserStyle, 0, u"A", Sprm(sprmPFNoAutoHyph, 0), none);
  // Taking away the shade must not take away a highlight: "b" has both modifiers and stays yellow,
  // whereas "a" loses the pink of its base.
  const auto doc = Read(file.Text(u"a", {.Style = 1}).Text(u"b", {.Chars = yellow + none}).Text(u"\r", {.Style = 1}));
  EXPECT_EQ(FormatAt(*doc, 0, 0)[cpHighlight], AutoColor);
  EXPECT_EQ(FormatAt(*doc, 0, 1)[cpHighlight], 0x00FFFF);
  // Normal forbids hyphenation and the style of this paragraph allows it again, which is enough
  // for the document.
  EXPECT_TRUE(doc->Hyphenation.Automatic);
}

TEST(DocReader, TwelveEndsASectionOnlyAtItsBoundary) {
  TWordFileBuilder file;
  file.Text(u"a\fb\f").Text(u"c\f").Text(u"\r");
  // The ends count characters from the start: the \f at 3 and at 5 are the last of their sections,
  // while the one at 1 lies inside and stays a page break.
  file.Sections({{4, ""}, {6, Sprm(sprmSBkc, 4) + Sprm(sprmSXaPage, 9000) + Sprm(sprmSDxaColWidth, 200)}, {7, ""}});
  const auto doc = Read(file);
  EXPECT_EQ(Outline(*doc), "a^b§c§|");
  ASSERT_EQ(doc->Sections.size(), 3u);
  EXPECT_EQ(doc->Sections[0]->PageSetup.Width, 12240);
  // The file states the kind of break with the section that it begins, the model with the section
  // before it, so the 4 of the second one is found in the first.
  EXPECT_EQ(doc->Sections[0]->Format.BreakKind, sbOddPage);
  EXPECT_EQ(doc->Sections[1]->PageSetup.Width, 9000);
}

TEST(DocReader, TheBindingIsAPartOfTheMarginAndTheFirstPageMayBeEven) {
  TWordFileBuilder file;
  file.Text(u"a\r").Sections({{2, Sprm(sprmSDzaGutter, 300) + Sprm(sprmSDxaLeft, 1000) + Sprm(sprmSBkc, 3)}});
  const auto doc = Read(file);
  EXPECT_EQ(doc->Sections[0]->PageSetup.Left, 1300);
  // No break stands before the first section, so its wish to begin on an even page becomes the
  // page number 2.
  EXPECT_EQ(doc->Sections[0]->PageNumberStart, 2);
}

TEST(DocReader, SpacesAddUpInFilesTooOldToSaySo) {
  // Both blocks hold only zeros, so it is their size that decides: the shorter one must turn the
  // flag on.
  for (const size_t size : {500, 544}) {
    TWordFileBuilder file;
    file.Text(u"a\r").Block(Settings, std::string(size, '\0'));
    EXPECT_EQ(Read(file)->StateFlags[sfSpacesAddUp], size == 500);
  }
}

TEST(DocReader, OverridesShareAListUnlessTheyRestartIt) {
  TByteWriter lists, overrides;
  // One list with the id 7 and a single level that starts at 1. The 4 is the length of the level's
  // paragraph modifiers, the indent added behind it.
  lists.Word(1).Long(7).Zeros(22).Word(1).Long(1).Zeros(21).Byte(4).Zeros(2).Add(Sprm(sprmPDxaLeft80, 720));
  // Two characters: \0 is replaced by the number of the first level, and the dot follows. The sv
  // suffix keeps the string from ending at its zero.
  lists.Word(2).Utf16(u"\0."sv);
  // Three overrides of the same list 7. Only the last carries a change of level, whose new start
  // is 5.
  overrides.Long(3)
      .Long(7)
      .Zeros(12)
      .Long(7)
      .Zeros(12)
      .Long(7)
      .Zeros(8)
      .Long(1)
      .Long(-1)
      .Long(-1)
      .Long(-1)
      .Long(5)
      .Long(0x10);
  TWordFileBuilder file;
  file.Block(ListTable, lists.Data).Block(ListOverrides, overrides.Data).Style(0, NoStyle, u"", Sprm(sprmPIlfo, 1), "");
  file.Text(u"a\r").Text(u"b\r", {.Par = Sprm(sprmPIlfo, 2) + Sprm(sprmPDxaLeft80, 100)});
  // List levels go from 0 to 8, so 9 takes the paragraph out of the list that its style puts it
  // in.
  const int bodyText = 9;
  file.Text(u"c\r", {.Par = Sprm(sprmPIlfo, 3)}).Text(u"d\r", {.Par = Sprm(sprmPIlfo, 0)});
  const auto doc = Read(file.Text(u"e\r", {.Par = Sprm(sprmPIlvl, bodyText)}).Text(u"f\r"));
  // "b" goes on counting from "a" under another override, and "f" goes on with 3, as neither the
  // restarted "c" nor the two paragraphs without numbers count for it.
  EXPECT_EQ(Outline(*doc), "1. a|2. b|5. c|d|e|3. f|");
  EXPECT_EQ(doc->Pars[0]->Format[ppLeftIndent], 720);
  EXPECT_EQ(doc->Pars[1]->Format[ppLeftIndent], 100);
  EXPECT_EQ(doc->Pars[3]->Format[ppLeftIndent], 0);  // which has left the list
}

TEST(DocReader, Word6WithNumberingAnOddHeaderAndAnEndnoteBehindComments) {
  TByteWriter fonts, numbered;
  // The first word is the length of the table with itself, 2 + 10; the 9 is that of the font
  // without its own byte.
  fonts.Word(12).Byte(9).Zeros(3).Byte(204).Byte(0).Add("Cyr\0"sv);
  // The block announced as 52 bytes has 20 of settings and 32 for the text, of which ")" is the
  // first. It starts at 3, hence III) and IV).
  numbered.Byte(13)
      .Byte(10)
      .Byte(12)
      .Byte(52)
      .Byte(nsUpperRoman)
      .Byte(0)
      .Byte(1)
      .Zeros(7)
      .Word(3)
      .Zeros(8)
      .Add(")")
      .Zeros(31);
  TWordFileBuilder file(true);
  // Unlike in the newer format, the charset of the font decides here: \xC4\xE0 in the Cyrillic
  // font are Да. Modifiers are also shorter, with one byte for the property and one for its value.
  file.Text(u"\xC4\xE0\r", {.Chars = "\x55\1", .Par = numbered.Data}).Text(u"b\2\r", {.Par = numbered.Data + "\5\1"});
  // The 20 characters of the comment lie between the headers and the endnotes. They are left out
  // of the document but must be counted, or the endnote would be read from the wrong place.
  file.Story(wsHeaders).Text(u"tete\r\r\r").Story(wsComments).Text(u"un long commentaire\r");
  file.Story(wsEndnotes).Text(u"\2 fin\r\r").Sections({{6, "\x99\2"}}).Block(FontTable, fonts.Data);
  file.Block(StoryPlaces[wsHeaders].Texts, Plc({0, 6, 7})).Block(StoryPlaces[wsEndnotes].Texts, Plc({0, 6, 7}));
  file.Block(StoryPlaces[wsEndnotes].References, Plc({4, 9}, "\1\0"sv));
  // Read() states the format, so only this line checks that such a file is recognised without
  // being told.
  ASSERT_EQ(DetectFormat(file.Bytes()), dfDOC);
  const auto doc = Read(file);
  EXPECT_EQ(Outline(*doc), "III) Да|IV) b*|* fin|tete|");
  EXPECT_EQ(FormatAt(*doc, 0, 0)[cpBold], 1);
  EXPECT_EQ(doc->Pars[1]->Format[ppAlignment], paCenter);
  for (size_t slot = 0; slot < HeaderSlotCount; slot++)
    EXPECT_EQ(doc->Sections[0]->HeaderFooters[slot] != nullptr, slot == hsHeader);
  EXPECT_TRUE(doc->FindMarkOfKind({2, 0}, fkNoteMark));
}

TEST(DocReader, WhatIsLeftOutIsNotedAndNoOtherTextGoesWithIt) {
  const auto text = [](std::u16string_view text, std::string chars = {}, std::string par = {}) {
    return TWordFileBuilder().Text(u"a").Text(text, {chars, par});
  };
  // Adds a footnote whose reference is at place 1, right behind the "a" that text() puts first.
  const auto note = [](TWordFileBuilder file) {
    file.Text(u"\r").Story(wsFootnotes).Text(u"\2note\r\r").Block(StoryPlaces[wsFootnotes].Texts, Plc({0, 6, 7}));
    return file.Block(StoryPlaces[wsFootnotes].References, Plc({1, 3}, "\1\0"sv));
  };
  // In a field, \x13 opens, \x14 parts the instruction from the result and \x15 closes. An unknown
  // field keeps its result and counts as a loss; an index entry disappears without being one; a
  // field that is not closed gives its instruction as text. A deleted reference takes its note
  // with it, and hidden or inserted text stays but loses that property.
  const struct {
    TWordFileBuilder File;
    std::string Outline;
    bool Lost;
  } cases[] = {
      {text(u"\x13 PAGE \x14"
            "1\x15\x13 XE \"x\" \x15\x13 TITLE \x15\r"),
       "a1 |", false},
      {text(u"xyz\r", Special), "axyz|", false},
      {note(text(u"\2", Special)), "a*|*note|", false},
      {note(text(u"\2", Special + Sprm(sprmCFRMarkDel, 1))), "a|", true},
      {text(u"\x13 PAGE b\rc\r"), "a PAGE b|c|", true},
      {text(u"\x13 INCONNU \x14"
            "b\x15\r"),
       "ab|", true},
      {text(u"\x13 IF \x13 PAGE \x14"
            "1\x15 \x14"
            "b\x15\r"),
       "ab|", false},
      {text(u"\1b\r", Sprm(sprmCPicLocation, 99999)), "ab|", true},
      {text(u"b\r", Sprm(sprmCFRMarkIns, 1)), "ab|", true},
      {text(u"b\r", Sprm(sprmCFVanish, 1)), "ab|", true},
      {text(u"b\r", "", Sprm(sprmPFBiDi, 1)), "ab|", true},
      {text(u"b\r", "", Sprm(sprmPDxaAbs, 500)), "ab|", true},
      {text(u"\r").Sections({{2, Sprm(sprmSBrc80, 0x0108)}}), "a|", true},
      {text(u"\r", "", InTable)
           .Text(u"\r", {.Par = InTable + Sprm(sprmPFInnerTtp, 1)})
           .Text(u"\7", {.Par = InTable})
           .Text(u"\7", {.Par = InTable + Sprm(sprmPFTtp, 1)})
           .Text(u"\r"),
       "a|]/|", true},
  };
  for (const auto& [file, outline, lost] : cases) {
    const auto doc = Read(file);
    EXPECT_EQ(Outline(*doc), outline);
    EXPECT_EQ(doc->LostContent, lost) << outline;
  }
}

TEST(DocReader, WhatStoodInAFrameStaysAtItsSide) {
  const std::string right = Sprm(sprmPDxaAbs, AtRight);
  const auto doc =
      Read(TWordFileBuilder().Text(u"a\r", {.Par = right}).Text(u"b\r", {.Par = right + Sprm(sprmPDxaWidth, 900)}));
  // Without a width, the frame's place at the right becomes the alignment of the paragraph. With a
  // width of its own the paragraph keeps its text at the left.
  EXPECT_EQ(doc->Pars[0]->Format[ppAlignment], paRight);
  EXPECT_EQ(doc->Pars[1]->Format[ppAlignment], paLeft);
}

TEST(DocReader, AColumnBreakThatStandsForAMarkEndsItsParagraph) {
  const std::string right = Sprm(sprmPJc, 2);
  // The first \x0E is the last character with the default paragraph format, so it ends a paragraph
  // and the break opens the next one. The second lies between letters of one format and remains
  // within the text.
  const auto doc =
      Read(TWordFileBuilder().Text(u"a\x0E").Text(u"b\x0E"
                                                  u"c\r",
                                                  {.Par = right}));
  EXPECT_EQ(Outline(*doc), "a|.b.c|");
  EXPECT_EQ(doc->Pars[0]->Format[ppAlignment], paLeft);
  EXPECT_EQ(doc->Pars[1]->Format[ppAlignment], paRight);
}

TEST(DocReader, CellsBeyondTheLastKeepTheirText) {
  TWordFileBuilder file;
  for (int cell = 0; cell < 65; cell++) file.Text(cell < 62 ? u"\7" : u"x\7", {.Par = InTable});
  file.Text(u"\7", {.Par = Sprm(sprmPHugePapx, 0)}).Text(u"\r");
  // The row's modifiers are too long for the usual place, so the paragraph only points to offset 0
  // of the data. They end with a pointer to that same offset: a reader that kept following it
  // would not come to an end.
  const std::string row =
      InTable + Sprm(sprmPFTtp, 1) + Sprm(sprmTInsert, 65 << 8 | 100 << 16) + Sprm(sprmPHugePapx, 0);
  file.Data = TByteWriter().Word(row.size()).Add(row).Data;
  const auto doc = Read(file);
  // The text of cells 62, 63 and 64 is gathered in the last cell there is, as three paragraphs.
  // This cell also takes the width of the other two, so its edge is at 65 × 100 = 6500.
  EXPECT_EQ(Outline(*doc), std::string(62, ']') + "x|x|x]/|");
  EXPECT_EQ(doc->GetTableRow(0)->CellRight(62), 6500);
  EXPECT_TRUE(doc->LostContent);
}

TEST(DocReader, CellsAreInsertedDeletedAndSized) {
  // The low byte is the first cell, the next a count or the cell to stop before, the high word a
  // width. Three cells of 1000 become 1000, 2000, 1000, 1000; the first two are set to 1500; the
  // third is deleted. The last deletion begins beyond the row and must change nothing.
  const std::string sprms = Sprm(sprmTInsert, 3 << 8 | 1000 << 16) + Sprm(sprmTInsert, 1 | 1 << 8 | 2000 << 16) +
                            Sprm(sprmTDxaCol, 2 << 8 | 1500 << 16) + Sprm(sprmTDelete, 2 | 3 << 8) +
                            Sprm(sprmTDelete, 9 | 200 << 8);
  std::vector<int32_t> edges;
  for (const TTableCell& cell : ReadRow(ParseSprms(sprms, false), false, 0).Format.Cells)
    edges.push_back(cell.RightEdge);
  EXPECT_EQ(edges, (std::vector{1500, 3000, 4000}));
}

TEST(DocReader, ATableThatFloatsKeepsItsPlaceAcrossThePage) {
  // -4 and -8 are not distances but stand for centred and right, so the left edge stays 0. In the
  // last case the place counts from the edge of the paper, and the margin of 1440 is taken off:
  // 900 - 1440 = -540.
  const struct {
    std::string Place;
    int32_t LeftEdge, Alignment;
  } cases[] = {
      {Sprm(sprmTDxaAbs, -500), -500, 0},
      {Sprm(sprmTDxaAbs, -4), 0, 1},
      {Sprm(sprmTDxaAbs, -8), 0, 2},
      {Sprm(sprmTPc, 0x80) + Sprm(sprmTDxaAbs, 900), -540, 0},  // from the edge of the paper
  };
  for (const auto& [place, left, alignment] : cases) {
    const std::string sprms = Sprm(sprmTInsert, 1 << 8 | 1000 << 16) + place;
    const TRowFormat row = ReadRow(ParseSprms(sprms, false), false, 1440).Format;
    EXPECT_EQ(row.LeftEdge, left);
    // The right edges of the cells are measured from the same origin as the row and must move with
    // it.
    EXPECT_EQ(row.Cells[0].RightEdge, left + 1000);
    EXPECT_EQ(row.Alignment, alignment);
  }
}

TEST(DocReader, LettersDeletedAtTheBeginningOfARowLeaveTheOneAboveIt) {
  const std::string rowEnd = InTable + Sprm(sprmPFTtp, 1) + Sprm(sprmTInsert, 1 << 8 | 1000 << 16);
  const std::string deleted = Sprm(sprmCFRMarkDel, 1);
  TWordFileBuilder file;
  // Only the mark at the end of this row is deleted, not the cell, so the row has to stay.
  file.Text(u"a\7", {.Par = InTable}).Text(u"\7", {.Chars = deleted, .Par = rowEnd});
  file.Text(u"b", {.Chars = deleted, .Par = InTable}).Text(u"c\7", {.Par = InTable}).Text(u"\7", {.Par = rowEnd});
  // Here both the cell and the end of the row are deleted, and the whole row goes.
  file.Text(u"d\7", {.Chars = deleted, .Par = InTable}).Text(u"\7", {.Chars = deleted, .Par = rowEnd}).Text(u"\r");
  EXPECT_EQ(Outline(*Read(file)), "a]/c]/|");
}

TEST(DocReader, MergedCellsAreOne) {
  TByteWriter row;
  // The 48 is one more than the bytes that follow it: 1 for the count, 6 for the three edges and
  // 20 for each of the two cells.
  row.Add(InTable + Sprm(sprmPFTtp, 1)).Word(sprmTDefTable).Word(48).Byte(2).Word(0).Word(1000).Word(3000);
  // 1 marks the first of the merged cells and 2 the one joined to it, so a single cell reaches
  // from 0 to 3000.
  row.Word(1).Zeros(18).Word(2).Zeros(18);
  TWordFileBuilder file;
  file.Text(u"a\7", {.Par = InTable}).Text(u"\7", {.Par = InTable}).Text(u"\7", {.Par = row.Data}).Text(u"\r");
  const auto doc = Read(file);
  EXPECT_EQ(Outline(*doc), "a]/|");
  EXPECT_EQ(doc->GetTableRow(0)->CellRight(0), 3000);
}

TEST(DocReader, AMacintoshHadItsOwnLettersBeforeWord97) {
  for (const bool old : {false, true}) {
    // The same charset is set in both rounds but counts only in the old format: \x8E is é in Mac
    // Roman, while the newer file has é as \xE9.
    TWordFileBuilder file(old);
    file.Charset = 256;
    EXPECT_EQ(Outline(*Read(file.Text(old ? u"strat\x8Egie\r" : u"strat\xE9gie\r"))), "stratégie|");
  }
  // Those of symbol fonts were the same as everywhere, in the text and in bullets.
  TByteWriter fonts, bullet;
  fonts.Word(31).Byte(15).Zeros(3).Byte(SymbolCharset).Byte(0).Add("Wingdings\0"sv);
  fonts.Byte(12).Zeros(3).Byte(SymbolCharset).Byte(0).Add("Symbol\0"sv);
  bullet.Byte(13).Byte(11).Byte(12).Byte(52).Byte(0).Byte(1).Zeros(4).Word(1).Zeros(12).Add("\xB7").Zeros(31);
  TWordFileBuilder file(true);
  file.Charset = 256;
  // The letter is in font 0 and the bullet in font 1, both with the symbol charset, so their bytes
  // must arrive unconverted. The s suffix keeps the zeros of the modifier.
  file.Block(FontTable, fonts.Data).Text(u"\x8C\r", {.Chars = "\x5D\0\0"s, .Par = bullet.Data});
  const auto doc = Read(file);
  EXPECT_EQ(doc->Pars[0]->GetText().substr(0, 1), u"\x8C");
  ASSERT_TRUE(doc->Pars[0]->GetList());
  EXPECT_EQ(doc->Pars[0]->GetList()->Level(0).NumberText, u"\xB7");
}

TEST(DocReader, WordForEastAsiaHadTwoBytesForEachCharacter) {
  TWordFileBuilder file(true);
  file.Ident = 0xA698;
  EXPECT_EQ(Outline(*Read(
                file.Text(u"a\xC7D1\r", {.Wide = true}).Text(u"b\r", {.Chars = Sprm(sprmCFBold, 1), .Wide = true}))),
            "a한|b|");
  // Both kinds of Chinese have the same Ident, so the language alone tells the code page: 中 is
  // A4A4 in Big5 and D6D0 in GBK.
  for (const auto& [language, letter] : {std::pair(0x0404u, u'\xA4A4'), std::pair(0x0804u, u'\xD6D0')}) {
    TWordFileBuilder chinese(true);
    chinese.Ident = 0xA699;
    chinese.Language = language;
    EXPECT_EQ(Outline(*Read(chinese.Text(std::u16string{letter, u'\r'}, {.Wide = true}))), "中|") << language;
  }
}

TEST(DocReader, AnEmptyLeftBorderLeavesTheOthers) {
  const auto doc =
      Read(TWordFileBuilder().Text(u"\r", {.Par = Sprm(sprmPBrc80 + 1, 0) + Sprm(sprmPBrc80 + 2, 0x0108)}));
  // The sides are numbered on from sprmPBrc80. The low byte of 0x0108 is the width in eighths of a
  // point: 8 make one point, which is 20 twentieths.
  const TBorderSet& borders = GetBorderSet(doc->Pars[0]->Format[ppBorders]);
  EXPECT_FALSE(borders[sideLeft].IsVisible());
  EXPECT_EQ(borders[sideBottom].Width, 20);
}

TEST(DocReader, AfterAQuickSaveTheLastMarkHasTheFormatOfTheLastParagraph) {
  TWordFileBuilder file;
  file.Flags = ffComplex;
  file.Text(u"a\r").Text(u"b\r").Story(wsComments).Text(u"c\r");
  // The added mark stands behind all the stories, and its centring must reach "b", whose own mark
  // says nothing of it.
  const auto doc = Read(file.Story(WordStoryCount).Text(u"\r", {.Par = Sprm(sprmPJc80, 1)}));
  EXPECT_EQ(Outline(*doc), "a|b|");
  EXPECT_EQ(doc->Pars[0]->Format[ppAlignment], paLeft);
  EXPECT_EQ(doc->Pars[1]->Format[ppAlignment], paCenter);
}

// A text box, a group of two, and one that no shape names.
TWordFileBuilder FileWithBoxes() {
  // The upper half of the property is the number of the box, counted from 1; 0 is used for the
  // shape that stands for the group itself.
  const auto addShape = [](TEscherRecord& group, int type, int number, int box) {
    TEscherRecord& shape = group.AddChild(rtShape, TEscherRecord::Container);
    shape.AddChild(rtShapeData, 2, type).Data.Long(number).Long(0);
    shape.AddChild(rtProperties, 3).AddProperty(spTextBox, box << 16);
  };
  TEscherRecord drawing(rtDrawing, TEscherRecord::Container);
  TEscherRecord& all = drawing.AddChild(rtGroup, TEscherRecord::Container);
  addShape(all, 202, 1026, 3);
  TEscherRecord& group = all.AddChild(rtGroup, TEscherRecord::Container);
  for (const int box : {0, 1, 2}) addShape(group, box, 1027 + box, box);
  TByteWriter records, anchors;
  drawing.WriteTo(records.Byte(0));
  // Each anchor is 26 bytes long and starts with the number of its shape. 1027 is the group, which
  // brings two boxes to one place. No shape has the number 2050, yet "trois" is expected at that
  // anchor.
  anchors.Long(2050).Zeros(22).Long(1027).Zeros(22);
  TWordFileBuilder file;
  file.Text(u"a\b\r")
      .Text(u"\bb\r")
      .Story(wsComments)
      .Text(u"c\r\r")
      .Story(wsBoxes)
      .Text(u"un\r\rdeux\r\rtrois\r\rseul\r\r");
  file.Block(DrawingGroup, records.Data).Block(StoryPlaces[wsMain].Anchors, Plc({1, 3, 6}, anchors.Data));
  // Five places bound four boxes, each with 22 bytes of its own. They count from the start of the
  // boxes' story, so the comments before it must be skipped. No shape refers to the fourth box,
  // whose text therefore comes last.
  return file.Block(StoryPlaces[wsBoxes].Texts, Plc({0, 4, 10, 17, 23}, std::string(4 * 22, '\0')));
}

TEST(DocReader, TextBoxesGiveTheirTextAtTheirAnchors) {
  EXPECT_EQ(Outline(*Read(FileWithBoxes())), "trois|a|un|deux|b|seul|");

  TWordFileBuilder old(true);  // a line, and a box
  old.Text(u"\bligne\r").Text(u"\bboite\r").Text(u"fin\r").Story(wsBoxes).Text(u"un\r\r");
  // Six bytes for each anchor: the first has 0 and is a line without text, the second ends in 1,
  // the first box.
  old.Block(StoryPlaces[wsMain].Anchors, Plc({0, 7, 18}, "\0\0\0\0\0\0\0\0\0\0\1\0"sv));
  old.Block(StoryPlaces[wsBoxes].Texts, Plc({0, 3, 4}));
  EXPECT_EQ(Outline(*Read(old)), "ligne|un|boite|fin|");
}

// One of a group; the group itself when it has units.
TEscherRecord& AddGrouped(TEscherRecord& group, int type, const RECT& place, const RECT& units = {},
                          int number = 1026) {
  TEscherRecord& shape = group.AddChild(rtShape, TEscherRecord::Container);
  // An empty rectangle writes no record. Units are thus given only for a shape that stands for a
  // group, and a place only for what lies within one.
  for (const auto& [record, rect] : {std::pair{rtGroupData, units}, {rtPlaceInGroup, place}}) {
    if (!IsRectEmpty(&rect))
      shape.AddChild(record, 0).Data.Long(rect.left).Long(rect.top).Long(rect.right).Long(rect.bottom);
  }
  shape.AddChild(rtShapeData, 2, type).Data.Long(number).Long(0);
  TEscherRecord& props = shape.AddChild(rtProperties, 3);
  if (type == PictureFrame) props.AddProperty(spPib | NamesPicture, 1);
  return props;
}

void StorePicture(TEscherRecord& store) {  // of 4 × 2 pixels
  TByteWriter& stored = store.AddChild(rtPictureStore, TEscherRecord::Container).AddChild(rtStoredPicture, 2).Data;
  // The record of the image itself is written by hand inside the stored picture, with a length of
  // 0 in its header.
  stored.Zeros(StoredPictureSize).Word(0).Word(rtPng).Long(0).Zeros(PictureIdSize + 1);
  stored.Add(ToPng(TBitmap(4, 2, pf24bit)));
}

// A group 1000 to the right, 2000 wide and 1000 high.
TWordFileBuilder FileWithGroup(const std::function<void(TEscherRecord& group)>& fill, int wrapKind) {
  TEscherRecord pictures(rtDrawingGroup, TEscherRecord::Container), drawing(rtDrawing, TEscherRecord::Container);
  StorePicture(pictures);
  fill(drawing.AddChild(rtGroup, TEscherRecord::Container).AddChild(rtGroup, TEscherRecord::Container));
  TByteWriter records, anchor;
  pictures.WriteTo(records);
  drawing.WriteTo(records.Byte(0));
  // 1026 is also the number that AddGrouped gives by default, which is how the anchor finds the
  // group.
  anchor.Long(1026).Long(1000).Long(0).Long(3000).Long(1000).Word(wrapKind << 5).Long(0);
  TWordFileBuilder file;
  return file.Block(DrawingGroup, records.Data).Block(StoryPlaces[wsMain].Anchors, Plc({0, 2}, anchor.Data));
}

TEST(DocReader, AGroupedPictureStandsWhereItsGroupHasItTurnedAsItIs) {
  TWordFileBuilder file = FileWithGroup(
      [](TEscherRecord& outer) {  // the inner group is its right half
        AddGrouped(outer, 0, {}, {10, 10, 30, 20}).AddProperty(spPosV, saFar);
        TEscherRecord& inner = outer.AddChild(rtGroup, TEscherRecord::Container);
        // The outer units run from 10 to 30 over a width of 2000, so one is worth 100 and this
        // group covers 2000 to 3000. Its own units are worth 250 each: the picture from 2 to 4
        // takes the lower half, 500 to 1000.
        AddGrouped(inner, 0, {20, 10, 30, 20}, {0, 0, 4, 4});
        AddGrouped(inner, PictureFrame, {0, 2, 4, 4});
        AddGrouped(outer, 1, {10, 10, 20, 20});  // an arrow
        AddGrouped(outer, PictureFrame, {10, 10, 15, 20}).AddProperty(spRotation, 90 << 16);
      },
      wkTopBottom);
  const auto doc = Read(file.Text(u"\b\r"));
  ASSERT_EQ(doc->Shapes.Count(), 2);
  const TShape &straight = *doc->Shapes[0], &turned = *doc->Shapes[1];
  EXPECT_EQ(straight.Props.RelRect, (RECT{2000, 13900, 3000, 14400}));  // at the end of the page
  EXPECT_EQ(straight.Props.WrapKind, wkTopBottom);
  EXPECT_EQ(turned.Props.RelRect, (RECT{1000, 13400, 1500, 14400}));
  // The stored image has 4 × 2 pixels. The quarter turn goes into the pixels and leaves the
  // rectangle as the group has it.
  EXPECT_EQ(turned.Graphic->GetPixelSize(), (SIZE{2, 4}));
  // The arrow is neither a picture nor a box, so it is lost.
  EXPECT_TRUE(doc->LostContent);
}

TEST(DocReader, AGroupedPictureStandsAboveItsCaptionAndNeverOverTheTextOfItsGroup) {
  // The picture fills units 0 to 8. A box from 8 on is its caption and follows it; one that lies
  // over it comes first, with the picture inline behind. Only with square wrapping does the
  // picture float, and then the outline has no "@".
  const struct {
    RECT Box;
    int WrapKind;
    std::string Outline;
    bool Floats;
  } cases[] = {{{0, 8, 10, 10}, wkNone, "@|un|a|", false},
               {{0, 0, 10, 2}, wkNone, "un|@a|", false},
               {{0, 0, 10, 2}, wkSquare, "un|a|", true}};
  for (const auto& [box, wrapKind, outline, floats] : cases) {
    TWordFileBuilder file = FileWithGroup(
        [&](TEscherRecord& group) {
          AddGrouped(group, 0, {}, {0, 0, 10, 10});
          AddGrouped(group, PictureFrame, {0, 0, 10, 8});
          AddGrouped(group, 202, box).AddProperty(spTextBox, 1 << 16);
        },
        wrapKind);
    file.Text(u"\ba\r").Story(wsBoxes).Text(u"un\r\r");
    const auto doc = Read(file.Block(StoryPlaces[wsBoxes].Texts, Plc({0, 4}, std::string(22, '\0'))));
    EXPECT_EQ(Outline(*doc), outline);
    ASSERT_EQ(doc->Shapes.Count(), 1);
    EXPECT_EQ(!doc->Shapes[0]->IsInline(), floats) << outline;
  }
}

TEST(DocReader, APictureGoesWithTheTextOfTheBoxBelowIt) {
  TEscherRecord store(rtDrawingGroup, TEscherRecord::Container), drawing(rtDrawing, TEscherRecord::Container);
  StorePicture(store);
  TEscherRecord& all = drawing.AddChild(rtGroup, TEscherRecord::Container);
  AddGrouped(all, PictureFrame, {}, {}, 1);
  AddGrouped(all, 202, {}, {}, 2).AddProperty(spTextBox, 1 << 16);
  TByteWriter records;
  store.WriteTo(records);
  drawing.WriteTo(records.Byte(0));
  const auto anchor = [](int number, int top) {
    return TByteWriter().Long(number).Long(0).Long(top).Long(900).Long(top + 500).Word(wkTopBottom << 5).Long(0).Data;
  };
  // In the first two cases the picture ends at 500 where the box begins, and it is anchored to the
  // box's text whichever anchor comes first. In the third both start at 0, so the box is not below
  // and the picture stays with "a".
  const std::pair<std::string, int> cases[] = {
      {anchor(1, 0) + anchor(2, 500), 0}, {anchor(2, 500) + anchor(1, 0), 0}, {anchor(1, 0) + anchor(2, 0), 1}};
  for (const auto& [anchors, par] : cases) {
    TWordFileBuilder file;
    file.Text(u"\b\ba\r").Story(wsBoxes).Text(u"un\r\r").Block(DrawingGroup, records.Data);
    file.Block(StoryPlaces[wsMain].Anchors, Plc({0, 1, 4}, anchors));
    const auto doc = Read(file.Block(StoryPlaces[wsBoxes].Texts, Plc({0, 4}, std::string(22, '\0'))));
    EXPECT_EQ(Outline(*doc), "un|a|");
    ASSERT_EQ(doc->Shapes.Count(), 1);
    EXPECT_EQ(doc->Shapes[0]->AnchorPar, doc->Pars[par]);
  }
}

TEST(DocReader, ALinkedPictureKeepsItsRoom) {
  TEscherRecord drawing(rtDrawing, TEscherRecord::Container);
  TEscherRecord& shape =
      drawing.AddChild(rtGroup, TEscherRecord::Container).AddChild(rtShape, TEscherRecord::Container);
  shape.AddChild(rtShapeData, 2, PictureFrame).Data.Long(1026).Long(0);
  TEscherRecord& props = shape.AddChild(rtProperties, 3);
  // The 12 is the length in bytes of the name that follows: five letters and a zero, two bytes
  // each.
  props.AddProperty(spFileName | HasData, 12);
  props.Data.Utf16(u"a.png").Word(0);
  TByteWriter records, anchor, data(PictureHeaderSize);
  drawing.WriteTo(records.Byte(0));
  anchor.Long(1026).Long(1000).Long(0).Long(3000).Long(1000).Word(wkSquare << 5).Long(0);
  data.SetLong(0, PictureHeaderSize);
  for (const auto& [at, value] : {std::pair{4, 68}, {6, 94}, {0x1C, 3000}, {0x1E, 1000}, {0x20, 500}, {0x22, 1000}})
    data.SetWord(at, value);
  TWordFileBuilder file;
  file.Data = data.Data;
  file.Block(DrawingGroup, records.Data).Block(StoryPlaces[wsMain].Anchors, Plc({0, 99}, anchor.Data));
  file.Text(u"\b\x13 INCLUDEPICTURE \"b.png\" \\d \x14").Text(u"\1", {.Chars = Sprm(sprmCPicLocation, 0)});
  const auto doc = Read(file.Text(u"\x15\r"));
  EXPECT_EQ(Outline(*doc), "@@|");
  ASSERT_EQ(doc->Shapes.Count(), 2);
  // The floating one has the size of its anchor, 3000 - 1000 by 1000. The inline one has its
  // natural size scaled in thousandths: 3000 × 500 / 1000 = 1500.
  EXPECT_EQ(doc->Shapes[0]->GetSize(), (SIZE{2000, 1000}));
  EXPECT_EQ(doc->Shapes[1]->GetSize(), (SIZE{1500, 1000}));
}

TEST(DocReader, AFormShowsWhatWasChosenInIt) {
  // 25 is no choice but says that the default counts: with a default of 1 the list shows its
  // second entry, "deux". A choice of 7 lies beyond the two entries and shows as a space.
  constexpr int box = 1, list = 2, byDefault = 25;
  const struct {
    int Type, Chosen, Default;
    std::string Outline;
  } cases[] = {{box, 1, 0, "a☒b|"},
               {box, byDefault, 0, "a☐b|"},
               {list, 0, 1, "aunb|"},
               {list, byDefault, 1, "adeuxb|"},
               {list, 7, 0, "a b|"}};
  for (const auto& [type, chosen, byItself, outline] : cases) {
    TByteWriter data;
    data.Zeros(PictureHeaderSize).Long(-1).Word(type | chosen << 2).Zeros(4).Word(1).Utf16(u"N").Word(0).Word(byItself);
    // The length goes in last and covers the whole block. The calls before it in the chain have
    // run by the time Size() is asked.
    data.Zeros(5 * 4).Add(WriteStrings(std::vector<std::u16string>{u"un", u"deux"})).SetLong(0, data.Size());
    TWordFileBuilder file;
    file.Data = data.Data;
    file.Text(u"a\x13 FORMDROPDOWN ").Text(u"\1", {.Chars = Sprm(sprmCPicLocation, 0) + Sprm(sprmCFData, 1)});
    // The field has an empty result, so the text shown can come only from the data.
    EXPECT_EQ(Outline(*Read(file.Text(u"\x14\x15"
                                      u"b\r"))),
              outline);
  }
}

TEST(DocReader, ACroppedPictureHasTheSizeThatItIsSeenIn) {
  TEscherRecord shape(rtShape, TEscherRecord::Container), stored(rtStoredPicture, 2);
  // 0x8000 of 0x10000 cuts away half of the picture.
  shape.AddChild(rtProperties, 3).AddProperty(spCropLast, 0x8000);
  stored.Data.Zeros(StoredPictureSize).Word(0).Word(rtPng).Long(0).Zeros(PictureIdSize + 1);
  stored.Data.Add(ToPng(TBitmap(4, 4, pf24bit)));
  TByteWriter data(PictureHeaderSize);
  data.SetWord(4, PictureHeaderSize);
  data.SetWord(6, 100);
  for (const auto& [at, value] : {std::pair{0x1C, 3000}, {0x1E, 1000}, {0x20, 500}, {0x22, 1000}})
    data.SetWord(at, value);
  shape.WriteTo(data);
  stored.WriteTo(data);
  data.SetLong(0, data.Size());
  // With 0 in the header the scale applies to what is seen, 3000 × 500 / 1000 = 1500, and the crop
  // must not be taken off again. With 1500 it leaves (3000 - 1500) × 500 / 1000 = 750.
  for (const int cut : {0, 1500}) {  // stated a second time, beside the scale, which is then that of the whole
    data.SetWord(0x28, cut);
    TWordFileBuilder file;
    file.Data = data.Data;
    const auto doc = Read(file.Text(u"\1\r", {.Chars = Sprm(sprmCPicLocation, 0)}));
    ASSERT_EQ(doc->Shapes.Count(), 1);
    EXPECT_EQ(doc->Shapes[0]->GetSize(), (SIZE{cut == 0 ? 1500 : 750, 1000}));
  }
}

TEST(DocReader, AMacintoshHadItsOwnPictures) {
  const std::string frame = "\0\0\0\0\0\2\0\x08"s, area = frame + frame + "\0\0"s;
  const std::string photo = "\0\0"s + frame + "\x11\1\x90\0\2"s + frame + area + "\x0F\0\xF0\0\xFF"s;
  // The first holds two rows of pixels and must arrive as a PNG. The second has no image that can
  // be taken out, so there is no shape and the loss is noted.
  for (const auto& [bytes, count] : {std::pair{photo, 1}, {"\0\0"s + frame + "\x11\1\x70\xFF"s, 0}}) {
    TByteWriter data(PictureHeaderSize);
    data.SetWord(4, PictureHeaderSize);
    data.SetWord(6, 8);
    data.SetWord(0x1C, 300);
    data.SetWord(0x1E, 300);
    data.Add(bytes).SetLong(0, data.Size());
    TWordFileBuilder file;
    file.Data = data.Data;
    const auto doc = Read(file.Text(u"\1\r", {.Chars = Sprm(sprmCPicLocation, 0)}));
    EXPECT_EQ(doc->Shapes.Count(), count);
    EXPECT_EQ(doc->LostContent, count == 0);
    for (int i = 0; i < doc->Shapes.Count(); i++) EXPECT_EQ(doc->Shapes[i]->Graphic->Kind, pkPng);
  }
}

TEST(DocReader, ASpreadsheetWithADocumentInItIsNone) {
  const std::string stream = TCompoundFile(TWordFileBuilder().Text(u"\r").Bytes()).Read(u"WordDocument");
  TByteWriter file;
  file.Add(WriteCompoundFile({{u"MBD1", ""}, {u"Workbook", "x"}, {u"WordDocument", stream}}));
  // As long as the stream lies at the top, the file does count as a Word document, so the change
  // in the directory alone makes the difference below.
  ASSERT_TRUE(HasFormat(file.Data, dfDOC));
  // Sector 0 begins behind the 512 bytes of the header, hence the + 1. Entries take 128 bytes
  // each, and the root is the first of them.
  const size_t directory = (TBytes{file.Data}.Long(0x30) + 1) * 512;
  file.SetByte(directory + 128 + 66, 1);   // the first entry becomes a storage,
  file.SetLong(directory + 128 + 76, 3);   // with the third in it,
  file.SetLong(directory + 256 + 72, -1);  // which is no longer beside the second
  EXPECT_FALSE(HasFormat(file.Data, dfDOC));
}

// The fixture is itself the host, so messages are collected in Messages instead of being shown.
// Host, backup folder and saving options are global; TearDown puts them back for the tests that
// follow.
class DocFiles : public testing::Test, public THost {
 protected:
  void SetUp() override {
    SetHost(this);
    BackupFolder = Folder + u"Sauvegardes/";
    // With the ordinary backups off, a backup can be there only because something of the file was
    // lost.
    LoadSaveOptions.Flags &= ~uint32_t{lfBackups};
    Doc.StateFlags.set(sfEndWithParMark);
  }
  void TearDown() override {
    SetHost(nullptr);
    BackupFolder.clear();
    LoadSaveOptions = {};
    DeleteFolderTree(Folder);
  }
  int ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override {
    Messages.emplace_back(text);
    return mrOk;
  }
  bool Open(const std::string& bytes) {
    SaveFileBytes(Name, bytes);
    return Doc.LoadFile(Name);
  }

  // Name is built from Folder and must stay declared behind it, since members are initialised in
  // this order.
  const std::u16string Folder = RemoveTrailingSlash(CreateTempFolder()) + u"/", Name = Folder + u"Lettre.doc";
  TDoc Doc;
  std::vector<std::string> Messages;
};

TEST_F(DocFiles, TheOriginalOfAFileWithBoxesAndCommentsIsBackedUp) {
  const std::string original = FileWithBoxes().Bytes();
  ASSERT_TRUE(Open(original));
  // The comment was left out when the file was opened, so saving over it would destroy the only
  // copy.
  Doc.SaveFile(Name, dfDOC);
  EXPECT_TRUE(LoadFileBytes(Name) != original);
  ASSERT_EQ(ListBackups().size(), 1u);
  EXPECT_TRUE(LoadFileBytes(ListBackups()[0].Path) == original);
}

TEST_F(DocFiles, AnEncryptedFileGetsOneMessage) {
  TWordFileBuilder file;
  file.Flags = ffEncrypted;
  EXPECT_FALSE(Open(file.Text(u"a\r").Bytes()));
  ASSERT_EQ(Messages.size(), 1u);
  EXPECT_NE(Messages[0].find("MS Word crypté"), std::string::npos);
}

TEST_F(DocFiles, ADamagedFileGivesWhatIsLeftOfItsTextAndSaysSo) {
  const TWordFileBuilder whole = TWordFileBuilder().Text(u"a").Text(u"é\r", {.Wide = true});
  const std::string bytes = whole.Bytes();
  TByteWriter tooLong;
  // Overwrites the length of the main text, found from the two bytes that begin the Word stream,
  // with one far beyond the end of the file.
  tooLong.Add(bytes).SetLong(bytes.find("\xEC\xA5") + StoryPlaces[wsMain].Length.Offset, 0x7FFFFFF0);
  // After a quick save, a table of two pieces that ends within the second one.
  TWordFileBuilder quick(true);
  quick.Flags = ffComplex;
  quick.Text(u"aé\r");
  // Two pieces need 3 × 4 + 2 × 8 = 28 bytes, which is the length stated, but only 24 follow.
  quick.Block(PieceTable, TByteWriter().Byte(2).Long(28).Long(0).Long(1).Long(3).Zeros(12).Data);
  // Nine zeros lie between the letters. They must be dropped, as Outline() would show each as a
  // dot.
  const std::string dead = TWordFileBuilder().Text(u"a" + std::u16string(9, u'\0') + u"é\r").Bytes();

  // The directory is behind the text, and the allocation table comes last.
  constexpr size_t sector = 512;
  // The last two files are cut: one loses its final sector, the other everything from the
  // directory on. Sector n begins at (n + 1) × 512, so the cut falls exactly in front of it.
  for (const std::string& file : {tooLong.Data, quick.Bytes(), dead, bytes.substr(0, bytes.size() - sector),
                                  bytes.substr(0, TBytes{bytes}.Long(0x30) * sector + sector)}) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    // Each file must give one message of its own, so those of the file before are cleared.
    Messages.clear();
    SaveFileBytes(Name, file);
    EXPECT_TRUE(doc.LoadFile(Name));
    EXPECT_EQ(Outline(doc), "aé|");
    EXPECT_EQ(Messages.size(), 1u);
  }
}

TEST_F(DocFiles, OnlyWhatACellCanHoldIsInsertedIntoOne) {
  TDoc source;
  ASSERT_TRUE(source.LoadBytes(
      R"({\rtf1{\info{\title T}}{\header h\par}a\page b\sect\trowd\cellx900\intbl c\cell\row\pard d\par})"));
  SaveFileBytes(Name, source.WriteBytes(dfDOC));
  ASSERT_TRUE(Doc.LoadBytes(R"({\rtf1\trowd\cellx4000\intbl xy\cell\row\pard\par})"));
  // Between x and y, so the inserted text parts the cell's paragraph, and y must still end up in
  // the cell.
  Doc.Caret = {0, 1};
  ASSERT_TRUE(Paste(Doc, {.Source = TPasteData::File, .Text = Name}));
  // The page break becomes a sign within the text, the section and the table cell turn into
  // paragraphs, and the header does not come along.
  EXPECT_EQ(Outline(Doc), "x|a.b|c|d|y]/|");

  TDoc properties;
  // With this flag the title is read but no paragraph, so the outline is empty.
  properties.StateFlags.set(sfSkipContent);
  ASSERT_TRUE(properties.LoadFile(Name));
  EXPECT_EQ(properties.Props.Title, u"T");
  EXPECT_EQ(Outline(properties), "");
}

}  // namespace
}  // namespace worddoc
