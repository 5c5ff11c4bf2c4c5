/*
 * Finds the widths of table columns from what the page states and from how wide the content is.
 * MeasureText gives the longest word and line of a paragraph, for use in the cells' content.
 * FitColumns takes all cells through TFitting twice, first to collect what the columns hold and
 * then to apply stated widths, since open columns share a width by their content. Finish fills the
 * columns still open, shrinks the table into the room and gives long words their space.
 */
#include "formats/interchange/html/ColumnWidths.h"

#include <algorithm>
#include <numeric>

#include "document/layout/FormatFonts.h"
#include "document/layout/LineFormatter.h"
#include "foundation/text/Text.h"

namespace html {
namespace {

constexpr int32_t NarrowestColumn = 180, TabWidth = 720;
constexpr int32_t Endless = 1'000'000;  // no line is longer, so that sums of columns stay within their type

int32_t Sum(const std::vector<TTextWidth>& columns, int32_t TTextWidth::*part) {
  return std::accumulate(columns.begin(), columns.end(), 0,
                         [&](int32_t sum, const TTextWidth& column) { return sum + column.*part; });
}

// The sort is stable, so columns with equal lines stay in their order from left to right.
std::vector<size_t> FromNarrowToWide(const std::vector<TTextWidth>& columns) {
  std::vector<size_t> order(columns.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](size_t column) { return columns[column].Line; });
  return order;
}

// Columns that hold about the same get the same.
std::vector<TTextWidth> MakeNearOnesEqual(std::vector<TTextWidth> columns) {
  constexpr int32_t FewLetters = 240;
  const std::vector<size_t> order = FromNarrowToWide(columns);
  for (size_t first = 0, end = 0; first < order.size(); first = end) {
    // The limit comes from the narrowest of a group, so that a group can't creep on to ever wider
    // ones. With lines of 400, 700 and 800 it is 400 / 4 * 5 + 240 = 740: the first two both get
    // 700, and the third starts a group of its own.
    const int32_t most = columns[order[first]].Line / 4 * 5 + FewLetters;
    TTextWidth widest;
    for (; end < order.size() && columns[order[end]].Line <= most; end++) {
      const TTextWidth& column = columns[order[end]];
      widest = {std::max(widest.Word, column.Word), std::max(widest.Line, column.Line)};
    }
    for (size_t i = first; i < end; i++) columns[order[i]] = widest;
  }
  return columns;
}

// By the content alone. No word breaks: the sum may exceed the width.
std::vector<int32_t> ShareWidth(std::vector<TTextWidth> columns, int32_t width) {
  // Equal columns need more room for words, so they are used only while those still fit.
  if (std::vector<TTextWidth> equal = MakeNearOnesEqual(columns); Sum(equal, &TTextWidth::Word) <= width) {
    columns = std::move(equal);
  }
  std::vector<int32_t> widths(columns.size());
  // When no line has to wrap, the columns grow in proportion to fill the width: lines of 1000 and
  // 3000 in 8000 get 2000 and 6000.
  if (const int32_t lines = Sum(columns, &TTextWidth::Line); lines <= width) {
    for (size_t i = 0; i < columns.size(); i++) widths[i] = MulDiv(columns[i].Line, width, lines);
    return widths;
  }
  // Short ones needn't wrap. The others get room for their words, and share the rest by what they hold.
  int32_t words = Sum(columns, &TTextWidth::Word), rest = width;
  std::vector<size_t> order = FromNarrowToWide(columns);
  size_t served = 0;
  for (; served < order.size(); served++) {
    const TTextWidth& column = columns[order[served]];
    // A column is short when its line fits into an equal part of what is left. It gets that line
    // only if the words of the others still fit afterwards. As the order is from narrow to wide,
    // the first that fails ends the search.
    const bool isShort = column.Line <= rest / static_cast<int32_t>(order.size() - served);
    if (!isShort || rest - column.Line < words - column.Word) break;
    widths[order[served]] = column.Line;
    rest -= column.Line;
    words -= column.Word;
  }
  order.erase(order.begin(), order.begin() + static_cast<ptrdiff_t>(served));
  int32_t wishes = 0;
  for (const size_t i : order) wishes += columns[i].Line - columns[i].Word;
  // Example for words of 500, 800 and 1000 and lines of 1000, 4000 and 10600 in a width of 6000:
  // the first is short and takes 1000. Of the other 5000, words need 1800, and 3200 are shared by
  // wishes of 3200 and 9600, giving 800 and 2400. The widths are 1000, 1600 and 3400.
  for (const size_t i : order) {
    const int32_t more = wishes > 0 ? MulDiv(std::max(0, rest - words), columns[i].Line - columns[i].Word, wishes) : 0;
    widths[i] = columns[i].Word + more;
  }
  return widths;
}

// Measure must have seen all cells before State sees one, and Finish comes last and once, as it
// moves the widths out.
class TFitting {
 public:
  // The contents are initialised before the widths, in the order of the members, so the size of
  // the stated columns is read before they are moved away.
  TFitting(std::vector<int32_t> stated, int32_t width)
      : width_(width), contents_(stated.size(), {NarrowestColumn, NarrowestColumn}), widths_(std::move(stated)) {
    for (int32_t& column : widths_) {
      if (column == Unset) continue;
      Fixed &= column > 0;
      column = std::max(NarrowestColumn, StatedTwips(column, width));
    }
  }

  // Cleared by a percentage or a zero that takes effect, and by columns that were left for Finish
  // to fill.
  bool Fixed = true;

  // Those of one column come first: the others share what these leave open.
  void Measure(const TCellWidth& cell) {
    const auto columns = static_cast<int32_t>(cell.End - cell.First);
    for (int32_t TTextWidth::*part : {&TTextWidth::Word, &TTextWidth::Line}) {
      int32_t missing = cell.Content.*part;
      for (size_t i = cell.First; i < cell.End; i++) missing -= contents_[i].*part;
      // What a cell needs beyond its columns' present content is split evenly, for words and lines
      // separately. A cell over one column thus raises it to the larger of the two.
      for (size_t i = cell.First; i < cell.End && missing > 0; i++) contents_[i].*part += missing / columns;
    }
  }

  void State(const TCellWidth& cell) {
    if (cell.Stated == Unset) return;
    // Only open columns change, so a width that was set earlier wins. A cell that finds none open
    // has no say in Fixed either.
    const bool isNew = FillOpen(cell.First, cell.End, std::max(NarrowestColumn, StatedTwips(cell.Stated, width_)));
    Fixed &= !isNew || cell.Stated > 0;
  }

  std::vector<int32_t> Finish(int32_t room) {
    if (FillOpen(0, widths_.size(), width_)) Fixed = false;
    const int32_t whole = std::accumulate(widths_.begin(), widths_.end(), 0);
    if (whole > room) ShrinkInto(room, whole);  // pages of the web are wider than paper
    MakeRoomForWords(std::max(width_, std::min(whole, room)));
    return std::move(widths_);
  }

 private:
  // The open ones of some columns come to a width together with the others. False when there were none.
  bool FillOpen(size_t first, size_t end, int32_t whole) {
    std::vector<TTextWidth> open;
    for (size_t i = first; i < end; i++) {
      if (widths_[i] == Unset)
        open.push_back(contents_[i]);
      else
        whole -= widths_[i];
    }
    // If the other columns use up the whole width, the open ones still get room for their words.
    const std::vector<int32_t> shares = ShareWidth(open, std::max(0, whole));
    for (size_t i = first, next = 0; i < end; i++) {
      if (widths_[i] == Unset) widths_[i] = shares[next++];
    }
    return !open.empty();
  }

  // Rounds the right edges and not the widths, so that the sum is exactly the room. Three columns
  // of 1000 in a room of 2000 have edges at 667, 1333 and 2000, and become 667, 666 and 667.
  void ShrinkInto(int32_t room, int32_t whole) {
    int32_t sum = 0, edge = 0;
    for (int32_t& column : widths_) {
      sum += column;
      column = MulDiv(sum, room, whole) - edge;
      edge += column;
    }
  }

  // Columns that are too narrow for their words grow at the cost of those that have more than they need.
  void MakeRoomForWords(int32_t whole) {
    // The excess is how far the table would pass its width if every column held its words; the
    // spare is what columns have beyond theirs. Widths of 1000 and 3000 with words of 1400 and
    // 1000 in 4000 have an excess of 400 and a spare of 2000, and become 1400 and 2600.
    int32_t excess = -whole, spare = 0;
    for (size_t i = 0; i < widths_.size(); i++) {
      excess += std::max(widths_[i], contents_[i].Word);
      spare += std::max(0, widths_[i] - contents_[i].Word);
    }
    // When the spare can't pay for the growth, all widths stay as they are.
    if (excess > spare) return;
    int32_t seen = 0, taken = 0;
    for (size_t i = 0; i < widths_.size(); i++) {
      seen += std::max(0, widths_[i] - contents_[i].Word);
      const int32_t share = excess > 0 ? MulDiv(excess, seen, spare) - taken : 0;
      taken += share;
      widths_[i] = std::max(widths_[i], contents_[i].Word) - share;
    }
  }

  const int32_t width_;
  std::vector<TTextWidth> contents_;
  std::vector<int32_t> widths_;  // Unset while open
};

}  // namespace

// Half of 9000, stated as -50, gives 4500. Unset has to be handled before the call, as it is in
// TFitting.
int32_t StatedTwips(int32_t stated, int32_t whole) { return stated < 0 ? MulDiv(whole, -stated, 100) : stated; }

TTextWidth MeasureText(const TPar& par) {
  TTextWidth widest;
  int32_t word = 0, line = 0;  // measuring units
  // A blank adds to the line but not to the word it ends. Both stop at Endless.
  const auto add = [&](int32_t width, bool breaks) {
    line = std::min(line + width, Endless);
    word = breaks ? 0 : std::min(word + width, Endless);
    widest = {std::max(widest.Word, word), std::max(widest.Line, line)};
  };
  TCharFormat format = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.IsText()) {
      TSharedFont& font = *GetFormatFont(format, false).Font;
      for (const char16_t c : format[cpAllCaps] ? UpperCaseW(item.Text) : std::u16string(item.Text)) {
        add(font.GetCharWidth(c), c == u' ');
        // The hyphen was counted with the word before it; a line may break behind it.
        if (c == u'-') word = 0;
      }
    } else if (item.IsTag(tkChar) && item.Value == scLineBreak) {
      word = line = 0;
    } else if (item.IsTag(tkChar) && item.Value == scNoBreakSpace) {
      add(GetFormatFont(format, false).Font->GetCharWidth(u' '), false);
    } else if (item.IsTag(tkChar) && item.Value == scTab) {
      add(ToMeasure(TabWidth), true);
    }
  }
  // Indents narrow the room for each line, so they add to both widths. Negative ones count as
  // none.
  const int32_t indents = std::max(0, par.Format[ppLeftIndent]) + std::max(0, par.Format[ppRightIndent]);
  return {ToTwips(widest.Word) + indents, ToTwips(widest.Line) + indents};
}

TColumnWidths FitColumns(std::vector<int32_t> stated, const std::vector<TCellWidth>& cells, int32_t width,
                         int32_t room) {
  TFitting fitting(std::move(stated), width);
  // Cells over one column go first in both steps, so that wider cells spread only what is still
  // missing or open.
  for (const auto step : {&TFitting::Measure, &TFitting::State}) {
    for (const bool across : {false, true}) {
      for (const TCellWidth& cell : cells) {
        if ((cell.End - cell.First > 1) == across) (fitting.*step)(cell);
      }
    }
  }
  // Finish may clear Fixed, so it has to run before that is read.
  std::vector<int32_t> columns = fitting.Finish(room);
  return {std::move(columns), fitting.Fixed};
}

}  // namespace html
