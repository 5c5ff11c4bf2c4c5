// Finds what tools/PackResources.cpp has packed.
#include "platform/Resources.h"

#include <algorithm>
#include <string>

// Begins with a 32-bit count; the entries follow from byte 4, 16 bytes each.
extern "C" const uint8_t ProgramResources[];

namespace {

struct TEntry {
  // Key and Bytes are offsets from the start of ProgramResources, so the views point into the
  // program itself and last as long as it runs.
  uint32_t Key, KeyLength, Bytes, Length;
  std::string_view GetKey() const { return {reinterpret_cast<const char*>(ProgramResources) + Key, KeyLength}; }
  std::string_view GetBytes() const { return {reinterpret_cast<const char*>(ProgramResources) + Bytes, Length}; }
};

const TEntry* First() { return reinterpret_cast<const TEntry*>(ProgramResources + 4); }
const TEntry* Last() { return First() + *reinterpret_cast<const uint32_t*>(ProgramResources); }

std::string MakeKey(std::string_view type, std::string_view name) {
  std::string key = std::string(type) + "/" + std::string(name);
  for (char& c : key) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 0x20) : c;
  return key;
}

// Works only if the entries are packed in the byte order of their keys, with letters in lower case
// as MakeKey writes them.
const TEntry* Search(std::string_view key) {
  return std::lower_bound(First(), Last(), key, [](const TEntry& a, std::string_view b) { return a.GetKey() < b; });
}

}  // namespace

std::string_view FindResource(std::string_view type, std::string_view name) {
  const std::string key = MakeKey(type, name);
  const TEntry* entry = Search(key);
  // For a key that isn't there, Search gives the next greater one or Last.
  return entry != Last() && entry->GetKey() == key ? entry->GetBytes() : std::string_view();
}

std::vector<std::string_view> ListResources(std::string_view type) {
  std::vector<std::string_view> names;
  const std::string prefix = MakeKey(type, "");
  // Keys with one prefix lie side by side, so the first that differs ends the list.
  for (const TEntry* entry = Search(prefix); entry != Last() && entry->GetKey().starts_with(prefix); ++entry) {
    names.push_back(entry->GetKey().substr(prefix.size()));
  }
  return names;
}
