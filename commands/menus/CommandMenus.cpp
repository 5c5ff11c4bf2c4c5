/*
 * Connects menu entries to commands and keeps their state, captions, shortcuts and access keys up
 * to date. The Tag of an entry holds its command id. PrepareMenu sets the handlers; in a main menu
 * each submenu then refreshes itself when it opens, while UpdateMenu refreshes a whole menu at
 * once. Lists are rebuilt first, then entries updated, and access keys settled last, because they
 * depend on the captions and on which entries are visible.
 */
#include "commands/menus/CommandMenus.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/MenuLists.h"
#include "commands/menus/MenuRules.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "ui/BarCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/framework/menus/Menus.h"

namespace {

std::string WithHotKey(std::string caption, int id) {
  // Entries of numbered windows never show a shortcut, even if their command has one.
  const bool numbered = id >= cmFirstWindow && id < cmFirstWindow + MaxNumberedWindows;
  const std::vector<TKeyWord> keys = GetHotKeyManager().GetCommandKeys(id);
  return numbered || keys.empty() ? caption : caption + "\t" + HotKeyToText(keys[0]);
}

void ShowHotKey(TMenuItem& item) {
  // Cuts off the old shortcut at the tab before adding the present one, so repeated updates don't
  // pile them up.
  item.SetCaption(WithHotKey(item.GetCaption().substr(0, item.GetCaption().find('\t')), static_cast<int>(item.Tag)));
}

// Visits the entries below the holder, children before their parent, but not the holder itself.
// The work must not add or remove entries, as the lists are being walked.
void ForEachItem(TMenuItem& holder, const std::function<void(TMenuItem&)>& work) {
  for (TMenuItem* item : holder.GetItems()) {
    ForEachItem(*item, work);
    work(*item);
  }
}

void UpdateItem(TMenuItem& item, TMenuPlace place) {
  const int id = static_cast<int>(item.Tag);
  if (id <= 0) return;
  // Marks only show where a list goes, so they are hidden and need nothing else.
  if (IsListMark(id)) return item.SetVisible(false);
  if (id == cmPictureTopCenter || id == cmPictureTopRight || id == cmCellsTopCenter || id == cmCellsTopRight)
    item.SetBreak(mbkColumn);  // three by three
  TMenuEntry entry{.Id = id, .Place = place, .Doc = GetCommandTargetDoc()};
  // Submenus and separators start as enabled without asking for a command. The rules get this
  // first state and can still change it.
  entry.Enabled = item.GetCount() || item.IsSeparator() || IsCommandEnabled(id);
  entry.Checked = GetCheckState(id) == csOn;
  ApplyMenuRules(entry);
  item.SetEnabled(entry.Enabled);
  item.SetChecked(entry.Checked);
  item.SetVisible(entry.Visible);
  item.SetDefault(entry.Default);
  // A caption from the rules replaces the whole text; otherwise only the part behind the tab is
  // renewed.
  if (!entry.Caption.empty()) return item.SetCaption(WithHotKey(entry.Caption, id));
  if (!item.IsSeparator() && !item.GetCaption().empty()) ShowHotKey(item);  // the user may have changed it
}

void UpdateItems(TMenuItem& holder, TMenuPlace place) {
  ForEachItem(holder, [&](TMenuItem& item) { UpdateItem(item, place); });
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
    // Hidden siblings don't block a key, so the result holds only for the entries visible now.
    if (sibling != &item && sibling->GetVisible()) taken += AccessKeyOf(*sibling);
  }
  const char16_t own = AccessKeyOf(item);
  if (!own || taken.find(own) == std::u16string::npos) return;
  std::u16string caption = Utf8ToWide(item.GetCaption());
  // The old mark goes first. If no letter is free, the entry ends up without an access key.
  caption.erase(FindAccessMark(caption), 1);
  // Stops at the tab, so no letter of the shortcut gets marked. With C taken and O free, "&Copier"
  // becomes "C&opier".
  for (size_t i = 0; i < caption.size() && caption[i] != u'\t'; i++) {
    const char16_t letter = UpCaseCharW(caption[i]);
    // A letter is known by having a different lower case; digits count too, but spaces and
    // punctuation don't.
    const bool usable = (letter >= u'0' && letter <= u'9') || letter != LowerCaseCharW(letter);
    if (!usable || taken.find(letter) != std::u16string::npos) continue;
    caption.insert(i, 1, u'&');
    break;
  }
  item.SetCaption(WideToUtf8(caption));
}

// The first entry keeps its key.
void MakeAccessKeysUnique(TMenuItem& holder) {
  for (TMenuItem* item : holder.GetItems()) MakeAccessKeysUnique(*item);
  // Goes backwards, so of two entries with the same key the later one gives way.
  for (int i = holder.GetCount() - 1; i > 0; i--) MakeAccessKeyUnique(*holder.GetItem(i), holder);
}

// --- Entries that show where they lead, in a square

void ShowAsPicture(TMenuItem& item) {
  // An empty caption also keeps UpdateItem from adding a shortcut to the picture.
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
    // An entry that is both selected and checked gets the colour of a selected one.
    if (selected || drawn->GetChecked())
      FillRoundRect(canvas.GetHandle(), face, look.Radius, selected ? look.Hot : look.Pressed, look.Accent);
    InflateRect(&face, -LookPixels(3), -LookPixels(3));
    DrawCommandImage(canvas, face, static_cast<int>(drawn->Tag), drawn->GetEnabled());
  };
}

// A line that names what follows it.
void ShowAsTitle(TMenuItem& item, const char* title) {
  // Both handlers keep the pointer and not a copy, so the title must outlive the entry, as a
  // string literal does.
  item.OnMeasureItem = [title](TMenuItem*, TCanvas& canvas, int& width, int& height) {
    width = canvas.TextWidth(title);
    height = canvas.TextHeight() + LookPixels(10);
  };
  item.OnDrawItem = [title](TMenuItem*, TCanvas& canvas, const RECT& rect, bool) {
    canvas.FillRectWithColor(static_cast<TColor>(Look().Window), rect);
    canvas.Font.SetColor(Look().GrayText);
    canvas.Brush.SetStyle(bsClear);
    canvas.TextOut(rect.left + LookPixels(12), canvas.TextTopInRect(rect), title);
  };
}

}  // namespace

std::string GetUndoName(const TDoc* doc, bool redo) {
  if (!doc || !(redo ? doc->CanRedo() : doc->CanUndo())) return {};
  // redo adds 1 to the index: at 4, undo names step 4 and redo step 5. The test above has to come
  // first, since the step need not exist.
  const TOperation& step = *doc->UndoSteps[static_cast<size_t>(doc->UndoIndex + redo)];
  return UndoName(step.Kind);
}

void PrepareMenu(TMenu& menu) {
  TMenuItem& root = *menu.GetItems();
  for (TMenuItem* top : root.GetItems()) {
    // Only submenus of a main menu refresh themselves on opening; other menus rely on UpdateMenu.
    if (!dynamic_cast<TMainMenu*>(&menu) || !top->GetCount()) continue;
    top->OnClick = [](TComponent* sender) {
      RebuildMenuLists(*static_cast<TMenuItem*>(sender));
      UpdateItems(*static_cast<TMenuItem*>(sender), mpMenuBar);
      MakeAccessKeysUnique(*static_cast<TMenuItem*>(sender));
    };
  }
  if (dynamic_cast<TMainMenu*>(&menu)) MakeAccessKeysUnique(root);
  ForEachItem(*menu.GetItems(), [](TMenuItem& item) {
    const int id = static_cast<int>(item.Tag);
    if (id == cmWrapStylesTitle) ShowAsTitle(item, "Style");
    if (id <= 0 || item.IsSeparator()) return;
    // Handlers that are already set are kept, and entries with a submenu run no command.
    if (!item.OnClick && !item.GetCount()) item.OnClick = [](TComponent* sender) { ExecuteCommand(int(sender->Tag)); };
    // The nine places of a cell's text and of a picture show where they lead.
    const bool grid = (id >= cmFirstCellAlignment && id <= cmLastCellAlignment) ||
                      (id >= cmFirstPicturePlace && id <= cmLastPicturePlace);
    if (id >= cmWrapInline && id <= cmWrapThrough) item.ImageIndex = id;
    if (grid) {
      ShowAsPicture(item);
      // Leaves before ShowHotKey, which would put text back into the emptied caption.
      return;
    }
    ShowHotKey(item);
  });
}

void UpdateMenu(TMenu& menu, TMenuPlace place) {
  UpdateItems(*menu.GetItems(), place);
  // Comes after the update, which may have changed captions and visibility.
  MakeAccessKeysUnique(*menu.GetItems());
}

void RemoveRedundantSeparators(TMenuItem& holder) {
  // What stands beside a line that way, marks left out; null at the end.
  const auto neighbour = [&](int index, int step) -> const TMenuItem* {
    for (index += step; index >= 0 && index < holder.GetCount(); index += step) {
      if (!IsListMark(holder.GetItem(index)->Tag)) return holder.GetItem(index);
    }
    return nullptr;
  };
  // Backwards, so a deletion doesn't shift the entries still to be looked at.
  for (int i = holder.GetCount() - 1; i >= 0; i--) {
    // A separator that draws itself is a title and stays.
    if (!holder.GetItem(i)->IsSeparator() || holder.GetItem(i)->OnDrawItem) continue;
    const TMenuItem* before = neighbour(i, -1);
    // A line goes if nothing, or another line, stands before it, or if nothing follows. With line,
    // entry, line, line, only the entry is left; of two lines between entries the first stays.
    if (!before || before->IsSeparator() || !neighbour(i, 1)) delete holder.GetItem(i);
  }
}
