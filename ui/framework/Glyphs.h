// The small signs that menus, trees and buttons share, and the pictures that show how text runs round a picture.
// All are drawn for the size that the screen needs.
#pragma once

#include "foundation/graphics/Bitmap.h"
#include "platform/Resources.h"

// clang-format off
enum TGlyph : int {
  glFolder, glFolderOpen, glDrive, glDriveRemovable, glDriveNetwork,
  glSoundNone, glSound, glSoundOff, glOwnSound, glOwnSoundOff,  // of an event: none, the scheme's, the user's; switched off
  glRecoveryCopy, glRecovered, glEncrypted,                     // of the active document
  glSpelling, glSpellingErrors, glSpellingOff, glSpellingWait1, glSpellingWait2, glSpellingWait3,
  glColorModeAuto, glColorModeLight, glColorModeDark, glColorModeOwn,
  glEdit, glRemoveFormat, glIntoStyle, glDelete, glListFragments, glHideFragments, glReplace,  // what links do
  glOptions, glHelp, glClose, GlyphCount
};
// clang-format on

// Drawn 16 pixels large (at 96 pixels per inch) in the middle of box; a disabled one is pale.
void DrawGlyph(TCanvas& canvas, const RECT& box, int index, bool enabled = true);

// The picture as it is drawn for what can't be used now.
TPicture32 FadedPicture(const TPicture32& picture);

// An icon for windows; DestroyIcon frees it.
HICON CreateIconFrom(const TPicture32& picture);

// How a picture stands in the text (0 inline, 1 square, 2 tight, 3 through, 4 top and bottom, 5 behind, 6 in front) and
// on the page (column * 3 + row). Drawn in the colours of the document when first asked for.
TBitmap& GetWrapSample(int style);
TBitmap& GetPositionSample(int position);
void FreeLayoutSamples();
