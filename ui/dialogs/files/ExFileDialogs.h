// The dialogs in which documents and pictures are opened and saved: the file dialogs with a preview of the chosen file
// beside them, and the folders used last in a box below.
#pragma once

#include "foundation/settings/RecentFiles.h"
#include "ui/framework/dialogs/FileDialogs.h"

class TComboBox;
class TFilePreviewPanel;

class TExOpenDialog : public TOpenDialog {
 public:
  bool PreviewEnabled = true;
  bool PictureMode = false;                            // pictures have their own preview, and their own folders
  bool TemplateMode = false;                           // and templates their own kind of preview
  bool SkipSelectionPreview = false;                   // the file that is proposed isn't shown
  std::function<int(int filterIndex)> FormatOfFilter;  // as which a document is read; without it, as its content says

  bool Execute() override { return RunWithHistory(false); }

 protected:
  bool RunWithHistory(bool save);
  TExtras CreateExtras(TComponent* owner) override;
  void DoSelectionChange() override;
  void DoFolderChange() override;
  void DoTypeChange() override;

 private:
  TFileList& GetHistory() const { return PictureMode ? PicPathsList : DocPathsList; }
  void FillFolderCombo();
  void FolderComboClick();

  // While it is open
  TFilePreviewPanel* preview_ = nullptr;
  TComboBox* folders_ = nullptr;
};

class TExSaveDialog : public TExOpenDialog {
 public:
  bool Execute() override { return RunWithHistory(true); }
};

// The order is that of TPictureFileType.
inline constexpr std::string_view SavePictureFilter =
    "Bitmaps (*.bmp)|*.bmp|Métafichiers étendus (*.emf)|*.emf|Métafichiers (*.wmf)|*.wmf|Images JPEG "
    "(*.jpg;*.jpeg)|*.jpg;*.jpeg|Images CompuServe GIF (*.gif)|*.gif|Images PNG (*.png)|*.png";
std::vector<std::u16string> AskPictureFiles(bool several,
                                            std::u16string_view proposed = {});  // none when the user gave up

bool EditFolderHistory(TFileList& folders);
