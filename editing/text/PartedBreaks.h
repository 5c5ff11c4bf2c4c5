// Nobody sees where a page or column break stands: alone in its paragraph, in front of the text, or behind it. While
// paragraphs move or go, those beside them stand alone; then each goes back to the text that is beside it by now.
#pragma once

#include <cstdint>

#include "document/model/Positions.h"

class TDocEditing;

// On such a paragraph, until then: where the break stood. They join the flags of TParFlag.
enum TPartedFlag : uint32_t { pfBreakBeforeText = 0x40, pfBreakBehindText = 0x80, pfPartedBreak = 0xC0 };

class TPartedBreaks {
 public:
  explicit TPartedBreaks(TDocEditing& doc) : doc_(doc) {}
  // Those between a paragraph and the text in front of it. Says where the paragraph is then. More are given in order,
  // by the numbers that they had in the beginning.
  int PartBefore(int par);
  void MarkBehindText(int par) { Mark(par, pfBreakBehindText); }  // it stands alone, and goes back there
  void Join();  // the caret and the selection that the action leaves stay with their text

 private:
  void Mark(int par, TPartedFlag flag);
  bool Join(int par, TPartedFlag flag);

  TDocEditing& doc_;
  int added_ = 0;  // paragraphs
};

// Lines that go elsewhere from the end of a page are text: the break behind them stays in front of what follows. Those
// that begin a page take it along.
TFragment WithoutPageEnd(const TDocEditing& doc, TFragment range);
