// A document takes the styles and the page setup of a template.
#include <numeric>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ForeignStyles.h"
#include "foundation/settings/LastChoices.h"
#include "ui/ObjectCommandIds.h"

namespace {

TDisabledReason NotInHeader(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().EditedField ? drEditingHeader : Enabled;
}

// Brings all styles of the template into the document. ModifyStyles gets the change only when the
// import has succeeded, and each imported index is marked in it first.
void TakeStyles(TDoc& doc, const TDoc& source) {
  TStyleChange change(doc.Styles);
  const TStyleList styles = WithOwnLists(doc, source.Styles);
  TImportStylesInfo info(styles);
  info.Requested.resize(static_cast<size_t>(source.Styles.Count()));
  // Requests every style by its index: a template with five styles asks for 0 to 4.
  std::iota(info.Requested.begin(), info.Requested.end(), 0);
  info.ReplaceExisting = true;
  if (!change.Styles.ImportStyles(info)) return;
  for (const int index : info.Imported) change.Changed(index);
  doc.ModifyStyles(std::move(change));
}

// What the dialog names. Which pages have headers of their own, and lines numbers, is for the document to say.
TPageSetup PaperOf(const TPageSetup& setup) {
  TPageSetup paper;
  ClearPageSetup(paper);
  // A braced list in a loop has one type for all its elements, so a member of another type can't
  // simply be added here; it needs an assignment of its own.
  for (const auto member : {&TPageSetup::Width, &TPageSetup::Height, &TPageSetup::Landscape, &TPageSetup::Left,
                            &TPageSetup::Right, &TPageSetup::Top, &TPageSetup::Bottom, &TPageSetup::HeaderDistance,
                            &TPageSetup::FooterDistance, &TPageSetup::MirrorMargins}) {
    paper.*member = setup.*member;
  }
  return paper;
}

void ApplyTemplate(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  bool styles = true, pageSetup = true;
  TDoc source;
  // Both flags have to be set before LoadFile, as they tell how this document, which no window
  // shows, is to be loaded.
  source.StateFlags.set(sfQuietLoad);
  source.StateFlags.set(sfOffscreen);
  // Giving up the dialog or failing to load the file returns before Run, so neither leaves an undo
  // step behind.
  if (!CommandHost.AskApplyTemplate(LastChoices.ImportStylesFile, styles, pageSetup)) return;
  if (!source.LoadFile(LastChoices.ImportStylesFile)) return;
  // Styles and page setup go back with one undo, which is named after the styles whenever they are
  // taken.
  doc.Do.Run(styles ? daModifyStyles : daPageSetup, [&] {
    if (styles) TakeStyles(doc, source);
    // Only the template's first section counts, and its paper goes to all sections of the main
    // text.
    if (pageSetup)
      doc.SetPageParams(PaperOf(source.GetPageSetupSection(0)->PageSetup),
                        GetRangeSections(doc, doc.GetMainTextRange()));
  });
}

}  // namespace

void AddTemplateCommands() {
  static const TCommand commands[] = {
      {{cmApplyTemplate}, With<&TCommandHost::AskApplyTemplate, NotInHeader>, ApplyTemplate}};
  AddCommands(commands);
}
