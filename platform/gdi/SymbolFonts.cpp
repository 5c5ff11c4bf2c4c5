// Documents use the letters of old symbol fonts as bullets, arrows and formula signs. Where those fonts are missing,
// their letters are drawn as the characters that look the same (or nearly) in other fonts.
#include <algorithm>

#include "platform/SymbolFonts.h"
#include "platform/gdi/Fonts.h"
#include "platform/nls/Utf8.h"

namespace {

// The characters from 0x20 to 0xFF; a space stands for what has no counterpart.
constexpr std::u32string_view symbol =
    U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    U"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼ "
    U"                                "
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    U"◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ 〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";

// A letter's place here is its code less 0x20: 'J' is 0x4A, so it takes entry 42, the eleventh of
// the second row, which is ☺. Putting in or leaving out one character would shift all that follow
// it.
constexpr std::u32string_view dingbats =
    U" ✏✂✁☍♫☷☼☎✆✉✉✉✉✉✉❏❐❏❐❑❒◷⌨☉☉▣▤▣▤✇✍"
    U"✍✌☚☝☟☜☞☝☟☝☺☺☹☀☠⚐⚑✈☼☂❄✞✞✝✠✡☪☯☸☸♈♉"
    U"♊♋♌♍♎♏♐♑♒♓&&●❍■□□❑❒⬧⧫◆❖◆⌧⍓⌘❀✿❝❞▯"
    U"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿❧☙☙❧❧☙☙❧·•"
    U"▪○○○◉◎❍▪◻✦✦★✶✴✹✵⊕⊕✧⌑◈✪✰◷◷◷◷◷◷◷◷◷"
    U"◷◷◷↰↱↲↳↴↵↶↷☙❧☙❧☙❧☙❧☙❧⌫⌦◂➢▴▾←➲↑↓←"
    U"→↑↓↖↗↙↘←➔↑↓↖↗↙↘⇦⇨⇧⇩⇔⇳⬁⬀⬃⬂▭▫✗✔☒☑ ";

// Many of these lie beyond U+FFFF. The view has 32 bits for each, so they still count as one
// entry; in UTF-16 they would take two and spoil the counting.
constexpr std::u32string_view dingbats2 =
    U" ✎✎✎✎✄✂☎☎🗅🗆🗇🗈🗉🗊🗋"
    U"🗌🗍📋🗑🗔🖵🖶🖷🖸🖭🖯🖱🖒🖓☜☞"
    U"☜☞☜☞☜☞☝☟☝☟☝☟☝☟☝✗"
    U"✓☒☑☒☒●●⊘⊘&&🙲🙳‽‽‽"
    U"‽❧❧❧❧❧❧❧❧⓪①②③④⑤⑥"
    U"⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿ "
    U"☉🌕☽☾⸿✝✝◷◷◷◷◷◷◷◷◷"
    U"◷◷◷■■⋅●•●○○○○⊙●■"
    U"■◾■□□□□□▣□■◆◆◆◆◇"
    U"◇◈◇◆◊◊◊◊◊◊◖◗●●■◆"
    U"⬟⬟⬣⬢●●✚✚✚✚✚✚✚✖✖✖"
    U"✖✖✖✖✱✱✱✱✱✱✱✱✱✱✱✱"
    U"✱✱✱✱✱✶✶✶✶✶✶✶✶✶✶✶"
    U"✹✶✶✯✶✶✶✶※⁂      ";

constexpr std::u32string_view arrows =
    U" ←→↑↓↖↗↙↘←→↑↓↖↘↑↓↔↕←→↑↓↓←→←→←→←→"
    U"↵↳↲↳←←⇥⇩←→↑↓↺↺↺↺●↺●⌤⌃⌥␣⍽⇪⇧⇦⇨⇦⇨⇦⇨"
    U"⇦⇨⇦⇨⇦⇨←→↑↓↖↗↙↘↔↕▲▼△▽◀▶◁▷◣◢◤◥◀▶▲ "
    U"▼▲▼◀▶←→↑↓←→↑↓←→↑↓←→↑↓←→↑↓←→↑↓←→↑"
    U"↓←→↑↓←→←→←→←▬▬▬▬→←→←→←→↑↓←→↑↓←→↑"
    U"↓←→↑↓←→↑↓←→←→←→←→←→↑↓↖↗↙↘←→↑↓↖↗↙"
    U"↘←→↑↓↖↗↙↘←→↑↓⇦⇨⇧⇩               ";

// Small pictures, which few fonts have.
constexpr std::u32string_view pictures =
    U" 🕷🕸🕲🕶🏆🎖🖇🗨🗩🗰🗱🌶🎗✓🙼"
    U"🗕🗖🗗◀▶▲▼◀▶◀▶⏸■●🗚☒"
    U"🛠🏗🏘🏙🏚🏜🏭🏛🏠🏖🏝🛣🔍🏔👁👂"
    U"🏞🏕🛤🏟🛳🕬🕫🕨🔈🎔🎕🗬🙽🗭🗪🗫"
    U"↺✔🚲■🛡📦🛱■🚑ℹ🛩🛰✶🕴⬤🛥"
    U"🚔●🗙❓🛲🚇🚍⛳⊘⊖🚭🗮⏐🗯🗲 "
    U"🚹🚺🛉🛊🚼👽🏋⛷🏂🏌🏊🏄🏍🏎🚘🗠"
    U"🛢💰🏷💳👪🗡🗢🗣✯✉✉✉✉🖹🖺🖻"
    U"🕵🕰🖽🖾📋🗒🗓🕮📚🗞🗟🗃🗂🖼🎭🎜"
    U"🎘☎☎💿🎞📷🎟🎬📽📹📾📻🎚🎛📺💻"
    U"🖥🖦🖧🕹🎮☎☎📟☎☎🖨🖩🖿🖪🗜🔒"
    U"🔓🗝📥📤🕳🌣🌤🌥🌦☁🌨🌧🌩🌪🌬🌫"
    U"🌜🌡🛋🛏🍽🍸🛎🛍P♿🛆🖈🎓🗤🗥🗦"
    U"🗧🛪🐿🐦🐟🐕🐈🙬🙮🙭🙯🗺🌍🌏🌎🕊";

constexpr std::u32string_view sorts =
    U" ✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟"
    U"✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿"
    U"❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞ "
    U"❨❩❪❫❬❭❮❯❰❱❲❳❴❵                  "
    U" ❡❢❣❤❥❦❧♣♦♥♠①②③④⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿"
    U"➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟"
    U"➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯ ➱➲➳➴➵➶➷➸➹➺➻➼➽➾ ";

// What formula editors use of this one.
constexpr std::u32string_view formulas =
    U"                                "
    U"   ∐     ⋂ …⋯⋮⋰⋱     ⋃          "
    U"        ℏ   ℓ∓ ∘                "
    U"                                "
    U"                                "
    U"                                "
    U"                                ";

// The font that LibreOffice takes for bullets in files of other programs.
constexpr std::u32string_view bats =
    U" ☺●❍■□ ❑❒   ❖  ➢ ➔✓☒☑➲☛✍✎ ✔   ❏❐"
    U"    ✢✣✤✥✳✴✵✶✷✸✹✗✘✙✚✛✜✫✬✭✮✯✰  ➊➋➌"
    U"➍➎➏➐➑➒➓ ➀➁➂➃➄➅➆➇➈➉  ☎        ☞  "
    U"€ ‚ƒ„…†‡ ‰Š‹Œ Ž  ‘’“”•–— ™š›œ žŸ"
    U" ⇧⇨⇩⇦  §   « ☹     ⇥⇤→↓←↑  »    "
    U"    ▾▴▿▵   ✂✈✡✿❄◗❙  ❢♣♥♠↔↕➘➚➸ ¶ "
    U"¢¤¥ ₡₢₣₤₩₫₨                     ";

struct Family {
  // Must be in lower case, since names come here through LowerCaseName and are compared exactly.
  std::string_view name;  // in lower case
  std::u32string_view characters;
};
// Names that mean the same set of letters share one table. A further name needs only an entry
// here.
constexpr Family families[] = {{"symbol", symbol},      {"standard symbols ps", symbol}, {"standard symbols l", symbol},
                               {"wingdings", dingbats}, {"wingdings 2", dingbats2},      {"wingdings 3", arrows},
                               {"webdings", pictures},  {"monotype sorts", sorts},       {"zapf dingbats", sorts},
                               {"zapfdingbats", sorts}, {"itc zapf dingbats", sorts},    {"d050000l", sorts},
                               {"dingbats", sorts},     {"mt extra", formulas},          {"starbats", bats}};
// 224 is 0x100 - 0x20. CharacterOfSymbol indexes with codes up to 0xFF without checking again, so
// a shorter table would be read past its end.
static_assert(std::ranges::all_of(families, [](const Family& each) { return each.characters.size() == 224; }));

// Folds only A to Z, whatever the locale. Other characters outside ASCII become '?', which no
// family name contains, so such a font is never taken for a known one.
std::string LowerCaseName(std::u16string_view font) {
  std::string name;
  for (const char16_t c : font) name += static_cast<char>(c >= 'A' && c <= 'Z' ? c | 0x20 : c < 0x80 ? c : '?');
  return name;
}

}  // namespace

// Expects a name already in lower case. An empty view means that the family is unknown; otherwise
// the view points at constant data and stays valid.
std::u32string_view SymbolsOf(std::string_view family) {
  const auto found = std::ranges::find(families, family, &Family::name);
  return found != std::end(families) ? found->characters : std::u32string_view();
}

// Answers 0 both for an unknown font and for a letter without counterpart; callers that must tell
// them apart ask IsKnownSymbolFont.
char32_t CharacterOfSymbol(std::u16string_view font, char16_t letter) {
  const std::u32string_view symbols = SymbolsOf(LowerCaseName(font));
  if (symbols.empty()) return 0;
  // Letters of symbol fonts also come as 0xF000 plus their code: 0xF061 and 0x61 both give α in
  // "symbol".
  const char32_t code = letter >= 0xF000 && letter < 0xF100 ? letter - 0xF000 : letter;
  if (code <= 0x20 || code >= 0x100) return code;  // a blank, or a character that says itself what it is
  return symbols[code - 0x20] == ' ' ? 0 : symbols[code - 0x20];
}

bool IsKnownSymbolFont(std::u16string_view font) { return !SymbolsOf(LowerCaseName(font)).empty(); }

// Nothing is dropped: a letter without counterpart stays as it was, and with an unknown font so
// does the whole text. The result can have more units than `letters`, as characters beyond U+FFFF
// take two.
std::u16string TextOfSymbols(std::u16string_view font, std::u16string_view letters) {
  std::u16string text;
  for (const char16_t letter : letters) {
    const char32_t character = CharacterOfSymbol(font, letter);
    AppendAsUtf16(text, character != 0 ? character : letter);
  }
  return text;
}
