/*
 * Resets letters to the automatic colour where they would vanish on their new background. For each
 * paragraph of a text block it finds the ground that the text will lie on, then walks the content
 * in order, with the colour and highlight in force at each piece of text, and compares how
 * readable that was before and will be now. Paragraphs that bring a ground of their own are left
 * as they are.
 */
#include "formats/paste/LetterColors.h"

#include <vector>

#include "document/model/DocModel.h"
#include "editing/text/TextBlock.h"
#include "foundation/managers/Colors.h"

namespace {

bool CanBeRead(TDocColor color, TDocColor ground) {
  const auto letters = static_cast<COLORREF>(color);
  return PickReadableTextColor(letters, static_cast<COLORREF>(ground)) == letters;
}

// Nobody writes on paper what can't be seen there at all.
TDocColor GuessGround(TDocColor color) {
  constexpr double Visible = 1.5;
  return ContrastRatio(static_cast<COLORREF>(color), PaperGround) < Visible ? 0 : PaperGround;
}

void KeepReadable(TContent& content, std::optional<TDocColor> from, TDocColor to) {
  TDocColor color = AutoColor, highlight = AutoColor;
  int32_t colorUnit = 0;
  std::vector<int32_t> lost;
  for (const TContentItem& item : content) {
    if (item.IsTag(cpHighlight)) highlight = static_cast<TDocColor>(item.Value);
    if (item.IsTag(cpColor)) {
      color = static_cast<TDocColor>(item.Value);
      colorUnit = item.Unit;
    }
    if (!item.IsText() || color < 0 || highlight >= 0) continue;
    // White letters of unknown origin: their contrast with paper is 1, less than 1.5, so black is
    // taken for their old ground. There they could be read, on white paper they can't.
    if (!CanBeRead(color, to) && CanBeRead(color, from.value_or(GuessGround(color)))) lost.push_back(colorUnit);
  }
  // Done after the walk, so that the content doesn't change while it is iterated.
  for (const int32_t unit : lost) content.SetValue(unit, static_cast<uint32_t>(AutoColor));
}

const TTableCell* FindCell(TDocModel& doc, int par) {
  const TTableRow* row = doc.IsInTable(par) && !doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;
  return row ? &row->Cells[static_cast<size_t>(doc.GetCellIndex(par))] : nullptr;
}

}  // namespace

TDocColor GetGround(const TParFormat& par, const TTableCell* cell) {
  if (par[ppShading] >= 0) return par[ppShading];
  return cell && cell->Shading >= 0 ? cell->Shading : PaperGround;
}

TDocColor GetGround(TDocModel& doc, int par) { return GetGround(doc.Pars[par]->Format, FindCell(doc, par)); }

void KeepReadable(TTextBlock& block, std::optional<TDocColor> from, TDocModel& doc, int place) {
  const TTableCell* cell = FindCell(doc, place);
  const TDocColor ground = GetGround(doc, place);
  for (auto& [content, format] : block.Pars) {
    // A paragraph of a table that lands outside of cells still has its own cell under it.
    const bool bringsGround = format && ((*format)[ppShading] >= 0 || ((*format)[ppInTable] == 1 && !cell));
    if (!bringsGround) KeepReadable(content, from, format ? GetGround(*format, cell) : ground);
  }
  KeepReadable(block.Tail, from, ground);
}
