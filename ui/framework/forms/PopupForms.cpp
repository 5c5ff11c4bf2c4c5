/*
 * Builds small windows on TForm that differ in how they end. The popup releases itself when it
 * loses activation, while the floating form only hides and so keeps its place and contents for the
 * next showing.
 */
#include "ui/framework/forms/PopupForms.h"

#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"

TShadowedForm::TShadowedForm(TComponent* owner) : TForm(owner) { SetBorderStyle(bsBorderless); }

void TShadowedForm::CreateParams(TCreateParams& params) {
  TForm::CreateParams(params);
  params.Style |= WS_BORDER;
  params.ClassStyle |= CS_DROPSHADOW | CS_SAVEBITS;
}

TPopupStayOnTopForm::TPopupStayOnTopForm(TComponent* owner) : TShadowedForm(owner) { SetFormStyle(fsStayOnTop); }

void TPopupStayOnTopForm::Dispatch(TWndMessage& message) {
  // Release only posts a message, so the form still exists for the base class below.
  if (message.Msg == WM_CANCELMODE || (message.Msg == WM_ACTIVATE && LOWORD(message.WParam) == WA_INACTIVE)) Release();
  TShadowedForm::Dispatch(message);
}

TFloatingNonModalForm::TFloatingNonModalForm(std::string_view title) : TStdDlgForm(App->MainForm) {
  SetCaption(title);
  SetBorderIcons(biSystemMenu);
  DlgButtons->Buttons = 1 << dbCancel;
}

void TFloatingNonModalForm::ShowPlaced(TWinControl& focus) {
  // Only the first showing places the form; later it appears where it was left.
  if (!std::exchange(placed_, true)) {
    DlgButtons->Row[dbCancel]->SetCaption("Fermer");
    // In the upper right corner of the documents, clear of the bars round them.
    RECT area = GetWorkArea();
    if (TForm* main = App->MainForm; main && main->HandleAllocated())
      GetWindowRect(main->ClientHandle ? main->ClientHandle : main->ExistingHandle(), &area);
    InflateRect(&area, -LookPixels(24), -LookPixels(32));
    // If area ends at 1876 after the inset and the form is 300 wide, it starts at 1576.
    RECT bounds{area.right - GetWidth(), area.top, area.right, area.top + GetHeight()};
    MoveInto(bounds, GetDialogArea());
    SetBoundsRect(bounds);
  }
  Show();
  focus.SetFocus();
}

void TFloatingNonModalForm::DlgButtonClick(TComponent*, int button) {
  if (button != dbCancel) return;
  Hide();
  if (App->MainForm) App->MainForm->SetFocus();
}
