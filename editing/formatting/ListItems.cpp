/*
 * Tells what the numbers of list items look like, whether two looks agree and whether a title
 * carries a typed number, and makes the changes that put paragraphs into lists or alter a list. In
 * a level's NumberText, characters below LevelCount stand for the number of that level and the
 * others are literal text; most tests here rest on that. Definitions change in one way only:
 * TakeLevel builds a copy, SetDefinition commits it as an operation, and that exchanges it with
 * the list's own.
 */
#include "editing/formatting/ListItems.h"

#include <algorithm>
#include <set>

#include "document/model/StateFlags.h"
#include "editing/undo/ParFormatStep.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

TIndents IndentsOf(const TParFormat& format) { return {format[ppFirstIndent], format[ppLeftIndent]}; }

void SetIndents(TParFormat& format, TIndents indents) {
  format.Set(ppFirstIndent, indents.first);
  format.Set(ppLeftIndent, indents.second);
}

TAutoList* FindList(const TDocModel& doc, uint32_t handle) {
  const auto found = std::ranges::find(doc.AutoLists, handle, [](const auto& list) { return list->Handle(); });
  return found != doc.AutoLists.end() ? found->get() : nullptr;
}

// The stored level is clamped so that it can serve as an index into arrays of LevelCount. In a
// list with a single level it is ignored.
int LevelOf(const TPar& par) {
  const TAutoList* list = par.GetList();
  return list && !list->SingleLevel ? std::clamp(par.Format[ppListLevel], 0, TAutoList::LevelCount - 1) : 0;
}

bool IsCaption(const TPar& par) {
  constexpr int siCaption = 34;
  return par.GetStyle() && par.GetStyle()->Id == siCaption;
}

bool StyleHasList(const TPar& par) { return par.GetStyle() && par.GetStyle()->HasList(); }

// A literal character is enough, but a level number counts only if that level has a number style.
// Empty text without a picture shows nothing.
bool ShowsNumbers(const TAutoList& list, int level) {
  const auto shows = [&](char16_t c) { return c >= TAutoList::LevelCount || list.Level(c).NumberStyle != nsNone; };
  return list.Level(level).PictureBullet || std::ranges::any_of(list.Level(level).NumberText, shows);
}

// The format must name a list, as its handle is dereferenced at once; StyleShowsNumbers asks
// StyleHasList first.
bool ShowsNumbers(const TParFormat& item) {
  return ShowsNumbers(*TAutoList::FromHandle(static_cast<uint32_t>(item[ppList])), item[ppListLevel]);
}

// Looks from this level inwards, so a level that shows nothing still counts when a deeper one
// shows something.
bool CountsParts(const TAutoList& list, int level) {
  const int levels = list.SingleLevel ? 1 : TAutoList::LevelCount;
  while (level < levels && !ShowsNumbers(list, level)) level++;
  return level < levels;
}

bool HasWords(const TListLevel& numbers) { return std::ranges::any_of(numbers.NumberText, IsCharAlphaW); }

bool HasWordsAndYear(const TListLevel& numbers) {
  const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
  return HasWords(numbers) && std::ranges::any_of(numbers.NumberText, isDigit);
}

// "1914-1918", "14-18" or "XIX-XX": years or centuries. "2026-01" is a number with its year, "1-2" one with its
// chapter.
static bool BeginsWithSpan(std::u16string_view title) {
  for (const std::u16string_view chars : {u"0123456789", u"IVXLC"}) {
    const size_t hyphen = std::min(title.find_first_not_of(chars), title.size());
    // At least two characters must precede the hyphen, which rules out "1-2".
    if (hyphen < 2 || hyphen == title.size() || title[hyphen] != u'-') continue;
    const std::u16string_view rest = title.substr(hyphen + 1);
    const size_t end = std::min(rest.find_first_not_of(chars), rest.size());
    // The span must end there: "14-18 War" passes, "14-18.2" and "14-18-20" do not.
    const bool isWhole = end == rest.size() || (!IsCharAlphaW(rest[end]) && rest[end] != u'-' && rest[end] != u'.');
    // Digits need equal lengths on both sides, so "2026-01" with 4 and 2 fails; Roman numbers
    // differ in length, and "XIX-XX" with 3 and 2 passes.
    if (isWhole && (chars[0] == u'I' ? end > 1 : end == hyphen)) return true;
  }
  return false;
}

// Each step cuts what it has read from the front of the title, so their order matters: word,
// blanks, number, blanks, closing sign. "Article 5: Scope" passes by its colon and "1.2 Scope" by
// its parts, while "5 apples" has neither and fails.
bool SaysItsNumber(std::u16string_view title) {
  if (BeginsWithSpan(title)) return false;
  constexpr std::u16string_view roman = u"IVXLC", digits = u"0123456789.-";
  const auto take = [&title](std::u16string_view chars) {
    const std::u16string_view taken = title.substr(0, title.find_first_not_of(chars));
    title.remove_prefix(taken.size());
    return taken;
  };
  const auto takeBlanks = [&title] {
    const auto end = std::ranges::find_if_not(title, [](char16_t c) { return BlankChars.Contains(c); });
    const auto count = end - title.begin();
    title.remove_prefix(static_cast<size_t>(count));
    return count;
  };
  const auto word = static_cast<size_t>(std::ranges::find_if_not(title, IsCharAlphaW) - title.begin());
  // The whole first word must consist of these capitals: "IV" is a number, "Civil" a word although
  // it begins with C.
  const bool isRoman = word > 0 && std::min(title.find_first_not_of(roman), title.size()) == word;
  const bool hasWord = word > 0 && !isRoman;
  if (hasWord) title.remove_prefix(word);
  if (hasWord && takeBlanks() == 0) return false;
  const std::u16string_view number = take(isRoman ? roman : digits);
  const bool hasParts = number.find_first_of(u".-") != number.npos;
  if (number.empty() || (number.size() == 4 && !hasParts && !isRoman)) return false;  // a year
  const bool standsApart = takeBlanks() > 1;  // as other programs write the numbers of lists
  return standsApart || (hasParts && !hasWord) || title.find_first_of(u".):–—-") == 0;
}

// Only the level's own number is translated. Level 1 with the numbers of levels 0 and 1 matches
// level 2 with those of 0 and 2, but not one with those of 1 and 2. Bullets never match.
bool SayTheSame(const TAutoList& list, int level, const TAutoList& other, int otherLevel) {
  std::u16string text = list.Level(level).NumberText;
  std::ranges::replace(text, static_cast<char16_t>(level), static_cast<char16_t>(otherLevel));
  return list.IsNumberedLevel(level) && list.Level(level).NumberStyle == other.Level(otherLevel).NumberStyle &&
         text == other.Level(otherLevel).NumberText;
}

int CountNumbers(const TAutoList& list, int level) {
  const std::u16string& text = list.Level(level).NumberText;
  return list.IsNumberedLevel(level)
             ? static_cast<int>(std::ranges::count_if(text, [](char16_t c) { return c < TAutoList::LevelCount; }))
             : 0;
}

bool LookAlike(const TAutoList& list, int level, const TAutoList& other, int otherLevel) {
  const TListLevel &own = list.Level(level), &there = other.Level(otherLevel);
  if (list.IsBulletLevel(level))
    return own.NumberStyle == there.NumberStyle && own.NumberText == there.NumberText &&
           own.PictureBullet == there.PictureBullet;
  // With several numbers, their count alone decides, whatever the style or the signs between them;
  // a single number must say the same.
  const int count = CountNumbers(list, level);
  return SayTheSame(list, level, other, otherLevel) || (count > 1 && count == CountNumbers(other, otherLevel));
}

bool StyleShowsNumbers(const TPar& par) {
  return par.GetList() && StyleHasList(par) && ShowsNumbers(par.GetStyle()->ParFormat);
}

bool HasNumberOfStyle(const TPar& par) {
  if (!StyleShowsNumbers(par)) return false;
  const TParFormat& style = par.GetStyle()->ParFormat;
  const TAutoList& list = *TAutoList::FromHandle(static_cast<uint32_t>(style[ppList]));
  return LookAlike(*par.GetList(), LevelOf(par), list, list.SingleLevel ? 0 : std::max(0, style[ppListLevel]));
}

TCompoundFragment RangesOf(const TDocModel& doc, const std::vector<int>& pars) {
  TCompoundFragment ranges;
  for (size_t i = 0; i < pars.size(); i++) {
    // Paragraphs that follow each other share a range: 3, 4, 5, 8 give two. The first always takes
    // the other branch, so Last() has something to extend.
    if (i > 0 && pars[i] == pars[i - 1] + 1) {
      ranges.Last().End = doc.GetParEndPos(pars[i]);
    } else {
      ranges.Gather(doc.GetParRange(pars[i]));
    }
  }
  return ranges;
}

TLevelIndents AgreedIndents(const TDocEditing& doc, const TAutoList& list, const TFragment& story) {
  std::array<std::set<TIndents>, TAutoList::LevelCount> used;
  for (const int par : doc.CollectListParagraphs(list, story.Start.Par, story.End.Par)) {
    used[static_cast<size_t>(LevelOf(*doc.Pars[par]))].insert(IndentsOf(doc.Pars[par]->Format));
  }
  TLevelIndents indents;
  for (size_t level = 0; level < indents.size(); level++) {
    // Where the items of a level differ, or there are none, the definition decides. In a list with
    // a single level all items were gathered under 0, so every level reads that set.
    const auto& own = used[list.SingleLevel ? 0 : level];
    indents[level] = own.size() == 1 ? *own.begin() : IndentsOf(list.Level(static_cast<int>(level)).ParFormat);
  }
  return indents;
}

void PutIntoList(TDocEditing& doc, int par, const TAutoList& list, int level, const TLevelIndents& indents) {
  TParFormat request{{ppList, static_cast<int32_t>(list.Handle())}, {ppListLevel, level}};
  const auto wanted = indents[static_cast<size_t>(level)];
  if (wanted.second != Unset) SetIndents(request, wanted);
  FormatEachParagraph(doc, doc.GetParRange(par), request);
}

bool HaveSubItems(const TDocModel& doc, const std::vector<int>& pars) {
  return std::ranges::any_of(pars, [&](int par) { return LevelOf(*doc.Pars[par]) > 0; });
}

namespace {

// Exchanges what a list definition says.
class TFormatAutoListOperation : public TSubOperation {
 public:
  // The list is untouched until the first exchange. Each Undo swaps both definitions, so a second
  // one restores the first state. The list is held by reference and must outlive the operation.
  TFormatAutoListOperation(TDocEditing& doc, TAutoList& list, const TAutoList& definition)
      : TSubOperation(doc), list_(list) {
    other_.AssignLevels(definition);
  }
  void Undo() override {
    TAutoList old;
    old.AssignLevels(list_);
    list_.AssignLevels(other_);
    other_.AssignLevels(old);
    Doc.StateFlags.set(sfListsStale);
    Doc.StateFlags.set(sfDocMapStale);
  }

 private:
  TAutoList& list_;
  TAutoList other_;
};

}  // namespace

void SetDefinition(TDocEditing& doc, TAutoList& list, const TAutoList& definition) {
  doc.Commit(std::make_unique<TFormatAutoListOperation>(doc, list, definition));
}

// A style counts as use even if no paragraph has it.
static bool IsLevelUsed(const TDocModel& doc, const TAutoList& list, int level) {
  const auto isThere = [&](const TParFormat& format) {
    return format[ppList] == static_cast<int32_t>(list.Handle()) && format[ppListLevel] == level;
  };
  for (int style = 0; style < doc.Styles.Count(); style++) {
    if (isThere(doc.Styles[style]->ParFormat)) return true;
  }
  for (int par = 0; par < doc.Pars.Count(); par++) {
    if (isThere(doc.Pars[par]->Format)) return true;
  }
  return false;
}

// What a number of another list says on a level of this one. A "1.1" that begins with the number of the item above
// begins as that does here: "3.1.1".
static std::u16string TextOnLevel(const TAutoList& list, int level, const TAutoList& other, int otherLevel) {
  std::u16string text = other.Level(otherLevel).NumberText;
  for (char16_t& c : text) {
    if (c < TAutoList::LevelCount)
      c = static_cast<char16_t>(std::clamp(c + level - otherLevel, 0, TAutoList::LevelCount - 1));
  }
  // Say a level 1 with numbers 0 and 1 goes to level 2: the shift makes them 1 and 2. If the level
  // above reads "0.1", its part before the 1 is put in front, giving "0.1.2". Nothing is added if
  // the level above begins with its own number or with literal text.
  if (level == 0 || text.empty() || text[0] != level - 1) return text;
  const std::u16string& above = list.Level(level - 1).NumberText;
  return !above.empty() && above[0] < level - 1 ? above.substr(0, above.find(text[0])) + text : text;
}

// True when the level says what is wanted, already or after the change; false leaves the list as
// it was.
bool TakeLevel(TDocEditing& doc, TAutoList& list, int level, const TAutoList& other, int otherLevel) {
  const int shift = level - otherLevel;
  // A number that would move further out than level 0 cannot be shown. This must be asked first,
  // as TextOnLevel would clamp it to 0.
  const auto isLost = [&](char16_t c) { return c < TAutoList::LevelCount && c + shift < 0; };
  if (level >= TAutoList::LevelCount || std::ranges::any_of(other.Level(otherLevel).NumberText, isLost)) return false;
  if (!list.SingleLevel && other.IsNumberedLevel(otherLevel) &&
      other.Level(otherLevel).NumberStyle == list.Level(level).NumberStyle &&
      TextOnLevel(list, level, other, otherLevel) == list.Level(level).NumberText)
    return true;
  // Redefining a level in use would change the numbers of items that are already there.
  if (IsLevelUsed(doc, list, level)) return false;
  TAutoList definition, source;
  definition.AssignLevels(list);
  source.AssignWithPictures(other, doc);
  // A list with a single level keeps its level 0 and gets all deeper ones from the other list;
  // otherwise just the one level changes.
  const int first = list.SingleLevel ? 1 : level, last = list.SingleLevel ? TAutoList::LevelCount - 1 : level;
  definition.SingleLevel = false;
  // Runs inwards because TextOnLevel reads the level above from the definition, which must be
  // finished by then.
  for (int own = first; own <= last; own++) {
    TListLevel& changed = definition.Levels[static_cast<size_t>(own)] = source.Level(own - shift);
    changed.NumberText = TextOnLevel(definition, own, source, own - shift);
  }
  SetDefinition(doc, list, definition);
  return true;
}
