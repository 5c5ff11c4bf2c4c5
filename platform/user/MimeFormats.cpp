/*
 * Translates between the clipboard formats of programs and the MIME types of Qt, in both
 * directions. OfferedData lists types for the formats that its DataObject has, and fetches and
 * converts the data only on request. ReceivedData does the reverse for a QMimeData. Both rest on
 * one table, Mappings; a format that isn't in it travels under a private type that carries its
 * name or number. If the received data is an OfferedData that still has its source, that source is
 * asked directly, without conversion.
 */
#include "platform/user/MimeFormats.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QUrl>
#include <algorithm>

#include "platform/PictureImport.h"
#include "platform/user/HtmlFormat.h"

namespace {

enum class Kind { Plain, Text, Html, Picture, Png, Files, Link, Private };

// The first type of a format is the one we offer; the others are understood too.
struct Mapping {
  // Null for a standard format; then the number in format counts.
  const char16_t* name;  // of a registered format
  UINT format;           // of a standard one
  Kind kind;
  std::vector<const char*> types;
};
const std::vector<Mapping>& Mappings() {
  // ReceivedData::GetFormats lists what it finds in this order. The table is static, so the
  // pointers into it that MappingOf gives out stay valid.
  static const std::vector<Mapping> table = {
      {u"HTML Format", 0, Kind::Html, {"text/html"}},
      {u"Rich Text Format", 0, Kind::Plain, {"text/rtf", "application/rtf", "text/richtext"}},
      {nullptr,
       CF_ENHMETAFILE,
       Kind::Plain,
       {"image/x-emf", "image/emf", "application/x-openoffice-emf;windows_formatname=\"Image EMF\""}},
      {nullptr,
       CF_BITMAP,
       Kind::Picture,
       {"image/png", "image/bmp", "image/jpeg", "image/tiff", "image/webp", "image/avif", "image/svg+xml",
        "application/x-qt-image"}},
      {u"PNG", 0, Kind::Png, {"image/png"}},
      {nullptr, CF_HDROP, Kind::Files, {"text/uri-list"}},
      {u"Link", 0, Kind::Link, {"text/uri-list"}},
      {nullptr, CF_UNICODETEXT, Kind::Text, {"text/plain;charset=utf-8", "text/plain"}},
  };
  return table;
}

constexpr char privateType[] = "application/x-veltrano;name=";

std::string FirstLink(const QMimeData& data) {
  for (const QUrl& url : data.urls())
    if (!url.isLocalFile() && !url.isRelative()) return url.toString().toStdString();
  return {};
}

const Mapping* MappingOf(UINT format) {
  // The two bitmap formats share one entry. Registered formats are compared by name, since their
  // numbers are given out at run time.
  if (format == CF_DIB) format = CF_BITMAP;
  for (const Mapping& mapping : Mappings())
    if (mapping.name ? GetClipboardFormatNameW(format) == mapping.name : mapping.format == format) return &mapping;
  return nullptr;
}

UINT FormatOf(const Mapping& mapping) { return mapping.name ? RegisterClipboardFormatW(mapping.name) : mapping.format; }

QString PrivateTypeOf(UINT format) {
  std::u16string name = GetClipboardFormatNameW(format);
  // A format without a name goes by its number: 49171 becomes #49171, percent-encoded %2349171.
  // ReceivedData::GetFormats turns that back into the number.
  if (name.empty()) name = u"#" + QString::number(format).toStdU16String();
  return privateType + QString::fromLatin1(QString::fromStdU16String(name).toUtf8().toPercentEncoding());
}

// A bitmap without its file's header, as the formats want it.
constexpr int fileHeaderSize = 14;

std::string BitmapFromImage(const QImage& image) {
  if (image.isNull()) return {};
  // The target has no alpha, so transparent parts come out white.
  QImage opaque(image.size(), QImage::Format_RGB32);
  opaque.fill(Qt::white);
  // The temporary painter ends with this statement, so the image is finished before it is saved.
  QPainter(&opaque).drawImage(0, 0, image);
  QByteArray file;
  QBuffer buffer(&file);
  opaque.save(&buffer, "BMP");
  return file.mid(fileHeaderSize).toStdString();
}

// It keeps its density, which a bitmap would lose. A drawing has more pixels than are meant to be shown: that is made
// its density too.
std::string PngFromPicture(const QByteArray& bytes) {
  const TImportedPicture picture = ImportPicture(bytes.toStdString());
  QImage image = QImage::fromData(QByteArray::fromStdString(picture.Png));
  if (image.isNull() || image.width() == picture.Width) return picture.Png;
  // With 800 pixels for a Width of 400, a density of 3780 becomes 7560, so the picture is shown
  // 400 wide. Multiplying first keeps the integer division from losing the ratio.
  image.setDotsPerMeterX(image.dotsPerMeterX() * image.width() / picture.Width);
  image.setDotsPerMeterY(image.dotsPerMeterY() * image.height() / picture.Height);
  QByteArray png;
  QBuffer file(&png);
  image.save(&file, "PNG");
  return png.toStdString();
}

QImage ImageFromBitmap(const std::string& bitmap) {
  // The file header is put back in front so that Qt can read the bitmap. Fewer than 40 bytes can't
  // hold the header whose fields are read below.
  if (bitmap.size() < 40) return {};
  uint32_t headerSize, compression, colors;
  uint16_t bits;
  std::memcpy(&headerSize, bitmap.data(), 4);
  std::memcpy(&bits, bitmap.data() + 14, 2);
  std::memcpy(&compression, bitmap.data() + 16, 4);
  std::memcpy(&colors, bitmap.data() + 32, 4);
  if (colors == 0 && bits <= 8) colors = 1u << bits;
  // File size, a reserved zero and the offset of the pixels. An 8-bit bitmap that states no number
  // of colours has 256: 14 + 40 + 1024 = 1078. Three colour masks, 12 bytes, follow a 40-byte
  // header if compression is 3; longer headers contain them.
  uint32_t sizes[] = {static_cast<uint32_t>(bitmap.size()) + fileHeaderSize, 0,
                      fileHeaderSize + headerSize + colors * 4 + (compression == 3 && headerSize == 40 ? 12 : 0)};
  QByteArray file("BM");
  file.append(reinterpret_cast<const char*>(sizes), sizeof sizes);
  file.append(bitmap.data(), static_cast<qsizetype>(bitmap.size()));
  return QImage::fromData(file, "BMP");
}

std::string Utf8Of(const QByteArray& bytes) {
  // Only a byte order mark reveals UTF-16; without one the bytes are returned as they are. Pairs
  // in big-endian order are swapped before the conversion.
  bool isUtf16 = bytes.size() >= 2 && (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF"));
  if (!isUtf16) return bytes.toStdString();
  QByteArray swapped = bytes.mid(2);
  if (bytes.startsWith("\xFE\xFF"))
    for (qsizetype i = 0; i + 1 < swapped.size(); i += 2) std::swap(swapped[i], swapped[i + 1]);
  return QString::fromUtf16(reinterpret_cast<const char16_t*>(swapped.constData()), swapped.size() / 2).toStdString();
}

// Each browser has its own word for it; one writes UTF-16 without saying so.
std::string SourceOfPage(const QMimeData& data) {
  std::string address =
      Utf8Of(data.data(data.hasFormat("text/x-moz-url-priv") ? "text/x-moz-url-priv" : "chromium/x-source-url"));
  // Unmarked UTF-16 has a zero beside each ASCII letter. Dropping control characters makes an
  // address of it: h, 0, t, 0 becomes ht.
  std::erase_if(address, [](char c) { return static_cast<unsigned char>(c) < ' '; });
  return address;
}

std::string TextForProgram(QString text) {
  // Line ends of each sort become a bare LF first; otherwise the last step would turn an existing
  // CR LF into CR CR LF.
  text.replace("\r\n", "\n").replace('\r', '\n').replace('\n', "\r\n");
  return std::string(reinterpret_cast<const char*>(text.utf16()), static_cast<size_t>(text.size()) * 2);
}

QString TextFromProgram(const std::string& data) {
  QString text =
      QString::fromUtf16(reinterpret_cast<const char16_t*>(data.data()), static_cast<qsizetype>(data.size() / 2));
  // The data may include a terminating zero and bytes after it; the text ends at the first zero.
  if (qsizetype end = text.indexOf(QChar(0)); end >= 0) text.truncate(end);
  return text.replace("\r\n", "\n");
}

}  // namespace

std::vector<std::u16string> GetDroppedFiles(std::string_view data) {
  std::vector<std::u16string> files;
  for (size_t start = 0; start < data.size();) {
    // The last name may lack its zero and then ends with the data. Empty names are skipped.
    size_t end = std::min(data.find('\0', start), data.size());
    if (end > start)
      files.push_back(QString::fromUtf8(data.data() + start, static_cast<qsizetype>(end - start)).toStdU16String());
    start = end + 1;
  }
  return files;
}

QStringList OfferedData::formats() const {
  QStringList types;
  if (!data_) return types;
  for (UINT format : data_->GetFormats()) {
    const Mapping* mapping = MappingOf(format);
    QString type = mapping ? QString(mapping->types[0]) : PrivateTypeOf(format);
    // Both bitmap formats and PNG lead to image/png, which is listed once.
    if (!types.contains(type)) types << type;
    if (mapping && mapping->kind == Kind::Text) types << "text/plain";
    if (mapping && mapping->kind == Kind::Plain && mapping->types.size() > 1) types << mapping->types[1];
  }
  return types;
}

QVariant OfferedData::retrieveData(const QString& type, QMetaType preferred) const {
  if (!data_) return {};
  // The source's order decides between formats that share a type, as a bitmap and PNG do for
  // image/png. Types that formats() doesn't list, such as image/bmp, are answered too.
  for (UINT format : data_->GetFormats()) {
    const Mapping* mapping = MappingOf(format);
    if (!mapping) {
      if (PrivateTypeOf(format) == type) return QByteArray::fromStdString(data_->GetData(format));
      continue;
    }
    bool fits = std::any_of(mapping->types.begin(), mapping->types.end(), [&](const char* own) { return type == own; });
    if (!fits) continue;
    std::string data = data_->GetData(format);
    switch (mapping->kind) {
      case Kind::Text: {
        QString text = TextFromProgram(data);
        if (preferred.id() == QMetaType::QString) return text;
        return text.toUtf8();
      }
      case Kind::Html:
        return QByteArray::fromStdString(PageFromHtmlFormat(data));
      case Kind::Picture: {
        QImage image = ImageFromBitmap(data);
        if (preferred.id() == QMetaType::QImage || type == "application/x-qt-image") return image;
        QByteArray file;
        QBuffer buffer(&file);
        image.save(&buffer, type == "image/bmp" ? "BMP" : type == "image/jpeg" ? "JPG" : "PNG");
        return file;
      }
      case Kind::Files: {
        QByteArray list;
        for (const std::u16string& file : GetDroppedFiles(data))
          list += QUrl::fromLocalFile(QString::fromStdU16String(file)).toEncoded() + "\r\n";
        return list;
      }
      default:
        return QByteArray::fromStdString(data);
    }
  }
  return {};
}

std::vector<UINT> ReceivedData::GetFormats() {
  if (auto* own = dynamic_cast<const OfferedData*>(data_); own && own->Source()) return own->Source()->GetFormats();
  std::vector<UINT> formats;
  if (!data_) return formats;
  QStringList types = data_->formats();
  if (types.isEmpty()) return formats;  // any further question would wait for the owner again
  for (const Mapping& mapping : Mappings())
    for (const char* type : mapping.types)
      if (types.contains(type)) {
        // Files and links share text/uri-list, so the content decides which are there. Leaving the
        // inner loop drops this format and goes on with the next.
        if (mapping.kind == Kind::Files && !data_->hasUrls()) break;
        if (mapping.kind == Kind::Link && FirstLink(*data_).empty()) break;
        formats.push_back(FormatOf(mapping));
        // MappingOf takes CF_DIB for CF_BITMAP, so GetData answers both alike.
        if (mapping.kind == Kind::Picture) formats.push_back(CF_DIB);
        break;
      }
  // Qt's hasText() is true for URLs as well; those are not passed off as text.
  if (std::find(formats.begin(), formats.end(), CF_UNICODETEXT) == formats.end() && data_->hasText() &&
      !data_->hasUrls())
    formats.push_back(CF_UNICODETEXT);
  for (const QString& type : types)
    if (type.startsWith(privateType)) {
      QByteArray name = QByteArray::fromPercentEncoding(type.mid(qstrlen(privateType)).toLatin1());
      formats.push_back(name.startsWith('#')
                            ? name.mid(1).toUInt()
                            : RegisterClipboardFormatW(QString::fromUtf8(name).toStdU16String().c_str()));
    }
  return formats;
}

std::string ReceivedData::GetData(UINT format) {
  // A withdrawn offer has no source. It falls through to the calls below, which get nothing from
  // it.
  if (auto* own = dynamic_cast<const OfferedData*>(data_); own && own->Source()) return own->Source()->GetData(format);
  if (!data_) return {};
  const Mapping* mapping = MappingOf(format);
  if (!mapping) return data_->data(PrivateTypeOf(format)).toStdString();
  switch (mapping->kind) {
    case Kind::Text:
      return TextForProgram(data_->text());
    case Kind::Picture: {
      auto image = qvariant_cast<QImage>(data_->imageData());
      // Only if Qt has no image of its own are the types tried, in the table's order, until one
      // can be decoded.
      for (size_t i = 0; image.isNull() && i < mapping->types.size(); i++) {
        const std::string bytes = data_->data(mapping->types[i]).toStdString();
        if (!bytes.empty()) image = QImage::fromData(QByteArray::fromStdString(ImportPicture(bytes).Png));
      }
      return BitmapFromImage(image);
    }
    case Kind::Png:
      // A PNG goes through untouched and so keeps its density; another picture has to be
      // converted.
      if (const QByteArray png = data_->data("image/png"); !png.isEmpty()) return png.toStdString();
      for (const char* type : {"image/svg+xml", "image/jpeg", "image/bmp", "image/tiff", "image/webp", "image/avif"})
        if (const QByteArray picture = data_->data(type); !picture.isEmpty()) return PngFromPicture(picture);
      return {};
    case Kind::Files: {
      std::string files;
      // Each name ends with a zero, as GetDroppedFiles expects. URLs that aren't local are left
      // out.
      for (const QUrl& url : data_->urls())
        if (url.isLocalFile()) files += url.toLocalFile().toStdString() + '\0';
      return files;
    }
    case Kind::Link:
      return FirstLink(*data_);
    default:
      break;
  }
  for (const char* type : mapping->types) {
    QByteArray data = data_->data(type);
    if (data.isEmpty()) continue;
    if (mapping->kind != Kind::Html) return data.toStdString();
    return HtmlFormatFromPage(Utf8Of(data), SourceOfPage(*data_));
  }
  return {};
}
