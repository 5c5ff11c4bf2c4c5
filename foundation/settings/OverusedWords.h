// What the search for overused words knows: its general values, and for each language the user's word groups, inflected
// forms and homophones. Words of one group count as the same word.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class TSettingsStorage;

// Lines of words separated by commas, and the line of each word (case ignored).
class TWordGroups {
 public:
  std::vector<std::u16string> Lines;

  void SetText(std::u16string_view text);
  std::u16string GetText() const;
  void BuildIndex(bool mergeLines);  // mergeLines: a line that shares a word with an earlier one joins it
  // The words of the line that holds word; none when there is no such line.
  std::vector<std::u16string> GroupOf(std::u16string_view word) const;

 private:
  std::map<std::u16string, int, std::less<>> index_;
};

struct TOverusedWords_LangData {
  explicit TOverusedWords_LangData(int lang);

  int Lang;                                                // primary language
  TWordGroups InflectedForms, Homophones;                  // the program's
  TWordGroups CustomForms, CustomHomophones;               // the user's
  std::vector<std::u16string> AllowedPairs, IgnoredWords;  // sorted; "a,an" may stand close together
  bool IsCustomized() const;
};

struct TOverusedWordsOptions {
  uint8_t Flags = 0;
  int32_t MinDistance = 15;  // words between two of the same
  int32_t SentSize = 25;     // words

  TOverusedWords_LangData& GetLangData(int lang);  // made when missing
  void Load(TSettingsStorage& storage);
  void Save(TSettingsStorage& file);

 private:
  void ParseStored();
  std::string stored_;  // as it was read, until a language is asked for
  std::map<int, std::unique_ptr<TOverusedWords_LangData>> languages_;
};
extern TOverusedWordsOptions OverusedWords;
