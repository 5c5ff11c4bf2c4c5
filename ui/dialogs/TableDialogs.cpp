// The small questions of the table commands, of the font's scale and of the language.
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/framework/DialogForms.h"
#include "ui/framework/MessageBoxes.h"

namespace {

// Limits shared by the dialogs for a new table, for text turned into a table and for split cells.
constexpr int MaxColumns = 63, MaxRows = 16384;
// A paragraph's end is chosen, not typed, so it has a value of its own. Callers pass and receive
// this zero as well.
constexpr char16_t ParagraphSeparator = 0;

// A form that the functions below fill from outside: they add fields, place them with Arrange,
// show the form and read the fields while it still exists. The using declarations at the end open
// the base class's layout helpers to them.
class TQuestionForm : public TStdDlgForm {
 public:
  explicit TQuestionForm(std::string_view title) { SetCaption(title); }

  // A start value outside the range is brought to its nearest end: 80 columns with a maximum of 63
  // show as 63.
  TUpDownEdit* AddNumber(int value, int min, int max, std::string_view unit = {}) {
    auto* field = new TUpDownEdit(this);
    field->SetSepDigits(0);
    field->SetTailString(unit);
    field->Increment = 1;
    field->Min = min;
    field->Max = max;
    field->SetValue(std::clamp(value, min, max));
    return field;
  }
  TRadioButton* AddChoice(std::string_view caption, bool checked = false) {
    auto* choice = new TRadioButton(this);
    choice->SetCaption(caption);
    choice->SetChecked(checked);
    return choice;
  }

  using TStdDlgForm::Arrange;
  using TStdDlgForm::InGroup;
  using TStdDlgForm::Label;
};

// How the cells of a row are told apart in a text.
class TSeparatorForm : public TQuestionForm {
 public:
  TSeparatorForm(std::string_view title, char16_t separator) : TQuestionForm(title) {
    tab_ = AddChoice("&Tabulations", separator == u'\t');
    paragraph_ = AddChoice("&Paragraphes", separator == ParagraphSeparator);
    semicolon_ = AddChoice("Point-&virgules", separator == u';');
    // Must come after the other three, because it is checked when none of them matched: a
    // separator such as '|' selects this choice and appears in the field.
    other_ = AddChoice("&Autre :", !tab_->GetChecked() && !paragraph_->GetChecked() && !semicolon_->GetChecked());
    character_ = new TEdit(this);
    // One UTF-16 unit is all that the char16_t answer can hold.
    character_->SetMaxLength(1);
    character_->SetWidth(ScaleDialogUnit(30));
    character_->SetTextW(other_->GetChecked() ? std::u16string(1, separator) : u"-");
    // Entering the field selects its choice, so a character typed there isn't ignored in favour of
    // another button.
    character_->OnEnter = [this](TComponent*) { other_->SetChecked(true); };
  }

  TLayout Separators() {
    return InGroup("Séparer le texte au niveau des",
                   InGrid(2, {paragraph_, semicolon_, tab_, InRow({other_, character_})}));
  }

  // Refuses an empty field while its choice is selected, because GetSeparator reads the first
  // character without a test. The focus goes to the field that needs the answer.
  bool ValidateFields() override {
    if (other_->GetChecked() && character_->GetTextW().empty()) {
      character_->SetFocus();
      ShowWarning("Tapez le caractère qui sépare les cellules.");
      return false;
    }
    return TQuestionForm::ValidateFields();
  }

  // The typed character counts only when none of the three fixed choices is checked, whatever the
  // field contains.
  char16_t GetSeparator() const {
    return tab_->GetChecked()         ? u'\t'
           : paragraph_->GetChecked() ? ParagraphSeparator
           : semicolon_->GetChecked() ? u';'
                                      : character_->GetTextW()[0];
  }

 private:
  TRadioButton *tab_, *paragraph_, *semicolon_, *other_;
  TEdit* character_;
};

}  // namespace

// The arguments are the start values and receive the answers, but only after OK; otherwise they
// stay untouched. Rows come first here and columns first in AskSplitCells, and since all are int
// references, swapped arguments would compile unnoticed.
bool AskTableSize(int& rows, int& columns) {
  TQuestionForm form("Insérer un tableau");
  auto* columnField = form.AddNumber(columns, 1, MaxColumns);
  auto* rowField = form.AddNumber(rows, 1, MaxRows);
  form.Arrange(
      InGrid(2, {form.Label("Nombre de &colonnes :"), columnField, form.Label("Nombre de &lignes :"), rowField}));
  if (form.ShowModal() != mrOk) return false;
  rows = rowField->GetValue();
  columns = columnField->GetValue();
  return true;
}

// Both arguments keep their values unless the user confirms; the column count then lies between 1
// and 63.
bool AskTextToTable(int& columns, char16_t& separator) {
  TSeparatorForm form("Convertir le texte en tableau", separator);
  auto* field = form.AddNumber(columns, 1, MaxColumns);
  form.Arrange(InColumn({InRow({form.Label("Nombre de &colonnes :"), field}), form.Separators()}));
  if (form.ShowModal() != mrOk) return false;
  columns = field->GetValue();
  separator = form.GetSeparator();
  return true;
}

bool AskTableToText(char16_t& separator) {
  TSeparatorForm form("Convertir le tableau en texte", separator);
  form.Arrange(form.Separators());
  if (form.ShowModal() != mrOk) return false;
  separator = form.GetSeparator();
  return true;
}

// Works like AskTableSize with the same limits, but takes the columns before the rows.
bool AskSplitCells(int& columns, int& rows) {
  TQuestionForm form("Fractionner les cellules");
  auto* columnField = form.AddNumber(columns, 1, MaxColumns);
  auto* rowField = form.AddNumber(rows, 1, MaxRows);
  form.Arrange(
      InGrid(2, {form.Label("Nombre de &colonnes :"), columnField, form.Label("Nombre de &lignes :"), rowField}));
  if (form.ShowModal() != mrOk) return false;
  columns = columnField->GetValue();
  rows = rowField->GetValue();
  return true;
}

bool AskDeleteCells(bool& shiftLeft) {
  TQuestionForm form("Supprimer les cellules");
  auto* left = form.AddChoice("Décaler les cellules vers la &gauche", shiftLeft);
  auto* up = form.AddChoice("Décaler les cellules vers le &haut", !shiftLeft);
  form.Arrange(InColumn({left, up}));
  if (form.ShowModal() != mrOk) return false;
  // The two choices exclude each other, so reading one of them answers for both.
  shiftLeft = left->GetChecked();
  return true;
}

bool AskFontScale(int& percent) {
  TQuestionForm form("Taille de la police");
  auto* field = form.AddNumber(percent, 1, 1000, " %");
  // Replaces the step of 1 set by AddNumber, so the arrows go from 100 to 110.
  field->Increment = 10;
  form.Arrange(InRow({form.Label("&Modifier la taille de la police à :"), field}));
  if (form.ShowModal() != mrOk) return false;
  percent = field->GetValue();
  return true;
}

bool AskLanguage(int32_t& language) {
  TQuestionForm form("Langue du texte");
  auto* list = new TListBox(&form);
  list->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(240));
  // Unset isn't a language, so the list gets 0 in its place and the next line then selects
  // nothing.
  GetLangManager().FillLanguageList(list->Items, true, language == Unset ? 0 : language);
  if (language != Unset) list->SelectObject(language);
  // A double click presses the OK button itself, so it takes the same way as a click on it.
  list->OnDblClick = [&form](TComponent*) { form.DlgButtons->Row[dbOk]->Click(); };
  form.Arrange(InColumn({form.Label("&Langue :"), list}));
  // Without a selected language, OK counts as giving up, so the caller never receives the object
  // of a row that isn't there.
  if (form.ShowModal() != mrOk || list->GetItemIndex() < 0) return false;
  language = static_cast<int32_t>(list->GetSelectedObject());
  GetLangManager().AddToHistory(language);
  return true;
}
