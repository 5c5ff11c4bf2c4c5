// What the user has chosen: plain records that the whole program reads directly, field by field, at any time. They are
// loaded once at the start and written back as a new settings file (OptionsHolder.h). A field's default stands beside
// it; OptionsFile.cpp gives the name and the limits under which it is stored. Lengths are in twips, font sizes in
// half-points, colours 0x00BBGGRR. Bits called "unassigned" switch nothing; settings files have always had them set.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <limits>
#include <string>
#include <vector>

#include "foundation/core/DocFormats.h"
#include "foundation/managers/Formats.h"
#include "platform/Types.h"

// --- General ---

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
  gfUnassigned = 0x10009E0,
};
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
  goAllOn = 0x7FFFFFFF,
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
  scUnassigned = 0x20,
  scFindDoubledWords = 0x40,
  scCheckWhileTyping = 0x80,
  scUnderlineErrors = 0x100,
};

struct TGeneralOptions {
  int32_t RunCount = 0;       // completed runs
  int32_t LastChkForUpd = 0;  // day of the last look for updates (DayKey)
  uint32_t Flags = gfMonthlyUpdateCheck | gfScrollTogether | gfShiftCellsLeft | gfSaveAsSameFolder | gfKeepNewDocIndex |
                   gfUpdateFieldsAtPrinting | gfUnassigned;
  uint32_t FlagsDOn = goAllOn;
  uint32_t FlagsDOff = 0;
  uint8_t FileDlgPreview = 1;                     // 0..3, how file dialogs show the chosen file
  uint8_t FileDlgPreviewAlt = 2;                  // the same for templates
  uint8_t FileDlgWidth = 75, FileDlgHeight = 75;  // percent of the screen
  std::u16string FavSubfolder;
  TDocFormat SaveSelAsFmt = dfRTF;                                  // of saved selections
  uint8_t OpenDocFilter = 8, OpenPicFilter = 7, SavePicFilter = 1;  // last chosen in the file dialogs, from 1
  uint8_t PicNumberDigits = 3;                                      // at least, in the names made for pictures
  std::string SavePicTmplt = "Image%s%s";                           // number, extension
  std::u16string DocTemplate, ImportStylesFile;
  uint8_t CBCats[2] = {255, 255};  // the open groups of the control board's sections and formatting
  std::u16string InsSymbol_Font;
  int32_t InsSymbol_Char = 32;
  int32_t FntScale = 200;
  TDocColor HiliteCol = 0xFFFF, FontCol = 0xFF;  // of the toolbar's buttons
  std::u16string INDEX_Instr = u"INDEX";
  RECT HelpWindow{-1, -1, -1, -1};  // none yet
  bool HelpWindowMaximized = true;
  int32_t DefBulList = 0, DefNumList = 0, DefOutlList = 0;
  std::u16string LastBulPic;
  uint8_t NoteKind = 1;  // 1 footnotes, 2 endnotes
  std::u16string Ftn_CustomMarkFont = u"Wingdings";
  int32_t Ftn_CustMarkSymb = 0xF081;
  int32_t SideBySide_Zoom = 100;
  uint8_t SideBySide_ZoomKind = 2;
  uint8_t NavObjType = 4;  // what the browse buttons look for
  uint8_t InsTableCols = 5;
  int32_t InsTableRows = 5;
  uint8_t SplitCellCols = 2, SplitCellRows = 1;
  uint8_t TableToText_CellSep = 2;
  int32_t WritingTarget = 500;
  uint8_t WritingTargetType = 2;
  std::string HRProps = "{\\sp{\\sn fillColor}{\\sv 8421504}}{\\sp{\\sn alignHR}{\\sv 1}}";  // horizontal lines, in RTF
  std::array<uint8_t, 8> DropCapProps{1, 3};
  std::u16string DropCapFont;
  std::string SavedSearches;
  int8_t Measurements = -1;  // TMeasureUnit; -1 only until the settings are loaded
  int32_t Histories = 10;    // length of the recent lists and histories
  std::vector<int32_t> FontSizes{16, 18, 20, 22, 24, 28, 32, 36, 40, 44, 48, 52, 56, 72, 96, 144};
  std::u16string UsrName;
  uint16_t SCFlags = scSkipWordsWithDigits | scFindDoubledWords | scCheckWhileTyping | scUnderlineErrors | scUnassigned;
  uint8_t TxtRender = 4;  // TTextRendering
  uint8_t KAccels = 0;
  std::array<uint8_t, 46> OptMsgAnswers{};  // by message: 0x80 not shown any more, and the button that answers it

  uint8_t InsPgNum[3] = {1, 2, 1};  // place, alignment, whether the first page has one
  // The field code of new tables of contents.
  std::string TocField = "TOC \\h \\o \"1-3\" \\u \\r2 \\e \"Table des matières\"";
  std::u16string TocTempl;
};

// --- New documents ---

struct TDefDocTemplates {
  TDocFormat DefDocFmt = dfRTF;
  // Of RTF, DOC, DOCX, COD and TXT documents.
  std::array<std::u16string, 5> Templates{u"Normal.rtf", u"Normal.rtf", u"Normal.rtf", u"Normal.rtf", u"Brouillon.rtf"};
};

// --- View ---

enum TViewFlag : uint32_t {  // View.Flags
  voCenterDraft = 0x2,
  voGridlines = 0x4,       // of tables
  voHideWhiteSpace = 0x8,  // between pages
  voMarginLimits = 0x20,
  voFormattingMarks = 0x40,
  voFileExtensions = 0x80,  // on the document bar
  voHideDocBarForOne = 0x100,
  voHoverPreviews = 0x200,  // on the control board
  voSortDocBar = 0x400,
  voLevelDocButtons = 0x800,  // at the left or right they are not turned
  voSplitVertically = 0x1000,
  voDimInactivePane = 0x2000,
  voLinksInOtherPane = 0x4000,
  voCenterDocButtons = 0x8000,
  voWideDocBar = 0x10000,
  voWideStatusBar = 0x20000,
  voDoubleClickSaves = 0x40000,  // on a button of the document bar
};

// As in StatusPanelNames; bit n of View.SBarPanels3 shows panel n.
enum TStatusPanel : int {
  pnPage,
  pnLine,
  pnModified,
  pnTyping,
  pnIcons,
  pnLanguage,
  pnSpelling,
  pnChars,
  pnCharsWithSpaces,
  pnWords,
  pnFileSize,
  pnWritingTime,
  pnWritingSpeed,
  pnWritingTarget,
  pnDraftPartial,
  pnDraft,
  pnPages,
  pnZoomSlider,
  pnZoom,
  pnColorMode,
  StatusPanelCount,
  pnNone = 255
};
constexpr uint32_t PanelBits(std::same_as<TStatusPanel> auto... panels) { return (... | (1u << panels)); }

enum TFullScreenElement : uint8_t {  // View.FS_GUI: those that stay
  feMenuBar = 0x1,
  feToolbars = 0x2,
  feRulers = 0x4,
  feScrollBars = 0x8,
  feControlBoard = 0x10,
  feDocBar = 0x20,
  feStatusBar = 0x40,
  feDesktopPanels = 0x80,
};

enum TSpotFlag : uint16_t {  // View.Spotlight
  soBlur = 0x1,              // what lies outside
  soDim1 = 0x2,              // the same, darker from step to step
  soDim2 = 0x4,
  soDim3 = 0x8,
  soDim4 = 0x10,
  soParagraph = 0x20,  // is lit, instead of the line
  soCentre = 0x40,     // it stays in the middle of the window
  soNeverAsked = 0x80,
  soHideCaret = 0x100,
};

struct TViewOptions {
  uint32_t Flags = voCenterDraft | voGridlines | voMarginLimits | voHideDocBarForOne | voHoverPreviews |
                   voDimInactivePane | voCenterDocButtons;
  uint8_t FldShading = 2;     // fields: 0 never, 1 when selected, 2 always
  uint8_t ToolbarsShown = 1;  // 0 hidden, 1 shown, 2 hidden by itself
  bool ClassicToolbars = false;
  uint8_t ToolbarsSide = 0;  // 0 top, 1 left, 2 right; classic ones are always on top
  bool DocBarShown = true;
  uint8_t DocBarPlace = 2;  // 0 inside the toolbars, 1 top, 2 bottom, 3 left, 4 right
  uint8_t DocBarRows = 1;
  int32_t DocBarWidth = 120;  // pixels at 96 to the inch
  uint32_t SBarPanels3 = PanelBits(pnPage, pnModified, pnIcons, pnLanguage, pnSpelling, pnDraftPartial, pnDraft,
                                   pnPages, pnZoomSlider, pnZoom, pnColorMode);
  bool ControlBoardShown = true;
  uint8_t BoardMode = 0;  // 0 one board on the left, 1 one on the right, 2 two
  uint16_t BoardExtraWidths[2] = {0, 0};
  uint8_t CurrentPanes[2] = {0, 0};  // of the boards, 0 to 10
  uint16_t DisabledPanes = 0;
  uint16_t SecondBoardPanes = 0;
  int32_t DocMapLvls = 8;
  uint8_t LstManType = 3;            // kind of lists shown; 3 all
  uint8_t FS_GUI = feDesktopPanels;  // what stays in full-screen mode
  int32_t DefZoom = 0;               // percent, negative for a kind of zoom, 0 keeps the document's
  uint16_t Spotlight = soBlur | soDim3 | soCentre | soNeverAsked;
  int32_t SpotlightH = 72;  // pixels at 96 to the inch

  uint8_t ToolbarSide() const { return ClassicToolbars ? 0 : ToolbarsSide; }
  bool IsPaneShown(int pane) const { return CurrentPanes[0] == pane || (BoardMode == 2 && CurrentPanes[1] == pane); }
  void NormalizePanes();  // makes the panes of the control boards consistent
};

enum TScrollBarFlag : uint8_t { vcHorizontalBar = 1, vcVerticalBar = 2 };
// What the left button does in a document.
enum TMouseTool : uint8_t { mtNone, mtHand, mtFormatPainter, mtMagnifier, mtHighlighter, mtFontColor, mtFormatPick };

// What a document window shows around the text, and the tool in hand. Print preview has a set of its own.
struct TViewControls {
  bool HorizontalRuler = false, VerticalRuler = false;
  uint8_t ScrollBars = vcHorizontalBar | vcVerticalBar;
  bool StatusBar = true;
  TMouseTool MouseMode = mtNone;
  bool operator==(const TViewControls&) const = default;
};
inline constexpr TViewControls DefaultPreviewControls{.ScrollBars = vcVerticalBar, .MouseMode = mtMagnifier};
struct TPreviewOptions {  // documents in print preview
  int32_t Zoom = 100;
  uint8_t ZoomKind = 4;
};

// --- Editing ---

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

// --- Files ---

enum TLoadSaveFlag : uint32_t {  // LoadSave.Flags
  lfCompactRTF = 0x1,
  lfSuggestFileName = 0x2,
  lfAskProperties = 0x4,
  lfKeepCaret = 0x8,
  lfBackups = 0x10,
  lfBackupFolders = 0x20,  // one for each document
  lfReopenDocs = 0x40,
  lfOpenLinkedDocs = 0x100,  // in the program itself
  lfDownloadPictures = 0x200,
  lfRemoveOldBackups = 0x4000,
  lfConfirmTextImport = 0x1000000,  // also where the encoding is certain
  lfBinaryPictures = 0x2000000,     // in compact RTF
  lfEbookMargins = 0x4000000,
  lfEbookContinuousNotes = 0x8000000,
  lfEbookNoteBraces = 0x10000000,
  lfUnassigned = 0x1880,
};

struct TLoadSaveOptions {
  uint32_t Flags = lfCompactRTF | lfSuggestFileName | lfBackups | lfBackupFolders | lfDownloadPictures |
                   lfRemoveOldBackups | lfUnassigned;
  int32_t Backup_MaxFiles = 5;
  int32_t Backup_MinDiff = 2;            // index of the interval
  int32_t Backup_AutoRemoveAfter = 120;  // days
  int32_t AutoSave = 3;                  // minutes, 0 never
  uint8_t ReuseEncPass = 0;
  uint8_t EbookMargUnit = 2;
  std::array<std::string, 4> EbookMarg{"0.5", "0.5", "0.5", "0.5"};  // left, right, top, bottom
  uint8_t EbookFntSave = 1;
  std::u16string EbookFntEmbedEx;
  std::string kindlegen_cmdline = "\"%1\"";  // words for the converter, which starts without a shell
  std::u16string Ebook_LastSavedDoc;
  std::string BatConv_DestFmt;
  int32_t TxtEncoding = -1;  // -1 asks
  uint8_t TxtLineEnd = 0;
};

// The documents that were open at the end of the last run, kept by the list of documents.
struct TReloadOptions {
  std::u16string DocsToReload;  // stored paths separated by ";"
  std::u16string ReloadDoc_ToActivate;
  std::string DocWndPlacement;
};

// --- The options in force, and the copy that the options dialog works on ---

struct TGlobalDynamicOptions {
  TGeneralOptions General;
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
inline TGeneralOptions& GeneralOptions = GlobalOptions.General;
inline TViewOptions& ViewOptions = GlobalOptions.View;
inline TEditOptions& EditOptions = GlobalOptions.Edit;
inline TLoadSaveOptions& LoadSaveOptions = GlobalOptions.LoadSave;

// --- Records that stand alone ---

struct TEnvelopeOptions {
  std::u16string LastAddrBook, LastAddr, CSVNames, RetAddr;
  std::string CSVTemplate, AddrFont;
  int32_t Width = 9184, Height = 6463;
  int32_t DA_Left = 4000, DA_Top = 5000, RA_Left = 1000,
          RA_Top = 1000;  // delivery and return address, 10000ths of the size
  bool ShowReturnAddress = false;
  uint8_t Unassigned[2] = {0, 5};
};
extern TEnvelopeOptions EnvelopeOptions;

enum TPrintFlag : uint8_t { pfCollate = 1, pfTwoSided = 2, pfCutLines = 4 };
struct TPrintOptions {
  uint8_t Flags = pfCollate | pfCutLines;
  std::string DuplexInfo;
  int32_t BookletSize = std::numeric_limits<int32_t>::max();  // pages; the greatest number for one booklet
};
extern TPrintOptions PrintOptions;

struct TSaveAsWebOptions {
  bool SepFldr = true;  // pictures in a folder of their own
  TDocColor BkClr = Unset;
  std::u16string BkImg;
};
extern TSaveAsWebOptions SaveAsWebOptions;

enum TClipLibraryFlag : uint8_t { clThumbnails = 1, clPreview = 2, clCompletion = 4 };  // the last: while typing
struct TClipLibraryOptions {
  uint8_t Flags = clThumbnails | clPreview;
  std::u16string RecentClip, AddTextClip_RecentFolder, AddGraphicClip_RecentFolder = u"Images";
};
extern TClipLibraryOptions ClipLibraryOptions;

enum TAutocorrectFlag : uint16_t {  // AutocorrectOptions.Flags
  acWhileTyping = 0x1,
  acTwoCapitals = 0x2,
  acSentenceCapital = 0x4,
  acCapsLock = 0x8,
  acSpaces = 0x10,
  acReplace = 0x20,
  acOrdinals = 0x40,
  acFractions = 0x80,
  acAddresses = 0x100,
  acLists = 0x200,
  acLearnFromChecker = 0x400,  // what the spelling dialog replaces always
  acTables = 0x800,
  acRules = 0x1000,
};

struct TAutocorrectGeneralOptions {
  uint16_t Flags = acWhileTyping | acTwoCapitals | acSentenceCapital | acCapsLock | acSpaces | acReplace | acOrdinals |
                   acFractions | acAddresses | acLists | acTables | acRules;
  std::vector<std::u16string> FileExts;  // sorted; names that end so are left alone
  TAutocorrectGeneralOptions();
};
extern TAutocorrectGeneralOptions AutocorrectOptions;

struct TFindReplaceOptions {
  uint8_t Size = 0;  // 1: the dialog is reduced to its texts and what it does with them
  uint8_t FindTextFlags = 0;
  std::vector<std::u16string> Batches;        // sorted; searches for many texts at once
  std::vector<std::u16string> Find, Replace;  // histories, the last first
};
extern TFindReplaceOptions FindReplaceOptions;

extern TPreviewOptions PreviewOptions;
extern TReloadOptions ReloadOptions;
extern TViewControls NormalControls, PreviewControls;

// Folders, with a "/" at the end. The last three always lie in the user's folder.
extern std::u16string BackupFolder;  // "Sauvegardes" in the user's folder unless chosen otherwise
std::u16string FavoritesFolder();
std::u16string AddressBookFolder();
std::u16string ClipLibraryFolder();
