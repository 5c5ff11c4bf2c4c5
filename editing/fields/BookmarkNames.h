// What a bookmark may be called: letters, digits and "_", and no digit in front.
#pragma once

#include <string>
#include <string_view>

constexpr int MaxBookmarkNameLength = 40;
inline constexpr std::u16string_view ReservedBookmarkName = u"_PictureBullets";  // files keep pictures under it

bool SanitizeBookmarkName(std::u16string& name);  // what it may not hold becomes "_"; true when there was any
bool IsReservedBookmarkName(std::u16string_view name);
