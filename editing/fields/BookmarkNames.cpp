#include "editing/fields/BookmarkNames.h"

#include "foundation/text/Text.h"
#include "platform/Nls.h"

bool SanitizeBookmarkName(std::u16string& name) {
  const std::u16string before = name;
  for (char16_t& c : name) {
    if (!IsCharAlphaNumericW(c)) c = u'_';
  }
  if (!name.empty() && name[0] >= u'0' && name[0] <= u'9') name[0] = u'_';
  return name != before;
}

bool IsReservedBookmarkName(std::u16string_view name) { return CompareTextW(name, ReservedBookmarkName) == 0; }
