// The document bar: a button for each open document, along an edge of the main window or among its toolbars. There,
// the buttons that have no room go to a second bar below.
//
// DocBar.cpp places and paints it, DocBarMouse.cpp says what the mouse and drags do, DocBarCommands.cpp has its options
// and the commands for the documents that are selected on it.
#pragma once

#include <memory>
#include <optional>

#include "shell/docbar/DocBarLayout.h"
#include "ui/framework/core/CustomControl.h"

class DropTarget;
class TDoc;

class TDocBar : public TCustomControl {
 public:
  explicit TDocBar(TWinControl* form, TDocBar* mainBar = nullptr);
  ~TDocBar() override;

  void Refresh();  // with each update of the interface, after the toolbars
  static bool IsWanted();
  static bool IsAmongToolbars();
  const TDocBarLayout& GetLayout() const { return layout_; }
  TDocBar* GetExtraBar() const { return isExtra_ ? nullptr : partner_; }

  static constexpr int DragActivateTimer = 13;  // brings the document to the front over whose button a drag rests
  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void CreateWnd() override;
  void DestroyWindowHandle() override;
  void Paint() override;
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  TPopupMenu* GetPopupMenu() override;
  void Dispatch(TWndMessage& message) override;

 private:
  class TDragWatcher;
  struct TButtonState {
    std::u16string FileName;
    bool Active, Modified, Selected, ClipNotes;
    bool operator==(const TButtonState&) const = default;
  };
  struct TPart {
    enum { None, Button, Close, Back, Forward, More, Edge } Kind = None;
    int Index = -1;  // of the document
    bool operator==(const TPart&) const = default;
  };
  struct TInsertPoint {
    TDocBar* Bar;
    int Index;
    RECT Mark;
  };
  struct TDragResult {
    std::optional<TInsertPoint> Move;
    bool Closes = false;
  };

  void Dock();
  void PlaceAmongToolbars();
  void TakeDocuments();
  void Arrange(bool showActive);
  bool RunsDown() const;
  bool HasTurnedButtons() const;
  RECT GetButtonRect(int index) const { return layout_.Buttons[static_cast<size_t>(index - layout_.First)]; }
  RECT GetCloseRect(int index) const;
  void PaintButton(int index);
  void PaintCaption(const RECT& rect, const std::u16string& text, COLORREF color);
  void PaintEdges();

  TPart PartAt(POINT point) const;
  TDoc* DocOf(const TPart& part) const;
  void SetHot(const TPart& part);
  void ClickOn(const TPart& part, TShiftState shift);
  void Scroll(int direction);
  void SizeTo(POINT point);
  std::optional<TInsertPoint> FindInsertPoint(POINT point);
  bool IsFarOutside(POINT point);
  bool WouldMove(const TInsertPoint& place) const;
  TDragResult TrackButton(POINT point);
  void DragButton(POINT point);
  void DropButton(POINT point);
  void ShowMark(const std::optional<TInsertPoint>& place);
  void EndPress();

  const bool isExtra_;
  TDocBar* partner_;
  std::vector<TButtonState> buttons_;  // of all documents
  uint32_t options_ = 0;               // that they were arranged for
  TDocBarLayout layout_;
  TPart hot_, pressed_;
  POINT pressPoint_;
  bool dragging_ = false;
  RECT mark_{};  // where a dragged button would go
  std::unique_ptr<DropTarget> dropTarget_;
  int32_t dragOverDoc_ = -1;  // its serial number
};

void AddDocBarCommands();
