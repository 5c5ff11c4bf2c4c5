// Deleting text: what exactly goes, and what has to go with it.
#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "document/model/FieldTypes.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "document/view/SymbolsInText.h"
#include "editing/DocEditing.h"
#include "editing/fields/CorrectedResults.h"
#include "editing/fields/LinkTexts.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/FormerHabits.h"
#include "editing/formatting/StyleLook.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/places/CollapsedText.h"
#include "editing/tables/GoingRows.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/Deletion.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/JoinedText.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/PartedBreaks.h"
#include "editing/text/PartedPars.h"
#include "editing/text/PictureRoom.h"
#include "editing/text/RaisedText.h"
#include "editing/text/Seams.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/undo/UndoKinds.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Tables.h"

namespace {

// Whether a table lies in the range or beside it.
bool TouchesTable(const TDocEditing& doc, const TFragment& range) {
  // One paragraph more on either side is looked at, as far as the document has one.
  const int last = std::min(range.End.Par + 1, doc.Pars.Count() - 1);
  for (int par = std::max(0, range.Start.Par - 1); par <= last; par++) {
    if (doc.IsInTable(par)) return true;
  }
  return false;
}

// What is typed in a line that was emptied looks like what stood there. That of a link or a note belongs to it alone.
std::optional<TCharFormat> FindLookOfText(TDocEditing& doc, const TFragment& range) {
  TPar& par = *doc.Pars[range.Start.Par];
  const int32_t first = range.Start.Offset;
  if (!par.OnlyBreaksBefore(first)) return {};
  const TField* field = doc.FindFieldAt(range.Start);
  if (field && (field->IsNotePart() || field->IsField(ftHyperlink))) return {};
  // GetPlainFormat(n) answers for the character in front of n, so first + 1 asks for the first one
  // that goes.
  TCharFormat look = par.GetPlainFormat(first + 1);
  look[cpVertPos] = par.GetPlainFormat(par.Length())[cpVertPos];  // its last figure may have been raised
  LeaveSymbols(look, par, first, true);
  return look;
}

// Decides whether the spaces at the seam are to be adjusted after the deletion. In "one two three"
// the range of "two" has a blank outside either end and counts; that of "tw" ends between two
// letters and doesn't.
bool IsWordBoundedRange(TDocEditing& doc, const TFragment& range) {
  if (IsFragmentEmpty(range)) return false;
  const auto bounded = [&](const TDocPos& pos) {
    if (pos.Offset == 0) return true;  // also behind the last paragraph
    const TPar& par = *doc.Pars[pos.Par];
    if (pos.Offset >= par.Length() - 1) return true;
    return IsWordSeparator(par.GetChar(pos.Offset - 1)) || IsWordSeparator(par.GetChar(pos.Offset));
  };
  if (!bounded(range.Start) || !bounded(range.End)) return false;
  if (IsSingleObject(doc, range)) {  // it may also stand within a word
    const TPar& par = *doc.Pars[range.Start.Par];
    return (range.Start.Offset == 0 || IsWordSeparator(par.GetChar(range.Start.Offset - 1))) &&
           IsWordSeparator(par.GetChar(range.End.Offset));
  }
  // Who takes blanks or signs away is seeing to the spaces himself.
  if (range.Start.Par == range.End.Par && std::ranges::all_of(doc.GetText(range), IsWordSeparator)) return false;
  // Bookmarks and index entries don't show, and what reaches beyond both ends is no part of the range. Notes and
  // results go with it as words do, unless a part of them stays; of a link, words do so one by one.
  return std::ranges::all_of(doc.CollectFields(range), [&](const TField* field) {
    const bool isOfText = field->Kind == fkField || field->Kind == fkNoteRef;
    const bool isWithin = field->Start >= range.Start && field->End <= range.End;
    return field->Kind == fkBookmark || field->IsField(ftXE) || field->IsField(ftHyperlink) || (isOfText && isWithin) ||
           (field->Start < range.Start && field->End > range.End);
  });
}

// Who deletes everything wants to begin anew: plain text, and nothing hidden in it. A header or a note has its look
// from its place on the page, and keeps that.
void ResetEmptiedArea(TDocEditing& doc) {
  const TFragment par = doc.GetParRange(doc.Caret.Par);
  const int normal = doc.Styles.IndexOfId(siNormal);
  const bool isText = doc.GetStory(doc.Caret.Par) == stMainText;
  if (isText && normal >= 0 && doc.Pars[doc.Caret.Par]->Format[ppStyle] != normal) {
    doc.ApplyStyle(par, normal);
  } else if (isText) {
    doc.ResetToStyleFormat(par, false);
    doc.ResetToStyleFormat(par, true);
  }
  for (TField* field : doc.CollectFieldsInRange(par)) {
    if (!field->IsNotePart() && field->Kind != fkHeaderFooter) doc.DeleteField(*field);
  }
}

// With nothing but blanks in front of it.
bool BeginsLine(const TDocEditing& doc, const TDocPos& pos) {
  // A range of whole paragraphs may end behind the last one, where there is no text to look at.
  if (pos.Par >= doc.Pars.Count()) return false;
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  return std::all_of(text.begin(), text.begin() + pos.Offset, [](char16_t c) { return BlankChars.Contains(c); });
}

// What is written or pasted next at the place goes on with this.
void RememberForNextText(TDocEditing& doc, const TFragment& range, TDeleteFlags flags) {
  if (flags & dfAdjustSpaces) {
    RememberTouchedEnds(doc, range);
    RememberSpaceBehind(doc, range);
  }
  RememberRaisedFigure(doc, range);
  const bool lastPars = range.Start.Offset == 0 && range.End.Offset == 0 &&
                        doc.GetStory(range.Start.Par) == stMainText && range.End.Par > doc.GetStoryEnd(stMainText);
  if (lastPars && doc.GetParLength(range.Start.Par) > 1) RememberLastPars(doc, range.Start.Par);
  const bool emptyLine = range.End.Par == range.Start.Par + 1 && doc.GetParLength(range.Start.Par) == 1;
  if (!emptyLine && EndsAboveRows(doc, range)) RememberParsAboveRows(doc, range.Start.Par);
}

// DeleteRange and ClearCells call each other. ClearCells takes dfClearCells out of the flags, so
// this goes one level deep.
bool ClearCells(TDocEditing& doc, const TFragment& range, TDeleteFlags flags);

// Fits the range, gathers what can't be read any more once the text is gone, removes it, and then
// mends marks, spaces, links and results at the seam. Answers false if nothing could go. The
// paragraphs where a table may need mending are added to tableSeams, for the caller to see to when
// all ranges are done.
bool DeleteRange(TDocEditing& doc, TFragment range, TDeleteFlags flags, std::vector<int>& tableSeams) {
  if (range.Start.Par >= doc.Pars.Count()) return false;
  const bool cells = flags & dfClearCells && HoldsCellsAlone(doc, range) &&
                     range.Start == doc.GetCellRange(range.Start.Par).Start &&
                     range.End == doc.GetCellRange(range.End.Par).End;
  if (cells) {
    const int count = doc.Pars.Count();
    const bool cleared = ClearCells(doc, range, flags);
    // Ranges go from the last to the first, so the seams found so far lie behind this one and move
    // up with the text: with 40 paragraphs before and 37 after, seam 30 becomes 27.
    for (int& seam : tableSeams) seam -= count - doc.Pars.Count();
    return cleared;
  }
  // Fitting may shorten the range, but whether a whole paragraph was meant shows in what was
  // chosen.
  const TFragment chosen = range;
  if (!FitRangeToDelete(doc, range, flags)) return false;
  const int last = range.End.Par;
  if (HoldsWholePar(doc, chosen, last) && (doc.GetParLength(last) > 1 || flags & dfMoved))  // and its mark stays
    DeletePicturesBeside(doc, doc.GetParRange(last));
  LeaveMergedCells(doc, range);

  TDocPos start = range.Start;
  const TStory story = doc.GetStory(start.Par);
  // This and the next two are asked before the removal, after which the paragraphs at the end have
  // other numbers.
  const bool linesMeet = range.End.Par > start.Par && BeginsLine(doc, range.End);
  const bool wholePars = start.Offset == 0 && range.End.Offset == 0;
  const bool tables = range.End.Par < doc.Pars.Count() && !doc.InSameCell(start.Par, range.End.Par) &&
                      (doc.IsInTable(start.Par) || doc.IsInTable(range.End.Par));
  for (int& seam : tableSeams) seam -= range.End.Par - start.Par;
  if (tables) tableSeams.push_back(start.Par);

  // Both are made while the old text stands and are used again below, when the seam is finished.
  const TLinksShowingAddress links(doc, range);
  const TCorrectedResults results(doc, range, !(flags & dfCorrects), bool(flags & dfMatch));
  const bool takesHeading = flags & dfTrailingPars && range.End.Par > start.Par && doc.GetParLength(start.Par) > 1 &&
                            IsHeading(*doc.Pars[start.Par]);
  const bool beginsAnew = flags & dfWholeStory && doc.GetStory(start.Par) == stMainText;
  const bool hasLook = !wholePars && !beginsAnew && !takesHeading;
  const std::optional<TCharFormat> look = hasLook ? FindLookOfText(doc, range) : std::nullopt;
  doc.DetachMarksBeforeDelete(range, flags & (dfWholeStory | dfMoved));
  const TInsertFlags spacesTaken = FindSpacesAtEnds(doc, range);
  RememberForNextText(doc, range, flags);
  // Joining sections may move the paragraph of the seam, and start has to follow it for everything
  // below.
  start.Par += RemoveRange(doc, range, flags);
  if (flags & dfTrailingPars && doc.Caret == start) {
    DropEmptiedItem(doc, start.Par);
    if (takesHeading && doc.GetParLength(start.Par) == 1 && IsHeading(*doc.Pars[start.Par])) {
      FormatBreakAlone(doc, start.Par);  // the line that is left is none
      doc.ResetToStyleFormat(doc.GetParRange(start.Par), true);
    }
  }
  // If the last paragraphs of a story went, start now lies in the next story. With the range 8 to
  // 10 and a story that ended at 9, the story now ends at 7, so the marks go in front of the mark
  // of paragraph 7.
  const bool endsStory = start.Par > doc.GetStoryEnd(story);  // what stood in its last lines stays in the text
  const TDocPos marks = endsStory ? TDocPos{start.Par - 1, doc.GetParLength(start.Par - 1) - 1} : start;
  doc.ReattachMarks(marks, marks);
  RemoveInvalidDropCaps(doc, doc.Caret.Par, doc.Caret.Par);
  const auto joined = [&] { return IsJoined(doc, start) || GoesOnWithAddress(doc, {start, start}); };
  // Spaces are left alone if the caret was put elsewhere or whole paragraphs went. Otherwise they
  // are adjusted if some were taken at the ends, or if the seam doesn't count as joined text.
  if (flags & dfAdjustSpaces && doc.Caret == start && !wholePars && (spacesTaken || !joined())) {
    const TCharFormat before = doc.Pars[start.Par]->GetPlainFormat(start.Offset);
    const TDocEditing::TSpacesAdjusted spaces = doc.AdjustSpacesAtSeam(start, linesMeet);
    // The caret stays between the same characters: at offset 8, one blank removed in front of it
    // gives 7, one inserted gives 9.
    doc.Caret = {start.Par, start.Offset + spaces.Inserted - spaces.RemovedBefore, 0, doc.Caret.Line};
    if (spaces.RemovedBefore > 0) RememberSpaceBefore(doc, before);
  }
  links.FollowText();
  results.Keep();
  doc.GetPostActions().Caret = doc.Caret;
  if (wholePars) DropNextFormat();  // it was for what would have been written there
  // A look was found because nothing but breaks stood in front of start. If its paragraph's mark
  // now follows directly, the line is empty and the look would be lost without this.
  if (look && doc.Caret == start && start.Offset == doc.GetParLength(start.Par) - 1) ChooseNextFormat(doc, *look);
  return true;
}

}  // namespace

bool HoldsCellsAlone(TDocEditing& doc, const TFragment& range) {
  return doc.IsInTable(range.Start.Par) && range.End <= doc.GetTableRange(range.Start.Par).End;
}

bool EndsAboveRows(TDocEditing& doc, const TFragment& range) {
  return range.End.Offset == 0 && range.End.Par <= doc.GetAreaEnd(range.Start.Par) && doc.IsInTable(range.End.Par) &&
         !HoldsCellsAlone(doc, range);
}

bool DeletePicturesBeside(TDocEditing& doc, const TFragment& range) {
  TList<TField*> anchors;
  for (TField* field : doc.CollectFieldsInRange(range)) {
    // An anchor right at the end position belongs to the next paragraph and stays.
    if (field->Kind == fkShapeAnchor && field->Start < doc.GetParEndPos(range.End.Par)) anchors.Add(field);
  }
  for (TField* anchor : anchors) doc.DeleteField(*anchor);
  return !anchors.IsEmpty();
}

namespace {

// Whole cells are emptied, not removed.
bool ClearCells(TDocEditing& doc, const TFragment& range, TDeleteFlags flags) {
  bool deleted = false;
  std::vector<int> noSeams;
  // The last cell comes first, so that the paragraph numbers of those still to come hold. The
  // range passed on stops one character before the end of the cell, which keeps its mark; thus no
  // tables meet, and the seams can be dropped.
  for (int par = range.End.Par; par >= range.Start.Par;) {
    const TFragment cell = doc.GetCellRange(par);
    par = cell.Start.Par - 1;
    deleted |= DeletePicturesBeside(doc, cell);
    deleted |=
        DeleteRange(doc, {cell.Start, {cell.End.Par, cell.End.Offset - 1}}, flags.Without(dfClearCells), noSeams);
  }
  return deleted;
}

}  // namespace

// The last paragraph that a deletion beginning in this one may reach: the end of the main text, or
// that of the single note or header it stands in, so that it doesn't run on into the next one.
int TDocEditing::GetAreaEnd(int par) {
  const TStory story = GetStory(par);
  if (story == stMainText) return GetStoryEnd(story);
  const TField* area = FindMarkOfKind({par, 0}, IsNotePar(par) ? fkNote : fkHeaderFooter);
  if (!area) return GetStoryEnd(story);
  // A field that ends at offset 0 ends with the paragraph before: {12, 0} gives 11. The result is
  // not less than par.
  return std::max(par, area->End.Offset == 0 ? area->End.Par - 1 : area->End.Par);
}

// Splits a range that begins within a paragraph above a table and ends with one of its rows, while
// more rows follow. In one piece CutsRow would turn it down. The rows are returned, and the range
// keeps the text above them; in other cases the range is unchanged and the answer is empty.
TFragment CutOffRows(TDocEditing& doc, TFragment& range) {
  const auto [start, end] = range;
  const bool rowStays = end.Par + 1 < doc.Pars.Count() && doc.IsRowEnd(end.Par) && end == doc.GetParEndPos(end.Par) &&
                        doc.IsInTable(end.Par + 1);
  if (start.Offset == 0 || !rowStays || doc.IsInTable(start.Par)) return {end, end};
  const int first = doc.GetTable(end.Par).First;
  // The mark of the paragraph above the table stays, so its text doesn't run into a cell. There is
  // such a paragraph, since the range begins outside the table and before it.
  range.End = {first - 1, doc.GetParLength(first - 1) - 1};
  return {{first, 0}, end};
}

void TDocEditing::DeleteText(TFragment range, TDeleteFlags flags) { DeleteText(TCompoundFragment(range), flags); }

void TDocEditing::DeleteText(TCompoundFragment fragments, TDeleteFlags flags) {
  if (flags & dfShapes) {
    // The loop runs over a copy, so it holds even if deleting an anchor changes the selection.
    for (const TShape* shape : TList<TShape*>(SelectedShapes)) {
      if (!shape->IsInline() && shape->AnchorField) DeleteField(*shape->AnchorField);
    }
  }
  fragments.Normalize();
  std::optional<TPartedBreaks> breaks;
  std::optional<TChapterBehind> next;
  // Only a single range that is being moved is treated so. Whether it ends within a line has to be
  // asked before its end is set anew below.
  if (flags & dfMoved && fragments.Count() == 1) {
    const TDocPos last = fragments[0].End;
    const bool leavesLine = last.Offset > 0 && last < GetParEndPos(last.Par);
    if (const TDocPos end = WithoutPageEnd(*this, fragments[0]).End; end != fragments[0].End) {
      breaks.emplace(*this).PartBefore(end.Par + 1);
      fragments[0].End = GetParEndPos(end.Par);
    }
    if (!leavesLine) next.emplace(*this, fragments[0]);
  }
  if (const auto& [start, end] = fragments.GetBounds();
      flags & dfMoved && (start.Par < end.Par || end == GetParEndPos(end.Par)))  // more than words
    RememberHabits(*this);
  bool deleted = false;
  std::vector<int> tableSeams;
  const auto remove = [&](size_t, TFragment range) {
    // The range behind this one has gone already, and adjusting its spaces may have taken blanks
    // that belong to this one. With a range from 0 to 4 and the caret left at 3, the end becomes
    // 3; it doesn't fall below the start.
    if (deleted) range.End = std::min(range.End, std::max(Caret, range.Start));
    if (IsFragmentEmpty(range)) return;
    // The rows lie behind the text above them, so they go first and the rest of the range keeps
    // its positions.
    if (const TFragment rows = CutOffRows(*this, range); !IsFragmentEmpty(rows)) {
      deleted |= DeleteRange(*this, rows, flags.Without(dfClearCells), tableSeams);
      if (IsFragmentEmpty(range)) return;
    }
    if (flags & dfSpacesByWord) {
      // The flags outlive this call, so the choice is made anew for each range, and before its
      // text goes.
      flags = flags.Without(dfAdjustSpaces) | (IsWordBoundedRange(*this, range) ? dfAdjustSpaces : dfNone);
    }
    deleted |= DeleteRange(*this, range, flags, tableSeams);
  };
  const std::vector<TFragment> ranges(fragments.begin(), fragments.end());
  // All bookmarks are noted before the first range goes, while every position still holds.
  for (const TFragment& range : ranges) RememberBookmarks(*this, range);
  if (ranges.size() > 1 && !TouchesTable(*this, fragments.GetBounds())) {
    EditPlaces(*this, ukDelete, ranges, remove, nullptr, plFirst, esLetters);
  } else {
    for (size_t i = ranges.size(); i-- > 0;) remove(i, ranges[i]);
  }
  int done = INT_MAX;  // the seams come from the last one on, and many may lie in one table
  // Seams at 30, 24 and 6 with a table that begins at 20: the first one normalizes it and sets
  // done to 20, 24 is passed over, and 6 is looked at again.
  for (const int seam : tableSeams) {
    // If the last rows went, the seam is the paragraph behind the table, and the table is found
    // one before it.
    const int par = seam < Pars.Count() && IsInTable(seam) ? seam : seam - 1;
    if (par < 0 || par >= done) continue;
    done = GetTableRange(par).Start.Par;
    NormalizeTable(par);
  }
  if (deleted && next) next->Begin();
  if (breaks) {
    breaks->Join();
    // Joining may move the caret, and the place it asks for is the one that counts.
    Caret = GetPostActions().Caret;
  }
  // This takes whole paragraphs away, so it waits until the ranges and seams above no longer need
  // their numbers.
  if (deleted) DeleteOrphanedNotes();
  if (flags & dfWholeStory) ResetEmptiedArea(*this);
  if (deleted || flags & dfWholeStory) GetPostActions().Selection.Reset();
}

namespace {

// Rows go whole or not at all, and no text moves into a cell from outside.
bool CutsRow(TDocEditing& doc, const TFragment& range) {
  // Within one cell anything may go. Otherwise a range that begins in a table has to begin with a
  // row, and one that ends in a table has to end right before a row and leave no text in front of
  // it. From {3, 5} to {4, 0}, with a row beginning at 4, five characters would be drawn into its
  // first cell, so this is refused.
  const TDocPos &start = range.Start, &end = range.End;
  const bool endsInTable = end.Par < doc.Pars.Count() && doc.IsInTable(end.Par);
  if (doc.IsInTable(start.Par) && endsInTable && doc.InSameCell(start.Par, end.Par)) return false;
  if (doc.IsInTable(start.Par) && doc.GetRowRange(start.Par).Start != start) return true;
  return endsInTable && (doc.GetRowRange(end.Par).Start != end || start.Offset > 0);
}

}  // namespace

// Narrows or widens the range in place to what may go, and answers whether anything is left of it.
// After false the range may have been changed already and is not to be used.
bool FitRangeToDelete(TDocEditing& doc, TFragment& range, TDeleteFlags flags) {
  TDocPos &start = range.Start, &end = range.End;
  if (start.Par >= doc.Pars.Count()) return false;
  const int last = doc.GetAreaEnd(start.Par);
  end = std::min(end, doc.GetParEndPos(last));
  // Behind the mark of a paragraph means the beginning of the next one, which may leave nothing in
  // front of the end.
  if (start.Offset >= doc.GetParLength(start.Par)) start = {start.Par + 1, 0};
  if (!(start < end)) return false;
  range = WithoutSectionEnd(doc, range, TRangeUse::Deleted);

  // A paragraph's mark joins it to the next one. That of a cell stays, and so does the last one.
  if (end.Offset >= doc.GetParLength(end.Par)) {
    // The mark above a table stays if text is left in front of it, as that text would otherwise
    // move into the first cell.
    const bool runsIntoTable =
        start.Offset > 0 && end.Par < last && doc.IsInTable(end.Par + 1) && !doc.IsInTable(end.Par);
    const bool cellMark = doc.Pars[end.Par]->EndsWithMark(scCellEnd);
    // The last paragraph of the main text has none to be joined to. It goes whole if asked for,
    // provided an ordinary paragraph stands before it to end the text.
    const bool trailing = flags & dfTrailingPars && doc.GetStory(last) == stMainText && start.Offset == 0 &&
                          start.Par > 0 && !doc.IsInTable(start.Par - 1) &&
                          !doc.Pars[start.Par - 1]->EndsWithMark(scSectionBreak);
    const bool goes = end.Par < last ? !runsIntoTable && !cellMark : trailing;
    // For paragraph 4 of length 6, the end {4, 6} becomes {5, 0} if the mark goes and {4, 5} if it
    // stays.
    end = goes ? TDocPos{end.Par + 1, 0} : TDocPos{end.Par, doc.GetParLength(end.Par) - 1};
  }
  // When the end lies in the next story, a table there has nothing to do with this range, so its
  // rows aren't asked about.
  const bool leavesStory = end.Par > doc.GetStoryEnd(doc.GetStory(start.Par));
  return start < end && (leavesStory || !CutsRow(doc, range));
}

namespace {

// Everything from one position to another, marks included. What follows keeps its character format.
void CutRange(TDocEditing& doc, const TFragment& range, uint32_t folded) {
  const TDocPos &start = range.Start, &end = range.End;
  TPar& first = *doc.Pars[start.Par];
  first.Normalize();
  // The offsets count characters, while content is cut by units, among which the tags of fields
  // count too. The front part ends right behind the last character that stays.
  const int32_t from = start.Offset == 0 ? 0 : first.CharEndUnit(start.Offset - 1);
  if (end.Par >= doc.Pars.Count() || (start.Offset == 0 && end.Offset == 0)) {  // whole paragraphs
    doc.ReplacePars(start.Par, end.Par - start.Par, {});
    return;
  }
  TPar& last = *doc.Pars[end.Par];
  last.Normalize();
  const TCharFormat before = start.Offset == 0 ? DefaultCharFormat() : first.GetPlainFormat(start.Offset);
  const int32_t to = end.Offset >= last.Length() ? last.Content.UnitCount() : last.CharToUnit(end.Offset);
  TContent content;
  content.Reserve(from + last.Content.UnitCount() - to);
  content.Add(first.Content, 0, from);
  // What follows is cut off from the formats set earlier in its paragraph, so the one it had is
  // set here, following the one the front part ends with.
  content.AddFormat(last.GetPlainFormat(end.Offset + 1), before);
  content.Add(last.Content, to, last.Content.UnitCount() - to);
  if (start.Par == end.Par) {
    doc.SetParContent(start.Par, std::move(content));
    return;
  }
  TParList pars;
  TPar* joined = pars.Add(std::make_unique<TPar>(doc));
  joined->Content = std::move(content);
  // The joined paragraph has the format of the last one. Where it is to look like the first,
  // PassLookOn has to have changed the last one before the cut.
  joined->Format = last.Format;
  joined->Format.Set(ppCollapsed, 0);
  joined->Flags |= folded;
  const bool hasText = !first.OnlyBreaksBefore(start.Offset), bringsText = end.Offset < last.Length() - 1;
  // The fold comes from the side that has text. If both bring some and their folds differ, none is
  // set.
  if (!hasText || !bringsText || GetFold(first) == GetFold(last)) SetFold(*joined, GetFold(hasText ? first : last));
  doc.ReplacePars(start.Par, end.Par - start.Par + 1, std::move(pars));
}

// Two paragraphs become one: whether it looks like the first. Where no text is left on either side, it does, unless
// whole paragraphs went. Backspace behind an item brings text into it.
bool LooksLikeFirst(const TDocEditing& doc, const TFragment& range, TDeleteFlags flags) {
  const auto& [start, end] = range;
  const TPar &first = *doc.Pars[start.Par], &last = *doc.Pars[end.Par];
  const bool hasText = !first.OnlyBreaksBefore(start.Offset);
  if (!hasText && end.Offset == last.Length() - 1)
    return end.Offset > 0 || (flags & dfFirstOfEmpty && first.EndsWithMark(scParEnd));
  const bool joinsItem = flags & dfListFormat && !doc.IsInTable(end.Par);
  return !LooksAsBehind(joinsItem ? KindOf(first) : mkText, hasText, KindOf(last));
}

// Gives the last paragraph of the range the look of the first, which it is about to join. Answers which of its pictures
// had how much room.
TPictureRooms PassLookOn(TDocEditing& doc, const TFragment& range, TDeleteFlags flags) {
  const auto& [start, end] = range;
  TPictureRooms pictures;
  // The room is measured before the new format can change it; RemoveRange fits the pictures after
  // the cut.
  if (doc.Pars[end.Par]->Has(pfInlineShapes)) pictures = GetPictureRooms(doc, std::set{end.Par});
  TParFormat format = doc.Pars[start.Par]->Format;
  // True if nothing but the mark between the two goes: with a first paragraph of length 6, from
  // {4, 5} to {5, 0}.
  const bool parts = end == TDocPos{start.Par + 1, 0} && start.Offset == doc.GetParLength(start.Par) - 1;
  if (!(flags & dfReplaces)) {
    if (!parts)
      RememberLook(doc, end);
    else if (format[ppOutlineLevel] != doc.Pars[end.Par]->Format[ppOutlineLevel])
      RememberParBehindMark(doc, end.Par);
    LetTextFollow(doc, end.Par, format[ppStyle]);
  }
  // Being in a table is a matter of place, not of look, so the last paragraph keeps its own value.
  format.Set(ppInTable, doc.Pars[end.Par]->Format[ppInTable]);
  doc.SetParFormat(end.Par, format);
  // A number looks like the mark of its paragraph, also a later one.
  const int32_t length = doc.GetParLength(end.Par);
  doc.FormatParText(end.Par, length - 1, length, doc.Pars[start.Par]->GetPlainFormat(doc.GetParLength(start.Par)));
  return pictures;
}

}  // namespace

// Removes a range that FitRangeToDelete has accepted and puts the caret at the seam. Answers by
// how many paragraphs the seam has moved through the joining of sections, which the caller has to
// add to its own positions.
int RemoveRange(TDocEditing& doc, const TFragment& range, TDeleteFlags flags) {
  const auto& [start, end] = range;
  const TStory story = doc.GetStory(start.Par);
  const int last = std::min(end.Par, doc.GetStoryEnd(story));
  const bool wasBreak = IsBreakAlone(*doc.Pars[start.Par]);
  // Of two headings that become one, the higher one holds what follows.
  const auto level = [&](int par) { return doc.Pars[par]->Format[ppOutlineLevel]; };
  // The lower number is the higher level: if level 1 meets level 2, the fold of level 1 is kept.
  // At equal levels it is that of the last one.
  const uint32_t folded = doc.Pars[level(start.Par) < level(last) ? start.Par : last]->Flags & pfFolded;
  TPictureRooms pictures;
  if (start.Par < last && last == end.Par && LooksLikeFirst(doc, range, flags))
    pictures = PassLookOn(doc, range, flags);
  // The references are read from the text, so this comes before the cut. The sections, too, are
  // taken up before it and joined after it.
  doc.NoteOrphans(range);
  TJoinedSections sections(doc, range, flags);
  CutRange(doc, range, folded);
  // The paragraph at the seam is remembered as an object, since its number may change when
  // sections are joined. If it isn't found again, the number that Join gave holds.
  const TPar* here = start.Par < doc.Pars.Count() ? doc.Pars[start.Par] : nullptr;
  int moved = sections.Join();
  for (int par = 0; moved != 0 && par < doc.Pars.Count(); par++) {
    if (doc.Pars[par] == here) moved = par - start.Par;
  }
  FitPictures(doc, pictures);
  // If the end of the story went, the caret goes in front of the mark of the paragraph that is now
  // its last.
  doc.Caret = start.Par <= doc.GetStoryEnd(story) ? start : TDocPos{start.Par - 1, doc.GetParLength(start.Par - 1) - 1};
  doc.Caret.Par += moved;
  doc.GetPostActions().Caret = doc.Caret;
  if (!(flags & dfReplaces) && (wasBreak || IsBreakAlone(*doc.Pars[doc.Caret.Par])))
    SetLevelBesideBreak(doc, doc.Caret.Par);
  return moved;
}

void TDocEditing::NoteOrphans(const TFragment& range) {
  // Equal ends mean that no paragraph lies between the main text and the end of the endnotes, so
  // there are no notes to look for.
  if (GetStory(range.Start.Par) != stMainText || GetStoryEnd(stEndnotes) == GetStoryEnd(stMainText)) return;
  for (int par = range.Start.Par; par <= std::min(range.End.Par, GetStoryEnd(stMainText)); par++) {
    for (const TContentItem& item : Pars[par]->Content) {
      const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (field && field->Kind == fkNoteRef && field->Related) orphanedNotes_.push_back(field->Related);
    }
  }
}

// Deletes the notes whose references are gone, the last one first, so that the others stay in place.
void TDocEditing::DeleteOrphanedNotes() {
  if (!pendingMarks_.empty()) return;  // a reference may be lifted only
  std::vector<std::pair<int, int>> bodies;
  for (const TField* note : std::exchange(orphanedNotes_, {})) {
    // A note may have gone since it was put on the list, so it is looked up before it is read. One
    // whose reference still exists stays.
    if (!FieldObjects.Contains(note) || (note->Related && FieldObjects.Contains(note->Related))) continue;
    const TFragment body = GetFieldRange(*note);
    bodies.emplace_back(body.Start.Par, body.End.Offset == 0 ? body.End.Par - 1 : body.End.Par);
  }
  std::sort(bodies.begin(), bodies.end());
  // The same note may have been put on the list more than once, and deleting its paragraphs twice
  // would take others.
  bodies.erase(std::unique(bodies.begin(), bodies.end()), bodies.end());
  const TDocPos caret = GetPostActions().Caret;
  while (!bodies.empty()) {
    auto [first, last] = bodies.back();
    const int storyStart = GetStoryStart(GetStory(first));
    // Neighbouring bodies go in one step, but not across the beginning of a story. Of 20, 21 to 22
    // and 25, first 25 goes, then 20 to 22 together.
    for (bodies.pop_back(); !bodies.empty() && first > storyStart && bodies.back().second + 1 == first;
         bodies.pop_back()) {
      first = bodies.back().first;
    }
    DeletePars(*this, first, last);
  }
  GetPostActions().Caret = caret;
}

void DeletePars(TDocEditing& doc, int first, int last) {
  doc.NoteOrphans({{first, 0}, doc.GetParEndPos(last)});
  // The marks are lifted before the paragraphs go and set down again at the one that has taken
  // their number.
  doc.DetachMarksBeforeDelete({{first, 0}, doc.GetParEndPos(last)});
  doc.ReplacePars(first, last - first + 1, {});
  doc.ReattachMarks({first, 0}, {first, 0});
}

// Puts changed copies in the place of paragraphs and mends the fields in them. A field that
// reached beyond the range, or lost one of its ends in copying, would otherwise be left with a
// single tag.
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
    // If both tags stood there and the copies have just the begin, 3 & ~1 gives 2, and an end is
    // added behind the last copy. A missing begin goes to the front of the first one, so pars may
    // not be empty then. With 3 the field is gone altogether, and a note is put on the list of
    // orphans.
    const int missing = marks & ~after[field];
    if (missing == 3) {
      const TField* gone = TField::FromHandle(field);
      if (gone->Kind == fkNoteRef && gone->Related) orphanedNotes_.push_back(gone->Related);
    }
    if (missing == 0 || missing == 3) continue;
    TPar& par = missing == 1 ? *pars[0] : *pars.Last();
    if (missing == 1)
      par.Content.InsertTag(0, tkFieldBegin, field);
    else
      par.Content.AddTag(tkFieldEnd, field);
    par.ContentChanged();
  }
  // Where the order of cells changed, a field may end before it begins: it keeps the paragraph that begins it.
  std::set<uint32_t> begun, reversed;
  for (int i = 0; i < pars.Count(); i++) {
    for (const TContentItem& item : pars[i]->Content) {
      if (item.IsTag(tkFieldBegin)) begun.insert(item.Value);
      // Only fields with both tags in the copies count. One that began in front of the range has
      // its end here without a begin, and that is right.
      if (item.IsTag(tkFieldEnd) && !begun.contains(item.Value) && after[item.Value] == 3) reversed.insert(item.Value);
    }
  }
  for (int i = 0; !reversed.empty() && i < pars.Count(); i++) {
    const int32_t endMark = EndMarkOf(*pars[i]).Unit;
    TContent kept, ends;
    for (const TContentItem& item : pars[i]->Content) {
      // The end of a reversed field is dropped where it stood and set again right before the mark
      // of the paragraph with its begin. With the begin in copy 2 and the end in copy 0, both are
      // in copy 2 afterwards.
      if (item.Unit == endMark) kept.Add(ends);
      if (item.IsText()) {
        kept.AddText(item.Text);
      } else if (!item.IsTag(tkFieldEnd) || !reversed.contains(item.Value)) {
        kept.AddTag(item.Kind, item.Value);
        if (item.IsTag(tkFieldBegin) && reversed.contains(item.Value)) ends.AddTag(tkFieldEnd, item.Value);
      }
    }
    pars[i]->Content = std::move(kept);
    pars[i]->ContentChanged();
  }
  ReplacePars(first, last - first + 1, std::move(pars));
}
