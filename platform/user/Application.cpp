#include "platform/user/Application.h"

#include <QGuiApplication>

#include "platform/Desktop.h"

QGuiApplication& Application() {
  if (QGuiApplication* existing = qGuiApp) return *existing;
  qputenv("QT_ENABLE_HIGHDPI_SCALING", "0");
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) {
    // Menus and floating windows are placed in screen coordinates, which only X11 has (also under Wayland, by
    // XWayland).
    bool x11 = qEnvironmentVariableIsSet("DISPLAY");
    qputenv("QT_QPA_PLATFORM", x11 ? "xcb" : qEnvironmentVariableIsSet("WAYLAND_DISPLAY") ? "wayland" : "offscreen");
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
