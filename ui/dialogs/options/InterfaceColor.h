// Choosing the colour of the interface in the current colour mode. Every change shows in the whole program at once;
// whoever offers "Annuler" keeps a copy of ColorModes().
#pragma once

#include <array>

#include "ui/framework/controls/ComboBox.h"

class TForm;
class TPaintBox;
class TRadioButton;
class TSwatchGrid;
class TTrackBar;

// Shows ColorModes() everywhere: windows, bars and documents.
void ApplyColorMode();

// Two ranges, light and dark, each with ready colours and sliders for red, green and blue.
class TGUIColorPal : public TWinControl {
 public:
  explicit TGUIColorPal(TComponent* owner);
  static bool IsDarkColour(COLORREF color);  // which range it belongs to

  void Refresh();       // shows the colour of the current mode
  void ApplyPending();  // without waiting for the slider to rest
  TNotifyEvent OnChange;

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  struct TRange {
    TRadioButton* Choice = nullptr;
    TSwatchGrid* Presets = nullptr;
    COLORREF Remembered;
  };
  void AddRange(TRange& range, const char* caption, const std::array<COLORREF, 7>& presets);
  TTrackBar* AddSlider(int channel);
  void Choose(COLORREF color, bool sliding);

  TRange light_{.Remembered = 0xFFFFFF}, dark_{.Remembered = 0};
  std::array<TTrackBar*, 3> sliders_{};
  TPaintBox* preview_;
  bool ready_ = false, pending_ = false;
};

// Shows the colour; the palette drops down from it. OnChange is told when a change has been applied.
class TGUIColorPalComboBox : public TComboBox {
 public:
  explicit TGUIColorPalComboBox(TComponent* owner);

 protected:
  void DrawItem(int index, const RECT& rect, UINT state) override;
  void DropDown() override;
  void Dispatch(TWndMessage& message) override;

 private:
  class TGUIColorPalForm;
  TGUIColorPalForm* form_ = nullptr;
};
