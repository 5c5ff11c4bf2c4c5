// Headers and footers, which are edited in place on their page.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/layout/Box.h"
#include "document/model/StateFlags.h"
#include "foundation/settings/ViewOptions.h"
#include "ui/ViewCommandIds.h"

namespace {

TDisabledReason IsEditing(const TCommandCall& call) {
  return !call.Target ? drNoDocument : call.Doc().EditedField ? Enabled : drNoHeader;
}

bool IsHeader(const TPage& page, const TField* field) { return page.HeaderField == field; }

// Serves the closing command too, which is enabled just while a header or footer is edited, so
// that toggling then means leaving.
void Toggle(const TCommandCall& call) {
  if (ViewOptions.Flags & voHideWhiteSpace) ExecuteCommand(cmWhiteSpace);
  call.Doc().ToggleHeaderFooterEditing();
}

void ToggleBodyText(const TCommandCall& call) {
  call.Doc().HidesBodyText = !call.Doc().HidesBodyText;
  call.Doc().Repaint();
}

// Goes from the header of the page to its footer, and back.
void SwitchEnd(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TPage& page = *doc.Pages[static_cast<size_t>(doc.EditedPage)];
  TField* other = IsHeader(page, doc.EditedField) ? page.FooterField : page.HeaderField;
  // The flag has to stand while the other field is entered: a header asks for the caret at the top
  // of the view, a footer at the bottom.
  const TFlagScope placed(doc, {other == page.HeaderField ? sfScrollCaretTop : sfScrollCaretBottom});
  if (other) doc.EnterHeaderFooterEditing(other, doc.EditedPage);
}

// The nearest page, before or behind, that shows another one at the same end, or belongs to another section.
void GoToOther(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const int step = call.Id == cmPreviousHeader ? -1 : 1;
  const bool header = IsHeader(*doc.Pages[static_cast<size_t>(doc.EditedPage)], doc.EditedField);
  const TSection* section = doc.Pages[static_cast<size_t>(doc.EditedPage)]->HeaderSection;
  // Going back, the loop ends below page 0. Going forward, this test stays true, and the page
  // count ends it.
  for (int index = doc.EditedPage + step; index >= 0; index += step) {
    // Pages may not be laid out yet: pagination is pushed on as far as this page, and if there is
    // still none, the document has ended.
    if (index >= doc.PageCount()) doc.Paginate(doc.PageCount(), index);
    if (index >= doc.PageCount()) return;
    const TPage& page = *doc.Pages[static_cast<size_t>(index)];
    TField* field = header ? page.HeaderField : page.FooterField;
    // If pages 3 to 5 of a section show one header, going on from page 3 passes 4 and 5. The same
    // field in another section does count, since the section differs.
    if (field && (field != doc.EditedField || page.HeaderSection != section))
      return doc.EnterHeaderFooterEditing(field, index);
  }
}

}  // namespace

void AddHeaderCommands() {
  static const TCommand commands[] = {
      {{cmHeaderFooter},
       NeedsDocument,
       Toggle,
       [](const TCommandCall& call) { return call.Target && call.Doc().EditedField ? csOn : csOff; }},
      {{cmHideBodyText},
       IsEditing,
       ToggleBodyText,
       [](const TCommandCall& call) { return call.Target && call.Doc().HidesBodyText ? csOn : csOff; }},
      {{cmSwitchHeaderFooter}, IsEditing, SwitchEnd},
      {{cmPreviousHeader, cmNextHeader}, IsEditing, GoToOther},
      {{cmCloseHeaderFooter}, IsEditing, Toggle},
  };
  AddCommands(commands);
}
