// Texts beside other controls. The underlined letter of a label leads to the control that it names, and
// the label of a field is grey while the field is.
#pragma once

#include "ui/framework/core/WinControl.h"

enum TAlignment : uint8_t { taLeftJustify, taRightJustify, taCenter };

class TLabel : public TWinControl {
  PUBLISHED(TLabel)

 public:
  explicit TLabel(TComponent* owner = nullptr);

  void SetAlignment(TAlignment value);
  void SetAutoSize(bool value);  // as large as its text; otherwise the text is wrapped
  TWinControl* GetFocusControl() const { return focusControl_; }
  void SetFocusControl(TWinControl* control);

  void EndLoading() override;
  void SetFollower(TWinControl* next) override {
    if (!focusControl_) SetFocusControl(next);
  }

 protected:
  void AdjustSize();
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;
  void Notification(TComponent* component, TComponentOperation operation) override;
  bool plain_ = false;  // "&" is shown as it stands

 private:
  void FollowField();
  TAlignment alignment_ = taLeftJustify;
  bool autoSize_ = true;
  TWinControl* focusControl_ = nullptr;
};

class TNonDlgLabel : public TLabel {
  PUBLISHED(TNonDlgLabel)

 public:
  explicit TNonDlgLabel(TComponent* owner = nullptr) : TLabel(owner) { plain_ = true; }
};

// The size of a caption as DrawTextW would draw it with these DT_ flags; width is where DT_WORDBREAK wraps.
SIZE MeasureCaption(const TFont& font, std::u16string_view caption, UINT format = DT_LEFT, int width = 0);
