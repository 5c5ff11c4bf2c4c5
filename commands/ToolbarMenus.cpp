/*
 * Builds the drop-down menus of toolbar buttons. Colour menus consist of items that draw
 * themselves and carry their own click handlers, which store the colour and bring it to the tool
 * in hand. The other menus hold command items, which go through PrepareMenu and UpdateMenu before
 * the menu is handed to the caller.
 */
#include "commands/ToolbarMenus.h"

#include "commands/CommandMenus.h"
#include "commands/Commands.h"
#include "commands/MenuLists.h"
#include "commands/ToolCommands.h"
#include "document/model/DocModel.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/Options.h"
#include "platform/Look.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/MenuResources.h"

namespace {

constexpr int Open = 120, Paste = 3360, Highlight = 704, FontColor = 705, Underline = 12160;
constexpr int RecentDocuments = 1300, FirstUnderline = 12161, LastUnderline = 12169;

// --- Colours: that of the paper or of the usual text, then one column for each family, dark above light

constexpr int ColorRows = 8;

bool IsColorMenu(int command) { return command == Highlight || command == FontColor; }
TDocColor& ToolColor(int command) { return command == Highlight ? GeneralOptions.HiliteCol : GeneralOptions.FontCol; }

// The colour is stored first, so whatever runs next finds the new one. The format painter only
// gets it in its format; another tool is exchanged by running the command; if the matching tool is
// already in hand, the command is not run again and the colour goes straight to the selection.
void PickColor(int command, TDocColor color) {
  ToolColor(command) = color;
  const TMouseTool tool = command == Highlight ? mtHighlighter : mtFontColor;
  if (GetMouseTool() == mtFormatPainter) {
    TypingTool.Format[command == Highlight ? cpHighlight : cpColor] = color;
  } else if (GetMouseTool() != tool) {
    ExecuteCommand(command);
  } else if (TDoc* doc = GetCommandTargetDoc()) {
    ApplyToolToSelection(*doc);
  }
  Host().RequestUIUpdate();
}

void AddColor(TMenuItem& items, int command, TDocColor color, bool startsColumn) {
  auto* item = new TMenuItem(&items);
  item->SetCaption(GetColorName(color));
  if (startsColumn) item->SetBreak(mbkColumn);
  item->OnClick = [=](TComponent*) { PickColor(command, color); };
  item->OnMeasureItem = [](TMenuItem*, TCanvas&, int& width, int& height) {
    height = LookPixels(24);
    // At a height of 24 the width asked for is 12, and the 12 that the menu adds make the entry
    // square.
    width = height - LookPixels(12);  // the menu leaves that much at the sides
  };
  item->OnDrawItem = [=](TMenuItem*, TCanvas& canvas, const RECT& rect, bool selected) {
    // The current colour is read at each drawing, so the mark is right even if the colour changed
    // after the menu was built.
    const bool marked = selected || color == ToolColor(command);
    const HDC dc = canvas.GetHandle();
    RECT box = rect;
    InflateRect(&box, -LookPixels(1), -LookPixels(1));
    if (marked) FillRoundRect(dc, box, Look().Radius, CLR_NONE, selected ? Look().Accent : Look().Text);
    InflateRect(&box, -LookPixels(3), -LookPixels(3));
    const auto fill = static_cast<COLORREF>(color);
    FillRoundRect(dc, box, LookPixels(2), fill, MixColors(fill, Look().Text, 64));
  };
  items.Add(item);
}

void AddColors(TMenuItem& items, int command) {
  auto* none = new TMenuItem(&items);
  none->SetCaption(command == Highlight ? "Aucun(e)" : "Automatique");
  none->SetChecked(ToolColor(command) == AutoColor);
  none->OnClick = [=](TComponent*) { PickColor(command, AutoColor); };
  items.Add(none);
  // Entry 0 of the palette is left out, as the item above takes its place. Columns start at i = 1,
  // 9, 17 and so on, which leaves that item a column of its own.
  for (size_t i = 1; i < ColorPalette.size(); i++) AddColor(items, command, ColorPalette[i], (i - 1) % ColorRows == 0);
}

}  // namespace

bool HasButtonMenu(int command) {
  return command == Open || command == Paste || command == Underline || IsColorMenu(command);
}

// Meant for commands that HasButtonMenu accepts: any other number would end up with the underline
// menu.
std::unique_ptr<TPopupMenu> MakeButtonMenu(int command) {
  auto menu = std::make_unique<TPopupMenu>();
  TMenuItem& items = *menu->GetItems();
  if (IsColorMenu(command)) {
    AddColors(items, command);
    return menu;
  }
  if (command == Open) {
    AddCommandItem(items, RecentDocuments);
    RebuildMenuLists(items);
  } else if (command == Paste) {
    LoadMenuResource(*menu, "PASTEOPTIONS");
  } else {
    for (int id = FirstUnderline; id <= LastUnderline; id++) AddCommandItem(items, id);
  }
  PrepareMenu(*menu);
  UpdateMenu(*menu);
  // At most the entry added above is left, so the list is empty. The notice is added after
  // UpdateMenu, which therefore does not touch its disabled state.
  if (command == Open && items.GetCount() <= 1) {
    auto* empty = new TMenuItem(menu.get());
    empty->SetCaption("(vide)");
    empty->SetEnabled(false);
    items.Add(empty);
  }
  return menu;
}

void AddCommandItem(TMenuItem& holder, int command) {
  auto* item = new TMenuItem(&holder);
  item->SetCaption(EscapeCaption(GetCommandHint(command)));
  item->Tag = command;
  // Pictures are indexed by command number, so the index is set only where a picture exists.
  if (HasCommandImage(command)) item->ImageIndex = command;
  holder.Add(item);
}
