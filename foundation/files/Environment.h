// Where the program and its data are: folders, portable mode, switches of the command line, temporary files.
// Folders end with "/".
#pragma once

#include <string>
#include <string_view>
#include <vector>

extern std::u16string ProgramPath, ProgramFolder;
extern std::u16string ProgramDrive;    // where the program's drive is mounted, without a "/" at the end
extern bool PortableMode;              // the program lies on a removable drive and keeps everything beside itself
extern std::u16string UserDataFolder;  // chosen by the user; empty is the default

enum TAppFolder {
  AppDataFolder,   // the system data file, caches
  RecoveryFolder,  // recovery copies: no restart of the machine empties it
  UserFolder,      // templates, favourites, address books, inserts, backups: everything a user may care for
  SpellingFolder,
};
std::u16string GetAppFolder(TAppFolder kind);                      // created when missing
std::u16string DefaultUserDataFolder(std::u16string_view folder);  // folder, or the standard place when it is empty

// --- Switches: "-p" or "-Print", in any case. "/p" only where no such file exists.

enum TCmdSwitch {
  swPrint,
  swPrintTo,
  swNoPrintDialog,
  swDontCreateNewDoc,
  swRestored,
  swMaximized,
  swDontLoadSettings,
  swDontSaveSettings,
  swFullScreen,
  swSettingsFileName,  // these three take the next argument
  swShutDown,
  swUninstall,
  swNone = 255
};
TCmdSwitch GetCmdSwitchIndex(std::u16string_view argument);
bool HasCmdSwitch(TCmdSwitch index);
// The word after the switch: a full path, unless it is a name without a folder.
std::u16string GetCmdSwitchValue(TCmdSwitch index, std::u16string_view fallback);

// --- Temporary files: in a folder of this run of the program, which only this user can enter

std::u16string GetTempFolder();
// Creates an empty file of a new name and returns its path. EAbort when that is impossible.
std::u16string MakeTempFileName(std::string_view extension);
// 0 ".tmp", 1 ".vad" (a recovery copy, in the folder for these), 2 ".rtf", 3 ".bmp"
std::u16string MakeTempFileNameOfKind(int kind);
std::u16string CreateTempFolder();
void DeleteTempFiles();  // at exit; when the program that starts then is given one of them, a later run does it

std::string MakeUniqueId();

// --- Folders

std::u16string GetCurrentDir();
void PushCurrentDir();
void PopCurrentDir();
bool FolderExists(std::u16string_view path);
bool FolderIsEmpty(std::u16string_view path);  // also when it is missing
void CreateFolderPath(std::u16string_view path);
bool IsOnRemovableDrive(std::u16string_view path);

// The form in which settings keep paths: "%" stands for the user's folder, "%%" for the program's drive in portable
// mode.
std::u16string EncodeStoredPath(std::u16string_view path);
std::u16string DecodeStoredPath(std::u16string_view text);
extern bool ExportingSettings;  // for a copy of the program that lies elsewhere: no "%%", and "~" for the home folder
// A file of a drive that was mounted elsewhere then; path itself when the drive does not have it.
std::u16string FindOnDrive(std::u16string_view path, std::u16string_view drive);
void FixPortableDrive(std::u16string& path);  // in portable mode: a missing path may lie on the program's drive now

void CheckUserFolderChange();  // at start: moves to the user folder that the options dialog asked for
