// The bytes of pictures, for readers and writers, which decode one only where they have to.
#pragma once

#include <string>
#include <string_view>

#include "document/model/Pictures.h"

TPictureKind KindOfPicture(std::string_view bytes);  // PNG or JPEG, by the first bytes; else pkNone
std::string ToPng(const TGraphic& graphic);
std::string DibToPng(std::string_view bytes);  // bytes that are no bitmap stay as they are
