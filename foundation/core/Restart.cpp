#include "foundation/core/Restart.h"

#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "platform/Files.h"
#include "platform/System.h"

bool SettingsReplaced = false;

static const std::u16string startFolder = GetCurrentDirectoryW();  // the arguments may be relative to it
static std::vector<std::u16string> restartCommand;

void SaveCommandLineForRestart() {
  restartCommand = GetCommandLineWords();
  if (!restartCommand.empty()) restartCommand[0] = ProgramPath;
  // A run that began with the factory's settings has its own by now.
  if (!HasCmdSwitch(swDontSaveSettings))
    std::erase_if(restartCommand, [](const auto& word) { return GetCmdSwitchIndex(word) == swDontLoadSettings; });
}

void RequestRestart(std::vector<std::u16string> command) { restartCommand = std::move(command); }
void CancelRestart() { restartCommand.clear(); }
const std::vector<std::u16string>& GetRestartCommand() { return restartCommand; }

void RestartIfRequested() {
  if (!restartCommand.empty()) StartProgram(std::exchange(restartCommand, {}), startFolder);
}

bool AskRestartAfterChange() {
  if (!Host().IsClosing() &&
      Host().ShowMessageBox("Veltrano doit redémarrer pour que les changements de configuration prennent effet.",
                            bkConfirmation, bbOk | bbCancel) != mrOk) {
    return false;
  }
  while (Host().CountRunningInstances() > 1) {
    if (Host().ShowMessageBox("S'il vous plaît, fermez tout autre exemplaire de Veltrano éventuellement ouvert.",
                              bkConfirmation, bbOk | bbCancel) != mrOk) {
      return false;
    }
  }
  SaveCommandLineForRestart();
  return true;
}
