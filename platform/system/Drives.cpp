/*
 * Tells where drives are mounted and whether one has gone. ListDriveRoots reads the mount table,
 * while FindDriveRoot climbs from an existing path until the device number changes. What it finds
 * goes into a set behind a lock, from which IsDriveMissing later tells a vanished drive from a
 * plain folder.
 */
#include "platform/Drives.h"

#include <fcntl.h>
#include <mntent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <set>

#include "platform/system/Internal.h"

std::vector<std::u16string> ListDriveRoots(bool writable) {
  std::vector<std::u16string> roots{u""};
  FILE* table = setmntent("/proc/self/mounts", "re");
  while (const mntent* mount = table ? getmntent(table) : nullptr) {
    const std::string_view source = mount->mnt_fsname, place = mount->mnt_dir;
    const bool disk = source.starts_with("/dev/") && !place.starts_with("/boot");
    // The root is written "", which the list already holds: its mount is skipped as a duplicate,
    // and it stays listed even when writable is asked for.
    const std::u16string root = PathFromNative(place == "/" ? "" : place);
    if (!disk || (writable && hasmntopt(mount, MNTOPT_RO)) || std::ranges::count(roots, root)) continue;
    if (GetFileInfo(root).Folder) roots.push_back(root);
  }
  if (table) endmntent(table);
  return roots;
}

namespace {

struct TUsedRoots {
  std::mutex Lock;
  std::set<std::string> Names;
};
TUsedRoots& UsedRoots() {  // asked for before main
  static TUsedRoots roots;
  return roots;
}

// The folder that it was mounted on may have gone with it, or be left as a folder like others.
bool IsMounted(const std::string& root) {
  struct stat status, parent;
  const std::string above = root.substr(0, root.rfind('/')) + '/';
  return stat((root + '/').c_str(), &status) == 0 && stat(above.c_str(), &parent) == 0 &&
         status.st_dev != parent.st_dev;
}

}  // namespace

std::string FindDriveRoot(std::string path) {
  struct stat status, parent;
  if (stat(path.c_str(), &status) != 0) return {};
  // With a drive on "/media/usb", "/media/usb/a/b" is cut down to "/media/usb", since "/media" has
  // another device number. The path must begin with a slash, as each step cuts at the last one.
  while (!path.empty()) {
    const std::string above = path.substr(0, path.rfind('/'));
    if (stat((above + '/').c_str(), &parent) != 0 || parent.st_dev != status.st_dev) break;
    path = above;
  }
  const std::lock_guard lock(UsedRoots().Lock);
  if (!path.empty()) UsedRoots().Names.insert(path);
  return path;
}

bool IsDriveMissing(std::string_view path) {
  const std::lock_guard lock(UsedRoots().Lock);
  return std::ranges::any_of(UsedRoots().Names, [&](const std::string& root) {
    // The character after the root must end a name, or "/media/usb" would claim "/media/usb2/x"
    // too.
    return path.starts_with(root) && (path.size() == root.size() || path[root.size()] == '/') && !IsMounted(root);
  });
}

bool FlushPath(std::u16string_view path) {
  const int file = open(NativePath(path).c_str(), O_RDONLY | O_CLOEXEC);
  const bool done = Check(file >= 0 && (fsync(file) == 0 || errno == EINVAL));  // some drives can't for a folder
  if (file >= 0) close(file);
  return done;
}

bool MakeExecutable(std::u16string_view path) {
  const std::string name = NativePath(path);
  struct stat status;
  // Whoever may read may then execute: 0644 becomes 0755, 0600 becomes 0700.
  return Check(stat(name.c_str(), &status) == 0 &&
               chmod(name.c_str(), status.st_mode | (status.st_mode & 0444) >> 2) == 0);
}
