// The drop-cap dialog: where the letter stands, its font, and how many lines it spans.
#include "editing/formatting/FormatRequests.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/DialogTexts.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"

namespace {

// The distance is in twips: 2880 are two inches.
constexpr int32_t MaxLines = 10, MaxDistance = 2880;

class TDropCapForm : public TStdDlgForm {
 public:
  TDropCapForm(const TDropCapRequest& request, std::u16string_view letters);
  TDropCapRequest GetRequest() const;

 private:
  void Update();
  void WriteSample(TDoc& doc) const;

  // A copy, as the sample is written again at each painting and mustn't depend on the caller's
  // text.
  const std::u16string letters_;
  std::array<TRadioButton*, std::size(DropCapPlaces)> places_;  // by TDropCapPosition
  TFontBox* font_;
  TUpDownEdit* lines_;
  TLengthEdit* distance_;
  TDocSample* sample_;
};

TDropCapForm::TDropCapForm(const TDropCapRequest& request, std::u16string_view letters) : letters_(letters) {
  HelpContext = htDropCap;
  SetCaption("Lettrine");
  for (size_t i = 0; i < places_.size(); i++) {
    places_[i] = new TRadioButton(this);
    places_[i]->SetCaption(DropCapPlaces[i]);
    // A request with an Unset position matches no button, so none is checked and the selection is
    // seen to be mixed.
    places_[i]->SetChecked(request.Position == static_cast<int32_t>(i));
  }
  font_ = new TFontBox(this, request.Font, "(inchangée)");
  lines_ = new TUpDownEdit(this);
  lines_->SetSepDigits(0);
  lines_->Increment = lines_->Min = 1;
  // A paragraph may already have a taller letter than the dialog offers. With 14 lines the limit
  // becomes 14, so that opening the dialog doesn't cut the value to 10.
  lines_->Max = std::max(MaxLines, request.Lines);
  if (request.Lines == Unset)
    lines_->SetUndefined(true);
  else
    lines_->SetValue(request.Lines);
  distance_ = new TLengthEdit(this, request.Distance, 0, MaxDistance);
  sample_ = new TDocSample(this);
  sample_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(140));
  sample_->Write = [this](TDoc& doc) { WriteSample(doc); };
  Arrange(InColumn({InRow({InGroup("Position", InColumn({places_[0], places_[1], places_[2]})),
                           InGroup("Options", InGrid(2, {Label("&Police :"), font_, Label("&Hauteur en lignes :"),
                                                         lines_, Label("Distance du &texte :"), distance_}))}),
                    sample_}));
  // Attached after the fields have their values and the sample exists, as Update uses them all.
  // The first state is then set by the explicit call below.
  const auto update = [this](TComponent*) { Update(); };
  for (TRadioButton* place : places_) place->OnClick = update;
  font_->OnChange = lines_->OnValChange = distance_->OnValChange = update;
  // The clamp keeps an Unset position from being used as an index. In that case the next line
  // moves the focus on to the font.
  SetActiveControl(places_[static_cast<size_t>(std::clamp<int32_t>(request.Position, dpDropped, dpInMargin))]);
  if (request.Position == Unset) SetActiveControl(font_);  // a button with the focus would be chosen
  Update();
}

// Font, height and distance mean nothing without a drop cap. When no button is checked they stay
// enabled, since the text may contain drop caps.
void TDropCapForm::Update() {
  for (TControl* field : std::initializer_list<TControl*>{font_, lines_, distance_}) {
    field->SetEnabled(!places_[dpNone]->GetChecked());
  }
  sample_->Invalidate();
}

void TDropCapForm::WriteSample(TDoc& doc) const {
  // A paragraph that starts with a space or a control character, or has no letters, would show no
  // drop cap, so an A takes its place.
  std::u16string text = letters_.empty() || letters_[0] <= u' ' ? u"A" : letters_;
  text += u"… ";
  for (int i = 0; i < 14; i++)
    text += u"Les premières lignes du paragraphe longent la lettrine, les autres passent dessous. ";
  doc.InsertText(text, {});
  // The whole text turns grey first, and the letter gets its own colour at the end. The other way
  // round, this line would wipe that colour out.
  doc.FormatFont(doc.GetMainTextRange(), {{cpSize, 16}, {cpColor, RGB(130, 130, 130)}});
  doc.FormatParagraphs(doc.GetMainTextRange(), {{ppAlignment, paJustify}, {ppWidowControl, 0}});
  const TDropCapRequest request = GetRequest();
  if (request.Position == dpNone) return;
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  // The sample page has margins of a few pixels, where a letter in the margin would have no room.
  // A quarter of the width is given to it: on a page of 6000 twips, 1500.
  if (request.Position == dpInMargin) setup.Left = setup.Width / 4;
  doc.FormatDropCaps({}, request);
  doc.FormatFont(MakeCharFragment(0, 0), {{cpColor, AutoColor}});
}

// What the user left undecided, such as no checked button or an empty height, keeps the value a
// new request starts with.
TDropCapRequest TDropCapForm::GetRequest() const {
  TDropCapRequest request;
  for (size_t i = 0; i < places_.size(); i++) {
    if (places_[i]->GetChecked()) request.Position = static_cast<int32_t>(i);
  }
  if (!lines_->IsUndefined()) request.Lines = lines_->GetValue();
  request.Distance = distance_->GetTwips();
  request.Font = font_->GetFontName();
  return request;
}

}  // namespace

bool ExecuteDropCapDialog(TDropCapRequest& request, std::u16string_view letters) {
  TDropCapForm form(request, letters);
  if (form.ShowModal() != mrOk) return false;
  // The caller's request is written on OK alone, so after a cancel it is still what was passed in.
  request = form.GetRequest();
  return true;
}
