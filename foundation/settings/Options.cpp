/*
 * Defines the option records the whole program shares. GlobalOptions holds the settings in force
 * and EditedOptions a second full set; the references below name parts of GlobalOptions, so a
 * change through ViewOptions is a change in GlobalOptions.View. The remaining records stand alone
 * and have no edited twin here. The pane rules at the end bring the control board's fields into
 * agreement with one another.
 */
#include "foundation/settings/Options.h"
#include "foundation/settings/ToolOptions.h"

#include "foundation/files/Environment.h"
#include "foundation/settings/BoardPanes.h"

TGlobalDynamicOptions GlobalOptions, EditedOptions;
TGeneralOptions& GeneralOptions = GlobalOptions.General;
TLastChoices& LastChoices = GlobalOptions.Last;
TViewOptions& ViewOptions = GlobalOptions.View;
TEditOptions& EditOptions = GlobalOptions.Edit;
TLoadSaveOptions& LoadSaveOptions = GlobalOptions.LoadSave;
TEnvelopeOptions EnvelopeOptions;
TPrintOptions PrintOptions;
TSaveAsWebOptions SaveAsWebOptions;
TClipLibraryOptions ClipLibraryOptions;
TAutocorrectGeneralOptions AutocorrectOptions;
TFindReplaceOptions FindReplaceOptions;
TPreviewOptions PreviewOptions;
TReloadOptions ReloadOptions;
TViewControls NormalControls, PreviewControls = DefaultPreviewControls;
std::u16string BackupFolder;

std::u16string FavoritesFolder() { return GetAppFolder(UserFolder) + u"Favoris/"; }
std::u16string AddressBookFolder() { return GetAppFolder(UserFolder) + u"Carnets d'adresses/"; }
std::u16string ClipLibraryFolder() { return GetAppFolder(UserFolder) + u"Collections d'inserts/"; }

void TViewOptions::NormalizePanes() {
  // Gives the highest pane in a set: bits 1 and 2 (value 6) give 2. An empty set gives 0.
  const auto highest = [](int panes) {
    int pane = PaneCount - 1;
    while (pane > 0 && !(panes >> pane & 1)) --pane;
    return static_cast<uint8_t>(pane);
  };
  // With every pane disabled, pane 0 is enabled again, so there is one to choose.
  if ((DisabledPanes & AllPanes) == AllPanes) DisabledPanes &= ~1;
  if (DisabledPanes >> CurrentPanes[0] & 1) CurrentPanes[0] = highest(~DisabledPanes & AllPanes);
  if (BoardMode != 2) {
    SecondBoardPanes = 0;
    return;
  }
  // The second board may show neither a disabled pane nor the first board's current one.
  SecondBoardPanes &= static_cast<uint16_t>(~DisabledPanes & ~(1 << CurrentPanes[0]));
  if (SecondBoardPanes == 0)
    BoardMode = 0;
  else if (!(SecondBoardPanes >> CurrentPanes[1] & 1))
    CurrentPanes[1] = highest(SecondBoardPanes);
}
