// Shows every control of the framework and opens each of its dialogs, to be looked at and tried:
//   demo [dark] [150]          dark colours; percent of the usual size
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "tests/demo/DemoForm.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"
#include "ui/framework/menus/Menus.h"

namespace {

struct TDemoHost : TInterfaceHost {
  bool IsChordPrefix(uint32_t keyWord) override { return keyWord == (ssCtrl | 'K' << 8); }
};

}  // namespace

int main(int count, char** words) {
  bool dark = false;
  for (int i = 1; i < count; ++i) {
    dark |= std::string_view(words[i]) == "dark";
    if (std::atoi(words[i]) >= 100) UIScalePercent = std::atoi(words[i]);
  }
  StartGraphics();
  InitGuiManagers();
  StartControls();
  StartMenus();
  TDemoHost host;
  SetInterfaceHost(&host);
  if (dark) SetInterfaceColor(RGB(32, 33, 36));
  {
    TDemoForm form;
    CenterWindowOnScreen(form.GetHandle());
    form.Show();
    while (!App->Terminated) App->HandleMessage();
  }
  StopMenus();
  StopControls();
  FreeLayoutSamples();
  DoneGuiManagers();
  StopGraphics();
  return 0;
}
