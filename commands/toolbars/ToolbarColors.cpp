// The four buttons with a palette: which colour is theirs, and what a colour that was picked does.
#include "commands/CommandTable.h"
#include "commands/keys/ValueHotKeys.h"
#include "commands/toolbars/ColorPalette.h"
#include "commands/toolbars/CommandBoxes.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "document/view/SelectionQueries.h"
#include "editing/tables/TableSelection.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

bool IsPainting() { return GetMouseTool() == mtFormatPainter; }
// Both helpers return references, so GetButtonColor reads the very place that PickToolColor
// writes. A command other than cmHighlighter means the font colour here, so callers must sort out
// the underline and cell commands first.
TDocColor& ToolColor(int command) { return command == cmHighlighter ? LastChoices.HiliteCol : LastChoices.FontCol; }
TDocColor& PainterColor(int command) { return TypingTool.Format[command == cmHighlighter ? cpHighlight : cpColor]; }

// Cells that a merge covers don't count.
TDocColor GetCommonShading(TDoc& doc) {
  const TTable& table = doc.GetTable(GetFirstSelectedPar(doc));
  std::optional<TDocColor> common;
  for (const int index : GetSelectedCells(doc)) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(index)];
    if (cell.Continuation) continue;
    const TDocColor color =
        table.Rows[static_cast<size_t>(cell.Row)].Row->Cells[static_cast<size_t>(cell.Index)].Shading;
    // The first cell is compared with itself and sets the colour. A different one turns the result
    // into Unset, and it stays so: red, red, blue, blue gives Unset.
    common = common.value_or(color) == color ? color : Unset;
  }
  return common.value_or(Unset);
}

// A colour alone would not show: text without an underline gets one.
void PickUnderlineColor(TDoc& doc, TDocColor color) {
  const int32_t kind = GetShownCharFormat(doc)[cpUnderline];
  // This is settled before the colour command runs. With the format painter an Unset underline
  // counts as none; without it, Unset is left alone. AutoColor adds no underline.
  const bool underlines = kind == ulNone || (IsPainting() && kind == Unset);
  ExecuteParamCommand(cmSetUnderlineColor, {.Value = color});
  if (underlines && color != AutoColor) ExecuteParamCommand(cmSetUnderline, {.Value = ulSingle});
}

void PickToolColor(TDoc& doc, int command, TDocColor color) {
  // While the format painter is in use, the colour goes into its format alone: the tool keeps its
  // own colour and no command runs.
  if (IsPainting()) {
    PainterColor(command) = color;
    return;
  }
  // The colour must be stored first, because the commands below are not given one.
  ToolColor(command) = color;
  // If the tool is not the current one, the button's own command runs. If it is, the selection
  // gets the colour through the separate formatting command, and without a selection the new
  // colour just waits for the next use of the tool.
  if (GetMouseTool() != (command == cmHighlighter ? mtHighlighter : mtFontColor)) {
    ExecuteCommand(command);
  } else if (doc.HasSelection()) {
    ExecuteCommand(command == cmHighlighter ? cmHighlight : cmFontColor);
  }
}

void ColourPicked(int command, TDocColor color) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  if (command == cmCellColor) {
    ExecuteParamCommand(cmSetCellColor, {.Value = color});
  } else if (command == cmUnderlineColor) {
    PickUnderlineColor(*doc, color);
  } else {
    PickToolColor(*doc, command, color);
  }
  Host().RequestUIUpdate();
}

}  // namespace

bool HasColorPalette(int command) {
  return command == cmHighlighter || command == cmFontColorTool || command == cmUnderlineColor ||
         command == cmCellColor;
}

// The two tools have a colour even without a document; the other two buttons read theirs from the
// selection and give Unset when there is no document.
TDocColor GetButtonColor(int command) {
  if (command == cmHighlighter || command == cmFontColorTool)
    return IsPainting() ? PainterColor(command) : ToolColor(command);
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return Unset;
  return command == cmCellColor ? GetCommonShading(*doc) : GetShownCharFormat(*doc)[cpUnderlineColor];
}

void DropDownColors(int command, const RECT& button) {
  const bool background = command == cmHighlighter || command == cmCellColor;
  // AutoColor has no colour of its own to show, so its entry is drawn in the paper colour for
  // backgrounds and the text colour otherwise.
  const auto look = static_cast<TDocColor>(ColorManager->ActivePalette()[background ? crPaper : crText]);
  TColorPal palette({{AutoColor, background ? "Aucun(e)" : "Automatique", look}}, GetButtonColor(command));
  if (command == cmHighlighter || command == cmFontColorTool) {
    // The palette shows the hot key of a colour beside it, or an empty text if it has none.
    // Underline and cell colours get no such texts.
    palette.KeyText = [kind = background ? TValueHotKey::Highlight : TValueHotKey::FontColor](TDocColor color) {
      const TKeyWord key = GetHotKeyManager().FindValueKey({kind, {}, color});
      return key ? HotKeyToText(key) : std::string();
    };
  }
  // An empty result means that nothing was picked, and then nothing is changed. Picking the colour
  // already shown still applies it.
  if (const std::optional<TDocColor> color = palette.DropDown(button)) ColourPicked(command, *color);
}
