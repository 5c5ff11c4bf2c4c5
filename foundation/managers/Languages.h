// The languages that texts can have, those used last, and the keyboard's layouts.
// A language is named by its locale id; NoProofing (1024) stands for none.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "foundation/containers/Strings.h"

class TSettingsStorage;

class TLangManager {
 public:
  TLangManager();

  const TStringList& GetLanguages();  // names with their ids; of each language its home comes first
  std::vector<int32_t> History;       // at most 8, the last used first

  void AddToHistory(int32_t id);
  // Names with their ids: the history, "<aucune>" when asked for, all languages, and extra when it is not among them.
  void FillLanguageList(TStrings& strings, bool withNone, int32_t extra = 0);
  void SaveHistory(TSettingsStorage& file) const;

 private:
  TStringList languages_;  // filled when first asked for
};
TLangManager& GetLangManager();

std::string GetLanguageName(int32_t id);

// The languages of the usable spell checkers, the most important first; proofing installs it. They are the first
// history.
extern std::function<std::vector<int32_t>()> GetCheckedLanguages;

// Options of autocorrect that only some languages have.
struct TSpecialLang {
  int PrimaryLang;
  std::vector<const char*> Options;
};
extern const std::vector<TSpecialLang> SpecialLangTable;
int IndexOfSpecialLang(int primaryLang);  // -1 for none
