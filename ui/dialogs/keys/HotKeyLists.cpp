// The list of the keys that are taken, and the list of those that are free.
#include "commands/keys/KeyOwners.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/keys/HotKeyDialogs.h"
#include "ui/framework/controls/ListBox.h"

namespace {

// Each row is the key's text, a tab and the name of what holds it. DrawLine splits a row at that
// same tab, so the separator has to match in both places. The copy button takes the list's text as
// it stands, tabs included.
class TAssignedHotKeysForm : public TQuestionForm {
 public:
  TAssignedHotKeysForm() : TQuestionForm("Raccourcis clavier attribués") {
    HelpContext = htHotKeys;
    SetBorderStyle(bsSizeable);
    DlgButtons->Buttons = 1 << dbOk;
    DlgButtons->OkCaption = "Fermer";
    list_->SetStyle(lbOwnerDrawFixed);
    list_->SetSize(ScaleDialogUnit(560), ScaleDialogUnit(340));
    for (const TAssignedKey& line : GetAssignedHotKeys())
      list_->Items.PutObject(list_->Items.Add(line.Key + '\t' + line.Name), line.Own);
    list_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawLine(index, rect); };
    TButton* copy = AddButton("&Copier dans le Presse-papiers", [this] { Host().CopyText(list_->Items.GetTextW()); });
    Arrange(InColumn({InRow({keys_, names_}), TLayout(list_).Growing(), InRow({copy})}));
    DlgButtons->Row[dbOk]->Cancel = true;
  }

 private:
  void DrawLine(int index, const RECT& rect) {
    TCanvas& canvas = list_->Canvas;
    canvas.FillRect(rect);
    // The object stored with a row is its Own flag, and such rows are set in bold.
    if (list_->Items.GetObject(index)) canvas.Font.SetStyle(fsBold);
    const std::u16string line = list_->Items.GetW(index);
    const size_t tab = line.find(u'\t');
    // The second column starts as far from the first as the two header labels stand apart, so the
    // rows stay under their headings.
    const int left = rect.left + LookPixels(6), second = rect.left + names_->GetLeft() - keys_->GetLeft();
    canvas.TextOutW(left, canvas.TextTopInRect(rect), canvas.EllipsizeTextW(line.substr(0, tab), second - left));
    canvas.TextOutW(second, canvas.TextTopInRect(rect),
                    canvas.EllipsizeTextW(line.substr(tab + 1), rect.right - second));
  }

  TLabel* const keys_ = AddText("Raccourcis clavier :", 170);
  TLabel* const names_ = Label("Commandes :");
  TListBox* const list_ = new TListBox(this);
};

}  // namespace

void ShowAssignedHotKeys() { RunModalForm<TAssignedHotKeysForm>(); }

// The key is written only when true is returned; after a cancel the caller's variable is
// untouched, and it may be uninitialised.
bool ExecuteChooseHotKeyDialog(TKeyWord& key, bool withChords) {
  TQuestionForm form("Choisissez un raccourci");
  form.HelpContext = htHotKeys;
  // Row n of the list stands for keys[n], so the list must keep this order.
  const std::vector<TKeyWord> keys = GetFreeHotKeys(withChords);
  auto* list = new TListBox(&form);
  list->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(300));
  for (const TKeyWord offered : keys) list->Items.Add(HotKeyToText(offered));
  list->SetItemIndex(0);
  list->OnDblClick = [&](TComponent*) { form.ModalResult = mrOk; };
  form.Arrange(InColumn({form.Label("&Raccourcis disponibles :"), list}));
  // The index is negative when nothing is selected, and that counts as a cancel.
  if (form.ShowModal() != mrOk || list->GetItemIndex() < 0) return false;
  key = keys[static_cast<size_t>(list->GetItemIndex())];
  return true;
}
