// Option bits that only the painting of documents and the options dialog know.
#pragma once

#include <cstdint>

// In GeneralOptions.FlagsDOff
constexpr uint32_t goWideMarginDots = 0x4;
constexpr uint32_t goPictureFrames = 0x1000;  // on the screen, frames stand in for pictures

// In EditOptions.Flags
constexpr uint32_t eoScrollAhead = 0x40;  // the text scrolls before the caret reaches the window's edge
