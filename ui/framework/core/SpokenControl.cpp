/*
 * Collects the visible spoken children of a window. Place and state are filled in before
 * DescribeTo adds the rest, and those left without a name are dropped. A window that belongs to no
 * control gives an empty list.
 */
#include "ui/framework/core/SpokenControl.h"

#include "ui/framework/core/WinControl.h"

std::vector<SpokenButton> FindSpokenButtons(HWND window) {
  std::vector<SpokenButton> buttons;
  const TWinControl* parent = FindControl(window);
  for (int i = 0; parent && i < parent->GetControlCount(); ++i) {
    TControl* control = parent->GetControl(i);
    auto* spoken = dynamic_cast<TSpokenControl*>(control);
    if (!spoken || !control->GetVisible()) continue;
    SpokenButton button{.Area = control->GetBoundsRect(), .Enabled = control->GetEnabled()};
    spoken->DescribeTo(button);
    if (!button.Name.empty()) buttons.push_back(std::move(button));
  }
  return buttons;
}
