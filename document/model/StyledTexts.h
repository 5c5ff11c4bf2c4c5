// Documents have no character styles. Where a field shows the text of one ("STYLEREF Client" in a header), a bookmark
// stands round that text in its place.
#pragma once

#include <string>
#include <string_view>

class TDocModel;
class TField;

// Other programs can't look for the text of a style that is gone: where a file has no place for the style either, the
// field refers to the bookmark there.
constexpr std::u16string_view ReferenceToStyledText = u"REF _Style_";

std::u16string BookmarkOfCharStyle(std::u16string_view style);      // its name
TField* FindStyledText(TDocModel& doc, std::u16string_view style);  // the bookmark; null when there is none
bool NamesLostStyle(TDocModel& doc, const TField& field);  // other programs would show an error in place of its result
