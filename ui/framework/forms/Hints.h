// Hints: the short text that appears when the mouse rests on a control. The application object (App.h) times and places
// them; the control may change the text, the place and the window through CM_HINT_SHOW.
#pragma once

#include "ui/framework/core/CustomControl.h"

class THintWindow : public TCustomControl {
  PUBLISHED(THintWindow)

 public:
  explicit THintWindow(TComponent* owner = nullptr);

  // Shows text in a screen rectangle (moved into the screen when need be), without taking the focus.
  virtual void ActivateHint(RECT rect, const std::string& text);
  // The rectangle, at 0, 0, that the text needs when no line is wider than maxWidth.
  virtual RECT CalcHintRect(int maxWidth, const std::string& text);
  // Messages that hide a hint: keys, clicks, commands.
  virtual bool IsHintMessage(const MSG& message) const;
  void ReleaseHandle() { DestroyHandle(); }

 protected:
  void CreateParams(TCreateParams& params) override;
  void Paint() override;
  void Dispatch(TWndMessage& message) override;
};

// Words that are longer than a line are broken where it ends.
std::u16string BreakLongWords(HDC dc, const std::u16string& text, int maxWidth);

template <typename T>
THintWindow* NewHintWindow() {
  return new T(nullptr);
}

// lParam of CM_HINT_SHOW, filled with what would happen; the control changes what it wants otherwise.
struct THintInfo {
  TControl* AskedControl = nullptr;
  bool PlaceAbove = false;      // above the control
  bool PlaceBeside = false;     // to its right, or to its left where the screen ends
  bool BesideAtCursor = false;  // at the cursor's height
  bool KeepRect = false;        // the window class places itself
  THintWindow* (*HintClass)() = NewHintWindow<THintWindow>;
  POINT ShowAt;  // on the screen
  int MaxWidth = 0;
  POINT MouseAt;          // in the control
  int AskAgainAfter = 0;  // milliseconds; above 0: ask the control again then, instead of hiding
  int HideAfter = 0;      // milliseconds
  std::string HintText;   // UTF-8
  intptr_t Identity = 0;  // the same identity again leaves a shown hint as it is
};
