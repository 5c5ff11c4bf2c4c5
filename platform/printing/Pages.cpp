// A device context whose drawing goes onto pages: of a PDF file, or of a job for a printer, which is a PDF too.
#include <QFileInfo>
#include <QPainter>
#include <QSaveFile>
#include <QStandardPaths>
#include <QTemporaryFile>

#include "platform/gdi/Glyphs.h"
#include "platform/gdi/Raster.h"
#include "platform/printing/PdfDocument.h"
#include "platform/printing/Printers.h"
#include "platform/printing/Spooler.h"
#include "platform/user/Application.h"

// Lets a program print through GDI calls by turning a context's drawing into PDF. CreateDCW gives
// the context a Pages object as its output, StartDocW opens a file, and the first StartPage
// creates the PDF writer and its painter. Drawing passes through Ready, which brings offset and
// clip up to date and drops what comes outside a page. EndDoc completes the file, which then takes
// its name or goes to the printer as one or more jobs. This function, where set, chooses the path
// for printers that ask for a file.
std::u16string (*ChoosePdfFile)(std::u16string_view title) = nullptr;

namespace {

constexpr int perInch = PdfDocument::PerInch;

// 25.4 millimetres give exactly perInch dots; anything else is rounded to the nearest one.
int Dots(double millimetres) { return static_cast<int>(std::lround(millimetres * perInch / 25.4)); }

class Pages : public Output {
 public:
  Pages(const Printer& printer, const DEVMODEW& mode) : printer_(printer) { SetMode(mode); }
  ~Pages() override { Abort(); }

  const Printer& GetPrinter() const { return printer_; }
  // The sheet is derived from the mode, so the two must change together. The writer learns of a
  // new size at the next StartPage.
  void SetMode(const DEVMODEW& mode) {
    mode_ = mode;
    sheet_ = printer_.SheetFor(mode);
  }

  bool StartDocument(const DOCINFOW& info);
  bool StartPage();
  // Only closes the page for drawing. Its contents are completed by the writer when the next page
  // starts or the file is finished.
  bool EndPage() { return std::exchange(inPage_, false); }
  bool EndDocument();
  void Abort();

  int Caps(int index) const override;
  QRect Bounds() const override { return QRect(0, 0, Caps(HORZRES), Caps(VERTRES)); }
  void DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) override;
  void FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) override;
  void DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) override;
  bool DrawJpeg(HDC dc, const QTransform& place, const QByteArray& file);
  void DrawRun(HDC dc, const TextRun& run) override;
  void Paint(HDC dc, const std::function<void(QPainter&)>& draw) override;

 private:
  std::u16string FileFor(const DOCINFOW& info) const;
  bool OpenFile(const std::u16string& path);
  bool FinishFile();
  bool Ready(HDC dc);  // inside a page, with the painter clipped as the context is

  Printer printer_;
  DEVMODEW mode_;
  Sheet sheet_;
  std::u16string name_, title_;
  std::unique_ptr<QFileDevice> file_;
  std::unique_ptr<PdfDocument> writer_;
  std::vector<SpoolJob> jobs_;  // the last one is being written
  // Keeps the finished temporary files alive until their jobs are sent: a QTemporaryFile deletes
  // its file when it is destroyed.
  std::vector<std::unique_ptr<QFileDevice>> jobFiles_;
  bool keepOrder_ = false;
  QPainter painter_;
  bool inPage_ = false;
  // What the writer was last told, or nothing at the start of a page, which makes Ready tell it
  // again.
  std::optional<QRegion> clip_;
  std::vector<PdfDocument::Glyph> glyphs_;
};

// HORZRES and VERTRES cover the area inside the margins, the PHYSICAL values the whole sheet. A
// sheet 210 mm wide with margins of 5 mm has a HORZSIZE of 200 and an offset of 5 mm in dots.
int Pages::Caps(int index) const {
  const QMarginsF& margins = sheet_.margins;
  double width = sheet_.size.width() - margins.left() - margins.right();
  double height = sheet_.size.height() - margins.top() - margins.bottom();
  switch (index) {
    case LOGPIXELSX:
    case LOGPIXELSY:
      return perInch;
    case PHYSICALWIDTH:
      return Dots(sheet_.size.width());
    case PHYSICALHEIGHT:
      return Dots(sheet_.size.height());
    case PHYSICALOFFSETX:
      return Dots(margins.left());
    case PHYSICALOFFSETY:
      return Dots(margins.top());
    case HORZRES:
      return Dots(width);
    case VERTRES:
      return Dots(height);
    case HORZSIZE:
      return static_cast<int>(std::lround(width));
    case VERTSIZE:
      return static_cast<int>(std::lround(height));
    case TECHNOLOGY:
      return DT_RASPRINTER;
    case BITSPIXEL:
      return 24;
    case PLANES:
      return 1;
    case NUMCOLORS:
      // The usual answer of a device with more than 8 bits per pixel.
      return -1;
    default:
      return 0;
  }
}

// Empty for a job that goes to a printer.
std::u16string Pages::FileFor(const DOCINFOW& info) const {
  // An output named by the caller wins over whatever kind of printer this is.
  if (info.lpszOutput) return info.lpszOutput;
  // A printer of the kind NamedFile has the path of its file as its name.
  if (printer_.kind != Printer::AskedFile) return printer_.kind == Printer::NamedFile ? printer_.name : u"";
  if (ChoosePdfFile) return ChoosePdfFile(name_);
  // The file goes to the user's documents, over nothing that is there.
  QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
  // Document names are often paths: of "/home/me/a.txt" only "a.txt" is left, which gives
  // "a.txt.pdf".
  QString name = QFileInfo(QString::fromStdU16String(name_)).fileName();
  if (name.isEmpty()) name = "Document";
  QString file = folder + '/' + name + ".pdf";
  // Counts from 2, until a name is free: "a.pdf", then "a (2).pdf", then "a (3).pdf".
  for (int number = 2; QFileInfo::exists(file); ++number)
    file = QString("%1/%2 (%3).pdf").arg(folder, name).arg(number);
  return file.toStdU16String();
}

bool Pages::StartDocument(const DOCINFOW& info) {
  // An open file stands for a running document, and there is one at a time in a context.
  if (file_) return false;
  name_ = info.lpszDocName ? info.lpszDocName : u"";
  title_ = info.lpszTitle && *info.lpszTitle ? info.lpszTitle : name_;
  std::u16string path = FileFor(info);
  // Only here does an empty path mean that the user cancelled. For a real printer it asks OpenFile
  // for a temporary file.
  if (path.empty() && printer_.kind == Printer::AskedFile) return false;  // given up
  keepOrder_ = info.fwType & DI_KEEP_ORDER;
  return OpenFile(path);
}

// A file only takes its name, or the place of an older one, when it is complete.
bool Pages::OpenFile(const std::u16string& path) {
  if (path.empty()) {
    auto file = std::make_unique<QTemporaryFile>();
    if (file->open()) file_ = std::move(file);
  } else {
    auto file = std::make_unique<QSaveFile>(QString::fromStdU16String(path));
    if (file->open(QIODevice::WriteOnly)) file_ = std::move(file);
  }
  return file_ != nullptr;
}

bool Pages::StartPage() {
  if (!file_ || inPage_) return false;
  const auto paperOf = [](const DEVMODEW& mode) { return std::pair(mode.dmPaperWidth, mode.dmPaperLength); };
  // A job has one paper size, so a page of another size ends the job and begins a new file: two A4
  // pages followed by an A3 page become two jobs. Documents that go to a named file have no jobs
  // and mix sizes freely.
  if (!jobs_.empty() && paperOf(jobs_.back().mode) != paperOf(mode_) && !(FinishFile() && OpenFile({}))) return false;
  // Created with the first page rather than with the document, so a missing writer tells
  // EndDocument that there were no pages.
  if (!writer_) {
    if (dynamic_cast<QTemporaryFile*>(file_.get())) {
      // Only a temporary file is meant for the printer. The job notes the mode as it is at its
      // first page.
      jobs_.push_back({printer_.name, name_, file_->fileName().toStdString(), mode_, keepOrder_});
    }
    writer_ = std::make_unique<PdfDocument>(*file_, QString::fromStdU16String(title_));
    if (!painter_.begin(writer_.get())) return false;
  }
  writer_->StartPage(sheet_.size);
  clip_.reset();
  return inPage_ = true;
}

// Needs a writer. For a printer's job it leaves file_ empty, ready for OpenFile; a named file
// stays in file_ until Abort lets go of it.
bool Pages::FinishFile() {
  // The painter has to end while the device it paints on still exists.
  painter_.end();
  const bool written = std::exchange(writer_, nullptr)->Finish();  // else the disk is full: the older file stays
  if (auto* saved = dynamic_cast<QSaveFile*>(file_.get())) return written && saved->commit();
  // The spooler gets the file by its name, so everything must have left the buffer by then. The
  // file is kept even if writing failed, and the result tells of the failure.
  return jobFiles_.emplace_back(std::move(file_))->flush() && written;
}

bool Pages::EndDocument() {
  if (!file_) return false;
  // A document without any page leaves nothing.
  const bool done = !writer_ || (FinishFile() && std::ranges::all_of(jobs_, SendToPrinter));
  Abort();
  return done;
}

// Also the cleanup after success, and harmless when nothing is open. The order matters: the
// painter uses the writer, and the writer uses the file.
void Pages::Abort() {
  if (painter_.isActive()) painter_.end();
  writer_.reset();
  file_.reset();  // without a commit nothing is left of it
  jobs_.clear();
  jobFiles_.clear();
  inPage_ = false;
}

bool Pages::Ready(HDC dc) {
  const QRegion& visible = dc->Visible();
  if (!inPage_ || visible.isEmpty()) return false;
  // Many calls in a row share the same region, so painter and writer are only touched when it
  // changes.
  if (clip_ != visible) {
    clip_ = visible;
    // Without the reset the offset would be added again with every new region.
    painter_.resetTransform();
    // The context counts from the corner of the printable area, the writer from the corner of the
    // paper.
    painter_.translate(Caps(PHYSICALOFFSETX), Caps(PHYSICALOFFSETY));
    const QPoint origin(Caps(PHYSICALOFFSETX), Caps(PHYSICALOFFSETY));
    // The writer takes an empty region for no clip at all, which saves the instructions when
    // everything printable is visible. A region that is really empty was turned away above.
    writer_->SetClip(visible == QRegion(Bounds()) ? QRegion() : visible.translated(origin));
  }
  return true;
}

// Saving and restoring keeps the offset set by Ready in place, which the next call relies on if
// the region is unchanged.
void Pages::Paint(HDC dc, const std::function<void(QPainter&)>& draw) {
  if (!Ready(dc)) return;
  painter_.save();
  draw(painter_);
  painter_.restore();
}

void Pages::DrawPath(HDC dc, const QPainterPath& path, const Brush* fill, const Pen* outline) {
  Paint(dc, [&](QPainter& painter) { PaintPath(painter, dc, path, fill, outline, true); });
}

void Pages::FillArea(HDC dc, const QRect& area, const Brush& brush, DWORD operation) {
  // Paper can't be read: what would turn its white pixels over makes them black.
  constexpr DWORD keep = 0xAA, white = 0xFF, pattern = 0xF0;
  // The third byte of a raster operation is its truth table: PATCOPY, 0x00F00021, gives 0xF0 and
  // uses the brush, while DSTINVERT, 0x00550009, gives 0x55 and becomes black.
  DWORD table = operation >> 16 & 0xFF;
  if (table == keep || !Ready(dc)) return;
  Brush ink;
  ink.color = table == white ? 0xFFFFFF : 0;
  QPainterPath path;
  path.addRect(area);
  FillPath(painter_, dc, path, table == pattern ? brush : ink);
}

// The transform takes the unit square to where the picture belongs. Operations other than the one
// that keeps the page are all drawn as a plain copy.
void Pages::DrawPicture(HDC dc, const QTransform& place, const Picture& picture, DWORD operation) {
  constexpr DWORD keep = 0xAA;
  if ((operation >> 16 & 0xFF) == keep) return;
  Paint(dc, [&](QPainter& painter) {
    painter.setTransform(place, true);
    painter.drawImage(QRectF(0, 0, 1, 1), picture.image, picture.area);
  });
}

// True also when there is nothing to draw; false only if the writer can't take the file. The
// painter is bypassed, so its offset is multiplied in by hand, after Ready has set it.
bool Pages::DrawJpeg(HDC dc, const QTransform& place, const QByteArray& file) {
  return !Ready(dc) || writer_->DrawJpeg(place * painter_.transform(), file);
}

// Characters that are pictures, as fine as their fonts have them.
void DrawColors(QPainter& painter, const PlacedGlyph& placed) {
  const FontLook& look = *placed.look;
  // Pixels of the font's first stored size per logical unit; y_ppem counts in 64ths. With 109
  // pixels to the em and an em of 10 it is 10.9, and a picture 109 pixels wide is drawn 10 units
  // wide.
  double finer = look.face->File()->available_sizes[0].y_ppem / 64.0 / look.em;
  const GlyphPicture& glyph = GlyphsFor(look, {finer, 0, 0, finer}).Picture(placed.glyph, 0);
  if (glyph.kind != GlyphPicture::Colors || !glyph.width) return;
  // This image only borrows the glyph's bytes, so a copy that owns its pixels is handed to the
  // painter.
  QImage image(glyph.bytes.data(), glyph.width, glyph.height, glyph.width * 4, QImage::Format_ARGB32_Premultiplied);
  painter.drawImage(
      QRectF(placed.x + glyph.left / finer, -glyph.top / finer, glyph.width / finer, glyph.height / finer),
      image.copy());
}

// What a reader finds and copies: of blanks and hyphens that look alike, the usual one.
char32_t ReadableCode(char32_t code) {
  // A code of 0, for a glyph without a character of its own, passes through unchanged.
  return code == 0xA0 ? ' ' : code == 0xAD || code == 0x2010 || code == 0x2011 ? '-' : code;
}

// Splits the run into stretches of one look and one height above the line. Each is written as text
// if its font can be embedded; otherwise its shapes are painted, with invisible text over them so
// that it can still be searched.
void Pages::DrawRun(HDC dc, const TextRun& run) {
  TrimGlyphs();
  if (!Ready(dc)) return;
  const QColor color(GetRValue(run.color), GetGValue(run.color), GetBValue(run.color));
  // One unit is a logical one, along the line of text.
  const TextSpace& space = run.space;
  const QTransform line =
      QTransform(space.xx, space.xy, space.yx, space.yy, run.origin.x(), run.origin.y()) * painter_.transform();
  for (size_t first = 0, next; first < run.glyphs.size(); first = next) {
    const FontLook& look = *run.glyphs[first].look;
    const float rise = run.glyphs[first].rise;
    next = first + 1;
    while (next < run.glyphs.size() && run.glyphs[next].look == &look && run.glyphs[next].rise == rise) ++next;
    if (!look.face->File()) continue;
    const std::span glyphs = std::span(run.glyphs).subspan(first, next - first);
    glyphs_.clear();
    // place stretches the letters again, so positions are divided first: with a stretch of 1.5, x
    // = 30 is passed as 20.
    for (const PlacedGlyph& placed : glyphs)
      glyphs_.push_back({placed.glyph, placed.x / look.stretch, ReadableCode(placed.code)});
    // A slanted face leans over by a fifth of its height.
    const QTransform place = QTransform(look.stretch, 0, look.slant ? -0.21 : 0, 1, 0, -rise) * line;
    if (writer_->DrawGlyphs(*look.face, look.em, look.embolden, place, color.rgb(), glyphs_)) continue;
    Paint(dc, [&](QPainter& painter) {
      // Replaces the painter's transform instead of adding to it, because line already contains
      // the page's offset.
      painter.setTransform(line);
      for (const PlacedGlyph& placed : glyphs) {
        if (FT_IS_SCALABLE(look.face->File())) {
          painter.fillPath(OutlineOf(look, {}, placed.glyph).translated(placed.x, -placed.rise), color);
        } else {
          DrawColors(painter, placed);
        }
      }
    });
    // The last letter reaches to the start of the next stretch, or to the end of the run if there
    // is none.
    const double end = next < run.glyphs.size() ? run.glyphs[next].x : run.width;
    writer_->AddHiddenText(look.em, place, glyphs_, end / look.stretch);
  }
}

// Null for a null context and for one that draws elsewhere, so the functions below can be called
// with either.
Pages* PagesOf(HDC dc) { return dc ? dynamic_cast<Pages*>(dc->output.get()) : nullptr; }

int Result(bool done) { return done ? 1 : SP_ERROR; }

}  // namespace

// Null if no device is named or no printer has that name. Without a mode the printer's defaults
// apply.
HDC CreateDCW(const WCHAR*, const WCHAR* device, const WCHAR*, const DEVMODEW* mode) {
  std::optional<Printer> printer = device ? Printer::Find(device) : std::nullopt;
  if (!printer) return nullptr;
  Application();
  return NewContext(std::make_unique<Pages>(*printer, mode ? printer->Merged(*mode) : printer->Defaults()));
}

HDC ResetDCW(HDC dc, const DEVMODEW* mode) {
  Pages* pages = PagesOf(dc);
  if (!pages || !mode) return nullptr;
  pages->SetMode(pages->GetPrinter().Merged(*mode));
  // The printable area follows from the sheet, so what is visible has to be worked out anew.
  dc->ClipChanged();
  return dc;
}

int StartDocW(HDC dc, const DOCINFOW* info) { return Result(PagesOf(dc) && info && PagesOf(dc)->StartDocument(*info)); }
int StartPage(HDC dc) { return Result(PagesOf(dc) && PagesOf(dc)->StartPage()); }
int EndPage(HDC dc) { return Result(PagesOf(dc) && PagesOf(dc)->EndPage()); }
int EndDoc(HDC dc) { return Result(PagesOf(dc) && PagesOf(dc)->EndDocument()); }
int AbortDoc(HDC dc) {
  if (PagesOf(dc)) PagesOf(dc)->Abort();
  return Result(PagesOf(dc));
}

// A quarter turn anticlockwise about the point that lands on (x, y), applied before the existing
// device transform: (10, 0) goes to (x, y - 10), and (0, 10) to (x + 10, y). The context must not
// be null.
void TurnDrawing(HDC dc, int x, int y) {
  dc->device = QTransform(0, -1, 1, 0, x, y) * dc->device;
  dc->MappingChanged();
}

// False if the context doesn't print or the file can't be embedded, so the caller knows that
// nothing was drawn.
bool PrintJpeg(HDC dc, const RECT& rect, std::string_view file) {
  const QTransform place(rect.right - rect.left, 0, 0, rect.bottom - rect.top, rect.left, rect.top);
  return PagesOf(dc) && PagesOf(dc)->DrawJpeg(dc, place * dc->ToDevice(), QByteArray(file.data(), std::ssize(file)));
}
