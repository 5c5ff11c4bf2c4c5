// What each sprm does to the format of characters or of a paragraph.
#include <algorithm>

#include "formats/FontSizes.h"
#include "formats/files/AfterLoad.h"
#include "formats/interchange/doc/FormatReader.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Units.h"

namespace worddoc {
namespace {

constexpr int32_t AsStyle = 128;  // of a toggle, beside 0, 1 and InvertedChar

// What a toggle becomes. Over one that is not known yet an inversion waits, and two of them cancel.
int32_t Toggled(int32_t current, int32_t value, int32_t inverted) {
  // Callers sort out AsStyle first, as here it would count as on.
  if (value != InvertedChar) return value != 0;
  // Characters are marked with InvertedChar and paragraphs with InvertedPar, though the sprm says
  // InvertedChar for both. An inversion gives 0 over 1 and 1 over 0.
  return current == Unset ? inverted : current == inverted ? Unset : !current;
}

bool IsFarEast(int32_t charset) { return charset == 128 || charset == 134 || charset == 136; }

// Of several sprms with one code the last is in force, hence the search from the back. The pointer
// leads into sprms.
const TSprm* FindLast(const TSprms& sprms, TSprmCode code) {
  const auto found = std::ranges::find(sprms.rbegin(), sprms.rend(), code, &TSprm::Code);
  return found == sprms.rend() ? nullptr : &*found;
}

// The operand holds a count of stops to delete, their positions, for sprmPChgTabs as many
// tolerances, then a count of stops to add, their positions and a byte each for their look. With
// two to delete, the second count is at 1 + 2 * 4 = 9 for sprmPChgTabs and at 5 otherwise. The
// table that came in isn't touched.
int32_t ChangeTabs(int32_t tabs, const TSprm& sprm) {
  const TBytes bytes = sprm.Operand;
  const bool tolerant = sprm.Code == sprmPChgTabs;
  const size_t deleted = bytes.Byte(0), at = 1 + deleted * (tolerant ? 4 : 2), added = bytes.Byte(at);
  const TTabTable& old = TabManager->GetTable(tabs);
  TTabTable table = old;
  for (size_t i = 0; i < deleted; i++) {
    const int32_t position = bytes.Short(1 + 2 * i), tolerance = tolerant ? bytes.Short(1 + 2 * (deleted + i)) : 0;
    // The loop goes over the old table while stops leave the copy, so no deletion disturbs it. A
    // tolerance of 25 at 720 takes the stops from 695 to 745; without tolerances only the exact
    // position goes.
    for (const TTabStop& stop : old) {
      if (std::abs(stop.Position - position) <= std::abs(tolerance)) table.DeleteStopAt(stop.Position);
    }
  }
  for (size_t i = 0; i < added; i++) {
    const int32_t position = bytes.Short(at + 1 + 2 * i);
    // The low three bits are the kind, the next three the leader: 10 is kind 2 with leader 1.
    // Leaders above 5 become 5, and kinds behind tkBar become tkLeft.
    const unsigned look = bytes.Byte(at + 1 + 2 * added + i), kind = look & 7;
    if (kind == tkList) continue;
    table.DeleteStopAt(position);
    table.AddStop(position, kind > tkBar ? tkLeft : TTabKind(kind), static_cast<uint8_t>(std::min(look >> 3 & 7, 5u)));
  }
  table.SortStops();
  return TabManager->AddTable(table);
}

// One side is changed in a copy of the current set; a negative number counts as set 0. A border
// without a visible line puts back the side of an empty set, which is how a paragraph gets rid of
// a line from its style.
int32_t ChangeBorder(int32_t borders, int side, TBytes bytes) {
  TBorderSet set = GetBorderSet(std::max(0, borders));
  const TBorder border = ReadBorder(bytes);
  set[FileSides[side]] = border.Style != 0 && border.IsVisible() ? border : TBorderSet()[FileSides[side]];
  return InternBorderSet(set);
}

}  // namespace

int32_t ReadLanguage(uint32_t number) {
  // A number below 255 names a language without its country, and 1024 more makes it the usual one:
  // 9 becomes 1033, American English. Numbers from 255 up to NoProofing all become NoProofing.
  if (number == 0) return DefaultCharFormat()[cpLanguage];
  if (number < 255) return static_cast<int32_t>(number + 1024);
  return static_cast<int32_t>(std::max<uint32_t>(number, NoProofing));  // 255 is none
}

// --- Characters

void MergeCharFormat(TCharFormat& format, const TCharFormat& style) {
  // Toggles are worked out from the values before the style, which OverrideCharProps may
  // overwrite. Bold text under a style that inverts bold gets 0, which a plain override would
  // lose.
  const TCharFormat before = format;
  OverrideCharProps(format, style);
  for (const auto& [prop, code] : CharToggles) {
    if (style[prop] != Unset) format[prop] = Toggled(before[prop], style[prop], InvertedChar);
  }
}

// Font numbers are places in fonts_. One past its end gives the default font with charset 0.
void TFormatReader::SetFont(TCharProps& props, size_t number) const {
  const TFont font = number < fonts_.size() ? fonts_[number] : TFont{DefaultCharFormat()[cpFont], 0};
  props.Format[cpFont] = font.Face;
  props.Charset = font.Charset;
}

void TFormatReader::ApplyChar(TCharProps& props, const TSprm& sprm) const {
  TCharFormat& format = props.Format;
  const int32_t value = sprm.Int();
  const auto flag = [&](bool& on) { on = value == AsStyle ? on : Toggled(on, value, InvertedChar); };
  // A value out of range is ignored and the earlier one stays, instead of being cut to the nearest
  // limit.
  const auto within = [&](TCharProp prop, int32_t least, int32_t most) {
    if (value >= least && value <= most) format[prop] = value;
  };
  for (const auto& [prop, code] : CharToggles) {
    if (code == sprm.Code && value != AsStyle) format[prop] = Toggled(format[prop], value, InvertedChar);
  }
  switch (sprm.Code) {
    case sprmCFRMarkDel:
      return flag(props.Deleted);
    case sprmCFRMarkIns:
      return flag(props.Inserted);
    case sprmCFVanish:
      return flag(props.Hidden);
    case sprmCFSpecVanish:
      return flag(props.JoinsNext);
    case sprmCFData:
      return flag(props.IsData);
    case sprmCFOle2:
      return flag(props.IsObject);
    case sprmCFSpec:
      return flag(props.Special);
    case sprmCBrc80:
    case sprmCBrc:
      props.Boxed = DrawsLine(sprm.Operand);
      return;
    case sprmCIdctHint:
      props.PrefersFarEast = value == 1;
      break;
    case sprmCHighlight:
      format[cpHighlight] = IndexedColor(sprm.Value() & 31);
      // Highlight and shading both end in cpHighlight. Marked keeps a shading without color from
      // wiping out a highlight; a shading that has a color does replace it.
      props.Marked = format[cpHighlight] != AutoColor;
      break;
    case sprmCShd80:
    case sprmCShd:
      if (const TDocColor color = ReadShading(sprm.Operand).Color(); color != AutoColor || !props.Marked)
        format[cpHighlight] = color;
      break;
    case sprmCKul:
      format[cpUnderline] = std::ranges::count(UnderlineCodes, value) ? value : ulSingle;
      break;
    case sprmCIco:
      format[cpColor] = IndexedColor(sprm.Value());
      break;
    case sprmCCv:
    case sprmCCvUl:
      format[sprm.Code == sprmCCv ? cpColor : cpUnderlineColor] = FullColor(sprm.Value());
      break;
    case sprmCIss:
      return within(cpVertPos, vpBaseline, vpSubscript);
    case sprmCHpsPos:
      format[cpOffset] = sprm.Signed() / 2;
      break;
    case sprmCHpsKern:
      return within(cpKerning, value == 0 ? 0 : 2, 2000);
    case sprmCCharScale:
      return within(cpScale, 1, 600);
    case sprmCHps:
      return within(cpSize, 2, LargestFontSize);
    case sprmCDxaSpace:
      format[cpSpacing] = sprm.Signed();
      break;
    case sprmCLid80:
    case sprmCLid:
      format[cpLanguage] = ReadLanguage(sprm.Value());
      break;
    case sprmCFtcAscii:
      return SetFont(props, sprm.Value());
    case sprmCFtcFarEast:
      // Only noted here; CharProps picks the face when all sprms are applied, as the hint may come
      // later.
      props.FarEastFont = value;
      break;
    case sprmCPicLocation:
      props.PictureAt = sprm.Value();
      props.Special = true;
      break;
    case sprmCSymbol:
      // An unknown font leaves the current one, where SetFont alone would go back to the default.
      if (sprm.Operand.Word(0) < fonts_.size()) SetFont(props, sprm.Operand.Word(0));
      props.Symbol = sprm.Operand.Word(2);
      props.Special = true;
      break;
    case sprmPicScale:
      props.PictureScale = {sprm.Operand.Word(0), sprm.Operand.Word(2)};
      break;
  }
}

TCharProps TFormatReader::OwnCharProps(const TSprms& sprms) const {
  TCharProps props;
  for (const TSprm& sprm : sprms) ApplyChar(props, sprm);
  return props;
}

// Three layers in order: the characters of the paragraph's style, the character style that the
// last sprmCIstd names, then the sprms themselves. The order counts because toggles turn over what
// lies beneath: bold in the paragraph, inverted by the style, is 0, and inverted again by a sprm
// is 1.
TCharProps TFormatReader::CharProps(const TParProps& par, const TSprms& sprms, bool inToc) const {
  TCharProps props = par.Chars;
  const TSprm* named = FindLast(sprms, sprmCIstd);
  if (const auto found = named ? charStyles_.find(named->Value()) : charStyles_.end(); found != charStyles_.end()) {
    const TStyle& style = *found->second.Style;
    if (!inToc || style.Id != siHyperlink) MergeCharFormat(props.Format, style.CharFormat);
    props.Marked |= style.CharFormat[cpHighlight] != Unset;
    props.Hidden |= found->second.Hidden;
    props.Boxed |= found->second.Boxed;
    props.HasUsersStyle = found->second.IsUsers;
    props.IsNoteReference = style.Id == siFootnoteReference || style.Id == siEndnoteReference;
  }
  for (const TSprm& sprm : sprms) ApplyChar(props, sprm);
  // A far eastern face matters only for text that has the hint and isn't a symbol. The font that a
  // sprm numbers goes first, then the first in fonts_ with such a charset; a symbol font is never
  // taken.
  if (!props.PrefersFarEast || props.Symbol != 0) return props;
  auto font = std::ranges::find_if(fonts_, IsFarEast, &TFont::Charset);
  if (props.FarEastFont >= 0 && props.FarEastFont < std::ssize(fonts_)) font = fonts_.begin() + props.FarEastFont;
  if (font != fonts_.end() && font->Charset != SymbolCharset) props.AsianFont = font->Face;
  return props;
}

// --- Paragraphs

void TFormatReader::ApplyPar(TParProps& props, const TParFormat& base, const TSprm& sprm) {
  // The base stands in for what props leaves unset. ParProps passes the paragraph's own format;
  // ReadParStyle passes the base style's for what a style says itself, so that one new tab or
  // border is added to the inherited ones and not to an empty set.
  TParFormat& format = props.Format;
  const int32_t value = sprm.Int();
  const auto current = [&](TParProp prop) { return format[prop] != Unset ? format[prop] : base[prop]; };
  // Switching automatic space off clears only a space that is automatic: one of 120 stays 120,
  // while AutoSpace becomes 0.
  const auto automatic = [&](TParProp space) {
    if (value != 0 || current(space) == AutoSpace) format.Set(space, value != 0 ? AutoSpace : 0);
  };
  for (const auto& [prop, code] : ParFlags) {
    if (code == sprm.Code && value != AsStyle) format.Set(prop, Toggled(format[prop], value, InvertedPar));
  }
  if (const int side = std::max(sprm.IndexIn(sprmPBrc80, 5), sprm.IndexIn(sprmPBrc, 5)); side >= 0) {
    return format.Set(ppBorders, ChangeBorder(current(ppBorders), side, sprm.Operand));
  }
  switch (sprm.Code) {
    case sprmPJc80:
    case sprmPJc:
      return format.Set(ppAlignment, std::min<int32_t>(value, paJustify));  // the others spread the letters too
    case sprmPDxaLeft80:
    case sprmPDxaLeft:
      return format.Set(ppLeftIndent, sprm.Signed());
    case sprmPDxaRight80:
    case sprmPDxaRight:
      return format.Set(ppRightIndent, sprm.Signed());
    case sprmPDxaFirst80:
    case sprmPDxaFirst:
      return format.Set(ppFirstIndent, sprm.Signed());
    case sprmPDyaLine:
      // Zero means single spacing, which is 240 as a multiple. A positive value is a multiple only
      // if the word at 2 isn't 0, so 360 with 1 there is one and a half lines; a negative one
      // never is.
      format.Set(ppLineSpacing, sprm.Signed() == 0 ? 240 : sprm.Signed());
      return format.Set(ppLineSpacingMultiple, sprm.Signed() == 0 || (sprm.Signed() > 0 && sprm.Operand.Word(2) != 0));
    case sprmPDyaBefore:
      return format.Set(ppSpaceBefore, std::max(0, sprm.Signed()));
    case sprmPDyaAfter:
      return format.Set(ppSpaceAfter, std::max(0, sprm.Signed()));
    case sprmPFBeforeAuto:
      return automatic(ppSpaceBefore);
    case sprmPFAfterAuto:
      return automatic(ppSpaceAfter);
    case sprmPOutLvl:
      return format.Set(ppOutlineLevel, std::min(value, BodyText));
    case sprmPChgTabsPapx:
    case sprmPChgTabs:
      return format.Set(ppTabs, ChangeTabs(current(ppTabs), sprm));
    case sprmPShd80:
    case sprmPShd:
      return format.Set(ppShading, ReadShading(sprm.Operand).Color());
    case sprmPFInTable:
      return format.Set(ppInTable, value != 0);
    case sprmPFTtp:
      props.IsRowEnd = value != 0;
      break;
    case sprmPFInnerTtp:
      props.IsInnerRowEnd = value != 0;
      break;
    case sprmPDcs:
      // The low three bits are the position, the next five the lines: 25 is position 1 over 3
      // lines.
      props.DropCap.Position = value & 7;
      props.DropCap.Lines = value >> 3 & 31;
      break;
    case sprmPDxaFromText:
      props.DropCap.Distance = sprm.Operand.Short(0);
      break;
    case sprmPDxaAbs:
      props.FrameSide = sprm.Signed() == AtCentre                                ? paCenter
                        : sprm.Signed() == AtRight || sprm.Signed() == AtOutside ? paRight
                                                                                 : paLeft;
      props.Framed |= value != 0;
      break;
    case sprmPDxaWidth:
      props.FrameWidth = value;
      props.Framed |= value != 0;
      break;
    case sprmPDyaAbs:
      props.Framed |= value != 0;
      break;
    case sprmTDxaAbs:
    case sprmTDyaAbs:
      props.InTableBesideText |= value != 0;
      break;
    case sprmPFBiDi:
      props.RightToLeft = value != 0;
      break;
  }
}

// The indents that a list has given its paragraph go with it.
void TFormatReader::LeaveList(TParFormat& format) {
  // An indent counts as the list's if it equals what the level imposes; another one stays. With
  // 720 and -360 imposed, a paragraph at 720 and 200 loses the 720 and keeps the 200.
  const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[ppList])));
  if (!list) return;
  const TParFormat& imposed = list->Level(format[ppListLevel]).ParFormat;
  for (const TParProp indent : {ppLeftIndent, ppFirstIndent}) {
    if (format[indent] == imposed[indent]) format.Set(indent, 0);
  }
}

// What the level of a list imposes comes before all else that the sprms say.
void TFormatReader::ApplyList(TParFormat& format, const TSprms& sprms) {
  constexpr int bodyText = TAutoList::LevelCount, lastLevel = 9, paused = 12;
  constexpr uint32_t numberedTheOldWay = 2047;
  const TSprm *level = FindLast(sprms, sprmPIlvl), *list = FindLast(sprms, sprmPIlfo);
  const bool isText = level && level->Int() == bodyText;  // it stands among the levels, but has no number
  // This needs the level that is inherited, so it comes before ppListLevel is set.
  if (isText || (list && list->Value() == 0)) LeaveList(format);
  if (level) format.Set(ppListLevel, level->Int() < TAutoList::LevelCount ? level->Int() : 0);
  if (isText) return format.Set(ppList, 0);
  const TSprm *numbering = FindLast(sprms, sprmPAnld), *oldLevel = FindLast(sprms, sprmPNLvlAnm);
  const int kind = oldLevel ? oldLevel->Int() : -1;
  // An old kind of 0 or paused ends the numbering. 1 to 9 are levels, so 3 becomes level 2; higher
  // ones, such as a bullet's 11, are on level 0.
  if (kind == 0 || kind == paused) return format.Set(ppList, 0);
  if (kind > 0) format.Set(ppListLevel, kind <= lastLevel ? kind - 1 : 0);
  if (numbering && (file_.Old || (list && list->Value() == numberedTheOldWay && lists_.size() < numberedTheOldWay))) {
    // The old numbering keeps the paragraph's indents, which ParProps and ReadParStyle apply only
    // after this method. So they are worked out ahead on a copy.
    TParProps indented{format};
    for (const TSprm& sprm : sprms) ApplyPar(indented, format, sprm);
    return format.Set(ppList,
                      static_cast<int32_t>(ReadOldNumbering(numbering->Operand, kind, indented.Format)->Handle()));
  }
  if (list) {
    // Lists are numbered from 1. For 0 the subtraction wraps to a huge number, so it finds
    // nothing, just like a number past the end or an entry that is null.
    const TAutoList* named = list->Value() - 1 < lists_.size() ? lists_[list->Value() - 1] : nullptr;
    format.Set(ppList, named ? static_cast<int32_t>(named->Handle()) : 0);
  }
  if (list || level) ImposeListLevel(format);
}

std::u16string TFormatReader::DecodeOldText(std::string_view bytes, int32_t charset) const {
  if (charset != SymbolCharset) {
    const bool usual = charset == ANSI_CHARSET || file_.Asian;
    return CodePageToWide(bytes, usual ? file_.CodePage : CharsetCodePage(charset));
  }
  std::u16string letters;
  for (const char c : bytes) letters += c >= 0 ? c : LetterOfSymbolFont(SymbolPage | static_cast<uint8_t>(c));
  return letters;
}

// Before there were lists, each paragraph described its own number. They are joined when all are read (AfterLoad.h).
TAutoList* TFormatReader::ReadOldNumbering(TBytes numbering, int kind, const TParFormat& format) {
  // The number's style, flags, font, size and start are in the first 20 bytes, and the text is
  // behind them. The format must already have a valid list level and its final indents, as the new
  // list takes both.
  constexpr int bulleted = 11;
  constexpr size_t textAt = 20;
  TCharProps chars;
  if (numbering.Word(6) != 0 && numbering.Word(6) < fonts_.size()) SetFont(chars, numbering.Word(6));
  const std::u16string text =
      file_.Old ? DecodeOldText(numbering.Part(textAt, 32), chars.Charset) : ReadUtf16(numbering.Part(textAt, 64));
  std::u16string before = UpToNul(text.substr(0, numbering.Byte(1)));
  std::u16string after = UpToNul(text.substr(before.size(), numbering.Byte(2)));
  for (std::u16string* part : {&before, &after}) {
    for (char16_t& c : *part) c = (c & 0xFF00) == SymbolPage ? c & 0xFF : c;
  }

  TAutoList* list = doc_.NewAutoList();
  list->SingleLevel = list->OldNumbering = true;
  TListLevel& level = list->Levels[static_cast<size_t>(format[ppListLevel])];
  level.IsSet = true;
  level.NumberStyle = kind == bulleted ? int32_t{nsBullet} : numbering.Byte(0);
  level.Start = numbering.Word(10);
  level.Alignment = static_cast<uint8_t>(std::min(numbering.Byte(3) & 3, 2));
  level.ShowsLevelAbove = numbering.Byte(3) & 4;
  level.TextBefore = WideToUtf8(before);
  level.TextAfter = WideToUtf8(after);
  level.NumberText = before + after;
  level.ParFormat = {{ppLeftIndent, format[ppLeftIndent]}, {ppFirstIndent, format[ppFirstIndent]}};

  // Each of these has a bit that says it is given, and seven bits further its value.
  unsigned bits = numbering.Word(3) >> 4u;
  // Bit 0 says that a toggle is given and bit 7 its value; each shift brings the next pair into
  // place. A word of 0x0810 gives 0x81 at first: bold is given and on. 0x0010 gives 1: given and
  // off. After five rounds bit 0 is that of the underline.
  for (const TCharProp prop : {cpBold, cpItalic, cpSmallCaps, cpAllCaps, cpStrikeout}) {
    if (bits & 1) chars.Format[prop] = bits >> 7 & 1;
    bits >>= 1;
  }
  if (bits & 1) chars.Format[cpUnderline] = (numbering.Byte(5) & 7) == 5 ? ulSingle : numbering.Byte(5) & 7;
  if (numbering.Byte(5) >> 3 != 0) chars.Format[cpColor] = IndexedColor(numbering.Byte(5) >> 3);
  // By way of ApplyChar, a size out of range, such as 0, is ignored.
  ApplyChar(chars, {sprmCHps, {numbering.Part(8, 2)}});
  level.CharFormat = chars.Format;
  return list;
}

TParProps TFormatReader::ParProps(const TSprms& sprms) {
  // A paragraph's sprms must name its style with sprmPIstd. A number without a paragraph style
  // gives the first one, and plain_ serves when there are none.
  auto style = parStyles_.find(FindLast(sprms, sprmPIstd)->Value());
  if (style == parStyles_.end()) style = parStyles_.begin();
  TParProps props = style == parStyles_.end() ? plain_ : style->second;
  ApplyList(props.Format, sprms);
  for (const TSprm& sprm : sprms) ApplyPar(props, props.Format, sprm);
  // Outside a list the level means nothing, and a leftover one would make equal paragraphs differ.
  if (props.Format[ppList] == 0) props.Format.Set(ppListLevel, 0);
  return props;
}

}  // namespace worddoc
