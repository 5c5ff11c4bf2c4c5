/*
 * Writes a PDF file in one pass from what a QPainter draws. PdfDocument hands its calls to an
 * Engine, which follows the painter's state and turns shapes into page instructions, while letters
 * are noted apart. Finished pages go to worker threads to be merged and compressed, but only the
 * calling thread writes to the file. Fonts and opacities are gathered over all pages and written
 * by Finish, followed by the table of object positions. StartPage must come before any drawing,
 * and Finish after all of it.
 */
#include "platform/printing/PdfDocument.h"

#include <libdeflate.h>

#include <QDateTime>
#include <QPaintEngine>
#include <QPainterPath>
#include <QPen>
#include <QThreadPool>
#include <cmath>
#include <deque>
#include <future>

#include "platform/printing/PageLetters.h"
#include "platform/printing/PdfFont.h"
#include "platform/printing/PdfPictures.h"
#include "platform/printing/PdfSyntax.h"

QByteArray Deflate(const QByteArray& data) {
  constexpr int Level = 5;  // higher ones save little, at several times the cost
  // A compressor can't serve two threads at once and is costly to set up, so each thread keeps its
  // own.
  thread_local const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
      libdeflate_alloc_compressor(Level), libdeflate_free_compressor);
  const auto size = static_cast<size_t>(data.size());
  // The bound is the largest possible result, so the compressor can't run out of room; the array
  // is cut to the real length afterwards.
  QByteArray packed(static_cast<qsizetype>(libdeflate_zlib_compress_bound(packer.get(), size)), Qt::Uninitialized);
  const size_t length =
      libdeflate_zlib_compress(packer.get(), data.data(), size, packed.data(), static_cast<size_t>(packed.size()));
  packed.resize(static_cast<qsizetype>(length));
  return packed;
}

namespace {

template <int64_t Precision = 1000>
void Add(QByteArray& text, double value) {
  char number[LongestNumber];
  text.append(number, WriteNumber<Precision>(number, value) - number);
}

void Add(QByteArray& text, QPointF point) {
  Add(text, point.x());
  Add(text, point.y());
}

void Add(QByteArray& text, const QTransform& place) {
  // Errors in these factors are multiplied by the coordinates, so they get finer steps than the
  // offsets.
  for (double value : {place.m11(), place.m12(), place.m21(), place.m22()}) Add<1'000'000>(text, value);
  Add(text, QPointF(place.dx(), place.dy()));
}

// Writes the outline only; the caller adds the operator that fills, strokes or clips.
void Add(QByteArray& text, const QPainterPath& path) {
  for (int i = 0; i < path.elementCount(); ++i) {
    const QPainterPath::Element& element = path.elementAt(i);
    Add(text, element);
    if (element.isMoveTo()) {
      text += "m\n";
    } else if (element.isLineTo()) {
      text += "l\n";
    } else {
      // Qt stores a curve as three elements in a row, two control points and the end, which is the
      // order that "c" expects. Hence the jump by two.
      Add(text, path.elementAt(i + 1));
      Add(text, path.elementAt(i + 2));
      text += "c\n";
      i += 2;
    }
  }
}

// How large the unit square is on the page.
QSizeF InchesOf(const QTransform& place) {
  // Measures the two sides after the transform, so turning doesn't matter: a square made 2 *
  // PerInch wide and turned by 90 degrees is still 2 inches wide.
  return QSizeF(std::hypot(place.m11(), place.m12()), std::hypot(place.m21(), place.m22())) / PdfDocument::PerInch;
}

}  // namespace

// Works in the units of the device: shapes are transformed before they are written, and the page's
// single matrix turns the units into points. The fields from fill_ on mirror what the page's
// instructions have set, so that only changes are written.
class PdfDocument::Engine : public QPaintEngine {
 public:
  Engine(QIODevice& file, const QString& title)
      : QPaintEngine(PrimitiveTransform | PixmapTransform | PainterPaths | AlphaBlend | ConstantOpacity | Antialiasing |
                     BlendModes),
        file_(file),
        title_(title) {
    packers_.setMaxThreadCount(2);  // as quick as the painting
    // The bytes above 127 in the second line tell programs that the file is binary.
    Put("%PDF-1.5\n%\xE2\xE3\xCF\xD3\n");
    // Both numbers are needed by every page, though the objects themselves can only be written at
    // the end.
    pages_ = NewObject();
    resources_ = NewObject();
  }

  bool begin(QPaintDevice*) override { return true; }
  bool end() override { return true; }
  Type type() const override { return User; }

  void updateState(const QPaintEngineState& state) override;
  void drawPath(const QPainterPath& path) override;
  void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override;
  void drawImage(const QRectF& target, const QImage& image, const QRectF& source, Qt::ImageConversionFlags) override;
  void drawPixmap(const QRectF& target, const QPixmap& pixmap, const QRectF& source) override {
    drawImage(target, pixmap.toImage(), source, {});
  }

  void StartPage(QSizeF millimetres);
  bool Finish();
  bool DrawGlyphs(const Face& face, double em, bool embolden, const QTransform& place, QRgb color,
                  std::span<const Glyph> glyphs);
  void AddHiddenText(double em, const QTransform& place, std::span<const Glyph> glyphs, double end);
  bool DrawJpeg(const QTransform& place, const QByteArray& file);
  QSizeF PageSize() const { return size_; }
  // The region counts in device units from the corner of the paper. Nothing is written until the
  // next drawing calls UseClip.
  void SetClip(const QRegion& region) {
    area_ = QPainterPath();
    for (const QRect& rect : region) area_.addRect(rect);
    clipStale_ = true;
  }

 private:
  // --- The file: numbered objects, and a list of where each begins
  int NewObject() {
    // Numbers begin at 1, so number n has its offset at index n - 1. It is 0 until PutObject
    // writes the object, which has to happen before Finish lists the offsets.
    offsets_.push_back(0);
    return static_cast<int>(offsets_.size());
  }
  void Put(const QByteArray& bytes) {
    // After the first failure nothing more is written, and Finish reports it.
    good_ = good_ && file_.write(bytes) == bytes.size();
    written_ += bytes.size();
  }
  // A number of 0 asks for a new one; otherwise it must come from NewObject. The offset is noted
  // before the bytes go out, as it points to the object's first one.
  int PutObject(const QByteArray& content, int number = 0) {
    if (!number) number = NewObject();
    offsets_[static_cast<size_t>(number) - 1] = written_;
    Put(QByteArray::number(number) + " 0 obj\n" + content + "\nendobj\n");
    return number;
  }
  // For bytes that are in their final form; the dictionary has to name the filter that unpacks
  // them.
  int PutPacked(const QByteArray& dictionary, const QByteArray& bytes, int number = 0) {
    return PutObject(
        "<<" + dictionary + "/Length " + QByteArray::number(bytes.size()) + ">>stream\n" + bytes + "\nendstream",
        number);
  }
  int PutStream(const QByteArray& dictionary, const QByteArray& data) {
    return PutPacked(dictionary + "/Filter/FlateDecode", Deflate(data));
  }

  // --- The contents of pages are packed on other threads, some at a time, while the next ones are painted.
  struct Content {
    int number;  // of its object
    QByteArray instructions;
    PageLetters letters;
  };
  using Packed = std::vector<std::pair<int, QByteArray>>;
  void StartPacking();
  void FinishPacking(size_t left);  // until so many packets are on their way

  // --- The page
  void EndPage();
  void UseClip(bool painted);  // with the painter's own
  void UseColor(QRgb color, bool stroke);
  void UseOpacity(double opacity);
  void DrawPicture(const QTransform& place, const QByteArray& name);

  QIODevice& file_;
  const QString title_;
  bool good_ = true;
  qint64 written_ = 0;
  std::vector<qint64> offsets_;
  int pages_, resources_;
  std::vector<int> pageList_;
  std::vector<Content> waiting_;
  std::deque<std::future<Packed>> packing_;
  QThreadPool packers_;
  // Number 0 marks a font that can't be embedded; it stays in the list so that this is found out
  // only once.
  std::vector<std::pair<int, PdfFont>> fonts_;  // with their numbers, in the order of their first use
  PdfPictures pictures_{
      [this](const QByteArray& dictionary, const QByteArray& bytes) { return PutPacked(dictionary, bytes); }};
  std::vector<int> opacities_;  // percent
  bool hiddenText_ = false;     // there is some

  QSizeF size_;  // of the page, in points
  QByteArray content_;
  PageLetters letters_;
  QTransform transform_;
  QPen pen_;
  QBrush brush_;
  double opacity_ = 1;
  QPainterPath area_;  // nothing is drawn outside it, unless it is empty
  // Whether clip_ applies. The path is kept while clipping is off, so it can be switched on again.
  bool clips_ = false;
  QPainterPath clip_;  // the painter's
  // What the page's last instructions have set
  std::optional<QRgb> fill_, stroke_;
  int shownOpacity_ = 100;
  // Stale means that an outline has changed since it was last written to the page.
  bool clipShown_ = false, paintedClipShown_ = false, clipStale_ = false;
};

void PdfDocument::Engine::StartPage(QSizeF millimetres) {
  EndPage();
  // 210 millimetres become 595.28 points.
  size_ = millimetres * 72 / 25.4;
  // With the height as offset, y = 0 lies at the top edge, and PerInch units further down are 72
  // points less.
  constexpr double unit = 72.0 / PerInch;
  // Turns the painter's units, which count downwards, into points.
  Add(content_, QTransform(unit, 0, 0, -unit, 0, size_.height()));
  content_ += "cm\n";
  clipShown_ = false;
  clipStale_ = true;
  // Every page begins with a fresh graphics state, so nothing written for the one before still
  // holds.
  fill_.reset();
  stroke_.reset();
  shownOpacity_ = 100;
}

void PdfDocument::Engine::EndPage() {
  // True before the first page only: StartPage writes a matrix at once, so even a blank page isn't
  // lost here.
  if (content_.isEmpty()) return;
  // Closes the "q" of UseClip, as each must have its "Q" within the page.
  if (clipShown_) content_ += "Q\n";
  // Reserved now, filled by FinishPacking later. The page object below can already refer to it,
  // since PDF allows references to objects further on.
  const int content = NewObject();
  waiting_.push_back({content, std::exchange(content_, {}), letters_});  // a copy has no spare room
  letters_.Clear();
  constexpr size_t PagesAtATime = 2;
  // Pages travel in pairs; an odd last one is picked up by Finish.
  if (waiting_.size() == PagesAtATime) StartPacking();
  pageList_.push_back(PutObject(
      "<</Type/Page/Parent " + QByteArray::number(pages_) + " 0 R/MediaBox[0 0 " +
      QByteArray::number(size_.width(), 'f', 2) + ' ' + QByteArray::number(size_.height(), 'f', 2) + "]/Resources " +
      QByteArray::number(resources_) + " 0 R/Contents " + QByteArray::number(content) + " 0 R>>"));
}

void PdfDocument::Engine::StartPacking() {
  constexpr size_t PacketsAtATime = 3;  // one waits
  // Waits until two packets are left, so with the new one there are at most three. This bounds the
  // memory when painting is faster than packing.
  FinishPacking(PacketsAtATime - 1);
  // A packaged_task can't be copied, but the pool's function object must be, so the two share it
  // through a pointer. The contents move into the task, and no other thread touches them.
  const auto task = std::make_shared<std::packaged_task<Packed()>>([contents = std::exchange(waiting_, {})] {
    Packed packed;
    for (const Content& page : contents) {
      packed.emplace_back(page.number, Deflate(page.letters.WriteInto(page.instructions)));
    }
    return packed;
  });
  packing_.push_back(task->get_future());
  packers_.start([task] { (*task)(); });
}

void PdfDocument::Engine::FinishPacking(size_t left) {
  for (; packing_.size() > left; packing_.pop_front()) {
    // Waits for the oldest packet and writes it here, on the calling thread, because offsets_ and
    // the file have no lock.
    for (const auto& [number, bytes] : packing_.front().get()) PutPacked("/Filter/FlateDecode", bytes, number);
  }
}

void PdfDocument::Engine::updateState(const QPaintEngineState& state) {
  const DirtyFlags dirty = state.state();
  if (dirty & DirtyTransform) transform_ = state.transform();
  if (dirty & DirtyPen) pen_ = state.pen();
  if (dirty & DirtyBrush) brush_ = state.brush();
  if (dirty & DirtyOpacity) opacity_ = state.opacity();
  if (dirty & DirtyClipEnabled) {
    // Switching clipping on does nothing as long as no path has been given.
    clips_ = state.isClipEnabled() && !clip_.isEmpty();
    clipStale_ = true;
  }
  if (!(dirty & (DirtyClipPath | DirtyClipRegion))) return;
  QPainterPath area;
  if (dirty & DirtyClipPath) {
    // Mapped right away with the transform of this moment, so that later changes of the transform
    // don't move the clip.
    area = state.transform().map(state.clipPath());
  } else {
    for (const QRect& rect : state.clipRegion()) area.addRect(rect);
    area = state.transform().map(area);
  }
  if (state.clipOperation() == Qt::NoClip) {
    clips_ = false;
  } else {
    // Intersecting needs a clip in force; without one, the new area simply takes over. Two areas
    // that don't meet leave an empty path with clips_ still true, and then nothing shows.
    clip_ = state.clipOperation() == Qt::IntersectClip && clips_ ? clip_.intersected(area) : area;
    clips_ = true;
  }
  clipStale_ = true;
}

// Text and JPEG files come past the painter and pass false, so that only area_ limits them.
void PdfDocument::Engine::UseClip(bool painted) {
  painted = painted && clips_;
  if (!clipStale_ && painted == paintedClipShown_) return;
  clipStale_ = false;
  paintedClipShown_ = painted;
  // A clip in PDF can only shrink. To change it, the state from before it is brought back, which
  // also undoes the colours set since, so they have to be written again.
  if (clipShown_) {
    content_ += "Q\n";
    fill_.reset();
    stroke_.reset();
    shownOpacity_ = 100;
  }
  clipShown_ = !area_.isEmpty() || painted;
  if (clipShown_) content_ += "q\n";
  const auto clip = [this](const QPainterPath& path) {
    // The clip operator needs a path: a rectangle without size lets nothing through, as an empty
    // clip should.
    if (path.isEmpty()) content_ += "0 0 0 0 re\n";
    Add(content_, path);
    // "n" ends the path without painting it; it serves as a clip only.
    content_ += path.fillRule() == Qt::WindingFill ? "W n\n" : "W* n\n";
  };
  if (!area_.isEmpty()) clip(area_);
  if (painted) clip(clip_);
}

void PdfDocument::Engine::UseColor(QRgb color, bool stroke) {
  std::optional<QRgb>& shown = stroke ? stroke_ : fill_;
  // Opacity is set separately, so colours that differ only in alpha count as the same.
  color |= 0xFF000000;
  if (shown == color) return;
  shown = color;
  // Greys take one number instead of three, which keeps pages with black text short.
  if (qRed(color) == qGreen(color) && qGreen(color) == qBlue(color)) {
    Add(content_, qRed(color) / 255.0);
    content_ += stroke ? "G\n" : "g\n";
    return;
  }
  for (int channel : {qRed(color), qGreen(color), qBlue(color)}) Add(content_, channel / 255.0);
  content_ += stroke ? "RG\n" : "rg\n";
}

void PdfDocument::Engine::UseOpacity(double opacity) {
  // Whole percents keep the number of states in the file at 101 or fewer: 0.456 becomes 46 and is
  // called /G46. Finish defines each name listed here.
  const int percent = static_cast<int>(std::lround(std::clamp(opacity, 0.0, 1.0) * 100));
  if (percent == shownOpacity_) return;
  shownOpacity_ = percent;
  if (std::find(opacities_.begin(), opacities_.end(), percent) == opacities_.end()) opacities_.push_back(percent);
  content_ += "/G" + QByteArray::number(percent) + " gs\n";
}

// Fills first and strokes on top, each with its own colour and opacity.
void PdfDocument::Engine::drawPath(const QPainterPath& path) {
  UseClip(true);
  const QPainterPath shape = transform_.map(path);
  if (brush_.style() != Qt::NoBrush) {
    UseOpacity(opacity_ * brush_.color().alphaF());
    UseColor(brush_.color().rgb(), false);
    Add(content_, shape);
    content_ += path.fillRule() == Qt::WindingFill ? "f\n" : "f*\n";
  }
  if (pen_.style() == Qt::NoPen) return;
  // The path is already transformed, so the pen must be scaled to match: width 2 under a threefold
  // scale has a determinant of 9 and becomes 6. With uneven scales it is their geometric mean.
  // Cosmetic pens keep their width.
  const double scale = pen_.isCosmetic() ? 1 : std::sqrt(std::abs(transform_.determinant()));
  // At least one unit of the device, also for pens of width 0.
  const double width = std::max(1.0, pen_.widthF() * scale);
  UseOpacity(opacity_ * pen_.color().alphaF());
  UseColor(pen_.color().rgb(), true);
  Add(content_, width);
  content_ += "w ";
  const Qt::PenCapStyle cap = pen_.capStyle();
  content_ += cap == Qt::FlatCap ? "0 J " : cap == Qt::RoundCap ? "1 J " : "2 J ";
  const Qt::PenJoinStyle join = pen_.joinStyle();
  content_ += join == Qt::RoundJoin ? "1 j [" : join == Qt::BevelJoin ? "2 j [" : "0 j [";
  if (pen_.style() != Qt::SolidLine) {
    // Qt measures dashes in widths of the pen, PDF in units: a dash of 4 with a width of 6 is 24
    // long. A solid line leaves the list empty, which also ends the dashes of an earlier pen.
    for (double length : pen_.dashPattern()) Add(content_, length * width);
  }
  content_ += "] ";
  Add(content_, pen_.style() == Qt::SolidLine ? 0 : pen_.dashOffset() * width);
  content_ += "d\n";
  Add(content_, shape);
  content_ += "S\n";
}

void PdfDocument::Engine::drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) {
  QPainterPath path;
  if (count == 0) return;
  path.moveTo(points[0]);
  for (int i = 1; i < count; ++i) path.lineTo(points[i]);
  if (mode != PolylineMode) path.closeSubpath();
  path.setFillRule(mode == WindingMode ? Qt::WindingFill : Qt::OddEvenFill);
  const QBrush brush = brush_;
  // An open line has no inside, but drawPath would fill it with the current brush. That is why the
  // brush is taken away for the call and put back after it.
  if (mode == PolylineMode) brush_ = Qt::NoBrush;
  drawPath(path);
  brush_ = brush;
}

void PdfDocument::Engine::drawImage(const QRectF& target, const QImage& image, const QRectF& source,
                                    Qt::ImageConversionFlags) {
  if (target.isEmpty() || image.isNull()) return;
  const bool whole = source == QRectF(image.rect());
  // Takes the unit square to the target on the page, the form in which DrawPicture wants it.
  const QTransform place = QTransform(target.width(), 0, 0, target.height(), target.left(), target.top()) * transform_;
  UseClip(true);
  UseOpacity(opacity_);
  // A part is cut out along whole pixels, rounded outwards; the whole image needs no copy.
  DrawPicture(place, pictures_.Use(whole ? image : image.copy(source.toAlignedRect()), InchesOf(place)));
}

// Here place leads straight to device units, and the painter's transform and opacity are not
// applied. A file that can't be used is turned away before anything is written to the page.
bool PdfDocument::Engine::DrawJpeg(const QTransform& place, const QByteArray& file) {
  const QByteArray picture = pictures_.UseJpeg(file, InchesOf(place));
  if (picture.isEmpty()) return false;
  UseClip(false);
  UseOpacity(1);
  DrawPicture(place, picture);
  return true;
}

void PdfDocument::Engine::DrawPicture(const QTransform& place, const QByteArray& name) {
  content_ += "q ";
  // PDF puts a picture's top edge at y = 1, while place expects it at 0, so y becomes 1 - y. The
  // surrounding "q" and "Q" keep the matrix from reaching what follows.
  Add(content_, QTransform(1, 0, 0, -1, 0, 1) * place);  // a picture stands upright in the unit square
  content_ += "cm " + name + " Do Q\n";
}

// False means that the font can't be embedded and nothing was written, so the caller has to paint
// the shapes.
bool PdfDocument::Engine::DrawGlyphs(const Face& face, double em, bool embolden, const QTransform& place, QRgb color,
                                     std::span<const Glyph> glyphs) {
  // Fonts are told apart by the address of their face, which must therefore stay valid until
  // Finish has read it.
  auto found = std::ranges::find_if(fonts_, [&](const auto& used) { return &used.second.face == &face; });
  if (found == fonts_.end()) {
    PdfFont font(face);
    // The position in the list, counted from 1. Fonts that can't be embedded use up a place too,
    // so the names may have gaps.
    const int number = font.CanEmbed() ? static_cast<int>(fonts_.size()) + 1 : 0;
    fonts_.emplace_back(number, std::move(font));
    found = std::prev(fonts_.end());
  }
  auto& [number, font] = *found;
  if (!number) return false;
  if (glyphs.empty()) return true;
  UseClip(false);
  UseOpacity(1);
  UseColor(color, false);
  // Emboldened letters are also stroked, and the outline needs the same colour.
  if (embolden) UseColor(color, true);

  // Letters stand upright in the font, and downwards on the page.
  const double start = glyphs[0].x;
  // The size marks the spot where the letters will be inserted. It has to be taken after the clip,
  // opacity and colour are written, or the letters would come before them.
  letters_.StartRun({content_.size(), number, em, embolden, QTransform(1, 0, 0, -1, start, 0) * place});
  for (const Glyph& glyph : glyphs) {
    const double width = font.Use(glyph.index, glyph.code);
    // Two characters may share a glyph, but the font's table names one. The other is noted with
    // the letter itself; a code of 0 says nothing.
    const bool saysAnother = glyph.code && !font.Says(glyph.index, glyph.code);
    letters_.Add({static_cast<float>(glyph.x - start), static_cast<float>(width), glyph.index,
                  saysAnother ? glyph.code : char32_t{0}});
  }
  return true;
}

// Writes one invisible "x" for each glyph, marked with the character it stands for and stretched
// to the glyph's width, so that a selection covers what is painted.
void PdfDocument::Engine::AddHiddenText(double em, const QTransform& place, std::span<const Glyph> glyphs, double end) {
  constexpr double letterWidth = 0.5;  // of the x that stands for each, in ems
  hiddenText_ = true;
  UseClip(false);
  content_ += "BT /FH ";
  Add(content_, em);
  content_ += "Tf 3 Tr ";
  for (size_t i = 0; i < glyphs.size(); ++i) {
    // Reaches to the next glyph, or to end for the last one.
    const double width = (i + 1 < glyphs.size() ? glyphs[i + 1].x : end) - glyphs[i].x;
    if (!glyphs[i].code || width <= 0) continue;
    // Percent of the natural width: with an em of 10 an "x" is 5 wide, so a glyph of 8 gets 160.
    Add(content_, 100 * width / (letterWidth * em));
    content_ += "Tz ";
    Add(content_, QTransform(1, 0, 0, -1, glyphs[i].x, 0) * place);
    content_ += "Tm " + SaysInstead(glyphs[i].code) + "(x)Tj EMC ";
  }
  // Rendering mode and stretch outlive ET and would otherwise hide or distort the letters that
  // follow.
  content_ += "0 Tr 100 Tz ET\n";
}

// To be called once. The order matters: fonts are written after the last page, when all their
// glyphs are known, then the resources that name them, and last the table, when every offset is
// set.
bool PdfDocument::Engine::Finish() {
  EndPage();
  StartPacking();
  FinishPacking(0);
  QByteArray resources = "<</Font<<";
  for (auto& [number, font] : fonts_) {
    // Passes over fonts that can't be embedded and those of which no glyph was used.
    if (!number || font.glyphs.empty()) continue;
    const Face& face = font.face;
    const QByteArray name = font.Name();
    const int file = PutStream(font.postscript ? "/Subtype/CIDFontType0C" : "", font.File());
    const FT_Face measures = face.File();
    // Font measures in PDF are thousandths of the em: 1024 of 2048 units become 500.
    const auto thousandths = [&](int units) { return ' ' + QByteArray::number(units * 1000 / face.unitsPerEm); };
    const int descriptor = PutObject(
        "<</Type/FontDescriptor/FontName/" + name + "/Flags " + (face.symbol ? "4" : "32") + "/FontBBox[" +
        thousandths(static_cast<int>(measures->bbox.xMin)) + thousandths(static_cast<int>(measures->bbox.yMin)) +
        thousandths(static_cast<int>(measures->bbox.xMax)) + thousandths(static_cast<int>(measures->bbox.yMax)) +
        "]/ItalicAngle " + (face.italic ? "-12" : "0") + "/Ascent" + thousandths(face.macAscent) + "/Descent" +
        thousandths(-face.macDescent) + "/CapHeight" + thousandths(face.macAscent * 3 / 4) + "/StemV 80" +
        (font.postscript ? "/FontFile3 " : "/FontFile2 ") + QByteArray::number(file) + " 0 R>>");
    // The codes in the text are glyph numbers, two bytes each. The identity mappings here and in
    // the encoding below pass them on to the font unchanged.
    const int descendant =
        PutObject(QByteArray("<</Type/Font/Subtype") +
                  (font.postscript ? "/CIDFontType0" : "/CIDFontType2/CIDToGIDMap/Identity") + "/BaseFont/" + name +
                  "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor " +
                  QByteArray::number(descriptor) + " 0 R/W" + font.Widths() + ">>");
    // Leads from glyph numbers back to characters, for searching and copying.
    const int characters = PutStream("", font.Characters());
    const int object =
        PutObject("<</Type/Font/Subtype/Type0/BaseFont/" + name + "/Encoding/Identity-H/DescendantFonts[" +
                  QByteArray::number(descendant) + " 0 R]/ToUnicode " + QByteArray::number(characters) + " 0 R>>");
    resources += "/F" + QByteArray::number(number) + ' ' + QByteArray::number(object) + " 0 R";
  }
  if (hiddenText_) {
    // Its only letter draws nothing, but has a size: some readers don't find text without. A font that isn't in the
    // file would keep printers from taking it.
    const int letter = PutStream("", "500 0 0 -200 500 900 d1");
    // Code 120 is the "x" that AddHiddenText writes. Its width of 500 thousandths must agree with
    // letterWidth there.
    const int object = PutObject(
        "<</Type/Font/Subtype/Type3/FontBBox[0 -200 500 900]/FontMatrix[.001 0 0 .001 0 0]/FirstChar 120/LastChar 120"
        "/Widths[500]/Encoding<</Type/Encoding/Differences[120/x]>>/Resources<<>>/CharProcs<</x " +
        QByteArray::number(letter) + " 0 R>>>>");
    resources += "/FH " + QByteArray::number(object) + " 0 R";
  }
  resources += ">>/XObject<<" + pictures_.Finish() + ">>/ExtGState<<";
  if (std::find(opacities_.begin(), opacities_.end(), 100) == opacities_.end()) opacities_.push_back(100);
  for (int percent : opacities_) {
    // "ca" applies to filling and "CA" to stroking; 46 percent becomes 0.46 for both.
    const QByteArray value = QByteArray::number(percent / 100.0);
    resources += "/G" + QByteArray::number(percent) + "<</ca " + value + "/CA " + value + ">>";
  }
  PutObject(resources + ">>>>", resources_);

  QByteArray pages = "<</Type/Pages/Count " + QByteArray::number(static_cast<int>(pageList_.size())) + "/Kids[";
  for (int page : pageList_) pages += QByteArray::number(page) + " 0 R ";
  PutObject(pages + "]>>", pages_);
  const int catalog = PutObject("<</Type/Catalog/Pages " + QByteArray::number(pages_) + " 0 R>>");
  const int info = PutObject("<</Title" + PdfText(title_) + "/Creator(Veltrano)/Producer(Veltrano)/CreationDate(D:" +
                             QDateTime::currentDateTimeUtc().toString("yyyyMMddhhmmss").toLatin1() + "Z)>>");

  // Where the table begins; readers start at the end of the file and look for this number.
  const qint64 list = written_;
  // One more than there are objects, because entry 0 is reserved for the head of the free list.
  const QByteArray count = QByteArray::number(static_cast<int>(offsets_.size()) + 1);
  QByteArray end = "xref\n0 " + count + "\n0000000000 65535 f \n";
  // Each entry must be exactly 20 bytes long, which is why offsets are padded to 10 digits and a
  // blank stands before the line's end.
  for (qint64 offset : offsets_) end += QByteArray::number(offset).rightJustified(10, '0') + " 00000 n \n";
  Put(end + "trailer\n<</Size " + count + "/Root " + QByteArray::number(catalog) + " 0 R/Info " +
      QByteArray::number(info) + " 0 R>>\nstartxref\n" + QByteArray::number(list) + "\n%%EOF\n");
  return good_;
}

// --- The device

PdfDocument::PdfDocument(QIODevice& file, const QString& title) : engine_(std::make_unique<Engine>(file, title)) {}
PdfDocument::~PdfDocument() = default;
void PdfDocument::SetClip(const QRegion& region) { engine_->SetClip(region); }
void PdfDocument::StartPage(QSizeF millimetres) { engine_->StartPage(millimetres); }
bool PdfDocument::Finish() { return engine_->Finish(); }
QPaintEngine* PdfDocument::paintEngine() const { return engine_.get(); }

bool PdfDocument::DrawGlyphs(const Face& face, double em, bool embolden, const QTransform& place, QRgb color,
                             std::span<const Glyph> glyphs) {
  return engine_->DrawGlyphs(face, em, embolden, place, color, glyphs);
}

void PdfDocument::AddHiddenText(double em, const QTransform& place, std::span<const Glyph> glyphs, double end) {
  engine_->AddHiddenText(em, place, glyphs, end);
}

bool PdfDocument::DrawJpeg(const QTransform& place, const QByteArray& file) { return engine_->DrawJpeg(place, file); }

// Describes the whole sheet, margins included. The size is kept in points, so 72 of them are
// PerInch units or 25.4 millimetres.
int PdfDocument::metric(PaintDeviceMetric metric) const {
  const QSizeF size = engine_->PageSize();
  switch (metric) {
    case PdmWidth:
      return static_cast<int>(size.width() * PerInch / 72);
    case PdmHeight:
      return static_cast<int>(size.height() * PerInch / 72);
    case PdmWidthMM:
      return static_cast<int>(size.width() * 25.4 / 72);
    case PdmHeightMM:
      return static_cast<int>(size.height() * 25.4 / 72);
    case PdmDpiX:
    case PdmDpiY:
    case PdmPhysicalDpiX:
    case PdmPhysicalDpiY:
      return PerInch;
    case PdmDepth:
      return 24;
    case PdmNumColors:
      return INT_MAX;
    case PdmDevicePixelRatio:
      return 1;
    default:
      return QPaintDevice::metric(metric);
  }
}
