// The names of commands, their categories, and the longer hints that say what a command would do now.
#include <algorithm>
#include <sstream>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/HotKeys.h"
#include "foundation/settings/Options.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

// Commands that share the name of another, and those whose keys are another's: a toolbar's box and the command that
// opens its list.
struct TAlias {
  int Id, Other;
};
constexpr TAlias NamesOf[] = {{4537, 4531}, {5301, 5300}};
constexpr TAlias KeysOf[] = {{291, 290},     {7410, 7200},    {206100, 6160},
                             {209050, 9060}, {212100, 12060}, {212200, 12080}};

template <size_t N>
int Resolve(const TAlias (&aliases)[N], int id) {
  for (const TAlias& alias : aliases) {
    if (alias.Id == id) return alias.Other;
  }
  return id;
}

const std::unordered_map<int, std::string>& Names() {
  static const auto names = [] {
    std::unordered_map<int, std::string> result;
    ForEachLine("Hints", [&](const std::string& line) {
      const size_t blank = line.find(' ');
      result[std::stoi(line)] = line.substr(blank + 1);
    });
    return result;
  }();
  return names;
}

// Lines that begin with a blank go on with the list before them.
const std::array<std::vector<int>, CategoryCount>& Categories() {
  static const auto lists = [] {
    std::array<std::vector<int>, CategoryCount> result;
    size_t category = 0;
    ForEachLine("Categories", [&](const std::string& line) {
      std::istringstream words(line);
      if (line[0] != ' ') {
        std::string storedNumber;
        words >> category >> storedNumber;
      }
      for (int id; words >> id;) result.at(category).push_back(id);
    });
    return result;
  }();
  return lists;
}

std::string GetName(int id) {
  const size_t kind = std::min<size_t>(GeneralOptions.NavObjType, std::size(BrowsePrevious) - 1);
  if (id == 4225) return BrowsePrevious[kind];
  if (id == 4226) return BrowseNext[kind];
  if (id == 660) return PortableCaptions[0];
  const auto name = Names().find(id);
  return name == Names().end() ? "" : name->second;
}

// --- What a command that formats text would do now

constexpr int ParagraphIds[] = {9000, 9020, 9040, 9080, 9081, 9082, 9083, 9100, 9120, 9170, 9180, 9200, 9220,  9235,
                                9260, 9270, 9271, 9272, 9273, 9274, 9285, 9300, 9310, 9320, 9321, 9322, 209050};
constexpr int FontIds[] = {12000, 12040, 12120, 12140, 12150, 12160, 12161, 12162,  12163, 12164, 12165,
                           12166, 12167, 12168, 12169, 12170, 12171, 12180, 12200,  12210, 12215, 12220,
                           12240, 12285, 12320, 12340, 12360, 12380, 12400, 212100, 212200};

struct TMixedText {
  int First, Last;
  const char* Text;
};
constexpr TMixedText MixedTexts[] = {
    {9080, 9083, "Le texte sélectionné comprend des paragraphes associés à des alignements différents."},
    {9180, 9220, "Le texte sélectionné comprend des paragraphes associés à des valeurs d'interligne différentes."},
    {9270, 9270,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Paragraphes solidaires."},
    {9271, 9271, "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Lignes solidaires."},
    {9272, 9272, "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Saut de page avant."},
    {9273, 9273,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'attribut Éviter veuves et orphelines."},
    {9274, 9274,
     "Le texte sélectionné comprend un mélange de paragraphes avec/sans l'option Ne pas ajouter d'espace entre "
     "paragraphes du même style."},
    {9320, 9322, "Le texte sélectionné comprend des paragraphes avec des mises en forme de liste différentes."},
    {12120, 12120, "Le texte sélectionné comprend des caractères gras et non gras."},
    {12140, 12140, "Le texte sélectionné comprend des caractères italiques et non italiques."},
    {12160, 12169, "Le texte sélectionné comprend des caractères au soulignage différent."},
    {12170, 12170, "Le texte sélectionné comprend des caractères barrés et non barrés."},
    {12171, 12171, "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut barré double."},
    {12180, 12200,
     "Le texte sélectionné comprend un mélange de caractères avec/sans mise en forme d'exposant ou d'indice."},
    {12210, 12210, "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut Petites capitales."},
    {12215, 12215, "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut Grandes capitales."},
    {12285, 12285, "Le texte sélectionné comprend un mélange de caractères avec/sans l'attribut ombré."},
    {16190, 16190, "Dans le tableau, la sélection contient un mélange de lignes d'en-tête et de lignes ordinaires."},
};

const char* GetScopeText(int id, bool selection) {
  if (std::find(std::begin(ParagraphIds), std::end(ParagraphIds), id) != std::end(ParagraphIds)) {
    return selection
               ? "Cette commande s'appliquera au(x) paragraphe(s) actuellement sélectionné(s) dans la fenêtre du "
                 "document actif."
               : "Comme le document actif ne comporte pas de sélection, cette commande s'appliquera au paragraphe "
                 "courant.";
  }
  if (std::find(std::begin(FontIds), std::end(FontIds), id) == std::end(FontIds)) return nullptr;
  if (selection)
    return "Cette commande s'appliquera au texte actuellement sélectionné dans la fenêtre du document actif.";
  if (EditOptions.Flags & eoFormatWithoutSelection) {
    return "Comme le document actif ne comporte pas de sélection, et que l'option \"Mettre en forme en l'absence de "
           "sélection\" est active sous l'onglet \"Édition\" de la boîte de dialogue \"Outils | Options...\", cette "
           "commande s'appliquera au mot qui jouxte ou inclut le curseur d'insertion.";
  }
  return "Comme le document actif ne comporte pas de sélection, et que l'option \"Mettre en forme en l'absence de "
         "sélection\" est inactive sous l'onglet \"Édition\" de la boîte de dialogue \"Outils | Options...\", cette "
         "commande n'aura pas d'effet immédiat. Cependant, cette mise en forme s'appliquera automatiquement à tout "
         "nouveau texte que vous saisirez à la position actuelle du curseur d'insertion.";
}

}  // namespace

void ForEachLine(std::string_view resource, const std::function<void(const std::string&)>& work) {
  std::istringstream text{std::string(FindResource("commands", resource))};
  for (std::string line; std::getline(text, line);) {
    if (!line.empty() && line[0] != '#') work(line);
  }
}

const std::vector<int>& GetCategoryCommands(int category) { return Categories().at(static_cast<size_t>(category)); }

std::string GetCommandHint(int id, int flags) {
  id = Resolve(NamesOf, id);
  std::string hint = GetName(id);
  if (hint.empty()) return flags & hfMayBeEmpty ? "" : "Commande inconnue";
  if (flags & hfHotKey) {
    if (const std::string key = GetHotKeyText(id); !key.empty()) hint += " (" + key + ")";
  }
  if (flags & hfCategory) {
    for (int i = 0; i < CategoryCount; i++) {
      const std::vector<int>& ids = GetCategoryCommands(i);
      if (std::find(ids.begin(), ids.end(), id) == ids.end()) continue;
      hint += " (Catégorie : " + ReplaceCharA(CommandCategories[i], '\r', ' ') + ")";
      break;
    }
  }
  return hint;
}

std::string GetHotKeyText(int id) {
  const std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(Resolve(KeysOf, id));
  return keys.empty() ? "" : HotKeyToText(keys[0]);
}

std::string GetCommandExtHint(int id, int& helpTopic) {
  helpTopic = 0;
  std::string hint = "^b" + GetCommandHint(id) + "^d";
  if (const std::string key = GetHotKeyText(id); !key.empty()) hint += "     ^b^C" + key + "^d";
  if (!IsCommandEnabled(id)) {
    if (!CustomizingToolbars)
      hint += "^p^p^DCette commande est actuellement indisponible car " + GetDisabledReasonText() + ".^A";
    return hint;
  }
  const TDoc* doc = GetCommandTargetDoc();
  if (const char* scope = doc ? GetScopeText(id, doc->HasSelection()) : nullptr) hint += std::string("^p^p") + scope;
  if (GetCheckState(id) == csMixed) {
    for (const TMixedText& mixed : MixedTexts) {
      if (id >= mixed.First && id <= mixed.Last) hint += std::string("^p^p") + mixed.Text;
    }
  }
  return hint;
}
