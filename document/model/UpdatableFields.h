// Which fields can be brought up to date.
#pragma once

#include <string_view>

class TDocModel;

// Whether a field of a type (TFieldType) can do all that its code asks for. The picture of a date is judged later.
bool UnderstandsFieldCode(int type, std::u16string_view code);

// Whether a table of contents lists headings: not figures, nor entries marked one by one.
bool IsTocOfHeadings(TDocModel& doc, std::u16string_view code);

// Whether its entries can be found in the text again: headings, or captions with their numbers.
bool CanRebuildToc(TDocModel& doc, std::u16string_view code);
