// The boxes of the toolbars, in which one types or chooses the style, the font, its size, the outline level and the
// zoom. They show what the selection has, and nothing where it is mixed.
#pragma once

#include "foundation/managers/Formats.h"
#include "ui/framework/controls/AdvComboBox.h"

class TDoc;

// The format of the selection, or what the format painter carries while it is in hand.
TCharFormat GetShownCharFormat(TDoc& doc);

class TCommandBarComboBox : public TAdvComboBox {
  PUBLISHED(TCommandBarComboBox)

 public:
  TCommandBarComboBox(TWinControl* bar, int command);

  void UpdateState();  // leaves the text alone while the user works in the box
  void Open();         // takes the focus and shows the list

 protected:
  void CreateWnd() override;
  void Click() override;  // an entry was chosen
  void DropDown() override;
  void KeyDown(WORD& key, TShiftState shift) override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Run();  // the command, with the text of the box
};

// Draws the entry that is marked in the list of the window's box (BoxPreviews.cpp).
void PaintComboPreview(TComboBoxHint& window);
void PaintSymbolPreview(TComboBoxHint& window, const struct TRegFont& font, char32_t code);
// What would get a font: the start of the selection, or the word at the caret.
std::u16string GetSampleText(TDoc& doc);
