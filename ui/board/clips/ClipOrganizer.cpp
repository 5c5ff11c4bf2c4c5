// The dialog in which the folders of the clip library are kept in order. What is done to them is done at once.
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/System.h"
#include "ui/HelpTopics.h"
#include "ui/board/clips/ClipLibraryPage.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"

namespace {

// Each button works on the folder chosen in the tree. After a folder is made, renamed or deleted,
// ShowFolders reads the tree anew and chooses a fitting folder. Closing the dialog without OK
// takes none of that back; only the check box waits for OK.
class TOrganizeClipLibForm : public TQuestionForm {
 public:
  TOrganizeClipLibForm() : TQuestionForm("Options des collections d'inserts") {
    HelpContext = htClipLibrary;
    tree_->SetSize(ScaleDialogUnit(280), ScaleDialogUnit(240));
    tree_->OnChange = [this](TComponent*) { FolderSelected(); };
    const std::vector<TButton*> buttons{AddButton("&Nouveau dossier...", [this] { NewFolder(); }), rename_, delete_,
                                        AddButton("&Ajouter des fichiers...", [this] { AddFiles(); }),
                                        AddButton("&Ouvrir le dossier", [this] { OpenFolder(); })};
    // All buttons get the width of the widest.
    const int width = std::ranges::max(buttons, {}, &TButton::GetWidth)->GetWidth();
    for (TButton* button : buttons) button->SetWidth(width);
    Arrange(InColumn({Label("&Dossiers des inserts :"),
                      InRow({TLayout(tree_).Growing(), InColumn({buttons.begin(), buttons.end()})}), Completion}));
    ShowFolders(ClipLibrary().ShownFolder);
  }

  TCheckBox* const Completion =
      AddCheck("&Proposer les inserts dont je tape le nom après un astérisque", ClipLibraryOptions.Flags& clCompletion);

 private:
  // The paths in paths_ end with a slash. It is removed here because the file calls and
  // ExtractFileName need the bare name of the folder.
  std::u16string GetFolder() const { return RemoveTrailingSlash(paths_[static_cast<size_t>(tree_->SelectedKey)]); }

  void ShowFolders(const std::u16string& selected) {
    // Set before the tree is built, so that the library already counts as changed when it is asked
    // for its root.
    ClipLibraryChanged = true;
    paths_ = BuildFolderTree(tree_->Root);
    // A path that isn't found gives the number of paths, which the remainder turns into 0, the
    // root: with 5 paths, 5 % 5 is 0. The list is never empty, as the root is in it.
    tree_->SelectedKey = static_cast<int>((std::ranges::find(paths_, selected) - paths_.begin()) % std::ssize(paths_));
    tree_->Root.FindByKey(tree_->SelectedKey)->ExpandChain();
    tree_->Rebuild();
    tree_->ScrollIntoView(tree_->SelectedKey);
    FolderSelected();
  }

  void FolderSelected() {
    // Key 0 is the root of the library, which can be neither renamed nor deleted.
    for (TButton* button : {rename_, delete_}) button->SetEnabled(tree_->SelectedKey > 0);
  }

  // The path for a folder beside the one given; empty when the user gave up.
  static std::u16string AskPath(std::string_view title, const std::u16string& beside) {
    // The prompt starts with the last part of the path. For "lib/a" that is "a", and the answer
    // "b" gives "lib/b". NewFolder passes "lib/a/", so the prompt starts empty and the answer "b"
    // gives "lib/a/b".
    std::u16string name = ExtractFileName(beside);
    const auto validate = [&](const std::u16string& typed) { return ValidateClipName(typed, beside); };
    return PromptForString(name, {.Title = title, .Validate = validate, .HelpContext = htClipLibrary})
               ? ExtractFilePath(beside) + name
               : u"";
  }

  void NewFolder() {
    const std::u16string path = AskPath("Nouveau dossier", GetFolder() + u'/');
    if (path.empty()) return;
    if (!CreateDirectoryW(path)) return ShowError("Impossible de créer le dossier " + Quoted(path) + ".");
    ShowFolders(path + u'/');
  }

  void RenameFolder() {
    const std::u16string path = AskPath("Nouveau nom pour le dossier", GetFolder());
    // An unchanged name counts as giving up, without a message.
    if (path.empty() || path == GetFolder()) return;
    if (!RenameFile(GetFolder(), path))
      return ShowError("Impossible de renommer le dossier " + Quoted(GetFolder()) + ".");
    ShowFolders(path + u'/');
  }

  void DeleteFolder() {
    const std::u16string path = GetFolder();
    const std::string question = "Voulez-vous vraiment supprimer le dossier " + Quoted(ExtractFileName(path)) +
                                 " et les inserts qu'il contient ?";
    if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
    if (!DeleteToRecycleBin(path)) return ShowError("Impossible de supprimer le dossier " + Quoted(path) + ".");
    // Chooses the parent; ExtractFilePath leaves the slash that the search in paths_ needs.
    ShowFolders(ExtractFilePath(path));
  }

  void AddFiles() {
    TExOpenDialog dialog;
    dialog.Title = "Ajouter des fichiers aux inserts";
    dialog.MultiSelect = true;
    if (!dialog.Execute()) return;
    for (const std::u16string& file : dialog.Files) {
      const std::u16string copy = GetFolder() + u'/' + ExtractFileName(file);
      // Empty files are refused, and the last argument makes the copy fail rather than overwrite a
      // clip of the same name. A file that fails gets its own warning, and the others are still
      // copied.
      if (GetFileInfo(file).Size > 0 && CopyFileW(file, copy, true)) {
        // The last file that was copied ends up as the recent clip, so the page goes to it.
        ClipLibraryOptions.RecentClip = copy;
      } else {
        ShowWarning("Impossible d'ajouter " + Quoted(ExtractFileName(file)) + " aux inserts" +
                    (GetFileInfo(copy).Exists ? " : ce dossier en contient déjà un de ce nom." : "."));
      }
    }
    // New files leave the folders as they are, so the tree isn't built again.
    ClipLibraryChanged = true;
    Host().RequestUIUpdate();
  }

  void OpenFolder() {
    if (!ShellOpen(GetFolder())) ShowError("Impossible d'ouvrir le dossier " + Quoted(GetFolder()) + ".");
  }

  TTreeViewEx* const tree_ = new TTreeViewEx(this);
  TButton* const rename_ = AddButton("&Renommer...", [this] { RenameFolder(); });
  TButton* const delete_ = AddButton("&Supprimer", [this] { DeleteFolder(); });
  std::vector<std::u16string> paths_;
};

}  // namespace

void ExecuteOrganizeClipLibDialog() {
  TOrganizeClipLibForm form;
  if (form.ShowModal() != mrOk) return;
  uint8_t& flags = ClipLibraryOptions.Flags;
  flags = static_cast<uint8_t>(form.Completion->GetChecked() ? flags | clCompletion : flags & ~clCompletion);
}
