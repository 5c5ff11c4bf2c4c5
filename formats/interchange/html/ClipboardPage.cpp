/*
 * Reads and writes pages in the clipboard's HTML format, whose text header gives byte offsets into
 * the data. For reading, the header's StartHTML value splits the data, and the page behind it goes
 * to the tree and the reader. For writing, a copy of the document is loaded from RTF, its last
 * paragraph is completed, and the page is written before the header, which needs its size and the
 * places of the fragment marks.
 */
#include "formats/interchange/html/ClipboardPage.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

#include "formats/ShownNumbers.h"
#include "formats/interchange/html/Display.h"
#include "formats/interchange/html/PageWriter.h"
#include "formats/interchange/html/Reader.h"
#include "foundation/core/DocFormats.h"
#include "foundation/text/Encoding.h"

namespace html {
namespace {

// Takes the first place where the key occurs, up to the end of that line or of the data. Empty
// when there is no such key.
std::string_view ValueOf(std::string_view header, std::string_view key) {
  const size_t at = header.find(key);
  if (at == header.npos) return {};
  header.remove_prefix(at + key.size());
  return header.substr(0, header.find_first_of("\r\n"));
}

// The size of the data when there is no page.
size_t PageOffset(std::string_view data) {
  // A failed conversion leaves the offset as it was, so a missing number or "StartHTML:-1" gives
  // the size of the data. The limit keeps later calls of substr within it.
  const std::string_view digits = ValueOf(data, "StartHTML:");
  size_t offset = data.size();
  std::from_chars(digits.data(), digits.data() + digits.size(), offset);
  return std::min(offset, data.size());
}

// An unseen node hides all that is within it.
bool HoldsText(const TNode& node) {
  if (node.Unseen) return false;
  return !Trimmed(node.Text).empty() ||
         std::ranges::any_of(node.Children, [](const TNode* child) { return HoldsText(*child); });
}

// Browsers leave out a blank at the end of a line.
void KeepLastBlank(TContent& text) {
  const int32_t end = text.UnitCount();
  const TContentItem last = end > 0 ? text.ItemBefore(end) : TContentItem();
  if (!last.IsText() || !last.Text.ends_with(u' ')) return;
  text.Delete(end - 1, 1);
  text.AddTag(tkChar, scNoBreakSpace);
}

// Part of a paragraph gets a mark to be written with. True for words alone: these leave the look of their paragraph,
// its bullet and its shading behind.
bool CompletePar(TDoc& copy) {
  TPar& last = *copy.Pars[copy.GetStoryEnd(stMainText)];
  if (last.EndsWithMark(scParEnd) || last.EndsWithMark(scRowEnd) || last.EndsWithMark(scSectionBreak)) return false;
  const bool alone = copy.Pars.Count() == 1;
  // With more than one paragraph the last keeps its format, and only the mark is added.
  if (alone) {
    last.Format = DefaultParFormat();
    last.NumberPar.reset();
    KeepLastBlank(last.Content);
  }
  last.Content.AddTag(tkChar, scParEnd);
  return alone;
}

}  // namespace

bool ReadClipboardHtml(TLoadContext& context) {
  const size_t offset = PageOffset(context.Bytes);
  // Only the header is searched, so the same word in the page's text isn't taken for the address.
  context.Options.Source = Utf8ToWide(Trimmed(ValueOf(context.Bytes.substr(0, offset), "SourceURL:")));
  TReader(context).Read(TTree(context.Bytes.substr(offset)));
  return true;
}

// True also for a page that holds nothing at all.
bool HoldsOnlyPictures(std::string_view data) {
  TTree page(data.substr(PageOffset(data)));
  ResolveDisplay(page.Root(), {});
  return !HoldsText(page.Root());
}

std::string MakeClipboardHtml(std::string_view rtf, std::u16string_view numbers) try {
  TPictureFolder pictures = TPictureFolder::Embedded();
  const std::unique_ptr<TDoc> copy = LoadExportCopy(rtf, dfCOD, false);
  ShowNumbers(*copy, numbers);
  const bool withinPar = CompletePar(*copy);
  const std::string page = WriteHtml(*copy, pictures, {.ForClipboard = true, .WithinPar = withinPar});
  const size_t lineBreak = withinPar ? 0 : 2;  // between the marks and whole paragraphs
  // Each mark is found from its own side of the page. The fragment lies between the two, without
  // the line breaks next to them.
  const size_t start = page.find(StartFragment) + StartFragment.size() + lineBreak;
  const size_t end = page.rfind(EndFragment) - lineBreak;
  // Every offset is padded to ten digits, so the length is known before the values are: 13 + 22 +
  // 20 + 26 + 24 = 105 bytes. Offsets count from the start of the header, so each place in the
  // page is moved by that much. Changing the text below means changing this number.
  constexpr size_t HeaderSize = 105;
  char header[200];
  std::snprintf(header, sizeof header,
                "Version:0.9\r\nStartHTML:%.10zu\r\nEndHTML:%.10zu\r\nStartFragment:%.10zu\r\nEndFragment:%.10zu\r\n",
                HeaderSize, HeaderSize + page.size(), HeaderSize + start, HeaderSize + end);
  return header + page;
} catch (const std::exception&) {
  return {};
}

}  // namespace html
