// TForm: a top-level window: the main window, documents (as children of the main window), dialogs and floating panels.
// Dialogs are made from TStdDlgForm (DialogForms.h), and arranged in code.
#pragma once

#include "foundation/core/MessageKinds.h"
#include "ui/framework/core/CustomControl.h"
#include "ui/framework/core/ScrollingControl.h"

class TMenu;

enum TBorderIcon : uint8_t { biSystemMenu = 1, biMinimize = 2, biMaximize = 4, biHelp = 8 };  // a set
enum TFormBorderStyle : uint8_t { bsBorderless, bsFixed, bsSizeable, bsDialog, bsToolWindow, bsSizeToolWin };
enum TWindowState : uint8_t { wsNormal, wsMinimized, wsMaximized };
enum TFormStyle : uint8_t { fsNormal, fsMDIChild, fsMDIForm, fsStayOnTop };
enum TCloseAction : uint8_t { caNone, caHide, caFree, caMinimize };

using TCloseEvent = std::function<void(TComponent* sender, TCloseAction& action)>;
using TCloseQueryEvent = std::function<void(TComponent* sender, bool& canClose)>;

class TForm : public TScrollingWinControl {
  PUBLISHED(TForm)

 public:
  explicit TForm(TComponent* owner = nullptr);
  ~TForm() override;

  TControlCanvas Canvas{this};
  TControlCanvas& GetCanvas() { return Canvas; }

  // ---- Looks
  void SetBorderIcons(uint8_t icons);
  void SetBorderStyle(TFormBorderStyle style);
  TFormStyle GetFormStyle() const { return formStyle_; }
  void SetFormStyle(TFormStyle style);
  TWindowState GetWindowState() const { return windowState_; }
  void SetWindowState(TWindowState state);
  HICON GetIcon() const;
  HICON FormIcon = nullptr;  // destroyed with the form; none: the program's
  TMenu* GetMenu() const { return menu_; }
  void SetMenu(TMenu* menu);
  void SetClientWidth(int value);
  void SetClientHeight(int value);
  bool ShowTopmostNoActivate = false;
  bool KeepPosition = false;  // shown modally, it is not centred

  // ---- Showing, modal or not
  void Show();  // in front of the others
  TModalResult ShowModal();
  TModalResult ModalResult = mrNone;
  bool IsModal() const { return modal_; }
  // Asks the form (and its documents) whether it may close, then OnClose what closing means.
  void Close();
  bool CloseQuery();
  bool IsClosing() const { return closing_; }
  // Frees the form when the current message has been dealt with: the way to free a form from its own events.
  void Release();

  // ---- Focus
  TWinControl* GetActiveControl() const { return activeControl_; }
  void SetActiveControl(TWinControl* control);
  void FocusControl(TWinControl* control);
  // control disappears, is disabled or hidden: the focus must not stay in it.
  void DefocusControl(TWinControl* control, bool removing);
  bool IsActive() const { return active_; }
  bool KeyPreview = false;  // the form's key events come before those of its controls
  // Every key message of a child, before anything else happens to it; true = used.
  virtual bool PreviewChildKey(TControl* child, TWndMessage& message) { return false; }
  void SendCancelMode(TControl* sender);

  // ---- Timers that die with the window; WM_TIMER comes to the form
  void AddTimer(int id, int milliseconds);
  void RemoveTimer(int id);

  // ---- Documents as children of a frame
  HWND ClientHandle = nullptr;  // of a frame: where the children lie
  TForm* GetActiveMDIChild();
  int GetMDIChildCount();
  TForm* GetMDIChild(int index);

  TNotifyEvent OnActivate, OnDeactivate, OnPaint;
  TCloseEvent OnClose;
  TCloseQueryEvent OnCloseQuery;

  void SetParent(TWinControl* parent) override;
  void SetFocus() override;
  void ChangeScale(int multiplier, int divisor) override;
  void EndLoading() override;

 protected:
  virtual void Activate() { Fire(OnActivate, this); }
  virtual void Deactivate() { Fire(OnDeactivate, this); }
  virtual void Paint() { Fire(OnPaint, this); }
  void WndProc(TWndMessage& message) override;
  void Dispatch(TWndMessage& message) override;
  void HandleDefault(TWndMessage& message) override;
  void Notification(TComponent* component, TComponentOperation operation) override;
  void AlignControls(TControl* moved, RECT& rect) override;
  void CreateParams(TCreateParams& params) override;
  void CreateWindowHandle(const TCreateParams& params) override;
  void CreateWnd() override;
  void DestroyWindowHandle() override;
  void PaintWindow(HDC dc) override;

 private:
  friend class TApp;
  friend class TWinControl;
  bool FocusArrived(TWinControl* control);
  void SetActive(bool value);
  void SetWindowFocus();
  void ModalCloseCheck();
  void DialogKey(TWndMessage& message);
  void ShowingChanged();
  void CreateClientWindow();
  void AttachMenu();
  void RedrawCues();

  TWinControl* activeControl_ = nullptr;
  TWinControl* enteredControl_ = nullptr;  // everything from the form down to it has been entered
  TMenu* menu_ = nullptr;
  uint8_t borderIcons_ = biSystemMenu | biMinimize | biMaximize;
  TFormBorderStyle borderStyle_ = bsDialog;
  TFormStyle formStyle_ = fsNormal;
  TWindowState windowState_ = wsNormal;
  bool active_ = false;
  bool modal_ = false;
  bool centre_ = false;  // at the next showing
  bool closing_ = false;
  int clientWidthRead_ = 0, clientHeightRead_ = 0;  // from the description, until it has been read
  std::vector<int> timers_;
};
