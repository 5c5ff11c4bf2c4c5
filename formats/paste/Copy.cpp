#include "formats/paste/Copy.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/pages/Notes.h"
#include "editing/places/LinesAboveChapters.h"
#include "editing/places/MovedChapters.h"
#include "editing/tables/TableChanges.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/Deletion.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/LeftLine.h"
#include "editing/text/PartedBreaks.h"
#include "editing/undo/Memory.h"
#include "editing/undo/UndoKinds.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/Paster.h"
#include "formats/paste/SelectedCells.h"
#include "foundation/core/Errors.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"

namespace {

// The lines of a column block that have nothing in its column count too, each as an empty range.
TCompoundFragment GetBlockLines(TDocFiles& doc) {
  TCompoundFragment lines = doc.Selection[0];
  for (int i = 1; i < doc.Selection.Count(); i++) {
    TDocPos above = doc.Selection[i - 1].End, below = doc.Selection[i].End;
    doc.LocatePos(above);
    doc.LocatePos(below);
    int between = below.Line - above.Line - 1;
    for (int par = above.Par; par < below.Par; par++) between += doc.Pars[par]->GetLineCount();
    while (between-- > 0) lines.Add({above, above});
    lines.Add(doc.Selection[i]);
  }
  return lines;
}

// The selection holds the mark behind the range, but that stays with its section, or behind a page break.
bool LeavesLastMark(const TDocFiles& doc, const TDocPos& end) {
  const bool isWithin = end.Offset > 0 && end < doc.Selection.Last().End;
  return isWithin && (doc.Pars[end.Par]->GetSectionBreak() || !HasTextBehind(*doc.Pars[end.Par], end.Offset));
}

// Whether a paragraph has text on both sides of a position. Nobody sees the blanks at its ends.
bool PartsText(TDocFiles& doc, const TDocPos& pos) {
  if (pos.Offset == 0 || doc.IsInTable(pos.Par)) return false;
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  const auto isText = [](char16_t c) { return !CodeOrBlankChars.Contains(c); };
  const auto place = text.begin() + pos.Offset;
  return std::any_of(text.begin(), place, isText) && std::any_of(place, text.end(), isText);
}

TPasteData Copy(TDocFiles& doc, const TCompoundFragment& ranges) {
  const TCopiedCells cells = GetCopiedCells(doc);
  doc.TableSelection = cells;
  const bool wholePars = doc.StateFlags[sfWholeParSelection] || LeavesLastMark(doc, ranges.Last().End);
  const TFragment all = ranges.GetBounds();
  const bool lines = cells == ccNone && !doc.Selection.ColumnBlock;
  TCompoundFragment selected = lines ? GetSelectionWithLastMark(doc) : ranges;
  doc.ExtendOverFollowingCollapsed(selected);
  const TList<TShape*> beside = CollectShapesInSelection(doc, selected);
  return {
      .Data = doc.WriteRanges(ranges, wholePars ? soWholePars : soNone, &beside),
      .Cells = cells,
      .ColumnBlock = doc.HasSelection() && doc.Selection.ColumnBlock,
      .FirstIsPart = PartsText(doc, all.Start),
      .LastIsPart = PartsText(doc, all.End),
      .BeginsChapter = all.Start.Offset == 0 && FindTitle(doc, all.Start.Par) > all.Start.Par,
      .PartialWords = !doc.HasSingleSelection() || IsSingleObjectSelected(doc) || !AreWholeWords(doc, doc.Selection),
      .Own = true};
}

// What is selected stays in the text: a copy of it needs other names for its bookmarks.
std::optional<TPastedContent> ReadFor(TDocFiles& doc, const TDocPos& place, const TPasteData& data) {
  const TValueScope selection(doc.Selection, TCompoundFragment());
  const TValueScope caret(doc.Caret, place);
  return ReadContent(doc, data);
}

// What was read for one place comes to another. It is read once more when that is of another kind, or when the text has
// moved: the names of the bookmarks that went are free again.
void PasteRead(TDocFiles& doc, TPastedContent& content, const TPasteData& data) {
  std::optional<TPastedContent> again;
  if (data.IsMoved || !content.IsFor(doc)) {
    again = ReadContent(doc, data);
    if (!again) throw EAbort();
  }
  TPaster(doc, again ? *again : content).Run();
}

}  // namespace

TCompoundFragment GetCopiedRanges(TDocFiles& doc) {
  if (const TCopiedCells cells = GetCopiedCells(doc); cells != ccNone) return GetCellRuns(doc, cells);
  if (doc.Selection.ColumnBlock) return GetBlockLines(doc);
  TCompoundFragment ranges = doc.Selection;
  doc.ExtendOverFollowingCollapsed(ranges);
  ranges[0] = LeaveNoteMark(doc, ranges[0]);
  for (TFragment& range : ranges) {
    range = WithoutSectionEnd(doc, WithEndOfWholeSection(doc, range), TRangeUse::Copied);
    if (ranges.Count() == 1) range = WithoutPageEnd(doc, range);
  }
  return ranges;
}

TPasteData CopySelection(TDocFiles& doc) { return Copy(doc, GetCopiedRanges(doc)); }

// The cells of a row are separated by tabs, as spreadsheets want them.
std::u16string CopySelectionAsText(TDocFiles& doc, bool withNumbers) {
  const TCompoundFragment ranges = GetCopiedRanges(doc);
  const bool cells = GetCopiedCells(doc) != ccNone;
  const TFragment all = ranges.GetBounds();
  std::u16string text;
  std::vector<std::u16string> parts = GatherTexts(doc, ranges, withNumbers && all.Start.Par < all.End.Par);
  for (std::u16string& part : parts) {
    if (cells) part.back() = u'\n';
    text += part;
    if (!part.ends_with(u'\n') && &part != &parts.back()) text += u'\n';
  }
  std::u16string lines;
  for (const char16_t c : text) {
    if (c == u'\n')
      lines += u"\r\n";
    else
      lines += c;
  }
  return lines;
}

void DeleteMovedSelection(TDocFiles& doc) {
  if (GoesWithItsCells(doc)) return doc.DeleteCells(GetCopiedCells(doc) == ccColumns ? dcShiftLeft : dcRows);
  const int first = GetFirstSelectedPar(doc);
  const std::vector<int> rows = FindRowsBelowNames(doc);
  doc.Selection = GetOwnCellsOfColumns(doc, true);
  SelectLastMark(doc);
  doc.ExtendOverFollowingCollapsed(doc.Selection);
  doc.Selection[0] = LeaveNoteMark(doc, doc.Selection[0]);
  const TFragment last = doc.Selection.Last();
  const bool inText = doc.HasSingleSelection() && !doc.IsInTable(doc.Selection[0].Start.Par);
  if (last.End >= doc.GetMainTextRange().End && last.Start.Offset == 0 && doc.GetStory(last.Start.Par) == stMainText)
    LeaveLastSections(doc, last.Start.Par);
  doc.DeleteText(doc.Selection, dfTrailingPars | dfClearCells | dfMoved |
                                    (EditOptions.Flags & eoSmartSpacing ? dfSpacesByWord : dfNone));
  if (inText && AlignsJoinedTables(doc)) AlignJoinedTable(doc, doc.Caret.Par);
  if (rows.empty()) return;
  doc.Selection.Reset();
  for (const int row : rows) {
    const TTable::TRow& below = doc.GetTable(first).Rows[static_cast<size_t>(row)];
    doc.Selection.Gather({{below.First, 0}, doc.GetParEndPos(below.Last)});
  }
  doc.DeleteCells(dcRows);
}

// The place is held by a bookmark while the text goes, which may lie before it, behind it, or on both sides.
void CopySelectionTo(TDocFiles& doc, const TDocPos& place, bool move) {
  const TCompoundFragment shown = doc.Selection;
  if (move && shown.ContainsPosClosed(place)) return;
  if (move) SelectLastMark(doc);
  const TCompoundFragment source = doc.Selection;
  const bool leavesTable = move && !doc.IsInTable(place.Par) && GetCopiedCells(doc) != ccRows;
  if (leavesTable) doc.Selection = GetOwnCellsOfColumns(doc);  // a heading across them stays, but goes with whole rows
  const TCopiedCells cells = GetCopiedCells(doc);
  TPasteData data = leavesTable && cells != ccNone ? Copy(doc, GetCellRuns(doc, cells, false)) : CopySelection(doc);
  data.Select = true;
  doc.Selection = shown;
  std::optional<TPastedContent> content = ReadFor(doc, place, data);
  if (!content) return;  // nothing goes that could not come back
  if (move) data.Section = doc.GetSection(source[0].Start.Par)->Handle();
  doc.Do.Run(
      daCopyFragmentsTo,
      [&] {
        TDocPos target = place;
        if (move) {
          TField* mark = doc.NewField(fkBookmark, 0, u"\x01");
          mark->Flags = ffHidden;
          doc.InsertFieldMarks(*mark, {place, doc.GetParEndPos(place.Par)});
          doc.Selection = source;
          const std::vector<const TSection*> emptied = FindEmptiedSections(doc, source);
          // Rows that only show merged cells now are still those to which columns come back.
          std::optional<TFlagScope> restructuring;
          if (cells == ccColumns && doc.IsInTable(place.Par) &&
              doc.GetTableRange(place.Par) == doc.GetTableRange(source[0].Start.Par))
            restructuring.emplace(doc, std::initializer_list{sfTableRestructuring});
          TLeavingChapters chapters(doc, source);
          DeleteMovedSelection(doc);
          restructuring.reset();
          for (const TSection* section : emptied) {
            doc.UpdateSectionRanges();
            DeleteEmptiedSectionEnd(doc, section->LastPar);
          }
          chapters.Remember();
          target = doc.FieldObjects.Contains(mark) ? doc.GetFieldRange(*mark).Start : doc.Caret;
          if (doc.FieldObjects.Contains(mark)) doc.DeleteField(*mark);
          Remember(doc, TGoesElsewhere());
        }
        doc.Selection.Reset();
        doc.Caret = target;
        data.IsMoved = move;
        PasteRead(doc, *content, data);
      },
      move ? std::optional(ukMove) : std::nullopt);
}

void DuplicateSelection(TDocFiles& doc) {
  TPasteData data = CopySelection(doc);
  data.Select = true;
  TCompoundFragment whole = doc.Selection;
  doc.ExtendOverFollowingCollapsed(whole);
  const TDocPos end = whole[0].End;
  std::optional<TPastedContent> content = ReadFor(doc, end, data);
  if (!content) return;
  const auto duplicate = [&] {
    // Behind the last paragraph, and before a table, there is no place yet: one is made, and taken away again. An empty
    // line there would be taken by what comes.
    const bool behindMark = end.Offset == doc.GetParLength(end.Par);
    const bool needsPlace = behindMark && !doc.IsInTable(end.Par) &&
                            (end.Par == GetCaretStoryRange(doc).End.Par || doc.IsInTable(end.Par + 1) ||
                             doc.GetParLength(end.Par + 1) == 1);
    doc.Selection.Reset();
    if (needsPlace) doc.InsertText(u"\r", {end.Par, end.Offset - 1});
    doc.Caret = behindMark ? TDocPos{doc.GetVMergeOriginPar(end.Par + 1), 0} : end;
    PasteRead(doc, *content, data);
    if (!needsPlace || doc.Caret.Offset > 0) return;
    const bool isCopy = doc.Caret.Par == end.Par + 1;  // of a mark alone
    const TDocPos last = doc.GetParEndPos(doc.Caret.Par - !isCopy);
    if (!isCopy) doc.DeleteText(doc.GetParRange(doc.Caret.Par), dfTrailingPars);
    doc.GetPostActions().Selection = TFragment{{end.Par + 1, 0}, last};
    doc.GetPostActions().Caret = doc.Caret = {last.Par, last.Offset - 1};
  };
  doc.Do.Run(daCopyFragmentsTo, duplicate, ukDuplicate);
}
