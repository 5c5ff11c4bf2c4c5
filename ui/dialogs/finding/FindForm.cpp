/*
 * Runs the dialog for finding and replacing, which also does the searching while it is hidden.
 * RunAction() is the centre: it copies the typed texts into Criteria, settles whether the search
 * is limited to a selection, and lets a TSearch collect the hits, then replaces them or goes to
 * the next one. Flags, histories and the reduced size live in FindReplaceOptions, shared with the
 * commands; after a change from outside, ShowOptions() brings the controls in line. Results go to
 * the status line, and important ones to a message box if the dialog is hidden.
 */
#include "ui/dialogs/finding/FindForm.h"

#include "commands/CommandTable.h"
#include "commands/clipboard/ClipboardManager.h"
#include "commands/menus/CommandMenus.h"
#include "commands/menus/MenuLists.h"
#include "document/model/SymbolText.h"
#include "editing/pages/HeaderPages.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/dialogs/finding/StepAside.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/menus/MenuResources.h"
#include "ui/framework/menus/Menus.h"

namespace {

constexpr int FieldWidth = 330;
constexpr int32_t LongestProposal = 200;  // characters

// Gives the stored list itself, so that changes made through the reference change the settings.
std::vector<std::u16string>& HistoryOf(int side) {
  return side == fsFind ? FindReplaceOptions.Find : FindReplaceOptions.Replace;
}

void AddItem(TPopupMenu& menu, std::string_view caption, std::function<void()> click) {
  auto* item = new TMenuItem(&menu);
  item->SetCaption(caption);
  item->OnClick = [click](TComponent*) { click(); };
  menu.GetItems()->Add(item);
}

// The menu lives on with the button, because its entry is run after it has closed.
TPopupMenu& NewMenuOf(TButton& button) {
  // The menu of the previous click goes now, when its entry has run. Otherwise one more would stay
  // with the button at each click.
  delete button.GetContextMenu();
  auto* menu = new TPopupMenu(&button);
  button.SetPopupMenu(menu);
  return *menu;
}

void PopupBelow(TPopupMenu& menu, TButton& button) {
  const POINT corner = button.ClientToScreen({0, button.GetHeight()});
  menu.Popup(corner.x, corner.y);
}

bool HasWordsSelected(const TDoc& doc) {
  if (!doc.HasSingleSelection()) return false;
  const TFragment range = doc.Selection[0];
  // The selection must lie in one paragraph. From offset 10 to 210 it is 200 long and still
  // accepted.
  return range.Start.Par == range.End.Par && range.End.Offset - range.Start.Offset <= LongestProposal;
}

// In the text, or in the header being edited. Otherwise the search goes on in all the others.
bool HasMore(const TDocEditing& doc, const TSearch& search, bool forward) {
  const int next = search.IndexOfNext(forward), selected = search.IndexOfSelection();
  // In a header, a next hit that has wrapped round doesn't count. With hit 4 selected and 0 as the
  // next one forwards, 0 > 4 is false, and RunAction() goes on to search everywhere. In the text
  // itself wrapping is accepted.
  return next >= 0 && (!doc.EditedField || selected < 0 || (forward ? next > selected : next < selected));
}

void KeepFollowing(const TDocEditing& doc, TSearch& search) {
  std::vector<int> following;
  for (int i = 0; i < search.Count(); i++) {
    // A hit that begins exactly where the selection starts is kept, so the one selected now is
    // replaced too.
    if (search.GetRange(i).Start >= doc.GetSelStartPos()) following.push_back(i);
  }
  search.Keep(following);
}

}  // namespace

std::string DescribeCriteria(const TSearchCriteria& criteria) {
  TCharFormat font = criteria.CharFormat;
  // The language is taken out of the copy and named on its own below, so that DescribeFormat()
  // doesn't meet it. The criteria themselves stay untouched.
  const int32_t language = std::exchange(font[cpLanguage], Unset);
  std::string text = DescribeFormat(&font, &criteria.ParFormat, ", ", DescribeAbsences);
  const auto add = [&](const std::string& part) { text += (text.empty() ? "" : ", ") + part; };
  if (language != Unset) add(GetLanguageName(language));
  if (!criteria.Style.empty()) add("style " + WideToUtf8(criteria.Style));
  return text;
}

// count must not exceed found. With 3 of 5 in one document the result is "3 remplacements ont été
// faits. 2 occurrences sont restées", followed by the reason. The number of documents is named
// only from two replacements on.
std::string TellReplacements(int count, int found, int documents) {
  if (found == 0) return "Le texte recherché est introuvable.";
  const std::string where = documents > 1 ? " dans " + std::to_string(documents) + " documents" : "";
  const std::string done = count == 0   ? "Rien n'a été remplacé."
                           : count == 1 ? "Un remplacement a été fait."
                                        : std::to_string(count) + " remplacements ont été faits" + where + ".";
  const int left = found - count;
  if (left == 0) return done;
  return done + (left == 1 ? " Une occurrence est restée" : " " + std::to_string(left) + " occurrences sont restées") +
         " : une note, une image ou un en-tête y aurait été perdu.";
}

TFindReplaceForm::TFindReplaceForm() : TFloatingNonModalForm("Rechercher et remplacer") {
  HelpContext = htFindReplace;
  DlgButtons->ButtonWidth = ScaleDialogUnit(110);
  for (const TFindSide side : {fsFind, fsReplace}) {
    texts_[side] = new TComboBox(this);
    texts_[side]->SetWidth(ScaleDialogUnit(FieldWidth));
    // Remembered on entry, because the menus open from buttons that have taken the focus by then.
    texts_[side]->OnEnter = [this, side](TComponent*) { side_ = side; };
    // The status told of the former text, and no longer fits once another is typed.
    texts_[side]->OnChange = [this](TComponent*) { status_->SetCaption(""); };
    formats_[side] = new TNonDlgLabel(this);
  }
  status_ = new TNonDlgLabel(this);
  for (TLabel* label : {formats_[fsFind], formats_[fsReplace], status_}) {
    label->SetCaption(" ");
    label->SetAutoSize(false);
    label->SetWidth(ScaleDialogUnit(FieldWidth));
    if (label != status_) label->Font.SetColor(Look().GrayText);
  }
  if (!FindReplaceOptions.Find.empty()) texts_[fsFind]->SetTextW(FindReplaceOptions.Find[0]);

  inSelection_ = new TCheckBox(this);
  inSelection_->SetCaption("Da&ns la sélection");

  const auto runs = [&](std::string_view caption, TFindAction action) {
    return AddButton(caption, [this, action](TButton&) { RunAction(action); });
  };
  TButton* next = runs("&Suivant", faFindNext);
  next->SetDefault(true);
  // Has no caption yet; ArrangeControls() gives it the one that suits the size.
  reduce_ = AddButton("", [this](TButton&) {
    FindReplaceOptions.Size = !FindReplaceOptions.Size;
    ArrangeControls();
  });
  upperRow_ = {InColumn({Label("&Rechercher :"), texts_[fsFind], formats_[fsFind], Label("Remplacer &par :"),
                         texts_[fsReplace], formats_[fsReplace]}),
               InColumn({next, runs("Précé&dent", faFindPrevious), runs("Remp&lacer", faReplaceNext),
                         runs("Remplacer &tout", faReplaceAll), reduce_})};
  // The box for whole words must be made first. AddOption() appends to options_, and the code
  // elsewhere takes options_[0] for this box.
  extras_[0] = {AddOption("M&ot entier", ffWholeWord), AddOption("&Correspondance exacte", ffExactMatch),
                AddOption("Caractères &génériques", ffWildcards), inSelection_};
  extras_[1] = {AddButton("For&mat...", [this](TButton& button) { ShowFormatMenu(button); }),
                AddButton("Spéc&ial...", [this](TButton& button) { ShowCodeMenu(button); }),
                AddButton("Rec&herches...", [this](TButton& button) { ShowSavedMenu(button); })};
  // The status line is in none of the grids, so it gets its parent here and its place in
  // ArrangeControls().
  status_->SetParent(this);
  ArrangeControls();
  ShowOptions();
}

// On a small screen the dialog leaves room for some lines of the text, and the bars below them.
int TFindReplaceForm::GetMostHeight() const {
  const RECT area = GetDialogArea();
  const TDoc* doc = GetCommandTargetDoc();
  return area.bottom - area.top - LookPixels(56) - (doc ? GetHeightBelowText(*doc) : 0);
}

// The bar of the documents comes and goes while the dialog is there.
void TFindReplaceForm::FitScreenAgain() {
  const int most = GetMostHeight();
  // Nothing to do if the dialog fits both the old limit and the new one. When the limit falls from
  // 700 to 600, a dialog of 500 stays as it is, while one of 650 is arranged anew.
  if (most == arrangedFor_ || GetFullSize().cy <= std::min(most, arrangedFor_)) return;
  // Arranging may move the focus, so the active control is noted and set again.
  TWinControl* const active = GetActiveControl();
  ArrangeControls();
  SetActiveControl(active);
}

// The control board's page is there only while the dialog isn't.
void TFindReplaceForm::Dispatch(TWndMessage& message) {
  TFloatingNonModalForm::Dispatch(message);
  // Comes after the inherited handling, so that this limit is the one that remains. The width
  // isn't touched.
  if (message.Msg == WM_GETMINMAXINFO) message.Object<MINMAXINFO>()->ptMaxTrackSize.y = GetMostHeight();
  if (message.Msg == CM_VISIBLE_CHANGED) Host().RequestUIUpdate();
}

// Can be run again at any time after the constructor has made the controls: it starts from a copy
// of upperRow_ and adds the further columns unless the dialog is reduced.
void TFindReplaceForm::ArrangeControls() {
  // FitScreenAgain() compares the next limit with this one.
  arrangedFor_ = GetMostHeight();
  const bool reduced = FindReplaceOptions.Size;
  reduce_->SetCaption(reduced ? "Pl&us d'options" : "Réd&uire");
  std::vector<TLayout> cells = upperRow_;
  for (const std::vector<TControl*>& column : extras_) {
    // The controls are hidden but kept, so their boxes still hold their state for ShowFormats().
    for (TControl* control : column) control->SetVisible(!reduced);
    if (!reduced) cells.push_back(InColumn({column.begin(), column.end()}));
  }
  Arrange(InGrid(2, std::move(cells)));
  const TButton& close = *DlgButtons->Row[dbCancel];
  // Must follow Arrange(), which gives the button its place. The line is centred on the button: a
  // top of 300 and heights of 25 and 15 give 305.
  status_->MoveTo(DlgButtons->RightMargin, close.GetTop() + (close.GetHeight() - status_->GetHeight()) / 2);
  ShowFormats();
}

// Options that hold while their boxes are out of sight are named with the format.
void TFindReplaceForm::ShowFormats() {
  for (const TFindSide side : {fsFind, fsReplace}) {
    std::string text = DescribeCriteria(Criteria[side]);
    // The cast below holds because this first column consists of check boxes; the second one has
    // buttons. A disabled box is passed over, as whole words have no effect with wildcards.
    for (TControl* option : extras_[0]) {
      if (side == fsFind && FindReplaceOptions.Size && option->GetEnabled() &&
          static_cast<TCheckBox*>(option)->GetChecked())
        text += (text.empty() ? "" : ", ") + ReplaceTextA(option->GetCaption(), "&", "");
    }
    // The label has a fixed width, so the hint carries the same text for when it is cut off.
    formats_[side]->SetCaption(formats_[side]->Hint = text);
  }
}

TButton* TFindReplaceForm::AddButton(std::string_view caption, std::function<void(TButton&)> click) {
  auto* button = new TButton(this);
  button->SetCaption(caption);
  button->SetSize(DlgButtons->ButtonWidth, DlgButtons->ButtonHeight);
  // The button is handed to the action, as the menus need to know where to open.
  button->OnClick = [button, click](TComponent*) { click(*button); };
  return button;
}

TCheckBox* TFindReplaceForm::AddOption(std::string_view caption, TFindFlag flag) {
  auto* box = new TCheckBox(this);
  box->SetCaption(caption);
  // A click writes the flag into the settings at once. ShowOptions() goes the other way, from the
  // flags to the boxes.
  box->OnClick = [this, box, flag](TComponent*) {
    uint8_t& flags = FindReplaceOptions.FindTextFlags;
    flags = static_cast<uint8_t>(box->GetChecked() ? flags | flag : flags & ~flag);
    options_[0].first->SetEnabled(!(flags & ffWildcards));  // they have their own signs for whole words
  };
  options_.emplace_back(box, flag);
  return box;
}

void TFindReplaceForm::ShowOptions() {
  const uint8_t flags = FindReplaceOptions.FindTextFlags;
  for (const auto& [box, flag] : options_) box->SetChecked(flags & flag);
  options_[0].first->SetEnabled(!(flags & ffWildcards));
  ShowFormats();
  for (const TFindSide side : {fsFind, fsReplace}) {
    // The typed text is kept aside while the list is emptied and refilled, and then put back.
    const std::u16string typed = texts_[side]->GetTextW();
    texts_[side]->Items.Clear();
    for (const std::u16string& text : HistoryOf(side)) texts_[side]->Items.AddW(text);
    texts_[side]->SetTextW(typed);
    if (side == side_) texts_[side]->SelectAll();
  }
}

// Both menus are about the side that was typed in last.
void TFindReplaceForm::ShowFormatMenu(TButton& button) {
  TPopupMenu& menu = NewMenuOf(button);
  constexpr std::pair<const char*, int> entries[] = {{"&Police...", cmFindFont},
                                                     {"P&aragraphe...", cmFindParagraph},
                                                     {"&Langue...", cmFindLanguage},
                                                     {"&Style...", cmFindStyle}};
  // Relies on fsFind being 0 and fsReplace 1: the replacement's command follows directly after the
  // one for the text. The number is settled when the menu opens, not when the entry is chosen.
  for (const auto& [caption, command] : entries) AddItem(menu, caption, [id = command + side_] { ExecuteCommand(id); });
  menu.AddSeparator();
  AddItem(menu, "Sans &format", [this] {
    // This empties the text in the criteria as well, but TakeTexts() fetches it from the box again
    // before the next search.
    Criteria[side_] = {};
    ShowOptions();
  });
  PopupBelow(menu, button);
}

void TFindReplaceForm::ShowCodeMenu(TButton& button) {
  TPopupMenu& menu = NewMenuOf(button);
  for (const TSearchCode& code : SearchCodes) {
    // Two codes are left out for the text looked for, while for the replacement only those that
    // IsReplacementCode() accepts are offered.
    if (side_ == fsFind ? code.Code == '&' || code.Code == 'c' : !IsReplacementCode(static_cast<char16_t>(code.Code)))
      continue;
    const std::string text = {'^', code.Code};
    AddItem(menu, code.Name + ("\t" + text), [box = texts_[side_], text] {
      box->ReplaceEditTextW(Utf8ToWide(text));
      // EM_GETSEL returns the end of the selection in its high word. It is read before the focus
      // changes and set afterwards as both start and end, so that typing goes on behind the code:
      // with "^p" added to "ab", at 4.
      const LRESULT selection = SendMessage(box->EditWindow, EM_GETSEL, 0, 0);
      box->SetFocus();  // which selects all of it
      SendMessage(box->EditWindow, EM_SETSEL, HIWORD(selection), HIWORD(selection));
    });
  }
  PopupBelow(menu, button);
}

void TFindReplaceForm::ShowSavedMenu(TButton& button) {
  TPopupMenu& menu = NewMenuOf(button);
  LoadMenuResource(menu, "SEARCHES");
  PrepareMenu(menu);
  // The menu is loaded anew at each click, so its lists have to be filled before it is updated and
  // shown.
  RebuildMenuLists(*menu.GetItems());
  UpdateMenu(menu, mpBelowButton);
  PopupBelow(menu, button);
}

TFindSide TFindReplaceForm::Begin(TDoc* doc, TFindSide side, const TWinControl& fields) {
  const bool typing = fields.ContainsControl(App->LastFocusedControl), selected = doc && HasWordsSelected(*doc);
  // The selected words are proposed unless the user was typing in the fields, unless wildcards
  // would turn them into a pattern, and unless the selection is the scope being searched.
  if (selected && !typing && !(FindReplaceOptions.FindTextFlags & ffWildcards) && !(scope_ && scope_->HoldsIn(*doc))) {
    const std::u16string text = GetTextWithSigns(*doc, doc->Selection[0], stCodes);
    texts_[fsFind]->SetTextW(text == u"\u00A0" ? u"^s" : text);  // by itself it would find every space
  }
  // The side that was asked for gets the cursor only if there is something to look for. With an
  // empty search text, replacing starts in the search field too.
  return (typing || selected) && !GetText(fsFind).empty() ? side : fsFind;
}

void TFindReplaceForm::ShowSide(TFindSide side) {
  TDoc* doc = GetCommandTargetDoc();
  TComboBox* box = texts_[Begin(doc, side, *texts_[fsFind])];
  // While the scope still holds, the box keeps its state, because the selection may by now be a
  // hit and say nothing about the scope.
  if (doc && !(scope_ && scope_->HoldsIn(*doc))) {
    const TFragment bounds = doc->Selection.GetBounds();
    inSelection_->SetChecked(bounds.Start.Par != bounds.End.Par);  // too much to be what is looked for
  }
  ShowFormats();
  status_->SetCaption("");
  FitScreenAgain();
  ShowPlaced(*box);
  box->SelectAll();
}

// --- Searching

TSavedSearch TFindReplaceForm::GetSearch() const {
  TSavedSearch search{{}, Criteria[fsFind], Criteria[fsReplace], FindReplaceOptions.FindTextFlags};
  search.Find.Text = texts_[fsFind]->GetTextW();
  search.Replace.Text = texts_[fsReplace]->GetTextW();
  return search;
}

void TFindReplaceForm::RunSearch(const TSavedSearch& search) {
  Criteria = {search.Find, search.Replace};
  FindReplaceOptions.FindTextFlags = static_cast<uint8_t>(search.Flags);
  // Filling Criteria alone isn't enough: RunAction() begins with TakeTexts(), which overwrites
  // their texts with what is in the boxes.
  for (const TFindSide side : {fsFind, fsReplace}) texts_[side]->SetTextW(Criteria[side].Text);
  ShowOptions();
  RunAction(faFindNext);
}

// What is looked for in an encrypted document is as secret as it is, and the histories go to the settings.
void TFindReplaceForm::TakeTexts(bool replacing) {
  const TDoc* doc = GetCommandTargetDoc();
  const bool secret = doc && doc->Format == dfCOD;
  for (const TFindSide side : {fsFind, fsReplace}) {
    // The criteria take the text in any case; the conditions below concern the history alone.
    const std::u16string& text = Criteria[side].Text = texts_[side]->GetTextW();
    std::vector<std::u16string>& history = HistoryOf(side);
    // A replacement is remembered only when something is being replaced, and a text already in
    // front needs no change.
    if (text.empty() || (side == fsReplace && !replacing) || (!history.empty() && history[0] == text)) continue;
    if (secret) continue;
    // Removing the older copy keeps the list free of doubles: searching b with a, b, c gives b, a,
    // c.
    std::erase(history, text);
    history.insert(history.begin(), text);
    // Drops the oldest entries beyond the limit; with a limit of 0 nothing is kept.
    history.resize(std::min(history.size(), static_cast<size_t>(GeneralOptions.Histories)));
    ShowOptions();
  }
}

// In the dialog, as long as it is open: nothing to click away.
void TFindReplaceForm::Tell(const std::string& text, bool important) {
  status_->SetCaption(text);
  if (important && !GetVisible()) ShowInfo(text);
}

// When the user has moved on, the open dialog takes what is selected now; false when that is nothing. The hidden one
// searches everywhere again.
bool TFindReplaceForm::ChooseScope(TDocEditing& doc) {
  if (inSelection_->GetChecked() && scope_ && scope_->HoldsIn(doc)) return true;
  scope_.reset();
  if (!GetVisible()) inSelection_->SetChecked(false);
  if (inSelection_->GetChecked() && doc.HasSelection()) scope_.emplace(doc);
  // False only when the box is ticked and nothing is selected. RunAction() then says so instead of
  // searching the whole text.
  return scope_ || !inSelection_->GetChecked();
}

// Looks at the Escape key after each step. On false the hits are incomplete, and the caller must
// not use them.
bool TFindReplaceForm::Finish(TSearch& search) {
  while (search.Step()) {
    if (!TakeEscapeKey()) continue;
    Tell("La recherche a été interrompue.", false);
    return false;
  }
  return true;
}

void TFindReplaceForm::GoToNext(TDocEditing& doc, const TSearch& search, bool forward) {
  const int index = search.IndexOfNext(forward);
  if (index < 0) return Tell("Le texte recherché est introuvable.", true);
  TFragment range = search.GetRange(index);
  // The hit may lie in a note or a header, which has to be open before the caret can go there.
  if (!OpenStoryOf(doc, range)) return;
  // A hit inside collapsed text is unfolded, and the layout reset, before the caret is placed.
  if (doc.ExpandCollapsed(range)) doc.ResetLayout();
  doc.SetCaretAt(range.Start.Par, range.Start.Offset, INT32_MAX, cfClearSelection);
  doc.Select(range);
  doc.ScrollCaretIntoView(spWithContext);
  FitScreenAgain();
  // Comes after the scrolling, when the hit has its final place on the screen.
  if (GetVisible()) StepAside(*this, doc);
  InterfaceHost().PlayEventSound(esTextFound);
  // Must be worked out before SetFindStartAtCaret() below can change the start. With a single hit,
  // coming back to it isn't worth telling.
  const bool round = doc.FindStart == range.Start && search.Count() > 1;
  doc.SetFindStartAtCaret();
  // Hits count from 0 inside and from 1 for the user: index 2 of 7 reads "Occurrence 3 sur 7".
  Tell("Occurrence " + std::to_string(index + 1) + " sur " + std::to_string(search.Count()) +
           (round ? " : retour au point de départ" : ""),
       false);
}

void TFindReplaceForm::TakeClipboard(TSearch& search) const {
  // The clipboard is read just once for a whole search, and only if the replacement refers to it.
  if (PastesClipboard(Criteria[fsReplace].Text, FindReplaceOptions.FindTextFlags))
    search.Clipboard = GetClipboardManager().ReadBest();
}

void TFindReplaceForm::RunAction(TFindAction action) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc) return;
  // Resolved first, so that the tests below see the action that is really meant.
  if (action == faRepeat) action = lastAction_;
  const bool following = action == faReplaceFollowing, replacesMany = following || action == faReplaceAll;
  const bool replacing = action == faReplaceNext || replacesMany;
  // Must come before the next test, which looks at the text in Criteria.
  TakeTexts(replacing);
  // A format without any text is enough to search for. With neither, the dialog opens for input.
  if (Criteria[fsFind].Text.empty() && !Criteria[fsFind].HasFormat()) return ShowSide(fsFind);
  if (!ChooseScope(*doc)) return Tell("Aucun texte n'est sélectionné.", false);
  // Set after the checks, so that an action refused there isn't what gets repeated.
  lastAction_ = action;
  try {
    const int flags = FindReplaceOptions.FindTextFlags;
    // Headers are included from the start only when replacing throughout the document. Other
    // actions reach them through the later search.
    const bool everywhere = action == faReplaceAll && !scope_;
    TSearch search(*doc, Criteria[fsFind], flags, TSearch::InSteps,
                   everywhere ? TSearch::WithHeaders : TSearch::TextAndNotes);
    if (!Finish(search)) return;
    if (replacing) TakeClipboard(search);
    // Must precede any use of a count or an index, as these refer to the hits that are left.
    if (scope_) scope_->Narrow(search);
    if (following && search.Count() > 0) {
      KeepFollowing(*doc, search);
      if (search.Count() == 0) return Tell("Le texte recherché n'est plus présent après le curseur.", true);
    }
    const int selected = search.IndexOfSelection();
    if (replacesMany && search.Count() > 0) {
      const int replaced = search.ReplaceAll(Criteria[fsReplace]);
      if (scope_) scope_->Select();
      // The count of hits is read after replacing and compared with the number done; the
      // difference is what had to stay.
      Tell(TellReplacements(replaced, search.Count()), true);
    } else if (action == faReplaceNext && selected >= 0) {
      const bool replaced = search.Replace(selected, Criteria[fsReplace]) > 0;
      // Replacing has changed the text, so the old positions no longer hold and the hits are
      // collected again. This search isn't made in steps and needs no Finish().
      TSearch rest(*doc, Criteria[fsFind], flags);
      if (scope_) scope_->Narrow(rest);
      if (rest.Count() > 0)
        GoToNext(*doc, rest, true);
      else
        Tell("La dernière occurrence a été remplacée.", false);
      // Told last, so that it takes the place of what GoToNext() wrote in the status line.
      if (!replaced) Tell(TellReplacements(0, 1), true);
    } else if (const bool forward = action != faFindPrevious; scope_ || HasMore(*doc, search, forward)) {
      // Also reached by a replacement when no hit is selected: the first press finds, the next one
      // replaces. With a scope the search ends here even without a hit, and doesn't go on outside
      // it.
      GoToNext(*doc, search, forward);
    } else if (TSearch all(*doc, Criteria[fsFind], flags, TSearch::InSteps, TSearch::Everywhere); Finish(all)) {
      // With no hit anywhere, GoToNext() reports that.
      GoToNext(*doc, all, forward);
    }
  } catch (const TPatternError& error) {
    ShowWarning(error.what());
  } catch (const EAbort&) {
    Tell("Le remplacement a été interrompu.", false);
  }
  // The selection has just been moved by the search itself. The scope is told, because
  // ChooseScope() will ask it at the next action whether it still holds.
  if (scope_) scope_->SearchMoved();
  Host().RequestUIUpdate();
}
