#include "platform/system/XSettings.h"

#include <xcb/xcb.h>

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <cstring>
#include <memory>

#include "platform/user/Application.h"

namespace {

template <class Reply>
using Owned = std::unique_ptr<Reply, decltype(&free)>;

xcb_connection_t* Connection() {
  Application();
  return QGuiApplication::platformName() == "xcb"
             ? qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection()
             : nullptr;
}

xcb_atom_t Atom(xcb_connection_t* connection, std::string_view name) {
  const Owned<xcb_intern_atom_reply_t> reply(
      xcb_intern_atom_reply(connection, xcb_intern_atom(connection, 0, static_cast<uint16_t>(name.size()), name.data()),
                            nullptr),
      free);
  return reply ? reply->atom : xcb_atom_t{};
}

std::string ReadSettings(xcb_connection_t* connection) {
  const Owned<xcb_get_selection_owner_reply_t> owner(
      xcb_get_selection_owner_reply(connection, xcb_get_selection_owner(connection, Atom(connection, "_XSETTINGS_S0")),
                                    nullptr),
      free);
  if (!owner || !owner->owner) return {};
  const xcb_atom_t property = Atom(connection, "_XSETTINGS_SETTINGS");
  constexpr uint32_t most = 1 << 16;
  const Owned<xcb_get_property_reply_t> reply(
      xcb_get_property_reply(connection, xcb_get_property(connection, 0, owner->owner, property, property, 0, most),
                             nullptr),
      free);
  if (!reply) return {};
  return {static_cast<const char*>(xcb_get_property_value(reply.get())),
          static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

// The program's machine and the desktop's may order bytes differently.
class SettingsReader {
 public:
  explicit SettingsReader(const std::string& bytes) : bytes_(bytes), bigEndian_(!bytes.empty() && bytes[0] == 1) {}
  bool AtEnd() const { return place_ >= bytes_.size(); }
  void Skip(size_t count) { place_ += count; }
  uint32_t Number(size_t size) {
    uint32_t value = 0;
    for (size_t i = 0; i < size && place_ + i < bytes_.size(); ++i) {
      const uint32_t byte = static_cast<uint8_t>(bytes_[place_ + i]);
      value |= byte << 8 * (bigEndian_ ? size - 1 - i : i);
    }
    place_ += size;
    return value;
  }
  std::string Text(size_t length) {
    const std::string text = place_ < bytes_.size() ? bytes_.substr(place_, length) : std::string();
    place_ += (length + 3) / 4 * 4;
    return text;
  }

 private:
  const std::string& bytes_;
  bool bigEndian_;
  size_t place_ = 0;
};

struct Watcher : QAbstractNativeEventFilter {
  xcb_atom_t Property = 0;
  std::function<void()> Changed;
  bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override {
    const auto* event = static_cast<const xcb_property_notify_event_t*>(message);
    if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY && event->atom == Property && Changed) Changed();
    return false;
  }
};

}  // namespace

std::string GetXSettingsTheme() {
  xcb_connection_t* connection = Connection();
  const std::string bytes = connection ? ReadSettings(connection) : std::string();
  enum : uint32_t { Integer, String, Color };
  SettingsReader reader(bytes);
  reader.Skip(8);
  for (uint32_t count = reader.Number(4); count > 0 && !reader.AtEnd(); --count) {
    const uint32_t type = reader.Number(1);
    reader.Skip(1);
    const std::string name = reader.Text(reader.Number(2));
    reader.Skip(4);
    if (type == String) {
      const std::string value = reader.Text(reader.Number(4));
      if (name == "Net/ThemeName") return value;
    } else {
      reader.Skip(type == Color ? 8 : 4);
    }
  }
  return {};
}

void WatchXSettings(std::function<void()> changed) {
  xcb_connection_t* connection = Connection();
  if (!connection) return;
  static Watcher watcher;
  if (!watcher.Property) {  // Qt has asked for the events
    watcher.Property = Atom(connection, "_XSETTINGS_SETTINGS");
    qGuiApp->installNativeEventFilter(&watcher);
  }
  watcher.Changed = std::move(changed);
}
