// The web site of those who hand out this build: the options SITE and SITE_KEY of CMake. Most builds have none.
#pragma once

#include <string>

struct TSite {
  std::u16string Address;  // "https://…", without a "/" at the end
  std::string PublicKey;   // that signs what it says of updates: Ed25519, in hexadecimal digits

  bool HasUpdates() const { return !Address.empty() && !PublicKey.empty(); }
  std::u16string Page(std::u16string_view path) const;
};
extern TSite Site;
