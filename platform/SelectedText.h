// On the desktops that know it, the middle button of other programs inserts what is selected here.
#pragma once

#include <functional>
#include <string>

// text is called when somebody wants it, and gives the bytes of CF_UNICODETEXT.
void OfferSelectedText(std::function<std::string()> text);
