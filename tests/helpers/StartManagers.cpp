// Everything that draws or measures needs the managers.
#include <gtest/gtest.h>

#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"

namespace {

struct TManagers : testing::Environment {
  void SetUp() override {
    StartGraphics();
    InitGuiManagers();
  }
  void TearDown() override {
    DoneGuiManagers();
    StopGraphics();
  }
};
[[maybe_unused]] const auto* managers = testing::AddGlobalTestEnvironment(new TManagers);

}  // namespace
