/*
 * Reads the label in one pass over the raw bytes, going from backslash to backslash without
 * following groups. The letters behind each one are looked up in a table that leads to a field of
 * the label, and the number after them goes there.
 */
#include "formats/native/rtf/CopyLabel.h"

#include <algorithm>
#include <charconv>
#include <utility>

TCopyLabel ReadCopyLabel(std::string_view rtf) {
  static constexpr std::pair<std::string_view, std::optional<int32_t> TCopyLabel::*> words[] = {
      {"copiedground", &TCopyLabel::Ground},
      {"copiedwidth", &TCopyLabel::Width},
      {"copiedcolumns", &TCopyLabel::Columns},
      {"copiedfrom", &TCopyLabel::FirstColumn},
      {"copiedbehind", &TCopyLabel::ColumnsBehind},
      {"copiedrow", &TCopyLabel::FirstRow},
      {"copiedunder", &TCopyLabel::TitleAbove},
      {"copiedover", &TCopyLabel::SumBelow},
      {"copiedlower", &TCopyLabel::RowsBelowHeading},
      {"copiedopening", &TCopyLabel::OpeningRows},
      {"copiedclosing", &TCopyLabel::ClosingRows},
      {"copiedbelow", &TCopyLabel::RowBelow},
      {"copiedtext", &TCopyLabel::IsPlainText},
      {"copiedordinary", &TCopyLabel::IsOrdinary},
      {"copiednormal", &TCopyLabel::IsNormal},
      {"copiednumber", &TCopyLabel::NumberLetter},
      {"fonttbl", &TCopyLabel::Fonts},
      {"fs", &TCopyLabel::FontSize},
      {"clcbpat", &TCopyLabel::CellColor}};
  const auto isLetter = [](char c) { return c >= 'a' && c <= 'z'; };
  TCopyLabel label;
  for (size_t at = rtf.find('\\'); at != rtf.npos; at = rtf.find('\\', at)) {
    const char* begin = rtf.data() + at + 1;
    const char* end = std::find_if_not(begin, rtf.data() + rtf.size(), isLetter);
    // In "\\\\fs" no letter follows the first backslash, so both are passed over and "fs" counts
    // as text. After "\\fs24" the search goes on at the 2.
    at += 1 + std::max<size_t>(1, static_cast<size_t>(end - begin));  // "\\" stands for itself
    if (std::string_view(begin, end) == "copiedsection")
      std::from_chars(end, rtf.data() + rtf.size(), label.Sections.emplace_back());
    const auto word =
        std::ranges::find(words, std::string_view(begin, end), [](const auto& each) { return each.first; });
    if (word == std::end(words) || label.*word->second) continue;
    // The 0 stays when no number follows, so that a bare word still counts as present.
    std::from_chars(end, rtf.data() + rtf.size(), (label.*word->second).emplace(0));
  }
  return label;
}
