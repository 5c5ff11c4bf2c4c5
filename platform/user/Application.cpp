#include "platform/user/Application.h"

#include <QGuiApplication>
#include <algorithm>
#include <clocale>
#include <utility>
#include <vector>

#include "platform/Desktop.h"
#include "platform/user/Desktop.h"
#include "platform/user/Wayland.h"

namespace {

constexpr char ScreenChoice[] = "QT_QPA_PLATFORM";

// Qt takes these wishes from the environment; the programs that this one starts are not to inherit them.
class QtWishes {
 public:
  ~QtWishes() {
    for (const auto& [name, before] : changed_) {
      if (before.isNull())
        qunsetenv(name);
      else
        qputenv(name, before);
    }
  }
  void Set(const char* name, const QByteArray& value) {
    changed_.emplace_back(name, qgetenv(name));
    qputenv(name, value);
  }

 private:
  std::vector<std::pair<const char*, QByteArray>> changed_;
};

// The screens to try, the best first. A Wayland session has an X server too, which places windows more exactly. But
// most sessions enlarge what it shows on scaled screens, and blur it; and where the session itself draws the windows'
// frames, nothing speaks for the detour. The last one is there for want of any: else Qt would abort the program.
QByteArray ChooseScreens() {
  const bool x11 = qEnvironmentVariableIsSet("DISPLAY"), wayland = qEnvironmentVariableIsSet("WAYLAND_DISPLAY");
  if (!x11 || !wayland) return x11 ? "xcb;offscreen" : wayland ? "wayland;offscreen" : "offscreen";
  const WaylandFacts facts = AskWayland();
  const bool scaled = std::ranges::any_of(facts.Screens, [](const WaylandScreen& screen) { return screen.Scale > 1; });
  return scaled || facts.DrawsFrames ? "wayland;xcb;offscreen" : "xcb;wayland;offscreen";
}

}  // namespace

QGuiApplication& Application() {
  if (QGuiApplication* existing = qGuiApp) return *existing;
  QtWishes wishes;
  wishes.Set("QT_ENABLE_HIGHDPI_SCALING", "0");
  if (!qEnvironmentVariableIsSet(ScreenChoice)) wishes.Set(ScreenChoice, ChooseScreens());
  static int count = 1;
  static char name[] = "veltrano";
  static char* arguments[] = {name, nullptr};
  // Never freed: devices and fonts of other modules may still use it while the program ends.
  auto* application = new QGuiApplication(count, arguments);
  application->setQuitOnLastWindowClosed(false);
  // Qt has made the user's locale that of the C library too, which would read "1.5" as 1 where a comma is usual.
  std::setlocale(LC_NUMERIC, "C");
  return *application;
}

bool ConnectToDesktop() {
  Application();
  return !IsHeadless() || qEnvironmentVariableIsSet(ScreenChoice);  // whoever has chosen that knows it
}

void DoWithoutScreen() { qputenv(ScreenChoice, "offscreen"); }
