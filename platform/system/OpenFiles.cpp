// Open files: reading, writing, sharing, and replacing a file as a whole.
#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <set>
#include <sstream>
#include <vector>

#include "platform/Files.h"
#include "platform/System.h"
#include "platform/system/Internal.h"

namespace {

thread_local DWORD lastError = ERROR_SUCCESS;

// Sharing, among programs that lock as we do. Each open file holds a shared lock on one byte for every kind of access
// it has, and on one for every kind that it denies to others; all far beyond any content. It conflicts with whoever
// holds the opposite byte. The locks belong to the open file and vanish with it.
constexpr off_t LockBase = off_t{1} << 60;
enum : int { Reads = 0, Writes = 1, DeniesReading = 2, DeniesWriting = 3, Unfinished = 4 };

struct flock LockOf(int byte, short type) {
  struct flock lock {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = LockBase + byte;
  lock.l_len = 1;
  return lock;
}

bool TakeShare(HFILE file, bool reads, bool writes, DWORD share) {
  const bool denies[2] = {!(share & FILE_SHARE_READ), !(share & FILE_SHARE_WRITE)};
  const bool held[4] = {reads, writes, denies[0], denies[1]};
  for (int attempt = 0; attempt < 3; ++attempt) {
    // First the own bytes, then a look at the others': two programs that open at once may both see a conflict, but
    // never both see none.
    for (int byte = 0; byte < 4; ++byte) {
      struct flock lock = LockOf(byte, held[byte] ? F_RDLCK : F_UNLCK);
      if (fcntl(file, F_OFD_SETLK, &lock) != 0) return true;  // a drive without locks
    }
    bool conflict = false;
    for (int byte = 0; byte < 4; ++byte) {
      if (!held[byte ^ 2]) continue;
      struct flock lock = LockOf(byte, F_WRLCK);
      conflict = conflict || (fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK);
    }
    if (!conflict) return true;
    if (attempt < 2) Sleep(5);
  }
  return false;
}

// When a running program was started, in seconds since the machine was.
double StartOf(const std::filesystem::path& process) {
  constexpr int start = 22;  // among the fields, the second of which is a name in brackets
  std::ifstream file(process / "stat");
  std::string text;
  std::getline(file, text);
  std::istringstream fields(text.substr(text.rfind(')') + 1));
  for (int field = 3; field <= start; ++field) fields >> text;
  return std::atof(text.c_str()) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

double SecondsOf(clockid_t clock) {
  timespec time{};
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// Whether an office program runs on this machine that may have written a file at this time.
bool RunsOfficeSince(time_t written) {
  constexpr int slack = 2;  // the times are whole seconds, and of clocks that go in steps
  const double since = static_cast<double>(written + slack) - (SecondsOf(CLOCK_REALTIME) - SecondsOf(CLOCK_BOOTTIME));
  std::error_code error;
  for (const auto& process : std::filesystem::directory_iterator("/proc", error)) {
    std::ifstream file(process.path() / "cmdline");
    std::string program;
    std::getline(file, program, '\0');
    const bool office = program.find("office") != program.npos;  // "/usr/lib/libreoffice/program/soffice.bin"
    if (office && StartOf(process.path()) <= since) return true;
  }
  return false;
}

// Office programs say that they have a document open by a small file beside it, ".~lock.Lettre.odt#", which names the
// machine. One of this machine whose program has ended is what a crash or a power cut left.
bool IsOpenInOffice(const std::string& name) {
  const size_t start = name.rfind('/') + 1;
  const int file = open((name.substr(0, start) + ".~lock." + name.substr(start) + "#").c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return false;
  char host[HOST_NAME_MAX + 1] = {}, text[1024] = {};
  gethostname(host, sizeof host - 1);
  struct stat status {};
  const bool ours = read(file, text, sizeof text - 1) > 0 && strstr(text, (',' + std::string(host) + ',').c_str());
  const bool dated = fstat(file, &status) == 0;
  close(file);
  return !ours || !dated || RunsOfficeSince(status.st_mtime);
}

// Every picture of the open documents is an open file, and the usual limit is 1,024.
[[maybe_unused]] const bool limitRaised = [] {
  constexpr rlim_t enough = 1 << 16;
  rlimit files;
  if (getrlimit(RLIMIT_NOFILE, &files) != 0 || files.rlim_cur >= enough) return false;
  files.rlim_cur = std::min(files.rlim_max, enough);
  return setrlimit(RLIMIT_NOFILE, &files) == 0;
}();

}  // namespace

DWORD GetLastError() { return lastError; }
void SetLastError(DWORD error) { lastError = error; }

bool Fail() {
  switch (errno) {
    case ENOENT:
      lastError = ERROR_FILE_NOT_FOUND;
      break;
    case ENOTDIR:
      lastError = ERROR_PATH_NOT_FOUND;
      break;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case ETXTBSY:
      lastError = ERROR_ACCESS_DENIED;
      break;
    case EEXIST:
    case ENOTEMPTY:
      lastError = ERROR_FILE_EXISTS;
      break;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
      lastError = ERROR_DISK_FULL;
      break;
    default:
      lastError = ERROR_GEN_FAILURE;
  }
  return false;
}

HFILE CreateFileW(std::u16string_view path, DWORD access, DWORD share, DWORD disposition) {
  const bool reads = access & GENERIC_READ, writes = access & GENERIC_WRITE;
  const std::string name = NativePath(path);
  const int create = disposition == CREATE_NEW ? O_CREAT | O_EXCL : disposition != OPEN_EXISTING ? O_CREAT : 0;
  const int flags = O_CLOEXEC | O_NOCTTY | O_NONBLOCK | create;  // a pipe in a file's place must not stop us
  HFILE file = open(name.c_str(), flags | (writes ? O_RDWR : O_RDONLY), 0666);
  if (file < 0 && errno == EACCES && writes && !reads) file = open(name.c_str(), flags | O_WRONLY, 0666);
  if (file < 0) {
    Fail();
    return InvalidFile;
  }
  struct stat status;
  if (fstat(file, &status) != 0 || !(S_ISREG(status.st_mode) || S_ISCHR(status.st_mode))) {
    lastError = ERROR_ACCESS_DENIED;
  } else if ((writes && IsOpenInOffice(name)) || !TakeShare(file, reads, writes, share)) {
    lastError = ERROR_SHARING_VIOLATION;
  } else if (disposition != CREATE_ALWAYS || Check(ftruncate(file, 0) == 0 || !S_ISREG(status.st_mode))) {
    return file;
  }
  close(file);
  return InvalidFile;
}

void CloseFile(HFILE file) {
  if (file >= 0) close(file);
}

int64_t ReadFile(HFILE file, void* buffer, int64_t count) {
  int64_t done = 0;
  while (done < count) {
    const ssize_t step = read(file, static_cast<char*>(buffer) + done, static_cast<size_t>(count - done));
    if (step < 0 && errno == EINTR) continue;
    if (step < 0) Fail();
    if (step <= 0) break;
    done += step;
  }
  return done;
}

int64_t WriteFile(HFILE file, const void* buffer, int64_t count) {
  int64_t done = 0;
  while (done < count) {
    const ssize_t step = write(file, static_cast<const char*>(buffer) + done, static_cast<size_t>(count - done));
    if (step < 0 && errno == EINTR) continue;
    if (step < 0) Fail();
    if (step <= 0) break;
    done += step;
  }
  return done;
}

int64_t SetFilePointer(HFILE file, int64_t offset, int origin) {
  constexpr int origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
  const off_t position = lseek(file, offset, origins[origin]);
  if (position < 0) Fail();
  return position;
}

bool SetFileSize(HFILE file, int64_t size) { return Check(ftruncate(file, size) == 0); }
bool FlushFile(HFILE file) { return Check(fsync(file) == 0); }

namespace {

// What a link leads to: the link stays, its target is replaced.
std::string RealTarget(std::u16string_view target) {
  const std::string name = NativePath(target);
  char resolved[PATH_MAX];
  return realpath(name.c_str(), resolved) ? resolved : name;
}

std::string FolderOf(const std::string& name) {
  const size_t slash = name.rfind('/');
  return slash == std::string::npos ? "." : name.substr(0, slash + 1);
}

constexpr std::u16string_view BesidePrefix = u".~Vel", BesideSuffix = u".new";

// What a crash has left is looked for when this run of the program first writes into a folder. A file that is being
// written is locked, from a moment after its creation and before its first byte.
void RemoveAbandonedFiles(const std::string& folder) {
  static std::mutex mutex;
  static std::set<std::string> searched;
  {
    const std::lock_guard lock(mutex);
    if (!searched.insert(folder).second) return;
  }
  for (const TFolderEntry& entry : ListFolder(PathFromNative(folder))) {
    if (!entry.Name.starts_with(BesidePrefix) || !entry.Name.ends_with(BesideSuffix)) continue;
    const std::string path = folder + "/" + NativePath(entry.Name);
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK);
    if (file < 0) continue;
    struct flock lock = LockOf(Unfinished, F_WRLCK);
    struct stat status;
    if (fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type == F_UNLCK && fstat(file, &status) == 0 &&
        (status.st_size > 0 || status.st_mtime + 60 < std::time(nullptr))) {
      unlink(path.c_str());
    }
    close(file);
  }
}

// Other names in the same folder that led to the old file lead to the new one too.
void KeepHardLinks(const std::string& name, const struct stat& old) {
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator(FolderOf(name), error)) {
    struct stat status;
    const std::string other = entry.path().string();
    if (lstat(other.c_str(), &status) != 0 || status.st_dev != old.st_dev || status.st_ino != old.st_ino) continue;
    const std::string link =
        FolderOf(name) + NativePath(BesidePrefix) + entry.path().filename().string().substr(0, 200);
    if (::link(name.c_str(), link.c_str()) == 0 && rename(link.c_str(), other.c_str()) != 0) unlink(link.c_str());
  }
}

// Access lists, and the marks that file managers leave.
void CopyAttributes(const std::string& from, HFILE to) {
  std::vector<char> names(65536), value(65536);
  const ssize_t length = listxattr(from.c_str(), names.data(), names.size());
  for (ssize_t i = 0; i < length; i += static_cast<ssize_t>(strlen(&names[static_cast<size_t>(i)])) + 1) {
    const char* name = &names[static_cast<size_t>(i)];
    const ssize_t size = getxattr(from.c_str(), name, value.data(), value.size());
    if (size >= 0) fsetxattr(to, name, value.data(), static_cast<size_t>(size), 0);
  }
}

}  // namespace

HFILE CreateUnfinishedFile(std::u16string_view folder, std::u16string& path, unsigned mode) {
  const HFILE file = CreateUniqueFile(folder, BesidePrefix, BesideSuffix, path, mode);
  if (struct flock lock = LockOf(Unfinished, F_RDLCK); file >= 0) fcntl(file, F_OFD_SETLK, &lock);
  return file;
}

HFILE CreateFileBeside(std::u16string_view target, std::u16string& temporary) {
  const std::string name = RealTarget(target);
  struct stat status;
  const bool exists = stat(name.c_str(), &status) == 0;
  if (exists && (!S_ISREG(status.st_mode) || access(name.c_str(), W_OK) != 0)) {
    lastError = ERROR_ACCESS_DENIED;  // a file that is protected against writing is protected against this too
    return InvalidFile;
  }
  RemoveAbandonedFiles(FolderOf(name));
  const HFILE file = CreateUnfinishedFile(PathFromNative(FolderOf(name)), temporary, exists ? 0600 : 0666);
  if (file >= 0 && exists) {
    // Whose it is and who may read it stay as they were.
    if (fchown(file, status.st_uid, status.st_gid) != 0) status.st_mode &= 0777u;
    fchmod(file, status.st_mode & 07777u);
    CopyAttributes(name, file);
  }
  return file;
}

std::u16string RealPath(std::u16string_view path) {
  std::error_code error;
  const std::filesystem::path real = std::filesystem::weakly_canonical(NativePath(path), error);
  return error ? FullPath(path) : PathFromNative(real.string());
}

bool PutInPlace(HFILE file, std::u16string_view temporary, std::u16string_view target) {
  const std::string name = RealTarget(target);
  struct stat old;
  const bool linked = stat(name.c_str(), &old) == 0 && old.st_nlink > 1;
  if (!FlushFile(file) || !Check(rename(NativePath(temporary).c_str(), name.c_str()) == 0)) return false;
  if (linked) KeepHardLinks(name, old);
  // The new name must outlive a power cut too.
  const int folder = open(FolderOf(name).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder >= 0) {
    fsync(folder);
    close(folder);
  }
  return true;
}

HFILE CreateUniqueFile(std::u16string_view folder, std::u16string_view prefix, std::u16string_view suffix,
                       std::u16string& path, unsigned mode) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    path = folder;
    if (!path.empty() && path.back() != '/') path += '/';
    path.append(prefix).append(RandomName()).append(suffix);
    const HFILE file = open(NativePath(path).c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, mode);
    if (file >= 0) return file;
    if (errno != EEXIST) break;
  }
  Fail();
  path.clear();
  return InvalidFile;
}

HFILE CreateUniqueFile(std::u16string_view folder, std::u16string_view prefix, std::u16string_view suffix,
                       std::u16string& path) {
  return CreateUniqueFile(folder, prefix, suffix, path, 0600);
}
