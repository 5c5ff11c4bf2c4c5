// A .wri file, built byte by byte.
#include <gtest/gtest.h>

#include "formats/Document.h"
#include "foundation/managers/Fonts.h"
#include "tests/helpers/DocBuilder.h"

namespace {

constexpr size_t Page = 128;

void Put(std::string& file, size_t at, uint32_t value, int size) {
  for (int i = 0; i < size; i++) file[at + static_cast<size_t>(i)] = static_cast<char>(value >> 8 * i);
}

// One property page: up to which place in the text each of the formats goes.
void PutRuns(std::string& file, size_t page, const std::vector<std::pair<size_t, std::string>>& runs) {
  size_t place = 100;
  for (size_t i = 0; i < runs.size(); i++) {
    const auto& [end, props] = runs[i];
    Put(file, page * Page + 4 + i * 6, static_cast<uint32_t>(Page + end), 4);
    Put(file, page * Page + 8 + i * 6, 0xFFFF, 2);
    if (props.empty()) continue;
    place -= props.size() + 1;
    Put(file, page * Page + 8 + i * 6, static_cast<uint32_t>(place), 2);
    file[page * Page + 4 + place] = static_cast<char>(props.size());
    file.replace(page * Page + 5 + place, props.size(), props);
  }
  file[page * Page + Page - 1] = static_cast<char>(runs.size());
}

TEST(WriReader, TextFormatsAndFonts) {
  const std::string text = "ab\r\n\xE6\r\nhead\r\n";
  std::string file(6 * Page, '\0');
  Put(file, 0, 0xBE31, 2);
  Put(file, 4, 0xAB00, 2);
  Put(file, 14, static_cast<uint32_t>(Page + text.size()), 4);
  Put(file, 18, 3, 2);
  Put(file, 28, 4, 2);
  Put(file, 96, 6, 2);
  file.replace(Page, text.size(), text);
  using namespace std::string_literals;
  PutRuns(file, 2, {{1, ""}, {4, "\0\1\x18"s}, {text.size(), "\0\4\x14"s}});  // bold; the second font
  PutRuns(file, 3, {{4, "\0\1"s}, {7, ""}, {text.size(), "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\2"s}});
  file.replace(4 * Page, 26, "\2\0\7\0\0Arial\0\x0B\0\0Arial Cyr\0"s);

  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(file, dfWRI));
  ASSERT_EQ(doc.Pars.Count(), 2);  // headers are left out
  EXPECT_TRUE(doc.LostContent);
  EXPECT_EQ(doc.Pars[0]->GetText(), u"ab\x02");
  EXPECT_EQ(doc.GetCharFormatAtOffset(0, 2)[cpBold], 1);
  EXPECT_EQ(doc.GetCharFormatAtOffset(0, 1)[cpBold], 0);
  EXPECT_EQ(doc.Pars[0]->Format[ppAlignment], paCenter);
  EXPECT_EQ(doc.Pars[1]->GetText(), u"ж\x02");
  EXPECT_EQ(doc.GetCharFormatAtOffset(1, 1)[cpSize], 20);
}

}  // namespace
