// Fields come into the text, change their codes, and go; ranges are protected.
#include <algorithm>
#include <map>
#include <set>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/CorrectedResults.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/fields/NamesInFields.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace {

std::u16string MakeFieldCode(int type, std::u16string_view arguments) {
  std::u16string code = Utf8ToWide(FieldKeyword(type));
  return arguments.empty() ? code : code.append(u" ").append(arguments);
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
  const bool bookmark = field.Kind == fkBookmark;
  CommitValue(*this, field.Code, std::u16string(code), [this, bookmark] {
    if (bookmark) StateFlags.set(sfFieldIndexStale);  // it knows them by their names
    StateFlags.reset(sfIndexEntriesValid);
  });
}

void TDocEditing::ChangeFieldProps(const TList<TField*>& fields, int type,
                                   const std::vector<std::u16string>& switches) {
  const std::vector<TField*> changed(fields.begin(), fields.end());
  for (size_t i = 0; i < changed.size(); i++) {
    CommitValue(*this, changed[i]->Type, static_cast<uint8_t>(type), [this] { StateFlags.set(sfFieldIndexStale); });
    EditField(*changed[i], MakeFieldCode(type, i < switches.size() ? switches[i] : u""));
    ReleaseResult(*this, *changed[i]);
  }
  UpdateResults(*this, changed, fuNewCode);
}

void TDocEditing::ProtectSelection() {
  if (!HasSelection()) return;
  UpdateFieldIndex();
  std::set<std::pair<TDocPos, TDocPos>> known;  // found at once: each mark makes the index stale, and moves no text
  for (const TField* mark : ProtectedMarks) known.emplace(mark->Start, mark->End);
  std::vector<TFragment> places;
  std::vector<TField*> marks;
  TCompoundFragment ranges = Selection;
  ExtendOverFollowingCollapsed(ranges);
  for (const TFragment& range : ranges) {
    if (!known.emplace(range.Start, range.End).second) continue;
    places.push_back(range);
    marks.push_back(NewField(fkProtected));
  }
  MarkPlaces(*this, ukProtect, places, marks);
  GetPostActions().Caret = Selection.ContainsPosClosed(Caret) ? Caret : Selection[0].Start;
}

// --- As actions

// The result needs pages that show the field, so it comes with a step of its own.
TField* TDocActions::InsertField(int type, std::u16string_view arguments) {
  TField* field = nullptr;
  Run(daInsertField, [&] { field = doc_.InsertField(type, arguments); });
  RunChained(ukInsertField, [&] { Run(daUpdateFields, [&] { UpdateResults(doc_, {field}, fuNewCode); }); });
  return field;
}

void TDocActions::InsertFieldObject(TField& field) {
  Run(daInsertFieldObject, [&] { doc_.InsertFieldObject(field); });
}

void TDocActions::EditField(TField& field, std::u16string_view code) {
  Run(daEditField, [&] {
    TField* namesake = field.Kind == fkBookmark ? doc_.FindBookmark(code) : nullptr;
    if (namesake && namesake != &field) doc_.DeleteField(*namesake);
    const std::u16string old = field.Code;
    doc_.EditField(field, code);
    if (field.Kind == fkBookmark) RenameBookmarkInFields(doc_, old, field.Code);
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
      if (item.IsText())
        kept.AddText(item.Text);
      else
        kept.AddTag(item.Kind, item.Value);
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

void TDocActions::ProtectSelection() {
  Run(daProtectSelection, [&] { doc_.ProtectSelection(); });
}

void TDocActions::Unprotect(const TList<TField*>& marks) {
  Run(daProtectSelection, [&] { DeleteEach(doc_, marks); });
}
