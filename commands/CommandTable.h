// The table of commands: for each number, when it can be used, what it does, and whether it is "on". Every room that
// has commands of its own adds them; a command that nobody added is disabled, because it "is not available yet".
//
//   static const TCommand commands[] = {
//       {{12120}, CanFormatText, [](const TCommandCall& call) { ... }, [](const TCommandCall& call) { return csOff; }},
//   };
//   AddCommands(commands);
#pragma once

#include <span>
#include <vector>

#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "formats/Document.h"

// By number of DisabledReasons (foundation/text/CommandTexts.h).
enum TDisabledReason : int {
  Enabled = -1,
  drNoDocument = 0,
  drNotModified = 1,
  drNoneModified = 2,
  drNotPageLayout = 3,
  drOnePage = 4,
  drNothingToUndo = 5,
  drNothingToRedo = 6,
  drNoSelection = 7,
  drOnlyRowEnds = 8,
  drNothingToPaste = 9,
  drSelectionVisible = 10,
  drMultiSelection = 11,
  drOneParagraph = 12,
  drTables = 13,
  drNoteEnd = 14,
  drComplexMarks = 15,
  drBreaks = 16,
  drClipNotes = 17,
  drNoClipNotes = 18,
  drNoFontCopied = 19,
  drNoParagraphCopied = 20,
  drFormatPainter = 21,
  drEditingHeader = 22,
  drPrintPreview = 24,
  drFullScreen = 25,
  drDraftNoLayout = 26,
  drOneDocument = 27,
  drNoHistory = 28,
  drFirstHeader = 29,
  drSeveralLinks = 30,
  drShowAddresses = 31,
  drSeveralNotes = 32,
  drSeveralLevels = 33,
  drTopListLevel = 38,
  drBottomListLevel = 39,
  drNoLevelStyle = 40,
  drNoBulletPicture = 41,
  drStyleList = 42,
  drFirstOfList = 43,
  drNoEarlierList = 44,
  drOneCell = 45,
  drCannotMerge = 46,
  drRowsApart = 47,
  drOneRowSelected = 48,
  drOneRow = 49,
  drNoColumnBlock = 50,
  drOtherCellCounts = 51,
  drOtherCellEdges = 52,
  drOneCellPerRow = 53,
  drNoBookmark = 60,
  drNeverSaved = 73,
  drNoFormatCopied = 74,
  drNoWindowToMinimize = 80,
  drNoWindowToRestore = 81,
  drNoFootnote = 77,
  drNoEndnote = 78,
  drNoNote = 79,
  drNoTable = 82,
  drNoPicture = 83,
  drInlinePicture = 84,
  drFewColors = 85,
  drNoSectionBreak = 86,
  drNoBullets = 87,
  drNoList = 88,
  drNoHeader = 89,
  drNotFirstRows = 90,
  drSpotOff = 100,
  drNoSuchDocument = 101,
  drCollapsedText = 103,
  drObjects = 104,
  drSeveralPictures = 105,
  drNoWrapPoints = 106,
  drNoFirstLetter = 107,
  drSeveralStyles = 108,
  drNothingToDelete = 109,
  drNotAvailable = 110,  // not built yet
  drInNotes = 111,
  drNoProject = 112,
  drTextFits = 113,
  drNoToolbars = 114,
  drClassicToolbars = 115,
  drNoWritingTime = 116,
  drNoCellsCopied,
  drNoColumnsCopied,
  drCaretNotInCell,
  drNotInFirstRow,
  drWildcards,
  drNoSearches,
  drNoHyperlink,
};

struct TCommandCall {
  int Id;
  TDoc* Target;  // null when no document is open
  TVarCommand_Param Param;
  TDoc& Doc() const { return *Target; }  // for commands whose test asks for one
};

struct TCommand {
  std::vector<int> Ids;  // one, or several that differ in a detail
  TDisabledReason (*Test)(const TCommandCall& call);
  void (*Run)(const TCommandCall& call);
  TCheckState (*Check)(const TCommandCall& call) = nullptr;
};

// A command added again is replaced.
void AddCommands(std::span<const TCommand> commands);
std::vector<int> ListCommands();  // all that can be executed, ascending
std::vector<int> Numbers(int first, int last, int step = 1);

// --- Sounds that go with commands; InterfaceHost plays them.
enum TEventSound : int {
  esNew = 2000,
  esOpened = 2020,
  esClosed = 2040,
  esSaved = 2060,
  esPrint = 2080,
  esPreview = 2100,
  esDeleted = 2300,
  esCopied = 2320,
  esPasted = 2340,
  esCut = 2360,
  esDate = 2460,
  esOvertype = 2520,
  esUndone = 2540,
  esRedone = 2560,
  esFullScreen = 3020,
  esAlignment = 4000,  // with the number of the alignment
  esBullets = 4100,
  esBold = 4200,
  esItalic = 4220,
  esUnderline = 4240,
  esPainted = 10080,
  esBreak = 12400,
};
void PlayEventSound(int event);

// --- Tests that many commands share
TDisabledReason Always(const TCommandCall& call);
TDisabledReason NeedsDocument(const TCommandCall& call);
TDisabledReason NeedsText(const TCommandCall& call);      // a document, and no objects selected
TDisabledReason CanFormatText(const TCommandCall& call);  // the same, and more than the ends of table rows
TDisabledReason NeedsTable(const TCommandCall& call);     // the caret or the selection is in one
TDisabledReason HasCopyableSelection(const TCommandCall& call);
TDisabledReason CanInsertBreak(const TCommandCall& call);  // not in notes and headers

// For commands that ask a function of CommandHost: as Test says, once somebody has given it.
template <auto Function, TDisabledReason (*Test)(const TCommandCall&) = NeedsDocument>
TDisabledReason With(const TCommandCall& call) {
  return CommandHost.*Function ? Test(call) : drNotAvailable;
}
