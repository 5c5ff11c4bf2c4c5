// What the user has said of a printer: how it gets at the second side of a sheet.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

enum TBinding : uint8_t { bnBook, bnTablet };  // the backs are turned like the pages of a book, or of a calendar
enum TFeedFlag : uint8_t { fcPrintsOnTop = 1, fcComesOutFaceUp = 2 };

struct TPrinterDuplexInfo {
  bool IsDuplex = false;  // it turns the sheets by itself
  TBinding Binding = bnBook;
  uint8_t FeedCode = 0;  // TFeedFlag, of the others
  bool operator==(const TPrinterDuplexInfo&) const = default;
};

// list: as in PrintOptions.DuplexInfo, the name and three digits of each printer, the last one stored in front.
std::optional<TPrinterDuplexInfo> FindDuplexInfo(std::string_view list, std::u16string_view printer);
void StoreDuplexInfo(std::string& list, std::u16string_view printer, const TPrinterDuplexInfo& info);
