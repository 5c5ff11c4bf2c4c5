// Writes a PDF file. It is a paint device: whatever a QPainter draws on it comes to stand on the page, as shapes and
// pictures. Text goes past the painter, as runs of glyphs, and takes a few bytes a letter; of each font the file holds
// only the letters that are used.
#pragma once

#include <QIODevice>
#include <QPaintDevice>
#include <QRegion>
#include <QRgb>
#include <QString>
#include <QTransform>
#include <memory>
#include <span>

#include "platform/gdi/Fonts.h"

class PdfDocument : public QPaintDevice {
 public:
  static constexpr int PerInch = 600;  // units of the painter

  PdfDocument(QIODevice& file, const QString& title);
  ~PdfDocument() override;

  void StartPage(QSizeF millimetres);   // ends the one before
  void SetClip(const QRegion& region);  // for all that follows; empty for the whole page
  bool Finish();                        // false when not all could be written

  struct Glyph {
    unsigned index;
    double x;       // along the line, in the font's units of length
    char32_t code;  // the character that it stands for, 0 for none
  };
  // False for a face that can't be embedded; nothing is drawn then. `place` leads from the font's units, y downwards,
  // to the page.
  bool DrawGlyphs(const Face& face, double em, bool embolden, const QTransform& place, QRgb color,
                  std::span<const Glyph> glyphs);
  // For letters that were drawn as shapes: they can be found and copied all the same. The last one ends at `end`.
  void AddHiddenText(double em, const QTransform& place, std::span<const Glyph> glyphs, double end);

  // The whole file, into the place of the unit square. False when it can't be read.
  bool DrawJpeg(const QTransform& place, const QByteArray& file);

  QPaintEngine* paintEngine() const override;

 protected:
  int metric(PaintDeviceMetric metric) const override;

 private:
  class Engine;
  const std::unique_ptr<Engine> engine_;
};
