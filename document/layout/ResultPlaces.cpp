/*
 * Notes where the results of fields stand and later carries places in the old text over to the
 * present one. Changes lists the results from the last to the first, so that moving a place for
 * one doesn't disturb the old positions of those before it.
 */
#include "document/layout/ResultPlaces.h"

#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/DocModel.h"

void KeepPlace(TDocPos& pos, const TFragment& old, const TDocPos& end) {
  if (pos <= old.Start) return;
  if (pos < old.End) {
    pos = std::min(pos, end);
    return;
  }
  // If a result went from 5 to 9 and now ends at 12, a place at 10 goes to 13, while one at 8
  // stays.
  if (pos.Par == old.End.Par) pos.Offset += end.Offset - old.End.Offset;
  pos.Par += end.Par - old.End.Par;
}

void TResultPlaces::Note(const TFragment& range) {
  for (const TField* field : doc_->CollectFieldsInRange(range)) {
    if (!CanUpdateField(*field) || field->Start.Par != field->End.Par) continue;
    // What holds another field is no result that could be exchanged.
    while (!results_.empty() && field->Start < results_.back().Range.End) results_.pop_back();
    results_.push_back({field->Handle(), {field->Start, field->End}});
  }
}

std::vector<TResultPlaces::TChange> TResultPlaces::Changes() const {
  std::vector<TChange> changes;
  for (auto result = results_.rbegin(); result != results_.rend(); ++result) {
    const TField* field = TField::FromHandle(result->Field);
    // The field may have been removed since it was noted, so its handle is looked up and checked
    // against this document.
    if (!field || !doc_->FieldObjects.Contains(field)) continue;
    const TFragment now = doc_->GetFieldRange(*field), &old = result->Range;
    const int32_t length = now.End.Offset - now.Start.Offset;
    if (now.Start.Par != now.End.Par || length == old.End.Offset - old.Start.Offset) continue;
    changes.push_back({old, {old.Start.Par, old.Start.Offset + length}});
  }
  return changes;
}

TDocPos TResultPlaces::Now(TDocPos then) const {
  if (results_.empty() || then <= results_.front().Range.Start) return then;
  for (const auto& [old, end] : Changes()) KeepPlace(then, old, end);
  return then;
}
