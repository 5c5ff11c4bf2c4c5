#include "formats/paste/LinesAroundPlace.h"

#include "editing/pages/SectionHeaders.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// Each letter has a section with a header of its own, and an empty line above its title.
std::string WriteLetters(std::string_view letters) {
  std::string text;
  for (const char letter : letters) {
    text += text.empty() ? R"({\rtf1)" : R"(\sect)";
    text += std::string(R"(\sectd{\header )") + letter + R"(\par}\pard\par\outlinelevel0 )" + letter + R"(\par\pard x)";
  }
  return text + R"(\par})";
}

// With the headers of the pages: "(A)_A x|(B)_B x".
std::string ReadPages(TDoc& doc) {
  std::string pages;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    const TSection& section = *doc.GetSection(par);
    if (section.FirstPar == par)
      pages += "(" + WideToUtf8(GetHeaderLook(doc, section.GetShownHeader(hsHeader)).Text) + ")";
    if (doc.GetParLength(par) == 1) pages += '_';
    for (const char16_t c : doc.Pars[par]->GetText()) {
      if (c > u' ') pages += static_cast<char>(c);
    }
  }
  return pages;
}

}  // namespace

TEST(LinesAroundPlace, LetterAndLineComeToPagesOfTheirOwn) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "lettre.rtf");
  SaveFileBytes(name, WriteLetters("D"));
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(WriteLetters("ABC")));
  const std::string before = ReadPages(doc);
  const auto goBack = [&] {
    EXPECT_EQ(doc.UndoSteps.size(), 1u);
    doc.Undo();
    EXPECT_EQ(ReadPages(doc), before);
  };
  const struct {
    TDocPos Place;
    const char* After;
  } places[] = {{{3, 0}, "(A)_Ax(D)_Dx(B)_Bx(C)_Cx"},  // on the line above the title
                {{4, 0}, "(A)_Ax(D)_Dx(B)_Bx(C)_Cx"},
                {{5, 1}, "(A)_Ax(B)_Bx(D)_Dx(C)_Cx"},
                {{8, 1}, "(A)_Ax(B)_Bx(C)_Cx(D)_Dx"}};
  for (const auto& [place, after] : places) {
    doc.SetCaretAt(place.Par, place.Offset);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
    EXPECT_EQ(ReadPages(doc), after) << place.Par;
    goBack();
  }
  doc.Select({{0, 0}, {3, 0}});
  CopySelectionTo(doc, {8, 1}, true);
  EXPECT_EQ(ReadPages(doc), "(B)_Bx(C)_Cx(A)_Ax");
  goBack();
}

// Also one that Enter has left in front of the title, and that looks like it.
TEST(LinesAroundPlace, ALineThatWasMadeForTheLetterGoes) {
  for (const std::string line : {R"(\pard\par)", R"(\pard\outlinelevel0\par)"}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadBytes(R"({\rtf1)" + line + R"(\outlinelevel0 A\par\pard x\page\par\outlinelevel0 B\par\pard x\par})"));
    ASSERT_TRUE(Paste(doc, TPasteData::FromRtf(R"({\rtf1\outlinelevel0 D\par\pard x\par})")));
    EXPECT_EQ(Outline(doc), "D¶x¶*¶A¶x*¶B¶x¶") << line;
  }
}
