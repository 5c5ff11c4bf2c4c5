// The options of the document bar, and the commands for the documents that are selected on it. Those that also exist
// for one document or for all are with these.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "document/view/StatisticsReport.h"
#include "editing/Actions.h"
#include "formats/paste/Appending.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "shell/ShellCommands.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/FileCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// --- The bar

TDisabledReason CanShowBar(const TCommandCall& call) {
  // The first reason that applies is the one reported. Full screen counts only for a bar at an
  // edge, just as in IsWanted.
  if (!call.Target) return drNoDocument;
  if (ViewOptions.Flags & voHideDocBarForOne && DocDispatcher().Docs.Count() < 2) return drOneDocument;
  return HiddenByFullScreen(feDocBar) && ViewOptions.DocBarPlace != dpToolbars ? drFullScreen : Enabled;
}

// Adds to CanShowBar that the bar must be switched on and that the option has an effect at its
// present place. Centring, for example, needs a single row, since ArrangeDocRows ignores it for
// more, and it does nothing for level buttons at a side.
TDisabledReason CanSetUpBar(const TCommandCall& call) {
  if (const TDisabledReason reason = CanShowBar(call); reason != Enabled) return reason;
  const bool level = ViewOptions.DocBarPlace == dpTop || ViewOptions.DocBarPlace == dpBottom;
  const bool side = ViewOptions.DocBarPlace >= dpLeft, turned = side && !(ViewOptions.Flags & voLevelDocButtons);
  const bool applies = call.Id == cmVerticalDocButtons ? side
                       : call.Id == cmCenterDocButtons ? ViewOptions.DocBarRows == 1 && (level || turned)
                       : call.Id == cmWideDocBar       ? level
                                                       : true;
  return ViewOptions.DocBarShown && applies ? Enabled : "la barre des documents est masquée ou disposée autrement";
}

// The flags stand in the order of the command ids from cmDocBarExtensions to cmWideDocBar. An id
// outside that range would index past the array, so a new option needs its id and its flag at the
// same position.
TViewFlag FlagOf(int id) {
  constexpr TViewFlag flags[] = {voFileExtensions, voSortDocBar, voLevelDocButtons, voCenterDocButtons, voWideDocBar};
  return flags[id - cmDocBarExtensions];
}

// The kind of option follows from the id: cmDocBar is tested first, ids below cmDocBarExtensions
// are places, and the others flip a flag. The distance from cmDocBarInToolbars is the TDocBarPlace
// itself, so 3 gives dpLeft.
void SetUpBar(const TCommandCall& call) {
  if (call.Id == cmDocBar) {
    ViewOptions.DocBarShown = !ViewOptions.DocBarShown;
  } else if (call.Id < cmDocBarExtensions) {
    ViewOptions.DocBarPlace = static_cast<uint8_t>(call.Id - cmDocBarInToolbars);
  } else {
    ViewOptions.Flags ^= FlagOf(call.Id);
  }
  MainForm().UpdateUI();
}

// voLevelDocButtons means the opposite of the vertical command, so for that command the comparison
// turns the state round: with the flag set it is shown as off.
TCheckState IsBarSo(const TCommandCall& call) {
  const bool on = call.Id == cmDocBar ? ViewOptions.DocBarShown
                  : call.Id < cmDocBarExtensions
                      ? ViewOptions.DocBarPlace == call.Id - cmDocBarInToolbars
                      : bool(ViewOptions.Flags & FlagOf(call.Id)) != (call.Id == cmVerticalDocButtons);
  return on ? csOn : csOff;
}

// --- The selected documents

TDisabledReason HasSeveralDocuments(const TCommandCall&) {
  return DocDispatcher().Docs.Count() > 1 ? Enabled : drOneDocument;
}

void CloseSelected(const TCommandCall&) {
  const TList<TDoc*>& selected = DocDispatcher().Selected;
  CloseDocuments({selected.begin(), selected.end()});
}

// Links from one of them to a place in another stay within the whole.
void MakeLinksInternal(TDoc& whole, const TList<TDoc*>& parts) {
  // A link qualifies if it has both a file and an anchor and the file is one of the combined
  // documents. Dropping the file and keeping the anchor makes it point within the whole. A
  // relative file is looked up from the folder of the first part.
  for (TField* field : whole.CollectFields(GetTextAndNotesRange(whole), fkField)) {
    if (!field->IsField(ftHyperlink)) continue;
    THyperlink link = ParseHyperlinkField(field->Code);
    if (link.Target.starts_with(u"file://")) link.Target.erase(0, std::u16string_view(u"file://").size());
    if (link.Anchor.empty() || link.Target.empty()) continue;
    const std::u16string folder(link.Target.starts_with(u'/') ? u"" : ExtractFilePath(parts[0]->FileName));
    if (!parts.Contains(DocDispatcher().Find(folder + link.Target))) continue;
    link.Target.clear();
    whole.Do.EditField(*field, BuildHyperlinkField(link));
  }
}

void CombineDocuments(const TCommandCall&) {
  // A copy, so the parts and their order stay fixed whatever NewDocument does to the selection.
  const TList<TDoc*> parts = DocDispatcher().Selected;
  TDoc* whole = DocDispatcher().NewDocument();
  if (!whole) return;
  for (TDoc* part : parts) AppendDocument(*whole, *part);
  // Has to wait until every part is appended, so that the fields of all of them are found.
  MakeLinksInternal(*whole, parts);
  // The steps of combining are not to be undone one by one. With no step marked as saved, the new
  // document counts as modified.
  whole->ClearUndo();
  whole->SavedStep = TDoc::NoStep;
  whole->SetModified(true);
}

void ShowStatistics(const TCommandCall&) {
  const TList<TDoc*>& selected = DocDispatcher().Selected;
  // The report takes views, and a vector of documents does not convert to a vector of views, so
  // the pointers are copied into a new one.
  const TStatisticsReport report = DescribeStatistics(std::vector<TDocView*>(selected.begin(), selected.end()));
  PlayEventSound(esStatistics);
  NextBox.Caption = report.Caption;
  ShowInfo(report.Text);
}

}  // namespace

// Only an empty selection disables these commands; a single selected document is enough.
TDisabledReason NeedsSelectedDocuments(const TCommandCall&) {
  return DocDispatcher().Selected.IsEmpty()
             ? "plusieurs documents doivent être sélectionnés dans la barre des documents"
             : Enabled;
}

void AddDocBarCommands() {
  // The ranges rest on ids without gaps: the places run from cmDocBarInToolbars up by dpRight, in
  // step with TDocBarPlace, and the flags as in FlagOf.
  static const TCommand commands[] = {
      {{cmDocBar}, CanShowBar, SetUpBar, IsBarSo},
      {Numbers(cmDocBarInToolbars, cmDocBarInToolbars + int{dpRight}), CanSetUpBar, SetUpBar, IsBarSo},
      {Numbers(cmDocBarExtensions, cmWideDocBar), CanSetUpBar, SetUpBar, IsBarSo},
      {{cmSelectAllDocuments},
       HasSeveralDocuments,
       [](const TCommandCall&) { DocDispatcher().Select(DocDispatcher().Docs); }},
      {{cmDeselectDocuments}, NeedsSelectedDocuments, [](const TCommandCall&) { DocDispatcher().Select({}); }},
      {{cmCombineSelected}, NeedsSelectedDocuments, CombineDocuments},
      {{cmSelectedStatistics}, NeedsSelectedDocuments, ShowStatistics},
      {{cmCloseSelected}, NeedsSelectedDocuments, CloseSelected},
  };
  AddCommands(commands);
}
