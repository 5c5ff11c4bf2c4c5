// The look of everything that is drawn by hand: standard controls, menus, scroll bars, and the program's own controls.
// It is flat, has soft corners, and follows from one colour and the screen's resolution; shapes are smooth at any size.
#pragma once

#include <vector>

#include "platform/Gdi.h"
#include "platform/Resources.h"

struct TLook {
  bool Dark = false;
  int PixelsPerInch = 96;
  int Line = 1;    // thickness of lines and frames
  int Radius = 4;  // of corners

  COLORREF Window;  // behind controls: forms, dialogs, bars
  COLORREF Field;   // where one types or chooses: edit fields, lists
  COLORREF Menu;    // menus and other things that open over the rest
  COLORREF Text, GrayText;
  COLORREF Border;   // of fields, buttons and menus
  COLORREF Divider;  // quieter than a border: separators, frames of groups
  COLORREF Button, ButtonHot, ButtonPressed;
  COLORREF Hot, Pressed;  // behind a flat button, a tab, an entry of a menu bar that the mouse is over, or presses
  COLORREF Accent, AccentHot, AccentText;  // checks, the default button, focus
  COLORREF Selection, SelectionText;       // chosen entries and text
  COLORREF InactiveSelection;              // the same without the focus; the text keeps its colour
  COLORREF Hint, HintText;
  COLORREF Scroll, ScrollHot, ScrollPressed;  // the thumb of a scroll bar
};

const TLook& Look();
// Computes the look from the colour of the interface (dark when it is) and makes the system's colours follow. Whoever
// calls it repaints the windows.
void SetLook(COLORREF interfaceColor, int pixelsPerInch);
// Sizes are given at 96 pixels per inch.
int LookPixels(int size);

// How a part stands; flags that may be combined.
enum TLookState : UINT {
  lsNormal = 0,
  lsHot = 1,
  lsPressed = 2,
  lsDisabled = 4,
  lsFocused = 8,
  lsDefault = 16,
  lsChecked = 32,
  lsMixed = 64
};

// ---- Parts of controls. What is drawn fills the rectangle; the text over it is the caller's.
void DrawButtonFace(HDC dc, const RECT& rect, UINT state);
COLORREF ButtonTextColor(UINT state);
void DrawFlatFace(HDC dc, const RECT& rect, UINT state);    // toolbar buttons, tabs: nothing while at rest
void DrawFieldFrame(HDC dc, const RECT& rect, UINT state);  // filled with the field's colour
void DrawFocusFrame(HDC dc, const RECT& rect);              // for what has no frame of its own to light up
void DrawCheckBox(HDC dc, const RECT& rect, UINT state);    // the largest square in the middle, at most LookPixels(16)
void DrawRadioButton(HDC dc, const RECT& rect, UINT state);
void DrawScrollThumb(HDC dc, const RECT& rect, UINT state);

// ---- Signs, in the middle of the rectangle, as large as the text beside them wants them
enum TArrow { arLeft, arUp, arRight, arDown };
void DrawArrow(HDC dc, const RECT& rect, TArrow direction, COLORREF color);
void DrawCheckMark(HDC dc, const RECT& rect, COLORREF color);
void DrawCross(HDC dc, const RECT& rect, COLORREF color);

// ---- Smooth shapes
// A rectangle with round corners; pass the same colour twice for no border. CLR_NONE as fill leaves the inside alone.
void FillRoundRect(HDC dc, const RECT& rect, int radius, COLORREF fill, COLORREF border);
void FillCircle(HDC dc, const RECT& rect, COLORREF fill, COLORREF border);
struct TShapePoint {
  float X, Y;
};
// A line with round ends and corners through points given in a square of 16 units, scaled to the rectangle's height.
void DrawSign(HDC dc, const RECT& rect, const std::vector<TShapePoint>& points, float thickness, COLORREF color);

// A picture of the resources, with its transparency.
void DrawPicture(HDC dc, int x, int y, const TPicture32& picture);

// amount of 256 parts of b in a
COLORREF MixColors(COLORREF a, COLORREF b, int amount);
bool IsDarkColor(COLORREF color);
