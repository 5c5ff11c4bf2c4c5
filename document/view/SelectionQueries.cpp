/*
 * Answers what the selection, or a range passed in, covers: stories, tables, notes, words,
 * headings and objects. Where nothing is selected, many of the answers are about the caret's
 * paragraph instead. Some functions first normalize a copy of the ranges, because one block of
 * cells can be stored as several. NoteWholePars writes state instead of only reading it: it sets
 * the flag that AddMarkOfLines tests and can refill ShapesInSelection, which
 * CollectSelectedObjects counts.
 */
#include "document/view/SelectionQueries.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Tables.h"

int GetFirstSelectedPar(const TDocView& doc) { return doc.HasSelection() ? doc.Selection[0].Start.Par : doc.Caret.Par; }

TFragment GetCaretStoryRange(TDocView& doc) {
  return doc.EditedField ? doc.GetEditedFieldRange() : doc.GetStoryRange(doc.GetStory(doc.Caret.Par));
}

TFragment GetNavigationRange(TDocView& doc) {
  TFragment range = GetCaretStoryRange(doc);
  if (doc.IsParHidden(range.End.Par)) doc.SetPosAtParEnd(range.End, doc.GetVisibleParBefore(range.End.Par));
  return range;
}

// One range from the first paragraph to the end of the endnotes, where GetAllStoriesFragments
// gives each story its own range and leaves out empty notes.
TFragment GetTextAndNotesRange(TDocView& doc) {
  return doc.EditedField ? doc.GetEditedFieldRange() : TFragment{{0, 0}, doc.GetParEndPos(doc.GetStoryEnd(stEndnotes))};
}

TCompoundFragment GetAllStoriesFragments(TDocView& doc) {
  if (doc.EditedField) return doc.GetEditedFieldRange();
  TCompoundFragment fragments = doc.GetMainTextRange();
  for (const TStory story : {stFootnotes, stEndnotes}) {
    if (doc.StoryCounts[story] > 0) fragments.Add(doc.GetStoryRange(story));
  }
  return fragments;
}

TCompoundFragment NewSelectionFragment(const TDocView& doc) {
  return doc.HasSelection() ? doc.Selection : TCompoundFragment(doc.GetParRange(doc.Caret.Par));
}

bool IsParDimmed(const TDocView& doc, int par) {
  if (doc.StateFlags[sfOffscreen] || doc.PrintPreview || !(GeneralOptions.FlagsDOn & goDimInactiveHeaders))
    return false;
  // Header and footer text is dimmed while EditedField is null, all other text while it is set.
  return (doc.GetStory(par) == stHeadersFooters) == (doc.EditedField == nullptr);
}

// The ranges are joined in a copy first, so neighbouring cells that can be joined count as one.
bool IsSingleRangeSelection(TDocView& doc) {
  TCompoundFragment ranges = doc.Selection;
  doc.NormalizeSelection(ranges);
  return ranges.Count() == 1;
}

// With several ranges the caret is returned, as with none.
TDocPos TDocView::GetSelStartPos() const { return HasSingleSelection() ? Selection[0].Start : Caret; }

bool IsParInSelection(const TDocView& doc, int par) {
  return doc.Selection.IndexOfContaining(doc.GetParRange(par)) >= 0;
}

int GetSelectionStory(const TDocView& doc) {
  if (!doc.HasSelection()) return doc.GetStory(doc.Caret.Par);
  const TStory story = doc.GetStory(doc.Selection[0].Start.Par);
  const bool one = std::all_of(doc.Selection.begin(), doc.Selection.end(),
                               [&](const TFragment& range) { return doc.GetStory(range.Start.Par) == story; });
  // 255 stands for ranges that start in different stories; where they end is not looked at.
  return one ? story : 255;
}

static bool IsInOneTable(TDocView& doc, int first, int last) {
  // The ranges of the tables are compared, so two different tables don't pass as one.
  return doc.IsInTable(first) && doc.IsInTable(last) && doc.GetTableRange(first) == doc.GetTableRange(last);
}

bool IsSelectionInOneTable(TDocView& doc) {
  if (!doc.HasSelection()) return doc.IsInTable(doc.Caret.Par);
  return IsInOneTable(doc, doc.Selection[0].Start.Par, doc.Selection.Last().End.Par);
}

// Unlike in IsSelectionInOneTable, each range is tested by itself, so the ranges may lie in
// different tables.
bool IsSelectionInTables(TDocView& doc) {
  if (!doc.HasSelection()) return doc.IsInTable(doc.Caret.Par);
  return std::ranges::all_of(doc.Selection,
                             [&](const TFragment& range) { return IsInOneTable(doc, range.Start.Par, range.End.Par); });
}

bool IsCellBlockSelection(TDocView& doc, const TCompoundFragment& fragments) {
  if (fragments.IsCaretOnly()) return false;
  if (!IsInOneTable(doc, fragments[0].Start.Par, fragments.Last().End.Par)) return false;
  // A range within one cell must reach its end; one that stops earlier is selected text, not a
  // cell. A range over several cells passes.
  return std::none_of(fragments.begin(), fragments.end(), [&](const TFragment& range) {
    return doc.InSameCell(range.Start.Par, range.End.Par) && range.End < doc.GetCellRange(range.End.Par).End;
  });
}

bool IsRowEndOnlySelection(TDocView& doc) {
  if (!doc.HasSelection() || !doc.IsInTable(doc.Caret.Par)) return false;
  return std::all_of(doc.Selection.begin(), doc.Selection.end(), [&](const TFragment& range) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (!doc.IsRowEnd(par)) return false;
    }
    return true;
  });
}

bool IsAtRowEndOnly(TDocView& doc) {
  return doc.HasSelection() ? IsRowEndOnlySelection(doc) : doc.IsRowEnd(doc.Caret.Par);
}

// Must follow SelectionChanged, which clears the flag and fills ShapesInSelection anew. The flag
// says that the last range ends right before its paragraph's mark, at offset 11 of a length of 12.
void NoteWholePars(TDocView& doc) {
  const TDocPos end = doc.Selection.Last().End;
  const bool beforeMark =
      doc.HasSelection() && end.Par < doc.Pars.Count() && end.Offset == doc.GetParLength(end.Par) - 1;
  doc.StateFlags.set(sfWholeParSelection, beforeMark);
  if (!beforeMark || !doc.HasFloatingShapes()) return;
  TCompoundFragment lines = doc.Selection;
  AddMarkOfLines(doc, lines);
  doc.ShapesInSelection = CollectShapesInSelection(doc, lines);
}

// Changes the end only in front of a section break; without the flag set by NoteWholePars it does
// nothing.
void AddMarkOfLines(const TDocView& doc, TCompoundFragment& selected) {
  TDocPos& end = selected.Last().End;
  if (doc.StateFlags[sfWholeParSelection] && doc.Pars[end.Par]->GetSectionBreak()) end = doc.GetParEndPos(end.Par);
}

bool IsSingleObject(const TDocView& doc, const TFragment& range) {
  return range.Start.Par == range.End.Par && range.End.Offset == range.Start.Offset + 1 &&
         doc.Pars[range.Start.Par]->GetChar(range.Start.Offset) == scShape;
}

// True when the range cuts through a row. From the start of a row to its end is not a cut, nor is
// text inside one cell that stops short of the cell's end.
bool CrossesTableRows(TDocView& doc, const TFragment& range) {
  const TDocPos &start = range.Start, &end = range.End;
  if (end.Par >= doc.Pars.Count()) return false;  // up to the end of the text: whole rows
  if (doc.IsInTable(start.Par) && doc.InSameCell(start.Par, end.Par) && end < doc.GetCellRange(end.Par).End)
    return false;
  if (doc.IsInTable(start.Par) && doc.GetRowRange(start.Par).Start < start) return true;
  return doc.IsInTable(end.Par) && end < doc.GetRowRange(end.Par).End;
}

bool IsAtNoteEnd(TDocView& doc, const TDocPos& pos) {
  if (!doc.IsNotePar(pos.Par)) return false;
  const TField* note = doc.FindMarkOfKind({pos.Par, 0}, fkNote);
  if (!note) return false;
  TDocPos end = doc.GetFieldRange(*note).End;
  if (end.Offset == 0 && end.Par > 0) end = doc.GetParEndPos(end.Par - 1);
  // Both sides of the mark count: with a length of 9, offsets 8 and 9.
  return pos.Par == end.Par && pos.Offset >= doc.GetParLength(end.Par) - 1;
}

bool RangeHasNoteEndMark(TDocView& doc, const TFragment& range) {
  if (!doc.IsNotePar(range.Start.Par) && !doc.IsNotePar(range.End.Par)) return false;
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const TDocPos mark{par, doc.GetParLength(par) - 1};
    if (PosInFragment(mark, range) && IsAtNoteEnd(doc, mark)) return true;
  }
  return false;
}

bool SelectionHasNoteEndMark(TDocView& doc) {
  return std::any_of(doc.Selection.begin(), doc.Selection.end(),
                     [&](const TFragment& range) { return RangeHasNoteEndMark(doc, range); });
}

bool SpansTwoNotes(TDocView& doc, const TFragment& range) {
  return doc.IsNotePar(range.Start.Par) &&
         doc.FindMarkOfKind({range.Start.Par, 0}, fkNote) != doc.FindMarkOfKind({range.End.Par, 0}, fkNote);
}

bool SelectionSpansTwoNotes(TDocView& doc) {
  return std::any_of(doc.Selection.begin(), doc.Selection.end(),
                     [&](const TFragment& range) { return SpansTwoNotes(doc, range); });
}

bool SelectionInNotes(const TDocView& doc) {
  if (!doc.HasSelection()) return doc.IsNotePar(doc.Caret.Par);
  return std::any_of(doc.Selection.begin(), doc.Selection.end(),
                     [&](const TFragment& range) { return doc.IsNotePar(range.Start.Par); });
}

TList<TField*> CollectNoteMarks(TDocView& doc, TStory story) {
  return doc.CollectFields(doc.GetStoryRange(story), fkNote);
}

bool TouchesMarkRange(TDocView& doc, const TFragment& range, bool strict) {
  doc.UpdateFieldIndex();
  return std::any_of(doc.Fields.begin(), doc.Fields.end(), [&](const TField* field) {
    if (field->Start.Par == field->End.Par || field->Kind == fkNote || field->Kind == fkHeaderFooter) return false;
    if (field->Kind == fkBookmark) return false;  // nobody sees it
    const TFragment mark{field->Start, field->End};
    // A range strictly inside the mark reaches neither of its ends and doesn't count.
    if (!IntersectFragments(range, mark) || (mark.Start < range.Start && range.End < mark.End)) return false;
    // Strict asks that the mark reach into a paragraph outside the range. A mark from 3 to 6 meets
    // this for a range from 5 to 8; one from 5 to 6 within 4 to 8 doesn't.
    return !strict || mark.Start.Par < range.Start.Par || mark.End.Par > range.End.Par;
  });
}

bool IsWholeWordRange(const TDocView& doc, const TFragment& range) {
  if (IsFragmentEmpty(range) || IsSingleObject(doc, range)) return false;
  const auto atBreak = [&](const TDocPos& pos) {
    TPar& par = *doc.Pars[pos.Par];
    // Offset 0 is tested first, which keeps the look at the preceding character from going below
    // the start. The offset right before the mark counts as an edge too.
    return pos.Offset == 0 || pos.Offset >= par.Length() - 1 ||
           par.IsWordBreak(par.GetChar(pos.Offset - 1), pos.Offset - 1) || IsWordSeparator(par.GetChar(pos.Offset));
  };
  return atBreak(range.Start) && atBreak(range.End);
}

bool AreWholeWords(const TDocView& doc, const TCompoundFragment& fragments) {
  return std::all_of(fragments.begin(), fragments.end(),
                     [&](const TFragment& range) { return IsWholeWordRange(doc, range); });
}

bool HasControlChars(const TDocView& doc, const TFragment& range) {
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const std::u16string text = doc.Pars[par]->GetText();
    const auto from = static_cast<size_t>(par == range.Start.Par ? range.Start.Offset : 0);
    // The end is limited to the text's length, so a range that ends beyond it reads nothing
    // outside.
    const auto to = par == range.End.Par ? std::min(text.size(), static_cast<size_t>(range.End.Offset)) : text.size();
    for (size_t i = from; i < to; i++) {
      // A tab, code 9, counts too.
      if (text[i] < 32) return true;
    }
  }
  return false;
}

bool HasHeadingIn(TDocView& doc, const TCompoundFragment& fragments) {
  for (const TFragment& range : fragments) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TStyle* style = doc.Pars[par]->GetStyle();
      if (style && style->IsHeading()) return true;
    }
  }
  return false;
}

bool SelectionHasHeading(TDocView& doc) {
  return HasHeadingIn(doc, doc.HasSelection() ? doc.Selection : TCompoundFragment(doc.GetParRange(doc.Caret.Par)));
}

// Counts objects in the text and floating ones. Both list and fragments may be null; fragments
// receives only the objects that stand in the text.
int CollectSelectedObjects(TDocView& doc, TList<TShape*>* list, TCompoundFragment* fragments, int kinds) {
  int count = 0;
  const uint32_t wanted =
      (kinds & okPictures ? uint32_t{pfInlineShapes} : 0u) | (kinds & okRules ? uint32_t{pfHorizontalRule} : 0u);
  if (doc.HasSelection()) {
    for (const TFragment& range : doc.Selection) {
      for (int index = range.Start.Par; index <= range.End.Par; index++) {
        TPar& par = *doc.Pars[index];
        par.Normalize();
        if (!par.Has(wanted)) continue;
        TDocPos pos{index, 0};
        for (const TContentItem& item : par.Content) {
          TShape* shape = item.IsTag(tkShape) && PosInFragment(pos, range) ? TShape::FromHandle(item.Value) : nullptr;
          if (shape && kinds & (shape->IsHorizontalRule() ? okRules : okPictures)) {
            count++;
            if (list) list->Add(shape);
            if (fragments) fragments->Gather(MakeCharFragment(index, pos.Offset));
          }
          // Advances over every item, counted or not, so that pos stays the offset of the next
          // one.
          pos.Offset += item.Length();
        }
      }
    }
  }
  if (kinds & okPictures) {
    // These lists count even without selected text. SelectionChanged takes shapes anchored in
    // selected paragraphs out of the first, so that they aren't counted from both.
    for (const TList<TShape*>* shapes : {&doc.SelectedShapes, &doc.ShapesInSelection}) {
      count += shapes->Count();
      if (list) list->AddList(*shapes);
    }
  }
  return count;
}

bool HoldsWholePar(const TDocModel& doc, const TFragment& range, int par) {
  const auto& [start, end] = range;
  if (par < start.Par || par > end.Par || par >= doc.Pars.Count()) return false;
  const TPar& held = *doc.Pars[par];
  // Breaks before the start don't matter: a range that begins behind them can still hold the
  // paragraph.
  if (par == start.Par && !held.OnlyBreaksBefore(start.Offset)) return false;
  if (par < end.Par || end.Offset >= held.Length()) return true;
  const auto isText = [](char16_t c) { return !CodeOrBlankChars.Contains(c); };
  // Short of the mark, a paragraph still counts if the range comes from an earlier one and only
  // blanks or codes follow its end. Within a single paragraph the mark is needed.
  return start.Par < par && end.Offset > 0 && std::ranges::none_of(held.GetText().substr(end.Offset), isText);
}

TList<TShape*> CollectShapesInSelection(TDocView& doc, TCompoundFragment fragments) {
  TList<TShape*> shapes;
  doc.NormalizeSelection(fragments);
  for (const TFragment& range : fragments) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1); par++) {
      if (!HoldsWholePar(doc, range, par)) continue;
      doc.Pars[par]->Normalize();
      shapes.AddList(doc.Pars[par]->AnchoredShapes());
    }
  }
  return shapes;
}

bool IsSingleObjectSelected(const TDocView& doc) {
  return doc.HasSingleSelection() && IsSingleObject(doc, doc.Selection[0]);
}
