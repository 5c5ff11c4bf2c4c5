/*
 * Converts between a bare HTML page and the clipboard form with a header of byte offsets. Reading
 * cuts the page out by these offsets, writing marks the fragment and then puts the header in
 * front.
 */
#include "platform/user/HtmlFormat.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

int OffsetIn(const std::string& data, const char* key) {
  // Only the first 400 bytes count as header, so the same words further down in a page are rarely
  // met. A missing key gives -1.
  size_t place = data.substr(0, 400).find(key);
  return place == std::string::npos ? -1 : std::atoi(data.c_str() + place + std::strlen(key));
}

}  // namespace

std::string PageFromHtmlFormat(const std::string& data) {
  int start = OffsetIn(data, "StartHTML:"), end = OffsetIn(data, "EndHTML:");
  // A missing offset, an end past the data or an empty range makes all of the data the page.
  if (start < 0 || end > static_cast<int>(data.size()) || start >= end) start = 0, end = static_cast<int>(data.size());
  return "<meta charset=\"utf-8\">" + data.substr(start, end - start);
}

std::string HtmlFormatFromPage(std::string page, const std::string& source) {
  static const std::string startMark = "<!--StartFragment-->", endMark = "<!--EndFragment-->";
  if (page.find(startMark) == std::string::npos) {
    size_t body = page.find("<body");
    size_t start = body == std::string::npos ? std::string::npos : page.find('>', body);
    page.insert(start == std::string::npos ? 0 : start + 1, startMark);
    size_t end = page.rfind("</body>");
    page.insert(end == std::string::npos ? page.size() : end, endMark);
  }
  std::string sourceLine = source.empty() ? "" : "SourceURL:" + source + "\r\n";
  char header[200];
  auto write = [&](size_t base) {
    return std::snprintf(
        header, sizeof header,
        "Version:0.9\r\nStartHTML:%.10zu\r\nEndHTML:%.10zu\r\nStartFragment:%.10zu\r\nEndFragment:%.10zu\r\n", base,
        base + page.size(), base + page.find(startMark) + startMark.size(), base + page.find(endMark));
  };
  // The offsets depend on the header's own length. Each is padded to ten digits, so a first run
  // with base 0 has the final length: 105 bytes, which is also StartHTML when there is no source
  // line.
  size_t length = static_cast<size_t>(write(0)) + sourceLine.size();
  write(length);
  return header + sourceLine + page;
}
