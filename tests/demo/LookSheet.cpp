/*
 * Paints a sheet of control parts. Each of five states gets a column of seven rows, drawn with two
 * local helpers that place a row and write a caption. Below the columns come three rows that don't
 * depend on a state: glyphs, then marks and arrows, then picture layout samples.
 */
#include "tests/demo/LookSheet.h"

#include "platform/Look.h"
#include "ui/framework/Glyphs.h"

// Five columns of 96 with four gaps of 12 take 528 of the 540. The last row starts at 9 * 36 = 324
// and leaves 58 for the samples.
TLookSheet::TLookSheet(TComponent* owner) : TCustomControl(owner) { SetSize(LookPixels(540), LookPixels(382)); }

void TLookSheet::Paint() {
  const HDC dc = Canvas.GetHandle();
  Canvas.Brush.SetStyle(bsClear);
  Canvas.Font.SetColor(Look().Text);
  const std::pair<const char16_t*, UINT> states[] = {{u"Au repos", lsNormal},
                                                     {u"Survolé", lsHot},
                                                     {u"Pressé", lsPressed},
                                                     {u"Avec focus", lsFocused},
                                                     {u"Désactivé", lsDisabled}};
  int x = 0;
  const int width = LookPixels(96), height = LookPixels(28), step = LookPixels(36);
  for (const auto& [name, state] : states) {
    int y = 0;
    // Hands out the next row of the column, so the order of the calls decides what stands where.
    // Rows are 28 high and 36 apart.
    const auto next = [&] {
      const RECT rect{x, y, x + width, y + height};
      y += step;
      return rect;
    };
    const auto text = [&](RECT rect, std::u16string_view caption, COLORREF color, UINT format = DT_CENTER) {
      Canvas.Font.SetColor(color);
      DrawTextW(Canvas.GetHandle(), caption.data(), static_cast<int>(caption.size()), &rect,
                DT_SINGLELINE | DT_VCENTER | format);
    };
    RECT rect = next();
    DrawButtonFace(dc, rect, state);
    text(rect, name, ButtonTextColor(state));
    rect = next();
    DrawButtonFace(dc, rect, state | lsDefault);
    text(rect, u"OK", ButtonTextColor(state | lsDefault));
    rect = next();
    DrawFlatFace(dc, rect, state);
    text(rect, u"Barre", state & lsDisabled ? Look().GrayText : Look().Text);
    rect = next();
    DrawFieldFrame(dc, rect, state);
    text({rect.left + LookPixels(8), rect.top, rect.right, rect.bottom}, u"Texte",
         state & lsDisabled ? Look().GrayText : Look().Text, DT_LEFT);
    DrawArrow(Canvas.GetHandle(), {rect.right - height, rect.top, rect.right, rect.bottom}, arDown,
              state & lsDisabled ? Look().GrayText : Look().Text);
    rect = next();
    const int box = LookPixels(24);
    const UINT marks[] = {0, lsChecked, lsMixed};
    // The marks are added to the bits of the state. Three boxes of 24 fit into the column's 96.
    for (int i = 0; i < 3; ++i)
      DrawCheckBox(dc, {x + i * box, rect.top, x + i * box + box, rect.bottom}, state | marks[i]);
    rect = next();
    for (int i = 0; i < 2; ++i)
      DrawRadioButton(dc, {x + i * box, rect.top, x + i * box + box, rect.bottom}, state | marks[i]);
    rect = next();
    DrawScrollThumb(dc, {rect.left, rect.top + LookPixels(8), rect.right - LookPixels(16), rect.top + LookPixels(16)},
                    state);
    x += width + LookPixels(12);
  }
  // Must equal the number of next() calls per state, or this row overlaps the columns or leaves a
  // gap.
  int y = 7 * step;
  x = 0;
  for (int i = 0; i < GlyphCount; ++i)
    DrawGlyph(Canvas, {x + i * LookPixels(23), y, x + i * LookPixels(23) + LookPixels(16), y + height}, i);
  y += step;
  DrawCross(dc, {x, y, x + height, y + height}, Look().Text);
  DrawCheckMark(dc, {x + height, y, x + 2 * height, y + height}, Look().Accent);
  // The cross and the check mark fill the first two squares, so the arrows start at the third.
  for (int i = 0; i < 4; ++i)
    DrawArrow(Canvas.GetHandle(), {x + (i + 2) * height, y, x + (i + 3) * height, y + height}, static_cast<TArrow>(i),
              Look().Text);
  y += step;
  for (int i = 0; i < 7; ++i) Canvas.Draw(x + i * LookPixels(42), y, &GetWrapSample(i));
  // Seven samples 42 apart and a gap of 12 put the second group at 306.
  x += LookPixels(7 * 42 + 12);
  for (int i = 0; i < 3; ++i) Canvas.Draw(x + i * LookPixels(46), y, &GetPositionSample(i * 4));
}
