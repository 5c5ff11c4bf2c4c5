/*
 * Asks the clipboard's owner which formats it offers (TARGETS), over an X connection of its own.
 * AskClipboardOwner sends the question, and ClipboardOwnerAnswers may then wait briefly for the
 * reply. The reply is handled in Read, reached either from the event loop through the socket
 * notifier or from Wait. Where there is no X11 connection, the owner counts as having answered.
 */
#include "platform/user/ClipboardOwner.h"

#include <poll.h>

#include <QGuiApplication>
#include <QSocketNotifier>
#include <algorithm>
#include <utility>

#include "platform/system/X11.h"

namespace {

// It has a connection of its own: Qt would take the answer for one to its questions.
class Question {
 public:
  // If the connection fails, notifier_ stays null, Ask answers at once and Wait reports true.
  Question() : connection_(xcb_connect(nullptr, nullptr)) {
    if (xcb_connection_has_error(connection_)) return;
    clipboard_ = X11Atom(connection_, "CLIPBOARD");
    targets_ = X11Atom(connection_, "TARGETS");
    notifier_ = std::make_unique<QSocketNotifier>(xcb_get_file_descriptor(connection_), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { Read(); });
  }

  void Ask(std::function<void()> answered) {
    if (!notifier_) return answered();
    // Each question has its window, by which its answer is known.
    if (window_) xcb_destroy_window(connection_, window_);
    // An answer to an earlier question names the destroyed window, so Read passes over it.
    window_ = xcb_generate_id(connection_);
    xcb_create_window(connection_, 0, window_, X11Root(connection_), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_convert_selection(connection_, window_, clipboard_, targets_, targets_, XCB_CURRENT_TIME);
    // xcb only buffers requests; without the flush nobody would have been asked while Wait polls.
    xcb_flush(connection_);
    answered_ = std::move(answered);
    offersNothing_ = false;
    patience_ = 1000;
  }

  bool Wait(int milliseconds) {
    // Events that xcb has already taken from the socket would not wake poll, so they are read
    // first.
    Read();
    if (answered_ && patience_ > 0) {
      pollfd answer{xcb_get_file_descriptor(connection_), POLLIN, 0};
      poll(&answer, 1, std::min(milliseconds, patience_));
      // The full time is charged even if poll returns sooner. Calls with 300 leave 700, 400, 100,
      // then -200; the fourth waits at most 100 and later ones not at all.
      patience_ -= milliseconds;
      Read();
    }
    return !answered_ && !offersNothing_;
  }

 private:
  void Read() {
    if (!notifier_) return;
    while (const TX11Reply event{xcb_poll_for_event(connection_)}) {
      // The top bit marks an event sent by another client, as selection answers are: 31 arrives as
      // 159.
      if ((event->response_type & 0x7F) != XCB_SELECTION_NOTIFY) continue;
      const auto& answer = *reinterpret_cast<const xcb_selection_notify_event_t*>(event.get());
      if (answer.requestor != window_) continue;
      offersNothing_ = answer.property == XCB_NONE;
      // answered_ is emptied before the call, so the callback can ask anew without its new
      // question being wiped out.
      if (const std::function<void()> answered = std::exchange(answered_, nullptr)) answered();
    }
    if (xcb_connection_has_error(connection_)) notifier_.reset();
  }

  xcb_connection_t* connection_;
  xcb_atom_t clipboard_ = 0, targets_ = 0;
  xcb_window_t window_ = 0;
  std::unique_ptr<QSocketNotifier> notifier_;  // null without a connection
  std::function<void()> answered_;             // null when nothing is asked
  bool offersNothing_ = false;                 // or there is no owner
  int patience_ = 0;                           // milliseconds for which the answer may still be waited for
};

Question* TheQuestion() {
  static Question* const question = X11Connection() ? new Question : nullptr;
  return question;
}

}  // namespace

void AskClipboardOwner(std::function<void()> answered) {
  Question* question = TheQuestion();
  if (question)
    question->Ask(std::move(answered));
  else
    answered();
}

bool ClipboardOwnerAnswers(int milliseconds) {
  Question* question = TheQuestion();
  return !question || question->Wait(milliseconds);
}
