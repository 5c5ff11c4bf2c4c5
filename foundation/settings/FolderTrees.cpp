// Whole trees of folders: listing, measuring, copying, moving and deleting. Links to folders are never followed.
#include <algorithm>

#include "foundation/core/Host.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"

// Compares without regard to case; "?" stands for exactly one character. For "abab" and "*ab" the
// star first takes nothing, fails at the third character, and fits once it has taken two.
bool MatchesMask(std::u16string_view name, std::u16string_view mask) {
  // Taken by itself, because the loop would demand a dot, and names without one are meant too.
  if (mask == u"*.*") return true;
  // Where the last "*" stands, and what it has taken so far: on a mismatch it takes one character more.
  size_t n = 0, m = 0, star = std::u16string_view::npos, taken = 0;
  while (n < name.size()) {
    if (m < mask.size() && mask[m] == '*') {
      star = m++;
      taken = n;
    } else if (m < mask.size() && (mask[m] == '?' || UpCaseCharW(mask[m]) == UpCaseCharW(name[n]))) {
      ++m;
      ++n;
    } else if (star != std::u16string_view::npos) {
      m = star + 1;
      n = ++taken;
    } else {
      return false;
    }
  }
  // The name is used up: what is left of the mask may only be stars, which can stand for nothing.
  return mask.find_first_not_of(u'*', m) == std::u16string_view::npos;
}

// The folder must end with "/". The mask is for files only: subfolders are entered whatever their
// names, and their contents come before the files beside them.
static void AddFiles(const std::u16string& folder, std::u16string_view mask, bool withEmptyFolders,
                     std::vector<std::u16string>& paths) {
  const std::vector<TFolderEntry> entries = ListFolder(folder);
  for (const TFolderEntry& entry : entries) {
    if (!entry.Folder) continue;
    const std::u16string path = folder + entry.Name;
    if (withEmptyFolders && FolderIsEmpty(path)) paths.push_back(path);
    AddFiles(path + u"/", mask, withEmptyFolders, paths);
  }
  for (const TFolderEntry& entry : entries) {
    if (entry.Folder || !MatchesMask(entry.Name, mask)) continue;
    // A link to an existing file counts as a file; one that leads nowhere or to a folder is left
    // out.
    if (entry.Link && (!GetFileInfo(folder + entry.Name).Exists || GetFileInfo(folder + entry.Name).Folder)) continue;
    paths.push_back(folder + entry.Name);
  }
}

std::vector<std::u16string> ListFiles(std::u16string_view folder, std::u16string_view mask, bool withEmptyFolders) {
  std::vector<std::u16string> paths;
  std::u16string root(folder);
  AddTrailingBackslash(root);
  AddFiles(root, mask, withEmptyFolders, paths);
  return paths;
}

int64_t GetFolderSize(std::u16string_view folder) {
  // At least 1, as it is a divisor below. With clusters of 4096 bytes, a file of 5000 counts as
  // 8192 and an empty one as 0.
  const int64_t cluster = std::max<int64_t>(GetDriveInfo(folder).ClusterSize, 1);
  int64_t size = 0;
  for (const std::u16string& path : ListFiles(folder))
    size += (GetFileInfo(path).Size + cluster - 1) / cluster * cluster;
  return size;
}

// Goes one level deep: a subfolder that holds just an empty folder stays.
void RemoveEmptySubfolders(std::u16string_view folder) {
  std::u16string root(folder);
  AddTrailingBackslash(root);
  for (const TFolderEntry& entry : ListFolder(root)) {
    if (entry.Folder) RemoveDirectoryW(root + entry.Name);  // which fails for any other
  }
}

bool DeleteToRecycleBin(std::u16string_view path) { return MoveToTrash(path); }

void DeleteFolderTree(std::u16string_view folder) {
  std::u16string root(folder);
  // Asked without the final "/", which would lead through the link to the folder behind it.
  if (root.empty() || GetFileInfo(RemoveTrailingBackslash(root)).Link) return;
  AddTrailingBackslash(root);
  for (const TFolderEntry& entry : ListFolder(root)) {
    if (entry.Folder) {
      DeleteFolderTree(root + entry.Name);
    } else {
      DeleteFileW(root + entry.Name);
    }
  }
  // Works only once the contents are gone, so a file that could not be deleted keeps its folder
  // and those above it.
  RemoveDirectoryW(root);
}

namespace {

struct TCopy {
  bool Overwrite;
  std::vector<std::u16string> Copied;   // files of the source
  std::vector<std::u16string> Folders;  // of the source, inner ones first

  // False when the user gives up.
  bool CopyFile(const std::u16string& from, const std::u16string& to) {
    // A file left as it is counts as done but does not enter Copied, so a move keeps its source.
    if (!Overwrite && GetFileInfo(to).Exists) return true;
    while (!CopyFileW(from, to, false)) {
      const std::string question = "Impossible de créer le fichier \"" + WideToUtf8(to) + "\".";
      if (Host().ShowMessageBox(question, bkError, bbRetry | bbCancel) != mrRetry) return false;
    }
    Copied.push_back(from);
    return true;
  }

  bool CopyTree(const std::u16string& from, const std::u16string& to) {
    CreateDirectoryW(to);
    for (const TFolderEntry& entry : ListFolder(from)) {
      const bool done = entry.Folder ? CopyTree(from + entry.Name + u"/", to + entry.Name + u"/")
                                     : CopyFile(from + entry.Name, to + entry.Name);
      if (!done) return false;
    }
    // Entered after its contents, so that removing in this order meets inner folders before outer
    // ones.
    Folders.push_back(from);
    return true;
  }
};

// Looks at the folders themselves, not at their names: one may be reached by several.
bool LiesIn(std::u16string_view path, const TFileInfo& folder) {
  // Climbs from the path to the root, "/a/b", "/a" and then the empty string for "/", and compares
  // device and node at each step. Parts that do not exist yet are passed over, so the target need
  // not be there.
  std::u16string place = FullPath(RemoveTrailingBackslash(path));
  for (;;) {
    const TFileInfo info = GetFileInfo(place.empty() ? std::u16string(u"/") : place);
    if (info.Exists && info.Device == folder.Device && info.Node == folder.Node) return true;
    if (place.empty()) return false;
    place.resize(place.rfind(u'/'));
  }
}

}  // namespace

bool CopyFolderTree(std::u16string_view source, std::u16string_view target, bool overwrite, bool move) {
  std::u16string from(source), to(target);
  AddTrailingBackslash(from);
  AddTrailingBackslash(to);
  const TFileInfo info = GetFileInfo(from);
  // A target that is the source or lies inside it is refused, as the copy would run into its own
  // output.
  if (!info.Folder || to.empty() || LiesIn(to, info)) return false;
  TCopy copy{overwrite, {}, {}};
  // On giving up, the copies made so far remain and the source is untouched, even for a move.
  if (!copy.CopyTree(from, to)) return false;
  if (move) {
    // Deleting starts only after the whole tree has been copied.
    for (const std::u16string& path : copy.Copied) DeleteFileW(path);
    for (const std::u16string& folder : copy.Folders) RemoveDirectoryW(folder);  // those that are empty now
  }
  return true;
}
