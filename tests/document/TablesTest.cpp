/*
 * Checks how tables are recognised in the flat list of paragraphs, how vertically merged cells
 * find each other, how rows are fitted to a width, and how borders are stored and compared. Cells
 * are paragraphs marked as in a table, and a row takes one further paragraph for its end, so the
 * indexes below count those row ends too. Fitting works on row objects alone, without a document,
 * and changes their edges in place.
 */
#include <gtest/gtest.h>

#include "tests/helpers/DocBuilder.h"

namespace {

// Sets nothing but the right edge of each cell, so a cell begins where the one before it ends.
TRowFormat RowWithEdges(std::initializer_list<int32_t> edges) {
  TRowFormat row;
  for (const int32_t edge : edges) {
    row.Cells.emplace_back();
    row.Cells.back().RightEdge = edge;
  }
  return row;
}

}  // namespace

TEST(Tables, RowsCellsAndTheirNeighbours) {
  TDocModel doc;
  TDocBuilder b(doc);
  // The paragraphs are 0 avant, 1 a, 2 b, 3 row end, 4 c1, 5 c2, 6 d, 7 row end, 8 après, 9 e, 10
  // row end. The cell of c1 holds two paragraphs, and the one between the rows' tables keeps the
  // two tables apart.
  b.Par(u"avant").Row({u"a", u"b"});
  b.Par(u"c1", {{ppInTable, 1}}).Row({u"c2", u"d"}).Par(u"après").Row({u"e"});
  EXPECT_EQ(doc.GetTableRange(4), MakeFragment(1, 0, 7, 1));
  EXPECT_EQ(doc.GetTableRange(9).Start.Par, 9);
  EXPECT_EQ(doc.GetRowRange(5), MakeFragment(4, 0, 7, 1));
  EXPECT_EQ(doc.GetCellRange(4), MakeFragment(4, 0, 5, 3));
  EXPECT_TRUE(doc.InSameCell(4, 5));
  EXPECT_EQ(doc.GetCellIndex(6), 1);
  EXPECT_EQ(doc.GetCellIndex(7), 2);  // the row's end
  EXPECT_TRUE(doc.IsRowEnd(7));
  EXPECT_EQ(doc.GetTableRows(1).Count(), 2);
  EXPECT_EQ(doc.GetCellRangeByIndex(4, 1).Start.Par, 6);
  // Outside a table the paragraph itself, with its mark, counts as the cell.
  EXPECT_EQ(doc.GetCellRange(0), MakeParFragment(0, 0, 6));
  int32_t left, right;
  EXPECT_FALSE(doc.GetCellExtent(7, left, right));

  doc.TakePars(0, 1);
  EXPECT_EQ(doc.GetCellRange(3), MakeFragment(3, 0, 4, 3));
}

TEST(Tables, VerticalMerges) {
  TDocModel doc;
  TDocBuilder b(doc);
  // The last row is copied before the merge flags are set, so it does not begin a merge of its
  // own. The middle row's second cell ends at 1001 and still continues the one that ends at 1000.
  TRowFormat first = RowWithEdges({1000, 2000}), middle = RowWithEdges({500, 1001, 2000}), last = first;
  first.Cells[0].VMerged = first.Cells[0].VMergeFirst = true;
  middle.Cells[1].VMerged = last.Cells[0].VMerged = true;
  b.Row({u"origine", u"b"}, first).Row({u"c", u"", u"d"}, middle).Row({u"", u"e"}, last);
  EXPECT_FALSE(doc.IsVMergeContinuation(0));
  EXPECT_TRUE(doc.IsVMergeContinuation(4));
  EXPECT_TRUE(doc.IsParHidden(7));
  EXPECT_EQ(doc.GetVMergeOriginPar(7), 0);
  EXPECT_EQ(doc.GetVMergeOriginPar(8), 8);
  // One cell index per row below the origin: the second cell of the middle row, the first of the
  // last.
  EXPECT_EQ(doc.GetVMergeContinuationCells(0), (TList<int32_t>{1, 0}));
}

TEST(Tables, MergedCellsMeetWhenTheirRowsAreFitted) {
  TDocModel doc;
  TRowFormat upper = RowWithEdges({1000, 2000}), lower = RowWithEdges({500, 1000});
  upper.PreferredWidth = lower.PreferredWidth = 5000;
  upper.Cells[1].VMerged = upper.Cells[1].VMergeFirst = lower.Cells[1].VMerged = true;
  TDocBuilder(doc).Row({u"a", u"origine"}, upper).Row({u"b", u""}, lower);
  const TList<TTableRow*> rows = doc.GetTableRows(0);
  rows[0]->TargetWidth = 2000;
  rows[1]->TargetWidth = 1000;  // it was away while the others got more room
  // The lower row has to double from 1000 to 2000; its second cell then runs from 1000 to 2000,
  // right under the origin.
  doc.FitTable(0, 2000);
  EXPECT_EQ(doc.GetVMergeOriginPar(4), 1);
}

TEST(Tables, ATableWithoutItsEndsIsStillFound) {
  TDocModel doc;
  TDocBuilder b(doc);
  b.Par(u"a", {{ppInTable, 1}})
      .Row({u"b"})
      .Text(u"c")
      .Tag(tkCellEnd)
      .Close({{ppInTable, 1}})
      .Par(u"d", {{ppInTable, 1}});
  // Where no row end follows, the row runs to the last paragraph that is still in the table.
  EXPECT_EQ(doc.GetRowRange(3), MakeFragment(3, 0, 4, 2));
  EXPECT_EQ(doc.GetTableRow(4), nullptr);
  EXPECT_EQ(doc.GetCellRange(1), MakeFragment(0, 0, 1, 2));
}

TEST(Tables, ColumnEdgesThatNearlyCoincideAreOne) {
  TDocModel doc;
  TTableRow a(RowWithEdges({1000, 5000})), b(RowWithEdges({1002, 5000})), c(RowWithEdges({1002, 5000}));
  // Among edges this close the more frequent wins, here 1002; when they are equally frequent, as
  // below, 1000 does.
  EXPECT_EQ(doc.GetColumnEdges({&a, &b, &c}, true), (TList<int32_t>{0, 1002, 5000}));
  EXPECT_EQ(doc.GetColumnEdges({&a, &b}, true), (TList<int32_t>{0, 1000, 5000}));
  EXPECT_EQ(doc.GetColumnEdges({&a, &b}, false), (TList<int32_t>{0, 1000, 1002, 5000}));
}

TEST(Tables, RowsFitTheWidth) {
  TTableRow row(RowWithEdges({Unset, Unset, Unset}));
  row.LeftEdge = 100;
  // Cells without widths share 9000 equally, counted from the left edge at 100: 3100, 6100, 9100.
  FitTableRowsToWidth({&row}, 9000);
  EXPECT_EQ(row.CellRight(0), 3100);
  EXPECT_EQ(row.CellRight(2), 9100);
  // A preferred width of 5000 is the full width, so 2500 gives 4500, and the row ends at 4600.
  row.PreferredWidth = 2500;
  FitTableRowsToWidth({&row}, 9000);
  EXPECT_EQ(row.CellRight(2), 4600);
  TTableRow empty(RowWithEdges({0}));  // without any extent
  empty.PreferredWidth = 5000;
  FitTableRowsToWidth({&empty}, 9000);
  EXPECT_EQ(empty.CellRight(0), 0);
}

TEST(Tables, ThatBecomeOneKeepTheirWidths) {
  TTableRow upper(RowWithEdges({4000, 8000})), lower(RowWithEdges({5000, 10000}));
  upper.PreferredWidth = lower.PreferredWidth = 5000;
  lower.LeftEdge = -500;
  FitTableRowsToWidth({&upper}, 8000);
  // The upper row is fitted a second time and must not change. The lower one is 10500 wide from
  // its own left edge and shrinks to 8000.
  FitTableRowsToWidth({&upper, &lower}, 8000);
  EXPECT_EQ(upper.CellRight(1), 8000);
  EXPECT_EQ(lower.CellRight(1) - lower.LeftEdge, 8000);
}

TEST(Borders, SetsAreSharedAndWeighed) {
  TBorderSet set;
  set[sideTop] = {15, bsSingle, AutoColor, 700};
  const int32_t index = InternBorderSet(set);
  EXPECT_GT(index, 0);
  EXPECT_EQ(GetBorderSet(index)[sideTop].Space, MaxBorderSpace);
  // A distance on a side without a border makes no new set, so the index stays the same.
  set[sideBetween].Space = 5;
  EXPECT_EQ(InternBorderSet(set), index);
  EXPECT_EQ(InternBorderSet(TBorderSet()), 0);
  EXPECT_EQ(&GetBorderSet(99999), &GetBorderSet(0));

  const TBorder none, thin{10, bsSingle}, thick{30, bsSingle}, dotted{30, bsDotted}, twice{30, bsDouble};
  // Listed from lightest to heaviest; at equal width dotted gives way to single, and single to
  // double.
  const TBorder order[] = {none, thin, dotted, thick, twice};
  for (int a = 0; a < 5; a++) {
    for (int b = 0; b < 5; b++) {
      EXPECT_EQ(CompareBorderWeight(order[a], order[b]), a < b ? -1 : a > b) << a << " " << b;
    }
  }
}
