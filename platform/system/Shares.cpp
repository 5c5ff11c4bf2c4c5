/*
 * Finds the mount that a path lies on in the kernel's list and tells whether its file system is
 * one of a fixed set of remote kinds.
 */
#include "platform/Shares.h"

#include <mntent.h>

#include "platform/Files.h"

bool IsOnNetworkShare(std::u16string_view path) {
  constexpr std::string_view remote[] = {"nfs",
                                         "nfs4",
                                         "cifs",
                                         "smb3",
                                         "afs",
                                         "ceph",
                                         "autofs",
                                         "davfs",
                                         "fuse.sshfs",
                                         "fuse.rclone",
                                         "fuse.gvfsd-fuse",
                                         "fuse.kio-fuse"};
  // The slash at both ends keeps "/mnt/a" from matching "/mnt/ab".
  const std::string name = NativePath(FullPath(path)) + "/";
  FILE* mounts = setmntent("/proc/self/mounts", "re");
  if (!mounts) return false;
  size_t longest = 0;
  bool shared = false;
  while (const mntent* mount = getmntent(mounts)) {
    std::string place = mount->mnt_dir;
    if (!place.ends_with('/')) place += '/';
    // The deepest mount decides: "/mnt/nas/" beats "/". Of two on the same place the later wins,
    // as it covers the earlier.
    if (place.size() < longest || !name.starts_with(place)) continue;
    longest = place.size();
    shared = std::ranges::count(remote, std::string_view(mount->mnt_type)) > 0;
  }
  endmntent(mounts);
  return shared;
}
