// The machine's dictionaries: spelling (Hunspell), patterns of hyphenation (Hyphen) and synonyms (MyThes). Words go in
// and come out as UTF-16, whatever the encoding of the file. Each Open answers null for a file that isn't of its kind.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class TSpellingDictionary {
 public:
  // The ".dic" file, with its ".aff" beside it. It takes a tenth of a second or more; any thread may do it.
  static std::unique_ptr<TSpellingDictionary> Open(std::u16string_view path);
  virtual ~TSpellingDictionary() = default;

  virtual bool Knows(std::u16string_view word) = 0;
  virtual std::vector<std::u16string> Suggest(std::u16string_view word) = 0;  // the likeliest first; slow
  virtual std::vector<std::u16string> Stems(std::u16string_view word) = 0;    // "cheval" for "chevaux"
  // What the word may be, in the dictionary's own terms: "st:dire po:v3 po:ipsi po:3sg" for "dit". Many say nothing.
  virtual std::vector<std::u16string> Readings(std::u16string_view word) = 0;
};

class THyphenPatterns {
 public:
  static std::unique_ptr<THyphenPatterns> Open(std::u16string_view path);
  virtual ~THyphenPatterns() = default;

  // The numbers of characters before each break of a word in small letters. Breaks that change the spelling are left
  // out.
  virtual std::vector<int> FindBreaks(std::u16string_view word) = 0;
};

struct TMeaning {
  std::u16string Name;  // "(Nom) baraque"
  std::vector<std::u16string> Synonyms;
};

class TSynonymFile {
 public:
  static std::unique_ptr<TSynonymFile> Open(std::u16string_view path);  // the ".dat" file, with its ".idx" beside it
  virtual ~TSynonymFile() = default;

  virtual std::vector<TMeaning> LookUp(std::u16string_view word) = 0;
};
