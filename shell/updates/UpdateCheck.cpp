/*
 * Asks the site for a newer Veltrano, downloads its installer and has it follow when the program
 * ends. RunUpdateCheck shows a form whose button works twice: the first press fetches the signed
 * description, the second the installer that it names. Both downloads go through Fetch, which
 * keeps the window alive and lets the user stop. The form leaves the installer's path in Installer
 * for RequestRestart, and the caller must then quit, as the command does.
 */
#include "shell/updates/UpdateCheck.h"

#include "commands/CommandTable.h"
#include "foundation/core/Host.h"
#include "foundation/core/Restart.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/net/Download.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/Text.h"
#include "platform/Drives.h"
#include "platform/Nls.h"
#include "platform/Signatures.h"
#include "platform/System.h"
#include "shell/installation/Installation.h"
#include "shell/installation/WizardForm.h"
#include "shell/updates/Site.h"
#include "shell/updates/UpdateDescription.h"
#include "ui/HelpCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/framework/App.h"

namespace {

constexpr std::u16string_view DescriptionName = u"update_veltrano_fr.txt";
// One mebibyte for the description, and for its signature too; one gibibyte for the installer.
constexpr int64_t MaxDescriptionBytes = 1 << 20, MaxInstallerBytes = 1 << 30;
constexpr int DaysBetweenChecks = 30, ProgressSteps = 1000;

// The folder isn't among the temporary files, which go when the program ends.
std::u16string GetUpdateFolder() { return GetAppFolder(AppDataFolder).append(UpdateFolderName); }

void TellNotAuthentic() {
  Host().ShowMessageBox(
      "Les fichiers reçus du site ne portent pas la signature de Veltrano, ou ont été altérés.\r\rLa mise à jour est "
      "abandonnée : rien n'a été installé.",
      bkError, bbOk);
}

class TCheckUpdateForm : public TWizardForm {
 public:
  TCheckUpdateForm() : TWizardForm("Mise à jour de Veltrano", "Continuer >", {{"icon", "Veltrano"}}) {
    HelpContext = htUpdate;
    monthly_->SetChecked(GeneralOptions.Flags & gfMonthlyUpdateCheck);
    details_->SetReadOnly(true);
    details_->SetScrollBars(ssVertical);
    ShowPage(
        {AddText("Lorsque vous aurez cliqué sur le bouton \"Continuer\" ci-dessous, Veltrano tentera d'établir une "
                 "liaison Internet avec notre serveur afin de déterminer s'il y existe une version plus "
                 "récente.\r\r\rCliquez sur \"Continuer\" pour vérifier tout de suite s'il existe une version plus "
                 "récente de Veltrano, ou bien cliquez sur \"Fermer\" si vous ne souhaitez pas faire cette "
                 "vérification pour le moment.",
                 PageWidth),
         monthly_});
    DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  }
  // The choice is stored however the form is closed, also when the user gives up the check.
  ~TCheckUpdateForm() override {
    GeneralOptions.Flags &= ~gfMonthlyUpdateCheck;
    if (monthly_->GetChecked()) GeneralOptions.Flags |= gfMonthlyUpdateCheck;
  }

  std::u16string Installer;  // when it has arrived, and is the one described

 private:
  // Runs at each press of the button, and an empty Version tells that no description has been
  // accepted yet. Setting ModalResult ends the form; after ShowChanges it is left alone, so the
  // form waits for the second press.
  void Proceed() override {
    DlgButtons->Row[dbCancel]->SetCaption("Annuler");
    // Fetch handles messages while it downloads, so a button left enabled could start Proceed a
    // second time inside the first.
    DlgButtons->Row[dbOk]->SetEnabled(false);
    stopped_ = false;
    if (!update_.Version.empty()) {
      ModalResult = FetchInstaller() ? mrOk : mrCancel;
    } else if (FetchDescription()) {
      ShowChanges();
    } else {
      ModalResult = mrCancel;
    }
  }

  // Only the long download of the installer is worth a question; at other times cancelling is
  // accepted at once. The answer stays in stopped_, where the progress function and Fetch find it.
  bool MayCancel() override {
    stopped_ = !downloading_ || Host().ShowMessageBox("Voulez-vous vraiment renoncer à la mise à jour de Veltrano ?",
                                                      bkConfirmation, bbYes | bbNo) == mrYes;
    return stopped_;
  }

  bool Fetch(std::u16string_view path, const std::u16string& fileName, int64_t maxBytes) {
    // True only if the file arrived and nobody stopped it, even at the last moment.
    return HttpDownloadFile({.Address = Site.Page(path),
                             .FileName = fileName,
                             .Secure = true,
                             .MaxBytes = maxBytes,
                             .Progress =
                                 [this](int64_t received, int64_t length) {
                                   // The length may be unknown, and dividing by zero must be
                                   // avoided. 5 of 20 million bytes give position 250 of 1000; the
                                   // product is made in 64 bits, as it wouldn't fit in an int.
                                   if (length > 0) progress_->SetPosition(int(received * ProgressSteps / length));
                                   App->ProcessMessages();
                                   // Handling messages may have set ModalResult, for instance by a
                                   // click on "Annuler". If the user then decides to go on, it is
                                   // cleared, or the form would close after all. Once stopped_ is
                                   // set, the question isn't asked again.
                                   if (ModalResult && !stopped_ && !MayCancel()) ModalResult = mrNone;
                                   return !stopped_ && !App->Terminated;
                                 }}) &&
           !stopped_;
  }

  bool FetchDescription() {
    ShowPage(
        {AddText("Appel du site " + WideToUtf8(ParseUrl(Site.Address).Host) + ". Veuillez patienter...", PageWidth)});
    const std::u16string file = MakeTempFileName(".tmp");
    if (!Fetch(DescriptionName, file, MaxDescriptionBytes)) return false;
    // The text has to be in memory before the next download, which puts the signature into the
    // same file.
    const std::string text = LoadFileBytes(file);
    if (!Fetch(std::u16string(DescriptionName) + u".sig", file, MaxDescriptionBytes)) return false;
    // The signature is checked over the very bytes that are read as a description afterwards.
    // Nothing in them is used before that.
    const bool authentic = IsSignedBy(Site.PublicKey, text, LoadFileBytes(file));
    DeleteFileW(file);
    if (!authentic) return TellNotAuthentic(), false;
    update_ = ReadUpdateDescription(text);
    // An empty version is the answer that there is nothing newer. Proceed then closes the form.
    if (update_.Version.empty()) {
      Host().ShowMessageBox(
          "Vous utilisez la version la plus récente de Veltrano.\r\rN'hésitez pas à vérifier de nouveau à une date "
          "ultérieure.",
          bkInformation, bbOk);
    }
    return !update_.Version.empty();
  }

  void ShowChanges() {
    details_->SetTextW(update_.Changes);
    std::vector<TLayout> page{
        AddText("La version " + EscapeCaption(WideToUtf8(update_.Version)) +
                    " de Veltrano est disponible. Comparée à la version dont vous disposez actuellement, cette toute "
                    "dernière version de Veltrano comprend les changements suivants :",
                PageWidth, true),
        TLayout(details_).Growing()};
    // The link to more details is optional in a description, and the button appears only with it.
    if (!update_.DetailsAddress.empty()) {
      page.push_back(AddButton("Plus de détails...", [this] { ShellOpen(update_.DetailsAddress); }));
    }
    page.push_back(AddText("Cliquez sur \"Mettre à jour\" pour continuer.", PageWidth, true));
    ShowPage(std::move(page));
    DlgButtons->Row[dbOk]->SetCaption("Mettre à jour >");
    // From here on Version is filled, so the next press leads to FetchInstaller.
    DlgButtons->Row[dbOk]->SetEnabled(true);
    FocusControl(DlgButtons->Row[dbOk]);
    PlayEventSound(esInformation);
  }

  bool FetchInstaller() {
    progress_->SetParams(0, 0, ProgressSteps);
    ShowPage({AddText("Veltrano prépare sa mise à jour. Veuillez patienter, SVP...", PageWidth, true), progress_});
    CreateDirectoryW(GetUpdateFolder());
    // Each download gets a folder of its own within the update folder, so that a failed one can be
    // removed whole. An empty name means that it couldn't be made.
    const std::u16string folder = CreatePrivateFolder(GetUpdateFolder(), u"");
    if (folder.empty()) {
      Host().ShowMessageBox("Impossible de créer le dossier \"" + WideToUtf8(GetUpdateFolder()) + "\".", bkError, bbOk);
      return false;
    }
    const std::u16string file = folder + u"/Veltrano - Installation.exe";
    // Set only around the download, since it is what makes MayCancel ask first.
    downloading_ = true;
    const bool arrived = Fetch(update_.InstallerPath, file, MaxInstallerBytes);
    downloading_ = false;
    // The hash comes from the description whose signature was checked, and so ties the installer
    // to that signature as well. Installer is set only when it matches.
    if (arrived && SameTextAscii(Sha256(LoadFileBytes(file)), update_.InstallerHash)) {
      MakeExecutable(file);  // a stick may know no permissions, and goes by the name
      Installer = file;
      return true;
    }
    DeleteFolderTree(folder);
    // The warning is for a file that arrived with another hash; a download that failed or was
    // stopped ends without this message.
    if (arrived) TellNotAuthentic();
    return false;
  }

  TUpdate update_;
  bool downloading_ = false, stopped_ = false;
  TCheckBox* const monthly_ = AddCheck("&Rappelez-moi tous les mois de vérifier s'il existe une\rversion plus récente");
  TMemo* const details_ = new TMemo(this);
  TProgressBar* const progress_ = new TProgressBar(this);
};

// The site and its news need only an address. The update also needs the public key, without which
// no description could be checked.
TDisabledReason NeedsSite(const TCommandCall& call) {
  return (call.Id == cmUpdate ? Site.HasUpdates() : !Site.Address.empty())
             ? Enabled
             : "cet exemplaire de Veltrano n'est rattaché à aucun site Web";
}

}  // namespace

// With the last check on day 700, day 729 is too early and day 730 is due. Builds without updates
// are never due, whatever the option says.
bool IsUpdateCheckDue() {
  return Site.HasUpdates() && GeneralOptions.Flags & gfMonthlyUpdateCheck &&
         DateToDayNumber(GetLocalTime()) - GeneralOptions.LastChkForUpd >= DaysBetweenChecks;
}

bool RunUpdateCheck() {
  // Noted before the form opens, so a check that fails or is given up also puts off the next
  // reminder by 30 days.
  GeneralOptions.LastChkForUpd = DateToDayNumber(GetLocalTime());
  TCheckUpdateForm form;
  // The second question comes only when the installer is ready. Refusing it returns false and
  // leaves the file where it is, for DeleteDownloadedInstaller to remove.
  if (form.ShowModal() != mrOk ||
      Host().ShowMessageBox(
          "Veltrano va maintenant se fermer pour permettre au processus de mise à jour de se poursuivre.",
          bkInformation, bbOk | bbCancel) != mrOk) {
    return false;
  }
  // The installer is given the folder of this program after "-d". This only files the request; the
  // program goes on until the caller quits.
  RequestRestart({form.Installer, u"-d" + ProgramFolder});
  return true;
}

void DeleteDownloadedInstaller() {
  // Another running instance may still be downloading into the folder or be about to start the
  // installer, so it is removed only when this is the only one.
  if (FolderExists(GetUpdateFolder()) && Host().CountRunningInstances() == 1) DeleteFolderTree(GetUpdateFolder());
}

void AddUpdateCommands() {
  static const TCommand commands[] = {
      {{cmWebSite}, NeedsSite, [](const TCommandCall&) { OpenHyperlink(Site.Page(u"")); }},
      {{cmNews}, NeedsSite, [](const TCommandCall&) { OpenHyperlink(Site.Page(u"nouvelles/")); }},
      {{cmUpdate},
       NeedsSite,
       [](const TCommandCall&) {
         // Quits only on true, that is, after the restart has been requested.
         if (RunUpdateCheck()) CommandHost.Quit();
       }},
  };
  AddCommands(commands);
}
