// Bookmarks: named ranges, and the ways to them.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"

namespace {

// One for each selected range; the further ones get numbers.
void InsertBookmark(TDocEditing& doc, std::u16string_view name) {
  if (TField* old = doc.FindBookmark(name)) doc.DeleteField(*old);
  TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TCompoundFragment(TFragment{doc.Caret, doc.Caret});
  doc.ExtendOverFollowingCollapsed(ranges);
  std::vector<TField*> bookmarks;
  std::u16string next(name);
  for (int i = 0, number = 2; i < ranges.Count(); i++) {
    bookmarks.push_back(doc.NewField(fkBookmark, 0, next));
    do next = std::u16string(name) + u"_" + Utf8ToWide(std::to_string(number++));
    while (doc.FindBookmark(next));
  }
  MarkPlaces(doc, ukBookmark, {ranges.begin(), ranges.end()}, bookmarks);
  doc.GetPostActions().Caret = doc.Caret;
  doc.GetPostActions().Selection = doc.Selection;
}

}  // namespace

bool TDocEditing::GoToBookmark(std::u16string_view name, bool select, const TField* link) {
  const TField* bookmark = FindBookmark(name);
  if (!bookmark) return false;
  LeaveHeaderFooter();
  const TFragment range = GetFieldRange(*bookmark);
  if (GetStory(range.Start.Par) == stHeadersFooters) return false;
  if (Window) Window->SyncSplitPane();
  {
    const TFlagScope still(*this, {sfNoCaretScroll});
    if (select)
      Select(range);
    else
      ClearSelection();
    SetCaretAt(range.End.Par, range.End.Offset, INT32_MAX, select ? 0 : cfClearSelection);
  }
  ScrollCaretIntoView(spMiddle);
  InvalidateSpot();
  SetCaretAt(range.Start.Par, range.Start.Offset);
  if (link) Links.Add(*link);
  LastBookmark = bookmark->Code;
  return true;
}

void TDocEditing::GoToNextBookmark(bool forward) {
  UpdateFieldIndex();
  TList<TField*> marks;  // the caret can't go into a header
  for (TField* bookmark : Bookmarks) {
    if (GetStory(bookmark->Start.Par) != stHeadersFooters) marks.Add(bookmark);
  }
  if (marks.IsEmpty()) return;
  const TDocPos from = !HasSelection() ? Caret : forward ? Selection[0].End : Selection[0].Start;
  const TField* target = forward ? marks[0] : marks.Last();
  if (forward) {
    for (int i = marks.Count() - 1; i >= 0 && from < marks[i]->Start; i--) target = marks[i];
  } else {
    for (int i = 0; i < marks.Count() && marks[i]->End < from; i++) target = marks[i];
  }
  GoToBookmark(std::u16string(target->Code), false);
}

void TDocActions::InsertBookmark(std::u16string_view name) {
  Run(daInsertBookmark, [&] { ::InsertBookmark(doc_, name); });
}
