// Text that was typed under the wrong keyboard layout: from which one to which.
#include "commands/CommandTable.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/managers/KeyboardLayouts.h"
#include "foundation/managers/Languages.h"
#include "platform/InputLanguage.h"
#include "proofing/LayoutConversion.h"
#include "ui/EditCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"

namespace {

// The arguments are indices into the manager's Layouts, and the lists are filled in the same
// order. They preselect the rows on the way in and change only when the dialog is confirmed.
bool ExecuteKeyLayoutConversionDialog(int& source, int& target) {
  TQuestionForm form("Conversion d'une configuration clavier à l'autre");
  form.HelpContext = htLanguage;
  const auto makeList = [&](int chosen) {
    auto* list = new TListBox(&form);
    list->SetSize(ScaleDialogUnit(220), ScaleDialogUnit(110));
    for (const HKL layout : GetLayoutManager().Layouts) {
      // The low word of a layout handle is its language. The layout's name is added because one
      // language can have several layouts.
      list->Items.Add(GetLanguageName(static_cast<int32_t>(layout & 0xFFFF)) + " - " + GetKeyboardLayoutName(layout));
    }
    list->SetItemIndex(chosen);
    return list;
  };
  TListBox *from = makeList(source), *to = makeList(target);
  form.Arrange(InRow({InColumn({form.Label("Le texte a été &tapé avec :"), from}),
                      InColumn({form.Label("Le &convertir vers :"), to})}));
  // Converting a layout to itself makes no sense, so OK is disabled while both lists have the same
  // row. The rows preselected at the start already differ, as Convert proposes a neighbour.
  from->OnClick = to->OnClick = [&](TComponent*) {
    form.DlgButtons->Row[dbOk]->SetEnabled(from->GetItemIndex() != to->GetItemIndex());
  };
  if (form.ShowModal() != mrOk) return false;
  source = from->GetItemIndex();
  target = to->GetItemIndex();
  return true;
}

void Convert(const TCommandCall& call) {
  TLayoutManager& manager = GetLayoutManager();
  // Layouts can be added or removed in the system while the program runs. The refresh comes before
  // the count and the indices, which would otherwise refer to an old list.
  manager.Refresh();
  const int count = static_cast<int>(manager.Layouts.size());
  if (count < 2) {
    Host().ShowMessageBox("Cette action (\"" + std::string(UndoName(ukConvertLayout)) +
                              "\") n'est possible que si au moins deux configurations clavier sont installées.",
                          bkInformation, bbOk);
    return;
  }
  const bool asks = call.Id == cmConvertLayout;
  // The command with the dialog proposes the layout for the language of the text at the caret; the
  // direct one starts from the layout now in use.
  int source = asks ? manager.IndexOfLanguage(call.Doc().GetCaretCharFormat()[cpLanguage]) : manager.CurrentIndex;
  // The layout before the source, going round at the start: of three layouts, source 0 gives 2 and
  // source 2 gives 1.
  int target = (source + count - 1) % count;
  if (asks && !ExecuteKeyLayoutConversionDialog(source, target)) return;
  ConvertKeyboardLayout(call.Doc(), manager.Layouts[static_cast<size_t>(source)],
                        manager.Layouts[static_cast<size_t>(target)]);
}

}  // namespace

void AddLayoutCommands() {
  static const TCommand commands[] = {{{cmConvertToNextLayout, cmConvertLayout}, NeedsText, Convert}};
  AddCommands(commands);
}
