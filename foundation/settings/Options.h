// What the user has chosen: plain records, a header for each topic, that the whole program reads directly, field by
// field, at any time. They are loaded once at the start and written back as a new settings file (OptionsHolder.h). A
// field's default stands beside it; OptionsFile.cpp gives the name and the limits under which it is stored. Lengths are
// in twips, font sizes in half-points, colours 0x00BBGGRR. Bits called "unassigned" switch nothing; settings files have
// always had them set.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/settings/EditOptions.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/ViewOptions.h"

struct TDefDocTemplates {
  TDocFormat DefDocFmt{};
  // The templates of RTF, DOC, DOCX, COD and TXT documents.
  std::array<std::u16string, 5> Templates{u"Normal.rtf", u"Normal.rtf", u"Normal.rtf", u"Normal.rtf", u"Brouillon.rtf"};
};

// The options in force, and the copy that the options dialog works on.
struct TGlobalDynamicOptions {
  TGeneralOptions General;
  TLastChoices Last;
  TDefDocTemplates DefDocTemplates;
  bool NewDocMaximized = true;
  bool NewDocAtStart = true;              // when there is nothing else to open
  bool ClipNotesShown = false;            // at the end of the last run, and so at the start
  int32_t NewDocIndex = 1;                // number of the next untitled document
  uint8_t ViewMode = 0, ViewModeTXT = 2;  // of new documents and of plain texts
  TViewOptions View;
  TEditOptions Edit;
  TLoadSaveOptions LoadSave;
};
extern TGlobalDynamicOptions GlobalOptions, EditedOptions;
