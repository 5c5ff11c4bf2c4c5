// The tools that the mouse can take in hand: the moving hand, the magnifier, the format painter, the highlighter, the
// font colour, and the one that picks a format for the palette.
#include "commands/text/ToolCommands.h"

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatPainter.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/managers/ParFormatClipboard.h"
#include "foundation/settings/ViewOptions.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// Switches the tool that the mouse holds, and puts formats on the selection. The ids of the tools
// follow cmNoTool in the order of TMouseTool, so the distance from it gives the tool. Taking the
// format painter loads the formats at the selection or caret, and cmApplyPainter later puts them
// on other text. ApplyToolToSelection goes by the tool in hand, which therefore has to be set
// before it is called.
void TakeTool(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const auto tool = static_cast<TMouseTool>(call.Id - cmNoTool);
  // With the painter in hand, these two are not taken: each drops its own format from what the
  // painter carries, and the painter stays.
  if (GetMouseTool() == mtFormatPainter && (tool == mtHighlighter || tool == mtFontColor)) {
    TypingTool.Format[tool == mtHighlighter ? cpHighlight : cpColor] = Unset;
    return;
  }
  // Calling the command of the tool in hand puts it down.
  const bool puts = GetMouseTool() == tool;
  if (!puts && tool == mtFormatPainter) {
    TypingTool.Format = GetFormatToCopy(doc);
    TypingTool.Format[cpLanguage] = Unset;
    LoadPainterCells(doc);
    // Cleared first, or a paragraph format copied earlier would be carried along when this
    // selection reaches no end of a paragraph.
    ParFormatClipboard.Valid = false;
    if (SpansParagraphs(doc)) ParFormatClipboard.Copy(doc.GetCaretParFormat(), {});
  }
  SetMouseTool(puts ? mtNone : tool);
  // With text selected, these two colour it at once and are put down again.
  if (!puts && doc.HasSelection() && (tool == mtHighlighter || tool == mtFontColor)) {
    ApplyToolToSelection(doc);
    SetMouseTool(mtNone);
  }
}

TDisabledReason CanTakeTool(const TCommandCall& call) {
  if (call.Id == cmPickFormat && call.Target && GetMouseTool() == mtFormatPainter) return drFormatPainter;
  const bool formats = call.Id == cmFormatPainter || call.Id == cmHighlighter || call.Id == cmFontColorTool;
  return formats ? NeedsText(call) : NeedsDocument(call);
}

void PaintFormats(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.Do.Run(daFormatPainter, [&] { ApplyFormatPainter(doc, GetPainterStyle(doc)); });
  doc.ClearSelection();
  PlayEventSound(esPainted);
}

}  // namespace

bool SpansParagraphs(const TDoc& doc) {
  for (const TFragment& range : doc.Selection) {
    // The length counts the closing mark: in a paragraph of length 10, a range that ends at offset
    // 10 counts, and one that ends at 9 does not.
    if (range.End.Par > range.Start.Par || range.End.Offset >= doc.GetParLength(range.End.Par)) return true;
  }
  return false;
}

int GetPainterStyle(const TDoc& doc) {
  // The style counts only while TypingTool holds no format of its own.
  const bool named = ParFormatClipboard.Valid && !ParFormatClipboard.Name.empty() && TypingTool.Format.IsClear();
  return named ? doc.Styles.IndexOfDisplayName(ParFormatClipboard.Name) : -1;
}

void ApplyToolToSelection(TDoc& doc) {
  if (!doc.HasSelection()) return;
  const TCommandTarget target(&doc);
  switch (GetMouseTool()) {
    case mtFormatPainter:
      ExecuteCommand(cmApplyPainter);
      break;
    case mtHighlighter:
    case mtFontColor: {
      const bool highlight = GetMouseTool() == mtHighlighter;
      // The name is set before the command runs, so that its undo step can bear the name of the
      // tool.
      const TUndoNameScope name(doc, highlight ? ukHighlight : ukFontColor);
      ExecuteCommand(highlight ? cmHighlight : cmFontColor);
      break;
    }
    default:
      break;
  }
}

// The ids run up to mtFormatPick; a tool added behind it needs a longer range here.
void AddToolCommands() {
  static const TCommand commands[] = {
      {Numbers(cmNoTool, int{cmNoTool} + mtFormatPick), CanTakeTool, TakeTool,
       [](const TCommandCall& call) { return GetMouseTool() == call.Id - cmNoTool ? csOn : csOff; }},
      {{cmApplyPainter}, CanFormatText, PaintFormats},
  };
  AddCommands(commands);
}
