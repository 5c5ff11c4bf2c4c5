#include "editing/formatting/PastedLists.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <ranges>
#include <set>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "editing/formatting/ItemHabits.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/MixedTexts.h"
#include "editing/formatting/NearLists.h"
#include "editing/formatting/NeighbourHeadings.h"
#include "editing/formatting/RowNumbers.h"
#include "editing/undo/ParFormatStep.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Text.h"

namespace {

bool AreSetAlike(TPar& line, TPar& other) {
  const TCharFormat letters = line.GetPlainFormat(line.Length() / 2), others = other.GetPlainFormat(other.Length() / 2);
  return line.GetStyle() == other.GetStyle() && line.Format[ppAlignment] == other.Format[ppAlignment] &&
         letters[cpBold] == others[cpBold] && letters[cpUnderline] == others[cpUnderline];
}

// Whether a line looks otherwise than text does, of which an item is a part.
bool StandsOut(TPar& line, TPar& item) {
  const TCharFormat letters = line.GetPlainFormat(line.Length() / 2);
  const TStyle* style = line.GetStyle();
  return letters[cpBold] || letters[cpUnderline] || line.Format[ppAlignment] == paCenter ||
         (style && style->Id != siNormal && style != item.GetStyle());
}

class TReader : public TItemHabits {
 public:
  using TItemHabits::TItemHabits;
  TPlaceInList Find(int par);
  void Read(int par);

 private:
  using TRows = std::vector<TRow>;

  TRows& RowsOf(int par, TStrand strand) { return rows_[std::pair(strand <= snWords ? 0 : At(par).Column, strand)]; }
  bool MayBeOneOf(const TRow& row, int par) const;
  bool IsBelowHeading(int par, int other) const;
  bool IsPart(const TRow& row, int par) const;
  const TRow* OuterItem(int par) const;
  bool SinksAlone(int par, const TPlaceInList& place, const TRow& step) const;
  bool SinksAlone(int par, const TRow& row);
  bool HasGivenWay(const TRow& row, int par) const;
  bool BeginsRowBelow(int par);
  bool BeginAnew(const TRow& row, int par) const;
  bool BeganAnew(const TRow& row, int par) const;
  bool BeganBelowWords(const TRow& row, int par) const;
  bool RanOnThere(const TRow& row, int par) const;
  bool BeginsHere(const TRow& row, int par);
  bool IsBehindNewSteps(const TRow& row, int par);
  bool AreCollected(const TRow& row, int par) const;
  bool HasEnded(const TRow& row, int par) const;
  bool CameAlong(const TRow& row, int par) const;
  bool CameTogether(const TRow& row, int par) const;
  const TRow* FindRow(int par);
  const TRow* FindContinued(int par);
  const TRow* FindParent(int par);
  TPlaceInList FindBelowItem(const TRow* outer, int par) const;
  TPlaceInList FindBelowChapter(int par) const;
  TPlaceInList FindBelowUnseen(int par) const;
  bool IsWithin(const TRow& row, int par) const;
  bool KeepsItsNumber(int par, const TPlaceInList& place) const;
  TPlaceInList FindAsPart(int par);
  TPlaceInList FindBelow(int par);
  TPlaceInList Begin(int par);
  TPlaceInList FindUnusedList(int par);
  void SetStart(const TPlaceInList& place, int32_t number);
  bool IsNextTo(int par, const TAutoList& left);
  bool CameWithTable(int par) const;
  bool EndsBefore(int par, int below);
  bool IsRightAbove(int par, const TAutoList& list) const;
  bool GoesOnBelow(int par, TAutoList& left) const;

  std::map<std::pair<int, TStrand>, TRows> rows_;  // of each column, the inner ones last
  std::map<TLevelOfList, TRow> went_;              // where the items of a list that came did
  std::set<TLevelOfList> read_;                    // whose items were met
};

// Of headings: the higher one has the lower rank.
std::pair<int, int> RankOf(const TPar& heading) { return {TItemHabits::OutlineOf(heading), LevelOf(heading)}; }

// Whether a list came from its first item on, with text in front of it, which may be the title of a part; but not into
// the middle of another.
bool TReader::IsPart(const TRow& row, int par) const {
  const TAutoList* own = CameWith(par);
  const auto went = went_.lower_bound({own, 0});
  const bool isFirst = went == went_.end() || went->first.first != own;
  const bool isWhole = comers_.Moved ? LeftNone(par) : !IsFromMiddle(par);
  return isFirst && isWhole && At(par).TextCame && doc_.CollectListParagraphs(*row.List, par, last_).empty();
}

// The item of an outer level of its own list below which one came.
const TRow* TReader::OuterItem(int par) const {
  const auto next = went_.lower_bound({CameWith(par), LevelOf(*doc_.Pars[par])});
  if (next == went_.begin() || std::prev(next)->first.first != CameWith(par)) return nullptr;
  return &std::prev(next)->second;
}

// Whether an item that stands as far left as a step, or further, would go down to a place below it without its own
// parts, or where none has been yet.
bool TReader::SinksAlone(int par, const TPlaceInList& place, const TRow& step) const {
  const TAutoList* own = CameWith(par);
  const bool isAlone = cameWithParts_.contains(own) || !used_.contains({place.List, place.Level});
  return levels_[Index(par)] == 0 && isAlone && Strand(par) >= snNumbers && Strand(step.Last) >= snNumbers &&
         EdgeOf(*doc_.Pars[par]) <= EdgeOf(*doc_.Pars[step.Last]) + HalfStep &&
         !LookAlike(*own, 1, *place.List, place.Level + 1);
}

// The same for a row of parts, which may have a list of their own.
bool TReader::SinksAlone(int par, const TRow& row) {
  const auto isPartOf = [&](const TRow& step) {
    if (step.List == row.List) return step.Level < row.Level;
    return EdgeOf(*doc_.Pars[row.Last]) > EdgeOf(*doc_.Pars[step.Last]) + HalfStep &&
           PartedBy(step.Last, row.Last) == paNothing;
  };
  return std::ranges::any_of(std::array{snNumbers, snBullets}, [&](TStrand strand) {
    return std::ranges::any_of(RowsOf(par, strand),
                               [&](const TRow& step) { return SinksAlone(par, row, step) && isPartOf(step); });
  });
}

// Whether the next list of its look begins right below.
bool TReader::HasGivenWay(const TRow& row, int par) const {
  const TAutoList* next = par < last_ && !CameWith(par + 1) ? doc_.Pars[par + 1]->GetList() : nullptr;
  return next && row.Last < par && next != row.List && !read_.contains({next, LevelOf(*doc_.Pars[par + 1])}) &&
         Strand(par + 1) == Strand(par) && LookAlike(*next, LevelOf(*doc_.Pars[par + 1]), *row.List, row.Level);
}

// Whether the first item of a row stands right below what came, while no item of that look stands right above.
bool TReader::BeginsRowBelow(int par) {
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]);
  int next = par + 1;
  while (next <= last_ && CameWith(next) == &own) next++;
  const TAutoList* list = next <= last_ && !CameWith(next) ? doc_.Pars[next]->GetList() : nullptr;
  if (!list || Strand(next) != Strand(par) || Strand(par) < snWords || PartedBy(par, next) != paNothing) return false;
  const int other = LevelOf(*doc_.Pars[next]);
  return !read_.contains({list, other}) && LookAlike(own, level, *list, other) &&
         std::ranges::none_of(RowsOf(par, Strand(par)), [&](const TRow& row) {
           return PartedBy(row.Last, par) == paNothing && LookAlike(own, level, *row.List, row.Level);
         });
}

// Whether the row goes on behind an item with the next number: it has run past headings there.
bool TReader::IsWithin(const TRow& row, int par) const {
  const auto numberOf = [&](int item) {
    const std::u16string text = doc_.Pars[item]->GetListNumberText();
    const size_t digit = text.find_last_of(u"0123456789");
    if (digit == text.npos) return 0;
    const size_t start = text.find_last_not_of(u"0123456789", digit) + 1;
    return StrToIntDefW(std::u16string_view(text).substr(start, digit - start + 1), 0);
  };
  for (const int item : doc_.CollectListParagraphs(*row.List, par, last_)) {
    if (CameWith(item) || LevelOf(*doc_.Pars[item]) != row.Level) continue;
    if (doc_.StateFlags[sfListsStale]) doc_.RenumberLists();
    const int last = numberOf(row.Last);
    return last > 0 && numberOf(item) == last + 1;
  }
  return false;
}

// Numbers with words run on, but not into a text that came with a heading of its own, unless exercises run past such
// headings. Where they all stand together, as the articles of a decision, any text in front of them is one; where they
// only run on behind sentences, as those of an offer, a title is.
bool TReader::BeginAnew(const TRow& row, int par) const {
  const int parting = PartedBy(row.Last, par);
  if (parting == paNothing || (parting != paText && IsWithin(row, par))) return false;
  const std::u16string look = LookOf(*row.List, row.Level, Strand(par));
  if ((comers_.Lists.at(CameWith(par)).Left && BeganAnew(row, par)) || (parting == paText && HasGivenWay(row, par)))
    return true;
  const bool isCaption = Strand(par) == snWords && !kinds_[Index(par)].IsExercise;
  const bool isWhole =
      !comers_.Moved && !isCaption && !IsFromMiddle(par) && (parting == paText ? At(par).TextCame : HeadingCame(par));
  const bool runOn = parting != paText   ? exercisesRunPast_ <= parting
                     : At(par).TitleCame ? exercisesRunPast_ <= paTitle || exercisesRunPast_ == paUnknown
                                         : exercisesRunPast_ != paNothing;
  if (isWhole && (!runOn || (comersBeginAnew_.contains(look) && !OthersRunPast(row, parting)))) return true;
  return OthersBeginAnew(row, parting) && !RunsPast(row, parting);
}

// Whether its whole list came with the title or text behind which it began, and nothing further out explains why.
bool TReader::BeganAnew(const TRow& row, int par) const {
  const bool hasHeading = HeadingCame(par);
  if ((hasHeading ? !comers_.Moved : !At(par).TextCame) || !CameWhole(par)) return false;
  const std::u16string look = LookOf(*row.List, row.Level, Strand(par));
  const int behind = BeginsBehind(look, par);
  if (behind < 0) {
    const bool wasApart = comers_.Moved && (!MayHaveLeftChapter(par) || anewBehindText_.contains(look));
    return wasApart || !RunsPast(row, PartedBy(row.Last, par));
  }
  if (hasHeading) return behind >= HeadingThatCame(par) || !RunsPast(row, HeadingThatCame(par));
  return behind >= paText || MostlyBeginBehindText(look, par);
}

// Whether an item begins anew below one with other words that came with it, as the articles of "Décision 2026-01" do:
// its list came whole, while other decisions stayed behind, or have articles of their own. Here, none run past them.
bool TReader::BeganBelowWords(const TRow& row, int par) const {
  const TAutoList* own = CameWith(par);
  if (!kinds_[Index(par)].IsExercise || row.Came == own || !CameWhole(par)) return false;
  const auto lookAt = [&](int item) { return kinds_[Index(item)].IsExercise ? LookAt(item) : std::u16string(); };
  const std::u16string look = lookAt(par);
  int outer = par - 1;
  while (outer >= first_ && (!kinds_[Index(outer)].IsExercise || CameWith(outer) == own)) outer--;
  if (outer < first_ || !CameWith(outer) || At(outer).Piece != At(par).Piece || InOtherChapter(outer, par) ||
      lookAt(outer) == look)
    return false;
  const std::u16string outerLook = lookAt(outer);
  const auto isOfOther = [&](int item) {
    return lookAt(item) == look && (CameWith(item) ? CameWith(item) != own : doc_.Pars[item]->GetList() != row.List);
  };
  const auto [above, below] = std::minmax(row.Last, par);
  return !pastSteps_.contains({look, outerLook}) &&
         std::ranges::any_of(std::views::iota(above + 1, below), [&](int item) { return lookAt(item) == outerLook; }) &&
         (!CameWhole(outer) || std::ranges::any_of(std::views::iota(first_, last_ + 1), isOfOther));
}

// Whether an item went on with another one in the text that came: no outer item stands between them, also none that
// left their list here.
bool TReader::RanOnThere(const TRow& row, int par) const {
  const TAutoList* own = CameWith(par);
  return std::ranges::none_of(std::views::iota(row.Last + 1, par), [&](int between) {
    const TAutoList* list = CameWith(between);
    return list && list != own && list->Id == own->Id;
  });
}

// Whether an item begins anew as others here do, though it went on where it was copied. Below a heading that came, too,
// only other headings ask for that.
bool TReader::BeginsHere(const TRow& row, int par) {
  const int parting = PartedBy(row.Last, par);
  return (!comers_.Moved && OthersBeginAnew(row, parting)) ||
         (parting == paText && !HeadingCame(par) &&
          MostlyBeginBehindText(LookOf(*row.List, row.Level, Strand(par)), par) && IsBehindNewSteps(row, par));
}

// Whether steps that stand as far left, or further, have begun since an item, as the senses of the next word do.
bool TReader::IsBehindNewSteps(const TRow& row, int par) {
  return std::ranges::any_of(RowsOf(par, snNumbers), [&](const TRow& step) {
    return step.Last > row.Last && step.List != row.List && EdgeOf(*doc_.Pars[step.Last]) <= EdgeOf(*doc_.Pars[par]) &&
           doc_.CollectListParagraphs(*step.List, first_, row.Last).empty();
  });
}

// Whether items come one by one, each with its text, as decisions that somebody collects. They go on, unless others
// show another habit, or a title or another list parts them. Behind an item, "Adopté à l’unanimité" is no title unless
// it stands out, and not where it looks like the text that comes.
bool TReader::AreCollected(const TRow& row, int par) const {
  const std::u16string look = LookOf(*row.List, row.Level, Strand(par));
  if (At(par).TextCame || tight_.contains({row.List, row.Level}) || BeginsBehind(look, par) >= paText ||
      anewBehindText_.contains(look))
    return false;
  int end = par + 1;  // of its text
  for (; end <= last_ && isNew_[Index(end)] && At(end).Piece == At(par).Piece; end++) {
    const TAutoList* next = CameWith(end);
    if (next && PartedBy(par, end) == paNothing && LookAlike(*next, levels_[Index(end)], *row.List, row.Level))
      return false;
  }
  const auto looksLikeText = [&](int line) {
    return std::ranges::any_of(std::views::iota(par + 1, end),
                               [&](int text) { return AreSetAlike(*doc_.Pars[line], *doc_.Pars[text]); });
  };
  const bool isAbove = row.Last < par;
  const int32_t edge = EdgeOf(*doc_.Pars[row.Last]) + HalfStep;
  const auto parts = [&](int between) {
    TPar& other = *doc_.Pars[between];
    const TAutoList* list = other.GetList();
    if (!list) {
      const bool isText = isAbove && (!StandsOut(other, *doc_.Pars[row.Last]) || looksLikeText(between));
      return kinds_[Index(between)].IsTitle && !isText;
    }
    return list != row.List && list->Level(LevelOf(other)).NumberStyle == row.List->Level(row.Level).NumberStyle &&
           EdgeOf(other) <= edge;
  };
  return std::ranges::none_of(
      isAbove ? std::views::iota(row.Last + 1, par) : std::views::iota(std::min(end, row.Last), row.Last), parts);
}

bool TReader::HasEnded(const TRow& row, int par) const {
  const TStrand strand = Strand(par);
  const TLevelOfList level{row.List, row.Level};
  const TRow* outer = OuterItem(par);
  if (strand == snBullets) return false;
  // An outer item begins its parts anew, whatever it shows; headings and exercises do as elsewhere in the document.
  const auto isOuter = [&](int item) {
    return doc_.Pars[item]->GetList() == outer->List && LevelOf(*doc_.Pars[item]) <= outer->Level;
  };
  if (outer && std::min(strand, Strand(outer->Last)) >= snWords &&
      (row.Last < par ? row.Last < outer->Last : std::ranges::any_of(std::views::iota(par, row.Last), isOuter)))
    return true;
  if (IsPartedByStep(par, row.Last) || BeganBelowWords(row, par)) return true;
  if (!outer && RunsThroughText(row, par)) return false;
  if (strand == snWords) return BeginAnew(row, par);
  const int parting = PartedBy(row.Last, par);
  if (strand == snNumbers && parting != paNothing && !CameAlong(row, par) && BeganAnew(row, par)) return true;
  if (parting <= paCell && !RunsPast(row, parting)) {
    // A heading that comes to a chapter without such ones goes on, but parts of one that came go with it.
    return comers_.Passing || strand != snHeadings || outer || BeginAnew(row, par);
  }
  const auto texts = [&](int at) {
    return At(at).Texts - (row.Last > par ? At(at).NewTexts : 0);
  };  // its own are no end
  if (strand == snHeadings) {
    const std::u16string look = LookOf(*row.List, row.Level, strand);
    if (parting <= paCell) return false;
    if (At(row.Last).Titles != At(par).Titles && anewBehindTitles_.contains(look)) return true;
    if (texts(row.Last) == texts(par)) return false;
    const bool wereApart = comers_.Moved && LeftNone(par);
    return (wereApart || anewBehindText_.contains(look)) && (row.Last > par || IsPart(row, par));
  }
  // Where others begin anew, a list that text interrupts takes in only what comes between its items.
  const bool runsOn =
      RunsPast(row, paText) && (!MostlyBeginBehindText(LookOf(*row.List, row.Level, strand), par) ||
                                (row.Last < par && !doc_.CollectListParagraphs(*row.List, par, last_).empty()));
  return (At(row.Last).Exercises != At(par).Exercises && !throughExercises_.contains(level)) ||
         (parting > paCell && texts(row.Last) != texts(par) && !runsOn && !AreCollected(row, par));
}

// What was gathered from several places counts piece by piece: the one before stands there already.
bool TReader::CameAlong(const TRow& row, int par) const { return row.Came && At(row.Last).Piece == At(par).Piece; }

// Lists that came together stay apart, unless others here run past the text between them, and past the heading that
// came with them: all go on or none. When they were gathered from several places, those that begin with their first
// items do, but a single item joins the others. Bullets, which nobody counts, go where equal ones went.
bool TReader::CameTogether(const TRow& row, int par) const {
  const TAutoList* own = CameWith(par);
  if (!row.Came || row.Came == own || comers_.Lists.at(row.Came).Place != comers_.Lists.at(own).Place) return false;
  if (Strand(par) == snBullets && row.List != row.Came && row.Came->Equals(*own)) return false;
  if (CameAlong(row, par)) {
    const int parting = PartedBy(row.Last, par);
    return (comers_.Moved && parting <= paCell) || !OthersRunPast(row, std::min(parting, HeadingThatCame(par)));
  }
  return Strand(par) != snHeadings && !InOtherChapter(row.Last, par) && !IsFromMiddle(par) &&
         std::ranges::count(came_, own) > 1;
}

// Who brings "1)" or an "a)" from elsewhere in the text among others, "1.", means one of these, unless that stands
// further in, or comes with its chapter. Letters may be parts of steps, too: so they are elsewhere, or all of them
// come.
bool TReader::MayBeOneOf(const TRow& row, int par) const {
  const TAutoList &own = *CameWith(par), &list = *row.List;
  const int level = LevelOf(*doc_.Pars[par]);
  if (!comers_.Lists.at(&own).Left || Strand(par) != snNumbers || HeadingCame(par) || CountNumbers(own, level) != 1 ||
      CountNumbers(list, row.Level) != 1 || ::LookAlike(own, level, list, row.Level) ||
      RunsPastStep(list, row.Level, par) || RunsPastStep(own, level, row.Last))
    return false;
  const int32_t furtherIn = EdgeOf(*doc_.Pars[par]) - EdgeOf(*doc_.Pars[row.Last]);
  if (furtherIn > HalfStep || (furtherIn < -HalfStep && (row.Last > par || !IsRightAbove(par, list)))) return false;
  return own.Level(level).NumberStyle == list.Level(row.Level).NumberStyle ||
         (!LeftNone(par) && !touching_.contains({LookOf(own, level, snNumbers), LookOf(list, row.Level, snNumbers)}));
}

// A heading with the number of those above it: "1." of a chapter's part, where the chapters have "1.", too.
bool TReader::IsBelowHeading(int par, int other) const {
  return Strand(par) == snHeadings && OutlineOf(*doc_.Pars[par]) > OutlineOf(*doc_.Pars[other]);
}

// The row with which an item goes on. Where steps of steps look like steps, their place on the line tells.
const TRow* TReader::FindRow(int par) {
  const TPar& item = *doc_.Pars[par];
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(item);
  const TAutoList* left = comers_.Lists.at(&own).Left;
  const TRow* found = nullptr;
  const auto distance = [&](const TRow& row) {
    return row.List == left && row.Level == level ? -1 : std::abs(EdgeOf(*doc_.Pars[row.Last]) - EdgeOf(item));
  };
  for (const bool exactly : {true, false}) {
    for (const TRow& row : RowsOf(par, Strand(par))) {
      const bool isParent = row.Came == &own && row.CameLevel < level;
      if (isParent || IsBelowHeading(par, row.Last) || HasEnded(row, par) || CameTogether(row, par) ||
          SinksAlone(par, row))
        continue;
      const bool isSame = exactly ? LookAlike(own, level, *row.List, row.Level) : MayBeOneOf(row, par);
      if (isSame && (!found || distance(row) <= distance(*found))) found = &row;
    }
    if (found) break;
  }
  return found;
}

// The row whose next number an item has already, such as that of the meeting before: they are one from now on.
const TRow* TReader::FindContinued(int par) {
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]);
  for (const TRow& row : RowsOf(par, Strand(par))) {
    if (row.Level != level || !row.List->Equals(own, TAutoList::AnyStart)) continue;
    int next = row.List->Level(level).Start;
    for (const int item : doc_.CollectListParagraphs(*row.List, first_, par - 1)) {
      if (LevelOf(*doc_.Pars[item]) < level) return nullptr;  // and begins its parts anew
      next += LevelOf(*doc_.Pars[item]) == level;
    }
    if (next == own.Level(level).Start) return &row;
  }
  return nullptr;
}

// The item above, if one may be a part of it: of a heading, the nearest one of a higher level.
const TRow* TReader::FindParent(int par) {
  const TStrand own = Strand(par);
  if (const TRow* outer = OuterItem(par)) return outer;
  for (const TStrand strand : {snNumbers, snWords, snHeadings}) {
    if (strand == snNumbers && own < snNumbers) continue;
    if (strand == snWords && own == snHeadings) continue;
    const TRow* parent = nullptr;
    for (const TRow& row : RowsOf(par, strand)) {
      if (strand == snNumbers ? HasEnded(row, par) : InOtherChapter(row.Last, par) && strand == snWords) continue;
      if (own == snHeadings && RankOf(*doc_.Pars[row.Last]) >= RankOf(*doc_.Pars[par])) continue;
      if (!parent || row.Last > parent->Last) parent = &row;
    }
    if (parent) return parent;
  }
  return nullptr;
}

// A number that shows that of an item which came, too, counts below it.
TPlaceInList TReader::FindBelowItem(const TRow* outer, int par) const {
  if (!outer) return {};
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]), above = levels_[Index(outer->Last)], place = outer->Level + level - above;
  return place < TAutoList::LevelCount && LookAlike(own, level, *outer->List, place) ? TPlaceInList{outer->List, place}
                                                                                     : TPlaceInList();
}

// So does a heading that shows the number of its chapter, below the one in which it stands.
TPlaceInList TReader::FindBelowChapter(int par) const {
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]), outline = OutlineOf(*doc_.Pars[par]);
  if (comers_.Passing || Strand(par) != snHeadings || CountNumbers(own, level) < 2) return {};
  int above = par - 1;
  while (above >= first_ && (!IsHeading(*doc_.Pars[above]) || OutlineOf(*doc_.Pars[above]) >= outline)) above--;
  TAutoList* list = above >= first_ ? doc_.Pars[above]->GetList() : nullptr;
  if (!list || list->SingleLevel) return {};
  const int place = LevelOf(*doc_.Pars[above]) + outline - OutlineOf(*doc_.Pars[above]);
  return place < TAutoList::LevelCount && LookAlike(own, level, *list, place) ? TPlaceInList{list, place}
                                                                              : TPlaceInList();
}

// Where headwords are items that show nothing, their examples begin anew with them, and are of their list.
TPlaceInList TReader::FindBelowUnseen(int par) const {
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]);
  if (level == 0 || ShowsNumbers(own, level - 1)) return {};
  for (int above = par - 1; above >= first_; above--) {
    TAutoList* list = doc_.Pars[above]->GetList();
    if (list && LevelOf(*doc_.Pars[above]) < level && (list == &own || list->Equals(own, TAutoList::AnyStart)))
      return {list, level};
  }
  return {};
}

// Whether a decision of another text came with its chapter, and began there with a number that it would lose here.
bool TReader::KeepsItsNumber(int par, const TPlaceInList& place) const {
  const TListLevel &own = CameWith(par)->Level(LevelOf(*doc_.Pars[par])), &there = place.List->Level(place.Level);
  return !comers_.Lists.at(CameWith(par)).Left && HasWords(own) && !there.NoRestart && own.Start != there.Start;
}

TPlaceInList TReader::FindAsPart(int par) {
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]);
  const TRow* above = FindParent(par);
  if (!above) return {};
  TAutoList& list = *above->List;
  if (LookAlike(own, level, list, above->Level)) {
    const bool hasLevel = !list.SingleLevel && above->Level + 1 < TAutoList::LevelCount && !comers_.Lists.at(&own).Left;
    return hasLevel && IsBelowHeading(par, above->Last) ? TPlaceInList{&list, above->Level + 1} : TPlaceInList();
  }
  if (SinksAlone(par, {&list, above->Level + 1}, *above)) return {};
  // Behind text, an article or exercise has parts where others have.
  if (Strand(above->Last) == snWords && !HasParts(&list, above->Level) && PartedBy(above->Last, par) == paText)
    return {};
  if (level > above->Level && (&list == &own || list.Equals(own, TAutoList::AnyStart))) return {&list, level};
  const int next = above->Level + 1;
  if (next >= TAutoList::LevelCount) return {};
  for (const int deeper : {next, std::max(next, level)}) {
    if (!list.SingleLevel && LookAlike(own, level, list, deeper)) return {&list, deeper};
  }
  if (CountNumbers(own, level) < 2 || level != next || !TakeLevel(doc_, list, next, own, level)) return {};
  return {&list, next};
}

// The list that begins right below, or further down where headings, exercises or other text don't part such items. Part
// 1, put in front of part 2, begins it.
TPlaceInList TReader::FindBelow(int par) {
  const TAutoList& own = *CameWith(par);
  const TStrand strand = Strand(par);
  const int level = LevelOf(*doc_.Pars[par]);
  int count = 1;
  for (int next = par + 1; next <= last_; next++) {
    if (strand > snWords && At(next).Column != At(par).Column) continue;
    TAutoList* list = doc_.Pars[next]->GetList();
    const int other = LevelOf(*doc_.Pars[next]);
    if (CameWith(next)) {
      count += list == &own && other == level;
    } else if (list && Strand(next) == strand && !IsBelowHeading(par, next) &&
               (LookAlike(own, level, *list, other) || MayBeOneOf({{list, other}, next}, par))) {
      const TRow row{{list, other}, next};
      if (read_.contains({list, other}) || HasEnded(row, par) || SinksAlone(par, row)) return {};
      const int32_t start = list->Level(other).Start, wanted = own.Level(level).Start;
      if (start == wanted + count)
        SetStart({list, other}, wanted);
      else if (start > wanted && !HasWords(own.Level(level)))
        return {};
      return {list, other};
    } else if (list && std::min(strand, Strand(next)) > snWords && !RunsPastStep(own, level, next)) {
      return {};
    }
  }
  return {};
}

// The decisions of a meeting may begin with "2026-19". In another text, the first one is the first, whichever came
// before the others; an empty document, and a text that keeps its numbers, take them as they are.
TPlaceInList TReader::Begin(int par) {
  const TPlaceInList place = FindUnusedList(par);
  const TListLevel& numbers = place.List->Level(place.Level);
  const bool isNew =
      comers_.Lists.contains(place.List) && !HasItems(place.List) && !comers_.Lists.at(CameWith(par)).Left;
  if (isNew && !comers_.ReplacedAll && HasWords(numbers) && !CountsApart(par) && numbers.Start > 1) SetStart(place, 1);
  return place;
}

void TReader::SetStart(const TPlaceInList& place, int32_t number) {
  const size_t level = place.List->SingleLevel ? 0 : static_cast<size_t>(place.Level);
  CommitValue(doc_, place.List->Levels[level].Start, number, [&doc = doc_] { doc.StateFlags.set(sfListsStale); });
}

TPlaceInList TReader::FindUnusedList(int par) {
  const TPar& item = *doc_.Pars[par];
  const TAutoList& own = *CameWith(par);
  const int level = LevelOf(item);
  TAutoList* left = comers_.Lists.at(&own).Left;
  if (left && comers_.Passing) return {left, level};
  if (left && comers_.Moved &&
      (LeftNone(par) || (!seen_.BeginAnew.contains(LookOf(own, level, Strand(par))) && IsNextTo(par, *left))))
    return {left, level};
  TAutoList* ofStyle =
      StyleHasList(item) ? FindList(doc_, static_cast<uint32_t>(item.GetStyle()->ParFormat[ppList])) : nullptr;
  const std::u16string look = LookOf(own, level, Strand(par));
  const bool goesOn = IsHeading(item) && !CountsApart(par) && NoneBeginsAnew(look) &&
                      (comers_.Moved || IsFromMiddle(par) || !HeadingCame(par));
  if (ofStyle && (goesOn || !HasItems(ofStyle)) && ofStyle->Equals(own)) {
    if (!HasItems(ofStyle)) {  // it stands for its own from now on, also for others of that
      CommitValue(doc_, ofStyle->Id, own.Id, [] {});
      CommitValue(doc_, ofStyle->FileNumber, own.FileNumber, [] {});
    }
    return {ofStyle, level};
  }
  if (!HasItems(&own)) return {FindList(doc_, static_cast<uint32_t>(own.Handle())), level};
  TAutoList* anew = doc_.NewAutoList();
  anew->AssignWithPictures(own, doc_);
  return {anew, level};
}

// Whether the next items that look like this one, above or below, are of the list that it left. It may have left it
// whole.
bool TReader::IsNextTo(int par, const TAutoList& left) {
  if (LeftNone(par)) return true;
  const TPar& item = *doc_.Pars[par];
  const auto isLike = [&](int other) {
    const bool stands = !isNew_[Index(other)] || At(other).Piece < At(par).Piece;
    const TAutoList* list = stands ? doc_.Pars[other]->GetList() : nullptr;
    return list && Strand(other) == Strand(par) && LookAlike(left, LevelOf(item), *list, LevelOf(*doc_.Pars[other]));
  };
  int above = par, below = par;
  while (above >= first_ && !isLike(above)) above--;
  while (below <= last_ && !isLike(below)) below++;
  const auto isOfIt = [&](int other) {
    return other >= first_ && other <= last_ && doc_.Pars[other]->GetList() == &left;
  };
  const bool isAbove = isOfIt(above), isBelow = isOfIt(below);
  if (Strand(par) != snNumbers) return isAbove || isBelow;
  const auto hasEnded = [&](int other) {
    return HasEnded({{doc_.Pars[other]->GetList(), LevelOf(*doc_.Pars[other])}, other}, par);
  };
  if (HeadingCame(par)) return (isAbove && !hasEnded(above)) || (isBelow && !hasEnded(below));
  // Behind mere text it goes on, and from table to table as it did; with one that it touches it would do so already.
  const bool goesOn =
      isAbove && (PartedBy(above, par) == paText || CameWithTable(par)) &&
      std::ranges::none_of(std::views::iota(above + 1, par), [&](int other) { return Strand(other) == snNumbers; });
  return goesOn || (isBelow && !EndsBefore(par, below));
}

bool TReader::CameWithTable(int par) const {
  if (!doc_.IsInTable(par)) return false;
  const TTable& table = doc_.GetTable(par);
  return isNew_[Index(table.First)] && isNew_[Index(table.Last)];
}

// Whether something ends the row of a step above another one, such as the next step of which it is a part.
bool TReader::EndsBefore(int par, int below) {
  const TPar& other = *doc_.Pars[below];
  const auto goesOn = [&](const TRow& row) {
    for (int next = par + 1; next < below; next++) {
      if (doc_.Pars[next]->GetList() == row.List && LevelOf(*doc_.Pars[next]) == row.Level) return true;
    }
    return false;
  };
  return HasEnded({{other.GetList(), LevelOf(other)}, below}, par) ||
         std::ranges::any_of(RowsOf(par, snNumbers), goesOn);
}

// Who moves within a list stays there.
bool TReader::IsRightAbove(int par, const TAutoList& list) const {
  int next = par + 1;
  while (next <= last_ && isNew_[Index(next)]) next++;
  return next <= last_ && doc_.Pars[next]->GetList() == &list && LevelOf(*doc_.Pars[next]) == LevelOf(*doc_.Pars[par]);
}

// So does who comes above its other items, unless something ends them before.
bool TReader::GoesOnBelow(int par, TAutoList& left) const {
  const int level = LevelOf(*doc_.Pars[par]);
  for (int next = par + 1; next <= last_; next++) {
    if (isNew_[Index(next)]) continue;
    const TAutoList* list = doc_.Pars[next]->GetList();
    if (!list || Strand(next) > Strand(par)) continue;
    if (Strand(next) < Strand(par)) return false;
    if (list != &left && RunsPastStep(left, level, next)) continue;
    return list == &left && LevelOf(*doc_.Pars[next]) == level && !HasEnded({{&left, level}, next}, par);
  }
  return false;
}

TPlaceInList TReader::Find(int par) {
  const TAutoList* own = CameWith(par);
  const int level = LevelOf(*doc_.Pars[par]);
  TAutoList* left = comers_.Moved ? comers_.Lists.at(own).Left : nullptr;
  const auto went = went_.find({own, level});
  TPlaceInList place = FindNumbersOfRows(doc_, par, [&](int other) { return isNew_[Index(other)]; });
  if (!place.List) place = FindBelowUnseen(par);
  if (place.List) {
    went_[{own, level}] = {place, par};
    return place;
  }
  if (CountsApart(par)) {
    const auto known = went_.lower_bound({own, 0});
    if (known != went_.end() && known->first.first == own)
      place = {known->second.List, level};
    else if (const TRow* row = FindContinued(par))
      place = *row;
    else
      place = Begin(par);
    went_[{own, level}] = {place, par};
    return place;
  }
  const TRow* outer = OuterItem(par);
  // A heading and its articles are of one list, whichever others have such parts.
  const bool mayStay = left && (!outer || outer->List == left);
  const bool staysBelow = mayStay && outer && Strand(par) == snHeadings && outer->Level == levels_[Index(outer->Last)];
  if (const TPlaceInList chapter = FindBelowChapter(par); chapter.List)
    place = chapter;
  else if (const TPlaceInList first = !outer && BeginsRowBelow(par) ? FindBelow(par) : TPlaceInList(); first.List)
    place = first;
  else if (staysBelow || (mayStay && GoesOnBelow(par, *left)))
    place = {left, level};
  else if (const TPlaceInList below = FindBelowItem(outer, par); below.List)
    place = !KeepsItsNumber(par, below) ? below : went != went_.end() ? went->second : FindUnusedList(par);
  else if (went != went_.end() &&
           !(!outer && RanOnThere(went->second, par) ? BeginsHere(went->second, par) : HasEnded(went->second, par)))
    place = went->second;
  else if (const TRow* row = FindRow(par))
    place = *row;
  else if (place = FindAsPart(par); !place.List || (!outer && !used_.contains({place.List, place.Level}))) {
    const TPlaceInList below = FindBelow(par);  // what stands above may have its parts in a list of their own
    if (below.List) place = below;
  }
  if (!place.List) place = Begin(par);
  went_[{own, level}] = {place, par};
  went_.erase(went_.upper_bound({own, level}), went_.upper_bound({own, TAutoList::LevelCount}));
  return place;
}

void TReader::Read(int par) {
  const TPar& item = *doc_.Pars[par];
  TAutoList* list = item.GetList();
  if (!list) return;
  const int level = LevelOf(item);
  const TStrand strand = Strand(par);
  const TRow row{{list, level}, par, CameWith(par), levels_[Index(par)]};
  read_.insert({list, level});
  used_.insert({list, level});
  const auto isDeeper = [&](const TRow& other) {  // than one that may look the same
    return level > other.Level || EdgeOf(item) > EdgeOf(*doc_.Pars[other.Last]) + HalfStep;
  };
  TRows& rows = RowsOf(par, strand);
  // A part stands below the item of its own list, also where items of others have such parts.
  const auto outer = std::find_if(rows.rbegin(), rows.rend(), [&](const TRow& other) {
    return strand == snNumbers && other.List == list && other.Level < level;
  });
  auto place = std::find_if(outer.base(), rows.end(), [&](const TRow& other) {
    return other.List == list ? other.Level == level || (strand == snNumbers && other.Level > level)
                              : LookAlike(*list, level, *other.List, other.Level) && !isDeeper(other);
  });
  const bool isKnown = place != rows.end();
  if (isKnown) place = rows.erase(place);
  if (strand != snNumbers) return rows.push_back(row);
  const auto goesOn = [&](const TRow& inner) {
    return inner.List != list && RunsPastStep(*inner.List, inner.Level, par);
  };
  if (isKnown)
    rows.erase(std::remove_if(place, rows.end(), std::not_fn(goesOn)), rows.end());
  else
    place = std::ranges::find_if(rows, [&](const TRow& other) {
      return goesOn(other) && EdgeOf(*doc_.Pars[other.Last]) > EdgeOf(item) + HalfStep;
    });
  rows.insert(place, row);
}

// What joins a list takes the indents there; what comes from such a one stands where it stood on the line.
void CountAsRead(TDocEditing& doc, TComers comers) {
  if (!comers.Passing) CountAsNeighbourHeadings(doc, comers);
  const TFragment story = GetArea(doc);
  TReader reader(doc, comers, story);
  std::map<const TAutoList*, TLevelIndents> indents;
  std::map<std::pair<const TAutoList*, const TAutoList*>, bool> equals;
  for (int par = story.Start.Par; par <= story.End.Par; par++) {
    if (const TAutoList* own = reader.CameWith(par)) {
      const TPlaceInList place = reader.Find(par);
      const int level = LevelOf(*doc.Pars[par]);
      const auto equal = equals.try_emplace({own, place.List});
      if (equal.second) equal.first->second = place.List->Equals(*own, TAutoList::AnyStart);
      if (place.List == own && place.Level == level) {
      } else if (place.Level == level && equal.first->second) {
        FormatEachParagraph(doc, doc.GetParRange(par), {{ppList, static_cast<int32_t>(place.List->Handle())}});
      } else {
        const auto known = indents.try_emplace(place.List);
        if (known.second) known.first->second = AgreedIndents(doc, *place.List, story);
        PutIntoList(doc, par, *place.List, place.Level, known.first->second);
      }
    }
    if (!comers.IsPassing(par) || comers.Lists.contains(doc.Pars[par]->GetList())) reader.Read(par);
  }
}

}  // namespace

// Until the action ends, the place of the text is counted from the end: what comes in front of it doesn't change that.
static TPastedLists CountedFromEnd(TDocEditing& doc, const TPastedLists& came) {
  return {came.Lists, GetArea(doc).End.Par - came.First, came.Count, came.Kept, came.ReplacedAll};
}

void AddPastedLists(TDocEditing& doc, const TPastedLists& came) {
  doc.PastedLists.push_back(CountedFromEnd(doc, came));
}

void MergePastedLists(TDocEditing& doc) {
  if (doc.PastedLists.empty()) return;
  TComers comers;
  for (int place = 0; const TPastedLists& came : std::exchange(doc.PastedLists, {}))
    comers.Add(doc, CountedFromEnd(doc, came), place++);
  const TListsOfHeadings headings = ListComingHeadings(doc, comers);
  CountAsRead(doc, comers);
  RememberWholeTexts(doc, headings, comers);
}

static void CountMoved(TDocEditing& doc, const TComers& comers) {
  const TListsOfHeadings headings = ListComingHeadings(doc, comers);
  CountAsRead(doc, comers);
  for (const TComers& text : FindMixedTexts(doc, headings)) CountAsRead(doc, text);
}

void MergeMovedLists(TDocEditing& doc, const std::vector<TPastedLists>& moved) {
  TComers comers{.Moved = true};
  for (const TPastedLists& piece : moved) comers.Add(doc, piece, 0);
  CountMoved(doc, comers);
}

static void CountThere(TDocEditing& doc, const TParBlock& pars, TComers comers) {
  comers.Texts[pars.First] = pars.Last - pars.First + 1;
  for (int par = pars.First; par <= pars.Last; par++) {
    if (TAutoList* list = doc.Pars[par]->GetList()) comers.Lists[list] = {list, 0};
  }
  if (comers.Lists.empty()) return;
  comers.Passing ? CountAsRead(doc, comers) : CountMoved(doc, comers);
}

void CountAmongNeighbours(TDocEditing& doc, int firstPar, int lastPar) {
  CountThere(doc, {firstPar, lastPar}, {.Moved = true});
}

void CountPassedItems(TDocEditing& doc, const TParBlock& passed, const TParBlock& moved) {
  CountThere(doc, passed, {.Moved = true, .Passing = moved});
}
