/*
 * Turns one interface colour and a resolution into a full palette, and paints flat, antialiased
 * control parts with it through Qt. SetLook fills the shared `look`, then passes its colours on to
 * the system colour table. The drawing functions read `look` directly and only Look() fills it on
 * demand, so one of these two has to run before anything is drawn. Parts pick their colours from
 * the state flags and end in PaintShape for areas or DrawSign for strokes, and both paint through
 * PaintOn.
 */
#include "platform/Look.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

#include "platform/gdi/Surface.h"

namespace {

// Static storage starts out zeroed, so the colours, which have no initializer, are 0 until SetLook
// runs. Look() relies on this to notice an unset palette.
TLook look;

QColor ToQt(COLORREF color) { return QColor(GetRValue(color), GetGValue(color), GetBValue(color)); }

COLORREF Lighter(COLORREF color, int amount) { return MixColors(color, RGB(255, 255, 255), amount); }
COLORREF Darker(COLORREF color, int amount) { return MixColors(color, RGB(0, 0, 0), amount); }

// The order of assignments matters: many colours are mixed from Window, Field, Text or Button,
// which must already hold their new values. Amounts are parts of 256, so Lighter(base, 216) keeps
// only 40 parts of the base.
void SetColors(COLORREF base) {
  look.Dark = IsDarkColor(base);
  if (look.Dark) {
    look.Window = base;
    look.Field = Darker(base, 56);
    look.Menu = Lighter(base, 12);
    look.Text = RGB(238, 240, 242);
    look.GrayText = MixColors(base, look.Text, 112);
    look.Border = Lighter(base, 58);
    look.Divider = Lighter(base, 30);
    look.Button = Lighter(base, 22);
    look.ButtonHot = Lighter(base, 34);
    look.ButtonPressed = Lighter(base, 12);
    look.Hot = Lighter(base, 24);
    look.Pressed = Lighter(base, 38);
    look.Accent = RGB(86, 156, 255);
    look.AccentHot = RGB(116, 174, 255);
    look.AccentText = RGB(10, 20, 36);
    look.Selection = RGB(38, 104, 200);
    look.Hint = Lighter(base, 34);
  } else {
    // White itself would leave nothing to tell a field from what surrounds it.
    look.Window = MixColors(base, RGB(32, 44, 66), 11);
    // With a white base Field stays 255, 255, 255, while Window has just become 246, 246, 247;
    // that small step is what sets a field apart.
    look.Field = Lighter(base, 216);
    look.Menu = Lighter(base, 190);
    look.Text = RGB(28, 31, 36);
    look.GrayText = MixColors(look.Window, look.Text, 118);
    look.Border = Darker(look.Window, 56);
    look.Divider = Darker(look.Window, 26);
    look.Button = Lighter(base, 216);
    look.ButtonHot = MixColors(look.Button, RGB(32, 44, 66), 9);
    look.ButtonPressed = MixColors(look.Button, RGB(32, 44, 66), 26);
    look.Hot = MixColors(look.Window, RGB(32, 44, 66), 17);
    look.Pressed = MixColors(look.Window, RGB(32, 44, 66), 34);
    look.Accent = RGB(22, 108, 220);
    look.AccentHot = RGB(50, 130, 236);
    look.AccentText = RGB(255, 255, 255);
    look.Selection = look.Accent;
    look.Hint = look.Menu;
  }
  // These hold for both branches and mix from Window, Field and Text, so they must come after the
  // branch has set them.
  look.SelectionText = RGB(255, 255, 255);
  look.InactiveSelection = MixColors(look.Field, look.Text, 36);
  look.HintText = look.Text;
  look.Scroll = MixColors(look.Window, look.Text, 72);
  look.ScrollHot = MixColors(look.Window, look.Text, 112);
  look.ScrollPressed = MixColors(look.Window, look.Text, 148);
}

// What the program asks for by index follows the look.
void SetSystemColors() {
  // Mind the names: COLOR_WINDOW gets look.Field, the ground of edit fields and lists, while
  // look.Window goes to COLOR_BTNFACE. The button highlight takes Divider in a dark look because
  // Field is darker than Window there and could not serve as a light edge.
  const std::pair<int, COLORREF> colors[] = {{COLOR_SCROLLBAR, look.Window},
                                             {COLOR_BACKGROUND, look.Divider},
                                             {COLOR_MENU, look.Menu},
                                             {COLOR_MENUBAR, look.Window},
                                             {COLOR_MENUTEXT, look.Text},
                                             {COLOR_MENUHILIGHT, look.Selection},
                                             {COLOR_WINDOW, look.Field},
                                             {COLOR_WINDOWTEXT, look.Text},
                                             {COLOR_WINDOWFRAME, look.Border},
                                             {COLOR_ACTIVEBORDER, look.Window},
                                             {COLOR_INACTIVEBORDER, look.Window},
                                             {COLOR_APPWORKSPACE, look.Divider},
                                             {COLOR_HIGHLIGHT, look.Selection},
                                             {COLOR_HIGHLIGHTTEXT, look.SelectionText},
                                             {COLOR_BTNFACE, look.Window},
                                             {COLOR_BTNTEXT, look.Text},
                                             {COLOR_BTNSHADOW, look.Border},
                                             {COLOR_BTNHIGHLIGHT, look.Dark ? look.Divider : look.Field},
                                             {COLOR_3DDKSHADOW, look.Border},
                                             {COLOR_3DLIGHT, look.Window},
                                             {COLOR_GRAYTEXT, look.GrayText},
                                             {COLOR_HOTLIGHT, look.Accent},
                                             {COLOR_INFOBK, look.Hint},
                                             {COLOR_INFOTEXT, look.HintText}};
  for (const auto& [index, color] : colors) SetSysColors(1, &index, &color);
}

// The middle square of a rectangle, at most size wide.
RECT MiddleSquare(const RECT& rect, int size) {
  // The square shrinks to the shorter side when the rectangle is smaller than size. In one 19 wide
  // and 30 high, size 16 stays 16 and starts 1 from the left and 7 from the top; the odd pixel is
  // left over on the right.
  size = std::min({size, static_cast<int>(rect.right - rect.left), static_cast<int>(rect.bottom - rect.top)});
  const int left = rect.left + (rect.right - rect.left - size) / 2,
            top = rect.top + (rect.bottom - rect.top - size) / 2;
  return {left, top, left + size, top + size};
}

// Shared frame for filled shapes: it sets up brush and pen, and draw adds only the outline. Equal
// fill and border mean no pen, so the fill takes the whole rectangle. An empty or inverted
// rectangle draws nothing.
void PaintShape(HDC dc, const RECT& rect, COLORREF fill, COLORREF border,
                const std::function<void(QPainter&, QRectF)>& draw) {
  if (rect.right <= rect.left || rect.bottom <= rect.top) return;
  // The lambda captures parameters by reference, so it must run before PaintOn returns.
  PaintOn(dc, [&](QPainter& painter) {
    painter.setRenderHint(QPainter::Antialiasing);
    QRectF area(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
    painter.setBrush(fill == CLR_NONE ? QBrush(Qt::NoBrush) : QBrush(ToQt(fill)));
    if (border == fill) {
      painter.setPen(Qt::NoPen);
    } else {
      const double line = look.Line;
      painter.setPen(QPen(ToQt(border), line));
      // A pen is centred on its path, so half of it would fall outside the rectangle. Moving each
      // side in by half a line, 0.5 for a line of 1, keeps the border inside.
      area.adjust(line / 2, line / 2, -line / 2, -line / 2);
    }
    draw(painter, area);
  });
}

// A disabled chosen box is filled with GrayText, so its mark takes the window colour to stand out
// from it.
COLORREF MarkColor(UINT state) { return state & lsDisabled ? look.Window : look.AccentText; }

// Box and circle: filled with the accent once chosen.
std::pair<COLORREF, COLORREF> ChoiceColors(UINT state) {
  // Returns fill and border, for check boxes and radio buttons alike. Disabled is tested first and
  // overrides the rest, and pressed wins over hot. A chosen box gets the same colour twice, which
  // PaintShape takes as no border.
  const bool chosen = state & (lsChecked | lsMixed);
  if (state & lsDisabled)
    return chosen ? std::pair(look.GrayText, look.GrayText) : std::pair(look.Window, look.Divider);
  if (chosen) {
    const COLORREF color = state & lsPressed ? Darker(look.Accent, 32) : state & lsHot ? look.AccentHot : look.Accent;
    return {color, color};
  }
  const COLORREF fill = state & lsPressed ? look.ButtonPressed : look.Field;
  return {fill, state & (lsHot | lsFocused) ? look.Accent : MixColors(look.Border, look.Text, 64)};
}

}  // namespace

const TLook& Look() {
  // Both palettes set a Text other than 0, so this default of white at 96 runs only before the
  // first SetLook. The reference returned is to the shared palette: a later SetLook changes what
  // its holder sees.
  if (!look.Text && !look.Window) SetLook(RGB(255, 255, 255), 96);
  return look;
}

void SetLook(COLORREF interfaceColor, int pixelsPerInch) {
  // Must come first, as LookPixels reads it for the radius.
  look.PixelsPerInch = pixelsPerInch;
  // Whole division keeps lines at full pixels: 144 per inch still gives 1, 192 gives 2. The lower
  // limit keeps lines visible below 96.
  look.Line = std::max(1, pixelsPerInch / 96);
  look.Radius = LookPixels(4);
  SetColors(interfaceColor);
  SetSystemColors();
}

// Multiplies before dividing, so that fractions of the scale count: 16 at 120 per inch gives 20.
// The remainder is cut off, so 5 gives 6.
int LookPixels(int size) { return size * look.PixelsPerInch / 96; }

void DrawButtonFace(HDC dc, const RECT& rect, UINT state) {
  COLORREF fill = look.Button, border = look.Border;
  // The first matching state decides: disabled, default, checked, pressed, hot. The default and
  // checked branches therefore look at pressed and hot themselves.
  if (state & lsDisabled) {
    fill = look.Window, border = look.Divider;
  } else if (state & lsDefault) {
    fill = border = state & lsPressed ? Darker(look.Accent, 32) : state & lsHot ? look.AccentHot : look.Accent;
  } else if (state & lsChecked) {
    fill = MixColors(look.Button, look.Accent, state & (lsHot | lsPressed) ? 72 : 48);
    border = MixColors(look.Border, look.Accent, 160);
  } else if (state & lsPressed) {
    fill = look.ButtonPressed;
  } else if (state & lsHot) {
    fill = look.ButtonHot;
  }
  FillRoundRect(dc, rect, look.Radius, fill, border);
  if (state & lsFocused) {
    RECT inner = rect;
    // A default button is already filled with the accent, so its focus ring moves inside by two
    // lines and takes AccentText. On other buttons the accent ring is painted over the normal
    // border.
    if (state & lsDefault) InflateRect(&inner, -2 * look.Line, -2 * look.Line);
    FillRoundRect(dc, inner, look.Radius, CLR_NONE, state & lsDefault ? look.AccentText : look.Accent);
  }
}

COLORREF ButtonTextColor(UINT state) {
  // Tests disabled before default, as DrawButtonFace does, so that the text fits the face chosen
  // there.
  return state & lsDisabled ? look.GrayText : state & lsDefault ? look.AccentText : look.Text;
}

void DrawFlatFace(HDC dc, const RECT& rect, UINT state) {
  if (state & lsDisabled) return;
  if (state & (lsPressed | lsChecked)) {
    FillRoundRect(dc, rect, look.Radius, look.Pressed, look.Pressed);
  } else if (state & lsHot) {
    FillRoundRect(dc, rect, look.Radius, look.Hot, look.Hot);
  }
}

void DrawFieldFrame(HDC dc, const RECT& rect, UINT state) {
  const COLORREF fill = state & lsDisabled ? look.Window : look.Field;
  const COLORREF border = state & lsDisabled  ? look.Divider
                          : state & lsFocused ? look.Accent
                          : state & lsHot     ? MixColors(look.Border, look.Text, 80)
                                              : look.Border;
  FillRoundRect(dc, rect, look.Radius, fill, border);
}

void DrawFocusFrame(HDC dc, const RECT& rect) { FillRoundRect(dc, rect, look.Radius, CLR_NONE, look.Accent); }

void DrawCheckBox(HDC dc, const RECT& rect, UINT state) {
  const RECT box = MiddleSquare(rect, LookPixels(16));
  const auto [fill, border] = ChoiceColors(state);
  FillRoundRect(dc, box, std::max(2, look.Radius * 3 / 4), fill, border);
  // Mixed is tested first, so a box with both flags shows the dash and not the check mark.
  if (state & lsMixed) {
    DrawSign(dc, box, {{4.5, 8}, {11.5, 8}}, 1.75, MarkColor(state));
  } else if (state & lsChecked) {
    DrawCheckMark(dc, box, MarkColor(state));
  }
}

void DrawRadioButton(HDC dc, const RECT& rect, UINT state) {
  const RECT box = MiddleSquare(rect, LookPixels(16));
  const auto [fill, border] = ChoiceColors(state);
  FillCircle(dc, box, fill, border);
  if (state & lsChecked) {
    // The dot leaves 5/16 free on each side: in a circle 16 wide the inset is 5 and the dot is 6
    // wide.
    const int inset = (box.right - box.left) * 5 / 16;
    FillCircle(dc, {box.left + inset, box.top + inset, box.right - inset, box.bottom - inset}, MarkColor(state),
               MarkColor(state));
  }
}

void DrawScrollThumb(HDC dc, const RECT& rect, UINT state) {
  const COLORREF color = state & lsPressed ? look.ScrollPressed : state & lsHot ? look.ScrollHot : look.Scroll;
  // A radius of half the shorter side rounds the ends fully: a thumb of 8 by 40 gets 4, whether it
  // lies or stands.
  FillRoundRect(dc, rect, static_cast<int>(std::min(rect.right - rect.left, rect.bottom - rect.top)) / 2, color, color);
}

void DrawArrow(HDC dc, const RECT& rect, TArrow direction, COLORREF color) {
  // Indexed by TArrow, so the rows must keep the order of that enum.
  static const std::vector<TShapePoint> arrows[] = {{{9.75, 4.5}, {6.25, 8}, {9.75, 11.5}},   // left
                                                    {{4.5, 9.75}, {8, 6.25}, {11.5, 9.75}},   // up
                                                    {{6.25, 4.5}, {9.75, 8}, {6.25, 11.5}},   // right
                                                    {{4.5, 6.25}, {8, 9.75}, {11.5, 6.25}}};  // down
  DrawSign(dc, rect, arrows[direction], 1.4f, color);
}

void DrawCheckMark(HDC dc, const RECT& rect, COLORREF color) {
  DrawSign(dc, rect, {{4, 8.25}, {7, 11.25}, {12.25, 5.25}}, 1.75f, color);
}

void DrawCross(HDC dc, const RECT& rect, COLORREF color) {
  // Two calls, because DrawSign joins all its points into one line.
  DrawSign(dc, rect, {{4.5, 4.5}, {11.5, 11.5}}, 1.4f, color);
  DrawSign(dc, rect, {{11.5, 4.5}, {4.5, 11.5}}, 1.4f, color);
}

void FillRoundRect(HDC dc, const RECT& rect, int radius, COLORREF fill, COLORREF border) {
  PaintShape(dc, rect, fill, border,
             [&](QPainter& painter, QRectF area) { painter.drawRoundedRect(area, radius, radius); });
}

void FillCircle(HDC dc, const RECT& rect, COLORREF fill, COLORREF border) {
  PaintShape(dc, rect, fill, border, [](QPainter& painter, QRectF area) { painter.drawEllipse(area); });
}

void DrawSign(HDC dc, const RECT& rect, const std::vector<TShapePoint>& points, float thickness, COLORREF color) {
  // The 16 units map to a centred square of at most LookPixels(16), so a larger rectangle doesn't
  // enlarge the sign. At 144 per inch with enough room the square is 24 and the scale 1.5: a point
  // at 8 lands 12 from its edge, and a thickness of 1.4 becomes 2.1.
  const RECT box = MiddleSquare(rect, LookPixels(16));
  const double scale = (box.right - box.left) / 16.0;
  PaintOn(dc, [&](QPainter& painter) {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ToQt(color), thickness * scale, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    QPolygonF line;
    for (const TShapePoint point : points) line << QPointF(box.left + point.X * scale, box.top + point.Y * scale);
    painter.drawPolyline(line);
  });
}

void DrawPicture(HDC dc, int x, int y, const TPicture32& picture) {
  if (picture.IsEmpty()) return;
  // QImage only wraps this buffer and copies nothing, so the picture must stay alive and unchanged
  // while it is drawn. Rows follow each other without padding, 4 bytes a pixel, with colours
  // already multiplied by alpha.
  const QImage image(reinterpret_cast<const uchar*>(picture.Pixels.data()), picture.Width, picture.Height,
                     picture.Width * 4, QImage::Format_ARGB32_Premultiplied);
  PaintOn(dc, [&](QPainter& painter) { painter.drawImage(x, y, image); });
}

COLORREF MixColors(COLORREF a, COLORREF b, int amount) {
  // 0 gives a and 256 exactly b; outside that range a channel can leave 0 to 255. Division cuts
  // towards zero, so a result in between stops on the side of a: from 255 to 0 with 56 parts is
  // 255 - 55 = 200.
  const auto mix = [amount](int x, int y) { return x + (y - x) * amount / 256; };
  return RGB(mix(GetRValue(a), GetRValue(b)), mix(GetGValue(a), GetGValue(b)), mix(GetBValue(a), GetBValue(b)));
}

bool IsDarkColor(COLORREF color) {
  // Weighs the channels by how bright they look, with weights that add up to 1000. Gray 128
  // reaches the limit exactly and counts as light, 127 as dark; pure red is dark with 76245, pure
  // green light with 149685.
  return GetRValue(color) * 299 + GetGValue(color) * 587 + GetBValue(color) * 114 < 128 * 1000;
}
