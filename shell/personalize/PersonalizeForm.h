// The pages of the wizard. Their controls change the settings in force; taking that back is the caller's business.
#pragma once

#include "shell/personalize/Demonstration.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/controls/Panels.h"

class TPersonalizeForm : public TQuestionForm {
 public:
  TPersonalizeForm(TDemonstration& demonstration, const TCharFormat& font, bool firstRun);
  const TCharFormat& GetChosenFont() const { return font_; }  // face and size, for new documents

  static constexpr int DemonstrationTimer = 1;

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  enum TPage { pgStyle, pgButtons, pgDocBar, pgAutoHide, pgBoard, pgColors, pgRulers, pgText, pgBackups, PageCount };

  // --- PersonalizeForm.cpp: going through the pages
  void DlgButtonClick(TComponent* sender, int button) override;
  void GoTo(int page);
  void ShowPage();
  void ControlChange(const std::function<void()>& change);
  void Demonstrate();
  std::vector<TWinControl*> ListSubjects() const;  // of the page, in the main window
  void PaintSteps();
  void PaintTitle();

  // --- PersonalizePages.cpp: what stands on them
  TLayout MakePage(TPage page);
  TLayout MakeColorsPage();
  TLayout MakeTextPage();
  TLayout Explained(std::string_view text, std::vector<TLayout> controls);
  TLayout Labelled(std::vector<std::pair<const char*, TWinControl*>> fields);
  TCheckBox* Check(std::string_view caption, std::function<bool()> get, std::function<void(bool)> set);
  // One of several, each with the value that it stands for. The group shows while it is wanted.
  TLayout Choice(std::string_view title, std::vector<std::pair<const char*, int>> values, std::function<int()> get,
                 std::function<void(int)> set, const bool* wanted = nullptr);
  void Connect(TComboBox* list, std::function<int()> get, std::function<void(int)> set);

  static constexpr int PageWidth = 440;  // dialog units

  TDemonstration& demonstration_;
  TCharFormat font_;
  const bool firstRun_;
  int page_ = pgStyle;
  bool updating_ = false;                       // the controls are being set from the settings
  std::vector<std::function<void()>> showers_;  // which do that
  std::array<TPanel*, PageCount> pages_{};
  TPaintBox *const steps_ = new TPaintBox(this), *const title_ = new TPaintBox(this);
  TButton *info_, *back_;
};
