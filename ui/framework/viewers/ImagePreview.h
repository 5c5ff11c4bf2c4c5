// Modal windows that show a preview larger than a dialog or a pane can. Escape closes them.
#pragma once

#include "ui/framework/forms/Forms.h"
#include "ui/framework/viewers/PreviewView.h"

// Sizeable: in a window of the picture's own size, in which it grows and shrinks. Otherwise over the whole screen, with
// scroll bars where it is larger. A click closes either. The path gives the window its icon, and may be empty.
void ShowImagePreview(TGraphic& picture, std::u16string_view path, bool sizeable);

class TZoomForm : public TForm {
 public:
  explicit TZoomForm(bool sizeable);
  TPreviewView* const View;

 protected:
  void Dispatch(TWndMessage& message) override;
};
