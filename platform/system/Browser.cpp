#include "platform/Browser.h"

#include <QFile>
#include <QProcess>
#include <QStandardPaths>

#include "platform/System.h"

namespace {

// How its entry among the desktop's programs starts it.
QStringList BrowserCommand() {
  constexpr int longestWait = 5000;  // milliseconds
  QProcess question;
  question.start("xdg-settings", {"get", "default-web-browser"});
  if (!question.waitForFinished(longestWait)) return {};
  const QString entry = QString::fromUtf8(question.readAllStandardOutput()).trimmed();
  QFile file(entry.isEmpty() ? entry : QStandardPaths::locate(QStandardPaths::ApplicationsLocation, entry));
  if (!file.open(QIODevice::ReadOnly)) return {};
  while (!file.atEnd()) {
    const QString line = QString::fromUtf8(file.readLine()).trimmed();
    if (line.startsWith("Exec=")) return QProcess::splitCommand(line.mid(5));
  }
  return {};
}

}  // namespace

bool OpenInBrowser(std::string_view address) {
  const QString page = QString::fromUtf8(address.data(), static_cast<qsizetype>(address.size()));
  std::vector<std::u16string> command;
  bool named = false;
  for (const QString& word : BrowserCommand()) {
    const bool place = word.size() == 2 && word[0] == '%';
    if (place && !QString("uUfF").contains(word[1])) continue;
    named |= place;
    command.push_back((place ? page : word).toStdU16String());
  }
  if (command.empty()) return false;
  if (!named) command.push_back(page.toStdU16String());
  return StartProgram(command);
}
