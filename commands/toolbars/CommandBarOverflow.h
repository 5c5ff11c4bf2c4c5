// The panel that continues a toolbar over the document: the buttons that have no room in the band, and below them the
// name of the toolbar. Its bar says when it opens and closes.
#pragma once

#include "commands/toolbars/CommandBar.h"

class TExtCommandBarForm : public TCustomControl {
  PUBLISHED(TExtCommandBarForm)

 public:
  TExtCommandBarForm(TCommandBar& owner, std::span<const int> commands);

  void Open();           // beside its bar; it stays hidden when it has nothing to show
  void UpdateContent();  // the states of the buttons, and the counts in the name

  TCommandBar* const Bar;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Place();
  std::u16string name_;
};

// The name of a toolbar; that of a context bar counts what is selected: "Images (3)". "\r" breaks the line.
std::string GetCategoryHint(int toolbar);

int GetBarMargin();  // between a bar and the lines round it
