/*
 * Finds the run of symbol signs round a given one, and gives the format for typing the font, and
 * sometimes the size, of the text beside that run.
 */
#include "document/view/SymbolsInText.h"

#include <algorithm>

#include "document/model/SymbolText.h"
#include "platform/Nls.h"

bool IsRareSign(char16_t c) { return (c >= u'\u2150' && c < u'\u2C00') || (c & 0xF800) == 0xD800; }

void LeaveSymbols(TCharFormat& format, TPar& par, int32_t sign, bool replaces) {
  const bool ofSymbolFont = IsSymbolFormat(format);
  const auto isSymbol = [&](int32_t at) {
    if (at < 0 || at >= par.Length()) return false;
    return ofSymbolFont ? IsSymbolFormat(par.GetPlainFormat(at + 1)) : IsRareSign(par.GetChar(at));
  };
  if (!isSymbol(sign)) return;
  int32_t first = sign, behind = sign + 1;
  while (isSymbol(first - 1)) first--;
  while (behind < par.Length() - 1 && isSymbol(behind)) behind++;
  // A sign of unknown code counts as a letter, so a run that might be a word keeps its symbol
  // font.
  const auto isLetter = [&](const auto& each) {
    const bool known = each.second != 0;
    return each.first >= first && each.first < behind &&
           (!known || (each.second < 0x10000 && IsCharAlphaW(static_cast<char16_t>(each.second))));
  };
  if (ofSymbolFont && behind - first > 1 && std::ranges::any_of(GetSigns(par), isLetter)) return;
  TCharFormat text;
  // Text in front of the run is preferred, then what follows. The style serves only when the run
  // begins the paragraph and a symbol follows it, too.
  if (first > 0 || !isSymbol(behind)) {
    text = par.GetPlainFormat(first > 0 ? first : behind + 1);
  } else if (const TStyle* style = par.GetStyle()) {
    style->ResolveFormat(&text, nullptr);
  }
  if (text[cpFont] != Unset) format[cpFont] = text[cpFont];
  if (text[cpSize] != Unset && ofSymbolFont && !replaces) format[cpSize] = text[cpSize];
}
