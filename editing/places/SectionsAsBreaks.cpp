/*
 * Exchanges section breaks in front of headings for page breaks and back, so that chapters can
 * change places in between. The sections have to be listed first, while they still exist. After
 * the move they are made again from that list and the new order of the headings, wherever a page
 * break is found right before the end mark of the paragraph above.
 */
#include "editing/places/SectionsAsBreaks.h"

#include <algorithm>

#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/Guests.h"
#include "editing/text/JoinedSections.h"
#include "editing/undo/ParMarks.h"

namespace {

// Of the headings behind the first one, in front of which a cover may end.
std::set<int> FindSections(TDocEditing& doc, const std::vector<THeading>& headings) {
  // One such section is enough for nothing to be found at all. The last may have any break kind,
  // and the first may set a page number.
  const auto isOther = [&](const auto& section) {
    const bool runsOn = section != doc.Sections.back() && section->Format.BreakKind != sbNextPage;
    const bool isCounted = section != doc.Sections.front() && section->PageNumberStart >= 0;
    return runsOn || isCounted || section->PageSetup.TitlePage == 1 || &GetHome(doc, *section) != section.get() ||
           !LookAlike(doc, *doc.Sections[0], *section);
  };
  std::set<int> found;
  if (std::ranges::any_of(doc.Sections, isOther)) return found;
  const int end = doc.GetStoryEnd(stMainText), level = GetHighestLevel(doc, 0, end);
  for (size_t i = 1; i < headings.size() && headings[i].Par <= end; i++) {
    if (!doc.Pars[headings[i].Par - 1]->GetSectionBreak()) continue;
    if (headings[i].Level > level) return {};  // parts of chapters, which go on beginning their pages
    found.insert(static_cast<int>(i));
  }
  return found;
}

}  // namespace

bool SomeRunOn(TDocEditing& doc, const std::vector<THeading>& headings) {
  const int end = doc.GetStoryEnd(stMainText), level = GetHighestLevel(doc, 0, end);
  const auto isChapter = [&](const THeading& one) { return one.Level == level && one.Par <= end; };
  const auto first = std::ranges::find_if(headings, isChapter);
  return first != headings.end() && std::any_of(first + 1, headings.end(), [&](const THeading& one) {
           return isChapter(one) && !BeginsPage(doc, one.Par);
         });
}

TSectionsAsBreaks ListSectionsAsBreaks(TDocEditing& doc, const std::vector<THeading>& headings) {
  TSectionsAsBreaks sections{FindSections(doc, headings)};
  for (const int heading : sections.Headings) {
    const int end = headings[static_cast<size_t>(heading)].Par - 1;
    // One is enough for all. Those behind a table don't count, as TurnBreaksToSections can't join
    // such a paragraph to the one in front.
    sections.StandAlone |= IsSectionBreakAlone(*doc.Pars[end]) && end > 0 && !doc.IsInTable(end - 1);
  }
  return sections;
}

void TurnSectionsToBreaks(TDocEditing& doc, const std::vector<THeading>& headings) {
  for (const int heading : FindSections(doc, headings)) {
    const int end = headings[static_cast<size_t>(heading)].Par - 1;
    doc.JoinSections(*doc.GetSection(end + 1), *doc.GetSection(end));
    MarkPar(doc, end, 0, pfEndsForOthers);
    // With five characters and the end mark, the length is 6 and the break goes to offset 5.
    // TurnBreaksToSections then finds it at 7 - 2 = 5.
    const int32_t mark = doc.GetParLength(end) - 1;
    doc.InsertText(u"\f", {end, mark}, doc.Pars[end]->GetPlainFormat(mark));
    doc.UpdateSectionRanges();
  }
}

// With order {2, 0, 1} and a section at heading 2, that heading now leads the text, so heading 0
// takes its part and the set becomes {0}.
void TurnBreaksToSections(TDocEditing& doc, TSectionsAsBreaks sections, const std::vector<int>& order) {
  auto& [begin, standAlone] = sections;
  if (begin.empty() || order.empty()) return;
  // The one that began the text and the one that now does change parts.
  if (order[0] != 0 && begin.erase(order[0]) > 0) begin.insert(0);
  const std::vector<THeading> now = ListHeadings(doc);
  // From the last heading up, since deleting a paragraph renumbers those behind it. The first
  // heading is never reached, and nothing is done when the counts differ.
  for (size_t i = now.size() == order.size() ? now.size() : 0; i-- > 1;) {
    const int end = now[i].Par - 1;
    const int32_t last = doc.GetParLength(end) - 2;
    if (!begin.contains(order[i]) || last < 0 || !doc.Pars[end]->EndsWithMark(scParEnd) ||
        doc.Pars[end]->GetChar(last) != scPageBreak)
      continue;
    doc.DeleteText(MakeCharFragment(end, last));
    TSection* section = NewSectionBefore(doc, end, sbNextPage);
    ReplaceEndMark(doc, end, tkSectionBreak, section->Handle());
    // The paragraph held only the page break, so the one in front takes over the section break and
    // this one goes.
    if (!standAlone && last == 0 && !doc.IsInTable(end - 1) && doc.Pars[end - 1]->EndsWithMark(scParEnd)) {
      GiveBreak(doc, end, end - 1);
      doc.DeleteText(doc.GetParRange(end));
    }
    doc.UpdateSectionRanges();
  }
}
