// The names of bookmarks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class TDocEditing;
struct TFragment;

// They have letters, digits and "_", and no digit in front.
constexpr int MaxBookmarkNameLength = 40;
inline constexpr std::u16string_view ReservedBookmarkName = u"_PictureBullets";  // files keep pictures under it

bool SanitizeBookmarkName(std::u16string& name);  // what it may not hold becomes "_"; true when there was any
bool IsReservedBookmarkName(std::u16string_view name);

std::u16string MakeBookmarkName(TDocEditing& doc, const TFragment& range);  // one that is free
std::u16string NumberedBookmarkName(std::u16string_view name, int number);  // no longer than allowed
std::u16string BaseBookmarkName(std::u16string name);                       // "Ref_vlt12" gives "Ref", "Ref12" too
bool IsGivenBookmarkName(std::u16string_view name);              // "Ref_vlt12": its own was taken where it came in
std::vector<std::u16string> GetBookmarkNames(TDocEditing& doc);  // sorted or as they stand, as the user chose
