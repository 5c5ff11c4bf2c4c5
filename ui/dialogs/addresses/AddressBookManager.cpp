// The list of address books: new ones, also of CSV files, renamed and deleted ones.
#include <algorithm>

#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/addresses/AddressDialogs.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"

namespace {

// The values also index actions_, so the buttons there must be created in this order.
enum TBookAction { baEdit, baRename, baDelete };  // as in AddressBookMenu

std::string Describe(TBookAction action, std::u16string_view file) {
  return ReplaceTextA(AddressBookMenu[action], "%s", WideToUtf8(AddressBookName(file)));
}

// Answers the file of that name, which no other book has; nothing when the user gave up.
std::u16string AskBookFile(std::string_view title, std::u16string name, std::u16string_view own = {}) {
  const auto validate = [&](const std::u16string& text) {
    // A name passes only if stripping would change nothing: "a/b" is refused, not silently
    // altered. Leading dots and spaces are refused as well.
    const bool usable = !text.empty() && text[0] != u'.' && text[0] != u' ' && text == StripInvalidFileNameChars(text);
    if (usable && (AddressBookFile(text) == own || !GetFileInfo(AddressBookFile(text)).Exists)) return true;
    ShowWarning(usable ? "Un carnet d'adresses porte déjà ce nom." : "Un fichier ne peut pas porter ce nom.");
    return false;
  };
  // The prompt changes name in place, so the file is formed from what the user entered and
  // validate accepted.
  return PromptForString(name, {.Title = title, .Validate = validate, .HelpContext = htAddressBook})
             ? AddressBookFile(name)
             : u"";
}

// Changes apply to the files at once, so there is only a button to close. After each change to the
// set of books, ShowBooks reads the list again and Update adapts the buttons.
class TAddressBooksForm : public TQuestionForm {
 public:
  TAddressBooksForm();

 private:
  // Needs a selected row, as the index isn't checked. The reference points into books_ and ends
  // with the next ShowBooks, which replaces that vector.
  const std::u16string& Chosen() const { return books_[static_cast<size_t>(list_->GetItemIndex())]; }
  void ShowBooks(std::u16string chosen);
  void Update();
  void Add(std::u16string name, const TAddresses& addresses);
  void Import();
  void Edit();
  void Rename();
  void Delete();

  std::vector<std::u16string> books_;
  TListBox* list_;
  std::array<TButton*, std::size(AddressBookMenu)> actions_;
};

TAddressBooksForm::TAddressBooksForm() : TQuestionForm(AddressBookTitles[2]) {
  HelpContext = htAddressBook;
  list_ = new TListBox(this);
  list_->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(200));
  list_->OnClick = [this](TComponent*) { Update(); };
  list_->OnDblClick = [this](TComponent*) { Edit(); };
  // Proposes a name only for the very first book.
  TButton* add = AddButton("&Nouveau...", [this] { Add(books_.empty() ? u"Adresses" : u"", {}); });
  TButton* import = AddButton("&Importer un CSV...", [this] { Import(); });
  // The order has to follow TBookAction, by which Update and the layout below pick the buttons.
  actions_ = {AddButton("&Modifier...", [this] { Edit(); }), AddButton("&Renommer...", [this] { Rename(); }),
              AddButton("&Supprimer", [this] { Delete(); })};
  for (TButton* button : {add, actions_[baEdit], actions_[baRename], actions_[baDelete]})
    button->SetWidth(import->GetWidth());
  DlgButtons->Buttons = 1 << dbCancel;
  Arrange(
      InColumn({Label("&Carnets :"),
                InRow({list_, InColumn({add, import, actions_[baEdit], actions_[baRename], actions_[baDelete]})})}));
  DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  // Comes last because Update, which it calls, needs all of actions_.
  ShowBooks(EnvelopeOptions.LastAddrBook);
}

void TAddressBooksForm::ShowBooks(std::u16string chosen) {
  books_ = ListAddressBooks();
  list_->Items.Clear();
  for (const std::u16string& file : books_) list_->Items.AddW(AddressBookName(file));
  const auto found = std::ranges::find(books_, chosen);
  // Falls back to the first book if the wanted one isn't found. Without any book no row can be
  // selected, and Update disables the three actions.
  list_->SetItemIndex(found == books_.end() ? 0 : static_cast<int>(found - books_.begin()));
  Update();
}

void TAddressBooksForm::Update() {
  const bool any = list_->GetItemIndex() >= 0;
  for (const TBookAction action : {baEdit, baRename, baDelete}) {
    actions_[action]->SetEnabled(any);
    actions_[action]->Hint = any ? Describe(action, Chosen()) : "";
  }
  // Every selection is remembered right away, so the address form that opened this dialog can
  // continue with the same book.
  if (any) EnvelopeOptions.LastAddrBook = Chosen();
}

// Serves new and imported books alike; a new one is saved with no addresses, so that its file
// exists and ShowBooks can list and select it.
void TAddressBooksForm::Add(std::u16string name, const TAddresses& addresses) {
  const std::u16string file = AskBookFile("Nom du nouveau carnet d'adresses", std::move(name));
  if (file.empty()) return;
  SaveAddressBook(file, addresses);
  ShowBooks(file);
}

void TAddressBooksForm::Import() {
  TOpenDialog dialog;
  dialog.Title = "Importer des adresses";
  dialog.Filter = "Fichiers CSV (*.csv, *.txt)|*.csv;*.txt|Tous les fichiers|*.*";
  if (!dialog.Execute()) return;
  const std::vector<TCsvRecord> records = ParseCsv(LoadFileBytes(dialog.FileName));
  // A file without records ends here, before the import dialog is asked to work on nothing.
  if (records.empty()) return ShowInfo("Ce fichier ne contient aucune adresse.");
  // The name of the CSV file is proposed for the book. The user can still give up at the name, and
  // nothing has been saved by then.
  if (TAddresses addresses; ExecuteCsvImportDialog(records, addresses))
    Add(AddressBookName(dialog.FileName), addresses);
}

void TAddressBooksForm::Edit() {
  // A double click gets here without a button, so an empty list has to be caught. The addresses
  // are only there to fill the parameter: with acNone the form returns no choice.
  if (TAddresses none; list_->GetItemIndex() >= 0) ExecuteEditAddressBookDialog(Chosen(), none, acNone);
}

void TAddressBooksForm::Rename() {
  const std::u16string file = AskBookFile(Describe(baRename, Chosen()), AddressBookName(Chosen()), Chosen());
  // An empty answer means the user gave up, and an unchanged name leaves nothing to move.
  if (file.empty() || file == Chosen()) return;
  // Only a successful move reads the list again, with the renamed book still selected.
  if (MoveFileExW(Chosen(), file))
    ShowBooks(file);
  else
    ShowWarning("Impossible de renommer ce carnet d'adresses.");
}

// The book goes to the recycle bin, not away for good. The list then selects its first remaining
// book, because no name is passed on.
void TAddressBooksForm::Delete() {
  if (ShowMessageBox(Describe(baDelete, Chosen()) + " ?", bkConfirmation, bbYes | bbNo) != mrYes) return;
  if (DeleteToRecycleBin(Chosen()))
    ShowBooks({});
  else
    ShowWarning("Impossible de supprimer ce carnet d'adresses.");
}

}  // namespace

void ExecuteAddressBooksDialog() { RunModalForm<TAddressBooksForm>(); }

bool EnsureAddressBooks() {
  if (!ListAddressBooks().empty()) return true;
  const char* const offer = "Vous n'avez pas encore de carnet d'adresses.\r\rVoulez-vous en créer ou en importer un ?";
  if (ShowMessageBox(offer, bkConfirmation, bbYes | bbNo) == mrYes) ExecuteAddressBooksDialog();
  // Looks at the files again instead of trusting the dialog, which can be closed without creating
  // a book. Callers may go on only if at least one exists now.
  return !ListAddressBooks().empty();
}
