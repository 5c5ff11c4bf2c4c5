// The sample beside the open list of a box: the style, the font or the size that is marked in it.
#include <algorithm>

#include "commands/keys/HotKeys.h"
#include "commands/keys/ValueHotKeys.h"
#include "commands/toolbars/CommandBoxes.h"
#include "commands/toolbars/SampleDocument.h"
#include "commands/toolbars/ToolbarSettings.h"
#include "document/model/Words.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/ValueCommandIds.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int Margin = 10;  // at 96 pixels per inch
// Points here, half points in UseFont, hence the factors of two: PaintFont asks for at least 2 *
// 16 = 32 halves, and UseFont stops at 2 * 72 = 144.
constexpr int FontPoints = 16, MissingPoints = 12, MaxPoints = 72;
constexpr size_t MaxLetters = 256;

COLORREF GetPaper() { return ColorManager->ActivePalette()[crPaper]; }

// In screen coordinates, because the list is a window of its own and MakeRoom compares it with the
// edges of the screen.
RECT GetListRect(TComboBoxHint& window) {
  COMBOBOXINFO parts;
  window.Combo->Perform(CB_GETCOMBOBOXINFO, 0, &parts);
  RECT list;
  GetWindowRect(parts.hwndList, &list);
  return list;
}

// The room for the sample, on the side of the list that has more.
int GetMaxWidth(TComboBoxHint& window) {
  // On a screen 1920 wide, a list from 300 to 500 leaves 1420 on its right; less two margins of 10
  // that is 1400, and half the screen then limits it to 960.
  const RECT list = GetListRect(window), screen = GetScreenRect();
  const int room = std::max(screen.right - list.right, list.left - screen.left) - 2 * LookPixels(Margin);
  return std::min<int>(room, (screen.right - screen.left) / 2);
}

// Makes the window large enough, and answers where in it the sample stands. Nothing when it will be painted again.
std::optional<RECT> MakeRoom(TComboBoxHint& window, SIZE sample) {
  const RECT list = GetListRect(window), screen = GetScreenRect();
  const int margin = LookPixels(Margin);
  // HintWidth and HintHeight are lower bounds. The limit of a third of the screen holds for the
  // sample alone, so a taller one is cut off at the bottom.
  const int width = std::max<int>(window.HintWidth, sample.cx + 2 * margin);
  const int height =
      std::max<int>(window.HintHeight, std::min(sample.cy + 2 * margin, (screen.bottom - screen.top) / 3));
  // The right side is preferred: with the list ending at 1700 on a screen of 1920, a width of 200
  // stays there, and one of 300 goes to the left.
  const int left = list.right + width <= screen.right ? list.right : list.left - width;
  // A new size calls for a new paint, which measures the same sample, finds the bounds equal and
  // gets its place. The size must therefore depend on nothing that changes between two paints, or
  // the window would go on repainting.
  if (const RECT bounds{left, list.top, left + width, list.top + height}; bounds != window.GetBoundsRect()) {
    window.SetBoundsRect(bounds);
    window.Invalidate();
    return {};
  }
  // Centred, but a sample taller than the window starts at 0, so that its beginning is what
  // remains visible.
  const int top = std::max<int>(0, (height - sample.cy) / 2);
  return RECT{margin, top, width - margin, top + sample.cy};
}

void PaintStyle(TComboBoxHint& window, const TDoc& doc, const TStyle& style) {
  TCharFormat charFormat;
  TParFormat parFormat;
  style.ResolveFormat(&charFormat, &parFormat, TStyle::ListIndents);
  // Where it stands on the page and among its neighbours doesn't show in one line.
  parFormat.Set(ppLeftIndent, std::max(0, -parFormat[ppFirstIndent]));
  // Only a hanging indent survives, with its first line at zero: a first indent of -360 gives a
  // left one of 360 and stays -360, while 200 gives 0 for both.
  parFormat.Set(ppFirstIndent, -parFormat[ppLeftIndent]);
  for (const TParProp prop : {ppRightIndent, ppAlignment, ppSpaceBefore, ppSpaceAfter, ppPageBreakBefore})
    parFormat.Set(prop, 0);
  // Cut before the key is added, so that a very long name can't push the key out.
  std::u16string name = style.DisplayName.substr(0, MaxLetters);
  if (style.HotKey) name += Utf8ToWide(" (" + HotKeyToText(style.HotKey) + ")");

  TSampleDocument sample(doc.Styles);
  sample.AddParagraph(name, charFormat, parFormat);
  SIZE size = sample.Measure(GetMaxWidth(window));
  size.cx += LookPixels(Margin);  // so that the narrower page breaks no line
  if (const std::optional<RECT> place = MakeRoom(window, size)) sample.Paint(window.Canvas.GetHandle(), *place);
}

// Measures with the font the canvas has, so the caller must have set it before. Text wider than
// GetMaxWidth is shortened first, and the window is then fitted to what is left.
void PaintText(TComboBoxHint& window, std::u16string_view text) {
  TCanvas& canvas = window.Canvas;
  const std::u16string shown = canvas.EllipsizeTextW(text.substr(0, MaxLetters), GetMaxWidth(window));
  const SIZE size = canvas.TextExtentW(shown);
  canvas.Brush.SetStyle(bsClear);
  if (const std::optional<RECT> place = MakeRoom(window, size))
    canvas.TextOutW((place->left + place->right - size.cx) / 2, place->top, shown);
}

// The font gets the attributes and the colour of the selection.
void UseFont(TCanvas& canvas, const TCharFormat& format, std::u16string_view name, int halfPoints) {
  // An attribute that is Unset counts as off, just like 0.
  const auto has = [&](TCharProp prop) { return format[prop] != Unset && format[prop] != 0; };
  canvas.Font.SetNameW(name);
  // A negative height means the size of the characters without the internal leading, as points do.
  // At 96 pixels per inch, 32 half points give 32 * 96 / 144, rounded to 21 pixels.
  canvas.Font.SetHeight(-MulDiv(std::min(halfPoints, 2 * MaxPoints), ScreenPixelsPerInch, 2 * 72));
  canvas.Font.SetStyle(static_cast<TFontStyles>((has(cpBold) ? fsBold : 0) | (has(cpItalic) ? fsItalic : 0) |
                                                (has(cpUnderline) ? fsUnderline : 0)));
  const bool automatic = format[cpColor] == Unset || format[cpColor] == AutoColor;
  canvas.Font.SetColor(automatic ? ColorManager->ActivePalette()[crText] : ColorManager->AdaptColor(format[cpColor]));
}

// "Arial (Ctrl+1)"
void PaintFont(TComboBoxHint& window, TDoc& doc, const std::u16string& name) {
  const TRegFont* font = FontManager->FindRegFont(name);
  // Windows would quietly put another font in the place of a missing one, so the message is set in
  // the interface font.
  if (!font || !font->Available) {
    window.Canvas.Font.SetData(GetInterfaceFont());
    window.Canvas.Font.SetSize(MissingPoints);
    window.Canvas.Font.SetColor(MixColors(GetPaper(), ColorManager->ActivePalette()[crText], 144));
    return PaintText(window, u"La police \"" + name + u"\" est indisponible sur ce système");
  }
  const TCharFormat& format = GetShownCharFormat(doc);
  // Small text is enlarged to stay readable: 24 half points become 32, while 48 remain 48.
  UseFont(window.Canvas, format, name, std::max(2 * FontPoints, format[cpSize]));
  const std::u16string text = GetSampleText(doc);
  PaintText(window, text.empty() ? WithKey(name, {TValueHotKey::FontName, name}) : text);
}

}  // namespace

// A selection wins over the word at the caret, and only its first element is read. Mere spaces
// come back as an empty string, on which PaintFont falls back to the name of the font.
std::u16string GetSampleText(TDoc& doc) {
  std::u16string text;
  if (doc.HasSelection()) {
    text = doc.GetText(doc.Selection[0], stPlain);
  } else if (EditOptions.Flags & eoFormatWithoutSelection) {
    text = doc.GetSpanText(GetWordAt(doc, doc.Caret), stPlain);
  }
  TrimSpacesW(text);
  return text;
}

void PaintSymbolPreview(TComboBoxHint& window, const TRegFont& font, char32_t code) {
  window.Canvas.FillRectWithColor(GetPaper(), window.GetClientRect());
  UseFont(window.Canvas, {}, font.Name, 4 * FontPoints);
  std::u16string text;
  // A space keeps the height of a line while the sample stays blank.
  AppendUtf16(text, font.HasCodePoint(code) ? code : U' ');
  PaintText(window, text);
}

void PaintComboPreview(TComboBoxHint& window) {
  // Filled before anything can return, so that no earlier sample remains when there is nothing to
  // show.
  window.Canvas.FillRectWithColor(GetPaper(), window.GetClientRect());
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  TAdvComboBox& box = *window.Combo;
  const int index = box.GetItemIndex();
  const std::u16string text = index >= 0 ? box.GetSelectedTextW() : box.GetTextW();
  // A font can be shown from a name that is only typed. Styles and sizes need a marked item, hence
  // the test of the index after this one.
  if (box.Tag == cmSetFont && !text.empty()) return PaintFont(window, *doc, text);
  if (index < 0) return;
  if (box.Tag == cmSetStyle) {
    if (const int style = doc->Styles.IndexOfDisplayName(text); style >= 0)
      PaintStyle(window, *doc, *doc->Styles[style]);
  } else if (index < std::ssize(GeneralOptions.FontSizes)) {
    const TCharFormat& format = GetShownCharFormat(*doc);
    // The size is found by position and not by its text, so the items of the box must keep the
    // order of FontSizes, which is in half points. Unlike in PaintFont, small sizes aren't
    // enlarged.
    UseFont(window.Canvas, format, FontManager->FontOf(format)->Name,
            GeneralOptions.FontSizes[static_cast<size_t>(index)]);
    PaintText(window,
              WithKey(text, {TValueHotKey::FontSize, {}, GeneralOptions.FontSizes[static_cast<size_t>(index)]}));
  }
}
