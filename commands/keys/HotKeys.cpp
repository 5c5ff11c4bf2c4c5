/*
 * Turns key presses into commands and keeps the table of which key belongs to which command. A
 * press goes from HandleMessage to KeyDown, which joins it to a waiting first key of a chord, and
 * on to Dispatch, which runs a command, starts a chord, or tries the keys of styles, values and
 * palette templates. User overrides stand before the defaults read at construction. Watch follows
 * the same presses from outside, so that a chord ends when something else takes its second key.
 */
#include "commands/keys/HotKeys.h"

#include <algorithm>
#include <cstring>
#include <sstream>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/keys/ValueHotKeys.h"
#include "editing/Actions.h"
#include "editing/places/FastPlaces.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/settings/Settings.h"
#include "platform/Keys.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/Shortcuts.h"

namespace {

// Ctrl+Shift+K,Y is 0x594B05: 5 for the modifiers, 0x4B for K, 0x59 for Y.
constexpr unsigned KeyOf(TKeyWord key) { return key >> 8 & 0xFF; }
constexpr unsigned ShiftOf(TKeyWord key) { return key & 0xFF; }
constexpr unsigned ChordKeyOf(TKeyWord key) { return key >> 16 & 0xFF; }

struct TKeyName {
  std::string_view Name;
  int Key;
};
// Matched exactly, case included, and before the rule for single characters, so "<" gets its key
// code here and not its character code.
constexpr TKeyName KeyNames[] = {
    {"Enter", VK_RETURN}, {"Tab", VK_TAB},     {"Space", VK_SPACE},   {"Backspace", VK_BACK}, {"Del", VK_DELETE},
    {"Ins", VK_INSERT},   {"Up", VK_UP},       {"Down", VK_DOWN},     {"Left", VK_LEFT},      {"Right", VK_RIGHT},
    {"PgUp", VK_PRIOR},   {"PgDn", VK_NEXT},   {"Clear", VK_CLEAR},   {"Plus", VK_OEM_PLUS},  {"<", VK_OEM_102},
    {"Pad5", 0x65},       {"Pad/", VK_DIVIDE}, {"Pad*", VK_MULTIPLY}, {"Pad-", VK_SUBTRACT},  {"Pad+", VK_ADD},
};

// A single character stands for its own code, which for capital letters and digits is also the
// virtual key code. "F12" gives VK_F1 + 11, while "F25" and unknown names give 0.
int ParseKey(std::string_view name) {
  for (const TKeyName& known : KeyNames) {
    if (known.Name == name) return known.Key;
  }
  if (name.size() == 1) return name[0];
  const int number = name.starts_with('F') ? std::atoi(std::string(name.substr(1)).c_str()) : 0;
  return number >= 1 && number <= 24 ? VK_F1 + number - 1 : 0;
}

}  // namespace

TKeyWord ParseKeyWord(std::string_view text) {
  constexpr std::pair<std::string_view, unsigned> modifiers[] = {{"Shift+", 1}, {"Alt+", 2}, {"Ctrl+", 4}};
  unsigned shift = 0;
  // Goes round until no modifier is found, so they may come in any order: "Ctrl+Shift+K" takes
  // Ctrl in the first round and Shift in the second.
  for (bool found = true; found;) {
    found = false;
    for (const auto& [name, bit] : modifiers) {
      if (!text.starts_with(name)) continue;
      shift |= bit;
      text.remove_prefix(name.size());
      found = true;
    }
  }
  // The search begins at 1, so a comma that is itself the first key isn't taken for the separator
  // of a chord.
  const size_t comma = text.find(',', 1);
  const bool isChord = comma != std::string_view::npos;
  const auto key = static_cast<unsigned>(ParseKey(text.substr(0, comma)));
  const auto second = static_cast<unsigned>(isChord ? ParseKey(text.substr(comma + 1)) : 0);
  // A chord with one unreadable half is no key at all; keeping the other half would name a
  // different shortcut.
  return key == 0 || (isChord && second == 0) ? 0 : MakeKeyWord(shift, key, second);
}

namespace {

// The keys of these say nothing when they can't be used: they are pressed out of habit.
constexpr int SilentCommands[] = {cmClose, cmSave, cmSaveAll, cmUndo, cmRedo, cmPreviousObject, cmNextObject};
constexpr const char* OverridesName = "HotKeyOverridesEx_fr";

// Asks for the reason of the refusal that has just happened, so it has to follow the failed
// ExecuteCommand directly.
void TellDisabled(int id) {
  if (std::find(std::begin(SilentCommands), std::end(SilentCommands), id) != std::end(SilentCommands)) return;
  const std::string reason = GetDisabledReasonText(), name = GetCommandHint(id, hfMayBeEmpty);
  const std::string command = name.empty() ? "La commande" : "La commande \"" + name + "\"";
  // French elision: a reason that starts with one of these vowels takes "parce qu'".
  const char* because = reason.find_first_of("aeiou") == 0 ? "parce qu'" : "parce que ";
  Host().ShowOptionalMessageBox(omCommandDisabled, command + " est actuellement indisponible " + because + reason + ".",
                                bkInformation, bbOk);
}

}  // namespace

bool IsReservedHotKey(TKeyWord key) {
  const unsigned code = KeyOf(key);
  // Without Alt, Esc and the block from PgUp to the Down arrow, with End and Home between them,
  // are reserved whatever Shift and Ctrl say.
  if (!(ShiftOf(key) & ssAlt) && (code == VK_ESCAPE || (code >= VK_PRIOR && code <= VK_DOWN))) return true;
  constexpr TKeyWord reserved[] = {MakeKeyWord(ssAlt, VK_F4), MakeKeyWord(ssAlt, VK_SPACE), MakeKeyWord(ssCtrl, VK_F4),
                                   MakeKeyWord(ssCtrl, VK_F6), MakeKeyWord(ssShift, VK_F10)};
  // In a chord the second key is tested with the modifiers of the first: Ctrl+K,F4 counts as
  // reserved because Ctrl+F4 is.
  const TKeyWord plain = MakeKeyWord(ShiftOf(key), ChordKeyOf(key) ? ChordKeyOf(key) : code);
  return std::find(std::begin(reserved), std::end(reserved), plain) != std::end(reserved);
}

// The limit rejects words with anything in the top byte, which no shortcut uses.
bool IsUsableHotKey(TKeyWord key) { return KeyOf(key) && key < 0x1000000 && !IsReservedHotKey(key); }

THotKeyManager& GetHotKeyManager() {
  static THotKeyManager manager;
  return manager;
}

THotKeyManager::THotKeyManager() {
  // The order of the lines matters: FindCommand takes the first entry with a key, and a command's
  // first key is the one that menus show.
  ForEachLine("HotKeys", [this](const std::string& line) {
    std::istringstream words(line);
    std::string key;
    int id;
    words >> key >> id;
    defaults_.push_back({ParseKeyWord(key), id});
  });
}

THotKeyManager::~THotKeyManager() = default;

// --- Keys that arrive

bool THotKeyManager::HandleMessage(TWndMessage& message) {
  // Other state bits are dropped, since key words know these three modifiers only.
  const unsigned shift = ShiftStateFromKeyData(message.LParam) & (ssShift | ssAlt | ssCtrl);
  if (message.Msg != CN_SYSCHAR) {
    // A new key press starts afresh; the character that follows it then sees whether this press
    // was used.
    consumed_ = false;
    return KeyDown(shift, message.Key());
  }
  // Alt and a character that has no key of its own on this keyboard, such as "=".
  if (consumed_) return true;
  unsigned key = message.Key();
  // Codes from 'a' on are no letter keys, so the keyboard layout says which key types the
  // character. Where K types it, 'k' (0x6B) becomes 0x4B. The upper byte of the answer is a shift
  // state and is cut off.
  if (key >= 'a') {
    const int16_t typed = VkKeyScanExW(static_cast<WCHAR>(key), GetKeyboardLayout());
    if (typed < 0) return false;
    key = static_cast<unsigned>(typed) & 0xFF;
  }
  return KeyDown(shift, key);
}

bool THotKeyManager::KeyDown(unsigned shift, unsigned key) {
  // Modifiers leave before the waiting key is touched, so pressing Ctrl again for the second key
  // doesn't end the chord.
  if (key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU || key > 0xFF) return false;
  // The 5 of the number pad without Num Lock arrives as VK_CLEAR; this makes it the key that is
  // named "Pad5". With Alt alone it stays as it is.
  if (key == VK_CLEAR && shift != ssAlt) key = VK_NUMPAD0 + 5;
  // The waiting key is used up by this press whether or not the chord means anything, and counts
  // for nothing once the focus has changed.
  const TKeyWord first = App->FocusChangeCount == pendingFocus_ ? std::exchange(pending_, 0) : pending_ = 0;
  const bool numbered = !first && shift == ssCtrl && key >= '0' && key <= '9' && !CustomizingToolbars;
  // Ctrl and a digit go to the fast places first. When there is none to go to, the key goes on as
  // an ordinary shortcut.
  if (numbered && GoToFastPlace(GetCommandTargetDoc(), static_cast<int>(key - '0'))) return consumed_ = true;
  // The modifiers of the second key are ignored: Ctrl+K then Y, and Ctrl+K then Ctrl+Y, both give
  // 0x594B04.
  const TKeyWord pressed = first ? MakeKeyWord(ShiftOf(first), KeyOf(first), key) : MakeKeyWord(shift, key);
  // The second key of a chord is never typed, even when the chord means nothing.
  return Dispatch(pressed) || first;
}

void THotKeyManager::Watch(const MSG& message) {
  const UINT kind = message.message;
  constexpr UINT others[] = {WM_LBUTTONDOWN,   WM_RBUTTONDOWN, WM_MBUTTONDOWN,
                             WM_NCLBUTTONDOWN, WM_MOUSEWHEEL,  WM_MOUSEHWHEEL};
  if (std::ranges::count(others, kind)) {
    pending_ = 0;
  } else if (kind == WM_KEYDOWN || kind == WM_SYSKEYDOWN) {
    const WPARAM key = message.wParam;
    if (key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU) return;
    // The first press after the chord's start only sets the mark, as KeyDown may still use it. If
    // the first key is still waiting at the next press, something else took the one between, and
    // the chord is over. This needs Watch to see a press before KeyDown does.
    if (secondKeyCame_) pending_ = 0;
    secondKeyCame_ = pending_;
  }
}

TKeyWord THotKeyManager::GetWaitingChord() const {
  return secondKeyCame_ || App->FocusChangeCount != pendingFocus_ ? 0 : pending_;
}

// Looks at the defaults alone, so a chord found only in an override doesn't make its first key
// wait.
bool THotKeyManager::IsChordPrefix(TKeyWord key) const {
  return std::ranges::any_of(defaults_, [&](const auto& entry) {
    return ChordKeyOf(entry.first) && MakeKeyWord(ShiftOf(entry.first), KeyOf(entry.first)) == key;
  });
}

// A key that no command has may be that of a style of the document, of a value, or of a template of the palette.
bool THotKeyManager::RunOwnKey(TKeyWord key) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return false;
  if (const int style = doc->Styles.IndexOfHotKey(key); style >= 0) {
    // The key counts as used even when styles can't be applied now, so it goes no further.
    if (IsCommandEnabled(cmSetStyle)) doc->Do.ApplyStyle(style);
    return true;
  }
  const auto found = std::find_if(valueKeys_.begin(), valueKeys_.end(), [&](auto& own) { return own.Key == key; });
  if (found != valueKeys_.end()) return found->Run(*doc), true;
  const TFormatTemplate* format = GetFormatPalette().FindKey(key);
  if (format) format->Use(*doc);
  return format != nullptr;
}

bool THotKeyManager::HasValueKey(TKeyWord key) const {
  return std::ranges::count(valueKeys_, key, &TValueHotKey::Key) > 0;
}

TKeyWord THotKeyManager::FindValueKey(const TValueHotKey& value) const {
  const auto found = std::ranges::find_if(valueKeys_, [&](const TValueHotKey& own) { return own.IsFor(value); });
  return found == valueKeys_.end() ? 0 : found->Key;
}

// Drops both the value's old key and the key's old value, so neither occurs twice. The argument
// must not refer into valueKeys_, whose elements move while erasing. A new entry goes to the
// front, where it is tried first.
void THotKeyManager::SetValueKey(const TValueHotKey& value) {
  std::erase_if(valueKeys_, [&](const TValueHotKey& own) { return own.IsFor(value) || own.Key == value.Key; });
  if (value.Key) valueKeys_.insert(valueKeys_.begin(), value);
}

bool THotKeyManager::Dispatch(TKeyWord key) {
  const int id = FindCommand(key);
  // A key that has a command of its own runs it at once, even if chords begin with it too.
  if (id < 0 && IsChordPrefix(key)) {
    pending_ = key;
    pendingFocus_ = App->FocusChangeCount;
    secondKeyCame_ = false;
  }
  // KeyDown has emptied pending_, so it is set here only if this key has just started a chord.
  if (id < 0) return consumed_ = pending_ || RunOwnKey(key);
  consumed_ = true;
  // A command may lead to another key being dispatched while it runs. Each level puts back the
  // value it found, also when an exception leaves it.
  const bool outer = std::exchange(dispatching_, true);
  struct TLeave {
    bool& Flag;
    bool Outer;
    ~TLeave() { Flag = Outer; }
  } leave{dispatching_, outer};
  if (!ExecuteCommand(id)) TellDisabled(id);
  return true;
}

// --- The keys of commands

int THotKeyManager::FindCommand(TKeyWord key) const {
  for (const TKeys& changed : overrides_) {
    if (std::find(changed.Keys.begin(), changed.Keys.end(), key) != changed.Keys.end()) return changed.Id;
  }
  for (const auto& [own, id] : defaults_) {
    if (own != key) continue;
    const int command = id;
    const bool changed =
        std::any_of(overrides_.begin(), overrides_.end(), [&](const TKeys& keys) { return keys.Id == command; });
    return changed ? -1 : id;
  }
  return -1;
}

std::vector<TKeyWord> THotKeyManager::GetDefaultKeys(int id) const {
  std::vector<TKeyWord> keys;
  for (const auto& [key, command] : defaults_) {
    if (command == id) keys.push_back(key);
  }
  return keys;
}

// An override with an empty list means that the command has no key, which is not the same as
// having no override.
std::vector<TKeyWord> THotKeyManager::GetCommandKeys(int id) const {
  for (const TKeys& changed : overrides_) {
    if (changed.Id == id) return changed.Keys;
  }
  return GetDefaultKeys(id);
}

void THotKeyManager::RemoveOverride(int id) {
  std::erase_if(overrides_, [&](const TKeys& keys) { return keys.Id == id; });
}

// Each command has one override at most, and the new one goes to the front, so its keys win over
// the same keys in older ones.
void THotKeyManager::SetCommandKeys(int id, std::vector<TKeyWord> keys) {
  RemoveOverride(id);
  overrides_.insert(overrides_.begin(), {id, std::move(keys)});
}

// --- The settings

void THotKeyManager::Load(TSettingsStorage& settings) {
  LoadOverrides(settings.ReadBinary(OverridesName));
  valueKeys_ = ReadValueHotKeys(settings);
}

void THotKeyManager::Save(TSettingsStorage& settings) const {
  if (!overrides_.empty()) settings.WriteBinary(OverridesName, SaveOverrides());
  WriteValueHotKeys(settings, valueKeys_);
}

// Records of a command, the count of its keys, and the keys; a zero ends them. All numbers have 32 bits.
std::string THotKeyManager::SaveOverrides() const {
  std::string bytes;
  const auto add = [&](uint32_t value) { bytes.append(reinterpret_cast<const char*>(&value), 4); };
  for (const TKeys& changed : overrides_) {
    add(static_cast<uint32_t>(changed.Id));
    add(static_cast<uint32_t>(changed.Keys.size()));
    for (const TKeyWord key : changed.Keys) add(key);
  }
  add(0);
  return bytes;
}

void THotKeyManager::LoadOverrides(std::string_view bytes) {
  overrides_.clear();
  const size_t count = bytes.size() / 4;
  const auto at = [&](size_t index) {
    // Copied byte by byte, since the text may start at an address that isn't aligned for a number.
    uint32_t value;
    memcpy(&value, bytes.data() + 4 * index, 4);
    return value;
  };
  // Each round needs an id, a count and at least one number more, if only the closing zero. That
  // also keeps the subtraction below from wrapping.
  for (size_t i = 0; i + 2 < count;) {
    const uint32_t id = at(i), keys = at(i + 1);
    i += 2;
    // A count that runs past the end stops the reading; the records before it are kept.
    if (keys > count - i) return;
    TKeys changed{static_cast<int>(id), {}};
    for (uint32_t k = 0; k < keys; k++) {
      const TKeyWord key = at(i++);
      // An unusable key is left out but still stepped over, so the next record is found. The
      // command keeps its override, even if that is now empty.
      if (IsUsableHotKey(key)) changed.Keys.push_back(key);
    }
    if (id) overrides_.push_back(std::move(changed));
  }
}
