#include "formats/paste/FilePages.h"

#include <algorithm>
#include <cstdlib>

#include "editing/pages/SectionHeaders.h"

namespace {

const TPageSetup& PagesOf(TDoc& doc, const TSection& section) { return doc.GetPageSetupSection(section)->PageSetup; }

// A file with one kind of pages is text for any paper and margins, as long as it lies the same way.
bool Differ(const TPageSetup& a, const TPageSetup& b, bool onlyTurned) {
  if (onlyTurned) return (a.Width > a.Height) != (b.Width > b.Height);
  constexpr int32_t Rounding = 20;
  const auto differs = [&](int32_t TPageSetup::*measure) { return std::abs(a.*measure - b.*measure) > Rounding; };
  return std::ranges::any_of(
      std::initializer_list<int32_t TPageSetup::*>{&TPageSetup::Width, &TPageSetup::Height, &TPageSetup::Left,
                                                   &TPageSetup::Right, &TPageSetup::Top, &TPageSetup::Bottom},
      differs);
}

bool HasHeaders(TDocFiles& doc) {
  const auto hasText = [&](const TField* header) {
    const TFragment range = header ? doc.GetFieldRange(*header) : TFragment();
    return header && (range.End > TDocPos{range.Start.Par + 1, 0} || doc.GetText(range, stCodes) != u"^p");
  };
  return std::ranges::any_of(doc.Sections,
                             [&](const auto& s) { return std::ranges::any_of(s->HeaderFooters, hasText); });
}

// The file's text ends with a break, and nothing behind it.
void EndWithBreak(TDoc& file) {
  const int last = file.GetStoryEnd(stMainText);
  file.InsertSectionBreak(sbNextPage, {last, file.GetParLength(last) - 1});
  file.SetParContent(last + 1, {});
}

// What comes in at the caret begins a section there when its pages differ, or when there are headers.
void BeginSectionAtCaret(TDocFiles& doc, bool pagesDiffer) {
  TDocPos pos = doc.GetSelStartPos();
  if (doc.HasSelection()) {
    doc.ReplaceText(doc.Selection[0], u"");
    pos = doc.Caret;
    doc.Selection.Reset();
  }
  const int textEnd = doc.GetStoryEnd(stMainText);
  if (pos.Offset > 0 && pos.Offset == doc.GetParLength(pos.Par) - 1 && pos.Par < textEnd) pos = {pos.Par + 1, 0};
  doc.UpdateSectionRanges();
  const bool apart = pagesDiffer || HasHeaders(doc);
  if (apart && (pos.Offset > 0 || pos.Par > doc.GetSection(pos.Par)->FirstPar)) {
    doc.InsertSectionBreak(sbNextPage, pos);
    pos = {pos.Par + 1, 0};
  }
  doc.Caret = pos;
}

// The text of the last section that comes in joins the one behind, without its headers.
void KeepHeadersBehind(TDocFiles& doc, TDoc& inserted) {
  if (!HasHeaders(doc) && !HasHeaders(inserted)) return;
  KeepShownHeaders(doc, *doc.GetSection(doc.Caret.Par), [&](size_t slot) {
    return std::any_of(inserted.Sections.begin(), inserted.Sections.end() - 1,
                       [&](const auto& section) { return section->HeaderFooters[slot]; });
  });
}

}  // namespace

bool KeepPagesApart(TDocFiles& doc, TDoc& file) {
  const TDocPos place = doc.GetSelStartPos();
  if (doc.GetStory(place.Par) != stMainText || doc.IsInTable(place.Par)) return false;
  file.UpdateSectionRanges();
  doc.UpdateSectionRanges();
  const TPageSetup here = doc.GetPageSetupSection(*doc.GetSection(place.Par))->PageSetup;
  const bool single = file.Sections.size() == 1;
  const bool first = Differ(PagesOf(file, *file.Sections.front()), here, single);
  const bool last = Differ(PagesOf(file, *file.Sections.back()), here, single);
  if (!first && !last) return false;

  BeginSectionAtCaret(doc, first);
  const int par = doc.Caret.Par;
  if (par == doc.GetStoryEnd(stMainText) && doc.GetParLength(par) == 1) return last;
  if (last) EndWithBreak(file);
  KeepHeadersBehind(doc, file);
  return false;
}

void KeepPagesInFront(TDocFiles& doc, TDoc& pasted) {
  const TDocPos place = doc.GetSelStartPos();
  if (pasted.Sections.size() == 1 || doc.GetStory(place.Par) != stMainText || doc.IsInTable(place.Par)) return;
  doc.UpdateSectionRanges();
  const TPageSetup& here = doc.GetPageSetupSection(*doc.GetSection(place.Par))->PageSetup;
  if (!Differ(PagesOf(pasted, *pasted.Sections.front()), here, false)) return;
  BeginSectionAtCaret(doc, true);
  KeepHeadersBehind(doc, pasted);
}
