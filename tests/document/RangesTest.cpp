/*
 * Checks the range arithmetic of document fragments: comparing positions, taking what just one of
 * two ranges covers, merging and cutting lists, and moving ranges when the text under them is
 * replaced. Make collects offset pairs of paragraph 0 into a list, the operation under test
 * changes that list in place, and Show writes it out for one readable comparison. Show prints
 * offsets without their paragraphs, so checks that span paragraphs compare the fragments
 * themselves.
 */
#include <gtest/gtest.h>

#include "document/model/Fragments.h"
#include "tests/helpers/PrintPositions.h"

namespace {

// Ranges of one paragraph, "0-5 7-9".
std::string Show(const TCompoundFragment& fragments) {
  std::string text;
  for (const TFragment& f : fragments) {
    text += (text.empty() ? "" : " ") + std::to_string(f.Start.Offset) + "-" + std::to_string(f.End.Offset);
  }
  return text;
}

TCompoundFragment Make(std::initializer_list<std::pair<int, int>> ranges) {
  TCompoundFragment fragments;
  for (auto [from, to] : ranges) fragments.Gather(MakeParFragment(0, from, to));
  return fragments;
}

}  // namespace

TEST(Ranges, HintsDoNotCount) {
  EXPECT_EQ((TDocPos{3, 10, 5, 2}), (TDocPos{3, 10}));
  EXPECT_LT((TDocPos{3, 10, 5, 2}), (TDocPos{4, 0}));
}

TEST(Ranges, XorIsWhatOnlyOneCovers) {
  struct {
    int a1, a2, b1, b2;
    std::string pieces;
  } cases[] = {
      {0, 5, 2, 5, "0-2"}, {0, 9, 2, 5, "0-2 5-9"}, {0, 3, 5, 9, "0-3 5-9"}, {0, 3, 7, 7, "0-3"},
      {0, 9, 0, 5, "5-9"}, {0, 6, 4, 9, "0-4 6-9"}, {4, 9, 0, 6, "0-4 6-9"}, {0, 3, 3, 9, "0-3 3-9"},
      {2, 2, 5, 5, ""},    {1, 4, 1, 4, ""},
  };
  for (const auto& c : cases) {
    TFragment pieces[2];
    const int count =
        XorFragments(pieces[0], pieces[1], MakeParFragment(0, c.a1, c.a2), MakeParFragment(0, c.b1, c.b2));
    std::string text;
    for (int i = 0; i < count; i++) text += (i ? " " : "") + Show(pieces[i]);
    EXPECT_EQ(text, c.pieces);
  }
}

TEST(Ranges, NormalizeAndSubtract) {
  // Touching ranges join whatever their order, 0-5 and 5-9 to 0-9, and the empty 12-12 drops out.
  TCompoundFragment f = Make({{5, 9}, {0, 5}, {12, 12}, {20, 22}});
  f.Normalize();
  EXPECT_EQ(Show(f), "0-9 20-22");
  f.Subtract(Make({{3, 5}, {21, 30}}));
  EXPECT_EQ(Show(f), "0-3 5-9 20-21");
  f.Subtract(MakeParFragment(0, 0, 99));
  EXPECT_TRUE(f.IsCaretOnly());
}

TEST(Ranges, FollowTheirTextThroughAnEdit) {
  TCompoundFragment f = Make({{2, 4}, {6, 10}});
  // The end 10 moves back by two to 8; the start 6 lay in the replaced text, so both ranges come
  // out as one.
  f.ShiftInPar({0, 4}, 3, 1);  // three characters behind 4 became one
  EXPECT_EQ(Show(f), "2-8");
  const TFragment before = MakeFragment(0, 1, 0, 2), after = MakeFragment(2, 1, 2, 2);
  f = before;
  for (const TFragment& range : {MakeParFragment(1, 0, 2), MakeParFragment(1, 5, 9), after}) f.Add(range);
  TCompoundFragment rest = before;
  rest.Add(MakeParFragment(1, 1, 5));
  rest.Add(after);
  f.ShiftInPar({1, 0}, 4, 0);  // the range inside is gone, those of other paragraphs stay
  EXPECT_EQ(f, rest);
  f = Make({{0, 9}});
  f.AdjustForReplace(MakeParFragment(0, 2, 5), MakeParFragment(0, 2, 4));
  EXPECT_EQ(Show(f), "0-8");
  f = Make({{2, 2}});
  // A caret where the replacement begins grows to cover the new text.
  f.AdjustForReplace(MakeParFragment(0, 2, 5), MakeParFragment(0, 2, 4));
  EXPECT_EQ(Show(f), "2-4");
  f = MakeFragment(3, 1, 5, 2);
  // What followed 3:0 now follows 1:4, so 3:1 becomes 1:5, while 5:2 only changes its paragraph.
  f.AdjustForReplace(MakeFragment(1, 4, 3, 0), MakeFragment(1, 4, 1, 4));
  EXPECT_EQ(f[0], MakeFragment(1, 5, 3, 2));
}
