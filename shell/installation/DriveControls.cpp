/*
 * Fills and paints two owner-drawn lists: drive roots, and the folders on the way into one drive.
 * Each list keeps a vector of paths in step with its Items, so a row number is also an index into
 * the paths, and the two are rebuilt together. Both paint through one helper. The folder list
 * reports a new folder through OnChange, also when code rather than the user has called
 * SetDirectory.
 */
#include "shell/installation/DriveControls.h"

#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"
#include "platform/Look.h"
#include "ui/framework/Glyphs.h"

namespace {

void DrawRow(TItemControl& list, int index, RECT rect, size_t level, TGlyph glyph) {
  list.Canvas.FillRect(rect);
  // Without a row there is just the cleared background.
  if (index < 0) return;
  rect.left += LookPixels(3 + 12 * static_cast<int>(level));
  rect.right = rect.left + LookPixels(20);
  DrawGlyph(list.Canvas, rect, glyph);
  list.Canvas.TextOutW(rect.right + LookPixels(3), list.Canvas.TextTopInRect(rect), list.Items.GetW(index));
}

// The root of the whole file system, without its "/", is an empty string and would show as a blank
// name.
std::u16string NameOfRoot(const std::u16string& root) { return root.empty() ? u"/" : root; }

}  // namespace

TDriveComboBox::TDriveComboBox(TComponent* owner, bool removable) : TComboBox(owner), removable_(removable) {
  SetStyle(csOwnerDrawFixed);
}

bool TDriveComboBox::SetDrives(std::vector<std::u16string> roots) {
  if (roots == roots_) return false;
  const std::optional before = HasDrives() ? std::optional(GetDrive()) : std::nullopt;
  // A newcomer wins over the drive chosen before: with A chosen and {A, B} given, B is chosen. On
  // the first filling every root is new, so the first one is taken.
  auto chosen = std::ranges::find_if(roots, [&](const auto& root) { return !std::ranges::count(roots_, root); });
  if (chosen == roots.end() && before) chosen = std::ranges::find(roots, *before);
  const auto index = chosen == roots.end() ? 0 : chosen - roots.begin();
  roots_ = std::move(roots);
  Items.Clear();
  for (const std::u16string& root : roots_) {
    Items.AddW(NameOfRoot(root) + u"   (" + FormatSizeText(GetDriveInfo(root + u"/").Free) + u" libres)");
  }
  SetItemIndex(static_cast<int>(index));
  // The order matters: GetDrive throws on an empty list.
  return !HasDrives() || GetDrive() != before;
}

// No selection counts as row 0. An empty list makes at() throw, so callers ask HasDrives first.
std::u16string TDriveComboBox::GetDrive() const { return roots_.at(static_cast<size_t>(std::max(GetItemIndex(), 0))); }

void TDriveComboBox::SetDrive(const std::u16string& root) {
  const auto found = std::ranges::find(roots_, root);
  if (found != roots_.end()) SetItemIndex(static_cast<int>(found - roots_.begin()));
}

void TDriveComboBox::DrawItem(int index, const RECT& rect, UINT) {
  DrawRow(*this, index, rect, 0, removable_ ? glDriveRemovable : glDrive);
}

TDirectoryListBox::TDirectoryListBox(TComponent* owner) : TListBox(owner) {
  SetStyle(lbOwnerDrawFixed);
  EnterIsDblClick = true;
  OnDblClick = [this](TComponent*) {
    if (GetItemIndex() >= 0) SetDirectory(paths_[0], paths_[static_cast<size_t>(GetItemIndex())]);
  };
}

// Both are taken by value, since the double click passes elements of paths_, which is replaced
// here.
void TDirectoryListBox::SetDirectory(std::u16string root, std::u16string folder) {
  if (!folder.starts_with(root + u'/')) folder = root;
  paths_ = {root};
  // For root "/media/x" and folder "/media/x/a/b", end goes from 8 to 10, which adds "/media/x/a",
  // and then to npos, which adds the whole and ends the loop.
  for (size_t end = root.size(); end < folder.size();) {
    end = folder.find(u'/', end + 1);
    if (FolderExists(folder.substr(0, end))) paths_.push_back(folder.substr(0, end));
  }
  // Must be set before the subfolders are appended: GetDirectory reads it, and the rows behind it
  // are the subfolders.
  depth_ = paths_.size() - 1;
  for (const TFolderEntry& entry : ListFolder(GetDirectory() + u'/')) {
    if (entry.Folder && !entry.Name.starts_with(u'.')) paths_.push_back(GetDirectory() + u'/' + entry.Name);
  }
  Items.Clear();
  for (const std::u16string& path : paths_) Items.AddW(path == root ? NameOfRoot(root) : ExtractFileName(path));
  SetItemIndex(static_cast<int>(depth_));
  Fire(OnChange, this);
}

void TDirectoryListBox::DrawItem(int index, const RECT& rect, UINT) {
  const auto row = static_cast<size_t>(index);
  DrawRow(*this, index, rect, std::min(row, depth_ + 1), row <= depth_ ? glFolderOpen : glFolder);
}
