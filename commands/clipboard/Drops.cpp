/*
 * Sorts what is dragged onto a document into a kind and inserts it in the way that suits that
 * kind. InsertDropped asks InspectDrop for the kind: the clip library's own drag runs a command,
 * files go to InsertFiles, a link becomes a hyperlink, and other content is tried format by format
 * until one can be pasted. InsertFiles hands a set made up of pictures alone over as a whole;
 * otherwise it inserts one file after the other, all chained into a single undo.
 */
#include "commands/clipboard/Drops.h"

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/inserting/InsertedFiles.h"
#include "document/model/FieldCodes.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "formats/paste/Copy.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/System.h"
#include "ui/EditCommandIds.h"

namespace {

UINT GetLinkFormat() { return RegisterClipboardFormatW(u"Link"); }

bool PasteSelected(TDoc& doc, TPasteData data) {
  data.AtCaret = data.Select = true;
  return Paste(doc, data);
}

// As InsertDocumentFile answers.
bool InsertFile(TDoc& doc, const std::u16string& name, TFilePlace place) {
  const TFileInfo file = GetFileInfo(name);
  // A name that doesn't exist passes this test and is left to the branches below.
  if (file.Folder || (file.Exists && file.Size <= 0)) return false;  // pipes and devices have no size
  if (LowerCaseW(ExtractFileExt(name)) == u".url") {
    Paste(doc, TPasteData::FromText(ReadUrlShortcut(LoadFileBytes(name))));
  } else if (IsPictureFile(name)) {
    InsertPictureFile(doc, name);
  } else {
    const TUndoNameScope step(doc, ukInsertFile);  // the next file looks for those before it
    return InsertDocumentFile(doc, name, place);
  }
  // Only the document branch can answer true, which InsertFiles takes as lost headers; shortcuts
  // and pictures end here.
  return false;
}

}  // namespace

UINT GetClipDragFormat() {
  // Registered formats are shared by name across the desktop, so the process id keeps a drag from
  // another running copy from being taken for this one's clip.
  return RegisterClipboardFormatW(Utf8ToWide("VELCLIPLIB" + std::to_string(GetCurrentProcessId())).c_str());
}

// File managers offer paths as text too, and browsers their links.
TDropKind InspectDrop(DataObject& data) {
  if (HasFormat(data, GetClipDragFormat())) return dkClip;
  const std::vector<TClipFormat> formats = ListClipFormats(data);
  if (std::ranges::count(formats, clFiles)) return dkFiles;
  // A link counts only when nothing better than text is offered: text with Link gives dkLink, but
  // HTML, text and Link together give dkContent.
  if ((formats.empty() || formats[0] == clText) && HasFormat(data, GetLinkFormat())) return dkLink;
  return formats.empty() ? dkNothing : dkContent;
}

void InsertDropped(TDoc& doc, DataObject& data, bool asLinks) {
  const TCommandTarget target(&doc);
  switch (InspectDrop(data)) {
    case dkClip:
      ExecuteCommand(cmPlaceClip);
      return;
    case dkFiles:
      return InsertFiles(doc, GetDroppedFiles(data.GetData(CF_HDROP)), asLinks);
    case dkLink:
      PasteSelected(doc, {.Source = TPasteData::Link, .Text = Utf8ToWide(data.GetData(GetLinkFormat()))});
      return;
    default:
      for (const TClipFormat format : ListClipFormats(data)) {
        std::optional<TPasteData> content = ReadClipFormat(data, format);
        // A format that can't be read, or that Paste refuses, gives way to the next best.
        if (content && PasteSelected(doc, std::move(*content))) return;
      }
  }
}

void InsertFiles(TDoc& doc, std::span<const std::u16string> fileNames, bool asLinks) {
  std::vector<std::u16string> pictures;
  for (const std::u16string& fileName : fileNames) {
    const std::u16string name = ResolveShortcut(fileName);
    if (!asLinks && IsPictureFile(name)) pictures.push_back(name);
  }
  // Two pictures among three files make 2 against 3, so those go through the loop below; with
  // asLinks the list stays empty and the loop runs too.
  if (!pictures.empty() && pictures.size() == fileNames.size()) return InsertPictureFiles(doc, pictures);

  // Taken before the first insertion, since each file in the loop chains its operation to whatever
  // came after this one.
  const int32_t before = doc.GetLastOperationId();
  const std::vector<TFilePlace> places = PlacesOfFiles(doc, fileNames.size());
  std::vector<std::u16string> withoutHeaders;
  for (size_t i = 0; i < fileNames.size(); i++) {
    const std::u16string name = ResolveShortcut(fileNames[i]);
    doc.Do.RunOrChain(before, {}, [&] {
      if (!asLinks) {
        if (InsertFile(doc, name, places[i])) withoutHeaders.push_back(name);
        return;
      }
      if (i > 0) doc.Do.TypeText(u" ");
      Paste(doc, {.Source = TPasteData::Link, .Text = name});
    });
  }
  TellLostHeaders(withoutHeaders, fileNames.size());
}
