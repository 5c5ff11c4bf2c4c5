// Which section a paragraph belongs to, and which page setup governs it.
#include "document/model/Sections.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/PageMeasures.h"
#include "document/model/StateFlags.h"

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

namespace {

// Its text begins a page of its own behind a continuous break too, and may want another one than those before it.
bool BeginsOtherPages(const TDocModel& doc, const TSection& section, const TSection& governing) {
  return section.FirstPar <= section.LastPar && doc.Pars[section.FirstPar]->Format[ppPageBreakBefore] == 1 &&
         HaveOtherMeasures(section.PageSetup, governing.PageSetup);
}

}  // namespace

TSection* TDocModel::GetSection(int par) {
  UpdateSectionRanges();
  if (StateFlags[sfSectionGeometryStale]) {
    StateFlags.reset(sfSectionGeometryStale);
    const TSection* governing = nullptr;  // GetPageSetupSection of each, without looking back each time
    bool continues = false;
    for (const auto& section : Sections) {
      if (!continues || BeginsOtherPages(*this, *section, *governing)) governing = section.get();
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
  if (story == stHeadersFooters) return GetHeaderSection(par);
  const auto next = std::upper_bound(Sections.begin(), Sections.end(), par,
                                     [](int p, const auto& section) { return p < section->FirstPar; });
  // A section without paragraphs begins where the next one does.
  return next == Sections.begin() ? Sections[0].get() : (next - 1)->get();
}

TField* TSection::GetShownHeader(size_t slot) const {
  return HeaderFooters[slot] ? HeaderFooters[slot] : GetInheritedHeader(slot);
}

TField* TSection::GetInheritedHeader(size_t slot) const {
  bool withinAnnex = IsAnnex;
  for (auto index = static_cast<size_t>(Index); index-- > 0;) {
    const TSection& before = *Doc->Sections[index];
    withinAnnex = withinAnnex && before.IsAnnex;
    const bool counts = withinAnnex || !before.IsAnnex || index == 0;  // there is always one to go on with
    if (before.HeaderFooters[slot] && counts) return before.HeaderFooters[slot];
  }
  return nullptr;
}

TSection* TDocModel::GetPageSetupSection(int par) { return GetPageSetupSection(*GetSection(par)); }

TSection* TDocModel::GetPageSetupSection(const TSection& section) {
  UpdateSectionRanges();
  const size_t last = std::min(static_cast<size_t>(section.Index), Sections.size() - 1);
  size_t governing = last;
  while (governing > 0 && Sections[governing - 1]->Format.BreakKind == sbContinuous) governing--;
  for (size_t i = governing + 1; i <= last; i++) {
    if (BeginsOtherPages(*this, *Sections[i], *Sections[governing])) governing = i;
  }
  return Sections[governing].get();
}
