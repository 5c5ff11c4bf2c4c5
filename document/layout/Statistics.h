// Counts what a document or its selection holds.
#pragma once

#include <cstdint>

class TDocLayout;

struct TDocStats {
  int32_t Pages = 0, Words = 0, Sentences = 0, CharsNoSpaces = 0, CharsWithSpaces = 0, Paragraphs = 0, Lines = 0,
          Footnotes = 0, Endnotes = 0, Pictures = 0, Tables = 0;
};

enum TStatsDepth : uint8_t {
  sdQuick,  // words, characters and pictures: nothing is laid out, so it can run while the user types
  sdPages,  // and pages
  sdFull,
};

// Of the selection, or else of the main text with its notes (the header or footer being edited).
TDocStats ComputeStatistics(TDocLayout& doc, TStatsDepth depth = sdFull, bool showProgress = false);
// Of the main text alone.
TDocStats CountMainText(TDocLayout& doc);
