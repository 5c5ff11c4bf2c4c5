#include "foundation/core/PackedStrings.h"

#include <map>
#include <string>

#include "foundation/containers/Strings.h"
#include "foundation/core/Errors.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

using TTable = std::map<int, std::string>;

TTable ReadTable(std::string_view name) {
  TTable table;
  std::string_view rest = FindResource("strings", name);
  while (!rest.empty()) {
    const std::string_view line = rest.substr(0, rest.find('\n'));
    rest.remove_prefix(std::min(line.size() + 1, rest.size()));
    if (line.empty() || line[0] == '#') continue;
    const size_t tab = line.find('\t');
    const int number = StrToIntDef(line.substr(0, tab), INT32_MIN);
    if (tab == line.npos || number == INT32_MIN || table.contains(number))
      throw Exception(std::string(name) + ": not a new number, a tab and a text: " + std::string(line));
    table.emplace(number, ReplaceTextA(line.substr(tab + 1), "\\r", "\r"));
  }
  return table;
}

const TTable& GetTable(std::string_view name) {
  static std::map<std::string, TTable, std::less<>> tables;
  const auto known = tables.find(name);
  return known != tables.end() ? known->second : tables.emplace(name, ReadTable(name)).first->second;
}

}  // namespace

std::string_view LookupPackedString(std::string_view table, int number) {
  const TTable& texts = GetTable(table);
  const auto text = texts.find(number);
  return text != texts.end() ? std::string_view(text->second) : std::string_view();
}

void FillFromPackedTable(std::string_view table, TStrings& strings) {
  strings.BeginUpdate();
  strings.Clear();
  for (const auto& [number, text] : GetTable(table)) strings.AddObject(text, number);
  strings.EndUpdate();
}
