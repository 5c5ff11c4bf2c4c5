/*
 * Works out where the program and its data lie, and builds on that the switches, temporary files,
 * stored paths and the move of the user's folder. The paths at the top are set at program start,
 * and PortableMode then steers DataFolder, on which GetAppFolder rests. CheckUserFolderChange
 * fills UserDataFolder, so it must run before GetAppFolder is asked for the user's folder.
 * GetTempFolder makes this run's folder when first needed and holds a lock on it, which
 * DeleteTempFiles gives back at the end.
 */
#include "foundation/files/Environment.h"

#include <algorithm>
#include <array>
#include <utility>

#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Restart.h"
#include "foundation/core/System.h"
#include "foundation/files/Files.h"
#include "foundation/settings/SystemData.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/System.h"

// Must stay above the variables that are computed from it: within a file they are initialised from
// top to bottom.
std::u16string ProgramPath = GetModuleFileNameW();
std::u16string ProgramFolder = ExtractFilePath(ProgramPath);
std::u16string ProgramDrive = GetDriveInfo(ProgramPath).Root;
bool PortableMode = GetDriveInfo(ProgramPath).Removable;
std::u16string UserDataFolder;
bool ExportingSettings = false;

// --- Folders

static std::u16string DataFolder() {
  return PortableMode ? ProgramFolder : GetUserFolder(TUserFolder::Data) + u"/veltrano/";
}

// The result may lack the closing "/"; GetAppFolder adds it.
std::u16string DefaultUserDataFolder(std::u16string_view folder) {
  return folder.empty() ? DataFolder() + u"Utilisateur" : std::u16string(folder);
}

// In portable mode UserFolder is the program's own folder, and the user's choice is not consulted.
// Otherwise a chosen folder that does not exist at the moment gives way to the standard one, while
// UserDataFolder keeps the choice.
std::u16string GetAppFolder(TAppFolder kind) {
  std::u16string folder = DataFolder();
  if (kind == RecoveryFolder) folder += u"Récupération";
  if ((kind == UserFolder || kind == SpellingFolder) && !PortableMode) {
    folder = DefaultUserDataFolder(FolderExists(UserDataFolder) ? UserDataFolder : u"");
  }
  AddTrailingSlash(folder);
  if (kind == SpellingFolder) folder += u"Orthographe/";
  CreateFolderPath(folder);
  return folder;
}

bool FolderExists(std::u16string_view path) { return GetFileInfo(path).Folder; }
bool FolderIsEmpty(std::u16string_view path) { return ListFolder(path).empty(); }
void CreateFolderPath(std::u16string_view path) { CreateDirectoryW(path); }
bool IsOnRemovableDrive(std::u16string_view path) { return GetDriveInfo(path).Removable; }

static std::vector<std::u16string> savedFolders;

std::u16string GetCurrentDir() {
  std::u16string folder = GetCurrentDirectoryW();
  AddTrailingSlash(folder);
  return folder;
}

void PushCurrentDir() { savedFolders.push_back(GetCurrentDirectoryW()); }

// A call without a matching PushCurrentDir does nothing.
void PopCurrentDir() {
  if (savedFolders.empty()) return;
  SetCurrentDirectoryW(savedFolders.back());
  savedFolders.pop_back();
}

// --- Switches

namespace {
struct TSwitchNames {
  std::string_view Short, Long;
};
// In the order of TCmdSwitch: GetCmdSwitchIndex casts the position in this table to the
// enumeration, so a new switch goes to the same place in both.
constexpr std::array<TSwitchNames, 12> Switches{{{"p", "Print"},
                                                 {"pt", "PrintTo"},
                                                 {"npd", "NoPrintDialog"},
                                                 {"n", "DontCreateNewDoc"},
                                                 {"r", "Restored"},
                                                 {"m", "Maximized"},
                                                 {"dls", "DontLoadSettings"},
                                                 {"dss", "DontSaveSettings"},
                                                 {"fs", "FullScreen"},
                                                 {"sfn", "SettingsFileName"},
                                                 {"sd", "ShutDown"},
                                                 {"ui", "Uninstall"}}};
}  // namespace

TCmdSwitch GetCmdSwitchIndex(std::u16string_view argument) {
  if (argument.empty() || (argument[0] != '-' && argument[0] != '/')) return swNone;
  const std::string name = WideToUtf8(argument.substr(1));
  for (size_t i = 0; i < Switches.size(); ++i) {
    if (!SameTextAscii(name, Switches[i].Short) && !SameTextAscii(name, Switches[i].Long)) continue;
    // An argument such as "/p" may also be an absolute path, so an existing file of that name
    // wins. With "-" there is no such doubt.
    return argument[0] == '/' && GetFileInfo(argument).Exists ? swNone : static_cast<TCmdSwitch>(i);
  }
  return swNone;
}

// The position of the first match, or CmdArgs.size() when the switch is missing.
static size_t FindSwitch(TCmdSwitch index) {
  size_t i = 0;
  while (i < CmdArgs.size() && GetCmdSwitchIndex(CmdArgs[i]) != index) ++i;
  return i;
}

bool HasCmdSwitch(TCmdSwitch index) { return FindSwitch(index) < CmdArgs.size(); }

std::u16string GetCmdSwitchValue(TCmdSwitch index, std::u16string_view fallback) {
  // A missing switch gives size() + 1 and one in last place gives size(), so a single test covers
  // both.
  const size_t value = FindSwitch(index) + 1;
  if (value >= CmdArgs.size()) return std::u16string(fallback);
  const std::u16string& name = CmdArgs[value];
  // A bare name stays as it is, for the caller to place; anything with a "/" is made a full path.
  return name.find(u'/') == name.npos ? name : NormalizeShellPath(name);
}

// --- Temporary files

static std::u16string tempFolder;
static HFILE tempFolderLock = InvalidFile;

std::u16string GetTempFolder() {
  constexpr std::u16string_view prefix = u"veltrano-run-";
  // Tested at each call, as the folder may be deleted while the program runs; a new one is then
  // made.
  if (!tempFolder.empty() && FolderExists(tempFolder)) return tempFolder;
  CloseFile(std::exchange(tempFolderLock, InvalidFile));  // somebody has emptied the place
  std::u16string place = PortableMode ? DataFolder() + u"Temp" : GetUserFolder(TUserFolder::Temporary);
  CreateFolderPath(place);
  AddTrailingSlash(place);
  // A run that was killed has left its folder behind, and holds it no more.
  for (const TFolderEntry& entry : ListFolder(place)) {
    const std::u16string old = place + entry.Name;
    if (!entry.Folder || !entry.Name.starts_with(prefix)) continue;
    // Getting the lock proves that no run holds the folder. It is kept during the deletion and
    // released after it.
    const HFILE lock = LockFolder(old);
    if (lock != InvalidFile) DeleteFolderTree(old);
    CloseFile(lock);
  }
  // It takes this name only when it is held: else another run could find it in between. Holding it also tells the
  // system, which tidies up old files, that these are in use.
  const std::u16string made = CreatePrivateFolder(place, u"veltrano-new-");
  tempFolderLock = LockFolder(made);
  // Both prefixes must have the same length: "veltrano-new-x7" loses 13 characters and becomes
  // "veltrano-run-x7".
  tempFolder = place + std::u16string(prefix) + ExtractFileName(made).substr(prefix.size());
  if (!MoveFileExW(made, tempFolder)) tempFolder.clear();
  if (tempFolder.empty()) throw Exception("Impossible de créer un dossier temporaire.");
  // The "/" is added to the variable too, so later calls return the same text and DeleteTempFiles
  // can compare whole folder names.
  return tempFolder += u'/';
}

static std::u16string CreateFileIn(const std::u16string& folder, std::string_view extension) {
  std::u16string path;
  const HFILE file = CreateUniqueFile(folder, u"~Vel", Utf8ToWide(extension), path);
  if (file == InvalidFile) throw EAbort();
  CloseFile(file);
  return path;
}

std::u16string MakeTempFileName(std::string_view extension) { return CreateFileIn(GetTempFolder(), extension); }

// kind is an index into the table and must be 0 to 3. Only the recovery copy, 1, goes to a folder
// that outlives this run.
std::u16string MakeTempFileNameOfKind(int kind) {
  constexpr std::string_view extensions[] = {".tmp", ".vad", ".rtf", ".bmp"};
  return CreateFileIn(kind == 1 ? GetAppFolder(RecoveryFolder) : GetTempFolder(), extensions[kind]);
}

std::u16string CreateTempFolder() {
  const std::u16string folder = CreatePrivateFolder(GetTempFolder(), u"~Vel");
  if (folder.empty()) throw EAbort();
  return folder + u"/";
}

void DeleteTempFiles() {
  if (tempFolder.empty()) return;
  const auto liesThere = [](const std::u16string& word) { return word.starts_with(tempFolder); };
  // When a word of the restart command lies in the folder, it stays, but the lock is released all
  // the same: the clean-up in GetTempFolder of a later run can then remove it.
  if (std::ranges::none_of(GetRestartCommand(), liesThere)) DeleteFolderTree(tempFolder);
  CloseFile(tempFolderLock);
  tempFolder.clear();
}

std::string MakeUniqueId() { return CreateGuid(); }

// --- Stored paths

std::u16string EncodeStoredPath(std::u16string_view path) {
  // Comes first because the user's folder may lie on the program's drive or in the home folder,
  // and "%" follows it wherever it moves.
  if (const std::u16string folder = GetAppFolder(UserFolder); path.starts_with(folder)) {
    return u"%" + std::u16string(path.substr(folder.size()));
  }
  // With the drive at "/media/usb", "/media/usb/docs/a.vad" becomes "%%/docs/a.vad". The "/" in
  // the test keeps "/media/usb2" out.
  if (PortableMode && !ExportingSettings && path.starts_with(ProgramDrive + u"/")) {
    return u"%%" + std::u16string(path.substr(ProgramDrive.size()));
  }
  const std::u16string home = ExportingSettings ? GetUserFolder(TUserFolder::Home) : u"";
  if (!home.empty() && path.starts_with(home + u'/')) return u"~" + std::u16string(path.substr(home.size()));
  return std::u16string(path);
}

std::u16string DecodeStoredPath(std::u16string_view text) {
  // Must be tested before "%", which would match these texts as well.
  if (text.starts_with(u"%%")) return ProgramDrive + std::u16string(text.substr(2));
  if (text.starts_with(u"%")) return GetAppFolder(UserFolder) + std::u16string(text.substr(1));
  if (text.starts_with(u"~/")) {  // in portable mode it would lead to the home folder of the host
    return PortableMode ? u"" : GetUserFolder(TUserFolder::Home) + std::u16string(text.substr(1));
  }
  return std::u16string(text);
}

// How much of the path belonged to the old place shows by what exists now.
std::u16string FindOnDrive(std::u16string_view path, std::u16string_view drive) {
  // Tries ever shorter ends of the path, so the longest that exists wins. For
  // "/media/old/docs/a.vad" on "/media/usb" it tries "/media/usb/media/old/docs/a.vad", then
  // "/media/usb/old/docs/a.vad", then "/media/usb/docs/a.vad".
  for (size_t start = 0; start != std::u16string::npos; start = path.find(u'/', start + 1)) {
    std::u16string moved = std::u16string(drive).append(path.substr(start));
    if (GetFileInfo(moved).Exists) return moved;
  }
  return std::u16string(path);
}

void FixPortableDrive(std::u16string& path) {
  // Relative paths and files that still exist are left alone.
  if (PortableMode && path.starts_with(u'/') && !GetFileInfo(path).Exists) path = FindOnDrive(path, ProgramDrive);
}

// --- The user's folder

// True when the content has come along, or nobody wants it to.
static bool TakeContentAlong(const std::u16string& from, const std::u16string& to) {
  // Another running instance may still be using the old folder.
  if (Host().CountRunningInstances() > 1) return false;
  // With nothing to take along, the user is not asked.
  TFolderChange mode = FolderIsEmpty(from) ? fcIgnore : fcMove;
  bool overwrite = true;
  if (mode != fcIgnore && !Host().AskUserFolderChange(mode, overwrite)) return false;
  // A target inside the old folder is refused when there is content to take: the copy would run
  // into itself.
  if (!CreateDirectoryW(to) || GetFileInfo(to).ReadOnly || (mode != fcIgnore && LiesInFolder(to, from))) {
    Host().ShowMessageBox("Impossible de créer le dossier \"" + WideToUtf8(to) + "\".", bkError, bbOk);
    RemoveDirectoryW(to);
    return false;
  }
  return mode == fcIgnore || CopyFolderTree(from, to, overwrite, mode == fcMove);
}

void CheckUserFolderChange() {
  if (PortableMode) return;
  UserDataFolder = Utf8ToWide(SysData.ReadRecord(sdUserFolder));
  const std::u16string requested = Utf8ToWide(SysData.ReadRecord(sdRequestedUserFolder));
  const bool asks = !HasCmdSwitch(swUninstall) && !HasCmdSwitch(swPrintTo);  // nobody sees a question of the latter
  // Without a question the request stays on record, and a later start can still deal with it.
  if (!asks || requested == UserDataFolder) return;
  if (TakeContentAlong(DefaultUserDataFolder(UserDataFolder), DefaultUserDataFolder(requested))) {
    UserDataFolder = requested;
  }
  // A request that was dropped is forgotten.
  SysData.WriteRecord(sdUserFolder, WideToUtf8(UserDataFolder));
  // Both records are now equal, whether the move succeeded or not, so the next start does not ask
  // again.
  SysData.WriteRecord(sdRequestedUserFolder, WideToUtf8(UserDataFolder));
  SysData.Save();
}
