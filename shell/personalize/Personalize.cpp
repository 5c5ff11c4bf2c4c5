/*
 * Runs the wizard and decides what remains of its changes. RunPersonalizeWizard copies the
 * settings and the state of the window, lets the dialog change the live settings, then closes the
 * demonstration and puts the window back; the settings return too unless the dialog ended with
 * mrOk. OfferPersonalizing asks first and then takes the same path.
 */
#include "shell/personalize/Personalize.h"

#include "commands/CommandTable.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/Options.h"
#include "foundation/sounds/SoundManager.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/NewDocumentFont.h"
#include "shell/personalize/PersonalizeForm.h"
#include "shell/window/FullScreen.h"
#include "shell/window/MainForm.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/DefaultButton.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/framework/App.h"

namespace {

// Stops in mid-sentence: both users append an ending of their own, so the space at the end must
// stay.
constexpr const char* MoreOptions =
    "Un clic droit sur la plupart des composants de l'interface de Veltrano vous offrira ";

// All that the pages can change.
struct TSavedSettings {
  TGlobalDynamicOptions Options = GlobalOptions;
  TViewControls Controls = NormalControls;
  std::u16string Backups = BackupFolder;
  TColorModes Colors = ColorModes();
  TToolbarSettings Banded = GetToolbarManager().BandedLayout, Classic = GetToolbarManager().ClassicLayout;
  TSoundSettings Sounds = SoundManager().Settings;

  void Restore() const {
    GlobalOptions = Options;
    NormalControls = Controls;
    BackupFolder = Backups;
    ColorModes() = Colors;
    GetToolbarManager().BandedLayout = Banded;
    GetToolbarManager().ClassicLayout = Classic;
    // Colours and toolbars are applied after all the assignments above, so that they are drawn
    // from the restored values.
    ApplyColorMode();
    ApplyToolbarLayout();
    // The exchange puts the saved sounds in force and returns the wizard's, so the scheme is
    // loaded again only if the two differ.
    if (std::exchange(SoundManager().Settings, Sounds) != Sounds) SoundManager().LoadScheme();
  }
};

// The main window is as large as can be and shows pages, for so long.
class TStage {
 public:
  TStage() {
    MainForm().SetWindowState(wsMaximized);
    if (!ViewOptions.ToolbarsShown) ExecuteCommand(cmShowToolbars);
    ShowActiveDocument(vmPageLayout);
  }
  void Leave() const {
    // The document may have been closed while the wizard ran, so it is looked up before the
    // pointer is used. If none was active, only the modes for new documents and the window's state
    // are put back.
    if (active_ && DocDispatcher().Docs.Contains(active_)) {
      DocDispatcher().Activate(*active_);
      ShowActiveDocument(activeView_);
    }
    // TDemonstration::MakeDocuments switches this to page layout. It is put back here, and not
    // only in Restore, because Restore is left out when the wizard is finished.
    GlobalOptions.ViewMode = newView_;
    GlobalOptions.ViewModeTXT = newTextView_;
    MainForm().SetWindowState(state_);
  }

 private:
  static void ShowActiveDocument(TViewMode mode) {
    if (!ActiveDocument() || ActiveDocument()->ViewMode == mode) return;
    ExecuteCommand(mode == vmPageLayout ? cmPageView : mode == vmDraftPartial ? cmDraftView : cmPlainDraftView);
  }

  // These initialisers run before the constructor's body, so they hold the window and view as they
  // were before it maximises the one and switches the other.
  const TWindowState state_ = MainForm().GetWindowState();
  TDoc* const active_ = ActiveDocument();
  const TViewMode activeView_ = active_ ? active_->ViewMode : vmPageLayout;
  const uint8_t newView_ = GlobalOptions.ViewMode, newTextView_ = GlobalOptions.ViewModeTXT;
};

void TellHowToComeBack(bool finished) {
  Host().ShowMessageBox(
      std::string(finished ? "Le traitement de texte Veltrano est prêt à être utilisé.\r\r" : "") +
          "Pour rouvrir la boîte de dialogue \"Personnalisation express\" à l'avenir, cliquez sur la commande de menu "
          "principal \"Outils | Personnalisation express...\"\r\rLes commandes des menus principaux \"Affichage\" et "
          "\"Outils\" comprennent des options de personnalisation supplémentaires. " +
          MoreOptions + "également des options supplémentaires.",
      bkInformation, bbOk);
}

}  // namespace

void RunPersonalizeWizard(bool firstRun) {
  SetFullScreen(false);
  if (GetCheckState(cmPrintPreview) == csOn) ExecuteCommand(cmPrintPreview);
  // Copied before the stage and the form change anything, so that a cancel leads back to the state
  // before the wizard.
  const TSavedSettings saved;
  const TCharFormat usualFont = ReadFontOfNewDocuments();
  const TStage stage;
  TDemonstration demonstration;
  TPersonalizeForm form(demonstration, usualFont, firstRun);
  const bool finished = form.ShowModal() == mrOk;
  demonstration.End();
  // The program may have been ended while the dialog was open; then neither window nor settings
  // are touched any more.
  if (App->Terminated) return;
  stage.Leave();
  if (!finished) saved.Restore();
  // The form changes only its own copy of the font, so a cancel has nothing to undo here, and an
  // unchanged font isn't written.
  if (finished && form.GetChosenFont() != usualFont) SaveFontOfNewDocuments(form.GetChosenFont());
  if (firstRun) TellHowToComeBack(finished);
}

void OfferPersonalizing() {
  constexpr int buttonYes = 0, buttonNo = 1;
  NextBox.Captions[buttonYes] = "&Oui, faisons-le maintenant";
  NextBox.Captions[buttonNo] = "&Non, je le ferai plus tard";
  NextBox.WideButtons = true;
  const int answer = Host().ShowMessageBox(
      "Merci d'installer le traitement de texte Veltrano.\r\rVoulez-vous configurer Veltrano à votre convenance tout "
      "de suite ? Ça se fera très rapidement.\r",
      bkConfirmation, bbYes | bbNo);
  if (answer == mrYes) return RunPersonalizeWizard(true);
  if (App->Terminated) return;
  Host().ShowMessageBox(
      std::string("Vous pourrez toujours personnaliser Veltrano à votre guise plus tard en utilisant les commandes des "
                  "menus principaux \"Affichage\" et \"Outils\". ")
          .append(MoreOptions)
          .append("des options supplémentaires."),
      bkInformation, bbOk);
}

void AddPersonalizeCommands() {
  static const TCommand commands[] = {
      {{cmPersonalize}, Always, [](const TCommandCall&) { RunPersonalizeWizard(false); }},
  };
  AddCommands(commands);
}
