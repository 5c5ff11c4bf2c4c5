/*
 * Shows a modal window with two tabbed pages of controls and reports what its buttons return. The
 * constructor creates and fills the controls first, then nests them in rows, columns and groups in
 * one expression at its end. A button's action returns an int, which the click handler writes to
 * the shared result line unless it is negative. Choose writes a file name there itself and returns
 * -1, so that the handler doesn't overwrite it.
 */
#include "tests/demo/DialogDemo.h"

#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "ui/framework/ColorDialog.h"
#include "ui/framework/DialogForms.h"
#include "ui/framework/FileDialogs.h"
#include "ui/framework/MessageBoxes.h"
#include "ui/framework/Panels.h"
#include "ui/framework/RangeBars.h"
#include "ui/framework/Tabs.h"

namespace {

class TDialogDemo : public TStdDlgForm {
 public:
  TDialogDemo() {
    SetCaption("Contrôles");
    auto* text = new TEdit(this);
    text->SetCaption("Une ligne de texte");
    auto* locked = new TEdit(this);
    locked->SetCaption("Désactivé");
    locked->SetEnabled(false);
    auto* editable = new TComboBox(this);
    auto* list = new TComboBox(this);
    // A csDropDownList offers its entries without free typing, unlike the combo box above, which
    // keeps the default style.
    list->SetStyle(csDropDownList);
    auto* box = new TListBox(this);
    box->SetMultiSelect(true);
    box->SelectAllKey = true;
    for (const char* month : {"Janvier", "Février", "Mars", "Avril", "Mai", "Juin", "Juillet", "Août", "Septembre"}) {
      editable->Items.Add(month);
      list->Items.Add(month);
      box->Items.Add(month);
    }
    // Indexes count from zero, so 3 shows Avril.
    list->SetItemIndex(3);
    auto* number = new TUpDownEdit(this);
    number->SetTailString(" cm");
    number->Max = 2000;
    number->SetValue(250);
    auto* memo = new TMemo(this);
    memo->SetScrollBars(ssVertical);
    memo->SetTextW(u"Plusieurs lignes.\r\nLa deuxième est assez longue pour passer à la suivante.");
    auto* left = new TRadioButton(this);
    left->SetCaption("&Portrait");
    left->SetChecked(true);
    auto* right = new TRadioButton(this);
    right->SetCaption("Pa&ysage");
    auto* check = new TCheckBox(this);
    check->SetCaption("&Recto verso");
    auto* mixed = new TCheckBox(this);
    mixed->SetCaption("Trois é&tats");
    mixed->AllowGrayed = true;
    mixed->SetState(cbGrayed);
    // The field has no initial value, so it must be set before a button can be clicked.
    result_ = Label("Résultat : aucun, pour le moment, de toutes ces boîtes de dialogue");

    Arrange(InPages(
        new TPageControl(this),
        {{"Champs",
          InColumn(
              {InRow({InGrid(2, {Label("&Texte :"), text, Label("Désactivé :"), locked, Label("&Mois :"), editable,
                                 Label("&Liste :"), list, Label("Lar&geur :"), number}),
                      box, memo}),
               InRow({InGroup("Orientation", InRow({left, right})), InGroup("Options", InRow({check, mixed}))}),
               InRow({AddButton("&Question...",
                                [] { return ShowOptionalMessage("Voulez-vous continuer ?", bkConfirmation, 3); }),
                      AddButton("&Avertir...",
                                [] { return ShowMessageBox("La première ligne.\r\rLes autres.", bkWarning, bbOk); }),
                      AddButton("&Erreur...",
                                [] { return ShowMessageBox("Disque plein.", bkError, bbAbort | bbRetry | bbIgnore); }),
                      AddButton("&Ouvrir...", [this] { return Choose(std::make_unique<TOpenDialog>()); }),
                      AddButton("Enregi&strer...", [this] { return Choose(std::make_unique<TSaveDialog>()); })}),
               result_})},
         {"&Barres",
          InColumn({new TTrackBar(this), new TBevel(this, bsTopLine), new TProgressBar(this), new TScrollBar95(this),
                    AddButton("&Couleur...", [] { return TColorDialog{RGB(30, 120, 200)}.Execute(); })})}}));
  }

 private:
  // The action is moved into the closure, so it lives as long as the button's OnClick. An answer
  // of 6 shows as "Résultat : 6"; 0 is shown as well, and a negative one leaves the line alone.
  TButton* AddButton(const char* caption, std::function<int()> action) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(100), ScaleDialogUnit(25));
    button->OnClick = [this, action = std::move(action)](TComponent*) {
      const int answer = action();
      if (answer >= 0) result_->SetCaption("Résultat : " + std::to_string(answer));
    };
    return button;
  }

  // Takes over the dialog, which is destroyed on return, so FileName is read before that.
  // Cancelling returns 0, which AddButton then shows as "Résultat : 0".
  int Choose(std::unique_ptr<TOpenDialog> dialog) {
    // Descriptions and patterns alternate between the bars, which makes three choices here.
    dialog->Filter = "Documents RTF (*.rtf)|*.rtf|Texte (*.txt)|*.txt|Tous les fichiers|*.*";
    dialog->MultiSelect = true;
    if (!dialog->Execute()) return 0;
    result_->SetCaption("Résultat : " + WideToUtf8(dialog->FileName));
    return -1;
  }

  TLabel* result_;
};

}  // namespace

void RunDialogDemo() { RunModalForm<TDialogDemo>(); }
