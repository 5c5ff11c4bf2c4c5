#include "editing/fields/FieldUpdate.h"

#include "document/model/FieldCodes.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/core/ValueScope.h"
#include "tests/editing/Thesis.h"

namespace {

constexpr const char* Stale =
    R"({\field{\*\fldinst DATE \\@ "yyyy"}{\fldrslt 1999}} {\field{\*\fldinst PAGEREF Le_roman_Upper}{\fldrslt 77}} )"
    R"({\field{\*\fldinst SEQ figure}{\fldrslt 4}}\page{\*\bkmkstart Le_roman_Upper}{\*\bkmkend Le_roman_Upper})"
    R"({\field{\*\fldinst PAGE \\* roman \\* Upper}{\fldrslt 1}}\par)";

TEST(FieldUpdate, ComesBeforePrintingUnlessSwitchedOff) {
  TThesis doc(Stale);
  {
    const TValueScope off(GeneralOptions.Flags, GeneralOptions.Flags & ~uint32_t{gfUpdateFieldsAtPrinting});
    UpdateFieldsForPrinting(doc);
    EXPECT_FALSE(doc.CanUndo());
  }
  doc.Act([&] { UpdateFieldsForPrinting(doc); });
  EXPECT_EQ(Text(doc).substr(4), u" 2 4\x08II|");
  EXPECT_FALSE(Text(doc).starts_with(u"1999"));
  UpdateFieldsForPrinting(doc);
  EXPECT_EQ(doc.UndoSteps.size(), 1u);
}

TEST(FieldUpdate, WritesTheResultsOfAParagraphTogether) {
  TThesis doc(
      R"(a{\b{\field{\*\fldinst PAGE}{\fldrslt 1234}}} b {\field{\*\fldinst TITLE}{\fldrslt x}} {\i{\field{\*\fldinst )"
      R"(PAGE}{\fldrslt 99}}} fin\par)");
  doc.Props.Title = u"Essai";
  const std::u16string before = Text(doc);
  doc.SetCaretAt(0, static_cast<int32_t>(before.find(u"fin")));
  doc.Act([&] { doc.Do.UpdateFields(doc.GetMainTextRange()); });
  EXPECT_EQ(Text(doc), u"a1 b Essai 1 fin|");
  EXPECT_EQ(doc.Caret, (TDocPos{0, 13}));
  EXPECT_EQ(doc.GetCharFormatAt({0, 2})[cpBold], 1);
  EXPECT_EQ(doc.GetCharFormatAt({0, 6})[cpBold], 0);
  EXPECT_EQ(doc.GetCharFormatAt({0, 12})[cpItalic], 1);
}

TEST(FieldUpdate, FollowsANewPageNumbering) {
  TThesis doc(Stale);
  doc.Act([&] { doc.Do.SetPageNumbering({pnArabic, 5}); });
  EXPECT_EQ(Text(doc), u"1999 6 4\x08VI|");
}

TEST(FieldUpdate, AnInsertedFieldThatCannotBeComputedSaysSo) {
  TThesis doc("\\par");
  doc.Do.InsertField(ftListNum);
  EXPECT_EQ(Text(doc), u"Aucun(e)|");
}

}  // namespace
