// A loop is laid round the picture and drawn tight: edge by edge it moves inwards over paper, until it rests on ink
// everywhere. Parts that stand apart stay joined by strings of no width.
#include "document/model/WrapOutline.h"

#include <algorithm>

#include "document/model/Shapes.h"
#include "foundation/graphics/Bitmap.h"

namespace {

constexpr int PaperBrightness = 744;  // red + green + blue

// The picture in cells of two by two pixels. Cells outside it, and those already crossed, are a wall.
class TCells {
 public:
  TCells(const TBitmap& bitmap, int reach)
      : Width((bitmap.GetWidth() + 1) / 2),
        Height((bitmap.GetHeight() + 1) / 2),
        bitmap_(bitmap),
        reach_(reach),
        crossed_(static_cast<size_t>(Width) * static_cast<size_t>(Height)) {}

  const int Width, Height;

  // Crosses a cell of paper; false when there is a wall or ink.
  bool Cross(int x, int y) {
    if (x < 0 || y < 0 || x >= Width || y >= Height) return false;
    const size_t cell = static_cast<size_t>(y) * static_cast<size_t>(Width) + static_cast<size_t>(x);
    if (crossed_[cell]) return false;
    if (IsInk(x, y)) {
      crossed_[cell] = true;  // never to be asked again
      return false;
    }
    return crossed_[cell] = true;
  }

 private:
  // Ink near by counts too: it keeps the text at a small distance, and smooths the loop.
  bool IsInk(int x, int y) const {
    const int left = std::max(0, 2 * x - reach_ / 2), right = std::min(bitmap_.GetWidth() - 1, 2 * x + reach_ / 2 + 1);
    const int top = std::max(0, 2 * y - reach_ / 2), bottom = std::min(bitmap_.GetHeight() - 1, 2 * y + reach_ / 2 + 1);
    int64_t sum = 0;
    for (int row = top; row <= bottom; row++) {
      const uint8_t* pixels = bitmap_.ReadScanLine(row);
      for (int i = left * 3; i < (right + 1) * 3; i++) sum += pixels[i];
    }
    return sum < int64_t{PaperBrightness} * (right - left + 1) * (bottom - top + 1);
  }

  const TBitmap& bitmap_;
  const int reach_;
  std::vector<bool> crossed_;
};

// The loop, as a ring of neighbouring grid points.
class TLoop {
 public:
  explicit TLoop(TCells& cells) : cells_(cells) {
    const int w = cells.Width, h = cells.Height;
    for (int y = 0; y < h; y++) Append({0, y});
    for (int x = 0; x < w; x++) Append({x, h});
    for (int y = h; y > 0; y--) Append({w, y});
    for (int x = w; x > 0; x--) Append({x, 0});
    nodes_.front().Previous = Last();
    nodes_.back().Next = 0;
  }

  std::vector<POINT> Tighten() {
    // Only an edge beside one that moved can move next.
    for (int i = 0; i <= Last(); i++) waiting_.push_back(i);
    while (!waiting_.empty()) {
      const int node = waiting_.back();
      waiting_.pop_back();
      if (nodes_[static_cast<size_t>(node)].Alive) MoveEdge(node);
    }
    std::vector<POINT> points;
    int start = 0;
    while (start <= Last() && !nodes_[static_cast<size_t>(start)].Alive) start++;
    if (start > Last()) return points;
    int node = start;
    do {
      points.push_back(nodes_[static_cast<size_t>(node)].Point);
      node = nodes_[static_cast<size_t>(node)].Next;
    } while (node != start);
    return points;
  }

 private:
  struct TNode {
    POINT Point;
    int Previous, Next;
    bool Alive = true;
  };
  int Last() const { return static_cast<int>(nodes_.size()) - 1; }
  TNode& At(int node) { return nodes_[static_cast<size_t>(node)]; }
  void Append(POINT point) {
    const int index = static_cast<int>(nodes_.size());
    nodes_.push_back({point, index - 1, index + 1});
  }

  int InsertBehind(int node, POINT point) {
    const int next = At(node).Next, added = static_cast<int>(nodes_.size());
    nodes_.push_back({point, node, next});
    At(node).Next = added;
    At(next).Previous = added;
    return added;
  }

  // Takes out a point where the loop goes there and back.
  void CutSpike(int node) {
    const int before = At(node).Previous, behind = At(node).Next;
    if (before == behind || before == node || At(before).Point != At(behind).Point) return;
    At(node).Alive = At(behind).Alive = false;
    At(before).Next = At(behind).Next;
    At(At(behind).Next).Previous = before;
    waiting_.push_back(before);
    waiting_.push_back(At(before).Previous);
  }

  void MoveEdge(int node) {
    const POINT a = At(node).Point, b = At(At(node).Next).Point;
    if (a == b) return;
    POINT step{};
    if (a.x == b.x) {
      const int y = std::min(a.y, b.y);
      step.x = cells_.Cross(a.x - 1, y) ? -1 : cells_.Cross(a.x, y) ? 1 : 0;
    } else {
      const int x = std::min(a.x, b.x);
      step.y = cells_.Cross(x, a.y - 1) ? -1 : cells_.Cross(x, a.y) ? 1 : 0;
    }
    if (step == POINT{}) return;
    const int end = At(node).Next;
    const int first = InsertBehind(node, {a.x + step.x, a.y + step.y});
    const int second = InsertBehind(first, {b.x + step.x, b.y + step.y});
    for (const int moved : {node, first, second}) waiting_.push_back(moved);
    CutSpike(node);
    if (At(end).Alive) CutSpike(end);
  }

  TCells& cells_;
  std::vector<TNode> nodes_;
  std::vector<int> waiting_;
};

// Drops repeated points, and tips where the ring goes there and back.
void RemoveSpikes(std::vector<POINT>& ring) {
  std::vector<POINT> kept;
  for (const POINT& point : ring) {
    if (!kept.empty() && kept.back() == point) continue;
    if (kept.size() > 1 && kept[kept.size() - 2] == point) {
      kept.pop_back();
    } else {
      kept.push_back(point);
    }
  }
  size_t from = 0;
  while (kept.size() - from > 2) {  // the same across the ring's seam
    if (kept[from] == kept.back()) {
      kept.pop_back();
    } else if (kept[from] == kept[kept.size() - 2]) {
      kept.pop_back();
    } else if (kept[from + 1] == kept.back()) {
      from++;
    } else {
      break;
    }
  }
  ring.assign(kept.begin() + static_cast<ptrdiff_t>(from), kept.end());
}

int64_t SquaredDistance(POINT p, POINT a, POINT b) {
  const double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
  const double along = length == 0 ? 0 : std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0.0, 1.0);
  const double x = a.x + along * dx - p.x, y = a.y + along * dy - p.y;
  return static_cast<int64_t>(x * x + y * y);
}

// Leaves out the points that lie near enough to a line between others.
void Simplify(std::vector<POINT>& ring, int tolerance) {
  ring.push_back(ring.front());
  std::vector<bool> keep(ring.size());
  keep.front() = keep.back() = true;
  std::vector<std::pair<size_t, size_t>> sections{{0, ring.size() - 1}};
  while (!sections.empty()) {
    const auto [from, to] = sections.back();
    sections.pop_back();
    int64_t greatest = tolerance;
    size_t farthest = 0;
    for (size_t i = from + 1; i < to; i++) {
      const int64_t distance = SquaredDistance(ring[i], ring[from], ring[to]);
      if (distance > greatest) greatest = distance, farthest = i;
    }
    if (farthest == 0) continue;
    keep[farthest] = true;
    sections.emplace_back(from, farthest);
    sections.emplace_back(farthest, to);
  }
  std::vector<POINT> kept;
  for (size_t i = 0; i + 1 < ring.size(); i++) {
    if (keep[i]) kept.push_back(ring[i]);
  }
  ring = std::move(kept);
}

}  // namespace

std::vector<POINT> TraceWrapPolygon(const TBitmap& bitmap) {
  const int extent = bitmap.GetWidth() + bitmap.GetHeight();
  const int reach = std::min(8, std::max(2, extent / 200));
  std::vector<POINT> ring;
  if (!bitmap.IsEmpty()) {
    TCells cells(bitmap, reach);
    ring = TLoop(cells).Tighten();
    RemoveSpikes(ring);
    if (ring.size() > 2) Simplify(ring, reach);
    RemoveSpikes(ring);
    for (POINT& point : ring) {
      point.x = static_cast<int>(int64_t{point.x} * WrapPolygonUnits / cells.Width);
      point.y = static_cast<int>(int64_t{point.y} * WrapPolygonUnits / cells.Height);
    }
  }
  if (ring.size() > 2) return ring;
  return {{WrapPolygonUnits, 0}, {WrapPolygonUnits, WrapPolygonUnits}, {0, WrapPolygonUnits}, {0, 0}};
}
