// A document as a window shows it: painted, scrolled, with a caret and a selection. All of it works on a hidden
// document too, which paints into any device context and has nothing to scroll.
//
// Where things are: Painting.cpp, Tinting.cpp and Spot.cpp paint the window, the painter of PagePainter.h what stands
// on a page; Scrolling.cpp, Caret.cpp, CaretShape.cpp, Selecting.cpp, SelectionQueries.cpp, ViewModes.cpp,
// Preview.cpp, Highlights.cpp.
#pragma once

#include <string>
#include <vector>

#include "document/layout/DocLayout.h"
#include "document/view/DocWindow.h"
#include "document/view/Glimpses.h"

class TBitmap;

enum TScrollPlacement : uint8_t {
  spMinimal,
  spMiddle,
  spTop,
  spSideMargin,   // when it must move sideways, a fifth of the window more
  spWithContext,  // two heights of the target above and below
  spPageUp,
  spPageDown,
  spBottom,
};

// How Select and ClearSelection go about it.
enum TSelectFlag : uint8_t {
  slNoUpdate = 1,   // no interface update
  slReplace = 2,    // replace even when slAdd is given, and repaint nothing
  slAdd = 4,        // to the selection that RememberSelection kept
  slNoRefresh = 8,  // neither formats nor paint
};

enum TCaretFlag : uint8_t {
  cfOnlyIfChanged = 1,
  cfNoLineEndStep = 2,  // it may stay behind a break at a line's end
  cfClearSelection = 4,
  cfNoRefresh = 8,
};

// What the caret or the selection touches; menus and commands ask it.
struct TFieldContext {
  TList<TField*> Hyperlinks, Footnotes, Endnotes, Notes, Tocs, Indexes, DropCaps, Requested;
  TList<int32_t> Headings;  // paragraphs
};

// What the pointer does to the text that it passes over, and typing to what it types; one for the whole program.
enum TTypingToolKind : uint8_t { ttNone, ttFormatPainter, ttHighlighter, ttFontColor };
struct TTypingTool {
  TTypingToolKind Kind = ttNone;
  TCharFormat Format;  // copied by the painter
};
extern TTypingTool TypingTool;

// Where a click would insert a table row or column; the window finds it under the mouse.
struct TTableInsertMarker {
  enum { None, Row, Column } Kind = None;
  RECT Rect{};                    // of its button, in the window
  TTableRow* TableRow = nullptr;  // the row beside it
  int32_t Length = 0;             // of the line, without a row; pixels
  int32_t Edge = 0;               // of the column, twips
};

// For the length of a block the document is laid out in one view mode: to be searched, written or printed.
class TTemporaryViewMode {
 public:
  TTemporaryViewMode(class TDocView& doc, TViewMode mode);
  ~TTemporaryViewMode();
  TTemporaryViewMode(const TTemporaryViewMode&) = delete;
  TTemporaryViewMode& operator=(const TTemporaryViewMode&) = delete;

 private:
  TDocView& doc_;
  const TViewMode mode_;
  const POINT origin_;
};

class TDocView : public TDocLayout {
 public:
  TDocView();
  ~TDocView() override;
  TDocWindow* Window = nullptr;  // null for a hidden document
  bool HasWindow() const override { return Window != nullptr; }

  // --- Painting
  // Paints the window: a region of it (client coordinates), or the whole text view. Without a context it gets one.
  void Paint(HDC dc = nullptr, HRGN region = nullptr);
  // Paints a page, as it will be printed, with its top left corner at a point of any device. Works without a window.
  void PaintPage(int page, HDC dc, int x, int y);
  void Repaint();
  void RepaintFragment(const TFragment& range) { RepaintFragment(TCompoundFragment(range)); }
  void RepaintFragment(const TCompoundFragment& fragments);
  void RepaintSelectionChange(const TFragment& oldBounds);
  void ScheduleRepaint(int milliseconds);  // at idle time, after so long
  void ViewChanged() override { ScheduleRepaint(0); }
  int64_t RepaintDeadline = 0;
  POINT GetLineOrigin(const TLine& line) const;     // on the surface: where its box's text begins, at its top
  POINT GetTextViewOrigin() const;                  // where the surface's origin lies in the window
  int32_t GetBaseline(const TLine& line) const;     // pixels below the line's top
  RECT GetCollapseButton(const TLine& line) const;  // of a heading, on the surface
  // What the window found under the mouse
  TTableBox* CurrentTableBox = nullptr;
  TTableInsertMarker TableInsertMarker;
  const TPar* HotHeading = nullptr;
  int DraggedAnchorPar = -1;              // where the anchor of the selected shapes is being carried
  std::vector<POINT> DraggedWrapPolygon;  // shown in the place of the outline that is edited
  bool HidesBodyText = false;             // while a header is edited
  bool ShowsGridlines = false;            // whatever the options say: a sample of a table
  virtual void LeaveHeaderFooter() {}

  // --- Zoom and view mode (ViewModes.cpp)
  void SetZoom(int percent) { ApplyZoom(percent, nullptr); }
  void ApplyZoom(int percent, const POINT* keepPoint);  // in the text view: what it shows stays there
  void SetViewMode(TViewMode mode);
  void SetPrintPreview(bool on);
  TViewMode GetOwnViewMode() const { return PrintPreview ? beforePreview_.ViewMode : ViewMode; }
  int32_t GetOwnZoom() const { return PrintPreview ? beforePreview_.Zoom : Zoom; }  // never that of the preview
  TZoomMode GetOwnZoomMode() const { return PrintPreview ? beforePreview_.ZoomMode : ZoomMode; }
  bool IsSpotMode() const { return SpotMode && !PrintPreview; }
  bool CentresSpot() const;
  void InvalidateSpot();
  TFragment SpotRange;  // what is lit: the caret's line or paragraph

  // --- Scrolling
  void ScrollTo(int32_t x, int32_t y);
  void ScrollToY(int32_t y) { ScrollTo(ScrollX, y); }
  bool ClampScrollPos(POINT& origin) const;                                 // true when it had to change
  POINT GetScrollPosForRect(const RECT& rect, TScrollPlacement placement);  // does not scroll
  void ScrollCaretIntoView(TScrollPlacement placement = spMinimal);
  void ScrollSelectionIntoView();
  // The first of the ranges of which the window shows a piece, -1 for none. With `beside`, the window may be scrolled
  // sideways away from it.
  int FindVisibleRange(const TCompoundFragment& ranges, bool beside = false);
  bool IsRangeVisible(const TCompoundFragment& ranges) { return FindVisibleRange(ranges) >= 0; }
  bool IsSelectionVisible();
  bool IsSelectionOffScreen();
  bool IsUserDragging() const { return Window && Window->IsUserDragging(); }
  bool IsUserDraggingText() const { return Window && Window->IsUserDraggingText(); }

  // --- Caret and selection. Questions about them stand in SelectionQueries.h and SelectedSections.h.
  TDocPos Caret;
  int CaretMoves = 0;  // how often the user put it somewhere, also where it stood
  TCompoundFragment Selection;
  bool HasSelection() const { return !Selection.IsCaretOnly(); }
  bool HasSingleSelection() const { return HasSelection() && Selection.Count() == 1; }
  bool IsPosSelected(const TDocPos& pos) const { return Selection.ContainsPos(pos); }
  TDocPos GetSelStartPos() const;
  // Common to the selection, or of the caret: what rulers and toolbars show. Where these are, or what the text
  // there has become, need not be told: it is looked up anew.
  TCharFormat GetCaretCharFormat();
  TParFormat GetCaretParFormat() const;
  TField* FindFieldAtCaret(int type);
  const TFieldContext& GetSelectionContext(int requestedType = Any);

  // --- Moving the caret. Flags are TCaretFlag.
  TDocPos Anchor;                  // the fixed end of a selection that is being extended
  int32_t CaretX = 0, CaretY = 0;  // its picture on the surface
  SIZE CaretSize;
  POINT CaretHotSpot;
  TCharFormat CaretFormat;                              // that it is drawn for
  void SetCaretPos(const TDocPos& pos, int flags = 0);  // a position that LocatePos has found
  void SetCaretAt(int par, int32_t offset, int32_t lineHint = INT32_MAX, int flags = 0);
  enum TMoveMode { mmExtend, mmMove, mmKeepSelection };
  void MoveCaret(const TDocPos& pos, TMoveMode mode, int key = 0);
  void GoToSelectionStart();
  void UpdateCaretPixelPos();
  static constexpr SIZE CaretRoom{14, 2};  // what is kept in sight round it, pixels
  RECT GetCaretRect() const;               // with that room
  bool IsCaretVisible() const;
  void PlaceSystemCaret();
  void InvertCaret(HDC dc) const;  // draws it by hand, where it stands in the window
  void PrepareCaret();             // draws its picture for the format in force
  void CreateSystemCaret();        // with that picture
  int64_t CaretHighlightTime = 0;  // since when it is shown large, after a jump; 0 when it isn't
  bool PrevPos(TDocPos& pos) const;
  // Typing over several ranges leaves a caret in each, until anything else moves the caret or changes the text,
  // or its beginning is undone.
  std::vector<TDocPos> OvertypePlaces;
  void DeactivateOvertypeMulSelection();

  // --- Selecting. Flags are TSelectFlag.
  TList<TShape*> SelectedShapes;     // as objects
  TList<TShape*> ShapesInSelection;  // anchored in wholly selected paragraphs
  TShape* WrapEditingShape = nullptr;
  void Select(int par1, int32_t offset1, int par2, int32_t offset2, int flags = 0);
  void Select(const TFragment& range, int flags = 0) {
    Select(range.Start.Par, range.Start.Offset, range.End.Par, range.End.Offset, flags);
  }
  void SelectRanges(TCompoundFragment ranges);  // sorted ones; the caret goes to the first, and some come into view
  void ClearSelection(int flags = 0);
  void SelectStory();
  void InvertSelection();
  void SelectionChanged();  // after every change of Selection
  void RememberSelection();
  void UpdateAnchor();
  void AdjustSelectionToTables();
  void NormalizeSelection(TCompoundFragment& fragments);
  bool SameSelection(TCompoundFragment a, TCompoundFragment b);
  void OrderRange(TFragment& range, bool tableAware);
  void SplitAtCells(TCompoundFragment& fragments);
  void ComplementFragments(TCompoundFragment& fragments, const TFragment& range);
  void ExtendOverCollapsedRanges(TCompoundFragment& fragments);
  void ExtendOverFollowingCollapsed(TCompoundFragment& fragments);
  void DropWrapEditingShape();

  // --- A side panel previews a place (Preview.cpp). Commands, edits, keys and clicks cancel that.
  TPreview Preview;
  // Call it at every move of the mouse: it shows half a second after the ranges were first asked for.
  void StartPreview(TCompoundFragment ranges, bool withMarks = false);
  void PreviewStep();                 // by the idle work
  void CancelPreview();               // caret, selection and view are as before the first of the previews
  void AcceptPreview(bool collapse);  // what shows stays; collapse: only the caret, at its start
  bool IsPreviewShown() const;        // also while the next one is requested

  // --- Lightly dotted, behind the selection (Highlights.cpp). An edit takes both away.
  TOccurrenceCount OccurrenceCount;  // done by the idle work (proofing/Occurrences.h)
  TCompoundFragment Occurrences;     // without the selected one
  void StartOccurrenceCount();       // when the user has selected something; nothing unless that is a few whole words
  void FinishOccurrenceCount();
  void ClearOccurrences();
  bool HasOccurrences() const;  // there are others, and they show
  void SelectOccurrences();
  TCompoundFragment FindHits;                      // of the search panel
  void ShowFindHighlight(TCompoundFragment hits);  // sorted
  void ClearFindHighlight() { ShowFindHighlight({}); }
  bool IsFindHighlightActive() const { return !PrintPreview && !FindHits.IsCaretOnly(); }
  // Where a run of searches began: they say so when they have come round to it. Keys and clicks reset it.
  std::optional<TDocPos> FindStart;
  void ResetFindStart() { FindStart.reset(); }
  void SetFindStartAtCaret() { FindStart = FindStart.value_or(GetSelStartPos()); }

 protected:
  SIZE GetWindowSize() const override;
  void PagesArranged() override;
  void LayoutViewArea() override {
    if (Window) Window->UpdateSize();
  }
  void BoxGone(TBox* box) override;

 private:
  friend class TPagePainter;
  void PaintPages(const RECT& clip);
  void PaintOvertypePlaces();
  HRGN GetTextRegion(const TCompoundFragment& fragments);  // where it shows, in the window
  TFragment ComputeSpotRange();
  bool SpotMoved();
  bool GetSpotBand(RECT& band);
  bool CentreSpot(const RECT& band);
  void RefreshCaret();

  bool IsShapeVisible(const TShape& shape);
  RECT GetSurfaceRect(const TShape& shape);
  RECT GetSurfaceRect(TDocPos pos);  // of the line at that place, without a width
  int GetOverlayHeight() const;
  std::vector<TFragment> GetCellBlock(int startPar, int endPar);  // the rectangle of cells between two paragraphs
  TCompoundFragment savedSelection_;                              // to which further ranges are added
  friend void SetCaretCharFormat(TDocView& doc, const TCharFormat& format);
  struct TCaretPlace {
    TDocPos Caret;
    TCompoundFragment Selection;
    bool OfNumbers;  // the selection stands for these
    int32_t TextChanges;
    bool operator==(const TCaretPlace&) const = default;
  };
  TCaretPlace GetCaretPlace() const;
  std::optional<std::pair<TCaretPlace, TCharFormat>> caretCharFormat_;  // and for which place it holds
  mutable std::optional<std::pair<TCaretPlace, TParFormat>> selectedParFormat_;
  TFieldContext fieldContext_;
  int32_t caretRise_ = 0;  // its top above the baseline, pixels
  std::unique_ptr<TBitmap> caretPicture_;
  struct {
    TViewMode ViewMode;
    int32_t Zoom;
    TZoomMode ZoomMode;
    POINT Origin;
  } beforePreview_{};
};
