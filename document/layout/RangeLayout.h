// Lays a range of paragraphs into a box: text in line boxes, tables in table boxes. Paragraphs and rows that keep with
// the next ones form a chain, which leaves the box as a whole when what follows it finds no room.
#pragma once

#include <optional>

#include "document/layout/DocLayout.h"

constexpr int LongestChain = 1000;  // paragraphs; no page holds more

// The paragraph behind one that keeps with it, or behind its table row; the paragraph itself when it doesn't keep.
int KeepsWith(TDocLayout& doc, int par, bool keepTable = false);

// Whether what begins in this box can't go anywhere else: at the top of a page, unless balanced columns may still get
// higher.
bool MustStay(TBox& box);

// The only paragraph on its page below columns that are of equal height only because it follows them. Empty, it needs
// no room: on a page of its own there would be nothing.
bool EndsColumns(const TPar& par);

class TRangeLayout {
 public:
  TRangeLayout(TBox& box, TFragment& range) : doc_(*box.Doc), page_(*box.Page), box_(box), range_(range) {}
  uint32_t Run();

 private:
  friend class TTableLayout;
  struct TChain {
    int Checkpoint;
    bool Stays;  // at the top of a page, or where it goes on: it can't go anywhere else
    int First;
    int Next;  // the paragraph behind it, whose beginning it must stand with, as far as the layout has come
    bool WholeTable;
    TDocPos Start;
    uint32_t Flags;              // those of the layout before it
    TTableBox* Table = nullptr;  // where it begins behind the first row
    size_t Rows = 0;             // the rows before it
  };

  bool PlacePar();    // false: the box ends here
  bool PlaceTable();  // TableLayout.cpp
  void SkipCollapsed();
  void CountHiddenNotes(int first, int last);
  void StartChain(int par, bool keepTable = false);
  void ContinueChain();
  bool IsChainTooLong();
  void StartTitles(int par);
  void DropChain();
  bool TakeBackChain();  // false when it has to stay
  void TakeBack(const TChain& chain);

  TDocLayout& doc_;
  TPage& page_;
  TBox& box_;
  TFragment& range_;
  uint32_t flags_ = 0;
  bool shapePlaced_ = false;
  std::optional<TChain> chain_;
  std::optional<TChain> titles_;  // at its end, behind a table: they leave alone when it has to stay
};
