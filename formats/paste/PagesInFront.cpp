/*
 * Picks the section whose pages a chapter should get when it is pasted at the very end of the main
 * text. The last section is compared with the chapter by heading level, by orientation and by
 * whether it is an annex. If they don't go together, the sections are searched from the end for
 * the nearest one of the text itself that lies as the chapter does.
 */
#include "formats/paste/PagesInFront.h"

#include <algorithm>
#include <ranges>
#include <set>
#include <string>

#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"

// Headers that change from chapter to chapter are not those of the text.
static bool ShowOneHeader(TDocEditing& doc, const auto& isOwn) {
  std::set<std::u16string> headers;
  for (const auto& section : doc.Sections) {
    if (isOwn(section)) headers.insert(GetHeaderLook(doc, section->GetShownHeader(hsHeader)).Text);
  }
  // No header at all, or the same one in each section, passes; two different texts are enough to
  // fail.
  return headers.size() < 2;
}

const TSection* FindPagesInFront(TDocEditing& doc, TDocModel& chapter) {
  const TSection& last = *doc.Sections.back();
  const int end = doc.GetStoryEnd(stMainText), level = GetHighestLevel(chapter, 0, chapter.GetStoryEnd(stMainText));
  const bool isAtEnd = !doc.HasSelection() && doc.Caret == TDocPos{end, doc.GetParLength(end) - 1};
  // Higher levels have smaller numbers. A chapter whose highest title is lower than that of the
  // last section is a part of that section, and stays there.
  if (!isAtEnd || level == BodyText || level > GetHighestLevel(doc, last.FirstPar, end)) return nullptr;
  const auto isWide = [](TDocModel& text, const TSection& section) {
    const TPageSetup& pages = text.GetPageSetupSection(section)->PageSetup;
    return pages.Width > pages.Height;
  };
  const bool wide = isWide(chapter, *chapter.Sections.front());
  const bool isTurned = isWide(doc, last) != wide;
  const bool isAtHome = last.IsAnnex == chapter.Sections.front()->IsAnnex;  // a chapter of an annex is a part of that
  if (isAtHome && !isTurned) return nullptr;
  const auto isOwn = [&](const auto& section) {  // behind pages that lie as the chapter does, a mere cover is no text
    if (section->IsAnnex || section->FirstPar > section->LastPar) return false;
    const int first = doc.GetPageSetupSection(*section)->FirstPar;
    return isTurned || GetHighestLevel(doc, first, section->LastPar) < BodyText;
  };
  if (!isTurned && !ShowOneHeader(doc, isOwn)) return nullptr;
  const auto fits = [&](const auto& section) { return isOwn(section) && isWide(doc, *section) == wide; };
  const auto sections = doc.Sections | std::views::reverse;
  const auto found = std::ranges::find_if(sections, fits);
  // The last section itself can fit, when a chapter from an annex comes behind ordinary text: then
  // there is nothing to go back to.
  return found == sections.end() || found->get() == &last ? nullptr : found->get();
}
