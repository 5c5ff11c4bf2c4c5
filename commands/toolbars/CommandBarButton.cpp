#include "commands/toolbars/CommandBarButton.h"

#include <algorithm>

#include "commands/CommandImages.h"
#include "commands/toolbars/CommandBarHints.h"
#include "commands/toolbars/ToolbarManager.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "foundation/core/Published.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/framework/Screen.h"

namespace {

// The layout's brightness makes pictures at rest paler, and what is disabled is paler still.
int GetOpacity(bool enabled, bool lit) {
  // At full brightness nothing is taken off. Three steps below it, a button at rest loses 48 of
  // its opacity and a disabled one has 96 - 24 = 72, while a lit one stays opaque.
  const int paleness = TToolbarSettings::MaxBrightness - GetToolbarManager().CurrentSettings().Brightness;
  if (!enabled) return 96 - 8 * paleness;
  return lit ? Opaque : Opaque - 16 * paleness;
}

// The favourites open also without a document to add to them, and the gallery of columns needs no dialog.
bool CanDropDown(int command) {
  return command == cmAddFavorite || IsCommandEnabled(command == cmColumns ? cmInsertContinuousBreak : command);
}

}  // namespace

void DrawPainterFrame(HDC dc, const RECT& rect) {
  FillRoundRect(dc, rect, Look().Radius, CLR_NONE, MixColors(Look().Window, RGB(218, 68, 83), 128));
}

const TClassInfo& TCommandBarButton::Published() {
  static const TClassInfo info = Describe<This>("TCommandBarButton", TGraphicControl::Published(), {});
  return info;
}

TCommandBarButton::TCommandBarButton(TWinControl* bar, int command, TFace face) : TGraphicControl(bar), Face(face) {
  Tag = command;
  StyleFlags = face == bfSeparator ? 0 : csCaptureMouse | csClickEvents;
  // This comparison depends on the order of the faces in TFace. While customising the limit is
  // bfBox; otherwise it is bfDropDownArrow.
  if (face <= (CustomizingToolbars ? bfBox : bfDropDownArrow)) GiveCommandHint(*this, face == bfDropDownArrow);
  SetParent(bar);
}

void TCommandBarButton::UpdateState() {
  // During customising the buttons stand for themselves and keep their state, whatever the
  // commands say.
  if (Face == bfSeparator || CustomizingToolbars) return;
  const int command = static_cast<int>(Tag);
  SetEnabled(Face == bfDropDownArrow ? CanDropDown(command) : IsCommandEnabled(command));
  if (Face != bfCommand) return;
  const bool hasColor = command == cmHighlighter || command == cmFontColorTool;
  // Holds all that the picture of a command depends on besides being enabled, so that the frequent
  // updates repaint only the buttons that changed. The colour is asked for only where a bar of
  // colour is painted.
  const TState state{GetCheckState(command), hasColor ? GetButtonColor(command) : 0, ServesFormatPainter(command)};
  if (state != std::exchange(state_, state)) Invalidate();
}

void TCommandBarButton::Click() {
  const int command = static_cast<int>(Tag);
  // A handler comes before the command, which is how the scroll buttons work. An arrow opens the
  // menu through its partner, so that the main button is the one passed to DropDown for both
  // halves.
  if (OnClick) {
    TGraphicControl::Click();
  } else if (Face == bfDropDownArrow) {
    Partner->OpenMenu();
  } else if (IsMenuButton(command)) {
    OpenMenu();
  } else {
    ExecuteCommand(command);
  }
}

void TCommandBarButton::DescribeTo(SpokenButton& button) {
  if (Face != bfCommand && Face != bfDropDownArrow) return;
  const int command = static_cast<int>(Tag);
  button.Name = Utf8ToWide(GetCommandHint(command));
  button.OpensMenu = Face == bfDropDownArrow || IsMenuButton(command);
  // The arrow has a name and a menu, but neither the hot key nor the check state, which belong to
  // the main button.
  if (Face == bfDropDownArrow) return;
  button.Key = Utf8ToWide(GetHotKeyText(command));
  button.Checked = state_.Check == csOn;
  button.Mixed = state_.Check == csMixed;
}

void TCommandBarButton::SetFocused(bool value) {
  if (std::exchange(focused_, value) != value) Invalidate();
}

void TCommandBarButton::OpenMenu() {
  // What is chosen in the menu may rebuild the toolbars and delete this button, so no member is
  // touched after DropDown until the watch says that it is still there.
  TControlWatch watch(this);
  InvalidateWithPartner();
  GetToolbarManager().DropDown(*this);
  if (!watch.Gone()) InvalidateWithPartner();
}

// --- Looks

void TCommandBarButton::Paint() {
  const RECT client = GetClientRect();
  if (Face == bfLineBreak || Face == bfBox) return PaintStandIn();
  if (Face == bfSeparator) {
    if (CustomizingToolbars) PaintBackground();
    const int x = client.right / 2, margin = client.bottom / 5;
    return Canvas.FillRectWithColor(CustomizingToolbars ? Look().GrayText : Look().Divider,
                                    {x, margin, x + Look().Line, client.bottom - margin});
  }
  PaintBackground();
  if (Face == bfCommand) return PaintImage();
  const COLORREF ink = MixColors(Look().Window, Look().Text, GetOpacity(GetEnabled(), hover_));
  // The scroll faces must follow one another in the same order as the arrows of TArrow, because
  // the difference is used as the direction.
  if (Face != bfDropDownArrow)
    return DrawArrow(Canvas.GetHandle(), client, static_cast<TArrow>(Face - bfScrollLeft), ink);
  // The arrow is drawn in a square slightly wider than the narrow button. At a width of 12 and a
  // height of 32, with no scaling, the square is 14 wide, from -1 to 13 across and from 9 to 23
  // down.
  const int size = client.right + LookPixels(2), top = (client.bottom - size) / 2;
  DrawArrow(Canvas.GetHandle(), {-LookPixels(1), top, client.right + LookPixels(1), top + size}, arDown, ink);
}

// A button and its arrow light up together; the part under the mouse more than the other.
void TCommandBarButton::PaintBackground() {
  const TLook& look = Look();
  const RECT client = GetClientRect();
  const HDC dc = Canvas.GetHandle();
  const bool hot = hover_ && GetEnabled();
  // Only the arrow of a pair looks open while the menu shows; a button without a partner shows it
  // itself. OpenMenuButton is the main button, hence the comparison with the arrow's Partner.
  const bool opensMenu = Face == bfDropDownArrow || !Partner;
  const bool open = opensMenu && GetToolbarManager().OpenMenuButton == (Partner ? Partner : this);
  // The first case that applies wins: checked, dragged, open or under the mouse, and last the
  // paler light for the half whose partner is under the mouse.
  if (state_.Check == csOn) {
    const COLORREF fill = MixColors(look.Window, look.Accent, !GetEnabled() ? 20 : hot ? 72 : 48);
    FillRoundRect(dc, client, look.Radius, fill, fill);
  } else if (Dragging() || (Partner && Partner->Dragging())) {
    FillRoundRect(dc, client, look.Radius, look.Pressed, look.Accent);
  } else if (open || hot) {
    DrawFlatFace(dc, client, open || IsMouseCapture() ? lsPressed : lsHot);
  } else if (Partner && Partner->hover_ && Partner->GetEnabled()) {
    const COLORREF fill = MixColors(look.Window, look.Hot, 128);
    FillRoundRect(dc, client, look.Radius, fill, fill);
  }
  if (state_.Painter) {
    DrawPainterFrame(dc, client);
  } else if (state_.Check == csMixed && GetEnabled()) {
    FillRoundRect(dc, client, look.Radius, CLR_NONE, MixColors(look.Window, look.Accent, 96));
  }
  if (focused_) DrawFocusFrame(dc, client);
}

void TCommandBarButton::PaintImage() {
  const int command = static_cast<int>(Tag);
  // The picture is a square at the left with the same margin on three sides: a height of 32 and a
  // picture of 24 give a margin of 4.
  const int size = GetToolbarManager().CurrentSettings().GetMetrics().Image, margin = (GetHeight() - size) / 2;
  const RECT image{margin, margin, margin + size, margin + size};
  const int opacity = GetOpacity(GetEnabled(), hover_ || state_.Check == csOn);
  DrawCommandImage(Canvas, image, command, GetEnabled(), opacity);
  if ((command == cmHighlighter || command == cmFontColorTool) && !CustomizingToolbars) PaintColorBar(image);
  if (!IsMenuButton(command)) return;
  // A small corner says that a menu opens.
  const int corner = GetWidth() - LookPixels(2), side = LookPixels(4);
  const COLORREF ink = MixColors(Look().Window, Look().Text, opacity);
  // Draws a small triangle in rows of 1, 2, 3 and so on pixels, aligned at the right. The value of
  // corner, taken from the width, serves as the bottom edge too.
  for (int i = 1; i <= side; i++)
    Canvas.FillRectWithColor(ink, {corner - i, corner - side + i - 1, corner, corner - side + i});
}

void TCommandBarButton::PaintStandIn() {
  const TLook& look = Look();
  RECT rect = GetClientRect();
  std::u16string text = u"↵";
  UINT format = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
  if (Face == bfBox) {
    // Makes the box at most 26 scaled pixels high and keeps it centred: a height of 32 gives -6 /
    // 2 = -3, so it reaches from 3 to 29. A lower button isn't changed.
    InflateRect(&rect, 0, std::min<int>(0, LookPixels(26) - rect.bottom) / 2);
    FillRoundRect(Canvas.GetHandle(), rect, look.Radius, look.Field, Dragging() ? look.Accent : look.Border);
    const int arrow = rect.right - LookPixels(20);
    DrawArrow(Canvas.GetHandle(), {arrow, rect.top, rect.right, rect.bottom}, arDown, look.Text);
    rect = {LookPixels(6), rect.top, arrow, rect.bottom};
    text = Utf8ToWide(GetCommandHint(static_cast<int>(Tag)));
    format |= DT_END_ELLIPSIS;
  } else {
    PaintBackground();
    format |= DT_CENTER;
  }
  Canvas.Font.SetData(GetInterfaceFont());
  Canvas.Font.SetColor(Face == bfBox ? look.Text : look.Accent);
  Canvas.Brush.SetStyle(bsClear);
  DrawTextW(Canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &rect, format);
}

// The colour that a click applies; hollow when the format painter carries none.
void TCommandBarButton::PaintColorBar(const RECT& image) {
  const int size = image.right - image.left;
  // For a picture of 24 at 4, 4 this gives 7 to 25 across and 22 to 27 down, so the bar covers the
  // lower part of the picture.
  const RECT bar{image.left + size / 8, image.top + size * 18 / 24, image.right - size / 8, image.bottom - size / 24};
  // An unset colour stays that of the window, which makes the bar look hollow. The automatic one
  // is taken from the active palette, as text or as paper depending on the command.
  COLORREF color = Look().Window;
  if (state_.Color == AutoColor) {
    color = ColorManager->ActivePalette()[Tag == cmFontColorTool ? crText : crPaper];
  } else if (state_.Color != Unset) {
    color = static_cast<COLORREF>(state_.Color);
  }
  if (!GetEnabled()) color = MixColors(Look().Window, color, 80);
  FillRoundRect(Canvas.GetHandle(), bar, LookPixels(1), color, MixColors(color, Look().Text, 48));
}

void TCommandBarButton::InvalidateWithPartner() {
  Invalidate();
  if (Partner) Partner->Invalidate();
}

void TCommandBarButton::Dispatch(TWndMessage& message) {
  // A click handled by the base class can delete this button, so the watch is asked before hover_
  // is written.
  TControlWatch watch(this);
  TGraphicControl::Dispatch(message);
  if (watch.Gone()) return;
  switch (message.Msg) {
    case CM_MOUSE_ENTER:
    case CM_MOUSE_LEAVE:
      // The new hover state must be stored before the repaint below, which includes the partner,
      // as its background reads this flag.
      hover_ = message.Msg == CM_MOUSE_ENTER;
      [[fallthrough]];
    case CM_ENABLED_CHANGED:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
      InvalidateWithPartner();
      break;
  }
}
