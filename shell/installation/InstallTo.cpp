/*
 * Runs the wizard that copies the program to a removable drive or, when PortableMode is set, from
 * there to the PC. Proceed leads from the introduction to the destination page and then to the
 * copying, which is planned in the main thread and carried out by a worker thread. The worker
 * reports progress and asks its questions through the main thread, and its end closes the dialog.
 * After that EndCopying must come before Finish, because it fetches the skipped files and releases
 * the thread.
 */
#include "shell/installation/InstallTo.h"

#include "commands/CommandTable.h"
#include "foundation/core/Host.h"
#include "foundation/core/Threads.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "platform/Drives.h"
#include "platform/System.h"
#include "shell/installation/DriveControls.h"
#include "shell/installation/InstallLog.h"
#include "shell/installation/PortableCopy.h"
#include "shell/installation/WizardForm.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/framework/dialogs/MessageBoxes.h"

std::function<std::vector<std::u16string>(bool)> ListInstallDrives = [](bool removable) {
  std::vector<std::u16string> roots = ListDriveRoots(true);
  const std::u16string home = GetDriveInfo(GetUserFolder(TUserFolder::Home)).Root;  // which may be a share
  // The home folder's drive is offered even if the system's list leaves it out, but it still has
  // to pass the filter below.
  if (!std::ranges::count(roots, home)) roots.push_back(home);
  // The "/" is put back because roots come without it.
  std::erase_if(roots, [&](const std::u16string& root) { return IsOnRemovableDrive(root + u'/') != removable; });
  return roots;
};

namespace {

constexpr int DriveTimer = 2;

struct TTexts {
  const char *Caption, *Introduction, *Destination, *Postscript, *From, *To;
};
constexpr TTexts ToStick{
    PortableCaptions[0], PortableIntroductions[0], PortableDestinations[0], PortableNotes[0], "Computer", "Stick"};
constexpr TTexts ToPc{PortableCaptions[1], PortableIntroductions[1], PortableDestinations[1], PortableNotes[1], "Stick",
                      "Computer"};

// PortableMode means that the program runs from the stick, so the copy goes to the PC.
const TTexts& Texts() { return PortableMode ? ToPc : ToStick; }
std::u16string GetProgramsFolder() { return GetUserFolder(TUserFolder::Home) + u"/.local/lib"; }

// Owns the plan, but borrows the log and the progress bar from the form, which therefore must wait
// for the thread before it saves the log or goes away.
class TInstallThread : public TThread {
 public:
  TInstallThread(TCopyPlan plan, TInstallLog* log, TProgressBar& progress) : plan_(std::move(plan)), log_(log) {
    // The form still reads Copying.Skipped after the end and destroys the thread itself.
    FreeOnTerminate = false;
    progress.SetParams(0, 0, static_cast<int>(plan_.size()));
    Copying.GoOn = [this, &progress](int done) {
      RunInMainThread([&] { progress.SetPosition(done); });
      return MayGoOn();
    };
    Copying.AskAfterFailure = [this](const std::u16string& target) {
      // Stays the answer when the thread has been terminated, so that the copying ends without
      // another question.
      int answer = mrAbort;
      const std::string text = "Erreur lors de l'écriture du fichier \"" + WideToUtf8(target) + "\".";
      // Waits out a pause first, so that this question doesn't appear while MayCancel is asking
      // its own. RunInMainThread has to return only after the box is answered, as the answer is
      // read right behind it.
      if (MayGoOn())
        RunInMainThread([&] { answer = Host().ShowMessageBox(text, bkError, bbAbort | bbRetry | bbIgnore); });
      return answer;
    };
  }

  TCopying Copying;
  std::atomic<bool> Paused = false;

 private:
  // The second check turns a cancellation during the last file into a failure too.
  void Execute() override { ReturnValue = Copying.Run(plan_, log_) && MayGoOn(); }
  // Holds the worker while it is paused, looking every 20 ms. Termination ends the wait, so a
  // paused thread can still be stopped.
  bool MayGoOn() {
    while (Paused && !IsTerminated()) Sleep(20);
    return !IsTerminated();
  }
  const TCopyPlan plan_;
  TInstallLog* const log_;
};

class TInstallToForm : public TWizardForm {
 public:
  TInstallToForm()
      : TWizardForm(Texts().Caption, "Suite >",
                    {{"pictures", Texts().From}, {"pictures", "DownArrow"}, {"pictures", Texts().To}}) {
    HelpContext = htInstallTo;
    drives_->OnChange = [this](TComponent*) { ShowDrive(); };
    folders_->OnChange = [this](TComponent*) { destination_->SetTextW(Normalized(folders_->GetDirectory())); };
    ShowPage({AddText(Texts().Introduction, PageWidth)});
  }
  // The thread uses members of the form, so it has to be gone before they are.
  ~TInstallToForm() override { EndCopying(); }

  // Waits for the file in hand.
  void EndCopying() {
    // A second call, as from the destructor after Install, finds no thread and does nothing.
    if (!thread_) return;
    thread_->Terminate();
    thread_->WaitFor();
    // Has to be read before Destroy takes the thread and its list away.
    skipped_ = thread_->Copying.Skipped;
    std::exchange(thread_, nullptr)->Destroy();
    // Saved after a broken-off copying too, so that the files already put there are on record.
    if (log_) log_->Save();
  }

  void Finish() {
    const std::u16string program = folder_ + std::u16string(PortableProgramName);
    std::string text;
    // There is a log just when the target is the PC, so it also tells the two directions apart
    // here.
    if (log_) {
      AddShortcuts(folder_, *log_);
      // EndCopying has already saved the log, but the shortcuts have been added since.
      log_->Save();
      text =
          "Une copie non nomade de votre exemplaire de Veltrano a été installée avec succès sur votre PC.\r\rPour la "
          "lancer, double-cliquez sur l'icône de Veltrano sur votre Bureau.";
    } else {
      text = "Une copie nomade de votre exemplaire de Veltrano a été installée avec succès sur le lecteur \"" +
             WideToUtf8(drives_->GetDrive()) + "\".\r\rPour la lancer, exécutez le fichier suivant :\r\r" +
             WideToUtf8(program);
    }
    // Keeps the box at a readable height: of 12 skipped files, 10 are named and the last line says
    // "... et 2 de plus".
    constexpr size_t mostNamed = 10;
    if (!skipped_.empty()) text += "\r\rAttention, ces fichiers n'ont pas été copiés :\r";
    for (size_t i = 0; i < std::min(skipped_.size(), mostNamed); i++) text += "\r" + WideToUtf8(skipped_[i]);
    if (skipped_.size() > mostNamed) text += "\r... et " + std::to_string(skipped_.size() - mostNamed) + " de plus";
    Host().ShowMessageBox(text, skipped_.empty() ? bkInformation : bkWarning, bbOk);
    if (!log_) ShellOpen(folder_);
  }

 private:
  void Proceed() override {
    // The first press finds false and goes on to the destination page; each later one starts the
    // installation, also after a destination was refused.
    if (std::exchange(introduced_, true)) return Install();
    DlgButtons->Row[dbOk]->SetCaption("Installer");
    drives_->SetDrives(ListInstallDrives(!PortableMode));
    if (PortableMode) drives_->SetDrive(GetDriveInfo(GetProgramsFolder()).Root);
    UpdateDestination();
    // Sticks come and go while the page is open, so the list is read again every second.
    if (!PortableMode) AddTimer(DriveTimer, 1000);
  }

  bool MayCancel() override {
    if (!thread_ || copyEnded_) return true;
    // The worker stops before its next file while the question is open.
    thread_->Paused = true;
    const bool stops = Host().ShowMessageBox("Voulez-vous vraiment interrompre cette installation ?", bkConfirmation,
                                             bbNo | bbAbort) == mrAbort;
    // Terminate comes before the pause is lifted; the other way round the worker could begin
    // another file.
    if (stops) thread_->Terminate();
    thread_->Paused = false;
    return stops;
  }

  void Dispatch(TWndMessage& message) override {
    if (message.Msg != WM_TIMER || message.WParam != DriveTimer) return TWizardForm::Dispatch(message);
    // Once the copying has begun the drives stay as they are, since Finish names the chosen one.
    // The page is rebuilt just when the choice has changed, which leaves a typed destination alone
    // otherwise.
    if (!thread_ && drives_->SetDrives(ListInstallDrives(true))) UpdateDestination();
  }

  void UpdateDestination() {
    DlgButtons->Row[dbOk]->SetEnabled(drives_->HasDrives());
    // Returning here keeps ShowDrive from asking an empty list for its drive.
    if (!drives_->HasDrives()) {
      return ShowPage({AddText("\r\rVeuillez brancher un lecteur amovible sur cet ordinateur.", PageWidth, true)});
    }
    ShowPage({AddText(Texts().Destination, PageWidth), drives_, destination_, TLayout(folders_).Growing(),
              AddText(Texts().Postscript, PageWidth)});
    ShowDrive();
  }

  void ShowDrive() {
    const bool hasPrograms = PortableMode && GetDriveInfo(GetProgramsFolder()).Root == drives_->GetDrive();
    // An empty folder makes SetDirectory start at the root. Its OnChange fills in the destination.
    folders_->SetDirectory(drives_->GetDrive(), hasPrograms ? GetProgramsFolder() : u"");
    // Where the programs folder doesn't exist yet, the list stops at a folder above it and
    // OnChange has just proposed that one. So this has to come after SetDirectory.
    if (hasPrograms) destination_->SetTextW(Normalized(GetProgramsFolder()));
  }

  // The path on a drive of the right kind, and in a folder of its own.
  std::u16string Normalized(std::u16string path) const {
    TrimSpacesW(path);
    // Just the "~" is replaced; the "/" behind it stays.
    if (path.starts_with(u"~/")) path.replace(0, 1, GetUserFolder(TUserFolder::Home));
    const std::u16string drive = drives_->GetDrive();
    // A relative path counts from the drive: "Outils" on "/media/stick" becomes
    // "/media/stick/Outils".
    path = RemoveTrailingSlash(FullPath(path.starts_with(u'/') ? path : drive + u'/' + path));
    const std::u16string root = GetDriveInfo(path + u'/').Root;
    // The second test finds another drive mounted inside the chosen one: "/media/stick/X" begins
    // with the drive "", but its own root is longer.
    if (!(path + u'/').starts_with(drive + u'/') || (root.size() > drive.size())) {
      // A path on another drive of the right kind is accepted. Otherwise its root is exchanged:
      // with "/home" chosen, "/media/stick/X" becomes "/home/X".
      if (!std::ranges::count(ListInstallDrives(!PortableMode), root)) path.replace(0, root.size(), drive);
    }
    return path == drive || path == root || path == GetProgramsFolder() ? path + u"/Veltrano" : path;
  }

  void Install() {
    // The user may have typed into the field since it was last filled, so the path is normalized
    // again, and shown as it will be used.
    const std::u16string folder = Normalized(destination_->GetTextW());
    destination_->SetTextW(folder);
    folder_ = folder + u'/';
    // The plan would otherwise list the target among its own sources.
    if (LiesInCopiedFolder(folder_)) {
      Host().ShowMessageBox("Veltrano ne peut pas être installé à l'intérieur du dossier qu'il doit copier.", bkError,
                            bbOk);
      return;
    }
    // Must exist before the folder is made, so that each new folder on the way is noted.
    if (PortableMode) log_.emplace(folder_);
    if (!(log_ ? log_->MakeFolder(folder_) : CreateDirectoryW(folder_))) {
      Host().ShowMessageBox("Impossible de créer le dossier \"" + WideToUtf8(folder) + "\".", bkError, bbOk);
      return;
    }
    DlgButtons->Row[dbOk]->SetEnabled(false);
    ShowPage({AddText("Installation en cours. Veuillez patienter...", PageWidth), progress_});
    RedrawWindow(GetHandle(), nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);  // planning takes a moment
    thread_ = new TInstallThread(PlanCopy(folder_), log_ ? &*log_ : nullptr, *progress_);
    // Set before Resume, so that even a very short copying finds it.
    thread_->OnTerminate = [this](TThread& thread) {
      copyEnded_ = true;
      ModalResult = thread.ReturnValue ? mrOk : mrCancel;
      // An empty message wakes the loop, which then sees ModalResult.
      PostMessage(GetHandle(), WM_NULL, 0, 0);  // the loop is waiting
    };
    thread_->Resume();
  }

  bool introduced_ = false, copyEnded_ = false;
  std::u16string folder_;
  std::optional<TInstallLog> log_;  // on the PC
  std::vector<std::u16string> skipped_;
  TInstallThread* thread_ = nullptr;
  TDriveComboBox* const drives_ = new TDriveComboBox(this, !PortableMode);
  TEdit* const destination_ = new TEdit(this);
  TDirectoryListBox* const folders_ = new TDirectoryListBox(this);
  TProgressBar* const progress_ = new TProgressBar(this);
};

void Install(const TCommandCall&) {
  TInstallToForm form;
  const bool copied = form.ShowModal() == mrOk;
  // Also after a cancellation, when the worker may still be busy with a file.
  form.EndCopying();
  if (copied) form.Finish();
}

}  // namespace

void AddInstallCommands() {
  static const TCommand commands[] = {{{cmInstallTo}, Always, Install}};
  AddCommands(commands);
}
