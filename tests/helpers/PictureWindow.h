// Stands in for a document's window: what would be on the screen goes into a picture.
#pragma once

#include "document/view/DocView.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/graphics/PNG.h"
#include "foundation/streams/Streams.h"

// Attaches itself to a document view as its window for as long as it lives, and gives the view a
// 32-bit bitmap to draw on, so that a test can read the pixels afterwards. The view takes its size
// from the bitmap and its drawing context from the bitmap's canvas. The free functions paint one
// page into a bitmap of its own, save a bitmap, and count or read pixels. The view has to outlive
// the window, because the destructor still writes to it.
class TPictureWindow : public TDocWindow {
 public:
  TPictureWindow(TDocView& doc, int width, int height) : Picture(width, height, pf32bit), doc_(doc) {
    doc.Window = this;
    doc.ArrangePages();
  }
  ~TPictureWindow() override { doc_.Window = nullptr; }

  TBitmap Picture;
  int Paints = 0;

  RECT GetTextViewRect() const override { return {0, 0, Picture.GetWidth(), Picture.GetHeight()}; }
  HDC GetDrawingDC() override {
    Paints++;
    return Picture.GetCanvas().GetHandle();
  }
  void ReleaseDrawingDC(HDC) override {}
  // Moves the picture and has the view paint just the part that the move uncovered: the view's
  // rectangle minus the same rectangle shifted. With a view 100 high and dy = -10, the shifted one
  // covers -10 to 90, so 90 to 100 is painted.
  void ScrollContents(int dx, int dy) override {
    const RECT view = GetTextViewRect();
    const HDC dc = Picture.GetCanvas().GetHandle();
    BitBlt(dc, dx, dy, view.right, view.bottom, dc, 0, 0, SRCCOPY);
    const HRGN fresh = CreateRectRgnIndirect(&view);
    const HRGN moved = CreateRectRgn(dx, dy, view.right + dx, view.bottom + dy);
    CombineRgn(fresh, fresh, moved, RGN_DIFF);
    doc_.Paint(nullptr, fresh);
    DeleteObject(fresh);
    DeleteObject(moved);
  }

 private:
  TDocView& doc_;
};

// A page as it will be printed.
inline std::unique_ptr<TBitmap> PaintedPage(TDocView& doc, int page) {
  // A page that isn't laid out yet has to be before Pages is indexed with its number.
  if (page >= doc.PageCount()) doc.Paginate(doc.PageCount(), page);
  const RECT size = doc.TwipsRectToPixels(doc.Pages[static_cast<size_t>(page)]->Bounds);
  auto picture = std::make_unique<TBitmap>(size.right - size.left, size.bottom - size.top, pf32bit);
  doc.PaintPage(page, picture->GetCanvas().GetHandle(), 0, 0);
  return picture;
}

inline void SavePng(TBitmap& picture, std::u16string_view fileName) {
  TPNGImage png;
  // This changes the caller's own picture, not a copy.
  picture.SetPixelFormat24();
  png.Assign(&picture);
  TMemoryStream stream;
  png.SaveToStream(stream);
  SaveFileBytes(fileName, stream.Bytes());
}

// How many pixels differ by more than a little; all of them when the sizes do.
inline int CountDifferences(const TBitmap& a, const TBitmap& b, int tolerance = 0) {
  if (a.GetWidth() != b.GetWidth() || a.GetHeight() != b.GetHeight()) return a.GetWidth() * a.GetHeight();
  const auto width = static_cast<size_t>(a.GetWidth());
  std::vector<uint32_t> first(width), second(width);
  int count = 0;
  for (int y = 0; y < a.GetHeight(); y++) {
    a.GetRow(y, first.data());
    b.GetRow(y, second.data());
    if (first == second) continue;
    for (size_t x = 0; x < width; x++) {
      int worst = 0;
      // The top byte isn't compared, so pixels that differ only there count as equal. With a
      // tolerance of 2, 0x102030 against 0x102033 has a worst of 3 and counts once.
      for (int shift = 0; shift < 24; shift += 8) {
        worst = std::max(
            worst, std::abs(static_cast<int>(first[x] >> shift & 0xFF) - static_cast<int>(second[x] >> shift & 0xFF)));
      }
      if (worst > tolerance) count++;
    }
  }
  return count;
}

inline uint32_t PixelAt(TBitmap& picture, int x, int y) {
  std::vector<uint32_t> row(static_cast<size_t>(picture.GetWidth()));
  picture.GetRow(y, row.data());
  return row[static_cast<size_t>(x)];
}
