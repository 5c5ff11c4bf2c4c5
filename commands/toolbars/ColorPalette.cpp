#include "commands/toolbars/ColorPalette.h"

#include <algorithm>

#include "foundation/core/Published.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/ColorDialog.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int Columns = 8;
constexpr int Cell = 24, RowHeight = 28, Margin = 7, SwatchMargin = 3;  // at 96 pixels per inch

}  // namespace

// A square, or a whole row with a caption.
class TColorPal::TEntry : public TGraphicControl {
 public:
  TEntry(TColorPal& palette, TDocColor color)
      : TGraphicControl(&palette), Color(color), Swatch(color), palette_(palette) {
    StyleFlags = csClickEvents;
    SetParent(&palette);
  }
  void Click() override {
    palette_.chosen_ = this;
    palette_.open_ = false;
  }

  const TDocColor Color;
  TDocColor Swatch;  // unset for none
  std::string Caption;

 protected:
  void Paint() override {
    const TLook& look = Look();
    const RECT client = GetClientRect();
    const bool hot = palette_.hot_ == this, current = Color != Unset && Color == palette_.current_;
    if (hot || current)
      FillRoundRect(Canvas.GetHandle(), client, look.Radius, hot ? look.Hot : look.Menu,
                    current ? look.Accent : look.Border);
    const int margin = LookPixels(SwatchMargin), size = LookPixels(Cell) - 2 * margin, top = (client.bottom - size) / 2;
    if (const auto fill = static_cast<COLORREF>(Swatch); Swatch != Unset) {
      FillRoundRect(Canvas.GetHandle(), {margin, top, margin + size, top + size}, LookPixels(2), fill,
                    MixColors(fill, look.Text, 56));
    }
    if (Caption.empty()) return;
    Canvas.Font.SetData(GetInterfaceFont());
    Canvas.Font.SetColor(look.Text);
    Canvas.Brush.SetStyle(bsClear);
    Canvas.TextOut(LookPixels(Cell) + margin, Canvas.TextTopInRect(client), Caption);
  }
  void MouseMove(TShiftState, int, int) override { palette_.SetHot(this); }

 private:
  TColorPal& palette_;
};

const TClassInfo& TColorPal::Published() {
  static const TClassInfo info = Describe<This>("TColorPal", TCustomControl::Published(), {});
  return info;
}

TColorPal::TColorPal(std::string_view autoCaption, COLORREF autoLook, TDocColor current)
    : TCustomControl(nullptr), current_(current) {
  StyleFlags = csOpaque;
  NoEraseBackground = true;
  SetVisible(false);
  const int cell = LookPixels(Cell), margin = LookPixels(Margin), right = margin + Columns * cell;
  int top = margin;
  const auto addRow = [&](TDocColor color, std::string_view caption) {
    TEntry* row = AddEntry({margin, top, right, top + LookPixels(RowHeight)}, color);
    row->Caption = caption;
    top += LookPixels(RowHeight);
    return row;
  };
  addRow(AutoColor, autoCaption)->Swatch = static_cast<TDocColor>(autoLook);
  top += margin / 2;
  const int count = static_cast<int>(ColorPalette.size()) - 1;  // the automatic colour comes first there too
  for (int i = 0; i < count; i++) {
    const int x = margin + i % Columns * cell, y = top + i / Columns * cell;
    TEntry* square = AddEntry({x, y, x + cell, y + cell}, ColorPalette[static_cast<size_t>(i) + 1]);
    square->Hint = GetColorName(square->Color);
  }
  top += (count + Columns - 1) / Columns * cell + margin / 2;
  addRow(std::ranges::count(ColorPalette, current) ? Unset : current, "Autre couleur...");
  SetSize(right + margin, top + margin);
}

TColorPal::TEntry* TColorPal::AddEntry(const RECT& bounds, TDocColor color) {
  entries_.push_back(new TEntry(*this, color));
  entries_.back()->SetBoundsRect(bounds);
  return entries_.back();
}

void TColorPal::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  params.Style = WS_POPUP;
  params.ExStyle = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST;
  params.ClassStyle = CS_SAVEBITS | CS_DROPSHADOW;
  params.WndParent = GetActiveWindow();
}

void TColorPal::Paint() { FillRoundRect(Canvas.GetHandle(), GetClientRect(), 0, Look().Menu, Look().Border); }

void TColorPal::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_MOUSEACTIVATE) {
    message.Result = MA_NOACTIVATE;
    return;
  }
  if (message.Msg == CM_MOUSE_LEAVE && message.Object<TControl>() == hot_) SetHot(nullptr);
  TCustomControl::Dispatch(message);
}

void TColorPal::SetHot(TEntry* entry) {
  if (entry == hot_) return;
  for (TEntry* changed : {std::exchange(hot_, entry), entry}) {
    if (changed) changed->Invalidate();
  }
}

void TColorPal::Key(int key) {
  if (key == VK_RETURN || key == VK_SPACE) {
    if (hot_) hot_->Click();
    return;
  }
  const int last = static_cast<int>(entries_.size()) - 1;
  const auto from = hot_ ? std::ranges::find(entries_, hot_) : std::ranges::find(entries_, current_, &TEntry::Color);
  const int index = from == entries_.end() ? 0 : static_cast<int>(from - entries_.begin());
  const int row = index == 0 || index == last ? 1 : Columns;
  const int step = key == VK_LEFT ? -1 : key == VK_RIGHT ? 1 : key == VK_UP ? -row : key == VK_DOWN ? row : 0;
  if (step) SetHot(entries_[static_cast<size_t>(std::clamp(index + step, 0, last))]);
}

// Keys are the panel's; a click elsewhere only closes it.
bool TColorPal::TakesMessage(const MSG& message) {
  const UINT number = message.message;
  const bool press = number == WM_LBUTTONDOWN || number == WM_LBUTTONDBLCLK || number == WM_RBUTTONDOWN ||
                     number == WM_MBUTTONDOWN || number == WM_NCLBUTTONDOWN || number == WM_MOUSEWHEEL;
  const bool escape = number == WM_SYSKEYDOWN || (number == WM_KEYDOWN && message.wParam == VK_ESCAPE);
  if (escape || (press && message.hwnd != ExistingHandle())) {
    open_ = false;
    return true;
  }
  if (number == WM_KEYDOWN) Key(static_cast<int>(message.wParam));
  return number >= WM_KEYFIRST && number <= WM_KEYLAST;
}

std::optional<TDocColor> TColorPal::DropDown(const RECT& button) {
  const RECT area = GetWorkArea();
  const int gap = LookPixels(2);
  const int top =
      button.bottom + gap + GetHeight() <= area.bottom ? button.bottom + gap : button.top - gap - GetHeight();
  RECT bounds{button.left, top, button.left + GetWidth(), top + GetHeight()};
  MoveInto(bounds, area);
  SetBoundsRect(bounds);
  const HWND active = GetActiveWindow();
  SetWindowPos(GetHandle(), HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_SHOWWINDOW | SWP_NOACTIVATE);
  {
    struct TFilterScope {
      ~TFilterScope() { App->OnMessage = Outer; }
      std::function<void(MSG&, bool&)> Outer = App->OnMessage;
    } scope;
    App->OnMessage = [this](MSG& message, bool& handled) { handled = TakesMessage(message); };
    for (open_ = true; open_ && !App->Terminated && GetActiveWindow() == active;) App->HandleMessage();
  }
  App->CancelHint();
  ShowWindow(GetHandle(), SW_HIDE);

  if (!chosen_) return {};
  if (chosen_ != entries_.back()) return chosen_->Color;
  TColorDialog dialog;
  dialog.Color = static_cast<TColor>(MoreCols);
  if (!dialog.Execute()) return {};
  return MoreCols = static_cast<TDocColor>(dialog.Color);
}
