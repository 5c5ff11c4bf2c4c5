// The dialog of footnotes and endnotes: how they are numbered and where they stand, and the mark of a new one.
#include "commands/CommandTable.h"
#include "commands/inserting/NoteCommands.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"
#include "ui/dialogs/references/ReferenceDialogs.h"

namespace {

constexpr int32_t SymbolNumbers = 9;
struct TChoice {
  const char* Name;
  int32_t Value;
};
constexpr TChoice NumberStyles[] = {
    {"1, 2, 3...", nsArabic},        {"a, b, c...", nsLowerLetters},  {"A, B, C...", nsUpperLetters},
    {"i, ii, iii...", nsLowerRoman}, {"I, II, III...", nsUpperRoman}, {"*, †, ‡, §...", SymbolNumbers},
};
constexpr TChoice FootnotePositions[] = {{"En bas de page", npPageBottom}, {"Sous le texte", npBeneathText}};
constexpr TChoice EndnotePositions[] = {{"Fin de document", npDocumentEnd}, {"Fin de section", npSectionEnd}};
// GetNoteFormats and the form keep these values as they are, but ShowKind offers endnotes only the
// first two entries, so the one that restarts on each page has to stay last.
constexpr TChoice Restarts[] = {{"Continue", nrContinuous},
                                {"Recommencer à chaque section", nrEachSection},
                                {"Recommencer à chaque page", nrEachPage}};

// Each choice carries its value as the item's object. The rows can therefore be reordered freely,
// and Read gets the value back without knowing which list it came from.
void Fill(TComboBox& box, std::span<const TChoice> choices, int32_t value) {
  box.Items.Clear();
  for (const TChoice& choice : choices) box.Items.AddObject(choice.Name, choice.Value);
  box.SelectObject(value);
}

// A value that the list lacks stays until the user chooses another.
void Read(TComboBox& box, int32_t& value) {
  if (box.GetItemIndex() >= 0) value = static_cast<int32_t>(box.GetSelectedObject());
}

// The options of both kinds come from the section of the first selected paragraph, while the
// formats of the reference marks belong to the whole document. It is called for the form's first
// state and again after the dialog, so that the two can be compared.
TNoteFormats GetNoteFormats(TDoc& doc) {
  const TSection& section = *doc.GetSection(GetFirstSelectedPar(doc));
  return {section.FootnoteOptions, section.EndnoteOptions, doc.FootnoteRefFormat, doc.EndnoteRefFormat};
}

// Other sections may have settings of their own, which stay where the user hasn't chosen anything else.
TNoteOptions GetChanges(const TNoteOptions& before, TNoteOptions now) {
  // Goes through the options by member pointer. If a section had StartAt 1 and nsArabic, and the
  // form returns 1 and nsLowerRoman, StartAt becomes Unset and only the number style is left to
  // apply.
  for (const auto field : NoteOptionFields) {
    if (now.*field == before.*field) now.*field = Unset;
  }
  return now;
}

// Holds the settings of footnotes and endnotes together, though the controls show one kind at a
// time. ShowKind fills the controls from Formats and Separators, TakeKind writes them back, and
// Endnote says which half both work on.
class TNotesForm : public TQuestionForm {
 public:
  TNotesForm(TDoc& doc, bool inserts);

  TNoteFormats Formats;
  // Bit 1 stands for the line above footnotes and bit 2 for the one above endnotes, as
  // SeparatorBit gives them.
  uint8_t Separators;
  bool Endnote;
  std::u16string MarkFont;  // of a symbol that was chosen
  // Empty text stands for automatic numbering.
  std::u16string GetMark() const { return own_->GetChecked() ? mark_->GetTextW() : u""; }
  TApplyScope GetScope() const { return TApplyScope(scope_->GetSelectedObject()); }
  bool ValidateFields() override;

 private:
  TComboBox* AddList();
  // Follows Endnote at once, so pending input has to be taken before Endnote changes.
  TNoteOptions& Options() { return Endnote ? Formats.EndnoteOptions : Formats.FootnoteOptions; }
  uint8_t SeparatorBit() const { return Endnote ? 2 : 1; }
  void ShowKind();
  void TakeKind();
  void ChooseSymbol();

  TRadioButton *footnote_, *endnote_, *automatic_, *own_;
  TComboBox *position_, *style_, *restart_, *scope_;
  void ShowStartIn(int32_t numberStyle);
  TUpDownEdit* start_;
  TCheckBox* separator_;
  TEdit* mark_;
};

TNotesForm::TNotesForm(TDoc& doc, bool inserts)
    : TQuestionForm(inserts ? "Notes de bas de page et de fin" : "Options des notes"), Separators(doc.NoteSeparators) {
  HelpContext = htNotes;
  Formats = GetNoteFormats(doc);
  const TList<TField*>& selected = doc.GetSelectionContext().Notes;
  // A new note starts with the kind chosen last. Options of existing notes start with the kind of
  // the first selected note, if there is one.
  Endnote = inserts || selected.IsEmpty() ? LastChoices.NoteKind == 2 : selected[0]->Endnote;
  footnote_ = AddChoice("Note de &bas de page", !Endnote);
  endnote_ = AddChoice("Note de &fin", Endnote);
  automatic_ = AddChoice("Numérotation auto&matique", true);
  own_ = AddChoice("Appel pe&rsonnalisé :");
  mark_ = new TEdit(this);
  mark_->SetWidth(ScaleDialogUnit(70));
  mark_->SetMaxLength(10);
  EnterWhenChosen(own_, mark_);
  position_ = AddList();
  style_ = AddList();
  restart_ = AddList();
  scope_ = AddList();
  start_ = AddNumber(1, 1, INT16_MAX);
  separator_ = AddCheck("&Trait de séparation au-dessus des notes");
  TApplyScope preferred;  // one that inserts no break
  for (const TApplyScope scope :
       GetApplyScopes(doc, 1u << apWholeDocument | 1u << apThisSection | 1u << apSelectedSections, preferred)) {
    scope_->Items.AddObject(ApplyScopeNames[scope], scope);
  }
  scope_->SelectObject(preferred);
  TButton* font = AddButton("Po&lice des appels...", [this, &doc] {
    // With |= a later call of the format dialog can't take back what an earlier one has set.
    Formats.FormatsAllMarks |=
        EditCharFormat(doc, Endnote ? Formats.EndnoteRefFormat : Formats.FootnoteRefFormat, PartialFormat);
  });

  std::vector<TLayout> groups{InGroup("Type", InRow({footnote_, endnote_}))};
  // The controls for the mark exist in both cases but are laid out only for an insertion. Without
  // them automatic_ stays chosen, and GetMark returns an empty text.
  if (inserts) {
    TButton* symbol = AddButton("&Symbole...", [this] { ChooseSymbol(); });
    groups.push_back(InGroup("Appel de note", InColumn({automatic_, InRow({own_, mark_, symbol})})));
    DlgButtons->Buttons |= 1 << dbApply;
  }
  groups.push_back(
      InGroup("Format", InColumn({InGrid(2, {Label("&Position :"), position_, Label("F&ormat des numéros :"), style_,
                                             Label("&Commencer à :"), start_, Label("&Numérotation :"), restart_}),
                                  separator_, InRow({font})})));
  groups.push_back(InRow({Label("Appli&quer :"), TLayout(scope_).Widening()}));
  DlgButtons->OkCaption = inserts ? "&Insérer" : "&Appliquer";
  Arrange(InColumn(std::move(groups)));
  if (inserts) DlgButtons->Row[dbApply]->SetCaption("&Appliquer");

  ShowKind();
  // The order matters: the controls still show the old kind, so they are saved under it before
  // Endnote switches and the other kind is shown. Otherwise the settings of one kind would land in
  // the other.
  footnote_->OnClick = endnote_->OnClick = [this](TComponent*) {
    TakeKind();
    Endnote = endnote_->GetChecked();
    ShowKind();
  };
  style_->OnChange = [this](TComponent*) {
    if (style_->GetItemIndex() >= 0) ShowStartIn(static_cast<int32_t>(style_->GetSelectedObject()));
  };
  // An emptied field goes back to automatic numbering, and any text chooses the custom mark.
  // Editing also drops the font of a chosen symbol; the field's own font is restored only if there
  // was such a symbol font.
  mark_->OnChange = [this](TComponent*) {
    (mark_->GetTextW().empty() ? automatic_ : own_)->SetChecked(true);
    if (std::exchange(MarkFont, {}).empty()) return;
    mark_->Font.SetName(Font.GetName());
  };
  SetActiveControl(Endnote ? endnote_ : footnote_);
}

TComboBox* TNotesForm::AddList() {
  auto* list = new TChoiceBox(this, {}, Unset);
  list->SetWidth(ScaleDialogUnit(230));
  return list;
}

void TNotesForm::ShowStartIn(int32_t numberStyle) {
  start_->NumberStyle = numberStyle;
  start_->SetSepDigits(0);  // shows the number anew
}

void TNotesForm::ShowKind() {
  Fill(*position_, Endnote ? EndnotePositions : FootnotePositions, Options().Position);
  Fill(*style_, NumberStyles, Options().NumberStyle);
  // Endnotes get two entries, footnotes all three.
  Fill(*restart_, std::span(Restarts).first(Endnote ? 2 : 3), Options().Restart);
  start_->SetValue(Options().StartAt);
  ShowStartIn(Options().NumberStyle);
  separator_->SetChecked(Separators & SeparatorBit());
}

void TNotesForm::TakeKind() {
  Read(*position_, Options().Position);
  Read(*style_, Options().NumberStyle);
  Read(*restart_, Options().Restart);
  Options().StartAt = start_->GetValue();
  // Only the bit of the shown kind changes. With Separators 3 and the box unticked for endnotes, 3
  // & ~2 leaves 1, so footnotes keep their line.
  Separators = static_cast<uint8_t>((Separators & ~SeparatorBit()) | (separator_->GetChecked() ? SeparatorBit() : 0));
}

// Borrows a list level to carry character and font through ChooseSymbolOf, starting from the
// symbol chosen last. If the user gives up there, neither the form nor the last choices change.
void TNotesForm::ChooseSymbol() {
  TListLevel symbol;
  const TRegFont* last = FontManager->GetRegFont(LastChoices.Ftn_CustomMarkFont);
  symbol.NumberText.assign(1, static_cast<char16_t>(LastChoices.Ftn_CustMarkSymb));
  symbol.CharFormat[cpFont] = LastChoices.Ftn_CustomMarkFont.empty() ? Unset : static_cast<int32_t>(last->Handle());
  if (!ChooseSymbolOf(symbol, "Symbole de l'appel de note")) return;
  mark_->SetTextW(symbol.NumberText);
  own_->SetChecked(true);
  // Set after the text, because the OnChange handler of mark_ empties MarkFont.
  MarkFont = symbol.CharFormat[cpFont] == Unset ? u"" : FontManager->FontOf(symbol.CharFormat)->Name;
  if (!MarkFont.empty()) mark_->Font.SetName(WideToUtf8(MarkFont));
  LastChoices.Ftn_CustomMarkFont = MarkFont;
  LastChoices.Ftn_CustMarkSymb = symbol.NumberText[0];
}

bool TNotesForm::ValidateFields() {
  if (!TQuestionForm::ValidateFields()) return false;
  // Formats and Separators are read by the caller once the dialog has closed, so the kind still on
  // show is saved here. The other kind was saved when the user switched away from it.
  TakeKind();
  return true;
}

void RunNotesDialog(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // The options command, and any call from within a note, gets the form without insertion.
  const bool offersInsertion = call.Id == cmNotesDialog && !SelectionInNotes(doc);
  TNotesForm form(doc, offersInsertion);
  if (form.ShowModal() != mrOk) return;
  LastChoices.NoteKind = form.Endnote ? 2 : 1;
  // Both buttons end the dialog with mrOk, and only LastClicked tells "Apply" from "Insert".
  const bool inserts = offersInsertion && form.DlgButtons->LastClicked != dbApply;
  const TNoteFormats before = GetNoteFormats(doc);
  TNoteFormats changes = form.Formats;
  changes.FootnoteOptions = GetChanges(before.FootnoteOptions, changes.FootnoteOptions);
  changes.EndnoteOptions = GetChanges(before.EndnoteOptions, changes.EndnoteOptions);
  const auto work = [&] {
    doc.Do.SetNoteSeparator(form.Separators);
    // The comparison uses form.Formats, as changes already holds Unset for untouched options and
    // would differ from before anyway. An insertion with untouched formats skips this step;
    // without an insertion it is always done, for the chosen scope.
    if (!inserts || form.Formats != before) doc.Do.ApplySectionFormat(form.GetScope(), changes);
    if (inserts) doc.Do.InsertNote(form.Endnote, form.GetMark(), form.MarkFont);
  };
  // Separator, section formats and note run as one piece of work, named after the insertion if
  // there is one.
  doc.Do.Run(inserts ? daInsertNote : daFormatSections, work, ukNotes);
}

}  // namespace

void AddNotesDialogCommands() {
  // Both commands share one handler, which tells them apart by call.Id.
  static const TCommand commands[] = {{{cmNotesDialog, cmNoteOptions}, CanEditNotes, RunNotesDialog}};
  AddCommands(commands);
}
