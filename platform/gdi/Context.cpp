// Making contexts, selecting objects into them, their settings and coordinates.
#include "platform/gdi/Context.h"

#include <QGuiApplication>
#include <QScreen>

#include "platform/gdi/Raster.h"
#include "platform/gdi/Surface.h"
#include "platform/user/Units.h"

// Makes contexts around an output, exchanges the objects and settings they hold, and works out how
// logical units map to device pixels. The transform and the visible region are computed on first
// use and then kept, so code that changes the mapping, the clip or the output's bounds must call
// MappingChanged or ClipChanged afterwards. SaveDC and RestoreDC move the ContextState part on and
// off a stack inside the context. Contexts for windows come through this pointer, and until it is
// set GetDC and GetWindowDC return null for a window.
HDC (*WindowContext)(HWND window, bool frame) = nullptr;

const QTransform& HDC_::ToDevice() const {
  if (!mapped_) {
    // Window extents must not be 0 here; SetWindowExtEx and SetMapping see to that.
    double x = double(viewportExtent.cx) / windowExtent.cx, y = double(viewportExtent.cy) / windowExtent.cy;
    if (mapMode == MM_ISOTROPIC) {
      // Both axes take the smaller scale but keep their own direction: 2 and -0.5 become 0.5 and
      // -0.5.
      double scale = std::min(std::abs(x), std::abs(y));
      x = std::copysign(scale, x);
      y = std::copysign(scale, y);
    }
    // The window origin lands on the viewport origin. With origins 10 and 5 and a scale of 2 the
    // shift is -15, so 10 goes to 20 - 15 = 5.
    QTransform page(x, 0, 0, y, viewportOrigin.x - windowOrigin.x * x, viewportOrigin.y - windowOrigin.y * y);
    toDevice_ = world * page * device;
    mapped_ = true;
  }
  return toDevice_;
}

// The result refers to the kept region, so don't hold it across ClipChanged, which destroys that.
const QRegion& HDC_::Visible() const {
  if (!visible_) {
    visible_ = output->Bounds();
    if (clip) *visible_ &= *clip;
    if (frame) *visible_ &= *frame;
  }
  return *visible_;
}

// The caller owns the context and ends it with DeleteDC. Pen, brush, font and palette are set from
// the start, so drawing code can use them without a test.
HDC NewContext(std::unique_ptr<Output> output) {
  auto dc = new HDC_;
  dc->output = std::move(output);
  dc->pen = ObjectAs<Pen>(GetStockObject(BLACK_PEN));
  dc->brush = ObjectAs<Brush>(GetStockObject(WHITE_BRUSH));
  dc->font = ObjectAs<Font>(GetStockObject(SYSTEM_FONT));
  dc->palette = ObjectAs<Palette>(GetStockObject(DEFAULT_PALETTE));
  return dc;
}

int ScreenCaps(int index) {
  QScreen* screen = qGuiApp ? QGuiApplication::primaryScreen() : nullptr;
  const int perInch = PixelsPerInch();
  // Without an application or a screen, a common size stands in, so mapping modes still get usable
  // extents.
  QSize size = screen ? PixelsOf(*screen).size() : QSize(1920, 1080);
  switch (index) {
    case LOGPIXELSX:
    case LOGPIXELSY:
      return perInch;
    case HORZRES:
      return size.width();
    case VERTRES:
      return size.height();
    case HORZSIZE:
      // Pixels to millimetres: 1920 pixels at 96 an inch are 508.
      return qRound(size.width() * 25.4 / perInch);
    case VERTSIZE:
      return qRound(size.height() * 25.4 / perInch);
    case BITSPIXEL:
      return 32;
    case PLANES:
    case TECHNOLOGY:
      return 1;
    case NUMCOLORS:
      // GDI's answer for devices with more than 8 bits a pixel.
      return -1;
    default:
      return 0;
  }
}

HDC GetDC(HWND window) {
  if (window) return WindowContext ? WindowContext(window, false) : nullptr;
  return NewContext(std::make_unique<Raster>());
}

HDC GetWindowDC(HWND window) {
  if (window) return WindowContext ? WindowContext(window, true) : nullptr;
  return GetDC(nullptr);
}

// Releasing deletes the context, so the handle is dead afterwards, along with its saved states.
int ReleaseDC(HWND, HDC dc) { return DeleteDC(dc); }

HDC CreateCompatibleDC(HDC) {
  // GDI starts memory contexts with a monochrome bitmap of one pixel. All of them share this one,
  // and the static pointer keeps it alive while others are selected.
  static const std::shared_ptr<Bitmap> onePixel = NewBitmap(1, 1, 1);
  HDC dc = NewContext(std::make_unique<Raster>());
  dc->output->SelectBitmap(onePixel);
  return dc;
}

HDC CreateSurfaceDC(Surface* surface, HWND window, QPoint origin, const QRegion& visible) {
  HDC dc = NewContext(std::make_unique<Raster>(surface, origin, visible));
  dc->window = window;
  // The region arrives in the surface's pixels, but the context counts from its origin. As part of
  // the frame it limits drawing whatever clip is set later.
  dc->frame = visible.translated(-origin);
  return dc;
}

BOOL DeleteDC(HDC dc) {
  delete dc;
  return dc != nullptr;
}

int SaveDC(HDC dc) {
  if (!dc) return 0;
  // Copies only the ContextState part, so the output with its selected bitmap isn't saved. Levels
  // count from 1, leaving 0 for failure.
  dc->saved.push_back(*dc);
  return static_cast<int>(dc->saved.size());
}

BOOL RestoreDC(HDC dc, int saved) {
  if (!dc) return 0;
  // Negative numbers count back from the latest: with three saved, -1 is index 2, while 1 is index
  // 0.
  int index = saved < 0 ? static_cast<int>(dc->saved.size()) + saved : saved - 1;
  if (index < 0 || index >= static_cast<int>(dc->saved.size())) return 0;
  static_cast<ContextState&>(*dc) = std::move(dc->saved[static_cast<size_t>(index)]);
  // The restored state and those saved after it are gone. The kept transform and region belong to
  // the replaced state, so both are dropped next.
  dc->saved.resize(static_cast<size_t>(index));
  dc->MappingChanged();
  dc->ClipChanged();
  return 1;
}

int GetDeviceCaps(HDC dc, int index) { return dc ? dc->output->Caps(index) : 0; }

HGDIOBJ SelectObject(HDC dc, HGDIOBJ object) {
  if (!dc || !object) return nullptr;
  // Gives back a bare pointer while the context lets go of its share, so the old object lives on
  // only if something else holds it.
  auto exchange = [object](auto& held) {
    HGDIOBJ old = held.get();
    held = std::static_pointer_cast<std::remove_reference_t<decltype(*held)>>(object->shared_from_this());
    return old;
  };
  switch (object->type) {
    case OBJ_PEN:
      return exchange(dc->pen);
    case OBJ_BRUSH:
      return exchange(dc->brush);
    case OBJ_FONT:
      return exchange(dc->font);
    case OBJ_BITMAP: {
      HGDIOBJ old = dc->output->SelectBitmap(std::static_pointer_cast<Bitmap>(object->shared_from_this()));
      // The new bitmap may have another size, and the visible region starts from the output's
      // bounds.
      dc->ClipChanged();
      return old;
    }
    default:
      return nullptr;
  }
}

HGDIOBJ GetCurrentObject(HDC dc, UINT type) {
  if (!dc) return nullptr;
  switch (type) {
    case OBJ_PEN:
      return dc->pen.get();
    case OBJ_BRUSH:
      return dc->brush.get();
    case OBJ_FONT:
      return dc->font.get();
    case OBJ_PAL:
      return dc->palette.get();
    case OBJ_BITMAP:
      return dc->output->SelectedBitmap().get();
    default:
      return nullptr;
  }
}

HPALETTE SelectPalette(HDC dc, HPALETTE palette, BOOL) {
  auto chosen = ObjectAs<Palette>(palette);
  if (!dc || !chosen) return nullptr;
  HPALETTE old = dc->palette.get();
  dc->palette = chosen;
  return old;
}

// Settings: each setter gives back the old value.
COLORREF SetTextColor(HDC dc, COLORREF color) { return dc ? std::exchange(dc->textColor, color) : CLR_INVALID; }
COLORREF GetTextColor(HDC dc) { return dc ? dc->textColor : CLR_INVALID; }
COLORREF SetBkColor(HDC dc, COLORREF color) { return dc ? std::exchange(dc->backColor, color) : CLR_INVALID; }
int SetBkMode(HDC dc, int mode) { return dc ? std::exchange(dc->backMode, mode) : 0; }
int SetROP2(HDC dc, int mode) { return dc ? std::exchange(dc->mix, mode) : 0; }
int SetStretchBltMode(HDC dc, int mode) { return dc ? std::exchange(dc->stretchMode, mode) : 0; }
// GDI_ERROR marks the failure, because 0 is a valid alignment.
UINT SetTextAlign(HDC dc, UINT align) { return dc ? std::exchange(dc->textAlign, align) : GDI_ERROR; }

int SetMapMode(HDC dc, int mode) {
  if (!dc || mode < MM_TEXT || mode > MM_ANISOTROPIC) return 0;
  // Millimetres times 1000 are the micrometres SetMapping expects. For MM_ANISOTROPIC it leaves
  // the extents as they are.
  SetMapping(*dc, mode, {GetDeviceCaps(dc, HORZRES), GetDeviceCaps(dc, VERTRES)},
             {GetDeviceCaps(dc, HORZSIZE) * 1000, GetDeviceCaps(dc, VERTSIZE) * 1000});
  int old = std::exchange(dc->mapMode, mode);
  dc->MappingChanged();
  return old;
}

void SetMapping(ContextState& state, int mode, SIZE pixels, SIZE micrometers) {
  // Logical units in an inch, for the modes that have some.
  static constexpr int perInch[] = {0, 0, 254, 2540, 100, 1000, 1440};
  if (mode == MM_TEXT) {
    state.windowExtent = state.viewportExtent = {1, 1};
  } else if (mode <= MM_TWIPS || mode == MM_ISOTROPIC) {
    int units = mode == MM_ISOTROPIC ? perInch[MM_LOMETRIC] : perInch[mode];
    // An inch has 25400 micrometres: a screen 508 mm wide is 5080 units in MM_LOMETRIC, set
    // against its width in pixels.
    state.windowExtent = {MulDiv(micrometers.cx, units, 25400), MulDiv(micrometers.cy, units, 25400)};
    // The minus sign makes y grow upwards in these modes.
    state.viewportExtent = {pixels.cx, -pixels.cy};
    // A device that reports no size would otherwise cause a division by 0 in ToDevice.
    if (state.windowExtent.cx <= 0 || state.windowExtent.cy <= 0) state.windowExtent = {1, 1};
  }
}

namespace {

template <class T>
BOOL Change(HDC dc, T& value, T to, T* old) {
  // The old value is handed out before it is overwritten; callers who don't want it pass null.
  if (old) *old = value;
  value = to;
  dc->MappingChanged();
  return 1;
}

// The other modes fix their own extents, so setting them is refused there.
bool HasExtents(HDC dc) { return dc && (dc->mapMode == MM_ISOTROPIC || dc->mapMode == MM_ANISOTROPIC); }

BOOL Map(const QTransform& map, POINT* points, int count) {
  for (int i = 0; i < count; ++i) {
    QPointF mapped = map.map(QPointF(points[i].x, points[i].y));
    // Halves go up on both sides of zero, 2.5 to 3 and -2.5 to -2, which keeps the spacing of
    // points even across the origin.
    points[i] = {static_cast<LONG>(std::floor(mapped.x() + 0.5)), static_cast<LONG>(std::floor(mapped.y() + 0.5))};
  }
  return 1;
}

}  // namespace

BOOL SetViewportOrgEx(HDC dc, int x, int y, POINT* old) { return dc && Change(dc, dc->viewportOrigin, {x, y}, old); }
BOOL OffsetViewportOrgEx(HDC dc, int dx, int dy, POINT* old) {
  return dc && Change(dc, dc->viewportOrigin, {dc->viewportOrigin.x + dx, dc->viewportOrigin.y + dy}, old);
}
BOOL SetWindowOrgEx(HDC dc, int x, int y, POINT* old) { return dc && Change(dc, dc->windowOrigin, {x, y}, old); }
BOOL SetViewportExtEx(HDC dc, int width, int height, SIZE* old) {
  // Zero is refused, as it would flatten the axis and leave no way back from device to logical
  // units.
  return HasExtents(dc) && width && height && Change(dc, dc->viewportExtent, {width, height}, old);
}
BOOL SetWindowExtEx(HDC dc, int width, int height, SIZE* old) {
  return HasExtents(dc) && width && height && Change(dc, dc->windowExtent, {width, height}, old);
}

BOOL GetViewportOrgEx(HDC dc, POINT* origin) {
  if (dc) *origin = dc->viewportOrigin;
  return dc != nullptr;
}

BOOL LPtoDP(HDC dc, POINT* points, int count) { return dc && Map(dc->ToDevice(), points, count); }
