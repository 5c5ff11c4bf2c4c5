// The dialog of styles: what each looks like, and making, changing, renaming and deleting them. All changes reach the
// document together, as one action, when the dialog closes.
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/FormatFields.h"
#include "ui/framework/MessageBoxes.h"

namespace {

// Edits the styles held in Change and leaves the document's styles to EditStyles, which runs after
// the form closes. A style is known by its index in Change.Styles; the list boxes are sorted by
// name and carry that index as the object of each entry, so a row number must not be used in its
// place.
class TStylesForm : public TStdDlgForm {
 public:
  explicit TStylesForm(TDoc& doc);
  TStyleChange Change;
  bool IsChanged() const { return changed_; }

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  // Gives the index in Change.Styles, not the row, or -1 when nothing is selected.
  int GetIndex() const {
    return static_cast<int>(list_->GetItemIndex() < 0 ? -1 : const_cast<TListBox*>(list_)->GetSelectedObject());
  }
  TStyle* GetStyle() { return GetIndex() < 0 ? nullptr : Change.Styles[GetIndex()]; }
  TButton* AddButton(const char* caption, void (TStylesForm::*action)());
  void FillLists(int select);
  void ShowStyle();
  void StyleChanged();
  void NewStyle();
  void EditFont();
  void EditParagraph();
  void RenameStyle();
  void DeleteStyle();
  bool AskName(std::string_view title, std::u16string& name);

  TDoc& doc_;
  // changed_ decides in EditStyles whether the styles are handed over. showing_ is set while
  // ShowStyle fills the boxes, so that their OnChange handlers do not take this for the user's
  // choice.
  bool changed_ = false, showing_ = false;
  TListBox* list_;
  TComboBox *basedOn_, *next_;
  TLabel* description_;
  TFormatSample* sample_;
  TButton *rename_, *delete_;
};

TStylesForm::TStylesForm(TDoc& doc) : Change(doc.Styles), doc_(doc) {
  SetCaption("Styles");
  DlgButtons->Buttons = 1 << dbOk | 1 << dbApply | 1 << dbCancel;
  list_ = new TListBox(this);
  list_->SetSize(ScaleDialogUnit(200), ScaleDialogUnit(330));
  list_->OnClick = [this](TComponent*) { ShowStyle(); };
  // A double click presses the Apply button, so it chooses the style as well as closing on it
  // would.
  list_->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbApply]->Click(); };
  basedOn_ = new TComboBox(this);
  next_ = new TComboBox(this);
  for (TComboBox* box : {basedOn_, next_}) {
    box->SetStyle(csDropDownList);
    box->SetWidth(ScaleDialogUnit(260));
  }
  basedOn_->OnChange = [this](TComponent*) {
    TStyle* style = GetStyle();
    if (showing_ || !style) return;
    // The entry for no style carries -1, which is stored as it is; elsewhere a negative BasedOn
    // means no base.
    style->BasedOn = static_cast<int32_t>(basedOn_->GetSelectedObject());
    StyleChanged();
  };
  next_->OnChange = [this](TComponent*) {
    TStyle* style = GetStyle();
    if (showing_ || !style) return;
    style->NextStyle = static_cast<int32_t>(next_->GetSelectedObject());
    changed_ = true;
  };
  sample_ = new TFormatSample(this);
  sample_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(130));
  description_ = new TNonDlgLabel(this);
  description_->SetAutoSize(false);
  description_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(76));

  auto* create = AddButton("&Nouveau...", &TStylesForm::NewStyle);
  rename_ = AddButton("&Renommer...", &TStylesForm::RenameStyle);
  delete_ = AddButton("&Supprimer", &TStylesForm::DeleteStyle);
  auto* font = AddButton("&Police...", &TStylesForm::EditFont);
  auto* paragraph = AddButton("Para&graphe...", &TStylesForm::EditParagraph);
  Arrange(InRow({InColumn({Label("S&tyles :"), list_}),
                 InColumn({InGrid(2, {Label("&Basé sur :"), basedOn_, Label("Style du paragraphe s&uivant :"), next_}),
                           InRow({font, paragraph}), sample_, description_, InRow({create, rename_, delete_})})}));
  // When the caret's paragraph format gives no single style, the form starts with style 0.
  FillLists(doc.CaretParFormat[ppStyle] == Unset ? 0 : doc.CaretParFormat[ppStyle]);
  SetActiveControl(list_);
}

TButton* TStylesForm::AddButton(const char* caption, void (TStylesForm::*action)()) {
  auto* button = new TButton(this);
  button->SetCaption(caption);
  button->SetSize(ScaleDialogUnit(100), ScaleDialogUnit(25));
  button->OnClick = [this, action](TComponent*) { (this->*action)(); };
  return button;
}

// Rebuilds both lists in the order of the names; select is a style index and not a row.
void TStylesForm::FillLists(int select) {
  std::vector<int> order;
  for (int i = 0; i < Change.Styles.Count(); ++i) order.push_back(i);
  std::sort(order.begin(), order.end(), [this](int a, int b) {
    return CompareTextW(Change.Styles[a]->DisplayName, Change.Styles[b]->DisplayName) < 0;
  });
  list_->Items.BeginUpdate();
  list_->Items.Clear();
  for (const int index : order) list_->Items.AddObjectW(Change.Styles[index]->DisplayName, index);
  list_->Items.EndUpdate();
  next_->Items.Clear();
  // Must be filled before ShowStyle runs, which takes the names and their order for basedOn_ from
  // this box.
  for (const int index : order) next_->Items.AddObjectW(Change.Styles[index]->DisplayName, index);
  list_->SelectObject(select);
  ShowStyle();
}

void TStylesForm::ShowStyle() {
  const TStyle* style = GetStyle();
  // Only styles with the id siUser can be renamed or deleted; with no style selected both buttons
  // are off too.
  rename_->SetEnabled(style && style->Id == siUser);
  delete_->SetEnabled(style && style->Id == siUser);
  if (!style) return;
  showing_ = true;
  const int index = GetIndex();
  basedOn_->Items.Clear();
  basedOn_->Items.AddObject("(aucun style)", -1);
  for (int i = 0; i < next_->Items.Count(); ++i) {
    const int base = static_cast<int>(next_->Items.GetObject(i));
    // CanBaseOn decides which styles may serve as the base of this one. The present base is listed
    // in any case, so that the box has an entry to select.
    if (base == style->BasedOn || Change.Styles.CanBaseOn(index, base))
      basedOn_->Items.AddObjectW(next_->Items.GetW(i), base);
  }
  basedOn_->SelectObject(style->BasedOn);
  // A negative NextStyle is shown as the style itself.
  next_->SelectObject(style->NextStyle < 0 ? index : style->NextStyle);
  TCharFormat charFormat;
  TParFormat parFormat;
  style->ResolveFormat(&charFormat, &parFormat);
  sample_->ShowPar(charFormat, parFormat);
  description_->SetCaption(style->GetDescription(true));
  showing_ = false;
}

// For changes that alter the look: the style is reported to Change, then the sample, the
// description and the possible bases are worked out again.
void TStylesForm::StyleChanged() {
  changed_ = true;
  Change.Changed(GetIndex());
  ShowStyle();
}

// On entry name holds the proposal or the present name, and it changes only when a valid new one
// is accepted. After a warning the same form is shown again with what was typed.
bool TStylesForm::AskName(std::string_view title, std::u16string& name) {
  class TNameForm : public TStdDlgForm {
   public:
    TNameForm(std::string_view title, std::u16string_view name) {
      SetCaption(title);
      Name = new TEdit(this);
      Name->SetWidth(ScaleDialogUnit(260));
      Name->SetTextW(name);
      Arrange(InColumn({Label("&Nom du style :"), Name}));
    }
    TEdit* Name;
  } form(title, name);
  while (form.ShowModal() == mrOk) {
    std::u16string typed = form.Name->GetTextW();
    TrimSpacesW(typed);
    // An unchanged name is accepted before the other tests, since FindStyle would find the very
    // style being renamed. RenameStyle then sees that nothing differs and stops.
    if (typed == name) return true;
    if (typed.empty() || typed.find_first_of(u";,") != std::u16string::npos) {
      ShowWarning("Le nom d'un style ne peut être vide, ni contenir de virgule ou de point-virgule.");
    } else if (Change.Styles.FindStyle(typed) >= 0) {
      ShowWarning("Un style porte déjà ce nom.");
    } else {
      name = typed;
      return true;
    }
  }
  return false;
}

// A new style begins as the selected one.
void TStylesForm::NewStyle() {
  std::u16string name = Change.Styles.MakeUniqueName();
  if (!AskName("Nouveau style", name)) return;
  // Read before FillLists moves the selection to the new style; with nothing selected it is -1,
  // and the style has no base.
  const int base = GetIndex();
  TStyle* style = Change.Styles.NewStyle();
  // The new style is taken to be the last one, and this index is used for all references to it
  // below.
  const int index = Change.Styles.Count() - 1;
  style->StoredName = style->DisplayName = name;
  style->BasedOn = base;
  // The style follows itself, and its paragraph format names its own index, as EditParagraph also
  // makes sure of.
  style->NextStyle = index;
  style->ParFormat.Set(ppStyle, index);
  changed_ = true;
  FillLists(index);
}

void TStylesForm::RenameStyle() {
  TStyle* style = GetStyle();
  if (!style) return;
  std::u16string name = style->DisplayName;
  if (!AskName("Renommer le style", name) || name == style->DisplayName) return;
  style->StoredName = style->DisplayName = name;
  StyleChanged();
  // The new name can move the style to another row, so both lists are sorted again; its index,
  // read before they are cleared, stays the same.
  FillLists(GetIndex());
}

void TStylesForm::DeleteStyle() {
  const TStyle* style = GetStyle();
  if (!style || ShowMessageBox("Supprimer le style \"" + WideToUtf8(style->DisplayName) + "\" ?", bkConfirmation,
                               bbYes | bbNo) != mrYes)
    return;
  // Both numbers are taken now, because style must not be read once DeleteStyle has run.
  const int index = GetIndex(), base = style->BasedOn;
  // Reported before the deletion, while the index still belongs to this style.
  Change.Changed(index);
  Change.Styles.DeleteStyle(index);
  changed_ = true;
  // Selects the former base, allowing for the indices that moved down: after deleting 5, a base of
  // 7 is now 6, a base of 2 stays 2, and no base gives style 0.
  FillLists(base < 0 ? 0 : base > index ? base - 1 : base);
}

// The dialogs show the whole format; the style keeps what differs from its base.
void TStylesForm::EditFont() {
  TStyle* style = GetStyle();
  if (!style) return;
  TCharFormat format, base = DefaultCharFormat();
  style->ResolveFormat(&format, nullptr);
  if (!EditCharFormat(doc_, format)) return;
  // Without a base style the comparison is made with the default format, which base holds from the
  // start.
  if (style->BasedOn >= 0) Change.Styles[style->BasedOn]->ResolveFormat(&base, nullptr);
  // Properties equal to the base are unset, so they go on following it: if the base has size 12
  // and the dialog returns size 12 in bold, only the bold stays in the style.
  UnsetEqualCharProps(format, base);
  style->CharFormat = format;
  StyleChanged();
}

void TStylesForm::EditParagraph() {
  TStyle* style = GetStyle();
  if (!style) return;
  TParFormat format, base = DefaultParFormat();
  style->ResolveFormat(nullptr, &format);
  if (!EditParFormat(doc_, format)) return;
  if (style->BasedOn >= 0) Change.Styles[style->BasedOn]->ResolveFormat(nullptr, &base);
  UnsetEqualParProps(format, base);
  // Set after the comparison with the base, so that the style's own index is there whatever was
  // unset.
  format.Set(ppStyle, GetIndex());
  style->ParFormat = format;
  StyleChanged();
}

void TStylesForm::DlgButtonClick(TComponent* sender, int button) {
  // Only notes the style to apply; EditStyles acts on it after the form has closed with mrOk.
  if (button == dbApply) Change.ApplyStyle = GetIndex();
}

}  // namespace

void EditStyles(TDoc& doc) {
  TStylesForm form(doc);
  if (form.ShowModal() != mrOk) return;
  if (form.IsChanged()) {
    // Change goes over as a whole, with ApplyStyle in it, so the edits and the applied style are
    // passed in one call.
    doc.Do.ModifyStyles(std::move(form.Change));
  } else if (form.Change.ApplyStyle >= 0) {
    // Reached when no style was edited; a negative ApplyStyle means that none was chosen, and the
    // document is left alone.
    doc.Do.ApplyStyle(form.Change.ApplyStyle);
  }
}
