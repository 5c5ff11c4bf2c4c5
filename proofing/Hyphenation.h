// Where words may be broken: as the user has said, else as the patterns of their language say. And the pass that asks
// him about each word at the end of a line.
#pragma once

#include <map>

#include "document/layout/DocLayout.h"
#include "platform/Dictionaries.h"

class TDocEditing;
class TSettingsStorage;

class THyphManager : public THyphenator {
 public:
  std::vector<int> GetBreakPositions(int32_t language, std::u16string_view word) override;
  bool HasPatterns(int32_t language) { return PatternsOf(language) != nullptr; }

  // Words with a hyphen at each break: "dic-tionnaire". One without any is never broken. Lines that are laid out stay.
  std::vector<std::u16string> GetExceptions(int32_t language);
  void SetExceptions(int32_t language, const std::vector<std::u16string>& words);

  void LoadSettings(TSettingsStorage& storage);
  void SaveSettings(TSettingsStorage& file) const;

 private:
  THyphenPatterns* PatternsOf(int32_t language);

  std::map<int32_t, std::unique_ptr<THyphenPatterns>> patterns_;
  std::map<int, std::map<std::u16string, std::u16string>> exceptions_;  // by primary language, and by their letters
};
THyphManager& GetHyphManager();

void SetHyphOptions(TDocEditing& doc, const THyphenation& options);  // one step of the history

struct TWordToBreak {
  std::u16string Word;
  std::vector<int> Breaks;  // characters before each
  int Fitting;              // so many fit on the line
};
// The word is selected. Answers how many characters stay on the line, 0 for no break; nothing to cancel.
using THyphenQuestion = std::function<std::optional<int>(const TWordToBreak& word)>;

// The selection, or the caret's story; one step of the history. Says when it has ended, unless it was cancelled.
void HyphenateManually(TDocEditing& doc, const THyphenation& options, const THyphenQuestion& ask);
