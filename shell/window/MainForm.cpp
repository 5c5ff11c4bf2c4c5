#include "shell/window/MainForm.h"

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/CommandMenus.h"
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/CommandBarHints.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/core/Restart.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "platform/Clipboard.h"
#include "platform/DesktopColors.h"
#include "platform/DragDrop.h"
#include "platform/InstalledFonts.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "platform/Session.h"
#include "platform/System.h"
#include "shell/ShellCommands.h"
#include "shell/Startup.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/help/HelpWindow.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/updates/UpdateCheck.h"
#include "shell/window/FullScreen.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/ControlBoard.h"
#include "ui/board/InstallBoard.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/windows/WindowDialogs.h"
#include "ui/docwindow/FakeCaret.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/App.h"
#include "ui/framework/DesktopScale.h"
#include "ui/framework/Screen.h"
#include "ui/framework/core/ControlDrag.h"
#include "ui/framework/core/OpenPopups.h"
#include "ui/framework/dialogs/UnaskedBoxes.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

constexpr int MinSize = 370;
constexpr UINT WM_TAKEFILES = WM_USER + 1000;

TMainForm* mainForm = nullptr;
bool starting = true;
std::vector<THandedFiles> waitingFiles;  // handed over while a menu was open, or a question at the start

SIZE GetScreenSize() {
  const RECT screen = GetScreenRect();
  return {screen.right - screen.left, screen.bottom - screen.top};
}

// At a large scale the screen still has room for it, with the desktop's title bar.
POINT GetSmallestSize() {
  const RECT area = GetWorkArea();
  return {std::min<int>(LookPixels(MinSize), (area.right - area.left) * 3 / 4),
          std::min<int>(LookPixels(MinSize), (area.bottom - area.top) * 3 / 4)};
}

std::vector<RECT> GetWorkAreas() {
  std::vector<RECT> areas;
  EnumDisplayMonitors([&](HMONITOR monitor) {
    MONITORINFO info;
    GetMonitorInfo(monitor, &info);
    areas.push_back(info.rcWork);
    return true;
  });
  return areas;
}

// Escape gives up what the mouse is doing, wherever the focus is. Documents see to that themselves.
void CancelMouseOnEscape(MSG& message, bool& handled) {
  if (message.message != WM_KEYDOWN || message.wParam != VK_ESCAPE || !IsKeyDown(VK_LBUTTON)) return;
  TControl* control = GetCaptureControl();
  if (!control && CustomizingToolbars) {  // a button is being dragged
    handled = true;
    return AbortDrag();
  }
  if (!control || dynamic_cast<TDocForm*>(control)) return;
  control->Perform(WM_CANCELMODE);
  SetCaptureControl(nullptr);
  handled = true;
}

void ResendHover() {
  POINT mouse;
  GetCursorPos(&mouse);
  const HWND window = WindowFromPoint(mouse);
  const auto showsDoc = [&](TDoc* doc) { return DocDispatcher().FormOf(*doc).ExistingHandle() == window; };
  if (GetCapture() || std::ranges::none_of(DocDispatcher().Docs, showsDoc)) return;
  ScreenToClient(window, &mouse);
  const WPARAM keys = (IsKeyDown(VK_SHIFT) ? MK_SHIFT : 0) | (IsKeyDown(VK_CONTROL) ? MK_CONTROL : 0);
  SendMessage(window, WM_MOUSEMOVE, keys, PointToLParam(mouse));
}

// Before the key takes the hint away.
void ExplainHintOnF1(const MSG& message, bool& handled) {
  if (message.message != WM_KEYDOWN || message.wParam != VK_F1 || ShiftStateFromKeyData(message.lParam)) return;
  const int topic = GetShownHintTopic();
  if (!topic) return;
  App->CancelHint();
  ShowHelpTopic(topic);
  handled = true;
}

}  // namespace

TMainForm& MainForm() { return *mainForm; }
bool HasMainForm() { return mainForm; }
bool IsStarting() { return starting; }

const TClassInfo& TMainForm::Published() {
  static const TClassInfo info = Describe<This>("TMainForm", TForm::Published(), {});
  return info;
}

TMainForm::TMainForm() : Background(*this), StatusBar(new TStatusBar(this, Background.Counter)) {
  mainForm = this;
  App->MainForm = this;
  App->SetTitle(ProgramTitle);
  App->OnMessage = [](MSG& message, bool& handled) {
    GetHotKeyManager().Watch(message);
    CancelMouseOnEscape(message, handled);
    ExplainHintOnF1(message, handled);
  };
  App->OnIdle = [this] { Idle(); };
  App->OnException = [this](TComponent*, const std::exception& error) { ErrorArrived(error); };
  SetBorderStyle(bsSizeable);
  SetFormStyle(fsMDIForm);
  SetAutoScroll(false);
  SetColor(SystemColor(COLOR_APPWORKSPACE));
  SetCaption(ProgramTitle);
  HotKeysEnabled = true;  // also without a document
  OnCloseQuery = [this](TComponent*, bool& canClose) { AskToClose(canClose); };
  OnClose = [](TComponent*, TCloseAction&) {  // not when the session ends: no installer could run then
    if (GetRestartCommand().empty() && IsUpdateCheckDue()) RunUpdateCheck();
  };
  StatusBar->SetParent(this);
  StatusBar->SetAlign(alBottom);
  InstallDialogs();
  InstallProofing();
  auto* menu = new TMainMenu(this);
  LoadMenuResource(*menu, "MAIN");
  PrepareMenu(*menu);
  InstallShellCommands();
  AddClipNotesCommands();
  InstallWindowDialogs();
  InstallBoard();
  SetMenu(menu);
  CommandBars = new TCommandBarBand(this);
  DocBar = new TDocBar(this);
  CommandHost.DropDown = [this](int command) { return OpenBarItem(command); };
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {  // it outlives the window
    if (mainForm) mainForm->SaveOwnSettings(file);
  });
  PlaceOnScreen();
  const bool settingsFree = HasCmdSwitch(swDontLoadSettings) && HasCmdSwitch(swDontSaveSettings);
  TakeFilesOfOthers(GetHandle(), WM_TAKEFILES, settingsFree, [this] {
    const TDoc* active = ActiveDocument();
    return !App->Terminated && !App->QuitPosted && !handlingError_ && !OnlyPrints &&
           (starting || IsWindowEnabled(GetHandle())) && DocDispatcher().Docs.Count() < TDocDispatcher::MaxDocuments &&
           !(active && active->IsUserDragging());
  });
}

TMainForm::~TMainForm() {
  SetDestroying();
  CommandHost.DropDown = nullptr;
  StopTakingFiles();
  WatchDesktopColors(nullptr);
  App->OnIdle = nullptr;
  App->OnException = nullptr;
  FreeClipNotesBank();
  mainForm = nullptr;
}

void TMainForm::CreateWnd() {
  TForm::CreateWnd();
  AddClipboardFormatListener(ExistingHandle());
}

void TMainForm::AlignControls(TControl* moved, RECT& rect) {
  TForm::AlignControls(moved, rect);
  for (const TDoc* doc : DocDispatcher().Docs) DocDispatcher().FormOf(*doc).FollowFrame();
}

void TMainForm::PlaceOnScreen() {
  const TMainWindowPlacement placement = ReadMainWindowPlacement(GetScreenSize(), GetWorkAreas());
  SetBoundsRect(placement.Bounds);
  if (placement.State == 2) SetWindowState(wsMaximized);
  maximized_ = placement.State == 2;
}

void TMainForm::ShowNow() {
  if (GetVisible()) return;
  UpdateUI();
  Show();
  // It is only painted: what the user types is for the document that will be there.
  for (MSG message; PeekMessage(&message, nullptr, WM_PAINT, WM_PAINT, PM_REMOVE);) DispatchMessage(&message);
}

void TMainForm::StartupEnded() {
  starting = false;
  UserActive();
  UpdateUI();
  Show();
  WatchDesktopColors(GetHandle());
}

void TMainForm::SaveOwnSettings(TSettingsStorage& file) {
  if (!OnlyPrints && !starting) RememberSession();
  WINDOWPLACEMENT placement;
  GetWindowPlacement(GetHandle(), &placement);
  WriteMainWindowPlacement(file, GetScreenSize(), {placement.rcNormalPosition, maximized_ ? 2 : 0});
}

TPopupMenu& TMainForm::EnsurePopupMenu(std::string_view name) {
  TPopupMenu*& menu = popupMenus_[std::string(name)];
  if (menu) return *menu;
  menu = new TPopupMenu(this);
  LoadMenuResource(*menu, name);
  PrepareMenu(*menu);
  menu->OnPopup = [menu](TComponent*) { UpdateMenu(*menu); };
  return *menu;
}

void TMainForm::UpdateCaption() {
  std::string caption = ProgramTitle;
  if (const std::u16string project = GetProjectFile(); !project.empty()) {
    caption += " - [Projet \"";
    caption += WideToUtf8(ChangeFileExt(ExtractFileName(project), u""));
    caption += "\"]";
  }
  SetCaption(caption);
}

// --- While the user does nothing

void TMainForm::UserActive() {
  closeAgreed_ = false;
  Background.UserActive();
}

bool TMainForm::IsAtRest() const { return !starting && !App->Terminated; }

void TMainForm::Idle() {
  if (!IsAtRest()) return;
  if (handlingError_) return Background.Run(true);
  const HWND window = GetHandle();
  if (IsWindowEnabled(window)) {  // else a question is open, perhaps in the middle of some work
    StatusBar->DropProgress();
    FollowDesktop();
  }
  if (DocDispatcher().Docs.IsEmpty() && GetActiveWindow() == window && GetFocus() != window) {
    ::SetFocus(window);  // so that keys still run commands
  }
  if (IsWindowEnabled(window) && !IsInputTaken()) {
    for (const THandedFiles& request : std::exchange(waitingFiles, {})) TakeFiles(request);
  }
  if (std::exchange(clipboardChanged_, false)) CaptureClipboard();
  Background.Run();
  if (updateRequested_ || (ToolbarsAutoHide() && ShouldHideToolbars() == CommandBars->GetVisible())) UpdateUI();
  if (std::exchange(hoverRequested_, false)) ResendHover();
  UpdateFakeCaret(CustomizingToolbars ? nullptr : ActiveDocForm());
  SyncSideBySide();
  ShowWaitingChord();
  AskDeferredQuestion();
}

void TMainForm::ShowWaitingChord() {
  const uint32_t chord = GetHotKeyManager().GetWaitingChord();
  if (std::exchange(chordShown_, chord) == chord) return;
  StatusBar->SetMessage(chord ? HotKeyToText(chord) + " : appuyez sur la seconde touche du raccourci" : "");
}

void TMainForm::FollowDesktop() {
  if (!std::exchange(desktopChanged_, false)) return;
  const TColorModes& modes = ColorModes();
  if (FollowDesktopScale(modes.Modes[modes.Current].InterfaceColor)) {
    FontManager->Refresh();
    ApplyColorMode();
    ApplyToolbarLayout();
  }
  if (modes.FollowSystem && modes.Current != DesktopIsDark()) ExecuteCommand(cmAutomaticColors);
}

void TMainForm::TellLater(TDeferredMessage message) {
  AskLater([message] {
    if (message.Optional == NotOptional) {
      Host().ShowMessageBox(message.Text, message.Kind, bbOk);
    } else {
      Host().ShowOptionalMessageBox(message.Optional, message.Text, message.Kind, bbOk);
    }
  });
}

void TMainForm::AskLater(std::function<void()> question) {
  deferred_.push_back(std::move(question));
  PostMessage(GetHandle(), WM_NULL, 0, 0);  // the loop may be waiting
}

void TMainForm::AskDeferredQuestion() {
  if (deferred_.empty() || !IsWindowEnabled(GetHandle()) || IsInputTaken()) return;
  const TValueScope unasked(UnaskedBoxClock, Background.Clock);
  const std::function<void()> question = std::move(deferred_.front());
  deferred_.erase(deferred_.begin());
  question();
  Background.UserActive();                  // who has answered goes on writing, and isn't asked again at once
  PostMessage(GetHandle(), WM_NULL, 0, 0);  // for the next one
}

// --- Messages for the program as a whole

// What is to be printed leaves everything as it was.
void TMainForm::TakeFiles(const THandedFiles& request) {
  const bool minimized = GetWindowState() == wsMinimized;
  if (minimized) SetWindowState(maximized_ ? wsMaximized : wsNormal);
  SetForegroundWindow(GetHandle());
  TDocDispatcher& documents = DocDispatcher();
  for (const std::u16string& path : request.Files) {
    TDoc* open = documents.Find(path);
    if (request.Print && open) {
      documents.Activate(*open);
      ExecuteCommand(cmPrint);
    } else if (documents.OpenFile(path) && request.Print) {
      ExecuteCommand(cmPrint);
      ExecuteCommand(cmClose);
    }
  }
  if (request.Print && minimized) App->Minimize();
}

void TMainForm::CloseMainWindow() {
  if (IsClosing()) return;
  Close();
  if (App->QuitPosted) return;
  CancelRestart();
  SettingsReplaced = false;
}

// The documents were asked before. The settings are to keep the windows as they ordinarily are.
void TMainForm::AskToClose(bool& canClose) {
  canClose = SaveCurrentProject() && GetClipboardManager().QueryClose() && SaveClipNotesAtExit();
  if (!canClose) return;
  SetFullScreen(false);
  CompareSideBySide(nullptr, nullptr);
}

void TMainForm::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_GETMINMAXINFO:
      TForm::Dispatch(message);
      message.Object<MINMAXINFO>()->ptMinTrackSize = GetSmallestSize();
      return;
    case WM_SIZE:
      if (message.WParam != SIZE_MINIMIZED) maximized_ = message.WParam == SIZE_MAXIMIZED;
      updateRequested_ = true;  // toolbars that hide by themselves are placed by hand
      break;
    case WM_MOVE:
      if (GetVisible()) CommandBars->CloseAllOverflows();  // they would stay behind
      break;
    case WM_CLOSE:
      if (CustomizingToolbars) return;
      break;
    case WM_TIMER:
      if (IsAtRest()) Background.Run(handlingError_);
      return;
    case WM_CLIPBOARDUPDATE:
      clipboardChanged_ = updateRequested_ = true;
      break;
    case WM_FONTCHANGE:
      FontManager->Refresh();
      break;
    case WM_ACTIVATEAPP:
      if (message.WParam && RescanFonts()) PostMessage(GetHandle(), WM_FONTCHANGE, 0, 0);
      if (message.WParam) ClipLibraryChanged = true;  // perhaps, by another program
      if (message.WParam && GeneralOptions.FlagsDOff & goDropMissingFiles) TrimRecentLists();
      if (!message.WParam && ActiveDocument()) ActiveDocument()->CancelPreview();
      RequestUpdate();
      [[fallthrough]];  // not every desktop tells of new colours
    case WM_SETTINGCHANGE:
      desktopChanged_ = true;
      break;
    case WM_SYSCOLORCHANGE:  // the documents' colours may name those of the interface
      SelectColorMode(ColorModes().Current);
      break;
    case WM_QUERYENDSESSION:
      message.Result = QueryEndSession(!(message.LParam & ENDSESSION_CRITICAL));
      return;
    case WM_ENDSESSION:
      if (message.WParam)
        EndSession(message.LParam & ENDSESSION_CRITICAL);
      else
        closeAgreed_ = false;
      return;
    case WM_TAKEFILES: {
      const std::unique_ptr<THandedFiles> request(reinterpret_cast<THandedFiles*>(message.WParam));
      if (!starting && !IsInputTaken()) return TakeFiles(*request);
      waitingFiles.push_back(*request);
      return;
    }
    case WM_DROPFILES:
      return DocDispatcher().DropFiles(*reinterpret_cast<std::vector<std::u16string>*>(message.WParam));
  }
  TForm::Dispatch(message);
}
