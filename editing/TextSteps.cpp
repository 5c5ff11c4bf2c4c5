/*
 * Changes text by steps that swap what is in the document with what they hold, so that one Undo
 * serves both directions. One step exchanges a stretch inside a paragraph, the other whole
 * paragraphs. SetParContent and ReplacePars put the contents in order, build such a step and
 * commit it. After each swap ObjectsExchanged compares the tags on both sides and moves the
 * sections, rows, shapes and fields they name between the document and a store of detached
 * objects, so that the handles in the tags stay good.
 */
#include "editing/TextSteps.h"

#include <algorithm>

#include "editing/DocEditing.h"

namespace {

// Units at which both contents agree from the start, and from the end, cut back to where characters and tags begin.
int32_t CommonStart(const TContent& a, const TContent& b) {
  const std::u16string &x = a.Units(), &y = b.Units();
  const auto differ = std::mismatch(x.begin(), x.end(), y.begin(), y.end());
  const auto same = static_cast<int32_t>(differ.first - x.begin());
  for (const TContentItem& item : a) {
    // Text may be cut at the unit where the difference lies, a tag only at its ends. If a tag
    // takes up units 2 to 4 and the contents differ at 4, the common part ends at 2.
    if (item.EndUnit() >= same) return item.IsText() || item.EndUnit() == same ? same : item.Unit;
  }
  return same;
}

// Walks forward from a place that must itself be the start of an item. In text each unit will do;
// a tag is accepted only at its first unit or just behind it.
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
  // The common end may not reach into the common start. From "aa" to "aaa" the start takes 2
  // units, so no room is left for an end and one "a" goes in at 2.
  const int32_t room = std::min(a.UnitCount(), b.UnitCount()) - start;
  const auto differ = std::mismatch(x.rbegin(), x.rbegin() + room, y.rbegin());
  // Shortened until the cut falls on a permitted place in both contents, since each may have
  // different tags before it.
  for (auto same = static_cast<int32_t>(differ.first - x.rbegin()); same > 0; same--) {
    if (BeginsItem(a, start, a.UnitCount() - same) && BeginsItem(b, start, b.UnitCount() - same)) return same;
  }
  return 0;
}

bool HasFieldTags(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) { return item.IsField(); });
}

bool HasLayoutMarks(const TContent& content) {
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    return item.IsTag(tkChar) && (item.Value == scColumnBreak || item.Value == scPageBreak || item.Value == scNoteMark);
  });
}

}  // namespace

// Keeps only the stretch that differs. From "the cat sat" to "the dog sat" the start is 4 and the
// end 4, so count_ is 11 - 4 - 4 = 3 and other_ holds "dog".
TInsDelOperation::TInsDelOperation(TDocEditing& doc, int par, const TContent& content) : TSubOperation(doc), par_(par) {
  const TContent& old = doc.Pars[par]->Content;
  unit_ = CommonStart(old, content);
  const int32_t end = CommonEnd(old, content, unit_);
  count_ = old.UnitCount() - end - unit_;
  other_ = content.Copy(unit_, content.UnitCount() - end - unit_);
}

void TInsDelOperation::Undo() {
  TPar& par = *Doc.Pars[par_];
  TContent removed = par.Content.Copy(unit_, count_);
  par.Content.Delete(unit_, count_);
  par.Content.Insert(unit_, other_);
  // The next call has to take out what has just been put in, which may have another length.
  count_ = other_.UnitCount();
  // Told while removed and other_ still stand for the two sides; other_ gets the removed text only
  // at the end.
  Doc.ObjectsExchanged({&removed}, {&other_});

  const bool fieldTags = HasFieldTags(removed) || HasFieldTags(other_);
  const bool marks = HasLayoutMarks(removed) || HasLayoutMarks(other_);
  // New or lost field tags call for a new index; otherwise the fields of this paragraph have
  // merely shifted.
  if (fieldTags) {
    Doc.StateFlags.set(sfFieldIndexStale);
  } else if (par.Has(pfFields)) {
    Doc.FieldsMoved(par_, par_);
  }
  par.Flags &= ~uint32_t{pfNormalized};  // it keeps its place until the layout has looked at it
  par.Normalize();
  if (marks) Doc.InvalidateFromPar(par_);
  if (marks && par.GetList()) Doc.StateFlags.set(sfListsStale);
  if (par.Format[ppOutlineLevel] < BodyText) Doc.StateFlags.set(sfDocMapStale);
  par.Spelling.reset();
  Doc.ParChanged(par);
  other_ = std::move(removed);
}

// Takes over the paragraphs to be put in; count paragraphs from first on will go out at the first
// Undo.
TInsDelParsOperation::TInsDelParsOperation(TDocEditing& doc, TStory story, int first, int count, TParList&& pars)
    : TSubOperation(doc), story_(story), first_(first), count_(count), other_(std::move(pars)) {}

void TInsDelParsOperation::Undo() {
  // Done while first_ still names the old paragraphs. It may equal the paragraph count when the
  // new ones go at the very end, hence the min.
  Doc.InvalidateFromPar(std::min(first_, Doc.Pars.Count() - 1));
  // Collected before the exchange, because count_ and other_ stand for the other side afterwards.
  std::vector<const TContent*> out, in;
  for (int i = 0; i < count_; i++) out.push_back(&Doc.Pars[first_ + i]->Content);
  for (int i = 0; i < other_.Count(); i++) in.push_back(&other_[i]->Content);

  TParList taken = Doc.TakePars(first_, count_);
  count_ = other_.Count();
  Doc.InsertPars(first_, story_, std::move(other_));
  Doc.ObjectsExchanged(out, in);
  // What is out of the document keeps its content but not its lines, so it is laid out anew if it
  // comes back.
  for (int i = 0; i < taken.Count(); i++) {
    taken[i]->DropLines();
    taken[i]->Flags &= ~uint32_t{pfLaidOut};
    taken[i]->NumberPar.reset();
  }
  for (int i = 0; i < count_; i++) {
    TPar& par = *Doc.Pars[first_ + i];
    par.ContentChanged();
    par.Normalize();
  }
  other_ = std::move(taken);
  // Nothing is left at first_ when the last paragraphs were removed without others in their place.
  if (first_ < Doc.Pars.Count()) Doc.InvalidateFromPar(first_);
}

// --- What the tags name

// Objects whose tags are out of the text. They stay here, because a step may bring the tags back.
struct TDocEditing::TDetached {
  TObjects<TField> Fields;
  TObjects<TShape> Shapes;
  TObjects<TTableRow> Rows;
  std::vector<std::unique_ptr<TSection>> Sections;
};

// Both are defined here because the unique_ptr can destroy a TDetached only where that type is
// complete.
TDocEditing::TDocEditing() : detached_(std::make_unique<TDetached>()) {}
TDocEditing::~TDocEditing() = default;

namespace {

using TNamed = std::vector<std::pair<int, uint32_t>>;  // kind and handle

// Sorted, as Without needs it. A field is counted by its begin tag alone, so its other tags don't
// list it again, and a handle of 0 names nothing.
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
  std::sort(named.begin(), named.end());
  return named;
}

TNamed Without(const TNamed& a, const TNamed& b) {
  TNamed rest;
  std::set_difference(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(rest));
  return rest;
}

// Does nothing when the object is null or not in from, so a second call for the same object does
// no harm.
template <class T>
void Move(T* object, TObjects<T>& from, TObjects<T>& to) {
  if (!object || !from.Contains(object)) return;
  to.Add(from.Release(object));
}

void MoveSection(const TSection* section, std::vector<std::unique_ptr<TSection>>& from,
                 std::vector<std::unique_ptr<TSection>>& to, bool beforeLast) {
  // Looked up by address; the handle's section may already be on the other side.
  const auto found = std::find_if(from.begin(), from.end(), [&](const auto& s) { return s.get() == section; });
  if (found == from.end()) return;
  std::unique_ptr<TSection> moved = std::move(*found);
  from.erase(found);
  // Coming back, a section goes in front of the last one, which keeps its place at the end; the
  // target must not be empty then.
  to.insert(beforeLast ? to.end() - 1 : to.end(), std::move(moved));
}

}  // namespace

void TDocEditing::ObjectsExchanged(const std::vector<const TContent*>& out, const std::vector<const TContent*>& in) {
  // A tag found on both sides leaves its object alone. With row 5 and shape 7 going out and shapes
  // 7 and 9 coming in, only row 5 leaves and only shape 9 returns.
  const TNamed gone = NamedObjects(out), come = NamedObjects(in);
  const auto move = [&](const TNamed& objects, bool leaving) {
    const auto moveShape = [&](TShape* shape) {
      if (!shape) return;
      leaving ? Move(shape, Shapes, detached_->Shapes) : Move(shape, detached_->Shapes, Shapes);
      shape->Deleted = leaving;
      StateFlags.reset(sfFloatingShapesCached);
      if (leaving) SelectedShapes.Remove(shape);
    };
    for (const auto& [kind, handle] : objects) {
      if (kind == tkSectionBreak) {
        TSection* section = TSection::FromHandle(handle);
        leaving ? MoveSection(section, Sections, detached_->Sections, false)
                : MoveSection(section, detached_->Sections, Sections, true);
        StateFlags.set(sfSectionRangesStale);
        StateFlags.set(sfSectionGeometryStale);
      } else if (kind == tkRowEnd) {
        TTableRow* row = TTableRow::FromHandle(handle);
        leaving ? Move(row, TableRows, detached_->Rows) : Move(row, detached_->Rows, TableRows);
        ClearTableCaches();
      } else if (kind == tkShape) {
        moveShape(TShape::FromHandle(handle));
      } else if (TField* field = TField::FromHandle(handle)) {
        leaving ? Move(field, FieldObjects, detached_->Fields) : Move(field, detached_->Fields, FieldObjects);
        // The shape has no tag of its own here, so it follows the field that anchors it.
        if (field->Kind == fkShapeAnchor) moveShape(field->Shape);
      }
    }
  };
  move(Without(gone, come), true);
  move(Without(come, gone), false);
}

// --- The two ways in which text changes

void TDocEditing::SetParContent(int par, TContent content) {
  TPar& target = *Pars[par];
  // Both contents must be in the same order before they are compared, or the step would take mere
  // order for a change. The new one is ordered in a paragraph that lives only for this call.
  target.Normalize();
  TPar ordered(*this);
  ordered.Content = std::move(content);
  ordered.Normalize();
  auto step = std::make_unique<TInsDelOperation>(*this, par, ordered.Content);
  target.Flags &= ~uint32_t{pfNormalized};  // the anchors in it were claimed by the paragraph that put them in order
  target.Normalize();
  if (!step->ChangesNothing()) Commit(std::move(step));
}

void TDocEditing::ReplacePars(int first, int count, TParList&& pars, int into) {
  for (int i = 0; i < pars.Count(); i++) pars[i]->Normalize();
  for (int i = 0; i < count; i++) Pars[first + i]->Normalize();
  // A negative into means the story of the paragraph at first, or of the last one when first is
  // the end. A count of 0 only inserts, and empty pars only remove.
  const TStory story = into >= 0 ? TStory(into) : GetStory(std::min(first, Pars.Count() - 1));
  Commit(std::make_unique<TInsDelParsOperation>(*this, story, first, count, std::move(pars)));
}
