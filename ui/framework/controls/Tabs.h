// A row of tabs (TTabControl), and one whose tabs each bring a page of controls to the front (TPageControl).
// In a dialog the pages are made by InPages of DialogLayout.h.
#pragma once

#include "foundation/containers/Strings.h"
#include "ui/framework/core/PartChooser.h"
#include "ui/framework/core/WinControl.h"

class TPageControl;
class TTabControl;

// The captions. They live here, so a window that is made anew shows them again.
class TTabStrings : public TStringList {
 public:
  explicit TTabStrings(TTabControl& control) : control_(control) {}
  void InsertW(int index, std::u16string_view text) override;
  int AddW(std::u16string_view text) override;
  void PutW(int index, std::u16string_view text) override;
  void Delete(int index) override;
  void Clear() override;

 private:
  TTabControl& control_;
};

class TTabControl : public TWinControl, public TPartChooser {
  PUBLISHED(TTabControl)

 public:
  explicit TTabControl(TComponent* owner = nullptr);

  TTabStrings Tabs{*this};
  int GetTabIndex() const { return tabIndex_; }  // -1 for none
  void SetTabIndex(int index);
  void ChooseTab(int index);  // as the user does: OnChange is told
  RECT GetDisplayRect();      // the room below the tabs
  SIZE MeasureTabs();         // of all tabs in one row
  RECT GetChosenPart() override;
  TNotifyEvent OnChange;  // the user has chosen another tab

 protected:
  virtual void Change() { Fire(OnChange, this); }
  void AlignControls(TControl* moved, RECT& rect) override;
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;

 private:
  friend class TTabStrings;
  void UpdateTabs();
  bool ChooseByMnemonic(WORD character);
  int tabIndex_ = -1;
};

// A page; its caption stands on its tab.
class TTabSheet : public TWinControl {
  PUBLISHED(TTabSheet)

 public:
  explicit TTabSheet(TComponent* owner = nullptr);
  ~TTabSheet() override;

  TPageControl* GetPageControl() const { return pageControl_; }
  void SetPageControl(TPageControl* pages);  // it becomes the last page
  int GetTabIndex() const;                   // -1 while it has no tab
  bool GetTabVisible() const { return tabVisible_; }
  void SetTabVisible(bool value);

  bool ShowAsPage() override;
  void SetParentComponent(TComponent* parent) override;

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  friend class TPageControl;
  TPageControl* pageControl_ = nullptr;
  bool tabVisible_ = true;
};

// Ctrl+Tab and Ctrl+Shift+Tab go through the pages from anywhere in the form, Ctrl+PgDn and Ctrl+PgUp from a page.
class TPageControl : public TTabControl {
  PUBLISHED(TPageControl)

 public:
  explicit TPageControl(TComponent* owner = nullptr);
  ~TPageControl() override;

  TTabSheet* AddPage(std::string_view caption);
  const TList<TTabSheet*>& GetPages() const { return pages_; }
  TTabSheet* GetActivePage() const { return activePage_; }
  void SetActivePage(TTabSheet* page);
  int GetActivePageIndex() const { return pages_.IndexOf(activePage_); }
  void SetActivePageIndex(int index);  // nothing happens when there is no such page

 protected:
  void Change() override;
  void Dispatch(TWndMessage& message) override;

 private:
  friend class TTabSheet;
  void PagesChanged();
  void ChangeActivePage(TTabSheet* page);
  TTabSheet* PageOfTab(int index) const;
  TList<TTabSheet*> pages_;
  TTabSheet* activePage_ = nullptr;
};
