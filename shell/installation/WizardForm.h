// A dialog that leads through a few pages: pictures at the left, and one button that goes on.
#pragma once

#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/RangeBars.h"

class TWizardForm : public TQuestionForm {
 protected:
  struct TPictureName {
    std::string_view Type, Name;  // among the resources
  };
  TWizardForm(std::string_view title, std::string_view proceed, std::vector<TPictureName> pictures);

  static constexpr int PageWidth = 420;  // dialog units
  // A page takes the place of the one before, whose controls are hidden. The first one gives the window its size.
  void ShowPage(std::vector<TLayout> column);

  virtual void Proceed() = 0;  // the dialog stays open unless ModalResult is set
  virtual bool MayCancel() = 0;

 private:
  void DlgButtonClick(TComponent* sender, int button) override;
  void PaintPictures();

  const std::vector<TPictureName> pictures_;
  TPaintBox* const side_ = new TPaintBox(this);
  TPanel* const body_ = new TPanel(this);
  TPanel* page_ = nullptr;
};
