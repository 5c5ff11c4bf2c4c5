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

// At the caret, round one character, which the action then replaces with the result.
TField* InsertField(TDocEditing& doc, int type, std::u16string_view arguments) {
  doc.TypeText(type == ftNumWords ? u"a" : u"?");  // the count includes the word that shows it
  doc.Selection.Reset();
  TField* field = doc.NewField(fkField, static_cast<uint8_t>(type), MakeFieldCode(type, arguments));
  doc.InsertFieldMarks(*field, MakeCharFragment(doc.Caret.Par, doc.Caret.Offset - 1), TDocEditing::LastMark,
                       TDocEditing::FirstMark);
  return field;
}

void InsertFieldObject(TDocEditing& doc, TField& field) {
  doc.SkipRowEndAtCaret();
  doc.InsertFieldMarks(field, {doc.Caret, doc.Caret}, TDocEditing::LastMark, TDocEditing::FirstMark);
}

}  // namespace

void TDocEditing::EditField(TField& field, std::u16string_view code) {
  const bool bookmark = field.Kind == fkBookmark;
  CommitValue(*this, field.Code, std::u16string(code), [this, bookmark] {
    if (bookmark) StateFlags.set(sfFieldIndexStale);  // it knows them by their names
    StateFlags.reset(sfIndexEntriesValid);
  });
}

namespace {

void ChangeFieldProps(TDocEditing& doc, const TList<TField*>& fields, int type,
                      const std::vector<std::u16string>& switches) {
  const std::vector<TField*> changed(fields.begin(), fields.end());
  for (size_t i = 0; i < changed.size(); i++) {
    CommitValue(doc, changed[i]->Type, static_cast<uint8_t>(type), [&doc] { doc.StateFlags.set(sfFieldIndexStale); });
    doc.EditField(*changed[i], MakeFieldCode(type, i < switches.size() ? switches[i] : u""));
    ReleaseResult(doc, *changed[i]);
  }
  UpdateResults(doc, changed, fuNewCode);
}

void ProtectSelection(TDocEditing& doc) {
  if (!doc.HasSelection()) return;
  doc.UpdateFieldIndex();
  std::set<std::pair<TDocPos, TDocPos>> known;  // found at once: each mark makes the index stale, and moves no text
  for (const TField* mark : doc.ProtectedMarks) known.emplace(mark->Start, mark->End);
  std::vector<TFragment> places;
  std::vector<TField*> marks;
  TCompoundFragment ranges = doc.Selection;
  doc.ExtendOverFollowingCollapsed(ranges);
  for (const TFragment& range : ranges) {
    if (!known.emplace(range.Start, range.End).second) continue;
    places.push_back(range);
    marks.push_back(doc.NewField(fkProtected));
  }
  MarkPlaces(doc, ukProtect, places, marks);
  doc.GetPostActions().Caret = doc.Selection.ContainsPosClosed(doc.Caret) ? doc.Caret : doc.Selection[0].Start;
}

}  // namespace

// --- As actions

// The result needs pages that show the field, so it comes with a step of its own.
TField* TDocActions::InsertField(int type, std::u16string_view arguments) {
  TField* field = nullptr;
  Run(daInsertField, [&] { field = ::InsertField(doc_, type, arguments); });
  RunChained(ukInsertField, [&] { Run(daUpdateFields, [&] { UpdateResults(doc_, {field}, fuNewCode); }); });
  return field;
}

void TDocActions::InsertFieldObject(TField& field) {
  Run(daInsertFieldObject, [&] { ::InsertFieldObject(doc_, field); });
}

void TDocActions::EditField(TField& field, std::u16string_view code) {
  const auto edit = [&] {
    TField* namesake = field.Kind == fkBookmark ? doc_.FindBookmark(code) : nullptr;
    if (namesake && namesake != &field) doc_.DeleteField(*namesake);
    const std::u16string old = field.Code;
    doc_.EditField(field, code);
    if (field.Kind == fkBookmark) RenameBookmarkInFields(doc_, old, field.Code);
  };
  Run(daEditField, edit, field.Kind == fkBookmark ? ukBookmark : field.IsField(ftHyperlink) ? ukHyperlink : ukIndex);
}

void TDocActions::ChangeFieldProps(const TList<TField*>& fields, int type,
                                   const std::vector<std::u16string>& switches) {
  Run(daChangeFieldProps, [&] { ::ChangeFieldProps(doc_, fields, type, switches); });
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

// All text between the marks shows whether it is protected, and not only the paragraphs that hold them.
static void RepaintProtected(TDocEditing& doc) { doc.GetPostActions().RepaintRange = {}; }

void TDocActions::ProtectSelection() {
  Run(daProtectSelection, [&] {
    ::ProtectSelection(doc_);
    RepaintProtected(doc_);
  });
}

void TDocActions::Unprotect(const TList<TField*>& marks) {
  Run(daProtectSelection, [&] {
    DeleteEach(doc_, marks);
    RepaintProtected(doc_);
  });
}
