#include "editing/fields/FieldUpdate.h"

#include "document/model/FieldCodes.h"
#include "editing/formatting/FormatRequests.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/Options.h"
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
