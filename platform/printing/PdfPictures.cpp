/*
 * Turns images and JPEG files into the picture streams of a PDF, cut down to the resolution that
 * their place on paper can show. Both ways in look a picture up by the hash of its content and
 * return at once if the stored version suffices; else they make a new one and hand it to Keep.
 * Streams stay in memory until more than 64 MB have gathered or Finish is called, so a larger
 * place can still replace them. Finish comes last: it writes the rest and lists the objects.
 */
#include "platform/printing/PdfPictures.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QImageReader>

#include "platform/printing/PdfSyntax.h"

namespace {

// Points an inch. A third more is left as it is: it would lose more than the file gains.
constexpr double PhotographsPerInch = 300, DrawingsPerInch = 450, Tolerance = 4.0 / 3;

QSize NeededSize(QSize size, QSizeF inches, double perInch) {
  // The axis with fewer points an inch decides, so neither falls below the aim: 3000 x 2000 on 5 x
  // 4 inches has 600 and 500, the latter 1.67 times 300, and becomes 1800 x 1200.
  const double surplus = std::min(size.width() / inches.width(), size.height() / inches.height()) / perInch;
  return surplus <= Tolerance ? size : (QSizeF(size) / surplus).toSize().expandedTo({1, 1});
}

// Photographs and scans, which hardly pack without a loss, may lose a little; drawings and screenshots must not. Some
// strips tell which it is.
bool IsPhotograph(const QImage& image, QImage::Format format) {
  constexpr int strips = 8, rows = 8;
  if (image.width() < 64 || image.height() < strips * rows) return false;
  QByteArray sample;
  for (int strip = 0; strip < strips; ++strip) {
    // Evenly spread, with the last strip on the bottom rows: at a height of 1000 they start at 0,
    // 141, 283 and so on to 992.
    const int top = strip * (image.height() - rows) / (strips - 1);
    const QImage part = image.copy(0, top, image.width(), rows).convertToFormat(format);
    for (int y = 0; y < rows; ++y)
      sample.append(reinterpret_cast<const char*>(part.constScanLine(y)), qsizetype{part.width()} * part.depth() / 8);
  }
  return Deflate(sample).size() > sample.size() / 4;
}

QByteArray Describe(QSize size, bool gray) {
  return QByteArray("/Type/XObject/Subtype/Image/BitsPerComponent 8/ColorSpace/") +
         (gray ? "DeviceGray" : "DeviceRGB") + "/Width " + QByteArray::number(size.width()) + "/Height " +
         QByteArray::number(size.height());
}

QByteArray ToJpeg(const QImage& image) {
  constexpr int Quality = 90;
  QBuffer packed;
  packed.open(QIODevice::WriteOnly);
  image.save(&packed, "JPEG", Quality);
  return packed.data();
}

QByteArray PackedRows(const QImage& image) {
  // QImage pads its rows to 4 bytes, PDF does not: of a row with 5 RGB points only 15 of 16 bytes
  // are taken.
  const qsizetype width = qsizetype{image.width()} * image.depth() / 8;
  QByteArray bytes;
  bytes.reserve(width * image.height());
  for (int y = 0; y < image.height(); ++y) bytes.append(reinterpret_cast<const char*>(image.constScanLine(y)), width);
  return Deflate(bytes);
}

}  // namespace

QByteArray PdfPictures::Use(const QImage& image, QSizeF inches) {
  QCryptographicHash hash(QCryptographicHash::Md5);
  hash.addData(QByteArrayView(image.constBits(), image.sizeInBytes()));
  // The same bytes could be 2 x 8 or 4 x 4 points, so the shape counts too.
  const int layout[] = {image.width(), image.height(), static_cast<int>(image.format())};
  hash.addData(QByteArrayView(reinterpret_cast<const char*>(layout), sizeof layout));
  Picture& picture = pictures_[hash.result()];
  if (IsFineFor(picture, inches)) return picture.name;

  const bool gray = image.allGray();
  const QImage::Format format = gray ? QImage::Format_Grayscale8 : QImage::Format_RGB888;
  const bool photograph = IsPhotograph(image, format);
  const QSize size = NeededSize(image.size(), inches, photograph ? PhotographsPerInch : DrawingsPerInch);
  QImage shown = size == image.size() ? image : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  Stream mask;
  if (shown.hasAlphaChannel()) {
    mask = {Describe(size, true) + "/Filter/FlateDecode", PackedRows(shown.convertToFormat(QImage::Format_Alpha8))};
    shown.convertTo(QImage::Format_ARGB32);  // mixed colours get their full strength back
  }
  // Drops the alpha that the mask has taken over, and leaves 1 or 3 bytes a point, as Describe
  // tells readers.
  shown.convertTo(format);
  const bool mayLose = photograph && mask.bytes.isEmpty();
  Stream colors{Describe(size, gray) + (mayLose ? "/Filter/DCTDecode" : "/Filter/FlateDecode"),
                mayLose ? ToJpeg(shown) : PackedRows(shown)};
  Keep(picture, std::move(colors), std::move(mask), inches, size == image.size());
  return picture.name;
}

QByteArray PdfPictures::UseJpeg(const QByteArray& file, QSizeF inches) {
  Picture& picture = pictures_[QCryptographicHash::hash(file, QCryptographicHash::Md5)];
  if (IsFineFor(picture, inches)) return picture.name;
  QBuffer source;
  source.setData(file);
  QImageReader reader(&source, "jpeg");
  const QSize whole = reader.size();
  // The entry stays in the map without a name, so WriteWaiting passes over it and the next call
  // tries again.
  if (whole.isEmpty()) return {};
  const bool gray = reader.imageFormat() == QImage::Format_Grayscale8;
  QSize size = NeededSize(whole, inches, PhotographsPerInch);
  QByteArray bytes = file;
  if (size != whole) {
    reader.setScaledSize(size);
    const QImage reduced = reader.read();
    if (reduced.isNull()) return {};
    bytes = ToJpeg(reduced);
  }
  // Packing anew can make a small reduction larger than its source. A file that was not reduced
  // comes through here too, unchanged.
  if (bytes.size() >= file.size()) {  // nothing is gained
    bytes = file;
    size = whole;
  }
  Keep(picture, {Describe(size, gray) + "/Filter/DCTDecode", std::move(bytes)}, {}, inches, size == whole);
  return picture.name;
}

bool PdfPictures::IsFineFor(const Picture& picture, QSizeF inches) {
  if (picture.name.isEmpty()) return false;
  return picture.whole || (inches.width() <= picture.largest.width() && inches.height() <= picture.largest.height());
}

void PdfPictures::Keep(Picture& picture, Stream colors, Stream mask, QSizeF inches, bool whole) {
  constexpr qsizetype most = 64 << 20;
  if (picture.name.isEmpty()) picture.name = "/P" + QByteArray::number(++named_);
  // What is replaced no longer waits; if it was written already, its bytes are empty and nothing
  // is taken off.
  waiting_ += colors.bytes.size() + mask.bytes.size() - picture.colors.bytes.size() - picture.mask.bytes.size();
  // The name stays while the object falls back to 0: pages drawn before find the new version under
  // the same name.
  picture = {picture.name, 0, std::move(colors), std::move(mask), inches.expandedTo(picture.largest), whole};
  if (waiting_ > most) WriteWaiting();
}

// They wait for a larger place to come. One that comes later still leaves the smaller picture in the file, unused.
void PdfPictures::WriteWaiting() {
  for (auto& [content, picture] : pictures_) {
    if (picture.object || picture.name.isEmpty()) continue;
    QByteArray& dictionary = picture.colors.dictionary;
    // The mask goes first, for its number is part of the picture's own dictionary.
    if (!picture.mask.bytes.isEmpty())
      dictionary += "/SMask " + QByteArray::number(write_(picture.mask.dictionary, picture.mask.bytes)) + " 0 R";
    picture.object = write_(dictionary, picture.colors.bytes);
    picture.colors = picture.mask = {};
  }
  waiting_ = 0;
}

QByteArray PdfPictures::Finish() {
  WriteWaiting();
  QByteArray names;
  for (const auto& [content, picture] : pictures_) {
    // A slash starts a new name, so the entries need no blank between them: /P1 12 0 R/P2 15 0 R.
    if (picture.object) names += picture.name + ' ' + QByteArray::number(picture.object) + " 0 R";
  }
  return names;
}
