// Shows a text with links, colours and small signs (HyperText.h), scrolls it, and tells what the mouse does with the
// links.
#pragma once

#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/viewers/HyperText.h"

class THyperBox : public TCustomControl {
  PUBLISHED(THyperBox)

 public:
  explicit THyperBox(TComponent* owner = nullptr);

  // A new text (SetTextW, SetCaption), size or font is laid out at once; the options below count from then on.
  void FormatText();
  TColor TextColor = WindowTextColor, VisitedColor = SystemColor(COLOR_GRAYTEXT);
  TColor LinkColor = SystemColor(COLOR_HOTLIGHT), HotLinkColor = SystemColor(COLOR_HOTLIGHT);
  bool UnderlineLinks = true;  // links have their colour, and a line under the mouse
  bool Framed = true;
  bool Wraps = true;  // otherwise lines are as long as they are, and scrolling is the owner's
  int TextMargin, TopMargin, LineSpacing;

  const std::vector<THyperBoxLine>& GetLines() const { return text_.Lines; }
  int GetMaxLineWidth() const { return text_.MaxLineWidth; }
  int GetLineHeight() const { return lineHeight_; }
  int GetVisibleLines();  // whole ones
  int GetTopLine() const { return ScrollBar->GetPosition(); }
  void SetTopLine(int line) { ScrollBar->SetPosition(line); }
  void SetOffsetX(int pixels);         // of the text, to the left
  int LineAtPoint(POINT point) const;  // -1 for none
  const THyperBoxHLink* LinkAtPoint(POINT point) const { return LinkOf(LinkIndexAt(point)); }
  const THyperBoxHLink* GetHotLink() const { return LinkOf(hot_); }
  TScrollBarEx* const ScrollBar;

  // A handler may give the box another text.
  std::function<void(THyperBoxHLink link, POINT point, bool doubleClick)> OnLinkClick;
  TNotifyEvent OnHotChange;
  std::function<int(int id)> OnLinkCursor;  // without it, the hand
  std::function<void(const THyperBoxHLink& link, TColor& color)> OnLinkColor;
  std::function<void(THintInfo& hint, int id, int id2)> OnLinkHint;  // the text is the link's own at first
  // With OnLinkDrag a pressed link can be dragged: it is clicked as it starts to move, and the box scrolls while the
  // mouse is above or below it.
  std::function<void(int& cursor)> OnLinkDrag;
  TNotifyEvent OnDragEnd;

  TWheelKind GetWheelKind() const override { return ScrollBar->GetLastPosition() ? wkScrolls : wkNone; }
  void ScrollByWheel(int direction, int lines, bool page) override { ScrollBar->ScrollByWheel(direction, lines, page); }

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Paint() override;
  void KeyDown(WORD& key, TShiftState shift) override;  // arrows lead from link to link, Enter follows one
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;
  void MouseMove(TShiftState shift, int x, int y) override;
  void MouseUp(TMouseButton button, TShiftState shift, int x, int y) override;
  void Dispatch(TWndMessage& message) override;

 private:
  const THyperBoxHLink* LinkOf(int index) const;
  int LinkIndexAt(POINT point) const;
  bool IsUsable(int link) const { return LinkOf(link) && !LinkOf(link)->Inert; }
  void SetHot(int link);
  void ClickLink(int link, POINT point, bool doubleClick);
  void DragLink(POINT point);
  void EndPress();
  void ScrollTowardsMouse();
  bool FillHint(THintInfo& hint);
  void DrawLine(const THyperBoxLine& line, const RECT& row);
  void DrawSignIn(const THyperPiece& piece, RECT box, COLORREF color, bool lit);
  TColor ColorOf(const THyperPiece& piece, bool lit);

  THyperText text_;
  int lineHeight_ = 1, offsetX_ = 0;
  int hot_ = -1, pressed_ = -1;  // links
  POINT pressPoint_;
  bool dragging_ = false;
};
