/*
 * Connects the proofing tools with the rest of the program and holds two helpers that their
 * dialogs share. InstallProofing registers the commands, supplies the models for automatic
 * formatting, and sets the callbacks by which new spelling results repaint the documents and a
 * moved caret or changed text closes the completion list. KeepClearOfSelection places a form so
 * that the caret's line stays visible.
 */
#include "commands/CommandHost.h"
#include "commands/formatting/ListGallery.h"
#include "commands/inserting/RuleCommands.h"
#include "commands/tables/NewTables.h"
#include "foundation/core/Host.h"
#include "platform/Look.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/spelling/BackgroundSpelling.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/dialogs/finding/StepAside.h"
#include "ui/dialogs/proofing/CompletionList.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/ProofingHost.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Forms.h"

namespace {

// Puts the default model first and keeps the gallery's order for the rest. With four lists and
// default 2 the result is 2, 0, 1, 3.
std::vector<const TAutoList*> ListModels(TListKind kind) {
  const TListGallery& gallery = LoadListGallery();
  std::vector<const TAutoList*> lists;
  for (int i = 0; i < gallery.Count(kind); i++) {
    lists.insert(i == gallery.DefaultIndex(kind) ? lists.begin() : lists.end(), &gallery.Get(kind, i));
  }
  return lists;
}

}  // namespace

void InstallProofing() {
  AddSpellingCommands();
  AddSpellingMenuCommands();
  AddAutocorrectCommands();
  AddCompletionCommands();
  AddHyphenationCommands();
  AddSynonymCommands();
  AddLayoutCommands();
  AutoformatModels = {ListModels, LoadTableTemplates, GetDefaultRuleProps};
  GetSpellcheckManager().OnResultsChanged = RepaintAllDocuments;
  BackgroundSpelling().OnCaretOrTextChanged = HideWordCompletion;
}

void RepaintAllDocuments() {
  // Documents is itself a callable that may not be set, so it is tested before it is called.
  if (!CommandHost.Documents) return;
  for (TDoc* doc : CommandHost.Documents()) doc->Repaint();
  Host().RequestUIUpdate();
}

void KeepClearOfSelection(TForm& form, TDoc& doc) {
  const RECT area = GetDialogArea();
  RECT bounds = form.GetBoundsRect();
  const auto moveTo = [&](int left, int top) { OffsetRect(&bounds, left - bounds.left, top - bounds.top); };
  // Only the first call centres the form. Later calls start from its present position, so a place
  // the user has chosen is kept while it doesn't cover the line.
  if (!std::exchange(form.KeepPosition, true)) {
    moveTo((area.left + area.right - form.GetWidth()) / 2, (area.top + area.bottom - form.GetHeight()) / 2);
  }
  RECT line = GetCaretBand(doc);
  InflateRect(&line, 0, LookPixels(40));
  if (bounds.top < line.bottom && line.top < bounds.bottom) {
    // Below is taken if the form fits there or if there is at least as much room as above. In an
    // area from 0 to 1000 with the line from 600 to 700, a form 400 high finds only 300 below, so
    // its top goes to 200.
    const bool below = area.bottom - line.bottom >= std::min<int>(form.GetHeight(), line.top - area.top);
    moveTo(bounds.left, below ? line.bottom : line.top - form.GetHeight());
  }
  MoveInto(bounds, area);
  form.SetBoundsRect(bounds);
  StepAside(form, doc);  // on a low screen there may be too little room above and below the line
}
