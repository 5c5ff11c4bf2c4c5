// Caps Lock, the layout in use and the keys that are held are the desktop's state; on X11 it can be asked, and its
// extension XKB changes the first two.
#include <xcb/xcb.h>
#define explicit explicit_  // the name of a field in this C header
#include <xcb/xkb.h>
#undef explicit

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <memory>

#include "platform/InputLanguage.h"
#include "platform/system/X11.h"
#include "platform/user/Keyboard.h"
#include "platform/user/Wayland.h"

namespace {

// Null elsewhere than on X11. Qt has asked for the extension and for its events.
xcb_connection_t* XkbConnection() {
  if (!qGuiApp || QGuiApplication::platformName() != "xcb") return nullptr;
  xcb_connection_t* connection = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
  const xcb_query_extension_reply_t* extension = xcb_get_extension_data(connection, &xcb_xkb_id);
  return extension && extension->present ? connection : nullptr;
}

std::unique_ptr<xcb_xkb_get_state_reply_t, decltype(&free)> AskState() {
  xcb_connection_t* connection = XkbConnection();
  if (!connection) return {nullptr, free};
  return {xcb_xkb_get_state_reply(connection, xcb_xkb_get_state(connection, XCB_XKB_ID_USE_CORE_KBD), nullptr), free};
}

// unlocked: the modifiers to release. group: the layout to choose; -1 leaves it.
void ChangeState(uint8_t unlocked, int group) {
  xcb_connection_t* connection = XkbConnection();
  if (!connection) return;
  xcb_xkb_latch_lock_state(connection, XCB_XKB_ID_USE_CORE_KBD, unlocked, 0, group >= 0,
                           static_cast<uint8_t>(std::max(group, 0)), 0, 0, 0);
  xcb_flush(connection);
}

class KeyboardListener : public QAbstractNativeEventFilter {
 public:
  explicit KeyboardListener(uint8_t eventType) : eventType_(eventType) {}
  bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
    const auto* event = static_cast<xcb_xkb_state_notify_event_t*>(message);
    if (event->response_type != eventType_) return false;
    if (event->xkbType == XCB_XKB_STATE_NOTIFY) {
      NoteKeyboardGroup(event->group);
    } else if (event->xkbType == XCB_XKB_MAP_NOTIFY || event->xkbType == XCB_XKB_NEW_KEYBOARD_NOTIFY) {
      NoteNewKeyMap();
    }
    return false;
  }

 private:
  uint8_t eventType_;
};

}  // namespace

void FollowKeyboard() {
  const auto state = AskState();
  if (!state) return;
  NoteKeyboardGroup(state->group);
  static KeyboardListener listener(xcb_get_extension_data(XkbConnection(), &xcb_xkb_id)->first_event);
  qGuiApp->installNativeEventFilter(&listener);
}

void ActivateKeyboardLayout(HKL layout) { ChangeState(0, static_cast<int>(layout >> 16)); }

bool IsCapsLockOn() {
  const auto state = AskState();
  return state ? state->lockedMods & XCB_MOD_MASK_LOCK : GetKeyState(VK_CAPITAL) & 1;
}

void SwitchCapsLockOff() {
  ChangeState(XCB_MOD_MASK_LOCK, -1);
  if (!XkbConnection()) return;
  KeysNow[VK_CAPITAL] &= ~1;
  KeysOfMessage[VK_CAPITAL] &= ~1;
}

// Wayland doesn't tell which ones are held, but there a held key doesn't repeat in the next window either.
void ForgetReleasedKeys() {
  BYTE held[256]{};
  if (xcb_connection_t* connection = X11Connection()) {
    const TX11Reply reply(xcb_query_keymap_reply(connection, xcb_query_keymap(connection), nullptr));
    if (!reply) return;
    for (int scan = 8; scan < 256; ++scan)
      if (reply->keys[scan / 8] >> scan % 8 & 1)
        for (const int meaning : {0, int{Qt::Key_0}}) held[VirtualKeyFor(scan, meaning, false) & 0xFF] = true;
  } else if (!IsWayland()) {
    return;
  }
  for (int key = VK_BACK; key < 256; ++key) {  // those before are the buttons of the mouse
    if (held[key] || key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU) continue;
    NoteKey(KeysNow, key, false);
    NoteKey(KeysOfMessage, key, false);
  }
}
