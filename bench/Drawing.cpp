// Text, fills and block copies a second, beside the same text drawn by Qt.
#include <benchmark/benchmark.h>

#include <QFont>
#include <QGuiApplication>
#include <QImage>
#include <QPainter>

#include "platform/Gdi.h"

namespace {

// Text, fills and copies go to bitmaps in memory, with no window, and the results are operations a
// second. Screen holds such a bitmap with a white ground and a font of 16 pixels, and QtText
// prepares a QImage of the same size and font, so that the two ways of drawing a line can be
// compared.
constexpr int width = 1600, height = 900, letters = 80;
const char16_t line[] = u"Portez ce vieux whisky au juge blond qui fume, puis buvez un thé à cinq heures !!";

struct Screen {
  Screen() {
    BITMAPINFO info{};
    info.bmiHeader.biWidth = width;
    // A negative height puts the top row first in memory.
    info.bmiHeader.biHeight = -height;
    info.bmiHeader.biBitCount = 32;
    Bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &Bits);
    SelectObject(DC, Bitmap);
    RECT all{0, 0, width, height};
    FillRect(DC, &all, GetStockObject(WHITE_BRUSH));
    LOGFONTW font;
    font.lfHeight = -16;
    std::u16string_view name = u"Liberation Serif";
    std::copy(name.begin(), name.end(), font.lfFaceName);
    SelectObject(DC, CreateFontIndirectW(&font));
    SetBkMode(DC, TRANSPARENT);
  }
  ~Screen() {
    // The context goes first, because a bitmap cannot be deleted while it is selected into one.
    DeleteDC(DC);
    DeleteObject(Bitmap);
  }
  // This initializer runs before the body of the constructor, which already selects into the
  // context.
  HDC DC = CreateCompatibleDC(nullptr);
  HBITMAP Bitmap = nullptr;
  void* Bits = nullptr;
};

void TextWithAdvances(benchmark::State& state) {
  Screen screen;
  int advances[letters], y = 0;
  GetTextExtentExPointW(screen.DC, line, letters, 0, nullptr, advances, nullptr);
  // The call above gives the distance from the start to the end of each letter, but ExtTextOutW
  // wants the width of each letter alone. Going backwards keeps the left neighbour whole until it
  // has been subtracted: 7, 15, 20 becomes 7, 8, 5.
  for (int i = letters - 1; i > 0; --i) advances[i] -= advances[i - 1];
  // The line moves down by 20 pixels and returns to 0 after 780, so it stays inside the bitmap.
  for (auto _ : state) ExtTextOutW(screen.DC, 10, y = (y + 20) % 800, 0, nullptr, line, letters, advances);
  state.SetItemsProcessed(state.iterations());
}

void QtText(benchmark::State& state) {
  QImage image(width, height, QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  QFont font("Liberation Serif");
  font.setPixelSize(16);
  painter.setFont(font);
  QString text = QString::fromUtf16(line, letters);
  int y = 0;
  // Qt takes y as the baseline and GDI as the top of the line, hence the 16 pixels more.
  for (auto _ : state) painter.drawText(10, (y = (y + 20) % 800) + 16, text);
  state.SetItemsProcessed(state.iterations());
}

void TextWidth(benchmark::State& state) {
  Screen screen;
  SIZE size;
  for (auto _ : state) GetTextExtentPoint32W(screen.DC, line, letters, &size);
  state.SetItemsProcessed(state.iterations());
}

void Fill(benchmark::State& state) {
  Screen screen;
  RECT rect{100, 100, 300, 200};
  for (auto _ : state) FillRect(screen.DC, &rect, GetStockObject(GRAY_BRUSH));
  state.SetItemsProcessed(state.iterations());
}

void CopyWholeWindow(benchmark::State& state) {
  Screen from, to;
  for (auto _ : state) BitBlt(to.DC, 0, 0, width, height, from.DC, 0, 0, SRCCOPY);
  state.SetItemsProcessed(state.iterations());
}

void ShrinkPhotograph(benchmark::State& state) {
  Screen from, to;
  SetStretchBltMode(to.DC, HALFTONE);
  for (auto _ : state) StretchBlt(to.DC, 0, 0, 700, 400, from.DC, 0, 0, width, height, SRCCOPY);
  state.SetItemsProcessed(state.iterations());
}

BENCHMARK(TextWithAdvances);
BENCHMARK(QtText);
BENCHMARK(TextWidth);
BENCHMARK(Fill);
BENCHMARK(CopyWholeWindow);
BENCHMARK(ShrinkPhotograph);

}  // namespace

int main(int argc, char** argv) {
  // Qt reads this when the application is constructed, so it must be set before.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QGuiApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
