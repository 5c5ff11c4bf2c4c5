// What is selected, and which ranges a command is about: commands ask before they apply.
#pragma once

#include "document/view/DocView.h"

// --- The ranges that commands work on. While a header or footer is edited, its range stands for the story.
int GetFirstSelectedPar(const TDocView& doc);
TCompoundFragment NewSelectionFragment(const TDocView& doc);  // the selection, or the caret's paragraph
TFragment GetCaretStoryRange(TDocView& doc);
TFragment GetNavigationRange(TDocView& doc);  // what shows of it
TFragment GetTextAndNotesRange(TDocView& doc);
TCompoundFragment GetAllStoriesFragments(TDocView& doc);
bool IsParDimmed(const TDocView& doc, int par);  // by the editing of a header, or of the text

// --- The shape of the selection
bool IsSingleRangeSelection(TDocView& doc);
bool IsParInSelection(const TDocView& doc, int par);
int GetSelectionStory(const TDocView& doc);  // 255: several
bool IsWholeWordRange(const TDocView& doc, const TFragment& range);
bool AreWholeWords(const TDocView& doc, const TCompoundFragment& fragments);

// For whole lines that were just selected. The mark of their section or cell is left out, but they end there.
void NoteWholePars(TDocView& doc);
// Adds that mark of a section to the selected ranges: what stands beside the line is meant, too.
void AddMarkOfLines(const TDocView& doc, TCompoundFragment& selected);

// --- What it holds
bool IsSingleObject(const TDocView& doc, const TFragment& range);
bool IsSingleObjectSelected(const TDocView& doc);
enum TObjectKind : uint8_t { okPictures = 1, okRules = 2 };  // the rules are horizontal ones
// Kinds are TObjectKind. Lists and fragments are filled when given.
int CollectSelectedObjects(TDocView& doc, TList<TShape*>* list, TCompoundFragment* fragments, int kinds);
// What stands beside a paragraph is selected, goes and is copied with it when the range holds all its text, and its
// mark or text in front of it.
bool HoldsWholePar(const TDocModel& doc, const TFragment& range, int par);
TList<TShape*> CollectShapesInSelection(TDocView& doc, TCompoundFragment fragments);
bool HasControlChars(const TDocView& doc, const TFragment& range);
bool HasHeadingIn(TDocView& doc, const TCompoundFragment& fragments);
bool SelectionHasHeading(TDocView& doc);
bool TouchesMarkRange(TDocView& doc, const TFragment& range, bool strict);

// --- In tables
bool IsSelectionInOneTable(TDocView& doc);
bool IsSelectionInTables(TDocView& doc);  // each range in one
bool IsCellBlockSelection(TDocView& doc, const TCompoundFragment& fragments);
bool IsRowEndOnlySelection(TDocView& doc);
bool IsAtRowEndOnly(TDocView& doc);
bool CrossesTableRows(TDocView& doc, const TFragment& range);

// --- In notes
TList<TField*> CollectNoteMarks(TDocView& doc, TStory story);
bool SelectionInNotes(const TDocView& doc);
bool IsAtNoteEnd(TDocView& doc, const TDocPos& pos);
bool RangeHasNoteEndMark(TDocView& doc, const TFragment& range);
bool SelectionHasNoteEndMark(TDocView& doc);
bool SpansTwoNotes(TDocView& doc, const TFragment& range);
bool SelectionSpansTwoNotes(TDocView& doc);
