// The application object: the message loop, the forms, hints, the program's cursors, and the place where an exception
// that no handler caught is reported. There is one, made by StartControls.
#pragma once

#include "ui/framework/forms/Hints.h"

class TForm;

class TApp {
 public:
  TApp();
  ~TApp();

  // ---- The loop: the program and modal forms call HandleMessage until they are done
  void HandleMessage();     // one message, or when there is none: the idle work, then waits
  bool ProcessMessage();    // false when there was none
  void ProcessMessages();   // everything that waits: for long operations
  bool Terminated = false;  // WM_QUIT arrived
  bool QuitPosted = false;  // the main form was closed
  std::function<void(MSG& message, bool& handled)> OnMessage;  // sees every message first
  std::function<void()> OnIdle;                                // each time the queue runs empty

  // Reports the exception being handled, once, and lets the program go on. EAbort is silent.
  void HandleException(TComponent* sender);
  std::function<void(TComponent* sender, const std::exception& error)> OnException;  // instead of the message box
  // One box at a time: what fails while it is open (a painting, a timer) is told after it, the same error not again.
  void TellError(const std::string& text, void (*showBox)(std::string_view text));

  // ---- The program as a whole
  const std::string& GetTitle() const { return title_; }
  void SetTitle(std::string_view title);
  HICON Icon = nullptr;   // of forms without one of their own
  HWND Handle = nullptr;  // a hidden window that stands for the program
  bool Active = false;    // it is the active program
  void Minimize();
  void Restore();
  void BringPopupToFront();      // what is open over the main form
  HCURSOR GetCursor(int index);  // TCursor

  // ---- Forms and focus
  TForm* MainForm = nullptr;
  TList<TForm*> Forms;  // the most recently active first
  TWinControl* LastFocusedControl = nullptr;
  TForm* ActiveForm = nullptr;          // of LastFocusedControl
  TForm* ActivatedForm = nullptr;       // the last one that was sent CM_ACTIVATE
  TControl* MouseControl = nullptr;     // under the mouse at the last idle step
  unsigned FocusChangeCount = 0;        // counts every change of the focus
  bool FocusHandlingSuspended = false;  // forms do not notice that they are activated
  void ForgetControl(TControl* control);
  // A system command (Alt and a letter) that a dialog without a menu leaves to the main form.
  LRESULT RunOnMainForm(const TWndMessage& command);

  // ---- Hints
  int HintDelay = 500;       // milliseconds until a hint shows,
  int HintQuickDelay = 50;   // until the next one does,
  int HintDuration = 15000;  // and until it goes
  TControl* HintTarget = nullptr;
  std::unique_ptr<THintWindow> HintWindow;
  void HintMouseMessage(TControl* control, TWndMessage& message);
  void ActivateHint(POINT cursor);
  void HideHint();
  void CancelHint();

 private:
  bool WndProc(TWndMessage& message);
  void FreeCursors();
  void TrackMouse();
  bool IsHintMessage(const MSG& message);
  bool IsMDIMessage(const MSG& message);
  bool IsKeyMessage(const MSG& message);
  void StartHintTimer(int milliseconds, bool hides);
  void StopHintTimer();
  void HintTimerExpired();

  std::string title_;
  std::array<HCURSOR, CursorCount> cursors_{};
  std::vector<std::string> errors_;  // of the box that is open, and of those that follow it
  uintptr_t hintTimer_ = 0;
  bool hintTimerHides_ = false;     // else it shows
  bool hintShownRecently_ = false;  // the next one comes quickly
  THintWindow* (*hintClass_)() = nullptr;
};

extern TApp* App;

// Computes the look of everything from the colour of the interface, light or dark, and shows it in all windows.
void SetInterfaceColor(COLORREF color);

void StartControls();
void StopControls();

// ---- The windows of this program
// Disables what is visible and enabled; the list undoes exactly that.
std::vector<HWND> DisableThreadWindows(HWND except);
void EnableThreadWindows(const std::vector<HWND>& windows);
HWND FindTopWindow(HWND except);
bool IsThreadWindowActive();

TShiftState ShiftStateFromKeys(WPARAM keys);        // from a mouse message
TShiftState ShiftStateFromKeyData(LPARAM keyData);  // from a key message
// The character is the one behind the caption's "&".
bool IsMnemonicKey(WORD character, std::u16string_view caption);
TForm* ParentFormOf(TControl* control);
