#include "formats/files/Backups.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <tuple>

#include "formats/DocFiles.h"
#include "formats/FileFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "platform/System.h"

namespace {

constexpr std::u16string_view StampPattern = u" 00-00-00 0000", OriginalMark = u" (original)";
constexpr size_t LongestFileName = 255;  // bytes
constexpr int64_t Minute = 60'000'000'000, Day = 24 * 60 * Minute;

template <size_t Count>
int Chosen(const int (&values)[Count], int index) {
  return values[std::clamp(index, 0, static_cast<int>(Count) - 1)];
}
int Limit() { return Chosen(BackupLimits, LoadSaveOptions.Backup_MaxFiles); }
int IntervalMinutes() { return Chosen(BackupMinutes, LoadSaveOptions.Backup_MinDiff); }

int64_t CurrentTime() { return NanosecondsFromLocalTime(GetLocalTime()); }

std::u16string Stamp(int64_t time) {
  const SYSTEMTIME local = LocalTimeFromNanoseconds(time);
  char text[32];
  std::snprintf(text, sizeof text, " %.2d-%.2d-%.2d %.2d%.2d", local.wYear % 100, local.wMonth, local.wDay, local.wHour,
                local.wMinute);
  return Utf8ToWide(text);
}

bool SameName(std::u16string_view a, std::u16string_view b) { return CompareOrdinalW(a, b, true) == 0; }

// What this run of the program has written, by path, and when the state was made that it backed up last there.
struct TOwnSaving {
  TFileInfo File;
  int64_t BackedUp = 0;
};
std::map<std::u16string, TOwnSaving> ownSavings;

// Whatever else has written a file, or lies under the same name elsewhere, has no other copy.
bool IsOwnAndJustBackedUp(const std::u16string& path, const TFileInfo& file) {
  const auto saving = ownSavings.find(path);
  return saving != ownSavings.end() && file.SameAs(saving->second.File) && file.Modified >= saving->second.BackedUp &&
         file.Modified - saving->second.BackedUp < IntervalMinutes() * Minute;
}

std::u16string StampedName(std::u16string_view documentPath, const std::u16string& stamp) {
  std::u16string name = ChangeFileExt(ExtractFileName(documentPath), u"");
  const std::u16string end = stamp + ExtractFileExt(documentPath);
  if (NativePath(name + end).size() <= LongestFileName) return name + end;
  while (!name.empty() && (name.back() == u'.' || (name.back() & 0xFC00) == 0xD800 ||
                           NativePath(name + u"..." + end).size() > LongestFileName)) {
    name.pop_back();
  }
  return name + u"..." + end;
}

// No backup takes the place of another one, as that of a namesake in another folder would.
std::u16string FreePlace(const std::u16string& folder, std::u16string_view documentPath, std::u16string_view file,
                         std::u16string_view mark) {
  for (int64_t time = GetFileInfo(file).Modified;; time += Minute) {
    const std::u16string path = folder + StampedName(documentPath, Stamp(time) + std::u16string(mark));
    if (!GetFileInfo(path).Exists || FilesEqual(path, file)) return path;
  }
}

TDocFormat BackupFormat(const TDocFiles& doc) { return IsSavableFormat(doc.Format) ? doc.Format : dfRTF; }

// mrOk, or what the user answered to the failure: mrIgnore to do without, mrCancel.
TModalResult PutIntoFolder(const std::u16string& source, const std::u16string& target, int flags) {
  for (;;) {
    CreateDirectoryW(ExtractFilePath(target));
    if (flags & buMoveFile ? MoveFileExW(source, target) : CopyFileW(source, target, false)) return mrOk;
    if (flags & buQuiet) return mrCancel;
    std::string message = "Erreur lors de la création d'une copie de sauvegarde\r\r" + WideToUtf8(target) +
                          ".\r\rS'il vous plaît, veuillez vérifier que le fichier n'est pas en cours d'utilisation "
                          "dans une autre application ou qu'il y a assez d'espace libre sur le lecteur de "
                          "destination.";
    TMessageButtons buttons = bbRetry | bbCancel;
    if (flags & buSaveAsFile) {
      message +=
          "\r\rAppuyez sur \"Ignorer\" pour enregistrer sans sauvegarde : la version précédente du fichier sera "
          "perdue.";
      buttons = buttons | bbIgnore;
    }
    const TModalResult answer = Host().ShowMessageBox(message, bkError, buttons);
    if (answer != mrRetry) return answer == mrIgnore ? mrIgnore : mrCancel;
  }
}

}  // namespace

// --- Names

bool IsBackupStamp(std::u16string_view text) {
  return std::ranges::equal(text, StampPattern, [](char16_t c, char16_t wanted) {
    return wanted == u'0' ? c >= u'0' && c <= u'9' : c == wanted;
  });
}

std::u16string BackupFileName(std::u16string_view documentPath, std::u16string_view sourceFile) {
  return StampedName(documentPath, Stamp(GetFileInfo(sourceFile).Modified));
}

bool SplitBackupName(std::u16string_view path, std::u16string& stamp, std::u16string& name) {
  name = ExtractFileName(path);
  const size_t length = StampPattern.size();
  // The dots of a name without an extension stand in front of the stamp.
  for (const size_t end : {name.size() - ExtractFileExt(name).size(), name.size()}) {
    const size_t whole = length + (name.substr(0, end).ends_with(OriginalMark) ? OriginalMark.size() : 0);
    if (end < whole || !IsBackupStamp(stamp = name.substr(end - whole, length))) continue;
    name.erase(end - whole, whole);
    return true;
  }
  stamp.clear();
  return false;
}

// --- The folder

std::vector<TBackup> ListBackups() {
  std::vector<TBackup> backups;
  if (BackupFolder.empty()) return backups;
  for (const std::u16string& path : ListFiles(BackupFolder)) {
    TBackup backup{.Path = path, .Made = GetFileInfo(path).Modified};
    if (!SplitBackupName(path, backup.Stamp, backup.Name)) continue;
    backup.Original = ExtractFileName(path).size() > backup.Name.size() + backup.Stamp.size();
    backups.push_back(std::move(backup));
  }
  std::ranges::sort(backups, [](const TBackup& a, const TBackup& b) {
    const int names = CompareOrdinalW(a.Name, b.Name, true);
    return names != 0 ? names < 0 : std::tie(a.Made, a.Stamp) < std::tie(b.Made, b.Stamp);
  });
  return backups;
}

void DeleteBackup(const TBackup& backup) {
  DeleteFileW(backup.Path);
  const std::u16string folder = RemoveTrailingSlash(ExtractFilePath(backup.Path));
  if (ExtractFileName(folder) == backup.Name) RemoveDirectoryW(folder);  // when it is empty now
}

void PruneBackups() {
  std::vector<TBackup> backups = ListBackups();
  std::erase_if(backups, [](const TBackup& backup) { return backup.Original; });
  const bool byAge = LoadSaveOptions.Flags & lfRemoveOldBackups;
  const int64_t oldest = CurrentTime() - LoadSaveOptions.Backup_AutoRemoveAfter * Day;
  int later = 0;  // of the same name
  for (auto backup = backups.rbegin(); backup != backups.rend(); ++backup) {
    later = backup != backups.rbegin() && SameName(backup->Name, backup[-1].Name) ? later + 1 : 0;
    if (later >= Limit() || (byAge && backup->Made < oldest)) DeleteBackup(*backup);
  }
}

// --- Making one

bool BackupDocumentFile(TDocFiles& doc, std::u16string_view fileName, int flags) {
  if (flags & buOriginal) flags |= buAtOnce | buEvenWhenOff;
  if (BackupFolder.empty() || !(LoadSaveOptions.Flags & lfBackups || flags & buEvenWhenOff)) return true;
  const std::u16string source(fileName.empty() ? doc.FileName : fileName);
  const TFileInfo file = GetFileInfo(source);
  if (!file.Exists) return true;
  std::u16string named = flags & buSaveAsFile ? source : doc.FileName;
  if (named != source && BackupFormat(doc) != doc.Format) named = ChangeFileExt(named, u".rtf");

  if (!(flags & buAtOnce) && IsOwnAndJustBackedUp(source, file)) return true;
  std::u16string stamp, name, target = BackupFolder;
  SplitBackupName(BackupFileName(named, source), stamp, name);
  AddTrailingSlash(target);
  if (LoadSaveOptions.Flags & lfBackupFolders && Limit() > 1) target += name + u"/";
  target = FreePlace(target, named, source, flags & buOriginal ? OriginalMark : u"");
  if (const TModalResult result = PutIntoFolder(source, target, flags); result != mrOk) return result == mrIgnore;
  if (!(flags & buMoveFile)) ownSavings[source].BackedUp = file.Modified;
  // A backup ages from now on, however old the state is that it keeps.
  SetFileModified(target, CurrentTime());
  doc.LastBackupTime = Now();
  PruneBackups();  // only now: one that failed costs none of the others
  return true;
}

void NoteOwnSaving(const std::u16string& fileName) { ownSavings[fileName].File = GetFileInfo(fileName); }

bool BackupUnsavedDocument(TDocFiles& doc, int flags) {
  const TFlagScope writing(doc, {sfWritingBackup});
  std::u16string file;
  bool done = false;
  try {
    file = MakeTempFileNameOfKind(0);
    TDocSavingOptions options = doc.FileOptions(BackupFormat(doc));
    if (options.Codec >= tcWindows1250) options.Codec = tcUtf8WithBom;  // nobody is asked about what that one lacks
    if (flags & buQuiet) {
      SaveFileBytes(file, doc.WriteDocument(options));
    } else {
      doc.SaveCopyToFile(file, options);
    }
    done = BackupDocumentFile(doc, file, flags | buAtOnce | buMoveFile);
  } catch (const EAbort&) {
  }
  if (!file.empty()) DeleteFileW(file);
  if (done) doc.BackupStep = doc.UndoIndex;
  return done;
}

bool HasChangesToBackUp(const TDocFiles& doc) {
  return LoadSaveOptions.Flags & lfBackups && doc.Modified && doc.BackupStep != doc.UndoIndex;
}

bool IsBackupDue(const TDocFiles& doc) {
  constexpr double minutesPerDay = 24 * 60;
  return HasChangesToBackUp(doc) && !doc.StateFlags[sfSaving] &&
         std::abs(Now() - doc.LastBackupTime) * minutesPerDay >= IntervalMinutes();
}

bool WritePeriodicBackup(TDocFiles& doc) {
  // The file as it was opened comes first: it is the state that the user may want back.
  const bool done = (!doc.File || BackupDocumentFile(doc, {}, buQuiet)) && BackupUnsavedDocument(doc, buQuiet);
  doc.LastBackupTime = Now();
  return done;
}
