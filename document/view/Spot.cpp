// The spotlight: only a band of the text round the caret is lit, the rest is dimmed or blurred.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/DocView.h"
#include "document/view/PagePainter.h"
#include "document/view/Tinting.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"

namespace {

struct TBand {
  const TBox* Container;  // the column, cell or header
  int Top, Bottom;        // on the surface
};

// The band of one line, a pixel higher and lower than the line itself. The line must have a box;
// that box also serves as the container when there is neither a cell nor a text container.
TBand GetBand(const TDocView& doc, TLine& line) {
  TBox* box = line.Box;
  TBox* container = box->GetCellBox() ? box->GetCellBox() : box->GetTextContainer();
  const int top = box->GetAbsolutePixelPos({0, box->PixelMargins.top + doc.TwipsToPixelsY(line.Top)}).y;
  return {container ? container : box, top - 1, top + line.GetPixelHeight() + 1};
}

}  // namespace

TFragment TDocView::ComputeSpotRange() {
  if (HasSelection()) {
    TFragment range = Selection.GetBounds();
    // The end of a selection can lie behind the last paragraph, which has no entry in Pars, so the
    // index is held back.
    const int first = range.Start.Par, last = std::min(range.End.Par, Pars.Count() - 1);
    if (ViewOptions.Spotlight & soParagraph) range = {{first, 0}, GetParEndPos(last)};
    if (InSameCell(first, last)) return range;
    // Beyond one cell, rows are lit from their first cell to their last.
    if (IsInTable(first)) range.Start = GetRowRange(first).Start;
    // The range of a row ends in the paragraph behind it: if that is 12, the light ends with
    // paragraph 11.
    if (IsInTable(last)) range.End = GetParEndPos(GetRowRange(last).End.Par - 1);
    return range;
  }
  TPar& par = *Pars[Caret.Par];
  // A line number beyond the present layout must not be used as an index; the whole paragraph is
  // lit then.
  if (ViewOptions.Spotlight & soParagraph || Caret.Line >= par.GetLineCount()) return GetParRange(Caret.Par);
  return par.Lines[Caret.Line]->GetFragment();
}

// A reduced spot covers only the caret's part of the range. The caret can reach another part while
// the range stays equal, so the flag alone must count as a move.
bool TDocView::SpotMoved() { return IsSpotMode() && (StateFlags[sfSpotReduced] || ComputeSpotRange() != SpotRange); }

// The band of the window that is lit; false when there is none.
bool TDocView::GetSpotBand(RECT& band) {
  const uint16_t flags = ViewOptions.Spotlight;
  // A stale spot needs its band even without dimming or blur: CentreSpot scrolls by it and then
  // clears the flag.
  if (!(flags & soBlur) && SpotDimLevel(flags) == 0 && !StateFlags[sfSpotStale]) return false;
  const auto lineAt = [&](const TDocPos& pos) -> TLine* {
    const TPar& par = *Pars[pos.Par];
    return par.IsPlaced() ? par.Lines[par.LineAtOffset(pos.Offset, INT_MAX)] : nullptr;
  };
  TLine* firstLine = lineAt(SpotRange.Start);
  TLine* lastLine = lineAt({SpotRange.End.Par, SpotRange.End.Offset - 1});
  if (!firstLine || !lastLine || !firstLine->Box || !lastLine->Box) return false;

  // A paragraph in two columns or on two pages: the part where the caret is.
  if (!IsDraft() && firstLine->Box->GetTextContainer() != lastLine->Box->GetTextContainer()) {
    TLine* caret = lineAt(HasSelection() ? Selection[0].Start : Caret);
    if (!caret || !caret->Box || SpotRange.Start.Par != SpotRange.End.Par || !(flags & soParagraph)) return false;
    const TBox* here = caret->Box->GetTextContainer();
    const auto& lines = caret->Par->Lines;
    const auto isHere = [&](int i) { return lines[i]->Box && lines[i]->Box->GetTextContainer() == here; };
    int first = caret->Index, last = caret->Index;
    while (first > 0 && isHere(first - 1)) first--;
    while (last + 1 < lines.Count() && isHere(last + 1)) last++;
    firstLine = lines[first];
    lastLine = lines[last];
    StateFlags.set(sfSpotReduced);
  }

  const TBand from = GetBand(*this, *firstLine), to = GetBand(*this, *lastLine);
  const RECT view = Window->GetTextViewRect();
  const POINT origin = GetTextViewOrigin();
  band = {view.left, from.Top + origin.y, view.right, to.Bottom + origin.y};
  // Two null boxes compare equal, so text outside tables gets the width of its container, too.
  // Otherwise the band keeps the full width of the view.
  const bool sameTable = firstLine->Box->GetTableBox() == lastLine->Box->GetTableBox();
  if (!IsDraft() && sameTable) {
    band.left = from.Container->GetAbsolutePixelPos({0, 0}).x + origin.x;
    band.right =
        to.Container->GetAbsolutePixelPos({to.Container->PixelRect.right - to.Container->PixelRect.left, 0}).x +
        origin.x;
  }
  // A low band grows to the least height round its middle: 7 missing pixels become 3 above and 4
  // below.
  const int missing = ScaleFrom96Dpi(ViewOptions.SpotlightH) - (band.bottom - band.top);
  if (missing > 0) {
    band.top -= missing / 2;
    band.bottom += missing - missing / 2;
  }
  return true;
}

// True when the view had to move: everything is painted again.
bool TDocView::CentreSpot(const RECT& band) {
  if (!(ViewOptions.Spotlight & soCentre)) return false;
  StateFlags.reset(sfSpotStale);
  const RECT view = Window->GetTextViewRect();
  const int before = ScrollY;
  const TFlagScope defer(*this, {sfDeferWindowUpdate});
  ScrollToY(ScrollY + (band.top + band.bottom) / 2 - (view.top + view.bottom) / 2);
  return ScrollY != before;
}

void DimOutside(TServiceBitmap& screen, const RECT& area, const RECT& band) {
  const uint16_t flags = ViewOptions.Spotlight;
  const int level = SpotDimLevel(flags);
  const bool blur = flags & soBlur;
  if (!blur && level == 0) return;
  // GDI may still hold drawing back; it must reach the bitmap before the bits are read.
  GdiFlush();
  const RECT visible = screen.ClipRect(area);
  const int width = visible.right - visible.left;
  constexpr int White = 3 * 255, Before = 4, Behind = 5;
  // White margins let a window of ten pixels run over both ends of a row. The sums are a copy,
  // since the row is overwritten on the way.
  std::vector<int> sums(static_cast<size_t>(std::max(0, width) + Before + Behind + 1), White);  // of the channels
  for (int y = visible.top; y < visible.bottom; y++) {
    uint32_t* row = screen.Bits + static_cast<size_t>(y) * static_cast<size_t>(screen.Width) + visible.left;
    const bool lit = y >= band.top && y < band.bottom;
    for (int x = 0; x < width; x++) {
      sums[static_cast<size_t>(x + Before)] =
          static_cast<int>((row[x] & 0xFF) + (row[x] >> 8 & 0xFF) + (row[x] >> 16 & 0xFF));
    }
    int around = 0;  // ten pixels of the row
    for (size_t i = 0; i < Before + Behind; i++) around += sums[i];
    for (int x = 0; x < width; x++) {
      const auto at = static_cast<size_t>(x);
      around += sums[at + Before + Behind];
      // White counts as an eleventh pixel in the blur: on plain white at level 0, 6 * (765 + 7650)
      // / 198 = 255. Without blur, white at level 2 gives 4 * 765 / 18 = 170.
      const int grey = blur ? (6 - level) * (White + around) / 198 : (6 - level) * sums[at + Before] / 18;
      around -= sums[at];
      // Lit pixels are skipped only after the window has moved on; sooner, its sum would be wrong
      // for the pixels behind them.
      if (lit && x + visible.left >= band.left && x + visible.left < band.right) continue;
      row[x] = static_cast<uint32_t>(std::min(255, grey)) * 0x010101;
    }
  }
}
