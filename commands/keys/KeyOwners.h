// Whose a key is: a command's, a value's (ValueHotKeys.h), or that of a template of the format palette. The keys of
// styles belong to their documents, and don't count here.
#pragma once

#include <string>
#include <vector>

#include "commands/keys/ValueHotKeys.h"

std::string GetParamCommandText(const TValueHotKey& value);  // "Police (Arial)"

std::string GetKeyOwnerName(TKeyWord key);  // empty when it is free
void FreeHotKey(TKeyWord key);              // its owner loses it
std::string GetMenuOpenedBy(TKeyWord key);  // of the menu bar; empty for others, and once the key has an owner

void AddCommandKey(int id, TKeyWord key);
void RemoveCommandKey(int id, TKeyWord key);
void RestoreCommandKeys(int id);  // also those that other commands have got since
void RestoreAllKeys();            // symbols and templates keep theirs

std::vector<TKeyWord> GetFreeHotKeys(bool withChords);

struct TAssignedKey {
  std::string Key, Name;
  bool Own;  // given by the user
  bool operator==(const TAssignedKey&) const = default;
};
std::vector<TAssignedKey> GetAssignedHotKeys();  // sorted

// The first keys of chords.
inline constexpr TKeyWord ChordPrefixes[] = {MakeKeyWord(ssCtrl, 'K'), MakeKeyWord(ssCtrl | ssShift, 'K'),
                                             MakeKeyWord(ssShift | ssAlt, 'K')};
