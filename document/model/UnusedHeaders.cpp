#include "document/model/UnusedHeaders.h"

#include "document/model/DocModel.h"

bool IsUnusedHeader(TDocModel& doc, const TField& header) {
  if (header.Kind != fkHeaderFooter || header.Type != AddedEmpty) return false;
  const TFragment range = doc.GetFieldRange(header);
  const TPar& par = *doc.Pars[range.Start.Par];
  return range.End.Par == range.Start.Par && doc.GetParLength(range.Start.Par) == 1 &&
         !doc.IsInTable(range.Start.Par) && par.Content.FieldTags().size() == 2 && par.Format[ppBorders] <= 0 &&
         par.Format[ppShading] == AutoColor;
}
