// Finds what a user sees in the dialog in front.
#pragma once

#include <thread>

#include "foundation/text/Encoding.h"
#include "tests/shell/ShellTest.h"
#include "ui/framework/controls/Buttons.h"

template <class TKind>
std::vector<TKind*> ShownControls() {
  std::vector<TKind*> found;
  for (TComponent* component : App->Forms[0]->GetOwned()) {
    auto* control = dynamic_cast<TKind*>(component);
    if (control && control->HandleAllocated() && IsWindowVisible(control->GetHandle())) found.push_back(control);
  }
  return found;
}

inline std::string ShownTexts() {
  std::string texts;
  for (TWinControl* control : ShownControls<TWinControl>()) texts += control->GetCaption() + "|";
  return texts;
}

inline void ClickOn(TestDriver& user, std::string_view caption) {
  for (TButtonControl* button : ShownControls<TButtonControl>()) {
    if (button->GetCaption() == caption) return user.Click(button->GetHandle());
  }
  ADD_FAILURE() << caption << " isn't among " << ShownTexts();
}

// Clicks a dialog's default button whenever it can be clicked, and notes the texts that were shown then.
inline auto PressOnUntilDone(
    std::string& shown, const auto& run, const std::function<void()>& before = [] {}) {
  const auto outer = std::exchange(App->OnIdle, [&] {
    for (TButton* button : ShownControls<TButton>()) {
      if (!button->GetDefault() || !button->GetEnabled()) continue;
      TestDriver::BeforeEachStep();
      before();
      shown += ShownTexts();
      button->Click();
    }
    std::this_thread::yield();
    PostMessage(App->Handle, WM_NULL, 0, 0);  // it may be waiting for a thread
  });
  const auto result = run();
  App->OnIdle = outer;
  return result;
}
