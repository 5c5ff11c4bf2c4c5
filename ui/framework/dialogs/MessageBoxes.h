// Everything that the program tells or asks the user in a box. Texts are UTF-8; a carriage return begins a new line.
#pragma once

#include <string_view>

#include "foundation/core/OptionalMessages.h"
#include "ui/framework/forms/Forms.h"

// Closed without a button, a box with "Annuler" answers mrCancel, else mrNo where there is "Non", else mrOk.
TModalResult ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons);
void ShowInfo(std::string_view text);
void ShowWarning(std::string_view text);
void ShowError(std::string_view text);

// A message that the user may switch off; the answer given then holds from there on. The table of these messages gives
// the buttons.
TModalResult ShowOptionalMessage(std::string_view text, TMessageKind kind, TOptionalMessage message);
TMessageButtons GetOptionalMessageButtons(int message);

// What the next box is to look like; taken back after it.
struct TNextBox {
  std::string Caption;     // empty: that of the kind
  int DefaultButton = -1;  // the number of its bit in TMessageButtons; -1: the usual one
  int LastButton = -1;     // stands behind the others
  bool WideButtons = false;
  bool AlwaysShown = false;                // also an optional message that was switched off
  std::array<std::string, 11> Captions{};  // instead of the usual ones, where not empty
};
extern TNextBox NextBox;
extern bool MessagesSuppressed;  // every box answers mrCancel at once
