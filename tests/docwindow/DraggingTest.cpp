// Text, tables and shapes under the mouse.
#include "tests/docwindow/Window.h"
#include "tests/helpers/Answers.h"

namespace {

// Drives the document window with simulated mouse drags and checks where text, table borders,
// tables and shapes end up. Each test builds a document, opens it, takes window coordinates from
// the current layout, drags, then reads the model or the new layout. The helpers convert page
// positions to window pixels, so their rectangles go stale once the view scrolls or the layout
// changes. Paragraph indices address cells, and each table row takes one index more than it has
// cells.
class DraggingTest : public DocFormTest {
 protected:
  // Cells store cumulative right edges, not widths: {2000, 2000, 400} becomes edges at 2000, 4000
  // and 4400.
  static TRowFormat Widths(std::vector<int32_t> widths) {
    TRowFormat row;
    for (int32_t edge = 0; const int32_t width : widths) row.Cells.push_back({.RightEdge = edge += width});
    return row;
  }
  // Shifts a document rectangle by the current view position of the document's origin, so the
  // result is only good for the present scroll position.
  RECT InWindow(RECT rect) {
    const POINT origin = Form->DocToViewPixels({0, 0});
    OffsetRect(&rect, origin.x, origin.y);
    return rect;
  }
  // Finds the cell through the first line of paragraph `par`, which must therefore be laid out
  // already.
  RECT Cell(int par) { return InWindow(GetBoxRect(*Doc.Pars[par]->Lines[0]->Box->GetCellBox())); }
  // The shape's own rectangle is relative to its page, so the page's corner is added before the
  // view offset. The shape must have been placed on a page.
  RECT Place(const TShape& shape) {
    RECT rect = shape.GetPixelRect();
    OffsetRect(&rect, shape.PlacedPage->PixelRect.left, shape.PlacedPage->PixelRect.top);
    return InWindow(rect);
  }
  // Expects the table to include paragraph 1, which is why the tests that use it put exactly one
  // paragraph before the table.
  const TTableRow& Row(size_t index) { return *Doc.GetTable(1).Rows[index].Row; }
  std::vector<int32_t> WidthsOf(size_t index) {
    std::vector<int32_t> widths;
    for (int i = 0; i < Row(index).CellCount(); i++) widths.push_back(Row(index).CellRight(i) - Row(index).CellLeft(i));
    return widths;
  }
  // `x` and `y` are a distance from `from`, not a destination. The key stays down for the whole
  // drag and 0 means none; Run comes last so that callers measure the settled result.
  void Drag(POINT from, int x, int y, int key = 0) {
    if (key) User.KeyDown(key);
    User.Drag(Form->GetHandle(), from, {from.x + x, from.y + y});
    if (key) User.KeyUp(key);
    Run();
  }
};

TEST_F(DraggingTest, ANoteIsNotDroppedIntoANote) {
  TDocBuilder(Doc).Text(u"Une ligne").Note(u"première").Par().Text(u"Une autre").Note(u"seconde note").Par();
  Doc.Sections[0]->PageSetup.Height = 7000;
  Open();
  // The selected paragraph carries a note of its own, and the drop point lies inside the text of
  // the second note.
  Doc.Select(Doc.GetParRange(0));
  const TAnswers answers({});
  User.Drag(Form->GetHandle(), PointOf(0, 3), PointOf(Doc.GetStoryEnd(stFootnotes), 9));
  Run();
  EXPECT_EQ(answers.Asked,
            std::vector<std::string>{
                "Désolé, mais cette action n'est pas possible dans des notes de bas de page ou de fin."});
  // A refused drop must leave no undo step, not merely unchanged text.
  EXPECT_FALSE(Doc.CanUndo());
}

TEST_F(DraggingTest, APictureIsSizedByItsHandlesInACellThatItFills) {
  TDocBuilder b(Doc);
  TShape* shape = b.Shape(1500, 1500);
  b.Row({u"", u"b"}).Par();
  Open();
  const SIZE before = shape->GetSize();
  const RECT cell = Cell(0);
  const int32_t size = Doc.TwipsToPixelsX(1500), left = PointOf(0, 0).x;
  // Tries the top right and bottom right corners. As the picture fills the cell, both handles lie
  // next to the cell's borders, and the drag must resize the picture rather than the table.
  for (const int32_t y : {cell.top + 1, cell.bottom - 2}) {
    User.Click(Form->GetHandle(), {left + size / 2, (cell.top + cell.bottom) / 2});
    Run();
    ASSERT_EQ(Doc.Selection, TCompoundFragment(MakeCharFragment(0, 0)));
    Drag({left + size, y}, -20, y == cell.top + 1 ? 20 : -20);
    EXPECT_LT(shape->GetSize().cx, before.cx) << y;
    EXPECT_LT(shape->GetSize().cy, before.cy) << y;
    // Restores the size so that `before` also holds for the second corner.
    Doc.Undo();
    Run();
  }
}

TEST_F(DraggingTest, TextReleasedOutsideTheWindowStays) {
  TDocBuilder(Doc).Pars(5, u"Une ligne");
  Open();
  Doc.Select(MakeParFragment(0, 0, 4));
  // The release point is 10 pixels below the client area.
  User.Drag(Form->GetHandle(), PointOf(0, 2), {300, Form->GetClientHeight() + 10});
  Run();
  EXPECT_FALSE(Doc.CanUndo());
}

TEST_F(DraggingTest, ACentredTableLandsWhereItWasLetGo) {
  TRowFormat row = Widths({2000, 2000});
  row.Alignment = 1;
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b"}, row).Par(u"après");
  Open();
  const auto move = [&](int x) {
    const TTableBox& table = *Doc.Pars[1]->Lines[0]->Box->GetTableBox();
    const RECT box = InWindow(GetBoxRect(table));
    // The pointer passes over the table's text first, then grabs the handle 3 pixels inside its
    // corner. The box is read afresh on each call because the previous move shifted it.
    User.MoveTo(Form->GetHandle(), PointOf(1, 1));
    Drag({box.left + table.MoveHandle.left + 3, box.top + table.MoveHandle.top + 3}, x, 0);
  };
  const RECT before = Cell(1);
  move(40);
  EXPECT_NEAR(Cell(1).left, before.left + 40, 3);
  move(400);
  // A move that would go too far stops with the last cell's right edge exactly at the text width.
  EXPECT_EQ(Row(0).CellRight(1), Doc.Sections[0]->PageSetup.TextWidth());
}

TEST_F(DraggingTest, TheViewStaysOnATableWhoseBorderIsDragged) {
  TDocBuilder(Doc).Pars(200, u"Une ligne").Row({u"a", u"b"}).Row({u"c", u"d"}).Par();
  Open();
  Doc.PaginateAll();
  // Leaves the table 200 pixels below the top of the view, so a jump in either direction would
  // show up in ScrollY.
  Doc.ScrollToY(Doc.GetLineOrigin(*Doc.Pars[200]->Lines[0]).y - 200);
  const int32_t before = Doc.ScrollY;
  const RECT cell = Cell(200);
  Drag({cell.right, cell.top + 8}, 60, 0);
  EXPECT_NEAR(Cell(200).right, cell.right + 60, 6);
  EXPECT_EQ(Doc.ScrollY, before);
  EXPECT_EQ(Doc.Caret, (TDocPos{201, 1}));  // so that the next key leads nowhere else
}

TEST_F(DraggingTest, TheBottomOfAMergedCellBelongsToItsLastRow) {
  TRowFormat first = Widths({2000, 2000});
  first.Cells[0].VMerged = true;
  // Copied before VMergeFirst is set: the first row starts the merge, and the rows using `other`
  // only continue it.
  const TRowFormat other = first;
  first.Cells[0].VMergeFirst = true;
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b"}, first).Row({u"", u"c"}, other).Row({u"", u"d"}, other).Par(u"après");
  Open();
  const RECT merged = Cell(1), last = Cell(8);
  // The merged cell's bottom is the bottom of the third row, so that row grows by 20 pixels while
  // the first keeps its automatic height of 0.
  Drag({merged.left + 30, merged.bottom}, 0, 20);
  EXPECT_EQ(Row(0).Height, 0);
  EXPECT_EQ(Cell(8).top, last.top);
  EXPECT_NEAR(Cell(8).bottom, last.bottom + 20, 3);

  // The rows that the merge joins go with a selected cell's border.
  Doc.Select(Doc.GetCellRange(5));
  Drag({merged.right, Cell(5).top + 8}, 38, 0);
  // 38 pixels at 15 twips each are 570 twips, which takes the edge from 2000 to 2570 in all three
  // rows.
  for (const size_t row : {0u, 1u, 2u}) EXPECT_NEAR(Row(row).CellRight(0), 2570, 40);

  Doc.SetCaretAt(8, 0, 0, cfClearSelection);
  // Left from the start of "d" goes to the cell that begins the merge, paragraph 1, and not to the
  // empty continuation cell, paragraph 7.
  Key(VK_LEFT);
  EXPECT_EQ(Doc.Caret, (TDocPos{1, 0}));
}

TEST_F(DraggingTest, WithCtrlTheColumnsShareTheChange) {
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b", u"c", u"d"}, Widths({2000, 2000, 2000, 400})).Par(u"après");
  Open();
  Drag({Cell(2).right, Cell(2).top + 8}, 300, 0, VK_CONTROL);
  // The columns on either side scale in proportion and the total stays 6400. The left pair grows
  // from 4000 to 5320 and the right pair shrinks from 2400 to 1080, where the last column reaches
  // 180 and stops the drag.
  EXPECT_EQ(WidthsOf(0), (std::vector{2660, 2660, 900, 180}));
  Doc.Undo();
  Drag({Cell(2).right, Cell(2).top + 8}, 300, 0);
  // Without a key only the two neighbours trade width: 1820 twips pass from the third column to
  // the second until the third is down to 180.
  EXPECT_EQ(WidthsOf(0), (std::vector{2000, 3820, 180, 400}));
  Doc.Undo();
  Drag({Cell(2).right, Cell(2).top + 8}, 200, 0, VK_SHIFT);
  // With Shift the second column gains the full 200 pixels, 3000 twips, and the third keeps its
  // width.
  EXPECT_NEAR(WidthsOf(0)[1], 5000, 40);
  EXPECT_EQ(WidthsOf(0)[2], 2000);
}

TEST_F(DraggingTest, CtrlIsAPlainDragWhereRowsEndUnevenly) {
  TDocBuilder(Doc)
      .Par(u"avant")
      .Row({u"a", u"b", u"c"}, Widths({2000, 2000, 2000}))
      .Row({u"d", u"e", u"f"}, Widths({2000, 2000, 3000}))
      .Par(u"après");
  Open();
  Drag({Cell(2).right, Cell(2).top + 8}, 40, 0, VK_CONTROL);
  // Sharing would have widened the first column too. Instead the second takes all 40 pixels, 600
  // twips, in both rows.
  EXPECT_EQ(WidthsOf(0)[0], 2000);
  EXPECT_NEAR(WidthsOf(1)[1], 2600, 40);
}

TEST_F(DraggingTest, AShapeSnapsToTheMarginsAndIsAnchoredInACell) {
  TDocBuilder b(Doc);
  TShape* shape = b.FloatingShape(900, 600, wkNone, {3000, 300, 3900, 900});
  TRowFormat row = Widths({3000, 4000});
  row.Height = 2500;
  b.Pars(8, u"du texte").Row({u"a", u"b"}, row).Par(u"après");
  Open();
  const RECT start = Place(*shape), page = InWindow(Doc.GetPageRect(0));
  const TPageSetup& setup = Doc.Sections[0]->PageSetup;
  // Aims 3 pixels right of the left margin and 3 above the top one; the exact equality below holds
  // only if the shape snaps.
  Drag({start.left + 20, start.top + 20}, page.left + setup.Left / 15 + 3 - start.left,
       page.top + setup.Top / 15 - 3 - start.top);
  EXPECT_EQ(shape->Rect.left, setup.Left);
  EXPECT_EQ(shape->Rect.top, setup.Top);

  const RECT now = Place(*shape), cell = Cell(9);
  // The shape is 900 twips, or 60 pixels, wide, so a left side 30 pixels before the cell's right
  // border makes it straddle that border.
  Drag({now.left + 20, now.top + 20}, cell.right - 30 - now.left, cell.top + 50 - now.top);
  EXPECT_EQ(shape->AnchorPar->GetIndex(), 9);
  EXPECT_NEAR(Place(*shape).left, cell.right - 30, 4);  // across the border
  EXPECT_NEAR(Place(*shape).top, cell.top + 50, 4);
  const RECT inCell = Place(*shape);
  Doc.SetCaretAt(9, 1);
  Type(u"c");
  // Typing in the anchor's cell must not shift the shape.
  EXPECT_EQ(Place(*shape), inCell);
  Doc.UndoAll();
  EXPECT_EQ(Place(*shape), start);
}

TEST_F(DraggingTest, AnArrowStaysOnThePictureBelowIt) {
  TDocBuilder b(Doc);
  b.Par(u"Le menu");
  TShape* picture = b.FloatingShape(4000, 3000, wkSquare, {5000, 0, 9000, 3000});
  b.Par(u"Ouvrez le menu.");
  TShape* arrow = b.FloatingShape(600, 300, wkNone, {0, 3000, 600, 3300});
  b.Pars(12, u"Choisissez.");
  Open();
  const RECT start = Place(*arrow), below = Place(*picture);
  Drag({start.left + 10, start.top + 10}, below.left + 80 - start.left, below.top + 120 - start.top);
  EXPECT_NEAR(Place(*arrow).top, below.top + 120, 4);
  EXPECT_EQ(Doc.Caret.Par, picture->AnchorPar->GetIndex());
  const int32_t distance = arrow->Rect.top - picture->Rect.top;
  // Paragraph 1 is split first, since new paragraphs above it would change its index.
  for (const int par : {1, 0}) {  // beside the picture, and above both
    Doc.SetCaretAt(par, 3);
    for (int i = 0; i < 3; i++) Key(VK_RETURN);
    EXPECT_EQ(arrow->Rect.top - picture->Rect.top, distance);
  }
  // Proves that the picture really moved down, without which the constant distance would mean
  // little.
  EXPECT_GT(Place(*picture).top, below.top);
}

TEST_F(DraggingTest, AnArrowOverASelectedPictureOrAmongAllThatIsSelectedIsStillClicked) {
  TDocBuilder b(Doc);
  b.Text(u"a").Shape(4000, 3000);
  b.Par();
  TShape* arrow = b.FloatingShape(600, 300, wkNone, {1000, 1000, 1600, 1300});
  b.Par(u"Suite");
  Open();
  // Selects just the inline picture, the character after "a"; the arrow lies over it.
  Doc.Select(MakeParFragment(0, 1, 2));
  const RECT place = Place(*arrow);
  User.Click(Form->GetHandle(), {place.left + 10, place.top + 8});
  Run();
  EXPECT_TRUE(Doc.SelectedShapes.Contains(arrow));
  Doc.Select(Doc.GetMainTextRange());
  User.Click(Form->GetHandle(), {place.left + 10, place.top + 8});
  Run();
  EXPECT_TRUE(Doc.SelectedShapes.Contains(arrow));
  EXPECT_FALSE(Doc.HasSelection());
}

// Its anchor stood at the top of that page only because of the picture.
TEST_F(DraggingTest, AShapeStaysOnThePageOfTheDropAlsoInLaterLayouts) {
  TDocBuilder b(Doc);
  b.Pars(48, u"une ligne");
  std::u16string text;
  for (int i = 0; i < 100; i++) text += u"des mots ";
  TShape* shape = b.FloatingShape(2500, 1500, wkTopBottom, {3000, 300, 5500, 1800});
  b.Par(text, {{ppWidowControl, 1}}).Pars(3, text);
  Open();
  Doc.PaginateAll();
  // The rest only means something if the shape starts on the second page.
  ASSERT_EQ(shape->PlacedPage->PageIndex, 1);
  Doc.ScrollTo(0, Doc.GetPageRect(1).top);
  const RECT start = Place(*shape);
  Drag({start.left + 20, start.top + 20}, 0, 150);
  const RECT dropped = Place(*shape);
  EXPECT_NEAR(dropped.top, start.top + 150, 2);
  EXPECT_EQ(shape->PlacedPage->PageIndex, 1);
  Doc.ResetLayout();
  Doc.PaginateAll();
  // A layout rebuilt from nothing must give the same place as the one made right after the drop.
  EXPECT_EQ(Place(*shape), dropped);
  Key('Z', KeyModifiers::Ctrl);
  EXPECT_EQ(Place(*shape), start);
}

TEST_F(DraggingTest, APictureInTheTextStopsAtFivePercent) {
  TDocBuilder b(Doc);
  TShape* picture = b.Shape(3000, 3000);
  b.Par();
  Open();
  Doc.Select(MakeCharFragment(0, 0));
  const RECT rect = InWindow(Form->HitTest(PointOf(0, 0).x + 50, PointOf(0, 0).y).ObjectRect);
  // The picture is 200 pixels wide, so 230 pixels inward passes the opposite corner; the scale
  // must stop at 5 rather than reach zero or turn negative.
  Drag({rect.right, rect.bottom}, -230, -230);
  EXPECT_EQ(picture->Props.ScaleX, 5);
  EXPECT_EQ(picture->Props.ScaleY, 5);
}

}  // namespace
