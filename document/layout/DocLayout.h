// A document laid out: its paragraphs broken into lines, the lines placed in boxes, the boxes on pages, and the pages
// on the surface that a window shows. Pages are made from the first on, and only as far as somebody asks.
//
// Where things are: ParLines.cpp and LineFormatter.cpp break paragraphs into lines, Pagination.cpp places lines,
// RangeLayout.cpp and TableLayout.cpp ranges and tables, PageBuilder.cpp fills a page, PageList.cpp makes pages.
#pragma once

#include <string>
#include <vector>

#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/DocModel.h"

// The widest, the tallest and the widest text of all pages: twips, and pixels at the zoom.
struct TPageExtent {
  int32_t Width = 0, Height = 0, TextWidth = 0;
  int32_t PixelWidth = 0, PixelHeight = 0;
};

struct TDraftMetrics {
  int32_t Margin = 0;     // left and right of the text, twips
  int32_t Width = 0;      // of the text, with the widest table and picture
  int32_t WrapWidth = 0;  // at which lines are wrapped when the window decides
  bool operator==(const TDraftMetrics&) const = default;
};

enum TZoomMode : uint8_t { zmPercent, zmPageWidth, zmTextWidth, zmWholePage, zmTwoPages };

// Finds the places where a word may be broken; the proofing tools install one.
class THyphenator {
 public:
  virtual ~THyphenator() = default;
  // The numbers of characters before each break; none when the word can't be broken or the language isn't known.
  virtual std::vector<int> GetBreakPositions(int32_t language, std::u16string_view word) = 0;
};
extern THyphenator* Hyphenator;  // null for none

// The line that the manual hyphenation asks about, and what the line formatter answers.
struct THyphenationQuery {
  TPar* Par = nullptr;  // null when no question is open
  int Line = 0;
  bool Found = false;  // the word at the line's end could be hyphenated
  TDocSpan Word;
  int SuggestedBreak = 0;  // characters of the word that fit on the line
};

class TDocLayout : public TDocModel {
 public:
  TDocLayout();
  ~TDocLayout() override;

  // --- Pages
  std::vector<std::unique_ptr<TPage>> Pages;
  int ScreenPageCount = 0;  // when the end was last reached
  int FieldPageCount = 0;   // what page-count fields show
  int PageCount() const { return static_cast<int>(Pages.size()); }
  // Makes the pages from one on again, until page `last` exists or everything is placed.
  void Paginate(int from, int last);
  void PaginateAll();
  void FreePages();
  void RewrapAll();    // every paragraph is wrapped again when it is next needed
  void ResetLayout();  // after a change of the page setup
  void FreeLayout();   // lines and pages; for the end
  bool IsLayoutComplete();
  bool IsMainTextPlaced();
  TPageExtent GetMaxPageExtent();
  const TDraftMetrics& GetDraftMetrics();
  TSection* GetPageSection(int page);
  TSection* GetSectionOfHeaders(int page);               // whose headers it shows, or those that this one inherits
  void UpdateSectionPages(TSection* section = nullptr);  // FirstPage and LastPage of one, or of all
  bool HasFloatingShapes();

  // --- The header or footer that is edited, on its page; null for the text
  TField* EditedField = nullptr;
  int32_t EditedPage = 0;
  TFragment GetEditedFieldRange() { return GetFieldRange(*EditedField); }
  TSection* GetHeaderSection(int par) override;

  // --- Pixels at the zoom (Zoom.cpp). DpiX and DpiY are the screen's, at the zoom.
  int32_t Zoom = 100;
  int32_t DpiX, DpiY;
  bool PrintPreview = false;
  int32_t TwipsToPixelsX(int32_t twips) const;
  int32_t TwipsToPixelsY(int32_t twips) const;
  RECT TwipsRectToPixels(const RECT& rect) const;
  int32_t TwipsPercentToPixelsX(int32_t twips, int32_t percent) const;
  int32_t TwipsPercentToPixelsY(int32_t twips, int32_t percent) const;
  int32_t PixelsToTwips(int32_t pixels) const;
  int32_t ScaleByZoom(int32_t value) const;
  int32_t HalfPointsToFontHeight(int32_t halfPoints) const;  // negative: a character height

  // --- Positions
  int32_t MeasureToPixels(int32_t measure) const;  // measuring units (Line.h) at the zoom
  // Finds the page and line of a position and lays out as far as that needs. For the start of a line see
  // TPar::LineAtOffset, which gets pos.Line as the lowest answer.
  void LocatePos(TDocPos& pos, bool afterBreak = false);
  void LocateParEnd(int par);
  TPage* GetPageOfLine(const TLine& line) const { return line.Box ? line.Box->Page : nullptr; }
  bool IsParPlacedToEnd(int par) const;

  // --- Changes
  void InvalidateFromPar(int par) override;
  void ParChanged(TPar& par) override;
  void NumberParChanged(TPar& par) override;
  bool LayOutInPlace(TPar& par);  // after a change that concerns only its lines; false when pages have to be made anew
  void RepaintPar(int par);       // its lines were wrapped again in their place

  // --- The formats with which lines begin
  int InternLineFormat(const TCharFormat& format) { return InternedFormats.Add(format); }
  const TCharFormat& GetLineFormat(int index) const { return InternedFormats[index]; }

  // --- Hyphenation asked for by hand
  THyphenationQuery HyphenationQuery;

  // --- The surface (PageArrangement.cpp): pages in rows, in pixels at the zoom, with estimated places for those that
  // are not laid out yet. A page's own place is its PixelRect.
  TZoomMode ZoomMode = zmPercent;
  bool SpotMode = false;             // only a band of the text is lit: there is half a screen of room above and below
  int32_t ScrollX = 0, ScrollY = 0;  // the window's top left corner on the surface
  int32_t ViewWidth = 0, ViewHeight = 0;
  void ArrangePages();
  int GetFitZoom();  // the percentage that the zoom mode asks for in this window
  int GetPagesPerRow() const { return pagesPerRow_; }
  RECT GetPageRect(int page) const;  // or the estimated place
  int GetFirstVisiblePage() const;
  int GetLastVisiblePage() const;  // perhaps not laid out yet
  int GetBestVisiblePage() const;

  // The pages as text: every box and line with its place. For tests, and for whoever wonders why a line is where it is.
  std::string DumpPages(int from = 0, int last = INT_MAX);

 protected:
  // --- What the layout asks of the layers above
  virtual SIZE GetWindowSize() const { return {}; }  // of the text view in pixels; nothing for a hidden document
  virtual void LayoutViewArea() {}                   // the window's bars may have come or gone
  virtual void PagesArranged() {}                    // the surface has another size: scroll bars, caret
  virtual void BoxGone(TBox* box) {}                 // forget it, if you remember it
  friend class TBox;
  friend class TPage;
  friend class TPageBuilder;

 private:
  // A header or footer gets the page numbers and other results that it shows on this page.
  void UpdatePageFieldsForPaint(TField& headerFooter, int page);
  void MakePage();
  void ExpandHeadingsAbove(int par);
  int FirstPageToRebuild(int par);
  void InvalidateFromPage(int page, int par);
  bool PatchLines(TPar& par);
  TDraftMetrics draftMetrics_;
  struct TArrangement;
  int32_t MeasureSlot(int page, bool hideBlanks);
  int32_t CropPage(TPage& page, bool hideBlanks, int32_t& cut);
  int RowAt(int32_t y) const;
  int TitleOffset() const;
  int pagesPerRow_ = 1;
  std::vector<int32_t> rowTops_;  // of the rows that have pages
  struct TRowsToCome {            // behind them, all alike
    RECT First;                   // the first one's first place
    int32_t Pitch;
    int Count;
  } rowsToCome_ = {};
};
