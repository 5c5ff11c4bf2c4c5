#include "editing/fields/FieldUpdate.h"

#include <algorithm>

#include "document/layout/Statistics.h"
#include "editing/DocEditing.h"
#include "foundation/settings/Options.h"

namespace {

bool DependsOnPages(const TField* field) {
  static const TFieldTypes types = FieldTypes({ftStyleRef, ftNumPages, ftPage, ftPageRef, ftSectionPages, ftNoteRef});
  return field->Type < types.size() && types[field->Type];
}

bool CountsText(const TField* field) { return field->Type == ftNumWords || field->Type == ftNumChars; }

// In a header the results are those of the page on which it is edited.
TFieldPlace PlaceOf(TDocEditing& doc, const TField& field, const TDocStats& counts) {
  if (doc.GetStory(field.Start.Par) != stHeadersFooters) return {.Counts = &counts};
  const int page = doc.EditedField ? doc.EditedPage : 0;
  return {page + 1, doc.GetPageSection(page), true};
}

void WriteResult(TDocEditing& doc, TField& field, const TFieldResult& result) {
  TFragment range = doc.GetFieldRange(field);
  TContent content = doc.Pars[range.Start.Par]->Content;
  const TResultChange change = ReplaceFieldResult(content, field, result);
  if (change == rcReplaced) doc.SetParContent(range.Start.Par, std::move(content));
  if (change != rcComplex || doc.GetStory(range.Start.Par) == stHeadersFooters) return;
  // As ReplaceFieldResult does: of a whole line the part behind the last tab.
  const std::u16string line = doc.Pars[range.End.Par]->GetText().substr(0, static_cast<size_t>(range.End.Offset));
  const size_t tab = field.IsField(ftPageRef) ? line.rfind(scTab) : line.npos;
  if (tab != line.npos) range.Start = std::max(range.Start, {range.End.Par, static_cast<int32_t>(tab) + 1});
  if (range.Start.Par == range.End.Par && doc.GetText(range, stPlain | stNoBreakSpace) == result.Text) return;
  const TFlagScope keep(doc, {sfKeepFieldOnReplace, sfKeepLanguage});
  doc.ReplaceText(range, result.Text);
  if (doc.FieldObjects.Contains(&field) && !result.Format.IsClear()) {
    doc.FormatFont(doc.GetFieldRange(field), result.Format);
  }
}

// A place stays with its text; inside of the old result it stays inside of the new one.
void KeepPlace(TDocPos& pos, const TFragment& old, const TDocPos& end) {
  if (pos <= old.Start) return;
  if (pos < old.End) {
    pos = std::min(pos, end);
    return;
  }
  if (pos.Par == old.End.Par) pos.Offset += end.Offset - old.End.Offset;
  pos.Par += end.Par - old.End.Par;
}

// Those that can be computed; type: of one type, or -1.
std::vector<TField*> CollectUpdatable(TDocEditing& doc, const TCompoundFragment& ranges, int type) {
  std::vector<TField*> fields;
  for (TField* field : doc.CollectFields(ranges, fkField)) {
    if (CanUpdateField(*field) && (type < 0 || field->Type == type)) fields.push_back(field);
  }
  return fields;
}

void UpdateMainText(TDocEditing& doc) {
  const TFlagScope still(doc, {sfNoCaretScroll, sfKeepSelectionCaret});
  doc.Do.UpdateFields(doc.GetMainTextRange());
}

}  // namespace

void UpdateResults(TDocEditing& doc, const std::vector<TField*>& fields, TFieldUpdate update) {
  std::vector<std::optional<TFieldResult>> results;
  {
    std::optional<TTemporaryViewMode> pages;
    if (std::any_of(fields.begin(), fields.end(), DependsOnPages)) {
      if (doc.IsDraft()) pages.emplace(doc, vmPageLayout);
      if (doc.PostActions.FirstPage != TPostActions::None) doc.Paginate(doc.PostActions.FirstPage, 0);
      const bool ownPage = fields.size() == 1 && fields[0]->Type == ftPage;
      ownPage ? doc.LocateParEnd(doc.GetFieldRange(*fields[0]).End.Par) : doc.PaginateAll();
    }
    const TDocStats counts = std::ranges::any_of(fields, CountsText) ? CountMainText(doc) : TDocStats();
    doc.UpdateFieldIndex();
    for (TField* field : fields) {
      results.push_back(ComputeFieldResult(doc, *field, PlaceOf(doc, *field, counts), update));
    }
  }

  TDocPos caret = doc.Caret;
  TCompoundFragment selection = doc.Selection;
  for (size_t i = fields.size(); i-- > 0;) {
    if (!results[i] || !doc.FieldObjects.Contains(fields[i])) continue;  // it was a part of another one's result
    const TFragment old = doc.GetFieldRange(*fields[i]);
    WriteResult(doc, *fields[i], *results[i]);
    const TDocPos end = doc.FieldObjects.Contains(fields[i]) ? doc.GetFieldRange(*fields[i]).End : doc.Caret;
    KeepPlace(caret, old, end);
    for (TFragment& range : selection) {
      KeepPlace(range.Start, old, end);
      KeepPlace(range.End, old, end);
    }
  }
  doc.Caret = doc.GetPostActions().Caret = caret;
  doc.Selection = doc.GetPostActions().Selection = selection;
}

void TDocEditing::UpdateFieldResults(const TCompoundFragment& ranges, const TFieldTypes& types) {
  std::vector<TField*> fields = CollectUpdatable(*this, ranges, -1);
  std::erase_if(fields, [&](const TField* field) { return !types[field->Type]; });
  UpdateResults(*this, fields, fuAutomatic);
}

void TDocActions::UpdateFields(const TCompoundFragment& ranges, int type) {
  Run(daUpdateFields, [&] { UpdateResults(doc_, CollectUpdatable(doc_, ranges, type), fuAutomatic); });
}

void UpdateFieldsOnRequest(TDocEditing& doc, const TCompoundFragment& ranges, int type) {
  doc.Do.Run(daUpdateFields, [&] { UpdateResults(doc, CollectUpdatable(doc, ranges, type), fuRequested); });
}

void UpdateFieldsForPrinting(TDocEditing& doc) {
  if (GeneralOptions.Flags & gfUpdateFieldsAtPrinting) UpdateMainText(doc);
}

void UpdatePreviewFields(TDocEditing& doc) {
  doc.StateFlags.set(sfPreviewFields);
  UpdateMainText(doc);
}
