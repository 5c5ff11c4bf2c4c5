// "Install.log" beside an installed program: the files that were put on the machine and the folders that were made
// for them, which is all that removing the program may touch.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class TInstallLog {
 public:
  explicit TInstallLog(std::u16string_view programFolder);  // reads what is there

  const std::u16string Path;
  std::vector<std::u16string> Files, Folders;  // in the order of their making

  void AddFile(const std::u16string& path);
  bool MakeFolder(std::u16string_view path);  // with its parents; notes those that were missing
  void Save() const;                          // a failure is ignored
};
