// The menu for a misspelled word, and the commands in it. None of them remembers the word: each finds it at the caret.
#include "commands/CommandTable.h"
#include "commands/keys/HotKeys.h"
#include "commands/menus/CommandMenus.h"
#include "commands/toolbars/ToolbarMenus.h"
#include "editing/Actions.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/MenuKeys.h"
#include "proofing/Completion.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/BackgroundSpelling.h"
#include "proofing/spelling/SpellWalk.h"
#include "proofing/spelling/Spellchecker.h"
#include "ui/FileCommandIds.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"
#include "ui/dialogs/proofing/ProofingHost.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// The checker is used without a test, so this is only for mistakes in a language that has one.
// Mistakes of the kind NoChecker must be kept away from it.
TUserWords& UserWordsOf(const TMisspelling& mistake) {
  return GetSpellcheckManager().GetChecker(mistake.Language)->User;
}

// --- The menu

class TSpellingMenu {
 public:
  // The suggestions are computed from mistake_ and not from the parameter, which has been moved
  // from by then. This depends on mistake_ being declared before suggestions_.
  explicit TSpellingMenu(TMisspelling mistake) : mistake_(std::move(mistake)), suggestions_(GetSuggestions(mistake_)) {
    LoadMenuResource(Menu, mistake_.Kind == TMisspelling::Doubled     ? "DBLDWRD"
                           : mistake_.Kind == TMisspelling::NoChecker ? "NOSPELLCHECKER"
                           : suggestions_.empty()                     ? "MSPLTWRD_NOSUGG"
                                                                      : "MSPLTWRD");
    // The presence of this entry shows that the language has no checker. Its caption then gets the
    // language's name, and AddDictionaries, which needs a checker, is not called.
    if (TMenuItem* label = Find(cmNoSpellchecker)) {
      label->SetCaption(ReplaceTextA(label->GetCaption(), "%s", EscapeCaption(GetLanguageName(mistake_.Language))));
    } else {
      AddDictionaries();
    }
    AddSuggestions();
    AddLanguageItems();
    PrepareMenu(Menu);
  }

  TPopupMenu Menu;
  bool HasSuggestions() const { return !suggestions_.empty(); }

 private:
  TMenuItem* Find(int command) { return FindMenuItemByCommand(Menu, command); }

  // Adds an entry in front of the line that marks the place.
  static TMenuItem& AddAt(TMenuItem& mark, std::string_view caption, std::function<void()> click) {
    TMenuItem& holder = *mark.GetParent();
    TMenuItem& item = AddMenuEntry(holder, EscapeCaption(caption), std::move(click));
    holder.Remove(&item);
    holder.Insert(holder.IndexOf(&mark), &item);
    return item;
  }

  void AddSuggestions() {
    for (const std::u16string& text : suggestions_) {
      // Holds copies of the mistake and the text, and asks for the document only when it is
      // clicked. Its result tells whether the word was replaced.
      const auto replace = [mistake = mistake_, text] {
        TDoc* doc = GetCommandTargetDoc();
        return doc && ReplaceMisspelling(*doc, mistake, text);
      };
      // Compares addresses, so exactly the first suggestion becomes the default entry.
      AddAt(*Find(cmSuggestionsMark), WideToUtf8(text), replace).SetDefault(&text == &suggestions_[0]);
      AddAt(*Find(cmAutocorrectSuggestionsMark), WideToUtf8(text), [replace, mistake = mistake_, text] {
        // The correction is learned only if the replacement was carried out.
        if (replace()) GetAutocorrectManager().GetLangOptions(mistake.Language).LearnReplacement(mistake.Entry(), text);
      });
    }
  }

  void AddDictionaries() {
    const TUserWords& user = UserWordsOf(mistake_);
    if (!user.HasIgnoredWords()) delete Find(cmClearIgnoredWords);
    TMenuItem &add = *Find(cmAddToDictionary), &edit = *Find(cmEditDictionary);
    // With one dictionary or none the two entries stay plain commands, which MendMisspelling
    // carries out with index 0. With several, each gets a submenu whose entries carry the
    // dictionary's index.
    if (user.Dictionaries().size() <= 1) return edit.SetCaption(edit.GetCaption() + "...");
    for (size_t i = 0; i < user.Dictionaries().size(); i++) {
      const std::string name =
          EscapeCaption(WideToUtf8(ChangeFileExt(ExtractFileName(user.Dictionaries()[i].Path), {})));
      AddMenuEntry(add, name, [i, word = mistake_] {
        if (TDoc* doc = GetCommandTargetDoc()) AddToUserDictionary(word.Language, i, GetEntryToAdd(*doc, word));
      });
      AddMenuEntry(edit, name, [i, word = mistake_] { EditUserDictionary(word.Language, i, word.Entry()); });
    }
  }

  void AddLanguageItems() {
    constexpr size_t MostLanguages = 6;
    TMenuItem* mark = Find(cmLanguagesMark);
    if (!mark) return;
    std::vector<int32_t> languages = GetLangManager().History;
    // Shortens the copy of the history to six at most; the min keeps resize from filling up a
    // shorter one with zeros.
    languages.resize(std::min(languages.size(), MostLanguages));
    // The word's own language is added if it isn't among these, so there can be seven entries and
    // one of them always has the check mark.
    if (!std::ranges::count(languages, mistake_.Language)) languages.push_back(mistake_.Language);
    for (const int32_t language : languages) {
      TMenuItem& item = AddAt(*mark, GetLanguageName(language), [language, mistake = mistake_] {
        TDoc* doc = GetCommandTargetDoc();
        // The language is applied to a stored span, so it must first be certain that the word is
        // still there.
        if (!doc || !mistake.StillStandsIn(*doc)) return;
        GetLangManager().AddToHistory(language);
        const TUndoNameScope name(*doc, ukLanguage);
        doc->Do.FormatFont(MakeFragmentFromSpan(mistake.Span), {{cpLanguage, language}});
      });
      item.SetChecked(language == mistake_.Language);
      if (GetSpellcheckManager().HasChecker(language)) item.GlyphIndex = glSpelling;
    }
  }

  const TMisspelling mistake_;
  const std::vector<std::u16string> suggestions_;
};

// The screen's lines that hold the word; left is its end.
RECT GetWordBand(TDoc& doc, const TFragment& word) {
  const TDocPos caret = doc.Caret;
  const auto bandAt = [&](TDocPos pos) {
    doc.LocatePos(pos);
    doc.Caret = pos;
    doc.UpdateCaretPixelPos();
    return GetCaretBand(doc);
  };
  const RECT first = bandAt({word.Start.Par, word.Start.Offset, caret.Page, INT32_MAX}), last = bandAt(word.End);
  bandAt(caret);
  return {last.left, std::min(first.top, last.top), last.right, last.bottom};
}

// --- The commands

TDisabledReason HasMisspelling(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsText(call); reason != Enabled) return reason;
  const std::optional<TMisspelling> mistake = CheckCaretWord(call.Doc());
  if (!mistake || mistake->Kind == TMisspelling::NoChecker) return drNoMisspelledWord;
  return call.Id != cmDeleteDoubledWord || mistake->Kind == TMisspelling::Doubled ? Enabled : drNoMisspelledWord;
}

// Reads the optional without a test, as HasMisspelling has found a mistake at the caret before the
// command may run.
void MendMisspelling(const TCommandCall& call) {
  const TMisspelling mistake = *CheckCaretWord(call.Doc());
  switch (call.Id) {
    case cmIgnoreWord:
      return UserWordsOf(mistake).IgnoreWord(mistake.Entry());
    case cmClearIgnoredWords:
      return UserWordsOf(mistake).ClearIgnoredWords();
    case cmAddToDictionary:
      return AddToUserDictionary(mistake.Language, 0, GetEntryToAdd(call.Doc(), mistake));
    case cmEditDictionary:
      return EditUserDictionary(mistake.Language, 0, mistake.Entry());
    case cmAutocorrectWord:
      return ExecuteAutocorrectOptionsDialog(mistake.Language, mistake.Entry());
    case cmSpellWord:
      return CheckSpellingOf(call.Doc(), mistake.Span);
    // Left for cmDeleteDoubledWord: replacing with an empty text removes the repeated word.
    default:
      ReplaceMisspelling(call.Doc(), mistake, {});
  }
}

bool Agrees(TOptionalMessage message, const char* question) {
  return Host().ShowOptionalMessageBox(message, question, bkConfirmation, bbYes | bbNo) == mrYes;
}

// The completion of words goes off with it, and may come back with it.
void ToggleSpellAsYouType(const TCommandCall&) {
  uint32_t& flags = EditOptions.Flags;
  // The state that the option is about to get, not the one it has.
  const bool on = !(GeneralOptions.SCFlags & scCheckWhileTyping);
  if (!on && flags & eoWordCompletion) {
    if (!Agrees(omCompletionGoesOff,
                "L'option \"Vérifier l'orthographe pendant la frappe\" est nécessaire à la fonction d'assistance "
                "dactylographique (Outils | Assistance dactylographique). Si vous désactivez l'option \"Vérifier "
                "l'orthographe pendant la frappe\", vous désactiverez également la fonction d'assistance "
                "dactylographique.\r\rVoulez-vous toujours désactiver l'option \"Vérifier l'orthographe pendant la "
                "frappe\" ?")) {
      return;
    }
    // The second flag remembers that completion was on, so that it can be offered again later.
    // Refusing the question above has changed neither option.
    flags = (flags & ~eoWordCompletion) | eoCompletionSuspended;
  }
  // Switched before the results are invalidated, so that whatever is checked again follows the new
  // setting.
  GeneralOptions.SCFlags ^= scCheckWhileTyping;
  GetSpellcheckManager().InvalidateResults();
  // Asks only if completion went off together with the checking and hasn't been switched on since.
  // After a No the suspended flag stays, so the offer can come again the next time.
  if (on && flags & eoCompletionSuspended && !(flags & eoWordCompletion) &&
      Agrees(omCompletionComesBack,
             "L'option \"Vérifier l'orthographe pendant la frappe\" a été activée. Voulez-vous également activer "
             "l'assistance dactylographique (Outils | Assistance dactylographique) ?")) {
    flags = (flags & ~eoCompletionSuspended) | eoWordCompletion;
  }
}

TDisabledReason CanUnderline(const TCommandCall&) {
  return GeneralOptions.SCFlags & scCheckWhileTyping ? Enabled : "l'orthographe n'est pas vérifiée pendant la frappe";
}

void ToggleUnderlining(const TCommandCall&) {
  GeneralOptions.SCFlags ^= scUnderlineErrors;
  RepaintAllDocuments();
}

// One function per flag, so that each can stand in the command table as the state of its command.
template <TSpellFlag Flag>
TCheckState StateOf(const TCommandCall&) {
  return GeneralOptions.SCFlags & Flag ? csOn : csOff;
}

TDisabledReason CanGoToMisspelling(const TCommandCall& call) {
  // The preview is tested first, so its own reason is given; without a target the question goes on
  // to NeedsText.
  return call.Target && call.Doc().PrintPreview ? drPrintPreview : NeedsText(call);
}

// The caret is left behind the word, from where the next search goes on.
void PopupNextMisspelling(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  TDocPos from = doc.GetSelStartPos();
  const std::optional<TMisspelling> here = CheckCaretWord(doc);
  // Kept between calls: the document and the position where the last mistake was shown.
  static std::pair<int32_t, TDocPos> lastShown;
  // If the caret is still where the last call left it, the search would find the same word again.
  // So it starts one character further on, but not beyond the paragraph's end. After any other
  // movement the word at the caret may be shown.
  if (here && lastShown == std::pair(doc.Serial, from))
    from.Offset = std::min(from.Offset + 1, doc.GetParLength(from.Par));
  const std::optional<TMisspelling> next = TSpellWalk(doc, from).Next();
  if (!next) {
    Host().ShowMessageBox("Aucune faute d'orthographe n'a été trouvée.", bkInformation, bbOk);
    return;
  }
  const TDocPos end = MakeFragmentFromSpan(next->Span).End;
  lastShown = {doc.Serial, end};
  doc.SetCaretAt(end.Par, end.Offset, 0, cfClearSelection);
  doc.ScrollCaretIntoView(spWithContext);
  BackgroundSpelling().CheckPendingWord(doc);
  if (auto* form = dynamic_cast<TDocForm*>(doc.Window)) DocFormHost().ShowSpellingMenu(*form, {});
}

}  // namespace

// Returns false when there is no mistake at the caret, and then shows nothing. Otherwise it
// returns only after the menu has closed.
bool TProofingDocFormHost::ShowSpellingMenu(TDocForm& form, const std::vector<std::string_view>& names) {
  TDoc& doc = form.Doc;
  BackgroundSpelling().CheckPendingWord(doc);
  const std::optional<TMisspelling> mistake = CheckCaretWord(doc);
  if (!mistake) return false;
  // Stands for as long as the menu is open, because the entries ask for the target document when
  // they are clicked.
  const TCommandTarget target(&doc);
  TSpellingMenu spelling(*mistake);
  std::vector<TPopupMenu*> menus{&spelling.Menu, nullptr};
  for (TPopupMenu* menu : LoadContextMenus(names)) menus.push_back(menu);
  RECT band = GetWordBand(doc, MakeFragmentFromSpan(mistake->Span));
  const POINT place{band.left + 1, band.bottom + 1};
  // Widened to the window's left edge only after the menu's place has been taken from it, since
  // until here left is the end of the word.
  band.left = form.ClientToScreen({0, 0}).x;
  // The key is put into the input queue before the menu opens, and the menu's own message loop
  // then takes it as a step to its first entry.
  if (spelling.HasSuggestions()) {  // Enter takes the first
    keybd_event(VK_DOWN, 0);
    keybd_event(VK_DOWN, KEYEVENTF_KEYUP);
  }
  bool goOn = false;  // the key for the next mistake works in this menu too
  // The filter refers to a local variable, so it must be cleared as soon as the menu has closed.
  MenuKeyFilter = [&goOn](const MSG& message) {
    const unsigned shift = ShiftStateFromKeyData(message.lParam) & (ssShift | ssAlt | ssCtrl);
    const TKeyWord key = MakeKeyWord(shift, static_cast<unsigned>(message.wParam));
    return goOn = GetHotKeyManager().FindCommand(key) == cmNextMisspelling;
  };
  ShowCommandPopup(place.x, place.y, menus, &band);
  MenuKeyFilter = nullptr;
  // Run only after the menu has closed, because the command opens this menu again at the next
  // mistake.
  if (goOn) ExecuteCommand(cmNextMisspelling);
  return true;
}

// The first row is for entries that only inform: their condition always gives a reason, so they
// stay disabled and their action is empty.
void AddSpellingMenuCommands() {
  static const TCommand commands[] = {
      {{cmNoSuggestion, cmNoSpellchecker},
       [](const TCommandCall&) { return drNoMisspelledWord; },
       [](const TCommandCall&) {}},
      {{cmIgnoreWord, cmClearIgnoredWords, cmAddToDictionary, cmEditDictionary, cmAutocorrectWord, cmSpellWord,
        cmDeleteDoubledWord},
       HasMisspelling,
       MendMisspelling},
      {{cmSpellAsYouType}, NeedsDocument, ToggleSpellAsYouType, StateOf<scCheckWhileTyping>},
      {{cmUnderlineErrors}, CanUnderline, ToggleUnderlining, StateOf<scUnderlineErrors>},
      {{cmNextMisspelling}, CanGoToMisspelling, PopupNextMisspelling},
  };
  AddCommands(commands);
}
