// The entries of all galleries, and the gallery of columns.
#include "commands/toolbars/Galleries.h"

#include <algorithm>

#include "commands/Commands.h"
#include "document/view/PageMiniature.h"
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int Margin = 6, CaptionHeight = 22;  // at 96 pixels per inch
constexpr int MaxRows = 12;

void DrawEntry(const TGalleryEntry& entry, TCanvas& canvas, RECT rect, bool selected) {
  const TLook& look = Look();
  InflateRect(&rect, -LookPixels(2), -LookPixels(2));
  // An entry can be selected and current at once: the selection sets the strength of the fill,
  // being current sets the colour of the edge.
  if (selected || entry.Current) {
    FillRoundRect(canvas.GetHandle(), rect, look.Radius, MixColors(look.Menu, look.Accent, selected ? 72 : 32),
                  entry.Current ? look.Accent : MixColors(look.Menu, look.Accent, 72));
  }
  // The rectangle has already shrunk by 2, so Margin - 2 puts the picture 6 from the entry's edge
  // at 96 pixels per inch, as GetGalleryEntryHeight reckons.
  const int left = (rect.left + rect.right - entry.Picture.cx) / 2, top = rect.top + LookPixels(Margin - 2);
  RECT picture{left, top, left + entry.Picture.cx, top + entry.Picture.cy};
  const RECT caption{rect.left, picture.bottom, rect.right, rect.bottom};
  const std::u16string text = canvas.EllipsizeTextW(entry.Caption, rect.right - rect.left);
  canvas.Font.SetColor(look.Text);
  canvas.TextOutW((rect.left + rect.right - canvas.TextWidthW(text)) / 2, canvas.TextTopInRect(caption), text);
  entry.Paint(canvas, picture);
  // The frame comes after the picture, which would otherwise paint over it.
  FillRoundRect(canvas.GetHandle(), picture, 0, CLR_NONE, look.Border);
}

// --- Columns

// The order is that of the captions; "Gauche" and "Droite" have a narrow column at that side.
constexpr int PresetColumns[] = {1, 3, 5, NarrowLeftColumn, 2, 4, 6, NarrowRightColumn};

// The format is that of the preset when it has as many columns, and the narrow one at the same side.
bool HasPreset(const TSectionFormat& format, const TSectionFormat& preset) {
  // Gives 1 when the first column is clearly wider, -1 when the second is and 0 otherwise. Widths
  // of 2000 and 6000 give -1; a difference of 80 counts as equal. Further columns are not
  // compared.
  const auto balance = [](const TSectionFormat& each) {
    constexpr int32_t noticeable = 100;  // twips
    const int32_t difference =
        each.ColumnCount < 2 || each.EqualWidth ? 0 : each.Columns[0].Width - each.Columns[1].Width;
    return (difference > noticeable) - (difference < -noticeable);
  };
  return format.ColumnCount == preset.ColumnCount && balance(format) == balance(preset);
}

void ApplyColumnsPreset(TSectionFormat preset) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  TApplyScope scope = apWholeDocument;
  GetApplyScopes(*doc, ~(1u << apFromHere), scope);
  // The preset is a copy, so the one held by the menu entry keeps its value for the next click.
  if (preset.EqualWidth) preset.EqualWidth = KeepEqualColumns;
  doc->SetViewMode(vmPageLayout);
  doc->Do.ApplySectionFormat(scope, preset);
  Host().RequestUIUpdate();
}

}  // namespace

int GetGalleryEntryHeight(int pictureHeight, bool withCaption) {
  // At 96 pixels per inch this adds 12 to the picture, or 12 + 22 - 3 = 31 with a caption.
  return pictureHeight + LookPixels(2 * Margin + (withCaption ? CaptionHeight - Margin / 2 : 0));
}

void AddGalleryEntry(TMenuItem& items, TGalleryEntry entry) {
  TMenuItem& item = AddMenuEntry(items, EscapeCaption(WideToUtf8(entry.Caption)), entry.Click);
  // Both handlers hold their own copy of the entry, because the menu measures and draws after this
  // function has returned.
  item.OnMeasureItem = [entry](TMenuItem*, TCanvas&, int& width, int& height) {
    width = entry.Picture.cx + LookPixels(2 * Margin);
    height = GetGalleryEntryHeight(entry.Picture.cy, !entry.Caption.empty());
  };
  item.OnDrawItem = [entry](TMenuItem*, TCanvas& canvas, const RECT& rect, bool selected) {
    DrawEntry(entry, canvas, rect, selected);
  };
}

int CountGalleryRows(int entryHeight, const RECT& button) {
  const RECT area = GetWorkArea();
  // The roomier side of the button counts, below or above it. With 700 left and entries of 60
  // there are 11 rows; 900 would give 15 and is cut to 12. The height must not be 0.
  const int room = std::max(area.bottom - button.bottom, button.top - area.top) - LookPixels(2 * Margin);
  return std::clamp(room / entryHeight, 1, MaxRows);
}

void ArrangeMenuColumns(TMenuItem& items, int maxRows) {
  // Both divisions round up: 13 entries with at most 12 rows make 2 columns of 7 and 6. The
  // minimum of one column keeps an empty menu from dividing by zero, and maxRows must be at least
  // 1.
  const int count = items.GetCount(), columns = std::max(1, (count + maxRows - 1) / maxRows);
  const int rows = (count + columns - 1) / columns;
  for (int i = rows; i < count; i += rows) items.GetItem(i)->SetBreak(mbkColumn);
}

void AddColumnPresets(TMenuItem& items, const TDropDownCall& call) {
  TDoc& doc = call.Doc;
  constexpr int longSide = 84, miniatureMargin = 10, rows = 4;
  const TPageSetup page = GetCaretPageSetup(doc);
  const int32_t longer = std::max(page.Width, page.Height);
  // The longer side of the page gets the full length and the other follows in proportion: a page
  // of 12000 by 16000 becomes 63 by 84 at 96 pixels per inch.
  const SIZE size{MulDiv(LookPixels(longSide), page.Width, longer), MulDiv(LookPixels(longSide), page.Height, longer)};
  const TSectionFormat current = GetCommonSectionFormat(doc);
  // The index also picks the caption, so the two arrays must agree in order and length. Four rows
  // put the eight presets into two columns, each ending with an uneven pair.
  for (size_t i = 0; i < std::size(PresetColumns); i++) {
    const TSectionFormat preset = MakeColumnsPreset(PresetColumns[i], page);
    // The copies are needed because painting happens later; the address of preset is that of the
    // lambda's own copy. Inflating the rectangle changes a copy too, so DrawEntry still frames the
    // original one.
    const auto paint = [=](TCanvas& canvas, RECT picture) {
      InflateRect(&picture, miniatureMargin, miniatureMargin);
      PaintPageMiniature(canvas, picture, {.PageSetup = page, .Frame = false, .Section = &preset});
    };
    AddGalleryEntry(items, {size, paint, Utf8ToWide(ColumnPresets[i]), HasPreset(current, preset),
                            [=] { ApplyColumnsPreset(preset); }});
  }
  ArrangeMenuColumns(items, rows);
}
