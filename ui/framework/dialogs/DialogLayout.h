// Arranges the controls of a dialog by their own sizes, so that nothing is clipped whatever the font and the scale:
//
//   InColumn({InGrid(2, {Label("&Lignes :"), rows, Label("&Colonnes :"), columns}), InGroup("Options", InColumn({a,
//   b}))})
//
// The order in the arrangement is the order of the Tab key. Fields that stand nearly in line, from one group to the
// next, are put in line; frames that stand side by side end together.
#pragma once

#include <vector>

#include "ui/framework/core/WinControl.h"

class TPageControl;
class TUpDownEdit;

class TLayout {
 public:
  TLayout(TControl* control) : control_(control) {}
  TLayout(TUpDownEdit* field);  // with its arrows
  TLayout(int columns, std::vector<TLayout> items) : columns_(columns), items_(std::move(items)) {}
  TLayout(TWinControl* group, TLayout inside) : control_(group), items_{std::move(inside)} {}
  TLayout(TPageControl* control, std::vector<TLayout> pages);  // see InPages

  // Takes the room that the others leave, when the window is larger than need be.
  TLayout Growing() &&;
  TLayout Widening() &&;  // the same, in width only

  // Puts the controls into parent, in order, and tells the labels where their letters lead.
  void SetParent(TWinControl* parent);
  SIZE Measure();  // once, before the first Place
  void Place(const RECT& rect);

 private:
  struct TFieldGrid {
    TLayout* Grid;
    int Left;  // within the column that holds it
  };
  void PutInto(TWinControl* parent);
  void CollectFieldGrids(std::vector<TFieldGrid>& grids, int left);
  bool LineUpFields();
  void MeasureCells();
  int GapBefore(size_t column) const;
  bool IsCaption() const;
  bool StartsWithField() const;
  void CollectControls(std::vector<TWinControl*>& list);
  bool IsGroup() const { return control_ && !items_.empty(); }
  bool HasGroup() const;
  bool IsWide() const;
  RECT Insets() const;  // of a group: from its edges to what it holds
  void PlaceControl(RECT rect);

  TControl* control_ = nullptr;
  TControl* arrows_ = nullptr;
  int columns_ = 0;
  std::vector<TLayout> items_;
  bool growsX_ = false, growsY_ = false;
  bool besideFrames_ = false;  // a column whose last frame reaches down as far as its neighbours
  SIZE size_;
  std::vector<int> widths_, heights_, leastWidths_;
};

inline TLayout InRow(std::vector<TLayout> items) {
  const int count = static_cast<int>(items.size());
  return TLayout(count, std::move(items));
}
inline TLayout InColumn(std::vector<TLayout> items) { return TLayout(1, std::move(items)); }
inline TLayout InGrid(int columns, std::vector<TLayout> items) { return TLayout(columns, std::move(items)); }

// One page after the other, all as large as the largest:  InPages(new TPageControl(this), {{"Police", InColumn(...)}})
struct TLayoutPage {
  std::string Title;
  TLayout Inside;
};
TLayout InPages(TPageControl* control, std::vector<TLayoutPage> pages);
