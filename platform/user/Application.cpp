#include "platform/user/Application.h"

#include <QGuiApplication>
#include <utility>
#include <vector>

#include "platform/Desktop.h"

namespace {

// Qt takes these wishes from the environment; the programs that this one starts are not to inherit them.
class QtWishes {
 public:
  ~QtWishes() {
    for (const auto& [name, before] : changed_) before.isNull() ? qunsetenv(name) : qputenv(name, before);
  }
  void Set(const char* name, const QByteArray& value) {
    changed_.emplace_back(name, qgetenv(name));
    qputenv(name, value);
  }

 private:
  std::vector<std::pair<const char*, QByteArray>> changed_;
};

}  // namespace

QGuiApplication& Application() {
  if (QGuiApplication* existing = qGuiApp) return *existing;
  QtWishes wishes;
  wishes.Set("QT_ENABLE_HIGHDPI_SCALING", "0");
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
    // Windows are placed in screen coordinates, which only X11 has (also under Wayland, by XWayland).
    bool x11 = qEnvironmentVariableIsSet("DISPLAY");
    wishes.Set("QT_QPA_PLATFORM", x11 ? "xcb" : qEnvironmentVariableIsSet("WAYLAND_DISPLAY") ? "wayland" : "offscreen");
  }
  static int count = 1;
  static char name[] = "veltrano";
  static char* arguments[] = {name, nullptr};
  // Never freed: devices and fonts of other modules may still use it while the program ends.
  auto* application = new QGuiApplication(count, arguments);
  application->setQuitOnLastWindowClosed(false);
  return *application;
}

void ConnectToDesktop() { Application(); }
