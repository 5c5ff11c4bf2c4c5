// TControl: everything one sees in a window. It has a place in its parent, colours, a font, a hint and mouse events.
// A control without a window of its own is drawn on its parent and gets its mouse messages from there.
#pragma once

#include "foundation/core/Forms.h"
#include "foundation/graphics/Graphics.h"
#include "ui/framework/core/Cursors.h"
#include "ui/framework/core/Messages.h"

class TControl;
class TControlWatch;
class TDragObject;
class TForm;
class TPopupMenu;
class TWinControl;
class TEdgeSizer;
struct THintInfo;

enum TAlign : uint8_t { alNone, alTop, alBottom, alLeft, alRight, alClient };
enum TMouseButton : uint8_t { mbLeft, mbRight, mbMiddle };
enum TDragState : uint8_t { dsEnter, dsLeave, dsMove };

// Keys and buttons that were down when something happened.
using TShiftState = uint8_t;
enum : TShiftState { ssShift = 1, ssAlt = 2, ssCtrl = 4, ssLeft = 8, ssRight = 16, ssMiddle = 32, ssDouble = 64 };

using TMouseEvent = std::function<void(TControl* sender, TMouseButton button, TShiftState shift, int x, int y)>;
using TMouseMoveEvent = std::function<void(TControl* sender, TShiftState shift, int x, int y)>;
using TWheelEvent = std::function<void(TShiftState shift, int distance, int lines, int direction)>;
using TDragDropEvent = std::function<void(TControl* sender, TPersistent* source, int x, int y)>;
using TDragOverEvent =
    std::function<void(TControl* sender, TPersistent* source, int x, int y, TDragState state, bool& accept)>;
using TDragStartEvent = std::function<void(TControl* sender, TDragObject*& object)>;
using TEndDragEvent = std::function<void(TControl* sender, TControl* target, int x, int y)>;

// What a control can do (TControl::StyleFlags).
enum : uint16_t {
  csAcceptsControls = 0x0001,
  csCaptureMouse = 0x0002,  // while a button is down
  csClickEvents = 0x0004,   // press and release inside = Click
  csOpaque = 0x0008,        // paints its whole rectangle
  csDoubleClicks = 0x0010,  // without it a double click is a second press
  csFixedWidth = 0x0020,    // kept when a form is scaled
  csFixedHeight = 0x0040,
  csParentBackground = 0x0080,
  csNoParentMenu = 0x0100,  // a right click on a child does not look here, or further up, for a menu
  csSkipTab = 0x0200,
};

// What goes on with a control (TControl::StateFlags).
enum : uint16_t {
  stLeftButtonDown = 0x0001,
  stClicked = 0x0002,
  stAlignRequested = 0x0010,  // while alignment was locked
  stFocusing = 0x0020,
  stKeepSize = 0x0100,   // alignment changes between horizontal and vertical do not swap width and height
  stDeferShow = 0x0200,  // forms: showing neither shows nor activates the window
  stAlignLast = 0x0400,  // placed after all other aligned children
};

class TControl : public TComponent {
  PUBLISHED(TControl)

 public:
  explicit TControl(TComponent* owner = nullptr);
  ~TControl() override;

  // ---- Place and size, in the parent's client coordinates (a form: on the screen)
  int GetLeft() const { return left_; }
  int GetTop() const { return top_; }
  int GetWidth() const { return width_; }
  int GetHeight() const { return height_; }
  void SetLeft(int value);
  void SetTop(int value);
  void SetWidth(int value);
  void SetHeight(int value);
  virtual void SetBounds(int left, int top, int width, int height);
  void SetBoundsRect(const RECT& bounds);
  RECT GetBoundsRect() const { return {left_, top_, left_ + width_, top_ + height_}; }
  void MoveTo(int left, int top) { SetBounds(left, top, width_, height_); }
  void SetSize(int width, int height) { SetBounds(left_, top_, width, height); }
  void SetClientSize(int width, int height);
  virtual RECT GetClientRect();
  int GetClientWidth() { return GetClientRect().right; }
  int GetClientHeight() { return GetClientRect().bottom; }
  virtual POINT GetClientOrigin();  // on the screen
  POINT ClientToScreen(POINT point);
  POINT ScreenToClient(POINT point);
  TAlign GetAlign() const { return align_; }
  void SetAlign(TAlign value);
  // Left- and right-aligned controls may let the user drag their inner edge (EdgeSizer.h); made on first use.
  TEdgeSizer& GetEdgeSizer();

  // ---- Parent and order
  TWinControl* GetParent() const { return parent_; }
  virtual void SetParent(TWinControl* parent);
  virtual void BringToFront();
  void SetParentComponent(TComponent* parent) override;
  TComponent* GetParentComponent() override;

  // ---- Looks and state
  bool GetVisible() const { return visible_; }
  void SetVisible(bool value);
  void Show() { SetVisible(true); }
  void Hide() { SetVisible(false); }
  bool GetEnabled() const { return enabled_; }
  void SetEnabled(bool value);
  // Texts are UTF-8 in the program and UTF-16 in the windows. Setting the text that is there already does nothing.
  std::string GetCaption();
  void SetCaption(std::string_view text);
  std::u16string GetTextW();
  void SetTextW(std::u16string_view text);
  TFont Font;  // assign to it, or change it
  TColor GetColor() const { return color_; }
  void SetColor(TColor value);
  void SetParentColor(bool value);
  int GetCursor() const { return cursor_; }
  void SetCursor(int index);
  TPopupMenu* GetContextMenu() const { return contextMenu_; }
  void SetPopupMenu(TPopupMenu* menu);
  std::string Hint;  // UTF-8; "^" markup where the hint window understands it
  int DropCursor = crDragText;
  bool DragStart = false;  // a left press starts dragging
  uint16_t StyleFlags = csCaptureMouse | csClickEvents | csDoubleClicks;
  uint16_t StateFlags = 0;
  TControl* WheelTarget = nullptr;  // gets this control's wheel messages

  // ---- Painting
  virtual void Invalidate();
  virtual void Repaint();
  virtual void Update();
  // A context of the window that the control lies on, set up for the control; window names what ReleaseDC wants.
  virtual HDC GetDeviceContext(HWND& window);

  // ---- Events
  TMouseEvent OnMouseDown, OnMouseUp;
  TMouseMoveEvent OnMouseMove;
  TNotifyEvent OnClick, OnDblClick;
  TWheelEvent OnWheel;  // replaces the built-in scrolling
  TDragDropEvent OnDragDrop;
  TDragOverEvent OnDragOver;
  TDragStartEvent OnDragStart;
  TEndDragEvent OnEndDrag;
  std::function<void(THintInfo& hint, LRESULT& refused)> OnHintRequest;
  virtual void Click();
  virtual void DblClick();

  // ---- Messages
  // Runs a message through the control at once, without any queue; a control without a window handles it too.
  LRESULT Perform(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
  template <typename T>
  LRESULT Perform(UINT message, WPARAM wParam, T* object) {
    return Perform(message, wParam, reinterpret_cast<LPARAM>(object));
  }
  void Receive(TWndMessage& message);
  // Set by code that puts itself in front of the control: it sees every message and calls WndProc itself.
  std::function<void(TWndMessage&)> WindowMethod;
  // Filters first, then hands over to Dispatch. Override it only to see messages before everybody else.
  virtual void WndProc(TWndMessage& message);
  // One switch per class over the messages it handles; the rest goes to the class below.
  virtual void Dispatch(TWndMessage& message);
  // What happens to a message that no class handles.
  virtual void HandleDefault(TWndMessage& message);
  void NotifyChanged() { Perform(CM_CHANGED, 0, this); }

  // ---- Mouse and dragging
  bool IsMouseCapture() const;
  void SetMouseCapture(bool value);
  // Closes what the form's active control has dropped down. sender caused it and is left alone.
  void SendCancelMode(TControl* sender);
  void BeginDrag(bool immediate);
  void EndDrag(bool drop);
  bool Dragging() const;
  virtual void DragDrop(TPersistent* source, int x, int y);
  virtual void DoEndDrag(TControl* target, int x, int y);  // the drag that this control began is over

  // How the wheel scrolls the control: not at all, as its window class does, or by ScrollByWheel.
  enum TWheelKind { wkNone, wkOwn, wkScrolls };
  virtual TWheelKind GetWheelKind() const { return wkNone; }
  // direction 1 is down; lines as the user has set them.
  virtual void ScrollByWheel(int direction, int lines, bool page) {}

  // Multiplies place and size by multiplier / divisor; while a form is read, only what the form set.
  virtual void ChangeScale(int multiplier, int divisor);
  void EndLoading() override;
  // The window control that comes next in the form's description: a label leads the focus there.
  virtual void SetFollower(TWinControl* next) {}

 protected:
  void Notification(TComponent* component, TComponentOperation operation) override;

  virtual void MouseDown(TMouseButton button, TShiftState shift, int x, int y);
  virtual void MouseMove(TShiftState shift, int x, int y);
  virtual void MouseUp(TMouseButton button, TShiftState shift, int x, int y);
  virtual void DragOver(TPersistent* source, int x, int y, TDragState state, bool& accept);
  virtual void DoStartDrag(TDragObject*& object);
  virtual TPopupMenu* GetPopupMenu() { return contextMenu_; }
  virtual void VisibleChanging() {}  // before it does
  // The area was painted or uncovered: isVisible and isOpaque as they were or are.
  void InvalidateControl(bool isVisible, bool isOpaque);
  void AskParentToRealign();
  // Opens the control's context menu, or the nearest one on the way up; false when there is none.
  bool ShowContextMenu(POINT screen);

  // What the form's description set, so that scaling leaves the rest alone.
  enum : uint8_t { dbLeft = 1, dbTop = 2, dbWidth = 4, dbHeight = 8, dbFont = 16 };
  uint8_t designedBounds_ = 0;

 private:
  friend class TWinControl;
  friend class TControlWatch;
  void FontChanged();
  void LeftButtonDown(TWndMessage& message);
  void LeftButtonUp(TWndMessage& message);
  void RightButtonDown(TWndMessage& message);
  void RightButtonUp(TWndMessage& message);
  void MouseWheel(TWndMessage& message);
  int left_ = 0, top_ = 0, width_ = 0, height_ = 0;
  TWinControl* parent_ = nullptr;
  TAlign align_ = alNone;
  bool visible_ = true;
  bool enabled_ = true;
  bool useParentColor_ = true;
  TColor color_ = SystemColor(COLOR_WINDOW);
  int cursor_ = crDefault;
  int fontHeight_ = 0;
  TPopupMenu* contextMenu_ = nullptr;
  std::u16string text_;  // of a control that has no window (now)
  std::unique_ptr<TEdgeSizer> edgeSizer_;
  TControlWatch* watches_ = nullptr;
};

// Tells, after an event, whether its handler has destroyed the control.
//   TControlWatch watch(this);  Click();  if (watch.Gone()) return;
class TControlWatch {
 public:
  explicit TControlWatch(TControl* control);
  ~TControlWatch();
  TControlWatch(const TControlWatch&) = delete;
  TControlWatch& operator=(const TControlWatch&) = delete;
  bool Gone() const { return !control_; }

 private:
  friend class TControl;
  TControl* control_;
  TControlWatch* next_ = nullptr;
};

// Calls an event, if it is set. The handler may destroy the object that the event belongs to.
template <typename... Parameters, typename... Arguments>
void Fire(const std::function<void(Parameters...)>& event, Arguments&&... arguments) {
  if (!event) return;
  const auto handler = event;
  handler(std::forward<Arguments>(arguments)...);
}

POINT GetMousePosInControl(TControl& control);
bool IsMouseOverControl(TControl& control);
void SetControlCursor(TControl& control, int index);  // and shows it at once
