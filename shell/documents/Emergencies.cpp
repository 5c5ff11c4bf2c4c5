// When documents must go against the user's will: after an error in the middle of a change, and at the end of the
// desktop's session, and when the program dies. Whatever he has not given up himself is kept as a recovery copy.
#include "shell/documents/Emergencies.h"

#include "commands/CommandHost.h"
#include "document/model/StateFlags.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "platform/Crashes.h"
#include "shell/Program.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/documents/DocProject.h"
#include "shell/window/FullScreen.h"
#include "shell/window/MainForm.h"
#include "ui/docwindow/SideBySide.h"
#include "ui/framework/App.h"

namespace {

// The last resort, when not even a recovery copy could be written.
void OfferEmergencySave(TDoc& doc) {
  const std::string question = "Le document \"" + WideToUtf8(doc.FileName) +
                               "\" a été modifié. Veltrano pourrait essayer d'enregistrer le présent document sous un "
                               "autre nom. Voulez-vous enregistrer ce document sous un autre nom ?";
  if (Host().ShowMessageBox(question, bkError, bbYes | bbNo) != IDYES) return;
  doc.FileName = ExtractFilePath(doc.FileName) + u"Sauvegarde d'urgence " + ExtractFileName(doc.FileName);
  doc.StateFlags.set(sfUntitled);
  try {
    CommandHost.Save(doc, skSaveAs);
  } catch (const std::exception& error) {
    if (!ErrorText(error).empty()) Host().ShowMessageBox(ErrorText(error), bkError, bbOk);
  }
}

// Nobody is there to answer.
void SaveQuietly() {
  const TValueScope quiet(MessagesSuppressed, true);
  SaveClipNotesAtExit();
  if (!IsStarting()) SaveCurrentProject();
}

// All documents, with the clip notes, whose file may be out of reach.
TList<TDoc*> ListDocuments() {
  TList<TDoc*> docs = DocDispatcher().Docs;
  if (TClippyBank* notes = FindClipNotesBank(); notes && !docs.Contains(notes->Doc.get())) docs.Add(notes->Doc.get());
  return docs;
}

// In a copy of the dying process.
bool KeepChangedDocument(int index) {
  if (!HasMainForm()) return false;
  SetHost(nullptr);
  MessagesSuppressed = true;
  const TProgressWatch unstoppable;
  LeaveRecoveryCopy();
  for (TDoc* doc : ListDocuments()) {
    if (!doc->Modified || index-- > 0) continue;
    TBackgroundWork::KeepForNextStart(*doc);
    return true;
  }
  return false;
}

}  // namespace

void KeepDocumentsOfCrashes() { RescueBeforeCrash(KeepChangedDocument); }

// An error outside of a change is told, and nothing else happens. Inside of one the document may be damaged.
void TMainForm::ErrorArrived(const std::exception& error) {
  std::string text = ErrorText(error);
  auto* doc = handlingError_ ? nullptr : static_cast<TDoc*>(TDocModel::UnsafeDoc);
  const bool open = doc && DocDispatcher().Docs.Contains(doc);
  const bool notes = doc && FindClipNotesBank() && doc == FindClipNotesBank()->Doc.get();
  if (!open) {
    if (notes) {  // their file is as it was; they are read from it when they are next needed
      while (TDocModel::UnsafeDoc) doc->EndUnsafeChange();
      FreeClipNotesBank();
    }
    return App->TellError(text, [](std::string_view error) { Host().ShowMessageBox(error, bkError, bbOk); });
  }
  const TValueScope handling(handlingError_, true);
  while (TDocModel::UnsafeDoc) doc->EndUnsafeChange();
  doc->StateFlags.set(sfPaintLocked);  // painting it behind the message could fail again
  if (text.ends_with('.')) text.pop_back();
  text += ". Le document \"" + WideToUtf8(doc->FileName) + "\" doit être fermé.";
  const bool kept = doc->Modified && TBackgroundWork::KeepForNextStart(*doc);
  if (kept) text += "\r\rVeltrano en a gardé une copie de secours, qu'il proposera au prochain démarrage.";
  Host().ShowMessageBox(text, bkError, bbOk);
  if (doc->Modified && !kept) OfferEmergencySave(*doc);
  DocDispatcher().Unregister(*doc);
  if (notes) FreeClipNotesBank();
}

// Nothing goes yet: another program may still refuse. The copies are for a desktop that won't wait for our end.
bool TMainForm::QueryEndSession(bool mayAsk) {
  const bool asks = mayAsk && IsWindowEnabled(GetHandle());  // not on top of an open dialog
  if (asks) return closeAgreed_ = CloseQuery();
  SaveQuietly();
  for (TDoc* doc : ListDocuments()) {
    try {
      doc->WriteRecoveryCopy();
    } catch (const std::exception&) {  // tried again when the session ends
    }
  }
  return true;
}

// A dialog may be at work on the documents, so they are freed when the message loops have ended. The end may be told
// more than once: what is kept counts as unchanged.
void TMainForm::EndSession(bool screenGone) {
  if (screenGone) SetHost(nullptr);
  if (!closeAgreed_) SaveQuietly();
  for (TDoc* doc : ListDocuments()) {
    if (doc->Modified && !closeAgreed_ && TBackgroundWork::KeepForNextStart(*doc)) doc->SetModified(false);
    doc->DeleteRecoveryCopy();
  }
  if (screenGone) {
    SaveSettings();
    return;
  }
  SetFullScreen(false);
  CompareSideBySide(nullptr, nullptr);
  SaveSettings();
  PostQuitMessage(0);
}
