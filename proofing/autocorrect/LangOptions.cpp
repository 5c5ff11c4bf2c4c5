/*
 * Builds the correction data of one language from its text resource, lays the user's changes over
 * it and stores only those changes again. The constructor gives the factory state, Load takes away
 * and adds entries on top of it, and Save constructs a second factory object to find the
 * differences. Between loading and saving, the lookups answer whether a typed word is a known
 * slip, goes on behind its full stop, or has an end to raise. The punctuation signs lie outside
 * the object, in what Signs() refers to, so Load changes them there.
 */
#include "proofing/autocorrect/LangOptions.h"

#include <algorithm>

#include "foundation/settings/Settings.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "platform/Resources.h"
#include "proofing/LanguageFiles.h"
#include "proofing/WordForms.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

using TOptions = TAutocorrectLangOptions;
using TLines = std::vector<std::u16string>;

// The names of the lists in the resources and in the settings.
constexpr const char* ReplacementsName = "Replace";
// The constructor, Load and Save all walk this table, so a list entered here is read, changed and
// stored alike. Each name is both the "[name]" heading in the resource and the beginning of the
// "Add" and "Del" entries in the settings.
constexpr struct {
  const char* Name;
  TWordSet TOptions::*Words;
} WordLists[] = {{"CapSentEx", &TOptions::Abbreviations},
                 {"OtherEx", &TOptions::Exceptions},
                 {"Ordinals", &TOptions::Ordinals},
                 {"Doubles", &TOptions::GoodDoubles}};

std::string SectionOf(int language) { return "Autocorrect\\" + std::to_string(language); }

// What stands below "[name]". Blanks part it; for the eye, "_" stands for one and "~" for a no-break space.
TLines ReadFactoryList(int language, std::string_view name) {
  TLines lines;
  bool inside = false;
  for (const auto& line : ListEntries(Utf8ToWide(FindResource("txt", "Autocorrect_" + std::to_string(language))))) {
    if (line.starts_with(u"# ")) continue;
    if (line[0] == u'[') {
      // Each heading decides anew, so the next "[...]" ends the list.
      inside = line == u"[" + Utf8ToWide(name) + u"]";
    } else if (inside) {
      for (std::u16string_view rest = line; !rest.empty();) {
        // Without a further blank, find gives npos; the minimum turns that into the remaining
        // length, and the last entry is taken whole. A tab does not part entries, which keeps both
        // halves of a replacement together.
        const size_t blank = std::min(rest.find(u' '), rest.size());
        lines.push_back(ReplaceCharW(ReplaceCharW(rest.substr(0, blank), u'_', u' '), u'~', u'\u00A0'));
        rest.remove_prefix(std::min(blank + 1, rest.size()));
      }
    }
  }
  return lines;
}

TLines ReadLines(TSettingsStorage& storage, const std::string& name) {
  return ListEntries(Utf8ToWide(storage.ReadBinary(name)));
}

void WriteLinesNotIn(TSettingsStorage& file, const std::string& name, const TLines& lines, const TLines& others) {
  std::u16string text;
  for (const std::u16string& line : lines) {
    if (!std::ranges::count(others, line)) text += line + u"\n";
  }
  if (!text.empty()) file.WriteBinary(name, WideToUtf8(text));
  file.Share(name, shBinaryLines);
}

// With the factory list a, b and the present list b, c, "Add" gets c and "Del" gets a. A
// replacement with a new target differs as a whole line: its old line goes to "Del" and its new
// one to "Add".
void WriteChanges(TSettingsStorage& file, const std::string& name, const TLines& lines, const TLines& factory) {
  WriteLinesNotIn(file, name + "Add", lines, factory);
  WriteLinesNotIn(file, name + "Del", factory, lines);
}

bool IsNumber(std::u16string_view text) { return !text.empty() && text.find_first_not_of(u"0123456789") == text.npos; }

// "am 2. Mai"
bool WritesOrdinalsWithStop(int language) {
  constexpr int czech = 0x05, danish = 0x06, finnish = 0x0B, hungarian = 0x0E, icelandic = 0x0F, norwegian = 0x14,
                polish = 0x15, croatian = 0x1A, slovak = 0x1B, turkish = 0x1F, slovenian = 0x24, estonian = 0x25,
                latvian = 0x26;
  constexpr int languages[] = {plGerman, czech,    danish, finnish, hungarian, icelandic, norwegian,
                               polish,   croatian, slovak, turkish, slovenian, estonian,  latvian};
  return std::ranges::count(languages, language) > 0;
}

// Only with these three letters: else "Le", "Ce", "De" and "Me" would be ordinals.
bool IsSmallRoman(std::u16string_view text) {
  return !text.empty() && text.find_first_not_of(u"IVX") == text.npos && RomanToInt(WideToUtf8(text), 0) > 0;
}

// 1 for "2." and "IV.", 2 for "12.3.", and 0 for "1998." and what is no such number.
int CountNumberParts(std::u16string_view word) {
  constexpr size_t longest = 2;
  if (!word.ends_with(u'.')) return 0;
  if (IsSmallRoman(word.substr(0, word.size() - 1))) return 1;
  int parts = 0;
  for (; !word.empty(); parts++) {
    // The word ends with a stop and each round cuts just behind one, so the rest is empty or ends
    // with a stop again, and find succeeds. "12.3." gives 12 and 3, thus 2; "1998." fails because
    // its stop is at 4.
    const size_t stop = word.find(u'.');
    if (stop > longest || !IsNumber(word.substr(0, stop))) return 0;
    word.remove_prefix(stop + 1);
  }
  return parts > 3 ? 0 : parts;
}

}  // namespace

TAutocorrectLangOptions::TAutocorrectLangOptions(int primaryLanguage) : Language(primaryLanguage) {
  NonbrSpcs = Language == plFrench;
  // The French and Spanish rules share the same bits, so a flag means something only together with
  // the language, as Applies() tests it.
  Flags = Language == plFrench ? lrLigatures : Language == plSpanish ? lrSpanishOrdinals | lrInvertedMarks : 0;
  for (const auto& list : WordLists) this->*list.Words = TWordSet(ReadFactoryList(Language, list.Name));
  for (const std::u16string& line : ReadFactoryList(Language, ReplacementsName)) AddReplacementLine(line);
  for (const char16_t sign : GetSignSpacing(Language).Spaced) {  // in the list, where the user may take them out
    SetReplacement({{u' ', sign}, {u'\u00A0', sign}});
  }
  // Must come after all factory entries are in. A pair that AddReplacementLine or LearnReplacement
  // sets later replaces the entry whole, and its IsFactory is false again.
  for (auto& [key, pair] : replacements_) pair.IsFactory = true;
  maybeEnds_ = TWordSet(ReadFactoryList(Language, "MayEnd"));
  goesOn_ = TWordSet(ReadFactoryList(Language, "GoOn"));
  noFractions_ = TWordSet(ReadFactoryList(Language, "NoFraction"));
}

// --- Replacements

void TAutocorrectLangOptions::SetReplacement(TReplaceText_Pair pair) {
  if (pair.From.empty()) return;
  pair.From = NormalizeWord(pair.From);
  // This only grows, as RemoveReplacement leaves it alone: it is an upper bound, not the exact
  // length of the longest entry.
  longest_ = std::max(longest_, pair.From.size());
  // The key is in small letters while From keeps its case, so two entries that differ only in case
  // share one place and the later one wins.
  replacements_[LowerCaseW(pair.From)] = pair;
}

void TAutocorrectLangOptions::RemoveReplacement(std::u16string_view from) {
  replacements_.erase(LowerCaseW(NormalizeWord(from)));
}

// A capital that only begins a sentence is no part of the slip.
void TAutocorrectLangOptions::LearnReplacement(std::u16string_view mistake, std::u16string_view word) {
  const bool same =
      WithCaseOf(mistake, LowerCaseW(word)) == word && WithCaseOf(mistake, LowerCaseW(mistake)) == mistake;
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(static_cast<int32_t>(MAKELANGID(Language, 1)));
  // Small letters are stored only if the checker knows the word in them; a name that needs its
  // capital keeps it. Without a checker the pair stays as it was typed.
  const bool small = same && checker && checker->CheckWord(NormalizeWord(LowerCaseW(word)));
  SetReplacement(small ? TReplaceText_Pair{LowerCaseW(mistake), LowerCaseW(word)}
                       : TReplaceText_Pair{std::u16string(mistake), std::u16string(word)});
}

// The key finds the entry whatever its case; CaseMatches then decides whether this case will do.
// The pointer leads into the map and is good until that entry is removed.
const TReplaceText_Pair* TAutocorrectLangOptions::FindReplacement(std::u16string_view typed) const {
  const auto found = replacements_.find(LowerCaseW(typed));
  return found != replacements_.end() && CaseMatches(typed, found->second.From) ? &found->second : nullptr;
}

TLines TAutocorrectLangOptions::ReplacementLines() const {
  TLines lines;
  for (const auto& [key, pair] : replacements_) lines.push_back(pair.From + u"\t" + pair.To);
  return lines;
}

void TAutocorrectLangOptions::AddReplacementLine(std::u16string_view line) {
  // The first tab parts the two halves, and a line without one is ignored. ReplacementLines writes
  // the same form.
  const size_t tab = line.find(u'\t');
  if (tab != line.npos) SetReplacement({std::u16string(line.substr(0, tab)), std::u16string(line.substr(tab + 1))});
}

// --- Sentences

bool TAutocorrectLangOptions::GoesOnBehind(std::u16string_view word, std::u16string_view next) const {
  // What follows the leading digits: "min." for "45min.", the whole word if it has none, and
  // nothing if it is all digits.
  const std::u16string_view unit = word.substr(std::min(word.find_first_not_of(u"0123456789"), word.size()));
  const bool isLetter = unit.size() == 2 && unit.size() < word.size();  // "5c." is no "c."
  if (Abbreviations.Matches(isLetter ? word : unit)) return true;       // "45min."
  if (next.empty()) return false;
  const int parts = CountNumberParts(word);
  if ((parts == 1 || parts == 2) && WritesOrdinalsWithStop(Language)) return true;  // "Am 12.3. kommt er"
  const size_t elided = ElisionLength(next, Language);
  // If the next word begins with an elision, only the elided part is looked up.
  std::u16string follower(next.substr(0, elided > 0 ? elided : next.npos));
  if (follower.ends_with(u'.') || follower.ends_with(u'-')) follower.pop_back();  // "8 h. env.", "mer. après-"
  const bool maybeEnds = parts > 1 || word[0] == u'/' || word == u".\"" || maybeEnds_.Matches(unit);
  // The follower may be listed alone or together with its unit. For "8 h. env." the second lookup
  // is "h. env", which the resource can hold as "h._env".
  return (maybeEnds && goesOn_.Matches(follower)) || goesOn_.Matches(std::u16string(unit) + u' ' + follower);
}

// --- Quotes and ordinals

char16_t TAutocorrectLangOptions::GetQuote(bool single, bool closing) const {
  static constexpr const char16_t* doubles[QuoteStyleCount] = {u"“”", u"«»", u"„“", u"»«", u"„”"};
  const char16_t* singles = Signs().Quotes == qsGerman ? u"‚‘" : u"‘’";
  // The style is the index, so the strings must keep the order of TQuoteStyle; closing picks the
  // second character.
  return (single ? singles : doubles[Signs().Quotes])[closing];
}

char16_t TAutocorrectLangOptions::ApostropheFor(std::u16string_view word) const {
  const auto own = std::ranges::find_if(word, IsApostropheChar);
  return own != word.end() ? *own : AllowQuotes ? u'’' : u'\'';
}

size_t TAutocorrectLangOptions::FindOrdinalSuffix(std::u16string_view word) const {
  const size_t digits = std::min(word.find_first_not_of(u"0123456789IVX"), word.size());
  if (digits == 0) return 0;
  const std::u16string number(word.substr(0, digits)), suffix = u"^^" + std::u16string(word.substr(digits));
  const bool arabic = IsNumber(number);
  if (digits == word.size() || !(arabic || IsSmallRoman(number)) || !IsAllLowerW(suffix)) return 0;
  // For "21er" this tries "21^^er", "#^^er" and "#1^^er", the last by the final digit alone. Roman
  // numbers have no such digit and get the first two.
  const bool listed = Ordinals.Matches(number + suffix) || Ordinals.Matches(u"#" + suffix) ||
                      (arabic && Ordinals.Matches(u"#" + number.substr(digits - 1) + suffix));
  return listed ? word.size() - digits : 0;
}

size_t TAutocorrectLangOptions::FindRaisedEnd(std::u16string_view word) const {
  if (const size_t suffix = FindOrdinalSuffix(word); suffix > 0 || word.empty() || !IsCharAlphaW(word[0]))
    return suffix;
  // The shortest beginning is tried first, so the longest listed end wins: "Mre" matches "M^^re"
  // and gives 2.
  for (size_t at = 1; at < word.size(); at++) {
    const std::u16string start(word.substr(0, at)), end(word.substr(at));
    if (IsAllLowerW(end) && Ordinals.Matches(start + u"^^" + end)) return end.size();
  }
  return 0;
}

// --- Settings

void TAutocorrectLangOptions::Load(TSettingsStorage& storage) {
  storage.OpenSection(SectionOf(Language));
  TSeamPunctuation& signs = Signs();
  Flags = static_cast<uint8_t>(storage.ReadIntRange("Flags", 0, Flags, 255));
  AllowQuotes = storage.ReadBool("AllowQuotes", AllowQuotes);
  NonbrSpcs = storage.ReadBool("NonbrSpcs", NonbrSpcs);
  signs.Quotes = TQuoteStyle(storage.ReadIntRange("Quotes", 0, signs.Quotes, QuoteStyleCount - 1));
  signs.TwoSpacesAfterSentence = storage.ReadBool("TwoSentSpcs", signs.TwoSpacesAfterSentence);
  // Has() tells an emptied set of signs from one that was never stored; only the latter keeps the
  // usual signs.
  if (storage.Has("SL")) signs.Opening = Utf8ToWide(storage.ReadBinary("SL"));
  if (storage.Has("SR")) signs.Closing = Utf8ToWide(storage.ReadBinary("SR"));

  const std::string name = ReplacementsName;
  // "Del" must come before "Add": a changed replacement stands in both under the same From, and
  // the other order would remove the new one. The target in the line does not matter for removal.
  for (const auto& line : ReadLines(storage, name + "Del")) RemoveReplacement(line.substr(0, line.find(u'\t')));
  for (const auto& line : ReadLines(storage, name + "Add")) AddReplacementLine(line);
  for (const auto& list : WordLists) {
    for (const auto& word : ReadLines(storage, std::string(list.Name) + "Del")) (this->*list.Words).Remove(word);
    for (const auto& word : ReadLines(storage, std::string(list.Name) + "Add")) (this->*list.Words).Add(word);
  }
}

void TAutocorrectLangOptions::Save(TSettingsStorage& file) const {
  file.OpenSection(SectionOf(Language));
  const TOptions factory(Language);
  // The fresh factory object shares its Signs() with this one, so the signs need
  // DefaultSeamPunctuation to be compared with.
  const TSeamPunctuation &signs = Signs(), usual = DefaultSeamPunctuation(Language);
  const auto write = [&](const char* name, int value, int standard) {
    // An option at its standard value leaves no entry, and Load then keeps the value that it
    // finds.
    if (value != standard) file.WriteInt(name, value);
  };
  write("Flags", Flags, factory.Flags);
  write("AllowQuotes", AllowQuotes, factory.AllowQuotes);
  write("NonbrSpcs", NonbrSpcs, factory.NonbrSpcs);
  write("Quotes", signs.Quotes, usual.Quotes);
  write("TwoSentSpcs", signs.TwoSpacesAfterSentence, usual.TwoSpacesAfterSentence);
  if (signs.Opening != usual.Opening) file.WriteBinary("SL", WideToUtf8(signs.Opening));
  if (signs.Closing != usual.Closing) file.WriteBinary("SR", WideToUtf8(signs.Closing));

  WriteChanges(file, ReplacementsName, ReplacementLines(), factory.ReplacementLines());
  for (const auto& list : WordLists)
    WriteChanges(file, list.Name, (this->*list.Words).List(), (factory.*list.Words).List());
}

// --- All languages

TAutocorrectLangOptions& TAutocorrectManager::GetLangOptions(int32_t language) {
  const int primary = PRIMARYLANGID(static_cast<LCID>(language));
  // All variants of a language share one object: 0x0407 and 0x0807 both give 7. It is built at the
  // first request, and the reference stays good when other languages are added.
  return languages_.try_emplace(primary, primary).first->second;
}

void TAutocorrectManager::LoadSettings(TSettingsStorage& storage) {
  for (int language = 0; language <= LastPrimaryLanguage; language++) {
    // Languages without a section are not built here; they begin in the factory state when first
    // asked for.
    if (storage.SectionExists(SectionOf(language))) GetLangOptions(language).Load(storage);
  }
}

void TAutocorrectManager::SaveSettings(TSettingsStorage& file) const {
  for (const auto& [language, options] : languages_) options.Save(file);
}
