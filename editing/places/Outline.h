// The headings of a document as an outline, and what can be done to them. Which of them are folded and selected is
// kept by their paragraphs, so it lasts through edits.
#pragma once

#include <string>
#include <vector>

#include "document/model/Fragments.h"

class TDocEditing;
struct TParBlock;

struct THeading {
  int Par, Level;  // levels count from 0
  std::u16string Text;
  bool operator==(const THeading&) const = default;
};
std::vector<THeading> ListHeadings(TDocEditing& doc);

// Text that begins or ends among the cells of a table can't go elsewhere as a chapter.
bool PartsTable(TDocEditing& doc, const TParBlock& pars);

// For the moment only: the headings must be those that the document has now. Indexes are theirs.
class TOutline {
 public:
  TOutline(TDocEditing& doc, const std::vector<THeading>& headings, int deepestLevel)
      : doc_(doc), headings_(headings), deepest_(deepestLevel) {}

  bool IsFolded(int index) const;
  bool IsSelected(int index) const;
  void SetFolded(int index, bool value);
  void SetSelected(int index, bool value);
  void SelectOnly(int index);  // -1: none
  void UnfoldEmpty();          // those without headings below them: nobody has hidden the ones that will come
  bool HasChildren(int index) const;
  std::vector<int> GetRows() const;                  // those that show
  std::vector<int> GetChosen() const;                // the selected ones, with what is folded under them
  int FindCurrent() const;                           // the row that stands for the caret's place; -1 without headings
  TCompoundFragment GetRanges(bool withBody) const;  // of the chosen ones

  // --- Each is one step of the history
  std::pair<int, int> GetShiftLimits() const;  // how many levels the chosen ones can go up (negative) and down
  void Shift(int levels, bool dragged = false);
  void ConvertToBody();
  void Delete(bool withBody);
  void MoveBefore(int index);  // -1: to the end. Says so when it can't.

  // Within an action: whole chapters, whatever is chosen. Says in which order the headings are then.
  std::vector<int> MoveChapters(std::vector<TParBlock> blocks, int index);

 private:
  const THeading& At(int index) const { return headings_[static_cast<size_t>(index)]; }
  int Count() const { return static_cast<int>(headings_.size()); }
  struct TSight;
  int GetBranchEnd(int index) const;  // the next heading that is not below it
  int GetBodyEnd(int index) const;    // its last paragraph
  int GetChaptersEnd() const;         // that of the last one in the text
  struct TNewOrder {
    std::vector<int> Headings;
    ptrdiff_t First, Behind;  // where those stand that move, and the next one
  };
  TNewOrder FindOrder(const std::vector<TParBlock>& blocks, int index) const;
  // The lines above chapters are put aside.
  void DeleteChosen(bool withBody, const std::vector<int>& order) const;
  std::vector<int> MoveWithoutLines(std::vector<TParBlock> blocks, int index);
  void MoveOneByOne(const std::vector<TParBlock>& blocks, int target);

  TDocEditing& doc_;
  const std::vector<THeading>& headings_;
  const int deepest_;
};
