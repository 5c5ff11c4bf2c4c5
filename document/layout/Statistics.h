// Counts what a document holds.
#pragma once

#include <cstdint>

class TDocLayout;
class TDocView;
class TPage;
class TCompoundFragment;
struct TFragment;

struct TDocStats {
  int32_t Pages = 0, Words = 0, Sentences = 0, CharsNoSpaces = 0, CharsWithSpaces = 0, Paragraphs = 0, Lines = 0,
          Footnotes = 0, Endnotes = 0, Pictures = 0, Tables = 0;
};

enum TStatsDepth : uint8_t {
  sdQuick,  // words, characters and pictures: nothing is laid out, so it can run while the user types
  sdFull,
};

TDocStats ComputeStatistics(TDocLayout& doc, const TCompoundFragment& ranges, TStatsDepth depth = sdFull,
                            bool showProgress = false);
// Counts the selection, or else the text with its notes; it says how far it is (view/StatisticsReport.cpp).
TDocStats ComputeStatistics(TDocView& doc);
TDocStats CountMainText(TDocLayout& doc);
// Counts any piece of the text, as sdQuick does: a long one can be counted bit by bit.
TDocStats CountRange(TDocLayout& doc, const TFragment& range);

bool HoldsEnvelope(const TPage& page);
// Of the pages made so far, all but the envelopes at the end, which are printed by themselves.
int CountTextPages(TDocLayout& doc);

// What a writing target counts: 0 characters without spaces, 1 with them, 2 words.
inline int32_t CountInUnit(const TDocStats& stats, int unit) {
  return unit == 0 ? stats.CharsNoSpaces : unit == 1 ? stats.CharsWithSpaces : stats.Words;
}
