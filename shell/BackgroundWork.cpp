#include "shell/BackgroundWork.h"

#include <algorithm>

#include "platform/System.h"
#include "shell/DocDispatcher.h"
#include "shell/MainForm.h"
#include "shell/StatusBar.h"

namespace {

enum TTimer : int { tmDocuments = 1, tmRecovery };

constexpr int SliceInterval = 10;  // milliseconds between two slices of work,
constexpr int SliceLength = 10;    // and how long one lasts when the user does nothing

bool NeedsRecoveryCopy(const TDoc* doc) { return doc->Modified && doc->StateFlags[sfChangedSinceRecovery]; }

}  // namespace

void TBackgroundWork::SetTimer(int timer, bool on, int milliseconds) {
  const unsigned bit = 1u << timer;
  if (on == bool(running_ & bit)) return;
  running_ ^= bit;
  on ? form_.AddTimer(timer, milliseconds) : form_.RemoveTimer(timer);
}

bool TBackgroundWork::WorkOnDocuments() {
  TDocDispatcher& documents = DocDispatcher();
  bool more = false;
  // Behind a maximized document nobody sees the others.
  const bool alone = documents.Active && documents.FormOf(*documents.Active).GetWindowState() == wsMaximized;
  for (TDoc* doc : documents.Docs) {
    if (!alone || doc == documents.Active) more |= documents.FormOf(*doc).DoIdle();
  }
  return more;
}

void TBackgroundWork::Idle() {
  SetTimer(tmDocuments, WorkOnDocuments(), SliceInterval);
  const TList<TDoc*>& docs = DocDispatcher().Docs;
  const int minutes = LoadSaveOptions.AutoSave;
  SetTimer(tmRecovery, minutes > 0 && std::any_of(docs.begin(), docs.end(), NeedsRecoveryCopy), 60'000 * minutes);
}

// A failure is told below the text, not in a box that interrupts the writing.
void TBackgroundWork::WriteRecoveryCopies() {
  for (TDoc* doc : DocDispatcher().Docs) {
    if (!NeedsRecoveryCopy(doc)) continue;
    try {
      doc->WriteRecoveryCopy();
    } catch (const std::exception&) {
      form_.StatusBar->SetMessage("Impossible d'écrire une copie de secours. Enregistrez vos documents.");
    }
  }
  form_.RequestUpdate();
}

bool TBackgroundWork::KeepForNextStart(TDoc& doc) {
  try {
    doc.StateFlags.set(sfChangedSinceRecovery);
    doc.WriteRecoveryCopy();
  } catch (const std::exception&) {
    return false;
  }
  doc.RecoveryFile.reset();  // from now on nobody deletes it
  doc.RecoveryFileName.clear();
  return true;
}

void TBackgroundWork::TimerExpired(int timer) {
  if (timer == tmRecovery) {
    SetTimer(tmRecovery, false, 0);  // until something changes again
    return WriteRecoveryCopies();
  }
  const uint64_t end = GetTickCount64() + SliceLength;
  bool more = true;
  while (more && GetTickCount64() < end && !GetInputState()) more = WorkOnDocuments();
  if (!more) {
    SetTimer(tmDocuments, false, 0);
    form_.RequestUpdate();  // the number of pages
  }
}
