#include "formats/paste/Adoption.h"

#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/NeighbourItems.h"
#include "editing/formatting/PastedLists.h"
#include "editing/pages/SectionHeaders.h"
#include "formats/CopiedPieces.h"
#include "formats/LoadContext.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

bool HasEnd(const TPar& par) {
  const char16_t mark = par.GetLastChar();
  return mark == scParEnd || mark == scCellEnd || mark == scRowEnd || mark == scSectionBreak;
}

bool IsPartOfWord(char16_t c) {
  return c >= TAutoList::LevelCount && !BlankChars.Contains(c) &&
         std::u16string_view(u".()[]").find(c) == std::u16string_view::npos;
}

// What a number says beside itself: "Article 1", "§ 1", "1-1".
std::u16string WordsOfNumber(const TParFormat& format) {
  std::u16string text = ListOf(format).Level(format[ppListLevel]).NumberText;
  const auto isLevel = [](char16_t c) { return c < TAutoList::LevelCount; };
  text.erase(std::ranges::find_if(text.rbegin(), text.rend(), isLevel).base(), text.end());  // "Article 1 :"
  std::erase_if(text, [](char16_t c) { return !IsPartOfWord(c); });
  return text;
}

// Whether a number has words that its heading doesn't begin with itself: "Lot 1 – Toiture" says enough.
bool NumberSaysMore(const TPar& heading) {
  const std::u16string words = LowerCaseW(WordsOfNumber(heading.Format));
  size_t said = 0;
  for (const char16_t c : LowerCaseW(heading.GetText())) {
    if (said == words.size()) return !words.empty() && IsCharAlphaW(c);
    if (IsPartOfWord(c) && c != words[said++]) return true;
  }
  return true;
}

bool NamesYear(const TPar& item) { return item.GetList() && HasWordsAndYear(item.GetList()->Level(LevelOf(item))); }

// What styles of the copy took from a base that says something else at the place, they say themselves.
void KeepLooks(TStyleList& styles, const TImportStylesInfo& info) {
  std::vector<int> basesFirst = info.Imported;
  std::ranges::stable_sort(basesFirst, {}, [&](int index) { return styles.GetAncestors(index).size(); });
  for (const int index : basesFirst) {
    TStyle& style = *styles[index];
    TCharFormat wanted, chars;
    TParFormat wantedPar, par;
    info.Source[info.Source.IndexOfName(style.StoredName)]->ResolveFormat(&wanted, &wantedPar);
    style.ResolveFormat(&chars, &par);
    wantedPar.Set(ppStyle, index);
    UnsetEqualCharProps(wanted, chars);
    UnsetEqualParProps(wantedPar, par);
    OverrideCharProps(style.CharFormat, wanted);
    OverrideParProps(style.ParFormat, wantedPar);
  }
}

template <class T>
void Move(T* object, TObjects<T>& from, TObjects<T>& to) {
  if (object && from.Contains(object)) to.Add(from.Release(object));
}

// Whether a part of a heading, which has a level in the copy and counts at its own place here, can count at another.
bool FitsBelow(const TPlaceInList& heading, int level, const TPar& part, const TPlaceInList& place) {
  if (heading.List == place.List) return heading.Level < place.Level;
  const std::u16string& text = place.List->Level(place.Level).NumberText;
  return heading.List && !ShowsLevel(part.GetList()->Level(LevelOf(part)), level) &&
         std::ranges::none_of(text, [&](char16_t c) { return c < place.Level; });
}

bool BeginsAnewBelow(const TListLevel& numbers, int level, int outer) {
  return outer < level && (!numbers.NoRestart || outer < numbers.RestartAfter);
}

// What came from one list is known by its name, which not every format gives. No list of a document has such a handle.
void NameLists(const TDocModel& copy) {
  for (const auto& list : copy.AutoLists) {
    if (list->Id == 0) list->Id = -static_cast<int32_t>(list->Handle());
  }
}

}  // namespace

bool ReplacesAll(TDocFiles& doc) {
  const TFragment all = doc.GetMainTextRange();
  if (doc.EditedField || doc.Caret.Par > all.End.Par) return false;
  return doc.HasSelection() ? doc.Selection == TCompoundFragment(all) : all.End <= TDocPos{0, 1};
}

TAdoption::TAdoption(TDocFiles& doc, TDocFiles& copy, int place, TListOrigin origin, TAdoptedPages pages,
                     bool wholePars)
    : doc_(doc), copy_(copy), place_(place), origin_(origin), replacesAll_(ReplacesAll(doc)) {
  copy.UpdateFieldIndex();
  if (copy.StateFlags[sfListsStale]) copy.RenumberLists();
  NameLists(copy);
  const int last = copy.GetStoryEnd(stMainText);
  // Part of one paragraph brings its characters only.
  const bool paragraphs = wholePars || copy.Pars.Count() > 1 || HasEnd(*copy.Pars[0]);
  const bool bringsPage = paragraphs && copy.HoldsLastSection && (pages != apNone || replacesAll_);
  FindChapters();
  if (paragraphs)
    AdoptStyles(bringsPage || copy.Sections.size() > 1 ? copy.Pars.Count() : copy.GetStoryStart(stHeadersFooters));

  Block.Pars.reserve(static_cast<size_t>(last) + 1);
  // Every paragraph counts its formats from the default one, not from what stands before the place.
  Block.Tail.AddWholeFormat(DefaultCharFormat());
  const bool inTable = doc.IsInTable(place);
  for (int index = 0; index <= last; index++) {
    TPar& par = *copy.Pars[index];
    const bool whole = HasEnd(par);
    if (par.Has(pfBeginsPiece)) pieces_.push_back(index);
    TailFormat = AdoptFormat(par);
    if (Block.Tail.IsEmpty()) {
      Block.Tail = std::exchange(par.Content, {});
    } else {
      Block.Tail.Add(par.Content);
    }
    if (inTable) TailFormat.Set(ppInTable, 1);
    if (whole) Block.Pars.push_back({std::exchange(Block.Tail, {}), TailFormat});
  }

  if (bringsPage) AdoptHeaders(*(lastSection_ = copy.Sections.back().get()));

  // Objects move last: as long as the copy has them all, it can tell where their texts stand.
  const auto adoptStories = [&](const TContent& content) {
    for (const TContentItem& item : content) {
      if (item.IsTag(tkSectionBreak)) AdoptHeaders(*TSection::FromHandle(item.Value));
      TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (!field || field->Kind != fkNoteRef || !field->Related) continue;
      const TStory story = field->Related->Endnote ? stEndnotes : stFootnotes;
      notes_[story].push_back({field, stories_[story].Count()});
      AdoptStory(*field->Related, story);
    }
  };
  for (const TTextBlock::TBlockPar& par : Block.Pars) adoptStories(par.Content);
  adoptStories(Block.Tail);
  if (pages == apAll && (lastSection_ || copy.Sections.size() > 1)) AddEmptyHeaders();
  for (const TTextBlock::TBlockPar& par : Block.Pars) AdoptObjects(par.Content);
  AdoptObjects(Block.Tail);
  for (const TParList& pars : stories_) {
    for (int i = 0; i < pars.Count(); i++) AdoptObjects(pars[i]->Content);
  }
  copy.TakePars(0, last + 1);  // they have given all they had, and those that take it up find their room
}

// The chapter at the place that is of one book with a numbered one of the copy: their numbers look alike, and no title
// parts them. None does so with decisions that name a year: these count through the whole text.
const TPar* TAdoption::FindChapterBefore(const TPar& chapter) const {
  const int32_t level = chapter.Format[ppOutlineLevel];
  const bool runsThrough = NamesYear(chapter);
  const auto isTitle = [&](const TPar& par) {
    return IsHeading(par) && par.Format[ppOutlineLevel] <= level && par.Length() > 1 &&
           (!runsThrough || NamesYear(par));
  };
  for (int index = 0; copy_.Pars[index] != &chapter; index++) {
    if (isTitle(*copy_.Pars[index])) return nullptr;
  }
  int index = place_ - 1;
  while (index >= 0 && !isTitle(*doc_.Pars[index])) index--;
  const int end = doc_.GetStoryEnd(stMainText);
  if (index < 0) index = place_;
  while (index <= end && !isTitle(*doc_.Pars[index])) index++;
  const TPar* other = index <= end ? doc_.Pars[index] : nullptr;
  if (!other || !other->GetList() || !ShowsNumbers(other->Format)) return nullptr;
  const auto styleOf = [](const TPar& par) { return par.GetList()->Level(LevelOf(par)).NumberStyle; };
  const bool isAlike =
      styleOf(*other) == styleOf(chapter) && WordsOfNumber(other->Format) == WordsOfNumber(chapter.Format);
  return isAlike ? other : nullptr;
}

void TAdoption::FindChapters() {
  std::set<int32_t> sayBoth;  // levels of the document with titles such as "1. Lot 1 : Toiture"
  for (int index = 0; index <= doc_.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc_.Pars[index];
    if (IsHeading(par) && par.GetList() && ShowsNumbers(par.Format) && SaysItsNumber(par.GetText()))
      sayBoth.insert(par.Format[ppOutlineLevel]);
  }
  std::vector<const TPar*> above;
  const TPar *first = nullptr, *firstOfYear = nullptr;  // with numbers
  int chapters = 0;
  bool areWhole = true;  // the lists: neither from here nor parts of some
  for (int index = 0; index <= copy_.GetStoryEnd(stMainText); index++) {
    const TPar& par = *copy_.Pars[index];
    if (!IsHeading(par)) continue;
    if (const int level = par.Format[ppOutlineLevel]; level < BodyText) {
      while (!above.empty() && above.back()->Format[ppOutlineLevel] >= level) above.pop_back();
      if (!above.empty()) chapterOf_[&par] = above.back();
      above.push_back(&par);
      chapters += level == 0;
    }
    if (!par.GetList() || !ShowsNumbers(par.Format)) {
      const auto chapter = chapterOf_.find(&par);
      const bool isPart = chapter != chapterOf_.end() && typed_.contains(chapter->second);
      const bool isTyped = !sayBoth.contains(par.Format[ppOutlineLevel]) && SaysItsNumber(par.GetText());
      if (isPart || isTyped) typed_.insert(&par);
      continue;
    }
    if (!first) first = &par;
    if (!firstOfYear && NamesYear(par)) firstOfYear = &par;
    if (const TAutoList* list = par.GetList(); kept_.insert(list).second) {
      const int32_t number = list->FileNumber;  // with which it begins in the copy
      const bool isPart = number < 0 || (number > 1 && number != list->Level(LevelOf(par)).Start);
      areWhole &= !isPart && !FindList(doc_, static_cast<uint32_t>(list->Id));
    }
    numberedInCopy_.insert(par.Format[ppStyle]);
  }
  const TPar* before = first ? FindChapterBefore(*first) : nullptr;
  if (!before && firstOfYear) before = FindChapterBefore(*firstOfYear);
  goesOn_ = before && StyleShowsNumbers(*before) && !HasNumberOfStyle(*before);
  isWholeText_ =
      chapters > 1 && areWhole && origin_ == loCopied && !doc_.StateFlags[sfClipNotesDoc] && (!before || goesOn_);
  if (!isWholeText_) kept_.clear();
}

// Styles that the place lacks come with the copy; where both have one of that name, that of the place holds. With two
// names for one built-in style, other programs would mix up their looks.
void TAdoption::AdoptStyles(int parCount) {
  const TStyleList& styles = copy_.Styles;
  const auto findOwn = [&](int index) {
    const std::u16string& name = styles[index]->StoredName;
    const int own = doc_.Styles.FindStyle(name);
    const std::u16string_view builtin = BuiltinNameOfOpenDocumentStyle(name);
    return own >= 0 || builtin.empty() ? own : doc_.Styles.IndexOfName(builtin);
  };
  std::vector<bool> used(static_cast<size_t>(styles.Count()));
  for (int par = 0; par < parCount; par++) {
    const auto style = static_cast<size_t>(copy_.Pars[par]->Format[ppStyle]);
    if (style < used.size()) used[style] = true;
  }
  TImportStylesInfo info(styles);
  for (int i = 0; i < styles.Count(); i++) {
    if (findOwn(i) < 0 && used[static_cast<size_t>(i)]) info.Requested.push_back(i);
  }
  TStyleChange change(doc_.Styles);
  if (!info.Requested.empty() && change.Styles.ImportStyles(info)) {
    KeepLooks(change.Styles, info);
    for (const int index : info.Imported) {
      const int32_t list = change.Styles[index]->ParFormat[ppList];
      if (list > 0) AdoptList(list);
    }
    doc_.ModifyStyles(std::move(change));
  }
  for (int i = 0; i < styles.Count(); i++) styles_.push_back(std::max(0, findOwn(i)));
  if (!doc_.StateFlags[sfClipNotesDoc]) headings_ = FindNumbersOfHeadings(doc_, place_);
  if (origin_ != loBack) JoinOuterItems();
}

int TAdoption::FindOwnStyle(const TParFormat& format) const {
  const auto index = static_cast<size_t>(format[ppStyle]);
  return index < styles_.size() ? styles_[index] : 0;
}

// Some files have lists without numbers behind all headings: numbered headings of a copy stay as they look.
const TStyle* TAdoption::FindListStyle(const TParFormat& format) const {
  const int index = FindOwnStyle(format);
  const TStyle* style = format[ppList] > 0 && index < doc_.Styles.Count() ? doc_.Styles[index] : nullptr;
  return style && style->HasList() && (!ShowsNumbers(format) || ShowsNumbers(style->ParFormat)) ? style : nullptr;
}

// A paragraph that stood where its number wanted it stands where the new one does.
static void TakeIndentsOfLevel(TParFormat& format, const TParFormat& copied, const TParFormat& place) {
  const auto levelOf = [](const TParFormat& item) { return ListOf(item).Level(item[ppListLevel]).ParFormat; };
  const TParFormat before = levelOf(copied), now = levelOf(place);
  const auto stoodThere = [&](TParProp prop) { return before[prop] == copied[prop] && now[prop] != Unset; };
  if (!stoodThere(ppFirstIndent) || !stoodThere(ppLeftIndent)) return;
  for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) format.Set(prop, now[prop]);
}

static void CountAsStyle(TParFormat& format, const TStyle& style) {
  TParFormat said;
  style.ResolveFormat(nullptr, &said, TStyle::ListIndents);
  for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent}) format.Set(prop, said[prop]);
}

// A paragraph whose style has numbers at the place, or whose headings do, counts with the others there, also where the
// copy had none; one without by hand stays so, as does a title that says its number itself, with what stands under it,
// and an empty line, which would show nothing else. The clip notes only hand on what comes.
void TAdoption::NumberAsOthers(TParFormat& format, const TPar& par) {
  if (doc_.StateFlags[sfClipNotesDoc] || !kept_.empty()) return;
  const TParFormat& copied = par.Format;
  const int atPlace = format[ppStyle], inCopy = copied[ppStyle];
  if (par.Length() == (HasEnd(par) ? 1 : 0) || typed_.contains(&par)) return;
  if (const TParFormat* there = FindNumbersByHand(par)) return CountAs(format, *there, copied);
  if (inCopy < 0 || inCopy >= copy_.Styles.Count() || atPlace >= doc_.Styles.Count()) return;
  const TStyle &style = *doc_.Styles[atPlace], &before = *copy_.Styles[inCopy];
  if (!style.HasList() || (before.HasList() && ShowsNumbers(before.ParFormat))) return;
  CountAsStyle(format, style);
  if (ShowsNumbers(style.ParFormat)) format.Set(ppList, CopyListOf(style.ParFormat, copied));
}

void TAdoption::CountAs(TParFormat& format, const TParFormat& heading, const TParFormat& copied) {
  for (const TParProp prop : {ppListLevel, ppFirstIndent, ppLeftIndent}) format.Set(prop, heading[prop]);
  format.Set(ppList, CopyListOf(heading, copied));
}

// Whether text has numbers that neither its own style says nor that of the place: somebody gave it the "Ex. 1" that
// stands there among "(1.1)". Headings count with the others all the same.
bool TAdoption::KeepsNumbersByHand(const TParFormat& copied, const TParFormat& place) const {
  const int inCopy = copied[ppStyle];
  const TStyle* style = inCopy >= 0 && inCopy < copy_.Styles.Count() ? copy_.Styles[inCopy] : nullptr;
  const auto saysTheSame = [&](const TParFormat& other) {
    const TAutoList &own = ListOf(copied), &list = ListOf(other);
    const int level = LevelOf(copied), there = LevelOf(other);
    if (own.Equals(list, TAutoList::AnyStart)) return true;  // other programs may name another level
    return own.IsBulletLevel(level) ? list.IsBulletLevel(there) : SayTheSame(own, level, list, there);
  };
  if (!style || copied[ppOutlineLevel] < BodyText || saysTheSame(place)) return false;
  return !style->HasList() || (style->ParFormat[ppList] != copied[ppList] && !saysTheSame(style->ParFormat));
}

// The style that numbers a paragraph by another list than it came with. What was copied here, headings and clauses
// alike, has its list here.
const TStyle* TAdoption::FindNumberedStyle(const TParFormat& copied) const {
  const bool staysBelow = kept_.contains(&ListOf(copied)) || parts_.contains({copied[ppList], LevelOf(copied)});
  const TStyle* style = staysBelow ? nullptr : FindListStyle(copied);
  if (!style || style->ParFormat[ppList] == copied[ppList] || KeepsNumbersByHand(copied, style->ParFormat))
    return nullptr;
  const TAutoList* left = FindList(doc_, static_cast<uint32_t>(ListOf(copied).Id));
  return left && left->Equals(ListOf(copied), TAutoList::AnyStart) ? nullptr : style;
}

// Where levels of the copy that are used count here: by the headings on them, or else by what their style says. Others
// count with these. Parts stay with the heading above them, where others here would count them elsewhere.
std::map<TAdoption::TLevelOfList, TPlaceInList> TAdoption::FindUsedLevels() {
  std::map<TLevelOfList, TPlaceInList> levels, settled;  // by headings; null: with those above
  for (int index = 0; index < copy_.Pars.Count(); index++) {
    const TPar& par = *copy_.Pars[index];
    const TLevelOfList own{par.Format[ppList], LevelOf(par)};
    if (!par.GetList() || !ShowsNumbers(par.Format) || settled.contains(own)) continue;
    const TParFormat* byHand = FindNumbersByHand(par);
    const TStyle* style = byHand ? nullptr : FindNumberedStyle(par.Format);
    if (!byHand && !style) {
      if (IsHeading(par) && !LeavesNumber(par)) settled[own] = {par.GetList(), own.second};
      continue;
    }
    const TParFormat format = byHand ? *byHand : FindPlaceByStyle(par, *style);
    const TPlaceInList place{FindList(doc_, static_cast<uint32_t>(format[ppList])), LevelOf(format)};
    const auto next = settled.lower_bound(own);
    if (next != settled.begin() && std::prev(next)->first.first == own.first) {
      const auto& [heading, there] = *std::prev(next);
      if (IsHeading(par) ? there.List == par.GetList() : !FitsBelow(there, heading.second, par, place)) {
        settled[own] = IsHeading(par) ? TPlaceInList{par.GetList(), own.second} : TPlaceInList();
        levels.erase(own);
        parts_.insert(own);
        continue;
      }
    }
    if (IsHeading(par)) settled[own] = place;
    levels[own] = place;
  }
  return levels;
}

// Where the outer items of a list, such as "I.", count with others here, the "A." below them would count on through all
// of these in a list of their own. They become a level of that of the outer ones, if it is free.
void TAdoption::JoinOuterItems() {
  const std::map<TLevelOfList, TPlaceInList> used = FindUsedLevels();
  std::map<TLevelOfList, TPlaceInList> places = used;  // null: those levels stay in their list
  for (int index = 0; index < copy_.Styles.Count(); index++) {
    TParFormat format = copy_.Styles[index]->ParFormat;
    format.Set(ppStyle, index);
    const TStyle* style = format[ppList] > 0 ? FindNumberedStyle(format) : nullptr;
    if (!style || !CountsParts(ListOf(style->ParFormat), LevelOf(style->ParFormat))) continue;
    const TParFormat& place = style->ParFormat;
    places.try_emplace({format[ppList], LevelOf(format)},
                       TPlaceInList{FindList(doc_, static_cast<uint32_t>(place[ppList])), LevelOf(place)});
  }
  if (places.empty()) return;
  for (int index = 0; index < copy_.Pars.Count(); index++) {
    const TPar& par = *copy_.Pars[index];
    const TLevelOfList own{par.Format[ppList], LevelOf(par)};
    if (!par.GetList() || par.GetList()->IsBulletLevel(own.second) || !ShowsNumbers(par.Format) ||
        FindNumberedStyle(par.Format) || FindNumbersByHand(par) || LeavesNumber(par))
      continue;
    if (places.contains(own)) {
      if (used.contains(own) && !IsHeading(par)) joined_[own] = used.at(own);
      continue;
    }
    const auto next = places.lower_bound(own);
    if (next == places.begin() || std::prev(next)->first.first != own.first) continue;
    const auto& [outer, place] = *std::prev(next);
    const int level = place.Level + own.second - outer.second;
    const bool joins = place.List && TakeLevel(doc_, *place.List, level, *par.GetList(), own.second);
    places[own] = joins ? TPlaceInList{place.List, level} : TPlaceInList();
    if (joins) joined_[own] = places[own];
  }
  TStyleChange change(doc_.Styles);  // of those that came along
  for (int index = 0; index < doc_.Styles.Count(); index++) {
    TParFormat& format = change.Styles[index]->ParFormat;
    const auto place = joined_.find({format[ppList], format[ppListLevel]});
    if (place == joined_.end()) continue;
    format.Set(ppList, static_cast<int32_t>(place->second.List->Handle()));
    format.Set(ppListLevel, place->second.Level);
    change.Changed(index);
  }
  if (!change.ChangedStyles.empty()) doc_.ModifyStyles(std::move(change));
}

// Where headings of a style have no numbers at the place, those of the copy come without, and so do the headings below
// them, unless the numbers of the list say more: "Chapitre 1" keeps its 1.1, and "1." stays above a paragraph that
// shows it as 1.1.
bool TAdoption::LosesHeadings(const TPar& par) {
  if (kept_.contains(par.GetList())) return false;
  if (!plainLevels_) {
    plainLevels_.emplace();
    std::set<std::pair<const TAutoList*, int>> headings;
    for (int index = 0; index < copy_.Pars.Count() && !(headings_.AllPlain.empty() && headings_.Unused.empty());
         index++) {
      const TPar& item = *copy_.Pars[index];
      const TAutoList* list = item.GetList();
      if (!list || !ShowsNumbers(item.Format)) continue;
      const int level = LevelOf(item);
      const auto showsHeading = [&](char16_t c) { return c < level && headings.contains({list, c}); };
      int& first = plainLevels_->try_emplace(list, TAutoList::LevelCount).first->second;
      if (IsHeading(item) && !IsOwn(item)) {
        headings.insert({list, level});
        if (NumberSaysMore(item)) first = -1;
        // "1.1" says nothing without the chapter's number.
        const bool isPart = std::ranges::any_of(list->Level(level).NumberText, [&](char16_t c) { return c < level; });
        const int style = FindOwnStyle(item.Format);
        if (headings_.AllPlain.contains(style) || (isPart && headings_.Unused.contains(style)))
          first = std::min(first, level);
      } else if (std::ranges::any_of(list->Level(level).NumberText, showsHeading)) {
        first = -1;
      }
    }
  }
  const auto first = plainLevels_->find(par.GetList());
  return first != plainLevels_->end() && first->second >= 0 && LevelOf(par) >= first->second;
}

bool TAdoption::LeavesNumber(const TPar& par) {
  return IsHeading(par) && !IsOwn(par) && !FindNumbersByHand(par) && LosesHeadings(par);
}

// Whether an item was copied or cut in this document, which knows its list.
bool TAdoption::IsOwn(const TPar& item) const {
  return origin_ != loCopied || FindList(doc_, static_cast<uint32_t>(item.GetList()->Id));
}

// How headings of its style count here that have their numbers by hand: those of the list that counts its chapter, if
// that comes, too, or that look the same, or the next ones. One that had none stays so unless all of these have one,
// and its chapter.
const TParFormat* TAdoption::FindNumbersByHand(const TPar& par) const {
  const int style = FindOwnStyle(par.Format);
  const auto found = headings_.Numbered.find(style);
  if (isWholeText_ || found == headings_.Numbered.end() || !IsHeading(par) || doc_.Styles[style]->HasList() ||
      parts_.contains({par.Format[ppList], LevelOf(par)}))
    return nullptr;
  const auto chapter = chapterOf_.find(&par);
  const bool isPart = chapter != chapterOf_.end(), hasNumber = par.GetList() && ShowsNumbers(par.Format);
  const TParFormat* above = isPart ? FindNumbersByHand(*chapter->second) : nullptr;
  const std::vector<TParFormat>& places = found->second;
  auto place = above ? std::ranges::find(places, (*above)[ppList], [](const TParFormat& one) { return one[ppList]; })
                     : places.end();
  const bool isBelow = place != places.end();
  if (!isBelow && hasNumber)
    place = std::ranges::find_if(places, [&](const TParFormat& other) {
      return SayTheSame(*par.GetList(), LevelOf(par), ListOf(other), LevelOf(other));
    });
  if (place == places.end()) place = places.begin();
  const bool isForeseen = headings_.Foreseen.contains(style);  // no heading here says yet that it takes no words
  const bool stays = hasNumber ? IsOwn(par) || (isForeseen && WordsOfNumber(par.Format) != WordsOfNumber(*place))
                               : origin_ != loCopied || isForeseen || headings_.Plain.contains(style) ||
                                     numberedInCopy_.contains(par.Format[ppStyle]) || (isPart && !isBelow);
  return stays ? nullptr : &*place;
}

// The level of an item at the place that was given another one than its style has; else -1. Where the style of the copy
// has no list, its outermost items are those of the style here: headings always, others where that has an inner level.
int TAdoption::FindLevelByHand(const TPar& par) {
  const TParFormat& copied = par.Format;
  const int inCopy = copied[ppStyle];
  if (inCopy < 0 || inCopy >= copy_.Styles.Count()) return -1;
  const TStyle& style = *copy_.Styles[inCopy];
  const int place = std::max(0, doc_.Styles[FindOwnStyle(copied)]->ParFormat[ppListLevel]);
  if (style.HasList() || (place == 0 && !IsHeading(par)))
    return style.ParFormat[ppListLevel] != copied[ppListLevel] ? copied[ppListLevel] : -1;
  if (!outermost_) {
    outermost_.emplace();
    for (int index = 0; index < copy_.Pars.Count(); index++) {
      const TParFormat& item = copy_.Pars[index]->Format;
      int& level = outermost_->try_emplace({item[ppStyle], item[ppList]}, item[ppListLevel]).first->second;
      level = std::min(level, item[ppListLevel]);
    }
  }
  const auto outermost = outermost_->find({inCopy, copied[ppList]});
  return place + copied[ppListLevel] - (outermost == outermost_->end() ? copied[ppListLevel] : outermost->second);
}

TParFormat TAdoption::FindPlaceByStyle(const TPar& par, const TStyle& numbered) {
  TParFormat place = numbered.ParFormat;
  if (const int level = FindLevelByHand(par); level >= 0 && !ListOf(par.Format).SingleLevel)
    place.Set(ppListLevel, std::min(level, TAutoList::LevelCount - 1));
  return place;
}

TParFormat TAdoption::AdoptFormat(const TPar& par) {
  const TParFormat& copied = par.Format;
  TParFormat format = copied;
  format.Set(ppStyle, FindOwnStyle(copied));
  if (copied[ppList] <= 0) {
    NumberAsOthers(format, par);
    return format;
  }
  // An empty list of headings, as LibreOffice writes it, would keep them out of numbers that their style gets later.
  const int style = format[ppStyle];
  const bool isHeading = style < doc_.Styles.Count() && doc_.Styles[style]->IsHeading();
  if (!ShowsNumbers(copied) && (isHeading || FindListStyle(copied))) {
    format.Set(ppList, 0);
    format.Set(ppListLevel, 0);
    NumberAsOthers(format, par);
  } else if (LeavesNumber(par)) {
    CountAsStyle(format, *doc_.Styles[style]);
  } else if (const TAutoList* left = FindList(doc_, static_cast<uint32_t>(ListOf(copied).Id));
             origin_ == loBack && left && left->Equals(ListOf(copied))) {
    format.Set(ppList, static_cast<int32_t>(left->Handle()));
  } else if (const TParFormat* there = FindNumbersByHand(par)) {
    CountAs(format, *there, copied);
  } else if (const TStyle* numbered = FindNumberedStyle(copied)) {
    const TParFormat place = FindPlaceByStyle(par, *numbered);
    format.Set(ppList, CopyListOf(numbered->ParFormat, copied));
    format.Set(ppListLevel, place[ppListLevel]);
    TakeIndentsOfLevel(format, copied, place);
  } else if (const auto place = joined_.find({copied[ppList], LevelOf(par)}); place != joined_.end()) {
    const auto [list, level] = place->second;
    format.Set(ppList, CopyListOf({{ppList, static_cast<int32_t>(list->Handle())}, {ppListLevel, level}}, copied));
    format.Set(ppListLevel, level);
  } else {
    format.Set(ppList, CopyListOf(copied, copied));
  }
  BeginPartsAnew(par, format[ppList]);
  return format;
}

// What stood below an item of its list began anew there. Where it counts in another list than that item now, it gets a
// new one.
void TAdoption::BeginPartsAnew(const TPar& outer, int32_t list) {
  std::erase_if(listsOfStyles_, [&](const auto& known) {
    const auto first = firstItems_.find(known.second);
    if (first == firstItems_.end() || first->second.first != outer.Format[ppList]) return false;
    const int level = first->second.second;
    return BeginsAnewBelow(ListOf(outer.Format).Level(level), level, LevelOf(outer)) &&
           static_cast<int32_t>(known.second->Handle()) != list;
  });
}

// A list like that of an item at the place. It begins as that of the copy, and names the list of which that is one.
// What had no number there counts with the numbered ones above it, or else with those below.
int32_t TAdoption::CopyListOf(const TParFormat& place, const TParFormat& format) {
  const int32_t atPlace = place[ppList], inCopy = std::max(0, format[ppList]);
  TAutoList*& last = listsOfStyles_[{atPlace, 0}];
  TAutoList*& list = listsOfStyles_[{atPlace, inCopy}];
  if (!list) {
    const bool hasNumbers = std::ranges::any_of(
        listsOfStyles_, [&](const auto& known) { return known.first.second > 0 && known.second == last; });
    if (last && !hasNumbers) {
      list = last;
    } else if (atPlace == inCopy && taken_.insert(atPlace).second) {
      AdoptList(atPlace);
      list = FindList(doc_, static_cast<uint32_t>(atPlace));
    } else {
      list = lists_.emplace_back(doc_.NewAutoList());
      list->AssignWithPictures(ListOf(place), doc_);
    }
    if (inCopy > 0) {
      const TAutoList& copied = ListOf(format);
      firstItems_.try_emplace(list, inCopy, LevelOf(format));
      list->Id = copied.Id;
      list->FileNumber = copied.FileNumber;
      for (size_t i = 0; i < list->Levels.size() && !copied.SingleLevel; i++)
        list->Levels[i].Start = copied.Levels[i].Start;
      const int level = list->SingleLevel ? 0 : std::clamp(place[ppListLevel], 0, TAutoList::LevelCount - 1);
      list->Levels[static_cast<size_t>(level)].Start = copied.Level(format[ppListLevel]).Start;
    }
  }
  last = list;
  return static_cast<int32_t>(list->Handle());
}

void TAdoption::AdoptList(int32_t handle) {
  auto& lists = copy_.AutoLists;
  const auto found = std::find_if(lists.begin(), lists.end(),
                                  [&](const auto& list) { return static_cast<int32_t>(list->Handle()) == handle; });
  if (found == lists.end()) return;
  for (TListLevel& level : (*found)->Levels) {
    if (level.PictureBullet) level.PictureBullet->Doc = &doc_;
  }
  lists_.push_back(doc_.AutoLists.emplace_back(std::move(*found)).get());
  lists.erase(found);
}

// Where the first section has no header or footer, it would show that of the text before it.
void TAdoption::AddEmptyHeaders() {
  TParList& pars = stories_[stHeadersFooters];
  for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
    TField*& area = copy_.Sections[0]->HeaderFooters[slot];
    if (area || std::ranges::none_of(doc_.Sections, [&](const auto& s) { return s->HeaderFooters[slot]; })) continue;
    area = doc_.NewField(fkHeaderFooter);
    pars.InsertList(pars.Count(), EmptyHeader(doc_, *area, slot));
  }
}

void TAdoption::AdoptHeaders(const TSection& section) {
  for (const TField* area : section.HeaderFooters) {
    if (area) AdoptStory(*area, stHeadersFooters);
  }
}

void TAdoption::AdoptStory(const TField& field, TStory story) {
  const TFragment body = copy_.GetFieldRange(field);
  const int last = body.End.Offset == 0 && body.End.Par > body.Start.Par ? body.End.Par - 1 : body.End.Par;
  for (int index = body.Start.Par; index <= last; index++) {
    TPar* par = stories_[story].Add(std::make_unique<TPar>(doc_));
    par->Content = copy_.Pars[index]->Content;
    par->Format = AdoptFormat(*copy_.Pars[index]);
  }
}

void TAdoption::AdoptObjects(const TContent& content) {
  for (const TContentItem& item : content) {
    if (item.IsTag(tkRowEnd)) Move(TTableRow::FromHandle(item.Value), copy_.TableRows, doc_.TableRows);
    if (item.IsTag(tkShape)) AdoptShape(TShape::FromHandle(item.Value));
    if (item.IsTag(tkSectionBreak)) AdoptSection(TSection::FromHandle(item.Value));
    if (TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr) {
      Move(field, copy_.FieldObjects, doc_.FieldObjects);
      AdoptShape(field->Shape);
    }
  }
}

// What floats comes to lie on top of what is there.
void TAdoption::AdoptShape(TShape* shape) {
  if (!shape || !copy_.Shapes.Contains(shape)) return;
  if (!shape->IsInline()) {
    if (FloatingShapes.empty()) topOrder_ = doc_.GetNextZOrder(doc_.GetStory(doc_.Caret.Par));
    shape->Props.ZOrder += topOrder_;
    FloatingShapes.push_back(shape);
  }
  shape->Doc = &doc_;
  shape->AnchorPar = nullptr;
  Move(shape, copy_.Shapes, doc_.Shapes);
}

void TAdoption::AdoptSection(TSection* section) {
  auto& sections = copy_.Sections;
  const auto found = std::find_if(sections.begin(), sections.end(), [&](const auto& s) { return s.get() == section; });
  if (found == sections.end()) return;
  section->Doc = &doc_;
  doc_.Sections.insert(doc_.Sections.end() - 1, std::move(*found));  // the last one has no break
  sections.erase(found);
  doc_.StateFlags.set(sfSectionRangesStale);
}

// Between the notes of several cells may stand others.
void TAdoption::InsertNotes(TStory story, bool ofCells) {
  TParList& pars = stories_[story];
  for (std::vector<TComingNote>& notes = notes_[story]; !notes.empty();) {
    const int place = doc_.FindNotePlace(doc_.GetFieldRange(*notes.back().Reference).Start, story == stEndnotes);
    if (!ofCells) notes.resize(1);
    const int first = notes.back().First;
    notes.pop_back();
    doc_.ReplacePars(place, 0, pars.Take(first, pars.Count() - first), story);
  }
}

void TAdoption::Finish(const TShownHeaders& headers, const std::set<const TSection*>& newcomers,
                       const TPlaceInList& replaced) {
  const TPostActions after = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  InsertNotes(stFootnotes, false);
  InsertNotes(stEndnotes, false);
  if (TParList& pars = stories_[stHeadersFooters]; pars.Count() > 0)
    doc_.ReplacePars(doc_.GetStoryStart(stHeadersFooters), 0, std::move(pars), stHeadersFooters);
  TDocEditing::THeaderFooters old{};
  if (lastSection_) {
    TSection& section = *doc_.GetSection(caret.Par);
    old = section.HeaderFooters;
    doc_.SetSectionSettings(section, *lastSection_);
    doc_.SetSectHeaders(section, lastSection_->HeaderFooters);
  }
  KeepShownHeaders(doc_, headers, newcomers);  // some may be copies of the old ones
  for (TField* area : old) {
    if (area) doc_.DeleteHeaderFooter(*area);
  }
  doc_.GetPostActions().Caret = after.Caret;
  doc_.GetPostActions().Selection = after.Selection;
  // The last paragraph came, unless it was there and only took words in front of its own.
  const TPar& last = *doc_.Pars[caret.Par];
  const bool lastCame = caret.Offset > 0 && (caret.Offset == doc_.GetParLength(caret.Par) ||
                                             std::ranges::find(lists_, last.GetList()) != lists_.end());
  const int count = caret.Par - place_ + lastCame;
  std::vector<TPastedLists> came{{lists_, place_, count, {}, replacesAll_}};
  if (!goesOn_) came[0].Kept = kept_;
  TakePlaceOfItem(doc_, came[0], replaced.List ? replaced : FindPlaceBetweenItems(doc_, came[0]));
  for (const int piece : pieces_) came.push_back({{}, place_ + piece, count - piece});  // the lists of all are named
  FindLists(came);
  doc_.Caret = caret;
}

void TAdoption::FinishCells(const std::vector<TFilledCell>& cells) {
  const TPostActions after = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  InsertNotes(stFootnotes, true);
  InsertNotes(stEndnotes, true);
  std::vector<TPastedLists> came;
  for (const auto& [pars, replaced] : cells) {
    TPastedLists cell{lists_, pars.First, pars.Last - pars.First + 1};
    TakePlaceOfItem(doc_, cell, replaced);
    if (!came.empty()) cell.Lists.clear();
    came.push_back(std::move(cell));
  }
  FindLists(came);
  doc_.GetPostActions().Caret = after.Caret;
  doc_.GetPostActions().Selection = after.Selection;
  doc_.Caret = caret;
}

void TAdoption::FindLists(const std::vector<TPastedLists>& came) {
  if (lists_.empty()) return;
  if (origin_ == loMoved) return MergeMovedLists(doc_, came);
  for (const TPastedLists& piece : came) AddPastedLists(doc_, piece);
}
