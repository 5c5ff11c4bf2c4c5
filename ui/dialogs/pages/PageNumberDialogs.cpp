// Page numbers: where they stand, and how a section counts and writes them.
#include "editing/formatting/FormatRequests.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"

namespace {

class TPageNumberForm : public TStdDlgForm {
 public:
  explicit TPageNumberForm(const TPageNumberPlace& place) {
    HelpContext = htHeaders;
    SetCaption("Numéros de page");
    // InFooter serves as the index of the entry, 0 for the header and 1 for the footer, and
    // GetPlace reads it back by comparing with 1.
    position_ = new TChoiceBox(this, {"Haut de page (en-tête)", "Bas de page (pied de page)"}, place.InFooter);
    // The entries must stand in the order of TPageNumberAlignment, since GetPlace casts the index
    // back to it.
    alignment_ = new TChoiceBox(this, {"À gauche", "Centré", "À droite", "Intérieur", "Extérieur"}, place.Alignment);
    firstPage_ = new TPropertyBox(this, "&Numéro sur la première page", place.OnFirstPage);
    page_ = new TPageSample(this);
    page_->SetSize(ScaleDialogUnit(170), ScaleDialogUnit(135));
    for (TChoiceBox* box : {position_, alignment_}) {
      box->SetWidth(ScaleDialogUnit(200));
      box->OnChange = [this](TComponent*) { Update(); };
    }
    Arrange(
        InRow({InColumn({Label("&Position :"), position_, Label("&Alignement :"), alignment_, firstPage_}), page_}));
    SetActiveControl(position_);
    Update();
  }
  TPageNumberPlace GetPlace() const {
    return {position_->GetProperty() == 1, TPageNumberAlignment(alignment_->GetProperty()), firstPage_->GetChecked()};
  }

 private:
  // Rebuilds the miniature from the controls. The sample keeps a pointer to number_, which is why
  // that is a member.
  void Update() {
    number_ = {!GetPlace().InFooter, static_cast<uint8_t>(GetPlace().Alignment)};
    page_->Miniature.PageNumber = &number_;
    // Inside and outside differ from left and right on facing pages alone, so the sample is
    // mirrored for them. The comparison relies on these two being the last alignments.
    page_->Miniature.PageSetup.MirrorMargins = GetPlace().Alignment >= pgInside;
    page_->Invalidate();
  }
  TChoiceBox *position_, *alignment_;
  TPropertyBox* firstPage_;
  TPageSample* page_;
  TMiniaturePageNumber number_;
};

class TPageNumFormatForm : public TStdDlgForm {
 public:
  explicit TPageNumFormatForm(const TPageNumbering& numbering) {
    HelpContext = htHeaders;
    SetCaption("Format de la numérotation");
    format_ = new TChoiceBox(this, {"1, 2, 3...", "a, b, c...", "A, B, C...", "i, ii, iii...", "I, II, III..."},
                             numbering.Format);
    goesOn_ = new TRadioButton(this);
    goesOn_->SetCaption("À la &suite de la section précédente");
    restarts_ = new TRadioButton(this);
    restarts_->SetCaption("À &partir de :");
    // A negative start means that the count goes on from the section before; with a mixed one
    // neither button is checked.
    if (numbering.Start != Unset) (numbering.Start < 0 ? goesOn_ : restarts_)->SetChecked(true);
    start_ = new TUpDownEdit(this);
    start_->SetSepDigits(0);
    start_->Increment = 1;
    // The limit is raised for a document whose start is already beyond 32767, so that its value
    // fits the field.
    start_->Max = std::max<int32_t>(INT16_MAX, numbering.Start);
    start_->SetValue(numbering.Start < 0 ? 1 : numbering.Start);
    Arrange(InColumn({InRow({Label("&Format des numéros :"), TLayout(format_).Widening()}),
                      InGroup("Numérotation des pages", InColumn({goesOn_, InRow({restarts_, start_})}))}));
    // Typing a number implies restarting. The handler is set after SetValue above, or filling the
    // field could check this button for a section that goes on.
    start_->OnValChange = [this](TComponent*) { restarts_->SetChecked(true); };
    SetActiveControl(format_);
  }
  TPageNumbering GetNumbering() const {
    // The reverse of the constructor: the number when restarting, -1 when going on, and Unset when
    // neither button is checked, so a mixed start stays mixed.
    return {format_->GetProperty(), restarts_->GetChecked() ? start_->GetValue() : goesOn_->GetChecked() ? -1 : Unset};
  }

 private:
  TChoiceBox* format_;
  TRadioButton *goesOn_, *restarts_;
  TUpDownEdit* start_;
};

}  // namespace

bool ExecutePageNumberDialog(TPageNumberPlace& place) {
  TPageNumberForm form(place);
  if (form.ShowModal() != mrOk) return false;
  place = form.GetPlace();
  return true;
}

bool ExecutePageNumFormatDialog(TPageNumbering& numbering) {
  TPageNumFormatForm form(numbering);
  if (form.ShowModal() != mrOk) return false;
  numbering = form.GetNumbering();
  return true;
}
