// The lists near a place: new items may go on with one of them.
#pragma once

#include <functional>
#include <map>
#include <memory>

#include "editing/DocEditing.h"

// Whether a paragraph is text that ends with a colon: numbers below it belong to no list above.
bool IntroducesList(const TDocModel& doc, int par);

// Where a cell has a list for itself, such as the tasks of a day, so have others: these paragraphs don't count with it.
bool IsListOfOtherCell(TDocEditing& doc, const TAutoList& list, int firstPar, int lastPar);

// The next step above a paragraph, or below it, when nothing but parts of steps stands between: pictures with their
// captions, tables, bullets, notes that are indented like the step, and blank lines round them. -1 for none.
int FindStepBeyondParts(const TDocEditing& doc, int place, int direction);

std::unique_ptr<TAutoList> FirstLevelOf(const TAutoList& list);

// The lists of a story that look like a definition. Text can continue one that is about as near as the paragraphs of
// the list are to each other, or only parted from it by what belongs to its last step; in headers, and for bullets,
// any.
class TEqualLists {
 public:
  using TSkip = std::function<bool(const TAutoList&)>;
  enum TCompare { AllLevels, FirstLevel };
  TEqualLists(TDocEditing& doc, const TAutoList& definition, const TFragment& story, const TSkip& skip = nullptr,
              TCompare compare = AllLevels);

  const TAutoList& Definition;
  // When given, a list that has stayed in one chapter isn't continued in another.
  const std::vector<int>* Headings = nullptr;

  void Add(TAutoList& list, int par);

  // The one that the ranges touch, the first one before their end, or else behind them; null for none. Numbers further
  // down belong to other steps: they don't change for a step that is added above, unless it touches them.
  TAutoList* FindNear(const TCompoundFragment& ranges) const;

  // The one that counts the headings above this one, however long their chapters are.
  TAutoList* FindOfHeadingsAbove(int par) const;

 private:
  struct TPlaces {
    std::vector<int> Pars;
    int Gaps = 0, GapSum = 0;
    void CountGap(int distance, int by);
  };
  int Distance(int first, int second) const;  // in paragraphs; sub-items belong to the item above them
  bool Adjoin(int par, int next) const;
  bool HoldHeading(std::pair<int, int> pars) const;
  bool IsParted(const TPlaces& places, int par, int place) const;
  bool CountsRowsOfOtherTable(const TPlaces& places, int place) const;
  int Reach(const TPlaces& places) const;

  TDocEditing& doc_;
  const bool anyDistance_;
  std::vector<int> subItemsBefore_;  // by paragraph
  std::map<int, TAutoList*> listAt_;
  std::map<const TAutoList*, TPlaces> places_;
  int farthest_ = 0;
};

// The list that items of a definition go on with when it is given to these ranges; null for none.
TAutoList* FindNeighbourList(TDocEditing& doc, const TAutoList& definition, TCompoundFragment ranges);

// Whether a list counts headings only and the paragraph isn't one, or the other way round: numbered steps don't go on
// with the number of the title above them.
TEqualLists::TSkip CountsOthers(const TDocEditing& doc, int par);

// The items that paragraphs touch, or from which only parts of steps part them. Above the sub-items there stand the
// items to which these belong.
std::vector<int> FindTouchedItems(TDocEditing& doc, const std::vector<int>& pars);

// The list of the first of them whose first level looks the same, wherever on the line; null for none.
TAutoList* FindTouchedList(TDocEditing& doc, const TAutoList& list, const std::vector<int>& pars,
                           const TEqualLists::TSkip& skip);
