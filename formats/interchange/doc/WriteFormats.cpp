// The sprms of characters, paragraphs and rows.
#include <algorithm>

#include "formats/Writing.h"
#include "formats/interchange/doc/FormatWriter.h"
#include "formats/interchange/doc/Structures.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Units.h"

namespace worddoc {
namespace {

// Turns the character, paragraph and row formats of the document into sprms. CharSprms and
// ParSprms first drop what the written style already gives, then PutCharProps or PutParProps
// writes what is not Unset. Both need the styles that the constructor makes, and while writing
// they give numbers to fonts not met before. RowSprms keeps no such state: it writes a whole row
// from its format alone. Lengths that go into a signed word are mostly held within plus or minus
// 32767 first, so that a huge one is cut and does not wrap.
int32_t Twips(int32_t value) { return std::clamp(value, -INT16_MAX, +INT16_MAX); }

// The stops to delete, and those to add.
std::string TabChanges(const TTabTable& base, const TTabTable& tabs) {
  // The order is: count of deletions, their positions, count of additions, their positions, then a
  // look for each. A deleted position takes two bytes, hence the halved size; an added stop has
  // one look byte, so their size is the count. Going from a stop at 720 to one at 1440 of kind 1
  // and leader 2 gives 1, 720, 1, 1440, 17.
  TByteWriter deleted, added, looks;
  for (const TTabStop& stop : base) {
    // Only the position counts here, while the loop below compares whole stops: one that changes
    // just its look is not deleted, but is added again.
    if (!tabs.HasStopAt(stop.Position)) deleted.Word(Twips(stop.Position));
  }
  for (const TTabStop& stop : tabs) {
    if (std::ranges::find(base, stop) != base.end()) continue;
    added.Word(Twips(stop.Position));
    looks.Byte(stop.Kind | stop.Leader << 3);
  }
  return TByteWriter()
      .Byte(deleted.Size() / 2)
      .Add(deleted.Data)
      .Byte(looks.Size())
      .Add(added.Data)
      .Add(looks.Data)
      .Data;
}

// The short form of a border has room only for an index into the basic colours, so an exact colour
// is lost in it.
bool NeedsFullForm(const TBorder& border) {
  return border.IsVisible() && (IsNotBasicColor(border.Color) || border.Style == bsOutset || border.Style == bsInset);
}

// All five sides are written, with 0 for one without a border, so that a border of the style is
// switched off. The sprm codes are counted up from the first, and have to follow the order of
// FileSides.
void PutBorders(TSprmWriter& sprms, const TBorderSet& set) {
  // What says "none" for a cell is a distance of 31 points here.
  for (int i = 0; i < 5; i++) {
    const TBorder& border = set[FileSides[i]];
    sprms.Put(sprmPBrc80 + i, border.IsVisible() ? BorderToBrc80(border) : 0);
  }
  // The full forms come after the short ones, so they prevail in a program that knows both. If one
  // side needs its full form, all visible sides get it.
  if (std::ranges::none_of(set.Borders, NeedsFullForm)) return;
  for (int i = 0; i < 5; i++) {
    if (set[FileSides[i]].IsVisible()) sprms.Put(sprmPBrc + i, BorderToBrc(set[FileSides[i]]));
  }
}

}  // namespace

// --- Characters

void TFormatWriter::PutCharProps(TSprmWriter& sprms, const TCharFormat& format) {
  static constexpr std::pair<TCharProp, TSprmCode> plain[] = {
      {cpSize, sprmCHps},        {cpUnderline, sprmCKul},   {cpUnderlineColor, sprmCCvUl},
      {cpVertPos, sprmCIss},     {cpScale, sprmCCharScale}, {cpSpacing, sprmCDxaSpace},
      {cpKerning, sprmCHpsKern}, {cpLanguage, sprmCLid80},  {cpLanguage, sprmCLid}};
  // UseFont may add the font to the table, so the font table can be written only after the last
  // sprms are made.
  if (format[cpFont] != Unset) {
    for (const TSprmCode code : {sprmCFtcAscii, sprmCFtcFarEast, sprmCFtcOther})
      sprms.Put(code, static_cast<int64_t>(UseFont(format[cpFont])));
  }
  for (const auto& [prop, code] : CharToggles) {
    if (format[prop] != Unset) sprms.Put(code, format[prop] != 0);
  }
  for (const auto& [prop, code] : plain) {
    if (format[prop] != Unset) sprms.Put(code, format[prop]);
  }
  // The sprm counts in halves of our unit: an offset of 3 is written as 6.
  if (format[cpOffset] != Unset) sprms.Put(sprmCHpsPos, 2 * format[cpOffset]);
  if (const TDocColor color = format[cpColor]; color != Unset) {
    // The nearest basic colour is for programs that know no other. The exact one follows, as a
    // later sprm overrides an earlier one.
    sprms.Put(sprmCIco, NearestBasicColor(color));
    sprms.Put(sprmCCv, color);
  }
  if (const TDocColor color = format[cpHighlight]; color != Unset) {
    constexpr TDocColor white = 0xFFFFFF;
    // White and colours outside the basic ones become shading, with the highlight set to 0.
    // AutoColor writes both sprms, which overrides a highlight as well as a shading of the style.
    // Other basic colours are a highlight alone.
    const bool shaded = IsNotBasicColor(color) || color == white;
    sprms.Put(sprmCHighlight, shaded ? 0 : NearestBasicColor(color));  // that of a style hides any shading
    if (shaded || color == AutoColor) sprms.Put(sprmCShd, WriteShading(color));
  }
}

TSprmWriter TFormatWriter::CharSprms(const TCharFormat& format, int style, TReference reference) {
  TSprmWriter sprms;
  TCharFormat own = format;
  // The comparison is with the paragraph style as resolved when it was made, so this needs the
  // finished style sheet.
  UnsetEqualCharProps(own, StyleAt(style).Chars);
  // A character style that got no number is not found here. The text then names no style, but
  // keeps its look through its own sprms.
  const auto charStyle = charStyles_.find(format[cpCharStyle]);
  if (reference == NoReference && charStyle != charStyles_.end())
    sprms.Put(sprmCIstd, static_cast<int64_t>(charStyle->second));
  if (reference != NoReference) {
    const bool foot = reference == FootnoteReference;
    sprms.Put(sprmCIstd, foot ? FootnoteReferenceStyle : EndnoteReferenceStyle);
    // The reference style stands between the paragraph style and the text. Where it sets a
    // property, the text has to repeat its own value, even one dropped above as equal to the
    // paragraph style: if the reference style raises the mark and the text doesn't, only this
    // keeps it down.
    for (int prop = 0; prop < CharPropCount; prop++) {
      if ((foot ? doc_.FootnoteRefFormat : doc_.EndnoteRefFormat)[TCharProp(prop)] != Unset)
        own[TCharProp(prop)] = format[TCharProp(prop)];
    }
  }
  PutCharProps(sprms, own);
  return sprms;
}

// --- Paragraphs

void TFormatWriter::PutList(TSprmWriter& sprms, const TParFormat& format, TParFormat& base) const {
  // Brings the list of a paragraph into the sprms and into base, which is then what a reader
  // assumes before the other properties. A list without a number counts as none, and a negative
  // level as the first.
  const auto found = listNumbers_.find(format[ppList]);
  const bool listed = found != listNumbers_.end();
  const int32_t list = listed ? format[ppList] : 0, level = listed ? std::max(0, format[ppListLevel]) : 0;
  // Some programs number headings apart from all that names a list itself: what inherits its place there doesn't.
  if (base[ppList] == list && (!listed || base[ppListLevel] == level)) return;
  base.Set(ppList, list);
  base.Set(ppListLevel, level);
  sprms.Put(sprmPIlvl, base[ppListLevel]);
  // Numbers begin with 1. Writing 0 takes the paragraph out of a list that its style would put it
  // in.
  sprms.Put(sprmPIlfo, listed ? static_cast<int64_t>(found->second) : 0);
  ImposeListLevel(base);
  // Programs don't agree on whose indents hold now.
  base.Set(ppFirstIndent, Unset);
  // With both indents unset in base, the caller finds those of the paragraph different and writes
  // them, even when they equal the list's.
  base.Set(ppLeftIndent, Unset);
}

void TFormatWriter::PutParProps(TSprmWriter& sprms, const TParFormat& format, int32_t baseTabs) {
  // Several properties stand here twice, under an older and a newer code, and are written with the
  // same value for both.
  static constexpr std::pair<TParProp, TSprmCode> plain[] = {
      {ppFirstIndent, sprmPDxaFirst80}, {ppFirstIndent, sprmPDxaFirst},   {ppLeftIndent, sprmPDxaLeft80},
      {ppLeftIndent, sprmPDxaLeft},     {ppRightIndent, sprmPDxaRight80}, {ppRightIndent, sprmPDxaRight},
      {ppAlignment, sprmPJc80},         {ppAlignment, sprmPJc},           {ppOutlineLevel, sprmPOutLvl},
      {ppInTable, sprmPFInTable}};
  for (const auto& [prop, code] : plain) {
    if (format[prop] != Unset) sprms.Put(code, format[prop]);
  }
  for (const auto& [prop, code] : ParFlags) {
    if (format[prop] != Unset) sprms.Put(code, format[prop] != 0);
  }
  if (format[ppLineSpacing] != Unset) {
    // The low word is the amount, the high word tells whether it is a multiple: 360 as a multiple
    // gives 0x10168. The mask keeps a negative amount out of the high word, so -240 gives 0xFF10.
    sprms.Put(sprmPDyaLine, (format[ppLineSpacing] & 0xFFFF) | (format[ppLineSpacingMultiple] == 1) << 16);
  }
  const auto putSpace = [&](int32_t space, TSprmCode code, TSprmCode automatic) {
    if (space == Unset) return;
    // The flag is written in both cases: with a plain distance it is 0, and ends an automatic
    // space that the style has.
    sprms.Put(code, space == AutoSpace ? 280 : space);
    sprms.Put(automatic, space == AutoSpace);
  };
  putSpace(format[ppSpaceBefore], sprmPDyaBefore, sprmPFBeforeAuto);
  putSpace(format[ppSpaceAfter], sprmPDyaAfter, sprmPFAfterAuto);
  if (format[ppTabs] != Unset) {
    // The sprm holds changes and not the whole set, so baseTabs has to be the tabs that a reader
    // has at this point.
    sprms.Put(sprmPChgTabsPapx, TabChanges(TabManager->GetTable(baseTabs), TabManager->GetTable(format[ppTabs])));
  }
  if (format[ppBorders] != Unset) PutBorders(sprms, GetBorderSet(format[ppBorders]));
  if (format[ppShading] != Unset) sprms.Put(sprmPShd, WriteShading(format[ppShading]));
}

TSprmWriter TFormatWriter::ParSprms(const TParFormat& format) const {
  const TWrittenStyle& style = StyleAt(format[ppStyle]);
  TSprmWriter sprms;
  // This word is the number of the style and no sprm. WriteMark relies on it when it moves long
  // sprms to the data stream and leaves these two bytes in place.
  sprms.Word(style.Number);
  TParFormat base = style.Par, own = WithListTab(format);
  // This has to come before the comparison, since it changes base to what holds inside the list.
  PutList(sprms, format, base);
  UnsetEqualParProps(own, base);
  // The number of a built-in heading style implies its level already.
  if (style.Number >= siHeading1 && style.Number <= siHeading9) own.Set(ppOutlineLevel, Unset);
  PutParProps(sprms, own, base[ppTabs]);
  return sprms;
}

// Their length is a byte: where they would be longer, they say only what places the number and the text.
TSprmWriter TFormatWriter::LevelSprms(TParFormat format) {
  const std::string tabs = TabChanges({}, TabManager->GetTable(format[ppTabs]));
  // The tabs are left out because they go under another sprm below, as changes to an empty set.
  for (const TParProp prop : {ppInTable, ppTabs}) format.Set(prop, Unset);
  TSprmWriter sprms;
  PutParProps(sprms, format, 0);
  // The 3 bytes are the code of the tab sprm and its length. With 200 bytes of other sprms and 60
  // of tabs, the sum is 263, and only the two indents are kept beside the tabs.
  if (sprms.Size() + 3 + tabs.size() > UINT8_MAX) {
    PutParProps(sprms = {}, {{ppFirstIndent, format[ppFirstIndent]}, {ppLeftIndent, format[ppLeftIndent]}}, 0);
  }
  sprms.Put(sprmPChgTabs, tabs);
  return sprms;
}

// --- Rows

namespace {

// Codes for the unit of a width, which stand in the byte before its value.
constexpr int InPercent = 2, InTwips = 3;

void PutCells(TSprmWriter& sprms, const TRowFormat& row) {
  // This sprm has a word for its length, so it is put together by hand. Each cell takes 22 bytes:
  // 2 for its edge, 4 for its flags and 16 for four borders. The length is by definition one more
  // than the bytes behind it: 48 for two cells, which take 47.
  sprms.Word(sprmTDefTable).Word(22 * row.Cells.size() + 4).Byte(row.Cells.size()).Word(Twips(row.LeftEdge));
  for (const TTableCell& cell : row.Cells) sprms.Word(Twips(cell.RightEdge));
  for (const TTableCell& cell : row.Cells) {
    sprms.Long(cell.VMerged << 5 | cell.VMergeFirst << 6 | cell.VertAlign << 7 | cell.RelativeWidth << 14);
    for (size_t side = 0; side < 4; side++) sprms.Long(BorderToBrc80(cell.Borders[FileSides[side]]));
  }
}

// LibreOffice makes each cell wide enough for text between two such gaps. The real padding is said apart.
int32_t HalfGap(const TRowFormat& row) {
  constexpr int32_t narrowestText = 23;
  int32_t gap = row.CellPadding[sideLeft], left = row.LeftEdge;
  for (const TTableCell& cell : row.Cells) {
    // The exchange hands out the left edge of this cell and leaves its right edge for the next. A
    // cell from 0 to 200 allows (200 - 23) / 2 = 88, so a padding of 108 shrinks to 88. A cell
    // narrower than 23 makes the result 0.
    gap = std::min(gap, (cell.RightEdge - std::exchange(left, cell.RightEdge) - narrowestText) / 2);
  }
  return std::max(0, gap);
}

void PutRowBorders(TSprmWriter& sprms, const TRowFormat& row) {
  if (std::ranges::any_of(row.TableBorders, &TBorder::IsVisible)) {
    TByteWriter old, full;
    for (size_t i = 0; i < row.TableBorders.size(); i++) {
      // The four outer sides are put in the file's order; the inner borders behind them keep their
      // places.
      const TBorder& border = row.TableBorders[i < 4 ? size_t{FileSides[i]} : i];
      old.Long(BorderToBrc80(border));
      full.Add(BorderToBrc(border));
    }
    sprms.Put(sprmTTableBorders80, old.Data);
    sprms.Put(sprmTTableBorders, full.Data);
  }
  // Without such a border the short forms from PutCells say everything.
  if (std::ranges::none_of(row.Cells,
                           [](const TTableCell& cell) { return std::ranges::any_of(cell.Borders, NeedsFullForm); }))
    return;
  // The styles go cell by cell with four sides each, but the colours are split into one list for
  // each side.
  TByteWriter styles, colors[4];
  for (const TTableCell& cell : row.Cells) {
    for (size_t side = 0; side < 4; side++) {
      styles.Byte(cell.Borders[FileSides[side]].Style);
      colors[side].Long(cell.Borders[FileSides[side]].Color);
    }
  }
  sprms.Put(sprmTCellBrcType, styles.Data);
  for (int side = 0; side < 4; side++) sprms.Put(sprmTBrcCv + side, colors[side].Data);
  // Some programs know the colours only in this form: cells beside each other share one.
  for (size_t side = 0; side < 4; side++) {
    const auto border = [&](size_t cell) -> const TBorder& { return row.Cells[cell].Borders[FileSides[side]]; };
    for (size_t first = 0, end; first < row.Cells.size(); first = end) {
      // The end is exclusive: of three cells with borders A, A, B, the first two are written as 0
      // to 2 and the third as 2 to 3.
      for (end = first + 1; end < row.Cells.size() && border(end) == border(first);) end++;
      if (!NeedsFullForm(border(first))) continue;
      sprms.Put(sprmTSetBrc, TByteWriter().Byte(first).Byte(end).Byte(1u << side).Add(BorderToBrc(border(first))).Data);
    }
  }
}

void PutShadings(TSprmWriter& sprms, const TRowFormat& row) {
  if (row.TableShading != AutoColor) sprms.Put(sprmTSetShdTable, WriteShading(row.TableShading));
  // Cells at the end without a shading are left off. If only the third of five has one, three are
  // written, the first two as automatic.
  size_t count = row.Cells.size();
  while (count > 0 && row.Cells[count - 1].Shading == AutoColor) count--;
  if (count == 0) return;
  // One sprm holds only CellsPerShadingSprm cells, so the full colours are spread over several;
  // the old form is a single list.
  TByteWriter old, full[std::size(CellShadingSprms)];
  for (size_t i = 0; i < count; i++) {
    old.Word(NearestBasicColor(row.Cells[i].Shading) << 5);
    full[i / CellsPerShadingSprm].Add(WriteShading(row.Cells[i].Shading));
  }
  sprms.Put(sprmTDefTableShd80, old.Data);
  for (unsigned part = 0; part * CellsPerShadingSprm < count; part++) {
    sprms.Put(CellShadingSprms[part], full[part].Data);
    sprms.Put(sprmTDefTableShdRaw + part, full[part].Data);
  }
}

void PutPadding(TSprmWriter& sprms, TSprmCode code, size_t cell, const std::array<int32_t, 4>& padding) {
  for (size_t side = 0; side < 4; side++) {
    // A side that is Unset is not written, so for a cell the default of the row holds there.
    if (padding[FileSides[side]] == Unset) continue;
    sprms.Put(
        code,
        TByteWriter().Byte(cell).Byte(cell + 1).Byte(1 << side).Byte(InTwips).Word(padding[FileSides[side]]).Data);
  }
}

}  // namespace

TSprmWriter TFormatWriter::RowSprms(const TRowFormat& row, int32_t tableIndent) {
  TSprmWriter sprms;
  // The number of the first style, in the place where ParSprms writes its own.
  sprms.Word(0);
  sprms.Put(sprmPFInTable, 1);
  sprms.Put(sprmPFTtp, 1);
  sprms.Put(sprmTDxaGapHalf, HalfGap(row));
  PutCells(sprms, row);
  sprms.Put(sprmTDyaRowHeight, Twips(row.Height));
  if (row.PreferredWidth > 0) sprms.Put(sprmTTableWidth, InPercent | row.PreferredWidth << 8);
  for (const TSprmCode code : {sprmTFCantSplit80, sprmTFCantSplit}) {
    if (row.KeepTogether) sprms.Put(code, 1);
  }
  if (row.HeaderRow) sprms.Put(sprmTTableHeader, 1);
  for (const TSprmCode code : {sprmTJc80, sprmTJc}) sprms.Put(code, row.Alignment);
  // The mask keeps the sign of a negative indent from running into the bits above: -100 gives
  // 0xFF9C03.
  sprms.Put(sprmTWidthIndent, InTwips | (Twips(tableIndent) & 0xFFFF) << 8);
  for (size_t i = 0; i < row.Cells.size(); i++) PutPadding(sprms, sprmTCellPadding, i, row.Cells[i].Padding);
  PutPadding(sprms, sprmTCellPaddingDefault, 0, row.CellPadding);
  PutRowBorders(sprms, row);
  PutShadings(sprms, row);
  return sprms;
}

}  // namespace worddoc
