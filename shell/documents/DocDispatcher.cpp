/*
 * Keeps the list of open documents together with the MDI windows that show them. To open one, a
 * form is made with its document inside, the content is loaded into it, and Register then lists
 * and shows it; a form dropped before that takes its document along, so failures need no cleaning
 * up. Unregister takes a document out of the list at once and lets its window go afterwards, while
 * CloseAll deletes the windows directly. Both leave it to the caller to ask about unsaved changes,
 * for which there is MayCloseAll.
 */
#include "shell/documents/DocDispatcher.h"
#include "editing/EditingTime.h"

#include "commands/CommandTable.h"
#include "commands/Commands.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/places/FastPlaces.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/RecentDocuments.h"
#include "proofing/Completion.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/FileChanges.h"
#include "shell/documents/Templates.h"
#include "shell/installation/Installation.h"
#include "shell/window/MainForm.h"
#include "ui/EditCommandIds.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/App.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/PopupForms.h"

namespace {

TDocDispatcher* dispatcher = nullptr;

// A base and not a member, because bases are constructed in the order in which they are named:
// Owned is filled before TDocForm gets its reference to the document, and released after TDocForm
// is gone.
struct TOwnedDoc {
  std::shared_ptr<TDoc> Owned;
};

// The window with the document that it owns, which is made before it and freed after it.
class TOpenDocForm : private TOwnedDoc, public TDocForm {
 public:
  explicit TOpenDocForm(std::shared_ptr<TDoc> doc) : TOwnedDoc{std::move(doc)}, TDocForm(App->MainForm, *Owned) {}
};

// The form is not listed yet. Until it is handed to Register, letting go of the pointer frees both
// window and document.
std::unique_ptr<TDocForm> MakeForm(bool plainText) {
  auto form = std::make_unique<TOpenDocForm>(std::make_shared<TDoc>());
  form->Doc.StateFlags.set(sfEndWithParMark);
  form->Doc.ViewMode = TViewMode(plainText ? GlobalOptions.ViewModeTXT : GlobalOptions.ViewMode);
  return form;
}

// The windows for finding and inserting have nothing to work on.
void HideFloatingForms() {
  // Goes through a copy of the list, so that a change to it while a form is being hidden can't
  // upset the loop.
  for (TForm* form : TList<TForm*>(App->Forms)) {
    if (dynamic_cast<TFloatingNonModalForm*>(form)) form->Hide();
  }
}

void NoteAsRecent(const TDoc& doc, int flags) {
  if (flags & (odRecoveryCopy | odNotRecent)) return;
  RecentDocsList.AddToTop(doc.FileName);
  DocPathsList.AddToTop(ExtractFilePath(doc.FileName));
  // The program's own lists have been updated by now; just the desktop's list is spared.
  if (PortableMode || GeneralOptions.FlagsDOff & goForgetRecentDocs) return;  // no trace is wanted
  AddToDesktopRecents(doc.FileName, GetMimeType(doc.FileName));
}

// When the permissions allow writing, something else stands in the way.
void WarnIfBlocked(const std::u16string& name) {
  if (GetFileInfo(name).ReadOnly) return;
  // The temporary stream lives until the whole condition is evaluated, so GetLastError still tells
  // why the opening failed. Other reasons than denied access, such as a file in use, give no
  // warning.
  if (TFileStream(name, OpenForReadWrite | ShareDenyNone).IsOpen() || GetLastError() != ERROR_ACCESS_DENIED) return;
  MainForm().TellLater(
      {"Veltrano s'est vu refuser l'accès complet aux fichiers suivants :\r\r" + WideToUtf8(name) +
           "\r\rVeuillez vous assurer que Veltrano n'est pas bloqué par votre logiciel de sécurité (antivirus, "
           "pare-feu, etc.)\r\rIl sera peut-être nécessaire d'ajouter le dossier d'installation et l'exécutable "
           "principal de Veltrano à la liste blanche de votre logiciel de sécurité :\r\r" +
           WideToUtf8(ProgramFolder) + "\r" + WideToUtf8(ProgramPath),
       bkWarning, omAccessBlocked});
}

bool Load(TDoc& doc, const std::u16string& name, int format, int flags) {
  if (flags & odRecoveryCopy) doc.StateFlags.set(sfRecovered);
  TDocOpeningOptions options{.FileName = name, .Format = format, .Flags = flags & odReadOnly ? ofReadOnly : ofNone};
  if (!doc.Load(options)) return false;
  RecallEditingTime(doc);
  NoteAsRecent(doc, flags);
  // The document became read-only though nobody asked for that, which is when it is worth looking
  // for the cause.
  if (doc.StateFlags[sfReadOnly] && !(flags & odReadOnly)) WarnIfBlocked(name);
  return true;
}

}  // namespace

// Valid only between the construction and the destruction of the one dispatcher, which sets and
// clears the pointer itself.
TDocDispatcher& DocDispatcher() { return *dispatcher; }

TDocDispatcher::TDocDispatcher() { dispatcher = this; }
TDocDispatcher::~TDocDispatcher() { dispatcher = nullptr; }

TDocForm& TDocDispatcher::FormOf(const TDoc& doc) const { return *static_cast<TDocForm*>(doc.Window); }

// An equal name is enough, even for an untitled document, whose name is merely proposed;
// OpenDocumentFile sorts that case out. Otherwise two names are the same file if device and node
// agree, which is not tried for untitled documents as they have no file of their own.
TDoc* TDocDispatcher::Find(std::u16string_view fileName) const {
  const std::u16string name = NormalizeShellPath(fileName);
  const TFileInfo file = GetFileInfo(name);
  for (TDoc* doc : Docs) {
    if (doc->FileName == name) return doc;
    if (!file.Exists || doc->StateFlags[sfUntitled]) continue;
    const TFileInfo open = GetFileInfo(doc->FileName);  // another name may lead to the same file
    if (open.Exists && open.Device == file.Device && open.Node == file.Node) return doc;
  }
  return nullptr;
}

// The list is passed by value because Unregister hands over Selected itself, which the first line
// empties. The result follows the order of Docs and loses what is no longer listed.
void TDocDispatcher::Select(TList<TDoc*> docs) {
  Selected.Clear();
  for (TDoc* doc : Docs) {
    if (docs.Contains(doc)) Selected.Add(doc);
  }
  // One selected document would mean no more than the active one does, so it counts as no
  // selection.
  if (Selected.Count() == 1) Selected.Clear();
  Host().RequestUIUpdate();
}

void TDocDispatcher::Activate(TDoc& doc) {
  if (Active && Active != &doc) PlayEventSound(esDocActivated);
  TDocForm& form = FormOf(doc);
  // Activating alone would leave a minimized window an icon.
  if (form.GetWindowState() == wsMinimized) ShowWindow(form.GetHandle(), SW_RESTORE);
  SendMessage(MainForm().ClientHandle, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(form.GetHandle()), 0);
}

// It tells the user itself when the limit is reached, so callers simply give up.
bool TDocDispatcher::CanOpenMore() const {
  if (Docs.Count() < MaxDocuments) return true;
  Host().ShowMessageBox("Veltrano n'ouvre qu'un maximum de " + std::to_string(MaxDocuments) + " documents à la fois.",
                        bkInformation, bbOk);
  return false;
}

// --- Opening

bool TDocDispatcher::OpenFile(std::u16string_view fileName, int flags) {
  // The shortcut is resolved first, since the tests below have to judge the name of its target and
  // not its own.
  std::u16string name = IsShortcutFile(fileName) ? ResolveShortcut(fileName) : std::u16string(fileName);
  FixPortableDrive(name);
  if (IsProjectFile(name)) return OpenProject(name, flags);
  if (IsPictureFile(name)) return OpenPicture(name);
  return OpenDocumentFile(name, AnyFormat, flags);
}

void TDocDispatcher::DropFiles(const std::vector<std::u16string>& fileNames) {
  for (const std::u16string& name : fileNames) {
    // Asked before each file, so the user is told once and the remaining files are left. A single
    // file that can't be opened doesn't stop the others.
    if (!CanOpenMore()) break;
    OpenFile(name);
  }
}

bool TDocDispatcher::OpenDocumentFile(std::u16string_view fileName, int format, int flags) {
  const std::u16string name = NormalizeShellPath(fileName);
  TDoc* open = Find(name);
  // An untitled document may bear the name of a file that has appeared on disk since. It gets
  // another name, and the file is then loaded as if it had not been found.
  if (open && open->StateFlags[sfUntitled] && GetFileInfo(name).Exists) {
    open->FileName = open->MakeDefaultName();  // the name proposed for a new document was taken already
    UpdateCaptions(open);
    open = nullptr;
  }
  if (open) return OpenAgain(*open, flags);
  // Recovery copies are let in beyond the limit, as work would be lost otherwise.
  if (!(flags & odRecoveryCopy) && !CanOpenMore()) return false;

  const TDocFormat named = FormatByName(name);
  // DocFormatCount means that the name tells no format. The window is then made for plain text,
  // except for a recovery copy.
  std::unique_ptr<TDocForm> form = MakeForm(named == DocFormatCount ? !(flags & odRecoveryCopy) : IsPlainText(named));
  TDoc& doc = form->Doc;
  if (!Load(doc, name, format, flags)) return false;
  std::erase(Missing, name);
  Register(std::move(form));
  // Must follow Register, because it expects exactly two documents in the list.
  CloseUntouchedStartDocument(doc);
  return true;
}

bool TDocDispatcher::OpenAgain(TDoc& open, int flags) {
  Activate(open);
  if (open.StateFlags[sfUntitled] || !GetFileInfo(open.FileName).Exists) return true;  // nothing to go back to
  NoteAsRecent(open, flags);
  if (flags & odAtStart) return true;
  // A recovered document differs from its file anyway, so the file isn't checked for changes by
  // others.
  const bool recovered = open.StateFlags[sfRecovered], changed = !recovered && IsChangedByOther(open);
  // Without changes of the user's own there is nothing to lose: a file changed by others is read
  // again without a question, and an unchanged one is left.
  if (!open.Modified) return !changed || Reload(open, flags);
  const std::string question = "Vous essayez d'ouvrir " + Quoted(open.FileName) +
                               ". Ce document est déjà en cours d'édition dans Veltrano" +
                               (changed ? ", et une autre application a modifié le fichier entre-temps" : "") +
                               ".\rVoulez-vous ignorer tout changement éventuellement introduit dans le document "
                               "actuellement ouvert, et revenir "
                               "à la dernière version enregistrée de " +
                               Quoted(open.FileName) + " ?";
  constexpr int buttonNo = 1;
  NextBox.DefaultButton = buttonNo;  // Enter loses nothing
  // The user may have chosen not to see this question again. It is shown all the same when more
  // than his own latest changes is at stake.
  NextBox.AlwaysShown = changed || recovered;
  const int answer = Host().ShowOptionalMessageBox(omRevertToSaved, question, bkConfirmation, bbYes | bbNo);
  // Keeping the open document counts as success too, since the file asked for is in front of the
  // user. Only a failed reload gives false.
  return answer != IDYES || Reload(open, flags);
}

// The file is read first; only when that worked does the old document go. The user stays where he was.
bool TDocDispatcher::Reload(TDoc& open, int flags) {
  const std::u16string name = open.FileName;
  std::unique_ptr<TDocForm> form = MakeForm(IsPlainText(open.Format));
  form->Doc.ViewMode = open.GetOwnViewMode();
  // The old stream is destroyed at the end of this statement, so the file is free when Load opens
  // it. Whether there was one is remembered for the way back.
  const bool held = std::exchange(open.File, nullptr) != nullptr;  // else it would be found in use
  if (!Load(form->Doc, name, AnyFormat, flags)) {
    // The new document goes first, with whatever hold it has on the file, and then the old one
    // takes its stream again. If that fails it goes on without one.
    form.reset();
    if (held) open.File = std::make_unique<TFileStream>(name, OpenForReadWrite | ShareDenyWrite);
    if (held && !open.File->IsOpen()) open.File.reset();
    return false;
  }
  TDoc& doc = form->Doc;
  doc.ZoomMode = open.GetOwnZoomMode();
  doc.SetZoom(open.GetOwnZoom());
  // The file may have become shorter. A caret in paragraph 40 moves to 10 if that is now the last,
  // and offset 30 becomes 11 in a paragraph of length 12, which is just before its mark.
  doc.Caret.Par = std::min(open.Caret.Par, doc.GetStoryEnd(stMainText));
  doc.Caret.Offset = std::min(open.Caret.Offset, doc.GetParLength(doc.Caret.Par) - 1);
  WINDOWPLACEMENT placement;
  GetWindowPlacement(FormOf(open).GetHandle(), &placement);
  // The new window is listed before the old one goes. The old window must still exist for its
  // placement to be read, and the list never becomes empty, which would hide the floating windows.
  Register(std::move(form));
  SetWindowPlacement(FormOf(doc).GetHandle(), &placement);
  Unregister(open);
  return true;
}

bool TDocDispatcher::OpenPicture(std::u16string_view fileName) {
  TDoc* doc = NewDocument();
  if (!doc) return false;
  TShape* shape = doc->CreatePictureShape(fileName);
  if (!shape) {
    // The new document is shown already by the time the picture turns out to be unreadable, so it
    // has to be closed again.
    Unregister(*doc);
    return false;
  }
  const TPageSetup& page = GetCaretPageSetup(*doc);
  // Scaled before it is inserted, to fit the text area of the page at the caret.
  shape->FitScale({page.TextWidth(), page.TextHeight()});
  doc->Do.FormatParagraphs(TParFormat{{ppAlignment, paCenter}});
  ExecuteCommand(cmCenterView);
  TTextBlock block;
  block.Tail.AddWholeFormat(doc->GetCharFormatAt(doc->Caret));
  block.Tail.AddTag(tkShape, static_cast<uint32_t>(shape->Handle()));
  doc->Do.InsertBlock(block);
  // The picture counts as the document's starting state: it can't be undone, and closing the
  // untouched document raises no question about saving.
  doc->ClearUndo();
  doc->SetModified(false);
  const std::u16string folder = ExtractFilePath(doc->FileName);
  // The picture lends its name, and the new document its folder and extension: holiday.png becomes
  // holiday.rtf for an RTF document. The default name stays if an open document has that one
  // already.
  const std::u16string named = folder + ChangeFileExt(ExtractFileName(fileName), ExtractFileExt(doc->FileName));
  if (!Find(named)) doc->FileName = named;
  UpdateCaptions(doc);
  return true;
}

// The empty document of the start gives way to the first one that is opened.
void TDocDispatcher::CloseUntouchedStartDocument(const TDoc& opened) {
  TDoc* first = Docs[0];
  // The start document has to be the first of just two, and not the opened one itself. The pointer
  // is only compared before the list confirms it, so it is never followed without need.
  if (startDocument_ != first || first == &opened || Docs.Count() != 2) return;
  if (first->StateFlags[sfUntitled] && first->UndoSteps.empty() && !first->Modified) Unregister(*first);
}

// --- New documents

TDoc* TDocDispatcher::NewDocument(int format, std::u16string_view templateName) {
  if (!CanOpenMore()) return nullptr;
  const bool named = !templateName.empty();
  // A negative format asks for the user's default one.
  if (format < 0) format = GlobalOptions.DefDocTemplates.DefDocFmt;
  std::unique_ptr<TDocForm> form = MakeForm(IsPlainText(format));
  TDoc& doc = form->Doc;
  doc.InitNewDocument();
  doc.Styles.Clear();  // those of the template take their place
  if (!LoadTemplate(doc, named ? std::u16string(templateName) : GetDefaultTemplateName(format))) {
    Host().ShowMessageBox("Impossible de créer le document : son modèle ne peut pas être lu.", bkError, bbOk);
    return nullptr;
  }
  // A template chosen by name keeps the format that loading gave the document, provided it is one
  // that can be a default. In other cases the requested format applies.
  if (!named || !DocFormats[doc.Format].CanBeDefault) doc.Format = TDocFormat(format);
  doc.Props.Author = doc.Props.Auto.LastAuthor = GeneralOptions.UsrName;
  doc.Props.Auto.Created = doc.Props.Auto.LastSaved = Now();
  doc.Props.Auto.Revision = 0;
  doc.FileName = doc.MakeDefaultName();
  if (doc.Format == dfCOD) {
    std::string password;
    // Asked before Register, so that cancelling drops a document nobody has seen.
    if (!AskSavingPassword(doc.FileName, password)) return nullptr;
    doc.Password = EncryptString(password);
  }
  Register(std::move(form));
  doc.Do.UpdateFields(GetAllStoriesFragments(doc));  // the date of a letter is today's
  // Updating the fields was an edit. Clearing the history, moving the saved step and resetting the
  // flag make the document count as untouched, which CloseUntouchedStartDocument also relies on.
  doc.ClearUndo();
  doc.SavedStep = doc.UndoIndex;
  doc.SetModified(false);
  if (IsStarting()) startDocument_ = &doc;
  return &doc;
}

// --- The list

void TDocDispatcher::Show(std::shared_ptr<TDoc> doc) {
  doc->ResetLayout();
  doc->StateFlags.reset(sfDetached).set(sfRevealCaretAtIdle).set(sfResetScrollBarsAtIdle);
  Register(std::make_unique<TOpenDocForm>(std::move(doc)));
}

void TDocDispatcher::Register(std::unique_ptr<TDocForm> made) {
  TDocForm* form = made.release();  // the main window owns it
  // Read before the new window is shown, while Active still means the previous document. Without
  // one, the state remembered by Unregister decides.
  const bool maximize = Active ? FormOf(*Active).GetWindowState() == wsMaximized : GlobalOptions.NewDocMaximized;
  Docs.Add(&form->Doc);
  form->SetCaption(GetCaption(form->Doc));
  if (maximize) form->SetWindowState(wsMaximized);
  form->SetFormStyle(fsMDIChild);
  form->Doc.SelectionChanged();  // bars show, and typing takes, what the text at the caret has
  form->Show();
  Host().RequestUIUpdate();
}

void TDocDispatcher::Unregister(TDoc& doc) {
  // The comparison ends while both windows still exist.
  if (GetSideBySidePartner(doc)) CompareSideBySide(nullptr, nullptr);
  TDocForm& form = FormOf(doc);
  // Closed behind the active one, a document says nothing of how the user wants his windows.
  if (Active == &doc) GlobalOptions.NewDocMaximized = form.GetWindowState() == wsMaximized;
  Docs.Remove(&doc);
  // Follows the removal, because Select keeps only listed documents and so drops the closed one
  // from the selection.
  Select(Selected);
  FreeFastPlaces(doc);
  if (startDocument_ == &doc) startDocument_ = nullptr;
  if (Active == &doc) Active = nullptr;
  GetCompletionManager().DocumentClosed(doc);
  doc.DeleteRecoveryCopy();
  doc.File.reset();  // it may be opened again before the window has gone
  // The form is not deleted here, which matters when the call comes from the window itself.
  // Callers must still treat the document as gone from now on.
  form.Release();    // the next window takes its place, maximized if it was
  if (Docs.IsEmpty()) HideFloatingForms();
  Host().RequestUIUpdate();
}

void TDocDispatcher::CloseAll() {
  CompareSideBySide(nullptr, nullptr);
  Selected.Clear();
  while (!Docs.IsEmpty()) {
    // Goes from the last document to the first. Each is taken off the list before its form is
    // deleted, which may free the document too, so the reference must not be used afterwards.
    TDoc& doc = *Docs.Last();
    TDocForm& form = FormOf(doc);
    GetCompletionManager().DocumentClosed(doc);
    doc.DeleteRecoveryCopy();
    Docs.Remove(&doc);
    delete &form;
  }
  Active = nullptr;
}

bool TDocDispatcher::MayCloseAll() {
  const TList<TDoc*> docs = Docs;  // the answers may bring documents to the front
  // The first refusal ends the questions. A document closed in the meantime counts as agreed, and
  // this is tested first because its window can no longer be asked.
  return std::all_of(docs.begin(), docs.end(),
                     [&](TDoc* doc) { return !Docs.Contains(doc) || FormOf(*doc).CloseQuery(); });
}

// --- Captions

std::string TDocDispatcher::GetCaption(const TDoc& doc) const {
  const std::string name = WideToUtf8(GeneralOptions.Flags & gfFullFileNames ? std::u16string_view(doc.FileName)
                                                                             : ExtractFileName(doc.FileName));
  const TStateFlags& flags = doc.StateFlags;
  // The first flag that is set decides: an opened copy that is also read-only is marked just as a
  // copy.
  const char* note = flags[sfOpenedAsCopy] ? " (copie)"
                     : flags[sfReadOnly]   ? " (en lecture seule)"
                     : flags[sfRecovered]  ? " (récupéré)"
                                           : "";
  return name + note;
}

// With null the captions of all documents are renewed, as needed when a setting like full file
// names changes.
void TDocDispatcher::UpdateCaptions(TDoc* doc) {
  for (TDoc* each : Docs) {
    if (!doc || doc == each) FormOf(*each).SetCaption(GetCaption(*each));
  }
  Host().RequestUIUpdate();
}

void TDocDispatcher::UpdateAll() {
  for (TDoc* doc : Docs) FormOf(*doc).Relayout();
  Host().RequestUIUpdate();
}
