/*
 * Finds the owner of a key and moves keys between commands, values and palette templates. It holds
 * no state: it changes the shared hot key manager and the format palette. GetKeyOwnerName asks
 * them in the order in which a pressed key is tried, and the lists of free keys and the check for
 * menu letters rest on it. AddCommandKey doesn't take the key from anyone, so FreeHotKey has to
 * come before it when the key has an owner.
 */
#include "commands/keys/KeyOwners.h"

#include <algorithm>

#include "commands/Commands.h"
#include "commands/formatting/FormatPalette.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Keys.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/Menus.h"

namespace {

std::string NameOf(const TFormatTemplate& format) { return "Format de la palette (" + WideToUtf8(format.Name) + ")"; }

// A list equal to the defaults, order included, is stored as no override, so the command counts as
// unchanged again.
void SetKeys(int id, const std::vector<TKeyWord>& keys) {
  THotKeyManager& manager = GetHotKeyManager();
  if (keys == manager.GetDefaultKeys(id)) return manager.RemoveOverride(id);
  manager.SetCommandKeys(id, keys);
}

void TakeFromCommand(TKeyWord key) {
  if (const int id = GetHotKeyManager().FindCommand(key); id >= 0) RemoveCommandKey(id, key);
}

void RemoveValueKeys(const auto& goes) {
  THotKeyManager& manager = GetHotKeyManager();
  // Goes through a copy, because SetValueKey removes entries from the manager's own list. The key
  // 0 tells it to put nothing in their place.
  for (TValueHotKey value : std::vector(manager.ValueKeys())) {
    if (!goes(value)) continue;
    value.Key = 0;
    manager.SetValueKey(value);
  }
}

}  // namespace

std::string GetParamCommandText(const TValueHotKey& value) {
  switch (value.Kind) {
    case TValueHotKey::FontName:
      return "Police (" + WideToUtf8(value.Font) + ")";
    case TValueHotKey::FontSize:
      // Sizes are in half-points: 21 stands for 10.5 points.
      return "Taille de police (" + DecimalText(value.Value / 2.0) + " pt)";
    case TValueHotKey::FontColor:
      return "Couleur de police (" + GetColorName(value.Value) + ")";
    case TValueHotKey::Highlight:
      return "Couleur de surlignage (" + (value.Value == AutoColor ? "Aucun(e)" : GetColorName(value.Value)) + ")";
    default:
      return "'" + WideToUtf8(value.Font) + "' symbole #" + std::to_string(value.Value);
  }
}

std::string GetKeyOwnerName(TKeyWord key) {
  const THotKeyManager& manager = GetHotKeyManager();
  if (const int id = manager.FindCommand(key); id >= 0) return GetCommandHint(id);
  const auto value = std::ranges::find(manager.ValueKeys(), key, &TValueHotKey::Key);
  if (value != manager.ValueKeys().end()) return GetParamCommandText(*value);
  const TFormatTemplate* format = GetFormatPalette().FindKey(key);
  return format ? NameOf(*format) : "";
}

// Takes the key from each sort of owner in turn, as one may hide another: a template with the same
// key would come to light once the command had lost it.
void FreeHotKey(TKeyWord key) {
  TakeFromCommand(key);
  RemoveValueKeys([key](const TValueHotKey& value) { return value.Key == key; });
  for (TFormatTemplate& format : GetFormatPalette().Templates) {
    if (format.Key == key) format.Key = 0;
  }
}

// The new key goes to the end, so the one shown in menus stays the same unless the command had
// none.
void AddCommandKey(int id, TKeyWord key) {
  std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(id);
  keys.push_back(key);
  SetKeys(id, keys);
}

void RemoveCommandKey(int id, TKeyWord key) {
  std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(id);
  std::erase(keys, key);
  SetKeys(id, keys);
}

// Whichever command answers to a default key now loses it, which may be this one. That can write a
// new override for it, so its override must be removed last.
void RestoreCommandKeys(int id) {
  for (const TKeyWord key : GetHotKeyManager().GetDefaultKeys(id)) TakeFromCommand(key);
  GetHotKeyManager().RemoveOverride(id);
}

void RestoreAllKeys() {
  // Loading nothing clears all overrides, which brings the defaults back.
  GetHotKeyManager().LoadOverrides({});
  RemoveValueKeys([](const TValueHotKey& value) { return value.Kind != TValueHotKey::Symbol; });
}

std::string GetMenuOpenedBy(TKeyWord key) {
  // The chord's second key stays in this number, so a chord comes out above 'Z' and opens no menu.
  const unsigned letter = key >> 8;
  const TMenu* bar = App->MainForm ? App->MainForm->GetMenu() : nullptr;
  if (!bar || (key & 0xFF) != ssAlt || letter < 'A' || letter > 'Z' || !GetKeyOwnerName(key).empty()) return {};
  for (const TMenuItem* menu : bar->GetItems()->GetItems()) {
    // The caption is matched with its "&" marks still in it, and they are removed only for the
    // result.
    const std::u16string caption = Utf8ToWide(menu->GetCaption());
    if (IsMnemonicKey(static_cast<WORD>(letter), caption)) return WideToUtf8(StripAccelerators(caption));
  }
  return {};
}

// Tries the combinations offered below and keeps those that are usable, have no owner and don't
// start a chord. F1 to F12 are tried with each prefix, letters and digits only where asked for.
std::vector<TKeyWord> GetFreeHotKeys(bool withChords) {
  std::vector<TKeyWord> keys;
  // prefix: the first key of a chord, or modifiers alone.
  const auto offer = [&](TKeyWord prefix, bool letters, bool digits) {
    const auto range = [&](unsigned first, unsigned last) {
      for (unsigned code = first; code <= last; code++) {
        // A prefix above 0xFF has a key already, so the code becomes the second one. With B, Ctrl
        // alone gives 0x4204, and Ctrl+K gives 0x424B04.
        const TKeyWord key = prefix | (prefix > 0xFF ? MakeKeyWord(0, 0, code) : MakeKeyWord(0, code));
        if (IsUsableHotKey(key) && !GetHotKeyManager().IsChordPrefix(key) && GetKeyOwnerName(key).empty())
          keys.push_back(key);
      }
    };
    if (letters) range('A', 'Z');
    if (digits) range('0', '9');
    range(VK_F1, VK_F1 + 11);
  };
  // Ctrl+Alt with a letter types characters on many keyboards, and Alt alone belongs to the menus.
  offer(0, false, false);
  offer(ssCtrl, true, true);
  offer(ssShift, false, false);
  offer(ssCtrl | ssShift, true, false);
  offer(ssCtrl | ssAlt, false, false);
  offer(ssShift | ssAlt, true, false);
  offer(ssCtrl | ssShift | ssAlt, true, false);
  if (!withChords) return keys;
  for (const TKeyWord prefix : ChordPrefixes) offer(prefix, true, true);
  return keys;
}

std::vector<TAssignedKey> GetAssignedHotKeys() {
  const THotKeyManager& manager = GetHotKeyManager();
  std::vector<TAssignedKey> lines;
  const auto add = [&](TKeyWord key, const std::string& name, bool own) {
    const TAssignedKey line{HotKeyToText(key), name, own};
    // Leaves out key 0 and lines that are there already, such as those of a command that belongs
    // to two categories.
    if (key && !std::ranges::count(lines, line)) lines.push_back(line);
  };
  for (int category = 0; category < CategoryCount; category++) {
    for (const int id : GetCategoryCommands(category)) {
      for (const TKeyWord key : manager.GetCommandKeys(id))
        add(key, GetCommandHint(id), !std::ranges::count(manager.GetDefaultKeys(id), key));
    }
  }
  for (const TValueHotKey& value : manager.ValueKeys()) add(value.Key, GetParamCommandText(value), true);
  for (const TFormatTemplate& format : GetFormatPalette().Templates) add(format.Key, NameOf(format), true);
  // Stable, so lines with the same key stay in the order of commands, values and templates.
  std::ranges::stable_sort(lines, [](const TAssignedKey& a, const TAssignedKey& b) {
    return CompareTextW(Utf8ToWide(a.Key), Utf8ToWide(b.Key)) < 0;
  });
  return lines;
}
