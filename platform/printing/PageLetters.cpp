/*
 * Turns the noted letters of a page into PDF text instructions and merges them with the page's
 * other instructions. WriteInto walks the runs in order, copies the instructions that precede each
 * one and has Write put the run's letters behind them. Write fills a buffer of its own thread, so
 * several pages can be written at once on different threads.
 */
#include "platform/printing/PageLetters.h"

#include <array>
#include <span>
#include <string_view>

#include "platform/printing/PdfSyntax.h"

namespace {

// Writes a glyph's number as two bytes of a string.
constexpr int LongestCode = 4;
// Indexed by a byte: what stands for it behind a backslash, or 0 if it goes out as it is. A bare
// bracket or backslash would be read as part of the string's syntax.
constexpr auto BehindBackslash = [] {
  std::array<char, 256> signs{};
  for (const char sign : {'(', ')', '\\'}) signs[static_cast<size_t>(sign)] = sign;
  signs['\r'] = 'r';  // a reader would take it for the end of a line, and for another character
  return signs;
}();
// High byte first: glyph 0x0128 becomes byte 1, then a backslash and an opening bracket.
char* WriteCode(char* out, unsigned glyph) {
  for (const unsigned byte : {glyph >> 8 & 0xFF, glyph & 0xFF}) {
    const char sign = BehindBackslash[byte];
    if (sign) *out++ = '\\';
    *out++ = sign ? sign : static_cast<char>(byte);
  }
  return out;
}

void Write(QByteArray& text, const PageLetters::Run& run, std::span<const PageLetters::Letter> letters) {
  // Upper bounds, since nothing below checks for room: the numbers and operators of the run, and
  // for each letter a shift, its code and two brackets.
  constexpr size_t around = 12 * LongestNumber, each = LongestNumber + LongestCode + 2;
  thread_local std::vector<char> room;
  room.resize(std::max(room.size(), around + letters.size() * each));
  char* out = room.data();
  const auto put = [&](std::string_view part) { out = std::copy(part.begin(), part.end(), out); };
  const auto flush = [&] {
    text.append(room.data(), out - room.data());
    out = room.data();
  };
  put("BT /F");
  out = WriteNumber(out, run.font);
  out = WriteNumber(out, run.em);
  put("Tf ");
  if (run.embolden) {
    put("2 Tr ");
    out = WriteNumber(out, run.em / 26 * std::sqrt(std::abs(run.place.determinant())));
    put("w ");
  }
  const QTransform& place = run.place;
  for (double value : {place.m11(), place.m12(), place.m21(), place.m22()}) out = WriteNumber<1'000'000>(out, value);
  for (double value : {place.dx(), place.dy()}) out = WriteNumber(out, value);
  put("Tm [(");
  const double scale = 1000 / run.em;  // to thousandths of the em
  constexpr double tolerance = 3;      // by which a letter may stand elsewhere
  double at = 0;                       // where the next letter comes to stand by itself
  for (const PageLetters::Letter& letter : letters) {
    // With em 10, a first letter 500 wide leaves at = 500. If the next has x = 5.2, it belongs at
    // 520, so off is -20 and ")-20(" moves it right, as PDF subtracts these numbers.
    if (const double off = at - letter.x * scale; std::abs(off) > tolerance) {
      const auto shift = static_cast<int64_t>(off + (off < 0 ? -0.5 : 0.5));
      *out++ = ')';
      out = std::to_chars(out, out + LongestNumber - 1, shift).ptr;
      *out++ = '(';
      // Takes in the rounded shift, not off, so that the rest left by rounding counts for the next
      // letter and errors don't add up.
      at -= static_cast<double>(shift);
    }
    at += letter.width;
    if (letter.says) {
      // The marks around such a letter can't stand inside the array of a TJ, so the array is
      // closed before and opened again after it.
      flush();
      text += ")]TJ " + SaysInstead(letter.says) + "[(";
    }
    out = WriteCode(out, letter.glyph);
    if (letter.says) {
      flush();
      text += ")]TJ EMC [(";
    }
  }
  put(")]TJ");
  // The rendering mode outlives ET and would embolden the next run too.
  if (run.embolden) put(" 0 Tr");
  put(" ET\n");
  flush();
}

}  // namespace

QByteArray PageLetters::WriteInto(const QByteArray& instructions) const {
  QByteArray text;
  text.reserve(instructions.size() + static_cast<qsizetype>(runs_.size() * 100 + letters_.size() * 6));
  qsizetype written = 0;
  for (size_t i = 0; i < runs_.size(); ++i) {
    // Runs must be in ascending order of their at, or the lengths copied here would become
    // negative.
    const auto& [run, first] = runs_[i];
    const size_t end = i + 1 < runs_.size() ? runs_[i + 1].first : letters_.size();
    text.append(instructions.constData() + written, run.at - written);
    written = run.at;
    Write(text, run, std::span(letters_).subspan(first, end - first));
  }
  return text.append(instructions.constData() + written, instructions.size() - written);
}
