// The mouse pointer: its shapes, and where it is.
#include <QBitmap>
#include <QCursor>
#include <QGuiApplication>
#include <QPixmap>

#include "platform/user/Application.h"
#include "platform/user/Desktop.h"
#include "platform/user/Input.h"
#include "platform/user/Units.h"

struct HCURSOR_ {
  QCursor Shape;
};

namespace {

// The shape shown over all top-level windows; null hides the pointer. It is not owned here, so
// DestroyCursor has to clear it before deleting.
HCURSOR current = nullptr;

constexpr struct {
  int id;
  Qt::CursorShape shape;
} shapes[] = {{IDC_ARROW, Qt::ArrowCursor},    {IDC_IBEAM, Qt::IBeamCursor},        {IDC_WAIT, Qt::WaitCursor},
              {IDC_CROSS, Qt::CrossCursor},    {IDC_SIZENWSE, Qt::SizeFDiagCursor}, {IDC_SIZENESW, Qt::SizeBDiagCursor},
              {IDC_SIZEWE, Qt::SizeHorCursor}, {IDC_SIZENS, Qt::SizeVerCursor},     {IDC_SIZEALL, Qt::SizeAllCursor},
              {IDC_NO, Qt::ForbiddenCursor},   {IDC_HAND, Qt::PointingHandCursor}};

}  // namespace

HCURSOR LoadCursor(int systemCursor) {
  // Handles point into the map, whose elements stay where they are when others are added. They
  // belong to the map and must not be deleted.
  static std::map<int, HCURSOR_> loaded;
  auto found = loaded.find(systemCursor);
  if (found != loaded.end()) return &found->second;
  for (const auto& row : shapes)
    if (row.id == systemCursor) {
      Application();
      return &loaded.emplace(systemCursor, HCURSOR_{QCursor(row.shape)}).first->second;
    }
  return nullptr;
}

HCURSOR CreateCursor(int hotX, int hotY, int width, int height, const DWORD* pixels) {
  Application();
  // This image only borrows the caller's pixels; the copy below ends that dependence before the
  // function returns.
  QImage image(reinterpret_cast<const uchar*>(pixels), width, height, width * 4, QImage::Format_ARGB32_Premultiplied);
  QPixmap pixmap = QPixmap::fromImage(image.copy());
  pixmap.setDevicePixelRatio(PixelsPerUnit());
  // Qt counts the hot spot in units, not pixels: at two pixels per unit, 10 becomes 5.
  return new HCURSOR_{QCursor(pixmap, hotX / PixelsPerUnit(), hotY / PixelsPerUnit())};
}

bool DestroyCursor(HCURSOR cursor) {
  // System cursors are shared and stay alive, so they are refused.
  for (const auto& row : shapes)
    if (cursor == LoadCursor(row.id)) return false;
  if (cursor == current) SetCursor(nullptr);
  delete cursor;
  return true;
}

void ShowCursorFor(Window& root) {
  if (root.Desktop) root.Desktop->setCursor(current ? current->Shape : QCursor(Qt::BlankCursor));
}

HCURSOR SetCursor(HCURSOR cursor) {
  // The new cursor is stored first because ShowCursorFor reads current.
  HCURSOR before = std::exchange(current, cursor);
  if (before != cursor)
    for (Window* window : TopLevels) ShowCursorFor(*window);
  return before;
}

HCURSOR GetCursor() { return current; }

UINT GetDoubleClickTime() { return 500; }
