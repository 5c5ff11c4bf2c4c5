// How many messages a second, and how long a large window takes to be painted and shown.
#include <benchmark/benchmark.h>

#include "platform/User.h"

namespace {

// Only WM_PAINT is handled here, so the WM_USER messages of the two message benchmarks go on to
// DefWindowProc and cost little beyond their delivery.
LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message != WM_PAINT) return DefWindowProc(window, message, wParam, lParam);
  // Made at the first paint and kept for the process, so later repaints measure the copying and
  // not the making of the bitmap.
  static HDC picture = [] {
    HDC dc = CreateCompatibleDC(nullptr);
    SelectObject(dc, CreateCompatibleBitmap(nullptr, 1600, 900));
    return dc;
  }();
  PAINTSTRUCT paint;
  // BeginPaint also marks the window as painted. Without it WM_PAINT would come back at once, and
  // the loop in TakeAll would not end.
  HDC dc = BeginPaint(window, &paint);
  BitBlt(dc, 0, 0, 1600, 900, picture, 0, 0, SRCCOPY);
  EndPaint(window, &paint);
  return 0;
}

HWND TheWindow() {
  // The benchmarks share one window; the class is registered and the window created at the first
  // call.
  static HWND window = [] {
    WNDCLASSW info;
    info.lpfnWndProc = Procedure;
    info.lpszClassName = u"Bench";
    RegisterClassW(&info);
    return CreateWindowExW(0, u"Bench", u"Bench", WS_POPUP | WS_VISIBLE, 0, 0, 1600, 900, nullptr, nullptr, nullptr);
  }();
  return window;
}

// Runs until the queue is empty, which includes the WM_PAINT that Windows makes up for a window
// with an invalid area.
void TakeAll() {
  MSG message;
  while (PeekMessage(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessage(&message);
}

void SentMessage(benchmark::State& state) {
  HWND window = TheWindow();
  // Sent within one thread, the message is a direct call of the procedure and doesn't touch the
  // queue.
  for (auto _ : state) benchmark::DoNotOptimize(SendMessage(window, WM_USER, 0, 0));
}
BENCHMARK(SentMessage);

void PostedMessageThereAndBack(benchmark::State& state) {
  HWND window = TheWindow();
  // Messages left from the creation of the window would otherwise be what GetMessage takes first,
  // in place of the posted one.
  TakeAll();
  MSG message;
  for (auto _ : state) {
    PostMessage(window, WM_USER, 0, 0);
    GetMessage(&message, nullptr, 0, 0);
    DispatchMessage(&message);
  }
}
BENCHMARK(PostedMessageThereAndBack);

// Painted from a picture in memory, as a document is, and brought to the screen.
void LargeWindowRepainted(benchmark::State& state) {
  HWND window = TheWindow();
  TakeAll();
  for (auto _ : state) {
    // This only marks the area; the painting happens when TakeAll fetches WM_PAINT.
    InvalidateRect(window, nullptr, false);
    TakeAll();
  }
}
BENCHMARK(LargeWindowRepainted)->Unit(benchmark::kMicrosecond);

}  // namespace

BENCHMARK_MAIN();
