// The small controls that pages have beside their lists, and their arrangement from the top of a page down.
#pragma once

#include "ui/board/BoardPage.h"
#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/SpeedButton.h"

TLabel* AddHeading(TBoardPage& page, std::string_view text);
TCheckBox* AddCheckBox(TBoardPage& page, std::string_view caption, bool checked, std::function<void(bool on)> click);
TComboBox* AddChoice(TBoardPage& page, std::function<void(int index)> chosen);
// Only what differs is changed, and nothing while the list is open.
void ShowChoices(TComboBox& box, const std::vector<std::string>& texts, int index);
TSpeedButton* AddIconButton(TBoardPage& page, int image, std::string hint, std::function<void()> click);

class TPageLayout {
 public:
  explicit TPageLayout(TBoardPage& page);

  void Add(TControl* control, int height);  // from edge to edge
  void AddField(TControl* control);         // as wide as the margins allow
  // Some from the left edge, others up to the right one; all keep their sizes.
  void AddLine(const std::vector<TControl*>& left, const std::vector<TControl*>& right = {});
  void AddRule();

  int GetRoom() const { return std::max(0, page_.GetHeight() - top_); }
  static int LineHeight();
  static int RuleHeight();
  static int FieldHeight(const TControl& control);  // with the margins

 private:
  TBoardPage& page_;
  int top_ = 0;
};
