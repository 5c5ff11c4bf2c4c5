/*
 * Splits the text to format into runs of paragraphs with one value of a property, and formats each
 * run with what a callback makes from that value. Adding tab stops builds on this: within one
 * action the interval is set first, then the table of each run is joined with the new stops.
 */
#include "editing/formatting/ParRuns.h"

#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "foundation/managers/Tabs.h"

void FormatParRuns(TDocEditing& doc, TParProp prop, const std::function<TParFormat(int32_t value)>& make) {
  for (const TFragment& range : GetTextToFormat(doc)) {
    for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
      const int32_t value = doc.Pars[first]->Format[prop];
      for (last = first; last < range.End.Par && doc.Pars[last + 1]->Format[prop] == value;) last++;
      doc.FormatParagraphs(TFragment{{first, 0}, doc.GetParEndPos(last)}, make(value));
    }
  }
}

void AddTabStops(TDocEditing& doc, const TTabTable& stops, int32_t interval) {
  doc.Do.Run(daFormatTabs, [&] {
    doc.FormatTabs({}, interval, Unset);
    FormatParRuns(doc, ppTabs, [&](int32_t table) {
      TTabTable joined = TabManager->GetTable(table);
      for (const TTabStop& stop : stops) {
        // A stop that is already at this position gives way to the new one.
        joined.DeleteStopAt(stop.Position);
        joined.AddStop(stop);
      }
      joined.SortStops();
      return TParFormat{{ppTabs, TabManager->AddTable(joined)}};
    });
  });
}
