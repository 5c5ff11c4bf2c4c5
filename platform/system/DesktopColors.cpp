// Whether the desktop is dark: Qt knows where it has the desktop's theme, else the theme's own settings tell.
#include "platform/DesktopColors.h"

#include <QFile>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QGuiApplication>
#include <QPalette>
#include <QStandardPaths>

#include "platform/System.h"
#include "platform/User.h"
#include "platform/user/Application.h"

namespace {

constexpr const char* GtkFiles[] = {"gtk-4.0/settings.ini", "gtk-3.0/settings.ini"};
constexpr const char* KdeFile = "kdeglobals";

QString ConfigPath(const char* file) {
  return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/" + file;
}

// With their folders: a file that is replaced, or does not exist yet, can't be watched itself.
void WatchConfigFiles(QFileSystemWatcher& watcher) {
  const QStringList watched = watcher.files() + watcher.directories();
  for (const char* file : {GtkFiles[0], GtkFiles[1], KdeFile}) {
    for (const QString& path : {ConfigPath(file), QFileInfo(ConfigPath(file)).path()}) {
      if (!watched.contains(path) && QFileInfo::exists(path)) watcher.addPath(path);
    }
  }
}

// The value of a name in an ini file of the user's configuration; empty when there is none.
QByteArray ConfigValue(const char* file, const char* name) {
  QFile config(ConfigPath(file));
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
  for (const char* file : GtkFiles) {
    const QByteArray dark = ConfigValue(file, "gtk-application-prefer-dark-theme");
    if (dark == "1" || dark == "true" || ConfigValue(file, "gtk-theme-name").endsWith("dark")) return true;
  }
  return ConfigValue(KdeFile, "ColorScheme").contains("dark");
}

void WatchDesktopColors(HWND window) {
  static QFileSystemWatcher* watcher = nullptr;
  delete std::exchange(watcher, nullptr);
  if (!window) return;
  watcher = new QFileSystemWatcher(&Application());
  const auto changed = [window] {
    WatchConfigFiles(*watcher);
    PostMessage(window, WM_SETTINGCHANGE, 0, 0);
  };
  QObject::connect(watcher, &QFileSystemWatcher::fileChanged, changed);
  QObject::connect(watcher, &QFileSystemWatcher::directoryChanged, changed);
  WatchConfigFiles(*watcher);
}
