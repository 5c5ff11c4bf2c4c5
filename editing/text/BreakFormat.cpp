#include "editing/text/BreakFormat.h"

#include "editing/DocEditing.h"

TPageSetup WithLineNumbersOf(const TSection& section, TPageSetup pages) {
  for (const auto value : {&TPageSetup::LineNumberInterval, &TPageSetup::LineNumberDistance,
                           &TPageSetup::LineNumberStart, &TPageSetup::LineNumberRestart})
    pages.*value = section.PageSetup.*value;
  return pages;
}

void ReplaceEndMark(TDocEditing& doc, int par, int kind, uint32_t value) {
  doc.Pars[par]->Normalize();
  TContent content = doc.Pars[par]->Content;
  const int32_t unit = doc.Pars[par]->CharToUnit(doc.GetParLength(par) - 1);
  content.Delete(unit, TContent::TagUnits);
  content.InsertTag(unit, kind, value);
  doc.SetParContent(par, std::move(content));
}

TContentItem EndMarkOf(const TPar& par) { return par.Content.ItemAt(par.CharToUnit(par.Length() - 1)); }

void PartEndMark(TDocEditing& doc, int par, int32_t before) {
  const TDocPos mark{par, doc.GetParLength(par) - 1 - before};
  doc.UpdateInsertFormat(mark);
  doc.InsertText(u"\r", mark);
  if (const TStyle* style = doc.Pars[par + 1]->GetStyle(); style && style->IsHeading())
    doc.ApplyStyle(doc.GetParRange(par + 1), doc.Styles.IndexOfId(siNormal));
  TParFormat format = doc.Pars[par + 1]->Format;
  MakeBreakAlone(format);
  doc.SetParFormat(par + 1, format);
}

bool IsPageBreak(const TPar& par) {
  return par.HoldsBreak(false) && par.EndsWithMark(scParEnd) && par.OnlyBreaksBefore(par.Length() - 1);
}

void GiveBreak(TDocEditing& doc, int from, int to) {
  const TContentItem mark = EndMarkOf(*doc.Pars[from]);
  ReplaceEndMark(doc, from, tkChar, scParEnd);  // first: a section has one break
  ReplaceEndMark(doc, to, mark.Kind, mark.Value);
}

bool SharesTextEvenly(const TSection& section) {
  return section.Format.ColumnCount > 1 && section.Format.BreakKind == sbContinuous;
}

void InsertEmptyPar(TDocEditing& doc, int par) {
  TParList pars;
  pars.Add(std::make_unique<TPar>(doc))->Content.AddTag(tkChar, scParEnd);
  doc.ReplacePars(par, 0, std::move(pars), stMainText);
}
