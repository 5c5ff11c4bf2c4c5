/*
 * Changes the marks and breaks that end paragraphs and sections, and the format of paragraphs that
 * hold nothing else. Contents and formats are copied, changed and handed back to the document,
 * instead of being altered in place. BeginPageBehind combines the smaller steps: it inserts an
 * empty paragraph, makes a section for it and then lets the paragraph's mark name that section.
 */
#include "editing/text/BreakFormat.h"

#include "editing/DocEditing.h"
#include "editing/formatting/StyleLook.h"
#include "editing/text/JoinedSections.h"
#include "editing/undo/ParMarks.h"

TPageSetup WithLineNumbersOf(const TSection& section, TPageSetup pages) {
  for (const auto value : {&TPageSetup::LineNumberInterval, &TPageSetup::LineNumberDistance,
                           &TPageSetup::LineNumberStart, &TPageSetup::LineNumberRestart})
    pages.*value = section.PageSetup.*value;
  return pages;
}

TPageSetup GetPagesOf(TDocEditing& doc, const TSection& section) {
  const TSection& governing = *doc.GetPageSetupSection(section);
  TPageSetup pages = WithLineNumbersOf(section, governing.PageSetup);
  // The page setup may come from another section; its title page then belongs to that one.
  if (&governing != &section) pages.TitlePage = 0;
  return pages;
}

void ReplaceEndMark(TDocEditing& doc, int par, int kind, uint32_t value) {
  // Before the copy is taken, so that the copy and the unit looked up below describe the same
  // content.
  doc.Pars[par]->Normalize();
  TContent content = doc.Pars[par]->Content;
  const int32_t unit = doc.Pars[par]->CharToUnit(doc.GetParLength(par) - 1);
  content.Delete(unit, TContent::TagUnits);
  content.InsertTag(unit, kind, value);
  doc.SetParContent(par, std::move(content));
}

TContentItem EndMarkOf(const TPar& par) { return par.Content.ItemAt(par.CharToUnit(par.Length() - 1)); }

void FormatBreakAlone(TDocEditing& doc, int par) {
  // The style goes first and the format is read after it, or the style's own level and indents
  // could come back.
  const TStyle* style = doc.Pars[par]->GetStyle();
  if (doc.Pars[par]->Format[ppOutlineLevel] < BodyText || (style && style->IsHeading()))
    doc.ApplyStyle(doc.GetParRange(par), doc.Styles.IndexOfId(siNormal));
  TParFormat format = doc.Pars[par]->Format;
  MakeBreakAlone(format);
  // An equal format is not set again, which spares the document an edit without effect.
  if (format != doc.Pars[par]->Format) doc.SetParFormat(par, format);
}

void SetLevelBesideBreak(TDocEditing& doc, int par) {
  TParFormat format = doc.Pars[par]->Format;
  const TStyle* style = doc.Pars[par]->GetStyle();
  if (IsBreakAlone(*doc.Pars[par])) {
    format.Set(ppOutlineLevel, BodyText);
    format.Set(ppCollapsed, 0);
  } else if (style && style->IsHeading() && format[ppOutlineLevel] == BodyText) {
    format.Set(ppOutlineLevel, GetOutlineLevel(*style));
  }
  if (format != doc.Pars[par]->Format) doc.SetParFormat(par, format);
}

void TakeNextStyle(TDocEditing& doc, int par) {
  const TStyle* style = doc.Pars[par]->GetStyle();
  const int next = style ? style->NextStyle : -1;
  if (next >= 0 && next != doc.Pars[par]->Format[ppStyle]) doc.ApplyStyle(doc.GetParRange(par), next);
}

// In a paragraph of 5 characters the mark is at 4. With before = 0 the new mark goes in there and
// the old one moves alone to par + 1; with before = 1 it goes in at 3 and takes the last character
// along.
void PartEndMark(TDocEditing& doc, int par, int32_t before) {
  const TDocPos mark{par, doc.GetParLength(par) - 1 - before};
  doc.InsertText(u"\r", mark, doc.Pars[par]->GetPlainFormat(doc.GetParLength(par)));  // numbers look like their mark
  FormatBreakAlone(doc, par + 1);
}

bool IsPageBreak(const TPar& par) {
  return par.HoldsBreak(false) && par.EndsWithMark(scParEnd) && par.OnlyBreaksBefore(par.Length() - 1);
}

bool IsBreakAlone(const TPar& par) { return par.OnlyBreaksBefore(par.Length() - 1) && par.HoldsBreak(true); }

bool IsSectionBreakAlone(const TPar& par) { return par.Length() == 1 && par.GetSectionBreak(); }

// Stops at the end mark at the latest: a page break and its mark give 1. GetTextEnd gives 0 for
// the same paragraph, so the start can lie behind the end.
TDocPos GetTextStart(const TDocEditing& doc, int par) {
  TDocPos start{par, 0};
  while (start.Offset < doc.GetParLength(par) - 1 && doc.Pars[par]->OnlyBreaksBefore(start.Offset + 1)) start.Offset++;
  return start;
}

int32_t GetTextEnd(const TPar& par) {
  int32_t end = par.Length() - 1;
  while (end > 0 && (par.GetChar(end - 1) == scPageBreak || par.GetChar(end - 1) == scColumnBreak)) end--;
  return end;
}

void GiveBreak(TDocEditing& doc, int from, int to) {
  // A copy, since the next line overwrites this mark.
  const TContentItem mark = EndMarkOf(*doc.Pars[from]);
  ReplaceEndMark(doc, from, tkChar, scParEnd);  // first: a section has one break
  ReplaceEndMark(doc, to, mark.Kind, mark.Value);
  // The flag tells something about the break, so it moves along with it.
  const uint32_t reason = doc.Pars[from]->Flags & pfEndsForOthers;
  MarkPar(doc, from, 0, pfEndsForOthers);
  MarkPar(doc, to, reason, pfEndsForOthers);
}

bool SharesTextEvenly(const TSection& section) {
  return section.Format.ColumnCount > 1 && section.Format.BreakKind == sbContinuous;
}

void BeginPageBehind(TDocEditing& doc, int par, TBreakKind kind) {
  const TSection& columns = *doc.GetSection(par);
  // Without evenly shared columns the break that is there can simply change its kind. Otherwise it
  // has to stay continuous, and a second section, one empty paragraph long, begins the page.
  if (!SharesTextEvenly(columns)) return doc.SetSectionBreakType(par, kind);
  // The new paragraph comes in at par + 1: with par = 3, a position in paragraph 4 moves to 5, and
  // one in 3 stays. The carets are worked out before the edits and set after them, as inserting
  // may move them too.
  const auto behind = [par](const TDocPos& pos) { return TDocPos{pos.Par + (pos.Par > par), pos.Offset}; };
  const TDocPos caret = behind(doc.Caret), asked = behind(doc.GetPostActions().Caret);
  for (TFragment& range : doc.Selection) range = {behind(range.Start), behind(range.End)};

  const int added = par + 1;
  TSection& next = *doc.GetSection(added);
  TPageSetup pages = GetPagesOf(doc, columns);  // on which the break stands
  pages.TitlePage = 0;
  InsertEmptyPar(doc, added);
  // Copies of what the following section has now; they are given back to it below, once the new
  // section stands in front of it.
  const TSectionSettings settings = next;
  const auto headers = next.HeaderFooters;
  TSection& section = *NewSectionBefore(doc, added, kind);
  section.AssignFormat(columns);
  section.PageSetup = pages;
  // Names the kind alone, so the other fields return to their defaults and the columns taken over
  // by AssignFormat are dropped.
  section.Format = {.BreakKind = kind};
  section.PageNumberStart = -1;
  section.IsAnnex = columns.IsAnnex;
  // Possible only now: the mark refers to the section by its handle.
  ReplaceEndMark(doc, added, tkSectionBreak, section.Handle());
  doc.SetSectionSettings(next, settings);
  doc.SetSectHeaders(section, {});
  doc.SetSectHeaders(next, headers);
  doc.Caret = caret;
  doc.GetPostActions().Caret = asked;
}

bool EndsBehindColumns(const TDocEditing& doc) {
  const int end = doc.GetStoryEnd(stMainText);
  const TSection* before = end > 0 ? doc.Pars[end - 1]->GetSectionBreak() : nullptr;
  // A length of 1 is the end mark alone, so the last paragraph is empty.
  return before && SharesTextEvenly(*before) && doc.GetParLength(end) == 1;
}

bool BeginsPageByFormat(const TDocEditing& doc, int par) { return doc.Pars[par]->Format[ppPageBreakBefore] == 1; }

void BeginPageByFormat(TDocEditing& doc, int par, bool value) {
  TParFormat format = doc.Pars[par]->Format;
  format.Set(ppPageBreakBefore, value);
  doc.SetParFormat(par, format);
}

void InsertEmptyPar(TDocEditing& doc, int par, TStory story) {
  TParList pars;
  TPar& added = *pars.Add(std::make_unique<TPar>(doc));
  TCharFormat letters = DefaultCharFormat();
  // Neither a table cell nor a heading may pass its format on to an empty paragraph; then the
  // normal style is resolved over the defaults.
  if (par > 0 && !doc.IsInTable(par - 1) && doc.Pars[par - 1]->Format[ppOutlineLevel] == BodyText) {
    letters = doc.GetCharFormatAt({par - 1, doc.GetParLength(par - 1) - 1});
    added.Format = doc.Pars[par - 1]->Format;
    MakeBreakAlone(added.Format);
  } else if (const int normal = doc.Styles.IndexOfId(siNormal); normal >= 0) {
    doc.Styles[normal]->ResolveFormat(&letters, &added.Format);
    added.Format.Set(ppStyle, normal);
    FillUnsetParProps(added.Format, DefaultParFormat());
  }
  // In front of the mark, which thereby gets these letters.
  added.Content.AddFirstFormat(letters);
  added.Content.AddTag(tkChar, scParEnd);
  doc.ReplacePars(par, 0, std::move(pars), story);
}

void BeginWithPageBreak(TDocEditing& doc, int par) {
  doc.InsertText(u"\f", {par, 0}, doc.Pars[par]->GetPlainFormat(0));
}

void DeletePageBreak(TDocEditing& doc, const TDocPos& pos) {
  // The offset is -1 when DeletePageBreakBefore looks in front of the mark of an empty paragraph.
  if (pos.Offset < 0 || doc.Pars[pos.Par]->GetChar(pos.Offset) != scPageBreak) return;
  const bool alone = doc.GetParLength(pos.Par) == 2 && doc.Pars[pos.Par]->EndsWithMark(scParEnd) &&
                     pos.Par < doc.GetStoryEnd(stMainText);
  // A break alone goes together with its paragraph. In front of a table, or in the last paragraph
  // of the main text, the paragraph has to stay and just the character is deleted.
  doc.DeleteText(alone && !doc.IsInTable(pos.Par + 1) ? MakeFragment(pos.Par, 0, pos.Par + 1, 0)
                                                      : MakeCharFragment(pos.Par, pos.Offset));
}

TDocPos DeletePageBreakBefore(TDocEditing& doc, const TDocPos& pos) {
  const int pars = doc.Pars.Count();
  const int32_t length = doc.GetParLength(pos.Par);
  if (pos.Offset > 0) {
    DeletePageBreak(doc, {pos.Par, pos.Offset - 1});
  } else if (pos.Par > 0 && doc.Pars[pos.Par - 1]->EndsWithMark(scParEnd)) {
    DeletePageBreak(doc, {pos.Par - 1, doc.GetParLength(pos.Par - 1) - 2});
  }
  // Paragraphs and characters that disappeared were in front of the place. From {5, 3}, a break
  // deleted at offset 2 leads to {5, 2}; if paragraph 4 was a break alone and went as a whole, the
  // place is {4, 3}.
  const int par = pos.Par - (pars - doc.Pars.Count());
  return {par, pos.Offset - (length - doc.GetParLength(par))};
}
