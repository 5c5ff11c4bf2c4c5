/*
 * Checks that a handle stops leading to an object once that object is gone, even after many others
 * have come.
 */
#include "foundation/containers/Handles.h"

#include <gtest/gtest.h>

#include <memory>

TEST(Handles, AReleasedHandleNamesNothingEvenWhenItsPlaceIsTaken) {
  struct Thing : THandled<Thing> {};
  auto first = std::make_unique<Thing>();
  const uint32_t old = first->Handle();
  EXPECT_EQ(Thing::FromHandle(old), first.get());
  EXPECT_EQ(Thing::FromHandle(0), nullptr);
  for (int i = 0; i < 300; i++) {
    // The new object is made before the old one is destroyed, so for a moment both need a place.
    first = std::make_unique<Thing>();
    EXPECT_GT(static_cast<int32_t>(first->Handle()), 0);
    if (i < 100) {
      EXPECT_EQ(Thing::FromHandle(old), nullptr);
    }
  }
  const Thing copy = *first;
  // Copying an object does not copy its handle.
  EXPECT_NE(copy.Handle(), first->Handle());
  EXPECT_EQ(Thing::FromHandle(0x7FFFFFFF), nullptr);
}
