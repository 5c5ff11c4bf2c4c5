/*
 * Finds where words may be broken and leads the user line by line through a text to set optional
 * hyphens. THyphManager takes breaks from the user's exceptions first, then from the patterns of
 * the language. HyphenateManually applies the options and lets TManualPass format each line a
 * second time as a query, ask about the word found, and replace its optional hyphens by the chosen
 * one. Such a change shifts offsets and can rewrap the lines behind it, so the pass moves forward,
 * reads the layout anew for each line and carries the user's caret along.
 */
#include "proofing/Hyphenation.h"

#include <algorithm>

#include "document/layout/LineFormatter.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/undo/ValueStep.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/Settings.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/LanguageFiles.h"
#include "proofing/WordForms.h"

// --- Words

THyphenPatterns* THyphManager::PatternsOf(int32_t language) {
  // The entry is made even when no file is found, so a missing language is searched for once and
  // then stays null.
  const auto [entry, isNew] = patterns_.try_emplace(language);
  if (const std::u16string path = isNew ? FindLanguageFile(ldHyphenation, language) : u""; !path.empty()) {
    entry->second = THyphenPatterns::Open(path);
  }
  return entry->second.get();
}

std::vector<int> THyphManager::GetBreakPositions(int32_t language, std::u16string_view word) {
  std::u16string small;
  // Breaks are found by counting letters, but callers need offsets in the word as given. An e
  // followed by a combining accent is one letter and two units, so its end is 2.
  std::vector<int> ends;  // in the word, of each letter with its accents
  for (size_t at = 0; at < word.size(); ends.push_back(static_cast<int>(at))) {
    char16_t letter;
    std::tie(letter, at) = ReadLetter(word, at);
    small += letter;
  }
  small = WithApostrophe(LowerCaseW(small), u'\'');
  const auto& own = exceptions_[PRIMARYLANGID(static_cast<LCID>(language))];
  std::vector<int> breaks;
  // An exception replaces the patterns altogether: one without hyphens means that the word is not
  // broken.
  if (const auto exception = own.find(small); exception != own.end()) {
    int letters = 0;
    for (const char16_t c : exception->second) {
      if (c != u'-') letters++;
      // For "par-don" the hyphen comes after 3 letters, which gives the break 3. Hyphens before
      // the first letter or after the last are passed over.
      if (c == u'-' && letters > 0 && letters < std::ssize(small)) breaks.push_back(letters);
    }
  } else if (HasPatterns(language)) {
    breaks = PatternsOf(language)->FindBreaks(small);
  }
  // A break after letter n becomes the end of that letter, ends[n - 1]: the number of units that
  // stay on the first line.
  for (int& place : breaks) place = ends[static_cast<size_t>(place) - 1];
  return breaks;
}

std::vector<std::u16string> THyphManager::GetExceptions(int32_t language) {
  std::vector<std::u16string> words;
  for (const auto& [letters, word] : exceptions_[PRIMARYLANGID(static_cast<LCID>(language))]) words.push_back(word);
  return words;
}

void THyphManager::SetExceptions(int32_t language, const std::vector<std::u16string>& words) {
  auto& own = exceptions_[PRIMARYLANGID(static_cast<LCID>(language))];
  own.clear();
  // The key is what GetBreakPositions looks up, small and without hyphens; the value keeps the
  // hyphens that mark the breaks. Of two entries that differ only in hyphens the last one wins.
  for (const std::u16string& word : words)
    own[RemoveCharW(LowerCaseW(NormalizeWord(word)), u'-')] = NormalizeWord(word);
}

void THyphManager::LoadSettings(TSettingsStorage& storage) {
  if (!storage.SectionExists("Hyphenation")) return;
  storage.OpenSection("Hyphenation");
  for (int language = 1; language <= LastPrimaryLanguage; language++) {
    const std::string name = std::to_string(language);
    // A language without an entry in the storage keeps the exceptions it has.
    if (storage.Has(name)) SetExceptions(language, ListEntries(storage.ReadText(name)));
  }
}

void THyphManager::SaveSettings(TSettingsStorage& file) const {
  file.OpenSection("Hyphenation");
  for (const auto& [language, words] : exceptions_) {
    std::u16string text;
    for (const auto& [letters, word] : words) text += word + u"\r\n";
    // Merely asking for a language creates an empty list for it, and that writes no text.
    if (!text.empty()) file.WriteText(std::to_string(language), text);
    file.Share(std::to_string(language), shLines);
  }
}

// --- Documents

void SetHyphOptions(TDocEditing& doc, const THyphenation& options) {
  doc.Do.Run(daHyphenation, [&] {
    CommitValue(doc, doc.Hyphenation, options, [&doc] {
      // The options hold for the whole document, so every paragraph has to be wrapped again.
      doc.InvalidateFromPar(0);
      doc.RewrapAll();
    });
  });
}

namespace {

// Walks the lines of one paragraph after another. It keeps the question by reference, so that must
// outlive the pass.
class TManualPass {
 public:
  TManualPass(TDocEditing& doc, const THyphenQuestion& ask) : Caret(doc.Caret), doc_(doc), ask_(ask) {}

  TDocPos Caret;  // the user's; it stays with its text

  // False when the user has cancelled.
  bool HyphenateParagraph(int index, int32_t from, int32_t fromEnd) {
    // The first line can be looked up only after the paragraph has been located below; until then
    // -1 stands for it.
    for (int line = -1;; line++) {
      TDocPos end{index, doc_.GetParLength(index) - 1};
      doc_.LocatePos(end);
      TPar& par = *doc_.Pars[index];
      if (line < 0) line = par.LineAtOffset(from);
      // The last line has nothing behind it to draw a word from. The end is counted from the
      // paragraph's end because hyphens change its length: with 200 characters and fromEnd 50 the
      // limit is 150, and 151 after one insertion.
      if (line + 1 >= par.GetLineCount() || par.Lines[line]->FirstChar >= par.Length() - fromEnd) return true;
      const THyphenationQuery query = AskLineBreaker(*par.Lines[line]);
      if (query.Found && !HyphenateWord(query)) return false;
    }
  }

 private:
  // The line is made once more, beside the real one.
  THyphenationQuery AskLineBreaker(const TLine& real) {
    const TFlagScope asking(doc_, {sfHyphenationQuery});
    // The formatter leaves its answer in this member of the document. The return statement copies
    // it before the scope ends and puts the former value back.
    const TValueScope query(doc_.HyphenationQuery, {real.Par, real.Index});
    TLine line(real.Par);
    line.Index = real.Index;
    line.Row = real.Row;
    line.Width = real.Width;
    TLineFormatter formatter(*real.Par);
    formatter.StartAt(real);
    formatter.Format(line);
    return doc_.HyphenationQuery;
  }

  bool HyphenateWord(const THyphenationQuery& query) {
    const TFragment range = MakeFragmentFromSpan(query.Word);
    const int par = range.Start.Par;
    const std::u16string text(TWordBounds{range.Start.Offset, range.End.Offset}.In(doc_.Pars[par]->GetText()));
    const int32_t language = doc_.GetLanguageAt(par, range.Start.Offset + 1);
    // Breaks and the user's choice count in the word without its old optional hyphens.
    TWordToBreak word{RemoveCharW(text, scOptionalHyphen)};
    if (!doc_.Hyphenation.Capitals && IsInCapitals(word.Word)) return true;
    word.Breaks = GetHyphManager().GetBreakPositions(language, word.Word);
    // Old hyphens before the suggested break do not count: with one of them in the first 6
    // characters, 5 fit.
    word.Fitting = static_cast<int>(RemoveCharW(LeftStrW(text, query.SuggestedBreak), scOptionalHyphen).size());
    // At least one character must remain for the next line, so a word of 8 allows 7 at most.
    word.Fitting = std::min(word.Fitting, static_cast<int>(word.Word.size()) - 1);
    // Where the language is known, a word that has no break on this line is not worth a question.
    if (GetHyphManager().HasPatterns(language) && (word.Breaks.empty() || word.Breaks[0] > word.Fitting)) return true;

    // The word is selected and scrolled to the middle so that the user sees it while being asked.
    doc_.SetCaretAt(par, range.Start.Offset, INT32_MAX, cfClearSelection);
    doc_.Select(range);
    doc_.ScrollCaretIntoView(spMiddle);
    const std::optional<int> chosen = ask_(word);
    // Cancelling leaves this word as it was; hyphens set in earlier words remain.
    if (!chosen) return false;
    const TFlagScope keep(doc_, {sfKeepLanguage});
    doc_.Do.Run(daHyphenation, [&] {
      doc_.Selection.Reset();
      // Going backwards keeps the offsets of the hyphens still to be deleted valid, as each
      // deletion moves only what follows it.
      for (auto i = static_cast<int32_t>(text.size()); i-- > 0;) {
        if (text[static_cast<size_t>(i)] != scOptionalHyphen) continue;
        doc_.DeleteText(MakeCharFragment(par, range.Start.Offset + i));
        // A caret at 20 moves to 19 when the character at 12 goes; one at or before that character
        // stays.
        Caret.Offset -= Caret.Par == par && Caret.Offset > range.Start.Offset + i;
      }
      // A choice at or outside the ends of the word means no hyphen, but the old ones are already
      // gone.
      if (*chosen <= 0 || *chosen >= std::ssize(word.Word)) return;
      // This holds because the old hyphens have been deleted: a word at 10 with the choice 3 gets
      // its hyphen at 13.
      const TDocPos place{par, range.Start.Offset + *chosen};
      doc_.InsertText(u"\u00AD", place);
      Caret.Offset += Caret.Par == par && Caret.Offset > place.Offset;
    });
    return true;
  }

  TDocEditing& doc_;
  const THyphenQuestion& ask_;
};

// Nothing skipped gives the first sentence alone; otherwise the rest is put in the singular for
// one paragraph and in the plural for more.
std::string DescribeEnd(int skipped) {
  const std::string text = "La coupe de mots est terminée.";
  if (skipped == 0) return text;
  const bool one = skipped == 1;
  return text + "\r\rVeltrano a sauté " +
         (one ? "le paragraphe qui avait" : "les " + std::to_string(skipped) + " paragraphes qui avaient") +
         " l'attribut \"Ne pas couper les mots\". Si vous voulez maintenant y opérer une coupe de mots automatique ou "
         "manuelle, vous devez tout d'abord désactiver cet attribut pour " +
         (one ? "ce paragraphe" : "ces paragraphes") + " (commande \"Format | Paragraphe...\", \"Enchaînements\").";
}

}  // namespace

void HyphenateManually(TDocEditing& doc, const THyphenation& options, const THyphenQuestion& ask) {
  // A copy, because the pass selects each word it asks about and so changes the document's
  // selection.
  const TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TCompoundFragment(GetCaretStoryRange(doc));
  const auto firstStep = static_cast<size_t>(doc.UndoIndex + 1);
  TManualPass pass(doc, ask);
  int skipped = 0;
  bool cancelled = false;
  {
    // Checking while typing is off, for the questions too, until this block ends.
    const TValueScope unmarked(GeneralOptions.SCFlags,
                               static_cast<uint16_t>(GeneralOptions.SCFlags & ~scCheckWhileTyping));
    // The options come first: the lines must be broken by them before words are sought, and
    // HyphenateWord reads them from the document.
    SetHyphOptions(doc, options);
    for (const TFragment& range : ranges) {
      for (int par = range.Start.Par; par <= range.End.Par && !cancelled; par++) {
        // A selection that ends at the very start of a paragraph does not include it: from
        // paragraph 2 to the start of 5, the paragraphs 2 to 4 are treated.
        if (doc.IsParHidden(par) || TDocPos{par, 0} >= range.End) continue;
        const int32_t fromEnd = par == range.End.Par ? doc.GetParLength(par) - range.End.Offset : 0;
        if (doc.Pars[par]->Format[ppNoHyphenation] == 1)
          skipped++;
        else
          cancelled = !pass.HyphenateParagraph(par, par == range.Start.Par ? range.Start.Offset : 0, fromEnd);
      }
    }
  }
  // With UndoIndex 4 at the start, the first step is 5 and the marking begins at 6: the first step
  // heads the chain. This is done after cancelling too, since hyphens may already be set.
  for (size_t i = firstStep + 1; i < static_cast<size_t>(doc.UndoIndex + 1); i++) doc.UndoSteps[i]->Flags |= ofChained;
  // The document's caret was moved to each word asked about; the pass has kept the user's own,
  // shifted with its text.
  doc.SetCaretAt(pass.Caret.Par, pass.Caret.Offset, INT32_MAX, cfClearSelection);
  doc.Repaint();
  if (!cancelled) Host().ShowMessageBox(DescribeEnd(skipped), bkInformation, bbOk);
}
