// What can have a sound. Code names an event by its number, a scheme's file by its name in capitals.
#pragma once

#include <string_view>

enum TEventSound : int {
  esStart = 200,
  esExit = 220,
  esBarMenu = 400,
  esBarList = 410,
  esWarning = 1000,  // the four kinds of message boxes
  esError = 1001,
  esInformation = 1002,
  esConfirmation = 1003,
  esNew = 2000,
  esOpened = 2020,
  esClosed = 2040,
  esSaved = 2060,
  esRecoveryCopy = 2065,
  esRecoveryCopiesFound = 2070,
  esRecovered = 2075,
  esPrint = 2080,
  esPreview = 2100,
  esEmail = 2120,
  esStatistics = 2160,
  esMisspelled = 2180,
  esWordCompletion = 2190,
  esAutocorrect = 2200,
  esDeleted = 2300,
  esCopied = 2320,
  esPasted = 2340,
  esCut = 2360,
  esClipNoteAdded = 2380,
  esClipNoteCut = 2385,
  esClipNotesCleared = 2400,
  esClipNotesPasted = 2420,
  esDate = 2460,
  esTextFound = 2500,
  esOvertype = 2520,
  esUndone = 2540,
  esRedone = 2560,
  esCalculated = 2660,
  esFullScreen = 3020,
  esAlignment = 4000,  // with the number of the alignment
  esBullets = 4100,
  esBold = 4200,
  esItalic = 4220,
  esUnderline = 4240,
  esDocActivated = 4400,
  esHelp = 8300,
  esAbout = 9000,
  esDragStarted = 10000,
  esDropped = 10020,
  esHandCapture = 10040,
  esHandRelease = 10060,
  esPainted = 10080,
  esZoomOut = 10100,
  esZoomIn = 10120,
  esLink = 10140,
  esTabKind = 11000,
  esRulerMargin = 11020,
  esRulerIndent = 11040,
  esTabPlaced = 11060,
  esTabDragged = 11080,
  esKey = 12000,        // stands for all up to esLastKey that have no sound of their own
  esLetterKey = 12100,  // with the letter's place in the alphabet, from 0
  esDigitKey = 12200,   // with the digit
  esSpace = 12300,
  esBreak = 12400,
  esCapsLock = 12420,
  esNumLock = 12430,
  esLastKey = 12450,
  esOvertypingKey = 12460,
  esLockWarning = 12470,
  esMarginBell = 12500,
  esClick = 13000,
  esDoubleClick = 13100,
  esTargetReached = 15000,
};

int EventIdFromName(std::string_view name);  // "SAVEDOC"; -1 when there is no such name
// The event whose switch and own sound hold for this one: esKey for the keys, esClick for the double click.
int GetEventGroup(int event);
