// Text from elsewhere: it is loaded into a document of its own, and what that one holds moves over.
#include <algorithm>
#include <map>

#include "formats/Document.h"
#include "foundation/containers/List.h"

namespace {

// Styles that this document lacks come with the text; of those of the same name its own hold.
std::map<int, int> AdoptStyles(TDocFiles& doc, TDocFiles& source) {
  // From each index of a style in the source to that in this document. Only styles that paragraphs
  // of the source name are brought along, yet every style of the source gets an entry.
  std::map<int, int> indexes;
  std::vector<int> missing;
  std::vector<bool> used(static_cast<size_t>(source.Styles.Count()));
  for (int par = 0; par < source.Pars.Count(); par++) {
    const int style = source.Pars[par]->Format[ppStyle];
    if (style >= 0 && style < source.Styles.Count()) used[static_cast<size_t>(style)] = true;
  }
  for (int i = 0; i < source.Styles.Count(); i++) {
    if (used[static_cast<size_t>(i)] && doc.Styles.FindStyle(source.Styles[i]->StoredName) < 0) missing.push_back(i);
  }
  if (!missing.empty()) {
    TStyleChange change(doc.Styles);
    TImportStylesInfo info(source.Styles);
    info.Requested = missing;
    // The styles of this document change only if the import succeeded.
    if (change.Styles.ImportStyles(info)) doc.ModifyStyles(std::move(change));
  }
  for (int i = 0; i < source.Styles.Count(); i++) {
    // Looked up by name after the import, since that may have added styles. One that is still
    // missing falls back to style 0.
    indexes[i] = std::max(0, doc.Styles.FindStyle(source.Styles[i]->StoredName));
  }
  return indexes;
}

// Empties the source from its end, so the objects arrive in reverse order. They are moved and not
// copied: the pointers to fields that InsertDocument holds are used after this.
template <class T>
void MoveObjects(TObjects<T>& from, TObjects<T>& to) {
  while (from.Count() > 0) to.Add(from.Release(from[from.Count() - 1]));
}

}  // namespace

// Where the text will really go decides what it may bring along: behind the end of a row is no cell any more.
int TDocFiles::FindPastePlace() {
  // This may change the selection and move the caret, so the answer holds for what is selected
  // now. When something is still selected, its start counts.
  PrepareSelectionForTyping();
  if (HasSelection()) return Selection[0].Start.Par;
  SkipRowEndAtCaret();
  return Caret.Par;
}

void TDocFiles::InsertDocument(TDocFiles& source) {
  // Asked before anything is inserted, as the new text may change the answer.
  const bool inTable = IsInTable(FindPastePlace());
  const std::map<int, int> styles = AdoptStyles(*this, source);
  const auto adoptFormat = [&](TParFormat format) {
    const auto style = styles.find(format[ppStyle]);
    format.Set(ppStyle, style == styles.end() ? 0 : style->second);
    if (inTable) format.Set(ppInTable, 1);
    return format;
  };
  struct TNote {
    TField* Reference;
    bool Endnote;
    TParList Pars;
  };
  // Notes are copied while the source still owns its fields and text. They go in last, because
  // their place depends on where their references have come to stand.
  std::vector<TNote> notes;
  for (TField* field : source.CollectFields(TCompoundFragment(source.GetMainTextRange()), fkNoteRef)) {
    if (!field->Related) continue;
    const TFragment body = source.GetFieldRange(*field->Related);
    TNote note{field, field->Related->Endnote, {}};
    // A body that ends at offset 0 of a paragraph has nothing of that paragraph.
    const int last = body.End.Offset == 0 ? body.End.Par - 1 : body.End.Par;
    for (int par = body.Start.Par; par <= last; par++) {
      TPar* copy = note.Pars.Add(std::make_unique<TPar>(*this));
      copy->Content = source.Pars[par]->Content;
      copy->Format = adoptFormat(source.Pars[par]->Format);
    }
    notes.push_back(std::move(note));
  }

  TTextBlock block;
  const int last = source.GetStoryEnd(stMainText);
  for (int par = 0; par <= last; par++) {
    const TPar& p = *source.Pars[par];
    const char16_t mark = p.GetLastChar();
    const bool whole = mark == scParEnd || mark == scCellEnd || mark == scRowEnd || mark == scSectionBreak;
    if (whole) {
      block.Pars.push_back({p.Content, adoptFormat(p.Format)});
    } else {
      // Text without a mark at its end is no paragraph yet: it goes in front of what follows the
      // caret, and its paragraph format is left behind.
      block.Tail = p.Content;
    }
  }
  // Must come before MoveObjects, which leaves source.Shapes empty.
  for (int i = 0; i < source.Shapes.Count(); i++) source.Shapes[i]->Doc = this;
  MoveObjects(source.FieldObjects, FieldObjects);
  MoveObjects(source.Shapes, Shapes);
  MoveObjects(source.TableRows, TableRows);
  for (auto& list : source.AutoLists) AutoLists.push_back(std::move(list));
  source.AutoLists.clear();
  while (source.Sections.size() > 1) {  // the last one has no break
    source.Sections.front()->Doc = this;
    // The sections keep their order in front of the last one here: A, B and C pasted into X and Y
    // give X, A, B, Y, while C stays in the source.
    Sections.insert(Sections.end() - 1, std::move(source.Sections.front()));
    source.Sections.erase(source.Sections.begin());
    StateFlags.set(sfSectionRangesStale);
  }

  // A table begins a paragraph of its own.
  const bool tableFirst = !block.Pars.empty() && block.Pars[0].Format && (*block.Pars[0].Format)[ppInTable] == 1;
  // Only needed when text stands in front of the caret in its paragraph; at offset 0 the table can
  // begin there.
  if (tableFirst && !inTable && !HasSelection() && Caret.Offset > 0) {
    TTextBlock split;
    split.EndPar();
    InsertBlockAtCaret(split);
  }
  InsertBlockAtCaret(block);
  // Remembered behind the pasted text, as inserting the notes may move it.
  const TDocPos caret = Caret;
  for (TNote& note : notes) {
    const int place = FindNotePlace(GetFieldRange(*note.Reference).Start, note.Endnote);
    ReplacePars(place, 0, std::move(note.Pars), note.Endnote ? stEndnotes : stFootnotes);
  }
  Caret = caret;
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

bool TDocFiles::Paste(std::string_view bytes, int format) {
  TDoc source;
  // The flags are set before loading, because they tell it what the place can take: in a table, a
  // note or a header, tables are flattened.
  source.StateFlags.set(sfOffscreen);
  const int place = FindPastePlace();
  if (IsInTable(place)) source.StateFlags.set(sfFlattenTables);
  if (IsNotePar(place) || GetStory(place) == stHeadersFooters) {
    for (const TDocStateFlag flag : {sfPasteIntoSubStory, sfFlattenTables}) source.StateFlags.set(flag);
    source.StateFlags.set(IsNotePar(place) ? sfPasteIntoNote : sfPasteIntoHeaderFooter);
  }
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, format);
  options.Flags = ofForPaste;
  options.InsertInto = this;
  // On failure no text has been inserted, though FindPastePlace may have changed the selection.
  if (!source.Load(options)) return false;
  Do.Run(daPaste, [&] { InsertDocument(source); });
  return true;
}
