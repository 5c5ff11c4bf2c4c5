/*
 * Inverts frames, dotted guides and the drop caret in one pass, moved from the surface to the
 * window by origin and clipped to the view; the second call that removes them needs the same
 * marks, view and origin.
 */
#include "ui/docwindow/DragMarks.h"

#include "platform/Look.h"

void TDragMarks::Invert(HDC dc, const RECT& view, POINT origin) const {
  const int saved = SaveDC(dc);
  IntersectClipRect(dc, view.left, view.top, view.right, view.bottom);
  const auto inWindow = [&](RECT rect) {
    OffsetRect(&rect, origin.x, origin.y);
    return rect;
  };
  for (const RECT& frame : Frames) {
    const RECT rect = inWindow(frame);
    DrawFocusRect(dc, &rect);
  }
  const int unit = Look().Line;
  for (const TGuide& line : Lines) {
    const int at = line.At + (line.Vertical ? origin.x : origin.y);
    const int from = line.Vertical ? view.top : view.left, to = line.Vertical ? view.bottom : view.right;
    for (int dot = 0, along = from; along < to; dot++, along += 2 * unit) {
      // Dots stand two units apart. Of four, a sparse guide draws the first, another one the first
      // three: 0, 2, 4, 8 against 0, 8, 16 in units.
      if (line.Sparse ? dot % 4 != 0 : dot % 4 == 3) continue;
      const RECT rect =
          line.Vertical ? RECT{at, along, at + unit, along + unit} : RECT{along, at, along + unit, at + unit};
      InvertRect(dc, &rect);
    }
  }
  const RECT caret = inWindow(Caret);
  if (!IsRectEmpty(&caret)) InvertRect(dc, &caret);
  RestoreDC(dc, saved);
}
