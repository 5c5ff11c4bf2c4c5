#include "platform/user/Wayland.h"

#include <sys/mman.h>
#include <unistd.h>
#include <wayland-client.h>
#include <xkbcommon/xkbcommon.h>

#include <QGuiApplication>
#include <algorithm>
#include <cstring>

namespace {

std::vector<std::string> ReadLayoutTitles(int file, size_t size) {
  void* memory = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  if (memory == MAP_FAILED) return {};
  const auto* text = static_cast<const char*>(memory);
  xkb_context* context = xkb_context_new(XKB_CONTEXT_NO_DEFAULT_INCLUDES);
  xkb_keymap* keymap = context ? xkb_keymap_new_from_buffer(context, text, strnlen(text, size),
                                                            XKB_KEYMAP_FORMAT_TEXT_V1, XKB_KEYMAP_COMPILE_NO_FLAGS)
                               : nullptr;
  std::vector<std::string> titles;
  for (xkb_layout_index_t i = 0; keymap && i < xkb_keymap_num_layouts(keymap); ++i) {
    const char* title = xkb_keymap_layout_get_name(keymap, i);
    titles.push_back(title ? title : "");
  }
  xkb_keymap_unref(keymap);
  xkb_context_unref(context);
  munmap(memory, size);
  return titles;
}

// Each answer of the compositor may bring an object that has more to say.
struct Inquiry {
  WaylandFacts Facts;
  std::vector<wl_proxy*> Objects;

  template <class Object>
  void Listen(Object* object) {
    Objects.push_back(reinterpret_cast<wl_proxy*>(object));
    wl_proxy_add_dispatcher(Objects.back(), Hear, this, nullptr);
  }

  static int Hear(const void* self, void* object, uint32_t, const wl_message* message, wl_argument* values) {
    Inquiry& inquiry = *static_cast<Inquiry*>(const_cast<void*>(self));
    const std::string_view event = message->name;
    if (event == "global") {
      const auto bind = [&](const wl_interface& kind, uint32_t version) {
        if (std::strcmp(values[1].s, kind.name) != 0 || values[2].u < version) return;
        inquiry.Listen(wl_registry_bind(static_cast<wl_registry*>(object), values[0].u, &kind, version));
      };
      bind(wl_seat_interface, 1);
      bind(wl_output_interface, WL_OUTPUT_SCALE_SINCE_VERSION);
    } else if (event == "scale") {
      inquiry.Facts.Scale = std::max(inquiry.Facts.Scale, values[0].i);
    } else if (event == "capabilities" && values[0].u & WL_SEAT_CAPABILITY_KEYBOARD) {
      inquiry.Listen(wl_seat_get_keyboard(static_cast<wl_seat*>(object)));
    } else if (event == "keymap") {
      if (inquiry.Facts.Layouts.empty()) inquiry.Facts.Layouts = ReadLayoutTitles(values[1].h, values[2].u);
      close(values[1].h);
    }
    return 0;
  }
};

}  // namespace

bool IsWayland() { return QGuiApplication::platformName().startsWith("wayland"); }

WaylandFacts AskWayland() {
  wl_display* display = wl_display_connect(nullptr);
  if (!display) return {};
  Inquiry inquiry;
  inquiry.Listen(wl_display_get_registry(display));
  for (size_t heard = 0; heard < inquiry.Objects.size();) {
    heard = inquiry.Objects.size();
    wl_display_roundtrip(display);
  }
  std::ranges::for_each(inquiry.Objects, wl_proxy_destroy);
  wl_display_disconnect(display);
  return inquiry.Facts;
}
