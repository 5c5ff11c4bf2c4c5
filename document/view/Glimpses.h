// What a document shows for a moment, without being changed: the place that the mouse points at in a side panel, and
// where else the selected text stands. TDocView has one of each, and the functions that go with them.
#pragma once

#include <cstdint>
#include <string>

#include "document/model/Fragments.h"
#include "foundation/containers/List.h"
#include "foundation/managers/Formats.h"
#include "platform/Types.h"

class TShape;

struct TPreview {
  static constexpr int StepTime = 500;  // milliseconds until it shows, and between two blinks of its frame
  enum TStep { None, Requested, FirstShown, LastShown = FirstShown + 4 };

  int Step = None;
  int64_t StepDue = 0;  // kept by the idle work; 0 while that hasn't seen the request
  TCompoundFragment Ranges;
  bool WithMarks = false;  // the formatting marks show meanwhile

  // What comes back afterwards
  TDocPos Caret, Anchor;
  TCompoundFragment Selection;
  TList<TShape*> Shapes;
  TCharFormat CaretFormat;  // which may have been chosen for what is typed next
  bool CaretFormatChosen = false;
  POINT Origin{};

  bool IsRunning() const { return Step != None; }  // requested or shown
  bool IsShown() const { return Step >= FirstShown; }
  bool IsFramed() const { return Step == FirstShown + 1 || Step == FirstShown + 3; }
};

struct TOccurrenceCount {
  enum TState { Idle, Counting, Finished };

  TState State = Idle;
  TFragment Counted;        // the selected text
  std::u16string Text;      // the same, with the codes of the find dialog
  int NextPar = 0;          // to look at
  TCompoundFragment Found;  // so far, with the selected one
  int Ticks = 0;            // one for each 300 ms of counting; from the third on the status bar shows that it goes on
  int64_t TickDue = 0;      // kept by the idle work

  int Count() const { return Found.IsCaretOnly() ? 0 : Found.Count(); }
};
