#include "ui/docwindow/rulers/RulerState.h"

#include "document/layout/PageSides.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "foundation/settings/ViewOptions.h"

int CurrentTabKind = 0;

namespace {

TBox* FindCaretBox(const TDoc& doc) {
  const TPar& par = *doc.Pars[doc.Caret.Par];
  return par.IsPlaced() && doc.Caret.Line < par.GetLineCount() ? par.Lines[doc.Caret.Line]->Box : nullptr;
}

void TakeParagraph(TDoc& doc, TRulerState& state) {
  const TParFormat common = doc.GetCaretParFormat(), &first = doc.Pars[GetFirstSelectedPar(doc)]->Format;
  state.MixedLeft = common[ppFirstIndent] == Unset || common[ppLeftIndent] == Unset;
  state.MixedRight = common[ppRightIndent] == Unset;
  state.Indents = {first[ppFirstIndent], first[ppLeftIndent], first[ppRightIndent]};
  state.Tabs = common[ppTabs];
  state.DefaultTabWidth = doc.DefaultTabInterval;
  state.TabKind = CurrentTabKind;
  state.RowEndOnly = IsAtRowEndOnly(doc);
}

// The row says how wide its cells are, the box of one of them where it stands.
void TakeCells(TDoc& doc, TBox& box, TRulerState& state) {
  TCellBox* cell = box.GetCellBox();
  if (!cell || !cell->Row || cell->Row->Cells.empty()) return;
  const TTableRow& row = *cell->Row;
  const TColumnExtent column = GetColumnExtent(state.Section, state.PageSetup, state.Column);
  const int32_t textLeft = (state.IsDraft() ? state.DraftMargin : state.PageSetup.Left) + column.Start;
  const int32_t left = cell->GetTwipsOrigin({0, 0}, cell->Page).x - textLeft;
  const int32_t shift = left - row.CellLeft(cell->CellIndex < 0 ? row.CellCount() : cell->CellIndex);
  for (int i = 0; i <= row.CellCount(); i++) {
    const int32_t edge = shift + row.CellLeft(i);
    state.CellBounds.emplace_back(edge - (i > 0 ? row.CellPaddingAt(i - 1, sideRight) : 0),
                                  edge + (i < row.CellCount() ? row.CellPaddingAt(i, sideLeft) : 0));
  }
  if (state.RowEndOnly || cell->CellIndex < 0) return;
  state.CellLeftInset = left + cell->Margins.left;
  state.CellRightInset = column.Width - (left + cell->Width() - cell->Margins.right);
}

void TakeHorizontal(TDoc& doc, TBox* box, int page, TRulerState& state) {
  TPageSetup& setup = state.PageSetup;
  state.Mirrored = setup.MirrorMargins && !doc.IsDraft() && page < doc.PageCount() &&
                   IsLeftPage(*doc.Pages[static_cast<size_t>(page)]);
  if (state.Mirrored) std::swap(setup.Left, setup.Right);
  if (doc.IsDraft()) {
    state.DraftMargin = doc.GetDraftMetrics().Margin;
    state.PageEnd = state.PageStart + doc.TwipsToPixelsX(setup.TextWidth() + 2 * state.DraftMargin);
  } else if (!doc.EditedField) {
    state.Section = doc.GetSection(doc.Caret.Par)->Format;
    if (const TBox* column = box ? box->GetPageContainer() : nullptr) state.Column = std::max(0, column->ColumnIndex);
  }
  TakeParagraph(doc, state);
  if (box) TakeCells(doc, *box, state);
}

}  // namespace

TRulerState TakeRulerState(TDoc& doc, bool vertical, const RECT& bounds) {
  TRulerState state{.Vertical = vertical,
                    .Size = {bounds.right - bounds.left, bounds.bottom - bounds.top},
                    .Dpi = doc.DpiY,
                    .Unit = GetMeasureUnit(),
                    .PageSetup = GetCaretPageSetup(doc)};
  const TColorPalette& palette = doc.PrintPreview ? ColorManager->PrintPalette() : ColorManager->ActivePalette();
  for (size_t role = 0; role < ColorRoleCount; role++) state.Colors[role] = palette[TColorRole(role)];

  TBox* box = FindCaretBox(doc);
  const int page = doc.EditedField ? doc.EditedPage : box ? box->Page->PageIndex : doc.Caret.Page;
  RECT rect = doc.GetPageRect(page);
  const POINT origin = doc.GetTextViewOrigin();
  OffsetRect(&rect, origin.x - bounds.left, origin.y - bounds.top);
  state.PageStart = vertical ? rect.top : rect.left;
  state.PageEnd = vertical ? rect.bottom : rect.right;
  if (!vertical) {
    TakeHorizontal(doc, box, page, state);
    return state;
  }
  state.HidesWhiteSpace = ViewOptions.Flags & voHideWhiteSpace && !doc.PrintPreview;
  if (doc.EditedField && page < doc.PageCount()) {
    const bool footer = doc.Pages[static_cast<size_t>(page)]->FooterField == doc.EditedField;
    state.Edited = footer ? TRulerState::Footer : TRulerState::Header;
  }
  return state;
}
