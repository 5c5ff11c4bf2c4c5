// Chapters that begin a page go on doing so, and no others, whatever is moved or deleted on the map.
#pragma once

#include <map>
#include <vector>

#include "document/model/Sections.h"
#include "editing/places/Outline.h"

class TDocModel;
class TSection;

// Because somebody wanted so.
bool BeginsPage(const TDocEditing& doc, int par);
int CountBreaksBefore(const TDocEditing& doc, int par);  // more than one leave empty pages
bool BeginsText(const TDocEditing& doc, int par);        // but for empty lines

// Only a title, or the like, stands above this chapter on the pages of its section: whatever chapter comes there stands
// below it.
bool StandsBelowTitle(TDocEditing& doc, int par);

// Whether the first of the headings begins a page because somebody wanted so, and not all others of its level do: what
// ends there is a cover or a table of contents, whatever chapter follows it.
bool FollowCover(TDocEditing& doc, const std::vector<THeading>& headings);

// Whether chapters are sections here, or parts that begin with one: what comes in front of this chapter, with which a
// section begins, becomes one too. Behind a cover, or at the top of the text, a section may just hold all of them.
bool BeginsSectionAsChapter(TDocEditing& doc, int par);
// Of that level. The pages of a section with several are not for one of them alone: another one may go on there.
int CountChapters(const TDocEditing& doc, const TSection& section, int32_t level);
// BodyText: these paragraphs hold no heading.
int GetHighestLevel(const TDocModel& text, int first, int last);
int GetHighestLevel(const TDocModel& text, const TSection& section);

// One of several, which begins a page and holds nothing but empty lines.
bool IsEmptySection(TDocEditing& doc, const TSection& section);
// It has other pages or headers than the one in front: somebody wants it for what will come.
bool IsPrepared(TDocEditing& doc, const TSection& section);

// The section with which the chapter round a paragraph begins. Its last part may have columns, which are not for
// another chapter of that level that comes behind it.
const TSection& FindChapterBeginning(TDocModel& doc, int par, int32_t level);

// Text of whole chapters, without the page break that the next one begins with. Who begins a page takes one along.
TFragment WithoutBreakBehind(const TDocEditing& doc, TFragment chapters);

// How a chapter begins because somebody wanted so.
struct TBeginning {
  int Breaks = 0;
  bool Section = false;  // of pages like those in front
  bool IsKnown = true;
  bool WithParts = false;        // for pages that are also those of the chapters under it
  TBreakKind Side = sbNextPage;  // or on an odd or even page
  int Level = BodyText;
  bool Began = false;  // a page, whoever wanted so
};

// The same, on headings among which one was moved: behind pages unlike theirs it doesn't show. They join the flags of
// TParFlag.
enum TBeginningFlag : uint32_t {
  pfBeginningKnown = 0x40000,
  pfBeganPage = 0x80000,
  pfBeganSection = 0x100000,
  pfBeginning = 0x1C0000
};

class TChapterPages {
 public:
  // behind: the paragraph behind the last chapter, with which an annex may begin.
  TChapterPages(TDocEditing& doc, const std::vector<THeading>& headings, int behind);
  int GetBreaks(int heading) const { return heading < ssize(beginnings_) ? At(heading).Breaks : 0; }
  // For one that ran on behind another, from which it is parted, or began a page with its section, where another stands
  // now.
  void BeginLikeMost(int heading, bool isParted);
  // Whatever stands in front of it.
  void SetBreaks(int heading, int breaks) { known_[heading] = breaks; }
  // order: the headings that the document has now, by their old indexes. withSections: else those are as they must be.
  void Keep(const std::vector<int>& order, bool withSections = true) const;

 private:
  void BeginLikeOthers(const std::vector<THeading>& headings);
  void KeepSides(const std::vector<int>& order) const;
  TBeginning& At(int heading) { return beginnings_[static_cast<size_t>(heading)]; }
  const TBeginning& At(int heading) const { return beginnings_[static_cast<size_t>(heading)]; }

  TDocEditing& doc_;
  std::vector<TBeginning> beginnings_;  // of each chapter, and of what would stand behind them
  int breaksOfCover_ = 0;               // in front of the first one, which are not its own
  int first_ = -1;                      // with which the text begins, perhaps below its title
  bool isBelowTitle_ = false;
  bool inFormat_ = false;  // of the headings, as other programs write breaks between chapters: no others are here
  const int emptyLines_;
  std::map<int, int> known_;  // see SetBreaks
  int parsBehind_ = -1, breaksBehind_ = 0;
};

// Whole chapters are about to go elsewhere. The one behind them goes on beginning a page, but not the text with one;
// and of the breaks on both sides of them no empty page is left.
class TChapterBehind {
 public:
  TChapterBehind(TDocEditing& doc, const TFragment& going);
  void Begin() const;

 private:
  TDocEditing& doc_;
  size_t count_ = 0;          // of chapters from there on
  int least_ = 0, most_ = 0;  // breaks in front of it
};

// Chapters are about to come into the text, perhaps in the place of others. Where most of their level begin pages, not
// counting the first one, they do so, too, and so does the one behind them with which the text began.
class TChaptersAround {
 public:
  TChaptersAround(TDocEditing& doc, const TFragment& place, int level);
  // When they have come; their breaks are selected with them. Those that stood on one page of this text go on doing so.
  void BeginPages(bool areFromHere) const;

 private:
  void SetBreaks(int par, int wanted) const;

  TDocEditing& doc_;
  const int level_;
  size_t before_ = 0, behind_ = 0;  // chapters of all levels
  int breaksBehind_ = 1;
  bool beginPages_ = false, inFormat_ = false;
  bool isBelowTitle_ = false;  // they come in front of the first one, which begins no page
  bool runsOn_ = false;        // the next chapter behind: in a section of its own, but on the same page
  bool partsText_ = false;     // of a chapter: the rest of it goes on behind them
};
