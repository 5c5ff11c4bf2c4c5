#include "ui/framework/menus/Shortcuts.h"

#include "foundation/text/Encoding.h"

TShortCut MakeShortCut(WORD key, TShiftState shift) {
  if (key > 0xFF) return 0;
  return static_cast<TShortCut>(key | (shift & ssShift ? scShift : 0) | (shift & ssCtrl ? scCtrl : 0) |
                                (shift & ssAlt ? scAlt : 0));
}

std::string KeyNameText(BYTE key) { return WideToUtf8(GetKeyNameTextW(key, GetKeyboardLayout())); }

namespace {

std::string KeyText(BYTE key) {
  static constexpr const char* named[] = {"Espace", "Page préc.", "Page suiv.", "Fin", "Début",
                                          "Gauche", "Haut",       "Droite",     "Bas"};
  if (key >= VK_SPACE && key <= VK_DOWN) return named[key - VK_SPACE];
  if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z')) return {static_cast<char>(key)};
  if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9) return {static_cast<char>(key - VK_NUMPAD0 + '0')};
  if (key >= VK_F1 && key <= VK_F24) return "F" + std::to_string(key - VK_F1 + 1);
  switch (key) {
    case VK_BACK:
      return "Ret.arr.";
    case VK_TAB:
      return "Tab";
    case VK_CLEAR:
      return "5 (pavé num.)";
    case VK_RETURN:
      return "Entrée";
    case VK_PAUSE:
      return "Pause";
    case VK_ESCAPE:
      return "Échap";
    case VK_INSERT:
      return "Inser";
    case VK_DELETE:
      return "Suppr";
    case '=':  // no key, but the character, wherever the keyboard has it
      return "=";
    case VK_MULTIPLY:
      return "*";
    case VK_ADD:
      return "+";
    case VK_SUBTRACT:
      return "-";
    case VK_DIVIDE:
      return "/";
  }
  return KeyNameText(key);
}

}  // namespace

std::string ShortCutToText(TShortCut shortCut) {
  const auto key = LOBYTE(shortCut);
  std::string text = KeyText(key);
  if (text.empty()) return text;
  if (key >= VK_NUMPAD0 && key <= VK_DIVIDE) text += " (pavé num.)";
  if (shortCut & scAlt) text = "Alt+" + text;
  if (shortCut & scShift) text = "Maj+" + text;
  if (shortCut & scCtrl) text = "Ctrl+" + text;
  return text;
}

std::string HotKeyToText(uint32_t word) {
  const std::string first = ShortCutToText(MakeShortCut(word >> 8 & 0xFF, word & 0xFF));
  const TShortCut second = word >> 16 & 0xFF;
  return second ? first + ", " + ShortCutToText(second) : first;
}
