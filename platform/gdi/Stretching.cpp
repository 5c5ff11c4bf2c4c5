// Stretching pictures: to fewer pixels by averaging, to more by blending neighbours. Only the part that shows is
// computed, and a part looks exactly like the same place of the whole.
#include <cstring>

#include "platform/gdi/Raster.h"

namespace {

using Lanes = float __attribute__((vector_size(16)));  // blue, green, red, opacity
using Bytes = uint8_t __attribute__((vector_size(4)));

// Which source pixels make one pixel of the result, and how much each counts.
struct Taps {
  int first = 0;
  std::vector<float> weights;
};

std::vector<Taps> TapsFor(int from, int count, int sourceSize, int size) {
  std::vector<Taps> all(static_cast<size_t>(count));
  double step = double(sourceSize) / size;
  for (int i = 0; i < count; ++i) {
    Taps& taps = all[static_cast<size_t>(i)];
    if (step > 1) {
      double left = (from + i) * step, right = std::min<double>(left + step, sourceSize);
      taps.first = static_cast<int>(left);
      for (int x = taps.first; x < right; ++x)
        taps.weights.push_back(
            static_cast<float>((std::min(right, x + 1.0) - std::max(left, double(x))) / (right - left)));
    } else {
      double center = std::clamp((from + i + 0.5) * step - 0.5, 0.0, sourceSize - 1.0);
      taps.first = static_cast<int>(center);
      float second = static_cast<float>(center - taps.first);
      taps.weights.push_back(1 - second);
      if (second > 0) taps.weights.push_back(second);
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
  // Two source rows, narrowed or widened, are enough: neighbours in the result share at most those.
  std::vector<Lanes> rows[2];
  int kept[2] = {-1, -1};
  auto narrowed = [&](int y) -> const std::vector<Lanes>& {
    std::vector<Lanes>& row = rows[y & 1];
    if (kept[y & 1] == y) return row;
    kept[y & 1] = y;
    row.resize(across.size());
    const uint32_t* source = sourceRow(y);
    for (size_t x = 0; x < across.size(); ++x) {
      Lanes sum{};
      const uint32_t* pixel = source + across[x].first;
      for (float weight : across[x].weights) {
        Bytes bytes;
        std::memcpy(&bytes, pixel++, 4);
        sum += __builtin_convertvector(bytes, Lanes) * weight;
      }
      row[x] = sum;
    }
    return row;
  };
  std::vector<Lanes> sums(across.size());
  for (int y = 0; y < part.height(); ++y) {
    std::fill(sums.begin(), sums.end(), Lanes{0.5f, 0.5f, 0.5f, 0.5f});
    int sourceY = down[static_cast<size_t>(y)].first;
    for (float weight : down[static_cast<size_t>(y)].weights) {
      const std::vector<Lanes>& row = narrowed(sourceY++);
      for (size_t x = 0; x < sums.size(); ++x) sums[x] += row[x] * weight;
    }
    uchar* out = result.scanLine(y);
    for (const Lanes& sum : sums) {
      Bytes bytes = __builtin_convertvector(sum, Bytes);
      std::memcpy(out, &bytes, 4);
      out += 4;
    }
  }
  return result;
}
