/*
 * Opens and saves projects: text files with one document path on each line, where a star marks the
 * active document. OpenProject first examines the file, then asks for the open documents to be
 * closed and saves the current project, and only then replaces the documents. SaveProject builds
 * the list from the open documents. The current project's name is kept here, empty when there is
 * none.
 */
#include "shell/DocProject.h"

#include <algorithm>

#include "foundation/containers/Strings.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/settings/Environment.h"
#include "foundation/settings/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "shell/DocDispatcher.h"
#include "shell/MainForm.h"

namespace {

constexpr int BoxError = 1, ButtonOk = 4, RetryOrCancel = 32 | 8;
constexpr int MaxLines = 100;

std::u16string projectFile;
bool opening = false;

bool IsText(std::string_view bytes) {
  return std::none_of(bytes.begin(), bytes.end(),
                      [](char c) { return static_cast<unsigned char>(c) < 32 && c != '\r' && c != '\n'; });
}

}  // namespace

bool IsProjectFile(std::u16string_view fileName) { return LowerCaseW(ExtractFileExt(fileName)) == u".vdpr"; }
std::u16string GetProjectFile() { return projectFile; }
void SetProjectFile(std::u16string_view fileName) {
  projectFile = fileName;
  MainForm().UpdateCaption();
}

bool OpenProject(std::u16string_view fileName) {
  TDocDispatcher& documents = DocDispatcher();
  const std::u16string name = NormalizeShellPath(fileName);
  // No project is opened from within the opening of another. During the start one is taken only
  // while there is neither a project nor a document.
  if (opening || name == projectFile || (IsStarting() && !(projectFile.empty() && documents.Docs.IsEmpty()))) {
    return false;
  }
  if (!GetFileInfo(name).Exists) {
    Host().ShowMessageBox("Impossible d'ouvrir le fichier \"" + WideToUtf8(name) + "\".", BoxError, ButtonOk);
    return false;
  }
  const std::string bytes = LoadFileBytes(name);
  if (!IsText(bytes)) {
    Host().ShowMessageBox("Le fichier \"" + WideToUtf8(name) + "\" n'est pas un projet de documents.", BoxError,
                          ButtonOk);
    return false;
  }
  if (!documents.MayCloseAll() || !SaveCurrentProject()) return false;
  const TList<TDoc*> before = documents.Docs;
  for (TDoc* doc : before) documents.Unregister(*doc);

  opening = true;
  TDoc* active = nullptr;
  TStringList lines;
  lines.LoadFromBytes(bytes);
  for (int i = 0; i < std::min(lines.Count(), MaxLines); i++) {
    const bool marked = lines[i].starts_with(u'*');  // the one that was active
    // marked counts as 0 or 1, so exactly the star is cut off.
    std::u16string path = DecodeStoredPath(std::u16string_view(lines[i]).substr(marked));
    if (path.empty()) continue;
    // A bare name means a file beside the project.
    if (ExtractFilePath(path).empty()) path.insert(0, ExtractFilePath(name));
    if (documents.OpenFile(path) && marked) active = documents.Find(path);
  }
  opening = false;
  // If nothing could be opened during the start, the program goes on without a project.
  SetProjectFile(documents.Docs.IsEmpty() && IsStarting() ? u"" : std::u16string_view(name));
  if (active) documents.Activate(*active);
  return !documents.Docs.IsEmpty() || !IsStarting();
}

bool SaveProject(std::u16string_view fileName) {
  TStringList lines;
  for (const TDoc* doc : DocDispatcher().Docs) {
    const TStateFlags& flags = doc->StateFlags;
    const bool lost = flags[sfRecovered] && !GetFileInfo(doc->FileName).Exists;
    if (flags[sfUntitled] || flags[sfClipNotesDoc] || lost) continue;
    lines.AddW((doc == ActiveDocument() ? u"*" : u"") + EncodeStoredPath(doc->FileName));
  }
  TStringList stored;
  stored.LoadFromFile(fileName);
  // The test for existence matters for an empty list, which would otherwise equal a missing file.
  if (stored.GetTextW() == lines.GetTextW() && GetFileInfo(fileName).Exists) return true;  // its date stays
  for (;;) {
    try {
      lines.SaveToFile(fileName);
      return true;
    } catch (const EAbort&) {
      const std::string message = "Erreur lors de l'écriture du fichier \"" + WideToUtf8(fileName) + "\".";
      // False stops the caller: the program stays open, or the other project isn't opened.
      if (Host().ShowMessageBox(message, BoxError, RetryOrCancel) != IDRETRY) return false;
    }
  }
}

bool SaveCurrentProject() { return projectFile.empty() || SaveProject(projectFile); }
