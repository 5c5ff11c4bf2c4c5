// Menus: trees of items. A TMainMenu is the menu bar of a window, a TPopupMenu opens at a point. Every entry is drawn
// here, in the interface's colours. What an item does is its OnClick; its Tag holds the command it stands for.
#pragma once

#include "foundation/graphics/Canvas.h"
#include "ui/framework/core/Control.h"

class TMenu;
class TMenuItem;

using TDrawItemEvent = std::function<void(TMenuItem* item, TCanvas& canvas, const RECT& rect, bool selected)>;
using TMeasureItemEvent = std::function<void(TMenuItem* item, TCanvas& canvas, int& width, int& height)>;

enum TMenuBreak : uint8_t { mbkNone, mbkColumn, mbkBarColumn };  // the item starts a new column (behind a line)

class TMenuItem : public TComponent {
  PUBLISHED(TMenuItem)

 public:
  explicit TMenuItem(TComponent* owner = nullptr);
  ~TMenuItem() override;  // with its sub-items

  // UTF-8; "&" marks the accelerator, a tab the shortcut text; "-" alone is a separator line.
  const std::string& GetCaption() const { return caption_; }
  void SetCaption(std::string_view text);
  bool IsSeparator() const { return caption_ == "-"; }
  bool GetChecked() const { return checked_; }
  void SetChecked(bool value);
  bool GetEnabled() const { return enabled_; }
  void SetEnabled(bool value);
  bool GetVisible() const { return visible_; }
  void SetVisible(bool value);
  bool GetDefault() const { return default_; }  // bold; one in a menu
  void SetDefault(bool value);
  void SetBreak(TMenuBreak value);
  int ImageIndex = -1;  // of the command images
  int GlyphIndex = -1;  // of the shared glyphs

  int GetCount() const { return items_.Count(); }
  TMenuItem* GetItem(int index) const { return items_[index]; }
  const TList<TMenuItem*>& GetItems() const { return items_; }
  int IndexOf(TMenuItem* item) const { return items_.IndexOf(item); }
  void Add(TMenuItem* item) { Insert(GetCount(), item); }
  void Insert(int index, TMenuItem* item);
  void Delete(int index);  // takes it out; it is not freed
  void Remove(TMenuItem* item);
  TMenuItem* GetParent() const { return parent_; }
  TMenu* GetParentMenu() const;
  int GetItemID() const { return itemID_; }

  TNotifyEvent OnClick;             // of an item with sub-items: just before they show
  TDrawItemEvent OnDrawItem;        // draws the whole item
  TMeasureItemEvent OnMeasureItem;  // after the usual measuring
  virtual void Click();

  // topLevel: an entry of a menu bar; state: the ODS_ flags.
  virtual void DrawItem(TCanvas& canvas, RECT rect, bool topLevel, UINT state);
  void MeasureItem(TCanvas& canvas, bool topLevel, int& width, int& height);

  HMENU GetHandle();  // of the menu that holds the sub-items
  void SetParentComponent(TComponent* parent) override;
  TComponent* GetParentComponent() override;

 private:
  friend class TMenu;
  friend class TPopupList;
  TMenuItem* Find(int id, HMENU handle);  // below this item
  LRESULT MenuChar(char16_t character);
  void ForgetHandles();
  void AppendTo(HMENU menu);
  void RebuildHandle();
  void Changed(bool rebuild);
  void SubItemChanged(bool rebuild);

  std::string caption_;
  TList<TMenuItem*> items_;
  TMenuItem* parent_ = nullptr;
  TMenu* menu_ = nullptr;  // of a root item
  HMENU handle_ = nullptr;
  bool checked_ = false, enabled_ = true, visible_ = true, default_ = false;
  TMenuBreak break_ = mbkNone;
  WORD itemID_;
};

class TMenu : public TComponent {
  PUBLISHED(TMenu)

 public:
  explicit TMenu(TComponent* owner = nullptr);
  ~TMenu() override;

  TMenuItem* GetItems() const { return root_; }  // the root: its sub-items are the menu's entries
  void AddSeparator();
  HMENU GetHandle() { return root_->GetHandle(); }
  HWND GetWindowHandle() const { return window_; }
  virtual void SetWindowHandle(HWND window);
  TMenuItem* FindItemByID(int id) { return root_->Find(id, nullptr); }
  TMenuItem* FindItemByHandle(HMENU handle) { return root_->Find(0, handle); }
  bool DispatchCommand(int id);
  bool DispatchPopup(HMENU handle);
  virtual void MenuChanged() {}  // entries came, went or look different

 protected:
  TMenuItem* root_;
  HWND window_ = nullptr;
};

class TMainMenu : public TMenu {
  PUBLISHED(TMainMenu)

 public:
  using TMenu::TMenu;
  void SetWindowHandle(HWND window) override;
  void UpdateMenuBar();
  void SetBackgroundBrush();  // after the interface's colours have changed
  void MenuChanged() override { UpdateMenuBar(); }

 private:
  std::u16string signature_;  // what the bar shows, so that it is redrawn only when that changes
};

class TPopupMenu : public TMenu {
  PUBLISHED(TPopupMenu)

 public:
  explicit TPopupMenu(TComponent* owner = nullptr);
  ~TPopupMenu() override;

  // At a screen point, moved so that all of it can be seen. Returns when the menu is closed.
  virtual void Popup(int x, int y);
  void DoPopup() { Fire(OnPopup, this); }
  TNotifyEvent OnPopup;
  TControl* PopupComponent = nullptr;  // what the menu is opened for; forgotten when it closes
};

// The menus whose entries are dispatched, drawn and measured by the framework; popup menus join by themselves, and
// menu bars as soon as a window shows them.
class TPopupList {
 public:
  ~TPopupList();
  void Add(TMenu* menu);
  void Remove(TMenu* menu);
  HWND GetWindow() const { return window_; }  // the messages of running menus go there
  bool InMenuLoop = false;
  std::function<void(TPopupMenu* menu)> OnMenuClosed;

  // Measures, draws and finds entries; also for the window that has the menu bar. False for other messages.
  bool HandleMenuMessage(TWndMessage& message);

 private:
  bool WndProc(TWndMessage& message);
  TMenuItem* FindItem(int id) const;
  TList<TMenu*> menus_;
  HWND window_ = nullptr;
};

extern TPopupList* PopupList;
void StartMenus();
void StopMenus();
