// The small questions of the table commands, of the font's scale and of the language.
#include "commands/CommandTable.h"
#include "commands/tables/TableQuestions.h"
#include "editing/Actions.h"
#include "editing/tables/TableEditing.h"
#include "editing/text/Languages.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/OptionsHolder.h"
#include "platform/Files.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/objects/ObjectDialogs.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr int MaxColumns = TRowFormat::MaxCells, MaxRows = 16384;

// How the cells of a row are told apart in a text.
class TSeparatorForm : public TQuestionForm {
 public:
  explicit TSeparatorForm(std::string_view title) : TQuestionForm(title) { HelpContext = htTables; }

  // Builds the buttons and the field for another character, and chooses the one that fits
  // separator. ValidateFields and GetSeparator rely on what is made here, so a form that asks for
  // a separator has to call this before it is shown.
  TLayout AddSeparators(std::string_view title, char16_t separator) {
    tab_ = AddChoice("&Tabulations", separator == u'\t');
    paragraph_ = AddChoice("&Paragraphes", separator == ParagraphSeparator);
    comma_ = AddChoice("&Virgules", separator == u',');
    other_ = AddChoice("&Autre :", !tab_->GetChecked() && !paragraph_->GetChecked() && !comma_->GetChecked());
    character_ = new TEdit(this);
    character_->SetMaxLength(1);
    character_->SetWidth(ScaleDialogUnit(30));
    // Any character other than the three named ones appears in the field; if one of those is
    // chosen, a semicolon waits there as a proposal.
    character_->SetTextW(other_->GetChecked() ? std::u16string(1, separator) : u";");
    // SeparatorChanged is connected after the field is filled. A derived form has to have the
    // fields its own version uses by the time the user makes a choice.
    ChooseByUse(other_, character_, [this] { SeparatorChanged(); });
    EnterWhenChosen(other_, character_, [this] { SeparatorChanged(); });
    tab_->OnClick = paragraph_->OnClick = comma_->OnClick = [this](TComponent*) { SeparatorChanged(); };
    return InGroup(title, InGrid(3, {paragraph_, comma_, Label(""), tab_, other_, character_}));
  }

  bool ValidateFields() override {
    // other_ is null in a form without separators, as when a table is inserted, and then there is
    // nothing to check here.
    if (other_ && other_->GetChecked() && character_->GetTextW().empty()) {
      character_->SetFocus();
      ShowWarning("Tapez le caractère qui sépare les cellules.");
      return false;
    }
    return TQuestionForm::ValidateFields();
  }

  char16_t GetSeparator() const {
    // The field takes one character at most, and ValidateFields refuses OK while it is empty.
    if (other_->GetChecked()) return character_->GetTextW()[0];
    return tab_->GetChecked() ? u'\t' : comma_->GetChecked() ? u',' : ParagraphSeparator;
  }

 protected:
  virtual void SeparatorChanged() {}

 private:
  TRadioButton *tab_, *paragraph_, *comma_, *other_ = nullptr;
  TEdit* character_;
};

// Serves two commands. For a new table both numbers are typed. For text to be converted the rows
// follow from the separator and the columns, and are counted again at each change of either.
class TInsTableForm : public TSeparatorForm {
 public:
  explicit TInsTableForm(const TNewTable& table)
      : TSeparatorForm(table.Converts ? "Convertir le texte en tableau" : "Insérer un tableau"), table_(table) {
    columns_ = AddNumber(table.Columns, 1, MaxColumns);
    // The count of rows comes from the text when converting, so it isn't held to MaxRows and can't
    // be typed.
    rows_ = AddNumber(table.Rows, 1, table.Converts ? INT32_MAX : MaxRows);
    rows_->SetEnabled(!table.Converts);
    TButton* defaults = AddButton("Propriétés par &défaut", [this] {
      // Closes the form with mrYes, which AskNewTable accepts like OK; EditDefaults tells the
      // caller which of the two it was.
      table_.EditDefaults = true;
      ModalResult = mrYes;
    });
    defaults->SetEnabled(table.CanEditDefaults);
    reset_ = AddButton("&Rétablir", [this] { ResetDefaults(); });
    // Without a template file of the user's there is nothing to reset.
    reset_->SetEnabled(GetFileInfo(GetDefaultTableTemplatePath()).Exists);

    std::vector<TLayout> groups{InGroup("Taille du tableau", InGrid(2, {Label("Nombre de &colonnes :"), columns_,
                                                                        Label("Nombre de &lignes :"), rows_}))};
    if (table.Converts) groups.push_back(AddSeparators("Séparer le texte au niveau des", table.Separator));
    groups.push_back(InGroup("Aspect des nouveaux tableaux", InRow({defaults, reset_})));
    Arrange(InColumn(std::move(groups)));
    // What follows counts with GetSeparator, whose buttons exist only when converting.
    if (!table.Converts) return;
    columns_->OnValChange = [this](TComponent*) { CountRows(); };
    CountRows();
  }

  TNewTable GetTable() const {
    // Begins with the table given, so that EditDefaults and whatever has no field here come back
    // with the numbers.
    TNewTable table = table_;
    table.Rows = rows_->GetValue();
    table.Columns = columns_->GetValue();
    if (table.Converts) table.Separator = GetSeparator();
    return table;
  }

 private:
  void SeparatorChanged() override {
    // A new separator first proposes its own number of columns, replacing a typed one; the rows
    // are then counted for that number.
    columns_->SetValue(table_.CountColumns(GetSeparator()));
    CountRows();
  }
  // At least one column is passed on, whatever the field holds at the moment.
  void CountRows() { rows_->SetValue(table_.CountRows(GetSeparator(), std::max(1, columns_->GetValue()))); }
  void ResetDefaults() {
    const char* question = "Voulez-vous que les nouveaux tableaux reprennent leur aspect d'origine ?";
    if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
    // The template goes to the recycle bin, from which the user can take it back. If that fails,
    // the button stays enabled for another try.
    if (!DeleteToRecycleBin(GetDefaultTableTemplatePath()))
      return ShowError("Le fichier \"Tableau par défaut.rtf\" n'a pas pu être supprimé.");
    // The focus leaves the button before it is disabled, so that the keyboard isn't left on a
    // disabled control.
    columns_->SetFocus();
    reset_->SetEnabled(false);
  }

  TNewTable table_;
  TUpDownEdit *columns_, *rows_;
  TButton* reset_;
};

// first: the first of the two is chosen.
bool AskEither(const char* title, const char* one, const char* other, bool& first) {
  TQuestionForm form(title);
  form.HelpContext = htTables;
  TRadioButton* choice = form.AddChoice(one, first);
  form.Arrange(InColumn({choice, form.AddChoice(other, !first)}));
  if (form.ShowModal() != mrOk) return false;
  // Changed after OK alone; one of the two is chosen from the start, so the answer is definite.
  first = choice->GetChecked();
  return true;
}

}  // namespace

bool AskNewTable(TNewTable& table) {
  TInsTableForm form(table);
  const TModalResult result = form.ShowModal();
  // mrYes comes from the button for the default properties. It has to pass as well, or the wish to
  // edit them would be lost.
  if (result != mrOk && result != mrYes) return false;
  table = form.GetTable();
  return true;
}

bool AskTableToText(char16_t& separator) {
  TSeparatorForm form("Convertir le tableau en texte");
  form.Arrange(form.AddSeparators("Séparer les cellules par des", separator));
  if (form.ShowModal() != mrOk) return false;
  separator = form.GetSeparator();
  return true;
}

bool AskSplitCells(int& columns, int& rows, int mostColumns) {
  struct TSplitForm : TQuestionForm {
    using TQuestionForm::TQuestionForm;
    bool ValidateFields() override {
      // The general checks come first. The field itself allows up to MaxColumns, so a number
      // between mostColumns and that is explained to the user here instead of being cut down
      // silently.
      if (!TQuestionForm::ValidateFields()) return false;
      if (Columns->GetValue() <= Most) return true;
      ShowInfo(TooManyColumns);
      Columns->SetFocus();
      return false;
    }
    TUpDownEdit* Columns = nullptr;
    int Most = 0;
  } form("Fractionner les cellules");
  form.HelpContext = htTables;
  form.Most = mostColumns;
  form.Columns = form.AddNumber(columns, 1, MaxColumns);
  auto* rowField = form.AddNumber(rows, 1, MaxColumns);
  form.Arrange(
      InGrid(2, {form.Label("Nombre de &colonnes :"), form.Columns, form.Label("Nombre de &lignes :"), rowField}));
  if (form.ShowModal() != mrOk) return false;
  columns = form.Columns->GetValue();
  rows = rowField->GetValue();
  return true;
}

// On the way in shiftDown chooses the first button, and after OK it tells whether that one was
// still chosen.
bool AskInsertCells(bool& shiftDown) {
  return AskEither("Insérer des cellules", "Décaler les cellules vers le &bas", "Décaler les cellules vers la &droite",
                   shiftDown);
}

bool AskDeleteCells(bool& shiftLeft) {
  return AskEither("Supprimer les cellules", "Décaler les cellules vers la &gauche",
                   "Décaler les cellules vers le &haut", shiftLeft);
}

bool AskFontScale(int& percent) {
  TQuestionForm form("Taille de la police");
  form.HelpContext = htFont;
  auto* field = form.AddNumber(percent, 1, 1000, " %");
  field->Increment = 10;
  form.Arrange(InRow({form.Label("&Modifier la taille de la police à :"), field}));
  if (form.ShowModal() != mrOk) return false;
  percent = field->GetValue();
  return true;
}

bool ExecuteChooseLangDialog(int32_t& language, std::string_view title, std::string_view any) {
  TQuestionForm form(title);
  form.HelpContext = htLanguage;
  auto* list = new TListBox(&form);
  list->SetSize(ScaleDialogUnit(360), ScaleDialogUnit(280));
  list->SetStyle(lbOwnerDrawFixed);
  list->OnDrawItem = [](TItemControl* control, int index, const RECT& rect, UINT) {
    DrawLanguageItem(*control, index, rect);
  };
  GetLangManager().FillLanguageList(list->Items, true, language == Unset ? 0 : language);
  // The entry for any language carries Unset, so choosing it answers Unset. It is there only when
  // the caller gives a text for it.
  if (!any.empty()) list->Items.InsertObject(0, any, Unset);
  // Unset without such an entry has nothing to select, and the list opens with no choice made
  // here.
  if (language != Unset || !any.empty()) list->SelectObject(language);
  list->OnDblClick = [&form](TComponent*) { form.DlgButtons->Row[dbOk]->Click(); };
  form.Arrange(InColumn({form.Label("&Langue :"), list}));
  // OK with nothing selected counts as Cancel, and language keeps its value.
  if (form.ShowModal() != mrOk || list->GetItemIndex() < 0) return false;
  language = static_cast<int32_t>(list->GetSelectedObject());
  // The entry for any language isn't a language and stays out of the history.
  if (language != Unset) GetLangManager().AddToHistory(language);
  return true;
}

bool AskLanguage(int32_t& language) { return ExecuteChooseLangDialog(language, "Langue du texte"); }

void AddDefaultLanguageCommand() {
  static const TCommand commands[] = {{{cmDefaultLanguage}, CanFormatText, [](const TCommandCall& call) {
                                         TDoc& doc = call.Doc();
                                         // A default of 0 counts as not set; the dialog then
                                         // proposes the language at the caret. The document
                                         // changes only after OK.
                                         int32_t language =
                                             doc.DefaultLanguage ? doc.DefaultLanguage : GetCaretLanguage(doc);
                                         if (ExecuteChooseLangDialog(language, "Langue par défaut"))
                                           doc.Do.SetDefaultLanguage(language);
                                       }}};
  AddCommands(commands);
}
