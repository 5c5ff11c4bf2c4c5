// The addresses of a book: chosen, added, changed, deleted.
#include <algorithm>

#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "foundation/core/Errors.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/addresses/AddressDialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/references/ReferenceDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

// Takes the size in unscaled dialog units and scales it here, so callers must not scale it
// themselves.
TMemo* NewLinesField(TComponent* owner, std::u16string_view text, int width, int height) {
  auto* field = new TMemo(owner);
  field->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
  field->SetTextW(text);
  return field;
}

namespace {

// An empty address means a new one, which also picks the title: index 0 for new, 1 for existing.
// After OK the argument is overwritten even if the cleaned text is empty and the answer is false,
// so callers should pass a copy, as Edit does.
bool EditAddress(std::u16string& address) {
  TQuestionForm form(AddressTitles[!address.empty()]);
  form.HelpContext = htAddressBook;
  TMemo* lines = NewLinesField(&form, address, 320, 130);
  form.Arrange(InColumn({form.Label("&Adresse :"), lines}));
  if (form.ShowModal() != mrOk) return false;
  address = CleanAddress(lines->GetTextW());
  return !address.empty();
}

// Serves two purposes: with acNone it manages one book and has no OK button, with the other
// choices it lets addresses be picked from any book. Row i of list_ always belongs to
// addresses_[i], and ShowAddresses is what brings the two in line.
class TAddressBookForm : public TQuestionForm {
 public:
  TAddressBookForm(const std::u16string& book, TAddressChoice choice);
  TAddresses GetChosen() const;

 private:
  void ShowBooks(std::u16string chosen);
  void OpenBook();
  void ShowAddresses(std::u16string chosen);
  void Update();
  void Save(TAddresses addresses, const std::u16string& chosen);
  void Edit(bool isNew);
  void Delete();

  // In the order of the items in bookList_, whose index is used to look up the file.
  std::vector<std::u16string> books_;
  std::u16string book_;  // empty when none could be read
  TAddresses addresses_;
  TChoiceBox* bookList_;
  TListBox* list_;
  TMemo* shown_;
  TButton *add_, *edit_, *delete_;
};

std::string TitleOf(const std::u16string& book, TAddressChoice choice) {
  if (choice == acNone) return ReplaceTextA(AddressBookMenu[0], "%s", WideToUtf8(AddressBookName(book)));
  return AddressBookTitles[choice];
}

TAddressBookForm::TAddressBookForm(const std::u16string& book, TAddressChoice choice)
    : TQuestionForm(TitleOf(book, choice)) {
  HelpContext = htAddressBook;
  // Made for acNone as well, where it isn't laid out: OpenBook still finds the current book by its
  // index.
  bookList_ = new TChoiceBox(this, {}, Unset);
  bookList_->OnChange = [this](TComponent*) { OpenBook(); };
  list_ = new TListBox(this);
  list_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(200));
  // Relies on the order of the enumeration: acSeveral and whatever follows it allow more than one
  // address.
  list_->SetMultiSelect(choice >= acSeveral);
  list_->SelectAllKey = list_->ShowClippedHints = true;
  list_->OnClick = [this](TComponent*) { Update(); };
  // When managing, a double click edits the address; otherwise it confirms the choice. With
  // nothing chosen it does nothing.
  list_->OnDblClick = [this, choice](TComponent*) {
    if (!GetChosen().empty()) (choice == acNone ? edit_ : DlgButtons->Row[dbOk])->Click();
  };
  shown_ = NewLinesField(this, u"", 380, 90);
  shown_->SetReadOnly(true);
  shown_->SetTabStop(false);
  add_ = AddButton("&Nouvelle...", [this] { Edit(true); });
  edit_ = AddButton("&Modifier...", [this] { Edit(false); });
  delete_ = AddButton("&Supprimer", [this] { Delete(); });

  std::vector<TLayout> rows;
  if (choice != acNone) {
    TButton* manage = AddButton("&Gérer les carnets...", [this] {
      ExecuteAddressBooksDialog();
      // Books may have been added, renamed or deleted meanwhile, so the list is read again. The
      // other dialog records its selected book in LastAddrBook, which is thus opened here.
      ShowBooks(EnvelopeOptions.LastAddrBook);
    });
    rows.push_back(InRow({Label("&Carnet :"), TLayout(bookList_).Widening(), manage}));
  }
  rows.insert(rows.end(), {Label("&Adresses :"), list_, InRow({add_, edit_, delete_}), shown_});
  if (choice == acNone) DlgButtons->Buttons = 1 << dbCancel;
  if (choice == acSeveral) DlgButtons->OkCaption = "&Insérer";
  Arrange(InColumn(std::move(rows)));
  if (choice == acNone) DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  // Stays behind the creation of all controls, because it runs through to Update, which uses the
  // list, the preview and the buttons.
  ShowBooks(book);
  SetActiveControl(list_);
}

void TAddressBookForm::ShowBooks(std::u16string chosen) {
  books_ = ListAddressBooks();
  bookList_->Items.Clear();
  for (const std::u16string& file : books_) bookList_->Items.AddW(AddressBookName(file));
  const auto found = std::ranges::find(books_, chosen);
  // A book that is no longer there gives way to the first one.
  bookList_->SetItemIndex(found == books_.end() ? 0 : static_cast<int>(found - books_.begin()));
  OpenBook();
}

// One that can't be read can't be written over either.
void TAddressBookForm::OpenBook() {
  // Cleared before loading, so a failure leaves no book and no addresses: Update then disables
  // adding, changing and deleting, and Save isn't reached.
  book_.clear();
  addresses_.clear();
  if (const int index = bookList_->GetItemIndex(); index >= 0 && !books_.empty()) {
    try {
      addresses_ = LoadAddressBook(books_[static_cast<size_t>(index)]);
      // Comes after the loading, so a book that fails to load is neither taken as the current one
      // nor remembered as the last.
      EnvelopeOptions.LastAddrBook = book_ = books_[static_cast<size_t>(index)];
    } catch (const std::exception& error) {
      ShowWarning(ErrorText(error));
    }
  }
  // Runs after a failure too, to empty the list of the previous book.
  ShowAddresses(EnvelopeOptions.LastAddr);
}

void TAddressBookForm::ShowAddresses(std::u16string chosen) {
  // Sorted before the list is filled, so that both have the same order and a row's index finds its
  // address.
  std::ranges::stable_sort(addresses_, [](const auto& a, const auto& b) { return CompareTextW(a, b) < 0; });
  list_->Items.BeginUpdate();
  list_->Items.Clear();
  // Each address takes one row, so its line breaks become commas: "A\r\nB" shows as "A, B". The
  // address itself keeps its lines.
  for (const std::u16string& address : addresses_) list_->Items.AddW(ReplaceTextW(address, u"\r\n", u", "));
  list_->Items.EndUpdate();
  const auto found = std::ranges::find(addresses_, chosen);
  const int index = found == addresses_.end() ? 0 : static_cast<int>(found - addresses_.begin());
  list_->SetItemIndex(index);
  // With multiple selection, the item index only places the focus; the row has to be selected
  // separately.
  if (list_->GetMultiSelect() && !addresses_.empty()) list_->SetSelected(index, true);
  Update();
}

// Returns copies in the order of the list, not in the order of clicking, so the result outlives a
// later Save.
TAddresses TAddressBookForm::GetChosen() const {
  TAddresses chosen;
  for (int i = 0; i < std::ssize(addresses_); i++) {
    if (list_->GetMultiSelect() ? list_->GetSelected(i) : i == list_->GetItemIndex()) {
      chosen.push_back(addresses_[static_cast<size_t>(i)]);
    }
  }
  return chosen;
}

void TAddressBookForm::Update() {
  const TAddresses chosen = GetChosen();
  shown_->SetTextW(chosen.size() == 1 ? chosen[0] : JoinAddresses(chosen));
  add_->SetEnabled(!book_.empty());
  edit_->SetEnabled(chosen.size() == 1);
  delete_->SetEnabled(!chosen.empty());
  // The form has no OK button when it only manages a book, hence the test.
  if (DlgButtons->Row[dbOk]) DlgButtons->Row[dbOk]->SetEnabled(!chosen.empty());
}

void TAddressBookForm::Save(TAddresses addresses, const std::u16string& chosen) {
  // The file is written first: if that throws, addresses_ and the list still show what they did
  // before.
  SaveAddressBook(book_, addresses);
  addresses_ = std::move(addresses);
  ShowAddresses(chosen);
}

void TAddressBookForm::Edit(bool isNew) {
  TAddresses changed = addresses_;
  // Works on a copy, so cancelling leaves addresses_ alone. An existing address is found by its
  // text; among equal ones it doesn't matter which is changed. This needs a chosen address, which
  // the enabled state of the button ensures.
  std::u16string& address = isNew ? changed.emplace_back() : *std::ranges::find(changed, GetChosen()[0]);
  // The reference points into changed, which is therefore passed as a copy and not moved.
  if (EditAddress(address)) Save(changed, address);
}

void TAddressBookForm::Delete() {
  const TAddresses chosen = GetChosen();
  const std::string what = chosen.size() == 1 ? "cette adresse" : "ces " + std::to_string(chosen.size()) + " adresses";
  if (ShowMessageBox("Voulez-vous vraiment supprimer " + what + " ?", bkConfirmation, bbYes | bbNo) != mrYes) return;
  TAddresses rest = addresses_;
  // Removes one entry for each chosen row: of two equal addresses with one selected, one remains.
  // The search always succeeds, since the chosen ones were copied from the same list.
  for (const std::u16string& address : chosen) rest.erase(std::ranges::find(rest, address));
  Save(std::move(rest), {});
}

void InsertAddresses(const TCommandCall& call) {
  TAddresses chosen;
  // The empty book name stands for the last one used. Nothing is inserted if there are still no
  // books or no address was chosen.
  if (!EnsureAddressBooks() || !ExecuteEditAddressBookDialog({}, chosen, acSeveral)) return;
  TDoc& doc = call.Doc();
  std::u16string text = JoinAddresses(chosen);
  const TDocPos& end = doc.Selection[0].End;
  // The paragraph's length includes its mark: with a length of 10, a selection ending at offset 9
  // stops right before the mark. The two characters of the last line break are then cut off, or an
  // empty paragraph would follow the addresses.
  const bool ended = doc.HasSelection() && end.Offset == doc.GetParLength(end.Par) - 1;
  if (ended) text.resize(text.size() - 2);  // the paragraph's own mark ends the last line
  const TFlagScope keep(doc, {sfKeepLanguage});
  doc.Do.TypeText(text);
}

}  // namespace

// Fills chosen only after OK, and answers true only if it holds at least one address.
bool ExecuteEditAddressBookDialog(std::u16string book, TAddresses& chosen, TAddressChoice choice) {
  TAddressBookForm form(book.empty() ? std::u16string(EnvelopeOptions.LastAddrBook) : book, choice);
  if (form.ShowModal() != mrOk) return false;
  chosen = form.GetChosen();
  // The first chosen address is preselected the next time a book is opened; a sender's address
  // doesn't take that place.
  if (!chosen.empty() && choice != acSender) EnvelopeOptions.LastAddr = chosen[0];
  return !chosen.empty();
}

void AddAddressCommands() {
  static const TCommand commands[] = {
      {{cmInsertAddresses}, NeedsText, InsertAddresses},
      {{cmAddressBooks}, Always, [](const TCommandCall&) { ExecuteAddressBooksDialog(); }},
  };
  AddCommands(commands);
}
