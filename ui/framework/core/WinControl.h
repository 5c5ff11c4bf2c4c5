// TWinControl: a control with a window of its own, which other controls may lie in. The window comes into being when
// something needs its handle or the control is shown, and may go and come again: text, bounds and children stay.
#pragma once

#include "foundation/containers/List.h"
#include "ui/framework/core/Control.h"

using TKeyEvent = std::function<void(TControl* sender, WORD& key, TShiftState shift)>;  // key := 0 swallows it
using TKeyPressEvent = std::function<void(TControl* sender, char16_t& key)>;
using TAfterPaintEvent = std::function<void(TWinControl* painted, HDC dc)>;

// What a window is made from.
struct TCreateParams {
  std::u16string Caption;
  DWORD Style = 0;
  DWORD ExStyle = 0;
  int X = 0, Y = 0, Width = 0, Height = 0;
  HWND WndParent = nullptr;
  void* Param = nullptr;
  UINT ClassStyle = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
  // A class of the window system ("EDIT") that the control wraps; empty for a window that the program draws itself.
  std::u16string ClassName;
};

class TWinControl : public TControl {
  PUBLISHED(TWinControl)

 public:
  explicit TWinControl(TComponent* owner = nullptr);
  // Frees its children, last first.
  ~TWinControl() override;

  // ---- The window
  HWND GetHandle();  // makes the window when there is none
  HWND ExistingHandle() const { return handle_; }
  bool HandleAllocated() const { return handle_ != nullptr; }
  void DestroyHandle();
  // Makes the window anew, for what only a new window can show.
  void RecreateWnd();
  // The window that a control without a parent control lies in.
  HWND GetHostWindow() const { return hostWindow_; }
  void SetParentWindow(HWND window);

  // ---- Children: those without a window first, in painting order, then windows in z-order (last = top)
  int GetControlCount() const { return PlainChildren.Count() + WindowChildren.Count(); }
  TControl* GetControl(int index) const;
  bool ContainsControl(const TControl* control) const;
  // The topmost child without a window at a client point.
  TControl* ControlAtPos(POINT point, bool allowDisabled);
  TList<TControl*> PlainChildren;
  TList<TWinControl*> WindowChildren;
  TList<TWinControl*> TabOrderList;

  // ---- Alignment of the children
  void DisableAlign() { ++alignLock_; }
  void EnableAlign();
  void Realign() { RealignFor(nullptr); }
  void RealignFor(TControl* moved);
  void ScrollContents(int deltaX, int deltaY);

  // ---- Focus and keys
  bool Focused() const;
  bool CanTakeFocus();
  virtual void SetFocus();
  void FocusWithPage();                        // brings the tab page that holds the control to the front first
  virtual bool ShowAsPage() { return false; }  // a tab page comes to the front and answers true
  bool GetTabStop() const { return tabStop_; }
  void SetTabStop(bool value);
  int GetTabOrder() const;  // -1 without a parent
  void SetTabOrder(int value);
  virtual void GetTabOrderList(TList<TWinControl*>& list);
  // The control after (before) current that can take the focus; null when there is none.
  TWinControl* NextInTabOrder(TWinControl* current, bool goForward, bool checkTabStop, bool checkParent,
                              bool editablesOnly);
  void FocusNextInTabOrder(TWinControl* current, bool goForward, bool checkTabStop);
  void ChooseFirstControl();
  // Where Tab goes first when a window opens: something to type or choose in.
  virtual bool IsEditable() const { return false; }
  bool HotKeysEnabled = false;  // keys that the control does not use run commands
  TKeyEvent OnKeyDown, OnKeyUp;
  TKeyPressEvent OnKeyPress;
  TNotifyEvent OnEnter, OnExit;

  // ---- Painting
  TBrush Brush;  // the background, in the control's colour
  bool NoEraseBackground = false;
  TAfterPaintEvent OnAfterPaint;  // after this control or anything in it was painted
  void PaintWithChildren(TWndMessage& message);
  virtual void PaintWindow(HDC dc);
  void PaintPlainChildren(HDC dc, TControl* first);
  bool GetParentBackground() const { return StyleFlags & csParentBackground; }
  virtual void SetParentBackground(bool value);

  // The cursor over a client point, for controls with an edge sizer.
  virtual int GetCursorAt(int x, int y) { return crArrow; }

  // The same message record to every child, until one leaves a result.
  void PassToChildren(TWndMessage& message);
  void NotifyChildren(UINT message);

  void SetBounds(int left, int top, int width, int height) override;
  RECT GetClientRect() override;
  POINT GetClientOrigin() override;
  HDC GetDeviceContext(HWND& window) override;
  void BringToFront() override;
  void Invalidate() override;
  void Repaint() override;
  void Update() override;
  void WndProc(TWndMessage& message) override;
  void Dispatch(TWndMessage& message) override;
  void HandleDefault(TWndMessage& message) override;
  void ChangeScale(int multiplier, int divisor) override;
  void EndLoading() override;

 protected:
  // ---- Making the window, in this order. Overrides call the inherited one first.
  virtual void CreateHandle();
  virtual void CreateParams(TCreateParams& params);
  virtual void CreateWnd();  // the window is there afterwards: fill it
  virtual void CreateWindowHandle(const TCreateParams& params);
  virtual void DestroyWnd();  // save what the window holds, then the inherited one
  virtual void DestroyWindowHandle();

  virtual void AlignControls(TControl* moved, RECT& rect);
  virtual void KeyDown(WORD& key, TShiftState shift);
  virtual void KeyUp(WORD& key, TShiftState shift);
  virtual void KeyPress(char16_t& key);
  // The form's preview, then the three above. True when the key was used.
  bool HandleKeyDown(TWndMessage& message);
  bool HandleKeyUp(TWndMessage& message);
  bool HandleKeyPress(TWndMessage& message);
  void UpdateKeyboardCues(WORD key);
  void UpdateShowing();
  void UpdateControlState();
  void UpdateBounds();  // from the window
  void ScaleChildren(int multiplier, int divisor);
  bool IsWindowShown() const { return windowShown_; }
  void Bind(HWND window);

  WNDPROC classWndProc_ = DefWindowProc;  // what handles the window without this object

 private:
  friend class TControl;
  friend class TForm;
  friend LRESULT ControlWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  void InsertControl(TControl* child);
  void RemoveControl(TControl* child);
  void Unbind();
  void Reflect(TWinControl* child, TWndMessage& message);
  TWinControl* FindChildByID(UINT id) const;
  void ShowCursor(TWndMessage& message);
  void SystemCommand(TWndMessage& message);
  void EraseBackground(TWndMessage& message);
  void DragMessage(TWndMessage& message);
  void ReflectedKey(TWndMessage& message);
  bool FilterKeyboardCues(TWndMessage& message);

  HWND handle_ = nullptr;
  HWND hostWindow_ = nullptr;
  UINT id_;  // of the window within its parent: notifications name it
  bool tabStop_ = false;
  bool windowShown_ = false;
  int alignLock_ = 0;
  int tabOrderRead_ = -1;
};

// Creates a control owned by parent and lying in it.
template <typename T>
T* CreateControl(TWinControl* parent) {
  T* control = new T(parent);
  control->SetParent(parent);
  return control;
}

// The object of a window; null for windows of others.
TWinControl* FindControl(HWND window);
// The control under a screen point; with allowDisabled also a disabled one.
TWinControl* FindWindowControl(POINT screen);
TControl* FindControlAtPos(POINT screen, bool allowDisabled);

TControl* GetCaptureControl();
void SetCaptureControl(TControl* control);

// Hands a message that came to a parent window on to the control it concerns; false when window is nobody's.
bool DoControlMessage(HWND window, TWndMessage& message);
void RepaintWithChildren(TWinControl& control);

// The window procedure of all controls, and the window class of one that the program draws itself.
LRESULT ControlWindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
std::u16string RegisterControlClass(std::string_view name, UINT style);

// Hidden windows whose messages go to a function: timers, drag and drop, other services. It answers whether it has
// handled the message.
using TUtilMethod = std::function<bool(TWndMessage& message)>;
HWND AllocateUtilWindow(TUtilMethod method);
void DeallocateUtilWindow(HWND window);
