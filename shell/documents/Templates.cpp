/*
 * Finds, lists, loads and changes the documents that new ones are copied from. FullName turns a
 * template's name into a path, and the other functions look up and open by that path. ReadTemplate
 * looks first among the open documents, then on the disk, then in the texts packed into the
 * program, and LoadTemplate falls back on the usual template when that gives nothing.
 * EditDefaultTemplate works on the open document where there is one, else on a hidden one that it
 * saves.
 */
#include "shell/documents/Templates.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr std::u16string_view NormalTemplate = u"Normal.rtf";
constexpr std::u16string_view BuiltInTemplates[] = {NormalTemplate, u"Brouillon.rtf"};

// An empty name becomes the path of Normal.rtf, "Lettre.rtf" is put behind the folder, and what
// begins with "/" stays as it is. So a full path can go through here again, as it does when
// EditDefaultTemplate hands one to LoadTemplate.
std::u16string FullName(std::u16string_view name) {
  if (name.empty()) name = NormalTemplate;
  return name.starts_with(u'/') ? std::u16string(name) : GetTemplatesFolder() + std::u16string(name);
}

std::u16string DefaultTemplatePath() {
  return FullName(GetDefaultTemplateName(GlobalOptions.DefDocTemplates.DefDocFmt));
}

// The text of the built-in template that stands for this file; empty for others.
std::string_view FindBuiltIn(std::u16string_view path) {
  for (const std::u16string_view name : BuiltInTemplates) {
    // Full paths are compared, so a file called Normal.rtf in another folder gets no built-in
    // text. The resource has the name without its ending: "Normal".
    if (CompareOrdinalW(path, FullName(name), true) == 0) {
      return FindResource("templates", WideToUtf8(ChangeFileExt(name, u"")));
    }
  }
  return {};
}

TDoc* FindOpenTemplate(const std::u16string& path) {
  TDoc* open = HasMainForm() ? DocDispatcher().Find(path) : nullptr;
  return open && !open->StateFlags[sfUntitled] ? open : nullptr;
}

// The template as RTF; empty when it can't be read.
std::string ReadTemplate(const std::u16string& path, TDocFormat& format) {
  TDoc hidden;
  TDoc* source = FindOpenTemplate(path);
  if (!source) {
    std::string bytes = LoadFileBytes(path);
    // A missing or empty file is replaced by its built-in text, if it has one. Here and for RTF
    // below, format keeps what the caller put into it.
    if (bytes.empty()) return std::string(FindBuiltIn(path));
    if (HasFormat(bytes, dfRTF)) return bytes;
    for (const TDocStateFlag flag : {sfEndWithParMark, sfQuietLoad}) hidden.StateFlags.set(flag);
    TDocOpeningOptions options{.FileName = path, .Flags = ofReadOnly | ofTemplate};
    if (!hidden.Load(options)) return {};
    source = &hidden;
  }
  // The text returned is RTF even when the template is not; format tells the caller what the
  // template itself is.
  format = source->Format;
  return source->WriteDocument({.Flags = soCopy});
}

}  // namespace

// --- The folder

std::u16string GetTemplatesFolder() { return GetAppFolder(UserFolder) + u"Modèles de document/"; }
bool IsInTemplatesFolder(std::u16string_view path) { return path.starts_with(GetTemplatesFolder()); }

bool CreateTemplatesFolder() {
  if (CreateDirectoryW(GetTemplatesFolder())) return true;
  Host().ShowMessageBox("Impossible de créer le dossier \"" + WideToUtf8(GetTemplatesFolder()) + "\".", bkError, bbOk);
  return false;
}

void TellWhereTemplatesLie() {
  Host().ShowMessageBox(
      "Les modèles de document doivent être placés dans le dossier suivant (ou l'un de ses sous-dossiers) :\r\r" +
          WideToUtf8(GetTemplatesFolder()),
      bkInformation, bbOk);
}

void EnsureTemplateFiles() {
  if (HasCmdSwitch(swDontSaveSettings) || !CreateDirectoryW(GetTemplatesFolder())) return;
  const auto ensure = [](std::u16string_view name, std::u16string_view builtIn) {
    // A file that is there is left alone, so the user's changes to it last.
    if (!GetFileInfo(FullName(name)).Exists) SaveFileBytes(FullName(name), FindBuiltIn(FullName(builtIn)));
  };
  try {
    for (const std::u16string_view name : BuiltInTemplates) ensure(name, name);
    // FindBuiltIn knows nothing under this name, so the file starts with the text of the usual
    // one.
    ensure(u"Pique-notes.rtf", NormalTemplate);
  } catch (const EAbort&) {  // the built-in texts do as well
  }
}

// --- Choosing

std::u16string GetDefaultTemplateName(int format) {
  return GlobalOptions.DefDocTemplates.Templates[DocFormats[format].TemplateIndex];
}

bool TemplateExists(std::u16string_view name) {
  return GetFileInfo(FullName(name)).Exists || !FindBuiltIn(FullName(name)).empty();
}

std::vector<std::u16string> ListTemplateFiles() {
  const std::u16string folder = GetTemplatesFolder();
  std::vector<std::u16string> names(std::begin(BuiltInTemplates), std::end(BuiltInTemplates));
  for (const std::u16string& path : ListFiles(folder, u"*")) {
    if (IsDocumentExtension(path)) names.push_back(path.substr(folder.size()));
  }
  std::sort(names.begin(), names.end());
  // A built-in template that also lies in the folder is in the list twice; sorting puts the two
  // side by side, where unique finds them.
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

std::vector<std::u16string> ListTemplatesAndOpenDocs() {
  std::vector<std::u16string> paths = ListTemplateFiles();
  for (std::u16string& path : paths) path = FullName(path);
  for (const TDoc* doc : DocDispatcher().Docs) {
    if (!std::ranges::count(paths, doc->FileName)) paths.push_back(doc->FileName);
  }
  return paths;
}

bool ChooseTemplateFile(std::u16string& name, std::string_view title) {
  if (!CreateTemplatesFolder()) return false;
  EnsureTemplateFiles();
  for (;;) {
    TExOpenDialog dialog;
    dialog.TemplateMode = true;
    dialog.Title = title;
    dialog.Filter = "Modèles de document|" + DocumentMasks();
    // The dialog starts at the present template, or at the folder when there is none. After a
    // choice outside the folder it starts here again, as name changes only on success.
    dialog.FileName = !name.empty() && GetFileInfo(FullName(name)).Exists ? FullName(name) : GetTemplatesFolder();
    dialog.FolderSlot = NoFolderSlot;
    if (!dialog.Execute()) return false;
    if (IsInTemplatesFolder(dialog.FileName)) {
      name = dialog.FileName.substr(GetTemplatesFolder().size());
      return true;
    }
    TellWhereTemplatesLie();
  }
}

// --- Using

bool LoadTemplate(TDocFiles& doc, std::u16string_view name) {
  const std::u16string path = FullName(name);
  TDocFormat format = dfRTF;
  std::string rtf = ReadTemplate(path, format);
  if (rtf.empty()) {
    Host().ShowMessageBox("Impossible d'ouvrir le fichier \"" + WideToUtf8(path) + "\".", bkError, bbOk);
    rtf = ReadTemplate(FullName(NormalTemplate), format);
    // ReadTemplate gives the built-in text for a missing or empty file, but not for one whose
    // loading fails; this covers a damaged Normal.rtf.
    if (rtf.empty()) rtf = FindBuiltIn(FullName(NormalTemplate));
  }
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(rtf);
  options.Flags = ofTemplate;
  if (!doc.Load(options)) return false;
  // Set after loading, since the bytes just loaded were RTF whatever the format of the template.
  doc.Format = format;
  doc.LostContent = false;  // the template's file keeps it
  return true;
}

bool ChangeDefaultTemplate(std::string_view message, const std::function<void(TDoc&)>& apply) {
  const std::u16string path = DefaultTemplatePath();
  const std::string question = std::string(message) +
                               "\r\rCes changements affecteront tout nouveau document créé à partir du modèle de "
                               "document \"" +
                               WideToUtf8(ExtractFileName(path)) + "\".";
  return Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes && EditDefaultTemplate(apply);
}

bool EditDefaultTemplate(const std::function<void(TDoc&)>& apply) {
  const std::u16string path = DefaultTemplatePath();
  if (TDoc* open = FindOpenTemplate(path)) {
    apply(*open);
    return true;
  }
  TDoc hidden;
  for (const TDocStateFlag flag : {sfEndWithParMark, sfOffscreen}) hidden.StateFlags.set(flag);
  TDocOpeningOptions options{.FileName = path, .Flags = ofTemplate};
  // The folder comes first because SaveFile needs it below. A file that isn't there yet is made
  // from LoadTemplate's text, which leaves hidden.Format set for the saving.
  if (!CreateTemplatesFolder() || !(GetFileInfo(path).Exists ? hidden.Load(options) : LoadTemplate(hidden, path)))
    return false;
  apply(hidden);
  hidden.SaveFile(path, IsSavableFormat(hidden.Format) ? hidden.Format : dfRTF);
  return true;
}
