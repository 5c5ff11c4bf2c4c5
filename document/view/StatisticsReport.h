// What the command "Statistiques" shows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class TDocView;

struct TStatisticsReport {
  std::string Caption, Text;
};
// Counts the selection, or else the document. The encoding is that of a plain text.
TStatisticsReport DescribeStatistics(TDocView& doc, std::string_view encoding = {});
TStatisticsReport DescribeStatistics(const std::vector<TDocView*>& docs);  // whole, and together
