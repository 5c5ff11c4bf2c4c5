#include "shell/ShellHosts.h"

#include "foundation/core/Host.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "platform/Clipboard.h"
#include "shell/DocDispatcher.h"
#include "shell/MainForm.h"
#include "shell/StatusBar.h"
#include "shell/Templates.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"

namespace {

// Texts have a carriage return for each line break.
std::u16string ToBoxText(std::string_view text) {
  std::u16string wide = Utf8ToWide(text);
  std::replace(wide.begin(), wide.end(), u'\r', u'\n');
  return wide;
}

constexpr int Yes = 1, No = 2, Ok = 4, Cancel = 8, Abort = 16, Retry = 32, Ignore = 64;  // buttons of message boxes

UINT GetBoxType(int buttons) {
  switch (buttons) {
    case Yes | No:
      return MB_YESNO;
    case Yes | No | Cancel:
      return MB_YESNOCANCEL;
    case Yes | Cancel:
    case Ok | Cancel:
      return MB_OKCANCEL;
    case Retry | Cancel:
      return MB_RETRYCANCEL;
    case Abort | Retry | Ignore:
      return MB_ABORTRETRYIGNORE;
    default:
      return MB_OK;
  }
}

struct TShellHost : THost {
  void BeginProgress(int64_t maximum, std::u16string_view text) override {
    if (HasMainForm()) MainForm().StatusBar->BeginProgress(maximum, WideToUtf8(text));
  }
  void SetProgress(int64_t position) override {
    if (HasMainForm()) MainForm().StatusBar->SetProgress(position);
  }
  void EndProgress(bool showFull) override {
    if (HasMainForm()) MainForm().StatusBar->EndProgress(showFull);
  }

  int ShowMessageBox(std::string_view text, int kind, int buttons) override {
    constexpr UINT icons[] = {MB_ICONWARNING, MB_ICONERROR, MB_ICONINFORMATION, MB_ICONQUESTION};
    const int answer =
        MessageBoxW(nullptr, ToBoxText(text).c_str(), u"Veltrano", icons[kind & 3] | GetBoxType(buttons));
    return answer == IDOK && buttons & Yes ? IDYES : answer;
  }
  int ShowOptionalMessageBox(int message, std::string_view text, int kind, int buttons) override {
    return ShowMessageBox(text, kind, buttons);
  }

  bool IsClosing() override { return App && App->Terminated; }
  bool ActivateDocument(std::u16string_view fileName) override {
    TDoc* doc = HasMainForm() ? DocDispatcher().Find(fileName) : nullptr;
    if (doc) DocDispatcher().Activate(*doc);
    return doc;
  }
  bool OpenDocument(std::u16string_view fileName) override {
    return HasMainForm() && DocDispatcher().OpenFile(fileName);
  }
  bool IsDocumentOpen(std::u16string_view fileName) override { return HasMainForm() && DocDispatcher().Find(fileName); }
  bool IsInTemplatesFolder(std::u16string_view fileName) override { return ::IsInTemplatesFolder(fileName); }
  std::u16string NewDocumentFolder() override { return GetDefaultDocFolder(0); }
  void RequestUIUpdate() override {
    if (HasMainForm()) MainForm().RequestUpdate();
  }
  void CopyText(std::u16string_view text) override {
    if (!OpenClipboard(nullptr)) return;
    EmptyClipboard();
    SetClipboardData(CF_UNICODETEXT, {reinterpret_cast<const char*>(text.data()), 2 * text.size()});
    CloseClipboard();
  }
} shellHost;

struct TShellDocFormHost : TDocFormHost {
  void DocActivated(TDoc* doc) override {
    DocDispatcher().Active = doc;
    MainForm().RequestUpdate();
  }
  void CloseDoc(TDoc& doc) override { DocDispatcher().Unregister(doc); }
  void ShowStatusText(std::string_view text) override { MainForm().StatusBar->SetMessage(text); }
} shellDocFormHost;

struct TShellFileQuestions : TFileQuestions {
  std::u16string DefaultTemplate(int format) override {
    const std::u16string path = GetTemplatesFolder() + GetDefaultTemplateName(format);
    return GetFileInfo(path).Exists ? path : u"";
  }
} shellFileQuestions;

}  // namespace

void InstallShellHosts() {
  SetHost(&shellHost);
  SetDocFormHost(&shellDocFormHost);
  SetFileQuestions(&shellFileQuestions);
}

void RemoveShellHosts() {
  SetFileQuestions(nullptr);
  SetDocFormHost(nullptr);
  SetHost(nullptr);
}
