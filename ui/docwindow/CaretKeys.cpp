#include "ui/docwindow/CaretKeys.h"

#include "document/model/StateFlags.h"
#include "document/view/FoldedSelection.h"
#include "document/view/ReadingPlace.h"
#include "document/view/SelectionQueries.h"
#include "document/view/WordSteps.h"
#include "foundation/settings/GeneralOptions.h"
#include "ui/EditCommandIds.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"

namespace {

constexpr int PageGap = 10;  // pixels above a page

// A character that is drawn onto the one before it, or the second half of one: the caret does not stand between them.
bool BelongsToPrevious(const TPar& par, int32_t offset) {
  const char16_t code = par.GetChar(offset);
  return (code >= 0xDC00 && code < 0xE000) || (code >= 0x0300 && code < 0x0370) || code == 0xFE0F || code == 0x200D ||
         (offset > 0 && par.GetChar(offset - 1) == 0x200D);
}

// A lone section break stands at the end of the line before it, and has no row of its own.
const TLine& LineOfRow(const TLine& line) {
  return line.Has(lfJoinedPrevious) && line.Box && line.BoxIndex > 0 ? *line.Box->Lines[line.BoxIndex - 1] : line;
}

int32_t TextLeft(const TBox& box) { return box.GetAbsolutePixelPos({box.PixelMargins.left, 0}).x; }

}  // namespace

void TCaretKeys::ForgetColumn() {
  column_.reset();
  pagePoint_ = {-1, -1};
}

bool TCaretKeys::Handle(int key, TShiftState shift) {
  const bool modifier = key == VK_SHIFT || key == VK_CONTROL || key == VK_MENU;
  if (key < VK_PRIOR || key > VK_DOWN) {
    if (!modifier) ForgetColumn();
    return false;
  }
  TDoc& doc = form_.Doc;
  const bool ctrl = shift & ssCtrl, pages = key == VK_PRIOR || key == VK_NEXT;
  if (shift & ssAlt) {
    ForgetColumn();
    return true;
  }
  if (ctrl && pages) {
    DocFormHost().RunCommand(key == VK_PRIOR ? cmPreviousObject : cmNextObject);
    return true;
  }
  if (doc.Caret != left_) column_.reset();  // something else has moved it
  extends_ = shift & ssShift;
  range_ = GetNavigationRange(doc);
  FindStart(key);
  const bool keepsColumn = pages || (!ctrl && (key == VK_UP || key == VK_DOWN));
  if (!pages) pagePoint_ = {-1, -1};
  if (keepsColumn)
    RememberColumn();
  else
    ForgetColumn();

  const bool isArrow = key >= VK_LEFT, endsLine = !ctrl && (key == VK_HOME || key == VK_END);
  if (extends_ && doc.HasSelection() &&
      (((isArrow || endsLine) && ExtendCells(key)) || (isArrow && LeaveOtherTable(key))))
    return true;
  const bool collapses = !extends_ && doc.HasSelection() && !ctrl;
  switch (key) {
    case VK_LEFT:
      Apply(ctrl ? ByWord(Back) : collapses ? from_ : ByCharacter(Back), key);
      break;
    case VK_RIGHT:
      Apply(ctrl ? ByWord(Ahead) : collapses ? from_ : ByCharacter(Ahead), key);
      break;
    case VK_UP:
    case VK_DOWN: {
      const TDirection direction = key == VK_UP ? Back : Ahead;
      const TDocPos target = ctrl ? ByParagraph(direction) : ByLine(direction);
      if (ctrl || extends_ || target != from_ || !TurnToHeader(direction)) Apply(target, key);
      break;
    }
    case VK_HOME:
      if (ctrl)
        GoToRangeEnd(Back);
      else
        Apply(LineStart(), key);
      break;
    case VK_END:
      if (ctrl)
        GoToRangeEnd(Ahead);
      else
        Apply(LineEnd(), key);
      break;
    case VK_PRIOR:
    case VK_NEXT: {
      const TDirection direction = key == VK_PRIOR ? Back : Ahead;
      if (ShowsWholePages(doc) && !doc.EditedField)
        TurnWholePage(direction);
      else
        TurnPage(direction);
      break;
    }
  }
  left_ = doc.Caret;
  return true;
}

void TCaretKeys::Apply(const TDocPos& pos, int key) {
  TDoc& doc = form_.Doc;
  const TFlagScope byKey(doc, {sfTypingScroll});
  doc.MoveCaret(pos, extends_ ? TDoc::mmExtend : TDoc::mmMove, key);
}

// With a selection the movement starts at one of its ends: the one that moves, or the one that lies in the key's way.
void TCaretKeys::FindStart(int key) {
  TDoc& doc = form_.Doc;
  from_ = doc.Caret;
  if (!doc.HasSelection()) return;
  if (!doc.IsInTable(std::min(doc.Anchor.Par, doc.Pars.Count() - 1))) {  // there it may lie amid whole rows
    if (doc.Selection.ContainsPos(doc.Anchor)) doc.UpdateAnchor();
  }
  const bool back = key == VK_PRIOR || key == VK_HOME || key == VK_LEFT || key == VK_UP;
  const int index = std::max(0, doc.Selection.IndexOfContaining({doc.Anchor, doc.Anchor}));
  const TFragment range = extends_ ? GetSelectionAcrossHeadings(doc, index) : doc.Selection.GetBounds();
  if (extends_) {
    const bool endMoves = doc.Anchor <= range.Start || (doc.Anchor < range.End && doc.Caret >= doc.Anchor);
    const TDocPos behindMark = from_.Offset == 0 && from_.Par > 0 ? doc.GetParEndPos(from_.Par - 1) : from_;
    if (endMoves ? from_ == range.End || behindMark == range.End : from_ == range.Start) return;
    from_ = endMoves ? range.End : range.Start;
    // Behind whole paragraphs the next line is the one that a step down takes in.
    const int next = NextPar(from_.Par, Ahead);
    if (from_.Offset == doc.GetParLength(from_.Par) && next >= 0 && !doc.IsInTable(from_.Par) && !doc.IsInTable(next)) {
      from_ = {next, 0};
    }
  } else {
    from_ = back ? range.Start : range.End;
    // A selected paragraph ends behind its mark, where no caret can stand.
    if (!back && from_.Offset == doc.GetParLength(from_.Par)) {
      const int next = key == VK_RIGHT && !doc.IsInTable(from_.Par) ? NextPar(from_.Par, Ahead) : -1;
      from_ = next >= 0 ? TDocPos{next, 0} : TDocPos{from_.Par, std::max(0, from_.Offset - 1)};
    }
  }
  from_.Line = from_ == range.End ? 0 : INT32_MAX;
  doc.LocatePos(from_, true);
}

int TCaretKeys::NextPar(int par, TDirection direction) const {
  do {
    par += direction;
    if (par < range_.Start.Par || par > range_.End.Par) return -1;
  } while (form_.Doc.IsParHidden(par));
  return par;
}

// ---- Along the text

TDocPos TCaretKeys::ByCharacter(TDirection direction) const {
  TDoc& doc = form_.Doc;
  const TPar& par = *doc.Pars[from_.Par];
  int32_t offset = from_.Offset + direction;
  const int32_t last = extends_ ? par.Length() : par.Length() - 1;
  while (offset > 0 && offset < last && BelongsToPrevious(par, offset)) offset += direction;
  if (offset >= 0 && offset <= last) return {from_.Par, offset, 0, INT32_MAX};

  if (direction == Back && from_.Par > 0 && doc.IsVMergeContinuation(from_.Par - 1) && !extends_) {
    return {doc.GetVMergeOriginPar(from_.Par - 1), 0, 0, INT32_MAX};
  }
  const int next = NextPar(from_.Par, direction);
  if (next < 0) return from_;
  if (direction == Back) return {next, std::max(0, doc.GetParLength(next) - 1), 0, INT32_MAX};
  // The end of a paragraph and the start of the next are one place.
  return {next, extends_ ? 1 : 0, 0, INT32_MAX};
}

TDocPos TCaretKeys::ByWord(TDirection direction) const {
  TDoc& doc = form_.Doc;
  TDocPos from = from_;
  if (from.Offset == doc.GetParLength(from.Par) && NextPar(from.Par, Ahead) >= 0) from = {NextPar(from.Par, Ahead), 0};
  TDocPos to = direction == Back ? GetPrevWordStart(doc, from) : GetNextWordStart(doc, from);
  to.Line = INT32_MAX;
  return to;
}

TDocPos TCaretKeys::ByParagraph(TDirection direction) const {
  const TDoc& doc = form_.Doc;
  if (direction == Back) {
    if (from_.Offset > 0) return {from_.Par, 0};
    const int previous = NextPar(from_.Par, Back);
    return previous < 0 ? from_ : TDocPos{previous, 0};
  }
  const int next = NextPar(from_.Par, Ahead);
  if (next >= 0) return {next, 0};
  return {from_.Par, doc.GetParLength(from_.Par) - (extends_ ? 0 : 1)};
}

// ---- Along the line

TDocPos TCaretKeys::LineStart() const {
  const TDoc& doc = form_.Doc;
  const TLine* line = const_cast<TLine&>(LineOfRow(*doc.Pars[from_.Par]->Lines[from_.Line])).FirstOfRow();
  return {line->Par->GetIndex(), line->FirstChar, 0, line->Index};
}

TDocPos TCaretKeys::LineEnd() const {
  const TLine* line = form_.Doc.Pars[from_.Par]->Lines[from_.Line]->LastOfRow();
  return {from_.Par, line->FirstChar + line->CharIndexAtX(INT32_MAX), 0, line->Index};
}

// ---- From line to line

void TCaretKeys::RememberColumn() {
  if (column_) return;
  const TLine &own = *form_.Doc.Pars[from_.Par]->Lines[from_.Line], &line = LineOfRow(own);
  if (!line.Box) return;
  const int32_t mark = line.Par->Length() - 1;  // is no letter, neither here nor in front of a lone section break
  const int32_t offset = &line == &own ? std::min(from_.Offset, mark) : mark;
  const int32_t x = TextLeft(*line.Box) + line.GetPixelX(std::clamp(offset - line.FirstChar, 0, line.CharCount));
  column_ = x - TextLeft(*line.Box->GetTextContainer());
}

// The remembered place in a line, from where its text begins. Each column of the page has it at the same distance.
int32_t TCaretKeys::ColumnIn(const TLine& line) const {
  if (!line.Box) return column_.value_or(0);
  return column_.value_or(0) + TextLeft(*line.Box->GetTextContainer()) - TextLeft(*line.Box);
}

// Beside a floating shape a row consists of several pieces.
TDocPos TCaretKeys::PosOnRow(const TPar& par, int index) const {
  TLine* best = par.Lines[index]->FirstOfRow();
  int32_t smallest = INT32_MAX;
  for (int i = best->Index; i < par.GetLineCount() && par.Lines[i]->Row == best->Row; i++) {
    TLine* piece = par.Lines[i];
    const int32_t x = ColumnIn(*piece);
    const int32_t distance = std::max({0, piece->GetPixelX(0) - x, x - piece->GetPixelX(piece->CharCount)});
    if (distance >= smallest) continue;
    smallest = distance;
    best = piece;
  }
  const int32_t character = std::min(best->CharIndexAtX(ColumnIn(*best)), std::max(0, best->CharCount - 1));
  return {par.GetIndex(), best->FirstChar + character, 0, best->Index};
}

TDocPos TCaretKeys::EnterPar(int index, TDirection direction) const {
  TDoc& doc = form_.Doc;
  TDocPos end{index, direction == Ahead ? 0 : std::max(0, doc.GetParLength(index) - 1)};
  doc.LocatePos(end);
  const TPar& par = *doc.Pars[index];
  int line = direction == Ahead ? 0 : par.GetLineCount() - 1;
  if (par.Lines[line]->Has(lfDropCapLine) && par.GetLineCount() > 1) line = 1;
  return PosOnRow(par, line);
}

TDocPos TCaretKeys::ByLine(TDirection direction) const {
  TDoc& doc = form_.Doc;
  const TLine& start = LineOfRow(*doc.Pars[from_.Par]->Lines[from_.Line]);
  const TPar& par = *start.Par;
  const int index = par.GetIndex(), row = start.Row;
  int line = start.Index;
  while (line >= 0 && line < par.GetLineCount() && par.Lines[line]->Row == row) line += direction;
  const bool dropCap = line == 0 && par.Lines[0]->Has(lfDropCapLine);
  if (line >= 0 && line < par.GetLineCount() && !dropCap) return PosOnRow(par, line);

  int next = NextPar(index, direction);
  if (next >= 0) {
    doc.LocateParEnd(next);
    if (doc.Pars[next]->Lines[0]->Has(lfJoinedPrevious)) next = NextPar(next, direction);
  }
  const bool inTable = doc.IsInTable(index);
  if (inTable && (next < 0 || !doc.InSameCell(next, index))) {
    next = CellAcrossRows(index, direction);
  } else if (!inTable && next >= 0 && doc.IsInTable(next)) {
    const TTable& table = doc.GetTable(next);
    next = CellInRow(table, direction == Ahead ? 0 : static_cast<int>(table.Rows.size()) - 1);
    if (direction == Back) next = doc.GetCellRange(next).End.Par;
  }
  if (next >= 0) return EnterPar(next, direction);
  if (!extends_) return from_;
  return direction == Back ? range_.Start : range_.End;
}

// The paragraph in which the caret arrives when it leaves a cell upwards or downwards.
int TCaretKeys::CellAcrossRows(int par, TDirection direction) const {
  TDoc& doc = form_.Doc;
  const TTable& table = doc.GetTable(par);
  const int own = table.CellAt(par).Origin;
  const bool takesRows = TakesRowsOf(table);
  for (int row = table.CellAt(par).Row + direction; row >= 0 && row < static_cast<int>(table.Rows.size());
       row += direction) {
    const int cell = CellInRow(table, row);
    if (!takesRows && table.CellAt(cell).Origin == own) continue;  // still the merged cell that it comes from
    return direction == Ahead ? cell : doc.GetCellRange(cell).End.Par;
  }
  return NextPar(direction == Ahead ? table.Last : table.First, direction);
}

// The first paragraph of the cell under the remembered column; of a merged cell, where it begins.
int TCaretKeys::CellInRow(const TTable& table, int row) const {
  TDoc& doc = form_.Doc;
  const size_t count =
      table.Rows[static_cast<size_t>(row)].Row ? table.Rows[static_cast<size_t>(row)].Row->Cells.size() : 1;
  int best = table.Rows[static_cast<size_t>(row)].First;
  int32_t smallest = INT32_MAX;
  for (size_t i = 0; i < count; i++) {
    const TTable::TCell& cell = table.Cells[static_cast<size_t>(table.Rows[static_cast<size_t>(row)].FirstCell) + i];
    const int first = table.Cells[static_cast<size_t>(cell.Origin)].First;
    TDocPos start{first, 0};
    doc.LocatePos(start);
    const TLine& line = *doc.Pars[first]->Lines[0];
    TCellBox* box = line.Box ? line.Box->GetCellBox() : nullptr;
    if (!box) continue;
    const int32_t left = box->GetAbsolutePixelPos({0, 0}).x, width = box->PixelRect.right - box->PixelRect.left;
    const int32_t x = column_.value_or(0) + TextLeft(*line.Box->GetTextContainer());
    const int32_t distance = std::max({0, left - x, x + 1 - left - width});
    if (distance >= smallest) continue;
    smallest = distance;
    best = first;
  }
  if (TakesRowsOf(table) && table.CellAt(best).Row != row) {
    best = table.Rows[static_cast<size_t>(row)].First;
    while (doc.IsParHidden(best)) best++;
  }
  return best;
}

// A selection that comes from outside takes a table row by row, whatever cells reach across the rows.
bool TCaretKeys::TakesRowsOf(const TTable& table) const {
  const int anchor = form_.Doc.HasSelection() ? form_.Doc.Anchor.Par : from_.Par;
  return extends_ && (anchor < table.First || anchor > table.Last);
}

// Shift and an arrow in a block of cells: the corner opposite the anchor goes to the next cell; with Home or End, to
// the first or last one of its row.
bool TCaretKeys::ExtendCells(int key) {
  TDoc& doc = form_.Doc;
  const TDocPos anchor = doc.Anchor;
  if (!IsCellBlockSelection(doc, doc.Selection) || !IsSelectionInOneTable(doc) || !doc.IsInTable(anchor.Par))
    return false;
  const TFragment bounds = doc.Selection.GetBounds();
  const TTable& table = doc.GetTable(anchor.Par);
  const bool back = key == VK_LEFT || key == VK_UP || key == VK_HOME;
  if (back ? doc.Caret.Par < table.First : doc.Caret.Par > table.Last) return false;  // on from beside the table
  const int anchorRow = table.CellAt(anchor.Par).Row, firstRow = table.CellAt(bounds.Start.Par).Row;
  const auto selectedCells = [&](int row) {
    std::vector<int> cells;
    for (const TTable::TCell& cell : table.Cells) {
      if (cell.Row == row && !doc.IsRowEnd(cell.First) && doc.IsPosSelected({cell.First, 0}))
        cells.push_back(cell.First);
    }
    return cells;
  };
  const std::vector<int> own = selectedCells(anchorRow);
  const std::vector<int> moving = selectedCells(anchorRow == firstRow ? table.CellAt(bounds.End.Par).Row : firstRow);
  if (own.empty() || moving.empty()) return false;
  int cell = doc.InSameCell(own.front(), anchor.Par) ? moving.back() : moving.front();

  if (key != VK_UP && key != VK_DOWN) {
    const TFragment row = doc.GetRowRange(cell), corner = doc.GetCellRange(cell);
    const int next = key == VK_LEFT    ? corner.Start.Par - 1
                     : key == VK_RIGHT ? corner.End.Par + 1
                     : key == VK_HOME  ? row.Start.Par
                                       : row.End.Par - 1;
    if (next < row.Start.Par || next > row.End.Par || doc.IsRowEnd(next) || doc.InSameCell(next, cell)) return true;
    cell = doc.GetCellRange(doc.GetVMergeOriginPar(next)).Start.Par;
  } else {
    const TDirection direction = key == VK_UP ? Back : Ahead;
    const int row = table.CellAt(cell).Row + direction;
    int32_t left = 0, right = 0, nextLeft = 0;
    doc.GetCellExtent(cell, left, right);
    // From a title that stands across, it goes back into the column where the block began.
    int32_t ownLeft = 0, ownRight = 0;
    const bool across = doc.GetCellExtent(anchor.Par, ownLeft, ownRight) && left < ownLeft && right >= ownRight;
    if (across) left = ownLeft;
    cell = NextPar(direction == Back ? table.First : table.Last, direction);
    for (const TTable::TCell& next : table.Cells) {
      if (next.Row != row || !doc.GetCellExtent(next.First, nextLeft, right)) continue;
      cell = next.First;
      if (WidthDiff(right, left) > 0) break;
    }
    if (cell < 0) return true;
  }
  if (!doc.IsInTable(cell)) ForgetColumn();  // the lines beside the table follow one by one
  if (!doc.IsInTable(cell) || !doc.InSameCell(cell, anchor.Par)) {
    Apply({cell, doc.IsInTable(cell) || key == VK_DOWN ? 0 : doc.GetParLength(cell) - 1}, key);
    return true;
  }
  TFragment text = doc.GetCellRange(cell);  // back in its first cell, the block is text again
  text.End.Offset--;
  doc.Select(text);
  doc.Anchor = text.Start;
  doc.SetCaretAt(text.End.Par, text.End.Offset);
  return true;
}

// A selection that reached into a table from outside gives it up as a whole.
bool TCaretKeys::LeaveOtherTable(int key) {
  TDoc& doc = form_.Doc;
  if (!doc.IsInTable(from_.Par)) return false;
  const TTable& table = doc.GetTable(from_.Par);
  const bool back = key == VK_LEFT || key == VK_UP;
  if (back && from_ == TDocPos{table.First, 0}) return false;  // it ends in front of the table
  if (back ? doc.Anchor.Par >= table.First : doc.Anchor.Par <= table.Last) return false;
  const int par = NextPar(back ? table.First : table.Last, back ? Back : Ahead);
  if (par >= 0) Apply({par, back ? doc.GetParLength(par) - 1 : 0}, key);
  return true;
}

// ---- From header to header

// Above the first line and below the last comes the header, or the footer, of the next page.
bool TCaretKeys::TurnToHeader(TDirection direction) {
  TDoc& doc = form_.Doc;
  if (!doc.EditedField) return false;
  const bool header = doc.Pages[static_cast<size_t>(doc.EditedPage)]->HeaderField == doc.EditedField;
  for (int index = doc.EditedPage + direction; index >= 0; index += direction) {
    if (index >= doc.PageCount()) doc.Paginate(doc.PageCount(), index);
    if (index >= doc.PageCount()) break;
    const TPage& page = *doc.Pages[static_cast<size_t>(index)];
    TField* field = header ? page.HeaderField : page.FooterField;
    if (!field) continue;
    doc.EnterHeaderFooterEditing(field, index);
    const TFragment text = GetNavigationRange(doc);
    Apply(EnterPar(direction == Ahead ? text.Start.Par : text.End.Par, direction), direction == Back ? VK_UP : VK_DOWN);
    return true;
  }
  return false;
}

// The one that is nearest to a point of the window.
void TCaretKeys::EnterHeaderAt(POINT point) {
  TDoc& doc = form_.Doc;
  const int index = form_.HitTest(point.x, point.y, StorySet(stMainText)).Page;
  if (index < 0) return;
  const TPage& page = *doc.Pages[static_cast<size_t>(index)];
  const bool upper = form_.ViewToDocPixels(point).y < (page.PixelRect.top + page.PixelRect.bottom) / 2;
  TField* field = upper ? page.HeaderField : page.FooterField;
  if (field && (field != doc.EditedField || index != doc.EditedPage)) doc.EnterHeaderFooterEditing(field, index);
}

// ---- Farther

// Goes to the end of the caret's text; from there on to the end of the document.
void TCaretKeys::GoToRangeEnd(TDirection direction) {
  TDoc& doc = form_.Doc;
  TDocPos target = direction == Back ? range_.Start : range_.End;
  if (direction == Ahead && !extends_) doc.SetPosBeforeParMark(target, target.Par);
  const bool staysInPart = GeneralOptions.FlagsDOn & goHomeEndInActivePart;
  // From the end of a note the key leads on to that of the document; the end of the text is where it leads to.
  const bool leadsOn = !doc.HasSelection() && doc.Caret == target && doc.GetStory(target.Par) != stMainText;
  if (!doc.EditedField && !extends_ && (!staysInPart || leadsOn)) {
    if (direction == Back) {
      target = {0, 0};
    } else {
      doc.PaginateAll();
      const TStorySet texts = StorySet(stMainText) | StorySet(stFootnotes) | StorySet(stEndnotes);
      const TLine* last = doc.Pages.empty() ? nullptr : doc.Pages.back()->LastLine(texts);
      if (last) target = {last->Par->GetIndex(), last->FirstChar + last->CharIndexAtX(INT32_MAX)};
    }
  }
  target.Line = INT32_MAX;
  const int32_t before = doc.ScrollY;
  {
    // After a jump the window shows the very start, or all that follows the end.
    const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfNoSelectionRepaint});
    Apply(target, direction == Back ? VK_HOME : VK_END);
    if (doc.GetStory(target.Par) == stMainText && !doc.CentresSpot() && (direction == Back || doc.ScrollY != before)) {
      doc.ScrollToY(direction == Back ? 0 : doc.ViewHeight);
      // The room that a drop cap wants below itself would push the top of the page out of sight.
      if (direction != Back || !doc.IsCaretVisible())
        doc.ScrollCaretIntoView(direction == Back ? spPageDown : spPageUp);
    }
  }
  doc.Repaint();
}

// The text moves by most of the window, the caret stays where it is on the screen.
void TCaretKeys::TurnPage(TDirection direction) {
  TDoc& doc = form_.Doc;
  const RECT view = form_.ViewRect;
  if (pagePoint_.x < 0) {
    const POINT caret = form_.DocToViewPixels({doc.CaretX + doc.CaretHotSpot.x, doc.CaretY + doc.CaretSize.cy / 2});
    pagePoint_ = {caret.x,
                  std::clamp(caret.y, view.top + PageGap, std::max(view.top + PageGap, view.bottom - PageGap))};
  }
  const int32_t way = (view.bottom - view.top) * 9 / 10, before = doc.ScrollY;
  const POINT kept = pagePoint_;
  {
    const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfNoCaretScroll, sfNoSelectionRepaint}, {sfCaretActive});
    if (!doc.StateFlags[sfPaginated])
      doc.Paginate(doc.PageCount(), doc.GetLastVisiblePage() + 2 * doc.GetPagesPerRow());
    doc.ScrollToY(before + direction * way);
    const int32_t rest = way - std::abs(doc.ScrollY - before);  // at the end the caret moves in the window
    const POINT point{kept.x,
                      std::clamp(kept.y + direction * rest, view.top + 1, std::max(view.top + 1, view.bottom - 1))};
    const int key = direction == Back ? VK_PRIOR : VK_NEXT;
    if (doc.EditedField) {
      EnterHeaderAt(point);
    } else if (rest == way) {
      TDocPos end = direction == Back ? range_.Start : range_.End;
      if (direction == Ahead && !extends_) doc.SetPosBeforeParMark(end, end.Par);
      end.Line = INT32_MAX;
      Apply(end, key);
    } else if (const THitInfo hit = form_.HitTest(point.x, point.y, StorySet(doc.GetStory(from_.Par))); hit.HasPos) {
      Apply(hit.Pos, key);
    }
  }
  pagePoint_ = kept;
  doc.Repaint();
  form_.RecreateCaret();
}

void TCaretKeys::TurnWholePage(TDirection direction) {
  TDoc& doc = form_.Doc;
  TDocPos caret = doc.Caret;
  doc.LocatePos(caret);
  int page = caret.Page;
  const TLine* first = nullptr;
  for (int step = doc.GetPagesPerRow(); !first; step = 1) {  // past blank pages
    const int before = page;
    page = std::max(0, page + direction * step);
    if (page >= doc.PageCount()) doc.Paginate(doc.PageCount(), page);
    page = std::min(page, doc.PageCount() - 1);
    if (page == before) return;
    first = doc.Pages[static_cast<size_t>(page)]->FirstLine(StorySet(stMainText));
  }
  {
    const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfNoCaretScroll}, {sfCaretActive});
    doc.ScrollToY(doc.GetPageRect(page).top - PageGap);
    Apply({first->Par->GetIndex(), first->FirstChar, page, first->Index}, direction == Back ? VK_PRIOR : VK_NEXT);
  }
  doc.Repaint();
  form_.RecreateCaret();
}
