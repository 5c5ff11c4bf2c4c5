/*
 * Holds copies of a document's caret and selection that follow the text through its edits. Each
 * object enters itself in a shared list when it is made and leaves it when it is destroyed. The
 * document reports replacements through TextReplaced and its own end through DocEnded, which
 * adjust the listed objects that belong to it. Reading clamps the stored positions to the text.
 * GetRanges, GetCaret and Restore dereference the document, so GetDoc must not be null when they
 * are called.
 */
#include "editing/places/FollowedSelection.h"

#include "document/model/StateFlags.h"
#include "editing/DocEditing.h"

namespace {

// Never freed: documents may end after everything else.
std::vector<TFollowedSelection*>& All() {
  static auto* all = new std::vector<TFollowedSelection*>;
  return *all;
}

TDocPos InText(const TDocEditing& doc, TDocPos pos) {
  const int last = doc.EditedField ? doc.Pars.Count() - 1 : doc.GetStoryEnd(stEndnotes);
  if (pos.Par > last) return doc.GetParEndPos(last);
  pos.Offset = std::min(pos.Offset, doc.GetParLength(pos.Par));
  return pos;
}

}  // namespace

TFollowedSelection::TFollowedSelection(TDocEditing& doc, TEdges edges)
    : doc_(&doc), ranges_(doc.Selection), caret_(doc.Caret), edges_(edges) {
  All().push_back(this);
}

TFollowedSelection::~TFollowedSelection() { std::erase(All(), this); }

TCompoundFragment TFollowedSelection::GetRanges() const {
  TCompoundFragment ranges;
  for (const TFragment& range : ranges_) {
    const TFragment kept{InText(*doc_, range.Start), InText(*doc_, range.End)};
    // An empty range is dropped here, and so is one whose start was pushed behind its end by an
    // insertion at a caret.
    if (kept.Start < kept.End) ranges.Gather(kept);
  }
  ranges.ColumnBlock = ranges_.ColumnBlock && ranges.Count() > 1;
  return ranges;
}

TDocPos TFollowedSelection::GetCaret() const {
  TDocPos caret = doc_->ClampToVisible(InText(*doc_, caret_));
  // With no range left, the caret stays in front of the paragraph's last character: at a length of
  // 6, offset 5 is the furthest.
  if (GetRanges().IsCaretOnly()) caret.Offset = std::min(caret.Offset, std::max(0, doc_->GetParLength(caret.Par) - 1));
  caret.Line = caret_.Line;
  doc_->LocatePos(caret);
  return caret;
}

void TFollowedSelection::Restore() const {
  const TFlagScope still(*doc_, {sfNoCaretScroll, sfPaintLocked});
  const TDocPos caret = GetCaret();
  doc_->Selection = GetRanges();
  if (doc_->HasSelection()) doc_->AdjustSelectionToTables();
  doc_->SetCaretAt(caret.Par, caret.Offset, caret.Line);
  doc_->SelectionChanged();
  const TFragment bounds = doc_->Selection.GetBounds();
  // The anchor is the edge of the selection opposite to the caret.
  doc_->Anchor = !doc_->HasSelection() ? doc_->Caret : doc_->Caret == bounds.Start ? bounds.End : bounds.Start;
}

void TFollowedSelection::TextReplaced(const TDocEditing& doc, const TFragment& deleted, const TDocPos& insertedEnd) {
  const auto follow = [&](TDocPos& pos, bool goesBehind) {
    if (pos < deleted.Start || (pos == deleted.Start && !(goesBehind && IsFragmentEmpty(deleted)))) return;
    if (pos < deleted.End) {
      pos = goesBehind ? insertedEnd : deleted.Start;
      return;
    }
    // The offset has to change before Par, on which this test depends. When {2, 3} to {3, 5} is
    // replaced by text that ends at {2, 7}, {3, 9} becomes {2, 11} and {6, 4} becomes {5, 4}.
    if (pos.Par == deleted.End.Par) pos.Offset += insertedEnd.Offset - deleted.End.Offset;
    pos.Par += insertedEnd.Par - deleted.End.Par;
  };
  for (TFollowedSelection* each : All()) {
    if (each->doc_ != &doc) continue;
    follow(each->caret_, false);
    for (TFragment& range : each->ranges_) {
      // When three letters are inserted at {1, 4}, the range from {1, 4} to {1, 8} becomes {1, 7}
      // to {1, 11} with LeavesOut, and {1, 4} to {1, 11} with TakesIn.
      follow(range.Start, each->edges_ == LeavesOut);
      follow(range.End, each->edges_ == TakesIn);
    }
  }
}

void TFollowedSelection::DocEnded(const TDocEditing& doc) {
  for (TFollowedSelection* each : All()) {
    if (each->doc_ == &doc) each->doc_ = nullptr;
  }
}
