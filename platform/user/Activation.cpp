#include "platform/user/Activation.h"

#include <QGuiApplication>
#include <QWindow>
#include <charconv>
#include <cstring>

#include "platform/system/X11.h"
#include "platform/user/Wayland.h"

namespace {

constexpr const char *WaylandName = "XDG_ACTIVATION_TOKEN", *X11Name = "DESKTOP_STARTUP_ID";
std::string activationWord;

void SendToRoot(xcb_connection_t* connection, xcb_window_t window, uint8_t format, std::string_view type,
                const xcb_client_message_data_t& data, uint32_t mask) {
  xcb_client_message_event_t event{XCB_CLIENT_MESSAGE, format, 0, window, X11Atom(connection, type), data};
  xcb_send_event(connection, 0, X11Root(connection), mask, reinterpret_cast<const char*>(&event));
}

// The word ends with the time of the user's click. The desktop compares it with what the user did last; Qt would give
// the time of his last action in this program.
void ActivateAsOfClick(xcb_connection_t* connection, xcb_window_t window, std::string_view word) {
  constexpr std::string_view mark = "_TIME";
  const size_t place = word.rfind(mark);
  uint32_t time = 0;
  if (place == word.npos) return;
  std::from_chars(word.data() + place + mark.size(), word.data() + word.size(), time);
  if (!time) return;  // a Wayland program counts no such time
  xcb_client_message_data_t data{};
  constexpr uint32_t fromProgram = 1;
  data.data32[0] = fromProgram;
  data.data32[1] = time;
  SendToRoot(connection, window, 32, "_NET_ACTIVE_WINDOW", data,
             XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
}

// Ends the desktop's waiting for a new window, which it shows by the mouse pointer.
void TellStarted(xcb_connection_t* connection, xcb_window_t window, const std::string& word) {
  const std::string text = "remove: ID=" + word;
  std::string_view type = "_NET_STARTUP_INFO_BEGIN";
  for (size_t start = 0; start <= text.size(); start += sizeof(xcb_client_message_data_t)) {
    xcb_client_message_data_t data{};
    std::memcpy(&data, text.data() + start, std::min(sizeof data, text.size() - start));
    SendToRoot(connection, window, 8, type, data, XCB_EVENT_MASK_PROPERTY_CHANGE);
    type = "_NET_STARTUP_INFO";
  }
}

}  // namespace

std::string GetActivationWord() {
  std::string word;
  for (const char* name : {X11Name, WaylandName}) {  // some programs set only the older one on Wayland too
    if (const QByteArray value = qgetenv(name); !value.isEmpty()) word = value.toStdString();
  }
  return word;
}

void NoteActivationWord(std::string word) { activationWord = std::move(word); }

void BringToFront(QWindow& window) {
  const std::string word = std::exchange(activationWord, {});
  if (IsWayland()) {
    if (!word.empty()) qputenv(WaylandName, QByteArray::fromStdString(word));  // Qt takes it from there
    return window.requestActivate();
  }
  window.requestActivate();
  xcb_connection_t* connection = X11Connection();
  if (word.empty() || !connection) return;
  const auto id = static_cast<xcb_window_t>(window.winId());
  xcb_change_property(connection, XCB_PROP_MODE_REPLACE, id, X11Atom(connection, "_NET_STARTUP_ID"),
                      X11Atom(connection, "UTF8_STRING"), 8, static_cast<uint32_t>(word.size()), word.data());
  ActivateAsOfClick(connection, id, word);
  TellStarted(connection, id, word);
  xcb_flush(connection);
}
