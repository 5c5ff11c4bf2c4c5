// A field that shows the keys that are pressed in it ("Ctrl+Maj+A", "Ctrl+K, Y"), to give them to a command. While it
// has the focus no key is the dialog's: Tab, Enter and Alt with a letter are taken too; Escape empties it.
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
  std::string NoneText = "Aucun(e)";

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  void Press(WORD key, TShiftState shift);
  void ShowText(const std::string& text);
  void ShowModifiers(TShiftState shift);
  uint32_t hotKey_ = 0;
  bool chordPending_ = false;  // the first key of a chord is there, the second is awaited
};
