/*
 * Keeps the text that an input method is composing, with the caret inside it, and paints both at
 * the focused window's caret. ShowTextUnderWay replaces the text and reports the areas that
 * changed; TextUnderWayOn works out the area, and DrawTextUnderWay fills it.
 */
#include "platform/user/TextUnderWay.h"

#include <QFontMetrics>
#include <QGuiApplication>
#include <QInputMethod>
#include <QPainter>

#include "platform/Look.h"
#include "platform/user/Desktop.h"

namespace {

QString shown;
int caretInside = 0;

QColor ColorOf(COLORREF color) { return QColor(GetRValue(color), GetGValue(color), GetBValue(color)); }

// The letters are as high as the text at the caret.
QFont FontFor(int height) {
  QFont font = QGuiApplication::font();
  // A caret 20 pixels high gives letters of 15, unless the lower limit is larger.
  font.setPixelSize(std::max(LookPixels(9), height * 3 / 4));
  return font;
}

void Refresh() {
  Window* focus = FindWindow(Input.Focus);
  if (focus && focus->Root().Desktop) focus->Root().Desktop->Drawn(TextUnderWayOn(focus->Root()));
}

}  // namespace

void ShowTextUnderWay(const QString& text, int caret) {
  // Reports the area of the old text while that is still known; the second call reports the new
  // one.
  Refresh();
  shown = text;
  caretInside = caret;
  Refresh();
  QGuiApplication::inputMethod()->update(Qt::ImCursorRectangle);  // where its list of choices is to stand
}

QRect TextUnderWayOn(const Window& root) {
  const QRect caret = shown.isEmpty() ? QRect() : CaretPlaceOn(root);
  if (caret.isEmpty()) return {};
  const QFontMetrics metrics(FontFor(caret.height()));
  const int height = std::max(caret.height(), metrics.height()) + 2 * Look().Line;
  QRect area(caret.topLeft(), QSize(metrics.horizontalAdvance(shown) + 2 * Look().Line, height));
  // Kept inside the root: 80 wide at 260 in a root of 300 moves to 220. A text wider than the root
  // starts at 0.
  area.moveLeft(std::max(0, std::min(area.x(), root.Bounds.width() - area.width())));
  return area;
}

void DrawTextUnderWay(QPainter& painter, const QRect& area) {
  const int line = Look().Line;
  const QFont font = FontFor(area.height() - 2 * line);
  painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
  painter.fillRect(area, ColorOf(Look().Field));
  painter.setFont(font);
  painter.setPen(ColorOf(Look().Text));
  painter.drawText(area.adjusted(line, 0, 0, -2 * line), Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine, shown);
  painter.fillRect(area.x(), area.y() + area.height() - line, area.width(), line, ColorOf(Look().Text));
  const int caret = area.x() + line + QFontMetrics(font).horizontalAdvance(shown.left(caretInside));
  painter.fillRect(caret, area.y(), line, area.height(), ColorOf(Look().Text));
}

void EndTextUnderWay() {
  if (!shown.isEmpty()) QGuiApplication::inputMethod()->commit();
}
