// The favourites are shortcuts in a folder of the user's, and in its sub-folders. Here they are made and put in order.
#include "formats/files/FileReplacement.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// One row of the tree, a folder or a shortcut. The final slash of Path is what tells them apart,
// so code that builds a path must keep to it; the empty path is the favourites folder itself.
struct TFavorite {
  std::u16string Path;  // below the favourites folder; that of a folder ends with "/"
  std::u16string Caption;
  int Depth = 0;
  bool IsFolder() const { return Path.empty() || Path.back() == u'/'; }
};

// Adds the parent, then its sub-folders with all that is below them, then its own shortcuts. Each
// parent thus comes before its children, and the flat list can be drawn as a tree by Depth alone.
void ListBelow(const TFavorite parent, bool withFiles, std::vector<TFavorite>& list) {
  list.push_back(parent);
  const std::vector<TFolderEntry> entries = ListFolder(FavoritesFolder() + parent.Path);
  for (const TFolderEntry& entry : entries) {
    if (entry.Folder) ListBelow({parent.Path + entry.Name + u"/", entry.Name, parent.Depth + 1}, withFiles, list);
  }
  for (const TFolderEntry& entry : entries) {
    const std::u16string path = parent.Path + entry.Name;
    if (!withFiles || entry.Folder || !IsShortcutFile(FavoritesFolder() + path)) continue;
    const std::u16string target = ResolveShortcut(FavoritesFolder() + path);
    // The caption is made from the target and not from the shortcut's name: one leading to
    // /docs/a.doc reads "a.doc   (/docs/)".
    list.push_back({path, ExtractFileName(target) + u"   (" + ExtractFilePath(target) + u")", parent.Depth + 1});
  }
}

// The favourites as a tree, their own folder first.
std::vector<TFavorite> ListFavorites(bool withFiles) {
  std::vector<TFavorite> list;
  ListBelow({u"", u"Favoris"}, withFiles, list);
  return list;
}

// Favourites of one name may lead to different files.
std::u16string FindFreeName(const std::u16string& folder, const std::u16string& name, std::u16string_view extension) {
  // The first try has no number; after that "a" becomes "a (2)", "a (3)" and so on. The extension
  // is appended inside the test, so the returned path includes it. The folder must end with a
  // slash.
  for (int number = 1;; number++) {
    std::u16string path = folder + name + (number > 1 ? Utf8ToWide(" (" + std::to_string(number) + ")") : u"");
    if (!GetFileInfo(path += extension).Exists) return path;
  }
}

// Empty when the user gave up.
std::u16string AskFolderName(std::string_view title, std::u16string name) {
  if (!PromptForString(name, {.Title = title, .Label = "&Nom du dossier :", .HelpContext = htFavorites})) return {};
  name = StripInvalidFileNameChars(name);
  TrimSpacesW(name);
  // Leading dots are cut off, "..notes" becoming "notes". A name of dots alone ends up empty and
  // counts as giving up.
  return name.substr(std::min(name.find_first_not_of(u'.'), name.size()));
}

class TFavoritesForm : public TStdDlgForm {
 public:
  // Without a selection this is the first entry, the favourites folder. There is one as soon as
  // Refill has run, because ListBelow puts the root in before it looks at the disk.
  const TFavorite& GetChosen() const { return entries_[static_cast<size_t>(std::max(0, List->GetItemIndex()))]; }

 protected:
  TFavoritesForm(std::string_view title, bool withFiles) : withFiles_(withFiles) {
    HelpContext = htFavorites;
    SetCaption(title);
    List->SetSize(ScaleDialogUnit(withFiles ? 420 : 260), ScaleDialogUnit(240));
    List->SetItemHeight(ScaleDialogUnit(22));
    List->SetStyle(lbOwnerDrawFixed);
    List->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawEntry(index, rect); };
  }

  // Rows and entries_ are filled in the same order, so that an index in the box is valid in both.
  // The root is selected first and stays so if no entry has the chosen path.
  void Refill(std::u16string_view chosen) {
    entries_ = ListFavorites(withFiles_);
    List->Items.Clear();
    for (const TFavorite& entry : entries_) {
      const int index = List->Items.AddW(entry.Caption);
      if (index == 0 || entry.Path == chosen) List->SetItemIndex(index);
    }
  }

  TListBox* const List = new TListBox(this);

 private:
  void DrawEntry(int index, const RECT& rect) {
    TCanvas& canvas = List->Canvas;
    canvas.FillRect(rect);
    if (index < 0 || index >= std::ssize(entries_)) return;
    const TFavorite& entry = entries_[static_cast<size_t>(index)];
    // At 96 pixels per inch, an entry of depth 2 starts 6 + 2 * 16 = 38 pixels from the left.
    const int icon = LookPixels(16), left = rect.left + LookPixels(6) + entry.Depth * icon;
    if (entry.IsFolder()) DrawGlyph(canvas, {left, rect.top, left + icon, rect.bottom}, glFolder);
    canvas.TextOutW(left + (entry.IsFolder() ? icon + LookPixels(6) : 0), canvas.TextTopInRect(rect), entry.Caption);
  }

  const bool withFiles_;
  std::vector<TFavorite> entries_;
};

class TChooseFolderForm : public TFavoritesForm {
 public:
  TChooseFolderForm(std::string_view title, std::u16string_view chosen) : TFavoritesForm(title, false) {
    List->OnDblClick = [this](TComponent*) { ModalResult = mrOk; };
    Arrange(InColumn({Label("&Dans le dossier :"), TLayout(List).Growing()}));
    Refill(chosen);
  }
};

// Each button acts on the disk at once, so there is nothing to confirm or cancel at the end and a
// single closing button is enough. After each action the tree is read anew.
class TOrgFavForm : public TFavoritesForm {
 public:
  TOrgFavForm() : TFavoritesForm("Organiser les favoris", true) {
    DlgButtons->Buttons = 1 << dbOk;
    DlgButtons->OkCaption = "Fermer";
    List->OnClick = [this](TComponent*) { UpdateStates(); };
    Arrange(InRow({TLayout(List).Growing(), InColumn({create_, rename_, move_, delete_})}));
    DlgButtons->Row[dbOk]->Cancel = true;
    Refill({});
    UpdateStates();
  }

 private:
  // The work answers with the entry that is to be selected afterwards.
  TButton* NewButton(std::string_view caption, std::u16string (TOrgFavForm::*work)(TFavorite)) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetWidth(ScaleDialogUnit(130));
    button->OnClick = [this, work](TComponent*) {
      // The work returns a string of its own. A view into entries_ would dangle, as Refill
      // replaces that list before it compares the paths.
      Refill((this->*work)(GetChosen()));
      UpdateStates();
    };
    return button;
  }

  void UpdateStates() {
    const TFavorite& entry = GetChosen();
    // The root can be neither renamed, moved nor deleted. A shortcut can't be renamed, as its
    // caption comes from its target.
    rename_->SetEnabled(entry.Depth > 0 && entry.IsFolder());
    for (TButton* button : {move_, delete_}) button->SetEnabled(entry.Depth > 0);
  }

  // The slash goes first, or a folder would be taken for its own parent: "a/b/" gives "a/", and
  // "a/" gives the empty path of the root.
  static std::u16string ParentOf(const TFavorite& entry) { return ExtractFilePath(RemoveTrailingSlash(entry.Path)); }
  static std::u16string NameOf(const TFavorite& entry) { return ExtractFileName(RemoveTrailingSlash(entry.Path)); }

  static std::u16string MoveTo(const TFavorite& entry, const std::u16string& folder, const std::u16string& name) {
    // Without this test an entry that stays in place would find its own name taken and be renamed
    // to "name (2)".
    if (name.empty() || (folder == ParentOf(entry) && name == NameOf(entry))) return entry.Path;
    // Only a shortcut has its extension split off, so that a number goes before it. A folder
    // called "v1.2" keeps its name whole.
    const std::u16string root = FavoritesFolder(), extension = entry.IsFolder() ? u"" : ExtractFileExt(name);
    const std::u16string target =
        FindFreeName(root + folder, name.substr(0, name.size() - extension.size()), extension);
    if (MoveFileExW(RemoveTrailingSlash(root + entry.Path), target)) {
      // Back to the form used in TFavorite, below the root and with a slash for folders, so that
      // Refill finds the moved entry.
      return target.substr(root.size()) + (entry.IsFolder() ? u"/" : u"");
    }
    ShowError("Échec du déplacement de \"" + WideToUtf8(NameOf(entry)) + "\"." + ReasonOfWriteError(target));
    return entry.Path;
  }

  std::u16string CreateFolder(TFavorite entry) {
    const std::u16string name = AskFolderName("Nouveau dossier", u"Nouveau dossier");
    if (name.empty()) return entry.Path;
    // The new folder goes into the chosen folder, or beside the chosen shortcut, whose file name
    // is cut off here.
    const std::u16string path = ExtractFilePath(entry.Path) + name + u"/";
    if (!CreateDirectoryW(FavoritesFolder() + path))
      ShowError("Impossible de créer le dossier \"" + WideToUtf8(path) + "\".");
    // Returned after a failure too: if the folder already existed it gets selected, otherwise
    // Refill falls back to the root.
    return path;
  }

  std::u16string Rename(TFavorite entry) {
    const std::u16string name = AskFolderName("Renommer le dossier", entry.Caption);
    return name.empty() ? entry.Path : MoveTo(entry, ParentOf(entry), name);
  }

  std::u16string Move(TFavorite entry) {
    TChooseFolderForm form("Déplacer", ParentOf(entry));
    return form.ShowModal() == mrOk ? MoveTo(entry, form.GetChosen().Path, NameOf(entry)) : entry.Path;
  }

  std::u16string Delete(TFavorite entry) {
    const std::u16string path = FavoritesFolder() + entry.Path;
    if (!entry.IsFolder()) {
      DeleteFileW(path);
    } else if (!RemoveDirectoryW(path)) {
      // RemoveDirectoryW succeeds only with an empty folder, which therefore goes without a
      // question. One with contents needs a yes and is sent to the recycle bin.
      const std::string question = "Voulez-vous supprimer le dossier \"" + WideToUtf8(entry.Caption) +
                                   "\" et les favoris qu'il contient ? Les documents eux-mêmes ne sont pas supprimés.";
      if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return entry.Path;
      DeleteToRecycleBin(RemoveTrailingSlash(path));
    }
    return ParentOf(entry);
  }

  TButton* const create_ = NewButton("&Nouveau dossier...", &TOrgFavForm::CreateFolder);
  TButton* const rename_ = NewButton("&Renommer...", &TOrgFavForm::Rename);
  TButton* const move_ = NewButton("&Déplacer...", &TOrgFavForm::Move);
  TButton* const delete_ = NewButton("&Supprimer", &TOrgFavForm::Delete);
};

}  // namespace

void AddToFavorites(std::u16string_view path) {
  std::u16string folder = FavoritesFolder();
  // The root is in the list by itself, so more than one entry means that there are sub-folders to
  // choose from. Otherwise the root is used unasked.
  if (ListFavorites(false).size() > 1) {
    // The choice is stored without its slash. For the root this gives "/", which matches no entry
    // and so leaves the root selected.
    TChooseFolderForm form("Ajouter aux favoris", LastChoices.FavSubfolder + u"/");
    if (form.ShowModal() != mrOk) return;
    folder += form.GetChosen().Path;
    LastChoices.FavSubfolder = RemoveTrailingSlash(form.GetChosen().Path);
  }
  for (const TFolderEntry& entry : ListFolder(folder)) {
    // A shortcut to the same file in this folder is enough; nothing is added or said. One in
    // another folder doesn't count.
    if (IsShortcutFile(entry.Name) && ResolveShortcut(folder + entry.Name) == path) return;
  }
  const std::u16string shortcut = FindFreeName(folder, ExtractFileName(path), ShortcutExtension);
  try {
    // The folder may not exist before the first favourite is made. If it does, the call fails
    // without harm and the result is ignored.
    CreateDirectoryW(folder);
    CreateShortcut(shortcut, path, {});
  } catch (const EAbort&) {
    ShowError("Impossible de créer le fichier \"" + WideToUtf8(shortcut) + "\".");
  }
}

void OrganizeFavorites() { RunModalForm<TOrgFavForm>(); }
