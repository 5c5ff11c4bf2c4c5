// "HTML Format", the form in which the program has HTML on the clipboard: a header of byte offsets, then the page.
#pragma once

#include <string>

std::string PageFromHtmlFormat(const std::string& data);
// The fragment is the body unless the page marks one. `source` is the address that the page came from, if known.
std::string HtmlFormatFromPage(std::string page, const std::string& source);
