#include "ui/framework/controls/ItemControl.h"

#include "foundation/core/Published.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "platform/Controls.h"
#include "platform/Look.h"

const TClassInfo& TItemControl::Published() {
  static const TClassInfo info =
      Describe<This>("TItemControl", TWinControl::Published(),
                     {SubObject("Items", &This::GetItems), Property("ItemHeight", &This::SetItemHeight),
                      Property("Sorted", &This::SetSorted), Property("OnDrawItem", &This::OnDrawItem),
                      Property("OnMeasureItem", &This::OnMeasureItem)});
  return info;
}

// ---- The items

LRESULT TItemStrings::Send(UINT message, int index, LPARAM value) const {
  return SendMessage(control_.ExistingHandle(), message, static_cast<WPARAM>(index), value);
}

int TItemStrings::GetCount() const {
  return control_.HandleAllocated() ? static_cast<int>(Send(control_.messages_.Count)) : control_.kept_.Count();
}

std::u16string TItemStrings::GetW(int index) const {
  if (!control_.HandleAllocated()) return control_.kept_[index];
  const LRESULT length = Send(control_.messages_.TextLength, index);
  if (length <= 0) return {};
  std::u16string text(static_cast<size_t>(length) + 1, u'\0');
  Send(control_.messages_.Text, index, reinterpret_cast<LPARAM>(text.data()));
  text.pop_back();
  return text;
}

void TItemStrings::InsertW(int index, std::u16string_view text) {
  if (!control_.HandleAllocated()) {
    control_.keptIndex_ += control_.keptIndex_ >= index;
    return control_.kept_.InsertW(index, text);
  }
  Send(control_.messages_.Insert, index, reinterpret_cast<LPARAM>(std::u16string(text).c_str()));
}

int TItemStrings::AddW(std::u16string_view text) {
  if (!control_.HandleAllocated()) return control_.kept_.AddW(text);
  return static_cast<int>(Send(control_.messages_.Add, 0, reinterpret_cast<LPARAM>(std::u16string(text).c_str())));
}

void TItemStrings::PutW(int index, std::u16string_view text) {
  const bool chosen = control_.GetItemIndex() == index;
  TStrings::PutW(index, text);
  if (chosen) control_.SetItemIndex(index);
}

void TItemStrings::Delete(int index) {
  if (!control_.HandleAllocated()) {
    int& chosen = control_.keptIndex_;
    chosen = chosen == index ? -1 : chosen - (chosen > index);
    return control_.kept_.Delete(index);
  }
  Send(control_.messages_.Delete, index);
}

void TItemStrings::Clear() {
  control_.keptIndex_ = -1;
  if (!control_.HandleAllocated()) return control_.kept_.Clear();
  const std::u16string text = control_.GetTextW();
  Send(control_.messages_.Reset);
  control_.SetTextW(text);
}

intptr_t TItemStrings::GetObject(int index) const {
  return control_.HandleAllocated() ? Send(control_.messages_.Data, index) : control_.kept_.GetObject(index);
}

void TItemStrings::PutObject(int index, intptr_t object) {
  if (!control_.HandleAllocated()) return control_.kept_.PutObject(index, object);
  Send(control_.messages_.SetData, index, object);
}

void TItemStrings::SetUpdating(bool updating) {
  if (!control_.HandleAllocated()) return;
  Send(WM_SETREDRAW, !updating);
  if (!updating) control_.Invalidate();
}

// ---- The control

TItemControl::TItemControl(TComponent* owner, const TItemMessages& messages) : TWinControl(owner), messages_(messages) {
  StyleFlags = csDoubleClicks;
  SetTabStop(true);
  SetParentColor(false);
}

int TItemControl::GetItemIndex() const {
  return HandleAllocated() ? static_cast<int>(SendMessage(ExistingHandle(), messages_.Current, 0, 0)) : keptIndex_;
}

void TItemControl::SetItemIndex(int index) {
  if (HandleAllocated()) {
    SendMessage(ExistingHandle(), messages_.SetCurrent, static_cast<WPARAM>(index), 0);
  } else {
    keptIndex_ = index < kept_.Count() ? index : -1;
  }
}

std::u16string TItemControl::GetSelectedTextW() {
  const int index = GetItemIndex();
  return index < 0 ? std::u16string() : Items.GetW(index);
}
std::string TItemControl::GetSelectedText() { return WideToUtf8(GetSelectedTextW()); }

intptr_t TItemControl::GetSelectedObject() {
  const int index = GetItemIndex();
  return index < 0 ? 0 : Items.GetObject(index);
}
void TItemControl::SelectObject(intptr_t object) { SetItemIndex(Items.IndexOfObject(object)); }

void TItemControl::SetSorted(bool value) {
  if (value == sorted_) return;
  sorted_ = value;
  RecreateWnd();
}

int TItemControl::GetItemHeight() {
  return HandleAllocated() ? static_cast<int>(SendMessage(ExistingHandle(), messages_.Height, 0, 0)) : itemHeight_;
}

void TItemControl::SetItemHeight(int value) {
  if (value <= 0) return;
  itemHeight_ = value;
  if (HandleAllocated()) SendMessage(ExistingHandle(), messages_.SetHeight, 0, value);
}

void TItemControl::EndLoading() {
  if (itemHeight_) itemHeight_ = ScaleDialogUnit(itemHeight_);
  TWinControl::EndLoading();
}

void TItemControl::CreateWnd() {
  TWinControl::CreateWnd();
  if (itemHeight_) SendMessage(ExistingHandle(), messages_.SetHeight, 0, itemHeight_);
  const TStringList items = kept_;
  kept_.Clear();
  for (int i = 0; i < items.Count(); ++i) {
    const int index = Items.AddObjectW(items[i], items.GetObject(i));
    if (i == keptIndex_) SetItemIndex(index);  // it stays chosen while sorted items come before it
  }
}

void TItemControl::DestroyWnd() {
  TStringList items;
  items.Assign(&Items);
  keptIndex_ = GetItemIndex();
  TWinControl::DestroyWnd();
  kept_ = items;
}

void TItemControl::DrawItem(int index, const RECT& rect, UINT state) {
  if (OnDrawItem) return Fire(OnDrawItem, this, index, rect, state);
  Canvas.FillRect(rect);
  if (index >= 0 && index < Items.Count())
    Canvas.TextOutW(rect.left + LookPixels(6), Canvas.TextTopInRect(rect), Items.GetW(index));
}

void TItemControl::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_DRAWITEM: {
      const DRAWITEMSTRUCT& item = *message.Object<DRAWITEMSTRUCT>();
      Canvas.DropContext();
      Canvas.SetHandle(item.hDC);
      Canvas.Font = Font;
      Canvas.Brush = Brush;
      const int index = static_cast<int>(item.itemID);
      if (index >= 0 && item.itemState & ODS_SELECTED) {
        const bool active = item.CtlType != ODT_LISTBOX || Focused();
        Canvas.Brush.SetColor(active ? Look().Selection : Look().InactiveSelection);
        if (active) Canvas.Font.SetColor(Look().SelectionText);
      }
      if (index >= 0) {
        DrawItem(index, item.rcItem, item.itemState);
      } else {
        Canvas.FillRect(item.rcItem);
      }
      if ((item.itemState & (ODS_FOCUS | ODS_NOFOCUSRECT | ODS_SELECTED)) == ODS_FOCUS && HasFocusRect())
        DrawFocusFrame(item.hDC, item.rcItem);
      Canvas.SetHandle(nullptr);
      message.Result = 1;
      return;
    }
    case CN_MEASUREITEM: {
      auto& item = *message.Object<MEASUREITEMSTRUCT>();
      int height = itemHeight_ ? itemHeight_ : static_cast<int>(item.itemHeight);
      MeasureItem(static_cast<int>(item.itemID), height);
      item.itemHeight = static_cast<UINT>(height);
      message.Result = 1;
      return;
    }
  }
  TWinControl::Dispatch(message);
}
