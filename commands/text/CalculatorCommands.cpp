// "Calculer": the selection is worked out, or else an expression is looked for.
#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/clipboard/ClipboardManager.h"
#include "editing/Actions.h"
#include "editing/text/Calculator.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "ui/EditCommandIds.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

// Works out the selected text as an expression, then either types the result into the document or
// puts it on the clipboard, as a general option says. Without a selection nothing is calculated:
// if the user agrees, an expression is looked for at the caret and selected, and the command has
// to be called again to work it out. After an error the range at fault is selected before the
// message opens.
void Show(TDoc& doc, const TFragment& range) {
  // The caret goes first, because this call clears the selection: after Select it would undo the
  // range just made.
  doc.SetCaretAt(range.Start.Par, range.Start.Offset, INT32_MAX, cfClearSelection);
  doc.Select(range);
  doc.ScrollCaretIntoView();
}

void OfferToFind(TDoc& doc) {
  const char* const question =
      "Aucune expression calculable n'est actuellement sélectionnée dans ce document.\rVoulez-vous que Veltrano essaie "
      "de détecter et de sélectionner une telle expression dans ce document ?";
  if (Host().ShowOptionalMessageBox(omFindExpression, question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  if (const std::optional<TFragment> found = FindExpressionAtCaret(doc)) return Show(doc, *found);
  Host().ShowMessageBox(
      "Veltrano n'a trouvé aucune expression calculable dans ce document.\rVeuillez sélectionner l'expression voulue "
      "manuellement, et relancer le calcul.",
      bkInformation, bbOk);
}

void CalculateSelection(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!doc.HasSelection()) return OfferToFind(doc);
  const TCalculation calculation = Calculate(doc, doc.Selection);
  if (!calculation.Error.empty()) {
    Show(doc, calculation.ErrorRange);
    Host().ShowMessageBox("Erreur lors du calcul : " + calculation.Error + ".", bkError, bbOk);
    return;
  }
  // Without this flag the document stays as it is, and the status text shows the result.
  if (GeneralOptions.FlagsDOff & goCalculatorReplaces) {
    doc.Do.TypeText(calculation.Result);
  } else {
    GetClipboardManager().SetPartialWords(calculation.Result);
    DocFormHost().ShowStatusText("Résultat copié dans le Presse-papiers : " + WideToUtf8(calculation.Result));
  }
  PlayEventSound(esCalculated);
}

}  // namespace

void AddCalculatorCommands() {
  static const TCommand commands[] = {{{cmCalculate}, NeedsText, CalculateSelection}};
  AddCommands(commands);
}
