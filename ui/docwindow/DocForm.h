// The window of a document. It turns what the user does into operations of the document, and shows what the document
// asks it to show (TDocWindow). It does not own the document.
//
// Where things are: DocForm.cpp the window itself; ScrollBars.cpp and AutoScroll.cpp what scrolls; Keyboard.cpp the way
// of a key, CaretKeys.cpp where it leads, Typing.cpp what it types; HitTest.cpp what lies under the mouse;
// LeftButton.cpp, Selecting.cpp and OtherButtons.cpp what the mouse does; Pointer.cpp what it shows;
// TextDrag.cpp, ShapeDrag.cpp and TableMouse.cpp what it drags, Dropping.cpp what is dragged in from outside.
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "formats/Document.h"
#include "ui/docwindow/CaretKeys.h"
#include "ui/docwindow/DragMarks.h"
#include "ui/docwindow/HitTest.h"
#include "ui/docwindow/KeySequences.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/docwindow/SplitView.h"
#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/forms/Hints.h"

class DropTarget;
class TRuler;
class TTableDrag;

// What the mouse is doing while a button is held.
enum TMouseWork : uint8_t {
  mwNone,
  mwSelecting,
  mwColumnBlock,  // a rectangle of text
  mwTextDrag,     // the press fell on selected text: it may be dragged away
  mwHand,
  mwWheelScroll,  // the middle button: scrolls by the distance from where it was pressed
  mwShapeMove,
  mwShapeResize,  // also of a picture in the text
  mwAnchorMove,
  mwWrapPoint,  // of the outline round which text flows
  mwTableDrag,
  mwRulerDrag,
  mwDropOver,  // something is dragged in from outside; its source holds the mouse
};

// The middle button scrolls when the mouse is farther than this from where it was pressed; pixels.
constexpr int WheelScrollReach = 16;

// How far a selecting drag goes at a time.
enum TSelectUnit : uint8_t { suCharacter, suSentence, suLine, suParagraph, suWord, suCell, suColumn, suRow };

// The parts of a pane in its window; those that don't show are empty.
struct TPaneLayout {
  RECT HorzRuler{}, VertRuler{}, HorzBar{}, VertBar{};
  uint8_t VertBarParts = 0;
};

class TDocForm : public TForm, public TDocWindow {
  PUBLISHED(TDocForm)

 public:
  // Show() opens it by itself; SetFormStyle(fsMDIChild) inside the main window.
  TDocForm(TComponent* owner, TDoc& doc);
  ~TDocForm() override;

  TDoc& Doc;
  bool IsReady() const;  // else messages leave the document alone
  // The work that can wait: what was scheduled to be painted or shown. True while some of it is not due yet.
  bool DoIdle();
  void ComeToFront();

  // --- Places. View points are client points, document points lie on the document's surface.
  RECT ViewRect{};  // the text, without bars
  POINT ViewToDocPixels(POINT point) const;
  POINT DocToViewPixels(POINT point) const;
  bool IsTextWiderThanView() const;
  void Relayout();     // bars came or went
  void FollowFrame();  // whose room for documents has changed
  TSplitView Split{*this};

  // --- The mouse
  // With stories only their text counts, and beside the pages the nearest one does.
  THitInfo HitTest(int x, int y, TStorySet stories = 0);
  THitInfo HitTestCaret();  // what would lie under the mouse if it were at the caret
  void CancelMouse();       // ends whatever the mouse is doing
  void MoveCaretTo(const TDocPos& pos, bool clearSelection = true);
  void ExtendSelectionTo(const TDocPos& target);
  void SelectListNumbers(const TDocPos& pos, int clicks, bool toggle = false);
  // One step of zoom round a point; the middle of the view without one.
  void ZoomAtPoint(const POINT* point, bool zoomIn, int percent);

  // --- The keyboard
  TCaretKeys CaretKeys{*this};
  void TypeText(std::u16string_view text);
  // Alt+X and Alt with digits: "X", "X" and hexadecimal digits, or decimal ones, see Typing.cpp.
  void ConvertCharCode(std::string_view code);

  // --- TDocWindow
  RECT GetTextViewRect() const override { return ViewRect; }
  HDC GetDrawingDC() override;
  void ReleaseDrawingDC(HDC dc) override;
  void ScrollContents(int dx, int dy) override;
  void PaintOver(HDC dc) override;
  void UpdateNow() override;
  void UpdateScrollBars() override;
  void UpdateRulers() override;
  bool IsSplit() const override { return Split.IsOn(); }
  void SyncSplitPane() override;
  void UpdateSize() override;
  bool HasFocus() const override;
  bool IsActive() const override;
  void DestroyCaret() override;
  void CreateCaret(HBITMAP picture) override;
  void PlaceCaret(int x, int y) override;
  void UpdateCaretVisibility() override;
  void RecreateCaret() override;
  void HideCaretMarks() override;
  bool IsOvertyping() const override { return Overtyping; }
  bool IsUserDragging() const override { return work_ != mwNone; }
  bool IsUserDraggingText() const override { return work_ == mwTextDrag || work_ == mwDropOver; }
  bool IsMouseSelecting() const override { return work_ == mwSelecting || work_ == mwColumnBlock; }
  void SelectionMoved() override;
  int GetOverlayHeight() const override;
  void HeaderEntered() override;
  static bool Overtyping;  // typed characters replace those at the caret, in all documents

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void DestroyWindowHandle() override;
  void Dispatch(TWndMessage& message) override;
  void PaintWindow(HDC dc) override;

 private:
  friend class TCaretKeys;
  friend class TRuler;
  friend class TSplitView;
  class TDropping;

  // --- The window (DocForm.cpp)
  void LayoutViewArea(const RECT& client);
  void ArrangePane(const RECT& area);
  void UpdateWindowIcon();
  bool HasChangesToLose() const;
  void Resized();
  POINT CornerOfFrame() const;
  void PlaceInFrame();
  void AskToClose(bool& canClose);
  void FocusArrived();
  void FocusLeft();
  void Activated(TWndMessage& message);

  // --- Scrolling (ScrollBars.cpp, AutoScroll.cpp)
  enum TTimer : int { tmAutoScroll = 3, tmSpot, tmInactivePane };
  void CreateScrollBars();
  void BarScrolled(TScrollBarEx& bar);
  void ShowPageHint();
  void HidePageHint();
  std::string GetPageHintText(int32_t middle);
  void Wheel(TShiftState shift, int distance, int lines, int direction);
  void WheelSideways(int distance);
  void StartAutoScroll();
  void AutoScroll();
  POINT GetAutoScrollStep();
  RECT GetRestingArea();           // where a drag doesn't scroll
  RECT GetScrollMarkRect() const;  // where the middle button was pressed
  void CentreSpot();

  // --- Keys (Keyboard.cpp, Typing.cpp)
  void KeyArrived(TWndMessage& message);
  void SystemKeyArrived(TWndMessage& message);
  bool HandleKey(int key, TShiftState shift);
  bool HandleShapeKey(int key, TShiftState shift);  // ShapeKeys.cpp
  void SelectNextShape(bool back);
  void KeyPressed(TWndMessage& message);
  void KeyReleased(TWndMessage& message);
  void CharacterArrived(TWndMessage& message);
  void CountCtrlTap(bool tapped);  // false: something else happened
  void Escape();
  void LeaveSideText();
  void ExchangeCharAndCode();
  void RefreshPointer();  // a key changes what a click would do

  // --- The mouse (LeftButton.cpp, Selecting.cpp, OtherButtons.cpp)
  bool BeginPress();
  void LeftDown(const TWndMessage& message);
  void LeftDoubleClick(const TWndMessage& message);
  void LeftUp(const TWndMessage& message);
  void RightDown(const TWndMessage& message);
  void MiddleDown(const TWndMessage& message);
  void MouseMoved(const TWndMessage& message);
  void StartWork(TMouseWork work);
  void StartRulerDrag(TRuler& ruler);
  void ShowDragMarks(TDragMarks marks);
  void ClickInTableZone(const THitInfo& hit, bool triple, bool adds);
  void CtrlClickReleased(const THitInfo& hit);
  bool EnterClickedHeader(const THitInfo& hit);
  void ClickInText(const THitInfo& hit, POINT point, bool triple);
  bool CtrlClick(const THitInfo& hit, bool triple);
  void ClickOnSelection(const THitInfo& hit, bool triple, bool ctrl);
  void ClickInSelectionBar(const THitInfo& hit, bool triple);
  void StartSelecting(TSelectUnit unit, const TDocPos& anchor);
  TFragment GetClickedPar(int par) const;
  void SelectAndDrag(const TFragment& range, TSelectUnit unit, bool add);
  void SetSelection(const TCompoundFragment& ranges);
  void RemoveFromSelection(const TCompoundFragment& ranges);
  TCompoundFragment GetColumnCells(int fromPar, int toPar);
  void SelectColumns(int fromPar, int toPar);
  void SelectObject(const THitInfo& hit);
  void SelectShape(TShape* shape);
  void DragSelection(const THitInfo& hit);
  void DragColumnBlock(const THitInfo& hit);
  TFragment GetLineRange(const TDocPos& pos) const;
  void GoToNote(const TField& mark);
  void StartHand(POINT point);
  void HandScrollTo(POINT point);
  void OpenContextMenu(const THitInfo& hit, POINT screen, const RECT* avoid);
  void OpenContextMenuAtCaret();

  // --- Dragging (TextDrag.cpp, Dropping.cpp, ShapeDrag.cpp, TableMouse.cpp)
  void DragText(POINT point, const THitInfo& hit);
  void ShowDropPlace(const THitInfo& hit, bool betweenWords);
  void DropText(std::optional<TDocPos> target, bool copies);
  void DragTextOutside();
  void AcceptDrops();
  bool ClickOnShape(const THitInfo& hit, bool adds);
  bool ClickOnWrapOutline(const THitInfo& hit, bool removes);
  void HoldShapes(TShape& held);
  void ResizeShapes(TShape& shape, int handle, const THitInfo& hit);
  void DragShapes(POINT point);
  void MoveShapes(POINT point);
  void SizeShapes(POINT point);
  void DropShapes();
  std::optional<TDocPos> FindAnchor(TPage& page, POINT point);
  void DragAnchor(POINT point);
  TPage* FindPageForShapes(POINT point);
  void DropAnchor();
  bool ClickOnTable(const THitInfo& hit);
  void DragTable(POINT point);
  void DropTable();
  void InsertAtMarker(const THitInfo& hit);

  // --- Pointer and hints (Pointer.cpp)
  void ShowPointer(const THitInfo& hit);
  int ChoosePointer(const THitInfo& hit) const;
  void UpdateHover(const THitInfo& hit);
  void ShowHint(THintInfo& info, LRESULT& refused);

  // --- Steps of HitTest
  void HitPage(POINT point, THitInfo& hit);
  void HitNearestPage(POINT point, THitInfo& hit);
  void HitShapes(POINT point, THitInfo& hit);
  void HitWrapPolygon(POINT client, THitInfo& hit);
  void HitBoxes(POINT point, TStorySet stories, THitInfo& hit);
  void HitTable(POINT point, THitInfo& hit);
  void HitText(POINT point, THitInfo& hit, bool atCaret);
  void HitTableMarker(POINT point, THitInfo& hit);
  void HitObjectHandles(POINT point, THitInfo& hit);
  RECT GetObjectRect(const TShape& shape, const TDocPos& pos) const;

  TScrollBarEx* vertBar_;
  TScrollBarEx* horzBar_;
  TRuler* ruler_;
  TRuler* vertRuler_;
  TPaneLayout pane_;
  bool layingOut_ = false;
  bool customizing_ = false;  // at the last layout
  std::u16string iconFor_;    // the file name
  POINT filledTo_;            // where its frame ended when it took all of the room
  HRGN paintRegion_ = nullptr;
  std::optional<std::pair<int32_t, int32_t>> lowered_;  // ScrollY before a lower window moved it, and since
  bool caretExists_ = false, caretShown_ = false;
  int wheelRest_ = 0, zoomRest_ = 0;  // less than a step, from fine wheels and touchpads
  bool spotWaits_ = false;            // for a second click, before it moves the text

  std::unique_ptr<THintWindow> pageHint_;
  int pageHintWidth_ = 0;

  TKeySequences keys_;

  // the mouse
  TMouseWork work_ = mwNone;
  TSelectUnit unit_ = suCharacter;
  POINT pressPoint_;              // on the screen
  bool leftPressPoint_ = false;   // by more than a trembling hand
  bool clearsOnRelease_ = false;  // a click on selected text
  POINT fieldClick_{-1, -1};      // a press on a link
  int64_t doubleClickTime_ = 0;   // for the third click
  POINT doubleClickPoint_;
  TDocPos clickPos_;
  TFragment wordAnchor_;  // the word that began a drag by words
  TDocPos lastWordTarget_{-1, 0};
  int anchorCellPar_ = -1;
  TCompoundFragment keptColumns_;  // the selection to which columns are being added
  int32_t blockAnchorX_ = 0;
  POINT dragPoint_;    // in the window; auto-scroll moves it on
  POINT scrollStart_;  // hand and middle button: where the document was
  int64_t autoScrollStart_ = 0;

  // what is dragged
  TDragMarks dragMarks_;  // that show now
  POINT dragMarksOrigin_;
  TRuler* draggedRuler_ = nullptr;
  std::unique_ptr<TTableDrag> tableDrag_;
  std::unique_ptr<DropTarget> dropTarget_;
  std::optional<TDocPos> dropPos_;
  bool dragAnnounced_ = false;
  struct TDraggedShape {
    TShape* Shape;
    RECT Start, Now;  // twips, on shapePage_
  };
  std::vector<TDraggedShape> draggedShapes_;  // the one that is held comes first
  int shapePage_ = 0;
  std::optional<TDocPos> shapeAnchor_;
  POINT shapeGrab_;  // where it was taken, on the surface
  int dragHandle_ = 0;
  size_t wrapPoint_ = 0;
};

// The window in front; null when there is none.
TDocForm* ActiveDocForm();
