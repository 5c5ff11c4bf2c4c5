/*
 * Tells from the characters around a place or range whether they belong to one number, name or
 * address, or touch a sign there. RememberTouchedEnds has to run before its range is deleted,
 * while the signs can still be read; FindTouchedEndsOfCut then gives back what was stored, or no
 * flags.
 */
#include "editing/text/JoinedText.h"

#include <algorithm>
#include <iterator>

#include "editing/undo/Memory.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

bool Holds(std::u16string_view set, char16_t c) { return set.find(c) != std::u16string_view::npos; }
// Control characters count as gaps, and so does the 0 that IsJoined reads beyond either end of a
// paragraph.
bool IsGap(char16_t c) { return c < u' ' || BlankChars.Contains(c); }

}  // namespace

TInsertFlags FindSpacesAtEnds(const TDocModel& doc, const TFragment& range) {
  const auto [start, end] = range;
  const bool before = IsGap(doc.Pars[start.Par]->GetChar(start.Offset));
  // At offset 0 the range ends behind the mark of the paragraph before, so no character of this
  // one is read.
  const bool behind = end.Offset == 0 || IsGap(doc.Pars[end.Par]->GetChar(end.Offset - 1));
  return (before ? ifSpaceBefore : ifNone) | (behind ? ifSpaceBehind : ifNone);
}

TInsertFlags FindTouchedEnds(const TDocModel& doc, const TFragment& range) {
  const auto touches = [&](const TDocPos& pos) {
    if (pos.Offset == 0) return false;  // also behind the last paragraph
    const TPar& par = *doc.Pars[pos.Par];
    if (pos.Offset >= par.Length()) return false;
    const char16_t left = par.GetChar(pos.Offset - 1), right = par.GetChar(pos.Offset);
    const bool word = IsCharAlphaNumericW(left);
    // Exactly one side must be a letter or digit, and the other a sign that is no gap or dash:
    // behind "mot" this holds in "mot(s)", but not in "mot-clé".
    return word != IsCharAlphaNumericW(right) && !IsGap(left) && !IsGap(right) && !Holds(u"-–—", word ? right : left);
  };
  return (touches(range.Start) ? ifTouchesBefore : ifNone) | (touches(range.End) ? ifTouchesBehind : ifNone);
}

struct TTouchedEnds {
  TInsertFlags Ends;
};

void RememberTouchedEnds(TDocEditing& doc, const TFragment& range) {
  if (const TInsertFlags ends = FindTouchedEnds(doc, range)) Remember(doc, TTouchedEnds{ends});
}

TInsertFlags FindTouchedEndsOfCut(const TDocEditing& doc) {
  return Recall<TTouchedEnds>(doc).value_or(TTouchedEnds()).Ends;
}

bool IsJoined(const TDocModel& doc, const TDocPos& pos, TInsertFlags flags) {
  const TPar& par = *doc.Pars[pos.Par];
  const auto at = [&](int32_t offset) {
    return offset >= 0 && offset < par.Length() ? par.GetChar(offset) : char16_t{0};
  };
  const char16_t left = at(pos.Offset - 1), right = at(pos.Offset);
  if (IsGap(left) || IsGap(right)) return false;
  const char16_t before = at(pos.Offset - 2), behind = at(pos.Offset + 1);
  static constexpr std::u16string_view joining = u"@_=\\&+<>|~^";
  // A sign with a blank on its far side joins nothing: "a =" stands apart from a "b" that follows,
  // while "a=" is joined to it.
  const bool apart =  // as in "a = b"
      (Holds(u"=&<>", left) && BlankChars.Contains(before)) || (Holds(u"=&+<>", right) && BlankChars.Contains(behind));
  if (!apart && (Holds(joining, left) || Holds(joining, right) || left == u'#')) return true;
  if (left == right && IsWordSeparator(left)) return true;
  if (flags & ifNumbersApart) return false;
  // Between "3." and "5" the point follows a digit, so the number goes on; between "end." and "5"
  // it does not.
  return (IsDigit(left) || (Holds(u".,–", left) && IsDigit(before))) && IsDigit(right);
}

bool GoesOnWithAddress(const TDocModel& doc, const TFragment& range) {
  const std::u16string text = doc.Pars[range.Start.Par]->GetText();
  const auto start = text.begin() + range.Start.Offset;
  const std::u16string front(std::find_if(std::reverse_iterator(start), text.rend(), IsGap).base(), start);
  const auto holds = [&](std::u16string_view sign) { return front.find(sign) != front.npos; };
  // An empty front holds none of these, so front.back() below is read only where there is a
  // character.
  if (!holds(u"www.") && !holds(u"://") && !holds(u"@")) return false;
  // Behind one that may be complete, several words are no part of it.
  return !IsCharAlphaNumericW(front.back()) ||
         (range.Start.Par == range.End.Par && std::none_of(start, text.begin() + range.End.Offset, IsGap));
}
