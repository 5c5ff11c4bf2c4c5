// Draws the vector pictures among the resources.
#include <QImage>
#include <QPainter>
#include <QSvgRenderer>
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>

#include "platform/Resources.h"

namespace {

struct TDrawing {
  std::string_view Svg;
  int Width, Height;
  int DrawnWidth, DrawnHeight;  // in the middle of the picture
  uint32_t TextColor;
};

TPicture32 Draw(const TDrawing& drawing) {
  QByteArray svg(drawing.Svg.data(), static_cast<qsizetype>(drawing.Svg.size()));
  if (drawing.TextColor != IconTextColor) {
    char from[8], to[8];
    std::snprintf(from, sizeof from, "#%06x", IconTextColor);
    std::snprintf(to, sizeof to, "#%06x", drawing.TextColor & 0xFFFFFF);
    svg.replace(from, to);
  }
  QSvgRenderer renderer(svg);
  TPicture32 picture;
  if (!renderer.isValid() || drawing.Width <= 0 || drawing.Height <= 0) return picture;
  picture.Width = drawing.Width;
  picture.Height = drawing.Height;
  picture.Pixels.resize(static_cast<size_t>(drawing.Width) * static_cast<size_t>(drawing.Height));
  QImage image(reinterpret_cast<uchar*>(picture.Pixels.data()), drawing.Width, drawing.Height,
               QImage::Format_ARGB32_Premultiplied);
  QPainter painter(&image);
  painter.setRenderHint(QPainter::Antialiasing);
  renderer.render(&painter, QRectF((drawing.Width - drawing.DrawnWidth) / 2, (drawing.Height - drawing.DrawnHeight) / 2,
                                   drawing.DrawnWidth, drawing.DrawnHeight));
  return picture;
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

}  // namespace

const TPicture32& LoadVectorPicture(std::string_view type, std::string_view name, int width, int height,
                                    uint32_t textColor) {
  return Keep(type, name, width, height, textColor,
              [&] { return TDrawing{FindResource(type, name), width, height, width, height, textColor}; });
}

const TPicture32& LoadIconPicture(std::string_view name, int size, uint32_t textColor) {
  return Keep("icons", name, size, size, textColor, [&] {
    // The icons' lines lie on the pixels of 16 or 22. They stay sharp at a multiple of one of these: better a small
    // margin than a blur.
    const int small = size / 16 * 16, large = size / 22 * 22;
    const std::string_view smallIcon = small > large || large == 0 ? FindResource("icons16", name) : std::string_view();
    const bool useSmall = smallIcon.data() != nullptr;
    const int drawn = useSmall ? small : large;
    // From three times its size on a line is thick enough to lie anywhere.
    const int exact = drawn == 0 || size >= 48 ? size : drawn;
    return TDrawing{useSmall ? smallIcon : FindResource("icons22", name), size, size, exact, exact, textColor};
  });
}
