/*
 * Builds small RTF documents with one letter per paragraph, moves a chapter by way of the
 * selection and compares the outline that this leaves. Each case then moves the chapter home and
 * expects the text that it began with, so the page breaks must come back too. A chapter that moves
 * has to be a heading with a single paragraph of text below it.
 */
#include "editing/places/MovedChapters.h"

#include "tests/formats/PasteOutlines.h"

// Capital letters are headings, "*" begins a page.
static void Write(TDoc& doc, std::string_view chapters) {
  std::string text = R"({\rtf1)";
  for (const char c : chapters) {
    if (c == '*') text += R"(\pard\page\par)";
    // A '*' is below 'a' too, so it has to be kept out here or it would become a heading.
    if (c != '*') text += (c < 'a' ? R"(\pard\outlinelevel0 )" : R"(\pard )") + std::string(1, c) + R"(\par)";
  }
  ASSERT_TRUE(doc.LoadBytes(text + "}"));
}

static std::string Read(TDoc& doc) {
  std::string chapters = Outline(doc);
  // The sign takes two bytes in UTF-8, hence the 2.
  for (size_t at; (at = chapters.find("¶")) != chapters.npos;) chapters.erase(at, 2);
  return chapters;
}

static void Move(TDoc& doc, char chapter, char before) {
  // For a letter that begins no paragraph, like '!', this gives end + 1, which is taken below as
  // the end of the text.
  const auto find = [&](char title) {
    int par = 0;
    while (par <= doc.GetStoryEnd(stMainText) && doc.Pars[par]->GetChar(0) != static_cast<char16_t>(title)) par++;
    return par;
  };
  const int par = find(chapter), end = doc.GetStoryEnd(stMainText), place = find(before);
  doc.Select({{par, 0}, {par + 1, 1}});
  CopySelectionTo(doc, place > end ? TDocPos{end, doc.GetParLength(end) - 1} : TDocPos{place, 0}, true);
}

TEST(MovedChapters, BeginPagesAsTheyDidAndAllIsAsBeforeWhenTheyComeBack) {
  const struct {
    const char* Text;
    char Chapter, Before;
    const char* After;
    char Home;
  } moves[] = {
      {"tAaBb*Cc", 'B', 'A', "tBbAa*Cc", 'C'},        // only one is left to say that chapters begin pages
      {"AaBb*Cc", 'A', 'C', "BbAa*Cc", 'B'},          //
      {"AaBb*Cc", 'C', 'B', "Aa*CcBb", '!'},          // no empty page stays at the end
      {"AaBb*Cc*Dd", 'B', 'D', "Aa*Cc*Bb*Dd", 'C'},   // parted from another, it begins like most
      {"t*AaBbCc*Dd", 'A', 'C', "t*BbAaCc*Dd", 'B'},  // the page of a cover ends before any
  };
  for (const auto& [text, chapter, before, after, home] : moves) {
    TDoc doc;
    Write(doc, text);
    Move(doc, chapter, before);
    EXPECT_EQ(Read(doc), after);
    Move(doc, chapter, home);
    EXPECT_EQ(Read(doc), text) << after;
  }
}

TEST(MovedChapters, StayTextWhereTheirSectionHeldSeveral) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\header H\par}t\par\outlinelevel0 A\par\pard a\sect\sectd{\header I\par})"
                            R"(\outlinelevel0 B\par\pard b\par\outlinelevel0 C\par\pard c\par})"));
  // C stays in the second section when B goes to the end, so both sections still hold text.
  Move(doc, 'B', '!');
  EXPECT_EQ(doc.Sections.size(), 2u) << Outline(doc);
}
