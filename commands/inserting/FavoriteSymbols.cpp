/*
 * Reads the user's list of fonts and characters from the settings and registers a writer that puts
 * it back whenever the settings are written. The writer goes by what the shared vector holds at
 * that moment, so code that changes the vector has nothing else to call.
 */
#include "commands/inserting/FavoriteSymbols.h"

#include "foundation/containers/Strings.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

std::vector<TFontChar> FavoriteSymbols;

// A line each: the font, a tab, the code.
void KeepFavoriteSymbols() {
  static constexpr const char* name = "FavSymbols";
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection("General");
  TStringList lines;
  lines.SetTextW(settings.ReadText(name));
  FavoriteSymbols.clear();
  for (int i = 0; i < lines.GetCount(); i++) {
    const std::u16string line = lines.GetW(i);
    const size_t tab = line.find(u'\t');
    const int code = tab == line.npos ? 0 : StrToIntDefW(line.substr(tab + 1), 0);
    // A line without a tab or with no readable number has got code 0 and is dropped here, as are
    // control characters and numbers beyond the last Unicode code point.
    if (code >= u' ' && code <= 0x10FFFF) FavoriteSymbols.push_back({line.substr(0, tab), static_cast<char32_t>(code)});
  }
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {
    std::string text;
    for (const TFontChar& symbol : FavoriteSymbols) {
      text += (text.empty() ? "" : "\r\n") + WideToUtf8(symbol.Font) + '\t' + std::to_string(uint32_t{symbol.Code});
    }
    file.OpenSection("General");
    if (!text.empty()) file.WriteString(name, text);
    file.Share(name, shLines);
  });
}
