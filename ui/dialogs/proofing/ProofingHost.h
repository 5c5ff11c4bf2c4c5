// The answers that the proofing tools give to the document windows. The shell derives its host from this one.
#pragma once

#include "commands/InterfaceHosts.h"

struct TProofingDocFormHost : TCommandDocFormHost {
  bool HandlePopupKey(TDocForm& form, int key) override;
  void HideTypingPopups() override;
  void CharacterTyped(TDocForm& form, char16_t character) override;
  void CharacterInserted(TDoc& doc, char16_t character, const TDocPos& pos) override;
  bool ShowSpellingMenu(TDocForm& form, const std::vector<std::string_view>& menus) override;  // SpellingMenu.cpp
};

// On the screen: the caret's line, from the caret to the right edge of the window.
RECT GetCaretBand(TDoc& doc);
