// Searches that are kept, and batches of replacements.
#include "proofing/SavedSearches.h"

#include <gtest/gtest.h>

#include "formats/Document.h"

namespace {

// Saves searches and reads them back, and runs batches of replacements on a two-letter document.
// TextOf gives the first paragraph without its mark.
std::u16string TextOf(TDoc& doc) { return doc.GetText(MakeParFragment(0, 0, doc.GetParLength(0) - 1)); }

TEST(SavedSearches, ComeBackWithTheirTextsOptionsAndFormats) {
  const TSearchCriteria find{u"<[a-z]@>\t%0041|\u00A0😀",
                             {{cpBold, 1}, {cpItalic, 0}, {cpLanguage, 0x409}},
                             {{ppAlignment, paLeft}},
                             u"Titre 1"};
  // "z" is set first but "Mots gras" is read first: the list comes back in order of name. The text
  // to find holds a tab, "%0041" and "|", which a careless way of storing would garble.
  SetSavedSearches({{u"z", {}, {}, 0}, {u"Mots gras", find, {.Text = u"\\1"}, ffWildcards}});
  const std::vector<TSavedSearch> read = GetSavedSearches();
  ASSERT_EQ(read.size(), 2u);
  EXPECT_EQ(read[0].Name, u"Mots gras");
  EXPECT_EQ(read[0].Flags, ffWildcards);
  EXPECT_EQ(read[0].Find.Text, find.Text);
  EXPECT_EQ(read[0].Find.CharFormat, find.CharFormat);
  EXPECT_EQ(read[0].Find.ParFormat, find.ParFormat);
  EXPECT_EQ(read[0].Find.Style, find.Style);
  EXPECT_EQ(read[0].Replace.Text, u"\\1");
  EXPECT_FALSE(read[0].Replace.HasFormat());
}

TEST(SavedSearches, ABatchIsOneStepOrNone) {
  TDoc doc;
  doc.LoadBytes("{\\rtf1 ab\\par}");
  SetBatches({{u"lot", {{u"a", u"b", 0}, {u"b", u"c", 0}}}});
  TBatch batch = GetBatches().at(0);
  // "ab" becomes "bb" by one replacement, then "cc" by two, hence 3.
  EXPECT_EQ(RunBatch(doc, batch).Replaced, 3);
  EXPECT_EQ(TextOf(doc), u"cc");
  doc.Undo();
  EXPECT_EQ(TextOf(doc), u"ab");

  for (const TBatchStep& bad : {TBatchStep{u"(", u"", ffWildcards}, TBatchStep{u"x", u"^z", 0}}) {
    batch.Steps.resize(3);
    batch.Steps[2] = bad;
    EXPECT_THROW(RunBatch(doc, batch), TPatternError);
    EXPECT_EQ(TextOf(doc), u"ab");
    // The two good steps in front must not run either, or the redo left by the undo above would be
    // gone.
    EXPECT_TRUE(doc.CanRedo());
  }
}

}  // namespace
