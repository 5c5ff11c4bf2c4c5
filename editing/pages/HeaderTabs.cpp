/*
 * Moves centred and right tab stops along when the text between the margins gets another width.
 * Pairs of old and new widths are collected for each header from the sections that show it, and
 * its tab tables are then mapped through these pairs. The old widths are read from the sections
 * themselves, so this has to run before they get their new setups. The header and footer styles
 * follow the pairs of the sections taken together.
 */
#include "editing/pages/HeaderTabs.h"

#include <algorithm>
#include <map>

#include "editing/pages/SectionHeaders.h"
#include "foundation/managers/Tabs.h"

namespace {

// Other programs round.
bool IsSameWidth(int32_t a, int32_t b) { return std::abs(a - b) <= 20; }

// How wide the text of some sections will be, by its present width.
class TNewWidths {
 public:
  // A width that only some of them leave stays: what they have in common still suits the others.
  void Add(int32_t width, int32_t newWidth) {
    const auto known =
        std::ranges::find_if(widths_, [&](const auto& entry) { return IsSameWidth(entry.first, width); });
    // A conflict is kept as a pair of equal widths, which Move passes over: 9000 to 8000 followed
    // by 9000 to 9000 leaves 9000 to 9000, and a later 9000 to 8000 doesn't change that.
    if (known == widths_.end())
      widths_.emplace(width, newWidth);
    else if (!IsSameWidth(known->second, newWidth))
      known->second = known->first;
  }

  // Stops in the middle of the text and at its right edge will stand there again.
  int32_t MoveTabs(int32_t table) const {
    const TTabTable& old = TabManager->GetTable(table);
    TTabTable tabs;
    for (const TTabStop& stop : old) tabs.AddStop({Move(stop), stop.Kind, stop.Leader});
    tabs.SortStops();
    // An unchanged table keeps its number, by which the callers see that there is nothing to
    // format.
    return tabs == old ? table : TabManager->AddTable(tabs);
  }

 private:
  int32_t Move(const TTabStop& stop) const {
    if (stop.Kind != tkCenter && stop.Kind != tkRight) return stop.Position;
    const int32_t part = stop.Kind == tkCenter ? 2 : 1;
    for (const auto& [width, newWidth] : widths_) {
      // With 9000 going to 8000, a centred stop at 4510 is within 20 of 4500 and moves to 4000.
      if (width != newWidth && IsSameWidth(stop.Position, width / part)) return newWidth / part;
    }
    return stop.Position;
  }
  std::map<int32_t, int32_t> widths_;
};

}  // namespace

int32_t FitTabsOfNewHeader(int32_t table, int32_t width) {
  const TTabTable& tabs = TabManager->GetTable(table);
  const int last = tabs.Count() - 1;
  // The last stop's position stands for the old text width, which makes sense only for a right
  // one.
  if (last < 0 || tabs[last].Kind != tkRight) return table;
  TNewWidths widths;
  widths.Add(tabs[last].Position, width);
  return widths.MoveTabs(table);
}

void FitHeaderTabs(TDocEditing& doc, const TNewSetups& setups) {
  std::map<const TField*, TNewWidths> headers;
  TNewWidths everywhere;
  for (const auto& [section, shown] : GetShownHeaders(doc)) {
    const auto change = std::ranges::find(setups, section, &TNewSetups::value_type::first);
    const int32_t width = section->PageSetup.TextWidth();
    // A section that isn't changed counts with its present width, and so holds the stops of a
    // header it shares.
    const int32_t newWidth = change == setups.end() ? width : change->second.TextWidth();
    everywhere.Add(width, newWidth);
    for (const TField* header : shown) {
      if (header) headers[header].Add(width, newWidth);
    }
  }
  std::map<int32_t, TCompoundFragment> moved;  // by the stops that they get
  for (const auto& [header, widths] : headers) {
    const TFragment range = doc.GetFieldRange(*header);
    for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
      const int32_t old = doc.Pars[par]->Format[ppTabs], tabs = widths.MoveTabs(old);
      if (tabs != old) moved[tabs].Gather(doc.GetParRange(par));
    }
  }
  for (const auto& [tabs, ranges] : moved) doc.FormatParagraphs(ranges, {{ppTabs, tabs}});

  TStyleChange change(doc.Styles);
  for (const int id : {siHeader, siFooter}) {
    const int style = doc.Styles.IndexOfId(id);
    if (style < 0) continue;
    TParFormat& format = change.Styles[style]->ParFormat;
    const int32_t old = format[ppTabs], tabs = everywhere.MoveTabs(old);
    if (tabs == old) continue;
    format.Set(ppTabs, tabs);
    change.Changed(style);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
}
