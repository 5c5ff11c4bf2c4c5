#include "platform/user/SessionEnd.h"

#include <fcntl.h>
#include <unistd.h>

#include <QGuiApplication>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QThread>
#include <csignal>
#include <utility>

#include "platform/user/Input.h"

namespace {

constexpr unsigned Patience = 30;  // seconds

int signalPipe[2];
QtMessageHandler reportMessage = nullptr;

void PassOnSignal(int) {
  const int error = errno;
  const char anything = 0;
  alarm(Patience);  // a program that hangs ends all the same
  [[maybe_unused]] const ssize_t written = write(signalPipe[1], &anything, 1);
  errno = error;
}

// Shutting the machine down, leaving the session, closing the terminal: nobody is there to answer questions.
void ListenToSignals() {
  if (pipe2(signalPipe, O_CLOEXEC | O_NONBLOCK) != 0) return;
  auto* listener = new QSocketNotifier(signalPipe[0], QSocketNotifier::Read, qGuiApp);
  QObject::connect(listener, &QSocketNotifier::activated, [listener] {
    listener->setEnabled(false);
    alarm(0);
    EndSession();
  });
  const auto handle = [](int signal, void (*handler)(int)) {
    struct sigaction action {};
    sigaction(signal, nullptr, &action);
    if (action.sa_handler == SIG_IGN) return;  // as nohup wishes
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART;
    sigaction(signal, &action, nullptr);
  };
  for (const int signal : {SIGTERM, SIGHUP, SIGINT, SIGQUIT}) handle(signal, PassOnSignal);
  // Nobody reads our messages any more, or a file is too large: the writing fails, which is no reason to end. Programs
  // that we start don't inherit a handler, as they would the wish to ignore these.
  for (const int signal : {SIGPIPE, SIGXFSZ}) handle(signal, [](int) {});
}

void EndWithoutScreen() {
  static bool ending = false;
  if (std::exchange(ending, true)) return;
  EndSession(true);
  _exit(1);
}

// When the screen's server dies, Qt says so, and ends the program as soon as this returns. Under Wayland it may be a
// thread of Qt's own that notices.
void HearMessage(QtMsgType type, const QMessageLogContext& context, const QString& text) {
  reportMessage(type, context, text);
  if (!text.startsWith("The X11 connection broke") && !text.startsWith("The Wayland connection")) return;
  if (QThread::currentThread() == qGuiApp->thread()) return EndWithoutScreen();
  QMetaObject::invokeMethod(qGuiApp, EndWithoutScreen, Qt::QueuedConnection);
  sleep(Patience);
}

}  // namespace

void ListenToSessionEnd() {
  QObject::connect(qGuiApp, &QGuiApplication::commitDataRequest, [](QSessionManager& session) {
    if (!QueryEndSession(session.allowsInteraction())) session.cancel();
  });
  // Qt hears of the session's real end as a wish to quit.
  struct QuitFilter : QObject {
    using QObject::QObject;
    bool eventFilter(QObject* target, QEvent* event) override {
      if (event->type() != QEvent::Quit) return false;
      EndSession();
      return true;
    }
  };
  qGuiApp->installEventFilter(new QuitFilter(qGuiApp));
  ListenToSignals();
  reportMessage = qInstallMessageHandler(HearMessage);
}
