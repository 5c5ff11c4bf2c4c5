// The STATIC control: text that stands beside other controls.
#include "platform/controls/Control.h"

namespace {

// Shows Self.Text, or lets the parent draw in its place. SS_NOTIFY decides whether the mouse finds
// the control at all and whether clicks are passed on.
class StaticText : public Control {
 public:
  explicit StaticText(Window& window) : Control(window) {}

  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override {
    switch (message) {
      case WM_NCHITTEST:
        // HTTRANSPARENT hands the mouse on to the window underneath, so plain text doesn't catch
        // clicks.
        return Self.Style & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
      case WM_GETDLGCODE:
        return DLGC_STATIC;
      case WM_LBUTTONDOWN:
        if (Self.Style & SS_NOTIFY) Notify(STN_CLICKED);
        return 0;
      case WM_LBUTTONDBLCLK:
        if (Self.Style & SS_NOTIFY) Notify(STN_DBLCLK);
        return 0;
    }
    return Control::Handle(message, wParam, lParam);
  }

 protected:
  void Paint(HDC dc) override {
    RECT area = Area();
    FontScope font(dc, Font);
    FillWith(dc, WM_CTLCOLORSTATIC, area);
    // The parent draws on a background that is already filled, and the control adds no text of its
    // own. Without a parent the text is drawn as usual.
    if ((Self.Style & SS_TYPEMASK) == SS_OWNERDRAW && Self.Parent) {
      DRAWITEMSTRUCT draw{ODT_STATIC,
                          static_cast<UINT>(Self.Id),
                          0,
                          ODA_DRAWENTIRE,
                          Self.IsEnabled() ? 0 : ODS_DISABLED,
                          Self.Handle,
                          dc,
                          area,
                          0};
      CallWith(*Self.Parent, WM_DRAWITEM, static_cast<WPARAM>(Self.Id), &draw);
      return;
    }
    SetBkMode(dc, TRANSPARENT);
    if (!Self.IsEnabled()) SetTextColor(dc, Look().GrayText);
    DWORD align = Self.Style & SS_TYPEMASK;
    UINT format = align == SS_CENTER ? DT_CENTER : align == SS_RIGHT ? DT_RIGHT : DT_LEFT;
    // DT_VCENTER has an effect only together with DT_SINGLELINE, so centred text doesn't wrap.
    format |= Self.Style & SS_CENTERIMAGE ? DT_SINGLELINE | DT_VCENTER : DT_WORDBREAK | DT_EXPANDTABS;
    if (Self.Style & SS_NOPREFIX) format |= DT_NOPREFIX;
    if (Self.HiddenCues & UISF_HIDEACCEL) format |= DT_HIDEPREFIX;
    const auto draw = [&](RECT& rect, UINT flags) {
      return DrawTextW(dc, Self.Text.c_str(), static_cast<int>(Self.Text.size()), &rect, format | flags);
    };
    // DT_CALCRECT overwrites the rectangle that it gets, so the measuring works on a copy and area
    // stays whole for drawing.
    RECT needed = area;
    draw(needed, DT_CALCRECT);
    // The shift is made just where the text leaves height to spare, and not for centred text,
    // which it would push off the middle.
    if (!(format & DT_VCENTER) && needed.bottom < area.bottom) area.top += Look().Line;  // for accents on capitals
    draw(area, DT_NOCLIP);
  }
};

}  // namespace

void RegisterStatic() {
  RegisterClassFor(u"STATIC", ControlProcedure<StaticText>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
