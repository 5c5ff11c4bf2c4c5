// What the standard controls have in common. Only platform/ includes this.
#pragma once

#include "platform/Controls.h"
#include "platform/Look.h"
#include "platform/user/Window.h"

class Control : public ControlData {
 public:
  explicit Control(Window& window) : Self(window) {}

  // Handles a message; what a control leaves alone goes on to this one, which keeps font, hover and focus.
  virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);
  bool ShowsFocus() const override { return HasFocus(); }

 protected:
  Window& Self;
  HFONT Font = nullptr;
  bool Hot = false;  // the mouse is over it

  virtual void Paint(HDC dc) = 0;
  virtual void TextChanged() {}

  QSize Size() const { return Self.Client.size(); }
  RECT Area() const { return {0, 0, Self.Client.width(), Self.Client.height()}; }
  bool HasFocus() const { return Input.Focus == Self.Handle; }
  UINT State() const { return (Self.IsEnabled() ? lsNormal : lsDisabled) | (Hot ? lsHot : lsNormal); }
  void Redraw() { Invalidate(Self, QRect(QPoint(), Size()), false); }
  void RedrawWithFrame() {
    Self.FrameDirty = true;
    Redraw();
  }
  void Notify(WORD code) { NotifyParent(Self, code); }
  bool Alive() const { return !Self.Destroying; }

  // Asks the parent for the background and the colours of text, and fills the area.
  void FillWith(HDC dc, UINT colorMessage, const RECT& area);
  int LineHeight() const;
  int WheelLines(WPARAM wheel, int linesPerNotch);  // downwards; what is less than a line is kept for the next turn

 private:
  int turned_ = 0;
};

// Selects the control's font into a context for a while.
class FontScope {
 public:
  FontScope(HDC dc, HFONT font) : dc_(dc), before_(SelectObject(dc, font ? font : GetStockObject(DEFAULT_GUI_FONT))) {}
  ~FontScope() { SelectObject(dc_, before_); }
  FontScope(const FontScope&) = delete;

 private:
  HDC dc_;
  HGDIOBJ before_;
};

// A context for measuring with the control's font.
class MeasureScope {
 public:
  explicit MeasureScope(HFONT font) : dc_(GetDC(nullptr)) {
    SelectObject(dc_, font ? font : GetStockObject(DEFAULT_GUI_FONT));
  }
  ~MeasureScope() { ReleaseDC(nullptr, dc_); }
  MeasureScope(const MeasureScope&) = delete;
  operator HDC() const { return dc_; }

 private:
  HDC dc_;
};

template <typename T>
LRESULT ControlProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* window = FindWindow(handle);
  if (!window) return 0;
  if (message == WM_NCCREATE && !window->Data) window->Data = std::make_unique<T>(*window);
  auto* control = static_cast<T*>(window->Data.get());
  return control ? control->Handle(message, wParam, lParam) : DefWindowProc(handle, message, wParam, lParam);
}
