// The page setup dialog: paper, margins, headers and line numbers, of some sections or of the whole document.
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Units.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/DefaultButton.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// At 1440 twips to the inch, a page side may reach 22 inches and at least an eighth of an inch
// must remain for text.
constexpr int32_t MaxPage = 31680, LeastText = 180;  // twips

// Two labelled fields in each row, which share its width.
TLayout InFields(std::vector<TLayout> items) {
  // Labels stand at even places and their fields at odd ones, so only the fields are widened.
  // Callers must pass the items in such pairs.
  for (size_t i = 1; i < items.size(); i += 2) items[i] = std::move(items[i]).Widening();
  return InGrid(4, std::move(items));
}

// Edits a page setup in two pages of fields beside a sample. Paper, size and orientation drive one
// another through PaperChosen, SizeTyped and TurnPaper, each of which ends in Update to redraw the
// sample from GetSetup. GetSetup lays the fields over the given setup, so what they do not supply
// comes through unchanged.
class TPageForm : public TStdDlgForm {
 public:
  TPageForm(TDoc& doc, const TPageSetup& setup);
  bool ValidateFields() override;
  TPageSetup GetSetup() const;
  TApplyScope GetScope() const { return TApplyScope(scope_->GetSelectedObject()); }

 private:
  TLengthEdit* AddLength(int32_t twips, int32_t max) { return new TLengthEdit(this, twips, 0, max); }
  TUpDownEdit* AddCount(int32_t value, int32_t min);
  TLayout MakeLineNumbers(const TPageSetup& setup);
  TLabel* ColumnLabel(size_t column, std::string_view caption) { return columns_[column].emplace_back(Label(caption)); }
  void AlignColumns();
  void Update();
  void NamePapers(bool landscape);
  void PaperChosen();
  void SizeTyped();
  void TurnPaper();
  void NameMargins();

  const TPageSetup given_;
  TComboBox *paper_, *scope_;
  TLengthEdit *width_, *height_, *left_, *right_, *top_, *bottom_, *header_, *footer_;
  TRadioButton *portrait_, *landscape_;
  TPropertyBox *mirror_, *evenOdd_, *titlePage_;
  TPropertyBox *noEndnotes_, *lineNumbers_;
  TUpDownEdit *firstLine_, *lineInterval_;
  TLengthEdit* lineDistance_;
  TChoiceBox* lineRestart_;
  TPageSample* sample_;
  TLabel *leftLabel_, *rightLabel_;
  std::array<std::vector<TLabel*>, 4> columns_;  // two on each page, running through its groups
  // Set while a handler writes to other controls. Without it, choosing a paper would set the
  // width, and SizeTyped would at once look for a paper with the new width and the old height.
  bool changing_ = false;
};

TPageForm::TPageForm(TDoc& doc, const TPageSetup& setup) : given_(setup) {
  HelpContext = htPageSetup;
  SetCaption("Mise en page");
  const bool known = setup.Width != Unset && setup.Height != Unset;
  paper_ = new TComboBox(this);
  paper_->SetStyle(csDropDownList);
  paper_->SetWidth(ScaleDialogUnit(230));
  NamePapers(setup.Landscape == 1);
  // With a mixed width or height no paper is looked up.
  if (known) paper_->SetItemIndex(FindPaperSize(setup.Width, setup.Height));
  width_ = AddLength(setup.Width, MaxPage);
  height_ = AddLength(setup.Height, MaxPage);
  portrait_ = new TRadioButton(this);
  portrait_->SetCaption("&Portrait");
  // A mixed orientation leaves both buttons unchecked, which GetSetup takes as no choice made.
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
  leftLabel_ = ColumnLabel(0, LeftMarginLabels[1]);  // the wider of both texts, for the arrangement
  rightLabel_ = ColumnLabel(1, RightMarginLabels[1]);

  scope_ = new TComboBox(this);
  scope_->SetStyle(csDropDownList);
  scope_->SetWidth(ScaleDialogUnit(200));
  // Left without a value here because GetApplyScopes fills it in; it may be read only after that
  // call.
  TApplyScope preferred;
  for (const TApplyScope scope : GetApplyScopes(doc, ~(1u << apFromHere), preferred)) {
    scope_->Items.AddObject(ApplyScopeNames[scope], scope);
  }
  scope_->SelectObject(preferred);

  noEndnotes_ = new TPropertyBox(this, "Reporter les &notes de fin à la section suivante", setup.NoEndnotes);
  sample_ = new TPageSample(this);
  sample_->SetSize(ScaleDialogUnit(190), ScaleDialogUnit(190));

  TLayout paper = InColumn({InRow({ColumnLabel(0, "&Format :"), TLayout(paper_).Widening()}),
                            InFields({ColumnLabel(0, "&Largeur :"), width_, ColumnLabel(1, "&Hauteur :"), height_}),
                            InRow({portrait_, landscape_})});
  TLayout margins = InColumn({InFields({ColumnLabel(0, "Ha&ut :"), top_, ColumnLabel(1, "&Bas :"), bottom_, leftLabel_,
                                        left_, rightLabel_, right_}),
                              mirror_});
  TLayout headers =
      InColumn({InFields({ColumnLabel(2, "En-&tête :"), header_, ColumnLabel(3, "Pied de p&age :"), footer_}), evenOdd_,
                titlePage_});
  TLayout pages =
      InPages(new TPageControl(this),
              {{"Page", InColumn({InGroup("Papier", std::move(paper)), InGroup("Marges", std::move(margins))})},
               {"Disposition", InColumn({InGroup("En-têtes et pieds de page", std::move(headers)),
                                         InGroup("Numéros de ligne", MakeLineNumbers(setup)), noEndnotes_})}});
  // Has to come after the last ColumnLabel, since it measures every label of a column, and before
  // Arrange, which places the controls.
  AlignColumns();
  Arrange(InColumn({InRow({std::move(pages), sample_}), InRow({Label("Appli&quer :"), scope_})}));
  // This ends in Update, which reads the fields of both pages, so every one of them must exist by
  // now.
  NameMargins();

  // The handlers are attached once the fields hold their first values, so that filling them does
  // not look like typing.
  paper_->OnChange = [this](TComponent*) { PaperChosen(); };
  for (TLengthEdit* field : {width_, height_}) field->OnValChange = [this](TComponent*) { SizeTyped(); };
  for (TRadioButton* button : {portrait_, landscape_}) button->OnClick = [this](TComponent*) { TurnPaper(); };
  mirror_->OnClick = [this](TComponent*) { NameMargins(); };
  for (TLengthEdit* field : {left_, right_, top_, bottom_}) field->OnValChange = [this](TComponent*) { Update(); };
  lineNumbers_->OnClick = [this](TComponent*) { Update(); };
  LetMixedBeEmptied(*this);
  SetActiveControl(paper_);
}

TUpDownEdit* TPageForm::AddCount(int32_t value, int32_t min) {
  auto* field = new TUpDownEdit(this);
  field->SetSepDigits(0);
  field->Increment = 1;
  // The limits give way to a value already in the document: with a minimum of 1 and a value of 0,
  // Min becomes 0, so that opening the dialog does not change it.
  field->Min = std::min(min, value == Unset ? min : value);
  field->Max = std::max<int32_t>(INT16_MAX, value);
  if (value == Unset)
    field->SetUndefined(true);
  else
    field->SetValue(value);
  return field;
}

TLayout TPageForm::MakeLineNumbers(const TPageSetup& setup) {
  lineNumbers_ = new TPropertyBox(this, "Numér&oter les lignes", setup.LineNumberInterval);
  firstLine_ = AddCount(setup.LineNumberStart, 1);
  // An interval of 0 means that lines are not numbered. The field then proposes 1, which takes
  // effect if the box is checked.
  lineInterval_ = AddCount(setup.LineNumberInterval == 0 ? 1 : setup.LineNumberInterval, 1);
  lineDistance_ = AddLength(setup.LineNumberDistance, MaxPage);
  lineDistance_->TakeAuto(0);
  lineRestart_ = new TChoiceBox(this, {"Par page", "Par section", "En continu"}, setup.LineNumberRestart);
  lineRestart_->SetWidth(ScaleDialogUnit(100));
  // With their arrows, the other fields of its page are as wide.
  for (TUpDownEdit* field :
       std::initializer_list<TUpDownEdit*>{header_, footer_, firstLine_, lineInterval_, lineDistance_})
    field->SetWidth(lineRestart_->GetWidth() - field->UpDown->GetWidth() - 1);
  return InColumn(
      {lineNumbers_,
       InFields({ColumnLabel(2, "&Commencer à :"), firstLine_, ColumnLabel(3, "Toute&s les :"), lineInterval_,
                 ColumnLabel(2, "Distance du te&xte :"), lineDistance_, ColumnLabel(3, "Compter :"), lineRestart_})});
}

void TPageForm::AlignColumns() {
  for (const std::vector<TLabel*>& labels : columns_) {
    // The projection makes max compare the widths, but it returns the label, whose width is then
    // read.
    const int width = std::ranges::max(labels, {}, &TLabel::GetWidth)->GetWidth();
    for (TLabel* label : labels) {
      // Without automatic size the label keeps the common width when NameMargins gives it another
      // caption later.
      label->SetAutoSize(false);
      label->SetWidth(width);
    }
  }
}

void TPageForm::Update() {
  for (TControl* field : std::initializer_list<TControl*>{firstLine_, lineInterval_, lineDistance_, lineRestart_}) {
    field->SetEnabled(lineNumbers_->GetChecked());
  }
  // shown refers to the sample's own setup, so the clamping below changes the picture and not the
  // fields or the result of GetSetup.
  TPageSetup& shown = sample_->Miniature.PageSetup = GetSetup();
  const auto values = {shown.Width, shown.Height, shown.Left, shown.Right, shown.Top, shown.Bottom};
  // Clamping needs real measures, so it is left out as soon as one of the six is mixed.
  if (std::ranges::find(values, Unset) == values.end()) ClampPageSetup(shown);  // while it is being typed
  sample_->Invalidate();
}

// Facing pages have an inner and an outer margin.
void TPageForm::NameMargins() {
  leftLabel_->SetCaption(LeftMarginLabels[mirror_->GetChecked()]);
  rightLabel_->SetCaption(RightMarginLabels[mirror_->GetChecked()]);
  Update();
}

// Papers are named with their measures as the paper lies.
void TPageForm::NamePapers(bool landscape) {
  // Clearing the list loses the selection. The papers come back in the same order, so the old
  // index still names the same one.
  const int chosen = paper_->GetItemIndex();
  paper_->Items.Clear();
  for (int i = 0; i < static_cast<int>(PaperSizes.size()); ++i) paper_->Items.Add(GetPaperSizeName(i, landscape));
  paper_->SetItemIndex(chosen);
}

void TPageForm::PaperChosen() {
  const int index = paper_->GetItemIndex();
  // Without a choice, or with the custom paper, there are no measures to take over and the size
  // typed so far stays.
  if (changing_ || index < 0 || index == CustomPaper) return;
  changing_ = true;
  const TPaperSize& paper = PaperSizes[static_cast<size_t>(index)];
  const bool landscape = landscape_->GetChecked();
  // The table has the measures of upright paper, so they are swapped for landscape: a paper of
  // 12000 by 16000 twips gets a width of 16000.
  width_->SetTwips(landscape ? paper.Height : paper.Width);
  height_->SetTwips(landscape ? paper.Width : paper.Height);
  changing_ = false;
  Update();
}

// Finds the paper and orientation that go with the typed size. While either length is empty or
// mixed, nothing follows.
void TPageForm::SizeTyped() {
  if (changing_ || width_->IsUndefined() || height_->IsUndefined()) return;
  changing_ = true;
  const int32_t width = width_->GetTwips(), height = height_->GetTwips();
  paper_->SetItemIndex(FindPaperSize(width, height));
  // A square page fits both orientations, so the user's choice stays. Checking a button may call
  // TurnPaper, which changing_ turns back before it can swap the sides.
  if (width != height) (width > height ? landscape_ : portrait_)->SetChecked(true);
  NamePapers(width > height);
  changing_ = false;
  Update();
}

// The margins turn with the paper.
void TPageForm::TurnPaper() {
  if (changing_ || width_->IsUndefined() || height_->IsUndefined()) return;
  const int32_t width = width_->GetTwips(), height = height_->GetTwips();
  // Nothing to turn if the sides already lie as the button says or are equal. This also keeps a
  // second click on the same button from swapping them back.
  if ((width > height) == landscape_->GetChecked() || width == height) return;
  changing_ = true;
  NamePapers(landscape_->GetChecked());
  width_->SetTwips(height);
  height_->SetTwips(width);
  // All four margins are read before the first is written, since each field receives the value of
  // another.
  const int32_t margins[] = {left_->GetTwips(), top_->GetTwips(), right_->GetTwips(), bottom_->GetTwips()};
  const bool toLandscape = landscape_->GetChecked();
  // Landscape turns the margins a quarter clockwise, and portrait turns them back. Left 1, top 2,
  // right 3 and bottom 4 become top 1, right 2, bottom 3 and left 4, and the way back restores the
  // first values exactly.
  top_->SetTwips(margins[toLandscape ? 0 : 2]);
  right_->SetTwips(margins[toLandscape ? 1 : 3]);
  bottom_->SetTwips(margins[toLandscape ? 2 : 0]);
  left_->SetTwips(margins[toLandscape ? 3 : 1]);
  changing_ = false;
  Update();
}

bool TPageForm::ValidateFields() {
  if (!TStdDlgForm::ValidateFields()) return false;
  const TPageSetup setup = GetSetup();
  // A mixed measure cannot be judged and passes. A width of 12000 with margins of 6000 and 5900
  // leaves 100 twips, less than LeastText, and fails.
  const auto fits = [](int32_t size, int32_t start, int32_t end) {
    return size == Unset || start == Unset || end == Unset || size - start - end >= LeastText;
  };
  // The width is judged first: if it fails, the focus goes to the left margin, otherwise to the
  // top one.
  const bool wide = fits(setup.Width, setup.Left, setup.Right);
  if (wide && fits(setup.Height, setup.Top, setup.Bottom)) return true;
  (wide ? top_ : left_)->SetFocus();
  ShowWarning("Les marges ne laissent pas de place au texte sur une page de cette taille.");
  return false;
}

TPageSetup TPageForm::GetSetup() const {
  // Starting from the given setup keeps the members that are not read below: the orientation if
  // neither button is checked, and the start, distance and restart of line numbers while these are
  // off.
  TPageSetup setup = given_;
  setup.Width = width_->GetTwips();
  setup.Height = height_->GetTwips();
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
  setup.NoEndnotes = noEndnotes_->GetProperty();
  const auto count = [](const TUpDownEdit* field) { return field->IsUndefined() ? Unset : field->GetValue(); };
  setup.LineNumberInterval = lineNumbers_->GetProperty();
  if (lineNumbers_->GetChecked()) {
    // The box only says whether lines are numbered, so the interval comes from its own field. It
    // is kept at 1 or more because 0 would turn the numbering off.
    setup.LineNumberInterval = std::max(1, count(lineInterval_));
    setup.LineNumberStart = count(firstLine_);
    setup.LineNumberDistance = lineDistance_->GetTwips();
    setup.LineNumberRestart = lineRestart_->GetProperty();
  }
  return setup;
}

// What the user has changed. Other sections keep the rest: a landscape page, a first page without header.
TPageSetup GetChanges(const TPageSetup& before, const TPageSetup& now) {
  using T = TPageSetup;
  // A group is taken whole as soon as one of its members differs. If only Top was changed, all
  // four margins are set, while Width and Height stay Unset.
  static constexpr std::initializer_list<int32_t T::*> together[] = {
      {&T::Width, &T::Height},
      {&T::Landscape},
      {&T::Left, &T::Right, &T::Top, &T::Bottom},  // as the dialog shows them
      {&T::HeaderDistance},
      {&T::FooterDistance},
      {&T::MirrorMargins},
      {&T::EvenOddHeaders},
      {&T::TitlePage},
      {&T::NoEndnotes},
      {&T::LineNumberInterval, &T::LineNumberDistance, &T::LineNumberStart, &T::LineNumberRestart}};
  TPageSetup changes;
  ClearPageSetup(changes);
  for (const auto& members : together) {
    const bool changed = std::ranges::any_of(members, [&](const auto each) { return now.*each != before.*each; });
    // Members that are missing from the table keep what ClearPageSetup gave them, so a new field
    // of the dialog must be added there to have any effect.
    for (const auto member : members) changes.*member = changed ? now.*member : Unset;
  }
  return changes;
}

}  // namespace

// True when there is something to apply, and setup then holds just that. scope is written after
// any OK, even one that returns false.
bool EditPageSetup(TDoc& doc, TPageSetup& setup, TApplyScope& scope) {
  TPageForm form(doc, setup);
  // The action reads the form when it is carried out, so it takes the fields as they stand then.
  // It passes the whole setup, not just the changes, for the whole document.
  AddDefaultButton(form, "Voulez-vous faire de cette mise en page la mise en page par défaut ?",
                   [&](TDoc& model) { model.Do.ApplySectionFormat(apWholeDocument, form.GetSetup()); });
  // Read back from the form and not from setup, so that only what happens after opening counts as
  // a change.
  const TPageSetup before = form.GetSetup();
  const TApplyScope proposed = form.GetScope();
  if (form.ShowModal() != mrOk) return false;
  const TPageSetup chosen = form.GetSetup();
  scope = form.GetScope();
  if (chosen == before) {  // others are to look like this section, but for its title page
    // With no field changed, another scope than the proposed one still spreads the given setup to
    // it, unless it is the selection. setup then keeps its values instead of being reduced by
    // GetChanges.
    const bool spreads = scope != proposed && scope != apSelection;
    if (spreads) setup.TitlePage = Unset;
    return spreads;
  }
  setup = GetChanges(before, chosen);
  return true;
}
