/*
 * Lists the languages that the system can name and keeps a short history of those used last. The
 * history is read from the settings when the manager is constructed, at the first call of
 * GetLangManager, so GetCheckedLanguages has to be installed before that to have an effect. The
 * full list is collected once and then kept; GetLanguageName and FillLanguageList both draw on it.
 */
#include "foundation/managers/Languages.h"

#include <algorithm>

#include "foundation/managers/Formats.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

std::function<std::vector<int32_t>()> GetCheckedLanguages;

const std::vector<TSpecialLang> SpecialLangTable = {
    {12,
     {"Remplacer \"ae\" par \"æ\", \"oe\" par \"œ\"", "Utiliser l'espace comme séparateur dans les nombres",
      "Accepter les MAJUSCULES sans accent (EDITION)"}},
    {10,
     {"Ordinaux - Mettre les abréviations \"a\" et \"o\" en exposant",
      "En début de phrase, remplacer ! et ? par ¡ et ¿"}}};

int IndexOfSpecialLang(int primaryLang) {
  for (size_t i = 0; i < SpecialLangTable.size(); ++i)
    if (SpecialLangTable[i].PrimaryLang == primaryLang) return static_cast<int>(i);
  return -1;
}

namespace {

constexpr int HistoryLength = 8;
constexpr int32_t Latin = 0x476;

// Where a language is at home: "Russe (Russie)" stands in front of "Russe (Moldavie)", so that typing its name finds
// it.
constexpr int32_t HomeLanguages[] = {0x409, 0x40C, 0x412, 0x413, 0x418, 0x419, 0x41A, 0x41D,
                                     0x420, 0x43B, 0x43E, 0x461, 0x473, 0x816, 0xC0A, 0x281A};

// Languages are numbered without gaps below each primary one, but some begin with the second.
void FindLanguages(TStringList& languages) {
  for (int primary = 1; primary <= 146; ++primary) {
    if (primary == 127) continue;  // invariant
    for (int sub = 1; sub < 64; ++sub) {
      const LCID id = MAKELANGID(primary, sub);
      std::u16string name = GetLocaleInfoW(id, LOCALE_SLANGUAGE);
      if (name.empty() && id == Latin) name = u"Latin";
      if (!name.empty())
        languages.AddObjectW(name, static_cast<intptr_t>(id));
      else if (sub > 1)
        break;
    }
  }
  // Sorting puts the variants of a language side by side, which the exchanges below rely on; done
  // later, it would undo them.
  languages.Sort();
  const auto language = [&](int index) { return languages[index].substr(0, languages[index].find(u" (")); };
  for (const int32_t home : HomeLanguages) {
    // With variants at 7, 8 and 9 and the home at 9, it changes places with 8, then with 7, and
    // the others keep their order. An id that is not in the list has a negative index and moves
    // nothing.
    for (int at = languages.IndexOfObject(home); at > 0 && language(at - 1) == language(at); at--) {
      languages.Exchange(at - 1, at);
    }
  }
}

}  // namespace

TLangManager& GetLangManager() {
  static TLangManager manager;
  return manager;
}

TLangManager::TLangManager() {
  TSettingsStorage& storage = GetOptionsHolder().GetStorage();
  storage.OpenSection("LangHistory");
  const int count = storage.ReadIntRange("Count", 0, -1, HistoryLength);
  // AddToHistory puts each id in front, so reading backwards to A restores the saved order.
  for (int i = count - 1; i >= 0; --i)
    AddToHistory(storage.ReadInt(std::string(1, static_cast<char>('A' + i)), static_cast<int>(UserLocale)));
  // Only a negative count leads to the first history; a stored count of 0 stays an empty history.
  if (count >= 0) return;
  AddToHistory(static_cast<int32_t>(UserLocale));
  if (!GetCheckedLanguages) return;
  const std::vector<int32_t> checked = GetCheckedLanguages();
  // Added in reverse, the most important ends up in front and the user's locale behind them,
  // unless it is one of them.
  for (auto id = checked.rbegin(); id != checked.rend(); ++id) AddToHistory(*id);
}

const TStringList& TLangManager::GetLanguages() {
  if (languages_.Count() == 0) FindLanguages(languages_);
  return languages_;
}

// Moves an id to the front instead of repeating it; a ninth one pushes out the oldest.
void TLangManager::AddToHistory(int32_t id) {
  std::erase(History, id);
  if (id == NoProofing) return;
  History.insert(History.begin(), id);
  if (History.size() > HistoryLength) History.resize(HistoryLength);
}

void TLangManager::FillLanguageList(TStrings& strings, bool withNone, int32_t extra) {
  strings.BeginUpdate();
  for (const int32_t id : History) strings.AddObject(GetLanguageName(id), id);
  if (withNone) strings.AddObject(GetLanguageName(NoProofing), NoProofing);
  strings.AddStrings(GetLanguages());
  // Neither 0 nor Unset names a language to add, and an id that came in with the parts above is
  // not repeated.
  if (extra != 0 && extra != Unset && strings.IndexOfObject(extra) < 0)
    strings.AddObject(GetLanguageName(extra), extra);
  strings.EndUpdate();
}

void TLangManager::SaveHistory(TSettingsStorage& file) const {
  file.OpenSection("LangHistory");
  file.KeepTogether();
  file.WriteInt("Count", static_cast<int64_t>(History.size()));
  // The most recent goes under A; the constructor reads the same letters.
  for (size_t i = 0; i < History.size(); ++i) file.WriteInt(std::string(1, static_cast<char>('A' + i)), History[i]);
}

std::string GetLanguageName(int32_t id) {
  if (id == NoProofing || id == Unset) return "<aucune>";
  const TStringList& languages = GetLangManager().GetLanguages();
  const int index = languages.IndexOfObject(id);
  return index >= 0 ? languages.Get(index) : "<Autre langue (ID: " + std::to_string(id) + ")>";
}
