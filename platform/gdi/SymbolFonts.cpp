// Documents use the letters of two old symbol fonts as bullets, arrows and formula signs. Where those fonts are
// missing, their letters are drawn as the characters that look the same (or nearly) in any other font.
#include "platform/gdi/Fonts.h"

namespace {

// From 0x20 to 0xFF; a space stands for what has no counterpart.
constexpr std::u16string_view symbol =
    u" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    u"‾αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼ "
    u"                                "
    u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    u"◊〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪ 〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭ ";

constexpr std::u16string_view dingbats =
    u" ✏✂✁☍♫☷☼☎✆✉✉✉✉✉✉❏❐❏❐❑❒◷⌨☉☉▣▤▣▤✇✍"
    u"✍✌☚☝☟☜☞☝☟☝☺☺☹☀☠⚐⚑✈☼☂❄✞✞✝✠✡☪☯☸☸♈♉"
    u"♊♋♌♍♎♏♐♑♒♓&&●❍■□□❑❒⬧⧫◆❖◆⌧⍓⌘❀✿❝❞▯"
    u"⓪①②③④⑤⑥⑦⑧⑨⑩⓿❶❷❸❹❺❻❼❽❾❿❧☙☙❧❧☙☙❧·•"
    u"▪○○○◉◎❍▪◻✦✦★✶✴✹✵⊕⊕✧⌑◈✪✰◷◷◷◷◷◷◷◷◷"
    u"◷◷◷↰↱↲↳↴↵↶↷☙❧☙❧☙❧☙❧☙❧⌫⌦◂➢▴▾←➲↑↓←"
    u"→↑↓↖↗↙↘←➔↑↓↖↗↙↘⇦⇨⇧⇩⇔⇳⬁⬀⬃⬂▭▫✗✔☒☑ ";

static_assert(symbol.size() == 224 && dingbats.size() == 224);

}  // namespace

std::u16string_view SymbolsOf(std::string_view family) {
  if (family == "symbol") return symbol;
  return family == "wingdings" ? dingbats : std::u16string_view();
}
