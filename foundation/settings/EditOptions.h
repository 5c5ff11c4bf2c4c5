// How the user wants to write and edit. See Options.h.
#pragma once

#include <cstdint>

#include "foundation/managers/Formats.h"

enum TEditFlag : uint32_t {  // Edit.Flags
  eoDragDrop = 0x1,          // of texts and files
  eoUndoWords = 0x2,
  eoUndoAfterSaving = 0x4,
  eoShrinkPictures = 0x8,  // that are inserted, to the room that there is
  eoWholeWords = 0x10,     // a selection that is dragged grows by words
  eoSmartSpacing = 0x20,
  eoScrollAhead = 0x40,  // the text scrolls before the caret reaches the window's edge
  eoFormatWithoutSelection = 0x80,
  eoWholeAddresses = 0x100,
  eoClipsTakeFormat = 0x200,
  eoTabChangesListLevel = 0x400,
  eoClipboardHistory = 0x800,
  eoWordCompletion = 0x1000,
  eoCompletionSuspended = 0x2000,  // it went off with the checking as one types, and may come back with it
  eoSkipEncryptedDocs = 0x4000,    // their words are not collected for it
  eoCtrlClickLinks = 0x8000,       // a plain click only places the caret
  eoNoOccurrences = 0x10000,       // of the selected text are neither counted nor shown
  eoExactOccurrences = 0x20000,
  eoEnterSelectsOccurrences = 0x40000,
  eoPreviewOccurrences = 0x80000,  // while the mouse is on their number in the status bar
  eoNoFastNavigation = 0x100000,
  eoFindPanelFirst = 0x200000,  // "Rechercher" and "Remplacer" lead to the page of the control board
};

enum TCaretOptionFlag : uint8_t { coIndicator = 1 };  // balls at both ends
struct TCaretOptions {
  uint8_t Flags = 0;
  uint8_t InsertWidth = 0, OverwriteWidth = 5;  // pixels, 0 for the system's
  uint8_t IndicatorSize = 1;
  TDocColor InsertColor = 0, OverwriteColor = 0xFF, IndicatorColor = 0xFF00;
};

struct TEditOptions {
  uint32_t Flags = eoDragDrop | eoUndoWords | eoUndoAfterSaving | eoWholeWords | eoSmartSpacing |
                   eoFormatWithoutSelection | eoWholeAddresses | eoTabChangesListLevel | eoWordCompletion |
                   eoSkipEncryptedDocs | eoCtrlClickLinks | eoFindPanelFirst | eoShrinkPictures;
  TCharFormat HLinkFormat{{cpUnderline, 0}, {cpColor, 0xFF0000}};  // look of hyperlinks
  int32_t WordCompletion_SuggAddedLength = 2;
  TCaretOptions Caret;
  uint8_t ColH = 0;  // collapsed headings: 0 stay so in documents, 2 are switched off
  int32_t MargBellArea = 720;
};
extern TEditOptions& EditOptions;
