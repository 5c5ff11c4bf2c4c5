// The window that asks about each change while the automatic correction goes through a document.
#include "commands/CommandTable.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "ui/ViewCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/TextField.h"
#include "ui/framework/App.h"
#include "ui/framework/viewers/Markup.h"

namespace {

// It comes with the first question and stays to the end; the other windows are disabled meanwhile.
class TAutocorrectPopup : public TQuestionForm, public TPassQuestions {
 public:
  explicit TAutocorrectPopup(TDoc& doc) : TQuestionForm("Correction automatique"), doc_(doc) {
    HelpContext = htAutocorrect;
    SetBorderIcons(biSystemMenu);
    DlgButtons->Buttons = 1 << dbCancel;
    Arrange(InColumn(
        {question_, InGrid(3, {accept_, Answer("D'accord pour &tout", paAcceptAlways),
                               Answer("Correction a&utomatique", paAutomatic), Answer("&Pas d'accord", paReject),
                               Answer("&Aucune correction", paRejectAlways)})}));
    accept_->SetDefault(true);
    OnClose = [this](TComponent*, TCloseAction& action) {
      answer_ = paCancel;
      action = caNone;
    };
  }
  ~TAutocorrectPopup() override { EnableThreadWindows(disabled_); }

  TPassAnswer Ask(const std::string& question, const std::u16string& textBefore) override {
    std::u16string text =
        u"^b" + ReplaceTextW(WithoutMarkup(ReplaceTextW(Utf8ToWide(question), u"\r", u" ")), u"  ", u" ") + u"^d";
    const bool readable = std::ranges::any_of(textBefore, [](char16_t c) { return c > u' '; });
    if (readable) text += u"^p^pTexte d'origine : " + WithoutMarkup(LeftStrW(textBefore, 60));
    question_->SetText(text);
    KeepClearOfSelection(*this, doc_);
    if (!GetVisible()) {
      Show();
      disabled_ = DisableThreadWindows(GetHandle());
    }
    accept_->SetFocus();
    for (answer_.reset(); !answer_ && !App->Terminated;) App->HandleMessage();
    return answer_.value_or(paCancel);
  }

  bool IsCancelled() override {
    constexpr int ParsBetweenPolls = 50;
    if (GetVisible() && ++pars_ % ParsBetweenPolls == 0) App->ProcessMessages();
    return answer_ == paCancel;
  }

 protected:
  void DlgButtonClick(TComponent*, int) override { answer_ = paCancel; }

 private:
  TButton* Answer(std::string_view caption, TPassAnswer answer) {
    TButton* button = AddButton(caption, [this, answer] { answer_ = answer_.value_or(answer); });
    button->SetWidth(ScaleDialogUnit(150));
    return button;
  }

  TDoc& doc_;
  TTextField* const question_ = new TTextField(this, 300, 72);
  TButton* const accept_ = Answer("&D'accord", paAccept);
  std::optional<TPassAnswer> answer_;
  std::vector<HWND> disabled_;
  int pars_ = 0;
};

// Spaces are corrected too: they must be seen.
class TMarksShown {
 public:
  TMarksShown() : switched_(GetCheckState(cmFormattingMarks) != csOn && ExecuteCommand(cmFormattingMarks)) {}
  ~TMarksShown() {
    if (switched_) ExecuteCommand(cmFormattingMarks);
  }

 private:
  const bool switched_;
};

}  // namespace

void RunAutoCorrect(TDoc& doc) {
  int changes = 0;
  {
    const TMarksShown marks;
    TAutocorrectPopup popup(doc);
    changes = AutoCorrectDocument(doc, popup);
  }
  if (App->MainForm) App->MainForm->SetFocus();
  if (changes < 0) return;
  Host().ShowMessageBox("Correction automatique terminée.\r" + std::to_string(changes) + " changement(s) effectué(s).",
                        bkInformation, bbOk);
}
