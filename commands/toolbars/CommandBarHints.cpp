#include "commands/toolbars/CommandBarHints.h"

#include "commands/CommandMenus.h"
#include "commands/toolbars/CommandBarOverflow.h"
#include "ui/framework/App.h"

void GiveCommandHint(TControl& control, bool conciseOnly) {
  control.Hint = " ";
  control.OnHintRequest = [&control](THintInfo& info, LRESULT&) {
    info.HintText = GetCommandHint(static_cast<int>(control.Tag), hfHotKey);
  };
}
