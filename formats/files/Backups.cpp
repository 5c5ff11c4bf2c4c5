/*
 * Keeps stamped copies of documents in the backup folder: it decides whether one is due, names it,
 * puts it there and thins out the old ones. PlanBackup reads the document and the options and
 * yields a TPlan; CarryOut then works from that plan alone, so the periodic backup can run it on
 * another thread. StampedName builds the names and SplitBackupName takes them apart again, which
 * is how listing, pruning and deleting know whose backup a file is. folderLock covers the choice
 * of names and ownSavings; it is not recursive, so code that runs under it must not take it again.
 */
#include "formats/files/Backups.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <mutex>
#include <optional>
#include <tuple>

#include "document/model/StateFlags.h"
#include "formats/DocFiles.h"
#include "formats/FileFormats.h"
#include "formats/files/FileReplacement.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/FileOptions.h"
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
  // An index outside the table picks the nearest end, so -1 gives the first value.
  return values[std::clamp(index, 0, static_cast<int>(Count) - 1)];
}
int IntervalMinutes() { return Chosen(BackupMinutes, LoadSaveOptions.Backup_MinDiff); }

int64_t CurrentTime() { return NanosecondsFromLocalTime(GetLocalTime()); }

// Must keep to the shape of StampPattern, or SplitBackupName no longer finds it: 1 May 2024, 9:30
// gives " 24-05-01 0930".
std::u16string Stamp(int64_t time) {
  const SYSTEMTIME local = LocalTimeFromNanoseconds(time);
  char text[32];
  std::snprintf(text, sizeof text, " %.2d-%.2d-%.2d %.2d%.2d", local.wYear % 100, local.wMonth, local.wDay, local.wHour,
                local.wMinute);
  return Utf8ToWide(text);
}

// The options of the moment when it was made, for any thread.
struct TRules {
  std::u16string Folder = BackupFolder;
  int Limit = Chosen(BackupLimits, LoadSaveOptions.Backup_MaxFiles);
  // With a limit of 1 each folder would hold a single file, so the backups then lie side by side.
  bool FolderForEach = LoadSaveOptions.Flags & lfBackupFolders && Limit > 1;
  int64_t Oldest = LoadSaveOptions.Flags & lfRemoveOldBackups
                       ? CurrentTime() - LoadSaveOptions.Backup_AutoRemoveAfter * Day
                       : INT64_MIN;
};

bool SameName(std::u16string_view a, std::u16string_view b) { return CompareOrdinalW(a, b, true) == 0; }

std::mutex folderLock;  // names are chosen, and backups removed, by one thread at a time

// What this run of the program has written, by path, and when the state was made that it backed up last there.
struct TOwnSaving {
  TFileInfo File;
  int64_t BackedUp = 0;
};
std::map<std::u16string, TOwnSaving> ownSavings;  // under the same lock

// Whatever else has written a file, or lies under the same name elsewhere, has no other copy.
bool IsOwnAndJustBackedUp(const std::u16string& path, const TFileInfo& file) {
  const std::lock_guard lock(folderLock);
  const auto saving = ownSavings.find(path);
  // BackedUp is the modification time of the state last copied, not the moment of copying. With an
  // interval of 10 minutes and a state of 12:00 backed up, a file saved at 12:07 is passed over
  // and one saved at 12:10 is due.
  return saving != ownSavings.end() && file.SameAs(saving->second.File) && file.Modified >= saving->second.BackedUp &&
         file.Modified - saving->second.BackedUp < IntervalMinutes() * Minute;
}

std::u16string StampedName(std::u16string_view documentPath, const std::u16string& stamp) {
  std::u16string name = ChangeFileExt(ExtractFileName(documentPath), u"");
  const std::u16string end = stamp + ExtractFileExt(documentPath);
  // The stamp goes before the extension: "Letter.rtf" becomes "Letter 24-05-01 0930.rtf".
  if (NativePath(name + end).size() <= LongestFileName) return name + end;
  // Besides what is too long, this drops dots that would run into the "..." and a high surrogate
  // that has lost its other half. The length is measured on the native path, since the limit is in
  // bytes and not in UTF-16 units.
  while (!name.empty() && (name.back() == u'.' || (name.back() & 0xFC00) == 0xD800 ||
                           NativePath(name + u"..." + end).size() > LongestFileName)) {
    name.pop_back();
  }
  return name + u"..." + end;
}

// No backup takes the place of another one, as that of a namesake in another folder would.
std::u16string FreePlace(const std::u16string& folder, std::u16string_view documentPath, std::u16string_view file,
                         std::u16string_view mark) {
  // A name taken by a file with other contents moves the stamp on by a minute, from 0930 to 0931,
  // so a stamp can be later than the state it names. An equal file gives its place away, and no
  // second copy of the same contents arises.
  for (int64_t time = GetFileInfo(file).Modified;; time += Minute) {
    const std::u16string path = folder + StampedName(documentPath, Stamp(time) + std::u16string(mark));
    if (!GetFileInfo(path).Exists || FilesEqual(path, file)) return path;
  }
}

TDocFormat BackupFormat(TDocFormat format) { return IsSavableFormat(format) ? format : dfRTF; }

TDocSavingOptions BackupOptions(const TDocFiles& doc) {
  TDocSavingOptions options = doc.FileOptions(BackupFormat(doc.Format));
  if (options.Codec >= tcWindows1250) options.Codec = tcUtf8WithBom;  // nobody is asked about what that one lacks
  return options;
}

std::vector<TBackup> FindBackups(const std::u16string& folder) {
  std::vector<TBackup> backups;
  if (folder.empty()) return backups;
  for (const std::u16string& path : ListFiles(folder)) {
    TBackup backup{.Path = path, .Made = GetFileInfo(path).Modified};
    if (!SplitBackupName(path, backup.Stamp, backup.Name)) continue;
    // Name has lost both the stamp and the mark, so whatever the file name has beyond these two
    // lengths is the mark.
    backup.Original = ExtractFileName(path).size() > backup.Name.size() + backup.Stamp.size();
    backups.push_back(std::move(backup));
  }
  // Prune relies on this order: backups of one name are neighbours whatever their case, the oldest
  // first.
  std::ranges::sort(backups, [](const TBackup& a, const TBackup& b) {
    const int names = CompareOrdinalW(a.Name, b.Name, true);
    return names != 0 ? names < 0 : std::tie(a.Made, a.Stamp) < std::tie(b.Made, b.Stamp);
  });
  return backups;
}

// The caller holds folderLock.
void Prune(const TRules& rules) {
  std::vector<TBackup> backups = FindBackups(rules.Folder);
  std::erase_if(backups, [](const TBackup& backup) { return backup.Original; });
  int later = 0;  // of the same name
  for (auto backup = backups.rbegin(); backup != backups.rend(); ++backup) {
    // Going backwards, backup[-1] is the next newer one. With a limit of 3 the newest of a name
    // get 0, 1 and 2 and stay, while the fourth gets 3 and goes. Age counts on its own, even for
    // the newest.
    later = backup != backups.rbegin() && SameName(backup->Name, backup[-1].Name) ? later + 1 : 0;
    const bool surplus = later >= rules.Limit || backup->Made < rules.Oldest;
    if (surplus && !IsFileHeld(backup->Path)) DeleteBackup(*backup);  // an open one may be the last copy of its text
  }
}

// A backup that is due. Any thread can make it.
struct TPlan {
  std::u16string Source, Document;  // which is copied, and which gives it its name
  // A view is enough on another thread, as it points to constants and not to a string of the
  // caller.
  std::u16string_view Mark;
  bool MoveSource;
  TRules Rules;

  // On failure the answer is where it should have gone, else nothing.
  std::u16string CarryOut() const {
    const std::lock_guard lock(folderLock);
    const int64_t written = GetFileInfo(Source).Modified;
    std::u16string stamp, name;
    // The folder gets the name that SplitBackupName will later read from the backup, shortened if
    // need be, because DeleteBackup recognises the folder by that equality.
    SplitBackupName(BackupFileName(Document, Source), stamp, name);
    std::u16string target = Rules.Folder;
    AddTrailingSlash(target);
    if (Rules.FolderForEach) target += name + u"/";
    target = FreePlace(target, Document, Source, Mark);
    CreateDirectoryW(ExtractFilePath(target));
    if (!(MoveSource ? MoveFileExW(Source, target) : CopyFileW(Source, target, false))) return target;
    // A moved source is a temporary file or a recovery copy, whose path needs no interval.
    if (!MoveSource) ownSavings[Source].BackedUp = written;
    // A backup ages from now on, however old the state is that it keeps.
    SetFileModified(target, CurrentTime());
    Prune(Rules);  // only now: one that failed costs none of the others
    return {};
  }
};

// The backups of a readable copy would still tell the secret when the copy is gone.
bool IsReadableCopyOfSecret(const std::u16string& path) {
  // "Plan.rtf" beside an existing "Plan.cod" counts as such a copy; a .cod file itself doesn't,
  // since its path stays the same here.
  const std::u16string beside = ChangeFileExt(path, u".cod");
  const auto known = ReadableCopyList.find(path);
  return (beside != path && GetFileInfo(beside).Exists) ||
         (known != ReadableCopyList.end() && GetFileInfo(known->second).Exists);
}

// None when none is due.
std::optional<TPlan> PlanBackup(const TDocFiles& doc, std::u16string_view fileName, int flags) {
  if (flags & buOriginal) flags |= buAtOnce | buEvenWhenOff;
  if (BackupFolder.empty() || !(LoadSaveOptions.Flags & lfBackups || flags & buEvenWhenOff)) return std::nullopt;
  const std::u16string source(fileName.empty() ? doc.FileName : fileName);
  const TFileInfo file = GetFileInfo(source);
  if (!file.Exists || (!(flags & buAtOnce) && IsOwnAndJustBackedUp(source, file))) return std::nullopt;
  // A source to be moved has a temporary name that tells nothing, so the document's own name is
  // asked about.
  if (!(flags & buEvenWhenOff) && IsReadableCopyOfSecret(flags & buMoveFile ? doc.FileName : source))
    return std::nullopt;
  // Saving over some other file backs up that file, so it keeps its own name; otherwise the
  // document gives the name, even to a temporary source.
  std::u16string named = flags & buSaveAsFile ? source : doc.FileName;
  // What is written anew from a format that can't be saved is RTF and needs that ending. The
  // document's own file is copied as it is and keeps its ending.
  if (named != source && BackupFormat(doc.Format) != doc.Format) named = ChangeDocumentEnding(named, u".rtf");
  // The empty braces read the options now, on the calling thread, and not when the plan is carried
  // out.
  return TPlan{source, named, flags & buOriginal ? OriginalMark : u"", (flags & buMoveFile) != 0, {}};
}

// mrRetry, mrIgnore to do without, or mrCancel.
TModalResult AskAboutFailure(const std::u16string& target, bool mayIgnore) {
  std::string message = "Erreur lors de la création d'une copie de sauvegarde\r\r" + WideToUtf8(target) +
                        ".\r\rS'il vous plaît, veuillez vérifier que le fichier n'est pas en cours d'utilisation "
                        "dans une autre application ou qu'il y a assez d'espace libre sur le lecteur de "
                        "destination.";
  TMessageButtons buttons = bbRetry | bbCancel;
  if (mayIgnore) {
    message +=
        "\r\rAppuyez sur \"Ignorer\" pour enregistrer sans sauvegarde : la version précédente du fichier sera "
        "perdue.";
    buttons = buttons | bbIgnore;
  }
  return Host().ShowMessageBox(message, bkError, buttons);
}

}  // namespace

// --- Names

bool IsBackupStamp(std::u16string_view text) {
  // Only the shape is checked, length included: " 99-99-99 9999" passes too.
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
  // The dots of a name without an extension stand in front of the stamp; they didn't always.
  for (const size_t end : {std::min(name.rfind(u'.'), name.size()), name.size()}) {
    const size_t whole = length + (name.substr(0, end).ends_with(OriginalMark) ? OriginalMark.size() : 0);
    if (end < whole || !IsBackupStamp(stamp = name.substr(end - whole, length))) continue;
    name.erase(end - whole, whole);
    return true;
  }
  stamp.clear();
  return false;
}

// --- The folder

bool IsBackup(std::u16string_view path) {
  std::u16string stamp, name;
  return !BackupFolder.empty() && LiesInFolder(path, BackupFolder) && SplitBackupName(path, stamp, name);
}

std::vector<TBackup> ListBackups() { return FindBackups(BackupFolder); }

std::vector<TBackup> ListBackupsOf(std::u16string_view fileName, TDocFormat format) {
  const auto nameOf = [](std::u16string_view path) {
    std::u16string stamp, name;
    // Building a backup name and splitting it again shortens a long name just as its backups were
    // shortened; the stamp is thrown away.
    SplitBackupName(BackupFileName(path, path), stamp, name);
    return name;
  };
  const std::u16string ofFile = nameOf(fileName);
  // Where the format can't be saved, copies of the file keep its ending but those of changes end
  // in .rtf, so both names are looked for. They come as two groups, not merged by time.
  const std::u16string ofChanges =
      BackupFormat(format) == format ? ofFile : nameOf(ChangeDocumentEnding(fileName, u".rtf"));
  std::vector<TBackup> backups = ListBackups();
  std::erase_if(backups, [&](const TBackup& backup) {
    return backup.Original || !(SameName(backup.Name, ofFile) || SameName(backup.Name, ofChanges));
  });
  return backups;
}

void DeleteBackup(const TBackup& backup) {
  DeleteFileW(backup.Path);
  const std::u16string folder = RemoveTrailingSlash(ExtractFilePath(backup.Path));
  // The comparison tells a folder made for one document from the common backup folder.
  if (ExtractFileName(folder) == backup.Name) RemoveDirectoryW(folder);  // when it is empty now
}

void PruneBackups() {
  const std::lock_guard lock(folderLock);
  Prune({});
}

// --- Making one

bool BackupDocumentFile(TDocFiles& doc, std::u16string_view fileName, int flags) {
  const std::optional<TPlan> plan = PlanBackup(doc, fileName, flags);
  // True means that the caller may go on: nothing was due, the backup was made, or the user chose
  // to do without.
  if (!plan) return true;
  // Each retry carries out the same plan but looks for a free name again.
  for (std::u16string target; !(target = plan->CarryOut()).empty();) {
    const TModalResult answer = AskAboutFailure(target, flags & buSaveAsFile);
    if (answer != mrRetry) return answer == mrIgnore;
  }
  doc.LastBackupTime = Now();
  return true;
}

void NoteOwnSaving(const std::u16string& fileName) {
  const std::lock_guard lock(folderLock);
  // To be called after the file is written, as its present state is what later counts as our own.
  // BackedUp stays as it was.
  ownSavings[fileName].File = GetFileInfo(fileName);
}

bool BackupUnsavedDocument(TDocFiles& doc, int flags) {
  const TFlagScope writing(doc, {sfWritingBackup});
  std::u16string file;
  bool done = false;
  try {
    file = MakeTempFileNameOfKind(0);
    doc.SaveCopyToFile(file, BackupOptions(doc));
    done = BackupDocumentFile(doc, file, flags | buAtOnce | buMoveFile);
  } catch (const EAbort&) {
  }
  if (!file.empty()) DeleteFileW(file);
  // Until UndoIndex changes, HasChangesToBackUp now says no.
  if (done) doc.BackupStep = doc.UndoIndex;
  return done;
}

bool KeepAsBackup(const std::u16string& recoveryCopy) {
  if (BackupFolder.empty() || !(LoadSaveOptions.Flags & lfBackups)) return true;  // the user does without
  // The contents decide the ending.
  const std::u16string_view ending = DetectFormat(LoadFileBytes(recoveryCopy)) == dfCOD ? u".cod" : u".rtf";
  const std::u16string document = ChangeDocumentEnding(DocumentOfRecoveryCopy(recoveryCopy), ending);
  return TPlan{recoveryCopy, document, u"", true, {}}.CarryOut().empty();
}

bool HasChangesToBackUp(const TDocFiles& doc) {
  return LoadSaveOptions.Flags & lfBackups && doc.Modified && doc.BackupStep != doc.UndoIndex;
}

bool IsBackupDue(const TDocFiles& doc) {
  constexpr double minutesPerDay = 24 * 60;
  // Now() counts in days, so 0.01 is 14.4 minutes. Without the absolute value, a clock set back
  // would put off the next backup until it had caught up.
  return HasChangesToBackUp(doc) && !doc.StateFlags[sfSaving] &&
         std::abs(Now() - doc.LastBackupTime) * minutesPerDay >= IntervalMinutes();
}

std::future<bool> BeginPeriodicBackup(TDocFiles& doc) {
  const TFlagScope writing(doc, {sfWritingBackup});
  // All that reads the document happens before the thread starts, which gets only copies; the user
  // can go on editing meanwhile.
  std::string bytes = doc.WriteDocument(BackupOptions(doc));
  doc.LastBackupTime = Now();
  const std::u16string file = MakeTempFileNameOfKind(0);
  // The file as it was opened comes first: it is the state that the user may want back.
  const std::optional<TPlan> opened = doc.File ? PlanBackup(doc, {}, 0) : std::nullopt;
  const std::optional<TPlan> changed = PlanBackup(doc, file, buAtOnce | buMoveFile);
  doc.BackupStep = doc.UndoIndex;
  // The future of std::async waits in its destructor, so a caller that drops it blocks until the
  // backup is finished.
  return std::async(std::launch::async, [=, bytes = std::move(bytes)] {
    const auto isDone = [](const std::optional<TPlan>& plan) { return !plan || plan->CarryOut().empty(); };
    bool done = false;
    try {
      SaveFileBytes(file, bytes);
      // A plan that is absent counts as done, but if the opened file can't be backed up the
      // changes aren't tried. Nobody is asked here; a failure only makes the answer false.
      done = isDone(opened) && isDone(changed);
    } catch (const std::exception&) {
    }
    DeleteFileW(file);  // unless it was moved
    return done;
  });
}
