// Where the fields of a document are. Their tags carry no positions; these are worked out when somebody asks after a
// change, and then only the paragraphs that changed are read: a command may ask after each of a thousand steps.
//
// What holds after ReadChangedFields, with which each question begins:
// - Fields has every field whose begin tag stands in the text, in the order of these tags. Bookmarks and ProtectedMarks
//   are parts of it, in the same order (KeptLists).
// - StartPar, Start.Offset, EndPar and End.Offset of each field say where its tags are. A field without an end ends
// where
//   it begins. None reaches from one story into another.
// - EnclosingAtStart is the last field before it in Fields that is still open where it begins.
// - bookmarksByName_ is empty, or has the first bookmark of each name.
// Start.Par and End.Par are only copies of StartPar and EndPar: right in all fields while placesShown_, else in those
// that a question has given. ProtectedRanges are right while protectedRangesKnown_.
//
// What changes in between is noted, and nothing else is touched:
// - sfFieldIndexStale: anything may have changed, and all is read anew. The other notes don't count then.
// - indexedTags_: the paragraphs whose tags may have changed, each with the tags that it had when it was last read.
// - fieldsFrom_ to fieldsTo_: the paragraphs in which tags have only moved.
// Where paragraphs come or go, StartPar and EndPar of all other fields stay true: they are counted from the seam (see
// MoveSeam).
#include <algorithm>
#include <optional>
#include <set>
#include <unordered_set>

#include "document/model/DocModel.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "foundation/settings/GeneralOptions.h"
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

static bool MayHoldFields(const TPar& par) { return !par.Has(pfNormalized) || par.Has(pfFields); }

void TDocModel::FieldTagsWillChange(int par) {
  if (!StateFlags[sfFieldIndexStale]) indexedTags_.try_emplace(par, Pars[par]->Content.FieldTags());
}

namespace {

TDocPos StartOf(const TDocModel& doc, const TField& field) { return {doc.GetPar(field.StartPar), field.Start.Offset}; }
TDocPos EndOf(const TDocModel& doc, const TField& field) { return {doc.GetPar(field.EndPar), field.End.Offset}; }

void Show(const TDocModel& doc, TField& field) {
  field.Start.Par = doc.GetPar(field.StartPar);
  field.End.Par = doc.GetPar(field.EndPar);
}

// How many of the fields begin before a paragraph.
int CountBefore(const TDocModel& doc, const TList<TField*>& fields, int par) {
  const auto place = std::ranges::partition_point(fields, [&](auto* f) { return doc.GetPar(f->StartPar) < par; });
  return static_cast<int>(place - fields.begin());
}

}  // namespace

TStoryPar TDocModel::CountFromSeam(int par) const {
  const TStory story = GetStory(par);
  const int from = par - GetStoryStart(story) < seams_[story] ? story : story + 1;
  return {from, par - GetStoryStart(TStory(from))};
}

// In each story there is a seam, where paragraphs last came or went. What stands before it is counted from the start of
// the story, and what stands behind it from its end, so that a change costs what lies between it and the one before.
void TDocModel::MoveSeam(TStory story, int par) {
  const int start = GetStoryStart(story), old = start + std::exchange(seams_[story], par - start);
  const auto recount = [&](TField& field) {
    field.StartPar = CountFromSeam(GetPar(field.StartPar));
    field.EndPar = CountFromSeam(GetPar(field.EndPar));
  };
  int next = CountBefore(*this, Fields, std::min(old, par));
  for (TField* open = next > 0 ? Fields[next - 1] : nullptr; open; open = open->EnclosingAtStart) recount(*open);
  for (; next < Fields.Count() && GetPar(Fields[next]->StartPar) < std::max(old, par); next++) recount(*Fields[next]);
}

bool TDocModel::FieldsWillShift(TStory story, int first, int count) {
  if (StateFlags[sfFieldIndexStale] || first < GetStoryStart(story) || first + count > GetStoryEnd(story) + 1)
    return false;
  ReadChangedFields();
  for (int par = first; par < first + count; par++) {
    if (MayHoldFields(*Pars[par])) FieldTagsWillChange(par);
  }
  MoveSeam(story, first + count);
  return true;
}

void TDocModel::FieldsShifted(TStory story, int first, int oldCount, int newCount) {
  StateFlags.reset(sfFieldIndexStale);
  seams_[story] += newCount - oldCount;
  placesShown_ = protectedRangesKnown_ = false;
  // What the old paragraphs held counts as what the first new one did, or as what the one holds that stands there now.
  const int heir = std::min(first, Pars.Count() - 1);
  const TStoryPar place = CountFromSeam(heir);
  TFieldTags tags;
  for (const auto& [par, old] : std::exchange(indexedTags_, {})) tags.insert(tags.end(), old.begin(), old.end());
  for (const auto& [kind, handle] : tags) {
    if (TField* field = TField::FromHandle(handle)) (kind == tkFieldBegin ? field->StartPar : field->EndPar) = place;
  }
  const int last = std::min(first + std::max(newCount, 1), Pars.Count()) - 1;
  for (int par = first; par <= last; par++) {
    if (MayHoldFields(*Pars[par])) indexedTags_[par] = {};
  }
  if (newCount == 0) std::ranges::copy(Pars[heir]->Content.FieldTags(), std::back_inserter(tags));
  indexedTags_[heir] = std::move(tags);
}

namespace {

// Notes where the tags of a paragraph stand, and gives the fields that begin there.
TList<TField*> ReadFields(const TDocModel& doc, int par, bool rebuild) {
  TList<TField*> begun;
  TDocPos pos{par, 0};
  const TStoryPar kept = doc.CountFromSeam(par);
  for (const TContentItem& item : doc.Pars[par]->Content) {
    pos.Offset += item.Length();
    TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
    if (!field) continue;
    if (item.Kind == tkFieldBegin) {
      field->Start = pos;
      field->StartPar = kept;
      begun.Add(field);
    }
    if (item.Kind == tkFieldEnd || rebuild) {  // should its end be missing
      field->End = pos;
      field->EndPar = kept;
    }
  }
  return begun;
}

// A field that lost its end ends where it begins. False when one came back whose end has moved unseen meanwhile.
bool FindEnds(const TDocModel& doc, const TFieldTags& gone, const TFieldTags& come) {
  for (const auto& [kind, handle] : gone) {
    TField* field = kind == tkFieldEnd ? TField::FromHandle(handle) : nullptr;
    if (!field) continue;
    field->End = field->Start;
    field->EndPar = field->StartPar;
  }
  for (const auto& [kind, handle] : come) {
    const TField* field = kind == tkFieldBegin ? TField::FromHandle(handle) : nullptr;
    const std::pair end(int{tkFieldEnd}, handle);
    if (!field || std::ranges::binary_search(come, end)) continue;
    const int par = doc.GetPar(field->EndPar);
    if (std::ranges::count(doc.Pars[par]->Content.FieldTags(), end) == 0) return false;
    ReadFields(doc, par, false);
  }
  return true;
}

TFieldTags Without(const TFieldTags& tags, const TFieldTags& others) {
  TFieldTags rest;
  std::set_difference(tags.begin(), tags.end(), others.begin(), others.end(), std::back_inserter(rest));
  return rest;
}

// The lists that the document keeps of its fields, and what stands in them.
struct TKeptList {
  TList<TField*> TDocModel::*Fields;
  bool (*Holds)(const TField& field);
};
bool IsListedBookmark(const TField& field) { return field.Kind == fkBookmark && !(field.Flags & ffHidden); }
constexpr TKeptList KeptLists[] = {
    {&TDocModel::Fields, [](const TField&) { return true; }},
    {&TDocModel::Bookmarks, IsListedBookmark},
    {&TDocModel::ProtectedMarks, [](const TField& field) { return field.Kind == fkProtected; }},
};

TList<TField*> Held(const TList<TField*>& fields, const TKeptList& list) {
  TList<TField*> held;
  for (TField* field : fields) {
    if (list.Holds(*field)) held.Add(field);
  }
  return held;
}

// The tags that are gone since the last time, and those that have come, each in order.
struct TChangedTags {
  TFieldTags Gone, Come;
};

// Reads the paragraphs whose tags may have changed; nothing when all tags keep their order. Sets sfFieldIndexStale
// when that doesn't do.
std::optional<TChangedTags> ReadChanged(TDocModel& doc, const std::map<int, TFieldTags>& changed) {
  TFieldTags before, now;
  std::vector<int> altered;  // in the others the fields have only moved
  for (const auto& [par, tags] : changed) {
    doc.Pars[par]->Normalize();
    const TFieldTags present = doc.Pars[par]->Content.FieldTags();
    before.insert(before.end(), tags.begin(), tags.end());
    now.insert(now.end(), present.begin(), present.end());
    if (tags != present) altered.push_back(par);
  }
  for (const int par : altered) {
    for (const TKeptList& list : KeptLists) {
      TList<TField*>& fields = doc.*list.Fields;
      const int first = CountBefore(doc, fields, par);
      fields.DeleteRange(first, CountBefore(doc, fields, par + 1) - first);
    }
  }
  for (const auto& [par, tags] : changed) {
    const TList<TField*> begun = ReadFields(doc, par, false);
    if (!std::ranges::binary_search(altered, par)) continue;
    for (const TKeptList& list : KeptLists) {
      TList<TField*>& fields = doc.*list.Fields;
      fields.InsertList(CountBefore(doc, fields, par), Held(begun, list));
    }
  }
  if (altered.empty()) return {};
  const bool together = changed.rbegin()->first - changed.begin()->first < std::ssize(changed);
  if (before == now && together) return {};  // they have passed no other tags
  std::ranges::sort(before);
  std::ranges::sort(now);
  TChangedTags tags{Without(before, now), Without(now, before)};
  if (!FindEnds(doc, tags.Gone, tags.Come)) doc.StateFlags.set(sfFieldIndexStale);
  return tags;
}

// A field is enclosed by the last one before it that is still open where it begins. Behind the paragraphs that changed
// nothing does any more, as soon as one is enclosed by the same field as before, and that one by the same, and so on.
void FindEnclosing(const TDocModel& doc, int firstPar, int lastPar) {
  int next = CountBefore(doc, doc.Fields, firstPar);
  TField* open = next == 0 ? nullptr : doc.Fields[next - 1];
  TDocPos otherwiseTo;  // so far reach those that are enclosed by others than before
  for (; next < doc.Fields.Count(); next++) {
    TField& field = *doc.Fields[next];
    const TDocPos start = StartOf(doc, field);
    while (open && EndOf(doc, *open) < start) open = open->EnclosingAtStart;
    if (std::exchange(field.EnclosingAtStart, open) != open) {
      otherwiseTo = std::max(otherwiseTo, EndOf(doc, field));
    } else if (start.Par > lastPar && start > otherwiseTo) {
      break;
    }
    open = &field;
  }
}

// The same from each paragraph on whose tags have changed, story by story: no field reaches into another.
void FindEnclosingAgain(const TDocModel& doc, const std::map<int, TFieldTags>& changed, const TFieldTags& come) {
  std::set<int> pars;
  for (const auto& [par, tags] : changed) pars.insert(par);
  for (const auto& [kind, handle] : come) {  // a field that came back encloses again what begins in it
    const TField* field = TField::FromHandle(handle);
    if (field) pars.insert({doc.GetPar(field->StartPar), doc.GetPar(field->EndPar)});
  }
  for (auto first = pars.begin(); first != pars.end();) {
    const auto next = pars.upper_bound(doc.GetStoryEnd(doc.GetStory(*first)));
    FindEnclosing(doc, *first, *std::prev(next));
    first = next;
  }
}

// The listed bookmarks that begin with one of the tags; nothing when a field is no more, and may have been one.
std::optional<std::vector<TField*>> FindBookmarks(const TFieldTags& tags) {
  std::vector<TField*> bookmarks;
  for (const auto& [kind, handle] : tags) {
    if (kind != tkFieldBegin) continue;
    TField* field = TField::FromHandle(handle);
    if (!field) return {};
    if (IsListedBookmark(*field)) bookmarks.push_back(field);
  }
  return bookmarks;
}

// Keeps the names up to date as long as each exists once; else they are gathered anew when somebody asks.
bool RenameBookmarks(std::unordered_map<std::u16string, TField*>& names, const TChangedTags& changed) {
  const auto gone = FindBookmarks(changed.Gone), come = FindBookmarks(changed.Come);
  if (!gone || !come) return false;
  for (const TField* field : *gone) {
    if (names.erase(LowerCaseW(field->Code)) == 0) return false;
  }
  for (TField* field : *come) {
    if (!names.emplace(LowerCaseW(field->Code), field).second) return false;
  }
  return true;
}

}  // namespace

void TDocModel::IndexFields(int firstPar, int lastPar, bool rebuild) {
  for (int par = firstPar; par <= lastPar; par++) {
    Pars[par]->Normalize();
    if (!Pars[par]->Has(pfFields)) continue;
    const TList<TField*> begun = ReadFields(*this, par, rebuild);
    if (rebuild) Fields.AddList(begun);
  }
}

void TDocModel::ReadChangedFields() {
  if (!StateFlags[sfFieldIndexStale] && indexedTags_.empty() && fieldsTo_ < fieldsFrom_) return;
  const std::map<int, TFieldTags> tagsBefore = std::exchange(indexedTags_, {});
  const bool namesAreUnique = std::ssize(bookmarksByName_) == Bookmarks.Count();
  std::optional<TChangedTags> changed;
  if (!StateFlags[sfFieldIndexStale]) changed = ReadChanged(*this, tagsBefore);
  const bool rebuild = StateFlags[sfFieldIndexStale];
  if (rebuild) {
    Fields.Clear();
    IndexFields(0, Pars.Count() - 1, true);
    FindEnclosing(*this, 0, INT_MAX);
    for (const TKeptList& list : KeptLists) this->*list.Fields = Held(Fields, list);
    bookmarksByName_.clear();
  } else {
    IndexFields(std::max(0, fieldsFrom_), std::min(fieldsTo_, Pars.Count() - 1), false);
    if (changed) {
      FindEnclosingAgain(*this, tagsBefore, changed->Come);
      if (!namesAreUnique || !RenameBookmarks(bookmarksByName_, *changed)) bookmarksByName_.clear();
    }
  }
  fieldsFrom_ = 0;
  fieldsTo_ = -1;
  StateFlags.reset(sfFieldIndexStale);
  StateFlags.reset(sfIndexEntriesValid);
  if (rebuild || changed) StateFlags.reset(sfFieldContextValid);
  protectedRangesKnown_ = false;
}

void TDocModel::UpdateFieldIndex() {
  ReadChangedFields();
  if (!std::exchange(placesShown_, true)) {
    for (TField* field : Fields) Show(*this, *field);
  }
  if (std::exchange(protectedRangesKnown_, true)) return;
  ProtectedRanges.Reset();
  for (const TField* field : ProtectedMarks) ProtectedRanges.Gather({field->Start, field->End});
  ProtectedRanges.Normalize();
}

TFragment TDocModel::GetFieldRange(const TField& field) {
  ReadChangedFields();
  return {StartOf(*this, field), EndOf(*this, field)};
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
  ReadChangedFields();
  TList<TField*> found;
  const auto begin = Fields.begin();
  auto next = std::partition_point(begin, Fields.end(), [&](auto* f) { return StartOf(*this, *f) < range.Start; });
  if (next != begin) {
    for (TField* field = *(next - 1); field; field = field->EnclosingAtStart) {
      if (EndOf(*this, *field) >= range.Start) found.Add(field);
    }
    std::reverse(found.begin(), found.end());
  }
  for (; next != Fields.end() && StartOf(*this, **next) <= range.End; ++next) found.Add(*next);
  if (placesShown_) return found;
  for (TField* field : found) {
    Show(*this, *field);
    if (field->Related) Show(*this, *field->Related);
  }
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

// Those that share text with the fragments. Who asks for fields with a code also gets those that show nothing there.
TList<TField*> TDocModel::CollectFields(const TCompoundFragment& fragments, int kind, int type) {
  std::unordered_set<const TField*> seen;
  TList<TField*> found;
  for (const TFragment& fragment : fragments) {
    for (TField* field : CollectFieldsInRange(fragment)) {
      if ((kind != Any && field->Kind != kind) || (type != Any && field->Type != type)) continue;
      const bool isIn = field->Start == field->End
                            ? kind == fkField
                            : IntersectFragments(fragment, {field->Start, field->End}).has_value();
      if (isIn && seen.insert(field).second) found.Add(field);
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

bool TDocModel::HeaderFooterHasFieldTypes(const TFieldTypes& types) {
  if (StoryCounts[stHeadersFooters] == 0) return false;
  for (const TField* field : CollectFieldsInRange(GetStoryRange(stHeadersFooters))) {
    if (field->Kind == fkField && field->Type < types.size() && types[field->Type]) return true;
  }
  return false;
}
