// The keys of commands. The program's own stand in resources/commands/HotKeys.txt; the user can change them. A key word
// names a shortcut: Shift 1, Alt 2 and Ctrl 4 in its lowest byte, then the key, then the second key of a chord (Ctrl+K
// and a letter), whose modifiers don't count.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ui/framework/menus/Shortcuts.h"

class TSettingsStorage;
struct TValueHotKey;

using TKeyWord = uint32_t;
constexpr TKeyWord MakeKeyWord(unsigned shift, unsigned key, unsigned chordKey = 0) {
  return shift | key << 8 | chordKey << 16;
}
TKeyWord ParseKeyWord(std::string_view text);  // "Ctrl+Shift+K,Y"; 0 when it names no key
bool IsReservedHotKey(TKeyWord key);           // the window system's own
bool IsUsableHotKey(TKeyWord key);             // of one that comes from the settings

class THotKeyManager {
 public:
  THotKeyManager();
  ~THotKeyManager();

  // --- Keys that arrive. True when a command used the key, or the key would have been one's that is disabled.
  bool HandleMessage(TWndMessage& message);  // CN_KEYDOWN, CN_SYSKEYDOWN, CN_SYSCHAR
  bool KeyDown(unsigned shift, unsigned key);
  // Every message of the program: a click and a key that something else takes end a chord that waits.
  void Watch(const MSG& message);
  TKeyWord GetWaitingChord() const;                   // its first key; 0 for none
  bool IsRunningKey() const { return dispatching_; }  // a command that runs now came from the keyboard

  // --- The keys of a command, the first one for menus
  std::vector<TKeyWord> GetCommandKeys(int id) const;
  std::vector<TKeyWord> GetDefaultKeys(int id) const;
  int FindCommand(TKeyWord key) const;  // -1 for none
  bool IsChordPrefix(TKeyWord key) const;
  void SetCommandKeys(int id, std::vector<TKeyWord> keys);
  void RemoveOverride(int id);  // the program's own keys again

  // --- The keys of fonts, sizes, colours and symbols (ValueHotKeys.h)
  const std::vector<TValueHotKey>& ValueKeys() const { return valueKeys_; }
  bool HasValueKey(TKeyWord key) const;
  TKeyWord FindValueKey(const TValueHotKey& value) const;  // 0 when it has none
  void SetValueKey(const TValueHotKey& value);             // in the place of the one it had; 0 takes that away

  // --- What the user changed, in the section of the settings that is open. What makes no sense is left out.
  void Load(TSettingsStorage& settings);
  void Save(TSettingsStorage& settings) const;
  std::string SaveOverrides() const;  // the keys of commands alone
  void LoadOverrides(std::string_view bytes);

 private:
  bool Dispatch(TKeyWord key);
  bool RunOwnKey(TKeyWord key);
  struct TKeys {
    int Id;
    std::vector<TKeyWord> Keys;
  };
  std::vector<std::pair<TKeyWord, int>> defaults_;
  std::vector<TKeys> overrides_;  // the latest first
  std::vector<TValueHotKey> valueKeys_;
  TKeyWord pending_ = 0;       // the first key of a chord
  unsigned pendingFocus_ = 0;  // App->FocusChangeCount then: who went elsewhere has given it up
  bool secondKeyCame_ = false;
  bool dispatching_ = false;
  bool consumed_ = false;  // the key before: the character that follows it is no shortcut of its own
};

THotKeyManager& GetHotKeyManager();
