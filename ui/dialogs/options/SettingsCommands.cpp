// The settings as a whole: applying them, handing them on, and going back to those of a new installation.
#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/core/Restart.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "platform/Instances.h"
#include "platform/SafeFiles.h"
#include "platform/System.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/dialogs/options/OptionsDialog.h"
#include "ui/framework/App.h"

// May stay empty; ApplyOptionsToUI tests it before the call.
std::function<void()> OnOptionsApplied;

namespace {

// 64 MiB, that is 67,108,864 bytes. CheckSettingsFile doesn't load a larger file.
constexpr int64_t LargestSettingsFile = 64 << 20;

void TellCannotCreate(std::u16string_view fileName) {
  Host().ShowMessageBox("Impossible de créer le fichier \"" + WideToUtf8(fileName) + "\".", bkError, bbOk);
}

void TrimSearchHistories() {
  // The smaller of the two sizes means that a list is cut but never filled up: with Histories at
  // 20, 30 entries become 20 and 10 stay 10. The entries at the end are the ones dropped.
  for (auto* history : {&FindReplaceOptions.Find, &FindReplaceOptions.Replace})
    history->resize(std::min(history->size(), static_cast<size_t>(GeneralOptions.Histories)));
  if (TFindReplaceForm* form = TFindReplaceForm::Find()) form->ShowOptions();
}

// Answers mrYes for the reset.
class TFactSettingsForm : public TQuestionForm {
 public:
  TFactSettingsForm() : TQuestionForm("Options d'origine") {
    HelpContext = htFactorySettings;
    // Cancel is the only standard button, so the form has no OK; the reset goes through its own
    // button and mrYes.
    DlgButtons->Buttons = 1 << dbCancel;
    constexpr int width = 400;
    TButton* const look = AddButton("&Lancer un second exemplaire", [this] { StartSecondInstance(); });
    TButton* const reset = AddButton("&Rétablir et redémarrer", [this] { ModalResult = mrYes; });
    Arrange(InColumn(
        {InGroup("Essayer les options d'origine",
                 InColumn({AddText("Un second exemplaire de Veltrano s'ouvre tel qu'il était à son installation. Il ne "
                                   "retient rien : vos réglages restent les vôtres.",
                                   width),
                           look})),
         InGroup("Revenir aux options d'origine",
                 InColumn({AddText("Vos options, barres d'outils, raccourcis et couleurs sont remplacés par ceux "
                                   "d'origine. Vos abréviations, vos exceptions, vos recherches enregistrées et les "
                                   "formats de votre palette disparaissent avec eux. Vos documents, modèles et "
                                   "dictionnaires ne sont pas touchés.",
                                   width),
                           AddText("L'ancien fichier de réglages reste à côté du nouveau. Pour le reprendre, "
                                   "importez-le depuis les options.",
                                   width),
                           reset}))}));
    SetActiveControl(DlgButtons->Row[dbCancel]);  // a stray Enter starts nothing
  }

 private:
  void StartSecondInstance() {
    // Closes the dialog only when the second program has started. In the other two cases the user
    // gets a message and can still choose the reset or cancel.
    if (IsSettingsFreeInstanceRunning()) {
      Host().ShowMessageBox("Un exemplaire de Veltrano est déjà ouvert avec les options d'origine.", bkInformation,
                            bbOk);
    } else if (StartProgram({ProgramPath, u"-dls", u"-dss"})) {
      ModalResult = mrCancel;
    } else {
      Host().ShowMessageBox("Impossible de lancer un second exemplaire de Veltrano.", bkError, bbOk);
    }
  }
};

// Years of work may be in them: "Veltrano (1).ini" and so on stay beside the new file. Answers the copy's path.
std::u16string KeepSettings() {
  const std::u16string path = GetSettingsFilePath(), stem = ChangeFileExt(path, u"");
  std::u16string copy;
  // The name is empty at first, so the body runs once before the disk is asked. If \"(1)\" exists,
  // the second pass builds \"(2)\", and so on to the first free number; an earlier copy is not
  // overwritten.
  for (int number = 1; copy.empty() || GetFileInfo(copy).Exists; number++) {
    copy = stem + u" (" + Utf8ToWide(std::to_string(number)) + u").ini";
  }
  // Written from the options in memory, not copied from the file on disk, so changes not yet saved
  // there are kept as well. A failure leaves as EAbort, which FactorySettingsCommand catches.
  GetOptionsHolder().WriteTo(GlobalOptions, copy);
  MakePrivate(copy);
  return copy;
}

// The next run reads no settings, and writes its own over them.
void FactorySettingsCommand(const TCommandCall&) {
  if (TFactSettingsForm().ShowModal() != mrYes) return;
  std::u16string kept;
  // The copy must exist before a restart is requested. If it can't be written, the command ends
  // here and the settings stay as they are.
  try {
    kept = KeepSettings();
  } catch (const EAbort&) {
    return TellCannotCreate(GetSettingsFilePath());
  }
  RequestRestart({ProgramPath, u"-dls", u"-sfn", GetSettingsFilePath()});
  CommandHost.Quit();
  // Quit may not go through. The program then runs on with its settings, and the copy just made
  // would be a needless one.
  if (!App->QuitPosted) DeleteFileW(kept);
}

}  // namespace

// Brings the running program into line with GlobalOptions and ColorModes(). The options and
// colours come first, then the lists and spelling checkers that depend on them, then the
// documents; the windows are laid out last, when fonts and the main window's share are done.
void ApplyOptionsToUI() {
  ApplyOptions();
  ApplyColorMode();
  TrimRecentLists();
  TrimSearchHistories();
  ReloadCheckers();
  for (TDoc* doc : CommandHost.Documents()) {
    doc->StateFlags.set(sfCollapsedRangesStale);
    // The new options may hide the paragraph that holds the caret. The collapsed text is then
    // opened, so that the user doesn't type out of sight.
    if (doc->IsParHidden(doc->Caret.Par)) doc->ExpandCollapsed(doc->Selection);
  }
  if (FontManager->OnRefresh) FontManager->OnRefresh();  // lines break anew, lists of fonts are filled again
  if (OnOptionsApplied) OnOptionsApplied();
  CommandHost.RelayoutWindows();
}

bool ExportSettings(const TGlobalDynamicOptions& options, std::u16string_view fileName) {
  try {
    // Raised for the time of the write only; the scope puts the old value back when WriteTo
    // throws, too.
    const TValueScope exporting(ExportingSettings, true);
    GetOptionsHolder().WriteTo(options, fileName);
    return true;
  } catch (const EAbort&) {
    TellCannotCreate(fileName);
    return false;
  }
}

bool CheckSettingsFile(std::u16string_view fileName) {
  const bool small = GetFileSizeByName(fileName) <= LargestSettingsFile;
  // A file over the limit is replaced by an empty storage, so the tests below need no case of
  // their own for it.
  const TSettingsStorage settings = small ? TSettingsStorage(fileName) : TSettingsStorage();
  // Two conditions: a version number marks the file as settings, and IsWhole finds a file cut
  // short. The message below names the one that failed.
  if (settings.LastRunVersion() > 0 && IsWhole(settings)) return true;
  Host().ShowMessageBox("Le fichier \"" + WideToUtf8(fileName) + "\" " +
                            (settings.LastRunVersion() > 0 ? "est incomplet : la fin de ses réglages manque."
                                                           : "ne contient pas de réglages de Veltrano."),
                        bkError, bbOk);
  return false;
}

// Whoever has made the settings doesn't decide that programs are opened and secrets copied without a question.
std::string WithItsQuestions(std::u16string_view fileName) {
  TSettingsStorage settings(fileName);
  settings.OpenSection("General");
  std::string answers = settings.ReadBinary("OptMsg"), kept;
  // The answers are pairs of bytes, the message first and its answer second. Of five bytes, the
  // pairs at 0 and 2 are looked at and the odd last byte is dropped. A pair left out means that
  // its question is asked again.
  for (size_t i = 0; i + 1 < answers.size(); i += 2) {
    if (answers[i] != omOpenLinkedFile && answers[i] != omSecretOnClipboard) kept += answers.substr(i, 2);
  }
  settings.WriteBinary("OptMsg", kept);
  settings.OpenSection("OptMsg");  // where old versions kept them
  settings.Remove("Count");
  return AddUtf8Bom(settings.GetText());
}

// The new file is whole before the program agrees to end, and takes the old one's place only then.
bool ImportSettings(std::u16string_view fileName) {
  // Checked here even though the options dialog has done so, since this function can be called by
  // itself.
  if (!CheckSettingsFile(fileName)) return false;
  const std::string bytes = WithItsQuestions(fileName);
  const std::u16string path = GetSettingsFilePath();
  try {
    CreateFolderPath(ExtractFilePath(path));
    // Until Commit the old settings stay in place, so each early return below leaves them
    // untouched.
    TReplaceFileStream file(path);
    file.WriteBuffer(bytes.data(), static_cast<int64_t>(bytes.size()));
    if (!AskRestartAfterChange()) return false;
    CommandHost.Quit();
    // Quit doesn't tell whether it succeeded; QuitPosted does. If the program stays open, its
    // settings must not be replaced under it.
    if (!App->QuitPosted) return false;
    file.Commit();
    MakePrivate(path);
    // Set only after Commit, so a failed import never marks the settings as replaced. The
    // assignment is also the answer.
    return SettingsReplaced = true;
  } catch (const EAbort&) {
    TellCannotCreate(path);
    return false;
  }
}

void AddOptionsCommands() {
  static const TCommand commands[] = {
      {{cmOptions}, Always, [](const TCommandCall&) { ExecuteOptionsDialog(); }},
      {{cmColorOptions}, Always, [](const TCommandCall&) { ExecuteOptionsDialog(opColors); }},
      {{cmSpellingOptions}, NeedsDocument, [](const TCommandCall&) { ExecuteOptionsDialog(opSpelling); }},
      {{cmFactorySettings}, Always, FactorySettingsCommand},
  };
  AddCommands(commands);
}
