#include "platform/system/X11.h"

#include <QGuiApplication>

#include "platform/user/Application.h"

xcb_connection_t* X11Connection() {
  const auto* x11 = Application().nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->connection() : nullptr;
}

xcb_atom_t X11Atom(xcb_connection_t* connection, std::string_view name) {
  const xcb_intern_atom_cookie_t asked =
      xcb_intern_atom(connection, 0, static_cast<uint16_t>(name.size()), name.data());
  const TX11Reply reply(xcb_intern_atom_reply(connection, asked, nullptr));
  return reply ? reply->atom : xcb_atom_t{};
}

xcb_window_t X11Root(xcb_connection_t* connection) {
  return xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
}
