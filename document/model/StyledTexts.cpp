#include "document/model/StyledTexts.h"

#include "document/model/DocModel.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Fields.h"
#include "platform/Nls.h"

std::u16string BookmarkOfCharStyle(std::u16string_view style) {
  constexpr size_t longest = 40;
  std::u16string name = u"_Style_";
  for (const char16_t c : style) name += IsCharAlphaNumericW(c) ? c : u'_';
  return name.substr(0, longest);
}

TField* FindStyledText(TDocModel& doc, std::u16string_view style) {
  return doc.FindBookmark(BookmarkOfCharStyle(style));
}

bool NamesLostStyle(TDocModel& doc, const TField& field) {
  if (!field.IsField(ftStyleRef)) return false;
  const TStyleRefField reference = ParseStyleRefField(doc.Styles, field.Code);
  const bool level = reference.StyleName.size() == 1;  // of headings, which every program has
  return reference.StyleIndex < 0 && !level && !FindStyledText(doc, reference.StyleName);
}
