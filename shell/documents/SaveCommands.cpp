#include "shell/documents/SaveCommands.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/model/Words.h"
#include "document/printing/PrintJob.h"
#include "document/view/SelectionQueries.h"
#include "editing/fields/FieldUpdate.h"
#include "formats/Exports.h"
#include "formats/FileFormats.h"
#include "formats/files/Backups.h"
#include "formats/files/FileReplacement.h"
#include "formats/native/text/TextWriter.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/ClipFolder.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/settings/DocInfo.h"
#include "foundation/settings/Options.h"
#include "foundation/settings/RecentFiles.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Nls.h"
#include "shell/ShellCommands.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/SavingPictures.h"
#include "shell/documents/Templates.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/references/UpdateQuestions.h"
#include "ui/framework/dialogs/MessageBoxes.h"

// Whatever the user gives up raises EAbort, which ends in Attempt.
namespace {

struct TTarget {
  std::u16string Name;
  TDocFormat Format;
  bool Move = false;
};

template <class TWork>
bool Attempt(TWork work) {
  try {
    work();
    return true;
  } catch (const EAbort&) {
    return false;
  }
}

void Require(bool agreed) {
  if (!agreed) throw EAbort();
}

// True for Oui, false for Non.
bool IsYes(int answer) {
  Require(answer == mrYes || answer == mrNo);
  return answer == mrYes;
}

void Tell(const std::string& text, TMessageKind kind) { Host().ShowMessageBox(text, kind, bbOk); }

void TellInUse(const TDoc& doc) {
  Tell("Le fichier " + Quoted(doc.FileName) + " est en cours d'utilisation par une autre application.", bkWarning);
}
void TellReadOnly(const TDoc& doc) {
  Tell("Le document " + Quoted(doc.FileName) + " a été ouvert en lecture seule.", bkInformation);
}

TDocFormat DefaultFormat() {
  const TDocFormat format = GlobalOptions.DefDocTemplates.DefDocFmt;
  return IsSavableFormat(format) ? format : dfRTF;
}
// What to propose in the place of a format that the user has just refused.
TDocFormat RicherFormat() { return IsPlainText(DefaultFormat()) ? dfRTF : DefaultFormat(); }

TTarget InFormat(const std::u16string& name, TDocFormat format) {
  return {ChangeDocumentEnding(name, DocFormats[format].Extension()), format};
}

// --- What can't be saved

void TellNotSavable(std::string_view format, std::string_view advice = {}) {
  Tell("Veltrano ne peut pas pour le moment enregistrer de document au format \"" + std::string(format) +
           "\". Veuillez, s'il vous plaît, choisir un autre format." + (advice.empty() ? "" : "\r\r") +
           std::string(advice),
       bkInformation);
}

TEndingVerdict JudgeEnding(std::u16string_view ending, std::u16string_view proposed, TDocFormat format) {
  const std::u16string lower = LowerCaseW(ending);
  if (lower == u".pdf") {
    TellNotSavable("PDF",
                   "Pour en faire un fichier PDF, imprimez le document en choisissant l'imprimante \"Fichier PDF\".");
    return evRefuse;
  }
  for (const TExport& other : Exports) {
    if (lower != other.Extension && lower != other.SecondExtension) continue;
    if (IsPlainText(format) && other.IsText) continue;
    TellNotSavable(lower == other.Extension ? other.ShortName : UpperCaseA(WideToUtf8(lower.substr(1))), other.Advice);
    return evRefuse;
  }
  const TDocFormat named = FormatByName(lower);
  if (named != DocFormatCount && !IsSavableFormat(named)) return TellNotSavable(DocFormats[named].Name), evRefuse;
  if (ending == proposed) return evKeep;  // the document's own file has it
  // Plain text has many names: "liste.csv", "notes.md".
  constexpr size_t longest = 5;
  const bool plain = IsPlainText(format) && ending == lower && ending.size() <= longest &&
                     ending.find_first_of(u" 0123456789") == ending.npos && !IsPictureFile(ending);
  return plain ? evKeep : evAdd;
}

// A file on a stick isn't held open.
bool OwnsFile(const TDoc& doc) {
  const TStateFlags& flags = doc.StateFlags;
  const bool free = flags[sfUntitled] || flags[sfReadOnly] || flags[sfOpenedAsCopy] || flags[sfRecovered];
  return doc.File || (!free && IsOnRemovableDrive(doc.FileName));
}

// --- The questions

void AskDocProps(TDoc& doc, bool forced) {
  if (!(LoadSaveOptions.Flags & lfAskProperties) || IsPlainText(doc.Format)) return;
  if (!forced && !doc.StateFlags[sfAskPropertiesOnSave]) return;
  TDocProps props = doc.Props;
  if (props.Title.empty()) props.Title = doc.MakeTitleFromText({}, true);
  Require(ExecuteDocPropertiesDialog(props));
  doc.Props = props;
  doc.StateFlags.reset(sfAskPropertiesOnSave);
}

void AskTextEncoding(TDoc& doc, TDocSavingOptions& options) {
  if (LoadSaveOptions.TxtEncoding < 0) {
    Require(ExecuteTextExportDialog(GatherText(doc, options), options.Codec, options.LineBreaks));
  } else if (!IsPlainText(doc.Format) || doc.StateFlags[sfUntitled]) {  // a text file keeps its own
    options.Codec = TTextCodec(LoadSaveOptions.TxtEncoding);
    options.LineBreaks = TLineBreakStyle(LoadSaveOptions.TxtLineEnd);
  }
}

void AskAboutMissingChars(TDoc& doc, TDocSavingOptions& options) {
  if (!IsPlainText(options.Format) || options.Codec < tcWindows1250) return;
  const std::u16string missing = FindMissingChars(GatherText(doc, options), options.Codec);
  if (missing.empty()) return;
  const std::string question =
      "L'encodage \"" + std::string(EncodingNames[options.Codec]) +
      "\" ne connaît pas certains caractères du texte : " + DescribeChars(missing) +
      "\r\rAppuyez sur \"Oui\" pour enregistrer en UTF-8, sans rien perdre.\r\rAppuyez sur \"Non\" pour garder cet "
      "encodage : ces caractères seront remplacés.";
  if (IsYes(Host().ShowMessageBox(question, bkWarning, bbYes | bbNo | bbCancel))) options.Codec = tcUtf8;
}

// False when the user must choose another format.
bool ConfirmSaveFormat(TDoc& doc, const std::optional<TCompoundFragment>& range, TDocFormat format) {
  const std::string label = "\"" + std::string(DocFormats[format].Name) + "\"";
  if (!IsSavableFormat(format)) {
    TellNotSavable(DocFormats[format].Name);
    return false;
  }
  if (!IsPlainText(format)) return true;
  const std::string choice = "\r\rAppuyez sur \"Oui\" pour enregistrer au format " + label +
                             ".\r\rAppuyez sur \"Non\" pour choisir un autre format.";
  const std::string name = Quoted(ExtractFileName(doc.FileName));
  // More than looks: this question comes for each kind of loss, and can't be switched off.
  const std::vector<std::string> lost = FindLostObjects(doc, range).Names();
  const bool asked = !range && doc.StateFlags[sfFormatWarningGiven];
  const auto isKnown = [&](const std::string& name) { return std::ranges::count(doc.AgreedLosses, name) > 0; };
  if (!lost.empty() && !(asked && std::ranges::all_of(lost, isKnown))) {
    std::string question = name + " contient des éléments qui seront perdus, avec la mise en forme, si " +
                           "l'enregistrement se fait dans le format " + label + " :\r";
    for (const std::string& object : lost) question += "\r•  " + object;
    const bool agreed = IsYes(Host().ShowMessageBox(question + choice, bkWarning, bbYes | bbNo | bbCancel));
    if (agreed && !range) {
      doc.StateFlags.set(sfFormatWarningGiven);
      doc.AgreedLosses = lost;
    }
    return agreed;
  }
  if (asked || !WouldLoseFormatting(doc, range)) return true;
  const std::string question = name + " contient des attributs de mise en forme qui seront perdus si " +
                               "l'enregistrement se fait dans le format " + label + ".";
  const bool agreed =
      IsYes(Host().ShowOptionalMessageBox(omFormattingLost, question + choice, bkWarning, bbYes | bbNo));
  if (agreed && !range) {
    doc.StateFlags.set(sfFormatWarningGiven);
    doc.AgreedLosses.clear();
  }
  return agreed;
}

// What a file holds and the document doesn't, as opening it says; empty when that has no name. The document can't tell
// any more, but while it is open its file stays as it was.
std::string NameLosses(std::u16string_view fileName) {
  const std::string bytes = LoadFileBytes(fileName);
  TDoc original;
  original.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, DetectFormat(bytes));
  std::string names;
  if (options.Format == dfCOD || !original.Load(options)) return names;
  for (const std::string& loss : options.Losses) names += (names.empty() ? "" : ", ") + loss;
  return names;
}

// Under another name the original keeps all, unless it is moved there: only what can be named is worth a question then.
void ConfirmLoss(const TDoc& doc, std::u16string_view fileName, bool moves = false) {
  const bool replaced = doc.HoldsLostContent(fileName);
  const bool original = replaced || (moves && doc.HoldsLostContent(doc.FileName));
  if (!original && (!doc.LostContent || doc.StateFlags[sfUntitled])) return;
  const std::string names = NameLosses(replaced ? fileName : doc.FileName);
  if (!original && names.empty()) return;
  const std::string lost = " contient des éléments que Veltrano ne peut pas conserver (" +
                           (names.empty() ? "par exemple des commentaires, des dessins ou des objets" : names) + "). ";
  const std::string name = Quoted(ExtractFileName(fileName));
  std::string question =
      replaced ? "Le fichier " + name + lost + "Ils n'y seront plus après l'enregistrement."
               : "Le fichier " + Quoted(ExtractFileName(doc.FileName)) + lost + "Ils ne seront pas dans " + name + ".";
  if (original) {
    question += "\r\rL'original sera d'abord copié dans le dossier " + Quoted(RemoveTrailingSlash(BackupFolder)) +
                ", où il restera tant que vous ne le supprimerez pas.";
  }
  Require(Host().ShowMessageBox(question + "\r\rEnregistrer le document ?", bkWarning, bbOk | bbCancel) == mrOk);
}

std::string AskNewPassword(std::u16string_view fileName) {
  std::string password;
  Require(AskSavingPassword(fileName, password));
  return EncryptString(password);
}

// --- The name

bool MayBeInsert(std::u16string_view name) {
  if (IsInClipLibrary(name)) return true;
  Tell("Les inserts doivent être placés dans le dossier " + Quoted(RemoveTrailingSlash(ClipLibraryFolder())) +
           ", ou dans un de ses sous-dossiers.",
       bkInformation);
  return false;
}

// Asks; false when the document is to have another file.
bool MayDropChangesOfOther(const TDoc& doc) {
  const std::string question =
      "Le document " + Quoted(doc.FileName) +
      " a été modifié par une autre application. L'enregistrement de ce document dans Veltrano annulera toutes les "
      "modifications introduites par l'autre application. Enregistrer le document malgré tout ?";
  return IsYes(Host().ShowOptionalMessageBox(omChangedByOther, question, bkConfirmation, bbYes | bbNo | bbCancel));
}

// Whether the document, or a copy of it, may take this name; the user knows why not.
bool MayTakeName(const TDoc& doc, TSaveKind kind, std::u16string_view name) {
  if (kind == skTemplate && !IsInTemplatesFolder(name)) return TellWhereTemplatesLie(), false;
  if (kind == skInsert && !MayBeInsert(name)) return false;
  const TDoc* open = DocDispatcher().Find(name);
  if (!open) return true;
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
  return !doc.FileStamp.Exists || !IsChangedByOther(doc) || MayDropChangesOfOther(doc);
}

constexpr std::string_view PdfFilter = "Document PDF (*.pdf)|*.pdf";

// Pages for others. The document itself still has to be saved.
void WritePdf(TDoc& doc, const std::u16string& file) {
  Require(BringUpToDate(doc));
  PrintWithDate(doc, [&] {
    return PrintDocument(doc, {.Printer = file, .Title = WithoutDocumentEnding(ExtractFileName(file))});
  });
}

// Asks until the name is one that may be taken, and the user accepts what the format loses.
TTarget AskTarget(TDoc& doc, TSaveKind kind, std::string_view title, TTarget target,
                  const std::optional<TCompoundFragment>& range = {}) {
  if (!IsSavableFormat(target.Format)) target = InFormat(target.Name, DefaultFormat());
  const std::u16string folder = ExtractFilePath(target.Name);
  const bool offersPdf = kind == skSaveAs || (kind == skSaveCopy && !range);
  for (;;) {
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
    target.Move = dialog.Option && DocDispatcher().Find(target.Name) != &doc;
    if (!MayTakeName(doc, kind, target.Name)) {
      if (kind == skTemplate || kind == skInsert) target.Name = folder + ExtractFileName(target.Name);
      continue;
    }
    if (target.Format != dfCOD && !MayStoreInClear(doc, target.Name)) {
      target = InFormat(target.Name, dfCOD);
      continue;
    }
    const TFlagScope anew(doc, {}, {sfFormatWarningGiven});  // it is another file
    if (ConfirmSaveFormat(doc, range, target.Format)) return target;
    target = InFormat(target.Name, RicherFormat());
  }
}

std::u16string InDocumentFolder(std::u16string_view name) { return GetDocumentFolder() + ExtractFileName(name); }

// Where mail programs and browsers put what they hand over; it will not be there for long.
bool IsInTemporaryFolder(const TDoc& doc) {
  const auto liesIn = [&](TUserFolder folder) { return doc.FileName.starts_with(GetUserFolder(folder) + u"/"); };
  return !doc.FileChosen &&
         (liesIn(TUserFolder::Cache) || (liesIn(TUserFolder::Temporary) && !liesIn(TUserFolder::Home)));
}

// Where the document that a backup was made of is, or would be.
std::u16string NameBeforeBackup(std::u16string_view backup) {
  std::u16string stamp, name;
  SplitBackupName(backup, stamp, name);
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    if (ExtractFileName(RecentDocsList[i]) == name && !IsBackup(RecentDocsList[i])) return RecentDocsList[i];
  }
  return InDocumentFolder(name);
}

// --- The document's own file

void NoteAsRecent(const std::u16string& name) {
  if (IsInClipLibrary(name)) return;
  RecentDocsList.AddToTop(name);
  DocPathsList.AddToTop(ExtractFilePath(name));
}

// The user goes on with the document, and finds it before its copy the next day. A copy on a stick is gone by then.
void NoteCopyAsRecent(const TDoc& doc, const std::u16string& copy) {
  if (!IsOnRemovableDrive(copy)) NoteAsRecent(copy);
  if (RecentDocsList.IndexOfW(doc.FileName) > 0) RecentDocsList.AddToTop(doc.FileName);
}

void WriteOwnFile(TDoc& doc, const std::u16string& name, TDocSavingOptions options, bool moves = false) {
  ConfirmLoss(doc, name, moves);
  AskAboutMissingChars(doc, options);
  {
    const TValueScope codec(doc.TextCodec, options.Codec);
    const TValueScope lineBreaks(doc.LineBreaks, options.LineBreaks);
    SaveCutText();
    doc.SaveFile(name, options.Format);
  }
  doc.TextCodec = options.Codec;
  doc.LineBreaks = options.LineBreaks;
}

// A stick that was pulled out and put back gives the same file another number, and may round its time to two seconds.
bool IsAsLeft(const TFileInfo& file, const TFileInfo& left) {
  constexpr int64_t Rounded = 2'000'000'000;
  return file.Size == left.Size &&
         (file.Modified == left.Modified || file.Modified == left.Modified / Rounded * Rounded);
}

// What has become secret can't stay readable among the backups. They don't say from which folder they come: those of
// another document by the same name are not deleted unasked.
void DeleteReadableBackups(const std::u16string& fileName, TDocFormat format) {
  const std::vector<TBackup> backups = ListBackupsOf(fileName, format);
  for (int i = 0; i < RecentDocsList.Count(); i++) {
    const std::u16string& other = RecentDocsList[i];
    const bool namesake = std::ranges::count(backups, ExtractFileName(other), &TBackup::Name) > 0;
    if (!namesake || other == fileName || !GetFileInfo(other).Exists) continue;
    const std::string question =
        "Le document est maintenant crypté, mais le dossier des sauvegardes contient encore des versions lisibles de " +
        Quoted(ExtractFileName(fileName)) + ". Certaines peuvent venir de " + Quoted(other) +
        ".\r\rLes supprimer toutes ?";
    if (Host().ShowMessageBox(question, bkWarning, bbYes | bbNo) != mrYes) return;
    break;
  }
  for (const TBackup& backup : backups) DeleteBackup(backup);
}

// A document without a file has its backups under a name that others had before it.
void DeleteReadableBackupsSince(TDateTime begun, const std::u16string& fileName, TDocFormat format) {
  for (const TBackup& backup : ListBackupsOf(fileName, format)) {
    if (GetFileModifiedTime(backup.Path) >= begun) DeleteBackup(backup);
  }
}

// Of a document that has moved. What stays is named: the user would take it for deleted.
void DeleteOldFile(const TDoc& doc, const std::u16string& fileName, const TFileInfo& left) {
  const TFileInfo file = GetFileInfo(fileName);
  if (file.SameAs(doc.FileStamp)) return;  // the new name leads to it
  const bool changed = file.Exists && !IsAsLeft(file, left);
  if (!changed && DeleteFileW(fileName)) return;
  if (!file.Exists && GetFileInfo(ExtractFilePath(fileName)).Device == left.Device) return;  // somebody was faster
  const std::string reason =
      changed ? "\r\rUne autre application l'a modifié entre-temps." : ReasonOfWriteError(fileName);
  Tell("Le document est maintenant dans " + Quoted(doc.FileName) + ", mais son ancien fichier " + Quoted(fileName) +
           " n'a pas pu être supprimé." + reason,
       bkWarning);
}

// As long as an encrypted document exists, its readable copies get no backups.
void NoteWhatCopyShows(const std::u16string& copy, const std::u16string& original, TDocFormat originalFormat) {
  ReadableCopyList.erase(copy);
  if (originalFormat == dfCOD) ReadableCopyList[copy] = original;
}

void WriteUnderNewName(TDoc& doc, const TTarget& target) {
  const std::u16string oldName = doc.FileName;
  const TDocFormat oldFormat = doc.Format;
  const bool becomesSecret = target.Format == dfCOD && oldFormat != dfCOD, untitled = doc.StateFlags[sfUntitled];
  const TDateTime begun = doc.Props.Auto.Created;
  const TFileInfo found = GetFileInfo(oldName);
  const TFileInfo old = found.Exists ? found : doc.FileStamp;  // its stick may be out just now
  TDocSavingOptions options = doc.FileOptions(target.Format);
  if (IsPlainText(target.Format)) AskTextEncoding(doc, options);
  const bool hasPassword = doc.Format == dfCOD && !doc.Password.empty();
  const std::string password = target.Format == dfCOD && !hasPassword ? AskNewPassword(target.Name) : doc.Password;
  TAutoDocProps props = doc.Props.Auto;
  props.Revision = 0;
  props.Created = Now();
  {
    const TValueScope oldPassword(doc.Password, password);
    const TValueScope oldProps(doc.Props.Auto, props);
    WriteOwnFile(doc, target.Name, options, target.Move);
    props = doc.Props.Auto;
  }
  doc.Password = password;
  doc.Props.Auto = props;
  doc.StateFlags.set(sfFormatWarningGiven,
                     IsPlainText(target.Format) && (WouldLoseFormatting(doc, {}) || FindLostObjects(doc, {}).Any()));
  if (becomesSecret && untitled) DeleteReadableBackupsSince(begun, oldName, oldFormat);
  if (target.Format != dfCOD && !target.Move) NoteWhatCopyShows(target.Name, oldName, oldFormat);
  if (!target.Move) return;
  if (target.Format != dfCOD)  // the secret is none any more
    std::erase_if(ReadableCopyList, [&](const auto& copy) { return copy.second == oldName; });
  if (becomesSecret) DeleteReadableBackups(oldName, oldFormat);
  DeleteOldFile(doc, oldName, old);
}

bool IsDiskOut(TDoc& doc) {
  const TFileInfo& known = doc.FileStamp;
  return known.Exists && known.Device != 0 && IsDiskGone(doc.FileName, known.Device);
}

// What is written into the empty folder of a stick that was pulled out is hidden once it's back.
void WaitForDisk(TDoc& doc) {
  while (IsDiskOut(doc)) {
    const std::string text = "Impossible d'enregistrer le document " + Quoted(doc.FileName) + "." + DiskGoneText;
    Require(Host().ShowMessageBox(text, bkError, bbRetry | bbCancel) == mrRetry);
  }
}

void SaveAs(TDoc& doc, TTarget target) {
  TDocDispatcher& documents = DocDispatcher();
  if (documents.Active != &doc && documents.Docs.Contains(&doc)) documents.Activate(doc);  // to see what is to be named
  AskDocProps(doc, true);
  if (doc.StateFlags[sfUntitled] && LoadSaveOptions.Flags & lfSuggestFileName) {
    target.Name = doc.MakeTitleFromText(target.Name, false);
  }
  const bool staysBeside = GeneralOptions.Flags & gfSaveAsSameFolder && !doc.StateFlags[sfUntitled];
  const bool temporary = !doc.StateFlags[sfUntitled] && IsInTemporaryFolder(doc);
  const bool backup = !doc.StateFlags[sfUntitled] && IsBackup(doc.FileName);
  if (backup)
    target.Name = NameBeforeBackup(target.Name);
  else if (!(staysBeside || doc.IsTemplate()) || temporary)
    target.Name = InDocumentFolder(target.Name);
  target = AskTarget(doc, skSaveAs,
                     backup      ? "Enregistrer sous (le document est une copie de sauvegarde)"
                     : temporary ? "Enregistrer sous (le document est dans un dossier temporaire)"
                                 : "Enregistrer sous",
                     target);
  if (ExtractFilePath(target.Name) == ExtractFilePath(doc.FileName)) WaitForDisk(doc);
  const std::u16string oldName = doc.FileName;
  const bool wasText = IsPlainText(doc.Format);
  const bool changed = target.Move && IsChangedByOther(doc);
  if (changed) target.Move = MayDropChangesOfOther(doc);  // else the other's file stays where it is
  // A file with content that we don't understand keeps it best by being moved, not written.
  if (target.Move && !changed && !doc.Modified && target.Format == doc.Format) {
    doc.MoveFile(target.Name);
  } else {
    if (target.Move) Require(BackupDocumentFile(doc, {}, doc.LostContent ? buOriginal : buSaveAsFile));
    WriteUnderNewName(doc, target);
  }
  if (target.Move && !GetFileInfo(oldName).Exists) {
    RecentDocsList.Rename(oldName, doc.FileName);
    RenameDocInfo(oldName, doc.FileName);
  }
  // A text that has become a document is shown as one: its view is that in which the next ones open.
  if (wasText && !IsPlainText(doc.Format) && doc.ViewMode == GlobalOptions.ViewModeTXT)
    doc.SetViewMode(TViewMode(GlobalOptions.ViewMode));
  doc.FileChosen = true;
}

// Who has opened a template to write a letter would have changed the letterhead.
bool MayChangeTemplate(TDoc& doc) {
  const std::string question = Quoted(ExtractFileName(doc.FileName)) +
                               " est un modèle de document. Tout nouveau document créé à partir de ce modèle aura le "
                               "contenu que vous enregistrez maintenant.\r\rAppuyez sur \"Oui\" pour modifier le "
                               "modèle.\r\rAppuyez sur \"Non\" pour enregistrer un document à part.";
  return doc.FileChosen = IsYes(Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo | bbCancel));
}

TTarget SameFile(const TDoc& doc) { return {doc.FileName, doc.Format}; }

// What may stand between a document and its own file, in the order in which the user hears of it.
constexpr struct {
  bool (*Stands)(TDoc& doc);
  bool (*MayGoOn)(TDoc& doc);            // tells or asks; false when the document needs another file
  TTarget (*Proposed)(const TDoc& doc);  // which is this one
} Obstacles[] = {
    {[](TDoc& doc) { return doc.StateFlags[sfOpenedAsCopy] && IsFileHeld(doc.FileName); },
     [](TDoc& doc) { return TellInUse(doc), false; }, SameFile},
    {[](TDoc& doc) -> bool { return doc.StateFlags[sfReadOnly]; }, [](TDoc& doc) { return TellReadOnly(doc), false; },
     SameFile},
    {[](TDoc& doc) {
       return doc.StateFlags[sfUntitled] || doc.StateFlags[sfRecovered] || IsInTemporaryFolder(doc) ||
              IsBackup(doc.FileName);
     },
     [](TDoc&) { return false; }, SameFile},
    {IsDiskOut, [](TDoc& doc) { return WaitForDisk(doc), true; }, SameFile},
    {[](TDoc& doc) { return IsChangedByOther(doc); }, [](TDoc& doc) { return MayDropChangesOfOther(doc); }, SameFile},
    {[](TDoc& doc) { return doc.IsTemplate() && !doc.FileChosen; }, MayChangeTemplate,
     [](const TDoc& doc) {
       return TTarget{InDocumentFolder(doc.FileName), doc.Format};
     }},
    {[](TDoc& doc) { return !IsSavableFormat(doc.Format) || IsPlainText(doc.Format); },
     [](TDoc& doc) { return ConfirmSaveFormat(doc, {}, doc.Format); },
     [](const TDoc& doc) { return InFormat(doc.FileName, RicherFormat()); }},
};

void Save(TDoc& doc) {
  for (const auto& obstacle : Obstacles) {
    if (obstacle.Stands(doc) && !obstacle.MayGoOn(doc)) return SaveAs(doc, obstacle.Proposed(doc));
  }
  AskDocProps(doc, false);
  WriteOwnFile(doc, doc.FileName, doc.FileOptions(doc.Format));
}

void SaveOwnFile(TDoc& doc, TSaveKind kind) {
  for (;;) {
    try {
      return kind == skSave ? Save(doc) : SaveAs(doc, {doc.FileName, doc.Format});
    } catch (const ETargetChanged&) {  // what was agreed to counts no more
    }
  }
}

// --- Copies

// Asks what the format needs, and lets write use it. The document keeps its own encoding and password.
template <class TWrite>
void WriteCopy(TDoc& doc, const TTarget& target, const std::optional<TCompoundFragment>& range, TWrite write) {
  TDocSavingOptions options = doc.FileOptions(target.Format);
  options.Range = range;
  ConfirmLoss(doc, target.Name);
  if (IsPlainText(target.Format)) AskTextEncoding(doc, options);
  AskAboutMissingChars(doc, options);
  const TValueScope password(doc.Password, target.Format == dfCOD ? AskNewPassword(target.Name) : doc.Password);
  write(options);
  if (target.Format != dfCOD) NoteWhatCopyShows(target.Name, doc.FileName, doc.Format);
}

void WriteWholeCopy(TDoc& doc, const TTarget& target) {
  WriteCopy(doc, target, {}, [&](const TDocSavingOptions& options) { doc.SaveCopyToFile(target.Name, options); });
}

void SaveCopy(TDoc& doc) {
  const std::u16string name = doc.StateFlags[sfClipNotesDoc] ? doc.MakeDefaultName() : doc.FileName;
  const TTarget target = AskTarget(doc, skSaveCopy, "Enregistrer une copie...", {InDocumentFolder(name), doc.Format});
  WriteWholeCopy(doc, target);
  NoteCopyAsRecent(doc, target.Name);
}

void SaveAsTemplate(TDoc& doc) {
  Require(CreateTemplatesFolder());
  const TTarget proposed = InFormat(GetTemplatesFolder() + ExtractFileName(doc.FileName), DefaultFormat());
  const TTarget target = AskTarget(doc, skTemplate, "Enregistrer comme modèle", proposed);
  if (DocDispatcher().Find(target.Name) != &doc) return WriteWholeCopy(doc, target);
  doc.FileChosen = true;
  SaveOwnFile(doc, skSave);
}

// The selected text up to the end of its first sentence.
std::u16string SelectionOpening(TDoc& doc) {
  if (!doc.HasSelection()) return {};
  const TDocPos start = doc.Selection[0].Start;
  const TDocPos end = std::min({GetSentenceAt(doc, start).End, doc.Selection[0].End, doc.GetParEndPos(start.Par)});
  return GetTextWithSigns(doc, {start, std::max(start, end)}, stPlain);
}

// --- Inserts

constexpr const char* InsertTitle = "Enregistrer comme insert";
constexpr std::u16string_view PictureInserts = u"Images", TableInserts = u"Tableaux";

std::u16string InsertFolder(std::u16string_view wanted, std::u16string_view otherwise = {}) {
  const bool exists = GetFileInfo(ClipLibraryFolder() + std::u16string(wanted)).Folder;
  std::u16string folder = ClipLibraryFolder() + std::u16string(exists ? wanted : otherwise);
  AddTrailingSlash(folder);
  return folder;
}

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
  std::ranges::replace_if(
      name, [](char16_t c) { return c < u' ' || c == u'/'; }, u' ');
  name.erase(0, name.find_first_not_of(u". "));  // a dot would hide the file
  if (name.size() > longest) name.resize((name[longest] & 0xFC00) == 0xDC00 ? longest - 1 : longest);
  TrimSpacesW(name);
  return name;
}

void SaveTextInsert(TDoc& doc) {
  const bool cells = doc.GetCopiedCells() != ccNone;
  const std::u16string folder = InsertFolder(cells ? TableInserts : ClipLibraryOptions.AddTextClip_RecentFolder);
  const TDocFormat format = IsSavableFormat(LastChoices.SaveSelAsFmt) ? LastChoices.SaveSelAsFmt : dfRTF;
  const std::u16string extension(DocFormats[format].Extension());
  std::u16string name = InsertNameFromSelection(doc);
  if (name.empty()) name = FreeInsertName(folder, extension);
  const TTarget target = AskTarget(doc, skInsert, InsertTitle, {folder + name + extension, format}, doc.Selection);
  WriteCopy(doc, target, doc.Selection,
            [&](const TDocSavingOptions& options) { doc.WriteSelectionToFile(target.Name, options); });
  ClipLibraryOptions.RecentClip = target.Name;
  if (!cells) ClipLibraryOptions.AddTextClip_RecentFolder = ClipSubFolder(target.Name);
}

// So that it is inserted as large as it is in the document.
void KeepSizeOnPaper(TShape& picture, const std::u16string& file) {
  const int32_t pixels = picture.Graphic->GetPixelSize().cx, width = picture.GetSize().cx;
  if (picture.Graphic->Kind == pkMetafile || pixels <= 0 || width <= 0) return;
  constexpr double twipsPerInch = 1440;
  SaveFileBytes(file, WithPixelsPerInch(LoadFileBytes(file), pixels * twipsPerInch / width));
}

void SavePictureInsert(TShape& picture) {
  const std::u16string folder = InsertFolder(ClipLibraryOptions.AddGraphicClip_RecentFolder, PictureInserts);
  TPictureFileType type = OwnFileType(*picture.Graphic);
  std::u16string name;
  do {
    name = folder + FreeInsertName(folder, PictureFileExtensions[type]);
    Require(AskPictureFile(InsertTitle, name, type, NoFolderSlot));
  } while (!MayBeInsert(name));
  Require(SavePicture(picture, name, type));
  KeepSizeOnPaper(picture, name);
  ClipLibraryOptions.RecentClip = name;
  ClipLibraryOptions.AddGraphicClip_RecentFolder = ClipSubFolder(name);
}

}  // namespace

bool IsChangedByOther(const TDoc& doc) {
  const TFileInfo file = GetFileInfo(doc.FileName);
  return file.Exists && !IsAsLeft(file, doc.FileStamp);
}

bool IsDiskGone(std::u16string_view fileName, uint64_t device) {
  if (GetFileInfo(fileName).Exists) return false;
  const TFileInfo folder = GetFileInfo(ExtractFilePath(RealPath(fileName)));
  return folder.Exists && folder.Device != device;
}

bool SaveAsInsert(TDoc& doc) {
  for (const std::u16string_view folder : {PictureInserts, TableInserts}) {
    CreateDirectoryW(ClipLibraryFolder() + std::u16string(folder));
  }
  TList<TShape*> pictures;
  CollectSelectedObjects(doc, &pictures, nullptr, okPictures);
  const bool alone = pictures.Count() == 1 && (!doc.HasSelection() || IsSingleObjectSelected(doc));
  return Attempt([&] {
    if (alone)
      SavePictureInsert(*pictures[0]);
    else
      SaveTextInsert(doc);
  });
}

bool SaveDocument(TDoc& doc, TSaveKind kind) {
  return Attempt([&] {
    // The clip notes never change their file.
    const bool notes = doc.StateFlags[sfClipNotesDoc];
    if (notes && kind == skSave) return GetClipNotesBank().Save();
    if (kind == skSaveCopy || (notes && kind == skSaveAs)) return SaveCopy(doc);
    if (kind == skTemplate) return SaveAsTemplate(doc);
    SaveOwnFile(doc, kind);
    if (!doc.IsTemplate()) NoteAsRecent(doc.FileName);
    DocDispatcher().UpdateCaptions(&doc);
  });
}

bool SaveSelection(TDoc& doc) {
  return Attempt([&] {
    const TTarget proposed = InFormat(InDocumentFolder(doc.MakeDefaultName()), LastChoices.SaveSelAsFmt);
    const TTarget target =
        AskTarget(doc, skSaveCopy, "Enregistrer la sélection dans un fichier", proposed, doc.Selection);
    const TValueScope props(doc.Props, doc.Props);
    std::u16string title = CleanTitleText(SelectionOpening(doc), true);
    title.erase(title.find_last_not_of(u".!? ") + 1);
    if (!title.empty()) doc.Props.Title = title;
    AskDocProps(doc, true);
    WriteCopy(doc, target, doc.Selection,
              [&](const TDocSavingOptions& options) { doc.WriteSelectionToFile(target.Name, options); });
    LastChoices.SaveSelAsFmt = target.Format;
    NoteCopyAsRecent(doc, target.Name);
  });
}
