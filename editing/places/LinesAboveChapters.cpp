/*
 * Finds the empty lines that stand between the top of a page and a heading, and takes them out or
 * puts them in as whole paragraphs. TakeLines and PutAbove do the work for the rest: both hand the
 * format that begins a page from one paragraph to the other, and PutAbove also moves the caret and
 * the pending selection. TLinesAboveChapters takes the lines away for the length of a change and
 * gives them back by heading index. LowerLinesAbove and RaiseLinesAbove are a pair for text from
 * elsewhere, joined by the list of counts.
 */
#include "editing/places/LinesAboveChapters.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "editing/DocEditing.h"
#include "editing/places/Outline.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"

namespace {

// It holds neither pictures nor notes, nor one end of anything: at most a bookmark that others leave where one writes.
bool HoldsNothing(const TPar& line) {
  // A handle that occurs twice among the tags has both its ends in this line. One that finds no
  // field rules the line out as well.
  const TFieldTags tags = line.Content.FieldTags();
  return line.Length() == 1 && line.EndsWithMark(scParEnd) && std::ranges::all_of(tags, [&](const auto& tag) {
           const TField* field = TField::FromHandle(tag.second);
           return field && field->Kind == fkBookmark &&
                  std::ranges::count(tags, tag.second, &std::pair<int, uint32_t>::second) == 2;
         });
}

bool IsEmptyLine(const TDocEditing& doc, int par) {  // and neither a heading nor an item
  const TPar& line = *doc.Pars[par];
  return HoldsNothing(line) && !doc.IsInTable(par) && line.Format[ppOutlineLevel] == BodyText &&
         line.Format[ppList] <= 0;
}

bool EndsPage(const TPar& par) {
  // The character in front of the paragraph mark counts: in "ab", a page break and the mark, the
  // length is 4 and the break is at 2.
  return par.GetSectionBreak() || (par.Length() > 1 && par.GetChar(par.Length() - 2) == scPageBreak);
}

bool StandsOnTop(const TDocEditing& doc, int par) {
  return par == 0 || BeginsPageByFormat(doc, par) || EndsPage(*doc.Pars[par - 1]);
}

// The heading begins its page itself then.
TParList TakeLines(TDocEditing& doc, int first, int heading) {
  const bool beginsPage = BeginsPageByFormat(doc, first);
  // The format is taken off before the lines are copied, so that the copies come without it. Once
  // they are gone, the heading itself has the index first, and gets the format there.
  if (beginsPage) BeginPageByFormat(doc, first, false);
  TParList lines;
  for (int par = first; par < heading; par++) {
    TPar& line = *lines.Add(std::make_unique<TPar>(doc));
    line.Format = doc.Pars[par]->Format;
    line.Content = doc.Pars[par]->Content;
  }
  doc.ReplacePars(first, heading - first, {}, stMainText);
  if (beginsPage) BeginPageByFormat(doc, first, true);
  return lines;
}

// Who has selected the chapters on one side has these lines with them.
void PutAbove(TDocEditing& doc, int heading, TParList lines) {
  const int first = heading, pars = doc.Pars.Count();
  const TDocPos text = GetTextStart(doc, heading);
  if (text.Offset > 0) {  // a break stays in front of them
    const TCaretScope stays(doc);
    const TParFormat look = doc.Pars[heading]->Format;
    doc.InsertText(u"\r", text, doc.Pars[heading]->GetPlainFormat(text.Offset));
    FormatBreakAlone(doc, heading);
    doc.SetParFormat(++heading, look);
  }
  const bool beginsPage = BeginsPageByFormat(doc, heading);
  // When the lines are in, this index is that of the first of them, which begins the page in place
  // of the heading.
  if (beginsPage) BeginPageByFormat(doc, heading, false);
  doc.ReplacePars(heading, 0, std::move(lines), stMainText);
  if (beginsPage) BeginPageByFormat(doc, heading, true);

  const auto goAlong = [&](TDocPos& pos) {
    // Reckons from positions as they were before anything was inserted. With a heading at 5, one
    // break in front of its text and two lines, three paragraphs are added, and {5, 4} becomes {8,
    // 3}.
    if (pos.Par == first) pos.Offset = std::max(0, pos.Offset - text.Offset);
    if (pos.Par >= first) pos.Par += doc.Pars.Count() - pars;
  };
  TPostActions& asked = doc.GetPostActions();
  for (TDocPos* caret : {&doc.Caret, &asked.Caret}) goAlong(*caret);
  for (auto& [start, end] : asked.Selection) {
    for (TDocPos* pos : {&start, &end}) {
      // A selection edge right in front of the chapter stays there, above the lines. Carets go
      // along with the heading instead.
      if (*pos != TDocPos{first, 0}) goAlong(*pos);
    }
  }
}

}  // namespace

int FindChapterStart(const TDocEditing& doc, int heading) {
  if (heading > doc.GetStoryEnd(stMainText) || GetTextStart(doc, heading).Offset > 0) return heading;
  int first = heading;
  while (first > 0 && !BeginsPageByFormat(doc, first) && IsEmptyLine(doc, first - 1)) first--;
  // Lines that don't reach the top of a page don't count. If paragraph 4 ends a page, 5 and 6 are
  // empty and 7 is the heading, the result is 5; if 4 is running text, it is 7.
  return StandsOnTop(doc, first) ? first : heading;
}

int FindTitle(const TDocEditing& doc, int par) {
  const int end = doc.GetStoryEnd(stMainText);
  int title = par;
  while (title < end && IsEmptyLine(doc, title)) title++;
  return title <= end && doc.Pars[title]->Format[ppOutlineLevel] < BodyText && FindChapterStart(doc, title) == par
             ? title
             : par;
}

void DeleteLineMadeForChapter(TDocEditing& doc, int par) {
  const std::vector<THeading> headings = ListHeadings(doc);
  const auto countLines = [&](const THeading& one) { return one.Par - FindChapterStart(doc, one.Par); };
  const auto next = std::ranges::upper_bound(headings, par, {}, &THeading::Par);
  const bool isEmptyTitle = doc.Pars[par]->Format[ppOutlineLevel] < BodyText && HoldsNothing(*doc.Pars[par]);
  // An empty paragraph with a heading level, right above the next title and on top of a page, goes
  // without any comparison of line counts.
  if (isEmptyTitle && next != headings.end() && next->Par == par + 1 && !doc.IsInTable(par) && StandsOnTop(doc, par))
    return void(TakeLines(doc, par, par + 1));
  if (next == headings.end() || par < FindChapterStart(doc, next->Par)) return;
  const bool isUsual = std::ranges::any_of(headings, [&](const THeading& one) {
    // The line stays if another heading of this level has at least as many. With 3 lines here and
    // 2 above the others it goes; with 3 above one of them it stays.
    return one != *next && one.Level == next->Level && countLines(one) >= countLines(*next);
  });
  if (!isUsual) TakeLines(doc, par, par + 1);
}

TLinesAboveChapters::TLinesAboveChapters(TDocEditing& doc) : doc_(doc) {
  const std::vector<THeading> headings = ListHeadings(doc);
  // From the last heading to the first, so that the paragraph numbers still to be visited hold,
  // and each First is a number from before the change.
  for (size_t i = headings.size(); i-- > 0;) {
    const int heading = headings[i].Par, first = FindChapterStart(doc, heading);
    if (first < heading) aside_.push_back({static_cast<int>(i), first, TakeLines(doc, first, heading)});
  }
  if (!aside_.empty()) doc.UpdateSectionRanges();
}

int TLinesAboveChapters::Find(int par) const {
  int gone = 0;
  // Lines that began at 10 and were two: paragraph 15 is now 13, and 11, which was taken itself,
  // leads to 10, where the heading is now. Valid until PutBack, which moves the lines out.
  for (const TLines& aside : aside_) gone += std::clamp(par - aside.First, 0, aside.Pars.Count());
  return par - gone;
}

void TLinesAboveChapters::PutBack(const std::vector<int>& order) {
  if (aside_.empty()) return;
  const std::vector<THeading> now = ListHeadings(doc_);
  for (size_t i = std::min(now.size(), order.size()); i-- > 0;) {
    // A new heading has -1 in order and matches none. Lines whose heading is gone are not put
    // back.
    const auto aside = std::ranges::find(aside_, order[i], &TLines::Heading);
    if (aside != aside_.end()) PutAbove(doc_, now[i].Par, std::move(aside->Pars));
  }
  doc_.UpdateSectionRanges();
}

std::vector<int> LowerLinesAbove(TDocEditing& text) {
  const std::vector<THeading> headings = ListHeadings(text);
  if (headings.empty() || headings[0].Par == 0 || FindChapterStart(text, headings[0].Par) > 0) return {};
  std::vector<int> lowered(headings.size());
  for (size_t i = headings.size(); i-- > 0;) {
    const int heading = headings[i].Par, first = FindChapterStart(text, heading);
    const bool hasText = heading < text.GetStoryEnd(stMainText) && text.Pars[heading]->EndsWithMark(scParEnd);
    if (first == heading || !hasText) continue;
    lowered[i] = heading - first;
    text.ReplacePars(first + 1, 0, TakeLines(text, first, heading), stMainText);
  }
  text.UpdateSectionRanges();
  return lowered;
}

void RaiseLinesAbove(TDocEditing& doc, size_t first, const std::vector<int>& lines) {
  const std::vector<THeading> now = ListHeadings(doc);
  // The inner minimum keeps the unsigned subtraction from wrapping when first lies beyond the
  // list.
  for (size_t i = std::min(lines.size(), now.size() - std::min(first, now.size())); i-- > 0;) {
    const int heading = now[first + i].Par;
    int behind = heading + 1;
    while (behind <= heading + lines[i] && IsEmptyLine(doc, behind)) behind++;
    const int count = behind - heading - 1;
    if (count == 0) continue;
    TParList raised = TakeLines(doc, heading + 1, behind);
    TPostActions& asked = doc.GetPostActions();
    const auto goAlong = [&](TDocPos& pos) { pos.Par -= std::clamp(pos.Par - heading - 1, 0, count); };
    for (TDocPos* caret : {&doc.Caret, &asked.Caret}) goAlong(*caret);
    for (auto& [start, end] : asked.Selection) {
      goAlong(start);
      goAlong(end);
    }
    PutAbove(doc, heading, std::move(raised));
  }
  doc.UpdateSectionRanges();
}
