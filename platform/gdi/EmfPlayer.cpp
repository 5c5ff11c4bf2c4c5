// Playing a metafile: each record becomes the drawing call that it once was. The data may come from anywhere: whatever
// a record says about sizes, counts and offsets is checked, and a record that doesn't hold together is passed over.
#include <QPainter>
#include <unordered_map>

#include "platform/gdi/Dibs.h"
#include "platform/gdi/Metafile.h"
#include "platform/gdi/Raster.h"

namespace {

// Plays one metafile into a DC that PlayEnhMetaFile has prepared. Play walks the records and Draw
// sorts them out to the other methods. What lasts from record to record is the DC's state, the
// objects by their numbers, and the path being built.
class Player {
 public:
  Player(HDC dc, const HENHMETAFILE_& metafile) : dc_(dc), metafile_(metafile), level_(dc->saved.size()) {}
  // Objects that the records made but didn't delete end with the player.
  ~Player() {
    for (auto& [number, object] : objects_) DeleteObject(object);
  }

  void Play() {
    const std::vector<uint8_t>& bytes = metafile_.bytes;
    for (size_t at = 0; bytes.size() - at >= 8;) {
      DWORD head[2];
      std::memcpy(head, bytes.data() + at, 8);
      // A size below 8 would not get past the record's own head, and 0 would loop forever. One
      // beyond the remaining bytes ends the playing too, which keeps `at` within the data and the
      // unsigned subtraction above from wrapping.
      if (head[1] < 8 || head[1] > bytes.size() - at || head[0] == EMR_EOF) break;
      Draw(head[0], RecordView(bytes.data() + at, head[1]));
      at += head[1];
    }
  }

 private:
  // Coordinates have 28 bits, so that they can be added.
  static int LengthAt(const RecordView& r, size_t at) { return std::clamp(r.Int(at), -(1 << 27), 1 << 27); }
  static POINT PointAt(const RecordView& r, size_t at) { return {LengthAt(r, at), LengthAt(r, at + 4)}; }
  static RECT RectAt(const RecordView& r, size_t at) {
    return {LengthAt(r, at), LengthAt(r, at + 4), LengthAt(r, at + 8), LengthAt(r, at + 12)};
  }

  // `count` points, of 4 or 8 bytes each; none when they aren't all there.
  static std::vector<POINT> Points(const RecordView& r, size_t at, size_t count, bool small) {
    std::vector<POINT> points;
    // The count is held against the record's size before it is multiplied, so an absurd number
    // reserves no memory.
    if (count > r.Size() || !r.Has(at, count * (small ? 4 : 8))) return points;
    points.reserve(count);
    for (size_t i = 0; i < count; ++i) {
      if (small)
        points.push_back({r.Get<int16_t>(at + i * 4), r.Get<int16_t>(at + i * 4 + 2)});
      else
        points.push_back(PointAt(r, at + i * 8));
    }
    return points;
  }

  void Draw(DWORD type, const RecordView& r);
  void DrawLines(DWORD type, const RecordView& r);
  void DrawPolygons(const RecordView& r, bool closed, bool small);
  void DrawRound(DWORD type, const RecordView& r);
  void DrawPathRecord(DWORD type);
  void DrawWithRegion(DWORD type, const RecordView& r);
  void DrawPicture(DWORD type, const RecordView& r);
  void DrawString(const RecordView& r, size_t text, bool wide, bool small);
  void DrawGradient(const RecordView& r);
  void MakePen(const RecordView& r);
  void MakePattern(const RecordView& r, bool monochrome);
  // Takes over the object. A number used again replaces the earlier object and deletes it, as
  // nothing else would find it any more.
  void Keep(DWORD number, HGDIOBJ object) {
    auto [place, isNew] = objects_.try_emplace(number, object);
    if (!isNew) DeleteObject(std::exchange(place->second, object));
  }

  // Four words at `at` give the offset and size of the header, then of the pixels, counted from
  // the start of the record. The result may point into the metafile's bytes, so it must not
  // outlast them.
  std::optional<Dib> DibAt(const RecordView& r, size_t at, UINT usage) const {
    DWORD info = r.Word(at), infoSize = r.Word(at + 4), bits = r.Word(at + 8), bitsSize = r.Word(at + 12);
    if (!r.Has(info, infoSize) || !r.Has(bits, bitsSize)) return {};
    return ReadDib(r.Data() + info, infoSize, r.Data() + bits, bitsSize, usage, dc_->palette.get());
  }
  static bool IsBottomUp(const RecordView& r, size_t at) { return r.Int(r.Word(at) + 8) > 0; }

  QRegion RegionAt(const RecordView& r, size_t at, size_t size) const {
    QRegion region;
    DWORD count = r.Word(at + 8);
    // Each rectangle has 16 bytes behind a 32-byte head: a size of 64 allows two. The size is
    // tested before 32 is taken off, and dividing avoids a product that could overflow.
    if (size < 32 || count > (size - 32) / 16 || !r.Has(at, size)) return region;
    for (DWORD i = 0; i < count; ++i) {
      RECT rect = RectAt(r, at + 32 + i * 16);
      // A region is in pixels of the recorded device, so it goes through `device` alone and not
      // through the logical mapping.
      QRectF area = dc_->device.mapRect(QRectF(QPointF(rect.left, rect.top), QPointF(rect.right, rect.bottom)));
      // A QRect made of two corners contains the second one, hence the -1. Rounding edges instead
      // of sizes keeps neighbouring rectangles joined.
      region += QRect(QPoint(qRound(area.left()), qRound(area.top())),
                      QPoint(qRound(area.right()) - 1, qRound(area.bottom()) - 1));
    }
    return region;
  }

  // A figure in logical units: part of the open path, or drawn at once.
  void Show(const QPainterPath& figure, bool fill) {
    if (open_)
      path_.addPath(dc_->ToDevice().map(figure));
    else
      DrawShape(dc_, dc_->ToDevice().map(figure), fill);
  }
  // The path goes on from where the pen stands.
  void Reach() {
    QPointF at = dc_->ToDevice().map(QPointF(dc_->position.x, dc_->position.y));
    // A new subpath begins only after a move or at the start; otherwise the next line goes on from
    // the path's last point.
    if (path_.isEmpty() || moved_) path_.moveTo(at);
    moved_ = false;
  }

  HDC dc_;
  const HENHMETAFILE_& metafile_;
  // PlayEnhMetaFile has saved the caller's state before this is taken, so that state lies below
  // the level.
  size_t level_;  // of saved states; records may only go back to their own
  std::unordered_map<DWORD, HGDIOBJ> objects_;
  QPainterPath path_;  // device pixels
  bool open_ = false, moved_ = false, clockwise_ = false;
};

void Player::Draw(DWORD type, const RecordView& r) {
  // The first two values behind type and size, which many records share. They are clamped as
  // coordinates, so colours, numbers and flags are read again as they are.
  int a = LengthAt(r, 8), b = LengthAt(r, 12);
  switch (type) {
    case EMR_POLYBEZIER:
    case EMR_POLYGON:
    case EMR_POLYLINE:
    case EMR_POLYBEZIERTO:
    case EMR_POLYLINETO:
    case EMR_POLYBEZIER16:
    case EMR_POLYGON16:
    case EMR_POLYLINE16:
    case EMR_POLYBEZIERTO16:
    case EMR_POLYLINETO16:
    case EMR_POLYDRAW:
    case EMR_POLYDRAW16:
      DrawLines(type, r);
      break;
    case EMR_POLYPOLYLINE:
      DrawPolygons(r, false, false);
      break;
    case EMR_POLYPOLYGON:
      DrawPolygons(r, true, false);
      break;
    case EMR_POLYPOLYLINE16:
      DrawPolygons(r, false, true);
      break;
    case EMR_POLYPOLYGON16:
      DrawPolygons(r, true, true);
      break;
    case EMR_ANGLEARC:
    case EMR_ELLIPSE:
    case EMR_RECTANGLE:
    case EMR_ROUNDRECT:
    case EMR_ARC:
    case EMR_CHORD:
    case EMR_PIE:
    case EMR_ARCTO:
      DrawRound(type, r);
      break;
    case EMR_SETARCDIRECTION:
      clockwise_ = a == 2;
      break;
    case EMR_MOVETOEX:
      dc_->position = {a, b};
      moved_ = true;
      break;
    case EMR_LINETO:
      if (open_) {
        // Has to come before the position changes, since the line starts from the old one.
        Reach();
        path_.lineTo(dc_->ToDevice().map(QPointF(a, b)));
        dc_->position = {a, b};
      } else {
        LineTo(dc_, a, b);
      }
      break;
    case EMR_SETPIXELV:
      SetPixelV(dc_, a, b, r.Word(16));
      break;

    case EMR_SETMAPMODE: {
      if (a < MM_TEXT || a > MM_ANISOTROPIC) break;
      // The scale comes from the device that the records were made for, not from the one drawn on;
      // `device` does the conversion between the two. Millimetres become micrometres, so 320 gives
      // 320000.
      const ENHMETAHEADER& header = metafile_.header;
      SetMapping(*dc_, a, header.szlDevice,
                 {MulDiv(header.szlMillimeters.cx, 1000, 1), MulDiv(header.szlMillimeters.cy, 1000, 1)});
      dc_->mapMode = a;
      dc_->MappingChanged();
      break;
    }
    case EMR_SETWINDOWEXTEX:
      SetWindowExtEx(dc_, a, b, nullptr);
      break;
    case EMR_SETWINDOWORGEX:
      SetWindowOrgEx(dc_, a, b, nullptr);
      break;
    case EMR_SETVIEWPORTEXTEX:
      SetViewportExtEx(dc_, a, b, nullptr);
      break;
    case EMR_SETVIEWPORTORGEX:
      SetViewportOrgEx(dc_, a, b, nullptr);
      break;
    case EMR_SCALEVIEWPORTEXTEX:
    case EMR_SCALEWINDOWEXTEX: {
      bool window = type == EMR_SCALEWINDOWEXTEX;
      SIZE extent = window ? dc_->windowExtent : dc_->viewportExtent;
      // Each extent is multiplied by the first number of its pair and divided by the second: 100
      // with 3 and 2 becomes 150.
      extent = {MulDiv(extent.cx, a, b), MulDiv(extent.cy, r.Int(16), r.Int(20))};
      (window ? SetWindowExtEx : SetViewportExtEx)(dc_, extent.cx, extent.cy, nullptr);
      break;
    }
    case EMR_SETWORLDTRANSFORM:
    case EMR_MODIFYWORLDTRANSFORM: {
      QTransform change(r.Get<float>(8), r.Get<float>(12), r.Get<float>(16), r.Get<float>(20), r.Get<float>(24),
                        r.Get<float>(28));
      // An infinite or undefined number would spoil all later coordinates, so such a record leaves
      // the transform alone.
      for (double value : {change.m11(), change.m12(), change.m21(), change.m22(), change.dx(), change.dy()})
        if (!std::isfinite(value)) return;
      // 1 resets, 2 applies the change before the present transform, 3 after it, and 4 replaces
      // it. In Qt the left factor of a product acts first.
      int how = type == EMR_SETWORLDTRANSFORM ? 4 : r.Int(32);
      if (how == 1)
        dc_->world = {};
      else if (how == 2)
        dc_->world = change * dc_->world;
      else if (how == 3)
        dc_->world = dc_->world * change;
      else if (how == 4)
        dc_->world = change;
      dc_->MappingChanged();
      break;
    }
    case EMR_SAVEDC:
      // Bounds the memory that a long row of save records could take.
      if (dc_->saved.size() < level_ + 1000) SaveDC(dc_);
      break;
    case EMR_RESTOREDC: {
      // Negative numbers count back from the newest state, positive ones from the metafile's
      // first. With three states above the level, -1 gives level + 2 and so restores number level
      // + 3; 1 restores level + 1. Anything lower belongs to the caller and is ignored.
      int target = a < 0 ? static_cast<int>(dc_->saved.size()) + a : static_cast<int>(level_) + a - 1;
      if (target >= static_cast<int>(level_)) RestoreDC(dc_, target + 1);
      break;
    }

    case EMR_SETBRUSHORGEX:
      dc_->brushOrigin = {a, b};
      break;
    case EMR_SETBKMODE:
      dc_->backMode = a;
      break;
    case EMR_SETPOLYFILLMODE:
      dc_->polygonFill = a;
      break;
    case EMR_SETROP2:
      dc_->mix = a >= R2_BLACK && a <= R2_WHITE ? a : R2_COPYPEN;
      break;
    case EMR_SETSTRETCHBLTMODE:
      break;  // pictures are always stretched smoothly
    case EMR_SETTEXTALIGN:
      dc_->textAlign = r.Word(8);
      break;
    case EMR_SETTEXTCOLOR:
      dc_->textColor = r.Word(8);
      break;
    case EMR_SETBKCOLOR:
      dc_->backColor = r.Word(8);
      break;

    case EMR_SELECTOBJECT:
      // The top bit marks a stock object, whose number is in the low byte: 0x80000007 is stock
      // object 7. Other numbers are looked up among the objects made by earlier records.
      if (r.Word(8) & 0x80000000)
        SelectObject(dc_, GetStockObject(static_cast<int>(r.Word(8) & 0xFF)));
      else if (auto found = objects_.find(r.Word(8)); found != objects_.end())
        SelectObject(dc_, found->second);
      break;
    case EMR_DELETEOBJECT:
      if (auto found = objects_.find(r.Word(8)); found != objects_.end()) {
        DeleteObject(found->second);
        // The entry has to go with the object, or the destructor would delete it a second time.
        objects_.erase(found);
      }
      break;
    case EMR_CREATEPEN: {
      LOGPEN pen{r.Word(12) & 0xF, {r.Int(16), 0}, r.Word(24)};
      Keep(r.Word(8), CreatePenIndirect(&pen));
      break;
    }
    case EMR_EXTCREATEPEN:
      MakePen(r);
      break;
    case EMR_CREATEBRUSHINDIRECT: {
      LOGBRUSH brush{r.Word(12), r.Word(16), r.Word(20)};
      // Solid, empty and hatched brushes are complete in these three numbers. The pattern styles
      // would need a handle or pointer in lbHatch, which a number from a file can't be.
      if (brush.lbStyle <= BS_HATCHED) Keep(r.Word(8), CreateBrushIndirect(&brush));
      break;
    }
    case EMR_CREATEMONOBRUSH:
      MakePattern(r, true);
      break;
    case EMR_CREATEDIBPATTERNBRUSHPT:
      MakePattern(r, false);
      break;
    case EMR_EXTCREATEFONTINDIRECTW:
      if (r.Has(12, sizeof(LOGFONTW))) {
        LOGFONTW font = r.Get<LOGFONTW>(12);
        Keep(r.Word(8), CreateFontIndirectW(&font));
      }
      break;
    case EMR_SELECTPALETTE:
      if (auto found = objects_.find(r.Word(8)); found != objects_.end()) SelectPalette(dc_, found->second, 0);
      break;
    case EMR_CREATEPALETTE: {
      WORD count = r.Get<WORD>(14);
      // CreatePalette gets a pointer into the record and takes the number of entries from there,
      // so all of them must be shown to lie inside first.
      if (count <= 256 && r.Has(16, count * 4u))
        Keep(r.Word(8), CreatePalette(reinterpret_cast<const LOGPALETTE*>(r.Data() + 12)));
      break;
    }

    case EMR_BEGINPATH:
    case EMR_ENDPATH:
    case EMR_CLOSEFIGURE:
    case EMR_FILLPATH:
    case EMR_STROKEANDFILLPATH:
    case EMR_STROKEPATH:
    case EMR_WIDENPATH:
    case EMR_SELECTCLIPPATH:
    case EMR_ABORTPATH:
      // The clip has to be taken before DrawPathRecord, which empties the path for this record.
      if (type == EMR_SELECTCLIPPATH) {
        QRegion region(path_.toFillPolygon().toPolygon(),
                       dc_->polygonFill == WINDING ? Qt::WindingFill : Qt::OddEvenFill);
        HRGN_ clip{region};
        ExtSelectClipRgn(dc_, &clip, a);
      }
      DrawPathRecord(type);
      break;

    case EMR_INTERSECTCLIPRECT:
      IntersectClipRect(dc_, a, b, LengthAt(r, 16), LengthAt(r, 20));
      break;
    case EMR_EXCLUDECLIPRECT:
      ExcludeClipRect(dc_, a, b, LengthAt(r, 16), LengthAt(r, 20));
      break;
    case EMR_OFFSETCLIPRGN:
      if (dc_->clip) {
        const QTransform& map = dc_->ToDevice();
        // The clip is in device pixels and this is a distance, so only the scaling and turning
        // parts apply, without the shift. At a scale of 2, an offset of 3 and 4 moves it by 6 and
        // 8.
        dc_->clip->translate(qRound(a * map.m11() + b * map.m21()), qRound(a * map.m12() + b * map.m22()));
        dc_->ClipChanged();
      }
      break;
    case EMR_SETMETARGN:
      // What is visible now becomes the outer limit. It must be read before the clip is dropped,
      // or the clip would be lost from it.
      dc_->frame = dc_->Visible();
      dc_->clip.reset();
      dc_->ClipChanged();
      break;
    case EMR_EXTSELECTCLIPRGN: {
      // A region size of 0 means that there is none, and a null region is passed on with the mode
      // in `b`.
      HRGN_ region{a ? RegionAt(r, 16, r.Word(8)) : QRegion()};
      ExtSelectClipRgn(dc_, a ? &region : nullptr, b);
      break;
    }
    case EMR_FILLRGN:
    case EMR_FRAMERGN:
    case EMR_INVERTRGN:
    case EMR_PAINTRGN:
      DrawWithRegion(type, r);
      break;

    case EMR_BITBLT:
    case EMR_STRETCHBLT:
    case EMR_MASKBLT:
    case EMR_PLGBLT:
    case EMR_SETDIBITSTODEVICE:
    case EMR_STRETCHDIBITS:
    case EMR_ALPHABLEND:
    case EMR_TRANSPARENTBLT:
      DrawPicture(type, r);
      break;
    case EMR_GRADIENTFILL:
      DrawGradient(r);
      break;

    case EMR_EXTTEXTOUTA:
      DrawString(r, 36, false, false);
      break;
    case EMR_EXTTEXTOUTW:
      DrawString(r, 36, true, false);
      break;
    case EMR_SMALLTEXTOUT:
      // The bit 0x200 says that the characters have 8 bits instead of 16.
      DrawString(r, 8, !(r.Word(20) & 0x200), true);
      break;
    default:
      break;
  }
}

// Polygons and polylines outside a path go straight to their drawing calls. Everything else is
// first built as a figure in logical units.
void Player::DrawLines(DWORD type, const RecordView& r) {
  bool small = type >= EMR_POLYBEZIER16, continues = false, curve = false;
  std::vector<POINT> points = Points(r, 28, r.Word(24), small);
  if (points.empty()) return;
  int count = static_cast<int>(points.size());
  switch (type) {
    case EMR_POLYGON:
    case EMR_POLYGON16:
      if (!open_) {
        Polygon(dc_, points.data(), count);
        return;
      }
      break;
    case EMR_POLYLINE:
    case EMR_POLYLINE16:
      if (!open_) {
        Polyline(dc_, points.data(), count);
        return;
      }
      break;
    case EMR_POLYBEZIER:
    case EMR_POLYBEZIER16:
      curve = true;
      break;
    case EMR_POLYBEZIERTO:
    case EMR_POLYBEZIERTO16:
      curve = continues = true;
      break;
    case EMR_POLYLINETO:
    case EMR_POLYLINETO16:
      continues = true;
      break;
    default:
      break;
  }

  QPainterPath figure;
  auto point = [&](size_t i) { return QPointF(points[i].x, points[i].y); };
  if (type == EMR_POLYDRAW || type == EMR_POLYDRAW16) {
    // A kind for each point: 6 start, 2 line, 4 curve, + 1 closes.
    size_t kinds = 28 + points.size() * (small ? 4 : 8);
    figure.moveTo(dc_->position.x, dc_->position.y);
    for (size_t i = 0; i < points.size(); ++i) {
      int kind = r.Get<uint8_t>(kinds + i);
      // Tested first, because 6 contains the bits of both a line and a curve. A curve takes three
      // points at once, and its closing bit is read from the third; with fewer left it is passed
      // over.
      if ((kind & 6) == 6)
        figure.moveTo(point(i));
      else if (kind & 2)
        figure.lineTo(point(i));
      else if (kind & 4 && i + 2 < points.size())
        figure.cubicTo(point(i), point(i + 1), point(i + 2)), kind = r.Get<uint8_t>(kinds + (i += 2));
      if (kind & 1) figure.closeSubpath();
    }
    dc_->position = points.back();
    Show(figure, false);
    return;
  }
  // A figure that continues starts at the pen and uses all points, while the others spend their
  // first point on the start. Six points of a plain Bézier record make one curve, and the last two
  // are left over.
  size_t next = 0;
  if (continues)
    figure.moveTo(dc_->position.x, dc_->position.y);
  else
    figure.moveTo(point(next++));
  if (curve)
    for (; next + 2 < points.size(); next += 3) figure.cubicTo(point(next), point(next + 1), point(next + 2));
  else
    for (; next < points.size(); ++next) figure.lineTo(point(next));
  if (type == EMR_POLYGON || type == EMR_POLYGON16) figure.closeSubpath();
  if (continues) dc_->position = points.back();
  if (continues && open_) {
    Reach();
    path_.connectPath(dc_->ToDevice().map(figure));
  } else {
    Show(figure, false);
  }
}

// The counts of the figures start at byte 32 and the points follow them: with two figures, at byte
// 40.
void Player::DrawPolygons(const RecordView& r, bool closed, bool small) {
  size_t figures = r.Word(24), total = r.Word(28);
  if (figures > r.Size() || !r.Has(32, figures * 4)) return;
  std::vector<POINT> points = Points(r, 32 + figures * 4, total, small);
  std::vector<int> counts;
  size_t sum = 0;
  for (size_t i = 0; i < figures; ++i) {
    DWORD count = r.Word(32 + i * 4);
    // Compared with what is left instead of adding first, so the sum can't overflow and `first`
    // stays within the points below. If the points weren't all there, any count above 0 ends here.
    if (count > points.size() - sum) return;
    sum += count;
    counts.push_back(static_cast<int>(count));
  }
  const POINT* first = points.data();
  // Closed figures are passed on together, so that the fill rule works across them and one can be
  // a hole in another.
  if (closed && !open_) {
    PolyPolygon(dc_, first, counts.data(), static_cast<int>(figures));
    return;
  }
  for (int count : counts) {
    if (!open_) {
      Polyline(dc_, first, count);
    } else if (count > 0) {
      QPainterPath figure(QPointF(first->x, first->y));
      for (int i = 1; i < count; ++i) figure.lineTo(first[i].x, first[i].y);
      if (closed) figure.closeSubpath();
      Show(figure, closed);
    }
    first += count;
  }
}

void Player::DrawRound(DWORD type, const RecordView& r) {
  RECT box = RectAt(r, 8);
  // The three plain shapes are finished here when no path is open. Arcs go on below in either
  // case, as there is no direct call for them.
  if (!open_) {
    if (type == EMR_RECTANGLE) Rectangle(dc_, box.left, box.top, box.right, box.bottom);
    if (type == EMR_ELLIPSE) Ellipse(dc_, box.left, box.top, box.right, box.bottom);
    if (type == EMR_ROUNDRECT)
      RoundRect(dc_, box.left, box.top, box.right, box.bottom, LengthAt(r, 24), LengthAt(r, 28));
  }
  QRectF area = QRectF(QPointF(box.left, box.top), QPointF(box.right, box.bottom)).normalized();
  QPainterPath figure;
  if (type == EMR_RECTANGLE || type == EMR_ELLIPSE || type == EMR_ROUNDRECT) {
    if (!open_) return;
    if (type == EMR_RECTANGLE)
      figure.addRect(area);
    else if (type == EMR_ELLIPSE)
      figure.addEllipse(area);
    else
      figure.addRoundedRect(area, std::abs(LengthAt(r, 24)) / 2.0, std::abs(LengthAt(r, 28)) / 2.0);
    Show(figure, true);
    return;
  }
  double start, sweep;
  if (type == EMR_ANGLEARC) {
    // The first two values of this record are the middle of the circle, so `box` holds that in its
    // left and top.
    double radius = r.Word(16);
    area = QRectF(box.left - radius, box.top - radius, 2 * radius, 2 * radius);
    start = r.Get<float>(20);
    sweep = r.Get<float>(24);
    if (!std::isfinite(start) || !std::isfinite(sweep)) return;
  } else {
    if (area.isEmpty()) return;
    // Angles of the two lines from the middle, on the ellipse as if it were a circle.
    auto angle = [&](POINT end) {
      QPointF from = area.center();
      return std::atan2((from.y() - end.y) / area.height(), (end.x - from.x()) / area.width()) * 180 / 3.14159265358979;
    };
    start = angle(PointAt(r, 24));
    sweep = angle(PointAt(r, 32)) - start;
    // Turns the difference to the side that the direction asks for. Counterclockwise from 90 to 0
    // gives -90 + 360 = 270, and two equal angles give the whole ellipse.
    if (clockwise_ ? sweep >= 0 : sweep <= 0) sweep += clockwise_ ? -360 : 360;
  }
  if (type == EMR_ARCTO || type == EMR_ANGLEARC) {
    figure.moveTo(dc_->position.x, dc_->position.y);
    // arcTo itself adds the line from the current point to where the arc begins.
    figure.arcTo(area, start, sweep);
    dc_->position = {static_cast<LONG>(figure.currentPosition().x()), static_cast<LONG>(figure.currentPosition().y())};
    Show(figure, false);
    return;
  }
  // Starting in the middle gives a pie its first edge, and closing the figure gives the second. A
  // chord starts on the arc, so closing it draws the straight side.
  if (type == EMR_PIE)
    figure.moveTo(area.center());
  else
    figure.arcMoveTo(area, start);
  figure.arcTo(area, start, sweep);
  if (type != EMR_ARC) figure.closeSubpath();
  Show(figure, type != EMR_ARC);
}

void Player::DrawPathRecord(DWORD type) {
  switch (type) {
    case EMR_BEGINPATH:
      path_ = {};
      open_ = moved_ = true;
      return;
    case EMR_ENDPATH:
      // The path itself stays, for the record that fills, strokes, widens or clips with it.
      open_ = false;
      return;
    case EMR_CLOSEFIGURE:
      path_.closeSubpath();
      moved_ = false;
      return;
    case EMR_WIDENPATH: {
      QPainterPathStroker stroker;
      // The path is in device pixels but the pen's width is logical. The root of the determinant
      // is the mean scale: doubling both directions gives 4, and so a factor of 2.
      stroker.setWidth(std::max(1.0, dc_->pen->width * std::sqrt(std::abs(dc_->ToDevice().determinant()))));
      path_ = stroker.createStroke(path_);
      return;
    }
    case EMR_FILLPATH:
    case EMR_STROKEANDFILLPATH:
    case EMR_STROKEPATH: {
      path_.setFillRule(dc_->polygonFill == WINDING ? Qt::WindingFill : Qt::OddEvenFill);
      const Brush* fill = type == EMR_STROKEPATH || dc_->brush->style == BS_NULL ? nullptr : dc_->brush.get();
      const Pen* outline = type == EMR_FILLPATH || dc_->pen->style == PS_NULL ? nullptr : dc_->pen.get();
      if (fill || outline) dc_->output->DrawPath(dc_, path_, fill, outline);
      break;
    }
    default:
      break;
  }
  // Reached after drawing, clipping or aborting: the path is used up. The records that leave it in
  // place have returned above.
  path_ = {};
  open_ = false;
}

void Player::DrawWithRegion(DWORD type, const RecordView& r) {
  // The region follows the brush's number (and the frame's size).
  size_t at = type == EMR_FILLRGN ? 32 : type == EMR_FRAMERGN ? 40 : 28;
  QRegion region = RegionAt(r, at, r.Word(24));
  std::shared_ptr<Brush> brush = dc_->brush;
  if (type == EMR_FILLRGN || type == EMR_FRAMERGN) {
    DWORD number = r.Word(28);
    // A number that no object has leaves the DC's own brush in place, while an object that isn't a
    // brush makes the record draw nothing.
    if (number & 0x80000000)
      brush = ObjectAs<Brush>(GetStockObject(static_cast<int>(number & 0xFF)));
    else if (auto found = objects_.find(number); found != objects_.end())
      brush = ObjectAs<Brush>(found->second);
  }
  if (!brush) return;
  if (type == EMR_FRAMERGN) {
    QRectF edge = dc_->ToDevice().mapRect(QRectF(0, 0, r.Int(32), r.Int(36)));
    int x = std::max(1, qRound(edge.width())), y = std::max(1, qRound(edge.height()));
    // What is covered by all four shifted copies is the inside; taking it away leaves the border.
    // For columns 0 to 99 and a width of 3, the inside is 3 to 96, so three columns remain on each
    // side.
    region -= region.translated(x, 0) & region.translated(-x, 0) & region.translated(0, y) & region.translated(0, -y);
  }
  for (const QRect& part : region)
    dc_->output->FillArea(dc_, part, *brush, type == EMR_INVERTRGN ? DSTINVERT : PATCOPY);
}

// Most of these records share the target at 24, but differ in where the source, the operation and
// the bitmap's offsets are. The switch brings them to common variables first.
void Player::DrawPicture(DWORD type, const RecordView& r) {
  QRect to(LengthAt(r, 24), LengthAt(r, 28), LengthAt(r, 32), LengthAt(r, 36)), from;
  DWORD operation = r.Word(40);
  size_t dibAt = 0;
  UINT usage = DIB_RGB_COLORS;
  switch (type) {
    case EMR_SETDIBITSTODEVICE:
      from = QRect(LengthAt(r, 32), LengthAt(r, 36), LengthAt(r, 40), LengthAt(r, 44));
      // This record has no target size of its own, so the picture is drawn unscaled in logical
      // units.
      to.setSize(from.size());
      dibAt = 48, usage = r.Word(64), operation = SRCCOPY;
      break;
    case EMR_STRETCHDIBITS:
      from = QRect(LengthAt(r, 32), LengthAt(r, 36), LengthAt(r, 40), LengthAt(r, 44));
      to.setSize(QSize(LengthAt(r, 72), LengthAt(r, 76)));
      dibAt = 48, usage = r.Word(64), operation = r.Word(68);
      break;
    case EMR_PLGBLT:
      // Three corners: drawn as the upright rectangle that they span.
      to = QRect(QPoint(LengthAt(r, 24), LengthAt(r, 28)),
                 QSize(LengthAt(r, 32) - LengthAt(r, 24), LengthAt(r, 44) - LengthAt(r, 28)));
      from = QRect(LengthAt(r, 48), LengthAt(r, 52), LengthAt(r, 56), LengthAt(r, 60));
      dibAt = 96, usage = r.Word(92), operation = SRCCOPY;
      break;
    default:
      from = QRect(QPoint(LengthAt(r, 44), LengthAt(r, 48)), to.size());
      dibAt = 84, usage = r.Word(80);
      if (type == EMR_STRETCHBLT || type == EMR_ALPHABLEND || type == EMR_TRANSPARENTBLT)
        from.setSize(QSize(LengthAt(r, 100), LengthAt(r, 104)));
      break;
  }
  bool hasSource = r.Word(dibAt) != 0;
  // Without a bitmap these operations can still paint with the brush, which is left to PatBlt.
  if (!hasSource && (type == EMR_BITBLT || type == EMR_STRETCHBLT || type == EMR_MASKBLT)) {
    PatBlt(dc_, to.x(), to.y(), to.width(), to.height(), operation);
    return;
  }
  std::optional<Dib> dib = DibAt(r, dibAt, usage);
  if (!dib || !to.width() || !to.height()) return;
  // The two records for device-independent bitmaps measure their source rectangle from the bottom
  // row if the height is positive; the others measure from the top.
  bool bottomUp = IsBottomUp(r, dibAt) && (type == EMR_STRETCHDIBITS || type == EMR_SETDIBITSTODEVICE);
  if (type == EMR_BITBLT || type == EMR_STRETCHBLT || type == EMR_STRETCHDIBITS || type == EMR_SETDIBITSTODEVICE ||
      type == EMR_PLGBLT) {
    DrawDib(dc_, to, *dib, from, bottomUp, operation);
    return;
  }

  // With transparency: by a mask, by opacity, or by a colour.
  const Pixels& pixels = dib->pixels;
  QRect area = from & QRect(0, 0, pixels.width, pixels.height);
  if (area.isEmpty() || to.width() < 0 || to.height() < 0) return;
  Picture picture{QImage(area.size(), QImage::Format_ARGB32_Premultiplied), QRect(QPoint(), area.size()), true};
  if (picture.image.isNull()) return;
  std::optional<Dib> mask;
  if (type == EMR_MASKBLT) mask = DibAt(r, 112, r.Word(108));
  // The same four bytes are a blend function, a transparent colour or an operation, depending on
  // the type. Both readings are made here, and the loop uses the one that fits.
  auto blend = r.Get<BLENDFUNCTION>(40);
  uint32_t left = PixelOf(r.Word(40));
  for (int y = 0; y < area.height(); ++y) {
    auto row = reinterpret_cast<uint32_t*>(picture.image.scanLine(y));
    pixels.Read(area.left(), area.top() + y, area.width(), row);
    for (int x = 0; x < area.width(); ++x) {
      uint32_t opacity = 255;
      if (type == EMR_TRANSPARENTBLT) {
        opacity = row[x] == left ? 0 : 255;
      } else if (type == EMR_MASKBLT) {
        int maskX = LengthAt(r, 100) + x, maskY = LengthAt(r, 104) + y;
        bool inside = mask && mask->pixels.depth == 1 && maskX >= 0 && maskY >= 0 && maskX < mask->pixels.width &&
                      maskY < mask->pixels.height;
        // Only the combination "copy or leave" makes sense for one picture.
        bool marked = inside && mask->pixels.ReadIndex(maskX, maskY);
        // The operation holds two codes: bits 16 to 23 for marked pixels, 24 to 31 for the rest.
        // With 0xAACC0020 a marked pixel has 0xCC and is copied, an unmarked one has 0xAA and is
        // left. Pixels outside the mask count as marked.
        opacity = (operation >> (marked || !inside ? 16 : 24) & 0xFF) == 0xCC ? 255 : 0;
      } else if (blend.AlphaFormat == AC_SRC_ALPHA && pixels.IsPlain()) {
        // Takes the pixel again as stored, because its fourth byte is the opacity; the colours are
        // already multiplied by it, as AC_SRC_ALPHA demands.
        row[x] = pixels.PlainRow(area.top() + y)[area.left() + x];
        opacity = blend.SourceConstantAlpha;
        if (opacity == 255) continue;
      } else {
        opacity = blend.SourceConstantAlpha;
      }
      if (opacity == 255) continue;
      uint32_t faded = 0;
      // The image is premultiplied, so the colours fade along with the opacity: 200 at an opacity
      // of 128 becomes 200 * 128 / 255 = 100.
      for (int shift = 0; shift < 32; shift += 8) faded |= ((row[x] >> shift & 0xFF) * opacity / 255) << shift;
      row[x] = faded;
    }
  }
  // The first transform lays a square of 1 by 1 over the target, and the second takes it to the
  // device.
  dc_->output->DrawPicture(dc_, QTransform(to.width(), 0, 0, to.height(), to.x(), to.y()) * dc_->ToDevice(), picture,
                           SRCCOPY);
}

void Player::DrawString(const RecordView& r, size_t at, bool wide, bool small) {
  // The long record: reference point, count, offset, options, rectangle, offset of the advances. The short one: point,
  // count, options, mode, two scales, perhaps a rectangle, the text.
  POINT reference = PointAt(r, at);
  // The short record has its options at 20, directly behind the count at 16; the long one has the
  // text's offset in between.
  DWORD count = r.Word(at + 8), options = small ? r.Word(20) : r.Word(at + 16);
  size_t text = r.Word(at + 12), advancesAt = r.Word(at + 36);
  RECT rect = RectAt(r, at + 20);
  if (small) {
    bool boxed = !(options & 0x100);
    rect = RectAt(r, 36);
    text = boxed ? 52 : 36;
    advancesAt = 0;
    // Without a rectangle in the record, what was read as one is part of the text, so nothing may
    // be filled or clipped by it.
    if (!boxed) options &= ~(ETO_OPAQUE | ETO_CLIPPED);
  }
  if (count > r.Size() || !r.Has(text, count * (wide ? 2 : 1))) return;
  std::u16string string(count, 0);
  for (DWORD i = 0; i < count; ++i) string[i] = wide ? r.Get<char16_t>(text + i * 2) : r.Get<uint8_t>(text + i);
  std::vector<int> advances;
  // Each advance is then a horizontal and a vertical number, of which the first is used: steps of
  // 8 bytes instead of 4.
  bool pairs = options & 0x2000;
  if (advancesAt && r.Has(advancesAt, count * (pairs ? 8 : 4)))
    for (DWORD i = 0; i < count; ++i) advances.push_back(LengthAt(r, advancesAt + i * (pairs ? 8 : 4)));
  if (open_) return;  // letters as part of a path are left out
  ExtTextOutW(dc_, reference.x, reference.y, options & (ETO_OPAQUE | ETO_CLIPPED | ETO_GLYPH_INDEX), &rect,
              string.data(), count, advances.empty() ? nullptr : advances.data());
}

void Player::DrawGradient(const RecordView& r) {
  // Corners with 16-bit colours; then the rectangles (or triangles) as numbers of corners.
  DWORD corners = r.Word(24), figures = r.Word(28), mode = r.Word(32);
  // Modes 0 and 1 are rectangles; triangles are passed over.
  if (mode > 1 || corners > r.Size() || figures > r.Size() || !r.Has(36, corners * 16 + figures * 8)) return;
  auto color = [&](DWORD corner) {
    size_t at = 36 + corner * 16 + 8;
    return QColor(r.Get<uint16_t>(at) >> 8, r.Get<uint16_t>(at + 2) >> 8, r.Get<uint16_t>(at + 4) >> 8);
  };
  dc_->output->Paint(dc_, [&](QPainter& painter) {
    painter.setTransform(dc_->ToDevice(), true);
    for (DWORD i = 0; i < figures; ++i) {
      DWORD first = r.Word(36 + corners * 16 + i * 8), second = r.Word(36 + corners * 16 + i * 8 + 4);
      // The numbers of the corners come from the record too, and one beyond the table would read
      // other bytes as a corner.
      if (first >= corners || second >= corners) continue;
      POINT a = PointAt(r, 36 + first * 16), b = PointAt(r, 36 + second * 16);
      // The colours change along one axis only, so the end point shares a coordinate with the
      // start: x for mode 1, from top to bottom, and y for mode 0.
      QLinearGradient gradient(QPointF(a.x, a.y), mode ? QPointF(a.x, b.y) : QPointF(b.x, a.y));
      gradient.setColorAt(0, color(first));
      gradient.setColorAt(1, color(second));
      painter.fillRect(QRectF(QPointF(a.x, a.y), QPointF(b.x, b.y)), gradient);
    }
  });
}

void Player::MakePen(const RecordView& r) {
  DWORD style = r.Word(28), entries = r.Word(48);
  auto pen = std::make_shared<Pen>();
  pen->style = style & 0xF;
  pen->width = r.Word(32);
  pen->color = r.Word(40);
  pen->geometric = style >> 16 & 1;
  // A pen that isn't geometric has a width of 0, whatever the record gives.
  if (!pen->geometric) pen->width = 0;
  pen->cap = std::min(2, static_cast<int>(style >> 8 & 0xF));
  pen->join = std::min(2, static_cast<int>(style >> 12 & 0xF));
  if (r.Word(36) == BS_NULL) pen->style = PS_NULL;
  if (pen->style == PS_USERSTYLE) {
    if (entries > 64 || !r.Has(52, entries * 4)) entries = 0;
    for (DWORD i = 0; i < entries; ++i) pen->dashes.push_back(r.Word(52 + i * 4));
    if (pen->dashes.size() % 2) pen->dashes.insert(pen->dashes.end(), pen->dashes.begin(), pen->dashes.end());
    // Dashes without any positive length can't make a pattern, so the pen becomes solid. This also
    // holds for an empty list, including one emptied above for its size.
    if (std::all_of(pen->dashes.begin(), pen->dashes.end(), [](double length) { return length <= 0; }))
      pen->style = PS_SOLID, pen->dashes.clear();
  } else if (pen->style > PS_USERSTYLE) {
    pen->style = PS_SOLID;
  }
  Keep(r.Word(8), Publish(pen));
}

void Player::MakePattern(const RecordView& r, bool monochrome) {
  std::optional<Dib> dib = DibAt(r, 16, r.Word(12));
  // At most 2^22 pixels, such as 2048 by 2048. The product is taken in 64 bits, since two large
  // sizes would overflow an int.
  if (!dib || int64_t{dib->pixels.width} * dib->pixels.height > 1 << 22) return;
  auto brush = std::make_shared<Brush>();
  brush->style = BS_PATTERN;
  brush->monochrome = monochrome;
  brush->patternWidth = dib->pixels.width;
  brush->patternHeight = dib->pixels.height;
  brush->pattern.resize(static_cast<size_t>(brush->patternWidth) * static_cast<size_t>(brush->patternHeight));
  // The pixels are copied as 32-bit values, top row first, so the brush doesn't depend on the
  // record's memory.
  for (int y = 0; y < brush->patternHeight; ++y)
    dib->pixels.Read(0, y, brush->patternWidth, brush->pattern.data() + ptrdiff_t{y} * brush->patternWidth);
  Keep(r.Word(8), Publish(brush));
}

}  // namespace

BOOL PlayEnhMetaFile(HDC dc, HENHMETAFILE metafile, const RECT* rect) {
  if (!dc || !metafile || !rect) return 0;
  const ENHMETAHEADER& header = metafile->header;
  // Micrometres are the finer measure, but a header may leave them at zero; then millimetres times
  // 1000 take their place.
  SIZE um = header.szlMicrometers;
  if (um.cx <= 0 || um.cy <= 0)
    um = {MulDiv(header.szlMillimeters.cx, 1000, 1), MulDiv(header.szlMillimeters.cy, 1000, 1)};
  if (um.cx <= 0 || um.cy <= 0) return 0;
  // The frame in pixels of the device that the records were made for.
  double x = header.szlDevice.cx * 10.0 / um.cx, y = header.szlDevice.cy * 10.0 / um.cy;
  // The frame is in hundredths of a millimetre, 10 micrometres each. With 1920 pixels on 480 mm,
  // `x` is 19200 / 480000 = 0.04, so a frame of 10000 units is 400 pixels wide.
  const RECT& frame = header.rclFrame;
  QRectF source(QPointF(frame.left * x, frame.top * y), QPointF(frame.right * x, frame.bottom * y));
  if (source.isEmpty()) return 0;
  // The given rectangle includes its right and bottom edges, hence the + 1.
  QRectF target(QPointF(rect->left, rect->top), QPointF(rect->right + 1, rect->bottom + 1));
  QTransform turn;
  if (dc->ToDevice().type() <= QTransform::TxScale)
    target = dc->ToDevice().mapRect(target);  // upright, whichever way the coordinates run
  else
    turn = dc->ToDevice();

  // Comes before the player is made, which takes the number of saved states as the level that
  // records can't go below.
  int saved = SaveDC(dc);
  QRegion visible = dc->Visible();
  // Records expect to start from default attributes and not from the caller's. The visible region
  // becomes the frame, which holds the playing to the caller's clip.
  ContextState fresh;
  fresh.pen = ObjectAs<Pen>(GetStockObject(BLACK_PEN));
  fresh.brush = ObjectAs<Brush>(GetStockObject(WHITE_BRUSH));
  fresh.font = ObjectAs<Font>(GetStockObject(SYSTEM_FONT));
  fresh.palette = ObjectAs<Palette>(GetStockObject(DEFAULT_PALETTE));
  fresh.stretchMode = HALFTONE;
  fresh.frame = visible;
  // Read from left to right: the frame's corner goes to the origin, is scaled to the target's
  // size, moved to its place, and then turned if the DC's mapping does more than scale.
  fresh.device = QTransform::fromTranslate(-source.left(), -source.top()) *
                 QTransform::fromScale(target.width() / source.width(), target.height() / source.height()) *
                 QTransform::fromTranslate(target.left(), target.top()) * turn;
  // Replaces the ContextState part alone; the rest of the DC stays, including the saved states
  // that RestoreDC needs.
  static_cast<ContextState&>(*dc) = fresh;
  dc->MappingChanged();
  dc->ClipChanged();
  // The player is a temporary, so the objects it kept are deleted before the caller's state comes
  // back.
  Player(dc, *metafile).Play();
  RestoreDC(dc, saved);
  return 1;
}
