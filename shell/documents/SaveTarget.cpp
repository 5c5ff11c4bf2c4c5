/*
 * Settles under which name and in which format a file is written. AskTarget shows the save dialog
 * in a loop; an answer has to pass MayTakeName, the check for storing in clear and
 * ConfirmSaveFormat before it is returned. A failed check changes the proposal or keeps it and
 * asks again, while a cancel leaves by EAbort. During the dialog, JudgeEnding rules on the ending
 * that the user types. Choosing PDF prints the pages to a file and then also ends by EAbort, since
 * the document itself is still unsaved.
 */
#include "shell/documents/SaveTarget.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/printing/PrintJob.h"
#include "editing/fields/FieldUpdate.h"
#include "formats/Document.h"
#include "formats/Exports.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "shell/ShellCommands.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/FileChanges.h"
#include "shell/documents/SaveQuestions.h"
#include "shell/documents/Templates.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/references/UpdateQuestions.h"

namespace {

// Refusals come first, so that a known foreign ending is never kept as a mere part of the name.
// Then the proposed ending is accepted, then the free ones of plain text; whatever is left gets
// the format's own ending added.
TEndingVerdict JudgeEnding(std::u16string_view ending, std::u16string_view proposed, TDocFormat format) {
  const std::u16string lower = LowerCaseW(ending);
  if (lower == u".pdf") {
    TellNotSavable("PDF",
                   "Pour en faire un fichier PDF, imprimez le document en choisissant l'imprimante \"Fichier PDF\".");
    return evRefuse;
  }
  for (const TExport& other : Exports) {
    if (lower != other.Extension && lower != other.SecondExtension) continue;
    // Plain text may be written under the ending of an export that is text itself.
    if (IsPlainText(format) && other.IsText) continue;
    // The second extension is shown as typed, in capitals and without its dot, because the short
    // name belongs to the first.
    TellNotSavable(lower == other.Extension ? other.ShortName : UpperCaseA(WideToUtf8(lower.substr(1))), other.Advice);
    return evRefuse;
  }
  const TDocFormat named = FormatByName(lower);
  if (named != DocFormatCount && !IsSavableFormat(named)) return TellNotSavable(DocFormats[named].Name), evRefuse;
  if (ending == proposed) return evKeep;  // the document's own file has it
  // Plain text has many names: "liste.csv", "notes.md".
  constexpr size_t longest = 5;
  // The five characters include the dot. In plain text ".md" is kept, but ".2024" has digits and
  // ".MD" has capitals, so both are taken as part of the name and get an ending.
  const bool plain = IsPlainText(format) && ending == lower && ending.size() <= longest &&
                     ending.find_first_of(u" 0123456789") == ending.npos && !IsPictureFile(ending);
  return plain ? evKeep : evAdd;
}

// A file on a stick isn't held open.
bool OwnsFile(const TDoc& doc) {
  const TStateFlags& flags = doc.StateFlags;
  const bool free = flags[sfUntitled] || flags[sfReadOnly] || flags[sfOpenedAsCopy] || flags[sfRecovered];
  // Without an open file the flags decide: a document that is untitled, read-only, opened as a
  // copy or recovered has no file of its own to give up.
  return doc.File || (!free && IsOnRemovableDrive(doc.FileName));
}

// Whether the document, or a copy of it, may take this name; the user knows why not.
bool MayTakeName(const TDoc& doc, TSaveKind kind, std::u16string_view name) {
  if (kind == skTemplate && !IsInTemplatesFolder(name)) return TellWhereTemplatesLie(), false;
  if (kind == skInsert && !MayBeInsert(name)) return false;
  const TDoc* open = DocDispatcher().Find(name);
  if (!open) return true;
  // A copy or an insert may not overwrite the file of its own open document. Saving the document
  // itself under that name goes on to the checks below.
  if (open != &doc || ((kind == skSaveCopy || kind == skInsert) && !doc.StateFlags[sfUntitled])) {
    Tell("Un document situé dans le même dossier et portant le même nom (" + Quoted(ExtractFileName(name)) +
             ") est déjà ouvert. Il est impossible d'enregistrer deux documents sous le même nom dans le même dossier. "
             "Vous pouvez soit enregistrer le présent document sous un nom différent dans ce même dossier, soit "
             "conserver le même nom mais l'enregistrer dans un dossier différent.",
         bkWarning);
    return false;
  }
  if (doc.StateFlags[sfOpenedAsCopy]) return TellInUse(doc), false;
  if (doc.StateFlags[sfReadOnly]) return TellReadOnly(doc), false;
  // The question comes only if the file existed and has changed since; otherwise there are no
  // foreign changes to lose.
  return !doc.FileStamp.Exists || !IsChangedByOther(doc) || MayDropChangesOfOther(doc);
}

constexpr std::string_view PdfFilter = "Document PDF (*.pdf)|*.pdf";

// Pages for others. The document itself still has to be saved.
void WritePdf(TDoc& doc, const std::u16string& file) {
  // Both steps may be refused, and they come before printing because they can change what the
  // pages show.
  Require(OfferHiddenText(doc) && BringUpToDate(doc));
  PrintWithDate(doc, [&] {
    // The path of the file takes the place of the printer's name.
    return PrintDocument(doc, {.Printer = file, .Title = WithoutDocumentEnding(ExtractFileName(file))});
  });
}

}  // namespace

// The setting may name a format that can't be written; RTF then stands in.
TDocFormat DefaultFormat() {
  const TDocFormat format = GlobalOptions.DefDocTemplates.DefDocFmt;
  return IsSavableFormat(format) ? format : dfRTF;
}

// Never plain text, so the new proposal doesn't bring back the question about loss that was just
// refused.
TDocFormat RicherFormat() { return IsPlainText(DefaultFormat()) ? dfRTF : DefaultFormat(); }

TSaveTarget InFormat(const std::u16string& name, TDocFormat format) {
  return {ChangeDocumentEnding(name, DocFormats[format].Extension()), format};
}

// Drops any folder in the name: a file opened elsewhere is proposed in the documents folder.
std::u16string InDocumentFolder(std::u16string_view name) { return GetDocumentFolder() + ExtractFileName(name); }

bool MayBeInsert(std::u16string_view name) {
  if (IsInClipLibrary(name)) return true;
  Tell("Les inserts doivent être placés dans le dossier " + Quoted(RemoveTrailingSlash(ClipLibraryFolder())) +
           ", ou dans un de ses sous-dossiers.",
       bkInformation);
  return false;
}

TSaveTarget AskTarget(TDoc& doc, TSaveKind kind, std::string_view title, TSaveTarget target,
                      const std::optional<TCompoundFragment>& range) {
  if (!IsSavableFormat(target.Format)) target = InFormat(target.Name, DefaultFormat());
  // Kept from the first proposal: a template or insert put in the wrong place is proposed again in
  // this folder, under the name just typed.
  const std::u16string folder = ExtractFilePath(target.Name);
  const bool offersPdf = kind == skSaveAs || (kind == skSaveCopy && !range);
  for (;;) {
    // Filters count from 1, in the order of SavableFormats, with PDF after them. With four
    // formats, filter 5 gives index 4, which is past the end, so DocFormatCount stands for PDF.
    const auto formatOf = [](int filter) {
      const size_t index = static_cast<size_t>(filter) - 1;
      return index < SavableFormats().size() ? SavableFormats()[index] : DocFormatCount;
    };
    TExSaveDialog dialog;
    dialog.SkipSelectionPreview = true;
    dialog.TemplateMode = kind == skTemplate;
    dialog.FormatOfFilter = [=](int index) { return int{formatOf(index)}; };
    dialog.Title = title;
    for (const TDocFormat format : SavableFormats()) dialog.Filter += FilterOf(format) + "|";
    if (offersPdf)
      dialog.Filter += PdfFilter;
    else
      dialog.Filter.pop_back();
    dialog.FilterIndex =
        static_cast<int>(std::ranges::find(SavableFormats(), target.Format) - SavableFormats().begin()) + 1;
    dialog.FileName = target.Name;
    dialog.JudgeEnding = [&](std::u16string_view ending) {
      const TDocFormat format = formatOf(dialog.FilterIndex);
      // The proposed ending is accepted only with the format it came with. After a change of
      // filter it has no special right.
      return JudgeEnding(ending, format == target.Format ? ExtractFileExt(target.Name) : u"", format);
    };
    dialog.FolderSlot = kind == skTemplate || kind == skInsert ? NoFolderSlot : DocumentFolderSlot;
    if (kind == skSaveAs && OwnsFile(doc)) dialog.OptionCaption = FileDialogOptions[1];
    Require(dialog.Execute());
    target = {dialog.FileName, formatOf(dialog.FilterIndex)};
    if (target.Format == DocFormatCount) {
      if (MayStoreInClear(doc, target.Name)) WritePdf(doc, target.Name);
      throw EAbort();
    }
    // If the name is the document's own, old and new file are the same, and moving would remove
    // what was just saved.
    target.Move = dialog.Option && DocDispatcher().Find(target.Name) != &doc;
    if (!MayTakeName(doc, kind, target.Name)) {
      if (kind == skTemplate || kind == skInsert) target.Name = folder + ExtractFileName(target.Name);
      continue;
    }
    if (target.Format != dfCOD && !MayStoreInClear(doc, target.Name)) {
      // Content that may not be stored in clear is proposed again in the encrypted format, under
      // the same name.
      target = InFormat(target.Name, dfCOD);
      continue;
    }
    const TFlagScope anew(doc, {}, {sfFormatWarningGiven});  // it is another file
    if (ConfirmSaveFormat(doc, range, target.Format)) return target;
    target = InFormat(target.Name, RicherFormat());
  }
}
