#include "shell/BackgroundWork.h"

#include "platform/System.h"
#include "shell/DocDispatcher.h"
#include "shell/MainForm.h"

namespace {

enum TTimer : int { tmDocuments = 1 };

constexpr int SliceInterval = 10;  // milliseconds between two slices of work,
constexpr int SliceLength = 10;    // and how long one lasts when the user does nothing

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

void TBackgroundWork::Idle() { SetTimer(tmDocuments, WorkOnDocuments(), SliceInterval); }

void TBackgroundWork::TimerExpired(int timer) {
  if (timer != tmDocuments) return;
  const uint64_t end = GetTickCount64() + SliceLength;
  bool more = true;
  while (more && GetTickCount64() < end && !GetInputState()) more = WorkOnDocuments();
  if (!more) {
    SetTimer(tmDocuments, false, 0);
    form_.RequestUpdate();  // the number of pages
  }
}
