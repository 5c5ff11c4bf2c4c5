// The sections that the selection or a range touches, and what they have in common.
#pragma once

#include "document/view/DocView.h"

TList<TSection*> GetRangeSections(TDocModel& doc, const TFragment& range);
TList<TSection*> GetFragmentSections(TDocModel& doc, const TCompoundFragment& fragments);
// The sections that number the selected pages, which others may continue; while a header is edited, that of its page.
TList<TSection*> GetNumberedSections(TDocView& doc);
TFragment GetPageSetupGroupRange(TDocModel& doc, const TFragment& range);

const TPageSetup& GetCaretPageSetup(TDocView& doc);
// What differs between the selected sections is unset.
TSectionFormat GetCommonSectionFormat(TDocView& doc);
TPageSetup GetCommonPageSetup(TDocView& doc);
// The scopes to offer, in order, and the one to propose: the first whose bit is set in allowed.
std::vector<TApplyScope> GetApplyScopes(TDocView& doc, unsigned allowed, TApplyScope& preferred);
