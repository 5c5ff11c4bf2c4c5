// The dialogs that choose files: to open one or several, and to give a name to one that is to be saved.
//
//   TOpenDialog dialog;
//   dialog.Filter = "Documents|*.rtf;*.doc|Tous les fichiers|*.*";
//   if (dialog.Execute()) Open(dialog.FileName);
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "foundation/settings/OptionsHolder.h"

class TComponent;
class TControl;
class TFileDialogForm;

// What becomes of a name that is typed with an ending that no filter names, as in "Lettre à M.Durand".
enum TEndingVerdict {
  evAdd,     // it gets that of the chosen filter
  evKeep,    // it stays as it is
  evRefuse,  // the user was told why, and chooses again
};

class TOpenDialog {
 public:
  virtual ~TOpenDialog() = default;

  std::string Title;       // empty: the usual one
  std::string Filter;      // descriptions and masks, all separated by "|"; a mask may have several parts: "*.rtf;*.doc"
  int FilterIndex = 1;     // from 1; the user's choice afterwards
  std::string DefaultExt;  // ".rtf", for names typed without one; empty: that of the chosen filter
  std::u16string FileName;            // proposed, then chosen (the first of several)
  std::vector<std::u16string> Files;  // all that were chosen, with their paths
  std::u16string InitialDir;          // else the folder of FileName, else the last one of this kind of dialog
  TFolderSlot FolderSlot = GeneralFolderSlot;
  bool MultiSelect = false;
  std::string OptionCaption;  // of a check box; empty for none
  bool Option = false;        // whether the user ticked it

  virtual bool Execute() { return Run(false); }  // false when the user gave up

  // While the dialog is open.
  std::function<void()> OnSelectionChange, OnFolderChange, OnTypeChange;  // FilterIndex is up to date for the last
  std::function<TEndingVerdict(std::u16string_view ending)> JudgeEnding;  // when saving; without it, evAdd
  std::u16string GetFileName() const;  // the file that is selected or typed, with its path; at other times FileName
  std::u16string GetFolder() const;
  void SetFolder(std::u16string_view folder);

 protected:
  // Controls of a derived dialog's own, made for each run: to the right of the files (a preview), and below the fields.
  struct TExtras {
    TControl *Beside = nullptr, *Below = nullptr;
    std::string_view FieldLabel;
    TControl* Field = nullptr;
  };
  virtual TExtras CreateExtras(TComponent* owner);
  virtual void DoSelectionChange();  // these three call the events
  virtual void DoFolderChange();
  virtual void DoTypeChange();
  bool Run(bool save);

 private:
  friend class TFileDialogForm;
  TFileDialogForm* form_ = nullptr;
};

class TSaveDialog : public TOpenDialog {
 public:
  bool Execute() override { return Run(true); }  // asks before a file is replaced
};

// Asks for a folder; false when the user gave up.
bool BrowseForFolder(std::string_view title, std::u16string& folder);
