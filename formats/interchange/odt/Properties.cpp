// Measures, and the attributes that format text and paragraphs.
#include <cmath>

#include "document/model/BorderThickness.h"
#include "document/model/FieldCodes.h"
#include "formats/FontSizes.h"
#include "formats/interchange/odt/Sheets.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Gdi.h"

namespace odt {

// Text that lacks the leading "#" or has no hex digits behind it, such as "transparent", gives
// AutoColor. TReader::Paragraph relies on that: it replaces an AutoColor shading with the ground
// of the place the paragraph stands in.
TDocColor ToColor(std::u16string_view text) {
  const int32_t rgb = text.starts_with(u'#') ? HexToInt(WideToUtf8(text.substr(1))) : NotHex;
  return rgb == NotHex ? AutoColor : office::ColorFromRgb(rgb);
}

namespace {

using office::ParseMeasure;
using office::Rounded;

constexpr TKeyword Alignments[] = {
    {u"center", paCenter}, {u"end", paRight}, {u"right", paRight}, {u"justify", paJustify}};
constexpr TKeyword TabKinds[] = {{u"center", tkCenter}, {u"right", tkRight}, {u"char", tkDecimal}};
// ReadTabs looks up just the first character of the leader text, so a key here must be one
// character long. Another leader gives 0.
constexpr TKeyword TabLeaders[] = {{u".", 1}, {u"-", 2}, {u"_", 3}, {u"·", 5}};

constexpr TKeyword FontFamilies[] = {{u"roman", FF_ROMAN}, {u"swiss", FF_SWISS}, {u"modern", FF_MODERN}};
constexpr TKeyword FontPitches[] = {{u"fixed", FIXED_PITCH}, {u"variable", VARIABLE_PITCH}};

constexpr std::pair<std::string_view, TParProp> Lengths[] = {{"fo:margin-top", ppSpaceBefore},
                                                             {"fo:margin-bottom", ppSpaceAfter},
                                                             {"fo:margin-left", ppLeftIndent},
                                                             {"fo:margin-right", ppRightIndent},
                                                             {"fo:text-indent", ppFirstIndent}};

constexpr TKeyword BorderStyles[] = {
    {u"solid", bsSingle},     {u"double", bsDouble},           {u"double-thin", bsDouble},
    {u"dotted", bsDotted},    {u"dashed", bsDashed},           {u"fine-dashed", bsDashSmallGap},
    {u"dash-dot", bsDotDash}, {u"dash-dot-dot", bsDotDotDash}, {u"ridge", bsEmboss},
    {u"groove", bsEngrave},   {u"outset", bsOutset},           {u"inset", bsInset}};
constexpr std::pair<std::string_view, TBorderSide> Sides[] = {
    {"-left", sideLeft}, {"-top", sideTop}, {"-right", sideRight}, {"-bottom", sideBottom}};

// Double repeats Plain where a style has no doubled form. ReadUnderline compares the two to find
// out, so a new row without a doubled form must repeat Plain too.
constexpr struct {
  std::u16string_view Style;
  TUnderline Plain, Heavy, Double;
} Underlines[] = {
    {u"none", ulNone, ulNone, ulNone},
    {u"solid", ulSingle, ulThick, ulDouble},
    {u"dotted", ulDotted, ulDottedHeavy, ulDotted},
    {u"dash", ulDash, ulDashHeavy, ulDash},
    {u"long-dash", ulLongDash, ulLongDashHeavy, ulLongDash},
    {u"dot-dash", ulDotDash, ulDotDashHeavy, ulDotDash},
    {u"dot-dot-dash", ulDotDotDash, ulDotDotDashHeavy, ulDotDotDash},
    {u"wave", ulWave, ulWaveHeavy, ulDoubleWave},
};

// The fallback is returned for text that is no measure and for one in another unit, so a caller
// can tell "120%" from "0.5cm". The number is clamped before it is rounded to keep it within an
// int32_t.
int32_t ToPercent(std::u16string_view text, int32_t fallback) {
  const auto measure = ParseMeasure(text);
  return measure && measure->Unit == u"%" ? Rounded(std::clamp(measure->Number, -10000.0, 10000.0)) : fallback;
}

// Points are stored as half points, so "12pt" becomes 24. A percentage is stored as a negative
// number, "58%" as -58, until InheritCharFormat knows the size it refers to. Sizes below 1 and
// other units leave the property as it was.
void ReadSize(TCharFormat& format, std::u16string_view text) {
  const auto size = ParseMeasure(text);
  if (!size || size->Number < 1) return;
  if (size->Unit == u"pt") format[cpSize] = std::min(Rounded(size->Number * 2), LargestFontSize);
  if (size->Unit == u"%") format[cpSize] = -static_cast<int32_t>(std::min(size->Number, 10000.0));
}

// A style that the table lacks keeps the fallback. Skipping white space applies to solid lines
// alone and goes before doubling, and doubling goes before boldness. A dotted line that is both
// double and bold has no doubled form, so it ends as ulDottedHeavy.
int32_t ReadUnderline(const TXML* props, std::u16string_view style, int32_t fallback) {
  const auto row = std::ranges::find_if(Underlines, [&](const auto& each) { return each.Style == style; });
  if (row == std::end(Underlines)) return fallback;
  if (row->Plain == ulSingle && (props->Attr("style:text-underline-mode") == u"skip-white-space" ||
                                 props->Attr("style:text-line-through-mode") == u"skip-white-space")) {
    return ulWords;
  }
  if (props->Attr("style:text-underline-type") == u"double" && row->Double != row->Plain) return row->Double;
  return props->Attr("style:text-underline-width") == u"bold" ? row->Heavy : row->Plain;
}

// "super 58%", or how far it is raised: "-33% 58%".
int32_t ToVertPos(std::u16string_view text) {
  // Just the direction survives: how far the text is raised and how much it shrinks are dropped.
  // "-33% 58%" gives vpSubscript, and "0% 100%" gives vpBaseline.
  const int32_t raised = text.starts_with(u"super") ? 1 : text.starts_with(u"sub") ? -1 : ToPercent(text, 0);
  return raised > 0 ? vpSuperscript : raised < 0 ? vpSubscript : vpBaseline;
}

// "0.06pt solid #000000"
void ReadBorder(TBorder& border, std::u16string_view text) {
  // Bounds in twips for a stated width. "0.06pt" is 1.2 twips, is rounded to 1 and then lifted to
  // 5.
  constexpr int32_t thinnest = 5, widest = 240;
  border.Style = bsNone;
  // The words may come in another order than width, style, colour, as they are tried as each of
  // the three. A word that is no known style keeps the style found so far, so "none" leaves
  // bsNone.
  while (!text.empty()) {
    const std::u16string_view word = text.substr(0, text.find(u' '));
    text.remove_prefix(std::min(word.size() + 1, text.size()));
    if (word.starts_with(u'#')) border.Color = ToColor(word);
    if (ParseMeasure(word)) border.Width = std::clamp(ToTwips(word), thinnest, widest);
    border.Style = CodeOf(BorderStyles, word, border.Style);
  }
  SetBorderThickness(border, border.Width);
}

// Tells a style that says nothing of borders from one that says "none". ReadParProperties sets
// ppBorders for the second alone, so that "none" can override an inherited border.
bool HasBorders(const TXML* props) {
  return props->HasAttr("fo:border") || std::ranges::any_of(Sides, [&](const auto& side) {
           return props->HasAttr("fo:border" + std::string(side.first));
         });
}

// The attribute of one side, such as "fo:border-left", goes before the common "fo:border", and
// padding follows the same rule. Padding round sides that can't be seen makes no set: the result
// is then 0.
int32_t ReadBorders(const TXML* props) {
  TBorderSet set;
  for (const auto& [name, side] : Sides) {
    const auto own = [&](const std::string& attr) {
      return props->Attr(props->HasAttr(attr + std::string(name)) ? attr + std::string(name) : attr);
    };
    ReadBorder(set[side], own("fo:border"));
    set[side].Space = std::clamp(ToTwips(own("fo:padding")), 0, MaxBorderSpace);
  }
  return std::ranges::any_of(set.Borders, &TBorder::IsVisible) ? InternBorderSet(set) : 0;
}

// Stops at or before position 0 are dropped. The rest are sorted before the table is handed over,
// so their order in the document doesn't matter.
int32_t ReadTabs(const TXML* stops) {
  TTabTable table;
  for (const TXML* stop : *stops) {
    const int32_t position = ToTwips(stop->Attr("style:position"));
    if (position <= 0) continue;
    table.AddStop(position, TTabKind(CodeOf(TabKinds, stop->Attr("style:type"), tkLeft)),
                  static_cast<uint8_t>(CodeOf(TabLeaders, stop->Attr("style:leader-text").substr(0, 1), 0)));
  }
  table.SortStops();
  return TabManager->AddTable(table);
}

}  // namespace

// Takes the text of the node itself first and then that of its children in document order, at
// whatever depth. No element is left out, so callers pick the node with care.
std::u16string TextOf(const TXML* node) {
  std::u16string text(node->Text);
  for (const TXML* child : *node) text += TextOf(child);
  return text;
}

// The unit is ignored, so "90%" gives 90, which is what the text scale needs. The fallback stands
// in for words such as "bold" or "auto".
int32_t ToNumber(std::u16string_view text, int32_t fallback) {
  const auto measure = ParseMeasure(text);
  return measure ? Rounded(measure->Number) : fallback;
}

// Lengths count to a hundredth of their unit.
int32_t ToTwips(std::u16string_view length) {
  // "0.499cm" counts as 50 hundredths, so 0.50 cm, and gives 283 twips. When TwipsPerUnit knows no
  // size for the unit and returns 0, the number itself is taken as twips. Text that is no measure
  // gives 0, and callers can't tell that from a stated zero.
  const auto measure = ParseMeasure(length);
  if (!measure) return 0;
  const double unit = office::TwipsPerUnit(measure->Unit);
  const int32_t twips = Rounded(unit == 0 ? measure->Number : std::nearbyint(measure->Number * 100) * unit / 100);
  return std::clamp(twips, -LongestLength, LongestLength);
}

int32_t ToPageNumberFormat(std::u16string_view letter) {
  constexpr TKeyword formats[] = {
      {u"a", pnLowerLetters}, {u"A", pnUpperLetters}, {u"i", pnLowerRoman}, {u"I", pnUpperRoman}};
  return CodeOf(formats, letter.substr(0, 1), pnArabic);
}

// ToPageNumberFormat serves as the index here, so the order of styles must follow the values of
// the page number constants. "01" is tested first, because its first letter alone would pass for
// plain Arabic.
int32_t ToNumberStyle(std::u16string_view letter) {
  if (letter.starts_with(u"01")) return nsLeadingZero;
  constexpr int32_t styles[] = {nsArabic, nsLowerLetters, nsUpperLetters, nsLowerRoman, nsUpperRoman};
  return styles[ToPageNumberFormat(letter)];
}

// The document counts levels from 1 and the model from 0, so "1" gives 0. Text that is no number
// counts as 10, which makes 9 before the cut at BodyText, and "0" is lifted to the first level.
int32_t ToOutlineLevel(std::u16string_view number) { return std::clamp(ToNumber(number, 10) - 1, 0, BodyText); }

// A stated level goes before the name of the element, so a text:p can have an outline level as
// well. A heading that states none is of the first level.
int32_t OutlineLevelOf(const TXML* par) {
  if (par->HasAttr("text:outline-level")) return ToOutlineLevel(par->Attr("text:outline-level"));
  return par->Name == "text:h" ? 0 : BodyText;
}

// A heading without a style takes the one named after its level: level 0 gives "Heading 1". Other
// paragraphs without a style give an empty name, as does a heading whose level is BodyText.
std::u16string StyleNameOf(const TXML* par) {
  const int32_t level = OutlineLevelOf(par);
  const bool named = !par->Attr("text:style-name").empty() || par->Name != "text:h" || level == BodyText;
  return named ? std::u16string(par->Attr("text:style-name")) : u"Heading " + Utf8ToWide(std::to_string(level + 1));
}

// A missing attribute gives brUnsaid, while "auto" gives brNone, so silence and a stated absence
// of breaks stay apart.
TBreak ToBreak(std::u16string_view value) {
  constexpr TKeyword breaks[] = {{u"", brUnsaid}, {u"column", brColumn}, {u"page", brPage}};
  return TBreak(CodeOf(breaks, value, brNone));
}

// "auto", zero and negative numbers give Unset, so no page number is set from them.
int32_t PageNumberOf(const TXML* props) {
  const int32_t number = ToNumber(props->Attr("style:page-number"), 0);
  return number > 0 ? number : Unset;
}

// A relative size is resolved against the base: 50% of 24 half points is 12. If the base is itself
// relative, the two are multiplied and stay negative, so 50% of 80% is kept as -40. Without a base
// size the percentage waits for a later call.
void InheritCharFormat(TCharFormat& format, const TCharFormat& base) {
  if (format[cpSize] < 0 && format[cpSize] != Unset && base[cpSize] != Unset) {
    const int32_t size = MulDiv(-format[cpSize], base[cpSize], 100);
    format[cpSize] = base[cpSize] < 0 ? std::clamp(size, -10000, -1) : std::clamp(size, 2, LargestFontSize);
  }
  // This must come after the size is resolved. Filled in before, an inherited -80 would look like
  // the format's own percentage and be applied a second time, as 64%.
  FillUnsetCharProps(format, base);
}

// Results are kept by style name, so a font is looked up once and the loss of an embedded one is
// reported once for that name. Just the first of several families is used, and the name itself
// serves when none is stated.
int32_t TSheets::Font(std::u16string_view name) {
  const auto [place, fresh] = fonts_.try_emplace(name);
  if (!fresh) return place->second;
  // "'Times New Roman', serif"
  const TXML* font = Common(u"style:font-face", name);
  if (Exists(font->FindChild("svg:font-face-src"))) context_.Lose(lkFonts);
  const std::u16string_view families = font->Attr("svg:font-family");
  std::u16string face = RemoveCharW(RemoveCharW(families.substr(0, families.find(u',')), u'\''), u'"');
  TrimSpacesW(face);
  // Family and pitch occupy separate bits of one GDI value, so they can be joined with an or.
  const int32_t family = CodeOf(FontFamilies, font->Attr("style:font-family-generic"), 0) |
                         CodeOf(FontPitches, font->Attr("style:font-pitch"), 0);
  const TRegFont* known = FontManager->GetRegFont(LeftStrW(face.empty() ? name : face, 255), 0, family);
  return place->second = static_cast<int32_t>(known->Handle());
}

TFormats TSheets::ReadFormats(const TXML* style) {
  TFormats formats;
  ReadParProperties(formats, style->FindChild("style:paragraph-properties"));
  ReadTextProperties(formats, style->FindChild("style:text-properties"));
  return formats;
}

// Properties that no attribute mentions stay as they are, so that those of the base can be filled
// in later. This is why values such as "normal" or "none" are written as 0 and not skipped.
void TSheets::ReadTextProperties(TFormats& formats, const TXML* props) {
  TCharFormat& format = formats.Char;
  // Sets one of two properties that exclude each other.
  const auto either = [&](TCharProp prop, bool on, TCharProp other) {
    format[prop] = on;
    if (on) format[other] = 0;
  };
  for (const TXMLAttr* attr = props->FirstAttr(); attr; attr = attr->Next) {
    const std::string_view name = attr->Name;
    const std::u16string_view value = attr->Value;
    if (name == "style:font-name") {
      if (!value.empty()) format[cpFont] = Font(value);
    } else if (name == "fo:font-size") {
      ReadSize(format, value);
    } else if (name == "fo:font-weight") {
      // "bold" is no number and takes the fallback 700, so it passes the test. "normal" would take
      // it too, hence its own check. "400" is not bold, "500" is.
      format[cpBold] = value != u"normal" && ToNumber(value, 700) > 400;
    } else if (name == "fo:font-style") {
      format[cpItalic] = value != u"normal";
    } else if (name == "fo:color") {
      format[cpColor] = ToColor(value);
    } else if (name == "style:use-window-font-color") {
      if (value == u"true") format[cpColor] = AutoColor;
    } else if (name == "fo:background-color") {
      format[cpHighlight] = ToColor(value);
    } else if (name == "fo:font-variant") {
      either(cpSmallCaps, value == u"small-caps", cpAllCaps);
    } else if (name == "fo:text-transform") {
      either(cpAllCaps, value == u"uppercase", cpSmallCaps);
    } else if (name == "fo:text-shadow") {
      either(cpShadow, value != u"none", cpOutline);
    } else if (name == "style:text-outline") {
      either(cpOutline, value == u"true", cpShadow);
    } else if (name == "style:font-relief") {
      format[cpEmboss] = value == u"embossed";
      format[cpEngrave] = value == u"engraved";
    } else if (name == "style:text-line-through-style" || name == "style:text-line-through-type") {
      // Two attributes describe one line, so either of them makes this step look up both. A double
      // line clears the single one, so the two properties are not on together.
      const bool none = value == u"none" || props->Attr("style:text-line-through-style") == u"none";
      format[cpDoubleStrikeout] = !none && props->Attr("style:text-line-through-type") == u"double";
      format[cpStrikeout] = !none && !format[cpDoubleStrikeout];
    } else if (name == "style:text-underline-style") {
      format[cpUnderline] = ReadUnderline(props, value, format[cpUnderline]);
    } else if (name == "style:text-underline-color") {
      format[cpUnderlineColor] = ToColor(value);
    } else if (name == "style:text-position") {
      format[cpVertPos] = ToVertPos(value);
    } else if (name == "style:text-scale") {
      format[cpScale] = std::clamp(ToNumber(value, 100), 1, 600);
    } else if (name == "fo:letter-spacing") {
      format[cpSpacing] = ToTwips(value);
    } else if (name == "style:letter-kerning") {
      format[cpKerning] = value == u"true" ? 20 : 0;
    } else if (name == "fo:language") {
      // The parts are joined in the order that language tags require: "zh", "Hant" and "TW" make
      // "zh-Hant-TW". A script or country is looked at just when a language is stated.
      std::string tag = WideToUtf8(value);
      for (const std::string_view part : {"fo:script", "fo:country"}) {
        const std::u16string_view text = props->Attr(part);
        if (!text.empty() && text != u"none") tag += "-" + WideToUtf8(text);
      }
      const auto language = static_cast<int32_t>(LangTagToLcid(tag));
      if (language > NoProofing) format[cpLanguage] = language;
      // "zxx" is the standard code for text without a language. It is set last, whatever the
      // lookup made of the tag.
      if (value == u"zxx") format[cpLanguage] = NoProofing;
    } else if (name == "fo:hyphenate") {
      // Hyphenation is stated with the text but kept with the paragraph. One style that hyphenates
      // turns it on for the document, and ppNoHyphenation then exempts the paragraphs whose style
      // says otherwise.
      formats.Par.Set(ppNoHyphenation, value != u"true");
      if (value == u"true") doc_.Hyphenation.Automatic = true;
    } else if (name == "text:display") {
      formats.Hidden = value != u"true";
    } else if (name.starts_with("fo:border") || name.starts_with("loext:border")) {  // of all sides, or of one
      // Collected with an or, so that "none" on one side doesn't undo a border found on another.
      formats.Boxed |= value != u"none";
    }
  }
}

void TSheets::ReadParProperties(TFormats& formats, const TXML* props) {
  TParFormat& format = formats.Par;
  // A multiple counts 240 to the line, so "150%" gives 360. Otherwise a positive number is a least
  // height and a negative one an exact height. Zero, which "normal" also comes to, means single
  // spacing. Callers that mean a tiny least height must therefore pass 1 or more.
  const auto lines = [&](int32_t spacing, bool multiple) {
    format.Set(ppLineSpacing, spacing == 0 ? 240 : spacing);
    format.Set(ppLineSpacingMultiple, multiple || spacing == 0);
  };
  for (const TXMLAttr* attr = props->FirstAttr(); attr; attr = attr->Next) {
    const std::string_view name = attr->Name;
    const std::u16string_view value = attr->Value;
    for (const auto& [length, prop] : Lengths) {
      if (name == length) format.Set(prop, ToTwips(value));
    }
    if (name == "fo:text-align") {
      format.Set(ppAlignment, CodeOf(Alignments, value, paLeft));
    } else if (name == "fo:line-height") {
      const int32_t percent = ToPercent(value, -1);
      if (percent >= 0)
        lines(240 * percent / 100, true);
      else
        lines(-std::abs(ToTwips(value)), false);
    } else if (name == "style:line-height-at-least") {
      lines(std::max(1, ToTwips(value)), false);
    } else if (name == "style:line-spacing") {
      // Here the value is what lies between the lines, so one line of 240 is added: "0.1cm" gives
      // a least height of 297 twips.
      lines(std::max(1, ToTwips(value) + 240), false);
    } else if (name == "fo:break-before") {
      // A page break also goes into the paragraph format, where "auto" writes 0 and so overrides
      // an inherited break. A column break has no such property and travels in Before alone, for
      // TReader::Paragraph to act on.
      formats.Before = ToBreak(value);
      format.Set(ppPageBreakBefore, formats.Before == brPage);
    } else if (name == "fo:break-after") {
      formats.Behind = ToBreak(value);
    } else if (name == "fo:keep-together") {
      format.Set(ppKeepTogether, value == u"always");
    } else if (name == "fo:keep-with-next") {
      format.Set(ppKeepWithNext, value == u"always");
    } else if (name == "fo:orphans" || name == "fo:widows") {
      format.Set(ppWidowControl, ToNumber(value, 0) != 0);
    } else if (name == "style:contextual-spacing") {
      format.Set(ppContextualSpacing, value == u"true");
    } else if (name == "text:number-lines") {
      format.Set(ppSuppressLineNumbers, value == u"false");
    } else if (name == "fo:background-color") {
      format.Set(ppShading, ToColor(value));
    } else if (name == "style:tab-stop-distance") {
      if (ToTwips(value) > 0) doc_.DefaultTabInterval = std::max(15, ToTwips(value));
    }
  }
  // Spacing can't be negative, though indents can. Unset values are passed over, as a 0 in their
  // place would hide what the style inherits.
  for (const TParProp space : {ppSpaceBefore, ppSpaceAfter}) {
    if (format[space] != Unset) format.Set(space, std::max(0, format[space]));
  }
  if (HasBorders(props)) format.Set(ppBorders, ReadBorders(props));
  if (const TXML* stops = props->FindChild("style:tab-stops"); Exists(stops)) format.Set(ppTabs, ReadTabs(stops));
}

}  // namespace odt
