// Stretching pictures: to fewer pixels by averaging, to more by blending neighbours. Only the part that shows is
// computed, and a part looks exactly like the same place of the whole.
#include <cstring>

#include "platform/gdi/Raster.h"

#pragma GCC optimize("O3")  // loops over pixels go through vectors

namespace {

// Which source pixels make one pixel of the result, and how much each counts: whole numbers that add up to 256.
struct Taps {
  int first = 0;
  std::vector<uint16_t> weights;
};

std::vector<Taps> TapsFor(int from, int count, int sourceSize, int size) {
  std::vector<Taps> all(static_cast<size_t>(count));
  double step = double(sourceSize) / size;
  for (int i = 0; i < count; ++i) {
    Taps& taps = all[static_cast<size_t>(i)];
    if (step > 1) {
      double left = (from + i) * step, right = std::min<double>(left + step, sourceSize);
      taps.first = static_cast<int>(left);
      int given = 0;
      for (int x = taps.first; x < right; ++x) {
        int upTo = static_cast<int>(std::lround(256 * (std::min(right, x + 1.0) - left) / (right - left)));
        taps.weights.push_back(static_cast<uint16_t>(upTo - std::exchange(given, upTo)));
      }
    } else {
      double center = std::clamp((from + i + 0.5) * step - 0.5, 0.0, sourceSize - 1.0);
      taps.first = static_cast<int>(center);
      int second = static_cast<int>(std::lround(256 * (center - taps.first)));
      taps.weights.push_back(static_cast<uint16_t>(256 - second));
      if (second) taps.weights.push_back(static_cast<uint16_t>(second));
    }
  }
  return all;
}

}  // namespace

QImage Stretched(const QImage& image, const QRect& area, QSize size, const QRect& part, bool smooth) {
  QImage result(part.size(), image.format());
  if (result.isNull()) return result;
  auto sourceRow = [&](int y) {
    return reinterpret_cast<const uint32_t*>(image.constScanLine(area.top() + y)) + area.left();
  };
  if (!smooth) {
    std::vector<int> columns(static_cast<size_t>(part.width()));
    for (int x = 0; x < part.width(); ++x)
      columns[static_cast<size_t>(x)] =
          static_cast<int>((2LL * (part.left() + x) + 1) * area.width() / (2LL * size.width()));
    for (int y = 0; y < part.height(); ++y) {
      const uint32_t* source =
          sourceRow(static_cast<int>((2LL * (part.top() + y) + 1) * area.height() / (2LL * size.height())));
      uint32_t* row = reinterpret_cast<uint32_t*>(result.scanLine(y));
      for (int column : columns) *row++ = source[column];
    }
    return result;
  }

  std::vector<Taps> across = TapsFor(part.left(), part.width(), area.width(), size.width());
  std::vector<Taps> down = TapsFor(part.top(), part.height(), area.height(), size.height());
  // First whole rows are added up, which is quick; then the sum is narrowed or widened. Sums count in 256ths.
  int left = across.front().first, right = across.back().first + static_cast<int>(across.back().weights.size());
  std::vector<uint16_t> sums(static_cast<size_t>(right - left) * 4);
  for (int y = 0; y < part.height(); ++y) {
    const Taps& rows = down[static_cast<size_t>(y)];
    std::fill(sums.begin(), sums.end(), uint16_t{0});
    for (size_t i = 0; i < rows.weights.size(); ++i) {
      const uint8_t* source = reinterpret_cast<const uint8_t*>(sourceRow(rows.first + static_cast<int>(i)) + left);
      uint16_t weight = rows.weights[i];
      for (size_t channel = 0; channel < sums.size(); ++channel)
        sums[channel] = static_cast<uint16_t>(sums[channel] + source[channel] * weight);
    }
    uchar* out = result.scanLine(y);
    for (const Taps& columns : across) {
      const uint16_t* sum = sums.data() + ptrdiff_t{columns.first - left} * 4;
      uint32_t pixel[4] = {1 << 15, 1 << 15, 1 << 15, 1 << 15};
      for (uint16_t weight : columns.weights) {
        for (int channel = 0; channel < 4; ++channel) pixel[channel] += uint32_t{sum[channel]} * weight;
        sum += 4;
      }
      for (uint32_t channel : pixel) *out++ = static_cast<uchar>(channel >> 16);
    }
  }
  return result;
}
