/*
 * Puts the start and end markers of an SVG's lines into it as ordinary groups. DrawMarkers reads
 * the text twice: FindMarkers first gathers the markers, as a line may name one that stands
 * further on, and the second pass goes through the elements with a stack of what they inherit. At
 * an opening tag PointsOf finds the ends and directions of the line and Draw makes the heads; at
 * the closing tag they are put behind the element. The rest of the text is copied as it stands,
 * and a text with errors comes back unchanged.
 */
#include "platform/system/SvgMarkers.h"

#include <QLineF>
#include <QList>
#include <QMap>
#include <QPointF>
#include <QXmlStreamReader>
#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <string>

namespace {

using TLook = QMap<QString, QString>;  // what a line says of itself, or has from the groups round it

struct TMarker {
  QXmlStreamAttributes Attributes;
  QString Content;
};

// Numbers as drawings write them: "M5-3.5.5", and in arcs "0 01.5".
class TNumbers {
 public:
  explicit TNumbers(const QString& text) : text_(text.toStdString()), at_(text_.data()) {}

  double Next(bool flag = false) {
    while (at_ < End() && !IsNumber() && !IsLetter()) at_++;
    // A flag is one character, so in "01.5" the flags are 0 and 1 and the number is .5.
    if (flag && at_ < End()) return *at_++ == '1';
    if (at_ < End() && *at_ == '+') at_++;
    double number = 0;
    const char* behind = std::from_chars(at_, End(), number).ptr;
    // Without this step HasMore would find the same sign for ever.
    at_ = behind == at_ && at_ < End() && !IsLetter() ? at_ + 1 : behind;  // past a sign without a number
    return number;
  }
  QPointF NextPoint(QPointF from = {}) {
    // Read on its own, as the order in which arguments are evaluated isn't fixed.
    const double x = Next();
    return from + QPointF(x, Next());
  }
  bool HasMore() {
    while (at_ < End() && !IsNumber()) at_++;
    return at_ < End();
  }
  // The letter of the next command, or the last one's where that goes on.
  char Command(char last) {
    while (at_ < End() && !IsNumber() && !IsLetter()) at_++;
    if (at_ == End()) return 0;
    if (IsLetter()) return *at_++;
    // Pairs after the first of an M are lines: "M0 0 5 5" gives M, then L. Numbers straight after
    // a Z end the reading, and so does a path that starts with a number.
    return last == 'M' ? 'L' : last == 'm' ? 'l' : last == 'z' || last == 'Z' ? '\0' : last;
  }

 private:
  const char* End() const { return text_.data() + text_.size(); }
  bool IsNumber() const { return (*at_ >= '0' && *at_ <= '9') || *at_ == '-' || *at_ == '+' || *at_ == '.'; }
  bool IsLetter() const { return (*at_ | 32) >= 'a' && (*at_ | 32) <= 'z'; }

  // Has to stay above at_, which is set from it. A copied TNumbers would point into the other's
  // text.
  std::string text_;
  const char* at_;
};

// Points that a line passes or heads for: enough to know where its ends are, and where they point.
QList<QPointF> PointsOfPath(const QString& path) {
  QList<QPointF> points;
  QPointF now, start;
  TNumbers numbers(path);
  for (char command = 0; (command = numbers.Command(command));) {
    // Lower-case commands count from where the last one ended, which stays fixed for the control
    // points too.
    const QPointF from = command >= 'a' ? now : QPointF();
    const char kind = static_cast<char>(command & ~32);
    const auto pass = [&] { points.push_back(now = numbers.NextPoint(from)); };
    if (kind == 'Z') {
      points.push_back(now = start);
    } else if (kind == 'H') {
      points.push_back(now = {from.x() + numbers.Next(), now.y()});
    } else if (kind == 'V') {
      points.push_back(now = {now.x(), from.y() + numbers.Next()});
    } else if (kind == 'A') {
      const QPointF begin = now;
      const double radius = numbers.Next();
      numbers.Next(), numbers.Next();
      const bool large = numbers.Next(true) != 0, clockwise = numbers.Next(true) != 0;
      const QPointF end = numbers.NextPoint(from);
      // As of a circle: the chord's angle with the curve is the same at both ends.
      QLineF side(begin, end);
      // A chord of 10 and a radius of 10 give asin(0.5), 30 degrees, or 150 on the large arc. A
      // radius under half the chord is held to the half circle, 90 degrees.
      double turn = std::asin(std::clamp(side.length() / std::max(2 * std::abs(radius), 1e-9), 0.0, 1.0));
      if (large) turn = std::numbers::pi - turn;
      side.setAngle(side.angle() + (clockwise ? 1 : -1) * turn * 180 / std::numbers::pi);
      // This point and the next lie on the tangents at the two ends, so that a head there points
      // along the curve.
      points.push_back(side.p2());
      side = QLineF(end, begin);
      side.setAngle(side.angle() - (clockwise ? 1 : -1) * turn * 180 / std::numbers::pi);
      points.push_back(side.p2());
      points.push_back(now = end);
    } else if (kind == 'C' || kind == 'S' || kind == 'Q') {
      // Control points count as well, since a curve leaves and arrives in line with them.
      for (int control = kind == 'C' ? 2 : 1; control > 0; control--) points.push_back(numbers.NextPoint(from));
      pass();
    } else if (kind == 'M' || kind == 'L' || kind == 'T') {
      pass();
      if (kind == 'M') start = now;
    } else {
      break;
    }
  }
  return points;
}

QList<QPointF> PointsOf(QStringView element, const QXmlStreamAttributes& attributes) {
  const auto number = [&](const char* name) { return attributes.value(QLatin1String(name)).toDouble(); };
  if (element == u"path") return PointsOfPath(attributes.value("d").toString());
  if (element == u"line") return {{number("x1"), number("y1")}, {number("x2"), number("y2")}};
  QList<QPointF> points;
  if (element != u"polyline" && element != u"polygon") return points;
  for (TNumbers numbers(attributes.value("points").toString()); numbers.HasMore();) points << numbers.NextPoint();
  if (element == u"polygon" && !points.empty()) points << points.front();
  return points;
}

// Starts from a copy of the outer look; style is read second because it outranks attributes.
TLook LookOf(const QXmlStreamAttributes& attributes, TLook look) {
  for (const char* name : {"fill", "stroke", "stroke-width", "marker-start", "marker-end"}) {
    if (attributes.hasAttribute(QLatin1String(name))) look[name] = attributes.value(QLatin1String(name)).toString();
  }
  for (const QString& declaration : attributes.value("style").toString().split(';')) {
    const qsizetype colon = declaration.indexOf(':');
    if (colon > 0) look[declaration.left(colon).trimmed()] = declaration.mid(colon + 1).trimmed();
  }
  return look;
}

QStringView WithoutPrefix(QStringView name) { return name.mid(name.indexOf(u':') + 1); }

QMap<QString, TMarker> FindMarkers(const QString& svg) {
  QMap<QString, TMarker> markers;
  QXmlStreamReader reader(svg);
  reader.setNamespaceProcessing(false);
  TMarker* open = nullptr;
  qsizetype start = 0;
  while (!reader.atEnd()) {
    reader.readNext();
    if (WithoutPrefix(reader.qualifiedName()) != u"marker") continue;
    if (reader.isStartElement()) {
      open = &markers[reader.attributes().value("id").toString()];
      open->Attributes = reader.attributes();
      start = reader.characterOffset();
    } else if (open) {
      // The last "</" before this offset opens the closing tag. For "<marker/>" it lies before
      // start or isn't there, which gives empty content.
      const qsizetype end = svg.lastIndexOf(u"</", reader.characterOffset() - 1);
      open->Content = svg.mid(start, std::max<qsizetype>(0, end - start));
      open = nullptr;
    }
  }
  return markers;
}

QString Draw(const TMarker& marker, const TLook& line, QPointF place, QPointF comesFrom, bool atStart) {
  const QXmlStreamAttributes& attributes = marker.Attributes;
  const auto number = [&](const char* name, double usual) {
    const QStringView value = attributes.value(QLatin1String(name));
    return value.empty() ? usual : TNumbers(value.toString()).Next();
  };
  double scale = 1;
  if (attributes.value("markerUnits") != u"userSpaceOnUse") {
    scale = TNumbers(line.value("stroke-width", "1")).Next();
  }
  if (TNumbers box(attributes.value("viewBox").toString()); box.HasMore()) {
    box.NextPoint();
    const QPointF size = box.NextPoint();
    if (size.x() <= 0 || size.y() <= 0) return {};
    // With a viewBox of 10 by 10, a marker size of 6 and a stroke of 2 the scale is 2 * 0.6 = 1.2.
    scale *= std::min(number("markerWidth", 3) / size.x(), number("markerHeight", 3) / size.y());
  }
  const QStringView orient = attributes.value("orient");
  double angle = number("orient", 0);
  if (orient.startsWith(u"auto")) {
    // QLineF measures angles to the left, SVG to the right. A line going down has 270, and -270
    // turns a head that points right to point down.
    angle = -QLineF(comesFrom, place).angle();
    // At the start the line runs towards comesFrom, so "auto" is turned round;
    // "auto-start-reverse" stays pointing outwards.
    if (atStart && orient == u"auto") angle += 180;
  }
  const auto written = [](const TLook& look, const char* name, const char* usual) {  // no value becomes an element
    return look.value(name, usual).toHtmlEscaped();
  };
  QString content = marker.Content;
  content.replace("context-stroke", written(line, "stroke", "none"))
      .replace("context-fill", written(line, "fill", "black"));
  const TLook own = LookOf(attributes, {});
  // Applied from right to left: the reference point goes to the origin, the marker is scaled and
  // turned, and then moves to the line's end. The three texts share one arg call, so that a "%8"
  // within one isn't filled in.
  return QString(
             "<g transform=\"translate(%1 %2) rotate(%3) scale(%4) translate(%5 %6)\" fill=\"%7\" stroke=\"%8\" "
             "stroke-width=\"%9\">")
             .arg(place.x())
             .arg(place.y())
             .arg(angle)
             .arg(scale)
             .arg(-number("refX", 0))
             .arg(-number("refY", 0))
             .arg(written(own, "fill", "black"), written(own, "stroke", "none"), written(own, "stroke-width", "1")) +
         content + "</g>";
}

}  // namespace

QByteArray DrawMarkers(const QByteArray& source) {
  constexpr qsizetype Most = 1 << 24;  // a small drawing could hold a large marker a million times
  if (!source.contains("marker")) return source;
  // Offsets of the readers serve as places in this string, so both must read it.
  const QString svg = QString::fromUtf8(source);
  const QMap<QString, TMarker> markers = FindMarkers(svg);
  QString drawn;
  qsizetype copied = 0;
  QList<TLook> looks{TLook()};
  QList<QString> behind;  // what follows each open element
  QXmlStreamReader reader(svg);
  reader.setNamespaceProcessing(false);
  while (!reader.atEnd()) {
    reader.readNext();
    if (reader.isStartElement()) {
      const QXmlStreamAttributes attributes = reader.attributes();
      looks.push_back(LookOf(attributes, looks.back()));
      const TLook& look = looks.back();
      const QList<QPointF> points = PointsOf(WithoutPrefix(reader.qualifiedName()), attributes);
      // Each element gets a string, even one without heads, so that takeLast matches.
      QString& heads = behind.emplace_back();
      const auto add = [&](const char* property, auto first, auto last, bool atStart) {
        const QString address = look.value(property);
        // "url(#arrow)" gives "arrow".
        const auto marker = markers.find(address.section('#', 1).section(')', 0, 0).remove('"').remove('\''));
        // Doubled points have no direction and are skipped; a line that is empty or a single spot
        // gets no head.
        const auto other = std::find_if(first, last, [&](QPointF point) { return point != *first; });
        if (marker != markers.end() && other != last && drawn.size() < Most)
          heads += Draw(*marker, look, *first, *other, atStart);
      };
      add("marker-start", points.begin(), points.end(), true);
      add("marker-end", points.rbegin(), points.rend(), false);
      // The heads land outside the element, so its own transform has to be repeated; those of
      // outer groups still hold.
      if (const QString moved = attributes.value("transform").toString(); !heads.isEmpty() && !moved.isEmpty()) {
        heads = "<g transform=\"" + moved.toHtmlEscaped() + "\">" + heads + "</g>";
      }
    } else if (reader.isEndElement()) {
      if (const QString heads = behind.takeLast(); !heads.isEmpty()) {
        const qsizetype end = reader.characterOffset();
        drawn += QStringView(svg).mid(copied, end - copied);
        drawn += heads;
        // The next copy goes on from here, and the tail behind the last heads is added on return.
        copied = end;
      }
      looks.removeLast();
    }
  }
  return reader.hasError() ? source : (drawn + svg.mid(copied)).toUtf8();
}
