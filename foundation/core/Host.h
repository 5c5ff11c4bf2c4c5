// What the foundation asks of the program around it. Until the shell installs its own, nothing is shown and every
// question is answered as if it had been cancelled: so tests and tools need no windows.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/core/MessageKinds.h"

enum TFolderChange { fcIgnore, fcCopy, fcMove };  // the files of a folder that gets another place

struct THost {
  virtual ~THost() = default;

  // The progress bar of the main window.
  virtual void BeginProgress(int64_t maximum, std::u16string_view text) {}
  virtual void SetProgress(int64_t position) {}
  virtual void EndProgress(bool showFull) {}

  // The message box service.
  virtual TModalResult ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) {
    return mrCancel;
  }
  // The same for a question that the user may ask not to see again.
  virtual TModalResult ShowOptionalMessageBox(TOptionalMessage message, std::string_view text, TMessageKind kind,
                                              TMessageButtons buttons) {
    return mrCancel;
  }

  virtual int CountRunningInstances() { return 1; }  // this one included
  virtual bool IsClosing() { return false; }         // the main window is on its way out
  // Asks what is to happen to the content of the old user folder. False: give up.
  virtual bool AskUserFolderChange(TFolderChange& mode, bool& overwrite) { return false; }
  // The open document of that file comes to the front; false when there is none.
  virtual bool ActivateDocument(std::u16string_view fileName) { return false; }
  virtual bool OpenDocument(std::u16string_view fileName) { return false; }
  virtual void GoToBookmark(std::u16string_view fileName, std::u16string_view bookmark) {}  // when it is open
  virtual bool IsDocumentOpen(std::u16string_view fileName) { return false; }
  virtual bool IsInTemplatesFolder(std::u16string_view fileName) { return false; }
  virtual std::u16string NewDocumentFolder() { return {}; }  // where untitled documents would be saved
  virtual void RequestUIUpdate() {}                          // menus, bars and titles follow at idle time
  // The sentence doesn't end with this word and its stop, when the next one follows.
  virtual bool GoesOnBehind(std::u16string_view word, std::u16string_view next, int language) { return false; }
  virtual void CopyText(std::u16string_view text) {}  // to the clipboard
  virtual bool BrowseForFolder(std::string_view title, std::u16string& folder) { return false; }
};

THost& Host();
void SetHost(THost* host);  // null for the silent one
