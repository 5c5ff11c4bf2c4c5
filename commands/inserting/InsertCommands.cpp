// Pictures and documents that come into the text from files.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/inserting/InsertedFiles.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "ui/EditCommandIds.h"
#include "ui/ValueCommandIds.h"

namespace {

// A list of recent files names the one that is meant.
std::vector<std::u16string> GetFiles(const TCommandCall& call, TFileQuestion question) {
  // The text that comes with cmInsertPictureFrom is a folder, not a file, so that command asks for
  // files in any case.
  const bool named = call.Id != cmInsertPictureFrom && !call.Param.Text.empty();
  return named ? std::vector{call.Param.Text} : CommandHost.AskFiles(question);
}

void InsertPictures(const TCommandCall& call) { InsertPictureFiles(call.Doc(), GetFiles(call, fqInsertPictures)); }

// The dialog begins in the folder where it was last.
void InsertPicturesFrom(const TCommandCall& call) {
  // This has to happen before InsertPictures, which opens the dialog.
  if (!call.Param.Text.empty()) RememberFolder(PictureFolderSlot, call.Param.Text);
  InsertPictures(call);
}

void InsertClipArt(const TCommandCall&) {
  const std::u16string folder = ClipLibraryFolder() + u"Images/";
  // Created first, so that the dialog has a folder to open in. The other command then remembers it
  // and asks for the pictures.
  CreateFolderPath(folder);
  ExecuteParamCommand(cmInsertPictureFrom, {folder});
}

void InsertFiles(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const std::vector<std::u16string> files = GetFiles(call, fqInsertFile);
  const int32_t before = doc.GetLastOperationId();
  // The places depend on the selection, so they are settled for all files before the first
  // insertion changes it.
  const std::vector<TFilePlace> places = PlacesOfFiles(doc, files.size());
  std::vector<std::u16string> withoutHeaders;
  size_t inserted = 0;
  const auto insert = [&](size_t i, TFilePlace place) {
    const TUndoNameScope name(doc, ukInsertFile);
    // Each file is chained to the same starting id, so that the files can be undone together.
    doc.Do.RunOrChain(before, {}, [&] {
      if (InsertDocumentFile(doc, files[i], place)) withoutHeaders.push_back(files[i]);
    });
    inserted++;
  };
  // False means that nothing was inserted, because there are fewer than two files or no block of
  // cells is selected; the loop below then takes all the files.
  const bool inCells = InsertIntoCells(doc, files.size(), [&](size_t i) { insert(i, fpAtCaret); });
  for (size_t i = 0; i < files.size() && !inCells; i++) {
    // Read before the insertion, which may change the selection.
    const bool several = doc.Selection.Count() > 1;
    insert(i, places[i]);
    if (several) break;  // each range has got this one
  }
  TellLostHeaders(withoutHeaders, inserted);
}

}  // namespace

void AddInsertCommands() {
  using Host = TCommandHost;
  static const TCommand commands[] = {
      {{cmInsertPicture}, With<&Host::AskFiles, NeedsText>, InsertPictures},
      {{cmInsertPictureFrom}, With<&Host::AskFiles, NeedsText>, InsertPicturesFrom},
      {{cmInsertClipArt}, With<&Host::AskFiles, NeedsText>, InsertClipArt},
      {{cmInsertFile}, With<&Host::AskFiles, NeedsText>, InsertFiles},
  };
  AddCommands(commands);
}
