#include "shell/Startup.h"

#include "commands/CommandTable.h"
#include "commands/Commands.h"
#include "foundation/containers/Strings.h"
#include "foundation/core/Host.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/Templates.h"
#include "shell/window/MainForm.h"
#include "ui/CommandIds.h"

namespace {

constexpr int PlacementLines = 5;  // file name, left, top, width, height

// Stored paths stand between semicolons; one within a name is doubled.
std::vector<std::u16string> SplitStoredPaths(std::u16string_view text) {
  std::vector<std::u16string> paths;
  std::u16string path;
  for (size_t i = 0; i <= text.size(); i++) {
    const bool doubled = text.substr(i).starts_with(u";;");
    if (i < text.size() && (text[i] != u';' || doubled)) {
      path += text[i];
      i += doubled;
    } else if (!path.empty()) {
      paths.push_back(DecodeStoredPath(path));
      path.clear();
    }
  }
  return paths;
}

std::u16string JoinStoredPaths(const std::vector<std::u16string>& paths) {
  std::u16string text;
  for (const std::u16string& path : paths) {
    if (!text.empty()) text += u';';
    for (const char16_t c : EncodeStoredPath(path)) text.append(c == u';' ? 2 : 1, c);
  }
  return text;
}

// Copies that no running program holds. Empty ones are left over from a copy that was never written.
std::vector<std::u16string> FindRecoveryCopies() {
  std::vector<std::u16string> copies;
  for (const std::u16string& path : ListFiles(GetAppFolder(RecoveryFolder), u"*.vad")) {
    const HFILE file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, OPEN_EXISTING);
    if (file == InvalidFile) continue;
    const bool empty = GetFileInfo(file).Size == 0;
    CloseFile(file);
    if (empty) {
      DeleteFileW(path);
    } else {
      copies.push_back(path);
    }
  }
  return copies;
}

// Until the answer is carried out nobody else offers them.
void OfferRecoveryCopies() {
  struct TOffer {
    ~TOffer() { CloseFile(Folder); }
    const HFILE Folder = LockFolder(GetAppFolder(RecoveryFolder));
  } offer;
  if (offer.Folder == InvalidFile) return;
  const std::vector<std::u16string> copies = FindRecoveryCopies();
  if (copies.empty()) return;
  MainForm().ShowNow();
  const std::string question = "Veltrano a trouvé des copies de secours de documents (" +
                               std::to_string(copies.size()) + "). Voulez-vous récupérer ces documents ?";
  std::optional<TMuteScope> mute;  // the box has no sound of its own beside this one
  if (SoundManager().PlayEvent(esRecoveryCopiesFound)) mute.emplace();
  const int answer = Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel);
  mute.reset();
  bool recovered = false;
  for (const std::u16string& path : copies) {
    if (answer == IDYES) recovered = DocDispatcher().OpenDocumentFile(path, AnyFormat, odRecoveryCopy);
    if (answer == IDNO) DeleteFileW(path);
  }
  if (recovered) PlayEventSound(esRecovered);
}

void RestorePlacement(const TDoc& doc, const TStringList& placements) {
  for (int i = 0; i + PlacementLines <= placements.Count(); i += PlacementLines) {
    if (placements[i] != doc.FileName) continue;
    int place[4];
    for (int n = 0; n < 4; n++) {
      place[n] = StrToIntDefW(placements[i + 1 + n], INT_MIN);
      if (place[n] == INT_MIN) return;
    }
    TDocForm& form = DocDispatcher().FormOf(doc);
    WINDOWPLACEMENT placement;
    GetWindowPlacement(form.GetHandle(), &placement);
    placement.rcNormalPosition = {place[0], place[1], place[0] + place[2], place[1] + place[3]};
    SetWindowPlacement(form.GetHandle(), &placement);
    return;
  }
}

void ReopenSession() {
  if (!(LoadSaveOptions.Flags & lfReopenDocs) || ReloadOptions.DocsToReload.empty()) return;
  if (Host().CountRunningInstances() > 1) return;  // it is open there
  MainForm().ShowNow();
  const TMuteScope mute;
  TDocDispatcher& documents = DocDispatcher();
  for (const std::u16string& path : SplitStoredPaths(ReloadOptions.DocsToReload)) {
    if (GetFileInfo(path).Exists) documents.OpenFile(path, odNotRecent);
  }
  TStringList placements;
  placements.SetText(ReloadOptions.DocWndPlacement);
  for (const TDoc* doc : documents.Docs) RestorePlacement(*doc, placements);
  if (TDoc* active = documents.Find(ReloadOptions.ReloadDoc_ToActivate)) documents.Activate(*active);
}

// Behind the document that the user came for.
void ShowClipNotesAgain() {
  const TMuteScope mute;
  TDoc* active = ActiveDocument();
  ExecuteCommand(cmClipNotes);
  TStringList placements;
  placements.SetText(ReloadOptions.DocWndPlacement);
  RestorePlacement(*GetClipNotesBank().Doc, placements);
  if (active) DocDispatcher().Activate(*active);
}

}  // namespace

void RememberSession() {
  const TDocDispatcher& documents = DocDispatcher();
  ReloadOptions = {};
  GlobalOptions.ClipNotesShown = GetCheckState(cmClipNotes) == csOn;
  std::vector<std::u16string> paths;
  TStringList placements;
  for (const TDoc* doc : documents.Docs) {
    if (doc->StateFlags[sfUntitled]) continue;
    if (!doc->StateFlags[sfClipNotesDoc]) paths.push_back(doc->FileName);
    WINDOWPLACEMENT placement;
    GetWindowPlacement(documents.FormOf(*doc).GetHandle(), &placement);
    const RECT& place = placement.rcNormalPosition;
    placements.AddW(doc->FileName);
    for (const LONG value : {place.left, place.top, place.right - place.left, place.bottom - place.top}) {
      placements.Add(std::to_string(value));
    }
  }
  ReloadOptions.DocWndPlacement = placements.GetText();
  if (paths.empty()) return;
  if (!GetProjectFile().empty()) paths = {GetProjectFile()};
  ReloadOptions.DocsToReload = JoinStoredPaths(paths);
  if (const TDoc* active = documents.Active; active && !active->StateFlags[sfUntitled]) {
    ReloadOptions.ReloadDoc_ToActivate = active->FileName;
  }
}

void OpenStartupDocuments(const TCommandLine& commandLine) {
  const bool printing = commandLine.Mode == lmPrintFiles;
  TDocDispatcher& documents = DocDispatcher();
  EnsureTemplateFiles();
  const auto openFiles = [&] {
    if (!commandLine.Files.empty()) MainForm().ShowNow();
    for (const std::u16string& path : commandLine.Files) {
      if (!documents.OpenFile(path)) break;
    }
  };
  // A project wants to be the first, and comes in the place of the last session.
  const bool project = std::ranges::any_of(commandLine.Files, IsProjectFile);
  if (project) openFiles();
  if (!printing && !HasCmdSwitch(swShutDown)) OfferRecoveryCopies();  // else they would be closed unasked
  if (!printing && !project) ReopenSession();
  if (!project) openFiles();
  if (printing) {
    for (TDoc* doc : TList<TDoc*>(documents.Docs)) {
      documents.Activate(*doc);
      ExecuteCommand(cmPrint);
    }
    return;
  }
  if (documents.Docs.IsEmpty() && GlobalOptions.NewDocAtStart && !HasCmdSwitch(swDontCreateNewDoc)) {
    documents.NewDocument();
  }
  if (GlobalOptions.ClipNotesShown) ShowClipNotesAgain();
  DeleteOldAttachments();
}
