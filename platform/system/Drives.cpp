#include "platform/Drives.h"

#include <fcntl.h>
#include <mntent.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/Internal.h"

std::vector<std::u16string> ListDriveRoots() {
  std::vector<std::u16string> roots{u""};
  FILE* table = setmntent("/proc/self/mounts", "re");
  while (const mntent* mount = table ? getmntent(table) : nullptr) {
    const std::string_view source = mount->mnt_fsname, place = mount->mnt_dir;
    const bool disk = source.starts_with("/dev/") && !place.starts_with("/boot");
    const std::u16string root = PathFromNative(place == "/" ? "" : place);
    if (!disk || hasmntopt(mount, MNTOPT_RO) || std::ranges::count(roots, root)) continue;
    if (GetFileInfo(root).Folder) roots.push_back(root);
  }
  if (table) endmntent(table);
  return roots;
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
  return Check(stat(name.c_str(), &status) == 0 &&
               chmod(name.c_str(), status.st_mode | (status.st_mode & 0444) >> 2) == 0);
}
