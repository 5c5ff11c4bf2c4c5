// What can be done with the current clip of the library.
#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/StateFlags.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/System.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/clips/ClipLibraryPage.h"
#include "ui/framework/dialogs/StringPrompt.h"

namespace {

// Counted in bytes of the native path, not in characters: a letter can take more than one.
constexpr size_t MaxNameBytes = 255;

// A reference into the options, so assigning to it changes the current clip. The commands below
// copy the path first, because it may change while they work.
std::u16string& CurrentClip() { return ClipLibraryOptions.RecentClip; }
void Tell(const std::string& text) { Host().ShowMessageBox(text, bkInformation, bbOk); }
void TellUnreadable(const std::u16string& path) { Tell("Impossible de lire l'insert " + Quoted(path) + "."); }

TDisabledReason CanPlace(const TCommandCall& call) {
  return !call.Target || CurrentClip().empty() ? drNoInsertChosen : NeedsText(call);
}

// Besides a chosen clip the page itself must be shown: DeleteSelectedInsert uses it without
// testing for null.
TDisabledReason NeedsShownClip(const TCommandCall&) {
  return ShownPage(pnClipLibrary) && !CurrentClip().empty() ? Enabled : drNoInsertChosen;
}

void PlaceSelectedInsert(const TCommandCall& call) {
  const std::u16string path = CurrentClip();
  if (!PlaceInsert(call.Doc(), path, IsKeyDown(VK_CONTROL))) TellUnreadable(path);
  FocusDocument();
}

// False when the user keeps it open.
bool CloseDocumentOf(const std::u16string& path) {
  // The document is brought to the front first because cmClose works on the active one. The target
  // lives until the command has run. Whether the user agreed shows in the document being open or
  // not, which is what is answered.
  if (Host().ActivateDocument(path)) {
    const TCommandTarget active(nullptr);
    ExecuteCommand(cmClose);
  }
  return !Host().IsDocumentOpen(path);
}

void DeleteSelectedInsert(const TCommandCall&) {
  const std::u16string path = CurrentClip();
  const auto& page = *ShownPage<TClipLibraryPage>(pnClipLibrary);
  const int index = page.Clips->GetItemIndex();
  // Chosen while the list still has the clip: the one after it, or for the last the one before. Of
  // three clips, deleting number 0 leads to 1, and deleting number 2 leads to 1 as well.
  const std::u16string next = page.GetClip(index + 1 < page.Clips->GetCount() ? index + 1 : index - 1);
  const std::string question = "Voulez-vous vraiment supprimer l'insert " + Quoted(GetClipName(path)) + " ?";
  if (Host().ShowOptionalMessageBox(omDeleteInsert, question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  if (!CloseDocumentOf(path)) return;
  ClipLibraryChanged = true;
  DeleteToRecycleBin(path);
  // Success is judged by whether the file is gone. If it is still there, it stays the current
  // clip.
  if (GetFileInfo(path).Exists) return Tell("Impossible de supprimer l'insert " + Quoted(path) + ".");
  CurrentClip() = next;
}

// The desktop would start these instead of showing them.
bool IsProgram(const std::u16string& path) {
  // Filled with zeros, so a file shorter than four bytes is compared with zeros behind its
  // contents.
  char start[4] = {};
  TFileStream(path, OpenForRead | ShareDenyNone).Read(start, sizeof start);
  const std::string_view magic(start, sizeof start);
  const std::u16string extension = LowerCaseW(ExtractFileExt(path));
  constexpr std::u16string_view launchers[] = {u".desktop", u".url", u".appimage", u".jar", u".run", u".sh",
                                               u".exe",     u".com", u".bat",      u".msi", u".lnk", u".py"};
  // The first bytes find programs whatever their name is: ELF files, scripts with an interpreter
  // line, Windows programs and desktop entries. The extension finds those whose contents don't
  // show it, such as a .bat file.
  return magic == "\177ELF" || magic.starts_with("#!") || magic.starts_with("MZ") || magic == "[Des" ||
         std::ranges::count(launchers, extension);
}

void OpenSelectedInsert(const TCommandCall&) {
  const std::u16string path = CurrentClip();
  if (Host().ActivateDocument(path)) return;
  if (GetFileInfo(path).Size <= 0) return TellUnreadable(path);
  // The program's own formats are opened here, before the test for programs, which concerns just
  // what would go to the desktop.
  if (IsDocumentExtension(path)) {
    CommandHost.OpenFile(path);
    return;
  }
  if (IsProgram(path)) return Tell("L'insert " + Quoted(path) + " est un programme. Veltrano ne le lance pas.");
  if (!ShellOpen(path)) Tell("Impossible d'ouvrir un éditeur pour l'insert " + Quoted(path) + ".");
}

void RenameSelectedInsert(const TCommandCall&) {
  const std::u16string path = CurrentClip();
  std::u16string name = GetClipName(path);
  const auto validate = [&](const std::u16string& typed) { return ValidateClipName(typed, path); };
  if (!PromptForString(name,
                       {.Title = "Nouveau nom pour l'insert", .Validate = validate, .HelpContext = htClipLibrary}) ||
      name == GetClipName(path))
    return;
  // The prompt deals with the name alone; folder and extension are taken over from the old path.
  const std::u16string newPath = ExtractFilePath(path) + name + ExtractFileExt(path);
  // Asked before the document is closed, since afterwards the answer would be no.
  const bool wasOpen = Host().IsDocumentOpen(path);
  if (!CloseDocumentOf(path)) return;
  ClipLibraryChanged = true;
  const bool renamed = RenameFile(path, newPath);
  if (renamed) CurrentClip() = newPath;
  // Opened again under the name the file really has now, so a failed renaming gives the user the
  // old document back.
  if (wasOpen) CommandHost.OpenFile(renamed ? newPath : path);
  if (!renamed) Tell("Impossible de renommer l'insert " + Quoted(GetClipName(path)) + ".");
}

void CopySelectedInsert(const TCommandCall&) {
  const std::u16string path = CurrentClip();
  // The clip is placed in a temporary document, selected from its start to the caret and copied
  // from there, so the user's document isn't touched.
  TDoc holder;
  holder.StateFlags.set(sfEndWithParMark);
  if (!holder.LoadBytes("{\\rtf1 }") || !PlaceInsert(holder, path, true)) return TellUnreadable(path);
  holder.Select({{}, holder.Caret});
  GetClipboardManager().Copy(holder);
  PlayEventSound(esCopied);
}

void ShowTableLibrary(const TCommandCall&) {
  const std::u16string folder = GetTableClipsFolder();
  ClipLibraryChanged = true;
  ShowPaneOnItsBoard(pnClipLibrary);
  // The pane may still have no shown page; the folder is then not selected, but the explanation
  // follows all the same.
  if (auto* page = ShownPage<TClipLibraryPage>(pnClipLibrary)) page->ShowFolder(folder);
  Tell(
      "La tableauthèque de Veltrano est composée à partir du dossier \"Tableaux\" de vos collections d'inserts. Ces "
      "tableaux peuvent être insérés directement depuis le pupitre de commande de Veltrano. Ils peuvent également y "
      "être modifiés comme n'importe quel autre insert.");
}

}  // namespace

// Tells the user the first fault found and answers whether there was none. The name comes without
// extension, which is added for the tests of length and of duplicates; a folder has none added.
bool ValidateClipName(const std::u16string& name, const std::u16string& path) {
  const std::u16string file = name + (GetFileInfo(path).Folder ? u"" : ExtractFileExt(path));
  // Finds the first slash or control character. For "a/b" the message shows the slash, for ".note"
  // the dot. The test for an empty name comes earlier, so name[0] exists.
  const auto invalid = std::ranges::find_if(name, [](char16_t c) { return c == u'/' || c < u' ' || c == 0x7F; });
  std::string fault;
  if (name.empty()) {
    fault = "Cette valeur ne peut pas être vide";
  } else if (NativePath(file).size() > MaxNameBytes) {
    fault = "Le nom de cet insert est trop long.";
  } else if (invalid != name.end() || name[0] == u'.') {  // which would hide it
    fault = "Le nom de cet insert comprend des caractères non valides : " +
            Quoted(std::u16string(1, invalid != name.end() ? *invalid : name[0]));
  } else if (file != ExtractFileName(path) && GetFileInfo(ExtractFilePath(path) + file).Exists) {
    fault = "Un insert du nom de " + Quoted(name) +
            " est déjà présent dans cette collection d'inserts. Veuillez choisir un nom différent.";
  }
  if (!fault.empty()) Tell(fault);
  return fault.empty();
}

void InstallClipLibraryPage() {
  RegisterPage(
      pnClipLibrary, NewPage<TClipLibraryPage>,
      {cmPlaceClip, cmEditInsert, cmRenameInsert, cmDeleteInsert, cmCopyInsert, cmSaveAsInsert, cmOrganizeClipLibrary});
  // This table and the list above differ: cmTableLibrary has a command here but isn't among those
  // of the page's bar.
  static const TCommand commands[] = {
      {{cmPlaceClip}, CanPlace, PlaceSelectedInsert},
      {{cmDeleteInsert}, NeedsShownClip, DeleteSelectedInsert},
      {{cmEditInsert}, NeedsShownClip, OpenSelectedInsert},
      {{cmRenameInsert}, NeedsShownClip, RenameSelectedInsert},
      {{cmCopyInsert}, NeedsShownClip, CopySelectedInsert},
      {{cmOrganizeClipLibrary}, Always, [](const TCommandCall&) { ExecuteOrganizeClipLibDialog(); }},
      {{cmTableLibrary}, NeedsDocument, ShowTableLibrary},
  };
  AddCommands(commands);
}
