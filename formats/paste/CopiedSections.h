// What a copy of a text with several sections says of each of them, beside its pages.
#pragma once

#include <cstdint>
#include <map>
#include <string>

class TDocFiles;
class TSection;

// Of a whole section: how it began (a TBreakKind), and whether no other one had a title page, or a number of its own to
// begin with. These then belong to the place, unless all of the text comes. A section is text where it finds its own
// pages again, if only a sheet had parted it from the text before that, or if it is a part that goes along with others.
enum TCopiedSection : int32_t { csPart = -1, csBreakKind = 3, csOnlyTitle = 4, csOnlyNumber = 8, csIsText = 16 };

// Those of which all came, as read from the RTF of which the content was made.
std::map<const TSection*, int32_t> FindWholeSections(const TDocFiles& content, const std::string& rtf);
