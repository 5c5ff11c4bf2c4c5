// The marks that bracket fields, bookmarks, notes and the like, and what becomes of them when the text round them goes
// or comes. The rules below decide which of them outlive an edit.
#include <algorithm>
#include <map>

#include "editing/DocEditing.h"

namespace {

// Bits that tell which marks of a field a range holds; both together make Whole.
constexpr int Begins = 1, Ends = 2, Whole = Begins | Ends;

int MarkKind(bool end) { return end ? tkFieldEnd : tkFieldBegin; }

// Where the marks at a position begin: behind the character before it.
int32_t MarksUnit(const TPar& par, int32_t offset) { return offset == 0 ? 0 : par.CharEndUnit(offset - 1); }

bool IsNoteBodyOrHeader(const TField& field) { return field.Kind == fkNote || field.Kind == fkHeaderFooter; }

}  // namespace

// `order` is the number of marks at the position to step over: 0 puts the new mark in front of
// them, a number beyond their count puts it behind the last.
void TDocEditing::InsertMark(TField& field, bool end, const TDocPos& pos, int order) {
  // Behind the last paragraph mark of the text there is nowhere to stand but in front of it.
  TPar& par = *Pars[std::min(pos.Par, Pars.Count() - 1)];
  par.Normalize();
  int32_t unit = pos.Offset >= par.Length() ? par.Content.UnitCount() : MarksUnit(par, pos.Offset);
  for (; order > 0 && unit < par.Content.UnitCount() && par.Content.ItemAt(unit).IsField(); order--) {
    unit += TContent::TagUnits;
  }
  TContent content = par.Content;
  content.InsertTag(unit, MarkKind(end), field.Handle());
  SetParContent(par.GetIndex(), std::move(content));
}

void TDocEditing::RemoveMark(TField& field, bool end) {
  const TFragment range = GetFieldRange(field);
  const int at = end ? range.End.Par : range.Start.Par;
  for (const TContentItem& item : Pars[at]->Content) {
    if (!item.IsTag(MarkKind(end)) || item.Value != static_cast<uint32_t>(field.Handle())) continue;
    TContent content = Pars[at]->Content;
    content.Delete(item.Unit, TContent::TagUnits);
    SetParContent(at, std::move(content));
    // The loop must not go on over content that has just been replaced.
    return;
  }
}

// The end first, so that it does not stand where the begin's order is counted.
void TDocEditing::InsertFieldMarks(TField& field, const TFragment& range, int beginOrder, int endOrder) {
  // In an empty range both marks share one place, so the begin goes in first and its position is
  // counted. With one other mark in front of it, order comes to 2 and the end skips both.
  if (IsFragmentEmpty(range) && beginOrder != FirstMark) {
    InsertMark(field, false, range.Start, beginOrder);
    // Directly behind its begin, or behind all the others.
    TPar& par = *Pars[range.Start.Par];
    int order = 0;
    for (int32_t unit = MarksUnit(par, range.Start.Offset); unit < par.Content.UnitCount(); order++) {
      const TContentItem item = par.Content.ItemAt(unit);
      if (!item.IsField()) break;
      unit = item.EndUnit();
      if (item.Value == static_cast<uint32_t>(field.Handle())) {
        order++;
        break;
      }
    }
    InsertMark(field, true, range.End, std::max(order, endOrder));
    return;
  }
  InsertMark(field, true, range.End, endOrder);
  InsertMark(field, false, range.Start, beginOrder);
}

void TDocEditing::DeleteField(TField& field) {
  if (!FieldObjects.Contains(&field)) return;
  RemoveMark(field, true);
  RemoveMark(field, false);
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = Selection;
}

// Takes out the marks that must outlive an edit and stacks them for ReattachMarks. An entry is
// pushed even when there are no fields, because ReattachMarks pops one at each call; the two must
// be called in pairs.
void TDocEditing::DetachMarksBeforeDelete(const TFragment& range, bool atInsertionPoint) {
  pendingMarks_.emplace_back();
  if (FieldObjects.Count() == 0) return;
  UpdateFieldIndex();

  // Marks behind a paragraph's mark stand at its end: they belong to the range too. Those of the next story don't.
  TDocPos last = range.End;
  const int storyEnd = GetStoryEnd(GetStory(range.Start.Par));
  if (last.Par > storyEnd) last = GetParEndPos(storyEnd);
  // If paragraph 3 is five long and the story goes on behind it, an end at {3, 5} becomes {4, 0}.
  if (last.Par < storyEnd && last.Offset >= GetParLength(last.Par)) last = {last.Par + 1, 0};

  struct TFound {
    TField* Field;
    bool End;
  };
  std::vector<TFound> marks;
  std::map<TField*, int> inside;
  for (int par = range.Start.Par; par <= last.Par; par++) {
    Pars[par]->Normalize();
    if (!Pars[par]->Has(pfFields)) continue;
    TDocPos pos{par, 0};
    for (const TContentItem& item : Pars[par]->Content) {
      pos.Offset += item.Length();
      if (pos > last) break;
      TField* field = item.IsField() && pos >= range.Start ? TField::FromHandle(item.Value) : nullptr;
      if (!field) continue;
      const bool end = item.Kind == tkFieldEnd;
      (end ? field->End : field->Start) = pos;
      inside[field] |= end ? Ends : Begins;
      marks.push_back({field, end});
    }
  }

  const bool liftAll = StateFlags[sfLiftAllMarks], withBreaks = StateFlags[sfBlockWithBreaks];
  // Marks left at an insertion point get the new text behind them, since InsertAtMarks steps over
  // them, while lifted ones come back behind it. So text inserted at the begin or the end of an
  // fkField stays outside the field.
  const auto isLifted = [&](const TFound& mark) {
    const TField& field = *mark.Field;
    const bool empty = field.Start == field.End;
    if (field.Kind == fkShapeAnchor) {
      return !StateFlags[sfShapesGoWithText] && (!IsFragmentEmpty(range) || liftAll || withBreaks);
    }
    // Text is being deleted here: while paragraphs are moved, only the marks of note bodies and
    // headers are lifted.
    if (!atInsertionPoint) return !StateFlags[sfMovingParagraphs] || IsNoteBodyOrHeader(field);
    if (field.Kind == fkBookmark || field.IsField(ftXE)) return withBreaks && (!mark.End || empty);
    if (mark.End) return false;
    if (field.Kind == fkField || field.Kind == fkNoteRef || field.Kind == fkNoteMark) return true;
    return liftAll || (field.Kind == fkDropCap && withBreaks);
  };

  std::vector<TField*> deleted;
  std::vector<TPendingMark> lifted;
  for (const TFound& mark : marks) {
    TField& field = *mark.Field;
    const bool atStart = field.Start == range.Start, atEnd = field.End == last || field.End == range.End;
    const bool whole = inside[&field] == Whole;
    // A field that lies wholly inside and touches neither edge of the range is left to go with the
    // text.
    if ((whole && !atStart && !atEnd) || !isLifted(mark)) continue;
    const bool empty = field.Start == field.End;
    const bool headOfPars = atStart && range.Start.Offset == 0 && range.Start.Par != last.Par;
    if (whole && !IsFragmentEmpty(range) && (!empty || headOfPars) && field.Kind != fkShapeAnchor) {
      // A field that fills the range exactly is lifted under sfKeepFieldOnReplace; one that
      // touches a single edge is deleted regardless.
      if (atStart != atEnd || !StateFlags[sfKeepFieldOnReplace]) {
        // A whole field comes by twice, once for each of its marks.
        if (std::find(deleted.begin(), deleted.end(), &field) == deleted.end()) deleted.push_back(&field);
        continue;
      }
    }
    lifted.push_back({&field, mark.End, mark.End ? field.End : field.Start});
  }
  // Marks are removed only now, because the scan above needs the paragraphs unchanged.
  for (TField* field : deleted) {
    if (field->Kind == fkNoteRef && field->Related) orphanedNotes_.push_back(field->Related);
    DeleteField(*field);
  }
  for (const TPendingMark& mark : lifted) RemoveMark(*mark.Field, mark.End);
  pendingMarks_.back() = std::move(lifted);
}

// Marks taken from `before` return there, the others go to `after`. If five letters at {2, 4} give
// way to three, a begin lifted from {2, 4} goes back there and an end lifted from {2, 9} goes to
// {2, 7}.
void TDocEditing::ReattachMarks(const TDocPos& before, const TDocPos& after) {
  const std::vector<TPendingMark> pending = std::move(pendingMarks_.back());
  pendingMarks_.pop_back();
  for (const TPendingMark& mark : pending) {
    const TField& field = *mark.Field;
    TDocPos target = mark.From == before ? before : after;
    // An end at the head of a paragraph moves to the end of the one before, so that the field does
    // not reach across the break. A bookmark that begins at this very place is excepted: its end
    // would land before its begin.
    if (mark.End && target.Offset == 0 && target.Par > 0) {
      const bool bookmarkHere = field.Kind == fkBookmark && field.Start == TDocPos{target.Par, 0};
      const bool stays = bookmarkHere || field.IsField(ftXE) || field.Kind == fkShapeAnchor;
      if (!stays || target.Par >= Pars.Count()) target = GetParEndPos(target.Par - 1);
    }
    InsertMark(*mark.Field, mark.End, target, LastMark);
  }
  GetPostActions().Caret = Caret;
}
