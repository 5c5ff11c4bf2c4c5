// For readers, which store a picture without decoding it.
#pragma once

#include <string>
#include <string_view>

#include "document/model/Pictures.h"

TPictureKind KindOfPicture(std::string_view bytes);  // PNG or JPEG, by the first bytes; else pkNone
std::string DibToPng(std::string_view bytes);        // bytes that are no bitmap stay as they are
