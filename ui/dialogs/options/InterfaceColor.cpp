/*
 * Lets the user pick the interface colour of the current mode from a palette that drops down from
 * a box. The colour is kept only in the settings: Choose writes it there, and Refresh sets the
 * controls from it. ApplyPending then brings it to the windows, at once for a preset and after a
 * short rest for a slider, and reports the change. The box creates the form around the palette at
 * its first opening and reuses it; closing the form applies a change that still waits.
 */
#include "ui/dialogs/options/InterfaceColor.h"

#include "commands/CommandTable.h"
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/ColorPickers.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/forms/PopupForms.h"

namespace {

// A COLORREF holds red in its lowest byte, so 0xFFD0D0 is a light blue and 0x202040 a dark red.
constexpr std::array<COLORREF, 7> LightPresets{0xFFFFFF, 0xFFD0D0, 0xD0FFD0, 0xA0FFFF, 0xD0D0FF, 0xFFFFB0, 0xC0C0C0};
constexpr std::array<COLORREF, 7> DarkPresets{0x505050, 0x483048, 0x304830, 0x202040, 0x204020, 0x402020, 0x202020};
// The gap between 80 and 160 keeps the ranges apart: no slider can carry a colour from one into
// the other. New presets should stay within these limits, or the sliders could not show them.
constexpr int DarkLeast = 32, DarkMost = 80, LightLeast = 160;  // of each channel
constexpr int RestTimer = 1, RestMilliseconds = 200;
constexpr UINT WM_SHOWPALETTE = WM_USER + 1100;

COLORREF& CurrentColor() { return ColorModes().Modes[ColorModes().Current].InterfaceColor; }
int ChannelOf(COLORREF color, int channel) { return color >> 8 * channel & 0xFF; }

void DrawCurrentColor(HDC dc, const RECT& rect) {
  FillRoundRect(dc, rect, LookPixels(2), CurrentColor(), Look().Border);
}

}  // namespace

void ApplyColorMode() {
  SelectColorMode(ColorModes().Current);
  SetInterfaceColor(CurrentColor());
  // The slot may still be empty, and then there are no documents to repaint.
  if (!CommandHost.Documents) return;
  for (TDoc* doc : CommandHost.Documents()) doc->Repaint();
}

// --- The palette

bool TGUIColorPal::IsDarkColour(COLORREF color) {
  // The brightest channel decides: 0x505050 with 80 in each is still dark, while a single channel
  // of 81 makes a colour light.
  return std::max({ChannelOf(color, 0), ChannelOf(color, 1), ChannelOf(color, 2)}) <= DarkMost;
}

TGUIColorPal::TGUIColorPal(TComponent* owner) : TWinControl(owner), preview_(new TPaintBox(this)) {
  AddRange(light_, "&Clair", LightPresets);
  AddRange(dark_, "&Sombre", DarkPresets);
  preview_->SetSize(LookPixels(64), LookPixels(64));
  preview_->OnPaint = [this](TComponent*) {
    DrawCurrentColor(preview_->Canvas.GetHandle(), preview_->GetClientRect());
  };
  const auto slider = [this](int channel, const char* letter) {
    auto* label = new TLabel(this);
    label->SetCaption(letter);
    label->SetAutoSize(false);
    label->SetAlignment(taCenter);
    label->SetWidth(LookPixels(35));
    return InColumn({label, AddSlider(channel)});
  };
  TLayout layout = InColumn({light_.Presets,
                             InRow({InColumn({light_.Choice, preview_, dark_.Choice}).Widening(), slider(0, "&R"),
                                    slider(1, "&V"), slider(2, "&B")}),
                             dark_.Presets});
  layout.SetParent(this);
  const SIZE size = layout.Measure();
  const int margin = LookPixels(12);
  SetSize(size.cx + 2 * margin, size.cy + 2 * margin);
  layout.Place({margin, margin, margin + size.cx, margin + size.cy});
  Refresh();
}

void TGUIColorPal::AddRange(TRange& range, const char* caption, const std::array<COLORREF, 7>& presets) {
  range.Choice = new TRadioButton(this);
  range.Choice->SetCaption(caption);
  // Going back to a range brings back the last colour shown in it, which Refresh remembers. The
  // captured range is a member of the palette and lives as long as the button.
  range.Choice->OnClick = [this, &range](TComponent*) { Choose(range.Remembered, false); };
  range.Presets = new TSwatchGrid(this, {presets.begin(), presets.end()});
  // The presets are captured by reference, which works because both arrays are constants of the
  // namespace; a local array would be gone by the first click.
  range.Presets->OnChange = [this, &range, &presets](TComponent*) {
    if (const int index = range.Presets->GetIndex(); index >= 0) Choose(presets[static_cast<size_t>(index)], false);
  };
}

// Positions are negative, so that up is brighter.
TTrackBar* TGUIColorPal::AddSlider(int channel) {
  TTrackBar* const slider = sliders_[static_cast<size_t>(channel)] = new TTrackBar(this);
  slider->SetOrientation(trVertical);
  slider->SetSize(LookPixels(35), LookPixels(104));
  slider->OnChange = [this, slider, shift = 8 * channel](TComponent*) {
    // Exchanges one channel and keeps the other two. The green slider at -200 turns 0xFFFFFF into
    // 0xFFC8FF.
    Choose((CurrentColor() & ~(0xFFu << shift)) | static_cast<COLORREF>(-slider->GetPosition()) << shift, true);
  };
  return slider;
}

void TGUIColorPal::Refresh() {
  // Setting the controls may fire their handlers; until this is true again, Choose ignores them.
  ready_ = false;
  const COLORREF color = CurrentColor();
  const bool dark = IsDarkColour(color);
  TRange& range = dark ? dark_ : light_;
  range.Remembered = color;
  range.Choice->SetChecked(true);
  for (int channel = 0; TTrackBar * slider : sliders_) {
    // The limits change with the range, so they are set together with the position. For 0x202040
    // the red slider stands at -64 between -80 and -32.
    slider->SetParams(-ChannelOf(color, channel++), dark ? -DarkMost : -255, dark ? -DarkLeast : -LightLeast);
    slider->SetTickFrequency(dark ? 3 : 6);
  }
  light_.Presets->ShowColor(color);
  dark_.Presets->ShowColor(color);
  preview_->Invalidate();
  ready_ = true;
}

// Repainting every window for each step of a slider would make it stutter.
void TGUIColorPal::Choose(COLORREF color, bool sliding) {
  if (!ready_ || color == CurrentColor()) return;
  CurrentColor() = color;
  Refresh();
  pending_ = true;
  if (!sliding) return ApplyPending();
  // Each step starts the wait anew, so the windows are repainted only once the slider has rested
  // for 200 milliseconds.
  KillTimer(GetHandle(), RestTimer);
  SetTimer(GetHandle(), RestTimer, RestMilliseconds, nullptr);
}

void TGUIColorPal::ApplyPending() {
  // Reached from the timer, from a preset and from closing the form; only the first call after a
  // change does anything.
  if (!std::exchange(pending_, false)) return;
  if (HandleAllocated()) KillTimer(ExistingHandle(), RestTimer);
  ApplyColorMode();
  Fire(OnChange, this);
}

void TGUIColorPal::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_TIMER && message.WParam == RestTimer) return ApplyPending();
  TWinControl::Dispatch(message);
}

// --- The box that it drops down from

class TGUIColorPalComboBox::TGUIColorPalForm : public TShadowedForm {
 public:
  explicit TGUIColorPalForm(TGUIColorPalComboBox& box) : TShadowedForm(&box), box_(box) {
    SetFormStyle(fsStayOnTop);
    SetColor(SystemColor(COLOR_BTNFACE));
    SetClientSize(palette_->GetWidth(), palette_->GetHeight());
    palette_->SetParent(this);
    palette_->OnChange = [this](TComponent*) {
      // The box paints the current colour itself, so it is redrawn before its own listeners are
      // told.
      box_.Invalidate();
      Fire(box_.OnChange, &box_);
    };
  }

  void Open() {
    RECT box;
    GetWindowRect(box_.GetHandle(), &box);
    // Opens above the box if there is no room below: with the box ending at 900, a height of 300
    // and a work area down to 1040, it goes up.
    const int top = box.bottom + GetHeight() > GetWorkArea().bottom ? box.top - GetHeight() : box.bottom;
    SetBounds(box.left, top, GetWidth(), GetHeight());
    // The mode or its colour may have changed since the form was last open.
    palette_->Refresh();
    Show();
  }

 protected:
  void Dispatch(TWndMessage& message) override {
    // Both keys close the palette and keep the colour; Escape does not bring back the old one.
    if (message.Msg == CM_DIALOG_KEY && (message.WParam == VK_ESCAPE || message.WParam == VK_RETURN)) {
      CloseUp();
      box_.SetFocus();
      message.Result = 1;
      return;
    }
    TShadowedForm::Dispatch(message);
    // A click elsewhere closes the palette. Hiding it can itself deactivate the window and lead
    // here again, which does no harm, as nothing is pending the second time.
    if (message.Msg == WM_ACTIVATE && LOWORD(message.WParam) == WA_INACTIVE && !IsDestroying()) CloseUp();
  }

 private:
  void CloseUp() {
    Hide();
    // A slider may have been moved less than 200 milliseconds ago, and its colour should not wait
    // for the timer of a hidden window.
    palette_->ApplyPending();
  }

  TGUIColorPalComboBox& box_;
  TGUIColorPal* const palette_ = new TGUIColorPal(this);
};

TGUIColorPalComboBox::TGUIColorPalComboBox(TComponent* owner) : TComboBox(owner) {
  SetStyle(csOwnerDrawFixed);
  SetItemIndex(Items.Add(""));  // only an item is drawn
}

void TGUIColorPalComboBox::DrawItem(int, const RECT& rect, UINT) {
  Canvas.FillRect(rect);
  RECT inside = rect;
  InflateRect(&inside, -LookPixels(2), -LookPixels(2));
  DrawCurrentColor(Canvas.GetHandle(), inside);
}

// The palette comes when the box has done with the click.
void TGUIColorPalComboBox::DropDown() {
  // The list of the box itself is closed again, as the palette takes its place.
  SetDroppedDown(false);
  PostMessage(GetHandle(), WM_SHOWPALETTE, 0, 0);
}

void TGUIColorPalComboBox::Dispatch(TWndMessage& message) {
  if (message.Msg != WM_SHOWPALETTE) return TComboBox::Dispatch(message);
  // The mouse must no longer be captured by the box, or the palette would not get its clicks.
  ReleaseCapture();
  if (!form_) form_ = new TGUIColorPalForm(*this);
  form_->Open();
}
