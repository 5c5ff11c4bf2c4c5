/*
 * Counts text in small steps, so that the caller can do other work between them. Begin lists the
 * ranges to count, each with the sum it feeds; Step takes up to 32 paragraphs from the last range,
 * and Finish publishes the sums once the list is empty. Until then Counts keeps the former result.
 */
#include "shell/statusbar/TextCounter.h"

#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "foundation/sounds/SoundEvents.h"
#include "shell/documents/DocDispatcher.h"
#include "ui/framework/Host.h"

namespace {

constexpr int ParagraphsPerStep = 32;

}  // namespace

// A target is about the whole text, whatever is selected.
void TTextCounter::Begin(TDoc& doc) {
  state_ = Counting;
  shown_ = whole_ = others_ = {};
  left_.clear();
  if (doc.HasSelection()) {
    for (const TFragment& range : GetTextToFormat(doc)) left_.push_back({&doc, range, &shown_});
  }
  // With a selection, the whole text is counted as well only if there is a target to measure.
  if (!doc.HasSelection() || doc.WritingTarget.Value > 0) left_.push_back({&doc, GetTextAndNotesRange(doc), &whole_});
  for (TDoc* other : DocDispatcher().Selected) {
    if (other != &doc && !doc.HasSelection()) left_.push_back({other, GetTextAndNotesRange(*other), &others_});
  }
}

bool TTextCounter::Step(TDoc& doc) {
  if (state_ == Done) return false;
  // A range that ends past its document's paragraphs is out of date, so everything starts over.
  if (state_ == Stale || left_.back().Range.End.Par >= left_.back().Doc->Pars.Count()) Begin(doc);
  TPiece& piece = left_.back();
  TFragment part = piece.Range;
  // Paragraphs 0 to 31 go in one step; 0 to 32 leave paragraph 32 for a second one.
  const bool last = part.End.Par - part.Start.Par < ParagraphsPerStep;
  if (!last) part.End = piece.Doc->GetParEndPos(part.Start.Par + ParagraphsPerStep - 1);
  const TDocStats counted = CountRange(*piece.Doc, part);
  piece.Sum->Words += counted.Words;
  piece.Sum->CharsNoSpaces += counted.CharsNoSpaces;
  piece.Sum->CharsWithSpaces += counted.CharsWithSpaces;
  piece.Range.Start = {part.End.Par + 1, 0};
  if (last) left_.pop_back();
  if (left_.empty()) Finish(doc);
  return state_ != Done;
}

void TTextCounter::Finish(TDoc& doc) {
  state_ = Done;
  OfSelection = doc.HasSelection();
  Counts = OfSelection ? shown_ : whole_;
  Counts.Words += others_.Words;
  Counts.CharsNoSpaces += others_.CharsNoSpaces;
  Counts.CharsWithSpaces += others_.CharsWithSpaces;
  const TWritingTarget& target = doc.WritingTarget;
  if (target.Value <= 0 || doc.EditedField) return;
  Written = CountInUnit(whole_, target.Kind) - target.Relation;
  // The sound is heard once, also when the text goes up and down round the goal.
  if (Written < target.Value || std::exchange(reached_[doc.Serial], target) == target) return;
  InterfaceHost().PlayEventSound(esTargetReached);
}

// A target that was changed since no longer equals the stored one, and so counts as not reached.
bool TTextCounter::HasReachedTarget(const TDoc& doc) const {
  const auto reached = reached_.find(doc.Serial);
  return reached != reached_.end() && reached->second == doc.WritingTarget && Written >= doc.WritingTarget.Value;
}
