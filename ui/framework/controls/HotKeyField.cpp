#include "ui/framework/controls/HotKeyField.h"

#include "foundation/core/Published.h"
#include "foundation/text/Text.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/menus/Shortcuts.h"

namespace {

bool IsModifier(WORD key) { return key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU; }

// Such keys are for writing; with Ctrl or Alt they are free.
bool TypesCharacter(WORD key, TShiftState shift) {
  if (shift & (ssCtrl | ssAlt)) return false;
  BYTE state[256];
  GetKeyboardState(state);
  WCHAR typed[4] = {};
  return ToUnicodeEx(key, state, typed, 4, GetKeyboardLayout()) != 0 && typed[0] >= u' ' && typed[0] != 0x7F;
}

}  // namespace

const TClassInfo& THotKey::Published() {
  static const TClassInfo info = Describe<This>("THotKey", TEdit::Published(), {});
  return info;
}

THotKey::THotKey(TComponent* owner) : TEdit(owner) {
  SetReadOnly(true);
  AutoSelect = false;
  SetHotKey(0);
}

void THotKey::SetHotKey(uint32_t word) {
  const int key = word >> 8 & 0xFF;
  hotKey_ = key == VK_CAPITAL || key == VK_ESCAPE || key == VK_NUMLOCK || key == VK_SCROLL ? 0 : word;
  chordPending_ = false;
  ShowText(hotKey_ ? HotKeyToText(hotKey_) : NoneText);
}

void THotKey::ShowText(const std::string& text) {
  SetCaption(text);
  if (HandleAllocated()) SetSelStart(static_cast<int>(GetTextW().size()));
}

void THotKey::ShowModifiers(TShiftState shift) {
  hotKey_ = 0;
  const std::string held =
      std::string(shift & ssCtrl ? "Ctrl+" : "") + (shift & ssShift ? "Maj+" : "") + (shift & ssAlt ? "Alt+" : "");
  ShowText(held.empty() ? NoneText : held);
}

// The field may hold the very letter, and hears of it again while it is held down.
bool THotKey::IsForButton(WORD letter, TShiftState shift) const {
  return shift == ssAlt && letter >= 'A' && letter <= 'Z' && GetHotKey() &&
         hotKey_ != (ssAlt | uint32_t{letter} << 8) && UsingButton && UsingButton->CanTakeFocus() &&
         IsMnemonicKey(letter, UsingButton->GetTextW());
}

bool THotKey::IsForDialog(WORD key, TShiftState shift) const {
  if (IsForButton(key, shift)) return true;
  if (chordPending_ || shift & (ssCtrl | ssAlt)) return false;
  if (key == VK_TAB) return hotKey_ || !AllowTab;
  return !(shift & ssShift) && (key == VK_RETURN || (key == VK_ESCAPE && !hotKey_));
}

void THotKey::Press(WORD key, TShiftState shift) {
  if (key == VK_CLEAR && shift != ssAlt) key = VK_NUMPAD0 + 5;
  if (IsModifier(key)) {
    // By Maj+Tab or the access key, with the key that it holds.
    const bool mayLeave = hotKey_ && (shift == ssShift || (shift == ssAlt && UsingButton));
    if (!chordPending_ && !mayLeave) ShowModifiers(shift);
  } else if (chordPending_) {
    SetHotKey(key == VK_ESCAPE ? 0 : hotKey_ | uint32_t{key} << 16);
  } else if (!TypesCharacter(key, shift)) {
    const uint32_t word = shift | uint32_t{key} << 8;
    if (!InterfaceHost().IsChordPrefix(word)) return SetHotKey(word);
    if (!AllowChords) return SetHotKey(0);
    hotKey_ = word;
    chordPending_ = true;
    ShowText(HotKeyToText(word) + ", ");
  }
}

void THotKey::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_KEYDOWN:
    case CN_SYSKEYDOWN: {
      const TShiftState shift = ShiftStateFromKeyData(message.LParam);
      if (!IsForDialog(message.Key(), shift)) {
        message.Result = 1;
        return Press(message.Key(), shift);
      }
      if (message.Key() == VK_TAB && hotKey_ == (shift | uint32_t{VK_TAB} << 8))
        SetHotKey(0);  // it only passed through
      break;
    }
    case CN_KEYUP:
    case CN_SYSKEYUP:
      message.Result = 1;
      if (IsModifier(message.Key()) && !hotKey_)
        ShowModifiers(ShiftStateFromKeyData(0) | (IsKeyDown(VK_MENU) ? ssAlt : 0));
      return;
    case CN_CHAR:
    case CN_SYSCHAR:
      if (IsForButton(UpCaseCharW(message.Key()), ShiftStateFromKeyData(message.LParam))) break;
      message.Result = 1;
      return;
    case WM_KILLFOCUS:
      SetHotKey(GetHotKey());
      break;
  }
  TEdit::Dispatch(message);
}
