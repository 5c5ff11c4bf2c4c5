// Sections and their page setups. A section ends with a break at the end of a main-text paragraph, the last one with
// the text. Sections joined by continuous breaks share the page setup of the first of them. Lengths are twips.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "document/model/Positions.h"
#include "foundation/containers/Handles.h"
#include "foundation/managers/Formats.h"

class TDocModel;
class TField;

enum TLineNumberRestart : int32_t { lnEachPage, lnEachSection, lnContinuous };

// A setup with every member Unset stands for mixed values.
struct TPageSetup {
  int32_t Width = 11905, Height = 16838;
  int32_t Landscape = 0;
  int32_t Left = 1417, Right = 1417, Top = 1417, Bottom = 1417;
  int32_t HeaderDistance = 720, FooterDistance = 720;
  int32_t MirrorMargins = 0;       // of the whole document, like the next one
  int32_t EvenOddHeaders = 0;      // different headers on even and odd pages
  int32_t TitlePage = 0;           // a different header on the section's first page
  int32_t NoEndnotes = 0;          // endnotes are not collected at this section's end
  int32_t LineNumberInterval = 0;  // 0 no line numbers
  int32_t LineNumberDistance = 0;  // 0 automatic
  int32_t LineNumberStart = 1;
  int32_t LineNumberRestart = lnEachPage;

  int32_t TextWidth() const { return Width - Left - Right; }
  int32_t TextHeight() const { return Height - Top - Bottom; }
  bool operator==(const TPageSetup&) const = default;
};
void ClearPageSetup(TPageSetup& setup);
void ClampPageSetup(TPageSetup& setup);  // to a page that can hold text

enum TBreakKind : int32_t { sbContinuous, sbNextPage, sbEvenPage, sbOddPage };

struct TColumn {
  int32_t Width = 0, Spacing = 0;  // the space behind it
  bool operator==(const TColumn&) const = default;
};

struct TSectionFormat {
  static constexpr int MaxColumns = 64;

  int32_t BreakKind = sbNextPage;  // of the break that ends the section: how the next one starts
  int32_t ColumnCount = 1;
  int32_t EqualWidth = 1;
  int32_t ColumnSpacing = 720;              // of equal columns
  std::array<TColumn, MaxColumns> Columns;  // of unequal ones
  int32_t SeparatorLine = 0;
  bool operator==(const TSectionFormat&) const = default;
};

struct TColumnExtent {
  int32_t Start = 0, Width = 0, Spacing = 0;  // from the left margin
  int32_t Left = 0, Right = 0;                // with its half of the gaps at both sides
};
TColumnExtent GetColumnExtent(const TSectionFormat& format, const TPageSetup& setup, int column);
void FitColumnsToTextWidth(TSectionFormat& format, const TPageSetup& setup);  // unequal ones

// So many equal columns, or two of which one is half as wide as the other. Break and separator line are unset.
constexpr int NarrowLeftColumn = -1, NarrowRightColumn = -2;
TSectionFormat MakeColumnsPreset(int columns, const TPageSetup& setup);

enum TNotePosition : int32_t { npSectionEnd, npPageBottom, npBeneathText, npDocumentEnd };
enum TNoteRestart : int32_t { nrContinuous, nrEachSection, nrEachPage };

struct TNoteOptions {
  int32_t Position = npPageBottom;
  int32_t NumberStyle = 0;  // TListNumberStyle
  int32_t StartAt = 1;
  int32_t Restart = nrContinuous;
  bool operator==(const TNoteOptions&) const = default;
};

enum THeaderSlot { hsEvenHeader, hsHeader, hsEvenFooter, hsFooter, hsFirstHeader, hsFirstFooter, HeaderSlotCount };
constexpr bool IsFooterSlot(int slot) { return slot == hsEvenFooter || slot == hsFooter || slot == hsFirstFooter; }

// What one section can take from another.
struct TSectionSettings {
  TSectionFormat Format;
  TPageSetup PageSetup;
  int32_t PageNumberFormat = 0;  // TPageNumberFormat
  int32_t PageNumberStart = -1;  // -1 counts on
  TNoteOptions FootnoteOptions;
  TNoteOptions EndnoteOptions = {npDocumentEnd, 2, 1, nrContinuous};
  bool operator==(const TSectionSettings&) const = default;
};

// Where a page setup or section format can be applied.
enum TApplyScope : int { apWholeDocument, apFromHere, apSelection, apThisSection, apSelectedSections, ApplyScopeCount };
extern const std::array<const char*, ApplyScopeCount> ApplyScopeNames;  // French

class TSection : public TSectionSettings, public THandled<TSection> {
 public:
  explicit TSection(TDocModel& doc) : Doc(&doc) {}

  TDocModel* Doc;
  std::array<TField*, HeaderSlotCount> HeaderFooters = {};  // by THeaderSlot, null for none
  bool IsAnnex = false;  // came in among others: those behind it go on with the headers before it

  // Kept by TDocModel::UpdateSectionRanges.
  int32_t Index = 0;
  int32_t FirstPar = 0, LastPar = 0;

  // Kept by the pagination.
  int32_t PageCount = 1;
  int32_t FirstPage = 0, LastPage = 0;
  bool EndsPageForFootnotes = false;  // the next one would continue the page, but for notes at its foot

  std::u16string FileMasterPage;  // of the reader

  void AssignFormat(const TSectionSettings& other) { static_cast<TSectionSettings&>(*this) = other; }
  TColumnExtent GetColumnExtent(int column) const;  // within the page setup that governs the section
  TField* GetShownHeader(size_t slot) const;        // its own, or else the inherited one; null for none
  TField* GetInheritedHeader(size_t slot) const;
  bool EndsBefore(const TDocPos& pos) const;
};
