// What the wizard shows in the main window: a frame round what it talks about, and documents of its own, in one of
// which a sentence is typed. It never writes in any other.
#pragma once

#include <vector>

#include "foundation/managers/Formats.h"

class TDoc;
class TWinControl;

class TDemonstration {
 public:
  TDemonstration() = default;
  ~TDemonstration() { EndBlink(); }
  TDemonstration(const TDemonstration&) = delete;

  // Frames these, or takes the frames away if there are some. EndBlink must come before any of them goes.
  void Blink(const std::vector<TWinControl*>& controls);
  void EndBlink();

  void MakeDocuments(bool atLeastOne);          // until ten are open
  void ApplyDemoFont(const TCharFormat& font);  // to what is typed, and will be
  void TypeNextCharacter();                     // after the last, the first again
  void EraseText();

  void End();  // closes the documents unasked

 private:
  TDoc* TypingDocument() const;

  std::vector<TWinControl*> framed_;
  std::vector<TDoc*> docs_;
  int nextNumber_ = 0;  // of untitled documents, before these
  TCharFormat font_;
  size_t typed_ = 0;
};
