/*
 * Makes names for bookmarks, checks them and takes them apart. A new name comes from the text at
 * the range, is cleaned and cut to the permitted length, and gets a rising number until
 * FindBookmark knows no such name.
 */
#include "editing/fields/BookmarkNames.h"

#include <algorithm>

#include "document/model/Words.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

// Replaces one for one, so the length stays: "1st note" becomes "_st_note". MakeBookmarkName keeps
// the digit instead and gives "_1st_note".
bool SanitizeBookmarkName(std::u16string& name) {
  const std::u16string before = name;
  for (char16_t& c : name) {
    if (!IsCharAlphaNumericW(c)) c = u'_';
  }
  if (!name.empty() && name[0] >= u'0' && name[0] <= u'9') name[0] = u'_';
  return name != before;
}

bool IsReservedBookmarkName(std::u16string_view name) { return CompareTextW(name, ReservedBookmarkName) == 0; }

std::u16string NumberedBookmarkName(std::u16string_view name, int number) {
  const std::u16string end = u"_" + Utf8ToWide(std::to_string(number));
  // The name gives way, not the number: with 12, a name of 40 units is cut to 37 before "_12".
  return std::u16string(name.substr(0, MaxBookmarkNameLength - end.size())) + end;
}

std::u16string MakeBookmarkName(TDocEditing& doc, const TFragment& range) {
  std::u16string name = IsFragmentEmpty(range)
                            ? doc.GetText({doc.Caret, std::max(doc.Caret, GetSentenceAt(doc, doc.Caret).End)})
                            : doc.GetText(WithDropCap(doc, range));
  name = name.substr(0, MaxBookmarkNameLength);
  while (!name.empty() && name.back() < 32) name.pop_back();
  // A range without usable text may still have a list number to go by.
  if (name.empty()) name = doc.Pars[range.Start.Par]->GetListNumberText().substr(0, MaxBookmarkNameLength);
  for (char16_t& c : name) {
    if (!IsCharAlphaNumericW(c)) c = u'_';
  }
  if (!name.empty() && name[0] >= u'0' && name[0] <= u'9') name.insert(0, 1, u'_');
  // Cut once more, as the "_" put in front may have made it 41.
  name = name.substr(0, MaxBookmarkNameLength);
  while (!name.empty() && name.back() == u'_') name.pop_back();
  if (!name.empty() && !doc.FindBookmark(name)) return name;
  if (name.empty()) name = u"Signet";
  for (int number = 1;; number++) {
    std::u16string numbered = NumberedBookmarkName(name, number);
    if (!doc.FindBookmark(numbered)) return numbered;
  }
}

bool IsGivenBookmarkName(std::u16string_view name) {
  const size_t length = name.size();
  while (!name.empty() && name.back() >= u'0' && name.back() <= u'9') name.remove_suffix(1);
  // Needs digits at the end and something before "_vlt": neither "Ref_vlt" nor "_vlt3" will do.
  return name.size() < length && name.size() >= 5 && name.ends_with(u"_vlt");
}

std::u16string BaseBookmarkName(std::u16string name) {
  // Asked before the digits go, as the test needs them.
  const bool isGiven = IsGivenBookmarkName(name);
  while (!name.empty() && name.back() >= u'0' && name.back() <= u'9') name.pop_back();
  if (isGiven) name.erase(name.size() - 4);
  return name;
}

std::vector<std::u16string> GetBookmarkNames(TDocEditing& doc) {
  doc.UpdateFieldIndex();
  std::vector<std::u16string> names;
  for (const TField* bookmark : doc.Bookmarks) names.push_back(bookmark->Code);
  if (GeneralOptions.Flags & gfSortBookmarks) {
    // Stable, so names that differ only in case keep their order.
    std::stable_sort(names.begin(), names.end(), [](const std::u16string& a, const std::u16string& b) {
      return CompareStringW(UserLocale, NORM_IGNORECASE, a, b) == CSTR_LESS_THAN;
    });
  }
  return names;
}
