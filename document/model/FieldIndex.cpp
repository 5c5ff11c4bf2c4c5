// Where the fields of a document are. Their tags carry no positions; these are worked out when somebody asks after a
// change. Paragraphs without field tags are passed over, and where fields only moved, the rest of the document is too.
#include <algorithm>
#include <unordered_set>

#include "document/model/DocModel.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

TFieldTypes FieldTypes(std::initializer_list<TFieldType> types) {
  TFieldTypes set;
  for (const TFieldType type : types) set.set(type);
  return set;
}

void TDocModel::FieldsMoved(int firstPar, int lastPar) {
  if (fieldsTo_ < fieldsFrom_) {
    fieldsFrom_ = firstPar;
    fieldsTo_ = lastPar;
  } else {
    fieldsFrom_ = std::min(fieldsFrom_, firstPar);
    fieldsTo_ = std::max(fieldsTo_, lastPar);
  }
}

void TDocModel::FieldTagsWillChange(int par) {
  if (!StateFlags[sfFieldIndexStale]) indexedTags_.try_emplace(par, Pars[par]->Content.FieldTags());
}

void TDocModel::FieldsShifted(int first, int oldCount, int newCount) {
  StateFlags.reset(sfFieldIndexStale);
  FieldsMoved(first, first + std::max(0, newCount - 1));
  for (TField* field : Fields) {
    for (TDocPos* pos : {&field->Start, &field->End}) {
      if (pos->Par >= first + oldCount) pos->Par += newCount - oldCount;
    }
  }
}

void TDocModel::IndexFields(int firstPar, int lastPar, bool rebuild) {
  TList<TField*> open;
  const auto innermostOpen = [&]() -> TField* {
    while (!open.IsEmpty() && !open.Last()->IsOpen) open.DeleteLast();
    return open.IsEmpty() ? nullptr : open.Last();
  };
  for (int par = firstPar; par <= lastPar; par++) {
    Pars[par]->Normalize();
    if (!Pars[par]->Has(pfFields)) continue;
    TDocPos pos{par, 0};
    for (const TContentItem& item : Pars[par]->Content) {
      pos.Offset += item.Length();
      TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
      if (!field) continue;
      (item.Kind == tkFieldBegin ? field->Start : field->End) = pos;
      if (!rebuild) continue;
      if (item.Kind == tkFieldBegin) {
        field->End = pos;  // should its end be missing
        field->EnclosingAtStart = innermostOpen();
        field->EnclosingAtEnd = nullptr;
        field->IsOpen = true;
        open.Add(field);
        Fields.Add(field);
        if (field->Kind == fkBookmark && !(field->Flags & ffHidden)) Bookmarks.Add(field);
        if (field->Kind == fkProtected) ProtectedMarks.Add(field);
      } else {
        field->IsOpen = false;
        field->EnclosingAtEnd = innermostOpen();
      }
    }
  }
  for (TField* field : open) field->IsOpen = false;
}

void TDocModel::UpdateFieldIndex() {
  for (const auto& [par, tags] : std::exchange(indexedTags_, {})) {
    if (StateFlags[sfFieldIndexStale] || Pars[par]->Content.FieldTags() != tags) StateFlags.set(sfFieldIndexStale);
    FieldsMoved(par, par);
  }
  const bool rebuild = StateFlags[sfFieldIndexStale];
  if (!rebuild && fieldsTo_ < fieldsFrom_) return;
  if (rebuild) {
    StateFlags.reset(sfFieldContextValid);
    Fields.Clear();
    Bookmarks.Clear();
    ProtectedMarks.Clear();
    bookmarksByName_.clear();
    IndexFields(0, Pars.Count() - 1, true);
  } else {
    IndexFields(std::max(0, fieldsFrom_), std::min(fieldsTo_, Pars.Count() - 1), false);
  }
  fieldsFrom_ = 0;
  fieldsTo_ = -1;
  StateFlags.reset(sfFieldIndexStale);
  StateFlags.reset(sfIndexEntriesValid);
  ProtectedRanges.Reset();
  for (const TField* field : ProtectedMarks) ProtectedRanges.Gather({field->Start, field->End});
  ProtectedRanges.Normalize();
}

TFragment TDocModel::GetFieldRange(const TField& field) {
  UpdateFieldIndex();
  return {field.Start, field.End};
}

TField* TDocModel::FindBookmark(std::u16string_view name) {
  UpdateFieldIndex();
  if (bookmarksByName_.empty()) {
    for (TField* field : Bookmarks) bookmarksByName_.emplace(LowerCaseW(field->Code), field);
  }
  const auto found = bookmarksByName_.find(LowerCaseW(name));
  return found == bookmarksByName_.end() ? nullptr : found->second;
}

// What begins inside the range follows in the list of fields. What began before it and reaches into it encloses, at its
// beginning, the last field that begins before the range, or is enclosed by one that does.
TList<TField*> TDocModel::CollectFieldsInRange(const TFragment& range) {
  UpdateFieldIndex();
  TList<TField*> found;
  const auto begin = Fields.begin();
  auto next = std::lower_bound(begin, Fields.end(), range.Start,
                               [](const TField* field, const TDocPos& pos) { return field->Start < pos; });
  if (next != begin) {
    for (TField* field = *(next - 1); field; field = field->EnclosingAtStart) {
      if (field->End >= range.Start) found.Add(field);
    }
    std::reverse(found.begin(), found.end());
  }
  for (; next != Fields.end() && (*next)->Start <= range.End; ++next) found.Add(*next);
  return found;
}

TField* TDocModel::FindFieldAt(const TDocPos& pos, int kind, int type, const TFieldTypes& excluded) {
  const bool closed = StateFlags[sfClosedFieldTest] || kind == fkNote || kind == fkHeaderFooter;
  TField* innermost = nullptr;
  for (TField* field : CollectFieldsInRange({pos, pos})) {
    if (kind != Any) {
      if (field->Kind != kind) continue;
    } else if (field->Kind != fkField && field->Kind != fkNoteRef && field->Kind != fkNoteMark &&
               field->Kind != fkShapeAnchor) {
      continue;
    }
    if (type != Any && field->Type != type) continue;
    if (field->Type < excluded.size() && excluded[field->Type]) continue;
    const TFragment range{field->Start, field->End};
    if (!(closed ? PosInFragmentClosed(pos, range) : PosInFragment(pos, range))) continue;
    if (!innermost || (innermost->Start <= field->Start && field->End <= innermost->End)) innermost = field;
  }
  return innermost;
}

TField* TDocModel::FindFieldAtCaret(int type) {
  const bool elsewhere = HasSelection() && !Selection.ContainsPosClosed(Caret);
  return FindFieldOfType(elsewhere ? Selection[0].Start : Caret, type);
}

TList<TField*> TDocModel::CollectFields(const TCompoundFragment& fragments, int kind, int type) {
  std::unordered_set<const TField*> seen;
  TList<TField*> found;
  for (const TFragment& fragment : fragments) {
    for (TField* field : CollectFieldsInRange(fragment)) {
      if ((kind != Any && field->Kind != kind) || (type != Any && field->Type != type)) continue;
      if (IntersectFragments(fragment, {field->Start, field->End}) && seen.insert(field).second) found.Add(field);
    }
  }
  return found;
}

const TList<TField*>& TDocModel::GetIndexEntries() {
  UpdateFieldIndex();
  if (StateFlags[sfIndexEntriesValid]) return indexEntries_;
  indexEntries_.Clear();
  for (TField* field : Fields) {
    if (field->IsField(ftXE)) indexEntries_.Add(field);
  }
  if (GeneralOptions.Flags & gfSortIndexEntries) {
    indexEntries_.Sort([](const TField* a, const TField* b) {
      return CompareStringW(UserLocale, SORT_STRINGSORT, a->Code, b->Code) - CSTR_EQUAL;
    });
  }
  StateFlags.set(sfIndexEntriesValid);
  return indexEntries_;
}

const TFieldContext& TDocModel::GetSelectionContext(int requestedType) {
  UpdateFieldIndex();
  if (StateFlags[sfFieldContextValid] && requestedType == Any) return fieldContext_;
  TFieldContext context;
  std::unordered_set<const TField*> seen, notes;  // a note is met as itself and through its reference
  const auto add = [](TList<TField*>& list, TField* field) {
    if (field) list.Add(field);
  };
  const auto addNote = [&](TField* note) {
    if (note && notes.insert(note).second) add(note->Endnote ? context.Endnotes : context.Footnotes, note);
  };
  const auto addHeading = [&](int par) {
    const bool heading = GetStory(par) == stMainText && Pars[par]->Format[ppOutlineLevel] < BodyText;
    if (!heading || (!context.Headings.IsEmpty() && context.Headings.Last() == par)) return;
    int first, last;
    if (!FindCollapsedRange(par, first, last)) context.Headings.Add(par);
  };
  // A caret right behind a field still stands at it, unless another one begins there.
  const auto findNear = [&](const TDocPos& pos, int kind, int type = Any) {
    if (TField* field = FindFieldAt(pos, kind, type)) return field;
    const TFlagScope closed(*this, {sfClosedFieldTest});
    return FindFieldAt(pos, kind, type);
  };

  if (HasSelection()) {
    for (const TFragment& fragment : Selection) {
      for (TField* field : CollectFieldsInRange(fragment)) {
        if (!IntersectFragments(fragment, {field->Start, field->End}) || !seen.insert(field).second) continue;
        if (field->IsField(ftHyperlink)) add(context.Hyperlinks, field);
        if (field->IsField(requestedType)) add(context.Requested, field);
        if (field->Kind == fkNote) addNote(field);
        if (field->Kind == fkNoteRef) addNote(field->Related);
        if (field->Kind == fkDropCap && Pars[field->Start.Par]->Has(pfDropCap)) add(context.DropCaps, field);
      }
      if (GetStory(fragment.Start.Par) != stMainText) continue;
      for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) addHeading(par);
    }
    add(context.Tocs, FindFieldOfType(Selection[0].Start, ftToc));
    add(context.Indexes, FindFieldOfType(Selection[0].Start, ftIndex));
  } else {
    if (requestedType != Any) add(context.Requested, findNear(Caret, fkField, requestedType));
    add(context.Hyperlinks, findNear(Caret, fkField, ftHyperlink));
    const TField* reference = findNear(Caret, fkNoteRef);
    addNote(reference ? reference->Related : FindMarkOfKind(Caret, fkNote));
    add(context.Tocs, findNear(Caret, fkField, ftToc));
    add(context.Indexes, findNear(Caret, fkField, ftIndex));
    addHeading(Caret.Par);
    add(context.DropCaps, Pars[Caret.Par]->GetDropCap());
  }

  const auto referencePos = [](const TField* note) { return note->Related ? note->Related->Start : note->Start; };
  const auto byReference = [&](const TField* a, const TField* b) {
    return ComparePos(referencePos(a), referencePos(b));
  };
  context.Footnotes.Sort(byReference);
  context.Endnotes.Sort(byReference);
  context.Notes = context.Footnotes;
  context.Notes.AddList(context.Endnotes);
  context.Notes.Sort(byReference);
  fieldContext_ = std::move(context);
  StateFlags.set(sfFieldContextValid);
  return fieldContext_;
}

bool TDocModel::HeaderFooterHasFieldTypes(const TFieldTypes& types) {
  if (StoryCounts[stHeadersFooters] == 0) return false;
  for (const TField* field : CollectFieldsInRange(GetStoryRange(stHeadersFooters))) {
    if (field->Kind == fkField && field->Type < types.size() && types[field->Type]) return true;
  }
  return false;
}
