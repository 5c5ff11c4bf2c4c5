// Draws the vector pictures among the resources, and the icons of the kinds of files.
#include <QFile>
#include <QImage>
#include <QMimeDatabase>
#include <QPainter>
#include <QStandardPaths>
#include <QSvgRenderer>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>

#include "platform/FileIcons.h"
#include "platform/Resources.h"

namespace {

// Icons are drawn on a grid of 22 units, and use the 16 in its middle. A badge takes the lower right corner.
constexpr int IconUnits = 22, SmallIconUnits = 16, BadgeStart = 12;

struct TDrawing {
  std::string_view Svg;
  int Width, Height;
  double DrawnWidth, DrawnHeight;  // in the middle of the picture
  uint32_t TextColor;
  std::string_view Badge;
};

bool Render(QPainter& painter, std::string_view source, uint32_t textColor, const QRectF& place) {
  QByteArray svg(source.data(), static_cast<qsizetype>(source.size()));
  if (textColor != IconTextColor) {
    char from[8], to[8];
    std::snprintf(from, sizeof from, "#%06x", IconTextColor);
    std::snprintf(to, sizeof to, "#%06x", textColor & 0xFFFFFF);
    svg.replace(from, to);
  }
  QSvgRenderer renderer(svg);
  renderer.render(&painter, place);
  return renderer.isValid();
}

TPicture32 Draw(const TDrawing& drawing) {
  if (drawing.Svg.empty() || drawing.Width <= 0 || drawing.Height <= 0) return {};
  TPicture32 picture{drawing.Width, drawing.Height};
  picture.Pixels.resize(static_cast<size_t>(drawing.Width) * static_cast<size_t>(drawing.Height));
  QImage image(reinterpret_cast<uchar*>(picture.Pixels.data()), drawing.Width, drawing.Height,
               QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  const QRectF place(std::floor((drawing.Width - drawing.DrawnWidth) / 2),
                     std::floor((drawing.Height - drawing.DrawnHeight) / 2), drawing.DrawnWidth, drawing.DrawnHeight);
  const bool valid = Render(painter, drawing.Svg, drawing.TextColor, place);
  if (!drawing.Badge.empty()) {
    const QPointF corner = place.topLeft() + QPointF(place.width(), place.height()) * BadgeStart / IconUnits;
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(QRect(corner.toPoint(), image.size()), Qt::black);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    Render(painter, drawing.Badge, drawing.TextColor, place);
  }
  painter.end();
  return valid ? picture : TPicture32();
}

// The user-interface thread draws; nothing is ever thrown away: a few hundred icons take a megabyte.
template <typename TFind>
const TPicture32& Keep(std::string_view type, std::string_view name, int width, int height, uint32_t color,
                       TFind find) {
  static std::map<std::string, TPicture32> pictures;
  std::string key(type);
  key += '/';
  key += name;
  for (const int number : {width, height, static_cast<int>(color)}) key += ' ' + std::to_string(number);
  const auto [place, added] = pictures.try_emplace(std::move(key));
  if (added) place->second = Draw(find());
  return place->second;
}

// The theme's smaller ones are dark lines, which vanish on a dark ground.
QByteArray ReadThemeIcon(const QMimeType& type) {
  const QString folder = "icons/breeze/mimetypes/32/";
  for (const QString& name : {type.iconName(), type.genericIconName(), QString("unknown")}) {
    QFile file(QStandardPaths::locate(QStandardPaths::GenericDataLocation, folder + name + ".svg"));
    if (!file.fileName().isEmpty() && file.open(QIODevice::ReadOnly)) return file.readAll();
  }
  return {};
}

}  // namespace

const TPicture32& LoadVectorPicture(std::string_view type, std::string_view name, int width, int height,
                                    uint32_t textColor) {
  return Keep(type, name, width, height, textColor,
              [&] { return TDrawing{FindResource(type, name), width, height, 1.0 * width, 1.0 * height, textColor}; });
}

const TPicture32& LoadIconPicture(std::string_view name, int size, uint32_t textColor) {
  return Keep("icons", name, size, size, textColor, [&] {
    const std::string_view small = FindResource("icons16", name), badge = FindResource("iconbadges", name);
    if (size % SmallIconUnits == 0 && size <= 2 * SmallIconUnits && !small.empty() && badge.empty())
      return TDrawing{small, size, size, 1.0 * size, 1.0 * size, textColor};
    // Lines stay sharp where they begin or end on whole pixels: better a wider or narrower margin than a blur.
    const double exact = 1.0 * size / IconUnits;
    double unit = size < SmallIconUnits ? exact : std::max(1.0, std::round(2 * exact) / 2);
    if (exact > unit + 0.12) unit += 0.25;  // but on a screen at 125 % it is not to stay behind the text
    return TDrawing{FindResource("icons22", name), size, size, unit * IconUnits, unit * IconUnits, textColor, badge};
  });
}

const TPicture32& LoadFileTypeIcon(std::u16string_view fileName, int size) {
  const size_t dot = fileName.find_last_of(u"./");
  const std::u16string extension(dot == fileName.npos || fileName[dot] == u'/' ? u"" : fileName.substr(dot));
  const QString name = "file" + QString::fromStdU16String(extension).toLower();
  QByteArray svg;
  return Keep("files", name.toStdString(), size, size, IconTextColor, [&] {
    svg = ReadThemeIcon(QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension));
    return TDrawing{{svg.data(), static_cast<size_t>(svg.size())}, size, size, 1.0 * size, 1.0 * size, IconTextColor};
  });
}
