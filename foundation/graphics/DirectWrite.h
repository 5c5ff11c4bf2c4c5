// Text with fractional glyph positions through a second text engine. This platform draws all text in one way, so the
// answer is always "not available", and every user falls back to device contexts.
#pragma once

inline constexpr bool DirectWriteAvailable = false;
