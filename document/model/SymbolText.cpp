/*
 * Puts the characters that symbol fonts show in place of the letters stored for them. GetSigns
 * pairs places with characters, and GetTextWithSigns weaves these into the pieces that GetText
 * returns for the text between.
 */
#include "document/model/SymbolText.h"

#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "platform/SymbolFonts.h"

bool IsSymbolFont(const TRegFont& font) { return font.Symbol || IsKnownSymbolFont(font.Name); }
bool IsSymbolFormat(const TCharFormat& format) { return IsSymbolFont(*FontManager->FontOf(format)); }

std::vector<std::pair<int32_t, char32_t>> GetSigns(TPar& par) {
  std::vector<std::pair<int32_t, char32_t>> signs;
  for (const int32_t symbol : par.GetSymbolCharIndexes()) {
    const std::u16string& font = FontManager->FontOf(par.GetPlainFormat(symbol + 1))->Name;
    // Blanks and control characters are left out, so they stay as they are in the text.
    if (par.GetChar(symbol) > u' ') signs.emplace_back(symbol, CharacterOfSymbol(font, par.GetChar(symbol)));
  }
  return signs;
}

std::u16string GetTextWithSigns(TDocModel& doc, const TFragment& fragment, TSpanTextFlags flags) {
  const TDocSpan span = doc.FragmentToSpan(fragment);
  const int32_t end = span.Pos.Offset + span.Length;
  std::u16string text;
  TDocPos from = span.Pos;
  for (const auto& [place, sign] : GetSigns(*doc.Pars[span.Pos.Par])) {
    // A letter without a known sign doesn't move the start, so the next GetText still includes it.
    // With signs at 3 and 7 in 0 to 10, the pieces are 0-3, 4-7 and 8-10.
    if (place < from.Offset || place >= end || sign == 0) continue;
    text += doc.GetText({from, {from.Par, place}}, flags);
    AppendUtf16(text, sign);
    from.Offset = place + 1;
  }
  return text + doc.GetText({from, {from.Par, end}}, flags);
}
