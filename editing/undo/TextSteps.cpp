/*
 * Changes text by swapping content between the document and its undo steps, and keeps the objects
 * that tags name on the side where the tags are. SetParContent and ReplacePars put the content in
 * order, wrap it in a step and commit that. The step's Undo swaps both sides, reports them to
 * ObjectsExchanged and marks as stale whatever was derived from the old text. ObjectsExchanged
 * moves fields, shapes, rows and sections between the document and two stores of detached objects.
 * FreeDetached empties one of these stores, after handing to the other what the remaining steps
 * still name.
 */
#include "editing/undo/TextSteps.h"
#include "editing/fields/LinkHistory.h"
#include "editing/places/RecentPlaces.h"

#include <algorithm>
#include <ranges>
#include <set>

#include "document/layout/LinePatching.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "foundation/core/Progress.h"

namespace {

constexpr uint32_t Shapes = pfInlineShapes | pfHorizontalRule | pfAnchoredShapes;

// Units at which both contents agree from the start, and from the end, cut back to where characters and tags begin.
int32_t CommonStart(const TContent& a, const TContent& b) {
  const std::u16string &x = a.Units(), &y = b.Units();
  const auto differ = std::mismatch(x.begin(), x.end(), y.begin(), y.end());
  const auto same = static_cast<int32_t>(differ.first - x.begin());
  // Units may differ in the middle of a tag. Text can be cut there, but a tag counts as common
  // only if it ends exactly there: one that spans units 4 to 7 and differs at unit 6 gives 4.
  for (const TContentItem& item : a.From(a.PlaceAtUnit(same))) {
    if (item.EndUnit() >= same) return item.IsText() || item.EndUnit() == same ? same : item.Unit;
  }
  return same;
}

// A unit alone doesn't tell whether it lies inside a tag, so this walks item by item from a place
// known to begin one. A unit within text counts as a beginning, because text may be cut anywhere.
bool BeginsItem(const TContent& content, int32_t from, int32_t unit) {
  while (from < unit) {
    const TContentItem item = content.ItemAt(from);
    if (item.IsText() && item.EndUnit() > unit) return true;
    from = item.EndUnit();
  }
  return from == unit;
}

int32_t CommonEnd(const TContent& a, const TContent& b, int32_t start) {
  const std::u16string &x = a.Units(), &y = b.Units();
  // The common end may not reach into the common start. When "aa" becomes "aaa", the start takes 2
  // units and leaves no room, so the end is 0 and exactly one unit is inserted.
  const int32_t room = std::min(a.UnitCount(), b.UnitCount()) - start;
  const auto differ = std::mismatch(x.rbegin(), x.rbegin() + room, y.rbegin());
  // Shrinks the end unit by unit until it begins an item in both contents; otherwise a step could
  // cut a tag in two.
  for (auto same = static_cast<int32_t>(differ.first - x.rbegin()); same > 0; same--) {
    if (BeginsItem(a, start, a.UnitCount() - same) && BeginsItem(b, start, b.UnitCount() - same)) return same;
  }
  return 0;
}

// Turns a place in units into one in the lengths that TDocPos counts with. A unit inside a tag
// gives the length in front of that tag.
int32_t LengthBefore(const TContent& content, int32_t unit) {
  const TContentPlace place = content.PlaceAtUnit(unit);
  int32_t length = place.Offset;
  for (const TContentItem& item : content.From(place)) {
    if (item.EndUnit() > unit) return item.IsText() ? length + std::max(0, unit - item.Unit) : length;
    length += item.Length();
  }
  return length;
}

// The text that differs between the paragraphs that went out and those that came in, from one index on.
void MoveEditPlaces(TDocEditing& doc, int first, const TParList& out, int count,
                    const std::optional<TSharedText>& shared) {
  // With one side empty there is no text to compare: the whole range of paragraphs gives way to
  // the start of what follows.
  if (out.Count() == 0 || count == 0)
    return MoveEditPlaces(doc, {{first, 0}, {first + out.Count(), 0}}, {first + count, 0});
  const TPar &oldTail = *out.Last(), &tail = *doc.Pars[first + count - 1];
  int32_t start, kept;
  if (shared) {  // a long paragraph isn't read for it
    start = LengthBefore(out[0]->Content, shared->Start);
    kept = tail.Length() - LengthBefore(tail.Content, tail.Content.UnitCount() - shared->End);
  } else {
    const auto common = [](const auto& a, const auto& b) {
      return static_cast<int32_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    };
    // Only the first paragraphs are compared from the start and only the last ones from the end;
    // those between count as changed.
    start = common(out[0]->GetText(), doc.Pars[first]->GetText());
    kept = common(oldTail.GetText() | std::views::reverse, tail.GetText() | std::views::reverse);
  }
  const TDocPos from{first, start};
  const auto end = [&](int pars, const TPar& par) {
    // Common start and common end may overlap when letters repeat, so the end is kept from falling
    // before the start.
    return std::max(from, TDocPos{first + pars - 1, par.Length() - kept});
  };
  MoveEditPlaces(doc, {from, end(out.Count(), oldTail)}, end(count, tail));
}

// Whether one content becomes the other by letters alone, and no tags meet that were apart.
bool DiffersInLetters(const TContent& old, const TContent& content) {
  const int32_t start = CommonStart(old, content), end = CommonEnd(old, content, start);
  const int32_t to = content.UnitCount() - end;
  if (!old.IsText(start, old.UnitCount() - end) || !content.IsText(start, to)) return false;
  // New letters keep the tags on either side apart. After a pure deletion, text next to the cut
  // has to do so: taking "b" from "ab" between two tags gives true, taking all of "ab" gives
  // false.
  return start < to || (start > 0 && content.ItemBefore(start).IsText()) || (end > 0 && content.ItemAt(start).IsText());
}

bool HoldsNoteMarks(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    // A field is judged by its kind, everything else by the character tag.
    const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
    return field ? field->Kind == fkNoteRef : item.IsTag(tkChar) && item.Value == scNoteMark;
  });
}

bool HoldsPageBreak(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    return item.IsTag(tkChar) && (item.Value == scColumnBreak || item.Value == scPageBreak);
  });
}

}  // namespace

TInsDelOperation::TInsDelOperation(TDocEditing& doc, int par, TContent content)
    : TTextStep(doc), par_(par), whole_(doc.GetStory(par) == stHeadersFooters) {
  const TContent& old = doc.Pars[par]->Content;
  // Equal content goes on to the comparison below, which leaves no units on either side, so that
  // ChangesNothing holds.
  if (whole_ && old != content) {
    other_ = std::move(content);
    return;
  }
  unit_ = CommonStart(old, content);
  const int32_t end = CommonEnd(old, content, unit_);
  // When "cart" becomes "cat", the start is 2 and the end 1: unit_ is 2, count_ is 1 for the "r",
  // and other_ stays empty.
  count_ = old.UnitCount() - end - unit_;
  if (count_ > old.UnitCount() / 2 && old.Length() == content.Length()) {
    // New formats all over a paragraph: exchanging the whole of it takes no time, however long it is.
    unit_ = 0;
    count_ = old.UnitCount();
    other_ = std::move(content);
  } else {
    other_ = content.Copy(unit_, content.UnitCount() - end - unit_);
  }
}

void TInsDelOperation::Undo() {
  Doc.TextChanges++;
  TPar& par = *Doc.Pars[par_];
  // A list number takes its look from the format at the paragraph's end. It is read before and
  // after the exchange, because a change there makes the lists stale even if no letter differs.
  const auto numberLook = [&] { return par.GetList() ? par.GetPlainFormat(par.Length()) : TCharFormat(); };
  const TCharFormat lookBefore = numberLook();
  // The header's content may have changed its size since the last call, so the count is taken
  // anew.
  if (whole_) count_ = par.Content.UnitCount();
  const bool all = count_ == par.Content.UnitCount();
  TContent removed = all ? TContent() : par.Content.Copy(unit_, count_);
  // Both sides are compared while the old content still stands, as the document has to hear of the
  // change before it happens.
  const bool fieldTags = (all ? par.Content : removed).FieldTags() != other_.FieldTags();
  if (fieldTags || par.Has(pfFields)) Doc.FieldTagsWillChange(par_);  // or move in it
  if (all) {
    removed = std::exchange(par.Content, std::move(other_));
  } else {
    par.Content.Delete(unit_, count_);
    par.Content.Insert(unit_, other_);
  }
  // This may refer to other_, which is why other_ gets the removed content only at the very end.
  const TContent& inserted = all ? par.Content : other_;
  const TContentEdit edit{unit_, count_, inserted.UnitCount(), removed.Length(), inserted.Length()};
  // From here on count_ measures what now stands in the document, so the next call takes out
  // exactly this and puts the former content back.
  count_ = inserted.UnitCount();
  Doc.ObjectsExchanged({&removed}, {&inserted});
  const int32_t offset = LengthBefore(par.Content, unit_);
  if (removed.Length() != inserted.Length()) {
    MoveEditPlaces(Doc, MakeParFragment(par_, offset, offset + removed.Length()), {par_, offset + inserted.Length()});
  }

  const bool marks = HoldsNoteMarks(removed) || HoldsNoteMarks(inserted);
  const bool breaks = HoldsPageBreak(removed) || HoldsPageBreak(inserted);
  // Read before Normalize and asked again after it, so that an anchor counts whether it went or
  // came.
  const bool anchored = par.Has(pfAnchoredShapes | pfDropCap);
  const bool letters = removed.IsText(0, removed.UnitCount()) && inserted.IsText(0, inserted.UnitCount());
  // Plain typing skips Normalize. Tags on either side, or fields and shapes elsewhere in the
  // paragraph, make it necessary.
  if (!letters || par.Has(pfFields | Shapes) || par.OnlyBreaksBefore(offset)) {
    par.Flags &= ~uint32_t{pfNormalized};  // it keeps its place until the layout has looked at it
    par.Normalize();
  }
  if (marks || (fieldTags && (anchored || par.Has(pfAnchoredShapes | pfDropCap)))) Doc.InvalidateFromPar(par_);
  if (whole_) Doc.StateFlags.set(sfHeaderFooterChanged).set(sfPageFieldsStale);
  if (((marks || breaks) && par.GetList()) || numberLook() != lookBefore) Doc.StateFlags.set(sfListsStale);
  if (par.Format[ppOutlineLevel] < BodyText) Doc.StateFlags.set(sfDocMapStale);
  par.Spelling.reset();
  // If the lines can't be patched in place, the paragraph is reported as changed as a whole.
  if (!PatchLongPar(Doc, par, edit)) {
    if (breaks) Doc.InvalidateFromPar(par_);
    Doc.ParChanged(par);
  }
  other_ = std::move(removed);
}

TInsDelParsOperation::TInsDelParsOperation(TDocEditing& doc, TStory story, int first, int count, TParList&& pars)
    : TTextStep(doc), story_(story), first_(first), count_(count), other_(std::move(pars)) {}

namespace {

// When one paragraph is split, or two are joined.
std::optional<TSharedText> FindSharedText(const TDocEditing& doc, int first, int count, const TParList& coming) {
  // Only one paragraph against two, or two against one, qualifies; other counts give no shared
  // text.
  if (count + coming.Count() != 3 || count == 0 || coming.Count() == 0) return {};
  const TContent &head = doc.Pars[first]->Content, &tail = doc.Pars[first + count - 1]->Content;
  const TContent& newTail = coming.Last()->Content;
  const int32_t end = CommonEnd(tail, newTail, 0), single = (count == 1 ? tail : newTail).UnitCount();
  // The minimum keeps start and end from covering the same units. Splitting "abcd" into "ab" and
  // "cd" gives 2 and 2. If "aa" becomes "aa" and "aa", the end is 2 and the start is cut from 2 to
  // 0.
  return TSharedText{std::min(CommonStart(head, coming[0]->Content), single - end), end};
}

// Spares plain paragraphs the walk through their tags. One that isn't normalized counts as naming
// objects, since its flags can't be relied on yet.
bool MayNameObjects(const TPar& par) {
  return !par.Has(pfNormalized) || par.Has(pfFields | Shapes) || par.EndsWithMark(scRowEnd) ||
         par.EndsWithMark(scSectionBreak);
}

}  // namespace

void TInsDelParsOperation::Undo() {
  const std::optional<TSharedText> shared = FindSharedText(Doc, first_, count_, other_);
  // Has to happen while the old paragraphs are still in the document; HandOverLines finishes it
  // after the exchange.
  const bool handsOver = shared && PrepareHandover(Doc, first_, count_, other_, *shared);
  if (!handsOver) {
    // first_ may lie one behind the last paragraph, when something is added at the end or was
    // removed there.
    Doc.InvalidateFromPar(std::min(first_, Doc.Pars.Count() - 1));
    if (first_ > Doc.GetStoryStart(story_)) Doc.InvalidateFromPar(first_ - 1);  // it may share a frame with them
  }
  // Collected before the exchange but used after it, which relies on the paragraphs staying where
  // they are in memory while the lists change hands.
  std::vector<const TContent*> out, in;
  // Starts from the present flag because the flag is later set to exactly this value: lists that
  // were stale before must stay so.
  bool lists = Doc.StateFlags[sfListsStale], sections = false;
  const auto note = [&](TPar& par, std::vector<const TContent*>& contents) {
    if (MayNameObjects(par)) contents.push_back(&par.Content);
    lists = lists || par.GetList() || par.EndsWithMark(scRowEnd);
    sections = sections || par.EndsWithMark(scSectionBreak);
  };
  for (int i = 0; i < count_; i++) note(*Doc.Pars[first_ + i], out);
  for (int i = 0; i < other_.Count(); i++) note(*other_[i], in);
  // Another paragraph may begin the section, and with it its pages.
  if (first_ > 0 && Doc.Pars[first_ - 1]->EndsWithMark(scSectionBreak)) Doc.StateFlags.set(sfSectionGeometryStale);
  if (sections) Doc.InvalidateFromPar(Doc.GetPageSetupSection(std::min(first_, Doc.GetStoryEnd(stMainText)))->FirstPar);

  // The field index hears of the shift before the paragraphs go and again once the new ones stand,
  // with both counts.
  const bool indexed = Doc.FieldsWillShift(story_, first_, count_);
  TParList taken = Doc.TakePars(first_, count_);
  // Taken before other_ is moved from. It is the number of paragraphs that the next call has to
  // take out.
  count_ = other_.Count();
  Doc.InsertPars(first_, story_, std::move(other_));
  if (indexed) Doc.FieldsShifted(story_, first_, taken.Count(), count_);
  if (TFragment& range = Doc.PostActions.RepaintRange; !IsFragmentEmpty(range)) {  // what follows stands elsewhere
    const int last = Doc.Pars.Count() - 1;
    range = {{std::min({range.Start.Par, first_, last}), 0}, Doc.GetParEndPos(last)};
  }
  Doc.ObjectsExchanged(out, in);
  MoveEditPlaces(Doc, first_, taken, count_, handsOver ? shared : std::nullopt);
  // Enter in plain text must not make anybody walk through a long document.
  Doc.StateFlags.set(sfListsStale, lists);
  for (int i = 0; i < count_; i++) {
    TPar& par = *Doc.Pars[first_ + i];
    if (par.Has(Shapes)) par.ContentChanged();  // another paragraph may have claimed them meanwhile
    par.Flags &= ~uint32_t{pfLaidOut};
    par.Normalize();
  }
  // The mark behind a page break stands in front of the next page, but for the text's last one.
  const bool atEnd = first_ > Doc.GetStoryStart(story_) && first_ + count_ > Doc.GetStoryEnd(story_);
  // Only if paragraphs were purely added or removed at the story's end does the one before them
  // become its last, or cease to be it.
  if (atEnd && (count_ == 0 || taken.Count() == 0)) Doc.Pars[first_ - 1]->Flags &= ~uint32_t{pfLaidOut};
  // Must come before the loop that drops the lines of the paragraphs taken out.
  if (handsOver) HandOverLines(Doc, taken, first_, count_, *shared);
  for (int i = 0; i < taken.Count(); i++) {
    taken[i]->DropLines();
    taken[i]->Flags &= ~uint32_t{pfLaidOut | pfMapSelected};  // it comes back, but not what was selected then
    taken[i]->NumberPar.reset();
  }
  other_ = std::move(taken);
  if (first_ < Doc.Pars.Count() && !handsOver) Doc.InvalidateFromPar(first_);
}

void TInsDelParsOperation::CollectText(std::vector<const TContent*>& text) const {
  for (int i = 0; i < other_.Count(); i++) {
    if (MayNameObjects(*other_[i])) text.push_back(&other_[i]->Content);
  }
}

// --- What the tags name

// Objects whose tags are out of the text. They stay here, because a step may bring the tags back.
struct TDocEditing::TDetached {
  TObjects<TField> Fields;
  TObjects<TShape> Shapes;
  TObjects<TTableRow> Rows;
  std::vector<std::unique_ptr<TSection>> Sections;
  bool IsEmpty() const { return Fields.Count() + Shapes.Count() + Rows.Count() == 0 && Sections.empty(); }
};

// deleted_ receives what leaves the text when an action is done or redone, undone_ what leaves
// while one is undone. Apart from each other, they can be freed at different times.
TDocEditing::TDocEditing()
    : actions_(std::make_unique<TDocActions>(*this)),
      links_(std::make_unique<TLinkHistory>(*this)),
      Do(*actions_),
      Links(*links_),
      deleted_(std::make_unique<TDetached>()),
      undone_(std::make_unique<TDetached>()) {}

TDocEditing::~TDocEditing() {
  ForgetAllEditPlaces(*this);
  FreePages();  // they may still show what is detached
}

namespace {

using TNamed = std::vector<std::pair<int, uint32_t>>;  // kind and handle

TNamed NamedObjects(const std::vector<const TContent*>& contents) {
  TNamed named;
  for (const TContent* content : contents) {
    for (const TContentItem& item : *content) {
      if (item.IsText() || item.Value == 0) continue;
      if (item.Kind == tkSectionBreak || item.Kind == tkRowEnd || item.Kind == tkShape || item.Kind == tkFieldBegin) {
        named.emplace_back(item.Kind, item.Value);
      }
    }
  }
  // Without and the binary search in DetachLooseObjects need this order.
  std::sort(named.begin(), named.end());
  return named;
}

TNamed Without(const TNamed& a, const TNamed& b) {
  TNamed rest;
  std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(rest));
  return rest;
}

// Does nothing for an object that isn't in the first list, so callers may simply try one store
// after the other.
template <class T>
void Move(T* object, TObjects<T>& from, TObjects<T>& to) {
  if (!object || !from.Contains(object)) return;
  to.Add(from.Release(object));
}

void MoveSection(const TSection* section, std::vector<std::unique_ptr<TSection>>& from,
                 std::vector<std::unique_ptr<TSection>>& to, bool beforeLast) {
  const auto found = std::find_if(from.begin(), from.end(), [&](const auto& s) { return s.get() == section; });
  if (found == from.end()) return;
  std::unique_ptr<TSection> moved = std::move(*found);
  from.erase(found);
  // The document's last section has no break that names it and must stay last, so a returning one
  // goes in front of it. The target may not be empty then.
  to.insert(beforeLast ? to.end() - 1 : to.end(), std::move(moved));
}

}  // namespace

// The steps that could bring them back are forgotten. But others may name the same objects: what was deleted came back
// with a step that was undone, and is needed by the deletion. Pages that wait to be made anew may still point to them.
void TDocEditing::FreeDetached(bool undone) {
  TDetached &own = undone ? *undone_ : *deleted_, &others = undone ? *deleted_ : *undone_;
  // Waits while pages are still to be made anew or steps are open, since these may still need the
  // objects.
  if (own.IsEmpty() || PostActions.FirstPage != TPostActions::None || !openSteps_.empty()) return;
  if (!StateFlags[sfFieldIndexStale]) UpdateFieldIndex();  // it may still name them
  std::vector<const TContent*> text;
  for (const auto& operation : UndoSteps) {
    for (const auto& step : operation->Steps) {
      if (const auto* kept = dynamic_cast<const TTextStep*>(step.get())) kept->CollectText(text);
    }
  }
  // What a remaining step still names moves to the other store; the rest is destroyed when own is
  // cleared.
  for (const auto& [kind, handle] : NamedObjects(text)) {
    if (kind == tkSectionBreak) MoveSection(TSection::FromHandle(handle), own.Sections, others.Sections, false);
    if (kind == tkRowEnd) Move(TTableRow::FromHandle(handle), own.Rows, others.Rows);
    if (kind == tkShape) Move(TShape::FromHandle(handle), own.Shapes, others.Shapes);
    TField* field = kind == tkFieldBegin ? TField::FromHandle(handle) : nullptr;
    // The shape of an anchor field may have no tag of its own, so it has to follow its field.
    if (field && field->Kind == fkShapeAnchor) Move(field->Shape, own.Shapes, others.Shapes);
    Move(field, own.Fields, others.Fields);
  }
  own = {};
}

// Objects named on both sides stay where they are; only the differences move. The caller must have
// exchanged the text already or be about to drop it, as the tags themselves aren't touched here.
void TDocEditing::ObjectsExchanged(const std::vector<const TContent*>& out, const std::vector<const TContent*>& in) {
  const TNamed gone = NamedObjects(out), come = NamedObjects(in);
  TDetached& keeper = StateFlags[sfUndoing] ? *undone_ : *deleted_;
  const auto move = [&](const TNamed& objects, bool leaving) {
    const auto exchange = [&]<class T>(T* object, TObjects<T>& own, TObjects<T> TDetached::*kept) {
      if (leaving) return Move(object, own, keeper.*kept);
      // A returning object may lie in either store, because FreeDetached can have moved it from
      // one to the other.
      for (TDetached* detached : {deleted_.get(), undone_.get()}) Move(object, detached->*kept, own);
    };
    const auto moveShape = [&](TShape* shape) {
      if (!shape) return;
      exchange(shape, Shapes, &TDetached::Shapes);
      shape->Deleted = leaving;
      StateFlags.reset(sfFloatingShapesCached);
      // A shape that is out of the text may not stay selected.
      if (leaving) SelectedShapes.Remove(shape);
    };
    for (const auto& [kind, handle] : objects) {
      if (kind == tkSectionBreak) {
        const TSection* section = TSection::FromHandle(handle);
        if (leaving) MoveSection(section, Sections, keeper.Sections, false);
        for (TDetached* detached : {deleted_.get(), undone_.get()}) {
          if (!leaving) MoveSection(section, detached->Sections, Sections, true);
        }
        StateFlags.set(sfSectionRangesStale);
        StateFlags.set(sfSectionGeometryStale);
      } else if (kind == tkRowEnd) {
        exchange(TTableRow::FromHandle(handle), TableRows, &TDetached::Rows);
        ClearTableCaches();
      } else if (kind == tkShape) {
        moveShape(TShape::FromHandle(handle));
      } else if (TField* field = TField::FromHandle(handle)) {
        exchange(field, FieldObjects, &TDetached::Fields);
        if (field->Kind == fkShapeAnchor) moveShape(field->Shape);
      }
    }
  };
  move(Without(gone, come), true);
  move(Without(come, gone), false);
  for (const auto& [kind, handle] : come) {
    const TField* field = kind == tkFieldBegin ? TField::FromHandle(handle) : nullptr;
    if (field && field->Kind == fkNoteRef) noteOrderStale_ = true;
  }
}

// Pictures of lists stand in no text, and stay.
void DetachLooseObjects(TDocEditing& doc) {
  std::vector<const TContent*> text;
  for (int i = 0; i < doc.Pars.Count(); i++) {
    TPar& par = *doc.Pars[i];
    if (par.Has(pfInlineShapes | pfHorizontalRule | pfAnchoredShapes)) {
      par.Flags &= ~uint32_t{pfNormalized};  // its shapes may have been claimed by paragraphs that are gone
      par.Normalize();
    }
    text.push_back(&par.Content);
  }
  const TNamed placed = NamedObjects(text);
  // Shapes that the text still shows, by their own tag or through a field in it.
  std::set<const TShape*> shown;
  for (const auto& [kind, handle] : placed) {
    const TField* field = kind == tkFieldBegin ? TField::FromHandle(handle) : nullptr;
    shown.insert(kind == tkShape ? TShape::FromHandle(handle) : field ? field->Shape : nullptr);
  }
  // Gathers tags for everything that no text names, so that ObjectsExchanged can treat these
  // objects like any others whose tags were removed.
  TContent loose;
  const auto collect = [&](int kind, uint32_t handle) {
    const bool isLoose = !std::binary_search(placed.begin(), placed.end(), TNamed::value_type(kind, handle));
    if (isLoose) loose.AddTag(kind, handle);
    return isLoose;
  };
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    // A loose field may still point to a shape that is shown. The two are parted first, or the
    // shape would leave the document along with the field.
    if (!collect(tkFieldBegin, field.Handle()) || !field.Shape || !shown.contains(field.Shape)) continue;
    if (field.Shape->AnchorField == &field) field.Shape->AnchorField = nullptr;
    field.Shape = nullptr;  // it stays where it was
  }
  for (int i = 0; i < doc.TableRows.Count(); i++) collect(tkRowEnd, doc.TableRows[i]->Handle());
  // Leaves out the last section, which no break names.
  for (size_t i = 0; i + 1 < doc.Sections.size(); i++) collect(tkSectionBreak, doc.Sections[i]->Handle());
  // Makes undone_ the store that receives them, as for the things an undone action leaves behind.
  const TFlagScope undoing(doc, {sfUndoing});
  doc.ObjectsExchanged({&loose}, {});
}

// --- The two ways in which text changes

void TDocEditing::SetParContent(int par, TContent content) {
  ReportProgress(par);
  TPar& target = *Pars[par];
  target.Normalize();
  // A paragraph outside the document puts the content in order, so that the step compares and
  // keeps only normalized content. Where just letters differ, that work is skipped.
  TPar ordered(*this);
  const bool letters = DiffersInLetters(target.Content, content);
  ordered.Content = std::move(content);
  if (!letters) ordered.Normalize();
  auto step = std::make_unique<TInsDelOperation>(*this, par, std::move(ordered.Content));
  if (ordered.Has(pfInlineShapes | pfHorizontalRule | pfAnchoredShapes)) {
    target.Flags &= ~uint32_t{pfNormalized};  // its shapes were claimed by the paragraph that put the content in order
    target.Normalize();
  }
  if (!step->ChangesNothing()) Commit(std::move(step));
}

void TDocEditing::ReplacePars(int first, int count, TParList&& pars, int into) {
  ReportProgress(first);
  // Both sides are put in order before the step is made, so that their flags can tell which
  // paragraphs may name objects.
  for (int i = 0; i < pars.Count(); i++) pars[i]->Normalize();
  for (int i = 0; i < count; i++) Pars[first + i]->Normalize();
  // Without a given story, that of the first paragraph counts, or of the document's last one if
  // first lies behind it.
  const TStory story = into >= 0 ? TStory(into) : GetStory(std::min(first, Pars.Count() - 1));
  Commit(std::make_unique<TInsDelParsOperation>(*this, story, first, count, std::move(pars)));
}
