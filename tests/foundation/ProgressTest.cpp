/*
 * Runs a thousand short nested scopes against a clock moved by hand and counts how often the host
 * is asked to begin showing progress.
 */
#include "foundation/core/Progress.h"

#include <gtest/gtest.h>

#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"

namespace {

uint64_t now = 0;

struct TShown : THost {
  TShown() { SetHost(this); }
  ~TShown() override { SetHost(nullptr); }
  void BeginProgress(int64_t maximum, std::u16string_view text) override { Times++; }
  int Times = 0;
};

}  // namespace

TEST(Progress, ManyShortPartsOfLongWorkAreNotShownOneByOne) {
  // Each part advances now by one, so the loop spans 1000 ms, and (1000 - 500) / 50 predicts about
  // 10 calls.
  const TValueScope clock(
      ProgressClock, +[] { return now; });
  TShown shown;
  const TProgressScope work(1000, u"Images");
  for (int part = 0; part < 1000; part++) {
    const TProgressScope picture(10, u"Image");
    now++;
    ReportProgress(5);
  }
  EXPECT_GT(shown.Times, 5);   // none in the first half second
  EXPECT_LT(shown.Times, 15);  // then one every 50 ms
}
