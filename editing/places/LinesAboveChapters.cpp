#include "editing/places/LinesAboveChapters.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "editing/DocEditing.h"
#include "editing/places/Outline.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"

namespace {

bool BeginsPageByFormat(const TDocEditing& doc, int par) { return doc.Pars[par]->Format[ppPageBreakBefore] == 1; }

void BeginPageByFormat(TDocEditing& doc, int par, bool value) {
  TParFormat format = doc.Pars[par]->Format;
  format.Set(ppPageBreakBefore, value);
  doc.SetParFormat(par, format);
}

// It holds no picture, note or bookmark, and is neither a heading nor an item.
bool IsEmptyLine(const TDocEditing& doc, int par) {
  const TPar& line = *doc.Pars[par];
  return line.Length() == 1 && line.EndsWithMark(scParEnd) && !doc.IsInTable(par) && line.Content.FieldTags().empty() &&
         !line.Has(pfAnchoredShapes) && line.Format[ppOutlineLevel] == BodyText && line.Format[ppList] <= 0;
}

bool EndsPage(const TPar& par) {
  return par.GetSectionBreak() || (par.Length() > 1 && par.GetChar(par.Length() - 2) == scPageBreak);
}

}  // namespace

int FindChapterStart(const TDocEditing& doc, int heading) {
  if (heading > doc.GetStoryEnd(stMainText) || GetTextStart(doc, heading).Offset > 0) return heading;
  int first = heading;
  while (first > 0 && !BeginsPageByFormat(doc, first) && IsEmptyLine(doc, first - 1)) first--;
  return first == 0 || BeginsPageByFormat(doc, first) || EndsPage(*doc.Pars[first - 1]) ? first : heading;
}

TLinesAboveChapters::TLinesAboveChapters(TDocEditing& doc) : doc_(doc) {
  const std::vector<THeading> headings = ListHeadings(doc);
  for (size_t i = headings.size(); i-- > 0;) {
    const int heading = headings[i].Par, first = FindChapterStart(doc, heading);
    if (first == heading) continue;
    TLines& aside = aside_.emplace_back(static_cast<int>(i), first);
    const bool beginsPage = BeginsPageByFormat(doc, first);
    if (beginsPage) BeginPageByFormat(doc, first, false);
    for (int par = first; par < heading; par++) aside.Lines.push_back({doc.Pars[par]->Format, doc.Pars[par]->Content});
    doc.ReplacePars(first, heading - first, {}, stMainText);
    if (beginsPage) BeginPageByFormat(doc, first, true);
  }
  std::ranges::reverse(aside_);
  if (!aside_.empty()) doc.UpdateSectionRanges();
}

int TLinesAboveChapters::Find(int par) const {
  int gone = 0;
  for (const TLines& aside : aside_) gone += std::clamp(par - aside.First, 0, static_cast<int>(aside.Lines.size()));
  return par - gone;
}

void TLinesAboveChapters::PutBack(const std::vector<int>& order) const {
  if (aside_.empty()) return;
  const std::vector<THeading> now = ListHeadings(doc_);
  TPostActions& asked = doc_.GetPostActions();
  for (size_t i = std::min(now.size(), order.size()); i-- > 0;) {
    const auto aside = std::ranges::find(aside_, order[i], &TLines::Heading);
    if (aside == aside_.end()) continue;
    int heading = now[i].Par;
    const int pars = doc_.Pars.Count();
    if (const TDocPos text = GetTextStart(doc_, heading); text.Offset > 0) {  // a break stays in front of them
      const TCaretScope stays(doc_);
      const TParFormat look = doc_.Pars[heading]->Format;
      doc_.InsertText(u"\r", text, doc_.Pars[heading]->GetPlainFormat(text.Offset));
      FormatBreakAlone(doc_, heading);
      doc_.SetParFormat(++heading, look);
    }
    TParList lines;
    for (const TLine& line : aside->Lines) {
      TPar& par = *lines.Add(std::make_unique<TPar>(doc_));
      par.Format = line.Format;
      par.Content = line.Content;
    }
    const bool beginsPage = BeginsPageByFormat(doc_, heading);
    if (beginsPage) BeginPageByFormat(doc_, heading, false);
    doc_.ReplacePars(heading, 0, std::move(lines), stMainText);
    if (beginsPage) BeginPageByFormat(doc_, heading, true);
    const auto goAlong = [&](TDocPos& pos) {
      if (pos.Par >= now[i].Par) pos.Par += doc_.Pars.Count() - pars;
    };
    goAlong(doc_.Caret);
    goAlong(asked.Caret);
    for (auto& [start, end] : asked.Selection) {
      goAlong(start);
      goAlong(end);
    }
  }
  doc_.UpdateSectionRanges();
}
