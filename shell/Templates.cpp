/*
 * Finds, lists and loads the templates for new documents, from the user's folder first and from
 * the program's resources second. Files and resources meet under one name: FileOfBuiltin turns a
 * resource's name into a file name, and FindBuiltin takes the ending off again.
 * WriteMissingTemplates puts the built-in ones into the folder, but LoadTemplate doesn't depend on
 * that having worked.
 */
#include "shell/Templates.h"

#include <algorithm>

#include "formats/Document.h"
#include "formats/native/Detection.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

constexpr std::u16string_view NormalTemplate = u"Normal.rtf";

// The built-in text of a template that has this file name; empty for others.
std::string_view FindBuiltin(std::u16string_view name) {
  return name.ends_with(u".rtf") ? FindResource("templates", WideToUtf8(name.substr(0, name.size() - 4))) : "";
}

// "Normal.rtf": resources have their names in small letters, files as the settings name them.
std::u16string FileOfBuiltin(std::string_view name) {
  const std::u16string file = Utf8ToWide(name) + u".rtf";
  return UpperCaseW(file.substr(0, 1)) + file.substr(1);
}

std::u16string FullName(std::u16string_view name) {
  return name.starts_with(u'/') ? std::u16string(name) : GetTemplatesFolder() + std::u16string(name);
}

}  // namespace

std::u16string GetTemplatesFolder() { return GetAppFolder(UserFolder) + u"Modèles de document/"; }
// The folder's name ends with a slash, so another folder whose name merely begins the same way
// doesn't match.
bool IsInTemplatesFolder(std::u16string_view path) { return path.starts_with(GetTemplatesFolder()); }

std::u16string GetDefaultTemplateName(int format) {
  const auto& templates = GlobalOptions.DefDocTemplates.Templates;
  switch (format) {
    case dfDOC:
      return templates[1];
    case dfDOCX:
      return templates[2];
    case dfCOD:
      return templates[3];
    case dfTXT:
      return templates[4];
    default:
      // RTF and all formats without an entry of their own.
      return templates[0];
  }
}

std::vector<std::u16string> ListTemplateFiles() {
  const std::u16string folder = GetTemplatesFolder();
  std::vector<std::u16string> names;
  for (const char16_t* mask : {u"*.rtf", u"*.doc", u"*.docx", u"*.cod", u"*.wri", u"*.txt"}) {
    for (const std::u16string& path : ListFiles(folder, mask)) names.push_back(path.substr(folder.size()));
  }
  for (const std::string_view builtin : ListResources("templates")) names.push_back(FileOfBuiltin(builtin));
  // Sorting must come first, as unique drops only equal neighbours. A built-in template that also
  // lies in the folder is thus listed once.
  std::sort(names.begin(), names.end());
  names.erase(std::unique(names.begin(), names.end()), names.end());
  return names;
}

void WriteMissingTemplates() {
  if (HasCmdSwitch(swDontSaveSettings)) return;
  const std::u16string folder = GetTemplatesFolder();
  if (!CreateDirectoryW(folder)) return;
  for (const std::string_view name : ListResources("templates")) {
    const std::u16string path = folder + FileOfBuiltin(name);
    // A file already there is left alone, so the user's changes to it last.
    if (GetFileInfo(path).Exists) continue;
    try {
      SaveFileBytes(path, FindResource("templates", name));
    } catch (const EAbort&) {  // the built-in text does as well
    }
  }
}

bool LoadTemplate(TDoc& doc, std::u16string_view name) {
  const std::u16string path = FullName(name.empty() ? NormalTemplate : name);
  std::string bytes = LoadFileBytes(path);
  // An empty file is treated like one that can't be read.
  if (bytes.empty()) {
    // Only the file name counts here, so a full path into another folder may also end at a
    // built-in template. No message appears in that case.
    std::string_view builtin = FindBuiltin(ExtractFileName(path));
    if (builtin.empty()) {
      Host().ShowMessageBox("Impossible d'ouvrir le fichier \"" + WideToUtf8(path) + "\".", 1, 4);
      builtin = FindBuiltin(NormalTemplate);
    }
    bytes = builtin;
  }
  // The format is found from the content, not from the ending of the name.
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, DetectFormat(bytes));
  options.Flags = ofTemplate;
  return doc.Load(options);
}
