#pragma once

struct TPageSetup;

bool HaveOtherPaper(const TPageSetup& a, const TPageSetup& b);     // its size, but for rounding
bool HaveOtherMeasures(const TPageSetup& a, const TPageSetup& b);  // or other margins
bool LieOtherwise(const TPageSetup& a, const TPageSetup& b);       // one is wide, the other high
