// Pictures and documents that come into the text from files.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "ui/CommandIds.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// A list of recent files names the one that is meant.
std::vector<std::u16string> GetFiles(const TCommandCall& call, TFileQuestion question) {
  const bool named = call.Id != cmInsertPictureFrom && !call.Param.Text.empty();
  return named ? std::vector{call.Param.Text} : CommandHost.AskFiles(question);
}

// Nothing, when it is gone.
std::string ReadPicture(const std::u16string& file) {
  try {
    return LoadFileBytes(file);
  } catch (const std::exception&) {
    return {};
  }
}

void InsertPictures(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  for (const std::u16string& file : GetFiles(call, fqInsertPictures)) {
    const TUndoNameScope name(doc, ukInsertPicture);
    if (doc.Paste({.Source = TPasteData::Picture, .Data = ReadPicture(file)})) {
      InsertPicsList.AddToTop(file);
    } else {
      ShowError("Impossible d'ouvrir l'image \"" + WithoutMarkup(WideToUtf8(file)) + "\".");
    }
  }
}

// The dialog begins in the folder where it was last.
void InsertPicturesFrom(const TCommandCall& call) {
  if (!call.Param.Text.empty()) RememberFolder(PictureFolderSlot, call.Param.Text);
  InsertPictures(call);
}

void InsertClipArt(const TCommandCall&) {
  const std::u16string folder = ClipLibraryFolder() + u"Images/";
  CreateFolderPath(folder);
  ExecuteParamCommand(cmInsertPictureFrom, {folder});
}

void InsertFiles(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  for (const std::u16string& file : GetFiles(call, fqInsertFile)) {
    const TUndoNameScope name(doc, ukInsertFile);
    const bool several = doc.Selection.Count() > 1;
    if (doc.Paste({.Source = TPasteData::File, .Text = file})) InsertDocsList.AddToTop(file);
    if (several) break;  // each range has got this one
  }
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
