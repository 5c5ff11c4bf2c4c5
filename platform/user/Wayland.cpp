/*
 * Asks the compositor about its screens, its key map and whether it offers to draw frames, over a
 * connection that lasts for one call of AskWayland. Every object's events reach Inquiry::Hear,
 * which tells them apart by name, fills in the facts and listens to new objects in turn.
 */
#include "platform/user/Wayland.h"

#include <sys/mman.h>
#include <unistd.h>
#include <wayland-client.h>

#include <QGuiApplication>
#include <algorithm>
#include <cstring>

namespace {

std::string ReadText(int file, size_t size) {
  void* memory = mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
  // An empty file ends here too, since a mapping of no bytes fails.
  if (memory == MAP_FAILED) return {};
  const auto* text = static_cast<const char*>(memory);
  std::string copy(text, strnlen(text, size));
  munmap(memory, size);
  return copy;
}

// Each answer of the compositor may bring an object that has more to say.
struct Inquiry {
  WaylandFacts Facts;
  std::vector<wl_proxy*> Objects;
  WaylandScreen Screen;  // that is being told of
  bool IsTurned = false;

  template <class Object>
  void Listen(Object* object) {
    Objects.push_back(reinterpret_cast<wl_proxy*>(object));
    // The inquiry's address is handed over, so it must stay in place until the proxies are
    // destroyed.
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
      inquiry.Facts.DrawsFrames |= values[1].s == std::string_view("zxdg_decoration_manager_v1");
      bind(wl_seat_interface, 1);
      bind(wl_output_interface, WL_OUTPUT_SCALE_SINCE_VERSION);
    } else if (event == "geometry") {
      inquiry.Screen.Pixels.moveTo(values[0].i, values[1].i);
      // The odd transforms are the quarter turns, flipped or not, so this one bit finds them all.
      // The mode tells the size before turning: 1920 by 1080 becomes 1080 by 1920 at "done".
      inquiry.IsTurned = values[7].i & WL_OUTPUT_TRANSFORM_90;
    } else if (event == "mode" && values[0].u & WL_OUTPUT_MODE_CURRENT) {
      inquiry.Screen.Pixels.setSize({values[1].i, values[2].i});
    } else if (event == "scale") {
      inquiry.Screen.Scale = values[0].i;
    } else if (event == "done") {
      if (inquiry.IsTurned) inquiry.Screen.Pixels.setSize(inquiry.Screen.Pixels.size().transposed());
      // Leaves a fresh screen with scale 1 for the next output, which may not tell a scale.
      inquiry.Facts.Screens.push_back(std::exchange(inquiry.Screen, {}));
    } else if (event == "capabilities" && values[0].u & WL_SEAT_CAPABILITY_KEYBOARD) {
      inquiry.Listen(wl_seat_get_keyboard(static_cast<wl_seat*>(object)));
    } else if (event == "keymap") {
      if (inquiry.Facts.KeyMap.empty()) inquiry.Facts.KeyMap = ReadText(values[1].h, values[2].u);
      // The descriptor is ours to close, even when an earlier key map is kept.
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
  // Ends when a round trip brings no new object. With one seat and two screens the count goes from
  // 1 to 4, then to 5 with the keyboard; the third trip brings the key map and nothing to listen
  // to.
  for (size_t heard = 0; heard < inquiry.Objects.size();) {
    heard = inquiry.Objects.size();
    wl_display_roundtrip(display);
  }
  // Proxies must go before their connection does.
  std::ranges::for_each(inquiry.Objects, wl_proxy_destroy);
  wl_display_disconnect(display);
  return inquiry.Facts;
}
