/*
 * Tells headers and footers that are still as empty as when they were added from those in use.
 */
#include "document/model/UnusedHeaders.h"

#include "document/model/DocModel.h"

bool IsBlankHeader(TDocModel& doc, const TField& header) {
  const TFragment range = doc.GetFieldRange(header);
  return range.End.Par == range.Start.Par && doc.GetParLength(range.Start.Par) == 1 &&
         !doc.IsInTable(range.Start.Par) && doc.Pars[range.Start.Par]->Content.FieldTags().size() == 2;
}

bool IsUnusedHeader(TDocModel& doc, const TField& header) {
  if (header.Kind != fkHeaderFooter || header.Type != AddedEmpty || !IsBlankHeader(doc, header)) return false;
  const TParFormat& format = doc.Pars[doc.GetFieldRange(header).Start.Par]->Format;
  // Borders or shading would show without any text, so either one makes the header count as used.
  return format[ppBorders] <= 0 && format[ppShading] == AutoColor;
}
