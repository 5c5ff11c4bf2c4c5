// A window paints itself, then its children without a window, on the same device context.
#include "foundation/core/Published.h"
#include "ui/framework/core/CustomControl.h"

const TClassInfo& TGraphicControl::Published() {
  static const TClassInfo info = Describe<This>("TGraphicControl", TControl::Published(), {});
  return info;
}

const TClassInfo& TCustomControl::Published() {
  static const TClassInfo info = Describe<This>("TCustomControl", TWinControl::Published(), {});
  return info;
}

// ---- Canvases: the contexts that are borrowed, the oldest first

namespace {
// Only canvases that got their context from GetDeviceContext and owe it to ReleaseDC are listed,
// not those drawing on a given one.
TList<TControlCanvas*> borrowers;
constexpr int MaxBorrowers = 4;
}  // namespace

TControlCanvas::~TControlCanvas() { DropContext(); }

void TControlCanvas::SetControl(TControl* control) {
  if (control != control_) DropContext();
  control_ = control;
}

// Borrows when there is a control and nothing is borrowed yet. With MaxBorrowers contexts out, the
// oldest borrower gives its own back first; it can borrow again when it next needs one.
void TControlCanvas::CreateHandle() {
  if (!control_ || dc_) return;
  if (borrowers.Count() == MaxBorrowers) borrowers[0]->DropContext();
  dc_ = control_->GetDeviceContext(window_);
  if (!dc_) return;
  borrowers.Add(this);
  SetHandle(dc_);
}

// A null dc_ means that nothing is borrowed, so a handle set by DrawWithCanvas stays untouched
// here.
void TControlCanvas::DropContext() {
  if (!dc_) return;
  SetHandle(nullptr);
  borrowers.Remove(this);
  ReleaseDC(window_, std::exchange(dc_, nullptr));
}

// DropContext takes the canvas off the list, which ends the loop. ControlWindowProc calls this
// after a message, DestroyWnd before its window goes.
void ReleaseCanvasContexts() {
  while (!borrowers.IsEmpty()) borrowers[0]->DropContext();
}

// ---- Painting

namespace {

// The context as it was, whatever happens in between.
class TSavedDC {
 public:
  explicit TSavedDC(HDC dc) : dc_(dc), saved_(SaveDC(dc)) {}
  ~TSavedDC() { RestoreDC(dc_, saved_); }
  TSavedDC(const TSavedDC&) = delete;

 private:
  HDC dc_;
  int saved_;
};

// A canvas draws on a given context for the length of a painting.
template <typename TDraw>
void DrawWithCanvas(TControlCanvas& canvas, HDC dc, TDraw draw) {
  // A borrowed context goes back first; otherwise the canvas would hold two, and a later
  // DropContext would take away the given one.
  canvas.DropContext();
  canvas.SetHandle(dc);
  // The destructor takes the context from the canvas even when draw throws, since the context
  // belongs to the caller.
  struct TEnd {
    ~TEnd() { Canvas.SetHandle(nullptr); }
    TControlCanvas& Canvas;
  } end{canvas};
  draw();
}

}  // namespace

// Paints on the context in wParam if there is one. Otherwise BeginPaint supplies it, and the scope
// calls EndPaint for that case alone, also after an exception.
void TWinControl::PaintWithChildren(TWndMessage& message) {
  HDC dc = reinterpret_cast<HDC>(message.WParam);
  struct TPaintScope {
    ~TPaintScope() {
      if (Window) EndPaint(Window, &Paint);
    }
    HWND Window = nullptr;
    PAINTSTRUCT Paint;
  } scope;
  if (!dc) {
    scope.Window = handle_;
    dc = BeginPaint(handle_, &scope.Paint);
  }

  bool visible = true;  // something of the window itself can be seen
  if (PlainChildren.IsEmpty()) {
    PaintWindow(dc);
  } else {
    {
      TSavedDC saved(dc);
      for (TControl* child : PlainChildren) {
        // Opaque children cover their whole area, so it is cut out of the clipping and the window
        // doesn't paint beneath them. Once nothing is left, the window's own painting is skipped.
        if (!child->GetVisible() || !(child->StyleFlags & csOpaque)) continue;
        const RECT bounds = child->GetBoundsRect();
        visible = ExcludeClipRect(dc, bounds.left, bounds.top, bounds.right, bounds.bottom) != NULLREGION;
        if (!visible) break;
      }
      if (visible) PaintWindow(dc);
    }
    // The inner scope has ended by now, so the clipping is whole again and the opaque children can
    // paint.
    PaintPlainChildren(dc, nullptr);
  }
  if (!visible) return;
  // The window and each of its parents get the event, with the painted window as sender.
  for (TWinControl* control = this; control; control = control->GetParent()) Fire(control->OnAfterPaint, this, dc);
}

void TWinControl::PaintWindow(HDC dc) {
  TWndMessage message{WM_PAINT, reinterpret_cast<WPARAM>(dc), 0, 0};
  HandleDefault(message);
}

// Paints from the lowest child up, starting at the given one, or at the bottom when it isn't in
// the list.
void TWinControl::PaintPlainChildren(HDC dc, TControl* first) {
  for (int i = std::max(0, PlainChildren.IndexOf(first)); i < PlainChildren.Count(); ++i) {
    TControl* child = PlainChildren[i];
    const RECT bounds = child->GetBoundsRect();
    if (!child->GetVisible() || !RectVisible(dc, &bounds)) continue;
    TSavedDC saved(dc);
    // A child at 30, 10 then draws from 0, 0 in its own coordinates, and the clipping keeps it
    // within its size. TSavedDC undoes both before the next child.
    OffsetViewportOrgEx(dc, bounds.left, bounds.top, nullptr);
    IntersectClipRect(dc, 0, 0, child->GetWidth(), child->GetHeight());
    child->Perform(WM_PAINT, reinterpret_cast<WPARAM>(dc));
  }
}

void TWinControl::EraseBackground(TWndMessage& message) {
  const HDC dc = reinterpret_cast<HDC>(message.WParam);
  if (GetParentBackground() && GetParent()) {
    PaintParentBackground(*this, dc);
  } else if (!NoEraseBackground) {
    const RECT client = GetClientRect();
    FillRect(dc, &client, Brush.GetHandle());
  }
  // Non-zero tells the window system that the background is done, even where NoEraseBackground
  // left it alone.
  message.Result = 1;
}

void TWinControl::SetParentBackground(bool value) {
  StyleFlags = static_cast<uint16_t>(value ? StyleFlags | csParentBackground : StyleFlags & ~csParentBackground);
  Invalidate();
}

void TWinControl::Invalidate() { Perform(CM_INVALIDATE); }

void TWinControl::Repaint() {
  Invalidate();
  Update();
}

void TWinControl::Update() {
  if (handle_) UpdateWindow(handle_);
}

void RepaintWithChildren(TWinControl& control) {
  control.Repaint();
  for (TWinControl* child : control.WindowChildren) RepaintWithChildren(*child);
}

void TGraphicControl::Dispatch(TWndMessage& message) {
  if (message.Msg != WM_PAINT) return TControl::Dispatch(message);
  // Without a context in wParam there is nothing to draw on, and the message is dropped.
  if (message.WParam) DrawWithCanvas(Canvas, reinterpret_cast<HDC>(message.WParam), [this] { Paint(); });
}

void TCustomControl::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_PAINT) return PaintWithChildren(message);
  TWinControl::Dispatch(message);
}

void TCustomControl::PaintWindow(HDC dc) {
  DrawWithCanvas(Canvas, dc, [this] { Paint(); });
}

void PaintParentBackground(TControl& control, HDC dc) {
  if (!control.GetParent()) return;
  TSavedDC saved(dc);
  // The parent's origin is moved to where it lies as seen from the control: for a control at 30,
  // 10 by -30, -10. The parent's background so continues without a seam.
  OffsetViewportOrgEx(dc, -control.GetLeft(), -control.GetTop(), nullptr);
  control.GetParent()->Perform(WM_ERASEBKGND, reinterpret_cast<WPARAM>(dc));
}
