// The dialog of a table of contents, with a sample of what its choices give.
#include <algorithm>

#include "commands/inserting/FieldCommands.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/UpdatableFields.h"
#include "editing/generated/TableOfContents.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/references/GeneratedTextFields.h"
#include "ui/dialogs/references/ReferenceDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// The highest level that the form offers, and the one that lets the sample show all its headings.
constexpr int LevelCount = 9;

// Which styles make headings, and of which level.
bool ExecuteLevelsDialog(const TStyleList& styles, std::u16string& text) {
  std::vector<int> levels = styles.ParseLevelStyles(text);
  // One level for each style index, with 0 for a style that makes no heading. The parsed list may
  // be shorter or empty, and resize fills it up with 0.
  levels.resize(static_cast<size_t>(styles.Count()));
  TQuestionForm form("Styles de la table des matières");
  form.HelpContext = htTableOfContents;
  auto* list = new TListBox(&form);
  list->SetSize(ScaleDialogUnit(280), ScaleDialogUnit(220));
  auto* level = new TChoiceBox(&form, {"(aucun)", "1", "2", "3", "4", "5", "6", "7", "8", "9"}, 0);
  // Writes a style in the form that ParseLevelStyles reads: the style "Annexe" at level 2 gives
  // "Annexe,2".
  const auto entry = [&](int index, int of) { return styles[index]->DisplayName + u"," + NumberToText(of, pnArabic); };
  const auto caption = [&](int index) {
    const int own = levels[static_cast<size_t>(index)];
    return styles[index]->DisplayName + (own ? u"  —  niveau " + NumberToText(own, pnArabic) : u"");
  };
  // Only styles whose entry can be read back are offered, tried here with level 1. Rows and style
  // indexes may therefore differ, which is why each row carries its style index as its object.
  for (int i = 0; i < styles.Count(); i++) {
    if (!styles.ParseLevelStyles(entry(i, 1)).empty()) list->Items.AddObjectW(caption(i), i);
  }
  // The item index in the level box is the level itself, since "(aucun)" stands at 0.
  list->OnClick = [&](TComponent*) { level->SetItemIndex(levels[static_cast<size_t>(list->GetSelectedObject())]); };
  level->OnChange = [&](TComponent*) {
    const int row = list->GetItemIndex(), index = static_cast<int>(list->GetSelectedObject());
    if (row < 0) return;
    levels[static_cast<size_t>(index)] = level->GetItemIndex();
    list->Items.PutW(row, caption(index));
    // The row is selected again after its caption was replaced, so that the next choice of a level
    // still finds its style instead of ending at the check for row < 0.
    list->SetItemIndex(row);
  };
  form.Arrange(InColumn({form.Label("&Style :"), list, InRow({form.Label("&Niveau dans la table :"), level})}));
  list->SetItemIndex(0);
  // Shows the level of the first style right away; without styles there is nothing to look up.
  if (!levels.empty()) list->Click();
  if (form.ShowModal() != mrOk) return false;
  // The text is rebuilt only after OK, in the order of the style list. "Annexe" at level 1 and
  // "Partie" at level 2 give "Annexe,1,Partie,2", and no levels at all give an empty text.
  text.clear();
  for (int i = 0; i < styles.Count(); i++) {
    if (const int own = levels[static_cast<size_t>(i)]) text += (text.empty() ? u"" : u",") + entry(i, own);
  }
  return true;
}

// Every change of a control ends in Update, which enables what applies and invalidates the sample.
// The sample then calls WriteSample, which reads the controls through GetOptions, just as the
// caller does after OK.
class TTOCForm : public TQuestionForm {
 public:
  TTOCForm(TDoc& doc, const TTOC_Options& options, std::u16string_view templateFile);
  TTOC_Options GetOptions() const;
  bool ValidateFields() override;
  std::u16string TemplateFile;
  // Set by LoadTemplate together with TemplateFile, and cleared with it by ValidateFields. Empty
  // means that the document's own styles are used.
  std::optional<TStyleList> TemplateStyles;

 private:
  void Update();
  void ChooseTemplate();
  bool LoadTemplate(std::u16string_view file);
  void WriteSample(TDoc& sample) const;

  TDoc& doc_;
  std::u16string styles_;
  // No control shows this value; GetOptions hands it back unchanged.
  const TLevelRange withoutPages_;  // as the table has them
  TRadioButton *byLevels_, *byStyles_;
  TUpDownEdit* levels_;
  TCheckBox *outline_, *hasTitle_, *pageNumbers_, *right_;
  TEdit* title_;
  TChoiceBox *leader_, *template_;
  TBookmarkBox* part_;
  TDocSample* sample_;
};

TTOCForm::TTOCForm(TDoc& doc, const TTOC_Options& options, std::u16string_view templateFile)
    : TQuestionForm("Table des matières"), doc_(doc), styles_(options.Styles), withoutPages_(options.WithoutPages) {
  HelpContext = htTableOfContents;
  // Whether a style text is present decides between the two ways of collecting headings.
  byLevels_ = AddChoice("&Niveaux de titre, jusqu'à :", styles_.empty());
  byStyles_ = AddChoice("Styles &choisis :", !styles_.empty());
  levels_ = AddNumber(options.Levels, 1, LevelCount);
  outline_ = AddCheck("Inclure les paragraphes qui ont un niveau &hiérarchique", options.UseOutlineLevels);
  TButton* styles = AddButton("&Styles...", [this] {
    // The result of the styles dialog also picks the way: an emptied text returns to heading
    // levels. If the dialog was given up, the choice stays.
    if (ExecuteLevelsDialog(doc_.Styles, styles_)) (styles_.empty() ? byLevels_ : byStyles_)->SetChecked(true);
    Update();
  });
  part_ = new TBookmarkBox(this, doc, options.Bookmark, "(tout le document)");
  hasTitle_ = AddCheck("&Titre :", options.HasTitle);
  title_ = NewTextField(this, options.Title.empty() ? u"Table des matières" : options.Title);
  pageNumbers_ = AddCheck("Afficher les numéros de &page", options.PageNumbers);
  right_ = AddCheck("Les aligner à &droite", options.RightAligned);
  leader_ = NewLeaderBox(this, options.Leader);
  template_ = new TChoiceBox(this, {"(styles de ce document)", "Autre document..."}, 0);
  template_->OnChange = [this](TComponent*) { ChooseTemplate(); };
  // Has to come after template_ is filled, because LoadTemplate inserts the file into that list.
  // If the file is gone or can't be loaded, the form starts with the document's own styles.
  if (GetFileInfo(templateFile).Exists) LoadTemplate(templateFile);
  for (TControl* box : {leader_, template_}) box->SetWidth(title_->GetWidth());
  sample_ = new TDocSample(this);
  sample_->SetSize(ScaleDialogUnit(260), ScaleDialogUnit(260));
  sample_->Write = [this](TDoc& sample) { WriteSample(sample); };

  TLayout content = InColumn({InGrid(2, {byLevels_, levels_, byStyles_, InRow({styles})}), outline_,
                              InRow({Label("Limiter au si&gnet :"), TLayout(part_).Widening()})});
  TLayout look =
      InColumn({pageNumbers_, right_,
                InGrid(2, {Label("Points de s&uite :"), leader_, hasTitle_, title_, Label("&Modèle :"), template_})});
  Arrange(InRow({InColumn({InGroup("Contenu", std::move(content)), InGroup("Présentation", std::move(look))}),
                 TLayout(sample_).Growing()}));
  const auto update = [this](TComponent*) { Update(); };
  for (TControl* box : std::initializer_list<TControl*>{byLevels_, byStyles_, pageNumbers_, right_})
    box->OnClick = update;
  EnterWhenChosen(hasTitle_, title_, [this] { Update(); });
  levels_->OnValChange = title_->OnChange = leader_->OnChange = update;
  SetActiveControl(styles_.empty() ? byLevels_ : byStyles_);
  // Comes last, as it touches controls that are created throughout the constructor, sample_
  // included.
  Update();
}

// Alignment matters only with page numbers, and the leader only with page numbers that are
// aligned. Disabled controls keep their state, so it returns when they are enabled again.
void TTOCForm::Update() {
  levels_->SetEnabled(byLevels_->GetChecked());
  outline_->SetEnabled(byLevels_->GetChecked());
  title_->SetEnabled(hasTitle_->GetChecked());
  right_->SetEnabled(pageNumbers_->GetChecked());
  leader_->SetEnabled(pageNumbers_->GetChecked() && right_->GetChecked());
  sample_->Invalidate();
}

// The list holds: the document's own styles, the template if there is one, and the way to another.
bool TTOCForm::LoadTemplate(std::u16string_view file) {
  TDoc source;
  source.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions opening{.FileName = std::u16string(file), .Flags = ofReadOnly | ofForPaste};
  // A failed load leaves list, file name and styles as they were.
  if (!source.Load(opening)) return false;
  // Three items mean that an earlier template stands at index 1; it makes way for the new one, so
  // there is at most one.
  if (template_->Items.Count() > 2) template_->Items.Delete(1);
  template_->Items.InsertW(1, ExtractFileName(file));
  template_->SetItemIndex(1);
  TemplateFile = file;
  // Copied, since source ends with this method.
  TemplateStyles = source.Styles;
  return true;
}

void TTOCForm::ChooseTemplate() {
  if (template_->GetItemIndex() == template_->Items.Count() - 1) {
    // The last item is a command rather than a state. The list first goes back to the loaded
    // template, or else to the own styles, so that it shows something valid if the file dialog is
    // cancelled or the load fails. LoadTemplate moves it on when it succeeds.
    template_->SetItemIndex(TemplateStyles ? 1 : 0);
    TExOpenDialog dialog;
    dialog.Title = "Modèle de la table des matières";
    dialog.Filter = DocumentFilter();
    dialog.FileName = TemplateFile;
    if (dialog.Execute() && !LoadTemplate(dialog.FileName)) {
      ShowWarning("Impossible d'ouvrir le fichier \"" + WideToUtf8(dialog.FileName) + "\".");
    }
  }
  Update();
}

bool TTOCForm::ValidateFields() {
  // An empty style text would mean a table by heading levels in GetOptions, which isn't what is
  // chosen here.
  if (byStyles_->GetChecked() && styles_.empty()) {
    ShowInfo("Veuillez choisir au moins un style, avec le bouton \"Styles...\".");
    return false;
  }
  if (!TQuestionForm::ValidateFields()) return false;
  // A loaded template stays at hand while the form is open, even when the own styles are selected.
  // Only here is it dropped, so that the caller won't use it.
  if (template_->GetItemIndex() == 0) {
    TemplateFile.clear();
    TemplateStyles.reset();
  }
  return true;
}

// Also serves the sample while the user is still typing, before any validation. Hence the level is
// clamped to 1 to 9, and a leader box without a selection (-1) counts as 0.
TTOC_Options TTOCForm::GetOptions() const {
  return {.Styles = byStyles_->GetChecked() ? styles_ : u"",
          .Levels = std::clamp(levels_->GetValue(), 1, LevelCount),
          .UseOutlineLevels = outline_->GetChecked(),
          .PageNumbers = pageNumbers_->GetChecked(),
          .WithoutPages = withoutPages_,
          .RightAligned = right_->GetChecked(),
          .Leader = std::max(0, leader_->GetItemIndex()),
          .HasTitle = hasTitle_->GetChecked(),
          .Title = title_->GetTextW(),
          .Bookmark = part_->GetBookmark()};
}

// A real table, of made-up headings that lie on the pages behind it.
void TTOCForm::WriteSample(TDoc& sample) const {
  TTOC_Options options = GetOptions();
  std::vector<std::pair<int, std::u16string>> headings;
  // A vector by style index, as in ExecuteLevelsDialog; the chosen styles then lend their names to
  // the headings.
  const std::vector<int> levels = doc_.Styles.ParseLevelStyles(options.Styles);
  for (int i = 0; i < std::ssize(levels); i++) {
    if (const int level = levels[static_cast<size_t>(i)]) headings.emplace_back(level, doc_.Styles[i]->DisplayName);
  }
  // Pairs sort by level first and then by name.
  std::ranges::sort(headings);
  // Runs only if no styles were parsed: with 3 levels it makes "Titre 1" to "Titre 3".
  for (int level = 1; levels.empty() && level <= options.Levels; level++) {
    headings.emplace_back(level, u"Titre " + NumberToText(level, pnArabic));
  }
  PrepareSample(sample, doc_.Styles);
  for (const auto& [level, text] : headings) {
    // The paragraph mark moves the caret on to the next paragraph, so the heading just typed is
    // the one before the caret. Its outline level counts from 0 (level 3 is stored as 2), and the
    // page break gives each heading a page of its own.
    sample.TypeText(text + u"\r");
    sample.FormatParagraphs(sample.GetParRange(sample.Caret.Par - 1),
                            {{ppOutlineLevel, level - 1}, {ppPageBreakBefore, 1}});
  }
  // The headings are marked by outline level alone, and the sample has no bookmark, so the user's
  // way of collecting is replaced by one that finds them all. This must follow the loop above,
  // which still needs the chosen number of levels.
  options.Styles = options.Bookmark = u"";
  options.Levels = LevelCount;
  options.UseOutlineLevels = true;
  // Back to the start, so that the table stands before the headings.
  sample.Caret = {};
  // TemplateStyles may be loaded though the own styles are selected, so the selection is checked
  // as well.
  InsertTableOfContents(sample, options, nullptr,
                        template_->GetItemIndex() == 1 && TemplateStyles ? &*TemplateStyles : nullptr);
}

// Two tables count as the same if style text and bookmark agree; number of levels, title and look
// may differ. Takes the first match in the main text, or gives null.
TField* FindTocOfSameHeadings(TDoc& doc, const TTOC_Options& wanted) {
  const TList<TField*> tables = doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc);
  const auto found = std::ranges::find_if(tables, [&](const TField* field) {
    const TTOC_Options options = ParseTocField(field->Code);
    return IsTocOfHeadings(doc, field->Code) && options.Styles == wanted.Styles && options.Bookmark == wanted.Bookmark;
  });
  return found == tables.end() ? nullptr : *found;
}

// Where the document lists the same headings already, the user may rather want to change that table. False when he gave
// up.
bool AskForOtherToc(TDoc& doc, const TTOC_Options& chosen, TField*& table) {
  TField* const other = FindTocOfSameHeadings(doc, chosen);
  if (!other) return true;
  const TModalResult answer = Host().ShowMessageBox(
      "Ce document contient déjà une table de ces titres.\r\rCliquez sur \"Oui\" pour la remplacer.\r\rCliquez sur "
      "\"Non\" pour en créer une deuxième.",
      bkConfirmation, bbYes | bbNo | bbCancel);
  // "No" leaves table as it was, and the caller then inserts a second one.
  if (answer == mrYes) table = other;
  return answer != mrCancel;
}

// A table at the caret is the one that is changed, also by the command for a new one. A list of figures stays, behind
// the new table. One that may be replaced shows its settings: its title can stand in front of it.
void EditToc(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TField* const selected = GetSelectedToc(doc);
  // Null for a list of figures, which therefore isn't replaced.
  TField* old = selected && IsTocOfHeadings(doc, selected->Code) ? selected : nullptr;
  const TTOC_Options usual = ParseTocField(Utf8ToWide(LastChoices.TocField));
  // The model only lends its settings to the form. If it isn't the table at the caret, it is
  // replaced only when the user agrees in AskForOtherToc.
  TField* const model = old ? old : FindTocOfSameHeadings(doc, usual);
  TTOCForm form(doc, model ? AnalyseTableOfContents(doc, *model) : usual, model ? u"" : LastChoices.TocTempl);
  if (form.ShowModal() != mrOk) return;
  TTOC_Options chosen = form.GetOptions();
  if (!old && !AskForOtherToc(doc, chosen, old)) return;
  // Still without a table to replace, but with the caret in a list of figures: the caret goes to
  // the start of that list's first paragraph, so that the new table isn't inserted inside it.
  if (selected && !old) doc.SetCaretAt(doc.GetFieldRange(*selected).Start.Par, 0, INT32_MAX, cfClearSelection);
  InsertTableOfContents(doc, chosen, old, form.TemplateStyles ? &*form.TemplateStyles : nullptr);
  // Only a new table by heading levels, set up without a model, becomes the default for the next
  // one. The bookmark is cleared after the insertion, which still needs it.
  if (model || !chosen.Styles.empty()) return;  // the next table will be one of headings, not of these figures
  chosen.Bookmark.clear();                      // the next document won't have it
  LastChoices.TocField = WideToUtf8(BuildTocField(chosen));
  LastChoices.TocTempl = form.TemplateFile;
}

}  // namespace

void AddTocDialogCommands() {
  // Both commands run the same handler and differ only in when they are available.
  static const TCommand commands[] = {{{cmInsertToc}, CanInsertGenerated, EditToc},
                                      {{cmEditToc}, HasTocOfHeadings, EditToc}};
  AddCommands(commands);
}
