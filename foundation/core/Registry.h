// A small tree of named values for this user, kept in one file: what the program tells the rest of the system, and the
// settings of versions that had no settings file.
// Paths are separated by "\". One that begins with it starts at the root, any other at the current key.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class TRegistry {
 public:
  TRegistry() = default;

  void OpenKey(std::string_view path);  // makes it current; it is created when a value is written
  void CloseKey() { path_.clear(); }
  const std::string& CurrentPath() const { return path_; }
  bool KeyExists(std::string_view path) const;
  void DeleteKey(std::string_view path);  // with everything below it; an empty path is refused

  bool ValueExists(std::string_view name) const;
  int32_t ReadInteger(std::string_view name) const;  // 0 when there is none
  bool ReadBool(std::string_view name) const { return ReadInteger(name) != 0; }
  std::string ReadString(std::string_view name) const;  // empty when there is none
  bool WriteInteger(std::string_view name, int32_t value);
  bool WriteBool(std::string_view name, bool value) { return WriteInteger(name, value); }
  bool WriteString(std::string_view name, std::string_view text);

 private:
  std::string Resolve(std::string_view path) const;
  std::string path_;
};
