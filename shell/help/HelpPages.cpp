/*
 * Keeps the list of help pages and makes the text of a page when it is asked for. ReadContents
 * builds the list once, from the contents resource and then the categories of commands; a page's
 * place in it is its number in links, in Parent and in GetHelpText. Written pages go through
 * ReadPage and Translate, which turn their simple signs into the viewer's markup, while the texts
 * on commands and keys are put together from the command tables. Places in menus are read once and
 * kept, but toolbars and keys are looked up again for a new text.
 */
#include "shell/help/HelpPages.h"

#include <algorithm>
#include <set>
#include <sstream>

#include "commands/CommandTable.h"
#include "commands/keys/HotKeys.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"
#include "ui/HelpTopics.h"
#include "ui/framework/menus/MenuResources.h"
#include "ui/framework/viewers/HyperText.h"

namespace {

constexpr int FirstCategoryTopic = htCommands + 1;

std::string Bold(std::string_view text) { return char{hmBold} + std::string(text) + char{hmBold}; }
std::string Indented(std::string_view text) { return char{hmIndent2} + std::string(text) + char{hmIndent2}; }
std::string NameOfCategory(int category) { return ReplaceCharA(CommandCategories[category], '\r', ' '); }

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  for (size_t at = 0; (at = text.find(from, at)) != text.npos; at += to.size()) text.replace(at, from.size(), to);
  return text;
}

// No line begins with a sign that belongs to the word before it.
std::string Unbreakable(std::string text) {
  for (const std::string sign : {":", ";", "?", "!", "»", "%"}) text = Replaced(text, " " + sign, "\u00A0" + sign);
  return Replaced(text, "« ", "«\u00A0");
}

// --- The contents

std::vector<THelpPage> ReadContents() {
  std::vector<THelpPage> pages;
  std::istringstream text{std::string(FindResource("help", "Contents"))};
  int chapter = -1;
  for (std::string line; std::getline(text, line);) {
    if (line.empty() || line[0] == '#') continue;
    std::istringstream words(line);
    if (line[0] != '+') {
      // A line that isn't indented begins a chapter: its own Parent is -1, and its index becomes
      // the Parent of the indented ones below it.
      if (line[0] != ' ') chapter = -1;
      pages.push_back({.Parent = chapter});
      if (chapter < 0) chapter = static_cast<int>(pages.size()) - 1;
    }
    std::string name;
    // In a line such as "+ 12 13" this takes the sign, which therefore needs a space behind it;
    // the numbers go to the page before. In "Nom 12 13: Titre" the numbers end at the colon.
    words >> name;
    for (int topic; words >> topic;) pages.back().Topics.push_back(topic);
    if (line[0] == '+') continue;
    pages.back().Name = name;
    pages.back().Title = line.substr(line.find(": ") + 2);
  }
  for (int i = 0; i < CategoryCount; i++) {  // below the last chapter
    // Topics are counted by category, not by page, so an empty category leaves a gap: with nothing
    // in category 2, category 3 still has FirstCategoryTopic + 3.
    if (!GetCategoryCommands(i).empty()) pages.push_back({"", NameOfCategory(i), chapter, {FirstCategoryTopic + i}, i});
  }
  return pages;
}

std::string ListChildren(int chapter) {
  const std::vector<THelpPage>& pages = GetHelpPages();
  std::string text;
  // Page 0 is the contents: it lists the pages without a parent, and the loop starts at 1 so that
  // it doesn't list itself.
  for (int i = 1; i < std::ssize(pages); i++) {
    if (pages[i].Parent == (chapter ? chapter : -1)) text += Indented(MakeLinkText(i, pages[i].Title)) + '\r';
  }
  return text;
}

// --- Commands

// The first place of each command in a menu: "Format | Police".
using TMenuPlaces = std::map<int, std::string>;

// Goes down through the submenus, adding their captions to the path. An item whose Tag is 0 gets
// no place, but what it holds is still visited.
void CollectPlaces(const TMenuItem& holder, const std::string& path, TMenuPlaces& places) {
  for (const TMenuItem* item : holder.GetItems()) {
    const int command = static_cast<int>(item->Tag);
    std::string caption = Replaced(Replaced(item->GetCaption(), "&", ""), "...", "");
    if (caption == "?") caption = GetCommandHint(command);
    if (command) places.emplace(command, path + caption);
    CollectPlaces(*item, path + caption + " | ", places);
  }
}

TMenuPlaces ReadMenu(const char* name) {
  TMenuItem menu;
  BuildMenu(menu, FindResource("menus", name));
  TMenuPlaces places;
  CollectPlaces(menu, "", places);
  return places;
}

std::string FindInMenuBar(int command) {
  static const TMenuPlaces places = ReadMenu("MAIN");
  const auto place = places.find(command);
  return place == places.end() ? "" : place->second;
}

// What a right click on something offers.
std::string FindInContextMenus(int command) {
  constexpr std::pair<const char*, const char*> menus[] = {
      {"TABLE", "un tableau"},  {"PIC", "une image"},    {"HLINK", "un lien"},        {"HEADING", "un titre"},
      {"NLIST", "un élément"},  {"BLIST", "un élément"}, {"TOC", "la table"},         {"INDEX", "l'index"},
      {"FOOTNOTE", "une note"}, {"ENDNOTE", "une note"}, {"DROPCAP", "une lettrine"}, {"HR", "une ligne horizontale"}};
  // The menu listed first wins, as emplace leaves an existing entry alone: a command in both TABLE
  // and PIC is placed at a right click on a table. The path within the menu isn't used.
  static const TMenuPlaces places = [&] {
    TMenuPlaces all;
    for (const auto& [name, what] : menus)
      for (const auto& [id, path] : ReadMenu(name)) all.emplace(id, std::string("clic droit sur ") + what);
    return all;
  }();
  const auto place = places.find(command);
  return place == places.end() ? "" : place->second;
}

// The toolbar on which its button is now. The only one of the classic style has no name.
std::string FindOnToolbar(int command) {
  const TToolbarSettings& bars = GetToolbarManager().CurrentSettings();
  for (int bar = 0; bar < CategoryCount; bar++) {
    const bool classic = bars.Kind == TToolbarSettings::Classic && bar < tbFirstContext;
    // In the classic style the bars before tbFirstContext are passed over, except tbClassic.
    // HiddenBars has a bit for each bar: with the value 8, bar 3 is hidden.
    if ((classic && bar != tbClassic) || bars.HiddenBars >> bar & 1) continue;
    if (std::ranges::count(bars.GetCommandList(bar), command))
      return classic ? "barre d'outils" : "barre " + NameOfCategory(bar);
  }
  return {};
}

std::string FindOutsideMenuBar(int command) {
  const std::string bar = FindOnToolbar(command);
  return bar.empty() ? FindInContextMenus(command) : bar;
}

// What is known of a command, in brackets behind its name.
std::string InBrackets(const std::string& place, const std::string& key) {
  const std::string both = place + (place.empty() || key.empty() ? "" : ", ") + key;
  return both.empty() ? both : " (" + both + ")";
}

// "Format | Police (Ctrl+D)", "Gras (barre Police, Ctrl+G)": where it is in the menus, else its name and where its
// button is, or who has it in the menu of a right click; and the key that it has now.
std::string NameCommand(int command) {
  const std::string path = FindInMenuBar(command), key = GetHotKeyText(command);
  return path.empty() ? Bold(GetCommandHint(command)) + InBrackets(FindOutsideMenuBar(command), key)
                      : Bold(path) + InBrackets("", key);
}

std::string ListKeys(int command) {
  std::string text;
  for (const TKeyWord key : GetHotKeyManager().GetCommandKeys(command)) {
    // The bold signs around the name are part of the comparison, so F1 isn't taken for a part of
    // F11.
    const std::string name = Bold(HotKeyToText(key));
    if (text.find(name) != std::string::npos) continue;  // a key may stand there by its place and by its character
    text += (text.empty() ? "" : " ou ") + name;
  }
  return text;
}

// The markup of hints is left out, but for bold and the ends of lines.
std::string FromHint(std::string hint) {
  // A "^" and the letter behind it are two characters, replaced by one for "^p" and "^b" and by
  // none for other letters. A "^" at the very end just goes.
  for (size_t at = 0; (at = hint.find('^', at)) < hint.size();) {
    const char code = hint[at + 1];
    hint.replace(at, 2, code == 'p' || code == 'b', code == 'p' ? hmLineEnd : hmBold);
  }
  return Unbreakable(hint);
}

std::string DescribeKeys() {
  std::string text;
  std::set<int> listed;
  const auto add = [&](const std::string& title, const std::vector<int>& commands) {
    std::string lines;
    for (const int command : commands) {
      const std::string keys = ListKeys(command), name = GetCommandHint(command, hfMayBeEmpty);
      // The insertion is tested last, so a command is marked as listed only when it gets a line;
      // it then stays out of later groups.
      if (!keys.empty() && !name.empty() && listed.insert(command).second)
        lines += Indented(name + " : " + keys) + '\r';
    }
    if (!lines.empty()) text += Bold(title) + '\r' + lines + '\r';
  };
  for (int i = 0; i < CategoryCount; i++) add(NameOfCategory(i), GetCategoryCommands(i));
  add("Autres", ListCommands());
  return text;
}

std::string DescribeCategory(int category) {
  std::string text;
  for (const int command : GetCategoryCommands(category)) {
    const std::string name = GetCommandHint(command, hfMayBeEmpty), key = GetHotKeyText(command);
    if (name.empty()) continue;
    std::string purpose = FromHint(GetCommandPurpose(command));
    // 0 is left out along with -1: no link is made to the contents page.
    if (const int page = FindHelpPage(GetCommandHelpTopic(command)); page > 0) {
      purpose += (purpose.empty() ? "Voir " : " Voir ") + MakeLinkText(page, GetHelpPages()[page].Title) + ".";
    }
    const std::string path = FindInMenuBar(command);
    text += Bold(name) + InBrackets(path.empty() ? FindOutsideMenuBar(command) : path, key) + '\r';
    text += (purpose.empty() ? "" : Indented(purpose) + '\r') + '\r';
  }
  return text;
}

// --- Written pages

std::string Translate(std::string_view line) {
  std::string text;
  for (size_t i = 0; i < line.size(); i++) {
    // Returns the text up to the end sign and leaves i on that sign, which the loop then steps
    // over. Without an end sign the rest of the line is taken; the min calls keep a second call
    // from starting behind the end, as for "[mots" without "|".
    const auto upTo = [&](char end) {
      const size_t start = i + 1;
      i = std::min(line.find(end, start), line.size());
      return std::string(line.substr(std::min(start, i), i - std::min(start, i)));
    };
    if (line[i] == '\\' && i + 1 < line.size()) {
      text += line[++i];
    } else if (line[i] == '*') {
      text += Bold(upTo('*'));
    } else if (line[i] == '{') {
      text += NameCommand(StrToIntDef(upTo('}'), 0));
    } else if (line[i] == '[') {
      const std::string words = upTo('|');
      text += MakeLinkText(FindHelpPage(upTo(']')), words);
    } else {
      text += line[i];
    }
  }
  return Unbreakable(text);
}

std::string ReadPage(std::string_view source) {
  // A line indented by two spaces continues the one before, so a list item "- un" with "deux"
  // indented below it becomes "- un deux".
  std::istringstream lines(Replaced(Replaced(std::string(source), "\n  ", " "), "\n\n", "\n \n"));
  std::string text;
  for (std::string line; std::getline(lines, line);) {
    if (line.starts_with("# ")) {
      text += Bold(line.substr(2));
    } else {
      text += line.starts_with("- ") ? Indented("•\u00A0" + Translate(line.substr(2))) : Translate(line);
    }
    text += '\r';
  }
  return text.empty() ? text : text + '\r';
}

}  // namespace

const std::vector<THelpPage>& GetHelpPages() {
  // Made at the first call. ReadContents must not call this function, directly or through others,
  // while the list is being made.
  static const std::vector<THelpPage> pages = ReadContents();
  return pages;
}

int FindHelpPage(int topic) {
  const std::vector<THelpPage>& pages = GetHelpPages();
  const auto found = std::ranges::find_if(pages, [&](auto& page) { return std::ranges::count(page.Topics, topic); });
  return found == pages.end() ? -1 : static_cast<int>(found - pages.begin());
}

int FindHelpPage(std::string_view name) {
  const auto found = std::ranges::find(GetHelpPages(), name, &THelpPage::Name);
  return found == GetHelpPages().end() ? -1 : static_cast<int>(found - GetHelpPages().begin());
}

std::string GetHelpText(int index) {
  const THelpPage& page = GetHelpPages().at(static_cast<size_t>(index));
  if (page.Category >= 0) return DescribeCategory(page.Category);
  // The page with the topic htKeys ends with the list of keys, other written pages with links to
  // the pages below them.
  return ReadPage(FindResource("help", page.Name)) +
         (index == FindHelpPage(htKeys) ? DescribeKeys() : ListChildren(index));
}
