// Fields for the properties of formats: each shows Unset as "mixed", and gives it back when the user leaves it so.
// After LetBeUnset the user can also take a value away.
#pragma once

#include "commands/toolbars/ColorPalette.h"
#include "document/view/PageMiniature.h"
#include "foundation/managers/Formats.h"
#include "ui/framework/forms/DialogForms.h"

class TDoc;

// A check box for a property that is on or off.
class TPropertyBox : public TCheckBox {
 public:
  TPropertyBox(TComponent* owner, std::string_view caption, int32_t value);
  int32_t GetProperty() const { return GetState() == cbGrayed ? Unset : GetChecked(); }
  void LetBeUnset() { AllowGrayed = true; }
};

// A choice among names; the first of them stands for the value 0.
class TChoiceBox : public TComboBox {
 public:
  TChoiceBox(TComponent* owner, std::initializer_list<const char*> names, int32_t value);
  int32_t GetProperty() const;
  void LetBeUnset() { Items.AddObject("", Unset); }
};

// The lines of a frame that another width or colour is meant for: those that the user has just ticked, else all.
class TTickedLines {
 public:
  void Tick(size_t line, bool on) {
    if (std::exchange(gotPen_, false)) lines_ = 0;
    lines_ = on ? lines_ | 1u << line : lines_ & ~(1u << line);
  }
  unsigned TakePen() {
    gotPen_ = true;
    return lines_ ? lines_ : ~0u;
  }
  bool None() const { return lines_ == 0; }

 private:
  unsigned lines_ = 0;
  bool gotPen_ = false;
};

// A length in the user's unit, or in points.
class TLengthEdit : public TUpDownEdit {
 public:
  enum TUnit { UserUnit, Points };
  TLengthEdit(TComponent* owner, int32_t twips, int32_t min, int32_t max, TUnit unit = UserUnit);
  void SetTwips(int32_t twips);
  int32_t GetTwips() const;
  void TakeAuto(int32_t twips);  // which is shown and typed as "Auto": zero, or what lies below it

 private:
  int32_t ToShown(int32_t twips) const;
  void ShowAuto();
  const TUnit unit_;
  int32_t auto_ = Unset;
  int32_t given_ = Unset;  // comes back exactly as long as the field isn't touched
};

// Where values are mixed, a field that was typed in can be emptied again. For dialogs that read their fields at the
// end.
void LetMixedBeEmptied(const TComponent& form);

// The installed fonts, behind an entry that stands for none of them.
class TFontBox : public TComboBox {
 public:
  TFontBox(TComponent* owner, std::u16string_view name, const char* none);
  std::u16string GetFontName() const { return GetItemIndex() > 0 ? Items.GetW(GetItemIndex()) : std::u16string(); }
};

// A colour. The palette drops down in the place of a list; the arrow keys go through its colours.
class TColorBox : public TComboBox {
 public:
  TColorBox(TComponent* owner, TDocColor color, const char* automatic);
  TDocColor GetProperty() const { return chosen_; }
  void LetBeUnset();

 protected:
  void DrawItem(int index, const RECT& rect, UINT state) override;
  void Change() override;
  void DropDown() override;

 private:
  void Choose(TDocColor color);
  TSpecialColor automatic_;
  std::vector<TDocColor> colors_;  // of the items
  TDocColor chosen_ = Unset;
  bool mayBeUnset_ = false;
};

// A small page, laid out and painted as in a document.
class TDocSample : public TCustomControl {
 public:
  using TCustomControl::TCustomControl;
  std::function<void(TDoc& doc)> Write;  // into an empty document of the control's size, each time it is painted

 protected:
  void Paint() override;
};

// A few words that look as the formats say.
class TFormatSample : public TDocSample {
 public:
  explicit TFormatSample(TComponent* owner);
  std::u16string Words;  // that ShowChar shows; empty for the usual ones
  void ShowChar(const TCharFormat& format);
  void ShowPar(const TCharFormat& charFormat, const TParFormat& parFormat);

 private:
  void WriteWords(TDoc& doc) const;
  void WriteParagraphs(TDoc& doc) const;
  TCharFormat charFormat_;
  TParFormat parFormat_;
};

// The outline of a page with its margins.
class TPageSample : public TCustomControl {
 public:
  using TCustomControl::TCustomControl;
  TPageMiniature Miniature;

 protected:
  void Paint() override;
};
