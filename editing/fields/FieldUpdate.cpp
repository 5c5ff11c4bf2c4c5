/*
 * Computes what fields show and writes it into their paragraphs. The entry points collect the
 * fields that can be computed and hand them to UpdateResults, which calls WriteNewResults in up to
 * three passes. Each pass first lays out the pages that the fields need and computes all results,
 * and only then changes text, from the last field to the first. Several fields of one paragraph
 * are rebuilt in one go by WriteResults; WriteResult takes the others one at a time.
 */
#include "editing/fields/FieldUpdate.h"

#include <algorithm>
#include <span>

#include "document/layout/ResultPlaces.h"
#include "document/layout/Statistics.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/CorrectedResults.h"
#include "editing/fields/ExpandedHeadings.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/formatting/DropCaps.h"
#include "editing/generated/GeneratedText.h"
#include "editing/pages/HeaderPages.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/GeneralOptions.h"

bool DependsOnPages(const TField* field) {
  static const TFieldTypes types = FieldTypes({ftStyleRef, ftNumPages, ftPage, ftPageRef, ftSectionPages, ftNoteRef});
  // The size is tested first, since a type beyond the set must not index it.
  return field->Type < types.size() && types[field->Type];
}

namespace {

bool CountsText(const TField* field) { return field->Type == ftNumWords || field->Type == ftNumChars; }

// In a header the results are those of the page on which it is edited, or of the first one that shows it.
TFieldPlace PlaceOf(TDocEditing& doc, const TField& field, const TDocStats& counts) {
  const TDocPos start = doc.GetFieldRange(field).Start;
  if (doc.GetStory(start.Par) != stHeadersFooters) return {.Counts = &counts};
  const TField* header = doc.FindMarkOfKind(start, fkHeaderFooter);
  const bool edited = doc.EditedField && doc.EditedField == header;
  // A negative answer counts as page 0. Pages are numbered from 0 here but from 1 in the result,
  // so index 4 is passed on as page 5.
  const int page = edited ? doc.EditedPage : std::max(0, FindPageShowing(doc, header));
  return {page + 1, doc.GetPageSection(page), true};
}

// A drop cap in front of which a result has come is none any more.
void SetResults(TDocEditing& doc, int par, TContent content) {
  const bool hasDropCap = doc.Pars[par]->GetDropCap();
  doc.SetParContent(par, std::move(content));
  if (hasDropCap) RemoveInvalidDropCaps(doc, par, par);
}

// The change is tried on a copy of the paragraph's content, which is put back only if the result
// was replaced there. A field that holds more than text goes through ReplaceText, except in
// headers and footers, where it stays as it is.
void WriteResult(TDocEditing& doc, TField& field, const TFieldResult& result) {
  TFragment range = doc.GetFieldRange(field);
  TContent content = doc.Pars[range.Start.Par]->Content;
  const TResultChange change = ReplaceFieldResult(content, field, result);
  if (change == rcReplaced) SetResults(doc, range.Start.Par, std::move(content));
  if (change != rcComplex || doc.GetStory(range.Start.Par) == stHeadersFooters) return;
  // In a whole line, only the part behind the last tab is the result, as for ReplaceFieldResult.
  const std::u16string line = doc.Pars[range.End.Par]->GetText().substr(0, static_cast<size_t>(range.End.Offset));
  // With "Title", a tab and "12", the tab is at 5 and the result starts at 6. A tab in front of
  // the field changes nothing, because the later of the two starts counts.
  const size_t tab = field.IsField(ftPageRef) ? line.rfind(scTab) : line.npos;
  if (tab != line.npos) range.Start = std::max(range.Start, {range.End.Par, static_cast<int32_t>(tab) + 1});
  if (range.Start.Par == range.End.Par && doc.GetText(range, stPlain | stNoBreakSpace) == result.Text) return;
  const TFlagScope keep(doc, {sfKeepLanguage});
  doc.ReplaceText(range, result.Text, ifCorrects);
  // The field's marks may have gone with the replaced text, so its range is asked for only if it
  // still exists.
  if (doc.FieldObjects.Contains(&field) && !result.Format.IsClear()) {
    doc.FormatFont(doc.GetFieldRange(field), result.Format);
  }
}

using TResults = std::span<const std::optional<TFieldResult>>;

// The results of several fields of one paragraph, in their order; by how much each has made its field longer. Nothing
// is changed, and the list is empty, when one of them holds more than text.
std::vector<int32_t> WriteResults(TDocEditing& doc, int par, std::span<TField* const> fields, TResults results) {
  const TContent old = doc.Pars[par]->Content;
  TContent made;
  TCharFormat current = DefaultCharFormat(), before;
  std::vector<int32_t> growths;
  int32_t begin = -1;  // of the next field, when it has begun
  for (const TContentItem& item : old) {
    const size_t next = growths.size();
    if (item.IsProp()) current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    const bool own = next < fields.size() && item.IsField() && item.Value == fields[next]->Handle();
    // From here to its end mark the field's items are passed over by the last branch; the end mark
    // then copies the whole stretch at once.
    if (own && item.Kind == tkFieldBegin) {
      begin = item.Unit;
      before = current;
    } else if (own && begin >= 0) {
      TContent piece;
      // Cut out of its paragraph, the piece would lack the format that is in force where the field
      // begins. It is put in front while the result is replaced and deleted again before the piece
      // joins the rest, where that format already applies.
      piece.AddFirstFormat(before);
      const int32_t formats = piece.UnitCount();
      piece.Add(old.Copy(begin, item.EndUnit() - begin));
      const int32_t length = piece.Length();
      if (results[next] && ReplaceFieldResult(piece, *fields[next], *results[next]) == rcComplex) return {};
      // A result that goes from "9" to "10" gives 1, a shorter one a negative number, and a field
      // without a new result 0.
      growths.push_back(piece.Length() - length);
      piece.Delete(0, formats);
      made.Add(piece);
      begin = -1;
    } else if (begin < 0) {
      if (item.IsText())
        made.AddText(item.Text);
      else
        made.AddTag(item.Kind, item.Value);
    }
  }
  // A field inside another one of the list is never met on its own, because the outer one is
  // skipped as a whole. The list then stays short, and the caller has to write the fields one by
  // one.
  if (growths.size() < fields.size()) return {};
  if (made != old) SetResults(doc, par, std::move(made));
  return growths;
}

// The fields that can be computed. type: only those of this type; -1 for all.
std::vector<TField*> CollectUpdatable(TDocEditing& doc, const TCompoundFragment& ranges, int type) {
  std::vector<TField*> fields;
  for (TField* field : doc.CollectFields(ranges, fkField)) {
    if (CanUpdateField(*field) && (type < 0 || field->Type == type)) fields.push_back(field);
  }
  return fields;
}

void WriteNewResults(TDocEditing& doc, const std::vector<TField*>& fields, TFieldUpdate update) {
  std::vector<std::optional<TFieldResult>> results;
  {
    // Both live only while results are computed. They must be gone before the writing below, which
    // may add or remove paragraphs, while the expanded headings are remembered by paragraph index.
    std::optional<TTemporaryViewMode> pages;
    std::optional<TExpandedHeadings> text;
    if (std::any_of(fields.begin(), fields.end(), DependsOnPages)) {
      text.emplace(doc);
      if (doc.IsDraft()) pages.emplace(doc, vmPageLayout);
      if (doc.PostActions.FirstPage != TPostActions::None) doc.Paginate(doc.PostActions.FirstPage, 0);
      const bool ownPage = fields.size() == 1 && fields[0]->Type == ftPage;
      if (doc.StateFlags[sfPreviewFields]) {
        doc.Paginate(0, 0);
      } else {
        // A single page number needs the layout only up to its own paragraph; totals and
        // references to other places need all pages.
        if (ownPage) {
          doc.LocateParEnd(doc.GetFieldRange(*fields[0]).End.Par);
        } else {
          doc.PaginateAll();
          doc.UpdateSectionPages();
        }
      }
    }
    const TDocStats counts = std::ranges::any_of(fields, CountsText) ? CountMainText(doc) : TDocStats();
    doc.UpdateFieldIndex();
    for (TField* field : fields) {
      results.push_back(ComputeFieldResult(doc, *field, PlaceOf(doc, *field, counts), update));
    }
  }

  // Writing moves the caret and the selection, so copies are carried along past each change and
  // put back at the end, also for what follows the action.
  TDocPos caret = doc.Caret;
  TCompoundFragment selection = doc.Selection;
  const auto keepPlaces = [&](const TFragment& old, const TDocPos& end) {
    KeepPlace(caret, old, end);
    for (TFragment& range : selection) {
      KeepPlace(range.Start, old, end);
      KeepPlace(range.End, old, end);
    }
  };
  std::vector<TFragment> ranges;
  for (const TField* field : fields) ranges.push_back(doc.GetFieldRange(*field));
  int single = -1;  // the paragraph whose fields are written one by one
  // Going backwards leaves the places of the fields still to be written unchanged, so the ranges
  // noted above stay usable for grouping. A group is a run of neighbours in the list that begin
  // and end in the same paragraph.
  for (size_t end = fields.size(); end > 0;) {
    const int par = ranges[end - 1].End.Par;
    const auto isWhollyHere = [&](size_t i) { return ranges[i].Start.Par == par && ranges[i].End.Par == par; };
    size_t first = end - 1;
    while (par != single && isWhollyHere(first) && first > 0 && isWhollyHere(first - 1)) first--;
    if (const size_t count = end - first; count > 1) {
      const std::vector<int32_t> growths =
          WriteResults(doc, par, std::span(fields).subspan(first, count), TResults(results).subspan(first, count));
      if (growths.empty()) {
        // Nothing was written, and end has not moved: the next round takes the same field again,
        // now alone, as do the other fields of this paragraph.
        single = par;
        continue;
      }
      // The last field comes first here too, so each old end needs only its own growth. If two
      // fields ended at 10 and 20 and grew by 1 and 2, the ends passed are 22 and then 11.
      for (; end > first; end--) {
        const TFragment& old = ranges[end - 1];
        keepPlaces(old, {par, old.End.Offset + growths[end - 1 - first]});
      }
      continue;
    }
    TField* field = fields[--end];
    if (!results[end] || !doc.FieldObjects.Contains(field)) continue;  // it was a part of another one's result
    const TFragment old = doc.GetFieldRange(*field);
    WriteResult(doc, *field, *results[end]);
    // If the field itself has gone, the caret that the replacement left behind stands for the end
    // of its result.
    keepPlaces(old, doc.FieldObjects.Contains(field) ? doc.GetFieldRange(*field).End : doc.Caret);
  }
  doc.Caret = doc.GetPostActions().Caret = caret;
  doc.Selection = doc.GetPostActions().Selection = selection;
}

// Page numbers that the margin has left behind return to it.
void Update(TDocEditing& doc, const TFragment& range) {
  const TFlagScope still(doc, {sfNoCaretScroll, sfKeepSelectionCaret});
  doc.Do.Run(daUpdateFields, [&] {
    LeadToSuccessors(doc);
    FitTabs(doc);
    UpdateResults(doc, CollectUpdatable(doc, range, -1), fuAutomatic);
  });
}

}  // namespace

// What is written may make the text longer, and move the places that other fields name.
void UpdateResults(TDocEditing& doc, const std::vector<TField*>& fields, TFieldUpdate update) {
  // The limit ends the loop even if each result keeps changing the next, as when a longer page
  // number pushes text onto another page.
  constexpr int MostPasses = 3;
  std::vector<TField*> left = fields;
  for (int pass = 0; pass < MostPasses && !left.empty(); pass++) {
    WriteNewResults(doc, left, update);
    const bool moved = doc.PostActions.FirstPage != TPostActions::None && !doc.StateFlags[sfPreviewFields];
    // Other fields are done after one pass. Counts stay, as their own digits may belong to the
    // text they count; page numbers stay only if the writing made pages stale, and never in a
    // preview.
    std::erase_if(left, [&](TField* field) {
      return !doc.FieldObjects.Contains(field) || !(CountsText(field) || (moved && DependsOnPages(field)));
    });
  }
}

void TDocEditing::UpdateFieldResults(const TCompoundFragment& ranges, const TFieldTypes& types) {
  std::vector<TField*> fields = CollectUpdatable(*this, ranges, -1);
  std::erase_if(fields, [&](const TField* field) {
    // A preview has its first page only.
    const bool known = !StateFlags[sfPreviewFields] || field->Type == ftPage || !DependsOnPages(field);
    return !types[field->Type] || !known;
  });
  UpdateResults(*this, fields, fuAutomatic);
}

void TDocActions::UpdateFields(const TCompoundFragment& ranges, int type) {
  Run(daUpdateFields, [&] { UpdateResults(doc_, CollectUpdatable(doc_, ranges, type), fuAutomatic); });
}

void UpdateFieldsOnRequest(TDocEditing& doc, const TCompoundFragment& ranges, int type) {
  doc.Do.Run(daUpdateFields, [&] {
    LeadToSuccessors(doc);
    const std::vector<TField*> fields = CollectUpdatable(doc, ranges, type);
    for (TField* field : fields) {
      // Corrected results give way only when one type is asked for; with -1 they are not released.
      if (type >= 0) ReleaseResult(doc, *field);
    }
    FitTabs(doc);
    UpdateResults(doc, fields, fuRequested);
  });
}

void UpdateFieldsForPrinting(TDocEditing& doc) {
  // While this is false, TExpandedHeadings leaves collapsed headings closed, so the page numbers
  // match the paper.
  const TValueScope printed(TExpandedHeadings::HiddenTextCounts, false);
  if (GeneralOptions.Flags & gfUpdateFieldsAtPrinting) Update(doc, GetTextAndNotesRange(doc));
}

bool PrintWithDate(TDocEditing& doc, const std::function<bool()>& print) {
  const TDateTime before = doc.Props.Auto.LastPrinted;
  // Taken before the first change, so that showing the new date and taking it back both refer to
  // the same earlier step.
  const int32_t step = doc.GetLastOperationId();
  const auto show = [&](TDateTime date) {
    doc.Props.Auto.LastPrinted = date;
    if (!(GeneralOptions.Flags & gfUpdateFieldsAtPrinting)) return;
    doc.Do.RunOrChain(step, ukUpdateFields, [&] { doc.Do.UpdateFields(GetTextAndNotesRange(doc), ftPrintDate); });
  };
  // The date is set before printing so that the printout can show it. If printing returns false or
  // throws, the old date comes back, and the fields are updated with it once more.
  show(Now());
  try {
    if (print()) return true;
  } catch (...) {
    show(before);
    throw;
  }
  show(before);
  return false;
}

void UpdatePreviewFields(TDocEditing& doc) {
  // Set before any layout: with it WriteNewResults paginates for the first page only, and
  // UpdateResults doesn't repeat page numbers.
  doc.StateFlags.set(sfPreviewFields);
  doc.UpdateFieldIndex();
  if (doc.Fields.IsEmpty()) return;
  doc.Paginate(0, 0);
  const TLine* last = doc.PageCount() > 0 ? doc.Pages[0]->LastLine(1 << stMainText) : nullptr;
  // The range runs to the end of the paragraph that holds the page's last main text line, even if
  // that paragraph continues on the next page.
  if (last) Update(doc, {{0, 0}, doc.GetParEndPos(last->Par->GetIndex())});
}
