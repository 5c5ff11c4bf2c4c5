/*
 * Shows the folders of the clip library as a tree, the clips of one folder as rows or as a grid of
 * thumbnails, and a preview below them. Refresh compares the library's version and RecentClip with
 * what is shown, and on a difference runs ShowFolder, which leads through FillClipList to
 * ClipSelected and ShowPreview. A choice in the tree enters that chain at ShowFolder, a check box
 * at FillClipList, and a choice in the list at ClipSelected. The keys of the tree's nodes are
 * indexes into paths_, so the tree and paths_ must be replaced together.
 */
#include "ui/board/clips/ClipLibraryPage.h"

#include "commands/CommandTable.h"
#include "commands/clipboard/Drops.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/DragDrop.h"
#include "platform/FileIcons.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/PageControls.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/viewers/ImagePreview.h"

namespace {

// Sizes at 96 pixels per inch.
constexpr int IconSize = 16, IconGap = 6, PictureCell = 50, SymbolCell = 46, PreviewHeight = 120, LeastForPreview = 190;
constexpr int TreePercent = 26;

// Offers a single format with empty data: the drag says that a clip is coming but not which one.
// Escape cancels it, and letting go of the left button drops.
class TClipDrag : public DataObject, public DropSource {
 public:
  std::vector<UINT> GetFormats() override { return {GetClipDragFormat()}; }
  std::string GetData(UINT) override { return {}; }
  DragAction QueryContinueDrag(bool escapePressed, DWORD keys) override {
    return escapePressed ? DragAction::Cancel : keys & MK_LBUTTON ? DragAction::Continue : DragAction::Drop;
  }
};

void DragCurrentClip() {
  if (!(EditOptions.Flags & eoDragDrop)) return;
  CommandHost.UpdateUINow();
  PlayEventSound(esDragStarted);
  SetCaptureControl(nullptr);
  TClipDrag drag;
  DoDragDrop(drag, drag, DROPEFFECT_COPY);
}

// Adds a folder and then, recursively, the folders in it. The key is the size of paths before the
// push, so it is the index at which the folder's own path lands: the root gets 0, its first
// subfolder 1, and that one's first subfolder 2. Folders with a parent start collapsed, so at
// first the root alone is open.
void AddFolderNode(TTreeNodeEx& parent, const TClipLibFolder& folder, std::vector<std::u16string>& paths) {
  TTreeNodeEx& node = parent.Add(WideToUtf8(folder.Name), static_cast<int>(paths.size()));
  node.Collapsed = folder.Parent;
  paths.push_back(folder.Path);
  for (const auto& inner : folder.Folders) AddFolderNode(node, *inner, paths);
}

}  // namespace

std::vector<std::u16string> BuildFolderTree(TTreeNodeEx& root) {
  std::vector<std::u16string> paths;
  root.Children.clear();
  AddFolderNode(root, ClipLibrary().GetRoot(), paths);
  return paths;
}

TClipLibraryPage::TClipLibraryPage(TComponent* owner)
    : TBoardPage(owner),
      Folders(CreateControl<TBoardTree>(this)),
      Clips(CreateControl<TBoardList>(this)),
      Preview(CreateControl<TPreviewView>(this)),
      foldersLabel_(AddHeading(*this, "Dossiers des inserts :")),
      clipsLabel_(AddHeading(*this, "Inserts :")),
      thumbnailsBox_(AddOption("Vignettes", clThumbnails)),
      previewBox_(AddOption("Aperçu", clPreview)),
      zoom_(AddIconButton(*this, cmZoomIn, "Zoom", [this] { Zoom(); })) {
  Folders->OnDrawNode = [this](const TTreeNodeEx& node, RECT rect) {
    const RECT icon{rect.left, rect.top, rect.left + LookPixels(IconSize), rect.bottom};
    DrawGlyph(Folders->Canvas, icon, node.Key == Folders->GetSelectedKey() ? glFolderOpen : glFolder);
    rect.left = icon.right + LookPixels(IconGap);
    Folders->DrawLabel(rect, Utf8ToWide(node.Text));
  };
  // The path is passed as a copy, so that ShowFolder doesn't depend on an element of paths_, which
  // Refresh may replace.
  Folders->OnChange = [this](TDoc&) {
    ShowFolder(std::u16string(paths_[static_cast<size_t>(Folders->GetSelectedKey())]));
  };
  // Opening or closing a branch changes the number of rows, from which the height of the tree is
  // worked out.
  Folders->OnExpand = [this](TDoc&) { LayoutControls(GetWidth(), GetHeight()); };
  Clips->EmptyText = "Aucun(e)";
  Clips->TextIndent = LookPixels(IconSize + IconGap);
  Clips->ItemText = [this](int index) { return GetClipName(GetClip(index)); };
  // Rows already show the name, so there is a hint in the grid only.
  Clips->ItemHint = [this](int index) { return Clips->CellWidth ? Thumbnails.GetHint(GetClip(index)) : ""; };
  Clips->OnDrawItem = [this](int index, const RECT& rect) { DrawClip(index, rect); };
  Clips->OnChange = [this](TDoc&) { ClipSelected(); };
  Clips->OnActivate = [](TDoc&) { ExecuteCommand(cmPlaceClip); };
  Clips->OnDelete = [](TDoc&) { ExecuteCommand(cmDeleteInsert); };
  Clips->OnDragItem = [](TDoc&) { DragCurrentClip(); };
  Preview->OnDblClick = [this](TComponent*) { Zoom(); };
}

TCheckBox* TClipLibraryPage::AddOption(std::string_view caption, TClipLibraryFlag flag) {
  return AddCheckBox(*this, caption, ClipLibraryOptions.Flags & flag, [this, flag](bool on) {
    ClipLibraryOptions.Flags =
        static_cast<uint8_t>(on ? ClipLibraryOptions.Flags | flag : ClipLibraryOptions.Flags & ~flag);
    FillClipList();
  });
}

// --- What is shown

void TClipLibraryPage::Refresh(TDoc&) {
  TClipLibFolder& root = ClipLibrary().GetRoot();
  // Leave clears ShownFolder, so it is set again here even when nothing else has to be done.
  ClipLibrary().ShownFolder = folder_.Path;
  const std::u16string& recent = ClipLibraryOptions.RecentClip;
  // The exchange stores the new version and answers the old one, so a change is noticed once.
  const bool changed = std::exchange(version_, ClipLibrary().Version) != ClipLibrary().Version;
  if (!changed && recent == current_) return;
  if (changed) {
    TTreeNodeEx tree;
    // The paths are first built into a scratch tree. The visible tree is replaced only when they
    // differ, so branches that the user opened stay open when merely files have changed.
    if (BuildFolderTree(tree) != paths_) paths_ = BuildFolderTree(Folders->Root);
  }
  // The page stays in its folder unless somebody else chose another clip; then it goes to the
  // folder of that clip.
  std::u16string path = recent.empty() || recent == current_ ? folder_.Path : ExtractFilePath(recent);
  if (path.empty() && root.Files.empty()) path = GetTableClipsFolder();  // at first only that one holds something
  ShowFolder(path);
}

void TClipLibraryPage::ShowFolder(const std::u16string& path) {
  TClipLibFolder& root = ClipLibrary().GetRoot();
  const TClipLibFolder* folder = FindClipFolder(root, path);
  // A folder that is gone, for instance deleted or renamed, gives way to the root.
  if (!folder) folder = &root;
  if (folder->Path != folder_.Path) Clips->SetTopRow(0);
  folder_ = {.Path = ClipLibrary().ShownFolder = folder->Path, .Files = folder->Files};
  Folders->Rebuild(static_cast<int>(std::ranges::find(paths_, folder_.Path) - paths_.begin()));
  FillClipList();
  Folders->ScrollIntoView(Folders->GetItemIndex());
}

bool TClipLibraryPage::HasThumbnails() const {
  return !folder_.Files.empty() &&
         (IsInClipFolder(folder_.Path, ImagesFolder) || IsInClipFolder(folder_.Path, SymbolsFolder));
}

void TClipLibraryPage::FillClipList() {
  const bool grid = HasThumbnails() && ClipLibraryOptions.Flags & clThumbnails;
  Clips->CellWidth = !grid ? 0 : LookPixels(IsInClipFolder(folder_.Path, SymbolsFolder) ? SymbolCell : PictureCell);
  Clips->RowHeight = grid ? Clips->CellWidth : Folders->RowHeight;
  Clips->SetCount(static_cast<int>(folder_.Files.size()));
  // Searches backwards for the recent clip. When it isn't in this folder the loop stops at 0, the
  // first clip; in an empty folder the index starts and stays at -1, for which GetClip answers an
  // empty path.
  int index = Clips->GetCount() - 1;
  while (index > 0 && GetClip(index) != ClipLibraryOptions.RecentClip) index--;
  Clips->SetItemIndex(index);
  // The layout gives the list its height, so it has to come before the scrolling.
  LayoutControls(GetWidth(), GetHeight());
  Clips->ScrollIntoView(index);
  ClipSelected();
}

std::u16string TClipLibraryPage::GetClip(int index) const {
  return index >= 0 && index < Clips->GetCount() ? folder_.Path + folder_.Files[static_cast<size_t>(index)].Name : u"";
}

void TClipLibraryPage::ClipSelected() {
  // Both are set to the same path, so the Refresh that follows finds nothing to do. After a change
  // of folder this also replaces a recent clip that isn't in the new one.
  ClipLibraryOptions.RecentClip = current_ = GetClip(Clips->GetItemIndex());
  ShowPreview();
  Host().RequestUIUpdate();
}

void TClipLibraryPage::DrawClip(int index, const RECT& rect) {
  if (!Clips->CellWidth) {
    const int size = LookPixels(IconSize);
    DrawPicture(Clips->Canvas.GetHandle(), rect.left, (rect.top + rect.bottom - size) / 2,
                LoadFileTypeIcon(GetClip(index), size));
    Clips->DrawLabel({rect.left + Clips->TextIndent, rect.top, rect.right, rect.bottom}, Clips->ItemText(index));
  } else if (const auto thumbnail = Thumbnails.GetThumbnail(folder_, folder_.Files[static_cast<size_t>(index)])) {
    Clips->Canvas.Draw((rect.left + rect.right - thumbnail->GetWidth()) / 2,
                       (rect.top + rect.bottom - thumbnail->GetHeight()) / 2, thumbnail.get());
  } else {
    // Without a thumbnail the cell shows the icon of the file type at double size.
    const int size = LookPixels(2 * IconSize);
    DrawPicture(Clips->Canvas.GetHandle(), (rect.left + rect.right - size) / 2, (rect.top + rect.bottom - size) / 2,
                LoadFileTypeIcon(GetClip(index), size));
  }
}

// --- The preview

void TClipLibraryPage::ShowPreview() {
  if (!Preview->GetVisible() || current_.empty()) return;
  const TClipFile& file = folder_.Files[static_cast<size_t>(Clips->GetItemIndex())];
  const std::tuple wanted(current_, file, Preview->GetWidth());
  // Nothing is loaded again while path, file state and width are the same. The new key is stored
  // before the loading, so a clip that can't be shown isn't tried again at each layout either.
  if (std::exchange(previewed_, wanted) == wanted) return;
  if (IsPictureFile(current_)) return Preview->ShowFitted(LoadPreviewPicture(current_));
  if (HasThumbnails()) return Preview->ShowFitted(Thumbnails.GetThumbnail(folder_, file));
  // Tables are rendered for the width of the preview, which is why the width is part of the key
  // above.
  const auto page = RenderClip(current_, IsInClipFolder(current_, TablesFolder) ? Preview->GetWidth() : 0);
  if (page)
    Preview->ShowScrolling(page, ColorManager->ActivePalette()[crPaper]);
  else
    Preview->ShowNothing();
}

void TClipLibraryPage::Zoom() {
  const bool picture = IsPictureFile(current_);
  const std::shared_ptr<TGraphic> shown = picture ? LoadPreviewPicture(current_) : RenderClip(current_);
  if (shown) ShowImagePreview(*shown, std::u16string(current_), true);
}

void TClipLibraryPage::ApplyColorMode() {
  Thumbnails.Clear();
  previewed_.reset();
  // Back to the starting value, so that the next Refresh takes the library as changed and fills
  // the page anew.
  version_ = -1;
}

void TClipLibraryPage::LayoutControls(int width, int height) {
  TPageLayout page(*this);
  page.AddLine({foldersLabel_});
  // With a height of 600 and rows of 20, 26 percent is 156, which gives 7 whole rows. A library
  // with 3 visible folders gets 3, and there is at least one.
  const int rows = std::clamp(height * TreePercent / 100 / Folders->RowHeight, 1, std::max(1, Folders->GetCount()));
  page.Add(Folders, rows * Folders->RowHeight);
  page.AddRule();
  thumbnailsBox_->SetVisible(HasThumbnails());
  page.AddLine({clipsLabel_}, {thumbnailsBox_});

  const bool symbols = Clips->CellWidth && IsInClipFolder(folder_.Path, SymbolsFolder);
  const bool panel = page.GetRoom() >= LookPixels(LeastForPreview) && !folder_.Files.empty() && !symbols;
  const bool preview = panel && ClipLibraryOptions.Flags & clPreview;
  previewBox_->SetVisible(panel);
  zoom_->SetVisible(preview);
  Preview->SetVisible(preview);
  // At 96 pixels per inch, a room of 250 gives a preview of 100, and a room of 400 gives 120
  // instead of 160. The list gets what remains after the preview, the rule and the line of the
  // check box.
  const int previewHeight = preview ? std::min(LookPixels(PreviewHeight), page.GetRoom() * 2 / 5) : 0;
  page.Add(Clips, page.GetRoom() - previewHeight - (panel ? page.RuleHeight() + page.LineHeight() : 0));
  if (!panel) return;
  page.AddRule();
  page.AddLine({previewBox_}, {zoom_});
  page.Add(Preview, previewHeight);
  // Only now does the preview have the width that ShowPreview renders for and compares.
  ShowPreview();
}
