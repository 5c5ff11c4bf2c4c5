#include "formats/addresses/Addressee.h"

#include <algorithm>
#include <array>
#include <set>

#include "document/model/DocModel.h"
#include "formats/addresses/AddressBooks.h"
#include "formats/addresses/LetterLines.h"
#include "platform/Nls.h"

namespace {

using TLines = std::vector<std::u16string>;

// --- The line with the town

// 9 stands for a digit, A for a capital, a for any letter.
constexpr std::u16string_view TownBeginnings[] = {u"99999 a", u"99 999 a", u"999 99 a", u"99-999 a", u"9999-999 a"};
constexpr std::u16string_view TownEnds[] = {u"A9 9AA",  u"A99 9AA",  u"AA9 9AA", u"AA99 9AA",
                                            u"A9A 9AA", u"AA9A 9AA", u"A9A 9A9", u", AA 99999"};
constexpr std::u16string_view ShortTownBeginning = u"9999 A";  // a number and its street may look like that

bool IsCapital(char16_t c) { return IsCharAlphaW(c) && LCMapCharW(LOCALE_USER_DEFAULT, LCMAP_LOWERCASE, c) != c; }

bool IsLike(std::u16string_view text, std::u16string_view pattern) {
  return std::ranges::equal(text, pattern, [](char16_t c, char16_t wanted) {
    return wanted == u'9'   ? c >= u'0' && c <= u'9'
           : wanted == u'A' ? IsCapital(c)
           : wanted == u'a' ? IsCharAlphaW(c)
                            : c == wanted;
  });
}

bool BeginsLike(std::u16string_view text, std::u16string_view pattern) {
  return IsLike(text.substr(0, pattern.size()), pattern);
}

bool EndsLike(std::u16string_view text, std::u16string_view pattern) {
  if (text.size() < pattern.size()) return false;
  const size_t start = text.size() - pattern.size();
  return IsLike(text.substr(start), pattern) && (start == 0 || pattern[0] == u',' || text[start - 1] == u' ');
}

enum TTownSign { tsNone, tsPerhaps, tsSure };

TTownSign FindTown(std::u16string_view line) {
  bool abroad = false;  // "CH-2800 Delémont"
  for (const std::u16string_view country : {u"A-9", u"AA-9"}) {
    if (!BeginsLike(line, country)) continue;
    line.remove_prefix(country.size() - 1);
    abroad = true;
  }
  const auto begins = [](std::u16string_view text) {
    return std::ranges::any_of(TownBeginnings, [&](auto pattern) { return BeginsLike(text, pattern); });
  };
  if (begins(line) || std::ranges::any_of(TownEnds, [&](auto pattern) { return EndsLike(line, pattern); }))
    return tsSure;
  for (size_t at = 0; (at = line.find_first_of(u",·•|–", at + 1)) != line.npos;) {  // "Rue Haute 2, 1000 Bruxelles"
    const std::u16string_view rest = line.substr(std::min(line.find_first_not_of(u' ', at + 1), line.size()));
    if (begins(rest) || BeginsLike(rest, ShortTownBeginning)) return tsSure;
  }
  if (!BeginsLike(line, ShortTownBeginning)) return tsNone;
  return abroad ? tsSure : tsPerhaps;
}

// The country or the island may follow the town, but no telephone, date or subject.
bool IsCountry(std::u16string_view line) {
  return std::ranges::all_of(line, [](char16_t c) {
    return IsCharAlphaW(c) || std::u16string_view(u" -.'’()\u2011").find(c) != std::u16string_view::npos;
  });
}

// Where the text begins; behind the last line when it doesn't. In an address, all lines would end with commas, or a
// town would follow.
size_t FindGreeting(const TLines& lines) {
  constexpr size_t LinesToTown = 6;
  const auto endsWithComma = [&](size_t i) { return i < lines.size() && lines[i].ends_with(u','); };
  const auto leadsToTown = [&](size_t i) {
    for (const size_t end = std::min(i + LinesToTown, lines.size()); i < end; i++) {
      if (lines[i].empty() || lines[i].ends_with(u'.')) return false;  // a sentence
      if (FindTown(lines[i]) != tsNone) return true;
    }
    return false;
  };
  bool mayBegin = true;  // at the first line of some, or behind a town
  for (size_t i = 0; i < lines.size(); i++) {
    if (IsGreeting(lines[i])) return i;
    const bool alone = endsWithComma(i) && !endsWithComma(i + 1) && (i == 0 || !endsWithComma(i - 1));
    if (mayBegin && alone && !leadsToTown(i + 1)) return i;
    const bool first = i == 0 || lines[i - 1].empty();
    mayBegin = lines[i].empty() || FindTown(lines[i]) != tsNone || (mayBegin && !first);
  }
  return lines.size();
}

// --- Addresses

// The lines hold no empty one. Several addresses may stand one right below the other.
void TakeAddresses(const TLines& lines, TAddresses& found) {
  constexpr size_t MostLines = 8;
  std::vector<size_t> towns;
  const bool sure = std::ranges::any_of(lines, [](const std::u16string& line) { return FindTown(line) == tsSure; });
  for (size_t i = 0; i < lines.size(); i++) {
    if (FindTown(lines[i]) != (sure ? tsSure : tsPerhaps)) continue;
    if (!towns.empty() && (!sure || towns.back() + 1 == i)) towns.pop_back();  // that was the street
    towns.push_back(i);
  }
  size_t first = 0;
  for (const size_t town : towns) {
    size_t end = town + 1;
    while (town == towns.back() && end < lines.size() && IsCountry(lines[end])) end++;
    if (town > first && end - first <= MostLines) {
      TLines address;
      for (size_t i = first; i < end; i++) {  // the town ends what an envelope says: the person stands below the firm
        const bool moves = i > town && NamesPerson(lines[i]);
        address.insert(moves ? address.begin() + 1 : address.end(), lines[i]);
      }
      std::u16string& text = found.emplace_back(address[0]);
      for (size_t i = 1; i < address.size(); i++) text += u"\r\n" + address[i];
    }
    first = end;
  }
}

// Lines that belong together. A tab parts the sender's from the addressee's beside them.
class TLetterHead {
 public:
  TAddresses Addresses;
  bool HasTown = false;  // in the lines since the last end

  void Add(const TLines& parts) {
    for (size_t i = 0; i < columns_.size(); i++) {
      // What stands beside "Objet :" belongs to it.
      const bool isNote = i < parts.size() && (IsNoteOfLetter(parts[i]) || (i > 0 && parts[0].ends_with(u':')));
      columns_[i].push_back(i < parts.size() && !isNote ? parts[i] : u"");
      hasContact_[i] |= i < parts.size() && IsContact(parts[i]);
      HasTown |= FindTown(columns_[i].back()) != tsNone;
    }
  }
  // Answers whether the text has begun: with a salutation.
  bool End() {
    const size_t text = std::min(FindGreeting(columns_[0]), FindGreeting(columns_[1]));
    const bool begun = text < columns_[0].size();
    // In German letters the sender's may be the one beside, with telephone and all.
    if (hasContact_[1] && !hasContact_[0]) std::swap(columns_[0], columns_[1]);
    hasContact_ = {};
    for (TLines& column : columns_) {
      column.resize(text);
      column.emplace_back();
      for (auto from = column.begin(), to = from; from != column.end(); from = to + 1) {
        to = std::find(from, column.end(), std::u16string());
        TakeAddresses({from, to}, Addresses);
      }
      column.clear();
    }
    HasTown = false;
    return begun;
  }

 private:
  std::array<TLines, 2> columns_;  // equally long
  std::array<bool, 2> hasContact_{};
};

// --- The letter

// What stands between the tabs of a line; nothing but the first part may be empty.
TLines SplitAtTabs(TDocModel& doc, int par, std::u16string_view text, size_t from, size_t end) {
  TLines parts;
  for (size_t to; from <= end; from = to + 1) {
    to = std::min(text.find(char16_t{scTab}, from), end);
    const TFragment range = MakeParFragment(par, static_cast<int32_t>(from), static_cast<int32_t>(to));
    std::u16string part = CleanAddress(doc.GetText(range, stPlain | stHyphens));
    if (parts.empty() || !part.empty()) parts.push_back(std::move(part));
  }
  return parts;
}

// Articles with their numbers and prices
bool IsTableRow(const TLines& parts) {
  return parts.size() > 2 || parts.back().ends_with(u'€') || EndsLike(parts.back(), u",99");
}

bool LooksLike(const TPar& par, const TPar& other) {
  return std::ranges::all_of(std::array{ppStyle, ppAlignment, ppLeftIndent, ppSpaceBefore},
                             [&](TParProp prop) { return par.Format[prop] == other.Format[prop]; });
}

// Apart by its place or by a gap, though of the same kind
bool StandsApart(const TPar& par, const TPar& before) {
  constexpr int32_t Shift = 360, Gap = 120;  // twips
  const auto measure = [](const TPar& of, TParProp prop) { return std::max(0, of.Format[prop]); };
  const auto side = [](const TPar& of) {
    const int32_t alignment = of.Format[ppAlignment];
    return alignment == paCenter || alignment == paRight ? alignment : paLeft;
  };
  return side(par) != side(before) || std::abs(measure(par, ppLeftIndent) - measure(before, ppLeftIndent)) >= Shift ||
         measure(par, ppSpaceBefore) - measure(before, ppSpaceBefore) >= Gap ||
         measure(before, ppSpaceAfter) - measure(par, ppSpaceAfter) >= Gap;
}

// A document may hold several, each on pages of its own.
std::vector<TFragment> FindLetters(TDocModel& doc) {
  std::vector<TFragment> letters(1);
  const auto part = [&](const TDocPos& place) {
    letters.back().End = place;
    letters.push_back({place, place});
  };
  const int last = doc.GetStoryEnd(stMainText);
  for (int par = 0; par <= last; par++) {
    const TPar& here = *doc.Pars[par];
    if (par > 0 && here.Format[ppPageBreakBefore] == 1) part({par, 0});
    if (!here.HoldsBreak(true)) continue;
    const std::u16string text = here.GetText();
    for (size_t at = 0; (at = text.find(char16_t{scPageBreak}, at)) != text.npos;)
      part({par, static_cast<int32_t>(++at)});
    const TSection* ended = here.EndsWithMark(scSectionBreak) ? here.GetSectionBreak() : nullptr;
    if (ended && ended->Format.BreakKind != sbContinuous) part({par + 1, 0});
  }
  letters.back().End = {last + 1, 0};
  return letters;
}

std::u16string ReadAddressee(TDocModel& doc, const TFragment& letter, std::u16string_view own) {
  constexpr int MostPars = 30;
  constexpr size_t LongestLine = 80;  // of an address
  TLetterHead head;
  bool inText = false;
  const int first = letter.Start.Par, last = std::min(letter.End.Par - (letter.End.Offset == 0), first + MostPars);
  for (int par = first; par <= last && !inText; par++) {
    const TPar& here = *doc.Pars[par];
    const TPar& before = *doc.Pars[std::max(first, par - 1)];
    const bool otherCell = before.EndsWithMark(scCellEnd) || before.Format[ppInTable] != here.Format[ppInTable];
    if (otherCell || StandsApart(here, before) || (head.HasTown && !LooksLike(here, before))) inText = head.End();
    std::u16string text = here.GetText();
    if (par == letter.End.Par) text.resize(static_cast<size_t>(letter.End.Offset));
    for (size_t from = par == first ? static_cast<size_t>(letter.Start.Offset) : 0, end; from < text.size() && !inText;
         from = end + 1) {
      end = std::min(text.find(char16_t{scLineBreak}, from), text.size() - 1);
      const TLines parts = SplitAtTabs(doc, par, text, from, end);
      const bool isLong = std::ranges::any_of(parts, [](const auto& part) { return part.size() > LongestLine; });
      if (isLong || IsTableRow(parts) || parts.back().empty())
        inText = head.End() || (isLong && !head.Addresses.empty());
      else
        head.Add(parts);
    }
  }
  head.End();
  std::erase(head.Addresses, own);
  return head.Addresses.empty() ? u"" : head.Addresses.back();
}

}  // namespace

std::u16string FindAddressee(TDocModel& doc, const TDocPos& place, std::u16string_view own) {
  std::set<std::u16string> found;
  for (const TFragment& letter : FindLetters(doc)) {
    std::u16string addressee = ReadAddressee(doc, letter, own);
    if (addressee.empty()) continue;
    if (letter.Start <= place && place < letter.End) return addressee;
    found.insert(std::move(addressee));
  }
  return found.size() == 1 ? *found.begin() : u"";
}
