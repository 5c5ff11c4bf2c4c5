// What a ruler shows: taken from the document, compared with what was shown last, and changed in place by a drag.
// It holds only what concerns a ruler of its direction, so that equal states look the same.
#pragma once

#include <array>
#include <vector>

#include "document/model/Sections.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Units.h"
#include "platform/Types.h"

class TDoc;

struct TIndents {
  int32_t First = 0, Left = 0, Right = 0;
  bool operator==(const TIndents&) const = default;
};

// Lengths are twips, unless they are said to be pixels of the ruler.
struct TRulerState {
  bool Vertical = false;
  SIZE Size{};                     // pixels
  int PageStart = 0, PageEnd = 0;  // the caret's page along the ruler, pixels
  int Dpi = 96;                    // at the zoom
  TMeasureUnit Unit = muCentimetres;
  std::array<COLORREF, ColorRoleCount> Colors{};
  TPageSetup PageSetup;   // with the side margins as this page has them
  bool Mirrored = false;  // they were exchanged for it

  // --- The horizontal one
  int32_t DraftMargin = Unset;  // set in the draft views, which have no margins to drag
  TSectionFormat Section;
  int Column = 0;
  TIndents Indents;  // where they are mixed, those of the first paragraph
  bool MixedLeft = false, MixedRight = false;
  int32_t Tabs = 0;  // index of their table; Unset when mixed
  int32_t DefaultTabWidth = 0;
  int TabKind = 0;  // that a click adds
  bool RowEndOnly = false;
  // From the left edge of the column's text: where the text of one cell ends, and that of the next begins.
  std::vector<std::pair<int32_t, int32_t>> CellBounds;
  int32_t CellLeftInset = 0, CellRightInset = 0;  // of the caret's cell, from the edges of the column's text

  // --- The vertical one
  enum TEdited : uint8_t { Body, Header, Footer } Edited = Body;
  bool HidesWhiteSpace = false;

  bool operator==(const TRulerState&) const = default;
  bool IsDraft() const { return DraftMargin != Unset; }
};

extern int CurrentTabKind;  // TTabKind, up to tkBar; for all documents

// The state of a ruler that has these bounds in the document's window. It lays out nothing.
TRulerState TakeRulerState(TDoc& doc, bool vertical, const RECT& bounds);
