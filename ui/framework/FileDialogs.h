// The dialogs that choose files: to open one or several, and to give a name to one that is to be saved.
//
//   TOpenDialog dialog;
//   dialog.Filter = "Documents|*.rtf;*.doc|Tous les fichiers|*.*";
//   if (dialog.Execute()) Open(dialog.FileName);
#pragma once

#include <functional>
#include <string>
#include <vector>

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
  int FolderSlot = 0;                 // in LastFolders; -1: not remembered
  bool MultiSelect = false;

  virtual bool Execute() { return Run(false); }  // false when the user gave up

 protected:
  bool Run(bool save);
};

class TSaveDialog : public TOpenDialog {
 public:
  bool Execute() override { return Run(true); }  // asks before a file is replaced
};

// Asks for a folder; false when the user gave up.
bool BrowseForFolder(std::string_view title, std::u16string& folder);
