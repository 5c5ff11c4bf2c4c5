// The subjects of the help: what a dialog names as its HelpContext, and what ShowHelpTopic takes. The page of each is
// given by resources/help/Contents.txt.
#pragma once

#include "ui/framework/dialogs/DialogTopics.h"

enum THelpTopic : int {
  htContents = 1,

  // --- Documents and files
  htSaveAsWeb = 3100,
  htPrint = 4100,
  htBackups = 31000,
  htWindows = 35000,
  htFolderHistory = 37400,
  htEbook = 37610,
  htFiles = FileDialogTopic,  // opening and saving, the formats, the file dialogs and their preview
  htTextConversion = 700110,
  htEncryption = 700120,
  htTemplates = 700130,
  htDocProperties = 700140,
  htFavorites = 700150,
  htProjects = 700160,
  htBatchConversion = 700170,
  htPageSetup = 700180,
  htBothSides = 700190,  // also booklets, and the wizard that learns the printer
  htEnvelopes = 700200,
  htAddressBook = 700210,

  // --- Writing
  htWordCompletion = 20010,
  htWritingTarget = 20030,
  htFastNavigation = 37800,
  htBrowseObjects = 37900,
  htOccurrences = 234000,
  htTyping = 700300,  // also selecting, dragging, undoing
  htClipboard = 700310,
  htClipNotes = 700320,
  htClipLibrary = 700330,
  htFindReplace = 700340,
  htGoTo = 700350,
  htSpelling = 700360,
  htAutocorrect = 700370,
  htHyphenation = 700380,
  htThesaurus = 700390,
  htProtection = 700400,
  htSort = 700410,
  htCalculator = 700420,
  htStatistics = 700430,

  // --- Formatting
  htFont = 9000,
  htFontOfPainter = 9100,
  htParagraph = 10000,
  htParagraphOfPainter = 10100,
  htColumns = 15100,
  htLanguage = 16000,
  htTabs = 700500,
  htBorders = 700510,
  htLists = 700520,
  htStyles = 700530,
  htFormatPainter = 700540,  // also the format palette
  htDropCap = 700550,
  htSections = 700560,
  htHeaders = 700570,  // also page numbers

  // --- Inserting
  htPictures = 19000,
  htTables = 700600,
  htSymbols = 700610,
  htDateTime = 700620,
  htFields = 700630,
  htBookmarks = 700640,
  htHyperlinks = 700650,
  htNotes = 700660,
  htTableOfContents = 700670,
  htIndex = 700680,
  htHorizontalRule = 700690,

  // --- The window
  htControlBoard = 222100,
  htToolbars = 223000,
  htDocumentBar = 223100,
  htRulers = 223200,
  htViews = 700700,     // also zoom, spot, full screen, split view
  htHeadings = 700710,  // folding them, and the document map
  htStatusBar = 700720,

  // --- Making it one's own
  htHotKeys = 21900,
  htSounds = 23000,
  htMeasurements = 24550,
  htWizard = 38000,
  htInstallTo = 232000,
  htFactorySettings = 233000,
  htOptions = 700800,
  htColors = ColorDialogTopic,  // of the interface, and the palette
  htUserFolder = 700820,
  htUpdate = 700830,
  htCommandLine = 700840,

  // --- Pages that have a command of the same number, or are made from the tables of commands
  htKeys = 100070,
  htSupport = 100090,
  htCommands = 700900,
};
