// Menus as trees of entries, and how an entry is measured and drawn.
#include <algorithm>
#include <unordered_set>

#include "platform/Look.h"
#include "platform/user/Menu.h"

namespace {

// Serves the Win32 menu calls from plain objects in memory, from building through lookup to
// measuring and painting. This set holds the live handles: CreateMenu adds to it, DestroyMenu
// takes from it, and IsMenu asks it before a handle is followed. Calls that name an item go
// through FindEntry, which turns a position or id into an entry. MeasureEntry, DrawEntry and
// EntryForLetter skip that check, so their caller must pass a live menu, and for the first two a
// valid index. An entry's Area must be filled in between measuring and drawing.
std::unordered_set<HMENU> menus;

// The entry by position, or by id anywhere below; `holder` receives the menu that holds it.
MenuEntry* FindEntry(HMENU menu, UINT item, bool byPosition, HMENU* holder = nullptr, int* index = nullptr) {
  // The set is asked before the pointer is read, so a destroyed or null handle ends the search
  // instead of being followed.
  if (!IsMenu(menu)) return nullptr;
  for (size_t i = 0; i < menu->Entries.size(); ++i) {
    MenuEntry& entry = menu->Entries[i];
    // A position counts in this menu alone, while an id is sought depth first and the first match
    // wins. An entry that opens a submenu never matches by its own id; the search goes into its
    // submenu instead.
    if (byPosition ? i == item : entry.Id == item && !entry.Submenu) {
      // The out values are written on a hit alone. InsertMenuItemW relies on this to keep its
      // defaults when nothing matches.
      if (holder) *holder = menu;
      if (index) *index = static_cast<int>(i);
      // The pointer leads into the Entries vector, so it must not be kept across an insert or
      // erase in that menu.
      return &entry;
    }
    if (!byPosition && entry.Submenu)
      if (MenuEntry* found = FindEntry(entry.Submenu, item, false, holder, index)) return found;
  }
  return nullptr;
}

// Copies just the fields named in fMask; the others keep what the entry had, which for a new entry
// is its defaults.
void Take(MenuEntry& entry, const MENUITEMINFOW& info) {
  if (info.fMask & MIIM_TYPE) entry.Type = info.fType, entry.Text = info.dwTypeData;
  if (info.fMask & MIIM_STATE) entry.State = info.fState;
  if (info.fMask & MIIM_ID) entry.Id = info.wID;
  if (info.fMask & MIIM_SUBMENU) entry.Submenu = info.hSubMenu;
  if (info.fMask & MIIM_DATA) entry.Data = info.dwItemData;
}

// Replaces the bits under `mask` and returns their earlier value, or -1 when no entry is found.
// Bits of `flags` outside the mask, such as MF_BYPOSITION, don't reach the state. With mask
// MF_CHECKED, flags without that bit clear the check mark.
int ChangeState(HMENU menu, UINT item, UINT flags, UINT mask) {
  MenuEntry* entry = FindEntry(menu, item, flags & MF_BYPOSITION);
  if (!entry) return -1;
  int before = static_cast<int>(entry->State & mask);
  entry->State = (entry->State & ~mask) | (flags & mask);
  return before;
}

// Owns the font for one measuring or drawing pass. Keep it as a local and don't copy it, since a
// copy would delete the same handle again. The callers select the earlier font back before this
// goes out of scope, so the font is no longer in use when deleted.
struct MenuFont {
  HFONT font;
  MenuFont(bool bold) {
    NONCLIENTMETRICSW metrics;
    SystemParametersInfo(SPI_GETNONCLIENTMETRICS, &metrics);
    if (bold) metrics.lfMenuFont.lfWeight = FW_BOLD;
    font = CreateFontIndirectW(&metrics.lfMenuFont);
  }
  ~MenuFont() { DeleteObject(font); }
};

// Splits at the first tab: "Open\tCtrl+O" gives the label "Open" and the shortcut "Ctrl+O".
// Without a tab, substr takes the whole text and the shortcut stays empty.
struct EntryText {
  std::u16string label, shortcut;
  explicit EntryText(const std::u16string& text) {
    size_t tab = text.find(u'\t');
    label = text.substr(0, tab);
    if (tab != std::u16string::npos) shortcut = text.substr(tab + 1);
  }
};

// With DT_CALCRECT nothing is drawn and the rectangle grows to the text; as it starts at zero, its
// right edge is the width. Prefix handling stays on, as in DrawEntry, so the '&' marks add no
// width.
int TextWidth(HDC dc, const std::u16string& text) {
  RECT rect{};
  DrawTextW(dc, text.c_str(), static_cast<int>(text.size()), &rect, DT_CALCRECT | DT_SINGLELINE | DT_NOCLIP);
  return rect.right;
}

WCHAR Lower(WCHAR c) { return static_cast<WCHAR>(QChar(c).toLower().unicode()); }

}  // namespace

HMENU CreateMenu() {
  HMENU menu = new HMENU_;
  menus.insert(menu);
  return menu;
}

HMENU CreatePopupMenu() { return CreateMenu(); }

bool IsMenu(HMENU menu) { return menus.count(menu); }

bool DestroyMenu(HMENU menu) {
  // The handle leaves the set before its submenus are visited, so a menu reached a second time is
  // refused and not deleted twice.
  if (!menus.erase(menu)) return false;
  for (MenuEntry& entry : menu->Entries)
    if (entry.Submenu) DestroyMenu(entry.Submenu);
  delete menu;
  return true;
}

bool InsertMenuItemW(HMENU menu, UINT item, bool byPosition, const MENUITEMINFOW* info) {
  if (!IsMenu(menu)) return false;
  HMENU holder = menu;
  // These defaults append to `menu` itself when no entry matches. Otherwise the new entry goes
  // just before the match, and for an id that may be inside a submenu: `holder` is then that
  // submenu, not `menu`.
  int index = static_cast<int>(menu->Entries.size());
  FindEntry(menu, item, byPosition, &holder, &index);
  MenuEntry entry;
  Take(entry, *info);
  holder->Entries.insert(holder->Entries.begin() + index, entry);
  return true;
}

bool RemoveMenu(HMENU menu, UINT item, UINT flags) {
  HMENU holder = nullptr;
  int index = 0;
  if (!FindEntry(menu, item, flags & MF_BYPOSITION, &holder, &index)) return false;
  // A submenu of the erased entry is not destroyed. It stays registered, and whoever holds its
  // handle must destroy it.
  holder->Entries.erase(holder->Entries.begin() + index);
  return true;
}

int CheckMenuItem(HMENU menu, UINT item, UINT flags) { return ChangeState(menu, item, flags, MF_CHECKED); }

// Both bits change together, so flags with neither of them enable the entry fully.
int EnableMenuItem(HMENU menu, UINT item, UINT flags) {
  return ChangeState(menu, item, flags, MF_GRAYED | MF_DISABLED);
}

int GetMenuItemCount(HMENU menu) { return IsMenu(menu) ? static_cast<int>(menu->Entries.size()) : -1; }

UINT GetMenuState(HMENU menu, UINT item, UINT flags) {
  MenuEntry* entry = FindEntry(menu, item, flags & MF_BYPOSITION);
  if (!entry) return static_cast<UINT>(-1);
  UINT state = entry->Type | entry->State;
  // For a submenu the low byte keeps the flags and the next byte holds its entry count, cut to 8
  // bits. Three entries and no other flags give 0x310: 0x300 for the count and 0x10 for MF_POPUP.
  if (entry->Submenu) state = (state & 0xFF) | MF_POPUP | static_cast<UINT>(entry->Submenu->Entries.size() & 0xFF) << 8;
  return state;
}

HMENU GetSubMenu(HMENU menu, int position) {
  // A negative position becomes a huge unsigned number that matches no index, so the result is
  // null.
  MenuEntry* entry = FindEntry(menu, static_cast<UINT>(position), true);
  return entry ? entry->Submenu : nullptr;
}

bool SetMenuInfo(HMENU menu, const MENUINFO* info) {
  if (!IsMenu(menu)) return false;
  if (info->fMask & MIM_BACKGROUND) menu->Background = info->hbrBack;
  if (info->fMask & MIM_APPLYTOSUBMENUS)
    for (MenuEntry& entry : menu->Entries)
      if (entry.Submenu) SetMenuInfo(entry.Submenu, info);
  return true;
}

QSize MeasureEntry(HMENU menu, int index, HWND owner, bool onBar) {
  const MenuEntry& entry = menu->Entries[index];
  if (entry.Type & MFT_OWNERDRAW) {
    // The owner fills in the size during SendMessage; the zeros stand if it doesn't answer.
    MEASUREITEMSTRUCT measure{ODT_MENU, 0, entry.Id, 0, 0, entry.Data};
    SendMessage(owner, WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&measure));
    return QSize(static_cast<int>(measure.itemWidth) + LookPixels(12), static_cast<int>(measure.itemHeight));
  }
  // Width 0 keeps a separator from widening its menu.
  if (entry.IsSeparator()) return QSize(0, LookPixels(9));
  MenuFont font(entry.State & MFS_DEFAULT);
  HDC dc = GetDC(nullptr);
  HGDIOBJ before = SelectObject(dc, font.font);
  EntryText text(entry.Text);
  int width = TextWidth(dc, text.label);
  if (!text.shortcut.empty()) width += TextWidth(dc, text.shortcut) + LookPixels(32);
  SelectObject(dc, before);
  ReleaseDC(nullptr, dc);
  return onBar ? QSize(width + LookPixels(20), GetSystemMetrics(SM_CYMENU))
               : QSize(width + LookPixels(32 + 28), LookPixels(26));
}

void DrawEntry(HMENU menu, int index, HWND owner, bool onBar, HDC dc, UINT state) {
  const MenuEntry& entry = menu->Entries[index];
  if (entry.State & MFS_GRAYED) state |= ODS_GRAYED | ODS_DISABLED;
  if (entry.State & MFS_CHECKED) state |= ODS_CHECKED;
  if (entry.State & MFS_DEFAULT) state |= ODS_DEFAULT;
  if (entry.Type & MFT_OWNERDRAW) {
    DRAWITEMSTRUCT draw{
        ODT_MENU, 0, entry.Id, ODA_DRAWENTIRE, state, reinterpret_cast<HWND>(menu), dc, ToRect(entry.Area), entry.Data};
    // The owner may change fonts, colours or clipping in the DC; saving and restoring keeps that
    // away from the entries drawn next.
    int saved = SaveDC(dc);
    SendMessage(owner, WM_DRAWITEM, 0, reinterpret_cast<LPARAM>(&draw));
    RestoreDC(dc, saved);
    return;
  }
  RECT area = ToRect(entry.Area), text = area;
  if (entry.IsSeparator()) {
    RECT line{area.left + LookPixels(8), (area.top + area.bottom) / 2, area.right - LookPixels(8),
              (area.top + area.bottom) / 2 + Look().Line};
    HBRUSH brush = CreateSolidBrush(Look().Divider);
    FillRect(dc, &line, brush);
    DeleteObject(brush);
    return;
  }
  bool lit = state & (ODS_SELECTED | ODS_HOTLIGHT);
  // Grey wins over the highlight, so a disabled entry under the pointer still looks disabled. On
  // the bar, lit entries keep the normal text colour.
  COLORREF color = state & ODS_GRAYED ? Look().GrayText : lit && !onBar ? Look().SelectionText : Look().Text;
  if (lit) {
    RECT face = area;
    InflateRect(&face, -LookPixels(onBar ? 1 : 4), -LookPixels(onBar ? 2 : 0));
    COLORREF back = onBar                ? (state & ODS_SELECTED ? Look().Pressed : Look().Hot)
                    : state & ODS_GRAYED ? Look().Hot
                                         : Look().Selection;
    FillRoundRect(dc, face, Look().Radius, back, back);
  }
  MenuFont font(entry.State & MFS_DEFAULT);
  HGDIOBJ before = SelectObject(dc, font.font);
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, color);
  EntryText parts(entry.Text);
  // DT_HIDEPREFIX hides the underline but still swallows the '&', so the text keeps its measured
  // width.
  UINT format = DT_SINGLELINE | DT_VCENTER | (state & ODS_NOACCEL ? DT_HIDEPREFIX : 0);
  if (onBar) {
    DrawTextW(dc, parts.label.c_str(), static_cast<int>(parts.label.size()), &text, format | DT_CENTER);
  } else {
    RECT sign{area.left + LookPixels(6), area.top, area.left + LookPixels(28), area.bottom};
    if (state & ODS_CHECKED) DrawCheckMark(dc, sign, color);
    text.left += LookPixels(32);
    text.right -= LookPixels(entry.Submenu ? 28 : 16);
    DrawTextW(dc, parts.label.c_str(), static_cast<int>(parts.label.size()), &text, format);
    // Label and shortcut share one rectangle, left and right aligned; the gap of 32 added in
    // MeasureEntry keeps them apart.
    DrawTextW(dc, parts.shortcut.c_str(), static_cast<int>(parts.shortcut.size()), &text, format | DT_RIGHT);
    if (entry.Submenu)
      DrawArrow(dc, {area.right - LookPixels(26), area.top, area.right - LookPixels(6), area.bottom}, arRight, color);
  }
  SelectObject(dc, before);
}

// Finds the next enabled entry for a typed letter, first by its '&' mark, then by first letter for
// entries without a mark. The search starts behind `after`, wraps and tries `after` last: with
// five entries and `after` 3 it goes 4, 0, 1, 2, 3. Passing -1 starts at entry 0, and an empty
// menu gives -1.
int EntryForLetter(HMENU menu, WCHAR letter, int after) {
  int count = static_cast<int>(menu->Entries.size());
  for (bool byMark : {true, false})
    for (int step = 1; step <= count; ++step) {
      int index = (std::max(after, -1) + step) % count;
      const MenuEntry& entry = menu->Entries[index];
      if (!entry.IsEnabled() || entry.Text.empty()) continue;
      size_t mark = entry.Text.find(u'&');
      // A doubled "&&" is a literal ampersand, so both are skipped: in "Save && &Close" the search
      // moves from 5 to 8 and the mark is 'C'.
      while (mark != std::u16string::npos && mark + 1 < entry.Text.size() && entry.Text[mark + 1] == '&')
        mark = entry.Text.find(u'&', mark + 2);
      bool marked = mark != std::u16string::npos && mark + 1 < entry.Text.size();
      WCHAR own = byMark ? (marked ? entry.Text[mark + 1] : u'\0') : marked ? u'\0' : entry.Text[0];
      if (own && Lower(own) == Lower(letter)) return index;
    }
  return -1;
}
