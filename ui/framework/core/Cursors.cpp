/*
 * Turns a cursor index into a handle, making each cursor when it is first asked for and keeping it
 * in the application's table. Desktop shapes are loaded from the system; the others are composed
 * by DrawCursor from named vector pictures at the current look's size. When the pixels per inch
 * change, GetCursor first has FreeCursors drop the drawn ones, so they are made again at the new
 * size.
 */
#include "ui/framework/core/Cursors.h"

#include "platform/Look.h"
#include "ui/framework/App.h"

namespace {

// Either a shape of the desktop's, or pictures laid over one another. The first says where the pointer points.
struct TCursorShape {
  // When not 0 it decides, and Pictures is ignored.
  int System = 0;
  std::string_view Pictures = {};
};

// Indexed by TCursor, so the order must match that enumeration; an entry put in or left out shifts
// the meaning of all that follow.
const TCursorShape shapes[CursorCount] = {
    {IDC_ARROW},
    {IDC_ARROW},
    {IDC_SIZENESW},
    {IDC_SIZENS},
    {IDC_SIZENWSE},
    {IDC_SIZEWE},
    {IDC_WAIT},
    {IDC_NO},
    {0, "Arrow Text"},
    {IDC_IBEAM},
    {0, "BeamItalic"},
    {0, "ArrowRight"},
    {0, "Arrow Text Plus"},
    {0, "Beam Brush"},
    {0, "BeamItalic Brush"},
    {0, "Arrow Brush"},
    {0, "ArrowRight Brush"},
    {0, "Hand"},
    {0, "Fist"},
    {0, "Magnifier"},
    {IDC_HAND},
    {0, "Beam Marker"},
    {0, "BeamItalic Marker"},
    {0, "Arrow Marker"},
    {0, "ArrowRight Marker"},
    {0, "Beam FontColor"},
    {0, "BeamItalic FontColor"},
    {0, "Arrow FontColor"},
    {0, "ArrowRight FontColor"},
    {0, "Pipette"},
    {0, "ScrollDot ScrollUp ScrollLeft"},
    {0, "ScrollDot ScrollUp"},
    {0, "ScrollDot ScrollUp ScrollRight"},
    {0, "ScrollDot ScrollLeft"},
    {0, "ScrollDot ScrollUp ScrollDown ScrollLeft ScrollRight"},
    {0, "ScrollDot ScrollRight"},
    {0, "ScrollDot ScrollDown ScrollLeft"},
    {0, "ScrollDot ScrollDown"},
    {0, "ScrollDot ScrollDown ScrollRight"},
    {0, "ScrollRing ScrollDot ScrollUp ScrollDown ScrollLeft ScrollRight"},
    {0, "Arrow Cross"},
    {0, "Shift"},
    {0, "ArrowRight Bullets"},
    {0, "Arrow Note"},
    {0, "GapClose"},
    {0, "GapOpen"},
    {0, "CellArrow"},
    {0, "CellArrow Brush"},
    {0, "CellArrow Marker"},
    {0, "CellArrow FontColor"},
    {0, "ColumnArrow"},
    {0, "ColumnArrow Brush"},
    {0, "ColumnArrow Marker"},
    {0, "ColumnArrow FontColor"},
    {0, "SplitRows"},
    {0, "SplitColumns"},
    {0, "Move"},
    {0, "Spotlight Beam"},
    {0, "Arrow Picture"},
    {0, "Move Picture"},
    {0, "Anchor"},
    {0, "CrossHair Plus"},
    {0, "CrossHair Minus"},
    {0, "CrossHair Move"},
};

// In the square of 32 units in which they are drawn. Others point with their middle, at 12, 12.
struct THotSpot {
  std::string_view Picture;
  int X, Y;
};
// Names are compared whole, so "Arrow" does not match "ArrowRight".
constexpr THotSpot hotSpots[] = {{"Arrow", 4, 3},         {"ArrowRight", 20, 3}, {"CellArrow", 20, 4},
                                 {"ColumnArrow", 12, 20}, {"Magnifier", 11, 11}, {"Pipette", 4, 20},
                                 {"ScrollDot", 16, 16},   {"ScrollRing", 16, 16}};

HCURSOR DrawCursor(std::string_view pictures) {
  const int size = LookPixels(32);
  std::vector<DWORD> pixels(static_cast<size_t>(size) * static_cast<size_t>(size));
  THotSpot hotSpot{{}, 12, 12};
  for (bool first = true; !pictures.empty(); first = false) {
    const std::string_view name = pictures.substr(0, pictures.find(' '));
    // Takes off the name and the space after it. The last name has no space, so the minimum keeps
    // the cut within the string: for "Text" it is 4, not 5.
    pictures.remove_prefix(std::min(name.size() + 1, pictures.size()));
    // Only the first picture sets the hot spot: "Arrow Text Plus" points at 4, 3 like the plain
    // arrow.
    if (first) {
      for (const THotSpot& known : hotSpots) {
        if (known.Picture == name) hotSpot = known;
      }
    }
    const TPicture32& picture = LoadVectorPicture("cursors", name, size, size);
    for (size_t i = 0; i < picture.Pixels.size(); ++i) {
      // Premultiplied: what lies below shows as far as the new pixel lets it through.
      const DWORD above = picture.Pixels[i], below = pixels[i], through = 255 - (above >> 24);
      DWORD mixed = 0;
      // Goes through all four bytes, alpha included. A half covering pixel of alpha 128 over an
      // opaque one lets 127 through, giving 128 + 255 * 127 / 255 = 255, opaque again. The cap
      // keeps a sum over 255 from spilling into the next byte.
      for (int shift = 0; shift < 32; shift += 8)
        mixed |= std::min<DWORD>(255, (above >> shift & 255) + (below >> shift & 255) * through / 255) << shift;
      pixels[i] = mixed;
    }
  }
  // The hot spot grows with the picture, rounded down: at size 48, 20, 3 becomes 30, 4.
  return CreateCursor(hotSpot.X * size / 32, hotSpot.Y * size / 32, size, size, pixels.data());
}

}  // namespace

HCURSOR TApp::GetCursor(int index) {
  if (index < 0 || index >= CursorCount) index = crDefault;
  static int drawnFor = 0;  // pixels per inch
  // On the first call drawnFor is 0, so this frees a table that is still empty. After a change of
  // resolution, handles of drawn cursors handed out earlier are no longer valid and must be
  // fetched again.
  if (std::exchange(drawnFor, Look().PixelsPerInch) != Look().PixelsPerInch) FreeCursors();
  HCURSOR& cursor = cursors_[static_cast<size_t>(index)];
  if (!cursor) cursor = shapes[index].System ? LoadCursor(shapes[index].System) : DrawCursor(shapes[index].Pictures);
  return cursor;
}

void TApp::FreeCursors() {
  for (size_t i = 0; i < cursors_.size(); ++i) {
    // Cursors loaded from the system are shared and not ours to destroy, so they stay in the
    // table. Drawn ones leave a null behind, which makes GetCursor draw them anew.
    if (cursors_[i] && !shapes[i].System) DestroyCursor(std::exchange(cursors_[i], nullptr));
  }
}
