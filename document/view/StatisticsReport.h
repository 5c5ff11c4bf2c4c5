// What the command "Statistiques" shows.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class TDocView;

struct TStatisticsReport {
  std::string Caption, Text;
};
struct TStatisticsFile {
  std::string_view Encoding;    // of a plain text
  std::optional<int64_t> Size;  // where it isn't that of the file which the document names
};
// Counts the selection, or else the document.
TStatisticsReport DescribeStatistics(TDocView& doc, const TStatisticsFile& file = {});
TStatisticsReport DescribeStatistics(const std::vector<TDocView*>& docs);  // whole, and together
