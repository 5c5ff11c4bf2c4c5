// What the two controls that show marked-up text (RichViewer.h, HyperBox.h) share.
#pragma once

#include <string>
#include <string_view>

#include "platform/Gdi.h"

// Text of a document or a file's name, made safe to stand in either markup: tabs and line breaks become blanks, other
// control characters go, and "^" becomes the accent that looks the same.
std::u16string WithoutMarkup(std::u16string_view text);
std::string WithoutMarkup(std::string_view text);

// The colour, made paler or darker until it can be read on the background.
COLORREF ReadableOn(COLORREF background, COLORREF color);
