/*
 * Lets the user drag a panel's inner edge, showing a bar and perhaps a size hint instead of
 * resizing the panel as the mouse moves. Press starts the drag, Move shifts the bar, and Release
 * works out the final width and hands it to OnResized or SetWidth. Cancel drops the drag without a
 * change. Both ways out go through End, which gives back the mouse and deletes the bar and the
 * hint.
 */
#include "ui/framework/controls/EdgeSizer.h"

#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"

TEdgeSizer& TControl::GetEdgeSizer() {
  if (!edgeSizer_) edgeSizer_ = std::make_unique<TEdgeSizer>();
  return *edgeSizer_;
}

TAlign TEdgeSizer::GetSide(const TControl& control) const {
  return AlignOverride != alNone ? AlignOverride : control.GetAlign();
}

bool TEdgeSizer::IsOnStrip(const TControl& control, int x) const {
  const int strip = 2 + ExtraWidth;
  const TAlign side = GetSide(control);
  return Enabled && ((side == alLeft && x >= control.GetWidth() - strip) || (side == alRight && x < strip));
}

int TEdgeSizer::WidthAt(const TControl& control, int x) const {
  // A left panel grows to the right, a right one to the left. Pressed at 199 and now at 249, a
  // left panel of 200 becomes 250.
  const int moved = GetSide(control) == alLeft ? x - startX_ : startX_ - x;
  // MinWidth wins over MaxWidth. A MaxWidth left at 0 is a real limit, not the lack of one, so it
  // must be set before dragging.
  return std::max(std::min(control.GetWidth() + moved, MaxWidth), MinWidth);
}

bool TEdgeSizer::Press(TControl& control, int x) {
  if (!IsOnStrip(control, x)) return false;
  dragging_ = true;
  startX_ = x;
  control.SetMouseCapture(true);
  ShowBar(control, control.GetWidth());
  return true;
}

void TEdgeSizer::Move(TControl& control, int x, int y) {
  if (dragging_) {
    int width = WidthAt(control, x);
    // The handler's width is for the bar and the hint; Release calculates its own from the mouse.
    Fire(OnAdjustWidth, &control, width);
    ShowBar(control, width);
  } else if (Enabled) {
    auto* window = dynamic_cast<TWinControl*>(&control);
    const int cursor = IsOnStrip(control, x) ? int{crSizeWE} : window ? window->GetCursorAt(x, y) : int{crArrow};
    if (cursor != control.GetCursor()) SetControlCursor(control, cursor);
  }
}

void TEdgeSizer::Release(TControl& control, int x) {
  if (!dragging_) return;
  const int width = WidthAt(control, x);
  // The drag is over before a handler runs, so the handler meets no bar and no held mouse.
  End(control);
  if (OnResized) {
    Fire(OnResized, &control, width);
  } else {
    control.SetWidth(width);
  }
}

void TEdgeSizer::Cancel(TControl& control) {
  if (!dragging_) return;
  End(control);
  const POINT mouse = GetMousePosInControl(control);
  auto* window = dynamic_cast<TWinControl*>(&control);
  SetControlCursor(control, window ? window->GetCursorAt(mouse.x, mouse.y) : int{crArrow});
}

void TEdgeSizer::DoubleClick(TControl& control, int x) {
  if (!IsOnStrip(control, x)) return;
  control.Perform(WM_CANCELMODE);
  Fire(OnDblClick, &control);
}

void TEdgeSizer::End(TControl& control) {
  // Cleared first: if giving up the capture leads back to Cancel, that finds no drag and returns.
  dragging_ = false;
  control.SetMouseCapture(false);
  delete std::exchange(bar_, nullptr);
  delete std::exchange(hint_, nullptr);
}

// A bar where the edge would come to lie, over everything else in the form, and the size beside it.
void TEdgeSizer::ShowBar(TControl& control, int width) {
  TForm* form = ParentFormOf(&control);
  if (!form) return;
  if (!bar_) {
    bar_ = new TWinControl(&control);
    bar_->SetColor(Look().Accent);
    bar_->SetParent(form);
  }
  const POINT origin = control.GetClientOrigin();
  const int thickness = LookPixels(2);
  // In screen points. With the control at 100, 200 wide and dragged to 250, a bar of 2 lies at 348
  // for a left panel and at 50 for a right one.
  const int x = origin.x + (GetSide(control) == alLeft ? width - thickness : control.GetWidth() - width);
  const bool ownHeight = BarTop == BarBottom;
  const int top = ownHeight ? int{origin.y} : BarTop, bottom = ownHeight ? origin.y + control.GetHeight() : BarBottom;
  const POINT place = form->ScreenToClient({x, top});
  bar_->SetBounds(place.x, place.y, thickness, bottom - top);
  bar_->BringToFront();
  form->Update();

  if (!OnSizeText) return;
  if (!hint_) hint_ = new THintWindow(&control);
  const std::string text = OnSizeText(width);
  RECT rect = hint_->CalcHintRect(GetSystemMetrics(SM_CXSCREEN), text);
  POINT cursor;
  GetCursorPos(&cursor);
  OffsetRect(&rect, x + thickness, HintAtCursor ? cursor.y + LookPixels(10) : bottom + LookPixels(2));
  hint_->ActivateHint(rect, text);
}
