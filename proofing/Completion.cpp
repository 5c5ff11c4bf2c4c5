/*
 * Learns long words from the user's typing and offers them again when one is begun.
 * CollectTypedWord checks a finished word and counts it under the document's serial number;
 * GetCompletions looks up what stands before the caret, and AcceptCompletion writes the chosen
 * text and counts it once more. Uses stay with their document until DocumentClosed moves them to
 * key 0 or drops them. Save writes the counts of key 0 alone, so a document must be closed before
 * saving if its words are to reach the file. An offer is a snapshot, compared with the text before
 * anything is changed.
 */
#include "proofing/Completion.h"
#include "editing/EditingTime.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/Settings.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/LanguageFiles.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

// All counted in UTF-16 units except the last, which limits how many candidates one lookup
// returns.
constexpr size_t ShortestPrefix = 3, ShortestCollected = 7, MostCandidates = 40;

bool IsOn() { return EditOptions.Flags & eoWordCompletion && GeneralOptions.SCFlags & scCheckWhileTyping; }

// The first key that is typed sends for the dictionary.
TSpellchecker* ReadyChecker(int32_t language) {
  // Until the dictionary is ready the result is null and nothing is offered; a later key asks
  // again.
  TSpellchecker* checker = GetSpellcheckManager().FindChecker(language);
  if (checker) checker->StartLoading();
  return checker && checker->IsReady() ? checker : nullptr;
}

bool IsPhrase(std::u16string_view text) { return text.find(u' ') != text.npos; }

}  // namespace

// --- The words of a language

std::u16string TTypedWords::Path() const {
  return GetAppFolder(SpellingFolder) + u"Mots dactylographiés" + GetWordListSuffix(language_) + u".txt";
}

// A line of the file is a text, a tab and a count.
std::map<std::u16string, TTypedWords::TEntry>& TTypedWords::Entries() {
  // The flag is set before the file is read because Add calls Entries itself: the nested call then
  // returns at once instead of loading again.
  if (std::exchange(loaded_, true)) return entries_;
  for (const std::u16string& line : LoadWordList(Path())) {
    // A line without a tab is all text, and its count falls back to 1. In "maison\t5" the tab is
    // at 6 and the count is copied from character 8, counted from 1. Counts below 1 are raised to
    // 1.
    const size_t tab = std::min(line.find(u'\t'), line.size());
    Add(line.substr(0, tab), std::max(1, StrToIntDefW(CopyFromW(line, static_cast<int>(tab) + 2), 1)));
  }
  // Add has set the flag for each line, since it ran with document 0. What was just read needs no
  // saving.
  changed_ = false;
  return entries_;
}

void TTypedWords::Add(std::u16string_view text, int uses, int32_t doc) {
  const std::u16string normal = NormalizeWord(text);
  if (normal.empty() || normal.size() > LongestCompletion) return;
  // The first spelling stored under a key stays; adding another case of the same letters only
  // raises its count.
  Entries().try_emplace(LowerCaseW(normal), TEntry{normal}).first->second.Uses[doc] += uses;
  // Uses in an open document are not written to the file, so they do not call for a save.
  changed_ |= doc == 0;
}

std::vector<std::u16string> TTypedWords::List() {
  std::vector<std::u16string> texts;
  for (const auto& [key, entry] : Entries()) texts.push_back(entry.Text);
  return texts;
}

void TTypedWords::Assign(const std::vector<std::u16string>& texts) {
  // Taking the old entries out leaves an empty map to fill, and whatever is not moved back is
  // forgotten.
  auto old = std::exchange(Entries(), {});
  for (const std::u16string& text : texts) {
    const auto known = old.find(LowerCaseW(text));
    // Moving the whole node keeps the counts of each document too. A text whose capitals were
    // changed counts as new and starts with one use.
    if (known != old.end() && known->second.Text == text)
      entries_.insert(old.extract(known));
    else
      Add(text, 1);
  }
  changed_ = true;
}

std::vector<std::u16string> TTypedWords::Complete(std::u16string_view prefix, size_t shortest) {
  const std::u16string key = LowerCaseW(NormalizeWord(prefix));
  std::multimap<int64_t, const std::u16string*, std::greater<>> byUses;
  // The keys are sorted, so those with this prefix stand together from lower_bound on, and the
  // first that differs ends the search.
  for (auto entry = Entries().lower_bound(key); entry != entries_.end() && entry->first.starts_with(key); ++entry) {
    int64_t uses = 0;
    for (const auto& [doc, count] : entry->second.Uses) uses += count;
    // Uses from documents still open count as well, so a word is offered before its document is
    // closed. Entries with equal counts stay in alphabetical order of their keys.
    if (entry->first.size() >= shortest) byUses.emplace(uses, &entry->second.Text);
  }
  std::vector<std::u16string> texts;
  for (const auto& [uses, text] : byUses) {
    if (texts.size() < MostCandidates) texts.push_back(*text);
  }
  return texts;
}

void TTypedWords::DocumentClosed(int32_t doc, bool keep) {
  // The map is taken directly, without loading: Add loads before it stores, so a list not yet read
  // has no uses of this document.
  for (auto& [key, entry] : entries_) {
    const auto uses = entry.Uses.extract(doc);
    if (uses.empty() || !keep) continue;
    entry.Uses[0] += uses.mapped();
    changed_ = true;
  }
  // An entry known only from a document that is not kept has no uses left and goes; one that also
  // has uses elsewhere stays.
  std::erase_if(entries_, [](const auto& entry) { return entry.second.Uses.empty(); });
}

void TTypedWords::Save() {
  if (!std::exchange(changed_, false)) return;
  std::vector<std::u16string> lines;
  for (const auto& [key, entry] : entries_) {
    // A word used so far only in open documents has no key 0 and is left out; with both kinds,
    // only the count under key 0 is written.
    if (entry.Uses.contains(0)) lines.push_back(entry.Text + u"\t" + Utf8ToWide(std::to_string(entry.Uses.at(0))));
  }
  SaveWordList(Path(), lines);
}

// --- All languages

TTypedWords& TCompletionManager::GetWords(int32_t language) {
  // Variants of a language share one list: 0x040C and 0x0C0C both have the primary language 0x0C.
  // References stay valid, as a map does not move its elements.
  return languages_.try_emplace(PRIMARYLANGID(static_cast<LCID>(language)), language).first->second;
}

void TCompletionManager::DocumentClosed(const TDocModel& doc) {
  // With the format dfCOD the words of the document are dropped instead of joining the saved
  // counts.
  for (auto& [language, words] : languages_) words.DocumentClosed(doc.Serial, doc.Format != dfCOD);
}

void TCompletionManager::SaveWords() {
  for (auto& [language, words] : languages_) words.Save();
}

void TCompletionManager::LoadSettings(TSettingsStorage& storage) {
  storage.OpenSection("Spelling");
  for (const std::u16string& language : ListEntries(storage.ReadText("NotCollected"))) {
    GetWords(StrToIntDefW(language, 0)).Collects = false;
  }
}

void TCompletionManager::SaveSettings(TSettingsStorage& file) const {
  std::string list;
  for (const auto& [language, words] : languages_) {
    // The keys are primary language numbers, which GetWords maps to themselves when LoadSettings
    // reads them back.
    if (!words.Collects) list += std::to_string(language) + "\r\n";
  }
  file.OpenSection("Spelling");
  if (!list.empty()) file.WriteString("NotCollected", list);
  file.Share("NotCollected", shLines);
}

// --- In a document

void CollectTypedWord(TDocModel& doc, TDocPos end) {
  if (!IsOn() || (doc.Format == dfCOD && EditOptions.Flags & eoSkipEncryptedDocs) || end.Offset <= 0) return;
  TPar& par = *doc.Pars[end.Par];
  const std::u16string text = par.GetText();
  const int32_t language = par.GetPlainFormat(end.Offset)[cpLanguage];
  const TWordBounds bounds = FindWordAround(text, end.Offset, true);
  std::u16string word = NormalizeWord(bounds.In(text));
  // The length is tested after this cut, so the seven characters must remain in the word itself.
  word.erase(0, ElisionLength(word, language));
  TTypedWords& words = GetCompletionManager().GetWords(language);
  // The word must end exactly at the given place. The length test also makes sure that word[0]
  // exists below.
  if (bounds.To != end.Offset || word.size() < ShortestCollected || !words.Collects) return;
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(language);
  const bool inAddress = bounds.From > 0 && CharPosW(u"./@", text[static_cast<size_t>(bounds.From) - 1]);
  if (!checker || inAddress || !IsCharAlphaW(word[0]) || !checker->CheckWord(word)) return;
  // A capital that only opens a sentence is dropped when the checker accepts the small form; a
  // name that it accepts only with its capital keeps it.
  words.Add(checker->CheckWord(LowerCaseW(word)) ? LowerCaseW(word) : word, 1, doc.Serial);
}

// A phrase may have been begun some words ago: the earliest beginning that something completes is taken. Behind a whole
// word only phrases are offered: the arrows must stay free to leave it.
TCompletions GetCompletions(TDocView& doc) {
  if (!IsOn() || doc.HasSelection()) return {};
  TPar& par = *doc.Pars[doc.Caret.Par];
  const std::u16string text = par.GetText();
  const int32_t caret = doc.Caret.Offset, language = par.GetPlainFormat(caret)[cpLanguage];
  // Offset -1 counts as no letter, so the start of the paragraph needs no case of its own. At the
  // end of the text the terminating null is read.
  const auto isLetter = [&](int32_t at) { return at >= 0 && IsWordLetter(text[static_cast<size_t>(at)]); };
  TSpellchecker* checker = ReadyChecker(language);
  if (!checker || !isLetter(caret - 1) || isLetter(caret)) return {};

  // With the caret at 12 in "de bonne ann", the beginnings 0, 3 and 9 are tried in that order; 9
  // still leaves the three letters required.
  for (int32_t from = std::max(0, caret - static_cast<int32_t>(LongestCompletion));
       from + static_cast<int32_t>(ShortestPrefix) <= caret; from++) {
    if (!isLetter(from) || isLetter(from - 1)) continue;
    const std::u16string typed(TWordBounds{from, caret}.In(text));
    // Five typed characters and an added length of 3 ask for entries of at least 8, so that
    // accepting one saves some typing.
    const size_t shortest = typed.size() + static_cast<size_t>(EditOptions.WordCompletion_SuggAddedLength);
    std::vector<std::u16string> candidates = GetCompletionManager().GetWords(language).Complete(typed, shortest);
    if (!candidates.empty() && checker->CheckWord(NormalizeWord(typed)))
      std::erase_if(candidates, std::not_fn(IsPhrase));
    // This also goes on to a later beginning when the filter above has removed every single word.
    if (candidates.empty()) continue;
    const char16_t apostrophe = GetAutocorrectManager().GetLangOptions(language).ApostropheFor(typed);
    // Accepting replaces the typed part too, so the candidate has to take over its capitals and
    // its apostrophe.
    for (std::u16string& candidate : candidates) candidate = WithApostrophe(WithCaseOf(typed, candidate), apostrophe);
    return {{{doc.Caret.Par, from}, caret - from}, typed, std::move(candidates)};
  }
  return {};
}

bool AcceptCompletion(TDocEditing& doc, const TCompletions& offer, size_t index) {
  const TFragment range = MakeFragmentFromSpan(offer.Prefix);
  // The caret is compared before the paragraph is read: once it equals the end of the range, that
  // paragraph exists.
  if (index >= offer.Candidates.size() || doc.HasSelection() || doc.Caret != range.End ||
      TWordBounds{range.Start.Offset, range.End.Offset}.In(doc.Pars[range.End.Par]->GetText()) != offer.Typed) {
    return false;
  }
  const std::u16string& text = offer.Candidates[index];
  {
    const TFlagScope keep(doc, {sfKeepLanguage});
    doc.Do.ReplaceText(range, text, ifCorrects);
  }
  // An accepted offer counts as two uses, a typed word as one. The language is read at the caret
  // as the replacement has left it.
  GetCompletionManager().GetWords(doc.GetLanguageAt(range.End.Par, doc.Caret.Offset)).Add(text, 2, doc.Serial);
  TickEditingTime(doc);
  // Only the gain counts: 3 characters completed to 10 add 7.
  doc.TypedChars += static_cast<int32_t>(text.size() - offer.Typed.size());
  // The first word of a phrase has ended: it may begin a sentence.
  const auto separator = std::ranges::find_if(text, [](char16_t c) { return IsWordSeparator(c) || c == u'\''; });
  if (separator == text.end()) return true;
  // The position passed is just behind the separator, as if it had been typed now: in "bonne
  // année" begun at 10 the space is at index 5, which gives 16.
  AutoCorrectTyped(doc, *separator,
                   {range.Start.Par, range.Start.Offset + static_cast<int32_t>(separator - text.begin()) + 1});
  return true;
}

bool AddToWordCompletion(int32_t language, std::u16string text) {
  TrimSpacesW(text);
  if (text.size() > LongestCompletion) return false;
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(language);
  const std::u16string small = LowerCaseW(text);
  // The checker judges single words, so a phrase keeps its capitals.
  const bool common = checker && !IsPhrase(text) && checker->CheckWord(NormalizeWord(small));
  // Without a document number the use counts under key 0, so it is saved whatever becomes of the
  // open documents.
  GetCompletionManager().GetWords(language).Add(common ? small : text, 1);
  return true;
}
