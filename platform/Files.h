// Files, folders and drives. Names are UTF-16; bytes of a name that are no UTF-8 survive the way there and back.
// What fails answers false (or InvalidFile), and GetLastError says why.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/Types.h"

std::string NativePath(std::u16string_view path);
std::u16string PathFromNative(std::string_view path);

enum : DWORD {
  ERROR_SUCCESS = 0,
  ERROR_FILE_NOT_FOUND = 2,
  ERROR_PATH_NOT_FOUND = 3,
  ERROR_ACCESS_DENIED = 5,
  ERROR_SHARING_VIOLATION = 32,  // another program (or another part of this one) holds the file
  ERROR_FILE_EXISTS = 80,
  ERROR_DISK_FULL = 112,
  ERROR_GEN_FAILURE = 31,  // anything else
};
DWORD GetLastError();  // of this thread's last failed call here

// --- Open files

using HFILE = int;
inline constexpr HFILE InvalidFile = -1;

enum : DWORD { GENERIC_READ = 1, GENERIC_WRITE = 2 };
enum : DWORD { FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2 };  // what others may do meanwhile
enum : DWORD { CREATE_NEW = 1, CREATE_ALWAYS = 2, OPEN_EXISTING = 3, OPEN_ALWAYS = 4 };

// Sharing holds among programs that open their files here; it ends with the handle, also when the program is killed.
HFILE CreateFileW(std::u16string_view path, DWORD access, DWORD share, DWORD disposition);
void CloseFile(HFILE file);
int64_t ReadFile(HFILE file, void* buffer, int64_t count);  // the number of bytes done
int64_t WriteFile(HFILE file, const void* buffer, int64_t count);
enum : int { FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2 };
int64_t SetFilePointer(HFILE file, int64_t offset, int origin);  // the new position, -1 on failure
bool SetFileSize(HFILE file, int64_t size);
bool FlushFile(HFILE file);  // returns when the bytes are on the disk

// --- Replacing a file as a whole

// Creates an empty file beside target (beside the file that it links to), with its permissions. Such files that a
// killed program has left in that folder go when this one first writes there.
HFILE CreateFileBeside(std::u16string_view target, std::u16string& temporary);
// Flushes file and gives it target's name in one step: whoever looks sees the old content or the new one. Closes
// nothing; on failure both files stay.
bool PutInPlace(HFILE file, std::u16string_view temporary, std::u16string_view target);

// --- Files and folders by name

struct TFileInfo {
  bool Exists = false, Folder = false, Link = false, ReadOnly = false, Hidden = false;
  int64_t Size = 0;
  int64_t Modified = 0, Created = 0;  // nanoseconds since 1970, UTC
  uint64_t Device = 0, Node = 0;
  // The same file with the same content as far as can be told without reading it.
  bool SameAs(const TFileInfo& other) const {
    return Exists == other.Exists && Device == other.Device && Node == other.Node && Size == other.Size &&
           Modified == other.Modified;
  }
};
TFileInfo GetFileInfo(std::u16string_view path);  // Link tells of the name, the rest of what it leads to
TFileInfo GetFileInfo(HFILE file);

struct TFolderEntry {
  std::u16string Name;
  bool Folder = false, Link = false;  // a link is never a Folder
};
std::vector<TFolderEntry> ListFolder(std::u16string_view folder);  // by name; without "." and ".."

bool CreateDirectoryW(std::u16string_view path);  // with its missing parents; true when it exists afterwards
bool RemoveDirectoryW(std::u16string_view path);  // an empty one
bool DeleteFileW(std::u16string_view path);       // a link itself, never what it leads to
bool MoveFileExW(std::u16string_view from, std::u16string_view to);  // replaces; copies to another drive
bool RenameFile(std::u16string_view from, std::u16string_view to);   // or a folder; never replaces anything
bool CopyFileW(std::u16string_view from, std::u16string_view to,
               bool failIfExists);  // with times; to is whole or not there
bool SetFileModified(std::u16string_view path, int64_t modified);
bool MoveToTrash(std::u16string_view path);

std::u16string FullPath(std::u16string_view path);  // absolute, without "." and "..", links kept
std::u16string RealPath(std::u16string_view path);  // with the links followed too, as far as the path exists
std::u16string GetCurrentDirectoryW();
bool SetCurrentDirectoryW(std::u16string_view path);

// Holds a folder, so that everyone sees that it is in use, until CloseFile or the program's end. InvalidFile when
// somebody holds it.
HFILE LockFolder(std::u16string_view path);
// Creates a folder (for this user only) or a file that did not exist, named prefix + a random part + suffix.
std::u16string CreatePrivateFolder(std::u16string_view parent, std::u16string_view prefix);
HFILE CreateUniqueFile(std::u16string_view folder, std::u16string_view prefix, std::u16string_view suffix,
                       std::u16string& path);

// --- Places

enum class TUserFolder {
  Home,
  Documents,
  Pictures,
  Desktop,
  Templates,
  Data,
  Config,
  Cache,
  Runtime,
  Temporary,
  Fonts
};
std::u16string GetUserFolder(TUserFolder folder);  // without a trailing "/"; empty when the user has none

struct TDriveInfo {
  std::u16string Root;     // where the drive is mounted, without a trailing "/" ("" for the root itself)
  bool Removable = false;  // a stick, a card, a disk on USB; never the drive that the system runs from
  int64_t ClusterSize = 4096, Free = 0, Total = 0;
};
TDriveInfo GetDriveInfo(std::u16string_view path);
