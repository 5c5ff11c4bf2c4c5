// Where sentences begin and end: what a full stop means depends on the word before it and on what follows.
#include <algorithm>
#include <functional>

#include "document/model/DocModel.h"
#include "document/model/Words.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

bool IsEndMark(const TWordText& text, int at) {
  constexpr int Greek = 8;  // it asks with a semicolon, which also has a code of its own
  const char16_t c = text[at];
  return c == u'.' || c == u'!' || c == u'?' || c == u'\u037E' || (c == u';' && (text.LanguageAt(at) & 0x3FF) == Greek);
}
bool IsOpeningMark(char16_t c) { return QuoteChars.Contains(c) || c == u'‚' || c == u'¡' || c == u'¿'; }
bool IsCodeOrBlank(char16_t c) { return CodeOrBlankChars.Contains(c); }

// "1.", "iv)", "b.": a number, a Roman numeral or a letter at the paragraph's start, with its mark behind it.
bool IsListMarker(const TWordText& text, int from, int to) {
  if (from >= to || to >= text.MarkOffset() || (text[to] != u')' && text[to] != u'.')) return false;
  if (from > 0 && !InternalCodeChars.Contains(text[from - 1])) return false;
  const std::u16string word = text.Text().substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
  if (word.size() == 1 && IsCharAlphaW(word[0])) return true;
  return StrToIntDefW(word, -1) >= 0 || RomanToInt(UpperCaseAsciiA(WideToUtf8(word)), 0) > 0;
}

// "A. de Musset", "J. von Neumann", "IVe s. av. J.-C.": what stands behind a letter that is short for a word.
bool GoesOnBehindLetter(std::u16string_view next) {
  constexpr std::u16string_view joints[] = {u"de", u"du", u"d", u"von", u"van", u"av.", u"apr."};
  return std::ranges::count(joints, next.substr(0, next.find_first_of(u"'’"))) > 0;
}

// The second one of "i. e.": behind a letter with a dot that stands alone itself.
bool FollowsShortenedLetter(const TWordText& text, int at) {
  while (at > 0 && IsCodeOrBlank(text[at - 1])) at--;
  return at > 1 && text[at - 1] == u'.' && IsCharAlphaW(text[at - 2]) && (at == 2 || text.Separates(at - 3));
}

// "e.g.", "p.ex.", "av.J.-C.": several shortened words, without a blank between them.
bool AreAbbreviations(std::u16string_view words, const std::function<bool(std::u16string_view)>& isAbbreviation) {
  int count = 0;
  for (; !words.empty(); count++) {
    if (count > 0 && words[0] == u'-') words.remove_prefix(1);
    const size_t dot = words.find(u'.');
    if (dot == words.npos) return false;
    const bool isLetter = dot == 1 && IsCharAlphaW(words[0]);
    if (!isLetter && !isAbbreviation(words.substr(0, dot + 1))) return false;
    words.remove_prefix(dot + 1);
  }
  return count > 1;
}

// "l'av.", "l'O.N.U."
int SkipArticle(const TWordText& text, int from, int to, int language) {
  const int primary = PrimaryLanguageOf(language);
  if (primary != plFrench && primary != plItalian) return from;
  constexpr int longest = 4;  // "dell'"
  for (int at = from; at < std::min(from + longest, to - 2); at++) {
    if (text[at + 1] == u'\'' || text[at + 1] == u'’') return at + 2;
  }
  return from;
}

// Three dots, or two in a hurry, or a row to write on; but "Oh...." has a full stop too.
bool EndsWithDots(std::u16string_view text, int language) {
  if (PrimaryLanguageOf(language) == plEnglish && text.ends_with(u". . .")) return true;
  int dots = 0;
  for (; !text.empty() && (text.back() == u'.' || text.back() == u'…'); text.remove_suffix(1))
    dots += text.back() == u'…' ? 3 : 1;
  return dots == 2 || dots == 3 || dots > 4 || (dots == 4 && (text.empty() || !IsCharAlphaNumericW(text.back())));
}

bool IsStart(const TWordText& text, int offset) {
  int at = offset;
  while (at > 0 && IsOpeningMark(text[at - 1])) at--;
  if (at == 0) return true;
  if (at == 2 && (text.IsSymbol(0) || text[0] == u'*') && BlankOrTabChars.Contains(text[1])) return true;  // a bullet
  if (!IsCodeOrBlank(text[at - 1])) return false;
  while (at > 0 && (IsCodeOrBlank(text[at - 1]) || QuoteChars.Contains(text[at - 1]))) at--;
  if (at == 0 || (at == 1 && text[0] == scNoteMark)) return true;

  // The word before, with the dots and hyphens in it.
  const auto inWord = [&](int i) {
    return !text.Separates(i) || text[i] == u'-' || text[i] == u'.' || text[i] == scNoBreakHyphen;
  };
  const std::u16string_view before = std::u16string_view(text.Text()).substr(0, static_cast<size_t>(at));
  if (EndsWithDots(before, text.LanguageAt(at - 1))) return false;
  int to = at;
  while (to > 0 && !inWord(to - 1)) to--;
  int from = to;
  while (from > 0 && inWord(from - 1)) from--;
  const int language = text.LanguageAt(from);
  from = SkipArticle(text, from, to, language);
  int letters = from;
  while (letters < at && !IsEndMark(text, letters)) letters++;
  if (letters == from) return from == 0 || IsEndMark(text, at - 1);
  const auto isAbbreviation = [&](std::u16string_view word) { return Host().GoesOnBehind(word, {}, language); };
  if (letters + 1 >= to && IsListMarker(text, from, letters))  // but "M. le maire"
    return !isAbbreviation(before.substr(static_cast<size_t>(from), static_cast<size_t>(letters + 1 - from)));

  if (!IsEndMark(text, at - 1)) return false;
  int end = offset;
  while (end < text.MarkOffset() && inWord(end)) end++;
  const auto next =
      std::u16string_view(text.Text()).substr(static_cast<size_t>(offset), static_cast<size_t>(end - offset));
  int marks = letters;
  while (marks < at && IsEndMark(text, marks)) marks++;
  const bool spaced =
      marks + 1 < text.MarkOffset() && BlankChars.Contains(text[marks]) &&
      (text[marks + 1] == u'»' || (text[marks + 1] == u'"' && IsCodeOrBlank(text[marks + 2])));  // " Viens ! " dit-il
  if (marks < text.MarkOffset() && (spaced || QuoteChars.Contains(text[marks])) &&
      (text[marks - 1] != u'.' || Host().GoesOnBehind(u".\"", next, language)))
    return false;

  if (AreAbbreviations(before.substr(static_cast<size_t>(from)), isAbbreviation)) return false;
  const bool isLetter = from + 2 == at && IsCharAlphaW(text[from]) && text[from + 1] == u'.';
  if (isLetter && (GoesOnBehindLetter(next) || FollowsShortenedLetter(text, from))) return false;
  std::u16string word(before.substr(static_cast<size_t>(from)));
  std::erase_if(word, IsCodeOrBlank);  // "ah !", which users may have in their list
  if (from == 0 && word.find_first_not_of(u"0123456789.") == word.npos) return true;  // "1.4. die Grundlagen"
  constexpr std::u16string_view brackets = u"([{";
  const bool isRate = from > 0 && text[from - 1] == u'/';  // "km/h."
  if (isRate) word.insert(0, 1, u'/');
  const bool whole = from == 0 || word[0] == u'/' || text[from - 1] == u'–' || IsCodeOrBlank(text[from - 1]) ||
                     QuoteChars.Contains(text[from - 1]) || brackets.find(text[from - 1]) != brackets.npos;
  if (!whole || Host().GoesOnBehind(word, next, language)) return !whole;
  if (from > 0) return true;
  word[0] = LowerCaseCharW(word[0]);  // "Réun. du 12"
  return !Host().GoesOnBehind(word, next, language);
}

}  // namespace

void FindSentence(const TWordText& text, int offset, int& from, int& to) {
  const int mark = std::max(0, text.MarkOffset());
  const auto isStart = [&](int place) { return IsStart(text, place); };
  const int at = std::min(offset, mark);
  text.WordAt(at, from, to);
  if (IsListMarker(text, from, to)) text.WordAt(text.NextWordStart(std::min(to + 1, mark)), from, to);
  if (from == to) from = to = std::min(text.NextWordStart(at), mark);
  to = std::min(to + 1, mark);

  while (from > 0 && !isStart(from)) from = text.PrevWordStart(from);
  if (from > 0) {  // a list number in front belongs to the sentence
    int first = 0, last = 0;
    text.WordAt(0, first, last);
    if (IsListMarker(text, first, last) && text.NextWordStart(std::min(last + 1, mark)) >= from) from = first;
  }
  if (from >= to) to = std::min(from + 1, mark);
  while (from > 0 && IsOpeningMark(text[from - 1])) from--;
  while (to < mark && to > 0 && IsOpeningMark(text[to - 1])) to++;
  while (to < mark && !isStart(to)) to = std::max(to + 1, text.NextWordStart(to));
  while (to > from && IsCodeOrBlank(text[to - 1])) to--;
}

int CountSentences(const TWordText& text, int from, int to) {
  int count = 0, last = -1;
  for (int at = from; at < std::min(to, text.MarkOffset());) {
    int start, end;
    FindSentence(text, at, start, end);
    if (start >= end || start <= last || start >= to) break;
    last = start;
    count += std::any_of(text.Text().begin() + start, text.Text().begin() + end, IsCharAlphaW);
    at = std::max(end + 1, text.NextWordStart(end));
  }
  return count;
}

bool IsListMarkerWord(TDocModel& doc, const TDocSpan& span) {
  return IsListMarker(TWordText(*doc.Pars[span.Pos.Par]), span.Pos.Offset, span.Pos.Offset + span.Length);
}

bool IsSentenceStart(TDocModel& doc, const TDocPos& pos) {
  const TWordText text(*doc.Pars[pos.Par]);
  return IsStart(text, std::min(pos.Offset, text.MarkOffset() + 1));
}

TFragment GetSentenceAt(TDocModel& doc, const TDocPos& pos) {
  int from, to;
  FindSentence(TWordText(*doc.Pars[pos.Par]), pos.Offset, from, to);
  return MakeParFragment(pos.Par, from, to);
}

TFragment WithoutCellOrSectionEnd(const TDocModel& doc, TFragment range) {
  const int par = range.End.Par;
  const TDocPos mark{par, doc.GetParLength(par) - 1};
  // With the end of its cell, it would be the cell, and take the place of another one. Cells are selected at their
  // edge.
  const bool endsCell = doc.Pars[par]->EndsWithMark(scCellEnd);
  if (endsCell || (doc.Pars[par]->EndsWithMark(scSectionBreak) && range.Start < mark))
    range.End = std::min(range.End, mark);
  return range;
}
