// Choosing a place: a list of drives, and the folders of one of them.
#pragma once

#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/ListBox.h"

// Drives are given by their roots, without a "/" at the end.
class TDriveComboBox : public TComboBox {
 public:
  TDriveComboBox(TComponent* owner, bool removable);

  // True when another drive is chosen now: one that has come, or the first when the chosen one has gone.
  bool SetDrives(std::vector<std::u16string> roots);
  bool HasDrives() const { return !roots_.empty(); }
  std::u16string GetDrive() const;
  void SetDrive(const std::u16string& root);

 private:
  void DrawItem(int index, const RECT& rect, UINT state) override;
  const bool removable_;
  std::vector<std::u16string> roots_;
};

// The way from the drive down to one folder, and the folders in that. A double click or Enter goes to another.
class TDirectoryListBox : public TListBox {
 public:
  explicit TDirectoryListBox(TComponent* owner);

  void SetDirectory(std::u16string root, std::u16string folder);  // or the nearest one above it that exists
  const std::u16string& GetDirectory() const { return paths_[depth_]; }
  TNotifyEvent OnChange;

 private:
  void DrawItem(int index, const RECT& rect, UINT state) override;
  std::vector<std::u16string> paths_{u""};
  size_t depth_ = 0;  // of the current folder, which is also its row
};
