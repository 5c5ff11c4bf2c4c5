// Deleting text: what exactly goes, and what has to go with it.
#include <algorithm>
#include <map>
#include <set>

#include "editing/DocEditing.h"
#include "foundation/text/Tables.h"

// Deletes ranges of text and whole paragraphs, and keeps what depends on them in order. Both forms
// of DeleteText end in DeleteRange, which first trims or refuses the range at the borders of
// stories and tables, then notes the orphaned notes, detaches the marks, cuts, and puts the marks
// back. Spaces at the seam and the orphaned notes come last, when the text is already joined.
// Orphans gather in a list that all these methods share until DeleteOrphanedNotes empties it.
bool TDocEditing::IsWordBoundedRange(const TFragment& range) {
  if (IsFragmentEmpty(range)) return false;
  const auto bounded = [&](const TDocPos& pos) {
    const TPar& par = *Pars[pos.Par];
    if (pos.Offset == 0 || pos.Offset >= par.Length() - 1) return true;
    return IsWordSeparator(par.GetChar(pos.Offset - 1)) || IsWordSeparator(par.GetChar(pos.Offset));
  };
  return bounded(range.Start) && bounded(range.End) && CollectFields(range).IsEmpty();
}

void TDocEditing::DeleteText(TFragment range, int flags) {
  bool deleted;
  {
    const TFlagScope tables(*this, {sfTableRestructuring});
    deleted = DeleteRange(range, flags, nullptr);
  }
  if (deleted && !StateFlags[sfAdjustingSpaces]) GetPostActions().Selection.Reset();
}

void TDocEditing::DeleteText(TCompoundFragment fragments, int flags) {
  fragments.Normalize();
  bool deleted = false;
  {
    const TFlagScope tables(*this, {sfTableRestructuring});
    // Back to front, so that a cut leaves the positions of the ranges before it alone.
    for (int i = fragments.Count() - 1; i >= 0; i--) {
      TFragment range = fragments[i];
      // Adjusting spaces may have removed some in front of the last seam, which this range still
      // counts. If the caret now stands at 5, a range from 2 to 6 ends at 5; it never ends before
      // its start.
      if (deleted) range.End = std::min(range.End, std::max(Caret, range.Start));
      if (IsFragmentEmpty(range)) continue;
      if (flags & dfSpacesByWord) {
        // Decided anew for each range: the flag left by the one before is cleared first.
        flags = (flags & ~dfAdjustSpaces) | (IsWordBoundedRange(range) ? dfAdjustSpaces : 0);
      }
      deleted |= DeleteRange(range, flags, &fragments);
    }
  }
  if (deleted && !StateFlags[sfAdjustingSpaces]) GetPostActions().Selection.Reset();
}

bool TDocEditing::DeleteRange(TFragment range, int flags, TCompoundFragment* remaining) {
  TDocPos &start = range.Start, &end = range.End;
  if (end.Par >= Pars.Count()) end = GetParEndPos(Pars.Count() - 1);
  const TStory story = GetStory(start.Par);
  // All headers are one story; an edit stays in its own.
  const bool inHeader = EditedField && story == stHeadersFooters;
  const int storyEnd = inHeader ? GetEditedFieldRange().End.Par : GetStoryEnd(story);
  // The rest of a paragraph outside can't be joined with text inside a cell.
  if (!IsInTable(start.Par) && start.Offset > 0 && IsInTable(end.Par)) return false;

  // Cells are emptied, not removed.
  if (StateFlags[sfClearCellsOnDelete] && IsInTable(start.Par) && IsInTable(end.Par) &&
      GetTableRange(start.Par) == GetTableRange(end.Par) && !InSameCell(start.Par, end.Par)) {
    const TFlagScope plain(*this, {}, {sfClearCellsOnDelete});
    const int first = GetCellRange(start.Par).Start.Par;
    bool deleted = false;
    for (int par = GetCellRange(end.Par).End.Par; par >= first;) {
      const TFragment cell = GetCellRange(par);
      // The next cell is chosen before this one shrinks; going backwards, its paragraph number
      // stays right.
      par = cell.Start.Par - 1;
      const int32_t last = GetParLength(cell.End.Par) - 1;
      // An empty cell holds only its last mark, and doesn't count as deleted.
      if (cell.Start == TDocPos{cell.End.Par, last}) continue;
      deleted |= DeleteRange({cell.Start, {cell.End.Par, last}}, flags | dfKeepEnd, nullptr);
    }
    return deleted;
  }
  const bool rawTables = StateFlags[sfRawTableEdit];
  const bool cellEnd = IsInTable(start.Par) && GetCellRange(start.Par).End.Par == start.Par;
  if (!rawTables && cellEnd && end == TDocPos{start.Par + 1, 0}) return false;

  // A paragraph's mark goes only with the whole paragraph, and never the last one of a story.
  if (!(flags & dfKeepEnd) && end.Offset >= GetParLength(end.Par)) {
    // Without its mark, a paragraph that keeps its beginning would run into the first cell of the
    // table below.
    const bool runsIntoTable =
        start.Offset > 0 && end.Par + 1 < Pars.Count() && IsInTable(end.Par + 1) && !IsInTable(end.Par);
    const bool cellMark = IsInTable(end.Par) && GetCellRange(end.Par).End.Par == end.Par && !rawTables;
    if (end.Par < storyEnd && !runsIntoTable && !cellMark) {
      // The start of the next paragraph stands for "mark included": with length 6, an end at {3,
      // 6} becomes {4, 0}. Where the mark has to stay, it becomes {3, 5} instead.
      end = {end.Par + 1, 0};
    } else if (flags & dfTrailingPars && story == stMainText && end.Par == storyEnd && start.Offset == 0 &&
               start.Par > 0 && !IsInTable(start.Par) && !IsInTable(start.Par - 1)) {
      end = {end.Par + 1, 0};
    } else {
      end.Offset = GetParLength(end.Par) - 1;
    }
  }
  if (!rawTables && start < end && CrossesTableRows(range)) return false;  // a row is never cut
  if (!(start < end)) {
    // Even when nothing goes, the formats at the place are looked up for whoever inserts there
    // next.
    if (start.Par < Pars.Count()) GetRangeEndFormats({start, start});
    return false;
  }

  // What remains of the last paragraph joins the first and looks like it.
  const bool passesFormat = start.Offset > 0 || (flags & dfListFormat && Pars[start.Par]->GetList());
  if (!(flags & dfKeepParFormat) && start.Par != end.Par && end.Par <= storyEnd && passesFormat) {
    // Has to come before the cut, because CutRange gives the joined paragraph the format of the
    // last one. An end beyond the story is left out, as that paragraph belongs to another.
    SetParFormat(end.Par, Pars[start.Par]->Format);
  }

  if (!(flags & dfTextOnly)) NoteOrphans(range);

  const bool marks = !StateFlags[sfReplacing];
  if (marks) DetachMarksBeforeDelete(range, false);
  CutRange(range);
  // When the last paragraphs of a story went whole, the start is no longer in it. The caret then
  // goes in front of the mark of the paragraph before: after paragraphs 2 and 3 of 0 to 3 are cut,
  // to the end of 1.
  Caret = start.Par < Pars.Count() && start.Par <= GetStoryEnd(story)
              ? start
              : TDocPos{start.Par - 1, GetParLength(start.Par - 1) - 1};
  GetPostActions().Caret = Caret;
  if (marks) ReattachMarks(start, start);
  if (remaining) remaining->AdjustForReplace(range, {start, start});

  // The steps below may delete text themselves and overwrite these formats; they are put back at
  // the end.
  const std::array<TCharFormat, 2> formats = RangeEndFormats;
  if (flags & dfAdjustSpaces && Caret == start && start.Offset > 0) {
    const TSpacesAdjusted spaces = AdjustSpacesAtSeam(start);
    // Only changes in front of the caret move it: at 8, with one space removed before it and none
    // inserted, it goes to 7.
    Caret.Offset += spaces.Inserted - spaces.RemovedBefore;
    GetPostActions().Caret = Caret;
  }

  DeleteOrphanedNotes();
  RangeEndFormats = formats;
  return true;
}

void TDocEditing::NoteOrphans(const TFragment& range) {
  if (GetStory(range.Start.Par) != stMainText) return;
  for (TField* field : CollectFieldsInRange(range)) {
    // The reference must lie in the range with both its marks; Related leads to the note's own
    // text.
    if (field->Kind == fkNoteRef && field->Related && range.Start <= field->Start && field->End <= range.End) {
      orphanedNotes_.push_back(field->Related);
    }
  }
}

// The notes whose references are gone, the last one first: the others stay where they are.
void TDocEditing::DeleteOrphanedNotes() {
  // The list is emptied first, since DeletePars below can add to it again.
  std::vector<TField*> notes = std::move(orphanedNotes_);
  orphanedNotes_.clear();
  if (notes.empty()) return;
  const TDocPos caret = Caret;
  const TFlagScope own(*this, {}, {sfReplacing, sfKeepFieldOnReplace});
  std::sort(notes.begin(), notes.end(),
            [&](const TField* a, const TField* b) { return GetFieldRange(*b).Start < GetFieldRange(*a).Start; });
  // A reference may have been noted twice. Equal notes are neighbours after the sort.
  notes.erase(std::unique(notes.begin(), notes.end()), notes.end());
  for (TField* note : notes) {
    if (!FieldObjects.Contains(note)) continue;
    const TFragment body = GetFieldRange(*note);
    // An end at offset 0 lies behind the note's last paragraph: a body from {10, 0} to {12, 0} is
    // paragraphs 10 and 11.
    DeletePars(body.Start.Par, body.End.Offset == 0 ? body.End.Par - 1 : body.End.Par);
  }
  Caret = caret;
  GetPostActions().Caret = Caret;
}

// Everything from one position to another, marks included. What follows keeps its character format.
void TDocEditing::CutRange(const TFragment& range) {
  const TDocPos &start = range.Start, &end = range.End;
  TPar& first = *Pars[start.Par];
  first.Normalize();
  // Marks take units but no character positions. Counting from the end of the last character that
  // stays, rather than to the next one, takes the marks between them into the cut.
  const int32_t from = start.Offset == 0 ? 0 : first.CharEndUnit(start.Offset - 1);
  if (end.Par >= Pars.Count() || (start.Offset == 0 && end.Offset == 0)) {  // whole paragraphs
    ReplacePars(start.Par, end.Par - start.Par, {});
    return;
  }
  TPar& last = *Pars[end.Par];
  last.Normalize();
  GetRangeEndFormats(range);
  const TCharFormat before = start.Offset == 0 ? DefaultCharFormat() : first.GetPlainFormat(start.Offset);
  const int32_t to = end.Offset >= last.Length() ? last.Content.UnitCount() : last.CharToUnit(end.Offset);
  TContent content = first.Content.Copy(0, from);
  // The text behind the cut relied on format changes that may have gone with it, so the step from
  // the format before to its own is written at the seam.
  content.AddFormat(RangeEndFormats[1], before);
  content.Add(last.Content.Copy(to, last.Content.UnitCount() - to));
  if (start.Par == end.Par) {
    SetParContent(start.Par, std::move(content));
    return;
  }
  TParList pars;
  TPar* joined = pars.Add(std::make_unique<TPar>(*this));
  joined->Content = std::move(content);
  joined->Format = last.Format;
  joined->Format.Set(ppCollapsed, 0);
  ReplacePars(start.Par, end.Par - start.Par + 1, std::move(pars));
}

// Marks that reach beyond the paragraphs stay, at the place where these were.
void TDocEditing::DeletePars(int first, int last) {
  // Notes and marks are looked up while the paragraphs still exist. The notes are only noted here;
  // DeleteOrphanedNotes has to follow.
  NoteOrphans({{first, 0}, GetParEndPos(last)});
  DetachMarksBeforeDelete({{first, 0}, GetParEndPos(last)}, false);
  ReplacePars(first, last - first + 1, {});
  ReattachMarks({first, 0}, {first, 0});
}

// For paragraphs that were made of these ones, and hold their marks. A field that lost only one of them gets it back.
void TDocEditing::ReplaceWithCopies(int first, int last, TParList&& pars) {
  std::map<uint32_t, int> before, after;  // by field: 1 its begin, 2 its end
  const auto note = [](std::map<uint32_t, int>& marks, const TContent& content) {
    for (const TContentItem& item : content) {
      if (item.IsField()) marks[item.Value] |= item.Kind == tkFieldBegin ? 1 : 2;
    }
  };
  for (int par = first; par <= last; par++) note(before, Pars[par]->Content);
  for (int i = 0; i < pars.Count(); i++) note(after, pars[i]->Content);
  for (const auto& [field, marks] : before) {
    // The marks that were in the old paragraphs but not in the new ones. A field with 3 before and
    // 1 after lacks 2, its end, which is added to the last paragraph; a lost begin goes to the
    // front of the first. With 3 missing the field is gone as a whole. To restore one, there must
    // be at least one new paragraph.
    const int missing = marks & ~after[field];
    if (missing == 3) {
      const TField* gone = TField::FromHandle(field);
      if (gone->Kind == fkNoteRef && gone->Related) orphanedNotes_.push_back(gone->Related);
    }
    if (missing == 0 || missing == 3) continue;
    TPar& par = missing == 1 ? *pars[0] : *pars.Last();
    missing == 1 ? par.Content.InsertTag(0, tkFieldBegin, field) : par.Content.AddTag(tkFieldEnd, field);
    par.ContentChanged();
  }
  // Where the order of cells changed, a field may end before it begins: its text goes on without it.
  std::set<uint32_t> begun, reversed;
  for (int i = 0; i < pars.Count(); i++) {
    for (const TContentItem& item : pars[i]->Content) {
      if (item.IsTag(tkFieldBegin)) begun.insert(item.Value);
      // Only fields with both marks in the copies can be reversed; one whose other mark lies
      // outside, or was just restored, is left alone.
      if (item.IsTag(tkFieldEnd) && !begun.contains(item.Value) && after[item.Value] == 3) reversed.insert(item.Value);
    }
  }
  for (int i = 0; !reversed.empty() && i < pars.Count(); i++) {
    TContent kept;
    for (const TContentItem& item : pars[i]->Content) {
      if (item.IsText()) {
        kept.AddText(item.Text);
      } else if (!item.IsField() || !reversed.contains(item.Value)) {
        kept.AddTag(item.Kind, item.Value);
      }
    }
    pars[i]->Content = std::move(kept);
    pars[i]->ContentChanged();
  }
  // The document changes only here; until now the work was on the copies.
  ReplacePars(first, last - first + 1, std::move(pars));
}
