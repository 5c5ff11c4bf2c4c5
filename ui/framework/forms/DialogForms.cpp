#include "ui/framework/forms/DialogForms.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Look.h"
#include "ui/framework/Host.h"

const TClassInfo& TFormEx::Published() {
  static const TClassInfo info = Describe<This>("TFormEx", TForm::Published(), {});
  return info;
}
const TClassInfo& TDlgButtons::Published() {
  static const TClassInfo info = Describe<This>("TDlgButtons", TComponent::Published(), {});
  return info;
}
const TClassInfo& TStdDlgForm::Published() {
  static const TClassInfo info = Describe<This>("TStdDlgForm", TFormEx::Published(), {});
  return info;
}

TFormEx::TFormEx(TComponent* owner) : TForm(owner) {
  SetVisible(false);
  SetColor(SystemColor(COLOR_BTNFACE));
  // Closing by Escape or the title bar is a click on "Annuler": the dialog's own handling runs, and may refuse.
  OnCloseQuery = [this](TComponent*, bool& canClose) {
    if (!std::exchange(validated_, false) && ModalResult == mrOk) canClose = ValidateFields();
    if (ModalResult != mrCancel) return;
    for (TComponent* component : GetOwned()) {
      auto* row = dynamic_cast<TDlgButtons*>(component);
      if (!row || !row->Row[dbCancel] || row->LastClicked == dbCancel) continue;
      row->Row[dbCancel]->Click();
      canClose = ModalResult != mrNone;
      return;
    }
  };
}

bool TFormEx::ValidateFields() {
  for (TComponent* component : GetOwned()) {
    auto* field = dynamic_cast<TValEdit*>(component);
    if (field && field->GetEnabled() && !field->ValidateOrUndefined()) return false;
  }
  return true;
}

void TFormEx::Dispatch(TWndMessage& message) {
  if (message.Msg != WM_HELP) return TForm::Dispatch(message);
  if (HelpContext) InterfaceHost().ShowHelpTopic(HelpContext);
  message.Result = 1;
}

// ---- The row of buttons

TDlgButtons::TDlgButtons(TForm* form)
    : TComponent(form),
      ButtonWidth(ScaleDialogUnit(80)),
      ButtonHeight(ScaleDialogUnit(25)),
      RightMargin(LookPixels(14)),
      BottomMargin(LookPixels(14)),
      Gap(ScaleDialogUnit(6)),
      form_(*form) {}

void TDlgButtons::CreateButtons() {
  constexpr std::array<const char*, DlgButtonCount> captions{"OK", "Appliquer", "Annuler"};
  int count = 0, placed = 0;
  for (int i = 0; i < DlgButtonCount; ++i) count += Buttons >> i & 1;
  for (int i = 0; i < DlgButtonCount; ++i) {
    const auto kind = static_cast<TDlgButtonKind>(i);
    TDlgButton*& button = Row[kind];
    if (!(Buttons >> i & 1)) {
      delete std::exchange(button, nullptr);
      continue;
    }
    if (!button) {
      button = new TDlgButton(&form_, kind);
      button->SetCaption(kind == dbOk ? OkCaption : captions[kind]);
      button->ModalResult = kind == dbCancel ? mrCancel : mrOk;
      button->SetDefault(kind == dbOk);
      button->Cancel = kind == dbCancel;
      button->OnClick = [this, kind](TComponent* sender) {
        LastClicked = kind;
        TControlWatch watch(&form_);
        Fire(OnClick, sender, int{kind});
        if (!watch.Gone() && kind == dbCancel && !form_.ModalResult) LastClicked = -1;  // refused: ask again next time
      };
      button->SetParent(&form_);
    }
    const int behind = count - placed++;
    button->SetBounds(form_.GetClientWidth() - RightMargin - behind * ButtonWidth - (behind - 1) * Gap,
                      form_.GetClientHeight() - BottomMargin - ButtonHeight, ButtonWidth, ButtonHeight);
  }
}

// ---- Dialogs

TStdDlgForm::TStdDlgForm(TComponent* owner) : TFormEx(owner), DlgButtons(new TDlgButtons(this)) {
  DlgButtons->OnClick = [this](TComponent* sender, int button) {
    // What the dialog does on "OK" and "Appliquer" it does with fields that are right.
    const bool valid = button == dbCancel || ValidateFields();
    if (valid) {
      DlgButtonClick(sender, button);
    } else {
      ModalResult = mrNone;
    }
    validated_ = ModalResult == mrOk;
  };
}

void TStdDlgForm::DlgButtonClick(TComponent* sender, int button) {
  if (!dynamic_cast<TDlgButton*>(sender)) ModalResult = mrOk;
}

TLabel* TStdDlgForm::Label(std::string_view text) {
  auto* label = new TLabel(this);
  label->SetCaption(text);
  return label;
}

TLayout TStdDlgForm::InGroup(std::string_view title, TLayout inside) {
  auto* group = new TGroupBox(this);
  group->SetCaption(title);
  return TLayout(group, std::move(inside));
}

static int GetRoomBelow(const TDlgButtons& row) {
  return row.BottomMargin + (row.Buttons ? LookPixels(16) + row.ButtonHeight : 0);
}

void TStdDlgForm::Arrange(TLayout layout) {
  layout.SetParent(this);
  const SIZE size = layout.Measure();
  const int margin = DlgButtons->RightMargin;
  int buttons = 0;
  for (int i = 0; i < DlgButtonCount; ++i) buttons += DlgButtons->Buttons >> i & 1;
  const int row = buttons * (DlgButtons->ButtonWidth + DlgButtons->Gap) - DlgButtons->Gap;
  SetClientSize(std::max(static_cast<int>(size.cx), row) + 2 * margin, margin + size.cy + GetRoomBelow(*DlgButtons));
  layout_ = std::make_unique<TLayout>(std::move(layout));
  smallest_ = {GetWidth(), GetHeight()};
  PlaceAll();
}

void TStdDlgForm::PlaceAll() {
  if (!layout_) return;
  const int margin = DlgButtons->RightMargin;
  layout_->Place({margin, margin, GetClientWidth() - margin, GetClientHeight() - GetRoomBelow(*DlgButtons)});
  DlgButtons->CreateButtons();
}

void TStdDlgForm::Dispatch(TWndMessage& message) {
  TFormEx::Dispatch(message);
  if (message.Msg == WM_SIZE && !IsDestroying()) PlaceAll();
  if (message.Msg == WM_GETMINMAXINFO && layout_) message.Object<MINMAXINFO>()->ptMinTrackSize = smallest_;
}
