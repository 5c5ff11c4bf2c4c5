// The table of commands: for each number, when it can be used, what it does, and whether it is "on". Every room that
// has commands of its own adds them; a command that nobody added is disabled.
//
//   static const TCommand commands[] = {
//       {{cmBold}, CanFormatText, [](const TCommandCall& call) { ... }, [](const TCommandCall&) { return csOff; }},
//   };
//   AddCommands(commands);
#pragma once

#include <span>
#include <vector>

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "commands/DisabledReasons.h"
#include "formats/Document.h"
#include "foundation/sounds/SoundEvents.h"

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
void PlayEventSound(int event);

// --- Tests that many commands share
TDisabledReason WithDetail(TDisabledReason reason, std::string detail);  // what stands for "%s" in its text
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
