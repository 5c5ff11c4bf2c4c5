// The panel of colours that drops down from a button: the automatic colour, the squares of the user's palette, and the
// way to the dialog for any other colour. The focus stays where it is; the panel takes the keys while it is open.
#pragma once

#include <optional>

#include "foundation/managers/Formats.h"
#include "ui/framework/CustomControl.h"

class TColorPal : public TCustomControl {
  PUBLISHED(TColorPal)

 public:
  // The first entry stands for the automatic colour, and shows how that looks. current is marked, unless it is unset.
  TColorPal(std::string_view autoCaption, COLORREF autoLook, TDocColor current);

  // Shows it below a rectangle of the screen until the user has picked a colour or given up.
  std::optional<TDocColor> DropDown(const RECT& button);

 protected:
  void CreateParams(TCreateParams& params) override;
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  class TEntry;
  TEntry* AddEntry(const RECT& bounds, TDocColor color);
  void SetHot(TEntry* entry);
  void Key(int key);
  bool TakesMessage(const MSG& message);

  const TDocColor current_;
  std::vector<TEntry*> entries_;  // automatic, the squares, the other colour
  TEntry* hot_ = nullptr;         // under the mouse, or reached with the keys
  TEntry* chosen_ = nullptr;
  bool open_ = false;
};
