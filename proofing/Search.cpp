/*
 * Finds text and formats in a document and replaces them. Step first reads the paragraphs into one
 * long string, noting where each begins, which signs stand in it and which characters have the
 * wanted look; then it runs the pattern over that string. Matches are kept as offsets in it,
 * rising and without overlap, and GetRange turns them into places in the document. Replace changes
 * the text of the matches, the notes and headers before the main text, and then gives the new
 * formats to all changed places together. The helpers at the top fit what was typed to the case,
 * spaces and apostrophes of the document.
 */
#include "proofing/Search.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/text/CaretScope.h"
#include "editing/text/ManyEdits.h"
#include "editing/undo/UndoKinds.h"
#include "formats/DocFiles.h"
#include "formats/paste/Copy.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/Replacing.h"
#include "proofing/WordForms.h"

namespace {

// Measures both portions of work in Step: the characters read and the characters searched.
constexpr size_t CharsPerStep = 8192;

template <class Format, class Prop>
bool Fits(const Format& format, const Format& wanted, Prop count) {
  for (int i = 0; i < count; i++) {
    // Unset in what is wanted means that the property doesn't matter.
    if (wanted[Prop(i)] != Unset && wanted[Prop(i)] != format[Prop(i)]) return false;
  }
  return true;
}

// "Chat" becomes "Chien" and "CHAT" "CHIEN", also where the user typed "chat" or "Chien". Where he typed the capitals
// that are found, or only others for the same word ("Otan" for "OTAN"), he means what he typed.
std::u16string InCaseOf(std::u16string_view found, std::u16string_view sought, std::u16string text) {
  if (text.empty() || IsAllLowerW(found)) return text;
  const std::u16string upper = UpperCaseW(text);
  // For "CHAT", sought as "chat" and replaced by "chien", none of the three holds, and the next
  // line gives "CHIEN". "Otan" for "OTAN" meets the last one: its capitals are those found, and it
  // isn't all lower case.
  const bool typed = IsAllUpperW(sought) || text.find(found) != text.npos || (upper == found && !IsAllLowerW(text));
  // One capital alone doesn't show that a whole word is in capitals, so a single letter is left to
  // the rule for beginnings.
  if (found.size() > 1 && IsAllUpperW(found) && !typed) return upper;
  // "Le client" becomes "L'entreprise Dupont"; an "iPad" stays one.
  const bool begins = !sought.empty() && IsLowerCaseCharW(sought[0]) && IsLowerCaseCharW(text[0]) &&
                      (text.size() == 1 || !IsUpperCaseCharW(text[1]));
  if (begins && IsUpperCaseCharW(found[0])) text[0] = UpCaseCharW(text[0]);
  return text;
}

// "8,50 €" becomes "9,20 €" with the same no-break space, though the user typed ordinary ones for both.
void KeepKindsOfSpaces(std::u16string_view found, std::u16string_view sought, std::u16string& text) {
  const auto isSpace = [](char16_t c) { return c == u' ' || c == scNoBreakSpace || c == 0x202F; };
  std::u16string kinds;
  std::ranges::copy_if(found, std::back_inserter(kinds), isSpace);
  const auto same = [&](std::u16string_view typed) {
    return std::ranges::count(typed, u' ') == std::ssize(kinds) &&
           std::ranges::count_if(typed, isSpace) == std::ssize(kinds);
  };
  // Where only spaces were found, the user is changing the spaces themselves. Otherwise both typed
  // texts need as many ordinary spaces as were found of any kind, and no others: "9,20 euros net"
  // has two for the one in "8,50 €" and stays as typed.
  if (kinds.size() == found.size() || !same(sought) || !same(text)) return;
  // The kinds are handed out from left to right. The check above made sure that there is one for
  // each ordinary space, so the iterator can't run past the end.
  for (auto kind = kinds.begin(); char16_t& c : text) {
    if (c != u' ') continue;
    c = *kind == scNoBreakSpace ? u'\u00A0' : *kind;  // as one types it
    ++kind;
  }
}

// "l’eau", found for "l'eau", becomes "l’air".
void KeepKindOfApostrophes(std::u16string_view found, std::u16string_view sought, std::u16string& text) {
  const auto has = [](std::u16string_view where, char16_t c) { return where.find(c) != where.npos; };
  // Who seeks a lone apostrophe means the sign itself, so it isn't adapted. Nor is the text
  // changed when the match holds both kinds, since neither is then the right one.
  if (sought.size() > 1 && has(sought, u'\'') && has(found, u'’') && !has(found, u'\''))
    std::ranges::replace(text, u'\'', u'’');
}

// "l'agence", typed in the place of "le client", has the apostrophe of the text round it. Quotes stay as typed.
std::u16string InApostrophesOf(std::u16string_view text, std::u16string_view sought, std::u16string typed) {
  // With an apostrophe in the sought text, the match itself shows the kind, and
  // KeepKindOfApostrophes decides.
  if (std::ranges::any_of(sought, IsApostropheChar)) return typed;
  for (size_t at = 0; at < typed.size(); at++) {
    // A straight sign without a letter in front of it opens a quotation, as in "'mot'"; then all
    // of the typed text stays as it is.
    if (typed[at] == u'\'' && (at == 0 || !IsCharAlphaW(typed[at - 1]))) return typed;
  }
  // The more frequent kind in the text read wins; with equal numbers the straight ones stay.
  if (std::ranges::count(text, u'’') > std::ranges::count(text, u'\'')) std::ranges::replace(typed, u'\'', u'’');
  return typed;
}

}  // namespace

// Answers pos itself when no such object begins exactly there. The code 'd' asks for a field, 'e'
// for an endnote, and any other for a footnote.
TDocPos FindObjectEnd(TDocModel& doc, char code, const TDocPos& pos) {
  if (!doc.Pars[pos.Par]->Has(pfFields)) return pos;
  for (const TField* field : doc.CollectFieldsInRange({pos, pos})) {
    const bool note = field->Kind == fkNoteRef && field->Related && field->Related->Endnote == (code == 'e');
    const bool wanted = code == 'd' ? field->Kind == fkField : note;
    if (wanted && field->Start == pos && pos < field->End) return field->End;
  }
  return pos;
}

TSearch::TSearch(TDocFiles& doc, const TSearchCriteria& criteria, int flags, TPace pace, TReach reach)
    : doc_(doc),
      criteria_(criteria),
      pattern_(criteria.Text, flags),
      flags_(flags),
      keepsCase_(!(flags & (ffExactMatch | ffWildcards))),
      headers_(doc) {
  // While a field is edited, WithHeaders falls back to the range of the text and its notes; only
  // Everywhere still takes all paragraphs.
  const bool all = reach == Everywhere || (reach == WithHeaders && !doc.EditedField);
  const TFragment range = GetTextAndNotesRange(doc);
  nextPar_ = firstPar_ = all ? 0 : range.Start.Par;
  lastPar_ = all ? doc.Pars.Count() - 1 : range.End.Par;
  // The pattern calls this while Step searches. By then all paragraphs are read, so ToPos and
  // ToOffset have the full table of beginnings.
  text_.ObjectEnd = [this](char code, size_t at) { return ObjectEnd(code, at); };
  // AtOnce finishes the search within the constructor; with another pace, the caller has to call
  // Step until it answers false.
  while (pace == AtOnce && Step()) {
  }
}

bool TSearch::Step() {
  const size_t length = text_.Text.size();
  // Paragraphs are read whole, so a portion can grow longer than CharsPerStep.
  for (; nextPar_ <= lastPar_ && text_.Text.size() < length + CharsPerStep; nextPar_++) {
    ReadParagraph(*doc_.Pars[nextPar_]);
    // Each area's end is noted as an offset, the last one being the length of the whole text. The
    // search below relies on that to find an end for any place.
    if (nextPar_ == lastPar_ || nextPar_ == doc_.GetAreaEnd(nextPar_)) areaEnds_.push_back(text_.Text.size());
    if (nextPar_ >= doc_.GetStoryStart(stHeadersFooters)) headers_.Note(doc_.GetParRange(nextPar_));
  }
  // No match is sought before the last paragraph is read.
  if (nextPar_ <= lastPar_) return true;
  // With neither text nor format there is nothing to look for, and the search ends without
  // matches.
  if (criteria_.Text.empty() && !criteria_.HasFormat()) searched_ = text_.Text.size();
  for (const size_t end = std::min(searched_ + CharsPerStep, text_.Text.size()); searched_ < end;) {
    // The first end behind searched_ keeps a match from running into the next area: with ends at
    // 10 and 25, a search from 3 stops at 10, and one from 10 at 25.
    text_.End = *std::ranges::upper_bound(areaEnds_, searched_);
    const size_t to = std::min(end, text_.End);
    const std::optional<TMatch> match = pattern_.Find(text_, searched_, to);
    if (match) matches_.push_back(*match);
    // Going on behind the match keeps the matches apart and in rising order. An empty match would
    // bring the loop back to the same place, so the pattern must not give one.
    searched_ = match ? match->To : to;
  }
  return !IsFinished();
}

void TSearch::ReadParagraph(TPar& par) {
  // Taken before the text is added, so that it is the offset of the paragraph's first character.
  parStarts_.push_back(text_.Text.size());
  text_.Text += par.GetText();
  if (criteria_.CharFormat[cpFont] == Unset) {  // else the letters of that font are looked for
    for (const auto& [place, sign] : GetSigns(par)) text_.Signs[parStarts_.back() + static_cast<size_t>(place)] = sign;
  }
  // Without a wanted format, Allowed stays empty.
  if (!criteria_.HasFormat()) return;
  const bool fits = Fits(par.Format, criteria_.ParFormat, ParPropCount) &&
                    (criteria_.Style.empty() || par.Format[ppStyle] == doc_.Styles.IndexOfDisplayName(criteria_.Style));
  TCharFormat format = DefaultCharFormat();
  for (const TContentItem& item : par.Content) {
    // A property holds for the items that follow it, so the format is built up while walking
    // through the content.
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    if (item.Length() == 0) continue;
    // One entry for each character, so that Allowed keeps the same offsets as Text.
    text_.Allowed.insert(text_.Allowed.end(), static_cast<size_t>(item.Length()),
                         fits && Fits(format, criteria_.CharFormat, CharPropCount));
  }
}

size_t TSearch::ObjectEnd(char code, size_t at) {
  const TDocPos pos = ToPos(at), end = FindObjectEnd(doc_, code, pos);
  // 0 stands for no object; a real end lies behind the place asked for and is at least 1.
  return pos < end ? ToOffset(end) : 0;
}

TDocPos TSearch::ToPos(size_t at) const {
  // The last beginning that isn't behind the place: with paragraphs at 0, 6 and 14, offset 8 is
  // character 2 of the second one.
  const auto start = std::upper_bound(parStarts_.begin(), parStarts_.end(), at) - 1;
  return {firstPar_ + static_cast<int>(start - parStarts_.begin()), static_cast<int32_t>(at - *start)};
}

size_t TSearch::ToOffset(const TDocPos& pos) const {
  // Places before the first paragraph read count as in it; those behind the last one give the end
  // of the text.
  const auto par = static_cast<size_t>(std::max(0, pos.Par - firstPar_));
  return par < parStarts_.size() ? parStarts_[par] + static_cast<size_t>(pos.Offset) : text_.Text.size();
}

// A match that ends with a paragraph's mark ends in that paragraph.
TFragment TSearch::GetRange(int index) const {
  const TMatch& match = matches_[static_cast<size_t>(index)];
  // With paragraphs at 0 and 6, a match that ends at 6 would turn into the beginning of the
  // second. Looking up its last character, 5, and adding one gives offset 6 of the first.
  TDocPos end = ToPos(match.To - 1);
  end.Offset++;
  return {headers_.Now(ToPos(match.From)), headers_.Now(end)};
}

int TSearch::IndexOfSelection() const {
  if (!doc_.HasSingleSelection()) return -1;
  const size_t from = ToOffset(doc_.Selection[0].Start), to = ToOffset(doc_.Selection[0].End);
  // The binary search needs the matches in rising order. Only a selection that covers a match
  // exactly counts as one.
  const auto found = std::partition_point(matches_.begin(), matches_.end(), [&](auto& m) { return m.From < from; });
  return found != matches_.end() && found->From == from && found->To == to ? static_cast<int>(found - matches_.begin())
                                                                           : -1;
}

int TSearch::IndexOfNext(bool forward) const {
  if (matches_.empty()) return -1;
  const size_t from = ToOffset(doc_.GetSelStartPos());
  const auto found = std::partition_point(matches_.begin(), matches_.end(), [&](auto& m) { return m.From < from; });
  const int index = static_cast<int>(found - matches_.begin());
  // Wraps round at both ends. Of five matches with the last selected, forward gives (4 + 1) % 5 =
  // 0; with the first selected, backward gives (0 - 1 + 5) % 5 = 4. Without a selected match,
  // forward takes the first that begins at or behind the selection's start.
  return (forward ? index + (IndexOfSelection() >= 0) : index - 1 + Count()) % Count();
}

namespace {

bool KeepOrder(const std::vector<TReplacementPart>& parts, const TMatch& match) {
  size_t end = match.From;
  // Each part must begin no earlier than the one before it ended. Parts 0 to 3 and 5 to 8 pass;
  // the same part twice fails, as 0 lies before 3.
  return std::ranges::all_of(parts, [&](const auto& part) { return std::exchange(end, part.To) <= part.From; });
}

}  // namespace

// What changes places, or comes twice, is written anew: a note or a picture in it would be lost.
bool TSearch::MovesObjects(const TMatch& match, std::u16string_view replacement) const {
  const std::vector<TReplacementPart> parts = ReadReplacement(replacement, flags_, match);
  return !KeepOrder(parts, match) && std::ranges::any_of(parts, [&](const TReplacementPart& part) {
    const std::u16string_view text = std::u16string_view(text_.Text).substr(part.From, part.To - part.From);
    return text.find_first_of(std::u16string{scShape, scNoteMark}) != text.npos;
  });
}

// The caret ends behind what has come in its place.
void TSearch::ReplaceText(const TMatch& match, const TFragment& range, std::u16string_view replacement) {
  const std::u16string_view found = std::u16string_view(text_.Text).substr(match.From, match.To - match.From);
  const std::vector<TReplacementPart> parts = ReadReplacement(replacement, flags_, match);
  const auto typeOn = [this](std::u16string_view text) { TypeWithClipboard(text); };
  // Parts in their old order needn't be written again: only what stands between them is exchanged,
  // which spares their notes and pictures.
  if (parts.size() > 1 && KeepOrder(parts, match)) return ReplaceBetween(doc_, range, found, match.From, parts, typeOn);
  TNewText text;
  text.Text = ExpandReplacement(parts, text_.Text, text.Sources);
  // The sources count from the beginning of the text read, while Replacing counts from that of the
  // match: 105 becomes 5 for a match at 100. The mark for typed characters, npos, must stay as it
  // is.
  for (size_t& source : text.Sources) source -= source == text_.Text.npos ? 0 : match.From;
  // Only what comes before the first clipboard place goes in here; the rest, from that place on,
  // is left to TypeWithClipboard. Without such a place, the rest is empty.
  const size_t pasted = std::min(text.Text.find(ClipboardPlace), text.Text.size());
  const std::u16string rest = text.Text.substr(pasted);
  text.Text.resize(pasted);
  text.Sources.resize(pasted);
  KeepKindsOfSpaces(found, criteria_.Text, text.Text);
  KeepKindOfApostrophes(found, criteria_.Text, text.Text);
  if (keepsCase_) text.Text = InCaseOf(found, criteria_.Text, std::move(text.Text));
  doc_.Caret = range.Start;
  // The paragraph's mark can only serve the new text when nothing is to follow. With text in front
  // of the clipboard place, or without a clipboard, the found text is exchanged at once, since no
  // paste would remove it.
  if (rest.empty())
    ReplaceUpToMark(doc_, range, found, std::move(text));
  else if (pasted > 0 || !Clipboard)
    ReplaceWithLooks(doc_, range, found, std::move(text));
  else
    doc_.Selection = TCompoundFragment(range);  // what is pasted takes its place, in the same bookmark or link
  typeOn(rest);
}

void TSearch::TypeWithClipboard(std::u16string_view text) {
  // The text must begin with a clipboard place, whose one character is skipped unread. Each turn
  // deals with that place and the words up to the next one.
  while (!text.empty()) {
    const TFlagScope pasting(doc_, {sfPasteInReplace});
    // Remembered before pasting, so that the words behind don't take on the look of what was
    // pasted.
    const TCharFormat around = doc_.GetCharFormatAt(doc_.Caret);
    if (Clipboard) Paste(doc_, *Clipboard);
    doc_.Selection.Reset();
    SetCaretCharFormat(doc_, around);
    const size_t next = std::min(text.find(ClipboardPlace, 1), text.size());
    if (next > 1) doc_.TypeText(text.substr(1, next - 1), ifMatch);
    text.remove_prefix(next);
  }
}

void TSearch::Keep(const std::vector<int>& indexes) {
  std::vector<TMatch> kept;
  // The indexes must rise, as the binary searches need sorted matches.
  for (const int index : indexes) kept.push_back(matches_[static_cast<size_t>(index)]);
  matches_ = std::move(kept);
}

// False when something would be lost with it that a note or a header can't do without.
bool TSearch::HoldsItsPlace(const TFragment& range) {
  const TStory story = doc_.GetStory(range.Start.Par);
  if (RangeHasNoteEndMark(doc_, range)) return false;
  const TField* header = story == stHeadersFooters ? doc_.FindMarkOfKind(range.Start, fkHeaderFooter) : nullptr;
  // In a header, the range must end before the header's field does, or the replacement would take
  // its end along.
  return !header || range.End < doc_.GetFieldRange(*header).End;
}

// Headers, tables and references quote words of the text, in paragraphs that look otherwise.
bool TSearch::IsQuote(int index) {
  constexpr TFieldType quoting[] = {ftRef, ftStyleRef, ftToc, ftIndex};
  const TFragment range = GetRange(index);
  const bool inHeader = doc_.GetStory(range.Start.Par) == stHeadersFooters;
  return std::ranges::any_of(doc_.CollectFieldsInRange(range), [&](const TField* field) {
    const bool quotes = inHeader ? !field->IsField(ftHyperlink) : std::ranges::count(quoting, field->Type) > 0;
    // Only a match that lies wholly inside the field counts as a quote.
    return field->Kind == fkField && quotes && field->Start <= range.Start && range.End <= field->End;
  });
}

// Who takes away what looks in some way means the whole paragraph when its mark looks so, too.
bool TSearch::GoesWithItsMark(const TFragment& range) {
  TPar& par = *doc_.Pars[range.Start.Par];
  const int32_t mark = par.Length() - 1;
  // Holds only for a search by look alone that found all of a paragraph but its mark. The last
  // paragraph of an area and one in front of a table keep their marks.
  if (!criteria_.Text.empty() || range != MakeParFragment(range.Start.Par, 0, mark) || !par.EndsWithMark(scParEnd) ||
      range.Start.Par >= doc_.GetAreaEnd(range.Start.Par) || doc_.IsInTable(range.Start.Par + 1))
    return false;
  const TCharFormat look = par.GetPlainFormat(par.Length());
  for (int prop = 0; prop < CharPropCount; prop++) {
    const int32_t wanted = criteria_.CharFormat[TCharProp(prop)];
    if (wanted != Unset && look[TCharProp(prop)] != wanted) return false;
  }
  return true;
}

int TSearch::Replace(int first, int end, const TSearchCriteria& replacement) {
  // No text but a format, or "^&" alone, changes only the look. An empty text without a format
  // deletes what was found.
  const bool keepsText = replacement.Text.empty() ? replacement.HasFormat() : replacement.Text == u"^&";
  const int style = replacement.Style.empty() ? -1 : doc_.Styles.IndexOfDisplayName(replacement.Style);
  std::vector<int> formatted;
  for (int index = first; index < end; index++) {
    // Quotes matter only for a style or a paragraph format, which would change the paragraph that
    // shows them.
    if ((style < 0 && replacement.ParFormat.IsClear()) || !IsQuote(index)) formatted.push_back(index);
  }
  const bool quotes = !formatted.empty() && std::ssize(formatted) < end - first;  // alone, they are meant themselves
  if (quotes && keepsText) {
    // When the text stays, the quotes need nothing and are dropped. Keep numbers the matches anew,
    // so the second call begins at 0; it finds no quotes to leave out and doesn't call itself
    // again.
    Keep(formatted);
    return Replace(0, Count(), replacement);
  }
  const std::u16string typed = InApostrophesOf(text_.Text, criteria_.Text, replacement.Text);
  const TDocPos caret = doc_.Caret;
  int count = 0;
  const TUndoKind kind = end - first > 1 ? ukReplaceAll : ukReplace;
  // Formats are given to all places at once, when the text is there.
  const auto replace = [&](int from, int to) {
    if (from == to) return;
    std::vector<TFragment> ranges;
    for (int index = from; index < to; index++) ranges.push_back(GetRange(index));
    std::vector<bool> stays(ranges.size());
    const auto edit = [&](size_t index, TFragment& range) {
      doc_.Selection.Reset();
      DropNextFormat();
      const TMatch& match = matches_[static_cast<size_t>(from) + index];
      // A place that would lose a mark or an object is left as it is, and isn't counted below.
      stays[index] = !HoldsItsPlace(range) || MovesObjects(match, typed);
      if (stays[index]) return;
      const auto size = [&] { return std::pair(doc_.Pars.Count(), doc_.GetParLength(range.Start.Par)); };
      const auto before = size();
      if (typed.empty() && GoesWithItsMark(range))
        doc_.DeleteText(doc_.GetParRange(range.Start.Par));
      else
        ReplaceText(match, range, typed);
      // When a deletion changes neither the number of paragraphs nor the length of this one,
      // nothing went away.
      stays[index] = replacement.Text.empty() && size() == before;  // a mark in front of a table can't go
      range.End = std::max(doc_.Caret, range.Start);
    };
    if (!keepsText) EditPlaces(doc_, kind, std::vector<TFragment>(ranges), edit, &ranges, plFirst, esLetters);
    TCompoundFragment text, pars;
    // Goes from the last place to the first, so that the caret ends up at the first one replaced.
    for (size_t i = ranges.size(); i-- > 0;) {
      if (stays[i]) continue;
      TDocPos& last = ranges[i].End;
      // New text that ends with a paragraph's mark ends at offset 0 of the next paragraph, which
      // must not get the format: from paragraph 3 to the start of 4, only 3 is meant.
      const bool endsWithMark = last.Offset == 0 && last.Par > ranges[i].Start.Par;
      // Quotes have got the new text, but their paragraphs keep their look.
      if (!quotes || std::ranges::binary_search(formatted, from + static_cast<int>(i))) {
        // The number of an item looks as its mark, and goes with all of its text.
        const bool isItem = doc_.Pars[last.Par]->GetList() && last.Offset == doc_.GetParLength(last.Par) - 1;
        const bool isWhole = isItem && (ranges[i].Start.Par < last.Par || ranges[i].Start.Offset == 0);
        if (ranges[i].Start < last) text.Gather({ranges[i].Start, isWhole ? doc_.GetParEndPos(last.Par) : last});
        pars.Gather({{ranges[i].Start.Par, 0}, doc_.GetParEndPos(endsWithMark ? last.Par - 1 : last.Par)});
      }
      // Keeps the caret in front of the paragraph's mark.
      last.Offset = std::min(last.Offset, doc_.GetParLength(last.Par) - 1);
      // A place in a header doesn't draw the caret there unless a field is being edited.
      doc_.Caret = doc_.GetStory(last.Par) == stHeadersFooters && !doc_.EditedField ? caret : last;
      count++;
    }
    if (pars.IsCaretOnly()) return;
    doc_.Selection.Reset();
    DropNextFormat();
    // The style goes first, so that the formats given beside it are applied on top of it.
    if (style >= 0) doc_.ApplyStyle(pars, style);
    if (!replacement.ParFormat.IsClear()) doc_.FormatParagraphs(pars, replacement.ParFormat);
    if (!text.IsCaretOnly()) doc_.FormatFont(text, replacement.CharFormat);
    LeaveCaretAt(doc_, doc_.Caret);
  };
  const TFlagScope replacing(doc_, {sfKeepLanguage});
  doc_.Do.Run(
      daReplaceText,
      [&] {
        // The notes first: they may go with what is replaced in the text.
        int notes = first;
        while (notes < end && GetRange(notes).Start.Par <= doc_.GetStoryEnd(stMainText)) notes++;
        replace(notes, end);
        replace(first, notes);
      },
      kind);
  // Leaves out the places that stayed, so it can be less than end - first.
  return count;
}
