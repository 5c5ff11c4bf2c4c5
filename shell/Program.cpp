#include "shell/Program.h"

#include <algorithm>

#include "commands/toolbars/ToolbarManager.h"
#include "document/model/DocModel.h"
#include "foundation/core/Errors.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/CommandLine.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/OptionsHolder.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "shell/DocDispatcher.h"
#include "shell/DocProject.h"
#include "shell/MainForm.h"
#include "shell/PrintTo.h"
#include "shell/ShellHosts.h"
#include "shell/Startup.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/framework/App.h"
#include "ui/framework/Menus.h"
#include "ui/framework/Screen.h"

namespace {

void LoadOptions() {
  InitSettings();
  const RECT screen = GetScreenRect();
  GetOptionsHolder().Load({MulDiv(screen.right - screen.left, 96, ScreenPixelsPerInch),
                           MulDiv(screen.bottom - screen.top, 96, ScreenPixelsPerInch)});
}

void UseColorsOfDesktop() {
  TColorModes& modes = ColorModes();
  if (modes.FollowSystem) SelectColorMode(DesktopIsDark() ? 1 : 0);
  SetLook(modes.Modes[modes.Current].InterfaceColor, ScreenPixelsPerInch);
}

// An error that leaves the loop is reported, and the settings of that run are not kept.
void RunWindows(const TCommandLine& commandLine) {
  TDocDispatcher dispatcher;
  TMainForm form;
  App->MainForm = &form;
  OpenStartupDocuments(commandLine);
  form.StartupEnded();
  while (!App->Terminated) App->HandleMessage();
  if (!HasCmdSwitch(swDontSaveSettings)) GetOptionsHolder().Save();
  dispatcher.CloseAll();
  App->MainForm = nullptr;
}

}  // namespace

int RunProgram() {
  StartWindowsUnit();
  const TCommandLine commandLine = ParseCommandLine();
  const bool projects = std::any_of(commandLine.Files.begin(), commandLine.Files.end(), IsProjectFile);
  if (commandLine.Mode == lmOpenFiles && !projects && HandOverFiles(commandLine.Files)) return 0;
  StartGraphics();
  StartControls();
  StartMenus();
  InstallShellHosts();
  InstallDialogs();
  int status = 0;
  try {
    CheckUserFolderChange();
    LoadOptions();
    UseColorsOfDesktop();
    LoadToolbarSettings();
    InitGuiManagers();
    StartDocument();
    if (commandLine.PrintTo) {
      status = PrintTo(commandLine.Files);
    } else {
      RunWindows(commandLine);
    }
  } catch (const EAbort&) {
    status = 1;
  } catch (const std::exception& error) {
    ShowErrorBox(ErrorText(error));
    status = 1;
  }
  DeleteTempFiles();
  DoneGuiManagers();
  DoneSettings();
  RemoveShellHosts();
  StopMenus();
  StopControls();
  StopGraphics();
  RestartIfRequested();
  return status;
}
