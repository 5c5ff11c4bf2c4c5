// Which words a language has: those of its dictionary, of the user's own dictionaries, and those that he ignores.
// Words are given as NormalizeWord makes them. Finding the mistakes of a text is the business of Misspellings.h.
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <set>
#include <unordered_map>

#include "platform/Dictionaries.h"
#include "proofing/WordSet.h"

// What the user has taught the checkers of one language, in all its countries.
class TUserWords {
 public:
  explicit TUserWords(int32_t language);

  struct TDictionary {
    std::u16string Path;  // "Orthographe/Médecine (fr).tlx"
    TWordSet Words;
  };
  const std::vector<TDictionary>& Dictionaries() const { return dictionaries_; }
  void NewDictionary();
  // Both write the file at once.
  void AddToUserDictionary(size_t index, std::u16string_view word);
  void SetUserDictionary(size_t index, TWordSet words);

  // The word is ignored until the program ends.
  void IgnoreWord(std::u16string_view word);
  void ClearIgnoredWords();
  bool HasIgnoredWords() const { return !ignored_.IsEmpty(); }

  bool Accepts(std::u16string_view word) const;

 private:
  const int32_t language_;
  std::vector<TDictionary> dictionaries_;
  TWordSet ignored_;
};

class TSpellchecker {
 public:
  TSpellchecker(int32_t language, std::u16string path, TUserWords& user);

  const int32_t Language;
  TUserWords& User;

  // The dictionary is read on a thread of its own. Whatever needs it before it is ready waits for it.
  void StartLoading();
  bool IsReady();
  bool IsUsable() { return Dictionary() != nullptr; }  // its files aren't damaged

  bool CheckWord(std::u16string_view word) { return DictionaryKnows(word) || User.Accepts(word); }
  bool DictionaryKnows(std::u16string_view word);
  std::vector<std::u16string> Suggest(std::u16string_view word);  // takes a tenth of a second
  std::vector<std::u16string> Stems(std::u16string_view word);
  std::vector<std::u16string> Readings(std::u16string_view word);  // as TSpellingDictionary has them

 private:
  friend class TSpellcheckManager;
  TSpellingDictionary* Dictionary();
  bool KnowsWithAccent(std::u16string word);

  const std::u16string path_;
  std::future<std::unique_ptr<TSpellingDictionary>> loading_;
  std::unique_ptr<TSpellingDictionary> dictionary_;
  bool loaded_ = false;
  std::unordered_map<std::u16string, bool> verdicts_;  // of the dictionary: a text repeats its words
};

class TSpellcheckManager {
 public:
  TSpellchecker* FindChecker(int32_t language);  // loaded or not; null when the language has none
  TSpellchecker* GetChecker(int32_t language);   // loaded
  bool HasChecker(int32_t language) { return FindChecker(language) != nullptr; }
  void ForgetFiles() { byLanguage_.clear(); }

  void InvalidateResults();  // what was said of any text no longer holds
  std::function<void()> OnResultsChanged;

  std::set<int32_t> ToldMissing;  // primary languages; kept with the settings

 private:
  std::map<int, TUserWords> users_;  // by primary language
  std::vector<std::unique_ptr<TSpellchecker>> checkers_;
  std::map<int32_t, TSpellchecker*> byLanguage_;
};

TSpellcheckManager& GetSpellcheckManager();

// After a change of the options: dictionaries that were installed meanwhile are found, and all text is checked anew.
void ReloadCheckers();
