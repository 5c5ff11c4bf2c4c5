#include <algorithm>
#include <utility>

#include "document/layout/LineFormatter.h"
#include "formats/interchange/docx/Reader.h"

namespace docx {

// Some tabs go to their place in the line whatever stops there are. They get stops of their own, and the tabs beside
// them keep those to which they lead; any other stop would hold up what goes further. How wide a cell is isn't known
// yet.
void TReader::PlaceTabs(TParFormat& format) {
  const std::vector<const TXML*> tabs = std::exchange(at_.Tabs, {});
  const auto isPlaced = [](const TXML* tab) { return tab->Name != "w:tab"; };
  if (InCell() || std::ranges::none_of(tabs, isPlaced)) return;
  TPar& par = builder_.Filler.Par();
  par.Format = format;
  const int32_t textStart = format[ppLeftIndent] + (format[ppList] > 0 ? 0 : format[ppFirstIndent]);
  TTabTable stops;
  TTabStop stop{textStart};  // from which the text goes on
  int32_t width = 0;         // of that text
  auto tab = tabs.begin();
  TCharFormat letters = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) letters[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.IsText()) {
      TSharedFont& font = *GetFormatFont(letters, false).Font;
      for (const char16_t c : item.Text) width += font.GetCharWidth(c);
    }
    const uint32_t code = item.IsTag(tkChar) ? item.Value : 0;
    if (code == scLineBreak) {
      stop = {format[ppLeftIndent]};
      width = 0;
    }
    if (code != scTab || tab == tabs.end()) continue;
    const int32_t behind = stop.Kind == tkLeft ? ToTwips(width) : stop.Kind == tkCenter ? ToTwips(width) / 2 : 0;
    stop = isPlaced(*tab) ? FindPlaceOfTab(**tab, format) : FindTabStop(par, 0, stop.Position + behind);
    width = 0;
    tab++;
    if (stop.Position <= 0) continue;
    stops.DeleteStopAt(stop.Position);
    stops.AddStop(stop);
  }
  stops.SortStops();
  format.Set(ppTabs, TabManager->AddTable(stops));
}

TTabStop TReader::FindPlaceOfTab(const TXML& tab, const TParFormat& format) const {
  const bool indented = tab.Attr("w:relativeTo") == u"indent";
  const int32_t left = indented ? format[ppLeftIndent] : 0;
  const int32_t right = GetTextWidth() - (indented ? format[ppRightIndent] : 0);
  const int32_t kind = tab.Name == "w:framePr" ? tkRight : CodeOf(TabKinds, tab.Attr("w:alignment"), tkLeft);
  return {kind == tkCenter  ? (left + right) / 2
          : kind == tkRight ? right
                            : left,
          TTabKind(kind), static_cast<uint8_t>(CodeOf(TabLeaders, tab.Attr("w:leader"), 0))};
}

}  // namespace docx
