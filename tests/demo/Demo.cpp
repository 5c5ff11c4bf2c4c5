// Shows what the framework draws, to be looked at:
//   demo [dark] [150] [dialogs] [shot FILE.png]
// dark colours; percent of the usual size; the controls of dialogs; writes pictures instead of waiting
#include <cstdio>

#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "platform/Look.h"
#include "platform/TestDriver.h"
#include "tests/demo/DialogDemo.h"
#include "ui/framework/App.h"
#include "ui/framework/EdgeSizer.h"
#include "ui/framework/Forms.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/MenuResources.h"

namespace {

// Every part in every state.
class TLookSheet : public TCustomControl {
 public:
  using TCustomControl::TCustomControl;

 protected:
  void Paint() override {
    const HDC dc = Canvas.GetHandle();
    Canvas.Brush.SetStyle(bsClear);
    Canvas.Font.SetColor(Look().Text);
    const std::pair<const char16_t*, UINT> states[] = {{u"Au repos", lsNormal},
                                                       {u"Survolé", lsHot},
                                                       {u"Pressé", lsPressed},
                                                       {u"Avec focus", lsFocused},
                                                       {u"Désactivé", lsDisabled}};
    int x = LookPixels(16);
    const int width = LookPixels(96), height = LookPixels(28), step = LookPixels(36);
    for (const auto& [name, state] : states) {
      int y = LookPixels(12);
      const auto next = [&] {
        const RECT rect{x, y, x + width, y + height};
        y += step;
        return rect;
      };
      const auto text = [&](RECT rect, std::u16string_view caption, COLORREF color, UINT format = DT_CENTER) {
        Canvas.Font.SetColor(color);
        DrawTextW(Canvas.GetHandle(), caption.data(), static_cast<int>(caption.size()), &rect,
                  DT_SINGLELINE | DT_VCENTER | format);
      };
      RECT rect = next();
      DrawButtonFace(dc, rect, state);
      text(rect, name, ButtonTextColor(state));
      rect = next();
      DrawButtonFace(dc, rect, state | lsDefault);
      text(rect, u"OK", ButtonTextColor(state | lsDefault));
      rect = next();
      DrawFlatFace(dc, rect, state);
      text(rect, u"Barre", state & lsDisabled ? Look().GrayText : Look().Text);
      rect = next();
      DrawFieldFrame(dc, rect, state);
      text({rect.left + LookPixels(8), rect.top, rect.right, rect.bottom}, u"Texte",
           state & lsDisabled ? Look().GrayText : Look().Text, DT_LEFT);
      DrawArrow(Canvas.GetHandle(), {rect.right - height, rect.top, rect.right, rect.bottom}, arDown,
                state & lsDisabled ? Look().GrayText : Look().Text);
      rect = next();
      const int box = LookPixels(24);
      const UINT marks[] = {0, lsChecked, lsMixed};
      for (int i = 0; i < 3; ++i)
        DrawCheckBox(dc, {x + i * box, rect.top, x + i * box + box, rect.bottom}, state | marks[i]);
      rect = next();
      for (int i = 0; i < 2; ++i)
        DrawRadioButton(dc, {x + i * box, rect.top, x + i * box + box, rect.bottom}, state | marks[i]);
      rect = next();
      DrawScrollThumb(dc, {rect.left, rect.top + LookPixels(8), rect.right - LookPixels(16), rect.top + LookPixels(16)},
                      state);
      x += width + LookPixels(12);
    }
    int y = LookPixels(12) + 7 * step;
    x = LookPixels(16);
    for (int i = 0; i < GlyphCount; ++i)
      DrawGlyph(Canvas, {x + i * LookPixels(23), y, x + i * LookPixels(23) + LookPixels(16), y + height}, i);
    y += step;
    DrawCross(dc, {x, y, x + height, y + height}, Look().Text);
    DrawCheckMark(dc, {x + height, y, x + 2 * height, y + height}, Look().Accent);
    for (int i = 0; i < 4; ++i)
      DrawArrow(Canvas.GetHandle(), {x + (i + 2) * height, y, x + (i + 3) * height, y + height}, static_cast<TArrow>(i),
                Look().Text);
    y += step;
    for (int i = 0; i < 7; ++i) Canvas.Draw(x + i * LookPixels(42), y, &GetWrapSample(i));
    x += LookPixels(7 * 42 + 12);
    for (int i = 0; i < 3; ++i) Canvas.Draw(x + i * LookPixels(46), y, &GetPositionSample(i * 4));
  }
};

void Shoot(HWND window, const std::string& file) {
  RunMessages();
  if (!TakeScreenshot(window).Save(file)) std::printf("no picture: %s\n", file.c_str());
}

// Pictures of all open menus and hints.
void ShootPopups(const std::string& file) {
  int number = 0;
  EnumThreadWindows([&](HWND window) {
    if (IsWindowVisible(window) && GetWindowLongPtr(window, GWL_EXSTYLE) & WS_EX_NOACTIVATE)
      TakeScreenshot(window).Save(file + std::to_string(number++) + ".png");
    return true;
  });
}

}  // namespace

int main(int count, char** words) {
  bool dark = false, dialogs = false;
  std::string shot;
  for (int i = 1; i < count; ++i) {
    const std::string word = words[i];
    if (word == "dark") dark = true;
    if (word == "dialogs") dialogs = true;
    if (word == "shot" && i + 1 < count) shot = words[++i];
    if (std::atoi(word.c_str()) >= 100) UIScalePercent = std::atoi(word.c_str());
  }
  StartGraphics();
  InitGuiManagers();
  StartControls();
  StartMenus();
  {
    TForm form;
    App->MainForm = &form;
    form.SetCaption("Démonstration");
    form.SetBorderStyle(bsSizeable);
    form.SetColor(SystemColor(COLOR_BTNFACE));
    form.SetBounds(100, 100, LookPixels(600), LookPixels(460));
    auto* menu = new TMainMenu;
    LoadMenuResource(*menu, "MAIN");
    FindMenuItemByCommand(*menu, 180)->SetCaption("Enre&gistrer\tCtrl+S");
    FindMenuItemByCommand(*menu, 120)->SetDefault(true);
    FindMenuItemByCommand(*menu, 160)->SetEnabled(false);
    FindMenuItemByCommand(*menu, 240)->SetChecked(true);
    FindMenuItemByCommand(*menu, 290)->GlyphIndex = glSpelling;
    FindMenuItemByCommand(*menu, 280)->GlyphIndex = glColorModeLight;
    FindMenuItemByCommand(*menu, 280)->SetChecked(true);
    form.SetMenu(menu);
    auto* sheet = CreateControl<TLookSheet>(&form);
    sheet->SetAlign(alClient);
    sheet->SetTabStop(true);
    sheet->Hint = "Une info-bulle : quelques mots qui disent à quoi sert ce que la souris survole.";
    form.Show();
    if (dark) SetInterfaceColor(RGB(32, 33, 36));
    if (dialogs) {
      RunDialogDemo();
    } else if (shot.empty()) {
      while (!App->Terminated) App->HandleMessage();
    } else {
      TestDriver user;
      const std::string name = shot.substr(0, shot.rfind('.'));
      Shoot(form.GetHandle(), shot);
      user.Later([&] { user.Key('F', KeyModifiers::Alt); });
      user.Later([&] {
        for (int i = 0; i < 2; ++i) user.Key(VK_DOWN);
      });
      user.Later([&] { user.Key(VK_RIGHT); });
      user.Later([&] {
        TakeScreenshot(form.GetHandle()).Save(name + "-bar.png");
        ShootPopups(name + "-menu");
        for (int i = 0; i < 3; ++i) user.Key(VK_ESCAPE);
      });
      RunMessages();
      user.MoveTo(sheet->GetHandle(), {200, 200});
      RunMessages();
      App->HintTarget = sheet;
      POINT mouse;
      GetCursorPos(&mouse);
      App->ActivateHint(mouse);
      RunMessages();
      ShootPopups(name + "-hint");
    }
    App->MainForm = nullptr;
  }
  StopMenus();
  StopControls();
  FreeLayoutSamples();
  DoneGuiManagers();
  StopGraphics();
  return 0;
}
