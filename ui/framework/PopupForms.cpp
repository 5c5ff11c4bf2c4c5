/*
 * Makes borderless popup windows with a drop shadow, a stay-on-top kind that releases itself when
 * it loses activation, and a floating form that picks its own first position. Placement works in
 * screen pixels: it insets the area of the main form, chooses a spot by Place and lets MoveInto
 * pull the result back onto the monitor.
 */
#include "ui/framework/PopupForms.h"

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
  // The base class still handles the message afterwards, so Release must leave the object alive
  // until Dispatch returns.
  if (message.Msg == WM_CANCELMODE || (message.Msg == WM_ACTIVATE && LOWORD(message.WParam) == WA_INACTIVE)) Release();
  TShadowedForm::Dispatch(message);
}

void TFloatingNonModalForm::ShowPlaced(bool show) {
  if (GetVisible()) return;
  // The flag is set even when show is false; later calls leave the bounds as they are by then.
  if (!std::exchange(placed_, true)) {
    // Over the documents, clear of the bars round them.
    RECT area = GetWorkArea();
    if (TForm* main = App->MainForm; main && main->HandleAllocated())
      GetWindowRect(main->ClientHandle ? main->ClientHandle : main->ExistingHandle(), &area);
    InflateRect(&area, -LookPixels(32), -LookPixels(32));
    const POINT spare{area.right - area.left - GetWidth(), area.bottom - area.top - GetHeight()};
    // Place indexes this table, so it must be 0 to 2. With 800 by 700 to spare: 0 is top right
    // (800, 0), 1 bottom right (800, 700), 2 the middle (400, 350).
    const POINT offsets[] = {{spare.x, 0}, spare, {spare.x / 2, spare.y / 2}};
    RECT bounds{0, 0, GetWidth(), GetHeight()};
    OffsetRect(&bounds, area.left + offsets[Place].x, area.top + offsets[Place].y);
    MoveInto(bounds, GetWorkArea());
    SetBoundsRect(bounds);
  }
  if (show) Show();
}
