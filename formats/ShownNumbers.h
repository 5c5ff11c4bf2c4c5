// The numbers that lists show in a text, for a copy of a part of it, whose own lists begin anew.
#pragma once

#include <string>
#include <string_view>

class TDocFiles;

std::u16string GetShownNumbers(TDocFiles& doc);  // of what is selected, a line each
// Each paragraph gets a list of its own, which doesn't count, but says what the whole text says there.
void ShowNumbers(TDocFiles& copy, std::u16string_view numbers);
