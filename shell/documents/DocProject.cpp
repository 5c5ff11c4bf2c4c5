/*
 * Opens, writes and keeps up to date the text file that lists a group of documents. It shares
 * three pieces of state: the path of the current project, what is remembered of its file, and the
 * dispatcher's Missing list of documents that are listed but not open. Reading turns lines into
 * paths, looks for files that have moved and hands the paths to the dispatcher. Writing goes the
 * other way, and first takes in what others have added to the file. The path has to be set before
 * the file is remembered, because relative lines are resolved against it.
 */
#include "shell/documents/DocProject.h"

#include <algorithm>
#include <optional>
#include <set>

#include "document/model/StateFlags.h"
#include "formats/files/FileReplacement.h"
#include "foundation/containers/Strings.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/files/LinkedFile.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/FileChanges.h"
#include "shell/window/MainForm.h"

namespace {

std::u16string projectFile;
// True while OpenProject opens its entries. Since OpenFile takes projects too, a listed project
// comes back to OpenProject, which then refuses it, and its line ends among the missing.
bool opening = false;

// The current project's file as it was last read or written here. A stick is used at several machines, and each may
// have changed the file meanwhile.
struct TKnownFile {
  // Compared with the file before saving, to notice that someone else has written it.
  std::string Bytes;
  // Normalized paths of what the file listed, whether or not it could be opened. It tells a
  // document that was closed here from one that others have added.
  std::set<std::u16string> Documents;
  uint64_t Device = 0;  // where its folder lies
} known;

bool IsText(std::string_view bytes) {
  // The cast matters where char is signed: the bytes of accented letters would be negative there,
  // and so below 32. A tab is refused like other control characters, and an empty file passes.
  return std::none_of(bytes.begin(), bytes.end(),
                      [](char c) { return static_cast<unsigned char>(c) < 32 && c != '\r' && c != '\n'; });
}

bool ReadProject(const std::u16string& name, std::string& bytes) {
  TFileStream file(name, OpenForRead | ShareDenyNone);
  // A folder can be opened for reading on some systems, so a handle alone doesn't prove that there
  // is a file.
  const bool open = file.IsOpen() && !GetFileInfo(name).Folder;
  if (open) {
    bytes.resize(static_cast<size_t>(file.GetSize()));
    // A short read counts as a failure, so half a list is never taken for the project.
    if (file.Read(bytes.data(), std::ssize(bytes)) == std::ssize(bytes)) return true;
  }
  const std::string what = open ? "Erreur lors de la lecture du fichier" : "Impossible d'ouvrir le fichier";
  Host().ShowMessageBox(what + " \"" + WideToUtf8(name) + "\".", bkError, bbOk);
  return false;
}

// One line of the file, as a full path. With the folder "/home/a/", the line "*notes.rtf" gives
// "/home/a/notes.rtf" and Active. The folder goes in front as it is, so it has to end with a
// slash. An empty line gives an empty path.
TProjectEntry ReadLine(std::u16string_view line, std::u16string_view folder) {
  const bool active = line.starts_with(u'*');
  std::u16string path = DecodeStoredPath(line.substr(active));
  if (!path.empty() && !path.starts_with(u'/')) path.insert(0, folder);
  return {path, active};
}

// A document beside the project has no folder in its line, so that both can move, and a copy of both is one.
std::u16string MakeLine(const std::u16string& document, std::u16string_view project) {
  // A bare name that begins with an asterisk would lose it in ReadLine, which takes it for the
  // mark of the active document; such names are stored encoded, with their folder.
  const std::u16string name = ExtractFileName(document);
  const bool beside = ExtractFilePath(document) == ExtractFilePath(project);
  return beside && !name.starts_with(u'*') && !name.starts_with(u'%') ? name : EncodeStoredPath(document);
}

// Leaves out what could not be found again next time: documents without a file, the clip notes,
// and recovered ones whose file is gone.
bool CanBeListed(const TDoc& doc) {
  const TStateFlags& flags = doc.StateFlags;
  const bool lost = flags[sfRecovered] && !GetFileInfo(doc.FileName).Exists;
  return !flags[sfUntitled] && !flags[sfClipNotesDoc] && !lost;
}

// Nothing when there is nothing to say: an old list stays when its documents were only closed.
std::optional<TStringList> ListForProject(std::u16string_view fileName, const TList<TDoc*>& docs,
                                          const std::vector<std::u16string>& others) {
  TStringList lines;
  for (const TDoc* doc : docs) {
    if (CanBeListed(*doc)) lines.AddW((doc == ActiveDocument() ? u"*" : u"") + MakeLine(doc->FileName, fileName));
  }
  TStringList stored;
  stored.LoadFromFile(fileName);
  // Tested before the others are added, so missing documents alone don't cause an old list to be
  // rewritten.
  if (lines.Count() == 0 && stored.Count() > 0) return {};
  for (const std::u16string& path : others) {
    // One that was missing and has been opened since is already in the list above.
    if (!DocDispatcher().Find(path)) lines.AddW(MakeLine(path, fileName));
  }
  const auto names = [&](const TStringList& list) {
    std::vector<TProjectEntry> entries;
    for (int i = 0; i < list.Count(); i++) entries.push_back(ReadLine(list[i], ExtractFilePath(fileName)));
    return entries;
  };
  // The entries are compared rather than the text, so the same document written in another way is
  // no reason to write. A file that doesn't exist is written even when both lists are empty.
  if (names(stored) == names(lines) && GetFileInfo(fileName).Exists) return {};  // its date stays
  return lines;
}

std::vector<TProjectEntry> ListCurrentEntries(std::string_view bytes) {
  return ListProjectEntries(bytes, ExtractFilePath(projectFile), GetDriveInfo(projectFile).Root);
}

void RememberFile(const std::string& bytes) {
  // The real path is used so that a link to the project leads to the disk that holds it.
  known = {bytes, {}, GetFileInfo(ExtractFilePath(RealPath(projectFile))).Device};
  for (const TProjectEntry& entry : ListCurrentEntries(bytes)) known.Documents.insert(NormalizeShellPath(entry.Path));
}

// Whether documents have joined or left the project here. Their order, and which is active, are not worth a question.
bool IsProjectChanged() {
  // Example: the file lists a and b, a is open and b is missing. The sets are equal, so nothing
  // has changed. Opening c, or closing a while c is open, makes them differ.
  std::set<std::u16string> documents;
  for (const TDoc* doc : DocDispatcher().Docs) {
    if (CanBeListed(*doc)) documents.insert(doc->FileName);
  }
  if (documents.empty()) return false;  // they were only closed
  for (const std::u16string& path : DocDispatcher().Missing) documents.insert(NormalizeShellPath(path));
  return documents != known.Documents;
}

// What others have added to the file stays in it, like a document that couldn't be opened.
void KeepEntriesOfOthers(std::string_view bytes) {
  std::vector<std::u16string>& missing = DocDispatcher().Missing;
  for (const TProjectEntry& entry : ListCurrentEntries(bytes)) {
    // Example: the file listed a and b, and b was closed here. If it now lists a, b and c, only c
    // is kept; b is known, so its closing stands.
    const bool closedHere = known.Documents.contains(NormalizeShellPath(entry.Path));
    if (closedHere || DocDispatcher().Find(entry.Path) || std::ranges::count(missing, entry.Path)) continue;
    missing.push_back(entry.Path);
  }
}

bool TryToWrite(const TStringList& lines, std::u16string_view fileName) {
  try {
    lines.SaveToFile(fileName);
  } catch (const EAbort&) {
    return false;
  }
  // Read back from the disk, so that the next save doesn't take our own writing for someone
  // else's.
  if (fileName == projectFile) RememberFile(LoadFileBytes(fileName));
  return true;
}

bool WriteLines(const TStringList& lines, std::u16string_view fileName) {
  while (!TryToWrite(lines, fileName)) {
    const std::string message =
        "Erreur lors de l'écriture du fichier " + Quoted(fileName) + "." + ReasonOfWriteError(fileName);
    if (Host().ShowMessageBox(message, bkError, bbRetry | bbCancel) != mrRetry) return false;
  }
  return true;
}

// A stick is not always mounted at the same place. When documents are missing, and the project's own drive has all of
// them, those are meant; else each that is missing may have moved together with the project.
void FindMovedEntries(std::vector<TProjectEntry>& entries, std::u16string_view folder, std::u16string_view drive) {
  const auto exists = [](const TProjectEntry& entry) { return GetFileInfo(entry.Path).Exists; };
  if (std::ranges::all_of(entries, exists)) return;
  std::vector<TProjectEntry> moved = entries;
  // Without a drive the paths stay as they are, the test below fails again, and the entries are
  // looked for one by one.
  for (TProjectEntry& entry : moved) entry.Path = drive.empty() ? entry.Path : FindOnDrive(entry.Path, drive);
  if (std::ranges::all_of(moved, exists)) {
    entries = std::move(moved);
    return;
  }
  for (TProjectEntry& entry : entries) entry.Path = FindMovedFile(entry.Path, folder, drive);
}

}  // namespace

std::vector<TProjectEntry> ListProjectEntries(std::string_view bytes, std::u16string_view folder,
                                              std::u16string_view drive) {
  TStringList lines;
  lines.LoadFromBytes(bytes);
  std::vector<TProjectEntry> entries;
  for (int i = 0; i < lines.Count(); i++) {
    TProjectEntry entry = ReadLine(lines[i], folder);
    if (!entry.Path.empty()) entries.push_back(std::move(entry));
  }
  FindMovedEntries(entries, folder, drive);
  return entries;
}

bool IsProjectFile(std::u16string_view fileName) { return LowerCaseW(ExtractFileExt(fileName)) == u".vdpr"; }
std::u16string GetProjectFile() { return projectFile; }
void SetProjectFile(std::u16string_view fileName) {
  // Must come before the path changes, since it asks whether there was a project until now.
  if (projectFile.empty() || fileName.empty()) DocDispatcher().Missing.clear();  // else it has only another name
  if (fileName != projectFile) {
    projectFile = fileName;
    RememberFile(LoadFileBytes(fileName));
  }
  MainForm().UpdateCaption();
}

bool OpenProject(std::u16string_view fileName, int flags) {
  TDocDispatcher& documents = DocDispatcher();
  const std::u16string name = NormalizeShellPath(fileName);
  const bool atStart = flags & odAtStart;
  const auto recovered = [](const TDoc* doc) { return doc->StateFlags[sfRecovered]; };
  // The current project isn't opened again over itself.
  if (opening || name == projectFile) return false;
  // At the start nothing may be closed or asked, so a project is opened only when there is none
  // yet and the open documents are all recovered ones.
  if (atStart && !(projectFile.empty() && std::ranges::all_of(documents.Docs, recovered))) return false;
  std::string bytes;
  if (!ReadProject(name, bytes)) return false;
  if (!IsText(bytes)) {
    Host().ShowMessageBox("Le fichier \"" + WideToUtf8(name) + "\" n'est pas un projet de documents.", bkError, bbOk);
    return false;
  }
  if (!atStart) {
    // The file has been read and checked by now, so a bad one costs the user nothing. The old
    // project is saved while its documents are still open, because its list is made from them.
    if (!documents.MayCloseAll() || !SaveCurrentProject()) return false;
    // A copy, since closing a document takes it out of the dispatcher's list.
    const TList<TDoc*> before = documents.Docs;
    for (TDoc* doc : before) {
      if (!doc->StateFlags[sfClipNotesDoc]) documents.Unregister(*doc);
    }
  }

  TDoc* active = nullptr;
  std::vector<std::u16string> missing;
  {
    const TValueScope scope(opening, true);
    int number = 0;
    for (const TProjectEntry& entry : ListProjectEntries(bytes, ExtractFilePath(name), GetDriveInfo(name).Root)) {
      // The order counts: entry 101 and those after it, or the rest once the program is closing,
      // are not even tried. They become missing, and so stay in the project.
      if (++number > TDocDispatcher::MaxDocuments || Host().IsClosing() || !documents.OpenFile(entry.Path, flags)) {
        missing.push_back(entry.Path);
      } else if (entry.Active) {
        active = documents.Find(entry.Path);
      }
    }
  }
  // A start that opened nothing leaves no project current. Later on, a project becomes current
  // even if all its documents are missing.
  if (atStart && documents.Docs.IsEmpty()) return false;
  SetProjectFile(name);
  // SetProjectFile has remembered the file as it is now. The bytes read at the beginning replace
  // that, so a change made by others during the opening is noticed when saving.
  RememberFile(bytes);
  // Only after SetProjectFile, which may clear the list.
  documents.Missing = std::move(missing);
  if (active) documents.Activate(*active);
  return true;
}

bool SaveProject(std::u16string_view fileName, const TList<TDoc*>& docs, const std::vector<std::u16string>& others) {
  const std::optional<TStringList> lines = ListForProject(fileName, docs, others);
  return !lines || WriteLines(*lines, fileName);
}

bool CreateProject(std::u16string_view fileName) {
  // Written first, so that a failure leaves the former project current.
  if (!WriteLines({}, fileName)) return false;
  SetProjectFile(fileName);
  return true;
}

bool SaveCurrentProject() {
  while (!projectFile.empty()) {
    // Asked before KeepEntriesOfOthers, whose additions to Missing would look like a change made
    // here.
    const bool changed = IsProjectChanged();
    std::string reason = DiskGoneText;
    if (!IsDiskGone(projectFile, known.Device)) {
      const std::string bytes = LoadFileBytes(projectFile);
      if (bytes != known.Bytes && IsText(bytes) && !ListCurrentEntries(bytes).empty()) {
        // Nobody has opened or closed anything here, so the version of the others stays untouched.
        if (!changed) return true;
        KeepEntriesOfOthers(bytes);
      }
      const auto lines = ListForProject(projectFile, DocDispatcher().Docs, DocDispatcher().Missing);
      if (!lines || TryToWrite(*lines, projectFile)) return true;
      reason = ReasonOfWriteError(projectFile);
    }
    // Only the order or the active document would be lost, which is not worth a message.
    if (!changed) return true;
    const std::string message = "Impossible d'enregistrer le projet de documents " + Quoted(projectFile) + "." +
                                reason + "\r\rAppuyez sur \"Ignorer\" pour continuer sans l'enregistrer.";
    const TModalResult answer = Host().ShowMessageBox(message, bkError, bbRetry | bbIgnore | bbCancel);
    // Ignoring counts as success and lets the caller go on; cancelling stops it. A retry starts
    // again from the disk, which may be back or hold another version by then.
    if (answer != mrRetry) return answer == mrIgnore;
  }
  return true;
}

bool SaveCurrentProjectAs(std::u16string_view fileName) {
  // Another name only gets a copy of the list; the current project stays the same.
  return fileName == projectFile ? SaveCurrentProject()
                                 : SaveProject(fileName, DocDispatcher().Docs, DocDispatcher().Missing);
}
// Compares with what is remembered, without reading the file. True also when no document that
// could be listed is open.
bool IsProjectSaved() { return !IsProjectChanged(); }

void DocumentDeleted(std::u16string_view fileName) {
  TStringList lines;
  if (!projectFile.empty()) {
    const std::string bytes = LoadFileBytes(projectFile);
    // Writing below makes the new text the known one. Entries added by others would then pass for
    // documents closed here and be dropped at the next save, so they are taken over first.
    if (bytes != known.Bytes) KeepEntriesOfOthers(bytes);
    lines.LoadFromBytes(bytes);
  }
  // After the step above, which may just have added this very document.
  std::erase(DocDispatcher().Missing, fileName);
  const int count = lines.Count();
  // Backwards, because deleting a line moves up those after it.
  for (int i = count; i-- > 0;) {
    if (ReadLine(lines[i], ExtractFilePath(projectFile)).Path == fileName) lines.Delete(i);
  }
  // Without a project both counts are zero, and nothing is written.
  if (lines.Count() < count) WriteLines(lines, projectFile);
}
