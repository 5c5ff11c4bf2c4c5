/*
 * Looks up built-in resources by type and name, and checks that icons drawn from them have the
 * size and colour asked for and that unknown names give empty results.
 */
#include "platform/Resources.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(Resources, AreFoundByTypeAndName) {
  const std::string_view icon = FindResource("icons22", "12120");
  EXPECT_TRUE(icon.find("<svg") != std::string_view::npos);
  // Comparing addresses shows that case doesn't matter in the type and that both calls reach the
  // same bytes.
  EXPECT_EQ(FindResource("ICONS22", "12120").data(), icon.data());
  EXPECT_EQ(FindResource("icons22", "").data(), nullptr);
  EXPECT_EQ(FindResource("zzz", "zzz").data(), nullptr);
  const auto names = ListResources("icons22");
  // The binary search relies on the names being sorted.
  EXPECT_TRUE(std::binary_search(names.begin(), names.end(), "12120"));
  // The start of a type's name is not enough.
  EXPECT_TRUE(ListResources("icons2").empty());
}

TEST(Resources, IconsAreSharpAtEverySize) {
  for (const int size : {1, 16, 20, 22, 24, 28, 33, 48}) {
    const TPicture32& icon = LoadIconPicture("12160", size, 0xFF0000);
    ASSERT_EQ(icon.Pixels.size(), static_cast<size_t>(size * size));
    if (size < 16) continue;
    // The line below the letter lies exactly on rows of pixels, in the colour that was asked for.
    EXPECT_GT(std::count(icon.Pixels.begin(), icon.Pixels.end(), 0xFFFF0000u), size / 2) << size;
  }
  EXPECT_TRUE(LoadIconPicture("no such icon", 16).IsEmpty());
  EXPECT_TRUE(LoadVectorPicture("no such type", "12120", 16, 16).IsEmpty());
}

}  // namespace
