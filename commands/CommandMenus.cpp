#include "commands/CommandMenus.h"

#include <algorithm>

#include "commands/CommandHost.h"
#include "commands/CommandTable.h"
#include "commands/HotKeys.h"
#include "commands/TableCommands.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/MenuResources.h"
#include "ui/framework/Menus.h"

namespace {

// Where lists stand that are made while the program runs: between an invisible entry and the next one.
constexpr int FavoritesMark = 1250, RecentMark = 1300, WindowsMark = 90300;
constexpr bool IsMark(intptr_t id) {
  return id == FavoritesMark || id == FavoritesMark + 1 || id == RecentMark || id == RecentMark + 1 ||
         id == WindowsMark || id == WindowsMark + 1;
}
constexpr int MaxNumberedWindows = 9;

std::string WithHotKey(std::string caption, int id) {
  const bool numbered = id >= 90105 && id < 90105 + MaxNumberedWindows;
  const std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(id);
  return numbered || keys.empty() ? caption : caption + "\t" + HotKeyToText(keys[0]);
}

void ForEachItem(TMenuItem& holder, const std::function<void(TMenuItem&)>& work) {
  for (TMenuItem* item : holder.GetItems()) {
    ForEachItem(*item, work);
    work(*item);
  }
}

// --- Captions that tell the state

// "&Annuler la mise en forme de la police"
std::string UndoCaption(const TDoc* doc, bool redo) {
  const std::string name = GetUndoName(doc, redo);
  return name.empty() ? UndoRedoCaptions[redo] : std::string(UndoRedoCaptions[redo]) + " " + EscapeCaption(name);
}

std::string CountCaption(const char* one, const char* several, int count) {
  return count > 1 ? several + (" (" + std::to_string(count) + ")") : one;
}

// The caption that a command has now; empty when it keeps that of the menu.
std::string GetCaption(int id, TDoc* doc) {
  constexpr int usual = 240;  // the space that 9240 and 9243 add
  const auto spaceIs = [&](TParProp prop) { return doc && doc->CaretParFormat[prop] == usual; };
  const auto context = [&]() -> const TFieldContext& {
    static const TFieldContext none;
    return doc ? doc->GetSelectionContext() : none;
  };
  const auto several = [&](const TList<TField*>& list) { return list.Count() > 1; };
  switch (id) {
    case 660:
      return std::string(PortableCaptions[0]) + "...";
    case 3840:
    case 3860:
      return UndoCaption(doc, id == 3860);
    case 6400:
      return ShowHideCaptions[0];
    case 9240:
      return SpaceBeforeCaptions[spaceIs(ppSpaceBefore)];
    case 9243:
      return SpaceAfterCaptions[spaceIs(ppSpaceAfter)];
    case 9246:
      return SpaceBothCaptions[spaceIs(ppSpaceBefore) && spaceIs(ppSpaceAfter)];
    case 16150:
      return DeleteCellsCaptions[doc && doc->HasSelection() ? GetTableSelectionKind(*doc) : dcShiftUp];
    case 90400:
      return "Côte à côte avec ...";
    case 5057:
      return ConvertToFootnotes[several(context().Endnotes)];
    case 5058:
      return ConvertToEndnotes[several(context().Footnotes)];
    case 5075:
      return GoToFootnoteCaptions[doc && doc->IsNotePar(doc->Caret.Par)];
    case 5076:
      return GoToEndnoteCaptions[doc && doc->IsNotePar(doc->Caret.Par)];
    case 5063:
      return DeleteFootnotes[several(context().Footnotes)];
    case 5064:
      return DeleteEndnotes[several(context().Endnotes)];
    case 5080:
      return SelectFootnoteRefs[several(context().Footnotes)];
    case 5081:
      return SelectEndnoteRefs[several(context().Endnotes)];
    case 5085:
      return SelectFootnotes[several(context().Footnotes)];
    case 5086:
      return SelectEndnotes[several(context().Endnotes)];
    case 150200:
      return CountCaption("&Image", "&Images", doc ? doc->CollectSelectedObjects(nullptr, nullptr, 1) : 1);
    case 150201:
      return CountCaption("L&igne horizontale", "L&ignes horizontales",
                          doc ? doc->CollectSelectedObjects(nullptr, nullptr, 2) : 1);
    case 150202:
      return CountCaption("Lettrine", "Lettrines", context().DropCaps.Count());
    case 150210:
    case 150211: {
      const TAutoList* list = doc ? doc->Pars[doc->GetFirstSelectedPar()]->GetList() : nullptr;
      const bool single = !list || list->SingleLevel;
      return id == 150210 ? BulletListCaptions[single] : NumberListCaptions[single];
    }
    case 150220:
      return CountCaption("&Champ", "&Champs", context().Requested.Count());
    case 150222:
      return CountCaption("H&yperlien", "H&yperliens", context().Hyperlinks.Count());
    case 150224:
      return CountCaption("&Note de bas de page", "&Notes de bas de page", context().Footnotes.Count());
    case 150225:
      return CountCaption("&Note de fin", "&Notes de fin", context().Endnotes.Count());
    case 150226:
      return "&Notes de bas de page (" + std::to_string(context().Footnotes.Count()) + ") et de fin (" +
             std::to_string(context().Endnotes.Count()) + ")";
    case 150350:
      return CountCaption("Titre", "Titres", context().Headings.Count());
  }
  return {};
}

// Entries that would only be in the way while they can't be used.
bool HidesWhenDisabled(int id) { return (id >= 3381 && id <= 3384) || (id >= 15050 && id <= 15057) || id == 15089; }

void UpdateItem(TMenuItem& item, TDoc* doc) {
  const int id = static_cast<int>(item.Tag);
  if (id <= 0) return;
  if (IsMark(id)) return item.SetVisible(false);
  if (id == 15100 || id == 15103 || id == 16121 || id == 16122) item.SetBreak(mbkColumn);  // three by three
  if (item.IsSeparator()) return;
  const bool enabled = item.GetCount() ? true : IsCommandEnabled(id);
  item.SetEnabled(enabled);
  item.SetChecked(GetCheckState(id) == csOn);
  if (HidesWhenDisabled(id)) item.SetVisible(enabled);
  if (std::string caption = GetCaption(id, doc); !caption.empty()) item.SetCaption(WithHotKey(std::move(caption), id));
}

// --- Access keys

// The place of the "&" that marks the access key; npos for none.
size_t FindAccessMark(std::u16string_view caption) {
  for (size_t i = 0; i + 1 < caption.size(); i++) {
    if (caption[i] != u'&') continue;
    if (caption[i + 1] != u'&') return i;
    i++;
  }
  return std::u16string_view::npos;
}

char16_t AccessKeyOf(const TMenuItem& item) {
  const std::u16string caption = Utf8ToWide(item.GetCaption());
  const size_t mark = FindAccessMark(caption);
  return mark == std::u16string::npos ? u'\0' : UpCaseCharW(caption[mark + 1]);
}

// An entry whose key a sibling has takes the first of its letters that is free.
void MakeAccessKeyUnique(TMenuItem& item, const TMenuItem& holder) {
  std::u16string taken;
  for (const TMenuItem* sibling : holder.GetItems()) {
    if (sibling != &item) taken += AccessKeyOf(*sibling);
  }
  const char16_t own = AccessKeyOf(item);
  if (!own || taken.find(own) == std::u16string::npos) return;
  std::u16string caption = Utf8ToWide(item.GetCaption());
  caption.erase(FindAccessMark(caption), 1);
  for (size_t i = 0; i < caption.size() && caption[i] != u'\t'; i++) {
    const char16_t letter = UpCaseCharW(caption[i]);
    const bool usable = (letter >= u'0' && letter <= u'9') || letter != LowerCaseCharW(letter);
    if (!usable || taken.find(letter) != std::u16string::npos) continue;
    caption.insert(i, 1, u'&');
    break;
  }
  item.SetCaption(WideToUtf8(caption));
}

// --- Entries that show where they lead, in a square

void ShowAsPicture(TMenuItem& item) {
  item.SetCaption("");
  item.OnMeasureItem = [](TMenuItem*, TCanvas&, int& width, int& height) {
    width = LookPixels(44);
    height = LookPixels(60);
  };
  item.OnDrawItem = [](TMenuItem* drawn, TCanvas& canvas, const RECT& rect, bool selected) {
    const TLook& look = Look();
    canvas.FillRectWithColor(static_cast<TColor>(look.Menu), rect);
    RECT face = rect;
    InflateRect(&face, -look.Line, -look.Line);
    if (selected || drawn->GetChecked())
      FillRoundRect(canvas.GetHandle(), face, look.Radius, selected ? look.Hot : look.Pressed, look.Accent);
    InflateRect(&face, -LookPixels(3), -LookPixels(3));
    DrawCommandImage(canvas, face, static_cast<int>(drawn->Tag), drawn->GetEnabled());
  };
}

// --- Lists inside the menu

struct TListEntry {
  std::string Caption;
  int Id = 0;
  TNotifyEvent OnClick;
  bool Checked = false;
};

// Puts the entries behind the mark, in the place of those that stood there.
void RebuildList(TMenu& menu, int mark, std::vector<TListEntry> (*list)()) {
  TMenuItem* start = FindMenuItemByCommand(menu, mark);
  if (!start) return;
  TMenuItem& holder = *start->GetParent();
  int place = holder.IndexOf(start) + 1;
  if (const TMenuItem* end = FindMenuItemByCommand(menu, mark + 1)) {
    for (int count = holder.IndexOf(const_cast<TMenuItem*>(end)) - place + 1; count > 0; count--)
      delete holder.GetItem(place);
  }
  const std::vector<TListEntry> entries = list();
  if (entries.empty()) return;
  const auto insert = [&](const TListEntry& entry) {
    auto* item = new TMenuItem(start->GetOwner());
    item->SetCaption(entry.Caption);
    item->Tag = entry.Id;
    item->SetChecked(entry.Checked);
    item->OnClick = entry.OnClick ? entry.OnClick : [](TComponent* sender) { ExecuteCommand(int(sender->Tag)); };
    holder.Insert(place++, item);
    return item;
  };
  insert({"-"});
  for (const TListEntry& entry : entries) insert(entry);
  insert({"-"});
  insert({"?", mark + 1})->SetVisible(false);
  RemoveRedundantSeparators(holder);
}

std::vector<TListEntry> ListWindows() {
  std::vector<TListEntry> entries;
  if (!CommandHost.Documents) return entries;
  const TList<TDoc*>& docs = CommandHost.Documents();
  const TDoc* active = CommandHost.ActiveDocument ? CommandHost.ActiveDocument() : nullptr;
  for (int i = 0; i < std::min(docs.Count(), MaxNumberedWindows); i++) {
    entries.push_back(
        {.Caption = "&" + std::to_string(i + 1) + " " + EscapeCaption(WideToUtf8(ExtractFileName(docs[i]->FileName))),
         .Id = 90105 + i,
         .Checked = docs[i] == active});
  }
  if (docs.Count() > MaxNumberedWindows) entries.push_back({"Autres &fenêtres...", 90100});
  return entries;
}

std::vector<TListEntry> ListRecentDocuments() {
  std::vector<TListEntry> entries;
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    const std::u16string path = RecentDocsList[i];
    const auto measure = [](std::u16string_view text) { return static_cast<int>(text.size()); };
    entries.push_back({.Caption = EscapeCaption(WideToUtf8(ShortenPath(path, measure, 60))),
                       .Id = -i - 1,
                       .OnClick = [path](TComponent*) {
                         if (CommandHost.OpenFile) CommandHost.OpenFile(path);
                       }});
  }
  if (entries.empty()) return entries;
  entries.push_back({"-"});
  entries.push_back({"Supprimer les entrées caduques", 340});
  entries.push_back({"Supprimer toutes les entrées", 343});
  return entries;
}

}  // namespace

std::string GetUndoName(const TDoc* doc, bool redo) {
  if (!doc || !(redo ? doc->CanRedo() : doc->CanUndo())) return {};
  const TOperation& step = *doc->UndoSteps[static_cast<size_t>(doc->UndoIndex + redo)];
  return UndoNames[std::min<size_t>(step.Kind, std::size(UndoNames) - 1)];
}

void RebuildRecentDocuments(TMenu& menu) { RebuildList(menu, RecentMark, ListRecentDocuments); }

void PrepareMenu(TMenu& menu) {
  TMenuItem& root = *menu.GetItems();
  for (TMenuItem* top : root.GetItems()) {
    if (!dynamic_cast<TMainMenu*>(&menu) || !top->GetCount()) continue;
    top->OnClick = [&menu](TComponent* sender) {
      RebuildList(menu, WindowsMark, ListWindows);
      RebuildList(menu, RecentMark, ListRecentDocuments);
      ForEachItem(*static_cast<TMenuItem*>(sender), [](TMenuItem& item) { UpdateItem(item, GetCommandTargetDoc()); });
    };
  }
  for (int i = root.GetCount() - 1; i > 0; i--) MakeAccessKeyUnique(*root.GetItem(i), root);
  ForEachItem(*menu.GetItems(), [](TMenuItem& item) {
    const int id = static_cast<int>(item.Tag);
    if (id <= 0 || item.IsSeparator()) return;
    if (!item.OnClick && !item.GetCount()) item.OnClick = [](TComponent* sender) { ExecuteCommand(int(sender->Tag)); };
    // The nine places of a cell's text and of a picture show where they lead.
    const bool grid = (id >= 16120 && id <= 16128) || (id >= 15097 && id <= 15105);
    if (id >= 15081 && id <= 15087) item.ImageIndex = id;
    if (grid) {
      ShowAsPicture(item);
      return;
    }
    item.SetCaption(WithHotKey(item.GetCaption().substr(0, item.GetCaption().find('\t')), id));
  });
}

void UpdateMenu(TMenu& menu) {
  TDoc* doc = GetCommandTargetDoc();
  ForEachItem(*menu.GetItems(), [&](TMenuItem& item) { UpdateItem(item, doc); });
}

void RemoveRedundantSeparators(TMenuItem& holder) {
  // What stands beside a line that way, marks left out; null at the end.
  const auto neighbour = [&](int index, int step) -> const TMenuItem* {
    for (index += step; index >= 0 && index < holder.GetCount(); index += step) {
      if (!IsMark(holder.GetItem(index)->Tag)) return holder.GetItem(index);
    }
    return nullptr;
  };
  for (int i = holder.GetCount() - 1; i >= 0; i--) {
    if (!holder.GetItem(i)->IsSeparator()) continue;
    const TMenuItem* before = neighbour(i, -1);
    if (!before || before->IsSeparator() || !neighbour(i, 1)) delete holder.GetItem(i);
  }
}
