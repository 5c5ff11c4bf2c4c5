/*
 * Connects the commands with the dialogs that they open. The commands call function slots, most of
 * them in CommandHost, and InstallDialogs fills these with the functions of the dialogs, so it has
 * to run before a command relies on one of them. Other dialogs bring their own commands, which are
 * added by a call each. Only the two slots for character and paragraph formats need an adapter,
 * which adds how much of the format is to be edited.
 */
#include "commands/CommandHost.h"
#include "commands/formatting/ListCommands.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Printing.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/BatchConversionDialog.h"
#include "ui/dialogs/files/ExportDialogs.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/dialogs/finding/GoToForm.h"
#include "ui/dialogs/finding/SavedSearchDialogs.h"
#include "ui/dialogs/formatting/ListDialogs.h"
#include "ui/dialogs/inserting/BookmarkDialogs.h"
#include "ui/dialogs/inserting/InsertDialogs.h"
#include "ui/dialogs/inserting/LinkDialogs.h"
#include "ui/dialogs/keys/HotKeyDialogs.h"
#include "ui/dialogs/objects/ObjectDialogs.h"
#include "ui/dialogs/options/SoundDialog.h"
#include "ui/dialogs/pages/ColumnsDialog.h"
#include "ui/dialogs/references/ReferenceDialogs.h"
#include "ui/dialogs/windows/ViewDialogs.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/dialogs/FileDialogs.h"

namespace {

// An empty result means that the user cancelled. The title of the document becomes the proposed
// name, so "Lettre" gives "Lettre.pdf".
std::u16string AskPdfFile(std::u16string_view title) {
  TSaveDialog dialog;
  dialog.Title = "Imprimer dans un fichier PDF";
  dialog.Filter = "Document PDF (*.pdf)|*.pdf";
  dialog.FileName = std::u16string(title) + u".pdf";
  return dialog.Execute() ? dialog.FileName : std::u16string();
}

// The format painter carries as much as the user wants.
TFormatExtent ExtentInHand() { return GetMouseTool() == mtFormatPainter ? PartialFormat : WholeFormat; }

}  // namespace

void InstallDialogs() {
  ChoosePdfFile = AskPdfFile;
  // The extent is found when the command runs and not at installation, since the mouse tool may
  // change between two calls.
  CommandHost.EditCharFormat = [](TDoc& doc, TCharFormat& format) {
    return EditFontOfText(doc, format, ExtentInHand());
  };
  // The function called here is the free one with three parameters, not the slot of the same name.
  CommandHost.EditParFormat = [](TDoc& doc, TParFormat& format) { return EditParFormat(doc, format, ExtentInHand()); };
  // From here on the functions fit their slots and are assigned as they are; a changed parameter
  // list in a dialog needs a lambda like the two above.
  CommandHost.EditBorders = EditBordersOfText;
  CommandHost.EditTabs = EditTabsOfText;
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
