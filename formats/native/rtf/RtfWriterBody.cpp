// The text: paragraphs with their runs of equal format, fields and notes. Only what changes is written, and a change
// for a few words stands in a group of its own.
#include <algorithm>
#include <ranges>
#include <span>

#include "document/model/FieldTypes.h"
#include "document/model/InnerFields.h"
#include "document/model/StateFlags.h"
#include "editing/fields/TypingInFields.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "formats/native/rtf/RtfWriter.h"
#include "formats/paste/CopiedSections.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Tables.h"

namespace {

bool IsDateField(const TField& field) {
  return std::ranges::count(std::initializer_list<int>{ftCreateDate, ftSaveDate, ftPrintDate, ftDate, ftTime},
                            field.Type);
}

// In a font of symbols other programs take the letters of a field's code for symbols.
TCharFormat WithFontOfLetters(TCharFormat format, const TCharFormat& before) {
  const auto isSymbol = [](const TCharFormat& each) { return FontManager->FontOf(each)->Symbol; };
  if (isSymbol(format)) format[cpFont] = (isSymbol(before) ? DefaultCharFormat() : before)[cpFont];
  return format;
}

// Of two versions LibreOffice takes the first, and others the second, in which there is nothing.
constexpr std::string_view ParForLibreOffice = "{\\upr{\\par}{\\*\\ud}}";
constexpr std::string_view TextForLibreOffice = "{\\upr{\\u8203 }{\\*\\ud}}";  // a space without width
constexpr std::string_view ThinLineForLibreOffice = "{\\upr{\\fs2\\par}{\\*\\ud}}";
constexpr std::string_view ThinTextForLibreOffice = "{\\upr{\\fs2\\u8203 }{\\*\\ud}}";

// Such a break is lost to LibreOffice, unless there is text behind it.
bool EndsWithColumnBreak(const TPar& par) { return par.Length() > 1 && par.GetChar(par.Length() - 2) == scColumnBreak; }

bool HaveOtherNumbers(const TCharFormat& one, const TCharFormat& other) {
  constexpr TCharProp shown[] = {cpFont, cpSize, cpBold, cpItalic, cpStrikeout, cpColor};
  return std::ranges::any_of(shown, [&](TCharProp prop) { return one[prop] != other[prop]; });
}

// Whether each field that begins or ends in a paragraph does both there.
bool HoldsWholeFields(const TPar& par) {
  std::vector<const TField*> open;
  for (const TContentItem& item : par.Content) {
    const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
    if (!field || field->Kind != fkField) continue;
    if (item.Kind == tkFieldBegin) {
      open.push_back(field);
    } else if (std::erase(open, field) == 0) {
      return false;
    }
  }
  return open.empty();
}

// Of bookmarks that begin together, an empty one comes first: else LibreOffice loses the others, and shows an error in
// place of each reference to them.
void PutEmptyFirst(std::span<TFormatRun> runs) {
  const auto bookmark = [&](size_t i, int kind) -> const TField* {
    const TField* field =
        i < runs.size() && runs[i].Item.IsTag(kind) ? TField::FromHandle(runs[i].Item.Value) : nullptr;
    return field && field->Kind == fkBookmark ? field : nullptr;
  };
  size_t last = 0;
  while (bookmark(last, tkFieldBegin) && !bookmark(last + 1, tkFieldEnd)) last++;
  if (last == 0 || !bookmark(last, tkFieldBegin) || bookmark(last + 1, tkFieldEnd) != bookmark(last, tkFieldBegin))
    return;
  const auto empty = runs.begin() + static_cast<std::ptrdiff_t>(last);
  std::rotate(runs.begin(), empty, empty + 2);
}

// Likewise of those of one text, such as a heading, the first to begin is the first to end. open: in the order of their
// beginnings.
void QueueEnds(TDocModel& doc, std::span<TFormatRun> runs, const std::vector<const TField*>& open) {
  const auto fieldOf = [](const TFormatRun& run) { return TField::FromHandle(run.Item.Value); };
  const auto endsBookmark = [&](const TFormatRun& run) {
    return run.Item.IsTag(tkFieldEnd) && fieldOf(run) && fieldOf(run)->Kind == fkBookmark;
  };
  if (runs.size() < 2 || !endsBookmark(runs[0]) || !endsBookmark(runs[1])) return;
  const TDocPos start = doc.GetFieldRange(*fieldOf(runs[0])).Start;
  const auto others = std::ranges::find_if_not(
      runs, [&](const auto& run) { return endsBookmark(run) && doc.GetFieldRange(*fieldOf(run)).Start == start; });
  std::ranges::sort(runs.begin(), others, {}, [&](const auto& run) { return std::ranges::find(open, fieldOf(run)); });
}

}  // namespace

// --- Formats

void TRtfWriter::WriteParReset() {
  out_.Word(rw_pard);
  WriteCharReset();
  now_.Par = RtfDefaultParFormat();
  now_.Frame = nullptr;
  Doubt(now_.Char, 0);
  Doubt(now_.Par, 0);
}

void TRtfWriter::WriteCharReset() {
  out_.Word(rw_plain);
  now_.Char = DefaultCharFormat();
  WriteCharProp(cpFont, now_.Char[cpFont]);
  WriteCharProp(cpSize, now_.Char[cpSize]);
}

void TRtfWriter::Doubt(TCharFormat& known, int style) const {
  if (style < 0 || style >= std::ssize(styles_)) return;
  const TCharFormat &said = styles_[static_cast<size_t>(style)].first, plain = DefaultCharFormat();
  for (int index = cpSize + 1; index < CharPropCount; index++) {  // fonts and sizes are said always
    const auto prop = TCharProp(index);
    if (known[prop] == plain[prop] && said[prop] != plain[prop]) known[prop] = Unset;
  }
}

void TRtfWriter::Doubt(TParFormat& known, int style) const {
  const TParFormat plain = RtfDefaultParFormat();
  const TStyleList& styles = doc_.Styles;
  // LibreOffice takes a plain value for none, and shows that of a style further down.
  for (int count = 0; style >= 0 && style < std::ssize(styles_) && count < styles.Count(); count++) {
    const TParFormat& said = styles_[static_cast<size_t>(style)].second;
    const bool isSaid = SaysFormat(*styles[style]);
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppRightIndent, ppLineSpacing, ppLineSpacingMultiple,
                                ppAlignment, ppSpaceBefore, ppSpaceAfter, ppWidowControl, ppNoHyphenation, ppList}) {
      if (known[prop] == plain[prop] && (said[prop] != plain[prop] || !isSaid)) known.Set(prop, Unset);
    }
    style = styles[style]->BasedOn;
  }
}

void TRtfWriter::DoubtIndents(TParFormat& known) {
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
    if (known[indent] == 0) known.Set(indent, Unset);
  }
}

void TRtfWriter::TakeCharFormat(const TCharFormat& format) {
  for (int index = 0; index < CharPropCount; index++) {
    const auto prop = TCharProp(index);
    if (format[prop] == now_.Char[prop] || format[prop] == Unset) continue;
    if (prop == cpCharStyle) {
      const auto numberOf = [&](int32_t style) {
        const auto found = charStyles_.find(style);
        return found != charStyles_.end() ? found->second.Number : doc_.Styles.Count();
      };
      if (numberOf(format[prop]) != numberOf(now_.Char[prop])) out_.Word(rw_cs, numberOf(format[prop]));
    }
    WriteCharProp(prop, format[prop]);
    now_.Char[prop] = format[prop];
  }
}

// Some properties have no word that takes them back: then the paragraph's format begins anew.
void TRtfWriter::TakeParFormat(TParFormat format, const TDropCap* frame) {
  if (!withRows_) format.Set(ppInTable, 0);
  if (format == now_.Par && frame == now_.Frame) return;
  const TParFormat plain = RtfDefaultParFormat();
  const auto dropped = [&](TParProp prop) {
    return format[prop] != now_.Par[prop] && format[prop] == plain[prop] && now_.Par[prop] != Unset;
  };
  bool anew = frame != now_.Frame || format[ppBorders] != now_.Par[ppBorders] ||
              format[ppShading] != now_.Par[ppShading] || (format[ppTabs] != now_.Par[ppTabs] && now_.Par[ppTabs] != 0);
  for (const TParProp prop : {ppList, ppKeepWithNext, ppKeepTogether, ppPageBreakBefore, ppContextualSpacing, ppInTable,
                              ppSuppressLineNumbers, ppOutlineLevel, ppCollapsed, ppStyle, ppWidowControl}) {
    anew |= dropped(prop);
  }
  const bool relisted = format[ppList] != now_.Par[ppList] || format[ppListLevel] != now_.Par[ppListLevel];
  const bool otherStyle = format[ppStyle] != now_.Par[ppStyle];
  if (anew) {
    out_.Word(rw_pard);
    const bool broke = now_.Par[ppPageBreakBefore] != 0;
    now_.Par = plain;
    if (broke) now_.Par.Set(ppPageBreakBefore, Unset);    // which our reader keeps when the paragraph has begun
    if (format[ppInTable]) now_.Par.Set(ppStyle, Unset);  // which LibreOffice keeps from the cell before
  }
  if (otherStyle) WriteCharReset();  // LibreOffice takes what the style before said for what this one does
  if (format[ppList] != 0 && (anew || relisted)) DoubtIndents(now_.Par);
  const bool restyled = format[ppStyle] != now_.Par[ppStyle];
  if (anew || restyled) Doubt(now_.Par, format[ppStyle]);
  if (restyled || otherStyle) Doubt(now_.Char, format[ppStyle]);
  const int32_t outline = now_.Par[ppOutlineLevel];
  WriteParFormat(format, now_.Par);
  if (frame && anew) WriteFrame(*frame);
  now_.Par = format;
  now_.Frame = frame;
  if (HasImpliedOutline(format)) now_.Par.Set(ppOutlineLevel, outline);
}

// --- Paragraphs

void TRtfWriter::WriteBody() {
  bool tableFirst = false;
  if (!Has(soNoDocInfo)) {
    WriteNoteSeparators();
    const TSection& first = *doc_.GetSection(ranges_[0].Start.Par);
    const TSection& home = IsPartOfText(doc_, first, ranges_[0]) ? GetHome(doc_, first) : first;
    if (SaysCopied()) out_.Word(rw_copiedsection, DescribeCopied(first));
    const bool breaks = &first != doc_.Sections.back().get();
    const bool whole = ranges_[0].Start == TDocPos{first.FirstPar, 0};  // the end of a text alone brings no page
    if (!options_.ToMemory || BringsPages(first) || HoldsAllText() ||
        (&home == &first && EndsInRange(first) && (breaks || whole || !doc_.StateFlags[sfWritingSelection]))) {
      WriteSectionFormat(first, true);
    } else if (doc_.Sections.size() > 1 && doc_.GetStory(ranges_[0].Start.Par) == stMainText) {
      WriteSectionSettings(home, true);  // among sections a chapter looks for its like
      if (SaysCopied() && first.IsAnnex) out_.Word(rw_annex);
    }
    tableFirst = breaks && EndsInRange(first) && doc_.IsInTable(ranges_[0].Start.Par);
  }
  WriteParReset();
  if (tableFirst) out_.Raw(ThinTextForLibreOffice);  // else it loses the breaks between this section and other tables
  if (options_.Beside) chosenShapes_ = doc_.SelectedShapes;
  for (const TFragment& range : ranges_) {
    withRows_ = KeepsRows(range);
    if (doc_.StateFlags[sfWritingSelection] && IsApart(range)) out_.Word(rw_copiedpiece);
    WriteRange(range);
    const bool cut = range.End.Offset > 0 && range.End.Offset < doc_.GetParLength(range.End.Par);
    const bool inRow = withRows_ && doc_.IsInTable(range.End.Par);
    if (cut && !inRow && (&range != &ranges_.Last() || !options_.ToMemory || Has(soWholePars))) EndPar(range.End.Par);
    CloseCutRow(range);
  }
}

// Whether text was left between it and the one before. Cells belong together.
bool TRtfWriter::IsApart(const TFragment& range) const {
  if (&range == &ranges_[0] || doc_.IsInTable(range.Start.Par)) return false;
  const std::u16string between = doc_.GetRangeText({(&range - 1)->End, range.Start});
  return std::ranges::any_of(between, [](char16_t c) { return !CodeOrBlankChars.Contains(c); });
}

// The range may be a note or a header, in the middle of another range.
void TRtfWriter::WriteRange(const TFragment& range) {
  std::vector<TOpenField> outerFields = std::exchange(openFields_, {});
  std::vector<const TField*> outerMarks = std::exchange(openMarks_, {});
  std::optional<TFormatRun> outerIndex = std::exchange(indexBegin_, std::nullopt);
  const bool outerRows = std::exchange(withRows_, KeepsRows(range));
  const int last = std::min(range.End.Par, doc_.Pars.Count() - 1);
  bool pictured = false, behindPicture = false;  // see WriteApart
  for (int par = range.Start.Par; par <= last; par++) {
    const int32_t length = doc_.GetParLength(par);
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
    const int32_t to = par == range.End.Par ? std::min(range.End.Offset, length) : length;
    if (from >= to && length > 0 && range.Start != range.End) continue;
    if (withRows_ && doc_.IsInTable(par) && (par == range.Start.Par || par == doc_.GetRowRange(par).Start.Par)) {
      if (doc_.IsRowEnd(par)) continue;  // of a row that the range has nothing of
      WriteRowDefinition(par, range);
      behindPicture = pictured;
    }
    if (behindPicture && doc_.IsInTable(par) && !doc_.IsRowEnd(par) && to - from == length)
      WriteApart(par);
    else
      WriteParagraph(par, from, to);
    if (doc_.Pars[par]->EndsWithMark(scParEnd)) {
      pictured = false;
    } else if (!doc_.Pars[par]->AnchoredShapes().IsEmpty()) {
      pictured = true;
    }
    if (!options_.ToMemory && doc_.GetStory(par) == stMainText) ReportProgress(par);
  }
  CloseFields(nullptr);
  symbol_ = nullptr;
  while (!openMarks_.empty()) WriteFieldEnd(*openMarks_.back(), last);
  openFields_ = std::move(outerFields);
  openMarks_ = std::move(outerMarks);
  indexBegin_ = std::move(outerIndex);
  withRows_ = outerRows;
}

// The letter stands in a frame, which is a paragraph of its own.
TParFormat TRtfWriter::DropCapFormat(const TPar& par, const TDropCap& cap) {
  TParFormat frame = RtfDefaultParFormat();
  frame.Set(ppPageBreakBefore, par.Format[ppPageBreakBefore]);
  frame.Set(ppLeftIndent, par.Format[ppLeftIndent] + std::min(0, par.Format[ppFirstIndent]));
  frame.Set(ppKeepWithNext, 1);
  if (cap.VerticalOffset < 0) {
    frame.Set(ppLineSpacing, cap.VerticalOffset);
    frame.Set(ppLineSpacingMultiple, 0);
  }
  return frame;
}

void TRtfWriter::WriteFrame(const TDropCap& cap) {
  constexpr int inMargin = 2;
  out_.Raw("\\pvpara");
  out_.Raw(cap.Position == inMargin ? "\\phpg" : "\\phcol");  // unsaid, LibreOffice takes the first column
  if (cap.Distance > 0) {
    out_.Word(rw_dxfrtext, cap.Distance);
    out_.Raw("\\dfrmtxtx" + std::to_string(cap.Distance) + "\\dfrmtxty0");
  }
  out_.Word(rw_dropcapli, cap.Lines);
  out_.Word(rw_dropcapt, cap.Position);
}

// LibreOffice loses shapes in the letter's frame, unless they stand in front of its format.
void TRtfWriter::WriteShapesBeforeFrame(std::vector<TFormatRun>& runs) {
  for (auto run = runs.begin(); run != runs.end() && run->Item.IsField();) {
    const TField* field = TField::FromHandle(run->Item.Value);
    if (!field || !field->Shape) {
      ++run;
      continue;
    }
    if (run->Item.Kind == tkFieldBegin) WriteShape(*field->Shape);
    run = runs.erase(run);
  }
}

// In the first paragraph behind a table LibreOffice loses a page break. There, what stands behind one that begins the
// paragraph begins a page, until the end of its paragraph says what holds for others.
bool TRtfWriter::BeginsPageForOthers(int par) const {
  if (par != behindTable_ && par != behindTable_ + 1) return false;
  const std::u16string text = doc_.Pars[behindTable_]->GetText();
  return text.size() > 1 && text[0] == scPageBreak && (text.size() > 2) == (par == behindTable_) &&
         doc_.GetParLength(par) > 1;
}

// It heeds other breaks there, and those in front of an empty paragraph, where a paragraph ends before them, and a
// section that ends between two tables, and has text, where it ends with some.
void TRtfWriter::WriteBeforeBreak(char16_t code, bool begins) {
  const int next = behindTable_ + 1;
  const bool alone = doc_.GetParLength(behindTable_) == 2 && next < doc_.Pars.Count() && doc_.GetParLength(next) == 1;
  if (code == scPageBreak && (!begins || alone)) out_.Raw(ParForLibreOffice);
  if (code != scSectionBreak || !begins || next >= doc_.Pars.Count() || !doc_.IsInTable(next)) return;
  const auto pars = std::views::iota(doc_.GetSection(behindTable_)->FirstPar, behindTable_);
  if (!std::ranges::all_of(pars, [&](int par) { return doc_.IsInTable(par); })) out_.Raw(TextForLibreOffice);
}

// The label is for programs that know no lists.
void TRtfWriter::WriteListLabel(const TPar& par) {
  const TState outside = now_;
  out_.Group(rw_listtext);
  WriteParReset();
  for (const auto& [item, format] : SplitIntoRuns(*par.NumberPar, 0, par.NumberPar->Length())) {
    TakeCharFormat(format);
    if (item.IsText()) WriteLetters(item.Text);
    if (item.IsTag(tkShape)) out_.Text(par.GetList()->Level(par.Format[ppListLevel]).NumberText);
    if (item.IsTag(tkChar) && item.Value == scTab) out_.Word(rw_tab);
  }
  out_.Close();
  now_ = outside;
}

// Where no paragraph ends in a row behind its last floating picture, LibreOffice takes each "\pard" of the next row for
// one more paragraph. The end of a group takes a format back without it.
void TRtfWriter::WriteApart(int par) {
  const int32_t length = doc_.GetParLength(par);
  if (!HoldsWholeFields(*doc_.Pars[par])) return WriteParagraph(par, 0, length);
  const TState outside = now_;
  out_.Open();
  now_.Par.Set(ppStyle, Unset);
  WriteParagraph(par, 0, length);
  out_.Close();
  now_ = outside;
}

void TRtfWriter::WriteParagraph(int index, int32_t from, int32_t to) {
  TPar& par = *doc_.Pars[index];
  par.Normalize();
  const bool beginsPage = from == 0 && to == par.Length() && BeginsPageForOthers(index);
  const TField* dropCap = from == 0 && !Has(soFieldsAsText) ? par.GetDropCap() : nullptr;
  std::vector<TFormatRun> runs = SplitIntoRuns(par, from, to, !Has(soFieldsAsText));
  if (dropCap) {
    // When the letter begins columns below a title, LibreOffice moves both to the next page, unless a line comes first.
    const TSection& section = *doc_.GetSection(index);
    if (sectionBegin_ == sbContinuous && section.FirstPar == index && section.Format.ColumnCount > 1)
      out_.Raw(ThinLineForLibreOffice);
    WriteShapesBeforeFrame(runs);
    TakeParFormat(DropCapFormat(par, dropCap->DropCap), &dropCap->DropCap);
  } else {
    if (from == 0 && to == par.Length() && par.GetList() && par.NumberPar) WriteListLabel(par);
    TParFormat format = WithListTab(GetWrittenParFormat(doc_, index));
    if (beginsPage) format.Set(ppPageBreakBefore, 1);
    TakeParFormat(format);
  }

  WriteChosenShapes(index);
  PutIndexBetweenBreaks(doc_, runs, indexBegin_);
  if (!options_.ToMemory) PutTableBehindTitle(par, runs, indexBegin_);
  if (from == 0 && !Has(soFieldsAsText)) PartBreakFromField(runs);
  if (from > 0 && !runs.empty() && !Has(soFieldsAsText)) {
    // What is copied from within a link still leads somewhere.
    const TField* link = doc_.FindFieldOfType({index, from}, ftHyperlink);
    if (link && doc_.GetFieldRange(*link).Start < TDocPos{index, from}) WriteFieldBegin(*link, runs[0].Format, index);
  }
  std::optional<TState> outside;  // of the group for a format that is left again at once
  const auto closeGroup = [&] {
    if (!outside) return;
    out_.Close();
    now_ = *std::exchange(outside, std::nullopt);
  };
  const auto isField = [](const TFormatRun& run) { return run.Item.IsField(); };
  const TCharFormat* lastText = nullptr;
  for (auto run = runs.begin(); run != runs.end(); ++run) {
    const TContentItem& item = run->Item;
    if (item.IsField()) {
      PutEmptyFirst({run, runs.end()});
      QueueEnds(doc_, {run, runs.end()}, openMarks_);
      const TField* field = TField::FromHandle(item.Value);
      if (!field || Has(soFieldsAsText)) continue;
      if (field->Kind == fkShapeAnchor && options_.Beside && !options_.Beside->Contains(field->Shape)) continue;
      closeGroup();
      if (field == dropCap && item.Kind == tkFieldEnd) {
        out_.Paragraph();
        TParFormat rest = WithListTab(par.Format);
        if (rest[ppPageBreakBefore]) rest.Set(ppPageBreakBefore, Unset);  // the letter has begun the page
        TakeParFormat(rest);
        // Of a letter that was copied alone, this is all that tells the size of its text.
        if (std::next(run) == runs.end()) TakeCharFormat(par.GetPlainFormat(to + 1));
      } else if (item.Kind == tkFieldBegin) {
        const auto first = std::find_if_not(run, runs.end(), isField);
        WriteFieldBegin(*field, first == runs.end() ? run->Format : first->Format, index);
      } else {
        WriteFieldEnd(*field, index);
      }
      continue;
    }
    if (symbol_ && item.IsText()) continue;
    if (beginsPage && !item.IsText() && item.PlainText() == par.GetLastChar()) {
      closeGroup();
      TakeParFormat(WithListTab(par.Format));
    }
    if (run->Format != now_.Char) closeGroup();
    const bool raised = run->Format[cpVertPos] > 0;
    if (run->Format != now_.Char || (raised && !outside)) {
      const auto next =
          std::find_if(run, runs.end(), [&](const TFormatRun& r) { return isField(r) || r.Format != run->Format; });
      // LibreOffice loses what follows a paragraph in which raised text was left open, unless a group ends with it.
      const bool alone = raised && (next == runs.end() ? !par.EndsWithMark(scSectionBreak) : !isField(*next));
      if (alone && now_.Char[cpVertPos] > 0) {
        TCharFormat level = now_.Char;
        level[cpVertPos] = 0;
        TakeCharFormat(level);
      }
      if (alone || (next != runs.end() && !isField(*next) && next->Format == now_.Char)) {
        outside = now_;
        out_.Open();
      }
      TakeCharFormat(run->Format);
    }
    if (!item.IsText()) {
      // LibreOffice shows a mark behind text and a page break as an empty line on the next page.
      const bool endsPage = lastText && item.PlainText() == scPageBreak && runs.end() - run == 2 && !par.GetList();
      if (index == behindTable_)
        WriteBeforeBreak(item.PlainText(), std::all_of(runs.begin(), run, isField));
      else if (endsPage && par.EndsWithMark(scParEnd))
        out_.Raw(ParForLibreOffice);
      // The number of a list looks like the mark; in LibreOffice, like the last text.
      const bool numbered = item.PlainText() == par.GetLastChar() && par.GetList();
      if (numbered && lastText && HaveOtherNumbers(*lastText, run->Format)) out_.Raw(TextForLibreOffice);
      WriteSpecial(item, index);
    } else {
      WriteText(item.Text);
      lastText = &run->Format;
    }
  }
  closeGroup();
  if (options_.Beside && to < par.Length()) WriteShapesOfRest(par, runs);
  if (!out_.RawText) out_.Raw("\r\n");
}

void TRtfWriter::WriteSpecial(const TContentItem& item, int par) {
  static constexpr TRtfValue words[] = {{rw_column, scColumnBreak}, {rw_line, scLineBreak}, {rw_tab, scTab},
                                        {rw_chftn, scNoteMark},     {rw_cell, scCellEnd},   {rw_row, scRowEnd}};
  switch (const char16_t code = item.PlainText()) {
    case scParEnd:
      if (EndsWithColumnBreak(*doc_.Pars[par])) out_.Raw(TextForLibreOffice);
      if (par != unmarkedPar_) return EndPar(par);
      unmarkedFormat_ = now_.Char;
      return;
    case scSectionBreak: {
      // A part of the text that is saved in a file of its own would get an empty page behind it.
      const bool isLast = ranges_.Last().End <= TDocPos{par + 1, 0} && par + 1 < doc_.StoryCounts[stMainText];
      if (isLast && !options_.ToMemory && !Has(soInsert)) return out_.Paragraph();
      for (TOpenField& open : openFields_) open.BrokenAt = par;
      const TSection* ended = TSection::FromHandle(item.Value);
      if (ended && HidesPageBreak(*ended, par)) out_.Raw(TextForLibreOffice);
      const bool isPart = doc_.StateFlags[sfClipNotesDoc] && doc_.Pars[par]->Has(pfEndsForOthers);
      if (isPart && !options_.Range) out_.Word(rw_copiedsection, csPart);
      const int next = isLast ? par + 1 : FindNextPar(par);
      return WriteSectionEnd(next,
                             ended && next == par + 1 ? BreakKindToWrite(doc_, *ended) : FindPieceBeginning(next));
    }
    case scShape:
      if (TShape* shape = TShape::FromHandle(item.Value)) WritePicture(*shape);
      return;
    case scPageBreak:
      return WritePageBreak(par);
    case scNoBreakSpace:
      return out_.Raw("\\~");
    case scNoBreakHyphen:
      return out_.Raw("\\_");
    case scOptionalHyphen:
      return out_.Raw("\\-");
    default:
      if (code == scRowEnd && !withRows_) return;
      if (code == scRowEnd) behindTable_ = par + 1;
      if (const TRtfWord word = RtfWordFor(words, code, rwUnknown); word != rwUnknown) out_.Word(word);
  }
}

// Behind chosen pieces another one follows than in the text.
int TRtfWriter::FindNextPar(int par) const {
  const auto next = std::ranges::find_if(ranges_, [&](const TFragment& range) { return range.Start.Par > par; });
  const auto holds = [&](const TFragment& range) { return range.Start.Par <= par && TDocPos{par + 1, 0} < range.End; };
  return next == ranges_.end() || std::ranges::any_of(ranges_, holds) ? par + 1 : next->Start.Par;
}

// Between two pieces a section ends where one of them is a whole one.
void TRtfWriter::EndPar(int par) {
  const int next = ranges_.Count() > 1 && doc_.GetStory(par) == stMainText ? FindNextPar(par) : par;
  if (next == par || next > doc_.GetStoryEnd(stMainText)) return out_.Paragraph();
  const TSection &ended = *doc_.GetSection(par), &section = *doc_.GetSection(next);
  if (&ended == &section || !(BringsPages(ended) || BringsPages(section))) return out_.Paragraph();
  WriteSectionEnd(next, FindPieceBeginning(next));
}

// On the odd page, say, on which it began behind others.
TBreakKind TRtfWriter::FindPieceBeginning(int par) const {
  if (par > doc_.GetStoryEnd(stMainText) || doc_.GetSection(par)->FirstPar != par) return sbNextPage;
  return std::max(FindSectionBeginning(doc_, *doc_.GetSection(par)), sbNextPage);
}

// --- Fields and notes

// Of what is written, the range in which the field begins, and behind which it ends.
const TFragment* TRtfWriter::FindCut(const TField& field) const {
  const TFragment place = doc_.GetFieldRange(field);
  for (const TFragment& range : ranges_) {
    if (range.Start <= place.Start && place.Start < range.End && range.End < place.End) return &range;
  }
  return nullptr;
}

// A part of what a field shows is text: as a field it would become the whole result with the next update. Without the
// mark of its last paragraph it is whole, and a part of a link or an answer is one itself.
bool TRtfWriter::IsPartOfResult(const TField& field) const {
  const TFragment* range = FindCut(field);
  if (!range || field.IsField(ftHyperlink) || field.IsField(ftXE) || IsAnswer(field)) return false;
  const auto [par, offset] = std::pair(range->End.Par, range->End.Offset);
  return offset < doc_.GetParLength(par) - 1 || doc_.GetFieldRange(field).End > TDocPos{par + 1, 0};
}

// first: the format of the first character inside.
void TRtfWriter::WriteFieldBegin(const TField& field, const TCharFormat& first, int par) {
  switch (field.Kind) {
    case fkField: {
      if (IsPartOfResult(field)) break;
      const std::u16string forOthers = IndexCodeForOthers(field);
      TakeCharFormat(WithFontOfLetters(first, now_.Char));  // which other programs give to a new result
      openFields_.push_back({&field, now_});
      out_.Group(rw_field);
      if (IsLockedForOthers(doc_, field)) out_.Word(rw_fldlock);
      if (!forOthers.empty()) out_.Info(rw_fldfullinst, field.Code, true);
      out_.Destination(rw_fldinst);
      out_.Open();
      if (IsDateField(field)) out_.Word(rw_lang, first[cpLanguage]);
      WriteCode(u" " + (forOthers.empty() ? GetWrittenCode(doc_, field) : forOthers) + u" ");
      out_.Raw("}}");
      out_.Group(rw_fldrslt);
      if (!field.IsField(ftSymbol)) break;
      CloseField();
      symbol_ = &field;
      break;
    }
    case fkBookmark:
      if (field.Flags & ffHidden || FindCut(field))
        break;  // it would be a second one of its name where that comes back
      out_.Info(rw_bkmkstart, field.Code, true);
      openMarks_.push_back(&field);
      break;
    case fkNoteRef:
    case fkNoteMark: {
      const bool endnote =
          field.Kind == fkNoteRef ? field.Related && field.Related->Endnote : doc_.GetStory(par) == stEndnotes;
      if (!Has(soNoDocInfo)) out_.Word(rw_cs, doc_.Styles.Count() + 1 + endnote);
      openMarks_.push_back(&field);
      break;
    }
    case fkShapeAnchor:
      if (field.Shape) WriteShape(*field.Shape);
      break;
    default:
      break;
  }
}

void TRtfWriter::WriteCode(std::u16string_view code) {
  for (const TCodePart& part : PartFieldCode(code)) {
    if (part.Kind == TCodePart::Text) {
      out_.Text(part.Code);
    } else if (part.Kind == TCodePart::FieldBegin) {
      out_.Group(rw_field);
      out_.Destination(rw_fldinst);
    } else {
      out_.Raw("}");
      out_.Group(rw_fldrslt);
      out_.Raw("}}");
    }
  }
}

void TRtfWriter::CloseField() {
  out_.Raw("}}");
  now_ = openFields_.back().Outside;
  // For other programs the settings of a section that began inside have ended with the group.
  if (const int par = openFields_.back().BrokenAt; par >= 0 && par + 1 < doc_.StoryCounts[stMainText]) {
    out_.Word(rw_sectd);
    WriteBreakKind(BreakKindToWrite(doc_, *doc_.GetSection(par)));
    WriteSectionSettings(*doc_.GetSection(par + 1), false);
  }
  openFields_.pop_back();
}

void TRtfWriter::WriteFieldEnd(const TField& field, int par) {
  if (std::erase(openMarks_, &field) > 0) {
    if (field.Kind == fkBookmark) return out_.Info(rw_bkmkend, field.Code, true);
    if (field.Kind == fkNoteRef) WriteNote(field);
    if (!Has(soNoDocInfo)) out_.Word(rw_cs, doc_.Styles.Count());
    return;
  }
  if (symbol_ == &field) symbol_ = nullptr;
  if (std::ranges::count(openFields_, &field, &TOpenField::Field) > 0) CloseFields(&field);
}

// Fields that overlap can't be written so. The paragraph goes on in the format that it has.
void TRtfWriter::CloseFields(const TField* last) {
  const TState inside = now_;
  while (!openFields_.empty()) {
    const TField* closed = openFields_.back().Field;
    CloseField();
    if (closed == last) break;
  }
  TakeParFormat(inside.Par, inside.Frame);
}

void TRtfWriter::WriteNote(const TField& reference) {
  const TField* note = reference.Related;
  if (!note) return;
  const TState outside = now_;
  out_.Group(rw_footnote);
  if (note->Endnote) out_.Word(rw_ftnalt);
  WriteParReset();
  const TFragment body = NoteBodyRange(doc_, *note);
  // The group's end stands for the last mark, but not for a paragraph that holds nothing else.
  if (doc_.GetParLength(body.End.Par) > 1) unmarkedPar_ = body.End.Par;
  WriteRange(body);
  if (unmarkedPar_ >= 0) TakeCharFormat(unmarkedFormat_);  // which a field that ends behind the mark takes along
  unmarkedPar_ = -1;
  out_.Close();
  now_ = outside;
}
