// The tree of boxes that a page consists of: header and footer, one area per section, its columns, in each column the
// texts of the stories, and in these line boxes and tables with their cells. Bounds are relative to the parent.
//
//   TPage > bfSectionArea > bfPageContainer (column) > bfStoryBox > bfLineBox (holds lines)
//                                                                 > TTableBox > TCellBox > bfLineBox
//   TPage > bfStoryBox of the headers and footers (first and last child)
//
// A parent owns its children. Lines belong to their paragraphs; a line stands in at most one box, and a box that goes
// lets go of its lines. While a page is being laid out, what a failed attempt changed is taken back from a journal.
#pragma once

#include <algorithm>
#include <array>
#include <climits>
#include <cstdint>
#include <memory>
#include <vector>

#include "document/model/Fragments.h"
#include "document/model/Positions.h"
#include "foundation/containers/List.h"
#include "foundation/containers/OwningList.h"
#include "foundation/containers/Pooled.h"
#include "platform/Types.h"

class TDocLayout;
class TField;
class TLine;
class TPage;
class TPar;
class TSection;
class TShape;
class TTableBox;
class TCellBox;
class TTableRow;
struct TTableCell;

enum TBoxFlag : uint32_t {
  bfSectionArea = 0x1,       // the columns of one section on a page
  bfPageContainer = 0x2,     // a column
  bfStoryBox = 0x4,          // the text of one story in a column; every cell; headers and footers
  bfLineBox = 0x8,           // holds lines
  bfTable = 0x10,            // a TTableBox
  bfCell = 0x20,             // a TCellBox
  bfCellFirstPart = 0x40,    // the cell's text begins in this box
  bfCellDone = 0x80,         // and ends in it
  bfFirstRow = 0x100,        // a cell of the first row of its table box
  bfRowEnd = 0x200,          // holds the row-end mark, right of the last cell
  bfMergedRest = 0x400,      // holds the hidden paragraphs of a merged cell's continuation; never drawn
  bfTableStart = 0x800,      // the table begins in this table box
  bfTableEnd = 0x1000,       // and ends in it
  bfRepeatsHeader = 0x8000,  // page: a table continues here under its repeated header rows
  bfDropCap = 0x10000,       // holds a drop cap, round which the text flows
};

// What became of a range that was to be placed in a box. One of the first three is always set.
enum TLayoutFlag : uint32_t {
  lrUnchanged = 0x1,    // nothing could be placed
  lrDone = 0x4,         // all of it stands
  lrMore = 0x8,         // a part remains
  lrShapePlaced = 0x2,  // a floating shape found its place: lay out again, so that the text flows round it
  lrPageBreak = 0x10,   // the page ends here
  lrColumnBreak = 0x20,
  lrSectionBreak = 0x40,
  lrBreaks = lrPageBreak | lrColumnBreak | lrSectionBreak,
};

enum TBoxKind : uint8_t { bkBox, bkCell, bkTable, bkPage };

// Sets of stories: one bit per TStory.
using TStorySet = uint32_t;
constexpr TStorySet StorySet(uint8_t story) { return 1u << story; }
constexpr uint8_t NoStory = 255;

class TBox : public TOwningList<TBox>, public TPooled {
 public:
  explicit TBox(TBox* parent, TBoxKind kind = bkBox);
  virtual ~TBox();
  TBox(const TBox&) = delete;
  TBox& operator=(const TBox&) = delete;

  TDocLayout* Doc;
  TBox* Parent;
  TPage* Page;
  uint32_t Flags = 0;
  const TBoxKind Kind;
  uint8_t Story = NoStory;
  int32_t ColumnIndex = -1;  // a column's number where there are several

  TPointers<TLine> Lines;

  RECT Bounds;     // twips
  RECT Margins;    // inner ones, twips
  RECT PixelRect;  // Bounds at the current zoom, kept inside the parent
  RECT PixelMargins;
  int32_t MaxHeight = INT_MAX;
  int32_t UsedHeight = 0;   // line box: where the next line will stand
  int32_t TextBottom = 0;   // section area: where the lines between columns end, 0 for none
  int32_t ExtraBottom = 0;  // column: room granted below its last line

  bool Has(uint32_t flags) const { return (Flags & flags) != 0; }
  int32_t Width() const { return Bounds.right - Bounds.left; }
  int32_t Height() const { return Bounds.bottom - Bounds.top; }
  int32_t InnerHeight() const { return Height() - Margins.top - Margins.bottom; }
  template <class TKind>
  TKind* AddChild(std::unique_ptr<TKind> child) {
    return static_cast<TKind*>(InsertChild(Count(), std::move(child)));
  }
  TBox* InsertChild(int index, std::unique_ptr<TBox> child);
  void DeleteChildren(int from = 0);

  // --- Where am I? Each starts at the box itself and looks outwards.
  TBox* GetPageContainer();  // the column; null in headers and footers
  TBox* GetTextContainer();  // the column, or the header or footer
  TCellBox* GetCellBox();    // null outside tables
  TTableBox* GetTableBox();
  bool IsDescendantOf(const TBox* box) const;
  bool InCellFirstPart() const;
  bool IsAtPageTop();                // no text in it, nor above it on its page
  TBox* GetStoryBox(uint8_t story);  // of its column; made when missing

  // --- What stands in me? With stories given, only their lines count.
  bool HasNoLines() const;
  TLine* FirstLine(TStorySet stories = 0) const;
  TLine* LastLine(TStorySet stories = 0) const;
  void CollectLines(TStorySet stories, TList<TLine*>& lines) const;
  int CountLines(TStorySet stories) const;
  int GetLineOrdinal(const TLine* line) const;
  int FirstLineOfPar(int par) const;  // its smallest index in the paragraph; INT_MAX when none is here
  bool LinesInParRange(TStorySet stories, const TFragment& range) const;
  TSection* GetFirstLineSection() const;

  // --- Geometry
  POINT GetTwipsOrigin(POINT point, const TBox* ancestor) const;  // of a point in me, seen from an ancestor
  POINT GetPixelOrigin(POINT point, const TBox* ancestor) const;
  POINT GetAbsolutePixelPos(POINT point) const { return GetPixelOrigin(point, nullptr); }
  POINT GetPagePixelPos(POINT point) const;
  int32_t GetTextWidth(int par) const;  // what a line of this paragraph may take
  void StackChildren();                 // one below the other, from the top margin
  void StackStoryBoxes();               // the main text (or header) only
  void CentreChildren();
  void BottomChildren(bool moveShapes);
  void UpdatePixelRects();
  // The deepest box under a pixel point of this one, or else the nearest; normally only boxes with lines count.
  TBox* HitTest(int x, int y, TStorySet stories, bool anyBox = false);

  // --- Layout (Pagination.cpp, RangeLayout.cpp)
  // Places as much of the range as fits and moves its start behind it. Returns TLayoutFlag bits.
  uint32_t LayoutRange(TFragment& range);
  uint32_t LayoutLines(TFragment& range);  // one paragraph, into a line box
  // A child asks to grow. What it got is in granted; false when that is not all and nothing forces it.
  bool RequestHeight(TBox* child, int32_t height, bool force, int32_t& granted);
  // While a page is laid out its boxes are changed through these, or after a Touch, so that it can be taken back.
  void Touch();
  void SetBounds(const RECT& bounds);
  void SetBottom(int32_t bottom) { SetBounds({Bounds.left, Bounds.top, Bounds.right, bottom}); }
  void MoveBy(int32_t x, int32_t y);
  int32_t NextTop() const { return IsEmpty() ? Margins.top : Last()->Bounds.bottom; }  // where another child will begin
  void ReleaseLines();
  void PlaceLine(TLine* line);  // behind the others; taken out of the box where it stood before

 private:
  friend class TPage;
  int32_t childrenHeight_ = 0;  // running sum, so that growing costs the same beside many siblings
  int32_t savedAt_ = 0;         // the last checkpoint for which the journal has this box
  int32_t bornAt_ = 0;          // the last checkpoint when it was made
};

// The widths of a cell's four borders, by TBorderSide, twips.
struct TCellEdges {
  std::array<int32_t, 4> Own = {};     // as the cell says, 0 for none
  std::array<int32_t, 4> Shared = {};  // the widest along the whole edge, or between the whole rows
};

class TCellBox : public TBox {
 public:
  explicit TCellBox(TBox* parent) : TBox(parent, bkCell) {}

  TTableRow* Row = nullptr;
  int32_t CellIndex = 0;     // in the row; -1 for its end
  TFragment CellRange;       // paragraphs still to lay out from this box on
  int32_t MergeLastRow = 0;  // the last row that a vertical merge spans
  TCellEdges Edges;

  const TTableCell* Cell() const;  // its record in the row; null for the row's end

  bool IsDrawn() const { return !Has(bfMergedRest | bfRowEnd); }
  void GetExtent(int32_t& left, int32_t& right) const;  // as the row says, twips
  void AlignChildren();                                 // by the cell's vertical alignment
};

class TTableBox : public TBox {
 public:
  using TCells = std::vector<TCellBox*, TPooledAllocator<TCellBox*>>;
  explicit TTableBox(TBox* parent) : TBox(parent, bkTable) {}
  ~TTableBox() override;
  int32_t FirstPar = 0;
  RECT CellsRect;  // round its cells, twips
  RECT CellsPixelRect;
  RECT MoveHandle;           // pixels, with bfTableStart
  RECT ResizeHandle;         // pixels, with bfTableEnd
  int32_t HeaderRows = 0;    // leading rows that are repeated on each page
  int32_t HeaderHeight = 0;  // from the top to their bottom
  int32_t HeaderLastPar = 0;
  TTableBox* PreviousPart = nullptr;  // of the same table, in an earlier column or on an earlier page
  TTableBox* NextPart = nullptr;
  struct TRow {
    int Number;    // in the table
    TCells Cells;  // merged ones may begin further up
  };
  std::vector<TRow> Rows;

 private:
  friend class TBox;
  void UpdateHandles();
  int32_t RoomBelowShapes(int32_t height) const;
};

class TPage : public TBox {
 public:
  explicit TPage(TDocLayout* doc);
  ~TPage() override;

  int32_t PageIndex = 0;
  TSection* Section = nullptr;        // whose page setup the page uses
  TSection* HeaderSection = nullptr;  // in which its text begins: the page shows its headers
  TField* HeaderField = nullptr;
  TField* FooterField = nullptr;
  TBox* HeaderBox = nullptr;
  TBox* FooterBox = nullptr;
  int32_t NextFootnote = 0;  // the numbers that the next automatic references take
  int32_t NextEndnote = 0;
  void CountNotesAnew(const TSection& section);  // which begins, if it has numbers of its own
  // Note texts that still wait for a place. Empty when nothing waits.
  std::unique_ptr<TCompoundFragment> Footnotes;
  std::unique_ptr<TCompoundFragment> Endnotes;
  TList<TShape*> Shapes;                         // the floating shapes on this page
  std::unique_ptr<TList<TShape*>> PlacedShapes;  // while a page with floating shapes is laid out: settled by now
  int32_t ArrangedDpi = 0;                       // for which the pixels were worked out
  int32_t TopCut = 0;  // twips cut off above, in the draft views and without white space between pages

  int32_t GetHeaderHeight() const;
  int32_t GetFooterHeight() const;
  void ClearHeaderFooter();                // of the one being edited
  void DropHeaderAndFooter();              // their boxes and their shapes
  void LayoutHeaderFooter(TField* field);  // brings its text here, with this page's number
  TBox* LastSectionArea() const;
  // The mark of floating shapes beside the paragraph that they are anchored in, pixels of the surface. False when the
  // paragraph is not on this page.
  bool GetAnchorMarkRect(const TPar& par, RECT& rect) const;

  // --- Attempts. What was laid out since a checkpoint can be taken back as often as needed, until it is dropped.
  int SaveCheckpoint();
  void RestoreCheckpoint(int checkpoint, bool keepShapes = false);  // those placed meanwhile
  void DropCheckpoint(int checkpoint);

 private:
  friend class TBox;
  friend class TPageBuilder;
  void LayoutArea(TBox& box, TField& field);
  void SettleShapes();
  void Journal(TBox& box);
  struct TSavedBox {  // a box before it was first changed behind a checkpoint
    TBox* Box;
    uint32_t Flags;
    RECT Bounds, Margins;
    int32_t MaxHeight, UsedHeight, ChildrenHeight, SavedAt;
    int LineCount;
  };
  struct TCheckpoint {
    int Serial;
    size_t JournalLength;
    int32_t NextFootnote, NextEndnote;
    std::unique_ptr<TCompoundFragment> Footnotes, Endnotes;
    TList<TShape*> Shapes;
  };
  std::vector<TSavedBox> journal_;
  std::vector<TCheckpoint> checkpoints_;  // the newest last
  // The room that the last attempts needed, for the next ones.
  static std::vector<TSavedBox> spareJournal_;
  static std::vector<TCheckpoint> spareCheckpoints_;
  int lastSerial_ = 0;
  int newestSerial_ = 0;  // of the checkpoints that hold; 0 for none
};

inline void TBox::Touch() {
  if (Page && std::max(savedAt_, bornAt_) < Page->newestSerial_) Page->Journal(*this);
}
