/*
 * Finds the tables of contents and indexes in the main text that no longer match the document, and
 * rebuilds them one by one while looking after the caret. IsStale hands each table to the judge of
 * its kind, and RebuildStaleTables asks it only when the turn of that table comes. How a rebuild
 * is carried out is left to a callback: on request the steps are chained for undo, before printing
 * they simply run. Both ways go over the tables twice, with the fields updated in between.
 */
#include "editing/generated/StaleTables.h"

#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/ReadingPlace.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/generated/Index.h"
#include "editing/generated/TableOfContents.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/settings/GeneralOptions.h"

namespace {

// Paragraphs are read whole, so text that shares the first or last paragraph with the range counts
// as well.
bool HoldsText(TDocEditing& doc, const TFragment& range) {
  for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
    if (std::ranges::any_of(doc.Pars[par]->GetText(), [](char16_t c) { return c > u' '; })) return true;
  }
  return false;
}

bool IsStale(TDocEditing& doc, const TField& field, TFieldUpdate update) {
  if (field.Flags & ffLocked) return false;
  // One whose text was deleted doesn't come back unasked.
  if (update == fuAutomatic && !HoldsText(doc, doc.GetFieldRange(field))) return false;
  return field.IsField(ftToc) ? IsTableOfContentsStale(doc, field, update) : IsIndexStale(doc, field, update);
}

void Rebuild(TDocEditing& doc, TField& table) {
  const TFragment old = doc.GetFieldRange(table);
  const TDocPos caret = doc.Caret;
  const int count = doc.Pars.Count();
  if (table.IsField(ftToc))
    RebuildTableOfContents(doc, table);
  else
    InsertIndex(doc, table.Code, &table);
  // A caret behind the old table moves by the change in paragraphs: if the table grows from 10 to
  // 12, paragraph 20 becomes 22. One in front stays, and one inside goes to offset 0 of the
  // table's first paragraph.
  const bool behind = old.End <= caret;
  const int par = behind ? caret.Par + doc.Pars.Count() - count : std::min(caret.Par, old.Start.Par);
  doc.SetCaretAt(par, behind || caret < old.Start ? caret.Offset : 0, INT32_MAX, cfClearSelection);
}

std::vector<TField*> CollectTables(TDocEditing& doc) {
  std::vector<TField*> tables;
  for (const TFieldType type : {ftToc, ftIndex}) {  // an index comes last: it names the pages
    for (TField* field : doc.CollectFields(doc.GetMainTextRange(), fkField, type)) tables.push_back(field);
  }
  return tables;
}

using TAction = std::function<void()>;

// One after the other: an index is only judged when the pages in front of it are right.
void RebuildStaleTables(TDocEditing& doc, TFieldUpdate update, const std::function<void(const TAction&)>& run) {
  for (TField* table : CollectTables(doc)) {
    if (IsStale(doc, *table, update)) run([&] { Rebuild(doc, *table); });
  }
}

}  // namespace

std::vector<TField*> FindStaleTables(TDocEditing& doc) {
  std::vector<TField*> tables = CollectTables(doc);
  // Judged as for an automatic update, so a table whose text was deleted isn't reported.
  std::erase_if(tables, [&](const TField* table) { return !IsStale(doc, *table, fuAutomatic); });
  return tables;
}

// The fields come between the tables: they are on the right pages then, and the numbers of captions may change with
// them.
void UpdateTablesAndFields(TDocEditing& doc) {
  const int32_t before = doc.GetLastOperationId();
  const auto run = [&](const TAction& action) { doc.Do.RunOrChain(before, ukUpdateFields, action); };
  const TAction updateFields = [&] { UpdateFieldsOnRequest(doc, GetTextAndNotesRange(doc)); };
  const auto updateAll = [&] {
    RebuildStaleTables(doc, fuRequested, run);
    run(updateFields);
    RebuildStaleTables(doc, fuRequested, run);
  };
  TField* const header = doc.EditedField;
  if (!header) {
    // Asked before anything is rebuilt, since Rebuild moves a caret that stands in a table.
    const bool inTable = std::ranges::any_of(CollectTables(doc), [&](const TField* table) {
      return TCompoundFragment(doc.GetFieldRange(*table)).ContainsPos(doc.Caret);
    });
    TCaretHeight height(doc);
    updateAll();
    if (!inTable) height.Restore();
    return;
  }

  // The user goes on in the header.
  updateFields();
  const TFlagScope still(doc, {sfNoCaretScroll});
  // The paragraph is counted from the start of the header, as its absolute index may change while
  // the tables are rebuilt.
  const int page = doc.EditedPage, par = doc.Caret.Par - doc.GetEditedFieldRange().Start.Par;
  const int32_t offset = doc.Caret.Offset;
  doc.LeaveHeaderFooter();
  updateAll();
  run([&] { doc.ToggleHeaderFooterEditing(header, page); });
  if (doc.EditedField == header) doc.SetCaretAt(doc.GetEditedFieldRange().Start.Par + par, offset);
}

void UpdateAllForPrinting(TDocEditing& doc) {
  if (!(GeneralOptions.Flags & gfUpdateFieldsAtPrinting)) return;
  const auto run = [](const TAction& action) { action(); };
  RebuildStaleTables(doc, fuAutomatic, run);
  UpdateFieldsForPrinting(doc);
  RebuildStaleTables(doc, fuAutomatic, run);
}
