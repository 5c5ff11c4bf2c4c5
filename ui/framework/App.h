// The application object: the message loop, the forms, hints, the program's cursors, and the place where an exception
// that no handler caught is reported. There is one, made by StartControls.
#pragma once

#include "ui/framework/Hints.h"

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

  // ---- The program as a whole
  const std::string& GetTitle() const { return title_; }
  void SetTitle(std::string_view title);
  HICON Icon = nullptr;
  HWND Handle = nullptr;  // a hidden window that owns all forms
  bool Active = false;    // it is the active program
  void Minimize();
  void Restore();
  void BringPopupToFront();
  void UpdateVisible();
  HCURSOR GetCursor(int index);  // 1 to 63

  // Sees the application window's messages first; true = handled.
  using THook = std::function<bool(TWndMessage& message)>;
  int AddWindowHook(THook hook);
  void RemoveWindowHook(int id);

  // While a system dialog or a minimized program must not be covered. Calls nest.
  void LowerTopMostWindows(bool includeHidden);
  void RestoreTopMostWindows();

  // ---- Forms and focus
  TForm* MainForm = nullptr;
  TList<TForm*> Forms;  // the most recently active first
  TWinControl* LastFocusedControl = nullptr;
  TForm* ActiveForm = nullptr;       // of LastFocusedControl
  TForm* ActivatedForm = nullptr;    // the last one that was sent CM_ACTIVATE
  TControl* MouseControl = nullptr;  // under the mouse at the last idle step
  void ForgetControl(TControl* control);

  // ---- Hints
  int HintDelay = 500;       // milliseconds until a hint shows,
  int HintQuickDelay = 50;   // until the next one does,
  int HintDuration = 15000;  // and until it goes
  TControl* HintTarget = nullptr;
  THintWindow* HintWindow = nullptr;
  void HintMouseMessage(TControl* control, TWndMessage& message);
  void ActivateHint(POINT cursor);
  void HideHint();
  void CancelHint();

 private:
  std::string title_;
};

extern TApp* App;

void StartControls();
void StopControls();

LRESULT SendToAppWindow(UINT message, WPARAM wParam, LPARAM lParam);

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
