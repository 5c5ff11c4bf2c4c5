// Whether the desktop is dark: Qt knows where it has the desktop's theme, else the theme's own settings tell.
#include <QFile>
#include <QGuiApplication>
#include <QPalette>
#include <QStandardPaths>

#include "platform/System.h"
#include "platform/user/Application.h"

namespace {

// The value of a name in an ini file of the user's configuration; empty when there is none.
QByteArray ConfigValue(const char* file, const char* name) {
  QFile config(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/" + file);
  if (!config.open(QIODevice::ReadOnly)) return {};
  for (const QByteArray& line : config.readAll().split('\n')) {
    const qsizetype equals = line.indexOf('=');
    if (equals > 0 && line.left(equals).trimmed() == name) return line.mid(equals + 1).trimmed().toLower();
  }
  return {};
}

}  // namespace

bool DesktopIsDark() {
  if (Application().palette().color(QPalette::Window).lightness() < 128) return true;
  for (const char* file : {"gtk-4.0/settings.ini", "gtk-3.0/settings.ini"}) {
    const QByteArray dark = ConfigValue(file, "gtk-application-prefer-dark-theme");
    if (dark == "1" || dark == "true" || ConfigValue(file, "gtk-theme-name").endsWith("dark")) return true;
  }
  return ConfigValue("kdeglobals", "ColorScheme").contains("dark");
}
