// Paragraph marks, special characters, and the rows of tables. Files define a row before its cells, after them, or
// both; what is in force at the row's end counts. Rows without an end, cells without a row and text behind the last
// cell are all put in order here, so that nothing of the text is lost.
#include <algorithm>

#include "formats/native/RtfReader.h"
#include "foundation/text/Encoding.h"

namespace {

// Turns the words of an RTF file that end paragraphs, cells, rows and sections, or stand for
// special characters, into the paragraphs and marks of the document. TableWord gathers a row's
// definition in row_, while EndCell counts the ended cells there and remembers where the last one
// stopped. EndRow or AbandonRow then has WriteRow bring cells and definition into line and add the
// row's end. After that the counters start again, but the definition stays for a following row
// that brings none.
constexpr int32_t WidestTable = 31680, NewCellWidth = 720, NarrowestCell = 72;

TTableCell NewCell() {
  TTableCell cell;
  for (TBorder& border : cell.Borders) border.Style = 0;  // not given: the row's (see AfterLoad.h)
  return cell;
}

// Gives the paragraph another mark in the place of the one it ends with.
void SetMark(TPar& par, int kind, uint32_t value = 0) {
  // Searches from the end, since tags without length may stand behind the mark; these stay where
  // they are. The last item with length must be a mark, because exactly TagUnits units are deleted
  // at its start.
  for (int32_t unit = par.Content.UnitCount(); unit > 0;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    unit = item.Unit;
    if (item.Length() == 0) continue;
    par.Content.Delete(unit, TContent::TagUnits);
    par.Content.InsertTag(unit, kind, value);
    return;
  }
}

bool IsBlank(const TPar& par) {
  return std::all_of(par.Content.begin(), par.Content.end(), [](const TContentItem& item) {
    return item.IsText() ? item.Text.find_first_not_of(u' ') == std::u16string_view::npos : item.Length() == 0;
  });
}

}  // namespace

bool TRtfReader::TextWord(TRtfWord word) {
  // Page and column breaks are kept just in the main text outside of tables. Elsewhere a line
  // break takes their place, so the text before and after stays apart.
  const auto inFlow = [&] {
    return !InTable() && stories_.empty() && !doc_.StateFlags[sfPasteIntoSubStory] &&
           !doc_.StateFlags[sfPasteIntoTable];
  };
  switch (word) {
    case rw_par:
    case rw_nestcell:  // a table in a cell: its cells become paragraphs
      if (Top().Mode == tmGather) {
        AddText(u"\n");
      } else {
        EndPar();
      }
      return true;
    case rw_cell:
      EndCell();
      return true;
    case rw_row:
      EndRow();
      return true;
    case rw_nestrow:
      Lose();
      return true;
    case rw_sect:
      EndSection();
      return true;
    case rw_tab:
      AddSpecial(scTab);
      return true;
    case rw_line:
      if (Top().Mode == tmGather) {
        AddText(u"\n");
      } else {
        AddSpecial(scLineBreak);
      }
      return true;
    case rw_page:
      AddSpecial(inFlow() ? scPageBreak : scLineBreak);
      return true;
    case rw_column:
      AddSpecial(inFlow() ? scColumnBreak : scLineBreak);
      return true;
    case rw_chftn:
      AddSpecial(scNoteMark);
      return true;
    case rw_chftnsep:
    case rw_chftnsepc:
      if (IsIn(rw_ftnsep)) doc_.NoteSeparators |= 1;
      if (IsIn(rw_aftnsep)) doc_.NoteSeparators |= 2;
      return true;
    case rw_ftnalt:
      if (InNote()) stories_.back()->Endnote = true;
      return true;
    case rw_chpgn:
      InsertField(ftPage, u"PAGE", u"1");
      return true;
    case rw_sectnum:
      InsertField(ftSection, u"SECTION", u"1");
      return true;
    case rw_chdate:
      InsertField(ftDate, u"DATE", ShortDateText(Now()));
      return true;
    case rw_chtime:
      InsertField(ftTime, u"TIME", FormatDateTimeW(u"ttttt", static_cast<LCID>(state_.Char[cpLanguage]), Now()));
      return true;
    case rw_uc:
      Touch();
      state_.UnicodeSkip = Number(0, 255);
      return true;
    case rw_u: {
      // Halves of a pair come one by one; some programs write the whole character as one number.
      std::u16string text;
      if (number_ > 0xFFFF) {
        AppendUtf16(text, static_cast<char32_t>(std::min(number_, 0x10FFFF)));
      } else {
        // The cast also takes negative numbers: -3913 becomes 61623, which is 0xF0B7. In a symbol
        // font this goes back to the font's own code, here 0xB7. The test leaves out 0xF000
        // itself, which would become a null character.
        char16_t code = static_cast<char16_t>(number_);
        if (Top().Mode == tmBody && state_.SymbolFont && code > 0xF000 && code < 0xF100) code -= 0xF000;
        text = code;
      }
      AddText(text);
      SkipFallback();
      return true;
    }
    default:
      break;
  }
  for (const TRtfValue& symbol : RtfSymbols) {
    if (symbol.Word != word) continue;
    const char16_t code = static_cast<char16_t>(symbol.Value);
    AddText({&code, 1});
    return true;
  }
  return false;
}

// --- Paragraphs

void TRtfReader::EndPar(bool mayBeDropCap) {
  if (Top().Mode != tmBody || state_.Deleted) return;
  const TDropCap& cap = state_.DropCap;
  if (mayBeDropCap && (cap.Position == 1 || cap.Position == 2) && stories_.empty() && !InTable() &&
      !filler_.IsEmpty() && !doc_.StateFlags[sfPasteIntoSubStory] && !doc_.StateFlags[sfPasteIntoTable]) {
    // The framed letters begin the paragraph that follows.
    TField* field = doc_.NewField(fkDropCap);
    field->DropCap = cap;
    if (state_.Par[ppLineSpacing] < 0 && state_.Par[ppLineSpacingMultiple] == 0) {
      field->DropCap.VerticalOffset = state_.Par[ppLineSpacing];
    }
    // The field begins before the letters already read and ends behind them. No paragraph mark is
    // added, so the following text joins the letters; with state_.DropCap cleared, the next mark
    // closes the paragraph as usual.
    filler_.Par().Content.InsertTag(0, tkFieldBegin, field->Handle());
    filler_.End(*field);
    Touch();
    state_.DropCap = {};
    return;
  }
  if (InNote()) MarkNote(false);
  Fill().Special(scParEnd);
  ClosePar(InTable());
}

void TRtfReader::ClosePar(bool inTable) {
  SettleParFormat();
  TParFormat format = state_.Par;
  format.Set(ppInTable, inTable && !flatTables_);
  if (format[ppInTable] == 1) context_.HasTables = true;
  filler_.Close(format);
}

void TRtfReader::EndSection() {
  if (Top().Mode != tmBody || state_.Deleted) return;
  const bool openRow = row_.CellsEnded > 0 && InTable();
  if (openRow || !stories_.empty() || doc_.StateFlags[sfPasteIntoSubStory] || doc_.StateFlags[sfPasteIntoTable]) {
    return EndPar(false);
  }
  // Cells may still wait for their row's end although the text has left the table. Their row is
  // written first, or the section break would later be taken for text behind the last cell.
  AbandonRow();
  Fill().Tag(tkSectionBreak, section_->Handle());
  ClosePar();
  auto next = std::make_unique<TSection>(doc_);
  next->AssignFormat(*section_);
  section_->Format.BreakKind = sectionStart_;
  section_ = next.get();
  doc_.HoldsLastSection = false;
  doc_.Sections.push_back(std::move(next));
  column_ = 0;
}

// --- Tables

bool TRtfReader::TableWord(TRtfWord word) {
  TRowFormat& row = row_.Row;
  TTableCell& cell = row_.Cell;
  const auto padding = [&] { return Number(0, WidestTable); };
  switch (word) {
    // A definition may also come between the last cell and the row's end; it then replaces the
    // earlier one, and the cells stay. With the last cell in paragraph 4 and 6 paragraphs, one of
    // them open, nothing closed lies behind it (5 < 5 is false). With 7, paragraph 5 does, and the
    // row is abandoned.
    case rw_trowd:
      // The paragraphs behind the last cell don't belong to its row: that one never ended.
      if (row_.CellsEnded > 0 && row_.LastCellPar + 1 < filler_.Story().Count() - filler_.IsOpen()) AbandonRow();
      row = {};
      for (TBorder& border : row.TableBorders) border.Style = 0;
      cell = NewCell();
      row_.Merges.clear();
      row_.Merge = 0;
      row_.Defined = true;
      border_ = nullptr;
      break;
    case rw_cellx: {
      border_ = nullptr;
      if (flatTables_ || row.CellCount() >= TRowFormat::MaxCells) break;
      // Right edges have to rise. With the left one at 1440, a given 1400 becomes 1512, that is
      // 1440 + NarrowestCell. This is applied after the limit of WidestTable and outweighs it.
      const int32_t left = row.CellCount() == 0 ? row.LeftEdge : row.Cells.back().RightEdge;
      cell.RightEdge = std::max(std::min(number_, WidestTable), left + NarrowestCell);
      row.Cells.push_back(cell);
      row_.Merges.push_back(row_.Merge);
      cell = NewCell();
      row_.Merge = 0;
      break;
    }
    case rw_trql:
    case rw_trqc:
    case rw_trqr:
      row.Alignment = word == rw_trql ? 0 : word == rw_trqc ? 1 : 2;
      break;
    case rw_trleft:
      row.LeftEdge = Measure();
      break;
    case rw_trrh:
      row.Height = Measure();
      break;
    case rw_trftswidth:
      row_.WidthType = number_;
      break;
    case rw_trwwidth:
      row.PreferredWidth = row_.WidthType == 2 ? Number(0, 5000) : 0;
      break;
    case rw_trgaph:
      row.CellPadding[sideLeft] = row.CellPadding[sideRight] = padding();
      break;
    case rw_trpaddl:
      row.CellPadding[sideLeft] = padding();
      break;
    case rw_trpaddt:
      row.CellPadding[sideTop] = padding();
      break;
    case rw_trpaddr:
      row.CellPadding[sideRight] = padding();
      break;
    case rw_trpaddb:
      row.CellPadding[sideBottom] = padding();
      break;
    case rw_trcbpat:
      row.TableShading = Color(number_);
      break;
    case rw_trcfpat:
      row.TablePatternColor = Color(number_);
      break;
    case rw_trshdng:
      if (number_ >= 0 && number_ <= 10000) row.TableShadingPercent = number_;
      break;
    case rw_trkeep:
      row.KeepTogether = true;
      break;
    case rw_trhdr:
      row.HeaderRow = true;
      break;

    // Files have the words for left and top exchanged.
    case rw_clpadt:
      cell.Padding[sideLeft] = padding();
      break;
    case rw_clpadl:
      cell.Padding[sideTop] = padding();
      break;
    case rw_clpadr:
      cell.Padding[sideRight] = padding();
      break;
    case rw_clpadb:
      cell.Padding[sideBottom] = padding();
      break;
    case rw_clrltvwdth:
      cell.RelativeWidth = true;
      break;
    case rw_clvertalt:
    case rw_clvertalc:
    case rw_clvertalb:
      cell.VertAlign = word == rw_clvertalt ? 0 : word == rw_clvertalc ? 1 : 2;
      break;
    case rw_clvmgf:
      cell.VMergeFirst = cell.VMerged = true;
      break;
    case rw_clvmrg:
      cell.VMerged = true;
      break;
    case rw_clmgf:
      row_.Merge = 1;
      break;
    case rw_clmrg:
      row_.Merge = 2;
      break;
    case rw_clcbpat:
      cell.Shading = Color(number_);
      break;
    case rw_clcfpat:
      cell.PatternColor = Color(number_);
      break;
    case rw_clshdng:
      if (number_ >= 0 && number_ <= 10000) cell.ShadingPercent = static_cast<int16_t>(number_);
      break;
    default:
      return false;
  }
  return true;
}

void TRtfReader::EndCell() {
  if (Top().Mode != tmBody || state_.Deleted) return;
  // One sign of a row is enough, as the definition may come after the cells. Without one, or past
  // MaxCells, the text still gets an ordinary paragraph; in the latter case EndRow adds it to the
  // last cell.
  const bool inRow = InTable() || row_.Defined || row_.CellsEnded > 0;
  if (flatTables_ || !inRow || row_.CellsEnded >= TRowFormat::MaxCells) return EndPar(false);
  TParList& story = filler_.Story();
  if (InNote()) MarkNote(false);
  Fill().Tag(tkCellEnd);
  // Some programs mark only the last paragraph of a cell as one of a table.
  for (int i = row_.LastCellPar + 1; row_.CellsEnded > 0 && i < story.Count(); i++) story[i]->Format.Set(ppInTable, 1);
  // The loop above waits until one cell has ended: after a written row LastCellPar is -1, and it
  // would mark the story from its very beginning.
  ClosePar(true);
  row_.CellsEnded++;
  row_.LastCellPar = story.Count() - 1;
}

void TRtfReader::EndRow() {
  if (Top().Mode != tmBody || state_.Deleted) return;
  if (flatTables_) return;
  TParList& story = filler_.Story();
  // Spaces between the last cell and the row's end would make a paragraph too many, so they are
  // dropped. If no cell has ended yet, just a paragraph without content is dropped, as there is no
  // cell to take over its fields.
  if (filler_.IsOpen() && IsBlank(filler_.Par())) {
    // Marks that ended here go with the last cell.
    if (row_.LastCellPar >= 0) {
      for (const TContentItem& item : filler_.Par().Content) {
        if (item.IsField()) story[row_.LastCellPar]->Content.AddTag(item.Kind, item.Value);
      }
      filler_.Drop();
    } else if (filler_.Par().Content.IsEmpty()) {
      filler_.Drop();
    }
  }
  if (filler_.IsOpen()) {
    // Text without a cell's end becomes the row's one cell if a definition or the paragraph format
    // speaks of a table. Otherwise it stays an ordinary paragraph.
    if (row_.CellsEnded == 0) {
      if (!row_.Defined && !InTable()) return EndPar(false);
      EndCell();
    } else {
      Fill().Special(scParEnd);
      ClosePar(true);
    }
  }
  if (row_.CellsEnded == 0) {
    row_.Defined = false;
    return;
  }
  // Text behind the last cell stays in it.
  const int last = story.Count() - 1;
  // With the last cell's mark in paragraph 4 and more text in 5 and 6, paragraph 4 gets an
  // ordinary end and 6 the cell's end. The cell then covers these three, and the row's end goes in
  // at 7.
  if (last > row_.LastCellPar) {
    SetMark(*story[row_.LastCellPar], tkChar, scParEnd);
    SetMark(*story[last], tkCellEnd);
    for (int i = row_.LastCellPar; i <= last; i++) story[i]->Format.Set(ppInTable, 1);
    row_.LastCellPar = last;
  }
  WriteRow(story.Count());
}

void TRtfReader::AbandonRow() {
  if (row_.CellsEnded > 0) WriteRow(row_.LastCellPar + 1);
}

// The row's end goes in at index, which must be right behind the last cell. The definition is
// copied, as row_.Row may have to serve the next row too.
void TRtfReader::WriteRow(int index) {
  TParList& story = filler_.Story();
  auto row = std::make_unique<TTableRow>(row_.Row);
  std::vector<TTableCell>& cells = row->Cells;
  const bool measured = !cells.empty();  // else the cells share the width of the text
  // More cells than definitions: with the last edge at 1440, two more get 2160 and 2880. If no
  // cell was defined, the edges stay as NewCell leaves them.
  while (static_cast<int>(cells.size()) < row_.CellsEnded) {
    const int32_t left = cells.empty() ? row->LeftEdge : cells.back().RightEdge;
    cells.push_back(NewCell());
    if (measured) cells.back().RightEdge = std::min(left + NewCellWidth, WidestTable);
  }
  // More definitions than cells: each missing cell becomes a paragraph with nothing but a cell's
  // end, and index moves on with it.
  for (; row_.CellsEnded < static_cast<int>(cells.size()); row_.CellsEnded++) {
    TPar* par = story.Insert(index++, std::make_unique<TPar>(doc_));
    par->Content.AddTag(tkCellEnd);
    par->Format = CellParFormat();
  }
  // Cells that were joined with the one to their left: an empty one vanishes, and leaves it its width.
  int par = index - 1;
  // Goes from right to left, so that an erased cell doesn't shift those still to come and widths
  // are handed on. With edges 1000, 2000 and 3000 and the last two cells joined and empty, the
  // second takes 3000 and then the first. The inner loop stops at the mark before, so the cell
  // fills paragraphs par + 1 to last.
  for (size_t i = cells.size(); i-- > 0;) {
    const int last = par;
    do par--;
    while (par >= 0 && !story[par]->EndsWithMark(scCellEnd) && !story[par]->EndsWithMark(scRowEnd));
    const bool joined = i > 0 && i < row_.Merges.size() && row_.Merges[i] == 2;
    // A joined cell with text or several paragraphs stays a cell of its own, as erasing it would
    // lose them.
    if (!joined || last - par != 1 || story[last]->Length() != 1) continue;
    cells[i - 1].RightEdge = cells[i].RightEdge;
    cells[i - 1].Borders[sideRight] = cells[i].Borders[sideRight];
    cells.erase(cells.begin() + static_cast<ptrdiff_t>(i));
    // The begin or end of a field moves to the paragraph before, or its other half would stand
    // alone.
    for (const TContentItem& item : story[last]->Content) {
      if (item.IsField() && last > 0) story[last - 1]->Content.AddTag(item.Kind, item.Value);
    }
    story.Delete(last);
    index--;
  }
  TPar* end = story.Insert(index, std::make_unique<TPar>(doc_));
  end->Content.AddTag(tkRowEnd, doc_.TableRows.Add(std::move(row))->Handle());
  end->Format = CellParFormat();
  context_.HasTables = true;
  row_.CellsEnded = 0;
  row_.LastCellPar = -1;
  row_.Defined = false;
}
