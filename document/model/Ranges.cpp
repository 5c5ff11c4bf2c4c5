// The ranges that commands and editing work on: paragraphs, stories, the whole document.
#include <algorithm>

#include "document/model/DocModel.h"

void TDocModel::SetPosAtParEnd(TDocPos& pos, int par) const {
  // A number below 0 means the paragraph before the one in pos; before the first there is none,
  // and it stays there.
  pos.Par = par < 0 ? std::max(0, pos.Par - 1) : par;
  pos.Offset = GetParLength(pos.Par);
}

void TDocModel::SetPosBeforeParMark(TDocPos& pos, int par) const {
  SetPosAtParEnd(pos, par);
  pos.Offset = std::max(0, pos.Offset - 1);
}

TFragment TDocModel::GetStoryRange(TStory story) const {
  const int start = GetStoryStart(story), end = GetStoryEnd(story);
  // A story without paragraphs ends before it starts, and gives a caret where it would begin.
  return end < start ? MakeCaretFragment(start, 0) : TFragment{{start, 0}, GetParEndPos(end)};
}

TFragment TDocModel::GetDocumentRange() const { return {{0, 0}, GetParEndPos(Pars.Count() - 1)}; }
