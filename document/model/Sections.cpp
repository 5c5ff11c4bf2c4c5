// Which section a paragraph belongs to, and which page setup governs it.
#include "document/model/Sections.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "foundation/settings/Options.h"

// Each section's break names it; the final one has none and gets the rest of the main text.
void TDocModel::UpdateSectionRanges() {
  if (!StateFlags[sfSectionRangesStale]) return;
  StateFlags.reset(sfSectionRangesStale);
  const int last = GetStoryEnd(stMainText);
  size_t found = 0;
  int first = 0;
  const auto close = [&](int lastPar) {
    TSection& section = *Sections[found];
    section.Index = static_cast<int32_t>(found++);
    section.FirstPar = first;
    section.LastPar = lastPar;
    first = lastPar + 1;
  };
  for (int par = 0; par <= last && found + 1 < Sections.size(); par++) {
    const TSection* section = Pars[par]->EndsWithMark(scSectionBreak) ? Pars[par]->GetSectionBreak() : nullptr;
    if (!section) continue;
    const auto place = std::find_if(Sections.begin() + static_cast<ptrdiff_t>(found), Sections.end() - 1,
                                    [&](const auto& s) { return s.get() == section; });
    if (place == Sections.end() - 1) continue;
    std::rotate(Sections.begin() + static_cast<ptrdiff_t>(found), place, place + 1);
    close(par);
  }
  // Sections whose break is not in the text cover nothing, and stand in front of the final one.
  while (found + 1 < Sections.size()) close(first - 1);
  close(last);
}

TSection* TDocModel::GetSection(int par) {
  UpdateSectionRanges();
  if (StateFlags[sfSectionGeometryStale]) {
    StateFlags.reset(sfSectionGeometryStale);
    const TSection* governing = nullptr;  // GetPageSetupSection of each, without looking back each time
    bool continues = false;
    for (const auto& section : Sections) {
      if (!continues) governing = section.get();
      continues = section->Format.BreakKind == sbContinuous;
      FitColumnsToTextWidth(section->Format, governing->PageSetup);
    }
  }
  if (Sections.size() == 1) return Sections[0].get();

  const TStory story = GetStory(par);
  if (story == stFootnotes || story == stEndnotes) {
    const bool atEnd = story == stEndnotes && Sections[0]->EndnoteOptions.Position == npDocumentEnd;
    if (IsDraft() || atEnd) return GetSection(GetStoryEnd(stMainText));
    const TField* note = FindMarkOfKind({par, 0}, fkNote);
    if (!note || !note->Related) return Sections.back().get();
    const int reference = GetFieldRange(*note->Related).Start.Par;
    return GetStory(reference) == stMainText ? GetSection(reference) : Sections.back().get();
  }
  if (story == stHeadersFooters) {
    const bool edited = EditedField && PosInFragmentClosed({par, 0}, GetEditedFieldRange());
    return edited ? GetPageSection(EditedPage) : Sections.back().get();
  }
  const auto next = std::upper_bound(Sections.begin(), Sections.end(), par,
                                     [](int p, const auto& section) { return p < section->FirstPar; });
  // A section without paragraphs begins where the next one does.
  return next == Sections.begin() ? Sections[0].get() : (next - 1)->get();
}

TSection* TDocModel::GetPageSetupSection(int par) { return GetPageSetupSection(*GetSection(par)); }

TSection* TDocModel::GetPageSetupSection(const TSection& section) {
  size_t index = static_cast<size_t>(section.Index);
  if (index >= Sections.size()) index = Sections.size() - 1;
  while (index > 0 && Sections[index - 1]->Format.BreakKind == sbContinuous) index--;
  return Sections[index].get();
}

TList<TSection*> TDocModel::GetRangeSections(const TFragment& range) {
  TList<TSection*> sections;
  const int last = std::min(range.End.Par, GetStoryEnd(stMainText));
  for (int par = range.Start.Par; par <= last;) {
    TSection* section = GetSection(par);
    sections.Add(section);
    par = std::max(par, section->LastPar) + 1;
  }
  return sections;
}

TList<TSection*> TDocModel::GetFragmentSections(const TCompoundFragment& fragments) {
  TList<TSection*> sections;
  for (const TFragment& fragment : fragments) {
    if (fragment.Start.Par > GetStoryEnd(stMainText)) {
      TSection* section = GetSection(fragment.Start.Par);
      if (!sections.Contains(section)) sections.Add(section);
    }
    for (TSection* section : GetRangeSections(fragment)) {
      if (!sections.Contains(section)) sections.Add(section);
    }
  }
  return sections;
}

TFragment TDocModel::GetPageSetupGroupRange(const TFragment& range) {
  TFragment group = range;
  group.Start.Par = GetPageSetupSection(range.Start.Par)->FirstPar;
  size_t last = static_cast<size_t>(GetSection(range.End.Par)->Index);
  while (last + 1 < Sections.size() && Sections[last]->Format.BreakKind == sbContinuous) last++;
  group.End.Par = Sections[last]->LastPar;
  return group;
}

TSectionFormat TDocModel::GetCommonSectionFormat() {
  if (!HasSelection()) return GetSection(Caret.Par)->Format;
  const TList<TSection*> sections = GetFragmentSections(Selection);
  TSectionFormat common = sections[0]->Format;
  for (const TSection* section : sections) {
    const TSectionFormat& other = section->Format;
    if (other.ColumnCount != common.ColumnCount || other.ColumnSpacing != common.ColumnSpacing ||
        other.Columns != common.Columns) {
      common.ColumnCount = Unset;
    }
    if (other.SeparatorLine != common.SeparatorLine) common.SeparatorLine = Unset;
    if (other.EqualWidth != common.EqualWidth) common.EqualWidth = Unset;
  }
  return common;
}

TPageSetup TDocModel::GetCommonPageSetup() {
  using S = TPageSetup;
  TPageSetup common = GetPageSetupSection(GetFirstSelectedPar())->PageSetup;
  for (const TSection* section : GetFragmentSections(NewSelectionFragment())) {
    const TPageSetup& other = GetPageSetupSection(*section)->PageSetup;
    for (const auto member :
         {&S::Width, &S::Height, &S::Landscape, &S::Left, &S::Right, &S::Top, &S::Bottom, &S::HeaderDistance,
          &S::FooterDistance, &S::TitlePage, &S::NoEndnotes, &S::LineNumberInterval, &S::LineNumberDistance,
          &S::LineNumberStart, &S::LineNumberRestart}) {
      if (common.*member != other.*member) common.*member = Unset;
    }
  }
  return common;
}

const std::array<const char*, ApplyScopeCount> ApplyScopeNames = {
    "à tout le document", "à partir de ce point", "à la sélection", "à cette section", "aux sections sélectionnées"};

std::vector<TApplyScope> TDocModel::GetApplyScopes(unsigned allowed, TApplyScope& preferred) {
  std::vector<TApplyScope> scopes;
  if (HasSelection()) {
    const bool severalSections = GetFragmentSections(Selection).Count() > 1;
    if (severalSections) allowed &= ~(1u << apSelection);
    const bool all = Selection.Count() == 1 && Selection[0] == GetMainTextRange();
    if (GetStory(Selection.Last().End.Par) == stMainText && !all) scopes.push_back(apSelection);
    if (Sections.size() > 1) scopes.push_back(severalSections ? apSelectedSections : apThisSection);
  } else {
    if (Sections.size() > 1) scopes.push_back(apThisSection);
    if (Caret != TDocPos{} && GetStory(Caret.Par) == stMainText) scopes.push_back(apFromHere);
  }
  scopes.push_back(apWholeDocument);
  preferred = apWholeDocument;
  for (size_t i = scopes.size(); i-- > 0;) {
    if (allowed >> scopes[i] & 1) preferred = scopes[i];
  }
  return scopes;
}

bool TDocModel::IsParDimmed(int par) const {
  if (StateFlags[sfOffscreen] || PrintPreview || !(GeneralOptions.FlagsDOn & goDimInactiveHeaders)) return false;
  return (GetStory(par) == stHeadersFooters) == (EditedField == nullptr);
}
