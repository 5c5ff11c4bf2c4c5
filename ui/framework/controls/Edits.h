// Fields to type in: one line (TEdit) or several (TMemo).
#pragma once

#include "ui/framework/controls/ListBox.h"

class TEdit : public TWinControl {
  PUBLISHED(TEdit)

 public:
  explicit TEdit(TComponent* owner = nullptr);

  void SetMaxLength(int value);  // characters, 0 for no limit
  void SetReadOnly(bool value);
  bool GetReadOnly() const { return readOnly_; }
  void SetPasswordChar(char16_t value);  // 0: the text is shown
  void SetAutoSize(bool value);          // the height follows the font
  void SelectAll();
  void Clear() { SetTextW(u""); }
  int GetSelStart();
  int GetSelLength();
  std::u16string GetSelTextW();
  void SetSelStart(int position);
  void SetSelLength(int length);
  void ReplaceSelection(std::u16string_view text);

  bool AutoSelect = true;        // all is selected when the focus arrives
  bool ShowClippedHint = false;  // the hint shows a text that is wider than the field
  // Arrow and page keys move through this list while the focus stays in the field.
  TListBox* LinkedList = nullptr;
  TNotifyEvent OnChange;

  void EndLoading() override;
  bool IsEditable() const override { return !readOnly_; }

 protected:
  virtual void Change();
  void AdjustHeight();
  void KeyDown(WORD& key, TShiftState shift) override;
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void DestroyWnd() override;
  void Dispatch(TWndMessage& message) override;
  bool autoSize_ = true;

 private:
  int maxLength_ = 0;
  char16_t passwordChar_ = 0;
  bool readOnly_ = false;
  bool creating_ = false;
  int keptStart_ = 0, keptLength_ = 0;  // the selection, while there is no window
};

enum TScrollStyle : uint8_t { ssNone, ssHorizontal, ssVertical, ssBoth };

class TMemo : public TEdit {
  PUBLISHED(TMemo)

 public:
  explicit TMemo(TComponent* owner = nullptr);
  void SetScrollBars(TScrollStyle value);
  TWheelKind GetWheelKind() const override { return wkOwn; }

 protected:
  void KeyPress(char16_t& key) override;
  void CreateParams(TCreateParams& params) override;
  void Dispatch(TWndMessage& message) override;

 private:
  TScrollStyle scrollBars_ = ssNone;
};

// The height of a field for one line: edit fields and combo boxes stand beside each other.
int FieldHeight(const TFont& font);
