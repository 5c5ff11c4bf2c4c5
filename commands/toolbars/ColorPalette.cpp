/*
 * Lays out a panel of colours and runs it as a small modal loop that never takes the focus.
 * DropDown calls Rebuild to create the entries, then ShowAndWait, which filters the application's
 * messages through TakesMessage until open_ is cleared. A click or Enter leaves the entry in
 * chosen_, and DropDown acts on it only after the loop: it returns a colour, opens a dialog, or
 * extends the palette and starts again. Both hot_ and chosen_ point into entries_, so they are
 * valid only until the next Rebuild.
 */
#include "commands/toolbars/ColorPalette.h"

#include <algorithm>
#include <tuple>

#include "foundation/core/Published.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/core/OpenPopups.h"
#include "ui/framework/dialogs/ColorDialog.h"

namespace {

// At 96 pixels per inch the panel is 2 * 7 + 8 * 24 = 206 pixels wide.
constexpr int Columns = 8;
constexpr int Cell = 24, RowHeight = 28, Margin = 7, SwatchMargin = 3;  // at 96 pixels per inch

void UseMenuText(TCanvas& canvas) {
  canvas.Font.SetData(GetInterfaceFont());
  canvas.Font.SetColor(Look().Text);
  canvas.Brush.SetStyle(bsClear);
}

}  // namespace

// A square, or a button with a caption.
class TColorPal::TEntry : public TGraphicControl {
 public:
  TEntry(TColorPal& palette, TAction action, TDocColor color)
      : TGraphicControl(&palette), Action(action), Color(color), Swatch(color), palette_(palette) {
    StyleFlags = csClickEvents;
    SetParent(&palette);
  }
  // Only leaves a mark. Acting here could lead to Rebuild, which would delete this entry while its
  // own handler still runs.
  void Click() override {
    palette_.chosen_ = this;
    palette_.open_ = false;
  }

  const TAction Action;
  const TDocColor Color;
  TDocColor Swatch;  // unset for none
  std::string Caption;

 protected:
  void Paint() override {
    const TLook& look = Look();
    const RECT client = GetClientRect();
    // The buttons have an unset Color as well, and without the first test they would all be marked
    // when current_ is unset.
    const bool hot = palette_.hot_ == this, current = Color != Unset && Color == palette_.current_;
    const bool next = palette_.hot_ ? hot : current;  // what Enter or a click takes
    if (hot || current)
      FillRoundRect(Canvas.GetHandle(), client, look.Radius, hot ? look.Hot : look.Menu,
                    next ? look.Accent : look.Border);
    // At 96 pixels per inch the square is 24 - 6 = 18 pixels wide, and stands 3 below the top of a
    // cell or 5 below that of a row of 28.
    const int margin = LookPixels(SwatchMargin), size = LookPixels(Cell) - 2 * margin, top = (client.bottom - size) / 2;
    if (const auto fill = static_cast<COLORREF>(Swatch); Swatch != Unset) {
      FillRoundRect(Canvas.GetHandle(), {margin, top, margin + size, top + size}, LookPixels(2), fill,
                    MixColors(fill, look.Text, 56));
    }
    if (Action == AddCurrent) {
      DrawSign(Canvas.GetHandle(), client, {{5, 8}, {11, 8}}, 1, look.Text);
      DrawSign(Canvas.GetHandle(), client, {{8, 5}, {8, 11}}, 1, look.Text);
    }
    if (Caption.empty()) return;
    UseMenuText(Canvas);
    // The room for a square is kept even when there is none, so that the captions of the special
    // entries line up. Those of the buttons are centred.
    const int left = Action == Pick ? LookPixels(Cell) + margin : (client.right - Canvas.TextWidth(Caption)) / 2;
    Canvas.TextOut(left, Canvas.TextTopInRect(client), Caption);
  }
  void MouseMove(TShiftState, int, int) override { palette_.SetHot(this); }

 private:
  TColorPal& palette_;
};

const TClassInfo& TColorPal::Published() {
  static const TClassInfo info = Describe<This>("TColorPal", TCustomControl::Published(), {});
  return info;
}

// Paint covers the whole client area, so erasing the background first would only flicker. The
// window stays hidden until ShowAndWait.
TColorPal::TColorPal(std::vector<TSpecialColor> specials, TDocColor current)
    : TCustomControl(nullptr), specials_(std::move(specials)), current_(current) {
  StyleFlags = csOpaque;
  NoEraseBackground = true;
  SetVisible(false);
}

void TColorPal::Rebuild() {
  // The pointers go before the entries they point to, and entries_ is already empty when the first
  // one is deleted.
  hot_ = chosen_ = nullptr;
  for (TEntry* entry : std::exchange(entries_, {})) delete entry;
  const int cell = LookPixels(Cell), row = LookPixels(RowHeight), margin = LookPixels(Margin);
  const int right = margin + Columns * cell;
  int top = margin;
  for (const TSpecialColor& special : specials_) {
    TEntry* entry = AddEntry({margin, top, right, top + row}, Pick, special.Value);
    entry->Caption = special.Caption;
    // Replaces what the constructor took from the value: a special entry may look different from
    // the colour it stands for, or have no square.
    entry->Swatch = special.Swatch;
    if (KeyText) entry->Hint = KeyText(special.Value);
    top += row;
  }
  top += margin / 2;
  const int count = static_cast<int>(ColorPalette.size()) - 1;  // the automatic colour comes first there
  // Square 10 goes to column 2 of row 1, counted from 0.
  for (int i = 0; i < count; i++)
    AddSquare(margin + i % Columns * cell, top + i / Columns * cell, ColorPalette[static_cast<size_t>(i) + 1]);
  // Rounds up to whole rows: 17 squares take (17 + 7) / 8 = 3.
  top += (count + Columns - 1) / Columns * cell + margin / 2;

  addRow_ = {};
  // By now entries_ holds the special entries and the squares, so a colour found among either
  // isn't offered again.
  if (current_ != Unset && current_ != AutoColor && !std::ranges::count(entries_, current_, &TEntry::Color)) {
    top += margin;
    addRow_ = {margin, top, right, top + cell};
    // The left half of the row stays free for the label that Paint writes there.
    const int left = margin + Columns / 2 * cell;
    AddSquare(left, top, current_);
    AddEntry({left + cell, top, left + 2 * cell, top + cell}, AddCurrent)->Hint =
        "Ajoute cette couleur personnalisée à la palette de base";
    top += cell + margin / 2;
  }
  const int middle = margin + (right - margin) * 3 / 5;
  AddEntry({margin, top, middle, top + row}, PickOther)->Caption = "Autre couleur...";
  AddEntry({middle, top, right, top + row}, Edit)->Caption = "Modifier...";
  SetSize(right + margin, top + row + margin);
  Invalidate();
}

// Entries must be added in reading order, because the left and right keys simply step through the
// vector.
TColorPal::TEntry* TColorPal::AddEntry(const RECT& bounds, TAction action, TDocColor color) {
  entries_.push_back(new TEntry(*this, action, color));
  entries_.back()->SetBoundsRect(bounds);
  return entries_.back();
}

void TColorPal::AddSquare(int left, int top, TDocColor color) {
  const int cell = LookPixels(Cell);
  // KeyText may be left empty, and calling an empty std::function throws.
  const std::string key = KeyText ? KeyText(color) : "";
  AddEntry({left, top, left + cell, top + cell}, Pick, color)->Hint =
      GetColorName(color) + (key.empty() ? "" : " (" + key + ")");
}

// The active window becomes the owner, which keeps the panel above it. The base class comes first,
// since its values are replaced here.
void TColorPal::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  params.Style = WS_POPUP;
  params.ExStyle = WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE | WS_EX_TOPMOST;
  params.ClassStyle = CS_SAVEBITS | CS_DROPSHADOW;
  params.WndParent = GetActiveWindow();
}

void TColorPal::Paint() {
  FillRoundRect(Canvas.GetHandle(), GetClientRect(), 0, Look().Menu, Look().Border);
  if (IsRectEmpty(&addRow_)) return;
  const int line = addRow_.top - LookPixels(Margin) * 2 / 3;
  Canvas.FillRectWithColor(static_cast<TColor>(Look().Divider),
                           {addRow_.left, line, addRow_.right, line + Look().Line});
  UseMenuText(Canvas);
  Canvas.TextOut(addRow_.left + LookPixels(Cell + SwatchMargin), Canvas.TextTopInRect(addRow_), "Ajouter :");
}

void TColorPal::Dispatch(TWndMessage& message) {
  // The click still arrives but activates nothing; a change of the active window would end the
  // loop in ShowAndWait.
  if (message.Msg == WM_MOUSEACTIVATE) {
    message.Result = MA_NOACTIVATE;
    return;
  }
  // The keys may have moved the mark elsewhere meanwhile, and then it must stay.
  if (message.Msg == CM_MOUSE_LEAVE && message.Object<TControl>() == hot_) SetHot(nullptr);
  TCustomControl::Dispatch(message);
}

void TColorPal::SetHot(TEntry* entry) {
  if (std::exchange(hot_, entry) != entry) Invalidate();
}

// The one that stands most nearly above or below; from itself at the edge.
TColorPal::TEntry* TColorPal::InNextRow(TEntry& from, bool down) const {
  // False sorts before true, so entries ahead win, the nearest row first and then the nearest
  // column. Going down from 100, one at 124 gives (false, 24, ...) and beats one at 148. With none
  // ahead, the entry itself wins with (true, 0, 0).
  return *std::ranges::min_element(entries_, {}, [&](const TEntry* entry) {
    const int ahead = (entry->GetTop() - from.GetTop()) * (down ? 1 : -1);
    return std::tuple(ahead <= 0, std::abs(ahead), std::abs(entry->GetLeft() - from.GetLeft()));
  });
}

void TColorPal::Key(int key) {
  auto from = hot_ ? std::ranges::find(entries_, hot_) : std::ranges::find(entries_, current_, &TEntry::Color);
  // With current_ unset, the search may stop at a button, whose Color is unset too; that doesn't
  // count as marked. Enter then closes the panel without a choice.
  const bool unmarked = from == entries_.end() || (!hot_ && current_ == Unset);
  if (key == VK_RETURN || key == VK_SPACE) {
    if (!unmarked) (*from)->Click();
    open_ = false;
    return;
  }
  // There is always a first entry, as Rebuild adds the two buttons at the bottom in any case.
  if (unmarked) from = entries_.begin();
  if (key == VK_UP || key == VK_DOWN) SetHot(InNextRow(**from, key == VK_DOWN));
  if (key == VK_LEFT) SetHot(from == entries_.begin() ? *from : from[-1]);
  if (key == VK_RIGHT) SetHot(*from == entries_.back() ? *from : from[1]);
}

// Keys are the panel's; a click elsewhere only closes it.
bool TColorPal::TakesMessage(const MSG& message) {
  const UINT number = message.message;
  const bool press = number == WM_LBUTTONDOWN || number == WM_LBUTTONDBLCLK || number == WM_RBUTTONDOWN ||
                     number == WM_MBUTTONDOWN || number == WM_NCLBUTTONDOWN || number == WM_MOUSEWHEEL;
  const bool escape = number == WM_SYSKEYDOWN || (number == WM_KEYDOWN && message.wParam == VK_ESCAPE);
  // The press is swallowed as well, so it doesn't also act on what lies under it.
  if (escape || (press && message.hwnd != ExistingHandle())) {
    open_ = false;
    return true;
  }
  if (number == WM_KEYDOWN) Key(static_cast<int>(message.wParam));
  // Characters and key releases are kept back too, or they would reach the window that still has
  // the focus.
  return number >= WM_KEYFIRST && number <= WM_KEYLAST;
}

void TColorPal::ShowAndWait(const RECT& button) {
  const RECT area = GetWorkArea();
  const int gap = LookPixels(2);
  // With a work area ending at 1040, a button ending at 900 and a height of 200, 900 + 2 + 200 is
  // too much, and the panel goes above the button.
  const int top =
      button.bottom + gap + GetHeight() <= area.bottom ? button.bottom + gap : button.top - gap - GetHeight();
  RECT bounds{button.left, top, button.left + GetWidth(), top + GetHeight()};
  MoveInto(bounds, area);
  SetBoundsRect(bounds);
  const HWND active = GetActiveWindow();
  SetWindowPos(GetHandle(), HWND_TOPMOST, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_SHOWWINDOW | SWP_NOACTIVATE);
  {
    // Puts the outer filter back on every way out, exceptions included. It must be saved before
    // the new one is set.
    struct TFilterScope {
      ~TFilterScope() { App->OnMessage = Outer; }
      std::function<void(MSG&, bool&)> Outer = App->OnMessage;
    } scope;
    const TInputTaken taken;
    App->OnMessage = [this, active, &scope](MSG& message, bool& handled) {
      if (GetActiveWindow() == active) {
        handled = TakesMessage(message);
        return;
      }
      // Messages now belong to another window, so they go to the outer filter instead of being
      // swallowed as keys of the panel.
      open_ = false;  // the box of an error has come, and is to be answered
      ShowWindow(ExistingHandle(), SW_HIDE);
      Fire(scope.Outer, message, handled);
    };
    for (open_ = true; open_ && !App->Terminated && GetActiveWindow() == active;) App->HandleMessage();
  }
  App->CancelHint();
}

std::optional<TDocColor> TColorPal::DropDown(const RECT& button) {
  for (;;) {
    Rebuild();
    ShowAndWait(button);
    if (!chosen_ || chosen_->Action != AddCurrent) break;
    // The next round shows the colour among the squares and no longer offers it. It stays in the
    // palette even if the user then gives up.
    ColorPalette.push_back(current_);
  }
  // Hidden only here and not after each round, so that the panel stays up while a colour is added,
  // but is gone before a dialog opens.
  ShowWindow(GetHandle(), SW_HIDE);

  if (!chosen_) return {};
  if (chosen_->Action == Pick) return chosen_->Color;
  if (chosen_->Action == Edit) {
    EditPalette();
    return {};
  }
  TColorDialog dialog;
  dialog.Color = static_cast<TColor>(MoreCols);
  if (!dialog.Execute()) return {};
  // The colour is kept in MoreCols, from which the dialog starts next time; cancelling leaves it
  // as it was.
  return MoreCols = static_cast<TDocColor>(dialog.Color);
}
