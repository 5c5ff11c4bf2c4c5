/*
 * Finds out whether a path lies in the library folder and in which sub-folder, and flags saves
 * made there.
 */
#include "foundation/files/ClipFolder.h"

#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FileOptions.h"
#include "platform/Files.h"

bool ClipLibraryChanged = false;

namespace {
// The closing "/" keeps a sibling such as "/a/clips2" from matching "/a/clips".
std::u16string Library() { return RemoveTrailingSlash(RealPath(ClipLibraryFolder())) + u"/"; }
}  // namespace

bool IsInClipLibrary(std::u16string_view path) { return RealPath(path).starts_with(Library()); }

// Only for paths that IsInClipLibrary accepts: the library's length is cut off unchecked.
std::u16string ClipSubFolder(std::u16string_view path) {
  return RemoveTrailingSlash(ExtractFilePath(RealPath(path)).substr(Library().size()));
}

void NoteFileSaved(std::u16string_view path) {
  if (!IsInClipLibrary(path)) return;
  ClipLibraryChanged = true;
  Host().RequestUIUpdate();
}
