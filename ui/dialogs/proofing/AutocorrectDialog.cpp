// The options of the automatic correction: which rules work, and the lists and the punctuation of one language.
#include "commands/CommandTable.h"
#include "editing/text/Languages.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/WordListEditor.h"
#include "ui/framework/controls/Tabs.h"

namespace {

constexpr std::pair<TAutocorrectFlag, const char*> Switches[] = {
    {acWhileTyping, "Correction automati&que en cours de frappe"},
    {acTwoCapitals, "Corriger &DEux MAjuscules INitiales"},
    {acSentenceCapital, "Majuscule en dé&but de phrase"},
    {acCapsLock, "Corriger l'utilisation erro&née de la touche vERR.mAJ."},
    {acSpaces, "Gestion des es&paces"},
    {acReplace, "Remplace&ment de texte"},
    {acOrdinals, "Ordinaux - M&ettre les abréviations en exposant (1°, 2°)"},
    {acFractions, "Fractions (1/2) - Mettre en exposant et &indice (½)"},
    {acAddresses, "Convertir les URL en h&yperliens"},
    {acLists, "Listes à puces ou numérotées aut&omatiques"},
    {acRules, "Remplacer 3 tirets par une ligne hori&zontale"},
    {acLearnFromChecker,
     "A&jout automatique des éléments associés à la commande \"Tout remplacer\" du vérificateur orthographique"},
};

// Blanks at the ends of a text count, and must be seen.
std::u16string WithVisibleBlanks(std::u16string text) {
  if (text.empty()) return text;
  for (char16_t* end : {&text.front(), &text.back()}) *end = *end == u' ' ? u'·' : *end;
  return ReplaceCharW(text, u'\u00A0', u'°');
}

// Two fields over a list of two columns.
class TReplacementsPage {
 public:
  TReplacementsPage(TQuestionForm& form, TAutocorrectLangOptions& options)
      : From(new TEdit(&form)), To(new TEdit(&form)), form_(form), options_(options) {
    for (TEdit* field : {From, To}) field->SetWidth(ScaleDialogUnit(190));
    From->SetMaxLength(255);  // the other one takes whole closing formulas
    From->OnChange = [this](TComponent*) {
      ShowReplacement();
      Update(true);
    };
    To->OnChange = [this](TComponent*) { Update(false); };
    add_->SetWidth(remove_->GetWidth());
    list_->SetStyle(lbOwnerDrawFixed);
    list_->SetSize(ScaleDialogUnit(380), ScaleDialogUnit(200));
    list_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawPair(index, rect); };
    list_->OnClick = [this](TComponent*) {
      if (list_->GetItemIndex() < 0) return;
      const TReplaceText_Pair& pair = pairs_[static_cast<size_t>(list_->GetItemIndex())];
      To->Clear();
      From->SetTextW(pair.From);
    };
    Fill();
  }

  TLayout Layout() {
    return InGrid(2, {InGrid(2, {InColumn({form_.Label("&Remplacer :"), From}).Widening(),
                                 InColumn({form_.Label("&Par :"), To}).Widening()}),
                      InColumn({form_.Label(" "), add_}), TLayout(list_).Growing(), InColumn({remove_})});
  }

  void Update(bool follow) {
    const auto found = Find();
    const bool listed = found != pairs_.end();
    if (follow) list_->SetItemIndex(listed ? static_cast<int>(found - pairs_.begin()) : -1);
    add_->SetCaption(listed ? "M&odifier" : "Aj&outer");
    const bool same = listed && found->From == From->GetTextW() && found->To == To->GetTextW();
    MakeDefaultWhileEnabled(form_, *add_, !NormalizeWord(From->GetTextW()).empty() && !To->GetTextW().empty() && !same);
    remove_->SetEnabled(listed);
  }

  // The pair that stands in the fields is meant too, though "Ajouter" wasn't pressed.
  void Store() {
    if (add_->GetEnabled()) options_.SetReplacement({From->GetTextW(), To->GetTextW()});
  }

  TEdit *const From, *const To;

 private:
  std::vector<TReplaceText_Pair>::const_iterator Find() const {
    const std::u16string key = LowerCaseW(NormalizeWord(From->GetTextW()));
    return std::ranges::find_if(pairs_, [&](const auto& pair) { return LowerCaseW(pair.From) == key; });
  }

  // What the user has typed for a new pair stays; what a listed one has shown goes with it.
  void ShowReplacement() {
    if (To->GetTextW() != shown_ && !To->GetTextW().empty()) return;
    const auto found = Find();
    To->SetTextW(shown_ = found != pairs_.end() ? found->To : std::u16string());
  }

  void Fill() {
    pairs_.clear();
    for (const auto& [key, pair] : options_.Replacements()) pairs_.push_back(pair);
    std::ranges::sort(pairs_, [](const auto& a, const auto& b) { return CompareTextW(a.From, b.From) < 0; });
    list_->Items.Clear();
    for (const TReplaceText_Pair& pair : pairs_) list_->Items.AddW(pair.From);
  }

  void Changed() {
    const int top = list_->GetTopIndex();
    Fill();
    list_->SetTopIndex(top);
    From->SetFocus();
    Update(true);
  }

  void DrawPair(int index, const RECT& rect) {
    TCanvas& canvas = list_->Canvas;
    const TReplaceText_Pair& pair = pairs_[static_cast<size_t>(index)];
    const int middle = To->GetLeft() - From->GetLeft(), top = canvas.TextTopInRect(rect);
    canvas.TextRectW({rect.left, rect.top, middle, rect.bottom}, LookPixels(6), top, WithVisibleBlanks(pair.From));
    canvas.TextRectW({middle, rect.top, rect.right, rect.bottom}, middle + LookPixels(6), top,
                     WithVisibleBlanks(pair.To));
  }

  TQuestionForm& form_;
  TAutocorrectLangOptions& options_;
  std::vector<TReplaceText_Pair> pairs_;
  std::u16string shown_;  // the replacement of a listed pair, which stands in the field
  TListBox* const list_ = new TListBox(&form_);
  TButton* const add_ = form_.AddButton("Aj&outer", [this] {
    options_.SetReplacement({From->GetTextW(), shown_ = To->GetTextW()});
    Changed();
  });
  TButton* const remove_ = form_.AddButton("&Supprimer", [this] {
    options_.RemoveReplacement(From->GetTextW());
    From->Clear();
    To->Clear();
    Changed();
  });
};

// The codes of tabs and breaks are in the sets too; they are not shown, and stay.
std::u16string SignsOf(std::u16string set, bool codes) {
  std::erase_if(set, [&](char16_t c) { return c == u' ' || (c < u' ') != codes; });
  return set;
}

class TAutocorrectOptionsForm : public TQuestionForm {
 public:
  TAutocorrectOptionsForm(int32_t language, std::u16string_view word)
      : TQuestionForm("Options de correction automatique - " + GetLanguageName(language)),
        options_(GetAutocorrectManager().GetLangOptions(language)) {
    HelpContext = htAutocorrect;
    auto* pages = new TPageControl(this);
    Arrange(InPages(pages, {{"Règles", Rules()},
                            {"Remplacements", replacements_.Layout()},
                            {"Typographie", Typography()},
                            {"Exceptions", Exceptions()}}));
    replacements_.From->SetTextW(word);
    replacements_.Update(true);
    if (word.empty()) return;
    pages->SetActivePageIndex(1);
    SetActiveControl(replacements_.To);
  }

  void Store() {
    replacements_.Store();
    for (const auto& store : stores_) store();
    GetAutocorrectManager().GetLangOptions(options_.Language) = options_;
    AutocorrectOptions.FileExts = fileExts_;
    GetSpellcheckManager().InvalidateResults();
  }

 private:
  template <class TFlags>
  TCheckBox* FlagBox(std::string_view caption, TFlags& flags, int flag) {
    TCheckBox* box = AddCheck(caption, flags & flag);
    stores_.push_back([=, &flags] { flags = static_cast<TFlags>(box->GetChecked() ? flags | flag : flags & ~flag); });
    return box;
  }

  TCheckBox* OptionBox(std::string_view caption, bool& option) {
    TCheckBox* box = AddCheck(caption, option);
    stores_.push_back([box, &option] { option = box->GetChecked(); });
    return box;
  }

  TLayout Rules() {
    std::vector<TLayout> boxes;
    for (const auto& [flag, caption] : Switches) boxes.push_back(FlagBox(caption, AutocorrectOptions.Flags, flag));
    return InColumn(boxes);
  }

  TEdit* SignsField(std::u16string& set) {
    auto* field = new TEdit(this);
    field->SetTextW(SignsOf(set, false));
    stores_.push_back([field, &set] {
      if (field->GetTextW() != SignsOf(set, false)) set = SignsOf(set, true) + SignsOf(field->GetTextW(), false);
    });
    return field;
  }

  TLayout Typography() {
    TSeamPunctuation& signs = options_.Signs();
    auto* quotes = new TComboBox(this);
    quotes->SetStyle(csDropDownList);
    for (int style = 0; style < QuoteStyleCount; style++) quotes->Items.Add(QuoteStyles[style]);
    quotes->SetItemIndex(signs.Quotes);
    stores_.push_back([quotes, &signs] { signs.Quotes = TQuoteStyle(quotes->GetItemIndex()); });
    std::vector<TLayout> groups{
        InGroup("Guillemets",
                InRow({OptionBox("Remplacer les &guillemets \"droits\" par des guillemets", options_.AllowQuotes),
                       TLayout(quotes).Widening()})),
        InGroup("Espaces",
                InColumn({OptionBox("Espaces &insécables là où la typographie les demande", options_.NonbrSpcs),
                          OptionBox("Accepter &deux espaces entre les phrases", signs.TwoSpacesAfterSentence),
                          InGrid(2, {Label("Pas d'espace a&près :"), TLayout(SignsField(signs.Opening)).Widening(),
                                     Label("Pas d'espace a&vant :"), SignsField(signs.Closing)})}))};
    if (const int special = IndexOfSpecialLang(options_.Language); special >= 0) {
      std::vector<TLayout> boxes;
      for (const char* caption : SpecialLangTable[static_cast<size_t>(special)].Options) {
        boxes.push_back(FlagBox(caption, options_.Flags, 1 << boxes.size()));
      }
      groups.push_back(InGroup("Règles de la langue", InColumn(boxes)));
    }
    return InColumn(groups);
  }

  TLayout Exceptions() {
    std::vector<TLayout> rows;
    const auto add = [&](const char* button, const char* title, const char* explanation,
                         std::function<std::vector<std::u16string>()> read,
                         std::function<void(const std::vector<std::u16string>&)> write) {
      TButton* opens = AddButton(button, [=] {
        std::vector<std::u16string> words = read();
        if (ExecuteStringListEditor(title, explanation, htAutocorrect, words)) write(words);
      });
      opens->SetWidth(ScaleDialogUnit(150));
      rows.insert(rows.end(), {opens, Label(ReplaceTextA(explanation, " :", ""))});
    };
    const auto addSet = [&](const char* button, const char* title, const char* explanation, TWordSet& set) {
      add(
          button, title, explanation, [&set] { return set.List(); },
          [&set](const auto& words) { set = TWordSet(words); });
    };
    addSet("&Abréviations...", "Abréviations", "Pas de majuscule après ces mots (etc.) :", options_.Abbreviations);
    addSet("Autres e&xceptions...", "Autres exceptions", "Mots qui ne sont jamais corrigés :", options_.Exceptions);
    addSet("&Ordinaux...", "Ordinaux", "L'exposant suit ^^, # est un nombre (#^^e) :", options_.Ordinals);
    add(
        "&Noms de fichiers...", "Fichiers pris en charge",
        "Extensions des noms qui restent tels quels :", [this] { return fileExts_; },
        [this](const auto& extensions) {
          fileExts_.clear();
          for (const std::u16string& extension : extensions)
            fileExts_.push_back(LowerCaseW(RemoveCharW(extension, u'.')));
          std::ranges::sort(fileExts_);
        });
    return InGrid(2, rows);
  }

  TAutocorrectLangOptions options_;  // copies, until the user says OK
  std::vector<std::u16string> fileExts_ = AutocorrectOptions.FileExts;
  std::vector<std::function<void()>> stores_;
  TReplacementsPage replacements_{*this, options_};
};

}  // namespace

void ExecuteAutocorrectOptionsDialog(int32_t language, std::u16string_view word) {
  TAutocorrectOptionsForm form(language, word);
  if (form.ShowModal() == mrOk) form.Store();
}

void AddAutocorrectCommands() {
  static const TCommand commands[] = {
      {{cmAutocorrect}, NeedsText, [](const TCommandCall& call) { RunAutoCorrect(call.Doc()); }},
      {{cmAutocorrectOptions},
       NeedsText,
       [](const TCommandCall& call) { ExecuteAutocorrectOptionsDialog(GetCaretLanguage(call.Doc()), {}); }},
  };
  AddCommands(commands);
}
