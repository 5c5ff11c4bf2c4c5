// The pictures of dates in the codes of fields, as all word processors write them: "dddd, MMMM d, yyyy 'at' h:mm
// AM/PM", or by a French one "jj/MM/aaaa".
#pragma once

#include <string>
#include <string_view>

#include "foundation/core/System.h"

// Empty when the picture holds a letter without a meaning.
std::u16string FormatByPicture(std::u16string_view picture, int language, TDateTime date);

// The picture for a format of FormatDateTimeW.
std::u16string MakeDatePicture(std::u16string_view format);

// Whether a text begins with that day, written in whichever order, with the month as a number or a word.
bool BeginsWithDay(std::u16string_view text, int language, TDateTime date);
