/*
 * Splits a packed colour back into the red, green and blue it was made of.
 */
#include "platform/Types.h"

#include <gtest/gtest.h>

TEST(Types, ColoursKeepTheirParts) {
  COLORREF color = RGB(1, 2, 255);
  EXPECT_EQ(GetRValue(color), 1);
  EXPECT_EQ(GetGValue(color), 2);
  EXPECT_EQ(GetBValue(color), 255);
}
