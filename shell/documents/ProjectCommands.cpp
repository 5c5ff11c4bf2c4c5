// The commands for projects of documents, the statistics and what the program says of itself.
#include <algorithm>

#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "document/view/StatisticsReport.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Settings.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "shell/ShellCommands.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpCommandIds.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr const char* ProjectMask = "Projet de documents (*.vdpr)|*.vdpr";

TDisabledReason NeedsProject(const TCommandCall&) {
  return GetProjectFile().empty() ? "aucun projet de documents n'est ouvert" : Enabled;
}

// The name is both proposal and result; on cancel it keeps the proposal.
bool AskProjectName(std::u16string& name) {
  TExSaveDialog dialog;
  dialog.PreviewEnabled = false;
  dialog.Title = "Enregistrer le projet de documents sous...";
  dialog.Filter = ProjectMask;
  dialog.DefaultExt = ".vdpr";
  dialog.FileName = name;
  if (!dialog.Execute()) return false;
  name = dialog.FileName;
  return true;
}

// Stops at the first document that isn't saved, whether by error or by cancelling. Those before it
// stay saved, those after it aren't tried, and callers then leave the project file unwritten.
bool SaveDocuments() {
  const TList<TDoc*> docs = DocDispatcher().Docs;
  return std::all_of(docs.begin(), docs.end(),
                     [](TDoc* doc) { return !doc->NeedsSave() || SaveDocument(*doc, skSave); });
}

// What the user doesn't want to save with the project he is asked about document by document.
bool CloseProject(bool closeDocuments) {
  // No project counts as closed, so a new one can be created right away. The open documents then
  // stay open, even when closeDocuments is true.
  if (GetProjectFile().empty()) return true;
  const int answer = ShowMessageBox(
      "Voulez-vous enregistrer le projet de documents actif \"" + GetProjectName() + "\" avant de le fermer ?",
      bkConfirmation, bbYes | bbNo | bbCancel);
  if (answer != mrYes && answer != mrNo) return false;
  // The documents go first, so that untitled ones have a file name by the time the project is
  // written.
  if (answer == mrYes && !(SaveDocuments() && SaveCurrentProject())) return false;
  if (closeDocuments) {
    // Asked for all documents before the first one goes: a refusal leaves every document and the
    // project open, though the project may have been saved by then.
    if (!DocDispatcher().MayCloseAll()) return false;
    // A copy, because unregistering changes the dispatcher's own list during the loop.
    const TList<TDoc*> docs = DocDispatcher().Docs;
    for (TDoc* doc : docs) DocDispatcher().Unregister(*doc);
  }
  // An empty file name is what stands for "no project" throughout, also for the commands that need
  // one.
  SetProjectFile({});
  return true;
}

void NewProject(const TCommandCall&) {
  std::u16string name = GetDocumentFolder() + u"Nouveau projet.vdpr";
  // The name is asked for first, so cancelling that dialog doesn't cost the user the current
  // project.
  if (AskProjectName(name) && CloseProject(true)) CreateProject(name);
}

void OpenAnyProject(const TCommandCall&) {
  TExOpenDialog dialog;
  dialog.PreviewEnabled = false;
  dialog.Title = "Ouvrir un projet de documents";
  dialog.MultiSelect = true;
  dialog.Filter = ProjectMask;
  dialog.InitialDir = GetDocumentFolder();
  if (!dialog.Execute()) return;
  for (const std::u16string& file : dialog.Files) DocDispatcher().OpenFile(file);
}

void SaveProjectAs(const TCommandCall&) {
  std::u16string name = GetProjectFile();
  // The new name becomes the current one only after the file was written; if any step fails, the
  // old project stays active.
  if (AskProjectName(name) && SaveDocuments() && SaveCurrentProjectAs(name)) SetProjectFile(name);
}

void SaveSelectionAsProject(const TCommandCall&) {
  std::u16string name = GetDocumentFolder() + u"Nouveau projet.vdpr";
  const TList<TDoc*> docs = DocDispatcher().Selected;
  // Only documents without a file are saved here, since a project needs names to refer to. Unsaved
  // changes in the others stay unsaved, unlike with SaveDocuments.
  const auto hasFile = [](TDoc* doc) { return !doc->StateFlags[sfUntitled] || SaveDocument(*doc, skSave); };
  if (AskProjectName(name) && std::all_of(docs.begin(), docs.end(), hasFile)) SaveProject(name, docs);
}

void ShowStatistics(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TStatisticsFile file{EncodingNames[doc.TextCodec]};
  // The order matters: for the clip notes, the size of their file on disk replaces a size taken
  // from memory.
  if (doc.MemorySize > 0) file.Size = doc.MemorySize;
  if (doc.StateFlags[sfClipNotesDoc]) file.Size = GetFileSizeByName(GetClipNotesFilePath());
  const TStatisticsReport report = DescribeStatistics(doc, file);
  PlayEventSound(esStatistics);
  NextBox.Caption = report.Caption;
  Host().ShowMessageBox(report.Text, bkPlain, bbOk);
}

void ShowAbout(const TCommandCall&) {
  PlayEventSound(esAbout);
  // The version is packed into one number, with three digits for the last part and two each for
  // the two before it: 123456789 would be shown as 12.34.56.789.
  constexpr int version = CurrentVersion;
  NextBox.Caption = "À propos de Veltrano";
  ShowInfo("Traitement de texte Veltrano\r\rVersion " + std::to_string(version / 10'000'000) + "." +
           std::to_string(version / 100'000 % 100) + "." + std::to_string(version / 1000 % 100) + "." +
           std::to_string(version % 1000));
}

}  // namespace

// For display, without folder and extension: "Nouveau projet.vdpr" gives "Nouveau projet". It is
// empty when no project is open, so callers check that first.
std::string GetProjectName() { return WideToUtf8(ChangeFileExt(ExtractFileName(GetProjectFile()), u"")); }

void AfterClose() {
  // The question comes only once the last document is gone; answering no keeps the project open
  // without documents.
  if (GetProjectFile().empty() || !DocDispatcher().Docs.IsEmpty()) return;
  const std::string question = "Voulez-vous fermer le projet de documents actif \"" + GetProjectName() + "\" ?";
  // Written now, it would list nothing.
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes) SetProjectFile({});
}

void AddProjectCommands() {
  // Each entry holds the command, the check that enables it or gives the reason why not, and the
  // action. Closing and leaving a project share CloseProject and differ only in whether the
  // documents are closed too.
  static const TCommand commands[] = {
      {{cmStatistics}, [](const TCommandCall& call) { return call.Target ? Enabled : drNoDocument; }, ShowStatistics},
      {{cmNewProject}, Always, NewProject},
      {{cmOpenProject}, Always, OpenAnyProject},
      {{cmSaveProject}, NeedsProject, [](const TCommandCall&) { SaveDocuments() && SaveCurrentProject(); }},
      {{cmSaveProjectAs}, NeedsProject, SaveProjectAs},
      {{cmCloseProject}, NeedsProject, [](const TCommandCall&) { CloseProject(true); }},
      {{cmLeaveProject}, NeedsProject, [](const TCommandCall&) { CloseProject(false); }},
      {{cmSelectedAsProject}, NeedsSelectedDocuments, SaveSelectionAsProject},
      {{cmAbout}, Always, ShowAbout},
  };
  AddCommands(commands);
}
