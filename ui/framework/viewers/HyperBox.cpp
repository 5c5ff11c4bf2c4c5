/*
 * Breaks a marked-up text into lines, draws those at the scroll position, and turns mouse, keys
 * and timer into events about the links. FormatText fills text_; painting, hit testing and the
 * arrow keys work from it until the next layout. Links go about as indexes into text_.Links, -1
 * for none: hot_ is the one under the mouse or reached by the arrows, pressed_ the one the button
 * went down on. A handler may bring another text, after which an old index can mean another link.
 */
#include "ui/framework/viewers/HyperBox.h"

#include "foundation/core/Published.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/core/ControlDrag.h"

namespace {
constexpr int ScrollTimer = 1, ScrollTime = 200;  // milliseconds
constexpr int HintCheckTime = 200;                // until the hint looks whether the mouse is on another link
}  // namespace

const TClassInfo& THyperBox::Published() {
  static const TClassInfo info = Describe<This>("THyperBox", TCustomControl::Published(), {});
  return info;
}

THyperBox::THyperBox(TComponent* owner)
    : TCustomControl(owner),
      TextMargin(LookPixels(8)),
      TopMargin(LookPixels(4)),
      LineSpacing(LookPixels(4)),
      ScrollBar(new TScrollBarEx(this)) {
  StyleFlags |= csAcceptsControls | csOpaque | csSkipTab;
  NoEraseBackground = true;
  SetParentColor(false);
  SetSize(LookPixels(200), LookPixels(120));
  ScrollBar->TrackColor = DefaultColor;
  ScrollBar->Hide();
  ScrollBar->SetParent(this);
  ScrollBar->OnScroll = [this](TComponent*) {
    Invalidate();
    // The lines move under a mouse that stands still, so the link below it is looked up again.
    if (hot_ >= 0) SetHot(LinkIndexAt(GetMousePosInControl(*this)));
  };
}

void THyperBox::CreateParams(TCreateParams& params) {
  TCustomControl::CreateParams(params);
  if (Framed) params.ExStyle |= WS_EX_CLIENTEDGE;
}

void THyperBox::CreateWnd() {
  TCustomControl::CreateWnd();
  // Only now is the real client area known, which a frame makes smaller.
  FormatText();
}

// ---- Lines

int THyperBox::GetVisibleLines() {
  // At least 1, also in a box lower than one line. With 124 pixels, a margin of 4 and lines of 20,
  // 120 / 20 gives 6; one pixel less gives 5.
  return std::max(1, ((HandleAllocated() ? GetClientHeight() : GetHeight()) - TopMargin) / lineHeight_);
}

// The text is broken at the full width first and, if that makes more lines than fit, again without
// the width of the scroll bar: with 200 pixels, margins of 8 and a bar of 16, at 184 and then at
// 168.
void THyperBox::FormatText() {
  if (App->HintTarget == this) App->CancelHint();
  const RECT client = HandleAllocated() ? GetClientRect() : TControl::GetClientRect();
  const std::u16string text = GetTextW();
  const int width = Wraps ? client.right - 2 * TextMargin : INT_MAX / 2, bar = ScrollBar->GetWidth();
  lineHeight_ = std::max(MeasureCaption(Font, u"A").cy + LineSpacing, LookPixels(16));
  text_ = BreakHyperText(text, Font, width);
  const bool scrolls = Wraps && std::ssize(text_.Lines) > GetVisibleLines();
  if (scrolls) text_ = BreakHyperText(text, Font, width - bar);
  ScrollBar->SetScroll(0, static_cast<int>(text_.Lines.size()) - 1, GetVisibleLines(), GetTopLine());
  ScrollBar->SetBounds(client.right - bar, 0, bar, client.bottom);
  ScrollBar->SetVisible(scrolls);
  // A press on the old text must not click a link of the new one: with -1, MouseUp finds no match
  // or no link.
  if (!dragging_) pressed_ = -1;
  // Set without SetHot, so a new layout fires no OnHotChange. With the focus the index is kept for
  // the arrow keys: 5 becomes 2 when three links are left, and -1 when there are none.
  if (const int hot = std::exchange(hot_, -1); hot >= 0) {
    const int last = static_cast<int>(text_.Links.size()) - 1;
    hot_ = Focused() ? std::min(hot, last) : LinkIndexAt(GetMousePosInControl(*this));
  }
  Invalidate();
}

void THyperBox::SetOffsetX(int pixels) {
  offsetX_ = pixels;
  Invalidate();
}

int THyperBox::LineAtPoint(POINT point) const {
  if (point.y < TopMargin || point.y >= GetHeight() || point.x < 0 || point.x >= GetWidth()) return -1;
  const int line = (point.y - TopMargin) / lineHeight_ + GetTopLine();
  return line < std::ssize(text_.Lines) ? line : -1;
}

// The pointer leads into text_.Links and is good only until the next FormatText.
const THyperBoxHLink* THyperBox::LinkOf(int index) const {
  return index >= 0 && index < std::ssize(text_.Links) ? &text_.Links[static_cast<size_t>(index)] : nullptr;
}

int THyperBox::LinkIndexAt(POINT point) const {
  const int index = LineAtPoint(point);
  if (index < 0) return -1;
  const THyperBoxLine& line = text_.Lines[static_cast<size_t>(index)];
  // From here on x counts from the left edge of the current piece: 42 with pieces of 30, 5 and 40
  // becomes 12, then 7, which is within the third.
  int x = point.x + offsetX_ - TextMargin - line.Left;
  for (const THyperPiece& piece : line.Pieces) {
    if (x >= 0 && x < piece.Width) return piece.Link;
    x -= piece.Width;
  }
  return -1;
}

// ---- The keyboard

void THyperBox::KeyDown(WORD& key, TShiftState shift) {
  TCustomControl::KeyDown(key, shift);
  if (shift & (ssCtrl | ssAlt)) return;
  const WORD pressed = key;
  const bool follows = pressed == VK_RETURN || pressed == VK_SPACE;
  if (!follows && (pressed < VK_LEFT || pressed > VK_DOWN)) return;
  key = 0;
  // The last thing done, since the handler may change the text. With no hot link, ClickLink does
  // nothing.
  if (follows) return ClickLink(hot_, {}, false);
  const int step = pressed == VK_LEFT || pressed == VK_UP ? -1 : 1;
  // Backwards with none hot starts one past the end, so of 4 links the first tried is 3. Inert
  // links are skipped, and past either end the hot link stays as it is.
  int link = hot_ < 0 && step < 0 ? static_cast<int>(text_.Links.size()) : hot_;
  do link += step;
  while (LinkOf(link) && !IsUsable(link));
  if (!LinkOf(link)) return;
  const auto holds = [&](const THyperBoxLine& line) {
    return std::ranges::any_of(line.Pieces, [&](const THyperPiece& piece) { return piece.Link == link; });
  };
  const int line = static_cast<int>(std::ranges::find_if(text_.Lines, holds) - text_.Lines.begin());
  SetTopLine(std::clamp(GetTopLine(), std::max(0, line - GetVisibleLines() + 1), line));
  SetHot(link);
}

// ---- The mouse

void THyperBox::SetHot(int link) {
  if (std::exchange(hot_, link) == link) return;
  Invalidate();
  Fire(OnHotChange, this);
}

void THyperBox::ClickLink(int link, POINT point, bool doubleClick) {
  // The handler gets a copy, for a new text would destroy the link in text_.Links.
  if (IsUsable(link)) Fire(OnLinkClick, THyperBoxHLink(*LinkOf(link)), point, doubleClick);
}

void THyperBox::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  TControlWatch watch(this);
  TCustomControl::MouseDown(button, shift, x, y);
  if (watch.Gone() || button != mbLeft) return;
  pressPoint_ = {x, y};
  // pressed_ is left at -1, so the release that follows doesn't click a second time.
  if (shift & ssDouble) return ClickLink(LinkIndexAt(pressPoint_), pressPoint_, true);
  pressed_ = LinkIndexAt(pressPoint_);
  Invalidate();
}

void THyperBox::MouseMove(TShiftState shift, int x, int y) {
  SetHot(LinkIndexAt({x, y}));
  if (dragging_ || (pressed_ >= 0 && OnLinkDrag && DragThresholdExceeded(pressPoint_, {x, y}))) return DragLink({x, y});
  const int link = pressed_ >= 0 ? pressed_ : hot_;
  SetCursor(!IsUsable(link) ? crDefault : OnLinkCursor ? OnLinkCursor(LinkOf(link)->Id) : int{crLink});
  TCustomControl::MouseMove(shift, x, y);
}

void THyperBox::DragLink(POINT point) {
  TControlWatch watch(this);
  if (!dragging_) {
    ClickLink(pressed_, point, false);
    if (watch.Gone()) return;
    // The click may have brought a new text, so the link is looked up again where the button went
    // down.
    pressed_ = LinkIndexAt(pressPoint_);
    dragging_ = true;
    // A mouse that rests outside the box sends no moves, so a timer does the scrolling.
    SetTimer(GetHandle(), ScrollTimer, ScrollTime, nullptr);
  }
  int cursor = crDefault;
  Fire(OnLinkDrag, cursor);
  if (!watch.Gone()) SetControlCursor(*this, cursor);
}

void THyperBox::MouseUp(TMouseButton button, TShiftState shift, int x, int y) {
  TControlWatch watch(this);
  TCustomControl::MouseUp(button, shift, x, y);
  if (watch.Gone() || button != mbLeft) return;
  // Taken before EndPress clears them. After a drag there is no click, as DragLink made it at the
  // start.
  const int pressed = pressed_;
  const bool dragged = dragging_;
  EndPress();
  if (dragged) {
    Fire(OnDragEnd, this);
  } else if (pressed == LinkIndexAt({x, y})) {
    ClickLink(pressed, {x, y}, false);
  }
}

void THyperBox::EndPress() {
  if (std::exchange(dragging_, false)) KillTimer(ExistingHandle(), ScrollTimer);
  pressed_ = -1;
  Invalidate();
}

// The farther away the mouse is, the faster.
void THyperBox::ScrollTowardsMouse() {
  // With a height of 120 and lines of 20, a mouse at 165 is 45 beyond and scrolls 2 lines each
  // time; at -5 it scrolls 1 line up.
  const int y = GetMousePosInControl(*this).y, beyond = y - std::clamp(y, 0, GetHeight());
  if (beyond) SetTopLine(GetTopLine() + (beyond < 0 ? -1 : 1) * std::max(1, std::abs(beyond) / lineHeight_));
}

bool THyperBox::FillHint(THintInfo& hint) {
  hint.AskAgainAfter = HintCheckTime;
  const int index = LinkIndexAt(hint.MouseAt);
  hint.HintText.clear();
  if (IsUsable(index)) {
    const THyperBoxHLink link = *LinkOf(index);
    hint.HintText = link.Hint;
    hint.Identity = index + 1;
    Fire(OnLinkHint, hint, link.Id, link.Id2);
  }
  if (hint.HintText.empty()) App->HideHint();
  return !hint.HintText.empty();
}

void THyperBox::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_TIMER:
      return ScrollTowardsMouse();
    case WM_GETDLGCODE:
      // Otherwise a dialog would take the arrows and Enter for itself.
      message.Result = DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_WANTALLKEYS;
      return;
    case CM_HINT_SHOW:
      message.Result = !FillHint(*message.Object<THintInfo>());
      return;
    case WM_CANCELMODE:
      EndPress();
      [[fallthrough]];
    case CM_MOUSE_LEAVE:
      SetHot(-1);
      break;
    case WM_SIZE:
    case CM_TEXT_CHANGED:
    case CM_FONT_CHANGED:
      // The base class goes first, so that the layout sees the new size or font.
      TCustomControl::Dispatch(message);
      return FormatText();
  }
  TCustomControl::Dispatch(message);
}

// ---- Looks

void THyperBox::Paint() {
  RECT client = GetClientRect();
  Canvas.FillRectWithColor(GetColor(), client);
  Canvas.Font = Font;
  if (ScrollBar->GetVisible()) client.right = ScrollBar->GetLeft();
  RECT row{0, TopMargin, client.right, TopMargin + lineHeight_};
  for (auto i = static_cast<size_t>(GetTopLine()); i < text_.Lines.size() && row.top < client.bottom; ++i) {
    DrawLine(text_.Lines[i], row);
    OffsetRect(&row, 0, lineHeight_);
  }
}

// Grey comes before the piece's own colour, and that before TextColor. With UnderlineLinks a
// usable link takes LinkColor, which the handler may change; without it, a link keeps its colour,
// and lights up only if that is LinkColor.
TColor THyperBox::ColorOf(const THyperPiece& piece, bool lit) {
  TColor color = piece.Gray ? VisitedColor : piece.Color == DefaultColor ? TextColor : piece.Color;
  if (!IsUsable(piece.Link)) return color;
  if (lit && (UnderlineLinks || color == LinkColor)) return HotLinkColor;
  if (!UnderlineLinks) return color;
  color = LinkColor;
  Fire(OnLinkColor, *LinkOf(piece.Link), color);
  return color;
}

void THyperBox::DrawLine(const THyperBoxLine& line, const RECT& row) {
  if (line.BackColor != DefaultColor) Canvas.FillRectWithColor(line.BackColor, row);
  // A held link stays lit wherever the mouse goes; during a drag the one under the mouse is lit.
  const int litLink = pressed_ >= 0 && !dragging_ ? pressed_ : hot_;
  RECT box{0, row.top, TextMargin + line.Left - offsetX_, row.bottom};
  for (const THyperPiece& piece : line.Pieces) {
    box.left = box.right;
    box.right = piece.Mark == hmRule ? row.right - TextMargin : box.left + piece.Width;
    const bool lit = piece.Link == litLink && IsUsable(litLink);
    const TColor color = GetEnabled() ? ColorOf(piece, lit) : Look().GrayText;
    if (piece.BackColor != DefaultColor) Canvas.FillRectWithColor(piece.BackColor, box);
    if (piece.Mark) {
      DrawSignIn(piece, box, ColorToRGB(color), lit);
      continue;
    }
    Canvas.Brush.SetStyle(bsClear);
    // Bold has to be as ReadWord measured it, or the text would not fill its width.
    Canvas.Font.SetStyle((piece.Bold ? fsBold : 0) | (lit && UnderlineLinks ? fsUnderline : 0));
    Canvas.Font.SetColor(color);
    Canvas.TextOutW(box.left, Canvas.TextTopInRect(row), piece.Text);
  }
}

void THyperBox::DrawSignIn(const THyperPiece& piece, RECT box, COLORREF color, bool lit) {
  const HDC dc = Canvas.GetHandle();
  const int middle = (box.top + box.bottom) / 2, half = LookPixels(6);
  switch (piece.Mark) {
    case hmExpanded:
    case hmCollapsed:
      if (lit && piece.BackColor == DefaultColor) DrawFlatFace(dc, box, lsHot);
      return DrawArrow(dc, box, piece.Mark == hmExpanded ? arDown : arRight, color);
    case hmUnchecked:
    case hmChecked:
      box.right = box.left + LookPixels(16);
      return DrawCheckBox(dc, box, (piece.Mark == hmChecked ? lsChecked : lsNormal) | (lit ? lsHot : lsNormal));
    case hmGlyph:
      return DrawGlyph(Canvas, box, static_cast<int>(piece.Number), !lit);
    case hmSwatch:
      // Centred in the row: 12 high in a row of 20, it goes from 4 to 16.
      return FillRoundRect(dc, {box.left, middle - half, box.left + 2 * half, middle + half}, Look().Radius / 2,
                           ColorToRGB(piece.Number), Look().GrayText);
    case hmRule:
      return Canvas.FillRectWithColor(Look().Divider, {box.left, middle, box.right, middle + Look().Line});
  }
}
