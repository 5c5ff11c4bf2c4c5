/*
 * Turns paragraph and character formats into CSS classes and writes the sheet that holds them.
 * SetBase comes first, since run classes declare only what differs from a level's base, and
 * paragraph lengths are in em of its size. ParClass, ItemClass and RunClass then hand out names,
 * keeping new declarations in classes_ and the fonts of runs in faces_. Text comes last: it writes
 * the font rules from faces_, a rule for each base that is in use, and then the classes.
 */
#include "formats/interchange/epub/StyleSheet.h"

#include <algorithm>

#include "formats/interchange/epub/Ebook.h"
#include "formats/interchange/html/Export.h"
#include "formats/interchange/html/Markup.h"
#include "formats/interchange/html/Names.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/FontFiles.h"

namespace epub {
namespace {

using html::AddCssDecl;

std::string Percent(int32_t value, int32_t whole) { return std::to_string(MulDiv(value, 100, whole)) + "%"; }

// Declares only what differs from the default paragraph. size is the font size in half-points that
// the em lengths refer to.
std::string EbookParFormatToCss(TParFormat format, int32_t size) {
  constexpr const char* Alignments[] = {"left", "center", "right", "justify"};
  TParFormat plain = DefaultParFormat();
  // Unset here makes these three differ from any value that is set, so that even a zero is
  // declared: browsers give paragraphs and headings margins of their own.
  for (const TParProp always : {ppFirstIndent, ppSpaceBefore, ppSpaceAfter}) plain.Set(always, Unset);
  UnsetEqualParProps(format, plain);
  std::string css;
  const auto add = [&](TParProp prop, std::string_view name, const auto& value) {
    if (format[prop] != Unset) AddCssDecl(css, name, value(format[prop]));
  };
  const auto em = [&](int32_t twips) { return TwipsToEm(twips, size); };
  const auto avoid = [](int32_t on) { return on ? "avoid" : "auto"; };
  add(ppFirstIndent, "text-indent", em);
  add(ppLeftIndent, "margin-left", em);
  // A multiple of 1 wins over the value. Otherwise a negative spacing is an exact height, so -220
  // twips at size 22 gives 1em, and a positive one is a share of html::WholeSize.
  add(ppLineSpacing, "line-height", [&](int32_t spacing) {
    return format[ppLineSpacingMultiple] == 1 ? "normal"
           : spacing < 0                      ? em(-spacing)
                                              : Percent(spacing, html::WholeSize);
  });
  add(ppRightIndent, "margin-right", em);
  // The mask keeps the index within the four names.
  add(ppAlignment, "text-align", [&](int32_t alignment) { return Alignments[alignment & 3]; });
  add(ppKeepWithNext, "page-break-after", avoid);
  add(ppKeepTogether, "page-break-inside", avoid);
  for (const char* name : {"widows", "orphans"}) add(ppWidowControl, name, [](int32_t on) { return on ? "2" : "1"; });
  add(ppSpaceBefore, "margin-top", em);
  add(ppSpaceAfter, "margin-bottom", em);
  return css;
}

// Declares what differs from the base. When that has no size, the format is a base itself.
std::string EbookCharFormatToCss(const TCharFormat& whole, const TCharFormat& base, int32_t lineSpacing = Unset) {
  TCharFormat format = whole;
  UnsetEqualCharProps(format, base);
  // Sub- and superscripts are set smaller, so their size must be declared even when it equals that
  // of the base and was just unset.
  const bool raised = whole[cpVertPos] > 0 && base[cpSize] != Unset;
  if (raised) format[cpSize] = whole[cpSize];
  std::string css;
  const auto add = [&](TCharProp prop, std::string_view name, const auto& value) {
    if (format[prop] != Unset) AddCssDecl(css, name, value(format[prop]));
  };
  add(cpFont, "font-family", [&](int32_t) { return html::CssFontFamily(whole, '"'); });
  // In a base the size is a percentage of the usual one: 33 half-points give 150%. In a run it is
  // relative to the base, with ten twips to the half-point; a raised run of size 22 on a base of
  // 22 becomes 22 * 65 / 10 = 143 twips, or .65em.
  add(cpSize, "font-size", [&](int32_t size) {
    return base[cpSize] == Unset ? Percent(size, UsualSize)
                                 : TwipsToEm(raised ? size * 65 / 10 : size * 10, base[cpSize]);
  });
  // A line height in percent is inherited as a fixed length, computed from the paragraph's font
  // size. A run with a size of its own has to state it again.
  if (format[cpSize] != Unset && lineSpacing != Unset)
    AddCssDecl(css, "line-height", Percent(lineSpacing, html::WholeSize));
  add(cpBold, "font-weight", [](int32_t on) { return on ? "bold" : "normal"; });
  add(cpItalic, "font-style", [](int32_t on) { return on ? "italic" : "normal"; });
  add(cpColor, "color", html::HtmlColorName);
  add(cpHighlight, "background", [](int32_t color) { return color < 0 ? "transparent" : html::HtmlColorName(color); });
  add(cpVertPos, "vertical-align", [](int32_t place) {
    return place == 0 ? "baseline" : place == vpSuperscript ? "super" : "sub";
  });
  // Outside font-size, an em is the element's own size, so this and the offset divide by the size
  // of the run and not by that of the base.
  add(cpSpacing, "letter-spacing", [&](int32_t twips) { return TwipsToEm(twips, whole[cpSize]); });
  add(cpOffset, "vertical-align",
      [&](int32_t points) { return points ? TwipsToEm(points * 20, whole[cpSize]) : "baseline"; });
  // Both lines share one CSS property. When either differs, the value is made from the whole
  // format, or a run that adds a strikeout would lose its underline.
  if (format[cpUnderline] != Unset || format[cpStrikeout] != Unset) {
    AddCssDecl(css, "text-decoration", html::DecorationName(whole[cpUnderline] > 0, whole[cpStrikeout] > 0));
  }
  return css;
}

// EbookMarg holds left, right, top and bottom in that order, while CSS wants top, right, bottom
// and left.
std::string PageMargins() {
  std::string margins;
  for (const size_t side : {2, 1, 3, 0}) {  // clockwise from the top
    std::string value = ReplaceCharA(LoadSaveOptions.EbookMarg[side], ',', '.');
    // A decimal comma has become a point by now, so "1,5" passes as 1.5. Empty input and anything
    // with other characters, a minus included, count as 0, which keeps the rule well formed.
    if (value.empty() || value.find_first_not_of("0123456789.") != value.npos) value = "0";
    margins += (margins.empty() ? "" : " ") + value + EbookMarginUnits[LoadSaveOptions.EbookMargUnit];
  }
  return "@page{margin:" + margins + "}\r\nbody{margin:0}\r\n";
}

}  // namespace

// The size is in half-points and a tenth of the twips is too, so 110 twips at size 22 give .5em. A
// size below 1 counts as 1, to avoid a division by zero.
std::string TwipsToEm(int32_t twips, int32_t size) {
  std::string number = html::DecimalNumber(twips * 0.1 / std::max(1, size), 3);
  // Zero needs no unit. Other numbers lose the zero before their point, which stands behind the
  // sign if there is one: -0.5 becomes -.5em.
  if (number == "0") return number;
  const size_t first = number.starts_with('-');
  return (number[first] == '0' ? number.erase(first, 1) : number) + "em";
}

std::string TagOf(int level) { return level == 0 ? "p" : "h" + std::to_string(level); }

// Brings a format to what the sheet can express. Properties without a counterpart first pass their
// effect to a simpler one, such as shadow to bold, and are unset only after that. Text treats the
// default format likewise, so that the two can be compared.
TCharFormat NormalizeEbookCharFormat(TCharFormat format) {
  if (LoadSaveOptions.EbookFntSave == efUnspecified) format[cpFont] = Unset;
  if (format[cpDoubleStrikeout] == 1) format[cpStrikeout] = 1;
  if (format[cpShadow] == 1) format[cpBold] = 1;
  if (format[cpColor] < 0 || format[cpEmboss] == 1 || format[cpEngrave] == 1) format[cpColor] = 0;
  for (const TCharProp prop : {cpDoubleStrikeout, cpUnderlineColor, cpCharStyle, cpSmallCaps, cpAllCaps, cpShadow,
                               cpOutline, cpEmboss, cpEngrave, cpScale, cpKerning, cpLanguage}) {
    format[prop] = Unset;
  }
  return format;
}

// Underline, strikeout, position and highlight stay out of the base, so that the runs that have
// them declare them. In CSS a run can't take away a line that the element round it draws. The
// level must be below LevelCount, as it is used as an index unchecked.
void TStyleSheet::SetBase(int level, TCharFormat format) {
  format[cpUnderline] = format[cpStrikeout] = format[cpVertPos] = 0;
  format[cpHighlight] = AutoColor;
  bases_[static_cast<size_t>(level)] = format;
}

// Equal declarations under one prefix share a class; a last semicolon makes no difference. A new
// one gets the count so far as its number, so that the numbers of a prefix run from 0 without
// gaps, which Text relies on.
std::string TStyleSheet::Class(const std::string& prefix, std::string css) {
  if (css.ends_with(';')) css.pop_back();
  auto& known = classes_[prefix];
  return prefix + std::to_string(known.try_emplace(std::move(css), known.size()).first->second);
}

std::string TStyleSheet::ParClass(int level, const TParFormat& format, const std::string& more) {
  const std::string css = EbookParFormatToCss(format, bases_[static_cast<size_t>(level)][cpSize]);
  return Class(TagOf(level), more.empty() ? css : css + ";" + more);
}

// List items are measured by the base of level 0 and leave out the first-line indent. Storing a
// class under "li" is also what makes Text write the general rules for lists.
std::string TStyleSheet::ItemClass(TParFormat format, std::string_view type, const std::string& more) {
  format.Set(ppFirstIndent, Unset);
  const std::string css = "list-style-type:" + std::string(type) + ";" + (more.empty() ? "" : more + ";");
  return Class("li", css + EbookParFormatToCss(format, bases_[0][cpSize]));
}

std::string TStyleSheet::RunClass(int level, const TCharFormat& format, int32_t lineSpacing) {
  // The face is noted before it is known whether a class is needed: text that looks just like its
  // base needs its font embedded too. Bold italic gets 1 + 2 = 3.
  if (format[cpFont] != Unset) {
    faces_.emplace(FontManager->FontOf(format)->Name, (format[cpBold] == 1) + 2 * (format[cpItalic] == 1));
  }
  const std::string css = EbookCharFormatToCss(format, bases_[static_cast<size_t>(level)], lineSpacing);
  return css.empty() ? css : Class(level == 0 ? "t" : "t" + TagOf(level), css);
}

std::string TStyleSheet::EmbedFonts(std::vector<TFontFile>& embedded, std::set<std::u16string>& missing) const {
  // Bars round the list and round each name make only whole names match: in "|arial|symbol|" there
  // is no "|sym|".
  const std::u16string exceptions = LowerCaseW(u"|" + LoadSaveOptions.EbookFntEmbedEx + u"|");
  const auto isException = [&](std::u16string_view name) {
    return exceptions.find(u"|" + LowerCaseW(name) + u"|") != exceptions.npos;
  };
  // Each wanted face counts as missing until a file turns up below. One style that is found is
  // enough to take it off.
  for (const auto& [face, style] : faces_) {
    if (!isException(face)) missing.insert(face);
  }
  std::string rules;
  for (const FontFamilyFiles& family : ListFontFiles()) {
    const std::u16string name = LowerCaseW(Utf8ToWide(family.Name));
    if (isException(name)) continue;
    for (const auto& [face, style] : faces_) {
      // The style picks the path directly: 0 regular, 1 bold, 2 italic, 3 both.
      const std::string& path = family.Paths[style];
      const std::u16string extension = LowerCaseW(ExtractFileExt(PathFromNative(path)));
      if (LowerCaseW(face) != name || (extension != u".ttf" && extension != u".otf")) continue;
      missing.erase(face);
      std::string file = WideToUtf8(ExtractFileName(PathFromNative(path)));
      // Drops what a URL would have to escape, so that the name in the book and the one in the
      // rule are the same plain text.
      std::erase_if(file, [](char c) { return html::HtmlUrlPath(Utf8ToWide({&c, 1})) != std::string(1, c); });
      // A name that is listed already isn't added again, but its face still gets a rule.
      if (std::ranges::count(embedded, file, &TFontFile::Name) == 0) embedded.push_back({file, path});
      rules += "@font-face{font-family:" + html::CssFontName(face, '"') +
               ";font-style:" + (style & 2 ? "italic" : "normal") + ";font-weight:" + (style & 1 ? "bold" : "normal") +
               ";src:url(fonts/" + file + ")}\r\n";
    }
  }
  return rules;
}

std::string TStyleSheet::Text(std::vector<TFontFile>& embedded, std::set<std::u16string>& missing) const {
  std::string text = LoadSaveOptions.EbookFntSave == efEmbedded ? EmbedFonts(embedded, missing) : "";
  if (LoadSaveOptions.Flags & lfEbookMargins) text += PageMargins();
  if (Outdent > 0) text += "body{padding-left:" + TwipsToEm(Outdent) + "}\r\n";
  // Browsers colour and underline links by themselves; this leaves their look to the formats of
  // the text.
  text += "a{text-decoration:inherit;color:inherit}";
  // Pictures fit narrow screens. In tables they would shrink whenever there is much text in the next column; those that
  // lie on another one have their share of it, which may be more than the whole.
  text += "\r\nimg{max-width:100%;height:auto}\r\ntd img{max-width:none}\r\nimg[style*=absolute]{max-width:none}";
  for (int level = 0; level < LevelCount; level++) {
    const TCharFormat& base = bases_[static_cast<size_t>(level)];
    if (base.IsClear()) continue;
    TCharFormat plain = NormalizeEbookCharFormat(DefaultCharFormat());
    // With these unset, a base always declares the font and size it has. Headings do so with their
    // weight as well, since browsers make them bold unless told otherwise.
    plain[cpFont] = plain[cpSize] = Unset;
    if (level > 0) plain[cpBold] = Unset;
    const std::string css = EbookCharFormatToCss(base, plain);
    text += "\r\n" + TagOf(level) + "{" + css + "}";
    // The size in a base is a percentage, which would multiply in nested lists: 150% within 150%
    // makes 225%. Hence the 1em for inner items.
    if (level == 0 && classes_.contains("li"))
      text +=
          "\r\nol,ul{margin:0;padding:0}\r\nli{" + css + "}\r\nli li{font-size:1em}\r\n.linone{list-style-type:none}";
  }
  for (const auto& [prefix, known] : classes_) {
    // The map is sorted by declarations. Putting them in the order of their numbers lets the index
    // serve as the class number.
    std::vector<const std::string*> ordered(known.size());
    for (const auto& [css, number] : known) ordered[number] = &css;
    for (size_t i = 0; i < ordered.size(); i++) text += "\r\n." + prefix + std::to_string(i) + "{" + *ordered[i] + "}";
  }
  return text;
}

}  // namespace epub
