/*
 * Turns mouse presses, drags and arrow keys into a chosen colour and paints the two kinds of
 * picker. The shared base takes the input and passes it to PickAt or MoveBy, which end in a change
 * of state and OnChange. The grid keeps an index into its own colours. A field writes into a
 * THueColor it holds by reference, so that object must outlive the field, and two fields can work
 * on the same one: one sets the hue, the other saturation and brightness.
 */
#include "ui/framework/controls/ColorPickers.h"

#include <cmath>

#include "platform/Look.h"

// ---- Colours by hue

COLORREF THueColor::ToRGB() const {
  // The lack is 0 over two sixths of the circle where the channel is full, 1 over two where it is
  // lowest, and slopes between. Full saturation and brightness at hue 1/12 give places 5.5, 3.5
  // and 1.5, lacks 0, 0.5 and 1, and so RGB(255, 128, 0).
  const auto channel = [this](int sixth) {
    const double place = std::fmod(sixth + Hue * 6, 6);
    const double lack = std::clamp(std::min(place, 4 - place), 0.0, 1.0);
    return static_cast<int>(std::lround(255 * Brightness * (1 - Saturation * lack)));
  };
  return RGB(channel(5), channel(3), channel(1));
}

void THueColor::Assign(COLORREF color) {
  const double red = GetRValue(color), green = GetGValue(color), blue = GetBValue(color);
  const double most = std::max({red, green, blue}), spread = most - std::min({red, green, blue});
  Brightness = most / 255;
  // Black says nothing about saturation, so the old one stays, as the hue does below whenever all
  // three channels are equal.
  if (most > 0) Saturation = spread / most;
  if (spread == 0) return;
  const double sixths = most == red     ? (green - blue) / spread
                        : most == green ? 2 + (blue - red) / spread
                                        : 4 + (red - green) / spread;
  // Adding 6 keeps a hue between magenta and red from going negative: RGB(255, 0, 128) gives -0.5
  // sixths, which becomes 5.5 and a hue of about 0.916.
  Hue = std::fmod(sixths + 6, 6) / 6;
}

// ---- Mouse and keys

TColorPicker::TColorPicker(TComponent* owner) : TCustomControl(owner) {
  SetTabStop(true);
  StyleFlags |= csFixedWidth | csFixedHeight;
}

void TColorPicker::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  if (button != mbLeft) return;
  SetFocus();
  PickAt(x, y);
}

void TColorPicker::MouseMove(TShiftState shift, int x, int y) {
  // Without the capture, a drag that began in another control would pick here too.
  if (IsMouseCapture() && shift & ssLeft) PickAt(x, y);
}

void TColorPicker::KeyDown(WORD& key, TShiftState shift) {
  const int right = (key == VK_RIGHT) - (key == VK_LEFT), down = (key == VK_DOWN) - (key == VK_UP);
  // Space comes through with a step of 0, 0 and so picks the present place again.
  if (!right && !down && key != VK_SPACE) return;
  key = 0;
  MoveBy(right, down);
  NotifyChanged();
}

void TColorPicker::Dispatch(TWndMessage& message) {
  TCustomControl::Dispatch(message);
  // Added after the base has answered, so that a dialog leaves the arrows to the control instead
  // of moving the focus.
  if (message.Msg == WM_GETDLGCODE) message.Result |= DLGC_WANTARROWS;
  if (message.Msg == WM_SETFOCUS || message.Msg == WM_KILLFOCUS) Invalidate();
}

// ---- Ready colours

namespace {
int CellSide() { return LookPixels(28); }
}  // namespace

TSwatchGrid::TSwatchGrid(TComponent* owner, std::vector<std::optional<COLORREF>> colors)
    : TColorPicker(owner), Colors(std::move(colors)) {
  // Rows are rounded up: 10 colours take 8 columns and (10 + 7) / 8 = 2 rows.
  SetSize(std::min(Count(), Columns) * CellSide(), (Count() + Columns - 1) / Columns * CellSide());
}

RECT TSwatchGrid::CellRect(int index) const {
  const int left = index % Columns * CellSide(), top = index / Columns * CellSide();
  return {left, top, left + CellSide(), top + CellSide()};
}

void TSwatchGrid::SetIndex(int index) {
  index_ = index;
  Invalidate();
}

void TSwatchGrid::ShowColor(COLORREF color) {
  // A chosen place stays chosen if it is empty or already has the colour, so the first of two
  // equal places does not take over from the second. OnChange is not fired here.
  if (index_ >= 0 && Colors[static_cast<size_t>(index_)].value_or(color) == color) return;
  const auto found = std::find(Colors.begin(), Colors.end(), color);
  SetIndex(found == Colors.end() ? -1 : static_cast<int>(found - Colors.begin()));
}

void TSwatchGrid::Pick(int index) {
  // Presses behind the last colour and arrow steps beyond either end stop here and change nothing.
  if (index < 0 || index >= Count()) return;
  SetIndex(index);
  Fire(OnChange, this);
}

void TSwatchGrid::PickAt(int x, int y) {
  // A point right of the last column would otherwise count as the first cell of the next row, and
  // one slightly left or above would be divided to 0.
  if (x >= 0 && y >= 0 && x < Columns * CellSide()) Pick(y / CellSide() * Columns + x / CellSide());
}

void TSwatchGrid::MoveBy(int right, int down) { Pick(index_ < 0 ? 0 : index_ + right + down * Columns); }

void TSwatchGrid::Paint() {
  const HDC dc = Canvas.GetHandle();
  for (int i = 0; i < Count(); ++i) {
    RECT cell = CellRect(i);
    // With nothing chosen, the focus still needs a place to show: the first cell gets the ring's
    // outline without its filling.
    if (i == index_ || (index_ < 0 && i == 0 && Focused())) {
      const COLORREF ring = Focused() ? Look().Accent : Look().GrayText;
      FillRoundRect(dc, cell, Look().Radius + LookPixels(2), i == index_ ? ring : CLR_NONE, ring);
      RECT gap = cell;
      InflateRect(&gap, -LookPixels(2), -LookPixels(2));
      FillRoundRect(dc, gap, Look().Radius, Look().Window, Look().Window);
    }
    InflateRect(&cell, -LookPixels(3), -LookPixels(3));
    const std::optional<COLORREF>& color = Colors[static_cast<size_t>(i)];
    FillRoundRect(dc, cell, Look().Radius - 1, color.value_or(CLR_NONE),
                  color ? MixColors(*color, Look().Text, 48) : Look().Divider);
  }
}

// ---- Mixing

namespace {
int MarkRadius() { return LookPixels(7); }  // the field keeps this far from the edges, so that the mark is always whole
}  // namespace

TColorField::TColorField(TComponent* owner, TKind kind, THueColor& color)
    : TColorPicker(owner), kind_(kind), color_(color) {
  StyleFlags |= csOpaque;
  NoEraseBackground = true;
  SetSize(LookPixels(250), LookPixels(kind == Shades ? 170 : 26));
}

RECT TColorField::FieldRect() {
  RECT rect = GetClientRect();
  InflateRect(&rect, -MarkRadius(), -MarkRadius());
  return rect;
}

THueColor TColorField::ColorAt(double across, double down) const {
  // The strip shows pure hues, whatever the saturation and brightness of the shared colour.
  return kind_ == Shades ? THueColor{color_.Hue, across, 1 - down} : THueColor{across, 1, 1};
}

POINT TColorField::MarkPlace() {
  const RECT field = FieldRect();
  const double across = kind_ == Shades ? color_.Saturation : color_.Hue;
  const double down = kind_ == Shades ? 1 - color_.Brightness : 0.5;
  return {field.left + static_cast<LONG>(std::lround(across * (field.right - field.left))),
          field.top + static_cast<LONG>(std::lround(down * (field.bottom - field.top)))};
}

void TColorField::PickAt(int x, int y) {
  const RECT field = FieldRect();
  // Clamping lets a drag go on outside the field and stick to its edge.
  const auto share = [](int at, int from, int to) { return std::clamp(1.0 * (at - from) / (to - from), 0.0, 1.0); };
  const THueColor picked = ColorAt(share(x, field.left, field.right), share(y, field.top, field.bottom));
  // ColorAt gives the strip's colours full saturation and brightness, so only the hue is taken
  // over from them.
  color_ = kind_ == Shades ? picked : THueColor{picked.Hue, color_.Saturation, color_.Brightness};
  Fire(OnChange, this);
}

void TColorField::MoveBy(int right, int down) {
  const POINT mark = MarkPlace();
  // Going through PickAt keeps key steps within the field by the same clamping.
  PickAt(mark.x + right * LookPixels(4), mark.y + down * LookPixels(4));
}

RECT TColorField::GetChosenPart() {
  const POINT mark = MarkPlace();
  return {mark.x - MarkRadius(), mark.y - MarkRadius(), mark.x + MarkRadius(), mark.y + MarkRadius()};
}

void TColorField::Paint() {
  const RECT field = FieldRect();
  const int width = field.right - field.left, height = field.bottom - field.top;
  if (width < 2 || height < 2) return;
  TPicture32 picture{width, height};
  picture.Pixels.reserve(static_cast<size_t>(width * height));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // Dividing by one less than the size brings the last column and row to exactly 1, which is
      // why sizes below 2 are turned away above.
      const COLORREF color = ColorAt(x / (width - 1.0), y / (height - 1.0)).ToRGB();
      // COLORREF has red in the lowest byte, the picture has blue there: 0x000080FF becomes
      // 0xFFFF8000, with the top byte opaque.
      picture.Pixels.push_back(0xFF000000 | RGB(GetBValue(color), GetGValue(color), GetRValue(color)));
    }
  }
  Canvas.FillRectWithColor(GetColor(), GetClientRect());
  const HDC dc = Canvas.GetHandle();
  DrawPicture(dc, field.left, field.top, picture);
  RECT frame = field;
  InflateRect(&frame, Look().Line, Look().Line);
  FillRoundRect(dc, frame, 0, CLR_NONE, Focused() ? Look().Accent : Look().Border);

  RECT ring = GetChosenPart();
  FillCircle(dc, ring, White, Focused() ? Look().Accent : Look().GrayText);
  InflateRect(&ring, -LookPixels(3), -LookPixels(3));
  const COLORREF shown = (kind_ == Shades ? color_ : ColorAt(color_.Hue, 0)).ToRGB();
  FillCircle(dc, ring, shown, shown);
}
