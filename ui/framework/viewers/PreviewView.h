// Where previews are shown: a picture that is made to fit, or something large that scrolls.
#pragma once

#include "foundation/graphics/Bitmap.h"
#include "ui/framework/controls/ScrollBarEx.h"

class TPreviewView : public TCustomControl {
 public:
  explicit TPreviewView(TComponent* owner);

  void ShowNothing();  // "Aucun(e)"
  // The picture stands in the middle, in its proportions; larger than it is only with enlarge.
  void ShowFitted(std::shared_ptr<TGraphic> picture, bool enlarge = false);
  void ShowScrolling(std::shared_ptr<TGraphic> picture, TColor background);
  // paint draws it on Canvas, with its upper left corner at a point.
  void ShowScrolling(SIZE size, TColor background, std::function<void(POINT corner)> paint);
  bool IsEmpty() const { return !picture_ && !paint_; }
  SIZE GetContentSize() const { return size_; }

  TScrollBarEx *const HorzBar, *const VertBar;

  TWheelKind GetWheelKind() const override { return wkScrolls; }
  void ScrollByWheel(int direction, int lines, bool page) override { VertBar->ScrollByWheel(direction, lines, page); }

 protected:
  void Paint() override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Arrange();

  SIZE size_, room_;
  TColor background_ = DefaultColor;
  std::function<void(POINT)> paint_;
  std::shared_ptr<TGraphic> picture_;  // that is fitted
  std::unique_ptr<TBitmap> fitted_;
  bool enlarges_ = false;
};

// Null for what is no picture, no ordinary file, or can't be read.
std::shared_ptr<TGraphic> LoadPreviewPicture(std::u16string_view path);

// The size in its proportions that fits the room; never a larger one, and no side below 2.
SIZE FitSize(SIZE size, SIZE room);
std::unique_ptr<TBitmap> ScaledCopy(TGraphic& picture, SIZE size, TColor background);
