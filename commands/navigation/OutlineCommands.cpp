// Headings are collapsed and expanded: those of the selection, or all.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/Folds.h"
#include "document/model/StateFlags.h"
#include "document/view/FoldedSelection.h"
#include "ui/EditCommandIds.h"

namespace {

bool Collapses(int id) { return id == cmCollapse || id == cmCollapseAll; }

// The headings that the command would change, in the order of the text.
std::vector<int> FindHeadings(TDoc& doc, int id) {
  std::vector<int> headings;
  const auto consider = [&](int par) {
    // A heading already in the wanted state is left out. An empty list therefore means that there
    // is nothing to do, which is what HasHeadings goes by.
    if (doc.CanCollapseHeading(par) && (doc.Pars[par]->Format[ppCollapsed] > 0) != Collapses(id))
      headings.push_back(par);
  };
  if (id == cmCollapse || id == cmExpand) {
    for (const int par : doc.GetSelectionContext().Headings) consider(par);
  } else {
    // The commands for all headings look at the main text only, whatever is selected.
    for (int par = 0, last = doc.GetStoryEnd(stMainText); par < last; par++) consider(par);
  }
  return headings;
}

TDisabledReason HasHeadings(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (!FindHeadings(call.Doc(), call.Id).empty()) return Enabled;
  return Collapses(call.Id) ? "il n'y a aucun titre à réduire" : "il n'y a aucun titre à développer";
}

// What was selected in one go, with all that hides in it.
TCompoundFragment SelectionAcrossHeadings(TDoc& doc) {
  TCompoundFragment ranges;
  for (int i = 0; i < doc.Selection.Count(); i++) ranges.Gather(GetSelectionAcrossHeadings(doc, i));
  return ranges;
}

void ToggleHeadings(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Taken once, before SetCollapsed changes the state that FindHeadings filters by. HasHeadings
  // has made sure that it isn't empty, and headings[0] below relies on that.
  const std::vector<int> headings = FindHeadings(doc, call.Id);
  // Noted before the change, since afterwards the caret may be in another place or hidden.
  const bool seen = doc.IsCaretVisible();
  // A selection that was split around collapsed text is joined again while that text is still
  // collapsed; once it is expanded, nothing would tell which text was hidden.
  if (!Collapses(call.Id) && doc.Selection.Count() > 1) doc.Selection = SelectionAcrossHeadings(doc);
  for (const int par : headings) SetCollapsed(*doc.Pars[par], Collapses(call.Id));
  // Both are derived from the collapsed state and must be marked before IsParHidden is asked
  // below.
  doc.StateFlags.set(sfCollapsedRangesStale).set(sfDocMapStale);
  // The headings are in the order of the text, so nothing above the first one has changed.
  doc.InvalidateFromPar(headings[0]);
  const bool hidden = doc.IsParHidden(doc.Caret.Par);
  const bool showsSelection = doc.HasSelection() && std::ranges::any_of(doc.Selection, [&](const TFragment& range) {
                                return !doc.IsParHidden(range.Start.Par);
                              });
  // The caret is sent to the visible paragraph before the first heading only if its own is hidden
  // and no selected range begins in visible text; otherwise -1 is passed.
  doc.OutlineChanged(hidden && !showsSelection ? doc.GetVisibleParBefore(headings[0]) : -1);
  // A view that the user had scrolled away from the caret stays put, unless the caret was hidden
  // by the change.
  if (hidden || seen) doc.ScrollCaretIntoView();
}

}  // namespace

void AddOutlineCommands() {
  static const TCommand commands[] = {
      {{cmCollapse, cmExpand, cmCollapseAll, cmExpandAll}, HasHeadings, ToggleHeadings}};
  AddCommands(commands);
}
