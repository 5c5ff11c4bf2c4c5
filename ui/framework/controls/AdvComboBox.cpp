/*
 * Makes the arrow keys open a closed combo box, reports when its list closes, and hangs a preview
 * window beside the list. Opening the list makes the preview hook the application's idle handler;
 * on idle passes it compares the current choice with the last one shown and creates or repaints
 * itself. Closing the list puts the former idle handler back and releases the window.
 */
#include "ui/framework/controls/AdvComboBox.h"

#include "foundation/core/Published.h"
#include "foundation/sounds/SoundEvents.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"

namespace {}

const TClassInfo& TAdvComboBox::Published() {
  static const TClassInfo info = Describe<This>("TAdvComboBox", TComboBox::Published(), {});
  return info;
}

void TAdvComboBox::DropDown() {
  InterfaceHost().PlayEventSound(esBarList);
  TComboBox::DropDown();
}

void TAdvComboBox::KeyDown(WORD& key, TShiftState shift) {
  if ((key != VK_UP && key != VK_DOWN) || GetDroppedDown()) return TComboBox::KeyDown(key, shift);
  key = 0;
  SetDroppedDown(true);
}

void TAdvComboBox::Dispatch(TWndMessage& message) {
  if (message.Msg == CN_COMMAND) {
    // Closing is a notification of its own, CBN_CLOSEUP, so OnCloseUp still fires after a
    // cancelled choice.
    if (HIWORD(message.WParam) == CBN_SELENDCANCEL) return;
    TControlWatch watch(this);
    if (HIWORD(message.WParam) == CBN_CLOSEUP) Fire(OnCloseUp, this);
    if (watch.Gone()) return;
  }
  TComboBox::Dispatch(message);
}

// ---- The preview

TComboBoxHint::TComboBoxHint(TAdvComboBox* combo, int width, int height, TNotifyEvent onPaintItem)
    : THintWindow(combo), Combo(combo), OnPaintItem(std::move(onPaintItem)), HintWidth(width), HintHeight(height) {
  SetColor(SystemColor(COLOR_INFOBK));
  combo->OnDropDown = [this](TComponent*) { ShowHint(); };
  combo->OnCloseUp = [this](TComponent*) { HideHint(); };
}

// The idle handler captures this, so it must be taken off App before the object goes.
TComboBoxHint::~TComboBoxHint() { HideHint(); }

void TComboBoxHint::ShowHint() {
  if (std::exchange(shown_, true)) return;
  // With no choice remembered, the first idle pass counts as a change and creates the window.
  shownChoice_.reset();
  idleBefore_ = std::exchange(App->OnIdle, [this] {
    const auto before = idleBefore_;  // what it does may close the list
    FollowList();
    Fire(before);
  });
}

void TComboBoxHint::HideHint() {
  if (!std::exchange(shown_, false)) return;
  App->OnIdle = std::move(idleBefore_);
  ReleaseHandle();
}

// The hint stands to the right of the list, or to its left where the screen ends.
void TComboBoxHint::FollowList() {
  const std::pair chosen(Combo->GetItemIndex(), Combo->GetTextW());
  if (std::exchange(shownChoice_, chosen) == chosen) return;
  // The place is worked out once per opening: a new choice just repaints the existing window, and
  // HideHint releases the handle so that the next opening measures again.
  if (HandleAllocated()) return Repaint();
  COMBOBOXINFO parts;
  Combo->Perform(CB_GETCOMBOBOXINFO, 0, &parts);
  RECT list;
  GetWindowRect(parts.hwndList, &list);
  // With the screen ending at 1920, a list at 1600..1800 and a hint 200 wide, 2000 is too far, so
  // the hint starts at 1400.
  const int left = list.right + HintWidth > GetScreenRect().right ? list.left - HintWidth : list.right;
  ActivateHint({left, list.top, left + HintWidth, list.top + HintHeight}, {});
}

void TComboBoxHint::Paint() {
  THintWindow::Paint();
  Fire(OnPaintItem, this);
  // The border comes last, over anything the handler drew up to the edge.
  FillRoundRect(Canvas.GetHandle(), GetClientRect(), 0, CLR_NONE, Look().Border);
}
