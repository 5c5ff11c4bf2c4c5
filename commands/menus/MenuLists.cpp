/*
 * Refills the parts of a menu that change while the program runs, just before it shows.
 * RebuildMenuLists walks the holder and its submenus, first putting in the names registered with
 * SetMenuNames, then filling the list behind each mark. The List functions gather plain TEntry
 * trees, MakeItem turns these into menu items with their clicks, and ReplaceList swaps them for
 * the ones put there last time. The menu itself holds the bounds of a list, as the mark and an end
 * mark, so nothing else has to remember them.
 */
#include "commands/menus/MenuLists.h"

#include <algorithm>
#include <map>

#include "commands/CommandTable.h"
#include "commands/menus/CommandMenus.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/FileCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/menus/Menus.h"

namespace {

// Counted in UTF-16 units of the path, before escaping and before ListWindows adds its number, so
// a finished caption can be longer.
constexpr int MaxCaptionLength = 60;

struct TEntry {
  std::string Caption;
  int Command = 0;
  std::u16string File;  // that a click opens
  bool Checked = false, Enabled = true;
  std::vector<TEntry> Entries;
};
using TEntries = std::vector<TEntry>;

std::string CaptionOf(std::u16string_view path, bool withFolders = false) {
  const auto measure = [](std::u16string_view text) { return static_cast<int>(text.size()); };
  return EscapeCaption(WideToUtf8(ShortenPath(path, measure, MaxCaptionLength, withFolders)));
}

// Folders first.
TEntries ListFavorites(const std::u16string& folder) {
  TEntries entries;
  for (const TFolderEntry& file : ListFolder(folder)) {
    // The name is appended directly, so the folder has to end with a separator; the recursion adds
    // its own.
    const std::u16string path = folder + file.Name;
    if (file.Folder) {
      TEntries inside = ListFavorites(path + u"/");
      // The disabled entry also keeps Entries from being empty, which is how the sort below tells
      // a folder from a file.
      if (inside.empty()) inside.push_back({.Caption = "(vide)", .Enabled = false});
      entries.push_back({.Caption = EscapeCaption(WideToUtf8(file.Name)), .Entries = std::move(inside)});
    } else if (const std::u16string target = IsShortcutFile(path) ? ResolveShortcut(path) : path; target != path) {
      // Reached by shortcuts that resolve to another path. An ordinary file keeps target == path
      // and is left out.
      entries.push_back({.Caption = CaptionOf(ExtractFileName(target)), .File = target});
    }
  }
  std::stable_sort(entries.begin(), entries.end(), [](const TEntry& a, const TEntry& b) {
    if (a.Entries.empty() != b.Entries.empty()) return b.Entries.empty();
    return CompareStrLocaleNoCase(a.Caption, b.Caption) < 0;
  });
  return entries;
}

// Files of one name show their folders.
TEntries ListRecentDocuments() {
  // Counted before the captions are made, because the first of two files of one name must show its
  // folders too.
  std::map<std::u16string, int> uses;
  for (int i = 0; i < RecentDocsList.Count(); i++) uses[ExtractFileName(RecentDocsList[i])]++;
  TEntries entries;
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    const std::u16string path = RecentDocsList[i];
    entries.push_back({.Caption = CaptionOf(path, uses[ExtractFileName(path)] > 1), .File = path});
  }
  if (entries.empty()) return entries;
  entries.push_back({"-"});
  entries.push_back({"Supprimer les entrées caduques", cmPruneRecentDocs});
  entries.push_back({"Supprimer toutes les entrées", cmClearRecentDocs});
  return entries;
}

TEntries ListWindows() {
  if (!CommandHost.Documents) return {};
  const TList<TDoc*>& docs = CommandHost.Documents();
  const int active = docs.IndexOf(GetCommandTargetDoc());
  TEntries entries;
  for (int i = 0; i < std::min(docs.Count(), MaxNumberedWindows); i++) {
    auto* form = dynamic_cast<TDocForm*>(docs[i]->Window);
    const std::string name = CaptionOf(form && !form->GetTextW().empty() ? form->GetTextW() : docs[i]->FileName);
    entries.push_back({"&" + std::to_string(i + 1) + " " + name, cmFirstWindow + i, {}, i == active});
  }
  // With 12 documents, nine get a number and this entry stands for the rest. It is checked when
  // the active one has index 9 or more.
  if (docs.Count() > MaxNumberedWindows) {
    entries.push_back({"Autre&s fenêtres...", cmChooseWindow, {}, active >= MaxNumberedWindows});
  }
  return entries;
}

TMenuItem* MakeItem(TComponent* owner, const TEntry& entry) {
  auto* item = new TMenuItem(owner);
  item->SetCaption(entry.Caption);
  item->Tag = entry.Command;
  item->SetChecked(entry.Checked);
  item->SetEnabled(entry.Enabled);
  if (entry.Command) item->OnClick = [](TComponent* sender) { ExecuteCommand(static_cast<int>(sender->Tag)); };
  if (!entry.File.empty()) {
    // Replaces a command's click if both are set. The name is captured by value because the item
    // outlives the entry it was made from.
    item->OnClick = [file = entry.File](TComponent*) {
      // A copy of the name: the entry may be gone before the file is open.
      if (CommandHost.OpenFile && CommandHost.OpenFile(std::u16string(file))) PlayEventSound(esOpened);
    };
  }
  for (const TEntry& inner : entry.Entries) item->Add(MakeItem(owner, inner));
  return item;
}

// Puts the entries behind the mark, in the place of those that stood there.
void ReplaceList(TMenuItem& holder, const TMenuItem& mark, const TEntries& entries) {
  const int endMark = static_cast<int>(mark.Tag) + 1;
  int place = holder.IndexOf(const_cast<TMenuItem*>(&mark)) + 1;
  int end = place;
  while (end < holder.GetCount() && holder.GetItem(end)->Tag != endMark && holder.GetItem(end)->Tag != mark.Tag) end++;
  // Without an end mark the list was not filled yet, and what follows the mark belongs to the menu
  // itself. The search also stops at a second mark of the same list, so that its entries stay.
  if (end < holder.GetCount() && holder.GetItem(end)->Tag == endMark) {
    for (; end >= place; end--) delete holder.GetItem(end);
  }
  if (entries.empty()) return;
  const auto insert = [&](const TEntry& entry) { holder.Insert(place++, MakeItem(mark.GetOwner(), entry)); };
  insert({"-"});
  for (const TEntry& entry : entries) insert(entry);
  insert({"-"});
  insert({"?", endMark});
  // After the last insert, place is one past the end mark. With the mark at index 0 and one entry,
  // the four inserts fill 1 to 4 and place is 5.
  holder.GetItem(place - 1)->SetVisible(false);
  RemoveRedundantSeparators(holder);
}

std::map<intptr_t, TMenuNames> menuNames;  // by their lines

// What stands above the line counts as the old names and is deleted, so a menu can't keep fixed
// entries there. The loop ends because a deleted item leaves its holder.
void ReplaceNames(TMenuItem& holder, TMenuItem& line) {
  while (holder.GetItem(0) != &line) delete holder.GetItem(0);
  const TMenuNames& source = menuNames[line.Tag];
  const std::vector<std::u16string> names = source.List();
  for (size_t i = 0; i < names.size(); i++) {
    TMenuItem* item = MakeItem(line.GetOwner(), {EscapeCaption(WideToUtf8(names[i]))});
    item->OnClick = [click = source.Click, i](TComponent*) { click(i); };
    holder.Insert(static_cast<int>(i), item);
  }
}

}  // namespace

void SetMenuNames(int line, TMenuNames names) { menuNames[line] = std::move(names); }

void RebuildMenuLists(TMenuItem& holder) {
  const auto& items = holder.GetItems();
  const auto line = std::ranges::find_if(items, [](const TMenuItem* item) { return menuNames.contains(item->Tag); });
  if (line != items.end()) ReplaceNames(holder, **line);
  // Collected first, because ReplaceList inserts into and deletes from the very items this loop
  // runs over.
  std::vector<const TMenuItem*> marks;
  for (TMenuItem* item : holder.GetItems()) {
    RebuildMenuLists(*item);
    if (item->Tag == cmFavoritesMark || item->Tag == cmRecentMark || item->Tag == cmWindowsMark) marks.push_back(item);
  }
  for (const TMenuItem* mark : marks) {
    ReplaceList(holder, *mark,
                mark->Tag == cmFavoritesMark ? ListFavorites(FavoritesFolder())
                : mark->Tag == cmRecentMark  ? ListRecentDocuments()
                                             : ListWindows());
  }
}
