// Words, addresses and file names in the text: for moving the caret by words, for links and for the proofing tools.
#include "document/model/Words.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

TWordText::TWordText(TPar& par)
    : text_(par.GetText()), symbols_(par.GetSymbolCharIndexes()), languages_{{0, DefaultCharFormat()[cpLanguage]}} {
  int offset = 0;
  for (const TContentItem& item : par.Content) {
    // A language holds from the offset of its tag on. One at offset 0 comes behind the default
    // entry and so overrides it.
    if (item.IsTag(cpLanguage)) languages_.emplace_back(offset, static_cast<int32_t>(item.Value));
    offset += item.Length();
  }
}

int32_t TWordText::LanguageAt(int offset) const {
  // With entries at 0 and 5, offset 3 finds the one at 5 and steps back to the one at 0; of
  // several at the same offset the last wins.
  const auto next = std::ranges::upper_bound(languages_, offset, {}, &std::pair<int, int32_t>::first);
  return next == languages_.begin() ? next->second : (next - 1)->second;
}

bool TWordText::Separates(int offset) const { return IsWordSeparator((*this)[offset]) || IsSymbol(offset); }
bool TWordText::IsPunctuation(int offset) const { return IsPunctSeparator((*this)[offset]) || IsSymbol(offset); }

void TWordText::WordAt(int offset, int& from, int& to) const {
  // On a separator this stops at once, and the way back still takes the word before: in "chat
  // noir" offset 4 gives "chat". Between two separators both ends are equal.
  for (to = offset; to < MarkOffset() && !Separates(to);) to++;
  for (from = offset; from > 0 && !Separates(from - 1);) from--;
}

bool TWordText::PartsWords(int offset) const {
  // For an apostrophe the language alone decides, whether or not it is among the separators, and
  // it is the language of the character before. In French "L'Hôpital" has the parts "L", "'" and
  // "Hôpital".
  return IsApostropheChar((*this)[offset]) ? IsElisionLang(LanguageAt(std::max(0, offset - 1))) : Separates(offset);
}

std::pair<int, int> TWordText::PartAt(int offset) const {
  int from = offset, to = offset + 1;
  if (PartsWords(offset)) return {from, to};
  while (from > 0 && !PartsWords(from - 1)) from--;
  while (to < MarkOffset() && !PartsWords(to)) to++;
  return {from, to};
}

int TWordText::PrevWordStart(int offset) const {
  int at = offset - 1;
  while (at > 0 && BlankChars.Contains((*this)[at])) at--;
  // Remembered to see whether the punctuation loop moves: a run of signs is one step, and only
  // without one are letters walked back.
  const int last = at;
  while (at > 0 && IsPunctuation(at) && IsPunctuation(at - 1)) {
    at--;
    if (InternalCodeChars.Contains((*this)[at + 1])) break;
  }
  if (at == last) {
    while (at > 0 && !Separates(at) && IsCharAlphaNumericW((*this)[at - 1])) at--;
  }
  // A letter in a symbol font is alphanumeric and yet separates, so the loop above may step onto
  // it. The word begins one behind.
  if (offset - at > 1 && Separates(at) && !Separates(at + 1)) at++;
  return at;
}

int TWordText::NextWordStart(int offset) const {
  int at = offset;
  while (at < MarkOffset() && !Separates(at)) {
    // The character is passed before the test is made: a sign that is no separator still belongs
    // to the step, but ends it.
    if (!IsCharAlphaNumericW((*this)[at++])) break;
  }
  // Signs are a stop of their own. Where the comma separates, "un, deux" goes from 0 to 2, and
  // from there over comma and blank to 4.
  if (at == offset) {
    while (at < MarkOffset() && IsPunctuation(at)) {
      const bool code = InternalCodeChars.Contains((*this)[at]);
      // An internal code is stepped over alone: the run ends before it, or right behind it when it
      // comes first.
      if (code && at > offset) break;
      at++;
      if (code) break;
    }
  }
  while (at < MarkOffset() && BlankChars.Contains((*this)[at])) at++;
  return at;
}

// --- In plain text

bool IsHyphenChar(char16_t code) { return code == u'-' || code == scNoBreakHyphen || code == u'‐' || code == u'‑'; }

bool IsApostropheChar(char16_t code) {
  return code == u'\'' || code == u'’' || code == u'‘' || code == u'`' || code == u'´';
}

bool IsElisionLang(int32_t language) {
  // The primary language leaves out the region, so all regional kinds of French and Italian count.
  const int primary = PRIMARYLANGID(static_cast<LCID>(language));
  return primary == plFrench || primary == plItalian;
}

bool IsWordLetter(char16_t code) {
  // An optional hyphen inside a word must not part it. std::isalnum gets only codes below 0x80
  // here, which are within the range it accepts.
  if (code < 0x80) return code == scOptionalHyphen || (code > u' ' && std::isalnum(code));
  if (code < 0xC0) return code == u'µ';  // not the raised letters and digits
  return IsAccent(code) || IsCharAlphaNumericW(code);
}

TWordBounds FindWordAround(std::u16string_view text, int32_t offset, bool compound) {
  // Outside the text there is a blank, so the loops below end at both edges and the neighbours of
  // a sign can be asked for without a check.
  const auto at = [&](int32_t i) { return i >= 0 && i < std::ssize(text) ? text[static_cast<size_t>(i)] : u' '; };
  const auto inWord = [&](int32_t i) {
    if (IsWordLetter(at(i))) return true;
    const bool joins = IsApostropheChar(at(i)) || (compound && IsHyphenChar(at(i)));
    // A joining sign needs letters on both sides: "l'eau" stays whole, while the quotes round
    // 'eau' are left out.
    return joins && IsWordLetter(at(i - 1)) && IsWordLetter(at(i + 1));
  };
  TWordBounds word{offset, offset};
  while (inWord(word.From - 1)) word.From--;
  while (inWord(word.To)) word.To++;
  return word;
}

bool IsWithinNumber(std::u16string_view text, int32_t at) {
  const auto isDigit = [&](int32_t i) {
    return i >= 0 && i < std::ssize(text) && text[static_cast<size_t>(i)] >= u'0' &&
           text[static_cast<size_t>(i)] <= u'9';
  };
  // Digits on both sides also prove that at lies within the text, before it is used as an index.
  if (!isDigit(at - 1) || !isDigit(at + 1)) return false;
  using namespace std::string_view_literals;
  const char16_t sign = text[static_cast<size_t>(at)];
  if (u" \u00A0\u2009\u202F"sv.find(sign) == u""sv.npos) return u",.'’"sv.find(sign) != u""sv.npos;
  // Thousands, and no telephone number ("06 12 34", "079 123 45 67").
  int32_t first = at - 1, next = at + 1;
  while (isDigit(first - 1)) first--;
  while (isDigit(next)) next++;
  // At most three digits before the blank and exactly three behind: "1 250" is a number, "06 12"
  // is not. A group that begins with 0 must itself follow another: in "1 079 123" the second blank
  // passes because the first does, in "079 123" nothing comes before and it fails.
  return at - first <= 3 && next - at == 4 &&
         (text[static_cast<size_t>(first)] != u'0' || IsWithinNumber(text, first - 1));
}

// --- In a document

namespace {

bool WholeAddresses() { return (EditOptions.Flags & eoWholeAddresses) != 0; }

TDocSpan MakeSpan(int par, int from, int to) { return {{par, from}, std::max(0, to - from)}; }

// "Mail:" in "Mail:a@exemple.fr": what announces an address, typed without a blank behind it.
int CaptionLength(std::u16string_view address) {
  const size_t colon = address.find_first_of(u":.@");
  const bool announces = colon != address.npos && colon + 1 < address.size() && address[colon] == u':' &&
                         !HasKnownScheme(address) && IsCharAlphaW(address[colon + 1]);
  return announces ? static_cast<int>(colon) + 1 : 0;
}

}  // namespace

TDocSpan GetWordAt(TDocModel& doc, const TDocPos& pos) {
  if (WholeAddresses()) {
    // An address is made of several words, so it must be tried before the separators cut it up.
    if (const TDocSpan address = GetUrlAt(doc, pos); address.Length > 0) return address;
  }
  int from, to;
  TWordText(*doc.Pars[pos.Par]).WordAt(std::min(pos.Offset, doc.GetParLength(pos.Par)), from, to);
  return MakeSpan(pos.Par, from, to);
}

TDocSpan GetUrlAt(TDocModel& doc, const TDocPos& pos) {
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  const int length = static_cast<int>(text.size());
  const auto belongs = [&](int i) {
    const char16_t c = text[static_cast<size_t>(i)];
    return AddressChars.Contains(c) || IsCharAlphaNumericW(c);
  };
  const auto trails = [&](int i) { return AddressTrailChars.Contains(text[static_cast<size_t>(i)]); };
  int from = std::min(pos.Offset, length), to = from;
  while (from > 0 && belongs(from - 1)) from--;
  while (to < length && belongs(to)) to++;
  while (from < to && trails(from) && text[static_cast<size_t>(from)] != u'+') from++;
  from += CaptionLength(std::u16string_view(text).substr(static_cast<size_t>(from), static_cast<size_t>(to - from)));
  // Counts between the current ends, since both are captured by reference: while the end moves
  // back, "a_(b))" loses its last bracket, and then one of each is left and the loop stops.
  const auto count = [&](char16_t sign) { return std::count(text.begin() + from, text.begin() + to, sign); };
  // A bracket that was opened in the address is closed in it.
  while (to > from && trails(to - 1) && (text[static_cast<size_t>(to) - 1] != u')' || count(u')') > count(u'('))) to--;
  const TDocSpan span = MakeSpan(pos.Par, from, to);
  // Trimming may have moved the ends past the position, and then the address beside it isn't the
  // one asked for.
  const bool found =
      from < to && from <= pos.Offset && pos.Offset <= to && LooksLikeWebAddress(doc.GetSpanText(span, stPlain));
  return found ? span : TDocSpan{pos, 0};
}

TDocSpan GetFilePathAt(TDocModel& doc, const TDocPos& pos) {
  const std::u16string text = doc.Pars[pos.Par]->GetText();
  const int length = static_cast<int>(text.size());
  const auto belongs = [&](int i) {
    const char16_t c = text[static_cast<size_t>(i)];
    // A colon belongs to a path only before a backslash, as in "C:\Temp"; elsewhere it ends the
    // path.
    const bool followsDrive = c == u':' && i + 1 < length && text[static_cast<size_t>(i) + 1] == u'\\';
    return c == u'/' || c == u'\\' || followsDrive || !(BadNameChars.Contains(c) || BlankChars.Contains(c));
  };
  const auto trims = [&](int i) {
    const char16_t c = text[static_cast<size_t>(i)];
    static constexpr std::u16string_view punctuation = u"!\"#$%&'()*+,-.:;<=>?@[]^`{|}";
    return punctuation.find(c) != punctuation.npos || QuoteChars.Contains(c);
  };
  int from = std::min(pos.Offset, length), to = from;
  while (from > 0 && belongs(from - 1)) from--;
  while (to < length && belongs(to)) to++;
  while (to > from && trims(to - 1)) to--;
  while (from < to && trims(from) && text[static_cast<size_t>(from)] != u'.') from++;  // "../" and hidden files
  // Also makes sure that the path isn't empty before its first character is looked at.
  if (from == to || pos.Offset < from || pos.Offset > to) return {pos, 0};

  const TDocSpan span = MakeSpan(pos.Par, from, to);
  const std::u16string path = doc.GetSpanText(span, stPlain);
  // A second slash is enough to know a path such as "/usr/lib"; "/notes.txt" has to pass by its
  // extension below.
  if (path[0] == u'/' && path.find(u'/', 1) != path.npos) return span;
  // Position 1 leaves room for just one drive letter.
  if (path.find(u":\\") == 1 || path.starts_with(u"\\\\")) return span;  // "C:\Temp", "\\server\files"
  std::u16string extension = LowerCaseW(ExtractFileExt(path));
  // The list is compared without the dot and in lower case: "rapport.TXT" is looked up as "txt".
  if (!extension.empty()) extension.erase(0, 1);
  const auto& known = AutocorrectOptions.FileExts;
  return std::find(known.begin(), known.end(), extension) != known.end() ? span : TDocSpan{pos, 0};
}

TDocSpan GetUrlOrPathAt(TDocModel& doc, const TDocPos& pos) {
  // An address with slashes and a file name at its end could pass for a path too, so it is tried
  // first.
  const TDocSpan address = GetUrlAt(doc, pos);
  return address.Length > 0 ? address : GetFilePathAt(doc, pos);
}

TDocSpan GetLinkOrWordAt(TDocModel& doc, const TDocPos& pos) {
  const TDocSpan link = GetUrlOrPathAt(doc, pos);
  return link.Length > 0 ? link : GetWordAt(doc, pos);
}
