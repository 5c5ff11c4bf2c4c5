/*
 * Opens spelling dictionaries with Hunspell, hyphenation patterns with the hyphen library and
 * synonym files with MyThes, and answers questions about words through them. Each Open first reads
 * the files as plain text and refuses what the library wouldn't survive, so these checks have to
 * run before the library sees the files. A file whose encoding ICU doesn't know is refused too,
 * after loading. Words come in as UTF-16, go through TEncoding into the bytes of the file, and the
 * texts found come back the same way.
 */
#include "platform/Dictionaries.h"

#include <hyphen.h>
#include <unicode/ucnv.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <hunspell/hunspell.hxx>
#include <mutex>
#include <mythes.hxx>
#include <sstream>

#include "platform/Files.h"

namespace {

constexpr size_t LongestWord = 99;  // the libraries take no more

// The encoding that a file names for itself.
class TEncoding {
 public:
  explicit TEncoding(std::string name) {
    // "microsoft-cp1251" becomes "windows-1251", a name that ICU knows.
    if (name.starts_with("microsoft-cp")) name.replace(0, 12, "windows-");
    UErrorCode error = U_ZERO_ERROR;
    if (!name.empty()) converter_.reset(ucnv_open(name.c_str(), &error));
    // By default ICU would put a substitute for a letter that the encoding lacks, and another word
    // would be looked up. With this callback the conversion fails, and Encode returns nothing.
    if (converter_)
      ucnv_setFromUCallBack(converter_.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
  }
  bool IsKnown() const { return converter_ != nullptr; }

  // Empty for a word that the file can't hold.
  std::string Encode(std::u16string_view word) const {
    // Room for four bytes for each unit of the longest word and a closing zero. Longer words are
    // turned away before the conversion.
    char bytes[4 * LongestWord + 1];
    if (word.size() > LongestWord) return {};
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length =
        ucnv_fromUChars(converter_.get(), bytes, sizeof bytes, word.data(), static_cast<int32_t>(word.size()), &error);
    return U_FAILURE(error) ? std::string() : std::string(bytes, static_cast<size_t>(length));
  }
  std::u16string Decode(std::string_view bytes) const {
    std::u16string text(bytes.size() + 1, 0);
    UErrorCode error = U_ZERO_ERROR;
    const int32_t length = ucnv_toUChars(converter_.get(), text.data(), static_cast<int32_t>(text.size()), bytes.data(),
                                         static_cast<int32_t>(bytes.size()), &error);
    // A failed conversion, also one that needs more room than the buffer has, gives an empty text.
    text.resize(U_FAILURE(error) ? 0 : static_cast<size_t>(length));
    return text;
  }
  std::vector<std::u16string> Decode(const std::vector<std::string>& words) const {
    std::vector<std::u16string> texts;
    for (const std::string& word : words) texts.push_back(Decode(word));
    return texts;
  }

 private:
  std::unique_ptr<UConverter, decltype(&ucnv_close)> converter_{nullptr, ucnv_close};
};

// "de.dic" with ".aff" gives "de.aff". A path without a dot just gets the extension added.
std::string WithExtension(const std::string& path, const char* extension) {
  return path.substr(0, path.rfind('.')) + extension;
}

// The libraries believe the number of entries that a file announces in one of its first lines.
bool HasLikelyCount(const std::string& path, int line) {
  std::ifstream file(path);
  char text[256] = {};
  // Lines count from 1, and the last one read stays in text. One that doesn't fit the buffer makes
  // the stream fail, and with it the check.
  for (int i = 0; i < line; i++) file.getline(text, sizeof text);
  // The number may stand behind a UTF-8 byte order mark, at which atol would stop and return 0.
  const long count = std::atol(std::string_view(text).starts_with("\xEF\xBB\xBF") ? text + 3 : text);
  // An entry takes at least a byte, so a count as large as the file can't be true.
  return file && count > 0 && count < file.seekg(0, std::ios::end).tellg();
}

// --- Spelling

// "SFX A Y 2" announces two rules for the flag A, "REP 2" two replacements. The library doesn't survive rules that
// break off, a count that no file could hold, or letters to try, or of the keyboard, that take four bytes.
bool HasSoundTables(const std::string& path) {
  constexpr long Most = 1'000'000;
  std::ifstream file(path);
  std::string table;
  // How many rules the current table still owes. After "SFX A Y 2" the next two lines must name A
  // as their second word and have at least four words; then another table may begin.
  long awaited = 0;
  bool utf8 = false, wideLetters = false;
  for (std::string line; std::getline(file, line);) {
    std::string words[4];
    std::istringstream(line) >> words[0] >> words[1] >> words[2] >> words[3];
    if (awaited > 0) {
      if (words[1] != table || words[3].empty()) return false;
      awaited--;
    } else if (line.starts_with("PFX") || line.starts_with("SFX")) {
      table = words[1];
      awaited = std::atol(words[3].c_str());
    } else if (line.starts_with("SET")) {
      utf8 |= words[1] == "UTF-8";
    } else if (line.starts_with("TRY") || line.starts_with("KEY")) {
      // From 0xF0 on, a byte begins a letter of four bytes in UTF-8. In other encodings it can be
      // an ordinary letter, so the verdict waits until the whole file has been searched for SET.
      wideLetters |= std::ranges::any_of(line, [](unsigned char c) { return c >= 0xF0; });
    } else if (!line.starts_with('#') && std::atol(words[1].c_str()) > Most &&
               words[0].find("CHARS") == std::string::npos) {
      // A line such as "WORDCHARS 0123456789" is excepted above, as its digits are letters of
      // words and not a count.
      return false;
    }
  }
  // A table may not be cut off by the end of the file. A file that couldn't be opened never
  // reaches its end and fails here as well.
  return awaited <= 0 && !(utf8 && wideLetters) && file.eof();
}

// "AM 1" announces a table of descriptions. The words then name them by their numbers, and the library doesn't survive
// one that isn't there.
bool HasSoundDescriptions(const std::string& affixes, const std::string& words) {
  long count = 0;
  std::ifstream tables(affixes);
  for (std::string line; count == 0 && std::getline(tables, line);)
    if (line.starts_with("AM ")) count = std::atol(line.c_str() + 3);
  // Without such a table the numbers behind words refer to nothing and can't be wrong.
  if (count == 0) return true;
  std::ifstream file(words);
  std::string line;
  // The first line holds the number of words, not a word.
  std::getline(file, line);
  while (std::getline(file, line)) {
    const size_t blank = line.find_first_of(" \t");
    if (blank == line.npos) continue;
    const std::string description = line.substr(std::min(line.find_first_not_of(" \t", blank), line.size()));
    const long number = std::atol(description.c_str());
    // A tab or a colon marks a description, while a space alone may belong to the entry, as in
    // "New York". With "AM 2", a 3 behind a tab is refused, and so is a description that doesn't
    // begin with a number.
    const bool described = line[blank] == '\t' || description.find(':') != description.npos;
    if (described && (number < 1 || number > count)) return false;
  }
  return true;
}

class THunspell : public TSpellingDictionary {
 public:
  THunspell(const std::string& affixes, const std::string& words)
      : engine_(affixes.c_str(), words.c_str()), encoding_(engine_.get_dict_encoding()) {}

  bool Knows(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    // A word that the file's encoding can't hold can't be in the file either, so it counts as
    // unknown.
    return !bytes.empty() && engine_.spell(bytes);
  }
  std::vector<std::u16string> Suggest(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    return bytes.empty() ? std::vector<std::u16string>() : encoding_.Decode(engine_.suggest(bytes));
  }
  std::vector<std::u16string> Stems(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    return bytes.empty() ? std::vector<std::u16string>() : encoding_.Decode(engine_.stem(bytes));
  }
  std::vector<std::u16string> Readings(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    return bytes.empty() ? std::vector<std::u16string>() : encoding_.Decode(engine_.analyze(bytes));
  }
  bool IsReadable() const { return encoding_.IsKnown(); }

 private:
  // Has to stand before encoding_, which asks the engine for its encoding while it is being
  // constructed.
  Hunspell engine_;
  const TEncoding encoding_;
};

// --- Hyphenation

class THyphen : public THyphenPatterns {
 public:
  // Takes over the patterns and frees them at its end, also when OpenIfReadable drops the object
  // for its encoding.
  explicit THyphen(HyphenDict* patterns) : encoding_(patterns->cset), patterns_(patterns) {}
  ~THyphen() override { hnj_hyphen_free(patterns_); }

  // Returns how many letters stand before each possible break: an odd mark at index 1 gives 2. The
  // loop stops short of the last letter, as a break behind it would be none.
  std::vector<int> FindBreaks(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    if (bytes.empty()) return {};
    std::string marks(bytes.size() + 5, 0);  // one for each character; odd where a break may follow
    char** respellings = nullptr;
    int *places = nullptr, *lengths = nullptr;
    const bool failed = hnj_hyphen_hyphenate2(patterns_, bytes.c_str(), static_cast<int>(bytes.size()), marks.data(),
                                              nullptr, &respellings, &places, &lengths);
    std::vector<int> breaks;
    for (size_t i = 0; !failed && i + 1 < word.size(); i++) {
      // Some breaks change the spelling, as the old German "Zucker" became "Zuk-ker". The result
      // has no way to say so, and these are left out.
      if (marks[i] & 1 && !(respellings && respellings[i])) breaks.push_back(static_cast<int>(i) + 1);
    }
    // The library leaves these arrays to its caller. They are freed after a failure too.
    for (size_t i = 0; respellings && i < bytes.size(); i++) free(respellings[i]);
    free(respellings);
    free(places);
    free(lengths);
    return breaks;
  }
  bool IsReadable() const { return encoding_.IsKnown(); }

 private:
  const TEncoding encoding_;
  HyphenDict* patterns_;
};

// "l1l/ll=l,1,2" spells the parts of a word anew, which are then hyphenated themselves. Where a part has the same
// letters again, that never ends.
bool SpellsItselfAnew(const std::string& pattern) {
  // In "l1l/ll=l,1,2" the letters are "ll", and the part before the equals sign is "ll" again, so
  // the answer is true. A line without a slash, or without an equals sign behind it, respells
  // nothing.
  const size_t slash = pattern.find('/'), equals = pattern.find('=', std::min(slash, pattern.size()));
  if (equals == pattern.npos) return false;
  std::string letters = pattern.substr(0, slash);
  std::erase_if(letters, [](char c) { return c == '.' || (c >= '0' && c <= '9'); });
  const std::string before = pattern.substr(slash + 1, equals - slash - 1),
                    behind = pattern.substr(equals + 1, pattern.find(',', equals) - equals - 1);
  return before.find(letters) != before.npos || behind.find(letters) != behind.npos;
}

// A pattern that weighs a break in front of the word's start, as "1.a" or "1", makes the library write before its
// buffer. It takes a longer line for several.
bool HasSoundPatterns(const std::string& path) {
  constexpr size_t longest = 99;
  std::ifstream file(path);
  bool hasLevels = false, endless = false;
  for (std::string line; std::getline(file, line);) {
    hasLevels |= line.starts_with("NEXTLEVEL");
    endless |= SpellsItselfAnew(line);
    for (size_t start = 0; start < line.size(); start += longest) {
      const std::string pattern = line.substr(start, longest);
      const size_t digits = std::min(pattern.find_first_not_of("0123456789"), pattern.size());
      // If the pattern consists of digits alone, this reads the closing zero of the string, which
      // counts as an end like a blank. So "1" and "1.a" are refused, while "1a" passes.
      const auto next = static_cast<unsigned char>(pattern[digits]);
      if (digits > 0 && (next == '.' || next == '/' || next <= ' ')) return false;
    }
  }
  // Respelling patterns that repeat themselves are refused only in files with several levels.
  return !(hasLevels && endless);
}

// --- Synonyms

// The index says "word|place", and there stands "word|count": the library makes room for as many meanings.
bool HasLikelyMeanings(const std::string& index, const std::string& data) {
  constexpr unsigned Most = 9999;
  // Reads the number behind the bar, or from the start of a line that has none. A negative number
  // becomes a huge one as unsigned and so exceeds Most.
  const auto numberIn = [](const std::string& line) {
    return static_cast<unsigned>(std::strtol(line.c_str() + (line.find('|') + 1), nullptr, 10));
  };
  std::stringstream words;
  // The data is held in memory, because the index leads to places all over it. An empty or
  // unreadable file fails here.
  if (!(words << std::ifstream(data).rdbuf())) return false;
  std::ifstream places(index);
  for (std::string line; std::getline(places, line);) {
    if (line.find('|') == line.npos) continue;
    // A place at or beyond the end leaves the stream failed, and it would then refuse the places
    // that follow.
    words.clear();
    // For "word|120" this reads the line at byte 120 into the same string, so the second numberIn
    // sees the count of meanings. A place where nothing can be read is passed over.
    if (std::getline(words.seekg(numberIn(line)), line) && numberIn(line) > Most) return false;
  }
  return true;
}

class TMyThes : public TSynonymFile {
 public:
  TMyThes(const std::string& index, const std::string& data)
      : engine_(index.c_str(), data.c_str()), encoding_(engine_.get_th_encoding() ? engine_.get_th_encoding() : "") {}

  std::vector<TMeaning> LookUp(std::u16string_view word) override {
    const std::string bytes = encoding_.Encode(word);
    if (bytes.empty()) return {};
    mentry* entries = nullptr;
    const int count = engine_.Lookup(bytes.c_str(), static_cast<int>(bytes.size()), &entries);
    std::vector<TMeaning> meanings;
    for (int i = 0; entries && i < count; i++) {
      TMeaning& meaning = meanings.emplace_back(TMeaning{encoding_.Decode(entries[i].defn ? entries[i].defn : "")});
      for (int s = 0; s < entries[i].count; s++) {
        if (const char* synonym = entries[i].psyns[s]) meaning.Synonyms.push_back(encoding_.Decode(synonym));
      }
    }
    // Frees the texts that the entries point to, so it must come after they have been decoded into
    // meanings. It needs the count that Lookup returned.
    engine_.CleanUpAfterLookup(&entries, count);
    return meanings;
  }
  bool IsReadable() const { return encoding_.IsKnown(); }

 private:
  MyThes engine_;
  const TEncoding encoding_;
};

// The encoding is known only once the library has loaded the file. If no converter exists for it,
// the object is destroyed again and the caller gets null.
template <class T, class... TArguments>
std::unique_ptr<T> OpenIfReadable(const TArguments&... arguments) {
  auto file = std::make_unique<T>(arguments...);
  return file->IsReadable() ? std::move(file) : nullptr;
}

}  // namespace

std::unique_ptr<TSpellingDictionary> TSpellingDictionary::Open(std::u16string_view path) {
  const std::string words = NativePath(path), affixes = WithExtension(words, ".aff");
  if (!HasLikelyCount(words, 1) || !HasSoundTables(affixes) || !HasSoundDescriptions(affixes, words)) {
    return nullptr;
  }
  static std::mutex oneAtATime;  // the library makes a table of letters that all dictionaries share
  // Held until the dictionary is loaded. Later questions to a dictionary don't take this lock.
  const std::lock_guard lock(oneAtATime);
  return OpenIfReadable<THunspell>(affixes, words);
}

std::unique_ptr<THyphenPatterns> THyphenPatterns::Open(std::u16string_view path) {
  // Null stands both for patterns that were refused and for a file that the library couldn't load.
  HyphenDict* patterns = HasSoundPatterns(NativePath(path)) ? hnj_hyphen_load(NativePath(path).c_str()) : nullptr;
  return patterns ? OpenIfReadable<THyphen>(patterns) : nullptr;
}

std::unique_ptr<TSynonymFile> TSynonymFile::Open(std::u16string_view path) {
  const std::string data = NativePath(path), index = WithExtension(data, ".idx");
  // The count is in the second line of the index, as the first names the encoding.
  // HasLikelyMeanings reads both files whole and so comes after the quick check.
  return HasLikelyCount(index, 2) && HasLikelyMeanings(index, data) ? OpenIfReadable<TMyThes>(index, data) : nullptr;
}
