/*
 * Opens what the user should find at the start and records what is open for the next one.
 * OpenStartupDocuments goes in a fixed order: recovery copies, last session, files of the command
 * line, then either printing or a new document and the clip notes. RememberSession turns the open
 * documents and their window positions into ReloadOptions. Several running programs share one
 * stored session, so ownSession tells which paths this run may drop from it. Files that could not
 * be opened go to the dispatcher's Missing list, from which ListSession can store them again.
 */
#include "shell/Startup.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/Commands.h"
#include "document/model/StateFlags.h"
#include "formats/files/Backups.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/containers/Strings.h"
#include "foundation/core/Host.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsFile.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/Settings.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/System.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/NewDocumentFont.h"
#include "shell/documents/Templates.h"
#include "shell/window/MainForm.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr int PlacementLines = 5;  // file name, left, top, width, height

// What this run answers for in the stored session: what it found there, and what it has put there. The rest is open in
// another window, or was when that was closed.
std::vector<std::u16string> ownSession;

// Stored paths stand between semicolons; one within a name is doubled.
std::vector<std::u16string> SplitStoredPaths(std::u16string_view text) {
  std::vector<std::u16string> paths;
  std::u16string path;
  for (size_t i = 0; i <= text.size(); i++) {
    // "a;;b;c" gives "a;b" and "c": at the pair one semicolon is taken and the other skipped, at
    // the single one the path ends. The step past the end stores the last path.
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
void FindRecoveryCopies(const std::u16string& folder, std::vector<std::u16string>& copies) {
  for (const std::u16string& path : ListFiles(folder, u"*.vad")) {
    // Opened for writing too, though nothing is written: while another program holds the file
    // without sharing it for writing, this fails and the copy is left alone.
    const HFILE file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, OPEN_EXISTING);
    if (file == InvalidFile) continue;
    const bool empty = GetFileInfo(file).Size == 0;
    // Closed first, since this handle shares reading only and would stand in the way of the
    // deletion.
    CloseFile(file);
    if (empty) {
      DeleteRecoveryFile(path);
    } else {
      copies.push_back(path);
    }
  }
}

// Their documents, with the time up to which each has its text.
std::string ListCopies(const std::vector<std::u16string>& copies) {
  constexpr size_t most = 12;
  std::string list;
  for (size_t i = 0; i < std::min(copies.size(), most); i++) {
    const TDateTime written = SystemTimeToDateTime(LocalTimeFromNanoseconds(GetFileInfo(copies[i]).Modified));
    list += "\r•  " + WideToUtf8(DocumentOfRecoveryCopy(copies[i])) + " (" + WideToUtf8(ShortDateText(written)) + ", " +
            WideToUtf8(FormatDateTimeW(u"HH:mm", UserLocale, written)) + ")";
  }
  // With 15 copies the list has 12 lines and one with dots; the question names the full number.
  return copies.size() > most ? list + "\r•  ..." : list;
}

// Until the answer is carried out nobody else offers them. Another user's folders can't be held.
void OfferRecoveryCopies() {
  struct TOffer {
    // Gives the locks back on every way out of the function, also when an error is thrown while a
    // document opens.
    ~TOffer() {
      for (const HFILE folder : Folders) CloseFile(folder);
    }
    std::vector<HFILE> Folders;
  } offer;
  std::vector<std::u16string> copies;
  for (const std::u16string& folder : ListRecoveryFolders()) {
    const HFILE held = LockFolder(folder);
    if (held == InvalidFile) continue;
    offer.Folders.push_back(held);
    FindRecoveryCopies(folder, copies);
  }
  if (copies.empty()) return;
  MainForm().ShowNow();
  const std::string question = "Veltrano a trouvé des copies de secours de documents (" +
                               std::to_string(copies.size()) + "). Voulez-vous récupérer ces documents ?\r" +
                               ListCopies(copies) + "\r\rAppuyez sur \"Non\" pour les ranger parmi les sauvegardes.";
  std::optional<TMuteScope> mute;  // the box has no sound of its own beside this one
  // If the event plays no sound, the box keeps its own. The mute ends with the answer, so the
  // sound after a recovery can be heard.
  if (SoundManager().PlayEvent(esRecoveryCopiesFound)) mute.emplace();
  const int answer = Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel);
  mute.reset();
  bool recovered = false;
  for (const std::u16string& path : copies) {
    if (answer == IDYES) recovered = DocDispatcher().OpenDocumentFile(path, AnyFormat, odRecoveryCopy);
    // The copy is deleted only once it has been kept as a backup. After "Cancel" neither line
    // acts, and the copies stay where they are.
    if (answer == IDNO && KeepAsBackup(path)) DeleteRecoveryFile(path);
  }
  if (recovered) PlayEventSound(esRecovered);
}

// The settings have two bars for each end of a line.
TStringList ListPlacements(const TReloadOptions& session) {
  TStringList lines;
  lines.CaseSensitive = true;
  lines.SetText(PipesToLineBreaks(session.DocWndPlacement));
  return lines;
}

void RestorePlacement(const TDoc& doc, const TStringList& placements) {
  // A record has five lines; an incomplete one at the end is passed over. The first whose name
  // matches is used.
  for (int i = 0; i + PlacementLines <= placements.Count(); i += PlacementLines) {
    if (placements[i] != doc.FileName) continue;
    int place[4];
    for (int n = 0; n < 4; n++) {
      // INT_MIN stands for a line that is not a number; the window then stays where it is.
      place[n] = StrToIntDefW(placements[i + 1 + n], INT_MIN);
      if (place[n] == INT_MIN) return;
    }
    TDocForm& form = DocDispatcher().FormOf(doc);
    WINDOWPLACEMENT placement;
    // The placement is read first so that its other fields keep their values. Width and height are
    // stored, not the far edges: 100, 50, 800, 600 give the rectangle 100, 50, 900, 650.
    GetWindowPlacement(form.GetHandle(), &placement);
    placement.rcNormalPosition = {place[0], place[1], place[0] + place[2], place[1] + place[3]};
    SetWindowPlacement(form.GetHandle(), &placement);
    return;
  }
}

void TellUnopened(const std::vector<std::u16string>& files) {
  std::string question = "Ces documents de la dernière session n'ont pas pu être ouverts :\r";
  for (const std::u16string& file : files) question += "\r" + WideToUtf8(file);
  question += "\r\rFaut-il les oublier ? Sinon, Veltrano les cherchera encore au prochain démarrage.";
  constexpr int buttonNo = 1;
  NextBox.DefaultButton = buttonNo;
  // Any answer but yes leaves the files in Missing.
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != IDYES) return;
  for (const std::u16string& file : files) std::erase(DocDispatcher().Missing, file);
}

void ReopenSession() {
  if (!(LoadSaveOptions.Flags & lfReopenDocs) || ownSession.empty()) return;
  MainForm().ShowNow();
  const TMuteScope mute;
  TDocDispatcher& documents = DocDispatcher();
  std::vector<std::u16string> unopened;
  std::ranges::stable_partition(ownSession, IsProjectFile);  // a project opens only where no document is open
  for (const std::u16string& path : ownSession) {
    if (Host().IsClosing()) return;
    if (!GetFileInfo(path).Exists || !documents.OpenFile(path, odNotRecent | odAtStart)) unopened.push_back(path);
  }
  if (!unopened.empty()) {
    // Entered before the question is asked, so that the files are not forgotten if it is never
    // answered. The lambda runs after this function has returned and therefore has its own copy of
    // the list.
    documents.Missing.insert(documents.Missing.end(), unopened.begin(), unopened.end());
    MainForm().AskLater([unopened] { TellUnopened(unopened); });
  }
  const TStringList placements = ListPlacements(ReloadOptions);
  for (const TDoc* doc : documents.Docs) RestorePlacement(*doc, placements);
  if (TDoc* active = documents.Find(ReloadOptions.ReloadDoc_ToActivate)) documents.Activate(*active);
}

// The project brings back what it lists.
std::vector<std::u16string> ListSession() {
  const TDocDispatcher& documents = DocDispatcher();
  std::vector<std::u16string> paths;
  bool open = false;
  for (const TDoc* doc : documents.Docs) {
    if (doc->StateFlags[sfClipNotesDoc]) continue;
    open = true;
    if (!doc->StateFlags[sfUntitled]) paths.push_back(doc->FileName);
  }
  // Untitled documents have no path to store but count as open, so the project is kept even if
  // they are the only ones. The clip notes do not count.
  const std::u16string project = open ? GetProjectFile() : u"";
  if (project.empty()) {
    paths.insert(paths.end(), documents.Missing.begin(), documents.Missing.end());
  } else if (GetFileInfo(project).Exists) {
    // A saved project stands alone; an unsaved one comes first and the open documents follow, for
    // its file may not list them yet. If the project's file is gone, just the documents are left.
    if (IsProjectSaved()) paths.clear();
    paths.insert(paths.begin(), project);
  }
  return paths;
}

// The notes open behind the document that the user came for.
void ShowClipNotesAgain() {
  const TMuteScope mute;
  TDoc* active = ActiveDocument();
  ExecuteCommand(cmClipNotes);
  const TStringList placements = ListPlacements(ReloadOptions);
  RestorePlacement(*GetClipNotesBank().Doc, placements);
  if (active) DocDispatcher().Activate(*active);
}

}  // namespace

void RememberSession() {
  const TDocDispatcher& documents = DocDispatcher();
  GlobalOptions.ClipNotesShown = AreClipNotesOpen();
  if (const TDoc* active = documents.Active)
    GlobalOptions.NewDocMaximized = documents.FormOf(*active).GetWindowState() == wsMaximized;
  TStringList placements;
  for (const TDoc* doc : documents.Docs) {
    if (doc->StateFlags[sfUntitled]) continue;
    WINDOWPLACEMENT placement;
    GetWindowPlacement(documents.FormOf(*doc).GetHandle(), &placement);
    // The normal position is that of the window when neither maximized nor minimized, whatever its
    // state is now.
    const RECT& place = placement.rcNormalPosition;
    placements.AddW(doc->FileName);
    for (const LONG value : {place.left, place.top, place.right - place.left, place.bottom - place.top}) {
      placements.Add(std::to_string(value));
    }
  }

  TSettingsStorage settings(GetSettingsFilePath());
  // Read afresh from the file, since another running program may have stored its session in the
  // meantime.
  const TReloadOptions stored = ReadSession(settings);
  const TStringList places = ListPlacements(stored);
  std::vector<std::u16string> paths = ListSession();
  // ownSession takes the list before the entries of others are added, so that these do not count
  // as this run's own. Say the file has A, B and C, ownSession had A and B, and now B and D are
  // open: A was closed here and goes, C belongs to others and stays, and the result is B, D, C.
  const std::vector<std::u16string> before = std::exchange(ownSession, paths);
  for (const std::u16string& path : SplitStoredPaths(stored.DocsToReload)) {
    if (std::ranges::count(before, path) || std::ranges::count(paths, path)) continue;
    paths.push_back(path);
    const int place = places.IndexOfW(path);
    // An entry without a stored place has a negative index and adds nothing.
    for (int i = place; place >= 0 && i < std::min(place + PlacementLines, places.Count()); i++)
      placements.AddW(places[i]);
  }
  // Nothing is written to the file here. The document to activate stays the stored one unless a
  // titled document is active.
  ReloadOptions = {.DocsToReload = JoinStoredPaths(paths),
                   .ReloadDoc_ToActivate = stored.ReloadDoc_ToActivate,
                   .DocWndPlacement = placements.GetText()};
  if (const TDoc* active = documents.Active; active && !active->StateFlags[sfUntitled]) {
    ReloadOptions.ReloadDoc_ToActivate = active->FileName;
  }
}

void OpenStartupDocuments(const TCommandLine& commandLine) {
  const bool printing = commandLine.Mode == lmPrintFiles;
  TDocDispatcher& documents = DocDispatcher();
  EnsureTemplateFiles();
  TakeImportedFont();
  ownSession.clear();
  // Beside another running program ownSession stays empty: no session is reopened, and
  // RememberSession later keeps the stored entries as those of others.
  if (!printing && Host().CountRunningInstances() == 1) ownSession = SplitStoredPaths(ReloadOptions.DocsToReload);
  if (!printing && !HasCmdSwitch(swShutDown)) OfferRecoveryCopies();  // else they would be closed unasked
  // A project comes in the place of the last session.
  if (!printing && std::ranges::none_of(commandLine.Files, IsProjectFile)) ReopenSession();
  if (Host().IsClosing()) return;
  if (!commandLine.Files.empty()) MainForm().ShowNow();
  for (const std::u16string& path : commandLine.Files) {
    documents.OpenFile(path, odAtStart);
    if (Host().IsClosing()) return;
  }
  if (printing) {
    // Walks a copy of the list, so that a change to Docs during the printing does not upset the
    // loop.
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
  DeleteAttachments();
}
