// The window of the file dialogs (FileDialogs.h): the usual places on the left, the files of a folder beside them, and
// the name and kind of file below.
#pragma once

#include "platform/Files.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/forms/DialogForms.h"

enum TFileColumn : uint8_t { fcName, fcModified, fcSize, FileColumnCount };

class TFileHeader;

class TFileDialogForm : public TStdDlgForm {
  PUBLISHED(TFileDialogForm)

 public:
  enum TPurpose { Open, Save, ChooseFolder };
  TFileDialogForm(TOpenDialog& dialog, TPurpose purpose);
  const std::u16string& GetFolder() const { return folder_; }
  std::u16string GetSelectedFile();  // empty for none
  void GoTo(std::u16string_view folder, std::u16string_view select = {});
  void SortBy(TFileColumn column);

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  struct TRow {
    std::u16string Name, SortKey;
    bool Folder;
    int64_t Size, Modified;
  };
  struct TFilter {
    std::string Name;
    std::vector<std::u16string> Masks;
  };

  void ReadFilters();
  void ListPlaces();
  void GoUp();
  void ReadFolder();
  void ShowRows(std::u16string_view select);
  void ListSelectionChanged();
  void ListDoubleClicked();
  void TypeChanged();
  void CreateFolder();
  void DrawRow(int index, const RECT& rect);
  bool Accept();
  bool AcceptOne(std::u16string text);
  bool CompleteNewName(std::u16string& path);
  bool IsNamedByFilter(std::u16string_view ending) const;
  void ChooseTypeOf(std::u16string_view path);
  bool MatchesFilter(std::u16string_view name) const;
  std::u16string ExtensionToAdd() const;
  std::u16string AddEndingOfFile(const std::u16string& path) const;

  TOpenDialog& dialog_;
  const TPurpose purpose_;
  std::vector<TFilter> filters_;
  std::u16string folder_, typedMask_;
  std::vector<std::u16string> places_;
  std::vector<TRow> rows_;
  TFileColumn sortColumn_ = fcName;
  bool sortDown_ = false;

  TComboBox *folderBox_, *typeBox_;
  TListBox *placeList_, *fileList_;
  TFileHeader* header_;
  TEdit* nameEdit_;
};
