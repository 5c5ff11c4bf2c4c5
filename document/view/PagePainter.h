// Draws pages on any device: the lines with their decorations, tables, shapes, headers and footers. On the screen's
// back buffer it also shows what belongs to editing (formatting marks, handles, boundaries) and gathers the areas of
// selected text, which whoever paints the window then tints.
//
// Positions are device pixels. Text is drawn with the fonts that the layout measured with, scaled by the device
// context, so that every letter stands where the layout put it, at any zoom and on paper.
//
// Where things are: BoxPainting.cpp pages, boxes and cells; TableBorders.cpp and BorderLines.cpp; LinePainting.cpp
// text; Decorations.cpp what lies under, over and round it; FormattingMarks.cpp; PageMarks.cpp what belongs to editing
// a page.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "document/layout/Box.h"
#include "document/layout/FormatFonts.h"
#include "document/layout/Line.h"
#include "document/model/Borders.h"
#include "document/view/DocView.h"
#include "foundation/graphics/ServiceBitmap.h"
#include "foundation/managers/Colors.h"

// What is tinted: the selection, frames round selected shapes, the places of a second selection, other occurrences of
// the selected text, and what a search has found.
enum THighlightLayer { hlSelection, hlShapeFrames, hlProtected, hlOccurrences, hlFindHits, HighlightCount };

// When fields are shaded, as the options have it.
enum TFieldShading : uint8_t { fsNever, fsSelected, fsAlways };
bool IsFieldSelected(TDocView& doc, const TField& field);  // the caret is in it, or selected text

class TPagePainter {
 public:
  // With a screen, dc is its context. Nothing outside the clip rectangle needs to be drawn.
  TPagePainter(TDocView& doc, HDC dc, const RECT& clip, TServiceBitmap* screen = nullptr);
  ~TPagePainter();
  TPagePainter(const TPagePainter&) = delete;
  TPagePainter& operator=(const TPagePainter&) = delete;

  void PaintPage(TPage& page, int x, int y);  // its top left corner

  HRGN GetHighlight(int layer) const { return regions_[static_cast<size_t>(layer)]; }  // null for nothing

 private:
  // A line on the device.
  struct TPlace {
    TLine& Line;
    int X, Top;        // of the text column, and of the line
    int Height;        // down to the next line
    int Baseline;      // y
    bool Dimmed;       // outside the spot, or the other of the main text and the headers is being edited
    TDocColor Ground;  // the colour behind the text
  };
  struct TUnderlineRun {
    int From, To;  // boundaries of the line
    int Baseline, Ascent;
    TCharFormat Format;
  };
  // Drawing inside a rectangle only, until it goes.
  class TClip {
   public:
    TClip(TPagePainter& painter, const RECT& rect);
    ~TClip();
    TClip(const TClip&) = delete;
    TClip& operator=(const TClip&) = delete;

   private:
    TPagePainter& painter_;
    const RECT before_;
  };

  void PrepareContext();  // for text; drawing a picture changes it
  bool OnScreen() const { return screen_ != nullptr; }
  COLORREF PaletteColor(TColorRole role) const { return ColorManager->ActivePalette()[role]; }
  COLORREF AutoTextColor(bool dimmed) const;  // of borders and lines
  void Fill(const RECT& rect, COLORREF color);
  // Neighbours of one colour are filled as one: where two fills meet, a PDF file shows a light line.
  struct TFill {
    RECT Rect;
    COLORREF Color;
    int32_t Style = bsSingle;  // a TBorderStyle, for the line of a border
    bool Down = false;         // which runs along the y axis
    int Origin = 0;            // where its pattern begins
  };
  using TFills = std::vector<TFill>;
  void FillJoined(const TFills& fills);
  void FillDashed(const RECT& line, bool down, int origin, std::span<const int> dashes, COLORREF color);
  void Frame(const RECT& rect, int thickness, COLORREF color);  // along its inside
  bool IsOutside(const RECT& rect, int slack = 5) const;        // of what must be drawn
  void AddHighlight(int layer, const RECT& rect);
  int Pixels(int32_t measure) const { return doc_.MeasureToPixels(measure); }

  // --- Boxes (BoxPainting.cpp)
  struct TCellPlace {
    TCellBox* Cell;
    RECT Rect;
  };
  void PaintMargins(TPage& page, const RECT& area);
  void PaintBox(TBox& box, int x, int y);
  void PaintChildren(TBox& box, int x, int y);
  void PaintLines(TBox& box, int x, int y);
  std::vector<TCellPlace> PlaceCells(TTableBox& table, int x, int y);
  void PaintTable(TTableBox& table, int x, int y);  // without its borders
  void PaintCellGrounds(const std::vector<TCellPlace>& cells);
  void PaintCell(const TCellPlace& place);
  bool IsCellSelected(const TCellBox& cell, int layer) const;
  bool Overflows(TCellBox& cell) const;
  TDocColor GetCellShading(const TCellBox* cell) const;
  void PaintNoteSeparator(const TBox& box, int x, int y);
  void PaintColumnLines(const TBox& area, int x, int y);
  void PaintShapes(TPage& page, int x, int y, bool headers, bool behind);
  void PaintShape(TShape& shape, const RECT& rect, const RECT& page);
  void PaintBorders(TTableBox& table, const std::vector<TCellPlace>& cells, bool dimmed);  // TableBorders.cpp

  // --- Lines (LinePainting.cpp)
  TPlace PlaceLine(TLine& line, int x, int top, TDocColor cellShading) const;
  void PaintText(const TPlace& place);
  void PaintRun(const TPlace& place, int at, std::u16string_view text);
  void AddStrokes(const TPlace& place, int from, int to);
  void PaintCapitals(const TPlace& place, int at, std::u16string_view text);
  void PaintGlyphs(const TPlace& place, int at, std::u16string_view text, const TFormatFont& font);
  void PaintCode(const TPlace& place, int at, const TContentItem& item);
  void PaintTab(const TPlace& place, int at);
  void PaintNoteMark(const TPlace& place, int at, int32_t unit);
  void PaintListNumber(const TPlace& place);
  void PaintLineNumber(const TPlace& place);
  void UseFormat(const TPlace& place);
  int RunBaseline(const TPlace& place, const TFormatFont& font) const;
  COLORREF GetTextColor(const TPlace& place) const;
  // The text's first character stands so many measuring units behind x.
  void DrawGlyphs(const TSharedFont& font, COLORREF color, int x, int32_t offset, int baseline,
                  std::u16string_view text, const int* advances);
  // A text of the program's own; returns its width in pixels.
  int DrawLabel(const TCharFormat& format, COLORREF color, int x, int baseline, std::u16string_view text,
                bool rightAligned = false);

  // --- Under, over and round the text (Decorations.cpp, BorderLines.cpp)
  void AddParShading(const TPlace& place, TFills& fills) const;
  void PaintBackground(const TPlace& place);
  void PaintDecorations(const TPlace& place);
  void AddParLines(const TPlace& place, TFills& fills) const;  // borders and bar tabs
  RECT GetParFrame(const TPlace& place, bool& first, bool& last) const;
  void AddParBorders(const TPlace& place, TFills& fills) const;
  void FillBorder(const TFill& fill);
  int GetInkEnd(const TLine& line) const;  // the boundary behind its last character that is seen
  RECT GetHighlightRect(const TPlace& place, int from, int to) const;
  void PaintHighlights(const TPlace& place);
  void PaintFieldShading(const TPlace& place);
  void AddSelectedText(const TPlace& place);
  void PaintInlineShapes(const TPlace& place);
  void PaintStrike(const TPlace& place, int from, int to, int baseline, int ascent);
  void AddUnderline(const TPlace& place, int from, int to, int baseline, int ascent);
  void PaintUnderlines(const TPlace& place);
  void PaintUnderline(const TUnderlineRun& run, int x1, int x2, int y, COLORREF color);
  void PaintSpellMarks(const TPlace& place);

  // --- Formatting marks (FormattingMarks.cpp)
  COLORREF MarkColor(const TPlace& place) const;
  void PaintMark(const TPlace& place, int at, char16_t code);  // in the place of a character
  void PaintBreakMark(const TPlace& place, int at, const TContentItem& item);
  void PaintLineBreakMark(const TPlace& place, int at);
  void PaintTabMark(const TPlace& place, int at);
  void PaintFieldMark(const TPlace& place, int at, const TContentItem& item);
  void PaintParMarks(const TPlace& place);  // left of the text: a heading's button, the paragraph's page rules

  // --- What belongs to editing a page (PageMarks.cpp)
  void PaintPageMarks(TPage& page, const RECT& area);
  void PaintBoundaries(const TPage& page, const RECT& area);
  void PaintHeaderLabels(TPage& page, const RECT& area);
  void PaintTableHandles(TPage& page, const RECT& area);
  void PaintInsertMarker(TPage& page);
  void PaintShapeHandles(const TPage& page, const RECT& area);
  void PaintAnchorMark(const TPage& page, int dx, int dy);

  TDocView& doc_;
  const HDC dc_;
  TServiceBitmap* const screen_;
  RECT clip_;
  const RECT screenBounds_;  // before
  POINT origin_{};           // the context's own viewport origin
  const bool showMarks_;
  std::array<const TCompoundFragment*, HighlightCount> highlights_{};  // null for those with nothing to show
  std::array<HRGN, HighlightCount> regions_{};
  bool highlightsText_ = true;  // not in a header that is shown on another page than the one edited

  // The format in force while a line is drawn
  TCharFormat format_;
  bool formatStale_ = true;
  TFormatFont font_, smallFont_;  // of the lower-case letters of small capitals
  bool capitals_ = false;
  COLORREF color_ = 0;
  TRegFont* symbolFont_ = nullptr;  // of a SYMBOL field, for one character
  std::vector<TUnderlineRun> underlines_;
  std::vector<int> advances_;
  std::u16string scratch_;
};
