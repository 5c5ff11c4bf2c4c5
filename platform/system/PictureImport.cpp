/*
 * Turns the bytes of a picture into PNG bytes and the size to show it at. An SVG loses its
 * references to outside files first, then gets its markers drawn, and is then rendered larger than
 * it is shown; an AVIF goes through libavif, and the rest through Qt's readers. The result gets a
 * resolution and at most 32 bits a pixel before it is saved. What can't be read gives an empty
 * result.
 */
#include "platform/PictureImport.h"

#include <avif/avif.h>

#include <QBuffer>
#include <QImageReader>
#include <QTransform>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <algorithm>

#include "platform/system/Library.h"
#include "platform/system/SvgMarkers.h"

namespace {

constexpr int DrawingScale = 3, LargestDrawing = 6000;  // pixels
constexpr int MostMegabytes = 1024;                     // of an unpacked picture
constexpr int UsualDotsPerMeter = 3780;                 // 96 to the inch

struct TAvif : TLibrary {
  TAvif() : TLibrary("libavif.so.15") {}
  LIBRARY_FUNCTION(avifDecoderCreate);
  LIBRARY_FUNCTION(avifDecoderDestroy);
  LIBRARY_FUNCTION(avifDecoderSetIOMemory);
  LIBRARY_FUNCTION(avifDecoderParse);
  LIBRARY_FUNCTION(avifDecoderNextImage);
  LIBRARY_FUNCTION(avifRGBImageSetDefaults);
  LIBRARY_FUNCTION(avifImageYUVToRGB);
};

// The plugins for Qt have none for this kind.
QImage ReadAvif(std::string_view bytes) {
  static const TAvif avif;
  if (!avif.IsWhole()) return {};
  avifDecoder* const decoder = avif.avifDecoderCreate();
  decoder->strictFlags = AVIF_STRICT_DISABLED;
  QImage image;
  if (avif.avifDecoderSetIOMemory(decoder, reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()) ==
          AVIF_RESULT_OK &&
      avif.avifDecoderParse(decoder) == AVIF_RESULT_OK && avif.avifDecoderNextImage(decoder) == AVIF_RESULT_OK) {
    const avifImage& read = *decoder->image;
    image = QImage(static_cast<int>(read.width), static_cast<int>(read.height), QImage::Format_RGBA8888);
    avifRGBImage pixels;
    avif.avifRGBImageSetDefaults(&pixels, &read);
    pixels.pixels = image.bits();
    pixels.rowBytes = static_cast<uint32_t>(image.bytesPerLine());
    // Qt gives a null image for a size it can't allocate, so this must be tested before libavif
    // writes pixels.
    if (image.isNull() || avif.avifImageYUVToRGB(&read, &pixels) != AVIF_RESULT_OK) {
      image = {};
    } else if (read.transformFlags & AVIF_TRANSFORM_IROT) {
      // The angle counts quarter turns to the left, while Qt turns to the right: 1 becomes -90
      // degrees.
      image = image.transformed(QTransform().rotate(-90.0 * read.irot.angle));
    }
  }
  avif.avifDecoderDestroy(decoder);
  return image;
}

bool IsAvif(std::string_view bytes) { return bytes.substr(0, 12).ends_with("ftypavif"); }

// A drawing may name files of this machine, which are no business of whoever has made it. What it holds itself stays.
QByteArray WithoutOutsideFiles(const QByteArray& svg) {
  QXmlStreamReader reader(svg);
  // Prefixes stay as written, so "xlink:href" and the xmlns attributes can be copied under their
  // full names.
  reader.setNamespaceProcessing(false);
  QByteArray own;
  QXmlStreamWriter writer(&own);
  while (!reader.atEnd()) {
    reader.readNext();
    if (reader.isStartElement()) {
      writer.writeStartElement(reader.qualifiedName().toString());
      for (const QXmlStreamAttribute& attribute : reader.attributes()) {
        const QStringView value = attribute.value().trimmed();
        const bool names = attribute.qualifiedName().endsWith(u"href");
        // "#head" and "data:image/png" stay, "photo.png" goes.
        if (names && !value.startsWith(u'#') && !value.startsWith(u"data:")) continue;
        writer.writeAttribute(attribute.qualifiedName().toString(), attribute.value().toString());
      }
    } else if (reader.isEndElement()) {
      writer.writeEndElement();
    } else if (reader.isCharacters()) {
      writer.writeCharacters(reader.text().toString());
    }
  }
  return reader.hasError() ? QByteArray() : own;
}

}  // namespace

TImportedPicture ImportPicture(std::string_view bytes) {
  QByteArray data = QByteArray::fromRawData(bytes.data(), static_cast<qsizetype>(bytes.size()));
  QBuffer source(&data);
  source.open(QIODevice::ReadOnly);
  QImageReader::setAllocationLimit(MostMegabytes);
  const bool drawing = QImageReader::imageFormat(&source).startsWith("svg");
  if (drawing) {
    // A QBuffer takes new data only while closed. A drawing that isn't well-formed comes back
    // empty here and so fails to load.
    source.close();
    source.setData(DrawMarkers(WithoutOutsideFiles(data)));
    source.open(QIODevice::ReadOnly);
  }
  QImageReader reader(&source);
  reader.setAutoTransform(true);
  const QSize own = reader.size();
  if (drawing) {
    // A width of 1000 gives 6, held to 3; 2500 gives 2; 7000 gives 0, raised to 1, so it keeps its
    // size. The 1 in max keeps an unknown or empty size from dividing by zero.
    const int scale = std::clamp(LargestDrawing / std::max({1, own.width(), own.height()}), 1, DrawingScale);
    reader.setScaledSize(own * scale);
  }
  QImage image = IsAvif(bytes) ? ReadAvif(bytes) : reader.read();
  if (image.isNull()) return {};
  // A fresh image carries the screen's resolution, so the same value here is taken to mean that
  // the picture names none.
  if (drawing || image.dotsPerMeterX() == QImage(1, 1, image.format()).dotsPerMeterX()) {  // the desktop's
    image.setDotsPerMeterX(UsualDotsPerMeter);
    image.setDotsPerMeterY(UsualDotsPerMeter);
  }
  constexpr int shownDepth = 32;  // deeper colours are slow to pack, and are never seen
  if (image.depth() > shownDepth) {
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
  }
  QByteArray png;
  QBuffer target(&png);
  target.open(QIODevice::WriteOnly);
  image.save(&target, "PNG");
  // A drawing of 100 by 50 is packed as 300 by 150 pixels but still shown at 100 by 50.
  const QSize shown = drawing ? own : image.size();
  return {png.toStdString(), shown.width(), shown.height()};
}
