// Marking the places that an index names.
#include <algorithm>
#include <set>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Words.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/generated/Index.h"
#include "editing/generated/PlainText.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// A word to look for, folded by TPlainText like the text it is compared with. Only for a word
// chosen in the document does the constructor work out from its surroundings how freely it may
// match: "Rose" chosen at the start of a sentence also finds "rose", and one chosen beside a
// hyphen also finds parts of compounds.
struct TSoughtWord : TIndexWord {
  TSoughtWord(TDocEditing& doc, TIndexWord word) : TIndexWord(std::move(word)) {
    Word = TPlainText(Word).Text;
    if (!Chosen) return;
    const TPlainText plain(doc.Pars[Chosen->Par]->GetText());
    const std::u16string& text = plain.Text;
    const size_t from = plain.Find(Chosen->Offset), to = from + Word.size();
    if (!Word.empty() && IsSentenceStart(doc, *Chosen)) Small = LowerCaseCharW(Word[0]);
    InCompounds = (from > 0 && text[from - 1] == u'-') || (to < text.size() && text[to] == u'-');
  }
  char16_t Small = 0;        // the first letter of a word that may owe its capital to its place
  bool InCompounds = false;  // the user has chosen the "Clair" of "Saint-Clair"
};

// A sentence may begin with it, and so with a capital. "Jean-Baptiste" is no "Jean", unless parts of compounds count.
size_t FindWholeWord(TDocEditing& doc, int par, const TPlainText& plain, const TSoughtWord& sought, size_t start) {
  const std::u16string_view text = plain.Text, word = sought.Word;
  // Tells whether the word runs on beyond one of its edges. A hyphen is looked through, so the "B"
  // behind "Jean-" counts as a neighbour of "Jean". An edge that is no letter or digit, such as
  // the end of "C++", needs no boundary. In front of the first character the unsigned indices wrap
  // to huge values, which the size tests turn into "no letter".
  const auto joins = [&](char16_t edge, size_t beside, size_t behind) {
    const auto isLetter = [&](size_t at) { return at < text.size() && IsCharAlphaNumericW(text[at]); };
    const bool hyphen = !sought.InCompounds && beside < text.size() && text[beside] == u'-';
    return IsCharAlphaNumericW(edge) && isLetter(hyphen ? behind : beside);
  };
  if (word.empty()) return text.npos;
  const char16_t capital = UpCaseCharW(word[0]);
  // The search is for the word without its first letter, which is then compared by itself to allow
  // for capitals. With start 0 the rest is sought from index 1, so a match can begin at 0; each
  // later round moves on by at least one character.
  for (size_t at = start; (at = text.find(word.substr(1), at + 1)) != text.npos;) {
    const size_t from = at - 1;
    const size_t end = from + word.size();
    if (joins(word.front(), from - 1, from - 2) || joins(word.back(), end, end + 1)) continue;
    if (text[from] == word[0] || text[from] == sought.Small) return from;
    if (text[from] == capital && IsSentenceStart(doc, {par, plain.Offsets[from]})) return from;
  }
  return text.npos;
}

// A listed word begins its cell, and so with a capital. It is a name where the list has another word that only lacks
// the capital, or where the text writes it so within a sentence.
void ForgiveCapitalsOfCells(TDocEditing& doc, std::vector<TSoughtWord>& words) {
  std::set<std::u16string_view> listed;
  for (const TSoughtWord& word : words) listed.insert(word.Word);
  std::vector<TSoughtWord*> capitals;
  for (TSoughtWord& word : words) {
    if (word.Chosen || word.Word.empty() || !IsUpperCaseCharW(word.Word[0])) continue;
    const std::u16string small = LowerCaseCharW(word.Word[0]) + word.Word.substr(1);
    if (!listed.contains(small)) capitals.push_back(&word);
  }
  // Small is still 0 for these words, so FindWholeWord finds them only with their capital. One
  // such find within a sentence marks a name and takes the word off the list. Setting Small any
  // sooner would let "maison" count as evidence for the name "Maison".
  for (int par = 0; par <= doc.GetStoryEnd(stEndnotes) && !capitals.empty(); par++) {
    const TPlainText text(doc.Pars[par]->GetText());
    std::erase_if(capitals, [&](const TSoughtWord* word) {
      size_t at = FindWholeWord(doc, par, text, *word, 0);
      while (at != text.Text.npos && IsSentenceStart(doc, {par, text.Offsets[at]}))
        at = FindWholeWord(doc, par, text, *word, at + 1);
      return at != text.Text.npos;
    });
  }
  for (TSoughtWord* word : capitals) word->Small = LowerCaseCharW(word->Word[0]);
}

std::u16string CellText(TDocEditing& doc, int par) {
  std::u16string text = doc.GetText(doc.GetParRange(par), stPlain);
  TrimSpacesW(text);
  return text;
}

}  // namespace

void InsertIndexEntry(TDocEditing& doc, std::u16string_view code) {
  std::vector<TDocPos> starts;
  for (const TFragment& range : doc.Selection) starts.push_back(range.Start);
  if (!doc.HasSelection()) starts = {doc.Caret};
  InsertIndexEntries(doc, starts, std::vector(starts.size(), std::u16string(code)));
}

void InsertIndexEntries(TDocEditing& doc, const std::vector<TDocPos>& starts,
                        const std::vector<std::u16string>& codes) {
  doc.Do.Run(daInsertIndexEntry, [&] {
    std::vector<TFragment> places;
    std::vector<TField*> entries;
    // Both lists are read in step, so there must be a start for each code.
    for (size_t i = 0; i < codes.size(); i++) {
      const TDocPos& start = starts[i];
      if (codes[i].empty() || doc.IsRowEnd(start.Par) || doc.GetStory(start.Par) == stHeadersFooters) continue;
      // The last character of a paragraph is its mark, and an entry goes in front of it at the
      // latest.
      const TDocPos place{start.Par, std::min(start.Offset, doc.GetParLength(start.Par) - 1)};
      places.push_back({place, place});
      entries.push_back(doc.NewField(fkField, ftXE, codes[i]));
    }
    MarkPlaces(doc, ukIndex, places, entries);
  });
}

TFragment FindIndexedWords(TDocEditing& doc, std::u16string_view code, const TDocPos& place) {
  std::u16string entry = LowerCaseW(ParseXEField(code).Text);
  // Keeps only the last level: "animaux:chat" becomes "chat". FindLevelEnd gives the size of the
  // entry when no separator is left, which ends the loop.
  for (size_t end; (end = FindLevelEnd(entry)) < entry.size();) entry.erase(0, end + 1);
  const std::u16string words = TPlainText(WithPlainColons(entry)).Text;
  const TPlainText text(LowerCaseW(doc.Pars[place.Par]->GetText()));
  const size_t at = text.Find(place.Offset), length = words.size();
  // The words may begin at the place or end there: with "chat" ending at index 9, the second try
  // begins at 5. The min keeps the subtraction from going below 0. Offsets has one item more than
  // the text, so a match at its very end still has an end offset.
  for (const size_t from : {at, at - std::min(at, length)}) {
    if (length > 0 && text.Text.compare(from, length, words) == 0)
      return MakeParFragment(place.Par, text.Offsets[from], text.Offsets[from + length]);
  }
  return MakeFragmentFromSpan(GetWordAt(doc, place));
}

int MarkIndexEntries(TDocEditing& doc, const std::vector<TIndexWord>& listed) {
  constexpr char16_t Taken = 0xFFFF;  // no character
  std::vector<TSoughtWord> words;
  for (const TIndexWord& word : listed) words.emplace_back(doc, word);
  ForgiveCapitalsOfCells(doc, words);
  // The longest takes the place, and "Rose" does before "rose".
  std::ranges::sort(words, [](const TIndexWord& a, const TIndexWord& b) {
    return a.Word.size() != b.Word.size() ? a.Word.size() > b.Word.size() : a.Word < b.Word;
  });
  // Pairs of place and code: the same entry isn't added twice at a place, while one with another
  // code may still join it. The views point into the fields and into words, which must outlive
  // them.
  std::set<std::pair<TDocPos, std::u16string_view>> known;
  std::vector<TFragment> generated;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    if (field->IsField(ftXE)) known.emplace(field->Start, field->Code);
    if (field->IsField(ftIndex) || field->IsField(ftToc)) generated.push_back({field->Start, field->End});
  }
  std::vector<std::pair<TDocPos, std::u16string_view>> found;
  for (int par = 0; par <= doc.GetStoryEnd(stEndnotes); par++) {
    TPlainText text(doc.Pars[par]->GetText());
    for (const TSoughtWord& word : words) {
      const bool isChosen = word.Chosen && word.Chosen->Par == par;
      const size_t at = isChosen ? text.Find(word.Chosen->Offset) : FindWholeWord(doc, par, text, word, 0);
      if (at == text.Text.npos) continue;
      // Only one place in a paragraph gets an entry for a word, but the hits behind it are blotted
      // out too, or "carte" would be found in a later "carte bleue". The filling is as long as the
      // word, so Offsets stays valid.
      for (size_t taken = at; taken != text.Text.npos; taken = FindWholeWord(doc, par, text, word, taken))
        text.Text.replace(taken, word.Word.size(), word.Word.size(), Taken);
      const TDocPos pos{par, text.Offsets[at]};
      const auto holds = [&](const TFragment& range) { return PosInFragment(pos, range); };
      if (std::ranges::none_of(generated, holds) && known.emplace(pos, word.Code).second)
        found.emplace_back(pos, word.Code);
    }
  }
  // Within a paragraph the finds came by the length of the words; this puts them in the order of
  // the document.
  std::ranges::sort(found);
  doc.Do.Run(daMarkIndexEntries, [&] {
    std::vector<TFragment> places;
    std::vector<TField*> entries;
    for (const auto& [pos, code] : found) {
      places.push_back({pos, pos});
      entries.push_back(doc.NewField(fkField, ftXE, code));
    }
    MarkPlaces(doc, ukIndex, places, entries);
  });
  return static_cast<int>(found.size());
}

bool ReadConcordance(TDocEditing& doc, std::vector<TIndexWord>& words) {
  const auto cells = [&](int par) { return doc.GetTableRow(par) ? doc.GetTableRow(par)->CellCount() : 0; };
  const int end = doc.GetStoryEnd(stEndnotes);
  int par = 0;
  while (par <= end && !(doc.IsInTable(par) && cells(par) == 2)) par = doc.GetTableRange(par).End.Par + 1;
  // From here on the result is true, even if no row of the table yields a word.
  if (par > end) return false;
  std::set<std::u16string> listed;
  for (const int last = doc.GetTableRange(par).End.Par; par <= last; par = doc.GetRowRange(par).End.Par + 1) {
    // Only rows of two cells with one paragraph each are read: the cells are par and par + 1, and
    // the row ends at par + 2. A word whose entry is empty isn't remembered, so a later row may
    // still give it one; of several complete rows the first wins.
    if (cells(par) != 2 || !doc.IsRowEnd(par + 2)) continue;
    const std::u16string word = CellText(doc, par), entry = CellText(doc, par + 1);
    if (!word.empty() && !entry.empty() && listed.insert(word).second) words.push_back({word, BuildXEField({entry})});
  }
  return true;
}
