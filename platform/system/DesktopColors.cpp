// Whether the desktop is dark: the settings portal says so, or Qt where it has the desktop's theme, the X11 desktop, or
// the theme's own settings.
#include "platform/DesktopColors.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QFileSystemWatcher>
#include <QGuiApplication>
#include <QPalette>
#include <QStandardPaths>
#include <QThread>
#include <QTimer>

#include "platform/System.h"
#include "platform/User.h"
#include "platform/system/XSettings.h"
#include "platform/user/Application.h"

namespace {

constexpr const char* GtkFiles[] = {"gtk-4.0/settings.ini", "gtk-3.0/settings.ini"};
constexpr const char* KdeFile = "kdeglobals";

QString ConfigPath(const char* file) {
  return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/" + file;
}

// Files are watched with their folders: one that is replaced, or does not exist yet, can't be watched itself.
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

// --- The portal

HWND watching = nullptr;

class Portal {
 public:
  enum Scheme : uint { NoPreference, Dark, Light };

  // The first call waits a moment for the answer; one that comes later counts as a change.
  static Scheme Read() {
    const bool hasBus = qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ||
                        QFileInfo::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus");
    static Portal* const portal = hasBus ? new Portal : nullptr;
    return portal ? portal->Answer() : NoPreference;
  }

 private:
  static constexpr const char *Service = "org.freedesktop.portal.Desktop", *Path = "/org/freedesktop/portal/desktop",
                              *Settings = "org.freedesktop.portal.Settings";

  Portal() {
    Ask();
    for (const QDeadlineTimer moment(20); !reply_.isFinished() && !moment.hasExpired();) QThread::usleep(200);
    // The timer lends its slot. No sender is named: looking up its owner would make the start wait.
    auto* changed = new QTimer(&Application());
    changed->setSingleShot(true);
    QObject::connect(changed, &QTimer::timeout, [this] { Ask(); });
    QDBusConnection::sessionBus().connect({}, Path, Settings, "SettingChanged", changed, SLOT(start()));
  }

  void Ask() {
    QDBusMessage call = QDBusMessage::createMethodCall(Service, Path, Settings, "Read");
    reply_ = QDBusConnection::sessionBus().asyncCall(call << "org.freedesktop.appearance"
                                                          << "color-scheme");
    auto* watcher = new QDBusPendingCallWatcher(reply_, &Application());
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, [watcher] {
      watcher->deleteLater();
      if (watching) PostMessage(watching, WM_SETTINGCHANGE, 0, 0);
    });
  }

  Scheme Answer() {
    if (!reply_.isFinished() || reply_.isError()) return scheme_;
    QVariant value = reply_.value().variant();
    while (value.userType() == qMetaTypeId<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
    return scheme_ = value.toUInt() <= Light ? Scheme(value.toUInt()) : NoPreference;
  }

  QDBusPendingReply<QDBusVariant> reply_;
  Scheme scheme_ = NoPreference;
};

}  // namespace

bool DesktopIsDark() {
  if (const Portal::Scheme scheme = Portal::Read(); scheme != Portal::NoPreference) return scheme == Portal::Dark;
  if (Application().palette().color(QPalette::Window).lightness() < 128) return true;
  if (QString::fromStdString(GetXSettingsTheme()).endsWith("dark", Qt::CaseInsensitive)) return true;
  for (const char* file : GtkFiles) {
    const QByteArray dark = ConfigValue(file, "gtk-application-prefer-dark-theme");
    if (dark == "1" || dark == "true" || ConfigValue(file, "gtk-theme-name").endsWith("dark")) return true;
  }
  return ConfigValue(KdeFile, "ColorScheme").contains("dark");
}

void WatchDesktopColors(HWND window) {
  static QFileSystemWatcher* watcher = nullptr;
  delete std::exchange(watcher, nullptr);
  watching = window;
  WatchXSettings(window ? [window] { PostMessage(window, WM_SETTINGCHANGE, 0, 0); } : std::function<void()>());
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
