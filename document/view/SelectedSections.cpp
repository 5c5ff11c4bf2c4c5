/*
 * Finds the sections that a range or the selection touches and merges their formats into one, in
 * which a value that differs becomes Unset. Page setup is reached through GetPageSetupSection and
 * not read from the touched section, since several sections can share the setup of one. Where
 * nothing is selected, the merging functions work on the caret's place. GetApplyScopes builds on
 * the same section lists to decide where a change can be applied.
 */
#include "document/view/SelectedSections.h"

#include <algorithm>

#include "document/view/SelectionQueries.h"

const std::array<const char*, ApplyScopeCount> ApplyScopeNames = {
    "à tout le document", "à partir de ce point", "à la sélection", "à cette section", "aux sections sélectionnées"};

const TPageSetup& GetCaretPageSetup(TDocView& doc) { return doc.GetPageSetupSection(doc.Caret.Par)->PageSetup; }

TList<TSection*> GetRangeSections(TDocModel& doc, const TFragment& range) {
  TList<TSection*> sections;
  // Cut at the end of the main text, so a range that starts behind it gives an empty list;
  // GetFragmentSections handles such starts itself.
  const int last = std::min(range.End.Par, doc.GetStoryEnd(stMainText));
  for (int par = range.Start.Par; par <= last;) {
    TSection* section = doc.GetSection(par);
    sections.Add(section);
    // The maximum makes par grow by at least one each time, so the loop ends even where LastPar
    // lies before par.
    par = std::max(par, section->LastPar) + 1;
  }
  return sections;
}

TList<TSection*> GetFragmentSections(TDocModel& doc, const TCompoundFragment& fragments) {
  TList<TSection*> sections;
  for (const TFragment& fragment : fragments) {
    if (fragment.Start.Par > doc.GetStoryEnd(stMainText)) {
      TSection* section = doc.GetSection(fragment.Start.Par);
      if (!sections.Contains(section)) sections.Add(section);
    }
    for (TSection* section : GetRangeSections(doc, fragment)) {
      if (!sections.Contains(section)) sections.Add(section);
    }
  }
  return sections;
}

TList<TSection*> GetNumberedSections(TDocView& doc) {
  if (doc.EditedField) return {doc.GetPageSection(doc.EditedPage)};
  TList<TSection*> sections;
  for (const TSection* section : GetFragmentSections(doc, NewSelectionFragment(doc))) {
    TSection* pages = doc.GetPageSetupSection(*section);
    if (!sections.Contains(pages)) sections.Add(pages);
  }
  return sections;
}

TFragment GetPageSetupGroupRange(TDocModel& doc, const TFragment& range) {
  TFragment group = range;
  group.Start.Par = doc.GetPageSetupSection(range.Start.Par)->FirstPar;
  const TSection* governing = doc.GetPageSetupSection(range.End.Par);
  // The group grows over the following sections that share the setup. If sections 3 and 4 continue
  // section 2 and the range ends in 3, last goes from 3 to 4 and the group ends with section 4.
  size_t last = static_cast<size_t>(doc.GetSection(range.End.Par)->Index);
  while (last + 1 < doc.Sections.size() && doc.GetPageSetupSection(*doc.Sections[last + 1]) == governing) last++;
  group.End.Par = doc.Sections[last]->LastPar;
  return group;
}

TSectionFormat GetCommonSectionFormat(TDocView& doc) {
  if (!doc.HasSelection()) return doc.GetSection(doc.Caret.Par)->Format;
  const TList<TSection*> sections = GetFragmentSections(doc, doc.Selection);
  TSectionFormat common = sections[0]->Format;
  for (const TSection* section : sections) {
    const TSectionFormat& other = section->Format;
    // A difference in number, spacing or widths is recorded in ColumnCount alone, so callers must
    // test it before they use the other column values.
    if (other.ColumnCount != common.ColumnCount || other.ColumnSpacing != common.ColumnSpacing ||
        other.Columns != common.Columns) {
      common.ColumnCount = Unset;
    }
    if (other.SeparatorLine != common.SeparatorLine) common.SeparatorLine = Unset;
    if (other.EqualWidth != common.EqualWidth) common.EqualWidth = Unset;
  }
  return common;
}

TPageSetup GetCommonPageSetup(TDocView& doc) {
  using S = TPageSetup;
  TPageSetup common = doc.GetPageSetupSection(GetFirstSelectedPar(doc))->PageSetup;
  for (const TSection* section : GetFragmentSections(doc, NewSelectionFragment(doc))) {
    const TPageSetup& other = doc.GetPageSetupSection(*section)->PageSetup;
    for (const auto member :
         {&S::Width, &S::Height, &S::Landscape, &S::Left, &S::Right, &S::Top, &S::Bottom, &S::HeaderDistance,
          &S::FooterDistance, &S::TitlePage, &S::NoEndnotes, &S::LineNumberInterval, &S::LineNumberDistance,
          &S::LineNumberStart, &S::LineNumberRestart}) {
      if (common.*member != other.*member) common.*member = Unset;
    }
  }
  return common;
}

std::vector<TApplyScope> GetApplyScopes(TDocView& doc, unsigned allowed, TApplyScope& preferred) {
  std::vector<TApplyScope> scopes;
  if (doc.HasSelection()) {
    const bool severalSections = GetFragmentSections(doc, doc.Selection).Count() > 1;
    // This affects the proposal alone: the selection can still be offered below, but its cleared
    // bit keeps it from being preferred.
    if (severalSections) allowed &= ~(1u << apSelection);
    const bool all = doc.Selection.Count() == 1 && doc.Selection[0] == doc.GetMainTextRange();
    if (doc.GetStory(doc.Selection.Last().End.Par) == stMainText && !all) scopes.push_back(apSelection);
    if (doc.Sections.size() > 1) scopes.push_back(severalSections ? apSelectedSections : apThisSection);
  } else {
    if (doc.Sections.size() > 1) scopes.push_back(apThisSection);
    if (doc.Caret != TDocPos{} && doc.GetStory(doc.Caret.Par) == stMainText) scopes.push_back(apFromHere);
  }
  scopes.push_back(apWholeDocument);
  preferred = apWholeDocument;
  // Runs backwards so that the earliest allowed scope is written last and wins; without one the
  // whole document stays preferred.
  for (size_t i = scopes.size(); i-- > 0;) {
    if (allowed >> scopes[i] & 1) preferred = scopes[i];
  }
  return scopes;
}
