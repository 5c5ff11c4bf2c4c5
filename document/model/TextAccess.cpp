// The text of a document as others want to read it: with its special characters turned into something they know.
#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/TextRuns.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// What each special character becomes, by the kind of text that is wanted.
struct TSpecialText {
  char16_t Code;
  std::u16string_view Text, FindCode, Name;
};
// TextOf comes here only for codes that its switch and stPlain have left over. Cell and row ends
// have an empty FindCode, so with stCodes they add nothing.
constexpr TSpecialText Specials[] = {
    {scParEnd, u"\r\n", u"^p", u"<fin de paragraphe>"},
    {scSectionBreak, u"\r\n", u"^b", u"<saut de section>"},
    {scCellEnd, u"\r\n", u"", u" "},
    {scRowEnd, u"\r\n", u"", u" "},
    {scColumnBreak, u"\r\n", u"^n", u"<saut de colonne>"},
    {scLineBreak, u"\r\n", u"^l", u"<saut de ligne>"},
    {scPageBreak, u"\f", u"^m", u"<saut de page>"},
    {scTab, u"\t", u"^t", u"<tabulation>"},
    {scShape, u" ", u"^g", u"<image>"},
};

// The order of the tests is the precedence of the flags: the three characters of the switch look
// at their own flags even under stPlain, then stPlain goes before stCodes, and stCodes before
// stNames.
std::u16string_view TextOf(char16_t code, TSpanTextFlags flags, bool first) {
  switch (code) {
    case scNoBreakSpace:
      return flags & (stNoBreakSpace | stCodes) ? u"\u00A0" : u" ";
    case scNoBreakHyphen:
      return flags & (stHyphens | stCodes) ? u"\u2011" : u"-";
    case scOptionalHyphen:
      // Without either flag the hyphen vanishes, and the result is shorter than the span it was
      // read from.
      return flags & stOptionalBlank ? u" " : flags & stHyphens ? u"\u00AD" : u"";
  }
  if (flags & stPlain) return code == scNoteMark ? u"" : u" ";  // a word ends there as it does without its note
  for (const TSpecialText& special : Specials) {
    if (special.Code != code) continue;
    if (flags & stCodes) return special.FindCode;
    // A paragraph end is named only when nothing was written before it, that is when it is all
    // there is to show.
    if (flags & stNames) return code == scParEnd && !first ? u"" : special.Name;
    return special.Text;
  }
  return flags & stNames ? u" " : u"";  // a code that finds something else would be worse than none
}

}  // namespace

// Walks the units of the content: a zero unit begins a tag, anything else is text. The length is
// counted in characters, so tags that stand for none are passed over without using it up.
std::u16string ReadText(const TPar& par, int32_t from, int32_t to) {
  std::u16string text;
  const std::u16string_view units = par.Content.Units();
  const auto length = static_cast<size_t>(std::max(0, to - from));
  text.reserve(length);
  for (auto unit = static_cast<size_t>(par.CharToUnit(from)); unit < units.size() && text.size() < length;) {
    if (units[unit] != 0) {
      // Cut to the characters still wanted, so that a run can't go past the end: for five
      // characters of "ab", a tag of length 1 and "cdef", the last run is "cd".
      const std::u16string_view rest = units.substr(unit, length - text.size());
      const size_t run = TextRunLength(rest);
      text += rest.substr(0, run);
      unit += run;
    } else {
      const TContentItem tag = par.Content.ItemAt(static_cast<int32_t>(unit));
      if (tag.Length() == 1) text += tag.PlainText();
      unit += TContent::TagUnits;
    }
  }
  return text;
}

std::u16string TDocModel::GetSpanText(const TDocSpan& span, TSpanTextFlags flags) {
  TPar& par = *Pars[span.Pos.Par];
  const int from = std::clamp(span.Pos.Offset, 0, par.Length());
  // The span is cut to its paragraph: 20 characters from offset 5 in a length of 12 become 5 to
  // 12. A negative length gives an empty text.
  const int to = std::clamp(from + span.Length, from, par.Length());
  const std::u16string text = ReadText(par, from, to);
  const TList<int32_t> symbols = flags & stSymbolStars ? par.GetSymbolCharIndexes() : TList<int32_t>();
  std::u16string result;
  result.reserve(static_cast<size_t>(to - from));
  for (int i = from; i < to; i++) {
    const char16_t c = text[static_cast<size_t>(i - from)];
    // Symbol indexes count from the start of the paragraph, unlike the index into text. They are
    // asked first, so a character in a symbol font becomes a star whatever its code is.
    if (!symbols.IsEmpty() && symbols.IndexOfSorted(i) >= 0) {
      result += u'*';
    } else if (const TField* note =
                   c == scNoteMark && flags & stCodes ? FindMarkOfKind({span.Pos.Par, i}, fkNoteRef) : nullptr) {
      result += note->Related && note->Related->Endnote ? u"^e" : u"^f";
    } else if (c < 32) {
      result += TextOf(c, flags, result.empty());
    } else if (flags & stPlain && (c == 0x2002 || c == 0x2003 || c == 0x2005)) {
      result += u' ';
    } else {
      result += c;
      // A caret is doubled, "a^b" to "a^^b", so that it isn't read as the beginning of a code such
      // as "^p".
      if (flags & stCodes && c == u'^') result += c;
    }
  }
  return result;
}

TDocSpan TDocModel::FragmentToSpan(const TFragment& fragment) const {
  const TDocPos& start = fragment.Start;
  // A span can't leave its paragraph. If the fragment ends in a later one, the text stops before
  // the mark of the first: from offset 3 in a length of 10 it takes 6 characters.
  const int end = fragment.End.Par == start.Par ? fragment.End.Offset : GetParLength(start.Par) - 1;
  return {start, std::max(0, end - start.Offset)};
}

std::u16string TDocModel::GetText(const TFragment& fragment, TSpanTextFlags flags) {
  return GetSpanText(FragmentToSpan(fragment), flags);
}

std::u16string TDocModel::GetRangeText(const TFragment& fragment, TSpanTextFlags flags) {
  std::u16string text;
  for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) {
    const int from = par == fragment.Start.Par ? fragment.Start.Offset : 0;
    const int to = par == fragment.End.Par ? fragment.End.Offset : GetParLength(par);
    // Each paragraph is a span of its own, so with stNames an empty paragraph in the middle of the
    // range still gets its name.
    text += GetSpanText({{par, from}, to - from}, flags);
  }
  return text;
}

std::string TDocModel::GetSpanAnsiText(const TDocSpan& span) {
  const TPar& par = *Pars[span.Pos.Par];
  const std::string bytes = par.GetAnsiText();
  const std::u16string text = par.GetText();
  std::string result;
  const size_t end = std::min(text.size(), static_cast<size_t>(span.Pos.Offset + span.Length));
  for (size_t i = static_cast<size_t>(span.Pos.Offset); i < end; i++) {
    const char16_t c = text[i];
    // Bytes and characters share one index, which holds as long as each character gives one byte.
    // A question mark that the text doesn't have stands for a character without a byte of its own;
    // it becomes a blank, unless it is a dash, which is tested before.
    const bool lost = bytes[i] == '?' && c != u'?';
    if (BlankOrTabChars.Contains(c) || c == scColumnBreak || c == scLineBreak || c == scPageBreak) {
      result += ' ';
    } else if (c == scNoBreakHyphen || (DashChars.Contains(c) && c != scOptionalHyphen)) {
      result += '-';
    } else if (lost) {
      result += ' ';
    } else if (c >= 32) {
      // Control characters that no test above has taken are dropped, so offsets in the result may
      // not match those in the paragraph.
      result += bytes[i];
    }
  }
  return result;
}

std::u16string TDocModel::GetParTextWithLabel(int par) {
  const TFragment range = MakeParFragment(par, 0, std::max(0, GetParLength(par) - 1));
  std::u16string text = GetText(range, stPlain | stSymbolStars);
  const TCharFormat format = GetCommonCharFormat(range);
  if (format[cpSmallCaps] != 0 || format[cpAllCaps] != 0) {
    // Done before the list number is put in front, which keeps its own case.
    text = LCMapStringW(static_cast<LCID>(format[cpLanguage]), LCMAP_UPPERCASE, text);
  }
  text = Pars[par]->GetListNumberText() + text;
  TrimSpacesW(text);
  return text;
}

TShape* TDocModel::GetShapeAt(const TDocPos& pos) const {
  TPar& par = *Pars[pos.Par];
  // Must come before the handle is read: the item's Value is taken for a shape's handle only where
  // the character is scShape.
  if (par.GetChar(pos.Offset) != scShape) return nullptr;
  return TShape::FromHandle(par.Content.ItemAt(par.CharToUnit(pos.Offset)).Value);
}
