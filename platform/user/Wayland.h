// What Qt doesn't tell of a Wayland desktop is asked of the compositor, on a short connection of its own.
#pragma once

#include <QRect>
#include <string>
#include <vector>

// There a window is not told where it lies: places on the screen hold only between a window and its pop-ups.
bool IsWayland();

struct WaylandScreen {
  QRect Pixels;
  int Scale = 1;
};
struct WaylandFacts {
  std::string KeyMap;  // of the keyboard, as the text that describes it
  std::vector<WaylandScreen> Screens;
  bool DrawsFrames = false;  // round the windows of programs that ask for it
};
WaylandFacts AskWayland();
