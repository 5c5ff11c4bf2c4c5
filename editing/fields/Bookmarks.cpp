/*
 * Sets bookmarks on the selected ranges and takes the caret to existing ones, by name or to the
 * next in the text. GoToNextBookmark only picks a target and leaves the moving to GoToBookmark,
 * which also notes the bookmark last visited.
 */
#include "editing/fields/Bookmarks.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/LinkHistory.h"
#include "editing/fields/WaitingReferences.h"
#include "editing/text/CaretScope.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "platform/Nls.h"

namespace {

// One for each selected range; the further ones get numbers.
void InsertBookmark(TDocEditing& doc, std::u16string_view name) {
  // A name stands for one place, so the old bookmark goes before the ranges are read.
  if (TField* old = doc.FindBookmark(name)) doc.DeleteField(*old);
  TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TCompoundFragment(TFragment{doc.Caret, doc.Caret});
  doc.ExtendOverFollowingCollapsed(ranges);
  std::vector<TField*> bookmarks;
  std::u16string next(name);
  for (int i = 0, number = 2; i < ranges.Count(); i++) {
    bookmarks.push_back(doc.NewField(fkBookmark, 0, next));
    // Three ranges for "Ref" get "Ref", "Ref_2" and "Ref_3"; numbers in use are skipped. The
    // number rises each time, so the new names differ even before MarkPlaces puts them into the
    // text.
    do next = NumberedBookmarkName(name, number++);
    while (doc.FindBookmark(next));
  }
  MarkPlaces(doc, ukBookmark, {ranges.begin(), ranges.end()}, bookmarks);
  LeadWaitingReferencesTo(doc, std::u16string(name));
  LeaveCaretAndSelection(doc);
}

}  // namespace

bool GoToBookmark(TDocEditing& doc, std::u16string_view name, bool select, const TField* link) {
  const TField* bookmark = doc.FindBookmark(name);
  if (!bookmark) return false;
  doc.LeaveHeaderFooter();
  const TFragment range = doc.GetFieldRange(*bookmark);
  if (doc.GetStory(range.Start.Par) == stHeadersFooters) return false;
  if (doc.Window) doc.Window->SyncSplitPane();
  {
    // The caret goes to the end without scrolling, is then scrolled into view there, and only
    // afterwards goes to the start.
    const TFlagScope still(doc, {sfNoCaretScroll});
    if (select)
      doc.Select(range);
    else
      doc.ClearSelection();
    doc.SetCaretAt(range.End.Par, range.End.Offset, INT32_MAX, select ? 0 : cfClearSelection);
  }
  doc.ScrollCaretIntoView(spMiddle);
  doc.InvalidateSpot();
  doc.SetCaretAt(range.Start.Par, range.Start.Offset);
  if (link) doc.Links.Add(*link);
  doc.LastBookmark = bookmark->Code;
  return true;
}

void GoToNextBookmark(TDocEditing& doc, bool forward) {
  doc.UpdateFieldIndex();
  TList<TField*> marks;  // the caret can't go into a header
  for (TField* bookmark : doc.Bookmarks) {
    if (doc.GetStory(bookmark->Start.Par) != stHeadersFooters) marks.Add(bookmark);
  }
  if (marks.IsEmpty()) return;
  // A selection is left at the side towards which the search goes.
  const TDocPos from = !doc.HasSelection() ? doc.Caret : forward ? doc.Selection[0].End : doc.Selection[0].Start;
  // The target if nothing lies further on, which makes the search go round.
  const TField* target = forward ? marks[0] : marks.Last();
  if (forward) {
    // Comes back from the end until a mark no longer lies behind the caret. With starts at 10, 20
    // and 30, a caret at 15 gets 20 and one at 35 gets 10.
    for (int i = marks.Count() - 1; i >= 0 && from < marks[i]->Start; i--) target = marks[i];
  } else {
    for (int i = 0; i < marks.Count() && marks[i]->End < from; i++) target = marks[i];
  }
  GoToBookmark(doc, std::u16string(target->Code), false);
}

void TDocActions::InsertBookmark(std::u16string_view name) {
  Run(daInsertBookmark, [&] { ::InsertBookmark(doc_, name); });
}
