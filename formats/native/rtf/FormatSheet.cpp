// The first paragraph holds the number of the others. Each of these has its texts, two numbers whose bits tell the
// properties that are set, and a last letter in the character format.
#include "formats/native/rtf/FormatSheet.h"

#include <algorithm>
#include <cstdio>

#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"

namespace {

// These properties refer to things of one document, such as its styles and lists, so Only always
// takes them out.
constexpr uint32_t OwnCharProps = 1u << cpCharStyle;
constexpr uint32_t OwnParProps = 1u << ppStyle | 1u << ppList | 1u << ppListLevel | 1u << ppInTable | 1u << ppCollapsed;

std::u16string Number(size_t value) { return Utf8ToWide(std::to_string(value)); }

// Bit i stands for property i: if only the properties 0 and 3 are set, the result is 9. There is
// room for 32.
template <class Format, class Prop>
uint32_t SetProps(const Format& format, Prop count) {
  uint32_t props = 0;
  for (int i = 0; i < count; i++) props |= uint32_t{format[Prop(i)] != Unset} << i;
  return props;
}

// Keeps the properties whose bit is set, except the document's own. With ~0u just those are
// removed.
TCharFormat Only(TCharFormat format, uint32_t props) {
  for (int i = 0; i < CharPropCount; i++) {
    if (!(props & ~OwnCharProps & 1u << i)) format[TCharProp(i)] = Unset;
  }
  return format;
}

TParFormat Only(TParFormat format, uint32_t props) {
  for (int i = 0; i < ParPropCount; i++) {
    if (!(props & ~OwnParProps & 1u << i)) format.Set(TParProp(i), Unset);
  }
  return format;
}

void AddLine(TDoc& doc, const TFormatLine& line) {
  TPar& par = *doc.InsertPar(doc.GetStoryEnd(stMainText), stMainText);
  OverrideParProps(par.Format, Only(line.ParFormat, ~0u));
  // The tab makes the "x" a text of its own when the line is split. The letter is there to carry
  // the character format, which therefore has to be added before it.
  par.Content.AddText(JoinTexts(line.Texts) + u"\t");
  par.Content.AddWholeFormat(Only(line.CharFormat, ~0u));
  par.Content.AddText(u"x");
  par.Content.AddTag(tkChar, scParEnd);
}

}  // namespace

std::string WriteFormatSheet(const std::vector<TFormatLine>& lines) {
  TDoc doc;
  doc.LoadBytes("{\\rtf1 }");
  AddLine(doc, {{Number(lines.size())}, {}, {}});
  for (TFormatLine line : lines) {
    // The character bits come before the paragraph bits: ReadFormatSheet finds them by this order.
    line.Texts.push_back(Number(SetProps(line.CharFormat, CharPropCount)));
    line.Texts.push_back(Number(SetProps(line.ParFormat, ParPropCount)));
    AddLine(doc, line);
  }
  doc.StructureChanged();
  return doc.WriteBytes(dfRTF);
}

std::optional<std::vector<TFormatLine>> ReadFormatSheet(std::string_view rtf, size_t texts) {
  TDoc doc;
  if (!rtf.starts_with("{\\rtf") || !doc.LoadBytes(rtf)) return std::nullopt;
  const auto textsOf = [&](int par) { return SplitTexts(doc.GetText(doc.GetParRange(par))); };
  const int count = StrToIntDefW(textsOf(0)[0], -1);
  // The lines are the paragraphs 1 to count, so a larger number would reach behind the last one.
  if (count < 0 || count > doc.GetStoryEnd(stMainText)) return std::nullopt;
  std::vector<TFormatLine> lines;
  for (int i = 1; i <= count; i++) {
    TPar& par = *doc.Pars[i];
    std::vector<std::u16string> found = textsOf(i);
    // The three more are the two numbers and the "x": with 2 texts there must be 5.
    if (found.size() != texts + 3 || !par.EndsWithMark(scParEnd)) return std::nullopt;
    const auto props = [&](size_t index) { return static_cast<uint32_t>(StrToIntDefW(found[index], 0)); };
    // A paragraph that was read has values from the defaults too. The bits tell which were really
    // set, and the others become unset again.
    TFormatLine line{{}, Only(par.GetPlainFormat(par.Length() - 1), props(texts)), Only(par.Format, props(texts + 1))};
    found.resize(texts);
    line.Texts = std::move(found);
    lines.push_back(std::move(line));
  }
  return lines;
}

// Writes "50%" as "50%0025" and a tab inside a text as "%0009", so that a real tab always divides
// two texts.
std::u16string JoinTexts(const std::vector<std::u16string>& texts) {
  std::u16string line;
  for (const std::u16string& text : texts) {
    if (&text != texts.data()) line += u'\t';
    for (const char16_t c : text) {
      const bool plain = c >= u' ' && c < 0x2000 && c != u'%' && c != u'|' && (c < 0x7F || c > 0xAD);
      char code[8];
      snprintf(code, sizeof code, "%%%04X", c);
      line += plain ? std::u16string(1, c) : Utf8ToWide(code);
    }
  }
  return line;
}

// Gives at least one text, even for an empty line, so the first may be taken without asking.
std::vector<std::u16string> SplitTexts(std::u16string_view line) {
  std::vector<std::u16string> texts(1);
  for (size_t at = 0; at < line.size(); at++) {
    // A percent sign without a code behind it stays as it is.
    const int32_t code = line[at] == u'%' ? HexToInt(WideToUtf8(line.substr(at + 1, 4))) : NotHex;
    if (line[at] == u'\t') {
      texts.emplace_back();
    } else if (code == NotHex) {
      texts.back() += line[at];
    } else {
      texts.back() += static_cast<char16_t>(code);
      // Passes the four digits; the loop itself passes the percent sign.
      at += 4;
    }
  }
  return texts;
}
