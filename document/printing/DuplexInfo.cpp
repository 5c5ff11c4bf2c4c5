/*
 * Looks up and rewrites duplex settings in a text list of printer names and digits. Both functions
 * go through Entries, which cuts the list into views, so the text must stay unchanged while its
 * entries are in use.
 */
#include "document/printing/DuplexInfo.h"

#include <vector>

#include "foundation/text/Encoding.h"

namespace {

constexpr std::string_view Separator = "||";

struct TEntry {
  std::string_view Printer, Digits;
};

std::vector<TEntry> Entries(std::string_view list) {
  std::vector<std::string_view> lines;
  for (size_t start = 0, end; start <= list.size(); start = end + Separator.size()) {
    end = std::min(list.find(Separator, start), list.size());
    lines.push_back(list.substr(start, end - start));
  }
  std::vector<TEntry> entries;
  for (size_t i = 0; i + 1 < lines.size(); i++) {
    // Moving on by one line instead of two puts the pairing right again: "A||B||100" yields only B
    // with 100.
    if (lines[i + 1].find_first_not_of("0123456789") != std::string_view::npos) continue;  // a name alone
    entries.push_back({lines[i], lines[i + 1]});
    i++;
  }
  return entries;
}

}  // namespace

std::optional<TPrinterDuplexInfo> FindDuplexInfo(std::string_view list, std::u16string_view printer) {
  for (const auto& [name, digits] : Entries(list)) {
    if (name != WideToUtf8(printer)) continue;
    // Entries lets only digits through, so upper bounds suffice. Digits that are too few or too
    // large give the defaults, not an unknown printer.
    if (digits.size() < 3 || digits[0] > '1' || digits[1] > '1' || digits[2] > '3') return TPrinterDuplexInfo();
    return TPrinterDuplexInfo{digits[0] == '1', TBinding(digits[1] - '0'), static_cast<uint8_t>(digits[2] - '0')};
  }
  return {};
}

void StoreDuplexInfo(std::string& list, std::u16string_view printer, const TPrinterDuplexInfo& info) {
  const std::string own = WideToUtf8(printer);
  std::string stored = own + std::string(Separator);
  for (const int value : {int{info.IsDuplex}, int{info.Binding}, int{info.FeedCode}})
    stored += static_cast<char>('0' + value);
  for (const auto& [name, digits] : Entries(list)) {
    if (name != own) stored.append(Separator).append(name).append(Separator).append(digits);
  }
  // Replaced only now, as the entries read above point into the old text.
  list = std::move(stored);
}
