// The main window: the frame in which the documents lie, with the menu bar above and the status bar below them. It also
// sees the messages that concern the program as a whole: its end, the end of the session, errors that nobody caught.
//
// What happens while the user does nothing is in BackgroundWork.h; InterfaceUpdate.cpp keeps the bars up to date and in
// their places; Emergencies.cpp saves what can be saved when an edit fails or the session ends.
#pragma once

#include <functional>
#include <map>

#include "foundation/core/OptionalMessages.h"
#include "shell/window/BackgroundWork.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/Menus.h"

class TCommandBarBand;
class TDocBar;
class TSettingsStorage;
class TStatusBar;
struct THandedFiles;

class TMainForm : public TForm {
  PUBLISHED(TMainForm)

 public:
  TMainForm();
  ~TMainForm() override;

  void PlaceOnScreen();  // where it was when the program ended last
  void ShowNow();        // with what is in it so far, before the work that follows
  void StartupEnded();
  void UpdateCaption();
  void CloseMainWindow();  // when the user refuses, a restart that was asked for is forgotten

  // Brings bars, menus and titles in line with the active document; RequestUpdate lets it wait until nothing else is
  // to be done.
  void UpdateUI();
  void RequestUpdate() {
    updateRequested_ = true;
    Background.Counter.Restart();
  }
  void UserActive();
  void RequestHover() { hoverRequested_ = true; }  // after long work something else may lie under the pointer

  TPopupMenu& EnsurePopupMenu(std::string_view name);  // of resources/menus; it keeps itself up to date

  // A message that waits until the user has finished what he is doing.
  struct TDeferredMessage {
    std::string Text;
    TMessageKind Kind = bkError;
    TOptionalMessage Optional = NotOptional;
  };
  void TellLater(TDeferredMessage message);
  void AskLater(std::function<void()> question);  // the same for anything that opens a box
  bool HasQuestions() const { return !deferred_.empty(); }
  bool ToolbarsAutoHide() const;

  TBackgroundWork Background;
  TStatusBar* StatusBar;
  TCommandBarBand* CommandBars;
  TDocBar* DocBar;
  bool OnlyPrints = false;  // the program was started for that: it takes no files, and remembers no documents

 protected:
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;
  void AlignControls(TControl* moved, RECT& rect) override;

 private:
  bool IsAtRest() const;  // else documents are coming or going, and nothing happens by itself
  void Idle();
  void AskDeferredQuestion();
  void ShowWaitingChord();
  void FollowDesktop();
  void TakeFiles(const THandedFiles& request);
  void AskToClose(bool& canClose);
  void SaveOwnSettings(TSettingsStorage& file);

  void UpdateCommandBars(TDoc* doc);
  void ShowCommandBars(TDoc* doc);
  bool OpenBarItem(int command);
  void PlaceCommandBars();
  bool ShouldHideToolbars();

  void ErrorArrived(const std::exception& error);
  bool QueryEndSession(bool mayAsk);
  void EndSession(bool screenGone);

  std::map<std::string, TPopupMenu*, std::less<>> popupMenus_;
  std::vector<std::function<void()>> deferred_;
  uint32_t chordShown_ = 0;  // on the status bar
  bool maximized_ = false;   // or was so before it was minimized
  bool clipboardChanged_ = false;
  bool desktopChanged_ = false;
  bool closeAgreed_ = false;  // the user has said what becomes of each document, and has done nothing since
  bool updateRequested_ = true;
  bool hoverRequested_ = false;
  bool updating_ = false;
  bool handlingError_ = false;
};

TMainForm& MainForm();
bool HasMainForm();
bool IsStarting();  // the first documents are being opened
