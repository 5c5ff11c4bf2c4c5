// Add-on modules: a signature of four bytes, then named elements, whose data may be elements again. An element is its
// length (32 bits, of what follows), a byte for its kind, the length of its name in a byte, the name, and the data.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct TDPElement {
  std::string_view Name, Data;
};

struct TDPElementList : std::vector<TDPElement> {
  static std::optional<TDPElementList> Read(std::string_view bytes);  // none when an element doesn't fit
  const TDPElement* Find(std::string_view name) const;                // the first one
};

class TDataPlugin {
 public:
  bool Open(std::u16string_view path, uint32_t signature);  // false after telling the user
  TDPElementList Elements;                                  // they point into the module

 private:
  std::string bytes_;
};

// A module that is no longer where it was may lie in the user's folder.
std::u16string ResolveDataPluginPath(std::u16string_view path);
