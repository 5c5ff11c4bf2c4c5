// The boxes of the toolbars, in which one types or chooses the style, the font, its size and the zoom. They show what
// the selection has, and nothing where it is mixed.
#pragma once

#include "ui/framework/WinControl.h"

class TDoc;

class TCommandBox : public TWinControl {
  PUBLISHED(TCommandBox)

 public:
  static bool IsBox(int command);
  TCommandBox(TWinControl* bar, int command);

  void UpdateState();  // leaves the text alone while the user works in the box
  void DropDown();     // and takes the focus

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;

 private:
  bool IsDropped();
  void FillList();
  void Run();  // the command, with the text of the box
};
