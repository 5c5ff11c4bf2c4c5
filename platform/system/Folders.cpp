// Files and folders by name: what they are, and making, moving, copying and removing them.
#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "platform/Drives.h"
#include "platform/Files.h"
#include "platform/nls/Utf8.h"
#include "platform/system/Internal.h"

// Bytes that are no UTF-8 travel as halves of surrogate pairs, U+DC80 to U+DCFF, which no real name has.
std::string NativePath(std::u16string_view path) {
  std::string name;
  for (size_t i = 0; i < path.size();) {
    const char32_t code = NextUtf16(path, i);
    if (code >= 0xDC80 && code <= 0xDCFF) {
      name += static_cast<char>(code & 0xFF);
    } else {
      AppendAsUtf8(name, code);
    }
  }
  return name;
}

std::u16string PathFromNative(std::string_view path) {
  std::u16string name;
  for (size_t i = 0; i < path.size();) {
    const size_t start = i;
    const int32_t code = NextUtf8(path, i);
    // A surrogate spelled out in UTF-8 counts as broken bytes too. ED B3 A9 would otherwise be
    // U+DCE9, which NativePath turns into the single byte E9; as three halves, the name comes back
    // as it was.
    if (code < 0 || (code >= 0xD800 && code < 0xE000)) {
      for (size_t j = start; j < i; ++j) name += static_cast<char16_t>(0xDC00 | static_cast<uint8_t>(path[j]));
    } else {
      AppendAsUtf16(name, static_cast<char32_t>(code));
    }
  }
  return name;
}

namespace {

int64_t Nanoseconds(const struct statx_timestamp& time) { return time.tv_sec * 1'000'000'000 + time.tv_nsec; }

TFileInfo ReadInfo(int folder, const char* name, int flags) {
  TFileInfo info;
  struct statx status;
  if (!Check(statx(folder, name, flags, STATX_BASIC_STATS | STATX_BTIME, &status) == 0)) return info;
  info.Exists = true;
  info.Folder = S_ISDIR(status.stx_mode);
  info.Size = static_cast<int64_t>(status.stx_size);
  info.Modified = Nanoseconds(status.stx_mtime);
  // Not every file system records the creation; the mask says whether this one did.
  info.Created = status.stx_mask & STATX_BTIME ? Nanoseconds(status.stx_btime) : info.Modified;
  // Major number in the upper half, minor in the lower. Only together with Node does it identify a
  // file.
  info.Device = static_cast<uint64_t>(status.stx_dev_major) << 32 | status.stx_dev_minor;
  info.Node = status.stx_ino;
  return info;
}

bool CopyContent(HFILE from, HFILE to) {
  std::vector<char> buffer(1 << 18);
  for (;;) {
    const ssize_t count = read(from, buffer.data(), buffer.size());
    if (count == 0) return true;
    if (count < 0) return Fail();
    // WriteFile goes on after partial writes and notes the reason of an error itself, so a short
    // count is final here.
    if (WriteFile(to, buffer.data(), count) != count) return false;
  }
}

}  // namespace

TFileInfo GetFileInfo(std::u16string_view path) {
  const std::string name = NativePath(path);
  TFileInfo info = ReadInfo(AT_FDCWD, name.c_str(), 0);
  struct stat link;
  // ReadInfo follows links, lstat does not. A link whose target is gone therefore has Link set
  // while Exists is false.
  info.Link = lstat(name.c_str(), &link) == 0 && S_ISLNK(link.st_mode);
  // This asks about the user's rights rather than the mode bits, so a drive mounted read-only
  // counts as well.
  info.ReadOnly = info.Exists && access(name.c_str(), W_OK) != 0;
  const size_t slash = name.rfind('/');
  info.Hidden = info.Exists && name.substr(slash == std::string::npos ? 0 : slash + 1).starts_with('.');
  return info;
}

// With AT_EMPTY_PATH the open file itself is examined, whatever its name is now. Link, ReadOnly
// and Hidden are not filled in.
TFileInfo GetFileInfo(HFILE file) { return ReadInfo(file, "", AT_EMPTY_PATH); }

std::vector<TFolderEntry> ListFolder(std::u16string_view folder) {
  std::vector<TFolderEntry> entries;
  const std::string name = NativePath(folder);
  DIR* directory = opendir(name.empty() ? "." : name.c_str());
  if (!Check(directory != nullptr)) return entries;
  while (const dirent* entry = readdir(directory)) {
    const std::string_view entryName = entry->d_name;
    if (entryName == "." || entryName == "..") continue;
    unsigned char type = entry->d_type;
    // Some file systems don't give the type with the name. Links are not followed here either, so
    // that a link to a folder is listed as a link in both cases.
    if (type == DT_UNKNOWN) {
      struct stat status;
      if (fstatat(dirfd(directory), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) continue;
      type = S_ISDIR(status.st_mode) ? DT_DIR : S_ISLNK(status.st_mode) ? DT_LNK : DT_REG;
    }
    entries.push_back({PathFromNative(entryName), type == DT_DIR, type == DT_LNK});
  }
  closedir(directory);
  std::sort(entries.begin(), entries.end(), [](const auto& a, const auto& b) { return a.Name < b.Name; });
  return entries;
}

// Makes missing parents first, by calling itself: for "/a/b/c" it asks for "/a/b", which asks for
// "/a", and the climb ends before the root. A folder that is already there is a success.
bool CreateDirectoryW(std::u16string_view path) {
  std::string name = NativePath(path);
  while (name.size() > 1 && name.back() == '/') name.pop_back();
  struct stat status;
  if (stat(name.c_str(), &status) == 0) {
    if (name.starts_with('/')) FindDriveRoot(name);  // for the day when it isn't there
    // The stat succeeded, so errno says nothing useful. Check reads it only when something other
    // than a folder has the name.
    errno = ENOTDIR;
    return Check(S_ISDIR(status.st_mode));
  }
  // What went there would lie hidden on another drive, and the user take it for saved.
  if (IsDriveMissing(name)) {
    errno = ENOENT;
    return Fail();
  }
  const size_t slash = name.rfind('/');
  if (slash != std::string::npos && slash > 0 && !CreateDirectoryW(PathFromNative(name.substr(0, slash)))) return false;
  // Another thread or program may have made the folder since the look above.
  return Check(mkdir(name.c_str(), 0777) == 0 || errno == EEXIST);
}

bool RemoveDirectoryW(std::u16string_view path) { return Check(rmdir(NativePath(path).c_str()) == 0); }
bool DeleteFileW(std::u16string_view path) { return Check(unlink(NativePath(path).c_str()) == 0); }

bool RenameFile(std::u16string_view from, std::u16string_view to) {
  // The kernel checks and renames in one step, so nothing can take the new name in between.
  if (renameat2(AT_FDCWD, NativePath(from).c_str(), AT_FDCWD, NativePath(to).c_str(), RENAME_NOREPLACE) == 0)
    return true;
  if (errno != EINVAL) return Fail();
  // A file system that can't promise it.
  struct stat taken;
  // lstat, so that a link leading nowhere also counts as a taken name.
  return lstat(NativePath(to).c_str(), &taken) != 0 && MoveFileExW(from, to);
}

bool MoveFileExW(std::u16string_view from, std::u16string_view to) {
  if (rename(NativePath(from).c_str(), NativePath(to).c_str()) == 0) return true;
  // A rename can't cross drives. The source is deleted only after the copy is complete and
  // flushed, so a failure at any step leaves it in place. Folders can't cross this way, as
  // CreateFileW refuses them.
  if (errno != EXDEV) return Fail();
  return CopyFileW(from, to, false) && FlushPath(to) && DeleteFileW(from);
}

// The content goes into an unfinished file in the target's folder and gets its name last, so the
// target is never seen half written. Being in the same folder also keeps the rename on one drive.
bool CopyFileW(std::u16string_view from, std::u16string_view to, bool failIfExists) {
  const std::string target = NativePath(to);
  const HFILE source = CreateFileW(from, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (source < 0) return false;
  std::u16string temporary;
  // Without a slash rfind gives npos, and npos + 1 is 0: the folder is then empty, which means the
  // current one. Mode 0600 keeps others out until the source's permissions are set.
  const HFILE copy = CreateUnfinishedFile(to.substr(0, to.rfind('/') + 1), temporary, 0600);
  bool done = copy >= 0 && CopyContent(source, copy);
  if (done) {
    struct stat status;
    fstat(source, &status);
    fchmod(copy, status.st_mode & 0777u);
    // Set after the content, since writing would change the time of modification again.
    const timespec times[] = {status.st_atim, status.st_mtim};
    futimens(copy, times);
    const std::string name = NativePath(temporary);
    // A hard link never replaces; drives that have none get a look beforehand.
    if (!failIfExists) {
      done = Check(rename(name.c_str(), target.c_str()) == 0);
    } else if (link(name.c_str(), target.c_str()) == 0) {
      // Both names lead to the same file now; only the temporary one goes.
      unlink(name.c_str());
    } else {
      // errno is still that of link: EEXIST means that the target is taken, anything else that
      // linking didn't work here.
      done = Check(errno != EEXIST && access(target.c_str(), F_OK) != 0 && rename(name.c_str(), target.c_str()) == 0);
    }
  }
  // Deleting may fail and set an error of its own; the caller should get the one that stopped the
  // copy.
  const DWORD reason = GetLastError();
  if (copy >= 0 && !done) DeleteFileW(temporary);
  // Closed only now: the lock that goes with it keeps RemoveAbandonedFiles away while the file has
  // its temporary name.
  CloseFile(copy);
  CloseFile(source);
  SetLastError(reason);
  return done;
}

bool SetFileModified(std::u16string_view path, int64_t modified) {
  // The access time stays as it is. The other is split: 1'500'000'000 gives 1 second and
  // 500'000'000 nanoseconds.
  const timespec times[] = {{0, UTIME_OMIT}, {modified / 1'000'000'000, modified % 1'000'000'000}};
  return Check(utimensat(AT_FDCWD, NativePath(path).c_str(), times, 0) == 0);
}

bool MoveToTrash(std::u16string_view path) {
  return Check(QFile::moveToTrash(QString::fromUtf16(path.data(), static_cast<qsizetype>(path.size()))));
}

std::u16string FullPath(std::u16string_view path) {
  if (path.empty()) return {};
  const std::filesystem::path name = NativePath(path);
  const bool climbs = std::find(name.begin(), name.end(), "..") != name.end();
  std::error_code error;
  // The parent of a linked folder is that of its target: only the drive knows.
  std::string full = climbs ? std::filesystem::weakly_canonical(name, error) : std::filesystem::absolute(name, error);
  if (error) return std::u16string(path);
  full = std::filesystem::path(full).lexically_normal();
  // Normalizing "/a/b/." leaves "/a/b/"; the slash stays only if the caller wrote one.
  if (full.size() > 1 && full.back() == '/' && path.back() != '/') full.pop_back();
  return PathFromNative(full);
}

std::u16string GetCurrentDirectoryW() {
  std::error_code error;
  return PathFromNative(std::filesystem::current_path(error).native());
}

bool SetCurrentDirectoryW(std::u16string_view path) { return Check(chdir(NativePath(path).c_str()) == 0); }

std::u16string CreatePrivateFolder(std::u16string_view parent, std::u16string_view prefix) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    std::u16string path(parent);
    if (!path.empty() && path.back() != '/') path += '/';
    path.append(prefix).append(RandomName());
    // mkdir refuses a name that exists, so the folder returned is new and open to this user alone.
    // Only a taken name is worth another try.
    if (mkdir(NativePath(path).c_str(), 0700) == 0) return path;
    if (errno != EEXIST) break;
  }
  Fail();
  return {};
}

// The folder of another user is not ours to hold.
HFILE LockFolder(std::u16string_view path) {
  const int folder = open(NativePath(path).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  struct stat status;
  const bool own = folder >= 0 && fstat(folder, &status) == 0 && status.st_uid == geteuid();
  // Doesn't wait: when somebody else holds the folder, this fails at once. The lock lasts as long
  // as the returned handle, which the caller has to close.
  if (own && flock(folder, LOCK_EX | LOCK_NB) == 0) return folder;
  // Before closing, which could change errno.
  Fail();
  CloseFile(folder);
  return InvalidFile;
}
