// The commands that say where the control boards stand and which panes they have.
#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "ui/BarCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/BoardPage.h"
#include "ui/board/InstallBoard.h"
#include "ui/docwindow/MouseTools.h"

namespace {

TCheckState CheckedIf(bool on) { return on ? csOn : csOff; }

// The target is tested first, because the next line reads its document. Print preview is named
// before full screen when both apply.
TDisabledReason CanToggleBoards(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  return call.Doc().PrintPreview ? drPrintPreview : HiddenByFullScreen(feControlBoard) ? drFullScreen : Enabled;
}

// With the boards hidden the answer is drNoBoard, even when there is no document either.
TDisabledReason NeedsBoard(const TCommandCall& call) {
  return ViewOptions.ControlBoardShown ? CanToggleBoards(call) : drNoBoard;
}

void ToggleBoards(const TCommandCall&) {
  ViewOptions.ControlBoardShown = !ViewOptions.ControlBoardShown;
  // The rest is only for hiding: the focus goes to the document, and the tool that picks a format
  // is put down.
  if (ViewOptions.ControlBoardShown) return;
  FocusDocument();
  if (GetMouseTool() == mtFormatPick) ExecuteCommand(cmNoTool);
}

void CloseBoard(const TCommandCall& call) {
  // With two boards, only the one whose button was pressed is closed; the difference is 0 or 1, so
  // the two commands must have consecutive numbers. A single board is closed by hiding the boards
  // altogether.
  if (ViewOptions.BoardMode == bmBoth) return CloseOneOfTwoBoards(call.Id - cmCloseFirstBoard);
  ExecuteCommand(cmControlBoard);
}

// Gives 0 for the first board and 1 for the second. It holds only for pane commands, and only
// while those of the second board have the higher numbers.
int BoardOf(int id) { return id >= cmSecondBoardPane; }
TPane PaneOf(int id) { return TPane(id - (BoardOf(id) ? cmSecondBoardPane : cmFirstBoardPane)); }

void ClickTab(const TCommandCall& call) {
  ShowPaneOnItsBoard(TPane(call.Id - cmPaneTab));
  FocusDocument();
}

void SetMapLevels(const TCommandCall& call) {
  ViewOptions.DocMapLvls = call.Id - cmDocMapLevels;
  // The number of levels is one setting for all documents, so the map of each open one is marked
  // stale.
  for (TDoc* doc : CommandHost.Documents()) doc->StateFlags.set(sfDocMapStale);
}

}  // namespace

void AddBoardCommands() {
  // The last number is included, hence the - 1. Both boards have PaneCount numbers in a row, and
  // PaneOf turns them back into panes.
  std::vector<int> panes = Numbers(cmFirstBoardPane, int{cmFirstBoardPane} + PaneCount - 1);
  for (int pane = 0; pane < PaneCount; pane++) panes.push_back(cmSecondBoardPane + pane);
  // Each entry holds the numbers, the test whether they can be used, the action, and for most the
  // check mark. Several actions subtract the first number to get a value, so the command numbers
  // must follow the order of TPane and TBoardMode.
  const TCommand commands[] = {
      {panes, Always, [](const TCommandCall& call) { TogglePane(PaneOf(call.Id), BoardOf(call.Id)); },
       [](const TCommandCall& call) { return CheckedIf(BoardOfPane(PaneOf(call.Id)) == BoardOf(call.Id)); }},
      {{cmControlBoard},
       CanToggleBoards,
       ToggleBoards,
       [](const TCommandCall&) { return CheckedIf(ViewOptions.ControlBoardShown); }},
      {{cmCloseFirstBoard, cmCloseSecondBoard}, Always, CloseBoard},
      {{cmBoardLeft, cmBoardRight, cmBoardsLeftAndRight},
       NeedsBoard,
       [](const TCommandCall& call) { SetBoardMode(TBoardMode(call.Id - cmBoardLeft)); },
       [](const TCommandCall& call) { return CheckedIf(ViewOptions.BoardMode == call.Id - cmBoardLeft); }},
      {{cmHoverPreviews},
       NeedsDocument,
       [](const TCommandCall&) { ViewOptions.Flags ^= voHoverPreviews; },
       [](const TCommandCall&) { return CheckedIf(ViewOptions.Flags & voHoverPreviews); }},
      {Numbers(cmDocMapLevels, cmDocMapLevels + BodyText - 1), NeedsDocument, SetMapLevels,
       [](const TCommandCall& call) { return CheckedIf(ViewOptions.DocMapLvls == call.Id - cmDocMapLevels); }},
      {Numbers(cmPaneTab, int{cmPaneTab} + PaneCount - 1), Always, ClickTab,
       [](const TCommandCall& call) { return CheckedIf(ViewOptions.IsPaneShown(call.Id - cmPaneTab)); }},
  };
  AddCommands(commands);
}
