// The text round a drop cap.
#pragma once

#include "editing/DocEditing.h"
#include "editing/text/TextBlock.h"

// Makes an existing one as high as its lines are now.
void FitDropCap(TDocEditing& doc, int par);

// Of the first letter of its text; clear without a drop cap.
TCharFormat FormatBesideDropCap(TDocEditing& doc, int par);

// The text beside it looked as given before and has changed: it goes on looking like it, where it did so.
void LetDropCapFollow(TDocEditing& doc, int par, const TCharFormat& before);

// Where the first line begins, the drop cap stands in front: what is to come before the line comes before both.
TDocPos BeforeDropCap(TDocEditing& doc, const TDocPos& pos);

// The first line is selected without its drop cap, which is a letter of the first word all the same.
TFragment WithDropCap(TDocEditing& doc, TFragment range);

void RemoveDropCap(TDocEditing& doc, TField& dropCap);
// In these two paragraphs: those that an edit has displaced.
void RemoveInvalidDropCaps(TDocEditing& doc, int first, int last);

// A replacement that touches a drop cap takes it off, and gives it to the characters that begin the paragraph then.
struct TSavedDropCap {
  int Par = -1;  // none
  int32_t Count = 0;
  TDropCap Record;
  TCharFormat Format;
};
TSavedDropCap SaveDropCapForEdit(TDocEditing& doc, const TDocPos& pos);
void RestoreDropCapAfterEdit(TDocEditing& doc, const TSavedDropCap& saved);

// Text is about to come in front of a drop cap, or into it. Letters join it; words don't, and it is given to the first
// letter of the paragraph then. A picture or break can't: it gets a paragraph of its own, above. All paragraphs above
// look like the text behind the drop cap, where they would have its large letters.
TSavedDropCap KeepDropCapBehind(TDocEditing& doc, const TDocPos& pos, TTextBlock& block);
void BeginWithDropCap(TDocEditing& doc, int par, TSavedDropCap saved);
