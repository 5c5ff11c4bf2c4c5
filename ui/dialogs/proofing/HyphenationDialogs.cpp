// Hyphenation: the options of a document with the user's exceptions, and the question about one word.
#include "commands/CommandTable.h"
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/Languages.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Languages.h"
#include "platform/Look.h"
#include "proofing/Hyphenation.h"
#include "proofing/LanguageFiles.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/WordListEditor.h"

namespace {

// --- One word

// The word with its breaks, of which one is chosen: by a click, or with the arrow keys. What doesn't fit is pale.
class TBreakChooser : public TCustomControl {
 public:
  // The tab stop matters because the arrow keys reach this control only while it has the focus.
  explicit TBreakChooser(TComponent* owner) : TCustomControl(owner) {
    SetTabStop(true);
    SetSize(ScaleDialogUnit(380), ScaleDialogUnit(44));
  }

  // Preselects the last listed break that still fits, or Fitting itself when none does. With
  // breaks 2, 5 and 8 and Fitting 6, Chosen starts at 6, becomes 2, then 5, and 8 leaves it at 5.
  void SetWord(const TWordToBreak& word) {
    word_ = word;
    Chosen = word.Fitting;
    for (const int place : word.Breaks) Chosen = place <= word.Fitting ? place : Chosen;
    Invalidate();
  }

  // The number of letters in front of the break. The form reads it once the question is answered.
  int Chosen = 0;

 protected:
  void Paint() override {
    const RECT client = GetClientRect();
    Canvas.FillRectWithColor(Look().Window, client);
    DrawFieldFrame(Canvas.GetHandle(), client, Focused() ? lsFocused : lsNormal);
    Canvas.Font = Font;
    // Words under 28 characters are drawn half as large again as the control's font; from 28 on
    // the factor is 2 / 2, which leaves the size as it is.
    Canvas.Font.SetHeight(Font.GetHeight() * (word_.Word.size() < 28 ? 3 : 2) / 2);
    const int top = Canvas.TextTopInRect(client), hyphen = Canvas.TextWidthW(u"-") + LookPixels(4);
    int x = LookPixels(12);
    // Rebuilt at each painting, so a click is measured against what is on the screen.
    edges_.clear();
    for (int i = 0; i < std::ssize(word_.Word); i++) {
      if (i == Chosen) {
        FillRoundRect(Canvas.GetHandle(), {x, top, x + hyphen, top + Canvas.TextHeight()}, Look().Radius, Look().Accent,
                      Look().Accent);
      }
      // Taken before a hyphen is drawn, so the edge of a place with a hyphen lies in front of that
      // hyphen and not behind it.
      edges_.push_back(x);
      Canvas.Brush.SetStyle(bsClear);
      // The chosen place gets its hyphen even when it is not among the word's breaks, since the
      // arrow keys and clicks can go to any letter that fits.
      if (i == Chosen || std::ranges::count(word_.Breaks, i)) {
        Canvas.Font.SetColor(i == Chosen ? Look().AccentText : Look().GrayText);
        Canvas.TextOutW(x + LookPixels(2), top, u"-");
        x += hyphen;
      }
      const std::u16string letter = word_.Word.substr(static_cast<size_t>(i), 1);
      // With Fitting 6 the letters 0 to 5 have the normal colour, and those from 6 on are gray.
      Canvas.Font.SetColor(i < word_.Fitting ? Look().Text : Look().GrayText);
      Canvas.TextOutW(x, top, letter);
      x += Canvas.TextWidthW(letter);
    }
  }

  void MouseDown(TMouseButton, TShiftState, int x, int) override {
    SetFocus();
    // One edge is stored per letter, so the index of the nearest edge is itself the place. Choose
    // then corrects an index that is out of range, such as 0 for a click in front of the first
    // letter.
    const auto nearest = std::ranges::min_element(edges_, {}, [&](int edge) { return std::abs(edge - x); });
    Choose(static_cast<int>(nearest - edges_.begin()));
  }

  void KeyDown(WORD& key, TShiftState shift) override {
    if (key == VK_LEFT || key == VK_RIGHT) Choose(Chosen + (key == VK_LEFT ? -1 : 1));
  }

  void Dispatch(TWndMessage& message) override {
    TCustomControl::Dispatch(message);
    // Without this answer a dialog uses the arrow keys to move the focus, and KeyDown wouldn't see
    // them. It is added after the base class has set its own result.
    if (message.Msg == WM_GETDLGCODE) message.Result |= DLGC_WANTARROWS;
    // The frame shows the focus, so both changes need a new painting.
    if (message.Msg == WM_SETFOCUS || message.Msg == WM_KILLFOCUS) Invalidate();
  }

 private:
  void Choose(int place) {
    // A break needs at least one letter in front of it and can't lie beyond what fits. The inner
    // max keeps the upper bound from falling below 1 when Fitting is 0, which std::clamp doesn't
    // allow.
    Chosen = std::clamp(place, 1, std::max(1, word_.Fitting));
    Invalidate();
  }

  TWordToBreak word_{};
  std::vector<int> edges_;  // in front of each letter, as last painted
};

// Asks about one word at a time; the same form is shown again for each word of a run, so it stays
// where the user has moved it unless it would cover the line.
class TManualHyphenationForm : public TQuestionForm {
 public:
  explicit TManualHyphenationForm(TDoc& doc) : TQuestionForm("Coupe de mots manuelle"), doc_(doc) {
    HelpContext = htHyphenation;
    DlgButtons->Buttons |= 1 << dbApply;
    DlgButtons->OkCaption = "&Oui";
    Arrange(InColumn({Label("&Couper le mot à cet endroit ?"), chooser_}));
    DlgButtons->Row[dbApply]->SetCaption("&Non");
    // The Apply button serves as No: giving it a modal result makes it close the form, and Ask
    // tells it from OK by mrNo.
    DlgButtons->Row[dbApply]->ModalResult = mrNo;
  }

  // Yes gives the chosen place and No gives 0. Any other way of closing gives an empty optional,
  // which is a different answer from 0.
  std::optional<int> Ask(const TWordToBreak& word) {
    chooser_->SetWord(word);
    SetActiveControl(chooser_);
    KeepClearOfSelection(*this, doc_);
    const TModalResult answer = ShowModal();
    return answer == mrOk ? chooser_->Chosen : answer == mrNo ? 0 : std::optional<int>();
  }

 private:
  TDoc& doc_;
  // Initialised before the constructor's body runs, which already puts it into the layout.
  TBreakChooser* const chooser_ = new TBreakChooser(this);
};

// --- The options

void RewrapHyphenatedDocuments() {
  for (TDoc* doc : CommandHost.Documents()) {
    if (!doc->Hyphenation.Automatic) continue;
    const TFlagScope still(*doc, {sfNoCaretScroll});
    doc->Do.Run(daHyphenation, [doc] {  // which leaves no step
      doc->InvalidateFromPar(0);
      doc->RewrapAll();
    });
  }
}

// Takes effect at once when the list editor is confirmed; cancelling it changes nothing and spares
// the rewrapping.
void EditExceptions(int32_t language) {
  std::vector<std::u16string> words = GetHyphManager().GetExceptions(language);
  if (!ExecuteStringListEditor("Exceptions de coupe - " + GetLanguageName(language),
                               "&Mots, avec un trait d'union à chaque coupe permise :", htHyphenation, words)) {
    return;
  }
  GetHyphManager().SetExceptions(language, words);
  RewrapHyphenatedDocuments();
}

void SetOptions(TDoc& doc, const THyphenation& options) {
  const int32_t language = GetCaretLanguage(doc);
  // Must be worked out before SetHyphOptions, which changes the options it compares with. Only the
  // step from off to on can lead to the message about missing patterns, so other changes of the
  // options don't repeat it.
  const bool begins = options.Automatic && !doc.Hyphenation.Automatic;
  SetHyphOptions(doc, options);
  if (!begins || language == NoProofing || GetHyphManager().HasPatterns(language)) return;
  Host().ShowMessageBox(DescribeMissingFile(ldHyphenation, language), bkInformation, bbOk);
}

// The dialog ends in one of two ways: OK applies the options through SetOptions, while the manual
// button passes them to HyphenateManually together with the question to ask about each word.
void HyphenationCommand(const TCommandCall& call) {
  constexpr int32_t WidestZone = 31680, MostLines = 99;
  TDoc& doc = call.Doc();
  const int32_t language = GetCaretLanguage(doc);
  TQuestionForm form("Coupe de mots");
  form.HelpContext = htHyphenation;
  TCheckBox* automatic = form.AddCheck("Coupe de mots &automatique", doc.Hyphenation.Automatic);
  TCheckBox* capitals = form.AddCheck("Couper les mots en MA&JUSCULES", doc.Hyphenation.Capitals);
  auto* zone = new TLengthEdit(&form, doc.Hyphenation.Zone, 0, WidestZone);
  // The upper limit grows with the document's own value, so that a document with 120 can show it
  // in a field that otherwise ends at 99.
  TUpDownEdit* limit =
      form.AddNumber(doc.Hyphenation.ConsecutiveLimit, 0, std::max(MostLines, doc.Hyphenation.ConsecutiveLimit));
  bool manually = false;
  // Goes through the OK button, so the form closes as it does for OK. Only if that has really
  // given mrOk is the manual run noted.
  TButton* manual = form.AddButton("Coupe &manuelle...", [&] {
    form.DlgButtons->Row[dbOk]->Click();
    manually = form.ModalResult == mrOk;
  });
  // The exceptions are stored by their own dialog, so they remain even if this one is cancelled
  // afterwards.
  TButton* exceptions = form.AddButton("&Exceptions...", [&] { EditExceptions(language); });
  exceptions->SetEnabled(language != NoProofing);
  form.Arrange(InColumn(
      {automatic, capitals,
       InGrid(2, {form.Label("&Zone de coupe :"), zone, form.Label("Coupes &consécutives (0 : sans limite) :"), limit}),
       InRow({manual, exceptions})}));
  if (form.ShowModal() != mrOk) return;
  const THyphenation options{automatic->GetChecked(), capitals->GetChecked(), zone->GetTwips(), limit->GetValue()};
  if (!manually) return SetOptions(doc, options);
  TManualHyphenationForm question(doc);
  HyphenateManually(doc, options, [&](const TWordToBreak& word) { return question.Ask(word); });
}

// Changes one flag in a copy and goes through SetOptions, so switching on from here also tells of
// missing patterns.
void ToggleAutomatic(const TCommandCall& call) {
  THyphenation options = call.Doc().Hyphenation;
  options.Automatic = !options.Automatic;
  SetOptions(call.Doc(), options);
}

TCheckState AutomaticState(const TCommandCall& call) {
  // The state is also asked for without a document, so Target is tested before Doc() is used.
  return call.Target && call.Doc().Hyphenation.Automatic ? csOn : csOff;
}

}  // namespace

void AddHyphenationCommands() {
  static const TCommand commands[] = {
      {{cmHyphenation}, NeedsText, HyphenationCommand},
      {{cmAutomaticHyphenation}, NeedsDocument, ToggleAutomatic, AutomaticState},
  };
  AddCommands(commands);
}
