/*
 * Gives the pages of the board their common behaviour, and keeps the tables that say how each
 * pane's page is made, which commands its bar has and whether it exists yet. RegisterPage has to
 * come before EnsurePage for the same pane, since EnsurePage calls the registered factory, once,
 * and hands out the same page from then on. The page holds the focus for buttons without windows:
 * Dispatch passes its keys to TakesKey, which presses chosen_ or moves it with NextButton and
 * ChooseButton. ShowChosen then makes the choice visible and speaks it.
 */
#include "ui/board/BoardPage.h"

#include "commands/Commands.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/CommandMenus.h"
#include "commands/menus/MenuLists.h"
#include "commands/toolbars/CommandBar.h"
#include "foundation/core/Host.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/WindowCommandIds.h"
#include "ui/board/ControlBoard.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

std::array<TPageFactory, PaneCount> factories;
std::array<std::vector<int>, PaneCount> bars;
// Doesn't own the pages: their destructor takes them out.
std::array<TBoardPage*, PaneCount> pages;

// Reaches the children that exist at the time of the call, so EnsurePage runs it after the page's
// constructor.
void SetPageKeyForwarding(TWinControl& control) {
  control.HotKeysEnabled = true;
  for (TWinControl* child : control.WindowChildren) SetPageKeyForwarding(*child);
}

// Keys of files, searches and windows are the program's. A box that is typed in keeps all other keys for itself.
bool IsKeyOfProgram(WORD key) {
  // F4 is left to the box, where it opens the list.
  if (key >= VK_F1 && key < VK_F1 + 12) return key != VK_F4;
  const bool shift = IsKeyDown(VK_SHIFT), alt = IsKeyDown(VK_MENU), ctrl = IsKeyDown(VK_CONTROL);
  if (!alt && !ctrl) return false;  // it types, also with AltGr, which is neither
  // The ranges below rest on the numeric order of the command ids, so where a new id is inserted
  // decides whether its keys work from within a box.
  const int command = GetHotKeyManager().FindCommand(MakeKeyWord(shift * ssShift | alt * ssAlt | ctrl * ssCtrl, key));
  return (command >= cmNew && command < cmInsertParagraph) || (command >= cmFind && command <= cmReplaceAll) ||
         command >= cmCascade;
}

}  // namespace

TBoardPage::TBoardPage(TComponent* owner) : TCustomControl(owner), scaledFor_(Look().PixelsPerInch) {
  StyleFlags |= csAcceptsControls;
  SetParentColor(false);
  SetColor(SystemColor(COLOR_WINDOW));
  SetVisible(false);
}

// FindPage gives null again afterwards, and EnsurePage makes a new page.
TBoardPage::~TBoardPage() { std::ranges::replace(pages, this, nullptr); }

void TBoardPage::FollowScale() {
  const int now = Look().PixelsPerInch, before = std::exchange(scaledFor_, now);
  if (now != before) ScaleChildren(now, before);
}

int TBoardPage::GetLeastHeight() const { return LookPixels(120); }

void TBoardPage::RequestSteps() {
  // The empty message only ends a wait. It is posted when WantsSteps goes from false to true, so
  // repeated requests don't fill the queue.
  if (!std::exchange(WantsSteps, true)) PostMessage(App->Handle, WM_NULL, 0, 0);  // the loop may be about to wait
}

void TBoardPage::Paint() {
  const int margin = LookPixels(4);
  for (const int y : Rules) Canvas.FillRectWithColor(Look().Divider, {margin, y, GetWidth() - margin, y + Look().Line});
}

// --- Its buttons, by key

TControlBoard* TBoardPage::GetBoard() const { return dynamic_cast<TControlBoard*>(GetParent()); }

std::vector<TControl*> TBoardPage::GetButtons() const {
  std::vector<TControl*> buttons;
  for (TControl* control : PlainChildren) {
    if (control->GetVisible() && dynamic_cast<TSpeedButton*>(control)) buttons.push_back(control);
  }
  std::ranges::sort(buttons, [](const TControl* a, const TControl* b) {
    // Buttons whose heights overlap count as one line and go from left to right: one from 4 to 24
    // and one from 6 to 30 share a line, while one that starts at 30 comes after both.
    const bool above = a->GetTop() + a->GetHeight() <= b->GetTop(), below = b->GetTop() + b->GetHeight() <= a->GetTop();
    return above || (!below && a->GetLeft() < b->GetLeft());
  });
  if (const TControlBoard* board = GetBoard())
    std::ranges::copy(board->PageCommandBar->PlainChildren, std::back_inserter(buttons));
  return buttons;
}

TControl* TBoardPage::NextButton(const TControl* current, bool forward) const {
  std::vector<TControl*> buttons = GetButtons();
  if (!forward) std::ranges::reverse(buttons);
  const auto place = std::ranges::find(buttons, current);
  // A current button that is null or no longer in the list starts the search at the first one, or
  // at the last when going backward. It doesn't wrap round: past the end the answer is null.
  const auto next = std::find_if(place == buttons.end() ? buttons.begin() : place + 1, buttons.end(),
                                 [](const TControl* button) { return button->GetEnabled(); });
  return next == buttons.end() ? nullptr : *next;
}

void TBoardPage::FollowButtons() { SetTabStop(NextButton(nullptr, true)); }

// Its picture alone doesn't say what it is for, and no mouse rests on it.
void TBoardPage::ShowChosen(bool focused) {
  if (!chosen_) return;
  // The cast throws for other classes, so whatever gets chosen has to be a TSpokenControl.
  auto& button = dynamic_cast<TSpokenControl&>(*chosen_);
  button.SetFocused(focused);
  SpokenButton spoken;
  button.DescribeTo(spoken);
  if (focused) SetSpokenName(GetHandle(), spoken.Name);
  DocFormHost().ShowStatusText(focused ? WideToUtf8(spoken.Name) : "");
}

void TBoardPage::ChooseButton(TControl* button) {
  ShowChosen(false);
  chosen_ = button;
  if (!chosen_) return;
  // Lets Notification clear chosen_ when the button goes; otherwise the next ShowChosen would
  // reach for a button that is gone.
  WatchRemoval(chosen_);
  ShowChosen(true);
  if (TControlBoard* board = GetBoard()) board->ScrollTo(*chosen_);
}

// The bar makes its buttons anew for another page.
void TBoardPage::Notification(TComponent* component, TComponentOperation operation) {
  if (operation == opRemoved && component == chosen_) chosen_ = nullptr;
  TCustomControl::Notification(component, operation);
}

// Behind the last button, and before the first, Tab leads elsewhere.
bool TBoardPage::TakesKey(WORD key) {
  if (IsKeyDown(VK_CONTROL) || IsKeyDown(VK_MENU)) return false;
  if (key == VK_RETURN || key == VK_SPACE) {
    if (chosen_ && chosen_->GetEnabled()) chosen_->Click();
    // Taken even when the button is disabled or there is none.
    return true;
  }
  const bool tab = key == VK_TAB;
  if (!tab && (key < VK_LEFT || key > VK_DOWN)) return false;
  TControl* next = NextButton(chosen_, tab ? !IsKeyDown(VK_SHIFT) : key == VK_RIGHT || key == VK_DOWN);
  if (next) ChooseButton(next);
  // At either end an arrow key is swallowed and the choice stays, while Tab is refused, so that
  // the focus can move on.
  return next || !tab;
}

void TBoardPage::Dispatch(TWndMessage& message) {
  auto* box = message.Msg == CM_CHILD_KEY ? dynamic_cast<TComboBox*>(message.Object<TControl>()) : nullptr;
  if (box) box->HotKeysEnabled = IsKeyOfProgram(message.Key());
  if (message.Msg == CM_CHILD_KEY && message.Key() == VK_ESCAPE && !GetCapture()) {
    // With its list open the box keeps Escape, and the focus stays where it is. Otherwise the key
    // counts as handled and leads back to the document.
    message.Result = !box || !box->GetDroppedDown();
    if (message.Result) FocusDocument();
    return;
  }
  if (message.Msg == CM_CHILD_KEY && message.Object<TControl>() == this && TakesKey(message.Key())) {
    message.Result = 1;
    return;
  }
  TCustomControl::Dispatch(message);
  if (message.Msg == WM_SETFOCUS) {
    // Without Tab, as when the window becomes active again, the last choice is kept if its button
    // is still there. Tab enters at the first button that can be pressed, Shift+Tab at the last.
    const bool returns = !IsKeyDown(VK_TAB) && std::ranges::count(GetButtons(), chosen_);
    ChooseButton(returns ? chosen_ : NextButton(nullptr, !IsKeyDown(VK_SHIFT)));
  }
  if (message.Msg == WM_KILLFOCUS) ShowChosen(false);
  if (message.Msg == WM_SIZE) LayoutControls(GetWidth(), GetHeight());
  if (message.Msg == CM_SYS_COLOR_CHANGE) {
    ApplyColorMode();
    Host().RequestUIUpdate();
  }
}

void RegisterPage(TPane pane, TPageFactory create, std::vector<int> commands) {
  factories[pane] = create;
  bars[pane] = std::move(commands);
}

bool HasPage(TPane pane) { return factories[pane]; }
const std::vector<int>& CommandsOfPage(TPane pane) { return bars[pane]; }
TBoardPage* FindPage(TPane pane) { return pages[pane]; }

TBoardPage& EnsurePage(TPane pane, TComponent* owner) {
  if (!pages[pane]) {
    pages[pane] = factories[pane](owner);
    SetPageKeyForwarding(*pages[pane]);
  }
  return *pages[pane];
}

void ShowPaneOnItsBoard(TPane pane) {
  if (!ViewOptions.ControlBoardShown) ExecuteCommand(cmControlBoard);
  // A pane without a board has to get one first, because the next line uses its board as an index.
  if (BoardOfPane(pane) == NoBoard) TogglePane(pane, 0);
  ViewOptions.CurrentPanes[BoardOfPane(pane)] = pane;
  CommandHost.UpdateUINow();
}

void FocusDocument() {
  const TDoc* doc = CommandHost.ActiveDocument();
  if (auto* form = dynamic_cast<TDocForm*>(doc ? doc->Window : nullptr)) ::SetFocus(form->GetHandle());
}

bool WantsHoverPreviews() { return ViewOptions.Flags & voHoverPreviews && App->Active && !GetCapture(); }

COLORREF BoardStripeColor() { return MixColors(Look().Field, Look().Text, Look().Dark ? 14 : 8); }

TPopupMenu* NewCommandMenu(TComponent* owner, std::string_view name) {
  auto* menu = new TPopupMenu(owner);
  LoadMenuResource(*menu, name);
  PrepareMenu(*menu);
  menu->OnPopup = [menu](TComponent*) {
    // The lists come first, so that UpdateMenu also reaches the items they have just added.
    RebuildMenuLists(*menu->GetItems());
    UpdateMenu(*menu);
  };
  return menu;
}
