// The dialog of styles: what each looks like, and making, changing and deleting them. All changes reach the document
// together, as one action, when the dialog closes.
#include <numeric>

#include "commands/formatting/ListCommands.h"
#include "editing/Actions.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/StyleDialogs.h"
#include "ui/dialogs/keys/OwnKeyDialog.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Answers indexes and leaves the styles in their places, because BasedOn and NextStyle refer to
// styles by index.
std::vector<int> SortByName(const TStyleList& styles) {
  std::vector<int> order(static_cast<size_t>(styles.Count()));
  std::iota(order.begin(), order.end(), 0);
  std::ranges::sort(order,
                    [&](int a, int b) { return CompareTextW(styles[a]->DisplayName, styles[b]->DisplayName) < 0; });
  return order;
}

// What both dialogs have: a working copy of the styles, and a sample with a description of one of them.
class TStyleSheetForm : public TStdDlgForm {
 public:
  // Public because the functions that open the dialogs move it into the document after OK. Until
  // then the document's own styles stay untouched.
  TStyleChange Change;

 protected:
  TStyleSheetForm(TDoc& doc, TStyleChange change) : Change(std::move(change)), doc_(doc) {
    HelpContext = htStyles;
    sample_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(140));
    // The size is fixed, so descriptions of different length don't upset the layout.
    description_->SetAutoSize(false);
    description_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(76));
  }
  TButton* AddButton(const char* caption, std::function<void()> action) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(90), ScaleDialogUnit(25));
    button->OnClick = [action = std::move(action)](TComponent*) { action(); };
    return button;
  }
  // With the list as it will be, whose indents hold.
  void ResolveFormat(const TStyle& style, TCharFormat* charFormat, TParFormat* parFormat) {
    // A copy is resolved, so that the list can be exchanged below without touching the style
    // itself.
    TStyle shown(Change.Styles, style);
    if (style.HasList()) {
      // Change.Lists leads from a list to its changed successor. A style that still names the old
      // one is shown with the new one's indents.
      const auto changed = Change.Lists.find(TAutoList::FromHandle(static_cast<uint32_t>(style.ParFormat[ppList])));
      if (changed != Change.Lists.end()) shown.ParFormat.Set(ppList, static_cast<int32_t>(changed->second->Handle()));
    }
    // Either pointer may be null when only the other format is wanted, as in EditParagraph.
    shown.ResolveFormat(charFormat, parFormat, TStyle::ListIndents);
  }
  // To be called after whatever changes the look of the style shown; the sample doesn't follow by
  // itself.
  void Describe(const TStyle& style) {
    TCharFormat charFormat;
    TParFormat parFormat;
    ResolveFormat(style, &charFormat, &parFormat);
    sample_->ShowPar(charFormat, parFormat);
    description_->SetCaption(style.GetDescription(true));
  }

  TDoc& doc_;
  TFormatSample* const sample_ = new TFormatSample(this);
  TLabel* const description_ = new TNonDlgLabel(this);
};

// ---- One style

class TStyleForm : public TStyleSheetForm {
 public:
  // The form works on its own copy of the change, so that Cancel drops everything done in it,
  // including what its inner dialogs did.
  TStyleForm(TDoc& doc, const TStyleChange& change, int index, std::string_view title);
  bool ValidateFields() override;

 private:
  // Looked up afresh at each call in this form's own copy, never in the document.
  TStyle& Style() { return *Change.Styles[index_]; }
  void EditFont();
  void EditParagraph(const std::function<bool(TParFormat&)>& dialog);
  bool EditTabStops(TParFormat& format);

  const int index_;
  TEdit* name_;
};

TStyleForm::TStyleForm(TDoc& doc, const TStyleChange& change, int index, std::string_view title)
    : TStyleSheetForm(doc, change), index_(index) {
  SetCaption(title);
  name_ = new TEdit(this);
  name_->SetTextW(Style().DisplayName);
  // Only styles made by the user can be renamed; ValidateFields checks the same condition.
  name_->SetEnabled(Style().Id == siUser);
  auto *basedOn = new TComboBox(this), *next = new TComboBox(this);
  for (TComboBox* box : {basedOn, next}) box->SetStyle(csDropDownList);
  // The object -1 is also what BasedOn holds for a style without a base, so it can be selected and
  // stored as it is.
  basedOn->Items.AddObject("(aucun style)", -1);
  // The first entry already carries the style's own index, which is why the loop leaves its name
  // out of this box.
  next->Items.AddObject("(le même)", index);
  for (const int other : SortByName(Change.Styles)) {
    const std::u16string& name = Change.Styles[other]->DisplayName;
    if (other != index) next->Items.AddObjectW(name, other);
    // The present base is listed even if CanBaseOn would refuse it; otherwise the box could not
    // show the style as it is.
    if (other == Style().BasedOn || Change.Styles.CanBaseOn(index, other)) basedOn->Items.AddObjectW(name, other);
  }
  basedOn->SelectObject(Style().BasedOn);
  next->SelectObject(Style().NextStyle < 0 ? index : Style().NextStyle);
  // Another base changes what is inherited, so the sample is drawn again. The next style has no
  // part in the look, and its handler only stores it.
  basedOn->OnChange = [this, basedOn](TComponent*) {
    Style().BasedOn = static_cast<int32_t>(basedOn->GetSelectedObject());
    Describe(Style());
  };
  next->OnChange = [this, next](TComponent*) { Style().NextStyle = static_cast<int32_t>(next->GetSelectedObject()); };

  // Makes a button's action out of a paragraph dialog. The dialog is captured by value because the
  // action outlives this constructor.
  const auto editing = [this](std::function<bool(TParFormat&)> dialog) {
    return [this, dialog] { EditParagraph(dialog); };
  };
  TLayout buttons = InRow({
      AddButton("&Police...", [this] { EditFont(); }),
      AddButton("Para&graphe...", editing([this](TParFormat& format) { return EditParFormat(doc_, format); })),
      AddButton("&Tabulations...", editing([this](TParFormat& format) { return EditTabStops(format); })),
      AddButton("B&ordures...", editing([this](TParFormat& format) { return EditBorders(doc_, format); })),
      AddButton("&Liste...",
                [this] {
                  // The name is taken from the field, as a new one reaches the style only in
                  // ValidateFields.
                  if (EditStyleList(doc_, Change, index_, name_->GetTextW())) Describe(Style());
                }),
  });
  TLabel* key = new TNonDlgLabel(this);
  // A key of 0 means that the style has none.
  const auto showKey = [this, key] { key->SetCaption(Style().HotKey ? HotKeyToText(Style().HotKey) : "Aucun"); };
  showKey();
  TButton* chooseKey = AddButton("&Choisir...", [this, showKey] {
    if (ExecuteOwnKeyDialog(name_->GetTextW(), Style().HotKey, &Change.Styles)) showKey();
  });
  Arrange(InColumn({InGrid(2, {Label("&Nom :"), TLayout(name_).Widening(), Label("&Basé sur :"), basedOn,
                               Label("Style du paragraphe s&uivant :"), next, Label("Raccourci clavier :"),
                               InRow({chooseKey, key})}),
                    std::move(buttons), sample_, description_}));
  SetActiveControl(name_->GetEnabled() ? static_cast<TWinControl*>(name_) : basedOn);
  Describe(Style());
}

// Besides checking, this puts the name into the change and marks the style as changed. An OK
// therefore counts as a change even if nothing was edited.
bool TStyleForm::ValidateFields() {
  std::u16string name = name_->GetTextW();
  TrimSpacesW(name);
  const int owner = Change.Styles.FindStyle(name);
  // A name left as it was, or one that can't be edited, is not checked. A match with the style
  // itself is no conflict.
  if (Style().Id == siUser && name != Style().DisplayName) {
    const bool unfit = name.empty() || name.find_first_of(u";,") != std::u16string::npos;
    if (unfit || (owner >= 0 && owner != index_)) {
      name_->SetFocus();
      ShowWarning(unfit ? "Le nom d'un style ne peut être vide, ni contenir de virgule ou de point-virgule."
                        : "Un style porte déjà ce nom.");
      return false;
    }
    Change.Rename(index_, name);
  }
  Change.Changed(index_);
  return true;
}

// The dialogs show the whole format; the style keeps what differs from its base.
void TStyleForm::EditFont() {
  TCharFormat format, base = DefaultCharFormat();
  Style().ResolveFormat(&format, nullptr);
  if (!EditCharFormat(doc_, format)) return;
  // Without a base, the default format takes its place in the comparison. If the base has size 12
  // and 14 was chosen, the size stays with the style, while whatever equals the base is unset.
  if (Style().BasedOn >= 0) Change.Styles[Style().BasedOn]->ResolveFormat(&base, nullptr);
  UnsetEqualCharProps(format, base);
  // The language is not taken from the dialog: the style keeps its own, set or unset.
  format[cpLanguage] = Style().CharFormat[cpLanguage];
  Style().CharFormat = format;
  Describe(Style());
}

// Only what the user changed becomes the style's own: the rest goes on following its base.
void TStyleForm::EditParagraph(const std::function<bool(TParFormat&)>& dialog) {
  TParFormat before;
  // Resolved by the form and not by the style alone, so that the dialog starts with the indents of
  // a list changed earlier in this session.
  ResolveFormat(Style(), nullptr, &before);
  TParFormat format = before;
  if (!dialog(format)) return;
  // From here on format holds the differences only. They are laid over the style's own properties,
  // so earlier ones that weren't touched remain.
  UnsetEqualParProps(format, before);
  IndentStyleList(Change, index_, format);
  OverrideParProps(Style().ParFormat, format);
  Describe(Style());
}

// The interval belongs to the document and not to a style; passing Unset disables its field in the
// tabs dialog.
bool TStyleForm::EditTabStops(TParFormat& format) {
  int32_t interval = Unset;
  int table = format[ppTabs];
  if (!EditTabs(doc_, interval, table)) return false;
  format.Set(ppTabs, table);
  return true;
}

// ---- All styles

class TStylesForm : public TStyleSheetForm {
 public:
  explicit TStylesForm(TDoc& doc);

 protected:
  void DlgButtonClick(TComponent*, int button) override {
    // Only noted here. EditStyles passes it on to the document once the dialog has closed.
    if (button == dbApply) Change.ApplyStyle = GetIndex();
  }

 private:
  // The list is sorted by name, so a row number is no style index; the index travels as the row's
  // object.
  int GetIndex() { return static_cast<int>(list_->GetSelectedObject()); }
  void FillList(int select);
  void ShowStyle();
  void EditStyle(const TStyleChange& change, int index, std::string_view title);
  void NewStyle();
  void DeleteStyle();

  TListBox* list_;
  TButton* delete_;
};

TStylesForm::TStylesForm(TDoc& doc) : TStyleSheetForm(doc, TStyleChange(doc.Styles)) {
  SetCaption("Styles du document");
  DlgButtons->Buttons = 1 << dbOk | 1 << dbApply | 1 << dbCancel;
  list_ = new TListBox(this);
  list_->SetSize(ScaleDialogUnit(200), ScaleDialogUnit(280));
  list_->OnClick = [this](TComponent*) { ShowStyle(); };
  // A double click does what the Apply button does.
  list_->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbApply]->Click(); };
  auto* create = AddButton("&Nouveau...", [this] { NewStyle(); });
  auto* edit = AddButton("&Modifier...", [this] { EditStyle(Change, GetIndex(), "Modifier le style"); });
  delete_ = AddButton("&Supprimer", [this] { DeleteStyle(); });
  Arrange(InRow({InColumn({Label("S&tyles :"), list_}), InColumn({Label("Aperçu :"), TLayout(sample_).Growing(),
                                                                  description_, InRow({create, edit, delete_})})}));
  // Opens on the style at the caret; a negative value falls back on the first style.
  FillList(std::max(0, doc.GetCaretParFormat()[ppStyle]));
  SetActiveControl(list_);
}

// Takes a style's index, not a row. It is called after each edit or deletion, since names, order
// and indexes may all have changed.
void TStylesForm::FillList(int select) {
  list_->Items.BeginUpdate();
  list_->Items.Clear();
  for (const int index : SortByName(Change.Styles)) list_->Items.AddObjectW(Change.Styles[index]->DisplayName, index);
  list_->Items.EndUpdate();
  list_->SelectObject(select);
  ShowStyle();
}

void TStylesForm::ShowStyle() {
  if (Change.Styles.Count() == 0) return;
  const TStyle& style = *Change.Styles[GetIndex()];
  // Neither the normal style nor the one at index 0 can be deleted.
  delete_->SetEnabled(style.Id != siNormal && GetIndex() > 0);
  Describe(style);
}

void TStylesForm::EditStyle(const TStyleChange& change, int index, std::string_view title) {
  // The index is checked against the change that was passed, because a new style exists only there
  // and not yet in Change.
  if (index >= change.Styles.Count()) return;
  TStyleForm form(doc_, change, index, title);
  if (form.ShowModal() != mrOk) return;
  // The edited copy replaces the whole change, with all that was done before, since it began as a
  // copy of that.
  Change = form.Change;
  FillList(index);
}

// It begins as the one that it is based on. Answers its index.
int AddNewStyle(TStyleChange& change, int basedOn) {
  const std::u16string name = change.Styles.MakeUniqueName();
  TStyle& style = *change.Styles.NewStyle();
  const int index = change.Styles.Count() - 1;
  style.StoredName = style.DisplayName = name;
  // The very first style has nothing to be based on. Later ones take basedOn, which must then be a
  // valid index or -1.
  style.BasedOn = index > 0 ? basedOn : -1;
  style.NextStyle = index;
  // The style's paragraph format names the style itself, by its index.
  style.ParFormat.Set(ppStyle, index);
  return index;
}

bool ConfirmDeletion(const TStyle& style) {
  return ShowMessageBox("Supprimer le style " + Quoted(style.DisplayName) + " ?", bkConfirmation, bbYes | bbNo) ==
         mrYes;
}

void TStylesForm::NewStyle() {
  // The new style is added to a copy, so that after Cancel no trace of it is left in Change.
  TStyleChange change = Change;
  const int index = AddNewStyle(change, GetIndex());
  EditStyle(change, index, "Nouveau style");
}

void TStylesForm::DeleteStyle() {
  // The base is read now, because the style is gone when the list is filled again.
  const int index = GetIndex(), base = Change.Styles[index]->BasedOn;
  if (!ConfirmDeletion(*Change.Styles[index])) return;
  // The style must be marked while the index still means this one; after the deletion it may
  // belong to the next.
  Change.Changed(index);
  Change.Styles.DeleteStyle(index);
  // FillList may disable the delete button that was just clicked, so the focus leaves it first.
  list_->SetFocus();
  // Indexes above the deleted one move down: with style 3 deleted, base 7 is now 6, while base 2
  // stays 2. A style without a base leads to the first one.
  FillList(base < 0 ? 0 : base > index ? base - 1 : base);
}

}  // namespace

void EditStyles(TDoc& doc) {
  TStylesForm form(doc);
  if (form.ShowModal() != mrOk) return;
  // If styles were changed, the style to apply goes along inside the change, in the same action.
  // Otherwise applying is an action of its own, and with neither the document isn't touched.
  if (!form.Change.ChangedStyles.empty()) {
    doc.Do.ModifyStyles(std::move(form.Change));
  } else if (form.Change.ApplyStyle >= 0) {
    doc.Do.ApplyStyle(form.Change.ApplyStyle);
  }
}

bool ExecuteNewStyleDialog(TDoc& doc, int basedOn) {
  TStyleChange change(doc.Styles);
  // A negative basedOn, as when there is no current style, becomes the first style.
  const int index = AddNewStyle(change, std::max(0, basedOn));
  TStyleForm form(doc, change, index, "Nouveau style");
  if (form.ShowModal() != mrOk) return false;
  doc.Do.ModifyStyles(std::move(form.Change));
  return true;
}

void ExecuteStyleDialog(TDoc& doc, int index) {
  TStyleForm form(doc, TStyleChange(doc.Styles), index, "Modifier le style");
  if (form.ShowModal() == mrOk) doc.Do.ModifyStyles(std::move(form.Change));
}

// Asks before it copies anything. As in the full dialog, the style is marked as changed before it
// is deleted.
void AskAndDeleteStyle(TDoc& doc, int index) {
  if (!ConfirmDeletion(*doc.Styles[index])) return;
  TStyleChange change(doc.Styles);
  change.Changed(index);
  change.Styles.DeleteStyle(index);
  doc.Do.ModifyStyles(std::move(change));
}
