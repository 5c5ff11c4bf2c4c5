/*
 * Keeps the log as lines of text, each a mark with a path behind it. The constructor loads what an
 * earlier installation noted, so another one into the same folder adds to it. Additions stay in
 * memory until Save rewrites the whole file.
 */
#include "shell/installation/InstallLog.h"

#include <sstream>

#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

namespace {

const std::string FileMark = "File Copy: ", FolderMark = "Made Dir: ";

// Drops a relative path, and one with a line break, which would be read back as two lines. A path
// noted twice keeps its first place.
void AddOnce(std::vector<std::u16string>& paths, const std::u16string& path) {
  const bool fitsInLine = path.find_first_of(u"\r\n") == path.npos;
  if (path.starts_with(u'/') && fitsInLine && !std::ranges::count(paths, path)) paths.push_back(path);
}

}  // namespace

// The folder must end in "/", since the name is simply appended.
TInstallLog::TInstallLog(std::u16string_view programFolder) : Path(std::u16string(programFolder) + u"Install.log") {
  std::istringstream text(LoadFileBytes(Path));
  for (std::string line; std::getline(text, line);) {
    if (line.ends_with('\r')) line.pop_back();
    if (line.starts_with(FileMark)) AddOnce(Files, PathFromNative(line.substr(FileMark.size())));
    if (line.starts_with(FolderMark)) AddOnce(Folders, PathFromNative(line.substr(FolderMark.size())));
  }
}

void TInstallLog::AddFile(const std::u16string& path) { AddOnce(Files, path); }

bool TInstallLog::MakeFolder(std::u16string_view path) {
  const std::u16string folder = RemoveTrailingSlash(path);
  if (folder.empty() || FolderExists(folder)) return true;
  // The parent is made and noted first, so that walking Folders backwards meets the inner folders
  // before the outer ones.
  if (!MakeFolder(ExtractFilePath(folder)) || !CreateDirectoryW(folder)) return false;
  AddOnce(Folders, folder);
  return true;
}

void TInstallLog::Save() const {
  std::string text;
  for (const std::u16string& folder : Folders) text += FolderMark + NativePath(folder) + "\n";
  for (const std::u16string& file : Files) text += FileMark + NativePath(file) + "\n";
  try {
    SaveFileBytes(Path, text);
  } catch (const EAbort&) {
  }
}
