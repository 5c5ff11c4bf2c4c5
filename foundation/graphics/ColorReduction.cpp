/*
 * Lowers the number of colours in bitmaps, lightens them, trims their margins and carries pictures
 * between metafile, bitmap and JPEG. ReduceColors reads its source twice: the first pass feeds a
 * colour tree that yields the palette, the second maps each row onto that palette and, where
 * dithering is wanted, passes the errors on. CompactBitmapColors keeps the exact colours instead:
 * it counts them and picks a format by their number. Rows from GetRow are 0x00RRGGBB while
 * palettes are COLORREF with red lowest, so values must be converted when they pass from one to
 * the other.
 */
#include "foundation/graphics/ColorReduction.h"

#include <utility>

namespace {

// Sorts colours into a tree by the bits of red, green and blue, and joins the finest branches while there are too many.
class TColorQuantizer {
 public:
  explicit TColorQuantizer(int maxColors) : maxColors_(maxColors) {}

  // Walks down from the root by one bit of each channel per level, the highest first, and makes
  // missing nodes on the way. The walk ends at a leaf: either a node made for bit 0, or an inner
  // node that a merge has turned into a leaf, which then takes in all later pixels of its branch.
  void Add(uint32_t rgb) {
    size_t node = Root;
    for (int bit = Depth - 1; !nodes_[node].IsLeaf; bit--) {
      // The three bits form a number from 0 to 7. For 0xFF8000, bit 7 is set in red and green,
      // giving branch 6; bit 6 is set in red alone, giving branch 4.
      const size_t branch = (rgb >> (16 + bit) & 1) << 2 | (rgb >> (8 + bit) & 1) << 1 | (rgb >> bit & 1);
      if (nodes_[node].Children[branch] == None) {
        // NewNode may enlarge nodes_ and so move its elements, hence the slot is looked up only
        // after the call.
        const uint32_t child = NewNode(bit);
        nodes_[node].Children[branch] = child;
      }
      node = nodes_[node].Children[branch];
    }
    TNode& leaf = nodes_[node];
    leaf.PixelCount++;
    leaf.Red += rgb >> 16 & 0xFF;
    leaf.Green += rgb >> 8 & 0xFF;
    leaf.Blue += rgb & 0xFF;
    while (leafCount_ > std::max(maxColors_, RootBranches)) MergeDeepestNode();
  }
  // Averages each leaf's sums into one colour. Add never goes below a limit of eight leaves, so a
  // smaller palette is reached only here: with maxColors_ 4, up to eight leaves are joined pair by
  // pair until four remain. The result may also be shorter than maxColors_.
  std::vector<COLORREF> GetPalette() const {
    std::vector<TNode> leaves;
    Collect(nodes_[Root], leaves);
    while (std::ssize(leaves) > maxColors_) JoinNearest(leaves);
    std::vector<COLORREF> palette;
    for (const TNode& leaf : leaves) {
      palette.push_back(RGB(static_cast<int>(leaf.Red / leaf.PixelCount),
                            static_cast<int>(leaf.Green / leaf.PixelCount),
                            static_cast<int>(leaf.Blue / leaf.PixelCount)));
    }
    return palette;
  }

 private:
  static constexpr int Depth = 8;
  static constexpr int RootBranches = 8;         // merging these would leave a single colour
  // Sharing the value 0 lets a freshly zeroed Children array mean that there are no children.
  static constexpr uint32_t Root = 0, None = 0;  // the root is nobody's child
  struct TNode {
    bool IsLeaf = false;
    int64_t PixelCount = 0, Red = 0, Green = 0, Blue = 0;
    std::array<uint32_t, 8> Children{};
  };

  // bit: the one that told it from its neighbours.
  uint32_t NewNode(int bit) {
    if (free_.empty()) {
      free_.push_back(static_cast<uint32_t>(nodes_.size()));
      nodes_.emplace_back();
    }
    const uint32_t node = free_.back();
    free_.pop_back();
    // The whole node is overwritten, because a place taken from free_ still holds the sums of the
    // node that was merged away.
    nodes_[node] = {.IsLeaf = bit == 0};
    if (bit == 0) {
      leafCount_++;
    } else {
      // A node made at bit 7 has depth 1 and one made at bit 1 has depth 7. Leaves are not listed,
      // nor is the root.
      reducible_[static_cast<size_t>(Depth - bit)].push_back(node);
    }
    return node;
  }

  void MergeDeepestNode() {
    // In the deepest level that has inner nodes, every child is a leaf, since an inner child would
    // be listed one level further down. That is why adding up the direct children is enough.
    size_t depth = Depth - 1;
    while (depth > 0 && reducible_[depth].empty()) depth--;
    uint32_t merged = Root;
    if (depth > 0) {
      merged = reducible_[depth].back();
      reducible_[depth].pop_back();
    }
    TNode& node = nodes_[merged];
    for (uint32_t& child : node.Children) {
      if (child == None) continue;
      node.PixelCount += nodes_[child].PixelCount;
      node.Red += nodes_[child].Red;
      node.Green += nodes_[child].Green;
      node.Blue += nodes_[child].Blue;
      free_.push_back(std::exchange(child, None));
      leafCount_--;
    }
    node.IsLeaf = true;
    // Merging k children changes the count by 1 - k. A node with a single child therefore saves
    // nothing, and Add has to repeat the merge until the count fits.
    leafCount_++;
  }

  void Collect(const TNode& node, std::vector<TNode>& leaves) const {
    // Leaves without pixels are left out because the averages divide by PixelCount.
    if (node.IsLeaf && node.PixelCount > 0) leaves.push_back(node);
    for (const uint32_t child : node.Children) {
      if (child != None) Collect(nodes_[child], leaves);
    }
  }

  // Joins the two whose pixels change least by it.
  static void JoinNearest(std::vector<TNode>& leaves) {
    // The squared distance of the two average colours, weighted by countA * countB / (countA +
    // countB). With averages 10 apart in one channel, two single pixels give 100 * 1 / 2 = 50, but
    // two groups of 100 pixels give 5000, so small groups are joined first.
    const auto change = [](const TNode& a, const TNode& b) {
      const auto countA = static_cast<double>(a.PixelCount), countB = static_cast<double>(b.PixelCount);
      double distance = 0;
      for (const auto sum : {&TNode::Red, &TNode::Green, &TNode::Blue}) {
        const double apart = static_cast<double>(a.*sum) / countA - static_cast<double>(b.*sum) / countB;
        distance += apart * apart;
      }
      return distance * countA * countB / (countA + countB);
    };
    // The search starts from the first two leaves, so there must be at least two. On a tie the
    // earlier pair stays.
    size_t first = 0, second = 1;
    for (size_t a = 0; a < leaves.size(); a++) {
      for (size_t b = a + 1; b < leaves.size(); b++) {
        if (change(leaves[a], leaves[b]) < change(leaves[first], leaves[second])) first = a, second = b;
      }
    }
    for (const auto sum : {&TNode::PixelCount, &TNode::Red, &TNode::Green, &TNode::Blue})
      leaves[first].*sum += leaves[second].*sum;
    // second is always greater than first, so erasing it does not move the leaf that took the
    // sums.
    leaves.erase(leaves.begin() + static_cast<std::ptrdiff_t>(second));
  }

  const int maxColors_;
  int leafCount_ = 0;
  std::vector<TNode> nodes_ = std::vector<TNode>(1);
  std::vector<uint32_t> free_;                          // places among the nodes
  std::array<std::vector<uint32_t>, Depth> reducible_;  // inner nodes by depth, the newest last
};

// Gives what a pixel's palette colour misses to its neighbours, in the proportions of the Sierra kernel (32nds). Rows
// are walked to and fro, so that errors do not all drift one way.
class TDitherer {
 public:
  TDitherer(int width, bool plain, const std::vector<COLORREF>& palette)
      : width_(width), plain_(plain), lookup_(palette) {
    // Kept in the channel order of the rows, so that DitherRow can subtract channel by channel.
    for (const COLORREF color : palette) colors_.push_back(SwapRedBlue(color));
    for (auto& row : errors_) row.assign(static_cast<size_t>(width) + 4, {});  // two more on each side
  }

  void DitherRow(const uint32_t* rgb, uint8_t* indices) {
    if (plain_) {
      for (int x = 0; x < width_; x++) indices[x] = static_cast<uint8_t>(lookup_.Lookup(rgb[x]));
      return;
    }
    for (int i = 0; i < width_; i++) {
      const int x = direction_ > 0 ? i : width_ - 1 - i;
      const TError& carried = Error(0, x);
      TError value{};
      uint32_t wanted = 0;
      for (size_t c = 0; c < 3; c++) {
        const int channel = static_cast<int>(rgb[x] >> (8 * c) & 0xFF);
        // Errors are stored in 32nds and rounded on use: a carried 80 adds (80 + 16) / 32 = 3. The
        // clamp keeps each channel within its byte when wanted is put together.
        value[c] = std::clamp(channel + (carried[c] + 16) / 32, 0, 255);
        wanted |= static_cast<uint32_t>(value[c]) << (8 * c);
      }
      const int index = lookup_.Lookup(wanted);
      indices[x] = static_cast<uint8_t>(index);
      const uint32_t color = colors_[static_cast<size_t>(index)];
      // From here value holds the error: the clamped wish minus the colour really used. What the
      // clamp cut off is not passed on.
      for (size_t c = 0; c < 3; c++) value[c] -= static_cast<int>(color >> (8 * c) & 0xFF);
      Spread(x, value);
    }
    direction_ = -direction_;
    // The finished row is emptied and then rotated to the back, where it serves as the row two
    // below. Without the clearing, old errors would return three rows later.
    std::fill(errors_[0].begin(), errors_[0].end(), TError());
    std::rotate(errors_.begin(), errors_.begin() + 1, errors_.end());
  }

 private:
  using TError = std::array<int, 4>;  // the last one stays 0: four numbers are added at once
  TError& Error(size_t row, int x) { return errors_[row][static_cast<size_t>(x + 2)]; }

  void Spread(int x, const TError& error) {
    struct TPart {
      size_t Row;
      int Step, Weight;
    };
    // The weights add up to 32, so the whole error is handed on. An error of 10 adds 50 to the
    // next pixel, which reads it as (50 + 16) / 32 = 2.
    static constexpr TPart parts[] = {{0, 1, 5}, {0, 2, 3}, {1, -2, 2}, {1, -1, 4}, {1, 0, 5},
                                      {1, 1, 4}, {1, 2, 2}, {2, -1, 2}, {2, 0, 3},  {2, 1, 2}};
    for (const auto& [row, step, weight] : parts) {
      // The kernel is mirrored with the walking direction, so the parts for the current row always
      // fall on pixels still to come. Steps of two past either end land in the spare columns and
      // need no test.
      TError& target = Error(row, x + step * direction_);
      for (size_t c = 0; c < 4; c++) target[c] += weight * error[c];
    }
  }

  const int width_;
  const bool plain_;
  TColorLookup lookup_;
  std::vector<uint32_t> colors_;
  std::array<std::vector<TError>, 3> errors_;  // this row and the next two
  int direction_ = 1;
};

}  // namespace

std::vector<uint32_t> CountBitmapColors(const TBitmap& bitmap) {
  // Rows hold 0x00RRGGBB, so no colour can equal this mark.
  constexpr uint32_t Free = ~0u;
  std::array<uint32_t, 1024> seen;  // by hash
  seen.fill(Free);
  std::vector<uint32_t> colors, row(static_cast<size_t>(bitmap.GetWidth()));
  // Both loops stop at the 257th colour. A result of 257 entries thus means "too many" and is no
  // exact count; it also keeps the table of 1024 slots sparse enough for every search to meet a
  // free one.
  for (int y = 0; y < bitmap.GetHeight() && colors.size() <= 256; y++) {
    bitmap.GetRow(y, row.data());
    for (size_t x = 0; x < row.size() && colors.size() <= 256; x++) {
      const uint32_t color = row[x];
      // The product wraps at 32 bits and its top ten bits give a slot from 0 to 1023.
      size_t slot = color * 0x9E3779B1u >> 22;
      while (seen[slot] != color && seen[slot] != Free) slot = (slot + 1) % seen.size();
      if (seen[slot] == color) continue;
      seen[slot] = color;
      colors.push_back(color);
    }
  }
  std::sort(colors.begin(), colors.end());
  return colors;
}

void CompactBitmapColors(TBitmap& bitmap, bool as8Bit) {
  if (bitmap.GetTransparent() && !bitmap.IsEmpty()) {  // the palette cannot say so: it becomes white
    TBitmap flat(bitmap.GetWidth(), bitmap.GetHeight(), pf24bit);
    flat.GetCanvas().Draw(0, 0, &bitmap);
    flat.TransparentColor = White;
    bitmap.Assign(&flat);
  }
  const std::vector<uint32_t> colors = CountBitmapColors(bitmap);
  // A bitmap without pixels has no colours and also ends up at 24 bits.
  if (colors.empty() || colors.size() > 256) {
    bitmap.SetPixelFormat24();
    return;
  }
  std::vector<COLORREF> palette(colors.size());
  std::transform(colors.begin(), colors.end(), palette.begin(), SwapRedBlue);
  // Five colours take 4 bits, or 8 with as8Bit; one or two colours take 1 bit in either case.
  bitmap.SetPixelFormat(colors.size() <= 2 ? pf1bit : colors.size() <= 16 && !as8Bit ? pf4bit : pf8bit, palette);
}

std::unique_ptr<TBitmap> ReduceColors(const TBitmap& bitmap, int bits, const std::function<void(int)>& progress) {
  std::vector<COLORREF> palette{Black, White};
  std::vector<uint32_t> row(static_cast<size_t>(bitmap.GetWidth()));
  if (bits > 0) {
    TColorQuantizer quantizer(2 << bits);
    for (int y = 0; y < bitmap.GetHeight(); y++) {
      bitmap.GetRow(y, row.data());
      for (const uint32_t color : row) quantizer.Add(color);
    }
    palette = quantizer.GetPalette();
  }
  TDitherer ditherer(bitmap.GetWidth(), bits < 5, palette);
  auto result = std::make_unique<TBitmap>(bitmap.GetWidth(), bitmap.GetHeight(), pf8bit);
  // The ditherer has already been given the shorter palette, so its lookups cannot hit the black
  // entries that fill up the table here.
  palette.resize(size_t{2} << bits);
  result->SetPalette(palette);
  for (int y = 0; y < bitmap.GetHeight(); y++) {
    bitmap.GetRow(y, row.data());
    ditherer.DitherRow(row.data(), result->GetScanLine(y));
    if (progress) progress(y + 1);
  }
  return result;
}

TColor LightenColor(TColor color, int factor) {
  // The factor counts tenths from 0 to 10; beyond that a channel could leave its byte. Channel 100
  // with factor 7 becomes 100 + 7 * 155 / 10 = 208.
  const auto lighten = [factor](int channel) { return channel + factor * (255 - channel) / 10; };
  return RGB(lighten(GetRValue(color)), lighten(GetGValue(color)), lighten(GetBValue(color)));
}

void LightenBitmap(TBitmap& bitmap, int factor) {
  std::array<uint8_t, 256> lighter;
  for (int i = 0; i < 256; i++) lighter[static_cast<size_t>(i)] = static_cast<uint8_t>(i + factor * (255 - i) / 10);
  // The loop below takes three bytes per pixel, so the conversion has to come first. One table
  // serves all channels, whatever their order.
  bitmap.SetPixelFormat24();
  for (uint8_t* row : bitmap.GetScanLineList()) {
    for (int i = 0; i < bitmap.GetWidth() * 3; i++) row[i] = lighter[row[i]];
  }
}

void RenderMetafileToBitmap(const TMetafile& metafile, TBitmap& bitmap, SIZE size) {
  // Only the width decides whether the metafile's own size is used. At least one pixel each way
  // remains for an empty metafile.
  if (size.cx == 0) size = {std::max(metafile.GetWidth(), 1), std::max(metafile.GetHeight(), 1)};
  TBitmap rendered(size.cx, size.cy, pf24bit);
  TMetafile picture;
  picture.Assign(&metafile);
  picture.Draw(rendered.GetCanvas(), {0, 0, size.cx, size.cy});
  CompactBitmapColors(rendered);
  bitmap.Assign(&rendered);
}

void MetafileToJPEG(const TMetafile& metafile, TJPEGImage& jpeg, SIZE size) {
  TBitmap bitmap;
  RenderMetafileToBitmap(metafile, bitmap, size);
  jpeg.Assign(&bitmap);
}

void BitmapToMetafile(TBitmap& bitmap, TMetafile& metafile) {
  TMetafile recording;
  recording.SetPixelSize(bitmap.GetWidth(), bitmap.GetHeight());
  {
    // The inner block ends the canvas's life before recording is assigned to the result.
    TMetafileCanvas canvas(recording);
    canvas.Draw(0, 0, &bitmap);
  }
  metafile.Assign(&recording);
}

RECT TrimBitmapMargins(const TBitmap& bitmap, COLORREF paper) {
  constexpr int border = 5;
  RECT rect{0, 0, bitmap.GetWidth(), bitmap.GetHeight()};
  // The comparison with the paper colour is done once per pixel, since the loops below may test
  // the same pixels several times.
  std::vector<std::vector<bool>> ink;  // by row
  std::vector<uint32_t> row(static_cast<size_t>(bitmap.GetWidth()));
  for (int y = 0; y < rect.bottom; y++) {
    bitmap.GetRow(y, row.data());
    std::vector<bool>& marks = ink.emplace_back(row.size());
    for (size_t x = 0; x < row.size(); x++) marks[x] = row[x] != SwapRedBlue(paper);
  }
  // Right and bottom are exclusive, and an area without pixels counts as paper.
  const auto isPaper = [&](int left, int top, int right, int bottom) {
    for (int y = top; y < bottom; y++) {
      for (int x = left; x < right; x++) {
        if (ink[static_cast<size_t>(y)][static_cast<size_t>(x)]) return false;
      }
    }
    return true;
  };
  // Both tests look at the row or column that lies border pixels inside the current rect. If the
  // first ink is in row 20, top stops at 15. The rect is read anew at each call, so the columns
  // are judged only within the rows that are left. A page of paper alone shrinks to 5 by 5 pixels
  // in the lower right corner.
  const auto rowIsPaper = [&](int y) { return isPaper(rect.left + border, y, rect.right - border + 1, y + 1); };
  const auto columnIsPaper = [&](int x) { return isPaper(x, rect.top + border, x + 1, rect.bottom - border + 1); };
  while (rect.top < rect.bottom - border && rowIsPaper(rect.top + border)) rect.top++;
  while (rect.top + 2 * border < rect.bottom && rowIsPaper(rect.bottom - border)) rect.bottom--;
  while (rect.left < rect.right - border && columnIsPaper(rect.left + border)) rect.left++;
  while (rect.left + 2 * border < rect.right && columnIsPaper(rect.right - border)) rect.right--;
  return rect;
}
