#pragma once

#include <string>
#include <string_view>

// The file that a link without a scheme names, beside the document that has the link. "%20" in it is a blank and
// "\" parts folders, as Windows writes it, unless a file of that very name exists.
std::u16string FindLinkedFile(std::u16string_view target, std::u16string_view document);

// Where a file is now that has moved together with what names it: near the folder of that, or elsewhere on its drive,
// which is mounted at another place. The file itself when it is still there, or in none of these places.
std::u16string FindMovedFile(const std::u16string& file, std::u16string_view folder, std::u16string_view drive);
