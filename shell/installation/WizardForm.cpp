/*
 * Puts a painted strip of pictures beside a body that holds one page at a time. A derived class
 * hands each page's controls to ShowPage, whose first call also lays out the window, and answers
 * the buttons through Proceed and MayCancel.
 */
#include "shell/installation/WizardForm.h"

#include "platform/Look.h"
#include "platform/Resources.h"

TWizardForm::TWizardForm(std::string_view title, std::string_view proceed, std::vector<TPictureName> pictures)
    : TQuestionForm(title), pictures_(std::move(pictures)) {
  DlgButtons->OkCaption = proceed;
  DlgButtons->ButtonWidth = ScaleDialogUnit(110);
  side_->OnPaint = [this](TComponent*) { PaintPictures(); };
  body_->SetBevelOuter(bvNone);
}

void TWizardForm::ShowPage(std::vector<TLayout> column) {
  TPanel* const before = std::exchange(page_, new TPanel(this));
  page_->SetBevelOuter(bvNone);
  TLayout layout = InColumn(std::move(column));
  layout.SetParent(page_);
  const SIZE size = layout.Measure();
  // Only the first page sizes the strip and the body, to at least 290 dialog units in height; a
  // later page is fitted into that same room.
  if (before) {
    before->SetVisible(false);
  } else {
    const int height = std::max<int>(size.cy, ScaleDialogUnit(290));
    side_->SetSize(ScaleDialogUnit(116), height);
    body_->SetSize(ScaleDialogUnit(PageWidth), height);
    Arrange(InRow({side_, body_}));
  }
  page_->SetBounds(0, 0, body_->GetWidth(), body_->GetHeight());
  page_->SetParent(body_);
  layout.Place({0, 0, page_->GetWidth(), page_->GetHeight()});
}

void TWizardForm::DlgButtonClick(TComponent*, int button) {
  // Cleared first, so that a click closes the dialog only when Proceed or an allowed cancel sets a
  // result again.
  ModalResult = mrNone;
  if (button == dbOk) return Proceed();
  if (MayCancel()) ModalResult = mrCancel;
}

void TWizardForm::PaintPictures() {
  const int size = ScaleDialogUnit(80), step = ScaleDialogUnit(96);
  int top = (step - size) / 2;
  for (const TPictureName& name : pictures_) {
    const int left = (side_->GetWidth() - LookPixels(8) - size) / 2;
    DrawPicture(side_->Canvas.GetHandle(), left, top, LoadVectorPicture(name.Type, name.Name, size, size));
    top += step;
  }
}
