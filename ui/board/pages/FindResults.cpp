/*
 * Lists what a stepwise search finds in one or several documents, and lets the user preview, visit
 * or replace a match. Collect takes a document's search one step further and notes which matches
 * can be seen; ShowResults turns these results, shared through results_, into rows. A row holds
 * only a serial number and an index, so drawing, hovering and clicking go through GetDocument,
 * which turns away a document closed or edited since. DrawRow makes a row's text when it is first
 * drawn and keeps it in drawn_ until the next ShowResults.
 */
#include "ui/board/pages/FindResults.h"

#include "document/model/SymbolText.h"
#include "editing/pages/HeaderPages.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "platform/Look.h"
#include "ui/board/BoardText.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/controls/Labels.h"

namespace {

constexpr int LinesPerRow = 2, IconWidth = 20;
constexpr int32_t CharsBefore = 16, CharsAfter = 120, LongestMatch = 80;

// The match in bold, between the words round it.
std::string Quote(TDoc& doc, const TFragment& match) {
  const int par = match.Start.Par;
  // One less than the paragraph's length, so that its end mark isn't quoted as text.
  const int32_t length = doc.GetParLength(par) - 1, start = std::min(match.Start.Offset, length);
  // A match that runs on into another paragraph is quoted to the end of its first one, and at most
  // 80 characters go in bold: from 50 to 180 in a paragraph of 200, end becomes 130. As start
  // never exceeds length, the bounds of the clamp stay in order.
  const int32_t end =
      std::clamp(match.End.Par == par ? match.End.Offset : length, start, std::min(length, start + LongestMatch));
  const auto text = [&](int32_t from, int32_t to, TSpanTextFlags flags) {
    return Plain(GetTextWithSigns(doc, MakeParFragment(par, from, to), flags));
  };
  std::string before = text(std::max(0, start - CharsBefore), start, stPlain);
  // Drops the word that the cut may have split. Without a space, find gives npos and npos + 1 is
  // 0, so the whole text stays.
  if (start > CharsBefore) before = "…" + before.substr(before.find(' ') + 1);
  const std::string found = start == end ? "¶" : text(start, end, stNames);
  // Goes on from end, so the rest of a match that was cut at 80 characters follows in plain type.
  return before + Bold(found) + text(end, std::min(length, end + CharsAfter), stPlain);
}

}  // namespace

TCompoundFragment TFindResult::GetRanges() const {
  TCompoundFragment ranges;
  for (int i = 0; i < Count(); i++) ranges.Gather(GetRange(i));
  return ranges;
}

// The criteria and flags count only when a search begins. Until the document is edited, further
// calls continue the search at hand and ignore them; a new search keeps only Folded from the old
// result.
void TFindResult::Collect(TDoc& doc, const TSearchCriteria& criteria, int flags) {
  if (!IsBegun(doc)) {
    *this = {.EditCount = doc.EditCount,
             .Search = std::make_unique<TSearch>(doc, criteria, flags, TSearch::InSteps, TSearch::Everywhere),
             .Folded = Folded};
    // The heading is the paragraph in front of the collapsed ones: if 5 to 9 are collapsed, it is
    // 4.
    for (const auto& [first, last] : doc.GetCollapsedRanges()) SkippedHeadings.Gather(doc.GetParRange(first - 1));
  }
  const int before = Search->Count();
  Search->Step();
  // Looks only at what this step has added. Listed holds indices into Search, so its own positions
  // differ from those as soon as a match is left out.
  for (int i = before; i < Search->Count(); i++) {
    if (SkippedHeadings.IsCaretOnly() || !doc.IsParHidden(Search->GetRange(i).Start.Par)) Listed.push_back(i);
  }
}

TFindResultList::TFindResultList(TComponent* owner, TPerDocument<TFindResult>& results)
    : TBoardList(owner), results_(results) {
  RowHeight = LinesPerRow * MeasureCaption(Font, u"A").cy + LookPixels(12);
  OnDrawItem = [this](int index, const RECT& rect) { DrawRow(index, rect); };
  // Follow gets a copy, because it still reads the row after activating the document, when the
  // list may have been filled anew.
  OnActivate = [this](TDoc&) { Follow(TRow(rows_[static_cast<size_t>(GetItemIndex())])); };
  OnHover = [this](TDoc& active, int index) {
    const TRow* row = index < 0 ? nullptr : &rows_[static_cast<size_t>(index)];
    // A preview is shown in the active document only; over a note, a name or another document's
    // match, the one on show is taken back.
    if (!row || row->Kind != Match || !WantsHoverPreviews() || GetDocument(*row) != &active)
      return active.CancelPreview();
    active.StartPreview(results_[active].GetRange(row->Index));
  };
  ItemHint = [this](int index) {
    const RECT icon = GetReplaceRect(index);
    return PtInRect(&icon, GetMousePosInControl(*this)) ? "Remplacer cette occurrence" : "";
  };
}

// --- The rows

void TFindResultList::ShowMessage(std::string text) {
  EmptyText = std::move(text);
  rows_.clear();
  SetCount(0);
}

void TFindResultList::ShowResults(const std::vector<TDoc*>& docs, bool withNames) {
  rows_.clear();
  // The texts are kept by row number, and the numbers now mean other rows.
  drawn_.clear();
  for (TDoc* doc : docs) {
    const TFindResult& result = results_[*doc];
    if (!result.Count() && result.SkippedHeadings.IsCaretOnly()) continue;
    if (withNames) rows_.push_back({Name, doc->Serial});
    if (withNames && result.Folded) continue;
    if (!result.SkippedHeadings.IsCaretOnly()) {
      AddText(SelectSkipped, *doc);
      AddText(ExpandSkipped, *doc);
    }
    // Up to 32767 matches are listed; with one more, a single note takes the place of them all.
    if (result.Count() > MostMatches) AddText(TooMany, *doc);
    for (int i = 0; result.Count() <= MostMatches && i < result.Count(); i++) rows_.push_back({Match, doc->Serial, i});
  }
  EmptyText = "Aucun résultat.";
  SetCount(static_cast<int>(rows_.size()));
}

void TFindResultList::MarkSelected(const TDoc& doc) {
  // While the list has the focus, its selection is the user's own and mustn't follow the text.
  if (Focused() || doc.IsPreviewShown() || !results_[doc].IsCurrent(doc)) return;
  const TFindResult& result = results_[doc];
  // Turns an index into Search into a position in Listed: with {0, 2, 5}, match 2 is at 1. One
  // that isn't listed gives the position Count(), which no row carries.
  const auto match = std::ranges::find(result.Listed, result.Search->IndexOfSelection());
  const auto row = std::ranges::find_if(rows_, [&](const TRow& row) {
    return row.Kind == Match && row.Doc == doc.Serial && row.Index == match - result.Listed.begin();
  });
  const int index = static_cast<int>(row - rows_.begin());
  if (row == rows_.end() || index == GetItemIndex()) return;
  SetItemIndex(index);
  ScrollIntoView(index);
}

void TFindResultList::AddText(TKind kind, TDoc& doc) {
  const std::u16string text = Utf8ToWide(GetText({kind}, doc));
  // Lines are counted at the same width that DrawRow breaks these texts at. Three lines make two
  // rows, with Index 0 and 2.
  const auto lines = std::ssize(BreakHyperText(text, Font, GetNarrowestTextWidth()).Lines);
  for (int line = 0; line < lines; line += LinesPerRow) rows_.push_back({kind, doc.Serial, line});
}

TDoc* TFindResultList::GetDocument(const TRow& row) const {
  for (TDoc* doc : CommandHost.Documents()) {
    // Also refuses a document whose search is still under way, since IsCurrent asks for a finished
    // one.
    if (doc->Serial == row.Doc && results_[*doc].IsCurrent(*doc)) return doc;
  }
  return nullptr;
}

std::string TFindResultList::GetText(const TRow& row, TDoc& doc) {
  const TFindResult& result = results_[doc];
  switch (row.Kind) {
    case Name:
      return std::string(1, result.Folded ? hmCollapsed : hmExpanded) + Bold(Plain(ExtractFileName(doc.FileName))) +
             ' ' + Gray('(' + FormatGroupedNumber(result.Count()) + ')');
    case SelectSkipped:
      return Bold("Note\u00A0:") + " La recherche a omis les " +
             MakeLinkText(row.Kind,
                          "parties de document réduites (" + std::to_string(result.SkippedHeadings.Count()) + ")") +
             '.';
    case ExpandSkipped:
      return MakeLinkText(row.Kind, "Développer les parties de document réduites") +
             " (pour les inclure dans la recherche).";
    case TooMany:
      return "Trop de résultats.";
    default:
      return Gray(std::to_string(row.Index + 1) + ".\u00A0") + Quote(doc, result.GetRange(row.Index));
  }
}

// --- Looks

// With a scroll bar or without.
int TFindResultList::GetNarrowestTextWidth() const { return GetWidth() - LookPixels(32); }

RECT TFindResultList::GetReplaceRect(int index) const {
  RECT rect = GetItemRect(index);
  rect.left = rect.right - LookPixels(IconWidth + 4);
  // The empty rectangle contains no point, so other rows get neither the hint nor a click on the
  // icon.
  return rows_[static_cast<size_t>(index)].Kind == Match ? rect : RECT{};
}

void TFindResultList::DrawRow(int index, RECT rect) {
  const TRow& row = rows_[static_cast<size_t>(index)];
  // When the document has been edited, the old text goes on being shown; a row that was never
  // drawn stays blank.
  if (TDoc* doc = GetDocument(row); doc && !drawn_.contains(index)) drawn_[index] = GetText(row, *doc);
  if (!drawn_.contains(index)) return;
  if (row.Kind == Match) {
    rect.right = GetReplaceRect(index).left;
    DrawGlyph(Canvas, GetReplaceRect(index), glReplace, index == GetHotIndex());
  }
  const int width = row.Kind == Match || row.Kind == Name ? rect.right - rect.left : GetNarrowestTextWidth();
  const THyperText text = BreakHyperText(Utf8ToWide(drawn_[index]), Font, width);
  // Matches and names show their first two lines at most. A note starts at the line in Index: of
  // three lines, the row with Index 2 draws one.
  const int first = row.Kind == Match ? 0 : row.Index,
            count = std::min(LinesPerRow, static_cast<int>(text.Lines.size()) - first);
  Canvas.Font = Font;
  Canvas.Brush.SetStyle(bsClear);
  const int height = Canvas.TextHeight();
  for (int i = 0, y = (rect.top + rect.bottom - count * height) / 2; i < count; i++, y += height) {
    int x = rect.left;
    for (const THyperPiece& piece : text.Lines[static_cast<size_t>(first + i)].Pieces) {
      const RECT box{x, y, x + piece.Width, y + height};
      const bool accent = piece.Link >= 0 || (piece.Bold && row.Kind == Match);
      Canvas.Font.SetStyle(piece.Bold ? fsBold : 0);
      Canvas.Font.SetColor(piece.Gray ? Look().GrayText : accent ? SystemColor(COLOR_HOTLIGHT) : Look().Text);
      if (piece.Mark)
        DrawArrow(Canvas.GetHandle(), box, piece.Mark == hmExpanded ? arDown : arRight, Look().GrayText);
      else
        Canvas.TextOutW(x, y, piece.Text);
      x = box.right;
    }
  }
}

// --- The user

void TFindResultList::MouseDown(TMouseButton button, TShiftState shift, int x, int y) {
  const int index = ItemAtPos({x, y});
  // The second press of a double click is ignored, or it would undo the folding done by the first.
  if (button != mbLeft || index < 0 || shift & ssDouble) return;
  const TRow row = rows_[static_cast<size_t>(index)];
  const RECT icon = GetReplaceRect(index);
  if (!PtInRect(&icon, {x, y})) {
    SetItemIndex(row.Kind == Match ? index : -1);
    return Follow(row);
  }
  if (TDoc* doc = GetDocument(row)) OnReplace(*doc, row.Index);
}

bool TFindResultList::GoToFirst() {
  const auto match = std::ranges::find(rows_, Match, &TRow::Kind);
  if (match == rows_.end()) return false;
  SetItemIndex(static_cast<int>(match - rows_.begin()));
  Follow(*match);
  return true;
}

void TFindResultList::Follow(const TRow& row) {
  TDoc* doc = GetDocument(row);
  if (!doc || row.Kind == TooMany) return;
  TFindResult& result = results_[*doc];
  if (row.Kind == Name) {
    // Only the flag changes here; the rows stay as they are until whoever handles OnFold shows the
    // results again.
    result.Folded = !result.Folded;
    return Fire(OnFold, this);
  }
  CommandHost.Activate(*doc);
  doc->AcceptPreview(true);
  if (row.Kind == ExpandSkipped) {
    TCompoundFragment hidden;
    for (const auto& [first, last] : doc->GetCollapsedRanges()) hidden.Gather({{first, 0}, doc->GetParEndPos(last)});
    doc->ExpandCollapsed(hidden);
    // Makes IsBegun false, so the next Collect starts over and takes in the text just expanded.
    result.EditCount = -1;
  } else if (row.Kind == Match) {
    TFragment match = result.GetRange(row.Index);
    if (OpenStoryOf(*doc, match)) doc->SelectRanges(match);
  } else {
    doc->LeaveHeaderFooter();
    doc->SelectRanges(result.SkippedHeadings);
  }
  FocusDocument();
  Host().RequestUIUpdate();
}
