/*
 * Runs the program from the command line to the exit status. RunProgram first tries to give the
 * files to an instance that is already running; otherwise it calls StartProgram, takes one of
 * three ways (uninstalling, printing without windows, or RunWindows with the message loop) and
 * ends with StopProgram. Errors from these ways meet in its one catch block. The order in
 * StartProgram matters, since later steps read the options that LoadOptions brought in;
 * StopProgram takes things down largely in reverse.
 */
#include "shell/Program.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "commands/formatting/FormatPalette.h"
#include "commands/formatting/ListGallery.h"
#include "commands/inserting/FavoriteSymbols.h"
#include "commands/toolbars/ToolbarManager.h"
#include "document/model/DocModel.h"
#include "formats/files/Backups.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Restart.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/CommandLine.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/OptionsFile.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/sounds/SoundManager.h"
#include "foundation/text/Encoding.h"
#include "platform/Bundle.h"
#include "platform/Desktop.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "proofing/Proofing.h"
#include "shell/PrintTo.h"
#include "shell/ShellHosts.h"
#include "shell/Startup.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/documents/Emergencies.h"
#include "shell/help/HelpWindow.h"
#include "shell/installation/Installation.h"
#include "shell/personalize/Personalize.h"
#include "shell/updates/UpdateCheck.h"
#include "shell/window/CustomizeToolbars.h"
#include "shell/window/FullScreen.h"
#include "shell/window/MainForm.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/menus/Menus.h"

namespace {

// The screen size goes in as at 96 dots per inch: 1920 by 1080 pixels at 120 per inch become 1536
// by 864.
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

// The writer added here puts the sound settings back into the file when the options are saved.
void LoadSounds() {
  SoundManager().Settings.Load(GetOptionsHolder().GetStorage());
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) { SoundManager().Settings.Save(file); });
}

// Waits at most ten seconds for the sound to end, because StopProgram, which follows, stops the
// audio. When PlayEvent returns false there is no wait.
void PlayExitSound() {
  constexpr int longest = 10'000;  // milliseconds
  if (SoundManager().PlayEvent(esExit)) WaitForSilence(longest);
}

void Uninstall() {
  const TMuteScope mute;
  App->SetTitle("Désinstallation de Veltrano");
  UninstallProgram();
}

bool IsUninstalling() { return HasCmdSwitch(swUninstall) && !PortableMode; }
// A portable program whose own file has vanished is taken to have lost its drive. Then no settings
// are saved, no error box appears and no restart follows. An installed program never counts as
// removed.
bool IsDriveRemoved() { return PortableMode && !GetFileInfo(ProgramPath).Exists; }

// A project wants a window of its own, and printing without a dialog no window of the user's.
bool HandOffToRunningInstance(const TCommandLine& commandLine) {
  const std::vector<std::u16string>& files = commandLine.Files;
  const bool print = commandLine.Mode == lmPrintFiles;
  // One project among the files keeps all of them in this process. Without files there is nothing
  // to hand over, and this process goes on by itself.
  if (files.empty() || IsUninstalling() || std::any_of(files.begin(), files.end(), IsProjectFile)) return false;
  if (print && (commandLine.PrintTo || HasCmdSwitch(swNoPrintDialog))) return false;
  return HandOverFiles({files, print});
}

// An error that leaves the loop is reported, and the settings of that run are not kept.
void RunWindows(const TCommandLine& commandLine) {
  if (!PortableMode) PostUpdateStep();
  DeleteDownloadedInstaller();
  if (!HasCmdSwitch(swDontSaveSettings)) EnsureBasicScheme();
  SoundManager().PlayEvent(esStart);
  // Declared before the form, so that the form is destroyed first and the dispatcher outlives it.
  TDocDispatcher dispatcher;
  TMainForm form;
  KeepDocumentsOfCrashes();
  form.OnlyPrints = commandLine.Mode == lmPrintFiles;
  GetOptionsHolder().Begin();
  OpenStartupDocuments(commandLine);
  if (!App->Terminated) form.StartupEnded();  // else the session has ended while a question was open
  if (form.OnlyPrints || HasCmdSwitch(swShutDown)) {
    PostQuitMessage(0);
  } else if (!App->Terminated) {
    if (GeneralOptions.RunCount == 0 && !HasCmdSwitch(swDontLoadSettings)) form.AskLater(OfferPersonalizing);
    if (HasCmdSwitch(swFullScreen)) SetFullScreen(true);
  }
  while (!App->Terminated) App->HandleMessage();
  StopTakingFiles();
  // Saved while the documents are still open, so that a settings writer can still ask about them;
  // the message about a failure waits until they are closed.
  const bool saved = SaveSettings();
  {
    const TMuteScope mute;
    dispatcher.CloseAll();
  }
  if (!saved) ShowErrorBox("Impossible de créer le fichier \"" + WideToUtf8(GetSettingsFilePath()) + "\".");
  // The form is destroyed when this function returns, and App must not keep a pointer to it.
  App->MainForm = nullptr;
}

}  // namespace

// A skipped save also counts as true, so that the caller reports nothing. EAbort is turned into
// false; other exceptions pass on to the caller.
bool SaveSettings() {
  const TConfirmedToolbars confirmed;
  try {
    if (!SettingsReplaced && !IsDriveRemoved()) GetOptionsHolder().Save();
    return true;
  } catch (const EAbort&) {
    return false;
  }
}

bool StartProgram() {
  if (GetFileInfo(ProgramFolder + std::u16string(BundleSettings)).Exists) UseBundledFonts(ProgramFolder);
  if (!ConnectToDesktop()) return false;
  StartGraphics();
  StartControls();
  StartMenus();
  // Stands before CheckUserFolderChange, whose question reaches the user through the host
  // installed here.
  InstallShellHosts();
  {
    const TMuteScope mute;  // nobody knows yet what the user wants to hear
    CheckUserFolderChange();
    LoadOptions();
  }
  LoadSounds();
  LoadToolbarSettings();
  KeepListGallery();
  StartProofing();
  KeepFormatPalette();
  KeepFavoriteSymbols();
  UseColorsOfDesktop();
  InitGuiManagers();
  ReadFavoriteFonts(GetOptionsHolder().GetStorage());
  ApplyOptions();  // to the managers of colours and fonts, which were not there when the options were read
  StartDocument();
  return true;
}

void StopProgram() {
  StopAudio();
  delete THelpWindow::Find();  // when it was opened before there was a main window to own it
  StopProofing();
  FinishPostUpdateStep();
  DeleteTempFiles();
  DoneGuiManagers();
  DoneSettings();
  RemoveShellHosts();
  StopMenus();
  StopControls();
  StopGraphics();
}

int RunProgram() {
  KeepFreedMemory();
  StartWindowsUnit();
  const TCommandLine commandLine = ParseCommandLine();
  if (PortableMode) KeepToOwnInstances(ProgramFolder);  // the installed program would leave traces on this machine
  if (HandOffToRunningInstance(commandLine)) return 0;
  if (commandLine.PrintTo) DoWithoutScreen();
  const TValueScope quiet(MessagesSuppressed, commandLine.PrintTo);
  int status = 0;
  try {
    if (!StartProgram()) {
      std::fprintf(stderr, "Veltrano a besoin d'un écran, et n'en trouve pas. Pour imprimer sans écran, tapez :\n%s\n",
                   PrintToUsage);
      // StopProgram is left out, since a start that returned false has nothing to put away.
      return 1;
    }
    if (IsUninstalling()) {
      Uninstall();
    } else if (commandLine.PrintTo) {
      const TMuteScope mute;
      status = PrintTo(commandLine.Files, commandLine.Printer);
    } else {
      RunWindows(commandLine);
      if (LoadSaveOptions.Flags & lfRemoveOldBackups) PruneBackups();
      PlayExitSound();
    }
  } catch (const std::exception& error) {
    const std::string text = ErrorText(error);
    if (commandLine.PrintTo) {
      std::fprintf(stderr, "%s\n", text.c_str());
    } else if (!text.empty() && !IsDriveRemoved()) {
      ShowErrorBox(text);
    }
    status = 1;
  }
  // Also reached after an exception, even one that cut StartProgram short.
  StopProgram();
  if (!IsDriveRemoved()) RestartIfRequested();
  // _Exit runs no destructors of static objects and no atexit handlers, so whatever must happen at
  // the end, such as deleting temporary files, has to be done in StopProgram above.
  if (commandLine.PrintTo) std::_Exit(status);  // only memory is left, and the system takes it back much faster
  return status;
}
