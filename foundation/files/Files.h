// Files, folders, addresses and links as users know them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/core/System.h"
#include "platform/Types.h"

// --- Files

int64_t GetFileSizeByName(std::u16string_view path);  // -1 when it cannot be read
bool FilesEqual(std::u16string_view a, std::u16string_view b);
std::u16string FormatSizeText(int64_t bytes);  // "98 Ko"
std::u16string FormatFileSize(std::u16string_view path);
TDateTime GetFileModifiedTime(std::u16string_view path);  // local time; now when the file is missing
TDateTime GetFileCreatedTime(std::u16string_view path);
void SaveStringToFile(std::u16string_view path, std::string_view bytes);
std::u16string StripInvalidFileNameChars(std::u16string_view text);
std::string EscapeCaption(std::string_view text);  // for menus: "&" doubled, a lone "-" no separator

// --- Paths

std::u16string ExtractFileName(std::u16string_view path);  // what follows the last "/"
std::u16string ExtractFilePath(std::u16string_view path);  // with the last "/"
std::u16string ExtractFileExt(std::u16string_view path);   // ".docx"; "M. Dupont" and "PV 12.4.95" have none
std::u16string ChangeFileExt(std::u16string_view path, std::u16string_view extension);
void AddTrailingSlash(std::u16string& path);  // unless it is empty or has one
std::u16string RemoveTrailingSlash(std::u16string_view path);
std::u16string NormalizeShellPath(std::u16string_view path);  // absolute, without "." and ".."
// The file's name, or with fullPath (or the user's option for it) as much of its path as fits: folders in the middle
// are left out, then letters of the name, until measure(text) <= width.
std::u16string ShortenPath(std::u16string_view path, const std::function<int(std::u16string_view)>& measure, int width,
                           bool fullPath = false);

// --- Folder trees

int64_t GetFolderSize(std::u16string_view folder);
// The full paths of all files in the tree whose names match ("*.rtf"; "*.*" is all); sub-folders come first.
std::vector<std::u16string> ListFiles(std::u16string_view folder, std::u16string_view mask = u"*.*",
                                      bool withEmptyFolders = false);
bool MatchesMask(std::u16string_view name, std::u16string_view mask);
void RemoveEmptySubfolders(std::u16string_view folder);
bool DeleteToRecycleBin(std::u16string_view path);
void DeleteFolderTree(std::u16string_view folder);                        // links are removed, never followed
bool LiesInFolder(std::u16string_view path, std::u16string_view folder);  // or is it, by whatever name
// Asks Retry or Cancel for a file that cannot be copied; false when cancelled, or when target lies in source, and then
// no new file stays. Moving deletes what was copied, and nothing else, once all has arrived.
bool CopyFolderTree(std::u16string_view source, std::u16string_view target, bool overwrite, bool move);
// The same for some of its files, by their full paths.
bool CopyFilesOfTree(const std::vector<std::u16string>& files, std::u16string_view source, std::u16string_view target,
                     bool overwrite, bool move);

bool IsPictureFile(std::u16string_view fileName);  // by its extension

// --- Shortcuts: desktop files of type Link, and ".url" files

inline constexpr std::u16string_view ShortcutExtension = u".desktop";
bool IsShortcutFile(std::u16string_view path);
std::u16string ResolveShortcut(std::u16string_view path);  // path itself when it is none
// EAbort when it cannot be written. In portable mode it still leads to its target on another machine.
void CreateShortcut(std::u16string_view linkFile, std::u16string_view target, std::u16string_view description);
std::u16string ReadUrlShortcut(std::string_view text);  // the address in a ".url" file's text

// --- Addresses

struct TURLComponents {
  std::u16string Scheme, Host, Path, Params, Query, Fragment;
  bool AbsolutePath = false, FileScheme = false;
};
std::string FileToUrl(std::u16string_view path);        // "file:///home/moi/%C3%A9t%C3%A9.rtf"
std::u16string UrlToFile(std::u16string_view address);  // empty when it is no file of this machine
TURLComponents ParseUrl(std::u16string_view text);
std::u16string ResolveUrl(std::u16string_view base, std::u16string_view relative, TURLComponents* components = nullptr);
bool HasKnownScheme(std::u16string_view text);
bool LooksLikeWebAddress(std::u16string_view text);
std::u16string AddHttpIfMissing(std::u16string_view text);
// Opens a link of a document, after a question where the target could do harm.
void OpenHyperlink(std::u16string_view target);
