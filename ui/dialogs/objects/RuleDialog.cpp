// The look of a horizontal rule.
#include "document/model/Shapes.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/objects/ObjectDialogs.h"

namespace {

constexpr int32_t PerMille = 10;                                    // a rule's share of the width is counted so
constexpr int32_t Thinnest = 5, Thickest = 1440, UsualHeight = 30;  // twips

class THorizRuleForm : public TQuestionForm {
 public:
  THorizRuleForm(const TShapeProps& props, int32_t textWidth);
  TShapeProps GetProps() const;
  TCheckBox* WithoutDialog;

 private:
  class TSample;
  void Update();

  const TShapeProps given_;
  const int32_t textWidth_;
  TRadioButton *relative_, *fixed_;
  TUpDownEdit* percent_;
  TLengthEdit *width_, *height_;
  TChoiceBox* alignment_;
  TColorBox* color_;
  TSample* sample_;
};

class THorizRuleForm::TSample : public TCustomControl {
 public:
  explicit TSample(THorizRuleForm& form) : TCustomControl(&form), form_(form) {
    SetSize(ScaleDialogUnit(360), ScaleDialogUnit(44));
  }

 protected:
  void Paint() override {
    RECT room = GetClientRect();
    FillRoundRect(Canvas.GetHandle(), room, Look().Radius, ColorManager->ActivePalette()[crPaper], Look().Border);
    InflateRect(&room, -LookPixels(12), -LookPixels(4));
    // Asks the form for the properties its fields stand for at this moment, so the sample shows
    // choices before they are confirmed.
    const TShapeProps props = form_.GetProps();
    const int all = room.right - room.left;
    // A fixed width is drawn in proportion to the text: 4500 twips of a text 9000 wide fill half
    // the room.
    const int share = form_.relative_->GetChecked() ? MulDiv(all, form_.percent_->GetValue(), 100)
                                                    : MulDiv(all, props.GetProp(spRuleWidth), form_.textWidth_);
    const int width = std::clamp(share, 1, all),
              height = std::clamp<int>(TwipsToPixels(props.GetProp(spRuleHeight)), 1, room.bottom - room.top);
    // Alignment 0, 1 or 2 takes none, half or all of the free space. With a room of 400 pixels and
    // a rule of 200, it starts 0, 100 or 200 pixels in.
    const int left = room.left + (all - width) * std::clamp(props.GetProp(spRuleAlign), 0, 2) / 2,
              top = (room.top + room.bottom - height) / 2;
    Canvas.FillRectWithColor(ColorManager->AdaptColor(props.GetProp(spFillColor)),
                             {left, top, left + width, top + height});
  }

 private:
  THorizRuleForm& form_;
};

// The text width counts as at least 100 twips. The sample divides by it, and a hundredth of it is
// the least fixed width, which so is at least 1.
THorizRuleForm::THorizRuleForm(const TShapeProps& props, int32_t textWidth)
    : TQuestionForm("Ligne horizontale"), given_(props), textWidth_(std::max(textWidth, 100)) {
  HelpContext = htHorizontalRule;
  const int32_t share = props.GetProp(spRulePercent), width = props.GetProp(spRuleWidth),
                height = props.GetProp(spRuleHeight);
  // A share of at least one percent wins over a width. A rule with neither is taken as relative
  // and shown as 100 percent.
  const bool fixed = share < PerMille && width > 0;
  relative_ = AddChoice("&Part de la largeur du texte :", !fixed);
  fixed_ = AddChoice("&Fixe :", fixed);
  percent_ = AddNumber(share < PerMille ? 100 : share / PerMille, 1, 100, " %");
  // For a relative rule this field starts with the same width in twips: 50 percent of 9000 gives
  // 4500, ready for a change to fixed.
  width_ = new TLengthEdit(this, fixed ? width : MulDiv(textWidth_, percent_->GetValue(), 100), textWidth_ / 100,
                           textWidth_);
  height_ = new TLengthEdit(this, height > 0 ? height : UsualHeight, Thinnest, Thickest, TLengthEdit::Points);
  alignment_ = new TChoiceBox(this, {"À gauche", "Centré", "À droite"}, props.GetProp(spRuleAlign));
  color_ = new TColorBox(this, props.GetProp(spFillColor), "Automatique");
  sample_ = new TSample(*this);
  WithoutDialog = AddCheck("&Insérer les lignes avec les valeurs par défaut, sans cette boîte de dialogue",
                           GeneralOptions.Flags & gfRulesWithoutDialog);
  // Takes effect at once, whether or not the dialog is confirmed afterwards, but only when the
  // fields are valid.
  TButton* makeDefault = AddButton("Définir par &défaut", [this] {
    if (ValidateFields()) LastChoices.HRProps = GetProps().WriteRtfProps();
  });
  Arrange(InColumn({InGroup("Largeur", InGrid(2, {relative_, percent_, fixed_, width_})),
                    InGroup("Aspect", InGrid(2, {Label("Épai&sseur :"), height_, Label("&Couleur :"), color_,
                                                 Label("&Alignement :"), alignment_})),
                    TLayout(sample_).Widening(), InRow({makeDefault}), WithoutDialog}));
  // Connected after the fields are built and filled, as Update uses several of them.
  relative_->OnClick = fixed_->OnClick = percent_->OnValChange = width_->OnValChange = height_->OnValChange =
      alignment_->OnChange = color_->OnChange = [this](TComponent*) { Update(); };
  Update();
}

void THorizRuleForm::Update() {
  percent_->SetEnabled(relative_->GetChecked());
  width_->SetEnabled(fixed_->GetChecked());
  sample_->Invalidate();
}

// Starts from the properties given, so those without a field here are kept.
TShapeProps THorizRuleForm::GetProps() const {
  TShapeProps props = given_;
  if (fixed_->GetChecked()) {
    // The share has to go, because a rule that has one is read as relative even when it also has a
    // width.
    props.RemoveProp(spRulePercent);
    props.SetProp(spRuleWidth, width_->GetTwips());
  } else if (percent_->GetValue() != 100 || props.HasProp(spRulePercent) || props.HasProp(spRuleWidth)) {
    // Stored in tenths of a percent, 50 percent as 500. A full width is left unwritten when the
    // rule had neither property. If it had a width, the share must be written, or the rule would
    // be read as fixed again.
    props.SetProp(spRulePercent, percent_->GetValue() * PerMille);
  }
  props.SetProp(spRuleHeight, height_->GetTwips());
  props.SetProp(spRuleAlign, alignment_->GetProperty());
  props.SetProp(spFillColor, std::max<TDocColor>(0, color_->GetProperty()));  // automatic is black
  return props;
}

}  // namespace

bool ExecuteHorizRuleDialog(TShapeProps& props, int32_t textWidth) {
  THorizRuleForm form(props, textWidth);
  if (form.ShowModal() != mrOk) return false;
  props = form.GetProps();
  // The flag is cleared and set again here, after OK, so Cancel keeps the old setting.
  GeneralOptions.Flags &= ~uint32_t{gfRulesWithoutDialog};
  if (form.WithoutDialog->GetChecked()) GeneralOptions.Flags |= gfRulesWithoutDialog;
  return true;
}
