/*
 * Decides whether a word is known and what to offer instead of it. A word counts as right if the
 * dictionary knows it, if one of the user's own word files holds it, or if it is ignored in this
 * run; only the dictionary's verdicts are cached. The manager makes checkers on demand, one for
 * each dictionary file, and the countries of one primary language share the user's words. Changes
 * to those words end in InvalidateResults, which empties the caches and reports that earlier
 * results no longer hold. For French, the dictionary's suggestions get one guess made here and are
 * sorted by the likeliest slip.
 */
#include "proofing/spelling/Spellchecker.h"

#include <algorithm>

#include "document/model/Par.h"
#include "foundation/files/Environment.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "platform/Nls.h"
#include "proofing/LanguageFiles.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/LangOptions.h"

namespace {

constexpr size_t MostSuggestions = 10, MostVerdicts = 200000;

std::u16string DictionaryEnding(int32_t language) { return GetWordListSuffix(language) + u".tlx"; }

// One letter is missing, too many, or another one, or two have changed places.
bool DifferByOneSlip(std::u16string_view a, std::u16string_view b) {
  // Once the common start is gone, the slip must be in the first letters that are left. "masion"
  // and "maison" leave "sion" and "ison": two letters have changed places and "on" equals "on".
  const auto same = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
  a.remove_prefix(same);
  b.remove_prefix(same);
  // One rest may be empty if the other has at most one letter. Equal words pass too, as 0 + 0 <=
  // 1.
  if (a.empty() || b.empty()) return a.size() + b.size() <= 1;
  const bool swapped = a.size() > 1 && b.size() > 1 && a[0] == b[1] && a[1] == b[0] && a.substr(2) == b.substr(2);
  return swapped || a.substr(1) == b || a == b.substr(1) || a.substr(1) == b.substr(1);
}

// "délibération" for "deliberation": the word with up to three accents that were left out, or nothing.
std::u16string FindAccented(TSpellchecker& checker, std::u16string word) {
  // One budget for all three rounds below, counted per letter put in. When it is used up the loops
  // run out without a hit, so a long word with many vowels can't hold up the suggestions. The word
  // must come in small letters, as the accented ones are small.
  int triesLeft = 1000;
  const std::function<bool(size_t, int)> vary = [&](size_t from, int accents) {
    for (const char16_t letter : std::u16string_view(u"éèêàâçîôûùëï")) {  // "après" is met more than "âpres"
      for (size_t i = from; i < word.size(); i++) {
        if (StripDiacriticW(letter) != word[i] || triesLeft-- <= 0) continue;
        const char16_t plain = std::exchange(word[i], letter);
        // Further accents go only to the right of this one, so no set of places is tried twice. On
        // success the word stays changed, for it is the result; otherwise the plain letter comes
        // back.
        if (accents == 1 ? checker.DictionaryKnows(word) : vary(i + 1, accents - 1)) return true;
        word[i] = plain;
      }
    }
    return false;
  };
  // Fewer accents win: two are tried only when no single one makes a known word.
  return vary(0, 1) || vary(0, 2) || vary(0, 3) ? word : std::u16string();
}

// "qu'il" for "quil", or nothing. The dictionary knows what stands before which word.
std::u16string FindElided(TSpellchecker& checker, std::u16string_view word) {
  // Longer beginnings stand before the shorter ones they contain, so "jusquici" is split after
  // "jusqu" before "j" is tried.
  for (const std::u16string_view article :
       {u"jusqu", u"lorsqu", u"puisqu", u"quoiqu", u"qu", u"d", u"l", u"c", u"j", u"m", u"n", u"s", u"t"}) {
    if (!word.starts_with(article) || word.size() == article.size()) continue;
    const std::u16string elided = std::u16string(article) + u"'" + std::u16string(word.substr(article.size()));
    if (checker.DictionaryKnows(elided)) return elided;
    if (article == u"qu") continue;  // "quatres" is no "qu'âtres"
    // Both slips at once: "letat" becomes "l'etat" and then "l'état".
    if (const std::u16string accented = FindAccented(checker, elided); !accented.empty()) return accented;
  }
  return {};
}

// "dossier" for "dosier", or nothing.
std::u16string FindDoubled(TSpellchecker& checker, const std::u16string& word) {
  // The first and last letters are never doubled. For "dosier", i = 2 gives "do" + "s" + "sier".
  for (size_t i = 1; i + 1 < word.size(); i++) {
    const std::u16string doubled = word.substr(0, i) + word[i] + word.substr(i);
    if (word[i] != word[i + 1] && checker.DictionaryKnows(doubled)) return doubled;
  }
  return {};
}

// What French words lack most often: an apostrophe, accents, a double letter, the ligature of "œdème". Nothing where
// the dictionary has found the accents itself.
std::u16string FindIncomplete(TSpellchecker& checker, const std::u16string& word,
                              const std::vector<std::u16string>& found) {
  // Only the suggestion loses its accents, not the typed word: "était" matches "etait", but
  // nothing matches a word that was typed with an accent.
  const auto hasAccents = [&](const std::u16string& text) {
    return std::ranges::equal(LowerCaseW(text), word, {}, StripDiacriticW);
  };
  if (std::ranges::any_of(found, hasAccents)) return {};
  // The spelling as typed goes first, then the one with the ligature: "oedeme" becomes "œdeme",
  // and from that "œdème".
  for (const std::u16string& text : {word, ReplaceTextW(word, u"oe", u"œ")}) {
    if (const std::u16string accented = FindAccented(checker, text); !accented.empty()) return accented;
  }
  const std::u16string doubled = FindDoubled(checker, word);
  return doubled.empty() ? FindElided(checker, word) : doubled;
}

// What most likely became of a French word, the likeliest first.
enum TFrenchSlip { fsAccent, fsCircumflex, fsSilentLetter, fsSilentE, fsIncomplete, fsOther, fsCapital };

// The result is a rank: Suggest sorts by it, so the order of the enum's values is the order in
// which suggestions appear.
TFrenchSlip GetFrenchSlip(std::u16string_view typed, std::u16string_view text, std::u16string_view incomplete) {
  const auto plain = [](std::u16string_view word) {
    std::u16string letters = LowerCaseW(word);
    std::ranges::transform(letters, letters.begin(), StripDiacriticW);
    return letters;
  };
  const std::u16string before = plain(typed), after = plain(text), small = LowerCaseW(text);
  // The user typed no capital, but the suggestion has one. "Paris" for "paris" still ranks as
  // fsAccent, since the letters agree; a word all in capitals goes to the end.
  const bool hasNewCapital = LowerCaseW(typed) == typed && small != text;
  if (before == after && !(hasNewCapital && IsInCapitals(text)))  // "après" is met more than "âpres"
    return small.find_first_of(u"âîôû") == small.npos ? fsAccent : fsCircumflex;
  // Must come before the tests of endings, or "Paris" for "pari" would rank as a silent letter.
  if (hasNewCapital) return fsCapital;
  if (after == before + u's' || after == before + u't' || after == before + u'x') return fsSilentLetter;
  if (small == LowerCaseW(typed) + u'e') return fsSilentE;
  return small == incomplete ? fsIncomplete : fsOther;
}

}  // namespace

// --- The user's words

TUserWords::TUserWords(int32_t language) : language_(language) {
  const std::u16string folder = GetAppFolder(SpellingFolder), ending = DictionaryEnding(language);
  for (const TFolderEntry& file : ListFolder(folder)) {
    // The end of the name alone tells the language; what stands before it is the dictionary's
    // title.
    if (file.Folder || !file.Name.ends_with(ending)) continue;
    dictionaries_.push_back({folder + file.Name, TWordSet(LoadWordList(folder + file.Name))});
  }
}

void TUserWords::NewDictionary() {
  dictionaries_.push_back({GetAppFolder(SpellingFolder) + u"Dictionnaire personnel" + DictionaryEnding(language_)});
  // Adding to the new entry is what writes its file. Words that a file of this name already holds
  // are merged in first.
  AddToUserDictionary(dictionaries_.size() - 1, {});
}

// Another run of the program may have added words meanwhile.
void TUserWords::AddToUserDictionary(size_t index, std::u16string_view word) {
  // The file is read again and united with the words in memory, or the write would drop what the
  // other run stored. So a word can't be removed this way; that takes SetUserDictionary, which
  // merges nothing.
  TWordSet words = dictionaries_[index].Words;
  for (const std::u16string& stored : LoadWordList(dictionaries_[index].Path)) words.Add(stored);
  words.Add(word);
  SetUserDictionary(index, std::move(words));
}

void TUserWords::SetUserDictionary(size_t index, TWordSet words) {
  TDictionary& dictionary = dictionaries_[index];
  // The words are in place and the results invalidated before the file is written, so they count
  // in this run whatever becomes of the writing.
  dictionary.Words = std::move(words);
  GetSpellcheckManager().InvalidateResults();
  SaveWordList(dictionary.Path, dictionary.Words.List());
}

void TUserWords::IgnoreWord(std::u16string_view word) {
  ignored_.Add(word);
  GetSpellcheckManager().InvalidateResults();
}

void TUserWords::ClearIgnoredWords() {
  ignored_ = {};
  GetSpellcheckManager().InvalidateResults();
}

bool TUserWords::Accepts(std::u16string_view word) const {
  return ignored_.Matches(word) ||
         std::ranges::any_of(dictionaries_, [&](const TDictionary& own) { return own.Words.Matches(word); });
}

// --- One dictionary

TSpellchecker::TSpellchecker(int32_t language, std::u16string path, TUserWords& user)
    : Language(language), User(user), path_(std::move(path)) {}

void TSpellchecker::StartLoading() {
  if (loaded_ || loading_.valid()) return;
  // The thread gets its own copy of the path and touches nothing of the checker. A checker that is
  // destroyed meanwhile waits for it, as the future of std::async does.
  loading_ = std::async(std::launch::async, [path = path_] { return TSpellingDictionary::Open(path); });
}

bool TSpellchecker::IsReady() {
  // Asks without waiting and takes over a finished result. It doesn't start the loading, and it is
  // also true for a damaged dictionary.
  if (loading_.valid() && loading_.wait_for(std::chrono::seconds(0)) == std::future_status::ready) Dictionary();
  return loaded_;
}

TSpellingDictionary* TSpellchecker::Dictionary() {
  if (loaded_) return dictionary_.get();
  StartLoading();
  // Set before get(), which waits for the thread and rethrows its exception. So a failure is
  // remembered: loaded_ with a null dictionary_ means damaged, and no second attempt is made.
  loaded_ = true;
  try {
    dictionary_ = loading_.get();
  } catch (const std::exception&) {  // it counts as damaged
  }
  return dictionary_.get();
}

bool TSpellchecker::DictionaryKnows(std::u16string_view word) {
  if (!Dictionary()) return false;
  if (verdicts_.size() > MostVerdicts) verdicts_.clear();
  const auto [verdict, isNew] = verdicts_.try_emplace(std::u16string(word));
  // KnowsWithAccent asks dictionary_ directly and not through DictionaryKnows: a new entry in
  // verdicts_ could invalidate the iterator held here. It also takes the word by value, so the key
  // stays as it is.
  if (isNew) verdict->second = dictionary_->Knows(word) || KnowsWithAccent(verdict->first);
  return verdict->second;
}

// French capitals may go without their accents, if the user says so: "EDITION", "Etat".
bool TSpellchecker::KnowsWithAccent(std::u16string word) {
  if (!GetAutocorrectManager().GetLangOptions(Language).Applies(plFrench, lrPlainCapitals)) return false;
  static constexpr std::u16string_view accented = u"ÉÈÊÀÂÇÎÔÛÙËÏ";
  // Shared by the three rounds, as in FindAccented. The order of letters doesn't matter here,
  // since any hit will do: "Etat" is accepted as soon as "État" is tried.
  int triesLeft = 500;
  const std::function<bool(size_t, int)> vary = [&](size_t from, int accents) {
    for (size_t i = from; i < word.size(); i++) {
      const char16_t plain = word[i];
      for (const char16_t letter : accented) {
        if (StripDiacriticW(letter) != plain || triesLeft-- <= 0) continue;
        word[i] = letter;
        if (accents == 1 ? dictionary_->Knows(word) : vary(i + 1, accents - 1)) return true;
      }
      word[i] = plain;
    }
    return false;
  };
  return vary(0, 1) || vary(0, 2) || vary(0, 3);
}

// The user's own words that are near come first: he has added them because he uses them.
std::vector<std::u16string> TSpellchecker::Suggest(std::u16string_view word) {
  std::vector<std::u16string> suggestions;
  // The order of adding is the final order, and what comes after the tenth is dropped. Repeats are
  // skipped, so a source may offer a word again.
  const auto add = [&](const std::u16string& text) {
    if (suggestions.size() < MostSuggestions && !std::ranges::count(suggestions, text)) suggestions.push_back(text);
  };
  const std::u16string small = LowerCaseW(word);
  for (const TUserWords::TDictionary& own : User.Dictionaries()) {
    for (const std::u16string& entry : own.Words.List()) {
      if (DifferByOneSlip(small, LowerCaseW(entry))) add(WithCaseOf(word, entry));
    }
  }
  // Without a usable dictionary the user's near words are still offered.
  if (!Dictionary()) return suggestions;
  std::vector<std::u16string> found = dictionary_->Suggest(word);
  if (PrimaryLanguageOf(Language) == plFrench) {
    const std::u16string whole = FindIncomplete(*this, small, found);
    if (!whole.empty()) found.insert(found.begin(), WithCaseOf(word, whole));
    // Stable, so the dictionary's own order holds among suggestions of equal rank, and the guess
    // put in front leads its group.
    std::ranges::stable_sort(found, {}, [&](const std::u16string& text) { return GetFrenchSlip(word, text, whole); });
  }
  for (const std::u16string& text : found) add(NormalizeWord(text));
  return suggestions;
}

std::vector<std::u16string> TSpellchecker::Stems(std::u16string_view word) {
  return Dictionary() ? dictionary_->Stems(word) : std::vector<std::u16string>();
}

std::vector<std::u16string> TSpellchecker::Readings(std::u16string_view word) {
  return Dictionary() ? dictionary_->Readings(word) : std::vector<std::u16string>();
}

// --- All of them

TSpellchecker* TSpellcheckManager::FindChecker(int32_t language) {
  // A language without a dictionary stays in the map as null, so its file is looked for only once
  // until ForgetFiles.
  const auto [entry, isNew] = byLanguage_.try_emplace(language, nullptr);
  TSpellchecker*& checker = entry->second;
  if (const std::u16string path = isNew ? FindLanguageFile(ldSpelling, language) : u""; !path.empty()) {
    const TFileInfo file = GetFileInfo(path);  // the countries of a language often share one
    for (const auto& other : checkers_) {
      if (GetFileInfo(other->path_).SameAs(file)) checker = other.get();
    }
    if (!checker) {
      // The checker keeps a reference to these words. That is sound because entries of a std::map
      // don't move when others are added.
      TUserWords& user = users_.try_emplace(PRIMARYLANGID(static_cast<LCID>(language)), language).first->second;
      checker = checkers_.emplace_back(std::make_unique<TSpellchecker>(language, path, user)).get();
    }
  }
  // A damaged dictionary counts as none, but that is known only after loading; until then the
  // checker is returned.
  return checker && checker->loaded_ && !checker->dictionary_ ? nullptr : checker;
}

TSpellchecker* TSpellcheckManager::GetChecker(int32_t language) {
  TSpellchecker* checker = FindChecker(language);
  return checker && checker->IsUsable() ? checker : nullptr;
}

void TSpellcheckManager::InvalidateResults() {
  SpellGeneration++;
  // The caches are emptied before the callback, so that a check made from it gets fresh verdicts.
  // They also depend on the option for plain capitals, hence the call after a change of options.
  for (const auto& checker : checkers_) checker->verdicts_.clear();
  if (OnResultsChanged) OnResultsChanged();
}

void ReloadCheckers() {
  ForgetLanguageFiles();
  // Only the assignment to languages is forgotten. The checkers stay, so pointers to them remain
  // valid and FindChecker finds them again by their file.
  GetSpellcheckManager().ForgetFiles();
  GetSpellcheckManager().InvalidateResults();
}
