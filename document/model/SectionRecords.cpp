// Page setups and column layouts by themselves; what sections there are is Sections.cpp's.
#include <algorithm>
#include <cstdlib>

#include "document/model/DocModel.h"
#include "document/model/PageMeasures.h"
#include "document/model/Sections.h"

void ClearPageSetup(TPageSetup& setup) {
  setup.Width = setup.Height = setup.Landscape = Unset;
  setup.Left = setup.Right = setup.Top = setup.Bottom = setup.HeaderDistance = setup.FooterDistance = Unset;
  setup.MirrorMargins = setup.EvenOddHeaders = setup.TitlePage = setup.NoEndnotes = Unset;
  setup.LineNumberInterval = setup.LineNumberDistance = setup.LineNumberStart = setup.LineNumberRestart = Unset;
}

void ClampPageSetup(TPageSetup& setup) {
  const auto clamp = [](int32_t& value, int32_t low, int32_t high) { value = std::clamp(value, low, high); };
  clamp(setup.Width, 1440, 31680);
  clamp(setup.Height, 1440, 31680);
  // The order counts: each bound uses values already clamped, and at least 180 stay free between
  // the margins. With a width of 12240 and both margins at 7000, the left one stays and the right
  // one becomes 5060.
  clamp(setup.Left, 0, setup.Width - 180);
  clamp(setup.Right, 0, setup.Width - 180 - setup.Left);
  clamp(setup.Top, 0, setup.Height - 180);
  clamp(setup.Bottom, 0, setup.Height - 180 - setup.Top);
  clamp(setup.HeaderDistance, 0, setup.Height * 40 / 100);
  clamp(setup.FooterDistance, 0, setup.Height * 40 / 100);
}

static bool Differ(const TPageSetup& a, const TPageSetup& b, std::initializer_list<int32_t TPageSetup::*> measures) {
  constexpr int32_t Rounding = 20;  // each program rounds an A4 page in its own way
  return std::ranges::any_of(measures,
                             [&](const auto measure) { return std::abs(a.*measure - b.*measure) > Rounding; });
}

// A square page counts as upright.
bool LieOtherwise(const TPageSetup& a, const TPageSetup& b) { return (a.Width > a.Height) != (b.Width > b.Height); }

bool HaveOtherPaper(const TPageSetup& a, const TPageSetup& b) {
  return Differ(a, b, {&TPageSetup::Width, &TPageSetup::Height});
}

bool HaveOtherMeasures(const TPageSetup& a, const TPageSetup& b) {
  return HaveOtherPaper(a, b) ||
         Differ(a, b, {&TPageSetup::Left, &TPageSetup::Right, &TPageSetup::Top, &TPageSetup::Bottom});
}

TColumnExtent GetColumnExtent(const TSectionFormat& format, const TPageSetup& setup, int column) {
  const int count = std::clamp(format.ColumnCount, 1, TSectionFormat::MaxColumns);
  // A column out of range gets the nearest one there is.
  const int n = std::clamp(column, 0, count - 1);
  TColumnExtent extent;
  int32_t gapBefore = 0;
  if (format.EqualWidth != 0 || count == 1) {
    const int32_t width = setup.TextWidth();
    // All gaps together take at most seven tenths of the text width: with 9000 and three columns,
    // each gets up to 3150.
    if (count > 1) extent.Spacing = std::clamp(format.ColumnSpacing, 0, std::max(0, width * 7 / 10 / (count - 1)));
    // With a width of 9000, three columns and gaps of 720, each column is 2520 wide, and the last
    // one starts at 6480.
    extent.Width = std::max(0, (width - extent.Spacing * (count - 1)) / count);
    extent.Start = n * (extent.Width + extent.Spacing);
    gapBefore = extent.Spacing;
  } else {
    for (int i = 0; i <= n; i++) {
      const TColumn& own = format.Columns[static_cast<size_t>(i)];
      // The extent still holds the column before, whose width and gap must be added before the
      // lines below replace them.
      if (i > 0) extent.Start += extent.Width + extent.Spacing;
      gapBefore = extent.Spacing;
      extent.Width = own.Width;
      extent.Spacing = own.Spacing;
    }
  }
  // Left and Right reach to the middle of the gaps, so that neighbours meet: with columns of 2520
  // and gaps of 720, the first ends at 2880 and the second begins there. The outer edges get
  // nothing added.
  extent.Left = extent.Start - (n > 0 ? gapBefore / 2 : 0);
  extent.Right = extent.Start + extent.Width + (n < count - 1 ? extent.Spacing / 2 : 0);
  return extent;
}

TSectionFormat MakeColumnsPreset(int columns, const TPageSetup& setup) {
  TSectionFormat format{.BreakKind = Unset, .ColumnCount = columns, .SeparatorLine = Unset};
  // Above 0 the argument is a plain number of columns. Anything else gives two unequal ones, the
  // narrow one on the left only for NarrowLeftColumn.
  if (columns > 0) return format;
  // One third and two thirds of what the gap leaves: a text width of 9720 and a gap of 720 give
  // 3000 and 6000.
  const int32_t narrow = (setup.TextWidth() - format.ColumnSpacing) / 3;
  format.ColumnCount = 2;
  format.EqualWidth = 0;
  format.Columns[0] = {columns == NarrowLeftColumn ? narrow : 2 * narrow, format.ColumnSpacing};
  format.Columns[1] = {columns == NarrowLeftColumn ? 2 * narrow : narrow, 0};
  return format;
}

void FitColumnsToTextWidth(TSectionFormat& format, const TPageSetup& setup) {
  const int count = std::clamp(format.ColumnCount, 1, TSectionFormat::MaxColumns);
  if (count == 1 || format.EqualWidth != 0) return;
  int64_t widths = 0, spacings = 0;
  for (int i = 0; i < count; i++) {
    widths += format.Columns[static_cast<size_t>(i)].Width;
    // The spacing behind the last column takes no room, and isn't counted.
    if (i < count - 1) spacings += format.Columns[static_cast<size_t>(i)].Spacing;
  }
  const int64_t room = std::max<int64_t>(0, setup.TextWidth() - spacings);
  if (widths == room) return;
  for (int i = 0; i < count; i++) {
    int32_t& width = format.Columns[static_cast<size_t>(i)].Width;
    // Gaps stay, and widths keep their proportions: 2000 and 4000 in a room of 9000 become 3000
    // and 6000. When the widths add up to 0, the columns share the room equally.
    width = static_cast<int32_t>(widths > 0 ? width * room / widths : room / count);
  }
}

TColumnExtent TSection::GetColumnExtent(int column) const {
  return ::GetColumnExtent(Format, Doc->GetPageSetupSection(*this)->PageSetup, column);
}

// The end is exclusive: a position exactly there already lies behind the section.
bool TSection::EndsBefore(const TDocPos& pos) const { return pos >= Doc->GetParEndPos(LastPar); }
