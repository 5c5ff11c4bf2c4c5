// What the program does while the user does nothing: it finishes the pages of the documents and keeps copies for the
// case that the program or the machine dies. Timers run only while there is such work.
#pragma once

class TDoc;
class TMainForm;

class TBackgroundWork {
 public:
  explicit TBackgroundWork(TMainForm& form) : form_(form) {}

  void Idle();  // each time the message queue has run empty
  void TimerExpired(int timer);
  // The document is about to be closed by force. What it holds is kept for the next start; false when that failed.
  static bool KeepForNextStart(TDoc& doc);

 private:
  void WriteRecoveryCopies();
  bool WorkOnDocuments();  // a little; true when more remains
  void SetTimer(int timer, bool on, int milliseconds);

  TMainForm& form_;
  unsigned running_ = 0;  // timers, one bit each
};
