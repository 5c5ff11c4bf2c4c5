// Fields for numbers: with decimals and a unit, or as list labels (Roman numerals, letters, symbols). The dialogs check
// them before they close.
#pragma once

#include "ui/framework/controls/Edits.h"

// The numbers are those of list labels. With any other the field shows whole numbers.
enum TValStyle : int {
  vsPlain,
  vsUpperRoman,
  vsLowerRoman,
  vsUpperLetters,
  vsLowerLetters,
  vsSymbols = 9,
  vsTwoDigits = 22
};

class TValEdit : public TEdit {
  PUBLISHED(TValEdit)

 public:
  explicit TValEdit(TComponent* owner = nullptr);

  int32_t Min = 0, Max = 100;
  bool RangeCheck = true;
  int NumberStyle = vsPlain;
  bool LiveCommit = true;   // typing changes the value at once
  bool MayBeEmpty = false;  // the user may make it undefined
  TNotifyEvent OnValChange;
  std::function<bool(std::string_view text, int32_t& value)> OnParse;  // texts with a meaning of their own

  // The value is the shown number times 10 to the power of SepDigits.
  int32_t GetValue() const { return value_; }
  void SetValue(int32_t value);
  int GetSepDigits() const { return sepDigits_; }
  void SetSepDigits(int digits);
  void SetTailString(std::string_view text);  // the unit behind the number
  bool IsUndefined() const { return undefined_; }
  void SetUndefined(bool value);  // empty: the value is mixed or unknown

  std::string FormatValue(int32_t value) const;
  bool IsValid();
  bool Validate();             // tells the user what is wrong, and goes to the field
  bool ValidateOrUndefined();  // an undefined field counts as valid
  void CommitText();

  // Lengths in the unit that the user has chosen.
  void UseMeasureUnit();
  int32_t GetLengthValue() const;  // twips
  void SetLengthValue(int32_t twips);

  void EndLoading() override;

 protected:
  void Change() override;
  void ShowValue();

 private:
  bool Parse(int32_t& value);
  int32_t value_ = 0;
  uint8_t sepDigits_ = 2;
  std::string tail_;
  bool undefined_ = false;
};

bool IsAutoText(std::string_view text);  // "Auto", which some fields accept

// Two small arrows; direction 1 is up.
class TUpDown : public TWinControl {
  PUBLISHED(TUpDown)

 public:
  explicit TUpDown(TComponent* owner = nullptr);
  std::function<void(int direction)> OnStep;

 protected:
  void CreateParams(TCreateParams& params) override;
  void CreateWnd() override;
  void Dispatch(TWndMessage& message) override;
};

class TUpDownEdit : public TValEdit {
  PUBLISHED(TUpDownEdit)

 public:
  explicit TUpDownEdit(TComponent* owner = nullptr);

  int32_t Increment = 10;
  TUpDown* const UpDown;  // follows the field
  TNotifyEvent OnStep;
  void Step(int32_t delta);

  void SetParent(TWinControl* parent) override;
  void SetBounds(int left, int top, int width, int height) override;

 protected:
  void Dispatch(TWndMessage& message) override;
};
