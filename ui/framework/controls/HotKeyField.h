// A field that shows the keys that are pressed in it ("Ctrl+Maj+A", "Ctrl+K, Y"), to give them to a command. It takes
// nearly every key, Alt with a letter too. The ways out: Enter is the dialog's; Tab moves on, if need be when it is
// pressed again; Escape empties the field, and is the dialog's once it is empty. The access key of the button that uses
// what the field holds presses that button.
#pragma once

#include "ui/framework/controls/Edits.h"

class THotKey : public TEdit {
  PUBLISHED(THotKey)

 public:
  explicit THotKey(TComponent* owner = nullptr);

  // A key word, as HotKeyToText of Shortcuts.h describes it; 0 for none.
  uint32_t GetHotKey() const { return chordPending_ ? 0 : hotKey_; }
  void SetHotKey(uint32_t word);
  bool AllowChords = true;
  bool AllowTab = false;  // in the empty field, Tab and Maj+Tab are keys like others
  TWinControl* UsingButton = nullptr;
  std::string NoneText = "Aucun(e)";

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  bool IsForDialog(WORD key, TShiftState shift) const;
  bool IsForButton(WORD letter, TShiftState shift) const;
  void Press(WORD key, TShiftState shift);
  void ShowText(const std::string& text);
  void ShowModifiers(TShiftState shift);
  uint32_t hotKey_ = 0;
  bool chordPending_ = false;  // the first key of a chord is there, the second is awaited
};
