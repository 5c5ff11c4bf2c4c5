/*
 * Writes the document, its selection or one selected picture to a file that the document doesn't
 * take over. AskTarget gives the name and format, then WriteCopy asks what that format needs and
 * writes; a lone picture goes through AskPictureFile and SavePicture instead. A refusal raises
 * EAbort: SaveAsInsert and SaveSelection catch it in Attempt and return false, while SaveCopy lets
 * it pass to its caller. The last format, the recent insert and the recent files are noted after
 * the writing, so giving up leaves them as they were.
 */
#include "shell/documents/SaveCopies.h"
#include "formats/paste/SelectedCells.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "shell/documents/SaveQuestions.h"
#include "shell/documents/SavingPictures.h"

namespace {

// The user goes on with the document, and finds it before its copy the next day. A copy on a stick is gone by then.
void NoteCopyAsRecent(const TDoc& doc, const std::u16string& copy) {
  if (!IsOnRemovableDrive(copy)) NoteAsRecent(copy);
  // Only a document already listed below the top moves up, over the copy just added. One that
  // isn't listed isn't added here.
  if (RecentDocsList.IndexOfW(doc.FileName) > 0) RecentDocsList.AddToTop(doc.FileName);
}

// The selected text up to the end of its first sentence.
std::u16string SelectionOpening(TDoc& doc) {
  if (!doc.HasSelection()) return {};
  const TDocPos start = doc.Selection[0].Start;
  // Only the first range of the selection counts. The nearest of the three ends wins, so the text
  // never runs past its paragraph or the selection.
  const TDocPos end = std::min({GetSentenceAt(doc, start).End, doc.Selection[0].End, doc.GetParEndPos(start.Par)});
  return GetTextWithSigns(doc, {start, std::max(start, end)}, stPlain);
}

// --- Inserts

constexpr const char* InsertTitle = "Enregistrer comme insert";
constexpr std::u16string_view PictureInserts = u"Images", TableInserts = u"Tableaux";

// Falls back to the other folder when the wanted one is gone, and without one to the library's own
// folder. Callers append a name directly, hence the slash.
std::u16string InsertFolder(std::u16string_view wanted, std::u16string_view otherwise = {}) {
  const bool exists = GetFileInfo(ClipLibraryFolder() + std::u16string(wanted)).Folder;
  std::u16string folder = ClipLibraryFolder() + std::u16string(exists ? wanted : otherwise);
  AddTrailingSlash(folder);
  return folder;
}

// The name comes back without extension, but is free only together with the given one: an "Insert
// 1" in another format doesn't count as taken.
std::u16string FreeInsertName(const std::u16string& folder, std::u16string_view extension) {
  for (int number = 1;; number++) {
    const std::u16string name = u"Insert " + Utf8ToWide(std::to_string(number));
    if (!GetFileInfo(folder + name + std::u16string(extension)).Exists) return name;
  }
}

std::u16string InsertNameFromSelection(TDoc& doc) {
  constexpr size_t longest = 50;
  std::u16string name = SelectionOpening(doc);
  while (!name.empty() && !IsCharAlphaNumericW(name.back())) name.pop_back();
  // A slash would be read as a subfolder, and control characters have no place in a file name.
  std::ranges::replace_if(
      name, [](char16_t c) { return c < u' ' || c == u'/'; }, u' ');
  name.erase(0, name.find_first_not_of(u". "));  // a dot would hide the file
  // If the unit at index 50 is the second half of a surrogate pair, the cut moves to 49, so that
  // no half character ends the name. It may leave a space at the end, so trimming comes after it.
  if (name.size() > longest) name.resize((name[longest] & 0xFC00) == 0xDC00 ? longest - 1 : longest);
  TrimSpacesW(name);
  return name;
}

// Cells are proposed in their own folder and leave the recent folder of text inserts alone.
void SaveTextInsert(TDoc& doc) {
  const bool cells = GetCopiedCells(doc) != ccNone;
  const std::u16string folder = InsertFolder(cells ? TableInserts : ClipLibraryOptions.AddTextClip_RecentFolder);
  const TDocFormat format = IsSavableFormat(LastChoices.SaveSelAsFmt) ? LastChoices.SaveSelAsFmt : dfRTF;
  const std::u16string extension(DocFormats[format].Extension());
  std::u16string name = InsertNameFromSelection(doc);
  // A selection without a letter or digit leaves no name to propose.
  if (name.empty()) name = FreeInsertName(folder, extension);
  const TSaveTarget target = AskTarget(doc, skInsert, InsertTitle, {folder + name + extension, format}, doc.Selection);
  WriteCopy(doc, target, doc.Selection);
  ClipLibraryOptions.RecentClip = target.Name;
  if (!cells) ClipLibraryOptions.AddTextClip_RecentFolder = ClipSubFolder(target.Name);
}

// So that it is inserted as large as it is in the document.
void KeepSizeOnPaper(TShape& picture, const std::u16string& file) {
  // Pixels divided by the width in inches: 600 pixels shown 2880 twips wide, which is 2 inches,
  // give 600 * 1440 / 2880 = 300 pixels per inch.
  const int32_t pixels = picture.Graphic->GetPixelSize().cx, width = picture.GetSize().cx;
  if (picture.Graphic->Kind == pkMetafile || pixels <= 0 || width <= 0) return;
  constexpr double twipsPerInch = 1440;
  SaveFileBytes(file, WithPixelsPerInch(LoadFileBytes(file), pixels * twipsPerInch / width));
}

void SavePictureInsert(TShape& picture) {
  const std::u16string folder = InsertFolder(ClipLibraryOptions.AddGraphicClip_RecentFolder, PictureInserts);
  TPictureFileType type = OwnFileType(*picture.Graphic);
  std::u16string name;
  // A place outside the library brings the dialog back with a fresh free name in the first folder,
  // but with the type last chosen.
  do {
    name = folder + FreeInsertName(folder, PictureFileExtensions[type]);
    Require(AskPictureFile(InsertTitle, name, type, NoFolderSlot));
  } while (!MayBeInsert(name));
  // A failed save ends here as a refusal does, before the settings change. KeepSizeOnPaper reads
  // the file back, so it has to come later.
  Require(SavePicture(picture, name, type));
  KeepSizeOnPaper(picture, name);
  ClipLibraryOptions.RecentClip = name;
  ClipLibraryOptions.AddGraphicClip_RecentFolder = ClipSubFolder(name);
}

}  // namespace

bool SaveAsInsert(TDoc& doc) {
  for (const std::u16string_view folder : {PictureInserts, TableInserts}) {
    CreateDirectoryW(ClipLibraryFolder() + std::u16string(folder));
  }
  TList<TShape*> pictures;
  CollectSelectedObjects(doc, &pictures, nullptr, okPictures);
  // A picture selected together with text around it is saved as text, not as a picture file.
  const bool alone = pictures.Count() == 1 && (!doc.HasSelection() || IsSingleObjectSelected(doc));
  return Attempt([&] {
    if (alone)
      SavePictureInsert(*pictures[0]);
    else
      SaveTextInsert(doc);
  });
}

bool SaveSelection(TDoc& doc) {
  return Attempt([&] {
    const TSaveTarget proposed = InFormat(InDocumentFolder(doc.MakeDefaultName()), LastChoices.SaveSelAsFmt);
    const TSaveTarget target =
        AskTarget(doc, skSaveCopy, "Enregistrer la sélection dans un fichier", proposed, doc.Selection);
    // The title below is meant for the new file; the scope gives the document its own properties
    // back at the end.
    const TValueScope props(doc.Props, doc.Props);
    std::u16string title = CleanTitleText(SelectionOpening(doc), true);
    // When only these signs are left, npos + 1 is 0 and the whole title goes; the document's own
    // title then stays.
    title.erase(title.find_last_not_of(u".!? ") + 1);
    if (!title.empty()) doc.Props.Title = title;
    AskDocProps(doc, true);
    WriteCopy(doc, target, doc.Selection);
    LastChoices.SaveSelAsFmt = target.Format;
    NoteCopyAsRecent(doc, target.Name);
  });
}

void SaveCopy(TDoc& doc) {
  const std::u16string name = doc.StateFlags[sfClipNotesDoc] ? doc.MakeDefaultName() : doc.FileName;
  const TSaveTarget target =
      AskTarget(doc, skSaveCopy, "Enregistrer une copie...", {InDocumentFolder(name), doc.Format});
  WriteCopy(doc, target);
  NoteCopyAsRecent(doc, target.Name);
}

// All questions come before the writing, so that giving up leaves no half-made file. The encoding
// is asked before the missing characters, which are looked for in the codec just chosen.
void WriteCopy(TDoc& doc, const TSaveTarget& target, const std::optional<TCompoundFragment>& range) {
  TDocSavingOptions options = doc.FileOptions(target.Format);
  options.Range = range;
  ConfirmLoss(doc, target.Name);
  if (IsPlainText(target.Format)) AskTextEncoding(doc, options);
  AskAboutMissingChars(doc, options);
  // The writers take the password from the document, so a new one is lent to it for the writing
  // only.
  const TValueScope password(doc.Password, target.Format == dfCOD ? AskNewPassword(target.Name) : doc.Password);
  if (range)
    doc.WriteSelectionToFile(target.Name, options);
  else
    doc.SaveCopyToFile(target.Name, options);
  if (target.Format != dfCOD) NoteWhatCopyShows(target.Name, doc.FileName, doc.Format);
}

void NoteWhatCopyShows(const std::u16string& copy, const std::u16string& original, TDocFormat originalFormat) {
  // The file may have been listed as the copy of another document. That entry goes even when the
  // new original isn't encrypted.
  ReadableCopyList.erase(copy);
  if (originalFormat == dfCOD) ReadableCopyList[copy] = original;
}

void NoteAsRecent(const std::u16string& name) {
  if (IsInClipLibrary(name)) return;
  RecentDocsList.AddToTop(name);
  DocPathsList.AddToTop(ExtractFilePath(name));
}
