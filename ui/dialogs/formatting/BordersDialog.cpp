// The dialog of paragraph borders and shading. What is chosen for the line applies to the sides that were just ticked,
// else to all that have a border; the distance to all of them. A field is empty where these differ, and changes nothing
// until it is used.
#include "document/model/Borders.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ParRuns.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/DialogTexts.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// The style code goes into the combo box as the item's object, so that a style is found by its
// code and the order here decides nothing but the order shown.
struct TLineStyle {
  int32_t Style;
  const char* Name;
};
constexpr TLineStyle lineStyles[] = {
    {bsSingle, "Trait plein"}, {bsDouble, "Trait double"},      {bsTriple, "Trait triple"}, {bsDotted, "Points"},
    {bsDashed, "Tirets"},      {bsDotDash, "Tirets et points"}, {bsWave, "Ondulé"}};
constexpr int32_t lineWidths[] = {5, 10, 15, 20, 30, 45, 60, 90, 120};  // as BorderWidths names them
// The constructor walks both tables with one index, so a width without a name, or a name without a
// width, has to stop the build. The order of the two must agree as well, which the assertion can't
// check.
static_assert(std::size(lineWidths) == std::size(BorderWidths));

// Stands in for whatever the dialog can't tell: it fills the fields when no side has a border, and
// the gaps in GetLook. The distance is in twips, so 80 are 4 points.
constexpr TBorder UsualLook{10, bsSingle, AutoColor, 80};

// Edits are kept as a list of small changes, not as one finished border set. The same list can
// then be replayed on the borders of each run of paragraphs, where it alters what the user touched
// and leaves the rest.
class TBordersForm : public TStdDlgForm {
 public:
  explicit TBordersForm(const TParFormat& format);
  TParFormat GetFormat() const;
  int32_t ChangeBorders(int32_t set) const;  // what the user has changed, in another set

 private:
  struct TChange {
    int Side;  // -1: of the lines that there are
    std::function<void(TBorderSet& borders)> Apply;
  };
  void Add(TChange change);
  void SideClicked(int side);
  TNotifyEvent ForLines(std::function<void(TBorder& border, const TBorder& look)> change, bool all = false);
  TBorder GetLook() const;
  void Update() { sample_->ShowPar({{cpSize, 14}}, GetFormat()); }

  const TParFormat given_;
  // The given set with the changes so far, for use inside the dialog: it supplies the distance of
  // a side that is unticked. The result doesn't come from here but from replaying changes_.
  TBorderSet borders_;
  TTickedLines ticked_;
  // In the order in which they were made, which replaying must keep: a style chosen after a side
  // was ticked finds that side visible, and would miss it if it came first.
  std::vector<TChange> changes_;
  std::array<TPropertyBox*, 5> sides_;
  TComboBox *style_, *width_;
  TColorBox *color_, *shading_;
  TLengthEdit* space_;
  TFormatSample* sample_;
};

TBordersForm::TBordersForm(const TParFormat& format) : given_(format) {
  HelpContext = htBorders;
  SetCaption("Bordures et arrière-plan");
  const bool mixed = format[ppBorders] == Unset;
  if (!mixed) borders_ = GetBorderSet(format[ppBorders]);
  constexpr std::array<const char*, 5> captions{"À &gauche", "En &haut", "À &droite", "En &bas",
                                                "&Entre les paragraphes"};
  // Starts as a copy of the first visible border, then loses each property in which a later one
  // differs. With widths 10, 20 and 10, the second side makes the width Unset, and the third
  // differs from Unset and leaves it so.
  std::optional<TBorder> common;
  for (size_t side = 0; side < sides_.size(); ++side) {
    const TBorder& border = borders_.Borders[side];
    if (border.IsVisible()) {
      if (!common) common = border;
      for (const auto property : {&TBorder::Width, &TBorder::Style, &TBorder::Color, &TBorder::Space})
        if (*common.*property != border.*property) *common.*property = Unset;
    }
    // Where the paragraphs differ, the box starts grey whatever borders_ holds, since that set was
    // not filled from the format.
    sides_[side] = new TPropertyBox(this, captions[side], mixed ? Unset : border.IsVisible());
    sides_[side]->OnClick = [this, side](TComponent*) { SideClicked(static_cast<int>(side)); };
  }
  const TBorder look = common.value_or(UsualLook);
  style_ = new TComboBox(this);
  style_->SetStyle(csDropDownList);
  for (const TLineStyle& line : lineStyles) style_->Items.AddObject(line.Name, line.Style);
  style_->SelectObject(look.Style);
  width_ = new TComboBox(this);
  width_->SetStyle(csDropDownList);
  for (size_t i = 0; i < std::size(lineWidths); ++i) width_->Items.AddObject(BorderWidths[i], lineWidths[i]);
  width_->SelectObject(look.Width);
  color_ = new TColorBox(this, look.Color, "Automatique");
  space_ = new TLengthEdit(this, look.Space, 0, MaxBorderSpace, TLengthEdit::Points);
  shading_ = new TColorBox(this, format[ppShading], "Aucun");
  for (TComboBox* box : {style_, width_, static_cast<TComboBox*>(color_), static_cast<TComboBox*>(shading_)})
    box->SetWidth(ScaleDialogUnit(170));
  sample_ = new TFormatSample(this);
  sample_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(100));

  Arrange(InColumn(
      {InRow({InGroup("Bordures", InColumn({sides_[0], sides_[1], sides_[2], sides_[3], sides_[4]})),
              InGroup("Trait", InGrid(2, {Label("&Style :"), style_, Label("&Largeur :"), width_, Label("&Couleur :"),
                                          color_, Label("Distance du &texte :"), space_}))}),
       InRow({Label("Couleur de l'a&rrière-plan :"), shading_}), sample_}));
  style_->OnChange = ForLines([](TBorder& border, const TBorder& look) { border.Style = look.Style; });
  width_->OnChange = ForLines([](TBorder& border, const TBorder& look) { border.Width = look.Width; });
  color_->OnChange = ForLines([](TBorder& border, const TBorder& look) { border.Color = look.Color; });
  // With true the distance goes to all visible sides and TakePen isn't called, so sides that were
  // just ticked still await their style, width or colour.
  space_->OnValChange = ForLines([](TBorder& border, const TBorder& look) { border.Space = look.Space; }, true);
  // The shading is no entry in changes_: GetFormat reads it straight from the box, so a new sample
  // is enough.
  shading_->OnChange = [this](TComponent*) { Update(); };
  Update();
}

// Gives a complete border even while fields are empty, because a side that is newly ticked needs
// every property. If the sides differ in style but share a width of 20, a ticked side becomes a
// single line of width 20.
TBorder TBordersForm::GetLook() const {
  TBorder look = UsualLook;
  if (style_->GetItemIndex() >= 0) look.Style = static_cast<int32_t>(style_->GetSelectedObject());
  if (width_->GetItemIndex() >= 0) look.Width = static_cast<int32_t>(width_->GetSelectedObject());
  if (color_->GetProperty() != Unset) look.Color = color_->GetProperty();
  if (!space_->IsUndefined()) look.Space = space_->GetTwips();
  return look;
}

void TBordersForm::SideClicked(int side) {
  const auto index = static_cast<size_t>(side);
  const TCheckBoxState state = sides_[index]->GetState();
  // An unticked side goes back to a default border but keeps its distance. The border is settled
  // here and captured by value, so later use of the fields doesn't alter this change.
  TBorder border = state == cbChecked ? GetLook() : TBorder{.Space = borders_.Borders[index].Space};
  ticked_.Tick(index, state == cbChecked);
  Add({side, [=](TBorderSet& borders) { borders.Borders[index] = border; }});
  // Grey again, it stays as it is in each paragraph.
  if (state == cbGrayed) std::erase_if(changes_, [side](const TChange& change) { return change.Side == side; });
}

// The change must be in the list before Update, as the sample is drawn from GetFormat, which
// replays the list.
void TBordersForm::Add(TChange change) {
  change.Apply(borders_);
  changes_.push_back(std::move(change));
  Update();
}

// Makes the handler of one line field. What the handler adds is a change that can be replayed
// later without looking at the dialog again.
TNotifyEvent TBordersForm::ForLines(std::function<void(TBorder& border, const TBorder& look)> change, bool all) {
  return [this, all, change = std::move(change)](TComponent*) {
    // Taken once, when the field is used, and captured in the change. Asking during the replay
    // would give another answer for each border set.
    const unsigned which = all ? ~0u : ticked_.TakePen();
    Add({-1, [=, look = GetLook()](TBorderSet& borders) {
           for (size_t side = 0; side < borders.Borders.size(); ++side) {
             // The shift binds before the &, so the mask 5 means sides 0 and 2. Visibility is
             // tested on the set at hand, so a paragraph without a left border doesn't gain one
             // from a new colour.
             if (which >> side & 1 && borders.Borders[side].IsVisible()) change(borders.Borders[side], look);
           }
         }});
  };
}

// Without changes the number of the set is returned as it came, so paragraphs whose borders were
// not touched keep the very same set.
int32_t TBordersForm::ChangeBorders(int32_t set) const {
  if (changes_.empty()) return set;
  TBorderSet borders = GetBorderSet(set);
  for (const TChange& change : changes_) change.Apply(borders);
  return InternBorderSet(borders);
}

TParFormat TBordersForm::GetFormat() const {
  TParFormat format = given_;
  const bool known = given_[ppBorders] != Unset;
  // When the given borders differ, a new colour or width alone can't make one common set, and the
  // property stays Unset. A side that was ticked or unticked can, and then the changes are worked
  // out from the Unset value.
  if (known || std::ranges::any_of(changes_, [](const TChange& change) { return change.Side >= 0; }))
    format.Set(ppBorders, ChangeBorders(given_[ppBorders]));
  format.Set(ppShading, shading_->GetProperty());
  return format;
}

}  // namespace

bool EditBorders(TDoc&, TParFormat& format) {
  TBordersForm form(format);
  if (form.ShowModal() != mrOk) return false;
  format = form.GetFormat();
  return true;
}

// Paragraphs with different borders keep what the user leaves alone.
bool EditBordersOfText(TDoc& doc, TParFormat& format) {
  // A common border set, or one meant for the format painter, is handed back in the format for the
  // caller to apply. Otherwise no single format can hold the result, and the text is changed here.
  if (format[ppBorders] != Unset || GetMouseTool() == mtFormatPainter) return EditBorders(doc, format);
  TBordersForm form(format);
  if (form.ShowModal() != mrOk) return false;
  doc.Do.Run(daFormatParagraphs, [&] {
    // The borders are worked out anew from those each run has, while the shading is the same for
    // all of them.
    FormatParRuns(doc, ppBorders, [&](int32_t borders) {
      return TParFormat{{ppBorders, form.ChangeBorders(borders)}, {ppShading, form.GetFormat()[ppShading]}};
    });
  });
  return false;  // nothing is left to do
}
