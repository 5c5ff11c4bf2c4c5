/*
 * Leads references to bookmarks by the text that these hold, not by the name alone. A bookmark is
 * described by two numbers, for its paragraph and for the lines below a heading, and a waiting
 * name carries three digits of each. LeadWaiting collects the fields whose waiting name has no
 * bookmark, asks the function it was given for a target, and then writes the target's name into
 * their codes. Deleted bookmarks take another way: RememberBookmarks puts their descriptions into
 * the history before the text goes, and LeadToSuccessors compares these with the bookmarks that
 * are there now.
 */
#include "editing/fields/WaitingReferences.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "document/model/ParKinds.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/NamesInFields.h"
#include "editing/undo/Memory.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

constexpr std::u16string_view Sign = u"_vlt";
constexpr size_t DigitCount = 6;                                       // more than names have that were merely taken
constexpr uint32_t FirstPar = 100, ParCount = 900, BelowCount = 1000;  // three of the paragraph, three of what is below

// Only for names that IsWaitingName accepts, as the length would wrap round for shorter ones. The
// view points into the argument and must not outlive it.
std::u16string_view NameBeforeSign(const std::u16string& waitingName) {
  return std::u16string_view(waitingName).substr(0, waitingName.size() - Sign.size() - DigitCount);
}

// Names that the program made of this one are as long, or shorter: of a long one they have the beginning. "Ref12" and
// "Ref13" are others.
bool AreOfOneName(const std::u16string& a, const std::u16string& b) {
  // WaitingName may have cut the name to make room for the sign and the digits, so only as much as
  // surely survives is compared.
  const auto begin = [](const std::u16string& name) {
    return LowerCaseW(name.substr(0, static_cast<size_t>(MaxBookmarkNameLength) - Sign.size() - DigitCount));
  };
  const bool anyGiven = IsGivenBookmarkName(a) || IsGivenBookmarkName(b);
  return begin(a) == begin(b) || (anyGiven && begin(BaseBookmarkName(a)) == begin(BaseBookmarkName(b)));
}

// Adding 100 keeps the first half at three digits, so the result has six in every case. A Par of
// 1282 leaves 382 and gives 482; a Below of 5913 leaves 913; together they make 482913.
uint32_t ShortNumber(const TBookmarkText& text) {
  return (FirstPar + text.Par % ParCount) * BelowCount + text.Below % BelowCount;
}

uint32_t GetNumber(const std::u16string& waitingName) {
  return static_cast<uint32_t>(StrToIntDefW(waitingName.substr(waitingName.size() - DigitCount), 0));
}

// What fields show there changes without a new text.
std::u16string GetOwnText(TDocModel& doc, int par) {
  const TFragment range = doc.GetParRange(par);
  std::u16string text = doc.Pars[par]->GetText();
  for (const TField* field : doc.CollectFields(range, fkField)) {
    const TFragment shown = doc.GetFieldRange(*field);
    const size_t from = shown.Start.Par < par ? 0 : static_cast<size_t>(shown.Start.Offset);
    const size_t to = shown.End.Par > par ? text.size() : static_cast<size_t>(shown.End.Offset);
    // Blanked and not erased, so that the offsets of the other fields still fit; the blanks go
    // with the punctuation below.
    std::fill(text.begin() + std::min(from, text.size()), text.begin() + std::min(to, text.size()), u' ');
  }
  std::erase_if(text, [](char16_t c) { return !IsCharAlphaNumericW(c); });
  return text;
}

// The first lines below, so that a part of the chapter has them too: a number for each end that they may have, the
// longest last. Many begin with the same phrase.
std::vector<uint32_t> NumbersOfLinesBelow(TDocModel& doc, int par, bool upToHeading) {
  constexpr size_t Enough = 100;
  std::u16string text;
  std::vector<uint32_t> numbers;
  const int end = doc.GetStoryEnd(doc.GetStory(par));
  // The length is checked before a paragraph is added, so the text may end up longer than this.
  // Lines "abc" and "de" give the numbers of "abc" and of "abcde"; a line without letters or
  // digits gives none.
  for (par++; par <= end && text.size() < Enough && !(upToHeading && IsHeading(*doc.Pars[par])); par++) {
    const size_t before = text.size();
    text += GetOwnText(doc, par);
    if (text.size() > before) numbers.push_back(NumberOfText(text));
  }
  return numbers;
}

uint32_t NumberOfTextBelow(TDocModel& doc, int par) {
  const std::vector<uint32_t> numbers =
      IsHeading(*doc.Pars[par]) ? NumbersOfLinesBelow(doc, par, true) : std::vector<uint32_t>();
  return numbers.empty() ? 0 : numbers.back();
}

// Its list and its chapter.
TDeletedBookmark::TPlace FindPlaceOfStep(TDocModel& doc, const TField& bookmark) {
  int par = doc.GetFieldRange(bookmark).Start.Par;
  const int32_t list = doc.Pars[par]->Format[ppList];
  if (IsHeading(*doc.Pars[par]) || list == 0) return {};
  // The chapter is told by the text of the nearest heading above; without one, the first paragraph
  // of the story stands for it.
  const int first = doc.GetStoryStart(doc.GetStory(par));
  while (par > first && !IsHeading(*doc.Pars[par])) par--;
  return {list, NumberOfText(GetOwnText(doc, par))};
}

// What was no list item isn't bound to a place. A step may be followed only in its own list or
// under a heading with the same text.
bool MayFollow(const TDeletedBookmark::TPlace& old, const TDeletedBookmark::TPlace& other) {
  return old.List == 0 || old.List == other.List || old.Chapter == other.Chapter;
}

// How other documents may describe the same text: where its title is a heading only there, or only here.
std::vector<TBookmarkText> DescribeOtherwise(TDocModel& doc, const TField& bookmark, const TBookmarkText& text) {
  const int par = doc.GetFieldRange(bookmark).Start.Par;
  // Where the title is no heading, the same bookmark has 0 for what is below.
  if (text.Below != 0) return {{.Par = text.Par}};
  std::vector<TBookmarkText> others;
  if (IsHeading(*doc.Pars[par])) return others;
  // Where it is a heading, its chapter may end after any of these lines, so each end gets a
  // number.
  for (const uint32_t below : NumbersOfLinesBelow(doc, par, false)) others.push_back({text.Par, below});
  return others;
}

void LeadWaiting(TDocEditing& doc, const auto& findTarget) {
  doc.UpdateFieldIndex();
  // Targets are gathered first and codes edited afterwards, so that no edit disturbs the loop over
  // the fields or the bookmarks that findTarget looks at.
  std::vector<std::pair<TField*, std::u16string>> found;
  for (TField* field : doc.Fields) {
    if (field->Code.find(Sign) == std::u16string::npos) continue;
    const std::u16string name = GetTargetName(*field);
    if (!IsWaitingName(name) || doc.FindBookmark(name)) continue;
    if (const TField* target = findTarget(name)) found.emplace_back(field, target->Code);
  }
  for (const auto& [field, name] : found) doc.EditField(*field, CodeWithTarget(*field, name));
}

}  // namespace

// Each character is mixed in by an xor and a multiplication that wraps at 32 bits, so their order
// counts. Waiting names in saved documents hold digits of the result: with another formula they
// would no longer find their bookmarks.
uint32_t NumberOfText(std::u16string_view text) {
  uint32_t number = 2166136261;
  for (const char16_t c : text) number = (number ^ c) * 16777619;
  return number;
}

// But for the digits: figures are numbered anew when one comes before them.
std::u16string LettersAround(TDocModel& doc, const TField& bookmark) {
  // With a bookmark at the number in "Figure 3: House" this gives "Figure|House", and the same
  // after the figure has become 4. The stroke tells apart bookmarks at different places in one
  // paragraph.
  const TDocPos start = doc.GetFieldRange(bookmark).Start;
  const TFragment par = doc.GetParRange(start.Par);
  std::u16string before = doc.GetText({par.Start, start}, stPlain), behind = doc.GetText({start, par.End}, stPlain);
  for (std::u16string* text : {&before, &behind}) std::erase_if(*text, [](char16_t c) { return !IsCharAlphaW(c); });
  return before + u'|' + behind;
}

TBookmarkText DescribeText(TDocModel& doc, const TField& bookmark) {
  return {.Par = NumberOfText(LettersAround(doc, bookmark)),
          .Below = NumberOfTextBelow(doc, doc.GetFieldRange(bookmark).Start.Par)};
}

// The name is cut, never the end, since IsWaitingName and the functions that take the name apart
// count from the back.
std::u16string WaitingName(const std::u16string& name, const TBookmarkText& text) {
  const std::u16string end = std::u16string(Sign) + Utf8ToWide(std::to_string(ShortNumber(text)));
  return name.substr(0, static_cast<size_t>(MaxBookmarkNameLength) - end.size()) + end;
}

bool IsWaitingName(const std::u16string& name) {
  const size_t end = Sign.size() + DigitCount;
  return name.size() > end && std::u16string_view(name).substr(name.size() - end, Sign.size()) == Sign &&
         std::all_of(name.end() - DigitCount, name.end(), [](char16_t c) { return c >= u'0' && c <= u'9'; });
}

const TField* FindRevised(TDocModel& doc, const std::u16string& waitingName) {
  const TField* own = doc.FindBookmark(std::u16string(NameBeforeSign(waitingName)));
  // The division drops the three digits for what is below: 482913 and 482007 both give 482.
  const bool isSame = own && ShortNumber(DescribeText(doc, *own)) / BelowCount == GetNumber(waitingName) / BelowCount;
  return isSame ? own : nullptr;
}

const TField* TBookmarksByText::Find(const std::u16string& waitingName) {
  // The index is built once and not renewed, and it holds plain pointers: an object of this class
  // is good only while the document's bookmarks stay as they are.
  if (!std::exchange(isRead_, true)) {
    doc_.UpdateFieldIndex();
    for (const TField* each : doc_.Bookmarks) {
      const TBookmarkText text = DescribeText(doc_, *each);
      bookmarks_.emplace(ShortNumber(text), each);
      // One bookmark may stand under several numbers, so that a name made in a document with other
      // headings still finds it.
      for (const TBookmarkText& other : DescribeOtherwise(doc_, *each, text))
        bookmarks_.emplace(ShortNumber(other), each);
    }
  }
  const std::u16string name(NameBeforeSign(waitingName));
  const uint32_t number = GetNumber(waitingName);
  const TField* found = nullptr;
  for (auto [each, end] = bookmarks_.equal_range(number); each != end; ++each) {
    // The very name wins at once; a related one is only kept in case no better comes.
    if (!CompareTextW(each->second->Code, name)) return each->second;
    if (AreOfOneName(each->second->Code, name)) found = each->second;
  }
  return found;
}

void RememberBookmarks(TDocEditing& doc, const TFragment& range) {
  TDeletedBookmarks deleted;
  const auto remember = [&](const TFragment& text) {
    for (const TField* bookmark : doc.CollectFields(text, fkBookmark)) {
      const TFragment own = doc.GetFieldRange(*bookmark);
      // A bookmark that reaches out of the range isn't recorded, as a part of its text stays.
      if (own.Start >= text.Start && own.End <= text.End)
        deleted.emplace(LowerCaseW(bookmark->Code),
                        TDeletedBookmark{DescribeText(doc, *bookmark), LettersAround(doc, *bookmark),
                                         FindPlaceOfStep(doc, *bookmark)});
    }
  };
  remember(range);
  // What belongs to a note reference has a range of its own, so its bookmarks are looked for there
  // as well.
  for (const TField* reference : doc.CollectFields(range, fkNoteRef)) {
    if (reference->Related) remember(doc.GetFieldRange(*reference->Related));
  }
  if (!deleted.empty()) Remember(doc, std::move(deleted));
}

TDeletedBookmarks RecallBookmarks(const TDocEditing& doc) {
  TDeletedBookmarks all;
  FindMemory<TDeletedBookmarks>(doc, [&](const TDeletedBookmarks& deleted) {
    all.insert(deleted.begin(), deleted.end());  // those that went last are there already
    return false;
  });
  return all;
}

void LeadWaitingReferences(TDocEditing& doc) {
  TBookmarksByText bookmarks(doc);
  LeadWaiting(doc, [&](const std::u16string& name) { return bookmarks.Find(name); });
}

void LeadWaitingReferencesTo(TDocEditing& doc, const std::u16string& bookmark) {
  const TField* target = doc.FindBookmark(bookmark);
  LeadWaiting(doc, [&](const std::u16string& name) {
    // The digits don't count here: the name alone decides, whatever text the reference waited for.
    // Without a bookmark of that name the target is null and nothing changes.
    return CompareTextW(std::u16string(NameBeforeSign(name)), bookmark) ? nullptr : target;
  });
}

void LeadToSuccessors(TDocEditing& doc) {
  doc.UpdateFieldIndex();
  std::vector<std::pair<TField*, std::u16string>> lost;
  for (TField* field : doc.Fields) {
    const std::u16string name = GetTargetName(*field);
    if (!name.empty() && !doc.FindBookmark(name)) lost.emplace_back(field, name);
  }
  // The history is searched only when some field names a bookmark that isn't there.
  const TDeletedBookmarks deleted = lost.empty() ? TDeletedBookmarks() : RecallBookmarks(doc);
  if (deleted.empty()) return;
  std::unordered_multimap<uint32_t, const TField*> successors;
  // Only the number of the paragraph is the key: a revised chapter differs in what stands below
  // its heading, and must be found nevertheless.
  for (const TField* each : doc.Bookmarks) successors.emplace(DescribeText(doc, *each).Par, each);
  for (auto& [field, name] : lost) {
    const auto old = deleted.find(LowerCaseW(name));
    if (old == deleted.end()) continue;
    const auto [first, end] = successors.equal_range(old->second.Text.Par);
    // The same text isn't enough, as titles repeat: the name has to be related too, and a step
    // must be in a fitting place. The first that passes is taken; if none does, the field keeps
    // the lost name.
    const auto found = std::find_if(first, end, [&](const auto& each) {
      return AreOfOneName(each.second->Code, name) && MayFollow(old->second.Place, FindPlaceOfStep(doc, *each.second));
    });
    if (found != end) doc.EditField(*field, CodeWithTarget(*field, found->second->Code));
  }
}

void LeadToSuccessorsOfDeleted(TDocEditing& doc) {
  doc.Do.RunChained({}, [&] { doc.Do.Run(daUpdateFields, [&] { LeadToSuccessors(doc); }); });
}
