/*
 * Puts questions to the user and turns the answers into going on (true) or stopping (false).
 * BringUpToDate works in a fixed order: stale tables first, then fields, then the count of lost
 * references, which thus sees the updated state. "No" goes on without the update or the expansion,
 * but at the warning about lost references it stops.
 */
#include "ui/dialogs/references/UpdateQuestions.h"

#include "commands/inserting/FieldCommands.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/generated/StaleTables.h"
#include "formats/Document.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// False when the user gives up.
bool OfferTableUpdate(TDoc& doc) {
  if (FindStaleTables(doc).empty()) return true;
  constexpr const char* question =
      "Une table des matières ou un index ne correspond plus au texte du document. Voulez-vous les actualiser "
      "d'abord ?";
  const TModalResult answer = ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel);
  if (answer != mrYes) return answer == mrNo;
  doc.LeaveHeaderFooter();
  UpdateTablesAndFields(doc);
  return true;
}

// False when the user wants to look at them first.
bool AcceptsLostReferences(TDoc& doc) {
  const int lost = CountLostFields(doc);
  if (lost == 0) return true;
  return ShowMessageBox(DescribeLostFields(lost) + "\r\rContinuer quand même ?", bkWarning, bbYes | bbNo) == mrYes;
}

}  // namespace

bool BringUpToDate(TDoc& doc) {
  if (!OfferTableUpdate(doc)) return false;
  UpdateFieldsForPrinting(doc);
  return AcceptsLostReferences(doc);
}

bool OfferHiddenText(TDoc& doc, bool asks) {
  if (!doc.HasWindow() || doc.GetCollapsedRanges().empty()) return true;
  constexpr const char* question =
      "Des titres de ce document sont réduits : le texte qu'ils masquent ne sera pas imprimé. Voulez-vous les "
      "développer avant l'impression ?";
  const TModalResult answer = asks ? ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel) : mrYes;
  if (answer != mrYes) return answer == mrNo;
  // The selection is extended while the headings are still collapsed, since afterwards nothing
  // would show which text they stood for.
  TCompoundFragment selection = doc.Selection;
  doc.ExtendOverFollowingCollapsed(selection);
  TCompoundFragment hidden;
  // Each range covers whole paragraphs, from the start of the first to the end of the last.
  for (const auto& [first, last] : doc.GetCollapsedRanges()) hidden.Gather({{first, 0}, doc.GetParEndPos(last)});
  doc.ExpandCollapsed(hidden);
  if (doc.HasSelection()) doc.SelectRanges(selection);  // a heading that was selected stood for its hidden text
  return true;
}
