// The rules for quotation marks, and for the spaces beside punctuation.
#include <algorithm>

#include "foundation/managers/Tabs.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Nls.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/Rules.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

// At gives 0 outside the paragraph, and 0 is in none of the sets used here, so callers may look
// past both ends.
bool IsOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }
bool IsBlank(char16_t c) { return BlankChars.Contains(c); }

// The first argument of GetQuote asks for the single quote, the second for the closing one.
bool IsOpeningQuote(const TRuleSite& site, char16_t c) { return c == site.Options().GetQuote(false, false); }
bool IsClosingQuote(const TRuleSite& site, char16_t c) { return c == site.Options().GetQuote(false, true); }

// A no-break space may stand in the text as the internal code or as the Unicode sign; both count.
bool IsNoBreak(char16_t c) { return c == scNoBreakSpace || c == u'\u00A0'; }

// A quotation has begun with such quotes, and waits for its end.
bool IsQuotationOpen(const TRuleSite& site, int32_t index, bool single) {
  const TAutocorrectLangOptions& options = site.Options();
  for (int32_t at = index - 1; at >= 0; at--) {
    const char16_t c = site.At(at);
    // The nearest quote of the same kind decides, and straight ones are passed over. Where a
    // language opens and closes with the same sign, this first test wins and the quotation counts
    // as open.
    if (c == options.GetQuote(single, false)) return true;
    if (c == options.GetQuote(single, true)) return false;
  }
  return false;
}

// Nothing but its end can stand in front of a blank or a full stop.
bool EndsQuotation(const TRuleSite& site, int32_t index, bool single, int32_t behind) {
  // What follows is looked up at "behind" and not at index + 1, because a quote may have brought a
  // no-break space that has to be skipped.
  const char16_t next = site.At(behind);
  return (CodeOrBlankChars.Contains(next) || IsOneOf(next, u",;:.!?…)]}")) && IsQuotationOpen(site, index, single);
}

// In «le mot"oui"» a blank was forgotten, and the first quote looked like the end of a quotation.
bool OpensBehindWord(const TRuleSite& site, int32_t before, int32_t quote) {
  // The sign before is given apart from the quote, since a no-break space may stand between them.
  return IsWordLetter(site.At(before)) && IsWordLetter(site.At(quote + 1)) && !IsQuotationOpen(site, quote, false);
}

// Decides whether the quote at index closes. The order of the tests counts: in a finished text
// what follows the quote is asked first, then come the French apostrophes, the joining signs and
// the class of what stands before. A true for a single quote may also mean an apostrophe;
// FindQuote tells the two apart by whether a quotation is open.
bool IsClosingQuotePosition(const TRuleSite& site, int32_t index) {
  constexpr std::u16string_view joints = u"-–—:=/<";  // "pseudo-«expert»", "répondit :«Oui»"
  const char16_t quote = site.At(index), before = site.At(index - 1);
  const bool single = quote == u'\'';
  if (!site.Typing && EndsQuotation(site, index, single, index + 1)) return true;
  if (!site.Typing && !single && OpensBehindWord(site, index - 1, index)) return false;
  if (site.Options().Language == plFrench && IsOneOf(before, u"'‘’")) {
    // A quotation stands behind an elision, as in "l'‘ami’". Other apostrophes are doubled, as in "y''" and "30''".
    const bool opened = before == u'‘' || index == 1 || CodeOrBlankChars.Contains(site.At(index - 2));
    return single && !opened && !EndsElision(TWordBounds{0, index - 1}.In(site.Text), site.Language);
  }
  const bool joins = IsOneOf(before, joints) || before == scNoBreakHyphen || (!single && IsOneOf(before, u",;"));
  // Behind a joining sign both are possible, so only an open quotation makes it an end: "«pseudo-"
  // followed by a quote closes, "pseudo-" alone lets it open.
  if (joins) return IsQuotationOpen(site, index, single);
  if (site.Seams().LeftOf(index) > smOpening || before == quote) return true;
  // Holds for double quotes only. A single one behind a blank may still close what is open, or
  // else it opens, as the last line decides.
  if (!single && (index == 0 || CodeOrBlankChars.Contains(before) || IsOneOf(before, u"([{"))) return false;
  return IsQuotationOpen(site, index, single);
}

// In text that came with straight quotes, or got them back, the end of a quotation is like its beginning.
bool HasBegunStraight(const TRuleSite& site, int32_t index) {
  bool begun = false;
  for (int32_t at = index - 1; at >= 0; at--) {
    if (IsOpeningQuote(site, site.At(at)) || IsClosingQuote(site, site.At(at))) break;
    // Each straight quote turns the state, so after an odd number of them a quotation is waiting.
    // In 15" the quote stands behind a figure and isn't counted.
    if (site.At(at) == u'"' && !IsDigit(site.At(at - 1))) begun = !begun;
  }
  return begun;
}

// 15" and y": inches, seconds or a second derivative, unless a quotation waits for its end.
bool IsMeasure(const TRuleSite& site, int32_t index) {
  const char16_t before = site.At(index - 1);
  // One letter with a blank or a code before it, as the "y" of y"; the last letter of a longer
  // word doesn't count.
  const bool alone = IsWordLetter(before) && CodeOrBlankChars.Contains(site.At(index - 2));
  return site.At(index) == u'"' && (IsDigit(before) || alone) && !IsQuotationOpen(site, index, false);
}

// ":-)", ":P", and behind a blank also ":p" and ":'(".
bool IsSmiley(const TRuleSite& site, int32_t at) {
  const char16_t mouth = site.At(at + 1), next = site.At(at + 2);
  // "at" is the place of the eyes. A letter behind the mouth rules a smiley out, so ":Paris" is
  // none though "P" is a mouth.
  if (!IsOneOf(site.At(at), u":;") || IsWordLetter(next)) return false;
  if (IsOneOf(mouth, u"-()DP")) return true;
  const bool isAlone = at == 0 || IsBlank(site.At(at - 1));
  return isAlone && (IsOneOf(mouth, u"poOsS/|*") || (IsOneOf(mouth, u"'‘’") && IsOneOf(next, u"()")));
}

// What stands for more letters or figures: "'tis", "'68", "'90s".
bool IsShortened(const TRuleSite& site, std::u16string_view word) {
  constexpr std::u16string_view english = u"em til tis tisn't twas twasn't twere twill twould tain't bout neath gainst",
                                german = u"s n ne nem nen ner nes ran rauf raus rein rum runter",
                                dutch = u"s t n k m r", decades = u"s er ern ers ard ards";
  const std::u16string small = NormalizeWord(LowerCaseW(word));
  // When the word is all figures, the search gives npos, and the min makes it the whole length.
  // "68" is then accepted at once, "90s" by its two figures and the ending "s", while "1990s" has
  // four figures and fails.
  const size_t digits = std::min(small.find_first_not_of(u"0123456789"), small.size());
  if (digits > 0) return digits == small.size() || (digits == 2 && IsAmong(small.substr(digits), decades));
  switch (site.Options().Language) {
    case plEnglish:
      return IsAmong(small, english);
    case plGerman:
      return IsAmong(small, german);
    case 0x13:  // Dutch
      return IsAmong(small, dutch);
    default:
      return false;
  }
}

// Such a word begins with an apostrophe, though it looked like an opening quote.
TFinding FindLeadingApostrophe(const TRuleSite& site) {
  const char16_t opening = site.Options().GetQuote(true, false), closing = site.Options().GetQuote(true, true);
  // The sign just passed stands at Offset - 1, so the quote in question is the one before it: in
  // "s''(" it is the second apostrophe, with the bracket at Offset - 1.
  const int32_t quote = site.Offset - 2;  // "s''(t)", ":'(": what looked like an elision or an opening quote was none
  const bool follows = site.At(quote - 1) == u'’' || IsSmiley(site, quote - 1);
  if (site.At(quote) == u'‘' && follows && !IsWordLetter(site.At(quote + 1)))
    return site.Replacing(quote, quote + 1, u"’");
  const TWordBounds bounds = site.Word();
  const std::u16string_view word = bounds.In(site.Text);
  // Only where the closing single quote isn't ’ itself can an apostrophe inside a word have been
  // taken for the end of a quotation. At the very end of the word the sign is left alone, since
  // there it may really close.
  const size_t joint = closing == u'’' ? word.npos : word.find(closing);
  if (joint != word.npos && joint + 1 < word.size()) {  // ‚Gib’s mir!‘
    const int32_t at = bounds.From + static_cast<int32_t>(joint);
    return site.Replacing(at, at + 1, u"’");
  }
  const char16_t before = site.At(bounds.From - 1);
  // A word with a quote or apostrophe on its other side too looks quoted, so its first sign stays
  // an opening quote.
  if (word.empty() || !(before == u'\'' || before == opening) || IsOneOf(site.At(bounds.To), u"'’") ||
      site.ContinuesAddress(bounds.From - 1))
    return {};
  return IsShortened(site, word) ? site.Replacing(bounds.From - 1, bounds.From, u"’") : TFinding();
}

// "rock 'n' roll", with the second apostrophe there.
bool IsShortenedAnd(const TRuleSite& site, int32_t index) {
  const std::u16string_view before = TWordBounds{0, index}.In(site.Text);
  if (!before.ends_with(u" ‘n") && !before.ends_with(u" 'n")) return false;
  // With the second apostrophe at 7, "rock 'n" has its first at 5 and the blank at 4, which is
  // index - 3: the word around that place is "rock".
  return IsAmong(LowerCaseW(FindWordAround(site.Text, index - 3).In(site.Text)), u"rock drag drum fish guns pick mix");
}

bool IsRaisedOrLowered(const TRuleSite& site, int32_t at) {
  // The format of a sign is asked at the offset behind it.
  return site.Doc.Pars[site.Par]->GetPlainFormat(at + 1)[cpVertPos] != vpBaseline;
}

// Where the interval ends that begins with this bracket, as in "[0 ; 1]" or "]−∞;a[": two bounds without words. -1 for
// none.
constexpr int32_t LongestInterval = 40;
// Reads the bounds sign by sign. In "[0 ; 1]" the "0" makes bounds 1, the blank ends it, ";"
// starts the next, "1" makes bounds 2, and "]" at 6 is returned. In "[un mot" the "m" comes after
// an ended bound, so the answer is -1; four letters in a row give -1 as well.
int32_t FindIntervalEnd(const TRuleSite& site, int32_t from) {
  constexpr int32_t longestName = 3;
  if (!IsOneOf(site.At(from), u"[]")) return -1;
  int bounds = 0;
  int32_t letters = 0;
  bool inBound = false, ended = false;
  for (int32_t at = from + 1; at < std::min(from + LongestInterval, site.Mark()); at++) {
    const char16_t c = site.At(at);
    if (IsOneOf(c, u"[]")) return bounds == 2 ? at : -1;
    letters = IsCharAlphaW(c) ? letters + 1 : 0;
    if (IsBlank(c)) {
      ended = inBound;
    } else if (c == u';') {
      // Exactly one bound has to stand before the semicolon, so "[;1]" and a second semicolon both
      // fail.
      if (bounds != 1) return -1;
      inBound = ended = false;
    } else {
      if (ended || letters > longestName) return -1;
      bounds += !inBound;
      inBound = true;
    }
  }
  return -1;
}

// The interval that holds the place, with its brackets.
std::optional<TWordBounds> FindInterval(const TRuleSite& site, int32_t at) {
  for (int32_t from = at; from >= 0 && from > at - LongestInterval; from--) {
    // -1 is below any place, so one comparison drops both failed searches and intervals that end
    // before it. A bracket at the place itself is tried as a beginning first.
    if (const int32_t end = FindIntervalEnd(site, from); end >= at) return TWordBounds{from, end};
  }
  return std::nullopt;
}

// Such a sign stands behind a blank: ".txt", ".NET", "./run", ".....", ", ...", "/home", "220 V / 50 Hz", "]0 ; 1[".
bool BeginsSomething(const TRuleSite& site, int32_t at) {
  const char16_t sign = site.At(at), next = site.At(at + 1);
  // Either bracket may begin an interval, so "]0 ; 1[" keeps the blank before its "]", which would
  // otherwise look like a closing bracket.
  if (IsOneOf(sign, u"[]")) return FindIntervalEnd(site, at) > 0;
  if (sign == u'…') return next == sign || IsBlank(next) || site.Options().Language != plFrench;  // "le … à Lille"
  if (sign != u'.') return sign == u'/' || IsSmiley(site, at);
  const bool capitals = IsUpperCaseCharW(next) && IsUpperCaseCharW(site.At(at + 2));
  // A figure, a small letter, two capitals or another sign of a path or row of dots follows
  // directly: ".5", ".txt", ".NET", "./run". A full stop before a blank or before one capital with
  // small letters begins nothing.
  return IsDigit(next) || IsLowerCaseCharW(next) || capitals || IsOneOf(next, u"./…");
}

// "rock ’n’ roll", "Guns N’ Roses": no elision.
bool StandsForAnd(const TRuleSite& site, int32_t apostrophe) {
  const char16_t letter = site.At(apostrophe - 1), before = site.At(apostrophe - 2);
  // Setting bit 0x20 makes "N" an "n", so one comparison takes both.
  if (!IsApostropheChar(site.At(apostrophe)) || (letter | 0x20) != u'n') return false;
  return IsApostropheChar(before) || (letter == u'N' && before == u' ' && IsWordLetter(site.At(apostrophe - 3)));
}

// The last sign of such a thing.
bool EndsSomething(const TRuleSite& site, int32_t at) {
  if (StandsForAnd(site, at)) return true;
  const auto interval = site.At(at) == u'[' ? FindInterval(site, at) : std::nullopt;
  // The eyes stand one sign before the mouth in ":(" and two before it in ":-(", where a nose or a
  // tear lies between.
  const int32_t eyes = at - (IsOneOf(site.At(at - 1), u"-'‘’") ? 2 : 1);
  // Such a sign looks as if it opened something, but the blank behind it has to stay: the bracket
  // of ":-(" ends a smiley, the "[" of "]0 ; 1[" an interval.
  return site.At(at) == u'/' || (site.At(at) == u'(' && IsOneOf(site.At(eyes), u":;")) ||
         (interval && interval->To == at);
}

// "f(x)", "sin(x)", "Ca(OH)₂"
bool IsBracketOfFormula(const TRuleSite& site, int32_t at) {
  const char16_t sign = site.At(at), before = site.At(at - 1);
  if (!IsOneOf(sign, u"([")) return false;
  // Without a partner npos becomes -1, and the bracket is no formula.
  const auto end = static_cast<int32_t>(site.Text.find(sign == u'(' ? u')' : u']', static_cast<size_t>(at)));
  if (end < 0) return false;
  // The name is a single letter standing alone, as in "f(x)"; "à", "a" and "y" are words of their
  // own. "sin(x)" passes by the one sign between its brackets, and "Ca(OH)₂" by the lowered figure
  // behind them.
  const bool afterName = IsCharAlphaW(before) && !IsWordLetter(site.At(at - 2)) && !IsOneOf(before, u"àay");
  return afterName || end == at + 2 || IsRaisedOrLowered(site, end + 1);
}

// "élève(s)", "acteur(rice)", "étudiant(e)s", "(re)lire": few letters in brackets, beside others.
bool IsBracketInWord(const TRuleSite& site, int32_t at) {
  constexpr int32_t longest = 5;
  if (!IsOneOf(site.At(at), u"()")) return false;
  TWordBounds inner{at, at};
  // "other" is the end that moves: to the right from "(", to the left from ")". In "élève(s)" it
  // goes from 5 over the "s" to the ")" at 7, which gives a length of 1. An empty pair has length
  // 0 and isn't accepted.
  int32_t& other = site.At(at) == u'(' ? inner.To : inner.From;
  do other += site.At(at) == u'(' ? 1 : -1;
  while (IsLowerCaseCharW(site.At(other)));
  const int32_t length = inner.To - inner.From - 1;
  return length > 0 && length <= longest && site.At(inner.From) == u'(' && site.At(inner.To) == u')' &&
         (IsCharAlphaW(site.At(inner.From - 1)) || IsLowerCaseCharW(site.At(inner.To + 1)));
}

// The parts of codes and names of files are none: "A1:E10", "loop,ro", "initrd.gz".
bool IsText(const TRuleSite& site, std::u16string_view word) {
  // The word must not be empty, as its first letter is read below. "2024" is text, but "E10", with
  // letters among its figures, is not.
  if (std::ranges::any_of(word, IsDigit)) return std::ranges::all_of(word, IsDigit);
  // Without a checker nothing can be called unknown, so every word without figures counts as text.
  return (IsUpperCaseCharW(word[0]) && IsAllLowerW(word.substr(1))) || site.IsKnownWord(word) ||
         !GetSpellcheckManager().GetChecker(site.Language);
}

// "Ph.D.", "M.Sc."
bool IsDegree(std::u16string_view first, std::u16string_view second) {
  constexpr std::u16string_view subjects = u"sc ed eng phil litt com mus tech";
  return first == u"Ph" || (first.size() == 1 && IsAmong(LowerCaseW(second), subjects));
}

// A full stop with text on both sides ends a sentence only in front of a capital.
bool IsStopOfSentence(const TRuleSite& site, int32_t at, std::u16string_view last) {
  // In "S.N.C.F." no letter stands two places before or behind the stop, so it parts initials. In
  // "fini.Puis" there are letters on both sides and the capital decides.
  const bool initials = !IsWordLetter(site.At(at - 2)) && !IsWordLetter(site.At(at + 2));  // "S.N.C.F."
  const bool nameOfFile = last.size() > 1 && IsInCapitals(last);                           // "README.Debian"
  const bool unit = site.At(at + 2) == u'-' && IsDigit(site.At(at + 3));                   // "mol.L-1"
  return IsUpperCaseCharW(site.At(at + 1)) && !initials && !nameOfFile && !unit && !last.empty();
}

// The sign is a part of something: a number, an address, an abbreviation, an exception, a formula.
bool IsInsideSomething(const TRuleSite& site, int32_t at) {
  // Answers whether the sign has to be left as it is. FindMissingSpace asks this once it has found
  // a space wanting, so each test here names a case where none is to be inserted.
  const char16_t sign = site.At(at), before = site.At(at - 1), next = site.At(at + 1);
  const TWordBounds left{FindWordAround(site.Text, at).From, at}, right{at + 1, FindWordAround(site.Text, at + 1).To};
  const std::u16string_view last = left.In(site.Text), first = right.In(site.Text);
  if (before == sign || next == sign || (sign == u'(' && next == u')')) return true;  // "std::string", "main()"
  // The sign may be the eyes, the mouth, or the third part of a smiley such as ":'(".
  if (IsSmiley(site, at) || IsSmiley(site, at - 1) || IsSmiley(site, at - 2)) return true;
  if (before == u'-' || next == u'-') return true;  // "Dieu(-Père)"
  if (!first.empty() && !IsOpeningQuote(site, sign) && site.Seams().LeftOf(at) == smOpening) return true;  // "«:w»"
  if (sign == u'…' && CodeOrBlankChars.Contains(before)) return true;  // "« …et alors ? »"
  if (IsOneOf(sign, u"%€") && !IsDigit(before)) return true;           // "M€", "%s"
  if (IsOneOf(sign, u"!?") && last.empty() && IsAllLowerW(first) && !first.empty()) return true;  // "!important"
  if (IsRaisedOrLowered(site, at) || IsRaisedOrLowered(site, at + 1)) return true;
  if (IsBracketInWord(site, at) || IsBracketOfFormula(site, at) || FindInterval(site, at)) return true;
  // A stop or closing bracket directly before a figure is enough; other signs need figures on both
  // sides, so "12:30" stays but "Total:30" goes on to the next tests.
  if (IsDigit(next) && (IsOneOf(sign, u".)") || IsDigit(before))) return true;  // "12:30", "(0)22"
  if (sign == u':' && (IsOneOf(next, u"\\/") || (IsInCapitals(last) && IsInCapitals(first)))) return true;  // "C:\Temp"
  // Both sides have to read as text before a space may part them; one side that doesn't, as "E10"
  // in "A1:E10", keeps them together.
  if (!last.empty() && !first.empty() && (!IsText(site, last) || !IsText(site, first))) return true;
  if (sign == u'.' && !first.empty() && (!IsStopOfSentence(site, at, last) || IsDegree(last, first))) return true;
  // Widens the place to the whole run of letters, hyphens, stops and signs like this one, because
  // exceptions and abbreviations are listed as a whole and may reach over the sign.
  TWordBounds run{at, at};
  const auto belongs = [&](char16_t c) { return IsWordLetter(c) || c == sign || c == u'-' || c == u'.'; };
  while (belongs(site.At(run.From - 1))) run.From--;
  while (belongs(site.At(run.To))) run.To++;
  const TAutocorrectLangOptions& options = site.Options();
  return options.Exceptions.Matches(run.In(site.Text)) ||
         (sign == u'.' && options.Abbreviations.Matches(run.In(site.Text))) || site.IsSymbolAt(at) ||
         (site.IsInAddress(at) && site.IsInAddress(at + 1));
}

std::u16string Space(bool noBreak) { return noBreak ? u"\u00A0" : u" "; }

}  // namespace

// "l ' ami", "C 'est": a scanned or dictated text has blanks beside its apostrophes. But "le groupe C 'Nord'".
static TFinding FindLooseApostrophe(const TRuleSite& site, int32_t at) {
  const auto elides = [&](int32_t end) { return EndsElision(TWordBounds{0, end}.In(site.Text), plFrench); };
  // Only for a finished French text with the option for spaces: while somebody types, an
  // apostrophe behind a blank may still become an opening quote.
  if (site.Typing || site.Options().Language != plFrench || !(AutocorrectOptions.Flags & acSpaces) ||
      site.At(at) != u'\'' || site.At(at - 1) != u' ' || !elides(at - 1))
    return {};
  const auto end = static_cast<int32_t>(site.Text.find(u'\'', static_cast<size_t>(at) + 1));
  // An apostrophe further on that ends a word, and is no elision itself, makes a pair with this
  // one. In "le groupe C 'Nord'" it is the one behind "d", so both are quotes.
  const bool quotes = end > 0 && IsWordLetter(site.At(end - 1)) && !IsWordLetter(site.At(end + 1)) && !elides(end);
  // In "l ' ami" the apostrophe is at 2 and next at 4, so 1 to 4 become one sign: "l’ami". In "C
  // 'est" no blank follows and only 1 to 3 are replaced.
  const int32_t next = at + 1 + (site.At(at + 1) == u' ');
  return IsWordLetter(site.At(next)) && !quotes ? site.Replacing(at - 1, next, u"’") : TFinding();
}

bool IsApostropheOfMail(const TRuleSite& site, int32_t at) {
  const auto belongs = [&](int32_t i) { return IsWordLetter(site.At(i)) || IsOneOf(site.At(i), u"._-"); };
  int32_t from = at, to = at + 1;
  while (belongs(from - 1)) from--;
  while (belongs(to)) to++;
  const std::u16string before = LowerCaseW(TWordBounds{from, at}.In(site.Text));
  // In "d'info@" the part before is a bare "d" that elides, so it is an article and no mail name.
  // The stop in "jeanne.d" fails the test for letters, and "o" is excepted by name.
  const bool isArticle = before != u"o" && std::ranges::all_of(before, IsWordLetter) &&
                         ElisionLength(TWordBounds{from, to}.In(site.Text), site.Language) > 0;
  return from < at && site.At(to) == u'@' && !isArticle;
}

// Handles the quote just before the place, or in a finished text the word that ended there. The
// exceptions come first: smileys, "rock 'n' roll", mail names, loose apostrophes, measures and
// addresses. What remains is opening, closing or an apostrophe, and a double quote also settles
// the spaces beside it.
TFinding FindQuote(TRuleSite& site) {
  const TAutocorrectLangOptions& options = site.Options();
  if (!options.AllowQuotes) return {};
  const auto asking = [&](TCorrection correction, char16_t quote) {
    correction.Question =
        IsOneOf(quote, u"‘’")
            ? "Remplacer l'apostrophe droite\rpar une apostrophe courbe ( " + WideToUtf8({&quote, 1}) + " )"
            : std::string("Remplacer les guillemets \"droits\"\rpar des guillemets ") +
                  QuoteStyles[options.Signs().Quotes];
    return correction;
  };
  const int32_t at = site.Offset - 1;
  if (!IsOneOf(site.At(at), u"\"'")) {
    const TFinding apostrophe = site.Typing ? TFinding() : FindLeadingApostrophe(site);
    return apostrophe ? asking(*apostrophe, u'’') : apostrophe;
  }
  const bool single = site.At(at) == u'\'';
  if (!site.Typing && IsSmiley(site, at - 1)) return {};
  if (IsShortenedAnd(site, at)) return asking(site.Replacing(at - 2, at + 1, u"’n’"), u'’');
  if (single && IsApostropheOfMail(site, at)) return {};
  if (const TFinding loose = FindLooseApostrophe(site, at)) return asking(*loose, u'’');
  if (site.IsSymbolAt(at) || IsMeasure(site, at) || (site.ContinuesAddress(at) && !IsQuotationOpen(site, at, single)))
    return {};
  const bool closing = IsClosingQuotePosition(site, at);
  // A quotation that began with a straight quote also ends with one while typing.
  if (site.Typing && closing && !single && HasBegunStraight(site, at)) return {};
  // A single quote in closing position with no quotation to close is an apostrophe.
  const bool isApostrophe = single && closing && !IsQuotationOpen(site, at, true);
  const char16_t quote = isApostrophe ? u'’' : options.GetQuote(single, closing);
  std::u16string text(1, quote);
  const TSeamClass sticks = closing ? smClosing : smOpening;
  int32_t from = at;
  // A quote whose class isn't the plain opening or closing one wants a space on its inner side, as
  // « and » do in French.
  if (AutocorrectOptions.Flags & acSpaces && !single && site.Seams().ClassOfSign(quote, sticks) != sticks) {
    // An ordinary blank before the end is taken into the change and so replaced by the quote's own
    // space, not doubled.
    if (closing && !site.Typing && site.At(at - 1) == u' ') from--;
    // In a finished text a blank that is there already is enough; while typing, the space always
    // comes with the quote.
    if (site.Typing || from < at || !IsBlank(site.At(closing ? at - 1 : at + 1)))
      text.insert(closing ? 0 : 1, Space(options.NonbrSpcs));
  } else if (AutocorrectOptions.Flags & acSpaces && !single && closing && !site.Typing && site.At(at - 1) == u' ') {
    from--;  // "Come on ! "
  }
  const char16_t before = site.At(at - 1);
  // In «mot"oui"» the opening quote also gets the blank that was forgotten before it. With the
  // spaces of French quotes the straight sign becomes a blank, « and a no-break space.
  const bool sticksBefore = !closing && !single && !site.Typing && (IsOneOf(before, u",;:") || IsWordLetter(before));
  if (sticksBefore && AutocorrectOptions.Flags & acSpaces) text.insert(0, 1, u' ');
  return asking(site.Replacing(from, at + 1, text), quote);
}

static TFinding FindQuoteBehindWord(const TRuleSite& site) {
  // Without a word From is 0 and quote -1, so the next test also covers that case.
  const int32_t quote = site.Word().From - 1;
  if (quote < 1 || !IsClosingQuote(site, site.At(quote))) return {};
  // The no-break space that came with the closing quote belongs to what is replaced. With "mot"
  // ending at 5, the space is at 6 and the quote at 7, so 6 to 8 become a blank, the opening quote
  // and its space.
  const int32_t from = quote - IsNoBreak(site.At(quote - 1));
  if (!OpensBehindWord(site, from - 1, quote)) return {};
  std::u16string text(1, site.Options().GetQuote(false, false));
  if (AutocorrectOptions.Flags & acSpaces) text.insert(0, 1, u' ');
  if (from < quote) text += Space(site.Options().NonbrSpcs);
  return site.Replacing(from, quote + 1, text);
}

// What is typed next shows that a quote was set the wrong way: in " mot " and "n'" the last one had looked like the
// beginning of another quotation. And where such a quote has brought its space, one that is typed too is too many.
TFinding FindTurnedQuote(TRuleSite& site) {
  if (!site.Options().AllowQuotes) return {};
  // Only the "@" shows that the word before was a mail name, so the curved apostrophe set
  // meanwhile becomes straight again.
  if (site.At(site.Offset - 1) == u'@') {
    const auto apostrophe = static_cast<int32_t>(site.Text.rfind(u'’', static_cast<size_t>(site.Offset)));
    return apostrophe > 0 && IsApostropheOfMail(site, apostrophe) ? site.Replacing(apostrophe, apostrophe + 1, u"'")
                                                                  : TFinding();
  }
  if (const TFinding apostrophe = FindLeadingApostrophe(site)) return apostrophe;
  if (const TFinding opening = FindQuoteBehindWord(site)) return opening;
  int32_t quote = site.Offset - 1;
  const bool blank = site.At(quote) == u' ';
  // At most one typed sign is passed over to reach the quote.
  if (blank || IsOneOf(site.At(quote), u",;:.!?)]}")) quote--;
  const int32_t end = quote + 1;
  const bool spaced = IsNoBreak(site.At(quote));
  if (spaced) quote--;
  const char16_t sign = site.At(quote);
  const bool single = sign == site.Options().GetQuote(true, false),
             spaces = !single && site.Seams().ClassOfSign(sign, smOpening) != smOpening;
  // The quote has to carry a space exactly when its kind asks for one; otherwise it wasn't set by
  // FindQuote in this form and is left alone.
  if (!(single || IsOpeningQuote(site, sign)) || spaced != spaces) return {};
  if (!EndsQuotation(site, quote, single, end)) {
    // The quote really opens and has its own no-break space, so the blank typed behind it is
    // removed.
    return blank && spaced ? site.Replacing(end, site.Offset, {}) : TFinding();
  }
  // Behind "« mot" with a blank, « and its space at 5, 6 and 7, from goes back to 5: the three
  // become a no-break space and », and the sign typed at 8 stays.
  int32_t from = quote;
  while (spaced && IsBlank(site.At(from - 1))) from--;
  return site.Replacing(from, end,
                        (spaced ? Space(site.Options().NonbrSpcs) : u"") + site.Options().GetQuote(single, true));
}

// The run that begins here.
// The dotted or underlined end of "Nom : ........", where somebody will write.
static bool IsLineToFill(const TRuleSite& site, int32_t from, int32_t to) {
  TPar& par = *site.Doc.Pars[site.Par];
  const TTabTable& stops = TabManager->GetTable(par.Format[ppTabs]);
  bool hasLeader = false;
  for (int i = 0; i < stops.Count(); i++) hasLeader = hasLeader || stops[i].Leader != 0;
  for (int32_t at = from; at < to; at++) {
    // Only a tab counts, either underlined itself or in a paragraph with some tab stop that has a
    // leader.
    if (site.At(at) == scTab && (hasLeader || par.GetPlainFormat(at + 1)[cpUnderline] != 0)) return true;
  }
  return false;
}

TFinding FindExtraSpaces(TRuleSite& site) {
  const int32_t from = site.Offset;
  const auto isWhite = [](char16_t c) { return IsBlank(c) || c == scTab || c == scOptionalHyphen; };
  int32_t to = from;
  while (isWhite(site.At(to))) to++;
  // White space right before an internal code is removed whole, with its tabs and optional
  // hyphens; further on only blanks are counted.
  if (to > from && !isWhite(site.At(from - 1)) && InternalCodeChars.Contains(site.At(to))) {
    return IsLineToFill(site, from, to) ? TFinding() : site.Replacing(from, to, {});
  }
  for (to = from; IsBlank(site.At(to));) to++;
  // The run is handled from its first blank, so places inside it find nothing.
  if (to == from || IsBlank(site.At(from - 1))) return {};
  if (IsOneOf(site.At(from - 1), u"([") && IsOneOf(site.At(to), u")]")) return {};  // a box to tick
  const TSeams seams = site.Seams();
  if (to - from == 2 && seams.WantsTwoSpaces(from)) return {};
  const bool afterOpening = seams.LeftOf(from) == smOpening && !EndsSomething(site, from - 1);
  const bool beforeClosing = seams.RightOf(to) == smClosing && !BeginsSomething(site, to) &&
                             !IsOpeningQuote(site, site.At(from - 1)) &&
                             !IsOneOf(site.At(from - 1), u",;:=+-−×<>");              // "un, deux, ...", "3 + 4 = ..."
  // In "vu ,puis" the blank at 2 and the comma at 3 are replaced together by a comma and a blank.
  // Removing the blank alone would leave "vu,puis" to be looked at again.
  if (beforeClosing && IsOneOf(site.At(to), u",.") && IsCharAlphaW(site.At(to + 1)))  // "vu ,puis"
    return site.Replacing(from, to + 1, std::u16string{site.At(to), u' '});
  if (afterOpening || beforeClosing) return site.Replacing(from, to, {});
  // A single blank between two things that don't cling is as it should be.
  if (to - from == 1) return {};
  const char16_t kept = site.At(seams.SpaceToKeep(from, to));
  // The internal code for the no-break space is written back as the Unicode sign.
  return site.Replacing(from, to, {kept == scNoBreakSpace ? u'\u00A0' : kept});
}

TFinding FindMissingSpace(TRuleSite& site) {
  const int32_t at = site.Offset - 1;
  const char16_t sign = site.At(at);
  if (!IsOneOf(sign, u",;:.!?…%€()[]«»“”„¿¡")) return {};  // others join: "Ctrl+C", "12–15", "$5"
  const TSeams seams = site.Seams();
  // The sign is judged twice: as the right neighbour of the text before it and as the left
  // neighbour of the text behind it. The first tells whether a space is wanted in front, the
  // second whether one is wanted behind.
  const TSeamClass asRight = seams.RightOf(at), asLeft = seams.LeftOf(at + 1);
  const char16_t last = site.At(at - 1);
  const bool afterText = IsWordLetter(last) || (at > 0 && seams.LeftOf(at) == smClosing) ||
                         IsClosingQuote(site, last) || IsOneOf(last, u"%€");
  const bool before = afterText && (asRight == smOpening || asRight == smWord);
  const bool after = IsWordLetter(site.At(at + 1)) && asLeft != smOpening;
  if ((!before && !after) || IsInsideSomething(site, at)) return {};
  const bool noBreak = site.Options().NonbrSpcs, opens = IsOpeningQuote(site, sign);
  // "vu,puis" gets only a blank behind the comma. A sign that counts as a word of its own gets its
  // space in front, no-break if the language wants that; an opening quote has an ordinary blank in
  // front and the no-break one inside.
  const std::u16string text =
      (before ? Space(noBreak && asRight == smWord && !opens) : u"") + sign + (after ? Space(noBreak && opens) : u"");
  return site.Replacing(at, at + 1, text);
}

TFinding FindBreakableSpace(TRuleSite& site) {
  const int32_t at = site.Offset - 1;
  const char16_t next = site.At(at + 1);
  if (!site.Options().NonbrSpcs || site.At(at) != u' ' || at == 0) return {};
  const TSignSpacing& spacing = GetSignSpacing(site.Language);
  const bool ofPrice = IsOneOf(next, u"$£") && IsDigit(site.At(at - 1));
  // A sign directly before a figure belongs to that figure, and one of the closing class wants no
  // space at all, so neither keeps a no-break space in front.
  const bool clings = (IsOneOf(next, spacing.Spaced) || IsOneOf(next, spacing.Written) || ofPrice) &&
                      !IsDigit(site.At(at + 2)) && site.Seams().RightOf(at + 1) != smClosing;
  // The space inside quotes has to hold as well, behind the opening one and before the closing
  // one, whatever sign is next to it.
  if (!clings && !IsOpeningQuote(site, site.At(at - 1)) && !IsClosingQuote(site, next)) return {};
  return site.Replacing(at, at + 1, u"\u00A0");
}
