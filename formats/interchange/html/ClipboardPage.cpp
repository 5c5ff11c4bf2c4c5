#include "formats/interchange/html/ClipboardPage.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "formats/interchange/html/Display.h"
#include "formats/interchange/html/PageWriter.h"
#include "formats/interchange/html/Reader.h"
#include "foundation/core/DocFormats.h"
#include "foundation/text/Encoding.h"

namespace html {
namespace {

std::string_view ValueOf(std::string_view header, std::string_view key) {
  const size_t at = header.find(key);
  if (at == header.npos) return {};
  header.remove_prefix(at + key.size());
  return header.substr(0, header.find_first_of("\r\n"));
}

// The size of the data when there is no page.
size_t PageOffset(std::string_view data) {
  const std::string_view digits = ValueOf(data, "StartHTML:");
  size_t offset = data.size();
  std::from_chars(digits.data(), digits.data() + digits.size(), offset);
  return std::min(offset, data.size());
}

bool HoldsText(const TNode& node) {
  if (node.Unseen) return false;
  return !Trimmed(node.Text).empty() ||
         std::ranges::any_of(node.Children, [](const TNode* child) { return HoldsText(*child); });
}

}  // namespace

bool ReadClipboardHtml(TLoadContext& context) {
  const size_t offset = PageOffset(context.Bytes);
  context.Options.Source = Utf8ToWide(Trimmed(ValueOf(context.Bytes.substr(0, offset), "SourceURL:")));
  TReader(context).Read(TTree(context.Bytes.substr(offset)));
  return true;
}

bool HoldsOnlyPictures(std::string_view data) {
  TTree page(data.substr(PageOffset(data)));
  ResolveDisplay(page.Root(), {});
  return !HoldsText(page.Root());
}

std::string MakeClipboardHtml(std::string_view rtf) try {
  TPictureFolder pictures = TPictureFolder::Embedded();
  const std::string page = WriteHtml(*LoadExportCopy(rtf, dfCOD), pictures, {.ForClipboard = true});
  constexpr size_t HeaderSize = 105;
  char header[200];
  std::snprintf(header, sizeof header,
                "Version:0.9\r\nStartHTML:%.10zu\r\nEndHTML:%.10zu\r\nStartFragment:%.10zu\r\nEndFragment:%.10zu\r\n",
                HeaderSize, HeaderSize + page.size(), HeaderSize + page.find(StartFragment) + StartFragment.size(),
                HeaderSize + page.rfind(EndFragment));
  return header + page;
} catch (const std::exception&) {
  return {};
}

}  // namespace html
