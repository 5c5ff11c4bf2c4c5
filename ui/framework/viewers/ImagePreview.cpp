/*
 * Shows one picture in a modal window, fitted and resizable or at its own size over the work area.
 * ShowImagePreview chooses the form and lends it the picture, then waits until a click or Escape
 * sets the modal result; the resizable form keeps the zoom in its title up to date.
 */
#include "ui/framework/viewers/ImagePreview.h"

#include "platform/FileIcons.h"
#include "platform/Look.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"

namespace {

constexpr int MinWidth = 120, ScreenMargin = 80;  // at 96 pixels per inch

// The form's title tells how large the picture is shown.
class TImagePreviewForm : public TZoomForm {
 public:
  explicit TImagePreviewForm(const std::shared_ptr<TGraphic>& picture) : TZoomForm(true), width_(picture->GetWidth()) {
    const RECT area = GetWorkArea();
    const SIZE room{area.right - area.left - LookPixels(ScreenMargin),
                    area.bottom - area.top - LookPixels(ScreenMargin)};
    const int width = std::max(width_, LookPixels(MinWidth));
    // A narrow picture starts enlarged: 40 by 20 with a least width of 120 asks for 120 by 60.
    const SIZE size = FitSize({width, std::max(1, MulDiv(picture->GetHeight(), width, width_))}, room);
    SetClientSize(std::max(size.cx, LookPixels(MinWidth)), size.cy);
    if (size.cx < width_) SetWindowState(wsMaximized);
    View->ShowFitted(picture, true);
    ShowZoom();
  }

 protected:
  void Dispatch(TWndMessage& message) override {
    TZoomForm::Dispatch(message);
    if (message.Msg == WM_SIZE || message.Msg == CM_SHOWING_CHANGED) ShowZoom();
  }

 private:
  // In 64 bits, as the width is multiplied first: 300 pixels shown of 1200 give 25%.
  void ShowZoom() { SetCaption("Zoom " + std::to_string(int64_t{View->GetContentSize().cx} * 100 / width_) + "%"); }
  const int width_;
};

}  // namespace

TZoomForm::TZoomForm(bool sizeable) : View(CreateControl<TPreviewView>(this)) {
  SetCaption("Zoom");
  SetAutoScroll(false);
  SetBorderStyle(sizeable ? bsSizeable : bsBorderless);
  SetBorderIcons(biSystemMenu | biMaximize);
  if (!sizeable) {
    KeepPosition = true;
    SetBoundsRect(GetWorkArea());
  }
  View->SetAlign(alClient);
  View->SetTabStop(true);
  SetActiveControl(View);
}

void TZoomForm::Dispatch(TWndMessage& message) {
  if (message.Msg != CM_DIALOG_KEY || message.Key() != VK_ESCAPE) return TForm::Dispatch(message);
  message.Result = ModalResult = mrCancel;
}

void ShowImagePreview(TGraphic& picture, std::u16string_view path, bool sizeable) {
  // The resizable form divides by the width, so it must not be 0.
  if (picture.GetWidth() <= 0 || picture.GetHeight() <= 0) return;
  // Frees nothing: the picture stays the caller's, and the form is gone when this function
  // returns.
  const std::shared_ptr<TGraphic> borrowed(&picture, [](TGraphic*) {});
  const auto form = sizeable ? std::make_unique<TImagePreviewForm>(borrowed) : std::make_unique<TZoomForm>(false);
  if (!sizeable) form->View->ShowScrolling(borrowed, Look().Window);
  if (!path.empty()) form->FormIcon = CreateIconFrom(LoadFileTypeIcon(path, LookPixels(32)));
  form->View->OnClick = [&](TComponent*) { form->ModalResult = mrCancel; };
  form->ShowModal();
}
