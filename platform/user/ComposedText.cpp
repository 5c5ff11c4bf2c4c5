/*
 * Notes the time of each X key press before Qt handles it, and queues composed text under the
 * latest one. The text leaves in order of arrival, either just before a later key or click is
 * recorded or when the event loop reaches the queued call. Until a press has been noted, text goes
 * straight to AddInput.
 */
#include "platform/user/ComposedText.h"

#include <xcb/xcb.h>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <deque>
#include <optional>

namespace {

struct KeyClock : QAbstractNativeEventFilter {
  std::optional<uint32_t> lastPress;
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr int sentByClient = 0x80;
    const auto* key = static_cast<xcb_key_press_event_t*>(message);
    // The type is compared first, as only then does message point to an xcb event. The mask lets
    // presses sent by other clients count too.
    if (type == "xcb_generic_event_t" && (key->response_type & ~sentByClient) == XCB_KEY_PRESS) lastPress = key->time;
    return false;
  }
};
KeyClock* keyClock = nullptr;

struct Held {
  InputRecord record;
  uint32_t time;  // of the key that ended it
};
std::deque<Held> held;

void ReleaseFirst() {
  AddInput(std::move(held.front().record));
  held.pop_front();
}

}  // namespace

void ListenToKeyTimes() { qGuiApp->installNativeEventFilter(keyClock = new KeyClock); }

void AddComposedText(InputRecord record) {
  if (!keyClock || !keyClock->lastPress) return AddInput(std::move(record));
  held.push_back({std::move(record), *keyClock->lastPress});
  const auto releaseAll = [] {
    while (!held.empty()) ReleaseFirst();
  };
  QMetaObject::invokeMethod(qGuiApp, releaseAll, Qt::QueuedConnection);  // runs when the queue has been emptied
}

// The signed difference survives the wrap of the 32-bit clock: 5 minus 4294967290 gives 11, so 5
// is later. Text of the same time stays held.
void ReleaseComposedText(uint32_t desktopTime) {
  while (!held.empty() && static_cast<int32_t>(desktopTime - held.front().time) > 0) ReleaseFirst();
}
