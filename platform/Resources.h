// What is packed into the program: every file below resources/ (see resources/README.md).
// The folder is the type, the file's name without its extension is the name; case does not matter.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "platform/Types.h"

// The bytes, valid as long as the program runs; data() is null when there is no such resource.
std::string_view FindResource(std::string_view type, std::string_view name);
std::vector<std::string_view> ListResources(std::string_view type);  // the names of one type, sorted

// 32-bit pixels, top row first: blue, green, red, alpha in memory, colours already multiplied by alpha.
struct TPicture32 {
  int Width = 0, Height = 0;
  std::vector<uint32_t> Pixels;
  bool IsEmpty() const { return Pixels.empty(); }
};

// What follows the text's colour in a picture takes textColor (0xRRGGBB), so that it shows on dark backgrounds too.
inline constexpr uint32_t IconTextColor = 0x232629;

// Vector pictures (SVG), drawn sharply for the size asked for, and kept for the next time. Empty when there is no such
// picture, or it cannot be read.
const TPicture32& LoadVectorPicture(std::string_view type, std::string_view name, int width, int height,
                                    uint32_t textColor = IconTextColor);

// The icons of commands, by the names in resources/commands/Commands.txt: size x size pixels.
const TPicture32& LoadIconPicture(std::string_view name, int size, uint32_t textColor = IconTextColor);
