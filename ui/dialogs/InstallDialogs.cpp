/*
 * Connects the dialogs to the command layer, so that commands can open them without including
 * their headers here and there. InstallDialogs stores functions in hooks, nearly all of them
 * members of CommandHost, and calls functions that add whole commands with their dialogs. It has
 * to run before a command uses one of these hooks. The save dialog for PDF output is the one
 * dialog built here.
 */
#include "commands/CommandHost.h"
#include "commands/ListCommands.h"
#include "foundation/text/Encoding.h"
#include "platform/Printing.h"
#include "ui/dialogs/BatchConversionDialog.h"
#include "ui/dialogs/BookmarkDialogs.h"
#include "ui/dialogs/ColumnsDialog.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/ExportDialogs.h"
#include "ui/dialogs/FindForm.h"
#include "ui/dialogs/GoToForm.h"
#include "ui/dialogs/HotKeyDialogs.h"
#include "ui/dialogs/InsertDialogs.h"
#include "ui/dialogs/LinkDialogs.h"
#include "ui/dialogs/ListDialogs.h"
#include "ui/dialogs/ObjectDialogs.h"
#include "ui/dialogs/ReferenceDialogs.h"
#include "ui/dialogs/SavedSearchDialogs.h"
#include "ui/dialogs/SoundDialog.h"
#include "ui/dialogs/ViewDialogs.h"
#include "ui/framework/FileDialogs.h"

namespace {

// An empty result means that the user cancelled, so a caller has to test for it before it opens a
// file.
std::u16string AskPdfFile(std::u16string_view title) {
  TSaveDialog dialog;
  dialog.Title = "Imprimer dans un fichier PDF";
  dialog.Filter = "Document PDF (*.pdf)|*.pdf";
  // FileName carries the proposal in and the chosen path out; a title "Rapport" is proposed as
  // "Rapport.pdf".
  dialog.FileName = std::u16string(title) + u".pdf";
  return dialog.Execute() ? dialog.FileName : std::u16string();
}

}  // namespace

// Each hook holds one function, and a later assignment to the same hook replaces it. ChoosePdfFile
// and AskStyleList are hooks of their own, outside CommandHost.
void InstallDialogs() {
  ChoosePdfFile = AskPdfFile;
  CommandHost.EditCharFormat = EditFontOfText;
  CommandHost.EditParFormat = EditParFormat;
  CommandHost.EditBorders = EditBorders;
  CommandHost.EditTabs = EditTabs;
  CommandHost.EditPageSetup = EditPageSetup;
  CommandHost.EditPageNumbering = ExecutePageNumFormatDialog;
  CommandHost.AskPageNumberPlace = ExecutePageNumberDialog;
  CommandHost.EditDropCap = ExecuteDropCapDialog;
  CommandHost.EditList = ExecuteListDialog;
  AskStyleList = ExecuteStyleListDialog;
  CommandHost.ChooseBulletSymbol = ChooseBulletSymbol;
  CommandHost.AskBookmarkName = AskBookmarkName;
  CommandHost.ShowBookmarks = ShowBookmarks;
  CommandHost.EditHyperlink = EditHyperlink;
  CommandHost.EditStyles = EditStyles;
  CommandHost.AskPasteFormat = ExecutePasteSpecialDialog;
  CommandHost.AskDateTime = ExecuteDateTimeDialog;
  CommandHost.AskField = ExecuteFieldDialog;
  AddFindCommands();
  AddExportCommands();
  AddSavedSearchCommands();
  AddGoToCommands();
  AddHotKeysCommand();
  AddBatchConversionCommand();
  AddDefaultLanguageCommand();
  AddSymbolCommands();
  AddNotesDialogCommands();
  AddTocDialogCommands();
  AddIndexDialogCommands();
  AddEnvelopeCommands();
  AddAddressCommands();
  AddSoundCommands();
  AddColumnsCommand();
  AddObjectChooserCommand();
  CommandHost.Print = PrintWithDialog;
  CommandHost.AskZoom = AskZoom;
  CommandHost.EditSpotOptions = EditSpotOptions;
  InstallObjectDialogs();
  CommandHost.AskFontScale = AskFontScale;
  CommandHost.AskLanguage = AskLanguage;
}
