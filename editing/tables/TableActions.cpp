// The changes of tables as steps of the history.
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/tables/TableChanges.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"

namespace {

// Cells that get narrower take their pictures with them.
template <class TChange>
void ChangeCells(TDocEditing& doc, int par, const TChange& change) {
  // The rooms are measured before the change, since afterwards the old widths are gone. The
  // pictures are fitted to their new cells first, and only then do the carried ones go along.
  const TPictureRooms pictures = GetPictureRooms(doc, par);
  const TCarriedPictures carried(doc);
  change();
  FitPictures(doc, pictures);
  carried.GoAlong();
}

}  // namespace

void TDocActions::InsertTable(int rows, int columns, const TTableTemplate* pattern) {
  Run(daInsertTable, [&] { doc_.InsertTable(rows, columns, pattern ? *pattern : TTableTemplate()); });
}

void TDocActions::NextCell() {
  // Moving to a cell that exists is no step of the history. A row is appended only when the caret
  // is in a table and there is no next cell to go to.
  if (!doc_.IsInTable(doc_.Caret.Par) || doc_.NextCell(doc_.Caret.Par)) return;
  Run(daAppendRow, [&] { AppendTableRow(doc_, doc_.Caret.Par); });
}

void TDocActions::InsertRows(bool above) {
  Run(above ? daInsertRowsAbove : daInsertRowsBelow, [&] { ::InsertRows(doc_, above); });
}

void TDocActions::InsertColumns(bool left) {
  Run(left ? daInsertColumnsLeft : daInsertColumnsRight,
      [&] { ChangeCells(doc_, doc_.Caret.Par, [&] { ::InsertColumns(doc_, left); }); });
}

void TDocActions::InsertCells(bool shiftDown) {
  Run(daInsertCells, [&] { ::InsertCells(doc_, shiftDown); });
}

void TDocActions::InsertAtTableMarker(int par, const TTableInsertMarker& marker) {
  Run(daInsertAtTableMarker, [&] { ChangeCells(doc_, par, [&] { ::InsertAtTableMarker(doc_, par, marker); }); });
}

void TDocActions::AlignJoinedTable(int par) {
  Run(daAlignJoinedTable, [&] { ::AlignJoinedTable(doc_, par); });
}

void TDocActions::DeleteCells(TDeleteCells mode) {
  Run(daDeleteCells, [&] { doc_.DeleteCells(mode); });
}

void TDocActions::FormatRows(int par, TRowFormats rows) {
  Run(daFormatRows, [&] {
    ChangeCells(doc_, par, [&] {
      // The table is normalized only when the formats have really changed something.
      if (doc_.FormatTableRows(par, std::move(rows))) doc_.NormalizeTable(par);
    });
  });
}

void TDocActions::FormatRows(int par, TRowFormats rows, POINT from, POINT to) {
  // Turns a point in pixels into twips from the corner of the paragraph's first line, so that it
  // stays meaningful when the view scrolls. The paragraph is located first, because its lines are
  // read right after. Without a box the corner is the point itself, which gives 0, 0.
  const auto fromLine = [&](POINT point) {
    TDocPos start{par, 0};
    doc_.LocatePos(start);
    const TLine& line = *doc_.Pars[par]->Lines[0];
    const POINT corner = line.Box ? line.Box->GetAbsolutePixelPos({0, doc_.TwipsToPixelsY(line.Top)}) : point;
    return POINT{doc_.PixelsToTwips(point.x - corner.x), doc_.PixelsToTwips(point.y - corner.y)};
  };
  // The start is measured before the rows change and the end after it, each from where the line
  // stands at that time.
  from = fromLine(from);
  FormatRows(par, std::move(rows));
  // Without a change, or while recording, the last step of the history isn't the one made here,
  // and must not get the points.
  if (!doc_.StateFlags[sfActionChanged] || doc_.IsRecording()) return;
  TOperation& step = *doc_.UndoSteps.back();
  step.Dragged = {par, from, fromLine(to)};
  step.Flags |= ofScrolled;
}

void TDocActions::EqualizeRows() {
  Run(daEqualizeRows, [&] { ::EqualizeRows(doc_); });
}

void TDocActions::EqualizeColumns() {
  Run(daEqualizeColumns, [&] { ChangeCells(doc_, doc_.Caret.Par, [&] { ::EqualizeColumns(doc_); }); });
}

void TDocActions::MergeCells() {
  Run(daMergeCells, [&] { ::MergeCells(doc_); });
}

void TDocActions::SplitCells(int columns, int rows) {
  Run(daSplitCells, [&] { ChangeCells(doc_, doc_.Caret.Par, [&] { ::SplitCells(doc_, columns, rows); }); });
  // The rows are made equally high in a chained step, and only when the split made several rows,
  // changed something and left cells selected.
  if (rows == 1 || !doc_.StateFlags[sfActionChanged] || !doc_.HasSelection() || !doc_.CanUndo()) return;
  RunChained({}, [&] { EqualizeRows(); });
}

void TDocActions::SplitTable() {
  Run(daSplitTable, [&] { ::SplitTable(doc_); });
}

void TDocActions::TableToText(char16_t separator) {
  Run(daTableToText, [&] {
    const TCarriedPictures carried(doc_);
    ::TableToText(doc_, separator);
    carried.GoAlong();
  });
}

void TDocActions::TextToTable(int columns, char16_t separator, const TTableTemplate* pattern) {
  Run(daTextToTable, [&] {
    const TCarriedPictures carried(doc_);
    doc_.TextToTable(columns, separator, pattern ? *pattern : TTableTemplate());
    std::vector<TShape*> pictures;
    // Only the shapes are wanted here: their rooms are those of the new cells, as the table exists
    // already.
    for (const auto& [shape, width] : GetPictureRooms(doc_, doc_.GetPostActions().Caret.Par)) pictures.push_back(shape);
    ShrinkPictures(doc_, pictures);
    carried.GoAlong();
  });
  doc_.ScrollCaretIntoView(spWithContext);  // the selection may have been made from its end
}
