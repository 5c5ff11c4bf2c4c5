// Whole trees of folders: listing, measuring, copying, moving and deleting. Links to folders are never followed.
#include <algorithm>

#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Drives.h"
#include "platform/Files.h"
#include "platform/SafeFiles.h"

// Letters match in either case. "*.rtf" needs a dot in the name, but "*.*" is taken apart first,
// so that names without one match too.
bool MatchesMask(std::u16string_view name, std::u16string_view mask) {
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
      // For "a.b.rtf" and "*.rtf", the first dot fits but then "b" meets "r". The mask goes back
      // to just after its "*", and the name to one character later than at the last try, until
      // ".rtf" fits at the end.
      m = star + 1;
      n = ++taken;
    } else {
      return false;
    }
  }
  // The name is used up, so what is left of the mask may only be asterisks: "a*" matches "a", but
  // "a?" does not.
  return mask.find_first_not_of(u'*', m) == std::u16string_view::npos;
}

// Names are appended to folder as they are, so it must end in "/" already.
static void AddFiles(const std::u16string& folder, std::u16string_view mask, bool withEmptyFolders,
                     std::vector<std::u16string>& paths) {
  const std::vector<TFolderEntry> entries = ListFolder(folder);
  for (const TFolderEntry& entry : entries) {
    if (!entry.Folder) continue;
    const std::u16string path = folder + entry.Name;
    // An empty folder is listed without a last "/". CopyOrAsk later tells it from a file by
    // looking at the disk.
    if (withEmptyFolders && FolderIsEmpty(path)) paths.push_back(path);
    AddFiles(path + u"/", mask, withEmptyFolders, paths);
  }
  for (const TFolderEntry& entry : entries) {
    if (entry.Folder || !MatchesMask(entry.Name, mask)) continue;
    // A link is listed only when what it leads to exists and is no folder.
    if (entry.Link && (!GetFileInfo(folder + entry.Name).Exists || GetFileInfo(folder + entry.Name).Folder)) continue;
    paths.push_back(folder + entry.Name);
  }
}

std::vector<std::u16string> ListFiles(std::u16string_view folder, std::u16string_view mask, bool withEmptyFolders) {
  std::vector<std::u16string> paths;
  std::u16string root(folder);
  AddTrailingSlash(root);
  AddFiles(root, mask, withEmptyFolders, paths);
  return paths;
}

int64_t GetFolderSize(std::u16string_view folder) {
  // At least 1, because the size is divided by it. Without a known cluster size the plain sizes
  // are added up.
  const int64_t cluster = std::max<int64_t>(GetDriveInfo(folder).ClusterSize, 1);
  int64_t size = 0;
  // Each file is rounded up to whole clusters: 5000 bytes in clusters of 4096 count as 8192, an
  // empty file as 0.
  for (const std::u16string& path : ListFiles(folder))
    size += (GetFileInfo(path).Size + cluster - 1) / cluster * cluster;
  return size;
}

void RemoveEmptySubfolders(std::u16string_view folder) {
  std::u16string root(folder);
  AddTrailingSlash(root);
  for (const TFolderEntry& entry : ListFolder(root)) {
    // Only direct sub-folders are tried, so one that holds nothing but an empty folder stays.
    if (entry.Folder) RemoveDirectoryW(root + entry.Name);  // which fails for any other
  }
}

bool DeleteToRecycleBin(std::u16string_view path) { return MoveToTrash(path); }

void DeleteFolderTree(std::u16string_view folder) { DeleteTree(folder); }

// Looks at the folders themselves, not at their names: one may be reached by several.
bool LiesInFolder(std::u16string_view path, std::u16string_view folder) {
  const TFileInfo wanted = GetFileInfo(folder);
  // The path need not exist yet: the climb goes on to the parents that do. It must be absolute,
  // since each step cuts at a "/".
  std::u16string place = FullPath(RemoveTrailingSlash(path));
  for (;;) {
    const TFileInfo info = GetFileInfo(place.empty() ? std::u16string(u"/") : place);
    if (info.Exists && info.Device == wanted.Device && info.Node == wanted.Node) return true;
    // An empty place stands for the root, which has been compared as "/" just before.
    if (place.empty()) return false;
    place.resize(place.rfind(u'/'));
  }
}

// A file that is to be moved must be on its new drive before the old one goes.
static bool CopyOrAsk(const std::u16string& from, const std::u16string& to, bool move) {
  const auto copy = [&] {
    if (FolderExists(from)) return CreateDirectoryW(to);
    return CreateDirectoryW(ExtractFilePath(to)) && CopyFileW(from, to, false) && (!move || FlushPath(to));
  };
  // Retry repeats all the steps, the folder included. Any other answer gives up.
  while (!copy()) {
    const std::string question = "Impossible de créer le fichier \"" + WideToUtf8(to) + "\".";
    if (Host().ShowMessageBox(question, bkError, bbRetry | bbCancel) != mrRetry) return false;
  }
  return true;
}

// Deletes a file or folder with the folders above it that it leaves empty, but for top.
static void DeleteFromTree(std::u16string path, const std::u16string& top) {
  if (FolderExists(path))
    RemoveDirectoryW(path);
  else
    DeleteFileW(path);
  // The climb ends at the first folder that is not empty, as its removal fails. With top "/a/",
  // deleting "/a/b/c.rtf" may take "/a/b" along, but "/a" is shorter than top and stays.
  do {
    path.resize(path.rfind(u'/'));
  } while (path.size() > top.size() && RemoveDirectoryW(path));
}

bool CopyFilesOfTree(const std::vector<std::u16string>& files, std::u16string_view source, std::u16string_view target,
                     bool overwrite, bool move) {
  std::u16string from(source), to(target);
  AddTrailingSlash(from);
  AddTrailingSlash(to);
  std::vector<std::u16string> copied, made;
  for (const std::u16string& file : files) {
    // The part below source is cut off by length alone, so each file must begin with source,
    // spelled the same way.
    const std::u16string copy = to + file.substr(from.size());
    const TFileInfo there = GetFileInfo(copy);
    // Skipped files do not get into copied, so a move leaves them where they are. Copying a file
    // onto itself is skipped even with overwrite.
    if (there.Exists && (!overwrite || there.SameAs(GetFileInfo(file)))) continue;
    // Noted before the copy starts, so that cancelling also removes a half-written file. Files
    // that existed before are not noted and are never deleted here.
    if (!there.Exists) made.push_back(copy);
    if (!CopyOrAsk(file, copy, move)) {
      for (const std::u16string& path : made) DeleteFromTree(path, to);
      return false;
    }
    copied.push_back(file);
  }
  // No source goes before the loop above has dealt with every file, so cancelling leaves source
  // whole.
  for (size_t i = 0; move && i < copied.size(); i++) DeleteFromTree(copied[i], from);
  return true;
}

bool CopyFolderTree(std::u16string_view source, std::u16string_view target, bool overwrite, bool move) {
  // A target inside source would have the copy land in the very tree being copied or moved.
  if (!FolderExists(source) || target.empty() || LiesInFolder(target, source)) return false;
  if (!CopyFilesOfTree(ListFiles(source, u"*.*", true), source, target, overwrite, move)) return false;
  if (move) RemoveDirectoryW(source);  // when it is empty now
  return true;
}
