// How the columns of a CSV file make an address: they get names, and a pattern says where each one stands.
#include <algorithm>

#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/addresses/AddressDialogs.h"

namespace {

// Turns CSV records into addresses through a modal form. ProposeNames fills in the column names
// and the pattern; each later change to them runs Update, which builds the addresses anew, shows
// the first ten and allows OK only if there is one. After OK, ExecuteCsvImportDialog stores both
// texts in EnvelopeOptions for the next import and builds the addresses a last time from the same
// fields. The form holds the records by reference, so they must outlive it, and there must be at
// least one.
std::u16string JoinLines(const TCsvRecord& lines, std::u16string_view before = {}, std::u16string_view after = {}) {
  std::u16string text;
  for (const std::u16string& line : lines)
    text.append(text.empty() ? u"" : u"\r\n").append(before).append(line).append(after);
  return text;
}

// No name of a column begins with a digit, as a postcode does.
bool LooksLikeNames(const std::vector<TCsvRecord>& records) {
  // Only a digit in first place counts: "75001 Paris" has one, "Rue 12" and an empty field do not.
  const auto hasNumber = [](const std::u16string& field) { return field.find_first_of(u"0123456789") == 0; };
  return records.size() > 1 && std::ranges::none_of(records[0], hasNumber) &&
         std::ranges::any_of(records[1], hasNumber);
}

class TCsvImportForm : public TQuestionForm {
 public:
  explicit TCsvImportForm(const std::vector<TCsvRecord>& records);
  TAddresses MakeAddresses() const;
  void Remember() const;

 private:
  void ProposeNames();
  void Update();

  const std::vector<TCsvRecord>& records_;
  TCheckBox* firstNames_;
  TMemo *names_, *pattern_, *sample_;
};

TCsvImportForm::TCsvImportForm(const std::vector<TCsvRecord>& records)
    : TQuestionForm("Importer des adresses"), records_(records) {
  HelpContext = htAddressBook;
  // The box also starts ticked when the first record equals the remembered names, whatever the
  // second one holds.
  firstNames_ = AddCheck("La &première ligne du fichier donne les noms des colonnes",
                         LooksLikeNames(records) || records[0] == SplitLines(EnvelopeOptions.CSVNames));
  names_ = NewLinesField(this, u"", 190, 160);
  pattern_ = NewLinesField(this, u"", 300, 160);
  sample_ = NewLinesField(this, u"", 300, 110);
  sample_->SetReadOnly(true);
  for (TMemo* field : {names_, pattern_, sample_}) field->SetScrollBars(ssVertical);
  DlgButtons->OkCaption = "&Importer";
  Arrange(InColumn({firstNames_,
                    InRow({InColumn({Label("&Noms des colonnes :"), names_}),
                           InColumn({Label("&Disposition, avec les noms entre < et > :"), pattern_})}),
                    Label("&Aperçu :"), sample_}));
  ProposeNames();
  firstNames_->OnClick = [this](TComponent*) { ProposeNames(); };
  names_->OnChange = pattern_->OnChange = [this](TComponent*) { Update(); };
}

// The last pattern serves again for the same columns; else each of them gets a line.
void TCsvImportForm::ProposeNames() {
  // The longest record sets the number of columns: records of 3, 5 and 4 fields give 5.
  const size_t columns = std::ranges::max(records_, {}, &TCsvRecord::size).size();
  const TCsvRecord last = SplitLines(EnvelopeOptions.CSVNames);
  TCsvRecord names = firstNames_->GetChecked() ? records_[0] : last.size() == columns ? last : TCsvRecord();
  names.resize(columns);
  for (auto name = names.begin(); name != names.end(); ++name) {
    // A name with a line break would be read back as two, and a repeated one would be ambiguous in
    // the pattern. With "Nom" in columns 1 and 2, the second becomes "Colonne 2".
    const bool usable = SplitLines(*name).size() == 1 && std::find(names.begin(), name, *name) == name;
    if (!usable) *name = u"Colonne " + Utf8ToWide(std::to_string(name - names.begin() + 1));
  }
  const bool again = names == last && !EnvelopeOptions.CSVTemplate.empty();
  names_->SetTextW(JoinLines(names));
  pattern_->SetTextW(again ? Utf8ToWide(PipesToLineBreaks(EnvelopeOptions.CSVTemplate)) : JoinLines(names, u"<", u">"));
  Update();
}

TAddresses TCsvImportForm::MakeAddresses() const {
  const TCsvRecord names = SplitLines(names_->GetTextW());
  const std::u16string pattern = pattern_->GetTextW();
  TAddresses addresses;
  // The ticked box counts as 1, which skips the record that holds the names.
  for (size_t i = firstNames_->GetChecked(); i < records_.size(); i++) {
    addresses.push_back(FillAddressPattern(pattern, names, records_[i]));
  }
  std::erase(addresses, u"");
  return addresses;
}

void TCsvImportForm::Update() {
  constexpr size_t Shown = 10;
  TAddresses addresses = MakeAddresses();
  // The minimum keeps resize from padding a short list with empty addresses.
  addresses.resize(std::min(addresses.size(), Shown));
  sample_->SetTextW(JoinAddresses(addresses));
  DlgButtons->Row[dbOk]->SetEnabled(!addresses.empty());
}

void TCsvImportForm::Remember() const {
  EnvelopeOptions.CSVNames = JoinLines(SplitLines(names_->GetTextW()));
  // Line breaks are stored as pipes, which ProposeNames turns back.
  EnvelopeOptions.CSVTemplate = LineBreaksToPipes(WideToUtf8(CleanAddress(pattern_->GetTextW())));
}

}  // namespace

bool ExecuteCsvImportDialog(const std::vector<TCsvRecord>& records, TAddresses& addresses) {
  TCsvImportForm form(records);
  if (form.ShowModal() != mrOk) return false;
  // Cancelling leaves both the options and the caller's addresses as they were.
  form.Remember();
  addresses = form.MakeAddresses();
  return true;
}
