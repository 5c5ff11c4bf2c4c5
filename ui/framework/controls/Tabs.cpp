/*
 * Keeps a row of captions in step with a native tab control and, in TPageControl, a page with each
 * tab. Tabs and tabIndex_ hold the state, and UpdateTabs copies it to the window once there is
 * one. A user's choice runs from Dispatch through ChooseTab to the virtual Change, where
 * TPageControl turns the page before OnChange is fired; SetTabIndex and SetActivePage do without
 * that event. Sheets and page control point at each other, so SetPageControl, PagesChanged and
 * both destructors keep the two sides in agreement.
 */
#include "ui/framework/controls/Tabs.h"

#include "foundation/core/Published.h"
#include "platform/Controls.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"

const TClassInfo& TTabControl::Published() {
  static const TClassInfo info = Describe<This>(
      "TTabControl", TWinControl::Published(), {SubObject("Tabs", &This::Tabs), Property("OnChange", &This::OnChange)});
  return info;
}
const TClassInfo& TTabSheet::Published() {
  static const TClassInfo info =
      Describe<This>("TTabSheet", TWinControl::Published(), {Property("TabVisible", &This::SetTabVisible)});
  return info;
}
const TClassInfo& TPageControl::Published() {
  static const TClassInfo info =
      Describe<This>("TPageControl", TTabControl::Published(), {Property("ActivePage", &This::SetActivePage)});
  return info;
}

// ---- The captions

void TTabStrings::InsertW(int index, std::u16string_view text) {
  TStringList::InsertW(index, text);
  int& chosen = control_.tabIndex_;
  // A tab put in at or before the chosen one pushes it along: with 2 chosen, inserting at 1 makes
  // it 3. With none chosen, -1 becomes 0, so the first caption added is chosen at once.
  chosen = std::max(0, chosen + (chosen >= index));
  control_.UpdateTabs();
}

int TTabStrings::AddW(std::u16string_view text) {
  InsertW(Count(), text);
  return Count() - 1;
}

void TTabStrings::PutW(int index, std::u16string_view text) {
  TStringList::PutW(index, text);
  control_.UpdateTabs();
}

void TTabStrings::Delete(int index) {
  TStringList::Delete(index);
  int& chosen = control_.tabIndex_;
  // The same tab stays chosen when an earlier one goes: 3 becomes 2 after Delete(1). Deleting the
  // chosen tab itself leaves none.
  chosen = chosen == index ? -1 : chosen - (chosen > index);
  control_.UpdateTabs();
}

void TTabStrings::Clear() {
  TStringList::Clear();
  control_.tabIndex_ = -1;
  control_.UpdateTabs();
}

// ---- The row of tabs

TTabControl::TTabControl(TComponent* owner) : TWinControl(owner) {
  StyleFlags = csAcceptsControls | csDoubleClicks;
  SetTabStop(true);
}

void TTabControl::CreateParams(TCreateParams& params) {
  TWinControl::CreateParams(params);
  params.ClassName = u"SysTabControl32";
  params.Style |= WS_CLIPCHILDREN | TCS_FOCUSNEVER | TCS_MULTILINE | TCS_HOTTRACK;
}

void TTabControl::CreateWnd() {
  TWinControl::CreateWnd();
  UpdateTabs();
}

void TTabControl::UpdateTabs() {
  const HWND window = ExistingHandle();
  if (!window) return;
  SendMessage(window, TCM_DELETEALLITEMS, 0, 0);
  for (int i = 0; i < Tabs.Count(); ++i) {
    std::u16string caption = Tabs[i];
    TCITEMW item{TCIF_TEXT, caption.data()};
    Perform(TCM_INSERTITEMW, static_cast<WPARAM>(i), &item);
  }
  // Deleting the items has cleared the window's own selection, so it is set anew. The captions may
  // now take more or fewer rows, which changes the room left for the children.
  SetTabIndex(tabIndex_);
  Realign();
}

void TTabControl::SetTabIndex(int index) {
  tabIndex_ = index >= 0 && index < Tabs.Count() ? index : -1;
  if (HandleAllocated()) Perform(TCM_SETCURSEL, static_cast<WPARAM>(tabIndex_));
}

void TTabControl::ChooseTab(int index) {
  // After a click the window has already moved its selection while tabIndex_ still holds the old
  // tab, so this test tells a real change from a repeat. TCM_SETCURSEL sends no TCN_SELCHANGE, so
  // SetTabIndex does not lead back here.
  if (index == tabIndex_) return;
  SetTabIndex(index);
  NotifyChanged();
  Change();
}

bool TTabControl::ChooseByMnemonic(WORD character) {
  for (int i = 0; i < Tabs.Count(); ++i) {
    if (!IsMnemonicKey(character, Tabs[i])) continue;
    ChooseTab(i);
    return true;
  }
  return false;
}

RECT TTabControl::GetDisplayRect() {
  RECT rect = GetClientRect();
  Perform(TCM_ADJUSTRECT, false, &rect);
  return rect;
}

SIZE TTabControl::MeasureTabs() {
  GetHandle();
  SIZE size;
  for (int i = 0; i < Tabs.Count(); ++i) {
    RECT tab;
    Perform(TCM_GETITEMRECT, static_cast<WPARAM>(i), &tab);
    size = {size.cx + tab.right - tab.left, tab.bottom - tab.top};
  }
  return size;
}

RECT TTabControl::GetChosenPart() {
  RECT tab{};
  Perform(TCM_GETITEMRECT, static_cast<WPARAM>(tabIndex_), &tab);
  return tab;
}

void TTabControl::AlignControls(TControl* moved, RECT& rect) {
  rect = GetDisplayRect();
  TWinControl::AlignControls(moved, rect);
}

void TTabControl::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_NOTIFY:
      if (message.Object<NMHDR>()->code == TCN_SELCHANGE) ChooseTab(static_cast<int>(Perform(TCM_GETCURSEL)));
      return;
    case CM_DIALOG_CHAR:  // what is on the page comes first
      TWinControl::Dispatch(message);
      if (!message.Result && CanTakeFocus()) message.Result = ChooseByMnemonic(message.Key());
      return;
    case CM_FONT_CHANGED:
      TWinControl::Dispatch(message);
      return Realign();
  }
  TWinControl::Dispatch(message);
}

// ---- A page

TTabSheet::TTabSheet(TComponent* owner) : TWinControl(owner) {
  StyleFlags |= csAcceptsControls;
  SetAlign(alClient);
  Hide();
}

TTabSheet::~TTabSheet() {
  // While the page control is itself being destroyed, the page only leaves the list;
  // SetPageControl would rebuild the tabs and choose another page on a control that is going away.
  if (pageControl_ && pageControl_->IsDestroying()) {
    pageControl_->pages_.Remove(this);
  } else {
    SetPageControl(nullptr);
  }
}

void TTabSheet::SetPageControl(TPageControl* pages) {
  if (pages == pageControl_) return;
  // pageControl_ already names the new control when the old one rebuilds its tabs without this
  // page. If the page was active there, that rebuild picks a neighbour and hides this one.
  if (TPageControl* before = std::exchange(pageControl_, pages)) {
    before->pages_.Remove(this);
    before->PagesChanged();
  }
  SetParent(pages);
  if (!pages) return;
  pages->pages_.Add(this);
  pages->PagesChanged();
}

void TTabSheet::SetParentComponent(TComponent* parent) { SetPageControl(dynamic_cast<TPageControl*>(parent)); }

int TTabSheet::GetTabIndex() const {
  return pageControl_ ? pageControl_->Tabs.IndexOfObject(reinterpret_cast<intptr_t>(this)) : -1;
}

void TTabSheet::SetTabVisible(bool value) {
  if (std::exchange(tabVisible_, value) != value && pageControl_) pageControl_->PagesChanged();
}

bool TTabSheet::ShowAsPage() {
  if (pageControl_) pageControl_->ChooseTab(GetTabIndex());
  return true;
}

void TTabSheet::Dispatch(TWndMessage& message) {
  // The letters and keys of a page that lies behind mean nothing.
  if ((message.Msg == CM_DIALOG_CHAR || message.Msg == CM_DIALOG_KEY) && !GetVisible()) return;
  TWinControl::Dispatch(message);
  if (message.Msg == CM_TEXT_CHANGED && pageControl_) pageControl_->PagesChanged();
}

// ---- The pages

TPageControl::TPageControl(TComponent* owner) : TTabControl(owner) { StyleFlags = csOpaque | csDoubleClicks; }

TPageControl::~TPageControl() {
  for (TTabSheet* page : pages_) page->pageControl_ = nullptr;
}

TTabSheet* TPageControl::AddPage(std::string_view caption) {
  auto* page = new TTabSheet(GetOwner());
  page->SetCaption(caption);
  page->SetPageControl(this);
  return page;
}

TTabSheet* TPageControl::PageOfTab(int index) const {
  return index >= 0 && index < Tabs.Count() ? reinterpret_cast<TTabSheet*>(Tabs.GetObject(index)) : nullptr;
}

// When the active page has lost its tab, the one that takes its place comes to the front.
void TPageControl::PagesChanged() {
  // The place is read first because Tabs.Clear resets it to -1. With three tabs and the last one
  // active, losing it gives min(2, 1) = 1, the new last tab; with no tabs left the index is -1 and
  // no page is active.
  const int place = std::max(0, GetTabIndex());
  Tabs.Clear();
  for (TTabSheet* page : pages_) {
    if (page->tabVisible_) Tabs.AddObjectW(page->GetTextW(), reinterpret_cast<intptr_t>(page));
  }
  const bool stays = pages_.Contains(activePage_) && activePage_->tabVisible_;
  SetActivePage(stays ? activePage_ : PageOfTab(std::min(place, Tabs.Count() - 1)));
}

void TPageControl::SetActivePage(TTabSheet* page) {
  // A page of another control is ignored. A page whose tab is hidden can be shown this way, with
  // no tab marked, until the next PagesChanged replaces it.
  if (page && page->pageControl_ != this) return;
  ChangeActivePage(page);
  SetTabIndex(page ? page->GetTabIndex() : -1);
}

void TPageControl::SetActivePageIndex(int index) {
  if (index >= 0 && index < pages_.Count()) SetActivePage(pages_[index]);
}

void TPageControl::ChangeActivePage(TTabSheet* page) {
  if (page == activePage_) return;
  TTabSheet* before = std::exchange(activePage_, page);
  if (page) {
    page->BringToFront();
    page->Show();
  }
  if (!before) return;
  TForm* form = ParentFormOf(this);
  // The focus must leave the old page before that is hidden. It goes to the first control in the
  // new page's tab order, or to the page control when there is none.
  if (form && before->ContainsControl(form->GetActiveControl())) {
    TWinControl* first = page ? page->NextInTabOrder(nullptr, true, true, false, false) : nullptr;
    form->SetActiveControl(first ? first : this);
  }
  before->Hide();
}

void TPageControl::Change() {
  SetActivePage(PageOfTab(GetTabIndex()));
  TTabControl::Change();
}

void TPageControl::Dispatch(TWndMessage& message) {
  if (message.Msg == CM_CHILD_KEY || message.Msg == CM_DIALOG_KEY) {
    const WORD key = message.Key();
    if (IsKeyDown(VK_CONTROL) && (key == VK_TAB || key == VK_PRIOR || key == VK_NEXT) && CanTakeFocus()) {
      const bool back = key == VK_TAB ? IsKeyDown(VK_SHIFT) : key == VK_PRIOR;
      message.Result = 1;
      // Going back adds count - 1 instead of subtracting 1, which keeps the sum from falling below
      // 0: from tab 0 of 3, (0 + 2) % 3 = 2, the last. With no tabs the key is still taken.
      if (const int count = Tabs.Count()) ChooseTab((std::max(0, GetTabIndex()) + (back ? count - 1 : 1)) % count);
      return;
    }
  }
  TTabControl::Dispatch(message);
}
