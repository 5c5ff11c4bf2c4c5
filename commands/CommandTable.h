// The table of commands: for each number, when it can be used, what it does, and whether it is "on". Every room that
// has commands of its own adds them; a command that nobody added is disabled, because it "is not available yet".
//
//   static const TCommand commands[] = {
//       {{12120}, CanFormatText, [](const TCommandCall& call) { ... }, [](const TCommandCall& call) { return csOff; }},
//   };
//   AddCommands(commands);
#pragma once

#include <span>
#include <vector>

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "commands/DisabledReasons.h"
#include "formats/Document.h"

struct TCommandCall {
  int Id;
  TDoc* Target;  // null when no document is open
  TVarCommand_Param Param;
  TDoc& Doc() const { return *Target; }  // for commands whose test asks for one
};

struct TCommand {
  std::vector<int> Ids;  // one, or several that differ in a detail
  TDisabledReason (*Test)(const TCommandCall& call);
  void (*Run)(const TCommandCall& call);
  TCheckState (*Check)(const TCommandCall& call) = nullptr;
};

// A command added again is replaced.
void AddCommands(std::span<const TCommand> commands);
std::vector<int> ListCommands();  // all that can be executed, ascending
std::vector<int> Numbers(int first, int last, int step = 1);

// --- Sounds that go with commands; InterfaceHost plays them.
enum TEventSound : int {
  esNew = 2000,
  esOpened = 2020,
  esClosed = 2040,
  esSaved = 2060,
  esPrint = 2080,
  esPreview = 2100,
  esDeleted = 2300,
  esCopied = 2320,
  esPasted = 2340,
  esCut = 2360,
  esDate = 2460,
  esOvertype = 2520,
  esUndone = 2540,
  esRedone = 2560,
  esCalculated = 2660,
  esFullScreen = 3020,
  esAlignment = 4000,  // with the number of the alignment
  esBullets = 4100,
  esBold = 4200,
  esItalic = 4220,
  esUnderline = 4240,
  esPainted = 10080,
  esLink = 10140,
  esBreak = 12400,
};
void PlayEventSound(int event);

// --- Tests that many commands share
TDisabledReason Always(const TCommandCall& call);
TDisabledReason NeedsDocument(const TCommandCall& call);
TDisabledReason NeedsText(const TCommandCall& call);      // a document, and no objects selected
TDisabledReason CanFormatText(const TCommandCall& call);  // the same, and more than the ends of table rows
TDisabledReason NeedsTable(const TCommandCall& call);     // the caret or the selection is in one
TDisabledReason HasCopyableSelection(const TCommandCall& call);
TDisabledReason CanInsertBreak(const TCommandCall& call);  // not in notes and headers

// For commands that ask a function of CommandHost: as Test says, once somebody has given it.
template <auto Function, TDisabledReason (*Test)(const TCommandCall&) = NeedsDocument>
TDisabledReason With(const TCommandCall& call) {
  return CommandHost.*Function ? Test(call) : drNotAvailable;
}
