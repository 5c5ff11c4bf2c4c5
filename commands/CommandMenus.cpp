/*
 * Turns menus whose entries carry command numbers into working ones, and keeps their state and
 * captions up to date. PrepareMenu runs first: it sets the clicks, sorts out the access keys of
 * the top row and writes shortcuts behind captions. UpdateMenu later walks the whole tree, while
 * opening an entry of the main menu rebuilds the lists of that branch and updates it alone. Both
 * ways end in UpdateItem, which asks the command table what is enabled and checked, and GetCaption
 * for wording that depends on the document. Entries whose number is zero or less are passed over.
 */
#include "commands/CommandMenus.h"

#include <algorithm>

#include "commands/CommandHost.h"
#include "commands/CommandTable.h"
#include "commands/HotKeys.h"
#include "commands/MenuLists.h"
#include "commands/TableCommands.h"
#include "foundation/settings/Files.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/MenuResources.h"
#include "ui/framework/Menus.h"

namespace {

// Shows the first of a command's keys, behind a tab, which sets it apart in the menu. The numbered
// windows, from 90105 on, get none even if they have keys.
std::string WithHotKey(std::string caption, int id) {
  const bool numbered = id >= 90105 && id < 90105 + MaxNumberedWindows;
  const std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(id);
  return numbered || keys.empty() ? caption : caption + "\t" + HotKeyToText(keys[0]);
}

// Goes depth first: the entries of a submenu are worked on before the one that holds them, and the
// holder passed in is not worked on itself.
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

// A count of 3 gives "&Images (3)"; 0 and 1 both give the singular without a number.
std::string CountCaption(const char* one, const char* several, int count) {
  return count > 1 ? several + (" (" + std::to_string(count) + ")") : one;
}

std::string SideBySideCaption(const TDoc* doc) {
  if (IsSideBySide()) return "Fermer le côte à côte";
  if (!doc || !CommandHost.Documents || CommandHost.Documents().Count() != 2) return "Côte à côte avec ...";
  const TList<TDoc*>& docs = CommandHost.Documents();
  // The comparison is the index: with doc in place 0 it is true, so docs[1] is named, otherwise
  // docs[0]. That works only for exactly two documents, hence the test above.
  return "Côte à côte avec \"" + EscapeCaption(WideToUtf8(ExtractFileName(docs[docs[0] == doc]->FileName))) + "\"";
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
      return SideBySideCaption(doc);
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
      // The first selected paragraph decides for the whole selection; without a list it counts as
      // single level.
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
  if (IsListMark(id)) return item.SetVisible(false);
  if (id == 15100 || id == 15103 || id == 16121 || id == 16122) item.SetBreak(mbkColumn);  // three by three
  if (item.IsSeparator()) return;
  // An entry with a submenu stays enabled, so that it can be opened whatever its commands allow.
  const bool enabled = item.GetCount() ? true : IsCommandEnabled(id);
  item.SetEnabled(enabled);
  item.SetChecked(GetCheckState(id) == csOn);
  if (HidesWhenDisabled(id)) item.SetVisible(enabled);
  // A new caption replaces the whole text, shortcut included, so the shortcut is put on again.
  if (std::string caption = GetCaption(id, doc); !caption.empty()) item.SetCaption(WithHotKey(std::move(caption), id));
}

// --- Access keys

// The place of the "&" that marks the access key; npos for none.
size_t FindAccessMark(std::u16string_view caption) {
  // A doubled "&" is a plain character and is skipped as a pair: in "A && &B" the mark is at 5. A
  // "&" at the very end marks nothing.
  for (size_t i = 0; i + 1 < caption.size(); i++) {
    if (caption[i] != u'&') continue;
    if (caption[i + 1] != u'&') return i;
    i++;
  }
  return std::u16string_view::npos;
}

// In capitals, so that keys compare without regard to case; a null character stands for none.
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
  // Stops at the tab, to keep the mark out of the shortcut's text. If the F of "&Format" is taken
  // and O is free, it becomes "F&ormat"; if no letter is free, the entry is left without an access
  // key.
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
  // The empty caption lasts, since GetCaption has no case for these numbers and UpdateItem then
  // leaves it alone.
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

}  // namespace

std::string GetUndoName(const TDoc* doc, bool redo) {
  if (!doc || !(redo ? doc->CanRedo() : doc->CanUndo())) return {};
  // UndoIndex is the step last done, so redo adds 1 to reach the next: at 4, undo names step 4 and
  // redo step 5. CanUndo and CanRedo are asked first because there may be no such step.
  const TOperation& step = *doc->UndoSteps[static_cast<size_t>(doc->UndoIndex + redo)];
  // Kinds beyond the table take its last name.
  return UndoNames[std::min<size_t>(step.Kind, std::size(UndoNames) - 1)];
}

void PrepareMenu(TMenu& menu) {
  TMenuItem& root = *menu.GetItems();
  for (TMenuItem* top : root.GetItems()) {
    if (!dynamic_cast<TMainMenu*>(&menu) || !top->GetCount()) continue;
    top->OnClick = [](TComponent* sender) {
      // The lists are rebuilt before the walk, so that new entries get their state too.
      RebuildMenuLists(*static_cast<TMenuItem*>(sender));
      ForEachItem(*static_cast<TMenuItem*>(sender), [](TMenuItem& item) { UpdateItem(item, GetCommandTargetDoc()); });
    };
  }
  // From the end, so that of two entries with the same key the later gives way; this loop leaves
  // entry 0 as it is.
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
    // A shortcut that came with the caption is cut off at the tab, so that none stands there
    // twice.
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
      if (!IsListMark(holder.GetItem(index)->Tag)) return holder.GetItem(index);
    }
    return nullptr;
  };
  // Backwards, so that deleting does not shift the places still to come. Line, A, line, line, B,
  // line becomes A, line, B: the last has nothing after it, the fourth follows a line, and the
  // first has nothing before it.
  for (int i = holder.GetCount() - 1; i >= 0; i--) {
    if (!holder.GetItem(i)->IsSeparator()) continue;
    const TMenuItem* before = neighbour(i, -1);
    if (!before || before->IsSeparator() || !neighbour(i, 1)) delete holder.GetItem(i);
  }
}
