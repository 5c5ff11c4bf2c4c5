/*
 * Compiles typed text into a list of atoms, runs them over a text with backtracking, and builds
 * replacements from the match. The constructor turns each character, code or wildcard into an
 * atom; a count changes the atom before it. Find tries one start after the other with MatchFrom,
 * which asks Step how far a single repetition reaches. Both the pattern and the text pass through
 * Fold, so they must be folded by the same flags. The resulting TMatch then feeds ReadReplacement,
 * whose parts ExpandReplacement joins into the final text.
 */
#include "proofing/Pattern.h"

#include <algorithm>

#include "document/model/Content.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

namespace {

// The length limit also keeps atom numbers well below 65536, as MatchFrom packs them into 16 bits.
constexpr size_t Many = SIZE_MAX, LongestPattern = 2000;

// The codes that stand for one character: as the text holds it, and as it is typed. 0: it can't be typed.
struct TCharCode {
  char16_t Letter, InText, Typed;
};
constexpr TCharCode CharCodes[] = {
    {u'p', scParEnd, u'\r'},
    {u'l', scLineBreak, u'\v'},
    {u't', scTab, u'\t'},
    {u'n', scColumnBreak, 0x0F},
    {u'm', scPageBreak, u'\f'},
    {u'b', scSectionBreak, 0},
    {u'g', scShape, 0},
    {u's', scNoBreakSpace, 0x00A0},
    {u'~', scNoBreakHyphen, 0x2011},
    {u'-', scOptionalHyphen, 0xAD},
    {u'+', 0x2014, 0x2014},
    {u'=', 0x2013, 0x2013},
    {u'^', u'^', u'^'},
};
constexpr std::u16string_view ClassCodes = u"w?#$uvfed";
constexpr char16_t AnythingInside = u'*';  // a paragraph

// The member chosen is the side to search from: the letter for a code, Typed when compiling,
// InText when a match is put back.
const TCharCode* FindCode(char16_t TCharCode::*member, char16_t value) {
  const auto found = std::find_if(std::begin(CharCodes), std::end(CharCodes),
                                  [&](const TCharCode& code) { return code.*member == value; });
  return found == std::end(CharCodes) ? nullptr : found;
}

// A pasted 0x00A0 becomes scNoBreakSpace, which is what the text holds; characters outside the
// table stay as they are.
char16_t InText(char16_t typed) {
  const TCharCode* code = FindCode(&TCharCode::Typed, typed);
  return code ? code->InText : typed;
}

// A letter of 0 means that "^" was the last character; the message then quotes "^" alone.
[[noreturn]] void RefuseCode(char16_t letter, const char* where) {
  throw TPatternError("\"^" + WideToUtf8({&letter, letter ? 1u : 0u}) + "\" n'est pas un code valide " + where + ".");
}

bool IsMark(char16_t c) { return c >= scParEnd && c <= scRowEnd; }
bool IsLetter(char16_t c) { return !IsWordSeparator(c) && (c < u'0' || c > u'9') && c >= 32; }

// "l'eau" holds the word "eau".
bool IsInWord(const TSearchedText& text, size_t at) {
  // The end of the text and the letters of symbol fonts count as outside a word.
  if (at >= text.Text.size() || text.Signs.contains(at)) return false;
  const char16_t c = text.Text[at];
  return c == scOptionalHyphen || (c >= 32 && c != u'\'' && c != 0x2019 && !IsWordSeparator(c));
}

bool IsOfClass(char16_t letter, char16_t c) {
  switch (letter) {
    case u'w':
      return c == u' ' || c == scTab || c == scNoBreakSpace || (c >= 0x2000 && c <= 0x200A) || c == 0x202F;
    case u'#':
      return c >= u'0' && c <= u'9';
    case u'$':
      return IsLetter(c);
    case u'u':
      return IsUpperCaseCharW(c);
    case u'v':
      return IsLowerCaseCharW(c);
    case u'?':  // notes and pictures would go unseen with what replaces a letter
      return !IsMark(c) && c != scNoteMark && c != scShape;
    default:
      // Also serves "*", which therefore stops at a paragraph end but, unlike "?", takes notes and
      // pictures.
      return !IsMark(c);
  }
}

// The letter of a code is skipped: "^t" holds no word, "a^t" does.
bool HoldsWord(std::u16string_view text) {
  for (size_t at = 0; at < text.size(); at++) {
    if (text[at] == u'^')
      at++;  // a code
    else if (IsCharAlphaNumericW(text[at]))
      return true;
  }
  return false;
}

}  // namespace

// --- Compiling

TPattern::TPattern(std::u16string_view typed, int flags) : flags_(flags) {
  const std::u16string text = WithJoinedAccents(typed);
  if (text.size() > LongestPattern) throw TPatternError("Le texte à rechercher est trop long.");
  // Must be known before the first atom is made, because Fold reads it.
  holdsWord_ = HoldsWord(text);
  // With wildcards "<" and ">" do this job, and they are stricter (see MatchFrom).
  const bool wholeWord = flags & ffWholeWord && !(flags & ffWildcards) && !text.empty();
  if (wholeWord) atoms_.push_back({TAtom::WordStart});
  std::vector<char16_t> openGroups;
  for (size_t at = 0; at < text.size();) {
    if (text[at] == u'^') {
      AddCode(at + 1 < text.size() ? text[at + 1] : 0);
      at += 2;
    } else if (flags & ffWildcards) {
      AddWildcard(text, at, openGroups);
    } else {
      atoms_.push_back({TAtom::Char, Fold(InText(text[at++]))});
    }
  }
  if (!openGroups.empty()) throw TPatternError("Il manque une parenthèse fermante dans le texte à rechercher.");
  if (wholeWord) atoms_.push_back({TAtom::WordEnd});
  // At least one character, and as many as Step allows: this finds a run by its format alone.
  if (text.empty()) atoms_.push_back({.Kind = TAtom::Class, .Code = AnythingInside, .Max = Many});
}

void TPattern::AddCode(char16_t letter) {
  if (const TCharCode* code = FindCode(&TCharCode::Letter, letter)) {
    // A set, since a Char would be folded: "^s" finds just the no-break space, while a typed one
    // also finds a plain blank.
    atoms_.push_back({.Kind = TAtom::Set, .Ranges = {code->InText, code->InText}});  // exactly this one
  } else if (letter && ClassCodes.find(letter) != std::u16string_view::npos) {
    // "^w" takes a whole run of blanks, the other classes one character.
    atoms_.push_back({.Kind = TAtom::Class, .Code = letter, .Max = letter == u'w' ? Many : 1});
  } else {
    RefuseCode(letter, "dans une recherche");
  }
}

void TPattern::AddWildcard(std::u16string_view text, size_t& at, std::vector<char16_t>& openGroups) {
  switch (const char16_t c = text[at++]) {
    case u'?':
      return atoms_.push_back({TAtom::Class, u'?'});
    case u'*':
      // Lazy when something follows: "a*b" finds "axb" in "axbxb". At the end of the pattern it
      // takes the rest of the paragraph instead, where lazy would stop at nothing.
      return atoms_.push_back(
          {.Kind = TAtom::Class, .Code = AnythingInside, .Min = 0, .Max = Many, .Lazy = at < text.size()});
    case u'<':
      return atoms_.push_back({TAtom::WordStart});
    case u'>':
      return atoms_.push_back({TAtom::WordEnd});
    case u'[':
      return atoms_.push_back(ParseSet(text, at));
    case u'@':
    case u'{':
      return ParseCount(text, at);
    case u'(':
      if (groups_ == 9) throw TPatternError("Le texte à rechercher ne peut pas contenir plus de neuf parenthèses.");
      // Numbers follow the opening brackets, and the stack closes the innermost: in "(a(b))" \1 is
      // the outer group and \2 the inner.
      openGroups.push_back(static_cast<char16_t>(groups_++));
      return atoms_.push_back({TAtom::GroupStart, openGroups.back()});
    case u')':
      if (openGroups.empty()) throw TPatternError("Il manque une parenthèse ouvrante dans le texte à rechercher.");
      atoms_.push_back({TAtom::GroupEnd, openGroups.back()});
      return openGroups.pop_back();
    default:
      return atoms_.push_back({TAtom::Char, Fold(InText(c == u'\\' && at < text.size() ? text[at++] : c))});
  }
}

TPattern::TAtom TPattern::ParseSet(std::u16string_view text, size_t& at) const {
  TAtom set{.Kind = TAtom::Set, .Negated = at < text.size() && text[at] == u'!'};
  at += set.Negated;
  const auto next = [&] {
    const char16_t c = text[at++];
    // A last character can't escape anything; it is returned as it is, and the missing "]" is
    // reported below.
    if (at == text.size() || (c != u'^' && c != u'\\')) return InText(c);
    const TCharCode* code = FindCode(&TCharCode::Letter, text[at]);
    if (c == u'^' && !code) RefuseCode(text[at], "entre crochets");
    return c == u'^' ? (at++, code->InText) : text[at++];
  };
  while (at < text.size() && text[at] != u']') {
    const char16_t first = next();
    // A hyphen right before "]" stands for itself: "[a-]" holds "a" and "-".
    const bool range = at + 1 < text.size() && text[at] == u'-' && text[at + 1] != u']';
    set.Ranges += {first, range ? (at++, next()) : first};
  }
  // Steps over the "]", or finds that the text ended without one.
  if (at++ == text.size() || set.Ranges.empty()) throw TPatternError("Des crochets sont vides ou ne sont pas fermés.");
  return set;
}

// "@", "{2}", "{2,}" or "{2;5}", behind what it counts.
void TPattern::ParseCount(std::u16string_view text, size_t& at) {
  int min = 1, max = INT32_MAX;
  if (text[at - 1] == u'{') {
    const size_t end = std::min(text.find(u'}', at), text.size());
    const std::u16string_view inside = text.substr(at, end - at);
    const size_t comma = inside.find_first_of(u",;");
    // What isn't a number becomes -1 and is refused below, like a missing "}". For "2;5" the
    // separator is at 1, which gives 2 and 5; for "2," nothing follows it, so there is no upper
    // limit.
    max = min = end < text.size() ? StrToIntDefW(inside.substr(0, comma), -1) : -1;
    if (comma != inside.npos) max = comma + 1 == inside.size() ? INT32_MAX : StrToIntDefW(inside.substr(comma + 1), -1);
    at = end + 1;
  }
  // Relies on the order of TKind: those up to Class take a character, while word limits and groups
  // can't be repeated. "{0}" and "{5,2}" are refused, "{0,3}" is allowed.
  if (atoms_.empty() || atoms_.back().Kind > TAtom::Class || min < 0 || max < std::max(min, 1)) {
    throw TPatternError("Un nombre de répétitions s'écrit après un caractère, par exemple a@, a{2} ou a{2,5}.");
  }
  // The count belongs to the last atom alone: "ab{2}" finds "abb".
  atoms_.back().Min = static_cast<size_t>(min);
  atoms_.back().Max = static_cast<size_t>(max);
}

// --- Matching

char16_t TPattern::Fold(char16_t c) const {
  const bool exact = flags_ & ffExactMatch;
  // Without a word, an exact search is about the signs themselves: a curly apostrophe then doesn't
  // find a straight one. With a word, these shapes are levelled and just the case is kept.
  if (exact && !holdsWord_) return c;
  if (c == scNoBreakSpace || c == 0x202F) return u' ';
  if (c == scNoBreakHyphen) return u'-';
  if (c == 0x2018 || c == 0x2019) return u'\'';
  if (c == 0x201C || c == 0x201D) return u'"';
  if (exact) return c;
  if (c < 128) return c >= u'A' && c <= u'Z' ? c + 32 : c;
  if (c == u'º') return u'°';  // some write "n° 12" with the one, some with the other
  if (c == u'ς') return u'σ';  // the same letter at the end of a word
  return LowerCaseCharW(c);
}

size_t TPattern::Step(const TAtom& atom, const TSearchedText& searched, size_t at) const {
  const std::u16string& text = searched.Text;
  // 0 can mean failure because the place behind a character is at least 1.
  if (at >= std::min(text.size(), searched.End) || (!searched.Allowed.empty() && !searched.Allowed[at])) return 0;
  auto [c, end] = ReadWithAccents(text, at);
  if (const auto sign = searched.Signs.find(at); sign != searched.Signs.end())
    c = sign->second < 0x10000 ? static_cast<char16_t>(sign->second) : u'\0';
  // Stops between the halves of a surrogate pair, because the pattern has a Char for each half.
  // Sets and classes take both at once, hence "behind".
  if (atom.Kind == TAtom::Char) return Fold(c) == atom.Code ? end : 0;
  const size_t behind = end + (c >= 0xD800 && c < 0xDC00 && end < text.size());
  if (atom.Kind == TAtom::Class) {
    const bool object = atom.Code == u'f' || atom.Code == u'e' || atom.Code == u'd';
    return object ? searched.ObjectEnd(static_cast<char>(atom.Code), at) : IsOfClass(atom.Code, c) ? behind : 0;
  }
  const auto holds = [&](char16_t x) {
    for (size_t i = 0; i < atom.Ranges.size(); i += 2) {
      if (x >= atom.Ranges[i] && x <= atom.Ranges[i + 1]) return true;
    }
    return false;
  };
  // Ranges are stored unfolded, so both cases are tried: "[A-C]" finds "b" through "B".
  const bool in = holds(c) || (!(flags_ & ffExactMatch) && (holds(LowerCaseCharW(c)) || holds(UpCaseCharW(c))));
  // "[!a]" is held to what "?" takes, so it can't swallow a paragraph end, a note or a picture.
  return (atom.Negated ? !in && IsOfClass(u'?', c) : in) ? behind : 0;
}

// What failed once at a place fails there again: so no pattern takes more than its length times that of the text.
bool TPattern::MatchFrom(size_t index, const TSearchedText& text, size_t at, TMatch& match, TFailures& failures) const {
  // Simple atoms are handled in this loop; those with a count call the function again for the rest
  // of the pattern.
  for (; index < atoms_.size(); index++) {
    const TAtom& atom = atoms_[index];
    if (atom.Kind == TAtom::GroupStart || atom.Kind == TAtom::GroupEnd) {
      // A failed try may leave places here, but the try that succeeds passes each group again and
      // overwrites them.
      auto& group = match.Groups[atom.Code];
      (atom.Kind == TAtom::GroupStart ? group.first : group.second) = at;
    } else if (atom.Kind == TAtom::WordStart || atom.Kind == TAtom::WordEnd) {
      const bool before = at > 0 && IsInWord(text, at - 1), behind = IsInWord(text, at);
      const bool outside = atom.Kind == TAtom::WordStart ? before : behind;
      const bool inside = atom.Kind == TAtom::WordStart ? behind : before;
      // With wildcards there must be a real word limit here. A whole word search merely refuses to
      // cut a word: "eau" fails in "tableau", while "(a" may begin at its bracket.
      if (flags_ & ffWildcards ? outside || !inside : outside && inside) return false;
    } else if (atom.Min == 1 && atom.Max == 1) {
      // A hyphen that only shows at the end of a line doesn't divide its word.
      while (at > match.From && at < text.Text.size() && text.Text[at] == scOptionalHyphen && !Step(atom, text, at))
        at++;
      // Hyphens were skipped only behind the first character and where the atom doesn't take them,
      // so "^-" still finds them.
      if (at = Step(atom, text, at); at == 0) return false;
    } else {
      // A success ends the search, so a pair that is already in the set must have failed.
      const auto goesOn = [&](size_t place) {
        return failures.insert(uint64_t{place} << 16 | index).second &&
               MatchFrom(index + 1, text, place, match, failures);
      };
      std::vector<size_t> ends;
      for (size_t count = 0;; count++) {
        if (count >= atom.Min && atom.Lazy && goesOn(at)) return true;
        if (count >= atom.Min && !atom.Lazy) ends.push_back(at);
        if (count == atom.Max || (at = Step(atom, text, at)) == 0) break;
      }
      // Longest first: "a{2,3}" on "aaaa" tries three, then two. The ends are kept because a step
      // can cover several characters.
      return std::any_of(ends.rbegin(), ends.rend(), goesOn);
    }
  }
  match.To = at;
  // An empty match is refused, so a caller that goes on from To can't stand still.
  return at > match.From;
}

std::optional<TMatch> TPattern::Find(const TSearchedText& text, size_t from, size_t to) const {
  TFailures failures;
  TMatch match;
  // "to" limits where a match begins; how far it reaches is up to End.
  for (match.From = from; match.From < std::min(to, text.Text.size()); match.From++) {
    if (MatchFrom(0, text, match.From, match, failures)) return match;
    // Forgetting failures costs at most some repeated work and keeps the set small in a long text.
    if (!failures.empty() && IsMark(text.Text[match.From])) failures = {};
  }
  return std::nullopt;
}

// --- Replacing

bool IsReplacementCode(char16_t letter) {
  const TCharCode* code = FindCode(&TCharCode::Letter, letter);
  return letter == u'&' || letter == u'c' || (code && code->Typed);
}

bool PastesClipboard(std::u16string_view replacement, int flags) {
  for (size_t at = 0; at < replacement.size(); at++) {
    if (replacement.substr(at, 2) == u"^c") return true;
    // Skips what is escaped, so that "^^c" is a caret and a "c", not the clipboard.
    if (replacement[at] == u'^' || (replacement[at] == u'\\' && flags & ffWildcards)) at++;
  }
  return false;
}

std::vector<TReplacementPart> ReadReplacement(std::u16string_view replacement, int flags, const TMatch& match) {
  std::vector<TReplacementPart> parts(1);
  // An empty range opens no new part; the text after it joins the one before.
  const auto addFound = [&](size_t from, size_t to) {
    parts.back().From = from;
    parts.back().To = to;
    if (from < to) parts.emplace_back();
  };
  for (size_t at = 0; at < replacement.size(); at++) {
    const char16_t c = replacement[at], next = at + 1 < replacement.size() ? replacement[at + 1] : 0;
    // Taken anew for each character, since addFound may move the parts.
    std::u16string& typed = parts.back().Typed;
    if (c == u'\\' && flags & ffWildcards && next) {
      const bool group = next >= u'1' && next <= u'9';
      if (group)
        addFound(match.Groups[next - u'1'].first, match.Groups[next - u'1'].second);
      else
        typed += next;
    } else if (c == u'^' && next == u'&') {
      addFound(match.From, match.To);
    } else if (c == u'^' && next == u'c') {
      typed += ClipboardPlace;
    } else if (c == u'^') {
      // Refuses codes that can't be typed, such as "^g", and a "^" at the end.
      if (!IsReplacementCode(next)) RefuseCode(next, "dans un remplacement");
      typed += FindCode(&TCharCode::Letter, next)->Typed;
    } else {
      typed += c;
      continue;
    }
    at++;
  }
  // "<^&>" has given "<" with the match, then ">"; this last part gets an empty range, whatever an
  // empty group left in it.
  parts.back().From = parts.back().To = match.To;
  return parts;
}

std::u16string ExpandReplacement(const std::vector<TReplacementPart>& parts, std::u16string_view text,
                                 std::vector<size_t>& sources) {
  std::u16string result;
  for (const auto& [typed, from, to] : parts) {
    result += typed;
    // Marks the typed characters with npos. sources must come in empty to stay as long as the
    // result.
    sources.resize(result.size(), text.npos);
    for (size_t at = from; at < to; at++) {
      const char16_t c = text[at];
      const TCharCode* code = c < 32 ? FindCode(&TCharCode::InText, c) : nullptr;
      // Control characters return in the form they are typed in; those without one, such as
      // scShape, are dropped.
      if (c < 32 && !(code && code->Typed)) continue;
      result += code ? code->Typed : c;
      sources.push_back(at);
    }
  }
  return result;
}
