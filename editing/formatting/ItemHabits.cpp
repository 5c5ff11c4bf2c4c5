/*
 * Learns from the items of a text how its lists count: which headings, cells and texts their
 * numbers run past, and behind which they begin anew. The constructor runs passes that build on
 * each other: paragraphs are sorted into kinds, lists of one look are told apart, each paragraph
 * gets its spot among headings and texts, and neighbouring items are compared, first those that
 * were there, then those that came. Queries answer from the maps filled so. What parts two items
 * is a number, and the smaller it is, the more it parts: outer headings come before inner ones.
 */
#include "editing/formatting/ItemHabits.h"

#include <algorithm>
#include <ranges>

#include "document/model/ParKinds.h"
#include "editing/formatting/NearLists.h"
#include "editing/formatting/TextsBeside.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// The paragraph must have a list. The first test that holds decides, so a heading is one even
// where its level has bullets or words, until JoinWords looks at it.
TStrand StrandOf(const TPar& par, bool isHeading) {
  const TAutoList& list = *par.GetList();
  const int level = LevelOf(par);
  return isHeading                     ? snHeadings
         : list.IsBulletLevel(level)   ? snBullets
         : HasWords(list.Level(level)) ? snWords
                                       : snNumbers;
}

// A line without the end of a sentence, such as "Conditions de vente".
bool MayBeTitle(const TPar& par) {
  std::u16string text = par.GetText();
  // GetText has to give at least one character, as pop_back needs one.
  text.pop_back();
  TrimSpacesW(text);
  return !text.empty() && std::u16string_view(u".!?…:;,").find(text.back()) == text.npos;
}

// Where it was copied: a copy that takes the beginning, but not all, has the number -1.
bool RanOn(const TAutoList& list) { return list.FileNumber < 0 || list.FileNumber > 1; }

// Numbers that nothing begins anew.
bool CountThroughText(const TAutoList& list, int level) {
  const TListLevel& numbers = list.Level(level);
  // Level 0 has no outer level that could begin it anew, so NoRestart tells something only from
  // level 1 on.
  return (level > 0 && numbers.NoRestart && numbers.RestartAfter == 0) || HasWordsAndYear(numbers);
}

using TEdges = std::map<std::pair<const TAutoList*, int>, int32_t>;  // of the levels of lists

std::vector<int32_t> FindSteps(const TEdges& lists) {
  std::set<int32_t> edges;
  for (const auto& [list, edge] : lists) edges.insert(edge);
  std::vector<int32_t> steps;
  for (const int32_t edge : edges) {
    // Measured from where the last step began, not from the nearest edge: edges at 0, 0.8 and 1.6
    // times HalfStep make two steps, 0 and 1.6.
    if (steps.empty() || edge > steps.back() + HalfStep) steps.push_back(edge);
  }
  return steps;
}

// By how many steps the first ones of another text stand further in than the first ones here: those that correspond
// are as near to each other as they can.
int FindShift(const std::vector<int32_t>& here, const std::vector<int32_t>& elsewhere) {
  // With 0, 360, 720 here and 350, 700 elsewhere, a shift of 0 gives 350 + 340 = 690, and one of 1
  // gives 10 + 20 = 30, so 1 is found.
  const auto distance = [&](int shift) {
    const auto hereFrom = static_cast<size_t>(std::max(shift, 0)), from = static_cast<size_t>(std::max(-shift, 0));
    int32_t sum = 0;
    for (size_t i = 0; i < std::min(here.size(), elsewhere.size()); i++)
      sum += std::abs(here[hereFrom + i] - elsewhere[from + i]);
    return sum;
  };
  const int spare = static_cast<int>(here.size()) - static_cast<int>(elsewhere.size());
  // The shifts go no further than the spare steps of the longer side, which keeps both indexes
  // within their vectors. Of equal distances the smallest shift is taken.
  return *std::ranges::min_element(std::views::iota(std::min(spare, 0), std::max(spare, 0) + 1), {}, distance);
}

}  // namespace

TFragment GetArea(TDocEditing& doc) { return doc.EditedField ? doc.GetEditedFieldRange() : doc.GetMainTextRange(); }

// A heading without an outline level counts as an outermost one. FindSpots uses the result plus
// one as an index that may go up to BodyText.
int TItemHabits::OutlineOf(const TPar& heading) {
  return heading.Format[ppOutlineLevel] < BodyText ? heading.Format[ppOutlineLevel] : 0;
}

// The first indent counts from the left one: 720 with -360 gives 360, while 720 with 360 stays
// 720.
int32_t TItemHabits::EdgeOf(const TPar& par) {
  const auto [first, left] = IndentsOf(par.Format);
  return std::min(left, left + first);
}

std::u16string TItemHabits::LookOf(const TAutoList& list, int level, TStrand strand) const {
  std::u16string text = list.Level(level).NumberText;
  // Characters below LevelCount stand for the numbers of levels. With its own one set to 0, a
  // plain number with a full stop looks the same on level 2 as on level 0.
  std::ranges::replace(text, static_cast<char16_t>(level), u'\0');
  // Of words only the letters and the numbers count, so spaces and punctuation don't make another
  // look.
  if (strand == snWords) std::erase_if(text, [](char16_t c) { return c >= TAutoList::LevelCount && !IsCharAlphaW(c); });
  // Strand and step are part of the look, which is the key of most maps here. Looks made before
  // TellListsApart have no step yet and can't be compared with later ones.
  return text + static_cast<char16_t>(list.Level(level).NumberStyle) + static_cast<char16_t>(strand) +
         StepOf(list, level);
}

bool TItemHabits::LookAlike(const TAutoList& list, int level, const TAutoList& other, int otherLevel) const {
  return ::LookAlike(list, level, other, otherLevel) && StepOf(list, level) == StepOf(other, otherLevel);
}

// Indented text is taken as part of the item above it, unless it introduces a list. Blank lines
// and captions part nothing.
bool TItemHabits::PartsItems(const TDocModel& doc, int index) {
  const TPar& par = *doc.Pars[index];
  const bool isBlank = std::ranges::all_of(par.GetText(), [](char16_t c) { return c <= u' ' || c == scNoBreakSpace; });
  return !par.GetList() && !isBlank && !IsCaption(par) && (EdgeOf(par) <= 0 || IntroducesList(doc, index));
}

TItemHabits::TItemHabits(TDocEditing& doc, const TComers& comers, const TFragment& story)
    : doc_(doc), comers_(comers), first_(story.Start.Par), last_(story.End.Par) {
  FindComers();
  TellListsApart();
  std::map<int, int> headings;
  for (int par = first_; par <= last_; par++) {
    if (kinds_[Index(par)].IsHeading) headings[par] = OutlineOf(*doc.Pars[par]);
  }
  textsBeside_ = FindTextsBeside(doc, headings);
  // Headings and texts that came are left out at first. Else items that were there would seem to
  // have run past a heading that stands between them only since now.
  FindSpots(false);
  LearnHabits(false);
  if (const TCountingHabits* former = FindFormerHabits(doc)) {
    seen_.Complete(*former);
    for (const auto& [list, parting] : former->ListsRunPast) {
      // The smaller parting stays: a list that now shows only that it runs past 4, but ran past 2
      // before, keeps 2.
      int& past = runsPast_.try_emplace({TAutoList::FromHandle(list.first), list.second}, parting).first->second;
      past = std::min(past, parting);
    }
  }
  FindSpots(true);
  // Items that moved tell about the lists they left, copied ones about themselves.
  comers.Moved ? LearnFromLeft() : LearnHabits(true);
  LearnFromOthers();
  if (!comers.Moved) FindTextsApart();
}

TCountingHabits TItemHabits::GetCounting() const {
  TCountingHabits habits = seen_;
  for (const auto& [list, parting] : runsPast_) {
    // Remembered by handle, so an entry without a list has to be passed over.
    if (list.first) habits.ListsRunPast[{list.first->Handle(), list.second}] = parting;
  }
  return habits;
}

void TItemHabits::FindComers() {
  int left = 0;  // paragraphs of a text that came
  for (int index = first_; index <= last_; index++) {
    const auto text = comers_.Texts.find(index);
    // A text of 3 paragraphs that begins at 5 sets 3 there. It falls to 2 and 1, and at 8 to 0,
    // from where paragraphs no longer belong to it; that it goes on below zero does no harm.
    if (text != comers_.Texts.end()) left = text->second;
    const TAutoList* list = doc_.Pars[index]->GetList();
    const auto known = comers_.Lists.find(list);
    // Where Left is the list itself, old and new items share it, and only their place in a text
    // that came tells them apart.
    const bool came = known != comers_.Lists.end() && (left > 0 || known->second.Left != list);
    came_.push_back(came ? list : nullptr);
    levels_.push_back(LevelOf(*doc_.Pars[index]));
    if (came && levels_.back() > 0) cameWithParts_.insert(list);
    if (list) items_[list]++;
    TKind& kind = kinds_.emplace_back();
    kind.IsHeading = IsHeading(*doc_.Pars[index]);
    if (list) kind.Strand = StrandOf(*doc_.Pars[index], kind.IsHeading);
    kind.IsExercise = kind.Strand == snWords && !IsCaption(*doc_.Pars[index]);
    kind.PartsItems = !list && !kind.IsHeading && PartsItems(doc_, index);
    kind.IsTitle = kind.PartsItems && MayBeTitle(*doc_.Pars[index]);
    isNew_.push_back(came || left > 0);
    left--;
  }
  JoinWords();
  for (const auto& [own, origin] : comers_.Lists) {
    // Makes an entry even if nothing is found for it, since LearnFromOthers and IsFromMiddle look
    // it up with at().
    std::vector<TAutoList*>& before = before_[own];
    for (const auto& list : doc_.AutoLists) {
      // An Id of 0 tells nothing. Another list with the same Id that has items here and didn't
      // come now is an earlier piece of the same list from elsewhere.
      const bool isSame = !origin.Left && own->Id != 0 && list->Id == own->Id;
      if (!isSame || !items_.contains(list.get()) || comers_.Lists.contains(list.get())) continue;
      before.push_back(list.get());
      if (RanOn(*list)) guests_.insert(list.get());
    }
  }
}

// Decisions may be headings in some minutes, and none in others: who says the same is of one kind.
void TItemHabits::JoinWords() {
  // The look is made as one of words for headings, too: with their own strand in it, they couldn't
  // match.
  const auto wordsAt = [&](int par) { return LookOf(*doc_.Pars[par]->GetList(), LevelOf(*doc_.Pars[par]), snWords); };
  std::set<std::u16string> words;
  for (int par = first_; par <= last_; par++) {
    if (kinds_[Index(par)].IsExercise) words.insert(wordsAt(par));
  }
  for (int par = first_; par <= last_ && !words.empty(); par++) {
    TKind& kind = kinds_[Index(par)];
    if (kind.Strand != snHeadings || !words.contains(wordsAt(par))) continue;
    // IsHeading stays, so FindSpots still begins a chapter here, while the item is compared with
    // words from now on.
    kind.Strand = snWords;
    kind.IsExercise = true;
  }
}

// Lists of one look are told apart by their place on the line where one stands right below the other, or interrupts it,
// and both were there or came. Those of another text may have other indents: they correspond in their order, as near as
// they can. Where they stand at the same place, their styles tell them apart.
void TItemHabits::TellListsApart() {
  struct TLook {
    TEdges Here, Elsewhere;
    int Last = -1, LastComer = -1;
    bool AreApart = false, HaveOwnStyles = false;
  };
  std::map<std::u16string, TLook> looks;
  std::map<TLevelOfList, const TStyle*> styles;
  int parting = -1;
  for (int par = first_; par <= last_; par++) {
    const TKind& kind = kinds_[Index(par)];
    // One less than this paragraph, which may be an item itself when a text begins with it: it
    // stands right below nothing, but the next one may stand right below it.
    if (kind.IsHeading || kind.PartsItems || comers_.Texts.contains(par)) parting = par - 1;
    const TAutoList* list = doc_.Pars[par]->GetList();
    if (!list || kind.Strand < snNumbers) continue;
    const TAutoList* left = CameWith(par) ? comers_.Lists.at(list).Left : list;
    const int level = LevelOf(*doc_.Pars[par]);
    const int32_t edge = EdgeOf(*doc_.Pars[par]);
    TLook& look = looks[LookAt(par)];
    auto& lists = left ? look.Here : look.Elsewhere;
    const int last = std::exchange(CameWith(par) ? look.LastComer : look.Last, par);
    const TPar* other = last >= 0 && doc_.Pars[last]->GetList() != list ? doc_.Pars[last] : nullptr;
    // Either nothing parts the two, or this list had an item before the other one came in between.
    // Only then are they known to be two lists side by side, and not one that follows the other.
    if (other && (last > parting || lists.contains({list, level}))) {
      const bool standsApart = std::abs(EdgeOf(*other) - edge) > HalfStep;
      look.AreApart |= standsApart;
      look.HaveOwnStyles |= !standsApart && other->GetStyle() != doc_.Pars[par]->GetStyle();
    }
    lists.try_emplace({list, level}, edge);
    styles.try_emplace({list, level}, doc_.Pars[par]->GetStyle());
  }
  std::map<std::pair<int, const TStyle*>, char16_t> kinds;
  for (const auto& [text, look] : looks) {
    if (!look.AreApart && !look.HaveOwnStyles) continue;
    const auto number = [&](const TEdges& lists, const std::vector<int32_t>& steps, int before) {
      for (const auto& [list, edge] : lists) {
        // Steps count from 1, and those of the other text that stand further out go before them.
        // With a shift of 1, the first step elsewhere becomes 1 + 1 = 2, like the second one here.
        const auto step = static_cast<int>(std::ranges::upper_bound(steps, edge) - steps.begin());
        const std::pair kind(look.AreApart ? before + step : 0, look.HaveOwnStyles ? styles.at(list) : nullptr);
        // The kinds are numbered from 1 across all looks, since StepOf gives 0 for a level that
        // wasn't told apart.
        steps_[list] = kinds.try_emplace(kind, static_cast<char16_t>(kinds.size() + 1)).first->second;
      }
    };
    const std::vector<int32_t> here = FindSteps(look.Here), elsewhere = FindSteps(look.Elsewhere);
    const int shift = FindShift(here, elsewhere);
    number(look.Here, here, std::max(-shift, 0));
    number(look.Elsewhere, elsewhere, std::max(shift, 0));
  }
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    const int level = LevelOf(*doc_.Pars[par]);
    // The list that an item left takes the step of the item, unless it has one, so that both keep
    // the same look.
    if (own) steps_.try_emplace({comers_.Lists.at(own).Left, level}, StepOf(*own, level));
  }
}

char16_t TItemHabits::StepOf(const TAutoList& list, int level) const {
  const auto step = steps_.find({&list, level});
  return step != steps_.end() ? step->second : u'\0';
}

void TItemHabits::FindSpots(bool withComers) {
  TSpot spot;
  std::map<int, int> texts, newTexts;  // of each column
  spots_.clear();
  spots_.reserve(came_.size());
  // Chapter 0 is what stands above the first heading.
  chapters_.assign(1, {});
  for (int index = first_; index <= last_; index++) {
    const TPar& par = *doc_.Pars[index];
    const TKind& kind = kinds_[Index(index)];
    if (comers_.Texts.contains(index)) {
      spot.Piece++;
      spot.Front = spot.Chapter;
      spot.TextCame = spot.TitleCame = false;
    }
    spot.Column = spot.Cell = 0;
    if (doc_.IsInTable(index)) {
      const TTable& table = doc_.GetTable(index);
      const TTable::TCell& cell = table.CellAt(index);
      // 0 is for text outside of tables. A column keeps its number through the rows, so texts are
      // counted down the column: the cell with Index 2 of a table with First 10 gets 640 + 3 =
      // 643.
      spot.Column = table.First * 64 + cell.Index + 1;
      spot.Cell = cell.Row + 1;
    }
    // In the first pass nothing that came is counted, but its spot is added all the same, as there
    // must be one for each paragraph.
    if (isNew_[Index(index)] && !withComers) {
    } else if (kind.IsHeading) {
      const int level = OutlineOf(par) + 1;  // other headings of its level go on behind it
      TChapter chapter = chapters_.back();
      // Counts[n] is the number of headings so far with an outline level below n. A heading of
      // level 1 raises Counts[2] and those behind it, but not Counts[1], so the first count in
      // which two chapters differ shows the outermost heading between them.
      for (auto inner = static_cast<size_t>(level); inner <= BodyText; inner++) {
        chapter.Counts[inner]++;
        chapter.Texts[inner] = 0;
      }
      chapter.Texts[static_cast<size_t>(level)] = textsBeside_.at(index);
      spot.Titles += !par.GetList();
      spot.Heading = index;
      spot.Chapter = static_cast<int>(chapters_.size());
      chapters_.push_back(chapter);
    } else {
      spot.Exercises += kind.IsExercise;
      texts[spot.Column] += kind.PartsItems;
      spot.TextTitles += kind.IsTitle;
      newTexts[spot.Column] += kind.PartsItems && isNew_[Index(index)];
    }
    // Among new paragraphs Front stays at the chapter above them, while Chapter follows the
    // headings that came.
    if (!isNew_[Index(index)]) spot.Front = spot.Chapter;
    // Once set, it holds until a paragraph that was there before ends the run, or another text
    // begins.
    spot.TextCame = isNew_[Index(index)] && (spot.TextCame || kind.PartsItems);
    spot.TitleCame = isNew_[Index(index)] && (spot.TitleCame || kind.IsTitle);
    spot.Texts = texts[spot.Column];
    spot.NewTexts = newTexts[spot.Column];
    spots_.push_back(spot);
  }
}

void TItemHabits::LearnHabits(bool ofComers) {
  std::map<TLevelOfList, int> last, nearest, counts;
  std::map<std::u16string, TRow> looks;
  // Points to entries of looks, which stay where they are when the map grows.
  std::map<TLevelOfList, TRow*> alikes;
  int lastNumber = -1;
  for (int par = first_; par <= last_; par++) {
    TAutoList* list = doc_.Pars[par]->GetList();
    if (!list || (CameWith(par) != nullptr) != ofComers || comers_.IsPassing(par)) continue;
    const int level = LevelOf(*doc_.Pars[par]);
    const TStrand strand = Strand(par);
    if (ofComers && strand > snWords) continue;
    if (!ofComers) {
      used_.insert({list, level});
      const auto [above, isFirst] = nearest.try_emplace({list, level}, par);
      // Unlike last, nearest isn't cleared behind outer items, so two items of a level on either
      // side of an outer one can be tight as well.
      if (!isFirst && PartedBy(std::exchange(above->second, par), par) == paNothing) tight_.insert({list, level});
    }
    if (guests_.contains(list)) continue;  // its fellows that come now shall do as others here
    const auto before = last.find({list, level});
    TRow*& known = alikes[{list, level}];
    if (!known) known = &looks[LookOf(*list, level, strand)];
    TRow& alike = *known;
    // Texts that came separately show nothing about each other.
    if (ofComers && alike.List && At(alike.Last).Piece != At(par).Piece) alike = {};
    const int other = before != last.end() ? before->second : alike.Last;
    const int parting = other >= 0 ? PartedBy(other, par) : paNothing;
    // A list that says none of the numbers again goes on with them, too.
    const auto saidAgain = [&] {
      // If the other list began at 1 and had 3 items, a start of 3 says a number again, and one of
      // 4 goes on.
      const int start = list->Level(level).Start, first = alike.List->Level(alike.Level).Start;
      const auto count = counts.find({alike.List, alike.Level});
      return count == counts.end() || (start >= first && start < first + count->second);
    };
    const bool runsOn = before != last.end() || (alike.List && alike.List != list && !saidAgain());
    if (runsOn) {
      LearnPast({{list, level}, par}, parting);
      if (At(other).Exercises != At(par).Exercises) throughExercises_.insert({list, level});
      if (kinds_[Index(par)].IsExercise) {
        const bool isTitle = parting == paText && At(other).TextTitles != At(par).TextTitles;
        exercisesRunPast_ = std::min<int>(exercisesRunPast_, isTitle ? paTitle : parting);
      }
    } else if (strand == snHeadings && alike.List == list) {  // an outer one of their list begins them anew
    } else if (parting <= paCell || (strand == snWords && parting == paText) ||
               (strand == snNumbers && alike.List && other != lastNumber)) {
      // The list begins the look anew. This counts behind a heading or cell, for words also behind
      // a text, and for numbers also where another number stood between the two of this look.
      const std::u16string look = LookOf(*list, level, strand);
      if (ofComers)
        comersBeginAnew_.insert(look);
      else
        seen_.BeginAnew[look].insert(parting);
    } else if (strand == snHeadings && alike.List) {
      (At(other).Titles != At(par).Titles ? anewBehindTitles_ : anewBehindText_).insert(LookOf(*list, level, strand));
    }
    const bool goesOn = before != last.end();
    for (const auto& [look, step] : looks) {
      // Another look of the same strand whose last item stands between the two. If this list goes
      // on, its look runs past that one. If words begin anew without a heading or cell between,
      // that step may be what parts them.
      const bool isBetween = &step != &alike && other >= 0 && step.Last > other && Strand(step.Last) == strand;
      if (!isBetween || step.List == list || At(step.Last).Column != At(par).Column) continue;
      if (goesOn)
        pastSteps_.emplace(LookOf(*list, level, strand), look);
      else if (!runsOn && strand == snWords && parting >= paText)
        belowSteps_.emplace(LookOf(*list, level, strand), look);
    }
    if (strand == snNumbers) {
      if (parting == paText && (goesOn || alike.List != list)) {
        const std::u16string look = LookOf(*list, level, strand);
        LearnBehindText(look, At(par).Heading, !goesOn);
        if (!goesOn && !tight_.contains({alike.List, alike.Level})) anewBehindText_.insert(look);
      }
      const TPar* above = lastNumber >= 0 && !ofComers ? doc_.Pars[lastNumber] : nullptr;
      if (above && (above->GetList() != list || LevelOf(*above) != level) && PartedBy(lastNumber, par) == paNothing) {
        const std::u16string one = LookOf(*above->GetList(), LevelOf(*above), strand),
                             other = LookOf(*list, level, strand);
        // Both orders are put in, so that it doesn't matter which of the two is asked for first.
        touching_.insert({{one, other}, {other, one}});
      }
      lastNumber = par;
    }
    alike = {{list, level}, par};
    last[{list, level}] = par;
    counts[{list, level}]++;
    // An outer item ends the inner levels of its list: behind a "2." the next "a)" has none before
    // it in the list, and isn't taken for one that went on.
    for (auto* of : {&last, &counts})
      of->erase(of->upper_bound({list, level}), of->upper_bound({list, TAutoList::LevelCount}));
    // A heading may have left the list of its parts for that of its style.
    if (ofComers && strand == snHeadings) {
      std::erase_if(last, [&](const auto& other) {
        const bool isPart =
            Strand(other.second) != snHeadings || OutlineOf(*doc_.Pars[other.second]) > OutlineOf(*doc_.Pars[par]);
        return isPart && other.first.first != list && list->Id != 0 && other.first.first->Id == list->Id;
      });
    }
  }
}

void TItemHabits::LearnPast(const TRow& row, int parting) {
  // Copied items don't overrule the text: where others of their look begin anew here, what they
  // did is dropped. Otherwise it holds for their list alone, and not for the look.
  const bool came = !comers_.Moved && CameWith(row.Last);
  if (came && OthersBeginAnew(row, parting)) return;
  const auto [past, isFirst] = runsPast_.try_emplace({row.List, row.Level}, parting);
  if (!isFirst && past->second <= parting) return;
  past->second = parting;
  if (came) return;
  int& ofLook = seen_.RunPast.try_emplace(LookOf(*row.List, row.Level, Strand(row.Last)), parting).first->second;
  ofLook = std::min(ofLook, parting);
}

void TItemHabits::LearnBehindText(const std::u16string& look, int heading, bool begins) {
  // A list that begins adds one, and one that goes on takes one away, so two that begin and one
  // that goes on give 1. Being a set, it counts a call for Everywhere only once.
  for (const int place : std::set{heading, Everywhere}) behindText_[{place, look}] += begins ? 1 : -1;
}

// A list of which items came with their heading, while others stayed or had come before, ran past this heading. So it
// did past text, if it had begun above.
void TItemHabits::LearnFromOthers() {
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    // Only a list that was divided tells something: of a moved one some items must have stayed,
    // and a copied one must show by its numbers that there was more of it.
    if (!own || (comers_.Moved ? LeftNone(par) : !RanOn(*own) && !IsFromMiddle(par))) continue;
    const int level = LevelOf(*doc_.Pars[par]);
    // What parts most is asked first, as a heading that came outweighs titles and texts.
    const int parting = HeadingCame(par)    ? HeadingThatCame(par)
                        : At(par).TitleCame ? paTitle
                        : At(par).TextCame  ? paText
                                            : paNothing;
    if (kinds_[Index(par)].IsExercise) exercisesRunPast_ = std::min(exercisesRunPast_, parting);
    const bool hasLeft = HeadingCame(par) || (parting != paNothing && IsFromMiddle(par));
    if (comers_.Moved && hasLeft && !LostItsHeading(*comers_.Lists.at(own).Left))
      LearnPast({{comers_.Lists.at(own).Left, level}, par}, parting);
    // Earlier pieces of the same list are taken to have run past what came in front of this one.
    for (TAutoList* list : before_.at(own)) LearnPast({{list, level}, par}, parting);
    if (Strand(par) == snNumbers && IsFromMiddle(par)) LearnPastSteps(par);
  }
}

// Whether a list stands behind another one of its look in a chapter: its own heading has gone, and it ran past none.
bool TItemHabits::LostItsHeading(const TAutoList& list) const {
  int first = first_;
  while (first <= last_ && (isNew_[Index(first)] || doc_.Pars[first]->GetList() != &list)) first++;
  if (first > last_) return false;
  // Searches from the heading of the chapter, or from the first paragraph where none stands above.
  return std::ranges::any_of(std::views::iota(std::max(first_, At(first).Heading), first), [&](int item) {
    return !isNew_[Index(item)] && doc_.Pars[item]->GetList() && LookAt(item) == LookAt(first);
  });
}

void TItemHabits::LearnPastSteps(int par) {
  const TAutoList* own = CameWith(par);
  // Goes back over the new paragraphs up to the item before it in its own list, or to where they
  // begin. The numbers of other lists on the way are steps that it ran past.
  for (int step = par - 1; step >= first_ && isNew_[Index(step)] && CameWith(step) != own; step--) {
    if (CameWith(step) && Strand(step) == snNumbers)
      pastSteps_.emplace(LookOf(*own, LevelOf(*doc_.Pars[par]), snNumbers),
                         LookOf(*CameWith(step), LevelOf(*doc_.Pars[step]), snNumbers));
  }
}

// Whether a text came below a heading that stands above those that part its items.
bool TItemHabits::HasOuterHeading(int par, int parting) const {
  // Turns the result of HeadingBetween back into an outline level: 3 and 4 both give 1, a heading
  // of level 1. Counts[1] then tells how many headings of level 0 stand in front.
  return parting > 0 && parting <= HeadingThatCame(par) &&
         chapters_[static_cast<size_t>(At(par).Front)].Counts[static_cast<size_t>((parting - 1) / 2)] > 0;
}

// Parts that come into a chapter are none.
void TItemHabits::FindTextsApart() {
  std::map<std::pair<int, std::u16string>, std::vector<int>> items;  // of each text that came, by their looks
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    if (own && (Strand(par) == snNumbers || kinds_[Index(par)].IsExercise))
      items[{At(par).Piece, LookOf(*own, LevelOf(*doc_.Pars[par]), Strand(par))}].push_back(par);
  }
  // A list gets here through any single item that isn't whole or is of no separate text. Being
  // here outweighs all its other items, as these lists are taken out of apart_ below.
  std::set<const TAutoList*> joining;
  for (const auto& [text, pars] : items) {
    const int first = pars[0], parting = PartedBy(first, pars.back());
    const int chapter = HeadingThatCame(first);
    const TRow row{{doc_.Pars[first]->GetList(), LevelOf(*doc_.Pars[first])}, first};
    // A single chapter does as the others here, where such items run past these.
    const bool goesOn = parting > chapter && OthersRunPast(row, chapter);
    // The items must have come with a heading of their own and be spread over more than one
    // chapter. They still join the text here if it has an outer heading above them, or if others
    // here run past such headings.
    const bool isText = HeadingCame(first) && parting < paCell && !HasOuterHeading(first, parting) && !goesOn;
    for (const int par : pars) {
      const TAutoList* own = CameWith(par);
      const bool isWhole = !comers_.Lists.at(own).Left && !RanOn(*CameWith(first)) && !IsFromMiddle(par) &&
                           !CountThroughText(*own, LevelOf(*doc_.Pars[par]));
      (isText && isWhole ? apart_ : joining).insert(own);
    }
  }
  std::map<const TAutoList*, int> outermost;  // levels that came
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    if (!own) continue;
    if (Strand(par) == snHeadings) joining.insert(own);
    int& level = outermost.try_emplace(own, levels_[Index(par)]).first->second;
    level = std::min(level, levels_[Index(par)]);
  }
  for (const auto& [list, level] : outermost) {  // a "1.1" without its chapter is one of the chapter here
    if (std::ranges::any_of(list->Level(level).NumberText, [&](char16_t c) { return c < level; })) joining.insert(list);
  }
  std::erase_if(apart_, [&](const TAutoList* list) { return joining.contains(list); });
  // Added last, so that joining can't take them out again.
  apart_.insert(comers_.Kept.begin(), comers_.Kept.end());
}

// Moved items tell what their lists did behind text that came in front of them, and between them.
void TItemHabits::LearnFromLeft() {
  std::map<const TAutoList*, int> texts;                // in front of the last item
  std::set<std::pair<int, const TAutoList*>> headings;  // and the lists below them
  for (int par = first_; par <= last_; par++) {
    if (!CameWith(par)) headings.emplace(At(par).Heading, doc_.Pars[par]->GetList());
  }
  std::map<TLevelOfList, int> last;
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    if (!own || Strand(par) != snNumbers) continue;
    const int level = LevelOf(*doc_.Pars[par]);
    const auto [above, isNew] = last.try_emplace({own, level}, par);
    if (!isNew) {
      LearnPast({{comers_.Lists.at(own).Left, level}, par}, PartedBy(std::exchange(above->second, par), par));
      LearnPastSteps(par);
    }
    // Inner levels begin anew behind this item, so what it parts mustn't be learned as something
    // they ran past.
    last.erase(std::next(above), last.upper_bound({own, TAutoList::LevelCount}));
  }
  for (int par = first_; par <= last_; par++) {
    const TAutoList* own = CameWith(par);
    if (!own || Strand(par) != snNumbers) continue;
    const auto [before, isFirst] = texts.try_emplace(own, At(par).Texts);
    // For the first item the text has to have come in front of it; for a later one it is enough
    // that the number of texts changed since the item before.
    const bool isBehindText = isFirst ? At(par).TextCame : before->second != At(par).Texts;
    before->second = At(par).Texts;
    const bool begins = isFirst && LeftNone(par);
    // If its heading may have stayed behind, the list could have begun because of that, and the
    // text in front shows nothing.
    if (!isBehindText || (begins && MayHaveLeftChapter(par))) continue;
    const int level = LevelOf(*doc_.Pars[par]), heading = At(par).Heading;
    // It counts for this heading only if the list that was left has items below it; otherwise just
    // for the text as a whole.
    const bool wasHere = headings.contains({heading, comers_.Lists.at(own).Left});
    LearnBehindText(LookOf(*own, level, snNumbers), wasHere ? heading : Everywhere, begins);
  }
}

// The outermost heading between two chapters that is one for an item; those of its own level are none for a heading.
int TItemHabits::HeadingBetween(int chapter, int other, int item) const {
  // Counts[n] leaves out headings of level n, so by going up to its own level a heading is
  // compared by outer ones only.
  const int level = Strand(item) == snHeadings ? OutlineOf(*doc_.Pars[item]) : BodyText;
  const TChapter &one = chapters_[static_cast<size_t>(chapter)], &two = chapters_[static_cast<size_t>(other)];
  // Counts that first differ at 2 give 4, or 3 if the texts beside the headings differ as well.
  // Within one chapter the loop doesn't run.
  for (size_t outer = 0; outer <= static_cast<size_t>(level) && chapter != other; outer++) {
    if (one.Counts[outer] != two.Counts[outer])
      return 2 * static_cast<int>(outer) - static_cast<int>(one.Texts[outer] != two.Texts[outer]);
  }
  return paNothing;
}

int TItemHabits::PartedBy(int par, int other) const {
  const TSpot &one = At(par), &two = At(other);
  // The second paragraph decides which headings count, so the item in question goes there.
  const int heading = HeadingBetween(one.Chapter, two.Chapter, other);
  return heading != paNothing ? heading : one.Cell != two.Cell ? paCell : one.Texts != two.Texts ? paText : paNothing;
}

// As far as a list doesn't show it itself, it does what others of its look do; in tables each counts for itself.
bool TItemHabits::RunsPast(const TRow& row, int parting) const {
  const auto past = runsPast_.find({row.List, row.Level});
  // A list that ran past 3 also runs past 4, but that says nothing about 2.
  if (past != runsPast_.end() && past->second <= parting) return true;
  return OthersRunPast(row, parting);
}

bool TItemHabits::OthersRunPast(const TRow& row, int parting) const {
  const std::u16string look = LookOf(*row.List, row.Level, Strand(row.Last));
  const auto others = seen_.RunPast.find(look);
  // What the look was seen to begin behind limits it: if it begins anew behind 4, it doesn't run
  // past 4 or anything outside it. For a text, most lists must also have gone on there.
  return parting != paCell && parting != paNothing && others != seen_.RunPast.end() && others->second <= parting &&
         BeginsBehind(look, row.Last) < parting && (parting != paText || !MostlyBeginBehindText(look, row.Last));
}

bool TItemHabits::OthersBeginAnew(const TRow& row, int parting) const {
  // If no beginning was seen, BeginsBehind gives -1, which no heading is as small as.
  return parting < paCell && parting <= BeginsBehind(LookOf(*row.List, row.Level, Strand(row.Last)), row.Last);
}

bool TItemHabits::NoneBeginsAnew(const std::u16string& look) const {
  return !seen_.BeginAnew.contains(look) && !anewBehindTitles_.contains(look) && !anewBehindText_.contains(look);
}

// Those of an inner level begin anew behind outer items, and there may be none.
bool TItemHabits::RunsThroughText(const TRow& row, int par) const {
  const TListLevel& numbers = row.List->Level(row.Level);
  const bool isOutermost = row.Level > 0 && HasWords(numbers) && !HasItems(row.List, row.Level - 1);
  if (comers_.Moved || (!isOutermost && !CountThroughText(*row.List, row.Level))) return false;
  const std::u16string look = LookOf(*row.List, row.Level, Strand(row.Last));
  return look == LookOf(*doc_.Pars[par]->GetList(), LevelOf(*doc_.Pars[par]), Strand(par)) && NoneBeginsAnew(look) &&
         !comersBeginAnew_.contains(look);
}

bool TItemHabits::IsPartedByStep(int par, int other) const {
  if (belowSteps_.empty() || Strand(par) != snWords) return false;
  const std::u16string look = LookAt(par);
  // Either may come first, but they have to be two paragraphs, as iota needs an end that isn't
  // before its beginning. Only what stands strictly between them is searched.
  const auto [above, below] = std::minmax(par, other);
  return std::ranges::any_of(std::views::iota(above + 1, below), [&](int item) {
    if (Strand(item) != snWords) return false;
    const std::pair steps(look, LookAt(item));
    return belowSteps_.contains(steps) && !pastSteps_.contains(steps);
  });
}

bool TItemHabits::RunsPastStep(const TAutoList& list, int level, int step) const {
  if (pastSteps_.empty()) return false;
  const TPar& other = *doc_.Pars[step];
  const std::u16string look = LookOf(list, level, snNumbers);
  return BeginsBehind(look, step) <= paCell &&
         pastSteps_.contains({look, LookOf(*other.GetList(), LevelOf(other), Strand(step))});
}

// A positive number: more lists begin than go on.
std::optional<int> TItemHabits::FindBehindText(const std::u16string& look, int heading) const {
  const auto balance = behindText_.find({heading, look});
  return balance != behindText_.end() ? std::optional(balance->second) : std::nullopt;
}

bool TItemHabits::MostlyBeginBehindText(const std::u16string& look, int par) const {
  const std::optional<int> here = FindBehindText(look, At(par).Heading);
  // What was seen below this heading goes before the whole text. As many that begin as go on give
  // 0, which counts as beginning; where nothing was seen, -1 lets them go on.
  return (here ? here : FindBehindText(look, Everywhere)).value_or(-1) >= 0;
}

int TItemHabits::BeginsBehind(const std::u16string& look, int par) const {
  const auto anew = seen_.BeginAnew.find(look);
  if (anew == seen_.BeginAnew.end()) return -1;
  const bool goesOn = FindBehindText(look, At(par).Heading).value_or(0) < 0;
  // Where most go on behind text below this heading, beginnings behind less than a cell are left
  // out: of 2 and paText, 2 remains.
  const auto end = goesOn ? anew->second.upper_bound(paCell) : anew->second.end();
  return end != anew->second.begin() ? *std::prev(end) : -1;
}

// Of a level or outer ones.
bool TItemHabits::HasItems(const TAutoList* list, int level) const {
  // used_ is sorted by list, then level, so the first entry of a list is its outermost level in
  // use. It holds only items that were there before, and none without a list.
  const auto first = used_.lower_bound({list, 0});
  return first != used_.end() && first->first == list && first->second <= level;
}

bool TItemHabits::HasParts(const TAutoList* list, int level) const {
  // The next entry, if it is of the same list, is an inner level.
  const auto next = used_.upper_bound({list, level});
  return next != used_.end() && next->first == list;
}

// Its list moved with it.
bool TItemHabits::LeftNone(int par) const {
  // Only for a paragraph that came with a list, which at() needs.
  return !HasItems(comers_.Lists.at(CameWith(par)).Left, LevelOf(*doc_.Pars[par]));
}

bool TItemHabits::MayHaveLeftChapter(int par) const {
  // The outline level of the heading that came, as in HasOuterHeading; the limit keeps the index
  // valid where none did.
  const int outer = std::min((HeadingThatCame(par) - 1) / 2, BodyText);
  // With fewer than two headings outside it, there is no other chapter that it could have left.
  if (chapters_.back().Counts[static_cast<size_t>(outer)] < 2) return false;
  const std::u16string look = LookOf(*CameWith(par), LevelOf(*doc_.Pars[par]), snNumbers);
  return HeadingCame(par) || std::ranges::none_of(runsPast_, [&](const auto& past) {
           return past.second == paNothing && LookOf(*past.first.first, past.first.second, snNumbers) == look;
         });
}

// Nobody knows the rest of a list from elsewhere, or of one that is gone.
bool TItemHabits::CameWhole(int par) const {
  if (comers_.Moved) return LeftNone(par);
  const TAutoList* own = CameWith(par);
  const auto left = items_.find(comers_.Lists.at(own).Left);
  // If the list that it left still has items, the numbers of items are compared: a copy with 3 of
  // 5 isn't whole. Otherwise its own numbers have to tell.
  return left == items_.end() ? !RanOn(*own) && !IsFromMiddle(par) : items_.at(own) == left->second;
}

// Of its list: the rest of it stayed where that was copied, or came before.
bool TItemHabits::IsFromMiddle(int par) const {
  const TAutoList& own = *CameWith(par);
  // A positive FileNumber decides, so 4 is from the middle. With 0 or -1 the start of the item's
  // level does.
  return (own.FileNumber > 0 ? own.FileNumber : own.Level(LevelOf(*doc_.Pars[par])).Start) > 1 ||
         std::ranges::any_of(before_.at(&own), [](const TAutoList* list) { return RanOn(*list); });
}
