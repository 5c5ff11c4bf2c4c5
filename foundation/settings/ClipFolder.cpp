/*
 * Tells whether a path lies in the clip library, and flags the library as changed when a file is
 * saved there.
 */
#include "foundation/settings/ClipFolder.h"

#include "foundation/core/Host.h"
#include "foundation/settings/Files.h"
#include "foundation/settings/Options.h"
#include "platform/Files.h"

bool ClipLibraryChanged = false;

namespace {
// The closing slash keeps a neighbour such as "Clips2" from passing as part of "Clips".
std::u16string Library() { return RemoveTrailingBackslash(RealPath(ClipLibraryFolder())) + u"/"; }
}  // namespace

bool IsInClipLibrary(std::u16string_view path) { return RealPath(path).starts_with(Library()); }

// Needs a path inside the library, because it cuts off the library's length without comparing.
std::u16string ClipSubFolder(std::u16string_view path) {
  return RemoveTrailingBackslash(ExtractFilePath(RealPath(path)).substr(Library().size()));
}

void NoteFileSaved(std::u16string_view path) {
  if (!IsInClipLibrary(path)) return;
  ClipLibraryChanged = true;
  Host().RequestUIUpdate();
}
