#include "formats/paste/PagesInFront.h"

#include <algorithm>
#include <ranges>

#include "editing/DocEditing.h"
#include "editing/places/ChapterPages.h"
#include "editing/undo/Memory.h"

namespace {

struct TFront {
  const TSection *Last, *Front;
};

const TSection* RecallFront(const TDocEditing& doc, const TSection& last) {
  const auto* known = FindMemory<TFront>(doc, [&](const TFront& each) { return each.Last == &last; });
  return known ? known->Front : nullptr;
}

bool IsWide(TDocModel& doc, const TSection& section) {
  const TPageSetup& pages = doc.GetPageSetupSection(section)->PageSetup;
  return pages.Width > pages.Height;
}

// Behind a sheet that lies the other way, the text goes on as in front of it.
const TSection* FindTextInFrontOfSheet(TDocEditing& doc, bool wide) {
  const auto lies = [&](const auto& section) { return IsWide(doc, *section) == wide; };
  const auto found = std::ranges::find_if(doc.Sections | std::views::reverse, lies);
  return found == doc.Sections.rend() ? nullptr : found->get();
}

}  // namespace

void RememberPagesInFront(TDocEditing& doc, const TSection& last, const TSection& front) {
  if (!RecallFront(doc, last)) Remember(doc, TFront{&last, &front});
}

const TSection* FindPagesInFront(TDocEditing& doc, TDocModel& chapter) {
  const TSection& last = *doc.Sections.back();
  const int end = doc.GetStoryEnd(stMainText), level = GetHighestLevel(chapter, 0, chapter.GetStoryEnd(stMainText));
  const bool isAtEnd = !doc.HasSelection() && doc.Caret == TDocPos{end, doc.GetParLength(end) - 1};
  if (!isAtEnd || level == BodyText || level > GetHighestLevel(doc, last.FirstPar, end)) return nullptr;
  const TSection* front = RecallFront(doc, last);
  const auto isFront = [&](const auto& section) {
    return section.get() == front && section->FirstPar <= section->LastPar;
  };
  if (front && std::ranges::any_of(doc.Sections, isFront)) return front;
  const bool wide = IsWide(chapter, *chapter.Sections.front());
  return IsWide(doc, last) != wide ? FindTextInFrontOfSheet(doc, wide) : nullptr;
}
