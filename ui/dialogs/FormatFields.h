// Fields for the properties of formats: each shows Unset as "mixed", and gives it back when the user leaves it so.
#pragma once

#include "foundation/managers/Formats.h"
#include "ui/framework/DialogForms.h"

// A check box for a property that is on or off.
class TPropertyBox : public TCheckBox {
 public:
  TPropertyBox(TComponent* owner, std::string_view caption, int32_t value);
  int32_t GetProperty() const { return GetState() == cbGrayed ? Unset : GetChecked(); }
};

// A choice among names; the first of them stands for the value 0.
class TChoiceBox : public TComboBox {
 public:
  TChoiceBox(TComponent* owner, std::initializer_list<const char*> names, int32_t value);
  int32_t GetProperty() const { return GetItemIndex() < 0 ? Unset : GetItemIndex(); }
};

// A length in the user's unit, or in points.
class TLengthEdit : public TUpDownEdit {
 public:
  enum TUnit { UserUnit, Points };
  TLengthEdit(TComponent* owner, int32_t twips, int32_t min, int32_t max, TUnit unit = UserUnit);
  void SetTwips(int32_t twips);
  int32_t GetTwips() const;

 private:
  int32_t ToShown(int32_t twips) const;
  const TUnit unit_;
  int32_t given_ = Unset;  // comes back exactly as long as the field isn't touched
};

// A colour: automatic, the basic ones, and the one that the text has.
class TColorBox : public TComboBox {
 public:
  TColorBox(TComponent* owner, TDocColor color, const char* automatic);
  TDocColor GetProperty() const;

 protected:
  void DrawItem(int index, const RECT& rect, UINT state) override;

 private:
  std::vector<TDocColor> colors_;
};

// A few words that look as the formats say, laid out and painted as in a document.
class TFormatSample : public TCustomControl {
 public:
  explicit TFormatSample(TComponent* owner);
  void ShowChar(const TCharFormat& format);
  void ShowPar(const TCharFormat& charFormat, const TParFormat& parFormat);

 protected:
  void Paint() override;

 private:
  TCharFormat charFormat_;
  TParFormat parFormat_;
  bool paragraphs_ = false;
};
