#include "formats/interchange/html/RightTabs.h"

#include <algorithm>
#include <climits>

#include "document/layout/Line.h"
#include "foundation/managers/Tabs.h"

namespace html {

const TLine& LineOfChar(TDoc& doc, int index, int32_t offset) {
  TPar& par = *doc.Pars[index];
  if (!par.Has(pfLaidOut)) {
    int32_t left = 0, right = doc.GetSection(index)->GetColumnExtent(0).Width;
    if (doc.IsInTable(index)) doc.GetCellExtent(index, left, right);
    par.Normalize();
    par.Relayout(true, right - left);
  }
  return *par.Lines[par.LineAtOffset(offset, INT_MAX)];
}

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
    const int32_t previous = last;
    if (stop.Kind != tkRight || stop.Position <= last) tabs.resize(lineStart);  // or it begins a line on paper
    last = stop.Position;
    if (stop.Kind != tkRight) continue;
    const bool first = tabs.size() == lineStart;
    tabs.push_back({offset, first ? 0 : stop.Position - previous, stop.Leader, first});
    tabs[lineStart].Width = stop.Position + NearMargin < line.Width ? stop.Position - par.Format[ppLeftIndent] : 0;
  }
  return tabs;
}

}  // namespace html
