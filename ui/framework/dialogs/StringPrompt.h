// The dialog that asks for one line of text.
#pragma once

#include <functional>
#include <string>
#include <string_view>

struct TStringPrompt {
  std::string_view Title;
  std::string_view Label = "&Nom :";
  int MaxLength = 0;  // 0: any
  // Tells the user what is wrong with the text, and the dialog stays open. None: any text but the empty one.
  std::function<bool(const std::u16string& text)> Validate;
  int HelpContext = 0;
};

// text: what is proposed, and on OK what was entered.
bool PromptForString(std::u16string& text, const TStringPrompt& prompt);
