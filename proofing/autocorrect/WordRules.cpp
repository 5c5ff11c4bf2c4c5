// The rules for the word that has just ended.
#include <algorithm>
#include <numeric>

#include "document/model/AutoLists.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Words.h"
#include "editing/fields/LinkTexts.h"
#include "editing/text/LetterCase.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/InputLanguage.h"
#include "proofing/autocorrect/Rules.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

constexpr int Dutch = 0x13;  // where "IJ" is one letter

bool IsVowel(char16_t c) {
  constexpr std::u16string_view vowels = u"aeiouyàáâãäåæèéêëìíîïòóôõöøœùúûüýÿ";
  return vowels.find(LowerCaseCharW(c)) != vowels.npos;
}

bool IsArrowSign(char16_t c) { return c == u'<' || c == u'>' || c == u'-' || c == u'='; }

// Blanks that hold words together look like any other.
std::string Shown(std::u16string_view text) {
  const std::string quoted = "\"" + WideToUtf8(text) + "\"";
  return text.find(u'\u00A0') == text.npos ? quoted : quoted + " (avec une espace insécable)";
}

// The longest text of the list that ends here, or at the separator before. An exception forbids all.
const TReplaceText_Pair* FindEntry(const TRuleSite& site, TWordBounds& typed) {
  const TAutocorrectLangOptions& options = site.Options();
  const TReplaceText_Pair* best = nullptr;
  const int32_t first = std::max(0, site.Offset - static_cast<int32_t>(options.LongestReplaced()) - 2);
  for (int32_t from = site.Offset - 1; from >= first; from--) {
    const char16_t here = site.At(from), before = site.At(from - 1);
    if (IsWordLetter(here) && IsWordLetter(before) && !(IsDigit(before) && !IsDigit(here))) continue;
    if (IsArrowSign(here) && IsArrowSign(before)) continue;                          // half an arrow
    if (here == u'.' && (before == u'.' || site.At(site.Offset) == u'.')) continue;  // a row to write on
    for (const int32_t to : {site.WordEnd, site.Offset}) {
      if (to <= from || (to == site.Offset && to != site.WordEnd && IsWordLetter(site.At(to - 1)))) continue;
      const std::u16string candidate = NormalizeWord(TWordBounds{from, to}.In(site.Text));
      if (options.Exceptions.Matches(candidate)) return nullptr;
      if (const TReplaceText_Pair* entry = options.FindReplacement(candidate)) {
        best = entry;
        typed = {from, to};
      }
    }
  }
  return best;
}

// The word without the article that is elided in front of it.
TWordBounds BareWord(const TRuleSite& site, TWordBounds word) {
  const auto article = static_cast<int32_t>(ElisionLength(word.In(site.Text), site.Language));
  word.From += article;
  return article > 0 && site.Options().Exceptions.Matches(word.In(site.Text)) ? TWordBounds() : word;
}

constexpr std::pair<const char16_t*, const char16_t*> Ligatures[] = {{u"oe", u"œ"}, {u"Oe", u"Œ"}, {u"OE", u"Œ"},
                                                                     {u"ae", u"æ"}, {u"Ae", u"Æ"}, {u"AE", u"Æ"}};

std::u16string WithLigatures(std::u16string_view word) {
  std::u16string joined(word);
  for (const auto& [letters, ligature] : Ligatures) joined = ReplaceTextW(joined, letters, ligature);
  return joined;
}

std::u16string WithoutLigatures(std::u16string_view word) {
  std::u16string parted(word);
  for (const auto& [letters, ligature] : Ligatures) parted = ReplaceTextW(parted, ligature, letters);
  return parted;
}

// What stands there without a blank, quote or bracket in it.
TWordBounds FindRun(const TRuleSite& site, TWordBounds run) {
  constexpr std::u16string_view others = u"()[]{}<>,;";
  const auto ends = [&](char16_t c) {
    return CodeOrBlankChars.Contains(c) || QuoteChars.Contains(c) || others.find(c) != others.npos;
  };
  while (run.From > 0 && !ends(site.At(run.From - 1))) run.From--;
  while (run.To < site.Mark() && !ends(site.At(run.To))) run.To++;
  return run;
}

// "www.exemple.fr/a->b", "rdv@exemple.org". A text that is replaced may have the sign "@" itself.
bool IsInAddress(const TRuleSite& site, TWordBounds word) {
  const TWordBounds before{FindRun(site, word).From, word.From};
  return site.IsInAddress(word.From + 1) || site.ContinuesAddress(word.From) || site.At(word.To) == u'@' ||
         before.In(site.Text).find(u'@') != std::u16string_view::npos;
}

// "soeurs@exemple", "au-coeur.org", "coeur.doc": names for machines have no ligatures.
bool IsNameForMachines(std::u16string_view run) {
  for (size_t dot = run.find(u'.'); dot < run.size() - 1; dot = run.find(u'.', dot + 1)) {
    if (dot > 0 && IsWordLetter(run[dot - 1]) && IsLowerCaseCharW(run[dot + 1])) return true;
  }
  return run.find_first_of(u"@\\") != run.npos;
}

std::u16string TargetOf(const std::u16string& address) {
  const std::u16string name = LowerCaseW(address.substr(0, address.find(u'.')));
  constexpr std::u16string_view schemes[] = {u"ftp", u"http", u"https", u"mailto", u"file"};
  const bool whole = name != u"www" && (address.find(u'@') != address.npos || std::ranges::count(schemes, name));
  return whole ? address : AddHttpIfMissing(address);
}

TFinding Formatting(const TRuleSite& site, int32_t from, std::vector<TCharFormat> formats) {
  const int32_t to = from + static_cast<int32_t>(formats.size());
  bool has = true;
  for (int32_t i = from; i < to; i++) has = has && site.HasFormat(i, i + 1, formats[static_cast<size_t>(i - from)]);
  if (has) return {};
  return TCorrection{from, to, [&doc = site.Doc, par = site.Par, from, formats = std::move(formats)] {
                       int32_t at = from;
                       for (const TCharFormat& format : formats) doc.FormatFont(MakeCharFragment(par, at++), format);
                     }};
}

const TCharFormat& Raised() {
  static const TCharFormat format{{cpVertPos, vpSuperscript}};
  return format;
}

// "(c)" is a letter or a telephone, unless "Copyright" stands before it; "(r)" and "(tm)" belong to the name that they
// follow directly.
bool IsSignInBrackets(const TRuleSite& site, TWordBounds range) {
  const bool isCopyright = LowerCaseW(range.In(site.Text)) == u"(c)";
  const int32_t end = range.From - (isCopyright && site.At(range.From - 1) == u' ');
  const TWordBounds before{FindWordAround(site.Text, std::max(0, end)).From, std::max(0, end)};
  return isCopyright ? LowerCaseW(before.In(site.Text)) == u"copyright" : IsUpperCaseCharW(site.At(before.From));
}

// Nor is it a letter in "(c) Dupont 2026", whose year has just ended: only names stand between them.
TWordBounds FindCopyrightOfYear(const TRuleSite& site) {
  constexpr int32_t digits = 4, length = 3;
  const TWordBounds year = site.Word();
  if (year.To - year.From != digits || !std::ranges::all_of(year.In(site.Text), IsDigit)) return {};
  const auto sign = static_cast<int32_t>(LowerCaseW(TWordBounds{0, year.From}.In(site.Text)).rfind(u"(c)"));
  for (int32_t at = sign + length; sign >= 0 && at < year.From; at++) {
    if (IsLowerCaseCharW(site.At(at)) && !IsWordLetter(site.At(at - 1))) return {};
  }
  return sign >= 0 ? TWordBounds{sign, sign + length} : TWordBounds();
}

// "trés." stands for "trésorier".
bool IsAbbreviation(const TRuleSite& site, TWordBounds range) {
  return site.At(range.To) == u'.' &&
         site.Options().Abbreviations.Matches(TWordBounds{range.From, range.To + 1}.In(site.Text));
}

}  // namespace

// The first three dots of a row have become a sign, and are to be dots again. Nor does "!=" cling to what is before it.
static TFinding FindBrokenRow(const TRuleSite& site) {
  const int32_t sign = site.Offset - 2;
  const bool isOperator = site.At(sign + 1) == u'=' && (site.At(sign) == u'!' || site.At(sign) == u':');
  if (site.Typing && isOperator && site.At(sign - 1) == scNoBreakSpace) return site.Replacing(sign - 1, sign, u" ");
  const TReplaceText_Pair* entry = site.Options().FindReplacement(u"...");
  const bool breaks = site.Typing && site.At(sign + 1) == u'.' && entry && entry->To == std::u16string{site.At(sign)};
  return breaks ? site.Replacing(sign, sign + 1, entry->From) : TFinding();
}

TFinding FindReplacement(TRuleSite& site) {
  if (const TFinding row = FindBrokenRow(site)) return row;
  TWordBounds range = FindCopyrightOfYear(site);
  const bool isSure = !range.IsEmpty();
  const TReplaceText_Pair* entry = isSure ? site.Options().FindReplacement(u"(c)") : FindEntry(site, range);
  if (!entry) return {};
  const bool isLetter = !isSure && site.At(range.From) == u'(' && !IsSignInBrackets(site, range);
  if ((entry->IsFactory && (isLetter || IsAbbreviation(site, range))) || site.IsSymbolAt(range.From) ||
      IsInAddress(site, range))
    return {};
  const std::u16string typed = ReplaceCharW(range.In(site.Text), scNoBreakSpace, u'\u00A0');
  std::u16string text = entry->To;
  const size_t mark = text.find(u"^^");
  if (mark != text.npos) text.erase(mark, 2);
  const std::u16string plain = text;
  if (typed != entry->From) text = WithCaseOf(typed, text);
  if (site.Options().AllowQuotes) text = ReplaceCharW(text, u'\'', u'’');

  const bool raises = mark != text.npos && text.find_first_not_of(u' ', mark) != text.npos;
  const int32_t raisedFrom = range.From + static_cast<int32_t>(raises ? mark : 0);
  const int32_t raisedTo =
      range.From + static_cast<int32_t>(text.size()) - (raises && BlankChars.Contains(text.back()));
  const bool same = text == typed || entry->To == entry->From;
  if (same && (!raises || site.HasFormat(raisedFrom, raisedTo, Raised()))) return {};

  TCorrection correction = site.Replacing(range.From, range.To, text);
  correction.Entry = entry->From;
  correction.Question = "Remplacer\r" + Shown(entry->From) + " par\r" + Shown(plain);
  if (!raises) return correction;
  correction.Question = "Mettre la partie abrégée en exposant";
  correction.Apply = [&doc = site.Doc, replace = correction.Apply, same,
                      raised = MakeParFragment(site.Par, raisedFrom, raisedTo)] {
    if (!same) replace();
    doc.FormatFont(raised, Raised());
  };
  return correction;
}

// --- Capitals

// A slip is one only when it hides a word, "BOnjour", or a name that begins like one: "MArtineau", but not "HCl" and
// "KMail". An index is no part of a word.
static bool HidesWord(const TRuleSite& site, TWordBounds bounds, std::u16string_view corrected) {
  constexpr size_t shortestName = 5;
  const bool isName = corrected.size() >= shortestName && !IsVowel(corrected[0]) && IsVowel(corrected[1]);
  const bool checks = GetSpellcheckManager().GetChecker(site.Language);
  return !site.IsKnownWord(bounds.In(site.Text)) && (!checks || isName || site.IsKnownWord(corrected)) &&
         site.Doc.GetCommonCharFormat(MakeParFragment(site.Par, bounds.From, bounds.To))[cpVertPos] != Unset;
}

TFinding FindTwoCapitals(TRuleSite& site) {
  const TWordBounds bounds = BareWord(site, site.Word());
  const std::u16string_view word = bounds.In(site.Text);
  if (word.starts_with(u"IJ") && PrimaryLanguageOf(site.Language) == Dutch) return {};
  // Others of three letters are mostly no slips: "stade IVa", "PAs 120", "les CAs", "DOm".
  constexpr std::u16string_view shortWords =
      u"les des une ces ses mes tes nos vos mon ton son ils que qui par sur the and you for but his her she not "
      u"der die das den dem ein ich sie wir und los las una gli che con per del het een";
  if (word.size() == 3 && !IsAmong(LowerCaseW(word), shortWords)) return {};
  if (word.size() < 3 || !IsUpperCaseCharW(word[0]) || !IsUpperCaseCharW(word[1]) || !IsLowerCaseCharW(word[2]) ||
      !IsAllLowerW(word.substr(2)) || site.Options().FindRaisedEnd(word) > 0 || site.IsInField(bounds.From) ||
      site.IsInAddress(bounds.From) || !HidesWord(site, bounds, word[0] + LowerCaseW(word.substr(1)))) {
    return {};
  }
  TCorrection correction = site.ChangingCase(bounds.From + 1, bounds.From + 2, lcLower);
  correction.From = bounds.From;
  correction.To = bounds.To;
  return correction;
}

TFinding FindCapsLock(TRuleSite& site) {
  const TWordBounds bounds = site.Typing ? site.Word() : BareWord(site, site.Word());  // "l'ARE" may be meant
  const std::u16string_view word = bounds.In(site.Text);
  const size_t least = site.Typing ? 2 : 3;  // a text holds "mU/l" and "5 mM"
  if (word.size() < least || !IsLowerCaseCharW(word[0]) || !IsInCapitals(word.substr(1)) ||
      (site.Typing && !IsCapsLockOn()) || site.IsInField(bounds.From) || site.IsInAddress(bounds.From) ||
      !HidesWord(site, bounds, UpperCaseW(word.substr(0, 1)) + LowerCaseW(word.substr(1)))) {
    return {};
  }
  TCorrection correction = site.ChangingCase(bounds.From, bounds.To, lcInverted);
  if (!site.Typing) return correction;
  correction.Apply = [invert = correction.Apply] {
    invert();
    SwitchCapsLockOff();
  };
  return correction;
}

// A word with a full stop may be the beginning of an address: what is typed next tells.
static TWordBounds FindWordToCapitalize(const TRuleSite& site) {
  const TWordBounds word = site.Word();
  if (!site.Typing) return word;
  if (!word.IsEmpty()) return site.At(word.To) == u'.' && site.Offset == word.To + 1 ? TWordBounds() : word;
  const int32_t stop = site.Offset - 1 - BlankOrTabChars.Contains(site.At(site.Offset - 1));
  if (site.At(stop) != u'.' || !IsWordLetter(site.At(stop - 1))) return {};
  const TWordBounds before{FindWordAround(site.Text, stop).From, stop};
  const bool stays = site.Options().Exceptions.Matches(before.In(site.Text)) || site.IsSymbolAt(before.From);
  return stays ? TWordBounds() : before;
}

// "mg", "x2", "β-carotène", "ʃa": a word without a vowel, or with a letter of another script, is a unit or a sign
// in these languages.
static bool IsSign(const TRuleSite& site, std::u16string_view word) {
  constexpr int languages[] = {plFrench, plEnglish, plGerman, plSpanish, plItalian, Dutch};
  constexpr char16_t lastLatin = 0x24F, firstSign = 0x2000;  // as the apostrophe
  if (!std::ranges::count(languages, PrimaryLanguageOf(site.Language))) return false;
  const auto foreign =
      std::ranges::count_if(word, [](char16_t c) { return c == u'µ' || (c > lastLatin && c < firstSign); });
  return foreign > 0 ? foreign < std::ssize(word) || foreign == 1 : std::ranges::none_of(word, IsVowel);
}

static bool IsLetterAlone(TWordBounds word) { return word.To == word.From + 1; }

// What follows makes a letter alone a word: in "à Paris", "l'« ami »", "a-t-il", but not in "x = 3", "y' = 3", "k-1".
static bool LeadsToWord(const TRuleSite& site, int32_t end) {
  const char16_t next = site.At(end + 1);
  if (IsApostropheChar(site.At(end))) return IsWordLetter(next) || QuoteChars.Contains(next);
  if (site.At(end) == u' ') return IsWordLetter(next) && !IsSign(site, TWordBounds{end - 1, end}.In(site.Text));
  if (site.At(end) != u'-') return false;
  const TWordBounds word = FindWordAround(site.Text, end + 1);
  return IsWordLetter(next) && !IsDigit(next) && !IsSign(site, TWordBounds{end - 1, word.To}.In(site.Text)) &&
         (!IsLetterAlone(word) || LeadsToWord(site, word.To));
}

// A letter alone begins a sentence only when a word follows it. That is waited for.
static TWordBounds FindWordOrLetter(const TRuleSite& site, TWordBounds ended) {
  if (ended.IsEmpty()) return ended;
  if (IsLetterAlone(ended) && ended.To < site.Mark() && !LeadsToWord(site, ended.To)) return {};
  while (site.Typing) {
    int32_t joint = ended.From - 1;
    if (site.At(joint) == scNoBreakSpace) joint--;
    if (QuoteChars.Contains(site.At(joint)) && IsApostropheChar(site.At(joint - 1))) joint--;
    const TWordBounds before = FindWordAround(site.Text, joint);
    if (before.To != joint || !IsLetterAlone(before) || !LeadsToWord(site, joint)) break;
    ended = before;
  }
  return ended;
}

// "de Mie. le Bihan" with raised letters, which stand for more.
static bool FollowsRaisedLetters(const TRuleSite& site, TWordBounds word) {
  const int32_t stop = word.From - 2;
  if (site.At(stop) != u'.' || !IsWordLetter(site.At(stop - 1)) || IsDigit(site.At(stop - 1))) return false;
  return site.HasFormat(stop - 1, stop, Raised()) &&
         site.Options().FindOrdinalSuffix(FindWordAround(site.Text, stop).In(site.Text)) == 0;
}

// Whether the word behind it is the first one of an item: "1. ouvrir".
static bool IsLabel(std::u16string_view text) {
  return text.ends_with(u' ') && !ParseTypedListNumber(text.substr(0, text.find(u' '))).Proposals.empty() &&
         text.find(u' ') == text.size() - 1;
}

// "CV", "CDs", "M. Rey", "Paul", "200 g", and in German any noun: what begins so anywhere does not tell how a list is
// written.
static bool HasOwnCapital(const TRuleSite& site, const std::u16string& text, size_t from, bool isItem) {
  const char16_t next = text[from + 1];
  if (IsDigit(text[from]) || next == u'.' || IsUpperCaseCharW(next)) return true;
  if (isItem && site.Options().Language == plGerman) return true;
  const std::u16string_view word = FindWordAround(text, static_cast<int32_t>(from)).In(text);
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(site.Language);
  const auto isName = [](const std::u16string& stem) { return !stem.empty() && IsUpperCaseCharW(stem[0]); };
  return checker && (!site.IsKnownWord(LowerCaseW(word)) || std::ranges::any_of(checker->Stems(word), isName));
}

// The items of a list go on with the sentence that announces them, and a German or Italian letter with its greeting.
static bool ContinuesParsAbove(const TRuleSite& site, bool isItem) {
  constexpr int greek = 0x08;  // which asks with a semicolon
  const int language = PrimaryLanguageOf(site.Language);
  const std::u16string_view marks = language == plFrench                            ? u":;"
                                    : language == plGerman || language == plItalian ? u";,"
                                    : language == greek                             ? u""
                                                                                    : u";";
  constexpr int longestList = 50;
  bool gap = false, capitals = false;
  for (int par = site.Par - 1; par >= std::max(0, site.Par - longestList); par--) {
    const std::u16string text = site.Doc.Pars[par]->GetText();
    const auto last =
        std::find_if_not(text.rbegin(), text.rend(), [](char16_t c) { return CodeOrBlankChars.Contains(c); });
    if (last == text.rend()) {
      gap = true;
      continue;
    }
    const bool listed = site.Doc.Pars[par]->GetList();
    const auto first = std::ranges::find_if(text, IsWordLetter);
    const bool isSmall = first != text.end() && IsLowerCaseCharW(*first);
    if (isItem && listed && isSmall) return true;  // an item begins like those above it
    if (marks.find(*last) != marks.npos || (isItem && *last == u':')) return !capitals;
    if (!isItem && (gap || listed)) return false;  // the list has ended
    const bool endsSentence = *last == u'.' || *last == u'!' || *last == u'?';
    if (first == text.end() || (endsSentence && !listed)) return false;
    if (isSmall) continue;
    if (isItem != listed) return false;
    if (HasOwnCapital(site, text, static_cast<size_t>(first - text.begin()), isItem)) continue;
    if (!isItem) return false;
    capitals = true;
  }
  return false;
}

// In Dutch the capital is that of the word behind the shortened one: "'s Morgens".
static int32_t BeginningBefore(const TRuleSite& site, int32_t word) {
  const bool isShort =
      site.At(word - 1) == u' ' && IsWordLetter(site.At(word - 2)) && IsApostropheChar(site.At(word - 3));
  return isShort && PrimaryLanguageOf(site.Language) == Dutch && !IsWordLetter(site.At(word - 4)) ? word - 3 : word;
}

// "xviᵉ siècle", in small capitals.
static bool IsSmallOrdinal(const TRuleSite& site, TWordBounds word) {
  return site.HasFormat(word.From, word.From + 1, {{cpSmallCaps, 1}}) &&
         site.HasFormat(word.To - 1, word.To, {{cpVertPos, vpSuperscript}});
}

TFinding FindSentenceStart(TRuleSite& site) {
  TWordBounds bounds = FindWordToCapitalize(site);
  if (site.Options().Language == plFrench) bounds = FindFirstWord(site, bounds);
  bounds = FindWordOrLetter(site, bounds);
  if (!bounds.IsEmpty() && IsApostropheChar(site.At(bounds.From + 1))) bounds.To = bounds.From + 1;  // "l'ONU"
  const std::u16string_view word = bounds.In(site.Text);
  const bool isAlone = bounds.From == 0 && bounds.To == site.Mark();  // between two dishes
  if (isAlone && IsAmong(word, u"ou et or and oder und o oppure y")) return {};
  if (bounds.From == 2 && IsMarkOfNote(site)) return {};
  if (word.empty() || !IsLowerCaseCharW(word[0]) || !IsAllLowerW(word) || IsAmong(word, u"etc usw ecc enz") ||
      site.At(bounds.To) == u'@' || (!IsLetterAlone(bounds) && IsSign(site, word)) || IsSmallOrdinal(site, bounds))
    return {};
  const char16_t joint = site.At(bounds.From - 1);  // "'ne Frage", before or after its apostrophe was turned
  if (site.Options().Language == plGerman &&
      (joint == u'’' || (QuoteChars.Contains(joint) && IsAmong(word, u"s n ne nem nen ner nes"))))
    return {};
  const TDocPos start{site.Par, BeginningBefore(site, bounds.From)};
  const int32_t before = start.Offset - 2 - (site.At(start.Offset - 2) == u',');
  if (before > 0 && site.At(start.Offset - 1) == u' ' && IsWordLetter(site.At(before))) return {};  // quickly
  // What a cell holds is mostly no sentence: "beurre".
  const bool isFirst = std::none_of(site.Text.begin(), site.Text.begin() + start.Offset, IsWordLetter);
  if (isFirst && site.Doc.IsInTable(site.Par)) return {};
  const bool isLabelled = IsLabel(TWordBounds{0, start.Offset}.In(site.Text));
  const bool isItem = isLabelled || site.Doc.Pars[site.Par]->GetList();
  const std::u16string_view untilHere = TWordBounds{bounds.From, site.Offset}.In(site.Text);
  if (FollowsRaisedLetters(site, bounds) || !IsSentenceStart(site.Doc, start) ||
      IsListMarkerWord(site.Doc, {{site.Par, bounds.From}, bounds.To - bounds.From}) || HasKnownScheme(untilHere) ||
      site.IsInField(bounds.From) || site.IsInAddress(bounds.From) ||
      ((isFirst || isLabelled) && ContinuesParsAbove(site, isItem))) {
    return {};
  }
  const int32_t letters = word.starts_with(u"ij") && PrimaryLanguageOf(site.Language) == Dutch ? 2 : 1;
  TCorrection correction = site.ChangingCase(bounds.From, bounds.From + letters, lcUpper);
  correction.To = bounds.To;
  return correction;
}

// --- Numbers

static bool IsPlusOrMinus(char16_t c) { return c == u'-' || c == u'+' || c == u'\u2212'; }

// "10e-3", with the sign there.
static bool IsPowerOfTen(const TRuleSite& site, int32_t sign) {
  if (!IsPlusOrMinus(site.At(sign)) || (site.At(sign - 1) | 0x20) != u'e') return false;
  const TWordBounds number{FindWordAround(site.Text, sign).From, sign - 1};
  const TWordBounds power = FindWordAround(site.Text, sign + 1);
  return !number.IsEmpty() && !power.IsEmpty() && std::ranges::all_of(number.In(site.Text), IsDigit) &&
         std::ranges::all_of(power.In(site.Text), IsDigit);
}

// "Ve" is the fifth in "la Ve République", and a Friday in "Lu-Ve" and "Ve 12 mai".
static bool MayBeFriday(const TRuleSite& site, const TWordBounds& word) {
  const int32_t joint = std::max(0, word.From - 1);
  const TWordBounds before{FindWordAround(site.Text, joint).From, joint};
  return word.In(site.Text) == u"Ve" && !IsAmong(LowerCaseW(before.In(site.Text)), u"la le du au");
}

static TFinding RaisedEnding(const TRuleSite& site, const TWordBounds& word) {
  const size_t suffix = site.Options().FindRaisedEnd(word.In(site.Text));
  if (suffix == 0 || site.IsInAddress(word.From) || IsPowerOfTen(site, word.To) || MayBeFriday(site, word)) return {};
  // "2e-" and "4e" before a raised sign are no numbers, but electrons.
  const bool isCharge = IsPlusOrMinus(site.At(word.To)) && !IsWordLetter(site.At(word.To + 1));
  TPar& par = *site.Doc.Pars[site.Par];
  const bool isRaised = par.GetPlainFormat(word.To + 1)[cpVertPos] == vpSuperscript;
  if (isCharge || (isRaised && word.To < site.Mark())) return {};
  if (par.GetPlainFormat(word.To)[cpOffset] > 0) return {};  // by points, as some programs do
  return Formatting(site, word.To - static_cast<int32_t>(suffix), std::vector(suffix, Raised()));
}

TFinding FindOrdinal(TRuleSite& site) {
  const TWordBounds word = BareWord(site, site.Word());
  const TFinding here = RaisedEnding(site, word);
  const int32_t sign = word.From - 1;
  if (!site.Typing || word.IsEmpty() || sign <= 0) return here;
  const TWordBounds previous = BareWord(site, {FindWordAround(site.Text, sign).From, sign});
  if (!IsPlusOrMinus(site.At(sign))) return here;  // only this word has shown that it joins ordinals: "XIXe-XXe"
  const TFinding before = RaisedEnding(site, previous);
  if (!before || !here) return before ? before : here;
  return TCorrection{before->From, here->To, [first = before->Apply, second = here->Apply] {
                       first();
                       second();
                     }};
}

// In French "4/5" is mostly a mark or a date, and "3/4 personnes" are three or four. Halves, thirds and quarters are
// sure behind "les" or a number, and beside other fractions.
static bool MayBeOtherThanPart(const TRuleSite& site, int32_t from, bool besideFraction) {
  if (site.Options().Language != plFrench || besideFraction) return false;
  if (site.At(from + 2) > u'4') return true;
  if (site.At(from) == u'1') return false;
  const std::u16string before = LowerCaseW(FindWordAround(site.Text, std::max(0, from - 1)).In(site.Text));
  const bool isNumber = !before.empty() && std::ranges::all_of(before, IsDigit);
  return site.At(from - 1) != u' ' || !(isNumber || IsAmong(before, u"les aux des"));
}

// Where "3/4" ends in "3/4 de litre" and "3/4 d'heure": only the word that ends now has shown that it is no day, as in
// "2/3 de 8 h à 10 h". -1 for none.
static int32_t FindPartBefore(const TRuleSite& site) {
  if (site.Options().Language != plFrench || site.WordEnd <= 0) return -1;
  constexpr std::u16string_view of = u" de ";
  const TWordBounds word{FindWordAround(site.Text, site.WordEnd).From, site.WordEnd};
  const size_t elided = ElisionLength(word.In(site.Text), site.Language);
  const std::u16string_view before = TWordBounds{0, word.From}.In(site.Text);
  const bool isOf = elided > 0 ? site.At(word.From) == u'd' && before.ends_with(u' ') : before.ends_with(of);
  if (!isOf || IsDigit(site.At(word.From + static_cast<int32_t>(elided)))) return -1;
  const int32_t end = word.From - (elided > 0 ? 1 : static_cast<int32_t>(of.size()));
  const std::u16string day = LowerCaseW(FindWordAround(site.Text, std::max(0, end - 4)).In(site.Text));
  const bool isSure = end < 3 || !MayBeOtherThanPart(site, end - 3, false);  // it was, without the word
  return isSure || site.At(end - 1) > u'4' || IsAmong(day, u"le du au") ? -1 : end;
}

// Not a part of a date, a decimal or a reference: "3/12/2026", "4,5/5", "L211-1/4", nor an exponent. "6/4" and "3/6"
// are the scores of a match.
TFinding FindFraction(TRuleSite& site) {
  const int32_t part = FindPartBefore(site), from = (part > 0 ? part : site.WordEnd) - 3;
  const auto isFigure = [&](int32_t at) { return site.At(at) >= u'1' && site.At(at) <= u'9'; };
  const auto goesOn = [&](int32_t at) { return site.At(at) == u'/' || IsWordLetter(site.At(at)); };
  const auto formatOf = [&](int32_t at) { return site.Doc.Pars[site.Par]->GetPlainFormat(at + 1); };
  const char16_t before = site.At(from - 1);
  const bool joined = before == u',' || before == u'.' || before == u'-' || before == scNoBreakHyphen;
  constexpr char16_t joints[] = {u' ', u'.', u':', scNoBreakSpace, 0};  // "mar. 3/4", "Note : 3/4"
  const size_t announced = site.Text.find_last_not_of(joints, static_cast<size_t>(std::max(0, from - 1))) + 1;
  const int above = site.At(from) - u'0', below = site.At(from + 2) - u'0';
  const auto last = static_cast<int32_t>(site.Text.rfind(u'/', static_cast<size_t>(std::max(0, from))));
  const bool followsOther = last > 0 && from - last <= 8 && isFigure(last - 1) && isFigure(last + 1);
  if (from < 0 || MayBeOtherThanPart(site, from, followsOther || part > 0) || !isFigure(from) || above >= below ||
      std::gcd(above, below) > 1 || site.At(from + 1) != u'/' || formatOf(from + 1)[cpVertPos] != vpBaseline ||
      !isFigure(from + 2) || goesOn(from - 1) || goesOn(from + 3) || site.At(from + 3) == u'-' ||
      (joined && IsWordLetter(site.At(from - 2))) ||
      site.Options().Exceptions.Matches(TWordBounds{from, from + 3}.In(site.Text)) || site.IsInAddress(from) ||
      site.Options().AnnouncesNoFraction(FindWordAround(site.Text, static_cast<int32_t>(announced)).In(site.Text))) {
    return {};
  }
  return Formatting(site, from, {Raised(), {{cpVertPos, 0}, {cpItalic, 1}}, {{cpVertPos, vpSubscript}}});
}

// --- Addresses

TFinding FindAddress(TRuleSite& site) {
  const bool afterBlank = CodeOrBlankChars.Contains(site.At(site.Offset - 1));
  if (!site.Typing && !afterBlank && site.Offset < site.Mark()) return {};
  int32_t end = site.Offset - afterBlank;  // and back over the punctuation behind it
  const auto isQuoteSpace = [&](int32_t at) { return site.At(at) == scNoBreakSpace && site.At(at + 1) == u'»'; };
  while (end > 0 && !IsWordLetter(site.At(end - 1)) &&
         (isQuoteSpace(end - 1) || !CodeOrBlankChars.Contains(site.At(end - 1))))
    end--;
  const std::u16string_view before = TWordBounds{0, end}.In(site.Text);
  if (!IsWordLetter(site.At(end - 1)) || before.find(u'.', before.rfind(u' ') + 1) == before.npos) return {};
  TDocEditing& doc = site.Doc;
  TFragment range = MakeFragmentFromSpan(GetUrlAt(doc, {site.Par, end - 1}));
  const std::u16string_view found = TWordBounds{range.Start.Offset, range.End.Offset}.In(site.Text);
  if (const size_t at = found.find(u'@'); at != found.npos) {
    const auto apostrophe = static_cast<int32_t>(found.rfind(u'\'', at));
    if (apostrophe >= 0 && !IsApostropheOfMail(site, range.Start.Offset + apostrophe))
      range.Start.Offset += apostrophe + 1;  // "d'info@exemple.fr"
    if (found.ends_with(u'\'')) range.End.Offset--;
  }
  const int32_t from = range.Start.Offset, to = range.End.Offset;
  const std::u16string address(TWordBounds{from, to}.In(site.Text));
  if (address.empty() || to > site.Offset || site.Options().Exceptions.Matches(address) || site.IsSymbolAt(from) ||
      site.IsInField(from, ftToc)) {
    return {};
  }
  if (TField* part = FindLinkToPart(doc, range)) {
    return TCorrection{from, to, [&doc, range, part] { SpreadLink(doc, *part, range); }};
  }
  const bool isLink = !doc.CollectFields(range, fkField, ftHyperlink).IsEmpty();
  const TField *first = doc.FindFieldOfType(range.Start, ftHyperlink),
               *last = doc.FindFieldOfType({site.Par, to - 1}, ftHyperlink);
  if (isLink && (!first || first != last || site.HasFormat(from, to, EditOptions.HLinkFormat))) return {};
  return TCorrection{from, to, [&doc, range, address, isLink] {
                       if (!isLink) {
                         TField* field = doc.NewField(fkField, ftHyperlink, BuildHyperlinkField({TargetOf(address)}));
                         doc.InsertFieldMarks(*field, range, doc.LastMark, doc.LastMark);
                       }
                       doc.FormatFont(range, EditOptions.HLinkFormat);
                     }};
}

// --- The rules of one language

TFinding FindLigatureOrSpanishOrdinal(TRuleSite& site) {
  const TWordBounds bounds = BareWord(site, site.Word());
  const std::u16string_view word = bounds.In(site.Text);
  if (word.size() < 2) return {};
  if (site.Options().Applies(plSpanish, lrSpanishOrdinals)) {
    const bool ordinal =
        std::all_of(word.begin(), word.end() - 1, IsDigit) && (word.back() == u'a' || word.back() == u'o');
    return ordinal ? site.Replacing(bounds.To - 1, bounds.To, word.back() == u'a' ? u"ª" : u"º") : TFinding();
  }
  if (!site.Options().Applies(plFrench, lrLigatures)) return {};
  if (const TWordBounds run = FindRun(site, bounds); IsNameForMachines(run.In(site.Text))) {
    const std::u16string name = WithoutLigatures(run.In(site.Text));  // what is typed next has shown that it is one
    return site.Typing && name != run.In(site.Text) ? site.Replacing(run.From, run.To, name) : TFinding();
  }
  const auto mayJoin = [](char16_t a, char16_t b) {
    return ((a | 0x20) == u'o' || (a | 0x20) == u'a') && (b | 0x20) == u'e';
  };
  const bool abbreviation = word.size() == 2;  // the "AE" of a tender is its acte d'engagement
  if (abbreviation || std::ranges::adjacent_find(word, mayJoin) == word.end()) return {};
  const std::u16string joined = WithLigatures(word);
  if (joined == word || site.IsInAddress(bounds.From) || site.IsKnownWord(word) || !site.IsKnownWord(joined)) return {};
  const bool isName = joined.find_first_of(u"æÆ") != joined.npos && !site.IsKnownWord(LowerCaseW(joined));
  if (isName) return {};  // "Laetitia"
  return site.Replacing(bounds.From, bounds.To, ReplaceCharW(joined, scOptionalHyphen, u'\u00AD'));
}

TFinding FindDigitGroupsOrInvertedMark(TRuleSite& site) {
  if (site.Options().Applies(plSpanish, lrInvertedMarks)) {
    const int32_t at = site.Offset - 1;
    const char16_t sign = site.At(at), opening = sign == u'!' ? u'¡' : u'¿';
    if ((sign != u'!' && sign != u'?') || (at > 0 && !CodeOrBlankChars.Contains(site.At(at - 1)))) return {};
    const size_t last = site.Text.substr(0, static_cast<size_t>(at)).find_last_of(std::u16string{sign, opening});
    const bool closes = last != site.Text.npos && site.Text[last] == opening;  // "¡Hola !"
    return closes ? TFinding() : site.Replacing(at, at + 1, {&opening, 1});
  }
  if (!site.Options().Applies(plFrench, lrDigitGroups)) return {};
  const TWordBounds bounds = site.Word();
  std::u16string number(bounds.In(site.Text));
  const bool decimals = site.At(bounds.From - 1) == u',' && IsDigit(site.At(bounds.From - 2));
  if (number.size() <= 4 || !std::ranges::all_of(number, IsDigit) || decimals || site.IsInAddress(bounds.From))
    return {};
  for (auto at = std::ssize(number) - 3; at > 0; at -= 3) number.insert(static_cast<size_t>(at), 1, u'\u00A0');
  return site.Replacing(bounds.From, bounds.To, number);
}
