// A .wri file, built byte by byte.
#include <gtest/gtest.h>

#include "document/model/Pictures.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Fonts.h"
#include "tests/helpers/DocBuilder.h"

namespace {

// The unit in which the file is laid out. The header fills the first page and the text starts on
// the second, so place 0 of the text is byte 128 of the file.
constexpr size_t Page = 128;

// Writes the low byte first: 0xBE31 becomes 31 BE. The string must already be long enough, as
// nothing here makes it grow, and size may be 4 at most, the width of value.
void Put(std::string& file, size_t at, uint32_t value, int size) {
  for (int i = 0; i < size; i++) file[at + static_cast<size_t>(i)] = static_cast<char>(value >> 8 * i);
}

// One property page: up to which place in the text each of the formats goes.
void PutRuns(std::string& file, size_t page, const std::vector<std::pair<size_t, std::string>>& runs) {
  // Entries of 6 bytes grow from the front of the page while the properties are stacked from the
  // back, and the two must not meet. With 3 bytes of properties first, place falls from 100 to 96:
  // their length goes to byte 100 of the page and they fill bytes 101 to 103.
  size_t place = 100;
  for (size_t i = 0; i < runs.size(); i++) {
    const auto& [end, props] = runs[i];
    Put(file, page * Page + 4 + i * 6, static_cast<uint32_t>(Page + end), 4);
    // Stands for a run without properties; the line further down replaces it with a place when
    // there are some.
    Put(file, page * Page + 8 + i * 6, 0xFFFF, 2);
    if (props.empty()) continue;
    place -= props.size() + 1;
    Put(file, page * Page + 8 + i * 6, static_cast<uint32_t>(place), 2);
    file[page * Page + 4 + place] = static_cast<char>(props.size());
    file.replace(page * Page + 5 + place, props.size(), props);
  }
  file[page * Page + Page - 1] = static_cast<char>(runs.size());
}

using namespace std::string_literals;

// Lays out the header, the text rounded up to whole pages, and four pages behind it. A text of 13
// bytes takes one page, so the file has 6: character formats go on page 2, paragraph formats on
// page 3, fonts on page 4. Callers fill these pages themselves.
std::string MakeFile(std::string_view text) {
  const size_t textPages = (text.size() + Page - 1) / Page;
  std::string file((textPages + 5) * Page, '\0');
  const auto page = [&](size_t at, size_t number) { Put(file, at, static_cast<uint32_t>(textPages + number), 2); };
  Put(file, 0, 0xBE31, 2);
  Put(file, 4, 0xAB00, 2);
  Put(file, 14, static_cast<uint32_t>(Page + text.size()), 4);
  page(18, 2);
  page(22, 3);
  page(24, 3);
  page(28, 3);
  // The number of pages that the file claims to have, which the test of the cut file relies on.
  page(96, 5);
  file.replace(Page, text.size(), text);
  return file;
}

// What a paragraph says: its place in the text's margins, or that it is a picture.
std::string Flags(char flags) { return std::string(16, '\0') + flags; }

TEST(WriReader, TextFormatsAndFonts) {
  const std::string text = "ab\r\n\xE6\r\nhead\r\n";
  std::string file = MakeFile(text);
  // Run ends count from the start of the text: "a" is plain, "b" and its line end are bold, and
  // all from \xE6 on has the second font in size 0x14, the 20 checked at the end.
  PutRuns(file, 2, {{1, ""}, {4, "\0\1\x18"s}, {text.size(), "\0\4\x14"s}});  // bold; the second font
  PutRuns(file, 3, {{4, "\0\1"s}, {7, ""}, {text.size(), Flags(8 + 6)}});
  // Each length counts a byte before the name, the name and its final zero: 1 + 5 + 1 = 7 for
  // Arial. The second font makes \xE6 a ж, its letter in code page 1251.
  file.replace(4 * Page, 26, "\2\0\7\0\0Arial\0\x0B\0\0Arial Cyr\0"s);

  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(file, dfWRI));
  // The file has three paragraphs, but the one flagged as a header leaves the main text and comes
  // behind it as Pars[2].
  ASSERT_EQ(doc.StoryCounts[stMainText], 2);
  EXPECT_FALSE(doc.LostContent);
  EXPECT_EQ(doc.Pars[2]->GetText(), u"head\x02");
  EXPECT_TRUE(doc.Sections[0]->HeaderFooters[hsHeader]);
  EXPECT_EQ(doc.Pars[0]->GetText(), u"ab\x02");
  EXPECT_EQ(doc.GetCharFormatAtOffset(0, 2)[cpBold], 1);
  EXPECT_EQ(doc.GetCharFormatAtOffset(0, 1)[cpBold], 0);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[1]->GetText(), u"ж\x02");
  EXPECT_EQ(doc.GetCharFormatAtOffset(1, 1)[cpSize], 20);
}

// Headers are indented from the edge of the paper.
TEST(WriReader, ThePageIsThatOfTheFile) {
  const std::string text = "head\r\n\r\nab\r\n";
  std::string file = MakeFile(text), head = Flags(2 + 8);
  Put(head, 4, 1440, 2);
  Put(head, 6, 4320, 2);
  PutRuns(file, 2, {{text.size(), ""}});
  PutRuns(file, 3, {{8, head}, {text.size(), ""}});
  const size_t section = 4 * Page;  // in front of the fonts
  // Moves the fonts to page 5, so that page 4 is free for the measures of the section.
  Put(file, 24, 5, 2);
  Put(file, section, 102, 1);
  // Height and width come first. The right and bottom margins are not stored but follow from the
  // size of the text: 15840 - 4320 - 10080 = 1440 and 12240 - 1440 - 9360 = 1440.
  for (int i = 0; const uint32_t measure : {12240, 15840, 0xFFFF, 1440, 9360, 4320, 10080})
    Put(file, section + 3 + 2 * static_cast<size_t>(i++), measure, 2);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(file, dfWRI));
  const TPageSetup& page = doc.Sections[0]->PageSetup;
  EXPECT_EQ(std::vector({page.Width, page.Height, page.Left, page.Right, page.Top, page.Bottom}),
            std::vector({15840, 12240, 4320, 1440, 1440, 1440}));
  const int header = doc.GetStoryStart(stHeadersFooters);
  // The header's indents in the file, 4320 and 1440, equal the page margins, so nothing is left
  // once these are taken off.
  EXPECT_EQ(doc.Pars[header]->Format[ppLeftIndent], 0);
  EXPECT_EQ(doc.Pars[header]->Format[ppRightIndent], 0);
}

TEST(WriReader, AFileWithoutItsLastPageSaysSo) {
  const std::string file = MakeFile("ab\r\n");
  TDocOpeningOptions options =
      TDocOpeningOptions::FromBytes(std::string_view(file).substr(0, file.size() - Page), dfWRI);
  TDoc doc;
  // Loads through options of its own, because the losses are reported there. The header still
  // claims 6 pages where 5 are left; the file must open all the same.
  ASSERT_TRUE(doc.Load(options));
  EXPECT_EQ(options.Losses.size(), 1u);
}

TEST(WriReader, AFooterMayBeginOnTheSecondPage) {
  // \1 stands for the page number and becomes a field that shows "1". The empty paragraph behind
  // it has the footer's flags too and must not become a paragraph of its own.
  std::string file = MakeFile("Page \1\r\n\r\nab\r\n"s);
  PutRuns(file, 3, {{8, Flags(7)}, {10, Flags(7)}, {14, ""}});
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(file, dfWRI));
  ASSERT_EQ(doc.Pars.Count(), 2);
  EXPECT_EQ(doc.Pars[1]->GetText(), u"Page 1\x02");
  EXPECT_EQ(doc.FieldObjects.Count(), 2);  // the footer and the number
  const TSection& section = *doc.Sections[0];
  EXPECT_TRUE(section.HeaderFooters[hsFooter] && !section.HeaderFooters[hsFirstFooter]);
  // Flags 7 lacks the 8 that the header tests set, so the footer is kept off the first page: the
  // section gets a separate first page whose footer slot stays empty.
  EXPECT_EQ(section.PageSetup.TitlePage, 1);
}

std::string Numbers(std::initializer_list<uint32_t> numbers, int size) {
  std::string bytes(numbers.size() * static_cast<size_t>(size), '\0');
  size_t at = 0;
  for (const uint32_t number : numbers) Put(bytes, std::exchange(at, at + static_cast<size_t>(size)), number, size);
  return bytes;
}
// The length in front counts only the bytes that follow it, with the final zero of a name.
std::string Part(std::string_view bytes) {
  return Numbers({static_cast<uint32_t>(bytes.size())}, 4) + std::string(bytes);
}

TEST(WriReader, PicturesOfEveryKind) {
  constexpr uint32_t bitmap = 0xE3, object = 0xE4, version = 0x501;
  const std::string facts = Numbers({0, 8, 2, 2}, 2) + "\1\1\0\0\0\0"s, rows = "\xF0\0\x0F\0"s;
  // The same pixels as in rows, but stored from the bottom up and padded to 4 bytes a row, hence
  // \x0F before \xF0.
  const std::string dib = Numbers({40, 8, 2}, 4) + Numbers({1, 1}, 2) + std::string(24, '\0') +
                          Numbers({0, 0xFFFFFF}, 4) + "\x0F\0\0\0\xF0\0\0\0"s;
  // 14 bytes of file header and 56 of dib make 70; the pixels begin at 62, behind the header and
  // the two colours.
  const std::string bmp = "BM" + Numbers({70, 0, 62}, 4) + dib;
  const std::string paint = Numbers({version, 2}, 4) + Part("PBrush\0"s) + Part("") + Part("");
  // The third has data of an unknown kind but an image beside it, the fourth only its own bitmap.
  // The last has neither and must be counted as a loss.
  const std::pair<uint32_t, std::string> cases[] = {
      {bitmap, rows},
      {object, Numbers({version, 3}, 4) + Part("BITMAP\0"s) + Numbers({8, 2}, 4) + Part(facts + rows)},
      {object, paint + Part("sound") + Numbers({version, 5}, 4) + Part("DIB\0"s) + Numbers({8, 2}, 4) + Part(dib)},
      {object, paint + Part(bmp) + Numbers({version, 0}, 4)},
      {object, paint + Part("sound") + Numbers({version, 0}, 4)}};
  for (const auto& [mode, data] : cases) {
    // Recognises the last case by its address, so a new readable case must go before it.
    const bool known = &data != &std::end(cases)[-1].second;
    const std::string picture = Numbers({mode, 0, 0, 0, 0, 960, 240, 0}, 2) + facts + Numbers({40}, 2) +
                                Numbers({static_cast<uint32_t>(data.size())}, 4) + Numbers({1000, 2000}, 2) + data;
    std::string file = MakeFile(picture);
    // The picture's length changes the number of text pages, so the page of paragraph formats is
    // counted from the end of the file.
    PutRuns(file, file.size() / Page - 3, {{picture.size(), Flags(0x10)}});
    TDoc doc;
    TDocOpeningOptions options = TDocOpeningOptions::FromBytes(file, dfWRI);
    ASSERT_TRUE(doc.Load(options));
    EXPECT_EQ(options.Losses.size(), known ? 0u : 1u);
    ASSERT_EQ(doc.Shapes.Count(), known ? 1 : 0) << data;
    if (!known) continue;
    TShape& shape = *doc.Shapes[0];
    EXPECT_EQ(shape.Props.NaturalWidth, 960);
    EXPECT_EQ(shape.Props.ScaleY, 200);
    const std::unique_ptr<TBitmap> pixels = shape.Graphic->GetBitmap();
    EXPECT_EQ(pixels->GetWidth(), 8);
    // The top row is \xF0, four white pixels and then four black ones, at three bytes each. An
    // image read upside down would fail both checks.
    EXPECT_EQ(pixels->GetScanLine(0)[0], 0xFF);
    EXPECT_EQ(pixels->GetScanLine(0)[7 * 3], 0);
  }
}

}  // namespace
