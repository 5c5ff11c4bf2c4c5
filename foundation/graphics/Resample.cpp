// Bitmaps in another size through the cubic filter of Mitchell and Netravali, first by columns, then by rows. Far
// better to look at than a plain stretch: for toolbar pictures, previews and thumbnails.
#include <cmath>

#include "foundation/graphics/Bitmap.h"

namespace {

// Both pieces meet at 1 with the value 1/18, and the second ends at 2 with 0. Shortly after 1 the
// curve falls below zero, at 1.5 to about -0.035, so sums of weighted colours can leave the range
// of a byte.
double MitchellFilter(double x) {
  x = std::abs(x);
  if (x < 1) return (7 * x * x * x - 12 * x * x + 16.0 / 3) / 6;
  if (x < 2) return (-7.0 / 3 * x * x * x + 12 * x * x - 20 * x + 32.0 / 3) / 6;
  return 0;
}

// What goes into one pixel of the result.
struct TShare {
  int Source;
  float Weight;
};

// Lists for each pixel of the result the source pixels it is mixed from. For 5 pixels shrunk to 3,
// scale is 2 / 4 = 0.5, so pixel 1 has its center at 2 and the radius grows to 4; the wider filter
// lets every source pixel count. When enlarging, the radius stays 2. A result of one pixel is
// centred on the first source pixel.
std::vector<std::vector<TShare>> BuildResampleWeights(int sourceSize, int destSize) {
  // The first and last pixels of both lie on one another.
  const double scale = sourceSize == 1 ? destSize : std::max(destSize - 1, 1) / (sourceSize - 1.0);
  const double shrink = std::min(scale, 1.0), radius = 2 / shrink;
  std::vector<std::vector<TShare>> weights(static_cast<size_t>(destSize));
  for (int i = 0; i < destSize; i++) {
    const double center = i / scale;
    double sum = 0;
    std::vector<TShare>& shares = weights[static_cast<size_t>(i)];
    for (int j = static_cast<int>(std::floor(center - radius)); j <= std::ceil(center + radius); j++) {
      const double weight = MitchellFilter((center - j) * shrink);
      if (weight == 0) continue;
      // Positions before the start are mirrored, -2 to 2, and those past the end take the last
      // pixel. One source pixel can therefore occur several times in the list, and its weights add
      // up.
      shares.push_back({std::min(sourceSize - 1, std::abs(j)), static_cast<float>(weight)});
      sum += weight;
    }
    for (TShare& share : shares)
      share.Weight = static_cast<float>(share.Weight / sum);  // flat colours stay as they are
  }
  return weights;
}

// Clamping comes first, as converting a float outside the byte's range would be undefined. Even
// 255 + 0.5 is cut back to 255.
uint8_t ToByte(float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 255.0f) + 0.5f); }

// Differences between neighbours grow; what is nearly white becomes white first, so that paper stays clean.
void SharpenResampled(const std::vector<uint8_t*>& rows, int width) {
  const auto bytes = static_cast<size_t>(width) * 3;
  for (uint8_t* row : rows) {
    for (size_t i = 0; i < bytes; i += 3) {
      if (row[i] > 250 && row[i + 1] > 250 && row[i + 2] > 250) row[i] = row[i + 1] = row[i + 2] = 255;
    }
  }
  // The filter needs the neighbours as they were, while rows is overwritten pixel by pixel.
  std::vector<uint8_t> copy;
  for (const uint8_t* row : rows) copy.insert(copy.end(), row, row + bytes);
  // The weights add up to 16, the later divisor, so even areas keep their colour. A 100 among
  // neighbours of 90 gives (2800 - 1080) / 16, cut to 107.
  static constexpr int kernel[3][3] = {{-1, -2, -1}, {-2, 28, -2}, {-1, -2, -1}};
  const int height = static_cast<int>(rows.size());
  for (int y = 0; y < height; y++) {
    for (int x = 0; x < width; x++) {
      for (int c = 0; c < 3; c++) {
        const auto at = [&](int column, int row) {
          // A neighbour outside the picture is replaced by the pixel itself, so it adds no
          // difference at the edge.
          const bool inside = column >= 0 && column < width && row >= 0 && row < height;
          return copy[static_cast<size_t>(inside ? row : y) * bytes +
                      static_cast<size_t>((inside ? column : x) * 3 + c)];
        };
        int sum = 0;
        for (int dy = -1; dy <= 1; dy++) {
          for (int dx = -1; dx <= 1; dx++) sum += kernel[dy + 1][dx + 1] * at(x + dx, y + dy);
        }
        rows[static_cast<size_t>(y)][x * 3 + c] = static_cast<uint8_t>(std::clamp(sum / 16, 0, 255));
      }
    }
  }
}

}  // namespace

// The size of dest decides the scale, and its old pixels are overwritten. If either bitmap is
// empty, dest stays untouched.
void TBitmap::ResampleTo(TBitmap& dest, bool sharpen) {
  if (IsEmpty() || dest.IsEmpty()) return;
  dest.SetPixelFormat24();
  const int width = dest.GetWidth(), height = dest.GetHeight(), sourceHeight = GetHeight();
  const auto columns = BuildResampleWeights(GetWidth(), width), lines = BuildResampleWeights(sourceHeight, height);

  // Holds the result of the first pass: already the new width, still the old height, with three
  // bytes per pixel in the order of a 24-bit row and no padding between rows.
  std::vector<uint8_t> narrow(static_cast<size_t>(sourceHeight) * static_cast<size_t>(width) * 3);
  std::vector<uint32_t> row(static_cast<size_t>(GetWidth()));
  uint8_t* out = narrow.data();
  for (int y = 0; y < sourceHeight; y++) {
    GetRow(y, row.data());
    for (const std::vector<TShare>& shares : columns) {
      float blue = 0, green = 0, red = 0;
      for (const TShare& share : shares) {
        const uint32_t pixel = row[static_cast<size_t>(share.Source)];
        blue += share.Weight * static_cast<float>(pixel & 0xFF);
        green += share.Weight * static_cast<float>(pixel >> 8 & 0xFF);
        red += share.Weight * static_cast<float>(pixel >> 16 & 0xFF);
      }
      *out++ = ToByte(blue);
      *out++ = ToByte(green);
      *out++ = ToByte(red);
    }
  }

  const std::vector<uint8_t*> rows = dest.GetScanLineList();
  const auto bytes = static_cast<size_t>(width) * 3;
  std::vector<float> sums(bytes);
  for (size_t y = 0; y < rows.size(); y++) {
    std::fill(sums.begin(), sums.end(), 0.0f);
    // Whole rows are added up at a time, so blue, green and red need no separate treatment here.
    for (const TShare& share : lines[y]) {
      const uint8_t* source = narrow.data() + static_cast<size_t>(share.Source) * bytes;
      for (size_t i = 0; i < bytes; i++) sums[i] += share.Weight * static_cast<float>(source[i]);
    }
    std::transform(sums.begin(), sums.end(), rows[y], ToByte);
  }
  if (sharpen) SharpenResampled(rows, width);
}

// At the same size the pixels are copied without the filter, and sharpen has no effect. Otherwise
// the result has 24 bits.
std::unique_ptr<TBitmap> TBitmap::ResizedCopy(int width, int height, bool sharpen) {
  if (width == GetWidth() && height == GetHeight()) {
    auto copy = std::make_unique<TBitmap>();
    copy->Assign(this);
    return copy;
  }
  auto copy = std::make_unique<TBitmap>(width, height, pf24bit);
  ResampleTo(*copy, sharpen);
  return copy;
}
