// Earlier states of documents, kept in the backup folder. A backup is named after its document and the time when that
// state was written: "Rapport 24-03-05 1407.rtf", or "Rapport 24-03-05 1407 (original).rtf" for one that is kept for
// good. Whatever else lies in the folder is never touched.
#pragma once

#include <future>
#include <string>
#include <string_view>
#include <vector>

class TDocFiles;
enum TDocFormat : uint8_t;

// LoadSaveOptions.Backup_MaxFiles and Backup_MinDiff are places in these lists.
inline constexpr int UnlimitedBackups = 0x7FFFFFFF;
inline constexpr int BackupLimits[] = {1, 2, 3, 4, 6, 10, 20, 30, 50, UnlimitedBackups};
inline constexpr int BackupMinutes[] = {1, 2, 5, 10, 15, 20, 30, 45, 60, 120, 180, 240, 300, 360, 540, 720, 1440};

enum TBackupFlag : int {
  buAtOnce = 1,         // however young the last one is
  buMoveFile = 2,       // the file that is given is not needed afterwards
  buEvenWhenOff = 4,    // whatever the options say
  buOriginal = 8,       // it holds what no later state has: at once, even when off, and only the user removes it
  buSaveAsFile = 0x10,  // the file that is given is about to be replaced, and gives the backup its name
};

// Copies the document's file, or another one in its name, into the backup folder, and removes the backups that are too
// old or too many. True also when none was due, or when the user does without one; false when it failed and the user
// gave up. Only a file that the program itself has just written may wait for the next time.
bool BackupDocumentFile(TDocFiles& doc, std::u16string_view fileName = {}, int flags = 0);
void NoteOwnSaving(const std::u16string& fileName);  // after each saving
// The same for the document as it stands in memory.
bool BackupUnsavedDocument(TDocFiles& doc, int flags = 0);

// What a run that died has left of a document becomes one of its backups. False when it must stay where it is.
bool KeepAsBackup(const std::u16string& recoveryCopy);

// For the timer: whether the document has changes that no backup holds, and whether it is time to keep them.
bool HasChangesToBackUp(const TDocFiles& doc);
bool IsBackupDue(const TDocFiles& doc);
// Only the text is gathered at once, and a thread does the rest. The answer is whether that succeeded; until then the
// changes count as kept.
std::future<bool> BeginPeriodicBackup(TDocFiles& doc);

void PruneBackups();

// --- Names

std::u16string BackupFileName(std::u16string_view documentPath, std::u16string_view sourceFile);  // without a folder
bool IsBackupStamp(std::u16string_view text);
// False, and the stamp empty, when the path is not that of a backup.
bool SplitBackupName(std::u16string_view path, std::u16string& stamp, std::u16string& name);

struct TBackup {
  std::u16string Path, Name, Stamp;
  int64_t Made;   // as TFileInfo has times
  bool Original;  // see buOriginal
};
bool IsBackup(std::u16string_view path);  // what is written there is removed some day
std::vector<TBackup> ListBackups();       // those of one name together, the oldest first
// Those of a document by that name, in whatever folder it lies, without the originals.
std::vector<TBackup> ListBackupsOf(std::u16string_view fileName, TDocFormat format);
void DeleteBackup(const TBackup& backup);
