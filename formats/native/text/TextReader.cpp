// Plain text: finds out how it is encoded, and makes each line a paragraph.
#include <algorithm>
#include <array>
#include <numeric>
#include <optional>

#include "document/layout/FormatFonts.h"
#include "document/layout/LineFormatter.h"
#include "document/model/StateFlags.h"
#include "formats/LoadContext.h"
#include "formats/native/text/CodePageGuess.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/core/DocFormats.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

constexpr size_t SampleSize = 65536;  // bytes that are looked at to guess the code page

// Well-formed sequences of one to four bytes.
bool IsUtf8(std::string_view bytes) {
  const auto at = [&](size_t i) { return static_cast<uint8_t>(bytes[i]); };
  for (size_t i = 0; i < bytes.size();) {
    const uint8_t first = at(i);
    const size_t length = first < 0x80                    ? 1
                          : first >= 0xC2 && first < 0xE0 ? 2
                          : (first & 0xF0) == 0xE0        ? 3
                          : first >= 0xF0 && first < 0xF5 ? 4
                                                          : 0;
    if (length == 0) return false;
    for (size_t k = 1; k < length; k++) {
      if (i + k == bytes.size()) return false;
      const uint8_t next = at(i + k);
      if ((next & 0xC0) != 0x80) return false;
      const bool overlong = k == 1 && ((first == 0xE0 && next < 0xA0) || (first == 0xF0 && next < 0x90));
      const bool outside = k == 1 && ((first == 0xED && next >= 0xA0) || (first == 0xF4 && next >= 0x90));
      if (overlong || outside) return false;
    }
    i += length;
  }
  return true;
}

// Without a mark at the start the zeros tell: in the scripts of the West, most characters have one.
std::optional<TTextCodec> GuessUtf16(std::string_view bytes) {
  const std::string_view sample = bytes.substr(0, SampleSize);
  if (bytes.size() < 4 || bytes.size() % 2 != 0) return std::nullopt;
  size_t zeroLast = 0, zeroFirst = 0;
  for (size_t i = 0; i < sample.size(); i += 2) {
    zeroLast += sample[i] != '\0' && sample[i + 1] == '\0';
    zeroFirst += sample[i] == '\0' && sample[i + 1] != '\0';
  }
  const size_t half = sample.size() / 4;  // of the characters
  if (zeroLast > half) return tcUtf16;
  if (zeroFirst > half) return tcUtf16BigEndian;
  return std::nullopt;
}

struct TRememberedChoice {
  std::u16string FileName;
  TFileInfo File;
  TTextCodec Codec = tcUtf8;
} lastChoice;

size_t MarkLength(std::string_view bytes, TTextCodec codec) {
  return bytes.starts_with(ByteOrderMark(codec)) ? ByteOrderMark(codec).size() : 0;
}

// Finds the encoding and takes the mark at the start away. False when the user gave up.
bool FindCodec(TLoadContext& context, std::string_view& bytes) {
  TTextCodec& codec = context.Doc.TextCodec;
  const auto firstHigh = std::ranges::find_if(bytes, [](char c) { return static_cast<uint8_t>(c) >= 0x80; });
  const std::string_view rest(firstHigh, bytes.end());
  if (bytes.starts_with(ByteOrderMark(tcUtf8WithBom))) {
    codec = tcUtf8WithBom;
  } else if (bytes.starts_with(ByteOrderMark(tcUtf16)) || bytes.starts_with(ByteOrderMark(tcUtf16BigEndian))) {
    codec = bytes[0] == '\xFF' ? tcUtf16 : tcUtf16BigEndian;
  } else if (const auto wide = GuessUtf16(bytes)) {
    codec = *wide;
  } else if (rest.empty() && HasParagraphSignsOfDos(bytes)) {
    codec = tcDos437;
  } else if (IsUtf8(rest)) {
    codec = tcUtf8;
  } else {
    const size_t before = std::min(bytes.size() - rest.size(), SampleSize / 2);
    codec = GuessCodePage(bytes.substr(bytes.size() - rest.size() - before, SampleSize));
  }
  const std::u16string& name = context.Options.FileName;
  const bool confirms = LoadSaveOptions.Flags & lfConfirmTextImport;
  const bool sure = context.Options.FromMemory || context.Doc.StateFlags[sfQuietLoad] ||
                    !IsPlainText(context.Doc.Format) ||  // a new document
                    (!confirms && (codec == tcUtf8WithBom || (rest.empty() && codec == tcUtf8)));
  if (!sure) {
    const std::string_view text = bytes.substr(MarkLength(bytes, codec));
    // Who chose wrongly opens or inserts it again.
    if (name == lastChoice.FileName && GetFileInfo(name).SameAs(lastChoice.File)) codec = lastChoice.Codec;
    if (!FileQuestions().AskTextCodec(name, text, codec)) return false;
    lastChoice = {name, GetFileInfo(name), codec};
  }
  bytes.remove_prefix(MarkLength(bytes, codec));
  return true;
}

// What a document can't hold, and so a save would not give back.
bool IsDropped(char16_t c) { return c < u' ' && c != u'\r' && c != u'\n' && CharToSpecialCode(c) == 0; }

// Columns made with tabs in a font of one width count on a stop at every eighth character. 0 for other fonts.
int32_t WidthOfEightChars(const TCharFormat& format) {
  constexpr int32_t fine = 2048;
  TSharedFont& font = FontManager->SelectFont(format, fine);
  const int32_t width = font.GetCharWidth('0');
  if (width != font.GetCharWidth('i') || width != font.GetCharWidth('M')) return 0;
  // Eight characters reach the stop, or a tab behind them would end there. Their width is the true one in other
  // programs, and a rounded one here.
  const int32_t shown = GetFormatFont(format, false).Font->GetCharWidth('0');
  return std::min(8 * width * format[cpSize] * 10 / fine, ToTwips(8 * shown));
}

// Texts of 80 columns, whose lines were ended by hand, keep them whole on the page: their letters are so much smaller.
void FitLines(std::u16string_view text, int32_t room, TCharFormat& format) {
  constexpr int32_t smallest = 16;  // half points
  const int32_t width = WidthOfEightChars(format);
  if (width == 0) return;
  int32_t longest = 0, column = 0;
  for (const char16_t c : text) {
    column = c == u'\r' || c == u'\n' ? 0 : c == u'\t' ? (column / 8 + 1) * 8 : column + 1;
    longest = std::max(longest, column);
  }
  longest = std::min(longest, 1000);  // far too long already
  if (longest * width <= 8 * room) return;
  const int32_t size =
      MulDiv(format[cpSize], 8 * room, longest * width) - 1;  // rounded down, whatever the font's widths
  if (size >= smallest) format[cpSize] = size;
}

}  // namespace

bool ReadText(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  if (doc.StateFlags[sfSkipContent]) return true;
  std::string_view bytes = context.Bytes;
  if (!FindCodec(context, bytes)) {
    doc.StateFlags.set(sfLoadErrorShown);
    return false;
  }
  std::u16string text = DecodeText(bytes, doc.TextCodec);
  text.erase(text.find_last_not_of(u'\x1A') + 1);  // by which DOS knew the end
  doc.LostContent = std::ranges::any_of(text, IsDropped) || (doc.TextCodec <= tcUtf8WithBom && !IsUtf8(bytes));
  // What is no text would come back damaged.
  if (!context.Options.FromMemory && text.find(u'\0') != std::u16string::npos) doc.StateFlags.set(sfReadOnly);

  TParFiller filler(doc, context.Stories[stMainText]);
  TParFormat format = DefaultParFormat();
  if (context.Template && context.Template->Pars.Count() > 0) {
    TPar& first = *context.Template->Pars[0];
    format = first.Format;
    for (const TParProp prop : {ppInTable, ppCollapsed, ppBorders, ppList}) format.Set(prop, 0);
    filler.Format = first.GetPlainFormat(0);
    doc.DefaultLanguage = context.Template->DefaultLanguage;
    if (doc.DefaultLanguage == 0) filler.Format[cpLanguage] = DefaultCharFormat()[cpLanguage];
    int32_t room = context.Template->Sections[0]->PageSetup.TextWidth();
    if (auto* target = dynamic_cast<TDocEditing*>(context.Options.InsertInto)) {
      room = std::min(room, int32_t{target->GetCaretTextAreaSize().cx});
    }
    FitLines(text, room, filler.Format);
    if (!context.Options.InsertInto && doc.Styles.Count() > 0)  // so that it can be changed for all of the text
      doc.Styles[0]->CharFormat[cpSize] = filler.Format[cpSize];
    if (const int32_t width = WidthOfEightChars(filler.Format)) doc.DefaultTabInterval = width;
  }
  std::array<int, 4> breaks{};  // by TLineBreakStyle
  for (size_t from = 0; from < text.size();) {
    const size_t end = std::min(text.find_first_of(u"\r\n", from), text.size());
    filler.Text(std::u16string_view(text).substr(from, end - from));
    if (end == text.size()) break;
    filler.Special(scParEnd);
    filler.Close(format);
    const char16_t first = text[end], second = end + 1 < text.size() ? text[end + 1] : u'\0';
    const char16_t third = end + 2 < text.size() ? text[end + 2] : u'\0';
    // A line feed before a carriage return that has a line feed of its own stands alone.
    const bool pair = (first == u'\r' && second == u'\n') || (first == u'\n' && second == u'\r' && third != u'\n');
    breaks[pair ? (first == u'\r' ? lbCrLf : lbLfCr) : (first == u'\r' ? lbCr : lbLf)]++;
    from = end + (pair ? 2 : 1);
  }
  if (filler.IsOpen()) filler.Close(format);
  doc.FinalLineBreak = text.ends_with(u'\n') || text.ends_with(u'\r');
  // Few that differ from the others take their form.
  const auto usual = std::ranges::max_element(breaks);
  if (2 * *usual > std::accumulate(breaks.begin(), breaks.end(), 0)) {
    doc.LineBreaks = TLineBreakStyle(usual - breaks.begin());
  }
  return true;
}
