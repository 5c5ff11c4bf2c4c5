// One laid-out line: which characters of a paragraph it holds, where each of them stands, and its place on a page.
// A paragraph owns its lines, in reading order; the box that shows a line only points to it.
//
// Units: widths, heights and tops are twips. Horizontal positions inside a line are measuring units: sixteenths of a
// screen pixel at 100 % (foundation/managers/Measures.h).
#pragma once

#include <cstdint>
#include <memory>

#include "document/layout/LinePositions.h"
#include "foundation/containers/Pooled.h"

class TBox;
class TCompoundFragment;
class TField;
class TPar;
struct TTabStop;
struct TFragment;

enum TLineFlag : uint32_t {
  lfHyphenEnd = 0x1,           // ends inside a word: a hyphen is shown
  lfRelativePicture = 0x4,     // holds a picture sized relative to the text, and nothing else
  lfHorizontalRule = 0x8,      // holds a horizontal rule, and nothing else
  lfFieldShading = 0x10,       // may hold fields to shade; the painter clears it when there is none
  lfSectionBreak = 0x20,       // holds a section break
  lfHighlight = 0x40,          // holds highlighted text
  lfBesideShape = 0x80,        // a piece of a row that flows beside floating shapes
  lfRowStart = 0x100,          // the first piece of such a row
  lfFirstRow = 0x200,          // a piece of the paragraph's first row, beside shapes
  lfLastRow = 0x400,           // a piece of the paragraph's last row, beside shapes
  lfFlowPlaced = 0x800,        // Top was fixed while flowing beside shapes
  lfJoinedNext = 0x1000,       // the next paragraph, a lone section break, stands on this line's row
  lfJoinedPrevious = 0x2000,   // a lone section break that stands at the end of the previous line
  lfBreakBeforeMark = 0x4000,  // ends its page by a page break in front of the paragraph mark
  lfDropCapLine = 0x10000,     // the drop cap of its paragraph
  lfCutShort = 0x20000,        // ends where it had to: what follows goes with a floating shape to the next page
  lfNoteRefs = 0x40000,        // may hold references to notes
  lfPlacement = lfBesideShape | lfRowStart | lfFirstRow | lfLastRow | lfFlowPlaced,
};

// The width of a line that is never broken: a list number, a label.
constexpr int32_t NoWidthLimit = 1 << 26;

class TLine : public TPooled {
 public:
  explicit TLine(TPar* par) : Par(par) {}
  ~TLine();
  TLine(const TLine&) = delete;
  TLine& operator=(const TLine&) = delete;

  TPar* Par;
  int32_t Index = 0;  // in the paragraph
  int32_t Row = 0;    // pieces of one row, on both sides of a floating shape, share it
  uint32_t Flags = lfFieldShading;

  int32_t FirstChar = 0, CharCount = 0;  // character positions of the paragraph
  int32_t FirstUnit = 0, UnitCount = 0;  // the same in the paragraph's content
  char16_t FirstCode = 0, LastCode = 0;  // of its first and last character, as in the paragraph's plain text
  int32_t StartFormat = 0;               // the character format at the start, see TDocLayout::GetLineFormat

  int32_t Width = 0;                // available width, twips
  int32_t Height = 0;               // twips, with the space above and below
  int32_t Ascent = 0, Descent = 0;  // measuring units
  int32_t TextAscent = 0;           // without objects and raised text
  TLinePositions Positions;         // x of the CharCount + 1 character boundaries, measuring units

  // Its place. Box->Lines[BoxIndex] is this line as long as Box is set.
  TBox* Box = nullptr;
  int32_t BoxIndex = 0;
  int32_t Top = 0;         // twips, in the box
  int32_t LineNumber = 0;  // 0 when it shows none

  int32_t EndChar() const { return FirstChar + CharCount; }
  int32_t EndUnit() const { return FirstUnit + UnitCount; }
  bool Has(uint32_t flags) const { return (Flags & flags) != 0; }
  bool IsLastOfPar() const;

  // Where character boundary n (0 to CharCount) stands, from the left edge of the text column.
  int32_t GetPixelX(int32_t n) const;  // at the document's zoom
  int32_t GetTwipsX(int32_t n) const;
  // The boundary nearest to a pixel; on the paragraph's last line never behind the paragraph mark.
  int32_t CharIndexAtX(int32_t pixelX) const;
  // The characters between the pixel bounds of a column selection.
  void GetColumnBlockChars(int32_t low, int32_t high, int32_t& from, int32_t& to) const;

  void SetHeight();                // from its measures, the paragraph's line spacing and the space above and below
  int32_t GetSpaceAbove() const;   // twips above a paragraph's first row: spacing and border
  int32_t GetPixelHeight() const;  // at the zoom, without a gap to the next row; at least 1

  bool EndsWithBreak() const;      // column, line or page break
  bool EndsWithPageBreak() const;  // what follows starts a new page or column
  bool IsBreakOnly() const;        // nothing but such a break
  bool HasVisibleContent() const;  // the paragraph's first line that holds more than a break
  bool ShowsListNumber() const;
  bool HasRelativePicture(TBox* box) const;  // such a picture that takes a page of its own
  TTabStop GetTabStop(int32_t n) const;      // the one to which the tab at character n leads

  TLine* FirstOfRow();
  TLine* LastOfRow();
  TFragment GetFragment() const;
  // The ranges (a selection's) that overlap the line; false when none does.
  bool FindSelectedFragments(const TCompoundFragment& ranges, int& first, int& last) const;
  // The last reference to a footnote or endnote that ends in the line, or null.
  const TField* GetLastNoteRef(bool endnote) const;
  // Adds the ranges of the footnote or endnote texts referenced in the line.
  void CollectFieldRanges(bool endnotes, std::unique_ptr<TCompoundFragment>& fragments) const;

  void Detach();                 // takes it out of its box
  void TakePlaceOf(TLine& old);  // of a line with the same height
};
