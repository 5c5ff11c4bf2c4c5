/*
 * Finds the mistakes in part of a paragraph and acts on those that were found. ScanSpelling copies
 * the text around the range into a TStretch, and a TScanner takes it word by word: it picks the
 * language and the checker, tries the whole compound, and looks at the parts only if that is
 * unknown. A word that is known may still be a doubled one. A TMisspelling is a snapshot of place
 * and word, so what changes the text later first asks StillStandsIn.
 */
#include "proofing/spelling/Misspellings.h"

#include <algorithm>

#include "document/model/Par.h"
#include "document/model/StateFlags.h"
#include "document/model/TextRuns.h"
#include "document/model/Words.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/SpellOptions.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

constexpr int32_t LongestWord = 16000;  // more letters without a gap are data, not a word

bool IsSkipped(std::u16string_view word) {
  const uint16_t flags = GeneralOptions.SCFlags;
  // An empty word ends here too, as none_of is true for it; word[0] is only read behind that test.
  return std::ranges::none_of(word, IsCharAlphaW) || IsCJKChar(word[0]) ||
         (flags & scSkipWordsWithDigits && std::ranges::any_of(word, IsDigit)) ||
         (flags & scSkipCapitals && IsInCapitals(word));
}

// The part of a paragraph's text that holds a range and the words at its ends: the paragraph may be endless. Offsets
// are those of the paragraph; outside there are blanks.
class TStretch {
 public:
  // The paragraph needs at least its end mark, or the bounds of the clamps would cross. The text
  // is read with 256 characters on either side, then 2048, then 16384, until the words at both
  // ends are whole.
  TStretch(TPar& par, int32_t from, int32_t to) : markOffset_(par.Length() - 1) {
    from = std::clamp(from, 0, markOffset_);
    to = std::clamp(to, from, markOffset_);
    for (int32_t reach = 256; text_.empty(); reach *= 8) {
      from_ = std::max(0, from - reach);
      const int32_t end = std::min(par.Length(), to + reach);
      std::u16string text = ReadText(par, from_, end);
      const size_t before = text.find(u' '), behind = text.rfind(u' ');
      // A blank anywhere before the range proves that the word at its start is complete. If there
      // is none, find returns npos, which is larger than any offset, and the stretch must grow.
      const bool begins = from_ == 0 || before < static_cast<size_t>(from - from_);
      const bool ends = end == par.Length() || (behind != text.npos && behind > static_cast<size_t>(to - from_));
      // Beyond LongestWord the search for a blank is given up: CheckWord passes over such a word
      // anyway.
      if ((begins && ends) || reach > LongestWord) text_ = std::move(text);
    }
    for (const int32_t symbol : par.GetSymbolCharIndexes()) {  // whatever letter a sign is in its font
      const int32_t at = symbol - from_;
      if (at >= 0 && at < std::ssize(text_)) text_[static_cast<size_t>(at)] = u'\u25CF';
    }
    const TContentPlace place = par.Content.PlaceBefore(from_);
    // The language in force where the stretch begins is entered for offset 0, so that LanguageAt
    // finds an entry for every offset from there on.
    languages_.emplace_back(0, (*place.Format)[cpLanguage]);
    int32_t offset = place.Offset;
    for (const TContentItem& item : par.Content.From(place)) {
      if (item.IsTag(cpLanguage)) languages_.emplace_back(offset, static_cast<int32_t>(item.Value));
      offset += item.Length();
      // Languages that begin further behind are not needed, since Scan takes up no word that
      // begins after the range.
      if (offset > to) break;
    }
  }

  int32_t MarkOffset() const { return markOffset_; }  // of the paragraph's end
  char16_t operator[](int32_t offset) const {
    const int32_t at = offset - from_;
    return at >= 0 && at < std::ssize(text_) ? text_[static_cast<size_t>(at)] : u' ';
  }
  std::u16string_view operator[](TWordBounds word) const {
    return TWordBounds{word.From - from_, word.To - from_}.In(text_);
  }
  TWordBounds WordAround(int32_t offset, bool compound) const {
    const TWordBounds word = FindWordAround(text_, offset - from_, compound);
    return {word.From + from_, word.To + from_};
  }
  int32_t LanguageAt(int32_t offset) const {
    // The last entry at or before the offset holds. With entries at 0 and 40, offset 39 has the
    // first language and 40 the second; of several tags at one offset the last one counts.
    return std::prev(std::ranges::upper_bound(languages_, offset, {}, &std::pair<int32_t, int32_t>::first))->second;
  }

 private:
  const int32_t markOffset_;
  int32_t from_ = 0;
  std::u16string text_;
  std::vector<std::pair<int32_t, int32_t>> languages_;  // from which offset on, and which
};

// Serves for one scan only, as Scan moves the result out. CheckWord sets language_ and
// ChooseChecker sets checker_; the tests below rely on both.
class TScanner {
 public:
  TScanner(TDocView& doc, int par, int32_t from, int32_t to, TScanOptions options)
      : doc_(doc), par_(par), text_(*doc.Pars[par], from, to), options_(options) {}

  TSpellScan Scan(int32_t from, int32_t to) {
    to = std::min(to, text_.MarkOffset());
    // Starts at the beginning of the word around the range's start, and includes a word that
    // begins exactly at its end. So an empty range still finds the word at that place.
    for (int32_t at = text_.WordAround(from, true).From; at <= to; at++) {
      if (!IsWordLetter(text_[at])) continue;
      const TWordBounds word = text_.WordAround(at, true);
      CheckWord(word);
      // The loop's own step then passes the character behind the word, which does not belong to
      // it.
      at = word.To;
    }
    return std::move(scan_);
  }

 private:
  std::u16string Normal(TWordBounds word) const { return NormalizeWord(text_[word]); }

  void Report(TMisspelling::TKind kind, TWordBounds word) {
    // Addresses are only looked for once a word is about to be reported, which keeps the slow
    // question rare.
    if (IsInAddress(word) || (kind == TMisspelling::Unknown && EndsRaised(word))) return;
    scan_.Found.push_back({kind, {{par_, word.From}, word.To - word.From}, std::u16string(text_[word]), language_});
  }

  // "Mre" and "dlle" with raised letters are abbreviations.
  bool EndsRaised(TWordBounds word) const {
    // A single letter does not count, nor does a word that is raised from its beginning.
    return word.To - word.From > 1 && doc_.Pars[par_]->GetPlainFormat(word.To)[cpVertPos] == vpSuperscript &&
           doc_.Pars[par_]->GetPlainFormat(word.From + 1)[cpVertPos] != vpSuperscript;
  }

  // Asking the document is slow: only where a sign joins the word to more.
  bool IsInAddress(TWordBounds word) const {
    // Takes the sign next to the word and the character beyond it. In "nom.txt" the dot joins
    // "nom" to a letter; in "nom. " there is a blank beyond the dot, and the document is not
    // asked.
    const auto joined = [&](int32_t sign, int32_t beyond) {
      return beyond >= 0 && beyond <= text_.MarkOffset() && !CodeOrBlankChars.Contains(text_[sign]) &&
             !CodeOrBlankChars.Contains(text_[beyond]);
    };
    if (!joined(word.From - 1, word.From - 2) && !joined(word.To, word.To + 1)) return false;
    return GetUrlOrPathAt(doc_, {par_, word.From}).Length > 0;
  }

  // True if checker_ can judge the word. A dictionary that is still missing for a scan that must
  // not wait makes the word neither wrong nor unchecked; Awaited tells the caller to come back,
  // and names the last such checker if there are several.
  bool ChooseChecker(TWordBounds word) {
    TSpellcheckManager& manager = GetSpellcheckManager();
    checker_ = options_.Checker ? options_.Checker : manager.FindChecker(language_);
    if (checker_ && !options_.Waits && !checker_->IsReady()) {
      scan_.Awaited = checker_;
      return false;
    }
    if (checker_ && checker_->IsUsable()) return true;
    // Every word is counted, but a language is reported only while Found has nothing in that
    // language.
    scan_.Unchecked++;
    if (!std::ranges::count(scan_.Found, language_, &TMisspelling::Language)) Report(TMisspelling::NoChecker, word);
    return false;
  }

  void CheckWord(TWordBounds word) {
    if (word.To - word.From > LongestWord) return;
    language_ = text_.LanguageAt(word.From);
    const std::u16string normal = Normal(word);
    // The checker is chosen last, so that words without a language and skipped ones neither ask
    // for a dictionary nor count as unchecked.
    if (language_ == NoProofing || language_ <= 0 || IsSkipped(normal) || !ChooseChecker(word)) return;
    // A compound that is known as a whole is not split. Only known words are tested for doubling,
    // so no word is reported as both unknown and doubled.
    if (!IsKnown(word, normal)) return CheckParts(word);
    if (IsDoubled(word, normal)) Report(TMisspelling::Doubled, word);
  }

  // "geht's", "auf'm" and "'ne", but not "Auto's".
  bool IsGermanContraction(TWordBounds word, std::u16string_view normal) const {
    constexpr std::u16string_view endings[] = {u"s", u"m", u"n", u"ne", u"nem", u"nen", u"ner"};
    const size_t joint = normal.find(u'\'');
    const std::u16string_view ending = normal.substr(joint + 1);  // the whole word behind no apostrophe
    if (PrimaryLanguageOf(checker_->Language) != plGerman || !std::ranges::count(endings, ending)) return false;
    // In "geht's" the ending is "s" and "geht" is looked up. It is looked up in small letters, so
    // that a noun, which German writes with a capital, does not pass. Without an apostrophe
    // inside, the word must itself be such an ending with an apostrophe right before it, as in
    // "'ne".
    return joint == normal.npos ? word.From > 0 && IsApostropheChar(text_[word.From - 1])
                                : checker_->CheckWord(LowerCaseW(normal.substr(0, joint)));
  }

  // An abbreviation is known with its dot, "jusqu'" and "goin'" with their apostrophes.
  bool IsKnown(TWordBounds word, const std::u16string& normal) const {
    if (checker_->CheckWord(normal) || IsGermanContraction(word, normal)) return true;
    // The signs behind the word are not part of it, so they are added for a second look. An
    // apostrophe settles the matter; only a dot also leads to the list of abbreviations.
    if (IsApostropheChar(text_[word.To])) return checker_->CheckWord(normal + u"'");
    if (text_[word.To] != u'.') return false;
    return checker_->CheckWord(normal + u".") ||
           GetAutocorrectManager().GetLangOptions(checker_->Language).IsAbbreviation(normal + u".");
  }

  // Dictionaries only know small articles in front of small words, and "d'" in front of names, but not "lorsqu'". Of
  // what begins with a capital it's enough that it may stand behind some article.
  bool TakesArticle(const std::u16string& word) const {
    if (!IsUpperCaseCharW(word[0])) return false;
    constexpr std::u16string_view vowels = u"AEIOUŒÆ";
    // The accent is taken off first, so that "É" counts as "E".
    if (vowels.find(StripDiacriticW(word[0])) != vowels.npos) return true;
    const std::u16string small = LowerCaseW(word), name = word[0] + small.substr(1);
    // Other initials, such as a mute H, cannot be judged by the letter. For "Homme" the dictionary
    // is asked for "d'homme" and "d'Homme".
    return checker_->DictionaryKnows(u"d'" + small) || checker_->DictionaryKnows(u"d'" + name);
  }

  // Only the unknown parts of a compound are wrong; so is only the word behind an article.
  void CheckParts(TWordBounds compound) {
    for (int32_t at = compound.From; at < compound.To; at++) {
      const TWordBounds part = text_.WordAround(at, false);
      // As in Scan, the loop then steps over the sign that joins the parts.
      at = part.To;
      const std::u16string normal = Normal(part);
      if (IsSkipped(normal) || IsKnown(part, normal)) continue;
      const auto article = static_cast<int32_t>(ElisionLength(text_[part], checker_->Language));
      const TWordBounds rest{part.From + article, part.To};
      // The whole part is wrong if it has no article, if the article itself is unknown, or if a
      // word from the dictionary cannot stand behind one: "l'table" is reported in full. In
      // "l'arbbre" the article is good and the rest unknown, so only "arbbre" is reported.
      if (article == 0 || !checker_->CheckWord(Normal({part.From, rest.From})) ||
          (checker_->DictionaryKnows(Normal(rest)) && !TakesArticle(Normal(rest)))) {
        Report(TMisspelling::Unknown, part);
      } else if (!IsSkipped(Normal(rest)) && !IsKnown(rest, Normal(rest))) {
        Report(TMisspelling::Unknown, rest);
      }
    }
  }

  bool IsDoubled(TWordBounds word, const std::u16string& normal) const {
    int32_t end = word.From;
    while (end > 0 && BlankChars.Contains(text_[end - 1])) end--;
    // Only a word of the same length can be the same, so its start follows from its end. In "Le
    // le" the second word begins at 3; end becomes 2 and start 0.
    const int32_t start = end - (word.To - word.From);
    // If end has not moved, there is no blank between the words; a negative start means that there
    // is no room for another one.
    if (!(GeneralOptions.SCFlags & scFindDoubledWords) || end == word.From || start < 0) return false;
    const auto small = [&](int32_t offset) { return LowerCaseCharW(text_[offset]); };
    for (int32_t i = 0; start + i < end; i++) {
      if (small(start + i) != small(word.From + i)) return false;
    }
    // The match must be a whole word. In "sable le" the letters before the blank are "le" too, but
    // their word begins at 0 and not at 3.
    if (text_.WordAround(end, true).From != start || IsApostropheChar(text_[word.To])) return false;
    // The same form as TMisspelling::Entry gives, so that an entry added for a doubled word is
    // found here again.
    const std::u16string twice = LowerCaseW(normal + u" " + normal);
    return !checker_->User.Accepts(twice) &&
           !GetAutocorrectManager().GetLangOptions(checker_->Language).GoodDoubles.Matches(twice);
  }

  TDocView& doc_;
  const int par_;
  const TStretch text_;
  const TScanOptions options_;
  int32_t language_ = 0;  // of the word in hand, as is the next
  TSpellchecker* checker_ = nullptr;
  TSpellScan scan_;
};

}  // namespace

std::u16string TMisspelling::Entry() const {
  const std::u16string normal = NormalizeWord(Word);
  return Kind == Doubled ? LowerCaseW(normal + u" " + normal) : normal;
}

bool TMisspelling::StillStandsIn(TDocView& doc) const {
  // The paragraph may have gone or become shorter since the scan; substr would throw if it began
  // behind the end.
  if (Span.Pos.Par >= doc.Pars.Count() || Span.Pos.Offset >= doc.GetParLength(Span.Pos.Par)) return false;
  return doc.Pars[Span.Pos.Par]->GetText().substr(static_cast<size_t>(Span.Pos.Offset), Word.size()) == Word;
}

TSpellScan ScanSpelling(TDocView& doc, int par, int32_t from, int32_t to, TScanOptions options) {
  // A length of 1 is the paragraph mark alone, without any word.
  return doc.GetParLength(par) > 1 ? TScanner(doc, par, from, to, options).Scan(from, to) : TSpellScan();
}

std::optional<TMisspelling> CheckCaretWord(TDocView& doc) {
  const TFragment place = doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
  // Several selections, or one that runs over paragraphs, are not one word.
  if (doc.Selection.Count() > 1 || place.Start.Par != place.End.Par) return {};
  for (TMisspelling& mistake : ScanSpelling(doc, place.Start.Par, place.Start.Offset, place.Start.Offset).Found) {
    const TFragment word = MakeFragmentFromSpan(mistake.Span);
    // The mistake must cover the whole selection. Both ends count as inside, so a caret directly
    // before or behind the word finds it too.
    if (word.Start > place.Start || word.End < place.End) continue;
    if (mistake.Kind != TMisspelling::NoChecker || doc.HasSelection()) return std::move(mistake);
  }
  return {};
}

std::u16string GetEntryToAdd(TDocView& doc, const TMisspelling& mistake) {
  std::u16string entry = mistake.Entry();
  const bool oneCapital = std::ranges::count_if(entry, IsUpperCaseCharW) == 1 && IsUpperCaseCharW(entry[0]);
  // The place is only looked at if the word still stands there. The entry of a doubled word is all
  // in small letters already and stays as it is.
  if (oneCapital && entry.size() > 1 && mistake.StillStandsIn(doc) && IsSentenceStart(doc, mistake.Span.Pos)) {
    entry[0] = LowerCaseCharW(entry[0]);
  }
  return entry;
}

std::vector<std::u16string> GetSuggestions(const TMisspelling& mistake) {
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(mistake.Language);
  if (!checker || mistake.Kind != TMisspelling::Unknown) return {};
  // The checker is asked for the normalized word, so the apostrophes of the text have to be put
  // back into what it suggests.
  std::vector<std::u16string> suggestions = checker->Suggest(mistake.Entry());
  const char16_t apostrophe = GetAutocorrectManager().GetLangOptions(mistake.Language).ApostropheFor(mistake.Word);
  for (std::u16string& suggestion : suggestions) suggestion = WithApostrophe(suggestion, apostrophe);
  return suggestions;
}

bool ReplaceMisspelling(TDocEditing& doc, const TMisspelling& mistake, std::u16string_view text) {
  if (!mistake.StillStandsIn(doc)) return false;
  TFragment range = MakeFragmentFromSpan(mistake.Span);
  const TFlagScope keep(doc, {sfKeepLanguage});
  if (!text.empty()) {
    doc.Do.Run(
        daReplaceText, [&] { doc.ReplaceText(range, text, ifCorrects); }, ukSpelling);
    return true;
  }
  const TPar& par = *doc.Pars[range.Start.Par];
  // In "le le" the range grows from 3 back to 2, and "le" remains without a blank behind it. When
  // an unknown word is deleted, the blanks around it stay.
  while (mistake.Kind == TMisspelling::Doubled && range.Start.Offset > 0 &&
         BlankChars.Contains(par.GetChar(range.Start.Offset - 1))) {
    range.Start.Offset--;
  }
  doc.Do.DeleteText(range, dfCorrects);
  return true;
}
