// The dialogs of the index and of its entries, and marking by a list of words.
#include "ui/dialogs/references/IndexDialogs.h"

#include <set>

#include "commands/inserting/FieldCommands.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "editing/formatting/DropCaps.h"
#include "editing/generated/Index.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/references/GeneratedTextFields.h"
#include "ui/dialogs/references/ReferenceDialogs.h"

namespace {

std::u16string Trimmed(std::u16string text) {
  TrimSpacesW(text);
  return text;
}

// --- An entry

class TIndexEntryForm : public TQuestionForm {
 public:
  // modify is for an entry that exists already: it changes the title and leaves out the button
  // that marks all places.
  TIndexEntryForm(TDoc& doc, const TXEOptions& entry, bool modify);
  TXEOptions GetEntry() const;

 private:
  void Update();
  TEdit *main_, *sub_, *see_, *type_;
  TRadioButton *page_, *range_, *reference_;
  TBookmarkBox* bookmark_;
  TCheckBox *bold_, *italic_;
  // Settled by the entry that the form starts with; what is typed later doesn't change it.
  const bool hasWord_;  // that can be looked for
};

TIndexEntryForm::TIndexEntryForm(TDoc& doc, const TXEOptions& entry, bool modify)
    : TQuestionForm(IndexEntryTitles[modify]), hasWord_(!entry.Text.empty()) {
  HelpContext = htIndex;
  // "planète:Mars" is split at 7 into "planète" and "Mars". Without a sub-entry the end of the
  // level is the size of the text, and the second field stays empty. Further levels stay together
  // in the second field.
  const size_t colon = FindLevelEnd(entry.Text);
  main_ = NewTextField(this, entry.Text.substr(0, colon), 260);
  sub_ = NewTextField(this, colon == entry.Text.size() ? u"" : entry.Text.substr(colon + 1), 260);
  type_ = NewTextField(this, entry.Type, 60);
  // One of the three is checked at the start: a cross-reference goes before a bookmark, and the
  // current page is for entries that have neither.
  page_ = AddChoice("&Page en cours");
  range_ = AddChoice("Pages &du signet :");
  reference_ = AddChoice("&Renvoi :");
  (!entry.CrossReference.empty() ? reference_ : !entry.PageRangeBookmark.empty() ? range_ : page_)->SetChecked(true);
  bookmark_ = new TBookmarkBox(this, doc, entry.PageRangeBookmark, "(aucun)");
  see_ = NewTextField(this, entry.CrossReference.empty() ? u"Voir " : entry.CrossReference);
  bold_ = AddCheck("&Gras", entry.Bold);
  italic_ = AddCheck("&Italique", entry.Italic);
  // The extra button has to be requested before Arrange; its caption is set after it, through Row.
  if (!modify) {
    DlgButtons->Buttons |= 1 << dbApply;
    DlgButtons->OkCaption = "Marquer";
    DlgButtons->ButtonWidth = ScaleDialogUnit(100);
  }
  Arrange(InColumn(
      {InGrid(2, {Label("&Entrée :"), main_, Label("&Sous-entrée :"), sub_, Label("T&ype d'index :"), InRow({type_})}),
       InGroup("L'index indique", InColumn({page_, InGrid(2, {range_, bookmark_, reference_, see_})})),
       InGroup("Format des numéros de page", InRow({bold_, italic_}))}));
  if (!modify) DlgButtons->Row[dbApply]->SetCaption("Marquer &tout");
  main_->OnChange = page_->OnClick = range_->OnClick = [this](TComponent*) { Update(); };
  EnterWhenChosen(reference_, see_, [this] { Update(); });
  SetActiveControl(main_);
  // Brings the controls in line with the entry given, before any handler has run.
  Update();
}

void TIndexEntryForm::Update() {
  bookmark_->SetEnabled(range_->GetChecked());
  see_->SetEnabled(reference_->GetChecked());
  // Bold and italic are for page numbers, and a cross-reference stands in place of these.
  for (TCheckBox* box : {bold_, italic_}) box->SetEnabled(!reference_->GetChecked());
  const bool named = !Trimmed(main_->GetTextW()).empty();
  DlgButtons->Row[dbOk]->SetEnabled(named);
  // The button exists only where new entries are marked, hence the test of its row. Marking all
  // needs a word to look for, and isn't offered for the pages of a bookmark.
  if (DlgButtons->Row[dbApply]) DlgButtons->Row[dbApply]->SetEnabled(named && hasWord_ && !range_->GetChecked());
}

TXEOptions TIndexEntryForm::GetEntry() const {
  // The colon is written only before a sub-entry that has text, so blanks alone in that field add
  // no level. Of bookmark and cross-reference, the one that isn't chosen comes out empty, though
  // its field may still hold text.
  const std::u16string sub = Trimmed(sub_->GetTextW());
  return {.Text = Trimmed(main_->GetTextW()) + (sub.empty() ? u"" : u":" + sub),
          .Type = Trimmed(type_->GetTextW()),
          .PageRangeBookmark = range_->GetChecked() ? bookmark_->GetBookmark() : u"",
          .CrossReference = reference_->GetChecked() ? Trimmed(see_->GetTextW()) : u"",
          .Bold = bold_->GetChecked(),
          .Italic = italic_->GetChecked()};
}

void Tell(const std::string& text) { Host().ShowMessageBox(text, bkInformation, bbOk); }

// The number shown is the one that MarkIndexEntries returns, not the number of words sought.
void MarkAll(TDoc& doc, const std::vector<TIndexWord>& words) {
  Tell("Nouvelles entrées ajoutées : " + std::to_string(MarkIndexEntries(doc, words)));
}

// The text of a range, or the word at a place where no text of one paragraph is selected, with the entry that it gets.
TIndexWord ProposeEntry(TDoc& doc, const TFragment& range, const TDocPos& place) {
  // A selection across paragraphs isn't taken as an entry; the word at the place is proposed
  // instead.
  const bool selected = !IsFragmentEmpty(range) && range.Start.Par == range.End.Par;
  const TFragment whole = WithDropCap(doc, selected ? range : MakeFragmentFromSpan(GetWordAt(doc, place)));
  const std::u16string text = doc.GetText(whole, stPlain);
  std::u16string word = Trimmed(text);
  // Where nothing but these characters is left, find_last_not_of gives npos, and adding 1 makes it
  // 0: the word becomes empty.
  word.resize(word.find_last_not_of(u" \u00A0,;:") + 1);  // of the first line of a song
  // Moves the position from the start of the range to that of the word. " Mars, " from offset 10
  // gives "Mars", found at 1, so the position is offset 11. An empty word is found at 0.
  const auto blanks = static_cast<int32_t>(text.find(word));
  return {word, BuildXEField({WithMarkedColons(word)}), TDocPos{whole.Start.Par, whole.Start.Offset + blanks}};
}

// What was only proposed stands for the text of each place. What was typed instead goes to all of them.
void FollowAnswer(std::vector<TIndexWord>& words, const std::u16string& answer) {
  // The code of the first word must still be the one proposed, as the comparison relies on it; the
  // loop below overwrites it. words must not be empty.
  const TXEOptions entry = ParseXEField(answer);
  const size_t main = FindLevelEnd(entry.Text);
  const bool proposed = entry.Text.substr(0, main) == ParseXEField(words[0].Code).Text;
  for (TIndexWord& word : words) {
    TXEOptions own = entry;
    // Only the main entry is exchanged; the sub-entry and the other choices are common to all. If
    // "Mars" was proposed and the answer is "Mars:orbite", the place with "Vénus" gets
    // "Vénus:orbite". Had "astre" been typed, each place would get "astre".
    if (proposed) own.Text.replace(0, main, WithMarkedColons(word.Word));
    // A place without text has nothing of its own to stand for the proposal, so its code is empty.
    word.Code = proposed && word.Word.empty() ? u"" : BuildXEField(own);
  }
}

// The selected ranges, or the caret. Of cells, each paragraph is one of its own.
std::vector<TFragment> FindRangesToMark(TDoc& doc) {
  if (!doc.HasSelection()) return {{doc.Caret, doc.Caret}};
  std::vector<TFragment> ranges;
  for (const TFragment& range : doc.Selection) {
    // A range is kept whole if it lies in one paragraph or if either end is outside a table.
    if (range.Start.Par == range.End.Par || !doc.IsInTable(range.Start.Par) || !doc.IsInTable(range.End.Par)) {
      ranges.push_back(range);
      continue;
    }
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      // Clips the range to this paragraph, without the paragraph's last position. With paragraphs
      // of length 6, a range from offset 2 of paragraph 3 to offset 1 of paragraph 5 gives 2 to 5,
      // 0 to 5 and 0 to 1.
      const TFragment part{std::max(range.Start, {par, 0}), std::min(range.End, {par, doc.GetParLength(par) - 1})};
      // Row ends and empty cells give no range.
      if (!doc.IsRowEnd(par) && part.Start < part.End) ranges.push_back(part);
    }
  }
  // A selection of empty cells alone ends up here. The callers' use of the first element depends
  // on there being at least one range.
  if (ranges.empty()) ranges.push_back({doc.Caret, doc.Caret});
  return ranges;
}

void NewIndexEntry(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  std::vector<TIndexWord> words;
  // Runs parallel to words: the same index means the same range.
  std::vector<TDocPos> starts;
  const std::vector<TFragment> ranges = FindRangesToMark(doc);
  for (const TFragment& range : ranges) {
    // A single range is looked at from the caret, which decides the word if no text of one
    // paragraph is selected. With several ranges each has its own start for that.
    words.push_back(ProposeEntry(doc, range, ranges.size() == 1 ? doc.Caret : range.Start));
    starts.push_back(range.Start);
  }
  std::u16string code = words[0].Code;
  // The dialog shows the proposal for the first range and, unless cancelled, replaces code by the
  // answer, which FollowAnswer then spreads over all words.
  const TIndexEntryAnswer answer = ExecuteIndexEntryDialog(doc, code, false);
  if (answer == ieCancel) return;
  FollowAnswer(words, code);
  if (answer == ieMark) {
    std::vector<std::u16string> codes;
    for (const TIndexWord& word : words) codes.push_back(word.Code);
    return InsertIndexEntries(doc, starts, codes);
  }
  // The empty word counts as seen from the start, so it is dropped along with repeated words. From
  // "Mars", "", "Mars" only the first is left, and no word is searched for twice.
  std::set<std::u16string> sought = {u""};
  std::erase_if(words, [&](const TIndexWord& word) { return !sought.insert(word.Word).second; });
  MarkAll(doc, words);
}

void AutoIndexFromConcordance(const TCommandCall& call) {
  TExOpenDialog dialog;
  dialog.Title = "Indexation automatique";
  dialog.Filter = DocumentFilter();
  if (!dialog.Execute()) return;
  // list points to the document that is read: one that is open under the chosen name, with its
  // present contents, or else loaded, filled from the file.
  TDoc loaded, *list = &loaded;
  for (TDoc* open : CommandHost.Documents ? CommandHost.Documents() : TList<TDoc*>()) {
    if (open->FileName == dialog.FileName) list = open;
  }
  // Set before loading, so that they are in force while Load runs.
  loaded.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions opening{.FileName = dialog.FileName, .Flags = ofReadOnly | ofForPaste};
  const std::string name = WideToUtf8(ExtractFileName(dialog.FileName));
  // Load is tried only if no open document was found.
  if (list == &loaded && !loaded.Load(opening)) return Tell("Impossible d'ouvrir le fichier \"" + name + "\".");
  std::vector<TIndexWord> words;
  if (!ReadConcordance(*list, words))
    return Tell("Ce document (" + name + ") ne contient pas de tableau à 2 colonnes.");
  MarkAll(call.Doc(), words);
}

// --- The index

class TIndexForm : public TQuestionForm {
 public:
  TIndexForm(TDoc& doc, const TIndexOptions& options, bool inTable);
  TIndexOptions GetOptions() const;

 private:
  void Update();
  void WriteSample(TDoc& sample) const;

  TDoc& doc_;
  TRadioButton *indented_, *runIn_;
  TCheckBox *headings_, *right_;
  TChoiceBox *leader_, *columns_, *language_;
  TBookmarkBox* part_;
  TEdit* type_;
  TDocSample* sample_;
};

// In a table the number of columns is fixed at 0, "(comme le texte)", and can't be changed. For
// the other entries of that box the index equals the number of columns, so it serves as the option
// without conversion.
TIndexForm::TIndexForm(TDoc& doc, const TIndexOptions& options, bool inTable) : TQuestionForm("Index"), doc_(doc) {
  HelpContext = htIndex;
  indented_ = AddChoice("Sous-entrées en &retrait", !options.RunIn);
  runIn_ = AddChoice("Sous-entrées à la &suite", options.RunIn);
  headings_ = AddCheck("&Lettre initiale avant chaque groupe", options.Headings);
  right_ = AddCheck("Aligner les numéros de page à &droite", options.TabSeparator);
  leader_ = NewLeaderBox(this, options.Leader);
  columns_ = new TChoiceBox(this, {"(comme le texte)", "1", "2", "3", "4"}, inTable ? 0 : options.Columns);
  columns_->SetEnabled(!inTable);
  language_ = new TChoiceBox(this, {}, Unset);
  FillLanguageBox(*language_, options.Language);
  part_ = new TBookmarkBox(this, doc, options.Bookmark, "(tout le document)");
  type_ = NewTextField(this, options.Type, 60);
  // The bookmark box sets the width for the others and must exist by now.
  for (TControl* box : {leader_, columns_, language_}) box->SetWidth(part_->GetWidth());
  sample_ = new TDocSample(this);
  sample_->SetSize(ScaleDialogUnit(250), ScaleDialogUnit(260));
  sample_->Write = [this](TDoc& sample) { WriteSample(sample); };

  TLayout look = InColumn({indented_, runIn_, headings_, right_,
                           InGrid(2, {Label("Points de s&uite :"), leader_, Label("&Colonnes :"), columns_})});
  TLayout content = InGrid(2, {Label("L&angue du tri :"), language_, Label("Limiter au si&gnet :"), part_,
                               Label("T&ype d'index :"), InRow({type_})});
  Arrange(InRow({InColumn({InGroup("Présentation", std::move(look)), InGroup("Contenu", std::move(content))}),
                 TLayout(sample_).Growing()}));
  const auto update = [this](TComponent*) { Update(); };
  for (TControl* box : std::initializer_list<TControl*>{indented_, runIn_, headings_, right_}) box->OnClick = update;
  // Columns, bookmark and type have no handler here, since WriteSample overrides all three and the
  // sample would look the same.
  leader_->OnChange = language_->OnChange = update;
  SetActiveControl(options.RunIn ? runIn_ : indented_);
  Update();
}

void TIndexForm::Update() {
  // Right alignment applies only to indented sub-entries, and the leader only to right-aligned
  // numbers, so each control depends on the one before it.
  right_->SetEnabled(indented_->GetChecked());
  leader_->SetEnabled(indented_->GetChecked() && right_->GetChecked());
  // The sample has to be drawn again with the present choices, which WriteSample takes from
  // GetOptions.
  sample_->Invalidate();
}

// A disabled check box keeps its tick, so right alignment counts only together with indented
// sub-entries. A leader box without a selection gives -1, which becomes 0.
TIndexOptions TIndexForm::GetOptions() const {
  return {.Columns = columns_->GetItemIndex(),
          .RunIn = runIn_->GetChecked(),
          .TabSeparator = right_->GetChecked() && indented_->GetChecked(),
          .Headings = headings_->GetChecked(),
          .Leader = std::max(0, leader_->GetItemIndex()),
          .Language = static_cast<int>(language_->GetSelectedObject()),
          .Type = Trimmed(type_->GetTextW()),
          .Bookmark = part_->GetBookmark()};
}

// A real index, of made-up entries that lie on the pages behind it.
void TIndexForm::WriteSample(TDoc& sample) const {
  // First of all, as the typing and formatting below need a text with a paragraph end and the
  // document's styles.
  PrepareSample(sample, doc_.Styles);
  // Each entry starts a page of its own, behind the first paragraph, which is left for the index.
  // "astre" comes twice to show an entry with two page numbers, and "planète" has two sub-entries
  // to show how these are laid out.
  for (const char16_t* entry : {u"astre", u"planète:Mars", u"atmosphère", u"planète:Vénus", u"astre", u"pôle"}) {
    sample.TypeText(u"\r");
    sample.FormatParagraphs(sample.GetParRange(sample.Caret.Par), {{ppPageBreakBefore, 1}});
    InsertIndexEntry(sample, BuildXEField({entry}));
    sample.TypeText(entry);
  }
  TIndexOptions options = GetOptions();
  // The made-up entries have no type, and the sample has no bookmarks, so either choice would
  // leave nothing to show.
  options.Type = options.Bookmark = u"";
  options.Columns = 0;
  // The index goes to the start, and last, when the entries it collects are in place.
  sample.Caret = {};
  InsertIndex(sample, BuildIndexField(options));
}

// Where the document has an index elsewhere, the user may rather mean that one. False when he gave up.
bool AskForOtherIndex(TDoc& doc, TField*& index) {
  const TList<TField*> others = doc.CollectFields(doc.GetMainTextRange(), fkField, ftIndex);
  // index stays null, which makes the caller insert a new one.
  if (others.IsEmpty()) return true;
  // Kept before the view moves to the index, so that "Non" and "Annuler" can both put the caret
  // back. After "Oui" the index stays selected.
  const TDocPos caret = doc.GetSelStartPos();
  GoTo(doc, doc.GetFieldRange(*others.Last()).Start);
  doc.ScrollCaretIntoView(spTop);
  SelectFieldList(doc, {others.Last()});
  const TModalResult answer = Host().ShowMessageBox(
      "Ce document contient déjà un index.\r\rCliquez sur \"Oui\" pour modifier l'index sélectionné.\r\rCliquez sur "
      "\"Non\" "
      "pour "
      "créer un nouvel index.",
      bkConfirmation, bbYes | bbNo | bbCancel);
  if (answer == mrYes)
    index = others.Last();
  else
    GoTo(doc, caret);
  // "Non" gives true with index unchanged: the caller goes on, but with a new index.
  return answer != mrCancel;
}

// Serves both inserting and changing. What decides is whether an index is selected or the user
// accepts the one he is shown; if old stays null, a new one is made.
void EditIndex(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TField* old = GetSelectedIndex(doc);
  if (!old && !AskForOtherIndex(doc, old)) return;
  // A new index starts from the choices made for the last new one.
  const std::u16string code = old ? old->Code : LastChoices.INDEX_Instr;
  // For an existing index its own start counts, not the selection, both for the language and for
  // whether it lies in a table.
  const TDocPos place = old ? doc.GetFieldRange(*old).Start : doc.GetSelStartPos();
  TIndexOptions options = ParseIndexField(code);
  // Without the switch for the language, the code names none, and the text at the place supplies
  // it.
  if (!HasFieldSwitch(code, u'z')) options.Language = doc.GetLanguageAt(place.Par, place.Offset);
  TIndexForm form(doc, options, doc.IsInTable(place.Par));
  if (form.ShowModal() != mrOk) return;
  options = form.GetOptions();
  InsertIndex(doc, BuildIndexField(options), old);
  // Changes to an existing index don't become the starting point for new ones.
  if (old) return;
  options.Type = options.Bookmark = u"";  // these three belong to the document
  options.Language = 0;
  LastChoices.INDEX_Instr = BuildIndexField(options);
}

}  // namespace

// code is both the entry shown and the answer, and keeps its value if the user cancels.
TIndexEntryAnswer ExecuteIndexEntryDialog(TDoc& doc, std::u16string& code, bool modify) {
  TIndexEntryForm form(doc, ParseXEField(code), modify);
  if (form.ShowModal() != mrOk) return ieCancel;
  code = BuildXEField(form.GetEntry());
  // Both marking buttons get past the test for mrOk, so the last button clicked tells them apart.
  // With modify there is no such second button, and the answer is ieMark.
  return form.DlgButtons->LastClicked == dbApply ? ieMarkAll : ieMark;
}

void AddIndexDialogCommands() {
  // Inserting and editing share a handler and differ only in the condition under which they are
  // available.
  static const TCommand commands[] = {
      {{cmInsertIndex}, CanInsertGenerated, EditIndex},
      {{cmEditIndex}, HasIndex, EditIndex},
      {{cmNewIndexEntry, cmNewIndexEntryOnBoard}, CanInsertMark, NewIndexEntry},
      {{cmAutoIndex}, CanInsertMark, AutoIndexFromConcordance},
  };
  AddCommands(commands);
}
