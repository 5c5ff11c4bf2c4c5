// The options dialog. Each control is made from the value of EditedOptions that it stands for, and puts it back in
// Store. The pages are in OptionPages.cpp and ColorsPage.cpp.
#pragma once

#include "foundation/managers/Formats.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/options/OptionalMessagesDialog.h"

class TOptionsEditorForm : public TQuestionForm {
 public:
  TOptionsEditorForm();
  bool ValidateFields() override;
  // EditedOptions become the options in force, with what the user has changed here.
  void Store();

  TPageControl* const Pages;
  // What lies outside those records.
  uint16_t AutocorrectFlags;
  int InterfaceScale;
  std::u16string UserFolder;    // empty for the standard place
  std::u16string FileToImport;  // the user has left the dialog for it

 private:
  TLayout GeneralPage();
  TLayout ViewPage();
  TLayout EditPage();
  TLayout FilesPage();
  TLayout ColorsPage();
  TLayout SpellingPage();
  TLayout UserFolderRow();
  TComboBox* ViewModeChoice(uint8_t& mode, uint32_t lastModeBit);
  TComboBox* ZoomChoice();
  TEdit* FontSizesField();
  TCheckBox* MaximizedCheck();
  void Export();
  void Import();

  // `store` is called only for a control that the user has changed.
  TCheckBox* Check(std::string_view caption, bool on, std::function<void(bool)> store);
  TComboBox* Choice(const std::vector<std::string>& names, int index, std::function<void(int)> store);
  TEdit* Text(std::u16string text, std::function<void(std::u16string)> store);
  TControl* Color(TDocColor color, std::function<void(TDocColor)> store);

  template <typename T>
  TCheckBox* Bit(std::string_view caption, T& flags, uint32_t bit, bool inverted = false) {
    return Check(caption, bool(flags & bit) != inverted,
                 [&flags, bit, inverted](bool on) { flags = T(on != inverted ? flags | bit : flags & ~bit); });
  }
  template <typename T>
  TComboBox* Choice(T& value, const std::vector<std::string>& names, int first = 0) {
    return Choice(names, value - first, [&value, first](int index) { value = T(first + index); });
  }
  template <typename T>
  TUpDownEdit* Number(T& value, int min, int max, std::string_view unit = {}) {
    TUpDownEdit* const field = AddNumber(value, min, max, unit);
    field->SetWidth(ScaleDialogUnit(56));
    stores_.push_back([&value, field] { value = T(field->GetValue()); });
    return field;
  }

  std::vector<std::function<void()>> stores_;
  TMessageSet messagesReset_;
  TEdit* fontSizes_ = nullptr;
};
