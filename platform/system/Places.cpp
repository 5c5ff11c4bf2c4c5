// Where things are: the user's folders, and the drive that a file lies on.
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>

#include <QStandardPaths>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/Drives.h"
#include "platform/system/Internal.h"

namespace {

std::u16string StandardPath(QStandardPaths::StandardLocation location) {
  // Their specification wants names from the root on, and others ignored.
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"}) {
    // Qt reads these variables itself, so a relative or empty value is taken out of the
    // environment of the whole process before Qt is asked.
    if (const char* path = std::getenv(name); path && *path != '/') unsetenv(name);
  }
  return QStandardPaths::writableLocation(location).toStdU16String();
}

// The folder of the kernel's description of the disk that holds a device: what an encrypted or joined device lies on,
// and the whole disk of a partition.
std::filesystem::path DiskOf(dev_t device) {
  namespace fs = std::filesystem;
  std::error_code error;
  // "8:1" is a link into the kernel's tree of devices, and canonical gives the folder behind it. A
  // file system without a block device has no such link, which leaves the path empty.
  fs::path disk =
      fs::canonical("/sys/dev/block/" + std::to_string(major(device)) + ":" + std::to_string(minor(device)), error);
  // An encrypted volume on sda2 leads from dm-0 to sda2, which has no slaves and ends the loop. Of
  // a joined device only the first part is followed, at most 8 steps deep.
  for (int depth = 0; depth < 8 && !disk.empty(); ++depth) {
    const fs::directory_iterator slave(disk / "slaves", error);
    if (error || slave == fs::directory_iterator()) break;
    disk = fs::canonical(slave->path(), error);
  }
  // A partition's folder lies within that of its disk: sda/sda2 gives sda.
  return fs::exists(disk / "partition", error) ? disk.parent_path() : disk;
}

bool IsRemovableDisk(const std::filesystem::path& disk) {
  if (disk.empty()) return false;  // a network, or memory
  char removable = '0';
  std::ifstream(disk / "removable") >> removable;
  std::string type;
  std::ifstream(disk / "device/type") >> type;
  // Disks on USB often report 0 for removable, so the path, which names the buses passed through,
  // decides as well.
  return removable == '1' || type == "SD" || disk.native().find("/usb") != std::string::npos ||
         disk.native().find("/firewire") != std::string::npos;
}

}  // namespace

std::u16string GetUserFolder(TUserFolder folder) {
  switch (folder) {
    case TUserFolder::Home:
      return StandardPath(QStandardPaths::HomeLocation);
    case TUserFolder::Documents:
      return StandardPath(QStandardPaths::DocumentsLocation);
    case TUserFolder::Pictures:
      return StandardPath(QStandardPaths::PicturesLocation);
    case TUserFolder::Desktop:
      return StandardPath(QStandardPaths::DesktopLocation);
    case TUserFolder::Templates:
      return StandardPath(QStandardPaths::TemplatesLocation);
    case TUserFolder::Data:
      return StandardPath(QStandardPaths::GenericDataLocation);
    case TUserFolder::Config:
      return StandardPath(QStandardPaths::GenericConfigLocation);
    case TUserFolder::Cache:
      return StandardPath(QStandardPaths::GenericCacheLocation);
    case TUserFolder::Fonts:
      return StandardPath(QStandardPaths::FontsLocation);
    case TUserFolder::Temporary:
      return StandardPath(QStandardPaths::TempLocation);
    case TUserFolder::Runtime: {
      // Unset or relative gives an empty string, which the caller has to expect.
      const char* path = std::getenv("XDG_RUNTIME_DIR");
      return path != nullptr && *path == '/' ? PathFromNative(path) : std::u16string();
    }
  }
  return {};
}

std::u16string GetDownloadsFolder() { return StandardPath(QStandardPaths::DownloadLocation); }

TDriveInfo GetDriveInfo(std::u16string_view path) {
  TDriveInfo info;
  std::string name = NativePath(FullPath(path));
  struct stat status, root;
  // A file that is yet to be made lies where its folder does.
  while (stat(name.empty() ? "/" : name.c_str(), &status) != 0) {
    if (name.empty()) return info;
    // "/media/new/a.txt" becomes "/media/new", then "/media", then an empty name, which stands for
    // the root.
    name.resize(name.rfind('/'));
  }
  info.Root = PathFromNative(FindDriveRoot(name));
  if (stat("/", &root) == 0 && status.st_dev != root.st_dev) {
    const std::filesystem::path disk = DiskOf(status.st_dev);
    // On a system started from a USB stick, other partitions of that stick don't count as
    // removable.
    info.Removable = IsRemovableDisk(disk) && disk != DiskOf(root.st_dev);
  }
  struct statvfs space;
  if (statvfs(name.empty() ? "/" : name.c_str(), &space) == 0) {
    // statvfs counts its blocks in f_frsize, not f_bsize, and f_bavail leaves out what is reserved
    // for root.
    const auto cluster = static_cast<int64_t>(space.f_frsize);
    info.ClusterSize = cluster;
    info.Free = static_cast<int64_t>(space.f_bavail) * cluster;
    info.Total = static_cast<int64_t>(space.f_blocks) * cluster;
  }
  return info;
}
