// The rules for quotation marks, and for the spaces beside punctuation.
#include <algorithm>

#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Nls.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/Rules.h"

namespace {

bool IsOneOf(char16_t c, std::u16string_view set) { return set.find(c) != set.npos; }
bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }
bool IsBlank(char16_t c) { return BlankChars.Contains(c); }

bool IsOpeningQuote(const TRuleSite& site, char16_t c) { return c == site.Options().GetQuote(false, false); }
bool IsClosingQuote(const TRuleSite& site, char16_t c) { return c == site.Options().GetQuote(false, true); }

// In French an apostrophe that elides a vowel has a quotation behind it, as in "l'‘ami’". Others are doubled, as in
// "y''" and "30''".
bool IsBehindElision(const TRuleSite& site, int32_t index) {
  constexpr std::u16string_view elided[] = {u"c", u"d",  u"j",     u"l",      u"m",      u"n",     u"s",
                                            u"t", u"qu", u"jusqu", u"lorsqu", u"puisqu", u"quoiqu"};
  const TWordBounds word{FindWordAround(site.Text, index - 1).From, index - 1};
  return std::ranges::count(elided, LowerCaseW(word.In(site.Text))) > 0;
}

// A quotation has begun with such quotes, and waits for its end. The index is that of a straight quote, as below.
bool IsQuotationOpen(const TRuleSite& site, int32_t index) {
  const bool single = site.At(index) == u'\'';
  for (int32_t at = index - 1; at >= 0; at--) {
    const char16_t c = site.At(at);
    if (single ? c == u'‘' : IsOpeningQuote(site, c)) return true;
    if (single ? c == u'’' : IsClosingQuote(site, c)) return false;
  }
  return false;
}

bool IsClosingQuotePosition(const TRuleSite& site, int32_t index) {
  const char16_t quote = site.At(index), before = site.At(index - 1);
  if (site.Options().Language == plFrench && IsOneOf(before, u"'‘’")) {
    const bool opened = before == u'‘' || index == 1 || CodeOrBlankChars.Contains(site.At(index - 2));
    return quote == u'\'' && !opened && !IsBehindElision(site, index);
  }
  if (site.Seams().LeftOf(index) > smOpening || before == quote) return true;
  if (quote == u'"' && (index == 0 || CodeOrBlankChars.Contains(before) || IsOneOf(before, u"([{"))) return false;
  return IsQuotationOpen(site, index);
}

// 15" and y": inches, seconds or a second derivative, unless a quotation waits for its end.
bool IsMeasure(const TRuleSite& site, int32_t index) {
  const char16_t before = site.At(index - 1);
  const bool alone = IsWordLetter(before) && CodeOrBlankChars.Contains(site.At(index - 2));
  return site.At(index) == u'"' && (IsDigit(before) || alone) && !IsQuotationOpen(site, index);
}

// "'68" and "'em" begin with an apostrophe, though it looked like an opening quote.
TFinding FindLeadingApostrophe(const TRuleSite& site) {
  const int32_t quote = site.Offset - 2;  // "s''(t)": what looked like an elision was none
  if (site.At(quote) == u'‘' && site.At(quote - 1) == u'’' && !IsWordLetter(site.At(quote + 1)))
    return site.Replacing(quote, quote + 1, u"’");
  const TWordBounds bounds = site.Word();
  const std::u16string_view word = bounds.In(site.Text);
  if (word.empty() || !IsOneOf(site.At(bounds.From - 1), u"'‘") || IsOneOf(site.At(bounds.To), u"'’") ||
      site.ContinuesAddress(bounds.From - 1))
    return {};
  const bool shortened =
      std::ranges::all_of(word, IsDigit) || (site.Options().Language == plEnglish && LowerCaseW(word) == u"em");
  return shortened ? site.Replacing(bounds.From - 1, bounds.From, u"’") : TFinding();
}

// "élève(s)", "ami(e)"
bool IsParenthesizedPluralSuffix(const TRuleSite& site, int32_t bracket) {
  const std::u16string_view rest = std::u16string_view(site.Text).substr(static_cast<size_t>(bracket));
  const int language = site.Options().Language;
  if (language != plFrench && language != plEnglish) return false;
  return rest.starts_with(u"(s)") || rest.starts_with(u"(es)") || (language == plFrench && rest.starts_with(u"(e)"));
}

bool IsRaisedOrLowered(const TRuleSite& site, int32_t at) {
  return site.Doc.Pars[site.Par]->GetPlainFormat(at + 1)[cpVertPos] != vpBaseline;
}

// Where the interval ends that begins with this bracket, as in "[0 ; 1]" or "]−∞;a[": two bounds without words. -1 for
// none.
constexpr int32_t LongestInterval = 40;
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
    if (const int32_t end = FindIntervalEnd(site, from); end >= at) return TWordBounds{from, end};
  }
  return std::nullopt;
}

// "/p/" is a sound, ".txt" an ending: their first signs stand behind a blank. That of "et /ou" doesn't.
bool BeginsSomething(const TRuleSite& site, int32_t at) {
  const char16_t sign = site.At(at), next = site.At(at + 1);
  if (sign == u'.') return IsDigit(next) || IsLowerCaseCharW(next);
  if (IsOneOf(sign, u"[]")) return FindIntervalEnd(site, at) > 0;
  if (sign != u'/' || CodeOrBlankChars.Contains(next)) return false;
  const size_t end = site.Text.find(u'/', static_cast<size_t>(at) + 1);
  return (end != site.Text.npos && !IsBlank(site.Text[end - 1]) &&
          !IsWordLetter(site.At(static_cast<int32_t>(end) + 1))) ||
         site.IsInAddress(at);
}

// The last sign of such a thing.
bool EndsSomething(const TRuleSite& site, int32_t at) {
  if (site.At(at) == u'[') {
    const auto interval = FindInterval(site, at);
    return interval && interval->To == at;
  }
  if (site.At(at) != u'/' || at == 0) return false;
  const size_t start = site.Text.rfind(u'/', static_cast<size_t>(at) - 1);
  return start != site.Text.npos && !IsWordLetter(site.At(static_cast<int32_t>(start) - 1)) &&
         BeginsSomething(site, static_cast<int32_t>(start));
}

// "f(x)", "sin(x)", "Ca(OH)₂"
bool IsBracketOfFormula(const TRuleSite& site, int32_t at) {
  const char16_t sign = site.At(at), before = site.At(at - 1);
  if (!IsOneOf(sign, u"([")) return false;
  const auto end = static_cast<int32_t>(site.Text.find(sign == u'(' ? u')' : u']', static_cast<size_t>(at)));
  if (end < 0) return false;
  const bool afterName = IsCharAlphaW(before) && !IsWordLetter(site.At(at - 2)) && !IsOneOf(before, u"àay");
  return afterName || end == at + 2 || IsRaisedOrLowered(site, end + 1);
}

// "étudiant(e)s", "(re)lire": few letters in brackets, with more behind them.
bool IsBracketInWord(const TRuleSite& site, int32_t at) {
  constexpr int32_t longest = 4;
  if (!IsOneOf(site.At(at), u"()")) return false;
  TWordBounds inner{at, at};
  int32_t& other = site.At(at) == u'(' ? inner.To : inner.From;
  do other += site.At(at) == u'(' ? 1 : -1;
  while (IsLowerCaseCharW(site.At(other)));
  const int32_t length = inner.To - inner.From - 1;
  return length > 0 && length <= longest && site.At(inner.From) == u'(' && site.At(inner.To) == u')' &&
         IsLowerCaseCharW(site.At(inner.To + 1));
}

// The sign is a part of something: a number, an address, an abbreviation, an exception, a formula.
bool IsInsideSomething(const TRuleSite& site, int32_t at) {
  constexpr std::u16string_view ofWords = u"-_°@#\\^~|", operators = u"+*=<>©®™";
  const char16_t sign = site.At(at);
  if (IsOneOf(sign, ofWords)) return true;
  // "C++", "+3", "*bher-", "x=-1"
  if (IsOneOf(sign, operators) && !(IsWordLetter(site.At(at - 1)) && IsWordLetter(site.At(at + 1)))) return true;
  if (IsRaisedOrLowered(site, at) || IsRaisedOrLowered(site, at + 1)) return true;
  if (IsBracketInWord(site, at) || IsBracketOfFormula(site, at) || FindInterval(site, at)) return true;
  if (IsDigit(site.At(at - 1)) && IsDigit(site.At(at + 1)) && IsOneOf(sign, u",./:")) return true;
  TWordBounds run{at, at};
  const auto belongs = [&](char16_t c) { return IsWordLetter(c) || c == sign || c == u'-' || c == u'.'; };
  while (belongs(site.At(run.From - 1))) run.From--;
  while (belongs(site.At(run.To))) run.To++;
  const TAutocorrectLangOptions& options = site.Options();
  if (options.Exceptions.Matches(run.In(site.Text)) || options.Abbreviations.Matches(run.In(site.Text))) return true;
  const bool initials = sign == u'.' && !IsWordLetter(site.At(at - 2)) && !IsWordLetter(site.At(at + 2));  // "S.N.C.F."
  return initials || site.IsSymbolAt(at) || (site.IsInAddress(at) && site.IsInAddress(at + 1));
}

std::u16string Space(bool noBreak) { return noBreak ? u"\u00A0" : u" "; }

}  // namespace

TFinding FindQuote(TRuleSite& site) {
  const TAutocorrectLangOptions& options = site.Options();
  if (!options.AllowQuotes) return {};
  const auto asking = [&](TCorrection correction, char16_t quote) {
    correction.Question = IsOneOf(quote, u"‘’")
                              ? "Utiliser une typographie curviligne ( " + WideToUtf8({&quote, 1}) + " )"
                              : std::string("Remplacer les guillemets \"droits\"\rpar des guillemets ") +
                                    QuoteStyles[options.Signs().Quotes];
    return correction;
  };
  const int32_t at = site.Offset - 1;
  if (!IsOneOf(site.At(at), u"\"'")) {
    const TFinding apostrophe = FindLeadingApostrophe(site);
    return apostrophe ? asking(*apostrophe, u'’') : apostrophe;
  }
  if (site.IsSymbolAt(at) || IsMeasure(site, at) || (site.ContinuesAddress(at) && !IsQuotationOpen(site, at)))
    return {};
  const bool single = site.At(at) == u'\'', closing = IsClosingQuotePosition(site, at);
  const char16_t quote = options.GetQuote(single, closing);
  std::u16string text(1, quote);
  const TSeamClass sticks = closing ? smClosing : smOpening;
  if (AutocorrectOptions.Flags & acSpaces && !single && site.Seams().ClassOfSign(quote, sticks) != sticks &&
      (site.Typing || !IsBlank(site.At(closing ? at - 1 : at + 1)))) {
    text.insert(closing ? 0 : 1, Space(options.NonbrSpcs));
  }
  return asking(site.Replacing(at, at + 1, text), quote);
}

// The run that begins here.
TFinding FindExtraSpaces(TRuleSite& site) {
  const int32_t from = site.Offset;
  const auto isWhite = [](char16_t c) { return IsBlank(c) || c == scTab || c == scOptionalHyphen; };
  int32_t to = from;
  while (isWhite(site.At(to))) to++;
  if (to > from && !isWhite(site.At(from - 1)) && InternalCodeChars.Contains(site.At(to))) {
    return site.Replacing(from, to, {});
  }
  for (to = from; IsBlank(site.At(to));) to++;
  if (to == from || IsBlank(site.At(from - 1))) return {};
  const TSeams seams = site.Seams();
  if (to - from == 2 && seams.WantsTwoSpaces(from)) return {};
  const bool afterOpening = seams.LeftOf(from) == smOpening && !EndsSomething(site, from - 1);
  if (afterOpening || (seams.RightOf(to) == smClosing && !BeginsSomething(site, to))) {
    return site.Replacing(from, to, {});
  }
  if (to - from == 1) return {};
  const char16_t kept = site.At(seams.SpaceToKeep(from, to));
  return site.Replacing(from, to, {kept == scNoBreakSpace ? u'\u00A0' : kept});
}

TFinding FindMissingSpace(TRuleSite& site) {
  const int32_t at = site.Offset - 1;
  const char16_t sign = site.At(at);
  if (sign <= u' ' || !IsPunctSeparator(sign) || IsApostropheChar(sign) || sign == u'"') return {};
  const TSeams seams = site.Seams();
  const TSeamClass asRight = seams.RightOf(at), asLeft = seams.LeftOf(at + 1);
  const bool afterText = IsWordLetter(site.At(at - 1)) || (at > 0 && seams.LeftOf(at) == smClosing);
  const bool before =
      afterText && (asRight == smOpening || asRight == smWord) && !IsParenthesizedPluralSuffix(site, at);
  const bool after = IsWordLetter(site.At(at + 1)) && (asLeft == smClosing || asLeft == smWord);
  if ((!before && !after) || IsInsideSomething(site, at)) return {};
  const bool noBreak = site.Options().NonbrSpcs, opens = IsOpeningQuote(site, sign);
  const std::u16string text =
      (before ? Space(noBreak && asRight == smWord && !opens) : u"") + sign + (after ? Space(noBreak && opens) : u"");
  return site.Replacing(at, at + 1, text);
}

TFinding FindBreakableSpace(TRuleSite& site) {
  const int32_t at = site.Offset - 1;
  const char16_t next = site.At(at + 1);
  if (!site.Options().NonbrSpcs || site.At(at) != u' ' || at == 0) return {};
  const bool clings = IsOneOf(next, u";:!?%€$£") && site.Seams().RightOf(at + 1) == smWord;
  if (!clings && !IsOpeningQuote(site, site.At(at - 1)) && !IsClosingQuote(site, next)) return {};
  return site.Replacing(at, at + 1, u"\u00A0");
}
