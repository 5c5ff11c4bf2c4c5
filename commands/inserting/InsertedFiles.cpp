/*
 * Puts pictures and documents from files into a document: at the caret, into selected cells or one
 * behind the other. PlacesOfFiles settles where each file goes while the selection is still
 * untouched, and InsertDocumentFile takes it from there, passing pictures on, refusing what can't
 * be read as text, and then appending or pasting the rest. InsertIntoCells is tried before the
 * plain loop over the files and tells whether it has dealt with them. A document that
 * FindChangedDocument knows is taken from memory and not from the disk.
 */
#include "commands/inserting/InsertedFiles.h"

#include "commands/documents/ChangedDocuments.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/tables/TableSelection.h"
#include "editing/undo/UndoKinds.h"
#include "formats/FileFormats.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Appending.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/text/Encoding.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// Empty when the file is gone.
std::string ReadFile(const std::u16string& fileName) {
  try {
    return LoadFileBytes(fileName);
  } catch (const std::exception&) {
    return {};
  }
}

// It would come in as rubbish.
bool IsPlainlyNoText(std::string_view bytes) {
  // UTF-16 text is full of zero bytes, as "A" is stored with one. Its byte order mark therefore
  // exempts it from the search for zeros below.
  const bool wide = bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xFE\xFF");
  return IsPlainText(DetectFormat(bytes)) && !wide && (bytes.starts_with("%PDF-") || bytes.find('\0') != bytes.npos);
}

TPasteData ReadContent(const std::u16string& fileName) {
  TDoc* const changed = FindChangedDocument(fileName);
  if (changed && IsPlainText(changed->Format))
    return {.Source = TPasteData::PlainText, .Text = GatherText(*changed, {}), .IsTextFile = true};
  TPasteData data{.Source = TPasteData::File, .Text = fileName};
  // The name still says which file is meant, while Data carries the document as it stands now.
  if (changed) data.Data = changed->WriteDocument({.ToMemory = false, .Flags = soCopy});
  return data;
}

TPasted AppendFile(TDoc& doc, const std::u16string& fileName) {
  if (TDoc* changed = FindChangedDocument(fileName)) return AppendDocument(doc, *changed), ptAll;
  // The file is loaded into a document of its own first, so one that fails to load leaves the
  // target untouched.
  TDoc part;
  for (const TDocStateFlag flag : {sfOffscreen, sfEndWithParMark}) part.StateFlags.set(flag);
  TDocOpeningOptions options{.FileName = fileName, .Flags = ofReadOnly};
  if (!part.Load(options)) return ptNothing;
  AppendDocument(doc, part);
  return ptAll;
}

TPasted PasteFile(TDoc& doc, const std::u16string& fileName, bool behindOther, bool isText) {
  // A file behind another one starts a new paragraph only if the caret isn't at the start of one
  // already. After a text that ends in "abc" the caret is at offset 3, so a break is typed before
  // the next text. With a selection none is typed, since the content replaces it.
  if (behindOther && doc.Caret.Offset > 0 && !doc.HasSelection() && (isText || doc.IsInTable(doc.Caret.Par)))
    doc.Do.TypeText(u"\r");
  TPasteData content = ReadContent(fileName);
  content.BehindOther = behindOther;
  return PasteInto(doc, std::move(content));
}

std::string Quoted(const std::u16string& fileName) { return "\"" + WithoutMarkup(WideToUtf8(fileName)) + "\""; }

}  // namespace

bool InsertPictureFile(TDoc& doc, const std::u16string& fileName) {
  if (Paste(doc, {.Source = TPasteData::Picture, .Data = ReadFile(fileName)})) {
    // Only pictures that really came in get into the list of recent files.
    InsertPicsList.AddToTop(fileName);
    return true;
  }
  Host().ShowMessageBox("Impossible d'ouvrir l'image " + Quoted(fileName) + ".", bkError, bbOk);
  return false;
}

bool InsertIntoCells(TDoc& doc, size_t files, const std::function<void(size_t)>& insert) {
  if (files < 2 || !IsCellBlockSelection(doc, doc.Selection)) return false;
  // The table and the cells are read once at the start, because selecting a cell in the loop
  // replaces the block they come from.
  const TTable table = doc.GetTable(GetFirstSelectedPar(doc));
  const std::vector<int> cells = GetSelectedCells(doc);
  const size_t filled = std::min(cells.size(), files);
  for (size_t i = filled; i-- > 0;) {  // the last one first, so that the others stay where they are
    doc.Select(doc.GetCellRange(table.Cells[static_cast<size_t>(cells[i])].First));
    insert(i);
    // Files beyond the number of cells follow in the last cell. With three cells and five files,
    // file 2 goes into cell 2 with files 3 and 4 behind it, then file 1 into cell 1 and file 0
    // into cell 0. With more cells than files, the last cells are left alone.
    for (size_t left = filled; i == filled - 1 && left < files; left++) insert(left);
  }
  return filled > 0;
}

void InsertPictureFiles(TDoc& doc, const std::vector<std::u16string>& fileNames) {
  // One id for all the pictures, so that they are chained together for undoing.
  const int32_t before = doc.GetLastOperationId();
  const auto insert = [&](size_t file) {
    const TUndoNameScope name(doc, ukInsertPicture);
    doc.Do.RunOrChain(before, {}, [&] { InsertPictureFile(doc, fileNames[file]); });
  };
  if (InsertIntoCells(doc, fileNames.size(), insert)) return;
  for (size_t i = 0; i < fileNames.size(); i++) insert(i);
}

std::vector<TFilePlace> PlacesOfFiles(TDoc& doc, size_t count) {
  // Several files that replace the whole document all get fpInNewDocument. Otherwise the first
  // goes to the caret and the others behind it; a single file is always at the caret.
  std::vector<TFilePlace> places(count, count > 1 && ReplacesAll(doc) ? fpInNewDocument : fpBehindOther);
  if (!places.empty() && places[0] == fpBehindOther) places[0] = fpAtCaret;
  return places;
}

bool InsertDocumentFile(TDoc& doc, const std::u16string& fileName, TFilePlace place) {
  if (IsPictureFile(fileName)) {
    if (place != fpAtCaret && doc.Caret.Offset > 0 && !doc.HasSelection()) doc.Do.TypeText(u"\r");
    // A picture brings no headers or footers, so there are none to report as lost, whether or not
    // it could be inserted.
    return InsertPictureFile(doc, fileName), false;
  }
  const std::string bytes = ReadFile(fileName);
  if (IsPlainlyNoText(bytes)) {
    Host().ShowMessageBox(
        "Impossible d'insérer " + Quoted(fileName) +
            ".\r\rCe fichier n'est ni un texte, ni un document, ni une image que Veltrano sache lire.",
        bkError, bbOk);
    return false;
  }
  // Plain text has no page layout to keep, so it is pasted even where the files make up a new
  // document; only the other formats are appended.
  const bool hasPages = !IsPlainText(DetectFormat(bytes));
  const TPasted inserted = place == fpInNewDocument && hasPages
                               ? AppendFile(doc, fileName)
                               : PasteFile(doc, fileName, place != fpAtCaret, !hasPages);
  if (inserted) InsertDocsList.AddToTop(fileName);
  return inserted == ptWithoutHeaders;
}

void TellLostHeaders(const std::vector<std::u16string>& files, size_t inserted) {
  if (files.empty()) return;
  std::string whose = inserted > 1 ? "des fichiers insérés" : "du fichier inséré";
  // The files are named only when others kept their headers. Three names are joined as "de A, de B
  // et de C"; if all the files are concerned, the general wording is enough.
  if (files.size() < inserted) {
    whose = "de ";
    for (size_t i = 0; i < files.size(); i++) {
      if (i > 0) whose += i + 1 < files.size() ? ", de " : " et de ";
      whose += Quoted(ExtractFileName(files[i]));
    }
  }
  Host().ShowMessageBox("Les en-têtes et les pieds de page " + whose +
                            " n'ont pas été repris : le texte inséré suit la mise en page de ce document.",
                        bkInformation, bbOk);
}
