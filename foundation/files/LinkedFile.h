#pragma once

#include <string>
#include <string_view>

// The file that a link without a scheme names, beside the document that has the link. "%20" in it is a blank, unless a
// file of that very name exists.
std::u16string FindLinkedFile(std::u16string_view target, std::u16string_view document);
