/*
 * Decides which character format the caret stands for, which one typed or inserted text gets, and
 * which ranges a formatting command works on. A format chosen for the next character comes first;
 * without one, the format looked up at the caret or over the selection is kept together with its
 * place and the text's change count, and looked up again when these differ. Selected list numbers
 * are represented by their paragraph marks, which is why lookups start from GetSelectionToFormat
 * and not from the selection itself. For typing, the active tool is laid over the result.
 */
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
// One slot serves all documents. An entry for another place does no harm, since HasNextFormat
// compares document and caret before it is used.
std::optional<TNextFormat> nextFormat;

}  // namespace

void ChooseNextFormat(TDocView& doc, const TCharFormat& format) { nextFormat = {doc.Serial, doc.Caret, format}; }

bool HasNextFormat(const TDocView& doc) {
  return nextFormat && nextFormat->Doc == doc.Serial && !doc.HasSelection() && nextFormat->Place == doc.Caret;
}

void DropNextFormat() { nextFormat.reset(); }

// Drops the entry only if it is this document's own and no longer fits; one waiting in another
// document stays.
void LeaveNextFormat(const TDocView& doc) {
  if (nextFormat && nextFormat->Doc == doc.Serial && !HasNextFormat(doc)) DropNextFormat();
}

TCharFormat GetFormatForText(TDocView& doc) {
  if (HasNextFormat(doc)) return doc.GetCaretCharFormat();
  TDocPos place = doc.GetSelStartPos();
  if (doc.HasSelection()) place.Offset++;  // what is replaced shows it, not what stands before
  return doc.GetCharFormatAt(place);
}

static TCharFormat LookUpCaretCharFormat(TDocView& doc) {
  if (doc.HasSelection()) return doc.GetCommonCharFormat(GetSelectionToFormat(doc));
  // What is typed beside a row goes to the paragraph behind it.
  const bool besideRow = doc.IsRowEnd(doc.Caret.Par) && doc.Caret.Par + 1 < doc.Pars.Count();
  const TDocPos place = besideRow ? TDocPos{doc.Caret.Par + 1, 0} : doc.Caret;
  TCharFormat format = doc.GetCharFormatAt(place);
  // The character before the caret decides, or the first one at offset 0. A paragraph of length 1
  // has nothing but its mark and is left out.
  if (doc.GetParLength(place.Par) > 1) LeaveSymbols(format, *doc.Pars[place.Par], std::max(0, place.Offset - 1), false);
  return format;
}

// The key of both kept formats. TextChanges is part of it, so any counted edit makes them stale
// even if the caret stands still.
TDocView::TCaretPlace TDocView::GetCaretPlace() const {
  return {Caret, HasSelection() ? Selection : TCompoundFragment(), StateFlags[sfListNumberSelection], TextChanges};
}

TCharFormat TDocView::GetCaretCharFormat() {
  if (HasNextFormat(*this)) return nextFormat->Format;
  if (!caretCharFormat_ || caretCharFormat_->first != GetCaretPlace())
    SetCaretCharFormat(*this, LookUpCaretCharFormat(*this));
  return caretCharFormat_->second;
}

TParFormat TDocView::GetCaretParFormat() const {
  if (!HasSelection()) return Pars[Caret.Par]->Format;
  if (!selectedParFormat_ || selectedParFormat_->first != GetCaretPlace())
    selectedParFormat_ = {GetCaretPlace(), GetCommonParFormat(Selection)};
  return selectedParFormat_->second;
}

// Stores under the present key, so the format holds until caret, selection or text changes.
void SetCaretCharFormat(TDocView& doc, const TCharFormat& format) {
  doc.caretCharFormat_ = {doc.GetCaretPlace(), format};
}

void SelectListNumbers(TDocView& doc) { doc.StateFlags.set(sfListNumberSelection); }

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
      // Marks are cut off: in a paragraph of length 6 the mark is at 5, and a range that ends at 6
      // is taken to 5. If just marks were selected no words remain, and the caret's format is
      // returned.
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0, mark = doc.GetParLength(par) - 1;
      const int32_t to = par == range.End.Par ? std::min(range.End.Offset, mark) : mark;
      if (from < to) words.Gather(MakeParFragment(par, from, to));
    }
  }
  return words.IsCaretOnly() ? doc.GetCaretCharFormat() : doc.GetCommonCharFormat(words);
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
  // The whole text counts as selected when the selection starts at the very first position and
  // reaches the last visible paragraph; what is collapsed after that needn't be in it.
  const bool all =
      shown[0].Start == TDocPos() && shown.Last().End.Par >= doc.GetVisibleParBefore(doc.GetStoryEnd(stMainText));
  if (doc.StateFlags[sfListNumberSelection] || (std::ranges::all_of(shown, holdsHeadings) && !all)) return shown;
  TCompoundFragment whole = shown;
  doc.ExtendOverFollowingCollapsed(whole);
  return whole.IsCaretOnly() ? shown : whole;  // no more than a heading's mark was selected
}

TTypingTool TypingTool;

namespace {

int32_t HighlightBehind(TDocView& doc, const TDocPos& pos) {
  const bool atParEnd = pos.Offset >= doc.GetParLength(pos.Par);
  // One further than pos, to get the character behind it and not the one before.
  return atParEnd ? AutoColor : doc.Pars[pos.Par]->GetPlainFormat(pos.Offset + 1)[cpHighlight];
}

TCharFormat WithTypingTool(TDocView& doc, TCharFormat format) {
  switch (TypingTool.Kind) {
    case ttFormatPainter:
      OverrideCharProps(format, TypingTool.Format);
      doc.AdaptTypedLanguage(format);
      break;
    case ttHighlighter:
      format[cpHighlight] = LastChoices.HiliteCol;
      break;
    case ttFontColor:
      format[cpColor] = LastChoices.FontCol;
      break;
    case ttNone:
      break;
  }
  return format;
}

}  // namespace

TCharFormat GetFormatThere(TDocView& doc, const TDocPos& pos) {
  // A position behind the last paragraph means the end of the document.
  const TDocPos place = pos.Par < doc.Pars.Count() ? pos : doc.GetParEndPos(doc.Pars.Count() - 1);
  TCharFormat format = doc.GetCharFormatAt(place);
  if (place.Offset < doc.GetParLength(place.Par)) format[cpHighlight] = HighlightBehind(doc, place);
  format = WithTypingTool(doc, format);
  LeavePlaceholder(format, *doc.Pars[place.Par]);
  return format;
}

TCharFormat GetTypedFormat(TDocView& doc) {
  TCharFormat format = doc.GetCaretCharFormat();
  if (doc.HasSelection()) {
    // The typed text looks like the beginning of the selection, but takes the highlight that the
    // whole selection shares; a mixed one gives none.
    const int32_t highlight = format[cpHighlight];
    format = doc.GetCharFormatAt(doc.Selection[0].Start);
    format[cpHighlight] = highlight == Unset ? AutoColor : highlight;
  } else {
    doc.AdaptTypedLanguage(format);
    // At the end of a highlighted stretch the character behind has no highlight, so typing doesn't
    // prolong the stretch.
    if (format[cpHighlight] != AutoColor) format[cpHighlight] = HighlightBehind(doc, doc.Caret);
  }
  format = WithTypingTool(doc, format);
  LeavePlaceholder(format, *doc.Pars[doc.GetSelStartPos().Par]);
  return format;
}
