#include "editing/tables/TableDraft.h"

#include <algorithm>
#include <map>

#include "editing/DocEditing.h"
#include "editing/tables/TableSelection.h"

namespace {

constexpr int32_t MergedRowHeight = 360;  // twips: no text of its own gives such a row a height

bool IsContinuation(const TTableCell& cell) { return cell.IsMergeContinuation(); }

// The mark with which a note or a header begins stays in front of all that it holds.
void KeepOpeningMarkFirst(TParList& pars) {
  for (int i = 1; i < pars.Count(); i++) {
    for (const TContentItem& item : pars[i]->Content) {
      const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      if (!field || (field->Kind != fkNote && field->Kind != fkHeaderFooter)) continue;
      pars[0]->Content.InsertTag(0, tkFieldBegin, item.Value);
      pars[i]->Content.Delete(item.Unit, TContent::TagUnits);
      return;
    }
  }
}

}  // namespace

// --- Rows

int TTableDraft::TRow::FindBoundary(int32_t x) const {
  if (SameWidth(LeftEdge, x)) return 0;
  const int cell = FindColumn(x);
  return cell < 0 ? -1 : cell + 1;
}

void TTableDraft::TRow::MoveEdges(int from, int32_t by) {
  for (int c = from; c < CellCount(); c++) Cell(c).RightEdge += by;
}

void TTableDraft::TRow::InsertCell(int index, TTableCell cell, TText text, int32_t width) {
  cell.RightEdge = CellLeft(index);
  Cells.insert(Cells.begin() + index, cell);
  Texts.insert(Texts.begin() + index, std::move(text));
  MoveEdges(index, width);
}

void TTableDraft::TRow::RemoveCell(int index) {
  MoveEdges(index, -CellWidth(index));
  Cells.erase(Cells.begin() + index);
  Texts.erase(Texts.begin() + index);
}

TTableDraft::TRow TTableDraft::TRow::Blank() const {
  TRow row{TRowFormat(*this), {}, nullptr, EndPar};
  for (const TText& text : Texts) row.Texts.push_back(text.Blank());
  return row;
}

void TTableDraft::TRow::ClearMerges() {
  for (TTableCell& cell : Cells) cell.VMerged = cell.VMergeFirst = false;
}

// --- The whole

TTableDraft::TTableDraft(TDocEditing& doc, int par) : doc_(doc) {
  const TTable& table = GetFittedTable(doc, par);
  first_ = table.First;
  last_ = table.Last;
  for (const TTable::TRow& row : table.Rows) {
    if (!row.Row || row.Row->Cells.empty() || row.First == row.Last) {
      Rows.clear();
      return;
    }
    TRow& draft = Rows.emplace_back(TRow{*row.Row, {}, row.Row, row.Last});
    for (int p = row.First; p < row.Last; p++) {
      // A file may have more cells than a row can hold: the last one takes their text.
      const bool begins = p == row.First || doc.Pars[p - 1]->EndsWithMark(scCellEnd);
      if (begins && draft.Texts.size() < draft.Cells.size()) draft.Texts.emplace_back();
      draft.Texts.back().Pars.push_back({p});
    }
    draft.Cells.resize(draft.Texts.size());
  }
  if (Rows.empty()) return;
  availableWidth_ = Rows[0].Record->AvailableWidth;
  targetWidth_ = Rows[0].Record->TargetWidth;
}

void TTableDraft::InsertRows(std::vector<std::pair<int, TRow>> rows) {
  std::vector<TRow> all;
  all.reserve(Rows.size() + rows.size());
  for (int r = 0; r <= RowCount(); r++) {
    for (; !rows.empty() && rows.back().first == r; rows.pop_back()) all.push_back(std::move(rows.back().second));
    if (r < RowCount()) all.push_back(std::move(Row(r)));
  }
  Rows = std::move(all);
}

bool TTableDraft::IsEmpty(const TText& text) const {
  if (text.Pars.size() > 1) return false;
  if (text.Pars[0].Kind != TParRef::Itself) return true;
  TPar& par = *doc_.Pars[text.Pars[0].Par];
  par.Normalize();
  return par.Length() == 1 && !par.Has(pfAnchoredShapes);
}

int TTableDraft::FindInColumn(TCellRef at, int row) {
  if (row < 0 || row >= RowCount()) return -1;
  const int index = Row(row).FindColumn(Row(at.Row).CellRight(at.Index));
  return index >= 0 && SameWidth(Row(row).CellLeft(index), Row(at.Row).CellLeft(at.Index)) ? index : -1;
}

std::vector<TCellRef> TTableDraft::GetSpan(TCellRef top) {
  std::vector<TCellRef> span{top};
  for (int row = top.Row + 1; Cell(top).VMerged; row++) {
    const TCellRef below{row, FindInColumn(top, row)};
    if (below.Index < 0 || !Cell(below).IsMergeContinuation()) break;
    span.push_back(below);
  }
  return span;
}

// A cell continues a merge only when it is empty and has one above it; any other begins its own.
void TTableDraft::MendContinuations(int r) {
  TRow& row = Row(r);
  for (int c = 0; c < row.CellCount(); c++) {
    TTableCell& cell = row.Cell(c);
    if (cell.VMergeFirst && cell.VMerged) cell.Borders[sideBottom] = Cell(GetSpan({r, c}).back()).Borders[sideBottom];
    if (!cell.IsMergeContinuation()) continue;
    const TCellRef above{r - 1, FindInColumn({r, c}, r - 1)};
    if (IsEmpty(row.Text(c)) && above.Index >= 0 && Cell(above).VMerged) {
      cell.Borders = Cell(above).Borders;
      // Edges that differ by a hair could be snapped apart.
      cell.RightEdge = Cell(above).RightEdge;
      (c == 0 ? row.LeftEdge : row.Cell(c - 1).RightEdge) = Row(above.Row).CellLeft(above.Index);
    } else {
      cell.VMergeFirst = true;
    }
  }
}

bool TTableDraft::Normalize() {
  const size_t gone = std::erase_if(Rows, [&](const TRow& row) {
    return std::all_of(row.Cells.begin(), row.Cells.end(), IsContinuation) &&
           std::all_of(row.Texts.begin(), row.Texts.end(), [&](const TText& text) { return IsEmpty(text); });
  });
  for (int r = 0; r < RowCount(); r++) {
    TRow& row = Row(r);
    row.CellPadding = Rows[0].CellPadding;
    const auto merged = [](const TTableCell& cell) { return cell.VMerged; };
    if (row.Height == 0 && std::all_of(row.Cells.begin(), row.Cells.end(), merged)) row.Height = MergedRowHeight;
    MendContinuations(r);
    // Header rows are the first ones, and a merge that begins among them stays among them.
    const bool continues = std::any_of(row.Cells.begin(), row.Cells.end(), IsContinuation);
    if (r > 0) row.HeaderRow = Row(r - 1).HeaderRow && (row.HeaderRow || continues);
  }
  for (int r = 0; r < RowCount(); r++) {
    for (int c = 0; c < Row(r).CellCount(); c++) {
      TTableCell& cell = Row(r).Cell(c);
      if (cell.VMergeFirst && GetSpan({r, c}).size() == 1) cell.VMerged = cell.VMergeFirst = false;
    }
  }
  return gone > 0;
}

// --- Back into the document

// One paragraph of the table as it is to be.
struct TTableDraft::TItem : TParRef {
  bool EndsCell = false;
  TRow* EndsRow = nullptr;
};

std::vector<TTableDraft::TItem> TTableDraft::ListItems() {
  std::vector<TItem> items;
  for (TRow& row : Rows) {
    for (const TText& text : row.Texts) {
      for (const TParRef& par : text.Pars) items.push_back({par, &par == &text.Pars.back()});
    }
    items.push_back({{row.EndPar, row.Record ? TParRef::Itself : TParRef::LikeStart}, false, &row});
  }
  return items;
}

// What takes the place of the document's paragraphs first to last.
TParList TTableDraft::MakePars(const std::vector<TItem>& items, int first, int last) {
  TParList pars;
  std::map<int, TPar*> copies;
  for (const TItem& item : items) {
    TPar& source = *doc_.Pars[item.Par];
    if (item.Kind == TParRef::Itself) {
      pars.InsertList(pars.Count(), doc_.CopyPars(item.Par, item.Par));
      copies[item.Par] = pars.Last();
    } else {
      TTableRow* record = nullptr;
      if (item.EndsRow) {
        record = doc_.TableRows.Add(std::make_unique<TTableRow>(*item.EndsRow));
        record->AvailableWidth = availableWidth_;
        record->TargetWidth = targetWidth_;
      }
      const int32_t offset = item.Kind == TParRef::LikeEnd ? source.Length() : 0;
      doc_.AddCellPar(pars, source.Format, source.GetPlainFormat(offset), record);
    }
    if (!item.EndsRow && item.EndsCell != pars.Last()->EndsWithMark(scCellEnd)) {
      item.EndsCell ? doc_.SetEndMark(*pars.Last(), tkCellEnd, 0) : doc_.SetEndMark(*pars.Last(), tkChar, scParEnd);
    }
  }

  // A field that loses only one of its marks gets it back where the text goes on.
  std::vector<std::pair<int, TContentItem>> lost;
  std::map<uint32_t, int> lostOfField;
  for (int par = last; par >= first; par--) {
    if (copies.contains(par)) continue;
    const auto at = static_cast<ptrdiff_t>(lost.size());
    for (const TContentItem& item : doc_.Pars[par]->Content) {
      if (!item.IsField()) continue;
      lost.insert(lost.begin() + at, {par, item});
      lostOfField[item.Value]++;
    }
  }
  for (const auto& [par, mark] : lost) {
    auto next = copies.upper_bound(par);
    while (next != copies.end() && next->second->EndsWithMark(scRowEnd)) ++next;
    if (lostOfField[mark.Value] == 1 && next != copies.end()) next->second->Content.InsertTag(0, mark.Kind, mark.Value);
  }
  KeepOpeningMarkFirst(pars);
  return pars;
}

void TTableDraft::WriteText() {
  std::vector<TItem> items = ListItems();
  const auto stays = [&](const TItem& item, int par) {
    return item.Kind == TParRef::Itself && item.Par == par && item.EndsCell == doc_.Pars[par]->EndsWithMark(scCellEnd);
  };
  int first = first_, last = last_;
  auto from = items.begin(), to = items.end();
  while (from != to && stays(*from, first)) ++from, first++;
  while (from != to && first <= last && stays(to[-1], last)) --to, last--;
  if (from == to && first > last) return;
  items = {from, to};

  // The text that follows is written too: it takes the marks that lose their place.
  const int storyEnd = doc_.GetStoryEnd(doc_.GetStory(first_));
  for (bool rowEnd = true; rowEnd && last < storyEnd;) {
    last++;
    items.push_back({{last}, doc_.Pars[last]->EndsWithMark(scCellEnd)});
    rowEnd = doc_.IsRowEnd(last);
  }
  doc_.ReplaceWithCopies(first, last, MakePars(items, first, last));

  const auto follow = [&](TDocPos& pos) {
    const auto found = std::find_if(items.begin(), items.end(),
                                    [&](const TItem& item) { return item.Par == pos.Par && item.Kind == item.Itself; });
    if (pos.Par > last) {
      pos.Par += static_cast<int>(items.size()) - (last - first + 1);
    } else if (pos.Par >= first) {
      pos = found == items.end() ? TDocPos{first, 0}
                                 : TDocPos{first + static_cast<int>(found - items.begin()), pos.Offset};
    }
  };
  follow(doc_.Caret);
  follow(doc_.GetPostActions().Caret);
  doc_.GetPostActions().Selection.Reset();
}

bool TTableDraft::Write() {
  const bool deleted = Normalize();
  WriteText();
  TRowFormats formats;
  for (const TRow& row : Rows) {
    if (row.Record) formats.emplace_back(row.Record, row);
  }
  if (!Rows.empty()) doc_.FormatTableRows(first_, std::move(formats));
  return deleted;
}

void TTableDraft::WriteAndGo(bool select) {
  Write();
  TCompoundFragment marked;
  int par = first_;
  for (TRow& row : Rows) {
    for (int c = 0; c < row.CellCount(); c++) {
      const int next = par + static_cast<int>(row.Text(c).Pars.size());
      if (row.Text(c).Marked && !row.Cell(c).IsMergeContinuation())
        marked.Gather({{par, 0}, doc_.GetParEndPos(next - 1)});
      par = next;
    }
    par++;
  }
  if (!marked.IsCaretOnly()) doc_.Caret = marked[0].Start;
  doc_.GetPostActions().Caret = doc_.Caret;
  doc_.GetPostActions().Selection = select ? marked : TCompoundFragment();
}
