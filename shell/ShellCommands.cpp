#include "shell/ShellCommands.h"

#include <algorithm>

#include "commands/HotKeys.h"
#include "foundation/core/Errors.h"
#include "foundation/managers/Styles.h"
#include "foundation/settings/Encryption.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "shell/DocDispatcher.h"
#include "shell/FullScreen.h"
#include "shell/MainForm.h"
#include "shell/Templates.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/framework/FileDialogs.h"
#include "ui/framework/MessageBoxes.h"

namespace {

constexpr TDocFormat WritableFormats[] = {dfRTF, dfCOD, dfTXT};  // in the order of the dialog
constexpr const char* DocumentMasks =
    "Tous les documents|*.rtf;*.doc;*.docx;*.odt;*.cod;*.wri;*.txt|Tous les fichiers|*.*";
constexpr const char* PictureMasks =
    "Toutes les images|*.png;*.jpg;*.jpeg;*.gif;*.bmp;*.emf;*.wmf|Tous les fichiers|*.*";
constexpr int DocumentFolders = 2, PictureFolders = 5;  // of the remembered ones

std::vector<std::u16string> AskFiles(TFileQuestion question) {
  TOpenDialog dialog;
  dialog.MultiSelect = question != fqTemplate;
  dialog.Filter = question == fqInsertPictures ? PictureMasks : DocumentMasks;
  dialog.FolderSlot = question == fqInsertPictures ? PictureFolders : DocumentFolders;
  if (question == fqTemplate) {
    WriteMissingTemplates();
    dialog.Title = "Choisir un modèle de document";
    dialog.InitialDir = GetTemplatesFolder();
    dialog.FolderSlot = -1;
  }
  return dialog.Execute() ? dialog.Files : std::vector<std::u16string>();
}

std::string Quoted(std::u16string_view fileName) { return "\"" + WideToUtf8(fileName) + "\""; }

// Whether the document, or a copy of it, may take this name; the user knows why not.
bool MayTakeName(const TDoc& doc, TSaveKind kind, std::u16string_view name) {
  if (kind == skTemplate && !IsInTemplatesFolder(name)) {
    ShowInfo(
        "Les modèles de document doivent être placés dans le dossier suivant (ou l'un de ses sous-dossiers) :\r\r" +
        WideToUtf8(GetTemplatesFolder()));
    return false;
  }
  const TDoc* open = DocDispatcher().Find(name);
  if (!open || (open == &doc && doc.StateFlags[sfUntitled])) return true;
  if (open != &doc || kind == skSaveCopy || kind == skTemplate) {
    ShowWarning("Le document " + Quoted(name) +
                " est déjà ouvert. Choisissez un autre nom ou un autre dossier, ou fermez d'abord ce document.");
    return false;
  }
  if (doc.StateFlags[sfOpenedAsCopy]) {
    ShowWarning("Le fichier " + Quoted(name) + " est en cours d'utilisation par une autre application.");
    return false;
  }
  if (doc.StateFlags[sfReadOnly]) {
    ShowInfo("Le document " + Quoted(name) + " a été ouvert en lecture seule.");
    return false;
  }
  return true;
}

bool AskName(const TDoc& doc, TSaveKind kind, std::u16string& name, TDocFormat& format) {
  do {
    TSaveDialog dialog;
    for (const TDocFormat writable : WritableFormats) {
      if (!dialog.Filter.empty()) dialog.Filter += "|";
      dialog.Filter += FormatFilters[writable];
    }
    const auto own = std::find(std::begin(WritableFormats), std::end(WritableFormats), format);
    const bool known = own != std::end(WritableFormats);
    dialog.FilterIndex = known ? static_cast<int>(own - std::begin(WritableFormats)) + 1 : 1;
    dialog.FileName = known ? name : ChangeFileExt(name, u".rtf");
    dialog.FolderSlot = DocumentFolders;
    if (kind == skSaveCopy) dialog.Title = "Enregistrer une copie";
    if (kind == skTemplate) {
      WriteMissingTemplates();
      dialog.Title = "Enregistrer comme modèle";
      dialog.InitialDir = GetTemplatesFolder();
      dialog.FileName = dialog.InitialDir + ExtractFileName(dialog.FileName);
      dialog.FolderSlot = -1;
    }
    if (!dialog.Execute()) return false;
    name = dialog.FileName;
    format = WritableFormats[std::clamp(dialog.FilterIndex, 1, static_cast<int>(std::size(WritableFormats))) - 1];
  } while (!MayTakeName(doc, kind, name));
  return true;
}

// False when it failed and the user gave up.
template <typename TWrite>
bool Write(std::u16string_view name, TWrite write) {
  try {
    write();
    return true;
  } catch (const EAbort&) {
    return false;
  }
}

bool MayClose(const std::vector<TDoc*>& docs) {
  return std::all_of(docs.begin(), docs.end(), [](TDoc* doc) { return DocDispatcher().FormOf(*doc).CloseQuery(); });
}

}  // namespace

std::u16string GetDocumentFolder() {
  std::u16string folder = LastFolders.size() > DocumentFolders ? LastFolders[DocumentFolders] : u"";
  if (folder.empty() || !GetFileInfo(folder).Folder) folder = GetDefaultDocFolder(DocumentFolders);
  if (!GetFileInfo(folder).Folder) folder = GetUserFolder(TUserFolder::Home);
  AddTrailingBackslash(folder);
  return folder;
}

bool SaveDocument(TDoc& doc, TSaveKind kind) {
  std::u16string name = doc.FileName;
  TDocFormat format = doc.Format;
  const TStateFlags& flags = doc.StateFlags;
  const bool writable =
      std::find(std::begin(WritableFormats), std::end(WritableFormats), format) != std::end(WritableFormats);
  const bool needsName = flags[sfUntitled] || flags[sfReadOnly] || flags[sfOpenedAsCopy] || flags[sfRecovered];
  bool asks = kind != skSave || needsName || !writable;
  if (!asks) {
    const TFileInfo file = GetFileInfo(name);
    if (file.Exists && doc.FileStamp.Exists && !file.SameAs(doc.FileStamp)) {
      const std::string question =
          "Le document " + Quoted(name) +
          " a été modifié par une autre application. L'enregistrement de ce document dans Veltrano annulera toutes les "
          "modifications introduites par l'autre application. Enregistrer le document malgré tout ?";
      constexpr int changedByOther = 3;
      const TModalResult answer = ShowOptionalMessage(question, bkConfirmation, changedByOther);
      if (answer != mrYes && answer != mrNo) return false;
      asks = answer == mrNo;
    }
  }
  if (asks && !AskName(doc, kind, name, format)) return false;

  const bool copy = kind == skSaveCopy || kind == skTemplate;
  const std::string passwordBefore = doc.Password;
  if (format == dfCOD && (copy || doc.Format != dfCOD || doc.Password.empty())) {
    std::string password;
    if (!AskSavingPassword(name, password)) return false;
    doc.Password = EncryptString(password);
  }
  if (copy) {
    const bool saved = Write(name, [&] { doc.SaveCopy(name, format); });
    doc.Password = passwordBefore;
    return saved;
  }
  if (!Write(name, [&] { doc.SaveFile(name, format); })) {
    doc.Password = passwordBefore;
    return false;
  }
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

  AddProjectCommands();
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
  host.SetFullScreen = SetFullScreen;
  host.RelayoutWindows = [] {
    MainForm().UpdateUI();
    DocDispatcher().UpdateAll();
  };
}
