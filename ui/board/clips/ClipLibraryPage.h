// The page of the clip library: its folders, the clips of one of them, and a preview of the current clip. Which one
// that is stands in ClipLibraryOptions.RecentClip; the page follows when somebody else changes it.
#pragma once

#include "foundation/settings/ToolOptions.h"
#include "ui/board/BoardPage.h"
#include "ui/board/BoardTree.h"
#include "ui/board/clips/ClipPreviews.h"

class TCheckBox;
class TLabel;
class TPreviewView;
class TSpeedButton;

class TClipLibraryPage : public TBoardPage {
 public:
  explicit TClipLibraryPage(TComponent* owner);

  void Refresh(TDoc& doc) override;
  void LayoutControls(int width, int height) override;
  void ApplyColorMode() override;
  void Leave() override {
    ClipLibraryChanged = true;  // it may have, by the time that it is shown again
    ClipLibrary().ShownFolder.clear();
  }

  void ShowFolder(const std::u16string& path);
  std::u16string GetClip(int index) const;  // its path; empty for none

  TBoardTree* const Folders;
  TBoardList* const Clips;
  TPreviewView* const Preview;
  TInlinePreviewCache Thumbnails;

 private:
  TCheckBox* AddOption(std::string_view caption, TClipLibraryFlag flag);
  bool HasThumbnails() const;  // in this folder
  void FillClipList();
  void ClipSelected();
  void DrawClip(int index, const RECT& rect);
  void ShowPreview();
  void Zoom();

  TLabel *const foldersLabel_, *const clipsLabel_;
  TCheckBox *const thumbnailsBox_, *const previewBox_;
  TSpeedButton* const zoom_;
  int version_ = -1;                   // of the library that is shown
  std::vector<std::u16string> paths_;  // of the folders, by key
  TClipLibFolder folder_;              // the shown one, without its branches
  std::u16string current_;
  std::optional<std::tuple<std::u16string, TClipFile, int>> previewed_;  // path, state and width
};

// The tree of the library. The keys of the nodes are places in the paths that are answered.
std::vector<std::u16string> BuildFolderTree(TTreeNodeEx& root);

void ExecuteOrganizeClipLibDialog();
bool ValidateClipName(const std::u16string& name, const std::u16string& path);  // the new name of a clip or a folder
