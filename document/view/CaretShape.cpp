/*
 * Computes the size and picture of the caret from options and font, and keeps them for a document.
 * DrawCaret measures first and draws only into a bitmap it is given; PrepareCaret finds the format
 * and font at the caret, calls it and stores size, hot spot and the rise above the baseline.
 * CreateSystemCaret then hands the stored picture to the window, so it has to come after
 * PrepareCaret. Colours are drawn as their complements, because the picture is combined with the
 * screen by inverting.
 */
#include "document/view/CaretShape.h"

#include <algorithm>

#include "document/layout/FormatFonts.h"
#include "document/view/DocView.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/settings/Options.h"
#include "platform/User.h"

namespace {

constexpr int TwipsPerPoint = 20;
constexpr int StepHeight = 4;     // a slanted bar moves one pixel to the right at each
constexpr int HighlightSize = 9;  // of the balls, as IndicatorSize counts

// Drawn large and shrunk, so that its edge is smooth.
std::unique_ptr<TBitmap> DrawBall(int size, COLORREF bar, COLORREF fill) {
  constexpr int Large = 64;
  TBitmap ball(Large, Large, pf24bit);
  const HDC dc = ball.GetCanvas().GetHandle();
  const RECT all{0, 0, Large, Large};
  // Black changes nothing when inverted, so the corners round the ball stay invisible.
  FillRect(dc, &all, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
  // The outline is scaled up along with the ball: for size 16 it is 12 wide here and 3 after
  // shrinking.
  const HPEN pen = CreatePen(PS_SOLID, 3 * Large / std::max(8, size), bar);
  const HBRUSH brush = CreateSolidBrush(fill);
  const HGDIOBJ oldPen = SelectObject(dc, pen), oldBrush = SelectObject(dc, brush);
  Ellipse(dc, 2, 2, Large - 2, Large - 2);
  // The old objects are selected again first, since GDI objects must not be deleted while a
  // context uses them.
  SelectObject(dc, oldPen);
  SelectObject(dc, oldBrush);
  DeleteObject(pen);
  DeleteObject(brush);
  return ball.ResizedCopy(size, size, false);
}

}  // namespace

TDocView::TDocView() = default;
TDocView::~TDocView() = default;

TCaretShape DrawCaret(const TCaretOptions& options, const TCaretFont& font, int look, TBitmap* picture) {
  const auto inverted = [](TDocColor color) { return ~static_cast<COLORREF>(color) & White; };
  const bool overtype = look & clOvertype;
  // Stays 1 if the system doesn't answer.
  DWORD systemWidth = 1;
  SystemParametersInfo(SPI_GETCARETWIDTH, &systemWidth);
  const int chosen = overtype ? options.OverwriteWidth : options.InsertWidth;
  int bar = chosen > 0 ? chosen : std::max(1, static_cast<int>(systemWidth));
  const COLORREF color = inverted(overtype ? options.OverwriteColor : options.InsertColor);
  const COLORREF barColor = color == Black ? White : color;  // a white one would be invisible on itself

  TCaretShape shape;
  const int height = std::max(1, font.Height);
  int steps = 1;
  if (font.Italic && GeneralOptions.FlagsDOn & goItalicCursors) {
    // Rounded up: a height of 18 gives 5 steps, which make the bar 4 pixels wider. The offset lets
    // the foot begin further left, so that the bar is near the insertion point at the baseline.
    steps = (height + StepHeight - 1) / StepHeight;
    shape.XOffset = (font.Descent + StepHeight - 1) / StepHeight + 1;
  }
  const int slantedWidth = bar + steps - 1;
  shape.Width = slantedWidth;
  shape.Height = height;
  int ball = 0;
  if (options.Flags & coIndicator || look & clHighlighted) {
    ball = ScaleFrom96Dpi(2 * (look & clHighlighted ? HighlightSize : options.IndicatorSize) + 5);
    // Bar and ball must both be odd or both even to be centred on each other: with a bar of 2, a
    // ball of 11 becomes 12.
    if ((bar + ball) % 2 != 0) ball++;
    shape.Width = steps > 1 ? slantedWidth + ball + 2 : std::max(ball, bar);
    shape.XOffset += (shape.Width - slantedWidth) / 2;
    // One row less than the ball, so that ball and bar overlap and no gap shows.
    shape.BallOffset = ball - 1;
    shape.Height += 2 * shape.BallOffset;
  }
  if (!picture) return shape;

  picture->SetPixelFormat(pf24bit);
  picture->SetSize(shape.Width, shape.Height);
  TCanvas& canvas = picture->GetCanvas();
  canvas.FillRectWithColor(Black, {0, 0, shape.Width, shape.Height});
  const int left = (shape.Width - slantedWidth) / 2, bottom = shape.BallOffset + height;
  if (ball > 0) {
    const auto drawn = DrawBall(ball, barColor, inverted(options.IndicatorColor));
    // Over the upper end of the bar and under the lower one.
    canvas.Draw(left + steps - 1 + (bar - ball) / 2, 0, drawn.get());
    canvas.Draw(left + (bar - ball) / 2, shape.Height - ball, drawn.get());
  }
  // Built from the bottom up. For height 18 without balls the pieces are 14 to 18, 10 to 14, 6 to
  // 10, 2 to 6 and 0 to 2, each one pixel further right.
  for (int i = 0; i < steps; i++) {
    const int to = steps == 1 ? bottom : bottom - i * StepHeight;
    const int from = steps == 1 ? shape.BallOffset : std::max(shape.BallOffset, to - StepHeight);
    canvas.FillRectWithColor(barColor, {left + i, from, left + i + bar, to});
  }
  return shape;
}

// --- The caret of a document

void TDocView::PrepareCaret() {
  CaretFormat = HasSelection() ? GetCharFormatAt(Caret) : GetCaretCharFormat();
  for (int prop = 0; prop < CharPropCount; prop++) {  // of a selection with mixed formats
    // No font can be made from an unset property, so the default takes its place.
    if (CaretFormat[TCharProp(prop)] == Unset) CaretFormat[TCharProp(prop)] = DefaultCharFormat()[TCharProp(prop)];
  }
  const TFormatFont font = GetFormatFont(CaretFormat, false);
  const int height = MeasureToPixels(font.Font->Ascent + font.Font->Descent);
  const TCaretFont look{height, MeasureToPixels(font.Font->Descent), CaretFormat[cpItalic] == 1};
  int flags = Window && Window->IsOvertyping() ? clOvertype : 0;
  if (CaretHighlightTime != 0) flags |= clHighlighted;
  if (!caretPicture_) caretPicture_ = std::make_unique<TBitmap>();
  const TCaretShape shape = DrawCaret(GlobalOptions.Edit.Caret, look, flags, Window ? caretPicture_.get() : nullptr);
  CaretSize = {shape.Width, shape.Height};
  CaretHotSpot = {shape.XOffset, shape.BallOffset};

  // Superscript keeps the ascent of the whole run; subscript is lowered by the difference of the
  // descents, and normal text uses the font's own ascent.
  int32_t top = font.Ascent;  // above the baseline, measuring units
  if (CaretFormat[cpVertPos] == vpSubscript) top = font.Font->Ascent - (font.Descent - font.Font->Descent);
  if (CaretFormat[cpVertPos] == vpBaseline) top = font.Font->Ascent;
  // The character offset is in points: 3 of them add 60 twips.
  caretRise_ = MeasureToPixels(top) + TwipsToPixelsY(TwipsPerPoint * CaretFormat[cpOffset]);
}

void TDocView::CreateSystemCaret() {
  if (Window && caretPicture_) Window->CreateCaret(caretPicture_->GetHandle());
}
