#include "document/view/WordSteps.h"

#include <algorithm>

#include "document/model/Words.h"
#include "document/view/SelectionQueries.h"
#include "foundation/settings/EditOptions.h"

using namespace std::string_view_literals;

bool IsWithinNumber(std::u16string_view text, int32_t at) {
  const auto isDigit = [&](int32_t i) {
    return i >= 0 && i < std::ssize(text) && text[static_cast<size_t>(i)] >= u'0' &&
           text[static_cast<size_t>(i)] <= u'9';
  };
  if (!isDigit(at - 1) || !isDigit(at + 1)) return false;
  const char16_t sign = text[static_cast<size_t>(at)];
  if (u" \u00A0\u2009\u202F"sv.find(sign) == u""sv.npos) return u",.'’"sv.find(sign) != u""sv.npos;
  // Thousands, and no telephone number ("06 12 34", "079 123 45 67").
  int32_t first = at - 1, next = at + 1;
  while (isDigit(first - 1)) first--;
  while (isDigit(next)) next++;
  return at - first <= 3 && next - at == 4 &&
         (text[static_cast<size_t>(first)] != u'0' || IsWithinNumber(text, first - 1));
}

TDocPos GetPrevWordStart(TDocView& doc, const TDocPos& pos) {
  if (pos.Offset <= 0) {
    const int first = GetNavigationRange(doc).Start.Par;
    int par = pos.Par - 1;
    while (par > first && doc.IsParHidden(par)) par--;
    if (par < first) return pos;
    return {par, std::max(0, doc.GetParLength(par) - 1)};
  }
  const TWordText text(*doc.Pars[pos.Par]);
  int start = text.PrevWordStart(std::min(pos.Offset, doc.GetParLength(pos.Par)));
  while (IsWithinNumber(text.Text(), start) || IsWithinNumber(text.Text(), start - 1))
    start = text.PrevWordStart(IsWithinNumber(text.Text(), start) ? start : start - 1);
  if (EditOptions.Flags & eoWholeAddresses) {
    const TDocSpan address = GetUrlAt(doc, pos);
    if (address.Length > 0 && address.Pos.Offset < start) return address.Pos;
  }
  return {pos.Par, start};
}

TDocPos GetNextWordStart(TDocView& doc, const TDocPos& pos) {
  const int last = GetNavigationRange(doc).End.Par;
  const int mark = doc.GetParLength(pos.Par) - 1;
  if (pos.Offset >= mark) {
    int par = pos.Par + 1;
    while (par < last && doc.IsParHidden(par)) par++;
    if (par > last) return {pos.Par, std::max(pos.Offset, mark + 1)};
    return {par, 0};
  }
  const TWordText text(*doc.Pars[pos.Par]);
  int start = text.NextWordStart(pos.Offset);
  while (IsWithinNumber(text.Text(), start) || IsWithinNumber(text.Text(), start - 1))
    start = text.NextWordStart(start + IsWithinNumber(text.Text(), start));
  if (EditOptions.Flags & eoWholeAddresses) {
    const TDocSpan address = GetUrlAt(doc, pos);
    const int end = address.Pos.Offset + address.Length;
    if (address.Length > 0 && end > start) start = text.NextWordStart(end - 1);
  }
  return {pos.Par, start};
}
