/*
 * Builds xkbcommon key maps and hands them out as shared pointers. The desktop's map comes as text
 * from the Wayland session, from the core keyboard of the X server, or from the environment; the
 * country's is made from a layout name. Nothing is kept between calls, and a failed step ends in a
 * null pointer.
 */
#include "platform/user/KeyMap.h"

#include <xkbcommon/xkbcommon-x11.h>

#include <QGuiApplication>

#include "platform/Nls.h"
#include "platform/nls/Locale.h"
#include "platform/system/X11.h"
#include "platform/user/Wayland.h"

namespace {

using Context = std::unique_ptr<xkb_context, decltype(&xkb_context_unref)>;

Context NewContext() { return {xkb_context_new(XKB_CONTEXT_NO_FLAGS), xkb_context_unref}; }

std::shared_ptr<xkb_keymap> Share(xkb_keymap* map) {
  // Takes over the caller's one reference; the last copy gives it back.
  return map ? std::shared_ptr<xkb_keymap>(map, xkb_keymap_unref) : nullptr;
}

xkb_keymap* ReadFromX11(xkb_context* context) {
  xcb_connection_t* connection = X11Connection();
  const int32_t keyboard = xkb_x11_get_core_keyboard_device_id(connection);
  return keyboard < 0 ? nullptr
                      : xkb_x11_keymap_new_from_device(context, connection, keyboard, XKB_KEYMAP_COMPILE_NO_FLAGS);
}

}  // namespace

std::shared_ptr<xkb_keymap> GetDesktopKeyMap() {
  // The map holds a reference of its own to the context, which may therefore go on return.
  const Context context = NewContext();
  if (!context) return nullptr;
  xkb_keymap* map = nullptr;
  if (IsWayland()) {
    map = xkb_keymap_new_from_string(context.get(), AskWayland().KeyMap.c_str(), XKB_KEYMAP_FORMAT_TEXT_V1,
                                     XKB_KEYMAP_COMPILE_NO_FLAGS);
  } else if (QGuiApplication::platformName() == "xcb") {
    map = ReadFromX11(context.get());
  } else {  // without a screen, that of the environment (XKB_DEFAULT_LAYOUT)
    map = xkb_keymap_new_from_names(context.get(), nullptr, XKB_KEYMAP_COMPILE_NO_FLAGS);
  }
  return Share(map);
}

std::shared_ptr<xkb_keymap> GetKeyMapOfCountry() {
  const Context context = NewContext();
  if (!context) return nullptr;
  const std::string locale = IcuLocale(GetUserDefaultLCID());  // "fr_FR"; layouts are called by countries
  // "fr_FR" gives "fr". Without a "_", npos + 1 is 0 and the whole name is taken.
  const std::string country = QString::fromStdString(locale.substr(locale.rfind('_') + 1)).toLower().toStdString();
  const xkb_rule_names names{nullptr, nullptr, country.c_str(), "", ""};
  return Share(xkb_keymap_new_from_names(context.get(), &names, XKB_KEYMAP_COMPILE_NO_FLAGS));
}
