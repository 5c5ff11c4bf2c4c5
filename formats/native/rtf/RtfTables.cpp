// Paragraph marks, special characters, and the rows of tables. Files define a row before its cells, after them, or
// both; what is in force at the row's end counts.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/tables/TableEditing.h"
#include "formats/native/rtf/RtfReader.h"
#include "foundation/text/Encoding.h"

namespace {

constexpr int32_t WidestTable = 31680, FarthestEdge = 3 * WidestTable;
constexpr int32_t NarrowestCell = 72;  // of those that would have no width

}  // namespace

bool TRtfReader::TextWord(TRtfWord word) {
  switch (word) {
    case rw_nestcell:  // of a table in a cell: it becomes a paragraph
      Lose(lkInnerTables);
      [[fallthrough]];
    case rw_par:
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
      return true;
    case rw_sect:
      EndSection();
      return true;
    case rw_tab:
    case rw_pindtabqc:  // these lead to their place whatever stops there are
    case rw_pindtabql:
    case rw_pindtabqr:
    case rw_pmartabqc:
    case rw_pmartabql:
    case rw_pmartabqr:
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
      AddSpecial(builder_.IsInFlow(InTable()) ? scPageBreak : scLineBreak);
      return true;
    case rw_column:
      AddSpecial(builder_.IsInFlow(InTable()) ? scColumnBreak : scLineBreak);
      return true;
    case rw_chftn:  // of a note that can't come along nothing stays
      if (!doc_.StateFlags[sfPasteIntoSubStory]) AddSpecial(scNoteMark);
      return true;
    case rw_chftnsep:
    case rw_chftnsepc:
      if (IsIn(rw_ftnsep)) doc_.NoteSeparators |= FootnoteSeparator;
      if (IsIn(rw_aftnsep)) doc_.NoteSeparators |= EndnoteSeparator;
      return true;
    case rw_ftnalt:
      if (InNote()) builder_.SetEndnote();
      return true;
    case rw_chpgn:
      InsertField(u"PAGE", u"1");
      return true;
    case rw_sectnum:
      InsertField(u"SECTION", u"1");
      return true;
    case rw_chdate:
      InsertField(u"DATE", ShortDateText(Now()));
      return true;
    case rw_chtime:
      InsertField(u"TIME", FormatDateTimeW(u"ttttt", static_cast<LCID>(state_.Char[cpLanguage]), Now()));
      return true;
    case rw_fldlock:
      if (Top().Word == rw_field) builder_.LockField();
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
        char16_t code = static_cast<char16_t>(number_);
        if (Top().Mode == tmBody && state_.SymbolFont) code = LetterOfSymbolFont(code);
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
  showsNumber_ = false;
  oldNumber_.clear();
  if (mayBeDropCap && state_.DropCap.Position != 0 && builder_.EndDropCap(state_.DropCap, ParFormat())) {
    Touch();
    state_.DropCap = {};
    return;
  }
  PlaceCutBookmarks(false);
  if (InNote()) MarkNote(false);
  TParFormat format = ParFormat();
  TakeLabel(format);
  Build().LeaveFrame(format, state_.FrameSide, state_.FrameWidth);
  Build().EndPar(format);
}

// Who refers to deleted text must not be led to what follows, but to the rest of it, or to what was written in its
// place.
void TRtfReader::PlaceCutBookmarks(bool inserted) {
  std::erase_if(cutBookmarks_, [&](TCutBookmark& mark) {
    if (!mark.Begun && (inserted || !mark.Ended)) {
      builder_.BeginBookmark(mark.Name);
      mark.Begun = true;
    }
    if (!mark.Ended) return true;
    if (!inserted && mark.Begun) builder_.EndBookmark(mark.Name);
    return !inserted;
  });
}

const TParFormat& TRtfReader::ParFormat() {
  SettleParFormat();
  return state_.Par;
}

// Also behind a deleted paragraph: without its end, what is said of the next section would change this one.
void TRtfReader::EndSection() {
  if (Top().Mode != tmBody) return;
  if (InNote()) MarkNote(false);
  // Some programs end the last section too: nothing begins behind it.
  if (std::string_view(at_, end_).find_first_not_of("} \r\n") == std::string_view::npos) {
    if (!filler_.IsEmpty()) EndPar(false);
    return;
  }
  // LibreOffice ends the section's last paragraph first.
  const bool ended = fromLibreOffice_ && filler_.IsEmpty() && builder_.EndSectionBefore();
  if (!ended && !Build().EndSection(ParFormat(), std::exchange(showsNumber_, false))) return;
  builder_.SetSectionStart(sectionStart_);
  section_ = &builder_.Section();
  column_ = 0;
}

// --- Tables

// Words that have defined a row already are not read again.
void TRtfReader::DefineRow() {
  if (builder_.HasFlatTables()) return;
  const std::string_view rest(at_, end_), known = definition_.Words;
  const auto endsThere = [&] {
    const std::string_view behind = rest.substr(known.size());
    return behind.starts_with('\\') || behind.starts_with('\r') || behind.starts_with('\n');
  };
  if (!known.empty() && rest.starts_with(known) && endsThere()) {
    at_ += known.size();
    builder_.Row = definition_.Row;
    row_ = definition_.State;
    return;
  }
  static constexpr std::string_view beginnings[] = {"\\tr", "\\cl", "\\cellx", "\\brdr"};
  static constexpr TRtfWord others[] = {rw_trowd, rw_brdrl, rw_brdrt, rw_brdrr, rw_brdrb, rw_brdrbtw, rw_clippybank};
  const char* const start = at_;
  while (std::ranges::any_of(beginnings, [&](auto word) { return std::string_view(at_, end_).starts_with(word); })) {
    if (std::ranges::count(others, ScanWord()) > 0) return;
  }
  if (chosen_.empty()) definition_ = {{start, at_}, builder_.Row, row_};  // else more will be said of that border
}

bool TRtfReader::TableWord(TRtfWord word) {
  TRowFormat& row = builder_.Row.Format;
  TTableCell& cell = row_.Cell;
  const auto padding = [&] { return Number(0, WidestTable); };
  switch (word) {
    case rw_trowd:
      // The paragraphs behind the last cell don't belong to its row: that one never ended.
      if (builder_.HasParsBehindCells()) builder_.AbandonRow();
      row = RowWithoutBorders();
      cell = CellWithoutBorders();
      builder_.Row.Joined.clear();
      row_.Joined = row_.Measured = false;
      row_.Width = 0;
      row_.Defined = true;
      chosen_ = {};
      break;
    case rw_cellx: {
      chosen_ = {};
      if (builder_.HasFlatTables() || row.CellCount() >= TRowFormat::MaxCells) break;
      const int32_t left = row.CellCount() == 0 ? row.LeftEdge : row.Cells.back().RightEdge;
      row_.Measured |= number_ > left;
      cell.RightEdge = std::min(number_, FarthestEdge);
      if (WidthDiff(cell.RightEdge, left) <= 0) cell.RightEdge = left + NarrowestCell;
      row.Cells.push_back(cell);
      builder_.Row.Joined.push_back(row_.Joined);
      cell = CellWithoutBorders();
      row_.Joined = false;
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
      row_.Width = row_.WidthType == 3 ? Number(0, WidestTable) : 0;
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
      row_.Joined = false;
      break;
    case rw_clmrg:
      row_.Joined = true;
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
  if (!InRow()) return EndPar(false);
  PlaceCutBookmarks(false);
  if (InNote()) MarkNote(false);
  Build().EndCell(ParFormat());
}

// Some programs leave all edges at 0.
void TRtfReader::ShareRowWidth() {
  TRowFormat& row = builder_.Row.Format;
  const TPageSetup& page = section_->PageSetup;
  const int32_t width = row_.Width > 0 ? row_.Width : page.Width - page.Left - page.Right;
  int32_t number = 0;
  for (TTableCell& cell : row.Cells) {
    cell.RightEdge = row.LeftEdge + std::max(number + 1, MulDiv(width, number + 1, row.CellCount()));
    number++;
  }
}

// LibreOffice writes the widths of tables from web pages as shares of 65535, and doesn't show what lies beyond the
// paper.
void TRtfReader::FitRowIntoText() {
  TRowFormat& row = builder_.Row.Format;
  const TPageSetup& page = section_->PageSetup;
  const int32_t widest = fromLibreOffice_ ? page.Width - page.Left : WidestTable;
  if (row.Cells.empty() || row.Cells.back().RightEdge <= widest) return;
  const int32_t left = row.LeftEdge, room = page.TextWidth() - left;
  ScaleRow(row, left, row.Cells.back().RightEdge - left, std::max(room, NarrowestCell * row.CellCount()));
}

void TRtfReader::EndRow() {
  if (Top().Mode != tmBody || state_.Deleted || builder_.HasFlatTables()) return;
  if (row_.Defined && !row_.Measured) ShareRowWidth();
  FitRowIntoText();
  if (InRow()) {
    Build().EndRow(ParFormat());
  } else if (!filler_.IsEmpty()) {
    EndPar(false);
  }
  row_.Defined = false;
}
