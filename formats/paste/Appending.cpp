/*
 * The text of one document is written as RTF and pasted behind the text of another. Before the
 * paste, the last section of the one is compared with the first of the other: where their pages
 * differ, a section break goes in, else at most a new paragraph. The comparison has to come before
 * the break, which would change the last section it looks at.
 */
#include "formats/paste/Appending.h"

#include <algorithm>
#include <tuple>

#include "editing/Actions.h"
#include "editing/pages/SectionHeaders.h"
#include "formats/Document.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/Copy.h"

namespace {

bool HaveSameHeaders(TDoc& doc, const TSection& section, TDoc& other, const TSection& otherSection) {
  const auto shown = GetShownHeaders(doc)[&section], otherShown = GetShownHeaders(other)[&otherSection];
  return std::ranges::equal(shown, otherShown, [&](const TField* a, const TField* b) {
    return GetHeaderLook(doc, a) == GetHeaderLook(other, b);
  });
}

// When the pages differ, the text of the part can't go on where the whole ends.
bool HasOtherPages(TDoc& whole, TDoc& part) {
  const auto shape = [](TDoc& doc, const TSection& section) {
    const TPageSetup& setup = doc.GetPageSetupSection(section)->PageSetup;
    return std::tuple(setup.Width, setup.Height, setup.Left, setup.Right, setup.Top, setup.Bottom,
                      section.Format.ColumnCount);
  };
  const TSection &before = *whole.Sections.back(), &first = *part.Sections[0];
  // Several sections count as other pages even when the first looks like the last one here, since
  // the later ones bring setups of their own.
  return part.Sections.size() > 1 || shape(whole, before) != shape(part, first) ||
         !HaveSameHeaders(whole, before, part, first);
}

void BeginSectionAtEnd(TDoc& whole) {
  const int last = whole.GetStoryEnd(stMainText);
  // The last place in a paragraph is its mark, so the break goes in front of that.
  whole.SetCaretAt(last, whole.GetParLength(last) - 1);
  whole.Do.InsertSectionBreak(sbNextPage);
}

}  // namespace

void AppendDocument(TDoc& whole, TDoc& part) {
  TPasteData text = TPasteData::FromRtf(part.WriteRanges(part.GetMainTextRange()));
  text.PartialWords = text.OneOfSeveral = true;
  // Asked before a break or a paragraph goes in, as both would change the answer.
  const bool isFirst = ReplacesAll(whole);
  text.OwnPages = isFirst || HasOtherPages(whole, part);
  if (text.OwnPages && !isFirst)
    BeginSectionAtEnd(whole);
  else if (whole.Caret.Offset > 0 && !whole.HasSelection())
    whole.Do.TypeText(u"\r");
  Paste(whole, text);
}
