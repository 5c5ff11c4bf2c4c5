// The synonyms of a word, by its meanings. Any of them can be looked up in its turn.
#include "commands/CommandTable.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Languages.h"
#include "foundation/text/Text.h"
#include "proofing/LanguageFiles.h"
#include "proofing/Thesaurus.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/WordListEditor.h"

namespace {

// "big (generic term)"
std::u16string WithoutRemark(std::u16string synonym) {
  // Without a remark, find gives npos, and erasing from npos would throw; the smaller of it and
  // the size erases nothing. "big (generic term)" is cut at 3, which leaves "big".
  synonym.erase(std::min(synonym.find(u" ("), synonym.size()));
  return synonym;
}

// The first word, a typed one, a synonym and the way back all go through LookUp, which records the
// word, fills the meanings and has ShowMeaning fill the synonyms and the replacement. The caller
// reads Replacement once the form has closed.
class TThesaurusForm : public TQuestionForm {
 public:
  TThesaurusForm(const std::u16string& word, int32_t language)
      : TQuestionForm("Synonymes - " + GetLanguageName(language)), language_(language) {
    HelpContext = htThesaurus;
    DlgButtons->OkCaption = "Remplacer";
    meanings_->SetSize(ScaleDialogUnit(190), ScaleDialogUnit(240));
    synonyms_->SetSize(ScaleDialogUnit(220), ScaleDialogUnit(240));
    Arrange(InColumn(
        {InRow({Label("&Mot :"), TLayout(word_).Widening(), lookUp_, back_}),
         InRow({InColumn({Label("S&ens :"), meanings_}), InColumn({Label("&Synonymes :"), synonyms_}).Widening()}),
         InRow({Label("Remplacer &par :"), TLayout(Replacement).Widening(), follow_})}));
    word_->OnChange = [this](TComponent*) { UpdateButtons(); };
    Replacement->OnChange = [this](TComponent*) { UpdateButtons(); };
    meanings_->OnClick = [this](TComponent*) { ShowMeaning(); };
    synonyms_->OnClick = [this](TComponent*) { Replacement->SetTextW(WithoutRemark(synonyms_->GetSelectedTextW())); };
    synonyms_->OnDblClick = [this](TComponent* sender) { DlgButtonClick(sender, dbOk); };
    LookUp(word);
  }

  TEdit* const Replacement = new TEdit(this);

 private:
  void LookUp(std::u16string word) {
    TrimSpacesW(word);
    // Pushed before anything below can reach UpdateButtons, which reads history_.back() and so
    // needs an entry there.
    history_.push_back(word);
    found_ = GetThesaurus().LookUp(word, language_);
    word_->SetTextW(word);
    meanings_->Items.Clear();
    for (const TMeaning& meaning : found_) meanings_->Items.AddW(meaning.Name);
    if (found_.empty() && !word.empty()) meanings_->Items.Add("(aucun synonyme)");
    meanings_->SetItemIndex(found_.empty() ? -1 : 0);
    // "(aucun synonyme)" has no counterpart in found_. While the list is disabled, a click can't
    // make ShowMeaning take that line's index for one of a meaning.
    meanings_->SetEnabled(!found_.empty());
    ShowMeaning();
    SetActiveControl(found_.empty() ? static_cast<TWinControl*>(word_) : synonyms_);
  }

  void ShowMeaning() {
    synonyms_->Items.Clear();
    if (const int meaning = meanings_->GetItemIndex(); meaning >= 0) {
      for (const std::u16string& synonym : found_[static_cast<size_t>(meaning)].Synonyms)
        synonyms_->Items.AddW(synonym);
      synonyms_->SetItemIndex(0);
    }
    Replacement->SetTextW(WithoutRemark(synonyms_->GetSelectedTextW()));
    UpdateButtons();
  }

  void UpdateButtons() {
    const bool replaces = !Replacement->GetTextW().empty();
    // There is something new to look up only while the field differs from the word on show.
    MakeDefaultWhileEnabled(*this, *lookUp_, word_->GetTextW() != history_.back());
    back_->SetEnabled(history_.size() > 1);
    follow_->SetEnabled(replaces);
    DlgButtons->Row[dbOk]->SetEnabled(replaces);
  }

  void GoBack() {
    // A copy, as the resize destroys the element. Two entries go because LookUp pushes its word
    // again: from a, b, c the word is b, only a is kept, and the history ends as a, b. This needs
    // two entries, without which UpdateButtons disables the button.
    const std::u16string word = history_.end()[-2];
    history_.resize(history_.size() - 2);
    LookUp(word);
  }

  const int32_t language_;
  std::vector<std::u16string> history_;  // the word that is shown stands last
  // In the order of the items in meanings_, so that an item's index is also the index here.
  std::vector<TMeaning> found_;
  // These initializers run before the constructor's body, which can therefore arrange the controls
  // and call LookUp.
  TEdit* const word_ = new TEdit(this);
  TListBox* const meanings_ = new TListBox(this);
  TListBox* const synonyms_ = new TListBox(this);
  TButton* const lookUp_ = AddButton("&Chercher", [this] { LookUp(word_->GetTextW()); });
  TButton* const back_ = AddButton("P&récédent", [this] { GoBack(); });
  TButton* const follow_ = AddButton("Ses s&ynonymes", [this] { LookUp(Replacement->GetTextW()); });
};

void ThesaurusCommand(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TDocSpan word = FindWordToLookUp(doc);
  // For a word with a length, the language is read one position past its start; for an empty span,
  // at the position itself.
  const int32_t language = doc.GetLanguageAt(word.Pos.Par, word.Pos.Offset + (word.Length > 0));
  if (!GetThesaurus().Has(language)) {
    Host().ShowMessageBox(DescribeMissingFile(ldSynonyms, language), bkInformation, bbOk);
    return;
  }
  TThesaurusForm form(doc.GetSpanText(word), language);
  // An empty replacement changes nothing, even after OK.
  if (form.ShowModal() != mrOk || form.Replacement->GetTextW().empty()) return;
  if (word.Length == 0) doc.ClearSelection();  // what was not looked up is not replaced
  ReplaceBySynonym(doc, word, form.Replacement->GetTextW());
}

}  // namespace

void AddSynonymCommands() {
  static const TCommand commands[] = {{{cmSynonyms}, NeedsText, ThesaurusCommand}};
  AddCommands(commands);
}
