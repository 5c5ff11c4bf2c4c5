/*
 * Builds paragraphs such as the entries of tables of contents and indexes, puts them into the
 * document as a field, and keeps tab stops and indents fitting when the width for text changes.
 * TStyledPar collects formatted runs until Finish hands over the paragraph; PutGeneratedText then
 * inserts paragraphs of this kind and has DeleteGeneratedText remove those that they replace. For
 * a change of width, GetRoomOfText measures before it and FitToRoom compares with that afterwards.
 * Both work with paragraph numbers, so these must still name the same paragraphs.
 */
#include "editing/generated/GeneratedText.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "editing/fields/Hyperlinks.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Tables.h"

TStyledPar::TStyledPar(TDocEditing& doc, int styleId, int32_t language, const TEntryLooks& looks)
    : par_(std::make_unique<TPar>(doc)) {
  // Without such a style the index is negative, and only the looks and the language shape the
  // paragraph.
  if (const int style = doc.Styles.IndexOfId(styleId); style >= 0) {
    doc.Styles[style]->ResolveFormat(&style_, &par_->Format, TStyle::ListIndents);
    par_->Format.Set(ppStyle, style);
    // What the style leaves open is filled before the looks are laid over it; the other way round,
    // defaults could not be told from wanted values.
    FillUnsetParProps(par_->Format, DefaultParFormat());
  }
  if (const auto look = looks.find(styleId); look != looks.end()) {
    OverrideCharProps(style_, look->second.Chars);
    OverrideParProps(par_->Format, look->second.Pars);
  }
  // Set last, so that neither the style nor a look decides the language.
  style_[cpLanguage] = language;
}

void TStyledPar::Switch(const TCharFormat& special) {
  // Each run starts again from the style, so that what was special in one doesn't go on into the
  // next.
  TCharFormat wanted = style_;
  OverrideCharProps(wanted, special);
  par_->Content.AddFormat(wanted, std::exchange(current_, wanted));
}

void TStyledPar::Add(std::u16string_view text, const TCharFormat& special) {
  Switch(special);
  for (const char16_t& c : text) {
    const bool coded = c == scNoBreakSpace || c == scNoBreakHyphen;
    // Control characters get no code and stay text, as a tab does; the two no-break characters are
    // their own codes.
    const int code = coded ? c : c >= u' ' ? CharToSpecialCode(c) : 0;
    if (code)
      par_->Content.AddTag(tkChar, static_cast<uint32_t>(code));
    else
      par_->Content.AddText({&c, 1});
  }
}

void TStyledPar::AddShape(const TShape& shape, const TCharFormat& special) {
  Switch(special);
  // The tag refers to a copy that belongs to this document, not to the shape that was passed.
  par_->Content.AddTag(tkShape, par_->Doc->Shapes.Add(CopyShape(shape, *par_->Doc))->Handle());
}

std::unique_ptr<TPar> TStyledPar::Finish(const TSection* endedSection) {
  // The closing mark gets the plain format of the style, even behind a special run. The paragraph
  // is moved out below, so nothing can be added after this.
  Switch({});
  if (endedSection)
    par_->Content.AddTag(tkSectionBreak, endedSection->Handle());
  else
    par_->Content.AddTag(tkChar, scParEnd);
  return std::move(par_);
}

std::u16string LettersOf(std::u16string_view text) {
  std::u16string letters(text);
  std::erase_if(letters, [](char16_t c) { return c <= u' ' || c == u'\u00A0'; });
  return letters;
}

// Gives the number that the first new paragraph will have. Within "abc", offset 1 splits it into
// "a" and "bc", and the new ones go between them.
int MakeRoomForPars(TDocEditing& doc, TDocPos place) {
  if (doc.IsRowEnd(place.Par)) return place.Par + 1;
  // The end mark counts in the length, so an empty paragraph has length 1: its offset becomes 0,
  // and the new text goes in front of it without a split.
  place.Offset = std::min(place.Offset, doc.GetParLength(place.Par) - 1);
  if (place.Offset == 0) return place.Par;
  if (place.Offset == doc.GetParLength(place.Par) - 1) {
    PartEndMark(doc, place.Par);
    TakeNextStyle(doc, place.Par + 1);
  } else {
    doc.InsertText(u"\r", place);
  }
  return place.Par + 1;
}

// The new text comes before the old one goes: else the tables round them would join, or a cell lose its last paragraph.
void PutGeneratedText(TDocEditing& doc, int par, TParList&& pars, const TField& field, TField* old) {
  const int last = par + pars.Count() - 1;
  // Found out before anything moves, since the insertion and the deletion both shift what the
  // caret is compared with.
  const bool behind = !old || doc.GetFieldRange(*old).End <= doc.Caret;
  for (int i = 0; i < pars.Count(); i++) pars[i]->Format.Set(ppInTable, doc.IsInTable(par));
  if (old) {  // either may begin with the end of the section before it
    const TFragment range = doc.GetFieldRange(*old);
    // Where the old text begins with a paragraph that only closes a section, its page break is
    // looked for in the next one, and likewise goes to the second of the new paragraphs.
    const bool endsSection = range.Start.Par < range.End.Par && doc.Pars[range.Start.Par]->EndsWithMark(scSectionBreak);
    const int first = pars.Count() > 1 && pars[0]->EndsWithMark(scSectionBreak);
    if (doc.Pars[range.Start.Par + endsSection]->Format[ppPageBreakBefore] == 1)
      pars[first]->Format.Set(ppPageBreakBefore, 1);
  }
  if (!old) {
    for (TField* link : doc.CollectFields(MakeParFragment(par, 0, 1), fkField, ftHyperlink))
      PartLink(doc, *link, {par});
  }
  // The tags enclose all the new paragraphs and must be in them before ReplacePars takes the list
  // over.
  pars[0]->Content.InsertTag(0, tkFieldBegin, field.Handle());
  pars.Last()->Content.AddTag(tkFieldEnd, field.Handle());
  doc.Selection.Reset();
  doc.ReplacePars(par, 0, std::move(pars), stMainText);
  if (old) DeleteGeneratedText(doc, *old);
  // With the old text gone from behind the new one, last + 1 is the paragraph that followed it.
  // Otherwise the caret stays before the last mark of the new text.
  LeaveCaretAt(doc, behind ? TDocPos{last + 1, 0} : TDocPos{last, doc.GetParLength(last) - 1});
}

void DeleteGeneratedText(TDocEditing& doc, TField& field) {
  TFragment range = doc.GetFieldRange(field);
  // An end at offset 0 belongs to the paragraph before, unless the field is empty.
  const bool hasPar = range.End.Offset > 0 || range.Start == range.End;  // else it only reaches up to that one
  const bool endsAtMark = hasPar && range.End.Offset == doc.GetParLength(range.End.Par) - 1;
  // Whole paragraphs go with their end mark, else an empty one would remain. Section breaks are
  // not taken along in this way.
  if (range.Start.Offset == 0 && endsAtMark && doc.Pars[range.End.Par]->EndsWithMark(scParEnd)) range.End.Offset++;
  // A copy, because the deletion may take the section itself away; the break kind behind is read
  // early for the same reason.
  const TSectionSettings first = *doc.GetSection(range.Start.Par);
  const size_t sections = doc.Sections.size();
  const int32_t breakBehind =
      doc.GetSection(std::min(range.End.Par + 1, doc.GetStoryEnd(stMainText)))->Format.BreakKind;
  doc.DeleteField(field);
  doc.DeleteText(range);
  // Only a lost section break behind a continuous section needs the settings put together again.
  if (doc.Sections.size() == sections || first.Format.BreakKind != sbContinuous) return;

  // The section that it had cut in three is one again.
  TSection& joined = *doc.GetSection(range.Start.Par);
  // The section that is left keeps its other settings, but takes page setup and page numbering
  // from the first one and its break from the one behind.
  TSectionSettings settings = joined;
  settings.Format.BreakKind = breakBehind;
  settings.PageSetup = first.PageSetup;
  settings.PageNumberFormat = first.PageNumberFormat;
  settings.PageNumberStart = first.PageNumberStart;
  doc.SetSectionSettings(joined, settings);
}

// The width inside the cell, or that of the first column where the paragraph is in no table or the
// cell's edges are unknown. A cell from 2000 to 5000 with paddings of 100 gives 2800.
int32_t GetRightTabPosition(TDocEditing& doc, int par, const TSectionFormat& columns) {
  int32_t left = 0, right = 0;
  if (doc.IsInTable(par)) GetFittedTable(doc, par);
  if (!doc.IsInTable(par) || !doc.GetCellExtent(par, left, right) || left == Unset || right == Unset) {
    return GetColumnExtent(columns, doc.GetPageSetupSection(par)->PageSetup, 0).Width;
  }
  const TTableRow& row = *doc.GetTableRow(par);
  const int cell = doc.GetCellIndex(par);
  return right - left - row.CellPaddingAt(cell, sideLeft) - row.CellPaddingAt(cell, sideRight);
}

void GiveRightTab(TStyleChange& change, int styleId, int32_t position, int leader, bool usesOthers) {
  const int index = change.Styles.IndexOfId(styleId);
  if (index < 0) return;
  TParFormat format;
  change.Styles[index]->ResolveFormat(nullptr, &format);
  const TTabTable& own = TabManager->GetTable(format[ppTabs]);
  TTabTable tabs;
  for (const TTabStop& stop : own) {
    // Right stops are left out, as the new one takes their place; so are others at or beyond it.
    if (usesOthers && stop.Kind != tkRight && stop.Position < position) tabs.AddStop(stop);
  }
  const int count = tabs.Count();
  // A right stop further left is accepted if the leader is the same: 8500 stays where 9000 is
  // offered.
  const bool fits = own.Count() == count + 1 && own[count].Kind == tkRight && own[count].Position <= position &&
                    own[count].Leader == leader;
  if (fits) return;
  tabs.AddStop(position, tkRight, static_cast<uint8_t>(leader));
  change.Styles[index]->ParFormat.Set(ppTabs, TabManager->AddTable(tabs));
  change.Changed(index);
}

namespace {

constexpr int32_t TabGap = 20;  // other programs leave so much to the margin

using TStops = std::map<int, int32_t>;  // the tables of stops, by paragraph

void SetStops(TDocEditing& doc, const TStops& stops) {
  // Paragraphs with equal stops are formatted in one call, and those that have them already are
  // left alone.
  std::map<int32_t, TCompoundFragment> differing;  // by the stops that they get
  for (const auto& [par, tabs] : stops) {
    if (doc.Pars[par]->Format[ppTabs] != tabs) differing[tabs].Gather(doc.GetParRange(par));
  }
  for (const auto& [tabs, ranges] : differing) doc.FormatParagraphs(ranges, {{ppTabs, tabs}});
}

// From the left edge of the text to where its right one ends.
int32_t GetRoom(TDocEditing& doc, int par) {
  // A negative right indent lets text run past the margin and adds to the room; a positive one
  // takes nothing away.
  return GetRightTabPosition(doc, par, doc.GetSection(par)->Format) +
         std::max(0, -doc.Pars[par]->Format[ppRightIndent]);
}

// Cells that follow the text have their old widths until the next layout.
int32_t GetRoomToCome(TDocEditing& doc, int par) {
  const int32_t room = GetRoom(doc, par);
  const TTableRow* row = doc.IsInTable(par) && !doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;
  if (!row || row->PreferredWidth <= 0 || row->AvailableWidth <= 0) return room;
  const int cell = doc.GetCellIndex(par);
  const int32_t padding = row->CellPaddingAt(cell, sideLeft) + row->CellPaddingAt(cell, sideRight);
  // The cell is scaled with its paddings, which themselves stay. Room 2800 and paddings of 200
  // make 3000; from 9000 available to a column of 6000 that is 2000, so 1800 remain.
  return MulDiv(room + padding, doc.GetSection(par)->GetColumnExtent(0).Width, row->AvailableWidth) - padding;
}

}  // namespace

// Entries keep the stops they had: these are noted before the styles change and given back where
// they came out different. The widths themselves are not used.
void ModifyEntryStyles(TDocEditing& doc, TStyleChange change) {
  TStops stops;
  for (const auto& [par, width] : GetEntryWidths(doc)) stops[par] = doc.Pars[par]->Format[ppTabs];
  doc.ModifyStyles(std::move(change));
  SetStops(doc, stops);
}

TEntryWidths GetEntryWidths(TDocEditing& doc) {
  doc.UpdateSectionRanges();
  TEntryWidths widths;
  for (const TField* field : doc.CollectFields(doc.GetMainTextRange(), fkField)) {
    if (!field->IsField(ftToc) && !field->IsField(ftIndex)) continue;
    const TFragment range = doc.GetFieldRange(*field);
    // A field that ends at the very start of a paragraph doesn't include it.
    for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) widths[par] = GetRoomToCome(doc, par);
  }
  return widths;
}

namespace {

constexpr int32_t Numbers = 1701;    // so far, stops and indents are for numbers and items, and stay
constexpr int32_t LeastRoom = 1134;  // in narrower columns all places would fall together

// The order counts: the braces below give the present width first.
struct TWidths {
  int32_t Now, Before;
};

// What lies far from the left edge has the same share of the text as before, and as at any time before that.
int32_t FitPlace(int32_t place, int32_t fixed, const TWidths& widths) {
  // The floor keeps the divisor above zero, and lets places return when the text widens again: a
  // room of 2000 counts as 1134 behind the fixed 1701, not 299, in both directions.
  const int32_t least = fixed > 0 ? LeastRoom : 1;
  const int32_t before = std::max(least, widths.Before - fixed), now = std::max(least, widths.Now - fixed);
  // With 1701 fixed and a width going from 9701 to 5701, a place at 5701 moves to 1701 + 4000 *
  // 4000 / 8000 = 3701.
  return place <= fixed ? place : fixed + MulDiv(place - fixed, now, before);
}

int32_t FitLastStop(const TTabStop& stop, int32_t fixed, const TWidths& widths) {
  if (stop.Kind != tkRight) return FitPlace(stop.Position, fixed, widths);
  // When text widens, a right stop follows only if it stood at the old edge or up to TabGap before
  // it; otherwise it is pulled in only if the present edge has reached it. From 9000 to 12000,
  // 8985 becomes 12000 and 7000 stays.
  const bool follows = stop.Position >= (widths.Before < widths.Now ? widths.Before - TabGap : widths.Now);
  return follows ? widths.Now : stop.Position;
}

int32_t FitStops(const TParFormat& format, const TWidths& widths) {
  // In tables nothing is fixed. Elsewhere stops up to the left indent stay too, if that lies
  // beyond Numbers.
  const int32_t table = format[ppTabs], fixed = format[ppInTable] == 1 ? 0 : std::max(Numbers, format[ppLeftIndent]);
  const TTabTable& tabs = TabManager->GetTable(table);
  if (tabs.Count() == 0) return table;
  const TTabStop& last = tabs[tabs.Count() - 1];
  const int32_t end = FitLastStop(last, fixed, widths);
  // The same table number comes back when nothing moves, and callers compare it to see whether
  // there is a change.
  if (end == last.Position) return table;
  TTabTable fitted;
  for (int i = 0; i < tabs.Count() - 1; i++) {
    TTabStop stop = tabs[i];
    if (stop.Position > fixed)
      stop.Position = fixed + MulDiv(stop.Position - fixed, end - fixed, last.Position - fixed);
    // Stops that no longer lie before the last one are dropped, as happens where the text became
    // narrower than the fixed part.
    if (stop.Position < end) fitted.AddStop(stop);
  }
  fitted.AddStop(end, last.Kind, last.Leader);
  return TabManager->AddTable(fitted);
}

// The addressee of a letter, say.
void FitIndents(TDocEditing& doc, const TEntryWidths& before) {
  std::map<int32_t, TCompoundFragment> differing;  // by the indent that they get
  for (const auto& [par, width] : before) {
    const int32_t indent = doc.Pars[par]->Format[ppLeftIndent];
    // GetRoom, not GetRoomToCome, since the earlier width was measured with it too.
    const int32_t fitted = FitPlace(indent, Numbers, {GetRoom(doc, par), width});
    if (fitted != indent) differing[fitted].Gather(doc.GetParRange(par));
  }
  for (const auto& [indent, ranges] : differing) doc.FormatParagraphs(ranges, {{ppLeftIndent, indent}});
}

}  // namespace

TRoomOfText GetRoomOfText(TDocEditing& doc, TTabsThatFollow follow) {
  TRoomOfText rooms{.Tabs = GetEntryWidths(doc), .Indents = {}};
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    const bool inTable = doc.IsInTable(par);
    // Lists and cells are left out; their indents don't follow the width of the text.
    if (format[ppLeftIndent] > Numbers && format[ppList] <= 0 && !inTable) rooms.Indents[par] = GetRoom(doc, par);
    const TTabTable& tabs = TabManager->GetTable(format[ppTabs]);
    const int last = tabs.Count() - 1;
    if (last < 0 || follow == tfOfEntries || rooms.Tabs.contains(par)) continue;
    if (inTable && (last != 0 || tabs[0].Kind != tkDecimal)) continue;  // but amounts at their comma
    const int32_t room = GetRoomToCome(doc, par);
    // Stops further beyond the edge are not tied to it and aren't noted.
    if (tabs[last].Position <= room + TabGap) rooms.Tabs[par] = room;
  }
  return rooms;
}

void FitToRoom(TDocEditing& doc, const TRoomOfText& before) {
  // Stops go first because FitStops measures from the left indent, which FitIndents then moves.
  FitTabs(doc, before.Tabs);
  FitIndents(doc, before.Indents);
}

void FitTabs(TDocEditing& doc, const TEntryWidths& before) {
  // A style suits the narrowest of the paragraphs that have its stops; the others get stops of their own.
  TStops pars;
  std::map<int, TWidths> styles;
  TEntryWidths now = GetEntryWidths(doc);
  for (const auto& [par, width] : before) {
    if (!now.contains(par)) now[par] = GetRoomToCome(doc, par);
  }
  for (const auto& [par, width] : now) {
    const auto old = before.find(par);
    // A paragraph without an earlier width counts as unchanged, so at most a right stop beyond the
    // edge is pulled in.
    const TWidths widths{width, old == before.end() ? width : old->second};
    const TParFormat& format = doc.Pars[par]->Format;
    pars[par] = FitStops(format, widths);
    const TStyle* style = doc.Pars[par]->GetStyle();
    // Paragraphs with stops of their own have no say in what suits the style.
    if (!style || format[ppTabs] != style->ParFormat[ppTabs]) continue;
    TWidths& least = styles.try_emplace(format[ppStyle], widths).first->second;
    // Both widths are the least on their own, and may come from different paragraphs.
    least = {std::min(least.Now, widths.Now), std::min(least.Before, widths.Before)};
  }
  TStyleChange change(doc.Styles);
  for (const auto& [style, widths] : styles) {
    TParFormat& format = change.Styles[style]->ParFormat;
    const int32_t tabs = format[ppTabs], fitted = FitStops(format, widths);
    if (fitted == tabs) continue;
    format.Set(ppTabs, fitted);
    change.Changed(style);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
  // After the styles, so that only paragraphs whose style now gives them something else get stops
  // of their own.
  SetStops(doc, pars);
}

void KeepPageAtRight(const TPar& entry, TParFormat& format) {
  const TTabTable& stops = TabManager->GetTable(format[ppTabs]);
  // Without a hanging indent and with a single stop, nothing can catch the tab before the page
  // number too early.
  if (format[ppFirstIndent] >= 0 && stops.Count() < 2) return;
  TPar line(*entry.Doc);
  line.Content = entry.Content;
  line.Format = format;
  line.Flags = pfGenerated;
  // The trial line has no width limit, so the entry stays on one line and the place of its last
  // tab shows where its words end.
  line.Relayout(true, NoWidthLimit);
  const size_t tab = line.GetText().rfind(char16_t{scTab});
  if (tab == std::u16string::npos) return;
  const int32_t end = line.Lines[0]->GetTwipsX(static_cast<int32_t>(tab));
  // Words shorter than a hanging indent would have their tab stop at that indent. Left 1000 and
  // first -400 with words up to 500 become left 600 and first 0.
  if (format[ppFirstIndent] < 0 && end < format[ppLeftIndent]) {
    format.Set(ppLeftIndent, format[ppLeftIndent] + format[ppFirstIndent]);
    format.Set(ppFirstIndent, 0);
  }
  TTabTable reached;
  for (const TTabStop& stop : stops) {
    // Other stops behind the words would hold the tab back from the right one: with words up to
    // 3000, stops at 2000 and 9000 (right) stay and one at 5000 goes.
    if (stop.Position <= end || stop.Kind == tkRight) reached.AddStop(stop);
  }
  if (reached.Count() < stops.Count() && reached.Count() > 0) format.Set(ppTabs, TabManager->AddTable(reached));
}
