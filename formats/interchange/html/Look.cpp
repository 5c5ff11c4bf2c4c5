/*
 * Works out how the letters, paragraphs and cells of a page look in the document. DeclarationsOf
 * gathers what is said of an element into one list; ApplyCssDeclarations plays it onto a
 * TElementLook, where a later entry replaces an earlier one for the same thing. CharFormat,
 * ParFormat and TakeCell then turn that state into formats. The look starts from the font, colour
 * and size it is given and goes back to them where a page only states what browsers have by
 * default. Letter sizes are fractional half-points until Size cuts them; indents and spaces are
 * twips.
 */
#include "formats/interchange/html/Look.h"

#include <algorithm>
#include <cmath>

#include "document/model/BorderThickness.h"
#include "formats/interchange/html/Names.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/SymbolFonts.h"

namespace html {
namespace {

// An element gets each row that names it, and the rules of the page come later and win. An h1 is
// bold by the first row and has its size and margins from its own.
constexpr std::pair<std::string_view, std::string_view> TagDefaults[] = {
    {"b strong th h1 h2 h3 h4 h5 h6 h7 h8 h9", "font-weight:bold"},
    {"address cite dfn em i var", "font-style:italic"},
    {"big", "font-size:larger"},
    {"small", "font-size:smaller"},
    {"code kbd pre samp tt", "font-family:monospace"},
    {"mark", "background-color:yellow"},
    {"ins u", "text-decoration:underline"},
    {"sub", "vertical-align:sub"},
    {"sup", "vertical-align:super"},
    {"img", "text-decoration:none"},
    {"p pre", "margin:1em 0"},
    {"ol ul", "margin-top:1em;margin-bottom:1em"},
    {"center", "text-align:-webkit-center"},
    {"dd", "margin-left:40px"},
    {"blockquote", "margin:1em 40px"},
    {"h1", "font-size:2em;margin:.67em 0"},
    {"h2", "font-size:1.5em;margin:.83em 0"},
    {"h3", "font-size:1.17em;margin:1em 0"},
    {"h4", "font-size:1em;margin:1.33em 0"},
    {"h5", "font-size:.83em;margin:1.67em 0"},
    {"h6 h7 h8 h9", "font-size:.67em;margin:2.33em 0"},
    {"table thead tbody tfoot", "vertical-align:middle"},
    {"td th", "border-width:3"},
    {"th", "text-align:center"},
};

// Attributes and the CSS properties that do the same. Rows with OfFontOnly count on a font element
// alone, since size means something else on others.
constexpr struct {
  std::string_view Attribute, Property;
  bool OfFontOnly;
} AttributeProperties[] = {
    {"align", "text-align", false}, {"bgcolor", "background-color", false},
    {"color", "color", true},       {"face", "font-family", true},
    {"height", "height", false},    {"width", "width", false},
    {"lang", "lang", false},        {"valign", "vertical-align", false},
    {"size", "font-size", true},
};

using TKeyword = std::pair<std::string_view, int32_t>;
// As browsers have them: what says nothing else is medium, 16 pixels.
constexpr TKeyword Sizes[] = {{"xx-small", 14}, {"x-small", 15}, {"small", 20},    {"medium", 24},
                              {"large", 27},    {"x-large", 36}, {"xx-large", 48}, {"xxx-large", 72}};
constexpr TKeyword Underlines[] = {
    {"wavy", ulWave}, {"solid", ulSingle}, {"dotted", ulDotted}, {"double", ulDouble}, {"dashed", ulDash}};
constexpr TKeyword BorderStyles[] = {{"outset", bsSingle}, {"inset", bsSingle},  {"ridge", bsSingle},
                                     {"groove", bsSingle}, {"double", bsSingle}, {"solid", bsSingle},
                                     {"dashed", bsSingle}, {"dotted", bsSingle}, {"initial", bsNone},
                                     {"hidden", bsNone},   {"none", bsNone}};
constexpr TKeyword Alignments[] = {
    {"left", paLeft},  {"center", paCenter}, {"right", paRight},          {"justify", paJustify},
    {"start", paLeft}, {"end", paRight},     {"-webkit-center", paCenter}};
constexpr TKeyword Positions[] = {{"super", vpSuperscript}, {"sub", vpSubscript}};
constexpr TKeyword CellAlignments[] = {{"top", 0}, {"baseline", 0}, {"middle", 1}, {"bottom", 2}};
// In the order of CSS shorthands, on which Spread relies: top, right, bottom, left.
constexpr TKeyword Sides[] = {{"-top", sideTop}, {"-right", sideRight}, {"-bottom", sideBottom}, {"-left", sideLeft}};

constexpr TDocColor Black = 0, White = 0xFFFFFF;

template <size_t Count>
std::optional<int32_t> ValueOf(const TKeyword (&keywords)[Count], std::string_view word) {
  const auto found = std::ranges::find(keywords, word, &TKeyword::first);
  return found == std::end(keywords) ? std::nullopt : std::optional(found->second);
}

// Gives the parts of a value to the sides that they are for. side: "-top" and so on, or empty for up to four values.
template <class TUse>
void Spread(std::string_view side, std::string_view value, TUse use) {
  const std::vector<std::string_view> parts = SplitCssValue(value);
  for (size_t i = 0; i < std::size(Sides) && !parts.empty(); i++) {
    // Missing values are borrowed as in CSS: "1em 40px" gives 1em to the top and the bottom, 40px
    // to the right and the left. A named side takes the first value.
    const size_t part = !side.empty() ? 0 : i < parts.size() ? i : i == 3 && parts.size() > 1 ? 1 : 0;
    if (side.empty() || side == Sides[i].first) use(static_cast<size_t>(Sides[i].second), parts[part]);
  }
}

// Steps by the gap between neighbouring keywords and keeps the offset from the nearest: 26 is
// closest to 27, so larger gives 26 + 36 - 27 = 35. A tie goes to the bigger keyword. Past either
// end it multiplies: 72 becomes 95.76, and 14 becomes 10.5.
double NextSize(double size, bool larger) {
  const TKeyword* nearest = Sizes;
  for (const TKeyword& each : Sizes) {
    if (std::abs(each.second - size) <= std::abs(nearest->second - size)) nearest = &each;
  }
  if (larger) return nearest + 1 == std::end(Sizes) ? size * 1.33 : size + nearest[1].second - nearest->second;
  return nearest == Sizes ? size * 0.75 : size - nearest->second + nearest[-1].second;
}

// <font size="5"> or, from the usual 3 on, "+2".
std::string_view SizeOfFont(std::string_view value) {
  const bool relative = value.starts_with('+') || value.starts_with('-');
  const int number = StrToIntDef(value.substr(relative), -1);
  if (number < 0) return {};
  // Limited before the sum, so a huge number can't overflow. "+2" gives 5, which is x-large, and
  // "-1" gives 2, which is small.
  const int size = !relative ? number : value[0] == '+' ? 3 + std::min(number, 4) : 3 - std::min(number, 2);
  return Sizes[std::clamp(size, 1, 7)].first;
}

// An attribute that centres text also centres the tables in it; that of a table moves the table alone.
TDeclaration AlignmentOf(const TNode& element, const std::string& value) {
  if (element.Is("table")) {
    return value == "center"  ? TDeclaration{"margin", "auto"}
           : value == "right" ? TDeclaration{"margin-left", "auto"}
                              : TDeclaration{"margin-left", "0"};
  }
  return {"text-align", value == "center" ? "-webkit-center" : value};
}

// What a table says of each of its cells: <table border="1" cellpadding="5">. Where it says nothing, browsers keep 2
// pixels between the text of a cell and the middle of the gap to the next one.
std::string CellDefaults(const TNode& cell) {
  const TNode* table = cell.Parent;
  while (table && !table->Is("table")) table = table->Parent;
  if (!table) return {};
  const std::string padding = "padding:" + std::to_string(StrToIntDef(table->Attribute("cellpadding"), 2)) + "px";
  return StrToIntDef(table->Attribute("border"), 0) > 0 ? "border:1px solid;" + padding : padding;
}

}  // namespace

// The order matters, as later declarations are applied over earlier ones: link, tag, table, rules
// of the page, then the attributes as they come. A link takes its look from the options, but only
// an underline that is single and a colour that isn't automatic, which is negative.
TDeclarations DeclarationsOf(const TNode& element, const TCssRules& rules, bool isLink) {
  TDeclarations declarations;
  if (isLink) {
    const TCharFormat& look = EditOptions.HLinkFormat;
    if (look[cpUnderline] == ulSingle) declarations.push_back({"text-decoration", "underline"});
    if (look[cpColor] >= 0) declarations.push_back({"color", HtmlColorCode(look[cpColor])});
  }
  for (const auto& [names, defaults] : TagDefaults) {
    if (element.Is(names)) ParseCssDeclarations(defaults, declarations);
  }
  if (element.Is("td th")) ParseCssDeclarations(CellDefaults(element), declarations);
  rules.MatchCssRules(element, declarations);
  for (const auto& [name, value] : element.Attributes) {
    if (name == "style") ParseCssDeclarations(value, declarations);
    for (const auto& row : AttributeProperties) {
      if (row.Attribute != name || (row.OfFontOnly && !element.Is("font"))) continue;
      const std::string stated = LowerCaseAsciiA(Trimmed(value));
      if (name == "align")
        declarations.push_back(AlignmentOf(element, stated));
      else
        declarations.push_back({std::string(row.Property), name == "size" ? std::string(SizeOfFont(stated)) : stated});
    }
  }
  return declarations;
}

TElementLook::TElementLook(const TCharFormat& base, int32_t textWidth)
    : baseFont_(base[cpFont]),
      baseColor_(base[cpColor]),
      baseSize_(base[cpSize]),
      textWidth_(textWidth),
      chars_(base),
      size_(base[cpSize]),
      outerSize_(size_) {
  margin_.fill(Unset);
  padding_.fill(Unset);
}

// The small addend keeps a size like 21.9999999 from being cut to 21. size_ itself stays
// unrounded, so nested relative sizes don't gather errors.
int32_t TElementLook::Size() const { return static_cast<int32_t>(std::clamp(size_ + 0.001, 2.0, 2000.0)); }

void TElementLook::ApplyCssDeclarations(const TNode& element, const TDeclarations& declarations) {
  if (element.Is("s strike del")) chars_[cpStrikeout] = 1;
  if (element.Is("a") && !element.Attribute("href").empty()) readable_ = EditOptions.HLinkFormat[cpColor];
  // Relative sizes refer to this and not to size_, which an earlier declaration may have changed:
  // with 24 outside, 2em and then 1.5em end at 36 and not at 72.
  outerSize_ = size_;
  // Such centring moves the table as a block, so the text in it starts again at the left; a
  // text-align of its own is still to come.
  if (element.Is("table") && std::exchange(centresBlocks_, false)) par_.Set(ppAlignment, paLeft);
  // Fonts have a pass of their own, because raised text below compares the finished size_ with
  // outerSize_.
  for (const TDeclaration& declaration : declarations) {
    if (declaration.Name.starts_with("font")) ApplyFont(declaration.Name, declaration.Value);
  }
  for (const auto& [name, value] : declarations) {
    const std::optional<int32_t> position = name == "vertical-align" ? ValueOf(Positions, value) : std::nullopt;
    if (!position || element.Block) continue;
    chars_[cpVertPos] = *position;
    size_ = std::max(size_, outerSize_);  // raised text is small by itself
  }
  if (element.Block) {
    // Margins and padding aren't inherited: each block starts without them, while an inline
    // element leaves those of its block alone.
    margin_.fill(Unset);
    padding_.fill(Unset);
  }
  for (const TDeclaration& declaration : declarations) Apply(declaration, element.Block);
  if (!element.Is("blockquote dd")) return;
  // Quotes add up when nested: two of 40px, 600 twips each, indent by 1200. The margin is emptied,
  // or ParFormat would count it twice.
  quoteLeft_ += std::max(0, std::exchange(margin_[sideLeft], Unset));
  quoteRight_ += std::max(0, std::exchange(margin_[sideRight], Unset));
}

// The base font and colour change too, so black text gets the colour of the style from here on.
// The size of the style has no effect, as CharFormat writes Size() over it.
void TElementLook::TakeStyle(const TCharFormat& style) {
  const int32_t language = chars_[cpLanguage];
  chars_ = style;
  chars_[cpLanguage] = language;
  baseFont_ = style[cpFont];
  baseColor_ = style[cpColor];
  background_ = style[cpHighlight];
  symbolFont_.clear();
}

void TElementLook::Apply(const TDeclaration& declaration, bool block) {
  const std::string_view name = declaration.Name, value = declaration.Value;
  if (name == "color") {
    const int32_t color = ParseCssColor(value, true).value_or(chars_[cpColor]);
    chars_[cpColor] = color == Black ? baseColor_ : color;  // the browser's word where the page says none
  } else if (name == "lang") {
    // Text without a known language isn't proofed; a tag that gives 0 leaves the language as it
    // was.
    const bool none = value.empty() || value == "und" || value == "zxx";
    const LCID language = none ? NoProofing : LangTagToLcid(value);
    if (language != 0) chars_[cpLanguage] = static_cast<int32_t>(language);
  } else if (name == "background" || name == "background-color") {
    for (const std::string_view part : SplitCssValue(value)) {
      if (const std::optional<TDocColor> color = ParseCssColor(part)) {
        background_ = *color;
        return;
      }
    }
  } else if (name.starts_with("text-decoration")) {
    ApplyDecoration(value, name == "text-decoration" || name == "text-decoration-line");
  } else if (name == "text-transform") {
    chars_[cpAllCaps] = value == "uppercase";
  } else if (name == "line-height") {
    ApplyLineHeight(value);
  } else if (name == "text-align") {
    par_.Set(ppAlignment, ValueOf(Alignments, value).value_or(par_[ppAlignment]));
    centresBlocks_ = value == "-webkit-center";
  } else if (name == "vertical-align") {
    cellAlignment_ = static_cast<uint8_t>(ValueOf(CellAlignments, value).value_or(cellAlignment_));
  } else if (name == "text-indent") {
    const TCssLength indent = Length(value);
    const double share = std::min(indent.Number, 100.0) / 100;
    if (indent.Twips != Unset) par_.Set(ppFirstIndent, indent.Twips);
    // A percentage is one of the text width, and at most all of it: 10% of 9000 twips is 900.
    if (indent.Unit == "%" && share >= 0)
      par_.Set(ppFirstIndent, static_cast<int32_t>(std::lround(textWidth_ * share)));
  } else if (name == "quotes") {
    quotes_.clear();
    bool inside = false;
    for (const char16_t c : Utf8ToWide(value)) {
      // Each quotation mark switches the collecting on or off and isn't collected itself, so "«"
      // "»" leaves «».
      inside ^= c == u'"';
      if (inside && c != u'"') quotes_ += c;
    }
  } else if (block && name.starts_with("margin")) {
    ApplySpaces(margin_, name.substr(6), value);
  } else if (block && name.starts_with("padding")) {
    ApplySpaces(padding_, name.substr(7), value);
  }
}

// The shorthand first resets family, style, variant and weight, as in CSS; a longer name resets
// only its own. In the shorthand the families follow the size: "italic 12px/1.5 Courier,
// monospace" gives italic, 18 half-points, a line spacing of 1.5 and then the families.
void TElementLook::ApplyFont(std::string_view name, std::string_view value) {
  const auto is = [&](std::string_view property) { return name == "font" || name == property; };
  if (is("font-family")) chars_[cpFont] = baseFont_, symbolFont_.clear();
  if (is("font-style")) chars_[cpItalic] = 0;
  if (is("font-variant")) chars_[cpSmallCaps] = 0;
  if (is("font-weight")) chars_[cpBold] = 0;
  bool familyFollows = name == "font-family";
  for (const std::string_view part : SplitCssValue(value)) {
    // Numbers below 100 aren't taken for weights, so a bare 12 in the shorthand is left for the
    // size.
    const int weight = part.starts_with("bold") ? 700 : StrToIntDef(part, 0);
    if (familyFollows) {
      // The parts must be views into value, for their distance from its start finds the rest of
      // the list, commas included.
      const std::string_view families = value.substr(static_cast<size_t>(part.data() - value.data()));
      const std::string_view first = Trimmed(families.substr(0, families.find(',')));
      symbolFont_ = Utf8ToWide(RemoveCharA(RemoveCharA(first, '"'), '\''));
      if (!IsKnownSymbolFont(symbolFont_)) symbolFont_.clear();
      if (!NamesMonospace(families)) return;
      chars_[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(u"Courier New")->Handle());
      return;
    } else if (is("font-style") && (part == "italic" || part == "oblique")) {
      chars_[cpItalic] = 1;
    } else if (is("font-variant") && part == "small-caps") {
      chars_[cpSmallCaps] = 1;
    } else if (is("font-weight") && weight >= 100) {
      chars_[cpBold] = weight >= 500;
    } else if (is("font-size")) {
      const size_t stroke = part.find('/');
      familyFollows = ApplySize(part.substr(0, stroke)) && name == "font";
      if (familyFollows && stroke != part.npos) ApplyLineHeight(part.substr(stroke + 1));
    }
  }
}

// Returns false and leaves size_ alone when the value is no size. In half-points 12pt and 16px are
// both 24, and with 24 outside 150% and 1.5em are both 36; a bare number counts as pixels.
bool TElementLook::ApplySize(std::string_view value) {
  if (value == "medium") return size_ = baseSize_, true;  // the browser's word where the page says none
  if (const std::optional<int32_t> size = ValueOf(Sizes, value)) return size_ = *size, true;
  if (value == "larger" || value == "smaller") return size_ = NextSize(outerSize_, value == "larger"), true;
  const TCssLength length = Length(value);
  const std::pair<std::string_view, double> units[] = {
      {"%", outerSize_ / 100}, {"em", outerSize_}, {"pt", 2}, {"px", 1.5}, {"", 1.5}, {"rem", baseSize_}};
  for (const auto& [unit, halfPoints] : units) {
    if (length.Number > 0 && unit == length.Unit) return size_ = std::min(length.Number * halfPoints, 1e6), true;
  }
  return false;
}

void TElementLook::ApplyLineHeight(std::string_view value) {
  const TCssLength height = Length(value == "normal" ? "1" : value);
  const bool multiple = height.Unit.empty() || height.Unit == "%";
  if (height.Number <= 0 || (!multiple && height.Twips <= 0)) return;
  const double lines = height.Unit.empty() ? height.Number : std::round(height.Number) / 100;
  // A multiple is kept in 240ths of a line, so 1.5 and 150% both give 360. A length is kept in
  // twips: 18px gives 270.
  par_.Set(ppLineSpacing, multiple ? std::max(1, static_cast<int32_t>(std::lround(lines * 240))) : height.Twips);
  par_.Set(ppLineSpacingMultiple, multiple);
}

void TElementLook::ApplyDecoration(std::string_view value, bool lines) {
  // Only the shorthand and text-decoration-line replace the lines; other properties change an
  // underline that is already there. "underline wavy red" sets a single line, then its style, then
  // its colour.
  if (lines && value.find("inherit") == value.npos) chars_[cpUnderline] = chars_[cpStrikeout] = 0;
  for (const std::string_view part : SplitCssValue(value)) {
    if (lines && part == "underline") {
      chars_[cpUnderline] = ulSingle;
    } else if (lines && part == "line-through") {
      chars_[cpStrikeout] = 1;
    } else if (chars_[cpUnderline] != ulNone) {
      chars_[cpUnderline] = ValueOf(Underlines, part).value_or(chars_[cpUnderline]);
      chars_[cpUnderlineColor] = ParseCssColor(part).value_or(chars_[cpUnderlineColor]);
    }
  }
}

void TElementLook::ApplySpaces(std::array<int32_t, 4>& sides, std::string_view side, std::string_view value) const {
  constexpr int32_t Widest = 31680;
  Spread(side, value, [&](size_t index, std::string_view part) {
    // A part that gives no length, or a negative one, leaves the side as it was. Widest is 22
    // inches.
    if (const int32_t twips = Length(part).Twips; twips >= 0) sides[index] = std::min(twips, Widest);
  });
}

TCharFormat TElementLook::CharFormat(TDocColor cellShading) const {
  TCharFormat format = chars_;
  format[cpSize] = Size();
  const TDocColor paper = cellShading != AutoColor ? cellShading : White;
  format[cpHighlight] = background_ == paper ? AutoColor : background_;  // browsers say of all text that it is on white
  const TDocColor behind = background_ != AutoColor ? background_ : paper;
  const auto color = static_cast<COLORREF>(format[cpColor]);
  // Automatic colours are negative and left alone. When another colour is picked, this one is hard
  // to read there, like white on white. On white readable_ replaces it, which for links is their
  // colour from the options.
  if (format[cpColor] >= 0 && PickReadableTextColor(color, static_cast<COLORREF>(behind)) != color) {
    format[cpColor] = behind == White ? readable_ : AutoColor;
  }
  return format;
}

TParFormat TElementLook::ParFormat() const {
  TParFormat format = par_;
  // A top margin of 240 with a padding of 60 gives 300 above. At the left only the margin counts,
  // on top of the quotes.
  const auto space = [&](TBorderSide side) { return std::max(0, margin_[side]) + std::max(0, padding_[side]); };
  format.Set(ppLeftIndent, quoteLeft_ + std::max(0, margin_[sideLeft]));
  format.Set(ppRightIndent, quoteRight_);
  format.Set(ppSpaceBefore, space(sideTop));
  format.Set(ppSpaceAfter, space(sideBottom));
  return format;
}

TTableCell TElementLook::TakeCell(const TDeclarations& declarations) {
  constexpr int32_t WidestBorder = 255;
  TTableCell cell;
  cell.Shading = background_;
  cell.VertAlign = cellAlignment_;
  // Taken out of the look, or ParFormat would add it again to the spaces of paragraphs in the
  // cell.
  cell.Padding = std::exchange(padding_, {Unset, Unset, Unset, Unset});
  const auto setBorder = [&](size_t side, std::string_view part) {
    // Each part is tried as a style, a colour and a width; what it doesn't state stays as it was.
    // Black becomes automatic.
    TBorder& border = cell.Borders[side];
    border.Style = ValueOf(BorderStyles, part).value_or(border.Style);
    if (const std::optional<TDocColor> color = ParseCssColor(part)) border.Color = *color == 0 ? AutoColor : *color;
    if (const int32_t width = Length(part).Twips; width > 0) border.Width = std::min(width, WidestBorder);
  };
  for (const auto& [name, value] : declarations) {
    if (!name.starts_with("border")) continue;
    const std::string_view rest = std::string_view(name).substr(6);
    // Here several values are for different sides: "border-color:red blue" gives red above and
    // below. Without its last 6 letters "-left-width" is the side "-left".
    if (rest.ends_with("-color") || rest.ends_with("-style") || rest.ends_with("-width")) {
      Spread(rest.substr(0, rest.size() - 6), value, setBorder);
    } else {
      // Here the parts are style, width and colour for the same sides, so each is spread by
      // itself. The rest of "border-collapse" names no side and does nothing.
      for (const std::string_view part : SplitCssValue(value)) Spread(rest, part, setBorder);
    }
  }
  // Comes last, because style and width may be stated in any order.
  for (TBorder& border : cell.Borders) SetBorderThickness(border, border.Width);
  return cell;
}

}  // namespace html
