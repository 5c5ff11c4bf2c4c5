// The main window: the frame in which the documents lie, with the menu bar above and the status bar below them. It also
// sees the messages that concern the program as a whole: its end, the end of the session, errors that nobody caught.
//
// What happens while the user does nothing is in BackgroundWork.h.
#pragma once

#include <memory>

#include "shell/BackgroundWork.h"
#include "ui/framework/Forms.h"
#include "ui/framework/Menus.h"
#include "ui/framework/MessageBoxes.h"

class TCommandBarBand;
class TStatusBar;

class TMainForm : public TForm {
  PUBLISHED(TMainForm)

 public:
  TMainForm();
  ~TMainForm() override;

  void PlaceOnScreen();  // where it was when the program ended last
  void ShowNow();        // with what is in it so far, before the work that follows
  void StartupEnded();
  void UpdateCaption();

  // Brings bars, menus and titles in line with the active document; RequestUpdate lets it wait until nothing else is
  // to be done.
  void UpdateUI();
  void RequestUpdate() { updateRequested_ = true; }

  // A message that waits until the user has finished what he is doing.
  struct TDeferredMessage {
    std::string Text;
    int Kind = bkError;
    int Optional = -1;  // its number among those that the user may switch off
  };
  void TellLater(TDeferredMessage message);

  TStatusBar* StatusBar;
  TCommandBarBand* CommandBars;
  TBackgroundWork Background;

 protected:
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Idle();
  void AskToClose(bool& canClose);
  void ErrorArrived(const std::exception& error);
  void ShowDeferredMessage();
  std::vector<TDeferredMessage> deferred_;
  bool updateRequested_ = true;
  bool updating_ = false;
  bool handlingError_ = false;
};

TMainForm& MainForm();
bool HasMainForm();
bool IsStarting();  // the first documents are being opened
