/*
 * Finds amounts and page numbers that right or decimal tabs hold in place, by asking the laid-out
 * lines which stops they use. FindRightTabs walks through the text and keeps, for each line, only
 * the unbroken series of such tabs at its end. GetAmountShift covers a cell in which a decimal
 * stop works without a tab. Both rely on LineOfChar, which may lay the paragraph out and so change
 * it.
 */
#include "formats/interchange/html/RightTabs.h"

#include <algorithm>
#include <climits>

#include "document/layout/Line.h"
#include "foundation/managers/Tabs.h"

namespace html {

const TLine& LineOfChar(TDoc& doc, int index, int32_t offset) {
  TPar& par = *doc.Pars[index];
  if (!par.Has(pfLaidOut)) {
    // The first column gives the width, unless the paragraph is in a cell; then the cell's own
    // extent counts.
    int32_t left = 0, right = doc.GetSection(index)->GetColumnExtent(0).Width;
    if (doc.IsInTable(index)) doc.GetCellExtent(index, left, right);
    par.Normalize();
    par.Relayout(true, right - left);
  }
  return *par.Lines[par.LineAtOffset(offset, INT_MAX)];
}

namespace {

// Of the text behind the tab. Where commas stand below each other, each number has its own.
int32_t RightEdge(const TLine& line, int32_t tab, const TTabStop& stop) {
  // At a decimal stop the digits behind the comma stand to the right of the stop, so the edge is
  // measured where the text ends.
  if (stop.Kind != tkDecimal) return stop.Position;
  const auto ends = [&](int32_t at) {
    const char16_t code = line.Par->GetChar(line.FirstChar + at);
    return code == scTab || (code >= scParEnd && code <= scPageBreak);
  };
  int32_t end = tab + 1;
  while (end < line.CharCount && !ends(end)) end++;
  return line.GetTwipsX(end);
}

}  // namespace

std::vector<TRightTab> FindRightTabs(TDoc& doc, int index) {
  constexpr int32_t NearMargin = 570;  // a centimetre
  TPar& par = *doc.Pars[index];
  const std::u16string text = par.GetText();
  const int32_t alignment = par.Format[ppAlignment];
  if (text.find(scTab) == text.npos || alignment == paCenter || alignment == paRight || par.GetDropCap()) return {};
  std::vector<TRightTab> tabs;
  size_t lineStart = 0;  // in tabs
  int32_t last = 0;      // the stop before
  for (int32_t offset = 0; offset < std::ssize(text); offset++) {
    const char16_t code = text[static_cast<size_t>(offset)];
    const bool ends = code >= scParEnd && code <= scPageBreak;
    if (code != scTab && !(ends && tabs.size() > lineStart)) continue;
    const TLine& line = LineOfChar(doc, index, offset);
    if (ends) {
      if (tabs.back().Offset < line.FirstChar) tabs.resize(lineStart);  // no price, but text that goes on
      lineStart = tabs.size();
      continue;
    }
    const TTabStop stop = line.GetTabStop(offset - line.FirstChar);
    const bool right = stop.Kind == tkRight || stop.Kind == tkDecimal;
    const int32_t previous = last, edge = RightEdge(line, offset - line.FirstChar, stop);
    // Edges must rise from tab to tab. A left tab behind two right ones drops both, as they no
    // longer end the line.
    if (!right || edge <= last) tabs.resize(lineStart);  // or it begins a line on paper
    last = edge;
    if (!right) continue;
    const bool first = tabs.size() == lineStart;
    tabs.push_back({offset, first ? 0 : edge - previous, stop.Leader, first});
    const bool atMargin = stop.Kind == tkRight && edge + NearMargin >= line.Width;
    // Rewritten with each further tab, so the first one knows the line's last stop. Edges at 3000
    // and 6000 in a line of 9000 without indent give widths of 6000 and 3000.
    tabs[lineStart].Width = atMargin ? 0 : edge - par.Format[ppLeftIndent];
  }
  return tabs;
}

int32_t GetAmountShift(TDoc& doc, int index) {
  const TPar& par = *doc.Pars[index];
  const TParFormat& format = par.Format;
  const TTabTable& stops = TabManager->GetTable(format[ppTabs]);
  const bool fromLeft = format[ppAlignment] == paLeft || format[ppAlignment] == paJustify;
  if (!doc.IsInTable(index) || !fromLeft || stops.Count() != 1 || stops[0].Kind != tkDecimal || par.NumberPar) return 0;
  const int32_t start = LineOfChar(doc, index, 0).GetTwipsX(0);
  // What the layout added to the indents: a start at 900 with a left indent of 100 gives 800.
  return std::max(0, start - format[ppLeftIndent] - format[ppFirstIndent]);
}

}  // namespace html
