#include "shell/ShellCommands.h"

#include <algorithm>

#include "commands/HotKeys.h"
#include "foundation/managers/Styles.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "shell/DocDispatcher.h"
#include "shell/MainForm.h"
#include "shell/StatusBar.h"
#include "shell/Templates.h"
#include "ui/framework/FileDialogs.h"

namespace {

constexpr TDocFormat WritableFormats[] = {dfRTF, dfCOD, dfTXT};  // in the order of the dialog
constexpr const char* DocumentMasks =
    "Tous les documents|*.rtf;*.doc;*.docx;*.odt;*.cod;*.wri;*.txt|Tous les fichiers|*.*";
constexpr const char* PictureMasks =
    "Toutes les images|*.png;*.jpg;*.jpeg;*.gif;*.bmp;*.emf;*.wmf|Tous les fichiers|*.*";
constexpr int PictureFolders = 1;

std::vector<std::u16string> AskFiles(TFileQuestion question) {
  TOpenDialog dialog;
  dialog.MultiSelect = question != fqTemplate;
  dialog.Filter = question == fqInsertPictures ? PictureMasks : DocumentMasks;
  if (question == fqInsertPictures) dialog.FolderSlot = PictureFolders;
  if (question == fqTemplate) {
    dialog.Title = "Choisir un modèle de document";
    dialog.InitialDir = GetTemplatesFolder();
    dialog.FolderSlot = -1;
  }
  return dialog.Execute() ? dialog.Files : std::vector<std::u16string>();
}

bool AskName(const TDoc& doc, TSaveKind kind, std::u16string& name, TDocFormat& format) {
  TSaveDialog dialog;
  for (const TDocFormat writable : WritableFormats) {
    if (!dialog.Filter.empty()) dialog.Filter += "|";
    dialog.Filter += FormatFilters[writable];
  }
  const auto own = std::find(std::begin(WritableFormats), std::end(WritableFormats), format);
  const bool known = own != std::end(WritableFormats);
  dialog.FilterIndex = known ? static_cast<int>(own - std::begin(WritableFormats)) + 1 : 1;
  dialog.FileName = known ? name : ChangeFileExt(name, u".rtf");
  if (kind == skTemplate) {
    dialog.InitialDir = GetTemplatesFolder();
    dialog.FileName = dialog.InitialDir + ExtractFileName(dialog.FileName);
    dialog.FolderSlot = -1;
  }
  if (!dialog.Execute()) return false;
  name = dialog.FileName;
  format = WritableFormats[std::clamp(dialog.FilterIndex, 1, static_cast<int>(std::size(WritableFormats))) - 1];
  return true;
}

bool MayClose(const std::vector<TDoc*>& docs) {
  return std::all_of(docs.begin(), docs.end(), [](TDoc* doc) { return DocDispatcher().FormOf(*doc).CloseQuery(); });
}

}  // namespace

bool SaveDocument(TDoc& doc, TSaveKind kind) {
  std::u16string name = doc.FileName;
  TDocFormat format = doc.Format;
  const TStateFlags& flags = doc.StateFlags;
  const bool writable =
      std::find(std::begin(WritableFormats), std::end(WritableFormats), format) != std::end(WritableFormats);
  const bool needsName = flags[sfUntitled] || flags[sfReadOnly] || flags[sfOpenedAsCopy] || flags[sfRecovered];
  if ((kind != skSave || needsName || !writable) && !AskName(doc, kind, name, format)) return false;
  if (kind == skSaveCopy || kind == skTemplate) {
    doc.SaveCopy(name, format);
    return true;
  }
  doc.SaveFile(name, format);
  RecentDocsList.AddToTop(name);
  DocPathsList.AddToTop(ExtractFilePath(name));
  DocDispatcher().UpdateCaptions(&doc);
  return true;
}

void InstallShellCommands() {
  constexpr const char* hotKeys = "HotKeyOverridesEx_fr";
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection("General");
  GetHotKeyManager().LoadOverrides(settings.ReadBinary(hotKeys));
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {
    if (GetHotKeyManager().HasOverrides()) file.WriteBinary(hotKeys, GetHotKeyManager().SaveOverrides());
  });
  StyleManager->HotKeyToText = HotKeyToText;

  TCommandHost& host = CommandHost;
  host.ActiveDocument = [] { return HasMainForm() ? ActiveDocument() : nullptr; };
  host.Documents = []() -> const TList<TDoc*>& { return DocDispatcher().Docs; };
  host.NewDocument = [](int format, std::u16string_view templateName) {
    return DocDispatcher().NewDocument(format, templateName);
  };
  host.OpenFile = [](std::u16string_view fileName) { return DocDispatcher().OpenFile(fileName); };
  host.Save = SaveDocument;
  host.MayClose = MayClose;
  host.Close = [](TDoc& doc) { DocDispatcher().Unregister(doc); };
  host.Activate = [](TDoc& doc) { DocDispatcher().Activate(doc); };
  host.Quit = [] { MainForm().Close(); };
  host.AskFiles = AskFiles;
  host.RelayoutWindows = [] {
    MainForm().StatusBar->SetVisible(NormalControls.StatusBar);
    DocDispatcher().UpdateAll();
  };
}
