#include "shell/window/BackgroundWork.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "document/layout/FieldResults.h"
#include "document/model/StateFlags.h"
#include "formats/files/Backups.h"
#include "formats/files/RecoveryCopies.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/FileOptions.h"
#include "platform/System.h"
#include "proofing/Occurrences.h"
#include "shell/Program.h"
#include "shell/Startup.h"
#include "shell/documents/ClipNotes.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/statusbar/StatusTexts.h"
#include "shell/window/MainForm.h"
#include "ui/board/ControlBoard.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/framework/App.h"
#include "ui/framework/core/OpenPopups.h"
#include "ui/framework/dialogs/UnaskedBoxes.h"

namespace {

constexpr int Timer = 1;

// Milliseconds
constexpr int Second = 1000, Minute = 60 * Second;
constexpr int SliceLength = 8;  // a key waits no longer for the work in hand
constexpr int RepaintPoll = 20, BackupPoll = Minute;
constexpr int PauseForOccurrences = 100, OccurrenceTick = 300;
constexpr int PauseForBoards = 1500;
constexpr int PauseForCounts = 50, PauseForPages = 300, PauseForFields = 5 * Second, LongPause = 10 * Second;
constexpr int PauseForManyFields = 30 * Second;  // all pages are made anew
constexpr int PauseForSpelling = 5 * Second;
constexpr int PauseOfWriter = Minute;  // who stops to think for less isn't asked anything
constexpr int PauseForBackups = 300, PauseForClipNotes = Second;

constexpr int ManyPages = 1000;
constexpr int LongText = 2000;  // paragraphs
constexpr int KeptFonts = 128;

// A question may be open in the middle of any of these, and the messages run meanwhile.
bool IsInUse(const TDoc* doc) {
  const TStateFlags& flags = doc->StateFlags;
  return flags[sfInEditAction] || flags[sfUndoRedo] || flags[sfLoading] || flags[sfSaving] || flags[sfPrinting] ||
         flags[sfTemporaryViewMode];
}

// The user goes on: what isn't ready can wait.
struct TGivesWay : TProgressWatch {
  void Reached(int64_t) override {
    if (GetInputState()) throw EStopped();
  }
};

// Who has undone all changes doesn't want them back either.
bool NeedsRecoveryCopy(const TDoc* doc) {
  const TStateFlags& flags = doc->StateFlags;
  return flags[sfChangedSinceRecovery] && (doc->Modified || flags[sfRecoveryFileOpen]);
}

// In the middle of a change the text may be in no order. All other questions may stay open for as long as they like.
bool IsChanging(const TDoc& doc) {
  const TStateFlags& flags = doc.StateFlags;
  return flags[sfInEditAction] || flags[sfUndoRedo] || flags[sfLoading];
}

// Behind a maximized document nobody sees the others.
bool CanBeSeen(const TDoc& doc) {
  const TDocDispatcher& documents = DocDispatcher();
  if (documents.FormOf(doc).GetWindowState() == wsMinimized) return false;
  return !documents.Active || documents.Active == &doc ||
         documents.FormOf(*documents.Active).GetWindowState() != wsMaximized;
}

}  // namespace

TBackgroundWork::TBackgroundWork(TMainForm& form) : Clock(GetTickCount64), form_(form) {}

// --- When

bool TBackgroundWork::IsDue(int64_t time) {
  if (Now() >= time) return true;
  nextDue_ = std::min(nextDue_, time);
  return false;
}

// Repeats a step until it answers that nothing is left; false when the time is up before.
template <class TStep>
bool TBackgroundWork::WorkInSlice(TStep step) {
  const int64_t end = Now() + SliceLength;
  while (step()) {
    if (Now() < end && !GetInputState()) continue;
    ComeBackIn(1);
    return false;
  }
  return true;
}

void TBackgroundWork::SetTimer() {
  if (nextDue_ == timerDue_) return;
  if (std::exchange(timerDue_, nextDue_) != Never) form_.RemoveTimer(Timer);
  if (nextDue_ != Never) form_.AddTimer(Timer, static_cast<int>(std::max<int64_t>(nextDue_ - Now(), 1)));
}

void TBackgroundWork::Run(bool onlyCopies) {
  if (running_) return;
  const TValueScope running(running_, true);
  const TValueScope unasked(UnaskedBoxClock, Clock);
  nextDue_ = Never;
  try {
    DoAllJobs(onlyCopies);
  } catch (...) {
    ComeBackIn(Second);
    SetTimer();
    throw;
  }
  SetTimer();
}

void TBackgroundWork::DoAllJobs(bool onlyCopies) {
  SaveClipNotes();  // the copies first: whatever fails below, or waits for the user, they are made
  WriteRecoveryCopies();
  const TList<TDoc*> docs = DocDispatcher().Docs;
  if (onlyCopies || std::any_of(docs.begin(), docs.end(), IsInUse)) return ComeBackIn(Second);
  WriteBackups();
  for (TDoc* doc : docs) {
    if (!CanBeSeen(*doc)) continue;
    Do(&TBackgroundWork::UpdateWindow, *doc);
    if (doc->IsUserDragging()) continue;
    Do(&TBackgroundWork::ShowPreview, *doc);
    Do(&TBackgroundWork::CountOccurrences, *doc);
    Do(&TBackgroundWork::FinishPages, *doc);
  }
  if (TDoc* doc = ActiveDocument()) {
    Do(&TBackgroundWork::CountText, *doc);
    Do(&TBackgroundWork::ServeBoards, *doc);
    Do(&TBackgroundWork::CheckSpelling, *doc);
  }
  UseLongPause();
}

// The message about an error has a loop of its own, which runs this work too: the job would fail again in there.
void TBackgroundWork::Do(TJob job, TDoc& doc) {
  const std::pair<TJob, int32_t> work{job, doc.Serial};
  if (std::ranges::find(failed_, work) != failed_.end()) return;
  try {
    (this->*job)(doc);
  } catch (const EAbort&) {
    throw;
  } catch (...) {
    failed_.push_back(work);
    throw;
  }
}

// --- The jobs

void TBackgroundWork::UpdateWindow(TDoc& doc) {
  if (DocDispatcher().FormOf(doc).DoIdle()) ComeBackIn(RepaintPoll);
}

void TBackgroundWork::ShowPreview(TDoc& doc) {
  TPreview& preview = doc.Preview;
  if (!preview.IsRunning()) return;
  if (preview.StepDue != 0) {
    if (!IsDue(preview.StepDue)) return;
    doc.PreviewStep();
  }
  IsDue(preview.StepDue = Now() + TPreview::StepTime);
}

void TBackgroundWork::CountOccurrences(TDoc& doc) {
  TOccurrenceCount& count = doc.OccurrenceCount;
  if (count.State != TOccurrenceCount::Counting || !UserPausedFor(PauseForOccurrences)) return;
  if (WorkInSlice([&] { return ::CountOccurrences(doc); }) || Now() < count.TickDue) return;
  if (std::exchange(count.TickDue, Now() + OccurrenceTick) != 0) count.Ticks++;
  form_.RequestUpdate();
}

void TBackgroundWork::FinishPages(TDoc& doc) {
  TStateFlags& flags = doc.StateFlags;
  if (!flags[sfPaginated] && !flags[sfPaginationCapped] && UserPausedFor(PauseForPages)) {
    const bool finished = WorkInSlice([&] {
      try {
        // Each time all pages are arranged on the surface: the more there are, the more are made at once.
        doc.Paginate(doc.PageCount(), doc.PageCount() + doc.PageCount() / 100);
      } catch (...) {
        flags.set(sfPaginationCapped);  // so that the error is told once
        throw;
      }
      return !flags[sfPaginated];
    });
    if (finished) form_.RequestUpdate();  // the number of pages
  }
  if (NeedPageFieldUpdate(doc) && UserPausedFor(doc.PageCount() < ManyPages ? PauseForFields : PauseForManyFields)) {
    flags.reset(sfPageFieldsStale);  // also when it fails
    UpdatePageFields(doc);
    if (doc.EditedField) doc.SyncEditedHeaderFooter();
    doc.Window->RecreateCaret();
    doc.Repaint();
    form_.RequestUpdate();
  }
}

void TBackgroundWork::CountText(TDoc& doc) {
  if (Counter.IsUpToDate() || !(form_.StatusBar->ShowsCounts() || doc.WritingTarget.Value > 0)) return;
  if (!UserPausedFor(doc.Pars.Count() < LongText ? PauseForCounts : PauseForPages)) return;
  if (WorkInSlice([&] { return Counter.Step(doc); })) form_.StatusBar->UpdatePanels();
}

void TBackgroundWork::ServeBoards(TDoc& doc) {
  if (!BoardPagesWantSteps() || doc.IsUserDragging()) return;
  // The inspection of a long text isn't cut into slices: while the user writes, it waits for more than a hesitation.
  const bool longText = doc.Pars.Count() >= LongText, edited = doc.EditCount != boardsEditCount_;
  if (!UserPausedFor(!longText ? PauseForCounts : edited ? PauseForBoards : PauseForPages)) return;
  boardsEditCount_ = doc.EditCount;
  WorkInSlice([&] { return StepBoardPages(doc); });
}

// The same for steps that may have to wait for a dictionary; true when all is done.
template <class TStep>
bool TBackgroundWork::ProofInSlice(TStep step) {
  TBackgroundSpelling::TProgress progress = TBackgroundSpelling::More;
  WorkInSlice([&] { return (progress = step()) == TBackgroundSpelling::More; });
  if (progress == TBackgroundSpelling::Loading) ComeBackIn(RepaintPoll);
  return progress == TBackgroundSpelling::Done;
}

// Rests while a dialog or a message is open. What it has to say or ask waits for a long pause.
void TBackgroundWork::CheckSpelling(TDoc& doc) {
  TBackgroundSpelling& spelling = BackgroundSpelling();
  if (spelling.GetState(doc) == spsOff || IsStarting() || !IsWindowEnabled(form_.GetHandle())) return;
  if (spelling.HasPendingWord(doc) && UserPausedFor(PauseForSpelling)) {
    spelling.CheckPendingWord(doc);
    ComeBackIn(1);  // to paint it
  }
  const bool done = spelling.GetState(doc) != spsRunning ||
                    (UserPausedFor(PauseForCounts) && ProofInSlice([&] { return spelling.Step(doc); }));
  if (const int glyph = GetSpellingGlyph(doc); std::exchange(spellingShown_, glyph) != glyph)
    form_.StatusBar->Invalidate();

  const int32_t untold = spelling.FindUntoldLanguage(doc);
  const int pause = doc.UndoSteps.empty() ? PauseForSpelling : PauseOfWriter;
  if (!done || !(untold || languageCheck_.IsDue(doc)) || !UserPausedFor(pause)) return;
  // Some dialogs leave the window enabled.
  if (IsInputTaken() || !App->Active || GetActiveWindow() != form_.GetHandle()) return;
  if (form_.HasQuestions()) return;
  if (untold) return form_.AskLater([untold] { TellMissingChecker(untold); });
  ProofInSlice([&] { return languageCheck_.Step(doc); });
  if (!languageCheck_.HasProposal()) return;
  form_.AskLater([this, doc = &doc] {
    if (DocDispatcher().Docs.Contains(doc)) languageCheck_.Propose(*doc);
  });
}

// Text that was cut to them may be in no file yet.
void TBackgroundWork::SaveClipNotes() {
  TClippyBank* notes = FindClipNotesBank();
  if (!notes || !notes->HoldsOnlyCopy || !notes->Doc->Modified || IsChanging(*notes->Doc)) return;
  if (!IsDue(notesDue_) || !UserPausedFor(PauseForClipNotes)) return;
  const TGivesWay way;
  SaveCutText();
  notesDue_ = notes->HoldsOnlyCopy ? Now() + Minute : 0;  // it failed, or gave way
}

// Nobody waits for a copy: what it holds is gathered while no key comes, and a thread writes it. Only when none could
// be made for a while, the keys wait that once. A failure is told below the text, not in a box that interrupts the
// writing.
void TBackgroundWork::WriteRecoveryCopies() {
  if (IsWritingRecoveryCopy()) return ComeBackIn(RepaintPoll);
  const TRecoveryCopyEnd last = EndRecoveryCopy();
  if (last.Doc && !last.Written) recovery_.Failed = true;
  if (last.Written) PlayEventSound(esRecoveryCopy);
  if (last.Doc) form_.RequestUpdate();
  TList<TDoc*> docs = DocDispatcher().Docs;
  TClippyBank* notes = FindClipNotesBank();     // which are saved themselves, shown or not
  if (notes) docs.Insert(0, notes->Doc.get());  // first: they may hold text that was cut from the others
  if (LoadSaveOptions.AutoSave <= 0 || std::none_of(docs.begin(), docs.end(), NeedsRecoveryCopy)) {
    recovery_ = {};
    return;
  }
  const int64_t next = Now() + int64_t{Minute} * LoadSaveOptions.AutoSave;
  recovery_.Due = std::min(recovery_.Due, next);
  if (!IsDue(recovery_.Due)) return;
  bool postponed = false;
  for (TDoc* doc : docs) {
    if (!NeedsRecoveryCopy(doc) || recovery_.Tried.contains(doc)) continue;
    if (IsChanging(*doc)) {
      ComeBackIn(Second);
      postponed = true;
      continue;
    }
    try {
      const TValueScope quiet(MessagesSuppressed, true);
      std::optional<TGivesWay> way;
      if (Now() < recovery_.Due + Minute) way.emplace();
      if (doc->StateFlags[sfClipNotesDoc]) {
        notes->Save();
      } else {
        BeginRecoveryCopy(*doc);
      }
      recovery_.Tried.insert(doc);
      return ComeBackIn(1);
    } catch (const EStopped&) {
      return ComeBackIn(1);
    } catch (const std::exception&) {
      recovery_.Tried.insert(doc);
      recovery_.Failed = true;
    }
  }
  if (std::exchange(recovery_.Failed, false))
    form_.StatusBar->SetMessage("Impossible d'écrire une copie de secours. Enregistrez vos documents.");
  if (postponed) return;
  recovery_ = {.Due = next};
  IsDue(next);
}

// Nobody waits for these either. After a failure, of which the user is not told, the next attempt waits a whole
// interval.
void TBackgroundWork::WriteBackups() {
  const TList<TDoc*>& docs = DocDispatcher().Docs;
  if (backup_.Written.valid()) {
    if (backup_.Written.wait_for(std::chrono::seconds(0)) == std::future_status::timeout)
      return ComeBackIn(RepaintPoll);
    if (!backup_.Written.get() && docs.Contains(backup_.Doc)) backup_.Doc->BackupStep = TDoc::NoStep;
  }
  for (TDoc* doc : docs) {
    // Empty ones would push out one that holds notes.
    if (!HasChangesToBackUp(*doc) || (doc->StateFlags[sfClipNotesDoc] && GetClipNotesBank().IsEmpty())) continue;
    ComeBackIn(BackupPoll);
    if (!IsBackupDue(*doc) || !UserPausedFor(PauseForBackups)) continue;
    ComeBackIn(RepaintPoll);
    try {
      const TGivesWay way;
      backup_ = {doc, BeginPeriodicBackup(*doc)};
      return;
    } catch (const EStopped&) {
      return;
    } catch (const std::exception&) {
      doc->LastBackupTime = ::Now();
    }
  }
}

void TBackgroundWork::UseLongPause() {
  if (pauseUsedAfter_ == lastInput_ || !UserPausedFor(LongPause)) return;
  pauseUsedAfter_ = lastInput_;
  FontManager->FreeFonts(DocDispatcher().Docs.IsEmpty() ? 0 : KeptFonts);
  ReturnFreedMemory();
  SaveSettings();  // a sudden end takes nothing with it, and the documents that were open come back beside the
                   // recovered
}

bool TBackgroundWork::KeepForNextStart(TDoc& doc) {
  bool written = false;
  for (int attempt = 0; attempt < 2 && !written; attempt++) {
    if (attempt > 0) MoveRecoveryCopy(doc);
    try {
      doc.StateFlags.set(sfChangedSinceRecovery);
      doc.WriteRecoveryCopy();
      written = true;
    } catch (const std::exception&) {
    }
  }
  doc.RecoveryFile.reset();  // from now on nobody deletes it
  doc.RecoveryFileName.clear();
  return written;
}
