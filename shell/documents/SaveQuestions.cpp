/*
 * Puts the questions of saving to the user and turns his answers into saving options, document
 * state or a stop. Require raises EAbort, which unwinds through the saving code up to Attempt.
 * Choices for one file go into the caller's TDocSavingOptions; an agreement to lose content is
 * kept in the document, as sfFormatWarningGiven and AgreedLosses, so that later saves can compare
 * with it. Where another choice is still possible, the result is false instead of an exception.
 */
#include "shell/documents/SaveQuestions.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Files.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Texts.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

void Require(bool agreed) {
  if (!agreed) throw EAbort();
}

// Any answer but Yes or No, such as Cancel, ends the saving. Callers need to handle only the two
// real answers.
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

void TellNotSavable(std::string_view format, std::string_view advice) {
  Tell("Veltrano ne peut pas pour le moment enregistrer de document au format \"" + std::string(format) +
           "\". Veuillez, s'il vous plaît, choisir un autre format." + (advice.empty() ? "" : "\r\r") +
           std::string(advice),
       bkInformation);
}

void AskDocProps(TDoc& doc, bool forced) {
  if (!(LoadSaveOptions.Flags & lfAskProperties) || IsPlainText(doc.Format)) return;
  if (!forced && !doc.StateFlags[sfAskPropertiesOnSave]) return;
  // The dialog works on a copy. After a cancel the document keeps its properties, and the flag
  // stays set, so the next save asks again.
  TDocProps props = doc.Props;
  if (props.Title.empty()) props.Title = doc.MakeTitleFromText({}, true);
  Require(ExecuteDocPropertiesDialog(props));
  doc.Props = props;
  doc.StateFlags.reset(sfAskPropertiesOnSave);
}

void AskTextEncoding(TDoc& doc, TDocSavingOptions& options) {
  // A negative setting means asking each time; the dialog gets the very text that will be written.
  // Otherwise the setting applies to documents that don't come from a text file.
  if (LoadSaveOptions.TxtEncoding < 0) {
    Require(ExecuteTextExportDialog(GatherText(doc, options), options.Codec, options.LineBreaks));
  } else if (!IsPlainText(doc.Format) || doc.StateFlags[sfUntitled]) {  // a text file keeps its own
    options.Codec = TTextCodec(LoadSaveOptions.TxtEncoding);
    options.LineBreaks = TLineBreakStyle(LoadSaveOptions.TxtLineEnd);
  }
}

void AskAboutMissingChars(TDoc& doc, TDocSavingOptions& options) {
  // Leans on the order of the codecs: those before tcWindows1250 are taken to hold every character
  // and need no check.
  if (!IsPlainText(options.Format) || options.Codec < tcWindows1250) return;
  const std::u16string missing = FindMissingChars(GatherText(doc, options), options.Codec);
  if (missing.empty()) return;
  const std::string question =
      "L'encodage \"" + std::string(EncodingNames[options.Codec]) +
      "\" ne connaît pas certains caractères du texte : " + DescribeChars(missing) +
      "\r\rAppuyez sur \"Oui\" pour enregistrer en UTF-8, sans rien perdre.\r\rAppuyez sur \"Non\" pour garder cet "
      "encodage : ces caractères seront remplacés.";
  // Yes changes only the caller's options. No keeps the codec with its replacements, and Cancel
  // ends the saving through IsYes.
  if (IsYes(Host().ShowMessageBox(question, bkWarning, bbYes | bbNo | bbCancel))) options.Codec = tcUtf8;
}

// Only plain text leads to questions about loss; any other savable format is accepted at once.
// False sends AskTarget back to its dialog.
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
  // An earlier agreement counts only for the whole document. A part of it is asked about each
  // time, and its answer isn't remembered.
  const bool asked = !range && doc.StateFlags[sfFormatWarningGiven];
  const auto agree = [&](int answer) {
    // Cancel leaves by EAbort in this line, so nothing is recorded as agreed.
    const bool agreed = IsYes(answer);
    if (agreed && !range) {
      doc.StateFlags.set(sfFormatWarningGiven);
      doc.AgreedLosses = lost;
    }
    return agreed;
  };
  const auto isKnown = [&](const std::string& name) { return std::ranges::count(doc.AgreedLosses, name) > 0; };
  // An agreement covers the kinds of objects it listed. If images were agreed to and a table has
  // come in since, the question returns and lists both.
  if (!lost.empty() && !(asked && std::ranges::all_of(lost, isKnown))) {
    std::string question = name + " contient des éléments qui seront perdus, avec la mise en forme, si " +
                           "l'enregistrement se fait dans le format " + label + " :\r";
    for (const std::string& object : lost) question += "\r•  " + object;
    return agree(Host().ShowMessageBox(question + choice, bkWarning, bbYes | bbNo | bbCancel));
  }
  // Objects can still be lost here, but then all their kinds were agreed to before. Otherwise only
  // formatting is at stake, and that question the user may switch off.
  if (asked || !WouldLoseFormatting(doc, range)) return true;
  const std::string question = name + " contient des attributs de mise en forme qui seront perdus si " +
                               "l'enregistrement se fait dans le format " + label + ".";
  return agree(Host().ShowOptionalMessageBox(omFormattingLost, question + choice, bkWarning, bbYes | bbNo));
}

namespace {

// What a file holds and the document doesn't, as opening it says; empty when that has no name. The document can't tell
// any more, but while it is open its file stays as it was.
std::string NameLosses(std::u16string_view fileName) {
  // The file is loaded a second time into a document of its own, just to collect what the loader
  // reports as lost. The format is taken from the bytes, not from the ending.
  const std::string bytes = LoadFileBytes(fileName);
  TDoc original;
  original.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions options = TDocOpeningOptions::FromBytes(bytes, DetectFormat(bytes));
  std::string names;
  // An encrypted file or one that fails to load gives no names. ConfirmLoss then speaks in general
  // terms or, if the original stays, asks nothing.
  if (options.Format == dfCOD || !original.Load(options)) return names;
  for (const std::string& loss : options.Losses) names += (names.empty() ? "" : ", ") + loss;
  return names;
}

}  // namespace

// Three cases: the target itself holds the lost content and is replaced; the document's own file
// holds it and is moved away; or that file stays and only the new one lacks the content. In the
// first two the question comes even without names.
void ConfirmLoss(const TDoc& doc, std::u16string_view fileName, bool moves) {
  const bool replaced = doc.HoldsLostContent(fileName);
  const bool original = replaced || (moves && doc.HoldsLostContent(doc.FileName));
  if (!original && (!doc.LostContent || doc.StateFlags[sfUntitled])) return;
  // The names must come from the file that holds the content: the target when it is replaced, else
  // the document's own file.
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
  // Anything but OK raises EAbort, so callers have to ask this before they write.
  Require(Host().ShowMessageBox(question + "\r\rEnregistrer le document ?", bkWarning, bbOk | bbCancel) == mrOk);
}

// The result is already encrypted by EncryptString, the form in which WriteCopy puts it into
// doc.Password.
std::string AskNewPassword(std::u16string_view fileName) {
  std::string password;
  Require(AskSavingPassword(fileName, password));
  return EncryptString(password);
}

bool MayDropChangesOfOther(const TDoc& doc) {
  const std::string question =
      "Le document " + Quoted(doc.FileName) +
      " a été modifié par une autre application. L'enregistrement de ce document dans Veltrano annulera toutes les "
      "modifications introduites par l'autre application. Enregistrer le document malgré tout ?";
  // Yes overwrites the other changes, No lets AskTarget ask for another name, and Cancel ends the
  // saving.
  return IsYes(Host().ShowOptionalMessageBox(omChangedByOther, question, bkConfirmation, bbYes | bbNo | bbCancel));
}
