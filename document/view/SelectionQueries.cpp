// What is selected: commands ask before they apply.
#include <algorithm>

#include "document/view/DocView.h"
#include "foundation/text/Tables.h"

bool TDocView::IsSingleRangeSelection() {
  TCompoundFragment ranges = Selection;
  NormalizeSelection(ranges);
  return ranges.Count() == 1;
}

TDocPos TDocView::GetSelStartPos() const { return HasSingleSelection() ? Selection[0].Start : Caret; }

bool TDocView::IsParInSelection(int par) const { return Selection.IndexOfContaining(GetParRange(par)) >= 0; }

int TDocView::GetSelectionStory() const {
  if (!HasSelection()) return GetStory(Caret.Par);
  const TStory story = GetStory(Selection[0].Start.Par);
  const bool one = std::all_of(Selection.begin(), Selection.end(),
                               [&](const TFragment& range) { return GetStory(range.Start.Par) == story; });
  return one ? story : 255;
}

bool TDocView::IsSelectionInOneTable() {
  if (!HasSelection()) return IsInTable(Caret.Par);
  const int first = Selection[0].Start.Par, last = Selection.Last().End.Par;
  return IsInTable(first) && IsInTable(last) && GetTableRange(first) == GetTableRange(last);
}

bool TDocView::IsCellBlockSelection(const TCompoundFragment& fragments) {
  if (fragments.IsCaretOnly()) return false;
  const int first = fragments[0].Start.Par, last = fragments.Last().End.Par;
  if (!IsInTable(first) || !IsInTable(last) || GetTableRange(first) != GetTableRange(last)) return false;
  return std::none_of(fragments.begin(), fragments.end(), [&](const TFragment& range) {
    return InSameCell(range.Start.Par, range.End.Par) && range.End < GetCellRange(range.End.Par).End;
  });
}

bool TDocView::IsRowEndOnlySelection() {
  if (!HasSelection() || !IsInTable(Caret.Par)) return false;
  return std::all_of(Selection.begin(), Selection.end(), [&](const TFragment& range) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (!IsRowEnd(par)) return false;
    }
    return true;
  });
}

bool TDocView::IsAtRowEndOnly() { return HasSelection() ? IsRowEndOnlySelection() : IsRowEnd(Caret.Par); }

bool TDocView::IsSingleObject(const TFragment& range) const {
  return range.Start.Par == range.End.Par && range.End.Offset == range.Start.Offset + 1 &&
         Pars[range.Start.Par]->GetChar(range.Start.Offset) == scShape;
}

bool TDocView::CrossesTableRows(const TFragment& range) {
  const TDocPos &start = range.Start, &end = range.End;
  if (end.Par >= Pars.Count()) return false;  // up to the end of the text: whole rows
  if (IsInTable(start.Par) && InSameCell(start.Par, end.Par) && end < GetCellRange(end.Par).End) return false;
  if (IsInTable(start.Par) && GetRowRange(start.Par).Start < start) return true;
  return IsInTable(end.Par) && end < GetRowRange(end.Par).End;
}

bool TDocView::IsAtNoteEnd(const TDocPos& pos) {
  if (!IsNotePar(pos.Par)) return false;
  const TField* note = FindMarkOfKind({pos.Par, 0}, fkNote);
  if (!note) return false;
  TDocPos end = GetFieldRange(*note).End;
  if (end.Offset == 0 && end.Par > 0) end = GetParEndPos(end.Par - 1);
  return pos.Par == end.Par && pos.Offset >= GetParLength(end.Par) - 1;
}

bool TDocView::RangeHasNoteEndMark(const TFragment& range) {
  if (!IsNotePar(range.Start.Par) && !IsNotePar(range.End.Par)) return false;
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const TDocPos mark{par, GetParLength(par) - 1};
    if (PosInFragment(mark, range) && IsAtNoteEnd(mark)) return true;
  }
  return false;
}

bool TDocView::SelectionHasNoteEndMark() {
  return std::any_of(Selection.begin(), Selection.end(),
                     [&](const TFragment& range) { return RangeHasNoteEndMark(range); });
}

bool TDocView::SpansTwoNotes(const TFragment& range) {
  return IsNotePar(range.Start.Par) &&
         FindMarkOfKind({range.Start.Par, 0}, fkNote) != FindMarkOfKind({range.End.Par, 0}, fkNote);
}

bool TDocView::SelectionSpansTwoNotes() {
  return std::any_of(Selection.begin(), Selection.end(), [&](const TFragment& range) { return SpansTwoNotes(range); });
}

bool TDocView::SelectionInNotes() const {
  if (!HasSelection()) return IsNotePar(Caret.Par);
  return std::any_of(Selection.begin(), Selection.end(),
                     [&](const TFragment& range) { return IsNotePar(range.Start.Par); });
}

TList<TField*> TDocView::CollectNoteMarks(TStory story) { return CollectFields(GetStoryRange(story), fkNote); }

bool TDocView::TouchesMarkRange(const TFragment& range, bool strict) {
  UpdateFieldIndex();
  return std::any_of(Fields.begin(), Fields.end(), [&](const TField* field) {
    if (field->Start.Par == field->End.Par || field->Kind == fkNote || field->Kind == fkHeaderFooter) return false;
    const TFragment mark{field->Start, field->End};
    if (!IntersectFragments(range, mark) || (mark.Start < range.Start && range.End < mark.End)) return false;
    return !strict || mark.Start.Par < range.Start.Par || mark.End.Par > range.End.Par;
  });
}

bool TDocView::IsWholeWordRange(const TFragment& range) const {
  if (IsFragmentEmpty(range) || IsSingleObject(range)) return false;
  const auto atBreak = [&](const TDocPos& pos) {
    const TPar& par = *Pars[pos.Par];
    return pos.Offset == 0 || pos.Offset >= par.Length() - 1 || IsWordSeparator(par.GetChar(pos.Offset - 1)) ||
           IsWordSeparator(par.GetChar(pos.Offset));
  };
  return atBreak(range.Start) && atBreak(range.End);
}

bool TDocView::AreWholeWords(const TCompoundFragment& fragments) const {
  return std::all_of(fragments.begin(), fragments.end(),
                     [&](const TFragment& range) { return IsWholeWordRange(range); });
}

bool TDocView::HasControlChars(const TFragment& range) const {
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const std::u16string text = Pars[par]->GetText();
    const auto from = static_cast<size_t>(par == range.Start.Par ? range.Start.Offset : 0);
    const auto to = par == range.End.Par ? std::min(text.size(), static_cast<size_t>(range.End.Offset)) : text.size();
    for (size_t i = from; i < to; i++) {
      if (text[i] < 32) return true;
    }
  }
  return false;
}

bool TDocView::HasHeadingIn(const TCompoundFragment& fragments) {
  for (const TFragment& range : fragments) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TStyle* style = Pars[par]->GetStyle();
      if (style && style->IsHeading()) return true;
    }
  }
  return false;
}

bool TDocView::SelectionHasHeading() {
  return HasHeadingIn(HasSelection() ? Selection : TCompoundFragment(GetParRange(Caret.Par)));
}

TShape* TDocView::GetShapeAt(const TDocPos& pos) const {
  TPar& par = *Pars[pos.Par];
  if (par.GetChar(pos.Offset) != scShape) return nullptr;
  return TShape::FromHandle(par.Content.ItemAt(par.CharToUnit(pos.Offset)).Value);
}

int TDocView::CollectSelectedObjects(TList<TShape*>* list, TCompoundFragment* fragments, int kinds) {
  int count = 0;
  const uint32_t wanted =
      (kinds & okPictures ? uint32_t{pfInlineShapes} : 0u) | (kinds & okRules ? uint32_t{pfHorizontalRule} : 0u);
  if (HasSelection()) {
    for (const TFragment& range : Selection) {
      for (int index = range.Start.Par; index <= range.End.Par; index++) {
        TPar& par = *Pars[index];
        par.Normalize();
        if (!par.Has(wanted)) continue;
        TDocPos pos{index, 0};
        for (const TContentItem& item : par.Content) {
          TShape* shape = item.IsTag(tkShape) && PosInFragment(pos, range) ? TShape::FromHandle(item.Value) : nullptr;
          if (shape && kinds & (shape->IsHorizontalRule() ? okRules : okPictures)) {
            count++;
            if (list) list->Add(shape);
            if (fragments) fragments->Gather(MakeCharFragment(index, pos.Offset));
          }
          pos.Offset += item.Length();
        }
      }
    }
  }
  if (kinds & okPictures) {
    for (const TList<TShape*>* shapes : {&SelectedShapes, &ShapesInSelection}) {
      count += shapes->Count();
      if (list) list->AddList(*shapes);
    }
  }
  return count;
}

TList<TShape*> TDocView::CollectShapesInSelection(TCompoundFragment fragments) {
  TList<TShape*> shapes;
  NormalizeSelection(fragments);
  for (const TFragment& range : fragments) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (fragments.IndexOfContaining(GetParRange(par)) < 0) continue;
      Pars[par]->Normalize();
      shapes.AddList(Pars[par]->AnchoredShapes());
    }
  }
  return shapes;
}
