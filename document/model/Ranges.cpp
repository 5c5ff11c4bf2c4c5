// The ranges that commands and editing work on: paragraphs, stories, the whole document.
#include <algorithm>

#include "document/model/DocModel.h"

void TDocModel::SetPosAtParEnd(TDocPos& pos, int par) const {
  pos.Par = par < 0 ? std::max(0, pos.Par - 1) : par;
  pos.Offset = GetParLength(pos.Par);
}

void TDocModel::SetPosBeforeParMark(TDocPos& pos, int par) const {
  SetPosAtParEnd(pos, par);
  pos.Offset = std::max(0, pos.Offset - 1);
}

TFragment TDocModel::GetStoryRange(TStory story) const {
  const int start = GetStoryStart(story), end = GetStoryEnd(story);
  return end < start ? MakeCaretFragment(start, 0) : TFragment{{start, 0}, GetParEndPos(end)};
}

TFragment TDocModel::GetDocumentRange() const { return {{0, 0}, GetParEndPos(Pars.Count() - 1)}; }

TFragment TDocModel::GetCaretStoryRange() {
  return EditedField ? GetEditedFieldRange() : GetStoryRange(GetStory(Caret.Par));
}

TFragment TDocModel::GetTextAndNotesRange() {
  return EditedField ? GetEditedFieldRange() : TFragment{{0, 0}, GetParEndPos(GetStoryEnd(stEndnotes))};
}

TCompoundFragment TDocModel::GetAllStoriesFragments() {
  if (EditedField) return GetEditedFieldRange();
  TCompoundFragment fragments = GetMainTextRange();
  for (const TStory story : {stFootnotes, stEndnotes}) {
    if (StoryCounts[story] > 0) fragments.Add(GetStoryRange(story));
  }
  return fragments;
}

TFragment TDocModel::GetNavigationRange() {
  TFragment range = GetCaretStoryRange();
  if (IsParHidden(range.End.Par)) SetPosAtParEnd(range.End, GetVisibleParBefore(range.End.Par));
  return range;
}

TCompoundFragment TDocModel::NewSelectionFragment() const {
  return HasSelection() ? Selection : TCompoundFragment(GetParRange(Caret.Par));
}
