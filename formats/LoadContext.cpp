/*
 * Gathers what readers learn about styles, and builds the paragraphs that they read. Names of
 * styles are matched with their built-in counterparts, other names being kept as aliases and
 * styles of the same name as pairs. TParFiller keeps two formats, the one wanted next and the one
 * last written, and adds a change of format only when something is about to follow it.
 */
#include "formats/LoadContext.h"

#include <algorithm>

#include "foundation/text/Encoding.h"
#include "foundation/text/StyleNames.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

void TLoadContext::AddStyleAliases(std::u16string_view aliases, const std::u16string& name) {
  while (!aliases.empty()) {
    // The last alias has no comma behind it; the minimum then takes the rest. Of "h1,H1" both
    // become "h1", and the second changes nothing, as emplace keeps the first entry.
    const size_t end = std::min(aliases.find(u','), aliases.size());
    StyleAliases.emplace(LowerCaseW(aliases.substr(0, end)), name);
    aliases.remove_prefix(std::min(end + 1, aliases.size()));
  }
}

// Built-in styles go by two names.
static int FindNamesake(const TStyleList& styles, std::u16string_view name) {
  const int french = BuiltinStyleByFrenchName(name), id = french >= 0 ? french : BuiltinStyleByEnglishName(name);
  if (id < 0) return styles.IndexOfName(name);
  // The file may have either name, so both are looked up and the higher index wins over that of a
  // name not found.
  return std::max(styles.IndexOfName(Utf8ToWide(BuiltinStyleNamesEn[id])),
                  styles.IndexOfName(Utf8ToWide(BuiltinStyleNamesFr[id])));
}

void TLoadContext::NameStyle(TStyle& style, std::u16string_view name) {
  // Searched before the style gets its name, else it could find itself when it is in the list
  // already.
  const int earlier = FindNamesake(Doc.Styles, name);
  if (earlier > 0) Namesakes.emplace_back(Doc.Styles[earlier], &style);
  style.StoredName = style.DisplayName = name;
}

std::u16string_view BuiltinNameOfOpenDocumentStyle(std::u16string_view name) {
  static constexpr TNamePair names[] = {
      {u"Text body", u"Body Text"},
      {u"Text body indent", u"Body Text Indent"},
      {u"First line indent", u"Body Text First Indent"},
      {u"Footnote", u"Footnote Text"},
      {u"Endnote", u"Endnote Text"},
      {u"Contents Heading", u"TOC Title"},
      {u"Contents 1", u"TOC 1"},
      {u"Contents 2", u"TOC 2"},
      {u"Contents 3", u"TOC 3"},
      {u"Contents 4", u"TOC 4"},
      {u"Contents 5", u"TOC 5"},
      {u"Contents 6", u"TOC 6"},
      {u"Contents 7", u"TOC 7"},
      {u"Contents 8", u"TOC 8"},
      {u"Contents 9", u"TOC 9"},
      {u"Figure Index 1", u"Table of Figures"},
      {u"Illustration Index 1", u"Table of Figures"},
      {u"Table Index 1", u"Table of Figures"},
      {u"Addressee", u"Envelope Address"},
      {u"Sender", u"Envelope Return"},
  };
  return FindOtherName(names, name);
}

void TLoadContext::IdentifyOpenDocumentStyles(bool onlyFigures) {
  for (int i = 0; i < Doc.Styles.Count(); i++) {
    std::u16string& name = Doc.Styles[i]->StoredName;
    const std::u16string builtin(BuiltinNameOfOpenDocumentStyle(name));
    // Several names stand for "Table of Figures". A style keeps its own name when the list already
    // has the usual one, so that no two end up with the same.
    if (builtin.empty() || Doc.Styles.IndexOfName(builtin) >= 0) continue;
    if (onlyFigures && builtin != u"Table of Figures") continue;
    // The alias must be added before the next line, since name refers to the very string that is
    // overwritten there.
    AddStyleAliases(name, builtin);
    name = builtin;
  }
}

TPar& TParFiller::Open() {
  par_ = story_->Add(std::make_unique<TPar>(*doc_));
  // A new paragraph begins with the default format, whatever the last one ended with. Format
  // itself stays, so the next Sync writes how it differs from the default.
  written_ = DefaultCharFormat();
  return *par_;
}

void TParFiller::Drop() {
  if (!par_) return;
  story_->Delete(story_->Count() - 1);  // the open paragraph is always the last one
  par_ = nullptr;
}

void TParFiller::Text(std::u16string_view text, int32_t asianFont) {
  const auto isAsian = [](char16_t c) {
    return (c >= 0x2E80 && c < 0xD800) || (c >= 0xF900 && c < 0xFB00) || (c >= 0xFE30 && c < 0xFE50) ||
           (c >= 0xFF00 && c < 0xFFF0);
  };
  // The text is cut where Asian and other letters meet: "ab", two ideographs and "c" become three
  // pieces, with the usual font, the Asian one and the usual one again. Halves of surrogate pairs
  // count as not Asian.
  if (asianFont == Unset || std::ranges::none_of(text, isAsian)) return Text(text);
  const int32_t font = Format[cpFont];
  while (!text.empty()) {
    const bool asian = isAsian(text[0]);
    const auto end = std::ranges::find_if(text, [&](char16_t c) { return isAsian(c) != asian; });
    const auto length = static_cast<size_t>(end - text.begin());
    Format[cpFont] = asian ? asianFont : font;
    Text(text.substr(0, length));
    text.remove_prefix(length);
  }
  // Format is public and outlives the call, so the caller gets its own font back.
  Format[cpFont] = font;
}

void TParFiller::Text(std::u16string_view text) {
  if (text.empty()) return;
  // One Sync is enough, because Format doesn't change within the loop.
  TContent& content = Sync().Content;
  size_t from = 0;
  for (size_t i = 0; i < text.size(); i++) {
    const char16_t c = text[i];
    // Ordinary letters are collected and added in one piece. "a", a no-break space and "b" give a
    // text, a tag and another text. A control character without a special code is dropped, but
    // still ends the piece.
    if (c >= 32 && c != 0xA0 && c != 0xAD && c != 0x2011) continue;
    content.AddText(text.substr(from, i - from));
    if (const int code = CharToSpecialCode(c)) content.AddTag(tkChar, static_cast<uint32_t>(code));
    from = i + 1;
  }
  content.AddText(text.substr(from));
}
