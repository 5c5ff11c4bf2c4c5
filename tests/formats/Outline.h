// A document as DumpDocument shows it, without any format: its text, marks and fields.
#pragma once

#include <regex>

#include "tests/helpers/DocBuilder.h"

inline std::string Outline(TDocModel& doc) {
  static const std::regex formats(R"(\{[A-Z][A-Za-z]+ -?\d+\}|  [A-Z][A-Za-z]+ -?\d+|\n)");
  return std::regex_replace(DumpDocument(doc), formats, "");
}
