#include "document/view/CaretFormat.h"

#include <algorithm>

#include "document/model/Placeholders.h"
#include "document/model/StateFlags.h"
#include "document/view/SymbolsInText.h"
#include "foundation/settings/LastChoices.h"

namespace {

struct TNextFormat {
  int32_t Doc;  // its serial number
  TDocPos Place;
  TCharFormat Format;
};
std::optional<TNextFormat> nextFormat;

}  // namespace

void ChooseNextFormat(TDocView& doc, const TCharFormat& format) {
  nextFormat = {doc.Serial, doc.Caret, format};
  doc.CaretCharFormat = format;
}

bool HasNextFormat(const TDocView& doc) {
  return nextFormat && nextFormat->Doc == doc.Serial && !doc.HasSelection() && nextFormat->Place == doc.Caret;
}

void DropNextFormat() { nextFormat.reset(); }

TCharFormat GetFormatForText(TDocView& doc) {
  if (HasNextFormat(doc)) return doc.CaretCharFormat;
  TDocPos place = doc.GetSelStartPos();
  if (doc.HasSelection()) place.Offset++;  // what is replaced shows it, not what stands before
  return doc.GetCharFormatAt(place);
}

void UpdateCaretCharFormat(TDocView& doc) {
  if (HasNextFormat(doc)) {
    doc.CaretCharFormat = nextFormat->Format;
    return;
  }
  if (nextFormat && nextFormat->Doc == doc.Serial) DropNextFormat();
  if (doc.HasSelection()) {
    doc.CaretCharFormat = doc.GetCommonCharFormat(GetSelectionToFormat(doc));
    return;
  }
  // What is typed beside a row goes to the paragraph behind it.
  const bool besideRow = doc.IsRowEnd(doc.Caret.Par) && doc.Caret.Par + 1 < doc.Pars.Count();
  const TDocPos place = besideRow ? TDocPos{doc.Caret.Par + 1, 0} : doc.Caret;
  doc.CaretCharFormat = doc.GetCharFormatAt(place);
  if (doc.GetParLength(place.Par) > 1)
    LeaveSymbols(doc.CaretCharFormat, *doc.Pars[place.Par], std::max(0, place.Offset - 1), false);
}

void SelectListNumbers(TDocView& doc) {
  doc.StateFlags.set(sfListNumberSelection);
  UpdateCaretCharFormat(doc);
}

TCompoundFragment GetSelectionToFormat(TDocView& doc) {
  if (!doc.StateFlags[sfListNumberSelection]) return doc.Selection;
  TCompoundFragment marks;
  for (const TFragment& range : doc.Selection) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (doc.Pars[par]->GetList()) marks.Gather(MakeCharFragment(par, doc.GetParLength(par) - 1));
    }
  }
  return marks;
}

TCharFormat GetFormatToCopy(TDocView& doc) {
  TCompoundFragment words;
  for (const TFragment& range : GetSelectionToFormat(doc)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0, mark = doc.GetParLength(par) - 1;
      const int32_t to = par == range.End.Par ? std::min(range.End.Offset, mark) : mark;
      if (from < to) words.Gather(MakeParFragment(par, from, to));
    }
  }
  return words.IsCaretOnly() ? doc.CaretCharFormat : doc.GetCommonCharFormat(words);
}

// Whoever selects headings means these; with other text, or in the whole document, what they hide belongs to it.
TCompoundFragment GetTextToFormat(TDocView& doc) {
  if (!doc.HasSelection()) return TCompoundFragment(TFragment{doc.Caret, doc.Caret});
  const TCompoundFragment shown = GetSelectionToFormat(doc);
  const auto holdsHeadings = [&](const TFragment& range) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (doc.Pars[par]->Format[ppOutlineLevel] >= BodyText) return false;
    }
    return true;
  };
  const bool all =
      shown[0].Start == TDocPos() && shown.Last().End.Par >= doc.GetVisibleParBefore(doc.GetStoryEnd(stMainText));
  if (doc.StateFlags[sfListNumberSelection] || (std::ranges::all_of(shown, holdsHeadings) && !all)) return shown;
  TCompoundFragment whole = shown;
  doc.ExtendOverFollowingCollapsed(whole);
  return whole.IsCaretOnly() ? shown : whole;  // no more than a heading's mark was selected
}

TTypingTool TypingTool;

void TDocView::UpdateInsertFormat(const TDocPos& pos, bool force) {
  const auto atParEnd = [&](const TDocPos& at) { return at.Offset >= GetParLength(at.Par); };
  const auto highlightBehind = [&](const TDocPos& at) {
    return atParEnd(at) ? AutoColor : Pars[at.Par]->GetPlainFormat(at.Offset + 1)[cpHighlight];
  };
  const TDocPos place = pos.Par < Pars.Count() ? pos : GetParEndPos(Pars.Count() - 1);

  if (HasSelection() && !force) {
    InsertFormat = GetCharFormatAt(Selection[0].Start);
    const int32_t highlight = CaretCharFormat[cpHighlight];
    InsertFormat[cpHighlight] = highlight == Unset ? AutoColor : highlight;
  } else if (force || place != Caret) {
    InsertFormat = GetCharFormatAt(place);
    if (!atParEnd(place)) InsertFormat[cpHighlight] = highlightBehind(place);
  } else {
    InsertFormat = CaretCharFormat;
    AdaptTypedLanguage(InsertFormat);
    if (InsertFormat[cpHighlight] != AutoColor) InsertFormat[cpHighlight] = highlightBehind(Caret);
  }

  switch (TypingTool.Kind) {
    case ttFormatPainter:
      OverrideCharProps(InsertFormat, TypingTool.Format);
      AdaptTypedLanguage(InsertFormat);
      break;
    case ttHighlighter:
      InsertFormat[cpHighlight] = LastChoices.HiliteCol;
      break;
    case ttFontColor:
      InsertFormat[cpColor] = LastChoices.FontCol;
      break;
    case ttNone:
      break;
  }
  LeavePlaceholder(InsertFormat, *Pars[place.Par]);
}
