// The upper part of the print dialog: which printer, what is known of it, and its properties. Both are kept until the
// program ends.
#pragma once

#include "document/printing/PrintJob.h"
#include "ui/dialogs/QuestionForm.h"

class TPrinterChoice {
 public:
  explicit TPrinterChoice(TQuestionForm& form);
  TPrinterChoice(const TPrinterChoice&) = delete;
  TPrinterChoice& operator=(const TPrinterChoice&) = delete;

  TLayout GetLayout();
  void Accept(TPrintSetup& setup);  // gives it the printer and its wishes

  const std::u16string& GetName() const { return Chosen().Name; }
  bool WritesFile() const { return toFile_->GetChecked(); }
  bool Can(WORD capability) const;

  struct TWishes {
    bool Monochrome = false;
  };

 private:
  struct TPrinter {
    std::u16string Name, Type, Location, Comment;
    DWORD Status = 0;
  };
  static std::vector<TPrinter> ListPrinters();
  const TPrinter& Chosen() const { return printers_[static_cast<size_t>(std::max(0, list_->GetItemIndex()))]; }
  void ShowPrinter();
  void EditProperties();

  TQuestionForm& form_;
  const std::vector<TPrinter> printers_;
  TWishes wishes_;
  TComboBox* list_;
  TButton* properties_;
  TCheckBox* toFile_;
  std::array<TNonDlgLabel*, 4> facts_;  // state, type, place, comment
};
