/*
 * Moves the open windows from the old desktop scale to the new one. FollowDesktopScale first notes
 * the old measures, then renews the screen's, the look and the default font, and last walks the
 * windows of the thread. TScaleChange carries the old values along and compares them with the
 * globals, so it scales correctly only after these have changed.
 */
#include "ui/framework/DesktopScale.h"

#include "foundation/graphics/ScreenScale.h"
#include "platform/Desktop.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/forms/Forms.h"

namespace {

struct TScaleChange {
  int Before;       // pixels per inch
  int UsualBefore;  // the height of the interface's font

  int Scaled(int size) const { return MulDiv(size, ScreenPixelsPerInch, Before); }
  // A font of the usual height takes the new default height exactly, so rounding can't set it
  // apart from the rest of the interface. Another height is scaled: from 96 to 144 pixels per
  // inch, 20 becomes 30.
  int HeightOf(const TFont& font) const {
    return font.GetHeight() == UsualBefore ? DefaultFontDescription.Height : Scaled(font.GetHeight());
  }
  void ScaleParts(TWinControl& parent) const {
    for (int i = 0; i < parent.GetControlCount(); ++i) {
      TControl* control = parent.GetControl(i);
      control->Font.SetHeight(HeightOf(control->Font));
      if (dynamic_cast<TComboBox*>(control)) control->SetHeight(Scaled(control->GetHeight()));  // ChangeScale leaves it
      if (auto* window = dynamic_cast<TWinControl*>(control)) ScaleParts(*window);
    }
  }
  void Scale(TForm& form) const {
    // Worked out before ChangeScale and ScaleParts can touch the form's font, or it might be
    // scaled twice.
    const int height = HeightOf(form.Font);
    // The user has chosen the main window's size, and its bars place themselves.
    if (&form != App->MainForm) form.ChangeScale(ScreenPixelsPerInch, Before);
    ScaleParts(form);
    form.Font.SetHeight(height);
  }
};

}  // namespace

bool FollowDesktopScale(COLORREF interfaceColor) {
  if (!ReadDesktopScale()) return false;
  // Must stand before MeasureScreen and the new default font, for it keeps the values from before
  // the change.
  const TScaleChange change{ScreenPixelsPerInch, DefaultFontDescription.Height};
  MeasureScreen();
  SetLook(interfaceColor, ScreenPixelsPerInch);
  DefaultFontDescription = GetInterfaceFont();
  App->CancelHint();
  FreeLayoutSamples();
  EnumThreadWindows([&](HWND window) {
    if (auto* form = dynamic_cast<TForm*>(FindControl(window))) change.Scale(*form);
    constexpr UINT onlyFrame = SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED;
    // Nothing moves; SWP_FRAMECHANGED only makes Windows compute the frame again, also for windows
    // that are not forms.
    SetWindowPos(window, nullptr, 0, 0, 0, 0, onlyFrame);
    return true;
  });
  return true;
}
