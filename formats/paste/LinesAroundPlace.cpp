/*
 * Takes the empty lines above chapter titles out of the document and out of the text that comes,
 * and gives them back afterwards. The constructor does the first half and sets the caret or the
 * selection to the same place again; then the text is inserted, and PutBack finds the old titles
 * by counting from both ends. So between the two, headings may change only at the place itself.
 */
#include "formats/paste/LinesAroundPlace.h"

#include <algorithm>

#include "editing/places/Outline.h"
#include "formats/paste/PastePlace.h"
#include "formats/paste/PastedContent.h"

static TFragment GetPlace(const TDocFiles& doc) {
  return doc.HasSelection() ? doc.Selection[0] : TFragment{doc.Caret, doc.Caret};
}

bool BringsChapters(TDocFiles& doc, const TPastedContent& content) {
  const TDoc& text = *content.Text.Doc;
  const auto [start, end] = GetPlace(doc);
  if (text.Pars[FindTitle(text, 0)]->Format[ppOutlineLevel] == BodyText || text.IsInTable(0) ||
      doc.GetStory(start.Par) != stMainText || doc.IsInTable(start.Par) || doc.IsInTable(end.Par) ||
      AreWords(content.Describe(text), DescribePlace(doc)))
    return false;
  const std::vector<THeading> headings = ListHeadings(doc);
  const auto partsLines = [&](const TDocPos& pos) {
    return std::ranges::any_of(headings, [&](const THeading& one) {
      return one.Par > pos.Par && TDocPos{FindChapterStart(doc, one.Par), 0} < pos;
    });
  };
  return !doc.HasSelection() || (!partsLines(start) && !partsLines(end));
}

TLinesAroundPlace::TLinesAroundPlace(TDocFiles& doc, TDoc& text) : doc_(doc), came_(LowerLinesAbove(text)) {
  // Comes before the place and the headings are read, as it can change the paragraphs they are
  // counted in.
  if (!doc.HasSelection()) DeleteLineMadeForChapter(doc, doc.Caret.Par);
  const auto [start, end] = GetPlace(doc);
  const std::vector<THeading> headings = ListHeadings(doc);
  const auto beginsBehind = [&](const TDocPos& pos) {
    return [&](const THeading& one) {
      return one.Par > pos.Par || (one.Par == pos.Par && doc.Pars[one.Par]->OnlyBreaksBefore(pos.Offset));
    };
  };
  count_ = static_cast<int>(headings.size());
  before_ = count_ - static_cast<int>(std::ranges::count_if(headings, beginsBehind(start)));
  behind_ = static_cast<int>(std::ranges::count_if(headings, beginsBehind(end)));
  staysAbove_ = before_ + behind_ < count_ && headings[static_cast<size_t>(before_)].Par == start.Par;
  here_.emplace(doc);
  // Paragraph numbers from before the lines were taken out are translated to those of now.
  const auto find = [&](const TDocPos& pos) { return TDocPos{here_->Find(pos.Par), pos.Offset}; };
  doc.HasSelection() ? Choose(doc, {find(start), find(end)}) : PlaceCaret(doc, find(start));
}

void TLinesAroundPlace::PutBack() {
  const int now = static_cast<int>(ListHeadings(doc_).size());
  std::vector<int> order(static_cast<size_t>(now), -1);
  for (int i = 0; i < now; i++) {
    if (i < before_ + staysAbove_) order[static_cast<size_t>(i)] = i;
    // Of 5 headings, 2 were before and 3 behind, and now there are 7: the one at i = 4 gets 5 - 7
    // + 4 = 2, its old index. Those at 2 and 3 are new and keep -1.
    if (i >= now - behind_) order[static_cast<size_t>(i)] = count_ - now + i;
  }
  here_->PutBack(order);
  // With any other number of new headings, the lines that came can't be matched to titles, and
  // aren't raised.
  if (now == before_ + behind_ + static_cast<int>(came_.size()))
    RaiseLinesAbove(doc_, static_cast<size_t>(before_), came_);
}
