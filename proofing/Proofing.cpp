/*
 * Keeps one set of proofing tools for the whole program and ties it to the settings. Tools()
 * builds the set at first use, and the getters hand out references into it. StartProofing fills it
 * from the options, registers WriteSettings for the way back and points the global hooks at its
 * members; StopProofing clears the hooks, saves the words and destroys the set. A getter called
 * later builds a new one, without the loaded settings.
 */
#include "proofing/Proofing.h"

#include "foundation/managers/Languages.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Text.h"
#include "proofing/Completion.h"
#include "proofing/Hyphenation.h"
#include "proofing/LanguageFiles.h"
#include "proofing/Thesaurus.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/BackgroundSpelling.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

struct TTools {
  TAutocorrectManager Autocorrect;
  TSpellcheckManager Spellcheck;
  TBackgroundSpelling Background;
  TCompletionManager Completion;
  THyphManager Hyphenation;
  TThesaurus Thesaurus;
};

std::unique_ptr<TTools> tools;

TTools& Tools() {
  if (!tools) tools = std::make_unique<TTools>();
  return *tools;
}

void WriteSettings(TSettingsStorage& file) {
  Tools().Autocorrect.SaveSettings(file);
  Tools().Completion.SaveSettings(file);
  Tools().Hyphenation.SaveSettings(file);
  std::string told;
  // The languages 7 and 12 become "7\r\n12\r\n", one to a line, as StartProofing reads them with
  // ListEntries.
  for (const int32_t language : Tools().Spellcheck.ToldMissing) told += std::to_string(language) + "\r\n";
  file.OpenSection("Spelling");
  if (!told.empty()) file.WriteString("ToldMissing", told);
  file.Share("ToldMissing", shLines);
}

}  // namespace

TAutocorrectManager& GetAutocorrectManager() { return Tools().Autocorrect; }
TSpellcheckManager& GetSpellcheckManager() { return Tools().Spellcheck; }
TBackgroundSpelling& BackgroundSpelling() { return Tools().Background; }
TCompletionManager& GetCompletionManager() { return Tools().Completion; }
THyphManager& GetHyphManager() { return Tools().Hyphenation; }
TThesaurus& GetThesaurus() { return Tools().Thesaurus; }

void StartProofing() {
  TSettingsStorage& storage = GetOptionsHolder().GetStorage();
  Tools().Autocorrect.LoadSettings(storage);
  Tools().Completion.LoadSettings(storage);
  Tools().Hyphenation.LoadSettings(storage);
  storage.OpenSection("Spelling");
  for (const std::u16string& language : ListEntries(storage.ReadText("ToldMissing"))) {
    // An entry that is no number goes in as 0.
    Tools().Spellcheck.ToldMissing.insert(StrToIntDefW(language, 0));
  }
  GetOptionsHolder().AddWriter(WriteSettings);
  GetCheckedLanguages = [] { return ListFileLanguages(ldSpelling); };
  Hyphenator = &Tools().Hyphenation;
  SpellWatcher = &Tools().Background;
}

void StopProofing() {
  // Both hooks point into the set, so they must go before reset() frees it.
  SpellWatcher = nullptr;
  Hyphenator = nullptr;
  Tools().Completion.SaveWords();
  tools.reset();
  ForgetLanguageFiles();
  SpellGeneration++;
}
