/*
 * Builds the main window and hands messages, idle time and errors to the parts that deal with
 * them. The constructor hangs its handlers on App, and the destructor takes the idle and error
 * handlers off again. Until StartupEnded has run, Idle does nothing; afterwards each pass does
 * background work, updates the bars if that was requested and shows at most one deferred message.
 * Dispatch answers timers, the end of the session and files from outside. An error in the middle
 * of a document's change ends in ErrorArrived with a copy and the closing of that document.
 */
#include "shell/MainForm.h"

#include "commands/CommandHost.h"
#include "commands/CommandMenus.h"
#include "commands/toolbars/CommandBarBand.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "platform/DragDrop.h"
#include "platform/Instances.h"
#include "platform/Look.h"
#include "shell/DocDispatcher.h"
#include "shell/DocProject.h"
#include "shell/ShellCommands.h"
#include "shell/Startup.h"
#include "shell/StatusBar.h"
#include "shell/Templates.h"
#include "ui/dialogs/WindowDialogs.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/App.h"
#include "ui/framework/MenuResources.h"
#include "ui/framework/Screen.h"

namespace {

constexpr const char* ProgramTitle = "Traitement de texte Veltrano";
constexpr int MinSize = 370;
constexpr UINT WM_TAKEFILES = WM_USER + 1000;
using TFileNames = std::vector<std::u16string>;
constexpr int BoxError = 1, ButtonOk = 4;

TMainForm* mainForm = nullptr;
bool starting = true;

SIZE GetScreenSize() {
  const RECT screen = GetScreenRect();
  return {screen.right - screen.left, screen.bottom - screen.top};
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

HICON MakeProgramIcon() {
  const TPicture32& picture = LoadVectorPicture("icon", "Veltrano", 64, 64);
  if (picture.IsEmpty()) return nullptr;
  const HBITMAP colors = CreateBitmap(picture.Width, picture.Height, 1, 32, picture.Pixels.data());
  ICONINFO info;
  info.hbmColor = colors;
  const HICON icon = CreateIconIndirect(&info);
  // CreateIconIndirect has copied the bitmap, so ours must be freed here.
  DeleteObject(colors);
  return icon;
}

}  // namespace

// Valid only while the form lives; where that is uncertain, ask HasMainForm first.
TMainForm& MainForm() { return *mainForm; }
bool HasMainForm() { return mainForm; }
bool IsStarting() { return starting; }

const TClassInfo& TMainForm::Published() {
  static const TClassInfo info = Describe<This>("TMainForm", TForm::Published(), {});
  return info;
}

TMainForm::TMainForm() : StatusBar(new TStatusBar(this)), Background(*this) {
  // Set before the menus and bars are made, so that their code can already call MainForm().
  mainForm = this;
  App->MainForm = this;
  App->SetTitle(ProgramTitle);
  App->Icon = MakeProgramIcon();
  App->OnIdle = [this] { Idle(); };
  App->OnException = [this](TComponent*, const std::exception& error) { ErrorArrived(error); };
  SetBorderStyle(bsSizeable);
  SetFormStyle(fsMDIForm);
  SetAutoScroll(false);
  HotKeysEnabled = true;
  SetColor(SystemColor(COLOR_APPWORKSPACE));
  SetCaption(ProgramTitle);
  HotKeysEnabled = true;  // also without a document
  OnCloseQuery = [this](TComponent*, bool& canClose) { AskToClose(canClose); };
  StatusBar->SetParent(this);
  StatusBar->SetAlign(alBottom);
  auto* menu = new TMainMenu(this);
  LoadMenuResource(*menu, "MAIN");
  PrepareMenu(*menu);
  InstallShellCommands();
  InstallWindowDialogs();
  SetMenu(menu);
  CommandBars = new TCommandBarBand(this);
  CommandHost.DropDown = [this](int command) { CommandBars->OpenBarItem(command); };
  GetOptionsHolder().AddWriter([this](TSettingsStorage& file) {
    RememberSession();
    WINDOWPLACEMENT placement;
    GetWindowPlacement(GetHandle(), &placement);
    // The normal bounds are stored even when the window is maximized, so it can be restored to
    // them later. The 2 is what PlaceOnScreen reads as maximized.
    WriteMainWindowPlacement(file, GetScreenSize(),
                             {placement.rcNormalPosition, GetWindowState() == wsMaximized ? 2 : 0});
  });
  PlaceOnScreen();
  GetHandle();  // documents are made in its window
}

TMainForm::~TMainForm() {
  SetDestroying();
  // These handlers hold a pointer to this form and must not outlive it.
  CommandHost.DropDown = nullptr;
  StopTakingFiles();
  App->OnIdle = nullptr;
  App->OnException = nullptr;
  mainForm = nullptr;
}

void TMainForm::CreateWnd() {
  TForm::CreateWnd();
  // Accepting files belongs to the window handle, so it is repeated for every window that is made,
  // not done once in the constructor.
  if (EditOptions.Flags & eoDragDrop) DragAcceptFiles(ExistingHandle(), true);
}

void TMainForm::PlaceOnScreen() {
  const TMainWindowPlacement placement = ReadMainWindowPlacement(GetScreenSize(), GetWorkAreas());
  SetBoundsRect(placement.Bounds);
  if (placement.State == 2) SetWindowState(wsMaximized);
}

void TMainForm::ShowNow() {
  if (GetVisible()) return;
  UpdateUI();
  Show();
  // Lets the window be painted while the start is still going on.
  App->ProcessMessages();
}

void TMainForm::StartupEnded() {
  starting = false;
  UpdateUI();
  Show();
  // Files from another instance are taken only when this one can open them: not while it ends or
  // handles an error, not while a dialog disables the window, and not when the number of documents
  // is at its limit.
  TakeFilesOfOthers(GetHandle(), WM_TAKEFILES, [this] {
    return !App->Terminated && !handlingError_ && IsWindowEnabled(GetHandle()) &&
           DocDispatcher().Docs.Count() < TDocDispatcher::MaxDocuments;
  });
}

void TMainForm::UpdateCaption() {
  std::string caption = ProgramTitle;
  if (const std::u16string project = GetProjectFile(); !project.empty()) {
    caption += " - [Projet \"";
    // "C:\Textes\Lettres.vdpr" is shown as "Lettres".
    caption += WideToUtf8(ChangeFileExt(ExtractFileName(project), u""));
    caption += "\"]";
  }
  SetCaption(caption);
}

void TMainForm::UpdateUI() {
  // updating_ keeps an update from starting another one.
  if (updating_ || App->Terminated || handlingError_) return;
  updating_ = true;
  // Cleared before the work, so that a request made during it is kept for the next idle time.
  updateRequested_ = false;
  StatusBar->UpdatePanels();
  CommandBars->UpdateBars(0);
  CommandBars->SetHeight(CommandBars->GetThickness());
  CommandBars->UpdateAllBarStates();
  updating_ = false;
}

void TMainForm::Idle() {
  if (starting || handlingError_ || App->Terminated) return;
  SyncSideBySide();
  Background.Idle();
  const HWND window = GetHandle();
  if (DocDispatcher().Docs.IsEmpty() && GetActiveWindow() == window && GetFocus() != window) {
    ::SetFocus(window);  // so that keys still run commands
  }
  // However many requests came in since the last pass, they cost one update.
  if (updateRequested_) UpdateUI();
  ShowDeferredMessage();
}

void TMainForm::TellLater(TDeferredMessage message) {
  deferred_.push_back(std::move(message));
  PostMessage(GetHandle(), WM_NULL, 0, 0);  // the loop may be waiting
}

void TMainForm::ShowDeferredMessage() {
  // The message waits while a dialog is open, the mouse is captured or a menu is down, and is
  // tried again at the next idle time.
  if (deferred_.empty() || !IsWindowEnabled(GetHandle()) || GetCapture() || PopupList->InMenuLoop) return;
  const TDeferredMessage message = std::move(deferred_.front());
  // Taken off the list before it is shown: the box runs a message loop, and an Idle from there
  // must not find the same message again.
  deferred_.erase(deferred_.begin());
  // A negative Optional means a plain box; any other value is passed on as the number of an
  // optional message.
  if (message.Optional < 0) {
    Host().ShowMessageBox(message.Text, message.Kind, bbOk);
  } else {
    Host().ShowOptionalMessageBox(message.Optional, message.Text, message.Kind, bbOk);
  }
  PostMessage(GetHandle(), WM_NULL, 0, 0);  // for the next one
}

// The documents were asked before.
void TMainForm::AskToClose(bool& canClose) { canClose = SaveCurrentProject(); }

// An error outside of a change is told, and nothing else happens. Inside of one the document may be damaged: a copy of
// it is kept for the next start, and it is closed.
void TMainForm::ErrorArrived(const std::exception& error) {
  const std::string text = ErrorText(error);
  auto* doc = static_cast<TDoc*>(TDocModel::UnsafeDoc);
  // Only a document that is in the midst of a change and still registered gets closed. An error
  // that arrives during this handling is merely told, so the handling can't nest.
  if (handlingError_ || !doc || !DocDispatcher().Docs.Contains(doc)) {
    if (!text.empty()) Host().ShowMessageBox(text, BoxError, ButtonOk);
    return;
  }
  // While this is set, Idle and UpdateUI do nothing, so neither touches the damaged document while
  // the box is open.
  handlingError_ = true;
  while (TDocModel::UnsafeDoc) doc->EndUnsafeChange();
  std::string message = text + ". Le document \"" + WideToUtf8(doc->FileName) + "\" doit être fermé.";
  // The copy must be made before Unregister. KeepForNextStart also lets go of the recovery file,
  // so closing the document doesn't delete it.
  if (TBackgroundWork::KeepForNextStart(*doc)) {
    message += "\r\rVeltrano en a gardé une copie de secours, qu'il proposera au prochain démarrage.";
  }
  Host().ShowMessageBox(message, BoxError, ButtonOk);
  DocDispatcher().Unregister(*doc);
  handlingError_ = false;
}

void TMainForm::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case WM_GETMINMAXINFO:
      // The inherited handling goes first, so that our smallest size is the one that stays.
      TForm::Dispatch(message);
      message.Object<MINMAXINFO>()->ptMinTrackSize = {LookPixels(MinSize), LookPixels(MinSize)};
      return;
    case WM_TIMER:
      return Background.TimerExpired(static_cast<int>(message.WParam));
    case WM_ACTIVATEAPP:
      if (message.WParam && GeneralOptions.FlagsDOff & goDropMissingFiles) TrimRecentLists();
      RequestUpdate();
      return TForm::Dispatch(message);
    case WM_QUERYENDSESSION:
      // The system only asks here; a refusal, such as a project that couldn't be saved, keeps the
      // session open.
      message.Result = CloseQuery();
      return;
    case WM_ENDSESSION:  // only now the documents may go
      // Zero means that the session goes on after all, so everything stays open.
      if (!message.WParam) return;
      // Saved while the documents are still open, because the writer set in the constructor calls
      // RememberSession.
      if (!HasCmdSwitch(swDontSaveSettings)) GetOptionsHolder().Save();
      DocDispatcher().CloseAll();
      PostQuitMessage(0);
      return;
    case WM_TAKEFILES: {
      // The message carries a pointer to a list that now belongs to us; the unique_ptr frees it,
      // also when opening a file throws.
      const std::unique_ptr<TFileNames> files(reinterpret_cast<TFileNames*>(message.WParam));
      for (const std::u16string& path : *files) DocDispatcher().OpenFile(path);
      App->Restore();
      SetForegroundWindow(GetHandle());
      return;
    }
    case WM_DROPFILES:
      // Unlike above, this list is only lent and isn't freed here.
      return DocDispatcher().DropFiles(*reinterpret_cast<TFileNames*>(message.WParam));
  }
  TForm::Dispatch(message);
}
