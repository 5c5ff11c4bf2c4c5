// The commands of finding and replacing: all of them work through the dialog, shown or not.
#include "commands/CommandTable.h"
#include "commands/navigation/Browsing.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "ui/EditCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/finding/FindForm.h"

// May be empty. It returns false when it could not show the page, and ShowSearch() then opens the
// dialog.
std::function<bool(TFindSide side)> ShowFindPage;
std::function<std::vector<TDoc*>()> GetSearchedDocuments = [] { return std::vector{GetCommandTargetDoc()}; };

namespace {

// The command's distance from cmFirstFindOption is the number of the bit: distance 0 gives flag 1,
// distance 2 gives 4. The commands must therefore be numbered in the order of the flags.
TFindFlag OptionOf(const TCommandCall& call) { return TFindFlag(1 << (call.Id - cmFirstFindOption)); }

TDisabledReason CanToggleOption(const TCommandCall& call) {
  const bool meaningless = OptionOf(call) == ffWholeWord && FindReplaceOptions.FindTextFlags & ffWildcards;
  // Without a target the reason of NeedsText() is given, as it matters more than the wildcards.
  return call.Target && meaningless ? "la recherche utilise des caractères génériques" : NeedsText(call);
}

void ShowSearch(const TCommandCall& call) {
  const TFindSide side = call.Id == cmFind ? fsFind : fsReplace;
  const TFindReplaceForm* form = TFindReplaceForm::Find();
  // A dialog that is already visible is used even if the panel is preferred.
  const bool onBoard = EditOptions.Flags & eoFindPanelFirst && !(form && form->GetVisible());
  if (!onBoard || !ShowFindPage || !ShowFindPage(side)) TFindReplaceForm::Get().ShowSide(side);
}

void ShowOptions() {
  // Without a dialog there is nothing to refresh; its constructor calls ShowOptions() itself.
  if (TFindReplaceForm* form = TFindReplaceForm::Find()) form->ShowOptions();
}

void ToggleOption(const TCommandCall& call) {
  FindReplaceOptions.FindTextFlags ^= OptionOf(call);
  ShowOptions();
}

TCheckState OptionState(const TCommandCall& call) {
  const uint8_t flags = FindReplaceOptions.FindTextFlags;
  // Whole words show as off while wildcards are on, though their bit stays set. With both bits
  // set, switching the wildcards off brings the mark back.
  return flags & OptionOf(call) && !(OptionOf(call) == ffWholeWord && flags & ffWildcards) ? csOn : csOff;
}

TDisabledReason HasHistory(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  // One filled list is enough, since ClearHistory() empties both.
  return FindReplaceOptions.Find.empty() && FindReplaceOptions.Replace.empty() ? "l'historique des recherches est vide"
                                                                               : Enabled;
}

void ClearHistory(const TCommandCall&) {
  FindReplaceOptions.Find.clear();
  FindReplaceOptions.Replace.clear();
  ShowOptions();
}

class TStyleNameForm : public TStdDlgForm {
 public:
  explicit TStyleNameForm(const TStyleList& styles) {
    HelpContext = htFindReplace;
    SetCaption("Style");
    Names->SetSize(ScaleDialogUnit(240), ScaleDialogUnit(220));
    // This row comes first, so the style with index i is in row i + 1.
    Names->Items.Add("(n'importe quel style)");
    for (int i = 0; i < styles.Count(); i++) Names->Items.AddW(styles[i]->DisplayName);
    Names->OnDblClick = [this](TComponent* sender) { DlgButtonClick(sender, dbOk); };
    Arrange(InColumn({Label("&Style :"), Names}));
  }
  TListBox* const Names = new TListBox(this);
};

// An empty name stands for any style. It is what row 0 gives back, and a name is changed only on
// confirmation.
void ExecuteStyleNameDialog(const TStyleList& styles, std::u16string& name) {
  TStyleNameForm form(styles);
  // Index 2 selects row 3. An unknown name has to come back as -1 to select row 0.
  form.Names->SetItemIndex(styles.IndexOfDisplayName(name) + 1);
  if (form.ShowModal() == mrOk) name = form.Names->GetItemIndex() > 0 ? form.Names->GetSelectedTextW() : u"";
}

// Odd numbers are about what is looked for, even ones about its replacement.
void EditCriteria(const TCommandCall& call) {
  // The criteria live in the dialog, so Get() is used here and not Find(), which may give null.
  TSearchCriteria& criteria = TFindReplaceForm::Get().Criteria[call.Id % 2 ? fsFind : fsReplace];
  // Taken before the dialogs and written back after them. Whatever the font dialog does to the
  // language is thus undone, and the language dialog changes just this variable.
  int32_t language = criteria.CharFormat[cpLanguage];
  // Brings both commands of a pair to the odd one: 41 gives 40 | 1 = 41, and 42 gives 41 | 1 = 41.
  // Each case thus serves the text looked for and its replacement.
  switch ((call.Id - 1) | 1) {
    case cmFindFont:
      EditCharFormat(call.Doc(), criteria.CharFormat, PartialFormat);
      break;
    case cmFindParagraph:
      EditParFormat(call.Doc(), criteria.ParFormat, PartialFormat);
      break;
    case cmFindLanguage:
      ExecuteChooseLangDialog(language, "Langue du texte", "(n'importe quelle langue)");
      break;
    default:
      ExecuteStyleNameDialog(call.Doc().Styles, criteria.Style);
  }
  criteria.CharFormat[cpLanguage] = language;
  ShowOptions();
}

}  // namespace

void AddFindCommands() {
  // The search actions are passed on as the distance from cmFindNext, so these command numbers
  // must follow the order of TFindAction. The pairs for the formats must start with an odd number
  // for EditCriteria().
  static const TCommand commands[] = {
      {{cmFind, cmReplace}, NeedsDocument, ShowSearch},
      {{cmStandardSearch}, NeedsText, [](const TCommandCall&) { TFindReplaceForm::Get().ShowSide(fsFind); }},
      {{cmFindPanelFirst},
       NeedsText,
       [](const TCommandCall&) { EditOptions.Flags ^= eoFindPanelFirst; },
       [](const TCommandCall&) { return EditOptions.Flags & eoFindPanelFirst ? csOn : csOff; }},
      {{cmRefreshSearch}, NeedsText, [](const TCommandCall&) { CommandHost.UpdateUINow(); }},
      {{cmFindNext, cmReplaceNext, cmRepeatSearch, cmReplaceAll},
       NeedsText,
       [](const TCommandCall& call) { TFindReplaceForm::Get().RunAction(TFindAction(call.Id - cmFindNext)); }},
      {{cmClearSearches}, HasHistory, ClearHistory},
      {{cmFindWholeWord, cmFindExactMatch, cmFindWildcards}, CanToggleOption, ToggleOption, OptionState},
      {{cmFindParagraph, cmReplaceParagraph, cmFindStyle, cmReplaceStyle, cmFindFont, cmReplaceFont, cmFindLanguage,
        cmReplaceLanguage},
       NeedsText,
       EditCriteria},
  };
  AddCommands(commands);
  // Browsing from hit to hit takes the same way as the dialog's buttons. GoToNext() sets a find
  // start in the document, by which it recognises a full round; here it is reset after each step.
  BrowseSearch = [](bool forward) {
    TFindReplaceForm::Get().RunAction(forward ? faFindNext : faFindPrevious);
    GetCommandTargetDoc()->ResetFindStart();
  };
}
