// What lies under a point of a document window. TDocForm::HitTest finds it all in one pass; whoever asks then takes the
// first thing that matters to him.
#pragma once

#include "document/view/DocView.h"

struct THitInfo {
  // --- Text
  bool HasPos = false;
  TDocPos Pos;                // the place for a caret, with its page and line
  TDocPos CharPos;            // the character whose cell holds the point
  TDocPos PrevCharPos;        // the last that begins left of the point; Offset is -1 when that is a blank
  int32_t Page = -1;          // under the point
  int32_t LineX = 0;          // of the point in its line, pixels
  bool InLine = false;        // at the line's height
  bool InLineExtent = false;  // between its first and last character
  bool OnSelection = false;
  // In the margin left of its text, or on what the next two name.
  bool InSelectionBar = false;
  bool OnListNumber = false;
  bool OnCollapseButton = false;
  bool OutsideSpot = false;  // of the lit text, when there is one
  bool InPageGap = false;    // just above a page
  TPar* HoverPar = nullptr;  // a heading
  TBox* Box = nullptr;       // the innermost one
  TBox* LineBox = nullptr;   // the nearest with lines
  // On the header or footer of its page, or where one would stand; the field is null when there is none yet.
  bool InMargin = false;
  TField* HeaderFooter = nullptr;

  // --- What the text holds there
  TDocSpan Url;
  bool OnUrl = false;
  TField* Field = nullptr;  // without indexes and links
  TField* LinkField = nullptr;
  TField* NoteRef = nullptr;
  TField* NoteMark = nullptr;
  TShape* Object = nullptr;  // an inline one
  RECT ObjectRect{};         // on the surface
  int ObjectHandle = 0;      // 1 to 8, from the top left corner, row by row

  // --- Floating shapes
  TShape* Shape = nullptr;
  TShape* HandleShape = nullptr;
  int ShapeHandle = 0;
  bool OnAnchorMark = false;
  int WrapVertex = -1;
  int WrapSegment = -1;
  POINT ShapePoint;  // in units of the wrap polygon

  // --- Tables
  TTableBox* Table = nullptr;  // near the point
  TCellBox* Cell = nullptr;
  bool OnTableMoveHandle = false;
  bool OnTableSizeHandle = false;
  bool InCellZone = false;    // at the left edge of a cell: selects it
  bool InColumnZone = false;  // above a first row
  bool InRowZone = false;     // left of a row
  enum TBorder : uint8_t { NoBorder, LeftBorder, RightBorder, BottomBorder } CellBorder = NoBorder;
  TCellBox* BorderCell = nullptr;

  TTableInsertMarker Marker;

  bool InTableZone() const { return InCellZone || InColumnZone || InRowZone; }
  bool HasLink() const { return LinkField || (Field && Field->HasHyperlinkSwitch()); }
};

RECT GetBoxRect(const TBox& box);  // on the surface
