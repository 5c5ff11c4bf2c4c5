// What it costs to measure texts, which is most of the work of breaking a document into lines.
#include <benchmark/benchmark.h>

#define QT_NO_KEYWORDS
#include <QFontMetricsF>
#include <QGuiApplication>

#include "bench/Main.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/managers/Fonts.h"

namespace {

// The same hundred thousand words are measured by the font manager, by the font manager with
// kerning, and by Qt, and a last benchmark only switches between fonts. The words come from a
// generator with a fixed seed, so each way of measuring gets the same letters in each run. Each
// sum of widths is handed to DoNotOptimize, or the compiler could drop the loops that make it.
std::vector<std::u16string> Words() {
  std::vector<std::u16string> words;
  for (uint32_t seed = 1; words.size() < 100'000; seed = seed * 1664525 + 1013904223) {
    std::u16string word;
    // The top four bits of the seed add 0 to 15 letters to the first three, so words have 3 to 18.
    // Each letter comes from the seed shifted by its place: the first seed, 1, gives 1, 0, 0 and
    // so the word "baa". The seed is unsigned, and its overflow between words simply wraps.
    for (uint32_t i = 0; i < 3 + (seed >> 28); i++) word += static_cast<char16_t>(u'a' + (seed >> (i % 20)) % 26);
    words.push_back(word);
  }
  return words;
}

void WithFontManager(benchmark::State& state) {
  const std::vector<std::u16string> words = Words();
  for (auto _ : state) {
    TSharedFont& font = FontManager->SelectFont(DefaultCharFormat(), -16 * 16);
    int64_t width = 0;
    for (const std::u16string& word : words) {
      for (const char16_t c : word) width += font.GetCharWidth(c);
    }
    benchmark::DoNotOptimize(width);
  }
}
BENCHMARK(WithFontManager)->Name("100,000 words, font manager")->Unit(benchmark::kMicrosecond);

void WithKerning(benchmark::State& state) {
  const std::vector<std::u16string> words = Words();
  for (auto _ : state) {
    TSharedFont& font = FontManager->SelectFont(DefaultCharFormat(), -16 * 16);
    int64_t width = 0;
    for (const std::u16string& word : words) {
      char16_t previous = 0;
      // The exchange hands over the letter before and keeps this one for the next step. For "abc"
      // the pairs are (0, a), (a, b), (b, c).
      for (const char16_t c : word) width += font.GetCharWidth(c) + font.GetKerning(std::exchange(previous, c), c);
    }
    benchmark::DoNotOptimize(width);
  }
}
BENCHMARK(WithKerning)->Name("100,000 words, font manager with kerning")->Unit(benchmark::kMicrosecond);

void WithQt(benchmark::State& state) {
  std::vector<QString> words;
  // The conversion to QString is done beforehand, so that only measuring is timed.
  for (const std::u16string& word : Words()) words.push_back(QString::fromStdU16String(word));
  QFont font("Times New Roman");
  // The same height as the -256 given to the font manager.
  font.setPixelSize(256);
  const QFontMetricsF metrics(font);
  for (auto _ : state) {
    double width = 0;
    for (const QString& word : words) width += metrics.horizontalAdvance(word);
    benchmark::DoNotOptimize(width);
  }
}
BENCHMARK(WithQt)->Name("100,000 words, QFontMetricsF")->Unit(benchmark::kMicrosecond);

void ChangeFormats(benchmark::State& state) {
  TCharFormat formats[8];
  for (int i = 0; i < 8; i++) {
    formats[i] = DefaultCharFormat();
    // The lowest bit of i is bold, the next italic, and the upper half has the smaller size, so
    // the eight formats all differ: 5 is bold, upright and of size 20.
    formats[i][cpBold] = i & 1;
    formats[i][cpItalic] = i >> 1 & 1;
    formats[i][cpSize] = i < 4 ? 24 : 20;
  }
  for (int i = 0; state.KeepRunning(); i = (i + 1) % 8) {
    // The height follows the size: 24 goes with 256 pixels, and 20 with 256 * 20 / 24, about 213.
    benchmark::DoNotOptimize(&FontManager->SelectFont(formats[i], i < 4 ? -256 : -213));
  }
}
BENCHMARK(ChangeFormats)->Name("another font for each run");

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QGuiApplication application(argc, argv);
  RunBenchmarks(argc, argv);
}
