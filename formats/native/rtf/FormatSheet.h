// Formats that are kept in the settings, with a few texts each. They go there as a small RTF document, which names
// fonts, tab stops and borders in a way that the next run understands.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/managers/Formats.h"

struct TFormatLine {
  std::vector<std::u16string> Texts;
  TCharFormat CharFormat;  // what is unset comes back unset; styles and lists are left out
  TParFormat ParFormat;
};

std::string WriteFormatSheet(const std::vector<TFormatLine>& lines);
// Nothing when it is damaged, or its lines have another number of texts.
std::optional<std::vector<TFormatLine>> ReadFormatSheet(std::string_view rtf, size_t texts);

// Any texts in one line, between tabs. It holds nothing that a document or the settings would change.
std::u16string JoinTexts(const std::vector<std::u16string>& texts);
std::vector<std::u16string> SplitTexts(std::u16string_view line);
