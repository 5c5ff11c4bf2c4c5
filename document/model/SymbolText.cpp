#include "document/model/SymbolText.h"

#include "foundation/managers/Fonts.h"
#include "platform/SymbolFonts.h"

std::u16string GetTextWithSigns(TDocModel& doc, const TFragment& fragment, TSpanTextFlags flags) {
  const TDocSpan span = doc.FragmentToSpan(fragment);
  const int32_t end = span.Pos.Offset + span.Length;
  TPar& par = *doc.Pars[span.Pos.Par];
  std::u16string text;
  TDocPos from = span.Pos;
  for (const int32_t symbol : par.GetSymbolCharIndexes()) {
    if (symbol < from.Offset || symbol >= end) continue;
    const char16_t letter = par.GetChar(symbol);
    text += doc.GetText({from, {from.Par, symbol}}, flags);
    text += TextOfSymbols(FontManager->FontOf(par.GetPlainFormat(symbol + 1))->Name, {&letter, 1});
    from.Offset = symbol + 1;
  }
  return text + doc.GetText({from, {from.Par, end}}, flags);
}
