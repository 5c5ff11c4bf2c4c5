/*
 * Names, stores, edits and runs saved searches and batches of replacements. Both editors work on a
 * copy of the stored list and write it back when their dialog ends with OK, so cancelling loses
 * the changes. List boxes run parallel to the vectors behind them: a selected index is also the
 * index of the item, and lists are refilled after each structural change to keep it so. A batch
 * can be run from its menu entry or from the batch dialog, and both ways meet in Run, which
 * applies it to the searched documents and reports the totals.
 */
#include "ui/dialogs/finding/SavedSearchDialogs.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/menus/MenuLists.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "proofing/SavedSearches.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/viewers/Markup.h"

namespace {

constexpr size_t LongestName = 80;
// The batch dialog makes one check box per entry, in this order, and pairs box i with flag i. Its
// layout names three boxes by index, so a new entry has to be added there too.
constexpr std::pair<TFindFlag, const char*> Options[] = {
    {ffWholeWord, "Mot e&ntier"}, {ffExactMatch, "Correspondance e&xacte"}, {ffWildcards, "Caractères &génériques"}};

template <class T>
std::vector<std::u16string> NamesOf(const std::vector<T>& items) {
  std::vector<std::u16string> names;
  for (const T& item : items) names.push_back(item.Name);
  return names;
}

template <class T>
auto FindNamed(std::vector<T>& items, const std::u16string& name) {
  return std::ranges::find_if(items, [&](const T& item) { return CompareTextW(item.Name, name) == 0; });
}

// The name must be one that none of the others has.
template <class T>
bool AskName(std::vector<T>& items, std::u16string& name, std::string_view title) {
  // Pass the item's own Name when renaming, not a copy: the address tells whether the owner of a
  // typed name is the item itself. Renaming "A" to "A" is then accepted, while another item's name
  // is refused. For a new item, whose name lies outside the vector, a match with an existing one
  // means taken.
  const auto isFree = [&](const std::u16string& typed) {
    const auto owner = FindNamed(items, typed);
    const bool taken = owner != items.end() && &owner->Name != &name;
    if (typed.empty() || taken) ShowInfo(taken ? "Ce nom est déjà pris." : "Cette valeur ne peut pas être vide");
    return !typed.empty() && !taken;
  };
  return PromptForString(name,
                         {.Title = title, .MaxLength = LongestName, .Validate = isFree, .HelpContext = htFindReplace});
}

void FillList(TListBox& list, const std::vector<std::u16string>& lines, int chosen) {
  list.Items.Clear();
  for (const std::u16string& line : lines) list.Items.AddW(line);
  // The choice is clamped to the list: after the last of three lines was removed, 2 becomes 1. An
  // empty list gives -1, no selection.
  list.SetItemIndex(std::min(std::max(chosen, 0), list.Items.Count() - 1));
}

// --- Saved searches

void SaveSearch(const TCommandCall&) {
  TSavedSearch search = TFindReplaceForm::Get().GetSearch();
  std::vector<TSavedSearch> searches = GetSavedSearches();
  search.Name = search.Find.Text.substr(0, LongestName);
  if (!PromptForString(search.Name,
                       {.Title = "Enregistrer la recherche", .MaxLength = LongestName, .HelpContext = htFindReplace}))
    return;
  // A name in use leads to a question here, not to a refusal. Yes removes the old search and the
  // new one goes to the end of the list; any other answer saves nothing.
  if (const auto old = FindNamed(searches, search.Name); old != searches.end()) {
    const std::string question =
        "La recherche " + WithoutMarkup(Quoted(old->Name)) + " existe déjà. Voulez-vous la remplacer ?";
    if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
    searches.erase(old);
  }
  searches.push_back(std::move(search));
  SetSavedSearches(std::move(searches));
}

std::string Describe(const TSavedSearch& search) {
  const auto side = [](const char* title, const TSearchCriteria& criteria) {
    const std::string format = DescribeCriteria(criteria);
    return title + WideToUtf8(criteria.Text) + (format.empty() ? "" : " (" + format + ")") + "\n";
  };
  // One line per side, the format in brackets if there is one, then the options without their
  // accelerator marks: "Mot e&ntier" is added as "Mot entier. ".
  std::string text = side("Rechercher : ", search.Find) + side("Remplacer par : ", search.Replace);
  for (const auto& [flag, caption] : Options) {
    if (search.Flags & flag) text += ReplaceTextA(caption, "&", "") + ". ";
  }
  return text;
}

void ExecuteSavedSearchesEditor(const TCommandCall&) {
  std::vector<TSavedSearch> searches = GetSavedSearches();
  TQuestionForm form("Recherches enregistrées");
  form.HelpContext = htFindReplace;
  auto* list = new TListBox(&form);
  list->SetSize(ScaleDialogUnit(320), ScaleDialogUnit(180));
  auto* description = new TNonDlgLabel(&form);
  description->SetAutoSize(false);
  description->SetSize(list->GetWidth(), ScaleDialogUnit(80));
  // Valid with a selection only; the OnClick handler below disables both buttons that use it when
  // there is none.
  const auto chosen = [&] { return searches.begin() + list->GetItemIndex(); };
  const auto refill = [&] {
    FillList(*list, NamesOf(searches), list->GetItemIndex());
    // Runs OnClick, so that the buttons and the description follow the new selection.
    list->Click();
  };
  TButton* rename = form.AddButton("Re&nommer...", [&] {
    if (AskName(searches, chosen()->Name, "Renommer la recherche")) refill();
  });
  TButton* remove = form.AddButton("&Supprimer", [&] {
    searches.erase(chosen());
    // The focus leaves the button first, since refill disables it when the last search has gone.
    list->SetFocus();
    refill();
  });
  remove->SetWidth(rename->GetWidth());
  list->OnClick = [&](TComponent*) {
    for (TButton* button : {rename, remove}) button->SetEnabled(list->GetItemIndex() >= 0);
    description->SetCaption(list->GetItemIndex() >= 0 ? Describe(*chosen()) : "");
  };
  form.Arrange(InColumn({form.Label("&Recherches :"), InRow({list, InColumn({rename, remove})}), description}));
  refill();
  if (form.ShowModal() == mrOk) SetSavedSearches(std::move(searches));
}

// --- Batches

void Run(const TBatch& batch) {
  if (!IsCommandEnabled(cmReplaceAll)) return;
  const bool pastes = std::ranges::any_of(
      batch.Steps, [](const TBatchStep& step) { return PastesClipboard(step.Replace, step.Flags); });
  // Read once, before the first replacement, and only if some step pastes it; the same data then
  // serves all the documents.
  const std::optional<TPasteData> clipboard = pastes ? GetClipboardManager().ReadBest() : std::nullopt;
  TBatchResult all;
  int documents = 0;
  try {
    for (TDoc* doc : GetSearchedDocuments()) {
      const TBatchResult result = RunBatch(*doc, batch, clipboard);
      all.Replaced += result.Replaced;
      all.Found += result.Found;
      // Counts the documents in which something was replaced, not those that were searched.
      documents += result.Replaced > 0;
    }
    ShowInfo(TellReplacements(all.Replaced, all.Found, documents));
  } catch (const TPatternError& error) {
    // A pattern error ends the loop, and the warning takes the place of the totals.
    ShowWarning(error.what());
  }
}

// The batches on the left, the steps of one on the right; the fields below are those of the chosen step.
class TBatchForm : public TQuestionForm {
 public:
  TBatchForm();
  bool ValidateFields() override;
  std::vector<TBatch> Batches = GetBatches();
  // Points into Batches, so that vector must not be resized or moved from until the batch has run.
  // Null when the dialog should just store.
  const TBatch* ToRun = nullptr;

 private:
  TBatch* Batch() {
    return names_->GetItemIndex() < 0 ? nullptr : &Batches[static_cast<size_t>(names_->GetItemIndex())];
  }
  // Needs a chosen batch and a chosen step. Callers check the index first or hang on controls that
  // Show disables without a step.
  auto Step() { return Batch()->Steps.begin() + steps_->GetItemIndex(); }
  static std::u16string LineOf(const TBatchStep& step) { return step.Find + u"  →  " + step.Replace; }
  void Show(int batch, int step);
  void StepEdited();
  void AddBatch();
  void AddStep();
  void MoveStep(int by);

  TListBox *const names_ = new TListBox(this), *const steps_ = new TListBox(this);
  TEdit *const find_ = new TEdit(this), *const replace_ = new TEdit(this);
  std::vector<TCheckBox*> options_;
  std::vector<TControl*> ofBatch_, ofStep_;
  TButton *up_, *down_, *run_;
  // True while Show fills the fields, so that StepEdited ignores those changes.
  bool showing_ = false;
};

TBatchForm::TBatchForm() : TQuestionForm("Remplacements par lots") {
  HelpContext = htFindReplace;
  names_->SetSize(ScaleDialogUnit(180), ScaleDialogUnit(170));
  steps_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(170));
  names_->OnClick = [this](TComponent*) { Show(names_->GetItemIndex(), 0); };
  steps_->OnClick = [this](TComponent*) { Show(names_->GetItemIndex(), steps_->GetItemIndex()); };
  find_->OnChange = replace_->OnChange = [this](TComponent*) { StepEdited(); };
  for (const auto& [flag, caption] : Options) options_.emplace_back(AddCheck(caption))->OnClick = find_->OnChange;

  TButton* create = AddButton("Nou&veau lot...", [this] { AddBatch(); });
  TButton* rename = AddButton("Ren&ommer...", [this] {
    if (AskName(Batches, Batch()->Name, "Renommer le lot")) Show(names_->GetItemIndex(), steps_->GetItemIndex());
  });
  TButton* remove = AddButton("&Supprimer le lot", [this] {
    Batches.erase(Batches.begin() + names_->GetItemIndex());
    names_->SetFocus();
    Show(names_->GetItemIndex(), 0);
  });
  run_ = AddButton("&Exécuter le lot", [this] {
    // Set before the click, because OK may end the dialog. If validation refuses, it is cleared
    // again; otherwise a later plain OK would run the batch.
    ToRun = Batch();
    DlgButtons->Row[dbOk]->Click();
    if (ModalResult != mrOk) ToRun = nullptr;
  });
  TButton* add = AddButton("&Ajouter", [this] { AddStep(); });
  TButton* drop = AddButton("Re&tirer", [this] {
    Batch()->Steps.erase(Step());
    steps_->SetFocus();
    Show(names_->GetItemIndex(), steps_->GetItemIndex());
  });
  up_ = AddButton("&Monter", [this] { MoveStep(-1); });
  down_ = AddButton("&Descendre", [this] { MoveStep(1); });
  for (TButton* button : {create, rename, remove, run_}) button->SetWidth(names_->GetWidth());
  // Show enables these groups by whether there is a batch and a step. The button for a new batch
  // is in neither, as it must work with empty lists.
  ofBatch_ = {rename, remove, add, steps_};
  ofStep_ = {drop, find_, replace_, options_[0], options_[1], options_[2]};
  Arrange(InRow({InColumn({Label("&Lots :"), names_, create, rename, remove, run_}),
                 InColumn({Label("Rempla&cements, dans l'ordre où ils se font :"), TLayout(steps_).Growing(),
                           InRow({add, drop, up_, down_}),
                           InGrid(2, {Label("&Rechercher :"), TLayout(find_).Widening(), Label("Remplacer &par :"),
                                      TLayout(replace_).Widening()})
                               .Widening(),
                           InRow({options_[0], options_[1], options_[2]})})
                     .Growing()}));
  // Comes last, as it uses the control groups and the buttons assigned above.
  Show(0, 0);
  if (Batches.empty()) SetActiveControl(create);
}

void TBatchForm::Show(int batch, int step) {
  // Without this, setting the first field could call StepEdited, which would store the new search
  // text together with the previous step's replacement.
  const TValueScope showing(showing_, true);
  // The names come first: Batch reads its index from this list, and the steps below are those of
  // the batch selected here.
  FillList(*names_, NamesOf(Batches), batch);
  std::vector<std::u16string> lines;
  if (Batch()) std::ranges::transform(Batch()->Steps, std::back_inserter(lines), LineOf);
  FillList(*steps_, lines, step);
  const TBatchStep shown = lines.empty() ? TBatchStep() : *Step();
  find_->SetTextW(shown.Find);
  replace_->SetTextW(shown.Replace);
  for (size_t i = 0; i < options_.size(); i++) options_[i]->SetChecked(shown.Flags & Options[i].first);
  for (TControl* control : ofBatch_) control->SetEnabled(Batch() != nullptr);
  for (TControl* control : ofStep_) control->SetEnabled(!lines.empty());
  up_->SetEnabled(steps_->GetItemIndex() > 0);
  // With no steps the index is -1, and -1 + 1 < 0 is false, so the button is disabled.
  down_->SetEnabled(steps_->GetItemIndex() + 1 < steps_->Items.Count());
  run_->SetEnabled(!lines.empty() && IsCommandEnabled(cmReplaceAll));
}

void TBatchForm::StepEdited() {
  const int index = steps_->GetItemIndex();
  if (showing_ || index < 0) return;
  // The whole step is overwritten from the fields, and its flags are then gathered from the boxes,
  // starting at 0.
  TBatchStep& step = *Step() = {find_->GetTextW(), replace_->GetTextW(), 0};
  for (size_t i = 0; i < options_.size(); i++) step.Flags |= options_[i]->GetChecked() ? Options[i].first : 0;
  steps_->Items.PutW(index, LineOf(step));
  // The selection is set again after the line was replaced, so that Step still finds the step
  // being typed.
  steps_->SetItemIndex(index);
}

void TBatchForm::AddBatch() {
  TBatch batch;
  if (!AskName(Batches, batch.Name, "Nouveau lot")) return;
  Batches.push_back(batch);
  // The list still lacks the new batch, so its count is the new index: with two names shown, 2
  // selects the third. AddStep uses the same trick.
  Show(names_->Items.Count(), 0);
  AddStep();
}

void TBatchForm::AddStep() {
  Batch()->Steps.emplace_back();
  Show(names_->GetItemIndex(), steps_->Items.Count());
  find_->SetFocus();
}

void TBatchForm::MoveStep(int by) {
  // Stays in range because Show disables the button that would move the first step up or the last
  // one down.
  std::iter_swap(Step(), Step() + by);
  steps_->SetFocus();
  Show(names_->GetItemIndex(), steps_->GetItemIndex() + by);
}

// Steps that were left blank go.
bool TBatchForm::ValidateFields() {
  for (size_t batch = 0; batch < Batches.size(); batch++) {
    std::vector<TBatchStep>& steps = Batches[batch].Steps;
    // Flags don't count: a step with nothing but a ticked box is dropped, while one with just a
    // replacement stays and is checked.
    std::erase_if(steps, [](const TBatchStep& step) { return step.Find.empty() && step.Replace.empty(); });
    for (size_t step = 0; step < steps.size(); step++) {
      try {
        CheckStep(steps[step]);
      } catch (const TPatternError& error) {
        // Steps of all batches are checked, so the failing one may be out of sight. It is
        // selected, and false keeps the dialog open for correcting it.
        Show(static_cast<int>(batch), static_cast<int>(step));
        find_->SetFocus();
        ShowWarning(error.what());
        return false;
      }
    }
  }
  return true;
}

void ExecuteBatchFindReplaceDialog(const TCommandCall&) {
  TBatchForm form;
  if (form.ShowModal() != mrOk) return;
  // Stored before the run, and not moved from, because ToRun points into this vector.
  SetBatches(form.Batches);
  if (form.ToRun) Run(*form.ToRun);
}

TDisabledReason CanSave(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  const TFindReplaceForm* form = TFindReplaceForm::Find();
  // Find may answer null, which counts as empty criteria. A format alone is enough to save; the
  // replacement isn't considered.
  const TSearchCriteria find = form ? form->GetSearch().Find : TSearchCriteria();
  return find.Text.empty() && !find.HasFormat() ? "aucun texte ni aucun format n'est recherché" : Enabled;
}

TDisabledReason HasSaved(const TCommandCall& call) {
  return !call.Target                        ? drNoDocument
         : LastChoices.SavedSearches.empty() ? "aucune recherche n'est enregistrée"
                                             : Enabled;
}

}  // namespace

void AddSavedSearchCommands() {
  static const TCommand commands[] = {
      {{cmSaveSearch}, CanSave, SaveSearch},
      {{cmEditSavedSearches}, HasSaved, ExecuteSavedSearchesEditor},
      {{cmEditBatches}, Always, ExecuteBatchFindReplaceDialog},
  };
  AddCommands(commands);
  // The index chosen in the menu is applied to a list that is fetched anew, and at() throws if
  // that has become shorter.
  SetMenuNames(cmSavedSearchesLine,
               {[] { return NamesOf(GetSavedSearches()); },
                [](size_t index) { TFindReplaceForm::Get().RunSearch(GetSavedSearches().at(index)); }});
  SetMenuNames(cmBatchesLine,
               {[] { return NamesOf(GetBatches()); }, [](size_t index) { Run(GetBatches().at(index)); }});
}
