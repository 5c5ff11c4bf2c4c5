// From one object of a kind to the next: pages, headings, pictures ... The user chooses the kind once.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/NavigationCommands.h"
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "ui/CommandIds.h"

namespace {

// GeneralOptions.NavObjType
enum TBrowseKind : int {
  // The order counts: a kind is chosen by the command cmFirstBrowseKind plus its value. A new kind
  // goes before BrowseKindCount and needs a command number in that run.
  bkSearch,
  bkPicture,
  bkHeading,
  bkSection,
  bkPage,
  bkField,
  bkHyperlink,
  bkBookmark,
  bkFootnote,
  bkEndnote,
  bkTable,
  BrowseKindCount
};

TList<TField*> CollectFieldsOfKind(TDoc& doc, int kind) {
  const TCompoundFragment text(doc.GetMainTextRange());
  switch (kind) {
    case bkField:
      return doc.CollectFields(text, fkField);
    case bkHyperlink:
      return doc.CollectFields(text, fkField, ftHyperlink);
    case bkBookmark:
      // The comma brings the field index up to date first and then returns the list.
      return doc.UpdateFieldIndex(), doc.Bookmarks;
    // Footnotes and endnotes are both found through their references in the main text and told
    // apart by the note. A reference without a note is left out.
    default: {
      TList<TField*> notes;
      for (TField* field : doc.CollectFields(text, fkNoteRef)) {
        if (field->Related && field->Related->Endnote == (kind == bkEndnote)) notes.Add(field);
      }
      return notes;
    }
  }
}

// Where the objects of a kind begin, in the order of the text.
std::vector<TDocPos> FindObjects(TDoc& doc, int kind) {
  // Browse searches this by halves, so every kind must deliver its places in rising order.
  std::vector<TDocPos> places;
  const int last = doc.GetStoryEnd(stMainText);
  switch (kind) {
    case bkPicture:
      for (int i = 0; i < doc.Shapes.Count(); i++) {
        const TShape* shape = doc.Shapes[i];
        if (!shape->Deleted && shape->AnchorPar) places.push_back({shape->AnchorPar->GetIndex(), shape->AnchorChar});
      }
      // The order of the shapes needn't be that of their anchors in the text, so they are sorted.
      // The loops over paragraphs below rise by themselves.
      std::sort(places.begin(), places.end());
      return places;
    case bkHeading:
      for (int par = 0; par <= last; par++) {
        if (doc.Pars[par]->Format[ppOutlineLevel] < BodyText && !doc.IsParHidden(par)) places.push_back({par, 0});
      }
      return places;
    case bkSection:
      // FirstPar is read right after and must be current.
      doc.UpdateSectionRanges();
      for (const auto& section : doc.Sections) places.push_back({section->FirstPar, 0});
      return places;
    case bkTable:
      for (int par = 0; par <= last; par++) {
        if (!doc.IsInTable(par)) continue;
        places.push_back({par, 0});
        // Jumps to the end of the table, and the loop then steps past it. A table in paragraphs 4
        // to 9 gives the place 4, and the search goes on at 10.
        par = doc.GetTable(par).Last;
      }
      return places;
    default:
      for (const TField* field : CollectFieldsOfKind(doc, kind)) places.push_back(doc.GetFieldRange(*field).Start);
      return places;
  }
}

void GoToPage(TDoc& doc, int page) {
  // The page may not be laid out yet. Paginate is given the chance to reach it, and the count is
  // read again; if the page is still missing, or is -1 before the first, the caret stays.
  if (page >= doc.PageCount()) doc.Paginate(doc.PageCount(), page);
  if (page < 0 || page >= doc.PageCount()) return;
  // Only lines of the main text count, so headers and notes are passed over. A page without such a
  // line leaves the caret alone.
  const TLine* line = doc.Pages[static_cast<size_t>(page)]->FirstLine(StorySet(stMainText));
  if (line) GoTo(doc, {line->Par->GetIndex(), line->FirstChar});
}

void Browse(TDoc& doc, int kind, bool forward) {
  if (kind == bkPage) {
    // Pages aren't collected like the other kinds; the caret's page is located anew and the
    // neighbour is taken.
    doc.LocatePos(doc.Caret);
    return GoToPage(doc, doc.Caret.Page + (forward ? 1 : -1));
  }
  const std::vector<TDocPos> places = FindObjects(doc, kind);
  if (forward) {
    // The first place strictly after the caret; the other branch takes the last one strictly
    // before it. With places 2, 5 and 9 and the caret at 5, forward goes to 9 and back to 2, never
    // to 5 again. Beyond the ends nothing happens.
    const auto next = std::upper_bound(places.begin(), places.end(), doc.Caret);
    if (next != places.end()) GoTo(doc, *next);
  } else {
    const auto next = std::lower_bound(places.begin(), places.end(), doc.Caret);
    if (next != places.begin()) GoTo(doc, *(next - 1));
  }
}

TDisabledReason CanBrowse(const TCommandCall& call) {
  // Searching has no places to collect, so the two browse commands are off for it.
  return GeneralOptions.NavObjType == bkSearch ? drNotAvailable : NeedsText(call);
}

TDisabledReason HasBookmarks(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  if (reason != Enabled) return reason;
  // Bookmarks can be out of date until the index is refreshed.
  call.Doc().UpdateFieldIndex();
  return call.Doc().Bookmarks.IsEmpty() ? drNoBookmark : Enabled;
}

}  // namespace

void GoTo(TDoc& doc, const TDocPos& pos) {
  doc.SetCaretAt(pos.Par, pos.Offset, INT32_MAX, cfClearSelection);
  doc.ScrollCaretIntoView(spMiddle);
}

TCompoundFragment RangesOfFields(TDoc& doc, const TList<TField*>& fields) {
  TCompoundFragment ranges;
  for (const TField* field : fields) ranges.Gather(doc.GetFieldRange(*field));
  ranges.Normalize();
  return ranges;
}

void SelectFieldList(TDoc& doc, const TList<TField*>& fields) {
  const TCompoundFragment ranges = RangesOfFields(doc, fields);
  // Without a real range the present selection is kept.
  if (ranges.IsCaretOnly()) return;
  doc.Selection = ranges;
  doc.SelectionChanged();
  // The caret moves only if it lies outside the new ranges, and the window scrolls only if nothing
  // of them would be seen.
  if (!ranges.ContainsPosClosed(doc.Caret)) doc.GoToSelectionStart();
  if (doc.IsSelectionOffScreen()) doc.ScrollSelectionIntoView();
  doc.Repaint();
}

void AddNavigationCommands() {
  // The run of kinds begins at + 1, which leaves out bkSearch. Its commands only store the choice;
  // 4225 and 4226 then go back and forward by it.
  static const TCommand commands[] = {
      {{4225, 4226},
       CanBrowse,
       [](const TCommandCall& call) { Browse(call.Doc(), GeneralOptions.NavObjType, call.Id == 4226); }},
      {Numbers(cmFirstBrowseKind + 1, cmFirstBrowseKind + BrowseKindCount - 1), Always,
       [](const TCommandCall& call) { GeneralOptions.NavObjType = static_cast<uint8_t>(call.Id - cmFirstBrowseKind); },
       [](const TCommandCall& call) {
         return GeneralOptions.NavObjType == call.Id - cmFirstBrowseKind ? csOn : csOff;
       }},
      {{4510, 4511}, HasBookmarks, [](const TCommandCall& call) { call.Doc().GoToNextBookmark(call.Id == 4511); }},
  };
  AddCommands(commands);
}
