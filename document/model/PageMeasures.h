#pragma once

struct TPageSetup;

bool HaveOtherMeasures(const TPageSetup& a, const TPageSetup& b);  // the paper or its margins, but for rounding
