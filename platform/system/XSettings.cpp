#include "platform/system/XSettings.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <algorithm>
#include <cstdlib>

#include "platform/system/X11.h"

namespace {

std::string ReadProperty(xcb_connection_t* connection, xcb_window_t window, xcb_atom_t property, xcb_atom_t type) {
  constexpr uint32_t most = 1 << 16;
  const TX11Reply reply(
      xcb_get_property_reply(connection, xcb_get_property(connection, 0, window, property, type, 0, most), nullptr));
  if (!reply) return {};
  return {static_cast<const char*>(xcb_get_property_value(reply.get())),
          static_cast<size_t>(xcb_get_property_value_length(reply.get()))};
}

std::string ReadSettings(xcb_connection_t* connection) {
  const TX11Reply owner(xcb_get_selection_owner_reply(
      connection, xcb_get_selection_owner(connection, X11Atom(connection, "_XSETTINGS_S0")), nullptr));
  if (!owner || !owner->owner) return {};
  const xcb_atom_t property = X11Atom(connection, "_XSETTINGS_SETTINGS");
  return ReadProperty(connection, owner->owner, property, property);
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

struct Settings {
  std::string Theme;
  int Dpi = 0, UnscaledDpi = 0;  // 1024 to the pixel per inch; 0 when nobody tells
  int WindowScale = 1;
};

Settings Read(xcb_connection_t* connection) {
  const std::string bytes = ReadSettings(connection);
  enum : uint32_t { Integer, String, Color };
  Settings settings;
  SettingsReader reader(bytes);
  reader.Skip(8);
  for (uint32_t count = reader.Number(4); count > 0 && !reader.AtEnd(); --count) {
    const uint32_t type = reader.Number(1);
    reader.Skip(1);
    const std::string name = reader.Text(reader.Number(2));
    reader.Skip(4);
    if (type == String) {
      const std::string value = reader.Text(reader.Number(4));
      if (name == "Net/ThemeName") settings.Theme = value;
    } else if (type == Integer) {
      const int value = static_cast<int>(reader.Number(4));
      if (name == "Xft/DPI") settings.Dpi = value;
      if (name == "Gdk/UnscaledDPI") settings.UnscaledDpi = value;
      if (name == "Gdk/WindowScalingFactor") settings.WindowScale = std::clamp(value, 1, 8);
    } else {
      reader.Skip(8);
    }
  }
  return settings;
}

// "Xft.dpi: 144" among the resources of the root window; 0 without it.
int ReadDpiResource(xcb_connection_t* connection) {
  const std::string bytes = ReadProperty(connection, X11Root(connection), XCB_ATOM_RESOURCE_MANAGER, XCB_ATOM_STRING);
  constexpr std::string_view name = "Xft.dpi:";
  size_t place = bytes.starts_with(name) ? 0 : bytes.find("\n" + std::string(name));
  if (place == bytes.npos) return 0;
  place = bytes.find(':', place) + 1;
  return static_cast<int>(std::strtod(bytes.c_str() + place, nullptr));
}

struct Watcher : QAbstractNativeEventFilter {
  explicit Watcher(xcb_connection_t* connection) : Property(X11Atom(connection, "_XSETTINGS_SETTINGS")) {
    qGuiApp->installNativeEventFilter(this);  // Qt has asked for the events
  }
  xcb_atom_t Property;
  std::function<void()> Changed;
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    const auto* event = static_cast<const xcb_property_notify_event_t*>(message);
    if (type != "xcb_generic_event_t" || (event->response_type & 0x7F) != XCB_PROPERTY_NOTIFY) return false;
    if ((event->atom == Property || event->atom == XCB_ATOM_RESOURCE_MANAGER) && Changed) Changed();
    return false;
  }
};

}  // namespace

std::string GetXSettingsTheme() {
  xcb_connection_t* connection = X11Connection();
  return connection ? Read(connection).Theme : std::string();
}

int GetX11PixelsPerInch() {
  xcb_connection_t* connection = X11Connection();
  if (!connection) return 0;
  const Settings settings = Read(connection);
  const int dpi = settings.UnscaledDpi ? settings.UnscaledDpi * settings.WindowScale : settings.Dpi;
  if (dpi > 0) return (dpi + 512) / 1024;
  const int resource = ReadDpiResource(connection);
  return settings.WindowScale > 1 ? std::max(resource, 96 * settings.WindowScale) : resource;
}

void WatchXSettings(std::function<void()> changed) {
  xcb_connection_t* connection = X11Connection();
  if (!connection) return;
  static Watcher watcher(connection);
  watcher.Changed = std::move(changed);
}
