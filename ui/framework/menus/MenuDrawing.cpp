// What an entry of a menu looks like, and how much room it takes.
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Host.h"
#include "ui/framework/menus/Menus.h"

namespace {

// At 96 pixels per inch. An entry: edge, image, text, gap, shortcut, arrow, edge.
constexpr int Edge = 4, Image = 16, ImageColumn = 28, Gap = 28, ArrowColumn = 22, Padding = 5, BarPadding = 9;

struct TCaption {
  std::u16string Text, Shortcut;
  explicit TCaption(std::string_view caption) {
    const size_t tab = caption.find('\t');
    Text = Utf8ToWide(caption.substr(0, tab));
    if (tab != std::string_view::npos) Shortcut = Utf8ToWide(caption.substr(tab + 1));
  }
};

int TextWidth(TCanvas& canvas, const std::u16string& text) {
  RECT rect;
  DrawTextW(canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &rect, DT_SINGLELINE | DT_CALCRECT);
  return rect.right;
}

void DrawTextIn(TCanvas& canvas, const RECT& rect, const std::u16string& text, UINT format) {
  RECT area = rect;
  DrawTextW(canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &area,
            DT_SINGLELINE | DT_VCENTER | DT_NOCLIP | format);
}

void SetBold(TCanvas& canvas, bool bold) {
  if (bold) canvas.Font.SetStyle(canvas.Font.GetStyle() | fsBold);
}

}  // namespace

void TMenuItem::MeasureItem(TCanvas& canvas, bool topLevel, int& width, int& height) {
  SetBold(canvas, default_);
  const TCaption caption(caption_);
  height = canvas.TextHeight() + 2 * LookPixels(Padding);
  if (topLevel) {
    width = TextWidth(canvas, caption.Text) + 2 * LookPixels(BarPadding);
  } else if (IsSeparator()) {
    width = 0;
    height = LookPixels(9);
  } else {
    width = LookPixels(2 * Edge + ImageColumn + ArrowColumn) + TextWidth(canvas, caption.Text);
    if (!caption.Shortcut.empty()) width += LookPixels(Gap) + TextWidth(canvas, caption.Shortcut);
  }
  if (OnMeasureItem) OnMeasureItem(this, canvas, width, height);
}

void TMenuItem::DrawItem(TCanvas& canvas, RECT rect, bool topLevel, UINT state) {
  const TLook& look = Look();
  const bool selected = enabled_ && state & (ODS_SELECTED | ODS_HOTLIGHT);
  canvas.FillRectWithColor(topLevel ? look.Window : look.Menu, rect);
  canvas.Brush.SetStyle(bsClear);
  if (OnDrawItem) {
    OnDrawItem(this, canvas, rect, selected);
    return;
  }
  if (IsSeparator()) {
    const int middle = (rect.top + rect.bottom - look.Line) / 2;
    const RECT line{rect.left + LookPixels(2 * Edge), middle, rect.right - LookPixels(2 * Edge), middle + look.Line};
    canvas.FillRectWithColor(look.Divider, line);
    return;
  }

  const HDC dc = canvas.GetHandle();
  COLORREF text = enabled_ ? look.Text : look.GrayText;
  // On the bar, letters are underlined while the user works with the keyboard; in open menus, always.
  const TMenu* menu = GetParentMenu();
  const bool hide = GeneralOptions.KAccels == 0 && topLevel && menu && menu->GetWindowHandle() &&
                    SendMessage(menu->GetWindowHandle(), WM_QUERYUISTATE, 0, 0) & UISF_HIDEACCEL;
  const UINT format = hide || GeneralOptions.KAccels == 2 ? DT_HIDEPREFIX : 0;
  const TCaption caption(caption_);
  SetBold(canvas, default_);

  if (topLevel) {
    RECT face = rect;
    InflateRect(&face, 0, -LookPixels(2));
    if (selected) DrawFlatFace(dc, face, state & ODS_SELECTED ? lsPressed : lsHot);
    canvas.Font.SetColor(text);
    DrawTextIn(canvas, rect, caption.Text, DT_CENTER | format);
    return;
  }

  if (selected) {
    RECT face = rect;
    InflateRect(&face, -LookPixels(Edge), 0);
    FillRoundRect(dc, face, look.Radius, look.Selection, look.Selection);
    text = look.SelectionText;
  } else if (!enabled_ && state & ODS_SELECTED) {  // the arrows stop here too, to hear why it is grey
    RECT face = rect;
    InflateRect(&face, -LookPixels(Edge), 0);
    FillRoundRect(dc, face, look.Radius, look.Menu, look.Border);
  }
  const int size = LookPixels(Image);
  const int left = rect.left + LookPixels(Edge) + (LookPixels(ImageColumn) - size) / 2;
  const int top = (rect.top + rect.bottom - size) / 2;
  const RECT box{left, top, left + size, top + size};
  if (ImageIndex >= 0 || GlyphIndex >= 0) {
    if (checked_) {
      RECT frame = box;
      InflateRect(&frame, LookPixels(3), LookPixels(3));
      FillRoundRect(dc, frame, look.Radius, selected ? MixColors(look.Selection, look.SelectionText, 48) : look.Pressed,
                    selected ? look.SelectionText : look.Accent);
    }
    if (ImageIndex >= 0) {
      InterfaceHost().DrawCommandImage(canvas, box, ImageIndex, enabled_);
    } else {
      DrawGlyph(canvas, box, GlyphIndex, enabled_);
    }
  } else if (checked_) {
    DrawCheckMark(canvas.GetHandle(), box, text);
  }

  canvas.Font.SetColor(text);
  RECT area{rect.left + LookPixels(Edge + ImageColumn), rect.top, rect.right - LookPixels(Edge + ArrowColumn),
            rect.bottom};
  DrawTextIn(canvas, area, caption.Text, format);
  if (!caption.Shortcut.empty()) {
    area.right = rect.right - LookPixels(3 * Edge);
    if (!selected) canvas.Font.SetColor(MixColors(look.Menu, text, 168));
    DrawTextIn(canvas, area, caption.Shortcut, DT_RIGHT | DT_NOPREFIX);
  }
  if (!items_.IsEmpty()) {
    const RECT arrow{rect.right - LookPixels(Edge + ArrowColumn), rect.top, rect.right - LookPixels(Edge), rect.bottom};
    DrawArrow(canvas.GetHandle(), arrow, arRight, text);
  }
}
