// The properties of a table: of the whole, of the selected rows and cells, and its borders.
#include "editing/tables/TableProps.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/DialogTexts.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/objects/ObjectDialogs.h"
#include "ui/framework/controls/Tabs.h"

namespace {

constexpr int32_t Longest = 31680, NarrowestColumn = 100, LargestPadding = 2880, UsualRowHeight = 360;  // twips
constexpr int32_t Percent = FullTableWidth / 100;
constexpr int32_t LineWidths[] = {5, 10, 15, 20, 30, 45, 60, 90, 120};  // as BorderWidths names them
static_assert(std::size(LineWidths) == std::size(BorderWidths));
constexpr int32_t UsualLineWidth = 10;
// The lines that BorderPresets have, a bit for each of TBlockLook::Lines.
constexpr unsigned PresetLines[] = {0, 0b001111, 0b111111, 0b011010, 0b100101};

// It has to stay equal to the position of "Trait par trait" in the list. A failed search in
// PresetLines also ends on this number, so ShowBorders needs no separate case for it.
constexpr int OwnChoice = std::size(PresetLines);  // the entry behind them

// Four cells with the borders of a block; a click beside a line switches it.
class TBordersSample : public TCustomControl {
 public:
  explicit TBordersSample(TComponent* owner) : TCustomControl(owner) {
    SetSize(ScaleDialogUnit(170), ScaleDialogUnit(150));
  }
  // Not owned: it points into the form's own properties and is read without a null check, so
  // ShowBorders has to set it before the first painting or click.
  const TBlockLook* Shown = nullptr;
  std::function<void(size_t line)> OnLineClick;

 protected:
  void Paint() override {
    const COLORREF paper = ColorManager->ActivePalette()[crPaper], ink = ColorManager->ActivePalette()[crText];
    FillRoundRect(Canvas.GetHandle(), GetClientRect(), Look().Radius, paper, Look().Border);
    const RECT block = GetBlock();
    // Mixed or automatic shading has no colour of its own to fill with, so the paper stays
    // visible.
    if (Shown->Shading != Unset && Shown->Shading != AutoColor)
      Canvas.FillRectWithColor(static_cast<TColor>(Shown->Shading), block);
    // Visible borders come in the second pass so that they cover the guides where lines cross or
    // meet.
    for (const bool visible : {false, true}) {  // guides first
      for (size_t line = 0; line < BlockLineCount; line++) {
        const TBorder& border = Shown->Lines[line];
        if (!Shown->Has[line] || border.IsVisible() != visible) continue;
        // The thinnest visible border still gets one pixel. An absent line has a thin guide, and
        // one that differs among the cells a guide three times as thick.
        const int width =
            visible ? std::max(1, TwipsToPixels(border.Width)) : LookPixels(border.Style == Unset ? 3 : 1);
        const COLORREF guide = MixColors(paper, ink, border.Style == Unset ? 96 : 36);
        const COLORREF color = !visible                    ? guide
                               : border.Color == AutoColor ? ink
                                                           : ColorManager->AdaptColor(border.Color);
        const RECT at = GetLine(line);
        // GetLine gives rectangles without thickness, which are widened here to both sides. A
        // width of 3 adds 1 before and 2 after, a width of 1 adds 0 and 1. The ends grow as well,
        // which closes the corners.
        Canvas.FillRectWithColor(static_cast<TColor>(color), {at.left - width / 2, at.top - width / 2,
                                                              at.right + (width + 1) / 2, at.bottom + (width + 1) / 2});
      }
    }
  }

  void MouseDown(TMouseButton button, TShiftState, int x, int y) override {
    size_t nearest = BlockLineCount;
    int least = LookPixels(14);
    for (size_t line = 0; line < BlockLineCount; line++) {
      const RECT at = GetLine(line);
      // Only the distance across the line counts, not whether the click lies beyond its ends.
      // Equal left and right sides mark a vertical line.
      const int distance = std::abs(at.left == at.right ? x - at.left : y - at.top);
      if (Shown->Has[line] && distance < least) least = distance, nearest = line;
    }
    if (button == mbLeft && nearest < BlockLineCount) OnLineClick(nearest);
  }

 private:
  RECT GetBlock() {
    RECT block = GetClientRect();
    InflateRect(&block, -LookPixels(20), -LookPixels(20));
    return block;
  }
  RECT GetLine(size_t line) {
    const RECT b = GetBlock();
    const LONG x = (b.left + b.right) / 2, y = (b.top + b.bottom) / 2;
    // The order is that of TBlockLook::Lines, of the bits in PresetLines and of the captions of
    // the check boxes; all four must change together.
    const RECT lines[] = {
        {b.left, b.top, b.left, b.bottom},     {b.left, b.top, b.right, b.top}, {b.right, b.top, b.right, b.bottom},
        {b.left, b.bottom, b.right, b.bottom}, {b.left, y, b.right, y},         {x, b.top, x, b.bottom}};
    return lines[line];
  }
};

// Works on a copy of the properties. Borders and shading are written into that copy while the user
// edits, because the sample draws from it; the other values stay in their controls until GetProps
// collects them.
class TTablePropsForm : public TQuestionForm {
 public:
  TTablePropsForm(const TTableProps& props, bool cellsSelected);
  TTableProps GetProps() const;
  TPageControl* const Pages = new TPageControl(this);

 private:
  using TPaddingFields = std::array<TLengthEdit*, 4>;
  TLayout MakeTablePage();
  TLayout MakeRowsPage();
  TLayout MakeCellsPage();
  TLayout MakeBordersPage(bool cellsSelected);
  TLayout MakePaddings(TPaddingFields& fields, const std::array<int32_t, 4>& values);
  void EnableFields();

  // The reference leads into props_, so a change through it is an edit of the table's look or of
  // the selected cells' look, whichever the scope box shows at that moment.
  TBlockLook& GetLook() { return scope_->GetItemIndex() == 0 ? props_.TableLook : props_.CellsLook; }
  TBorder GetPen() const;
  void SetLines(unsigned which, unsigned on);
  void LineTicked(size_t line, bool on);
  void DrawPreset();
  void PenChosen(const std::function<void(TBorder& line)>& change);
  void ShowBorders();

  TTableProps props_;
  TChoiceBox *alignment_, *heightRule_, *vertAlign_, *scope_;
  TRadioButton *relative_, *fixed_;
  TUpDownEdit* percent_;
  TLengthEdit *width_, *leftEdge_, *height_, *columnWidth_;
  TPaddingFields padding_, cellPadding_;
  TPropertyBox *keepTogether_, *headerRow_;
  TColorBox *tableShading_, *cellsShading_, *lineColor_;
  TComboBox *preset_, *lineWidth_;
  std::array<TCheckBox*, BlockLineCount> lines_;
  TBordersSample* sample_;
  // Set while ShowBorders fills the controls, so that a change it makes to a check box is not
  // taken for a click of the user.
  bool showing_ = false;
  bool lineByLine_ = false;  // the user wants another pen to leave the lines as they are
  bool penFirst_ = false;    // it was chosen before the line that it is for
  TTickedLines ticked_;
};

TTablePropsForm::TTablePropsForm(const TTableProps& props, bool cellsSelected)
    : TQuestionForm("Propriétés du tableau"), props_(props) {
  HelpContext = htTables;
  // All pages are built before the shared handlers are attached below, since EnableFields and
  // ShowBorders read controls from several pages.
  Arrange(InPages(Pages, {{"Tableau", MakeTablePage()},
                          {"Lignes", MakeRowsPage()},
                          {"Cellules", MakeCellsPage()},
                          {"Bordures", MakeBordersPage(cellsSelected)}}));
  relative_->OnClick = fixed_->OnClick = alignment_->OnChange =
      heightRule_->OnChange = [this](TComponent*) { EnableFields(); };
  tableShading_->OnChange = cellsShading_->OnChange = scope_->OnChange = [this](TComponent*) { ShowBorders(); };
  LetMixedBeEmptied(*this);
  // Neither handler has run yet, so both are called once by hand; the second also gives the sample
  // its first look to draw.
  EnableFields();
  ShowBorders();
}

TLayout TTablePropsForm::MakePaddings(TPaddingFields& fields, const std::array<int32_t, 4>& values) {
  // Fields and values share the index of the side, and GetProps relies on that when it reads them
  // back. The order on the screen is set only by the grid.
  for (size_t side = 0; side < fields.size(); side++)
    fields[side] = new TLengthEdit(this, values[side], 0, LargestPadding);
  return InGrid(4, {Label("&Haut :"), fields[sideTop], Label("&Gauche :"), fields[sideLeft], Label("&Bas :"),
                    fields[sideBottom], Label("&Droite :"), fields[sideRight]});
}

TLayout TTablePropsForm::MakeTablePage() {
  // A preferred width of 0 stands for a fixed width; GetProps writes it back in the same way.
  const bool relative = props_.PreferredWidth > 0;
  relative_ = AddChoice("&Part de la largeur du texte :", relative);
  fixed_ = AddChoice("&Fixe :", !relative);
  // MulDiv rounds to the nearest whole percent, so the field can show slightly less or more than
  // the stored width. GetProps allows for that.
  percent_ = AddNumber(relative ? MulDiv(props_.PreferredWidth, 1, Percent) : 100, 1, 100, " %");
  width_ = new TLengthEdit(this, props_.Width, 4 * NarrowestColumn, Longest);
  alignment_ = new TChoiceBox(this, {"À gauche", "Centré", "À droite"}, props_.Alignment);
  leftEdge_ = new TLengthEdit(this, props_.LeftEdge, -Longest, Longest);
  tableShading_ = new TColorBox(this, props_.TableLook.Shading, "Aucun");
  return InColumn({InGroup("Largeur", InGrid(2, {relative_, percent_, fixed_, width_})),
                   InGroup("Position", InRow({Label("&Alignement :"), alignment_, Label("&Retrait :"), leftEdge_})),
                   InGroup("Marges des cellules", MakePaddings(padding_, props_.Padding)),
                   InRow({Label("Arr&ière-plan :"), tableShading_})});
}

TLayout TTablePropsForm::MakeRowsPage() {
  heightRule_ = new TChoiceBox(this, {"Automatique", "Au moins", "Exactement"}, props_.HeightRule);
  // A height of 0 would be a poor start for a rule that needs one, so 360 twips, a quarter of an
  // inch, are offered. While the rule is automatic the field is disabled and GetProps keeps the
  // given height.
  height_ = new TLengthEdit(this, props_.Height == 0 ? UsualRowHeight : props_.Height, 0, Longest);
  keepTogether_ = new TPropertyBox(this, "&Ne pas partager une ligne entre deux pages", props_.KeepTogether);
  headerRow_ = new TPropertyBox(this, "&Répéter en tant que ligne d'en-tête sur chaque page", props_.HeaderRow);
  headerRow_->SetEnabled(props_.CanBeHeader);
  return InColumn({InGroup("Lignes sélectionnées", InRow({Label("&Hauteur :"), heightRule_, height_})),
                   InGroup("Sur plusieurs pages", InColumn({keepTogether_, headerRow_}))});
}

TLayout TTablePropsForm::MakeCellsPage() {
  columnWidth_ = new TLengthEdit(this, props_.ColumnWidth, NarrowestColumn, Longest);
  vertAlign_ = new TChoiceBox(this, {"En haut", "Centré", "En bas"}, props_.VertAlign);
  cellsShading_ = new TColorBox(this, props_.CellsLook.Shading, "Aucun");
  return InColumn({InGroup("Cellules sélectionnées",
                           InGrid(2, {Label("&Largeur des colonnes :"), columnWidth_, Label("Alignement &vertical :"),
                                      vertAlign_, Label("Arr&ière-plan :"), cellsShading_})),
                   InGroup("Marges", MakePaddings(cellPadding_, props_.CellPadding))});
}

TLayout TTablePropsForm::MakeBordersPage(bool cellsSelected) {
  // The flag serves as the index: false selects the whole table, true the selected cells. The box
  // must exist before GetLook is called below.
  scope_ = new TChoiceBox(this, {"Tout le tableau", "Cellules sélectionnées"}, cellsSelected);
  preset_ = new TChoiceBox(this, {}, Unset);
  for (const char* name : BorderPresets) preset_->Items.Add(name);
  // Added last, which gives it the index OwnChoice.
  preset_->Items.Add("Trait par trait");
  preset_->OnChange = [this](TComponent*) {
    lineByLine_ = preset_->GetItemIndex() == OwnChoice;
    penFirst_ = false;
    // A newly chosen type starts afresh: earlier ticks no longer decide which lines the next pen
    // changes. "Trait par trait" itself leaves the lines alone, as DrawPreset ignores it.
    ticked_ = {};
    DrawPreset();
  };

  const auto& given = GetLook().Lines;
  const auto visible =
      std::find_if(given.begin(), given.end(), [](const TBorder& border) { return border.IsVisible(); });
  // The pen starts as the first visible line of the chosen scope, or as a single line of 10 twips
  // if there is none. A later change of scope does not alter it.
  const TBorder pen = visible != given.end() ? *visible : TBorder{UsualLineWidth, bsSingle};
  const auto differs = [&](int32_t TBorder::*property) {  // then the field is empty
    return std::ranges::any_of(
        given, [&](const TBorder& border) { return border.IsVisible() && border.*property != pen.*property; });
  };
  lineWidth_ = new TChoiceBox(this, {}, Unset);
  for (const char* name : BorderWidths) lineWidth_->Items.Add(name);
  // The list is ascending, and the next entry that is at least as wide is taken: 12 twips select
  // 15. The last entry is left out of the search, so that 200 twips end on 120 and not behind the
  // array.
  const auto width = std::lower_bound(LineWidths, std::end(LineWidths) - 1, pen.Width) - LineWidths;
  lineWidth_->SetItemIndex(differs(&TBorder::Width) ? -1 : static_cast<int>(width));
  lineColor_ = new TColorBox(this, differs(&TBorder::Color) ? Unset : pen.Color, "Automatique");
  for (TComboBox* box : std::initializer_list<TComboBox*>{scope_, preset_, lineWidth_, lineColor_})
    box->SetWidth(ScaleDialogUnit(170));
  lineWidth_->OnChange = [this](TComponent*) {
    // Only the width is handed on, so lines of different colours keep them; the colour box below
    // does the same for lines of different widths.
    PenChosen([width = GetPen().Width](TBorder& line) { line.Width = width; });
  };
  lineColor_->OnChange = [this](TComponent*) {
    PenChosen([color = GetPen().Color](TBorder& line) { line.Color = color; });
  };

  constexpr const char* captions[] = {"À &gauche", "En &haut",          "À &droite",
                                      "En &bas",   "Entre les l&ignes", "Entre les col&onnes"};
  std::vector<TLayout> boxes;
  for (size_t line = 0; line < BlockLineCount; line++) {
    boxes.emplace_back(lines_[line] = AddCheck(captions[line]));
    lines_[line]->OnClick = [this, line](TComponent*) { LineTicked(line, lines_[line]->GetChecked()); };
  }
  sample_ = new TBordersSample(this);
  // A click removes a line only if it already looks like the pen. With a pen of 15 twips, a line
  // of 10 first becomes 15 wide, and the second click takes it away.
  sample_->OnLineClick = [this](size_t line) { LineTicked(line, GetLook().Lines[line] != GetPen()); };
  return InColumn({InGrid(2, {Label("&Appliquer à :"), scope_, Label("&Type :"), preset_, Label("&Largeur du trait :"),
                              lineWidth_, Label("&Couleur du trait :"), lineColor_}),
                   InGroup("Traits", InRow({InColumn(std::move(boxes)), sample_}))});
}

void TTablePropsForm::EnableFields() {
  // These states are more than looks: GetProps skips the indent and the height while their fields
  // are disabled.
  percent_->SetEnabled(relative_->GetChecked());
  width_->SetEnabled(fixed_->GetChecked());
  leftEdge_->SetEnabled(alignment_->GetProperty() == 0);
  height_->SetEnabled(heightRule_->GetProperty() != hrAutomatic);
}

TBorder TTablePropsForm::GetPen() const {
  const TDocColor color = lineColor_->GetProperty();
  const int width = lineWidth_->GetItemIndex();
  // Empty fields fall back to 10 twips and the automatic colour, so a newly drawn line has
  // definite values even where the existing ones differ.
  return {width < 0 ? UsualLineWidth : LineWidths[width], bsSingle, color == Unset ? AutoColor : color, 0};
}

// Both are sets of lines.
void TTablePropsForm::SetLines(unsigned which, unsigned on) {
  // Without this, filling the check boxes in ShowBorders could redraw lines with the current pen
  // and call ShowBorders again.
  if (showing_) return;
  for (size_t line = 0; line < BlockLineCount; line++) {
    // The first set says which lines are touched, the second which of those get the pen; touched
    // lines outside the second are cleared. For the preset 0b011010 all six are touched, three are
    // drawn and three emptied.
    if (which >> line & 1) GetLook().Lines[line] = on >> line & 1 ? GetPen() : TBorder();
  }
  ShowBorders();
}

void TTablePropsForm::LineTicked(size_t line, bool on) {
  if (showing_) return;
  // If the pen was chosen first, it already belongs to this line, so the tick is not kept as one
  // that still waits for a pen.
  if (!penFirst_) ticked_.Tick(line, on);
  // All bits may be on here because only the bit of this line is touched.
  SetLines(1u << line, on ? ~0u : 0);
}

void TTablePropsForm::PenChosen(const std::function<void(TBorder& line)>& change) {
  // In line by line mode without a ticked line, the pen is meant for lines still to come and the
  // existing ones stay. This holds until a type is chosen from the list again.
  penFirst_ |= lineByLine_ && ticked_.None();
  if (penFirst_) return;
  const unsigned which = ticked_.TakePen();
  for (size_t line = 0; line < BlockLineCount; line++) {
    TBorder& border = GetLook().Lines[line];
    // A new width or colour never makes an absent line appear.
    if (which >> line & 1 && border.IsVisible()) change(border);
  }
  ShowBorders();
}

void TTablePropsForm::DrawPreset() {
  const int preset = preset_->GetItemIndex();
  // No selection and "Trait par trait" have no set of lines and change nothing. Any other type
  // replaces the whole look, including lines that were drawn one by one.
  if (preset >= 0 && preset < OwnChoice) SetLines(~0u, PresetLines[preset]);
}

// A type is shown while all of its lines are alike; another pen then changes them all.
void TTablePropsForm::ShowBorders() {
  showing_ = true;
  // The shading is copied first, as the sample below draws from props_ and not from the colour
  // boxes.
  props_.TableLook.Shading = tableShading_->GetProperty();
  props_.CellsLook.Shading = cellsShading_->GetProperty();
  const TBlockLook& look = GetLook();
  unsigned possible = 0, drawn = 0;
  const TBorder* first = nullptr;
  bool alike = true;
  for (size_t line = 0; line < BlockLineCount; line++) {
    const TBorder& border = look.Lines[line];
    lines_[line]->SetEnabled(look.Has[line]);
    lines_[line]->SetState(!look.Has[line]         ? cbUnchecked
                           : border.Style == Unset ? cbGrayed
                           : border.IsVisible()    ? cbChecked
                                                   : cbUnchecked);
    // Lines that the block does not have must not count, or a single cell could never match a type
    // with inner lines.
    if (!look.Has[line]) continue;
    possible |= 1u << line;
    alike &= border.Style != Unset;
    if (!border.IsVisible()) continue;
    drawn |= 1u << line;
    // Each visible line is compared with the visible one before it, which is enough to find out
    // whether all are equal.
    alike &= !first || *first == border;
    first = &border;
  }
  // Types are compared only in the lines that can exist. In a block without inner lines, 0b001111
  // and 0b111111 both shrink to 0b001111, and the earlier one is shown.
  const auto preset = std::find_if(std::begin(PresetLines), std::end(PresetLines),
                                   [&](unsigned lines) { return (lines & possible) == drawn; });
  preset_->SetItemIndex(alike && !lineByLine_ ? static_cast<int>(preset - PresetLines) : OwnChoice);
  // The pointer is renewed each time because the scope may have changed between the table and the
  // cells.
  sample_->Shown = &look;
  sample_->Invalidate();
  showing_ = false;
}

TTableProps TTablePropsForm::GetProps() const {
  // The copy brings the borders along, which no control holds, and the values of fields that are
  // skipped below.
  TTableProps props = props_;
  if (fixed_->GetChecked()) {
    props.PreferredWidth = 0;
    props.Width = width_->GetTwips();
  } else if (percent_->GetValue() != MulDiv(props.PreferredWidth, 1, Percent)) {
    props.PreferredWidth = percent_->GetValue() * Percent;
  }
  props.Alignment = alignment_->GetProperty();
  if (leftEdge_->GetEnabled()) props.LeftEdge = leftEdge_->GetTwips();
  props.HeightRule = heightRule_->GetProperty();
  if (height_->GetEnabled()) props.Height = height_->GetTwips();
  props.KeepTogether = keepTogether_->GetProperty();
  props.HeaderRow = headerRow_->GetProperty();
  props.ColumnWidth = columnWidth_->GetTwips();
  props.VertAlign = vertAlign_->GetProperty();
  for (size_t side = 0; side < padding_.size(); side++) {
    props.Padding[side] = padding_[side]->GetTwips();
    props.CellPadding[side] = cellPadding_[side]->GetTwips();
  }
  props.TableLook.Shading = tableShading_->GetProperty();
  props.CellsLook.Shading = cellsShading_->GetProperty();
  return props;
}

}  // namespace

bool EditTableProps(TTableProps& props, bool cellsSelected) {
  // Kept between calls, also after a cancelled dialog, so that the next one opens on the page last
  // used.
  static int lastPage = 0;
  TTablePropsForm form(props, cellsSelected);
  form.Pages->SetActivePageIndex(lastPage);
  const bool confirmed = form.ShowModal() == mrOk;
  lastPage = form.Pages->GetActivePageIndex();
  // The caller's properties change only here; after a cancel they are as they were.
  if (confirmed) props = form.GetProps();
  return confirmed;
}
