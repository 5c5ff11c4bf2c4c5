/*
 * Adds an envelope behind a letter and checks where its page, header and addresses end up, both in
 * the live document and in one loaded from its saved form. MakeEnvelope takes its look from
 * LoadEnvelopeStyles, and ReadEnvelope has to find the address again in the paragraphs that were
 * written. For a changed font, StoreEnvelopeStyles must run before the envelope is made.
 */
#include "editing/pages/Envelopes.h"

#include "document/layout/FieldResults.h"
#include "formats/addresses/EnvelopeStyles.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/ToolOptions.h"
#include "tests/editing/Thesis.h"

namespace {

const TEnvelope ToZoe{u"Zoé Petit\r\n75000 Paris\r\n\r\n", u"Jo Grand\r\nLyon"};

int32_t TopOf(TDocLayout& doc, int par) {
  const TLine& line = *doc.Pars[par]->Lines[0];
  return line.Box->GetTwipsOrigin({0, line.Top}, doc.GetPageOfLine(line)).y + doc.Pars[par]->SpaceBefore;
}

TEST(Envelopes, FollowTheLetterOnAPageOfTheirOwn) {
  TThesis first(
      R"(\aenddoc{\header En-t\'eate {\field{\*\fldinst NUMPAGES}{\fldrslt 7}}\par}Bonjour{\chftn}{\footnote\ftnalt\chftn  Fin.}\par Au revoir.\par)");
  first.Act([&] { MakeEnvelope(first, ToZoe, LoadEnvelopeStyles(), true); });
  TThesis saved(first.Saved());
  for (TThesis* doc : {&first, &saved}) {
    doc->PaginateAll();
    UpdatePageFields(*doc);
    ASSERT_EQ(doc->PageCount(), 2);
    EXPECT_EQ(FindPageOf(*doc, {doc->GetStoryStart(stEndnotes), 0}), 0);
    // The file says 7 and there are two pages now, but the envelope is not counted.
    EXPECT_EQ(doc->GetText(doc->GetFieldRange(*doc->Pages[0]->HeaderField), stPlain), u"En-tête 1 ");
    EXPECT_EQ(doc->GetText(doc->GetFieldRange(*doc->Pages[1]->HeaderField), stPlain), u" ");
    const TPageSetup& page = doc->Sections[1]->PageSetup;
    EXPECT_EQ(std::tuple(page.Width, page.Height, page.TextWidth(), page.TextHeight()),
              std::tuple(9184, 6463, 9184, 6463));
    // The first address is a tenth in, 9184 / 10 and 6463 / 10; the other begins half-way down,
    // 6463 / 2.
    EXPECT_EQ(doc->Pars[3]->Format[ppLeftIndent], 918);
    EXPECT_NEAR(TopOf(*doc, 2), 646, 1);
    EXPECT_NEAR(TopOf(*doc, 4), 3231, 1);
    EXPECT_EQ(ReadEnvelope(*doc, 2).value().Address, u"Zoé Petit\r\n75000 Paris");
    EXPECT_FALSE(ReadEnvelope(*doc, 0));
  }
}

TEST(Envelopes, TakeTheFontsThatWereStored) {
  const TValueScope damaged(EnvelopeOptions.AddrFont, std::string("{\\rtf1 sans styles}"));
  TStyleList sheet = LoadEnvelopeStyles();
  sheet[sheet.IndexOfId(siEnvelopeAddress)]->CharFormat[cpSize] = 40;
  StoreEnvelopeStyles(sheet);
  TThesis doc("\\par");
  doc.Act([&] { MakeEnvelope(doc, {u"Zoé"}, LoadEnvelopeStyles(), true); });
  // A blank document gets no second section: the address becomes its paragraph 0.
  EXPECT_EQ(doc.Sections.size(), 1u);
  EXPECT_EQ(doc.Pars[0]->GetPlainFormat(1)[cpSize], 40);
}

}  // namespace
