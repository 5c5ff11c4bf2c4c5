// The panel of colours that drops down from a button or a field: one or two special entries, the squares of the user's
// palette, and the ways to any other colour and to the palette's own dialog. The focus stays where it is; the panel
// takes the keys while it is open.
#pragma once

#include <optional>

#include "foundation/managers/Formats.h"
#include "ui/framework/core/CustomControl.h"

// An entry with a name of its own: "Automatique", "Aucun(e)".
struct TSpecialColor {
  TDocColor Value;
  std::string Caption;
  TDocColor Swatch = Unset;  // how it looks; unset for no square
};

class TColorPal : public TCustomControl {
  PUBLISHED(TColorPal)

 public:
  // current is marked, unless it is unset. When the palette lacks it, the panel offers to add it.
  TColorPal(std::vector<TSpecialColor> specials, TDocColor current);
  std::function<std::string(TDocColor)> KeyText;  // of the key that applies a colour, for the hints

  // Shows it below a rectangle of the screen until the user has picked a colour or given up.
  std::optional<TDocColor> DropDown(const RECT& button);

  static void EditPalette();

 protected:
  void CreateParams(TCreateParams& params) override;
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  class TEntry;
  enum TAction { Pick, AddCurrent, PickOther, Edit };
  void Rebuild();
  TEntry* AddEntry(const RECT& bounds, TAction action, TDocColor color = Unset);
  void AddSquare(int left, int top, TDocColor color);
  void ShowAndWait(const RECT& button);
  void SetHot(TEntry* entry);
  TEntry* InNextRow(TEntry& from, bool down) const;
  void Key(int key);
  bool TakesMessage(const MSG& message);

  const std::vector<TSpecialColor> specials_;
  const TDocColor current_;
  std::vector<TEntry*> entries_;  // as one reads them
  RECT addRow_{};                 // empty when there is nothing to add
  TEntry* hot_ = nullptr;         // under the mouse, or reached with the keys
  TEntry* chosen_ = nullptr;
  bool open_ = false;
};
