// What the user has chosen for the program as a whole. See Options.h.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

enum TGeneralFlag : uint32_t {  // General.Flags
  gfWasLoaded = 0x1,
  gfRulesWithoutDialog = 0x8,
  gfMonthlyUpdateCheck = 0x10,
  gfWriteListGallery = 0x200,
  gfScrollTogether = 0x1000,  // documents side by side
  gfShiftCellsLeft = 0x2000,  // the last answers when cells were deleted, and inserted
  gfShiftCellsDown = 0x4000,
  gfSaveAsSameFolder = 0x10000,
  gfSortBookmarks = 0x20000,
  gfSortIndexEntries = 0x40000,
  gfOneAboveTheOther = 0x80000,  // documents side by side
  gfUsedStylesOnly = 0x100000,   // these four are of the control board's pages
  gfRevealWholeDocument = 0x200000,
  gfRevealDirectOnly = 0x400000,
  gfStyleTree = 0x800000,
  gfAskForTemplate = 0x2000000,   // a new document begins with the list of templates
  gfKeepNewDocIndex = 0x4000000,  // untitled documents are numbered on from run to run
  gfFullFileNames = 0x8000000,
  gfUpdateFieldsAtPrinting = 0x20000000,
};
constexpr TGeneralFlag gfUnassigned{0x10009E0};  // set in everybody's settings: a new option takes other bits

enum TGeneralFlagOn : uint32_t {  // General.FlagsDOn: on unless the user switched them off
  goStretchNoBreakSpaces = 0x1,   // in justified lines, except in front of punctuation
  goJustifyBrokenLines = 0x2,     // lines that end with a line break
  goMarkBlanks = 0x4,             // by points, when formatting marks are shown
  goMarkPageRules = 0x8,          // the same for paragraphs that keep together, with the next one...
  goLastViewMode = 0x10,          // new documents are shown as the last active one
  goLastViewModeTXT = 0x20,       // the same for plain texts
  goCenterPages = 0x40,
  goDimInactiveHeaders = 0x80,
  goTitlePageAlone = 0x100,  // when two pages are shown side by side
  goBrowseButtons = 0x200,   // on the vertical scroll bar
  goClickableListNumbers = 0x400,
  goHomeEndInActivePart = 0x800,
  goItalicCursors = 0x2000,
  goPaletteSamples = 0x40000000,  // the format palette shows its entries as they look
  goAllOn = 0x7FFFFFFF,           // also the free bits: an option that takes one is on in everybody's settings
};
enum TGeneralFlagOff : uint32_t {  // General.FlagsDOff: off unless the user switched them on
  goApostrophesSeparate = 0x1,
  goOnePageColumn = 0x2,
  goWideMarginDots = 0x4,
  goShowWrapPoints = 0x8,
  goCalculatorReplaces = 0x10,
  goDropMissingFiles = 0x100,  // from the recent lists
  goForgetRecentDocs = 0x200,
  goForgetRecentFolders = 0x400,
  goForgetSearches = 0x800,
  goPictureFrames = 0x1000,  // on the screen, frames stand in for pictures
  goFavoriteFontsOnly = 0x10000000,
  goEbookManualLists = 0x20000000,  // they keep their labels as text
  goEbookSizeLimit = 0x40000000,    // no file of a book is larger than old readers can open
};
enum TSpellFlag : uint16_t {  // General.SCFlags
  scSkipCapitals = 0x1,
  scSkipWordsWithDigits = 0x10,
  scFindDoubledWords = 0x40,
  scCheckWhileTyping = 0x80,
  scUnderlineErrors = 0x100,
};
constexpr TSpellFlag scUnassigned{0x20};  // see gfUnassigned

struct TGeneralOptions {
  int32_t RunCount = 0;       // completed runs
  int32_t LastChkForUpd = 0;  // day of the last look for updates (DateToDayNumber)
  uint32_t Flags = gfMonthlyUpdateCheck | gfScrollTogether | gfShiftCellsLeft | gfSaveAsSameFolder | gfKeepNewDocIndex |
                   gfUpdateFieldsAtPrinting | gfUnassigned;
  uint32_t FlagsDOn = goAllOn;
  uint32_t FlagsDOff = 0;
  int8_t Measurements = -1;  // TMeasureUnit; -1 only until the settings are loaded
  int32_t Histories = 10;    // length of the recent lists and histories
  std::vector<int32_t> FontSizes{16, 18, 20, 22, 24, 28, 32, 36, 40, 44, 48, 52, 56, 72, 96, 144};
  std::u16string UsrName;
  uint16_t SCFlags = scSkipWordsWithDigits | scFindDoubledWords | scCheckWhileTyping | scUnderlineErrors | scUnassigned;
  uint8_t TxtRender = 4;  // TTextRendering
  uint8_t KAccels = 0;
};
extern TGeneralOptions& GeneralOptions;
