// Whole paragraphs change their order, or become one or several; and text changes its case. Call them inside an action:
//
//   doc.Do.Run(daSortParagraphs, [&] { SortParagraphs(doc, 3, 9, false); });
#pragma once

class TCompoundFragment;
class TDocEditing;

// The texts are joined by blanks. Empty paragraphs separate groups, and stay.
void JoinParagraphs(TDocEditing& doc, int first, int last);
void SplitParagraphs(TDocEditing& doc, int first, int last);                  // one for each line
void SortParagraphs(TDocEditing& doc, int first, int last, bool descending);  // not in tables
// Over the one before or behind; rows of a table move within it.
void MoveParagraphs(TDocEditing& doc, int first, int last, bool up);

enum TLetterCase : int { lcUpper = 1, lcLower, lcInverted, lcSentences, lcWords };
void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase);
