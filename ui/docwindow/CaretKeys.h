// Where the navigation keys lead the caret. The window asks with a key; this remembers the column between the lines
// that Up and Down pass, and the caret's place on the screen while pages are turned.
#pragma once

#include <optional>

#include "document/view/DocView.h"
#include "ui/framework/core/Control.h"

class TDocForm;

class TCaretKeys {
 public:
  explicit TCaretKeys(TDocForm& form) : form_(form) {}

  // Arrows, Home, End, PgUp and PgDn, with Shift to select and Ctrl for larger steps. False for any other key.
  bool Handle(int key, TShiftState shift);
  void ForgetColumn();

 private:
  enum TDirection { Back = -1, Ahead = 1 };
  void FindStart(int key);
  TDocPos ByCharacter(TDirection direction) const;
  TDocPos ByWord(TDirection direction) const;
  TDocPos ByParagraph(TDirection direction) const;
  TDocPos ByLine(TDirection direction) const;
  TDocPos LineStart() const;
  TDocPos LineEnd() const;
  void GoToRangeEnd(TDirection direction);
  void TurnPage(TDirection direction);
  void TurnWholePage(TDirection direction);
  bool TurnToHeader(TDirection direction);
  void EnterHeaderAt(POINT point);
  bool TakesRowsOf(const TTable& table) const;
  bool ExtendCells(int key);
  bool LeaveOtherTable(int key);
  void Apply(const TDocPos& pos, int key);

  void RememberColumn();
  int32_t ColumnIn(const TLine& line) const;
  TDocPos PosOnRow(const TPar& par, int line) const;
  TDocPos EnterPar(int par, TDirection direction) const;
  int NextPar(int par, TDirection direction) const;  // that is visible; -1 at the end of the range
  int CellAcrossRows(int par, TDirection direction) const;
  int CellInRow(const TTable& table, int row) const;

  TDocForm& form_;
  TFragment range_;                // of the text that the caret can't leave
  TDocPos from_;                   // where the movement starts
  bool extends_ = false;           // the selection, instead of moving
  TDocPos left_;                   // where the last key left the caret
  std::optional<int32_t> column_;  // pixels from the left edge of the text column
  POINT pagePoint_{-1, -1};        // of the caret in the window, while pages are turned
};
