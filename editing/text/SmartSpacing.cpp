// The spaces where an edit brings two pieces of text together: words that would touch get one, and one too many goes.
#include "editing/text/SmartSpacing.h"

#include <algorithm>
#include <map>

#include "document/model/FieldTypes.h"
#include "document/model/SymbolText.h"
#include "document/view/CaretFormat.h"
#include "editing/DocEditing.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

TQuoteStyle UsualQuotes(int primaryLanguage) {
  switch (primaryLanguage) {
    case plFrench:
    case 0x08:  // Greek
    case 0x14:  // Norwegian
    case 0x19:  // Russian
    case 0x22:  // Ukrainian
    case 0x23:  // Belarusian
      return qsFrench;
    case plGerman:
    case 0x02:  // Bulgarian
    case 0x05:  // Czech
    case 0x0F:  // Icelandic
    case 0x1B:  // Slovak
    case 0x24:  // Slovenian
    case 0x25:  // Estonian
    case 0x27:  // Lithuanian
    case 0x2F:  // Macedonian
      return qsGerman;
    case 0x0E:  // Hungarian
    case 0x15:  // Polish
    case 0x18:  // Romanian
    case 0x1A:  // Croatian, Serbian, Bosnian
      return qsPolish;
    default:
      return qsCurly;
  }
}

bool Holds(std::u16string_view set, char16_t c) { return set.find(c) != std::u16string_view::npos; }

// The row with language 0 has to stay the last one, as GetSignSpacing falls back on the end of the
// table. The order of the others is free, because a full language is looked up before its primary
// one.
constexpr TSignSpacing Spacings[] = {
    {0x0C0C, u"»:%€", u"!?;"},  // French of Canada
    {plFrench, u"»!?:;%€", u""},
    {plEnglish, u"", u"€"},
    {0, u"", u"%€"},  // all others
};

}  // namespace

// 0x0C0C finds its own row at once; another kind of French fails with its full number and finds
// plFrench in the second round.
const TSignSpacing& GetSignSpacing(int32_t language) {
  for (const int32_t wanted : {language, int32_t{PrimaryLanguageOf(language)}}) {
    const auto found = std::ranges::find(Spacings, wanted, &TSignSpacing::Language);
    if (found != std::end(Spacings)) return *found;
  }
  return std::end(Spacings)[-1];
}

TSeamPunctuation DefaultSeamPunctuation(int32_t language) {
  const int primary = PrimaryLanguageOf(language);
  TSeamPunctuation signs;
  const std::u16string tight = {scColumnBreak, scLineBreak, scPageBreak, scTab, scNoBreakHyphen, u'/'};
  // These stand in both sets, which ClassOfSign takes as a sign that wants no space on either
  // side.
  signs.Opening = tight + u"([{¿¡„“";
  signs.Closing = tight + char16_t{scNoteMark} + u")]},.…”";
  const TSignSpacing& spacing = GetSignSpacing(primary);
  if (!Holds(spacing.Spaced, u'»')) signs.Opening += u"«";
  // A sign closes only where the language neither spaces it nor leaves the choice to the writer.
  // English puts the six into Closing, French none of them, and a language of the last row all but
  // "%".
  for (const char16_t c : std::u16string_view(u"»!?:;%")) {
    if (!Holds(spacing.Spaced, c) && !Holds(spacing.Written, c)) signs.Closing += c;
  }
  signs.Quotes = UsualQuotes(primary);
  return signs;
}

// All regions of a language share one entry, filled with the defaults when it is first asked for.
// The reference can be written to, and a map keeps its entries in place when others are added;
// TSeams relies on that, as it holds such a reference.
TSeamPunctuation& GetSeamPunctuation(int32_t language) {
  static std::map<int, TSeamPunctuation> byLanguage;
  const auto [entry, isNew] = byLanguage.try_emplace(PrimaryLanguageOf(language));
  if (isNew) entry->second = DefaultSeamPunctuation(language);
  return entry->second;
}

namespace {

// Separators between words that count as text here.
bool IsPunctuation(char16_t c) {
  static constexpr std::u16string_view punctuation =
      u"!\"#$%()*+,-./:;<=>?@[\\]^_{|}~\u00A1\u00A3\u00A9\u00AB\u00AE\u00B0\u00BB\u00BF\u2011\u2013\u2014\u201C\u201D"
      u"\u201E\u2026\u20AC\u2122";
  return (c >= 2 && c <= 10) || c == 12 || c == 16 || punctuation.find(c) != std::u16string_view::npos;
}

}  // namespace

// Takes the letters at the end of the text as the last word. In French the whole word has to be in
// the list, so "sac" is none although it ends with "c". In Italian a final consonant decides:
// "dell" joins, "po" does not, nor does a word right behind a quote.
bool EndsElision(std::u16string_view text, int32_t language) {
  constexpr std::u16string_view french[] = {u"c",      u"d",      u"j",      u"l",     u"m",      u"n",
                                            u"s",      u"t",      u"qu",     u"jusqu", u"lorsqu", u"puisqu",
                                            u"quoiqu", u"presqu", u"quelqu", u"entr",  u"aujourd"};
  size_t start = text.size();
  while (start > 0 && IsCharAlphaW(text[start - 1])) start--;
  const std::u16string word = LowerCaseW(text.substr(start));
  const int primary = PrimaryLanguageOf(language);
  if (primary == plFrench) return std::ranges::count(french, word) > 0;
  const bool quoted = start > 0 && QuoteChars.Contains(text[start - 1]);
  return primary == plItalian && !quoted && !word.empty() && !Holds(u"aeiouàèéìòù", word.back());  // "un po’ di"
}

// The last character, the paragraph's mark, is cut off, so that the place before it counts as the
// end of the text, where RightOf answers smClosing.
TSeams::TSeams(std::u16string_view text, int32_t language, int lineEnd)
    : text_(text.substr(0, text.size() - 1)),
      language_(language),
      lineEnd_(lineEnd),
      signs_(GetSeamPunctuation(language)) {}

bool TSeams::WantsTwoSpaces(int at) const {
  return signs_.TwoSpacesAfterSentence && at > 0 && Holds(u".!?", text_[static_cast<size_t>(at) - 1]);
}

// Looks from first up to, but not including, last; without a no-break blank there the answer is
// first.
int TSeams::SpaceToKeep(int first, int last) const {
  for (int at = first; at < last; at++) {
    if (NoBreakBlankChars.Contains(text_[static_cast<size_t>(at)])) return at;
  }
  return first;
}

// The caller chooses what "tight" means: LeftOf passes smOpening and RightOf smClosing, the two
// classes that want no space on their side of the seam. So the ":" of "12:30", where it is the
// language's time separator, gets none before or behind it. The ends of the text count as blanks.
TSeamClass TSeams::Classify(size_t at, TSeamClass tight) const {
  const char16_t c = text_[at];
  if (BlankChars.Contains(c)) return smSpace;
  char16_t before = at > 0 ? text_[at - 1] : u' ', behind = at + 1 < text_.size() ? text_[at + 1] : u' ';
  const auto isDigit = [](char16_t d) { return d >= u'0' && d <= u'9'; };
  if (isDigit(before) && isDigit(behind) && Holds(GetLocaleInfoW(static_cast<LCID>(language_), LOCALE_STIME), c)) {
    return tight;
  }
  if ((c == u'\'' || c == u'’') && EndsElision(text_.substr(0, at), language_)) return tight;
  const bool isHyphen = c == u'-' || c == u'\u2010' || c == scOptionalHyphen;
  if (isHyphen && IsCharAlphaNumericW(before) && IsCharAlphaNumericW(behind)) return tight;
  // From here on the end of a line counts as a blank for its neighbours. The tests above need the
  // real ones: "grand-" and "mère" from two lines still meet at a hyphen between letters.
  if (std::cmp_equal(at, lineEnd_)) before = u' ';
  if (std::cmp_equal(at + 1, lineEnd_)) behind = u' ';
  if (c == u'’' && CodeOrBlankChars.Contains(before) && IsCharAlphaNumericW(behind)) return smWord;  // "in ’t huis"
  // A straight quote has no direction of its own: it opens behind a blank or an opening sign such
  // as "(", but not behind another quote.
  if (c == u'"' || c == u'\'') {
    const bool opens = BlankChars.Contains(before) || (Holds(signs_.Opening, before) && !QuoteChars.Contains(before));
    return opens ? smOpening : smClosing;
  }
  // In other texts quotes stand the other way round, as in »Wort« and “Wort”. What is beside them tells.
  const bool spaced = signs_.Quotes == qsFrench && (c == u'«' || c == u'»');
  if (Holds(u"«»“”„‘", c) && !spaced) {
    // The neighbours decide only if they allow just one direction: the first sign of " »Wort" has
    // a blank before it and a letter behind, so it opens. If both or neither fit, the sets of the
    // language decide.
    const bool mayOpen = CodeOrBlankChars.Contains(before) || Holds(u"([{-–—/", before),
               mayClose = CodeOrBlankChars.Contains(behind) || Holds(u")]}-–—/,;:.!?…", behind);
    if (mayOpen != mayClose) return mayOpen ? smOpening : smClosing;
  }
  return ClassOfSign(c, tight);
}

// Single quotes are looked up as their double forms, and the German styles turn some signs round,
// so the sets need no entries for these. The sets belong to the primary language but Written to
// the full one: with the default sets, "!" is smSeparator in French of Canada and smWord in other
// French.
TSeamClass TSeams::ClassOfSign(char16_t c, TSeamClass tight) const {
  if (c == u'‚') c = u'„';
  if (c == u'‘') c = u'“';
  if (c == u'’') c = u'”';
  if (signs_.Quotes == qsGerman && c == u'“') c = u'”';
  if (signs_.Quotes == qsGermanReversed && (c == u'«' || c == u'»')) c = c == u'«' ? u'»' : u'«';
  const bool opening = Holds(signs_.Opening, c), closing = Holds(signs_.Closing, c);
  if (opening || closing) return opening && closing ? tight : opening ? smOpening : smClosing;
  if (Holds(GetSignSpacing(language_).Written, c)) return smSeparator;
  return IsWordSeparator(c) && !IsPunctuation(c) ? smSeparator : smWord;
}

namespace {

// A sign such as that of "/home", ".txt" or "....." closes nothing.
bool OpensWord(std::u16string_view text, size_t at) {
  return at + 1 < text.size() && Holds(u".,…/:;!?%", text[at]) &&
         (text[at + 1] == text[at] || IsCharAlphaNumericW(text[at + 1]));
}

// A link or a bookmark that has lost its last word: it ends with a word again.
bool EndsPartOfText(TDocEditing& doc, const TDocPos& pos) {
  return std::ranges::any_of(doc.CollectFields(MakeCharFragment(pos.Par, pos.Offset - 1)), [&](const TField* field) {
    return (field->Kind == fkBookmark || field->IsField(ftHyperlink)) && doc.GetFieldRange(*field).End == pos;
  });
}

}  // namespace

// Inserts or removes at most one space at the place where an edit has joined two texts, and tells
// which it did, so that the caller can correct its offsets. The insertion returns at once; only if
// none is wanted are the blanks round the place examined.
TDocEditing::TSpacesAdjusted TDocEditing::AdjustSpacesAtSeam(const TDocPos& place, bool linesMet) {
  const TDocPos pos = place;  // it may be the caret, which moves
  TSpacesAdjusted result;
  GetPostActions().Caret = pos;
  const std::u16string text = Pars[pos.Par]->GetText();
  const TSeams seams(text, Pars[pos.Par]->GetPlainFormat(pos.Offset)[cpLanguage], linesMet ? pos.Offset : -1);
  const auto wantSpace = [](TSeamClass left, TSeamClass right) {
    return (left == smClosing || left == smWord) && (right == smOpening || right == smWord);
  };
  // Signs like "✓" or "§" get none, and lose none that the user has set.
  const auto keepSpace = [&](TSeamClass left, TSeamClass right) {
    return wantSpace(left == smSeparator ? smWord : left, right == smSeparator ? smWord : right);
  };

  const bool betweenSymbols = pos.Offset > 0 && IsSymbolFormat(Pars[pos.Par]->GetPlainFormat(pos.Offset)) &&
                              IsSymbolFormat(Pars[pos.Par]->GetPlainFormat(pos.Offset + 1));
  const TSeamClass endsWith = seams.LeftOf(pos.Offset), goesOnWith = seams.RightOf(pos.Offset);
  // Where lines met, their break stood for a space, so a sign like "§" gets one there as a word
  // would; elsewhere it does not.
  if (!betweenSymbols && (linesMet ? keepSpace(endsWith, goesOnWith) : wantSpace(endsWith, goesOnWith))) {
    TCharFormat format = GetFormatThere(*this, pos);
    const TCharFormat& behind = Pars[pos.Par]->GetPlainFormat(pos.Offset + 1);
    if (IsSymbolFormat(format) && !IsSymbolFormat(behind)) {  // a box to tick is no text
      for (const TCharProp prop : {cpFont, cpSize}) format[prop] = behind[prop];
    }
    // Lines and colours end with their word.
    const TCharFormat& before = Pars[pos.Par]->GetPlainFormat(pos.Offset);
    // If one side is underlined and the other is not, the space gets the default. Where both
    // agree, its format stays as it was found.
    for (const TCharProp prop : {cpUnderline, cpStrikeout, cpHighlight}) {
      if (before[prop] != behind[prop]) format[prop] = DefaultCharFormat()[prop];
    }
    InsertText(u" ", pos, format, ifBetweenWords);
    result.Inserted = 1;
    return result;
  }
  // first and last enclose the whole run of blanks round the place.
  int first = pos.Offset, last = pos.Offset;
  while (seams.LeftOf(first) == smSpace) first--;
  while (seams.RightOf(last) == smSpace) last++;
  const TSeamClass left = seams.LeftOf(first);
  // Seen as a separator, such a sign keeps a space that is there but never calls for one.
  const TSeamClass right = OpensWord(text, static_cast<size_t>(last)) ? smSeparator : seams.RightOf(last);
  const bool between = first < pos.Offset && pos.Offset < last;
  // With blanks on one side only, a space that the two neighbours want stays. With blanks on both
  // sides, as after a word is deleted from between them, one is too many.
  if (!between && keepSpace(left, right)) return result;  // the edit has brought none to those of the user
  // One goes, if a word that is put here would bring it back. Several stand there to align the text. What follows a
  // colon answers it, whatever its signs. A note's text stands apart from its number.
  const TField* number = IsNotePar(pos.Par) ? FindMarkOfKind({pos.Par, 0}, fkNoteMark) : nullptr;
  const bool begins = number && GetFieldRange(*number).End == TDocPos{pos.Par, first};
  const bool answers = !between && first > 0 && text[static_cast<size_t>(first) - 1] == u':';
  // Only a single ordinary space goes; a no-break one or a longer run stays.
  const auto goes = [&](int from, int to, bool comesBack) {
    return comesBack && to - from == 1 && text[static_cast<size_t>(from)] == u' ';
  };
  // In "a | b", with the place at the bar, a word put there would want a space on each side, so
  // both can go, and the one behind does: "a b". In "word |." only the one before can go, which
  // gives "word.".
  const bool canGoBehind = goes(pos.Offset, last, wantSpace(smWord, right)),
             canGoBefore = goes(first, pos.Offset, wantSpace(left, smWord) && !answers && !begins);
  // If a link or bookmark ends here with the space before the place, that one goes instead, and
  // the space behind stays outside the link.
  if (canGoBehind && !(canGoBefore && EndsPartOfText(*this, pos))) {
    result.RemovedAfter = 1;
    DeleteText(MakeParFragment(pos.Par, pos.Offset, last));
  } else if (canGoBefore) {
    result.RemovedBefore = 1;
    DeleteText(MakeParFragment(pos.Par, first, pos.Offset));
  }
  return result;
}
