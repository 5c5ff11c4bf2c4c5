// The dialogs of bookmarks and hyperlinks; see CommandHost.h for what they are given.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class TDoc;
struct THyperlink;

bool EditHyperlink(TDoc& doc, std::string_view title, THyperlink& link, std::optional<std::u16string>& text);
