// Fields come into the text, change their codes, and show new results; ranges are protected.
#include <algorithm>
#include <map>
#include <set>
#include <span>

#include "document/layout/FieldResults.h"
#include "document/layout/Statistics.h"
#include "editing/DocEditing.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace {

std::u16string MakeFieldCode(int type, std::u16string_view arguments) {
  std::u16string code = Utf8ToWide(FieldKeyword(type));
  return arguments.empty() ? code : code.append(u" ").append(arguments);
}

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
  const TFragment range = doc.GetFieldRange(field);
  TContent content = doc.Pars[range.Start.Par]->Content;
  const TResultChange change = ReplaceFieldResult(content, field, result);
  if (change == rcReplaced) doc.SetParContent(range.Start.Par, std::move(content));
  if (change != rcComplex || doc.GetStory(range.Start.Par) == stHeadersFooters) return;
  if (range.Start.Par == range.End.Par && doc.GetText(range, stPlain | stNoBreakSpace) == result.Text) return;
  const TFlagScope keep(doc, {sfKeepFieldOnReplace, sfKeepLanguage});
  doc.ReplaceText(range, result.Text);
  if (doc.FieldObjects.Contains(&field) && !result.Format.IsClear()) {
    doc.FormatFont(doc.GetFieldRange(field), result.Format);
  }
}

// The results of several fields of one paragraph, in their order. False, and nothing is changed, when one of them holds
// more than text.
bool WriteResults(TDocEditing& doc, int par, std::span<TField* const> fields, std::span<const TFieldResult> results) {
  const TContent old = doc.Pars[par]->Content;
  TContent made;
  TCharFormat current = DefaultCharFormat(), before;
  size_t next = 0;
  int32_t begin = -1;  // of the next field, when it has begun
  for (const TContentItem& item : old) {
    if (item.IsProp()) current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    const bool own = next < fields.size() && item.IsField() && item.Value == fields[next]->Handle();
    if (own && item.Kind == tkFieldBegin) {
      begin = item.Unit;
      before = current;
    } else if (own && begin >= 0) {
      TContent piece;
      piece.AddFormat(before, DefaultCharFormat());
      const int32_t formats = piece.UnitCount();
      piece.Add(old.Copy(begin, item.EndUnit() - begin));
      if (ReplaceFieldResult(piece, *fields[next], results[next]) == rcComplex) return false;
      piece.Delete(0, formats);
      made.Add(piece);
      begin = -1;
      next++;
    } else if (begin < 0) {
      item.IsText() ? made.AddText(item.Text) : made.AddTag(item.Kind, item.Value);
    }
  }
  if (next < fields.size()) return false;
  if (made != old) doc.SetParContent(par, std::move(made));
  return true;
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

void UpdateResults(TDocEditing& doc, const std::vector<TField*>& fields) {
  std::vector<TFieldResult> results;
  {
    std::optional<TTemporaryViewMode> pages;
    if (std::any_of(fields.begin(), fields.end(), DependsOnPages)) {
      if (doc.IsDraft()) pages.emplace(doc, vmPageLayout);
      if (doc.PostActions.FirstPage != TPostActions::None) doc.Paginate(doc.PostActions.FirstPage, 0);
      const bool ownPage = fields.size() == 1 && fields[0]->Type == ftPage;
      if (doc.StateFlags[sfPreviewFields]) {
        doc.Paginate(0, 0);
      } else {
        ownPage ? doc.LocateParEnd(doc.GetFieldRange(*fields[0]).End.Par) : doc.PaginateAll();
      }
    }
    const TDocStats counts = std::ranges::any_of(fields, CountsText) ? CountMainText(doc) : TDocStats();
    doc.UpdateFieldIndex();
    for (TField* field : fields) results.push_back(ComputeFieldResult(doc, *field, PlaceOf(doc, *field, counts)));
  }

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
  for (size_t i = fields.size(); i-- > 0;) {
    const int par = ranges[i].End.Par;
    size_t first = i;
    while (first > 0 && ranges[first - 1].End.Par == par && ranges[first - 1].Start.Par == par) first--;
    const size_t count = i - first + 1;
    if (count > 1 && par != single && ranges[i].Start.Par == par) {
      if (WriteResults(doc, par, std::span(fields).subspan(first, count), std::span(results).subspan(first, count))) {
        for (; i > first; i--) keepPlaces(ranges[i], {par, ranges[i].Start.Offset + int32_t(results[i].Text.size())});
        keepPlaces(ranges[i], {par, ranges[i].Start.Offset + int32_t(results[i].Text.size())});
        continue;
      }
      single = par;
    }
    if (!doc.FieldObjects.Contains(fields[i])) continue;  // it was a part of another one's result
    const TFragment old = doc.GetFieldRange(*fields[i]);
    WriteResult(doc, *fields[i], results[i]);
    keepPlaces(old, doc.FieldObjects.Contains(fields[i]) ? doc.GetFieldRange(*fields[i]).End : doc.Caret);
  }
  doc.Caret = doc.GetPostActions().Caret = caret;
  doc.Selection = doc.GetPostActions().Selection = selection;
}

}  // namespace

TField* TDocEditing::InsertField(int type, std::u16string_view arguments) {
  {
    const TFlagScope inserting(*this, {sfNoOvertype});
    TypeText(type == ftNumWords ? u"a" : u"?");  // the count includes the word that shows it
  }
  Selection.Reset();
  TField* field = NewField(fkField, static_cast<uint8_t>(type), MakeFieldCode(type, arguments));
  InsertFieldMarks(*field, MakeCharFragment(Caret.Par, Caret.Offset - 1), LastMark, FirstMark);
  return field;
}

void TDocEditing::InsertFieldObject(TField& field) {
  SkipRowEndAtCaret();
  InsertFieldMarks(field, {Caret, Caret}, LastMark, FirstMark);
}

void TDocEditing::EditField(TField& field, std::u16string_view code) {
  const bool named = field.Kind == fkBookmark || field.IsField(ftXE);  // the index keeps lists of these
  CommitValue(*this, field.Code, std::u16string(code), [this, named] {
    if (named) StateFlags.set(sfFieldIndexStale);
  });
}

void TDocEditing::ChangeFieldProps(const TList<TField*>& fields, int type,
                                   const std::vector<std::u16string>& switches) {
  const std::vector<TField*> changed(fields.begin(), fields.end());
  for (size_t i = 0; i < changed.size(); i++) {
    CommitValue(*this, changed[i]->Type, static_cast<uint8_t>(type), [this] { StateFlags.set(sfFieldIndexStale); });
    EditField(*changed[i], MakeFieldCode(type, i < switches.size() ? switches[i] : u""));
  }
  UpdateResults(*this, changed);
}

void TDocEditing::UpdateFieldResults(const TCompoundFragment& ranges, const TFieldTypes& types) {
  std::vector<TField*> fields;
  for (TField* field : CollectFields(ranges, fkField)) {
    // A preview has its first page only.
    const bool known = !StateFlags[sfPreviewFields] || field->Type == ftPage || !DependsOnPages(field);
    if (CanUpdateField(*field) && types[field->Type] && known) fields.push_back(field);
  }
  UpdateResults(*this, fields);
}

void TDocEditing::ProtectSelection() {
  if (!HasSelection()) return;
  for (int i = Selection.Count() - 1; i >= 0; i--) {
    const TFragment range = Selection[i];
    UpdateFieldIndex();
    const bool known = std::any_of(ProtectedMarks.begin(), ProtectedMarks.end(), [&](const TField* mark) {
      return TFragment{mark->Start, mark->End} == range;
    });
    if (!known) InsertFieldMarks(*NewField(fkProtected), range);
  }
  GetPostActions().Caret = Selection.ContainsPosClosed(Caret) ? Caret : Selection[0].Start;
}

// --- As actions

// The result needs pages that show the field, so it comes with a step of its own.
TField* TDocActions::InsertField(int type, std::u16string_view arguments) {
  TField* field = nullptr;
  Run(daInsertField, [&] { field = doc_.InsertField(type, arguments); });
  RunChained(ukInsertField, [&] { Run(daUpdateFields, [&] { UpdateResults(doc_, {field}); }); });
  return field;
}

void TDocActions::InsertFieldObject(TField& field) {
  Run(daInsertFieldObject, [&] { doc_.InsertFieldObject(field); });
}

void TDocActions::EditField(TField& field, std::u16string_view code) {
  Run(daEditField, [&] {
    TField* namesake = field.Kind == fkBookmark ? doc_.FindBookmark(code) : nullptr;
    if (namesake && namesake != &field) doc_.DeleteField(*namesake);
    doc_.EditField(field, code);
  });
}

void TDocActions::ChangeFieldProps(const TList<TField*>& fields, int type,
                                   const std::vector<std::u16string>& switches) {
  Run(daChangeFieldProps, [&] { doc_.ChangeFieldProps(fields, type, switches); });
}

namespace {

// The list may be one that the document keeps, and changes meanwhile.
void DeleteEach(TDocEditing& doc, TList<TField*> fields) {
  doc.UpdateFieldIndex();
  std::map<int, std::set<uint32_t>> byPar;  // found at once: each deletion makes the index stale
  for (const TField* field : fields) {
    if (!doc.FieldObjects.Contains(field)) continue;
    for (const int par : {field->Start.Par, field->End.Par}) byPar[par].insert(field->Handle());
  }
  for (const auto& [par, handles] : byPar) {
    TContent kept;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsField() && handles.contains(item.Value)) continue;
      item.IsText() ? kept.AddText(item.Text) : kept.AddTag(item.Kind, item.Value);
    }
    doc.SetParContent(par, std::move(kept));
  }
}

}  // namespace

void TDocActions::DeleteFields(const TList<TField*>& fields) {
  Run(daDeleteFields, [&] { DeleteEach(doc_, fields); });
}

void TDocActions::DeleteMark(std::u16string_view bookmark) {
  if (TField* field = doc_.FindBookmark(bookmark)) Run(daDeleteMark, [&] { doc_.DeleteField(*field); });
}

void TDocActions::UpdateFields(const TCompoundFragment& ranges, int type) {
  if (type >= std::ssize(TFieldTypes())) return;
  const TFieldTypes types = type < 0 ? ~TFieldTypes() : FieldTypes({TFieldType(type)});
  Run(daUpdateFields, [&] { doc_.UpdateFieldResults(ranges, types); });
}

void TDocActions::ProtectSelection() {
  Run(daProtectSelection, [&] { doc_.ProtectSelection(); });
}

void TDocActions::Unprotect(const TList<TField*>& marks) {
  Run(daProtectSelection, [&] { DeleteEach(doc_, marks); });
}
