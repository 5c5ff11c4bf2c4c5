// How a text numbers its items: where each stands among chapters, tables and other text, and which numbers run on or
// begin anew there. What has come, and is still to find its list, is told apart from what was there.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "editing/DocEditing.h"
#include "editing/formatting/FormerHabits.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/PastedLists.h"

constexpr int32_t HalfStep = 180;  // less than that, items begin at the same edge

TFragment GetArea(TDocEditing& doc);  // the main text, or the one that is edited beside it

// The items that came to a place, or to several.
struct TComers {
  struct TOrigin {
    TAutoList* Left = nullptr;  // the list of this document from which they were moved or copied
    int Place = 0;              // the same for all that came at once
  };
  std::map<const TAutoList*, TOrigin> Lists;  // that they came with
  std::map<int, int> Texts;                   // that came: where each begins, and its paragraphs
  std::set<const TAutoList*> Kept;            // lists that count for themselves
  bool Moved = false, ReplacedAll = false;
  std::optional<TParBlock> Passing{};  // they stayed, and these moved past them
  const TPar* Row = nullptr;           // the heading with which those of its level go on

  bool IsPassing(int par) const { return Passing && par >= Passing->First && par <= Passing->Last; }

  void Add(const TDocModel& doc, const TPastedLists& came, int place) {
    if (came.Count > 0) Texts[came.First] = came.Count;
    Kept.insert(came.Kept.begin(), came.Kept.end());
    ReplacedAll |= came.ReplacedAll;
    for (const TAutoList* list : came.Lists) Lists[list] = {FindList(doc, static_cast<uint32_t>(list->Id)), place};
  }
};

// Each kind of item counts for itself.
enum TStrand : uint8_t { snHeadings, snWords, snNumbers, snBullets, StrandCount };

// What a reader has in mind of the items above: "2." and, below it, "b)".
struct TRow : TPlaceInList {
  int Last = -1;                    // its last item
  const TAutoList* Came = nullptr;  // the list with which that came; null when it was there
  int CameLevel = 0;
};

// What parts two items, the outermost first: headings by their levels, where they begin another text (1, 3 …) before
// those within one (2, 4 …); cells, and other text. Only exercises ask whether a text may be a title.
enum TParting : int { paCell = 2 * BodyText, paTitle, paText, paNothing, paUnknown };

class TItemHabits {
 public:
  TItemHabits(TDocEditing& doc, const TComers& comers, const TFragment& story);
  const TAutoList* CameWith(int par) const { return came_[Index(par)]; }  // null for what was there
  TCountingHabits GetCounting() const;

  static int OutlineOf(const TPar& heading);
  static int32_t EdgeOf(const TPar& par);  // where it begins on the line
  // What the numbers of a level say beside themselves. "Article 1." and "Article 1 –" are of one kind, and the "1." of
  // articles and that of the examples below them are two.
  std::u16string LookOf(const TAutoList& list, int level, TStrand strand) const;
  bool LookAlike(const TAutoList& list, int level, const TAutoList& other, int otherLevel) const;
  // Notes further in, pictures and captions belong to the item above them.
  static bool PartsItems(const TDocModel& doc, int index);

 protected:
  struct TSpot {               // how far the text has come at a paragraph
    int Column = 0, Cell = 0;  // of tables; 0 outside
    int Heading = -1;          // the last paragraph of that kind
    int Chapter = 0;           // in chapters_
    int Front = 0;             // that into which a text came
    int Piece = 0;             // of what came, the last that has begun
    int Titles = 0;            // headings without numbers
    int Exercises = 0, Texts = 0, NewTexts = 0;
    int TextTitles = 0;                        // texts that are no sentences
    bool TextCame = false, TitleCame = false;  // in front of it
  };
  struct TKind {
    TStrand Strand = StrandCount;  // of items
    bool IsHeading = false, IsExercise = false, PartsItems = false, IsTitle = false;
  };
  using TLevelOfList = std::pair<const TAutoList*, int>;

  size_t Index(int par) const { return static_cast<size_t>(par - first_); }
  const TSpot& At(int par) const { return spots_[Index(par)]; }
  TStrand Strand(int par) const { return kinds_[Index(par)].Strand; }
  std::u16string LookAt(int item) const {
    return LookOf(*doc_.Pars[item]->GetList(), LevelOf(*doc_.Pars[item]), Strand(item));
  }
  int PartedBy(int par, int other) const;
  bool InOtherChapter(int par, int other) const { return PartedBy(par, other) <= paCell; }
  bool RunsPast(const TRow& row, int parting) const;
  // What others of its look do, which were here.
  bool OthersRunPast(const TRow& row, int parting) const;
  bool OthersBeginAnew(const TRow& row, int parting) const;
  // Whether numbers of its look go on behind a step of another list, as examples do that count through several entries.
  bool RunsPastStep(const TAutoList& list, int level, int step) const;
  // Whether an item with words stands between two others that begins such ones anew, as a decision does its articles.
  bool IsPartedByStep(int par, int other) const;
  // The innermost parting behind which such items begin, or -1. For what text does, the chapter of a paragraph decides
  // before the others do.
  int BeginsBehind(const std::u16string& look, int par) const;
  bool NoneBeginsAnew(const std::u16string& look) const;
  // Whether the definition says that an item like those of a row goes on with it wherever it comes: that decides while
  // no other chapter shows a habit.
  bool RunsThroughText(const TRow& row, int par) const;
  // Whether steps do so behind mere text, though that may interrupt some lists.
  bool MostlyBeginBehindText(const std::u16string& look, int par) const;
  bool HasItems(const TAutoList* list, int level = TAutoList::LevelCount) const;
  bool HasParts(const TAutoList* list, int level) const;
  int HeadingThatCame(int par) const { return HeadingBetween(At(par).Front, At(par).Chapter, par); }
  bool HeadingCame(int par) const { return HeadingThatCame(par) != paNothing; }
  bool LeftNone(int par) const;
  // Whether there are chapters further out than what came with it: its list may have begun with another one. Below mere
  // text it did not where such lists have no text between their items: procedures begin behind their text.
  bool MayHaveLeftChapter(int par) const;
  bool CameWhole(int par) const;
  bool IsFromMiddle(int par) const;
  // Whether it came with a text that has such items in several chapters, such as an offer: nobody counts them with
  // those of the next one.
  bool CountsApart(int par) const { return apart_.contains(CameWith(par)); }

  TDocEditing& doc_;
  const TComers& comers_;
  const int first_, last_;
  std::vector<TSpot> spots_;
  struct TChapter {
    std::array<int, BodyText + 1> Counts{}, Texts{};  // for headings of every level and for text
  };
  std::vector<TChapter> chapters_;  // behind each heading
  std::map<int, int> textsBeside_;  // by heading
  std::vector<const TAutoList*> came_;
  std::vector<int> levels_;  // as they came
  std::vector<TKind> kinds_;
  std::map<const TAutoList*, int> items_;                       // how many each list has
  std::map<const TAutoList*, std::vector<TAutoList*>> before_;  // that came from the same list of another document
  std::set<const TAutoList*> guests_;                           // of these, those that ran on there
  std::vector<bool> isNew_;                                     // text, too
  std::map<TLevelOfList, char16_t> steps_;  // where lists of one look stand below each other: the outermost is 0
  std::set<TLevelOfList> used_;             // that have items
  std::set<TLevelOfList> tight_;            // where no text stands between some items
  std::set<const TAutoList*> cameWithParts_;
  // What the document does elsewhere. Partings are the outermost that a list runs past, and the innermost behind which
  // the next one with such numbers begins.
  std::map<TLevelOfList, int> runsPast_;
  TCountingHabits seen_;
  // How often a list begins there, less how often one goes on: below each heading, and in all.
  std::map<std::pair<int, std::u16string>, int> behindText_;
  // Chapters, also among what came; others run through the document. And steps, behind one that stood alone.
  std::set<std::u16string> anewBehindTitles_, anewBehindText_;
  std::set<TLevelOfList> throughExercises_;
  std::set<std::pair<std::u16string, std::u16string>> pastSteps_;   // looks of numbers, and of steps that part them
  std::set<std::pair<std::u16string, std::u16string>> belowSteps_;  // the same where they begin anew
  std::set<std::pair<std::u16string, std::u16string>> touching_;    // looks of steps and their parts
  // And what came.
  int exercisesRunPast_ = paUnknown;  // here or there
  std::set<std::u16string> comersBeginAnew_;
  std::set<const TAutoList*> apart_;

 private:
  static constexpr int Everywhere = -2;  // in the place of a heading

  void FindComers();
  void JoinWords();
  void TellListsApart();
  char16_t StepOf(const TAutoList& list, int level) const;
  void FindSpots(bool withComers);
  void LearnHabits(bool ofComers);
  void LearnPast(const TRow& row, int parting);
  void LearnBehindText(const std::u16string& look, int heading, bool begins);
  void LearnFromOthers();
  bool LostItsHeading(const TAutoList& list) const;
  void LearnPastSteps(int par);  // that came between an item and the one before it
  void LearnFromLeft();
  void FindTextsApart();
  bool HasOuterHeading(int par, int parting) const;
  std::optional<int> FindBehindText(const std::u16string& look, int heading) const;
  int HeadingBetween(int chapter, int other, int item) const;
};
