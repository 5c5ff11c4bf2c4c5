/*
 * Deletes a folder with what is in it, and limits a file to its owner. DeleteTree opens the
 * folder, EmptyFolder empties it from the inside out by handles, and the bare folder is removed
 * last. What can't be deleted is passed over.
 */
#include "platform/SafeFiles.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "platform/system/Internal.h"

namespace {

constexpr int FolderItself = O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC;

// Takes the handle over. Everything is named from it, never by a path.
void EmptyFolder(int folder) {
  DIR* directory = fdopendir(folder);
  if (!directory) {
    close(folder);
    return;
  }
  // Names are gathered first, as deleting while readdir runs could make it skip some.
  std::vector<std::string> names;
  while (const dirent* entry = readdir(directory)) {
    if (std::string name = entry->d_name; name != "." && name != "..") names.push_back(std::move(name));
  }
  for (const std::string& name : names) {
    // This takes files, and links themselves; a folder fails here and is opened instead.
    if (unlinkat(folder, name.c_str(), 0) == 0) continue;
    const int inner = openat(folder, name.c_str(), FolderItself);
    if (inner < 0) continue;
    EmptyFolder(inner);
    unlinkat(folder, name.c_str(), AT_REMOVEDIR);
  }
  // Closes folder as well, which the loop needs until here.
  closedir(directory);
}

}  // namespace

void DeleteTree(std::u16string_view folder) {
  std::string name = NativePath(folder);
  while (name.size() > 1 && name.back() == '/') name.pop_back();  // which would follow a link
  const int handle = open(name.c_str(), FolderItself);
  if (handle < 0) return;
  EmptyFolder(handle);
  rmdir(name.c_str());
}

bool MakePrivate(std::u16string_view file) { return Check(chmod(NativePath(file).c_str(), 0600) == 0); }
