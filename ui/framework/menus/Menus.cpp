#include "ui/framework/menus/Menus.h"

#include "foundation/core/Errors.h"
#include "foundation/core/Published.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/MenuResources.h"

TPopupList* PopupList = nullptr;

void StartMenus() { PopupList = new TPopupList; }
void StopMenus() {
  FreeKeptMenus();
  delete std::exchange(PopupList, nullptr);
}

const TClassInfo& TMenuItem::Published() {
  static const TClassInfo info =
      Describe<This>("TMenuItem", TComponent::Published(),
                     {Property("Caption", &This::SetCaption), Property("Checked", &This::SetChecked),
                      Property("Enabled", &This::SetEnabled), Property("Visible", &This::SetVisible),
                      Property("Default", &This::SetDefault),
                      Property("Break", &This::SetBreak, {"mbkNone", "mbkColumn", "mbkBarColumn"}),
                      Property("ImageIndex", &This::ImageIndex), Property("GlyphIndex", &This::GlyphIndex),
                      Property("Tag", &This::Tag), Property("OnClick", &This::OnClick)});
  return info;
}

const TClassInfo& TMenu::Published() {
  static const TClassInfo info = Describe<This>("TMenu", TComponent::Published(), {});
  return info;
}

const TClassInfo& TMainMenu::Published() {
  static const TClassInfo info = Describe<This>("TMainMenu", TMenu::Published(), {});
  return info;
}

const TClassInfo& TPopupMenu::Published() {
  static const TClassInfo info =
      Describe<This>("TPopupMenu", TMenu::Published(), {Property("OnPopup", &This::OnPopup)});
  return info;
}

// ---- Items

namespace {

// Which numbers name an entry now. 0 names none; the highest belong to the documents of a frame.
std::vector<bool> usedIDs(1, true);

WORD NewItemID() {
  const auto free = std::find(usedIDs.begin(), usedIDs.end(), false);
  const auto id = free - usedIDs.begin();
  if (id >= 0xF000) throw Exception("Il y a trop d'éléments de menu.");
  if (free == usedIDs.end()) {
    usedIDs.push_back(true);
  } else {
    *free = true;
  }
  return static_cast<WORD>(id);
}

char16_t FirstLetterOf(std::u16string_view caption) {
  return caption.empty() ? u'\0' : UpCaseCharW(caption[caption.size() > 1 && caption[0] == u'&']);
}

}  // namespace

TMenuItem::TMenuItem(TComponent* owner) : TComponent(owner), itemID_(NewItemID()) {}

TMenuItem::~TMenuItem() {
  if (parent_) parent_->Remove(this);
  if (handle_) {
    DestroyMenu(handle_);
    ForgetHandles();
  }
  while (!items_.IsEmpty()) delete items_.Last();
  usedIDs[itemID_] = false;
}

// The system destroys submenus with the menu that holds them.
void TMenuItem::ForgetHandles() {
  handle_ = nullptr;
  for (TMenuItem* item : items_) item->ForgetHandles();
}

void TMenuItem::SetCaption(std::string_view text) {
  if (text == caption_) return;
  caption_ = text;
  Changed(true);
}

void TMenuItem::SetChecked(bool value) {
  if (value == checked_) return;
  checked_ = value;
  if (parent_ && parent_->handle_)
    CheckMenuItem(parent_->handle_, itemID_, MF_BYCOMMAND | (value ? MF_CHECKED : MF_UNCHECKED));
}

void TMenuItem::SetEnabled(bool value) {
  if (value == enabled_) return;
  enabled_ = value;
  if (parent_ && parent_->handle_)
    EnableMenuItem(parent_->handle_, itemID_, MF_BYCOMMAND | (value ? MF_ENABLED : MF_GRAYED | MF_DISABLED));
  Changed(false);
}

void TMenuItem::SetVisible(bool value) {
  if (value == visible_) return;
  visible_ = value;
  Changed(true);
}

void TMenuItem::SetBreak(TMenuBreak value) {
  if (value == break_) return;
  break_ = value;
  Changed(true);
}

void TMenuItem::SetDefault(bool value) {
  if (value == default_) return;
  if (value && parent_) {
    for (TMenuItem* item : parent_->items_) item->default_ = false;
  }
  default_ = value;
  Changed(true);
}

void TMenuItem::Insert(int index, TMenuItem* item) {
  if (item->parent_) item->parent_->Remove(item);
  items_.Insert(index, item);
  item->parent_ = this;
  if (handle_) RebuildHandle();
  Changed(GetCount() == 1);  // with its first sub-item it needs a submenu
}

void TMenuItem::Delete(int index) {
  items_[index]->parent_ = nullptr;
  items_.Delete(index);
  if (handle_) RebuildHandle();
  Changed(GetCount() == 0);
}

void TMenuItem::Remove(TMenuItem* item) {
  if (const int index = IndexOf(item); index >= 0) Delete(index);
}

TMenu* TMenuItem::GetParentMenu() const {
  const TMenuItem* item = this;
  while (item->parent_) item = item->parent_;
  return item->menu_;
}

void TMenuItem::SetParentComponent(TComponent* parent) {
  if (auto* menu = dynamic_cast<TMenu*>(parent)) {
    menu->GetItems()->Add(this);
  } else if (auto* item = dynamic_cast<TMenuItem*>(parent)) {
    item->Add(this);
  }
}

TComponent* TMenuItem::GetParentComponent() {
  return parent_ && parent_->menu_ ? static_cast<TComponent*>(parent_->menu_) : parent_;
}

void TMenuItem::Click() {
  if (enabled_) Fire(OnClick, this);
}

TMenuItem* TMenuItem::Find(int id, HMENU handle) {
  for (TMenuItem* item : items_) {
    if (handle ? item->handle_ == handle : item->itemID_ == id) return item;
    if (TMenuItem* found = item->Find(id, handle)) return found;
  }
  return nullptr;
}

// ---- The system's menu behind an item

HMENU TMenuItem::GetHandle() {
  if (!handle_) {
    handle_ = dynamic_cast<TMainMenu*>(menu_) ? CreateMenu() : CreatePopupMenu();
    const MENUINFO info{MIM_BACKGROUND,
                        GetSysColorBrush(menu_ && dynamic_cast<TMainMenu*>(menu_) ? COLOR_MENUBAR : COLOR_MENU)};
    SetMenuInfo(handle_, &info);
    for (TMenuItem* item : items_) item->AppendTo(handle_);
  }
  return handle_;
}

void TMenuItem::AppendTo(HMENU menu) {
  if (!visible_) return;
  MENUITEMINFOW info;
  info.fMask = MIIM_STATE | MIIM_ID | MIIM_SUBMENU | MIIM_TYPE;
  info.fType = MFT_OWNERDRAW;
  if (IsSeparator()) info.fType |= MFT_SEPARATOR;
  if (break_ == mbkColumn) info.fType |= MFT_MENUBREAK;
  if (break_ == mbkBarColumn) info.fType |= MFT_MENUBARBREAK;
  if (!enabled_) info.fState |= MFS_DISABLED;
  if (checked_) info.fState |= MFS_CHECKED;
  if (default_) info.fState |= MFS_DEFAULT;
  info.wID = itemID_;
  info.hSubMenu = items_.IsEmpty() ? nullptr : GetHandle();
  info.dwTypeData = Utf8ToWide(caption_);
  InsertMenuItemW(menu, UINT_MAX, true, &info);
}

void TMenuItem::RebuildHandle() {
  while (GetMenuItemCount(handle_) > 0) RemoveMenu(handle_, 0, MF_BYPOSITION);
  for (TMenuItem* item : items_) item->AppendTo(handle_);
}

void TMenuItem::Changed(bool rebuild) {
  if (parent_) {
    parent_->SubItemChanged(rebuild);
  } else if (menu_) {
    menu_->MenuChanged();
  }
}

void TMenuItem::SubItemChanged(bool rebuild) {
  if (rebuild && handle_) RebuildHandle();
  Changed(false);
}

// The user types a letter while the menu is open: the accelerators count, then first letters.
LRESULT TMenuItem::MenuChar(char16_t character) {
  std::vector<TMenuItem*> shown;
  for (TMenuItem* item : items_) {
    if (item->visible_) shown.push_back(item);
  }
  int selected = -1;
  for (int i = 0; i < static_cast<int>(shown.size()); ++i) {
    if (GetMenuState(handle_, static_cast<UINT>(i), MF_BYPOSITION) & MF_HILITE) selected = i;
  }
  for (const bool byAccelerator : {true, false}) {
    int matches = 0, first = -1, next = -1;
    bool disabled = false;
    for (int i = 0; i < static_cast<int>(shown.size()); ++i) {
      const std::u16string caption = Utf8ToWide(shown[static_cast<size_t>(i)]->caption_);
      const bool match =
          byAccelerator ? IsMnemonicKey(character, caption) : FirstLetterOf(caption) == UpCaseCharW(character);
      if (!match) continue;
      if (!shown[static_cast<size_t>(i)]->enabled_) {
        disabled = true;
        continue;
      }
      ++matches;
      if (first < 0) first = i;
      if (next < 0 && i > selected) next = i;
    }
    if (matches == 1) return static_cast<LRESULT>(MAKELONG(first, MNC_EXECUTE));
    if (matches > 1) return static_cast<LRESULT>(MAKELONG(next < 0 ? first : next, MNC_SELECT));
    if (disabled) return static_cast<LRESULT>(MAKELONG(0, byAccelerator ? MNC_IGNORE : MNC_CLOSE));
  }
  return 0;
}

// ---- Menus

TMenu::TMenu(TComponent* owner) : TComponent(owner), root_(new TMenuItem) { root_->menu_ = this; }

TMenu::~TMenu() {
  PopupList->Remove(this);
  root_->menu_ = nullptr;
  delete root_;
}

void TMenu::AddSeparator() {
  auto* item = new TMenuItem(App->MainForm);
  item->SetCaption("-");
  root_->Add(item);
}

void TMenu::SetWindowHandle(HWND window) { window_ = window; }

bool TMenu::DispatchCommand(int id) {
  TMenuItem* item = FindItemByID(id);
  if (item) item->Click();
  return item;
}

bool TMenu::DispatchPopup(HMENU handle) {
  TMenuItem* item = FindItemByHandle(handle);
  if (item) item->Click();
  return item;
}

void TMainMenu::SetWindowHandle(HWND window) {
  TMenu::SetWindowHandle(window);
  if (window) {
    PopupList->Add(this);
  } else {
    PopupList->Remove(this);
  }
}

void TMainMenu::UpdateMenuBar() {
  if (!window_) return;
  std::u16string signature;
  for (TMenuItem* item : root_->GetItems()) {
    if (!item->GetVisible()) continue;
    signature += Utf8ToWide(item->GetCaption()) + (item->GetEnabled() ? u";" : u"$;");
  }
  if (signature == signature_) return;
  signature_ = signature;
  DrawMenuBar(window_);
}

void TMainMenu::SetBackgroundBrush() {
  const MENUINFO info{MIM_BACKGROUND, GetSysColorBrush(COLOR_MENUBAR)};
  SetMenuInfo(GetHandle(), &info);
  if (window_) DrawMenuBar(window_);
}

TPopupMenu::TPopupMenu(TComponent* owner) : TMenu(owner) {
  root_->OnClick = [this](TComponent*) { DoPopup(); };
  PopupList->Add(this);
}

TPopupMenu::~TPopupMenu() = default;

void TPopupMenu::Popup(int x, int y) {
  DoPopup();
  if (!root_->GetCount()) return;
  // A menu that drops down from something opens above it when there is no room below.
  TPMPARAMS params;
  const TPMPARAMS* keepFree = nullptr;
  if (PopupComponent) {
    const POINT origin = PopupComponent->GetClientOrigin();
    params.rcExclude = {origin.x, origin.y, origin.x + PopupComponent->GetWidth(),
                        origin.y + PopupComponent->GetHeight()};
    if (y >= params.rcExclude.bottom) keepFree = &params;
  }
  TrackPopupMenuEx(GetHandle(), TPM_RIGHTBUTTON | TPM_VERTICAL, x, y, PopupList->GetWindow(), keepFree);
}

// ---- The window that running menus talk to

TPopupList::~TPopupList() {
  if (window_) DeallocateUtilWindow(window_);
}

void TPopupList::Add(TMenu* menu) {
  if (menus_.Contains(menu)) return;
  if (!window_) window_ = AllocateUtilWindow([this](TWndMessage& message) { return WndProc(message); });
  menus_.Add(menu);
}

void TPopupList::Remove(TMenu* menu) { menus_.Remove(menu); }

TMenuItem* TPopupList::FindItem(int id) const {
  for (TMenu* menu : menus_) {
    if (TMenuItem* item = menu->FindItemByID(id)) return item;
  }
  return nullptr;
}

bool TPopupList::HandleMenuMessage(TWndMessage& message) {
  switch (message.Msg) {
    case WM_DRAWITEM: {
      const DRAWITEMSTRUCT& draw = *message.Object<DRAWITEMSTRUCT>();
      TMenuItem* item = draw.CtlType == ODT_MENU ? FindItem(static_cast<int>(draw.itemID)) : nullptr;
      if (!item) return false;
      TCanvas canvas(draw.hDC);
      item->DrawItem(canvas, draw.rcItem, dynamic_cast<TMainMenu*>(item->GetParentComponent()), draw.itemState);
      message.Result = 1;
      return true;
    }
    case WM_MEASUREITEM: {
      MEASUREITEMSTRUCT& measure = *message.Object<MEASUREITEMSTRUCT>();
      TMenuItem* item = measure.CtlType == ODT_MENU ? FindItem(static_cast<int>(measure.itemID)) : nullptr;
      if (!item) return false;
      TCanvas canvas(ScreenDC);
      int width = 0, height = 0;
      item->MeasureItem(canvas, dynamic_cast<TMainMenu*>(item->GetParentComponent()), width, height);
      measure.itemWidth = static_cast<UINT>(width);
      measure.itemHeight = static_cast<UINT>(height);
      message.Result = 1;
      return true;
    }
    case WM_MENUCHAR: {
      const HMENU handle = reinterpret_cast<HMENU>(message.LParam);
      for (TMenu* menu : menus_) {
        TMenuItem* item = menu->GetItems()->handle_ == handle ? menu->GetItems() : menu->FindItemByHandle(handle);
        if (!item) continue;
        message.Result = item->MenuChar(LOWORD(message.WParam));
        return true;
      }
      return false;
    }
  }
  return false;
}

bool TPopupList::WndProc(TWndMessage& message) {
  switch (message.Msg) {
    case WM_COMMAND:
      for (int i = 0; i < menus_.Count(); ++i) {
        if (menus_[i]->DispatchCommand(LOWORD(message.WParam))) return true;
      }
      return false;
    case WM_INITMENUPOPUP:
      for (int i = 0; i < menus_.Count(); ++i) {
        if (menus_[i]->DispatchPopup(reinterpret_cast<HMENU>(message.WParam))) return true;
      }
      return false;
    case WM_ENTERMENULOOP:
      InMenuLoop = true;
      return false;
    case WM_EXITMENULOOP: {
      InMenuLoop = false;
      const TList<TMenu*> menus = menus_;
      for (TMenu* menu : menus) {
        auto* popup = menus_.Contains(menu) ? dynamic_cast<TPopupMenu*>(menu) : nullptr;
        if (!popup || !popup->PopupComponent) continue;
        Fire(OnMenuClosed, popup);
        popup->PopupComponent = nullptr;
      }
      return false;
    }
  }
  return HandleMenuMessage(message);
}
