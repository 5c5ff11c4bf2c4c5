// What list boxes and combo boxes have in common: a list of items, one of which is chosen. The items live in the window
// while there is one, and are kept when it goes and comes again.
#pragma once

#include "foundation/containers/Strings.h"
#include "ui/framework/core/CustomControl.h"

class TItemControl;

// The numbers under which a window class understands the same requests.
struct TItemMessages {
  UINT Add, Insert, Delete, Reset, Count, Text, TextLength, Data, SetData, Current, SetCurrent, Height, SetHeight;
};

class TItemStrings : public TStrings {
 public:
  explicit TItemStrings(TItemControl& control) : control_(control) {}
  int Count() const { return GetCount(); }

  int GetCount() const override;
  std::u16string GetW(int index) const override;
  void InsertW(int index, std::u16string_view text) override;
  int AddW(std::u16string_view text) override;
  void PutW(int index, std::u16string_view text) override;
  void Delete(int index) override;
  void Clear() override;
  intptr_t GetObject(int index) const override;
  void PutObject(int index, intptr_t object) override;
  void SetUpdating(bool updating) override;

 private:
  LRESULT Send(UINT message, int index = 0, LPARAM value = 0) const;
  TItemControl& control_;
};

using TDrawListItemEvent = std::function<void(TItemControl* control, int index, const RECT& rect, UINT state)>;
using TMeasureListItemEvent = std::function<void(TItemControl* control, int index, int& height)>;

class TItemControl : public TWinControl {
  PUBLISHED(TItemControl)

 public:
  TItemControl(TComponent* owner, const TItemMessages& messages);

  TItemStrings Items{*this};
  TStrings* GetItems() { return &Items; }
  int GetItemIndex() const;  // -1 when nothing is chosen
  virtual void SetItemIndex(int index);
  std::string GetSelectedText();
  std::u16string GetSelectedTextW();
  intptr_t GetSelectedObject();  // 0 when nothing is chosen
  void SelectObject(intptr_t object);
  bool GetSorted() const { return sorted_; }
  void SetSorted(bool value);
  int GetItemHeight();
  void SetItemHeight(int value);

  TControlCanvas Canvas{this};
  TDrawListItemEvent OnDrawItem;  // for the styles that are drawn by the program
  TMeasureListItemEvent OnMeasureItem;

  void EndLoading() override;
  bool IsEditable() const override { return true; }

 protected:
  virtual void DrawItem(int index, const RECT& rect, UINT state);
  virtual void MeasureItem(int index, int& height) { Fire(OnMeasureItem, this, index, height); }
  virtual bool HasFocusRect() const { return true; }
  void CreateWnd() override;
  void DestroyWnd() override;
  void Dispatch(TWndMessage& message) override;

 private:
  friend class TItemStrings;
  const TItemMessages& messages_;
  TStringList kept_;  // while there is no window
  int keptIndex_ = -1;
  int itemHeight_ = 0;  // 0: as the font wants it
  bool sorted_ = false;
};
