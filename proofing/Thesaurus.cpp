/*
 * Finds the word to look up, gathers its meanings from one synonym file per language, and puts a
 * chosen synonym in the word's place. The files are opened at the first request and stay in the
 * map, which all lookups share. FindWordToLookUp answers a span within one paragraph, and
 * ReplaceBySynonym takes such a span, whose offsets hold only while the text is unchanged.
 */
#include "proofing/Thesaurus.h"

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Text.h"
#include "proofing/LanguageFiles.h"
#include "proofing/WordForms.h"
#include "proofing/autocorrect/LangOptions.h"
#include "proofing/spelling/Spellchecker.h"

namespace {

// Some files have blanks at the ends of their words.
std::vector<TMeaning> MeaningsIn(TSynonymFile& file, std::u16string_view word) {
  std::vector<TMeaning> meanings = file.LookUp(word);
  for (TMeaning& meaning : meanings) {
    for (std::u16string& synonym : meaning.Synonyms) TrimSpacesW(synonym);
  }
  return meanings;
}

}  // namespace

TSynonymFile* TThesaurus::FileOf(int32_t language) {
  // A language without a file keeps its null entry, so the path is looked for only once.
  const auto [entry, isNew] = files_.try_emplace(language);
  if (const std::u16string path = isNew ? FindLanguageFile(ldSynonyms, language) : u""; !path.empty()) {
    entry->second = TSynonymFile::Open(path);
  }
  return entry->second.get();
}

bool TThesaurus::HasEntry(std::u16string_view word, int32_t language) {
  // Has must come first, as FileOf may answer null. Only the form in small letters is tried here,
  // without the stems.
  return Has(language) && !FileOf(language)->LookUp(LowerCaseW(NormalizeWord(word))).empty();
}

std::vector<TMeaning> TThesaurus::LookUp(std::u16string_view word, int32_t language) {
  TSynonymFile* file = FileOf(language);
  if (!file) return {};
  const std::u16string normal = NormalizeWord(word), small = LowerCaseW(normal);
  // For "Polish", "polish" is tried first, and "Polish" only when that finds nothing.
  for (const std::u16string& form : {small, normal}) {
    if (std::vector<TMeaning> meanings = MeaningsIn(*file, form); !meanings.empty()) return meanings;
  }
  std::vector<TMeaning> meanings;
  TSpellchecker* checker = GetSpellcheckManager().GetChecker(language);
  if (!checker) return meanings;
  const std::vector<std::u16string> stems = checker->Stems(small);
  // Two readings may share a stem; the set keeps its meanings from being listed twice.
  for (const std::u16string& stem : std::set(stems.begin(), stems.end())) {
    for (TMeaning& meaning : MeaningsIn(*file, stem)) meanings.push_back(std::move(meaning));
  }
  return meanings;
}

TDocSpan FindWordToLookUp(TDocEditing& doc) {
  constexpr int32_t TooLong = 64;
  const int held = doc.Selection.IndexOfContaining({doc.Caret, doc.Caret});  // of several, the one clicked on
  const TFragment range = doc.HasSelection() ? doc.Selection[std::max(held, 0)] : TFragment{doc.Caret, doc.Caret};
  const int par = range.Start.Par;
  const std::u16string text = doc.Pars[par]->GetText();
  const auto isLetter = [&](int32_t at) {
    return at >= 0 && at < std::ssize(text) && IsWordLetter(text[static_cast<size_t>(at)]);
  };
  TWordBounds word{range.Start.Offset, range.End.Offset};
  // The two offsets belong to different paragraphs here, so they must not be used on this text.
  if (range.End.Par != par) return {range.Start, 0};
  if (word.IsEmpty()) word = FindWordAround(text, word.From, true);
  while (!word.IsEmpty() && !isLetter(word.To - 1)) word.To--;  // a double click takes the blank too
  while (!word.IsEmpty() && !isLetter(word.From)) word.From++;
  // A part of a word is refused: "ous" selected in "house" has a letter on either side.
  if (word.To - word.From >= TooLong || isLetter(word.From - 1) || isLetter(word.To)) return {range.Start, 0};
  const int32_t language = doc.GetLanguageAt(par, word.From + 1);
  const size_t article = ElisionLength(word.In(text), language);
  // Where the language elides, "l'arbre" at 10 to 17 becomes "arbre" at 12, with length 5, unless
  // the whole has an entry.
  if (article > 0 && !GetThesaurus().HasEntry(word.In(text), language)) word.From += static_cast<int32_t>(article);
  return {{par, word.From}, word.To - word.From};
}

void ReplaceBySynonym(TDocEditing& doc, const TDocSpan& span, std::u16string synonym) {
  const std::u16string word = doc.GetSpanText(span);
  // A synonym with capitals of its own keeps its spelling, unless the word it replaces is all in
  // capitals.
  if (IsInCapitals(word) || IsAllLowerW(synonym)) synonym = WithCaseOf(word, synonym);
  const int32_t language = doc.GetLanguageAt(span.Pos.Par, span.Pos.Offset + 1);
  synonym = WithApostrophe(synonym, GetAutocorrectManager().GetLangOptions(language).ApostropheFor(word));
  const TFlagScope keep(doc, {sfKeepLanguage});
  doc.Do.Run(
      daTypeText,
      [&] {
        if (span.Length > 0)
          doc.ReplaceText(MakeFragmentFromSpan(span), synonym, ifCorrects);
        else
          doc.TypeText(synonym, ifCorrects);
      },
      ukSynonyms);
}
