// The looks of paragraphs that lose their beginning, and how sections begin that lose theirs: what follows takes the
// place of the text before them, and they are parted from it again.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "editing/DocEditing.h"

struct TParLook {
  TParLook(TDocEditing& doc, int par);
  void GiveTo(TDocEditing& doc, int par) const;

  TParFormat Par;
  TCharFormat Mark;
};

// With that of its text from an offset on, which is followed by nothing else.
struct TWholeLook : TParLook {
  TWholeLook(TDocEditing& doc, int par, int32_t from = 0);
  void GiveTo(TDocEditing& doc, int par) const;

  std::vector<std::pair<int32_t, TCharFormat>> Text;  // from so many characters before the end on
};

// For a deletion that is about to join what stands behind a position to an earlier paragraph, whose look it takes.
void RememberLook(TDocEditing& doc, const TDocPos& pos);
// Of the paragraph that the last step joined to the text before the caret, while the caret is still there.
std::optional<TWholeLook> FindLookOfJoinedPar(const TDocEditing& doc);

// The same where nothing but the mark between a heading and its text goes: who types it again has both back.
void RememberParBehindMark(TDocEditing& doc, int par);
std::optional<TWholeLook> FindParBehindMark(const TDocEditing& doc);

// For a deletion that is about to take the last paragraphs away whole.
void RememberLastPars(TDocEditing& doc, int first);
// Text that is then typed where the caret was left begins a paragraph like the first of them, and is no end of the one
// before. It is a heading or an item only behind another.
void BringLastParBack(TDocEditing& doc);

// For a deletion that is about to take paragraphs away whole, in front of rows that stay.
void RememberParsAboveRows(TDocEditing& doc, int first);
// The caret still stands where they were. That is in a cell now, but the user hasn't put it there.
bool IsLeftAboveRows(const TDocEditing& doc);
// What is pasted gets an empty line there, like the first of them.
void BringParAboveRowsBack(TDocEditing& doc);

// For an item in front of a section break whose text is gone: no number stays behind. It comes back with the text that
// is put there next.
void DropEmptiedItem(TDocEditing& doc, int par);
void BringItemBack(TDocEditing& doc);

struct TSectionBeginning {
  explicit TSectionBeginning(const TSectionSettings& section)
      : TitlePage(section.PageSetup.TitlePage), PageNumberStart(section.PageNumberStart) {}
  void GiveTo(TDocEditing& doc, TSection& section) const;

  int32_t TitlePage, PageNumberStart;
};

// For a deletion that is about to join the section to an earlier one, as which it will begin.
void RememberBeginning(TDocEditing& doc, const TSection& section);
// Of the section that the last step joined to the text before the caret, while the caret is still there.
std::optional<TSectionBeginning> FindBeginningOfJoinedSection(const TDocEditing& doc);
