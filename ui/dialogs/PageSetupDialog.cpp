// The page setup dialog: paper, orientation and margins, of some sections or of the whole document.
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Units.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/FormatFields.h"
#include "ui/framework/MessageBoxes.h"

namespace {

// At 1440 twips to the inch these are 22 inches and an eighth of an inch.
constexpr int32_t MaxPage = 31680, LeastText = 180;  // twips

// Paper list, size fields and orientation buttons follow each other: a change in one rewrites the
// others through PaperChosen, SizeTyped or TurnPaper. A value may be Unset, and it then passes
// through the form without being forced to a number.
class TPageForm : public TStdDlgForm {
 public:
  TPageForm(TDoc& doc, const TPageSetup& setup);
  bool ValidateFields() override;
  TPageSetup GetSetup() const;
  TApplyScope GetScope() const { return TApplyScope(scope_->GetSelectedObject()); }

 private:
  TLengthEdit* AddLength(int32_t twips, int32_t max) { return new TLengthEdit(this, twips, 0, max); }
  void PaperChosen();
  void SizeTyped();
  void TurnPaper();
  void NameMargins();

  // GetSetup starts from this copy, so what the form does not show, or cannot decide, comes back
  // as it was given.
  const TPageSetup given_;
  TComboBox *paper_, *scope_;
  TLengthEdit *width_, *height_, *left_, *right_, *top_, *bottom_, *header_, *footer_;
  TRadioButton *portrait_, *landscape_;
  TPropertyBox *mirror_, *evenOdd_, *titlePage_;
  TLabel *leftLabel_, *rightLabel_;
  // Set while a handler writes to the other controls, whose own events would otherwise start the
  // handlers again in the middle of the change.
  bool changing_ = false;
};

TPageForm::TPageForm(TDoc& doc, const TPageSetup& setup) : given_(setup) {
  SetCaption("Mise en page");
  const bool known = setup.Width != Unset && setup.Height != Unset;
  paper_ = new TComboBox(this);
  paper_->SetStyle(csDropDownList);
  paper_->SetWidth(ScaleDialogUnit(230));
  for (int i = 0; i < static_cast<int>(PaperSizes.size()); ++i) paper_->Items.Add(GetPaperSizeName(i, false));
  // With an unknown width or height no paper is selected, and PaperChosen ignores a negative
  // index.
  if (known) paper_->SetItemIndex(FindPaperSize(setup.Width, setup.Height));
  width_ = AddLength(setup.Width, MaxPage);
  height_ = AddLength(setup.Height, MaxPage);
  portrait_ = new TRadioButton(this);
  portrait_->SetCaption("&Portrait");
  // When Landscape is Unset, neither button is checked, and GetSetup keeps the given value until
  // the user picks one.
  portrait_->SetChecked(setup.Landscape == 0);
  landscape_ = new TRadioButton(this);
  landscape_->SetCaption("Pa&ysage");
  landscape_->SetChecked(setup.Landscape != 0 && setup.Landscape != Unset);

  top_ = AddLength(setup.Top, MaxPage);
  bottom_ = AddLength(setup.Bottom, MaxPage);
  left_ = AddLength(setup.Left, MaxPage);
  right_ = AddLength(setup.Right, MaxPage);
  header_ = AddLength(setup.HeaderDistance, MaxPage);
  footer_ = AddLength(setup.FooterDistance, MaxPage);
  mirror_ = new TPropertyBox(this, "Pages en &vis-à-vis", setup.MirrorMargins);
  evenOdd_ = new TPropertyBox(this, "Paires et i&mpaires différentes", setup.EvenOddHeaders);
  titlePage_ = new TPropertyBox(this, "P&remière page différente", setup.TitlePage);
  leftLabel_ = Label(LeftMarginLabels[1]);  // the wider of both texts, for the arrangement
  rightLabel_ = Label(RightMarginLabels[1]);

  scope_ = new TComboBox(this);
  scope_->SetStyle(csDropDownList);
  scope_->SetWidth(ScaleDialogUnit(200));
  TApplyScope preferred;  // one that inserts no break
  // One bit for each scope allowed. GetApplyScopes returns those to offer and sets preferred,
  // which is selected below.
  const unsigned harmless = 1u << apWholeDocument | 1u << apThisSection | 1u << apSelectedSections;
  for (const TApplyScope scope : doc.GetApplyScopes(harmless, preferred)) {
    scope_->Items.AddObject(ApplyScopeNames[scope], scope);
  }
  scope_->SelectObject(preferred);

  Arrange(InColumn({InGroup("Papier", InColumn({InRow({Label("&Format :"), paper_}),
                                                InGrid(4, {Label("&Largeur :"), width_, Label("&Hauteur :"), height_}),
                                                InRow({portrait_, landscape_})})),
                    InGroup("Marges", InColumn({InGrid(4, {Label("Ha&ut :"), top_, Label("&Bas :"), bottom_, leftLabel_,
                                                           left_, rightLabel_, right_}),
                                                mirror_})),
                    InGroup("En-têtes et pieds de page",
                            InColumn({InGrid(4, {Label("En-&tête :"), header_, Label("Pied de p&age :"), footer_}),
                                      evenOdd_, titlePage_})),
                    InRow({Label("Appli&quer :"), scope_})}));
  // Comes after Arrange, which needs the wider captions to leave room; only now do the labels get
  // the text that suits the mirror box.
  NameMargins();

  // The handlers are attached once the controls have their first values, so filling the form does
  // not set them off.
  paper_->OnChange = [this](TComponent*) { PaperChosen(); };
  for (TLengthEdit* field : {width_, height_}) field->OnValChange = [this](TComponent*) { SizeTyped(); };
  for (TRadioButton* button : {portrait_, landscape_}) button->OnClick = [this](TComponent*) { TurnPaper(); };
  mirror_->OnClick = [this](TComponent*) { NameMargins(); };
  SetActiveControl(paper_);
}

// Facing pages have an inner and an outer margin.
void TPageForm::NameMargins() {
  // The checked state serves as the index: 0 for plain margins, 1 for facing pages.
  leftLabel_->SetCaption(LeftMarginLabels[mirror_->GetChecked()]);
  rightLabel_->SetCaption(RightMarginLabels[mirror_->GetChecked()]);
}

void TPageForm::PaperChosen() {
  const int index = paper_->GetItemIndex();
  // The custom entry has no size of its own, so the typed width and height stay.
  if (changing_ || index < 0 || index == CustomPaper) return;
  changing_ = true;
  const TPaperSize& paper = PaperSizes[static_cast<size_t>(index)];
  const bool landscape = landscape_->GetChecked();
  // The table holds upright sizes, so they are swapped for landscape: a paper of 12240 by 15840
  // gives a width of 15840 and a height of 12240.
  width_->SetTwips(landscape ? paper.Height : paper.Width);
  height_->SetTwips(landscape ? paper.Width : paper.Height);
  changing_ = false;
}

void TPageForm::SizeTyped() {
  // While a field is being retyped it may be undefined; the paper and the orientation then wait
  // for a usable number.
  if (changing_ || width_->IsUndefined() || height_->IsUndefined()) return;
  changing_ = true;
  const int32_t width = width_->GetTwips(), height = height_->GetTwips();
  paper_->SetItemIndex(FindPaperSize(width, height));
  // A square page says nothing about the orientation, so the buttons stay as they are.
  if (width != height) (width > height ? landscape_ : portrait_)->SetChecked(true);
  changing_ = false;
}

// The margins turn with the paper.
void TPageForm::TurnPaper() {
  if (changing_ || width_->IsUndefined() || height_->IsUndefined()) return;
  const int32_t width = width_->GetTwips(), height = height_->GetTwips();
  // Turns only when the sides contradict the chosen button: 12240 by 15840 with landscape checked
  // is swapped, with portrait it is left alone. This also makes a second click on the same button
  // harmless to the margins.
  if ((width > height) == landscape_->GetChecked() || width == height) return;
  changing_ = true;
  width_->SetTwips(height);
  height_->SetTwips(width);
  // All four are read before the first is written, as each field receives the value of another.
  const int32_t margins[] = {left_->GetTwips(), top_->GetTwips(), right_->GetTwips(), bottom_->GetTwips()};
  const bool toLandscape = landscape_->GetChecked();
  // A quarter turn clockwise for landscape: left 1000, top 2000, right 3000, bottom 4000 become
  // top 1000, right 2000, bottom 3000, left 4000. Portrait uses the opposite turn, which brings
  // back the first four values.
  top_->SetTwips(margins[toLandscape ? 0 : 2]);
  right_->SetTwips(margins[toLandscape ? 1 : 3]);
  bottom_->SetTwips(margins[toLandscape ? 2 : 0]);
  left_->SetTwips(margins[toLandscape ? 3 : 1]);
  changing_ = false;
}

bool TPageForm::ValidateFields() {
  if (!TStdDlgForm::ValidateFields()) return false;
  const TPageSetup setup = GetSetup();
  const auto fits = [](int32_t size, int32_t start, int32_t end) {
    // An Unset measure cannot be judged and passes. With a width of 12240 and margins of 6000 and
    // 6100, 140 twips remain, less than LeastText, and the setup is refused.
    return size == Unset || start == Unset || end == Unset || size - start - end >= LeastText;
  };
  // Remembers which direction failed, so the focus goes to a margin that matters: left_ when the
  // width is too small, top_ when only the height is.
  const bool wide = fits(setup.Width, setup.Left, setup.Right);
  if (wide && fits(setup.Height, setup.Top, setup.Bottom)) return true;
  (wide ? top_ : left_)->SetFocus();
  ShowWarning("Les marges ne laissent pas de place au texte sur une page de cette taille.");
  return false;
}

TPageSetup TPageForm::GetSetup() const {
  TPageSetup setup = given_;
  setup.Width = width_->GetTwips();
  setup.Height = height_->GetTwips();
  // With neither button checked, Landscape keeps the value copied from given_, which may be Unset.
  if (portrait_->GetChecked() || landscape_->GetChecked()) setup.Landscape = landscape_->GetChecked();
  setup.Top = top_->GetTwips();
  setup.Bottom = bottom_->GetTwips();
  setup.Left = left_->GetTwips();
  setup.Right = right_->GetTwips();
  setup.HeaderDistance = header_->GetTwips();
  setup.FooterDistance = footer_->GetTwips();
  setup.MirrorMargins = mirror_->GetProperty();
  setup.EvenOddHeaders = evenOdd_->GetProperty();
  setup.TitlePage = titlePage_->GetProperty();
  return setup;
}

}  // namespace

// setup and scope are written only after OK; on Cancel the caller's values stay untouched.
bool EditPageSetup(TDoc& doc, TPageSetup& setup, TApplyScope& scope) {
  TPageForm form(doc, setup);
  if (form.ShowModal() != mrOk) return false;
  setup = form.GetSetup();
  scope = form.GetScope();
  return true;
}
