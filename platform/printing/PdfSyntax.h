// How PDF files write numbers and texts, and pack what is long.
#pragma once

#include <QByteArray>
#include <QString>
#include <charconv>
#include <cmath>
#include <cstdint>

QByteArray Deflate(const QByteArray& data);

// Writes a number as short as it can be, and a blank; that is most of what a page consists of.
constexpr int LongestNumber = 24;
template <int64_t Precision = 1000>
char* WriteNumber(char* out, double value) {
  const int64_t scaled =
      std::abs(value) < 1e12 ? static_cast<int64_t>(value * Precision + (value < 0 ? -0.5 : 0.5)) : 0;
  int64_t rest = std::abs(scaled) % Precision;
  if (scaled < 0) *out++ = '-';
  out = std::to_chars(out, out + LongestNumber - 1, std::abs(scaled) / Precision).ptr;
  if (rest) *out++ = '.';
  for (int64_t unit = Precision / 10; rest; rest %= unit, unit /= 10) *out++ = static_cast<char>('0' + rest / unit);
  *out++ = ' ';
  return out;
}

inline QByteArray PdfText(const QString& text) {
  QByteArray hex = "<FEFF";
  for (QChar unit : text) hex += QByteArray::number(unit.unicode(), 16).rightJustified(4, '0');
  return hex + '>';
}

// What the letters up to the next EMC say, whatever their font's own table has for them.
inline QByteArray SaysInstead(char32_t code) {
  const char32_t one[] = {code};
  return "/Span<</ActualText" + PdfText(QString::fromUcs4(one, 1)) + ">>BDC ";
}
