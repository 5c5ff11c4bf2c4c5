/*
 * Copies a picture pixel by pixel to its turned or mirrored place, row by row from the source.
 */
#include "foundation/graphics/TurnedBitmap.h"

#include "foundation/graphics/Bitmap.h"

std::unique_ptr<TBitmap> TurnedBitmap(const TBitmap& bitmap, int orientation) {
  const int width = bitmap.GetWidth(), height = bitmap.GetHeight();
  const bool turned = SwapsSides(orientation);
  const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
  const bool fromBottom = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
  auto result = std::make_unique<TBitmap>(turned ? height : width, turned ? width : height, pf24bit);
  const std::vector<uint8_t*> rows = result->GetScanLineList();
  std::vector<uint32_t> row(static_cast<size_t>(width));
  for (int y = 0; y < height; y++) {
    bitmap.GetRow(y, row.data());
    for (int x = 0; x < width; x++) {
      // Mirroring is done in source coordinates, before the sides are swapped. For orientation 6
      // and a source of 3 x 2, the top left pixel gets across 0 and down 1, swapped to column 1 of
      // row 0: the top right corner, a clockwise turn.
      int across = fromRight ? width - 1 - x : x, down = fromBottom ? height - 1 - y : y;
      if (turned) std::swap(across, down);
      uint8_t* pixel = rows[static_cast<size_t>(down)] + across * 3;
      for (int c = 0; c < 3; c++) pixel[c] = static_cast<uint8_t>(row[static_cast<size_t>(x)] >> 8 * c);
    }
  }
  return result;
}
