// The spelling dialog, which leads from mistake to mistake; and the user's dictionaries.
#include <algorithm>

#include "commands/CommandTable.h"
#include "document/model/Words.h"
#include "editing/pages/HeaderPages.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/LanguageFiles.h"
#include "proofing/spelling/BackgroundSpelling.h"
#include "proofing/spelling/SpellWalk.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/TextField.h"
#include "ui/dialogs/proofing/WordListEditor.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// The word stands out in its sentence; of a long one, what is near.
std::u16string MarkInSentence(TDoc& doc, const TMisspelling& mistake) {
  // The number of characters shown on each side of the word, and also the most that is shown of
  // the word itself.
  constexpr int32_t Reach = 70;
  const TFragment word = MakeFragmentFromSpan(mistake.Span), sentence = GetSentenceAt(doc, word.Start);
  const int par = word.Start.Par;
  // The range is widened to hold the whole word even if it reaches beyond the sentence that was
  // found at its start.
  const int32_t from = std::min(sentence.Start.Offset, word.Start.Offset),
                to = std::max(sentence.End.Offset, word.End.Offset);
  const auto text = [&](int32_t first, int32_t end) {
    // The result is shown as markup, so codes in the document's own text must be removed, or they
    // would act on the display.
    return WithoutMarkup(doc.GetText(MakeParFragment(par, first, end), stNoBreakSpace));
  };
  std::u16string before = text(std::max(from, word.Start.Offset - Reach), word.Start.Offset);
  std::u16string after = text(word.End.Offset, std::min(to, word.End.Offset + Reach));
  // Cuts at a space so that no half word is left. With the word at 200 in a sentence that starts
  // at 0, the text begins at 130 and then loses everything up to its first space. Without any
  // space nothing is left but the ellipsis.
  if (word.Start.Offset - from > Reach) before = u"…" + before.substr(std::min(before.find(u' '), before.size()));
  // Here a text without a space is kept whole, because substr takes the npos from rfind as no
  // limit.
  if (to - word.End.Offset > Reach) after = after.substr(0, after.rfind(u' ')) + u" …";
  return before + u"^b^R" + text(word.Start.Offset, std::min(word.End.Offset, word.Start.Offset + Reach)) + u"^d^A" +
         after;
}

// Stays open for a whole walk. Each answer button does its work and then loads the next mistake
// into the same controls; the form closes by itself only when the walk has no more.
class TSpellForm : public TQuestionForm {
 public:
  TSpellForm(TDoc& doc, TSpellWalk& walk) : TQuestionForm("Vérification orthographique"), doc_(doc), walk_(walk) {
    HelpContext = htSpelling;
    DlgButtons->Buttons = 1 << dbCancel;
    suggestions_->SetSize(ScaleDialogUnit(340), ScaleDialogUnit(130));
    suggestions_->OnClick = [this](TComponent*) { field_->SetTextW(suggestions_->GetSelectedTextW()); };
    // The button takes its text from the field and not from the list, so it relies on the click
    // having copied the suggestion there.
    suggestions_->OnDblClick = [this](TComponent*) { replace_->Click(); };
    field_->LinkedList = suggestions_;
    field_->OnChange = [this](TComponent*) { UpdateButtons(); };
    for (TButton* button : {ignore_, ignoreAll_, add_, replace_, replaceAll_}) button->SetWidth(ScaleDialogUnit(160));
    Arrange(InGrid(2, {InColumn({what_, sentence_}), InColumn({Label(" "), ignore_, ignoreAll_, add_}),
                       InColumn({Label("Rem&placer par :"), field_, Label("&Suggestions :"), suggestions_}),
                       InColumn({Label(" "), replace_, replaceAll_})}));
    DlgButtons->Row[dbCancel]->SetCaption("Fermer");
  }

  // False at the end.
  bool ShowNext() {
    // The walk moves on with each call, so this is called once per mistake, after the answer to
    // the last one has been carried out.
    const std::optional<TMisspelling> next = walk_.Next();
    if (!next) return false;
    mistake_ = *next;
    const TFragment word = MakeFragmentFromSpan(mistake_.Span);
    doc_.SetCaretAt(word.End.Par, word.End.Offset, 0, cfClearSelection);
    doc_.Select(word);
    // Scrolling comes before the form is moved, since KeepClearOfSelection measures where the
    // caret's line is on the screen.
    doc_.ScrollCaretIntoView(spWithContext);
    KeepClearOfSelection(*this, doc_);

    const bool doubled = mistake_.Kind == TMisspelling::Doubled;
    SetCaption("Vérification orthographique - " + GetLanguageName(mistake_.Language));
    what_->SetCaption(doubled ? "Mot répété :" : "Absent du dictionnaire :");
    sentence_->SetText(MarkInSentence(doc_, mistake_));
    suggestions_->Items.Clear();
    for (const std::u16string& suggestion : GetSuggestions(mistake_)) suggestions_->Items.AddW(suggestion);
    const bool any = suggestions_->Items.Count() > 0;
    // Only a notice: the list is disabled and no row selected, so it can't get into the field as a
    // replacement.
    if (!any) suggestions_->Items.Add("(aucune suggestion)");
    suggestions_->SetEnabled(any);
    suggestions_->SetItemIndex(any ? 0 : -1);
    // Without suggestions, a repeated word gets an empty field, which turns replacing into
    // deleting. Any other word is offered as it stands, for the user to correct.
    field_->SetTextW(any ? suggestions_->GetSelectedTextW() : doubled ? u"" : mistake_.Word);
    SetActiveControl(field_);
    field_->SelectAll();
    UpdateButtons();
    return true;
  }

 private:
  // The field decides what Enter does: while it still holds the word as found, replacing is
  // disabled and ignoring is the default; once it differs, replacing becomes the default.
  void UpdateButtons() {
    const std::u16string text = field_->GetTextW();
    const bool changes = text != mistake_.Word;
    replace_->SetCaption(text.empty() ? "Suppri&mer" : "&Remplacer");
    replaceAll_->SetCaption(text.empty() ? "To&ut supprimer" : "To&ut remplacer");
    replace_->SetEnabled(changes);
    replaceAll_->SetEnabled(changes);
    replace_->SetDefault(changes);
    ignore_->SetDefault(!changes);
  }

  // Wraps what a button does so that each answer also leads to the next mistake. The end of the
  // walk gives mrOk, which Walk takes as completed.
  TButton* Answer(std::string_view caption, std::function<void()> work) {
    return AddButton(caption, [this, work = std::move(work)] {
      work();
      try {
        if (!ShowNext()) ModalResult = mrOk;
      } catch (const EStopped&) {
        ModalResult = mrCancel;  // Escape closes the dialog, also while it looks for the next mistake
      }
    });
  }

  TDoc& doc_;
  TSpellWalk& walk_;
  TMisspelling mistake_{};
  TLabel* const what_ = Label("Absent du dictionnaire :");
  TTextField* const sentence_ = new TTextField(this, 340, 72);
  TEdit* const field_ = new TEdit(this);
  TListBox* const suggestions_ = new TListBox(this);
  TButton* const ignore_ = Answer("I&gnorer", [] {});
  TButton* const ignoreAll_ = Answer("Toujours &ignorer", [this] {
    GetSpellcheckManager().GetChecker(mistake_.Language)->User.IgnoreWord(mistake_.Entry());
  });
  // Index 0 is the first user dictionary. If there is none, AddToUserDictionary first offers to
  // make one.
  TButton* const add_ = Answer("&Ajouter au dictionnaire",
                               [this] { AddToUserDictionary(mistake_.Language, 0, GetEntryToAdd(doc_, mistake_)); });
  TButton* const replace_ = Answer("&Remplacer", [this] { walk_.Replace(mistake_, field_->GetTextW()); });
  TButton* const replaceAll_ = Answer("To&ut remplacer", [this] { walk_.ReplaceAlways(mistake_, field_->GetTextW()); });
};

// False when the user has closed the dialog before the end.
bool Walk(TDoc& doc, TSpellWalk walk) {
  TSpellForm form(doc, walk);
  if (form.ShowNext() && form.ShowModal() != mrOk) {
    walk.End();
    return false;
  }
  for (const int32_t language : walk.UncheckedLanguages) TellMissingChecker(language);
  return true;
}

// Each is opened on its page. Those that no page shows are left alone.
bool WalkHeaders(TDoc& doc) {
  // Uses a walk of its own to look ahead, so the one that the dialog later runs starts afresh.
  const auto hasMistake = [&](const TFragment& range) { return TSpellWalk(doc, TCompoundFragment(range)).Next(); };
  // The whole story is tested first, so that no header is opened when there is nothing to find.
  // While a field is being edited the headers are left out, and the check goes on as if they were
  // done.
  if (doc.EditedField || !hasMistake(doc.GetStoryRange(stHeadersFooters))) return true;
  for (TField* header : doc.CollectFields(doc.GetStoryRange(stHeadersFooters), fkHeaderFooter)) {
    if (!hasMistake(doc.GetFieldRange(*header)) || !OpenHeaderFooter(doc, *header)) continue;
    // Closing the dialog leaves the header open at the mistake, since LeaveHeaderFooter is reached
    // only after the last one.
    if (!Walk(doc, {doc, TCompoundFragment(doc.GetFieldRange(*header))})) return false;
  }
  doc.LeaveHeaderFooter();
  return true;
}

// Goes through the selection if there is one, then the document, then the headers and footers.
// Closing the dialog at any stage, or answering No after the selection, ends it without the final
// message.
void CheckSpelling(TDoc& doc, const TCompoundFragment& first) {
  BackgroundSpelling().CheckPendingWord(doc);
  if (!first.IsCaretOnly()) {
    const char* question =
        "La vérification de la sélection est terminée.\r\rVoulez-vous vérifier le reste du document ?";
    if (!Walk(doc, {doc, first}) || Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  }
  if (!Walk(doc, {doc, doc.HasSelection() ? doc.Selection.Last().End : doc.Caret})) return;
  if (!WalkHeaders(doc)) return;
  doc.ClearSelection();
  Host().ShowMessageBox("La vérification orthographique est terminée.", bkInformation, bbOk);
}

// Null when there is none, and the user wants none.
TUserWords* NeedUserDictionary(int32_t language) {
  TSpellchecker* checker = GetSpellcheckManager().FindChecker(language);
  if (!checker) TellMissingChecker(language);
  if (!checker || !checker->User.Dictionaries().empty()) return checker ? &checker->User : nullptr;
  const std::string question = "Aucun dictionnaire personnel n'est actuellement disponible pour cette langue (" +
                               GetLanguageName(language) + "). Voulez-vous en créer un ?";
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return nullptr;
  checker->User.NewDictionary();
  return &checker->User;
}

}  // namespace

void TellMissingChecker(int32_t language) {
  // Remembered by primary language, so variants share one entry: 0x040C and 0x0C0C both give 0x0C.
  GetSpellcheckManager().ToldMissing.insert(PRIMARYLANGID(static_cast<LCID>(language)));
  Host().ShowMessageBox(DescribeMissingFile(ldSpelling, language), bkInformation, bbOk);
}

void AddToUserDictionary(int32_t language, size_t index, std::u16string_view word) {
  if (TUserWords* user = NeedUserDictionary(language)) user->AddToUserDictionary(index, word);
}

// Works on a copy of the words, which replaces the dictionary only when the editor is confirmed.
// The index must be that of an existing dictionary; 0 also fits one that has just been made.
void EditUserDictionary(int32_t language, size_t index, std::u16string_view word) {
  TUserWords* user = NeedUserDictionary(language);
  if (!user) return;
  const TUserWords::TDictionary& dictionary = user->Dictionaries()[index];
  std::vector<std::u16string> words = dictionary.Words.List();
  const std::string name = WideToUtf8(ChangeFileExt(ExtractFileName(dictionary.Path), {}));
  if (ExecuteStringListEditor(name, "Mo&ts :", htSpelling, words, word))
    user->SetUserDictionary(index, TWordSet(words));
}

void CheckSpellingOf(TDoc& doc, const TDocSpan& word) { CheckSpelling(doc, MakeFragmentFromSpan(word)); }

void AddSpellingCommands() {
  static const TCommand commands[] = {
      {{cmSpelling},
       NeedsText,
       [](const TCommandCall& call) { CheckSpelling(call.Doc(), TCompoundFragment(call.Doc().Selection)); }},
  };
  AddCommands(commands);
}
