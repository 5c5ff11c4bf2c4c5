// The shapes of the mouse pointer: a few of the desktop's, the others drawn by the program (resources/cursors).
// A control's Cursor is one of these; TApp::GetCursor makes it.
#pragma once

// FBr, Hlt and FntClr: with the format painter, the highlighter, the font colour as tool.
// clang-format off
enum TCursor : int {
  crDefault,  // of the window: the arrow
  crArrow, crSizeNESW, crSizeNS, crSizeNWSE, crSizeWE, crWait, crNo, crDragText, crIBeam, crItCar, crSelLine, crDupText,
  crFBrNormCar, crFBrItCar, crFBrNormArr, crFBrSelLine, crHand, crFist, crMagnGlass, crLink,
  crHltNormCar, crHltItCar, crHltNormArr, crHltSelLine, crFntClrNormCar, crFntClrItCar, crFntClrNormArr, crFntClrSelLine,
  crFmtPick,
  crWhlScl00, crWhlScl01, crWhlScl02, crWhlScl10, crWhlScl11, crWhlScl12, crWhlScl20, crWhlScl21, crWhlScl22,
  crWhlScl11Stat, crDragRmv, crShiftHor, crSelBul, crFootnote, crHideWhiteSpace, crShowWhiteSpace,
  crSelectTableCell, crFBrSelCell, crHltSelCell, crFntClrSelCell,
  crSelectTableCol, crFBrSelCol, crHltSelCol, crFntClrSelCol,
  crHSplit, crVSplit, crMoveTable, crSpotlightCaret, crSelectPic, crMovePic, crMoveAnchor,
  crAddWrapPoint, crDelWrapPoint, crMoveWrapPoint, CursorCount
};
// clang-format on
