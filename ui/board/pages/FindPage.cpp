// The page that finds and replaces. The search is that of the dialog (FindForm.h), whose fields it mirrors; the
// documents are searched one after the other, a few pages at a time, while the user pauses.
#include "commands/CommandTable.h"
#include "document/view/FoundRanges.h"
#include "document/view/SelectionQueries.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"
#include "ui/board/pages/FindResults.h"
#include "ui/dialogs/finding/FindForm.h"
#include "ui/docwindow/DocFormHost.h"

#include "foundation/text/Encoding.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/Menus.h"

namespace {

// The values serve as indexes into SearchScopes and ShortScopes, so their order must match those
// arrays.
enum TScope { scCurrent, scSelected, scAll };  // as in SearchScopes
// Cut short on a narrow board, those would all read alike.
constexpr const char* ShortScopes[] = {"Document courant", "Documents sélectionnés", "Tous les documents"};

constexpr int BusyTime = 300;  // milliseconds for each of these
// The four texts are equally long, and the dots move to the right and back.
constexpr const char* BusyTexts[] = {"...  ", " ... ", "  ...", " ... "};

// The command for the side that is looked for; that for its replacement follows.
constexpr int FormatCommands[] = {cmFindFont, cmFindParagraph, cmFindLanguage, cmFindStyle};
// Images and hints go by position with FormatCommands; the second index of a hint is the side,
// first the text looked for and then its replacement.
constexpr int FormatImages[] = {cmFontDialog, cmParagraph, cmLanguage, cmStylesDialog};
constexpr const char* FormatHints[][2] = {{"Police du texte recherché", "Police du texte de remplacement"},
                                          {"Format des paragraphes recherchés", "Format des paragraphes remplacés"},
                                          {"Langue du texte recherché", "Langue du texte de remplacement"},
                                          {"Style des paragraphes recherchés", "Style des paragraphes remplacés"}};
constexpr struct {
  int Command;
  const char *Caption, *Hint;
} Options[] = {{cmFindExactMatch, "Aa", "Correspondance exacte"},
               {cmFindWholeWord, "Mot", "Mot entier"},
               {cmFindWildcards, "?*", "Caractères génériques"}};

TFindReplaceForm& Form() { return TFindReplaceForm::Get(); }

bool HasCriterion(TSearchCriteria criteria, int command) {
  // The criteria are a copy, from which the language is taken out. Otherwise a language alone
  // would make the font button look pressed, as it is part of the character format too.
  const int32_t language = std::exchange(criteria.CharFormat[cpLanguage], Unset);
  return command == cmFindFont        ? !criteria.CharFormat.IsClear()
         : command == cmFindParagraph ? !criteria.ParFormat.IsClear()
         : command == cmFindLanguage  ? language != Unset
                                      : !criteria.Style.empty();
}

// Refresh takes the criteria from the form and drops the results if they have changed; ShowResults
// then asks for steps while a document is unsearched. Each Step works on one document, and the
// list is filled when all are done. Three things decide what is out of date: wanted_ with flags_
// for the search, results_ for each document, and listed_ for the list on screen.
class TFindPage : public TBoardPage {
 public:
  explicit TFindPage(TComponent* owner);

  void Refresh(TDoc& doc) override;
  bool Step(TDoc& doc) override;
  void Leave() override;
  int GetLeastHeight() const override;
  void LayoutControls(int width, int height) override;
  void Begin(TDoc& doc, TFindSide side);
  std::vector<TDoc*> GetTargetDocuments() const;

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  struct TSide {
    TLabel* Label;
    std::vector<TControl*> Tools;
    TComboBox* Text;
    TCheckBox* Format;
  };
  // What the list was made from.
  struct TListed {
    // The edit count makes the list out of date after a change in a document, and the name after
    // it is renamed.
    std::vector<std::tuple<int32_t, int32_t, std::u16string>> Documents;  // with their edits and names
    int Width = 0;
    bool WithNames = false;
    bool operator==(const TListed&) const = default;
  };

  TSide MakeSide(TFindSide side);
  // At 0 everything is shown, at 1 the format buttons and the scopes are hidden, and at 2 the
  // replacing side may go as well.
  static constexpr int MostFolded = 2;
  bool ShowsReplacing(int folded) const {
    // Even at the last stage that side stays if the page was opened to replace or if a format is
    // set for the replacement.
    return folded < MostFolded || replaces_ || sides_[fsReplace].Format->GetVisible();
  }
  int PlaceControls(int folded);  // answers the height that is left for the results
  void ShowFields();
  void ShowScopes();
  void Forget();
  void ShowResults(const TDoc& active);
  void ShowMessage(std::string text);
  void ReplaceOne(TDoc& doc, int match);
  void ReplaceAll();
  TFragment WithItsMark(TDoc& doc, const TFragment& match) const;
  void SelectAll();

  // MakeSide runs while the members are being initialised, so it must not use those declared below
  // this one.
  std::array<TSide, 2> sides_{MakeSide(fsFind), MakeSide(fsReplace)};
  std::vector<TControl*> options_;
  TComboBox* scopes_;
  TLabel* caption_;
  TSpeedButton *menu_, *selectAll_, *replaceAll_;
  // Declared before list_, whose constructor is given a reference to it or its content.
  TPerDocument<TFindResult> results_;
  TFindResultList* list_;

  TScope scope_ = scCurrent;
  // Set by the first Refresh after the page is entered and cleared by Leave.
  bool entered_ = false;
  bool replaces_ = false;   // the page was last opened to replace
  TSearchCriteria wanted_;  // what the results are of
  int flags_ = 0;
  // Empty when the list has to be made again at the next complete search.
  std::optional<TListed> listed_;
};

TFindPage::TFindPage(TComponent* owner) : TBoardPage(owner), list_(new TFindResultList(this, results_)) {
  for (const auto& [command, caption, hint] : Options) {
    auto* button = CreateControl<TSpeedButton>(this);
    // The tag carries the command, both for the click and for ShowFields, which reads the enabled
    // and pressed state by it.
    button->Tag = command;
    button->SetFlat(true);
    button->SetCaption(caption);
    button->SetSize(LookPixels(40), LookPixels(22));
    button->Hint = hint;
    button->OnClick = [](TComponent* sender) { ExecuteCommand(static_cast<int>(sender->Tag)); };
    options_.push_back(button);
  }
  SetPopupMenu(NewCommandMenu(this, "FINDPANEL"));
  menu_ = AddIconButton(*this, cmOptions, "Options de recherche", [this] {
    const POINT corner = menu_->ClientToScreen({0, menu_->GetHeight()});
    GetContextMenu()->Popup(corner.x, corner.y);
  });
  scopes_ = AddChoice(*this, [this](int index) {
    // ShowScopes offers three entries or only two. Of three, index 1 gives 2 < 3 and means the
    // selected documents; of two, it gives 2 < 2, which is false, and means all.
    scope_ = index == 0 ? scCurrent : index + 1 < scopes_->Items.Count() ? scSelected : scAll;
  });
  caption_ = AddHeading(*this, "Résultats :");
  selectAll_ = AddIconButton(*this, cmSelectAll, "Sélectionner tous les résultats", [this] { SelectAll(); });
  replaceAll_ = AddIconButton(*this, cmReplaceAll, "Remplacer tous les résultats", [this] { ReplaceAll(); });
  list_->SetParent(this);
  list_->OnReplace = [this](TDoc& doc, int match) { ReplaceOne(doc, match); };
  list_->OnFold = [this](TComponent*) { list_->ShowResults(GetTargetDocuments(), true); };
}

TFindPage::TSide TFindPage::MakeSide(TFindSide side) {
  TSide controls{AddHeading(*this, side == fsFind ? "Rechercher :" : "Remplacer par :")};
  for (size_t i = 0; i < std::size(FormatCommands); i++) {
    const int command = FormatCommands[i] + side;
    controls.Tools.push_back(
        AddIconButton(*this, FormatImages[i], FormatHints[i][side], [command] { ExecuteCommand(command); }));
    controls.Tools.back()->SetSize(LookPixels(24), LookPixels(24));
  }
  controls.Text = CreateControl<TComboBox>(this);
  // The box is captured by itself, since the structure it is stored in is local to this function.
  controls.Text->OnChange = [box = controls.Text, side](TComponent*) {
    Form().SetText(side, box->GetTextW());
    Host().RequestUIUpdate();
  };
  controls.Format = AddCheckBox(*this, "", true, [side](bool on) {
    if (on) return;
    // Unticking keeps the text and resets all other criteria of this side; the form is then told
    // to show the change.
    Form().Criteria[side] = {Form().Criteria[side].Text};
    Form().ShowOptions();
  });
  controls.Format->Hide();
  return controls;
}

// On a low board the fields that are needed least make room for the results.
void TFindPage::LayoutControls(int, int) {
  constexpr int LeastRows = 3;
  // PlaceControls really moves the controls, so the last attempt is the layout that stays. With
  // rows 20 pixels high, folding stops once 60 are left, or at the last stage however little that
  // leaves.
  for (int folded = 0; folded <= MostFolded && PlaceControls(folded) < LeastRows * list_->RowHeight; folded++) {
  }
}

// Two results, below what can't be folded.
int TFindPage::GetLeastHeight() const {
  // The two lines are that of the options and that of the heading above the results.
  int height = 2 * TPageLayout::LineHeight() + TPageLayout::RuleHeight() + 2 * list_->RowHeight;
  for (const TSide& side : sides_) {
    if (&side == &sides_[fsReplace] && !ShowsReplacing(MostFolded)) continue;
    // One line for the label and a second one if the format is shown, then the field. This has to
    // agree with what PlaceControls adds at the last stage.
    height += TPageLayout::LineHeight() * (1 + side.Format->GetVisible()) + TPageLayout::FieldHeight(*side.Text);
  }
  return height;
}

int TFindPage::PlaceControls(int folded) {
  TPageLayout page(*this);
  const bool withTools = folded < 1, withReplacing = ShowsReplacing(folded);
  scopes_->SetVisible(withTools);
  // One side decides for both, so that their buttons are laid out alike.
  const TSide& widest = sides_[fsReplace];
  const int tools = static_cast<int>(widest.Tools.size()) * widest.Tools[0]->GetWidth();
  // If label, buttons and a gap don't fit, the buttons get a line of their own. With a label of 90
  // and four buttons of 24 at 96 pixels per inch, that happens below 90 + 96 + 12 = 198.
  const bool narrow = widest.Label->GetWidth() + tools + LookPixels(12) > GetWidth();
  for (const TSide& side : sides_) {
    const bool shown = withReplacing || &side == &sides_[fsFind];
    for (TControl* control : {static_cast<TControl*>(side.Label), static_cast<TControl*>(side.Text)})
      control->SetVisible(shown);
    for (TControl* tool : side.Tools) tool->SetVisible(withTools);
    // A side that is hidden takes no room. Its format box needs no hiding, because ShowsReplacing
    // keeps the side whenever that box is visible.
    if (!shown) continue;
    page.AddLine({side.Label}, narrow || !withTools ? std::vector<TControl*>() : side.Tools);
    page.AddField(side.Text);
    if (narrow && withTools) page.AddLine(side.Tools);
    if (side.Format->GetVisible()) page.AddLine({side.Format});
    if (&side == &sides_[fsFind]) page.AddLine(options_, {menu_});
  }
  if (withTools) page.AddField(scopes_);
  page.AddRule();
  page.AddLine({caption_}, {selectAll_, replaceAll_});
  // Measured before the list is added, as the list takes all that is left.
  const int room = page.GetRoom();
  page.Add(list_, room);
  return room;
}

// --- The fields

void TFindPage::ShowFields() {
  // While the standard dialog is open, it alone may change the search.
  const bool enabled = !Form().GetVisible();
  for (const TFindSide index : {fsFind, fsReplace}) {
    const TSide& side = sides_[index];
    const TSearchCriteria& criteria = Form().Criteria[index];
    const std::vector<std::u16string>& history = index == fsFind ? FindReplaceOptions.Find : FindReplaceOptions.Replace;
    TItemStrings& items = side.Text->Items;
    // The number of entries and the first of them stand for the whole history, so the box isn't
    // refilled at each refresh.
    if (items.Count() != std::ssize(history) || (!history.empty() && items.GetW(0) != history[0])) {
      items.Clear();
      for (const std::u16string& text : history) items.AddW(text);
    }
    // Text typed here has already gone to the form through OnChange, so it is equal and isn't
    // written back, which could disturb the caret.
    if (side.Text->GetTextW() != Form().GetText(index)) side.Text->SetTextW(Form().GetText(index));
    side.Text->SetEnabled(enabled);
    for (size_t i = 0; i < side.Tools.size(); i++) {
      side.Tools[i]->SetEnabled(enabled && IsCommandEnabled(FormatCommands[i] + index));
      static_cast<TSpeedButton*>(side.Tools[i])->SetDown(HasCriterion(criteria, FormatCommands[i]));
    }
    side.Format->SetEnabled(enabled);
    // The tick is always set again: clearing it is just the way to drop the format, and without a
    // format the box is hidden.
    side.Format->SetChecked(true);
    // The hint gets the description as it is, the caption an escaped copy of it.
    if (criteria.HasFormat()) side.Format->SetCaption(EscapeCaption(side.Format->Hint = DescribeCriteria(criteria)));
    // A box that appears or goes changes the height that is needed. The layout reads its
    // visibility, so that is set first.
    if (side.Format->GetVisible() != criteria.HasFormat()) {
      side.Format->SetVisible(criteria.HasFormat());
      LayoutControls(GetWidth(), GetHeight());
    }
  }
  for (TControl* option : options_) {
    option->SetEnabled(enabled && IsCommandEnabled(static_cast<int>(option->Tag)));
    static_cast<TSpeedButton*>(option)->SetDown(GetCheckState(static_cast<int>(option->Tag)) == csOn);
  }
  scopes_->SetEnabled(enabled);
}

void TFindPage::ShowScopes() {
  // The name for the selected documents decides whether the long names fit or the short ones are
  // used.
  const int widest = MeasureCaption(scopes_->Font, Utf8ToWide(SearchScopes[scSelected])).cx + LookPixels(32);
  const char* const* names = widest <= scopes_->GetWidth() ? SearchScopes : ShortScopes;
  if (CommandHost.Documents().Count() > 1)
    return ShowChoices(*scopes_, {names[scCurrent], names[scSelected], names[scAll]}, scope_);
  // With one document at most, there is no entry for the selected ones, so that scope falls back
  // to the current document. In the shorter list "all" stands at index 1, which the comparison
  // below yields.
  if (scope_ == scSelected) scope_ = scCurrent;
  ShowChoices(*scopes_, {names[scCurrent], names[scAll]}, scope_ == scAll);
}

// Enter goes to the next match, or replaces it. What is typed next takes the place of what was looked for.
void TFindPage::Dispatch(TWndMessage& message) {
  auto* box = message.Msg == CM_CHILD_KEY && message.Key() == VK_RETURN
                  ? dynamic_cast<TComboBox*>(message.Object<TControl>())
                  : nullptr;
  // Only Enter in one of the two text fields is handled here. With its list dropped down, the key
  // belongs to the box.
  if (!box || box == scopes_ || box->GetDroppedDown()) return TBoardPage::Dispatch(message);
  message.Result = 1;
  const TDoc* doc = CommandHost.ActiveDocument();
  // True if the active document has been searched to the end without a match and the scope is
  // wider; Enter then goes to the first result in the list instead.
  const bool elsewhere = scope_ != scCurrent && doc && results_[*doc].IsCurrent(*doc) && results_[*doc].Count() == 0;
  if (elsewhere && list_->GoToFirst()) return;
  // Shift reverses the direction in the search field only; in the other field Enter replaces
  // either way.
  Form().RunAction(box == sides_[fsReplace].Text ? faReplaceNext : IsKeyDown(VK_SHIFT) ? faFindPrevious : faFindNext);
  ShowFields();
  box->SelectAll();
}

void TFindPage::Begin(TDoc& doc, TFindSide side) {
  // The form has to be hidden before ShowFields, which would otherwise disable the field that is
  // to get the focus.
  Form().Hide();
  // The form answers which side the user should start with, which needn't be the one asked for.
  const TFindSide first = Form().Begin(&doc, side, *this);
  // Set before the layout, which reads it to decide whether the replacing side may be folded away.
  replaces_ = side == fsReplace;
  LayoutControls(GetWidth(), GetHeight());
  ShowFields();
  TComboBox& box = *sides_[first].Text;
  box.SetFocus();
  box.SelectAll();
}

// --- The results

std::vector<TDoc*> TFindPage::GetTargetDocuments() const {
  const TList<TDoc*>& docs = scope_ == scAll ? CommandHost.Documents() : CommandHost.SelectedDocuments();
  // A wider scope without documents falls back to the active one, and without that the result is
  // empty.
  if (scope_ != scCurrent && !docs.IsEmpty()) return {docs.begin(), docs.end()};
  TDoc* active = CommandHost.ActiveDocument();
  return active ? std::vector{active} : std::vector<TDoc*>();
}

void TFindPage::Forget() {
  // Goes through all open documents and not just the targets, since the scope may have changed
  // after they were searched.
  for (TDoc* doc : CommandHost.Documents()) {
    results_[*doc].Search.reset();
    doc->ClearFindHighlight();
  }
  listed_.reset();
  list_->SetItemIndex(-1);
}

void TFindPage::Leave() {
  entered_ = false;
  Forget();
}

void TFindPage::ShowMessage(std::string text) {
  list_->ShowMessage(std::move(text));
  caption_->SetCaption("Résultats:");
  selectAll_->SetEnabled(false);
  replaceAll_->SetEnabled(false);
}

void TFindPage::Refresh(TDoc& active) {
  // The dialog is closed only on entering the page. If it is opened later, it stays open and the
  // page shows a message instead.
  if (!std::exchange(entered_, true)) Form().Hide();
  ShowFields();
  ShowScopes();
  TSearchCriteria wanted = Form().Criteria[fsFind];
  wanted.Text = Form().GetText(fsFind);
  // Empty criteria differ from those of a running search, so its results are forgotten below, and
  // Step finds nothing to do while the dialog is open.
  if (Form().GetVisible()) wanted = {};
  // Compared before the new values are stored. The flags count too, because they change what the
  // same text matches.
  if (wanted != wanted_ || flags_ != FindReplaceOptions.FindTextFlags) Forget();
  wanted_ = wanted;
  flags_ = FindReplaceOptions.FindTextFlags;
  if (Form().GetVisible())
    return ShowMessage("Cette fonction est indisponible quand la recherche standard est active.");
  if (wanted.Text.empty() && !wanted.HasFormat()) return ShowMessage("");
  try {
    // Built only to be checked: a faulty pattern throws here and its message is shown before any
    // document is searched.
    TPattern(wanted.Text, flags_);
  } catch (const TPatternError& error) {
    return ShowMessage(error.what());
  }
  ShowResults(active);
}

// What was listed stays until all documents are searched.
void TFindPage::ShowResults(const TDoc& active) {
  const std::vector<TDoc*> docs = GetTargetDocuments();
  TListed now{.Width = list_->GetWidth(), .WithNames = scope_ != scCurrent};
  int sum = 0;
  bool complete = true, listable = false;
  for (TDoc* doc : docs) {
    const TFindResult& result = results_[*doc];
    now.Documents.emplace_back(doc->Serial, doc->EditCount, doc->FileName);
    // A single document that isn't fully searched makes the whole incomplete, yet the matches
    // found so far are already counted.
    complete &= result.IsCurrent(*doc);
    if (!result.IsBegun(*doc)) continue;
    sum += result.Count();
    // At least one document must have matches, but no more than the list takes, for selecting them
    // all to be offered.
    listable |= result.Count() > 0 && result.Count() <= TFindResultList::MostMatches;
  }
  if (!complete) RequestSteps();
  // The clock picks the dots: at tick 1000, 1000 / 300 is 3, so the fourth text is shown. While
  // nothing is found yet, the dots stand alone.
  const std::string count =
      (sum ? FormatGroupedNumber(sum) : "") + (complete ? "" : BusyTexts[GetTickCount64() / BusyTime % 4]);
  const std::string caption = "Résultats (" + count + ") :";
  const bool fits = caption_->GetLeft() + MeasureCaption(Font, Utf8ToWide(caption)).cx <= selectAll_->GetLeft();
  // An empty count means that the search is complete without a match. A caption that would reach
  // the buttons is shortened.
  caption_->SetCaption(count.empty() ? "Résultats :" : fits ? caption : "Rés. (" + count + ") :");
  selectAll_->SetEnabled(complete && listable);
  replaceAll_->SetEnabled(complete && sum > 0);
  if (!complete) return;
  // If nothing has changed since the list was made, only the mark is moved and the rows are left
  // alone.
  if (listed_ == now) return list_->MarkSelected(active);
  listed_ = now;
  list_->ShowResults(docs, now.WithNames);
  list_->MarkSelected(active);
  // Documents outside the scope are included, so that they lose an earlier highlight; those with
  // too many matches get an empty one.
  for (TDoc* doc : CommandHost.Documents()) {
    const bool shown = std::ranges::count(docs, doc) && results_[*doc].Count() <= TFindResultList::MostMatches;
    doc->ShowFindHighlight(shown ? results_[*doc].GetRanges() : TCompoundFragment());
  }
}

bool TFindPage::Step(TDoc& active) {
  if (wanted_.Text.empty() && !wanted_.HasFormat()) return false;
  for (TDoc* doc : GetTargetDocuments()) {
    // Documents that are done are passed over, and the loop ends after the first that isn't, which
    // keeps each step short.
    if (results_[*doc].IsCurrent(*doc)) continue;
    try {
      results_[*doc].Collect(*doc, wanted_, flags_);
    } catch (const TPatternError& error) {
      ShowMessage(error.what());
      return false;
    }
    // New matches make the list on screen out of date, so it is made again when the search is
    // complete.
    listed_.reset();
    break;
  }
  // Comes before the return because it asks for more steps while a document is still unsearched.
  ShowResults(active);
  return WantsSteps;
}

// --- What is done with them

void TFindPage::ReplaceOne(TDoc& doc, int match) {
  CommandHost.Activate(doc);
  doc.CancelPreview();
  doc.LeaveHeaderFooter();
  // The texts are taken over before the replacement criteria are read below.
  Form().TakeTexts(true);
  TFindResult& result = results_[doc];
  // The search must still exist, so this may only be called for a match of a document whose
  // results haven't been forgotten.
  Form().TakeClipboard(*result.Search);
  if (result.Search->Replace(result.Listed[static_cast<size_t>(match)], Form().Criteria[fsReplace]) == 0)
    DocFormHost().ShowStatusText(TellReplacements(0, 1));
  FocusDocument();
}

void TFindPage::ReplaceAll() {
  Form().TakeTexts(true);
  const TSearchCriteria& replacement = Form().Criteria[fsReplace];
  int count = 0, found = 0, documents = 0;
  for (TDoc* doc : GetTargetDocuments()) {
    TFindResult& result = results_[*doc];
    // Documents without matches, or changed since they were searched, are left untouched.
    if (!result.IsCurrent(*doc) || !result.Count()) continue;
    doc->CancelPreview();
    doc->LeaveHeaderFooter();
    result.Search->Keep(result.Listed);
    Form().TakeClipboard(*result.Search);
    const int replaced = result.Search->ReplaceAll(replacement);
    count += replaced;
    found += result.Search->Count();
    // Counts a document only if something was replaced in it. With 3 of 4 matches replaced in one
    // and none of 2 in another, the message gets 3, 6 and 1.
    documents += replaced > 0;
    // Marks the result as out of date, so that the document is searched again.
    result.EditCount = -1;
  }
  DocFormHost().ShowStatusText(TellReplacements(count, found, documents));
  // In a field Ctrl+Z would take back what was typed there. A button that was pressed by a key keeps the keyboard.
  if (App->LastFocusedControl != this) FocusDocument();
  Host().RequestUIUpdate();
}

// Who looks for a style or format of paragraphs means whole ones: without its mark, a copy would lose them.
TFragment TFindPage::WithItsMark(TDoc& doc, const TFragment& match) const {
  const TFragment par = doc.GetParRange(match.Start.Par);
  // Whole means all but the mark at the end: in a paragraph that runs from 0 to 11, a match from 0
  // to 10 is widened to 11.
  const bool whole = match.Start == par.Start && match.End == TDocPos{par.End.Par, par.End.Offset - 1};
  // With a text to look for, the match stays as it is, even if a style was asked for as well.
  const bool ofParagraphs = wanted_.Text.empty() && (!wanted_.Style.empty() || !wanted_.ParFormat.IsClear());
  return whole && ofParagraphs && !RangeHasNoteEndMark(doc, par) ? par : match;
}

void TFindPage::SelectAll() {
  Form().TakeTexts(false);
  for (TDoc* doc : GetTargetDocuments()) {
    const TFindResult& result = results_[*doc];
    // The same limit as for listing applies to each document by itself, so one with too many
    // matches is skipped while the others are still selected.
    if (!result.IsCurrent(*doc) || !result.Count() || result.Count() > TFindResultList::MostMatches) continue;
    doc->CancelPreview();
    doc->LeaveHeaderFooter();
    TCompoundFragment selected;
    for (int i = 0; i < result.Count(); i++) {
      const TFragment match = result.GetRange(i);
      // Matches in headers and footers are left out of the selection.
      if (doc->GetStory(match.Start.Par) != stHeadersFooters) selected.Gather(WithItsMark(*doc, match));
    }
    doc->SelectRanges(AsSelection(*doc, selected));
  }
  FocusDocument();
  Host().RequestUIUpdate();
}

}  // namespace

void InstallFindPage() {
  RegisterPage(pnFind, NewPage<TFindPage>);
  // The answer tells the caller whether the page has taken over the search.
  ShowFindPage = [](TFindSide side) {
    if (!ViewOptions.ControlBoardShown || BoardOfPane(pnFind) == NoBoard) return false;  // the user has put it away
    ShowPaneOnItsBoard(pnFind);
    // Looked up only after the pane is brought up, and tested all the same, as is the document.
    auto* page = ShownPage<TFindPage>(pnFind);
    TDoc* doc = CommandHost.ActiveDocument();
    if (!page || !doc) return false;
    page->Begin(*doc, side);
    return true;
  };
  // The former function is captured before it is replaced and still answers whenever the page
  // isn't shown.
  GetSearchedDocuments = [inFront = GetSearchedDocuments] {
    const auto* page = ShownPage<TFindPage>(pnFind);
    return page ? page->GetTargetDocuments() : inFront();
  };
}
