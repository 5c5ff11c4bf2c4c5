// Clips are called by name while typing: "*" and three letters list the clips that begin so, "**" their folders, "***"
// the clips of the folder in use. The list never has the focus: the document's window hands it its keys.
#pragma once

#include <string>
#include <vector>

#include "ui/dialogs/proofing/ProofingHost.h"

// Puts the list in front of the completion of words.
struct TClipNameDocFormHost : TProofingDocFormHost {
  bool HandlePopupKey(TDocForm& form, int key) override;
  void HideTypingPopups() override;
  void CharacterTyped(TDocForm& form, char16_t character) override;
};

std::vector<std::u16string> GetOfferedClips();  // paths; none while the list is hidden
