// Moving through the text: to the next object of the kind that the user has chosen, or to the next bookmark.
#include "commands/navigation/NavigationCommands.h"
#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/navigation/Browsing.h"
#include "editing/fields/Bookmarks.h"
#include "foundation/settings/LastChoices.h"
#include "ui/EditCommandIds.h"
#include "ui/framework/App.h"

namespace {

// The kind is a lasting choice and not part of the call, so the same command can be refused after
// another kind is chosen: a draft has no page layout to browse by.
TDisabledReason CanBrowse(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  return LastChoices.NavObjType == brPage && call.Doc().IsDraft() ? drNotPageLayout : Enabled;
}

void Browse(const TCommandCall& call) {
  // Shift is read while the command runs and becomes BrowseObject's extend.
  BrowseObject(call.Doc(), TBrowseKind(LastChoices.NavObjType), call.Id == cmNextObject, IsKeyDown(VK_SHIFT));
}

void CenterView(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const RECT view = doc.Window->GetTextViewRect();
  // Half of what the window can't show lies on either side: a ViewWidth of 1000 in a view of 600
  // scrolls to 200. The vertical position is passed back unchanged.
  doc.ScrollTo((doc.ViewWidth - (view.right - view.left)) / 2, doc.ScrollY);
}

TDisabledReason HasBookmarks(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  if (call.Doc().EditedField) return drEditingHeader;
  // Bookmarks is read only after this update; without it the answer could rest on fields as they
  // were before the last edit.
  call.Doc().UpdateFieldIndex();
  return call.Doc().Bookmarks.IsEmpty() ? drNoBookmark : Enabled;
}

}  // namespace

// The caret is set first, because the scrolling goes by where it stands; a selection that existed
// is given up.
void GoTo(TDoc& doc, const TDocPos& pos) {
  doc.SetCaretAt(pos.Par, pos.Offset, INT32_MAX, cfClearSelection);
  doc.ScrollCaretIntoView(spMiddle);
}

// The fields may come in whatever order the caller lists them, so the ranges are normalized once,
// after the last has been gathered.
TCompoundFragment RangesOfFields(TDoc& doc, const TList<TField*>& fields) {
  TCompoundFragment ranges;
  for (const TField* field : fields) ranges.Gather(doc.GetFieldRange(*field));
  ranges.Normalize();
  return ranges;
}

void SelectFieldList(TDoc& doc, const TList<TField*>& fields) {
  const TCompoundFragment ranges = RangesOfFields(doc, fields);
  // Without a range worth selecting, the user's selection and the view stay as they were.
  if (ranges.IsCaretOnly()) return;
  doc.Selection = ranges;
  doc.SelectionChanged();
  // A caret inside one of the ranges, or right at an end of one, stays where it is; only one
  // outside them all is moved.
  if (!ranges.ContainsPosClosed(doc.Caret)) doc.GoToSelectionStart();
  if (doc.IsSelectionOffScreen()) doc.ScrollSelectionIntoView();
  doc.Repaint();
}

void AddNavigationCommands() {
  // A kind is its command's distance from cmFirstBrowseKind, so the ids must keep the order of
  // TBrowseKind: cmFirstBrowseKind + 4 chooses brPage. Choosing only stores the kind; the previous
  // and next commands act on it later.
  static const TCommand commands[] = {
      {{cmCenterView}, NeedsText, CenterView},
      {{cmPreviousObject, cmNextObject}, CanBrowse, Browse},
      {Numbers(cmFirstBrowseKind, cmFirstBrowseKind + int{BrowseKindCount} - 1), Always,
       [](const TCommandCall& call) { LastChoices.NavObjType = static_cast<uint8_t>(call.Id - cmFirstBrowseKind); },
       [](const TCommandCall& call) { return LastChoices.NavObjType == call.Id - cmFirstBrowseKind ? csOn : csOff; }},
      {{cmPreviousBookmark, cmNextBookmark},
       HasBookmarks,
       [](const TCommandCall& call) { GoToNextBookmark(call.Doc(), call.Id == cmNextBookmark); }},
  };
  AddCommands(commands);
}
