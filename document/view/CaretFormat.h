// The look of the caret and of the selection: what toolbars show (TDocView::GetCaretCharFormat), what waits for the
// next character, and what a new format goes to.
#pragma once

#include "document/view/DocView.h"

// Another than its place has, as long as the caret, the selection and the text stay.
void SetCaretCharFormat(TDocView& doc, const TCharFormat& format);

// A format that was chosen for the next character waits as long as the caret stays in its place. One waits at a time:
// that of the document in which the user writes.
void ChooseNextFormat(TDocView& doc, const TCharFormat& format);
bool HasNextFormat(const TDocView& doc);
void DropNextFormat();
void LeaveNextFormat(const TDocView& doc);  // after every move of the caret: it was for another place
// That of text which comes to the caret, or in the place of the selection, and says nothing itself.
TCharFormat GetFormatForText(TDocView& doc);

// What is typed now looks like this: as the user has chosen, or like the text at the caret or the selection.
TCharFormat GetTypedFormat(TDocView& doc);
// And this is the look of text that is put elsewhere.
TCharFormat GetFormatThere(TDocView& doc, const TDocPos& pos);

// The selection stands for the numbers of its paragraphs from now on, until it changes.
void SelectListNumbers(TDocView& doc);
// The selection, or the marks of the paragraphs whose numbers are selected: a number looks like them.
TCompoundFragment GetSelectionToFormat(TDocView& doc);
// What others get from the selection: its words say it, however the marks behind them look.
TCharFormat GetFormatToCopy(TDocView& doc);
// The same with what is hidden under its collapsed headings, or the caret's place. The line of one heading stands for
// itself: its chapter would change unseen.
TCompoundFragment GetTextToFormat(TDocView& doc);
