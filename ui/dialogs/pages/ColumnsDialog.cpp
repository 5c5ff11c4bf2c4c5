/*
 * Lets the user set the number, widths and spacing of columns and applies them to the chosen
 * sections. All edits go into one working format: a control's handler, wrapped by Changing, alters
 * it, and Refresh then writes it back to the other controls and the sample. A flag keeps the
 * handlers quiet while Refresh sets the controls. GetFormat hands out a fitted copy and leaves the
 * working format alone; ShowColumnsDialog compares such copies from before and after to see
 * whether there is anything to apply.
 */
#include "ui/dialogs/pages/ColumnsDialog.h"

#include "commands/CommandTable.h"
#include "document/view/SelectedSections.h"
#include "editing/Actions.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/ObjectCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/TileGrid.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr int ShownRows = 3;
// Columns is either a plain count or one of the two Narrow constants, which MakeColumnsPreset
// takes in the same argument.
constexpr struct {
  const char* Name;
  int Columns;
} Presets[] = {{"&Une", 1}, {"&Deux", 2}, {"T&rois", 3}, {"&Gauche", NarrowLeftColumn}, {"Dr&oite", NarrowRightColumn}};

class TColumnEditForm : public TQuestionForm {
 public:
  explicit TColumnEditForm(TDoc& doc);
  TApplyScope GetScope() const { return TApplyScope(scope_->Items.GetObject(scope_->GetItemIndex())); }
  TSectionFormat GetFormat() const;
  bool ValidateFields() override;

 private:
  struct TRow {
    TLabel* Number;
    TLengthEdit *Width, *Spacing;
  };
  TLayout AddPreset(size_t index);
  TLayout AddRows();
  void DrawPreset(TCanvas& canvas, RECT rect, int columns);
  bool HasPreset(int columns) const;
  // What a control does to the format. It keeps its own text while the others follow.
  TNotifyEvent Changing(std::function<void()> change);
  void ChoosePreset(int columns);
  void SetCount(int count);
  void SplitEqually();
  int32_t RoomBeside(int column) const;
  void Resize(size_t row, int32_t TColumn::*part, int32_t length);
  void Refresh(const TComponent* changed = nullptr);
  // A mixed EqualWidth, which is Unset, counts as not equal here, so the rows then edit each
  // column by itself.
  bool IsEqual() const { return format_.EqualWidth == 1; }
  TColumn& ColumnOf(size_t row) { return format_.Columns[static_cast<size_t>(first_) + row]; }

  const TPageSetup page_;
  // format_ is what the handlers edit, with Unset for a mixed value. shown_ is the fitted copy
  // that the sample reads through a pointer, so it has to be a member and not a local of Refresh.
  TSectionFormat format_, shown_;
  int first_ = 0;  // the column of the first row
  bool refreshing_ = false;
  std::array<TTileGrid*, std::size(Presets)> presets_{};
  std::array<TRow, ShownRows> rows_{};
  std::array<TLabel*, 3> headings_{};
  TUpDownEdit* count_;
  TPropertyBox *line_, *equal_;
  TScrollBarEx* bar_;
  TComboBox* scope_;
  TPageSample* sample_;
};

// True when the selection starts at a section break and ends just behind it or at the start of the
// next paragraph. For a break at offset 12 of paragraph 4, the end may be {4, 13} or {5, 0}.
bool IsSectionBreakSelected(TDoc& doc) {
  if (!doc.HasSingleSelection()) return false;
  const TDocPos start = doc.Selection[0].Start, end = doc.Selection[0].End;
  const bool alone = end == TDocPos{start.Par, start.Offset + 1} || end == TDocPos{start.Par + 1, 0};
  return alone && doc.Pars[start.Par]->GetChar(start.Offset) == scSectionBreak;
}

TColumnEditForm::TColumnEditForm(TDoc& doc)
    : TQuestionForm("Colonnes"), page_(GetCaretPageSetup(doc)), format_(GetCommonSectionFormat(doc)) {
  HelpContext = htColumns;
  count_ = AddNumber(1, 1, TSectionFormat::MaxColumns);
  // A number that is not valid, as may happen while typing, leaves the format as it is.
  count_->OnValChange = Changing([this] {
    if (count_->IsValid()) SetCount(count_->GetValue());
  });
  line_ = new TPropertyBox(this, "Ligne &séparatrice", format_.SeparatorLine);
  line_->OnClick = Changing([this] { format_.SeparatorLine = line_->GetProperty(); });
  equal_ = new TPropertyBox(this, "Largeurs de colonne iden&tiques", format_.EqualWidth);
  // SplitEqually writes the equal widths into the single columns, so that when the box is cleared
  // the user starts from the widths seen until then.
  equal_->OnClick = Changing([this] {
    format_.EqualWidth = equal_->GetProperty();
    SplitEqually();
  });
  scope_ = new TComboBox(this);
  scope_->SetStyle(csDropDownList);
  scope_->SetWidth(ScaleDialogUnit(200));
  TApplyScope preferred = apThisSection;
  const bool oneSection = IsSectionBreakSelected(doc);  // the one that it ends
  // With a section break selected, the list holds this section alone and is disabled. Otherwise
  // GetApplyScopes also settles preferred, which is selected after the loop.
  for (const TApplyScope scope :
       oneSection ? std::vector{preferred} : GetApplyScopes(doc, ~(1u << apFromHere), preferred)) {
    scope_->Items.AddObject(ApplyScopeNames[scope], scope);
  }
  scope_->SetEnabled(!oneSection);
  scope_->SelectObject(preferred);
  sample_ = new TPageSample(this);
  sample_->SetSize(ScaleDialogUnit(130), ScaleDialogUnit(160));
  sample_->Miniature = {.PageSetup = page_, .Section = &shown_};

  std::vector<TLayout> presets;
  for (size_t i = 0; i < presets_.size(); i++) presets.push_back(AddPreset(i));
  Arrange(InColumn({InGroup("Prédéfinies", InRow(std::move(presets))),
                    InRow({Label("&Nombre de colonnes :"), count_, line_}),
                    InRow({InGroup("Largeur et espacement", AddRows()), InGroup("Aperçu", sample_)}),
                    InRow({Label("Appl&iquer :"), scope_})}));
  Refresh();
  SetActiveControl(count_);
}

TLayout TColumnEditForm::AddPreset(size_t index) {
  const int columns = Presets[index].Columns;
  TTileGrid* tile = presets_[index] = new TTileGrid(this, 1, 1, {ScaleDialogUnit(72), ScaleDialogUnit(48)});
  // Entering a tile already chooses its preset through OnEnter, so tabbing through the dialog must
  // not stop here. The letter in the label still leads to the tile through SetFocusControl.
  tile->SetTabStop(false);
  tile->OnDrawTile = [=, this](int, const RECT& rect) { DrawPreset(tile->Canvas, rect, columns); };
  tile->OnChange = tile->OnEnter = Changing([=, this] { ChoosePreset(columns); });
  tile->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
  TLabel* name = Label(Presets[index].Name);
  name->SetFocusControl(tile);
  return InColumn({name, tile});
}

TLayout TColumnEditForm::AddRows() {
  headings_ = {Label("Col n° :"), Label("&Largeur :"), Label("&Espacement :")};
  std::vector<TLayout> grid(headings_.begin(), headings_.end());
  for (size_t i = 0; i < rows_.size(); i++) {
    TRow& row = rows_[i] = {Label("00"), new TLengthEdit(this, 0, 0, page_.TextWidth()),
                            new TLengthEdit(this, 0, 0, page_.TextWidth())};
    // With equal widths, the spacing takes what the columns leave, shared among the gaps. With
    // 9000 twips of text and three columns of 2800, it is (9000 - 8400) / 2 = 300; columns that
    // are too wide give 0. The test for more than one column also prevents a division by zero.
    row.Width->OnValChange = Changing([this, i] {
      const int32_t width = rows_[i].Width->GetTwips(), count = format_.ColumnCount;
      if (!IsEqual()) Resize(i, &TColumn::Width, width);
      if (IsEqual() && count > 1) format_.ColumnSpacing = std::max(0, page_.TextWidth() - width * count) / (count - 1);
    });
    row.Spacing->OnValChange = Changing([this, i] {
      const int32_t spacing = rows_[i].Spacing->GetTwips();
      if (IsEqual())
        format_.ColumnSpacing = spacing;
      else
        Resize(i, &TColumn::Spacing, spacing);
    });
    grid.insert(grid.end(), {row.Number, row.Width, row.Spacing});
  }
  headings_[1]->SetFocusControl(rows_[0].Width);
  headings_[2]->SetFocusControl(rows_[0].Spacing);
  bar_ = new TScrollBarEx(this);
  // The extra row height stands for the headings above the rows.
  bar_->SetSize(GetSystemMetrics(SM_CXVSCROLL), (ShownRows + 1) * rows_[0].Width->GetHeight());
  bar_->OnScroll = Changing([this] { first_ = bar_->GetPosition(); });
  return InColumn({InRow({InGrid(3, std::move(grid)), bar_}), equal_});
}

// Stripes for the lines of each column.
void TColumnEditForm::DrawPreset(TCanvas& canvas, RECT rect, int columns) {
  const TLook& look = Look();
  FillRoundRect(canvas.GetHandle(), rect, look.Radius, look.Field, look.Border);
  InflateRect(&rect, -LookPixels(10), -LookPixels(8));
  const TSectionFormat preset = MakeColumnsPreset(columns, page_);
  // Turns a distance in the text into pixels of the tile: with 9000 twips of text and 60 pixels,
  // 4500 lands 30 pixels from the left edge.
  const auto place = [&](int32_t x) { return rect.left + MulDiv(x, rect.right - rect.left, page_.TextWidth()); };
  for (int column = 0; column < preset.ColumnCount; column++) {
    const TColumnExtent extent = GetColumnExtent(preset, page_, column);
    for (int y = rect.top; y < rect.bottom; y += 3 * look.Line) {
      canvas.FillRectWithColor(look.GrayText,
                               {place(extent.Start), y, place(extent.Start + extent.Width), y + look.Line});
    }
  }
}

// For one column the count alone decides, whatever widths or spacing are left in the format. For
// unequal columns the spacing of the second is not compared, only its width.
bool TColumnEditForm::HasPreset(int columns) const {
  const TSectionFormat preset = MakeColumnsPreset(columns, page_);
  if (format_.ColumnCount != preset.ColumnCount || columns == 1) return format_.ColumnCount == preset.ColumnCount;
  if (format_.EqualWidth != preset.EqualWidth) return false;
  return IsEqual() ? format_.ColumnSpacing == preset.ColumnSpacing
                   : format_.Columns[0] == preset.Columns[0] && format_.Columns[1].Width == preset.Columns[1].Width;
}

// --- Changes

TNotifyEvent TColumnEditForm::Changing(std::function<void()> change) {
  // Setting a control in Refresh can call its handler again. Returning early keeps that from
  // altering format_ halfway and from starting another Refresh.
  return [this, change = std::move(change)](TComponent* sender) {
    if (refreshing_) return;
    change();
    Refresh(sender);
  };
}

void TColumnEditForm::ChoosePreset(int columns) {
  // The preset replaces the whole format, so the separator line, which the user sets apart from
  // it, is carried across.
  const int32_t line = format_.SeparatorLine;
  format_ = MakeColumnsPreset(columns, page_);
  format_.SeparatorLine = line;
}

void TColumnEditForm::SetCount(int count) {
  if (count == 1) return ChoosePreset(1);
  // A mixed spacing cannot be reckoned with, so it gives way to the default one before any widths
  // are worked out.
  if (format_.ColumnSpacing == Unset) format_.ColumnSpacing = TSectionFormat().ColumnSpacing;
  // std::exchange stores the new count and returns the old one. Going from 2 to 4 columns splits
  // the text equally, while going from 4 to 2 keeps the first two widths for FitColumnsToTextWidth
  // to work on.
  if (std::exchange(format_.ColumnCount, count) < count) SplitEqually();
  FitColumnsToTextWidth(format_, page_);
}

// Takes from the text width each spacing but the last and each width but that of the given column.
// With 9000 twips, widths of 3000 and 2000 and spacings of 500, the third column has 9000 - 3500 -
// 2500 = 3000. For -1 no column is spared, so a negative result tells by how much the columns are
// too wide.
int32_t TColumnEditForm::RoomBeside(int column) const {
  int32_t room = page_.TextWidth();
  for (int i = 0; i < format_.ColumnCount; i++) {
    const TColumn& other = format_.Columns[static_cast<size_t>(i)];
    room -= (i == column ? 0 : other.Width) + (i == format_.ColumnCount - 1 ? 0 : other.Spacing);
  }
  return room;
}

// The last column takes what the others leave; for another width of its own the one before it gives way.
void TColumnEditForm::Resize(size_t row, int32_t TColumn::*part, int32_t length) {
  const int last = format_.ColumnCount - 1, changed = first_ + static_cast<int>(row);
  // With a single column the follower is -1 and nothing else is resized.
  const int follower = changed == last ? last - 1 : last;
  ColumnOf(row).*part = length;
  // The width stops at 0 when there is no room left. The columns are then still too wide together,
  // which ValidateFields finds on OK.
  if (follower >= 0) format_.Columns[static_cast<size_t>(follower)].Width = std::max(0, RoomBeside(follower));
}

bool TColumnEditForm::ValidateFields() {
  if (!TQuestionForm::ValidateFields()) return false;
  // Only columns with widths of their own are measured; a mixed count and equal or mixed widths
  // pass.
  if (format_.ColumnCount == Unset || format_.EqualWidth != 0 || RoomBeside(-1) >= 0) return true;
  ShowWarning("Les colonnes et leurs espacements sont plus larges que le texte (" +
              FormatMeasurement(page_.TextWidth()) + ").");
  rows_[0].Width->SetFocus();
  return false;
}

void TColumnEditForm::SplitEqually() {
  // The extents are worked out from a copy with EqualWidth set. This leaves the user's own setting
  // in format_ alone, and overwriting its columns in the loop cannot disturb the extents still to
  // come.
  TSectionFormat equal = format_;
  equal.EqualWidth = 1;
  for (int i = 0; i < format_.ColumnCount; i++) {
    const TColumnExtent extent = GetColumnExtent(equal, page_, i);
    format_.Columns[static_cast<size_t>(i)] = {extent.Width, extent.Spacing};
  }
}

void TColumnEditForm::Refresh(const TComponent* changed) {
  const TValueScope refreshing(refreshing_, true);
  const bool mixed = format_.ColumnCount == Unset;
  const int count = mixed ? 0 : format_.ColumnCount;
  // Equal columns are edited through the first row, so the list goes back to its start. Otherwise
  // the last row stops at the last column: with 5 columns and 3 rows, first_ is at most 2.
  first_ = IsEqual() ? 0 : std::clamp(first_, 0, std::max(0, count - ShownRows));
  for (size_t i = 0; i < presets_.size(); i++) presets_[i]->Show(1, HasPreset(Presets[i].Columns) ? 0 : -1);
  if (changed != count_) {
    if (mixed)
      count_->SetUndefined(true);
    else
      count_->SetValue(count);
  }
  for (const auto& [box, value] : {std::pair(line_, format_.SeparatorLine), std::pair(equal_, format_.EqualWidth)}) {
    box->SetState(value == Unset ? cbGrayed : value ? cbChecked : cbUnchecked);
    box->SetVisible(count != 1);
  }
  // The spacing heading needs two columns, the others one. A mixed count is taken as 0 and hides
  // them all.
  for (TLabel* heading : headings_) heading->SetVisible(count > (heading == headings_[2] ? 1 : 0));
  bar_->SetVisible(count > ShownRows);
  bar_->SetEnabled(!IsEqual());
  bar_->SetScroll(0, std::max(0, count - 1), ShownRows, first_);
  for (int column = first_; const TRow& row : rows_) {
    // Two flags are declared here: exists is column < count, and free is count > 1 together with
    // unequal widths or the first column. Of three equal columns, only the first row can be
    // edited, and its values hold for the others.
    const bool exists = column<count, free = count> 1 && (!IsEqual() || column == 0);
    row.Number->SetCaption(std::to_string(column + 1));
    row.Number->SetVisible(exists);
    row.Width->SetVisible(exists);
    row.Spacing->SetVisible(column < count - 1);
    row.Width->SetEnabled(exists && free);
    row.Spacing->SetEnabled(column < count - 1 && free);
    const TColumnExtent extent = exists ? GetColumnExtent(format_, page_, column) : TColumnExtent();
    if (changed != row.Width) row.Width->SetTwips(extent.Width);
    if (changed != row.Spacing) row.Spacing->SetTwips(extent.Spacing);
    column++;
  }
  // The sample reads shown_ when it paints, so the copy is renewed before Invalidate.
  shown_ = GetFormat();
  sample_->Invalidate();
}

// The kind of section break is not asked for here and stays Unset. Fitting is done on the copy, so
// that it does not alter lengths the user is still typing.
TSectionFormat TColumnEditForm::GetFormat() const {
  TSectionFormat format = format_;
  format.BreakKind = Unset;
  if (format.ColumnCount != Unset) FitColumnsToTextWidth(format, page_);
  return format;
}

// A reason from NeedsText comes first; drEditingHeader is given only when there is none and a
// field is being edited.
TDisabledReason CanSetColumns(const TCommandCall& call) {
  const TDisabledReason reason = NeedsText(call);
  return reason == Enabled && call.Doc().EditedField ? drEditingHeader : reason;
}

}  // namespace

bool ShowColumnsDialog(TDoc& doc) {
  TColumnEditForm form(doc);
  // Taken from the form and not from the document, so that what fitting alone alters does not pass
  // for a change by the user.
  const TSectionFormat before = form.GetFormat();
  const TApplyScope proposed = form.GetScope();
  if (form.ShowModal() != mrOk) return false;
  // An unchanged format is still applied when the user picks another scope than the proposed one,
  // unless that is the selection. So false can also follow an OK that had nothing to apply.
  if (form.GetFormat() == before && (form.GetScope() == proposed || form.GetScope() == apSelection)) return false;
  doc.SetViewMode(vmPageLayout);
  doc.Do.ApplySectionFormat(form.GetScope(), form.GetFormat());
  return true;
}

void AddColumnsCommand() {
  static const TCommand commands[] = {
      {{cmColumns}, CanSetColumns, [](const TCommandCall& call) { ShowColumnsDialog(call.Doc()); }}};
  AddCommands(commands);
}
