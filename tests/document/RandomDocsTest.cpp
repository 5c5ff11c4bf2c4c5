// Documents with everything in them, at random. Whatever they say, they end up on pages: no crash, no endless layout,
// no paragraph lost; and what is laid out again after a change is what a fresh layout gives.
#include <gtest/gtest.h>

#include "document/layout/DocLayout.h"
#include "tests/helpers/RandomDoc.h"

namespace {

struct TShownDoc : TDocLayout {  // headings are collapsed only where somebody can open them again
  SIZE GetWindowSize() const override { return {1000, 700}; }
  bool HasWindow() const override { return true; }
};

void CheckBox(const TBox& box) {
  for (int i = 0; i < box.Lines.Count(); i++) {
    ASSERT_EQ(box.Lines[i]->Box, &box);
    ASSERT_EQ(box.Lines[i]->BoxIndex, i);
  }
  for (const TBox* child : box) {
    ASSERT_EQ(child->Parent, &box);
    ASSERT_EQ(child->Page, box.Page);
    ASSERT_NO_FATAL_FAILURE(CheckBox(*child));
  }
}

void CheckLayout(TDocLayout& doc) {
  ASSERT_TRUE(doc.StateFlags[sfPaginated]);
  for (const auto& page : doc.Pages) ASSERT_NO_FATAL_FAILURE(CheckBox(*page));
  for (int i = 0; i < doc.GetStoryStart(stHeadersFooters); i++) {
    int first, last;
    if (doc.FindCollapsedRange(i, first, last) || doc.IsHiddenNotePar(i)) continue;
    ASSERT_TRUE(doc.IsParPlacedToEnd(i)) << "paragraph " << i << " of " << doc.Pars.Count() << " in story "
                                         << int{doc.GetStory(i)};
    int32_t end = 0;
    for (const TLine* line : doc.Pars[i]->Lines) {
      ASSERT_EQ(line->FirstChar, end);
      end = line->EndChar();
    }
    ASSERT_EQ(end, doc.GetParLength(i));
  }
}

}  // namespace

TEST(RandomDocs, AllArePaginated) {
  for (unsigned seed = 0; seed < 1000; seed++) {
    SCOPED_TRACE(seed);
    TRandomDoc<TShownDoc> random(seed);
    random.doc.PaginateAll();
    ASSERT_NO_FATAL_FAILURE(CheckLayout(random.doc));
  }
}

// After typing here and there, the pages are those that a fresh layout makes.
TEST(RandomDocs, ChangesLeaveNothingStale) {
  for (unsigned seed = 0; seed < 200; seed++) {
    SCOPED_TRACE(seed);
    TRandomDoc<TShownDoc> random(seed);
    TDocLayout& doc = random.doc;
    TDocPos pos{random.Number(0, doc.GetStoryEnd(stMainText)), 0};
    doc.LocatePos(pos);
    doc.PaginateAll();
    for (int edit = 0; edit < 4; edit++) {
      TPar& par = *doc.Pars[random.Number(0, doc.GetStoryEnd(stMainText))];
      if (par.EndsWithMark(scRowEnd)) continue;
      TContent text;
      text.AddText(random.Chance(2) ? u"i" : random.Words());
      par.Content.Insert(par.CharToUnit(random.Number(0, par.Length() - 1)), text);
      doc.ParChanged(par);
      if (doc.PostActions.FirstPage != TPostActions::None) doc.Paginate(doc.PostActions.FirstPage, INT_MAX - 1);
      doc.PostActions.Reset();
    }
    const std::string changed = doc.DumpPages();
    doc.FreeLayout();
    doc.PaginateAll();
    const std::string fresh = doc.DumpPages();
    const size_t where = static_cast<size_t>(
        std::mismatch(changed.begin(), changed.end(), fresh.begin(), fresh.end()).first - changed.begin());
    const size_t line = changed.rfind('\n', where) + 1;
    ASSERT_EQ(changed.substr(line, 300), fresh.substr(std::min(line, fresh.size()), 300))
        << "at " << where << " of " << fresh.size();
  }
}
