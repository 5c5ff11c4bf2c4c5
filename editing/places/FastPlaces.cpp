/*
 * Keeps a document and the handles of hidden bookmark fields for each number, in one shared object
 * that also holds the place where the last jump began. Setting a number adds the bookmarks within
 * an undo step and then stores their handles. Look-ups go through FindRanges, which turns handles
 * back into ranges; a number whose marks no longer answer is emptied by FindFastPlace. A jump puts
 * the caret and selection of the old document aside, activates the target and selects the ranges
 * there. GoToReturnPoint uses what was put aside once, then drops it.
 */
#include "editing/places/FastPlaces.h"

#include <array>
#include <set>

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/places/FollowedSelection.h"
#include "editing/text/CaretScope.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"

namespace {

struct TSlot {
  TDocEditing* Doc = nullptr;
  std::vector<uint32_t> Marks;  // handles, one for each range
};
struct TPlaces {
  std::array<TSlot, FastPlaceCount> Slots;
  std::optional<TFollowedSelection> ReturnPoint;
};

// Never freed: documents may end after everything else.
TPlaces& Places() {
  static auto* places = new TPlaces;
  return *places;
}

// The number must lie between 0 and FastPlaceCount - 1, as operator[] of the array takes it
// unchecked.
TSlot& SlotOf(int number) { return Places().Slots[static_cast<size_t>(number)]; }

std::optional<TCompoundFragment> FindRanges(const TSlot& slot) {
  if (!slot.Doc || !slot.Doc->HasWindow() || EditOptions.Flags & eoNoFastNavigation) return std::nullopt;
  TCompoundFragment ranges;
  for (const uint32_t handle : slot.Marks) {
    const TField* mark = TField::FromHandle(handle);
    // One handle that finds no field, finds one outside this document, or finds one without the
    // flag spoils the whole place, so that a jump doesn't select just a part of it.
    if (!mark || !slot.Doc->FieldObjects.Contains(mark) || !(mark->Flags & ffFastPlace)) return std::nullopt;
    ranges.Gather(slot.Doc->GetFieldRange(*mark));
  }
  return ranges;
}

// Hidden bookmarks with names that no other has.
std::vector<TField*> NewMarks(TDocEditing& doc, int count) {
  std::set<std::u16string> names;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) names.insert(doc.FieldObjects[i]->Code);
  std::vector<TField*> marks;
  // The set needn't learn the new names, since number rises with each round. With __fastnav1 taken
  // and two marks wanted, this gives __fastnav2 and __fastnav3.
  for (int number = 1; std::ssize(marks) < count; number++) {
    const std::u16string name = u"__fastnav" + Utf8ToWide(std::to_string(number));
    if (names.contains(name)) continue;
    marks.push_back(doc.NewField(fkBookmark, 0, name));
    marks.back()->Flags = ffHidden | ffFastPlace;
  }
  return marks;
}

void ShowCaretInMiddle(TDocEditing& doc) {
  {
    const TFlagScope quiet(doc, {sfDeferWindowUpdate});
    doc.ScrollCaretIntoView(spMinimal);  // the other placements only scroll down
    doc.ScrollCaretIntoView(spMiddle);
  }
  doc.InvalidateSpot();
  doc.Repaint();
  Host().RequestUIUpdate();
}

}  // namespace

std::optional<TFastPlace> FindFastPlace(int number) {
  const std::optional<TCompoundFragment> ranges = FindRanges(SlotOf(number));
  if (ranges) return TFastPlace{SlotOf(number).Doc, (*ranges)[0].Start};
  FreeFastPlace(number);
  return std::nullopt;
}

void SetFastPlace(TDocEditing& doc, int number) {
  const TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TFragment{doc.Caret, doc.Caret};
  TSlot slot{&doc};
  doc.Do.Run(
      daSetFastNavPlace,
      [&] {
        const std::vector<TField*> marks = NewMarks(doc, ranges.Count());
        MarkPlaces(doc, ukFastNavigation, {ranges.begin(), ranges.end()}, marks);
        for (const TField* mark : marks) slot.Marks.push_back(mark->Handle());
        LeaveCaretAndSelection(doc);
      },
      ukFastNavigation);
  SlotOf(number) = std::move(slot);
}

// Forgets the handles and the document; no bookmark in the text is touched here.
void FreeFastPlace(int number) { SlotOf(number) = {}; }

// A slot holds a bare pointer that FindRanges dereferences, so this must run before the document
// is destroyed.
void FreeFastPlaces(const TDocEditing& doc) {
  for (TSlot& slot : Places().Slots) {
    if (slot.Doc == &doc) slot = {};
  }
}

bool GoToFastPlace(TDocEditing* from, int number) {
  const std::optional<TFastPlace> place = FindFastPlace(number);
  if (!place) return false;
  ForgetReturnPoint();
  if (from) from->CancelPreview();
  if (from && !from->EditedField) Places().ReturnPoint.emplace(*from);
  TDocEditing& doc = *place->Doc;
  if (&doc != from) Host().ActivateDocument(doc.FileName);
  doc.LeaveHeaderFooter();
  // The preview has been cancelled and the header left since the first look-up, so the ranges are
  // read again.
  TCompoundFragment ranges = FindRanges(SlotOf(number)).value_or(TCompoundFragment());
  {
    const TFlagScope still(doc, {sfNoCaretScroll, sfPaintLocked});
    doc.ExpandCollapsed(ranges);
    doc.SetCaretAt(ranges[0].Start.Par, ranges[0].Start.Offset, INT32_MAX, cfClearSelection);
    ranges.Normalize();
    // This has to come after SetCaretAt, which is told to clear the selection.
    if (!ranges.IsCaretOnly()) doc.Selection = ranges;
    doc.SelectionChanged();
    doc.UpdateAnchor();
  }
  ShowCaretInMiddle(doc);
  return true;
}

bool GoToReturnPoint() {
  const std::optional<TFollowedSelection>& point = Places().ReturnPoint;
  TDocEditing* doc = point ? point->GetDoc() : nullptr;
  const bool open = doc && doc->HasWindow();
  if (open) {
    Host().ActivateDocument(doc->FileName);
    doc->LeaveHeaderFooter();
    // The reference leads to the shared optional itself, so this test notices if one of the calls
    // above has emptied it.
    if (point) point->Restore();
    ShowCaretInMiddle(*doc);
  }
  ForgetReturnPoint();
  return open;
}

void ForgetReturnPoint() { Places().ReturnPoint.reset(); }
