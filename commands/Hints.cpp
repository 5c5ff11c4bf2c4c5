// The names of commands, their keys and their categories. The longer hints are in ExtHints.cpp.
#include <algorithm>
#include <sstream>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/keys/HotKeys.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// Commands that share the name of another, and those whose keys are another's: a toolbar's box and the command that
// opens its list.
struct TAlias {
  // Id is the command that is asked about, Other the one that answers for it.
  int Id, Other;
};
// Only the name side is replaced here: a hint for cmNewBookmarkOnBoard is looked up as
// cmNewBookmark.
constexpr TAlias NamesOf[] = {{cmNewBookmarkOnBoard, cmNewBookmark}, {cmNewIndexEntryOnBoard, cmNewIndexEntry}};
constexpr TAlias KeysOf[] = {{cmClosePreview, cmPrintPreview}, {cmCloseHeaderFooter, cmHeaderFooter},
                             {cmSetZoom, cmOpenZoomList},      {cmSetStyle, cmOpenStyleList},
                             {cmSetFont, cmOpenFontList},      {cmSetSize, cmOpenSizeList}};

// Takes one step only, to the Other of the first entry that fits, and doesn't follow that one
// further. An id without an entry comes back unchanged, so callers needn't ask first.
template <size_t N>
int Resolve(const TAlias (&aliases)[N], int id) {
  for (const TAlias& alias : aliases) {
    if (alias.Id == id) return alias.Other;
  }
  return id;
}

// Read from the resource at the first call and kept. Each line is a number, a blank and the name;
// stoi stops at the blank, and a later line for the same number replaces the earlier one. A line
// that doesn't begin with a number makes stoi throw.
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
    // Lives outside the callback, so that a line beginning with a blank still knows the category
    // of the line before.
    size_t category = 0;
    ForEachLine("Categories", [&](const std::string& line) {
      std::istringstream words(line);
      if (line[0] != ' ') {
        // The second word of a heading line is read only to get past it. From "3 17 100 101" the
        // commands 100 and 101 go to list 3, and a following " 102" joins them.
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
  // A kind beyond the table takes the last entry. The limit comes from BrowsePrevious but serves
  // BrowseNext too, so the two tables must keep the same length.
  const size_t kind = std::min<size_t>(LastChoices.NavObjType, std::size(BrowsePrevious) - 1);
  if (id == cmPreviousObject) return BrowsePrevious[kind];
  if (id == cmNextObject) return BrowseNext[kind];
  if (id == cmInstallTo) return PortableCaptions[PortableMode];
  const auto name = Names().find(id);
  return name == Names().end() ? "" : name->second;
}

}  // namespace

void ForEachLine(std::string_view resource, const std::function<void(const std::string&)>& work) {
  std::istringstream text{std::string(FindResource("commands", resource))};
  for (std::string line; std::getline(text, line);) {
    // Callbacks never get an empty line and may look at line[0] at once.
    if (!line.empty() && line[0] != '#') work(line);
  }
}

int GetNamedCommand(int id) { return Resolve(NamesOf, id); }

const std::vector<int>& GetCategoryCommands(int category) { return Categories().at(static_cast<size_t>(category)); }

std::string GetCommandHint(int id, int flags) {
  // Replaced before anything else, so that name, key and category all belong to the same command.
  id = GetNamedCommand(id);
  std::string hint = GetName(id);
  if (hint.empty()) return flags & hfMayBeEmpty ? "" : "Commande inconnue";
  if (flags & hfHotKey) {
    if (const std::string key = GetHotKeyText(id); !key.empty()) hint += " (" + key + ")";
  }
  if (flags & hfCategory) {
    // The first category that lists the command is named, and no other.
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
  // A box on the toolbar shows the key of the command that opens its list: cmSetZoom has that of
  // cmOpenZoomList. Of several keys the first is shown.
  const std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(Resolve(KeysOf, id));
  return keys.empty() ? "" : HotKeyToText(keys[0]);
}
