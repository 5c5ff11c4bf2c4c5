// What the program does while the user does nothing: it finishes the pages of the documents, counts their words, checks
// their spelling, and keeps copies for the case that the program or the machine dies.
//
// Every job says when it is next due, and one timer is set for the earliest of them: with nothing to do, none runs.
// A job that fails has its error told once, and rests from then on for that document.
// No job opens a box: the others would wait for its answer. What there is to ask goes to TMainForm::AskLater.
#pragma once

#include <cstdint>
#include <future>
#include <set>

#include "proofing/spelling/LanguageCheck.h"
#include "shell/statusbar/TextCounter.h"

class TDoc;
class TMainForm;

class TBackgroundWork {
 public:
  explicit TBackgroundWork(TMainForm& form);

  // A little of what is due: each time the message queue has run empty, and when the timer expires.
  void Run(bool onlyCopies = false);
  void UserActive() { lastInput_ = Now(); }
  bool IsWaiting() const { return timerDue_ != Never; }

  TTextCounter Counter;
  uint64_t (*Clock)();  // milliseconds

  // The document is about to be closed by force. What it holds is kept for the next start; false when that failed, and
  // only an earlier copy, if any, is left.
  static bool KeepForNextStart(TDoc& doc);

 private:
  static constexpr int64_t Never = INT64_MAX;
  int64_t Now() const { return static_cast<int64_t>(Clock()); }
  bool IsDue(int64_t time);  // else the timer will expire by then
  bool UserPausedFor(int64_t milliseconds) { return IsDue(lastInput_ + milliseconds); }
  void ComeBackIn(int64_t milliseconds) { IsDue(Now() + milliseconds); }
  template <class TStep>
  bool WorkInSlice(TStep step);
  void SetTimer();

  using TJob = void (TBackgroundWork::*)(TDoc& doc);
  void DoAllJobs(bool onlyCopies);
  void Do(TJob job, TDoc& doc);
  void UpdateWindow(TDoc& doc);
  void ShowPreview(TDoc& doc);
  void CountOccurrences(TDoc& doc);
  void FinishPages(TDoc& doc);
  void CountText(TDoc& doc);
  void ServeBoards(TDoc& doc);
  void CheckSpelling(TDoc& doc);
  template <class TStep>
  bool ProofInSlice(TStep step);
  void SaveClipNotes();
  void WriteRecoveryCopies();
  void WriteBackups();
  void UseLongPause();

  TMainForm& form_;
  int64_t lastInput_ = 0;
  int64_t nextDue_ = Never, timerDue_ = Never;
  struct TRecoveryRound {
    int64_t Due = Never;
    std::set<const TDoc*> Tried;  // each has one try, so that a failure keeps no other from its own
    bool Failed = false;
  } recovery_;
  struct {
    TDoc* Doc = nullptr;  // it may be closed by now
    std::future<bool> Written;
  } backup_;
  // With the serial numbers of the documents.
  std::vector<std::pair<TJob, int32_t>> failed_;
  int64_t notesDue_ = 0;         // when text that was cut to the clip notes may be saved
  int32_t boardsEditCount_ = 0;  // of the document, when the boards last worked
  int64_t pauseUsedAfter_ = 0;   // which input
  TLanguageCheck languageCheck_;
  int spellingShown_ = -1;  // the glyph on the status bar
  bool running_ = false;
};
