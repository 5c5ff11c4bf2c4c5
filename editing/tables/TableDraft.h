// A table taken apart, so that its grid can be changed like any list of lists. The document sees nothing of it until
// Write, which mends the merges and replaces only the stretch of paragraphs that differs. A row is taken apart when it
// is first asked for: a change to a few rows of a long table looks at no others.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "document/model/Fragments.h"
#include "editing/tables/TableEditing.h"

class TDocEditing;
class TParList;

class TTableDraft {
 public:
  // A paragraph of the document, or an empty one that looks like its start or its end, or is in no list besides.
  struct TParRef {
    enum TKind { Itself, LikeStart, LikeEnd, Unlisted };
    int Par;
    TKind Kind = Itself;
  };
  struct TText {
    std::vector<TParRef> Pars;  // at least one
    bool Marked = false;        // for WriteAndGo

    TText Blank() const { return {{{Pars.front().Par, TParRef::LikeStart}}}; }
    TText BlankLikeEnd() const { return {{{Pars.back().Par, TParRef::LikeEnd}}}; }
  };
  struct TRow : TRowFormat {
    std::vector<TText> Texts;     // one for each cell
    TTableRow* Record = nullptr;  // null for a new row
    int EndPar = 0;               // its end, or the one that it looks like

    TTableCell& Cell(int index) { return Cells[static_cast<size_t>(index)]; }
    TText& Text(int index) { return Texts[static_cast<size_t>(index)]; }
    int32_t CellWidth(int index) const { return CellRight(index) - CellLeft(index); }
    int FindBoundary(int32_t x) const;  // 0 the left edge, k + 1 behind cell k; -1 when there is none
    void MoveEdges(int from, int32_t by);
    void MakeRoom(int32_t x, int32_t width);  // the cell that lies across the place grows, or the row moves
    // The cells behind make room, or close up.
    void InsertCell(int index, TTableCell cell, TText text, int32_t width);
    void RemoveCell(int index);
    TRow Blank() const;  // a new one like it, with empty cells
    void ClearMerges();
  };

  TTableDraft(TDocEditing& doc, int par);  // without rows when the paragraph is in no whole table

  int RowCount() const { return static_cast<int>(rows_.size() + below_.size()); }
  TRow& Row(int row);
  const TRowFormat& Format(int row) const;  // without taking the row apart
  std::vector<TRow*> AllRows();
  TTableCell& Cell(TCellRef at) { return Row(at.Row).Cell(at.Index); }
  TText& Text(TCellRef at) { return Row(at.Row).Text(at.Index); }
  // An empty row that is to go above or below the one that it looks like. Where that one is the first or the last, the
  // table's frame moves on to the outer of the two, and a line as between the other rows comes between them. Of several
  // rows, the first that is made is the outermost.
  TRow MakeRowBeside(int like, int before);
  void AddRows(int like, int before, size_t count);         // such ones, outside of merged cells
  void InsertRows(std::vector<std::pair<int, TRow>> rows);  // each with the row before which it goes, the last first
  void RemoveRowsWithoutCells();
  // Rows are about to go. Merged cells that begin in them and reach beyond begin below instead, with their text.
  void PassMergesOn(int first, int last);
  // Rows have come in between others. Where merged cells lie across the place, the new ones belong to them; but rows
  // with a text of their own there go on to where they cut no merged cell. The answer is the first one's new place.
  // replaced: how many of those below them are about to go.
  int SettleRows(int first, int count, int replaced = 0);
  // New rows right above or below another one stand beside its merged cells, too, where they have no text.
  void JoinMergesOf(int row, int first, int count);
  void JoinMerge(TCellRef beside, int first, int count);  // beside that cell, whatever they have
  // Those from lower on come first. The table's frame and its header rows stay where they are.
  void ExchangeRows(int first, int lower, int last);
  bool IsEmpty(const TText& text) const;    // one paragraph, without text or floating shapes
  bool ShowsMore(const TText& text) const;  // also a number or bullet alone
  bool HaveSameText(TCellRef a, TCellRef b) { return GetText(Text(a)) == GetText(Text(b)); }
  bool HasPictures(int row);
  int FindInColumn(TCellRef at, int row);       // the cell of another row with the same edges; -1 when none
  TCellRef FindOrigin(TCellRef at);             // the cell that it continues, or itself; index -1 when none
  std::vector<TCellRef> GetSpan(TCellRef top);  // the cell, and those that continue it below

  bool Write();        // true when rows had to go that showed nothing
  void WriteAsItIs();  // mends nothing: for one of several steps
  // The caret goes to the first marked cell, and all of them or nothing is selected.
  void WriteAndGo(bool select = false);

 private:
  struct TPlace {
    TTable::TRow Was;           // in the document; without a record for a new row
    std::unique_ptr<TRow> Now;  // null until somebody asks for it
  };
  struct TItem;
  void PartAt(int row);
  bool IsAsItWas(int row) const { return !rows_[static_cast<size_t>(row)].Now; }
  size_t PlaceBelow(int row) const { return rows_.size() + below_.size() - 1 - static_cast<size_t>(row); }
  bool Normalize();
  void MendContinuations(int row);
  std::u16string GetText(const TText& text) const;
  void ExchangeCells(TCellRef a, TCellRef b);  // which keep their places
  bool JoinMerges(int first, int count, int replaced, bool tryOnly);
  std::vector<TItem> ListItems(const TPlace& place);
  std::vector<TItem> ListChanges(int& first, int& last);
  void WriteText();
  bool ExchangeBetween(std::span<const TItem> items, int first, int last);
  TParList MakePars(std::span<const TItem> items, int first, int last);

  TDocEditing& doc_;
  std::vector<TPlace> rows_, below_;  // parted where rows last came in: below from the last row on
  int first_ = 0, last_ = -1;         // the table's paragraphs in the document
  int32_t availableWidth_ = 0, targetWidth_ = 0;
};
