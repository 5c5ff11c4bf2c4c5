// The control words that set properties: of characters, paragraphs, sections and the document.
#include <algorithm>

#include "document/layout/FormerRules.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Placeholders.h"
#include "editing/text/JoinedSections.h"
#include "formats/CopiedPieces.h"
#include "formats/FontSizes.h"
#include "formats/native/rtf/RtfReader.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/text/Text.h"
#include "platform/Gdi.h"
#include "platform/Nls.h"

namespace {

// None is 0, so each word that the table below doesn't name has it without being entered.
enum TKind : uint8_t { None, CharFlag, CharValue, ParFlag, ParValue, ParNumber };

// What most formatting words do: put a value, or their number, into a property.
struct TMeaning {
  TKind Kind = None;
  uint8_t Prop = 0;
  // Used by the two Value kinds alone: the others take what they set from the number behind the
  // word.
  int32_t Value = 0;
};

// The table is built at the first call and has a place for each word, so that looking one up is a
// single access.
const std::array<TMeaning, RtfWordCount>& Meanings() {
  static const auto meanings = [] {
    struct TEntry {
      TRtfWord Word;
      TMeaning Meaning;
    };
    static constexpr TEntry entries[] = {
        {rw_b, {CharFlag, cpBold}},
        {rw_i, {CharFlag, cpItalic}},
        {rw_strike, {CharFlag, cpStrikeout}},
        {rw_striked, {CharFlag, cpDoubleStrikeout}},
        {rw_scaps, {CharFlag, cpSmallCaps}},
        {rw_caps, {CharFlag, cpAllCaps}},
        {rw_shad, {CharFlag, cpShadow}},
        {rw_outl, {CharFlag, cpOutline}},
        {rw_embo, {CharFlag, cpEmboss}},
        {rw_impr, {CharFlag, cpEngrave}},
        {rw_super, {CharValue, cpVertPos, vpSuperscript}},
        {rw_sub, {CharValue, cpVertPos, vpSubscript}},
        {rw_nosupersub, {CharValue, cpVertPos, vpBaseline}},
        {rw_fi, {ParNumber, ppFirstIndent}},
        {rw_ri, {ParNumber, ppRightIndent}},
        {rw_sb, {ParNumber, ppSpaceBefore}},
        {rw_sa, {ParNumber, ppSpaceAfter}},
        {rw_ql, {ParValue, ppAlignment, paLeft}},
        {rw_qc, {ParValue, ppAlignment, paCenter}},
        {rw_qr, {ParValue, ppAlignment, paRight}},
        {rw_qj, {ParValue, ppAlignment, paJustify}},
        {rw_qd, {ParValue, ppAlignment, paJustify}},  // these three spread the letters too
        {rw_qk, {ParValue, ppAlignment, paJustify}},
        {rw_qt, {ParValue, ppAlignment, paJustify}},
        {rw_keepn, {ParFlag, ppKeepWithNext}},
        {rw_keepnoff, {ParValue, ppKeepWithNext, 0}},
        {rw_keep, {ParFlag, ppKeepTogether}},
        {rw_keepoff, {ParValue, ppKeepTogether, 0}},
        {rw_pagebb, {ParFlag, ppPageBreakBefore}},
        {rw_pagebboff, {ParValue, ppPageBreakBefore, 0}},
        {rw_widctlpar, {ParFlag, ppWidowControl}},
        {rw_nowidctlpar, {ParValue, ppWidowControl, 0}},
        {rw_contextualspace, {ParFlag, ppContextualSpacing}},
        {rw_noline, {ParFlag, ppSuppressLineNumbers}},
    };
    std::array<TMeaning, RtfWordCount> table{};
    for (const TEntry& entry : entries) table[entry.Word] = entry.Meaning;
    for (const TRtfValue& underline : RtfUnderlines) {
      if (underline.Word != rw_ul) table[underline.Word] = {CharValue, cpUnderline, underline.Value};
    }
    return table;
  }();
  return meanings;
}

}  // namespace

// False means that the word isn't in the table, and nothing has been changed. The other methods
// for words answer in the same way.
bool TRtfReader::FormatWord(TRtfWord word) {
  const TMeaning& meaning = Meanings()[word];
  switch (meaning.Kind) {
    case None:
      return false;
    case CharFlag:
      SetChar(TCharProp(meaning.Prop), Flag());
      break;
    case CharValue:
      SetChar(TCharProp(meaning.Prop), meaning.Value);
      break;
    case ParFlag:
      SetPar(TParProp(meaning.Prop), Flag());
      break;
    case ParValue:
      SetPar(TParProp(meaning.Prop), meaning.Value);
      break;
    case ParNumber:
      SetPar(TParProp(meaning.Prop), Measure());
      break;
  }
  return true;
}

// --- Characters

void TRtfReader::SetChar(TCharProp prop, int32_t value) {
  Touch();
  // The entries of a table of contents look like links by their style, not by formats of their own.
  if (state_.CharStyle >= 0 && prop != cpHighlight && prop != cpLanguage && builder_.InField(ftToc)) {
    const auto style = charStyles_.find(state_.CharStyle);
    // Each property is compared by itself: a colour equal to that of the style is dropped, while
    // another one is kept as a format of the text.
    if (style != charStyles_.end() && LowerCaseW(style->second->StoredName) == u"hyperlink" &&
        style->second->CharFormat[prop] == value) {
      return;
    }
  }
  state_.Char[prop] = value;
}

// Sets the font and also the code page by which the bytes that follow are read. A number that
// isn't in the font table falls back to the default font, then to the first one; NamesFont tells
// whether the number itself was found.
void TRtfReader::SetFont(int32_t number) {
  auto font = fonts_.find(number);
  state_.NamesFont = font != fonts_.end();
  if (font == fonts_.end()) font = fonts_.find(defaultFont_);
  if (font == fonts_.end()) font = fonts_.find(firstFont_);
  // Without any font the format keeps the one it has, and text is read in the code page of the
  // document.
  if (font == fonts_.end()) {
    state_.SymbolFont = false;
    state_.CodePage = &GetCodePage(ansiPage_);
    return;
  }
  SetChar(cpFont, static_cast<int32_t>(font->second.Face));
  const int charset = font->second.Charset;
  state_.SymbolFont = charset == SYMBOL_CHARSET;
  // The default charset is that of the machine that wrote the file.
  const unsigned page =
      charset < 0 || charset == DEFAULT_CHARSET ? font->second.CodePage : CodePageFromCharset(charset);
  // Symbol fonts get page 0. For the others the page of the font counts, and that of the document
  // where the font gives none.
  state_.CodePage = &GetCodePage(state_.SymbolFont ? 0 : page != 0 ? page : ansiPage_);
}

// An index outside the colour table, also a negative one, gives the automatic colour.
TDocColor TRtfReader::Color(int32_t index) const {
  return index >= 0 && static_cast<size_t>(index) < colors_.size() ? colors_[static_cast<size_t>(index)] : AutoColor;
}

// A number below 255 names a language without its country, and 1024 is added for its usual form: 9
// becomes 1033. Those from 255 to 1023, and negative ones, turn proofing off.
int32_t TRtfReader::Language(int32_t number) {
  if (number == 0) return DefaultCharFormat()[cpLanguage];
  if (number > 0 && number < 255) return number + 1024;  // 255 is none
  return number >= 1024 ? std::min(number, 0xFFFF) : NoProofing;
}

bool TRtfReader::CharWord(TRtfWord word) {
  switch (word) {
    case rw_f:
      SetFont(number_);
      break;
    case rw_fs:
      // Sizes are in half points: a bare \\fs means 24, which is 12 points. Sizes out of range are
      // ignored, not brought to the nearest limit.
      if (!hasNumber_) number_ = 24;
      if (number_ >= 2 && number_ <= LargestFontSize) SetChar(cpSize, number_);
      break;
    case rw_ul:
      SetChar(cpUnderline, Flag() ? ulSingle : ulNone);
      break;
    case rw_ulc:
      SetChar(cpUnderlineColor, Color(number_));
      break;
    case rw_cs:
      Touch();
      // The number of the file is kept for SetChar, which looks the style up by it; the format
      // gets what NameCharStyle makes of it.
      state_.CharStyle = number_;
      state_.Char[cpCharStyle] = NameCharStyle(number_);
      if (Top().InBody && usersCharStyles_.contains(number_)) Lose(lkCharStyles);
      // A change of style ends the reference being followed. The next one can begin no earlier
      // than the present end of the paragraph.
      openReference_ = nullptr;
      referenceFrom_ = filler_.IsOpen() ? filler_.Par().Content.UnitCount() : 0;
      break;
    case rw_cf:
      SetChar(cpColor, Color(number_));
      break;
    case rw_highlight:
      SetChar(cpHighlight, Color(number_));
      break;
    // Percentage, pattern and background come as separate words in any order. Each is kept in
    // CharShading, and the highlight is worked out again from what is known so far. Without a
    // percentage the pattern colour has no effect yet.
    case rw_chshdng:
      Touch();
      state_.CharShading.Percent = number_;
      if (number_ > 0) SetChar(cpHighlight, state_.CharShading.Color());
      break;
    case rw_chcfpat:
      Touch();
      state_.CharShading.Pattern = Color(number_);
      if (state_.CharShading.Percent > 0) SetChar(cpHighlight, state_.CharShading.Color());
      break;
    case rw_chcbpat:
      Touch();
      state_.CharShading.Background = Color(number_);
      SetChar(cpHighlight, state_.CharShading.Color());
      break;
    case rw_charscalex:
      if (!hasNumber_) number_ = 100;
      if (number_ > 0 && number_ <= 600) SetChar(cpScale, number_);
      break;
    case rw_expnd:
      // \\expnd counts quarters of a point and the property twentieths, hence the 5: \\expnd4
      // gives 20, one point.
      SetChar(cpSpacing, 5 * Number(-6336, 6336));
      break;
    case rw_expndtw:
      SetChar(cpSpacing, Measure());
      break;
    case rw_up:
      SetChar(cpOffset, (hasNumber_ ? Number(-3168, 3168) : 6) / 2);
      break;
    case rw_dn:
      SetChar(cpOffset, -((hasNumber_ ? Number(-3168, 3168) : 6) / 2));
      break;
    case rw_kerning:
      // Without this the 1 would fall through the range below, and kerning would stay off.
      if (fromLibreOffice_ && number_ == 1) number_ = 2;  // it says only whether
      if (number_ == 0 || (number_ >= 2 && number_ <= 2000)) SetChar(cpKerning, number_);
      break;
    case rw_lang:
      SetChar(cpLanguage, Language(number_));
      break;
    case rw_deflang:
      defaultLanguage_ = Language(number_);
      saidDefaultLanguage_ = true;
      // Holds at once as well as for later: \\plain puts defaultLanguage_ back.
      SetChar(cpLanguage, defaultLanguage_);
      break;
    case rw_plain:
      Touch();
      state_.Char = DefaultCharFormat();
      state_.Char[cpLanguage] = defaultLanguage_;
      // A negative number stands for no character style: SetChar tests for it.
      state_.CharStyle = -1;
      state_.CharShading = {};
      state_.Deleted = state_.Inserted = false;
      // Comes after the format has been replaced, which would otherwise undo the font.
      SetFont(defaultFont_);
      break;
    default:
      return false;
  }
  return true;
}

// --- Paragraphs

void TRtfReader::SetPar(TParProp prop, int32_t value) {
  Touch();
  state_.Par.Set(prop, value);
}

// Gives a working copy of the paragraph's tab stops, made at the first call and then added to. It
// reaches the format only in SettleParFormat, so one table is entered instead of one for each
// stop.
TTabTable& TRtfReader::PendingTabs() {
  Touch();
  if (!tabsPending_) tabs_ = TabManager->GetTable(std::max(0, state_.Par[ppTabs]));
  tabsPending_ = true;
  return tabs_;
}

// Works like PendingTabs. The chosen sides point into this copy.
TBorderSet& TRtfReader::PendingBorders() {
  Touch();
  if (!bordersPending_) borders_ = GetBorderSet(std::max(0, state_.Par[ppBorders]));
  bordersPending_ = true;
  return borders_;
}

// In the list that numbers the headings, LibreOffice writes no levels of other items, but their indents.
static void FindListLevel(TParFormat& format) {
  const TAutoList& list = *TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
  for (int level = 0; level < TAutoList::LevelCount; level++) {
    const TParFormat& indents = list.Level(level).ParFormat;
    if (indents[ppLeftIndent] != format[ppLeftIndent] || indents[ppFirstIndent] != format[ppFirstIndent]) continue;
    return format.Set(ppListLevel, level);
  }
}

// Puts the collected tabs and borders into the format, which must happen before the format is
// used.
void TRtfReader::SettleParFormat() {
  if (tabsPending_) {
    tabs_.SortStops();
    state_.Par.Set(ppTabs, TabManager->AddTable(tabs_));
  }
  if (bordersPending_) state_.Par.Set(ppBorders, InternBorderSet(borders_));
  tabsPending_ = bordersPending_ = false;
  // The chosen sides may point into borders_, which has just been entered: border words that
  // follow must choose anew.
  chosen_ = {};
  // Only where no \\ilvl has told the level since the last \\pard.
  if (fromLibreOffice_ && !saysLevel_ && state_.Par[ppList] > 0) FindListLevel(state_.Par);
}

bool TRtfReader::ParWord(TRtfWord word) {
  TParFormat& format = state_.Par;
  switch (word) {
    case rw_pard: {
      Touch();
      // Tabs and borders that were collected but not yet settled are dropped along with the old
      // format.
      tabsPending_ = bordersPending_ = saysLevel_ = false;
      parDepth_ = fromLibreOffice_ ? depth_ : 0;
      chosen_ = {};
      nextTab_ = {};
      skipNextTab_ = false;
      // When \\pard comes after the paragraph has begun to fill, its page break must survive.
      const int32_t pageBreak = filler_.IsEmpty() ? 0 : format[ppPageBreakBefore];
      format = DefaultParFormat();
      format.Set(ppPageBreakBefore, pageBreak);
      // The document's \\widowctrl holds for paragraphs that say nothing of their own.
      format.Set(ppWidowControl, widowControl_);
      state_.ParShading = {};
      state_.DropCap = {};
      state_.FrameSide = paLeft;
      state_.FrameWidth = 0;
      break;
    }
    case rw_sbauto:
    case rw_saauto: {
      const TParProp space = word == rw_sbauto ? ppSpaceBefore : ppSpaceAfter;
      // Anything but 1 only takes an automatic space away: after \\sb120, \\sbauto0 leaves the
      // 120.
      if (number_ == 1) {
        SetPar(space, AutoSpace);
      } else if (format[space] == AutoSpace) {
        SetPar(space, 0);
      }
      break;
    }
    case rw_sl:
      // Both 0 and 1000 mean a single line, which is 240 as a multiple. Any other number counts as
      // a plain measure until \\slmult1 follows: \\sl360\\slmult1 is one and a half lines.
      SetPar(ppLineSpacing, number_ == 0 || number_ == 1000 ? 240 : Measure());
      SetPar(ppLineSpacingMultiple, number_ == 0 || number_ == 1000);
      break;
    case rw_slmult:
      // A negative spacing is an exact height and can't be a multiple, so \\sl-240\\slmult1 stays
      // exact.
      SetPar(ppLineSpacingMultiple, number_ != 0 && (format[ppLineSpacing] == Unset || format[ppLineSpacing] >= 0));
      break;
    case rw_hyphpar:
      // Turned round, since the property forbids what the word allows.
      SetPar(ppNoHyphenation, !Flag());
      break;
    case rw_outlinelevel:
      SetPar(ppOutlineLevel, number_ >= 0 && number_ <= 9 ? number_ : BodyText);
      break;
    case rw_s: {
      const auto style = styles_.find(number_);
      SetPar(ppStyle, style == styles_.end() ? 0 : style->second);
      if (!fromLibreOffice_ || style == styles_.end()) break;
      // For files of LibreOffice the properties in these two lists are copied from the style into
      // the text. What the file says after \\s still replaces them.
      for (const TCharProp prop : UnsaidChar) SetChar(prop, doc_.Styles[style->second]->CharFormat[prop]);
      for (const TParProp prop : UnsaidPar) SetPar(prop, doc_.Styles[style->second]->ParFormat[prop]);
      break;
    }
    case rw_li: {
      int32_t indent = Measure();
      // LibreOffice adds up the indents of an item's style and of its list, and shows only the list's.
      if (fromLibreOffice_ && format[ppList] > 0 && format[ppLeftIndent] > 0) {
        const int32_t ofList = TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]))
                                   ->Level(format[ppListLevel])
                                   .ParFormat[ppLeftIndent];
        // With 360 in the format and 720 in the list level, \\li1080 becomes 720. Any other number
        // is taken as it stands.
        if (ofList > 0 && indent == format[ppLeftIndent] + ofList) indent = ofList;
      }
      SetPar(ppLeftIndent, indent);
      break;
    }
    case rw_ilvl:
      SetPar(ppListLevel, Number(0, 8));
      // Keeps SettleParFormat from guessing the level by the indents.
      saysLevel_ = true;
      break;
    // \\ls0 takes the paragraph out of its list. An unknown number leaves the list as it is, and
    // counts as a loss only in the body.
    case rw_ls: {
      const auto list = listsByNumber_.find(number_);
      if (list != listsByNumber_.end()) {
        SetPar(ppList, static_cast<int32_t>(list->second->Handle()));
      } else if (number_ == 0) {
        SetPar(ppList, 0);
      } else if (Top().InBody) {
        Lose();  // the paragraph's number
      }
      break;
    }
    case rw_intbl:
      if (!builder_.HasFlatTables()) SetPar(ppInTable, Flag());
      break;
    case rw_itap:  // how many tables the paragraph is in
      // The depth itself isn't kept: \\itap2 sets the same as \\itap1.
      if (!builder_.HasFlatTables()) SetPar(ppInTable, number_ > 0);
      break;
    case rw_collapsedh:
      if (FilesKeepCollapsedHeadings() && !doc_.StateFlags[sfPasteIntoSubStory] && !doc_.StateFlags[sfPasteIntoTable]) {
        SetPar(ppCollapsed, 1);
      }
      break;
    case rw_cbpat:
      if (Top().Word == rw_stloverrides) {  // a style may take that of its base away
        SetPar(ppShading, Color(number_));
      } else {
        Touch();
        state_.ParShading.Background = Color(number_);
        // Outside such a group an automatic colour sets nothing, so the paragraph doesn't override
        // its style.
        if (state_.ParShading.Color() != AutoColor) SetPar(ppShading, state_.ParShading.Color());
      }
      break;
    case rw_shading:
      // Gathered like the shading of characters: the pattern colour has an effect only once a
      // percentage is known.
      Touch();
      state_.ParShading.Percent = number_;
      if (number_ > 0) SetPar(ppShading, state_.ParShading.Color());
      break;
    case rw_cfpat:
      Touch();
      state_.ParShading.Pattern = Color(number_);
      if (state_.ParShading.Percent > 0) SetPar(ppShading, state_.ParShading.Color());
      break;
    case rw_dropcapt:
      Touch();
      state_.DropCap.Position = static_cast<uint8_t>(Number(0, 2));
      break;
    case rw_dropcapli:
      Touch();
      state_.DropCap.Lines = static_cast<uint8_t>(Number(0, 20));
      break;
    case rw_dxfrtext:
      Touch();
      state_.DropCap.Distance = static_cast<int16_t>(Measure());
      break;

    case rw_posxc:
    case rw_posxr:
    case rw_posxo:
      Touch();
      state_.FrameSide = word == rw_posxc ? paCenter : paRight;
      break;
    case rw_absw:
      Touch();
      state_.FrameWidth = number_;
      break;

    case rw_tqc:
      // Kind and leader come before the position and wait in nextTab_ for it: \\tqr\\tldot\\tx9000
      // makes a right tab at 9000 with leader 1. The \\tx then clears them for the next stop.
      nextTab_.Kind = tkCenter;
      break;
    case rw_tqr:
      nextTab_.Kind = tkRight;
      break;
    case rw_tqdec:
      nextTab_.Kind = tkDecimal;
      break;
    case rw_jclisttab:
      // The \\tx that follows adds no stop, and ends this exception.
      skipNextTab_ = true;
      break;
    case rw_tldot:
      nextTab_.Leader = 1;
      break;
    case rw_tlhyph:
      nextTab_.Leader = 2;
      break;
    case rw_tlul:
      nextTab_.Leader = 3;
      break;
    case rw_tlth:
      nextTab_.Leader = 4;
      break;
    case rw_tlmdot:
      nextTab_.Leader = 5;
      break;
    case rw_tx:
      if (Top().Word == rw_stloverrides) PendingTabs();  // its own, also when they are none
      if (!skipNextTab_ && number_ > 0) PendingTabs().AddStop(Measure(), nextTab_.Kind, nextTab_.Leader);
      nextTab_ = {};
      skipNextTab_ = false;
      break;
    case rw_tb:
      if (number_ > 0) PendingTabs().AddStop(Measure(), tkBar);
      break;
    default:
      return false;
  }
  return true;
}

// --- Borders: a word chooses the side, the next ones describe it, each thing once.

bool TRtfReader::BorderWord(TRtfWord word) {
  // The place of a word in these lists is the index of its border, so their order must be that of
  // the border arrays.
  static constexpr TRtfWord parSides[] = {rw_brdrl, rw_brdrt, rw_brdrr, rw_brdrb, rw_brdrbtw};
  static constexpr TRtfWord cellSides[] = {rw_clbrdrl, rw_clbrdrt, rw_clbrdrr, rw_clbrdrb};
  static constexpr TRtfWord rowSides[] = {rw_trbrdrl, rw_trbrdrt, rw_trbrdrr, rw_trbrdrb, rw_trbrdrh, rw_trbrdrv};
  const std::string_view letters = RtfWordText(word);
  // Most words leave here, before the lists are searched.
  if (letters.find("brdr") == std::string_view::npos && word != rw_brsp && word != rw_box) return false;

  if (word == rw_box) {  // all but the one between paragraphs
    chosen_ = std::span(PendingBorders().Borders).first(sideBetween);
    bordersSet_ = 0;
    return true;
  }
  // The borders come as a function, called only when the side is found. Otherwise a word for a
  // cell would already begin a pending set for the paragraph.
  const auto choose = [&](const auto& sides, auto&& borders) {
    const auto side = std::find(std::begin(sides), std::end(sides), word);
    if (side == std::end(sides)) return false;
    chosen_ = std::span(borders()).subspan(static_cast<size_t>(side - std::begin(sides)), 1);
    // A newly chosen side may be described afresh.
    bordersSet_ = 0;
    return true;
  };
  if (choose(
          parSides, [&]() -> auto& { return PendingBorders().Borders; }) ||
      choose(
          cellSides, [&]() -> auto& { return row_.Cell.Borders; }) ||
      choose(
          rowSides, [&]() -> auto& { return builder_.Row.Format.TableBorders; })) {
    return true;
  }
  // Each part has a bit, and the first word for it wins: \\brdrw10\\brdrw20 gives 10. The answer
  // is true also when nothing is set, because the word has been recognised.
  const auto set = [&](uint8_t part, int32_t TBorder::*field, int32_t value) {
    if (chosen_.empty() || (bordersSet_ & part)) return true;
    bordersSet_ |= part;
    for (TBorder& border : chosen_) border.*field = value;
    return true;
  };
  if (word == rw_brdrw) return set(1, &TBorder::Width, Number(0, 255));
  if (word == rw_brsp) return set(2, &TBorder::Space, Number(0, MaxBorderSpace));
  if (word == rw_brdrcf) return set(4, &TBorder::Color, Color(number_));
  for (const TRtfValue& style : RtfBorderStyles) {
    if (style.Word != word) continue;
    // A single border in front of another kind is for programs that don't know that one.
    if (behindSingle_ && std::count(behindSingle_, at_, '\\') == 1) bordersSet_ &= ~8;
    behindSingle_ = word == rw_brdrs ? at_ : nullptr;
    return set(8, &TBorder::Style, style.Value);
  }
  return false;
}

// --- Sections

namespace {

// In twips, 1440 to the inch: 22 inches.
constexpr int32_t LongestPage = 31680;

// Words that put their number into the page setup: of the document, and of one section.
struct TSetupWord {
  // The two words of an entry set the same field, but only the first also changes what later
  // sections begin with.
  TRtfWord Document, Section;
  int32_t TPageSetup::*Field;
  int32_t Least, Most;
};
constexpr TSetupWord SetupWords[] = {
    {rw_paperw, rw_pgwsxn, &TPageSetup::Width, 720, LongestPage},
    {rw_paperh, rw_pghsxn, &TPageSetup::Height, 720, LongestPage},
    {rw_margl, rw_marglsxn, &TPageSetup::Left, -LongestPage, LongestPage},
    {rw_margr, rw_margrsxn, &TPageSetup::Right, -LongestPage, LongestPage},
    {rw_margt, rw_margtsxn, &TPageSetup::Top, -LongestPage, LongestPage},
    {rw_margb, rw_margbsxn, &TPageSetup::Bottom, -LongestPage, LongestPage},
    {rwUnknown, rw_headery, &TPageSetup::HeaderDistance, 0, LongestPage},
    {rwUnknown, rw_footery, &TPageSetup::FooterDistance, 0, LongestPage},
};

// Words whose meaning is fixed: a number behind them is ignored.
struct TSetupValue {
  TRtfWord Word;
  int32_t TPageSetup::*Field;
  int32_t Value;
};
constexpr TSetupValue SetupValues[] = {
    {rw_lndscpsxn, &TPageSetup::Landscape, 1},
    {rw_titlepg, &TPageSetup::TitlePage, 1},
    {rw_endnhere, &TPageSetup::NoEndnotes, 0},
    {rw_lineppage, &TPageSetup::LineNumberRestart, lnEachPage},
    {rw_linerestart, &TPageSetup::LineNumberRestart, lnEachSection},
    {rw_linecont, &TPageSetup::LineNumberRestart, lnContinuous},
};

constexpr TRtfValue PageNumberFormats[] = {
    {rw_pgndec, pnArabic},      {rw_pgnlcltr, pnLowerLetters}, {rw_pgnucltr, pnUpperLetters},
    {rw_pgnlcrm, pnLowerRoman}, {rw_pgnucrm, pnUpperRoman},
};
// A break to the next column is treated as one to the next page.
constexpr TRtfValue BreakKinds[] = {
    {rw_sbknone, sbContinuous}, {rw_sbkpage, sbNextPage}, {rw_sbkcol, sbNextPage},
    {rw_sbkeven, sbEvenPage},   {rw_sbkodd, sbOddPage},
};

const TRtfValue* Find(std::span<const TRtfValue> values, TRtfWord word) {
  const auto found = std::find_if(values.begin(), values.end(), [&](const TRtfValue& v) { return v.Word == word; });
  return found == values.end() ? nullptr : &*found;
}

}  // namespace

// Tries the tables first, then the words that need steps of their own. All of them act on the
// section being read.
bool TRtfReader::SectionWord(TRtfWord word) {
  TPageSetup& setup = section_->PageSetup;
  for (const TSetupWord& entry : SetupWords) {
    if (word != entry.Document && word != entry.Section) continue;
    setup.*entry.Field = Number(entry.Least, entry.Most);
    // Left holds the margin and the binding together: with a binding of 360, \\margl1800 gives
    // 2160. SectionWord keeps the binding apart in binding_ to be able to take it out again.
    if (entry.Field == &TPageSetup::Left) setup.Left += binding_;
    // documentSetup_ is the pattern from which \\sectd makes each later section.
    if (word == entry.Document) documentSetup_.*entry.Field = setup.*entry.Field;
    return true;
  }
  for (const TSetupValue& entry : SetupValues) {
    if (word != entry.Word) continue;
    setup.*entry.Field = entry.Value;
    return true;
  }
  if (const TRtfValue* format = Find(PageNumberFormats, word)) {
    section_->PageNumberFormat = format->Value;
    // Only \\pgnid puts dashes round the number, so any other format takes them away.
    builder_.DashesPages = false;
    return true;
  }
  if (const TRtfValue* kind = Find(BreakKinds, word)) {
    StartSection(kind->Value);
    return true;
  }
  TSectionFormat& format = section_->Format;
  // The column that the last \\colno chose, or the first one.
  TColumn& column = format.Columns[static_cast<size_t>(column_)];
  switch (word) {
    case rw_gutter:
    case rw_guttersxn:
      // Takes out the old binding before adding the new one, so that repeated words don't add up:
      // 1800 with a binding of 360 becomes 2160 with one of 720.
      setup.Left -= binding_;
      binding_ = Number(0, LongestPage);
      setup.Left += binding_;
      if (word == rw_gutter) {
        documentBinding_ = binding_;
        documentSetup_.Left = setup.Left;
      }
      break;
    case rw_landscape:
      setup.Landscape = documentSetup_.Landscape = 1;
      break;
    case rw_margmirror:
      // Holds for the whole document and is therefore kept in its first section, whichever is
      // being read. The same goes for \\facingp.
      doc_.Sections[0]->PageSetup.MirrorMargins = 1;
      break;
    case rw_facingp:
      doc_.Sections[0]->PageSetup.EvenOddHeaders = 1;
      break;
    case rw_linemod:
      // A number out of range gives 0 here, not the nearest limit.
      setup.LineNumberInterval = number_ >= 0 && number_ <= 100 ? number_ : 0;
      break;
    case rw_linex:
      setup.LineNumberDistance = number_ >= 0 && number_ <= LongestPage ? number_ : 0;
      break;
    case rw_linestarts:
      setup.LineNumberStart = number_ >= 1 && number_ <= 32767 ? number_ : 1;
      break;
    case rw_pgnid:
      section_->PageNumberFormat = pnArabic;
      builder_.DashesPages = true;
      break;
    case rw_pgnstarts:
      section_->PageNumberStart = Number(0, 1000000);
      break;
    case rw_pgnrestart:
      // A negative start means that the numbers go on from the section before. A start already
      // given by \\pgnstarts is left alone.
      if (section_->PageNumberStart < 0) section_->PageNumberStart = 1;
      break;
    case rw_pgncont:
      section_->PageNumberStart = -1;
      break;
    case rw_cols:
      format.ColumnCount = Number(1, TSectionFormat::MaxColumns);
      break;
    case rw_colsx:
      format.ColumnSpacing = Number(0, LongestPage);
      break;
    case rw_colno:
      // Columns count from 1 in the file and from 0 here. The number can't exceed the columns
      // known so far, so \\cols has to come first.
      column_ = Number(1, format.ColumnCount) - 1;
      break;
    case rw_colw:
      column.Width = Number(0, LongestPage);
      // One width or space given by itself is enough to make the columns unequal.
      format.EqualWidth = 0;
      break;
    case rw_colsr:
      column.Spacing = Number(0, LongestPage);
      format.EqualWidth = 0;
      break;
    case rw_linebetcol:
      format.SeparatorLine = 1;
      break;
    case rw_annex:
      section_->IsAnnex = true;
      break;
    case rw_hostheader:
      hasHeaderOfHost_ = true;
      break;
    case rw_sectd: {
      // The first section keeps what the words for the document have put into it. Headers, notes
      // and other such stories have no section of their own to reset.
      if (builder_.InSubStory() || doc_.Sections.size() < 2) break;
      TSectionSettings fresh;
      fresh.PageSetup = documentSetup_;
      binding_ = documentBinding_;
      // Mirrored margins and the headers of even pages aren't in documentSetup_, so they are
      // carried over. This must happen before AssignFormat, since setup refers to the section
      // being replaced.
      fresh.PageSetup.MirrorMargins = setup.MirrorMargins;
      fresh.PageSetup.EvenOddHeaders = setup.EvenOddHeaders;
      fresh.FootnoteOptions = section_->FootnoteOptions;
      fresh.EndnoteOptions = section_->EndnoteOptions;
      section_->AssignFormat(fresh);
      builder_.DashesPages = false;
      column_ = 0;
      StartSection(sbNextPage);
      break;
    }
    default:
      return false;
  }
  return true;
}

// Remembers the kind and passes it to the builder, so that the two always agree.
void TRtfReader::StartSection(int32_t kind) {
  sectionStart_ = kind;
  builder_.SetSectionStart(kind);
}

bool TRtfReader::NoteOptionWord(TRtfWord word) {
  struct TNoteWord {
    // Both words write into the section being read.
    TRtfWord Word, Section;  // the same for the document and for a section
    bool Endnotes;
    int32_t TNoteOptions::*Field;
    int32_t Value;
  };
  static constexpr TNoteWord words[] = {
      {rw_ftnbj, rw_sftnbj, false, &TNoteOptions::Position, npPageBottom},
      {rw_ftntj, rw_sftntj, false, &TNoteOptions::Position, npBeneathText},
      {rw_ftnnar, rw_sftnnar, false, &TNoteOptions::NumberStyle, 0},
      {rw_ftnnruc, rw_sftnnruc, false, &TNoteOptions::NumberStyle, 1},
      {rw_ftnnrlc, rw_sftnnrlc, false, &TNoteOptions::NumberStyle, 2},
      {rw_ftnnauc, rw_sftnnauc, false, &TNoteOptions::NumberStyle, 3},
      {rw_ftnnalc, rw_sftnnalc, false, &TNoteOptions::NumberStyle, 4},
      {rw_ftnnchi, rw_sftnnchi, false, &TNoteOptions::NumberStyle, 9},
      {rw_ftnrstcont, rw_sftnrstcont, false, &TNoteOptions::Restart, nrContinuous},
      {rw_ftnrestart, rw_sftnrestart, false, &TNoteOptions::Restart, nrEachSection},
      {rw_ftnrstpg, rw_sftnrstpg, false, &TNoteOptions::Restart, nrEachPage},
      {rw_aendnotes, rwUnknown, true, &TNoteOptions::Position, npSectionEnd},
      {rw_aenddoc, rwUnknown, true, &TNoteOptions::Position, npDocumentEnd},
      {rw_aftnnar, rw_saftnnar, true, &TNoteOptions::NumberStyle, 0},
      {rw_aftnnruc, rw_saftnnruc, true, &TNoteOptions::NumberStyle, 1},
      {rw_aftnnrlc, rw_saftnnrlc, true, &TNoteOptions::NumberStyle, 2},
      {rw_aftnnauc, rw_saftnnauc, true, &TNoteOptions::NumberStyle, 3},
      {rw_aftnnalc, rw_saftnnalc, true, &TNoteOptions::NumberStyle, 4},
      {rw_aftnnchi, rw_saftnnchi, true, &TNoteOptions::NumberStyle, 9},
      {rw_aftnrstcont, rw_saftnrstcont, true, &TNoteOptions::Restart, nrContinuous},
      {rw_aftnrestart, rw_saftnrestart, true, &TNoteOptions::Restart, nrEachSection},
  };
  // A quick way out for words that can't be in the table. One added there without "ftn" in its
  // letters has to be named here too.
  if (RtfWordText(word).find("ftn") == std::string_view::npos && word != rw_aendnotes && word != rw_aenddoc)
    return false;
  for (const TNoteWord& entry : words) {
    if (word != entry.Word && word != entry.Section) continue;
    TNoteOptions& options = entry.Endnotes ? section_->EndnoteOptions : section_->FootnoteOptions;
    options.*entry.Field = entry.Value;  // in one expression, g++ 12 would assign to a copy
    return true;
  }
  if (word == rw_ftnstart || word == rw_sftnstart) {
    // The number to start with stands outside the table because it is read from the word.
    section_->FootnoteOptions.StartAt = Number(1, 16383);
  } else if (word == rw_aftnstart || word == rw_saftnstart) {
    section_->EndnoteOptions.StartAt = Number(1, 16383);
  } else {
    return false;
  }
  return true;
}

// --- The document

bool TRtfReader::DocumentWord(TRtfWord word) {
  TAutoDocProps& props = doc_.Props.Auto;
  // A code page that the system doesn't know becomes 1252. The new page holds at once, until a
  // font brings its own.
  const auto setPage = [&](unsigned page) {
    ansiPage_ = IsValidCodePage(page) ? page : 1252;
    Touch();
    state_.CodePage = &GetCodePage(ansiPage_);
  };
  switch (word) {
    case rw_ansicpg:
      if (number_ > 0) setPage(static_cast<unsigned>(number_));
      break;
    case rw_mac:
      setPage(10000);
      break;
    case rw_pc:
      setPage(437);
      break;
    case rw_pca:
      setPage(850);
      break;
    case rw_deff:
      // Only remembered: the font table comes later in the file, and SetFont looks the number up
      // when it needs it.
      defaultFont_ = number_;
      break;
    case rw_deleted:
    case rw_mvf:  // moved from here: it stands in its new place too
      Touch();
      state_.Deleted = Flag();
      // Reported only when the word switches deletion on, not when it ends it.
      if (state_.Deleted) Lose(lkReview);
      break;
    case rw_revised:
      Touch();
      state_.Inserted = Flag();
      break;
    case rw_deftab:
      // Without a usable number the interval is 720 twips, half an inch.
      doc_.DefaultTabInterval = number_ < 1 ? 720 : std::min(number_, LongestPage);
      break;
    case rw_htmautsp:
      // Turned round: the word switches off the adding up of spaces.
      doc_.StateFlags.set(sfSpacesAddUp, !Flag());
      break;
    case rw_formerrules:
      doc_.StateFlags.set(sfFormerRules, Flag());
      break;
    case rw_deflangcoding:
      doc_.DefaultLanguage = number_;
      break;
    case rw_hyphauto:
      doc_.Hyphenation.Automatic = Flag();
      break;
    case rw_hyphcaps:
      doc_.Hyphenation.Capitals = Flag();
      break;
    case rw_hyphconsec:
      doc_.Hyphenation.ConsecutiveLimit = Number(0, 32767);
      break;
    case rw_hyphhotz:
      doc_.Hyphenation.Zone = Number(0, LongestPage);
      break;
    case rw_widowctrl:
      widowControl_ = true;
      // widowControl_ serves the next \\pard, and this line the paragraph already begun.
      SetPar(ppWidowControl, 1);
      break;
    case rw_viewscale:
      doc_.Zoom = Number(10, 500);
      break;
    case rw_viewzk:
      // The number is an index into modes, so any other is ignored.
      if (number_ >= 0 && number_ <= 3) {
        static constexpr TZoomMode modes[] = {zmPercent, zmWholePage, zmPageWidth, zmTextWidth};
        doc_.ZoomMode = modes[number_];
      }
      break;
    case rw_version:
      props.Revision = number_;
      break;
    case rw_nofpages:
      props.Pages = number_;
      break;
    case rw_nofwords:
      props.Words = number_;
      break;
    case rw_nofchars:
      props.Chars = number_;
      break;
    case rw_nofcharsws:
      props.CharsWithSpaces = number_;
      break;
    case rw_dskparnr:
      context_.CaretPar = number_;
      break;
    case rw_dskcharnr:
      context_.CaretOffset = number_;
      break;
    case rw_wrttarg:
      doc_.WritingTarget.Value = number_;
      break;
    case rw_wrttargrelto:
      doc_.WritingTarget.Relation = number_;
      break;
    case rw_wrttargtype:
      doc_.WritingTarget.Kind = number_;
      break;
    case rw_sectfullsaved:
      doc_.HoldsLastSection = true;
      break;
    case rw_copiedbookmark:
      // May come several times; each one is added.
      context_.CopiedBookmarks.push_back(number_);
      break;
    case rw_tblseltype:
      context_.IsExtract = true;
      doc_.TableSelection = number_;
      break;
    case rw_clippybank:
      if (doc_.StateFlags[sfRecovered]) doc_.StateFlags.set(sfClipNotesDoc);  // no other file may claim it
      break;
    case rw_autosaveduntitled:
      if (doc_.StateFlags[sfRecovered]) doc_.StateFlags.set(sfUntitled);
      break;
    case rw_autosavedcodec:
      // Like the words around it, obeyed only in a recovered document. The limits keep a damaged
      // number from becoming a codec that doesn't exist.
      if (doc_.StateFlags[sfRecovered]) doc_.TextCodec = TTextCodec(Number(0, TextCodecCount - 1));
      break;
    case rw_autosavedlinebreaks:
      // The upper limit matters: WritePlainText uses the value as an index into its line ends.
      if (doc_.StateFlags[sfRecovered]) doc_.LineBreaks = TLineBreakStyle(Number(0, lbLfCr));
      break;
    case rw_autosavedview:
      if (doc_.StateFlags[sfRecovered]) doc_.ViewMode = TViewMode(Number(0, vmDraftNoLayout));
      break;
    case rw_copiedsection:
      // Marks the paragraph being filled, so its place in the text counts.
      if (doc_.StateFlags[sfClipNotesDoc] && Top().InBody) Fill().Par().Flags |= pfEndsForOthers;
      break;
    case rw_copiedpiece:
      if (Top().InBody) Fill().Par().Flags |= pfBeginsPiece;
      break;
    case rw_shpsel:
      doc_.HoldsShapeSelection = !doc_.StateFlags[sfPasteIntoNote];
      break;
    default:
      return false;
  }
  return true;
}
