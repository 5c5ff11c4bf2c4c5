// What the desktop library doesn't do on X11 is done on its connection.
#pragma once

#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>
#include <string_view>

template <class Reply>
struct TX11Reply : std::unique_ptr<Reply, decltype(&free)> {
  explicit TX11Reply(Reply* reply) : std::unique_ptr<Reply, decltype(&free)>(reply, free) {}
};

xcb_connection_t* X11Connection();  // null elsewhere than on X11
xcb_atom_t X11Atom(xcb_connection_t* connection, std::string_view name);
xcb_window_t X11Root(xcb_connection_t* connection);
