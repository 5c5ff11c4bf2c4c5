// How the spotlight shows the text at the caret.
#pragma once

#include "foundation/settings/Options.h"

enum TSpotFlag : uint16_t {  // View.Spotlight
  soBlur = 0x1,              // what lies outside
  soDim1 = 0x2,              // the same, darker from step to step
  soDim2 = 0x4,
  soDim3 = 0x8,
  soDim4 = 0x10,
  soParagraph = 0x20,  // is lit, instead of the line
  soCentre = 0x40,     // it stays in the middle of the window
  soNeverAsked = 0x80,
  soHideCaret = 0x100,
};

// From 0, not at all, to 4.
constexpr int SpotDimLevel(uint16_t flags) {
  return flags & soDim4 ? 4 : flags & soDim3 ? 3 : flags & soDim2 ? 2 : flags & soDim1 ? 1 : 0;
}
