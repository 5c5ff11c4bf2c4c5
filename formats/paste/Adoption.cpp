#include "formats/paste/Adoption.h"

#include <algorithm>
#include <ranges>

#include "document/model/ListCounters.h"
#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/PastedLists.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/undo/ValueStep.h"
#include "formats/LoadContext.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

bool EndsWithMark(const TPar& par) {
  const char16_t mark = par.GetLastChar();
  return mark == scParEnd || mark == scCellEnd || mark == scRowEnd || mark == scSectionBreak;
}

// What will stand below that which comes in, if there is more text. An empty paragraph gives its place away.
int FindParBehind(const TDocFiles& doc, int place) { return place + (doc.GetParLength(place) == 1); }

// Items of this document go on with those of their kind that they touch, else with the list from which they were moved,
// or copied when the next items are of that one. Copies name their lists by the handles.
const TAutoList* FindOwnList(const TDocFiles& doc, int place, const TAutoList& copy, bool moved, bool first,
                             bool last) {
  const TAutoList* list = FindList(doc, static_cast<uint32_t>(copy.Id));
  if (!list || !list->Equals(copy)) return nullptr;
  const int end = doc.GetStoryEnd(doc.GetStory(place));
  const int next = FindParBehind(doc, place);
  int before = place - 1, behind = next;
  while (before >= 0 && !doc.Pars[before]->GetList()) before--;
  while (behind <= end && !doc.Pars[behind]->GetList()) behind++;
  const TAutoList* above = before >= 0 ? doc.Pars[before]->GetList() : nullptr;
  const TAutoList* below = behind <= end ? doc.Pars[behind]->GetList() : nullptr;
  const bool touchesAbove = above && before == place - 1, touchesBelow = below && behind == next;
  if ((touchesAbove && above == list) || (touchesBelow && below == list)) return list;
  if (first && touchesAbove && above->Equals(copy, TAutoList::AnyStart)) return above;
  if (last && touchesBelow && below->Equals(copy, TAutoList::AnyStart)) return below;
  if (above == list || (below == list && !touchesAbove)) return list;
  const auto parts = [&](const TAutoList* other) { return other && SayTheSame(copy, 0, *other, 0); };
  const bool isParted = (parts(above) || parts(below)) && !doc.CollectListParagraphs(*list, 0, end).empty();
  return moved && !(touchesAbove && touchesBelow) && !isParted ? list : nullptr;
}

// Steps follow each other; clauses and exercises have text between them.
bool AreSteps(const TDocFiles& doc, const TAutoList& list) {
  const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  const auto isText = [&](int par) { return !doc.Pars[par]->GetList(); };
  return items.size() > 1 && !IsHeading(*doc.Pars[items.front()]) &&
         std::ranges::none_of(std::views::iota(items.front(), items.back()), isText);
}

// How a list begins that comes in.
struct TListBeginning {
  int Level = 0;
  int32_t Start = 1, Next = 1;  // its first number, and the one behind its last
  bool Touches = false;         // one of its kind
};

// Of a style's paragraphs, whose list may have begun anew: the list before the place, or else the next one, if one that
// begins with the given number goes on there. It does when it would have that number anyway, or when it was copied from
// this document. One that goes on from what comes in begins there. Steps go on only with those that they touch.
const TAutoList* FindListToContinue(TDocFiles& doc, int place, const TAutoList& shared, const TListBeginning& begins) {
  const auto [level, start, next, touches] = begins;
  std::map<const TAutoList*, bool> known;
  const auto isAlike = [&](const TAutoList* list) {
    const auto entry = known.try_emplace(list);
    if (entry.second) entry.first->second = list && (list == &shared || list->Equals(shared, TAutoList::AnyStart));
    return entry.first->second;
  };
  const int end = doc.GetStoryEnd(doc.GetStory(place));
  int last = place - 1;
  while (last >= 0 && !isAlike(doc.Pars[last]->GetList())) last--;
  int near = last >= 0 ? last : place;
  while (near <= end && !isAlike(doc.Pars[near]->GetList())) near++;
  if (level == 0 && !touches && near <= end && AreSteps(doc, *doc.Pars[near]->GetList())) return nullptr;
  TAutoList* behind = last < 0 && near <= end ? doc.Pars[near]->GetList() : nullptr;
  if (behind && level == 0 && behind->Levels[0].Start == next) {
    CommitValue(doc, behind->Levels[0].Start, start, [&doc] { doc.StateFlags.set(sfListsStale); });
    return behind;
  }
  const TAutoList& list = near <= end ? *doc.Pars[near]->GetList() : shared;
  if (start == 1) return last >= 0 || list.Level(level).Start == 1 ? &list : nullptr;

  if (doc.StateFlags[sfListsStale]) doc.RenumberLists();
  TListCounters counters;
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc.Pars[index];
    const TAutoList* other = par.NumberPar ? par.GetList() : nullptr;
    if (isAlike(other) && other->Level(level).Start == start) return &list;
    if (other == &list && index <= last) counters.Count(list, par.CountedLevel, par.ListNumber);
  }
  return counters.Next(list, level) == start ? &list : nullptr;
}

// The number behind the last one that a list shows on its first level.
int32_t NextNumber(const TDocFiles& doc, const TAutoList& list) {
  int32_t next = list.Level(0).Start;
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc.Pars[index];
    if (par.NumberPar && par.CountedLevel == 0 && par.GetList() == &list) next = par.ListNumber + 1;
  }
  return next;
}

const TAutoList& ListOf(const TParFormat& format) {
  return *TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
}

// What a number says beside itself: "Article 1", "§ 1", "1-1".
std::u16string WordsOfNumber(const TParFormat& format) {
  std::u16string text = ListOf(format).Level(format[ppListLevel]).NumberText;
  const auto isLevel = [](char16_t c) { return c < TAutoList::LevelCount; };
  text.erase(std::ranges::find_if(text.rbegin(), text.rend(), isLevel).base(), text.end());  // "Article 1 :"
  std::erase_if(text, [](char16_t c) {
    return c < TAutoList::LevelCount || BlankChars.Contains(c) ||
           std::u16string_view(u".()[]").find(c) != std::u16string_view::npos;
  });
  return text;
}

// Such words and signs stay among numbers without them, or with others.
bool KeepsItsWords(const TParFormat& own, const TParFormat& style) {
  const std::u16string said = WordsOfNumber(own);
  return !said.empty() && CompareTextW(said, WordsOfNumber(style)) != 0;
}

// What imported styles took from a base that says something else here, they say themselves.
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

// The styles whose headings have no numbers, not even by hand. Those that are replaced don't count.
std::set<int> FindPlainHeadings(const TDocFiles& doc) {
  std::set<int> plain, numbered;
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const TPar& par = *doc.Pars[index];
    const TStyle* style = par.GetStyle();
    if (!style || !style->IsHeading() || par.Length() < 2 || doc.Selection.ContainsPos({index, 0})) continue;
    (par.GetList() && ShowsNumbers(par.Format) ? numbered : plain).insert(par.Format[ppStyle]);
  }
  std::erase_if(plain, [&](int index) {
    const TStyle& style = *doc.Styles[index];
    return numbered.contains(index) || (style.HasList() && ShowsNumbers(style.ParFormat));
  });
  return plain;
}

}  // namespace

bool ReplacesAll(TDocFiles& doc) {
  const TFragment all = doc.GetMainTextRange();
  if (doc.EditedField || doc.Caret.Par > all.End.Par) return false;
  return doc.HasSelection() ? doc.Selection == TCompoundFragment(all) : all.End <= TDocPos{0, 1};
}

TAdoption::TAdoption(TDocFiles& doc, TDocFiles& source, int place, TListOrigin origin, TAdoptedPages pages,
                     bool wholePars)
    : doc_(doc), source_(source), place_(place), origin_(origin) {
  source.UpdateFieldIndex();
  if (source.StateFlags[sfListsStale]) source.RenumberLists();
  const int last = source.GetStoryEnd(stMainText);
  // Part of one paragraph brings its characters only.
  const bool paragraphs = wholePars || source.Pars.Count() > 1 || EndsWithMark(*source.Pars[0]);
  const bool bringsPage = paragraphs && source.HoldsLastSection && (pages != apNone || ReplacesAll(doc));
  if (paragraphs)
    AdoptStyles(bringsPage || source.Sections.size() > 1 ? source.Pars.Count()
                                                         : source.GetStoryStart(stHeadersFooters));
  FindStyledLists();

  Block.Pars.reserve(static_cast<size_t>(last) + 1);
  // Every paragraph counts its formats from the default one, not from what stands before the place.
  Block.Tail.AddWholeFormat(DefaultCharFormat());
  const bool inTable = doc.IsInTable(place);
  for (int index = 0; index <= last; index++) {
    TPar& par = *source.Pars[index];
    const bool whole = EndsWithMark(par);
    TailFormat = AdoptFormat(par);
    TailMark = par.GetPlainFormat(par.Length());
    if (Block.Tail.IsEmpty()) {
      Block.Tail = std::exchange(par.Content, {});
    } else {
      Block.Tail.Add(par.Content);
    }
    if (inTable) TailFormat.Set(ppInTable, 1);
    if (whole) Block.Pars.push_back({std::exchange(Block.Tail, {}), TailFormat});
  }
  parCount_ = static_cast<int>(Block.Pars.size());

  if (bringsPage) AdoptHeaders(*(lastSection_ = source.Sections.back().get()));

  // Objects move last: as long as the source has them all, it can tell where their texts stand.
  const auto adoptStories = [&](const TContent& content) {
    for (const TContentItem& item : content) {
      if (item.IsTag(tkSectionBreak)) AdoptHeaders(*TSection::FromHandle(item.Value));
      TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (!field || field->Kind != fkNoteRef || !field->Related) continue;
      const TStory story = field->Related->Endnote ? stEndnotes : stFootnotes;
      AdoptStory(*field->Related, story);
      lastNote_[story] = field;
    }
  };
  for (const TTextBlock::TBlockPar& par : Block.Pars) adoptStories(par.Content);
  adoptStories(Block.Tail);
  if (pages == apAll && (lastSection_ || source.Sections.size() > 1)) AddEmptyHeaders();
  for (const TTextBlock::TBlockPar& par : Block.Pars) AdoptObjects(par.Content);
  AdoptObjects(Block.Tail);
  for (const TParList& pars : stories_) {
    for (int i = 0; i < pars.Count(); i++) AdoptObjects(pars[i]->Content);
  }
  source.TakePars(0, last + 1);  // they have given all they had, and those that take it up find their room
}

// Styles that the document lacks come with the text; of those of the same name its own hold. With two names for one
// built-in style, other programs would mix up their looks.
void TAdoption::AdoptStyles(int parCount) {
  const TStyleList& styles = source_.Styles;
  const auto findOwn = [&](int index) {
    const std::u16string& name = styles[index]->StoredName;
    const int own = doc_.Styles.FindStyle(name);
    const std::u16string_view builtin = BuiltinNameOfOpenDocumentStyle(name);
    return own >= 0 || builtin.empty() ? own : doc_.Styles.IndexOfName(builtin);
  };
  std::vector<bool> used(static_cast<size_t>(styles.Count()));
  for (int par = 0; par < parCount; par++) {
    const auto style = static_cast<size_t>(source_.Pars[par]->Format[ppStyle]);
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
}

int TAdoption::FindOwnStyle(const TParFormat& format) const {
  const auto index = static_cast<size_t>(format[ppStyle]);
  return index < styles_.size() ? styles_[index] : 0;
}

// Some files have lists without numbers behind all headings; those that come to them stay as they look.
const TStyle* TAdoption::FindListStyle(const TParFormat& format) const {
  const int index = FindOwnStyle(format);
  const TStyle* style = format[ppList] > 0 && index < doc_.Styles.Count() ? doc_.Styles[index] : nullptr;
  return style && style->HasList() && (!ShowsNumbers(format) || ShowsNumbers(style->ParFormat)) ? style : nullptr;
}

// Of the styles that have a list here, that of the highest level decides for all paragraphs of a list. Simple numbers
// can't hold a hierarchy.
void TAdoption::FindStyledLists() {
  std::map<const TAutoList*, std::set<int32_t>> levels;
  const auto forEachNumbered = [&](const auto& visit) {
    for (int par = 0; par < source_.Pars.Count(); par++) {
      const TParFormat& format = source_.Pars[par]->Format;
      if (format[ppList] > 0 && ShowsNumbers(format)) visit(format, ListOf(format));
    }
  };
  forEachNumbered([&](const TParFormat& format, const TAutoList& list) { levels[&list].insert(format[ppListLevel]); });
  forEachNumbered([&](const TParFormat& format, const TAutoList& list) {
    const TStyle* style = FindListStyle(format);
    if (!style || (ListOf(style->ParFormat).SingleLevel && !list.SingleLevel && levels[&list].size() > 1)) return;
    const auto [known, isNew] = styled_.try_emplace(&list, format, style->ParFormat);
    if (!isNew && format[ppListLevel] < known->second.first[ppListLevel]) known->second = {format, style->ParFormat};
  });
  std::erase_if(styled_, [&](const auto& entry) {
    const auto& [own, style] = entry.second;
    return KeepsItsWords(own, style) || TouchesOthers(own, ListOf(style));
  });
}

// The items of the document beside which those of a list come.
std::vector<const TPar*> TAdoption::FindTouched(const TAutoList& list) const {
  std::vector<const TPar*> touched;
  const int last = source_.GetStoryEnd(stMainText), end = doc_.GetStoryEnd(doc_.GetStory(place_));
  for (const auto& [own, par] : {std::pair(0, place_ - 1), {last, FindParBehind(doc_, place_)}}) {
    if (source_.Pars[own]->GetList() == &list && par >= 0 && par <= end && doc_.Pars[par]->GetList())
      touched.push_back(doc_.Pars[par]);
  }
  return touched;
}

// Items that come beside those of another list, and none of their style's, may count with these.
bool TAdoption::TouchesOthers(const TParFormat& item, const TAutoList& ofStyle) const {
  if (item[ppOutlineLevel] < BodyText) return false;
  const std::vector<const TPar*> touched = FindTouched(ListOf(item));
  const auto isOfStyle = [&](const TPar* par) { return par->GetList()->Equals(ofStyle, TAutoList::AnyStart); };
  const auto saysTheSame = [&](const TPar* par) {
    return !IsHeading(*par) && SayTheSame(ListOf(item), item[ppListLevel], *par->GetList(), LevelOf(*par));
  };
  return std::ranges::none_of(touched, isOfStyle) && std::ranges::any_of(touched, saysTheSame);
}

// A paragraph that stood where its number wanted it stands where the new one does.
static void TakeIndentsOfLevel(TParFormat& format, const TParFormat& own, const TParFormat& place) {
  const auto levelOf = [](const TParFormat& item) { return ListOf(item).Level(item[ppListLevel]).ParFormat; };
  const TParFormat before = levelOf(own), now = levelOf(place);
  const auto stoodThere = [&](TParProp prop) { return before[prop] == own[prop] && now[prop] != Unset; };
  if (!stoodThere(ppFirstIndent) || !stoodThere(ppLeftIndent)) return;
  for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) format.Set(prop, now[prop]);
}

static void CountAsStyle(TParFormat& format, const TStyle& style) {
  TParFormat said;
  style.ResolveFormat(nullptr, &said, TStyle::ListIndents);
  for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent}) format.Set(prop, said[prop]);
}

// A heading whose style has no number there counts with those here, also where their list shows none yet; one without
// by hand stays so, and an empty line, which would show nothing else.
void TAdoption::NumberAsStyle(TParFormat& format, const TPar& par) const {
  const TParFormat& own = par.Format;
  const auto theirs = static_cast<size_t>(own[ppStyle]);
  if (par.Length() == (EndsWithMark(par) ? 1 : 0)) return;
  const int here = format[ppStyle];
  if (theirs >= static_cast<size_t>(source_.Styles.Count()) || here >= doc_.Styles.Count()) return;
  const TStyle &style = *doc_.Styles[here], &before = *source_.Styles[own[ppStyle]];
  if (!style.IsHeading() || !style.HasList() || (before.HasList() && ShowsNumbers(before.ParFormat))) return;
  CountAsStyle(format, style);
}

// Where headings of a style have no numbers, those that only their own style numbers come without, unless it says more.
bool TAdoption::LeavesNumber(const TPar& par) {
  if (!StyleHasList(par) || !WordsOfNumber(par.Format).empty() ||
      !par.GetList()->Equals(ListOf(par.GetStyle()->ParFormat), TAutoList::AnyStart))
    return false;
  if (!plainHeadings_) plainHeadings_ = FindPlainHeadings(doc_);
  return plainHeadings_->contains(FindOwnStyle(par.Format));
}

TParFormat TAdoption::AdoptFormat(const TPar& par) {
  const TParFormat& own = par.Format;
  TParFormat format = own;
  format.Set(ppStyle, FindOwnStyle(own));
  if (own[ppList] <= 0) {
    NumberAsStyle(format, par);
    return format;
  }
  // An empty list of headings, as LibreOffice writes it, would keep them out of numbers that their style gets later.
  const int style = format[ppStyle];
  const bool isHeading = style < doc_.Styles.Count() && doc_.Styles[style]->IsHeading();
  if (!ShowsNumbers(own) && (isHeading || FindListStyle(own))) {
    format.Set(ppList, 0);
    format.Set(ppListLevel, 0);
    NumberAsStyle(format, par);
  } else if (LeavesNumber(par)) {
    CountAsStyle(format, *doc_.Styles[style]);
  } else if (const std::optional<TParFormat> place = FindPlaceInStyles(own)) {
    format.Set(ppList, ContinueList(par, *place));
    format.Set(ppListLevel, (*place)[ppListLevel]);
    TakeIndentsOfLevel(format, own, *place);
  } else if (const TStyle* brought = FindListStyle(own);
             brought && brought->ParFormat[ppList] == own[ppList] && TouchesOthers(own, ListOf(own))) {
    format.Set(ppList, PartFromStyle(ListOf(own)));
  } else {
    AdoptList(own[ppList]);
  }
  return format;
}

// A list of its own can count with the items round it, and that of the style stays as it is.
int32_t TAdoption::PartFromStyle(const TAutoList& list) {
  const TAutoList*& copy = continued_[std::pair(&list, &list)];
  if (!copy) {
    lists_.push_back(doc_.NewAutoList());
    lists_.back()->AssignWithPictures(list, doc_);
    copy = lists_.back();
  }
  return static_cast<int32_t>(copy->Handle());
}

// The list and level where a paragraph goes on, so that it still counts together with the others of its list.
std::optional<TParFormat> TAdoption::FindPlaceInStyles(const TParFormat& own) const {
  const auto styled = styled_.find(&ListOf(own));
  if (styled == styled_.end()) return std::nullopt;
  const auto& [theirs, here] = styled->second;
  const TStyle* style = FindListStyle(own);
  if (style && style->ParFormat[ppList] == here[ppList]) {
    TParFormat place = style->ParFormat;
    const int theirStyle = own[ppStyle];
    const bool byHand = theirStyle >= 0 && theirStyle < source_.Styles.Count() &&
                        source_.Styles[theirStyle]->ParFormat[ppListLevel] != own[ppListLevel];
    if (byHand && !ListOf(own).SingleLevel) place.Set(ppListLevel, own[ppListLevel]);
    return place;
  }
  TParFormat place = here;
  if (!ListOf(own).SingleLevel) place.Set(ppListLevel, own[ppListLevel]);
  const auto counts = [](const TParFormat& format) {
    return ShowsNumbers(format) && ListOf(format).IsNumberedLevel(format[ppListLevel]);
  };
  const bool sameLevels = ListOf(own).SingleLevel || here[ppListLevel] == theirs[ppListLevel];
  if (sameLevels && counts(own) && counts(place)) return place;
  return style ? std::optional(style->ParFormat) : std::nullopt;
}

// Lists that state another first number than 1 keep their numbers, and so do those that begin anew within the source.
int32_t TAdoption::ContinueList(const TPar& par, const TParFormat& place) {
  const TParFormat& own = par.Format;
  const TAutoList &source = ListOf(own), &shared = ListOf(place);
  const int level = shared.SingleLevel ? 0 : std::clamp(place[ppListLevel], 0, TAutoList::LevelCount - 1);
  const TListLevel& stated = source.Level(own[ppListLevel]);
  const bool beginsAnew = !counted_.emplace(&shared, level).second;
  const auto [known, isNew] = continued_.try_emplace(std::pair(&source, &shared), &shared);
  const TAutoList*& list = known->second;
  if (isNew && &source != &shared && shared.IsNumberedLevel(level) && IsNumberStyle(stated.NumberStyle)) {
    const bool isLast = source_.Pars[source_.GetStoryEnd(stMainText)]->GetList() == &source;
    list = FindOwnList(doc_, place_, source, origin_ == loMoved, par.GetIndex() == 0, isLast);
    if (!list && !beginsAnew) {
      const auto isAlike = [&](const TPar* item) { return item->GetList()->Equals(shared, TAutoList::AnyStart); };
      list = FindListToContinue(doc_, place_, shared,
                                {.Level = level,
                                 .Start = stated.Start,
                                 .Next = NextNumber(source_, source),
                                 .Touches = std::ranges::any_of(FindTouched(source), isAlike)});
    }
    if (!list) {
      TAutoList* anew = doc_.NewAutoList();
      anew->AssignWithPictures(shared, doc_);
      for (size_t i = 0; i < anew->Levels.size() && !source.SingleLevel; i++) {
        anew->Levels[i].Start = source.Levels[i].Start;
      }
      anew->Levels[static_cast<size_t>(level)].Start = stated.Start;
      list = anew;
    }
  }
  return static_cast<int32_t>(list->Handle());
}

void TAdoption::AdoptList(int32_t handle) {
  auto& lists = source_.AutoLists;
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
    TField*& area = source_.Sections[0]->HeaderFooters[slot];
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
  const TFragment body = source_.GetFieldRange(field);
  const int last = body.End.Offset == 0 && body.End.Par > body.Start.Par ? body.End.Par - 1 : body.End.Par;
  for (int index = body.Start.Par; index <= last; index++) {
    TPar* copy = stories_[story].Add(std::make_unique<TPar>(doc_));
    copy->Content = source_.Pars[index]->Content;
    copy->Format = AdoptFormat(*source_.Pars[index]);
  }
}

void TAdoption::AdoptObjects(const TContent& content) {
  for (const TContentItem& item : content) {
    if (item.IsTag(tkRowEnd)) Move(TTableRow::FromHandle(item.Value), source_.TableRows, doc_.TableRows);
    if (item.IsTag(tkShape)) AdoptShape(TShape::FromHandle(item.Value));
    if (item.IsTag(tkSectionBreak)) AdoptSection(TSection::FromHandle(item.Value));
    if (TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr) {
      Move(field, source_.FieldObjects, doc_.FieldObjects);
      AdoptShape(field->Shape);
    }
  }
}

// What floats comes to lie on top of what is there.
void TAdoption::AdoptShape(TShape* shape) {
  if (!shape || !source_.Shapes.Contains(shape)) return;
  if (!shape->IsInline()) {
    if (FloatingShapes.empty()) topOrder_ = doc_.GetNextZOrder(doc_.GetStory(doc_.Caret.Par));
    shape->Props.ZOrder += topOrder_;
    FloatingShapes.push_back(shape);
  }
  shape->Doc = &doc_;
  shape->AnchorPar = nullptr;
  Move(shape, source_.Shapes, doc_.Shapes);
}

void TAdoption::AdoptSection(TSection* section) {
  auto& sections = source_.Sections;
  const auto found = std::find_if(sections.begin(), sections.end(), [&](const auto& s) { return s.get() == section; });
  if (found == sections.end()) return;
  section->Doc = &doc_;
  doc_.Sections.insert(doc_.Sections.end() - 1, std::move(*found));  // the last one has no break
  sections.erase(found);
  doc_.StateFlags.set(sfSectionRangesStale);
}

void TAdoption::KeepListsApart() {
  const std::set<const TAutoList*> own(lists_.begin(), lists_.end());
  std::set<const TAutoList*> joining;
  const int last = std::min(place_ + parCount_ + 1, doc_.Pars.Count() - 1);
  const auto isItem = [&](int par) { return par <= last && own.contains(doc_.Pars[par]->GetList()); };
  const bool beginsWithItem = isItem(place_) || isItem(place_ + 1);  // behind the words of the place
  for (int par = std::max(1, place_); par <= last; par++) {
    const TAutoList *above = doc_.Pars[par - 1]->GetList(), *below = doc_.Pars[par]->GetList();
    if (own.contains(below) && doc_.Pars[par]->Format[ppOutlineLevel] < BodyText) joining.insert(below);
    if (!above || !below || own.contains(above) == own.contains(below)) continue;
    const bool together = doc_.IsInTable(par) ? doc_.InSameCell(par - 1, par) : !doc_.IsInTable(par - 1);
    const bool pushesOn = own.contains(above) && !beginsWithItem;  // the items of the document, by those of a text
    const bool goesOn =
        above->Equals(*below) || SayTheSame(*above, LevelOf(*doc_.Pars[par - 1]), *below, LevelOf(*doc_.Pars[par]));
    if (together && !pushesOn && goesOn) joining.insert({above, below});
  }
  for (int i = 0; i < source_.Styles.Count(); i++) {  // chapters go on, and so do parts of them
    const TStyle& style = *source_.Styles[i];
    if (style.IsHeading() && style.HasList()) joining.insert(&ListOf(style.ParFormat));
  }
  std::erase_if(lists_, [&](const TAutoList* list) {
    return !list->IsAllBullets() && !joining.contains(list) && !LacksItsArticle(doc_, *list, place_, last);
  });
}

void TAdoption::Finish(const TShownHeaders& headers) {
  if (origin_ == loForeign) KeepListsApart();
  const TPostActions after = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  for (const TStory story : {stFootnotes, stEndnotes, stHeadersFooters}) {
    if (stories_[story].Count() == 0) continue;
    const TField* reference = lastNote_[story];
    const int place = reference ? doc_.FindNotePlace(doc_.GetFieldRange(*reference).Start, story == stEndnotes)
                                : doc_.GetStoryStart(story);
    doc_.ReplacePars(place, 0, std::move(stories_[story]), story);
  }
  TDocEditing::THeaderFooters old{};
  if (lastSection_) {
    TSection& section = *doc_.Sections.back();
    old = section.HeaderFooters;
    doc_.SetSectionSettings(section, *lastSection_);
    doc_.SetSectHeaders(section, lastSection_->HeaderFooters);
  }
  KeepShownHeaders(doc_, headers);  // some may be copies of the old ones
  for (TField* area : old) {
    if (area) doc_.DeleteHeaderFooter(*area);
  }
  doc_.GetPostActions().Caret = after.Caret;
  doc_.GetPostActions().Selection = after.Selection;
  if (origin_ == loMoved && !lists_.empty())
    MergeMovedLists(doc_, std::move(lists_));
  else if (!lists_.empty())
    doc_.PastedLists.push_back(std::move(lists_));
  doc_.Caret = caret;
}
