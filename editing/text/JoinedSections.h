// What becomes of sections when text goes that ends them: the last of them remains, and takes in what is left of the
// others, with its pages. Where those lie otherwise than the text in front, that keeps its own, and the rest takes
// them.
#pragma once

#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "document/model/Sections.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/PictureRoom.h"

// What is selected up to the end of a section, by keys say, is text: that end stays, and the pages in front of it. It
// goes, or comes along, only with the whole section, with text on both sides of it, or alone. Where several sections
// are deleted, what is left in front keeps an end too.
enum class TRangeUse : uint8_t { Selected, Copied, Deleted };
TFragment WithoutSectionEnd(TDocEditing& doc, TFragment range, TRangeUse use);

// Who selects a section up to the end of its last line has all of it, with its pages.
TFragment WithEndOfWholeSection(TDocEditing& doc, TFragment range);

// The section is a guest that goes on alone, or text that others have parted, and another part of it lies outside of
// the range. So it is no whole one.
bool IsPartOfText(TDocEditing& doc, const TSection& section, const TFragment& range);

// The two are one text, into which only sheets with other pages have come.
bool AreOneText(TDocEditing& doc, const TSection& section, const TSection& other);

// The section begins only because sheets with other pages stand in front of it, which belong to chapters of the text:
// where that stood before them. Null: it begins for itself.
const TSection* FindTextBeforeSheet(TDocEditing& doc, const TSection& section);

// What is copied from here on is all of the section. Where each chapter is one, the line above it stays when it is
// taken out; one above several is the title of their text.
TDocPos GetStartOfWhole(TDocEditing& doc, const TSection& section);

// On the last paragraph of a section that ends there only because other pages have come into its text, or were copied
// with it into the clip notes; on an empty one that was added for what came, behind a table or in the place of a page
// break; and on the first one of text that came with such pages behind it. They join the flags of TParFlag.
enum TSectionEndFlag : uint32_t { pfEndsForOthers = 0x10000, pfAddedForOthers = 0x20000, pfCameWithOthers = 0x2 };

// When they have gone, the text is one section again. Made before they go: sections that came with pages like those of
// the text are still there.
class TTextAroundOthers {
 public:
  explicit TTextAroundOthers(TDocEditing& doc);
  void Join() const;

 private:
  TDocEditing& doc_;
  std::set<std::pair<const TSection*, const TSection*>> alike_;  // one that ends for the next, which looks like it
};

// How a section begins. The top of the text does so like the next section of its kind that begins a page: of chapters
// of its level, on pages that lie as it does; else like the first one. Without any, all is text on the same pages.
TBreakKind FindSectionBeginning(const TDocModel& doc, const TSection& section);

// Whether no other section begins with a number of its own. Pages that are counted in another way, such as "iv" in
// front of the text, are no others.
bool BeginsNumbersAlone(const TDocModel& doc, const TSection& section);

// The text from a paragraph on is about to go. The last sections, whose breaks stand in front of them, go along; behind
// columns the break stays.
void LeaveLastSections(TDocEditing& doc, int par);

// Whether the last section is a mere empty line: somebody may write on there. And that goes, with its page.
bool EndsWithEmptySection(TDocEditing& doc);
void DeleteEmptyLastSection(TDocEditing& doc);

// Whether these are the last paragraphs of a section that others begin. When they go, its end stays on an empty line:
// somebody may write on there.
bool EmptiesSectionEnd(TDocEditing& doc, const TFragment& range);
std::vector<const TSection*> FindEmptiedSections(TDocEditing& doc, const TCompoundFragment& ranges);  // so
// That line goes, too, when they come elsewhere.
void DeleteEmptiedSectionEnd(TDocEditing& doc, int par);

// What a deletion has taken across the end of a section, to be known again when it comes back.
struct TTextAcrossSections {
  size_t Letters;
  bool TurnsBehind;  // what stood behind it has taken the pages in front
};
size_t HashLetters(TDocEditing& doc, const TFragment& range);  // with those of the header and footer above it

// A line is deleted whose text went a moment ago: its section goes as if it still held that.
constexpr TDeleteFlag dfEmptied = TDeleteFlag{0x80000};

class TJoinedSections {
 public:
  TJoinedSections(TDocEditing& doc, const TFragment& range, TDeleteFlags flags);  // before the text goes
  // When it has gone. Says how many paragraphs have come in front of what stood behind it.
  int Join();

 private:
  void BeginLikeFirst();
  void BeginBehind(int par);
  void GiveHeaders();

  TDocEditing& doc_;
  std::vector<TSection*> going_;
  TSection* remaining_ = nullptr;
  bool becomesFirst_ = false;  // nothing is left of its own text, or that lies otherwise than the text in front
  std::optional<std::pair<int, TBreakKind>> beginsPage_;  // behind this paragraph, as the text that goes did
  TSectionSettings settings_;
  TShownHeaders behind_;  // of the sections that follow, when those of the remaining one go
  TPictureColumns pictures_;
  std::optional<TAnnexWithoutHost> annex_;
  std::optional<TTextAroundOthers> around_;
};
