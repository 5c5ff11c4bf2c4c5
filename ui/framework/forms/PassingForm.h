// A small window that shows for a moment and never takes the focus. Made with new: it frees itself at the next key, at
// a click beside it, and when the user goes to another program.
#pragma once

#include <optional>

#include "ui/framework/forms/PopupForms.h"

class TPassingForm : public TShadowedForm {
 public:
  TPassingForm(TComponent* owner, bool eatsKeys);  // otherwise only Escape is lost for the window that has the focus
  ~TPassingForm() override;

  void ShowAt(RECT bounds);  // or as near as the screen allows
  void Dismiss();

 protected:
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Watch(MSG& message, bool& handled);
  void StopWatching();

  const bool eatsKeys_;
  std::optional<std::function<void(MSG&, bool&)>> outerWatcher_;  // while it is shown
};
