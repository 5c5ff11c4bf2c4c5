// What is like the selection: the same text, the same formatting.
#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "editing/formatting/RevealedFormatting.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "ui/EditCommandIds.h"
#include "ui/ObjectCommandIds.h"

namespace {

// The last arm catches every id that isn't named above it, so a fifth command in the table row
// below would silently switch eoPreviewOccurrences unless it gets an arm of its own.
TEditFlag OptionOf(int id) {
  return id == cmHighlightOccurrences      ? eoNoOccurrences
         : id == cmExactOccurrences        ? eoExactOccurrences
         : id == cmEnterSelectsOccurrences ? eoEnterSelectsOccurrences
                                           : eoPreviewOccurrences;
}

// eoNoOccurrences is stored the wrong way round for a check mark: with its bit clear, false !=
// true gives csOn. For the other options the second operand is false, so a set bit gives csOn.
TCheckState HasOption(const TCommandCall& call) {
  const TEditFlag option = OptionOf(call.Id);
  return bool(EditOptions.Flags & option) != (option == eoNoOccurrences) ? csOn : csOff;
}

void ToggleOption(const TCommandCall& call) {
  const TEditFlag option = OptionOf(call.Id);
  EditOptions.Flags ^= option;
  // The other two options end here: the occurrences already found stay as they are.
  if (option != eoNoOccurrences && option != eoExactOccurrences) return;
  // The flags are shared by all documents, so each one drops its occurrences, but only the
  // document of the call starts a new count.
  for (TDoc* doc : CommandHost.Documents()) doc->ClearOccurrences();
  call.Doc().StartOccurrenceCount();
  // Tested after the flip, so the message comes only when highlighting has just been switched off,
  // not when it comes back.
  if (EditOptions.Flags & option & eoNoOccurrences) {
    Host().ShowMessageBox(
        "L'option \"Surligner tout texte identique à la sélection\" est désactivée.\r\rVous pouvez la réactiver sur "
        "l'onglet \"Édition\" de la boîte de dialogue \"Outils | Options...\".",
        bkInformation, bbOk);
  }
}

}  // namespace

void AddLikenessCommands() {
  static const TCommand commands[] = {
      {{cmHighlightOccurrences, cmExactOccurrences, cmEnterSelectsOccurrences, cmPreviewOccurrences},
       NeedsText,
       ToggleOption,
       HasOption},
      {{cmSelectSameFont, cmSelectSameParagraphs, cmSelectSameFormats},
       CanFormatText,
       [](const TCommandCall& call) {
         // The font command passes true and false, the paragraph command false and true, and
         // cmSelectSameFormats true for both.
         SelectSameFormatting(call.Doc(), call.Id != cmSelectSameParagraphs, call.Id != cmSelectSameFont);
       }},
  };
  AddCommands(commands);
}
